/*
 * Gives weex's probe two markets with one id, own parameter names and a position id.
 */
import type { ProbeFixture } from '../probeFixture.ts';

const ofPosition = { positionId: '1' };

export const probeFixture: ProbeFixture = {
  markets: ['BTC/USDT', 'BTC/USDT:USDT'].map((symbol) => ({ symbol, id: 'BTCUSDT' })),
  ownNames: ['timeInForce', 'reduceOnly'],
  params: { addMargin: ofPosition, reduceMargin: ofPosition },
};
