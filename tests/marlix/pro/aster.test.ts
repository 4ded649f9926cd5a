/*
 * Plays scripted conversations against the streaming client of aster and checks what its calls
 * give back. A case names a call, the frames that pass on a socket in their order, the HTTP
 * replies where an account is read, and the expected results. The builders at the top make the
 * frames that recur. Both markets go by one id, so the host of the socket tells spot from swap.
 */
import { expect } from 'vitest';
import type { Dict } from '../../../marlix/base/records.ts';
import { aster } from '../../../marlix/pro/aster.ts';
import { failureOf, inTurn, reply, testStreams } from '../streamingHarness.ts';

const credentials = { privateKey: `0x${'0123456789abcdef'.repeat(4)}` };
const spot = 'BTC/USDT';
const swap = 'BTC/USDT:USDT';
/**
 * With one id for both, the s of a frame names no single market; the expected symbols depend on
 * the connection it came by.
 */
const markets = [spot, swap].map((symbol) => ({ id: 'BTCUSDT', symbol }));
const spotStreams = 'wss://sstream.asterdex.com/stream';
const swapStreams = 'wss://fstream.asterdex.com/stream';
const T = 1735787045000;

const sends = (method: string, name: string) => ({
  sends: { method, params: [name], id: expect.any(Number) },
});
/**
 * The stream name is a dummy, so a frame finds its watchers by what is inside data. Members given
 * by a case override the defaults.
 */
const push = (e: string, data: Dict) => ({ gets: { stream: 'any', data: { e, s: 'BTCUSDT', ...data } } });
/**
 * As t is both the trade id and the running total z, fill(1) and fill(2) are successive fills of
 * one each on order 7. Its O of 0 must come out as no timestamp.
 */
const fill = (t: number, n: string) => ({
  gets: {
    e: 'executionReport',
    s: 'BTCUSDT',
    x: 'TRADE',
    X: 'PARTIALLY_FILLED',
    i: 7,
    o: 'STOP',
    O: 0,
    q: '3',
    z: t,
    t,
    l: '1',
    L: '100',
    n,
    N: 'USDT',
  },
});
const position = (pa: string) => ({
  gets: {
    e: 'ACCOUNT_UPDATE',
    E: T,
    a: { B: [{ a: 'USDT', wb: '50' }], P: [{ s: 'BTCUSDT', ps: 'BOTH', pa }] },
  },
});
const sizesOf = async (call: Promise<Dict[]>) =>
  (await call).map(({ side, contracts }) => `${side} ${contracts}`);

testStreams(aster, credentials, markets, {
  'each frame replaces the book, which ends at the depth that it has and can begin again': {
    // The bids are copied at once, because the next frame may change the same book. The level at
    // 100 goes without a change to size zero, so frames replace and do not merge. unWatchOrderBook
    // gets no limit and still has to name depth5; a limit of 15 is rounded up to depth20.
    call: async (exchange) => [
      [...(await exchange.watchOrderBook(swap, 5)).bids],
      [...(await exchange.watchOrderBook(swap, 5)).bids],
      await exchange.unWatchOrderBook(swap),
      await exchange.watchOrderBook(swap, 15),
    ],
    streams: {
      [swapStreams]: [
        sends('SUBSCRIBE', 'btcusdt@depth5'),
        push('depthUpdate', { b: [['100', '1']], a: [] }),
        push('depthUpdate', { b: [['99', '2']], a: [] }),
        sends('UNSUBSCRIBE', 'btcusdt@depth5'),
        sends('SUBSCRIBE', 'btcusdt@depth20'),
        push('depthUpdate', { T, b: [], a: [['101', '3']] }),
      ],
    },
    returns: [[[100, 1]], [[99, 2]], true, { symbol: swap, timestamp: T, bids: [], asks: [[101, 3]] }],
  },
  'a mark price does not answer for a ticker': {
    // Both calls are waiting when the mark price comes in first; taken for a ticker, it would lack
    // the last price of 100.
    call: (exchange) => Promise.all([exchange.watchTicker(swap), exchange.watchMarkPrice(swap)]),
    streams: {
      [swapStreams]: [
        sends('SUBSCRIBE', 'btcusdt@ticker'),
        sends('SUBSCRIBE', 'btcusdt@markPrice@1s'),
        push('markPriceUpdate', { p: '101', i: '102' }),
        push('24hrTicker', { E: T, c: '100', P: '1.5' }),
      ],
    },
    returns: [{ last: 100, percentage: 1.5, timestamp: T }, { markPrice: 101 }],
  },
  'a refusal fails only the subscriptions that have had no frame, and they are tried again': {
    call: async (exchange) => {
      await exchange.watchTrades(spot);
      // Left pending on purpose: this subscription has had a frame, so the refusal, whose id is
      // null and points at no request, must not end it.
      const trades = exchange.watchTrades(spot);
      return [
        await failureOf(exchange.watchOHLCV(spot, '1h')),
        await exchange.watchOHLCV(spot, '1h'),
        await trades,
      ];
    },
    streams: {
      [spotStreams]: [
        sends('SUBSCRIBE', 'btcusdt@aggTrade'),
        push('aggTrade', { a: 1, p: '100', q: '1' }),
        sends('SUBSCRIBE', 'btcusdt@kline_1h'),
        { gets: { error: { code: 2, msg: 'Invalid request' }, id: null } },
        sends('SUBSCRIBE', 'btcusdt@kline_1h'),
        push('kline', { k: { i: '1h', t: T, o: '1', h: '4', l: '1', c: '2', v: '9' } }),
        push('aggTrade', { a: 2, p: '100', q: '2', f: 76, l: 77, m: true }),
      ],
    },
    returns: [
      expect.stringMatching(/^ExchangeError/),
      [[T, 1, 4, 1, 2, 9]],
      [{ id: '2', symbol: spot, side: 'sell', amount: 2, cost: 200 }],
    ],
  },
  'spot names the sides of a book in full, and no event beside its best prices': {
    // Spot sends bids and asks where swap sends b and a. Its best prices have no e, so push cannot
    // build that frame.
    call: async (exchange) => [
      { bids: [...(await exchange.watchOrderBook(spot)).bids] },
      await exchange.watchBidsAsks([spot]),
    ],
    streams: {
      [spotStreams]: [
        sends('SUBSCRIBE', 'btcusdt@depth20'),
        push('depthUpdate', { bids: [['100', '1']], asks: [] }),
        sends('SUBSCRIBE', 'btcusdt@bookTicker'),
        { gets: { stream: 'any', data: { u: 3, s: 'BTCUSDT', b: '100', B: '1', a: '101', A: '2' } } },
      ],
    },
    returns: [{ bids: [[100, 1]] }, { [spot]: { bid: 100, ask: 101 } }],
  },
  'a call for a market of the other account is refused': {
    call: (exchange) => failureOf(exchange.watchOrders(spot, undefined, undefined, { type: 'swap' })),
    streams: {},
    returns: expect.stringMatching(/^BadRequest/),
  },
  'calls share a key for as long as it is renewed, and an order counts each fee once': {
    settings: { options: { listenKeyRefreshRate: { spot: 20_000 } } },
    // The first two calls start together and use up one POST, so they share 'first'. After the
    // renewal the fills add 0.1 and 0.2 to a fee of 0.3. The second renewal is refused, which
    // fails the waiting balance call; the next one asks for 'second'.
    call: async (exchange) => [
      (await Promise.all([exchange.watchMyTrades(spot), exchange.watchOrders()]))[0],
      await exchange.watchOrders(spot),
      await failureOf(exchange.watchBalance()),
      await exchange.watchBalance(),
    ],
    dialogue: {
      'POST /api/v3/listenKey*': inTurn({ listenKey: 'first' }, { listenKey: 'second' }),
      'PUT /api/v3/listenKey*': inTurn(
        reply({ expects: { body: /&listenKey=first&/ }, body: {} }),
        reply({ status: 400, body: { code: -1125, msg: 'No such key' } }),
      ),
    },
    streams: {
      'wss://sstream.asterdex.com/ws/first': [
        { passes: 20_000 },
        { after: 'PUT /api/v3/listenKey*' },
        fill(1, '0.1'),
        fill(2, '0.2'),
        { passes: 20_000 },
      ],
      'wss://sstream.asterdex.com/ws/second': [
        { gets: { e: 'outboundAccountPosition', B: [{ a: 'BTC', f: '1', l: '2' }] } },
      ],
    },
    returns: [
      [{ id: '1', symbol: spot, amount: 1, cost: 100 }],
      [
        {
          id: '7',
          type: 'limit',
          timestamp: undefined,
          filled: 2,
          fees: [{ cost: 0.3 }],
          trades: [{ id: '1' }, { id: '2' }],
        },
      ],
      expect.stringContaining('No such key'),
      { total: { BTC: 3 } },
    ],
  },
  'a position that is streamed meanwhile wins over the snapshot, and one that turns leaves none behind': {
    // The long of 2 arrives before the snapshot with its 1 is answered, and stays. At '-3' the
    // position changes sides, so the long is reported as 0 beside the short. The balance fills
    // from the same frames, though no call watches it.
    call: async (exchange) => [
      await sizesOf(exchange.watchPositions([swap])),
      await sizesOf(exchange.watchPositions([swap])),
      exchange.balance,
    ],
    dialogue: {
      'POST /fapi/v3/listenKey*': { listenKey: 'first' },
      'GET /fapi/v3/leverageBracket*': [],
      'GET /fapi/v3/positionRisk*': [
        { symbol: 'BTCUSDT', positionSide: 'BOTH', positionAmt: '1', notional: '100', entryPrice: '100' },
      ],
    },
    streams: {
      'wss://fstream.asterdex.com/ws/first': [
        position('2'),
        { answers: 'GET /fapi/v3/positionRisk*' },
        position('-3'),
      ],
    },
    returns: [['long 2'], ['long 0', 'short 3'], { swap: { total: { USDT: 50 } } }],
  },
});
