import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  cancelsByClientId: ['swap'],
  arguments: { cancelAllOrders: { symbol: undefined } },
};
