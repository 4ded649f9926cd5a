/*
 * Checks the streaming side of the toobit exchange class against scripted websocket and HTTP
 * conversations. Market data needs no key and runs over one fixed address, while account data runs
 * over an address that contains a listen key fetched by a POST beforehand. The account cases
 * therefore script both sides: the dialogue holds the HTTP replies, and the streams say which
 * key's connection must see which frames. Where the order between the two matters, a step waits
 * for a request or lets time pass before the next frame comes.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import { expect } from 'vitest';
import type { Dict } from '../../../marlix/base/records.ts';
import { toobit } from '../../../marlix/pro/toobit.ts';
import { failureOf, inTurn, reply, testStreams } from '../streamingHarness.ts';

const quotes = 'wss://stream.toobit.com/quote/ws/v1';
/**
 * The listen key is part of the address, so a script filed under one key is reached only by a
 * connection that uses that key. The renewal case is built on this.
 */
const account = (key: string) => `wss://stream.toobit.com/api/v1/ws/${key}`;
const [spot, swap] = ['BTC/USDT', 'BTC/USDT:USDT'];
/**
 * Spot and swap have different ids here, so a frame can be assigned to its market by the id alone.
 */
const markets = [
  { id: 'BTCUSDT', symbol: spot },
  { id: 'BTC-SWAP-USDT', symbol: swap },
];

/**
 * Extra members are spread last and may replace the symbol, as in the message that asks for
 * 'BTCUSDT,BTC-SWAP-USDT' in one go.
 */
const subscribes = (topic: string, more: Dict = {}) => ({
  sends: { symbol: 'BTCUSDT', topic, event: 'sub', ...more },
});
/**
 * Extra members land beside the data, not inside it: the book's f flag and the kline's params are
 * read from that outer level.
 */
const push = (topic: string, data: Dict[], more: Dict = {}) => ({
  gets: { symbol: 'BTCUSDT', topic, data, ...more },
});
/**
 * On diffDepth, f marks a frame that holds the whole book, and without it the frame is a change.
 * Frames on depth hold the whole book although f stays false there.
 */
const book = (topic: string, bids: string[], f = false) =>
  push(topic, [{ s: 'BTCUSDT', t: 5, b: bids.map((level) => level.split(' ')), a: [] }], { f });
const bidsOf = async (call: Promise<Dict>) => (await call).bids.map((level: number[]) => level.join(' '));
/**
 * Params that choose the book kept from changes; without them a call gets the one that is sent
 * whole.
 */
const changes = { channel: 'diffDepth' };

/**
 * Names the request for a listen key, both as the key of its reply in a dialogue and as the event
 * that a stream step waits for.
 */
const newKey = 'POST /api/v1/userDataStream';
/**
 * A private fill. Its m flag says whether the account was the maker, whereas in the public trade
 * frames of this file the same letter goes with the side.
 */
const trade = (s: string, T: string) => ({
  e: 'ticketInfo',
  s,
  T,
  o: 'o1',
  S: 'BUY',
  p: '100',
  q: '2',
  m: true,
});

testStreams(toobit, { apiKey: 'key', secret: 'secret' }, markets, {
  'whole books and changes each have their book, which keeps more levels than the caller gets': {
    settings: { options: { ws: { orderBookLimit: 2 } } },
    // The change before the first whole book must be dropped, so '1 1' never shows. The limit of 2
    // cuts what the caller gets, not what is kept: once 100 is removed, 98 can move up only
    // because the third level was held. The depth frame in between must not touch the diffDepth
    // book, and an unknown channel is refused.
    call: async (exchange) => [
      await bidsOf(exchange.watchOrderBook(spot, undefined, changes)),
      await bidsOf(exchange.watchOrderBook(spot, 1)),
      await bidsOf(exchange.watchOrderBook(spot, undefined, changes)),
      await failureOf(exchange.watchOrderBook(spot, undefined, { channel: 'mergedDepth' })),
    ],
    streams: {
      [quotes]: [
        subscribes('diffDepth'),
        book('diffDepth', ['1 1']),
        book('diffDepth', ['100 1', '99 2', '98 3'], true),
        subscribes('depth'),
        book('depth', ['50 1', '49 1']),
        book('diffDepth', ['100 0']),
      ],
    },
    returns: [['100 1', '99 2'], ['50 1'], ['99 2', '98 3'], expect.stringMatching(/^NotSupported/)],
  },

  'a refused subscription is tried again, and a message names all markets of its call': {
    // The refusal must clear the subscription, or the second call would wait without sending. Two
    // tickers go out as one message with both ids, and the result holds the swap alone because
    // just that one was pushed. The hourly kline is subscribed as kline_1h but arrives under the
    // topic kline, with the interval in its params. Pairs that differ in timeframe fail before
    // anything is sent.
    call: async (exchange) => [
      await failureOf(exchange.watchTicker(spot)),
      await exchange.watchTicker(spot),
      await exchange.watchTickers([spot, swap]),
      await exchange.watchTrades(spot),
      await exchange.watchOHLCV(spot, '1h'),
      await failureOf(exchange.watchOHLCVForSymbols([[spot], [swap, '1h']])),
    ],
    streams: {
      [quotes]: [
        subscribes('realtimes'),
        { gets: { code: '-1', desc: 'Invalid' } },
        subscribes('realtimes'),
        push('realtimes', [{ s: 'BTCUSDT', c: '100' }]),
        subscribes('realtimes', { symbol: 'BTCUSDT,BTC-SWAP-USDT' }),
        push('realtimes', [{ s: 'BTC-SWAP-USDT', c: '101' }]),
        subscribes('trade'),
        push('trade', [{ v: 't1', p: '100', q: '2', m: true }]),
        subscribes('kline_1h', { callerMethodName: 'watchOHLCV' }),
        push('kline', [{ t: 6, o: '1', h: '4', l: '1', c: '2', v: '9' }], { params: { klineType: '1h' } }),
      ],
    },
    returns: [
      'ExchangeError: toobit code: -1 message: Invalid',
      { last: 100 },
      { [swap]: { last: 101 } },
      [{ id: 't1', symbol: spot, side: 'buy' }],
      [[6, 1, 4, 1, 2, 9]],
      'NotSupported: toobit watchOHLCVForSymbols() only supports a single timeframe for all symbols',
    ],
  },

  'four messages go out at once, the next one only when the exchange takes it': {
    settings: { enableRateLimit: true },
    // Five calls are made but four messages are scripted: the order book's subscription has to
    // wait while the rate limit is on.
    call: async (exchange) => {
      const calls = [
        exchange.watchTicker(spot),
        exchange.watchTicker(swap),
        exchange.watchTrades(spot),
        exchange.watchTrades(swap),
        exchange.watchOrderBook(spot),
      ];
      // A race, because just one of the five calls is ever given data; waiting for all of them
      // would not end.
      const ticker = await Promise.race(calls);
      // Leaves 200 ms in which a fifth message could still go out too early; returning at once
      // would end the case before that could show.
      await sleep(200);
      return ticker;
    },
    streams: {
      [quotes]: [
        subscribes('realtimes'),
        subscribes('realtimes', { symbol: 'BTC-SWAP-USDT' }),
        subscribes('trade'),
        subscribes('trade', { symbol: 'BTC-SWAP-USDT' }),
        push('realtimes', [{ s: 'BTCUSDT', c: '100' }]),
      ],
    },
    returns: { last: 100 },
  },

  'answered pings keep the connection': {
    // Each round lets a minute pass, expects a ping and answers with the number that the ping
    // carried. After four rounds, 240,000 ms in all, the ticker must still arrive on the same
    // connection, so an answered ping has to count as a sign of life.
    call: (exchange) => exchange.watchTicker(spot),
    streams: {
      [quotes]: [
        subscribes('realtimes'),
        ...[1, 2, 3, 4].flatMap(() => [
          { passes: 60_000 },
          { sends: { ping: expect.any(Number) } },
          { gets: ({ ping }: Dict) => ({ pong: ping }) },
        ]),
        push('realtimes', [{ s: 'BTCUSDT', c: '100' }]),
      ],
    },
    returns: { last: 100 },
  },

  'a refused key is asked for again; then one key serves orders and the trades of a symbol': {
    // The two failures must not be cached, so three key requests are made, and the last one serves
    // both calls of the pair. The average is 200 / 2 = 100, taken from the totals and not from the
    // limit price 110 or the last fill 101. The type comes from pt where it is given, so the first
    // order is a market order despite its LIMIT. SELL_CLOSE yields both the side and reduceOnly.
    call: async (exchange) => [
      await failureOf(exchange.watchOrders()),
      await failureOf(exchange.watchOrders()),
      ...(await Promise.all([exchange.watchOrders(), exchange.watchMyTrades(swap)])),
    ],
    dialogue: { [newKey]: inTurn(reply({ status: 503 }), { code: 12345, msg: 'no' }, { listenKey: 'k1' }) },
    streams: {
      [account('k1')]: [
        { sends: {} },
        { sends: {} },
        {
          gets: [
            {
              e: 'contractExecutionReport',
              s: 'BTC-SWAP-USDT',
              i: 'o1',
              o: 'LIMIT',
              pt: 'MARKET',
              X: 'FILLED',
              q: '2',
              z: '2',
              p: '110',
              L: '101',
              Z: '200',
              n: '0.1',
              N: 'USDT',
              E: '8',
            },
            {
              e: 'contractExecutionReport',
              s: 'BTC-SWAP-USDT',
              i: 'o2',
              S: 'SELL_CLOSE',
              o: 'STOP',
              X: 'ORDER_NEW',
            },
            trade('BTCUSDT', 't1'),
            trade('BTC-SWAP-USDT', 't2'),
          ],
        },
      ],
    },
    returns: [
      expect.stringMatching(/^ExchangeNotAvailable: toobit POST/),
      expect.stringMatching(/^AuthenticationError: toobit \[ExchangeError\] toobit/),
      [
        {
          id: 'o1',
          type: 'market',
          status: 'closed',
          price: 110,
          average: 100,
          cost: 200,
          fee: { cost: 0.1, currency: 'USDT' },
          lastUpdateTimestamp: 8,
        },
        { id: 'o2', type: 'limit', side: 'sell', status: 'open', reduceOnly: true },
      ],
      [{ id: 't2', takerOrMaker: 'maker' }],
    ],
  },

  'the snapshot of a new connection wins over the pushes of the one before': {
    // The push for the spot wallet, 99 USDT, must not reach the swap balance. After the swap push
    // of 2 free and 1 locked, the total is 3. When the connection closes the waiting call fails,
    // and the next one loads the snapshot again, so the total is 10 and not the old 3.
    call: async (exchange) => {
      // Wrapped in a function so that each use starts a new watch.
      const watch = () => exchange.watchBalance({ type: 'swap' });
      // The calls must run one after another: each waits for the next event, and the third has to
      // be the one that the close interrupts.
      return [await watch(), await watch(), await failureOf(watch()), await watch()];
    },
    dialogue: {
      [newKey]: { listenKey: 'k1' },
      'GET /api/v1/futures/balance?*': [{ asset: 'USDT', balance: '10', availableBalance: '10' }],
    },
    streams: {
      [account('k1')]: [
        { sends: {} },
        { after: 'GET /api/v1/futures/balance?*' },
        { gets: [{ e: 'outboundAccountInfo', B: [{ a: 'USDT', f: '99', l: '0' }] }] },
        { gets: [{ e: 'outboundContractAccountInfo', E: '8', B: [{ a: 'USDT', f: '2', l: '1' }] }] },
        { closes: 1000 },
        { sends: {} },
      ],
    },
    returns: [
      { total: { USDT: 10 } },
      { USDT: { free: 2, used: 1, total: 3 }, timestamp: 8 },
      expect.stringMatching(/^NetworkError/),
      { total: { USDT: 10 } },
    ],
  },

  'a position of the snapshot does not keep its size when it is closed': {
    settings: { options: { watchPositions: { fetchPositionsSnapshot: true } } },
    // The size is read before the second watch starts, so the 2 of the snapshot is noted before
    // the push sets it to 0. The closed position is still reported, with 0 contracts, and the
    // margin of 5 from the snapshot must not linger either.
    call: async (exchange) => [
      (await exchange.watchPositions())[0]!.contracts,
      await exchange.watchPositions([swap]),
    ],
    dialogue: {
      [newKey]: { listenKey: 'k1' },
      'GET /api/v1/futures/positions?*': [
        { symbol: 'BTC-SWAP-USDT', side: 'LONG', position: '2', margin: '5' },
      ],
    },
    streams: {
      [account('k1')]: [
        { after: 'GET /api/v1/futures/positions?*' },
        {
          gets: [
            { e: 'outboundContractPositionInfo', E: '8', s: 'BTC-SWAP-USDT', S: 'LONG', P: '0', m: '0' },
          ],
        },
      ],
    },
    returns: [2, [{ symbol: swap, side: 'long', contracts: 0, initialMargin: undefined, timestamp: 8 }]],
  },

  'after a renewal that gives another key, calls no longer use the old one': {
    settings: { options: { ws: { listenKeyRefreshRate: 5000 } } },
    // After 5000 ms the renewal answers with k2. The first call is still waiting on the k1
    // connection and gets t1 there, so the renewal does not cut it off; the second call must go to
    // the address with k2 and gets t2.
    call: async (exchange) => [await exchange.watchMyTrades(), await exchange.watchMyTrades()],
    dialogue: { [newKey]: inTurn({ listenKey: 'k1' }, { listenKey: 'k2' }, { listenKey: 'k2' }) },
    streams: {
      [account('k1')]: [
        { after: newKey },
        { sends: {} },
        { passes: 5000 },
        { after: newKey },
        { gets: [trade('BTCUSDT', 't1')] },
      ],
      [account('k2')]: [{ sends: {} }, { gets: [trade('BTCUSDT', 't2')] }],
    },
    returns: [[{ id: 't1' }], [{ id: 't2' }]],
  },
});
