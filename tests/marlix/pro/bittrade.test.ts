/*
 * Runs the bittrade client through scripted gzipped frames and checks its books, tickers, trades
 * and candles. An order book takes two requests on one connection, a subscription and a separate
 * request for the snapshot, and updates may arrive between them. Request ids count upwards across
 * a case, so the numbers given to the builders must follow the order of the calls.
 */
import { expect } from 'vitest';
import type { Dict } from '../../../marlix/base/records.ts';
import { bittrade } from '../../../marlix/pro/bittrade.ts';
import { failureOf, gzipped, testStreams } from '../streamingHarness.ts';

const url = 'wss://api-cloud.bittrade.co.jp/ws';
const pair = 'BTC/JPY';
const ts = 1735787045000;
const books = 'market.btcjpy.mbp.150';

const gets = (frame: Dict) => ({ gets: gzipped(frame) });
const subscribes = (id: number, sub: string) => ({ sends: { sub, id: String(id) } });
const push = (ch: string, tick: Dict) => gets({ ch, ts, tick });
/**
 * An update follows on when its prevSeqNum is the seqNum that the book has reached.
 */
const update = (prevSeqNum: number | undefined, seqNum: number, price: number) =>
  push(books, { prevSeqNum, seqNum, bids: [[price, 1]] });
/**
 * Uses two ids, so the snapshot that answers opens(1) has id 2 and the next opening starts at 3.
 */
const opens = (id: number) => [
  subscribes(id, books),
  gets({ id: String(id), status: 'ok', subbed: books }),
  { sends: { req: books, id: String(id + 1) } },
];
const snapshot = (id: number, seqNum: number, price: number) =>
  gets({ id: String(id), status: 'ok', ts, data: { seqNum, bids: [[price, 1]], asks: [] } });
const pricesOf = async (call: Promise<Dict>) => (await call).bids.map(([price]: number[]) => price);

testStreams(bittrade, {}, [{ id: 'btcjpy', symbol: pair }], {
  'updates that reach beyond the snapshot apply; a gap fails the book, also among the parked ones': {
    // Update 9 ends before snapshot 10 and is dropped; the one from 9 to 11 reaches past it and
    // adds 99. Neither following update continues from 11, so the second call fails. The third
    // call opens the book anew, but its parked update starts at 21 while the snapshot ends at 20.
    // The fourth begins again and gets 90.
    call: async (exchange) => [
      await pricesOf(exchange.watchOrderBook(pair)),
      await failureOf(exchange.watchOrderBook(pair)),
      await failureOf(exchange.watchOrderBook(pair)),
      await pricesOf(exchange.watchOrderBook(pair)),
    ],
    streams: {
      [url]: [
        ...opens(1),
        update(8, 9, 1),
        update(9, 11, 99),
        snapshot(2, 10, 100),
        update(undefined, 12, 1),
        update(12, 13, 1),
        ...opens(3),
        update(21, 22, 1),
        snapshot(4, 20, 1),
        ...opens(5),
        snapshot(6, 30, 90),
      ],
    },
    returns: [
      [100, 99],
      expect.stringMatching(/^InvalidNonce/),
      expect.stringMatching(/^InvalidNonce/),
      [90],
    ],
  },
  'a refused channel is subscribed again, and pings are answered': {
    // The ping comes while a ticker is awaited, and its number must return in the pong. The
    // timeframe 1h is sent as 60min, and the candle's id in seconds comes back in milliseconds.
    call: async (exchange) => [
      await failureOf(exchange.watchTicker(pair)),
      await exchange.watchTicker(pair),
      await exchange.watchTrades(pair),
      await exchange.watchOHLCV(pair, '1h'),
    ],
    streams: {
      [url]: [
        subscribes(1, 'market.btcjpy.detail'),
        gets({ id: '1', status: 'error', 'err-code': 'bad-request' }),
        subscribes(2, 'market.btcjpy.detail'),
        gets({ ping: 42 }),
        { sends: { pong: 42 } },
        push('market.btcjpy.detail', { close: 100, amount: 2 }),
        subscribes(3, 'market.btcjpy.trade.detail'),
        push('market.btcjpy.trade.detail', {
          data: [{ tradeId: 7, price: 100, amount: 2, direction: 'buy' }],
        }),
        subscribes(4, 'market.btcjpy.kline.60min'),
        push('market.btcjpy.kline.60min', { id: ts / 1000, open: 2, high: 4, low: 1, close: 3, amount: 9 }),
      ],
    },
    returns: [
      expect.stringMatching(/^BadRequest/),
      { symbol: pair, last: 100, baseVolume: 2, timestamp: ts },
      [{ id: '7', symbol: pair, side: 'buy', cost: 200 }],
      [[ts, 2, 4, 1, 3, 9]],
    ],
  },
});
