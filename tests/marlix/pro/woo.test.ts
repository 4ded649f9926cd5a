import { createHmac } from 'node:crypto';
import { expect } from 'vitest';
import type { Dict } from '../../../marlix/base/records.ts';
import { woo } from '../../../marlix/pro/woo.ts';
import { failureOf, now, testStreams } from '../streamingHarness.ts';

const open = 'wss://wss.woox.io/ws/stream/app';
const account = 'wss://wss.woox.io/v2/ws/private/stream/app';
const credentials = { apiKey: 'key', secret: 'secret', uid: 'app' };
const [spot, swap] = ['BTC/USDT', 'BTC/USDT:USDT'];
const symbol = 'PERP_BTC_USDT';
const markets = [
  { id: 'SPOT_BTC_USDT', symbol: spot },
  { id: symbol, symbol: swap },
];

const subscribes = (id: number, topic: string) => ({ sends: { id, event: 'subscribe', topic } });
const unsubscribes = (id: number, topic: string) => ({ sends: { id, event: 'unsubscribe', topic } });
const confirmed = {
  gets: ({ id, event, topic }: Dict) => ({ id: String(id), event, success: true, data: topic }),
};
const push = (topic: string, data: unknown, ts = now) => ({ gets: { topic, ts, data } });

const sign = createHmac('sha256', 'secret').update(`|${now}`).digest('hex');
const login = { sends: { event: 'auth', params: { apikey: 'key', sign, timestamp: String(now) } } };
const loggedIn = [login, { gets: { event: 'auth', success: true } }];

const updates = `${symbol}@orderbookupdate`;
const update = (ts: number, ...bids: unknown[]) => push(updates, { symbol, bids, asks: [] }, ts);
const bidsOf = async (call: Promise<Dict>) => (await call).bids.join(' ');

const report = (more: Dict, ts = now) =>
  push('executionreport', {
    symbol,
    orderId: 5,
    side: 'BUY',
    quantity: 2,
    feeAsset: 'USDT',
    timestamp: ts,
    ...more,
  });
const holds = (holding: number, positionSide?: string) =>
  push('position', { positions: { [symbol]: { holding, positionSide } } });
const sizesOf = async (call: Promise<Dict[]>) =>
  (await call).map(({ side, contracts }) => `${side} ${contracts}`).join();

testStreams(woo, credentials, markets, {
  'updates join a snapshot by their times, and a limit costs the book no level': {
    settings: { options: { watchOrderBook: { method: 'orderbookupdate' } } },
    call: async (exchange) => [
      await bidsOf(exchange.watchOrderBook(swap, 1)),
      await bidsOf(exchange.watchOrderBook(swap)),
      await exchange.unWatchOrderBook(swap),
    ],
    dialogue: {
      [`GET /v3/public/orderbook?maxLevel=1000&symbol=${symbol}`]: {
        success: true,
        timestamp: 20,
        data: { bids: [100, 99].map((price) => ({ price, quantity: 1 })), asks: [] },
      },
    },
    streams: {
      [open]: [
        subscribes(1, updates),
        confirmed,
        update(19, [105, 1]),
        update(20, [100, 3]),
        { answers: 'GET /v3/public/orderbook*' },
        update(20, [106, 1]),
        update(21, { price: 100, quantity: 0 }),
        unsubscribes(2, updates),
        confirmed,
      ],
    },
    returns: ['100,3', '99,1', true],
  },
  'a refused subscription fails only its caller; best prices are those asked for, and end with their store': {
    call: async (exchange) => [
      ...(await Promise.all([
        failureOf(exchange.watchOHLCV(swap, '1M')),
        exchange.watchBidsAsks([swap]).then(Object.keys),
      ])),
      await exchange.unWatchBidsAsks(),
      Object.keys(exchange.bidsasks),
      await exchange.watchOHLCV(swap, '1M'),
      await exchange.watchFundingRate(swap),
    ],
    streams: {
      [open]: [
        subscribes(1, `${symbol}@kline_1mon`),
        subscribes(2, 'bbos'),
        { gets: { id: '1', event: 'subscribe', success: false, errorMsg: 'invalid topic' } },
        push('bbos', [{ symbol: 'SPOT_BTC_USDT' }, { symbol, bid: 100 }]),
        unsubscribes(3, 'bbos'),
        confirmed,
        subscribes(4, `${symbol}@kline_1mon`),
        push(`${symbol}@kline_1mon`, {
          symbol,
          type: '1mon',
          startTime: now,
          open: 1,
          high: 4,
          low: 1,
          close: 2,
          volume: 9,
        }),
        subscribes(5, `${symbol}@estfundingrate`),
        push(`${symbol}@estfundingrate`, { symbol, fundingRate: 0.0001 }),
      ],
    },
    returns: [
      expect.stringMatching(/^ExchangeError.*invalid topic/),
      [swap],
      true,
      [],
      [[now, 1, 4, 1, 2, 9]],
      { fundingRate: 0.0001 },
    ],
  },
  'a refused login is tried again, a refused edit is no order; an order keeps its first time and takes the newest fee':
    {
      call: async (exchange) => [
        await failureOf(exchange.watchOrders()),
        (await exchange.watchOrders(swap)).map(({ id }) => id).join(),
        ...(await Promise.all([exchange.watchOrders(swap), exchange.watchMyTrades()])),
      ],
      streams: {
        [account]: [
          login,
          { gets: { event: 'auth', success: false } },
          ...loggedIn,
          subscribes(3, 'executionreport'),
          report({ symbol: 'PERP_NEW_USDT' }),
          report({ msgType: 1, orderId: 6 }),
          report({ msgType: 0, status: 'NEW', price: 0, tradeId: 0, totalFee: 0 }),
          report(
            {
              status: 'FILLED',
              price: 0,
              avgPrice: 100,
              totalExecutedQuantity: 2,
              totalFee: 0.2,
              tradeId: 8,
              executedPrice: 100,
              executedQuantity: 2,
              fee: 0.2,
              maker: false,
            },
            now + 5,
          ),
        ],
      },
      returns: [
        'AuthenticationError: {"event":"auth","success":false}',
        '5',
        [
          {
            id: '5',
            status: 'closed',
            price: 100,
            timestamp: now,
            lastTradeTimestamp: now + 5,
            fee: { cost: 0.2 },
          },
        ],
        [{ id: '8', order: '5', cost: 200, takerOrMaker: 'taker', fee: { cost: 0.2, currency: 'USDT' } }],
      ],
    },
  'a login that has run out is made again': {
    call: async (exchange) => [await failureOf(exchange.watchBalance()), await exchange.watchBalance()],
    streams: {
      [account]: [
        ...loggedIn,
        subscribes(2, 'balance'),
        { gets: { id: '2', event: 'subscribe', success: false, errorMsg: 'Auth is needed.' } },
        ...loggedIn,
        subscribes(4, 'balance'),
        push('balance', { balances: { USDT: { holding: 10, frozen: 4 } } }),
      ],
    },
    returns: [
      expect.stringMatching(/^AuthenticationError/),
      { USDT: { free: 6, used: 4, total: 10 }, timestamp: now },
    ],
  },
  'a position that turns ends the one before; of two sides, a closed one ends only itself': {
    call: async (exchange) => {
      const seen = [];
      for (let call = 0; call < 4; call++) seen.push(await sizesOf(exchange.watchPositions([swap])));
      return seen;
    },
    dialogue: {
      'GET /v3/futures/positions': {
        success: true,
        data: { positions: [{ symbol, holding: 2, positionSide: 'BOTH' }] },
      },
    },
    streams: {
      [account]: [...loggedIn, subscribes(2, 'position'), holds(-1), holds(3, 'LONG'), holds(0, 'LONG')],
    },
    returns: ['long 2', 'long 0,short 1', 'long 3', 'long 0'],
  },
});
