/*
 * Plays scripted websocket conversations to the woo client and checks the results of its watch and
 * unwatch calls. Public topics use one address; account topics use another that holds a key,
 * fetched over HTTP beforehand. Small builders make the frames: subscribes and unsubscribes are
 * what the client must send, confirmed and push what it receives, and update, report and holds
 * fill in a book change, an order report or a position. Request ids count from 1 through a case,
 * across its connections, so the order of the calls fixes them.
 */
import { expect } from 'vitest';
import type { Dict } from '../../../marlix/base/records.ts';
import { woo } from '../../../marlix/pro/woo.ts';
import { failureOf, inTurn, now, testStreams } from '../streamingHarness.ts';

const open = 'wss://wss.woox.io/v3/public';
/**
 * The key in the address is the one that opened hands out. A client that used another key would
 * connect to an address that the cases do not list.
 */
const account = 'wss://wss.woox.io/v3/private?key=first';
const newKey = 'POST /v3/account/listenKey';
const key = (authKey: string) => ({ success: true, data: { authKey } });
const opened = { [newKey]: key('first') };

const [spot, swap] = ['BTC/USDT', 'BTC/USDT:USDT'];
/**
 * Frames take this in by shorthand, so its name is also the name of their field, and renaming it
 * would change what is sent to the client.
 */
const s = 'PERP_BTC_USDT';
const markets = [
  { id: 'SPOT_BTC_USDT', symbol: spot },
  { id: s, symbol: swap },
];

const subscribes = (id: number, ...params: string[]) => ({ sends: { id, cmd: 'SUBSCRIBE', params } });
const unsubscribes = (id: number, ...params: string[]) => ({ sends: { id, cmd: 'UN_SUBSCRIBE', params } });
/**
 * Copies the id, the command and the topics of the request, and so answers a subscription and its
 * end alike.
 */
const confirmed = { gets: ({ id, cmd, params }: Dict) => ({ id, cmd, success: true, data: params }) };
const push = (topic: string, data: unknown) => ({ gets: { topic, ts: now, data } });

const updates = `orderbookupdate@${s}@50`;
/**
 * An update runs from prevTs to ts and has to start where the one before ended. It changes a
 * single bid; a size of 0 removes it.
 */
const update = (prevTs: number, ts: number, bid: number[], topic = updates) =>
  push(topic, { s, prevTs, ts, bids: [bid], asks: [] });
/**
 * The inner lists join with commas and the levels with spaces, so two bids read '100,1 99,1'.
 */
const bidsOf = async (call: Promise<Dict>) => (await call).bids.join(' ');
/**
 * The time that updates are compared with stands beside the data, not in it. The book has bids of
 * size 1 at 100 and 99.
 */
const snapshot = (timestamp: number) => ({
  success: true,
  timestamp,
  data: { bids: [100, 99].map((price) => ({ price, quantity: 1 })), asks: [] },
});

/**
 * What a case passes comes last and replaces the defaults; passing s as undefined takes the market
 * away. The defaults of 0 for the client id and the price stand for none: the order is expected
 * without a client id.
 */
const report = (more: Dict) =>
  push('executionreport', {
    mt: 0,
    s,
    oid: 5,
    cid: 0,
    t: 'MARKET',
    sd: 'BUY',
    sx: 2,
    px: 0,
    ts: now,
    ...more,
  });
/**
 * The sign of the size gives the direction where the side is BOTH: -1 is a short of 1.
 */
const holds = (h: number, ps: string) => push('position', { positions: [{ s, h, ps }] });
const sizesOf = async (call: Promise<Dict[]>) =>
  (await call).map(({ side, contracts }) => `${side} ${contracts}`).join();

testStreams(woo, { apiKey: 'key', secret: 'secret' }, markets, {
  'updates after the time of the snapshot follow each other, and a lost one ends the book': {
    // Updates that come before the snapshot wait for it. With the snapshot at 20, the one ending
    // at 20 is passed over and the one from 20 to 23 sets 100 to 3. The repeated one is passed
    // over too, and the next, from 23 to 25, removes 100. Then one starts at 20 instead of 25, and
    // the call fails. The new book starts from the snapshot at 20, and an update from 22 breaks it
    // as well.
    call: async (exchange) => [
      await bidsOf(exchange.watchOrderBook(swap, 1)),
      await bidsOf(exchange.watchOrderBook(swap)),
      await failureOf(exchange.watchOrderBook(swap)),
      await bidsOf(exchange.watchOrderBook(swap)),
      await failureOf(exchange.watchOrderBook(swap)),
    ],
    dialogue: { [`GET /v3/public/orderbook?maxLevel=50&symbol=${s}`]: snapshot(20) },
    streams: {
      [open]: [
        subscribes(1, updates),
        confirmed,
        update(15, 20, [105, 1]),
        update(20, 23, [100, 3]),
        { answers: 'GET /v3/public/orderbook*' },
        update(20, 23, [106, 1]),
        update(23, 25, [100, 0]),
        update(20, 29, [107, 1]),
        subscribes(2, updates),
        confirmed,
        { answers: 'GET /v3/public/orderbook*' },
        update(22, 25, [105, 1]),
      ],
    },
    returns: [
      '100,3',
      '99,1',
      expect.stringMatching(/^ChecksumError/),
      '100,1 99,1',
      expect.stringMatching(/^ChecksumError/),
    ],
  },
  'a snapshot from before the first update is asked for again; the depth holds the limit': {
    // A limit of 51 no longer fits a depth of 50, so topic and snapshot both use 200. The waiting
    // update starts at 22, after the first snapshot at 20, which would leave a hole. The second,
    // at 30, already covers the update up to 25, so its bid at 105 does not show. Unwatching is
    // given no limit, and still has to name the topic with 200.
    call: async (exchange) => [
      await bidsOf(exchange.watchOrderBook(swap, 51)),
      await exchange.unWatchOrderBook(swap),
    ],
    dialogue: {
      [`GET /v3/public/orderbook?maxLevel=200&symbol=${s}`]: inTurn(snapshot(20), snapshot(30)),
    },
    streams: {
      [open]: [
        subscribes(1, `orderbookupdate@${s}@200`),
        confirmed,
        update(22, 25, [105, 1], `orderbookupdate@${s}@200`),
        { answers: 'GET /v3/public/orderbook*' },
        { answers: 'GET /v3/public/orderbook*' },
        unsubscribes(2, `orderbookupdate@${s}@200`),
        confirmed,
      ],
    },
    returns: ['100,1 99,1', true],
  },
  'a refused subscription fails only its caller, and pings are answered': {
    // The refusal has the id of the candles, so the best bids go on, and the later call for the
    // same candles subscribes again under id 4. The answer to a ping repeats its time. Unwatching
    // also empties the kept bidsasks. Data without a confirmation is enough for a subscription, as
    // from id 4 on. The ticker's change is 100 less 90, and the spot record in the same frame is
    // left out of the result.
    call: async (exchange) => [
      ...(await Promise.all([
        failureOf(exchange.watchOHLCV(swap, '1M')),
        exchange.watchBidsAsks([spot, swap]).then(Object.keys),
      ])),
      await exchange.unWatchBidsAsks(),
      Object.keys(exchange.bidsasks),
      await exchange.watchOHLCV(swap, '1M'),
      await exchange.watchFundingRate(swap),
      await exchange.watchTickers([swap]),
      await exchange.watchTrades(swap),
    ],
    streams: {
      [open]: [
        subscribes(1, `kline@${s}@1M`),
        subscribes(2, 'bbo@SPOT_BTC_USDT', `bbo@${s}`),
        { gets: { id: 1, cmd: 'SUBSCRIBE', success: false, message: 'invalid topic' } },
        { gets: { cmd: 'PING', ts: 7 } },
        { sends: { cmd: 'PONG', ts: 7 } },
        push(`bbo@${s}`, { s, ap: 101, aq: 1, bp: 100, bq: 2 }),
        unsubscribes(3, 'bbo@SPOT_BTC_USDT', `bbo@${s}`),
        confirmed,
        subscribes(4, `kline@${s}@1M`),
        push(`kline@${s}@1M`, { s, t: '1M', st: now, o: 1, h: 4, l: 1, c: 2, v: 9 }),
        subscribes(5, `estfundingrate@${s}`),
        push(`estfundingrate@${s}`, { s, r: 0.0001, ft: now + 9 }),
        subscribes(6, 'tickers'),
        push('tickers', [{ s, o: 90, c: 100, a: 480, ts: now }, { s: 'SPOT_BTC_USDT' }]),
        subscribes(7, `trade@${s}`),
        push(`trade@${s}`, { s, px: 100, sx: 2, sd: 'SELL', ts: now }),
      ],
    },
    returns: [
      expect.stringMatching(/^ExchangeError.*invalid topic/),
      [swap],
      true,
      [],
      [[now, 1, 4, 1, 2, 9]],
      { fundingRate: 0.0001, fundingTimestamp: now + 9 },
      { [swap]: { last: 100, change: 10, timestamp: now } },
      [{ side: 'sell', cost: 200, timestamp: now }],
    ],
  },
  'a refused edit is no order; an order keeps its first time and takes the newest fee': {
    // The first call passes over the report of another market and the one with mt 1, and returns
    // the post-only order 5. The last report then serves both pending calls, as an order and as a
    // trade, over one subscription. The order keeps the time now, takes now + 5 as that of its
    // last trade, and has a fee of 0.2 instead of 0.
    call: async (exchange) => [
      (await exchange.watchOrders(swap)).map(({ id, postOnly }) => `${id} ${postOnly}`).join(),
      ...(await Promise.all([exchange.watchOrders(swap), exchange.watchMyTrades()])),
    ],
    dialogue: opened,
    streams: {
      [account]: [
        subscribes(1, 'executionreport'),
        report({ s: 'PERP_NEW_USDT' }),
        report({ mt: 1, oid: 6, tid: 7 }),
        report({ t: 'POST_ONLY', ss: 'NEW', tid: 0, tesx: 0, tf: 0 }),
        report({
          ss: 'FILLED',
          aepx: 100,
          tesx: 2,
          tf: 0.2,
          tfc: 'USDT',
          tid: 8,
          epx: 100,
          esx: 2,
          f: 0.2,
          fa: 'USDT',
          mk: false,
          ts: now + 5,
        }),
      ],
    },
    returns: [
      '5 true',
      [
        {
          id: '5',
          clientOrderId: undefined,
          status: 'closed',
          price: 100,
          cost: 200,
          timestamp: now,
          lastTradeTimestamp: now + 5,
          fee: { cost: 0.2, currency: 'USDT' },
        },
      ],
      [{ id: '8', order: '5', cost: 200, takerOrMaker: 'taker', fee: { cost: 0.2, currency: 'USDT' } }],
    ],
  },
  'the account also tells of a market that is newer than the list': {
    // The report without a market yields neither an order nor a trade, so both calls wait for the
    // next one. For a market that is not in the list, the exchange's id stands in as the symbol.
    call: (exchange) => Promise.all([exchange.watchMyTrades(), exchange.watchOrders()]),
    dialogue: opened,
    streams: {
      [account]: [
        subscribes(1, 'executionreport'),
        report({ s: undefined, oid: 4, tid: 6 }),
        report({ s: 'PERP_NEW_USDT', tid: 7, epx: 100, esx: 2 }),
      ],
    },
    returns: [[{ id: '7', symbol: 'PERP_NEW_USDT', cost: 200 }], [{ id: '5', symbol: 'PERP_NEW_USDT' }]],
  },
  'algo orders come as a list under names of their own': {
    // The trigger parameter selects the other topic, whose frames hold a list. The order's id is
    // read from aid, the client's from caid, the status from as and the trigger price from trp, a
    // text that has to become a number.
    call: (exchange) => exchange.watchOrders(swap, undefined, undefined, { trigger: true }),
    dialogue: opened,
    streams: {
      [account]: [
        subscribes(1, 'algoexecutionreport'),
        push('algoexecutionreport', [{ mt: 0, s, aid: 9, caid: 31, as: 'NEW', trp: '90', sx: 2, ts: now }]),
      ],
    },
    returns: [{ id: '9', clientOrderId: '31', status: 'open', triggerPrice: 90, amount: 2 }],
  },
  'the connection ends with its key, after a day, and the next one has a new key': {
    settings: { options: { ws: { keepAlive: 0 } } },
    // The first call ends when 86,400,000 milliseconds, one day, have passed without data. The
    // second fetches a key again and therefore connects to another address, while the request ids
    // go on with 2. Of 10 held, 4 are frozen, which leaves 6 free.
    call: async (exchange) => [await failureOf(exchange.watchBalance()), await exchange.watchBalance()],
    dialogue: { [newKey]: inTurn(key('first'), key('second')) },
    streams: {
      [account]: [subscribes(1, 'balance'), { passes: 86_400_000 }],
      'wss://wss.woox.io/v3/private?key=second': [
        subscribes(2, 'balance'),
        push('balance', { balances: [{ t: 'USDT', h: 10, f: 4 }] }),
      ],
    },
    returns: [expect.stringMatching(/^NetworkError/), { USDT: { free: 6, used: 4, total: 10 } }],
  },
  'a position that turns ends the one before; of two sides, a closed one ends only itself': {
    // The first result comes from the positions fetched over HTTP, a long of 2. Under BOTH there
    // is one net position, so -1 closes the long and opens a short. LONG is a position beside it:
    // opening and closing it does not report the short again.
    call: async (exchange) => {
      const seen = [];
      // Each call is awaited before the next, so that it returns just the changes of one frame.
      for (let call = 0; call < 4; call++) seen.push(await sizesOf(exchange.watchPositions([swap])));
      return seen;
    },
    dialogue: {
      ...opened,
      'GET /v3/futures/positions': {
        success: true,
        data: { positions: [{ symbol: s, holding: 2, positionSide: 'BOTH' }] },
      },
    },
    streams: {
      [account]: [subscribes(1, 'position'), holds(-1, 'BOTH'), holds(3, 'LONG'), holds(0, 'LONG')],
    },
    returns: ['long 2', 'long 0,short 1', 'long 3', 'long 0'],
  },
});
