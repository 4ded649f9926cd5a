/*
 * Plays JSON-RPC conversations over the single deribit socket, which carries public and private
 * channels alike. The helpers build requests, answers that repeat the id of their request, and
 * pushed channel data. Private channels need the signed login first, so their scripts begin with
 * it. The cases follow books through gaps and broken frames, and check that a refusal reaches only
 * those who wait for the refused channel.
 */
import { createHmac } from 'node:crypto';
import { expect } from 'vitest';
import type { Dict } from '../../../marlix/base/records.ts';
import { deribit } from '../../../marlix/pro/deribit.ts';
import { failureOf, now, testStreams } from '../streamingHarness.ts';

const url = 'wss://www.deribit.com/ws/api/v2';
const symbol = 'BTC/USD:BTC';
const instrument_name = 'BTC-PERPETUAL';

/**
 * The id may be any number, because the answers below copy it from the request.
 */
const sends = (method: string, params: Dict) => ({
  sends: { jsonrpc: '2.0', id: expect.any(Number), method, params },
});
/**
 * The first channel alone decides between the private and the public method, so a call must not
 * mix the two kinds.
 */
const subscribes = (...channels: string[]) =>
  sends(channels[0]!.startsWith('user') ? 'private/subscribe' : 'public/subscribe', { channels });
const push = (channel: string, data: unknown) => ({
  gets: { method: 'subscription', params: { channel, data } },
});
/**
 * These frames have no change ids. Cases about the sequence use `change` instead.
 */
const book = (suffix: string, ...bids: unknown[][]) =>
  push(`book.${instrument_name}.${suffix}`, { instrument_name, timestamp: now, bids });
/**
 * `prev_change_id` must equal the `change_id` of the frame before. The first frame has none to
 * name.
 */
const change = (prev_change_id: number | undefined, change_id: number, ...bids: unknown[][]) =>
  push(`book.${instrument_name}.100ms`, { instrument_name, prev_change_id, change_id, bids });
/**
 * `now` stands twice in the signed text because it is both the timestamp and the nonce that
 * `login` sends.
 */
const signature = createHmac('sha256', 'secret').update(`${now}\n${now}\n`).digest('hex');
const login = sends('public/auth', {
  grant_type: 'client_signature',
  client_id: 'key',
  timestamp: now,
  signature,
  nonce: String(now),
  data: '',
});
/**
 * The answer has to follow the login directly, as private subscriptions are sent only once it has
 * arrived.
 */
const loggedIn = [login, { gets: ({ id }: Dict) => ({ id, result: { access_token: 'token' } }) }];
/**
 * Can refuse a login or a subscription, since it takes its id from the request. In both uses the
 * code 13004 becomes an AuthenticationError.
 */
const refused = { gets: ({ id }: Dict) => ({ id, error: { code: 13004 } }) };
/**
 * Prints levels as '100,1,1'. The frames give price and amount, while the last 1 is not taken from
 * them.
 */
const bidsOf = async (call: Promise<Dict>) => (await call).bids.join(' ');

testStreams(deribit, { apiKey: 'key', secret: 'secret' }, [{ id: instrument_name, symbol }], {
  'each channel has its own book, and a deletion removes a level whatever its amount': {
    // Three books are not needed for two channels: the second depth call reads the next frame of
    // the same one, and 91 replaces 90. The deletion of 100 still states an amount of 1, so the
    // action must decide and not the amount. The 100ms book has kept its own levels meanwhile, and
    // 99 changes from 2 to 3.
    call: async (exchange) => [
      await bidsOf(exchange.watchOrderBook(symbol)),
      await bidsOf(exchange.watchOrderBook(symbol, undefined, { useDepthEndpoint: true, depth: '10' })),
      await bidsOf(exchange.watchOrderBook(symbol, undefined, { useDepthEndpoint: true, depth: '10' })),
      await bidsOf(exchange.watchOrderBook(symbol)),
    ],
    streams: {
      [url]: [
        subscribes(`book.${instrument_name}.100ms`),
        book('100ms', ['new', 100, 1], ['new', 99, 2]),
        subscribes(`book.${instrument_name}.none.10.100ms`),
        book('none.10.100ms', [90, 5]),
        book('none.10.100ms', [91, 6]),
        book('100ms', ['delete', 100, 1], ['change', 99, 3]),
      ],
    },
    returns: ['100,1,1 99,2,1', '90,5,1', '91,6,1', '99,3,1'],
  },
  'a book that has missed a change is given up': {
    // The ids may jump, as from 10 to 14, as long as each frame names the one before it. The last
    // names 17 while the book stands at 14, so the wait fails instead of returning a book with a
    // hole.
    call: async (exchange) => [
      await bidsOf(exchange.watchOrderBook(symbol)),
      await bidsOf(exchange.watchOrderBook(symbol)),
      await failureOf(exchange.watchOrderBook(symbol)),
    ],
    streams: {
      [url]: [
        subscribes(`book.${instrument_name}.100ms`),
        change(undefined, 10, ['new', 100, 1]),
        change(10, 14, ['new', 99, 1]),
        change(17, 19, ['new', 98, 1]),
      ],
    },
    returns: ['100,1,1', '100,1,1 99,1,1', expect.stringMatching(/^ChecksumError/)],
  },
  'who waits for a channel that was not granted gets an error, the others go on': {
    settings: { options: { currencies: ['BTC'] } },
    // The empty result grants nothing, so the orders fail at once instead of waiting for good. The
    // second answer names the channel with a lowercase 'btc' although 'BTC' was asked for, and
    // must still count as granted.
    call: async (exchange) => [await failureOf(exchange.watchOrders()), await exchange.watchBalance()],
    streams: {
      [url]: [
        ...loggedIn,
        subscribes('user.orders.any.any.raw'),
        { gets: ({ id }: Dict) => ({ id, result: [] }) },
        subscribes('user.portfolio.BTC'),
        { gets: ({ id }: Dict) => ({ id, result: ['user.portfolio.btc'] }) },
        push('user.portfolio.btc', { currency: 'BTC', available_funds: 1 }),
      ],
    },
    returns: [
      'ExchangeError: deribit did not grant the channel user.orders.any.any.raw',
      { BTC: { free: 1 } },
    ],
  },
  'a book that has missed a frame starts empty on a new connection': {
    // The cut-off JSON cannot be read, so any change in it is lost and the waiting call fails. The
    // next call opens a new connection and subscribes again. The result is 90 alone, which shows
    // that 100 was not carried over from the old book.
    call: async (exchange) => [
      await bidsOf(exchange.watchOrderBook(symbol)),
      await failureOf(exchange.watchOrderBook(symbol)),
      await bidsOf(exchange.watchOrderBook(symbol)),
    ],
    streams: {
      [url]: [
        subscribes(`book.${instrument_name}.100ms`),
        book('100ms', ['new', 100, 1]),
        { gets: '{"params":' },
        { opens: {} },
        subscribes(`book.${instrument_name}.100ms`),
        book('100ms', ['new', 90, 1]),
      ],
    },
    oddFrames: 1,
    returns: ['100,1,1', expect.stringMatching(/^BadResponse/), '90,1,1'],
  },
  'the interval "raw" needs the login, which is tried again after a refusal': {
    settings: { options: { watchTrades: { interval: 'raw' } } },
    // A raw channel is public by name but is subscribed after the login here. The refusal must not
    // be remembered, or the second call could not send a login of its own.
    call: async (exchange) => [
      await failureOf(exchange.watchTrades(symbol)),
      await exchange.watchTrades(symbol),
    ],
    streams: {
      [url]: [
        login,
        refused,
        ...loggedIn,
        subscribes(`trades.${instrument_name}.raw`),
        push(`trades.${instrument_name}.raw`, [{ trade_id: '1', price: 100, amount: 10 }]),
      ],
    },
    returns: ['AuthenticationError: deribit {"code":13004}', [{ id: '1', symbol }]],
  },
  'neither a refused subscription nor an unknown channel harms the others': {
    // The first two requests are left unchecked, and the push on 'news.all' must pass without
    // effect. The timeframe '10m' becomes '10' in the channel name. Later the quote subscription
    // is refused while the ticker waits on its existing channel, and the ticker still gets its
    // next price, 101.
    call: (exchange) =>
      Promise.all([exchange.watchTicker(symbol), exchange.watchOHLCV(symbol, '10m')]).then(async (first) => [
        ...first,
        ...(await Promise.all([exchange.watchTicker(symbol), failureOf(exchange.watchBidsAsks([symbol]))])),
      ]),
    streams: {
      [url]: [
        { sends: expect.anything() },
        { sends: expect.anything() },
        push('news.all', {}),
        push(`ticker.${instrument_name}.100ms`, { instrument_name, last_price: 100 }),
        push(`chart.trades.${instrument_name}.10`, {
          tick: 600,
          open: 1,
          high: 4,
          low: 1,
          close: 2,
          volume: 9,
        }),
        subscribes(`quote.${instrument_name}`),
        refused,
        push(`ticker.${instrument_name}.100ms`, { instrument_name, last_price: 101 }),
      ],
    },
    returns: [
      { last: 100 },
      [[600, 1, 4, 1, 2, 9]],
      { last: 101 },
      expect.stringMatching(/^AuthenticationError/),
    ],
  },
  'the balance covers all currencies, and an order may come alone': {
    settings: { options: { currencies: ['BTC', 'ETH'] } },
    // The first call ends with the frame for BTC and the second with the one for ETH. The second
    // result must still hold both totals, 3 and 5, so frames are merged and do not replace each
    // other. The order arrives as a bare object instead of a list, and has to be accepted as one
    // order.
    call: async (exchange) => {
      await exchange.watchBalance();
      return [
        await exchange.watchBalance(),
        await exchange.watchOrders(symbol, undefined, undefined, { currency: 'BTC' }),
      ];
    },
    streams: {
      [url]: [
        ...loggedIn,
        subscribes('user.portfolio.BTC', 'user.portfolio.ETH'),
        push('user.portfolio.btc', { currency: 'BTC', available_funds: 1, maintenance_margin: 1, equity: 3 }),
        push('user.portfolio.eth', { currency: 'ETH', available_funds: 5, maintenance_margin: 0, equity: 5 }),
        subscribes('user.orders.any.BTC.raw'),
        push('user.orders.any.BTC.raw', { instrument_name, order_id: '7', order_state: 'open' }),
      ],
    },
    returns: [
      { BTC: { free: 1, used: 1, total: 3 }, total: { BTC: 3, ETH: 5 } },
      [{ id: '7', status: 'open' }],
    ],
  },
});
