/*
 * Lists the order options and the query limits that the exchange's markets support. Spot and
 * linear swaps take the default set unchanged, while inverse swaps and both kinds of futures are
 * left undefined.
 */
import { marketFeatures } from '../../base/features.ts';

export const features = {
  default: marketFeatures({
    createOrder: {
      marginMode: true,
      triggerPrice: true,
      timeInForce: { IOC: true, FOK: true, PO: true },
      trailing: true,
      leverage: true,
    },
    createOrders: { max: 75 },
    fetchMyTrades: { limit: 2500, untilDays: 100000 },
    fetchOrder: {},
    fetchOpenOrders: {},
    fetchClosedOrders: { untilDays: 100000 },
    fetchOHLCV: { limit: 10000 },
  }),
  spot: { extends: 'default' },
  swap: { linear: { extends: 'default' }, inverse: undefined },
  future: { linear: undefined, inverse: undefined },
};
