/*
 * Checks the streams of woofipro, and of modetrade, which speaks the same protocol from an address
 * of its own. The woofipro cases log in first: the expected signature is computed here with Node's
 * own crypto, from the same key that the credentials hold in another notation, so the client is
 * compared with a separate implementation. After that a case lists the subscriptions and the
 * frames pushed for them, and names the records that the calls have to return.
 */
import { createPrivateKey, sign } from 'node:crypto';
import type { Dict } from '../../../marlix/base/records.ts';
import { modetrade } from '../../../marlix/pro/modetrade.ts';
import { woofipro } from '../../../marlix/pro/woofipro.ts';
import { failureOf, now, testStreams } from '../streamingHarness.ts';

/**
 * The path ends with the account id from the credentials, so the two have to change together.
 */
const account = 'wss://ws-private-evm.orderly.org/v2/ws/private/stream/0xacc';
// The secret is 32 times the byte 7, in Base58.
const credentials = {
  apiKey: 'key',
  secret: 'ed25519:US517G5965aydkZ46HS38QLi7UQiSojurfbQfKCELFx',
  accountId: '0xacc',
};
/**
 * The key is read as DER, so a 16-byte PKCS#8 header goes before the 32 raw bytes. Those have to
 * equal the decoded secret, or the expected signature would belong to another key.
 */
const pkcs8 = Buffer.from(`302e020100300506032b657004220420${'07'.repeat(32)}`, 'hex');
/**
 * No digest is named, because Ed25519 does its own hashing. The signature is the same on each run,
 * since the scheme is deterministic and the time is fixed. The signed text is the time in decimal
 * digits, as it is also sent in the login.
 */
const signature = sign(
  null,
  Buffer.from(String(now)),
  createPrivateKey({ key: pkcs8, format: 'der', type: 'pkcs8' }),
);
/**
 * The login carries no id but uses up the first number: subscriptions after it start at 2, while
 * modetrade without a login starts at 1.
 */
const loggedIn = [
  {
    sends: {
      event: 'auth',
      params: { orderly_key: 'key', sign: signature.toString('base64'), timestamp: String(now) },
    },
  },
  { gets: { event: 'auth', success: true } },
];

const swap = 'BTC/USDC:USDC';
const symbol = 'PERP_BTC_USDC';
const markets = [{ id: symbol, symbol: swap }];

const subscribes = (id: number, topic: string) => ({ sends: { id, event: 'subscribe', topic } });
/**
 * The time stands on the frame, not in the data, so records without a time of their own take it
 * from here.
 */
const push = (topic: string, data: unknown) => ({ gets: { topic, ts: now, data } });
/**
 * A positive quantity is long and a negative one short. The mark price of 100 gives a position of
 * 2 a notional of 200. Without a margin mode the field is undefined.
 */
const holds = (positionQty: number, marginMode?: string) =>
  push('position', { positions: [{ symbol, positionQty, markPrice: 100, marginMode }] });
/**
 * Keeps side and size, so a position that has ended shows as 'long 0' instead of being absent.
 */
const sizesOf = async (call: Promise<Dict[]>) =>
  (await call).map(({ side, contracts }) => `${side} ${contracts}`).join();

testStreams(woofipro, credentials, markets, {
  'algo orders come as a list under ids of their own, and a report without a fill leaves what was filled': {
    // The first report has 2 filled at 90, a cost of 180, although the limit price is 100. The
    // cancel says nothing of fills, so the 2 have to be kept from before, which leaves 3 of 5
    // remaining.
    call: async (exchange) => {
      const watch = () => exchange.watchOrders(swap, undefined, undefined, { trigger: true });
      // The second call starts after the first has resolved, and so waits for the cancel.
      return [...(await watch()), ...(await watch())];
    },
    streams: {
      [account]: [
        ...loggedIn,
        subscribes(2, 'algoexecutionreport'),
        push('algoexecutionreport', [
          {
            symbol,
            algoOrderId: 9,
            algoStatus: 'NEW',
            quantity: 5,
            totalExecutedQuantity: 2,
            averageExecutedPrice: 90,
            price: 100,
          },
        ]),
        push('algoexecutionreport', [{ symbol, algoOrderId: 9, algoStatus: 'CANCELLED', quantity: 5 }]),
      ],
    },
    returns: [{ cost: 180 }, { id: '9', status: 'canceled', filled: 2, remaining: 3 }],
  },
  'a fill names the order that had waited': {
    // The fill belongs to the algo order, so the trade has to name 9 as its order. Three at 90
    // cost 270. The type POST_ONLY is split into a limit order and a flag.
    call: async (exchange) => {
      const only = { trigger: true };
      // Both calls have to be waiting when the frame comes, for it is the only one and has to
      // serve both. They share one subscription.
      const [trades, orders] = await Promise.all([
        exchange.watchMyTrades(swap, undefined, undefined, only),
        exchange.watchOrders(swap, undefined, undefined, only),
      ]);
      return [trades[0], orders[0]];
    },
    streams: {
      [account]: [
        ...loggedIn,
        subscribes(2, 'algoexecutionreport'),
        push('algoexecutionreport', [
          {
            symbol,
            algoOrderId: 9,
            algoStatus: 'FILLED',
            type: 'POST_ONLY',
            reduceOnly: true,
            quantity: 3,
            totalExecutedQuantity: 3,
            tradeId: 10,
            executedPrice: 90,
            executedQuantity: 3,
          },
        ]),
      ],
    },
    returns: [
      { id: '10', order: '9', cost: 270 },
      { id: '9', type: 'limit', postOnly: true, reduceOnly: true },
    ],
  },
  'the account also tells of a market that is newer than the list': {
    // The first report names no market and is passed over by both calls. The second names one that
    // the list lacks, so its id is used as the symbol.
    call: (exchange) => Promise.all([exchange.watchMyTrades(), exchange.watchOrders()]),
    streams: {
      [account]: [
        ...loggedIn,
        subscribes(2, 'executionreport'),
        push('executionreport', { orderId: 8, tradeId: 9 }),
        push('executionreport', {
          symbol: 'PERP_NEW_USDC',
          orderId: 9,
          status: 'FILLED',
          quantity: 3,
          tradeId: 10,
          executedPrice: 90,
          executedQuantity: 3,
        }),
      ],
    },
    returns: [
      [{ id: '10', symbol: 'PERP_NEW_USDC', cost: 270 }],
      [{ id: '9', symbol: 'PERP_NEW_USDC', amount: 3 }],
    ],
  },
  'a position of size 0 ends the one that was kept': {
    settings: { options: { watchPositions: { fetchPositionsSnapshot: false } } },
    // With the snapshot switched off, the positions come from the stream alone and no HTTP answer
    // is needed. A size of 0 has no sign that would tell the side, so both sides are reported as
    // ended.
    call: async (exchange) => [
      await exchange.watchPositions([swap]),
      await sizesOf(exchange.watchPositions([swap])),
    ],
    streams: { [account]: [...loggedIn, subscribes(2, 'position'), holds(2), holds(0)] },
    returns: [[{ side: 'long', contracts: 2, notional: 200 }], 'long 0,short 0'],
  },
  'a cross position is turned, and an isolated one beside it stays': {
    settings: { options: { watchPositions: { fetchPositionsSnapshot: false } } },
    // Positions are kept apart by margin mode. The isolated short leaves the cross long of 3
    // alone; the cross short of 2 then ends that long, but not the isolated one.
    call: async (exchange) => {
      const seen = [];
      for (let frame = 0; frame < 3; frame++) seen.push(await sizesOf(exchange.watchPositions([swap])));
      // Three are kept: the cross long, now of size 0, the cross short and the isolated short. An
      // ended position therefore still counts.
      return [seen, exchange.positions.length];
    },
    streams: {
      [account]: [
        ...loggedIn,
        subscribes(2, 'position'),
        holds(3, 'CROSS'),
        holds(-1, 'ISOLATED'),
        holds(-2, 'CROSS'),
      ],
    },
    returns: [['long 3', 'short 1', 'long 0,short 2'], 3],
  },
});

// The credentials are empty, so there is no login here and just public topics can be watched.
testStreams(modetrade, {}, markets, {
  'without an account the public streams have an id of their own; every frame is a whole book': {
    // The second book has 99 alone: the level at 100 is gone without a frame that removes it, as
    // each frame replaces the book. A ping is answered between the frames. The quote volume is
    // read from amount. The timeframe 4h is refused before a subscription, with a message that
    // lists those on offer.
    call: async (exchange) => [
      (await exchange.watchOrderBook(swap)).bids.join(' '),
      (await exchange.watchOrderBook(swap)).bids.join(' '),
      await exchange.watchTickers(),
      await exchange.watchTrades(swap),
      await failureOf(exchange.watchOHLCV(swap, '4h')),
    ],
    streams: {
      'wss://ws-evm.orderly.org/ws/stream/Vt7rKmBq2LxNw9HsJd4FcYp6GzRa8UeXh3WnTb5Q': [
        subscribes(1, `${symbol}@orderbook`),
        { gets: { event: 'ping' } },
        { sends: { event: 'pong' } },
        push(`${symbol}@orderbook`, { symbol, bids: [[100, 1]], asks: [] }),
        push(`${symbol}@orderbook`, { symbol, bids: [[99, 2]], asks: [] }),
        subscribes(2, 'tickers'),
        push('tickers', [{ symbol, close: 100, volume: 2, amount: 200 }]),
        subscribes(3, `${symbol}@trade`),
        push(`${symbol}@trade`, { symbol, price: 100, size: 2, side: 'SELL' }),
      ],
    },
    returns: [
      '100,1',
      '99,2',
      { [swap]: { last: 100, quoteVolume: 200, info: { date: now } } },
      [{ side: 'sell', cost: 200, timestamp: now }],
      'NotSupported: modetrade watchOHLCV timeframe argument must be 1m, 5m, 15m, 30m, 1h, 1d, 1w, 1M',
    ],
  },
});
