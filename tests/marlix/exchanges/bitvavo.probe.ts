/*
 * Holds settings, parameters and arguments for probing bitvavo: an operator id, a sub-account and
 * a cancel delay of 60 seconds.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  settings: { options: { operatorId: 7 } },
  params: { fetchTransfers: { subaccountId: '12' } },
  arguments: {
    transfer: { fromAccount: 'master', toAccount: '12' },
    cancelAllOrdersAfter: { milliseconds: 60000 },
  },
  ownNames: ['timeInForce', 'postOnly'],
};
