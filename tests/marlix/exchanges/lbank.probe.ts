import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  // A longer secret is taken for an RSA key.
  settings: { secret: '5f3c9a7e1b2d48c6a0e4f8b1d7c3295e' },
  markets: [
    { symbol: 'BTC/USDT', id: 'btc_usdt' },
    { symbol: 'BTC/USDT:USDT', id: 'BTCUSDT' },
  ],
  params: { withdraw: { fee: '1' } },
  streaming: { answers: { 'POST subscribe/get_key': { result: true, data: 'subscribe-key' } } },
};
