/*
 * Supplies a probe with two markets and with currencies and their networks. USDT has two networks,
 * so the withdrawal names ERC20 in its params; cancelAllOrders is given an undefined symbol.
 */
import type { ProbeFixture } from '../probeFixture.ts';

const precision = { amount: 8, price: 5 };

export const probeFixture: ProbeFixture = {
  markets: [
    { symbol: 'BTC/USDT', id: 'tBTCUST', precision },
    { symbol: 'BTC/USDT:USDT', id: 'tBTCF0:USTF0', precision },
  ],
  currencies: {
    BTC: { networks: { BTC: { id: 'bitcoin', limits: {}, info: {} } } },
    USDT: {
      networks: {
        ERC20: { id: 'tetheruse', limits: {}, info: {} },
        TRC20: { id: 'tetherusx', limits: {}, info: {} },
      },
    },
  },
  params: { withdraw: { network: 'ERC20' } },
  arguments: { withdraw: { code: 'USDT' }, cancelAllOrders: { symbol: undefined } },
};
