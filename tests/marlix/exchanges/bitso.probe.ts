/*
 * Gives the probe a withdrawal coin and a cancelAllOrders call without symbol.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  withdrawal: { code: 'BTC' },
  arguments: { cancelAllOrders: { symbol: undefined } },
};
