/*
 * Plays scripted conversations with the coinone socket and checks what the watch calls return. The
 * helpers build the expected subscriptions and the incoming frames, and each case lists them in
 * the order in which they must occur. Time can pass between frames, which brings out the pings.
 */
import type { Dict } from '../../../marlix/base/records.ts';
import { coinone } from '../../../marlix/pro/coinone.ts';
import { failureOf, testStreams } from '../streamingHarness.ts';

const url = 'wss://stream.coinone.co.kr';
const symbol = 'BTC/KRW';
const topic = { quote_currency: 'KRW', target_currency: 'BTC' };
const subscribes = (channel: string) => ({ sends: { request_type: 'SUBSCRIBE', channel, topic } });
/**
 * `data` is spread last, so a case can override the topic, as the trade below does with a
 * lowercase 'btc'.
 */
const push = (channel: string, data: Dict) => ({
  gets: { response_type: 'DATA', channel, data: { ...topic, timestamp: 1700000000000, ...data } },
});
const bids = (...prices: string[]) =>
  push('ORDERBOOK', { bids: prices.map((price) => ({ price, qty: '2' })) });

testStreams(coinone, {}, [{ id: '1', symbol }], {
  'every frame replaces the book': {
    // One subscription serves both calls. The second frame holds 97 alone, so 98 and 99 must be
    // gone.
    call: (exchange) => exchange.watchOrderBook(symbol).then(() => exchange.watchOrderBook(symbol)),
    streams: { [url]: [subscribes('ORDERBOOK'), bids('98', '99'), bids('97')] },
    returns: { symbol, bids: [[97, 2]], asks: [], timestamp: 1700000000000 },
  },
  'an error fails all who wait, and the next call subscribes again': {
    // Both calls wait before the error arrives. It names no channel, so it fails both.
    call: async (exchange) => [
      ...(await Promise.all([exchange.watchTicker(symbol), exchange.watchTrades(symbol)].map(failureOf))),
      await exchange.watchTicker(symbol),
    ],
    streams: {
      [url]: [
        subscribes('TICKER'),
        subscribes('TRADE'),
        { gets: { response_type: 'ERROR' } },
        subscribes('TICKER'),
        push('TICKER', { first: '90', last: '99', bid_best_price: '98', target_volume: '3' }),
      ],
    },
    returns: [
      ...Array(2).fill('ExchangeError: coinone {"response_type":"ERROR"}'),
      { symbol, open: 90, last: 99, bid: 98, baseVolume: 3 },
    ],
  },
  'answered pings keep the connection until a trade comes': {
    // Four rounds of 20 seconds pass without data, and only the PONGs show that the connection
    // lives.
    call: (exchange) => exchange.watchTrades(symbol),
    streams: {
      [url]: [
        subscribes('TRADE'),
        ...[1, 2, 3, 4].flatMap(() => [
          { passes: 20_000 },
          { sends: { request_type: 'PING' } },
          { gets: { response_type: 'PONG' } },
        ]),
        push('TRADES', { target_currency: 'btc', id: '7', price: '100', qty: '2', is_seller_maker: true }),
      ],
    },
    returns: [{ id: '7', symbol, side: 'sell', cost: 200 }],
  },
});
