/*
 * Drives the hashkey client through scripted quote and account connections. Public topics are
 * subscribed by message on one address; private events come over an address that contains a listen
 * key, which the client first obtains by a signed POST and later renews by PUT. The cases
 * therefore mix `dialogue`, the HTTP answers, with `streams`, and use `passes` to move the clock
 * and `after` or `answers` to fix the order between the two. Much of the checking concerns what
 * must end together with a key and what must outlive a frame.
 */
import { createHmac } from 'node:crypto';
import { expect } from 'vitest';
import { AuthenticationError } from '../../../marlix/base/errors.ts';
import type { Dict } from '../../../marlix/base/records.ts';
import { hashkey } from '../../../marlix/pro/hashkey.ts';
import { failureOf, inTurn, now, reply, testStreams } from '../streamingHarness.ts';

const quotes = 'wss://stream-glb.hashkey.com/quote/ws/v1';
const account = (key: string) => `wss://stream-glb.hashkey.com/api/v1/ws/${key}`;
const [spot, swap] = ['BTC/USDT', 'BTC/USDT:USDT'];
/**
 * The contract size matters for costs: 30 contracts at 100 cost 100 * 30 * 0.001 = 3, where the
 * same numbers in a spot market give 3000.
 */
const markets = [
  { id: 'BTCUSDT', symbol: spot },
  { id: 'BTCUSDT-PERPETUAL', symbol: swap, contractSize: 0.001 },
];

const subscribes = (topic: string) => ({ sends: { symbol: 'BTCUSDT', topic, event: 'sub' } });
/**
 * `more` goes beside the data, not into it; the book's id and the candles' klineType arrive there.
 */
const push = (topic: string, data: Dict[], more: Dict = {}) => ({
  gets: { symbol: 'BTCUSDT', topic, data, ...more },
});

const newKey = 'POST /api/v1/userDataStream';
const renewal = 'PUT /api/v1/userDataStream';
/**
 * The request for a key has no parameter but the timestamp, so the signature covers exactly
 * `timestamp=<now>`.
 */
const signature = createHmac('sha256', 'secret').update(`timestamp=${now}`).digest('hex');
/**
 * In an entry `a` is the asset, `f` the free and `l` the locked amount; the total is their sum, so
 * f '2' and l '1' give 3.
 */
const balance = (e: string, ...B: Dict[]) => ({ gets: [{ e, B }] });
/**
 * `S` is the side and `P` the number of contracts. Numbers come as text: v '5.0' is read as
 * leverage 5, and E '7' as timestamp 7.
 */
const position = (S: string, P: string) => ({
  e: 'outboundContractPositionInfo',
  E: '7',
  s: 'BTCUSDT-PERPETUAL',
  S,
  P,
  p: '100',
  v: '5.0',
  mt: 'CROSS',
});

testStreams(hashkey, { apiKey: 'key', secret: 'secret' }, markets, {
  'each frame is the whole book, and a refused subscription is tried again': {
    // Code '-1004' fails the first call, while code '0' is a mere acknowledgement and must not
    // count as an error. The limit of 1 cuts two bids to one. The second frame then replaces the
    // book: the ask of 101 is gone although no frame removed it, and the frame's id becomes the
    // nonce.
    call: async (exchange) => [
      await failureOf(exchange.watchOrderBook(spot)),
      (await exchange.watchOrderBook(spot, 1)).bids.length,
      await exchange.watchOrderBook(spot),
    ],
    streams: {
      [quotes]: [
        subscribes('depth'),
        { gets: { code: '-1004', desc: 'Bad request' } },
        subscribes('depth'),
        { gets: { code: '0', msg: 'Success' } },
        push('depth', [
          {
            t: 4,
            b: [
              ['100', '1'],
              ['99', '1'],
            ],
            a: [['101', '3']],
          },
        ]),
        push('depth', [{ t: 5, b: [['98', '2']], a: [] }], { id: 9 }),
      ],
    },
    returns: [expect.stringMatching(/^BadRequest/), 1, { bids: [[98, 2]], asks: [], timestamp: 5, nonce: 9 }],
  },

  'both sides ping by messages': {
    // A ping from the server is answered with its own number, 5. After ten quiet seconds the
    // client sends a ping itself, stamped with the time then reached. Neither may be taken for the
    // ticker that the call waits for.
    call: (exchange) => exchange.watchTicker(spot),
    streams: {
      [quotes]: [
        subscribes('realtimes'),
        { gets: { ping: 5 } },
        { sends: { pong: 5 } },
        { passes: 10_000 },
        { sends: { ping: now + 10_000 } },
        push('realtimes', [{ s: 'BTCUSDT', t: 4, c: '100' }]),
      ],
    },
    returns: { last: 100 },
  },

  'tickers, candles, and trades in the order of their times, from the sandbox': {
    // Candles are subscribed as 'kline_1h' but pushed as plain 'kline', so the timeframe must be
    // taken from `params.klineType`. The trades arrive newest first and are returned by time, t1
    // before t2. In these public trades m: true gives a taker's sell; in a private fill the same
    // letter marks the account's own side as maker.
    call: async (exchange) => {
      exchange.setSandboxMode(true);
      return [
        await exchange.watchTicker(spot),
        await exchange.watchOHLCV(spot, '1h'),
        await exchange.watchTrades(spot),
      ];
    },
    streams: {
      'wss://stream-glb.sim.hashkeydev.com/quote/ws/v1': [
        subscribes('realtimes'),
        push('realtimes', [{ s: 'BTCUSDT', t: 4, c: '100' }]),
        subscribes('kline_1h'),
        push('kline', [{ t: 6, o: '1', h: '4', l: '1', c: '2', v: '9' }], { params: { klineType: '1h' } }),
        subscribes('trade'),
        push('trade', [
          { v: 't2', t: 10, p: '100', q: '2', m: true },
          { v: 't1', t: 9, p: '100', q: '1', m: false },
        ]),
      ],
    },
    returns: [
      { symbol: spot, last: 100 },
      [[6, 1, 4, 1, 2, 9]],
      [
        { id: 't1', side: 'buy' },
        { id: 't2', side: 'sell', takerOrMaker: 'taker', cost: 200 },
      ],
    ],
  },

  'calls that start together share a key, which is renewed in time, and every event of a frame is read': {
    settings: { streaming: { keepAlive: 0 } },
    // The single answer to the POST proves that three calls use one key. The events follow the
    // renewal, which must come within 1,800,000 ms. One frame then serves all three calls:
    // watchMyTrades skips the spot fill t1 and returns t2, and SELL_CLOSE is read as a sell that
    // reduces. LONG and SHORT of one market stay two positions.
    call: (exchange) =>
      Promise.all([exchange.watchOrders(), exchange.watchMyTrades(swap), exchange.watchPositions([swap])]),
    dialogue: {
      [newKey]: inTurn(
        reply({ body: { listenKey: 'k1' }, expects: { body: `timestamp=${now}&signature=${signature}` } }),
      ),
      [renewal]: inTurn({}),
    },
    streams: {
      [account('k1')]: [
        { passes: 1_800_000 },
        { after: renewal },
        {
          gets: [
            {
              e: 'executionReport',
              s: 'BTCUSDT',
              i: 'o1',
              S: 'BUY',
              o: 'LIMIT_MAKER',
              X: 'FILLED',
              q: '2',
              z: '2',
              Z: '200',
              n: '0.1',
              N: 'BTC',
            },
            {
              e: 'contractExecutionReport',
              s: 'BTCUSDT-PERPETUAL',
              i: 'o2',
              S: 'SELL_CLOSE',
              o: 'LIMIT',
              n: '0',
            },
            { e: 'ticketInfo', s: 'BTCUSDT', T: 't1', o: 'o1', S: 'BUY', m: true },
            {
              e: 'ticketInfo',
              s: 'BTCUSDT-PERPETUAL',
              T: 't2',
              o: 'o2',
              S: 'SELL',
              m: true,
              p: '100',
              q: '30',
            },
            position('LONG', '3'),
            position('SHORT', '1'),
          ],
        },
      ],
    },
    returns: [
      [
        {
          id: 'o1',
          type: 'limit',
          postOnly: true,
          status: 'closed',
          cost: 200,
          fee: { cost: 0.1, currency: 'BTC' },
        },
        { id: 'o2', symbol: swap, type: undefined, side: 'sell', reduceOnly: true },
      ],
      [{ id: 't2', order: 'o2', side: 'sell', takerOrMaker: 'maker', cost: 3 }],
      [
        { side: 'long', contracts: 3, leverage: 5, marginMode: 'cross', timestamp: 7 },
        { side: 'short', contracts: 1 },
      ],
    ],
  },

  'nobody knows what a fill has cost in a contract that is not listed': {
    // The market is unknown for both NEWUSDT ids, but the '-PERPETUAL' ending marks a contract.
    // Its size is unknown too, so the cost stays undefined instead of a wrong 3000; the spot id
    // needs no size, and 100 * 30 holds.
    call: (exchange) => exchange.watchMyTrades(),
    dialogue: { [newKey]: { listenKey: 'k1' } },
    streams: {
      [account('k1')]: [
        {
          gets: ['BTCUSDT-PERPETUAL', 'NEWUSDT-PERPETUAL', 'NEWUSDT'].map((s) => ({
            e: 'ticketInfo',
            s,
            T: s,
            p: '100',
            q: '30',
          })),
        },
      ],
    },
    returns: [{ cost: 3 }, { cost: undefined }, { cost: 3000 }],
  },

  'the snapshot of a balance lies under what was pushed meanwhile, and the accounts stay apart': {
    // The contract frame comes first but does not answer the spot call; its 50 USDT go under
    // `swap`. The snapshot arrives after the pushes and is older than they are: its BTC of 1 must
    // not replace the pushed 3, while ETH, which no push mentioned, is filled in with 7.
    call: async (exchange) => [
      await exchange.watchBalance(),
      await exchange.watchBalance(),
      exchange.balance,
    ],
    dialogue: {
      [newKey]: { listenKey: 'k1' },
      'GET /api/v1/account?*': {
        balances: [
          { asset: 'BTC', free: '1', locked: '0' },
          { asset: 'ETH', free: '7', locked: '0' },
        ],
      },
    },
    streams: {
      [account('k1')]: [
        balance('outboundContractAccountInfo', { a: 'USDT', f: '50', l: '0' }),
        balance('outboundAccountInfo', { a: 'BTC', f: '2', l: '1' }, { a: 'USDT', f: '5', l: '0' }),
        { answers: 'GET /api/v1/account?*' },
      ],
    },
    returns: [
      { total: { BTC: 3, USDT: 5 } },
      { total: { BTC: 3, USDT: 5, ETH: 7 } },
      { swap: { total: { USDT: 50 } } },
    ],
  },

  'a failed renewal and an error frame each end the key, and the balances of its connection': {
    settings: { options: { listenKeyRefreshRate: 5000, fetchBalanceSnapshot: false } },
    // The rate of 5000 ms brings the renewal of k1, whose refusal fails the first call; the error
    // frame fails the second, on k2. Each following call must fetch a new key. The BTC pushed over
    // k1 may not show up at the end, so k3 yields ETH alone; with the snapshot turned off, nothing
    // else could supply a balance.
    call: async (exchange) => [
      await failureOf(exchange.watchOrders()),
      await failureOf(exchange.watchOrders()),
      Object.keys((await exchange.watchBalance()).total),
    ],
    dialogue: {
      [newKey]: inTurn({ listenKey: 'k1' }, { listenKey: 'k2' }, { listenKey: 'k3' }),
      [renewal]: reply({ body: { code: '0003' }, expects: { body: /&listenKey=k1&/ } }),
    },
    streams: {
      [account('k1')]: [balance('outboundAccountInfo', { a: 'BTC', f: '2', l: '1' }), { passes: 5000 }],
      [account('k2')]: [{ gets: { code: '-1001' } }],
      [account('k3')]: [balance('outboundAccountInfo', { a: 'ETH', f: '1', l: '0' })],
    },
    returns: [expect.stringMatching(/^RateLimitExceeded/), expect.stringMatching(/^ExchangeError/), ['ETH']],
  },

  'an answer without a key opens nothing': {
    // An answer without `listenKey` must fail the call, since the address of the account stream
    // cannot be formed without it.
    call: (exchange) => exchange.watchOrders(),
    dialogue: { [newKey]: {} },
    streams: {},
    throws: new AuthenticationError(),
  },
});
