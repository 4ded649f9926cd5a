/*
 * Supplies the markets, params and answers with which a shared probe calls one exchange. Both
 * markets have the id btc_usdt, so an id alone does not tell spot from swap.
 */
import type { ProbeFixture } from '../probeFixture.ts';

const ofLong = { positionSide: 'LONG' };

export const probeFixture: ProbeFixture = {
  markets: ['BTC/USDT', 'BTC/USDT:USDT'].map((symbol) => ({ symbol, id: 'btc_usdt' })),
  ownNames: ['timeInForce'],
  // A spot market order is fill-or-kill unless it is told otherwise.
  impliedTerms: ['spot: FOK'],
  params: {
    addMargin: ofLong,
    reduceMargin: ofLong,
    setLeverage: ofLong,
    setMarginMode: ofLong,
    fetchLedger: { type: 'swap' },
  },
  streaming: {
    answers: {
      'POST ws-token': { result: { accessToken: 'stand-in-token' } },
      'GET future/user/v1/user/listen-key': { result: 'stand-in-listen-key' },
    },
  },
};
