/*
 * Exports the parameters, arguments and streaming answer for probing hashkey; the ledger times are
 * in milliseconds.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  ownNames: ['timeInForce'],
  params: { fetchLedger: { until: 1735787045678 } },
  arguments: { fetchLedger: { since: 1735700000000 } },
  streaming: { answers: { 'POST api/v1/userDataStream': { listenKey: 'listen-key' } } },
};
