/*
 * Drives the streaming clients of the binance family through scripted sockets and HTTP replies,
 * and checks what their calls return or how they fail. The builders at the top make the requests
 * the client is expected to send, with signatures worked out here, and the frames it gets back.
 * The cases then go through public streams, account events under a signature, a token or a listen
 * key, and requests sent over the socket. Three shorter tables at the end hold what differs in the
 * derived exchanges.
 */
import { createHmac } from 'node:crypto';
import { expect } from 'vitest';
import { OrderNotFillable, RequestTimeout } from '../../../marlix/base/errors.ts';
import type { Dict } from '../../../marlix/base/records.ts';
import { binance } from '../../../marlix/pro/binance/index.ts';
import { binancecoinm } from '../../../marlix/pro/binancecoinm.ts';
import { binanceus } from '../../../marlix/pro/binanceus.ts';
import { binanceusdm } from '../../../marlix/pro/binanceusdm.ts';
import { credentials, dated, inverse, linear, markets, option, spot } from '../exchanges/binance/samples.ts';
import { failureOf, inTurn, now, reply, testStreams } from '../streamingHarness.ts';

const spotAt = (shard: number) => `wss://stream.binance.com:9443/ws/${shard}`;
/**
 * Linear streams are split by kind before the shard: the cases below find books under 'public',
 * and tickers and liquidations under 'market'.
 */
const linearAt = (category: string, shard: number) => `wss://fstream.binance.com/${category}/ws/${shard}`;
/**
 * One path serves two uses: a number is the shard of a public connection, and a string is the
 * listen key of an account.
 */
const inverseAt = (path: number | string) => `wss://dstream.binance.com/ws/${path}`;
const spotApi = 'wss://ws-api.binance.com/ws-api/v3';
const linearApi = 'wss://ws-fapi.binance.com/ws-fapi/v1';
const linearAccount = (key: string) => `wss://fstream.binance.com/private/ws?listenKey=${key}`;
const HOUR = 3_600_000;
const E = 1735787045000;

/**
 * The id is written out because it counts up from 1 on each connection separately, and the cases
 * hold the client to that.
 */
const subscribes = (id: number, ...params: string[]) => ({ sends: { method: 'SUBSCRIBE', params, id } });
const unsubscribes = (id: number, ...params: string[]) => ({ sends: { method: 'UNSUBSCRIBE', params, id } });
/**
 * The function is handed the latest request and copies its id, so the reply fits whatever was sent
 * just before.
 */
const confirmed = { gets: ({ id }: Dict) => ({ result: null, id }) };
const answers = (result: unknown) => ({ gets: ({ id }: Dict) => ({ id, status: 200, result }) });
const refuses = (code: number, msg: string, data?: Dict) => ({
  gets: ({ id }: Dict) => ({ id, status: 400, error: { code, msg, data } }),
});
/**
 * failureOf gives an error as text that begins with its class name, so the caret and the colon
 * keep one name from matching inside another.
 */
const failure = (name: string) => expect.stringMatching(`^${name}: `);

/**
 * This refusal of a token tells that the margin account has moved, after which the client is
 * expected to ask for a listen key instead.
 */
const moved = reply({ status: 400, body: { code: -3086, msg: 'It has been migrated.' } });

const levels = (...side: string[]) => side.map((level) => level.split(' '));
/**
 * others comes last, so a case can change the symbol or add pu, the last number of the update
 * before, which the inverse book goes by.
 */
const depth = (U: number, u: number, bid: string, others: Dict = {}) => ({
  gets: { e: 'depthUpdate', E, s: 'BTCUSDT', U, u, b: levels(bid), a: [], ...others },
});
const snapshot = (lastUpdateId: number, ...bids: string[]) => ({
  lastUpdateId,
  bids: levels(...bids),
  asks: [],
});
const bidsOf = async (call: Promise<Dict>) => (await call).bids.map((level: number[]) => level.join(' '));
const idsOf = async (call: Promise<Dict[]>) => (await call).map(({ id }) => id);
const trade = (t: number, s = 'BTCUSDT') => ({ gets: { e: 'trade', s, t, p: '100', q: '2', T: E, m: true } });
/**
 * The merge is shallow: a k in others replaces the whole candle, so a case that wants other
 * volumes has to spell out all of it.
 */
const kline = (t: number, c: string, others: Dict = {}) => ({
  gets: { e: 'kline', k: { s: 'BTCUSDT', i: '1d', t, o: '1', h: '4', l: '1', c, v: '9' }, ...others },
});

/**
 * Builds the parameters of a signed request as the client has to send them. Without further fields
 * the signed text is apiKey, recvWindow and timestamp, joined by ampersands. The signature is
 * added afterwards and so is no part of what it signs.
 */
function signedParams(fields: Dict) {
  const params = { apiKey: 'key', recvWindow: 10000, timestamp: now, ...fields };
  // The text is signed in the order of the names, so fields may be given in any order. Compared by
  // code unit, capitals come before small letters.
  const pairs = Object.entries(params).toSorted(([a], [b]) => (a < b ? -1 : 1));
  const text = pairs.map((pair) => pair.join('=')).join('&');
  return { ...params, signature: createHmac('sha256', 'secret').update(text).digest('hex') };
}
/**
 * These ids are strings, unlike the numbers of stream subscriptions. returnRateLimits is signed
 * together with the other fields, so leaving it out would change the signature as well.
 */
const asks = (id: number, method: string, fields: Dict = {}) => ({
  sends: { id: String(id), method, params: signedParams({ returnRateLimits: false, ...fields }) },
});
const spotLogin = (id: number) => ({
  sends: { id: String(id), method: 'userDataStream.subscribe.signature', params: signedParams({}) },
});
/**
 * The token takes the place of key and signature, so nothing is signed here.
 */
const marginLogin = (id: number, listenToken: string) => ({
  sends: { id: String(id), method: 'userDataStream.subscribe.listenToken', params: { listenToken } },
});
/**
 * Several accounts can speak over one socket; the subscriptionId in the wrapper is what tells
 * whose event it is.
 */
const event = (subscriptionId: number, body: Dict) => ({ gets: { subscriptionId, event: { E, ...body } } });
const holds = (a: string, f: string, l = '0') => ({ e: 'outboundAccountPosition', B: [{ a, f, l }] });
const report = (others: Dict) => ({
  e: 'executionReport',
  s: 'BTCUSDT',
  i: 7,
  o: 'LIMIT',
  S: 'BUY',
  q: '3',
  ...others,
});
/**
 * Here t serves as trade id and as running total z, so fills 1, 2 and 3 follow one another without
 * a gap on an order of 3.
 */
const fill = (t: number, n: string, N: string) =>
  report({ x: 'TRADE', X: 'PARTIALLY_FILLED', t, l: '1', L: '100', z: t, n, N });
/** With all the members that every one has. */
const futuresFill = (others: Dict) => {
  const order = {
    s: 'BTCUSDT',
    c: 'mine',
    S: 'SELL',
    o: 'LIMIT',
    f: 'GTC',
    q: '3',
    p: '100',
    ap: '100',
    i: 7,
  };
  const filled = {
    x: 'TRADE',
    X: 'PARTIALLY_FILLED',
    l: '1',
    z: '1',
    L: '100',
    N: 'USDT',
    n: '0.01',
    T: E,
    t: 5,
  };
  // These members are there even when they mean nothing. An sp of '0', for one, must come out as
  // no trigger price and not as a trigger at zero.
  const rest = { sp: '0', b: '0', a: '9.91', m: true, R: false, ps: 'BOTH', rp: '0', V: 'NONE', gtd: 0 };
  return { e: 'ORDER_TRADE_UPDATE', E, T: E, o: { ...order, ...filled, ...rest, ...others } };
};
/**
 * others replaces members whole: a case that passes its own a gets neither the 50 USDT nor the
 * positions P.
 */
const accountUpdate = (P: Dict[], others: Dict = {}) => ({
  gets: { e: 'ACCOUNT_UPDATE', E, a: { B: [{ a: 'USDT', wb: '50' }], P }, ...others },
});
const sizesOf = async (call: Promise<Dict[]>) =>
  (await call).map(({ side, contracts }) => `${side} ${contracts}`);

/** Whether the order that is to be replaced has a trigger. */
const lookUp = { 'GET /api/v3/order?*orderId=7&*': { orderId: 7, symbol: 'BTCUSDT', type: 'LIMIT' } };

testStreams(binance, credentials, markets, {
  'a connection that answers no pings ends within minutes': {
    // The handler that would note the pongs is emptied, so the connection seems dead. Four minutes
    // of scripted time must then suffice for the waiting call to fail with a timeout.
    call: (exchange) => {
      // Kept and not awaited, because the handler has to be swapped while the call is still
      // waiting.
      const trades = exchange.watchTrades(spot);
      exchange.client(spotAt(0)).onPong = () => {};
      return trades;
    },
    streams: { [spotAt(0)]: [subscribes(1, 'btcusdt@trade'), { passes: 240_000 }] },
    throws: new RequestTimeout(),
  },
  'a spot book joins a full snapshot whatever the limit, and starts afresh after a gap': {
    // A limit of 1 shortens what is returned but not what is fetched. On snapshot 100 the change
    // up to 100 is old, and 98 to 103 holds the needed 101, so 100 gets size 5. When 104 removes
    // that level, 99 moves up, which a snapshot of one level could not have supplied. 106 leaves
    // out 105, so the call fails, and the next one subscribes again and loads snapshot 200.
    call: async (exchange) => [
      await bidsOf(exchange.watchOrderBook(spot, 1)),
      await bidsOf(exchange.watchOrderBook(spot, 1)),
      await failureOf(exchange.watchOrderBook(spot, 1)),
      await bidsOf(exchange.watchOrderBook(spot)),
    ],
    dialogue: {
      'GET /api/v3/depth?symbol=BTCUSDT&limit=1000': inTurn(
        snapshot(100, '100 1', '99 2'),
        snapshot(200, '90 1'),
      ),
    },
    streams: {
      [spotAt(0)]: [
        subscribes(1, 'btcusdt@depth@100ms'),
        confirmed,
        depth(95, 100, '101 9'),
        depth(98, 103, '100 5'),
        { answers: 'GET /api/v3/depth*' },
        depth(104, 104, '100 0'),
        depth(106, 106, '98 1'),
        subscribes(2, 'btcusdt@depth@100ms'),
        confirmed,
      ],
    },
    returns: [['100 5'], ['99 2'], failure('ChecksumError'), ['90 1']],
  },
  'an inverse book follows the numbers of the previous update, and without the check reloads silently': {
    settings: { options: { watchOrderBook: { checksum: false } } },
    // The change from 150 does not follow 100 by its own numbers, but its pu of 100 does, so it
    // applies. The next pu is 170 where 160 was expected. With checksum off this raises no error:
    // snapshot 300 is loaded, and the change that ends at 300 goes on top.
    call: async (exchange) => [
      await bidsOf(exchange.watchOrderBook(inverse)),
      await bidsOf(exchange.watchOrderBook(inverse)),
    ],
    dialogue: { 'GET /dapi/v1/depth?*': inTurn(snapshot(100, '100 1'), snapshot(300, '90 1')) },
    streams: {
      [inverseAt(0)]: [
        subscribes(1, 'btcusd_perp@depth@100ms'),
        depth(90, 100, '100 2', { s: 'BTCUSD_PERP', pu: 80 }),
        depth(150, 160, '99 3', { s: 'BTCUSD_PERP', pu: 100 }),
        { answers: 'GET /dapi/v1/depth*' },
        depth(290, 300, '89 1', { s: 'BTCUSD_PERP', pu: 170 }),
      ],
    },
    returns: [
      ['100 2', '99 3'],
      ['90 1', '89 1'],
    ],
  },
  'a book with retail price improvement has a snapshot of its kind, and ends under its own name': {
    // The call that ends the book does not mention rpi, so the client has to remember under which
    // stream name the book was opened. The snapshot alone, without a change after it, is enough to
    // answer the watcher.
    call: async (exchange) => [
      await bidsOf(exchange.watchOrderBook(linear, undefined, { rpi: true })),
      await exchange.unWatchOrderBook(linear),
    ],
    dialogue: { 'GET /fapi/v1/rpiDepth?symbol=BTCUSDT&limit=1000': snapshot(100, '100 1') },
    streams: {
      [linearAt('public', 0)]: [
        subscribes(1, 'btcusdt@rpiDepth@500ms'),
        confirmed,
        unsubscribes(2, 'btcusdt@rpiDepth@500ms'),
        confirmed,
      ],
    },
    returns: [['100 1'], true],
  },
  'a symbol that is watched alone and in a list has one stream, which ends on its own connection': {
    // The list asks for ETH alone on a second connection, since BTC already has its stream. A
    // single second trade therefore answers both waiting calls. On ending the list, the two names
    // have to be split up again and sent to the connection that carries each.
    call: async (exchange) => [
      await idsOf(exchange.watchTrades(spot)),
      ...(await Promise.all([
        idsOf(exchange.watchTradesForSymbols([spot, 'ETH/USDT'])),
        idsOf(exchange.watchTrades(spot)),
      ])),
      await exchange.unWatchTradesForSymbols([spot, 'ETH/USDT']),
    ],
    streams: {
      [spotAt(0)]: [
        subscribes(1, 'btcusdt@trade'),
        trade(1),
        trade(2),
        unsubscribes(2, 'btcusdt@trade'),
        confirmed,
      ],
      [spotAt(1)]: [subscribes(1, 'ethusdt@trade'), unsubscribes(2, 'ethusdt@trade'), confirmed],
    },
    returns: [['1'], ['2'], ['2'], true],
  },
  'a connection takes only so many streams, and options have none': {
    settings: { options: { subscriptionLimitByStream: { spot: 1 } } },
    // With room for one stream, a list of two is refused as a whole and nothing is sent, not even
    // for the first symbol. No socket is scripted for either call.
    call: async (exchange) => [
      await failureOf(exchange.watchTradesForSymbols([spot, 'ETH/USDT'])),
      await failureOf(exchange.watchTrades(option)),
    ],
    streams: {},
    returns: [expect.stringContaining('reached the limit of subscriptions'), failure('NotSupported')],
  },
  'each ticker channel has its name, a refused one is tried again, and mark prices stay apart': {
    // The shards count on across hosts here: the linear tickers take 0 and 1, and the spot prices
    // 2. In the ticker E is 1 and C is the real time, so the timestamp must come from C. The last
    // price is read once more after the mark price, to show that 100 has not been overwritten by
    // 101.
    call: async (exchange) => [
      await failureOf(exchange.watchTicker(linear)),
      await exchange.watchTicker(linear),
      await exchange.watchMarkPrices(),
      await exchange.watchBidsAsks([spot]),
      exchange.tickers[linear]!.last,
      await exchange.unWatchTickers([linear]),
    ],
    streams: {
      [linearAt('market', 0)]: [
        subscribes(1, 'btcusdt@ticker'),
        { gets: { id: 1, error: { code: 2, msg: 'Invalid request' } } },
        subscribes(2, 'btcusdt@ticker'),
        { gets: { e: '24hrTicker', s: 'BTCUSDT', E: 1, C: E, c: '100', x: '90' } },
        unsubscribes(3, 'btcusdt@ticker'),
        confirmed,
      ],
      [linearAt('market', 1)]: [
        subscribes(1, '!markPrice@arr@1s'),
        { gets: [{ e: 'markPriceUpdate', s: 'BTCUSDT', E, p: '101', i: '102' }] },
      ],
      [spotAt(2)]: [
        subscribes(1, 'btcusdt@bookTicker'),
        { gets: { s: 'BTCUSDT', b: '99', B: '1', a: '100', A: '2' } },
      ],
    },
    returns: [
      failure('ExchangeError'),
      { symbol: linear, last: 100, previousClose: 90, timestamp: E },
      { [linear]: { markPrice: 101, indexPrice: 102 } },
      { [spot]: { bid: 99, askVolume: 2 } },
      100,
      true,
    ],
  },
  'the candles of two time zones stay apart, and those of an index go to the contract that asked': {
    // Both candle frames of the spot connection look alike but for their start, and no zone is
    // named. 16 hours is midnight at +08:00, because 16 + 8 = 24, while 24 hours is midnight in
    // UTC, so the closes of 3 and 2 go to different callers. The index frame names the pair
    // BTCUSD, yet the result belongs to the inverse contract.
    call: (exchange) =>
      Promise.all([
        exchange.watchOHLCV(spot, '1d'),
        exchange.watchOHLCV(spot, '1d', undefined, undefined, { timezone: '+08:00' }),
        exchange.watchOHLCV(inverse, '1d', undefined, undefined, { channel: 'indexPriceKline' }),
      ]),
    streams: {
      [spotAt(0)]: [
        subscribes(1, 'btcusdt@kline_1d'),
        subscribes(2, 'btcusdt@kline_1d@+08:00'),
        kline(16 * HOUR, '3'),
        kline(24 * HOUR, '2'),
      ],
      [inverseAt(0)]: [
        subscribes(1, 'btcusd@indexPriceKline_1d'),
        kline(0, '4', { e: 'indexPrice_kline', ps: 'BTCUSD' }),
      ],
    },
    returns: [[[24 * HOUR, 1, 4, 1, 2, 9]], [[16 * HOUR, 1, 4, 1, 3, 9]], [[0, 1, 4, 1, 4, 9]]],
  },
  'a liquidation that two streams bring is kept once': {
    // An empty list stands for all symbols and opens the common stream on shard 1, beside the
    // single one on shard 0. Both bring the same event, and both callers get it, but the store
    // must count 1. The quote value is 2 times 100.
    call: async (exchange) => [
      ...(await Promise.all([exchange.watchLiquidations(linear), exchange.watchLiquidationsForSymbols([])])),
      exchange.liquidations!.length,
    ],
    streams: Object.fromEntries(
      ['btcusdt@forceOrder', '!forceOrder@arr'].map((name, shard) => [
        linearAt('market', shard),
        [
          subscribes(1, name),
          { gets: { e: 'forceOrder', o: { s: 'BTCUSDT', S: 'SELL', l: '2', ap: '100', T: E } } },
        ],
      ]),
    ),
    returns: [[{ symbol: linear, side: 'sell', quoteValue: 200 }], [{ symbol: linear }], 1],
  },
  'a refused spot subscription is tried again; an order sums the fees of its fills': {
    call: async (exchange) => {
      // These two run in turn: the refused login fails the first call, and the second has to log
      // in again on the same socket with id 2.
      const results: unknown[] = [
        await failureOf(exchange.watchOrders()),
        await exchange.watchMyTrades(spot),
      ];
      // Each round waits for the next event of the order, so the copy has to be deep: its lists of
      // fees and trades go on changing. The rounds see a fee of 0.1 + 0.2 = 0.3 BTC, then a second
      // currency, which leaves fee undefined and fills fees, and last the cancellation. There c
      // names the cancelling request, and C the order itself.
      for (let round = 0; round < 3; round++)
        results.push(structuredClone((await exchange.watchOrders(spot))[0]));
      return results;
    },
    streams: {
      [spotApi]: [
        spotLogin(1),
        refuses(-1022, 'Signature for this request is not valid.'),
        spotLogin(2),
        answers({ subscriptionId: 0 }),
        event(0, fill(1, '0.1', 'BTC')),
        event(0, fill(2, '0.2', 'BTC')),
        event(0, fill(3, '5', 'USDT')),
        event(
          0,
          report({ x: 'CANCELED', X: 'CANCELED', c: 'request', C: 'mine', z: '3', n: '0', P: '0.00' }),
        ),
      ],
    },
    returns: [
      failure('AuthenticationError'),
      [{ id: '1', order: '7', symbol: spot, amount: 1, cost: 100, fee: { cost: 0.1, currency: 'BTC' } }],
      { status: 'open', filled: 2, remaining: 1, fee: { cost: 0.3 }, trades: [{ id: '1' }, { id: '2' }] },
      { fee: undefined, fees: [{ cost: 0.3 }, { cost: 5 }] },
      {
        status: 'canceled',
        clientOrderId: 'mine',
        triggerPrice: undefined,
        fees: [{ cost: 0.3 }, { cost: 5 }],
      },
    ],
  },
  'a spot order that may only make a market is post-only': {
    // LIMIT_MAKER has to be told as two facts, the type limit and postOnly, and the f of GTC must
    // not undo the second.
    call: (exchange) => exchange.watchOrders(spot),
    streams: {
      [spotApi]: [
        spotLogin(1),
        answers({ subscriptionId: 0 }),
        event(0, report({ x: 'NEW', X: 'NEW', o: 'LIMIT_MAKER', f: 'GTC' })),
      ],
    },
    returns: [{ type: 'limit', postOnly: true }],
  },
  'an account that would never tell of the market is refused': {
    // A spot market has no events on the futures account, nor a linear one on the inverse account,
    // so such a call would wait without end. Both are refused before any login.
    call: (exchange) =>
      Promise.all(
        [
          exchange.watchOrders(spot, undefined, undefined, { type: 'future' }),
          exchange.watchPositions([linear], undefined, undefined, { subType: 'inverse' }),
        ].map(failureOf),
      ),
    streams: {},
    returns: [failure('BadRequest'), failure('BadRequest')],
  },
  'a change of the balance keeps what is locked, and alone it is no balance': {
    // The first change is of ETH, for which no balance is known, so the call goes on waiting and
    // ETH stays out of the results. BTC then has 10 free and 2 locked, 12 in all. A change of 5
    // goes to the free part alone: 15 free, 2 locked, 17 in all.
    call: async (exchange) => [await exchange.watchBalance(), await exchange.watchBalance()],
    streams: {
      [spotApi]: [
        spotLogin(1),
        answers({ subscriptionId: 0 }),
        event(0, { e: 'balanceUpdate', a: 'ETH', d: '5' }),
        event(0, holds('BTC', '10', '2')),
        event(0, { e: 'balanceUpdate', a: 'BTC', d: '5' }),
      ],
    },
    returns: [
      { total: { BTC: 12 }, timestamp: E },
      expect.objectContaining({ free: { BTC: 15 }, used: { BTC: 2 }, total: { BTC: 17 } }),
    ],
  },
  'after a snapshot, a change of a new currency is its balance': {
    settings: { options: { watchBalance: { fetchBalanceSnapshot: true } } },
    // A currency that the snapshot leaves out is known to be at nothing, so here the change of 5
    // can be taken as the whole balance of ETH.
    call: (exchange) => exchange.watchBalance(),
    dialogue: { 'GET /api/v3/account?*': { balances: [{ asset: 'BTC', free: '1', locked: '0' }] } },
    streams: {
      [spotApi]: [
        spotLogin(1),
        answers({ subscriptionId: 0 }),
        { after: 'GET /api/v3/account*' },
        event(0, { e: 'balanceUpdate', a: 'ETH', d: '5' }),
      ],
    },
    returns: { total: { BTC: 1, ETH: 5 } },
  },
  'spot and isolated margin share a connection; the end of one leaves the other, and it is subscribed again':
    {
      call: async (exchange) => {
        // A function and not a promise, since this account is watched three times and must
        // subscribe afresh after its end.
        const isolated = () => exchange.watchBalance({ marginMode: 'isolated', symbol: spot });
        // Begun first, so that spot logs in with id 1, and awaited last, to show that the end of
        // the isolated subscription did not touch it.
        const ofSpot = exchange.watchBalance();
        // The end of subscription 1 fails the second isolated call, and the third takes a new
        // token. The late 99 still bears the number 1 and must be ignored; the answer is the 2 of
        // subscription 2.
        return [await isolated(), await failureOf(isolated()), await isolated(), await ofSpot];
      },
      dialogue: {
        'POST /sapi/v1/userListenToken': inTurn(
          reply({ body: { token: 'first' }, expects: { body: 'symbol=BTCUSDT&isIsolated=true' } }),
          { token: 'second' },
        ),
      },
      streams: {
        [spotApi]: [
          spotLogin(1),
          answers({ subscriptionId: 0 }),
          marginLogin(2, 'first'),
          answers({ subscriptionId: 1 }),
          event(1, holds('BTC', '1')),
          event(1, { e: 'eventStreamTerminated' }),
          marginLogin(3, 'second'),
          answers({ subscriptionId: 2 }),
          event(1, holds('BTC', '99')),
          event(2, holds('BTC', '2')),
          event(0, holds('BTC', '3')),
        ],
      },
      returns: [{ free: { BTC: 1 } }, failure('ExchangeError'), { free: { BTC: 2 } }, { free: { BTC: 3 } }],
    },
  'an account whose events end takes no unread order along without a word': {
    // The fill is read as a trade, but what it did to the order has not been read when the events
    // end. So not only the waiting trade call fails: the next call for orders fails too, since a
    // change may have been missed. After that one failure, watchOrders logs in again and gets the
    // order.
    call: async (exchange) => [
      await idsOf(exchange.watchOrders()),
      await idsOf(exchange.watchMyTrades()),
      await failureOf(exchange.watchMyTrades()),
      await failureOf(exchange.watchOrders()),
      await idsOf(exchange.watchOrders()),
    ],
    streams: {
      [spotApi]: [
        spotLogin(1),
        answers({ subscriptionId: 0 }),
        event(0, report({ x: 'NEW', X: 'NEW' })),
        event(0, fill(1, '0', 'USDT')),
        event(0, { e: 'eventStreamTerminated' }),
        spotLogin(2),
        answers({ subscriptionId: 1 }),
        event(1, report({ x: 'CANCELED', X: 'CANCELED' })),
      ],
    },
    returns: [['7'], ['1'], failure('ExchangeError'), failure('NetworkError'), ['7']],
  },
  'a margin token is renewed before it expires; a renewal that fails reaches the watchers': {
    // The first token runs out at 150,000 ms and is replaced by 90,000, a minute ahead. The new
    // subscription stands before the old one ends, so the waiting call notices nothing and gets
    // its balance from subscription 1. The next renewal is refused, and that must fail the watcher
    // instead of leaving it to wait on a token that runs out.
    call: async (exchange) => [
      await exchange.watchBalance({ type: 'margin' }),
      await failureOf(exchange.watchBalance({ type: 'margin' })),
    ],
    dialogue: {
      'POST /sapi/v1/userListenToken': inTurn(
        { token: 'first', expirationTime: now + 150_000 },
        { token: 'second', expirationTime: now + 240_000 },
        reply({ status: 400, body: { code: -2014, msg: 'API-key format invalid.' } }),
      ),
    },
    streams: {
      [spotApi]: [
        marginLogin(1, 'first'),
        answers({ subscriptionId: 0 }),
        { passes: 90_000 },
        marginLogin(2, 'second'),
        answers({ subscriptionId: 1 }),
        event(0, { e: 'eventStreamTerminated' }),
        event(1, holds('BTC', '1')),
        { passes: 180_000 },
      ],
    },
    returns: [{ free: { BTC: 1 } }, failure('AuthenticationError')],
  },
  'where a margin account moves while its token is renewed, the next call finds its orders': {
    // The renewal learns that the account has moved, which fails the waiting call. The next call
    // asks for a token once more, is told the same, and goes on to the listen key and a socket on
    // another host. Hence moved stands twice in the list, after the one token that was granted.
    call: async (exchange) => [
      await idsOf(exchange.watchOrders(spot, undefined, undefined, { marginMode: 'cross' })),
      await failureOf(exchange.watchOrders(spot, undefined, undefined, { marginMode: 'cross' })),
      await idsOf(exchange.watchOrders(spot, undefined, undefined, { marginMode: 'cross' })),
    ],
    dialogue: {
      'POST /sapi/v1/userListenToken': inTurn(
        { token: 'first', expirationTime: now + 150_000 },
        moved,
        moved,
      ),
      'POST /sapi/v2/margin/listen-key': { listenKey: 'first' },
    },
    streams: {
      [spotApi]: [
        marginLogin(1, 'first'),
        answers({ subscriptionId: 0 }),
        event(0, report({ x: 'NEW', X: 'NEW' })),
        { passes: 90_000 },
      ],
      'wss://fstream.binance.com/private/ws/first': [{ gets: report({ x: 'CANCELED', X: 'CANCELED' }) }],
    },
    returns: [['7'], failure('NetworkError'), ['7']],
  },
  'a margin account that has moved tells cross and isolated orders by one listen key, and no balance': {
    settings: { options: { listenKeyRefreshRate: 60_000 } },
    // One listen key carries the events of both margin modes. The isolated call is for BTC, so it
    // passes over the ETH trade 1 and takes 2. When the key expires, the waiting trade call fails,
    // and so does the next order call. The following one gets key 'second'. The balance event that
    // came in between must leave no trace, since a moved account offers no balance here.
    call: async (exchange) => {
      const cross = { marginMode: 'cross' };
      // The market is named here alone: the call leaves its symbol argument undefined, so the
      // filter has to come from the params.
      const isolated = { marginMode: 'isolated', symbol: spot };
      return [
        await idsOf(exchange.watchOrders(spot, undefined, undefined, cross)),
        await idsOf(exchange.watchMyTrades(undefined, undefined, undefined, isolated)),
        await failureOf(exchange.watchMyTrades(spot, undefined, undefined, cross)),
        // Nobody has read yet what the last fill did to the order.
        await failureOf(exchange.watchOrders(spot, undefined, undefined, cross)),
        await idsOf(exchange.watchOrders(spot, undefined, undefined, cross)),
        await failureOf(exchange.watchBalance({ type: 'margin' })),
        Object.keys(exchange.balance),
      ];
    },
    dialogue: {
      // Only the balance asks again.
      'POST /sapi/v1/userListenToken': inTurn(moved, moved),
      'POST /sapi/v2/margin/listen-key': inTurn({ listenKey: 'first' }, { listenKey: 'second' }),
      'PUT /sapi/v2/margin/listen-key': reply({ body: {}, expects: { body: 'listenKey=first' } }),
    },
    streams: {
      'wss://fstream.binance.com/private/ws/first': [
        { gets: report({ x: 'NEW', X: 'NEW' }) },
        { passes: 60_000 },
        { after: 'PUT /sapi/v2/margin/listen-key' },
        { gets: holds('BTC', '1') },
        { gets: { ...fill(1, '0', 'USDT'), s: 'ETHUSDT' } },
        { gets: fill(2, '0', 'USDT') },
        { gets: { e: 'listenKeyExpired' } },
      ],
      'wss://fstream.binance.com/private/ws/second': [{ gets: report({ x: 'CANCELED', X: 'CANCELED' }) }],
    },
    returns: [
      ['7'],
      ['2'],
      failure('NetworkError'),
      failure('NetworkError'),
      ['7'],
      failure('ExchangeError'),
      [],
    ],
  },
  'futures calls share a listen key, which is prolonged; an expired one gives way to a new one': {
    settings: { options: { listenKeyRefreshRate: 60_000 } },
    // A single forced fill answers both first calls, once as a liquidation and once as an order
    // whose GTX becomes 'PO'. It comes after the key was prolonged, so the connection has outlived
    // one interval of 60,000 ms. Expiry fails the balance call that is waiting, and only the call
    // after it fetches 'second'.
    call: async (exchange) => [
      ...(await Promise.all([exchange.watchMyLiquidations(linear), exchange.watchOrders(linear)])),
      await failureOf(exchange.watchBalance({ type: 'swap' })),
      await exchange.watchBalance({ type: 'swap' }),
    ],
    dialogue: {
      'POST /fapi/v1/listenKey': inTurn({ listenKey: 'first' }, { listenKey: 'second' }),
      'PUT /fapi/v1/listenKey': {},
    },
    streams: {
      [linearAccount('first')]: [
        { passes: 60_000 },
        { after: 'PUT /fapi/v1/listenKey' },
        {
          gets: {
            e: 'ORDER_TRADE_UPDATE',
            o: { ...fill(1, '0', 'USDT'), o: 'LIQUIDATION', ps: 'BOTH', f: 'GTX' },
          },
        },
        { gets: { e: 'listenKeyExpired' } },
      ],
      [linearAccount('second')]: [accountUpdate([])],
    },
    returns: [
      [{ symbol: linear, contracts: 1 }],
      [{ id: '7', symbol: linear, timeInForce: 'PO' }],
      failure('NetworkError'),
      { total: { USDT: 50 } },
    ],
  },
  'streamed positions win over the snapshot, and an empty entry beside hedged ones closes nothing': {
    // The long of 5 is streamed before the snapshot is answered, so the snapshot adds the short of
    // 2 but not its own long of 1. The later frame has an empty BOTH entry next to LONG. In a
    // hedged account that entry means nothing, so just the long of 6 is reported and the short is
    // not closed.
    call: async (exchange) => [
      await sizesOf(exchange.watchPositions()),
      await sizesOf(exchange.watchPositions()),
    ],
    dialogue: {
      'POST /fapi/v1/listenKey': { listenKey: 'first' },
      'GET /fapi/v1/leverageBracket?*': [],
      'GET /fapi/v3/positionRisk?*': [1, -2].map((size) => ({
        symbol: 'BTCUSDT',
        positionSide: size > 0 ? 'LONG' : 'SHORT',
        positionAmt: String(size),
        notional: String(size * 100),
        entryPrice: '100',
      })),
    },
    streams: {
      [linearAccount('first')]: [
        accountUpdate([{ s: 'BTCUSDT', ps: 'LONG', pa: '5' }]),
        { answers: 'GET /fapi/v3/positionRisk*' },
        accountUpdate([
          { s: 'BTCUSDT', ps: 'BOTH', pa: '0' },
          { s: 'BTCUSDT', ps: 'LONG', pa: '6' },
        ]),
      ],
    },
    returns: [['short 2', 'long 5'], ['long 6']],
  },
  'portfolio margin has a key of its own, and one connection for both sides': {
    settings: { options: { portfolioMargin: true } },
    // Both calls use one POST and one socket, and fs tells the sides apart: CM answers delivery
    // with 2 BTC, and UM answers future with 50 USDT. The first frame has no fs and belongs to
    // neither, so its 1 USDT must not show. The results keep the order of the calls, though the
    // frames come the other way round.
    call: (exchange) => Promise.all(['future', 'delivery'].map((type) => exchange.watchBalance({ type }))),
    dialogue: { 'POST /papi/v1/listenKey': { listenKey: 'both' } },
    streams: {
      'wss://fstream.binance.com/pm/ws/both': [
        { gets: holds('USDT', '1') },
        accountUpdate([], { fs: 'CM', a: { B: [{ a: 'BTC', wb: '2' }] } }),
        accountUpdate([], { fs: 'UM' }),
      ],
    },
    returns: [
      expect.objectContaining({ total: { USDT: 50 } }),
      expect.objectContaining({ total: { BTC: 2 } }),
    ],
  },
  'a futures order is itself, whatever strategy its event names': {
    // The events carry strategy fields beside the order, once with idle values and once with an si
    // of 12893 and an sp of 90. Neither may leak into the result: the id stays '7', and there is
    // no trigger price. With 1 of 3 filled, 2 remain and the order is open.
    call: async (exchange) => [
      ...(await exchange.watchOrders(linear)),
      ...(await exchange.watchOrders(linear, undefined, undefined, { portfolioMargin: true })),
    ],
    dialogue: {
      'POST /fapi/v1/listenKey': { listenKey: 'first' },
      'POST /papi/v1/listenKey': { listenKey: 'both' },
    },
    streams: {
      [linearAccount('first')]: [
        {
          gets: futuresFill({
            wt: 'CONTRACT_PRICE',
            ot: 'LIMIT',
            cp: false,
            pP: false,
            si: 0,
            ss: 0,
            er: '0',
          }),
        },
      ],
      'wss://fstream.binance.com/pm/ws/both': [
        { gets: { ...futuresFill({ st: 'C_TAKE_PROFIT', si: 12893, sp: '90' }), fs: 'UM', i: '' } },
      ],
    },
    returns: [7, 7].map((id) => ({
      id: String(id),
      clientOrderId: 'mine',
      type: 'limit',
      status: 'open',
      filled: 1,
      remaining: 2,
      triggerPrice: undefined,
      fee: { cost: 0.01, currency: 'USDT' },
    })),
  },
  'a conditional order tells how it ended, and under portfolio margin in letters of its own': {
    // Four shapes of event must lead to one kind of record. The portfolio frames use so, with the
    // status in os and the id in si, or ao in place of o. A finished order with 0.5 of 2 filled
    // counts as canceled with 1.5 remaining. For the trailing stop that triggered, neither the sp
    // of 90 nor a filled amount is passed on.
    call: async (exchange) => {
      const portfolio = { portfolioMargin: true };
      // The calls run one after another, since two of them read successive events of the same
      // order stream; the last record of a list is the newest.
      return [
        await exchange.watchOrders(linear),
        await exchange.watchOrders(linear, undefined, undefined, portfolio),
        await exchange.watchOrders(linear, undefined, undefined, portfolio),
        await exchange.watchOrders(inverse, undefined, undefined, portfolio),
      ].map((orders) => orders.at(-1));
    },
    dialogue: {
      'POST /fapi/v1/listenKey': { listenKey: 'first' },
      'POST /papi/v1/listenKey': { listenKey: 'both' },
    },
    streams: {
      [linearAccount('first')]: [
        {
          gets: {
            e: 'ALGO_UPDATE',
            o: { s: 'BTCUSDT', ps: 'BOTH', aid: 1, o: 'STOP_MARKET', X: 'FINISHED', q: '2', aq: '0.5' },
          },
        },
      ],
      'wss://fstream.binance.com/pm/ws/both': [
        ...[
          { s: 'EXPIRED', st: 'STOP_MARKET' },
          { s: 'TRIGGERED', st: 'TRAILING_STOP_MARKET' },
        ].map(({ s, st }, place) => ({
          gets: {
            e: 'CONDITIONAL_ORDER_TRADE_UPDATE',
            fs: 'UM',
            so: { s: 'BTCUSDT', si: place + 2, c: 'c', st, os: s, q: '2', sp: '90', T: E, ut: E + 5 },
          },
        })),
        {
          gets: {
            e: 'ALGO_UPDATE',
            ao: {
              s: 'BTCUSD_PERP',
              ps: 'BOTH',
              aid: 4,
              caid: 'c',
              o: 'STOP_MARKET',
              X: 'NEW',
              q: '2',
              tp: '90',
            },
          },
        },
      ],
    },
    returns: [
      { id: '1', status: 'canceled', filled: 0.5, remaining: 1.5 },
      { id: '2', symbol: linear, type: 'market', status: 'expired', triggerPrice: 90, timestamp: E },
      { id: '3', status: 'closed', filled: undefined, triggerPrice: undefined, lastUpdateTimestamp: E + 5 },
      { id: '4', clientOrderId: 'c', symbol: inverse, status: 'open', triggerPrice: 90 },
    ],
  },
  'a conditional order that has only triggered does not tell what was filled': {
    call: async (exchange) => {
      // Copied at once, because the next event changes the same record and would otherwise alter
      // this result too.
      const placed = { ...(await exchange.watchOrders(linear)).at(-1) };
      // Both events say aq '0'. While the order is new, that means nothing filled and 2 remaining.
      // Once it has triggered, the zero no longer tells what was traded, so filled, remaining and
      // cost have to be undefined, while the amount stays 2.
      return [placed, (await exchange.watchOrders(linear)).at(-1)];
    },
    dialogue: { 'POST /fapi/v1/listenKey': { listenKey: 'first' } },
    streams: {
      [linearAccount('first')]: ['NEW', 'TRIGGERED'].map((X) => ({
        gets: { e: 'ALGO_UPDATE', o: { s: 'BTCUSDT', ps: 'BOTH', aid: 1, o: 'STOP', X, q: '2', aq: '0' } },
      })),
    },
    returns: [
      { id: '1', status: 'open', filled: 0, remaining: 2 },
      { id: '1', status: 'closed', amount: 2, filled: undefined, remaining: undefined, cost: undefined },
    ],
  },
  'spot orders are signed and get their own answers; a test places none': {
    // Two requests are open at once, and the second is answered first, so replies have to be
    // matched by id: the refusal goes to '1', and the empty reply to the test order, which
    // therefore has no id. The edit first looks the old order up over HTTP. Cancelling returns a
    // list of two-level groups, which must be unfolded into the single order 8.
    call: async (exchange) => [
      ...(await Promise.all([
        failureOf(exchange.createOrderWs(spot, 'market', 'buy', 1, undefined, { clientOrderId: 'a' })),
        exchange.createOrderWs(spot, 'market', 'buy', 1, undefined, {
          clientOrderId: 'b',
          test: true,
          sor: true,
        }),
      ])),
      await exchange.editOrderWs('7', spot, 'limit', 'buy', 1, 99),
      await exchange.cancelAllOrdersWs(spot),
      await exchange.fetchBalanceWs(),
    ],
    dialogue: lookUp,
    streams: {
      [spotApi]: [
        ...['order.place', 'sor.order.test'].map((method, place) =>
          asks(place + 1, method, {
            symbol: 'BTCUSDT',
            side: 'BUY',
            type: 'MARKET',
            quantity: '1',
            newClientOrderId: 'ab'[place],
            newOrderRespType: 'FULL',
          }),
        ),
        answers({}),
        {
          gets: {
            id: '1',
            status: 400,
            error: { code: -2010, msg: 'Account has insufficient balance for requested action.' },
          },
        },
        asks(3, 'order.cancelReplace', {
          symbol: 'BTCUSDT',
          side: 'BUY',
          type: 'LIMIT',
          quantity: '1',
          price: '99',
          timeInForce: 'GTC',
          newOrderRespType: 'FULL',
          cancelReplaceMode: 'STOP_ON_FAILURE',
          cancelOrderId: '7',
        }),
        answers({ cancelResponse: { orderId: 7 }, newOrderResponse: { symbol: 'BTCUSDT', orderId: 8 } }),
        asks(4, 'openOrders.cancelAll', { symbol: 'BTCUSDT' }),
        answers([{ orderListId: 1, orderReports: [{ symbol: 'BTCUSDT', orderId: 8, status: 'CANCELED' }] }]),
        asks(5, 'account.status'),
        answers({ balances: [{ asset: 'BTC', free: '1', locked: '2' }] }),
      ],
    },
    returns: [
      failure('InsufficientFunds'),
      { id: undefined },
      { id: '8' },
      [{ id: '8', status: 'canceled' }],
      { total: { BTC: 3 } },
    ],
  },
  'the conditional orders of linear contracts have methods of their own; answers name the contract': {
    // The trigger of 90.04 goes out as '90', fitted to the price step of the market. The reply to
    // the cancellation names no symbol, so the dated contract has to come from the call. Of two
    // positions, the one with an entry price of '0.0' is left out. Candles are public, which is
    // why that request is spelled out without key and signature.
    call: async (exchange) => [
      await exchange.createOrderWs(linear, 'market', 'sell', 1, undefined, {
        stopLossPrice: 90.04,
        clientOrderId: 'a',
      }),
      await exchange.cancelOrderWs('9', dated, { trigger: true }),
      await exchange.fetchTickerWs(linear),
      await sizesOf(exchange.fetchPositionsWs()),
      await exchange.fetchOHLCVWs(linear, '1h', undefined, 1, { until: E }),
    ],
    streams: {
      [linearApi]: [
        asks(1, 'algoOrder.place', {
          symbol: 'BTCUSDT',
          side: 'SELL',
          type: 'STOP_MARKET',
          quantity: '1',
          triggerPrice: '90',
          clientAlgoId: 'a',
          newOrderRespType: 'RESULT',
          algoType: 'CONDITIONAL',
        }),
        answers({ symbol: 'BTCUSDT', algoId: 9 }),
        asks(2, 'algoOrder.cancel', { symbol: 'BTCUSDT_250328', algoId: '9' }),
        answers({ algoId: 9, code: '200', msg: 'success' }),
        asks(3, 'ticker.book', { symbol: 'BTCUSDT' }),
        answers({ symbol: 'BTCUSDT', bidPrice: '99', time: E }),
        asks(4, 'account.position'),
        answers(
          ['0.0', '100'].map((entryPrice) => ({
            symbol: 'BTCUSDT',
            entryPrice,
            positionAmt: '1',
            notional: '100',
          })),
        ),
        {
          sends: {
            id: '5',
            method: 'klines',
            params: { symbol: 'BTCUSDT', interval: '1h', endTime: E, limit: 1, returnRateLimits: false },
          },
        },
        answers([[E, '1', '4', '1', '2', '9']]),
      ],
    },
    returns: [
      { id: '9', symbol: linear },
      { id: '9', symbol: dated },
      { symbol: linear, bid: 99, timestamp: E },
      ['long 1'],
      [[E, 1, 4, 1, 2, 9]],
    ],
  },
  'what would become another order, or cancel more, does not go out': {
    settings: {
      options: { editOrder: { marginMode: 'cross' }, editContractOrder: { portfolioMargin: true } },
    },
    // No socket is scripted, so each call must be refused before anything is sent. Dropping an
    // unsupported wish silently would be worse than failing: an isolated margin order would become
    // a plain spot order, and a balance request with a method of its own would cancel orders.
    call: (exchange) => {
      const buy = (symbol: string, params: Dict) =>
        exchange.createOrderWs(symbol, 'limit', 'buy', 1, 100, params);
      // The order matters to the expected list: ten are NotSupported, and the last two, spot on
      // the futures account and the option, are BadRequest. The two edits pass no params; the
      // options in the settings alone turn them into margin and portfolio orders.
      const calls = [
        buy(spot, { marginMode: 'isolated' }),
        buy(linear, { portfolioMargin: true }),
        buy(spot, { sor: true }),
        buy(linear, { test: true, triggerPrice: 90 }),
        exchange.editOrderWs('7', spot, 'limit', 'buy', 1, 99),
        exchange.editOrderWs('7', linear, 'limit', 'buy', 1, 99),
        exchange.cancelAllOrdersWs(spot, { trigger: true }),
        exchange.fetchBalanceWs({ method: 'openOrders.cancelAll' }),
        exchange.fetchOrderWs('7', inverse, { trigger: true }),
        exchange.watchTickers(undefined, { name: 'ticker' }),
        buy(spot, { type: 'future' }),
        buy(option, {}),
      ];
      return Promise.all(calls.map(failureOf));
    },
    streams: {},
    returns: [...Array(10).fill(failure('NotSupported')), failure('BadRequest'), failure('BadRequest')],
  },
  'a post-only order stays one when it is replaced': {
    // The caller says 'limit', but the order that was looked up is LIMIT_MAKER, and this type must
    // go out again. It is sent without timeInForce, unlike the plain limit order that was replaced
    // above with GTC.
    call: (exchange) => exchange.editOrderWs('7', spot, 'limit', 'buy', 1, 99),
    dialogue: {
      'GET /api/v3/order?*orderId=7&*': { orderId: 7, symbol: 'BTCUSDT', type: 'LIMIT_MAKER' },
    },
    streams: {
      [spotApi]: [
        asks(1, 'order.cancelReplace', {
          symbol: 'BTCUSDT',
          side: 'BUY',
          type: 'LIMIT_MAKER',
          quantity: '1',
          price: '99',
          newOrderRespType: 'FULL',
          cancelReplaceMode: 'STOP_ON_FAILURE',
          cancelOrderId: '7',
        }),
        answers({ newOrderResponse: { symbol: 'BTCUSDT', orderId: 8 } }),
      ],
    },
    returns: { id: '8' },
  },
  'a spot order that could not be replaced is gone': {
    // The outer code says only that one half failed. The kind of the error has to come from the
    // inner refusal of the new order, and the message must add that the old order is cancelled, or
    // the caller would think it still stands.
    call: (exchange) => failureOf(exchange.editOrderWs('7', spot, 'limit', 'buy', 1, 99)),
    dialogue: lookUp,
    streams: {
      [spotApi]: [
        { sends: expect.objectContaining({ method: 'order.cancelReplace' }) },
        refuses(-2021, 'Order cancel-replace partially failed.', {
          cancelResult: 'SUCCESS',
          newOrderResult: 'FAILURE',
          cancelResponse: { symbol: 'BTCUSDT', orderId: 7, status: 'CANCELED' },
          newOrderResponse: { code: -2010, msg: 'Order would immediately match and take.' },
        }),
      ],
    },
    returns: expect.stringMatching(
      /^OrderImmediatelyFillable: binance editOrder\(\) has cancelled the old order, and the new one was refused: /,
    ),
  },
  'a new order is given back, though the old one could not be cancelled': {
    // The reply has an error status, and yet order 8 is live. Throwing would hide it from the
    // caller, so the new order is returned in spite of the failed cancellation.
    call: (exchange) =>
      exchange.editOrderWs('7', spot, 'limit', 'buy', 1, 99, { cancelReplaceMode: 'ALLOW_FAILURE' }),
    dialogue: lookUp,
    streams: {
      [spotApi]: [
        { sends: expect.objectContaining({ method: 'order.cancelReplace' }) },
        refuses(-2021, 'Order cancel-replace partially failed.', {
          cancelResult: 'FAILURE',
          newOrderResult: 'SUCCESS',
          cancelResponse: { code: -2011, msg: 'Unknown order sent.' },
          newOrderResponse: { symbol: 'BTCUSDT', orderId: 8 },
        }),
      ],
    },
    returns: { id: '8' },
  },
  'a failure of the server answers one request, and leaves open what became of the others': {
    // The refusal bears the id of the latest request, so it answers the single order with an
    // ExchangeError. The list of open orders gets no reply of its own and ends as a NetworkError,
    // which leaves its outcome open.
    call: (exchange) =>
      Promise.all([exchange.fetchOpenOrdersWs(), exchange.fetchOrderWs('7', spot)].map(failureOf)),
    streams: {
      [spotApi]: [
        asks(1, 'openOrders.status'),
        asks(2, 'order.status', { symbol: 'BTCUSDT', orderId: '7' }),
        refuses(503, 'Unavailable'),
      ],
    },
    returns: [failure('NetworkError'), failure('ExchangeError')],
  },
});

testStreams(binanceusdm, credentials, markets, {
  'a refusal over the socket is read by the codes of its futures': {
    // Codes differ between spot and futures, so a refusal that arrives by socket has to be looked
    // up in the futures table to become OrderNotFillable.
    call: (exchange) => exchange.cancelOrderWs('7', linear),
    streams: {
      [linearApi]: [asks(1, 'order.cancel', { symbol: 'BTCUSDT', orderId: '7' }), refuses(-5022, 'Rejected')],
    },
    throws: new OrderNotFillable(),
  },
});

testStreams(binancecoinm, credentials, markets, {
  'its account is the inverse one, whose fills cost coins': {
    // No symbol or type is passed, so the account must follow from the class. An inverse contract
    // is worth a fixed sum of the quote currency: one contract at 400 costs 0.25 coins, which is
    // 100 / 400, where a linear fill would cost price times amount.
    call: (exchange) => exchange.watchMyTrades(),
    dialogue: { 'POST /dapi/v1/listenKey': { listenKey: 'coins' } },
    streams: {
      [inverseAt('coins')]: [
        {
          gets: {
            e: 'ORDER_TRADE_UPDATE',
            o: { ...fill(1, '0', 'BTC'), s: 'BTCUSD_PERP', ps: 'BOTH', L: '400' },
          },
        },
      ],
    },
    returns: [{ symbol: inverse, amount: 1, cost: 0.25 }],
  },
  'volumes count coins, not contracts': {
    // In these frames v counts contracts and q counts coins, so both the ticker and the candle
    // must report 3 and not 6. The quote volume of 600 is 3 coins at 200.
    call: (exchange) =>
      Promise.all([exchange.watchTicker(inverse, { name: 'ticker' }), exchange.watchOHLCV(inverse, '1d')]),
    streams: {
      [inverseAt(0)]: [
        subscribes(1, 'btcusd_perp@ticker'),
        { gets: { e: '24hrTicker', s: 'BTCUSD_PERP', E, c: '200', v: '6', q: '3' } },
      ],
      [inverseAt(1)]: [
        subscribes(1, 'btcusd_perp@kline_1d'),
        kline(0, '3', {
          k: { s: 'BTCUSD_PERP', i: '1d', t: 0, o: '1', h: '4', l: '1', c: '3', v: '6', q: '3' },
        }),
      ],
    },
    returns: [{ baseVolume: 3, quoteVolume: 600 }, [[0, 1, 4, 1, 3, 3]]],
  },
});

testStreams(binanceus, credentials, markets, {
  'it uses its own hosts, and none where it has none; its account has a listen key': {
    // The shared code has to reach three addresses of this exchange, for trades, for requests and
    // for the account, which is opened with a listen key and not with a signed login. Futures have
    // no address here and are refused.
    call: async (exchange) => {
      const results = [
        await exchange.watchTrades(spot),
        await exchange.fetchOpenOrdersWs(),
        await failureOf(exchange.fetchBalanceWs({ type: 'future' })),
        await exchange.watchBalance(),
      ];
      // Switched on after the other results are in, because from here on the account has no host
      // to connect to, and the same balance call that has just worked must be refused.
      exchange.setSandboxMode(true);
      return [...results, await failureOf(exchange.watchBalance())];
    },
    dialogue: { 'POST https://api.binance.us/api/v3/userDataStream': { listenKey: 'own' } },
    streams: {
      'wss://stream.binance.us:9443/ws/0': [subscribes(1, 'btcusdt@trade'), trade(1)],
      'wss://ws-api.binance.us/ws-api/v3': [asks(1, 'openOrders.status'), answers([])],
      'wss://stream.binance.us:9443/ws/own': [{ gets: holds('BTC', '1') }],
    },
    returns: [
      [{ symbol: spot, side: 'sell' }],
      [],
      failure('NotSupported'),
      { free: { BTC: 1 } },
      failure('NotSupported'),
    ],
  },
});
