/*
 * Supplies the sell side and the BTC withdrawal with which coinmate is probed.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  arguments: { createMarketOrder: { side: 'sell' } },
  marketBuySpendsAmount: true,
  withdrawal: { code: 'BTC' },
};
