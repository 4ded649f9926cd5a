/*
 * Drives the p2b adapter through scripted requests and answers. The first group starts without
 * markets and checks how they are loaded and how a private request is signed; the second is handed
 * one market and covers orders, histories, candles and errors. The exchange counts in seconds and
 * the adapter in milliseconds, so many cases turn on that conversion. The expected nonces and
 * times are derived from the harness's fixed now.
 */
import { createHmac } from 'node:crypto';
import {
  AuthenticationError,
  BadRequest,
  ExchangeError,
  InsufficientFunds,
} from '../../../marlix/base/errors.ts';
import { p2b } from '../../../marlix/exchanges/p2b.ts';
import { inTurn, now, reply, testAdapter } from '../harness.ts';

const credentials = { apiKey: 'key', secret: 'secret' };
/**
 * The clock in whole seconds, which is also the first nonce; the milliseconds are cut off.
 */
const seconds = Math.floor(now / 1000);
/**
 * A private request signs its own body. The text has to match character for character, since
 * another order of keys would give another base64 string and so another signature.
 */
const payload = Buffer.from(`{"request":"/api/v2/account/balances","nonce":"${seconds}"}`).toString('base64');

testAdapter(p2b, credentials, undefined, {
  'the balance road loads the markets, then asks under a signed payload': {
    // The markets are returned too, to show that the balance call has loaded them. The step of
    // 0.001 becomes the amount precision, and a max_amount of 0 means no upper limit, hence
    // undefined. The signature is made over the base64 text, not over the JSON inside it.
    call: async (exchange) => [await exchange.fetchBalance(), exchange.markets],
    dialogue: {
      'GET /api/v2/public/markets': {
        result: [
          { name: 'BTC_USDT', stock: 'BTC', money: 'USDT', limits: { step_size: '0.001', max_amount: '0' } },
        ],
      },
      'POST /api/v2/account/balances': { success: true, result: { BTC: { available: '1', freeze: '0.5' } } },
    },
    headers: {
      'x-txc-apikey': 'key',
      'x-txc-payload': payload,
      'x-txc-signature': createHmac('sha512', 'secret').update(payload).digest('hex'),
    },
    returns: [
      { BTC: { free: 1, used: 0.5, total: 1.5 } },
      { 'BTC/USDT': { precision: { amount: 0.001 }, limits: { amount: { max: undefined } } } },
    ],
  },
});

testAdapter(p2b, credentials, [{ id: 'BTC_USDT', symbol: 'BTC/USDT' }], {
  'an order is changed by a cancel and a new one, whose nonce has grown within the second': {
    // The cancellation uses up the nonce of this second, so the new order must take the next one,
    // seconds + 1. The price 100.004 goes out as 100. In the answer, 2 - 0.5 leaves 1.5, and 1.5
    // seconds become 1500 milliseconds.
    call: (exchange) => exchange.editOrder('1', 'BTC/USDT', 'limit', 'buy', 2, 100.004),
    dialogue: {
      'POST /api/v2/order/cancel': { result: { orderId: 1 } },
      'POST /api/v2/order/new': {
        result: { orderId: 2, amount: '2', dealStock: '0.5', timestamp: 1.5, dealFee: '0.1' },
      },
    },
    body: {
      market: 'BTC_USDT',
      side: 'buy',
      amount: '2',
      price: '100',
      request: '/api/v2/order/new',
      nonce: String(seconds + 1),
    },
    returns: { id: '2', remaining: 1.5, timestamp: 1500, fee: { cost: 0.1, currency: 'USDT' } },
  },
  'a ticker has a time of its own only in the list, and a candle has its close before its high': {
    // In the list the time is at, 5 seconds; for a single ticker it is the answer's cache_time,
    // 6.5 seconds. The candle arrives as time, open, close, high, low, volume, so the 3 in third
    // place has to move behind the low.
    call: (exchange) =>
      Promise.all([
        exchange.fetchTickers(),
        exchange.fetchTicker('BTC/USDT'),
        exchange.fetchOHLCV('BTC/USDT'),
      ]),
    dialogue: {
      'GET /api/v2/public/tickers': { result: { BTC_USDT: { at: 5, ticker: { last: '100' } } } },
      'GET /api/v2/public/ticker?market=BTC_USDT': { result: { last: '101' }, cache_time: 6.5 },
      'GET /api/v2/public/market/kline?market=BTC_USDT&interval=1m': {
        result: [[60, '2', '3', '4', '1', '9']],
      },
    },
    returns: [
      { 'BTC/USDT': { last: 100, timestamp: 5000 } },
      { last: 101, datetime: '1970-01-01T00:00:06.500Z' },
      [[60000, 2, 4, 1, 3, 9]],
    ],
  },
  'own trades are those of the day before the given end': {
    // The end of 100,000 seconds less a day of 86,400 gives the start of 13,600. The pattern stops
    // at the request field because the nonce follows it. Role 1 is the maker.
    call: (exchange) => exchange.fetchMyTrades('BTC/USDT', undefined, undefined, { until: 100_000_000 }),
    dialogue: {
      'POST /api/v2/account/market_deal_history': {
        result: { deals: [{ deal_id: 1, deal_time: 20000, role: 1, deal_fee: '0.2' }] },
      },
    },
    body: /^{"market":"BTC_USDT","startTime":13600,"endTime":100000,"request"/,
    returns: [{ id: '1', takerOrMaker: 'maker', fee: { cost: 0.2, currency: 'USDT' } }],
  },
  'the trades of an order are its own, though each names that of the other side': {
    // The record's dealOrderId belongs to the counterparty, so the order id is taken from the
    // argument, 7.
    call: (exchange) => exchange.fetchOrderTrades('7', 'BTC/USDT'),
    dialogue: {
      'POST /api/v2/account/order': { result: { records: [{ id: 1, dealOrderId: 171366551416 }] } },
    },
    returns: [{ id: '1', order: '7' }],
  },
  'a history of more than a day is refused': {
    // The range is one millisecond longer than a day of 86,400,000.
    call: (exchange) => exchange.fetchClosedOrders(undefined, 0, undefined, { until: 86_400_001 }),
    dialogue: {},
    throws: new BadRequest(),
  },
  'past orders of a market have a history of their own, and were cancelled unless wholly filled': {
    // A start of 1000 seconds gets an end a day later, 87,400. The limit sent is 100, not 9. The
    // first order is filled 2 of 2 at 198, an average of 99; the second only 1 of 2, so it was
    // cancelled.
    call: (exchange) => exchange.fetchClosedOrders('BTC/USDT', 1_000_000, 9),
    dialogue: {
      'POST /api/v2/account/market_order_history': {
        result: {
          orders: [
            { id: 1, ctime: 1001, price: '100', amount: '2', dealStock: '2', dealMoney: '198' },
            { id: 2, ctime: 1002, price: '100', amount: '2', dealStock: '1', dealMoney: '100' },
          ],
        },
      },
    },
    body: /^{"startTime":1000,"endTime":87400,"market":"BTC_USDT","limit":100,"request"/,
    returns: [
      { id: '1', status: 'closed', cost: 198, average: 99 },
      { id: '2', status: 'canceled' },
    ],
  },
  'a whole history of orders holds those that rested long before they ended': {
    // The 36 hours need two requests, as one may span a day. Order 1 was created almost 36 hours
    // ago but ended nine seconds ago, so it comes with the second answer and must be kept. The
    // result is sorted by creation, which puts it first.
    call: (exchange) =>
      exchange.fetchClosedOrders('BTC/USDT', now - 129_600_000, undefined, { paginate: true }),
    dialogue: {
      'POST /api/v2/account/market_order_history': inTurn(
        { result: { orders: [{ id: 2, ctime: seconds - 126_000 }] } },
        { result: { orders: [{ id: 1, ctime: seconds - 129_000, ftime: seconds - 9 }] } },
      ),
    },
    returns: [{ id: '1' }, { id: '2' }],
  },
  'a whole history of candles is read back from the newest': {
    // Five candles of a possible 500 must not end the walk, because the start has not been
    // reached. The next offset is the number received so far, 5.
    call: async (exchange) => {
      // The start lies 400 seconds back, so the candle of six minutes ago (360) belongs to the
      // result and that of seven (420) does not.
      const candles = await exchange.fetchOHLCV('BTC/USDT', '1m', now - 400_000, undefined, {
        paginate: true,
      });
      // Only the times matter here, as these candles have no prices.
      return candles.map(([time]) => time);
    },
    dialogue: {
      'GET /api/v2/public/market/kline?market=BTC_USDT&interval=1m&limit=500': {
        result: [5, 4, 3, 2, 1].map((age) => [seconds - age * 60]),
      },
      'GET /api/v2/public/market/kline?market=BTC_USDT&interval=1m&limit=500&offset=5': {
        result: [7, 6].map((age) => [seconds - age * 60]),
      },
    },
    returns: [6, 5, 4, 3, 2, 1].map((age) => (seconds - age * 60) * 1000),
  },
  'those of several markets are cut together': {
    // The answer is grouped by market. The limit of 2 applies after merging and sorting by time,
    // so the newest two remain; cut per market, all three would.
    call: (exchange) => exchange.fetchClosedOrders(undefined, undefined, 2),
    dialogue: {
      'POST /api/v2/account/order_history': {
        result: {
          BTC_USDT: [
            { id: 3, ctime: 3 },
            { id: 1, ctime: 1 },
          ],
          ETH_USDT: [{ id: 2, ctime: 2 }],
        },
      },
    },
    returns: [{ id: '2' }, { id: '3' }],
  },
  'a refusal raises the class of its code': {
    // The code sits inside an error object here.
    call: (exchange) => exchange.createOrder('BTC/USDT', 'limit', 'buy', 1, 100),
    dialogue: { 'POST /api/v2/order/new': reply({ status: 400, body: { error: { code: 2040 } } }) },
    throws: new InsufficientFunds(),
  },
  'wherever that stands': {
    // The same code as a top-level errorCode must raise the same class.
    call: (exchange) => exchange.createOrder('BTC/USDT', 'limit', 'buy', 1, 100),
    dialogue: {
      'POST /api/v2/order/new': reply({ status: 400, body: { success: false, errorCode: 2040 } }),
    },
    throws: new InsufficientFunds(),
  },
  'a refusal for an unknown reason is no outage': {
    // An unlisted code at status 400 gives the general exchange error, not one that suggests a
    // network problem.
    call: (exchange) => exchange.createOrder('BTC/USDT', 'limit', 'buy', 1, 100),
    dialogue: { 'POST /api/v2/order/new': reply({ status: 400, body: { errorCode: 9999 } }) },
    throws: new ExchangeError(),
  },
  'a failure at the status 200 is no empty account': {
    // The empty result would read as a balance of nothing if success were not checked first.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: { 'POST /api/v2/account/balances': { success: false, result: [] } },
    throws: new ExchangeError(),
  },
  'a private call without a secret is not sent': {
    // The key alone does not suffice, since the payload could not be signed.
    call: (exchange) => exchange.fetchBalance(),
    settings: { secret: '' },
    dialogue: {},
    throws: new AuthenticationError(),
  },
});
