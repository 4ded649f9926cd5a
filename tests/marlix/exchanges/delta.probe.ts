/*
 * Gives the delta probe a spot and a swap market with their numeric ids.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  markets: [
    { symbol: 'BTC/USDT', id: 'BTC_USDT', numericId: 8320 },
    { symbol: 'BTC/USDT:USDT', id: 'BTCUSDT', numericId: 139 },
  ],
};
