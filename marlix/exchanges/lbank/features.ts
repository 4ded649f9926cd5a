/*
 * Declares what each market kind supports: order options and history limits for spot, candles
 * alone for linear swaps, and undefined for inverse swaps and both kinds of future.
 */
import { marketFeatures } from '../../base/features.ts';

/**
 * Shared by spot and linear swaps, and equal to MOST_CANDLES, the cap in marketData.ts.
 */
const fetchOHLCV = { limit: 2000 };

export const features = {
  spot: marketFeatures({
    createOrder: {
      timeInForce: { IOC: true, FOK: true },
      marketBuyByCost: true,
      marketBuyRequiresPrice: true,
    },
    fetchMyTrades: { limit: 100, daysBack: 100000, untilDays: 2, symbolRequired: true },
    fetchOrder: { symbolRequired: true },
    fetchOpenOrders: { limit: 200, symbolRequired: true },
    fetchOrders: { limit: 200, symbolRequired: true },
    fetchOHLCV,
  }),
  swap: { linear: marketFeatures({ fetchOHLCV }), inverse: undefined },
  future: { linear: undefined, inverse: undefined },
};
