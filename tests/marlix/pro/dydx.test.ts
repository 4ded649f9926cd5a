/*
 * Plays scripted websocket conversations against the dydx client and compares what its watch calls
 * return with fixed results. In each scenario `call` drives the client, and `streams` lists, per
 * address, the frames it must send and those it receives in between. The small builders make both
 * kinds of frames, so a script reads as a dialogue from top to bottom. That order matters: most
 * expectations depend on which frame arrives before or after a given subscription.
 */
import type { Dict } from '../../../marlix/base/records.ts';
import { dydx } from '../../../marlix/pro/dydx.ts';
import { failureOf, testStreams } from '../streamingHarness.ts';

const url = 'wss://indexer.dydx.trade/v4/ws';
const symbol = 'BTC/USDC:USDC';

const sends = (type: string, channel: string, id = 'BTC-USD') => ({ sends: { type, channel, id } });
/**
 * `contents` may be left out, as in the confirmation of an unsubscription, which names only the
 * channel and the id.
 */
const push = (type: string, channel: string, contents?: Dict, id = 'BTC-USD') => ({
  gets: { type, channel, id, contents },
});
/**
 * Levels of this first book are objects with price and size, while `change` sends pairs. The
 * client has to read both shapes.
 */
const firstBook = (price: string) =>
  push('subscribed', 'v4_orderbook', { bids: [{ price, size: '1' }], asks: [] });
const change = (...bids: string[][]) => push('channel_data', 'v4_orderbook', { bids });
/**
 * The `message_id` sits beside the contents, not in them. It gives every level of the message its
 * age.
 */
const told = (message_id: number, type: string, contents: Dict) => ({
  gets: { ...push(type, 'v4_orderbook', contents).gets, message_id },
});
/**
 * The start is one hour after the epoch, hence 3_600_000 in the expected rows. `close` is text
 * while the other prices are numbers, and the row must hold a number either way.
 */
const candle = (close: string) => ({
  startedAt: '1970-01-01T01:00:00Z',
  open: 1,
  high: 4,
  low: 1,
  close,
  baseTokenVolume: 9,
});

testStreams(dydx, {}, [{ id: 'BTC-USD', symbol }], {
  'after an unsubscription the book starts empty, and no late change passes for it': {
    // The first unwatch has nothing to end: it returns true and sends no frame. Size 0 then
    // removes 100 and leaves 99. After the real unsubscription the change to 98 arrives behind the
    // new subscribe but before the old one is confirmed as ended, so it must not reach the new
    // book, which starts with 90 alone.
    call: async (exchange) => {
      const bids = async () => (await exchange.watchOrderBook(symbol)).bids.join(' ');
      const unwatch = () => exchange.unWatchOrderBook(symbol);
      return [await unwatch(), await bids(), await bids(), await unwatch(), await bids()];
    },
    streams: {
      [url]: [
        sends('subscribe', 'v4_orderbook'),
        firstBook('100'),
        change(['100', '0'], ['99', '2']),
        sends('unsubscribe', 'v4_orderbook'),
        sends('subscribe', 'v4_orderbook'),
        change(['98', '2']),
        push('unsubscribed', 'v4_orderbook'),
        firstBook('90'),
      ],
    },
    returns: [true, '100,1', '99,2', true, '90,1'],
  },
  'of a bid and an ask that cross, the older one goes; two of one message take off each other': {
    // Bid 102 of message 2 crosses ask 101 of message 1, so the ask goes and 110 becomes the best.
    // Ask 100 of message 9 removes the older bids 102 and 100, leaving 99. In message 10 both
    // sides quote 105 with equal age, so sizes are subtracted: 0.3 - 0.1 leaves a bid of 0.2 and
    // no ask.
    call: async (exchange) => {
      const best = async () => {
        const { bids, asks } = await exchange.watchOrderBook(symbol);
        return [bids[0], asks[0]].join(' | ');
      };
      return [await best(), await best(), await best(), await best()];
    },
    streams: {
      [url]: [
        sends('subscribe', 'v4_orderbook'),
        told(1, 'subscribed', {
          bids: [
            ['100', '1'],
            ['99', '1'],
          ],
          asks: [
            ['101', '2'],
            ['110', '3'],
          ],
        }),
        told(2, 'channel_data', { bids: [['102', '0.5']] }),
        told(9, 'channel_data', { asks: [['100', '2']] }),
        told(10, 'channel_data', {
          bids: [['105', '0.3']],
          asks: [
            ['100', '0'],
            ['105', '0.1'],
          ],
        }),
      ],
    },
    returns: ['100,1 | 101,2', '102,0.5 | 110,3', '99,1 | 100,2', '105,0.2 | 110,3'],
  },
  'each timeframe has its own subscription': {
    // The hourly reply arrives first, yet close 3 must end up in the second result: the id with
    // its timeframe decides which call is served. A subscription brings a list of candles, a later
    // change one bare candle.
    call: (exchange) => Promise.all([exchange.watchOHLCV(symbol), exchange.watchOHLCV(symbol, '1h')]),
    streams: {
      [url]: [
        sends('subscribe', 'v4_candles', 'BTC-USD/1MIN'),
        sends('subscribe', 'v4_candles', 'BTC-USD/1HOUR'),
        push('subscribed', 'v4_candles', { candles: [candle('3')] }, 'BTC-USD/1HOUR'),
        push('channel_data', 'v4_candles', candle('2'), 'BTC-USD/1MIN'),
      ],
    },
    returns: [[[3_600_000, 1, 4, 1, 2, 9]], [[3_600_000, 1, 4, 1, 3, 9]]],
  },
  'an error fails all who wait, and only what was not confirmed is subscribed again': {
    // The error frame names no channel, so both waiting calls fail, even though trades had been
    // confirmed. In the second round only the book is subscribed again, and the trade arrives
    // through the subscription that survived.
    call: async (exchange) => {
      // A function, because each round needs new calls; promises already rejected could not be
      // awaited for a second result.
      const both = () => [exchange.watchTrades(symbol), exchange.watchOrderBook(symbol)];
      return [...(await Promise.all(both().map(failureOf))), ...(await Promise.all(both()))];
    },
    streams: {
      [url]: [
        sends('subscribe', 'v4_trades'),
        sends('subscribe', 'v4_orderbook'),
        push('subscribed', 'v4_trades', { trades: [] }),
        { gets: { type: 'error', message: 'Too many' } },
        sends('subscribe', 'v4_orderbook'),
        firstBook('100'),
        push('channel_data', 'v4_trades', { trades: [{ id: '1', side: 'BUY', price: '100', size: '2' }] }),
      ],
    },
    returns: [
      ...Array(2).fill('ExchangeError: dydx Too many'),
      [{ id: '1', symbol, side: 'buy' }],
      { bids: [[100, 1]] },
    ],
  },
});
