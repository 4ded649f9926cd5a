/*
 * Declares what the exchange's order, trade and candle methods support, as a table in which the
 * spot and swap entries build on shared ones through `extends`.
 */
import { marketFeatures } from '../../base/features.ts';

/**
 * Spread into entries that look back in time; `limit` is added beside it, as it differs from
 * method to method.
 */
const history = { marginMode: true, daysBack: 100000, untilDays: 30 };

/**
 * `forDerivatives` states only what differs from `default`, such as 20 orders at once instead of
 * 10.
 */
export const features = {
  default: marketFeatures({
    createOrder: { marginMode: true, timeInForce: { PO: true }, marketBuyRequiresPrice: true },
    createOrders: { max: 10 },
    fetchMyTrades: { ...history, limit: 500 },
    fetchOrder: { marginMode: true, marketType: true, symbolRequired: true },
    fetchOpenOrders: { marginMode: true },
    fetchOrders: { ...history, limit: 100 },
    fetchOHLCV: { limit: 500 },
  }),
  spot: { extends: 'default' },
  forDerivatives: {
    extends: 'default',
    createOrder: { marketBuyRequiresPrice: false },
    createOrders: { max: 20, marginMode: false },
    fetchMyTrades: { marginMode: false, limit: 100, untilDays: 100000 },
    fetchOrder: { marginMode: false },
    fetchOpenOrders: { marginMode: false, limit: 100 },
    fetchOrders: { marginMode: false },
    fetchOHLCV: { limit: 100 },
  },
  swap: { linear: { extends: 'forDerivatives' }, inverse: { extends: 'forDerivatives' } },
  future: { linear: undefined, inverse: undefined },
};
