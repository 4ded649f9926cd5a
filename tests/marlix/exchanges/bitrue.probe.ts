/*
 * Gives the probes bitrue's wrapped answers for open orders and for the listen key.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  ownNames: ['timeInForce'],
  openOrders: { 'GET openOrders': { code: '0', data: [{ orderId: 1 }] } },
  streaming: {
    answers: { 'POST poseidon/api/v1/listenKey': { code: 200, data: { listenKey: 'listen-key' } } },
  },
};
