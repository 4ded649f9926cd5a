/*
 * Runs the zebpay adapter through scripted conversations over two APIs, spot under v2 and futures
 * under v1, where the market's symbol or a type parameter picks the side. Each case names a call,
 * the answers it gets and the result or error expected; where one request repeats, inTurn hands
 * out its answers in sequence, so the order of the awaited calls matters. The first group loads
 * markets itself, the second receives them. The helpers above the groups build signatures,
 * envelopes, positions and candles from the harness's shared clock value.
 */
import { createHmac } from 'node:crypto';
import {
  ArgumentsRequired,
  BadResponse,
  DDoSProtection,
  ExchangeError,
  InsufficientFunds,
  NotSupported,
  OrderNotFound,
} from '../../../marlix/base/errors.ts';
import type { Dict } from '../../../marlix/base/records.ts';
import { zebpay } from '../../../marlix/exchanges/zebpay/index.ts';
import { inTurn, now, reply, testAdapter } from '../harness.ts';

const credentials = { apiKey: 'key', secret: 'secret' };
/**
 * The signed text is the query string for the balance request and the JSON body for the swap
 * cancel.
 */
const signed = (text: string) => ({
  'x-auth-apikey': 'key',
  'x-auth-signature': createHmac('sha256', 'secret').update(text).digest('hex'),
});
const ok = (data: unknown) => ({ statusCode: 200, statusDescription: 'OK', data });
const timestamp = String(now);

const [spot, swap] = ['BTC/INR', 'BTC/INR:INR'];
/**
 * The ids differ by the hyphen alone, so a request with the wrong one would name the other kind of
 * market.
 */
const markets = [
  { id: 'BTC-INR', symbol: spot },
  { id: 'BTCINR', symbol: swap },
];
const pair = { baseAsset: 'BTC', quoteAsset: 'INR', lotSz: '0.001' };

testAdapter(zebpay, credentials, undefined, {
  'a balance loads currencies and the markets of both hosts': {
    // Taker 0.1 is a percentage and becomes 0.001, and quantityPrecision 2 becomes a step of 0.01
    // that outranks lotSz. The BTC chain lacks withdrawals and is inactive, yet the currency is
    // active, since deposits and withdrawals are each open on some chain. The flag may arrive as
    // the text 'true'.
    call: async (exchange) => [await exchange.fetchBalance(), exchange.markets, exchange.currencies],
    dialogue: {
      'GET /api/v2/ex/currencies': ok([
        {
          currency: 'BTC',
          precision: 8,
          chains: [
            { chainId: 'BTC', isDepositEnabled: true, withdrawalFee: '2' },
            { chainId: 'BEP20', isWithdrawEnabled: 'true', withdrawalFee: '1' },
          ],
        },
      ]),
      'GET https://api.zebpay.com/api/v2/ex/exchangeInfo': ok({ symbols: [{ ...pair, symbol: 'BTC-INR' }] }),
      'GET https://futuresbe.zebpay.com/api/v1/market/markets': ok({
        symbols: [{ ...pair, symbol: 'BTCINR', status: 'Open', quantityPrecision: 2, takerFee: 0.1 }],
      }),
      [`GET /api/v2/account/balance?timestamp=${now}`]: ok([{ currency: 'BTC', total: '3', free: '2' }]),
    },
    headers: signed(`timestamp=${now}`),
    returns: [
      { BTC: { free: 2, used: 1, total: 3 } },
      {
        [spot]: { precision: { amount: 0.001 } },
        [swap]: { linear: true, settle: 'INR', active: true, taker: 0.001, precision: { amount: 0.01 } },
      },
      { BTC: { active: true, fee: 1, networks: { BTC: { active: false } } } },
    ],
  },
});

/**
 * Ids follow the position in the list: positions('CLOSED', 'OPEN') makes p0 closed and p1 open.
 */
const positions = (...statuses: string[]) => ({
  'GET /api/v1/trade/positions?*': ok(
    statuses.map((status, index) => ({ id: `p${index}`, symbol: 'BTCINR', status })),
  ),
});
const hour = 3_600_000;
/** The opening of a candle so many hours ago. */
const opened = (hours: number) => (Math.floor(now / hour) - hours) * hour;
/**
 * Pairs the terms a request must carry with the rows it gets back, each row closing one
 * millisecond before the next hour.
 */
const candles = (terms: Dict, ...times: number[]) =>
  reply({
    expects: { body: { symbol: 'BTCINR', timeframe: '1h', ...terms } },
    body: ok(times.map((time) => [time, '1', '4', '1', '2', '7', time + hour - 1])),
  });
/**
 * Written out as text because the signature covers the exact characters, including key order and
 * the quoted timestamp.
 */
const swapCancel = `{"clientOrderId":"c1","symbol":"BTCINR","timestamp":"${now}"}`;

testAdapter(zebpay, credentials, markets, {
  'a spot market order is sized by its cost': {
    // The amount of 1 does not appear in the body: quoteOrderAmount replaces it, with 100.009 cut
    // to '100'.
    call: (exchange) =>
      exchange.createOrder(spot, 'market', 'sell', 1, undefined, { cost: 100.009, clientOrderId: 'c1' }),
    dialogue: { 'POST /api/v2/ex/orders': ok({ orderId: 7 }) },
    body: {
      symbol: 'BTC-INR',
      side: 'SELL',
      type: 'MARKET',
      clientOrderId: 'c1',
      timeInForce: 'GTC',
      quoteOrderAmount: '100',
      timestamp,
    },
    returns: { id: '7', symbol: spot },
  },
  'a spot order that waits for its stop does not fill at once': {
    // 90 is the trigger and 89 the limit price. The type is STOP_LIMIT on the wire but reads back
    // as the unified limit.
    call: (exchange) =>
      exchange.createOrder(spot, 'limit', 'sell', 1, 89, { stopLossPrice: 90, clientOrderId: 'c1' }),
    dialogue: { 'POST /api/v2/ex/orders': ok({ orderId: 7, type: 'STOP_LIMIT' }) },
    body: {
      symbol: 'BTC-INR',
      side: 'SELL',
      type: 'STOP_LIMIT',
      clientOrderId: 'c1',
      timeInForce: 'GTC',
      stopLossPrice: '90',
      amount: '1',
      price: '89',
      timestamp,
    },
    returns: { type: 'limit' },
  },
  'the exits of a swap go out rounded, as numbers, for its one open position': {
    // The positions are fetched first to find positionId: p0 is closed, so p1 is taken. Unlike
    // spot, amounts and prices are sent as JSON numbers, and 90.004 is rounded to 90.
    call: (exchange) =>
      exchange.createOrder(swap, 'market', 'sell', 1, undefined, {
        stopLossPrice: 90.004,
        takeProfitPrice: 110,
      }),
    dialogue: {
      ...positions('CLOSED', 'OPEN'),
      'POST /api/v1/trade/order/addTPSL': ok({ clientOrderId: 'c1' }),
    },
    body: {
      symbol: 'BTCINR',
      side: 'SELL',
      formType: 'ORDER_FORM',
      amount: 1,
      marginAsset: 'INR',
      takeProfitPrice: 110,
      stopLossPrice: 90,
      positionId: 'p1',
      timestamp,
    },
    returns: { id: 'c1' },
  },
  'a position that was closed is not held any more': {
    // Both calls get the same two rows. Without a status the closed one is dropped; with a status
    // from the caller the rows are returned as they came.
    call: async (exchange) => [
      await exchange.fetchPositions(),
      await exchange.fetchPositions(undefined, { status: 'CLOSED' }),
    ],
    dialogue: {
      'GET /api/v1/trade/positions?*': ok([
        { id: 'p1', symbol: 'BTCINR', side: 'buy', status: 'OPEN' },
        { id: 'p2', symbol: 'BTCINR', side: 'sell', status: 'CLOSED' },
      ]),
    },
    returns: [[{ side: 'long' }], [{ side: 'long' }, { side: 'short' }]],
  },
  'of two open positions none is closed by chance': {
    // No close request is in the dialogue: the call must stop after reading the positions and ask
    // which one is meant.
    call: (exchange) => exchange.closePosition(swap),
    dialogue: positions('OPEN', 'OPEN'),
    throws: new ArgumentsRequired(),
  },
  'a swap order is cancelled by its client id, in a signed body': {
    // For a swap, cancelOrder treats its id as the client id, so both calls produce the same
    // signed body.
    call: async (exchange) => [
      await exchange.cancelOrderWithClientOrderId('c1', swap),
      await exchange.cancelOrder('c1', swap),
    ],
    dialogue: { 'DELETE /api/v1/trade/order': ok({ clientOrderId: 'c1', status: 'CANCELED' }) },
    body: swapCancel,
    headers: signed(swapCancel),
    returns: [{ status: 'canceled', symbol: swap }, { id: 'c1' }],
  },
  'a spot order is not': {
    call: (exchange) => exchange.cancelOrderWithClientOrderId('c1', spot),
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  'the orders of one market cannot be cancelled alone': {
    call: (exchange) => exchange.cancelAllOrders(spot),
    dialogue: {},
    throws: new NotSupported(),
  },
  'every cancelled order is told, and an empty answer is no cancel': {
    // An empty list is a valid answer, meaning nothing was cancelled; an answer without a list
    // must raise BadResponse rather than pass for that.
    call: async (exchange) => [
      await exchange.cancelAllOrders(),
      await exchange.cancelAllOrders(),
      await exchange.cancelAllOrders().catch((error) => error.constructor),
    ],
    dialogue: {
      'DELETE /api/v2/ex/orders/cancelAll?*': inTurn(ok([{ orderId: 1 }, { orderId: 2 }]), ok([]), ''),
    },
    returns: [[{ id: '1' }, { id: '2' }], [], BadResponse],
  },
  'spot knows no time in force but one': {
    call: (exchange) => exchange.createOrder(spot, 'limit', 'buy', 1, 100, { timeInForce: 'IOC' }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'a limit order on spot is not sent without its price': {
    call: (exchange) => exchange.createOrder(spot, 'limit', 'buy', 1),
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  'of the trades of all swaps those of the symbol are left, each with its order': {
    // The second trade belongs to a market that is not loaded; it must be filtered out without
    // failing the call.
    call: (exchange) => exchange.fetchMyTrades(swap),
    dialogue: {
      'GET /api/v1/trade/history?*': ok({
        items: [
          { id: 't1', order: 'o1', symbol: 'BTCINR' },
          { id: 't2', order: 'o2', symbol: 'GONEINR' },
        ],
      }),
    },
    returns: [{ id: 't1', order: 'o1' }],
  },
  'spot candles come by minutes, within a range, and may be timed in seconds': {
    // 4h is sent as 240 minutes. The second row's 1800000000 is in seconds and is scaled to
    // milliseconds, while the first row already has them and stays unchanged.
    call: (exchange) => exchange.fetchOHLCV(spot, '4h', now - 9, undefined, { until: 1800000000000 }),
    dialogue: {
      [`GET /api/v2/market/klines?symbol=BTC-INR&interval=240&startTime=${now - 9}&endTime=1800000000000`]:
        ok([
          [now - 5, '1', '4', '1', '2', '7'],
          [1800000000, '2', '4', '1', '2', '7'],
        ]),
    },
    returns: [
      [now - 5, 1, 4, 1, 2, 7],
      [1800000000000, 2, 4, 1, 2, 7],
    ],
  },
  'a whole history of them needs no end': {
    // Paging starts one millisecond before since, and the missing end is filled with the current
    // time.
    call: (exchange) => exchange.fetchOHLCV(spot, '4h', now - 9, undefined, { paginate: true }),
    dialogue: {
      [`GET /api/v2/market/klines?symbol=BTC-INR&interval=240&startTime=${now - 10}&endTime=${now}`]: ok([]),
    },
    returns: [],
  },
  'candles of swaps are asked for as the exchange takes it, and cut to what is wanted': {
    // Requests are bounded, then the answer is trimmed. A limit of 2 is sent as 5 and 1000 as 500;
    // a since in the future is sent as now - 10000, and 0 as 1e12. Hence the rows need cutting to
    // the range the caller gave.
    call: async (exchange) => {
      const timesOf = async (since?: number, limit?: number, params?: Dict) =>
        (await exchange.fetchOHLCV(swap, '1h', since, limit, params)).map(([time]) => time);
      // These six calls use up the six answers below in order. With since, the first two of five
      // candles are kept (9 and 8 hours ago); with until alone, the last two (6 and 5). The fourth
      // drops a candle older than since, the fifth one later than until.
      return [
        await timesOf(),
        await timesOf(opened(9), 2),
        await timesOf(undefined, 2, { until: opened(5) }),
        await timesOf(now + hour, 1000),
        await timesOf(0, undefined, { until: now - 9000 }),
        await timesOf(opened(9), undefined, { paginate: true }),
      ];
    },
    dialogue: {
      'POST /api/v1/market/klines': inTurn(
        candles({ limit: 100 }, opened(0)),
        candles({ limit: 5, since: opened(9) }, ...[9, 8, 7, 6, 5].map(opened)),
        candles({ limit: 5, since: opened(10) + 1, until: opened(5) }, ...[9, 8, 7, 6, 5].map(opened)),
        candles({ limit: 500, since: now - 10_000 }, opened(0)),
        candles({ limit: 100, since: 1e12 }, opened(0), now - 8000),
        candles({ limit: 100, since: opened(9) - 1 }),
      ),
    },
    returns: [[opened(0)], [opened(9), opened(8)], [opened(6), opened(5)], [], [opened(0)], []],
  },
  'more own trades than were asked for come whole': {
    // The 150 trades have distinct ids and times, so neither a default page size nor the removal
    // of duplicates may shorten the result.
    call: async (exchange) =>
      (await exchange.fetchMyTrades(swap, 1000, undefined, { paginate: true })).length,
    dialogue: {
      'GET /api/v1/trade/history?*': ok({
        items: Array.from({ length: 150 }, (_, id) => ({ id, symbol: 'BTCINR', timestamp: now - id })),
      }),
    },
    returns: 150,
  },
  'the futures wallet may be keyed by currency, and open swap orders may stand under items': {
    // Used is 100 - 60 = 40. Remaining is worked out as 2 - 0.5 = 1.5, overriding the 0 in the
    // answer.
    call: async (exchange) => [
      await exchange.fetchBalance({ type: 'swap' }),
      await exchange.fetchOpenOrders(swap),
    ],
    dialogue: {
      'GET /api/v1/wallet/balance?*': ok({ INR: { total: 100, free: 60 } }),
      'GET /api/v1/trade/order/open-orders?*': ok({
        items: [
          {
            clientOrderId: 'c1',
            side: 'BUY',
            status: 'PARTIALLY_FILLED',
            amount: 2,
            filled: 0.5,
            remaining: 0,
          },
        ],
      }),
    },
    returns: [{ INR: { used: 40 } }, [{ id: 'c1', side: 'buy', status: 'open', remaining: 1.5 }]],
  },
  'a margin change names the unified symbol': {
    // Symbol and amount come from the call, so the result says 50 although the answer says 49.
    call: (exchange) => exchange.reduceMargin(swap, 50, { positionId: 'p1' }),
    dialogue: { 'POST /api/v1/trade/reduceMargin': ok({ amount: 49, code: 'INR', status: 'ok' }) },
    returns: { symbol: swap, amount: 50, direction: 'out' },
  },
  'the trades of an order are its fills': {
    // Cost uses the fill's own price, 2 × 99 = 198, not the order's 100. Side and symbol are
    // inherited from the order around the fills.
    call: (exchange) => exchange.fetchOrderTrades('7'),
    dialogue: {
      'GET /api/v2/ex/order/fills?*': ok({
        orderId: 7,
        symbol: 'BTC-INR',
        side: 'BUY',
        price: '100',
        fills: [
          { amount: '2', price: '99', totalFees: '1', feeCurrency: 'INR', createdAt: 5, isMaker: false },
        ],
      }),
    },
    returns: [
      {
        order: '7',
        symbol: spot,
        side: 'buy',
        cost: 198,
        timestamp: 5,
        takerOrMaker: 'taker',
        fee: { cost: 1, currency: 'INR' },
      },
    ],
  },
  'only spot tells fee rates in percent': {
    // Spot's '0.10' is divided by 100, while the swap's 0.001 is kept as it is, even though both
    // answers set percentage.
    call: async (exchange) => [await exchange.fetchTradingFee(spot), await exchange.fetchTradingFee(swap)],
    dialogue: {
      'GET /api/v2/ex/tradefee?*': ok({ makerFeeRate: '0.10', percentage: true }),
      'GET /api/v1/exchange/tradefee?*': ok([{ makerFee: 0.001, percentage: true }]),
    },
    returns: [{ maker: 0.001 }, { maker: 0.001 }],
  },
  'a refused spot order is no failure of the exchange': {
    // Code 3000 in the body decides the class, ahead of the HTTP status 400.
    call: (exchange) => exchange.createOrder(spot, 'limit', 'buy', 1, 100),
    dialogue: { 'POST /api/v2/ex/orders': reply({ status: 400, body: { code: 3000, message: 'no' } }) },
    throws: new InsufficientFunds('zebpay no'),
  },
  'a failure that no table knows is still one': {
    call: async (exchange) => {
      // Catching inside the helper lets five failures be compared in one result. A known code or
      // status picks its own class (3013, 418); the others, including a 422 told just in the body,
      // end as ExchangeError.
      const ask = () => exchange.setLeverage(5, swap).catch((error) => error.constructor);
      return [await ask(), await ask(), await ask(), await ask(), await ask()];
    },
    dialogue: {
      'POST /api/v1/trade/update/userLeverage': inTurn(
        { code: 3013, msg: 'gone' },
        { statusCode: 422, statusDescription: 'no' },
        reply({ status: 418, body: { msg: 'no' } }),
        reply({ status: 402, body: { msg: 'no' } }),
        reply({ status: 400, body: { msg: 'no' } }),
      ),
    },
    returns: [OrderNotFound, ExchangeError, DDoSProtection, ExchangeError, ExchangeError],
  },
});
