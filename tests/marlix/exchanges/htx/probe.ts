import type { ProbeFixture } from '../../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  answers: { 'GET v1/account/accounts': { status: 'ok', data: [{ id: 7002, type: 'spot' }] } },
};
