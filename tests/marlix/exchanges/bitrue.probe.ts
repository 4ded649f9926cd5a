import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  ownNames: ['timeInForce'],
  streaming: {
    answers: { 'POST poseidon/api/v1/listenKey': { code: 200, data: { listenKey: 'listen-key' } } },
  },
};
