import type { ProbeFixture } from '../../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  params: {
    withdraw: { account_id: 'a1' },
    fetchDepositAddress: { account_id: 'a1' },
    fetchDepositAddresses: { account_id: 'a1' },
    fetchConvertTrade: { toCode: 'USDT' },
    createDepositAddress: { account_id: 'a1' },
  },
};
