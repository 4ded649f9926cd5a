/*
 * Gives whitebit's probe parameters, arguments, own parameter names and the answer with the
 * websocket token.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  params: { cancelAllOrdersAfter: { symbol: 'BTC/USDT' } },
  arguments: { setLeverage: { symbol: undefined } },
  ownNames: ['postOnly', 'reduceOnly'],
  streaming: { answers: { 'POST profile/websocket_token': { websocket_token: 'token' } } },
};
