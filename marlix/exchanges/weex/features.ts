/*
 * Declares what the unified calls can do here and how far they reach, apart for spot markets and
 * linear swaps. Inverse swaps are declared as unsupported by `undefined`.
 */
import { marketFeatures } from '../../base/features.ts';

const timeInForce = { IOC: true, FOK: true };
/**
 * Spread first into the order histories of both kinds of market, so that keys written after it add
 * to these limits or replace them.
 */
const history = { limit: 1000, daysBack: 100000, untilDays: 100000 };

export const features = {
  spot: marketFeatures({
    createOrder: { test: false, triggerDirection: undefined, timeInForce },
    fetchMyTrades: { limit: 100, symbolRequired: true },
    fetchOrder: {},
    fetchOpenOrders: { limit: 100 },
    fetchOrders: { ...history, symbolRequired: true },
    fetchOHLCV: { limit: 300 },
  }),
  swap: {
    linear: marketFeatures({
      createOrder: {
        marginMode: true,
        stopLossPrice: true,
        takeProfitPrice: true,
        attachedStopLossTakeProfit: {
          triggerPriceType: { last: true, mark: true, index: false },
          price: false,
        },
        timeInForce,
      },
      fetchMyTrades: { limit: 100 },
      fetchOrder: {},
      fetchOpenOrders: { limit: 100, trigger: true },
      fetchCanceledAndClosedOrders: { ...history, marginMode: false, trigger: false, trailing: false },
      fetchOHLCV: { limit: 1000 },
    }),
    inverse: undefined,
  },
};
