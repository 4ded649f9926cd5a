/*
 * Gives coinsph's probe a stop-limit type and a withdrawal network.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  ownNames: ['timeInForce'],
  arguments: { createStopOrder: { type: 'stop_loss_limit' } },
  params: { withdraw: { network: 'ERC20' } },
};
