/*
 * Supplies one market and a withdrawal currency as probe input.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  markets: [{ symbol: 'BTC/NIS', id: 'BtcNis' }],
  withdrawal: { code: 'BTC' },
};
