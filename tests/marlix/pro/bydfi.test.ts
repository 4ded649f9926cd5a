/*
 * Checks the streaming calls of bydfi, where market data and account events share one address.
 * Each case plays a list of frames against its call: the `sends` frames must go out in that order,
 * the `gets` frames come in, and the results are compared. Ids count upwards per exchange object,
 * logins included. Account events need a login but no subscription, so a single connection can
 * feed orders, positions and balances.
 */
import { createHmac } from 'node:crypto';
import { expect } from 'vitest';
import type { Dict } from '../../../marlix/base/records.ts';
import { bydfi } from '../../../marlix/pro/bydfi.ts';
import { failureOf, now, testStreams } from '../streamingHarness.ts';

const url = 'wss://stream.bydfi.com/v1/public/fapi';
const btc = 'BTC/USDT:USDT';
const eth = 'ETH/USDT:USDT';
const s = 'BTC-USDT';
const markets = [
  { id: s, symbol: btc },
  { id: 'ETH-USDT', symbol: eth },
];

const subscribes = (id: number, ...params: string[]) => ({ sends: { id, method: 'SUBSCRIBE', params } });
const unsubscribes = (id: number, ...params: string[]) => ({ sends: { id, method: 'UNSUBSCRIBE', params } });
/**
 * Echoes the id as a string although it was sent as a number. It confirms logins as well as
 * subscriptions.
 */
const confirmed = { gets: ({ id }: Dict) => ({ id: String(id), result: true }) };
const depth = (price: string) => ({ gets: { e: 'depthUpdate', s, E: now, b: [[price, '1']], a: [] } });

/**
 * The signed text is the API key followed directly by the timestamp, so it matches only while the
 * exchange object's clock reads `now`.
 */
const sign = createHmac('sha256', 'secret').update(`key${now}`).digest('hex');
const login = (id: number) => ({
  sends: { id, method: 'LOGIN', params: { apiKey: 'key', timestamp: String(now), sign } },
});
/**
 * One event may hold balances in `B`, positions in `p`, or both, and each part must reach its own
 * kind of caller.
 */
const accountEvent = (a: Dict) => ({ gets: { e: 'ACCOUNT_UPDATE', T: now, a } });

testStreams(bydfi, { apiKey: 'key', secret: 'secret' }, markets, {
  'every event is the whole book, which ends as it was subscribed and can begin again': {
    // Asking to end depth 10 returns true but leaves the running book alone: the next call still
    // gets 99 from it. The plain call then unsubscribes the topic exactly as it was opened, with
    // 100ms. Each event replaces the book, so 99 stands alone and isn't added to 100.
    call: async (exchange) => [
      (await exchange.watchOrderBook(btc, undefined, { frequency: '100ms' })).bids.length,
      await exchange.unWatchOrderBook(btc, { depth: 10 }),
      [...(await exchange.watchOrderBook(btc)).bids],
      await exchange.unWatchOrderBook(btc),
      await exchange.watchOrderBook(btc),
    ],
    streams: {
      [url]: [
        subscribes(1, 'BTC-USDT@depth100@100ms'),
        depth('100'),
        depth('99'),
        unsubscribes(2, 'BTC-USDT@depth100@100ms'),
        confirmed,
        subscribes(3, 'BTC-USDT@depth100'),
        depth('98'),
      ],
    },
    returns: [1, true, [[99, 1]], true, { bids: [[98, 1]], timestamp: now }],
  },

  'ending all tickers fails their waiters and leaves the candles': {
    call: async (exchange) => {
      const tickers = await exchange.watchTickers([btc, eth]);
      // Both calls are started without being awaited, so that they are still waiting when the
      // tickers end. `failureOf` is already attached by then and catches the rejection. The ticker
      // sends nothing, as its topic is running.
      const waiting = [failureOf(exchange.watchTicker(eth)), exchange.watchOHLCV(btc, '8h')];
      // The unsubscription has to finish before the waiting calls are collected. The ETH ticker
      // then fails, while the candle still arrives.
      return [tickers, await exchange.unWatchTickers(), ...(await Promise.all(waiting))];
    },
    streams: {
      [url]: [
        subscribes(1, 'BTC-USDT@ticker', 'ETH-USDT@ticker'),
        { gets: { e: '24hrTicker', s, c: '100' } },
        subscribes(2, 'BTC-USDT@kline_8h'),
        unsubscribes(3, 'BTC-USDT@ticker', 'ETH-USDT@ticker', '!ticker@arr'),
        confirmed,
        { gets: { e: 'kline', s, i: '8h', t: now, o: 1, h: 4, l: 1, c: 2, v: 9 } },
      ],
    },
    returns: [
      { [btc]: { last: 100 } },
      true,
      expect.stringMatching(/^UnsubscribeError/),
      [[now, 1, 4, 1, 2, 9]],
    ],
  },

  'a refused login is sent again; then every position is read, and balances are kept while nobody waits': {
    // Order o0 is one millisecond older than the `since` of the second call and is left out. The
    // first account event carries positions and USDT, the second only USDC; the balance call comes
    // last and must find both. Of 10 USDT 3 are held, so 7 are free. The fee of '-0.1' is reported
    // as a cost of 0.1.
    call: async (exchange) => [
      await failureOf(exchange.watchOrders()),
      // An order has no time but that of its update.
      await exchange.watchOrders(btc, now),
      await exchange.watchPositions(),
      await exchange.watchBalance(),
    ],
    streams: {
      [url]: [
        login(1),
        { gets: { code: 101001, msg: 'no such key' } },
        login(2),
        confirmed,
        { gets: { e: 'ORDER_TRADE_UPDATE', T: now - 1, o: { s, o: 'o0' } } },
        {
          gets: {
            e: 'ORDER_TRADE_UPDATE',
            T: now,
            o: { s, o: 'o1', S: 'BUY', st: 'NEW', v: '2', fee: '-0.1' },
          },
        },
        accountEvent({
          B: [{ a: 'USDT', wb: '10', tfm: '3' }],
          p: [
            { s, S: 1, v: '2', pt: 'ONEWAY' },
            { s: 'ETH-USDT', S: 2, v: '5', mt: 'CROSS' },
          ],
        }),
        accountEvent({ B: [{ a: 'USDC', wb: '4', tfm: '0' }] }),
      ],
    },
    returns: [
      expect.stringMatching(/^AuthenticationError/),
      [
        {
          id: 'o1',
          side: 'buy',
          status: 'open',
          fee: { cost: 0.1, currency: 'USDT' },
          lastUpdateTimestamp: now,
        },
      ],
      [
        { symbol: btc, side: 'long', contracts: 2, hedged: false, timestamp: now },
        { symbol: eth, side: 'short', contracts: 5, marginMode: 'cross' },
      ],
      { free: { USDT: 7, USDC: 4 }, total: { USDT: 10, USDC: 4 } },
    ],
  },

  'the balance can begin with that of the REST interface': {
    settings: { options: { watchBalance: { fetchBalanceSnapshot: true } } },
    // With this option the REST balance is the starting point, and the event is merged into it:
    // BTC is known only from REST, USDT only from the stream.
    call: (exchange) => exchange.watchBalance(),
    dialogue: {
      'GET /api/v1/account/assets?walletType=UMFUTURE': {
        code: 200,
        data: [{ asset: 'BTC', available: '1', total: '1' }],
      },
    },
    streams: { [url]: [login(1), accountEvent({ B: [{ a: 'USDT', wb: '10', tfm: '3' }] })] },
    returns: { total: { BTC: 1, USDT: 10 } },
  },
});
