// What orders and lists offer on the Orderly network: modetrade and woofipro.
import { marketFeatures } from '../../base/features.ts';

/**
 * Linear swaps build on `forDerivatives`, which adds attached stop loss and take profit orders to
 * `default`; a change in `default` therefore concerns spot and linear swaps alike. Entries that
 * are undefined, such as inverse swaps and both kinds of future, stand for markets without
 * features.
 */
export const features = {
  default: marketFeatures({
    sandbox: true,
    createOrder: {
      marginMode: true,
      triggerPrice: true,
      timeInForce: { IOC: true, FOK: true, PO: true },
      trailing: true,
      leverage: true,
      iceberg: true,
    },
    createOrders: { max: 10 },
    fetchMyTrades: { limit: 500, untilDays: 100000 },
    fetchOrder: { trigger: true },
    fetchOpenOrders: { limit: 500, trigger: true },
    fetchClosedOrders: { limit: 500, untilDays: 100000, trigger: true },
    fetchOHLCV: { limit: 1000 },
  }),
  spot: { extends: 'default' },
  forDerivatives: {
    extends: 'default',
    createOrder: { attachedStopLossTakeProfit: { triggerPriceType: undefined, price: false } },
  },
  swap: { linear: { extends: 'forDerivatives' }, inverse: undefined },
  future: { linear: undefined, inverse: undefined },
};
