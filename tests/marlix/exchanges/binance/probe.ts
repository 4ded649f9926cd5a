/*
 * A constant of plain data typed as ProbeFixture: a spot market, a linear and an inverse swap and
 * an option, parameters for two methods, a canned answer for streaming and one variant that sets
 * portfolioMargin.
 */
import type { ProbeFixture } from '../../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  markets: [
    { symbol: 'BTC/USDT' },
    { symbol: 'BTC/USDT:USDT' },
    { symbol: 'BTC/USD:BTC' },
    { symbol: 'BTC/USDT:USDT-250328-60000-C', id: 'BTC-250328-60000-C' },
  ],
  ownNames: ['timeInForce', 'reduceOnly', 'postOnly'],
  params: { fetchLedger: { type: 'future' }, fetchLedgerEntry: { type: 'option' } },
  streaming: {
    answers: { 'POST listenKey': { listenKey: 'stand-in-listen-key' } },
    // Under portfolio margin no order goes over the socket.
    variants: undefined,
  },
  variants: { 'portfolio margin': { settings: { options: { portfolioMargin: true } } } },
};
