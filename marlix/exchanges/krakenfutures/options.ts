import { feeTiers } from '../../base/feeTiers.ts';

export const options = {
  /** Endpoints outside the private group that are signed all the same. */
  access: {
    history: {
      GET: {
        orders: 'private',
        executions: 'private',
        triggers: 'private',
        accountlogcsv: 'private',
        'account-log': 'private',
      },
    },
  },
  settlementCurrencies: { flex: ['USDT', 'BTC', 'USD', 'GBP', 'EUR', 'USDC'] },
  symbol: { quoteIds: ['USD', 'XBT'], reversed: false },
  versions: {
    public: { GET: { historicalfundingrates: 'v4' } },
    charts: { GET: { '{price_type}/{symbol}/{interval}': 'v1' } },
    history: { GET: { orders: 'v2', executions: 'v2', triggers: 'v2', accountlogcsv: 'v2' } },
  },
  fetchTrades: { method: 'historyGetMarketSymbolExecutions' },
};

export const tradingFees = {
  tierBased: true,
  percentage: true,
  taker: 0.0005,
  maker: 0.0002,
  tiers: feeTiers([
    [0, 0.0005, 0.0002],
    [100000, 0.0004, 0.00015],
    [1000000, 0.0003, 0.000125],
    [5000000, 0.00025, 0.0001],
    [10000000, 0.0002, 0.000075],
    [20000000, 0.00015, 0.00005],
    [50000000, 0.000125, 0.000025],
    [100000000, 0.0001, 0],
  ]),
};
