import type { ProbeFixture } from '../../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  settings: { options: { uta: false } },
  variants: { unified: { settings: { options: { uta: true } } } },
  ownNames: ['postOnly', 'reduceOnly', 'timeInForce'],
};
