/*
 * Plays scripted websocket conversations against the coinbase streaming client and compares what
 * its calls give with fixed results. The small builders below make the frames: those the client
 * must send, in order, and those the exchange pushes back. Each scenario hands testStreams its
 * calls, the script for the one url and the expected returns. Two themes run through the
 * scenarios: data for a USDC pair arrives under the id of its USD pair, and private messages carry
 * a proof, either an HMAC or a token signed with the key pair made here.
 */
import { createHmac, generateKeyPairSync, verify } from 'node:crypto';
import { expect } from 'vitest';
import type { Dict } from '../../../marlix/base/records.ts';
import { coinbase } from '../../../marlix/pro/coinbase.ts';
import { failureOf, now, testStreams } from '../streamingHarness.ts';

const url = 'wss://advanced-trade-ws.coinbase.com';
/**
 * The id is the symbol with a dash for the slash, so BTC/USD becomes BTC-USD. ETH has no USDC
 * pair, while BTC has both, which the scenarios about shared data need.
 */
const markets = ['BTC/USD', 'BTC/USDC', 'ETH/USD'].map((symbol) => ({
  id: symbol.replace('/', '-'),
  symbol,
}));
/**
 * Nine decimals are more than a Date holds. The ticker scenario expects the number cut to
 * milliseconds by Date.parse, but the text kept in full as datetime.
 */
const timestamp = '2025-01-02T03:04:05.123456789Z';
const seconds = Math.floor(now / 1000);

/**
 * The proof is spread beside the channel, not nested, and is empty for public channels. The user
 * channel is sent with an empty product_ids, which still has to be present.
 */
const sends = (type: string, channel: string, product_ids: string[], proof: Dict = {}) => ({
  sends: { type, product_ids, channel, ...proof },
});
/** It goes out once for each connection, after the first subscription, and again when an error may have meant it. */
const heartbeats = { sends: { type: 'subscribe', channel: 'heartbeats' } };
/**
 * Events are gathered into a list, so one frame can hold several. The timestamp sits on the frame
 * and not on the event, which is where a ticker has to take its time from.
 */
const push = (channel: string, ...events: Dict[]) => ({ gets: { channel, timestamp, events } });
const lists = (subscriptions: Dict) => push('subscriptions', { subscriptions });
/**
 * A level is written as side, price and new quantity: 'bid 100 0' takes the bid at 100 away. The
 * product is BTC-USD even where the script has subscribed BTC-USDC.
 */
const book = (type: string, ...levels: string[]) =>
  push('l2_data', {
    type,
    product_id: 'BTC-USD',
    updates: levels
      .map((level) => level.split(' '))
      .map(([side, price_level, new_quantity]) => ({ side, price_level, new_quantity })),
  });
/**
 * Turns the book into text as soon as the call settles, so a later frame that changes the same
 * book can't alter a result already taken. A bid of 2 at 99 and an ask of 3 at 101 read 'BTC/USD |
 * 99,2 | 101,3'.
 */
const bookOf = async (call: Promise<Dict>) => {
  const { symbol, bids, asks } = await call;
  return [symbol, bids.join(' '), asks.join(' ')].join(' | ');
};
const trade = (trade_id: string, product_id: string) => ({ trade_id, product_id, price: '100', size: '2' });
const marketBuy = (status: string, cumulative_quantity: string, leaves_quantity: string) => ({
  order_id: 'o1',
  product_id: 'BTC-USD',
  order_type: 'Market',
  order_side: 'BUY',
  status,
  cumulative_quantity,
  leaves_quantity,
});
const idsOf = async (call: Promise<Dict[]>) => (await call).map(({ id }) => id).join();
/**
 * Puts three values for each order into one flat list and keeps undefined in its place, so an
 * amount that is unknown differs from one that is zero.
 */
const amountsOf = async (call: Promise<Dict[]>) =>
  (await call).flatMap(({ filled, amount, remaining }) => [filled, amount, remaining]);
/**
 * The HMAC covers the seconds followed directly by the text, without a separator. For the user
 * channel, which names no products, the text is just 'user'.
 */
const signed = (text: string) => ({
  api_key: 'key',
  timestamp: String(seconds),
  signature: createHmac('sha256', 'secret').update(`${seconds}${text}`).digest('hex'),
});

const { privateKey, publicKey } = generateKeyPairSync('ec', { namedCurve: 'P-256' });
/**
 * An ECDSA signature differs each time it is made, so the token can't be compared with a fixed
 * string. It is checked by its signature and claims instead, and the caller says at which second
 * it must have been issued.
 */
const tokenOf = (issued: number) => ({
  jwt: expect.toSatisfy((token: string) => {
    const [header, claims, signature] = token.split('.') as [string, string, string];
    const { iat, uri } = JSON.parse(Buffer.from(claims, 'base64url').toString());
    // A JWT holds the two numbers of its signature side by side, whereas Node expects DER unless
    // told otherwise. Without this encoding a good token would fail to verify.
    const key = { key: publicKey, dsaEncoding: 'ieee-p1363' as const };
    // What is signed is the encoded text of the first two parts with the dot between them, not the
    // JSON inside.
    const isSigned = verify(
      'sha256',
      Buffer.from(`${header}.${claims}`),
      key,
      Buffer.from(signature, 'base64url'),
    );
    // The time must match to the second, which shows a reused token up, and a uri claim makes the
    // token fail.
    return isSigned && iat === issued && uri === undefined;
  }),
});

testStreams(coinbase, { apiKey: 'key', secret: 'secret' }, markets, {
  'a book begins with its snapshot; one that has missed a frame is subscribed anew': {
    // The update ahead of the snapshot leaves no trace: bid 1 never appears. The limit of 1
    // shortens only what the first call gets, since the second still finds bid 99 once bid 100 is
    // removed. The cut-off frame may have held a change, so the third call fails, and the fourth
    // unsubscribes, subscribes and starts from a new snapshot with nothing left of the old levels.
    call: async (exchange) => [
      await bookOf(exchange.watchOrderBook('BTC/USDC', 1)),
      await bookOf(exchange.watchOrderBook('BTC/USDC')),
      await failureOf(exchange.watchOrderBook('BTC/USDC')),
      await bookOf(exchange.watchOrderBook('BTC/USDC')),
    ],
    streams: {
      [url]: [
        sends('subscribe', 'level2', ['BTC-USDC']),
        heartbeats,
        book('update', 'bid 1 1'),
        book('snapshot', 'bid 100 1', 'bid 99 2', 'offer 101 3'),
        book('update', 'bid 100 0', 'offer 102 1'),
        { gets: '{"channel":"l2_da' },
        sends('unsubscribe', 'level2', ['BTC-USDC']),
        sends('subscribe', 'level2', ['BTC-USDC']),
        book('snapshot', 'bid 90 1', 'offer 91 1'),
      ],
    },
    oddFrames: 1,
    returns: [
      'BTC/USD | 100,1 | 101,3',
      'BTC/USD | 99,2 | 101,3 102,1',
      expect.stringMatching(/^BadResponse/),
      'BTC/USD | 90,1 | 91,1',
    ],
  },
  'the book of a USDC pair joins that of its USD pair, and outlives it': {
    // Both pairs share one book, so the second call needs no snapshot: it gets bid 100 from the
    // first one and bid 99 from the update. Dropping BTC/USD must not drop the book, because
    // BTC/USDC still uses it. The last update can only give '99,2' if the earlier levels were
    // kept.
    call: async (exchange) => [
      await bookOf(exchange.watchOrderBook('BTC/USD')),
      await bookOf(exchange.watchOrderBook('BTC/USDC')),
      await exchange.unWatchOrderBook('BTC/USD'),
      await bookOf(exchange.watchOrderBook('BTC/USDC')),
    ],
    streams: {
      [url]: [
        sends('subscribe', 'level2', ['BTC-USD']),
        heartbeats,
        book('snapshot', 'bid 100 1', 'offer 101 3'),
        sends('subscribe', 'level2', ['BTC-USDC']),
        book('update', 'bid 99 2'),
        sends('unsubscribe', 'level2', ['BTC-USD']),
        lists({ level2: ['BTC-USDC'] }),
        book('update', 'bid 100 0'),
      ],
    },
    returns: ['BTC/USD | 100,1 | 101,3', 'BTC/USD | 100,1 99,2 | 101,3', true, 'BTC/USD | 99,2 | 101,3'],
  },
  'a refused subscription is tried again, and a USDC watcher gets the tickers labelled USD': {
    // The error rejects the first call and clears the subscription, or the second call would wait
    // without sending anything. The ticker that lacks a product_id is passed over. Watching
    // several tickers uses the ticker_batch channel, and ETH/USD is left out of the result because
    // it was not asked for.
    call: async (exchange) => [
      await failureOf(exchange.watchTicker('BTC/USDC')),
      await exchange.watchTicker('BTC/USDC'),
      Object.keys(exchange.tickers),
      Object.keys(await exchange.watchTickers(['BTC/USDC'])),
    ],
    streams: {
      [url]: [
        sends('subscribe', 'ticker', ['BTC-USDC']),
        heartbeats,
        { gets: { type: 'error', message: 'rate limit exceeded' } },
        sends('subscribe', 'ticker', ['BTC-USDC']),
        heartbeats,
        push('ticker', {
          tickers: [{ price: '1' }, { product_id: 'BTC-USD', price: '100', best_bid: '99' }],
        }),
        sends('subscribe', 'ticker_batch', ['BTC-USDC']),
        push('ticker_batch', { tickers: [{ product_id: 'BTC-USD' }, { product_id: 'ETH-USD' }] }),
      ],
    },
    returns: [
      'RateLimitExceeded: rate limit exceeded',
      { symbol: 'BTC/USD', last: 100, bid: 99, timestamp: Date.parse(timestamp), datetime: timestamp },
      ['BTC/USD'],
      ['BTC/USD'],
    ],
  },
  'each trade goes to its own market once; an unsubscription waits for the list that lacks it': {
    // One frame holds trades of two markets: a and c go to the BTC/USDC watcher, b to ETH/USD. The
    // first list still names ETH-USD, so that unsubscription stays open, the second one is refused
    // meanwhile, and trade d still arrives. The next list settles it. In the last step the
    // connection closes before any list comes, and the pending flag must be false again, or every
    // later unsubscription would be refused.
    call: async (exchange) => [
      ...(await Promise.all(['BTC/USDC', 'ETH/USD'].map((symbol) => idsOf(exchange.watchTrades(symbol))))),
      ...(await Promise.all([
        exchange.unWatchTrades('ETH/USD'),
        failureOf(exchange.unWatchTrades('BTC/USDC')),
        idsOf(exchange.watchTrades('ETH/USD')),
      ])),
      await failureOf(exchange.unWatchTrades('BTC/USDC')),
      exchange.options.unSubscriptionPending,
    ],
    streams: {
      [url]: [
        sends('subscribe', 'market_trades', ['BTC-USDC']),
        heartbeats,
        sends('subscribe', 'market_trades', ['ETH-USD']),
        push('market_trades', {
          trades: [trade('a', 'BTC-USD'), trade('b', 'ETH-USD'), trade('c', 'BTC-USD')],
        }),
        sends('unsubscribe', 'market_trades', ['ETH-USD']),
        lists({ market_trades: ['BTC-USDC', 'ETH-USD'] }),
        push('market_trades', { trades: [trade('d', 'ETH-USD')] }),
        lists({ market_trades: ['BTC-USDC'] }),
        sends('unsubscribe', 'market_trades', ['BTC-USDC']),
        { closes: 1000 },
      ],
    },
    returns: [
      'a,c',
      'b',
      true,
      'ExchangeError: coinbase another unSubscription is pending, coinbase does not support concurrent unSubscriptions',
      'd',
      expect.stringMatching(/^NetworkError/),
      false,
    ],
  },
  'one signed subscription brings the orders of all markets, and ends with the last who watches': {
    // Three calls share one subscription and each gets just its own orders. The first two
    // unsubscriptions send nothing, because BTC/USD is still watched; the third sends the frame
    // and settles on a list without the user channel. The amount is filled plus left, 0.1 + 0.2,
    // and must be exactly 0.3, which plain floating point would miss. The CANCELLED frame has no
    // quantities, so its 0.3 comes from the order stored before.
    call: async (exchange) => [
      ...(await Promise.all([
        exchange.watchOrders('BTC/USD'),
        idsOf(exchange.watchOrders('BTC/USDC')),
        idsOf(exchange.watchOrders()),
      ])),
      await exchange.unWatchOrders(),
      await exchange.unWatchOrders('BTC/USDC'),
      await exchange.watchOrders('BTC/USD'),
      await exchange.unWatchOrders('BTC/USD'),
    ],
    streams: {
      [url]: [
        sends('subscribe', 'user', [], signed('user')),
        heartbeats,
        push('user', {
          orders: [
            { order_id: 'o1', product_id: 'BTC-USDC' },
            {
              order_id: 'o2',
              product_id: 'BTC-USD',
              order_type: 'Limit',
              order_side: 'BUY',
              status: 'OPEN',
              stop_price: '0',
              cumulative_quantity: '0.1',
              leaves_quantity: '0.2',
              total_fees: '0.5',
              time_in_force: 'GOOD_UNTIL_CANCELLED',
              post_only: 'false',
            },
          ],
        }),
        push('user', { orders: [{ order_id: 'o2', product_id: 'BTC-USD', status: 'CANCELLED' }] }),
        sends('unsubscribe', 'user', [], signed('user')),
        lists({ heartbeats: ['heartbeats'] }),
      ],
    },
    returns: [
      [
        {
          id: 'o2',
          type: 'limit',
          side: 'buy',
          amount: 0.3,
          filled: 0.1,
          triggerPrice: undefined,
          fee: { cost: 0.5, currency: 'USD' },
          timeInForce: 'GTC',
          postOnly: false,
        },
      ],
      'o1',
      'o1,o2',
      true,
      true,
      [{ id: 'o2', status: 'canceled', amount: 0.3 }],
      true,
    ],
  },
  'what is left of a market buy is money, and no amount': {
    // While the order is open, the 70 left is money to spend, so adding it to 0.001 would be
    // meaningless and both amount and remaining stay undefined. Once it is filled, the 0.004 left
    // over is ignored: the amount is the filled 0.003 and nothing remains.
    call: async (exchange) => [
      await amountsOf(exchange.watchOrders()),
      await amountsOf(exchange.watchOrders()),
    ],
    streams: {
      [url]: [
        sends('subscribe', 'user', [], signed('user')),
        heartbeats,
        push('user', { orders: [marketBuy('OPEN', '0.001', '70')] }),
        push('user', { orders: [marketBuy('FILLED', '0.003', '0.004')] }),
      ],
    },
    returns: [
      [0.001, undefined, undefined],
      [0.003, 0.003, 0],
    ],
  },
  'each private message of a named key has a token of its own': {
    settings: {
      apiKey: 'organizations/o/apiKeys/k',
      secret: privateKey.export({ type: 'sec1', format: 'pem' }),
      streaming: { keepAlive: 0 },
    },
    // Between subscribing and unsubscribing 21 seconds pass, and the second token must bear the
    // later time. A token kept from the first message would fail the check on iat.
    call: async (exchange) => {
      await exchange.watchOrders();
      await exchange.unWatchOrders();
    },
    streams: {
      [url]: [
        sends('subscribe', 'user', [], tokenOf(seconds)),
        heartbeats,
        { passes: 21_000 },
        push('user', { orders: [{ order_id: 'o1', product_id: 'BTC-USDC' }] }),
        sends('unsubscribe', 'user', [], tokenOf(seconds + 21)),
        lists({ heartbeats: ['heartbeats'] }),
      ],
    },
  },
});
