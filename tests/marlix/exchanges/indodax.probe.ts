/*
 * Supplies the side that indodax sends as type when cancelling.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  params: { cancelOrder: { side: 'buy' } },
};
