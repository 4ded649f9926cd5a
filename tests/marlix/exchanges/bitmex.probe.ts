/*
 * Supplies one trigger direction, above, for the stop, trigger and trailing order probes.
 */
import type { ProbeFixture } from '../probeFixture.ts';

const waitsAbove = { triggerDirection: 'above' };

export const probeFixture: ProbeFixture = {
  params: {
    createStopOrder: waitsAbove,
    createTriggerOrder: waitsAbove,
    createTrailingAmountOrder: waitsAbove,
  },
};
