import type { ProbeFixture } from '../../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  params: { withdraw: { fee: '1' }, repayCrossMargin: { id: '1' } },
  ownNames: ['reduceOnly'],
};
