/*
 * Exercises the coinbaseinternational streaming client with scripted frames. Every subscription
 * expected here is signed, for market data as well, and names its channel and products. The
 * scenarios cover the order book, trades, candles, funding rates and tickers, along with a refusal
 * by the exchange and a call made without full credentials.
 */
import { createHmac } from 'node:crypto';
import { AuthenticationError } from '../../../marlix/base/errors.ts';
import type { Dict } from '../../../marlix/base/records.ts';
import { coinbaseinternational } from '../../../marlix/pro/coinbaseinternational.ts';
import { failureOf, now, testStreams } from '../streamingHarness.ts';

const url = 'wss://ws-md.international.coinbase.com';
const credentials = { apiKey: 'key', secret: btoa('secret'), password: 'phrase' };
const swap = 'BTC/USDC:USDC';
/**
 * The inactive market is there to be left out: when all tickers are watched, the subscription must
 * name BTC-PERP alone.
 */
const markets = [
  { id: 'BTC-PERP', symbol: swap },
  { id: 'OLD-PERP', symbol: 'OLD/USDC:USDC', active: false },
];

const time = String(Math.floor(now / 1000));
/**
 * Time, key, a fixed word and passphrase are joined without separators, and the HMAC is keyed with
 * the decoded secret. The same text is signed for every channel.
 */
const signature = createHmac('sha256', 'secret').update(`${time}keyCBINTLMDphrase`).digest('base64');
const signed = { time, key: 'key', passphrase: 'phrase', signature };
const subscribes = (channel: string) => ({
  sends: { type: 'SUBSCRIBE', channels: [channel], product_ids: ['BTC-PERP'], ...signed },
});
/**
 * The type is UPDATE unless the members say otherwise, as the snapshot and no other frame here
 * does.
 */
const push = (channel: string, members: Dict) => ({
  gets: { channel, type: 'UPDATE', product_id: 'BTC-PERP', ...members },
});
const bidsOf = async (call: Promise<Dict>) => (await call).bids.map((level: number[]) => level.join(' '));

testStreams(coinbaseinternational, credentials, markets, {
  'a book waits for its snapshot, and keeps the levels below those that are handed out': {
    settings: { options: { watchOrderBookLimit: 1 } },
    // The change before the snapshot is dropped, so bid 200 never shows. The option limits the
    // result to one level, but bid 99 is kept below it and takes over when bid 100 is removed. The
    // snapshot has no asks, which must be read as an empty side. The sequence jumps from 2 to 5
    // without the book being rejected, and 5 becomes the nonce.
    call: async (exchange) => [
      await bidsOf(exchange.watchOrderBook(swap)),
      await exchange.watchOrderBook(swap),
    ],
    streams: {
      [url]: [
        subscribes('LEVEL2'),
        push('LEVEL2', { sequence: 1, changes: [['BUY', '200', '1']] }),
        push('LEVEL2', {
          type: 'SNAPSHOT',
          sequence: 2,
          bids: ['100 1', '99 2'].map((level) => level.split(' ')),
        }),
        push('LEVEL2', {
          sequence: 5,
          changes: ['BUY 100 0', 'SELL 101 3'].map((level) => level.split(' ')),
        }),
      ],
    },
    returns: [['100 1'], { bids: [[99, 2]], asks: [[101, 3]], nonce: 5 }],
  },

  'a refused subscription is sent again; trades, candles and funding rates come': {
    // A REJECT fails the waiting call, its message and reason joined without a space, and the
    // second call has to subscribe again. The timeframe picks the channel, here
    // CANDLES_FIVE_MINUTES for 5m. The candle's start, five minutes after the epoch, becomes
    // 300,000 ms, and the trade costs 100 × 2 = 200.
    call: async (exchange) => [
      await failureOf(exchange.watchTrades(swap)),
      await exchange.watchTrades(swap),
      await exchange.watchOHLCV(swap, '5m'),
      await exchange.watchFundingRate(swap),
    ],
    streams: {
      [url]: [
        subscribes('MATCH'),
        { gets: { type: 'REJECT', message: 'Failed to subscribe', reason: 'Unable to authenticate' } },
        subscribes('MATCH'),
        push('MATCH', { match_id: 't1', agressor_side: 'SELL', trade_price: '100', trade_qty: '2' }),
        subscribes('CANDLES_FIVE_MINUTES'),
        push('CANDLES_FIVE_MINUTES', {
          candles: [{ start: '1970-01-01T00:05:00Z', open: 1, high: 4, low: 1, close: 2, volume: 9 }],
        }),
        subscribes('FUNDING'),
        push('FUNDING', { funding_rate: '0.0001' }),
      ],
    },
    returns: [
      'AuthenticationError: coinbaseinternational Failed to subscribeUnable to authenticate',
      [{ id: 't1', side: 'sell', cost: 200 }],
      [[300_000, 1, 4, 1, 2, 9]],
      { symbol: swap, fundingRate: 0.0001 },
    ],
  },

  'tickers are those of the active markets, each from the channel that was asked for': {
    settings: { options: { newUpdates: false } },
    // Both calls wait at the same time for the same market on different channels. The INSTRUMENTS
    // frame comes first and must not settle the LEVEL1 call, which would then lack its bid.
    call: (exchange) =>
      Promise.all([exchange.watchTicker(swap), exchange.watchTickers(undefined, { channel: 'INSTRUMENTS' })]),
    streams: {
      [url]: [
        subscribes('LEVEL1'),
        subscribes('INSTRUMENTS'),
        push('INSTRUMENTS', { total24_hour_quantity: '7' }),
        push('LEVEL1', { bid_price: '99', bid_qty: '2' }),
      ],
    },
    returns: [{ bid: 99, bidVolume: 2 }, { [swap]: { baseVolume: 7 } }],
  },

  'even public data needs the credentials': {
    settings: { password: '' },
    // The script has no connection at all, so the refusal has to come before anything is sent.
    call: (exchange) => exchange.watchTicker(swap),
    streams: {},
    throws: new AuthenticationError(),
  },
});
