/*
 * Checks the alpaca adapter against scripted dialogues: which host and query a call uses, what
 * body it sends and what it makes of the answer. The first group has no markets given and reads
 * them from the sandbox; the second starts with BTC/USD alone. An empty dialogue means that a call
 * must be refused before anything is sent. Query strings are part of the dialogue's keys, so a
 * changed order of parameters also fails a case.
 */
import { BadSymbol, InsufficientFunds, NotSupported } from '../../../marlix/base/errors.ts';
import { alpaca } from '../../../marlix/exchanges/alpaca/index.ts';
import { now, reply, testAdapter } from '../harness.ts';

const credentials = { apiKey: 'key', secret: 'secret' };
const markets = [{ id: 'BTC/USD', symbol: 'BTC/USD' }];
/**
 * Lower-case names, as Node reports the headers of a request.
 */
const login = { 'apca-api-key-id': 'key', 'apca-api-secret-key': 'secret', 'apca-partner-id': 'marlix' };

testAdapter(alpaca, credentials, undefined, {
  'the sandbox has a trading host of its own, where markets and the account need the login': {
    // What is used is the equity without the cash, 100 - 30 = 70. An asset whose symbol has no
    // quote, as `ACME`, is listed against USD and keeps its id.
    call: async (exchange) => ({ balance: await exchange.fetchBalance(), markets: exchange.markets }),
    settings: { sandbox: true },
    dialogue: {
      'GET https://paper-api.alpaca.markets/v2/assets?asset_class=crypto&status=active': [
        { symbol: 'BTC/USD', status: 'active', min_trade_increment: '0.0001', price_increment: '1' },
        { symbol: 'ACME', class: 'us_equity' },
      ],
      'GET https://paper-api.alpaca.markets/v2/account': { currency: 'USD', cash: '30', equity: '100' },
    },
    headers: login,
    returns: {
      balance: { USD: { free: 30, used: 70, total: 100 } },
      markets: {
        'BTC/USD': { active: true, precision: { amount: 0.0001, price: 1 } },
        'ACME/USD': { id: 'ACME' },
      },
    },
  },
});

/**
 * Shared by tickers and candles. From an open of 1 to a close of 2 it rises by 100 percent.
 */
const bar = { t: '2025-01-01T15:00:00Z', o: 1, h: 4, l: 0.5, c: 2, v: 7 };

testAdapter(alpaca, credentials, markets, {
  'the clock is read with all of its offset': {
    // Taking 5:30 from 09:04:05 gives 03:34:05 UTC, and the nanoseconds are cut to 678 ms.
    call: (exchange) => exchange.fetchTime(),
    dialogue: { 'GET /v2/clock': { timestamp: '2024-01-02T09:04:05.678901234+05:30' } },
    returns: Date.UTC(2024, 0, 2, 3, 34, 5, 678),
  },
  'market data comes from its own host, without the login': {
    // `last` is the close of the daily bar, 2, and not the latest trade at 3. The headers are
    // returned with the ticker because an expected header could only prove presence, not absence.
    call: async (exchange) => ({
      ticker: await exchange.fetchTicker('BTC/USD', { loc: 'eu' }),
      headers: JSON.stringify(exchange.last_request_headers),
    }),
    dialogue: {
      'GET https://data.alpaca.markets/v1beta3/crypto/eu/snapshots?symbols=BTC%2FUSD': {
        snapshots: {
          'BTC/USD': {
            dailyBar: { ...bar, n: 40 },
            latestQuote: { t: bar.t, bp: 1.9 },
            latestTrade: { p: 3 },
          },
        },
      },
    },
    returns: {
      ticker: {
        symbol: 'BTC/USD',
        last: 2,
        percentage: 100,
        bid: 1.9,
        quoteVolume: undefined,
        datetime: bar.t,
      },
      headers: '{}',
    },
  },
  'candles start at the very time, and the latest comes alone': {
    // The bars endpoint answers with a list for each symbol, the latest one with a single bar,
    // which still has to come back as a candle. The close of 3 tells the two apart.
    call: async (exchange) => [
      ...(await exchange.fetchOHLCV('BTC/USD', '1h', Date.UTC(2025, 0, 1, 15), 5)),
      ...(await exchange.fetchOHLCV('BTC/USD', '1h', undefined, 5, {
        method: 'marketPublicGetV1beta3CryptoLocLatestBars',
      })),
    ],
    dialogue: {
      'GET /v1beta3/crypto/us/bars?symbols=BTC%2FUSD&limit=5&start=2025-01-01T15%3A00%3A00.000Z&timeframe=1H':
        {
          bars: { 'BTC/USD': [bar] },
        },
      'GET /v1beta3/crypto/us/latest/bars?symbols=BTC%2FUSD': { bars: { 'BTC/USD': { ...bar, c: 3 } } },
    },
    returns: [
      [Date.UTC(2025, 0, 1, 15), 1, 4, 0.5, 2, 7],
      [Date.UTC(2025, 0, 1, 15), 1, 4, 0.5, 3, 7],
    ],
  },
  'without a time the latest trades and candles come': {
    // Without a `since`, both ask for the newest entries first by `sort=desc`; the trades are then
    // returned oldest first. With a limit the candles start only as far back as that many need,
    // and without one at 1970. The letter case in `1H` and `1M` matters, since the unified `1m`
    // means minutes.
    call: async (exchange) => [
      await exchange.fetchTrades('BTC/USD', undefined, 5),
      await exchange.fetchOHLCV('BTC/USD', '1h', undefined, 3),
      await exchange.fetchOHLCV('BTC/USD', '1M'),
    ],
    dialogue: {
      'GET /v1beta3/crypto/us/trades?symbols=BTC%2FUSD&start=1970-01-01T00%3A00%3A00.000Z&limit=5&sort=desc':
        {
          trades: {
            'BTC/USD': [
              { i: 2, t: '2025-01-02T03:00:00Z' },
              { i: 1, t: '2025-01-02T02:00:00Z' },
            ],
          },
        },
      'GET /v1beta3/crypto/us/bars?symbols=BTC%2FUSD&limit=3&start=2025-01-02T00%3A04%3A05.678Z&sort=desc&timeframe=1H':
        { bars: { 'BTC/USD': [bar] } },
      'GET /v1beta3/crypto/us/bars?symbols=BTC%2FUSD&start=1970-01-01T00%3A00%3A00.000Z&sort=desc&timeframe=1M':
        { bars: {} },
    },
    returns: [[{ id: '1' }, { id: '2' }], [[Date.UTC(2025, 0, 1, 15), 1, 4, 0.5, 2, 7]], []],
  },
  'the status of a cancel is not that of its order': {
    // The 500 inside the list is the outcome of one cancel as an HTTP status. Read as an order
    // status it would mislead, so the order has none.
    call: (exchange) => exchange.cancelAllOrders(),
    dialogue: { 'DELETE /v2/orders': reply({ status: 207, body: [{ id: 'o1', status: 500 }] }) },
    returns: [{ id: 'o1', status: undefined }],
  },
  'a limit order with a stop price becomes a stop order': {
    // The type goes out as `stop_limit` and comes back as `limit` with a trigger price. Numbers
    // are sent as text, the stop price 95.011 as 95.01, and `pending_new` already counts as open.
    call: (exchange) =>
      exchange.createStopOrder('BTC/USD', 'limit', 'buy', 1, 100, 95.011, {
        clientOrderId: 'c1',
        timeInForce: 'IOC',
      }),
    dialogue: {
      'POST /v2/orders': { id: 'o1', order_type: 'stop_limit', status: 'pending_new', stop_price: '95.01' },
    },
    headers: { ...login, 'content-type': 'application/json' },
    body: {
      symbol: 'BTC/USD',
      side: 'buy',
      type: 'stop_limit',
      qty: '1',
      limit_price: '100',
      stop_price: '95.01',
      time_in_force: 'ioc',
      client_order_id: 'c1',
    },
    returns: { id: 'o1', type: 'limit', status: 'open', triggerPrice: 95.01 },
  },
  'a cost goes out in place of the quantity, under a new client id': {
    // A pattern is needed because the 32 hex digits of the client id differ on each call. Anchored
    // at both ends, it also shows that no `qty` is sent. The cost 50.509 is cut to 50.50, where
    // rounding would give 50.51.
    call: (exchange) => exchange.createMarketOrderWithCost('BTC/USD', 'sell', 50.509),
    dialogue: { 'POST /v2/orders': { id: 'o1' } },
    body: /^\{"symbol":"BTC\/USD","side":"sell","type":"market","notional":"50.5","time_in_force":"gtc","client_order_id":"marlix_[\da-f]{32}"\}$/,
  },
  'a market order cannot wait': {
    call: (exchange) => exchange.createOrder('BTC/USD', 'market', 'buy', 1, undefined, { triggerPrice: 95 }),
    dialogue: {},
    throws: new NotSupported(
      'alpaca createOrder() does not support stop orders for market orders, only stop_limit orders are supported',
    ),
  },
  'a type without a limit would lose its price': {
    // The price of 95 has no field to go to in such an order, so the call is refused instead of
    // dropping it silently.
    call: (exchange) => exchange.createOrder('BTC/USD', 'trailing_stop', 'sell', 1, 95, { trail_percent: 1 }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'an order cannot be for the day alone': {
    call: (exchange) => exchange.createOrder('BTC/USD', 'limit', 'buy', 1, 100, { timeInForce: 'day' }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'a range of orders has both ends': {
    // A `since` of 0 is falsy but still a time, and has to be sent as `after` in 1970.
    call: (exchange) => exchange.fetchClosedOrders('BTC/USD', 0, 5, { until: 1000 }),
    dialogue: {
      'GET /v2/orders?status=closed&symbols=BTC%2FUSD&until=1970-01-01T00%3A00%3A01.000Z&after=1970-01-01T00%3A00%3A00.000Z&direction=asc&limit=5':
        [],
    },
    returns: [],
  },
  'the fills of a market are picked out of a whole page': {
    // The request names no market, so the limit of 1 must not become the page size: a page of one
    // would hold `f1` alone, which is of another market. The limit applies after the filter and
    // leaves out `f3`. The cost is 100 * 2 = 200.
    call: (exchange) => exchange.fetchMyTrades('BTC/USD', 0, 1),
    dialogue: {
      'GET /v2/account/activities/FILL?after=1970-01-01T00%3A00%3A00.000Z&direction=asc&page_size=100': [
        { id: 'f1', symbol: 'ACME', price: '5', qty: '1', transaction_time: '1970-01-01T00:00:01Z' },
        {
          id: 'f2',
          symbol: 'BTC/USD',
          side: 'sell',
          price: '100',
          qty: '2',
          transaction_time: '1970-01-01T00:00:02Z',
        },
        { id: 'f3', symbol: 'BTC/USD', price: '101', qty: '1', transaction_time: '1970-01-01T00:00:03Z' },
      ],
    },
    returns: [{ id: 'f2', side: 'sell', cost: 200 }],
  },
  'a withdrawal carries its tag behind the address, and has two fees': {
    // The fees are added as decimals: 0.1 + 0.2 in floating point would give 0.30000000000000004.
    call: (exchange) => exchange.withdraw('BTC', 1, 'bc1qabc', '123'),
    dialogue: {
      'POST /v2/wallets/transfers': { id: 'w1', direction: 'OUTGOING', fees: '0.1', network_fee: '0.2' },
    },
    body: { asset: 'BTC', address: 'bc1qabc:123', amount: '1' },
    returns: { id: 'w1', type: 'withdrawal', fee: { cost: 0.3, currency: 'BTC' } },
  },
  'deposits until a time are picked out of all that there are': {
    // The request carries no range, so the adapter filters the answer itself. `t3` is too late,
    // `t2` lies exactly on `until` and counts, and the limit of 1 keeps it rather than the older
    // `t1`.
    call: (exchange) => exchange.fetchDeposits('BTC', undefined, 1, { until: Date.UTC(2025, 0, 2) }),
    dialogue: {
      'GET /v2/wallets/transfers': [3, 2, 1].map((day) => ({
        id: `t${day}`,
        direction: 'INCOMING',
        asset: 'BTC',
        created_at: `2025-01-0${day}T00:00:00Z`,
      })),
    },
    returns: [{ id: 't2' }],
  },
  'deposits come all at once, however many they are': {
    // The transfers lie one millisecond apart, the oldest 49 ms back and so well within the
    // `since` of 1000 ms ago. None may be cut off for want of a limit.
    call: async (exchange) =>
      (await exchange.fetchDeposits('BTC', now - 1000, undefined, { paginate: true })).length,
    dialogue: {
      'GET /v2/wallets/transfers': Array.from({ length: 50 }, (_, id) => ({
        id: `t${id}`,
        direction: 'INCOMING',
        asset: 'BTC',
        created_at: new Date(now - id).toISOString(),
      })),
    },
    returns: 50,
  },
  'an error is known by its code first': {
    // Code and message point to different errors here. The message alone would make it a
    // `BadSymbol`, as the next case shows.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: {
      'GET /v2/account': reply({ status: 403, body: { code: 40310000, message: 'Invalid symbol' } }),
    },
    throws: new InsufficientFunds(),
  },
  'and else by its message, under any status': {
    // The status is 200 and the code decides nothing, which leaves the start of the message to
    // pick the error.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: { 'GET /v2/account': { code: 1, message: 'Invalid symbol X' } },
    throws: new BadSymbol('alpaca {"code":1,"message":"Invalid symbol X"}'),
  },
});
