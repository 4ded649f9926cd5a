/*
 * Checks in which order throttled requests leave an exchange when many orders are queued before it
 * is asked for something else. `sign` is mostly replaced by a stub that puts a label into the URL,
 * and `fetch` by one that notes each departure in `left`, so nothing reaches a network. Calls are
 * started without being awaited, and then the fake timers run until the queue is empty. The
 * positions or times in `left` tell what waited for what.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import * as registry from '../../../marlix/exchanges/index.ts';

const exchanges = { ...registry };

// The throttle's waits pass at once on fake timers, and `Date.now()` moves along with them, which
// the tests of times rely on.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

type Call = [operation: string, params?: object];

const linear = { category: 'linear', symbol: 'A' };
/**
 * Ten orders in one request, so that the four batches and the last one of the bybit row make 50
 * orders in 5 requests.
 */
const batch = { category: 'linear', request: Array.from({ length: 10 }, () => ({ symbol: 'A' })) };
const user = '0x1';

/** Orders, what is read of the account, and what does not wait for them. */
test.each<[id: keyof typeof exchanges, count: number, order: Call, readings: Call[], others: Call[]]>([
  ['binanceusdm', 9, ['fapiPrivatePostOrder'], [['fapiPrivateV3GetBalance']], [['fapiPublicGetDepth']]],
  ['binancecoinm', 9, ['dapiPrivatePostOrder'], [['dapiPrivateGetOrder']], [['dapiPublicGetDepth']]],
  [
    'aster',
    9,
    ['fapiPrivatePostV3Order'],
    [['fapiPrivateGetV3OpenOrders'], ['sapiPrivateGetV3Account']],
    [['fapiPublicGetV3Depth']],
  ],
  [
    'hyperliquid',
    59,
    ['privatePostExchange'],
    [['publicPostInfo', { type: 'clearinghouseState', user }]],
    [['publicPostInfo', { type: 'l2Book' }]],
  ],
  [
    'gate',
    19,
    ['privateSpotPostOrders', { currency_pair: 'A', amount: 1 }],
    [
      ['privateSpotGetOpenOrders'],
      ['privateSpotGetOrders', { currency_pair: 'A' }],
      ['privateSpotGetOrdersOrderId', { currency_pair: 'A', order_id: '1' }],
    ],
    [['privateSpotGetOrders', { currency_pair: 'B' }], ['privateSpotGetPriceOrders']],
  ],
  [
    'blofin',
    39,
    ['privatePostTradeOrder'],
    [['privateGetTradeOrdersPending'], ['privateGetAccountPositions'], ['privateGetAssetBalances']],
    [['publicGetMarketBooks']],
  ],
  [
    'bitrue',
    109,
    ['spotV1PrivatePostOrder'],
    [['spotV1PrivateGetAccount'], ['spotV2PrivateGetMyTrades']],
    [['spotV1PublicGetDepth'], ['fapiV2PrivateGetAccount']],
  ],
  ['phemex', 9, ['privatePutGOrdersCreate'], [['privateGetSpotWallets']], [['publicGetMdOrderbook']]],
  [
    'bybit',
    4,
    ['privatePostV5OrderCreateBatch', batch],
    [
      ['privateGetV5OrderRealtime', linear],
      ['privateGetV5OrderRealtime', { category: 'linear' }],
    ],
    [
      ['privateGetV5OrderRealtime', { ...linear, orderId: '1' }],
      ['privateGetV5PositionList', linear],
    ],
  ],
  [
    'woo',
    4,
    ['v3PrivatePostTradeAlgoOrder', { symbol: 'A' }],
    [['v3PrivateGetTradeAlgoOrders']],
    [['v3PrivateGetTradeAlgoOrder', { algoOrderId: 1 }], ['v3PrivateGetTradeOrders']],
  ],
  [
    'woofipro',
    4,
    ['v1PrivatePostAlgoOrder', { symbol: 'A' }],
    [['v1PrivateGetAlgoOrders', { symbol: 'A' }]],
    [['v1PrivateGetAlgoOrders', { symbol: 'B' }], ['v1PrivateGetOrders']],
  ],
])('%s: what is read of the account follows the orders', async (id, count, order, readings, others) => {
  // Untyped, because the operations are looked up by the names in the table and two methods are
  // replaced.
  const exchange: any = new exchanges[id]({ enableRateLimit: true });
  const left: string[] = [];
  // The label travels as the parameter `name`, becomes the URL here and arrives as the first
  // argument of `fetch`.
  exchange.sign = (_path: string, _group: string, _method: string, params: { name: string }) => ({
    url: params.name,
  });
  exchange.fetch = async (name: string) => void left.push(name);
  // `name` is spread in last, so no parameter of a row can replace the label. The promise is
  // dropped on purpose: awaiting it would empty the queue before the next call joins it.
  const send = (kind: string, [operation, params]: Call) =>
    void exchange[operation]({ ...params, name: kind });
  for (let sent = 0; sent < count; sent++) send('order', order);
  // The last order has a label of its own, as the mark against which the places of all later calls
  // are measured.
  send('last order', order);
  // Both groups are queued behind the last order. An "other" can therefore only leave before it by
  // overtaking, while a reading has to keep its place.
  for (const other of others) send('other', other);
  for (const reading of readings) send('reading', reading);
  await vi.runAllTimersAsync();
  const places = (kind: string) => left.flatMap((name, place) => (name === kind ? place : []));
  const [last] = places('last order');
  // Shows first that no request got lost: the gate row has 19 + 1 + 3 + 2 = 25. Without this a
  // missing reading would be harder to tell from an early one.
  expect(left).toHaveLength(count + 1 + readings.length + others.length);
  expect(places('reading').filter((place) => place > last!)).toHaveLength(readings.length);
  expect(places('other').filter((place) => place < last!)).toHaveLength(others.length);
});

test.each([
  ['aster', 20, 'fapiPrivatePostV3Order'],
  ['bitrue', 110, 'spotV1PrivatePostOrder'],
  ['blofin', 40, 'privatePostTradeOrder'],
] as const)(
  '%s: the look at an order that is to be changed does not follow the others',
  async (id, count, place) => {
    const exchange: any = new exchanges[id]({ enableRateLimit: true });
    const left: string[] = [];
    // The HTTP method serves as the label here: the look at the order is the only GET among the
    // queued orders.
    exchange.sign = (_path: string, _group: string, method: string) => ({ url: method });
    exchange.fetch = async (method: string) => void left.push(method);
    // With markets set by hand `A/USDT` is known, and no request for markets mixes with those that
    // are counted.
    exchange.setMarkets([exchange.buildMarket({ id: 'AUSDT', baseId: 'A', quoteId: 'USDT' })]);
    for (let sent = 0; sent < count; sent++) void exchange[place]();
    // The stubbed `fetch` answers nothing, so the edit may fail after its look. Only the departure
    // matters, and the catch keeps a rejection from failing the run as unhandled.
    exchange.editOrder('1', 'A/USDT', 'limit', 'buy', 1, 1).catch(() => {});
    await vi.runAllTimersAsync();
    // `indexOf` gives -1 for a look that never left, which this bound rules out as well.
    expect(left.indexOf('GET')).toBeGreaterThan(0);
    // The orders alone fill the places 0 to `count` - 1. A look that had waited for all 20 of
    // aster would stand at 20 or later.
    expect(left.indexOf('GET')).toBeLessThan(count);
  },
);

test.each([
  ['aster', 20, 'fapiPrivatePostV3Order'],
  ['bitrue', 110, 'spotV1PrivatePostOrder'],
] as const)('%s: nor does the look after its cancel, if a client id names it', async (id, count, place) => {
  const exchange: any = new exchanges[id]({ enableRateLimit: true });
  const left: [method: string, time: number][] = [];
  // Used twice: before the edit, and again at the moment of the cancel, so that the second look
  // also finds a full queue.
  const placeOthers = () => {
    for (let sent = 0; sent < count; sent++) void exchange[place]();
  };
  exchange.sign = (_path: string, _group: string, method: string) => ({ url: method });
  exchange.fetch = async (method: string) => {
    // Noted before the answer is made, so the reply to the DELETE itself already says `CANCELED`,
    // as does that to each later look.
    left.push([method, Date.now()]);
    if (method === 'DELETE') placeOthers();
    return { orderId: 1, status: left.some(([earlier]) => earlier === 'DELETE') ? 'CANCELED' : 'NEW' };
  };
  exchange.setMarkets([exchange.buildMarket({ id: 'AUSDT', baseId: 'A', quoteId: 'USDT' })]);
  placeOthers();
  exchange.editOrderWithClientOrderId('mine', 'A/USDT', 'limit', 'buy', 1, 1).catch(() => {});
  await vi.runAllTimersAsync();
  const looks = left.filter(([method]) => method === 'GET');
  const [, cancelled] = left.find(([method]) => method === 'DELETE')!;
  expect(looks).toHaveLength(2);
  // The first look does wait: with `count` orders ahead of it, it leaves at exactly that place.
  // `indexOf` finds it because `looks` holds the same tuples as `left`.
  expect(left.indexOf(looks[0]!)).toBe(count);
  // Measured on the fake clock in milliseconds. The orders queued at the cancel must not push the
  // second look back by 5 seconds or more.
  expect(looks[1]![1] - cancelled).toBeLessThan(5000);
});

test('binanceusdm: a slower `rateLimit` holds for old trades, too', async () => {
  const exchange: any = new exchanges.binanceusdm({ enableRateLimit: true, rateLimit: 1000, apiKey: 'key' });
  const left: number[] = [];
  const start = Date.now();
  // Whole seconds since the start, so that a few milliseconds of the throttle do not matter.
  exchange.fetch = async () => void left.push(Math.round((Date.now() - start) / 1000));
  for (let sent = 0; sent < 3; sent++) void exchange.fapiPublicGetHistoricalTrades();
  await vi.runAllTimersAsync();
  // Each request takes 20 times the `rateLimit`: 20 * 1000 ms puts the three at 0, 20 and 40
  // seconds.
  expect(left).toEqual([0, 20, 40]);
});
