/*
 * Plays conversations over the two cryptocom sockets, market data on one and everything that needs
 * a login on the other. The helpers build frames in both directions, and each case runs its calls
 * against one ordered script per address. Ids and nonces are derived from a clock that does not
 * move, so a script also fixes how many ids were drawn before a frame. Positions additionally take
 * their first state from an HTTP answer.
 */
import { createHmac } from 'node:crypto';
import { expect } from 'vitest';
import type { Dict } from '../../../marlix/base/records.ts';
import { cryptocom } from '../../../marlix/pro/cryptocom.ts';
import { credentials, markets, success } from '../exchanges/cryptocom/fixtures.ts';
import { failureOf, now, testStreams } from '../streamingHarness.ts';

const market = 'wss://stream.crypto.com/exchange/v1/market';
const user = 'wss://stream.crypto.com/exchange/v1/user';
const pair = 'BTC/USD';
const swap = 'BTC/USD:USD';
const t = 1735787045000;
const bookTerms = { book_subscription_type: 'SNAPSHOT_AND_UPDATE' };

const subscribes = (channel: string, more: Dict = {}) => ({
  sends: { method: 'subscribe', params: { channels: [channel], ...more }, nonce: now },
});
/** The clock stands still, so the ids count up from it. */
const unsubscribes = (count: number, channel: string, more: Dict = {}) => ({
  sends: {
    method: 'unsubscribe',
    params: { channels: [channel], ...more },
    nonce: now + count,
    id: now + count,
  },
});
/**
 * `count` is the number of ids drawn before this one. The login takes 0, so the first order after
 * it has 1.
 */
const requests = (count: number, method: string, params: Dict) => ({
  sends: { id: now + count, nonce: now + count, method: `private/${method}`, params },
});
/**
 * The answer echoes the id and method of the request it is given. `more` is spread last and can
 * replace the id, which lets a case answer an earlier request.
 */
const answered = (more: Dict = {}) => ({
  gets: ({ id, method }: Dict) => ({ id: Number(id), method, code: 0, ...more }),
});
/**
 * Records that name no instrument depend on the `instrument_name` beside them. Passing `{}` for
 * `more` leaves it out, as the position frames do.
 */
const push = (channel: string, data: Dict[], more: Dict = { instrument_name: 'BTC_USD' }) => ({
  gets: { id: -1, method: 'subscribe', code: 0, result: { channel, data, ...more } },
});

/**
 * Turns '99 2 3' into ['99', '2', '3']. The second value is the quantity, and a level also goes
 * when the third is 0.
 */
const levels = (side: string[]) => side.map((level) => level.split(' '));
const ofBook = { instrument_name: 'BTC_USD', subscription: 'book.BTC_USD.10', depth: 10 };
const snapshot = (u: number, ...bids: string[]) =>
  push('book', [{ u, t, bids: levels(bids), asks: [] }], ofBook);
/**
 * `pu` must equal the `u` that the book has reached. After `snapshot(5)` a change from 5 to 9
 * fits, and the next one must begin at 9.
 */
const change = (pu: number, u: number, ...bids: string[]) =>
  push('book.update', [{ pu, u, t: t + 1, update: { bids: levels(bids) } }], ofBook);
/**
 * Puts the sequence number before the levels, so that one string such as '5: 100,1,1' checks both.
 */
const bookOf = async (call: Promise<Dict>) => {
  const { nonce, bids } = await call;
  return `${nonce}: ${bids.join(' ')}`;
};

/**
 * The same number serves as id and nonce, and so stands twice in the signed text, on both sides of
 * the key. A repeated login needs a higher `count`, and with it a new signature.
 */
function login(count = 0) {
  const nonce = String(now + count);
  const sig = createHmac('sha256', 'secret').update(`public/auth${nonce}key${nonce}`).digest('hex');
  return { sends: { id: now + count, nonce, method: 'public/auth', api_key: 'key', sig } };
}

const purchase = (quantity: string) => ({
  instrument_name: 'BTC_USD',
  side: 'BUY',
  type: 'LIMIT',
  price: '100',
  quantity,
  broker_id: 'MARLIX',
  spot_margin: 'SPOT',
});
const position = (quantity: string) => ({ instrument_name: 'BTCUSD-PERP', quantity });
const positions = (quantity: string) =>
  push('user.position_balance', [{ positions: [position(quantity)] }], {});
/**
 * Shows side and size together, because a position that turns is reported as two entries: the old
 * side at 0 and the new one.
 */
const sizesOf = async (call: Promise<Dict[]>) =>
  (await call).map(({ side, contracts }) => `${side} ${contracts}`).join();

testStreams(cryptocom, credentials, markets, {
  'a gap ends the book, the next call starts afresh, and it ends at the depth that it has': {
    // The change before the snapshot and the frame for depth 50 have no effect. The change from 5
    // to 9 removes 100, and also 98, whose quantity is 1 but whose third value is 0, so 99 and 97
    // remain. The next change starts at 10 instead of 9 and fails the waiting call, after which a
    // new call has to subscribe again. Just one unsubscription goes out, for depth 10, although
    // the first request to end it names 50.
    call: async (exchange) => [
      await bookOf(exchange.watchOrderBook(pair, 10)),
      await bookOf(exchange.watchOrderBook(pair, 10)),
      await failureOf(exchange.watchOrderBook(pair, 10)),
      await bookOf(exchange.watchOrderBook(pair, 10)),
      await exchange.unWatchOrderBook(pair, { limit: 50 }),
      await exchange.unWatchOrderBook(pair),
    ],
    streams: {
      [market]: [
        subscribes('book.BTC_USD.10', bookTerms),
        change(1, 2, '1 1 1'),
        snapshot(5, '100 1 1', '99 2 3', '98 1 1'),
        push('book', [{ u: 6, bids: [] }], { ...ofBook, subscription: 'book.BTC_USD.50' }),
        change(5, 9, '100 0 0', '98 1 0', '97 4 2'),
        change(10, 11, '96 1 1'),
        subscribes('book.BTC_USD.10', bookTerms),
        snapshot(20, '90 1 1'),
        unsubscribes(2, 'book.BTC_USD.10', bookTerms),
        answered(),
      ],
    },
    returns: [
      '5: 100,1,1 99,2,3 98,1,1',
      '9: 99,2,3 97,4,2',
      expect.stringMatching(/^ChecksumError/),
      '20: 90,1,1',
      true,
      true,
    ],
  },
  'without the check a gap starts the book afresh, and a limit between its depths cuts it': {
    settings: { options: { watchOrderBook: { checksum: false } } },
    // A limit of 1 subscribes to depth 10.
    call: async (exchange) => {
      await exchange.watchOrderBook(pair, 1, { bookUpdateFrequency: 100 });
      // The change starts at 7 while the book stands at 5, so the client subscribes again by
      // itself, with the frequency that the first call gave. The change from 8 to 9 comes before
      // the new snapshot and is dropped. The snapshot has two levels, of which the limit of 1
      // leaves 90.
      return bookOf(exchange.watchOrderBook(pair, 1));
    },
    streams: {
      [market]: [
        subscribes('book.BTC_USD.10', { ...bookTerms, book_update_frequency: 100 }),
        snapshot(5, '100 1 1'),
        change(7, 8, '99 1 1'),
        subscribes('book.BTC_USD.10', { ...bookTerms, book_update_frequency: 100 }),
        change(8, 9, '98 1 1'),
        snapshot(20, '90 1 1', '89 1 1'),
      ],
    },
    returns: '20: 90,1,1',
  },
  'the best prices outlive the ticker and the refusal of another channel; heartbeats are answered': {
    // Ticker and best prices share one channel, so a single subscription serves both, and ending
    // the ticker sends nothing while the best prices still use it. The refusal has the id -1 and
    // names no channel, yet it must fail the candles alone. They can then be subscribed again. The
    // heartbeat has to be answered with its own id, 7.
    call: async (exchange) => [
      ...(await Promise.all([exchange.watchTicker(pair), exchange.watchBidsAsks([pair])])),
      await exchange.unWatchTicker(pair),
      ...(await Promise.all([exchange.watchBidsAsks([pair]), failureOf(exchange.watchOHLCV(pair, '1w'))])),
      await exchange.watchOHLCV(pair, '1w'),
    ],
    streams: {
      [market]: [
        subscribes('ticker.BTC_USD'),
        { gets: { id: 7, method: 'public/heartbeat', code: 0 } },
        { sends: { id: 7, method: 'public/respond-heartbeat' } },
        push('ticker', [{ i: 'BTC_USD', t, a: '105', c: '0.05', b: '104', bs: '2', k: '106', ks: '3' }]),
        subscribes('candlestick.7D.BTC_USD'),
        { gets: { id: -1, method: 'subscribe', code: 40003, message: 'Unknown channel' } },
        push('ticker', [{ i: 'BTC_USD', b: '103' }]),
        subscribes('candlestick.7D.BTC_USD'),
        push('candlestick', [{ t, o: '1', h: '4', l: '1', c: '2', v: '9' }], {
          instrument_name: 'BTC_USD',
          interval: '7D',
        }),
      ],
    },
    returns: [
      { symbol: pair, last: 105, percentage: 5, bidVolume: 2, askVolume: 3 },
      { [pair]: { bid: 104, ask: 106, askVolume: 3, timestamp: t } },
      true,
      { [pair]: { bid: 103 } },
      expect.stringMatching(/^BadRequest/),
      [[t, 1, 4, 1, 2, 9]],
    ],
  },
  'a refused login is tried again, and own trades stay apart from the public ones': {
    // The second call logs in with a fresh id, and the later private calls use that login. Trade
    // m1 names no instrument and takes the one of its frame, while m2 keeps its own. The empty
    // public frame must not end the wait for trades. Of the balance of 3, 1 is reserved, which
    // leaves 2 free.
    call: async (exchange) => [
      await failureOf(exchange.watchMyTrades()),
      await exchange.watchMyTrades(),
      await exchange.watchTrades(pair),
      await exchange.watchOrders(pair),
      await exchange.watchBalance(),
    ],
    streams: {
      [user]: [
        login(),
        answered({ code: 40101 }),
        login(1),
        answered(),
        subscribes('user.trade'),
        push('user.trade', [{ trade_id: 'm1' }, { trade_id: 'm2', instrument_name: 'ETH_USDT' }]),
        subscribes('user.order.BTC_USD'),
        push('user.order.BTC_USD', [{ order_id: 'o1', instrument_name: 'BTC_USD', status: 'ACTIVE' }]),
        subscribes('user.balance'),
        push('user.balance', [
          { position_balances: [{ instrument_name: 'BTC', quantity: '3', reserved_qty: '1' }] },
        ]),
      ],
      [market]: [
        subscribes('trade.BTC_USD'),
        push('trade', []),
        push('trade', [{ d: 'p1', t, p: '100', q: '2' }]),
      ],
    },
    returns: [
      expect.stringMatching(/^AuthenticationError/),
      [
        { id: 'm1', symbol: pair },
        { id: 'm2', symbol: 'ETH/USDT' },
      ],
      [{ id: 'p1', symbol: pair, cost: 200 }],
      [{ id: 'o1', status: 'open' }],
      { BTC: { free: 2, used: 1, total: 3 } },
    ],
  },
  'positions begin with the snapshot, and one that is turned or closed leaves nothing open': {
    // The sign of the quantity gives the side, so the snapshot of -2 is 'sell 2'. A push of 1
    // turns the position, and the sell side has to be reported with 0, or a caller would go on
    // counting it. The last push, 0, keeps the side that was open before.
    call: async (exchange) => [
      await sizesOf(exchange.watchPositions([swap])),
      await sizesOf(exchange.watchPositions([swap])),
      await sizesOf(exchange.watchPositions([swap])),
      await sizesOf(exchange.watchPositions([swap])),
    ],
    dialogue: { 'POST /exchange/v1/private/get-positions': success({ data: [position('-2')] }) },
    streams: {
      [user]: [login(), answered(), subscribes('user.position_balance'), ...['1', '3', '0'].map(positions)],
    },
    returns: ['sell 2', 'sell 0,buy 1', 'buy 3', 'buy 0'],
  },
  'orders of one millisecond get their own answers, and a refusal for lack of a right leaves the login': {
    // Both orders start before either is answered and get the ids `now + 1` and `now + 2`. The
    // refusal of the second arrives first, so answers must be matched by id and not by order. No
    // new login follows it. A cancellation answered with code 0 but without a result is still a
    // failure, whereas cancelling all orders accepts such an answer. With `trigger` the request
    // goes to the advanced method.
    call: async (exchange) => [
      ...(await Promise.all([
        exchange.createOrderWs(pair, 'limit', 'buy', 1, 100),
        failureOf(exchange.createOrderWs(pair, 'limit', 'buy', 2, 100)),
      ])),
      await exchange.editOrderWs('o1', pair, 'limit', 'buy', 1, 99),
      await failureOf(exchange.cancelOrderWs('', pair, { clientOrderId: 'c1' })),
      await exchange.cancelAllOrdersWs(pair),
      await exchange.cancelAllOrdersWs(pair, { trigger: true }),
    ],
    streams: {
      [user]: [
        login(),
        answered(),
        requests(1, 'create-order', purchase('1')),
        requests(2, 'create-order', purchase('2')),
        answered({ code: 10002 }),
        answered({ id: now + 1, result: { order_id: 'o1' } }),
        requests(3, 'amend-order', { order_id: 'o1', new_quantity: '1', new_price: '99' }),
        answered({ result: { order_id: 'o1' } }),
        requests(4, 'cancel-order', { client_oid: 'c1' }),
        answered(),
        requests(5, 'cancel-all-orders', { instrument_name: 'BTC_USD' }),
        answered(),
        requests(6, 'advanced/cancel-all-orders', { instrument_name: 'BTC_USD' }),
        answered(),
      ],
    },
    returns: [
      { id: 'o1', symbol: pair },
      expect.stringMatching(/^PermissionDenied/),
      { id: 'o1' },
      expect.stringMatching(/^BadResponse/),
      { method: 'private/cancel-all-orders', code: 0 },
      { method: 'private/advanced/cancel-all-orders', code: 0 },
    ],
  },
});
