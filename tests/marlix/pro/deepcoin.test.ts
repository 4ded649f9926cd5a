/*
 * Plays conversations over the deepcoin sockets: one address for spot, one for swaps and a private
 * one that contains a listen key. The helpers build topic requests, their answers and the pushed
 * records, whose short field names differ in meaning between public and private frames. Scripted
 * HTTP answers hand out and extend the key, which must exist before the private socket can open.
 */
import { expect } from 'vitest';
import type { Dict } from '../../../marlix/base/records.ts';
import { deepcoin } from '../../../marlix/pro/deepcoin.ts';
import { bidsAfterChange, bidsDown } from '../bookWindow.ts';
import { failureOf, inTurn, now, testStreams } from '../streamingHarness.ts';

const spot = '/streamlet/trade/public/spot?platform=api';
const swaps = '/streamlet/trade/public/swap?platform=api';
const account = (key: string) => `/v1/private?listenKey=${key}`;
const [BTC, swap] = ['BTC/USDT', 'BTC/USDT:USDT'];
const markets = [
  { id: 'BTC-USDT', symbol: BTC },
  { id: 'BTC-USDT-SWAP', symbol: swap, contractSize: 0.001 },
];

/**
 * Action '1' subscribes and '2' unsubscribes. `LocalNo` ties an answer to its request.
 */
const sends = (Action: string, LocalNo: number, TopicID: string, filter: string) => ({
  sends: { sendTopicAction: { Action, FilterValue: `DeepCoin_${filter}`, LocalNo, ResumeNo: -1, TopicID } },
});
/**
 * A refusal has the same shape as a success and differs in the text `m` alone, so that text must
 * be examined.
 */
const answer = (A: string, L: number, m = 'Success') => ({
  gets: { a: 'RecvTopicAction', m, r: [{ d: { A, L } }] },
});
const push = (a: string, records: Dict[], more: Dict = {}) => ({
  gets: { a, ...more, r: records.map((d) => ({ d })) },
});
/**
 * `t` is 'f' for a full book and 'i' for a change, and `mt` is the number by which stale changes
 * are found. Each level is written as 'price volume', and a volume of 0 removes it.
 */
const book = (t: string, mt: number | undefined, ...bids: string[]) =>
  push(
    'PMO',
    bids.map((level) => ({ I: 'BTCUSDT', D: '0', P: level.split(' ')[0], V: level.split(' ')[1] })),
    { t, mt },
  );
const own = (action: string, ...records: Dict[]) => ({
  gets: { action, result: records.map((record) => ({ data: { I: 'BTCUSDT', ...record } })) },
});
/**
 * The expiry is in seconds while `now` is in milliseconds, hence the division.
 */
const key = (listenkey: string, seconds: number) => ({
  code: '0',
  data: { listenkey, expire_time: Math.floor(now / 1000) + seconds },
});

testStreams(deepcoin, { apiKey: 'key', secret: 'secret', password: 'password' }, markets, {
  'early changes wait for the full book, stale ones are passed over, and a later full book replaces it': {
    // Changes 10 and 11 arrive before the full book of 10. The first is already covered by it and
    // is dropped, the second is applied, which gives 100 and 98. The repeated 11 must neither add
    // 51 nor end a wait. Change 12 removes 100, the full book of 13 leaves 90 alone, and a change
    // without a number is applied as it comes.
    call: async (exchange) => {
      const bids = async () => (await exchange.watchOrderBook(swap)).bids.join(' ');
      return [await bids(), await bids(), await bids(), await bids()];
    },
    streams: {
      [swaps]: [
        sends('1', 1, '25', 'BTCUSDT_0.1'),
        book('i', 10, '50 1'),
        book('i', 11, '98 3'),
        book('f', 10, '100 1'),
        book('i', 11, '51 1'),
        book('i', 12, '100 0'),
        book('f', 13, '90 1'),
        book('i', undefined, '91 2'),
      ],
    },
    returns: ['100,1 98,3', '98,3', '90,1', '91,2 90,1'],
  },
  'a level that has fallen out of the 25 best does not stay': {
    // The new best price 1001 makes 26 levels, so the lowest one has to go. 25 remain, from 1001
    // down to 977.
    call: (exchange) => bidsAfterChange(() => exchange.watchOrderBook(swap)),
    streams: {
      [swaps]: [sends('1', 1, '25', 'BTCUSDT_0.1'), book('f', 10, ...bidsDown(25)), book('i', 11, '1001 1')],
    },
    returns: [25, 1001, 977],
  },
  'the volume of a linear swap counts contracts': {
    // 7688046 contracts of 0.001 make 7688.046. The quote volume needs no conversion.
    call: (exchange) => exchange.watchTicker(swap),
    streams: {
      [swaps]: [
        sends('1', 1, '7', 'BTCUSDT'),
        push('PO', [{ I: 'BTCUSDT', U: 1757642301089, N: 115482.9, V: 7688046, T: 885654450.392686 }]),
      ],
    },
    returns: { baseVolume: 7688.046, quoteVolume: 885654450.392686 },
  },
  'an unsubscription repeats the number of its subscription, and may be refused': {
    // The first attempt fails before anything is sent, as there is no subscription whose number
    // could be repeated. After the refusal the subscription must still be known, or the last
    // attempt would fail in the same way. The candle times 1 and 2 are seconds and become 1000 and
    // 2000.
    call: async (exchange) => [
      await failureOf(exchange.unWatchOHLCV(BTC, '1M')),
      await exchange.watchOHLCV(BTC, '1M'),
      await failureOf(exchange.unWatchOHLCV(BTC, '1M')),
      await exchange.unWatchOHLCV(BTC, '1M'),
    ],
    streams: {
      [spot]: [
        sends('1', 1, '11', 'BTC/USDT_1o'),
        push(
          'PK',
          [1, 2].map((B) => ({ I: BTC, P: '1o', B, O: 1, H: 4, L: 1, C: 2, V: 9 })),
        ),
        sends('2', 1, '11', 'BTC/USDT_1o'),
        answer('2', 1, 'localIDNotExist'),
        sends('2', 1, '11', 'BTC/USDT_1o'),
        answer('2', 1),
      ],
    },
    returns: [
      'BadRequest: deepcoin no subscription for ohlcv::BTC/USDT::1M',
      [1000, 2000].map((time) => [time, 1, 4, 1, 2, 9]),
      expect.stringMatching(/^BadRequest.*localIDNotExist/),
      true,
    ],
  },
  'a refusal reaches only its own subscription, and the time of a public trade is not its cost': {
    // Both requests share a connection, and the refusal carries number 1, so it fails the ticker
    // alone. `T` is the time here, and the cost is 100 × 2 = 200.
    call: (exchange) => Promise.all([failureOf(exchange.watchTicker(BTC)), exchange.watchTrades(BTC)]),
    streams: {
      [spot]: [
        sends('1', 1, '7', BTC),
        sends('1', 2, '2', BTC),
        answer('1', 1, 'no available source'),
        push(
          'PMT',
          ['1', '2'].map((TradeID) => ({ I: BTC, TradeID, D: '1', P: 100, V: 2, T: 1700000000 })),
        ),
      ],
    },
    returns: [
      expect.stringMatching(/^NotSupported/),
      [{ id: '1', side: 'sell', cost: 200, timestamp: 1700000000000 }, { id: '2' }],
    ],
  },
  'the private streams share a key, which is extended in time, and keep what comes while nobody waits': {
    settings: { streaming: { keepAlive: 0 } },
    // Both calls use the one key that is acquired. It lasts 3600 seconds and is extended after
    // 1800, while the socket stays open. Nobody waits for the trade that comes first, yet it must
    // be found in `myTrades` afterwards. In this private frame `T` is the cost, 199, and `TT` the
    // time. A leverage of 0 is reported as undefined.
    call: async (exchange) => [
      ...(await Promise.all([exchange.watchOrders(swap), exchange.watchPositions()])),
      [...exchange.myTrades!],
    ],
    dialogue: {
      'GET /deepcoin/listenkey/acquire': inTurn(key('first', 3600)),
      'GET /deepcoin/listenkey/extend?listenkey=first': inTurn(key('first', 5400)),
    },
    streams: {
      [account('first')]: [
        { passes: 1_800_000 },
        { after: 'GET /deepcoin/listenkey/extend?listenkey=first' },
        own('PushTrade', {
          TI: 't',
          OS: '1',
          P: 100,
          V: 2,
          T: 199,
          TT: 1700000000,
          m: '0',
          F: 0.1,
          f: 'USDT',
        }),
        own('PushOrder', { OS: '1', Or: '4', D: '0', V: 3, VT: 2 }, { OS: '2', Or: '6', V: 3, v: 1 }),
        own('PushPosition', { p: '0', Po: 2, i: '1', l: 0, U: 1700000000 }, { p: '1', Po: 1, i: '0', l: 5 }),
      ],
    },
    returns: [
      [
        { id: '1', status: 'open', side: 'buy', remaining: 1 },
        { id: '2', status: 'canceled', filled: 1 },
      ],
      [
        {
          side: 'long',
          contracts: 2,
          marginMode: 'cross',
          leverage: undefined,
          timestamp: 1700000000000,
        },
        { side: 'short', contracts: 1, marginMode: 'isolated', leverage: 5 },
      ],
      [
        {
          id: 't',
          cost: 199,
          timestamp: 1700000000000,
          takerOrMaker: 'maker',
          fee: { cost: 0.1, currency: 'USDT' },
        },
      ],
    ],
  },
  'a key is extended in its last minute, and replaced if that fails': {
    // The first key has 59 seconds left, less than a minute, so the second call extends it and
    // keeps it. The extension again gives 59 seconds, the third call's attempt is refused, and a
    // new key is acquired. That one lasts 3600 seconds, so the fourth call sends no request.
    call: async (exchange) => [
      await exchange.authenticate(),
      await exchange.authenticate(),
      await exchange.authenticate(),
      await exchange.authenticate(),
    ],
    dialogue: {
      'GET /deepcoin/listenkey/acquire': inTurn(key('first', 59), key('second', 3600)),
      'GET /deepcoin/listenkey/extend?listenkey=first': inTurn(key('first', 59), { code: '1', msg: 'gone' }),
    },
    streams: {},
    returns: ['first', 'first', 'second', 'second'],
  },
});
