/*
 * Names two parameters as blofin's own: `reduceOnly` and `triggerPrice`.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = { ownNames: ['reduceOnly', 'triggerPrice'] };
