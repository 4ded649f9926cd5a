/*
 * Tests the krakenfutures streams with scripted conversations over a single address that serves
 * both market data and account data. Account feeds first need a challenge, whose signed answer
 * goes into their subscriptions; once obtained, it is reused for further feeds on the connection.
 * The helpers build requests and pushes, and others reduce orders, positions and books to short
 * strings, so that results stay fixed while the cached objects change. Messages are consumed in
 * the listed order, and several cases rely on one being ignored so that the next resolves the
 * waiting call.
 */
import { createHash, createHmac } from 'node:crypto';
import { expect } from 'vitest';
import type { Dict } from '../../../marlix/base/records.ts';
import { krakenfutures } from '../../../marlix/pro/krakenfutures.ts';
import { failureOf, testStreams } from '../streamingHarness.ts';

const stream = 'wss://futures.kraken.com/ws/v1';
const [linear, inverse] = ['BTC/USD:USD', 'BTC/USD:BTC'];
/**
 * The linear contract multiplies amount by price for its cost, the inverse one divides: 50
 * contracts at 100 cost 0.5 coins.
 */
const markets = [
  { id: 'PF_XBTUSD', symbol: linear },
  { id: 'PI_XBTUSD', symbol: inverse },
];

const subscribes = (feed: string, ...product_ids: string[]) => ({
  sends: { event: 'subscribe', feed, product_ids },
});
/**
 * `members` is spread last, so a case can replace the default product id, as the trades of other
 * markets do.
 */
const push = (feed: string, members: Dict) => ({ gets: { feed, product_id: 'PF_XBTUSD', ...members } });
const alert = (message: string, event = 'alert') => ({ gets: { event, message } });
const bidsOf = async (call: Promise<Dict>) => (await call).bids.map((level: number[]) => level.join(' '));

const asks = { sends: { event: 'challenge', api_key: 'key' } };
const challenged = [asks, { gets: { event: 'challenge', message: 'riddle' } }];
/**
 * The challenge is hashed with SHA-256 and the digest signed with HMAC-SHA512. The key here is the
 * plain word, while the exchange gets it in base64, so the class must decode its secret before
 * signing.
 */
const digest = createHash('sha256').update('riddle').digest();
const signed_challenge = createHmac('sha512', 'secret').update(digest).digest('base64');
/**
 * Account subscriptions name no products, so filtering by market has to happen after the messages
 * arrive.
 */
const listens = (feed: string) => ({
  sends: { event: 'subscribe', feed, api_key: 'key', original_challenge: 'riddle', signed_challenge },
});

/**
 * `qty` is what remains, not the size: with 1 filled it is 4, and the amount must come out as 1 +
 * 4 = 5.
 */
const order = (order_id: string, filled: number, instrument = 'PF_XBTUSD') => ({
  order_id,
  instrument,
  direction: 1,
  limit_price: 100,
  filled,
  qty: 5 - filled,
});
const ordersOf = async (call: Promise<Dict[]>) =>
  (await call).map(
    ({ id, status, filled, amount, cost }) => `${id} ${status} ${filled} of ${amount} for ${cost}`,
  );
/**
 * The side is shown with the size because a closed side is reported with 0 contracts instead of
 * being left out.
 */
const sizesOf = async (call: Promise<Dict[]>) =>
  (await call).map(({ side, contracts }) => `${side} ${contracts}`);

testStreams(krakenfutures, { apiKey: 'key', secret: btoa('secret') }, markets, {
  'the limit cuts only what the caller gets': {
    // The change at price 1 comes before the snapshot and must leave no trace. With a limit of 1
    // the caller sees just 100, yet 99 has to stay in the stored book: it moves up when 100 is
    // removed, without a new snapshot. The last call, with no limit, gets both sides from the same
    // subscription.
    call: async (exchange) => [
      await bidsOf(exchange.watchOrderBook(linear, 1)),
      await bidsOf(exchange.watchOrderBook(linear, 1)),
      await exchange.watchOrderBook(linear),
    ],
    streams: {
      [stream]: [
        subscribes('book', 'PF_XBTUSD'),
        push('book', { side: 'buy', price: 1, qty: 1 }),
        push('book_snapshot', {
          bids: [
            { price: 100, qty: 1 },
            { price: 99, qty: 2 },
          ],
          asks: [],
        }),
        push('book', { side: 'buy', price: 100, qty: 0 }),
        push('book', { side: 'sell', price: 101, qty: 3, timestamp: 5 }),
      ],
    },
    returns: [['100 1'], ['99 2'], { bids: [[99, 2]], asks: [[101, 3]], timestamp: 5 }],
  },

  'only new markets are subscribed, and an alert fails those who wait unless it is about a repetition': {
    // After the failing alert the ticker is requested again, while the one about a repetition
    // leaves the call waiting. The percentage is computed from open 100 and last 102 as 2, in
    // preference to the `change` of 5, which serves only where the lite ticker has no open. The
    // trade snapshot lists the newest first and is reversed. The final call adds just the inverse
    // market, and the trade of an unknown product does not resolve it.
    call: async (exchange) => [
      await failureOf(exchange.watchTicker(linear)),
      await exchange.watchTicker(linear),
      await exchange.watchBidsAsks([linear]),
      await exchange.watchTrades(linear),
      await exchange.watchTradesForSymbols([linear, inverse]),
    ],
    streams: {
      [stream]: [
        subscribes('ticker', 'PF_XBTUSD'),
        alert('Bad request'),
        subscribes('ticker', 'PF_XBTUSD'),
        alert('Already subscribed to feed, re-requesting'),
        push('ticker', { open: 100, high: 103, low: 99, last: 102, change: 5, markPrice: 101, index: 102 }),
        subscribes('ticker_lite', 'PF_XBTUSD'),
        push('ticker_lite', { bid: 99, ask: 101, change: 5 }),
        subscribes('trade', 'PF_XBTUSD'),
        push('trade_snapshot', { trades: [{ uid: 't2' }, { uid: 't1' }] }),
        subscribes('trade', 'PI_XBTUSD'),
        push('trade', { product_id: 'PF_UNKNOWN', uid: 't3' }),
        push('trade', { product_id: 'PI_XBTUSD', uid: 't4', price: 100, qty: 50 }),
      ],
    },
    returns: [
      'ExchangeError: krakenfutures Bad request',
      { open: 100, high: 103, low: 99, percentage: 2, markPrice: 101, indexPrice: 102 },
      { [linear]: { bid: 99, ask: 101, percentage: 5 } },
      [{ id: 't1' }, { id: 't2' }],
      [{ id: 't4', symbol: inverse, cost: 0.5 }],
    ],
  },

  'a refused challenge is asked again; fills are not summed, and a full fill is no cancel': {
    // The list holds one failure and six updates. Order o3 belongs to the other market and is
    // filtered out. A fill reported as 3 replaces the earlier 1, and cancelling an unknown id
    // yields no update. `is_cancel` merely says that the order left the book; the reason decides
    // the status, so a full fill closes o1 at 5 of 5. A triggered stop also counts as closed, but
    // its filled amount becomes unknown. Order o4 is first seen when already cancelled and still
    // keeps its fill of 2.
    call: async (exchange) => {
      const seen: unknown[] = [await failureOf(exchange.watchOrders(linear))];
      while (seen.length < 7) seen.push(await ordersOf(exchange.watchOrders(linear)));
      return seen;
    },
    streams: {
      [stream]: [
        asks,
        alert('Invalid API key', 'error'),
        ...challenged,
        listens('open_orders'),
        {
          gets: {
            feed: 'open_orders_snapshot',
            orders: [order('o1', 1), order('o2', 0), order('stop', 0), order('o3', 0, 'PI_XBTUSD')],
          },
        },
        { gets: { feed: 'open_orders', order: order('o1', 3), is_cancel: false, reason: 'partial_fill' } },
        { gets: { feed: 'open_orders', order_id: 'unknown', is_cancel: true } },
        { gets: { feed: 'open_orders', order_id: 'o1', is_cancel: true, reason: 'full_fill' } },
        { gets: { feed: 'open_orders', order_id: 'o2', is_cancel: true, reason: 'cancelled_by_user' } },
        { gets: { feed: 'open_orders', order_id: 'stop', is_cancel: true, reason: 'stop_order_triggered' } },
        {
          gets: { feed: 'open_orders', order: order('o4', 2), is_cancel: true, reason: 'cancelled_by_user' },
        },
      ],
    },
    returns: [
      'AuthenticationError: krakenfutures Invalid API key',
      ['o1 open 1 of 5 for 100', 'o2 open 0 of 5 for 0', 'stop open 0 of 5 for 0'],
      ['o1 open 3 of 5 for 300'],
      ['o1 closed 5 of 5 for 500'],
      ['o2 canceled 0 of 5 for 0'],
      ['stop closed undefined of 5 for undefined'],
      ['o4 canceled 2 of 5 for 200'],
    ],
  },

  'the cost of a contract that is not listed stays unknown when its order ends': {
    // Without a listed market nothing tells whether cost is a product or a quotient, so it must
    // stay undefined even though price and filled amount are known. The full fill still raises the
    // filled amount from 1 to 5.
    call: async (exchange) => [
      await ordersOf(exchange.watchOrders()),
      await ordersOf(exchange.watchOrders()),
    ],
    streams: {
      [stream]: [
        ...challenged,
        listens('open_orders'),
        { gets: { feed: 'open_orders_snapshot', orders: [order('o1', 1, 'FI_XBTUSD_271231')] } },
        { gets: { feed: 'open_orders', order_id: 'o1', is_cancel: true, reason: 'full_fill' } },
      ],
    },
    returns: [['o1 open 1 of 5 for undefined'], ['o1 closed 5 of 5 for undefined']],
  },

  'an inverse fill costs coins, and a position that turns or ends leaves no old side': {
    // Fill f1 is of the other market and is dropped. `takerAfterEdit` counts as taker, and the fee
    // currency XBT is reported as BTC. The sign of `balance` gives the side: going from 2 to -1
    // must report the long side with 0 beside the new short of 1, and an empty list closes the
    // short. The positions feed reuses the signed challenge.
    call: async (exchange) => [
      await exchange.watchMyTrades(inverse),
      await sizesOf(exchange.watchPositions([linear])),
      await sizesOf(exchange.watchPositions([linear])),
      await sizesOf(exchange.watchPositions([linear])),
    ],
    streams: {
      [stream]: [
        ...challenged,
        listens('fills'),
        {
          gets: {
            feed: 'fills',
            fills: [
              { fill_id: 'f1', instrument: 'PF_XBTUSD' },
              {
                fill_id: 'f2',
                instrument: 'PI_XBTUSD',
                buy: true,
                price: 100,
                qty: 50,
                fill_type: 'takerAfterEdit',
                fee_paid: 0.01,
                fee_currency: 'XBT',
              },
            ],
          },
        },
        listens('open_positions'),
        ...[2, -1].map((balance) => ({
          gets: { feed: 'open_positions', positions: [{ instrument: 'PF_XBTUSD', balance }] },
        })),
        { gets: { feed: 'open_positions', positions: [] } },
      ],
    },
    returns: [
      [{ id: 'f2', side: 'buy', takerOrMaker: 'taker', cost: 0.5, fee: { cost: 0.01, currency: 'BTC' } }],
      ['long 2'],
      ['long 0', 'short 1'],
      ['short 0'],
    ],
  },

  'the three kinds of account each have their balance': {
    // The three parallel calls share one challenge but send a subscription each, and one snapshot
    // resolves them all. Used margin in the flex account is quantity minus available, 5 - 4 = 1.
    // The later message brings USD alone, so BTC must survive in the flex balance, as must the
    // cash balance it does not mention. `cash` is a key of the result but not an accepted account
    // name, hence the last refusal.
    call: async (exchange) => [
      ...(await Promise.all(
        [undefined, 'futures', 'flex_futures'].map((account) => exchange.watchBalance({ account })),
      )),
      await exchange.watchBalance(),
      await failureOf(exchange.watchBalance({ account: 'cash' })),
    ],
    streams: {
      [stream]: [
        ...challenged,
        ...[1, 2, 3].map(() => listens('balances')),
        {
          gets: {
            feed: 'balances_snapshot',
            timestamp: 5,
            holding: { XBT: 1 },
            futures: { 'F-XBT:USD': { unit: 'XBT', available: 2, initial_margin: 1, balance: 3 } },
            flex_futures: { currencies: { XBT: { available: 4, quantity: 5, collateral_value: 90_000 } } },
          },
        },
        { gets: { feed: 'balances', flex_futures: { currencies: { USD: { available: 7, quantity: 7 } } } } },
      ],
    },
    returns: [
      { total: { BTC: 1 }, timestamp: 5 },
      { 'F-XBT:USD': { BTC: { free: 2, used: 1, total: 3 } } },
      { BTC: { free: 4, used: 1, total: 5 } },
      { cash: { total: { BTC: 1 } }, flex: { total: { BTC: 5, USD: 7 } } },
      expect.stringMatching(/^ArgumentsRequired/),
    ],
  },
});
