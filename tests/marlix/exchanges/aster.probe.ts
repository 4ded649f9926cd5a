import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  params: { withdraw: { fee: '1', network: 'ERC20' } },
  ownNames: ['timeInForce', 'reduceOnly'],
};
