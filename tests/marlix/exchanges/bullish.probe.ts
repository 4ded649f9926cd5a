import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  markets: [{ symbol: 'BTC/USDT' }, { symbol: 'BTC/USDT:USDT' }],
  answers: {
    'GET v1/users/hmac/login': { token: 'login-token' },
    'GET v1/accounts/trading-accounts': [{ tradingAccountId: '1', tradingAccountName: 'Primary Account' }],
  },
  params: { withdraw: { network: 'ERC20' } },
  ownNames: ['timeInForce', 'stopPrice'],
};
