/*
 * Declares what each kind of market supports, as data: a default set, then sets that extend it and
 * name just their differences.
 */
import { marketFeatures } from '../../base/features.ts';

const triggerPriceType = { mark: true, last: true, index: true };
/**
 * Shared by the user's trades and closed orders, so a change here alters both.
 */
const history = { limit: 200, daysBack: 100000, untilDays: 2 };

/**
 * Derivatives turn off marketBuyByCost and raise the candle limit from 1000 to 2000; dated futures
 * are undefined.
 */
export const features = {
  default: marketFeatures({
    sandbox: true,
    createOrder: {
      triggerPrice: true,
      triggerPriceType,
      timeInForce: { IOC: true, FOK: true, PO: true },
      marketBuyByCost: true,
    },
    fetchMyTrades: history,
    fetchOrder: { symbolRequired: true },
    fetchOpenOrders: { symbolRequired: true },
    fetchOrders: { symbolRequired: true },
    fetchClosedOrders: { ...history, daysBackCanceled: 100000 },
    fetchOHLCV: { limit: 1000 },
  }),
  spot: { extends: 'default' },
  forDerivatives: {
    extends: 'default',
    createOrder: {
      triggerDirection: true,
      attachedStopLossTakeProfit: { triggerPriceType, price: true },
      hedged: true,
      marketBuyByCost: false,
    },
    fetchOHLCV: { limit: 2000 },
  },
  swap: { linear: { extends: 'forDerivatives' }, inverse: { extends: 'forDerivatives' } },
  future: { linear: undefined, inverse: undefined },
};
