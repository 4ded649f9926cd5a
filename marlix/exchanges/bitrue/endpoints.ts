/**
 * Lists the endpoints by group, version, access and method, each with its cost. The keys on the
 * way also spell the operations' names: `fapi`, `v2`, `private`, `get` and `account` make
 * `fapiV2PrivateGetAccount`, so renaming a key breaks its callers. Both kinds of perpetuals share
 * one tree and differ only in the cost of placing an order, 25 for linear and 5 for inverse. Some
 * spot costs depend on the request: `depth` rises from 1 to 10 with the limit, and `ticker/24hr`
 * costs 1 with a symbol but 40 without.
 */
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
          cancel: 10,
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
          ping: 1,
          time: 1,
          exchangeInfo: 1,
          depth: {
            cost: 1,
            byLimit: [
              [100, 1],
              [500, 5],
              [1000, 10],
            ],
          },
          trades: 1,
          historicalTrades: 5,
          aggTrades: 1,
          'ticker/24hr': { cost: 1, noSymbol: 40 },
          'ticker/price': 1,
          'ticker/bookTicker': 1,
          'market/kline': 1,
        },
      },
      private: {
        get: {
          order: 1,
          openOrders: 1,
          allOrders: 5,
          account: 5,
          myTrades: 5,
          'etf/net-value/{symbol}': 1,
          'withdraw/history': 1,
          'deposit/history': 1,
        },
        post: { order: 1, 'withdraw/commit': 1 },
        delete: { order: 1 },
      },
    },
    v2: { private: { get: { myTrades: 5 } } },
  },
  fapi: futuresGroup(25),
  dapi: futuresGroup(5),
} as const;
