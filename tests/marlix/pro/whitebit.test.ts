/*
 * Runs the watch methods of whitebit against scripted websocket frames and compares what the calls
 * give with expected records. A case pairs its calls with the frames of the connection in their
 * order: calls builds what the client has to send, push, confirmed and refused build what it gets,
 * and depth, latestTrades and order fill in the data. Requests are numbered through a whole case,
 * so one request more or fewer shifts the ids of all that follow. Private streams first fetch a
 * token over HTTP, and log in with it before they subscribe.
 */
import { expect } from 'vitest';
import type { Dict } from '../../../marlix/base/records.ts';
import { whitebit } from '../../../marlix/pro/whitebit.ts';
import { failureOf, inTurn, now, testStreams } from '../streamingHarness.ts';

/**
 * Public and private streams share this address, so a case with several connections separates them
 * by opens entries within one list, not by further keys.
 */
const url = 'wss://wss.whitebit.com/ws';
const credentials = { apiKey: 'key', secret: 'secret' };
const markets = [
  { id: 'BTC_USDT', symbol: 'BTC/USDT' },
  { id: 'ETH_USDT', symbol: 'ETH/USDT' },
  { id: 'BTC_PERP', symbol: 'BTC/USDT:USDT' },
];

/**
 * The id is the fixed time plus the turn, and the turns run on across the connections of a case. A
 * login uses up two of them: after authorize at turn 0, the first subscription has turn 2.
 */
const calls = (turn: number, method: string, ...params: unknown[]) => ({
  sends: { id: now + turn, method, params },
});
/**
 * A null id marks a frame that answers no request. The name gets its suffix here, so
 * push('market') arrives as market_update.
 */
const push = (name: string, ...params: unknown[]) => ({
  gets: { id: null, method: `${name}_update`, params },
});
/**
 * The id is copied from the request that is handed in, so the same entry can follow any call.
 */
const confirmed = { gets: ({ id }: Dict) => ({ id, result: { status: 'success' }, error: null }) };
const refused = (code: number) => ({ gets: ({ id }: Dict) => ({ id, result: null, error: { code } }) });
const depth = (isWhole: boolean, ...bids: string[]) => numberedDepth(isWhole, {}, ...bids);
/**
 * A bid is written as price and amount, so '100 1' becomes ['100', '1'], and an amount of 0
 * removes the level. The time is in seconds: 5.25 has to come out as 5250 milliseconds. The ids
 * are left out by depth, and are given where a case is about the sequence of changes.
 */
const numberedDepth = (isWhole: boolean, ids: Dict, ...bids: string[]) =>
  push('depth', isWhole, { timestamp: 5.25, ...ids, bids: bids.map((bid) => bid.split(' ')) }, 'BTC_USDT');
/**
 * Gives the levels in the notation that the frames are written in. The text is fixed once the call
 * resolves, whatever later frames do to the book.
 */
const bidsOf = async (call: Promise<Dict>) => (await call).bids.map((level: number[]) => level.join(' '));

const tokenRequest = 'POST /api/v4/profile/websocket_token';
const oneToken = { [tokenRequest]: { websocket_token: 'token' } };
/**
 * Goes before the first subscription of a private stream. The token here has to be the one that
 * oneToken hands out.
 */
const loggedIn = [calls(0, 'authorize', 'token', 'public'), confirmed];
/**
 * Each id serves as the time too, so a higher id is a later trade. The cases pass the ids newest
 * first, while the client returns them oldest first.
 */
const latestTrades = (...ids: number[]) =>
  ids.map((id) => ({ id, time: id, price: '10', amount: '2', type: 'buy' }));
/**
 * The fields come last and replace the defaults, which a case relies on when it sets another type,
 * side, amount or market.
 */
const order = (id: number, fields: Dict) => ({
  id,
  market: 'BTC_USDT',
  type: 1,
  side: 2,
  amount: '2',
  ...fields,
});

/** One more than the exchange takes on a connection, and another one. */
const traded = Array.from({ length: 102 }, (_, place) => `C${place}_USDT`);
/**
 * These fill the first connection; the two remaining markets, at 100 and 101, have to go to the
 * second.
 */
const firstTraded = traded.slice(0, 100);

// Expected records name just the fields that a case is about: trades from watchTrades are checked
// by id and cost in one case and by id alone in another.
testStreams(whitebit, credentials, markets, {
  'a book has a depth that is offered; it begins with a whole frame, and every further one replaces it': {
    // A limit of 12 is asked for as a depth of 20. The change that comes before any whole book is
    // passed over, so '1 1' appears nowhere. Then '100 0' removes the best bid and '98 3' is
    // added, and the last whole frame leaves nothing of the earlier levels. The calls without a
    // limit send no further subscription.
    call: async (exchange) => [
      await bidsOf(exchange.watchOrderBook('BTC/USDT', 12)),
      await bidsOf(exchange.watchOrderBook('BTC/USDT')),
      await exchange.watchOrderBook('BTC/USDT'),
    ],
    streams: {
      [url]: [
        calls(0, 'depth_subscribe', 'BTC_USDT', 20, '0', true),
        depth(false, '1 1'),
        depth(true, '100 1', '99 2'),
        depth(false, '100 0', '98 3'),
        depth(true, '90 1'),
      ],
    },
    returns: [['100 1', '99 2'], ['99 2', '98 3'], { bids: [[90, 1]], timestamp: 5250 }],
  },

  'a book that has missed a change begins anew; the first one may overlap with the whole book': {
    // The whole book stands at 403. The first change reaches back to 399 but ends at 403, and is
    // still applied. The next one starts at 403 and ends at 409, so the one after it should start
    // at 409; it starts at 411, and the call fails. The call after that subscribes again at turn 1
    // and takes the book at 413 as a new beginning.
    call: async (exchange) => {
      const next = () => bidsOf(exchange.watchOrderBook('BTC/USDT'));
      // The calls are awaited one after another, so that each takes the frame that follows the one
      // before.
      return [await next(), await next(), await next(), await failureOf(next()), await next()];
    },
    streams: {
      [url]: [
        calls(0, 'depth_subscribe', 'BTC_USDT', 10, '0', true),
        numberedDepth(true, { update_id: 403 }, '100 1'),
        numberedDepth(false, { update_id: 403, past_update_id: 399 }, '99 2'),
        numberedDepth(false, { update_id: 409, past_update_id: 403 }, '98 3'),
        numberedDepth(false, { update_id: 412, past_update_id: 411 }, '97 4'),
        calls(1, 'depth_subscribe', 'BTC_USDT', 10, '0', true),
        numberedDepth(true, { update_id: 413 }, '96 5'),
      ],
    },
    returns: [
      ['100 1'],
      ['100 1', '99 2'],
      ['100 1', '99 2', '98 3'],
      expect.stringMatching(/^ChecksumError/),
      ['96 5'],
    ],
  },

  'a new market is sent with those of its method, and its refusal concerns no other call': {
    // The second market_subscribe repeats BTC_USDT beside ETH_USDT, while trades_subscribe has a
    // list of its own. The refusal carries the id of turn 1, so watchTickers fails and the trades,
    // requested at turn 2, still arrive. Wrapping the refused call in failureOf keeps Promise.all
    // from rejecting.
    call: async (exchange) => [
      await exchange.watchTicker('BTC/USDT'),
      ...(await Promise.all([
        failureOf(exchange.watchTickers(['ETH/USDT'])),
        exchange.watchTrades('ETH/USDT'),
      ])),
    ],
    streams: {
      [url]: [
        calls(0, 'market_subscribe', 'BTC_USDT'),
        push('market', 'BTC_USDT', { last: '100' }),
        calls(1, 'market_subscribe', 'BTC_USDT', 'ETH_USDT'),
        calls(2, 'trades_subscribe', 'ETH_USDT'),
        { gets: { id: now + 1, error: { code: 1 } } },
        push('trades', 'ETH_USDT', [{ id: 7, time: 5, price: '10', amount: '2', type: 'buy' }]),
      ],
    },
    returns: [
      { symbol: 'BTC/USDT', last: 100 },
      expect.stringMatching(/^BadRequest/),
      [{ id: '7', cost: 20 }],
    ],
  },

  'trades that come again with each subscription are told once, also those that the list has dropped': {
    // With a limit of 2, trades 101, 100 and 99 leave 100 and 101 in the list. Subscribing to
    // ETH_USDT brings the same three again. None may be told twice, not even 99, which a
    // comparison with the kept list alone would take for new. So the third call waits for 102.
    call: async (exchange) => [
      await exchange.watchTrades('BTC/USDT'),
      await exchange.watchTrades('ETH/USDT'),
      await exchange.watchTrades('BTC/USDT'),
    ],
    settings: { options: { tradesLimit: 2 } },
    streams: {
      [url]: [
        calls(0, 'trades_subscribe', 'BTC_USDT'),
        push('trades', 'BTC_USDT', latestTrades(101, 100, 99)),
        calls(1, 'trades_subscribe', 'BTC_USDT', 'ETH_USDT'),
        push('trades', 'BTC_USDT', latestTrades(101, 100, 99)),
        push('trades', 'ETH_USDT', latestTrades(7)),
        push('trades', 'BTC_USDT', latestTrades(102)),
      ],
    },
    returns: [[{ id: '100' }, { id: '101' }], [{ id: '7' }], [{ id: '102' }]],
  },

  'the trades of more than 100 markets have a further connection, and leave the first one as it is': {
    // The 102 markets replace those given above and have to be set before the first watch, which
    // looks up its symbol by id.
    call: async (exchange) => {
      // Cutting five characters removes '_USDT', so C7_USDT has the base C7.
      exchange.setMarkets(
        traded.map((id) => exchange.buildMarket({ id, baseId: id.slice(0, -5), quoteId: 'USDT', info: {} })),
      );
      const watch = async (id: string) => (await exchange.watchTrades(exchange.safeSymbol(id)))[0]!.id;
      // All the calls start before any trade arrives, so each subscription lists the markets so
      // far: one at turn 0, a hundred at turn 99.
      const first = await Promise.all(firstTraded.map(watch));
      // These calls run in order. Market 100 opens the second connection and is alone in its
      // subscription; market 101 joins it there, and no frame repeats the first hundred.
      return [first.length, await watch(traded[100]!), await watch(traded[101]!)];
    },
    streams: {
      [url]: [
        ...firstTraded.map((_, turn) => calls(turn, 'trades_subscribe', ...traded.slice(0, turn + 1))),
        ...firstTraded.map((id) => push('trades', id, latestTrades(1))),
        { opens: {} },
        calls(100, 'trades_subscribe', traded[100]),
        push('trades', traded[100], latestTrades(2)),
        calls(101, 'trades_subscribe', traded[100], traded[101]),
        push('trades', traded[101], latestTrades(3)),
      ],
    },
    returns: [100, '2', '3'],
  },

  'a book keeps no more levels than were ordered, for those that fall below are not removed': {
    // With a depth of 1, the bid at 101 pushes out the one at 100. When 101 is removed, 99 has to
    // be the best; had 100 been kept, it would stand on top though the frames no longer speak of
    // it.
    call: async (exchange) => {
      const bids = [];
      for (let frame = 0; frame < 3; frame++) bids.push(await bidsOf(exchange.watchOrderBook('BTC/USDT', 1)));
      return bids;
    },
    streams: {
      [url]: [
        calls(0, 'depth_subscribe', 'BTC_USDT', 1, '0', true),
        depth(true, '100 1'),
        depth(false, '101 2'),
        depth(false, '101 0', '99 3'),
      ],
    },
    returns: [['100 1'], ['101 2'], ['99 3']],
  },

  'candles of each market and timeframe have a connection of their own, on which they go on': {
    // The timeframe 3m is refused before anything is sent. Others are asked for in seconds, 1h as
    // 3600. A candle comes as time, open, close, high, low and volume, so 1, 2, 4, 0.5, 9 is
    // returned as 1, 4, 0.5, 2, 9, and its time in milliseconds.
    call: async (exchange) => [
      await failureOf(exchange.watchOHLCV('BTC/USDT', '3m')),
      await exchange.watchOHLCV('BTC/USDT', '1h'),
      await exchange.watchOHLCV('BTC/USDT', '1m'),
      await exchange.watchOHLCV('ETH/USDT', '1h'),
    ],
    streams: {
      [url]: [
        { opens: {} },
        calls(0, 'candles_subscribe', 'BTC_USDT', 3600),
        push('candles', [3600, '1', '2', '4', '0.5', '9', '18', 'BTC_USDT']),
        { opens: {} },
        calls(1, 'candles_subscribe', 'BTC_USDT', 60),
        push('candles', [60, '2', '2', '4', '0.5', '9', '18', 'BTC_USDT']),
        { opens: {} },
        calls(2, 'candles_subscribe', 'ETH_USDT', 3600),
        push('candles', [3600, '3', '2', '4', '0.5', '9', '18', 'ETH_USDT']),
      ],
    },
    returns: [
      expect.stringMatching(/^BadRequest/),
      [[3_600_000, 1, 4, 0.5, 2, 9]],
      [[60_000, 2, 4, 0.5, 2, 9]],
      [[3_600_000, 3, 4, 0.5, 2, 9]],
    ],
  },

  'any error in answer to the login refuses it, and the next call gets a new token': {
    // The refusal also discards the token: the second call fetches another, logs in with it at
    // turn 2 and subscribes at turn 4. Here the markets are one nested list. The deal is read by
    // position; 5.5 seconds become 5500, and 100 times 2 gives the cost of 200.
    call: async (exchange) => [
      await failureOf(exchange.watchMyTrades('BTC/USDT')),
      await exchange.watchMyTrades('BTC/USDT'),
    ],
    dialogue: { [tokenRequest]: inTurn({ websocket_token: 'first' }, { websocket_token: 'second' }) },
    streams: {
      [url]: [
        calls(0, 'authorize', 'first', 'public'),
        refused(1),
        calls(2, 'authorize', 'second', 'public'),
        confirmed,
        calls(4, 'deals_subscribe', ['BTC_USDT']),
        push('deals', 9, 5.5, 'BTC_USDT', 1, '100', '2', '0.2', '', 2, 2, 'BTC'),
      ],
    },
    returns: [
      expect.stringMatching(/^AuthenticationError/),
      [
        {
          id: '9',
          order: '1',
          side: 'buy',
          takerOrMaker: 'taker',
          timestamp: 5500,
          cost: 200,
          fee: { cost: 0.2, currency: 'BTC' },
        },
      ],
    ],
  },

  'the event, what is left and the word of a cancel tell the status of an order': {
    // With event 3, nothing left means closed and 0.5 left of 2 means canceled with 1.5 filled.
    // The market order of 300 is given in the quote currency, so its amount is taken from
    // deal_stock, 3, and nothing remains although left is 1. A status that begins with CANCELED
    // also makes a market order canceled. A client id of '0' counts as none.
    call: async (exchange) => {
      const orders = [];
      // Collects by number of orders, since a call returns a list. Executed orders are expected
      // here too, although the one subscription names ordersPending.
      while (orders.length < 7) orders.push(...(await exchange.watchOrders('BTC/USDT')));
      return orders;
    },
    dialogue: oneToken,
    streams: {
      [url]: [
        ...loggedIn,
        calls(2, 'ordersPending_subscribe', 'BTC_USDT'),
        push('ordersPending', 1, order(1, { left: '2', client_order_id: '0' })),
        push('ordersPending', 3, order(2, { left: '0', side: 1 })),
        push('ordersPending', 3, order(3, { left: '0.5' })),
        push('ordersExecuted', 3, order(4, { type: 2, amount: '300', left: '1', deal_stock: '3' })),
        push('ordersPending', 3, order(5, { type: 4, left: '2', deal_stock: '0' })),
        push('ordersPending', 3, order(6, { type: 8, left: '0', deal_stock: '2', status: 'FILLED' })),
        push(
          'ordersPending',
          3,
          order(7, { type: 2, left: '1', deal_stock: '1', status: 'CANCELED_TAKER_BAND' }),
        ),
      ],
    },
    returns: [
      { status: 'open', side: 'buy', type: 'limit', clientOrderId: undefined },
      { status: 'closed', side: 'sell', filled: 2 },
      { status: 'canceled', filled: 1.5 },
      { status: 'closed', type: 'market', amount: 3, remaining: 0 },
      { status: 'canceled', type: 'market' },
      { status: 'closed', type: 'market' },
      { status: 'canceled', type: 'market', filled: 1 },
    ],
  },

  'on swaps, that of a market order too, whose amount is in coins': {
    // On a swap the amount of 2 is kept as it is, with 1.5 filled and 0.5 remaining, where a spot
    // market order takes it from deal_stock.
    call: (exchange) => exchange.watchOrders('BTC/USDT:USDT'),
    dialogue: oneToken,
    streams: {
      [url]: [
        ...loggedIn,
        calls(2, 'ordersPending_subscribe', 'BTC_PERP'),
        push('ordersPending', 3, order(1, { market: 'BTC_PERP', type: 8, left: '0.5', deal_stock: '1.5' })),
      ],
    },
    returns: [{ status: 'canceled', type: 'market', amount: 2, filled: 1.5, remaining: 0.5 }],
  },

  'a balance frame applies all its currencies, to its own account': {
    // Both accounts are asked for at once and share one login. Spot sends one object with the
    // coins as keys, where BTC is 1 available plus 2 frozen, 3 in total; margin sends one
    // parameter for each coin, and all of them have to be read. As entries, the totals would also
    // show a coin too many.
    call: (exchange) =>
      Promise.all(
        ['spot', 'margin'].map(async (type) => Object.entries((await exchange.watchBalance({ type })).total)),
      ),
    dialogue: oneToken,
    streams: {
      [url]: [
        ...loggedIn,
        calls(2, 'balanceSpot_subscribe', 'BTC', 'ETH', 'USDT'),
        calls(3, 'balanceMargin_subscribe', 'BTC', 'ETH', 'USDT'),
        push('balanceSpot', { BTC: { available: '1', freeze: '2' }, ETH: { available: '4', freeze: '0' } }),
        push('balanceMargin', { a: 'BTC', B: '7', b: '0' }, { a: 'USDT', B: '70', b: '0' }),
      ],
    },
    returns: [Object.entries({ BTC: 3, ETH: 4 }), Object.entries({ BTC: 7, USDT: 70 })],
  },

  'an account that is not streamed is not replaced by another': {
    // In the last pair the account decides and not the type, for margin alone is streamed. No
    // frames are listed, as each call has to fail before it connects.
    call: (exchange) =>
      Promise.all(
        [{ type: 'funding' }, { account: 'main' }, { type: 'margin', account: 'trade' }].map((params) =>
          failureOf(exchange.watchBalance(params)),
        ),
      ),
    streams: {},
    returns: Array(3).fill(expect.stringMatching(/^NotSupported/)),
  },
});
