/*
 * Runs the phemex adapter through scripted conversations on one url that serves spot, inverse and
 * USDT-settled markets. These families differ in their channels and in their numbers: some fields
 * hold integers that must be scaled down, others plain decimals in text. The cases check that each
 * figure is read the right way, that refused logins and subscriptions are tried again, and that
 * account streams are shared between calls. Account cases log in first and subscribe after that.
 */
import { createHmac } from 'node:crypto';
import { expect } from 'vitest';
import type { Dict } from '../../../marlix/base/records.ts';
import { phemex } from '../../../marlix/pro/phemex.ts';
import { failureOf, now, testStreams } from '../streamingHarness.ts';

const url = 'wss://ws.phemex.com';
const spot = 'BTC/USDT';
const perpetual = 'BTC/USDT:USDT';
const inverse = 'BTC/USD:BTC';
/**
 * A price of 1,000,000 means 100 (four decimals), and an amount of 5e7 means 0.5 (eight decimals).
 */
const scales = { priceScale: 4, valueScale: 8, ratioScale: 8 };
const markets = [
  { id: 'sBTCUSDT', symbol: spot, ...scales },
  // Scales that would show if plain figures went through them.
  { id: 'BTCUSDT', symbol: perpetual, ...scales },
  { id: 'BTCUSD', symbol: inverse, ...scales },
];

/**
 * Used twice: the expiry of the login lies 120 seconds after it, and subscriptions to account
 * channels have it as their id, while the public ones count up from 1.
 */
const seconds = Math.floor(now / 1000);
/**
 * In nanoseconds, so the results show 5000 ms.
 */
const timestamp = 5_000_000_000;
const subscribes = (id: number, channel: string, ...params: unknown[]) => ({
  sends: { id, method: `${channel}.subscribe`, params },
});
/**
 * Computed here on its own from the key and the expiry, so the adapter's login must match it to
 * the letter.
 */
const signature = createHmac('sha256', 'secret')
  .update(`key${seconds + 120}`)
  .digest('hex');
const login = (id: number) => ({
  sends: { id, method: 'user.auth', params: ['API', 'key', signature, seconds + 120] },
});
/**
 * Both answers repeat the id of the request, by which the adapter can tell what was confirmed or
 * refused.
 */
const confirmed = { gets: ({ id }: Dict) => ({ id, error: null, result: { status: 'success' } }) };
const refused = { gets: ({ id }: Dict) => ({ id, error: { code: 6001 }, result: null }) };
/**
 * Bids are scaled integers, and the depth is fixed at 2 however many levels are given.
 */
const book = (type: string, sequence: number, ...bids: number[][]) => ({
  gets: { symbol: 'sBTCUSDT', type, depth: 2, sequence, timestamp, book: { bids, asks: [] } },
});
const bidsOf = async (call: Promise<Dict>) => (await call).bids.map((level: number[]) => level.join(' '));
/**
 * The common fields of an order in plain decimals; the cases spread it and add or replace what
 * matters to them.
 */
const swapOrder = { symbol: 'BTCUSDT', side: 'Buy', ordType: 'Limit', priceRp: '100', orderQty: '2' };

testStreams(phemex, { apiKey: 'key', secret: 'secret' }, markets, {
  'a book begins with its snapshot, has the depth of that, and is scaled unless it is plain': {
    // The incremental frame before the snapshot is dropped. The snapshot's three bids are sorted
    // and cut to its depth of 2, so 98 is lost. When 100 is then removed, only 99 is left, and 98
    // does not come back. For the perpetual market, 100.5 stays as it is in spite of the scales,
    // and a depth of 0 cuts nothing off.
    call: async (exchange) => [
      await bidsOf(exchange.watchOrderBook(spot)),
      await exchange.watchOrderBook(spot),
      await bidsOf(exchange.watchOrderBook(perpetual)),
    ],
    streams: {
      [url]: [
        subscribes(1, 'orderbook', 'sBTCUSDT'),
        book('incremental', 1, [10_000, 1]),
        book('snapshot', 2, [980_000, 1e8], [1_000_000, 5e7], [990_000, 2e8]),
        book('incremental', 9, [1_000_000, 0]),
        subscribes(2, 'orderbook_p', 'BTCUSDT'),
        { gets: { symbol: 'BTCUSDT', type: 'snapshot', depth: 0, orderbook_p: { bids: [['100.5', '3']] } } },
      ],
    },
    returns: [['100 0.5', '99 2'], { bids: [[99, 2]], nonce: 9, timestamp: 5000 }, ['100.5 3']],
  },

  'tickers come from the channel of each family': {
    // The first call sends the three subscriptions and the others reuse them. Each call is settled
    // by the frame of one family, so the three results are merged. For the inverse market 50,000
    // becomes 5, and the turnover of 1e8 is a base volume of 1. Its open of 0 leaves change and
    // percentage undefined rather than dividing by zero. The perpetual one goes from 100 to 110:
    // change 10, percentage 10, average 105. The row 'UNKNOWN' is skipped.
    call: async (exchange) => {
      const next = () => exchange.watchTickers([spot, inverse, perpetual]);
      return { ...(await next()), ...(await next()), ...(await next()) };
    },
    streams: {
      [url]: [
        subscribes(1, 'spot_market24h'),
        subscribes(2, 'market24h'),
        subscribes(3, 'perp_market24h_pack_p'),
        { gets: { timestamp, spot_market24h: { symbol: 'sBTCUSDT', lastEp: 1_000_000 } } },
        {
          gets: {
            timestamp,
            market24h: { symbol: 'BTCUSD', open: 0, close: 50_000, volume: 7, turnover: 1e8 },
          },
        },
        {
          gets: {
            timestamp,
            method: 'perp_market24h_pack_p.update',
            data: [['UNKNOWN'], ['BTCUSDT', '100', '120', '90', '110', '3', '330']],
          },
        },
      ],
    },
    returns: {
      [spot]: { last: 100, timestamp: 5000 },
      [inverse]: { last: 5, baseVolume: 1, quoteVolume: 7, change: undefined, percentage: undefined },
      [perpetual]: { last: 110, change: 10, percentage: 10, average: 105, baseVolume: 3, timestamp: 5000 },
    },
  },

  'a refused subscription is tried again': {
    // The second attempt has a new id, 2. In the candle the open is the fourth entry, '2', not the
    // '1' before it, and its start of 3600 seconds becomes 3,600,000 ms.
    call: async (exchange) => [
      await failureOf(exchange.watchTrades(spot)),
      await exchange.watchTrades(spot),
      await exchange.watchOHLCV(perpetual, '1h'),
    ],
    streams: {
      [url]: [
        subscribes(1, 'trade', 'sBTCUSDT'),
        refused,
        subscribes(2, 'trade', 'sBTCUSDT'),
        { gets: { symbol: 'sBTCUSDT', trades: [[timestamp, 'Sell', 1_000_000, 2e8]] } },
        subscribes(3, 'kline_p', 'BTCUSDT', 3600),
        { gets: { symbol: 'BTCUSDT', kline_p: [[3600, 3600, '1', '2', '4', '1', '3', '9']] } },
      ],
    },
    returns: [
      expect.stringMatching(/^BadRequest/),
      [{ side: 'sell', price: 100, amount: 2, timestamp: 5000 }],
      [[3_600_000, 2, 4, 1, 3, 9]],
    ],
  },

  'a refused login or account is tried again, and spot fills need no order beside them': {
    // Three stages: the login is refused, then the login succeeds but the account is refused, then
    // only the subscription is repeated, as the login still holds. The last frame has `fills` and
    // no list of orders, which must not hinder the trade; 5e7 is an amount of 0.5.
    call: async (exchange) => [
      await failureOf(exchange.watchMyTrades()),
      await failureOf(exchange.watchMyTrades()),
      await exchange.watchMyTrades(),
    ],
    streams: {
      [url]: [
        login(1),
        refused,
        login(2),
        confirmed,
        subscribes(seconds, 'wo'),
        refused,
        subscribes(seconds, 'wo'),
        { gets: { orders: { fills: [{ symbol: 'sBTCUSDT', execID: 'e1', execBaseQtyEv: 5e7 }] } } },
      ],
    },
    returns: [
      expect.stringMatching(/^AuthenticationError/),
      expect.stringMatching(/^BadRequest/),
      [{ id: 'e1', symbol: spot, amount: 0.5 }],
    ],
  },

  'an entry of a swap account is a trade only where something was executed': {
    // Orders and trades come from the same entries, so one subscription serves both calls. 'e0'
    // executed nothing, and 'e1' has a quantity but belongs to a cancel, so only 'e2' is a trade.
    // A stop price of '0' means none and gives an undefined trigger price.
    call: (exchange) =>
      Promise.all([
        exchange.watchOrders(perpetual),
        exchange.watchMyTrades(undefined, 0, 9, { settle: 'USDT' }),
      ]),
    streams: {
      [url]: [
        login(1),
        confirmed,
        subscribes(seconds, 'aop_p'),
        {
          gets: {
            orders_p: [
              { orderID: 'o1', action: 'New', ordStatus: 'New', execID: 'e0', execQty: '0', stopPxRp: '90' },
              {
                orderID: 'o2',
                action: 'Cancel',
                ordStatus: 'Canceled',
                execID: 'e1',
                execQty: '2',
                stopPxRp: '0',
              },
              { orderID: 'o3', action: 'New', ordStatus: 'Filled', execID: 'e2', execQty: '2', cumQty: '2' },
            ].map((entry) => ({ ...swapOrder, transactTimeNs: timestamp, ...entry })),
          },
        },
      ],
    },
    returns: [
      [
        { id: 'o1', status: 'open', price: 100, amount: 2, triggerPrice: 90 },
        { id: 'o2', status: 'canceled', triggerPrice: undefined },
        { id: 'o3', status: 'closed', filled: 2 },
      ],
      [{ id: 'e2', order: 'o3', amount: 2, side: 'buy' }],
    ],
  },

  'the accounts also tell of markets that are newer than the list, each in the numbers of its family': {
    // Four calls need three channels, since the first two share 'aop_p'. The order without a
    // symbol is passed over. For markets that are not in the list, the exchange's id stands in as
    // the symbol. Spot figures are still scaled by eight decimals: 2e8 is a price of 2, and 2 *
    // 0.5 makes a cost of 1. The inverse price stays undefined, as its scale is not known.
    call: (exchange) =>
      Promise.all([
        exchange.watchOrders(undefined, undefined, undefined, { settle: 'USDT' }),
        exchange.watchMyTrades(undefined, undefined, undefined, { settle: 'USDT' }),
        exchange.watchMyTrades(),
        exchange.watchOrders(undefined, undefined, undefined, { type: 'swap' }),
      ]),
    streams: {
      [url]: [
        login(1),
        confirmed,
        ...['aop_p', 'wo', 'aop'].map((channel) => subscribes(seconds, channel)),
        { gets: { orders_p: [{ ...swapOrder, symbol: undefined, orderID: 'o0' }] } },
        {
          gets: {
            orders_p: [
              {
                ...swapOrder,
                symbol: 'NEWUSDT',
                orderID: 'o1',
                action: 'New',
                execID: 'e1',
                execPriceRp: '99',
                execQty: '2',
              },
            ],
          },
        },
        {
          gets: {
            orders: { fills: [{ symbol: 'sNEWUSDT', execID: 'e2', execBaseQtyEv: 5e7, execPriceEp: 2e8 }] },
          },
        },
        { gets: { orders: [{ symbol: 'NEWUSD', orderID: 'o3', orderQty: 3, priceEp: 5 }] } },
      ],
    },
    returns: [
      [{ id: 'o1', symbol: 'NEWUSDT', price: 100, amount: 2 }],
      [{ id: 'e1', symbol: 'NEWUSDT', price: 99, amount: 2, cost: 198 }],
      [{ id: 'e2', symbol: 'sNEWUSDT', price: 2, amount: 0.5, cost: 1 }],
      [{ id: 'o3', symbol: 'NEWUSD', amount: 3, price: undefined, cost: undefined }],
    ],
  },

  'an account that would never tell of the symbol is refused': {
    // The symbol contradicts the account that the params choose, so waiting would never end. With
    // empty `streams`, the refusal has to come before a login.
    call: (exchange) =>
      Promise.all(
        [
          exchange.watchOrders(inverse, undefined, undefined, { type: 'spot' }),
          exchange.watchMyTrades(spot, undefined, undefined, { settle: 'USDT' }),
        ].map(failureOf),
      ),
    streams: {},
    returns: Array(2).fill(expect.stringMatching(/^BadRequest/)),
  },

  'each kind of account has its own balance': {
    // The three calls run side by side, and each must be settled by its own kind of frame. The
    // wallet has 5 in total, of which 1 (scaled) and 2 (plain) are locked, so 2 are free. For USDT
    // the plain '9' wins over the scaled field beside it, and 9 - 4 leaves 5 free.
    call: async (exchange) => {
      const balances = await Promise.all(
        [{}, { type: 'swap' }, { settle: 'USDT' }].map((params) => exchange.watchBalance(params)),
      );
      // The keys are listed apart to show that no BTC from the other two accounts got into the
      // USDT balance.
      return [...balances, Object.keys(balances[2]!.total)];
    },
    streams: {
      [url]: [
        login(1),
        confirmed,
        ...['wo', 'aop', 'aop_p'].map((channel) => subscribes(seconds, channel)),
        {
          gets: {
            wallets: [
              { currency: 'BTC', balanceEv: 5e8, lockedTradingBalanceEv: 1e8, lockedWithdrawRv: '2' },
            ],
          },
        },
        { gets: { accounts: [{ currency: 'BTC', accountBalanceEv: 1e8, totalUsedBalanceEv: 0 }] } },
        {
          gets: {
            accounts_p: [
              { currency: 'USDT', accountBalanceRv: '9', accountBalanceEv: 1, totalUsedBalanceRv: '4' },
            ],
          },
        },
      ],
    },
    returns: [
      { BTC: { free: 2, used: 3, total: 5 } },
      { BTC: { free: 1, total: 1 } },
      { USDT: { free: 5, total: 9 } },
      ['USDT'],
    ],
  },
});
