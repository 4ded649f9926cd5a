/*
 * Runs the whitebit adapter through scripted requests and answers. Private requests carry their
 * path and a nonce in the body, which bodyOf builds; from a case's second request on, the nonce
 * counts up from the harness's time. Orders are tested mostly through order and routed, since
 * type, trigger and margin choose the endpoint. Times are milliseconds for the caller and mostly
 * seconds for the exchange, so rangeOf, candles and minutes convert between them. Two sets of
 * market answers serve the cases on loading, and the rest start from three given markets.
 */
import { createHmac } from 'node:crypto';
import {
  BadResponse,
  DDoSProtection,
  ExchangeError,
  InsufficientFunds,
  InvalidOrder,
  NotSupported,
} from '../../../marlix/base/errors.ts';
import type { Dict } from '../../../marlix/base/records.ts';
import { whitebit } from '../../../marlix/exchanges/whitebit/index.ts';
import { inTurn, now, reply, testAdapter } from '../harness.ts';

/**
 * In milliseconds; daysAgo converts to seconds after subtracting.
 */
const DAY = 86_400_000;
/** It has begun five seconds ago. */
const minute = Math.floor(now / 60_000);
/** In the exchange's seconds. */
const daysAgo = (days: number) => Math.floor((now - days * DAY) / 1000);
const credentials = { apiKey: 'key', secret: 'secret' };
const spot = 'BTC/USDT';
const swap = 'BTC/USDT:USDT';
/**
 * The ids of swaps end in PERP and do not show that USDT is their quote and settlement currency.
 */
const markets = [
  { id: 'BTC_USDT', symbol: spot },
  { id: 'BTC_PERP', symbol: swap },
  { id: 'ETH_PERP', symbol: 'ETH/USDT:USDT' },
];

/**
 * The given fields come last, so a case can replace the nonce, for instance with now + 1 for its
 * second request.
 */
const bodyOf = (path: string, fields: Dict = {}) => ({
  request: `/api/v4/${path}`,
  nonce: String(now),
  nonceWindow: false,
  ...fields,
});
/**
 * The encoded text depends on the order of the keys, so the adapter must write request, nonce and
 * nonceWindow in just this order. The signature is taken over this base64 text and not over the
 * JSON.
 */
const payload = Buffer.from(JSON.stringify(bodyOf('main-account/balance'))).toString('base64');

/**
 * TRC20 stands in both lists of networks and ERC20 among the withdrawals alone. The fee of 0.1 is
 * in percent, the minimum amount in coins.
 */
const loading = {
  'GET /api/v4/public/assets': {
    USDT: { networks: { deposits: ['TRC20'], withdraws: ['TRC20', 'ERC20'] }, currency_precision: 6 },
  },
  'GET /api/v4/public/markets': [
    {
      name: 'BTC_USDT',
      stock: 'BTC',
      money: 'USDT',
      isCollateral: true,
      takerFee: '0.1',
      minAmount: '0.001',
    },
    { name: 'BTC_PERP', stock: 'BTC', money: 'PERP', type: 'futures', stockPrec: '3' },
  ],
};

/**
 * Numbers of decimals, 3 for amounts and 2 for prices, which apply where a market has no step.
 */
const terms = { stockPrec: '3', moneyPrec: '2' };
/**
 * BTC_USDT has steps that are coarser than its decimals, ETH_USDT has a step of 0, which cannot be
 * counted in, and AAPL_USD has no steps.
 */
const loadingSteps = {
  'GET /api/v4/public/assets': {},
  'GET /api/v4/public/markets': [
    { name: 'BTC_USDT', stock: 'BTC', money: 'USDT', ...terms, tickSize: '0.5', stepSize: '0.005' },
    { name: 'ETH_USDT', stock: 'ETH', money: 'USDT', ...terms, tickSize: '', stepSize: '0' },
    { name: 'AAPL_USD', stock: 'AAPL', money: 'USD', ...terms, type: 'tradfiFutures' },
  ],
};

testAdapter(whitebit, credentials, undefined, {
  'prices and amounts go by the steps of their market, or by its decimals; sums of money know no step': {
    // Prices are rounded and amounts cut. With a step of 0.5 the price 100.26 becomes 100.5, and
    // with a step of 0.005 the amount 1.2345 becomes 1.23. The decimals of the second market give
    // 100.26 and 1.234. The cost of 50.129 becomes 50.12; counted in the price step of 0.5 it
    // would be 50.
    call: async (exchange) => {
      // The requests below are built without awaiting anything, so the steps of the markets have
      // to be there already.
      await exchange.loadMarkets();
      const requests = [
        exchange.createOrderRequest(spot, 'limit', 'buy', 1.2345, 100.26),
        exchange.createOrderRequest('ETH/USDT', 'limit', 'buy', 1.2345, 100.26),
        exchange.createOrderRequest(spot, 'market', 'buy', 0, undefined, { cost: 50.129 }),
      ];
      // An edit calls the sum of money "total", where a new order has it in "amount".
      const edit = { total: 50.129 };
      // A request for a new order is a pair whose second part is the body; that for an edit is the
      // body itself.
      return [
        ...requests.map(([, request]) => request),
        exchange.editOrderRequest('1', spot, 'market', 'buy', undefined, undefined, edit),
      ];
    },
    dialogue: loadingSteps,
    returns: [
      { price: '100.5', amount: '1.23' },
      { price: '100.26', amount: '1.234' },
      { amount: '50.12' },
      { total: '50.12' },
    ],
  },
  'a future on shares is a swap, whose ticker stands among those of spot markets': {
    // The id looks like that of a spot pair, so the type alone makes it a swap settled in USD. Its
    // last price is found in the ordinary ticker list.
    call: (exchange) => exchange.fetchTickers(['AAPL/USD:USD']),
    dialogue: { ...loadingSteps, 'GET /api/v4/public/ticker': { AAPL_USD: { last_price: '200' } } },
    returns: { 'AAPL/USD:USD': { last: 200 } },
  },
  'a swap is settled in USDT and counted in its base currency': {
    // The limits are awaited first, since that call loads the markets and currencies which are
    // read after it. The "PERP" in the money field is not taken as a currency: the swap's symbol
    // has USDT. 0.1 percent gives a taker fee of 0.001, and 3 decimals a precision of 0.001.
    call: async (exchange) => [await exchange.fetchTradingLimits(), exchange.markets, exchange.currencies],
    dialogue: loading,
    headers: { 'user-agent': 'marlix/whitebit-v4' },
    returns: [
      { [spot]: { limits: { amount: { min: 0.001 } } } },
      {
        [spot]: { margin: true, taker: 0.001 },
        [swap]: { linear: true, contractSize: 1, precision: { amount: 0.001 } },
      },
      { USDT: { networks: { TRC20: { deposit: true }, ERC20: { deposit: false, withdraw: true } } } },
    ],
  },
});

/**
 * Orders are for 2 coins at a price of 100, also those at the market, whose expected bodies have
 * no price. The parameters come last and may replace the id c1.
 */
const order = (symbol: string, type: string, side: string, params: Dict) => (exchange: whitebit) =>
  exchange.createOrder(symbol, type, side, 2, 100, { clientOrderId: 'c1', ...params });

/** The endpoint is all that tells the exchange what kind of order it gets. */
const routed = (call: (exchange: whitebit) => unknown, path: string, fields: Dict) => ({
  call,
  dialogue: { [`POST /api/v4/${path}`]: { orderId: 1 } },
  body: bodyOf(path, { market: 'BTC_USDT', side: 'buy', amount: '2', clientOrderId: 'c1', ...fields }),
});
/** The fields of a request with their days ago, perhaps some seconds later. */
const rangeOf = (start: string, first: number, end: string, last: number, seconds = 0) =>
  new RegExp(`"${start}":"?${daysAgo(first) + seconds}\\b.*"${end}":${daysAgo(last) + seconds}\\b`);
/**
 * The numbers are hours since 1970: candles(1, 2) begin at 3600 and 7200 seconds, which the caller
 * gets as 3,600,000 and 7,200,000.
 */
const candles = (...hours: number[]) => ({ result: hours.map((hour) => [hour * 3600, 1, 1, 1, 1, 1]) });
/** By how many minutes ago they have begun. */
const minutes = (...ages: number[]) => ({ result: ages.map((age) => [(minute - age) * 60, 1, 1, 1, 1, 1]) });
/** A page of payments, which come every eight hours, the newest first. */
const fundings = (offset: number) => ({
  records: Array.from({ length: 100 }, (_, place) => ({
    market: 'BTC_PERP',
    fundingTime: String(daysAgo(0) - (offset + place) * 28_800),
    fundingAmount: '-0.5',
  })),
});
/**
 * The empty dialogue demands that the refusal comes before any request, so no order or query goes
 * out with a changed meaning.
 */
const refused = (call: (exchange: whitebit) => unknown) => ({
  call,
  dialogue: {},
  throws: new NotSupported(),
});
/**
 * The same transfer gets each answer, so the answer alone decides the class of the error. The
 * first complaint counts more than the general message around it: "Amount must be greater than 0"
 * gives InvalidOrder and "Not enough balance" InsufficientFunds. Status 429 gives DDoSProtection.
 * A body that is not understood still raises, as ExchangeError, and is not taken for a transfer.
 */
const failing = (answer: unknown, throws: Error) => ({
  call: (exchange: whitebit) => exchange.transfer('USDT', 1, 'funding', 'margin'),
  dialogue: { 'POST /api/v4/main-account/transfer': answer },
  throws,
});

// In the routed cases an amount of 2 counts coins and goes to stock_market, while a cost of 50
// counts money and goes to market. A trigger chooses a stop endpoint, and a swap or a margin mode
// one under order/collateral. There a market buy counts coins, so a cost is refused; on spot a
// triggered one takes money, so a quantity is refused. Trigger and exit prices are rounded:
// 105.004 goes out as 105 and 90.006 as 90.01.
testAdapter(whitebit, credentials, markets, {
  'the type "funding" reads the main account, under a signed payload': {
    // The main account tells one figure per currency, so all 1.5 is free and none is used.
    call: (exchange) => exchange.fetchBalance({ type: 'funding' }),
    dialogue: { 'POST /api/v4/main-account/balance': { BTC: { main_balance: '1.5' } } },
    headers: {
      'x-txc-apikey': 'key',
      'x-txc-payload': payload,
      'x-txc-signature': createHmac('sha512', 'secret').update(payload).digest('hex'),
    },
    returns: { BTC: { free: 1.5, used: 0, total: 1.5 } },
  },
  'a market buy of an amount': routed(order(spot, 'market', 'buy', {}), 'order/stock_market', {}),
  'a market buy by cost': routed(order(spot, 'market', 'buy', { cost: 50 }), 'order/market', {
    amount: '50',
  }),
  'a stop-market buy by cost': routed(
    order(spot, 'market', 'buy', { cost: 50, stopPrice: 105 }),
    'order/stop_market',
    {
      amount: '50',
      activation_price: '105',
    },
  ),
  'a post-only order on margin': routed(
    order(spot, 'limit', 'buy', { marginMode: 'cross', timeInForce: 'PO' }),
    'order/collateral/limit',
    { price: '100', postOnly: true },
  ),
  'a stop-market order on a swap, with exits that are plain prices': routed(
    order(swap, 'market', 'buy', { activation_price: 105.004, stopLoss: 90.006, takeProfit: '120' }),
    'order/collateral/trigger-market',
    { market: 'BTC_PERP', activation_price: '105', stopLoss: '90.01', takeProfit: '120' },
  ),
  'an order on margin that only reduces': routed(
    order(spot, 'market', 'buy', { marginMode: 'cross', reduceOnly: true, stopLoss: '' }),
    'order/collateral/market',
    { reduceOnly: true },
  ),
  'an order that ends at once': routed(
    order(spot, 'limit', 'buy', { timeInForce: 'IOC', reduceOnly: false }),
    'order/new',
    { ioc: true, price: '100' },
  ),
  'a stop-limit order on a swap': routed(
    order(swap, 'limit', 'buy', { triggerPrice: 105 }),
    'order/collateral/stop-limit',
    { market: 'BTC_PERP', activation_price: '105', price: '100' },
  ),
  'an edit names the trigger otherwise': {
    // Here the field is activationPrice, while new orders have activation_price. The amount is not
    // given and is left out, so it is not sent as a change.
    call: (exchange) => exchange.editOrder('1', spot, 'limit', 'sell', undefined, 80, { triggerPrice: 81 }),
    dialogue: { 'POST /api/v4/order/modify': { orderId: 2 } },
    body: bodyOf('order/modify', {
      market: 'BTC_USDT',
      orderId: '1',
      activationPrice: '81',
      price: '80',
    }),
  },
  'terms that an order does not have here are refused': {
    // The spot orders would lose their exit or their reduceOnly, the IOC ones their time in force,
    // and the last has its take-profit as an object instead of a plain price. Each rejection is
    // turned into its class, so one refusal does not hide the other five, and an order that went
    // through would stand out in the list.
    call: (exchange) =>
      Promise.all(
        [
          order(spot, 'limit', 'buy', { stopLoss: '90' }),
          order(spot, 'limit', 'buy', { reduceOnly: true }),
          order(spot, 'limit', 'buy', { timeInForce: 'IOC', triggerPrice: 105 }),
          order(spot, 'limit', 'buy', { timeInForce: 'IOC', marginMode: 'cross' }),
          order(swap, 'limit', 'buy', { timeInForce: 'IOC' }),
          order(swap, 'limit', 'buy', { takeProfit: { triggerPrice: 120 } }),
        ].map((place) => place(exchange).catch((error) => error.constructor)),
      ),
    dialogue: {},
    returns: Array(6).fill(NotSupported),
  },
  "an order is cancelled by the caller's own id alone": {
    // The body must have no orderId beside the caller's id.
    call: (exchange) => exchange.cancelOrderWithClientOrderId('c1', spot),
    dialogue: { 'POST /api/v4/order/cancel': { orderId: 1 } },
    body: bodyOf('order/cancel', { market: 'BTC_USDT', clientOrderId: 'c1' }),
    returns: { id: '1' },
  },
  'the quantity of a stop-market buy is not spent as money': refused(
    order(spot, 'market', 'buy', { stopPrice: 105 }),
  ),
  'nor that of a changed market buy': refused((exchange) =>
    exchange.editOrder('1', spot, 'market', 'buy', 2),
  ),
  'a cost is not bought as a quantity on margin': refused(
    order(spot, 'market', 'buy', { cost: 50, marginMode: 'cross' }),
  ),
  'a stop-limit order does not lose its margin': routed(
    order(spot, 'limit', 'buy', { stopPrice: 105, marginMode: 'cross' }),
    'order/collateral/stop-limit',
    { activation_price: '105', price: '100' },
  ),
  'an empty list proves a cancel of all orders, an empty answer does not': {
    // An empty list confirms that the request was understood. The second answer has no list and
    // leaves open whether orders still stand, so it must raise. The nonce is one higher because
    // the expected body is that of the second request, and the type "futures" follows from the
    // swap.
    call: async (exchange) => [
      await exchange.cancelAllOrders(swap),
      await exchange.cancelAllOrders(swap).catch((error) => error.constructor),
    ],
    dialogue: { 'POST /api/v4/order/cancel/all': inTurn([], '') },
    body: bodyOf('order/cancel/all', { nonce: String(now + 1), market: 'BTC_PERP', type: ['futures'] }),
    returns: [[], BadResponse],
  },
  'the margin mode chooses the orders on margin, as for a new order': {
    // The symbol is a spot market, so without the margin mode in the type the orders on margin
    // would be missed.
    call: (exchange) => exchange.cancelAllOrders(spot, { marginMode: 'cross' }),
    dialogue: { 'POST /api/v4/order/cancel/all': [] },
    body: bodyOf('order/cancel/all', { market: 'BTC_USDT', type: ['margin'] }),
    returns: [],
  },
  'past orders keep their own status': {
    // The exchange lists the newest first and the caller gets the oldest first. The order without
    // a status counts as closed. Its amount of 50 is money, as it is a market buy, so the quantity
    // comes from dealStock, 0.5, and the average is 50 / 0.5 = 100. A ctime of 2.5 seconds is 2500
    // ms, so fractions must survive.
    call: (exchange) => exchange.fetchClosedOrders(),
    dialogue: {
      'POST /api/v4/trade-account/order/history': {
        BTC_USDT: [
          { id: 4, ctime: 4, status: 'MAINTENANCE' },
          { id: 3, ctime: 3, status: 'CANCELED_TAKER_BAND' },
          { id: 2, ctime: 2.5, status: 'CANCELED' },
          { id: 1, ctime: 1, type: 'market', side: 'buy', amount: '50', dealStock: '0.5', dealMoney: '50' },
        ],
      },
    },
    returns: [
      { id: '1', symbol: spot, status: 'closed', amount: 0.5, average: 100 },
      { id: '2', status: 'canceled', timestamp: 2500 },
      { id: '3', status: 'canceled' },
      { id: '4', status: 'canceled' },
    ],
  },
  'past orders are asked for by 31 days, a whole history from 181 days ago on': {
    // The calls have to stay in the order of the answers below, which check the dates of each
    // request.
    call: async (exchange) => {
      // A start alone gets an end 31 days later, which is 29 days ago.
      await exchange.fetchClosedOrders(spot, now - 60 * DAY);
      // An end alone gets a start 31 days earlier, which is 71 days ago.
      await exchange.fetchClosedOrders(spot, undefined, 5, { until: now - 40 * DAY });
      // 31 days from this start would end tomorrow, so no end is sent.
      await exchange.fetchClosedOrders(spot, now - 30 * DAY);
      // An end that is still to come is left out, and no start is derived from it.
      await exchange.fetchClosedOrders(spot, undefined, undefined, { until: now + 40 * DAY });
      // The start is moved from 400 to 181 days ago, and the first range ends 31 days after it,
      // 150 days ago.
      return exchange.fetchClosedOrders(spot, now - 400 * DAY, undefined, { paginate: true });
    },
    dialogue: {
      'POST /api/v4/trade-account/order/history': inTurn(
        reply({ expects: { body: rangeOf('startDate', 60, 'endDate', 29) }, body: {} }),
        reply({ expects: { body: rangeOf('startDate', 71, 'endDate', 40) }, body: {} }),
        reply({ expects: { body: /^(?!.*endDate)/ }, body: {} }),
        reply({ expects: { body: /^(?!.*(start|end)Date)/ }, body: {} }),
        // The ranges of a history overlap a little.
        reply({ expects: { body: rangeOf('startDate', 181, 'endDate', 150, 59) }, body: {} }),
        {},
      ),
    },
    returns: [],
  },
  'conversions by 30 days': {
    // Nothing is returned, as the dates in the two requests are all that is checked.
    call: async (exchange) => {
      // 30 days after the start is 30 days ago.
      await exchange.fetchConvertTradeHistory('USDT', now - 60 * DAY);
      // 30 days before the end is 70 days ago.
      await exchange.fetchConvertTradeHistory('USDT', undefined, 5, { until: now - 40 * DAY });
    },
    dialogue: {
      'POST /api/v4/convert/history': inTurn(
        reply({ expects: { body: rangeOf('from', 60, 'to', 30) }, body: {} }),
        reply({ expects: { body: rangeOf('from', 70, 'to', 40) }, body: {} }),
      ),
    },
  },
  'orders of both lists are joined before the oldest since a time are taken, newest first': {
    // The limit of 2 is not sent, as neither list alone can tell which orders belong to the
    // result. Joined, they have the times 2000, 3000 and 4000. Because a start is given the two
    // oldest are kept, 2 and 3, and then turned round. The start of 1500 ms is cut to second 1, so
    // that nothing is missed.
    call: (exchange) => exchange.fetchOrders(spot, 1500, 2, { until: 9000 }),
    dialogue: {
      'POST /api/v4/orders': reply({
        expects: { body: bodyOf('orders', { market: 'BTC_USDT', limit: 100 }) },
        body: [
          { orderId: 4, timestamp: 4 },
          { orderId: 2, timestamp: 2 },
        ],
      }),
      'POST /api/v4/trade-account/order/history': { BTC_USDT: [{ id: 3, ctime: 3 }] },
    },
    body: bodyOf('trade-account/order/history', {
      nonce: String(now + 1),
      market: 'BTC_USDT',
      startDate: 1,
      limit: 100,
      endDate: 9,
    }),
    returns: [{ id: '3' }, { id: '2' }],
  },
  'candles that end long ago have a start, and are the newest of what lies between': {
    // The start is 10,800 - 2 × 3600 = 3600 seconds. Both ends count, which makes three candles,
    // and the limit keeps the two newest.
    call: (exchange) => exchange.fetchOHLCV(spot, '1h', undefined, 2, { until: 10_800_000 }),
    dialogue: {
      'GET /api/v1/public/kline?market=BTC_USDT&interval=1h&start=3600&end=10800': {
        result: [3600, 7200, 10_800].map((time) => [time, 1, 1, 1, 1, 1]),
      },
    },
    returns: [7_200_000, 10_800_000].map((time) => [time, 1, 1, 1, 1, 1]),
  },
  'candles from a start on have an end, for a limit counts back from there; but none that is to come': {
    // The end is start plus limit less one millisecond: 3600 + 7200 seconds gives 10,799. One
    // millisecond later it is 10,800, and the candle at 3600 is dropped because it begins before
    // the wanted start. In the third call "until" comes sooner than five hours and sets the end,
    // and the candle of hour 0 is dropped. The last call would end in the future, so it sends no
    // end and a limit of 1440.
    call: async (exchange) => [
      await exchange.fetchOHLCV(spot, '1h', 3_600_000, 2),
      await exchange.fetchOHLCV(spot, '1h', 3_600_001, 2),
      await exchange.fetchOHLCV(spot, '1h', 3_600_000, 5, { until: 7_200_000 }),
      await exchange.fetchOHLCV(spot, '1h', now - 7_200_000),
    ],
    dialogue: {
      'GET /api/v1/public/kline?market=BTC_USDT&interval=1h&start=3600&end=10799&limit=2': candles(1, 2),
      'GET /api/v1/public/kline?market=BTC_USDT&interval=1h&start=3600&end=10800&limit=2': candles(1, 2, 3),
      'GET /api/v1/public/kline?market=BTC_USDT&interval=1h&start=3600&end=7200&limit=5': candles(0, 1, 2),
      [`GET /api/v1/public/kline?market=BTC_USDT&interval=1h&start=${daysAgo(0) - 7200}&limit=1440`]:
        candles(),
    },
    returns: [[[3_600_000], [7_200_000]], [[7_200_000], [10_800_000]], [[3_600_000], [7_200_000]], []].map(
      (rows) => rows.map(([time]) => [time, 1, 1, 1, 1, 1]),
    ),
  },
  'near the present, no time is sent that the exchange has yet to reach, also where our clock is ahead': {
    // Our clock stands five seconds into the minute. The first end would be one second before the
    // minute, but is sent as five seconds before it, ten behind our clock. The other calls send no
    // end and ask for one candle more than wanted, 3 for 2, and drop what lies outside. The last
    // start is sent as six seconds before the minute, so the answer holds older candles alone and
    // the result is empty.
    call: async (exchange) => [
      // The last wanted one has closed.
      await exchange.fetchOHLCV(spot, '1m', (minute - 2) * 60_000, 2),
      // It is running.
      await exchange.fetchOHLCV(spot, '1m', (minute - 1) * 60_000, 2),
      await exchange.fetchOHLCV(spot, '1m', undefined, 1, { until: now }),
      // It may not have begun there.
      await exchange.fetchOHLCV(spot, '1m', minute * 60_000, 1),
    ],
    dialogue: {
      [`GET /api/v1/public/kline?market=BTC_USDT&interval=1m&start=${(minute - 2) * 60}&end=${minute * 60 - 5}&limit=2`]:
        minutes(2, 1),
      [`GET /api/v1/public/kline?market=BTC_USDT&interval=1m&start=${(minute - 1) * 60}&limit=3`]: minutes(
        2,
        1,
        0,
      ),
      [`GET /api/v1/public/kline?market=BTC_USDT&interval=1m&start=${minute * 60 - 55}&limit=2`]: minutes(
        1,
        0,
      ),
      [`GET /api/v1/public/kline?market=BTC_USDT&interval=1m&start=${minute * 60 - 6}&limit=2`]: minutes(
        2,
        1,
      ),
    },
    returns: [[2, 1], [1, 0], [0], []].map((ages) =>
      ages.map((age) => [(minute - age) * 60_000, 1, 1, 1, 1, 1]),
    ),
  },
  'a start long before the first candle finds the market by its first week and day': {
    // The first request finds nothing, so the beginning is narrowed down. The first week begins at
    // hour 96, which is second 345,600, and its days are asked for up to 950,399. The first day
    // begins at hour 144, which is second 518,400. From there 1440 hours are read, up to
    // 5,702,399, and the first two candles are kept.
    call: (exchange) => exchange.fetchOHLCV(spot, '1h', 3_600_000, 2),
    dialogue: {
      'GET /api/v1/public/kline?market=BTC_USDT&interval=1h&start=3600&end=10799&limit=2': { result: [] },
      'GET /api/v1/public/kline?market=BTC_USDT&interval=1w&limit=1440': candles(96, 264),
      'GET /api/v1/public/kline?market=BTC_USDT&interval=1d&start=345600&end=950399': candles(144, 168),
      'GET /api/v1/public/kline?market=BTC_USDT&interval=1h&start=518400&end=5702399': candles(150, 151, 152),
    },
    returns: [150, 151].map((hour) => [hour * 3_600_000, 1, 1, 1, 1, 1]),
  },
  'an end alone does not cut the list of open orders to newer ones': {
    // Order 4 is later than the end and falls away, and of orders 2 and 1 the newer is kept.
    // Asking for a single open order could have brought order 4 alone and left out the right one.
    call: (exchange) => exchange.fetchOrders(spot, undefined, 1, { until: 2000 }),
    dialogue: {
      'POST /api/v4/orders': reply({
        expects: { body: bodyOf('orders', { market: 'BTC_USDT', limit: 100 }) },
        body: [
          { orderId: 4, timestamp: 4 },
          { orderId: 2, timestamp: 2 },
        ],
      }),
      'POST /api/v4/trade-account/order/history': { BTC_USDT: [{ id: 1, ctime: 1 }] },
    },
    returns: [{ id: '2' }],
  },
  'a whole history of orders holds those that are open, however many there are': {
    // The open orders are one millisecond apart, so their times in seconds need their fractions.
    // Order 199 is the oldest of them and the past order is older still, which gives 1, 199, 198
    // and so on down to 100: the oldest first, unlike a list without paging.
    call: (exchange) => exchange.fetchOrders(spot, now - 60_000, undefined, { paginate: true }),
    dialogue: {
      'POST /api/v4/orders': inTurn(
        Array.from({ length: 100 }, (_, index) => ({
          orderId: 100 + index,
          timestamp: (now - index) / 1000,
        })),
      ),
      'POST /api/v4/trade-account/order/history': inTurn({
        BTC_USDT: [{ id: 1, ctime: (now - 50_000) / 1000 }],
      }),
    },
    returns: [1, ...Array.from({ length: 100 }, (_, index) => 199 - index)].map((id) => ({ id: String(id) })),
  },
  'an order that is not open is looked for among the past ones, with a new nonce': {
    // "Not found" among the open orders must not end the search, although its status is 400. Past
    // orders are grouped by market, so the symbol comes from the key BTC_PERP. The answer also
    // holds order 6, so the id has to be compared, as text against a number.
    call: (exchange) => exchange.fetchOrder('7'),
    dialogue: {
      'POST /api/v4/orders': reply({
        status: 400,
        body: { code: 2, message: 'Unexecuted order was not found.' },
      }),
      'POST /api/v4/trade-account/order/history': { BTC_PERP: [{ id: 6 }, { id: 7, status: 'FILLED' }] },
    },
    body: bodyOf('trade-account/order/history', { nonce: String(now + 1), orderId: '7' }),
    returns: { id: '7', symbol: swap, status: 'closed' },
  },
  'a countdown is ended by null itself': {
    // The 0 of the caller becomes null, which must stay in the body; a field that is left out
    // would not say that the countdown is to end.
    call: (exchange) => exchange.cancelAllOrdersAfter(0, { symbol: spot }),
    dialogue: { 'POST /api/v4/order/kill-switch': {} },
    body: bodyOf('order/kill-switch', { market: 'BTC_USDT', timeout: null }),
  },
  'a market buy on a swap counts coins, and waits for all of them': {
    call: order(swap, 'market', 'buy', { triggerPrice: 105 }),
    dialogue: {
      'POST /api/v4/order/collateral/trigger-market': {
        orderId: 4,
        market: 'BTC_PERP',
        side: 'buy',
        type: 'stop market',
        amount: '2',
        dealStock: '0',
      },
    },
    returns: { amount: 2, filled: 0, remaining: 2 },
  },
  'a position is short by its word or by its sign': {
    // A word that names the side decides, also when it stands in "side". "BOTH" names none, so
    // there a negative amount means short. The contracts are given without their sign.
    call: (exchange) => exchange.fetchPositionHistory(swap, 5000, undefined, { until: 9000 }),
    dialogue: {
      'POST /api/v4/collateral-account/positions/history': [
        { openDate: 6, positionSide: 'SHORT', amount: '0.1' },
        { openDate: 7, positionSide: 'BOTH', amount: '-0.1' },
        { openDate: 8, positionSide: 'BOTH', amount: '0.1' },
        { openDate: 9, side: 'SHORT', amount: '0.1' },
      ].map((raw) => ({ market: 'BTC_PERP', ...raw })),
    },
    body: bodyOf('collateral-account/positions/history', {
      market: 'BTC_PERP',
      startDate: 5,
      limit: 100,
      endDate: 9,
    }),
    returns: ['short', 'short', 'long', 'short'].map((side) => ({ side, contracts: 0.1 })),
  },
  'the open profit of a position is not what its closed parts have brought': {
    // The pnl of 0 must not be taken for the open profit, which is -168.42.
    call: (exchange) => exchange.fetchPositions(),
    dialogue: {
      'POST /api/v4/collateral-account/positions/open': [
        { positionId: 1, market: 'BTC_PERP', amount: '0.1', pnl: '0', unrealizedPnl: '-168.42' },
      ],
    },
    returns: [{ unrealizedPnl: -168.42 }],
  },
  'the position of another market is not the one asked for': {
    // The result has the symbol that was asked for and no figures; the 5 belongs to ETH.
    call: (exchange) => exchange.fetchPosition(swap),
    dialogue: {
      'POST /api/v4/collateral-account/positions/open': [{ positionId: 1, market: 'ETH_PERP', pnl: '5' }],
    },
    returns: { symbol: swap, id: undefined, unrealizedPnl: undefined },
  },
  'a withdrawal carries tag and network, and has the id that was sent': {
    // The tag argument is undefined, so the parameter fills it and goes out as memo. The answer is
    // an empty list, so the caller's u1 is the only id there is to return.
    call: (exchange) =>
      exchange.withdraw('USDT', 10, 'Taddress', undefined, {
        tag: '7',
        networkCode: 'TRC20',
        uniqueId: 'u1',
      }),
    dialogue: { 'POST /api/v4/main-account/withdraw': reply({ status: 201, body: [] }) },
    body: bodyOf('main-account/withdraw', {
      ticker: 'USDT',
      amount: '10',
      address: 'Taddress',
      uniqueId: 'u1',
      memo: '7',
      network: 'TRC20',
    }),
    returns: { id: 'u1', type: 'withdrawal', currency: 'USDT' },
  },
  'a transfer is known by its hash, and past fundings are timed in seconds': {
    // The record also has a transactionId of 7, which is not the hash and must not become the
    // txid. The funding time is multiplied by 1000.
    call: async (exchange) => [await exchange.fetchDeposits(), await exchange.fetchFundingHistory(swap)],
    dialogue: {
      'POST /api/v4/main-account/history': {
        records: [{ method: 1, transactionHash: 'ab12', transactionId: '7' }],
      },
      'POST /api/v4/collateral-account/funding-history': {
        records: [{ market: 'BTC_PERP', fundingTime: '1699977600', fundingAmount: '-0.5' }],
      },
    },
    returns: [[{ txid: 'ab12' }], [{ timestamp: 1_699_977_600_000, amount: -0.5 }]],
  },
  'funding payments know no dates, so the pages of a whole history are turned': {
    // Payments every eight hours make three a day and 120 in 40 days, so what is older has to be
    // dropped from the pages. The first request has no offset, and the expected body is that of
    // the third, at offset 200 with the nonce two higher.
    call: async (exchange) => {
      const params = { paginate: true };
      const payments = await exchange.fetchFundingHistory(swap, now - 40 * DAY, undefined, params);
      return payments.length;
    },
    dialogue: {
      'POST /api/v4/collateral-account/funding-history': inTurn(
        reply({
          expects: {
            body: bodyOf('collateral-account/funding-history', { market: 'BTC_PERP', limit: 100 }),
          },
          body: fundings(0),
        }),
        fundings(100),
        fundings(200),
      ),
    },
    body: bodyOf('collateral-account/funding-history', {
      nonce: String(now + 2),
      market: 'BTC_PERP',
      limit: 100,
      offset: 200,
    }),
    returns: 120,
  },
  'funding rates come by 100': {
    // The start sent is the second after the cut one, where orders send the cut second itself.
    call: (exchange) => exchange.fetchFundingRateHistory(swap, now - DAY),
    dialogue: {
      [`GET /api/v4/public/funding-history/BTC_PERP?startDate=${daysAgo(1) + 1}&limit=100`]: [],
    },
    returns: [],
  },
  'a deposit is found by its id, and no other one passes for it': {
    // The id goes out under both unique_id and uniqueId, whether it is given as an argument or as
    // parameters. The last two answers hold a deposit with another id and one with none. Neither
    // may be returned, since the caller would take its 9 for the amount of u7; the result is an
    // empty deposit instead.
    call: async (exchange) => [
      await exchange.fetchDeposit('u7', 'BTC'),
      await exchange.fetchDeposit('', 'BTC', { unique_id: 'u7', uniqueId: 'u7' }),
      await exchange.fetchDeposit('u7', 'BTC'),
      await exchange.fetchDeposit('u7', 'BTC'),
    ],
    dialogue: {
      'POST /api/v4/main-account/history': inTurn(
        { records: [{ unique_id: 'u7', method: 1, amount: '7' }] },
        { records: [{ unique_id: 'u7', method: 1, amount: '7' }] },
        { records: [{ unique_id: 'u9', method: 1, amount: '9' }] },
        { records: [{ unique_id: null, method: 1, amount: '9' }] },
      ),
    },
    body: /"unique_id":"u7","uniqueId":"u7"/,
    returns: [
      { id: 'u7', amount: 7 },
      { id: 'u7', amount: 7 },
      { id: undefined, amount: undefined, info: {} },
      { id: undefined, amount: undefined, info: {} },
    ],
  },
  'sub-accounts are called by their alias': {
    // The list may stand under "data" or be the answer itself, and an account without an alias
    // gets its name.
    call: async (exchange) => [await exchange.fetchAccounts(), await exchange.fetchAccounts()],
    dialogue: {
      'POST /api/v4/sub-account/list': inTurn({ limit: 30, data: [{ id: 'a1', alias: 'bot' }] }, [
        { id: 'a2', name: 'own' },
      ]),
    },
    returns: [[{ id: 'a1', name: 'bot' }], [{ id: 'a2', name: 'own' }]],
  },
  'fees are gathered from the keys of a currency and of its networks': {
    // The key "USDT (TRC20)" names a currency and a network. USDT has two networks with different
    // fees, 1 and 5, so it has no fee of its own, while BTC has its fee directly. A fixed fee is
    // no percentage.
    call: (exchange) => exchange.fetchDepositWithdrawFees(),
    dialogue: {
      'GET /api/v4/public/fee': {
        BTC: { withdraw: { fixed: '0.0004' } },
        'USDT (TRC20)': { withdraw: { fixed: '1' } },
        'USDT (ERC20)': { withdraw: { fixed: '5' } },
      },
    },
    returns: {
      BTC: { withdraw: { fee: 0.0004, percentage: false } },
      USDT: { withdraw: { fee: undefined }, networks: { TRC20: { withdraw: { fee: 1 } } } },
    },
  },
  'an account that the exchange does not have does not pass for the main one': refused((exchange) =>
    exchange.fetchBalance({ type: 'earn' }),
  ),
  'money for swaps and margin goes to the collateral account, where their balance is': {
    // Both types must read the same account, and the differing answers, 1 and 2, show that each
    // call makes its own request.
    call: async (exchange) => {
      const balances = [
        await exchange.fetchBalance({ type: 'swap' }),
        await exchange.fetchBalance({ type: 'margin' }),
      ];
      // The transfer has to name the account that "swap" reads above, or the money would not show
      // in that balance. "spot" keeps its name.
      await exchange.transfer('USDT', 1, 'spot', 'swap');
      return balances.map(({ total }) => total);
    },
    dialogue: {
      'POST /api/v4/collateral-account/balance': inTurn({ BTC: 1 }, { BTC: 2 }),
      'POST /api/v4/main-account/transfer': [],
    },
    body: /"from":"spot","to":"collateral"/,
    returns: [{ BTC: 1 }, { BTC: 2 }],
  },
  'the trades of an order are its own, though each names that of the other side': {
    // The dealOrderId belongs to the other side of the trade, so the order comes from the
    // argument. The id is sent as a number, 7, but returned as text, and role 2 means taker.
    call: (exchange) => exchange.fetchOrderTrades('7', spot),
    dialogue: {
      'POST /api/v4/trade-account/order': { records: [{ id: 1, dealOrderId: 3134995325, role: 2 }] },
    },
    body: bodyOf('trade-account/order', { orderId: 7, market: 'BTC_USDT', limit: 100 }),
    returns: [{ id: '1', order: '7', takerOrMaker: 'taker' }],
  },
  'an address tells the network that was asked for': {
    // The answer names no network, so it is taken from the request; without it the caller could
    // not tell which network the address is for.
    call: (exchange) => exchange.fetchDepositAddress('USDT', { network: 'TRC20' }),
    dialogue: { 'POST /api/v4/main-account/address': { account: { address: 'Tabc' }, required: {} } },
    returns: { address: 'Tabc', network: 'TRC20' },
  },
  'an error is told by its first complaint': failing(
    { code: 0, message: 'Validation failed', errors: { amount: ['Amount must be greater than 0'] } },
    new InvalidOrder(),
  ),
  'also where the complaints are its message': failing(
    { success: false, message: { amount: ['Not enough balance'] } },
    new InsufficientFunds(),
  ),
  'too many requests': failing(reply({ status: 429, body: 'slow down' }), new DDoSProtection()),
  'a refusal of an unknown form is no proof of a transfer': failing(
    reply({ status: 412, body: { reason: 'no' } }),
    new ExchangeError(),
  ),
});
