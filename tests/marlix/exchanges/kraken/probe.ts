import type { ProbeFixture } from '../../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  params: { withdraw: { key: 'wallet' }, fetchOrderTrades: { trades: ['T1'] } },
};
