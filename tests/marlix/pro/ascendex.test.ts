/*
 * Checks the ascendex stream adapter for spot, contract and account data. Market data uses one
 * fixed socket, while the account socket has the account group in its address, which a REST
 * request must supply first. Builders make the subscriptions, book frames, logins and order
 * updates, all stamped with the same fixed time. The cases follow how a book joins snapshot and
 * changes, how a login falls back to a second form of the secret, and how one order frame feeds
 * both orders and balances.
 */
import { createHmac } from 'node:crypto';
import { expect } from 'vitest';
import type { Dict } from '../../../marlix/base/records.ts';
import { ascendex } from '../../../marlix/pro/ascendex.ts';
import { failureOf, now, testStreams } from '../streamingHarness.ts';

const market = 'wss://ascendex.com/api/pro/v2/stream';
const account = 'wss://ascendex.com/4/api/pro/v2/stream';
/**
 * Base64 of a readable text, so the secret has two usable forms, as given and decoded, and a login
 * may be signed with either.
 */
const credentials = { apiKey: 'key', secret: btoa('decoded secret') };
const [spot, swap] = ['BTC/USDT', 'BTC/USDT:USDT'];
const markets = [
  { id: spot, symbol: spot },
  { id: 'ETH/USDT', symbol: 'ETH/USDT' },
  { id: 'BTC-PERP', symbol: swap },
];
/**
 * The 4 is the part of the `account` address that stands before `/api`.
 */
const group = { 'GET /api/pro/v1/info': { code: 0, data: { accountGroup: 4 } } };

/**
 * Whole seconds of the fixed clock, as text; subscriptions, snapshot requests and logins all carry
 * it.
 */
const id = String(Math.floor(now / 1000));
const subscribes = (ch: string) => ({ sends: { id, op: 'sub', ch } });
/**
 * Built from the request, so it confirms whatever channel was asked for.
 */
const confirmed = { gets: ({ ch }: Dict) => ({ m: 'sub', ch, code: 0 }) };
const levels = (seqnum: number, ...bids: string[]) => ({
  seqnum,
  asks: [],
  bids: bids.map((level) => level.split(' ')),
});
const depth = (symbol: string, data: Dict, m = 'depth') => ({ gets: { m, symbol, data } });
const asksForSnapshot = { sends: { id, op: 'req', action: 'depth-snapshot', args: { symbol: spot } } };
const bidsOf = async (call: Promise<Dict>) => (await call).bids.map((level: number[]) => level.join(' '));

/**
 * The secret is the HMAC key as it stands, so passing the decoded form gives another signature for
 * the same message.
 */
const loginWith = (secret: string) => {
  const sig = createHmac('sha256', secret).update(`${now}+v2/stream`).digest('base64');
  return { sends: { op: 'auth', id, t: String(now), key: 'key', sig } };
};
const login = loginWith(credentials.secret);
const refused = { gets: { m: 'auth', code: 777 } };
const accepted = { gets: { m: 'auth', id, code: 0 } };
const loggedIn = [login, accepted];
/**
 * `bab` and `qab` are the free amounts of base and quote, `btb` and `qtb` their totals. `ac` names
 * the account and also goes into the order id, which shows whose order was handed out.
 */
const order = (ac: string, btb: string) => ({
  gets: {
    m: 'order',
    ac,
    data: {
      s: spot,
      orderId: `o-${ac}`,
      st: 'PartiallyFilled',
      sd: 'Buy',
      q: '2',
      cfq: '1',
      sp: '0',
      cf: '0.1',
      fa: 'USDT',
      bab: '1',
      btb,
      qab: '50',
      qtb: '150',
    },
  },
});

testStreams(ascendex, credentials, markets, {
  'a spot book asks for its snapshot over the socket, takes only newer changes, and mends a gap': {
    // Changes 10 and 11 come before the snapshot at 10, so only 11 is replayed and 110 never
    // appears. The second 11 is dropped and 12 removes 100. Change 14 leaves a gap at 13: here no
    // call fails, the adapter asks for another snapshot on the same subscription, and the third
    // call waits for it. Change 14 is not newer than that snapshot, so 98 stays out.
    call: async (exchange) => [
      await bidsOf(exchange.watchOrderBook(spot)),
      await bidsOf(exchange.watchOrderBook(spot)),
      await bidsOf(exchange.watchOrderBook(spot)),
    ],
    streams: {
      [market]: [
        subscribes('depth:BTC/USDT'),
        confirmed,
        asksForSnapshot,
        depth(spot, levels(10, '110 1')),
        depth(spot, levels(11, '101 1')),
        depth(spot, levels(10, '100 1', '99 2'), 'depth-snapshot'),
        depth(spot, levels(11, '111 1')),
        depth(spot, levels(12, '100 0')),
        depth(spot, levels(14, '98 1')),
        asksForSnapshot,
        depth(spot, levels(14, '97 1'), 'depth-snapshot'),
      ],
    },
    returns: [['101 1', '100 1', '99 2'], ['101 1', '99 2'], ['97 1']],
  },

  'the book of a contract replays its changes on a REST snapshot': {
    // No snapshot request goes over the socket here. Change 11 arrives first and must be held
    // until the REST book at 10 is there.
    call: (exchange) => bidsOf(exchange.watchOrderBook(swap)),
    dialogue: { 'GET /api/pro/v1/depth?symbol=BTC-PERP': { code: 0, data: { data: levels(10, '100 1') } } },
    streams: {
      [market]: [
        subscribes('depth:BTC-PERP'),
        confirmed,
        depth('BTC-PERP', levels(11, '101 1')),
        { answers: 'GET /api/pro/v1/depth?*' },
      ],
    },
    returns: ['101 1', '100 1'],
  },

  'trades of one kind of market share a message, a refusal is tried again, and a ping is answered': {
    // Mixing spot and contract fails before anything is sent, so the script begins with the second
    // call. That one puts both symbols into a single channel. In `bar:1m` the small m is the
    // month, as the timeframe asked for is '1M'. The list with times 2 and 1 must come out oldest
    // first.
    call: async (exchange) => [
      await failureOf(exchange.watchTradesForSymbols([spot, swap])),
      await exchange.watchTradesForSymbols([spot, 'ETH/USDT']),
      await failureOf(exchange.watchOHLCV(spot, '1M')),
      await exchange.watchOHLCV(spot, '1M'),
    ],
    streams: {
      [market]: [
        subscribes('trades:BTC/USDT,ETH/USDT'),
        { gets: { m: 'ping', hp: 3 } },
        { sends: { op: 'pong', hp: 3 } },
        {
          gets: { m: 'trades', symbol: spot, data: [2, 1].map((ts) => ({ ts, p: '100', q: '1', bm: true })) },
        },
        subscribes('bar:1m:BTC/USDT'),
        { gets: { m: 'error', code: 100005 } },
        subscribes('bar:1m:BTC/USDT'),
        { gets: { m: 'bar', s: spot, data: { i: '1m', ts: 5, o: '1', h: '4', l: '1', c: '2', v: '9' } } },
      ],
    },
    returns: [
      expect.stringMatching(/^BadRequest/),
      [{ timestamp: 1, side: 'sell' }, { timestamp: 2 }],
      'BadRequest: ascendex {"m":"error","code":100005}',
      [[5, 1, 4, 1, 2, 9]],
    ],
  },

  'a login that is refused with the secret and the decoded one fails; then each account has its own orders and balance':
    {
      // Each attempt signs with the secret as given, then with the decoded one; the call fails
      // only after both are refused, and the next attempt starts again with the first form. Three
      // calls then need two subscriptions, as margin orders and margin balance share a channel.
      // The MARGIN frame comes first and must not resolve the cash balance, where BTC has 1 free
      // of 3 and so 2 used. A stop price of '0' means no trigger price.
      call: async (exchange) => [
        await failureOf(exchange.watchBalance()),
        ...(await Promise.all([
          exchange.watchBalance(),
          exchange.watchBalance({ type: 'margin' }),
          exchange.watchOrders(spot, undefined, undefined, { type: 'margin' }),
        ])),
      ],
      dialogue: group,
      streams: {
        [account]: [
          login,
          refused,
          loginWith('decoded secret'),
          refused,
          login,
          refused,
          loginWith('decoded secret'),
          accepted,
          subscribes('order:CASH'),
          subscribes('order:MARGIN'),
          order('MARGIN', '9'),
          order('CASH', '3'),
        ],
      },
      returns: [
        'ExchangeError: ascendex {"m":"auth","code":777}',
        { BTC: { free: 1, used: 2, total: 3 }, USDT: { free: 50, total: 150 } },
        { BTC: { free: 1, total: 9 } },
        [{ id: 'o-MARGIN', status: 'open', remaining: 1, triggerPrice: undefined, fee: { cost: 0.1 } }],
      ],
    },

  'the futures account has channels of its own, and keeps the currencies that a frame leaves out': {
    // Of the two times in the order frame, `ct` becomes the order's timestamp and `t` its last
    // trade time. The balance frames name one currency each, so the second call must return BTC
    // together with the USDT of the frame before.
    call: async (exchange) => [
      await exchange.watchOrders(swap),
      await exchange.watchBalance({ type: 'swap' }).then(() => exchange.watchBalance({ type: 'swap' })),
    ],
    dialogue: group,
    streams: {
      [account]: [
        ...loggedIn,
        subscribes('futures-order'),
        {
          gets: {
            m: 'futures-order',
            sn: 127,
            e: 'ExecutionReport',
            a: 'account',
            ac: 'FUTURES',
            t: 1606335352348,
            ct: 1606335351541,
            orderId: 'o1',
            sd: 'Buy',
            ot: 'Limit',
            q: '0.1',
            p: '18000',
            sp: '0',
            spb: '',
            s: 'BTC-PERP',
            st: 'Canceled',
            lp: '0',
            lq: '0',
            ap: '0',
            cfq: '0',
            f: '0',
            cf: '0',
            fa: 'USDT',
            ei: 'ReduceOnly',
            err: '',
          },
        },
        subscribes('futures-account-update'),
        ...['USDT', 'BTC'].map((a) => ({
          gets: { m: 'futures-account-update', at: 'FUTURES', col: [{ a, b: '5' }] },
        })),
      ],
    },
    returns: [
      [
        {
          id: 'o1',
          symbol: swap,
          status: 'canceled',
          timestamp: 1606335351541,
          lastTradeTimestamp: 1606335352348,
          reduceOnly: true,
        },
      ],
      { total: { USDT: 5, BTC: 5 } },
    ],
  },
});
