/*
 * Tells the shared probe where luno departs from its usual expectations.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  params: { fetchLedger: { id: '1' } },
  arguments: { createMarketOrder: { side: 'sell' } },
  marketBuySpendsAmount: true,
  loginCarriesSecret: true,
};
