/*
 * Declares which order options and page sizes are supported, as one constant that spotOnlyFeatures
 * builds from the plain object below; a batch holds at most 20 orders.
 */
import { spotOnlyFeatures } from '../../base/features.ts';

export const features = spotOnlyFeatures({
  createOrder: {
    triggerPrice: true,
    timeInForce: { GTC: true, IOC: true, FOK: true, PO: true },
    selfTradePrevention: { EXPIRE_MAKER: true, EXPIRE_TAKER: true, EXPIRE_BOTH: true, NONE: false },
    marketBuyByCost: true,
    marketBuyRequiresPrice: true,
  },
  createOrders: { max: 20 },
  fetchMyTrades: { limit: 1000 },
  fetchOpenOrders: { limit: 1000, trigger: true },
  fetchOrders: { limit: 1000, trigger: true, symbolRequired: true },
  fetchOHLCV: { paginate: false, limit: 1000 },
});
