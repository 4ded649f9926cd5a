/*
 * Checks the bitflyer adapter with testAdapter tables, in which a call meets scripted replies and
 * its requests, result or error are compared. The first table passes no markets, because it tests
 * how they are read from the exchange; the second gets them ready-made. Signatures are recomputed
 * here from the harness clock, so the expected headers hold only for that time. An empty dialogue
 * stands for a call that must fail before it sends.
 */
import { createHmac } from 'node:crypto';
import {
  ArgumentsRequired,
  BadRequest,
  ExchangeError,
  NotSupported,
  OnMaintenance,
} from '../../../marlix/base/errors.ts';
import { bitflyer } from '../../../marlix/exchanges/bitflyer.ts';
import { now, testAdapter } from '../harness.ts';

const credentials = { apiKey: 'key', secret: 'secret' };
const markets = [
  { id: 'BTC_JPY', symbol: 'BTC/JPY' },
  { id: 'FX_BTC_JPY', symbol: 'BTC/JPY:JPY' },
];
/**
 * The exchange counts in whole seconds, so the milliseconds are cut off.
 */
const seconds = Math.floor(now / 1000);
const day = 86_400_000;
/**
 * The text is the method, the path with its query and the body, joined without separators; the
 * timestamp goes in front of it.
 */
const signed = (text: string) => ({
  'access-key': 'key',
  'access-timestamp': `${seconds}`,
  'access-sign': createHmac('sha256', 'secret').update(`${seconds}${text}`).digest('hex'),
});
/**
 * Kept as a string because the signature covers the exact characters: another order of the keys
 * would give another digest.
 */
const marketBuy = '{"product_code":"BTC_JPY","child_order_type":"MARKET","side":"BUY","size":0.5}';

testAdapter(bitflyer, credentials, undefined, {
  'the product codes of three regions tell the markets; a future without a readable date is left out': {
    // The date is read from the code: 27DEC2024 gives the suffix 241227. XYZ is no month, and the
    // European entry has no code at all, so both are left out without failing the whole list.
    call: (exchange) => exchange.fetchMarkets(),
    dialogue: {
      'GET /v1/getmarkets': [
        { product_code: 'FX_BTC_JPY', market_type: 'FX' },
        { product_code: 'BTCJPY27DEC2024', market_type: 'Futures', alias: 'BTCJPY_MAT3M' },
        { product_code: 'ETHJPY03JAN2025', market_type: 'Futures' },
        { product_code: 'BTCJPY27XYZ2024', market_type: 'Futures' },
      ],
      'GET /v1/getmarkets/usa': [{ product_code: 'BTC_USD', market_type: 'Spot' }],
      'GET /v1/getmarkets/eu': [{}],
    },
    returns: [
      { symbol: 'BTC/JPY:JPY', swap: true, linear: true, taker: 0 },
      { symbol: 'BTC/JPY:JPY-241227', future: true, expiry: Date.UTC(2024, 11, 27) },
      { symbol: 'ETH/JPY:JPY-250103' },
      { symbol: 'BTC/USD', spot: true, taker: 0.002 },
    ],
  },
});

testAdapter(bitflyer, credentials, markets, {
  'a second request of one second has the same timestamp, and signs its query': {
    // Requests of the same second may share a timestamp here, so it is not raised as a nonce would
    // be.
    call: async (exchange) => [await exchange.fetchBalance(), await exchange.fetchPositions(['BTC/JPY:JPY'])],
    dialogue: {
      'GET /v1/me/getbalance': [{ currency_code: 'BTC', amount: 3, available: 1 }],
      'GET /v1/me/getpositions?product_code=FX_BTC_JPY': [],
    },
    headers: signed('GET/v1/me/getpositions?product_code=FX_BTC_JPY'),
    returns: [{ BTC: { free: 1, used: 2, total: 3 } }, []],
  },
  'positions are told for one market only': {
    // The endpoint takes a single product code, so two symbols are refused instead of dropping
    // one.
    call: (exchange) => exchange.fetchPositions(['BTC/JPY', 'BTC/JPY:JPY']),
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  'an order signs its body': {
    call: (exchange) => exchange.createOrder('BTC/JPY', 'market', 'buy', 0.5),
    dialogue: { 'POST /v1/me/sendchildorder': { child_order_acceptance_id: 'JRF1' } },
    body: marketBuy,
    headers: signed(`POST/v1/me/sendchildorder${marketBuy}`),
    returns: { id: 'JRF1' },
  },
  'a limit order may be filled at once or not at all': {
    call: (exchange) => exchange.createOrder('BTC/JPY', 'limit', 'buy', 0.5, 100, { timeInForce: 'FOK' }),
    dialogue: { 'POST /v1/me/sendchildorder': { child_order_acceptance_id: 'JRF1' } },
    body: {
      product_code: 'BTC_JPY',
      child_order_type: 'LIMIT',
      side: 'BUY',
      price: 100,
      size: 0.5,
      time_in_force: 'FOK',
    },
  },
  'but one at the market takes no such word': {
    // The word is refused, not left out in silence, as the caller would otherwise rely on it.
    call: (exchange) =>
      exchange.createOrder('BTC/JPY', 'market', 'buy', 0.5, undefined, { timeInForce: 'FOK' }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'a limit order has a price': {
    call: (exchange) => exchange.createOrder('BTC/JPY', 'limit', 'buy', 0.5),
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  'an order is asked for by its id, and costs what it was filled at': {
    // The cost uses the average and the filled part: 0.5 at 100 is 50, where the order's own price
    // of 110 would give 55. An expired order counts as canceled, with 2 - 0.5 = 1.5 remaining.
    call: (exchange) => exchange.fetchOrder('JRF2', 'BTC/JPY'),
    dialogue: {
      'GET /v1/me/getchildorders?product_code=BTC_JPY&child_order_acceptance_id=JRF2': [
        {
          child_order_acceptance_id: 'JRF2',
          child_order_state: 'EXPIRED',
          price: 110,
          average_price: 100,
          size: 2,
          executed_size: 0.5,
        },
      ],
    },
    returns: { id: 'JRF2', status: 'canceled', remaining: 1.5, price: 110, average: 100, cost: 50 },
  },
  'an id of the caller is none of the exchange': {
    // Looking up a caller's own id as if it were the exchange's would find nothing or the wrong
    // order.
    call: (exchange) => exchange.fetchOrderWithClientOrderId('mine', 'BTC/JPY'),
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  'an open order from before the start does not make a cut page look whole': {
    // The page holds an order of 2000 days ago, before the start at 1000 days, and then those aged
    // 0 to 99 days. Judged by its oldest date the page would seem to reach the start, yet orders
    // between 99 and 1000 days may be lacking. Raising is better than returning a list with a gap.
    call: (exchange) => exchange.fetchOrders('BTC/JPY', now - 1000 * day, undefined, { paginate: true }),
    dialogue: {
      'GET /v1/me/getchildorders?product_code=BTC_JPY&count=100': [2000, ...Array(100).keys()].map((age) => ({
        child_order_acceptance_id: `JRF${age}`,
        child_order_date: new Date(now - age * day).toISOString().slice(0, -1),
      })),
    },
    throws: new BadRequest(),
  },
  'withdrawals are withdrawals, with a fee or without': {
    // Both fees are added, and the sum is expected as 0.3, although plain addition of 0.1 and 0.2
    // gives slightly more. A missing fee must not keep the second entry from being read.
    call: async (exchange) => [
      await exchange.withdraw('JPY', 1000, 'bank', undefined, { bank_account_id: 1 }),
      ...(await exchange.fetchWithdrawals()),
    ],
    dialogue: {
      'POST /v1/me/withdraw': { message_id: 'm1' },
      'GET /v1/me/getcoinouts': [
        { id: 1, fee: 0.1, additional_fee: 0.2 },
        { id: 2, status: 'COMPLETED' },
      ],
    },
    returns: [
      { id: 'm1', type: 'withdrawal' },
      { type: 'withdrawal', fee: { cost: 0.3 } },
      { type: 'withdrawal', status: 'ok' },
    ],
  },
  'deposits of one coin are picked out of a whole page': {
    // The limit of 1 must not reach the request: the newest entry is in JPY, so a page of one
    // would leave no BTC deposit. Filtering comes first, the limit after it.
    call: (exchange) => exchange.fetchDeposits('BTC', undefined, 1),
    dialogue: {
      'GET /v1/me/getcoinins?count=100': [
        { id: 3, currency_code: 'JPY', event_date: '2025-01-01T00:00:03' },
        { id: 2, currency_code: 'BTC', event_date: '2025-01-01T00:00:02' },
        { id: 1, currency_code: 'BTC', event_date: '2025-01-01T00:00:01' },
      ],
    },
    returns: [{ id: '2' }],
  },
  'payments by bank have lists of their own': {
    // The currency picks the endpoint: JPY goes to getdeposits and getwithdrawals, while coins are
    // found under getcoinins and getcoinouts.
    call: async (exchange) => [
      ...(await exchange.fetchDeposits('JPY', undefined, 1)),
      ...(await exchange.fetchWithdrawals('JPY')),
    ],
    dialogue: {
      'GET /v1/me/getdeposits?count=100': [
        { id: 300, currency_code: 'JPY', amount: 10000, status: 'COMPLETED' },
      ],
      'GET /v1/me/getwithdrawals?count=100': [{ id: 700, currency_code: 'JPY', amount: 12000 }],
    },
    returns: [
      { id: '300', type: 'deposit', status: 'ok' },
      { id: '700', type: 'withdrawal', amount: 12000, currency: 'JPY' },
    ],
  },
  'coins cannot be withdrawn': {
    // Refused before a request is sent, with the allowed currencies in the message.
    call: (exchange) => exchange.withdraw('XRP', 1, 'address', 'memo'),
    dialogue: {},
    throws: new ExchangeError('bitflyer allows withdrawing JPY, USD, EUR only, XRP is not supported'),
  },
  maintenance: {
    // The body carries a negative status instead of a ticker, so it must be recognised before the
    // fields are read.
    call: (exchange) => exchange.fetchTicker('BTC/JPY'),
    dialogue: {
      'GET /v1/getticker?product_code=BTC_JPY': { status: -2, error_message: 'Under maintenance' },
    },
    throws: new OnMaintenance(),
  },
});
