/*
 * Supplies the probe's fixture, which lists `timeInForce` as an own name.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = { ownNames: ['timeInForce'] };
