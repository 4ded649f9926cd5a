/*
 * Checks the streaming side of the upbit exchange class against scripted websocket conversations.
 * Frames come in as JSON in binary buffers, and a subscription message repeats all subscriptions
 * that are to stay, so the scripts check whole lists and not single additions. Private data uses
 * its own address and a signed token in the opening headers. The matchers for those headers verify
 * the token's signature and remember its nonce, which is state shared by the whole file.
 */
import { createHmac } from 'node:crypto';
import { expect } from 'vitest';
import type { Dict } from '../../../marlix/base/records.ts';
import { upbit } from '../../../marlix/pro/upbit.ts';
import { failureOf, testStreams } from '../streamingHarness.ts';

const stream = 'wss://api.upbit.com/websocket/v1';
const symbol = 'BTC/KRW';
const markets = [
  { id: 'KRW-BTC', symbol },
  { id: 'KRW-ETH', symbol: 'ETH/KRW' },
];

/**
 * An entry is 'type code', such as 'ticker KRW-BTC'. One without a code, such as 'myAsset', gets
 * undefined codes and so asks for no particular market. The ticket is random, so just its type is
 * checked.
 */
const subscribes = (...entries: string[]) => ({
  sends: [
    { ticket: expect.any(String) },
    ...entries.map((entry) => entry.split(' ')).map(([type, id]) => ({ type, codes: id && [id] })),
  ],
});
/**
 * Members are spread last, so a frame can replace the default market with a code of its own.
 */
const push = (type: string, members: Dict) => ({
  gets: Buffer.from(JSON.stringify({ type, code: 'KRW-BTC', ...members })),
});
/**
 * Asks mirror the bids around 150: a bid of 90 comes with an ask of 210. Sizes are fixed at 1 and
 * 2, which keeps the two sides apart in a result.
 */
const book = (...bids: number[]) =>
  push('orderbook', {
    stream_type: 'REALTIME',
    timestamp: 5,
    orderbook_units: bids.map((bid_price) => ({
      bid_price,
      bid_size: 1,
      ask_price: 300 - bid_price,
      ask_size: 2,
    })),
  });

/** Passes a bearer token that the secret has signed, unless its nonce has come before. */
const nonces = new Set<string>();
/**
 * Works through vitest's matcher protocol: an object with an asymmetricMatch method decides for
 * itself whether the received value is equal.
 */
const newToken = {
  asymmetricMatch(header: string) {
    // A JWT has three parts separated by dots: header, payload and signature.
    const [head, body, signature] = header.replace(/^Bearer /, '').split('.');
    const { access_key, nonce } = JSON.parse(Buffer.from(body!, 'base64url').toString());
    // The signature covers the two encoded parts as they were sent, joined by a dot, so it must be
    // computed before any decoding.
    const isSigned =
      signature === createHmac('sha256', 'secret').update(`${head}.${body}`).digest('base64url');
    // The nonce is recorded last, and only for a token that passed the other checks. Set.add
    // returns the set, which makes the final term true. Matching has a side effect: the same
    // header matches once and fails the second time.
    return isSigned && access_key === 'key' && !nonces.has(nonce) && Boolean(nonces.add(nonce));
  },
};
/**
 * Looks at all the headers, not at one value, because the point is that the authorization header
 * is absent.
 */
const withoutToken = { asymmetricMatch: (headers: Dict) => headers.authorization === undefined };
/**
 * Defaults describe a limit buy at 100. A fill's report overrides the price with the price of the
 * fill, which is what the order case turns on.
 */
const report = (members: Dict) =>
  push('myOrder', { uuid: 'o1', ask_bid: 'BID', order_type: 'limit', price: 100, ...members });

testStreams(upbit, { apiKey: 'key', secret: 'secret' }, markets, {
  'any frame is the whole book, as deep as the option and the limit say': {
    settings: { options: { watchOrderBook: { limit: 2 } } },
    // The first frame has three bids and the option cuts them to 2; the limit of 1 then cuts
    // further. The second frame is not merged into the first: the best bid is 90 although nothing
    // removed 100.
    call: async (exchange) => [
      (await exchange.watchOrderBook(symbol)).bids.length,
      await exchange.watchOrderBook(symbol, 1),
    ],
    streams: { [stream]: [subscribes('orderbook KRW-BTC'), book(100, 99, 98), book(90, 89)] },
    returns: [2, { bids: [[90, 1]], asks: [[210, 2]], timestamp: 5 }],
  },

  'each subscription lists all before it, except one that was refused': {
    // A message that left out the tickers would end them, so they are repeated in front of the
    // trade entry. The refused trade entry is missing from the next list, otherwise it would spoil
    // that one as well. The result holds ETH alone, as its frame came first. The candle's UTC time
    // of five seconds becomes 5000 ms, and the 1m request fails without a message.
    call: async (exchange) => [
      await exchange.watchTickers(),
      await failureOf(exchange.watchTrades('ETH/KRW')),
      await exchange.watchOHLCV(symbol),
      await failureOf(exchange.watchOHLCV(symbol, '1m')),
    ],
    streams: {
      [stream]: [
        subscribes('ticker KRW-BTC', 'ticker KRW-ETH'),
        push('ticker', { code: 'KRW-ETH', trade_price: 7 }),
        push('ticker', { trade_price: 100 }),
        subscribes('ticker KRW-BTC', 'ticker KRW-ETH', 'trade KRW-ETH'),
        { gets: { error: { name: 'WRONG_FORMAT', message: 'no' } } },
        subscribes('ticker KRW-BTC', 'ticker KRW-ETH', 'candle.1s KRW-BTC'),
        push('candle.1s', {
          candle_date_time_utc: '1970-01-01T00:00:05',
          opening_price: 1,
          high_price: 4,
          low_price: 1,
          trade_price: 2,
          candle_acc_trade_volume: 9,
        }),
      ],
    },
    returns: [
      { 'ETH/KRW': { last: 7 } },
      expect.stringMatching(/^ExchangeError/),
      [[5000, 1, 4, 1, 2, 9]],
      'NotSupported: upbit watchOHLCV does not support1m candle.',
    ],
  },

  'each private connection gets a new token, and no other connection gets one': {
    // The refused token may not be used again, so the second opening needs a fresh nonce. The
    // total is 4 free plus 1 locked, or 5. The public connection must carry no token even though
    // the keys are set, and ASK means that the trade was a sell, worth 100 times 2.
    call: async (exchange) => [
      await failureOf(exchange.watchBalance()),
      await exchange.watchBalance(),
      await exchange.watchTrades(symbol),
    ],
    streams: {
      [`${stream}/private`]: [
        { opens: { authorization: newToken } },
        subscribes('myAsset'),
        { gets: { error: { name: 'jwt_verification' } } },
        { opens: { authorization: newToken } },
        subscribes('myAsset'),
        push('myAsset', { timestamp: 5, assets: [{ currency: 'KRW', balance: 4, locked: 1 }] }),
      ],
      [stream]: [
        { opens: withoutToken },
        subscribes('trade KRW-BTC'),
        push('trade', { sequential_id: 1, ask_bid: 'ASK', trade_price: 100, trade_volume: 2 }),
      ],
    },
    returns: [
      expect.stringMatching(/^AuthenticationError/),
      { KRW: { free: 4, used: 1, total: 5 }, timestamp: 5 },
      [{ id: '1', side: 'sell', cost: 200 }],
    ],
  },

  'a fill is told apart from its order, which keeps its price and first time and takes the newest fee': {
    // In the fill's report, price 99 and volume 1 belong to the fill, so its cost is 99, while the
    // order stays at price 100 and amount 3 + 2 = 5. The order also keeps its first time, 4000 and
    // not 4500, and the identifier that the second report lacks. The paid fee of 0.15 is the
    // order's total and 0.05 the fill's share. For the order type 'price', the 5000 is not a price
    // per unit, so price is undefined.
    call: async (exchange) => [
      (await exchange.watchOrders())[0]!.status,
      ...(await Promise.all([exchange.watchOrders(), exchange.watchMyTrades(symbol)])),
      await exchange.watchOrders(),
    ],
    streams: {
      [`${stream}/private`]: [
        subscribes('myOrder'),
        report({
          state: 'wait',
          order_timestamp: '1970-01-01T00:00:04Z',
          volume: 5,
          paid_fee: 0,
          trade_uuid: null,
          identifier: 'mine',
          time_in_force: 'post_only',
        }),
        subscribes('myOrder', 'myOrder KRW-BTC'),
        report({
          state: 'trade',
          order_timestamp: 4500,
          trade_timestamp: 6000,
          trade_uuid: 't2',
          price: 99,
          volume: 1,
          executed_volume: 3,
          remaining_volume: 2,
          executed_funds: 300,
          paid_fee: 0.15,
          trade_fee: 0.05,
          is_maker: true,
        }),
        report({ uuid: 'o2', state: 'wait', order_type: 'price', price: 5000 }),
      ],
    },
    returns: [
      'open',
      [
        {
          id: 'o1',
          clientOrderId: 'mine',
          timeInForce: 'PO',
          side: 'buy',
          price: 100,
          amount: 5,
          filled: 3,
          cost: 300,
          timestamp: 4000,
          lastTradeTimestamp: 6000,
          fee: { cost: 0.15, currency: 'KRW' },
        },
      ],
      [
        {
          id: 't2',
          order: 'o1',
          side: 'buy',
          amount: 1,
          cost: 99,
          timestamp: 6000,
          takerOrMaker: 'maker',
          fee: { cost: 0.05 },
        },
      ],
      [{ id: 'o2', type: 'market', price: undefined }],
    ],
  },
});
