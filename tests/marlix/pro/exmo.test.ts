/*
 * Runs the exmo client through scripted conversations on its public, spot and margin connections
 * and checks the books, tickers, balances, orders and trades that come out. Public scripts start
 * with a subscription, while private ones must first get through a signed login. Request ids are
 * chosen by the client, so replies are built from the frame it has just sent. Data frames carry a
 * topic instead, and state gathered from them is kept between the successive calls of a scenario.
 */
import { createHmac } from 'node:crypto';
import { expect } from 'vitest';
import type { Dict } from '../../../marlix/base/records.ts';
import { exmo } from '../../../marlix/pro/exmo.ts';
import { bidsAfterChange, bidsDown } from '../bookWindow.ts';
import { failureOf, now, testStreams } from '../streamingHarness.ts';

const [open, spot, margin] = ['/v1/public', '/v1/private', '/v1/margin/private'];
const [BTC, ETH] = ['BTC/USD', 'ETH/USD'];
/**
 * The ids use an underscore and the symbols a slash, so topics and pairs in frames must be
 * translated in both directions.
 */
const markets = [
  { id: 'BTC_USD', symbol: BTC },
  { id: 'ETH_USD', symbol: ETH },
];

/**
 * The client numbers its requests itself, so any number passes here; the topics must match in
 * content and order.
 */
const subscribes = (...topics: string[]) => ({
  sends: { method: 'subscribe', id: expect.any(Number), topics },
});
/**
 * Takes the id from the request the client sent, so that the reply is matched to it. It serves for
 * acceptance and refusal alike.
 */
const answer = (event: string) => ({ gets: ({ id }: Dict) => ({ event, id }) });
const snapshot = (topic: string, data: unknown) => ({ gets: { event: 'snapshot', ts: now, topic, data } });
const update = (topic: string, data: unknown) => ({ gets: { event: 'update', ts: now, topic, data } });
/**
 * The signed text is the key directly followed by the nonce, and the digest is base64. It matches
 * only while the client's nonce equals `now`, which `login` therefore expects as well.
 */
const sign = createHmac('sha512', 'secret').update(`key${now}`).digest('base64');
const login = { sends: { method: 'login', id: expect.any(Number), api_key: 'key', sign, nonce: now } };
const loggedIn = [login, answer('logged_in')];
const books = 'spot/order_book_updates:BTC_USD';

testStreams(exmo, { apiKey: 'key', secret: 'secret' }, markets, {
  'a book waits for its snapshot, and an unknown frame harms nobody': {
    // The first update comes before any snapshot and must be dropped, or bid 1 would show up. The
    // `news` frame has no topic and is passed over. Quantity 0 then deletes 100, and 99 takes its
    // place. The third number of a level is not part of the result.
    call: async (exchange) => {
      // An aggregation of 1 still leads to the plain topic without a suffix.
      const bids = async () =>
        (await exchange.watchOrderBook(BTC, undefined, { aggregation: 1 })).bids.join(' ');
      return [await bids(), await bids()];
    },
    streams: {
      [open]: [
        subscribes(books),
        update(books, { bid: [['1', '1']] }),
        { gets: { event: 'news' } },
        snapshot(books, { bid: [['100', '1', '100']], ask: [] }),
        update(books, {
          bid: [
            ['100', '0', '0'],
            ['99', '2', '198'],
          ],
        }),
      ],
    },
    returns: ['100,1', '99,2'],
  },
  'a level that has fallen out of the 400 best does not stay': {
    // The expected numbers are the count, the best and the last bid. With 400 bids from 1000 down
    // to 601, the new 1001 pushes out 601, so there are still 400 and the last is 602. Without the
    // cut the book would grow to 401 and keep a level the exchange no longer updates.
    call: (exchange) => bidsAfterChange(() => exchange.watchOrderBook(BTC)),
    streams: {
      [open]: [
        subscribes(books),
        snapshot(books, { bid: bidsDown(400).map((level) => level.split(' ')), ask: [] }),
        update(books, { bid: [['1001', '1', '1001']] }),
      ],
    },
    returns: [400, 1001, 602],
  },
  'a refused subscription is tried again, and a call gets all tickers that are kept': {
    // The refusal rejects the first call with the raw frame in its message. The next call must
    // send the same subscription again instead of waiting on the refused one. The last result
    // lists both symbols although its frame brought only ETH, because earlier tickers are kept.
    call: async (exchange) => {
      const tickers = async () => Object.keys(await exchange.watchTickers([BTC, ETH]));
      return [await failureOf(tickers()), await tickers(), await tickers()];
    },
    streams: {
      [open]: [
        subscribes('spot/ticker:BTC_USD', 'spot/ticker:ETH_USD'),
        answer('error'),
        subscribes('spot/ticker:BTC_USD', 'spot/ticker:ETH_USD'),
        update('spot/ticker:BTC_USD', { last_trade: '100' }),
        update('spot/ticker:ETH_USD', { last_trade: '10' }),
      ],
    },
    returns: [
      'NotSupported: exmo received an unsupported message: {"event":"error","id":1}',
      [BTC],
      [BTC, ETH],
    ],
  },
  'a refused login is tried again, and spot and margin keep their balances apart': {
    // A refused login must not be remembered: the second call sends a new one. In the spot
    // snapshot BTC has 1 free and 0.5 reserved, total 1.5. The update names BTC only, so its total
    // becomes 2 while USD stays at 7. Margin subscribes to `margin/wallet` but is answered under
    // `margin/wallets`. `exchange.balance` is read last, to show that margin's 9 has not
    // overwritten spot's 2.
    call: async (exchange) => [
      await failureOf(exchange.watchBalance()),
      await exchange.watchBalance(),
      await exchange.watchBalance(),
      await exchange.watchBalance({ type: 'margin' }),
      exchange.balance,
    ],
    streams: {
      [spot]: [
        login,
        answer('error'),
        ...loggedIn,
        subscribes('spot/wallet'),
        snapshot('spot/wallet', { balances: { BTC: '1', USD: '7' }, reserved: { BTC: '0.5', USD: '0' } }),
        update('spot/wallet', { currency: 'BTC', balance: '2', reserved: '0' }),
      ],
      [margin]: [
        ...loggedIn,
        subscribes('margin/wallet'),
        snapshot('margin/wallets', { BTC: { free: '4', used: '5', balance: '9' } }),
      ],
    },
    returns: [
      expect.stringMatching(/^AuthenticationError/),
      { BTC: { free: 1, used: 0.5, total: 1.5 } },
      { total: { BTC: 2, USD: 7 } },
      { BTC: { free: 4, used: 5, total: 9 } },
      { spot: { total: { BTC: 2 } }, margin: { total: { BTC: 9 } } },
    ],
  },
  'margin tells the time in nanoseconds': {
    // Dividing 1699999000123456700 by a million and dropping the rest gives 1_699_999_000_123
    // milliseconds. The value is sent as text, since it is beyond the integers a number holds
    // exactly. Both topics share one login.
    call: async (exchange) => [
      await exchange.watchOrders(BTC, undefined, undefined, { type: 'margin' }),
      await exchange.watchMyTrades(BTC, undefined, undefined, { type: 'margin' }),
    ],
    streams: {
      [margin]: [
        ...loggedIn,
        subscribes('margin/orders'),
        update('margin/orders', { order_id: '7', pair: 'BTC_USD', created: '1699999000123456700' }),
        subscribes('margin/user_trades'),
        update('margin/user_trades', { trade_id: 8, pair: 'BTC_USD', trade_dt: '1699999000123456700' }),
      ],
    },
    returns: [[{ timestamp: 1_699_999_000_123 }], [{ timestamp: 1_699_999_000_123 }]],
  },
  'the last trade of an order is not all that was filled': {
    // Filled is 5 - 2 = 3, and cost is 3 at the order's price of 100. The last trade covers only 1
    // of those 3, at 101, so it appears in `trades` but gives no average. A `client_id` of 0 means
    // none, and `limit_sell` yields the side. Trade ids come as numbers or text and leave as text.
    call: async (exchange) => [await exchange.watchOrders(BTC), await exchange.watchMyTrades()],
    streams: {
      [spot]: [
        ...loggedIn,
        subscribes('spot/orders'),
        update('spot/orders', {
          order_id: '7',
          client_id: '0',
          pair: 'BTC_USD',
          type: 'limit_sell',
          price: '100',
          original_quantity: '5',
          quantity: '2',
          last_trade_id: '8',
          last_trade_price: '101',
          last_trade_quantity: '1',
        }),
        subscribes('spot/user_trades'),
        update('spot/user_trades', { trade_id: 8, order_id: 7, pair: 'BTC_USD', type: 'sell' }),
      ],
    },
    returns: [
      [
        {
          side: 'sell',
          clientOrderId: undefined,
          filled: 3,
          cost: 300,
          average: undefined,
          trades: [{ id: '8', cost: 101 }],
        },
      ],
      [{ id: '8', symbol: BTC }],
    ],
  },
});
