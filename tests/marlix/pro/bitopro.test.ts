/*
 * Checks the `bitopro` class against scripted connections on which the client sends no messages:
 * the address alone selects the stream, and private streams are signed in the headers that open
 * the connection. The helpers build event frames, and the scenarios check which of them answer a
 * waiting call.
 */
import { createHmac } from 'node:crypto';
import { expect } from 'vitest';
import type { Dict } from '../../../marlix/base/records.ts';
import { bitopro } from '../../../marlix/pro/bitopro.ts';
import { failureOf, now, testStreams } from '../streamingHarness.ts';

const BTC = 'BTC/TWD';
const markets = [
  { id: 'btc_twd', symbol: BTC },
  { id: 'eth_twd', symbol: 'ETH/TWD' },
];

const frame = (event: string, fields: Dict) => ({
  gets: { event, pair: 'BTC_TWD', timestamp: 5000, ...fields },
});
const book = (price: string) => frame('ORDER_BOOK', { bids: [{ price, amount: '1' }], asks: [] });
const bidsOf = async (call: Promise<Dict>) => (await call).bids.join(' ');
/**
 * With 3 in all and 1 available, 2 must come out as used.
 */
const holds = (currency: string) =>
  frame('ACCOUNT_BALANCE', { data: { [currency]: { currency, amount: '3', available: '1' } } });
/**
 * The base doubles as the id of the fill, so a result shows which frame it came from. The time is
 * in seconds: 7 becomes 7000 ms.
 */
const fill = (base: string, fee?: string) =>
  frame('USER_TRADE', {
    data: {
      base,
      quote: 'twd',
      matchID: base,
      side: 'ask',
      isMaker: false,
      transactionTimestamp: 7,
      price: '100',
      volume: '2',
      fee,
    },
  });

/**
 * The signature covers the base64 text, not the JSON behind it. The order of the fields and the
 * lack of spaces therefore matter, as another spelling gives other headers.
 */
function signed(nonce: number) {
  const payload = Buffer.from(`{"nonce":${nonce},"identity":"me@example.com"}`).toString('base64');
  const signature = createHmac('sha384', 'secret').update(payload).digest('hex');
  return {
    opens: { 'x-bitopro-apikey': 'key', 'x-bitopro-payload': payload, 'x-bitopro-signature': signature },
  };
}

testStreams(bitopro, { apiKey: 'key', secret: 'secret', login: 'me@example.com' }, markets, {
  'each public stream has its own address, and each frame of a book replaces it': {
    // The second book holds 99 alone, so nothing of the first frame is merged in. The limit is
    // part of the address, and 100 is refused without a connection.
    call: async (exchange) => [
      await bidsOf(exchange.watchOrderBook(BTC, 20)),
      await bidsOf(exchange.watchOrderBook(BTC, 20)),
      await failureOf(exchange.watchOrderBook(BTC, 100)),
      await exchange.watchTicker(BTC),
      await exchange.watchTrades(BTC),
    ],
    streams: {
      '/ws/v1/pub/order-books/btc_twd:20': [book('100'), book('99')],
      '/ws/v1/pub/tickers/btc_twd': [frame('TICKER', { lastPrice: '100' })],
      '/ws/v1/pub/trades/btc_twd': [
        frame('TRADE', { data: [{ timestamp: 7, price: '100', amount: '2', isBuyer: true }] }),
      ],
    },
    returns: [
      '100,1',
      '99,1',
      expect.stringMatching(/^ExchangeError: bitopro watchOrderBook limit/),
      { symbol: BTC, last: 100, timestamp: 5000 },
      [{ symbol: BTC, side: 'buy', cost: 200, timestamp: 7000 }],
    ],
  },
  'a refused connection is signed anew, and a frame leaves the other currencies as they were': {
    // The second attempt must carry `now + 1`: the nonce has to grow even if the clock has not
    // moved, so the headers cannot be reused.
    call: async (exchange) => [
      await failureOf(exchange.watchBalance()),
      await exchange.watchBalance(),
      Object.keys((await exchange.watchBalance()).total),
    ],
    streams: {
      '/ws/v1/pub/auth/account-balance': [{ refuses: 401 }, signed(now + 1), holds('btc'), holds('twd')],
    },
    returns: [
      expect.stringMatching(/^AuthenticationError/),
      { BTC: { free: 1, used: 2, total: 3 }, timestamp: 5000 },
      ['BTC', 'TWD'],
    ],
  },
  'a symbol gets only its own trades, whatever else comes': {
    // The fills for other markets come first and must not wake the call.
    call: (exchange) => exchange.watchMyTrades(BTC),
    streams: { '/ws/v1/pub/auth/user-trades': [signed(now), fill('eth'), fill('new'), fill('btc')] },
    returns: [{ id: 'btc', symbol: BTC, side: 'sell', takerOrMaker: 'taker', timestamp: 7000, cost: 200 }],
  },
  'a fill in a market that is newer than the list is told; one that names no market is not': {
    // The first fill is skipped without ending the wait. The symbol of the second is built from
    // its base and quote, since `markets` does not list it.
    call: (exchange) => exchange.watchMyTrades(),
    streams: { '/ws/v1/pub/auth/user-trades': [signed(now), fill(''), fill('new')] },
    returns: [{ id: 'new', symbol: 'NEW/TWD' }],
  },
  'a fee without a decimal point counts hundred millionths': {
    // The point in the text decides: 6407800 is divided by 1e8 and gives 0.064078, while 0.5 is
    // taken as it is.
    call: async (exchange) => [await exchange.watchMyTrades(), await exchange.watchMyTrades()],
    streams: { '/ws/v1/pub/auth/user-trades': [signed(now), fill('btc', '6407800'), fill('eth', '0.5')] },
    returns: [[{ fee: { cost: 0.064078 } }], [{ fee: { cost: 0.5 } }]],
  },
});
