/*
 * States that the secret itself travels in the `X-API-Token` header.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  secretHeader: 'X-API-Token',
  loginCarriesSecret: true,
  ownNames: ['timeInForce'],
};
