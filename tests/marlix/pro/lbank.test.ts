/*
 * Drives the lbank streaming class through scripted socket frames and HTTP replies and compares
 * what its calls return. Public data arrives in two ways over one connection, as pushes to a
 * subscription and as answers to single requests; frames carry no request id, so several cases mix
 * the two and check who gets what. The private cases first obtain a key over HTTP, put it into
 * their subscriptions and follow it through refresh and loss. Steps run in the written order, so a
 * frame moved up or down may settle a different call.
 */
import { ExchangeError } from '../../../marlix/base/errors.ts';
import type { Dict } from '../../../marlix/base/records.ts';
import { lbank } from '../../../marlix/pro/lbank.ts';
import { failureOf, inTurn, reply, testStreams } from '../streamingHarness.ts';

const stream = 'wss://www.lbkex.net/ws/V2/';
const symbol = 'BTC/USDT';
const pair = 'btc_usdt';
/**
 * Has no zone and is read as eight hours ahead of UTC: 08:00:05 becomes five seconds after the
 * epoch, the 5000 in the results.
 */
const TS = '1970-01-01T08:00:05.000';

/**
 * `more` comes last, so private subscriptions can replace `pair` with 'all' or undefined.
 */
const subscribes = (subscribe: string, more: Dict = {}) => ({
  sends: { action: 'subscribe', subscribe, pair, ...more },
});
const requests = (request: string, more: Dict = {}) => ({
  sends: { action: 'request', request, pair, ...more },
});
/**
 * `members` decide the shape: a book pushed to a subscription sits inside `depth`, while an answer
 * to a request has its bids at the top level.
 */
const push = (type: string, members: Dict) => ({ gets: { type, pair, TS, ...members } });

const deep = [
  [100, 1],
  [99, 2],
];
const newKey = 'POST /v2/subscribe/get_key.do';
const key = (data: string) => ({ result: true, data });
const listens = (subscribeKey: string) => subscribes('orderUpdate', { subscribeKey, pair: 'all' });
const order = (orderUpdate: Dict) => push('orderUpdate', { orderUpdate });

testStreams(lbank, { apiKey: 'key', secret: 'secret' }, [{ id: pair, symbol }], {
  'each frame is the whole book, a ping is answered, and a refused subscription is tried again': {
    // The refusal fails the first call and leaves no subscription behind, so the second call sends
    // a new one. `aggregation` is not part of that frame. The ping is answered with its own text
    // while the book is awaited. The next frame holds only 98, and the two earlier bids must be
    // gone.
    call: async (exchange) => [
      await failureOf(exchange.watchOrderBook(symbol)),
      (await exchange.watchOrderBook(symbol, 10, { aggregation: 1 })).bids.length,
      await exchange.watchOrderBook(symbol, 10),
      await exchange.watchTicker(symbol),
    ],
    streams: {
      [stream]: [
        subscribes('depth', { depth: 100 }),
        { gets: { status: 'error', message: 'Invalid depth' } },
        subscribes('depth', { depth: 10 }),
        { gets: { action: 'ping', ping: 'a-b' } },
        { sends: { action: 'pong', pong: 'a-b' } },
        push('depth', {
          depth: {
            bids: [
              [100, 1],
              [99, 1],
            ],
            asks: [[101, 1]],
          },
        }),
        push('depth', { depth: { bids: [[98, 2]], asks: [] } }),
        subscribes('tick'),
        push('tick', { tick: { latest: 100, turnover: 300 } }),
      ],
    },
    returns: [
      'ExchangeError: lbank Invalid depth',
      2,
      { bids: [[98, 2]], asks: [], timestamp: 5000 },
      { last: 100, quoteVolume: 300, timestamp: 5000 },
    ],
  },

  'each request is sent and gets its own answer': {
    // All three requests go out before the first answer. A limit of 1 is sent as depth 10, no
    // limit as 100. The two book answers are handed out in the order of asking, and the ticker in
    // between goes to its own call.
    call: (exchange) =>
      Promise.all([
        exchange.fetchOrderBookWs(symbol, 1),
        exchange.fetchOrderBookWs(symbol),
        exchange.fetchTickerWs(symbol),
      ]),
    streams: {
      [stream]: [
        requests('depth', { depth: 10 }),
        requests('depth', { depth: 100 }),
        requests('tick'),
        push('depth', { bids: [[100, 1]], asks: [] }),
        push('tick', { tick: { latest: 100 } }),
        push('depth', {
          bids: [
            [100, 1],
            [99, 2],
          ],
          asks: [],
        }),
      ],
    },
    returns: [
      { symbol, bids: [[100, 1]] },
      {
        bids: [
          [100, 1],
          [99, 2],
        ],
      },
      { last: 100 },
    ],
  },

  'a shallow answer leaves the watched book alone, and a deeper push is cut for who has asked': {
    // The first answer has its bids at the top level, so it goes to the request alone, and the
    // watcher waits for the nested frame. Later such a nested frame also settles a request: two
    // levels arrive, and the limit of 1 leaves only the bid at 100.
    call: async (exchange) => [
      ...(await Promise.all([exchange.watchOrderBook(symbol), exchange.fetchOrderBookWs(symbol, 1)])),
      await exchange.fetchOrderBookWs(symbol, 1),
    ],
    streams: {
      [stream]: [
        requests('depth', { depth: 10 }),
        subscribes('depth', { depth: 100 }),
        push('depth', { bids: deep.slice(1), asks: [] }),
        push('depth', { depth: { bids: deep, asks: [] } }),
        requests('depth', { depth: 10 }),
        push('depth', { depth: { bids: deep, asks: [] } }),
      ],
    },
    returns: [{ bids: deep }, { bids: [[99, 2]] }, { bids: [[100, 1]] }],
  },

  'trades and candles that were asked for stay apart from those that are watched': {
    // Requested trades come newest first and are returned by rising time. A maker's direction is
    // reversed, so 'buy_maker' is a sell. The watched trade keeps its stated 199 as cost instead
    // of 100 times 2. The start of 3,600,500 ms is sent as 3600 seconds; of the candle times 3600
    // counts in seconds and 1e12 already in milliseconds. The stored list has length 1 at the end,
    // so the two requested candles were not mixed into it.
    call: async (exchange) => [
      await exchange.fetchTradesWs(symbol),
      await exchange.watchTrades(symbol),
      await exchange.watchOHLCV(symbol, '1hr'),
      await exchange.fetchOHLCVWs(symbol, '1h', 3_600_500, 2),
      exchange.ohlcvs[symbol]!['1h']!.length,
    ],
    streams: {
      [stream]: [
        requests('trade', { size: 10 }),
        push('trade', {
          trades: [
            [4, 100, 2, 'buy_maker'],
            [3, 100, 1, 'buy'],
          ],
        }),
        subscribes('trade'),
        push('trade', { trade: { TS, price: 100, volume: 2, amount: 199, direction: 'sell_maker' } }),
        subscribes('kbar', { kbar: '1hr' }),
        push('kbar', { kbar: { slot: '1hr', t: '2025-01-01T08:00:00.000', o: 1, h: 4, l: 1, c: 2, v: 9 } }),
        requests('kbar', { kbar: '1hr', start: 3600, size: 2 }),
        push('kbar', {
          kbar: '1hr',
          records: [
            [3600, 1, 2, 1, 2, 5],
            [1e12, 2, 3, 2, 3, 6],
          ],
        }),
      ],
    },
    returns: [
      [
        { timestamp: 3, side: 'buy' },
        { timestamp: 4, side: 'sell', cost: 200 },
      ],
      [{ symbol, timestamp: 5000, side: 'buy', cost: 199 }],
      [[Date.UTC(2025, 0), 1, 4, 1, 2, 9]],
      [
        [3_600_000, 1, 2, 1, 2, 5],
        [1e12, 2, 3, 2, 3, 6],
      ],
      1,
    ],
  },

  'calls that start together share a key; the sum of a market buy is not its amount': {
    // Only one key is on offer for two simultaneous calls. For the market buy `orderAmt` is the
    // money, so 200 becomes the cost and the 2 from `accAmt` the amount. For the sell it is the
    // quantity: 3 less 1 leaves 2.
    call: async (exchange) => [
      ...(await Promise.all([exchange.watchBalance(), exchange.watchOrders()])),
      await exchange.watchOrders(),
    ],
    dialogue: { [newKey]: inTurn(key('k1')) },
    streams: {
      [stream]: [
        subscribes('assetUpdate', { subscribeKey: 'k1', pair: undefined }),
        listens('k1'),
        push('assetUpdate', { data: { assetCode: 'usdt', free: '4', freeze: '1', asset: '5' } }),
        order({ uuid: 'o1', type: 'buy_market', orderAmt: '200', accAmt: '2', orderStatus: 2 }),
        order({ uuid: 'o2', type: 'sell', orderAmt: '3', accAmt: '1', amount: '1', orderStatus: 3 }),
      ],
    },
    returns: [
      { USDT: { free: 4, used: 1, total: 5 }, timestamp: 5000 },
      [{ id: 'o1', type: 'market', status: 'closed', amount: 2, cost: 200 }],
      [{ id: 'o2', type: undefined, side: 'sell', status: 'canceled', amount: 3, remaining: 2 }],
    ],
  },

  'an old key is refreshed; when that fails, what ran on it is subscribed with a new one': {
    call: async (exchange) => {
      // Not awaited yet, so this public subscription is still waiting when the key is lost and
      // must live through that.
      const ticker = exchange.watchTicker(symbol);
      await exchange.watchOrders();
      // After the first half hour the refresh succeeds, after the second it does not: the waiting
      // call fails, and the next one subscribes with `k2`.
      return [await failureOf(exchange.watchOrders()), await exchange.watchOrders(), await ticker];
    },
    dialogue: {
      [newKey]: inTurn(key('k1'), key('k2')),
      'POST /v2/subscribe/refresh_key.do': inTurn(
        reply({ body: { result: 'true' }, expects: { body: /subscribeKey=k1/ } }),
        { result: 'unknown' },
      ),
    },
    streams: {
      [stream]: [
        subscribes('tick'),
        listens('k1'),
        order({ uuid: 'o1' }),
        { passes: 1_800_000 },
        { after: 'POST /v2/subscribe/refresh_key.do' },
        { passes: 1_800_000 },
        listens('k2'),
        order({ uuid: 'o2' }),
        push('tick', { tick: { latest: 100 } }),
      ],
    },
    returns: ['NetworkError: lbank failed to refresh the SubscribeKey', [{ id: 'o2' }], { last: 100 }],
  },

  'who does not wait for orders when the key is lost hears of it all the same': {
    // No call for orders is waiting when the refresh fails, only the ticker, which needs no key
    // and gets its price. The failure is kept for the next call for orders, and the one after that
    // subscribes with `k2`.
    call: async (exchange) => {
      await exchange.watchOrders();
      await exchange.watchTicker(symbol);
      return [await failureOf(exchange.watchOrders()), await exchange.watchOrders()];
    },
    dialogue: {
      [newKey]: inTurn(key('k1'), key('k2')),
      'POST /v2/subscribe/refresh_key.do': { result: 'unknown' },
    },
    streams: {
      [stream]: [
        listens('k1'),
        order({ uuid: 'o1' }),
        subscribes('tick'),
        { passes: 1_800_000 },
        { after: 'POST /v2/subscribe/refresh_key.do' },
        push('tick', { tick: { latest: 100 } }),
        listens('k2'),
        order({ uuid: 'o2' }),
      ],
    },
    returns: ['NetworkError: lbank failed to refresh the SubscribeKey', [{ id: 'o2' }]],
  },

  'an answer that does not say yes gives no key': {
    // The reply contains a key, but its `result` does not confirm it, so the key must not be used
    // and no connection is opened.
    call: (exchange) => exchange.watchBalance(),
    dialogue: { [newKey]: { result: 'unknown', data: 'k1' } },
    streams: {},
    throws: new ExchangeError('lbank failed to get subscribe key'),
  },
});
