/*
 * Drives the onetrading adapter through scripted conversations. Each case makes a call on the
 * exchange, answers the requests listed under dialogue, and compares the result, the request sent
 * or the error thrown. The first group starts without markets, so its dialogue must also answer
 * for currencies and instruments; the second is handed two markets and goes straight to the
 * endpoint under test. An empty dialogue stands for a call that has to fail before a request
 * leaves.
 */
import {
  ArgumentsRequired,
  AuthenticationError,
  BadRequest,
  BadSymbol,
  ExchangeError,
  InvalidOrder,
  NotSupported,
  OrderNotFound,
} from '../../../marlix/base/errors.ts';
import { onetrading } from '../../../marlix/exchanges/onetrading/index.ts';
import { inTurn, now, reply, testAdapter } from '../harness.ts';

const DAY_MS = 86_400_000;
const credentials = { apiKey: 'key' };
/**
 * One spot market and one contract, since fees and symbols differ between the two. The ids are
 * what the requests carry, the symbols what callers use.
 */
const markets = [
  { id: 'BTC_EUR', symbol: 'BTC/EUR', precision: { amount: 0.0001, price: 0.01 } },
  { id: 'BTC_EUR_P', symbol: 'BTC/EUR:EUR' },
];
/**
 * The exchange's answer for an order. Its status FILLED goes with only 0.25 of 1 filled, so it
 * must read as open; the status of a finished order is FILLED_FULLY.
 */
const order = {
  order_id: 'o1',
  instrument_code: 'BTC_EUR',
  type: 'LIMIT',
  side: 'BUY',
  amount: '1',
  price: '100',
  filled_amount: '0.25',
  status: 'FILLED',
  time: '2025-01-01T00:00:00Z',
};
/**
 * The fields that plain limit orders share in the request body. Amount and price leave as strings,
 * though callers pass numbers.
 */
const sent = { instrument_code: 'BTC_EUR', type: 'LIMIT', side: 'BUY', amount: '1', price: '100' };

testAdapter(onetrading, credentials, undefined, {
  'the balance road loads currencies and markets first and adds up two entries of one code': {
    // MIOTA and IOTA are one currency under two codes, so their entries must be summed rather than
    // the later one replacing the earlier: free 1 + 3 = 4, used 0 + 1 = 1, total 5.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: {
      'GET /fast/v1/currencies': [{ code: 'BTC', precision: 8 }],
      'GET /fast/v1/instruments': [],
      'GET /fast/v1/account/balances': {
        balances: [
          { currency_code: 'BTC', available: '2', locked: '0.5' },
          { currency_code: 'MIOTA', available: '1', locked: '0' },
          { currency_code: 'IOTA', available: '3', locked: '1' },
        ],
      },
    },
    headers: { authorization: 'Bearer key', accept: 'application/json' },
    returns: { BTC: { free: 2, used: 0.5, total: 2.5 }, IOTA: { free: 4, used: 1, total: 5 } },
  },
  'the price road gives every ticker by symbol, also of unknown instruments': {
    // The opening price is derived: 110 less a change of 10 gives 100, and 10 of 100 is 10
    // percent. A closed contract keeps its ticker, and ABC_EUR, which is not among the
    // instruments, gets its symbol from the id alone.
    call: (exchange) => exchange.fetchTickers(),
    dialogue: {
      'GET /fast/v1/currencies': [],
      'GET /fast/v1/instruments': [
        { id: 'BTC_EUR', base: { code: 'BTC' }, quote: { code: 'EUR' }, type: 'SPOT', state: 'ACTIVE' },
        { id: 'BTC_EUR_P', base: { code: 'BTC' }, quote: { code: 'EUR' }, type: 'PERP', state: 'CLOSED' },
      ],
      'GET /fast/v1/market-ticker': [
        { instrument_code: 'BTC_EUR', last_price: '110', price_change: '10', time: '2025-01-01T00:00:00Z' },
        { instrument_code: 'BTC_EUR_P', last_price: '111', highest_bid: '110', lowest_ask: '112' },
        { instrument_code: 'ABC_EUR', last_price: '1' },
      ],
    },
    returns: {
      'BTC/EUR': { last: 110, open: 100, percentage: 10, datetime: '2025-01-01T00:00:00.000Z' },
      'BTC/EUR:EUR': { last: 111, bid: 110, ask: 112 },
      'ABC/EUR': { last: 1 },
    },
  },
});

testAdapter(onetrading, credentials, markets, {
  'candles reach back from now and are stamped with the start of their period': {
    // Without a since, the range ends now and starts 24 periods of an hour earlier. The first
    // candle has no start_time, so 05:59:59 is taken down to the hour, 05:00. The second has one,
    // which must win: its time of 07:00 would otherwise give 07:00 instead of 06:00. Missing
    // values stay undefined rather than becoming zero.
    call: (exchange) => exchange.fetchOHLCV('BTC/EUR', '1h', undefined, 24),
    dialogue: {
      'GET /fast/v1/candlesticks/BTC_EUR?period=1&unit=HOURS&from=2025-01-01T03%3A04%3A05.678Z&to=2025-01-02T03%3A04%3A05.678Z':
        {
          candlesticks: [
            {
              time: '2025-01-01T05:59:59Z',
              granularity: { unit: 'HOURS', period: 1 },
              open: '1',
              high: '4',
              low: '0.5',
              close: '2',
              total_amount: '7',
            },
            {
              start_time: '2025-01-01T06:00:00Z',
              time: '2025-01-01T07:00:00Z',
              granularity: { unit: 'HOURS', period: 1 },
              close: '3',
            },
          ],
        },
    },
    returns: [
      [Date.UTC(2025, 0, 1, 5), 1, 4, 0.5, 2, 7],
      [Date.UTC(2025, 0, 1, 6), undefined, undefined, undefined, 3, undefined],
    ],
  },
  'with more than a request may span, they come page by page': {
    // The 5000 hours before now begin on 2024-06-07 at 19h. The first page stops at 02h on the
    // last day, an hour short of now, so a second one starts there. Answers without candlesticks
    // count as empty pages.
    call: (exchange) =>
      exchange.fetchOHLCV('BTC/EUR', '1h', now - 5000 * 3_600_000, undefined, { paginate: true }),
    dialogue: {
      'GET /fast/v1/candlesticks/BTC_EUR?*from=2024-06-07T19*to=2025-01-02T02*': {},
      'GET /fast/v1/candlesticks/BTC_EUR?*from=2025-01-02T02*': {},
    },
    returns: [],
  },
  'a limit order with a trigger becomes a stop order': {
    // The trigger price changes the type sent from LIMIT to STOP, while price stays the limit.
    // Remaining is 1 - 0.25 = 0.75.
    call: (exchange) =>
      exchange.createOrder('BTC/EUR', 'limit', 'buy', 1, 100, { triggerPrice: 95, clientOrderId: 'c1' }),
    dialogue: { 'POST /fast/v1/account/orders': order },
    headers: { authorization: 'Bearer key', 'content-type': 'application/json' },
    body: {
      instrument_code: 'BTC_EUR',
      type: 'STOP',
      side: 'BUY',
      amount: '1',
      price: '100',
      trigger_price: '95',
      client_id: 'c1',
      time_in_force: 'GOOD_TILL_CANCELLED',
    },
    returns: { id: 'o1', status: 'open', side: 'buy', filled: 0.25, remaining: 0.75 },
  },
  'the unified words for how long an order stands, and whether it may only add to the book': {
    // The first two requests are checked by their own expectations, and the last by the body
    // below.
    call: async (exchange) => {
      // IOC has to be spelled out as IMMEDIATE_OR_CANCELLED.
      await exchange.createOrder('BTC/EUR', 'limit', 'buy', 1, 100, { timeInForce: 'IOC' });
      // Here post-only is itself a time in force, not a flag beside one.
      await exchange.createOrder('BTC/EUR', 'limit', 'buy', 1, 100, { postOnly: true });
      // With the exchange's own field names, the post-only flag wins over the GOOD_TILL_CANCELLED
      // given next to it.
      await exchange.createOrder('BTC/EUR', 'limit', 'buy', 1, 100, {
        is_post_only: true,
        time_in_force: 'GOOD_TILL_CANCELLED',
      });
    },
    dialogue: {
      'POST /fast/v1/account/orders': inTurn(
        reply({ expects: { body: { ...sent, time_in_force: 'IMMEDIATE_OR_CANCELLED' } }, body: order }),
        reply({ expects: { body: { ...sent, time_in_force: 'POST_ONLY' } }, body: order }),
        order,
      ),
    },
    body: { ...sent, time_in_force: 'POST_ONLY' },
  },
  'being post-only leaves no room for another time in force': {
    // Both wishes would need the single time_in_force field, so one would be lost silently if the
    // call went through.
    call: (exchange) =>
      exchange.createOrder('BTC/EUR', 'limit', 'buy', 1, 100, { postOnly: true, timeInForce: 'GTT' }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'a limit order may have its price among the parameters': {
    // The missing price argument must not be refused before the parameters have been looked at.
    call: (exchange) => exchange.createOrder('BTC/EUR', 'limit', 'buy', 1, undefined, { price: '100' }),
    dialogue: { 'POST /fast/v1/account/orders': order },
    body: { ...sent, time_in_force: 'GOOD_TILL_CANCELLED' },
  },
  'a stop market order is refused before anything is sent': {
    // The trigger is given as stopPrice here, which has to be recognised like triggerPrice;
    // otherwise the order would go out as a plain market order and fill at once.
    call: (exchange) => exchange.createOrder('BTC/EUR', 'market', 'buy', 1, undefined, { stopPrice: 95 }),
    dialogue: {},
    throws: new BadRequest('onetrading createOrder() cannot place stop market orders, only stop limit'),
  },
  'an id that goes into the address is escaped': {
    // Unescaped, the slash would lead to another path and the question mark would begin a query.
    // They leave as %2F and %3F.
    call: (exchange) => exchange.cancelOrder('../trades?x'),
    dialogue: { 'DELETE /fast/v1/account/orders/..%2Ftrades%3Fx': order },
    returns: { id: 'o1' },
  },
  'an order known only by its client id is cancelled by that': {
    // The empty id is accepted because the client id takes its place, under a path of its own.
    call: (exchange) => exchange.cancelOrder('', undefined, { clientOrderId: 'c1' }),
    dialogue: { 'DELETE /fast/v1/account/orders/client/c1': order },
  },
  'a cancellation without an id must not cancel everything': {
    // The id is the last part of the path, so an empty one would leave a DELETE on the whole
    // collection of orders.
    call: (exchange) => exchange.cancelOrder(''),
    dialogue: {},
    throws: new ArgumentsRequired(
      'onetrading cancelOrder() requires an id argument or clientOrderId parameter',
    ),
  },
  'nor may one of an empty list': {
    // An empty list names no order, so it must not turn into a request without ids.
    call: (exchange) => exchange.cancelOrders([]),
    dialogue: {},
    throws: new ArgumentsRequired('onetrading cancelOrders() requires an ids argument'),
  },
  'nor one of an id that is missing': {
    // This list has a length of one, so checking the length alone would let the empty id through.
    call: (exchange) => exchange.cancelOrders(['']),
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  'an entry of the order history brings its trades and their fees': {
    // A since of 0 must count as given and becomes 1970. The page size is 100 although the caller
    // wants 5. The average of 90 comes from the trade, not from the order's price of 100, and the
    // fee is gathered from the same trade.
    call: (exchange) => exchange.fetchClosedOrders('BTC/EUR', 0, 5, { to: '2025-01-02T00:00:00Z' }),
    dialogue: {
      'GET /fast/v1/account/orders?instrument_code=BTC_EUR&from=1970-01-01T00%3A00%3A00.000Z&max_page_size=100&to=2025-01-02T00%3A00%3A00Z&with_cancelled_and_rejected=true':
        {
          order_history: [
            {
              order: { ...order, status: 'FILLED_FULLY', filled_amount: '1' },
              trades: [
                {
                  trade: {
                    trade_id: 't1',
                    side: 'BUY',
                    price: '90',
                    amount: '1',
                    trade_timestamp: 7,
                    matched_as: 'TAKER',
                  },
                  fee: { fee_amount: '0.1', fee_currency: 'EUR', fee_percentage: '0.1' },
                },
              ],
            },
          ],
        },
    },
    returns: [
      {
        id: 'o1',
        status: 'closed',
        average: 90,
        trades: [{ id: 't1', timestamp: 7, takerOrMaker: 'taker' }],
        fee: { cost: 0.1, currency: 'EUR' },
      },
    ],
  },
  'a whole history needs none, and holds orders that rested long before they ended': {
    // An empty first answer must not end the walk through the 150 days. The order in the second
    // answer was created 149 days ago, and its early time is no reason to drop it.
    call: (exchange) =>
      exchange.fetchClosedOrders('BTC/EUR', now - 150 * DAY_MS, undefined, { paginate: true }),
    dialogue: {
      'GET /fast/v1/account/orders?*': inTurn(
        { order_history: [] },
        { order_history: [{ order: { ...order, time: new Date(now - 149 * DAY_MS).toISOString() } }] },
      ),
    },
    returns: [{ id: 'o1' }],
  },
  'a stop that the client has named makes no plain order, however many orders are open': {
    // The order c9 stands only on the second page, so the search has to follow the cursor. It
    // turns out to be a stop, which must not be replaced by a plain limit order: neither a
    // cancellation nor a new order is sent.
    call: (exchange) => exchange.editOrderWithClientOrderId('c9', 'BTC/EUR', 'limit', 'sell', 1, 80),
    dialogue: {
      'GET /fast/v1/account/orders?instrument_code=BTC_EUR': {
        order_history: [{ order: { ...order, client_id: 'c1', status: 'OPEN' } }],
        cursor: 'next',
      },
      'GET /fast/v1/account/orders?instrument_code=BTC_EUR&cursor=next': {
        order_history: [
          { order: { ...order, client_id: 'c9', type: 'STOP', trigger_price: '85', status: 'OPEN' } },
        ],
      },
    },
    throws: new InvalidOrder(),
  },
  'open orders since a time need an end': {
    // A since of 1 without an until leaves the range open, which is refused here rather than
    // filled in.
    call: (exchange) => exchange.fetchOpenOrders(undefined, 1),
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  'private fees come from the first tier for spot and from the second for contracts': {
    // The exchange states percentages, so 0.1 becomes 0.001. The position in the list decides
    // which market gets which tier.
    call: (exchange) => exchange.fetchTradingFees(),
    dialogue: {
      'GET /fast/v1/account/fees': {
        active_fee_tiers: [
          { maker_fee: '0.1', taker_fee: '0.2' },
          { maker_fee: '0.03', taker_fee: '0.04' },
        ],
      },
    },
    returns: { 'BTC/EUR': { maker: 0.001, taker: 0.002 }, 'BTC/EUR:EUR': { maker: 0.0003, taker: 0.0004 } },
  },
  'public fees are the first of their tiers': {
    // Each entry is a group with tiers of its own, the first for spot and the second for
    // contracts. A tier pairs the volume from which it holds with its rate: 0 and 0.15 percent
    // give [0, 0.0015].
    call: (exchange) => exchange.fetchTradingFees({ method: 'fetchPublicTradingFees' }),
    dialogue: {
      'GET /fast/v1/fees': [
        { fee_tiers: [{ volume: '0', maker_fee: '0.1', taker_fee: '0.15' }] },
        { fee_tiers: [{ volume: '0', maker_fee: '0.02', taker_fee: '0.05' }] },
      ],
    },
    returns: {
      'BTC/EUR': { maker: 0.001, taker: 0.0015, tiers: { taker: [[0, 0.0015]] } },
      'BTC/EUR:EUR': { maker: 0.0002, taker: 0.0005 },
    },
  },
  'a refused order raises the class of its code': {
    // The message keeps the whole answer, so the exchange's own code remains readable.
    call: (exchange) => exchange.fetchOrder('o2'),
    dialogue: {
      'GET /fast/v1/account/orders/o2': reply({ status: 404, body: { error: 'ORDER_NOT_FOUND' } }),
    },
    throws: new OrderNotFound('onetrading {"error":"ORDER_NOT_FOUND"}'),
  },
  'an unknown code is still an error': {
    // This answer has no failure status, so the error field alone must raise.
    call: (exchange) => exchange.fetchOrder('o2'),
    dialogue: { 'GET /fast/v1/account/orders/o2': { error: 'NEW_CODE' } },
    throws: new ExchangeError('onetrading {"error":"NEW_CODE"}'),
  },
  'a private call without a key is not sent': {
    // Emptying the key overrides the shared credentials for this case only.
    call: (exchange) => exchange.fetchBalance(),
    settings: { apiKey: '' },
    dialogue: {},
    throws: new AuthenticationError('onetrading requires "apiKey" credential'),
  },
  'an unknown symbol is refused before anything is sent': {
    // The symbol is looked up among the markets already loaded, and a miss must not cause a
    // request.
    call: (exchange) => exchange.fetchTicker('BTC/XYZ'),
    dialogue: {},
    throws: new BadSymbol('onetrading does not have market symbol BTC/XYZ'),
  },
});
