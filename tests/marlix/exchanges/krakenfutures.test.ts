/*
 * Checks what the futures adapter sends and how it reads the answers. Two tables of cases go
 * through testAdapter: the first leaves the markets to a scripted instruments answer, the second
 * is given a linear and an inverse one. A case pairs a call with the requests it may make and
 * their answers; an empty dialogue means that the call has to fail before it sends anything. The
 * last test replaces fetch and the clock to measure when queued requests leave.
 */
import { createHash, createHmac } from 'node:crypto';
import { afterEach, expect, test, vi } from 'vitest';
import {
  ArgumentsRequired,
  BadRequest,
  InvalidOrder,
  NotSupported,
  OrderImmediatelyFillable,
  OrderNotFound,
} from '../../../marlix/base/errors.ts';
import { krakenfutures } from '../../../marlix/exchanges/krakenfutures/index.ts';
import { now, testAdapter } from '../harness.ts';

const key = Buffer.from('a secret of some length');
/**
 * The adapter gets the secret in base64, but signed() uses the raw bytes, so it has to decode
 * first.
 */
const credentials = { apiKey: 'key', secret: key.toString('base64') };
const linear = 'BTC/USD:USD';
const inverse = 'BTC/USD:BTC';
const markets = [
  { id: 'PF_XBTUSD', symbol: linear, info: { type: 'flexible_futures' } },
  { id: 'PI_XBTUSD', symbol: inverse },
];

const api = '/derivatives/api/v3';
/**
 * The text is the query or body directly followed by the path, without the leading /derivatives.
 * Its SHA-256 enters the HMAC as raw bytes; a hex digest would give another signature.
 */
const signed = (text: string) => ({
  apikey: 'key',
  authent: createHmac('sha512', key).update(createHash('sha256').update(text).digest()).digest('base64'),
});

const immediateOrder = 'symbol=PI_XBTUSD&side=buy&size=200&orderType=ioc&limitPrice=110';
/**
 * The order as it stood before an execution. filled is 0 even for the second one, so the
 * executions themselves have to be summed.
 */
const prior = { orderId: 'o1', symbol: 'PI_XBTUSD', side: 'buy', type: 'ioc', quantity: 200, filled: 0 };
const execution = (executionId: string, price: number, amount: number) => ({
  type: 'EXECUTION',
  executionId,
  price,
  amount,
  orderPriorExecution: { ...prior, timestamp: '2025-01-01T00:00:00.000Z' },
});
/**
 * The body is signed as encoded text, so another order of the keys would change the signature. The
 * tags number the orders from 1 as they were passed.
 */
const batch = `json=${encodeURIComponent(
  '{"batchOrder":[{"symbol":"PF_XBTUSD","side":"sell","size":"1","triggerSignal":"last","stopPrice":"120","reduceOnly":true,"orderType":"take_profit","order_tag":"1","order":"send"},{"symbol":"PF_XBTUSD","side":"buy","size":"1","orderType":"post","limitPrice":"90","order_tag":"2","order":"send"}]}',
)}`;

/** 130 fills, the newest first. The 30th and the 31st happened at once. */
const timeOfFill = (id: number) => new Date(1_700_000_000_000 + (id > 30 ? id - 1 : id) * 1000).toISOString();
/**
 * Ids run from 130 down to 1, and ids 39 to 1 belong to the linear market. A first page of 100
 * ends with id 31, between the two fills of one moment.
 */
const fills = Array.from({ length: 130 }, (_, index) => ({
  fill_id: String(130 - index),
  symbol: index > 90 ? 'PF_XBTUSD' : 'PI_XBTUSD',
  size: 1,
  price: 100,
  fillTime: timeOfFill(130 - index),
}));
const all = { paginate: true };

const pastOrder = (uid: string, filled: string) => ({
  uid,
  tradeable: 'PF_XBTUSD',
  quantity: '2',
  filled,
  timestamp: 5,
});
/**
 * Only two of these are closed: one placed with all of its 2 filled, and one updated for
 * full_fill. The first two belong to neither closed nor cancelled orders.
 */
const history = {
  elements: [
    { event: { OrderPlaced: { order: pastOrder('resting', '0') } } },
    { event: { OrderPlaced: { order: pastOrder('partly', '1') } } },
    { event: { OrderPlaced: { order: pastOrder('at once', '2') } } },
    { event: { OrderUpdated: { reason: 'full_fill', newOrder: pastOrder('later', '2') } } },
    { event: { OrderCancelled: { order: { ...pastOrder('gone', '0.5'), limitPrice: '90' } } } },
  ],
};

testAdapter(krakenfutures, credentials, undefined, {
  'swaps, futures and indices are told apart, and collateral without a market can be transferred': {
    // The markets are spread in after both transfers have been awaited. Digits of precision turn
    // into steps: 4 gives 0.0001, and -3 gives 1000, so amounts go in thousands.
    call: async (exchange) => ({
      transfer: await exchange.transfer('USDT', 5, 'main', 'multiCollateral'),
      toSpot: await exchange.transferOut('USDT', 5),
      ...exchange.markets,
    }),
    dialogue: {
      [`GET ${api}/instruments`]: {
        instruments: [
          { symbol: 'PF_XBTUSD', type: 'flexible_futures', contractValueTradePrecision: 4, tickSize: 1 },
          { symbol: 'PF_PEPEUSD', type: 'flexible_futures', contractValueTradePrecision: -3 },
          {
            symbol: 'FI_XBTUSD_250328',
            type: 'futures_inverse',
            lastTradingTime: '2025-03-28T16:00:00.000Z',
          },
          { symbol: 'in_xbtusd', type: 'spot index' },
        ],
      },
      [`POST ${api}/transfer?amount=5&fromAccount=cash&toAccount=flex&unit=usdt`]: { result: 'success' },
      [`POST ${api}/transfer?amount=5&fromAccount=cash&toAccount=spot&unit=usdt`]: { result: 'success' },
    },
    returns: {
      transfer: { status: 'ok', currency: 'USDT', amount: 5, fromAccount: 'main' },
      toSpot: { status: 'ok', toAccount: 'spot' },
      [linear]: { swap: true, linear: true, precision: { amount: 0.0001, price: 1 } },
      'PEPE/USD:USD': { precision: { amount: 1000 } },
      'BTC/USD:BTC-250328': { future: true, inverse: true, settleId: 'XBT' },
      in_xbtusd: { type: 'index', spot: false, linear: undefined },
    },
  },
});

testAdapter(krakenfutures, credentials, markets, {
  'the value of a margin account counts for its own currency alone': {
    // The symbol selects the account fi_xbtusd, although the id of the market begins with PI. For
    // XBT the total is pv, 3.5, and not the balance of 3; free is af, 1, and used is the
    // difference, 2.5.
    call: (exchange) => exchange.fetchBalance({ type: 'margin', symbol: inverse }),
    dialogue: {
      [`GET ${api}/accounts`]: {
        accounts: {
          fi_xbtusd: {
            type: 'marginAccount',
            currency: 'xbt',
            balances: { xbt: 3, xrp: 0, FI_XBTUSD_250328: 50 },
            auxiliary: { af: 1, pv: 3.5 },
          },
        },
      },
    },
    headers: signed('/api/v3/accounts'),
    returns: { BTC: { free: 1, used: 2.5, total: 3.5 }, XRP: { total: 0 } },
  },
  'an immediate order on an inverse market is filled by its executions': {
    // The answer says placed, yet the order is closed, for its executions add up to 150 + 50 =
    // 200. The average is weighted by amount: (150 * 100 + 50 * 104) / 200 = 101. Cost is in
    // coins: 150 / 100 = 1.5.
    call: (exchange) => exchange.createOrder(inverse, 'limit', 'buy', 200, 110, { timeInForce: 'IOC' }),
    dialogue: {
      [`POST ${api}/sendorder?${immediateOrder}`]: {
        sendStatus: {
          order_id: 'o1',
          status: 'placed',
          orderEvents: [execution('e1', 100, 150), execution('e2', 104, 50)],
        },
      },
    },
    headers: signed(`${immediateOrder}/api/v3/sendorder`),
    returns: {
      id: 'o1',
      timestamp: Date.UTC(2025, 0, 1),
      status: 'closed',
      filled: 200,
      remaining: 0,
      average: 101,
      trades: [{ amount: 150, cost: 1.5 }, { amount: 50 }],
    },
  },
  'what it leaves does not rest': {
    call: (exchange) => exchange.createOrder(inverse, 'market', 'buy', 200),
    dialogue: {
      [`POST ${api}/sendorder?*`]: {
        sendStatus: { order_id: 'o1', status: 'partiallyFilled', orderEvents: [execution('e1', 100, 150)] },
      },
    },
    returns: { status: 'canceled', filled: 150, remaining: 50 },
  },
  'a stop at the market does not become a stop with a limit by its price': {
    // Passing the price of 100 on would add a limit to the stop, so the call is refused before any
    // request.
    call: (exchange) => exchange.createOrder(linear, 'market', 'sell', 1, 100, { stopLossPrice: 90 }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'nor does an immediate limit order go out without its price': {
    call: (exchange) => exchange.createOrder(linear, 'limit', 'buy', 1, undefined, { timeInForce: 'IOC' }),
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  'what is to be filled wholly or not at all has a type of its own': {
    // On the way out fok replaces the order type; on the way back the fok of the PLACE event has
    // to be split into type limit and timeInForce fok.
    call: (exchange) => exchange.createOrder(linear, 'limit', 'buy', 1, 100, { timeInForce: 'FOK' }),
    dialogue: {
      [`POST ${api}/sendorder?symbol=PF_XBTUSD&side=buy&size=1&orderType=fok&limitPrice=100`]: {
        sendStatus: {
          order_id: 'o1',
          status: 'placed',
          orderEvents: [{ type: 'PLACE', order: { type: 'fok', limitPrice: 100 } }],
        },
      },
    },
    returns: { id: 'o1', type: 'limit', timeInForce: 'fok' },
  },
  'and cannot wait, for it would be filled at once': {
    // orderType holds a single word. A trigger needs it for stp or take_profit, so there is no
    // room left for fok.
    call: (exchange) =>
      exchange.createOrder(linear, 'limit', 'buy', 1, 100, { timeInForce: 'FOK', triggerPrice: 95 }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'a refusal inside a successful answer raises': {
    // The outer result reads success, so the status of the order itself decides. The message names
    // createOrder because createPostOnlyOrder goes through it.
    call: (exchange) => exchange.createPostOnlyOrder(linear, 'limit', 'buy', 1, 100),
    dialogue: {
      [`POST ${api}/sendorder?*`]: { result: 'success', sendStatus: { status: 'postWouldExecute' } },
    },
    throws: new OrderImmediatelyFillable('krakenfutures: createOrder failed due to postWouldExecute'),
  },
  'an order that waits for a price from the other side is no stop, and may open a position': {
    // A sell that triggers on a rising price goes out as take_profit. Unlike stopLossPrice and
    // takeProfitPrice, a plain triggerPrice adds no reduceOnly, which would keep it from opening a
    // position.
    call: (exchange) =>
      exchange.createOrder(linear, 'limit', 'sell', 1, 119, {
        triggerPrice: 120,
        triggerDirection: 'ascending',
      }),
    dialogue: {
      [`POST ${api}/sendorder?symbol=PF_XBTUSD&side=sell&size=1&triggerSignal=last&stopPrice=120&orderType=take_profit&limitPrice=119`]:
        { sendStatus: { order_id: 'o1', status: 'placed' } },
    },
    returns: { id: 'o1' },
  },
  'so does one in a word that is not known': {
    // An unknown status counts as a refusal, even though the answer carries an order_id.
    call: (exchange) =>
      exchange.createOrder(linear, 'market', 'sell', 1, undefined, {
        stopLossPrice: 90,
        triggerPriceType: 'mark',
      }),
    dialogue: {
      [`POST ${api}/sendorder?symbol=PF_XBTUSD&side=sell&size=1&triggerSignal=mark&stopPrice=90&reduceOnly=true&orderType=stp`]:
        { sendStatus: { order_id: 'o1', status: 'newWord', orderEvents: [{ type: 'REJECT', uid: 'o1' }] } },
    },
    throws: new InvalidOrder('krakenfutures: createOrder failed due to newWord'),
  },
  'so does the cancel of an order that was filled': {
    call: (exchange) => exchange.cancelOrder('o1'),
    dialogue: { [`POST ${api}/cancelorder?order_id=o1`]: { cancelStatus: { status: 'filled' } } },
    throws: new OrderNotFound(),
  },
  'an edit names the size of the whole order': {
    // qtyMode=ABSOLUTE makes 10 the total of the order, not just the part still open.
    call: (exchange) => exchange.editOrder('o1', linear, 'limit', 'buy', 10, 95),
    dialogue: {
      [`POST ${api}/editorder?orderId=o1&size=10&qtyMode=ABSOLUTE&limitPrice=95`]: {
        editStatus: { status: 'edited', orderId: 'o1' },
      },
    },
    returns: { id: 'o1', status: 'open' },
  },
  'an order can be cancelled by its client id': {
    call: (exchange) => exchange.cancelOrder('', linear, { clientOrderId: 'c1' }),
    dialogue: {
      [`POST ${api}/cancelorder?cliOrdId=c1`]: { cancelStatus: { status: 'cancelled', order_id: 'o1' } },
    },
    returns: { id: 'o1', status: 'canceled' },
  },
  'a funding in coins grows with the price of the coin, one in dollars shrinks': {
    // The quoted funding is an amount, and the mark price turns it into a rate. In coins it is
    // multiplied: -0.000001 * 20000 = -0.02. In dollars it is divided: 2 / 20000 = 0.0001.
    call: (exchange) => exchange.fetchFundingRates(),
    dialogue: {
      [`GET ${api}/tickers`]: {
        tickers: [
          { symbol: 'PI_XBTUSD', markPrice: 20_000, fundingRate: -0.000001 },
          { symbol: 'PF_XBTUSD', markPrice: 20_000, fundingRate: 2 },
        ],
      },
    },
    returns: { [inverse]: { fundingRate: -0.02 }, [linear]: { fundingRate: 0.0001 } },
  },
  'the leverage is that of the market': {
    call: (exchange) => exchange.fetchLeverage(linear),
    dialogue: {
      [`GET ${api}/leveragepreferences?symbol=PF_XBTUSD`]: {
        leveragePreferences: [
          { symbol: 'PF_ETHUSD', maxLeverage: 10 },
          { symbol: 'PF_XBTUSD', maxLeverage: 3 },
        ],
      },
    },
    returns: { symbol: linear, longLeverage: 3 },
  },
  'a leverage would make the margin isolated, and is not set for cross margin': {
    call: (exchange) => exchange.setLeverage(5, linear, { marginMode: 'cross' }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'nor where cross margin is the usual mode of the settings': {
    settings: { options: { defaultMarginMode: 'cross' } },
    // No parameter names the mode here, so the default from the settings has to block the call as
    // well.
    call: (exchange) => exchange.setLeverage(5, linear),
    dialogue: {},
    throws: new NotSupported(),
  },
  'a batch is signed as its body, and tells by their tags what became of its orders': {
    // The answers come in reverse, and order_tag puts them back in the order of the call. A
    // refusal does not raise as it does for a single order, since that would hide the id of the
    // one placed.
    call: (exchange) =>
      exchange.createOrders([
        { symbol: linear, type: 'market', side: 'sell', amount: 1, params: { takeProfitPrice: 120 } },
        { symbol: linear, type: 'limit', side: 'buy', amount: 1, price: 90, params: { postOnly: true } },
      ]),
    dialogue: {
      [`POST ${api}/batchorder`]: {
        batchStatus: [
          { status: 'postWouldExecute', order_tag: '2', cliOrdId: 'c2', orderEvents: [] },
          { status: 'placed', order_tag: '1', order_id: 'o1' },
        ],
      },
    },
    body: batch,
    headers: signed(`${batch}/api/v3/batchorder`),
    returns: [
      { id: 'o1', status: 'open' },
      { clientOrderId: 'c2', status: 'rejected' },
    ],
  },
  'so does a batch of cancels, by the ids': {
    // These answers carry no tags, so order_id matches them to the ids passed; notFound becomes
    // rejected and does not raise.
    call: (exchange) => exchange.cancelOrders(['o1', 'o2']),
    dialogue: {
      [`POST ${api}/batchorder`]: {
        batchStatus: [
          { status: 'notFound', order_id: 'o2', orderEvents: [] },
          { status: 'cancelled', order_id: 'o1' },
        ],
      },
    },
    returns: [
      { id: 'o1', status: 'canceled' },
      { id: 'o2', status: 'rejected' },
    ],
  },
  'a short countdown does not switch the timer off': {
    // The timeout is in whole seconds, so 500 ms is rounded up; rounding down would send 0.
    call: (exchange) => exchange.cancelAllOrdersAfter(500),
    dialogue: { [`POST ${api}/cancelallordersafter?timeout=1`]: { result: 'success' } },
  },
  'only what is fully filled is closed': {
    // The limit of 2 is not sent, because the history mixes in orders that are filtered out
    // afterwards, and a limited page could miss closed ones.
    call: (exchange) => exchange.fetchClosedOrders(linear, undefined, 2),
    dialogue: { 'GET /api/history/v2/orders?tradeable=PF_XBTUSD': history },
    headers: signed('tradeable=PF_XBTUSD/api/history/v2/orders'),
    returns: [{ id: 'at once', status: 'closed' }, { id: 'later' }],
  },
  'an order that was merely placed is not cancelled': {
    call: (exchange) => exchange.fetchCanceledOrders(linear, 5, undefined, { until: 9 }),
    dialogue: {
      'GET /api/history/v2/orders?tradeable=PF_XBTUSD&since=5&sort=asc&before=9': history,
    },
    returns: [{ id: 'gone', status: 'canceled', timestamp: 5, price: 90, remaining: 1.5 }],
  },
  'the fills of other markets are left out, and an inverse fee is in the coin': {
    // The request names no market, so the answer is filtered, whatever the case of its symbols.
    // Cost is 200 / 100 = 2 coins, and the fee is 0.05% of it.
    call: (exchange) => exchange.fetchMyTrades(inverse),
    dialogue: {
      [`GET ${api}/fills`]: {
        fills: [
          { fill_id: 'f1', symbol: 'pi_xbtusd', size: 200, price: 100, fillType: 'taker' },
          { fill_id: 'f2', symbol: 'FI_XBTUSD_240329', size: 1, price: 100 },
        ],
      },
    },
    returns: [{ id: 'f1', amount: 200, cost: 2, fee: { cost: 0.001, currency: 'BTC' } }],
  },
  'nobody knows the cost of an inverse contract that is no longer listed; others count coins': {
    // None of these contracts is among the given markets, so the prefix decides: FI leaves the
    // cost undefined, FF gives 2 * 50000 = 100000.
    call: (exchange) => exchange.fetchMyTrades(),
    dialogue: {
      [`GET ${api}/fills`]: {
        fills: ['FI_XBTUSD_231027', 'fi_xbtusd_231027', 'FF_XBTUSD_231027'].map((symbol, fill_id) => ({
          fill_id,
          symbol,
          size: 2,
          price: 50000,
          fillType: 'taker',
        })),
      },
    },
    returns: [{ amount: 2, cost: undefined }, { cost: undefined }, { cost: 100_000 }],
  },
  'a history of fills is read back through those of all markets, and none of a moment is lost': {
    // The first page ends with fill 31 at 22:13:50.000. The next asks from one millisecond later,
    // so that fill 30 of the same moment is not skipped; fill 31 then comes twice and is kept
    // once. The two tie in time and stay as they arrived.
    call: async (exchange) =>
      (await exchange.fetchMyTrades(linear, Date.parse(timeOfFill(29)), undefined, all)).map(({ id }) => id),
    dialogue: {
      [`GET ${api}/fills`]: { fills: fills.slice(0, 100) },
      [`GET ${api}/fills?lastFillTime=2023-11-14T22%3A13%3A50.001Z`]: { fills: fills.slice(99) },
    },
    returns: ['29', '31', '30', '32', '33', '34', '35', '36', '37', '38', '39'],
  },
  'a history of fills ends where a page shows that the others are older': {
    // The full page already reaches back past the start, so no second request may follow.
    call: (exchange) => exchange.fetchMyTrades(linear, now, undefined, all),
    dialogue: { [`GET ${api}/fills`]: { fills: fills.slice(0, 100) } },
    returns: [],
  },
  'more fills of a moment than a page holds are told': {
    // Both pages hold 100 fills of one moment, so the time to ask from cannot move on. Stopping
    // quietly could lose fills, hence the error.
    call: (exchange) => exchange.fetchMyTrades(linear, 1_600_000_000_000, undefined, all),
    dialogue: {
      [`GET ${api}/fills`]: {
        fills: fills.slice(0, 100).map((fill) => ({ ...fill, fillTime: timeOfFill(1) })),
      },
      [`GET ${api}/fills?lastFillTime=2023-11-14T22%3A13%3A21.001Z`]: {
        fills: fills.slice(0, 100).map((fill) => ({ ...fill, fillTime: timeOfFill(1) })),
      },
    },
    throws: new BadRequest(
      'krakenfutures fetchMyTrades() has more records at 2023-11-14T22:13:21.000Z than the exchange gives at once',
    ),
  },
  'candles from a time on end just before the next page': {
    // The end stays one millisecond short of the third candle: 3600 + 2 * 3600 = 10800 seconds,
    // less 1 ms, rounds down to 10799.
    call: (exchange) => exchange.fetchMarkOHLCV(linear, '1h', 3_600_000, 2),
    dialogue: { 'GET /api/charts/v1/mark/PF_XBTUSD/1h?from=3600&to=10799': { candles: [] } },
  },
  'what follows a known candle begins after it': {
    // The start is rounded up to 3601; rounded down, it would bring back the candle of 3600.
    call: (exchange) => exchange.fetchOHLCV(linear, '1h', 3_600_001, 1),
    dialogue: {
      'GET /api/charts/v1/trade/PF_XBTUSD/1h?from=3601&to=7200': { candles: [{ time: 7_200_000 }] },
    },
    returns: [{ 0: 7_200_000 }],
  },
  'candles without a start end at a time, too': {
    // The start is counted back from until: 36000 - 2 * 3600 = 28800 seconds.
    call: (exchange) => exchange.fetchOHLCV(linear, '1h', undefined, 2, { until: 36_000_000 }),
    dialogue: { 'GET /api/charts/v1/trade/PF_XBTUSD/1h?from=28800&to=36000': { candles: [] } },
  },
  'an error is also found in the list of errors': {
    call: (exchange) => exchange.fetchOrder('o1'),
    dialogue: {
      [`POST ${api}/orders/status?orderIds=o1`]: { errors: [{ message: 'invalidArgument: orderIds' }] },
    },
    throws: new BadRequest(),
  },
});

afterEach(() => void vi.useRealTimers());

test('no order waits for books or past orders, and a batch weighs more the longer it is', async () => {
  // Has to precede the first Date.now(), so that all readings share the simulated clock and 601
  // seconds pass at once.
  vi.useFakeTimers();
  const exchange = new krakenfutures(credentials);
  const start = Date.now();
  const times: { [path: string]: number[] } = {};
  exchange.fetch = async (address) => {
    const path = new URL(address).pathname.split('/').at(-1)!;
    (times[path] ??= []).push(Math.floor((Date.now() - start) / 100) / 10);
  };
  for (let count = 0; count < 101; count++) void exchange.historyGetOrders();
  for (let count = 0; count < 2; count++) void exchange.publicGetOrderbook();
  // The order of these two calls matters: the batch of 45 leaves first, and its weight makes the
  // single order wait 1.2 seconds.
  void exchange.privatePostBatchorder({ batchOrder: Array(45).fill('') });
  void exchange.privatePostSendorder();
  await vi.runAllTimersAsync();
  // The batch leaves at 0 although the history and book requests were queued before it, so it does
  // not share their allowance.
  expect(times).toEqual({
    orders: [...Array(100).fill(0), 601],
    orderbook: [0, 0.6],
    batchorder: [0],
    sendorder: [1.2],
  });
});
