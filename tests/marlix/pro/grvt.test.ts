/*
 * Checks the grvt client against scripted market-data and trading connections. Subscriptions are
 * named by a stream and a selector, and the cases turn on how frames are matched to that pair, how
 * sequence number 0 starts a stream of changes afresh, and how the login cookie reaches the
 * private connection. `push` and `subscribes` build the two directions of the talk, while
 * `dialogue` supplies the HTTP answers of the login.
 */
import { expect } from 'vitest';
import { NotSupported } from '../../../marlix/base/errors.ts';
import type { Dict } from '../../../marlix/base/records.ts';
import { grvt } from '../../../marlix/pro/grvt.ts';
import { failureOf, inTurn, now, reply, testStreams } from '../streamingHarness.ts';

const marketData = 'wss://market-data.grvt.io/ws/full';
const trading = 'wss://trades.grvt.io/ws/full';
const symbol = 'BTC/USDT:USDT';
const instrument = 'BTC_USDT_Perp';
/**
 * The key is 32 bytes, sixteen hex digits repeated four times. The accountId '7' is what the
 * selectors of private streams begin with, as in `7-BTC_USDT_Perp`.
 */
const credentials = {
  privateKey: `0x${'0123456789abcdef'.repeat(4)}`,
  options: { accountId: '7', userMainAccountId: 'main', builderFee: false },
};

const subscribes = (stream: string, selector: string) => ({
  sends: {
    jsonrpc: '2.0',
    method: 'subscribe',
    params: { stream, selectors: [selector] },
    id: expect.any(Number),
  },
});
/**
 * Times are nanoseconds written as strings, hence six zeros after the milliseconds of `now`. The
 * feed names the instrument even where the selector is shortened, and the sequence number is text
 * as well.
 */
const push = (stream: string, selector: string, feed: Dict, sequence = 1) => ({
  gets: {
    stream,
    selector,
    sequence_number: String(sequence),
    feed: { instrument, event_time: `${now}000000`, ...feed },
  },
});
/**
 * The answer is a function because it must echo the id of the request just sent; that id is how a
 * refusal finds its caller.
 */
const refused = (code: number) => ({ gets: ({ id }: Dict) => ({ id, error: { code } }) });
/**
 * '100 1' becomes { price: '100', size: '1' }. A size of 0 removes the level.
 */
const bids = (...levels: string[]) => ({
  bids: levels.map((level) => level.split(' ')).map(([price, size]) => ({ price, size })),
});
/**
 * The login hands over its session in the headers, with an empty body. The name in the cookie lets
 * a case tell the first login from the second.
 */
const session = (name: string) =>
  reply({ headers: { 'set-cookie': `gravity=${name}`, 'x-grvt-account-id': 'main' }, body: {} });
const at500 = `${instrument}@500`;

testStreams(grvt, credentials, [{ id: instrument, symbol }], {
  'a stream of changes begins at the number 0, and a stream of whole books has a book of its own': {
    call: async (exchange) => {
      // Inner arrays turn into text with commas, so bids [[100, 1], [99, 2]] read '100,1 99,2'.
      // The text also fixes the result before a later frame can change the book.
      const next = async (limit?: number, params?: Dict) =>
        (await exchange.watchOrderBook(symbol, limit, params)).bids.join(' ');
      // Frame 4 comes before any 0 and is dropped, so bid 1 is never seen. After the 0, frame 5 is
      // applied despite the gap: 100 goes, 98 joins 99. The 'v1.book.s' call in between returns
      // its own book and leaves the other untouched. The last 0 discards everything, and 90 stands
      // alone.
      return [await next(), await next(10, { channel: 'v1.book.s' }), await next(), await next()];
    },
    streams: {
      [marketData]: [
        subscribes('v1.book.d', at500),
        push('v1.book.d', at500, bids('1 1'), 4),
        push('v1.book.d', at500, bids('100 1', '99 2'), 0),
        subscribes('v1.book.s', `${at500}-10`),
        push('v1.book.s', `${at500}-10`, bids('100 1'), 8),
        push('v1.book.d', at500, bids('100 0', '98 3'), 5),
        push('v1.book.d', at500, bids('90 1'), 0),
      ],
    },
    returns: ['100,1 99,2', '100,1', '99,2 98,3', '90,1'],
  },
  'a frame that names the instrument alone is of its only subscription': {
    call: async (exchange) => [
      (await exchange.watchOrderBook(symbol)).bids.join(' '),
      await exchange.watchOHLCV(symbol, '1h'),
    ],
    streams: {
      [marketData]: [
        subscribes('v1.book.d', at500),
        push('v1.book.d', instrument, bids('100 1'), 0),
        subscribes('v1.candle', `${instrument}@CI_1_H-TRADE`),
        push('v1.candle', instrument, { open_time: '1000000', close: 2 }),
      ],
    },
    returns: ['100,1', [[1, undefined, undefined, undefined, 2, undefined]]],
  },
  'a ticker is subscribed beside a book of the same selector, and again after a refusal': {
    call: async (exchange) => {
      await exchange.watchOrderBook(symbol);
      return [await failureOf(exchange.watchTicker(symbol)), await exchange.watchTicker(symbol)];
    },
    streams: {
      [marketData]: [
        subscribes('v1.book.d', at500),
        push('v1.book.d', at500, bids('100 1'), 0),
        subscribes('v1.ticker.s', at500),
        refused(1003),
        subscribes('v1.ticker.s', at500),
        push('v1.ticker.s', at500, { last_price: '100' }),
      ],
    },
    returns: [expect.stringMatching(/^BadRequest/), { symbol, last: 100 }],
  },
  'a stream has one selector for each instrument, and trades join whichever runs': {
    call: async (exchange) => {
      await exchange.watchOHLCV(symbol, '1h');
      return [
        await failureOf(exchange.watchOHLCV(symbol, '5m')),
        await exchange.watchTrades(symbol),
        await exchange.watchTrades(symbol, undefined, undefined, { limit: 10 }),
      ];
    },
    streams: {
      [marketData]: [
        subscribes('v1.candle', `${instrument}@CI_1_H-TRADE`),
        push('v1.candle', `${instrument}@CI_1_H-TRADE`, { open_time: '1000000' }),
        subscribes('v1.trade', `${instrument}@50`),
        push('v1.trade', `${instrument}@50`, { trade_id: '1' }),
        push('v1.trade', `${instrument}@50`, { trade_id: '2' }),
      ],
    },
    returns: [expect.stringMatching(/^NotSupported/), [{ id: '1' }], [{ id: '2' }]],
  },
  'a change of a ticker keeps the rest of it': {
    // Number 1 changes the bid alone, so the last price of 100 is carried over. The second 0
    // begins a new ticker, and the old last price must go: it is undefined, not 100.
    call: async (exchange) => {
      const next = () => exchange.watchTicker(symbol, { channel: 'v1.ticker.d' });
      return [await next(), await next(), await next()];
    },
    streams: {
      [marketData]: [
        subscribes('v1.ticker.d', at500),
        push('v1.ticker.d', at500, { last_price: '100', best_bid_price: '99' }, 0),
        push('v1.ticker.d', at500, { best_bid_price: '98' }, 1),
        push('v1.ticker.d', at500, { best_bid_price: '97' }, 0),
      ],
    },
    returns: [
      { last: 100, bid: 99 },
      { last: 100, bid: 98 },
      { last: undefined, bid: 97 },
    ],
  },
  'the option of the candles says how many are kept': {
    settings: { newUpdates: false, options: { watchOHLCV: { limit: 1 } } },
    // Two calls let two candles arrive, at 1 and 2 milliseconds. With room for one, the candle of
    // 1 is dropped although newUpdates is off.
    call: (exchange) => exchange.watchOHLCV(symbol, '1h').then(() => exchange.watchOHLCV(symbol, '1h')),
    streams: {
      [marketData]: [
        subscribes('v1.candle', `${instrument}@CI_1_H-TRADE`),
        ...['1000000', '2000000'].map((open_time) =>
          push('v1.candle', `${instrument}@CI_1_H-TRADE`, {
            open_time,
            open: 1,
            high: 4,
            low: 1,
            close: 2,
            volume_b: 9,
          }),
        ),
      ],
    },
    returns: [[2, 1, 4, 1, 2, 9]],
  },
  'an ended session is signed in anew, its cookie goes only to the account, and a closed short leaves nothing open':
    {
      call: async (exchange) => {
        // A closed position is still reported with zero contracts, so those are filtered out
        // before comparing.
        const open = async () =>
          (await exchange.watchPositions([symbol])).filter(({ contracts }) => contracts);
        // Code 1000 fails the first call and drops the session; the second logs in again and opens
        // with the new cookie. Size '-2' is a short of 2, and the '0' that follows carries no
        // sign, so it must land on that short rather than beside it: hence the look into
        // `exchange.positions`. Positions of account '8' are refused while those of '7' run, but
        // its fills can be watched, as no fill stream is running yet. The public connection must
        // open without a cookie.
        return [
          await failureOf(open()),
          await open(),
          await open(),
          exchange.positions.filter(({ contracts }: Dict) => contracts),
          await failureOf(exchange.watchPositions([symbol], undefined, undefined, { accountId: '8' })),
          await exchange.watchMyTrades(undefined, undefined, undefined, { accountId: '8' }),
          await exchange.watchTrades(symbol),
        ];
      },
      dialogue: { 'POST /auth/wallet/login': inTurn(session('first'), session('second')) },
      streams: {
        [trading]: [
          { opens: { cookie: 'gravity=first', 'x-grvt-account-id': 'main' } },
          subscribes('v1.position', `7-${instrument}`),
          refused(1000),
          { opens: { cookie: 'gravity=second' } },
          subscribes('v1.position', `7-${instrument}`),
          push('v1.position', `7-${instrument}`, { size: '-2' }),
          push('v1.position', `7-${instrument}`, { size: '0' }),
          subscribes('v1.fill', '8'),
          push('v1.fill', '8', { trade_id: 'own', is_buyer: true }),
        ],
        [marketData]: [
          { opens: expect.toSatisfy((headers: Dict) => !('cookie' in headers)) },
          subscribes('v1.trade', `${instrument}@50`),
          push('v1.trade', `${instrument}@50`, { trade_id: 'public' }),
        ],
      },
      returns: [
        expect.stringMatching(/^AuthenticationError/),
        [{ side: 'short', contracts: 2 }],
        [],
        [],
        expect.stringMatching(/^NotSupported/),
        [{ id: 'own', side: 'buy' }],
        [{ id: 'public' }],
      ],
    },
  'the sandbox has no streams': {
    // The refusal has to come before any connection is opened, which the empty `streams` states.
    call: (exchange) => {
      exchange.setSandboxMode(true);
      return exchange.watchOrders();
    },
    streams: {},
    throws: new NotSupported(),
  },
});
