/*
 * Passes spotOnlyFeatures the supported calls, with 1000-row limits for trades and candles.
 */
import { spotOnlyFeatures } from '../../base/features.ts';

export const features = spotOnlyFeatures({
  createOrder: {},
  fetchMyTrades: { limit: 1000, untilDays: 30 },
  fetchOrder: {},
  fetchOpenOrders: {},
  fetchOHLCV: { limit: 1000 },
});
