/*
 * Gives the okx probe a withdrawal fee and one own name.
 */
import type { ProbeFixture } from '../../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  params: { withdraw: { fee: '1' } },
  ownNames: ['reduceOnly'],
};
