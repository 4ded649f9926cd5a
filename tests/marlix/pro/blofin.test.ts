/*
 * Drives the blofin client over two addresses, one for market data and one for the account, which
 * needs a signed login before its subscriptions. The cases follow a book through its sequence
 * numbers, a net position through its sides, and a refused login through to the next attempt. A
 * second group with 51 markets checks how a long subscription is split.
 */
import { createHmac } from 'node:crypto';
import { expect } from 'vitest';
import type { Dict } from '../../../marlix/base/records.ts';
import { blofin } from '../../../marlix/pro/blofin.ts';
import { failureOf, now, testStreams } from '../streamingHarness.ts';

const open = 'wss://openapi.blofin.com/ws/public';
const account = 'wss://openapi.blofin.com/ws/private';
const credentials = { apiKey: 'key', secret: 'secret', password: 'phrase' };
const swap = 'BTC/USDT:USDT';
const instId = 'BTC-USDT';
const markets = [
  { id: instId, symbol: swap },
  { id: 'ETH-USDT', symbol: 'ETH/USDT:USDT' },
];

/**
 * Public channels name an instrument; the account channels pass {} and so cover them all, which
 * leaves the choice of symbol to the client.
 */
const subscribes = (channel: string, terms: Dict = { instId }) => ({
  sends: { op: 'subscribe', args: [{ channel, ...terms }] },
});
const push = (channel: string, data: unknown, action?: string) => ({
  gets: { arg: { channel, instId }, action, data },
});

const nonce = `n_${now}`;
/**
 * The signed text is the path, the method, the time and the nonce in this order, with nothing
 * between them.
 */
const digest = createHmac('sha256', 'secret').update(`/users/self/verifyGET${now}${nonce}`).digest('hex');
/**
 * sign is the base64 of the hex text, not of the raw digest bytes.
 */
const login = {
  sends: {
    op: 'login',
    args: [{ apiKey: 'key', passphrase: 'phrase', timestamp: String(now), nonce, sign: btoa(digest) }],
  },
};
const loggedIn = [login, { gets: { event: 'login', code: '0' } }];

/**
 * positionSide is net, so the side follows from the sign: 2 is long 2 and -1 is short 1.
 */
const position = (positions: string) => push('positions', [{ instId, positionSide: 'net', positions }]);
const sizesOf = async (call: Promise<Dict[]>) =>
  (await call).map(({ side, contracts }) => `${side} ${contracts}`);

testStreams(blofin, credentials, markets, {
  'a book begins with its snapshot, outlasts answered pings, and ends with a change that was lost': {
    // The update before the snapshot is dropped. Four pings of 25 seconds each must all be
    // answered for the connection to last. The next update is accepted because its prevSeqId 7
    // matches, even though its own seqId 5 is lower; the one after it names 6 instead of 5, so a
    // change was lost.
    call: async (exchange) => {
      await exchange.watchOrderBook(swap);
      // The spread keeps the timestamp and nonce of this moment, before the next frame can alter
      // the book; bids and asks are still the same lists.
      const book = { ...(await exchange.watchOrderBookForSymbols([swap])) };
      return [book, await failureOf(exchange.watchOrderBook(swap))];
    },
    streams: {
      [open]: [
        subscribes('books'),
        push('books', { bids: [[1, 1]], ts: '1' }, 'update'),
        push('books', { bids: [[100, 1]], asks: [[101, 3]], ts: '2', seqId: '7' }, 'snapshot'),
        ...[1, 2, 3, 4].flatMap(() => [{ passes: 25_000 }, { sends: 'ping' }, { gets: 'pong' }]),
        push('books', { bids: [[100, 0]], ts: '3', prevSeqId: '7', seqId: '5' }, 'update'),
        push('books', { bids: [[99, 1]], ts: '4', prevSeqId: '6', seqId: '7' }, 'update'),
      ],
    },
    returns: [
      { bids: [], asks: [[101, 3]], timestamp: 3, nonce: 5 },
      expect.stringMatching(/^ChecksumError/),
    ],
  },

  'candles, best prices and funding rates each reach their caller': {
    // The volume is the seventh value of the candle, 9, and not the 900 before it. Best prices
    // come from the tickers channel.
    call: async (exchange) => [
      await exchange.watchOHLCV(swap, '1h'),
      await exchange.watchBidsAsks([swap]),
      await exchange.watchFundingRate(swap),
    ],
    streams: {
      [open]: [
        subscribes('candle1H'),
        push('candle1H', [[String(now), '1', '4', '1', '2', '900', '9']]),
        subscribes('tickers'),
        push('tickers', [{ instId, bidPrice: '99', bidSize: '2' }]),
        subscribes('funding-rate'),
        push('funding-rate', [{ instId, fundingRate: '0.0001' }]),
      ],
    },
    returns: [[[now, 1, 4, 1, 2, 9]], { [swap]: { bid: 99, bidVolume: 2 } }, { fundingRate: 0.0001 }],
  },

  'refusals name the operation that was called': {
    // No frames are scripted, so each call has to fail before it subscribes.
    call: (exchange) =>
      Promise.all(
        [
          exchange.watchTrades(swap, undefined, undefined, { type: 'spot' }),
          exchange.watchOrderBook(swap, undefined, { channel: 'books5' }),
          exchange.watchTickers([]),
        ].map(failureOf),
      ),
    streams: {},
    returns: [
      'NotSupported: blofin watchTrades() does not support spot markets yet',
      'NotSupported: blofin watchOrderBook() at this moment books5 is not supported, coming soon',
      'ArgumentsRequired: blofin empty list of symbols is not supported',
    ],
  },

  'a refused login is tried again; then each call gets its own kind of orders, of its own symbol': {
    // The trigger parameter moves the call to orders-algo, where the id comes from algoId. The
    // push on orders starts with an ETH order, which must be filtered out for the caller. Used is
    // 10 - 7 = 3.
    call: async (exchange) => [
      await failureOf(exchange.watchBalance()),
      await exchange.watchBalance(),
      ...(await Promise.all([
        exchange.watchOrders(swap),
        exchange.watchOrders(swap, undefined, undefined, { trigger: true }),
      ])),
    ],
    streams: {
      [account]: [
        login,
        { gets: { event: 'error', code: '60009', msg: 'Login failed.' } },
        ...loggedIn,
        subscribes('account', {}),
        push('account', { ts: '5', details: [{ currency: 'USDT', equity: '10', available: '7' }] }),
        subscribes('orders', {}),
        subscribes('orders-algo', {}),
        push('orders', [
          { instId: 'ETH-USDT', orderId: 'o1' },
          { instId, orderId: 'o2', state: 'live' },
        ]),
        push('orders-algo', [{ instId, algoId: 'a1' }]),
      ],
    },
    returns: [
      expect.stringMatching(/^ExchangeError: blofin error: .*Login failed/),
      { USDT: { free: 7, used: 3, total: 10 } },
      [{ id: 'o2', status: 'open' }],
      [{ id: 'a1' }],
    ],
  },

  'a net position that turns or closes leaves no old side': {
    // When the net position turns from 2 to -1, the call reports the old side as long 0 beside
    // short 1, so a caller can drop it. A size of 0 has no sign and closes the side held last.
    call: async (exchange) => [
      await sizesOf(exchange.watchPositions()),
      await sizesOf(exchange.watchPositions([swap])),
      await sizesOf(exchange.watchPositions([swap])),
    ],
    streams: {
      [account]: [...loggedIn, subscribes('positions', {}), position('2'), position('-1'), position('0')],
    },
    returns: [['long 2'], ['long 0', 'short 1'], ['short 0']],
  },
});

/**
 * One market more than fits in a message of 50, so the split shows.
 */
const many = Array.from({ length: 51 }, (_, place) => ({
  id: `C${place}-USDT`,
  symbol: `C${place}/USDT:USDT`,
}));
const tickerOf = ({ id }: Dict) => ({ channel: 'tickers', instId: id });

testStreams(blofin, credentials, many, {
  'a long list goes out in messages that the exchange takes': {
    // The only ticker pushed belongs to C50, the single market of the second message, and the call
    // returns without waiting for the other fifty.
    call: (exchange) => exchange.watchTickers(many.map((market) => market.symbol)),
    streams: {
      [open]: [
        { sends: { op: 'subscribe', args: many.slice(0, 50).map(tickerOf) } },
        { sends: { op: 'subscribe', args: many.slice(50).map(tickerOf) } },
        push('tickers', [{ instId: 'C50-USDT', last: '1' }]),
      ],
    },
    returns: { 'C50/USDT:USDT': { last: 1 } },
  },
});
