/*
 * Supplies one BTC/JPY market and a sell side for probing `createMarketOrder`.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  markets: [{ symbol: 'BTC/JPY', id: 'btc_jpy' }],
  arguments: { createMarketOrder: { side: 'sell' } },
};
