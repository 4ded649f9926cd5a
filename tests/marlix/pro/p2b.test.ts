/*
 * Runs the p2b adapter against scripted WebSocket conversations for order books, tickers, candles
 * and trades. Each case pairs a `call` with the frames that are to pass on the one url, in order,
 * and with the results in the order of the calls. The helpers above the cases build both sides of
 * a conversation: what the adapter has to send, and what it then gets. Most calls are awaited one
 * after another, so each takes up the subscriptions, books and tickers that the calls before it
 * left behind.
 */
import { expect } from 'vitest';
import type { Dict } from '../../../marlix/base/records.ts';
import { p2b } from '../../../marlix/pro/p2b.ts';
import { failureOf, now, testStreams } from '../streamingHarness.ts';

const url = 'wss://apiws.p2pb2b.com/';
const markets = ['BTC', 'ETH', 'SOL'].map((coin) => ({ id: `${coin}_USDT`, symbol: `${coin}/USDT` }));

/**
 * The id is the clock's time, not a counter: subscriptions go out at `now`, and the pings further
 * down carry `now` plus the time that has passed.
 */
const subscribes = (channel: string, ...params: unknown[]) => ({
  sends: { id: now, method: `${channel}.subscribe`, params },
});
const push = (channel: string, ...params: unknown[]) => ({ gets: { method: `${channel}.update`, params } });
/**
 * Levels are written as 'price amount', so '100 1' goes out as ['100', '1']. The flag comes first
 * among the params and the market last.
 */
const book = (isWhole: boolean, bids: string[]) =>
  push('depth', isWhole, { bids: bids.map((level) => level.split(' ')) }, 'BTC_USDT');
const depth = (...bids: string[]) => book(false, bids);
/**
 * Turns the numeric levels back into the 'price amount' form of `book`, so that sent and returned
 * levels read alike.
 */
const bidsOf = async (call: Promise<Dict>) => (await call).bids.map((level: number[]) => level.join(' '));

testStreams(p2b, {}, markets, {
  'a book merges its frames unless one is whole, and after a lost one begins again on a new connection': {
    // The second frame takes 100 out with an amount of 0 and adds 98, which leaves '99 2' and '98
    // 3'. The whole frame then drops both for '97 4'. The cut-off JSON rejects the fourth call,
    // and the fifth has to open a connection and subscribe anew, now with a depth of 5. Its lone
    // '90 1' shows that nothing of the old book survived.
    call: async (exchange) => [
      await bidsOf(exchange.watchOrderBook('BTC/USDT')),
      await bidsOf(exchange.watchOrderBook('BTC/USDT')),
      await bidsOf(exchange.watchOrderBook('BTC/USDT')),
      await failureOf(exchange.watchOrderBook('BTC/USDT')),
      await bidsOf(exchange.watchOrderBook('BTC/USDT', 5)),
    ],
    streams: {
      [url]: [
        subscribes('depth', 'BTC_USDT', 100, '0'),
        depth('100 1', '99 2'),
        depth('100 0', '98 3'),
        book(true, ['97 4']),
        { gets: '{"method":"depth.upd' },
        { opens: {} },
        subscribes('depth', 'BTC_USDT', 5, '0'),
        depth('90 1'),
      ],
    },
    oddFrames: 1,
    returns: [['100 1', '99 2'], ['99 2', '98 3'], ['97 4'], expect.stringMatching(/^BadResponse/), ['90 1']],
  },

  'every ticker subscription names all markets of the connection, but none that was refused': {
    // SOL is named once and refused, so the next list holds BTC and ETH only. Although just ETH is
    // pushed then, `watchTickers` also returns BTC with the 100 of the first call. The 'price'
    // subscription names BTC too, which was asked for under 'state'.
    call: async (exchange) => [
      await exchange.watchTicker('BTC/USDT'),
      await failureOf(exchange.watchTicker('SOL/USDT')),
      await exchange.watchTickers(['BTC/USDT', 'ETH/USDT']),
      await exchange.watchTicker('ETH/USDT', { name: 'price' }),
    ],
    streams: {
      [url]: [
        subscribes('state', 'BTC_USDT'),
        push('state', 'BTC_USDT', { last: '100', volume: '2' }),
        subscribes('state', 'BTC_USDT', 'SOL_USDT'),
        { gets: { error: { code: 1, message: 'invalid argument' }, result: null, id: now } },
        subscribes('state', 'BTC_USDT', 'ETH_USDT'),
        push('state', 'ETH_USDT', { last: '10' }),
        subscribes('price', 'BTC_USDT', 'ETH_USDT'),
        push('price', 'ETH_USDT', '11'),
      ],
    },
    returns: [
      { symbol: 'BTC/USDT', last: 100, baseVolume: 2 },
      'ExchangeError: p2b error: {"code":1,"message":"invalid argument"}',
      { 'BTC/USDT': { last: 100 }, 'ETH/USDT': { last: 10 } },
      { symbol: 'ETH/USDT', last: 11, close: 11 },
    ],
  },

  'candles and books have a connection each, on which they go on; candles have one of four timeframes': {
    // The 5m call fails before anything is opened. Without a timeframe the channel takes 900
    // seconds, and the start of 900 comes back as 900,000 ms. A pushed candle has its close before
    // high and low: '1', '2', '4', '0.5' becomes open 1, high 4, low 0.5, close 2.
    call: async (exchange) => [
      await failureOf(exchange.watchOHLCV('BTC/USDT', '5m')),
      await exchange.watchOHLCV('BTC/USDT'),
      await exchange.watchOHLCV('BTC/USDT', '1h'),
      await bidsOf(exchange.watchOrderBook('BTC/USDT')),
      await failureOf(exchange.watchOrderBook('ETH/USDT')),
    ],
    streams: {
      [url]: [
        { opens: {} },
        subscribes('kline', 'BTC_USDT', 900),
        push('kline', [900, '1', '2', '4', '0.5', '9', '18', 'BTC_USDT']),
        { opens: {} },
        subscribes('kline', 'BTC_USDT', 3600),
        push('kline', [3600, '1', '2', '4', '0.5', '9', '18', 'BTC_USDT']),
        { opens: {} },
        subscribes('depth', 'BTC_USDT', 100, '0'),
        depth('100 1'),
        { opens: {} },
        subscribes('depth', 'ETH_USDT', 100, '0'),
        { closes: 1000 },
      ],
    },
    returns: [
      'BadRequest: p2b watchOHLCV cannot take a timeframe of 5m',
      [[900_000, 1, 4, 0.5, 2, 9]],
      [[3_600_000, 1, 4, 0.5, 2, 9]],
      ['100 1'],
      expect.stringMatching(/^NetworkError/),
    ],
  },

  'every subscription of trades names all markets that are watched': {
    // The second request repeats BTC beside ETH, yet each call returns only the trades of its own
    // market.
    call: async (exchange) => [
      await exchange.watchTrades('BTC/USDT'),
      await exchange.watchTrades('ETH/USDT'),
    ],
    streams: {
      [url]: [
        subscribes('deals', 'BTC_USDT'),
        push('deals', 'BTC_USDT', [{ id: 6, time: 5.5, price: '100', amount: '2', type: 'buy' }]),
        subscribes('deals', 'BTC_USDT', 'ETH_USDT'),
        push('deals', 'ETH_USDT', [{ id: 7, time: 5.5, price: '10', amount: '2', type: 'sell' }]),
      ],
    },
    returns: [[{ id: '6' }], [{ id: '7' }]],
  },

  'answered pings keep the connection until the trades come': {
    // Four rounds of 30 seconds leave the call waiting for two minutes without a trade. Each pong
    // repeats the id of its ping. The trade's time of 5.5 seconds becomes 5500 ms, and its cost is
    // 10 * 2 = 20.
    call: (exchange) => exchange.watchTradesForSymbols(['BTC/USDT', 'ETH/USDT']),
    streams: {
      [url]: [
        subscribes('deals', 'BTC_USDT', 'ETH_USDT'),
        ...[1, 2, 3, 4].flatMap((round) => [
          { passes: 30_000 },
          { sends: { method: 'server.ping', params: [], id: now + round * 30_000 } },
          { gets: ({ id }: Dict) => ({ error: null, result: 'pong', id }) },
        ]),
        push('deals', 'ETH_USDT', [{ id: 7, time: 5.5, price: '10', amount: '2', type: 'sell' }]),
      ],
    },
    returns: [{ id: '7', symbol: 'ETH/USDT', timestamp: 5500, side: 'sell', cost: 20 }],
  },
});
