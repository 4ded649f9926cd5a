/*
 * Runs the bingx streaming client against scripted sockets and HTTP replies. Each entry of the
 * table given to testStreams pairs a call on the exchange with the frames expected and delivered
 * on each socket URL, HTTP replies where the case needs them, and the result or error the call
 * must end in. Frames in a script are listed in the order they occur, so a subscription stands
 * before the data that answers it. Small builders above the table make those frames, gzipping
 * whatever the client receives.
 */
import { gzipSync } from 'node:zlib';
import { expect } from 'vitest';
import { RequestTimeout } from '../../../marlix/base/errors.ts';
import type { Dict } from '../../../marlix/base/records.ts';
import { bingx } from '../../../marlix/pro/bingx.ts';
import { failureOf, gzipped, inTurn, testStreams } from '../streamingHarness.ts';

const [spot, linear, inverse] = ['BTC/USDT', 'BTC/USDT:USDT', 'BTC/USD:BTC'];
/**
 * Spot and linear share the id BTC-USDT, so an id alone cannot tell which symbol a frame belongs
 * to. ETH-USDT is listed for spot only, which lets the positions case deliver a swap that has no
 * market here.
 */
const markets = [
  { id: 'BTC-USDT', symbol: spot },
  { id: 'BTC-USDT', symbol: linear },
  { id: 'BTC-USD', symbol: inverse },
  { id: 'ETH-USDT', symbol: 'ETH/USDT' },
];
/**
 * Each kind of market has its own socket. The account cases use the spot and linear URLs with a
 * listenKey appended.
 */
const spotUrl = 'wss://open-api-ws.bingx.com/market';
const linearUrl = 'wss://open-api-swap.bingx.com/swap-market';
const inverseUrl = 'wss://open-api-cswap-ws.bingx.com/market';
/**
 * A POST to this path hands out a key, and a PUT carrying the key as its listenKey extends it.
 */
const keyPath = '/openApi/user/auth/userDataStream';
/**
 * Milliseconds. The name lets it be written as a shorthand T field in a frame.
 */
const T = 1735787045000;

/**
 * The id may be any string, because the client chooses it. Public spot subscriptions leave reqType
 * undefined, while swap and account ones pass "sub" or "unsub".
 */
const sends = (dataType: string, reqType?: string) => ({
  sends: { id: expect.any(String), dataType, reqType },
});
/**
 * A function rather than a fixed frame, since the reply must repeat the id of a request the client
 * has just made. Code 0 accepts; 100400 is expected to surface as BadRequest.
 */
const answers = (code: number) => ({ gets: ({ id }: Dict) => gzipped({ id, code, msg: '', dataType: '' }) });
const gets = (frame: Dict) => ({ gets: gzipped(frame) });
const push = (dataType: string, data: unknown) => gets({ code: 0, dataType, data });
const candle = { o: '1', h: '4', l: '1', c: '2', v: '9' };
/**
 * X is the order's status. Without l and L, a fill takes its amount from q, so the swap cases
 * expect 2. The numeric id 7 comes back as the string "7".
 */
const order = (X: string) => ({ s: 'BTC-USDT', i: 7, S: 'BUY', o: 'LIMIT', x: 'TRADE', X, q: '2', p: '100' });
/**
 * Matches only the error's name at the start of the text, leaving the message free.
 */
const failure = (name: string) => expect.stringMatching(`^${name}: `);

testStreams(bingx, { apiKey: 'key', secret: 'secret' }, markets, {
  'the volume of an inverse swap is told in coins beside that in contracts': {
    // The coins come from m (6.1), not from v (6), which counts contracts.
    call: (exchange) => exchange.watchTicker(inverse),
    streams: {
      [inverseUrl]: [
        sends('BTC-USD@ticker', 'sub'),
        push('BTC-USD@ticker', { s: 'BTC-USD', C: T, c: '100', v: '6', m: '6.1', q: '600' }),
      ],
    },
    returns: { baseVolume: 6.1, quoteVolume: 600 },
  },
  'that of a linear swap is told in coins, but not in money': {
    // Here v is already in coins. At 121621.7 each, 17030.6463 coins would be worth about two
    // billion, so q (210028.10) cannot be their value and quoteVolume must stay undefined.
    call: (exchange) => exchange.watchTicker(linear),
    streams: {
      [linearUrl]: [
        sends('BTC-USDT@ticker', 'sub'),
        push('BTC-USDT@ticker', { s: 'BTC-USDT', C: T, c: '121621.7', v: '17030.6463', q: '210028.10' }),
      ],
    },
    returns: { baseVolume: 17_030.6463, quoteVolume: undefined },
  },
  'the levels of an inverse swap may come as pairs': {
    call: async (exchange) => [...(await exchange.watchOrderBook(inverse)).asks],
    streams: {
      [inverseUrl]: [
        sends('BTC-USD@depth100', 'sub'),
        push('BTC-USD@depth100', { bids: [], asks: [['100', '1']] }),
      ],
    },
    returns: [[100, 1]],
  },
  'each frame replaces the book, and its end reaches those who wait': {
    // Each book is copied as soon as it arrives, so later frames cannot alter what is compared.
    // The bid at 100 must vanish once the second frame brings only 99. The third watch starts
    // before the unsubscription, so that someone is waiting to be rejected with UnsubscribeError.
    call: async (exchange) => [
      [...(await exchange.watchOrderBook(inverse)).bids],
      structuredClone({ ...(await exchange.watchOrderBook(inverse)) }),
      ...(await Promise.all([
        failureOf(exchange.watchOrderBook(inverse)),
        exchange.unWatchOrderBook(inverse),
      ])),
    ],
    streams: {
      [inverseUrl]: [
        sends('BTC-USD@depth100', 'sub'),
        push('BTC-USD@depth100', { bids: [{ p: '100', a: '1' }], asks: [] }),
        push('BTC-USD@depth100', { bids: [{ p: '99', a: '2' }], asks: [], timestamp: T, lastUpdateId: 5 }),
        sends('BTC-USD@depth100', 'unsub'),
        answers(0),
      ],
    },
    returns: [[[100, 1]], { bids: [[99, 2]], timestamp: T, nonce: 5 }, failure('UnsubscribeError'), true],
  },
  'a dead connection is noticed within two minutes': {
    call: (exchange) => {
      // Not awaited yet: no ticker ever comes, so the next line has to run while this is pending.
      const ticker = exchange.watchTicker(spot);
      // With pongs ignored and no data scripted, nothing shows the connection to be alive.
      exchange.client(spotUrl).onPong = () => {};
      return ticker;
    },
    streams: { [spotUrl]: [sends('BTC-USDT@ticker'), { passes: 120_000 }] },
    throws: new RequestTimeout(),
  },
  'a refusal reaches only its own subscription, and pings are answered': {
    // The refusal repeats the id of the trade request, so the ticker keeps waiting for its push.
    // Asking for trades again must send a new subscription. Trades arriving as 2, 1, 2 come back
    // as 1, 2: sorted, with the repeat dropped.
    call: async (exchange) => [
      ...(await Promise.all([exchange.watchTicker(spot), failureOf(exchange.watchTrades(spot))])),
      await exchange.watchTrades(spot),
    ],
    streams: {
      [spotUrl]: [
        sends('BTC-USDT@ticker'),
        sends('BTC-USDT@trade'),
        answers(100400),
        { gets: gzipSync('Ping') },
        { sends: 'Pong' },
        gets({ ping: 'abc', time: 't' }),
        { sends: { pong: 'abc', time: 't' } },
        push('BTC-USDT@ticker', { s: 'BTC-USDT', C: T, c: '100', B: '99', b: '3' }),
        sends('BTC-USDT@trade'),
        push(
          'BTC-USDT@trade',
          [2, 1, 2].map((t) => ({ s: 'BTC-USDT', t, T: T + t, p: '100', q: '1' })),
        ),
      ],
    },
    returns: [
      { symbol: spot, last: 100, bid: 99, bidVolume: 3 },
      failure('BadRequest'),
      [{ id: '1' }, { id: '2' }],
    ],
  },
  'each socket has its own form of candles, and only some timeframes': {
    // One hour is "60min" on spot but "1h" on swaps. Spot nests the candle under K, linear sends a
    // list stamped with T, and inverse sends a bare object. Where both t and T occur, T is 1, so
    // reading the wrong one would show in the result. The 4h request fails without sending any
    // frame.
    call: async (exchange) => [
      ...(await Promise.all([spot, linear, inverse].map((symbol) => exchange.watchOHLCV(symbol, '1h')))),
      await failureOf(exchange.watchOHLCV(spot, '4h')),
    ],
    streams: {
      [spotUrl]: [
        sends('BTC-USDT@kline_60min'),
        push('BTC-USDT@kline_60min', { K: { t: T, T: 1, ...candle } }),
      ],
      [linearUrl]: [sends('BTC-USDT@kline_1h', 'sub'), push('BTC-USDT@kline_1h', [{ T, ...candle }])],
      [inverseUrl]: [sends('BTC-USD@kline_1h', 'sub'), push('BTC-USD@kline_1h', { t: T, T: 1, ...candle })],
    },
    returns: [...Array.from({ length: 3 }, () => [[T, 1, 4, 1, 2, 9]]), failure('NotSupported')],
  },
  'the sandbox has no socket for spot': {
    call: (exchange) => {
      // Must come before the watch, which is then refused without opening a socket.
      exchange.setSandboxMode(true);
      return failureOf(exchange.watchTicker(spot));
    },
    streams: {},
    returns: 'BadRequest: bingx watchTicker is not supported for spot markets.',
  },
  'both accounts share a key, which is extended, and replaced once it has expired': {
    // The first POST serves both sockets, so the expiry told on the spot one also fails the linear
    // watcher with NetworkError, and the next call fetches the second key. In the spot report, O
    // (5) wins over E as timestamp, Z gives the cost, and the fill uses l and L (1 at 99) rather
    // than q and p (2 at 100).
    call: async (exchange) => [
      ...(await Promise.all([
        exchange.watchOrders(spot),
        exchange.watchMyTrades(spot),
        failureOf(exchange.watchOrders(linear)),
      ])),
      await exchange.watchMyTrades(linear),
    ],
    settings: { options: { listenKeyRefreshRate: 60_000 } },
    dialogue: {
      [`POST ${keyPath}?*`]: inTurn({ listenKey: 'first' }, { listenKey: 'second' }),
      [`PUT ${keyPath}?listenKey=first&*`]: {},
    },
    streams: {
      [`${spotUrl}?listenKey=first`]: [
        sends('spot.executionReport', 'sub'),
        { passes: 60_000 },
        { after: `PUT ${keyPath}*` },
        push('spot.executionReport', { ...order('PARTIALLY_FILLED'), E: T, O: 5, l: '1', L: '99', Z: '99' }),
        gets({ e: 'listenKeyExpired' }),
      ],
      [`${linearUrl}?listenKey=first`]: [{ sends: '{}' }],
      [`${linearUrl}?listenKey=second`]: [
        { sends: '{}' },
        gets({ e: 'ORDER_TRADE_UPDATE', o: order('PARTIALLY_FILLED') }),
        gets({ e: 'ORDER_TRADE_UPDATE', o: order('FILLED') }),
      ],
    },
    returns: [
      [{ id: '7', symbol: spot, status: 'open', timestamp: 5, cost: 99 }],
      [{ order: '7', symbol: spot, amount: 1, price: 99 }],
      failure('NetworkError'),
      [{ order: '7', symbol: linear, amount: 2 }],
    ],
  },
  'a swap order and its fill come under either name of the event': {
    // One TRADE_UPDATE settles both watchers, the order as closed and the fill with its amount.
    // Order 8 then arrives as ORDER_TRADE_UPDATE and must yield a trade too.
    call: async (exchange) => [
      ...(await Promise.all([exchange.watchOrders(linear), exchange.watchMyTrades(linear)])),
      await exchange.watchMyTrades(linear),
    ],
    dialogue: { [`POST ${keyPath}?*`]: { listenKey: 'first' } },
    streams: {
      [`${linearUrl}?listenKey=first`]: [
        { sends: '{}' },
        gets({ e: 'TRADE_UPDATE', o: order('FILLED') }),
        gets({ e: 'ORDER_TRADE_UPDATE', o: { ...order('FILLED'), i: 8 } }),
      ],
    },
    returns: [
      [{ id: '7', symbol: linear, status: 'closed' }],
      [{ order: '7', symbol: linear, amount: 2 }],
      [{ order: '8' }],
    ],
  },
  'the balance loads its snapshot on a socket that the positions have opened': {
    // The positions snapshot is answered only after the first update, and the balance update waits
    // for its own snapshot request. USDC (1 + 2 = 3) survives from that snapshot beside the pushed
    // USDT (10 + 2 = 12). BTC has no lk, so its total is 5 and its free amount stays undefined. A
    // pa of -3 under BOTH reads as a short of 3 contracts, not hedged.
    call: async (exchange) => [
      await exchange.watchPositions(),
      await exchange.watchBalance({ type: 'swap' }),
    ],
    dialogue: {
      [`POST ${keyPath}?*`]: { listenKey: 'first' },
      'GET /openApi/swap/v2/user/positions?*': { code: 0, data: [] },
      'GET /openApi/swap/v3/user/balance?*': {
        code: 0,
        data: [{ asset: 'USDC', availableMargin: '1', usedMargin: '2' }],
      },
    },
    streams: {
      [`${linearUrl}?listenKey=first`]: [
        gets({
          e: 'ACCOUNT_UPDATE',
          E: T,
          a: {
            P: [
              { s: 'BTC-USDT', ps: 'BOTH', pa: '-3', mt: 'isolated', iw: '30' },
              // Newer than the markets.
              { s: 'ETH-USDT', ps: 'LONG', pa: '1', mt: 'cross' },
            ],
          },
        }),
        { answers: 'GET /openApi/swap/v2/user/positions*' },
        { after: 'GET /openApi/swap/v3/user/balance*' },
        gets({
          e: 'ACCOUNT_UPDATE',
          E: T,
          a: {
            B: [
              { a: 'USDT', wb: '10', lk: '2' },
              { a: 'BTC', wb: '5' },
            ],
          },
        }),
      ],
    },
    returns: [
      [
        { symbol: linear, side: 'short', contracts: 3, hedged: false, collateral: 30, timestamp: T },
        { symbol: 'ETH/USDT:USDT', side: 'long' },
      ],
      { free: { BTC: undefined }, total: { USDC: 3, USDT: 12, BTC: 5 } },
    ],
  },
});
