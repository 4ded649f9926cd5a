/*
 * Tests the `bitrue` class on three kinds of connection: books of pairs, all public data of
 * perpetuals, and an account stream whose address contains a listen key. That key is first fetched
 * by a signed request, which `dialogue` answers, and must be refreshed while the stream is in use.
 * Public frames arrive gzipped and are matched to their call by channel; account frames are plain
 * and are told apart by `e`.
 */
import { createHmac } from 'node:crypto';
import { expect } from 'vitest';
import { AuthenticationError } from '../../../marlix/base/errors.ts';
import type { Dict } from '../../../marlix/base/records.ts';
import { bitrue } from '../../../marlix/pro/bitrue.ts';
import { failureOf, gzipped, inTurn, now, reply, testStreams } from '../streamingHarness.ts';

const futures = 'wss://fmarket-ws.bitrue.com/kline-api/ws';
const account = (key: string) => `wss://wsapi.bitrue.com/stream?listenKey=${key}`;
const [spot, swap] = ['BTC/USDT', 'BTC/USDT:USDT'];
const markets = [
  { id: 'BTCUSDT', symbol: spot },
  { id: 'E-BTC-USDT', symbol: swap, contractSize: 0.1 },
];

const subscribes = (cb_id: string, kind: string) => ({
  sends: { event: 'sub', params: { cb_id, channel: `market_${cb_id}_${kind}` } },
});
/** A frame of the channel that was subscribed last. */
const push = (tick?: Dict) => ({
  // Finding the first message with an `event` gives the latest subscription, so the sent messages
  // must run from newest to oldest. A `pong` reply has no `event` and is stepped over. At least
  // one subscription must come before.
  gets: (...sent: Dict[]) =>
    gzipped({ channel: sent.find(({ event }) => event)!.params.channel, ts: 5, tick }),
});
const bidsOf = async (call: Promise<Dict>) => (await call).bids.map((level: number[]) => level.join(' '));

/**
 * The signature depends on the exact text, so the order of the two parameters must match the
 * request body.
 */
const query = `timestamp=${now}&recvWindow=5000`;
const signature = createHmac('sha256', 'secret').update(query).digest('hex');
const newKey = 'POST https://open.bitrue.com/poseidon/api/v1/listenKey';
const key = (listenKey: string) => ({ code: 200, data: { listenKey } });
const listens = (channel: string) => ({ sends: { event: 'sub', params: { channel } } });
/**
 * In an entry, `F` is the free and `L` the locked amount; `T` and `t` tell whether they have
 * changed, with 0 for no change.
 */
const balance = (...B: Dict[]) => ({ gets: { e: 'BALANCE', B } });

testStreams(bitrue, { apiKey: 'key', secret: 'secret' }, markets, {
  'each frame with levels is the whole book, and a ping is answered': {
    // The frame without a tick must not answer the second call. The last frame replaces the book,
    // so 100 is gone rather than listed above 99.
    call: async (exchange) => [
      await bidsOf(exchange.watchOrderBook(spot)),
      await bidsOf(exchange.watchOrderBook(spot)),
    ],
    streams: {
      'wss://ws.bitrue.com/market/ws': [
        subscribes('btcusdt', 'simple_depth_step0'),
        { gets: { ping: 17 } },
        { sends: { pong: 17 } },
        push({ buys: [['100', '1']], asks: [] }),
        push(),
        push({ buys: [['99', '2']], asks: [] }),
      ],
    },
    returns: [['100 1'], ['99 2']],
  },

  'the size of a contract counts once in all records of a perpetual': {
    // With a contract size of 0.1, 3 contracts are 0.3 and cost 30, and the ticker's 30 and 3000
    // become 3 and 300. The comparison is exact: in plain floating point 3 * 0.1 gives
    // 0.30000000000000004, which would fail here. The rise of 0.07 is a fraction and becomes 7
    // percent.
    call: async (exchange) => [
      await bidsOf(exchange.watchOrderBook(swap)),
      await exchange.watchTrades(swap),
      await exchange.watchOHLCV(swap, '1h'),
      await exchange.watchTicker(swap),
    ],
    streams: {
      [futures]: [
        subscribes('e_btcusdt', 'depth_step0'),
        push({ buys: [[100, 3]], asks: [] }),
        subscribes('e_btcusdt', 'trade_ticker'),
        push({ data: [{ ts: 4, side: 'SELL', price: 100, vol: 3 }] }),
        subscribes('e_btcusdt', 'kline_60min'),
        push({ id: 3600, open: 1, high: 4, low: 1, close: 2, vol: 30 }),
        subscribes('e_btcusdt', 'ticker'),
        push({ close: 100, rose: 0.07, vol: 30, amount: 3000 }),
      ],
    },
    returns: [
      ['100 0.3'],
      [{ symbol: swap, timestamp: 4, side: 'sell', amount: 0.3, cost: 30 }],
      [[3_600_000, 1, 4, 1, 2, 3]],
      { timestamp: 5, last: 100, percentage: 7, baseVolume: 3, quoteVolume: 300 },
    ],
  },

  'spot markets have only books, and not every timeframe has a channel': {
    // With no streams in the script, both calls must fail before anything is opened.
    call: (exchange) =>
      Promise.all([exchange.watchTrades(spot), exchange.watchOHLCV(swap, '3m')].map(failureOf)),
    streams: {},
    returns: [
      'NotSupported: bitrue watchTrades is only supported for swap markets',
      'NotSupported: bitrue watchOHLCV does not support timeframe 3m',
    ],
  },

  'calls share one listen key, and the part of a balance that has not changed stays': {
    // Two calls start together but just one reply with a key is listed, so they must share the
    // request and the connection. The last balance frame has `t: 0`, so its locked 0 is ignored:
    // used stays 1 and the total is 2 + 1 = 3.
    call: async (exchange) => [
      ...(await Promise.all([exchange.watchBalance(), exchange.watchOrders(spot)])),
      await exchange.watchBalance(),
    ],
    dialogue: {
      [newKey]: inTurn(reply({ body: key('k1'), expects: { body: `${query}&signature=${signature}` } })),
    },
    streams: {
      [account('k1')]: [
        listens('user_balance_update'),
        listens('user_order_update'),
        balance({ a: 'btc', F: '5', T: 1, L: '1', t: 1 }),
        {
          gets: {
            e: 'ORDER',
            i: 7,
            s: 'btcusdt',
            o: 1,
            S: 2,
            X: 4,
            q: '3',
            z: '1',
            Y: '100',
            N: 'usdt',
            n: '0.1',
          },
        },
        balance({ a: 'btc', F: '2', T: 2, L: '0', t: 0 }),
      ],
    },
    returns: [
      { BTC: { free: 5, used: 1, total: 6 } },
      [{ id: '7', type: 'limit', side: 'sell', status: 'canceled', remaining: 2, fee: { currency: 'USDT' } }],
      { BTC: { free: 2, used: 1, total: 3 } },
    ],
  },

  'a failed refresh reaches those who wait, and the next call gets a new key': {
    settings: { options: { listenKeyRefreshRate: 5000 } },
    // After 5000 ms the refresh of `k1` is refused, and that error must reach the waiting call
    // instead of leaving it hanging. The dead key is dropped, so the next call requests `k2` and
    // connects to its address.
    call: async (exchange) => [await failureOf(exchange.watchBalance()), await exchange.watchBalance()],
    dialogue: {
      [newKey]: inTurn(key('k1'), key('k2')),
      'PUT /poseidon/api/v1/listenKey/k1': { code: -1125, msg: 'This listenKey does not exist.' },
    },
    streams: {
      [account('k1')]: [listens('user_balance_update'), { passes: 5000 }],
      [account('k2')]: [listens('user_balance_update'), balance({ a: 'btc', F: '5', T: 1 })],
    },
    returns: [expect.stringMatching(/^NetworkError.*does not exist/), { BTC: { free: 5 } }],
  },

  'a quiet account stays connected by pongs that nobody asks for': {
    // In four rounds of 30 seconds a `pong` goes out with the current time as text, though no ping
    // came. The order's time is taken from `O`, not from `E`, which is 1 ms later.
    call: (exchange) => exchange.watchOrders(),
    dialogue: { [newKey]: key('k1') },
    streams: {
      [account('k1')]: [
        listens('user_order_update'),
        ...[1, 2, 3, 4].flatMap((count) => [
          { passes: 30_000 },
          { sends: { event: 'pong', ts: String(now + count * 30_000) } },
        ]),
        { gets: { e: 'executionReport', i: 7, s: 'btcusdt', X: 1, E: now + 1, O: now } },
      ],
    },
    returns: [{ id: '7', status: 'open', timestamp: now }],
  },

  'an answer without a key opens no connection': {
    // The reply's code signals success, so the missing key itself must be noticed, before an
    // address is built from it.
    call: (exchange) => exchange.watchOrders(),
    dialogue: { [newKey]: { code: 200, data: {} } },
    streams: {},
    throws: new AuthenticationError(),
  },
});
