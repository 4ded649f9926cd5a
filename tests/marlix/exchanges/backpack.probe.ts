/*
 * Supplies the probe with a withdrawal network and some parameter names.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  params: { withdraw: { network: 'ERC20' } },
  ownNames: ['timeInForce', 'reduceOnly', 'postOnly', 'triggerPrice'],
};
