/*
 * Checks the streaming side of the poloniex exchange class against scripted websocket
 * conversations. A case pairs calls on the exchange with the frames they must send, the frames
 * that come back and the results or failures they must end in. The small builders at the top make
 * those frames, so that a script reads as a dialogue in order. Market data runs over one address
 * and account data over another, where the login comes before anything else. Order requests carry
 * ids counted up from the harness's time, and their answers are matched by those ids.
 */
import { createHmac } from 'node:crypto';
import { expect } from 'vitest';
import type { Dict } from '../../../marlix/base/records.ts';
import { poloniex } from '../../../marlix/pro/poloniex/index.ts';
import { bidsAfterChange, bidsDown } from '../bookWindow.ts';
import { failureOf, now, testStreams } from '../streamingHarness.ts';

const open = 'wss://ws.poloniex.com/ws/public';
const account = 'wss://ws.poloniex.com/ws/private';
/**
 * The perpetual is listed so that its symbol resolves to a market; it serves a call that must be
 * refused, not one that streams.
 */
const markets = [
  { id: 'BTC_USDT', symbol: 'BTC/USDT' },
  { id: 'ETH_USDT', symbol: 'ETH/USDT' },
  { id: 'BTC_USDT_PERP', symbol: 'BTC/USDT:USDT' },
];

/**
 * Without symbols the key is left out altogether, since spreading false adds nothing. The login
 * and the balance subscription need that form, because they name no market.
 */
const subscribes = (channel: string, ...symbols: string[]) => ({
  sends: { event: 'subscribe', channel: [channel], ...(symbols.length > 0 && { symbols }) },
});
/**
 * Gathers its arguments into an array, so one frame can carry several entries; the order case
 * relies on this to deliver five events at once.
 */
const push = (channel: string, ...data: Dict[]) => ({ gets: { channel, data } });
/**
 * A bid is written as 'price amount', so '98 3' becomes ['98', '3']. An amount of 0 takes the
 * level out of the book. The action decides whether the frame replaces the book or changes it.
 */
const book = (action: string, ...bids: string[]) => ({
  gets: {
    channel: 'book_lv2',
    action,
    data: [{ symbol: 'BTC_USDT', ts: 5, bids: bids.map((level) => level.split(' ')), asks: [] }],
  },
});
/**
 * Joins the parsed levels back into the notation that the book builder takes, so [100, 1] reads
 * '100 1' and expectations can be compared with the script by eye.
 */
const bidsOf = async (call: Promise<Dict>) => (await call).bids.map((level: number[]) => level.join(' '));

/**
 * The signature is worked out here on its own, as base64 of an HMAC-SHA256 over method, path and
 * timestamp, each on its own line. It matches only if the exchange signs the same text with the
 * same time, so both must use the harness's clock.
 */
const login = {
  sends: {
    ...subscribes('auth').sends,
    params: {
      key: 'key',
      signTimestamp: String(now),
      signature: createHmac('sha256', 'secret').update(`GET\n/ws\nsignTimestamp=${now}`).digest('base64'),
      signatureMethod: 'HmacSHA256',
      signatureVersion: '2',
    },
  },
};
/**
 * Login with its acceptance, to be spread at the head of an account script. The case of the
 * refused login uses the bare login frame first, because it needs a different answer.
 */
const loggedIn = [login, { gets: { channel: 'auth', data: { success: true } } }];
/**
 * The id is the harness's time plus a running number, so turn 1 is now + 1. The number must follow
 * the order in which the exchange hands out ids, not the order of the answers.
 */
const asks = (turn: number, event: string, params: Dict) => ({
  sends: { id: String(now + turn), event, params },
});
/**
 * Shares its id formula with the request builder, so the same turn pairs the two. Called without
 * data it gives an empty list, which stands for a cancel that hit nothing.
 */
const answer = (turn: number, ...data: Dict[]) => ({ gets: { id: String(now + turn), data } });

/**
 * The given fields are spread last and so win over the defaults: a fill's tradeFee of '0.1'
 * replaces '0', and a case can move an event to another symbol or order.
 */
const event = (eventType: string, state: string, fields: Dict = {}) => ({
  symbol: 'BTC_USDT',
  orderId: 'o1',
  type: 'LIMIT',
  side: 'BUY',
  price: '100',
  quantity: '5',
  ts: 1,
  tradeFee: '0',
  eventType,
  state,
  ...fields,
});
/**
 * Separates what this fill traded from the running totals of its order. With ('t2', '2', '3') the
 * trade amount is 180 for 2 units, while the filled amount is 270 for all 3 so far.
 */
const fill = (tradeId: string, tradeQty: string, filledQuantity: string) => ({
  tradeId,
  tradeTime: 7,
  tradePrice: '90',
  tradeQty,
  tradeAmount: String(90 * Number(tradeQty)),
  tradeFee: '0.1',
  feeCurrency: 'BTC',
  filledQuantity,
  filledAmount: String(90 * Number(filledQuantity)),
});

testStreams(poloniex, { apiKey: 'key', secret: 'secret' }, markets, {
  'a book begins with its snapshot, on its one channel': {
    // The update before the first snapshot must leave no trace, so '1 1' appears in no result.
    // After the snapshot, amount 0 removes 100 and 98 is added, giving 99 and 98. The later
    // snapshot replaces everything. One subscription serves all three calls, and the params of the
    // fourth are refused without a message.
    call: async (exchange) => [
      await bidsOf(exchange.watchOrderBook('BTC/USDT')),
      await bidsOf(exchange.watchOrderBook('BTC/USDT')),
      await bidsOf(exchange.watchOrderBook('BTC/USDT')),
      await failureOf(exchange.watchOrderBook('BTC/USDT', undefined, { name: 'book' })),
    ],
    streams: {
      [open]: [
        subscribes('book_lv2', 'BTC_USDT'),
        book('update', '1 1'),
        book('snapshot', '100 1', '99 2'),
        book('update', '100 0', '98 3'),
        book('snapshot', '90 1'),
      ],
    },
    returns: [['100 1', '99 2'], ['99 2', '98 3'], ['90 1'], expect.stringMatching(/^NotSupported/)],
  },

  'a level that has fallen out of the 20 best does not stay': {
    // The change puts a better bid on top of a full book. From 1001 down to 982 in steps of one
    // there are exactly 20 levels, so the former lowest level has to go when 1001 comes in;
    // keeping it would leave a stale price that no later update corrects.
    call: (exchange) => bidsAfterChange(() => exchange.watchOrderBook('BTC/USDT')),
    streams: {
      [open]: [
        subscribes('book_lv2', 'BTC_USDT'),
        book('snapshot', ...bidsDown(20)),
        book('update', '1001 1'),
      ],
    },
    returns: [20, 1001, 982],
  },

  'after an error only what was not confirmed is subscribed again': {
    // The error frame names no channel, so both waiting calls fail. Trades had been confirmed
    // before it and are therefore not subscribed again; the candles had not, and their message
    // appears a second time. The trade's cost is 9 times 2, or 18.
    call: async (exchange) => {
      // A function rather than an array, because the calls have to be made twice: promises that
      // have failed once cannot be waited for again.
      const both = () => [exchange.watchTrades('BTC/USDT'), exchange.watchOHLCV('BTC/USDT', '1h')];
      // The steps run in sequence. Both failures must be in before the second pair starts, or the
      // repeated candle subscription would not follow the error.
      return [
        await Promise.all(both().map(failureOf)),
        ...(await Promise.all(both())),
        await exchange.watchTickers(),
      ];
    },
    streams: {
      [open]: [
        subscribes('candles_hour_1', 'BTC_USDT'),
        subscribes('trades', 'BTC_USDT'),
        { gets: { event: 'subscribe', channel: 'trades', symbols: ['BTC_USDT'] } },
        { gets: { event: 'error', message: 'Subscription failed' } },
        subscribes('candles_hour_1', 'BTC_USDT'),
        push('trades', { symbol: 'BTC_USDT', id: 't1', takerSide: 'SELL', price: '9', quantity: '2' }),
        push('candles_hour_1', {
          symbol: 'BTC_USDT',
          startTime: 5,
          open: 2,
          high: 4,
          low: 1,
          close: 3,
          quantity: 9,
        }),
        subscribes('ticker', 'all'),
        push('ticker', { symbol: 'ETH_USDT', close: '10' }),
      ],
    },
    returns: [
      Array(2).fill(expect.stringMatching(/^ExchangeError/)),
      [{ id: 't1', side: 'sell', cost: 18 }],
      [[5, 2, 4, 1, 3, 9]],
      { 'ETH/USDT': { last: 10 } },
    ],
  },

  'a refused login is tried again, and a balance frame changes only its currencies': {
    // The refusal must not be remembered as a login, so the second call sends the login frame
    // anew. BTC totals 1 + 2 = 3, and the later frame, which names USDT alone, must leave that 3
    // standing while it adds USDT and the timestamp.
    call: async (exchange) => [
      await failureOf(exchange.watchBalance()),
      await exchange.watchBalance(),
      await exchange.watchBalance(),
    ],
    streams: {
      [account]: [
        login,
        { gets: { channel: 'auth', data: { success: false } } },
        ...loggedIn,
        subscribes('balances'),
        push('balances', { currency: 'BTC', available: '1', hold: '2' }),
        push('balances', { currency: 'USDT', available: '5', hold: '0', ts: 7 }),
      ],
    },
    returns: [
      expect.stringMatching(/^AuthenticationError/),
      { total: { BTC: 3 } },
      { total: { BTC: 3, USDT: 5 }, timestamp: 7 },
    ],
  },

  'totals are taken as sent, each fill counts once, and a cancel keeps trades and fee': {
    // Filled amounts are cumulative: adding 1, 3 and 3 would give 7 for an order of 5, so the last
    // value, 3, is taken and 2 remain. The average is 270 / 3 = 90. Fees do add up, 0.1 + 0.1 =
    // 0.2, and the cancel's own fee of 0 must not wipe them. The trades are limited to BTC/USDT,
    // which leaves out t3.
    call: (exchange) => Promise.all([exchange.watchOrders(), exchange.watchMyTrades('BTC/USDT')]),
    streams: {
      [account]: [
        ...loggedIn,
        subscribes('orders', 'all'),
        subscribes('orders', 'BTC_USDT'),
        push(
          'orders',
          event('place', 'NEW', { filledQuantity: '0', filledAmount: '0' }),
          event('trade', 'PARTIALLY_FILLED', fill('t1', '1', '1')),
          event('trade', 'PARTIALLY_FILLED', fill('t2', '2', '3')),
          event('canceled', 'PARTIALLY_CANCELED', { filledQuantity: '3', filledAmount: '270' }),
          event('trade', 'FILLED', { ...fill('t3', '5', '5'), symbol: 'ETH_USDT', orderId: 'o2' }),
        ),
      ],
    },
    returns: [
      [
        {
          id: 'o1',
          type: 'limit',
          side: 'buy',
          status: 'canceled',
          filled: 3,
          remaining: 2,
          cost: 270,
          average: 90,
          lastTradeTimestamp: 7,
          fee: { cost: 0.2, currency: 'BTC' },
          trades: [{ id: 't1' }, { id: 't2' }],
        },
        { id: 'o2', symbol: 'ETH/USDT', status: 'closed', filled: 5 },
      ],
      [
        { id: 't1', side: 'buy', amount: 1, cost: 90, timestamp: 7 },
        { id: 't2', amount: 2, cost: 180, price: 90 },
      ],
    ],
  },

  'each order gets its own answer, and after one that ends the login there is a new one': {
    // Answers arrive in the order 3, 1, 2, yet each result stands at the place of its call, which
    // shows that ids do the matching. A market buy of 2 at 20 is sent as an amount of 40 in quote
    // currency, a market sell as a quantity. Code 21600 ends the login, so the cancel that follows
    // must log in first, while order 2 still gets its answer.
    call: async (exchange) => [
      ...(await Promise.all([
        failureOf(exchange.createOrderWs('BTC/USDT', 'limit', 'buy', 1, 100, { postOnly: true })),
        exchange.createOrderWs('BTC/USDT', 'market', 'buy', 2, 20),
        failureOf(exchange.createOrderWs('BTC/USDT', 'market', 'sell', 1)),
      ])),
      await failureOf(exchange.cancelOrderWs('', undefined, { clientOrderId: 'x' })),
    ],
    streams: {
      [account]: [
        ...loggedIn,
        asks(1, 'createOrder', {
          symbol: 'BTC_USDT',
          side: 'BUY',
          type: 'LIMIT_MAKER',
          quantity: '1',
          price: '100',
        }),
        asks(2, 'createOrder', { symbol: 'BTC_USDT', side: 'BUY', type: 'MARKET', amount: '40' }),
        asks(3, 'createOrder', { symbol: 'BTC_USDT', side: 'SELL', type: 'MARKET', quantity: '1' }),
        answer(3, { orderId: 0, code: 415, message: 'System Error' }),
        answer(1, { orderId: 0, code: 21600 }),
        answer(2, { orderId: 'o2' }),
        ...loggedIn,
        asks(5, 'cancelOrders', { clientOrderId: 'x', clientOrderIds: ['x'] }),
        answer(5, { orderId: '0', code: 21301 }),
      ],
    },
    returns: [
      expect.stringMatching(/^AuthenticationError/),
      { id: 'o2', symbol: 'BTC/USDT', trades: [] },
      expect.stringMatching(/^ExchangeNotAvailable/),
      expect.stringMatching(/^OrderNotFound/),
    ],
  },

  'a refused cancel stands beside the others': {
    // A batch does not throw for one refusal: code 21301, which makes a single cancel fail with
    // OrderNotFound, becomes a rejected entry here, in the place of o1. An empty answer to the
    // cancel of all orders gives an empty list.
    call: async (exchange) => [
      await exchange.cancelOrdersWs(['o1', 'o2']),
      await exchange.cancelAllOrdersWs(),
    ],
    streams: {
      [account]: [
        ...loggedIn,
        asks(1, 'cancelOrders', { orderIds: ['o1', 'o2'] }),
        answer(1, { orderId: '0', code: 21301 }, { orderId: 'o2' }),
        asks(2, 'cancelAllOrders', {}),
        answer(2),
      ],
    },
    returns: [[{ status: 'rejected', id: undefined }, { id: 'o2' }], []],
  },

  'nothing is sent that would hit other orders than those asked for': {
    // With no streams scripted, the refusals have to come before any connection is opened.
    // Dropping a symbol, a trigger price or a market type that cannot be passed on would act on
    // the wrong orders. The expectations follow the order of the calls: six end in NotSupported,
    // the last in ArgumentsRequired.
    call: (exchange) =>
      Promise.all(
        [
          exchange.cancelAllOrdersWs('BTC/USDT'),
          exchange.cancelAllOrdersWs(''),
          exchange.cancelAllOrdersWs(undefined, { trigger: true }),
          exchange.cancelAllOrdersWs(undefined, { type: 'swap' }),
          exchange.cancelOrderWs('o1', 'BTC/USDT:USDT'),
          exchange.createOrderWs('BTC/USDT', 'market', 'sell', 1, undefined, { triggerPrice: 90 }),
          exchange.cancelOrderWs('', 'BTC/USDT', { clOrdId: 'c1' }),
        ].map(failureOf),
      ),
    streams: {},
    returns: [
      ...Array(6).fill(expect.stringMatching(/^NotSupported/)),
      expect.stringMatching(/^ArgumentsRequired/),
    ],
  },

  'a wallet that is not streamed is not replaced by another': {
    // Answering with the spot balance would look like a valid result for the wrong wallet, so both
    // types must fail, again without a connection.
    call: (exchange) =>
      Promise.all(
        [{ type: 'swap' }, { type: 'margin' }].map((params) => failureOf(exchange.watchBalance(params))),
      ),
    streams: {},
    returns: Array(2).fill(expect.stringMatching(/^NotSupported/)),
  },
});
