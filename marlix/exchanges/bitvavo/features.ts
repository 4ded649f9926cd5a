/*
 * Declares what the order and history methods accept, on spot markets alone.
 */
import { spotOnlyFeatures } from '../../base/features.ts';

/**
 * Shared by `fetchMyTrades` and `fetchOrders`, so a change here reaches both; `fetchOrders`
 * spreads it into a copy to add `marginMode`.
 */
const history = { limit: 1000, daysBack: 100000, untilDays: 100000, symbolRequired: true };

export const features = spotOnlyFeatures({
  createOrder: {
    triggerPrice: true,
    stopLossPrice: true,
    takeProfitPrice: true,
    timeInForce: { IOC: true, FOK: true, PO: true },
    marketBuyByCost: true,
    selfTradePrevention: { EXPIRE_MAKER: false, EXPIRE_TAKER: false, EXPIRE_BOTH: true, NONE: false },
  },
  fetchMyTrades: history,
  fetchOrder: { symbolRequired: true },
  fetchOpenOrders: { symbolRequired: true },
  fetchOrders: { ...history, marginMode: true },
  fetchOHLCV: { limit: 1440 },
});
