/*
 * Supplies the arguments a probe passes: each stop order gets a trigger direction, and transfers
 * name accounts.
 */
import type { ProbeFixture } from '../probeFixture.ts';

const waitsAbove = { triggerDirection: 'ascending' };

export const probeFixture: ProbeFixture = {
  params: {
    createStopMarketOrder: waitsAbove,
    createStopLimitOrder: waitsAbove,
    createStopOrder: waitsAbove,
  },
  arguments: { transfer: { fromAccount: 'main', toAccount: 'CA1' } },
};
