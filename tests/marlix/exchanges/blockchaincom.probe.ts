import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  // This exchange's secret is a token that must travel.
  settings: { secret: 'api-token' },
  ownNames: ['timeInForce'],
};
