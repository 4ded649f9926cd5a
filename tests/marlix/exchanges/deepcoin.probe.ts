import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  params: { transfer: { userId: '1' }, closePosition: { positionId: '1' } },
  arguments: { createMarketOrder: { price: undefined } },
  ownNames: ['reduceOnly'],
};
