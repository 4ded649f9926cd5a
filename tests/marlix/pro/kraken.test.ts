/*
 * Runs the kraken streams and socket orders against scripted conversations, covering books,
 * candles, tickers, trades, executions, balances and order requests. Market data goes over one
 * address; account data and orders go over another, where requests carry a token obtained from a
 * scripted REST answer. Helpers build the expected requests, the replies and the pushed messages,
 * and a case lists them in the order they must occur. Request ids count up through a case, even
 * across a new connection, so a superfluous or missing request shifts the ids that follow. Cases
 * with empty `streams` expect a refusal before anything is sent.
 */
import { crc32 } from 'node:zlib';
import { expect } from 'vitest';
import { ArgumentsRequired, NotSupported } from '../../../marlix/base/errors.ts';
import type { Dict } from '../../../marlix/base/records.ts';
import { kraken } from '../../../marlix/pro/kraken/index.ts';
import { credentials, markets } from '../exchanges/kraken/fixtures.ts';
import { failureOf, inTurn, testStreams } from '../streamingHarness.ts';

const open = 'wss://ws.kraken.com/v2';
const closed = 'wss://ws-auth.kraken.com/v2';
const symbol = 'BTC/USD';
const timestamp = '2025-01-01T00:00:00.000000Z';
const time = Date.parse(timestamp);
/**
 * The decimals fix how checksum texts are written: with 1 and 8, a price of 99.5 becomes 995 and
 * an amount of 2 becomes 200000000. The added market has an id that differs from its symbol, which
 * the cases on renamed coins depend on.
 */
const withDecimals = [...markets, { id: 'LUNA2USD', symbol: 'LUNA/USD' }].map((market) => ({
  ...market,
  info: { pair_decimals: 1, lot_decimals: 8 },
}));
const checked = { options: { watchOrderBook: { checksum: true } } };

/**
 * The parameters are the whole request body, so the expected `req_id` has to match the number of
 * requests already made in the case.
 */
const sends = (req_id: number, method: string, params: Dict) => ({ sends: { method, params, req_id } });
const subscribes = (id: number, channel: string, more: Dict = {}) =>
  sends(id, 'subscribe', { channel, symbol: [symbol], ...more });
/**
 * The reply is a function of the request: it copies the method and `req_id` back, which lets the
 * exchange class match it to the waiting call.
 */
const answer = (more: Dict) => ({ gets: ({ method, req_id }: Dict) => ({ method, req_id, ...more }) });
const push = (channel: string, ...data: Dict[]) => ({ gets: { channel, type: 'update', data } });

const levels = (side: number[][]) => side.map(([price, qty]) => ({ price, qty }));
/**
 * Spaces in `text` only separate the numbers for the reader and are removed before the CRC32 is
 * taken. Asks come before bids, and each level is its price followed by its amount.
 */
const book = (type: string, asks: number[][], bids: number[][], text = '') => ({
  gets: {
    channel: 'book',
    type,
    data: [
      {
        symbol,
        asks: levels(asks),
        bids: levels(bids),
        checksum: crc32(text.replaceAll(' ', '')),
        timestamp,
      },
    ],
  },
});
/**
 * Counts down in steps of 1 from the best price: `bidsFrom(99, 10)` gives 99 to 90.
 */
const bidsFrom = (best: number, count: number) =>
  Array.from({ length: count }, (_, place) => [best - place, 1]);
const bidsOf = async (call: Promise<Dict>) => (await call).bids.map((level: number[]) => level.join(' '));
/**
 * `minute` is the offset of the candle's start from `time`, and `interval` is in minutes. Apart
 * from the start, `close` is the value that tells candles apart in the results.
 */
const candle = (interval: number, minute: number, close: number) => {
  const start = new Date(time + minute * 60_000).toISOString();
  return { symbol, interval, interval_begin: start, timestamp, open: 1, high: 9, low: 1, close, volume: 5 };
};

/**
 * Successive token requests receive the names in the order given. The lifetime of 900 is in
 * seconds, so a token has run out once 900,000 ms have passed.
 */
const tokens = (...names: string[]) => ({
  'POST /0/private/GetWebSocketsToken': inTurn(
    ...names.map((token) => ({ result: { token, expires: 900 } })),
  ),
});
const token = 'first-token';
/**
 * The part shared by the expected `add_order` requests, with the token included because order
 * requests carry it in their parameters.
 */
const order = { symbol, side: 'sell', order_qty: 1, token };
const placed = answer({ success: true, result: { order_id: 'O1' } });

testStreams(kraken, credentials, withDecimals, {
  'a checksum fits with the decimals of the market or without zeros at the end': {
    settings: checked,
    // Two notations of the same book must both be accepted. With market decimals, ask 101 with 0.5
    // reads 1010 50000000, and a bid amount of 1e-7 reads 10. Without zeros at the end, the same
    // ask reads 101 5. After the mismatch the next call subscribes again on the same connection,
    // and the new snapshot must replace the book: its text has no asks, so an old ask left behind
    // would fail it.
    call: async (exchange) => [
      await bidsOf(exchange.watchOrderBook(symbol, 10)),
      await bidsOf(exchange.watchOrderBook(symbol, 10)),
      await bidsOf(exchange.watchOrderBook(symbol, 10)),
      await failureOf(exchange.watchOrderBook(symbol, 10)),
      await bidsOf(exchange.watchOrderBook(symbol, 10)),
    ],
    streams: {
      [open]: [
        subscribes(1, 'book', { depth: 10 }),
        book('snapshot', [[101, 0.5]], [[99.5, 2]], '1010 50000000 995 200000000'),
        book('update', [], [[100, 1e-7]], '1010 50000000 1000 10 995 200000000'),
        book('update', [], [[100, 0]], '101 5 995 2'),
        book('update', [], [[98, 1]], 'another book'),
        subscribes(2, 'book', { depth: 10 }),
        book('snapshot', [], [[90, 1]], '900 100000000'),
      ],
    },
    returns: [
      ['99.5 2'],
      ['100 1e-7', '99.5 2'],
      ['99.5 2'],
      expect.stringMatching(/^ChecksumError: kraken BTC\/USD : orderbook data checksum/),
      ['90 1'],
    ],
  },
  'a book that is "already subscribed" gets its snapshot on a new connection': {
    settings: checked,
    // The checksum failure leads to a second subscription, which the server refuses because it
    // still holds the first one. Repeating it on that connection would bring no snapshot, so the
    // refusal surfaces as a NetworkError and the third call starts on a new connection. The text
    // 901 is price 90 followed by amount 1, without decimals.
    call: async (exchange) => [
      await failureOf(exchange.watchOrderBook(symbol)),
      await failureOf(exchange.watchOrderBook(symbol)),
      await bidsOf(exchange.watchOrderBook(symbol)),
    ],
    streams: {
      [open]: [
        subscribes(1, 'book'),
        book('snapshot', [], [[90, 1]], 'another book'),
        subscribes(2, 'book'),
        answer({ success: false, error: 'Already subscribed' }),
        { opens: {} },
        subscribes(3, 'book'),
        book('snapshot', [], [[90, 1]], '901'),
      ],
    },
    returns: [expect.stringMatching(/^ChecksumError/), expect.stringMatching(/^NetworkError/), ['90 1']],
  },
  'few asks do not cut the bids, and what falls below the depth is gone': {
    // No limit is passed, and ten levels a side are kept. One ask stands against ten bids from 99
    // to 90; adding 100 must leave 100 to 91, so the sides are cut separately and 90 is dropped.
    call: async (exchange) => {
      await exchange.watchOrderBook(symbol);
      return bidsOf(exchange.watchOrderBook(symbol));
    },
    streams: {
      [open]: [
        subscribes(1, 'book'),
        book('snapshot', [[101, 1]], bidsFrom(99, 10)),
        book('update', [], [[100, 1]]),
      ],
    },
    returns: bidsFrom(100, 10).map((level) => level.join(' ')),
  },
  'each timeframe has its own candles, oldest first': {
    // The one-minute push with close 4 arrives while the five-minute call waits. It must not
    // resolve that call, and the clone keeps the first result at close 3 even if the stored candle
    // is updated in place.
    call: async (exchange) => [
      structuredClone(await exchange.watchOHLCV(symbol)),
      await exchange.watchOHLCV(symbol, '5m'),
    ],
    streams: {
      [open]: [
        subscribes(1, 'ohlc', { interval: 1 }),
        push('ohlc', candle(1, 0, 2), candle(1, 1, 3)),
        subscribes(2, 'ohlc', { interval: 5 }),
        push('ohlc', candle(1, 1, 4)),
        push('ohlc', candle(5, 0, 7)),
      ],
    },
    returns: [
      [
        [time, 1, 9, 1, 2, 5],
        [time + 60_000, 1, 9, 1, 3, 5],
      ],
      [[time, 1, 9, 1, 7, 5]],
    ],
  },
  'a refused subscription is tried again; best prices, trades and heartbeats come': {
    // The refusal ends the first call without blocking a later ticker subscription, which here
    // asks for the `bbo` trigger. Quote volume is volume times vwap, and 0.1 times 3 must come out
    // as 0.3, where plain floating-point multiplication gives 0.30000000000000004. The trade of an
    // unlisted market is skipped. The heartbeat call sends no subscription of its own; it just
    // waits for the message.
    call: async (exchange) => [
      await failureOf(exchange.watchTicker(symbol)),
      await exchange.watchBidsAsks([symbol]),
      ...(await Promise.all([exchange.watchTrades(symbol), exchange.watchHeartbeat()])),
    ],
    streams: {
      [open]: [
        subscribes(1, 'ticker'),
        answer({ success: false, error: 'Currency pair not supported BTC/USD' }),
        subscribes(2, 'ticker', { event_trigger: 'bbo' }),
        push('ticker', { symbol, bid: 99, ask: 101, volume: 0.1, vwap: 3 }),
        subscribes(3, 'trade'),
        push(
          'trade',
          { symbol: 'XYZ/USD', trade_id: 1 },
          { symbol, trade_id: 2, price: 100, qty: 2, timestamp },
        ),
        { gets: { channel: 'heartbeat' } },
      ],
    },
    returns: [
      'BadSymbol: Currency pair not supported BTC/USD',
      { [symbol]: { bid: 99, ask: 101, quoteVolume: 0.3 } },
      [{ id: '2', cost: 200, timestamp: time }],
      { channel: 'heartbeat' },
    ],
  },
  'a fill reaches its order without a symbol, and is an own trade too': {
    // The orders are copied before the second push can alter them. The trigger is a percentage of
    // -5, so the price reported is the `actual_price` of 95, and the `stop_price` of 0 must not
    // count as a price. The second push names no symbol; the order id leads back to the stored
    // order, which supplies the symbol and the amount of 3, leaving 2 after the fill of 1. Orders
    // and own trades share one executions subscription.
    call: async (exchange) => [
      (await exchange.watchOrders(symbol)).map((each) => ({ ...each })),
      ...(await Promise.all([exchange.watchOrders(symbol), exchange.watchMyTrades(symbol)])),
    ],
    dialogue: tokens(token),
    streams: {
      [closed]: [
        sends(1, 'subscribe', { channel: 'executions', token, snap_orders: true }),
        push('executions', {
          order_id: 'O1',
          cl_ord_id: 'c1',
          symbol,
          order_qty: 3,
          cum_cost: 0,
          order_type: 'stop-loss-limit',
          post_only: false,
          reduce_only: true,
          stop_price: 0,
          triggers: { price: -5, price_type: 'pct', actual_price: 95 },
          order_status: 'pending_new',
        }),
        push(
          'executions',
          { order_id: 'O1', exec_type: 'new', order_status: 'new' },
          {
            order_id: 'O1',
            exec_type: 'trade',
            exec_id: 'T1',
            last_qty: 1,
            cum_qty: 1,
            fees: [{ asset: 'USD', qty: 0.2 }],
          },
        ),
      ],
    },
    returns: [
      [
        {
          id: 'O1',
          clientOrderId: 'c1',
          status: 'open',
          type: 'limit',
          postOnly: false,
          reduceOnly: true,
          remaining: 3,
          triggerPrice: 95,
          stopLossPrice: 95,
          takeProfitPrice: undefined,
        },
      ],
      [{ id: 'O1', amount: 3, filled: 1, remaining: 2, reduceOnly: true }],
      [{ id: 'T1', order: 'O1', symbol, amount: 1, fee: { cost: 0.2, currency: 'USD' } }],
    ],
  },
  'an invalid session gets a new token, and so does one that has run out': {
    settings: { streaming: { keepAlive: 0 } },
    // The session error discards the first token, so the next call asks for another before
    // subscribing. Once 900 seconds have passed, the running subscription still delivers balances
    // without a new request, but cancelling needs a valid token and fetches the third. Balances
    // accumulate: the push for USD leaves the BTC total of 2 in place.
    call: async (exchange) => [
      await failureOf(exchange.watchBalance()),
      await exchange.watchBalance(),
      await exchange.watchBalance(),
      await exchange.cancelAllOrdersWs(),
    ],
    dialogue: tokens(token, 'second-token', 'third-token'),
    streams: {
      [closed]: [
        sends(1, 'subscribe', { channel: 'balances', token }),
        answer({ success: false, error: 'ESession:Invalid session' }),
        sends(2, 'subscribe', { channel: 'balances', token: 'second-token' }),
        { passes: 900_000 },
        push('balances', { asset: 'BTC', balance: 2 }),
        push('balances', { asset: 'USD', balance: 9 }),
        sends(3, 'cancel_all', { token: 'third-token' }),
        answer({ success: true, result: { count: 0 } }),
      ],
    },
    returns: [
      'AuthenticationError: ESession:Invalid session',
      { BTC: { total: 2 } },
      { total: { BTC: 2, USD: 9 } },
      { result: { count: 0 } },
    ],
  },
  'orders carry their one trigger or exit, and a change only what changes': {
    // The stop price 90.04 is sent as 90, adjusted to the precision of the market. A take-profit
    // attached to an order becomes its `conditional` part, whereas a stop-loss price turns the
    // order itself into a stop-loss. The edit leaves out the undefined amount, and its result
    // carries the order id O1, not the amendment id A1. The list of 51 ids is refused locally,
    // which is why request 6 directly follows request 5. A single cancellation still sends its id
    // in a list.
    call: async (exchange) => [
      await exchange.createOrderWs(symbol, 'market', 'sell', 1, undefined, { trailingPercent: 2 }),
      await exchange.createOrderWs(symbol, 'limit', 'sell', 1, 89, {
        stopLossPrice: 90.04,
        timeInForce: 'IOC',
        marginMode: 'cross',
        margin: true,
      }),
      await exchange.createOrderWs(symbol, 'limit', 'sell', 1, 100, {
        takeProfit: { triggerPrice: 80, price: 81 },
      }),
      await exchange.editOrderWs('O1', symbol, 'limit', 'sell', undefined, 88, { stopLossPrice: 89 }),
      await exchange.cancelOrdersWs(['O1', 'O2']),
      await failureOf(exchange.cancelOrdersWs(Array.from({ length: 51 }, (_, place) => `O${place}`))),
      await failureOf(exchange.cancelOrderWs('O1')),
    ],
    dialogue: tokens(token),
    streams: {
      [closed]: [
        sends(1, 'add_order', {
          ...order,
          order_type: 'trailing-stop',
          triggers: { price: 2, price_type: 'pct' },
        }),
        placed,
        sends(2, 'add_order', {
          ...order,
          order_type: 'stop-loss-limit',
          limit_price: 89,
          time_in_force: 'ioc',
          margin: true,
          triggers: { price: 90 },
        }),
        placed,
        sends(3, 'add_order', {
          ...order,
          order_type: 'limit',
          limit_price: 100,
          conditional: { order_type: 'take-profit-limit', trigger_price: 80, limit_price: 81 },
        }),
        placed,
        sends(4, 'amend_order', { order_id: 'O1', limit_price: 88, trigger_price: 89, token }),
        answer({ success: true, result: { amend_id: 'A1', order_id: 'O1' } }),
        sends(5, 'batch_cancel', { orders: ['O1', 'O2'], token }),
        answer({ success: true, result: { count: 1 } }),
        sends(6, 'cancel_order', { order_id: ['O1'], token }),
        answer({ success: false, error: 'EOrder:Unknown order' }),
      ],
    },
    returns: [
      { id: 'O1', symbol },
      { id: 'O1' },
      { id: 'O1' },
      { id: 'O1' },
      { result: { count: 1 } },
      'NotSupported: kraken cancelOrdersWs() does not support more than 50 orders at a time',
      'OrderNotFound: EOrder:Unknown order',
    ],
  },
  'the exchange would take a renamed coin for another one': {
    // The market is listed as LUNA2USD but known here as LUNA/USD. All four calls have to fail
    // before a connection or token is used, since the conversation is empty and no REST answer is
    // scripted.
    call: (exchange) =>
      Promise.all(
        [
          exchange.createOrderWs('LUNA/USD', 'market', 'sell', 10),
          exchange.watchTicker('LUNA/USD'),
          exchange.watchOHLCV('LUNA/USD'),
          exchange.watchOrders('LUNA/USD'),
        ].map(failureOf),
      ),
    streams: {},
    returns: Array.from({ length: 4 }, () => expect.stringMatching(/^NotSupported: .* LUNA\/USD over/)),
  },
  'an order of a renamed coin does not pass for one of another coin': {
    // The trades call starts first and is awaited later, so its subscription, with `snap_trades`,
    // also serves the orders call. A message naming LUNA/USD cannot be assigned to the renamed
    // coin, so the symbol stays undefined while id and amounts are kept. A user reference of 0
    // yields no client order id. `exchange.orders` is read after the trade has arrived and
    // therefore shows the fill of 1.
    call: async (exchange) => {
      const trades = exchange.watchMyTrades();
      return [(await exchange.watchOrders()).map((each) => ({ ...each })), await trades, exchange.orders];
    },
    dialogue: tokens(token),
    streams: {
      [closed]: [
        sends(1, 'subscribe', { channel: 'executions', token, snap_trades: true }),
        push('executions', {
          order_id: 'O1',
          order_userref: 0,
          symbol: 'LUNA/USD',
          order_qty: 3,
          order_status: 'new',
        }),
        push('executions', {
          order_id: 'O1',
          symbol: 'LUNA/USD',
          exec_type: 'trade',
          exec_id: 'T1',
          last_qty: 1,
          cum_qty: 1,
        }),
      ],
    },
    returns: [
      [{ id: 'O1', clientOrderId: undefined, symbol: undefined, status: 'open' }],
      [{ id: 'T1', order: 'O1', symbol: undefined }],
      [{ id: 'O1', amount: 3, filled: 1 }],
    ],
  },
  "an order on margin must not sell the user's own coins": {
    // `marginMode` alone is not passed on silently; the accepted order in the case on triggers
    // gives `margin: true` beside it.
    call: (exchange) =>
      exchange.createOrderWs(symbol, 'market', 'sell', 1, undefined, { marginMode: 'cross' }),
    streams: {},
    throws: new ArgumentsRequired(
      'kraken createOrderWs() requires the parameter margin for an order on margin',
    ),
  },
  'an empty symbol does not mean all markets': {
    // Called without a symbol, this method cancels everything, as the token case shows. A mere
    // truthiness test would treat the empty string the same way, so it has to be told apart from
    // an absent argument.
    call: (exchange) => exchange.cancelAllOrdersWs(''),
    streams: {},
    throws: new NotSupported(),
  },
  'what the socket would lose is refused': {
    // Parameter sets and expected words are paired by position, so a new set needs its word at the
    // same place. The fourth set is refused for the combination: a stop-loss attached to the order
    // cannot go with a stop-loss price of the order itself.
    call: (exchange) =>
      Promise.all(
        [
          { cost: 5 },
          { validate: true },
          { trailingAmount: 5 },
          { stopLoss: { triggerPrice: 1 }, stopLossPrice: 5 },
          { trailingLimitAmount: 5 },
          { leverage: 2 },
        ].map((params) => failureOf(exchange.createOrderWs(symbol, 'limit', 'buy', 1, 100, params))),
      ),
    streams: {},
    returns: [
      'cost',
      'validate',
      'trailingAmount',
      'stopLoss together',
      'trailingLimitAmount',
      'leverage',
    ].map((words) => expect.stringMatching(new RegExp(`^NotSupported: .*${words}`))),
  },
});
