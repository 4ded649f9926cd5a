/*
 * States what orders and queries can do in each kind of market, as a default and the differences
 * from it.
 */
import { marketFeatures } from '../../base/features.ts';

/**
 * Serves linear and inverse swaps alike; unlike in the default, a market buy is not given by its
 * cost.
 */
const forSwaps = { extends: 'default', createOrder: { marketBuyByCost: false } };

export const features = {
  default: marketFeatures({
    createOrder: { marginMode: true, triggerPrice: true, timeInForce: { PO: true }, marketBuyByCost: true },
    fetchMyTrades: { limit: 100 },
    fetchOrder: { checkActive: true, checkExecuted: true },
    fetchOpenOrders: { limit: 100 },
    fetchOrders: { limit: 100 },
    fetchClosedOrders: { limit: 100 },
    fetchOHLCV: { limit: 1440 },
    fetchWithdrawals: { marginMode: false, limit: 100, daysBack: undefined, untilDays: undefined },
  }),
  spot: { extends: 'default', createOrder: { timeInForce: { IOC: true } } },
  swap: { linear: forSwaps, inverse: forSwaps },
  future: { linear: undefined, inverse: undefined },
};
