/*
 * Gives the p2b probe its parameters, and says market orders are missing.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  params: { fetchTrades: { lastId: 1 } },
  hasNoMarketOrders: true,
  streaming: { arguments: { watchOHLCV: { timeframe: '15m' } } },
};
