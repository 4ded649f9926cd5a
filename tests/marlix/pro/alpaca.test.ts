/*
 * Checks the alpaca stream adapter on two kinds of socket: one for market data and one for the
 * account, each with its own form of login. The constants at the top hold the login exchanges, and
 * the small builders make subscriptions, book frames and order updates. A case lists frames in the
 * order in which they pass, and the values returned show which of them the adapter used, merged or
 * passed over.
 */
import { NotSupported } from '../../../marlix/base/errors.ts';
import type { Dict } from '../../../marlix/base/records.ts';
import { alpaca } from '../../../marlix/pro/alpaca.ts';
import { failureOf, testStreams } from '../streamingHarness.ts';

const crypto = 'wss://stream.data.alpaca.markets/v1beta3/crypto/us';
const [btc, eth] = ['BTC/USD', 'ETH/USD'];
const markets = [btc, eth].map((symbol) => ({ id: symbol, symbol }));
const t = '2025-01-02T03:04:05.123456789Z';
/**
 * The same moment as `t`, cut from nine decimals of a second to milliseconds: .123456789 becomes
 * 123.
 */
const timestamp = 1735787045123;

const login = { sends: { action: 'auth', key: 'key', secret: 'secret' } };
/**
 * Both greetings have the type 'success' and differ only in `msg`; they arrive as one list.
 */
const loggedIn = [
  login,
  {
    gets: [
      { T: 'success', msg: 'connected' },
      { T: 'success', msg: 'authenticated' },
    ],
  },
];
/**
 * Takes a single argument, so it can be handed to `map` directly; the index that `map` adds is
 * ignored.
 */
const subscribes = (channel: string) => ({ sends: { action: 'subscribe', [channel]: [btc] } });
/**
 * `r` marks a full snapshot when true and a change when false.
 */
const book = (r: boolean, ...bids: number[][]) => ({
  gets: [{ T: 'o', S: btc, t, r, a: [], b: bids.map(([p, s]) => ({ p, s })) }],
});
const bidsOf = async (call: Promise<Dict>) => (await call).bids.map((level: number[]) => level.join(' '));

const tradingLogin = { sends: { action: 'authenticate', data: { key_id: 'key', secret_key: 'secret' } } };
const authorization = (status: string) => ({ gets: { stream: 'authorization', data: { status } } });
/**
 * `fill` is laid beside the order, not into it: its `qty` is the size of one execution, while
 * `order.qty` and `filled_qty` are the totals of the order.
 */
const update = (event: string, filled_qty: string, filled_avg_price?: string, symbol = btc, fill?: Dict) => ({
  gets: {
    stream: 'trade_updates',
    data: {
      event,
      ...fill,
      order: {
        id: `o-${symbol}`,
        symbol,
        type: 'stop_limit',
        qty: '4',
        filled_qty,
        filled_avg_price,
        filled_at: t,
      },
    },
  },
});

testStreams(alpaca, { apiKey: 'key', secret: 'secret' }, markets, {
  'a book begins with its snapshot, and a later one replaces it': {
    // The change that comes before any snapshot is dropped, so price 1 never shows. After the
    // snapshot a size of 0 removes 100 and 98 is added; the second snapshot then leaves nothing
    // but 90.
    call: async (exchange) => [
      await bidsOf(exchange.watchOrderBook(btc)),
      await bidsOf(exchange.watchOrderBook(btc)),
      await bidsOf(exchange.watchOrderBook(btc)),
    ],
    streams: {
      [crypto]: [
        ...loggedIn,
        subscribes('orderbooks'),
        book(false, [1, 1]),
        book(true, [100, 1], [99, 2]),
        book(false, [100, 0], [98, 3]),
        book(true, [90, 1]),
      ],
    },
    returns: [['100 1', '99 2'], ['99 2', '98 3'], ['90 1']],
  },

  'a refused login is tried again; then every element of a list counts, also behind a confirmation': {
    // After the refusal the three calls run together and share one login, followed by a
    // subscription for each channel. Their data comes in one list behind the confirmation, so
    // reading only its first element would leave all three waiting. The trade costs 100 × 2 = 200.
    call: async (exchange) => [
      await failureOf(exchange.watchTicker(btc)),
      ...(await Promise.all([
        exchange.watchTicker(btc),
        exchange.watchTrades(btc),
        exchange.watchOHLCV(btc),
      ])),
    ],
    streams: {
      [crypto]: [
        login,
        { gets: [{ T: 'error', code: 402, msg: 'auth failed' }] },
        ...loggedIn,
        ...['quotes', 'trades', 'bars'].map(subscribes),
        {
          gets: [
            { T: 'subscription', quotes: [btc], trades: [btc], bars: [btc] },
            { T: 'q', S: btc, t, bp: 99, bs: 1, ap: 101, as: 2 },
            { T: 't', S: btc, t, i: 7, p: 100, s: 2, tks: 'S' },
            { T: 'b', S: btc, t, o: 1, h: 4, l: 1, c: 2, v: 9 },
          ],
        },
      ],
    },
    returns: [
      'ExchangeError: alpaca code: 402 message: auth failed',
      { symbol: btc, timestamp, bid: 99, bidVolume: 1, ask: 101, askVolume: 2 },
      [{ id: '7', side: 'sell', cost: 200 }],
      [[timestamp, 1, 4, 1, 2, 9]],
    ],
  },

  'there are only bars of one minute': {
    // The expected error has no text, so only its class matters. No stream is scripted, as the
    // refusal comes before a connection is needed.
    call: (exchange) => exchange.watchOHLCV(btc, '1h'),
    streams: {},
    throws: new NotSupported(),
  },

  'the tickers of the REST interface are read as before': {
    call: (exchange) => exchange.fetchTicker(btc),
    dialogue: { 'GET /v1beta3/crypto/us/snapshots?*': { snapshots: { [btc]: { dailyBar: { h: 120 } } } } },
    streams: {},
    returns: { symbol: btc, high: 120 },
  },

  'an own trade is the fill that the frame tells, whatever was filled before': {
    // The order stands at 4 filled for an average of 102, but this execution was 1 at 108. Amount,
    // price, cost and time must come from the execution.
    call: (exchange) => exchange.watchMyTrades(btc),
    streams: {
      'wss://api.alpaca.markets/stream': [
        tradingLogin,
        authorization('authorized'),
        { sends: { action: 'listen', data: { streams: ['trade_updates'] } } },
        update('partial_fill', '4', '102', btc, {
          execution_id: 'e1',
          qty: '1',
          price: '108',
          timestamp: '2025-01-02T03:04:06Z',
        }),
      ],
    },
    returns: [
      { id: 'e1', order: `o-${btc}`, amount: 1, price: 108, cost: 108, datetime: '2025-01-02T03:04:06Z' },
    ],
  },

  'an own trade without one is what the totals of its order have grown by': {
    // Without execution details a trade is the difference between two totals. The update with 0
    // filled and the repeated total of 1 yield no trade. From 1 at 100 to 4 at 103 the cost grows
    // by 412 − 100 = 312 and the amount by 3, so the price is 104. The eth fill in between must
    // not disturb the totals of btc.
    call: async (exchange) => {
      exchange.setSandboxMode(true);
      return [
        await failureOf(exchange.watchMyTrades(btc)),
        await exchange.watchMyTrades(btc),
        ...(await Promise.all([exchange.watchMyTrades(btc), exchange.watchOrders(eth)])),
      ];
    },
    streams: {
      'wss://paper-api.alpaca.markets/stream': [
        tradingLogin,
        authorization('unauthorized'),
        tradingLogin,
        authorization('authorized'),
        { sends: { action: 'listen', data: { streams: ['trade_updates'] } } },
        update('new', '0'),
        update('partial_fill', '1', '100'),
        update('partial_fill', '1', '100'),
        update('fill', '4', '7', eth),
        update('fill', '4', '103'),
      ],
    },
    returns: [
      'AuthenticationError: alpaca failed to authenticate.',
      [{ order: `o-${btc}`, amount: 1, price: 100, type: 'limit', takerOrMaker: 'maker', timestamp }],
      [{ amount: 3, price: 104, cost: 312 }],
      [{ symbol: eth, filled: 4, average: 7 }],
    ],
  },
});
