/*
 * Supplies a canned account list whose one spot account has id 7002.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  answers: { 'GET account/accounts': { status: 'ok', data: [{ id: 7002, type: 'spot' }] } },
};
