/*
 * Runs the cryptomus adapter against scripted HTTP dialogues: a case pairs a call with the answers
 * it gets by method and path, and with what it should send, return or throw. The first suite
 * passes no markets, so loading them and the currencies is part of its dialogue. The second passes
 * one BTC/USDT market, and its dialogues hold just the requests of the call under test. The
 * outcome table at the top feeds the last case twice, once as scripted answers and once as
 * expected results, so its rows must stay paired.
 */
import { createHash } from 'node:crypto';
import {
  ExchangeError,
  InsufficientFunds,
  InvalidOrder,
  OrderNotFound,
} from '../../../marlix/base/errors.ts';
import { cryptomus } from '../../../marlix/exchanges/cryptomus.ts';
import { inTurn, now, outcomeOf, reply, testAdapter } from '../harness.ts';

const credentials = { uid: 'user', secret: 'secret' };
const markets = [{ id: 'BTC_USDT', symbol: 'BTC/USDT' }];
/**
 * The body goes in as base64, and the secret is appended outside that encoding before the MD5 is
 * taken. The text passed here must therefore be exactly the one that is sent.
 */
const signed = (body: string) => ({
  userid: 'user',
  sign: createHash('md5')
    .update(`${btoa(body)}secret`)
    .digest('hex'),
});
const sent = { market: 'BTC_USDT', tag: 'marlix' };

/**
 * There are 120 orders so that they fill one page of 100 and leave a rest. The filled value of '0'
 * must come out as a cost of 0, and the stop loss price must not be mistaken for a trigger price.
 */
const openOrders = Array.from({ length: 120 }, (_, place) => ({
  id: `o${place}`,
  symbol: 'BTC_USDT',
  value: '5',
  filledValue: '0',
  stopLossPrice: '101',
}));

/** It was placed so many seconds ago. */
const pastOrder = (age: number) => ({ id: `o${age}`, createdAt: new Date(now - age * 1000).toISOString() });

/**
 * A pair holds an answer and the error class it must raise, or undefined for success. A code of 0
 * still fails, while a null code beside state 0 passes, and a state that is a word is plain data.
 */
const outcomes: [answer: object, outcome: unknown][] = [
  [{ code: 6 }, InsufficientFunds],
  [{ state: 6, message: 'Insufficient balance' }, InsufficientFunds],
  [{ state: 5 }, OrderNotFound],
  [{ message: 'Minimum amount 15 USDT' }, InvalidOrder],
  [{ code: 500, message: 'Minimum amount 15 USDT' }, InvalidOrder],
  [{ code: 0 }, ExchangeError],
  [{ state: 0, message: 'ok', code: null }, undefined],
  [{ state: 'active' }, undefined],
];

testAdapter(cryptomus, credentials, undefined, {
  'the balance road loads currencies and markets': {
    // The balance comes first because market() and currency() are not awaited and need what it has
    // loaded. USDT has two networks with minimums of 10 and 5, and the currency as a whole gets
    // the lower one.
    call: async (exchange) => [
      await exchange.fetchBalance(),
      exchange.market('BTC/USDT'),
      exchange.currency('USDT'),
    ],
    dialogue: {
      'GET /v1/exchange/market/assets': {
        result: [
          { currency_code: 'USDT', network_code: 'tron', can_withdraw: true, min_withdraw: '10' },
          { currency_code: 'USDT', network_code: 'eth', can_withdraw: false, min_withdraw: '5' },
        ],
      },
      'GET /v2/user-api/exchange/markets': {
        result: [{ symbol: 'BTC_USDT', basePrec: 6, quotePrec: 2, baseMinSize: '0.001', quoteMinSize: '5' }],
      },
      'GET /v2/user-api/exchange/account/balance': {
        result: [{ ticker: 'BTC', available: '1', held: '0.5' }],
      },
    },
    headers: signed(''),
    returns: [
      { BTC: { free: 1, used: 0.5, total: 1.5 } },
      { precision: { amount: 0.000001, price: 0.01 }, limits: { amount: { min: 0.001 }, cost: { min: 5 } } },
      {
        withdraw: true,
        limits: { withdraw: { min: 5 } },
        networks: { TRC20: { id: 'tron' }, ERC20: { withdraw: false } },
      },
    ],
  },
});

testAdapter(cryptomus, credentials, markets, {
  'a market buy names what it spends, other orders their quantity': {
    call: async (exchange) => {
      // A market buy sends its cost, 0.1 * 3, which floating point makes 0.30000000000000004, yet
      // '0.3' must go out. The sell after it sends its quantity, and the price of 3 does not
      // appear in its body.
      await exchange.createOrder('BTC/USDT', 'market', 'buy', 0.1, 3);
      await exchange.createOrder('BTC/USDT', 'market', 'sell', 0.1, 3);
      // JavaScript prints this price as 2.5e-7, so the expected body checks that it is written out
      // in plain decimals.
      return exchange.createOrder('BTC/USDT', 'limit', 'buy', 0.1, 2.5e-7, { clientOrderId: 'c1' });
    },
    dialogue: {
      'POST /v2/user-api/exchange/orders/market': inTurn(
        reply({ expects: { body: { ...sent, direction: 'buy', value: '0.3' } }, body: { order_id: 'o1' } }),
        reply({
          expects: { body: { ...sent, direction: 'sell', quantity: '0.1' } },
          body: { order_id: 'o2' },
        }),
      ),
      'POST /v2/user-api/exchange/orders': { order_id: 'o3' },
    },
    body: { ...sent, direction: 'buy', client_order_id: 'c1', quantity: '0.1', price: '0.00000025' },
    returns: { id: 'o3', symbol: 'BTC/USDT' },
  },
  'a cancel signs its empty body': {
    // The signature covers the two characters of '{}', not an absent body as with the GET request
    // of the balance.
    call: (exchange) => exchange.cancelOrder('o1'),
    dialogue: { 'DELETE /v2/user-api/exchange/orders/o1': { success: true } },
    body: '{}',
    headers: { ...signed('{}'), 'content-type': 'application/json' },
  },
  'one that is answered with a reason was refused, even at the state 0': {
    // State 0 alone does not prove success: with the message 'ok' it passes in the outcome table,
    // but with this message it must raise.
    call: (exchange) => exchange.cancelOrder('o1'),
    dialogue: {
      'DELETE /v2/user-api/exchange/orders/o1': { state: 0, message: 'Standard validation error' },
    },
    throws: new ExchangeError(),
  },
  'open orders are asked for until a page is not full; what is filled of them is their cost': {
    call: async (exchange) => {
      // The second page begins at row 99, so o99 arrives twice: 100 + 21 rows must give 120
      // orders, without the duplicate.
      const orders = await exchange.fetchOpenOrders();
      // An offset of the caller's own turns paging off: the page is full, yet one request is
      // enough. The limit of 500 is sent as 100.
      const page = await exchange.fetchOpenOrders(undefined, undefined, 500, { offset: 7 });
      return [orders.length, orders[0], page.length];
    },
    dialogue: {
      'GET /v2/user-api/exchange/orders?limit=100': { result: openOrders.slice(0, 100) },
      'GET /v2/user-api/exchange/orders?limit=100&offset=100': { result: openOrders.slice(99) },
      'GET /v2/user-api/exchange/orders?limit=100&offset=7': { result: openOrders.slice(0, 100) },
    },
    returns: [120, { status: 'open', cost: 0, triggerPrice: undefined }, 100],
  },
  'market data stands under either name': {
    // The trade has a quote_volume of 2 and a base_volume of 200 at a price of 100, so the first
    // is the amount and the second the cost. The time of the order book is in seconds, and 7
    // becomes 7000.
    call: async (exchange) => [
      await exchange.fetchTrades('BTC/USDT'),
      await exchange.fetchTickers(),
      await exchange.fetchOrderBook('BTC/USDT'),
    ],
    dialogue: {
      'GET /v1/exchange/market/trades/BTC_USDT': {
        result: [{ trade_id: '1', price: '100', quote_volume: '2', base_volume: '200' }],
      },
      'GET /v1/exchange/market/tickers': { data: [{ currency_pair: 'BTC_USDT', last_price: '100' }] },
      'GET /v1/exchange/market/order-book/BTC_USDT?level=0': {
        result: { timestamp: 7, bids: [{ price: '99', quantity: '2' }], asks: [] },
      },
    },
    returns: [
      [{ amount: 2, cost: 200 }],
      { 'BTC/USDT': { last: 100 } },
      { timestamp: 7000, bids: [[99, 2]] },
    ],
  },
  'the fee of an order is that of all its fills': {
    // Both fills charge in USDT, so their fees of 0.1 and 0.2 are added up to 0.3.
    call: (exchange) => exchange.fetchCanceledAndClosedOrders('BTC/USDT'),
    dialogue: {
      'GET /v2/user-api/exchange/orders/history?market=BTC_USDT': {
        result: [
          {
            id: 'o1',
            state: 'completed',
            deal: {
              transactions: [
                { filledPrice: '100', fee: '0.1', feeCurrency: 'USDT' },
                { filledPrice: '101', fee: '0.2', feeCurrency: 'USDT' },
              ],
            },
          },
        ],
      },
    },
    returns: [{ id: 'o1', status: 'closed', price: 100, fee: { cost: 0.3, currency: 'USDT' } }],
  },
  'a whole history of orders is read back from the newest': {
    // A page of five is short of the limit of 100, but reading goes on at offset 5, the number of
    // rows received. The order aged 10 seconds lies before the start 9 seconds ago and is dropped,
    // and the rest is returned oldest first.
    call: (exchange) =>
      exchange.fetchCanceledAndClosedOrders('BTC/USDT', now - 9000, undefined, { paginate: true }),
    dialogue: {
      'GET /v2/user-api/exchange/orders/history?market=BTC_USDT&limit=100': {
        result: [1, 2, 3, 4, 5].map(pastOrder),
      },
      'GET /v2/user-api/exchange/orders/history?market=BTC_USDT&limit=100&offset=5': {
        result: [pastOrder(6), pastOrder(10)],
      },
    },
    returns: [6, 5, 4, 3, 2, 1].map((age) => ({ id: `o${age}` })),
  },
  'a code, a message or a number as state is a failure, unless the state is 0': {
    call: async (exchange) => {
      const results = [];
      // Each pass adds one result, so the loop makes one request per row of the table and the
      // answers stay in step with it. The class itself is collected, which tells a subclass from
      // its parent.
      while (results.length < outcomes.length) {
        const { error } = await outcomeOf(() => exchange.privateGetV2UserApiExchangeOrders());
        results.push(error?.constructor);
      }
      return results;
    },
    dialogue: { 'GET /v2/user-api/exchange/orders': inTurn(...outcomes.map(([answer]) => answer)) },
    returns: outcomes.map(([, outcome]) => outcome),
  },
});
