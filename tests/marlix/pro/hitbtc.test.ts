/*
 * Exercises the hitbtc client, and bequant at the end, over scripted public and trading
 * connections. Public calls subscribe to channels whose names carry depth, speed or timeframe;
 * private ones log in first on the trading connection, then either subscribe to reports and
 * balances or send requests that are answered by id. The builders produce both directions, and
 * `answer` and `refusal` copy the id from the message sent. A refused login or request must leave
 * the connection usable, so later steps often continue on the same one.
 */
import { createHmac } from 'node:crypto';
import { expect } from 'vitest';
import type { Dict } from '../../../marlix/base/records.ts';
import { bequant } from '../../../marlix/pro/bequant.ts';
import { hitbtc } from '../../../marlix/pro/hitbtc/index.ts';
import { failureOf, now, testStreams } from '../streamingHarness.ts';

const market = 'wss://api.hitbtc.com/api/3/ws/public';
const trading = 'wss://api.hitbtc.com/api/3/ws/trading';
const credentials = { apiKey: 'key', secret: 'secret' };
const [btc, eth, swap] = ['BTC/USDT', 'ETH/USDT', 'BTC/USDT:USDT'];
const markets = [
  { id: 'BTCUSDT', symbol: btc },
  { id: 'ETHUSDT', symbol: eth },
  { id: 'BTCUSDT_PERP', symbol: swap },
];

/**
 * Subscriptions carry numeric ids and trading requests textual ones, as `asks` expects; the two
 * matchers are not interchangeable.
 */
const id = expect.any(Number);
/**
 * `more` is spread last, so it can add a field beside `params`, as the trades do with their limit,
 * or replace `params` whole, as the weekly candles do.
 */
const subscribes = (ch: string, symbol = 'BTCUSDT', more: Dict = {}) => ({
  sends: { method: 'subscribe', id, ch, params: { symbols: [symbol] }, ...more },
});
/**
 * The channel reads 'orderbook/full' whatever was subscribed, so in the case with a depth it does
 * not repeat the subscribed name. What a frame means lies in `kind`: 'snapshot' starts a book,
 * 'update' changes it, 'data' is a whole one.
 */
const book = (kind: string, s: number, ...bids: string[]) => ({
  gets: {
    ch: 'orderbook/full',
    [kind]: { BTCUSDT: { t: 5, s, a: [], b: bids.map((bid) => bid.split(' ')) } },
  },
});
/**
 * Turning the levels into text at once keeps a result as it was, even if a later frame changes the
 * same book in place.
 */
const bidsOf = async (call: Promise<Dict>) => (await call).bids.map((level: number[]) => level.join(' '));
const candle = (ch: string, t: number) => ({
  gets: { ch, update: { BTCUSDT: [{ t, o: '1', h: '4', l: '1', c: '2', v: '9' }] } },
});

/**
 * The signature covers the timestamp alone, written as decimal text, and the login must send that
 * same number.
 */
const signature = createHmac('sha256', 'secret').update(String(now)).digest('hex');
/**
 * The login has no id, and its success comes back without one, so that answer has to be recognised
 * by other means than those of the requests.
 */
const login = {
  sends: { method: 'login', params: { type: 'HS256', api_key: 'key', timestamp: now, signature } },
};
const loggedIn = [login, { gets: { result: true } }];
const asks = (method: string, params: Dict) => ({ sends: { method, params, id: expect.any(String) } });
const answer = (result: unknown) => ({ gets: (sent: Dict) => ({ id: sent.id, result }) });
/**
 * The code picks the error class: 1002 becomes AuthenticationError, 2001 BadSymbol and 20002
 * OrderNotFound. The message is the exchange's id followed by the description.
 */
const refusal = (code: number, description: string) => ({
  gets: (sent: Dict) => ({ id: sent.id, error: { code, description } }),
});
/**
 * The results carry the client_order_id as the order's id, never this 99; cancels name an order by
 * the same value.
 */
const report = (client_order_id: string, more: Dict = {}) => ({
  id: 99,
  client_order_id,
  symbol: 'BTCUSDT',
  side: 'buy',
  status: 'new',
  quantity: '3',
  ...more,
});
/**
 * One unit is reserved throughout, so a total is one more than the available amount: '5' gives 6.
 */
const balance = (method: string, currency: string, available: string) => ({
  gets: { method, params: [{ currency, available, reserved: '1' }] },
});
const purchase = { type: 'limit', side: 'buy', quantity: '3', price: '100' };

testStreams(hitbtc, credentials, markets, {
  'a book begins with its snapshot, and carries the sequence number of its last change': {
    // The update numbered 1 precedes the snapshot and is ignored, otherwise bid 1 would appear.
    // The later update jumps from 2 to 7 and is still applied; 7 becomes the nonce.
    call: async (exchange) => [
      await bidsOf(exchange.watchOrderBook(btc)),
      await exchange.watchOrderBook(btc),
    ],
    streams: {
      [market]: [
        subscribes('orderbook/full'),
        book('update', 1, '1 1'),
        book('snapshot', 2, '100 1', '99 2'),
        book('update', 7, '100 0'),
      ],
    },
    returns: [['100 1', '99 2'], { bids: [[99, 2]], nonce: 7, timestamp: 5 }],
  },

  'each frame of a channel with a depth is the whole book, and the limit cuts it': {
    settings: { options: { watchOrderBook: { method: 'orderbook/{depth}/{speed}' } } },
    // The placeholders are filled with the defaults D20 and 100ms. The limit of 1 shortens what
    // the first caller gets but does not change the channel, so the second caller joins it and
    // sees both levels of the new frame, with 100 and 99 gone.
    call: async (exchange) => [
      await bidsOf(exchange.watchOrderBook(btc, 1)),
      await bidsOf(exchange.watchOrderBook(btc)),
    ],
    streams: {
      [market]: [
        subscribes('orderbook/D20/100ms'),
        book('data', 1, '100 1', '99 2'),
        book('data', 2, '98 1', '97 2'),
      ],
    },
    returns: [['100 1'], ['98 1', '97 2']],
  },

  'a refused subscription fails its own caller alone': {
    // Both subscriptions are out before anything is answered. The refusal bears the id of the
    // later one, so the book call fails and the trades call keeps waiting. Its trades come newest
    // first and are returned by time, 1 before 2.
    call: (exchange) =>
      Promise.all([
        exchange.watchTrades(btc, undefined, 5),
        failureOf(
          exchange.watchOrderBook(btc, undefined, { method: 'orderbook/{depth}/{speed}/batch', depth: 5 }),
        ),
      ]),
    streams: {
      [market]: [
        subscribes('trades', 'BTCUSDT', { limit: 5 }),
        subscribes('orderbook/D5/100ms/batch'),
        refusal(2001, 'No such symbol'),
        { gets: { ch: 'trades', snapshot: { BTCUSDT: [2, 1].map((t) => ({ t, i: t, p: '100', q: '2' })) } } },
      ],
    },
    returns: [[{ id: '1', symbol: btc, cost: 200 }, { id: '2' }], 'BadSymbol: hitbtc No such symbol'],
  },

  'a batch channel is subscribed for each new symbol, and "*" stands for all': {
    settings: { options: { watchTicker: { method: 'ticker/{speed}/batch' } } },
    // BTC is already subscribed when both tickers are asked for, so ETH alone is added, and the
    // result holds just what its frame brought. Another speed is another channel and needs a
    // subscription of its own; '*' there covers spot and perpetual in one frame.
    call: async (exchange) => [
      await exchange.watchTicker(btc),
      await exchange.watchTickers([btc, eth]),
      await exchange.watchTickers(undefined, { speed: '3s' }),
      await exchange.watchBidsAsks([btc]),
    ],
    streams: {
      [market]: [
        subscribes('ticker/1s/batch'),
        { gets: { ch: 'ticker/1s/batch', data: { BTCUSDT: { t: 5, c: '100', v: '2', q: '190' } } } },
        subscribes('ticker/1s/batch', 'ETHUSDT'),
        { gets: { ch: 'ticker/1s/batch', data: { ETHUSDT: { c: '10' } } } },
        subscribes('ticker/3s/batch', '*'),
        { gets: { ch: 'ticker/3s/batch', data: { BTCUSDT: { c: '101' }, BTCUSDT_PERP: { c: '102' } } } },
        subscribes('orderbook/top/100ms'),
        { gets: { ch: 'orderbook/top/100ms', data: { BTCUSDT: { a: '101', A: '1', b: '99', B: '2' } } } },
      ],
    },
    returns: [
      { timestamp: 5, last: 100, baseVolume: 2, quoteVolume: 190 },
      { [eth]: { last: 10 } },
      { [btc]: { last: 101 }, [swap]: { last: 102 } },
      { [btc]: { ask: 101, askVolume: 1, bid: 99, bidVolume: 2 } },
    ],
  },

  'each timeframe has its own candles': {
    // '1w' is the channel D7, and the default timeframe is M1. The weekly frame arrives first, so
    // callers served in the order of their calls would get each other's candles.
    call: (exchange) => Promise.all([exchange.watchOHLCV(btc), exchange.watchOHLCV(btc, '1w', undefined, 5)]),
    streams: {
      [market]: [
        subscribes('candles/M1'),
        subscribes('candles/D7', 'BTCUSDT', { params: { symbols: ['BTCUSDT'], limit: 5 } }),
        candle('candles/D7', 7),
        candle('candles/M1', 1),
      ],
    },
    returns: [[[1, 1, 4, 1, 2, 9]], [[7, 1, 4, 1, 2, 9]]],
  },

  'a refused login is tried again; reports wake their symbol, and the accounts keep their balances apart': {
    // The refusal fails the first call, and the second logs in again on the same connection. The
    // report on ETH must not show up in the orders of BTC. Futures hold 10 USDT and spot 6: the
    // last spot push adds BTC to the 6, which shows that the futures amount did not overwrite it.
    call: async (exchange) => [
      await failureOf(exchange.watchOrders(btc)),
      await exchange.watchOrders(btc),
      (await exchange.watchBalance()).total,
      await exchange.watchBalance({ type: 'swap' }).then(({ total }) => Object.entries(total)),
      (await exchange.watchBalance()).total,
    ],
    streams: {
      [trading]: [
        login,
        refusal(1002, 'Authorization failed'),
        ...loggedIn,
        { sends: { method: 'spot_subscribe', params: {}, id } },
        { gets: { method: 'spot_orders', params: [report('a'), report('b', { symbol: 'ETHUSDT' })] } },
        { sends: { method: 'spot_balance_subscribe', params: { mode: 'batches' }, id } },
        balance('spot_balance', 'USDT', '5'),
        { sends: { method: 'futures_balance_subscribe', params: { mode: 'batches' }, id } },
        balance('futures_balance', 'USDT', '9'),
        balance('spot_balance', 'BTC', '2'),
      ],
    },
    returns: [
      'AuthenticationError: hitbtc Authorization failed',
      [{ id: 'a', status: 'open' }],
      { USDT: 6 },
      [['USDT', 10]],
      { USDT: 6, BTC: 3 },
    ],
  },

  'orders of one millisecond get their own answers, and the last fill does not price an order': {
    // Both orders leave before either is answered, and the second is answered first, so ids
    // derived from the clock alone would clash and mix them up. A margin mode turns the spot order
    // into 'margin_new_order'; the futures order carries 'cross' without being asked.
    call: (exchange) =>
      Promise.all([
        exchange.createOrderWs(btc, 'limit', 'buy', 3, 100, { marginMode: 'cross', clientOrderId: 'a' }),
        exchange.createOrderWs(swap, 'limit', 'buy', 3, 100),
      ]),
    streams: {
      [trading]: [
        ...loggedIn,
        asks('margin_new_order', {
          ...purchase,
          client_order_id: 'a',
          symbol: 'BTCUSDT',
          margin_mode: 'cross',
        }),
        asks('futures_new_order', { ...purchase, symbol: 'BTCUSDT_PERP', margin_mode: 'cross' }),
        answer(report('b', { symbol: 'BTCUSDT_PERP' })),
        {
          // This answers the earlier request, hence the id of `first`. The order's cost is 3 * 100
          // = 300 from the cumulative quantity; the trade fields describe the last fill alone, an
          // amount of 1, and would give 100.
          gets: (_last: Dict, first: Dict) => ({
            id: first.id,
            result: report('a', {
              price: '100',
              status: 'filled',
              quantity_cumulative: '3',
              trade_id: 7,
              trade_quantity: '1',
              trade_price: '100',
              trade_fee: '0.1',
              trade_taker: false,
            }),
          }),
        },
      ],
    },
    returns: [
      {
        id: 'a',
        side: 'buy',
        filled: 3,
        cost: 300,
        trades: [{ id: '7', order: 'a', amount: 1, takerOrMaker: 'maker', fee: { cost: 0.1 } }],
      },
      { id: 'b', symbol: swap },
    ],
  },

  'a request that is refused for want of a login fails, and the next logs in again; cancels need proof': {
    // The refused cancel is not repeated behind the caller's back; it fails, and the next request
    // logs in first. The cancelled order still says status 'new', so `report_type` has to decide.
    // An empty list is a valid answer to cancelling everything, whereas `false` proves nothing and
    // is an error. Open orders are filtered by symbol on arrival, which drops 'c'.
    call: async (exchange) => [
      await failureOf(exchange.cancelOrderWs('a')),
      await exchange.cancelOrderWs('a', btc),
      await exchange.cancelAllOrdersWs(undefined, { type: 'swap' }),
      await failureOf(exchange.cancelAllOrdersWs()),
      await exchange.fetchOpenOrdersWs(btc),
    ],
    streams: {
      [trading]: [
        ...loggedIn,
        asks('spot_cancel_order', { client_order_id: 'a' }),
        refusal(1002, 'Authorization is required'),
        ...loggedIn,
        asks('spot_cancel_order', { client_order_id: 'a' }),
        answer(report('a', { report_type: 'canceled' })),
        asks('futures_cancel_orders', {}),
        answer([]),
        asks('spot_cancel_orders', {}),
        answer(false),
        asks('spot_get_orders', { symbol: 'BTCUSDT' }),
        answer([report('b'), report('c', { symbol: 'ETHUSDT' })]),
      ],
    },
    returns: [
      'AuthenticationError: hitbtc Authorization is required',
      { id: 'a', status: 'canceled', info: { status: 'new' } },
      [],
      expect.stringMatching(/^BadResponse/),
      [{ id: 'b' }],
    ],
  },

  'nothing is sent that would hit other markets or another account': {
    // The requests to cancel everything carry no symbol here, so naming BTC would reach other
    // markets as well. Unsupported account types must not fall back to spot or futures either. The
    // empty `streams` requires that the five calls fail before connecting.
    call: (exchange) =>
      Promise.all(
        [
          exchange.cancelAllOrdersWs(btc),
          exchange.cancelAllOrdersWs(undefined, { type: 'margin' }),
          exchange.cancelAllOrdersWs(undefined, { type: 'future' }),
          exchange.createOrderWs(btc, 'limit', 'buy', 3, 100, { type: 'future', marginMode: 'cross' }),
          exchange.watchBalance({ type: 'margin' }),
        ].map(failureOf),
      ),
    streams: {},
    returns: Array(5).fill(expect.stringMatching(/^NotSupported/)),
  },
});

// The same credentials, markets and builders serve here, as the messages are identical; the host
// and the name at the start of an error differ.
testStreams(bequant, credentials, markets, {
  'it has its own host': {
    call: (exchange) => failureOf(exchange.cancelOrderWs('a')),
    streams: {
      'wss://api.bequant.io/api/3/ws/trading': [
        ...loggedIn,
        asks('spot_cancel_order', { client_order_id: 'a' }),
        refusal(20002, 'Order not found'),
      ],
    },
    returns: 'OrderNotFound: bequant Order not found',
  },
});
