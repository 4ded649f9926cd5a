/*
 * Runs the xt client against scripted frames for spot and contracts, which have separate addresses
 * for market data and for the account. A case lists the frames of each connection: asks builds a
 * request that the client must send, confirmed and push what comes back. The account streams need
 * a token or a listen key, which dialogue answers over HTTP. Request ids are counted across the
 * connections of a case, so its calls have to run in the listed order. The books are summed up
 * with their nonce, to show which update they stand at.
 */
import { expect } from 'vitest';
import type { Dict } from '../../../marlix/base/records.ts';
import { xt } from '../../../marlix/pro/xt.ts';
import { failureOf, inTurn, now, testStreams } from '../streamingHarness.ts';

/**
 * The pairs have the same ids on spot and contracts, so the address a frame comes from is what
 * tells them apart.
 */
const urls = {
  spot: 'wss://stream.xt.com/public',
  spotAccount: 'wss://stream.xt.com/private',
  contract: 'wss://fstream.xt.com/ws/market',
  contractAccount: 'wss://fstream.xt.com/ws/user',
};
const [spot, swap] = ['BTC/USDT', 'BTC/USDT:USDT'];
const s = 'btc_usdt';
/**
 * The first two share an id, and eth_usdt is listed for spot only. Contract frames for eth_usdt
 * thus speak of a market that the list lacks.
 */
const markets = [
  { id: s, symbol: spot },
  { id: s, symbol: swap },
  { id: 'eth_usdt', symbol: 'ETH/USDT' },
];

/** The ids count on from the time, which stands still here. */
const asks = (method: string, count: number, name: string, more: Dict = {}) => ({
  sends: { method, id: `${now + count}${name}`, params: [name], ...more },
});
/**
 * Repeats the id of the request, with the code 0 for success; another code makes it a refusal.
 */
const confirmed = { gets: ({ id }: Dict) => ({ id, code: 0, msg: 'success' }) };
/**
 * The topic is the event up to the @, so depth@btc_usdt has the topic depth, and an event without
 * an @ is its own topic.
 */
const push = (event: string, data: unknown) => ({ gets: { topic: event.split('@')[0], event, data } });

const updates = `depth_update@${s}`;
/**
 * i numbers the update, and the bid is its one change. The event can be replaced, for the stream
 * of whole books has another name.
 */
const update = (i: number, price: string, amount = '1', event = updates) =>
  push(event, { s, i, b: [[price, amount]] });
/**
 * The snapshot has a single bid, 100 with an amount of 1, and contains all updates up to
 * lastUpdateId.
 */
const depth = (lastUpdateId: number) => ({ result: { lastUpdateId, bids: [['100', '1']], asks: [] } });
/**
 * Gives for example '100,1 at 13', so that a book with the right levels at the wrong update fails
 * too.
 */
const summaryOf = async (call: Promise<Dict>) =>
  call.then(({ bids, nonce }) => `${bids.join(' ')} at ${nonce}`);

/**
 * Each token is one answer, given in turn, so a case that passes two of them expects the token to
 * be fetched twice.
 */
const spotToken = (...tokens: string[]) => ({
  'POST /v4/ws-token': inTurn(...tokens.map((accessToken) => ({ result: { accessToken } }))),
});
const listenKey = { 'GET /future/user/v1/user/listen-key': { result: 'the-key' } };

testStreams(xt, { apiKey: 'key', secret: 'secret' }, markets, {
  'a snapshot that is too old is fetched again, updates that it holds are passed over, and a gap ends the book':
    {
      settings: { options: { watchOrderBook: { snapshotDelay: 1 } } },
      // The first waiting update is 10, so a snapshot at 8 would lack 9 and is fetched again. The
      // one at 13 already holds 10 to 12, whose bids therefore do not appear. Update 14 follows
      // and sets 100 to 5. The next one covers 16 to 17, so 15 is missing and the call fails.
      call: async (exchange) => [
        await summaryOf(exchange.watchOrderBook(spot)),
        await summaryOf(exchange.watchOrderBook(spot)),
        await failureOf(exchange.watchOrderBook(spot)),
      ],
      dialogue: { [`GET /v4/public/depth?limit=500&symbol=${s}`]: inTurn(depth(8), depth(13)) },
      streams: {
        [urls.spot]: [
          asks('subscribe', 0, updates),
          update(10, '90'),
          update(11, '91'),
          { after: 'GET /v4/public/depth*' },
          { after: 'GET /v4/public/depth*' },
          update(12, '92'),
          update(14, '100', '5'),
          push(updates, { s, fi: 16, i: 17, b: [['101', '1']] }),
        ],
      },
      returns: ['100,1 at 13', '100,5 at 14', expect.stringMatching(/^ChecksumError/)],
    },
  'a book with levels is whole in each frame, which does not name them, and ends as it was subscribed': {
    // The subscription names the 20 levels, but the frames come without them and still have to
    // find the book. The second frame replaces the first, so 99 is gone. Unwatching is not told
    // the levels, and has to send the topic as it was subscribed.
    call: async (exchange) => [
      await summaryOf(exchange.watchOrderBook(spot, undefined, { levels: 20 })),
      await summaryOf(exchange.watchOrderBook(spot, undefined, { levels: 20 })),
      await exchange.unWatchOrderBook(spot),
    ],
    streams: {
      [urls.spot]: [
        asks('subscribe', 0, `depth@${s},20`),
        update(10, '99', '1', `depth@${s}`),
        update(11, '98', '1', `depth@${s}`),
        asks('unsubscribe', 1, `depth@${s},20`),
        confirmed,
      ],
    },
    returns: ['99,1 at 10', '98,1 at 11', true],
  },
  'a connection that answers no ping has ended': {
    // A ping goes out after each 20 seconds. Three remain unanswered, and when another 20 seconds
    // have passed, 80 in all, the call fails.
    call: (exchange) => failureOf(exchange.watchTrades(spot)),
    streams: {
      [urls.spot]: [
        asks('subscribe', 0, `trade@${s}`),
        ...Array.from({ length: 3 }, () => [{ passes: 20_000 }, { sends: 'ping' }]).flat(),
        { passes: 20_000 },
      ],
    },
    returns: expect.stringMatching(/^RequestTimeout/),
  },
  'the connection tells the kind of a market, whatever keys its records have; a refusal is tried again': {
    // The refusal fails one call, and the next sends the same topic under a new id. Contract
    // trades have the amount in a and the side in m, spot trades have q and b, and the symbol
    // follows from the connection, even with an id in capitals. Of the two tickers, eth_usdt is
    // left out, as it is no listed swap. Spot and swap together are refused without a request, so
    // the ids go on with 4.
    call: async (exchange) => [
      await failureOf(exchange.watchTrades(swap)),
      await exchange.watchTrades(swap),
      await exchange.watchTicker(swap, { method: 'agg_ticker' }),
      await exchange.watchTickers(undefined, { type: 'swap' }).then(Object.keys),
      await failureOf(exchange.watchTickers([spot, swap])),
      await exchange.watchOHLCV(spot, '5m'),
      await exchange.watchTrades(spot),
    ],
    streams: {
      [urls.contract]: [
        asks('SUBSCRIBE', 0, `trade@${s}`),
        { gets: ({ id }: Dict) => ({ id, code: 1, msg: 'failure' }) },
        asks('SUBSCRIBE', 1, `trade@${s}`),
        push(`trade@${s}`, { s: 'BTC_USDT', i: 4, p: '100', a: '2', m: 'BID' }),
        asks('SUBSCRIBE', 2, `agg_ticker@${s}`),
        push(`agg_ticker@${s}`, { s, c: '100', aq: '1' }),
        asks('SUBSCRIBE', 3, 'tickers'),
        push('tickers', [{ s }, { s: 'eth_usdt' }]),
      ],
      [urls.spot]: [
        asks('subscribe', 4, `kline@${s},5m`),
        push(`kline@${s},5m`, { s, i: '5m', t: now, o: '1', h: '4', l: '1', c: '2', a: '9' }),
        asks('subscribe', 5, `trade@${s}`),
        push(`trade@${s}`, { s, i: 6, oi: 7, t: now, p: '100', q: '1', b: true }),
      ],
    },
    returns: [
      expect.stringMatching(/^ExchangeError.*failure/),
      [{ id: '4', symbol: swap, side: 'buy', amount: 2 }],
      { symbol: swap, last: 100 },
      [swap],
      expect.stringMatching(/^BadRequest/),
      [[now, 1, 4, 1, 2, 9]],
      [{ id: '6', side: 'sell', takerOrMaker: 'taker' }],
    ],
  },
  'a token that has run out ends its connection, and the next one gets a new token': {
    // The frame about the token has no id, so it concerns the whole connection and not one
    // request. The next call fetches the second token, which the trades then use as well. The
    // order of eth_usdt is passed over by a call for another market. Of 3 ordered 1 is filled, so
    // 2 remain.
    call: async (exchange) => [
      await failureOf(exchange.watchOrders(spot)),
      await exchange.watchOrders(spot),
      await exchange.watchMyTrades(),
    ],
    dialogue: spotToken('first', 'second'),
    streams: {
      [urls.spotAccount]: [
        asks('subscribe', 0, 'order', { listenKey: 'first' }),
        { gets: { code: 2, msg: 'token expire' } },
        asks('subscribe', 1, 'order', { listenKey: 'second' }),
        push('order', { s: 'eth_usdt', i: '1' }),
        push('order', { s, i: '2', tp: 'LIMIT', sd: 'BUY', st: 'NEW', oq: '3', eq: '1', f: '0.1' }),
        asks('subscribe', 2, 'trade', { listenKey: 'second' }),
        push('trade', { s, i: '7', oi: '2', p: '100', q: '1', b: true, tm: 2 }),
      ],
    },
    returns: [
      expect.stringMatching(/^AuthenticationError/),
      [{ id: '2', type: 'limit', side: 'buy', status: 'open', remaining: 2, fee: { cost: 0.1 } }],
      [{ id: '7', order: '2', symbol: spot, side: 'buy', takerOrMaker: 'maker' }],
    ],
  },
  'the accounts also tell of markets that are newer than the list, where a pair may have the same id': {
    // The order without a market is passed over. The contract eth_usdt must not be taken for the
    // spot pair of that id, so its id stays as the symbol. Its cost is undefined in spite of a
    // price and a quantity, while the spot trade costs 100 times 2.
    call: (exchange) =>
      Promise.all([
        exchange.watchOrders(undefined, undefined, undefined, { type: 'swap' }),
        exchange.watchMyTrades(undefined, undefined, undefined, { type: 'swap' }),
        exchange.watchMyTrades(),
      ]),
    dialogue: { ...listenKey, ...spotToken('token') },
    streams: {
      [urls.contractAccount]: [
        asks('SUBSCRIBE', 0, 'order', { params: ['order@the-key'] }),
        asks('SUBSCRIBE', 1, 'trade', { params: ['trade@the-key'] }),
        push('order@the-key', { orderId: '7' }),
        push('order@the-key', { symbol: 'eth_usdt', orderId: '8', avgPrice: '100', executedQty: '2' }),
        push('trade@the-key', { symbol: 'new_usdt', orderId: '8', price: '100', quantity: '2' }),
      ],
      [urls.spotAccount]: [
        asks('subscribe', 2, 'trade', { listenKey: 'token' }),
        push('trade', { s: 'new_usdt', i: '7', p: '100', q: '2', b: true, tm: 2 }),
      ],
    },
    returns: [
      [{ id: '8', symbol: 'eth_usdt', filled: 2, cost: undefined }],
      [{ order: '8', symbol: 'new_usdt', amount: 2, cost: undefined }],
      [{ id: '7', symbol: 'new_usdt', cost: 200 }],
    ],
  },
  'spot and contracts keep their balances apart, and an account without positions still subscribes': {
    // The record marked LEVER is passed over, and of 10 on spot 4 are frozen, which leaves 6. On
    // contracts 0.5 and 0.5 are in use, so 2 of 3 are free. The fetched position has size 0, so
    // the first list is empty and is returned at once, yet the stream is subscribed for the calls
    // after it. The order's time is in seconds and is returned in milliseconds.
    call: async (exchange) => [
      await exchange.watchBalance(),
      await exchange.watchBalance({ type: 'swap' }),
      await exchange.watchPositions(),
      await exchange.watchPositions(),
      await exchange.watchPositions(),
      await exchange.watchOrders(swap),
      exchange.balance,
    ],
    dialogue: {
      ...spotToken('token'),
      ...listenKey,
      'GET /future/user/v1/position/list': {
        result: [{ symbol: s, positionSide: 'LONG', positionSize: '0' }],
      },
    },
    streams: {
      [urls.spotAccount]: [
        asks('subscribe', 0, 'balance', { listenKey: 'token' }),
        push('balance', { c: 'usdt', b: '5', f: '5', z: 'LEVER' }),
        push('balance', { c: 'usdt', b: '10', f: '4', z: 'SPOT' }),
      ],
      [urls.contractAccount]: [
        asks('SUBSCRIBE', 1, 'balance', { params: ['balance@the-key'] }),
        push('balance@the-key', {
          coin: 'usdt',
          walletBalance: '3',
          openOrderMarginFrozen: '0.5',
          isolatedMargin: '0.5',
          crossedMargin: '0',
        }),
        asks('SUBSCRIBE', 2, 'position', { params: ['position@the-key'] }),
        push('position@the-key', { symbol: s, positionSide: 'SHORT', positionSize: '2' }),
        // Newer than the markets.
        push('position@the-key', { symbol: 'eth_usdt', positionSide: 'LONG', positionSize: '1' }),
        asks('SUBSCRIBE', 3, 'order', { params: ['order@the-key'] }),
        push('order@the-key', { symbol: s, orderId: '8', createdTime: 1731231231 }),
      ],
    },
    returns: [
      { USDT: { free: 6 } },
      { USDT: { free: 2, used: 1 } },
      [],
      [{ symbol: swap, side: 'short', contracts: 2 }],
      [{ symbol: 'ETH/USDT:USDT', side: 'long' }],
      [{ id: '8', timestamp: 1731231231000 }],
      { spot: { total: { USDT: 10 } }, contract: { total: { USDT: 3 } } },
    ],
  },
  'a wallet that is not streamed is not replaced by another': {
    // Both fail before a connection is opened, as the empty list of streams demands. Falling back
    // to the spot balance would give the caller figures of another wallet.
    call: (exchange) =>
      Promise.all(
        [{ type: 'margin' }, { type: 'funding' }].map((params) => failureOf(exchange.watchBalance(params))),
      ),
    streams: {},
    returns: Array(2).fill(expect.stringMatching(/^NotSupported/)),
  },
});
