/*
 * Runs the coinex streaming client through scripted conversations on two connections, one for spot
 * and one for futures. What the exchange sends is compressed with gzip, as answers to a request or
 * as updates of a channel. The scenarios cover books, tickers, trades, orders and balances.
 * Private channels need a login on their connection first, which the scripts place ahead of the
 * subscription.
 */
import { createHmac } from 'node:crypto';
import { expect } from 'vitest';
import type { Dict } from '../../../marlix/base/records.ts';
import { coinex } from '../../../marlix/pro/coinex.ts';
import { failureOf, gzipped, now, testStreams } from '../streamingHarness.ts';

const spot = 'wss://socket.coinex.com/v2/spot/';
const futures = 'wss://socket.coinex.com/v2/futures/';
const [BTC, ETH, swap] = ['BTC/USDT', 'ETH/USDT', 'BTC/USDT:USDT'];
/**
 * BTC/USDT and its swap share the id BTCUSDT, so the id alone doesn't tell the market; the
 * connection a frame came from has to decide.
 */
const markets = [
  { id: 'BTCUSDT', symbol: BTC },
  { id: 'ETHUSDT', symbol: ETH },
  { id: 'BTCUSDT', symbol: swap },
];

const sends = (method: string, params: Dict) => ({ sends: { method, params, id: expect.any(Number) } });
/**
 * Without further arguments the market list is empty, which is how a subscription to all markets
 * is expected.
 */
const subscribes = (channel: string, ...market_list: unknown[]) =>
  sends(`${channel}.subscribe`, { market_list });
/**
 * The id of a request isn't fixed in the script, so the answer is a function that copies the id
 * from the message it is given. With another id the client couldn't match it to its request.
 */
const answer = (code: number, message: string) => ({
  gets: ({ id }: Dict) => gzipped({ id, code, message }),
});
const push = (channel: string, data: Dict) => ({
  gets: gzipped({ method: `${channel}.update`, data, id: null }),
});
/**
 * The login signs the time alone, in milliseconds, and sends that same time along; the two must
 * agree.
 */
const signed_str = createHmac('sha256', 'secret').update(String(now)).digest('hex');
const login = sends('server.sign', { access_id: 'key', signed_str, timestamp: now });
const loggedIn = [login, answer(0, 'OK')];
const depth = (is_full: boolean, ...bids: string[]) =>
  push('depth', {
    market: 'BTCUSDT',
    is_full,
    depth: { bids: bids.map((level) => level.split(' ')), updated_at: now },
  });
const deal = (deal_id: number) => ({ deal_id, price: '100', amount: '2', side: 'buy' });
/**
 * Event, type, filled and unfilled amount of one order at a time. The frames and the expected
 * states are in this same order.
 */
const orderEvents = [
  ['put', 'limit', '0', '2'],
  ['update', 'limit', '1', '1'],
  ['finish', 'limit', '1', '1'],
  ['finish', 'limit', '2', '0'],
  ['finish', 'market', '1.9', '0.1'],
  ['finish', 'market', '0', '2'],
];

testStreams(coinex, { apiKey: 'key', secret: 'secret' }, markets, {
  'a book begins with a full frame, and each later one replaces it': {
    // The partial frame before the first full one is dropped, so bid 1 never shows. The next
    // partial frame takes bid 100 away and adds 98. The full frame then replaces everything: only
    // bid 90 is left, and 99 and 98 must not survive.
    call: async (exchange) => {
      const bids = async () => (await exchange.watchOrderBook(swap)).bids.join(' ');
      return [await bids(), await bids(), await bids()];
    },
    streams: {
      [futures]: [
        subscribes('depth', ['BTCUSDT', 50, '0', true]),
        depth(false, '1 1'),
        depth(true, '100 1', '99 2'),
        depth(false, '100 0', '98 3'),
        depth(true, '90 1'),
      ],
    },
    returns: ['100,1 99,2', '99,2 98,3', '90,1'],
  },
  'what the exchange does not offer is refused before anything is sent': {
    // A limit outside the list, an aggregation that isn't offered and a mix of spot and swap
    // symbols each fail by themselves. With no streams scripted, the checks must run before a
    // connection is used.
    call: (exchange) =>
      Promise.all(
        [
          exchange.watchOrderBook(BTC, 30),
          exchange.watchOrderBook(BTC, 5, { aggregation: '5' }),
          exchange.watchTickers([ETH, swap]),
        ].map(failureOf),
      ),
    streams: {},
    returns: [
      'NotSupported: coinex watchOrderBookForSymbols() limit must be one of 5, 10, 20, 50',
      expect.stringMatching(/aggregation must be one of 1000, 100, .*, 0.00000000001$/),
      expect.stringMatching(/^BadRequest/),
    ],
  },
  'a further ticker lists all that are watched, and the connection names the type of market': {
    // The second spot subscription names BTCUSDT again along with ETHUSDT, yet the call returns
    // only ETH/USDT. On futures the first call covers all markets, so the one for the swap sends
    // no further subscription and simply takes the next frame.
    call: async (exchange) => [
      await exchange.watchTicker(BTC),
      await exchange.watchTickers([ETH]),
      await exchange.watchBidsAsks(undefined, { type: 'swap' }),
      await exchange.watchBidsAsks([swap]),
    ],
    streams: {
      [spot]: [
        subscribes('state', 'BTCUSDT'),
        push('state', { state_list: [{ market: 'BTCUSDT', last: '100', value: '500' }] }),
        subscribes('state', 'BTCUSDT', 'ETHUSDT'),
        push('state', { state_list: [{ market: 'ETHUSDT', last: '10' }] }),
      ],
      [futures]: [
        subscribes('bbo'),
        ...['99', '98'].map((best_bid_price) => push('bbo', { market: 'BTCUSDT', best_bid_price })),
      ],
    },
    returns: [
      { symbol: BTC, quoteVolume: 500 },
      { [ETH]: { last: 10 } },
      { [swap]: { bid: 99 } },
      { [swap]: { bid: 98 } },
    ],
  },
  'a refused login is tried again, and own trades stay apart from the public ones': {
    // A failed login must not be remembered, so the next call signs in again before it subscribes.
    // Own deal 1 and public deal 2 are of the same market, and the public call must return only
    // the latter. The fee has no currency in the frame; USDT is expected, the quote of the market.
    call: async (exchange) => [
      await failureOf(exchange.watchMyTrades()),
      await exchange.watchMyTrades(BTC),
      await exchange.watchTradesForSymbols(),
    ],
    streams: {
      [spot]: [
        login,
        answer(21001, 'Wrong'),
        ...loggedIn,
        subscribes('user_deals', 'BTCUSDT'),
        push('user_deals', { ...deal(1), market: 'BTCUSDT', order_id: 5, role: 'maker', fee: '0.1' }),
        subscribes('deals'),
        push('deals', { market: 'BTCUSDT', deal_list: [deal(2)] }),
      ],
    },
    returns: [
      'AuthenticationError: coinex "Wrong"',
      [{ id: '1', order: '5', symbol: BTC, fee: { cost: 0.1, currency: 'USDT' } }],
      [{ id: '2', symbol: BTC, cost: 200 }],
    ],
  },
  'plain and trigger orders are each subscribed, and a value is no quantity': {
    // Filled is the amount less the unfilled part, 3 - 2 = 1, while the filled_value of 100 is the
    // cost. Trigger orders have a channel of their own, but the login is shared, so the second
    // call subscribes straight away.
    call: async (exchange) => [
      await exchange.watchOrders(swap),
      await exchange.watchOrders(swap, undefined, undefined, { trigger: true }),
    ],
    streams: {
      [futures]: [
        ...loggedIn,
        subscribes('order', 'BTCUSDT'),
        push('order', {
          order: { order_id: 1, market: 'BTCUSDT', amount: '3', unfill_amount: '2', filled_value: '100' },
        }),
        subscribes('stop', 'BTCUSDT'),
        push('stop', { stop: { stop_id: 2, market: 'BTCUSDT', trigger_price: '90', status: 'active_fail' } }),
      ],
    },
    returns: [
      [{ id: '1', symbol: swap, filled: 1, remaining: 2, cost: 100 }],
      [{ id: '2', triggerPrice: 90, status: 'canceled' }],
    ],
  },
  'an event tells the status of a plain order': {
    // A finish alone doesn't tell the outcome. A limit order with 1 left is canceled, with 0 left
    // closed. A market order that filled 1.9 is closed in spite of the 0.1 left, and one that
    // filled nothing is canceled.
    call: async (exchange) => {
      const statuses: string[] = [];
      for (const [event] of orderEvents) {
        const [order] = await exchange.watchOrders(swap);
        // The status is copied into text before the next call, since every frame concerns the same
        // order 1 and may change the object held here.
        statuses.push(`${event} ${order!.status}`);
      }
      return statuses;
    },
    streams: {
      [futures]: [
        ...loggedIn,
        subscribes('order', 'BTCUSDT'),
        ...orderEvents.map(([event, type, filled_amount, unfilled_amount]) =>
          push('order', {
            event,
            order: { order_id: 1, market: 'BTCUSDT', type, filled_amount, unfilled_amount },
          }),
        ),
      ],
    },
    returns: [
      'put open',
      'update open',
      'finish canceled',
      'finish closed',
      'finish closed',
      'finish canceled',
    ],
  },
  'each account has its own login and its own balance': {
    // Both balances are requested at once, and each connection needs its own login. For spot the
    // total is 1 + 2 = 3. For futures the margin counts as used with the frozen part, 1 + 2 = 3,
    // which with the 5 available makes 8.
    call: (exchange) => Promise.all([exchange.watchBalance(), exchange.watchBalance({ type: 'swap' })]),
    streams: Object.fromEntries(
      [
        [spot, { available: '1', frozen: '2' }] as const,
        [futures, { available: '5', frozen: '1', margin: '2', unrealized_pnl: '0' }] as const,
      ].map(([url, entry]) => [
        url,
        [
          ...loggedIn,
          sends('balance.subscribe', { ccy_list: expect.any(Array) }),
          push('balance', { balance_list: [{ ccy: 'USDT', updated_at: now, ...entry }] }),
        ],
      ]),
    ),
    returns: [{ USDT: { free: 1, used: 2, total: 3 } }, { USDT: { used: 3, total: 8 } }],
  },
});
