/*
 * Gives the deepcoin probe the parameters that transfers and closing positions need, and a
 * scripted answer for the listen key.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  params: { transfer: { userId: '1' }, closePosition: { positionId: '1' } },
  arguments: { createMarketOrder: { price: undefined } },
  streaming: {
    answers: { 'GET deepcoin/listenkey/acquire': { code: '0', data: { listenkey: 'listen-key' } } },
  },
  ownNames: ['reduceOnly'],
};
