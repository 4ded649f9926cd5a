/*
 * Checks the streaming calls of mexc on its two connections. Spot markets push binary protobuf
 * messages, which encode and push build here from field numbers; contracts push JSON, which
 * contract builds. The `dialogue` of a test holds the answers to HTTP requests, for book snapshots
 * and listen keys, and `after` makes a script wait until such a request was made. Private spot
 * channels need a listen key in the address, private contract data a login frame.
 */
import { createHmac } from 'node:crypto';
import { expect } from 'vitest';
import type { Dict } from '../../../marlix/base/records.ts';
import { mexc } from '../../../marlix/pro/mexc/index.ts';
import { failureOf, inTurn, now, reply, testStreams } from '../streamingHarness.ts';

const spot = 'wss://wbs-api.mexc.com/ws';
const edge = 'wss://contract.mexc.com/edge';
const pair = 'BTC/USDT';
const swap = 'BTC/USDT:USDT';
/**
 * A whole number of seconds, because the candles carry time / 1000 and their result must come back
 * to the same milliseconds.
 */
const time = 1735787045000;
/**
 * The `contractSize` enters the cost of a contract trade: 3 contracts at 100 cost 3 * 0.1 * 100 =
 * 30.
 */
const markets = [
  { id: 'BTCUSDT', symbol: pair },
  { id: 'ETHUSDT', symbol: 'ETH/USDT' },
  { id: 'BTC_USDT', symbol: swap, contractSize: 0.1 },
  { id: 'ETH_USDT', symbol: 'ETH/USDT:USDT' },
];

/**
 * Seven bits per byte, lowest first, with 128 added while more follow: 300 gives 44 + 128 = 172
 * and then 2. Division is used because bit operators cut numbers to 32 bits, and `time` is larger
 * than that. Negative numbers are not covered.
 */
const varint = (value: number): number[] =>
  value < 128 ? [value] : [(value % 128) + 128, ...varint(Math.floor(value / 128))];

/** The wire format by field numbers, so that the adapter's tables are checked too. */
function encode(fields: Dict): number[] {
  // A list is written as one field repeated, and a single value is treated as a list of one. Keys
  // that are whole numbers are visited in ascending order, however the object was written.
  return Object.entries(fields).flatMap(([number, values]) =>
    [values].flat().flatMap((value) => {
      // The key of a field is its number times 8 plus the wire type, which is 0 for a varint:
      // field 3 gives 24.
      if (typeof value === 'number') return [...varint(Number(number) * 8), ...varint(value)];
      const bytes = typeof value === 'string' ? [...Buffer.from(value)] : encode(value);
      // Wire type 2 is for strings and nested messages, which are preceded by their length in
      // bytes. Field 313 gives 313 * 8 + 2 = 2506, which itself takes two bytes.
      return [...varint(Number(number) * 8 + 2), ...varint(bytes.length), ...bytes];
    }),
  );
}

/**
 * The wrapper has the channel, the market id and the time; `member` is the number of the field
 * that holds the body, and it differs by kind: 313 for depth, 314 for deals, 304 for orders.
 */
const push = (channel: string, member: number, body: Dict, id = 'BTCUSDT') => ({
  gets: Uint8Array.from(encode({ 1: channel, 3: id, 6: time, [member]: body })),
});
const subscribes = (...params: string[]) => ({ sends: { method: 'SUBSCRIPTION', params } });
const unsubscribes = (...params: string[]) => ({ sends: { method: 'UNSUBSCRIPTION', params } });
const asks = (method: string, more: Dict = {}) => ({
  sends: { method, param: { symbol: 'BTC_USDT', ...more } },
});
/**
 * The time is outside of `data`, and the balance of contracts takes its timestamp from there.
 */
const contract = (channel: string, data: unknown) => ({
  gets: { channel, data, symbol: 'BTC_USDT', ts: time },
});

/**
 * The interval is part of the channel's name, so tests that use it have to ask for the frequency
 * '10ms', in the settings or in the call.
 */
const depth = 'spot@public.aggre.depth.v3.api.pb@10ms@BTCUSDT';
const bookTicker = 'spot@public.aggre.bookTicker.v3.api.pb@100ms@BTCUSDT';
const deals = 'spot@public.aggre.deals.v3.api.pb@100ms@BTCUSDT';
const kline = (interval: string) => `spot@public.kline.v3.api.pb@BTCUSDT@${interval}`;
const account = 'spot@private.account.v3.api.pb';
const orders = 'spot@private.orders.v3.api.pb';
const ownDeals = 'spot@private.deals.v3.api.pb';

/**
 * One bid level with the first and last update id that the frame covers. A size of '0' removes the
 * level.
 */
const change = (from: number, to: number, price: string, size: string) =>
  push(depth, 313, { 2: { 1: price, 2: size }, 4: String(from), 5: String(to) });
/**
 * The close is field 4, before high and low, while the result has the order open, high, low,
 * close. All the values differ, so a mix-up would show.
 */
const candle = (interval: string) =>
  push(kline(interval), 308, { 1: interval, 2: time / 1000, 3: '1', 4: '2', 5: '4', 6: '0.5', 7: '9' });
const snapshot = (lastUpdateId: number) => ({ lastUpdateId, bids: [['100', '1']], asks: [['101', '1']] });
const bookOf = async (call: Promise<Dict>) => {
  const { nonce, bids } = await call;
  return `${nonce}: ${bids.map((level: number[]) => level.join(' ')).join()}`;
};
const soon = (more: Dict = {}) => ({ options: { watchOrderBook: { snapshotDelay: 1, ...more } } });

/**
 * The signed text is the API key followed directly by the time. `reqTime` has to carry the same
 * `now`, or the signature would not belong to it.
 */
const signature = createHmac('sha256', 'secret').update(`key${now}`).digest('hex');
const login = { sends: { method: 'login', param: { apiKey: 'key', signature, reqTime: String(now) } } };
const newKeys = { 'POST /api/v3/userDataStream?*': inTurn({ listenKey: 'first' }, { listenKey: 'second' }) };
const funds = push(account, 307, { 1: 'BTC', 3: '1', 5: '2', 8: time });

testStreams(mexc, { apiKey: 'key', secret: 'secret' }, markets, {
  'the update that spans the snapshot applies, a malformed frame is passed over, and a gap ends the book': {
    settings: soon({ frequency: '10ms' }),
    // The snapshot stands at 98. The change 90 to 96 is older and dropped; 97 to 99 spans 98 and
    // applies, so the book is at 99. The three odd bytes announce a text of five bytes and bring
    // one, which fails no call. The repeated 97 to 99 is old, so no bid at 50 appears. 100 to 104
    // continues the book, but 106 does not, since 105 is missing.
    call: async (exchange) => [
      await bookOf(exchange.watchOrderBook(pair)),
      await bookOf(exchange.watchOrderBook(pair)),
      await failureOf(exchange.watchOrderBook(pair)),
    ],
    dialogue: { 'GET /api/v3/depth?symbol=BTCUSDT&limit=1000': snapshot(98) },
    streams: {
      [spot]: [
        subscribes(depth),
        { gets: { id: 0, code: 0, msg: depth } },
        change(90, 96, '50', '1'),
        change(97, 99, '99', '2'),
        { after: 'GET /api/v3/depth?*' },
        { gets: Uint8Array.of(10, 5, 97) },
        change(97, 99, '50', '1'),
        change(100, 104, '100', '0'),
        change(106, 107, '98', '1'),
      ],
    },
    oddFrames: 1,
    returns: ['99: 100 1,99 2', '104: 99 2', expect.stringMatching(/^ChecksumError/)],
  },
  'without the check a gap starts the book afresh, and it ends at the frequency that it has': {
    settings: soon({ checksum: false }),
    // After update 3 the next one starts at 7. Instead of failing, the book is fetched again at 8,
    // which already covers 7 to 8, and update 9 goes on top; the bid at 99 is gone with the old
    // book. unWatchOrderBook gets no frequency and still ends the 10ms channel.
    call: async (exchange) => [
      await bookOf(exchange.watchOrderBook(pair, undefined, { frequency: '10ms' })),
      await bookOf(exchange.watchOrderBook(pair)),
      await exchange.unWatchOrderBook(pair),
      Object.keys(exchange.orderbooks),
    ],
    dialogue: { 'GET /api/v3/depth?symbol=BTCUSDT&limit=1000': inTurn(snapshot(2), snapshot(8)) },
    streams: {
      [spot]: [
        subscribes(depth),
        change(1, 2, '50', '1'),
        change(3, 3, '99', '2'),
        { after: 'GET /api/v3/depth?*' },
        change(7, 8, '50', '1'),
        change(9, 9, '98', '3'),
        unsubscribes(depth),
      ],
    },
    returns: ['3: 100 1,99 2', '9: 100 1,98 3', undefined, []],
  },
  'the book of a contract refuses a snapshot that is too old, and is not checked afterwards': {
    settings: soon(),
    // The first kept update is 10, so a snapshot at 8 would leave 9 missing and another is
    // fetched. The snapshot's bid price equals its version, so the 10 in the result shows which
    // one was used. Later the old version 10 is ignored, while 20 is accepted straight after 11.
    // In a level such as [9, 2, 1] the second number is the size.
    call: async (exchange) => [
      await bookOf(exchange.watchOrderBook(swap, 1)),
      await bookOf(exchange.watchOrderBook(swap)),
      await exchange.unWatchOrderBook(swap),
    ],
    dialogue: {
      'GET /api/v1/contract/depth/BTC_USDT': inTurn(
        ...[8, 10].map((version) => ({ success: true, data: { version, bids: [[version, 1]], asks: [] } })),
      ),
    },
    streams: {
      [edge]: [
        asks('sub.depth'),
        contract('push.depth', { version: 10, asks: [], bids: [] }),
        contract('push.depth', { version: 11, asks: [], bids: [[9, 2, 1]] }),
        { after: 'GET /api/v1/contract/depth/BTC_USDT' },
        { after: 'GET /api/v1/contract/depth/BTC_USDT' },
        contract('push.depth', { version: 10, bids: [[5, 5, 1]] }),
        contract('push.depth', { version: 20, bids: [[10, 0, 0]] }),
        asks('unsub.depth'),
      ],
    },
    returns: ['11: 10 1', '20: 9 2', undefined],
  },
  'the ticker and the best prices share a channel, which ends with the last of them': {
    // unWatchTicker sends nothing because the best prices still use the channel; only
    // unWatchBidsAsks at the end unsubscribes it. The second push has no ask, and the result then
    // says undefined instead of keeping the earlier 101. Trades run alongside to show that ending
    // them leaves the prices alone.
    call: async (exchange) => [
      await exchange.watchTicker(pair),
      (await Promise.all([exchange.watchBidsAsks([pair]), exchange.watchTrades(pair)]))[0],
      await exchange.unWatchTicker(pair),
      await Promise.all([exchange.watchBidsAsks([pair]), exchange.unWatchTrades(pair)]),
      await exchange.unWatchBidsAsks([pair]),
    ],
    streams: {
      [spot]: [
        subscribes(bookTicker),
        push(bookTicker, 315, { 1: '100', 2: '1', 3: '101', 4: '2' }),
        subscribes(deals),
        push(bookTicker, 315, { 1: '99', 2: '1' }),
        push(deals, 314, { 1: { 1: '100', 2: '1' } }),
        unsubscribes(deals),
        push(bookTicker, 315, { 1: '98', 2: '1' }),
        unsubscribes(bookTicker),
      ],
    },
    returns: [
      { symbol: pair, bid: 100, bidVolume: 1, ask: 101, askVolume: 2, timestamp: time },
      { [pair]: { bid: 99, ask: undefined, timestamp: time } },
      undefined,
      [{ [pair]: { bid: 98 } }, undefined],
      undefined,
    ],
  },
  'a refusal reaches only the channel that it names, and each timeframe ends on its own': {
    // The refusal has code 0, just like a confirmation, so only its text tells them apart, and the
    // channel in brackets tells which call fails. Without a timeframe the calls mean one minute,
    // so unWatchOHLCV ends `Min1` and the candles of 15m stay.
    call: async (exchange) => [
      ...(await Promise.all([failureOf(exchange.watchOHLCV(pair, '15m')), exchange.watchOHLCV(pair)])),
      await exchange.watchOHLCV(pair, '15m'),
      await exchange.unWatchOHLCV(pair),
      Object.keys(exchange.ohlcvs[pair]),
    ],
    streams: {
      [spot]: [
        subscribes(kline('Min15')),
        subscribes(kline('Min1')),
        { gets: { code: 0, msg: `Not Subscribed successfully! [${kline('Min15')}]. Reason: Blocked!` } },
        candle('Min1'),
        subscribes(kline('Min15')),
        candle('Min15'),
        unsubscribes(kline('Min1')),
      ],
    },
    returns: [
      expect.stringMatching(/^ExchangeError: mexc .*Blocked/),
      [[time, 1, 4, 0.5, 2, 9]],
      [[time, 1, 4, 0.5, 2, 9]],
      undefined,
      ['15m'],
    ],
  },
  'a body without deals is no trade, and answered pings keep the connection': {
    // The deals arrive only after four rounds of ping and answer. The body with nothing but field
    // 2 holds no deals and does not end the call. A deal with 1 in field 3 is a buy, one without
    // that field is a sell.
    call: (exchange) => exchange.watchTrades(pair),
    streams: {
      [spot]: [
        subscribes(deals),
        ...[1, 2, 3, 4].flatMap(() => [
          { passes: 8000 },
          { sends: { method: 'PING' } },
          { gets: { msg: 'PONG' } },
        ]),
        push(deals, 314, { 2: 'event' }),
        push(deals, 314, {
          1: [
            { 1: '100', 2: '2', 3: 1, 4: time },
            { 1: '99', 2: '1', 4: time },
          ],
        }),
      ],
    },
    returns: [
      { id: undefined, symbol: pair, side: 'buy', cost: 200, timestamp: time, takerOrMaker: 'taker' },
      { side: 'sell', price: 99 },
    ],
  },
  'the market data of a contract, after an error that is tried again': {
    // The error names no channel, yet it fails the waiting call, and the next call subscribes
    // again. ETH_USDT is in the pushed list but was not asked for, so it is not returned. Ending
    // the list keeps the entry of `swap`, whose own ticker channel is still subscribed.
    call: async (exchange) => [
      await failureOf(exchange.watchTicker(swap)),
      await exchange.watchTicker(swap),
      await exchange.watchTickers([swap]),
      await exchange.unWatchTickers([swap]),
      Object.keys(exchange.tickers),
      await exchange.watchTrades(swap),
      await exchange.watchOHLCV(swap, '1h'),
      await exchange.watchFundingRate(swap),
    ],
    streams: {
      [edge]: [
        asks('sub.ticker'),
        { gets: { channel: 'rs.error', data: 'try later' } },
        asks('sub.ticker'),
        contract('push.ticker', { symbol: 'BTC_USDT', lastPrice: 100, timestamp: time }),
        { sends: { method: 'sub.tickers', params: {} } },
        contract('push.tickers', [{ symbol: 'BTC_USDT', lastPrice: 101 }, { symbol: 'ETH_USDT' }]),
        { sends: { method: 'unsub.tickers', params: {} } },
        asks('sub.deal'),
        contract('push.deal', { p: 100, v: 3, T: 2, t: time }),
        asks('sub.kline', { interval: 'Min60' }),
        contract('push.kline', { interval: 'Min60', t: time / 1000, o: 1, h: 4, l: 1, c: 2, q: 7 }),
        asks('sub.funding.rate'),
        contract('push.funding.rate', { symbol: 'BTC_USDT', rate: 0.001 }),
      ],
    },
    returns: [
      expect.stringMatching(/^ExchangeError: mexc .*try later/),
      { symbol: swap, last: 100 },
      { [swap]: { last: 101 } },
      undefined,
      [swap],
      [{ symbol: swap, side: 'sell', amount: 3, cost: 30 }],
      [[time, 1, 4, 1, 2, 7]],
      { symbol: swap, fundingRate: 0.001 },
    ],
  },
  'what the exchange does not stream is refused before anything is sent': {
    // failureOf turns each rejection into a value, so Promise.all waits for all five instead of
    // stopping at the first. A call added here also needs the count in `returns` raised.
    call: (exchange) =>
      Promise.all(
        [
          exchange.watchTickers(),
          exchange.watchBidsAsks([pair, swap]),
          exchange.watchOHLCV(pair, '3m'),
          exchange.watchFundingRate(pair),
          exchange.watchBalance({ type: 'margin' }),
        ].map(failureOf),
      ),
    streams: {},
    returns: Array(5).fill(expect.stringMatching(/^NotSupported: mexc/)),
  },
  'calls that start together share one listen key, and an order costs what has been filled': {
    // The dialogue has a single listen key for three calls, and both order calls share one
    // subscription. The ETH order arrives first, but each call gets its own market. Order o2 costs
    // 99, the filled amount from field 14, and not the 300 of the whole order.
    call: (exchange) =>
      Promise.all([exchange.watchOrders(pair), exchange.watchOrders('ETH/USDT'), exchange.watchMyTrades()]),
    dialogue: { 'POST /api/v3/userDataStream?*': inTurn({ listenKey: 'first' }) },
    streams: {
      [`${spot}?listenKey=first`]: [
        subscribes(orders),
        subscribes(ownDeals),
        push(orders, 304, { 1: 'o1', 7: 3, 8: 2, 20: 5 }, 'ETHUSDT'),
        push(orders, 304, {
          1: 'o2',
          3: '100',
          4: '3',
          5: '300',
          7: 2,
          8: 1,
          11: '2',
          13: '1',
          14: '99',
          15: 3,
        }),
        push(ownDeals, 306, {
          1: '99',
          2: '1',
          4: 1,
          5: 1,
          7: 't1',
          9: 'o2',
          10: '0.1',
          11: 'USDT',
          12: time,
        }),
      ],
    },
    returns: [
      [{ id: 'o2', side: 'buy', status: 'open', timeInForce: 'PO', amount: 3, filled: 1, cost: 99 }],
      [{ id: 'o1', side: 'sell', status: 'canceled', type: undefined, timeInForce: 'IOC' }],
      [{ id: 't1', order: 'o2', side: 'buy', takerOrMaker: 'maker', fee: { cost: 0.1, currency: 'USDT' } }],
    ],
  },
  'a listen key that is refused or cannot be renewed gives way to a new one': {
    settings: { options: { listenKey: 'given', listenKeyRefreshRate: 5000 } },
    // The key from the settings is refused by a plain text frame, so the second call asks for a
    // new one. After 5000, the refresh rate set above, renewing that key fails with status 400 and
    // rejects the call that is waiting. The third call then gets the second key and a connection
    // of its own.
    call: async (exchange) => [
      await failureOf(exchange.watchBalance()),
      await failureOf(exchange.watchBalance()),
      await exchange.watchBalance(),
    ],
    dialogue: {
      ...newKeys,
      'PUT /api/v3/userDataStream?listenKey=first&*': reply({
        status: 400,
        body: { code: 1, msg: 'expired' },
      }),
    },
    streams: {
      [`${spot}?listenKey=given`]: [subscribes(account), { gets: 'Invalid listen key' }],
      [`${spot}?listenKey=first`]: [subscribes(account), { passes: 5000 }],
      [`${spot}?listenKey=second`]: [subscribes(account), funds],
    },
    returns: [
      'AuthenticationError: mexc invalid listen key',
      expect.stringContaining('expired'),
      { BTC: { free: 1, used: 2, total: 3 }, timestamp: time },
    ],
  },
  'a refused login is tried again; one login brings the balance, orders and trades of contracts': {
    // The refused login fails the call but not the connection, on which the next calls log in
    // again. Those three share one login and send no further subscription. Used funds are the
    // frozen 1 plus the margin 2, which with 5 free makes 8.
    call: async (exchange) => [
      await failureOf(exchange.watchOrders(swap)),
      ...(await Promise.all([
        exchange.watchBalance({ type: 'swap' }),
        exchange.watchOrders(swap),
        exchange.watchMyTrades(undefined, undefined, undefined, { type: 'swap' }),
      ])),
    ],
    streams: {
      [edge]: [
        login,
        { gets: { channel: 'rs.login', data: 'failed' } },
        login,
        { gets: { channel: 'rs.login', data: 'success' } },
        contract('push.personal.asset', {
          currency: 'USDT',
          availableBalance: 5,
          frozenBalance: 1,
          positionMargin: 2,
        }),
        {
          gets: {
            channel: 'push.personal.order',
            data: { symbol: 'BTC_USDT', orderId: 'o1', state: 2, side: 3 },
          },
        },
        {
          gets: {
            channel: 'push.personal.order.deal',
            data: { symbol: 'BTC_USDT', id: 't1', vol: 2, side: 3 },
          },
        },
      ],
    },
    returns: [
      expect.stringMatching(/^AuthenticationError/),
      { USDT: { free: 5, used: 3, total: 8 }, timestamp: time },
      [{ id: 'o1', symbol: swap, status: 'open', side: 'sell' }],
      [{ id: 't1', symbol: swap, amount: 2 }],
    ],
  },
  'orders and trades of a market that is newer than the list come under its id': {
    // NEWUSDT and NEW_USDT are not in the list of markets, so the id stands in for the symbol. The
    // spot trade costs 2 * 99 = 198, but the contract trade has no cost, since no contract size is
    // known. Without a symbol, `type` is what sends a call to the contracts.
    call: async (exchange) => [
      await exchange.watchOrders(),
      await exchange.watchMyTrades(),
      await exchange.watchOrders(undefined, undefined, undefined, { type: 'swap' }),
      await exchange.watchMyTrades(undefined, undefined, undefined, { type: 'swap' }),
    ],
    dialogue: { 'POST /api/v3/userDataStream?*': inTurn({ listenKey: 'first' }) },
    streams: {
      [`${spot}?listenKey=first`]: [
        subscribes(orders),
        push(orders, 304, { 1: 'o1', 3: '100', 4: '3', 7: 2, 8: 1, 13: '1', 14: '99', 15: 3 }, ''),
        push(orders, 304, { 1: 'o2', 3: '100', 4: '3', 7: 2, 8: 1, 13: '1', 14: '99', 15: 3 }, 'NEWUSDT'),
        subscribes(ownDeals),
        push(ownDeals, 306, { 1: '99', 2: '2', 4: 1, 7: 't1', 12: time }, 'NEWUSDT'),
      ],
      [edge]: [
        login,
        { gets: { channel: 'rs.login', data: 'success' } },
        { gets: { channel: 'push.personal.order', data: { symbol: 'NEW_USDT', orderId: 'o3', side: 1 } } },
        {
          gets: {
            channel: 'push.personal.order.deal',
            data: { symbol: 'NEW_USDT', id: 't2', vol: 2, price: 99 },
          },
        },
      ],
    },
    returns: [
      [{ id: 'o2', symbol: 'NEWUSDT', side: 'buy', filled: 1, cost: 99 }],
      [{ id: 't1', symbol: 'NEWUSDT', cost: 198 }],
      [{ id: 'o3', symbol: 'NEW_USDT', side: 'buy' }],
      [{ id: 't2', symbol: 'NEW_USDT', amount: 2, cost: undefined }],
    ],
  },
  'contracts are pinged in small letters': {
    // Spot expects 'PING' after the same 8000, so the two connections need different ping frames.
    call: (exchange) => exchange.watchTicker(swap),
    streams: {
      [edge]: [
        asks('sub.ticker'),
        { passes: 8000 },
        { sends: { method: 'ping' } },
        contract('push.ticker', { symbol: 'BTC_USDT', lastPrice: 100 }),
      ],
    },
    returns: { last: 100 },
  },
});
