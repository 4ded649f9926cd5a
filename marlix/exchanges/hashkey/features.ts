/*
 * Sets out what each kind of market can do through a chain of `extends`: spot builds on `default`,
 * and linear swaps on `forDerivatives`, which adds trigger orders and lowers the limit for open
 * orders from 1000 to 500.
 */
import { marketFeatures } from '../../base/features.ts';

export const features = {
  default: marketFeatures({
    sandbox: true,
    createOrder: {
      timeInForce: { IOC: true, FOK: true, PO: true },
      marketBuyByCost: true,
      marketBuyRequiresPrice: true,
      selfTradePrevention: true,
    },
    createOrders: { max: 20 },
    fetchMyTrades: { limit: 1000, daysBack: 30, untilDays: 30 },
    fetchOrder: {},
    fetchOpenOrders: { limit: 1000 },
    fetchOHLCV: { limit: 1000 },
  }),
  spot: { extends: 'default' },
  forDerivatives: {
    extends: 'default',
    createOrder: { triggerPrice: true },
    fetchOpenOrders: { trigger: true, limit: 500 },
  },
  swap: { linear: { extends: 'forDerivatives' }, inverse: undefined },
  future: { linear: undefined, inverse: undefined },
};
