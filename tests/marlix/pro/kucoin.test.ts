/*
 * Plays scripted conversations against the kucoin and kucoinfutures streaming classes: a case
 * holds a call, the HTTP replies, the socket frames under the address they belong to, and the
 * expected outcome. The builders at the top produce the frames of two protocols, the classic one
 * with topics and the unified one with channels, so that a script reads as a dialogue. Request ids
 * are written out and run on through subscriptions, unsubscriptions, pings and even new
 * connections, so a call added to a case shifts the ids behind it. The order of steps matters as
 * well, because books, orders and positions grow from one frame to the next.
 */
import { expect } from 'vitest';
import { BadRequest } from '../../../marlix/base/errors.ts';
import type { Dict } from '../../../marlix/base/records.ts';
import { kucoin } from '../../../marlix/pro/kucoin/index.ts';
import { kucoinfutures } from '../../../marlix/pro/kucoinfutures.ts';
import { credentials, markets, success, unified } from '../exchanges/kucoin/fixtures.ts';
import { failureOf, inTurn, testStreams } from '../streamingHarness.ts';

const pair = 'BTC/USDT';
const swap = 'BTC/USDT:USDT';
/**
 * A whole number of seconds, so that `ts / 1000` in the candle frames stays an integer.
 */
const ts = 1735787045000;
/**
 * The same instant with six more digits. It is text because a number of nineteen digits would lose
 * its last ones; the results expect plain `ts`, so those six digits have to be dropped.
 */
const nanoseconds = `${ts}123456`;

/**
 * The interval of 18 seconds returns as `passes: 18_000` in the case about pings. The endpoint can
 * be replaced to send the next connection to another server.
 */
const bullet = (token: string, endpoint = 'wss://push.kucoin.com/') =>
  success({ token, instanceServers: [{ endpoint, pingInterval: 18_000 }] });
/**
 * The id decides the rest of the address: `privateFutures` gives `token=token-privateFutures` and
 * `privateChannel=true`, while `public` gives `false`. A token passed by hand tells apart several
 * connections with the same id.
 */
const classic = (connectId: string, token = `token-${connectId}`) =>
  `wss://push.kucoin.com/?token=${token}&privateChannel=${connectId.startsWith('private')}&connectId=${connectId}`;
/**
 * The key spells out the host, because the contracts negotiate on the same path of a different
 * one.
 */
const publicSpot = { 'POST https://api.kucoin.com/api/v1/bullet-public': bullet('token-public') };
const privateSpot = { 'POST https://api.kucoin.com/api/v1/bullet-private': bullet('token-private') };
const publicFutures = {
  'POST https://api-futures.kucoin.com/api/v1/bullet-public': bullet('token-publicFutures'),
};
const privateFutures = {
  'POST https://api-futures.kucoin.com/api/v1/bullet-private': bullet('token-privateFutures'),
};
/**
 * This reply names no server, unlike `bullet`, so the address in `utaPrivate` cannot come from it.
 */
const utaToken = { 'POST /api/v2/bullet-private': success({ token: 'token-uta' }) };
const utaSpot = 'wss://x-push-spot.kucoin.com';
const utaPrivate = 'wss://wsapi-push.kucoin.com/?token=token-uta';

/**
 * `more` is spread last, so it can add members such as `privateChannel` and also replace `type`,
 * which `unsubscribes` relies on. The id travels as text.
 */
const subscribes = (id: number, topic: string, more: Dict = {}) => ({
  sends: { id: String(id), type: 'subscribe', topic, response: true, ...more },
});
const own = { privateChannel: true };
const unsubscribes = (id: number, topic: string) => subscribes(id, topic, { type: 'unsubscribe' });
/**
 * Echoes the id of the frame it is handed, so one step can answer a subscription or an
 * unsubscription whatever its number.
 */
const acknowledged = { gets: ({ id }: Dict) => ({ id, type: 'ack' }) };
const push = (topic: string, subject: string, data: Dict) => ({
  gets: { type: 'message', topic, subject, data },
});
/**
 * `fields` come last on purpose: a case ends a channel by passing `action: 'unsubscribe'` among
 * them.
 */
const utaSubscribes = (id: number, channel: string, fields: Dict) => ({
  sends: { id: String(id), action: 'subscribe', channel, ...fields },
});
const ofPair = { tradeType: 'SPOT', symbol: 'BTC-USDT' };
const wholeBook = { ...ofPair, depth: 'increment@10ms' };
/**
 * A push calls the depth `dp` where the subscription calls it `depth`, and `t` tells whether the
 * frame is a snapshot or a delta.
 */
const wholeFeed = (t: string) => ({ t, dp: 'increment@10ms' });
/**
 * `more` lands beside `T` and `d`, not inside the data; that is where book frames carry `t` and
 * `dp`.
 */
const utaPush = (T: string, d: Dict, more: Dict = {}) => ({ gets: { T, d, ...more } });

/**
 * Splits on spaces whatever the number of parts: '98 3 16' becomes price, size and the sequence of
 * that change. The case about position ids uses it for pairs of id and size.
 */
const levels = (side: string[]) => side.map((level) => level.split(' '));
/**
 * Turns the bids into new strings as soon as the call resolves, so a later frame that changes the
 * same book cannot alter what was noted.
 */
const bidsOf = async (call: Promise<Dict>) =>
  (await call).bids.map(([price, size]: number[]) => `${price} ${size}`);
const restBook = (sequence: number, ...bids: string[]) =>
  success({ sequence: String(sequence), bids: levels(bids), asks: [] });
/**
 * One frame may cover several sequences, both ends included: 15 to 16 follows on 14 and leaves the
 * book at 16.
 */
const pairDelta = (sequenceStart: number, sequenceEnd: number, ...bids: string[]) =>
  push('/market/level2:BTC-USDT', 'trade.l2update', {
    symbol: 'BTC-USDT',
    sequenceStart,
    sequenceEnd,
    changes: { bids: levels(bids), asks: [] },
  });
/**
 * A contract frame holds one change under one sequence, written as price, side and size;
 * '99,buy,0' removes the bid at 99.
 */
const contractDelta = (sequence: number, change: string) =>
  push('/contractMarket/level2:XBTUSDTM', 'level2', { sequence, change, timestamp: ts });
/**
 * The prices from 100 down to 81, best bid first.
 */
const twenty = Array.from({ length: 20 }, (_, place) => 100 - place);
/**
 * With a delay of 0 the first delta already asks for the snapshot, where the first case below
 * needs six updates for that.
 */
const withoutDelay = (more: Dict = {}) => ({
  options: { uta: false, watchOrderBook: { snapshotDelay: 0, ...more } },
});

/**
 * `data` is spread over the defaults, so a case names only what differs from a plain order `o1` of
 * 2 at 100.
 */
const orderChange = (data: Dict, topic = '/spotMarket/tradeOrders') =>
  push(topic, 'orderChange', { symbol: 'BTC-USDT', orderId: 'o1', size: '2', price: '100', ...data });
/**
 * The part of `relationEvent` before the dot decides which account the change belongs to. The hold
 * stays at 1, so a total is `available` plus 1.
 */
const balanceChange = (relationEvent: string, available: string) =>
  push('/account/balance', 'account.balance', { relationEvent, currency: 'USDT', available, hold: '1' });
const positionChange = (data: Dict) => push('/contract/position:XBTUSDTM', 'position.change', data);
const sizesOf = async (call: Promise<Dict[]>) =>
  (await call).map(({ side, contracts }) => `${side} ${contracts}`);

testStreams(kucoin, credentials, markets, {
  'the sixth update asks for a snapshot that no limit cuts, and the later ones follow; a gap fails the book':
    {
      // Sequences 10 to 14 and the frame 15 to 16 make six updates. The first snapshot, at 1, is
      // too old to join them, so a second one is requested. From 15 on, only the change '98 3 16'
      // is newer and gets in. The repeated 16 is passed over, which is why no bid at 1 shows up;
      // 17 removes the bid at 100; 19 comes without 18 and fails the third call. The limit of 20
      // must not appear in the snapshot request.
      call: async (exchange) => [
        await bidsOf(exchange.watchOrderBook(pair, 20)),
        await bidsOf(exchange.watchOrderBook(pair, 20)),
        await failureOf(exchange.watchOrderBook(pair, 20)),
      ],
      dialogue: {
        ...publicSpot,
        'GET /api/v3/market/orderbook/level2?symbol=BTC-USDT': inTurn(
          restBook(1, '1 1'),
          restBook(15, '100 1', '99 2'),
        ),
      },
      streams: {
        [classic('public')]: [
          subscribes(1, '/market/level2:BTC-USDT'),
          acknowledged,
          ...[10, 11, 12, 13, 14].map((sequence) => pairDelta(sequence, sequence, '1 1')),
          pairDelta(15, 16, '98 3 16'),
          { after: 'GET /api/v3/market/orderbook/level2?symbol=BTC-USDT' },
          { after: 'GET /api/v3/market/orderbook/level2?symbol=BTC-USDT' },
          pairDelta(16, 16, '1 1'),
          pairDelta(17, 17, '100 0 17'),
          pairDelta(19, 19, '1 1'),
        ],
      },
      returns: [['100 1', '99 2', '98 3'], ['99 2', '98 3'], expect.stringMatching(/^ChecksumError/)],
    },
  'a contract goes by its sequence, and without `checksum` starts afresh after a gap': {
    settings: withoutDelay({ checksum: false }),
    // The snapshot at 4 takes in the waiting change 5, which adds 99. A second 5 is old and
    // ignored. Then 9 leaves a gap after 5: instead of an error, a new snapshot is fetched on the
    // same subscription. That one is at 9 itself, so the change numbered 9 is not applied again
    // and the bid at 1 stays out.
    call: async (exchange) => [
      await bidsOf(exchange.watchOrderBook(swap)),
      await bidsOf(exchange.watchOrderBook(swap)),
    ],
    dialogue: {
      ...publicFutures,
      'GET /api/v1/level2/snapshot?symbol=XBTUSDTM': inTurn(restBook(4, '100 1'), restBook(9, '90 1')),
    },
    streams: {
      [classic('publicFutures')]: [
        subscribes(1, '/contractMarket/level2:XBTUSDTM'),
        contractDelta(5, '99,buy,2'),
        { after: 'GET /api/v1/level2/snapshot?symbol=XBTUSDTM' },
        contractDelta(5, '1,buy,1'),
        contractDelta(9, '1,buy,1'),
      ],
    },
    returns: [['100 1', '99 2'], ['90 1']],
  },
  'the whole book of a contract is not asked for again when the price leaves it': {
    settings: withoutDelay(),
    // Change 4 is no newer than the snapshot at 4 and is dropped. Changes 5 to 23 then remove the
    // bids from 99 down to 81, one each, and leave 100 alone. The book shrinks far below its
    // twenty levels, and that must not count as a reason to load it again.
    call: async (exchange) => {
      // Loops until the end state is reached, so the case does not depend on how many frames are
      // applied between two calls.
      for (;;) {
        const bids = await bidsOf(exchange.watchOrderBook(swap));
        if (bids.length === 1) return bids;
      }
    },
    dialogue: {
      ...publicFutures,
      'GET /api/v1/level2/snapshot?symbol=XBTUSDTM': restBook(4, ...twenty.map((price) => `${price} 1`)),
    },
    streams: {
      [classic('publicFutures')]: [
        subscribes(1, '/contractMarket/level2:XBTUSDTM'),
        contractDelta(4, '1,buy,1'),
        { after: 'GET /api/v1/level2/snapshot?symbol=XBTUSDTM' },
        ...twenty.slice(1).map((price, place) => contractDelta(5 + place, `${price},buy,0`)),
      ],
    },
    returns: ['100 1'],
  },
  'a book of fixed depth is replaced by each frame, and ends on the channel that it has': {
    // A limit of 5 selects a topic with complete frames: after the second one the bid at 100 is
    // gone, and the increment for the same pair in between changes nothing. Unwatching with a
    // limit of 50 still ends the topic of depth 5, because that is what was subscribed. The last
    // call finds nothing left to end, sends no message and yet returns true.
    call: async (exchange) => [
      await bidsOf(exchange.watchOrderBook(pair, 5)),
      await bidsOf(exchange.watchOrderBook(pair, 5)),
      await exchange.unWatchOrderBook(pair, { limit: 50 }),
      await exchange.unWatchOrderBook(pair),
    ],
    dialogue: publicSpot,
    streams: {
      [classic('public')]: [
        subscribes(1, '/spotMarket/level2Depth5:BTC-USDT'),
        push('/spotMarket/level2Depth5:BTC-USDT', 'level2', { bids: levels(['100 1']), timestamp: ts }),
        pairDelta(1, 1, '1 1'),
        push('/spotMarket/level2Depth5:BTC-USDT', 'level2', { bids: levels(['99 1']), timestamp: ts }),
        unsubscribes(2, '/spotMarket/level2Depth5:BTC-USDT'),
        acknowledged,
      ],
    },
    returns: [['100 1'], ['99 1'], true, true],
  },
  'the unified streams: a book of each depth, a ticker, candles and trades': {
    settings: { options: { uta: true, watchOrderBook: { snapshotDelay: 0 } } },
    // `utaDepth` wins over `depth`, so '5' is sent and not '50'. For the increments the snapshot
    // comes over HTTP at 6, and the delta 7 to 8 joins it; the frame with `dp` '5' in between
    // belongs to the other book, so its bid '100 2' must not appear. The candle counts in seconds
    // and the ticker in nanoseconds, and both have to come out as `ts`. The trade has no cost of
    // its own: 100 times 2 gives 200. Ending the candles needs the interval translated too, from
    // '1h' to '1hour'.
    call: async (exchange) => [
      await bidsOf(exchange.watchOrderBook(pair, undefined, { utaDepth: '5', depth: '50' })),
      await bidsOf(exchange.watchOrderBook(pair, undefined, { utaDepth: 'increment' })),
      await exchange.watchTicker(pair),
      await exchange.watchOHLCV(pair, '1h'),
      await exchange.watchTrades(pair),
      await exchange.unWatchOHLCV(pair, '1h'),
    ],
    dialogue: {
      'GET /api/ua/v2/market/orderbook?tradeType=SPOT&limit=FULL&symbol=BTC-USDT': restBook(6, '90 1'),
    },
    streams: {
      [utaSpot]: [
        utaSubscribes(1, 'obu', { ...ofPair, depth: '5' }),
        utaPush('obu.SPOT', { s: 'BTC-USDT', O: 3, b: levels(['100 1']) }, { t: 'snapshot', dp: '5' }),
        utaSubscribes(2, 'obu', { ...ofPair, depth: 'increment' }),
        utaPush('obu.SPOT', { s: 'BTC-USDT', O: 4, b: levels(['100 2']) }, { t: 'snapshot', dp: '5' }),
        utaPush('obu.SPOT', { s: 'BTC-USDT', O: 7, C: 8, b: [['89', '2']] }, { t: 'delta', dp: 'increment' }),
        utaSubscribes(3, 'ticker', ofPair),
        utaPush('ticker.SPOT', { s: 'BTC-USDT', b: '99', B: '1', a: '101', A: '2', M: nanoseconds }),
        utaSubscribes(4, 'kline', { ...ofPair, interval: '1hour' }),
        utaPush('kline.SPOT', { s: 'BTC-USDT', i: '1hour', O: ts / 1000, o: 2, h: 4, l: 1, c: 3, v: 9 }),
        utaSubscribes(5, 'trade', ofPair),
        utaPush('trade.SPOT', { s: 'BTC-USDT', ti: 't1', S: 'SELL', p: '100', q: '2' }),
        utaSubscribes(6, 'kline', { ...ofPair, interval: '1hour', action: 'unsubscribe' }),
        { gets: { id: '6', result: true } },
      ],
    },
    returns: [
      ['100 1'],
      ['90 1', '89 2'],
      { bid: 99, bidVolume: 1, ask: 101, askVolume: 2, timestamp: ts },
      [[ts, 2, 4, 1, 3, 9]],
      [{ id: 't1', side: 'sell', cost: 200 }],
      true,
    ],
  },
  'the book of a unified account begins with a snapshot, and after a gap with another one': {
    settings: unified,
    // No HTTP reply is listed, since the stream itself opens with a snapshot at 5. The delta 6 to
    // 8 follows on it, removes 100 and adds 98. The next one starts at 12 instead of 9, so the
    // third call fails and the channel is unsubscribed. The fourth call subscribes again, and its
    // snapshot builds a new book: only 97 is left, nothing of the old levels.
    call: async (exchange) => [
      await bidsOf(exchange.watchOrderBook(pair)),
      await bidsOf(exchange.watchOrderBook(pair)),
      await failureOf(exchange.watchOrderBook(pair)),
      await bidsOf(exchange.watchOrderBook(pair)),
    ],
    streams: {
      [utaSpot]: [
        utaSubscribes(1, 'obu', wholeBook),
        utaPush(
          'obu.SPOT',
          { s: 'BTC-USDT', O: 5, C: 5, b: levels(['100 1', '99 1']) },
          wholeFeed('snapshot'),
        ),
        utaPush('obu.SPOT', { s: 'BTC-USDT', O: 6, C: 8, b: levels(['100 0', '98 2']) }, wholeFeed('delta')),
        utaPush('obu.SPOT', { s: 'BTC-USDT', O: 12, C: 13, b: levels(['97 1']) }, wholeFeed('delta')),
        utaSubscribes(2, 'obu', { ...wholeBook, action: 'unsubscribe' }),
        utaSubscribes(3, 'obu', wholeBook),
        utaPush('obu.SPOT', { s: 'BTC-USDT', O: 14, C: 14, b: levels(['97 1']) }, wholeFeed('snapshot')),
      ],
    },
    returns: [['100 1', '99 1'], ['99 1', '98 2'], expect.stringContaining('ChecksumError'), ['97 1']],
  },
  'classic tickers share one negotiation, and a refusal fails only its own call': {
    // Both tickers start together while only one token is on offer, so the second call has to wait
    // for the negotiation of the first. The error carries id 1 and therefore hits ETH alone;
    // `failureOf` turns it into a value, or `Promise.all` would reject as a whole. In the feed of
    // all tickers the symbol stands in the subject, and `NEW-USDT`, which is absent from the
    // result, must not settle the call. Best prices are subscribed with one joined topic but
    // arrive under the topic of a single symbol.
    call: async (exchange) => [
      ...(await Promise.all([failureOf(exchange.watchTicker('ETH/USDT')), exchange.watchTicker(pair)])),
      await exchange.watchTickers(),
      await exchange.watchBidsAsks([pair, 'ETH/USDT']),
    ],
    dialogue: { 'POST /api/v1/bullet-public': inTurn(bullet('token-public')) },
    streams: {
      [classic('public')]: [
        subscribes(1, '/market/snapshot:ETH-USDT'),
        subscribes(2, '/market/snapshot:BTC-USDT'),
        { gets: { id: '1', type: 'error', code: 400, data: 'topic is invalid' } },
        push('/market/snapshot:BTC-USDT', 'trade.snapshot', { data: { lastTradedPrice: 100 } }),
        subscribes(3, '/market/ticker:all'),
        push('/market/ticker:all', 'NEW-USDT', { price: '1' }),
        push('/market/ticker:all', 'ETH-USDT', { price: '5' }),
        subscribes(4, '/spotMarket/level1:BTC-USDT,ETH-USDT'),
        push('/spotMarket/level1:ETH-USDT', 'level1', { bids: ['4', '1'], asks: ['6', '2'], timestamp: ts }),
      ],
    },
    returns: [
      'BadRequest: kucoin topic is invalid',
      { symbol: pair, last: 100 },
      { 'ETH/USDT': { last: 5 } },
      { 'ETH/USDT': { bid: 4, askVolume: 2, timestamp: ts } },
    ],
  },
  'a classic stream can be ended after the account has turned out to be unified': {
    call: async (exchange) => {
      // The classic candle lists open, close, high, low: '2', '3', '4', '1' becomes 2, 4, 1, 3. Of
      // the two figures behind them the last one, 9, is the volume here.
      const results = [await exchange.watchOHLCV(swap), await exchange.watchTrades(swap)];
      // From now on the option points to the unified streams, yet the trades run on a classic
      // topic. The unsubscription must still go there, with the next id of that connection.
      exchange.options.uta = true;
      return [...results, await exchange.unWatchTrades(swap)];
    },
    dialogue: publicFutures,
    streams: {
      [classic('publicFutures')]: [
        subscribes(1, '/contractMarket/limitCandle:XBTUSDTM_1min'),
        push('/contractMarket/limitCandle:XBTUSDTM_1min', 'candle.stick', {
          candles: [String(ts / 1000), '2', '3', '4', '1', '8', '9'],
        }),
        subscribes(2, '/contractMarket/execution:XBTUSDTM'),
        push('/contractMarket/execution:XBTUSDTM', 'match', { symbol: 'XBTUSDTM', tradeId: 't1' }),
        unsubscribes(3, '/contractMarket/execution:XBTUSDTM'),
        acknowledged,
      ],
    },
    returns: [[[ts, 2, 4, 1, 3, 9]], [{ id: 't1', symbol: swap }], true],
  },
  'each connection has a token of its own, and its pace of pings': {
    // Every attempt negotiates anew. The first connection closes, which is a network error. On the
    // second a ping is due after 18 seconds and takes id 3 from the common count; then an error
    // arrives under the id of the connection instead of a request, so it ends the connection and
    // fails whoever waits. The third subscribes with id 4.
    call: async (exchange) => [
      await failureOf(exchange.watchOrders()),
      await failureOf(exchange.watchOrders()),
      await exchange.watchOrders(),
    ],
    dialogue: {
      'POST /api/v1/bullet-private': inTurn(
        bullet('token-first'),
        bullet('token-second'),
        bullet('token-third'),
      ),
    },
    streams: {
      [classic('private', 'token-first')]: [subscribes(1, '/spotMarket/tradeOrders', own), { closes: 1001 }],
      [classic('private', 'token-second')]: [
        subscribes(2, '/spotMarket/tradeOrders', own),
        { passes: 18_000 },
        { sends: { id: '3', type: 'ping' } },
        { gets: { id: 'private', type: 'error', code: 401, data: 'token is expired' } },
      ],
      [classic('private', 'token-third')]: [
        subscribes(4, '/spotMarket/tradeOrders', own),
        orderChange({ type: 'open' }),
      ],
    },
    returns: [
      expect.stringMatching(/^NetworkError/),
      'AuthenticationError: kucoin token is expired',
      [{ id: 'o1', status: 'open' }],
    ],
  },
  'who was busy at a drop hears of it, also where the next connection goes to another server': {
    call: async (exchange) => {
      const first = await exchange.watchOrders();
      // The drop happens while no call is waiting. Without this loop the next call could start
      // before the client is removed and would then test an ordinary failure instead of a missed
      // one.
      while (Object.keys(exchange.clients).length > 0) await exchange.sleep(1);
      // The first call after the drop reports it, since orders may have been missed meanwhile;
      // only the second one connects again. The new token leads to a different host, and the
      // report must not get lost over that.
      return [first, await failureOf(exchange.watchOrders()), await exchange.watchOrders()];
    },
    dialogue: {
      'POST /api/v1/bullet-private': inTurn(
        bullet('token-first'),
        bullet('token-second', 'wss://push-2.kucoin.com/'),
      ),
    },
    streams: {
      [classic('private', 'token-first')]: [
        subscribes(1, '/spotMarket/tradeOrders', own),
        orderChange({ type: 'open' }),
        { closes: 1001 },
      ],
      [classic('private', 'token-second').replace('push', 'push-2')]: [
        subscribes(2, '/spotMarket/tradeOrders', own),
        orderChange({ type: 'open', orderId: 'o2' }),
      ],
    },
    returns: [[{ id: 'o1' }], expect.stringMatching(/^NetworkError/), [{ id: 'o2' }]],
  },
  'who is forbidden to connect without a login may come back later': {
    // The handshake is refused with 403, and this counts as a network error that does not stick:
    // the next call fetches a new token and connects. Its subscription has id 2, because the
    // failed attempt had already used up the first.
    call: async (exchange) => [await failureOf(exchange.watchTrades(pair)), await exchange.watchTrades(pair)],
    dialogue: { 'POST /api/v1/bullet-public': inTurn(bullet('token-first'), bullet('token-second')) },
    streams: {
      [classic('public', 'token-first')]: [{ refuses: 403 }],
      [classic('public', 'token-second')]: [
        subscribes(2, '/market/match:BTC-USDT'),
        push('/market/match:BTC-USDT', 'trade.l3match', { symbol: 'BTC-USDT', tradeId: 't1' }),
      ],
    },
    returns: [expect.stringMatching(/^NetworkError/), [{ id: 't1', symbol: pair }]],
  },
  'plain and trigger orders stay apart, and a late match is a trade that leaves its order ended': {
    call: async (exchange) => {
      // Both calls share one connection but not a topic: `trigger` selects the advanced orders.
      // The stop order comes with `triggerSuccess: false`, so it ends as canceled although its
      // type says TRIGGERED.
      const both = await Promise.all([
        exchange.watchOrders(pair),
        exchange.watchOrders(pair, undefined, undefined, { trigger: true }),
      ]);
      // The match for `o1` arrives after its 'filled' frame. It must still be reported as a trade,
      // with the price 99 of the match and not the 100 of the order.
      const trades = await exchange.watchMyTrades(pair);
      // `o2` opens, is done with nothing filled, and only then gets its match. The loop waits for
      // that last frame; the question mark covers the time before the order is held at all.
      while (exchange.heldOrder('o2')?.filled !== 1) await exchange.watchOrders(pair);
      // The late match raises `filled` to 1 but must not reopen the order, so the status remains
      // canceled.
      return [...both, trades, exchange.heldOrder('o2')];
    },
    dialogue: privateSpot,
    streams: {
      [classic('private')]: [
        subscribes(1, '/spotMarket/tradeOrders', own),
        subscribes(2, '/spotMarket/advancedOrders', own),
        orderChange(
          { orderId: 's1', type: 'TRIGGERED', triggerSuccess: false, stopPrice: '90' },
          '/spotMarket/advancedOrders',
        ),
        orderChange({ type: 'filled', filledSize: '2' }),
        orderChange({ type: 'match', filledSize: '2', tradeId: 't1', matchPrice: '99', matchSize: '1' }),
        orderChange({ orderId: 'o2', type: 'open', filledSize: '0' }),
        orderChange({ orderId: 'o2', type: 'update', status: 'done' }),
        orderChange({ orderId: 'o2', type: 'match', filledSize: '1' }),
      ],
    },
    returns: [
      [{ id: 'o1', status: 'closed', filled: 2, cost: undefined }],
      [{ id: 's1', status: 'canceled', triggerPrice: 90 }],
      [{ id: 't1', order: 'o1', price: 99, amount: 1 }],
      { status: 'canceled', filled: 1, cost: undefined },
    ],
  },
  'a type whose connection would never tell of the market is refused': {
    // The refusal has to come before any token or socket is requested, hence the empty script.
    call: (exchange) => exchange.watchOrders(swap, undefined, undefined, { type: 'margin' }),
    streams: {},
    throws: new BadRequest(),
  },

  'each balance event goes to its own account, on top of the snapshot of that account': {
    settings: { options: { uta: false, hf: false, defaultMarginMode: 'cross' } },
    // The total joins BTC 2 from the snapshot with USDT 4 plus 1 from the `trade_hf` event. The
    // other three events must not leak into it: they go to cross margin, to the isolated account
    // of the pair named in the event, and to main. The second value reads the stored balances per
    // account to check just that.
    call: async (exchange) => [await exchange.watchBalance(), exchange.balance],
    dialogue: {
      ...privateSpot,
      'GET /api/v1/accounts?type=trade': success([
        { type: 'trade', currency: 'BTC', balance: '2', available: '2', holds: '0' },
      ]),
    },
    streams: {
      [classic('private')]: [
        subscribes(1, '/account/balance', own),
        balanceChange('marginV2.hold', '1'),
        balanceChange('isolatedV2_BTC-USDT.hold', '2'),
        balanceChange('main.deposit', '3'),
        balanceChange('trade_hf.hold', '4'),
      ],
    },
    returns: [
      { total: { BTC: 2, USDT: 5 } },
      {
        margin: { USDT: { free: 1 } },
        isolated: { [pair]: { USDT: { free: 2 } } },
        main: { USDT: { free: 3 } },
        trade_hf: { USDT: { free: 4 } },
      },
    ],
  },
  'one position: its snapshot, a change without a size, its turn and its end': {
    call: async (exchange) => {
      const seen = [];
      // Copies each result, so that the next change cannot rewrite an earlier entry if it touches
      // the same object. The first of the five comes from the HTTP snapshot, the others from the
      // four pushes.
      for (let count = 0; count < 5; count++) seen.push({ ...(await exchange.watchPosition(swap)) });
      // A push without a size keeps long 2 and adds the mark price; -1 turns the position to short
      // 1; 0 closes it. The last push again has no size, and a closed position must stay at 0
      // then.
      return seen;
    },
    dialogue: {
      ...privateSpot,
      'GET /api/v1/position?symbol=XBTUSDTM': success({ symbol: 'XBTUSDTM', currentQty: 2 }),
    },
    streams: {
      [classic('private')]: [
        subscribes(1, '/contract/position:XBTUSDTM', own),
        positionChange({ markPrice: 100 }),
        positionChange({ currentQty: -1 }),
        positionChange({ currentQty: 0 }),
        positionChange({ markPrice: 90 }),
      ],
    },
    returns: [
      { symbol: swap, side: 'long', contracts: 2 },
      { side: 'long', contracts: 2, markPrice: 100 },
      { side: 'short', contracts: 1 },
      { contracts: 0 },
      { contracts: 0 },
    ],
  },
  'a unified account has one token for its orders, trades and balance': {
    settings: { options: { uta: true, watchBalance: { fetchBalanceSnapshot: false } } },
    // Orders and trades start together and share the single token listed. Both subscriptions go
    // out before either is answered. Of the order's 3 one is filled, so 2 remain, equal to the
    // canceled part. The balance snapshot is switched off, and so no request for it is listed.
    call: async (exchange) => [
      ...(await Promise.all([exchange.watchOrders(pair), exchange.watchMyTrades()])),
      await exchange.watchBalance(),
    ],
    dialogue: { 'POST /api/v2/bullet-private': inTurn(success({ token: 'token-uta' })) },
    streams: {
      [utaPrivate]: [
        utaSubscribes(1, 'order', { symbol: 'BTC-USDT', tradeType: 'UNIFIED' }),
        utaSubscribes(2, 'execution.lite', { tradeType: 'UNIFIED' }),
        utaPush('order.UNIFIED', { s: 'BTC-USDT', oi: 'o1', os: 5, q: '3', fS: '1', rS: '0', cS: '2' }),
        utaPush('execution.lite.UNIFIED', { s: 'BTC-USDT', ti: 't1', lR: 'MAKER', f: '0.1', fC: 'USDT' }),
        utaSubscribes(3, 'balance', { accountType: 'unified' }),
        utaPush('balance.UNIFIED', { c: 'USDT', a: '4', h: '1', b: '5', U: nanoseconds }),
      ],
    },
    returns: [
      [{ id: 'o1', status: 'canceled', filled: 1, remaining: 2 }],
      [{ id: 't1', takerOrMaker: 'maker', fee: { cost: 0.1, currency: 'USDT' } }],
      { USDT: { free: 4, used: 1, total: 5 }, timestamp: ts },
    ],
  },
  'the snapshot of one position leaves the other side open': {
    // The list gives long 2 and short 3 for one contract. The later snapshot of a single position
    // says long 1 and replaces only the long side; wiping the whole symbol would lose the short
    // one.
    call: async (exchange) => {
      await exchange.watchPositions();
      await exchange.watchPosition(swap);
      // Reads the stored positions and not the result of the last call. The renewed long side now
      // stands behind the short one.
      return sizesOf(exchange.positions);
    },
    dialogue: {
      ...utaToken,
      ...privateSpot,
      'GET /api/v1/positions': success([2, -3].map((currentQty) => ({ symbol: 'XBTUSDTM', currentQty }))),
      'GET /api/v1/position?symbol=XBTUSDTM': success({ symbol: 'XBTUSDTM', currentQty: 1 }),
    },
    streams: { [classic('private')]: [subscribes(1, '/contract/position:XBTUSDTM', own)] },
    returns: ['short 3', 'long 1'],
  },

  'a position closes or turns only by its own id': {
    settings: unified,
    call: async (exchange) => {
      const seen = [];
      // One result for the opening list and one for each of the five pushes. A size of 0 names no
      // side, so it is taken from the position with that id: `p2` ends as 'short 0'. Closing `p1`
      // twice gives the same answer twice and leaves `p2` open. When `p3` goes from 4 to -1, the
      // result shows both halves of the turn, 'long 0' and 'short 1'.
      while (seen.length < 6) seen.push(await sizesOf(exchange.watchPositions()));
      return seen;
    },
    dialogue: {
      ...utaToken,
      'GET /api/ua/v2/unified/position/open-list?pageNumber=1&pageSize=50': success([
        { symbol: 'XBTUSDTM', id: 'p1', size: '2' },
        { symbol: 'XBTUSDTM', id: 'p2', size: '-3' },
      ]),
    },
    streams: {
      [utaPrivate]: [
        utaSubscribes(1, 'positionAll', { tradeType: 'UNIFIED' }),
        ...levels(['p1 0', 'p1 0', 'p3 4', 'p2 0', 'p3 -1']).map(([pi, q]) =>
          utaPush('positionAll.UNIFIED', { s: 'XBTUSDTM', pi, q }),
        ),
      ],
    },
    returns: [['long 2', 'short 3'], ['long 0'], ['long 0'], ['long 4'], ['short 0'], ['long 0', 'short 1']],
  },
});

testStreams(kucoinfutures, credentials, markets, {
  'calls without a symbol mean the contracts, and a transfer takes the way of this id': {
    // Without a symbol or type these calls must reach the futures host and its topics. The first
    // push states no equity, so the total is put together: 7 free and 1 plus 2 in use make 10. The
    // second states 12, which leaves 5 in use. The reply to the transfer holds only an id, so the
    // amount of 5 comes from the arguments.
    call: async (exchange) => [
      await exchange.watchBalance(),
      await exchange.watchBalance(),
      await exchange.watchMyTrades(),
      await exchange.transfer('USDT', 5, 'swap', 'spot'),
    ],
    dialogue: {
      ...privateFutures,
      'GET /api/v1/account-overview?currency=USDT': success({ currency: 'USDT', availableBalance: 1 }),
      'POST /api/v3/transfer-out': success({
        applyId: 'a1',
      }),
    },
    streams: {
      [classic('privateFutures')]: [
        subscribes(1, '/contractAccount/wallet', own),
        push('/contractAccount/wallet', 'walletBalance.change', {
          currency: 'USDT',
          availableBalance: '7',
          holdBalance: '1',
          isolatedPosMargin: '2',
        }),
        push('/contractAccount/wallet', 'walletBalance.change', {
          currency: 'USDT',
          availableBalance: '7',
          holdBalance: '0',
          isolatedPosMargin: '2',
          crossPosMargin: '3',
          equity: '12',
        }),
        subscribes(2, '/contractMarket/tradeOrders', own),
        orderChange({ symbol: 'XBTUSDTM', tradeId: 't1', ts: nanoseconds }, '/contractMarket/tradeOrders'),
      ],
    },
    returns: [
      { USDT: { free: 7, used: 3, total: 10 } },
      { USDT: { free: 7, used: 5, total: 12 } },
      [{ id: 't1', symbol: swap, timestamp: ts }],
      { id: 'a1', amount: 5 },
    ],
  },
});

/**
 * One more than the hundred symbols that go into a message, so the list has to be split.
 */
const many = Array.from({ length: 101 }, (_, place) => ({ id: `C${place}-USDT`, symbol: `C${place}/USDT` }));
const tradesOf = (some: typeof many) => `/market/match:${some.map(({ id }) => id).join()}`;

testStreams(kucoin, credentials, many, {
  'a long list goes out, and ends, in messages that the exchange takes': {
    call: async (exchange) => {
      const symbols = many.map(({ symbol }) => symbol);
      // The symbols 0 to 99 go out in one message and the last one alone in another. A push for
      // `C100` is enough to settle the call, although it belongs to the second message. On the way
      // out the second unsubscription follows the acknowledgement of the first.
      return [await exchange.watchTradesForSymbols(symbols), await exchange.unWatchTradesForSymbols(symbols)];
    },
    dialogue: publicSpot,
    streams: {
      [classic('public')]: [
        subscribes(1, tradesOf(many.slice(0, 100))),
        subscribes(2, tradesOf(many.slice(100))),
        push(tradesOf(many.slice(100)), 'trade.l3match', { symbol: 'C100-USDT', tradeId: 't1' }),
        unsubscribes(3, tradesOf(many.slice(0, 100))),
        acknowledged,
        unsubscribes(4, tradesOf(many.slice(100))),
        acknowledged,
      ],
    },
    returns: [[{ id: 't1', symbol: 'C100/USDT' }], true],
  },
});
