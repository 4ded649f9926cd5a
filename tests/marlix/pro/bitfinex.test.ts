/*
 * Runs the streaming calls of bitfinex against scripted connections and compares what they return.
 * The builders at the top turn short texts into the messages of a script, and a script lists, for
 * the address of a connection, what the client sends and gets in order. Builders such as opens and
 * ends give several steps, to be spread into a script. Public rows find their call by the number
 * of their channel, so a subscription must be answered before its rows come. The account's
 * messages come on channel 0 after a login, without a subscription.
 */
import { createHmac } from 'node:crypto';
import { crc32 } from 'node:zlib';
import { expect } from 'vitest';
import type { Dict } from '../../../marlix/base/records.ts';
import { bitfinex } from '../../../marlix/pro/bitfinex.ts';
import { failureOf, now, testStreams } from '../streamingHarness.ts';

const open = 'wss://api-pub.bitfinex.com/ws/2';
const account = 'wss://api.bitfinex.com/ws/2';
const BTC = 'BTC/USD';
const symbol = 'tBTCUSD';

/**
 * The answer repeats the request and adds the channel number that later rows carry. Fields in echo
 * are laid over the repeated ones, such as the len of a book that was asked for without one.
 */
const opens = (chanId: number, request: Dict, echo: Dict = {}) => [
  { sends: { event: 'subscribe', ...request } },
  { gets: { event: 'subscribed', chanId, ...request, ...echo } },
];
const opensBook = (chanId: number, prec = 'P0') =>
  opens(chanId, { channel: 'book', symbol, prec, freq: 'F0' }, { len: '25' });
/**
 * The number goes out as text but comes back as a number.
 */
const ends = (chanId: number) => [
  { sends: { event: 'unsubscribe', chanId: String(chanId) } },
  { gets: { event: 'unsubscribed', status: 'OK', chanId } },
];
const rows = (...texts: string[]) => texts.map((text) => text.split(' ').map(Number));
/**
 * A snapshot nests its rows in a list. The conf message is expected after it, and again after the
 * snapshot of a book that starts anew.
 */
const snapshot = (chanId: number, ...texts: string[]) => [
  { gets: [chanId, rows(...texts)] },
  { sends: { event: 'conf', flags: 131072 } },
];
/**
 * One row stands in the message without a list around it: '100 0 1' on channel 5 gives [5, [100,
 * 0, 1]].
 */
const update = (chanId: number, text: string) => ({ gets: [chanId, rows(text)[0]] });
/**
 * crc32 gives an unsigned number, while the message carries a signed one of 32 bits: | 0 turns
 * 4294967295 into -1.
 */
const checksum = (chanId: number, text: string) => ({ gets: [chanId, 'cs', crc32(text) | 0] });
const levelsOf = async (call: Promise<Dict>) => {
  // Levels become text as soon as the call returns, so later updates cannot alter an earlier
  // result. A bid [100, 2, 4] reads 100,2,4.
  const { bids, asks } = await call;
  return `${bids.join(' ')} / ${asks.join(' ')}`;
};

/**
 * The signature covers the payload, which is AUTH and the nonce, so a new nonce needs a new
 * signature.
 */
const login = (authNonce: number) => ({
  sends: {
    event: 'auth',
    apiKey: 'key',
    authNonce,
    authPayload: `AUTH${authNonce}`,
    authSig: createHmac('sha384', 'secret').update(`AUTH${authNonce}`).digest('hex'),
  },
});
const loggedIn = { gets: { event: 'auth', status: 'OK' } };
/**
 * Negative amounts mean a sale: here 0.2 is left of 0.5. What was filled stands inside the status
 * text, as in 101(-0.3).
 */
const order = (status: string, typeBefore: string | null = null) => [
  7,
  55,
  66,
  symbol,
  1000,
  null,
  -0.2,
  -0.5,
  'EXCHANGE LIMIT',
  typeBefore,
  null,
  null,
  0,
  status,
  null,
  null,
  100,
  101,
  0,
];

testStreams(bitfinex, { apiKey: 'key', secret: 'secret' }, [{ id: symbol, symbol: BTC }], {
  'a book with a wrong checksum is given up with its channel, and the next call starts afresh': {
    // Rows hold price, count and amount, and a negative amount is an ask. The checksum text takes
    // bids and asks in turn, with the sign kept. A count of 0 removes the bid at 100, so the same
    // text no longer fits and the third call fails. The row that still comes on channel 5 must not
    // enter the book of channel 6.
    call: async (exchange) => [
      await levelsOf(exchange.watchOrderBook(BTC)),
      await levelsOf(exchange.watchOrderBook(BTC)),
      await failureOf(exchange.watchOrderBook(BTC)),
      await levelsOf(exchange.watchOrderBook(BTC)),
    ],
    streams: {
      [open]: [
        ...opensBook(5),
        ...snapshot(5, '100 4 2', '99 1 1', '101 2 -3'),
        checksum(5, '100:2:101:-3:99:1'),
        { gets: [5, 'hb'] },
        update(5, '100 0 1'),
        checksum(5, '100:2:101:-3:99:1'),
        ...ends(5),
        ...opensBook(6),
        { gets: [5, rows('1 1 1')] },
        ...snapshot(6, '90 1 1'),
      ],
    },
    returns: [
      '100,2,4 99,1,1 / 101,3,2',
      '99,1,1 / 101,3,2',
      expect.stringMatching(/^ChecksumError/),
      '90,1,1 / ',
    ],
  },
  'a raw book is checked by its order ids, and without the option starts again silently': {
    settings: { options: { watchOrderBook: { prec: 'R0', checksum: false } } },
    // Rows hold order id, price and amount, and a price of 0 removes the order. Orders 11 and 12
    // share the price 100 and are sorted by id. After the wrong checksum the third call does not
    // fail but waits for the snapshot of channel 6.
    call: async (exchange) => [
      await levelsOf(exchange.watchOrderBook(BTC)),
      await levelsOf(exchange.watchOrderBook(BTC)),
      await levelsOf(exchange.watchOrderBook(BTC)),
    ],
    streams: {
      [open]: [
        ...opensBook(5, 'R0'),
        ...snapshot(5, '12 100 2', '11 100 1', '13 101 -3'),
        checksum(5, '11:1:13:-3:12:2'),
        update(5, '13 0 -1'),
        checksum(5, 'wrong'),
        update(5, '14 1 1'),
        ...ends(5),
        ...opensBook(6, 'R0'),
        ...snapshot(6, '15 90 1'),
      ],
    },
    returns: ['100,1,11 100,2,12 / 101,3,13', '100,1,11 100,2,12 / ', '90,1,15 / '],
  },
  'a refusal reaches only its own stream, and trades come oldest first and once': {
    // The error has no channel number, so its channel and symbol must lead to the ticker call.
    // Trade 2 comes again as 'tu' after the snapshot, yet the second watchTrades returns trade 3
    // alone, with a cost of 2 * 100.
    call: async (exchange) => [
      ...(await Promise.all([failureOf(exchange.watchTicker(BTC)), exchange.watchTrades(BTC)])),
      await exchange.watchTrades(BTC),
      await exchange.watchTicker(BTC),
    ],
    streams: {
      [open]: [
        { sends: { event: 'subscribe', channel: 'ticker', symbol } },
        ...opens(2, { channel: 'trades', symbol }),
        { gets: { event: 'error', channel: 'ticker', symbol, msg: 'symbol: invalid', code: 10300 } },
        { gets: [2, rows('2 2000 -1 100', '1 1000 1 100')] },
        { gets: [2, 'tu', [2, 2000, -1, 100]] },
        { gets: [2, 'te', [3, 3000, 2, 100]] },
        ...opens(3, { channel: 'ticker', symbol }),
        update(3, '99 1 101 2 1.23 0.0123 101.23 5 110 90'),
      ],
    },
    returns: [
      expect.stringMatching(/^BadSymbol/),
      [
        { id: '1', side: 'buy' },
        { id: '2', side: 'sell', amount: 1 },
      ],
      [{ id: '3', symbol: BTC, cost: 200 }],
      { bid: 99, askVolume: 2, percentage: 1.23, last: 101.23 },
    ],
  },
  'an unsubscription keeps the candles, waits for the number of its channel, and needs nothing where none runs':
    {
      call: async (exchange) => {
        // Rows come as time, open, close, high, low, volume: 1 2 3 0.5 becomes 1, 3, 0.5, 2.
        const candles = await exchange.watchOHLCV(BTC, '1d');
        await exchange.unWatchOHLCV(BTC, '1d');
        await exchange.unWatchTicker(BTC);
        // The failure is caught from the start, because the call is rejected while the
        // unsubscription is still awaited.
        const book = failureOf(exchange.watchOrderBook(BTC, 25));
        // Lets the subscription go out first, so that the unsubscription meets a channel that has
        // no number yet.
        await exchange.sleep(0);
        return [
          candles,
          exchange.ohlcvs[BTC]!['1d'].length,
          await exchange.unWatchOrderBook(BTC),
          await book,
        ];
      },
      streams: {
        [open]: [
          ...opens(4, { channel: 'candles', key: 'trade:1D:tBTCUSD' }),
          { gets: [4, rows('2000 1 2 3 0.5 9', '1000 1 1 1 1 1')] },
          ...ends(4),
          { sends: { event: 'subscribe', channel: 'book', symbol, prec: 'P0', freq: 'F0', len: 25 } },
          { passes: 100 },
          { gets: { event: 'subscribed', chanId: 5, channel: 'book', symbol } },
          ...ends(5),
        ],
      },
      returns: [
        [
          [1000, 1, 1, 1, 1, 1],
          [2000, 1, 3, 0.5, 2, 9],
        ],
        2,
        true,
        expect.stringMatching(/^UnsubscribeError/),
      ],
    },
  'a refused login is tried again; then orders and trades come by themselves': {
    // The second login needs a higher nonce, now + 1. Both later calls share it, and the empty
    // 'os' list resolves neither. 'oc' makes the order canceled although its text says partially
    // filled, and the fee of -0.06 is returned as a cost of 0.06.
    call: async (exchange) => [
      await failureOf(exchange.watchOrders()),
      ...(await Promise.all([exchange.watchOrders(BTC), exchange.watchMyTrades()])),
    ],
    streams: {
      [account]: [
        login(now),
        { gets: { event: 'auth', status: 'FAILED' } },
        login(now + 1),
        loggedIn,
        { gets: [0, 'os', []] },
        { gets: [0, 'oc', order('PARTIALLY FILLED @ 101(-0.3)')] },
        { gets: [0, 'tu', [9, symbol, 2000, 7, -0.3, 101, 'EXCHANGE LIMIT', 100, -1, -0.06, 'USD']] },
      ],
    },
    returns: [
      'AuthenticationError: {"event":"auth","status":"FAILED"}',
      [
        {
          id: '7',
          clientOrderId: '66',
          timestamp: 1000,
          type: 'limit',
          side: 'sell',
          filled: 0.3,
          status: 'canceled',
        },
      ],
      [{ id: '9', order: '7', symbol: BTC, takerOrMaker: 'taker', fee: { cost: 0.06, currency: 'USD' } }],
    ],
  },
  'an order that was changed has at least the amount that is left and filled': {
    // The original amount says 0.5, but 0.4 filled and 0.2 left make 0.6, so the larger number is
    // returned.
    call: (exchange) => exchange.watchOrders(),
    streams: {
      [account]: [
        login(now),
        loggedIn,
        { gets: [0, 'ou', order('PARTIALLY FILLED @ 101(-0.4)', 'EXCHANGE LIMIT')] },
      ],
    },
    returns: [{ amount: 0.6, filled: 0.4, remaining: 0.2, status: 'open' }],
  },
  'candles of a week are asked for as such': {
    call: (exchange) => exchange.watchOHLCV(BTC, '1w'),
    streams: {
      [open]: [
        ...opens(4, { channel: 'candles', key: 'trade:1W:tBTCUSD' }),
        { gets: [4, rows('1000 1 2 3 0.5 9')] },
      ],
    },
    returns: [[1000, 1, 3, 0.5, 2, 9]],
  },
  'a server that stops ends the connection': {
    // The info message with a version must pass without effect; the one with code 20051 fails the
    // waiting call.
    call: (exchange) => failureOf(exchange.watchTicker(BTC)),
    streams: {
      [open]: [
        { sends: { event: 'subscribe', channel: 'ticker', symbol } },
        { gets: { event: 'info', version: 2 } },
        { gets: { event: 'info', code: 20051 } },
      ],
    },
    returns: expect.stringMatching(/^NetworkError/),
  },
  'wallets stay apart, and the two ids of a currency on margin add up': {
    // One snapshot resolves both calls, the first with the exchange wallet. UST and USTF0 both
    // count as USDT: 10 + 5 gives 15, and after the update 10 + 7 gives 17, with 10 + 4 free.
    call: async (exchange) => [
      ...(await Promise.all([exchange.watchBalance(), exchange.watchBalance({ wallet: 'margin' })])),
      await exchange.watchBalance({ wallet: 'margin' }),
    ],
    streams: {
      [account]: [
        login(now),
        loggedIn,
        {
          gets: [
            0,
            'ws',
            [
              ['exchange', 'UST', 100, 0, 80],
              ['margin', 'UST', 10, 0, 10],
              ['margin', 'USTF0', 5, 0, 5],
            ],
          ],
        },
        { gets: [0, 'wu', ['margin', 'USTF0', 7, 0, 4]] },
      ],
    },
    returns: [
      { USDT: { total: 100, free: 80, used: 20 } },
      { USDT: { total: 15 } },
      { USDT: { total: 17, free: 14 } },
    ],
  },
});
