/*
 * Exports the probe settings for btcmarkets: a type for trigger orders and two own names.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  arguments: { createTriggerOrder: { type: 'stop limit' } },
  ownNames: ['timeInForce', 'postOnly'],
};
