/*
 * Plays scripted WebSocket conversations against ndax and compares what its watch methods return
 * or how they fail. Small helpers build the frames, whose payload `o` is JSON text inside the
 * frame. Each case gives testStreams a `call` and the frames in the order they go out and come in.
 * The awaits in a `call` share one script, so moving a call or a frame changes which data answers
 * it.
 */
import { expect } from 'vitest';
import type { Dict } from '../../../marlix/base/records.ts';
import { ndax } from '../../../marlix/pro/ndax.ts';
import { failureOf, testStreams } from '../streamingHarness.ts';

const stream = 'wss://api.ndax.io/WSGateway';
const symbol = 'BTC/CAD';

/**
 * The payload is text, so the order of its keys is part of what is expected: OMSId, InstrumentId,
 * then the extra fields.
 */
const subscribes = (i: number, n: string, fields: Dict = {}) => ({
  sends: { m: 0, i, n, o: JSON.stringify({ OMSId: 1, InstrumentId: 8, ...fields }) },
});
const answers = (payload: unknown) => ({
  gets: ({ i, n }: Dict) => ({ m: 1, i, n, o: JSON.stringify(payload) }),
});
const push = (n: string, payload: unknown) => ({ gets: { m: 3, i: 2, n, o: JSON.stringify(payload) } });

/**
 * The id comes back as the nonce and id * 10 as the timestamp: level(4, ...) leads to nonce 4 and
 * timestamp 40. Side 0 is a bid, side 1 an ask.
 */
const level = (id: number, action: number, price: number | null, amount: number, side = 0) => [
  id,
  0,
  id * 10,
  action,
  0,
  0,
  price,
  8,
  amount,
  side,
];
const bidsOf = async (call: Promise<Dict>) => (await call).bids.map((each: number[]) => each.join(' '));

const minutes = { Interval: 60, IncludeLastCount: 100 };
/**
 * High and low stand before open and close here, unlike in the returned candle: piece(0, 10, 1e-8)
 * has to become '0 10 11 9 10 1e-8'.
 */
const piece = (time: number, price: number, volume: number) => [
  time,
  price + 1,
  price - 1,
  price,
  price,
  volume,
  0,
  0,
  8,
];
const candlesOf = async (call: Promise<unknown[][]>) => (await call).map((candle) => candle.join(' '));

testStreams(ndax, {}, [{ id: '8', symbol }], {
  'a book begins with the answer, has the depth that was asked for, and starts again after a broken payload':
    {
      // The bid at 1 comes before the answer and must not show up. Later, action 2 removes the ask
      // at 105, 0 adds 101 and 1 sets 100 to 5, while action 7 and the row without a price add
      // nothing. Depth 2 then cuts off the bid at 99.
      call: async (exchange) => [
        await bidsOf(exchange.watchOrderBook(symbol, 2)),
        await exchange.watchOrderBook(symbol, 2),
        await failureOf(exchange.watchOrderBook(symbol, 2)),
        await bidsOf(exchange.watchOrderBook(symbol)),
      ],
      streams: {
        [stream]: [
          subscribes(1, 'SubscribeLevel2', { Depth: 2 }),
          push('Level2UpdateEvent', [level(1, 0, 1, 1)]),
          answers([level(2, 0, 100, 1), level(2, 0, 99, 2), level(2, 0, 105, 1, 1)]),
          push('Level2UpdateEvent', [
            level(4, 2, 105, 1, 1),
            level(3, 0, 101, 3),
            level(3, 1, 100, 5),
            level(3, 7, 102, 1),
            level(3, 0, null, 1, 1),
          ]),
          { gets: { m: 3, i: 4, n: 'Level2UpdateEvent', o: '[[5,0' } },
          subscribes(2, 'SubscribeLevel2', { Depth: 100 }),
          answers([]),
        ],
      },
      oddFrames: 1,
      returns: [
        ['100 1', '99 2'],
        {
          bids: [
            [101, 3],
            [100, 5],
          ],
          asks: [],
          nonce: 4,
          timestamp: 40,
        },
        expect.stringMatching(/^BadResponse/),
        [],
      ],
    },

  'a refusal fails its own subscription alone': {
    // Both calls are open at once, and the number 1 in the refusal ties it to the ticker. The
    // second refusal is plain text instead of JSON, and an `errormsg` of null is no refusal. In a
    // trade, index 8 gives the side: 1 sells, 0 buys.
    call: async (exchange) => [
      ...(await Promise.all([failureOf(exchange.watchTicker(symbol)), exchange.watchTrades(symbol)])),
      await failureOf(exchange.watchTicker(symbol)),
      await exchange.watchTicker(symbol),
    ],
    streams: {
      [stream]: [
        subscribes(1, 'SubscribeLevel1'),
        subscribes(2, 'SubscribeTrades', { IncludeLastCount: 100 }),
        {
          gets: {
            m: 1,
            i: 1,
            n: 'SubscribeLevel1',
            o: '{"errormsg":"Invalid Request","detail":"Invalid InstrumentId"}',
          },
        },
        answers([[7, 8, 2, 100, 1, 2, 5, 0, 1], { 0: 8, 1: 8, 2: 3, 3: 100, 6: 6, 8: 0 }]),
        subscribes(3, 'SubscribeLevel1'),
        { gets: { m: 5, i: 3, n: 'SubscribeLevel1', o: 'Endpoint Not Found' } },
        subscribes(4, 'SubscribeLevel1'),
        answers({ InstrumentId: 8, LastTradedPx: 100, errormsg: null }),
      ],
    },
    returns: [
      expect.stringMatching(/^BadSymbol/),
      [
        { id: '7', symbol, side: 'sell', cost: 200 },
        { id: '8', symbol, side: 'buy', cost: 300 },
      ],
      'ExchangeError: ndax Endpoint Not Found',
      { symbol, last: 100 },
    ],
  },

  'rows add up to candles, once also after a new connection, and a market has one timeframe': {
    // The row at 90000 falls into the minute from 60000 and makes its volume exactly 0.3. The late
    // row at 1000 is not among the returned minutes but counts in the hour, whose close becomes
    // 15. After the reconnect the answer replaces the minute, so its volume is 0.3 and not 0.6.
    call: async (exchange) => [
      await candlesOf(exchange.watchOHLCV(symbol)),
      await candlesOf(exchange.watchOHLCV(symbol)),
      exchange.ohlcvs[symbol]!['1h']!.join(),
      await failureOf(exchange.watchOHLCV(symbol)),
      await candlesOf(exchange.watchOHLCV(symbol)),
      await failureOf(exchange.watchOHLCV(symbol, '1h')),
      await failureOf(exchange.watchOHLCV(symbol, '3m')),
    ],
    streams: {
      [stream]: [
        subscribes(1, 'SubscribeTicker', minutes),
        answers([piece(0, 10, 1e-8), piece(60_000, 20, 0.1)]),
        push('TickerDataUpdateEvent', [piece(90_000, 30, 0.2), piece(1000, 15, 1)]),
        { closes: 1000 },
        subscribes(2, 'SubscribeTicker', minutes),
        answers([piece(60_000, 20, 0.3)]),
      ],
    },
    returns: [
      ['0 10 11 9 10 1e-8', '60000 20 21 19 20 0.1'],
      ['60000 20 31 19 30 0.3'],
      '0,10,31,9,15,1.30000001',
      expect.stringMatching(/^NetworkError/),
      ['60000 20 21 19 20 0.3'],
      expect.stringMatching(/^NotSupported/),
      expect.stringMatching(/^BadRequest/),
    ],
  },
});
