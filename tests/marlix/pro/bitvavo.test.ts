/*
 * Checks the bitvavo client over one WebSocket address that carries both market streams and
 * account requests. Public streams are matched by event and market, whereas requests such as
 * orders and withdrawals are matched by requestId and need a login first. The settings passed to
 * testStreams differ between the three groups: full credentials with an operator id, none at all,
 * and credentials without the operator id. Numbers leave and arrive as strings on the wire, and
 * the results hold them as numbers.
 */
import { createHmac } from 'node:crypto';
import { expect } from 'vitest';
import { ArgumentsRequired } from '../../../marlix/base/errors.ts';
import type { Dict } from '../../../marlix/base/records.ts';
import { bitvavo } from '../../../marlix/pro/bitvavo.ts';
import { failureOf, now, testStreams } from '../streamingHarness.ts';

const url = 'wss://ws.bitvavo.com/v2';
/**
 * The operator id is expected in each request that creates, edits or cancels orders, but not in
 * withdrawals or queries.
 */
const settings = { apiKey: 'key', secret: 'secret', options: { operatorId: 7 } };
const markets = [
  { id: 'BTC-EUR', symbol: 'BTC/EUR' },
  { id: 'ETH-EUR', symbol: 'ETH/EUR' },
];
const market = 'BTC-EUR';

const subscribes = (name: string, id = market) => ({
  sends: { action: 'subscribe', channels: [{ name, markets: [id] }] },
});
const levels = (side: string[]) => side.map((level) => level.split(' '));
const change = (nonce: number, ...bids: string[]) => ({
  gets: { event: 'book', market, nonce, bids: levels(bids), asks: [] },
});
const asksForBook = { sends: { action: 'getBook', market } };
/**
 * The book sits under response here, while a pushed change has its fields at the top level of the
 * frame.
 */
const snapshot = (nonce: number, ...bids: string[]) => ({
  gets: { action: 'getBook', response: { market, nonce, bids: levels(bids), asks: [] } },
});
const bidsOf = async (call: Promise<Dict>) => (await call).bids.map((level: number[]) => level.join(' '));

/**
 * Computed here independently of the client: an HMAC over the time, the method and the path,
 * joined without separators and written in hex. The time must equal the timestamp in the login
 * frame.
 */
const signature = createHmac('sha256', 'secret').update(`${now}GET/v2/websocket`).digest('hex');
const login = { sends: { action: 'authenticate', key: 'key', signature, timestamp: now } };
const loggedIn = [login, { gets: { event: 'authenticate', authenticated: true } }];
/**
 * After a login the ids of a case start at 2; without one they start at 1.
 */
const asks = (action: string, requestId: number, request: Dict = {}) => ({
  sends: { action, requestId, ...request },
});
/**
 * Copies action and requestId from the request, so the answer finds the call that is waiting for
 * it. An undefined response gives an answer that confirms nothing.
 */
const answered = (response: unknown) => ({
  gets: ({ action, requestId }: Dict) => ({ action, requestId, response }),
});
/**
 * The call passes the numbers 1 and 100; the frame must hold them as strings.
 */
const purchase = { market, side: 'buy', orderType: 'limit', price: '100', amount: '1', operatorId: 7 };

testStreams(bitvavo, settings, markets, {
  'a book joins its snapshot to the newer updates, and a new connection asks for a new one': {
    // Snapshot 10 already covers change 10, so 101 never shows; change 11 then removes 100, and
    // the limit of 1 leaves 99 alone. The repeated change 11 is ignored, which keeps 99, and
    // change 12 adds 97. The close fails the waiting call. On the new connection the nonces start
    // low again, 3 on snapshot 2, so nothing of the old book or its nonce 12 may be carried over.
    call: async (exchange) => [
      await bidsOf(exchange.watchOrderBook('BTC/EUR', 1)),
      await bidsOf(exchange.watchOrderBook('BTC/EUR')),
      await failureOf(exchange.watchOrderBook('BTC/EUR')),
      await bidsOf(exchange.watchOrderBook('BTC/EUR')),
    ],
    streams: {
      [url]: [
        subscribes('book'),
        change(10, '101 5'),
        change(11, '100 0'),
        asksForBook,
        snapshot(10, '100 1', '99 2', '98 3'),
        change(11, '99 0'),
        change(12, '97 4'),
        { closes: 1000 },
        subscribes('book'),
        change(3, '50 1'),
        asksForBook,
        snapshot(2, '49 1'),
      ],
    },
    returns: [['99 2'], ['99 2', '98 3', '97 4'], expect.stringMatching(/^NetworkError/), ['50 1', '49 1']],
  },

  'a refused snapshot or subscription fails only those who wait for it': {
    // The subscription error names no market. The confirmation just before it lists the book and
    // the trades of BTC-EUR, which leaves the ETH-EUR trades as the one unconfirmed subscription,
    // and that call fails. The later getBook error reaches the book alone, so the BTC trades still
    // arrive.
    call: (exchange) =>
      Promise.all([
        failureOf(exchange.watchOrderBook('BTC/EUR')),
        failureOf(exchange.watchTrades('ETH/EUR')),
        exchange.watchTrades('BTC/EUR'),
      ]),
    streams: {
      [url]: [
        subscribes('book'),
        subscribes('trades', 'ETH-EUR'),
        subscribes('trades'),
        { gets: { event: 'subscribed', subscriptions: { book: [market], trades: [market] } } },
        { gets: { action: 'subscribe', errorCode: 205, error: 'market is invalid' } },
        change(1),
        asksForBook,
        { gets: { action: 'getBook', errorCode: 205, error: 'depth is invalid' } },
        { gets: { event: 'trade', market, id: 't1', price: '100', amount: '2' } },
      ],
    },
    returns: [
      'BadRequest: bitvavo depth is invalid',
      'BadRequest: bitvavo market is invalid',
      [{ id: 't1', cost: 200 }],
    ],
  },

  'tickers subscribe the new symbols and wait for their own; candles come by interval, under either name': {
    // The second call must not settle for the BTC frame with 101; it waits until ETH-EUR appears.
    // BTC is subscribed already, so watchBidsAsks sends nothing, and its data comes as a single
    // object instead of a list. The second candle has the same time as the first and replaces it,
    // changing the close from 2 to 3, which is why flat() still yields just six values.
    call: async (exchange) => [
      await exchange.watchTicker('BTC/EUR'),
      Object.keys(await exchange.watchTickers(['ETH/EUR'])),
      await exchange.watchBidsAsks(['BTC/EUR']),
      (await exchange.watchOHLCV('BTC/EUR', '1h')).flat(),
      (await exchange.watchOHLCV('BTC/EUR', '1h')).flat(),
    ],
    streams: {
      [url]: [
        subscribes('ticker24h'),
        { gets: { event: 'ticker24h', data: [{ market, last: '100' }] } },
        subscribes('ticker24h', 'ETH-EUR'),
        { gets: { event: 'ticker24h', data: [{ market, last: '101' }] } },
        { gets: { event: 'ticker24h', data: [{ market }, { market: 'ETH-EUR', last: '5' }] } },
        { gets: { event: 'ticker24h', data: { market, bid: '99', bidSize: '2' } } },
        {
          sends: {
            action: 'subscribe',
            channels: [{ name: 'candles', interval: ['1h'], markets: [market] }],
          },
        },
        { gets: { event: 'candle', market, interval: '1h', candle: [[now, '1', '4', '1', '2', '9']] } },
        { gets: { event: 'candles', market, interval: '1h', candle: [[now, '1', '4', '1', '3', '9']] } },
      ],
    },
    returns: [
      { last: 100 },
      ['ETH/EUR'],
      { 'BTC/EUR': { bid: 99, bidVolume: 2 } },
      [now, 1, 4, 1, 2, 9],
      [now, 1, 4, 1, 3, 9],
    ],
  },

  'a refused login is tried again; then orders and fills share one subscription': {
    // The refusal must not be remembered, or the next calls could not log in. Those two run at the
    // same time, yet the script allows one login and one account subscription for both. Nothing is
    // filled while amountRemaining equals amount.
    call: async (exchange) => [
      await failureOf(exchange.watchOrders('BTC/EUR')),
      ...(await Promise.all([exchange.watchOrders('BTC/EUR'), exchange.watchMyTrades('BTC/EUR')])),
    ],
    streams: {
      [url]: [
        login,
        { gets: { event: 'authenticate', authenticated: false } },
        ...loggedIn,
        subscribes('account'),
        { gets: { event: 'order', market, orderId: 'o1', status: 'new', amount: '2', amountRemaining: '2' } },
        { gets: { event: 'fill', market, orderId: 'o1', fillId: 'f1', amount: '1', taker: true } },
      ],
    },
    returns: [
      expect.stringMatching(/^AuthenticationError/),
      [{ id: 'o1', status: 'open', filled: 0 }],
      [{ id: 'f1', order: 'o1', takerOrMaker: 'taker' }],
    ],
  },

  'an error fails its own request alone, and an answer without proof is no success': {
    // Cancel and create are both pending when error 240 arrives; its requestId 2 ties it to the
    // cancel, and the create still gets its answer. In the edit the undefined amount is left out
    // of the frame, so only the price is sent. The last cancel is answered without a response, and
    // that must end in BadResponse and not in an empty list.
    call: async (exchange) => [
      ...(await Promise.all([
        failureOf(exchange.cancelOrderWs('o1', 'BTC/EUR')),
        exchange.createOrderWs('BTC/EUR', 'limit', 'buy', 1, 100),
      ])),
      await exchange.editOrderWs('o2', 'BTC/EUR', 'limit', 'buy', undefined, 99),
      await exchange.cancelAllOrdersWs('BTC/EUR'),
      await failureOf(exchange.cancelAllOrdersWs()),
    ],
    streams: {
      [url]: [
        ...loggedIn,
        asks('privateCancelOrder', 2, { market, orderId: 'o1', operatorId: 7 }),
        asks('privateCreateOrder', 3, purchase),
        { gets: { action: 'privateCancelOrder', requestId: 2, errorCode: 240, error: 'No order found.' } },
        answered({ orderId: 'o2', market, status: 'new' }),
        asks('privateUpdateOrder', 4, { market, orderId: 'o2', price: '99', operatorId: 7 }),
        answered({ orderId: 'o2', price: '99' }),
        asks('privateCancelOrders', 5, { market, operatorId: 7 }),
        answered([{ orderId: 'o2' }]),
        asks('privateCancelOrders', 6, { operatorId: 7 }),
        answered(undefined),
      ],
    },
    returns: [
      'OrderNotFound: bitvavo No order found.',
      { id: 'o2', status: 'open' },
      { id: 'o2', price: 99 },
      [{ id: 'o2', symbol: 'BTC/EUR' }],
      expect.stringMatching(/^BadResponse/),
    ],
  },

  'a withdrawal carries its tag and needs the word of success; queries read as over REST': {
    // The fourth argument travels as paymentId and is absent from the frame when not given. An
    // answer with success false fails the call even though it holds no error code. The balance
    // total is 1 available + 0.5 in order = 1.5.
    call: async (exchange) => [
      await exchange.withdrawWs('BTC', 1, 'bc1qaddress', '42'),
      await failureOf(exchange.withdrawWs('BTC', 1, 'bc1qaddress')),
      await exchange.fetchDepositsWs('BTC'),
      await exchange.fetchBalanceWs(),
    ],
    streams: {
      [url]: [
        ...loggedIn,
        asks('privateWithdrawAssets', 2, {
          symbol: 'BTC',
          amount: '1',
          address: 'bc1qaddress',
          paymentId: '42',
        }),
        answered({ success: true, symbol: 'BTC', amount: '1' }),
        asks('privateWithdrawAssets', 3, { symbol: 'BTC', amount: '1', address: 'bc1qaddress' }),
        answered({ success: false }),
        asks('privateGetDepositHistory', 4, { symbol: 'BTC' }),
        answered([{ symbol: 'BTC', amount: '2', address: 'bc1qown' }]),
        asks('privateGetBalance', 5),
        answered([{ symbol: 'BTC', available: '1', inOrder: '0.5' }]),
      ],
    },
    returns: [
      { type: 'withdrawal', amount: 1 },
      expect.stringMatching(/^BadResponse/),
      [{ type: 'deposit', amount: 2 }],
      { BTC: { total: 1.5 } },
    ],
  },
});

testStreams(bitvavo, {}, undefined, {
  'markets come without a login and before any are loaded': {
    // There are no credentials and no loaded markets here, so the symbol has to be built from base
    // and quote in the answer.
    call: (exchange) => exchange.fetchMarketsWs(),
    streams: { [url]: [asks('getMarkets', 1), answered([{ market, base: 'BTC', quote: 'EUR' }])] },
    returns: [{ symbol: 'BTC/EUR' }],
  },
});

testStreams(bitvavo, { apiKey: 'key', secret: 'secret' }, markets, {
  'nothing is cancelled without an operator id': {
    // No login frame is scripted either: the missing operator id must stop the call before
    // anything is sent.
    call: (exchange) => exchange.cancelAllOrdersWs(),
    streams: {},
    throws: new ArgumentsRequired(),
  },
});
