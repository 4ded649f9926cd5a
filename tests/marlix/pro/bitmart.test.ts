/*
 * Plays scripted websocket sessions against the `bitmart` class and compares what its watch calls
 * give with the expected results. A scenario makes its calls in `call`, while `streams` lists for
 * an address, in order, the messages to be sent and received. The helpers above the scenarios
 * build those messages in two shapes: compressed `table` frames for pairs and plain `group` frames
 * for contracts. Order matters throughout, since many scenarios turn on a frame that comes too
 * early, twice or after an unsubscription.
 */
import { createHmac } from 'node:crypto';
import { expect } from 'vitest';
import type { Dict } from '../../../marlix/base/records.ts';
import { bitmart } from '../../../marlix/pro/bitmart/index.ts';
import { deflated, failureOf, now, testStreams } from '../streamingHarness.ts';

const pairs = 'wss://ws-manager-compress.bitmart.com/api?protocol=1.1';
const contracts = 'wss://openapi-ws-v2.bitmart.com/api?protocol=1.1';
/**
 * Replacing with a string changes the first match alone, so the query after the path stays as it
 * is.
 */
const privately = (url: string) => url.replace('/api', '/user');
const [BTC, ETH, swap] = ['BTC/USDT', 'ETH/USDT', 'BTC/USDT:USDT'] as const;
const markets = [
  { id: 'BTC_USDT', symbol: BTC },
  { id: 'ETH_USDT', symbol: ETH },
  { id: 'BTCUSDT', symbol: swap, contractSize: 0.001 },
];

/**
 * The first topic picks the key of the verb, `op` for `spot...` and `action` otherwise, so at
 * least one topic must be given.
 */
const says = (verb: string, ...args: string[]) => ({
  sends: { [args[0]!.startsWith('spot') ? 'op' : 'action']: verb, args },
});
/**
 * An entry's own fields are spread last, so `symbol` is a default that an ETH_USDT entry can
 * override.
 */
const table = (channel: string, ...data: Dict[]) => ({
  gets: deflated({ table: `spot/${channel}`, data: data.map((entry) => ({ symbol: 'BTC_USDT', ...entry })) }),
});
const group = (channel: string, data: unknown) => ({ gets: { group: `futures/${channel}`, data } });
/**
 * A frame carries one side of the book: `way` 1 is read as bids, 2 as asks.
 */
const side = (way: number, price: string) =>
  group('depth50:BTCUSDT', { symbol: 'BTCUSDT', way, depths: [{ price, vol: '1' }] });
/**
 * Levels become text, price before amount, as in `99,3 98,4 / 101,2`; a side without levels leaves
 * its place empty, as in `90,1 / `.
 */
const levelsOf = async (call: Promise<Dict>) => {
  const { bids, asks } = await call;
  return `${bids.join(' ')} / ${asks.join(' ')}`;
};

/**
 * The signature is a hex HMAC-SHA256 over time, memo and a fixed text. The memo is the credential
 * passed as `uid`, and the time signed must equal the one sent beside it.
 */
const args = [
  'key',
  String(now),
  createHmac('sha256', 'secret').update(`${now}#memo#bitmart.WebSocket`).digest('hex'),
];
const spotLogin = [{ sends: { op: 'login', args } }, { gets: { event: 'login' } }];
/**
 * Kept apart from its answer, so that a scenario can also have this login refused.
 */
const access = { sends: { action: 'access', args: [...args, 'web'] } };
const swapLogin = [access, { gets: { action: 'access', success: true } }];

/**
 * Reports of one order whose size stays 5 while the dealt amount moves on. A trade costs a fee of
 * 0.1, so two different trade ids must add up to 0.2.
 */
const swapOrder = (action: number, deal_size: string, lastTradeID: number) => ({
  action,
  order: {
    symbol: 'BTCUSDT',
    order_id: 'o1',
    side: 3,
    size: '5',
    deal_size,
    last_trade: { lastTradeID, fillQty: '1', fillPrice: '100', fee: '0.1' },
  },
});
const position = (position_type: number, hold_volume: string) => ({
  symbol: 'BTCUSDT',
  position_type,
  hold_volume,
  open_type: 1,
});
const HOUR = 3600;
/**
 * The epoch fell on a Thursday, so four days later is a Monday, in seconds. Rounding down to whole
 * weeks since the epoch would give 0 instead.
 */
const MONDAY = 4 * 24 * HOUR;

testStreams(bitmart, { apiKey: 'key', secret: 'secret', uid: 'memo' }, markets, {
  'the book of a pair begins with a snapshot, and again after a frame that could not be read': {
    // The update before the snapshot is dropped, as its bid at 1 never shows. Limit 1 trims the
    // first answer but not the book: amount 0 then removes 100, 99 is added and 98 is still there.
    // The unreadable bytes reject the third call and give up the topic, so the fourth subscribes
    // again. The answer to the old unsubscription comes after that and must not end the new
    // subscription.
    call: async (exchange) => [
      await levelsOf(exchange.watchOrderBook(BTC, 1)),
      await levelsOf(exchange.watchOrderBook(BTC)),
      await failureOf(exchange.watchOrderBook(BTC)),
      await levelsOf(exchange.watchOrderBook(BTC)),
    ],
    streams: {
      [pairs]: [
        says('subscribe', 'spot/depth/increase100:BTC_USDT'),
        table('depth/increase100', { type: 'update', bids: [['1', '1']] }),
        table('depth/increase100', {
          type: 'snapshot',
          bids: [
            ['100', '1'],
            ['98', '4'],
          ],
          asks: [['101', '2']],
        }),
        table('depth/increase100', {
          type: 'update',
          bids: [
            ['100', '0'],
            ['99', '3'],
          ],
        }),
        { gets: Buffer.from([255, 0, 7]) },
        says('unsubscribe', 'spot/depth/increase100:BTC_USDT'),
        says('subscribe', 'spot/depth/increase100:BTC_USDT'),
        { gets: { event: 'unsubscribe', topic: 'spot/depth/increase100:BTC_USDT' } },
        table('depth/increase100', { type: 'snapshot', bids: [['90', '1']] }),
      ],
    },
    oddFrames: 1,
    returns: ['100,1 / 101,2', '99,3 98,4 / 101,2', expect.stringMatching(/^BadResponse/), '90,1 / '],
  },
  'the changes of a book are numbered: an old one is passed over, and a gap ends the book': {
    // From version 4 on, a second 4 is skipped without waking the second call, 5 follows directly
    // and is applied, and 7 lacks its 6. A book with a change missing would be wrong, so the third
    // call fails.
    call: async (exchange) => [
      await levelsOf(exchange.watchOrderBook(BTC)),
      await levelsOf(exchange.watchOrderBook(BTC)),
      await failureOf(exchange.watchOrderBook(BTC)),
    ],
    streams: {
      [pairs]: [
        says('subscribe', 'spot/depth/increase100:BTC_USDT'),
        table('depth/increase100', { type: 'snapshot', version: 4, bids: [['100', '1']] }),
        table('depth/increase100', { type: 'update', version: 4, bids: [['97', '1']] }),
        table('depth/increase100', { type: 'update', version: 5, bids: [['98', '1']] }),
        table('depth/increase100', { type: 'update', version: 7, bids: [['99', '1']] }),
        says('unsubscribe', 'spot/depth/increase100:BTC_USDT'),
      ],
    },
    returns: ['100,1 / ', '100,1 98,1 / ', expect.stringMatching(/^ChecksumError/)],
  },
  'the book of a contract waits for both sides, and keeps none of them over an unsubscription': {
    // Bids alone do not answer the first call; it waits for the asks. A later frame replaces its
    // side whole, so bid 99 ousts 100 while ask 101 stays. After the unsubscription ask 91 comes
    // first: had the old bids been kept, the last call would give 99 and 91 instead of waiting for
    // bid 90.
    call: async (exchange) => [
      await levelsOf(exchange.watchOrderBook(swap, undefined, { speed: '100ms' })),
      await levelsOf(exchange.watchOrderBook(swap)),
      await exchange.unWatchOrderBook(swap),
      await levelsOf(exchange.watchOrderBook(swap)),
    ],
    streams: {
      [contracts]: [
        says('subscribe', 'futures/depth50:BTCUSDT'),
        side(1, '100'),
        side(2, '101'),
        side(1, '99'),
        says('unsubscribe', 'futures/depth50:BTCUSDT'),
        { gets: { action: 'unsubscribe', group: 'futures/depth50:BTCUSDT', success: true } },
        says('subscribe', 'futures/depth50:BTCUSDT'),
        side(2, '91'),
        side(1, '90'),
      ],
    },
    returns: ['100,1 / 101,1', '99,1 / 101,1', true, '90,1 / 91,1'],
  },
  'a frame of trades wakes each symbol, and each timeframe has its own candles': {
    // One frame with entries for two symbols has to answer both waiting calls, and the error
    // before it names no topic and fails neither. The weekly candle comes first and must not
    // answer the `1h` call. The stamp 3630 is cut down to the opening at 3600 seconds.
    call: async (exchange) => [
      ...(await Promise.all([exchange.watchTrades(BTC), exchange.watchTrades(ETH)])),
      ...(await Promise.all([exchange.watchOHLCV(BTC, '1h'), exchange.watchOHLCV(BTC, '1w')])),
    ],
    streams: {
      [pairs]: [
        says('subscribe', 'spot/trade:BTC_USDT'),
        says('subscribe', 'spot/trade:ETH_USDT'),
        { gets: { event: 'subscribe', errorCode: '90008' } },
        table(
          'trade',
          { side: 'buy', price: '100', size: '2', ms_t: 5 },
          { symbol: 'ETH_USDT', side: 'sell', ms_t: 6 },
        ),
        says('subscribe', 'spot/kline1H:BTC_USDT'),
        says('subscribe', 'spot/kline1W:BTC_USDT'),
        table('kline1W', { candle: [MONDAY, '1', '9', '1', '2', '70'] }),
        table('kline1H', { candle: [HOUR + 30, '1', '4', '1', '2', '3'] }),
      ],
    },
    returns: [
      [{ symbol: BTC, cost: 200 }],
      [{ symbol: ETH, side: 'sell' }],
      [[HOUR * 1000, 1, 4, 1, 2, 3]],
      [[MONDAY * 1000, 1, 9, 1, 2, 70]],
    ],
  },
  'a candle of a contract is known by its time, which may lie after the opening': {
    // The candle's volume of 3 is given as it came, whereas the ticker's 3000 is multiplied by the
    // contract size: 3000 × 0.001 = 3.
    call: async (exchange) => [
      await exchange.watchOHLCV(swap, '1h'),
      (await exchange.watchTicker(swap)).baseVolume,
    ],
    streams: {
      [contracts]: [
        says('subscribe', 'futures/klineBin1H:BTCUSDT'),
        group('klineBin1H:BTCUSDT', {
          symbol: 'BTCUSDT',
          o: '1',
          h: '4',
          l: '1',
          c: '2',
          v: '3',
          ts: HOUR + 30,
        }),
        says('subscribe', 'futures/ticker:BTCUSDT'),
        group('ticker:BTCUSDT', { symbol: 'BTCUSDT', volume_24: '3000' }),
      ],
    },
    returns: [[[HOUR * 1000, 1, 4, 1, 2, 3]], 3],
  },
  'a refused topic fails alone, and the best prices of contracts come with all tickers': {
    // The refusal names its group, so it rejects the trades alone while the other two calls wait
    // on. Without `failureOf`, that rejection would make `Promise.all` reject as a whole.
    call: (exchange) =>
      Promise.all([
        exchange.watchBidsAsks([swap]),
        exchange.watchFundingRate(swap),
        failureOf(exchange.watchTrades(swap)),
      ]),
    streams: {
      [contracts]: [
        says('subscribe', 'futures/ticker'),
        says('subscribe', 'futures/fundingRate:BTCUSDT'),
        says('subscribe', 'futures/trade:BTCUSDT'),
        {
          gets: {
            action: 'subscribe',
            group: 'futures/trade:BTCUSDT',
            success: false,
            error: 'no such group',
          },
        },
        group('ticker', { symbol: 'BTCUSDT', bid_price: '100', ask_vol: '2' }),
        group('fundingRate:BTCUSDT', { symbol: 'BTCUSDT', fundingRate: '0.0001' }),
      ],
    },
    returns: [
      { [swap]: { bid: 100, askVolume: 2 } },
      { symbol: swap, fundingRate: 0.0001 },
      expect.stringMatching(/^ExchangeError/),
    ],
  },
  'a service that would never tell of a market is refused': {
    // The first call asks the contract stream for orders of a pair, the second mixes a contract
    // with a pair. As `streams` is empty, both must fail before a connection opens.
    call: (exchange) =>
      Promise.all(
        [
          exchange.watchOrders(BTC, undefined, undefined, { type: 'swap' }),
          exchange.watchBidsAsks([swap, BTC]),
        ].map(failureOf),
      ),
    streams: {},
    returns: Array(2).fill(expect.stringMatching(/^BadRequest/)),
  },
  'the balance covers every currency of its snapshot, under what was streamed meanwhile': {
    // The wallet's reply stands after the BTC frame and must not overwrite it: BTC keeps the
    // streamed 2 free and 3 frozen, total 5. ETH was not streamed and takes its 1 from the reply.
    call: async (exchange) => {
      await exchange.watchBalance();
      return exchange.watchBalance();
    },
    dialogue: {
      'GET /spot/v1/wallet': {
        code: 1000,
        data: { wallet: ['BTC', 'ETH'].map((id) => ({ id, available: '1', frozen: '0' })) },
      },
    },
    streams: {
      [privately(pairs)]: [
        ...spotLogin,
        says('subscribe', 'spot/user/balance:BALANCE_UPDATE'),
        table('user/balance', { balance_details: [{ ccy: 'BTC', av_bal: '2', fz_bal: '3' }] }),
        { answers: 'GET /spot/v1/wallet' },
      ],
    },
    returns: { free: { BTC: 2, ETH: 1 }, total: { BTC: 5, ETH: 1 } },
  },
  'without a snapshot, the balance holds nothing of an earlier connection': {
    settings: { options: { watchBalance: { fetchBalanceSnapshot: false } } },
    // The script holds two connections, the first telling of BTC and the second of ETH. The close
    // rejects the second call; the third logs in and subscribes afresh, and BTC must be gone by
    // then.
    call: async (exchange) => {
      await exchange.watchBalance();
      await failureOf(exchange.watchBalance());
      return Object.keys((await exchange.watchBalance()).total);
    },
    streams: {
      [privately(pairs)]: ['BTC', 'ETH'].flatMap((ccy) => [
        ...spotLogin,
        says('subscribe', 'spot/user/balance:BALANCE_UPDATE'),
        table('user/balance', { balance_details: [{ ccy, av_bal: '2', fz_bal: '3' }] }),
        { closes: 1001 },
      ]),
    },
    returns: ['ETH'],
  },
  'margin counts as used in the balance of contracts, and a connection for pairs is kept by texts': {
    settings: { options: { watchBalance: { fetchBalanceSnapshot: false } } },
    // Used is the frozen 5 plus the deposit of 85, so the total is 10 + 90 = 100. On the other
    // connection a minute passes in four rounds of bare `ping` and `pong` texts, which must not
    // disturb the waiting call.
    call: async (exchange) => [
      await exchange.watchBalance({ type: 'swap' }),
      await exchange.watchTrades(BTC),
    ],
    streams: {
      [privately(contracts)]: [
        ...swapLogin,
        says('subscribe', 'futures/asset:USDT', 'futures/asset:BTC', 'futures/asset:ETH'),
        group('asset:USDT', {
          currency: 'USDT',
          available_balance: '10',
          frozen_balance: '5',
          position_deposit: '85',
        }),
      ],
      [pairs]: [
        says('subscribe', 'spot/trade:BTC_USDT'),
        ...[1, 2, 3, 4].flatMap(() => [{ passes: 15_000 }, { sends: 'ping' }, { gets: 'pong' }]),
        table('trade', { side: 'buy', price: '100', size: '2', ms_t: 5 }),
      ],
    },
    returns: [{ USDT: { free: 10, used: 90, total: 100 } }, [{ cost: 200 }]],
  },
  'a refused login is tried again; an order stays open and keeps its fills until it is filled': {
    // After the refusal the next call must send `access` again, not reuse the failed login. The
    // last frame reports trade 12 twice, but it counts once, so the fee is 0.1 + 0.1. Action 1
    // leaves the order open, and action 3 ends it as canceled with 2 of 5 filled.
    call: async (exchange) => [
      await failureOf(exchange.watchOrders(swap)),
      (await exchange.watchOrders(swap))[0]!.status,
      await exchange.watchOrders(swap),
    ],
    streams: {
      [privately(contracts)]: [
        access,
        { gets: { action: 'access', success: false, error: 'access failed' } },
        ...swapLogin,
        says('subscribe', 'futures/order'),
        group('order', [swapOrder(1, '1', 11)]),
        group('order', [swapOrder(1, '2', 12), swapOrder(3, '2', 12)]),
      ],
    },
    returns: [
      expect.stringMatching(/^AuthenticationError/),
      'open',
      [
        {
          side: 'sell',
          status: 'canceled',
          filled: 2,
          trades: [{ id: '11' }, { id: '12' }],
          fee: { cost: 0.2 },
        },
      ],
    ],
  },
  'private streams end as they were subscribed, and of a turned position the open one is given': {
    // Orders are watched for one symbol but given up without one, and the unsubscription must
    // still name the topic that was subscribed. The cost is the reported notional of 100, not
    // price 120 times the 1 filled. In the position frame the empty long side comes last, yet the
    // short one is returned.
    call: async (exchange) => [
      await exchange.watchOrders(BTC),
      await exchange.unWatchOrders(),
      await exchange.watchPosition(swap),
      await exchange.unWatchPositions(),
    ],
    streams: {
      [privately(pairs)]: [
        ...spotLogin,
        says('subscribe', 'spot/user/order:BTC_USDT'),
        table('user/order', {
          order_id: 'o1',
          side: 'BUY',
          price: '120',
          size: '2',
          filled_size: '1',
          filled_notional: '100',
          create_time: '5',
          last_fill_time: '7',
          entrust_type: 'LIMIT_MAKER',
          order_state: 'partially_canceled',
          state: '12',
        }),
        says('unsubscribe', 'spot/user/order:BTC_USDT'),
        { gets: { event: 'unsubscribe', topic: 'spot/user/order:BTC_USDT' } },
      ],
      [privately(contracts)]: [
        ...swapLogin,
        says('subscribe', 'futures/position'),
        group('position', [position(2, '3'), position(1, '0')]),
        says('unsubscribe', 'futures/position'),
        { gets: { action: 'unsubscribe', group: 'futures/position' } },
      ],
    },
    returns: [
      [
        {
          id: 'o1',
          side: 'buy',
          status: 'canceled',
          cost: 100,
          timestamp: 5,
          lastTradeTimestamp: 7,
          postOnly: true,
        },
      ],
      true,
      { side: 'short', contracts: 3, marginMode: 'isolated' },
      true,
    ],
  },
});
