/*
 * Gives a probe the extra values for mexc: position ids, the two transfer account types and a
 * listen key for streaming.
 */
import type { ProbeFixture } from '../../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  params: {
    addMargin: { positionId: 1 },
    reduceMargin: { positionId: 1 },
    setLeverage: { positionId: 1 },
    fetchTransfers: { fromAccountType: 'spot', toAccountType: 'swap' },
  },
  streaming: { answers: { 'POST userDataStream': { listenKey: 'listen-key' } } },
};
