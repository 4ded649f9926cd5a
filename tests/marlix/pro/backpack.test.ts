/*
 * Runs the streaming client of backpack through scripted sessions on one socket address, which
 * public and private channels share. The builders make requests and pushed events, and the cases
 * set them in order beside the expected results. Private requests carry a signature that is worked
 * out here with node's own crypto, so the client has to sign the same text with the same key to
 * pass.
 */
import { createPrivateKey, sign } from 'node:crypto';
import { expect } from 'vitest';
import type { Dict } from '../../../marlix/base/records.ts';
import { backpack } from '../../../marlix/pro/backpack.ts';
import { failureOf, inTurn, now, testStreams } from '../streamingHarness.ts';

const url = 'wss://ws.backpack.exchange';
const seed = Buffer.alloc(32, 7);
/**
 * The secret is 64 bytes long, and its halves differ: the expected signature comes from the seed
 * alone, so the client must sign with the first 32 bytes.
 */
const credentials = { apiKey: 'key', secret: Buffer.concat([seed, Buffer.alloc(32, 9)]).toString('base64') };
const [spot, swap] = ['SOL/USDC', 'SOL/USDC:USDC'];
const markets = [
  { id: 'SOL_USDC', symbol: spot },
  { id: 'SOL_USDC_PERP', symbol: swap },
];
const timestamp = 1735787045123;

const subscribes = (...params: string[]) => ({ sends: { method: 'SUBSCRIBE', params } });
const unsubscribes = (...params: string[]) => ({ sends: { method: 'UNSUBSCRIBE', params } });
/**
 * E counts microseconds. Its last digits, 999, show that the time is cut and not rounded: the
 * result must be 1735787045123, not one more.
 */
const push = (e: string, data: Dict, stream = '') => ({
  gets: { stream, data: { e, s: 'SOL_USDC', E: 1735787045123999, ...data } },
});
/**
 * A change covers the update numbers U to u, and its bid is written as price and size, so '100 0'
 * takes the level at 100 away.
 */
const depth = (U: number, u: number, bid: string) => push('depth', { U, u, a: [], b: [bid.split(' ')] });
const snapshot = (lastUpdateId: string) => ({ lastUpdateId, asks: [], bids: [['100', '1']] });
const bidsOf = async (call: Promise<Dict>) => (await call).bids.map((level: number[]) => level.join(' '));

/**
 * A bare seed is no pkcs8 key, so the fixed header goes in front of it before createPrivateKey
 * reads it.
 */
const der = Buffer.concat([Buffer.from('302e020100300506032b657004220420', 'hex'), seed]);
const key = createPrivateKey({ key: der, format: 'der', type: 'pkcs8' });
/**
 * The null leaves the digest to the type of the key. The text names no stream and says subscribe
 * even where withSignature wraps an unsubscription, so one signature serves all the private
 * requests here.
 */
const signed = sign(null, Buffer.from(`instruction=subscribe&timestamp=${now}&window=5000`), key);
const withSignature = ({ sends }: Dict) => ({
  sends: { ...sends, signature: ['key', signed.toString('base64'), String(now), '5000'] },
});
/**
 * The id i changes with the size, so two events of one position can be matched by the symbol but
 * not by i. Q differs from q to show which of them gives the contracts.
 */
const position = (q: string) => ({ s: 'SOL_USDC_PERP', i: q, q, Q: '9', B: '100', b: '99', l: 0 });

testStreams(backpack, credentials, markets, {
  'a snapshot that does not reach the parked changes is fetched again; later ones apply unless older or beyond a gap':
    {
      settings: { options: { watchOrderBook: { snapshotDelay: 2 } } },
      // Snapshot 3 would need a change that starts by 4, but the first parked one starts at 6, so
      // a second is fetched. On snapshot 9 the range 6 to 9 is dropped, and 10 to 12 and 13 join.
      // Later 12 is older and ignored, while 13 is the current number and still applies. After 21
      // comes 23: the missing 22 fails the call and removes the book.
      call: async (exchange) => [
        await bidsOf(exchange.watchOrderBook(spot)),
        await bidsOf(exchange.watchOrderBook(spot)),
        await bidsOf(exchange.watchOrderBook(spot)),
        await failureOf(exchange.watchOrderBook(spot)),
        Object.keys(exchange.orderbooks),
      ],
      dialogue: { 'GET /api/v1/depth?symbol=SOL_USDC': inTurn(snapshot('3'), snapshot('9')) },
      streams: {
        [url]: [
          subscribes('depth.SOL_USDC'),
          depth(6, 9, '109 1'),
          depth(10, 12, '99 1'),
          depth(13, 13, '98 1'),
          { after: 'GET /api/v1/depth?*' },
          { after: 'GET /api/v1/depth?*' },
          depth(12, 12, '112 1'),
          depth(13, 13, '98 2'),
          depth(14, 21, '100 0'),
          depth(23, 23, '97 1'),
        ],
      },
      returns: [
        ['100 1', '99 1', '98 1'],
        ['100 1', '99 1', '98 2'],
        ['99 1', '98 2'],
        expect.stringMatching(/^ChecksumError/),
        [],
      ],
    },

  'tickers are given together with those known; a refusal or an unsubscription ends the wait': {
    // The refused ticker is subscribed again by the next call. watchTickers then asks for the swap
    // alone and adds the spot ticker it already knows. In the last pair the watch stands first, so
    // that a call is waiting when the unsubscription ends it.
    call: async (exchange) => [
      await failureOf(exchange.watchTicker(spot)),
      await exchange.watchTicker(spot),
      await exchange.watchTickers([spot, swap]),
      await exchange.watchBidsAsks([spot]),
      ...(await Promise.all([failureOf(exchange.watchBidsAsks([spot])), exchange.unWatchBidsAsks([spot])])),
    ],
    streams: {
      [url]: [
        subscribes('ticker.SOL_USDC'),
        { gets: { error: { code: 4006, message: 'Invalid stream' } } },
        subscribes('ticker.SOL_USDC'),
        push('ticker', { o: '90', c: '100', v: '2', V: '190' }),
        subscribes('ticker.SOL_USDC_PERP'),
        push('ticker', { s: 'SOL_USDC_PERP', c: '101' }),
        subscribes('bookTicker.SOL_USDC'),
        push('bookTicker', { a: '101', A: '1', b: '99', B: '2' }),
        unsubscribes('bookTicker.SOL_USDC'),
      ],
    },
    returns: [
      'ExchangeError: backpack Invalid stream',
      { timestamp, open: 90, last: 100, baseVolume: 2, quoteVolume: 190 },
      { [spot]: { last: 100 }, [swap]: { last: 101 } },
      { [spot]: { ask: 101, askVolume: 1, bid: 99, bidVolume: 2 } },
      expect.stringMatching(/^UnsubscribeError/),
      true,
    ],
  },

  'a trade is that of its taker, and candles stand under the timeframe that was asked for': {
    // With m true the buyer was the maker, so the taker is the seller: side sell and order
    // 'seller'. The candle frame tells its interval by the stream name alone. Its start has no
    // zone and must be read as UTC, whatever the zone of the machine.
    call: async (exchange) => [
      await exchange.watchTrades(spot),
      await exchange.watchOHLCV(swap, '1M'),
      await exchange.unWatchOHLCV(swap, '1M'),
    ],
    streams: {
      [url]: [
        subscribes('trade.SOL_USDC'),
        push('trade', { t: 7, p: '100', q: '2', m: true, a: 'seller', b: 'buyer' }),
        subscribes('kline.1month.SOL_USDC_PERP'),
        push(
          'kline',
          {
            s: 'SOL_USDC_PERP',
            t: '2025-01-01T00:00:00',
            T: '2025-02-01T00:00:00',
            o: '1',
            h: '4',
            l: '1',
            c: '2',
            v: '9',
          },
          'kline.1month.SOL_USDC_PERP',
        ),
        unsubscribes('kline.1month.SOL_USDC_PERP'),
      ],
    },
    returns: [
      [{ id: '7', timestamp, side: 'sell', order: 'seller', takerOrMaker: 'taker', cost: 200 }],
      [[1735689600000, 1, 4, 1, 2, 9]],
      true,
    ],
  },

  'private messages are signed; ending the orders of all markets leaves those of one': {
    // Either call has its own stream, so the fill still arrives after the general one has ended.
    // That fill has no q: the amount of 2 is kept from the placed order, and the average is Z / z
    // = 200 / 2 = 100.
    call: async (exchange) => [
      await Promise.all([exchange.watchOrders(), exchange.watchOrders(swap)]).then(([orders]) => orders),
      await exchange.unWatchOrders(),
      await exchange.watchOrders(swap),
    ],
    streams: {
      [url]: [
        withSignature(subscribes('account.orderUpdate')),
        withSignature(subscribes('account.orderUpdate.SOL_USDC_PERP')),
        push('triggerPlaced', {
          s: 'SOL_USDC_PERP',
          i: 'o1',
          X: 'TriggerPending',
          S: 'Ask',
          q: '2',
          P: '90',
        }),
        withSignature(unsubscribes('account.orderUpdate')),
        push('orderFill', { s: 'SOL_USDC_PERP', i: 'o1', X: 'Filled', l: '0.5', z: '2', Z: '200' }),
      ],
    },
    returns: [
      [{ id: 'o1', side: 'sell', triggerPrice: 90 }],
      true,
      [{ status: 'closed', amount: 2, filled: 2, average: 100 }],
    ],
  },

  'a fill tells only its own fee, and an order keeps the sum': {
    // While z is a running total, 1 and then 3, n is the fee of one fill. The order therefore has
    // to add 0.02 and 0.03 to 0.05.
    call: async (exchange) => [
      await exchange.watchOrders(),
      // The records of a list change with their orders.
      { ...(await exchange.watchOrders())[0] },
      await exchange.watchOrders(),
    ],
    streams: {
      [url]: [
        withSignature(subscribes('account.orderUpdate')),
        push('orderAccepted', { i: 'o1', X: 'New', q: '9', y: true, r: true }),
        push('orderFill', {
          i: 'o1',
          X: 'PartiallyFilled',
          t: 1,
          l: '1',
          z: '1',
          L: '20',
          n: '0.02',
          N: 'USDC',
        }),
        push('orderFill', {
          i: 'o1',
          X: 'PartiallyFilled',
          t: 2,
          l: '2',
          z: '3',
          L: '20',
          n: '0.03',
          N: 'USDC',
        }),
        push('orderCancelled', { i: 'o1', X: 'Cancelled', z: '3' }),
      ],
    },
    returns: [
      [{ id: 'o1', postOnly: true, reduceOnly: true }],
      { fee: { cost: 0.02, currency: 'USDC' } },
      [{ fee: { cost: 0.05, currency: 'USDC' } }],
    ],
  },

  'a short that is closed is no long position': {
    // A size of 0 has no sign, so the side has to come from the short that was known before.
    call: (exchange) => exchange.watchPositions([swap]).then(() => exchange.watchPositions([swap])),
    streams: {
      [url]: [
        withSignature(subscribes('account.positionUpdate.SOL_USDC_PERP')),
        { gets: { stream: 'account.positionUpdate.SOL_USDC_PERP', data: [position('-2')] } },
        push('positionClosed', position('0')),
      ],
    },
    returns: [{ side: 'short', contracts: 0 }],
  },

  'a position has its own size from the start, and leaves no old side behind when it turns': {
    // Going from 2 to -1 yields two records, the long emptied to 0 and the new short of 1.
    call: (exchange) => exchange.watchPositions([swap]).then(() => exchange.watchPositions([swap])),
    streams: {
      [url]: [
        withSignature(subscribes('account.positionUpdate.SOL_USDC_PERP')),
        { gets: { stream: 'account.positionUpdate.SOL_USDC_PERP', data: [position('2')] } },
        push('positionUpdated', position('-1')),
      ],
    },
    returns: [
      { side: 'long', contracts: 0 },
      {
        side: 'short',
        contracts: 1,
        entryPrice: 100,
        liquidationPrice: undefined,
        hedged: false,
        timestamp,
      },
    ],
  },
});
