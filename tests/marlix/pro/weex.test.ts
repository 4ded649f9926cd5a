/*
 * Checks the streaming side of the weex exchange class against scripted websocket and HTTP
 * conversations. Spot and swap markets share one id, so frames can be told apart just by the
 * connection they arrive on, and many cases come back to that. Messages are numbered by one
 * counter that runs across the connections of a case, which fixes the order in which calls must
 * reach the wire. Private connections are signed in their opening headers, and balances and
 * positions start from an HTTP snapshot that pushes then change.
 */
import { createHmac } from 'node:crypto';
import { expect } from 'vitest';
import type { Dict } from '../../../marlix/base/records.ts';
import { weex } from '../../../marlix/pro/weex/index.ts';
import { failureOf, inTurn, now, testStreams } from '../streamingHarness.ts';

const spotBase = 'wss://ws-spot.weex.com/v3/ws';
const swapBase = 'wss://ws-contract.weex.com/v3/ws';
const spot = 'BTC/USDT';
const swap = 'BTC/USDT:USDT';
/**
 * Both symbols deliberately get the same id, so a lookup by id alone would be ambiguous.
 */
const markets = [spot, swap].map((symbol) => ({ id: 'BTCUSDT', symbol }));

/**
 * The number is sent as a string, while confirmations and refusals carry it as a number.
 */
const subscribes = (id: number, ...params: string[]) => ({
  sends: { id: `${id}`, method: 'SUBSCRIBE', params },
});
const unsubscribes = (id: number, ...params: string[]) => ({
  sends: { id: `${id}`, method: 'UNSUBSCRIBE', params },
});
/**
 * Built from the message that was just sent, whose id it returns as a number, so it fits after any
 * unsubscription.
 */
const confirmed = { gets: ({ id }: Dict) => ({ result: true, id: Number(id) }) };
/**
 * Called without entries it gives an empty list, a frame that must not complete a waiting call. E
 * is the event time and becomes the timestamp 5 of the balance.
 */
const push = (e: string, ...d: Dict[]) => ({ gets: { e, E: 5, s: 'BTCUSDT', d } });
/**
 * Book frames carry their levels at the top instead of in a list of entries. The event name
 * separates a whole book, depthSnapshot, from a change.
 */
const depth = (e: string, ...bids: string[]) => ({
  gets: { e, s: 'BTCUSDT', b: bids.map((level) => level.split(' ')), a: [] },
});
const bidsOf = async (call: Promise<Dict>) => (await call).bids.map((level: number[]) => level.join(' '));

/**
 * The signature is base64 of an HMAC-SHA256 over the timestamp followed directly by the request
 * path. It is computed from the harness's time, so the exchange must take its timestamp from the
 * same clock.
 */
const signed = {
  opens: {
    'user-agent': 'marlix',
    'access-key': 'key',
    'access-passphrase': 'phrase',
    'access-timestamp': String(now),
    'access-sign': createHmac('sha256', 'secret').update(`${now}/v3/ws/private`).digest('base64'),
  },
};
/**
 * Positions made here share a symbol and can share a side too, which leaves the id as the thing
 * that distinguishes them.
 */
const position = (id: string, side: string, size: string) => ({
  id,
  symbol: 'BTCUSDT',
  side,
  size,
  separatedMode: 'SEPARATED',
});
/**
 * Shortens a position to 'id: size', so that a list shows its order, its identity and its sizes at
 * once.
 */
const sizesOf = async (call: Promise<Dict[]>) =>
  (await call).map(({ id, contracts }) => `${id}: ${contracts}`);

testStreams(weex, { apiKey: 'key', secret: 'secret', password: 'phrase' }, markets, {
  'a limit costs the live book no level, and the book ends at the depth that it has': {
    // The change before the snapshot is dropped, so 200 never appears. The limit of 1 shortens the
    // result and not the book: once 100 is removed, 99 is there to take its place. The second call
    // names no depth and joins the live 15-level book, and the unsubscription must name that depth
    // as well. After it, a new watch starts with 200 levels.
    call: async (exchange) => [
      await bidsOf(exchange.watchOrderBook(spot, 1, { depth: '15' })),
      await bidsOf(exchange.watchOrderBook(spot, 1)),
      await exchange.unWatchOrderBook(spot),
      await bidsOf(exchange.watchOrderBook(spot)),
    ],
    streams: {
      [`${spotBase}/public`]: [
        subscribes(1, 'BTCUSDT@depth15'),
        depth('depth', '200 1'),
        depth('depthSnapshot', '100 1', '99 2'),
        depth('depth', '100 0'),
        unsubscribes(2, 'BTCUSDT@depth15'),
        confirmed,
        subscribes(3, 'BTCUSDT@depth200'),
        depth('depthSnapshot', '90 1'),
      ],
    },
    returns: [['100 1'], ['99 2'], true, ['90 1']],
  },

  'the base of a connection tells spot from swaps, whatever its host is called': {
    settings: {
      urls: { api: { ws: { spot: 'wss://contract.example/v3/ws', contract: 'wss://b.example/v3/ws' } } },
    },
    // The spot base has a host called contract, so reading the market type from the host would mix
    // up the two. The reply to the ping takes number 2 from the shared counter, which is why the
    // first spot subscription is number 3. Trades are sorted by time, putting 8 before 9. The last
    // three calls contradict themselves or ask for swap quotes, and fail without a message.
    call: async (exchange) => [
      await exchange.watchTicker(swap),
      await exchange.watchTrades(spot),
      await exchange.watchBidsAsks([spot]),
      await failureOf(exchange.watchBidsAsks([swap])),
      await failureOf(exchange.watchTickers([spot, swap])),
      await failureOf(exchange.watchOrders(swap, undefined, undefined, { type: 'spot' })),
    ],
    streams: {
      'wss://b.example/v3/ws/public': [
        subscribes(1, 'BTCUSDT@ticker'),
        { gets: { event: 'ping' } },
        { sends: { id: '2', method: 'PONG' } },
        push('ticker', { c: '100', m: '101', C: 7 }),
      ],
      'wss://contract.example/v3/ws/public': [
        subscribes(3, 'BTCUSDT@trade'),
        push('tradeSnapshot', { t: 'late', T: 9 }, { t: 'early', T: 8, p: '10', q: '2' }),
        subscribes(4, 'BTCUSDT@bookTicker'),
        { gets: { e: 'bookTicker', s: 'BTCUSDT', b: '99', A: '3' } },
      ],
    },
    returns: [
      { symbol: swap, last: 100, markPrice: 101, timestamp: 7 },
      [{ id: 'early', symbol: spot, cost: 20 }, { id: 'late' }],
      { [spot]: { bid: 99, askVolume: 3 } },
      'NotSupported: weex watchBidsAsks is supported for spot markets only',
      expect.stringMatching(/^BadRequest/),
      expect.stringMatching(/^BadRequest/),
    ],
  },

  'a refused subscription is tried again, and candles keep their one price type': {
    // The refused LAST_PRICE subscription must not count as the live price type, so MARK_PRICE is
    // accepted next. Once that runs, a call without a price is refused, because candles of two
    // price types would end up in one series. The unsubscription names no price either and has to
    // find the live one.
    call: async (exchange) => [
      await failureOf(exchange.watchOHLCVForSymbols([[swap]])),
      await exchange.watchOHLCV(swap, '1m', undefined, undefined, { price: 'MARK_PRICE' }),
      await failureOf(exchange.watchOHLCV(swap)),
      await exchange.unWatchOHLCV(swap),
    ],
    streams: {
      [`${swapBase}/public`]: [
        subscribes(1, 'BTCUSDT@kline_1m_LAST_PRICE'),
        { gets: { id: 1, result: false, msg: 'INVALID_ARGUMENT: no such topic' } },
        subscribes(2, 'BTCUSDT@kline_1m_MARK_PRICE'),
        push('kline', { i: '1m', t: 60_000, o: '2', h: '4', l: '1', c: '3', v: '9' }),
        unsubscribes(3, 'BTCUSDT@kline_1m_MARK_PRICE'),
        confirmed,
      ],
    },
    returns: [
      expect.stringMatching(/^BadRequest/),
      [[60_000, 2, 4, 1, 3, 9]],
      expect.stringMatching(/^NotSupported/),
      true,
    ],
  },

  'private connections are signed, and the end of spot orders leaves those of swaps': {
    // The numbers in the scripts, 1 to 5, follow the order of the calls below over both
    // connections, so moving a call changes which message is expected.
    call: async (exchange) => {
      // The first fill frame is empty, so this call has to go on waiting until t1 comes. That fill
      // names no coin, and the fee of the buy is counted in BTC.
      const [trade] = await exchange.watchMyTrades();
      // Left pending on purpose: it must outlive the end of the spot orders.
      const ofSwaps = exchange.watchOrders(swap);
      // The failure is caught at once, because the promise is rejected while another call is being
      // awaited and would otherwise count as unhandled.
      const ofSpot = failureOf(exchange.watchOrders(spot));
      // Its fill, t2, comes after the spot order subscription in the script, so waiting for it
      // makes sure that the subscription is out before it is ended.
      await exchange.watchMyTrades();
      // Without a symbol this ends the orders of spot. The waiting spot call must then fail
      // instead of hanging.
      const results = [trade, await exchange.unWatchOrders(), await ofSpot];
      // Here the swap orders still arrive, with STOP_MARKET read as a market order whose trigger
      // price is a stop loss. The fill of the swap names its fee's coin, and that is taken.
      return [...results, ...(await Promise.all([ofSwaps, exchange.watchMyTrades(swap)]))];
    },
    streams: {
      [`${spotBase}/private`]: [
        signed,
        subscribes(1, 'fill'),
        push('fill'),
        push('fill', { id: 't1', symbol: 'BTCUSDT', orderSide: 'BUY', fillSize: '2', fillFee: '0.1' }),
        subscribes(3, 'orders'),
        push('fill', { id: 't2', symbol: 'BTCUSDT' }),
        unsubscribes(4, 'orders'),
        confirmed,
      ],
      [`${swapBase}/private`]: [
        signed,
        subscribes(2, 'orders'),
        subscribes(5, 'fill'),
        push('orders', {
          id: 'o1',
          symbol: 'BTCUSDT',
          type: 'STOP_MARKET',
          triggerPrice: '90',
          status: 'NEW',
        }),
        push('fill', { id: 't3', symbol: 'BTCUSDT', orderSide: 'BUY', fillFee: '1', coin: 'USDT' }),
      ],
    },
    returns: [
      { id: 't1', symbol: spot, amount: 2, fee: { cost: 0.1, currency: 'BTC' } },
      true,
      expect.stringMatching(/^UnsubscribeError/),
      [{ id: 'o1', symbol: swap, type: 'market', status: 'open', stopLossPrice: 90 }],
      [{ id: 't3', symbol: swap, fee: { cost: 1, currency: 'USDT' } }],
    ],
  },

  'a balance begins with its snapshot, and every type but spot is that of the swaps': {
    // The type 'future' leads to the swap connection and its HTTP balance. The push replaces the
    // snapshot's 9 USDT with 6 free, 1 used and a total of 7, while BTC, which the push does not
    // mention, keeps its 1.
    call: (exchange) => exchange.watchBalance({ type: 'future' }),
    dialogue: {
      'GET /capi/v3/account/balance': [
        { asset: 'USDT', balance: '9' },
        { asset: 'BTC', balance: '1' },
      ],
    },
    streams: {
      [`${swapBase}/private`]: [
        signed,
        subscribes(1, 'account'),
        push('account', { coin: 'USDT', available: '6', frozen: '1', equity: '7' }),
      ],
    },
    returns: { USDT: { free: 6, used: 1, total: 7 }, BTC: { total: 1 }, timestamp: 5 },
  },

  'positions on one side are kept apart by their ids': {
    settings: { options: { newUpdates: false } },
    // With newUpdates off, results hold the whole cache and not just what changed. Closing a
    // leaves b at 2 although both are long, and moves a to the end of the list. After the
    // connection closes, the new snapshot knows c alone, so b drops to 0 instead of living on at
    // 2. The last list is sorted to make the comparison independent of order.
    call: async (exchange) => [
      await sizesOf(exchange.watchPositions([])),
      await sizesOf(exchange.watchPositions([swap])),
      await failureOf(exchange.watchPositions()),
      (await sizesOf(exchange.watchPositions())).toSorted(),
    ],
    dialogue: {
      'GET /capi/v3/account/position/allPosition': inTurn(
        [position('a', 'LONG', '1'), position('b', 'LONG', '2')],
        [position('c', 'LONG', '3')],
      ),
    },
    streams: {
      [`${swapBase}/private`]: [
        subscribes(1, 'positions'),
        push('positions', position('a', 'LONG', '0')),
        { closes: 1000 },
      ],
    },
    returns: [
      ['a: 1', 'b: 2'],
      ['b: 2', 'a: 0'],
      expect.stringMatching(/^NetworkError/),
      ['a: 0', 'b: 0', 'c: 3'],
    ],
  },
});
