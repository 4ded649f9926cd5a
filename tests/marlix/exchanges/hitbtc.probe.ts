import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  markets: [{ symbol: 'BTC/USDT' }, { symbol: 'BTC/USDT:USDT' }],
  params: { setLeverage: { margin_balance: '10' } },
  arguments: { reduceMargin: { amount: 0 } },
};
