/*
 * Plays scripted websocket conversations to the independentreserve streams and compares what the
 * watch calls return or throw. Small helpers build order book frames with a CRC32 over a
 * hand-written text, so the expected checksum does not come from the code under test. Each case
 * pairs its calls with messages listed by socket address, and the order of the messages matters: a
 * book needs its snapshot before changes count, and an `opens` entry stands where a new connection
 * is expected after a failure.
 */
import { crc32 } from 'node:zlib';
import { expect } from 'vitest';
import type { Dict } from '../../../marlix/base/records.ts';
import { independentreserve } from '../../../marlix/pro/independentreserve.ts';
import { failureOf, testStreams } from '../streamingHarness.ts';

const host = 'wss://websockets.independentreserve.com';
const symbol = 'BTC/AUD';
const markets = [
  { id: 'Xbt/Aud', symbol, baseId: 'Xbt', quoteId: 'Aud' },
  { id: 'Xbt/Sgd', symbol: 'BTC/SGD', baseId: 'Xbt', quoteId: 'Sgd' },
];

const levels = (side: number[][]) => side.map(([Price, Volume]) => ({ Price, Volume }));
/**
 * `checked` is the plain text whose CRC32 goes into the frame, not the levels themselves, so a
 * case can send a checksum that contradicts its levels.
 */
const frame = (Event: string, depth: number, bids: number[][], asks: number[][], checked: string) => ({
  gets: {
    Event,
    Channel: `orderbook/${depth}/btc/aud`,
    Time: 5,
    Data: { Bids: levels(bids), Offers: levels(asks), Crc32: crc32(checked) },
  },
});
const snapshot = (depth: number, bids: number[][], asks: number[][] = []) =>
  frame('OrderBookSnapshot', depth, bids, asks, '');
const change = (depth: number, bids: number[][], checked = '') =>
  frame('OrderBookChange', depth, bids, [], checked);
/**
 * Turning levels into strings at once keeps a result fixed while later changes alter the book; a
 * tiny amount shows as `1e-8`.
 */
const bidsOf = async (call: Promise<Dict>) => (await call).bids.map((level: number[]) => level.join(' '));

const twelveAsks = Array.from({ length: 12 }, (_, place) => [101 + place, 1]);
/**
 * Price and volume are written with eight decimals, without the point and leading zeros: 101 and 1
 * give 10100000000 and 100000000. Asks 111 and 112 are left out because the checksum covers ten
 * levels a side.
 */
const tenAsks = twelveAsks
  .slice(0, 10)
  .map(([price]) => `${price}00000000100000000`)
  .join('');

testStreams(independentreserve, {}, markets, {
  'a book comes with its first change, and after a wrong checksum from a new connection': {
    // The change at price 1 precedes the snapshot and is dropped. Removing 100 then leaves 99 with
    // 0.5, written 9900000000 and 50000000, and 1e-8 shrinks to a single 1. After the wrong
    // checksum the new book must start empty: its last text holds no asks, so leftovers of the old
    // book would break it.
    call: async (exchange) => [
      await bidsOf(exchange.watchOrderBook(symbol)),
      await bidsOf(exchange.watchOrderBook(symbol)),
      await failureOf(exchange.watchOrderBook(symbol)),
      await bidsOf(exchange.watchOrderBook(symbol)),
    ],
    streams: {
      [`${host}/orderbook/100?subscribe=BTC-AUD`]: [
        change(100, [[1, 1]]),
        snapshot(
          100,
          [
            [100, 1],
            [99, 0.5],
          ],
          twelveAsks,
        ),
        change(100, [[100, 0]], `990000000050000000${tenAsks}`),
        change(100, [[98.5, 1e-8]], `99000000005000000098500000001${tenAsks}`),
        change(100, [[97, 1]], 'other levels'),
        { opens: {} },
        snapshot(100, [[90, 1]]),
        change(100, [[90, 2]], '9000000000200000000'),
      ],
    },
    returns: [['99 0.5'], ['99 0.5', '98.5 1e-8'], expect.stringMatching(/^ChecksumError/), ['90 2']],
  },

  'each depth has its own book, and the checksum can be switched off': {
    settings: { options: { watchOrderBook: { checksum: false } } },
    // Without a limit the depth is 100. At depth 1 the new bid 100 pushes out 99, while the deep
    // book, fed from its own address, keeps both.
    call: async (exchange) => {
      const deep = await exchange.watchOrderBook(symbol);
      return [await bidsOf(exchange.watchOrderBook(symbol, 1)), deep];
    },
    streams: {
      [`${host}/orderbook/100?subscribe=BTC-AUD`]: [snapshot(100, [[100, 1]]), change(100, [[99, 2]])],
      [`${host}/orderbook/1?subscribe=BTC-AUD`]: [snapshot(1, [[99, 2]]), change(1, [[100, 1]])],
    },
    returns: [
      ['100 1'],
      {
        bids: [
          [100, 1],
          [99, 2],
        ],
        timestamp: 5,
      },
    ],
  },

  'a level that falls out of the depth does not come back': {
    // Bid 99 leaves when 100 arrives. Once 100 is removed, a book that had kept 99 would show it
    // instead of 98 and miss the checksum.
    call: async (exchange) => [
      await bidsOf(exchange.watchOrderBook(symbol, 1)),
      await bidsOf(exchange.watchOrderBook(symbol, 1)),
    ],
    streams: {
      [`${host}/orderbook/1?subscribe=BTC-AUD`]: [
        snapshot(1, [[99, 2]]),
        change(1, [[100, 1]], '10000000000100000000'),
        change(
          1,
          [
            [100, 0],
            [98, 3],
          ],
          '9800000000300000000',
        ),
      ],
    },
    returns: [['100 1'], ['98 3']],
  },

  'a trade reaches each watched market of its coin, at the price in its currency': {
    // Both calls share one connection for the coin, and the single message must resolve both: the
    // AUD market takes 100 from the price map, the SGD market 90.
    call: (exchange) => Promise.all([exchange.watchTrades(symbol), exchange.watchTrades('BTC/SGD')]),
    streams: {
      [`${host}/?subscribe=ticker-xbt`]: [
        {
          gets: {
            Event: 'Trade',
            Channel: 'ticker-xbt',
            Data: { TradeGuid: 't1', Side: 'Sell', Volume: 2, Price: { Aud: 100, Sgd: 90, Usd: 70 } },
          },
        },
      ],
    },
    returns: [
      [{ id: 't1', symbol, side: 'sell', price: 100, amount: 2 }],
      [{ symbol: 'BTC/SGD', price: 90 }],
    ],
  },

  'an unknown event fails the stream, which the next call opens again': {
    // Subscription notices and heartbeats pass without resolving the call. This trade has no
    // channel and a plain number as price, so its market comes from `Pair`. Its date is 11:00:04
    // at offset +11:00, which is 4000 ms after the epoch.
    call: async (exchange) => [
      await failureOf(exchange.watchTrades(symbol)),
      await exchange.watchTrades(symbol),
    ],
    streams: {
      [`${host}/?subscribe=ticker-xbt`]: [
        { gets: { Event: 'Error' } },
        { opens: {} },
        { gets: { Event: 'Subscriptions', Data: ['ticker-btc-aud'] } },
        { gets: { Event: 'Heartbeat' } },
        {
          gets: {
            Event: 'Trade',
            Data: {
              TradeGuid: 't1',
              Pair: 'xbt-aud',
              Side: 'Buy',
              Price: 100,
              Volume: 2,
              TradeDate: '1970-01-01T11:00:04.0000000+11:00',
            },
          },
        },
      ],
    },
    returns: [
      'NotSupported: independentreserve received an unsupported message: {"Event":"Error"}',
      [{ id: 't1', symbol, side: 'buy', cost: 200, timestamp: 4000 }],
    ],
  },
});
