/*
 * Plays scripted WebSocket and REST exchanges against the bitstamp client and compares what its
 * watch calls return or throw. Builders at the top make the frames; a case then pairs its calls
 * with REST answers under dialogue, frames under streams and the expected outcome. The order of
 * the frames matters, because the cases turn on what arrives before or after a snapshot, a refusal
 * or a new token.
 */
import { expect } from 'vitest';
import { ArgumentsRequired, AuthenticationError } from '../../../marlix/base/errors.ts';
import type { Dict } from '../../../marlix/base/records.ts';
import { bitstamp } from '../../../marlix/pro/bitstamp.ts';
import { failureOf, inTurn, testStreams } from '../streamingHarness.ts';

const url = 'wss://ws.bitstamp.net';
const [btc, xrp] = ['BTC/USD', 'XRP/EUR'];
const markets = [
  { id: 'btcusd', symbol: btc },
  { id: 'xrpeur', symbol: xrp },
];

const subscribes = (channel: string, auth?: string) => ({
  sends: { event: 'bts:subscribe', data: { channel, auth } },
});
/**
 * The reply is worked out from the subscribe frame, so it names whichever channel was asked for.
 */
const confirmed = {
  gets: ({ data }: Dict) => ({ event: 'bts:subscription_succeeded', channel: data.channel }),
};
const refusal = (code: number | null) => ({ gets: { event: 'bts:error', channel: '', data: { code } } });
/**
 * micro needs two digits: 19 gives 1735787045000019, a sixteen-digit time in microseconds, and the
 * age of a book is judged by that ending.
 */
const levels = (micro: number, bid: string) => ({
  timestamp: '1735787045',
  microtimestamp: `17357870450000${micro}`,
  asks: [],
  bids: [bid.split(' ')],
});
const change = (micro: number, bid: string) => ({
  gets: { event: 'data', channel: 'diff_order_book_btcusd', data: levels(micro, bid) },
});
const bidsOf = async (call: Promise<Dict>) => (await call).bids.map((level: number[]) => level.join(' '));

const newToken = 'POST /api/v2/websockets_token/';
const token = (text: string) => ({ token: text, valid_sec: 60, user_id: 42 });
/**
 * The 42 in the channel is the user_id that comes with the token, so the two must agree.
 */
const order = (id: string, event: string, id_str: string, amount_str: string) => ({
  gets: {
    event,
    channel: `private-my_orders_${id}-42`,
    data: { id_str, order_type: 1, order_subtype: 4, amount_at_create: '2', amount_str, datetime: '5' },
  },
});

testStreams(bitstamp, { apiKey: 'key', secret: 'secret' }, markets, {
  'a snapshot older than the changes is fetched again, and every newer change is replayed': {
    settings: { options: { watchOrderBook: { snapshotDelay: 2 } } },
    // Snapshot 19 is older than the first change, 20, so it cannot be joined and a second one is
    // fetched. Snapshot 25 already covers change 20, hence no 120; changes 30 and 40 add 99 and
    // 98. Later the repeated 40 is ignored, so 140 stays out, and change 50 removes price 100 with
    // amount 0.
    call: async (exchange) => [
      await bidsOf(exchange.watchOrderBook(btc)),
      await bidsOf(exchange.watchOrderBook(btc)),
    ],
    dialogue: { 'GET /api/v2/order_book/btcusd/': inTurn(levels(19, '50 1'), levels(25, '100 1')) },
    streams: {
      [url]: [
        subscribes('diff_order_book_btcusd'),
        confirmed,
        change(20, '120 1'),
        change(30, '99 1'),
        change(40, '98 1'),
        { after: 'GET /api/v2/order_book/btcusd/' },
        { after: 'GET /api/v2/order_book/btcusd/' },
        change(40, '140 1'),
        change(50, '100 0'),
      ],
    },
    returns: [
      ['100 1', '99 1', '98 1'],
      ['99 1', '98 1'],
    ],
  },

  'an error without a known code fails the call too, and the next one subscribes again': {
    // The microseconds are cut, not rounded: 1735787045123999 becomes 1735787045123. The cost is
    // 100 * 2 = 200.
    call: async (exchange) => [await failureOf(exchange.watchTrades(btc)), await exchange.watchTrades(btc)],
    streams: {
      [url]: [
        subscribes('live_trades_btcusd'),
        refusal(null),
        subscribes('live_trades_btcusd'),
        {
          gets: {
            channel: 'live_trades_btcusd',
            data: { id: 7, microtimestamp: '1735787045123999', type: 0, price: 100, amount: 2 },
          },
        },
      ],
    },
    returns: [
      expect.stringMatching(/^ExchangeError/),
      [{ id: '7', symbol: btc, timestamp: 1735787045123, side: 'buy', cost: 200 }],
    ],
  },

  'a refused token is replaced; a valid one serves a second market, and each call gets its own orders': {
    // Code 4009 makes the next call fetch t2, which then serves both markets. The orders arrive in
    // the opposite order to the calls, so each must be matched by its channel. A deleted order
    // with 0.0 left counts as closed, one with 1 left as canceled.
    call: async (exchange) => [
      await failureOf(exchange.watchOrders(btc)),
      ...(await Promise.all([exchange.watchOrders(btc), exchange.watchOrders(xrp)])),
    ],
    dialogue: { [newToken]: inTurn(token('t1'), token('t2')) },
    streams: {
      [url]: [
        subscribes('private-my_orders_btcusd-42', 't1'),
        refusal(4009),
        subscribes('private-my_orders_btcusd-42', 't2'),
        subscribes('private-my_orders_xrpeur-42', 't2'),
        order('xrpeur', 'order_deleted', 'o1', '0.0'),
        order('btcusd', 'order_deleted', 'o2', '1'),
      ],
    },
    returns: [
      expect.stringMatching(/^AuthenticationError/),
      [{ id: 'o2', status: 'canceled', side: 'sell', type: 'limit', timeInForce: 'IOC', timestamp: 5000 }],
      [{ id: 'o1', status: 'closed', symbol: xrp }],
    ],
  },

  'only a new subscription needs a token that has not run out': {
    // With valid_sec 0 a token has run out at once. The second BTC call still works on the running
    // subscription, while XRP has to fetch t2. The filled amount is 2 - 1 = 1.
    call: async (exchange) => {
      await exchange.watchOrders(btc);
      return [await exchange.watchOrders(btc), await exchange.watchOrders(xrp)];
    },
    dialogue: { [newToken]: inTurn({ ...token('t1'), valid_sec: 0 }, { ...token('t2'), valid_sec: 0 }) },
    streams: {
      [url]: [
        subscribes('private-my_orders_btcusd-42', 't1'),
        order('btcusd', 'order_created', 'o1', '2'),
        order('btcusd', 'order_changed', 'o1', '1'),
        subscribes('private-my_orders_xrpeur-42', 't2'),
        order('xrpeur', 'order_created', 'o2', '2'),
      ],
    },
    returns: [[{ id: 'o1', amount: 2, filled: 1, status: 'open' }], [{ id: 'o2' }]],
  },

  'without a token nothing is subscribed': {
    call: (exchange) => exchange.watchOrders(btc),
    dialogue: { [newToken]: { user_id: 42 } },
    streams: {},
    throws: new AuthenticationError(),
  },

  'orders need a symbol': {
    // The missing symbol is reported before a token is requested.
    call: (exchange) => exchange.watchOrders(),
    streams: {},
    throws: new ArgumentsRequired('bitstamp watchOrders() requires a symbol argument'),
  },
});
