/*
 * Gives the probe the fee and network of a withdrawal, and a listen key.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  params: { withdraw: { fee: '1', network: 'ERC20' } },
  streaming: { answers: { 'POST v3/listenKey': { listenKey: 'stand-in-listen-key' } } },
  ownNames: ['timeInForce', 'reduceOnly'],
};
