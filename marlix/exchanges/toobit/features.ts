/*
 * Declares for spot markets what order creation and the history calls support, with `anyTime`
 * shared by the two widest histories.
 */
import { spotOnlyFeatures } from '../../base/features.ts';

const anyTime = { daysBack: 100000, untilDays: 100000 };

export const features = spotOnlyFeatures({
  createOrder: { timeInForce: { IOC: true, FOK: true, PO: true } },
  fetchMyTrades: { limit: 1000, ...anyTime, symbolRequired: true },
  fetchOrder: { symbolRequired: true },
  fetchOpenOrders: { limit: 1000 },
  fetchOrders: { limit: 500, ...anyTime },
  fetchOHLCV: { limit: 1000 },
});
