/*
 * Gives the probe an account group, with which many private addresses begin.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  answers: { 'GET info': { code: 0, data: { accountGroup: 4 } } },
  ownNames: ['timeInForce', 'postOnly'],
};
