/*
 * Checks the streaming calls of cex, which run over one connection with a login for account data
 * and requests. Each case lists the frames to be sent and received in order, then the expected
 * results. Most requests carry an `oid` that the answer repeats, and a login uses up a number of
 * the same count though its frame shows none, so the first request after it is '2'. Public trades
 * and candles need no login.
 */
import { createHmac } from 'node:crypto';
import { expect } from 'vitest';
import type { Dict } from '../../../marlix/base/records.ts';
import { cex } from '../../../marlix/pro/cex/index.ts';
import { failureOf, now, testStreams } from '../streamingHarness.ts';

const url = 'wss://ws.cex.io/ws';
const markets = [
  { id: 'BTC-USD', symbol: 'BTC/USD' },
  { id: 'ETH-USD', symbol: 'ETH/USD' },
];
/**
 * Requests name a market as this pair, while rooms use 'pair-BTC-USD', pushed books and candles
 * 'BTC:USD', and order updates an object with `symbol1` and `symbol2`. All of them must lead to
 * BTC/USD.
 */
const pair = ['BTC', 'USD'];

/**
 * In whole seconds, while `now` is in milliseconds.
 */
const timestamp = String(Math.floor(now / 1000));
/**
 * The timestamp comes before the key in the signed text, and the hex digest is sent in capitals.
 */
const signature = createHmac('sha256', 'secret').update(`${timestamp}key`).digest('hex').toUpperCase();
const login = { sends: { e: 'auth', auth: { key: 'key', signature, timestamp } } };
const loggedIn = [login, { gets: { e: 'auth', ok: 'ok' } }];

const asks = (e: string, oid: string, data: unknown) => ({ sends: { e, oid, data } });
/**
 * Repeats `e` and `oid` of the frame that was sent last. When several requests are open, it
 * therefore answers the latest one.
 */
const answered = (data: unknown, ok = 'ok') => ({ gets: ({ e, oid }: Dict) => ({ e, oid, data, ok }) });
/**
 * `members` stand beside `data` at the top level, where `ok`, `oid` and `pair` belong.
 */
const push = (e: string, data: unknown, members: Dict = {}) => ({ gets: { e, data, ...members } });

const asksForBook = (oid: string) => asks('order-book-subscribe', oid, { pair, subscribe: true, depth: 0 });
/**
 * The id numbers the states of the book: each update must be exactly one higher than the state it
 * changes.
 */
const levels = (id: number, ...bids: number[][]) => ({ pair: 'BTC:USD', id, bids, asks: [] });
const bidsOf = async (call: Promise<Dict>) => (await call).bids.map((level: number[]) => level.join(' '));

const update = (members: Dict) => push('order', { pair: { symbol1: 'BTC', symbol2: 'USD' }, ...members });
/**
 * The amount is in USD, the currency in `symbol`. At a price of 50, '25' is therefore a sale of
 * 0.5 BTC.
 */
const sale = (id: string, order: string) =>
  push('tx', {
    id,
    order,
    type: 'sell',
    symbol: 'USD',
    symbol2: 'BTC',
    amount: '25',
    price: 50,
    fee_amount: '0.1',
    time: '2025-01-02T03:04:05.000Z',
  });

testStreams(cex, { apiKey: 'key', secret: 'secret' }, markets, {
  'a gap ends the book, and the next call gets a new one': {
    // Update 8 follows 7 and removes the bid at 100. Update 10 skips 9, so the waiting call fails
    // and the book is given up. The next call asks again, and the update that arrives before its
    // answer is not applied: the result holds only the bid at 90.
    call: async (exchange) => [
      await bidsOf(exchange.watchOrderBook('BTC/USD')),
      await bidsOf(exchange.watchOrderBook('BTC/USD')),
      await failureOf(exchange.watchOrderBook('BTC/USD')),
      await bidsOf(exchange.watchOrderBook('BTC/USD')),
    ],
    streams: {
      [url]: [
        ...loggedIn,
        asksForBook('2'),
        answered(levels(7, [100, 1], [99, 2])),
        push('md_update', levels(8, [100, 0])),
        push('md_update', levels(10, [98, 1])),
        asksForBook('3'),
        push('md_update', levels(11, [97, 1])),
        answered(levels(11, [90, 1])),
      ],
    },
    returns: [['100 1', '99 2'], ['99 2'], 'InvalidNonce: cex watchOrderBook() skipped a message', ['90 1']],
  },

  'a ping of the exchange is answered': {
    // The last answer is written out in full because `answered` would repeat the pong, which was
    // sent last and has no `oid`. The call for the balance must go on waiting through the ping.
    call: (exchange) => exchange.watchBalance(),
    streams: {
      [url]: [
        ...loggedIn,
        asks('get-balance', '2', {}),
        { gets: { e: 'ping', time: now } },
        { sends: { e: 'pong' } },
        { gets: { e: 'get-balance', oid: '2', data: { balance: { BTC: '1' } }, ok: 'ok' } },
      ],
    },
    returns: { BTC: { free: 1 } },
  },

  'a refused login is tried again, and each call for a ticker or the balance asks anew': {
    // After two logins the first request is '3'. Tickers and balances are not pushed, so the
    // second ticker call has to send a request of its own. The time '5' is in seconds and becomes
    // 5000. The balance adds 1 free and 0.5 held in orders to a total of 1.5.
    call: async (exchange) => [
      await failureOf(exchange.watchTicker('BTC/USD')),
      await exchange.watchTicker('BTC/USD'),
      await exchange.watchTicker('BTC/USD'),
      await exchange.watchBalance(),
    ],
    streams: {
      [url]: [
        login,
        push('auth', { error: 'Invalid signature' }, { ok: 'error' }),
        ...loggedIn,
        asks('ticker', '3', pair),
        answered({ pair, last: '100', timestamp: '5' }),
        asks('ticker', '4', pair),
        answered({ pair, last: '101' }),
        asks('get-balance', '5', {}),
        answered({ balance: { BTC: '1' }, obalance: { BTC: '0.5' } }),
      ],
    },
    returns: [
      'AuthenticationError: cex auth Invalid signature',
      { symbol: 'BTC/USD', last: 100, timestamp: 5000 },
      { last: 101 },
      { BTC: { free: 1, used: 0.5, total: 1.5 } },
    ],
  },

  'trades and candles do not name symbol or timeframe, so there is one of each': {
    // The history mixes two forms, a text joined by colons and an array, both in the order side,
    // time, amount, price, id. It comes newest first and is returned oldest first. A second symbol
    // or timeframe fails without sending anything, since its data could not be told from the
    // first. The pushed one-minute candle doesn't appear among the hourly ones, whose times go
    // from seconds to milliseconds.
    call: async (exchange) => [
      await exchange.watchTrades('BTC/USD'),
      await failureOf(exchange.watchTrades('ETH/USD')),
      await exchange.watchOHLCV('BTC/USD', '1h'),
      await failureOf(exchange.watchOHLCV('BTC/USD', '1m')),
      await exchange.watchOHLCV('BTC/USD', '1h'),
    ],
    streams: {
      [url]: [
        { sends: { e: 'subscribe', rooms: ['pair-BTC-USD'] } },
        push('history', ['sell:2000:2:100:t2', ['buy', '1000', '1', '99', 't1']]),
        { sends: { e: 'init-ohlcv', i: '1h', rooms: ['pair-BTC-USD'] } },
        push('init-ohlcv-data', [[3600, 1, 4, 1, 2, 9]], { pair: 'BTC:USD' }),
        push('ohlcv1m', { pair: 'BTC:USD', time: '3660', o: 2, h: 2, l: 2, c: 2, v: 1 }),
        push('ohlcv', [[7200, 2, 3, 2, 3, 5]], { pair: 'BTC:USD' }),
      ],
    },
    returns: [
      [
        { id: 't1', timestamp: 1000 },
        { id: 't2', symbol: 'BTC/USD', side: 'sell', cost: 200 },
      ],
      expect.stringMatching(/^ArgumentsRequired/),
      [[3_600_000, 1, 4, 1, 2, 9]],
      expect.stringMatching(/^NotSupported/),
      [[7_200_000, 2, 3, 2, 3, 5]],
    ],
  },

  'orders begin with the open ones, count in smallest units, and close only when nothing remains': {
    call: async (exchange) => {
      // Sets the smallest unit that order amounts are counted in: with 1e-8, 200000000 is 2 BTC
      // and 150000000 is 1.5. It must be set before the first order arrives.
      exchange.currencies.BTC!.precision = 1e-8;
      const seen = [];
      // Seven calls, one for each expected state. The clone keeps a state as it was when returned,
      // so later updates to the same order can't change it. A fill alone doesn't close o1; it
      // closes when 0 remains, with a cost of 2 × 50 = 100. Order o2 is known only through its
      // fills, so its amount stays undefined while 0.5 and 0.1 in fees grow to 1 and 0.2.
      for (let count = 0; count < 7; count++)
        seen.push(...structuredClone(await exchange.watchOrders('BTC/USD')));
      // The limit of 1 keeps the newest trade, t4.
      return [seen, await exchange.watchMyTrades('BTC/USD', undefined, 1)];
    },
    streams: {
      [url]: [
        ...loggedIn,
        asks('open-orders', 'BTC/USD', { pair }),
        answered([{ id: 'o0', price: '40' }]),
        update({ id: 'o0', remains: '100000000', cancel: true }),
        update({ id: 'o1', type: 'sell', price: '50', amount: 200000000, remains: '150000000', time: now }),
        sale('t1', 'o1'),
        update({ id: 'o1', remains: '0' }),
        sale('t2', 'o2'),
        sale('t3', 'o2'),
        sale('t4', 'o2'),
      ],
    },
    returns: [
      [
        { id: 'o0', status: 'open' },
        { id: 'o0', status: 'canceled', remaining: 1 },
        { id: 'o1', status: 'open', amount: 2, remaining: 1.5 },
        { id: 'o1', status: 'open', remaining: 1.5, timestamp: now, fee: { cost: 0.1, currency: 'USD' } },
        { id: 'o1', status: 'closed', filled: 2, cost: 100, trades: [{ id: 't1' }] },
        { id: 'o2', status: 'open', amount: undefined, filled: 0.5 },
        { id: 'o2', status: 'open', amount: undefined, filled: 1, fee: { cost: 0.2 } },
      ],
      [{ id: 't4', order: 'o2', symbol: 'BTC/USD', side: 'sell', amount: 0.5 }],
    ],
  },

  'each request gets its own answer, under whichever name the id stands': {
    // Both error frames repeat '3', the sale, which was sent last. The first one fails it, and the
    // second finds nobody waiting and must not touch the purchase, which '2' completes even
    // without an `ok`. The market edit is refused before it uses an id. The order id is read from
    // `id`, `orderId` or `order_id`; where `orderId` and `id` differ, as in the edit, `orderId`
    // counts.
    call: async (exchange) => [
      ...(await Promise.all([
        exchange.createOrderWs('BTC/USD', 'limit', 'buy', 1, 100),
        failureOf(exchange.createOrderWs('BTC/USD', 'limit', 'sell', 2, 100)),
      ])),
      await failureOf(exchange.editOrderWs('o1', 'BTC/USD', 'market', 'buy', 1, 99)),
      await exchange.editOrderWs('o1', 'BTC/USD', 'limit', 'buy', 1, 99),
      await exchange.cancelOrdersWs(['o2']),
    ],
    streams: {
      [url]: [
        ...loggedIn,
        asks('place-order', '2', { pair, amount: 1, price: 100, type: 'buy' }),
        asks('place-order', '3', { pair, amount: 2, price: 100, type: 'sell' }),
        answered({ error: 'Error: Insufficient funds.' }, 'error'),
        answered({ error: 'once more' }, 'error'),
        push('place-order', { id: 'o1' }, { oid: '2' }),
        asks('cancel-replace-order', '4', { pair, amount: 1, price: 99, type: 'buy', order_id: 'o1' }),
        answered({ orderId: 'o2', id: 'other' }),
        asks('mass-cancel-place-orders', '5', { 'cancel-orders': ['o2'] }),
        answered({ 'cancel-orders': [{ order_id: 'o2' }] }),
      ],
    },
    returns: [
      { id: 'o1', symbol: 'BTC/USD' },
      'InsufficientFunds: cex place-order Error: Insufficient funds.',
      expect.stringMatching(/^NotSupported/),
      { id: 'o2' },
      [{ id: 'o2' }],
    ],
  },
  'an order that was first heard of through a fill gets its own price later': {
    // The first result, made from the fill alone, is dropped. Once the order's own update comes,
    // its price is 45, while the trade within it keeps the 50 at which it was filled.
    call: (exchange) => exchange.watchOrders('BTC/USD').then(() => exchange.watchOrders('BTC/USD')),
    streams: {
      [url]: [
        ...loggedIn,
        asks('open-orders', 'BTC/USD', { pair }),
        sale('t1', 'o1'),
        update({ id: 'o1', price: '45' }),
      ],
    },
    returns: [{ id: 'o1', price: 45, trades: [{ price: 50 }] }],
  },
});
