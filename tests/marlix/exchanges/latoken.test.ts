/*
 * Checks the latoken adapter against scripted answers, in two groups. The first is given no
 * markets, so they have to be loaded from the catalogue, which tests how coins are named. The
 * second starts from a ready market and covers balances, trades, orders, transfers and errors.
 * Expected signatures are computed here from the plain text, so a case shows exactly what has to
 * be signed.
 */
import { createHmac } from 'node:crypto';
import {
  BadRequest,
  BadResponse,
  ExchangeError,
  InvalidNonce,
  NotSupported,
} from '../../../marlix/base/errors.ts';
import { latoken } from '../../../marlix/exchanges/latoken/index.ts';
import { now, testAdapter } from '../harness.ts';

const credentials = { apiKey: 'key', secret: 'secret' };
const markets = [{ id: 'p1', symbol: 'BTC/USDT', base: 'BTC', quote: 'USDT', baseId: 'c1', quoteId: 'c2' }];
/**
 * The text is method, path and query joined without separators. The secret must equal the one in
 * the credentials.
 */
const signed = (text: string) => ({
  'x-la-apikey': 'key',
  'x-la-digest': 'HMAC-SHA512',
  'x-la-signature': createHmac('sha512', 'secret').update(text).digest('hex'),
});

/**
 * The ids agree with baseId and quoteId of the market above, which is how answers are matched to
 * BTC/USDT.
 */
const pair = { baseCurrency: 'c1', quoteCurrency: 'c2' };
/**
 * The timestamp is in whole seconds. The price is the 100.126 of the call, rounded to 100.13.
 */
const stopOrder = {
  ...pair,
  side: 'SELL',
  condition: 'IOC',
  type: 'LIMIT',
  clientOrderId: 'a b',
  quantity: '2',
  timestamp: Math.floor(now / 1000),
  price: '100.13',
  stopPrice: '99',
};
/**
 * Lists the fields of stopOrder in the same order, since the signature depends on it. The space in
 * the client id is written as %20.
 */
const stopQuery = `baseCurrency=c1&quoteCurrency=c2&side=SELL&condition=IOC&type=LIMIT&clientOrderId=a%20b&quantity=2&timestamp=${stopOrder.timestamp}&price=100.13&stopPrice=99`;
/**
 * The cost is that of the full amount, 100 * 10 = 1000, whatever has been filled.
 */
const limitOrder = { type: 'ORDER_TYPE_LIMIT', price: '100', quantity: '10', cost: '1000' };
/**
 * Newest first and one second apart, so 20 payments reach back 19 seconds.
 */
const payments = (count: number) =>
  Array.from({ length: count }, (_, index) => ({ id: String(index), timestamp: now - index * 1000 }));
/**
 * The second pair refers to c3, which the currency list lacks, so it cannot be given a symbol.
 */
const catalogue = {
  'GET /v2/currency': [
    { id: 'c1', tag: 'GMT' },
    { id: 'c2', tag: 'USDT' },
  ],
  'GET /v2/pair': [
    { id: 'p1', ...pair, status: 'PAIR_STATUS_ACTIVE', priceTick: '0.01', minOrderCostUsdt: '5' },
    { id: 'p2', baseCurrency: 'c3', quoteCurrency: 'c2' },
  ],
};

testAdapter(latoken, credentials, undefined, {
  'markets load the currencies that name them; a pair of an unknown one is left out': {
    // The tag GMT becomes 'GMT Token' in the unified symbol, while baseId keeps the id of the
    // exchange.
    call: (exchange) => exchange.fetchMarkets(),
    dialogue: catalogue,
    returns: [
      {
        symbol: 'GMT Token/USDT',
        baseId: 'c1',
        active: true,
        precision: { price: 0.01 },
        limits: { cost: { min: 5 } },
      },
    ],
  },
  'a ticker finds the market of a renamed coin': {
    // The answer says GMT/USDT, which is not the unified symbol, so it must be translated before
    // the filter is applied. An update time of 0 is no time.
    call: (exchange) => exchange.fetchTickers(['GMT Token/USDT']),
    dialogue: {
      ...catalogue,
      'GET /v2/time': { serverTime: now },
      'GET /v2/ticker': [{ symbol: 'GMT/USDT', lastPrice: '3', updateTimestamp: 0 }],
    },
    returns: { 'GMT Token/USDT': { last: 3, timestamp: undefined } },
  },
});

testAdapter(latoken, credentials, markets, {
  'a balance is that of one kind of account': {
    // 'funding' selects the wallet entry. Its timestamp 7 is used although the spot entry has the
    // later 9, and the total is 2 + 1.
    call: (exchange) => exchange.fetchBalance({ type: 'funding' }),
    dialogue: {
      'GET https://api.latoken.com/v2/auth/account': [
        { type: 'ACCOUNT_TYPE_SPOT', currency: 'c1', available: '50', blocked: '0', timestamp: 9 },
        { type: 'ACCOUNT_TYPE_WALLET', currency: 'c1', available: '2', blocked: '1', timestamp: 7 },
      ],
    },
    returns: { timestamp: 7, BTC: { free: 2, used: 1, total: 3 } },
  },
  'a query is signed without its question mark; the maker is known on both sides': {
    // makerBuyer tells which side was the maker, so it has to be compared with the own side: a buy
    // with true and a sell with false are both maker. The third trade has no direction and is read
    // as a sell, which makes it a taker.
    call: (exchange) => exchange.fetchMyTrades(undefined, undefined, 10),
    dialogue: {
      'GET /v2/auth/trade?limit=10': [
        { id: '1', ...pair, direction: 'TRADE_DIRECTION_BUY', makerBuyer: true, fee: '0.1' },
        { id: '2', ...pair, direction: 'TRADE_DIRECTION_SELL', makerBuyer: false },
        { id: '3', ...pair, makerBuyer: true },
      ],
    },
    headers: signed('GET/v2/auth/tradelimit=10'),
    returns: [
      { symbol: 'BTC/USDT', side: 'buy', takerOrMaker: 'maker', fee: { cost: 0.1, currency: 'USDT' } },
      { side: 'sell', takerOrMaker: 'maker' },
      { side: 'sell', takerOrMaker: 'taker' },
    ],
  },
  'a trigger order has its own endpoint; its JSON is signed as a query': {
    // The body is sent as JSON while the signature covers the query form of the same fields.
    // SUCCESS means just that the order was accepted, so its status is open.
    call: (exchange) =>
      exchange.createOrder('BTC/USDT', 'limit', 'sell', 2, 100.126, {
        triggerPrice: 99,
        condition: 'IOC',
        clientOrderId: 'a b',
      }),
    dialogue: {
      'POST /v2/auth/stopOrder/place': { id: 'o1', status: 'SUCCESS', message: 'order accepted for placing' },
    },
    body: stopOrder,
    headers: signed(`POST/v2/auth/stopOrder/place${stopQuery}`),
    returns: { id: 'o1', status: 'open' },
  },
  'a time in force is refused': {
    // The same word passes as the exchange's own condition in the case above; the unified
    // parameter is refused rather than ignored.
    call: (exchange) => exchange.createOrder('BTC/USDT', 'limit', 'buy', 2, 100, { timeInForce: 'IOC' }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'an own type must not lose its price': {
    // The lower-case name is not recognised as a limit type. Sending the order without its price
    // of 100 could fill it at another one.
    call: (exchange) => exchange.createOrder('BTC/USDT', 'order_type_limit', 'buy', 2, 100),
    dialogue: {},
    throws: new NotSupported('latoken createOrder() cannot send a price with a order_type_limit order'),
  },
  'the trigger orders of one market are cancelled': {
    // The market is named by its two currency ids in the path. A body of '{}' is sent even without
    // parameters.
    call: (exchange) => exchange.cancelAllOrders('BTC/USDT', { stop: true }),
    dialogue: { 'POST /v2/auth/stopOrder/cancelAll/c1/c2': { status: 'SUCCESS' } },
    body: '{}',
    returns: [{ info: { status: 'SUCCESS' } }],
  },
  'an empty answer does not prove that': {
    // Success has to be stated by the exchange; otherwise the caller might believe that no orders
    // are left.
    call: (exchange) => exchange.cancelAllOrders(),
    dialogue: { 'POST /v2/auth/order/cancelAll': {} },
    throws: new BadResponse(),
  },
  'a failure without an error is no cancel': {
    // There is no error field, so the status itself has to be checked.
    call: (exchange) => exchange.cancelOrder('o1'),
    dialogue: { 'POST /v2/auth/order/cancel': { id: 'o1', status: 'FAILURE', message: 'cannot cancel' } },
    throws: new ExchangeError(),
  },
  'a refusal without a status is no empty list': {
    // An object arrives where a list is expected. Treating it as empty would hide open orders.
    call: (exchange) => exchange.fetchOpenOrders('BTC/USDT'),
    dialogue: { 'GET /v2/auth/order/pair/c1/c2/active': { message: 'NOT_FOUND' } },
    throws: new ExchangeError(),
  },
  'the recipient chooses the endpoint of a transfer': {
    // An at sign leads to the email path, a UUID to the id path, and the remaining form to the
    // phone path. The expected body is that of the third call.
    call: async (exchange) => [
      await exchange.transfer('BTC', 1, 'spot', 'a@example.org'),
      await exchange.transfer('BTC', 1, 'spot', 'e6fc4ace-7750-44e4-b7e9-6af038ac7107'),
      await exchange.transfer('BTC', 1, 'spot', '+4912345'),
    ],
    dialogue: {
      'POST /v2/auth/transfer/email': { id: 'email', status: 'TRANSFER_STATUS_UNVERIFIED' },
      'POST /v2/auth/transfer/id': { id: 'id' },
      'POST /v2/auth/transfer/phone': { id: 'phone' },
    },
    body: { currency: 'c1', recipient: '+4912345', value: '1' },
    returns: [{ id: 'email', status: 'pending' }, { id: 'id' }, { id: 'phone' }],
  },
  'transactions are deposits and withdrawals': {
    // The request names no currency, so the entry of c2 has to be dropped from the answer.
    call: (exchange) => exchange.fetchTransactions('BTC'),
    dialogue: {
      'GET /v2/auth/transaction': {
        content: [
          { currency: 'c2' },
          { currency: 'c1', type: 'TRANSACTION_TYPE_WITHDRAWAL', transactionFee: '1' },
        ],
      },
    },
    returns: [{ type: 'withdrawal', fee: { currency: 'BTC', cost: 1 } }],
  },
  'a history of more payments than come at once is refused': {
    // The caller wants 30 seconds, but the 20 payments reach back just 19. Older ones may be
    // missing, and a partial history must not pass for a complete one.
    call: (exchange) => exchange.fetchTransfers(undefined, now - 30_000, undefined, { paginate: true }),
    dialogue: { 'GET /v2/auth/transfer': { content: payments(20) } },
    throws: new BadRequest(),
  },
  'a page that the caller has chosen comes whole': {
    // Here the page is the caller's own choice, so 25 payments reaching back 24 of the 30 seconds
    // are returned without complaint.
    call: async (exchange) =>
      (await exchange.fetchDepositsWithdrawals(undefined, now - 30_000, undefined, { size: 25 })).length,
    dialogue: { 'GET /v2/auth/transaction?size=25': { content: payments(25) } },
    returns: 25,
  },
  'the cost of a limit order is the worth of its whole amount': {
    // A partly filled limit order costs 3 * 100 = 300, not the stated 1000. Once it is filled, the
    // stated 990 holds and gives an average of 990 / 10 = 99. A market order keeps its stated cost
    // even when filled in part.
    call: (exchange) => exchange.fetchOrders(),
    dialogue: {
      'GET /v2/auth/order': [
        { ...pair, ...limitOrder, filled: '3' },
        { ...pair, ...limitOrder, filled: '10', cost: '990' },
        { ...pair, ...limitOrder, filled: '3', type: 'ORDER_TYPE_MARKET', cost: '290' },
      ],
    },
    returns: [{ cost: 300 }, { cost: 990, average: 99 }, { cost: 290 }],
  },
  'an unknown error is looked up by the whole answer': {
    // The code ODD has no class of its own, so the text nested under errors decides.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: { 'GET /v2/auth/account': { error: 'ODD', errors: { time: 'request expired or bad' } } },
    throws: new InvalidNonce(),
  },
});
