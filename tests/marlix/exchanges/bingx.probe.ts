/*
 * A constant of plain data typed as ProbeFixture: three markets, of which spot and linear share
 * the id BTC-USDT, parameters for three methods, a canned streaming answer, own names and two
 * implied terms.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  markets: [
    { symbol: 'BTC/USDT', id: 'BTC-USDT' },
    { symbol: 'BTC/USDT:USDT', id: 'BTC-USDT' },
    { symbol: 'BTC/USD:BTC', id: 'BTC-USD' },
  ],
  params: {
    fetchTransfers: { fromAccount: 'spot', toAccount: 'swap' },
    setLeverage: { side: 'BOTH' },
    setMargin: { type: 1 },
  },
  streaming: { answers: { 'POST userDataStream': { listenKey: 'stand-in-listen-key' } } },
  ownNames: ['timeInForce', 'reduceOnly'],
  impliedTerms: ['swap: reduceOnly beside stopLossPrice', 'swap: reduceOnly beside takeProfitPrice'],
};
