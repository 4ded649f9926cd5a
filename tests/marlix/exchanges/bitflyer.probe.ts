/*
 * Offers the probe one market and a withdrawable currency, JPY.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  markets: [{ symbol: 'BTC/JPY', id: 'BTC_JPY' }],
  arguments: { withdraw: { code: 'JPY' } },
};
