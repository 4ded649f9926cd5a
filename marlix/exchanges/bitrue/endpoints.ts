const futuresGroup = (orderCost: number) =>
  ({
    v1: {
      public: { get: { ping: 0.24, time: 0.24, contracts: 0.24, depth: 0.24, ticker: 0.24, klines: 0.24 } },
    },
    v2: {
      private: {
        get: {
          myTrades: 5,
          openOrders: 5,
          order: 5,
          account: 5,
          leverageBracket: 5,
          commissionRate: 5,
          futures_transfer_history: 5,
          forceOrdersHistory: 5,
        },
        post: {
          positionMargin: 5,
          level_edit: 5,
          cancel: 5,
          order: orderCost,
          allOpenOrders: 5,
          futures_transfer: 5,
        },
      },
    },
  }) as const;

/** "fapi" serves the linear perpetuals, "dapi" the inverse ones. */
export const api = {
  spot: {
    kline: { public: { get: { 'public.json': 0.24, 'public{currency}.json': 0.24 } } },
    v1: {
      public: {
        get: {
          ping: 0.24,
          time: 0.24,
          exchangeInfo: 0.24,
          depth: {
            cost: 1,
            byLimit: [
              [100, 0.24],
              [500, 1.2],
              [1000, 2.4],
            ],
          },
          trades: 0.24,
          historicalTrades: 1.2,
          aggTrades: 0.24,
          'ticker/24hr': { cost: 0.24, noSymbol: 9.6 },
          'ticker/price': 0.24,
          'ticker/bookTicker': 0.24,
          'market/kline': 0.24,
        },
      },
      private: {
        get: {
          order: 5,
          openOrders: 5,
          allOrders: 25,
          account: 25,
          myTrades: 25,
          'etf/net-value/{symbol}': 0.24,
          'withdraw/history': 120,
          'deposit/history': 120,
        },
        post: { order: 5, 'withdraw/commit': 120 },
        delete: { order: 5 },
      },
    },
    v2: { private: { get: { myTrades: 1.2 } } },
  },
  fapi: futuresGroup(25),
  dapi: futuresGroup(5),
} as const;
