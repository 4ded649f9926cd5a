/*
 * Checks the streaming calls of luno, where one connection per market carries both the order book
 * and the trades. Each script starts with the login, then the snapshot, then updates whose
 * sequence numbers must follow each other. The builders write these frames, and asksOf reduces a
 * book to its asks.
 */
import { expect } from 'vitest';
import { AuthenticationError } from '../../../marlix/base/errors.ts';
import type { Dict } from '../../../marlix/base/records.ts';
import { luno } from '../../../marlix/pro/luno.ts';
import { failureOf, testStreams } from '../streamingHarness.ts';

const stream = 'wss://ws.luno.com/api/1/stream/XBTZAR';
const symbol = 'BTC/ZAR';

const login = { sends: { api_key_id: 'key', api_key_secret: 'secret' } };
/**
 * Each order is written as "price volume id". The sequence is always 1, so the first update that
 * fits has the number 2.
 */
const snapshot = (...orders: string[]) => {
  const asks = orders.map((order) => order.split(' ')).map(([price, volume, id]) => ({ price, volume, id }));
  return { gets: { sequence: '1', asks, bids: [], timestamp: 4 } };
};
/**
 * Without changes the frame alters no order but still counts in the sequence, which is how
 * `update(3, {})` moves a book on or shows a gap.
 */
const update = (sequence: number, changes: Dict) => ({
  gets: {
    sequence: String(sequence),
    trade_updates: [],
    create_update: null,
    delete_update: null,
    timestamp: 5,
    ...changes,
  },
});
const creates = (type: string, order_id: string) => ({
  create_update: { type, order_id, price: '100', volume: '2' },
});
const trades = (...fills: string[][]) => ({
  trade_updates: fills.map(([maker_order_id, base]) => ({ maker_order_id, base, counter: '10' })),
});
/**
 * A level has the order's id as its third member, so orders at one price stay apart.
 */
const asksOf = async (call: Promise<Dict>) => (await call).asks.map((level: number[]) => level.join(' '));

testStreams(luno, { apiKey: 'key', secret: 'secret' }, [{ id: 'XBTZAR', symbol }], {
  'orders are created, traded and deleted one by one, but not before the snapshot': {
    // The update numbered 0 comes before the snapshot, so 'early' never appears. In update 2 the
    // fill of 0.1 leaves 0.2 of order a, the fill of 1 uses up b, and the unknown id changes
    // nothing. Order d joins behind a at the same price. Update 3 adds a bid and deletes c.
    call: async (exchange) => [
      await asksOf(exchange.watchOrderBook(symbol, 2)),
      await asksOf(exchange.watchOrderBook(symbol)),
      await exchange.watchOrderBook(symbol),
    ],
    streams: {
      [stream]: [
        login,
        update(0, creates('ASK', 'early')),
        snapshot('100 0.3 a', '100 1 b', '101 1 c'),
        { gets: '""' },
        update(2, { ...trades(['a', '0.1'], ['b', '1'], ['unknown', '1']), ...creates('ASK', 'd') }),
        update(3, { ...creates('BID', 'e'), delete_update: { order_id: 'c' } }),
      ],
    },
    returns: [
      ['100 0.3 a', '100 1 b'],
      ['100 0.2 a', '100 2 d', '101 1 c'],
      {
        bids: [[100, 2, 'e']],
        asks: [
          [100, 0.2, 'a'],
          [100, 2, 'd'],
        ],
        nonce: 3,
        timestamp: 5,
      },
    ],
  },

  'a book joins the connection of the trades, which have the time of their frame': {
    // The book is kept from the snapshot on, even while only trades are watched: two fills of 1
    // have already taken a from 3 to 1 when the second call starts. There is one login, since no
    // second connection is opened.
    call: async (exchange) => [
      await exchange.watchTrades(symbol, 5),
      await asksOf(exchange.watchOrderBook(symbol)),
    ],
    streams: {
      [stream]: [login, snapshot('100 3 a'), update(2, trades(['a', '1'], ['a', '1'])), update(3, {})],
    },
    returns: [[{ symbol, amount: 1, cost: 10, timestamp: 5 }, { amount: 1 }], ['100 1 a']],
  },

  'a lost frame ends the connection, also while nobody watches the book': {
    // Update 3 right after snapshot 1 means that 2 was lost. That fails the call for trades too,
    // even with `checksum` off, and each failure is followed by a new login and a new snapshot.
    call: async (exchange) => [
      await failureOf(exchange.watchTrades(symbol)),
      await failureOf(exchange.watchTrades(symbol)),
      await asksOf(exchange.watchOrderBook(symbol)),
    ],
    settings: { options: { watchOrderBook: { checksum: false } } },
    streams: {
      [stream]: [
        login,
        snapshot('100 3 a'),
        { gets: '{"sequence":"2","cre' },
        login,
        snapshot('100 3 a'),
        update(3, {}),
        login,
        snapshot('90 1 b'),
      ],
    },
    oddFrames: 1,
    returns: [
      expect.stringMatching(/^BadResponse/),
      'NetworkError: luno BTC/ZAR : the order book needs a new connection',
      ['90 1 b'],
    ],
  },

  'nothing is opened without credentials': {
    settings: { secret: undefined },
    call: (exchange) => exchange.watchOrderBook(symbol),
    streams: {},
    throws: new AuthenticationError('luno requires "secret" credential'),
  },
});
