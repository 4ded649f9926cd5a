/*
 * Supplies `tx_fee` as the extra parameter for probing withdraw().
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = { params: { withdraw: { tx_fee: '1' } } };
