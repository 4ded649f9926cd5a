/*
 * Checks the apex stream adapter on its public and its private socket. The helpers script
 * subscriptions, topic frames, the signed login and account news; the cases then follow books,
 * tickers, trades, candles, orders and positions through them. The socket addresses, the pong and
 * the signature contain the time, so they match only while the adapter reads its clock as `now`.
 * Several cases break a connection, a login or a subscription on purpose and expect the next call
 * to recover.
 */
import { createHmac } from 'node:crypto';
import { expect } from 'vitest';
import type { Dict } from '../../../marlix/base/records.ts';
import { apex } from '../../../marlix/pro/apex.ts';
import { bidsAfterChange, bidsDown } from '../bookWindow.ts';
import { failureOf, now, testStreams } from '../streamingHarness.ts';

const market = `wss://quote.omni.apex.exchange/realtime_public?v=2&timestamp=${now}`;
const account = `wss://quote.omni.apex.exchange/realtime_private?v=2&timestamp=${now}`;
const credentials = { apiKey: 'long-api-key', secret: 'secret', password: 'long-phrase' };
const [btc, eth] = ['BTC/USDT:USDT', 'ETH/USDT:USDT'];
/**
 * Public topics use `id2`, without the dash, while account news uses `id`. Both must lead to the
 * same symbol.
 */
const markets = [
  { id: 'BTC-USDT', id2: 'BTCUSDT', symbol: btc },
  { id: 'ETH-USDT', id2: 'ETHUSDT', symbol: eth },
];

const subscribes = (...args: string[]) => ({ sends: { op: 'subscribe', args } });
/**
 * `ts` counts microseconds. The adapter is expected to hand out 1735787045123, so the last three
 * digits are cut off, not rounded up from 999.
 */
const push = (topic: string, data: unknown, type = 'snapshot') => ({
  gets: { topic, type, data, ts: 1735787045123999 },
});
const book = (type: string, ...bids: string[]) =>
  push('orderBook25.H.BTCUSDT', { s: 'BTCUSDT', a: [], b: bids.map((level) => level.split(' ')) }, type);
const bidsOf = async (call: Promise<Dict>) => (await call).bids.map((level: number[]) => level.join(' '));

/**
 * The key of the HMAC is the base64 text of the secret, not the secret itself, and the signed text
 * is time, method and path without separators.
 */
const signature = createHmac('sha256', btoa('secret')).update(`${now}GET/ws/accounts`).digest('base64');
/**
 * Sent as a text inside the login message, so the order of its fields and the lack of spaces are
 * part of what is compared.
 */
const record = `{"type":"login","topics":["ws_zk_accounts_v3"],"httpMethod":"GET","requestPath":"/ws/accounts","apiKey":"long-api-key","passphrase":"long-phrase","timestamp":"${now}","signature":"${signature}"}`;
const login = { sends: { op: 'login', args: [record] } };
/**
 * The answer is a function of the request and echoes it, credentials included.
 */
const loggedIn = [login, { gets: (request: Dict) => ({ success: true, request }) }];
const news = (contents: Dict) => ({ gets: { topic: 'ws_zk_accounts_v3', contents } });
const fill = (id: string) => ({
  id,
  orderId: 'o1',
  symbol: 'BTC-USDT',
  side: 'BUY',
  liquidity: 'TAKER',
  price: '100',
  size: '2',
  fee: '0.1',
  createdAt: 5,
});
const position = (symbol: string, side: string, size: string) => ({ symbol, side, size });
/**
 * Sorted, so the order in which the adapter lists its positions does not matter.
 */
const sizesOf = async (call: Promise<Dict[]>) =>
  (await call).map(({ symbol, side, contracts }) => `${symbol} ${side} ${contracts}`).toSorted();

testStreams(apex, credentials, markets, {
  'a book begins with its snapshot; one that has missed a frame gets a new connection': {
    // The change ahead of the snapshot is dropped. The cut-off JSON text fails the third call, and
    // because a book may then lack a change, the fourth subscribes again and starts from a new
    // snapshot that no longer holds 99 or 98. That call returns the whole book, so its time can be
    // checked too.
    call: async (exchange) => [
      await bidsOf(exchange.watchOrderBook(btc)),
      await bidsOf(exchange.watchOrderBook(btc)),
      await failureOf(exchange.watchOrderBook(btc)),
      await exchange.watchOrderBook(btc),
    ],
    streams: {
      [market]: [
        subscribes('orderBook25.H.BTCUSDT'),
        book('delta', '1 1'),
        book('snapshot', '100 1', '99 2'),
        book('delta', '100 0', '98 3'),
        { gets: '{"topic":"orderB' },
        subscribes('orderBook25.H.BTCUSDT'),
        book('snapshot', '90 1'),
      ],
    },
    oddFrames: 1,
    returns: [
      ['100 1', '99 2'],
      ['99 2', '98 3'],
      expect.stringMatching(/^BadResponse/),
      { bids: [[90, 1]], timestamp: 1735787045123 },
    ],
  },

  'a level that has fallen out of the 25 best does not stay': {
    // The expected values are the number of levels, the best price and the lowest: 1001 down to
    // 977 is 25 levels. A new best bid must push out the lowest one, not make a 26th.
    call: (exchange) => bidsAfterChange(() => exchange.watchOrderBook(btc)),
    streams: {
      [market]: [
        subscribes('orderBook25.H.BTCUSDT'),
        book('snapshot', ...bidsDown(25)),
        book('delta', '1001 1'),
      ],
    },
    returns: [25, 1001, 977],
  },

  'a book has 25 levels or 200, and ends where a change is missing; the first is not compared': {
    // A limit of 50 exceeds 25 and selects the topic with 200 levels; the later calls stay on it,
    // and a limit of 1 merely shortens what they see. Update 3 is accepted after a snapshot
    // numbered 7, as the first change is not compared. From then on numbers must follow each
    // other, so 5 after 3 fails for want of 4.
    call: async (exchange) => [
      await bidsOf(exchange.watchOrderBook(btc, 50)),
      await bidsOf(exchange.watchOrderBook(btc, 1)),
      await failureOf(exchange.watchOrderBook(btc)),
    ],
    streams: {
      [market]: [
        subscribes('orderBook200.H.BTCUSDT'),
        ...(
          [
            ['snapshot', 7, '99'],
            ['delta', 3, '100'],
            ['delta', 5, '101'],
          ] as const
        ).map(([type, u, price]) =>
          push('orderBook200.H.BTCUSDT', { s: 'BTCUSDT', u, a: [], b: [[price, '1']] }, type),
        ),
      ],
    },
    returns: [['99 1'], ['100 1'], expect.stringMatching(/^ChecksumError/)],
  },

  'a refused subscription is tried again, and a ticker keeps what a change leaves out': {
    // 'handler not found' fails the call, but 'already subscribed' does not: the second call goes
    // on waiting and gets its ticker. The third call subscribes only to eth, since btc still runs.
    // The change to 101 names its market in the topic alone and leaves out the volume, which must
    // remain 7.
    call: async (exchange) => [
      await failureOf(exchange.watchTicker(btc)),
      await exchange.watchTicker(btc),
      await exchange.watchTickers([btc, eth]),
    ],
    streams: {
      [market]: [
        subscribes('instrumentInfo.H.BTCUSDT'),
        { gets: { success: false, ret_msg: 'handler not found' } },
        subscribes('instrumentInfo.H.BTCUSDT'),
        { gets: { success: false, ret_msg: 'error:already subscribed' } },
        push('instrumentInfo.H.BTCUSDT', { symbol: 'BTCUSDT', lastPrice: '100', volume24h: '7' }),
        subscribes('instrumentInfo.H.ETHUSDT'),
        push('instrumentInfo.H.BTCUSDT', { lastPrice: '101' }, 'delta'),
      ],
    },
    returns: [
      'ExchangeError: apex handler not found',
      { last: 100 },
      { [btc]: { last: 101, baseVolume: 7, timestamp: 1735787045123 } },
    ],
  },

  'trades come oldest first, candles by their timeframe, and pings go both ways': {
    // The frame lists trade 'b' before 'a', and the result must turn them round. The pong carries
    // the fixed time, whereas the adapter's own ping, due once 18 seconds have passed, need only
    // carry 13 digits. The candle's `turnover` of 9 is what ends up as its volume.
    call: async (exchange) => [await exchange.watchTrades(btc), await exchange.watchOHLCVForSymbols([[btc]])],
    streams: {
      [market]: [
        subscribes('recentlyTrade.H.BTCUSDT'),
        { gets: { op: 'ping' } },
        { sends: { op: 'pong', args: [String(now)] } },
        { passes: 18_000 },
        { sends: { op: 'ping', args: [expect.stringMatching(/^\d{13}$/)] } },
        push(
          'recentlyTrade.H.BTCUSDT',
          ['b', 'a'].map((i) => ({ i, s: 'BTCUSDT', S: 'Sell', p: '100', v: '2' })),
        ),
        subscribes('candle.1.BTCUSDT'),
        push('candle.1.BTCUSDT', [{ start: 60_000, open: 1, high: 4, low: 1, close: 2, turnover: 9 }]),
      ],
    },
    returns: [
      [{ id: 'a', symbol: btc, side: 'sell', cost: 200 }, { id: 'b' }],
      { [btc]: { '1m': [[60_000, 1, 4, 1, 2, 9]] } },
    ],
  },

  'a refused login shows no credential and is tried again; a frame without fills hands out none twice': {
    // The refusal echoes the login, so its text could leak the key, the password or the signature;
    // the filter collects those it finds and must stay empty. Later the frame with only an order
    // must not wake the trades call with f1 again: that call waits for f2 and returns it alone.
    call: async (exchange) => {
      const refusal = await failureOf(exchange.watchMyTrades());
      return [
        refusal,
        ['long-api-key', 'long-phrase', signature].filter((secret) => refusal.includes(secret)),
        await exchange.watchMyTrades(),
        ...(await Promise.all([exchange.watchMyTrades(), exchange.watchOrders(btc)])),
      ];
    },
    streams: {
      [account]: [
        login,
        { gets: (request: Dict) => ({ code: 20006, request }) },
        ...loggedIn,
        subscribes('ws_zk_accounts_v3'),
        news({ fills: [fill('f1')] }),
        news({ orders: [{ id: 'o1', symbol: 'BTC-USDT', status: 'OPEN', timeInForce: 'POST_ONLY' }] }),
        news({ fills: [fill('f2')] }),
      ],
    },
    returns: [
      expect.stringMatching(/^AuthenticationError/),
      [],
      [
        {
          id: 'f1',
          order: 'o1',
          symbol: btc,
          side: 'buy',
          takerOrMaker: 'taker',
          amount: 2,
          fee: { cost: 0.1 },
          timestamp: 5,
        },
      ],
      [{ id: 'f2' }],
      [{ id: 'o1', status: 'open', postOnly: true }],
    ],
  },

  'positions streamed during the snapshot win over it, and one without a side is closed': {
    // The stream reports 5 for btc before the REST answer with 1 arrives, and the newer 5 must
    // survive. The answer still supplies eth, which the stream had not mentioned. The closing
    // frame has an empty side, so 'short' must be carried over from the position already held.
    call: async (exchange) => [
      await sizesOf(exchange.watchPositions()),
      await sizesOf(exchange.watchPositions([eth])),
    ],
    dialogue: {
      'GET /api/v3/account': {
        data: { positions: [position('BTC-USDT', 'LONG', '1'), position('ETH-USDT', 'SHORT', '2')] },
      },
    },
    streams: {
      [account]: [
        ...loggedIn,
        news({ positions: [position('BTC-USDT', 'LONG', '5')] }),
        { answers: 'GET /api/v3/account' },
        subscribes('ws_zk_accounts_v3'),
        news({ positions: [position('ETH-USDT', '', '0')] }),
      ],
    },
    returns: [[`${btc} long 5`, `${eth} short 2`], [`${eth} short 0`]],
  },
});
