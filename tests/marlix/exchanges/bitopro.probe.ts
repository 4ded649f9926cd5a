/*
 * Gives the probes the order type and condition that a waiting order on bitopro needs.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  ownNames: ['timeInForce'],
  arguments: { createStopOrder: { type: 'stop_limit' }, createTriggerOrder: { type: 'stop_limit' } },
  params: { createStopOrder: { condition: '>=' }, createTriggerOrder: { condition: '>=' } },
};
