/*
 * Holds the arguments and canned answers with which the adapter is probed: one open order and a
 * websocket token.
 */
import type { ProbeFixture } from '../../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  params: { withdraw: { key: 'wallet' }, fetchOrderTrades: { trades: ['T1'] } },
  openOrders: {
    'POST OpenOrders': { error: [], result: { open: { O1: { descr: { pair: 'BTC-USDT' } } } } },
  },
  streaming: { answers: { 'POST GetWebSocketsToken': { result: { token: 'abcdefgh', expires: 900 } } } },
};
