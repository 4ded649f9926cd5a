/*
 * Probe data whose setPositionMode arguments leave symbol undefined, with a hedged variant.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  ownNames: ['reduceOnly', 'timeInForce'],
  arguments: { setPositionMode: { symbol: undefined } },
  variants: { hedged: { settings: { options: { hedged: true } } } },
};
