/*
 * Plays scripted websocket conversations against the gemini client and compares what its watch
 * methods give back. A case pairs a `call` with `streams`, a map from a connection's address to
 * its steps in order: `sends` is a message expected from the client, `gets` a frame handed to it,
 * `opens` a fresh connection and the headers it must carry. Small builders turn short strings into
 * frames, so the numbers in `returns` can be traced back to them.
 */
import { createHmac } from 'node:crypto';
import { expect } from 'vitest';
import type { Dict } from '../../../marlix/base/records.ts';
import { gemini } from '../../../marlix/pro/gemini.ts';
import { failureOf, now, testStreams } from '../streamingHarness.ts';

const marketData = 'wss://api.gemini.com/v2/marketdata';
const multi = '/v1/multimarketdata?symbols=btcusd,ethusd&heartbeat=true&trades=false&bids=true&offers=true';
const [BTC, ETH] = ['BTC/USD', 'ETH/USD'];
const markets = [
  { id: 'btcusd', symbol: BTC },
  { id: 'ethusd', symbol: ETH },
];

const subscribes = (name: string) => ({
  sends: { type: 'subscribe', subscriptions: [{ name, symbols: ['BTCUSD'] }] },
});
/**
 * 'buy 100 1' becomes ['buy', '100', '1']: side, price, size. A size of 0 takes the price out of
 * the book.
 */
const l2 = (changes: string[], trades?: Dict[]) => ({
  gets: { type: 'l2_updates', symbol: 'BTCUSD', changes: changes.map((change) => change.split(' ')), trades },
});
/**
 * `remaining` is the amount left at a price, so 0 removes it. The fixed eventId comes back as the
 * book's nonce of 5.
 */
const events = (...changes: string[]) => ({
  gets: {
    type: 'update',
    eventId: 5,
    events: changes
      .map((change) => change.split(' '))
      .map(([symbol, side, price, remaining]) => ({
        type: 'change',
        reason: 'initial',
        symbol,
        side,
        price,
        remaining,
      })),
  },
});
/**
 * The filled amount follows from 3 minus `remaining_amount`: '2' left means 1 filled, '0' means 3.
 */
const order = (type: string, remaining_amount: string, more: Dict = {}) => ({
  gets: [{ type, order_id: '7', symbol: 'btcusd', original_amount: '3', remaining_amount, ...more }],
});
/**
 * The base64 is compared as text, so the order of the JSON keys and the absence of spaces count.
 * The signature is taken over this base64, not over the JSON.
 */
const payloadWith = (nonce: number) => btoa(`{"request":"/v1/order/events","nonce":${nonce}}`);
const payload = payloadWith(now);
const firstTrade = { event_id: 1, price: '100', quantity: '2', side: 'buy' };

testStreams(gemini, { apiKey: 'account-key', secret: 'secret' }, markets, {
  'a book that joins the trades of its market has been kept from their first frame': {
    // The book is asked for after the first frame has gone by, and no second subscription is sent.
    // Bid 99 and ask 101 stand in that frame alone, so they can be returned only if it was kept;
    // the second frame merely removes bid 100.
    call: async (exchange) => [await exchange.watchTrades(BTC), await exchange.watchOrderBook(BTC)],
    streams: {
      [marketData]: [
        subscribes('l2'),
        l2(['buy 100 1', 'buy 99 2', 'sell 101 3'], [firstTrade]),
        l2(['buy 100 0']),
      ],
    },
    returns: [[{ id: '1', symbol: BTC, cost: 200 }], { bids: [[99, 2]], asks: [[101, 3]] }],
  },
  'a frame that is lost while only trades are watched ends the connection, so that no change passes for a book':
    {
      call: async (exchange) => {
        // This leaves a running book with bid 100 that nobody has asked for. The cut-off JSON then
        // fails the second call, and the book comes from a new connection: bid 90 alone, with no
        // trace of 100.
        await exchange.watchTrades(BTC);
        return [await failureOf(exchange.watchTrades(BTC)), await exchange.watchOrderBook(BTC)];
      },
      streams: {
        [marketData]: [
          subscribes('l2'),
          l2(['buy 100 1'], [firstTrade]),
          { gets: '{"type":' },
          { opens: {} },
          subscribes('l2'),
          l2(['buy 90 1']),
        ],
      },
      oddFrames: 1,
      returns: [expect.stringMatching(/^BadResponse/), { bids: [[90, 1]] }],
    },
  'the connection tells books from best prices, and each event goes to its own market': {
    // ETH is read from `orderbooks` because the first call returns BTC. The last call returns BTC
    // alone, as its frame has no ETH event. There the new best bid 99 comes before the removal of
    // 100, which must not wipe it, and ask 101 stays from the frame before.
    call: async (exchange) => [
      await exchange.watchOrderBookForSymbols([BTC, ETH]),
      exchange.orderbooks[ETH],
      await exchange.watchBidsAsks([BTC, ETH]),
      await exchange.watchBidsAsks([BTC, ETH]),
    ],
    streams: {
      [multi]: [events('BTCUSD bid 100 1', 'ETHUSD ask 10 2')],
      [`${multi}&top_of_book=true`]: [
        events('BTCUSD bid 100 1', 'BTCUSD ask 101 2', 'ETHUSD bid 9 1'),
        events('BTCUSD bid 99 4', 'BTCUSD bid 100 0'),
      ],
    },
    returns: [
      { symbol: BTC, bids: [[100, 1]], asks: [], nonce: 5 },
      { bids: [], asks: [[10, 2]] },
      { [BTC]: { bid: 100, ask: 101 }, [ETH]: { bid: 9 } },
      { [BTC]: { bid: 99, bidVolume: 4, ask: 101, timestamp: now } },
    ],
  },
  'a refused subscription is tried again, and candles come newest first': {
    // The error result fails the first call, and the second must send the same subscription again
    // on the same connection instead of waiting for the refused one.
    call: async (exchange) => [
      await failureOf(exchange.watchOHLCV(BTC, '1h')),
      await exchange.watchOHLCV(BTC, '1h'),
    ],
    streams: {
      [marketData]: [
        subscribes('candles_1hr'),
        { gets: { result: 'error' } },
        subscribes('candles_1hr'),
        {
          gets: {
            type: 'candles_1hr_updates',
            symbol: 'BTCUSD',
            changes: [120, 60].map((time) => [time, 1, 4, 1, 2, 9]),
          },
        },
      ],
    },
    returns: ['ExchangeError: {"result":"error"}', [60, 120].map((time) => [time, 1, 4, 1, 2, 9])],
  },
  'orders come over a signed connection; neither a partial fill nor a refused cancel ends one': {
    settings: { options: { nonce: 'milliseconds' } },
    call: async (exchange) => {
      // Status follows the remaining amount, not the event type: a 'fill' with 2 left is still
      // open, and so is the order after 'cancel_rejected'. Later frames carry no `behavior`, so PO
      // has to survive from the first one.
      const next = async () =>
        (await exchange.watchOrders(BTC)).map((o) => `${o.status} ${o.filled} ${o.timeInForce}`);
      return [...(await next()), ...(await next()), ...(await next()), exchange.options.ws];
    },
    streams: {
      '/v1/order/events?eventTypeFilter=initial&*': [
        {
          opens: {
            'x-gemini-apikey': 'account-key',
            'x-gemini-payload': payload,
            'x-gemini-signature': createHmac('sha384', 'secret').update(payload).digest('hex'),
          },
        },
        order('fill', '2', { behavior: 'maker-or-cancel' }),
        order('cancel_rejected', '2'),
        order('fill', '0'),
      ],
    },
    returns: ['open 1 PO', 'open 1 PO', 'closed 3 PO', undefined],
  },
  'a time-based nonce stays with the clock': {
    settings: { options: { nonce: 'seconds' } },
    // Taking a nonce beforehand would push a counter to one past the clock; the payload must still
    // hold now / 1000.
    call: (exchange) => {
      exchange.nextNonce();
      return exchange.watchOrders(BTC);
    },
    streams: {
      '/v1/order/events?eventTypeFilter=initial&*': [
        { opens: { 'x-gemini-payload': payloadWith(now / 1000) } },
        order('booked', '3'),
      ],
    },
    returns: [{ id: '7' }],
  },
  'an error costs no book that is running, for its next change would pass for a whole one': {
    // The race ends with the candles and leaves the trades call pending, wrapped in failureOf so
    // that its later rejection is handled. The error frame then fails the waiting calls, but the
    // book stays: 'buy 100 2' changes bid 100, and ask 101 is still there from the first frame.
    call: async (exchange) => {
      await Promise.race([failureOf(exchange.watchTrades(BTC)), exchange.watchOHLCV(BTC)]);
      return [await failureOf(exchange.watchOrderBook(BTC)), await exchange.watchOrderBook(BTC)];
    },
    streams: {
      [marketData]: [
        subscribes('l2'),
        subscribes('candles_1m'),
        l2(['buy 100 1', 'sell 101 3']),
        { gets: { type: 'candles_1m_updates', symbol: 'BTCUSD', changes: [[60, 1, 4, 1, 2, 9]] } },
        { gets: { result: 'error' } },
        l2(['buy 100 2']),
      ],
    },
    returns: [expect.stringMatching(/^ExchangeError/), { bids: [[100, 2]], asks: [[101, 3]] }],
  },
});
