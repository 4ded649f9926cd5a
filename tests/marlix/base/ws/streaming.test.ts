/*
 * Runs the venue's streaming calls against scripted connections. In each case "call" uses the
 * exchange, "streams" lists by address what the client has to send and what it then gets,
 * "dialogue" answers its HTTP requests, and "returns" or "throws" is the expected end. The steps
 * of a script are in order, so a message sent twice, too early or not at all breaks the case. The
 * last test stands apart: it uses real timers to check the renewal of keys.
 */
import { expect, test } from 'vitest';
import {
  AuthenticationError,
  ExchangeClosedByUser,
  ExchangeError,
  NetworkError,
  UnsubscribeError,
} from '../../../../marlix/base/errors.ts';
import { gzipped, inTurn, now, reply, testStreams } from '../../streamingHarness.ts';
import { venue } from '../../venue.ts';

const url = 'wss://venue.test/stream';
const markets = [
  { id: 'BTCEUR', symbol: 'BTC/EUR' },
  { id: 'ETHEUR', symbol: 'ETH/EUR' },
];
/**
 * The time comes from the harness, since the message is compared as a whole. Cases with a second
 * login replace the id by 2, because each attempt takes a new one.
 */
const login = { id: 1, login: 'key', time: now };
const trade = (id: number) => ({ gets: { market: 'BTCEUR', trades: [[id, 100, 1000 + id]] } });
/**
 * Turns a failure into text, so that a case can list it among its results. It is attached with
 * catch as soon as the call is made, before the rejection can go unhandled.
 */
const nameOf = (error: Error) => `${error.name}: ${error.message}`;

testStreams(venue, { apiKey: 'key', secret: 'secret' }, markets, {
  'two callers share one subscription, and the next call gets only what is new': {
    call: async (exchange) => {
      // Both calls start before a frame has come, so one "sub" must serve them and trade 1 answers
      // both. The third call starts later and waits for trade 2.
      const both = [exchange.watchTrades('BTC/EUR'), exchange.watchTrades('BTC/EUR')];
      return [...(await Promise.all(both)), await exchange.watchTrades('BTC/EUR')];
    },
    streams: { [url]: [{ sends: { sub: 'trades:BTCEUR' } }, trade(1), trade(2)] },
    returns: [[{ id: 1 }], [{ id: 1 }], [{ id: 2 }]],
  },
  'an update of the same candle counts once': {
    // Both frames carry the time 60000, so the second one replaces the candle and does not add a
    // row. The first result, too, is expected with the values of the second frame; the rows are
    // compared only after both calls have ended.
    call: async (exchange) => [await exchange.watchOHLCV('BTC/EUR'), await exchange.watchOHLCV('BTC/EUR')],
    streams: {
      [url]: [
        { sends: { sub: 'candles-M1:BTCEUR' } },
        { gets: { market: 'BTCEUR', candle: [60000, 1, 1, 1, 1, 1] } },
        { gets: { market: 'BTCEUR', candle: [60000, 1, 2, 1, 2, 3] } },
      ],
    },
    returns: [[[60000, 1, 2, 1, 2, 3]], [[60000, 1, 2, 1, 2, 3]]],
  },
  'an unsubscription fails who waits, drops the trades and lets the next call subscribe again': {
    call: async (exchange) => {
      const trades = exchange.watchTrades('BTC/EUR');
      // This shares the subscription of the call above and is answered by the same trade 1, so the
      // stream is known to run before it is ended.
      await exchange.watchTrades('BTC/EUR');
      const waiting = exchange.watchTrades('BTC/EUR').catch(nameOf);
      const confirmed = await exchange.unWatchTrades('BTC/EUR');
      // Has to be read before the last watch, which fills the trades of this symbol again.
      const isForgotten = !('BTC/EUR' in exchange.trades);
      return [await trades, confirmed, await waiting, isForgotten, await exchange.watchTrades('BTC/EUR')];
    },
    streams: {
      [url]: [
        { sends: { sub: 'trades:BTCEUR' } },
        trade(1),
        { sends: { id: 1, unsub: 'trades:BTCEUR' } },
        { gets: { unsubbed: 1 } },
        { sends: { sub: 'trades:BTCEUR' } },
        trade(2),
      ],
    },
    returns: [[{ id: 1 }], true, nameOf(new UnsubscribeError('venue trades:BTC/EUR')), true, [{ id: 2 }]],
  },
  'private streams share one login': {
    // The first two calls start together and both get order "a", which matches the symbol of the
    // second. The third call takes orders of all symbols and gets "b" alone, without another login
    // or "sub".
    call: async (exchange) => [
      ...(await Promise.all([exchange.watchOrders(), exchange.watchOrders('BTC/EUR')])),
      await exchange.watchOrders(),
    ],
    streams: {
      [url]: [
        { sends: login },
        { gets: { login: 'ok' } },
        { sends: { sub: 'orders' } },
        { gets: { order: { id: 'a', symbol: 'BTC/EUR', timestamp: 1 } } },
        { gets: { order: { id: 'b', symbol: 'ETH/EUR', timestamp: 1 } } },
      ],
    },
    returns: [[{ id: 'a' }], [{ id: 'a' }], [{ id: 'b' }]],
  },
  'a refused login fails its callers only, and the next call tries again': {
    call: async (exchange) => {
      const trades = exchange.watchTrades('BTC/EUR');
      // The public trades are requested first and wait on the same connection. The refusal must
      // fail the two order calls and leave that one waiting, until trade 1 comes at the end of the
      // script.
      const refusals = [exchange.watchOrders(), exchange.watchOrders()].map((call) => call.catch(nameOf));
      return [await Promise.all(refusals), await exchange.watchOrders(), await trades];
    },
    streams: {
      [url]: [
        { sends: { sub: 'trades:BTCEUR' } },
        { sends: login },
        { gets: { error: '401' } },
        { sends: { ...login, id: 2 } },
        { gets: { login: 'ok' } },
        { sends: { sub: 'orders' } },
        { gets: { order: { id: 'a', symbol: 'BTC/EUR', timestamp: 1 } } },
        trade(1),
      ],
    },
    returns: [Array(2).fill(nameOf(new AuthenticationError('venue 401'))), [{ id: 'a' }], [{ id: 1 }]],
  },
  'a login that is confirmed twice leaves nobody waiting': {
    // The extra confirmation comes when nobody waits for a login. The second call then logs in
    // once more, with the id 2, but does not repeat the subscription to the orders, and it must
    // still get order "b".
    call: async (exchange) => [await exchange.watchOrders(), await exchange.watchOrders()],
    streams: {
      [url]: [
        { sends: login },
        { gets: { login: 'ok' } },
        { gets: { login: 'ok' } },
        { sends: { sub: 'orders' } },
        { gets: { order: { id: 'a', symbol: 'BTC/EUR', timestamp: 1 } } },
        { sends: { ...login, id: 2 } },
        { gets: { login: 'ok' } },
        { gets: { order: { id: 'b', symbol: 'BTC/EUR', timestamp: 1 } } },
      ],
    },
    returns: [[{ id: 'a' }], [{ id: 'b' }]],
  },
  'a logger of the caller sees what is sent, but no credentials': {
    call: async (exchange) => {
      const lines: unknown[] = [];
      // The logger is set on the exchange itself, and its values are collected flat. Of the lines
      // that contain a login just one may be left, with the key replaced by "***", while the
      // script checks that the real key went out on the wire.
      exchange.log = (...values) => lines.push(...values);
      exchange.verbose = true;
      await exchange.authenticate();
      return lines.filter((line) => /"login":/.test(String(line)));
    },
    settings: { apiKey: 'long-api-key' },
    streams: { [url]: [{ sends: { ...login, login: 'long-api-key' } }, { gets: { login: 'ok' } }] },
    returns: [JSON.stringify({ ...login, login: '***' })],
  },
  'without credentials nothing is sent': {
    // The empty script allows no connection, so the lack of a key has to show before one is
    // opened.
    call: (exchange) => exchange.watchOrders(),
    settings: { apiKey: '' },
    streams: {},
    throws: new AuthenticationError('venue requires "apiKey" credential'),
  },
  'a closed connection fails who waits, and the next call subscribes on a new one': {
    // The first call is caught, so that the second starts only after the close with code 1012. The
    // script then expects the same subscription to be sent again, as nothing of the old one may
    // count on a new connection.
    call: async (exchange) => [
      await exchange.watchTrades('BTC/EUR').catch(nameOf),
      await exchange.watchTrades('BTC/EUR'),
    ],
    streams: {
      [url]: [
        { opens: { host: 'venue.test' } },
        { sends: { sub: 'trades:BTCEUR' } },
        { closes: 1012 },
        { sends: { sub: 'trades:BTCEUR' } },
        trade(1),
      ],
    },
    returns: [nameOf(new NetworkError('connection closed by remote server, closing code 1012')), [{ id: 1 }]],
  },
  'close fails who waits': {
    call: async (exchange) => {
      const trades = exchange.watchTrades('BTC/EUR');
      // The delay leaves time for the subscription to go out, so that close meets a call that is
      // really waiting.
      setTimeout(() => void exchange.close(), 20);
      return trades;
    },
    streams: { [url]: [{ sends: { sub: 'trades:BTCEUR' } }] },
    throws: new ExchangeClosedByUser('venue closedByUser'),
  },
  'a book is loaded once updates have come, and takes in those that follow the snapshot': {
    call: async (exchange) => {
      const { bids, asks, nonce } = await exchange.watchOrderBook('BTC/EUR');
      // Copied at once, because the update with the sequence 8 is to change the book later. The
      // snapshot has the sequence 5, so the update 5 with size 7 at 99 is passed over; 6 adds the
      // bid 98, and 7 removes the ask 101 and adds 102.
      const loaded = { bids: [...bids], asks: [...asks], nonce };
      // The script holds the update 8 back until this message arrives, so the first state is
      // copied before the book changes.
      void exchange.client(url).send('go on');
      return [loaded, await exchange.watchOrderBook('BTC/EUR')];
    },
    dialogue: { 'GET /depth': { sequence: 5, bids: [['99', '1']], asks: [['101', '1']] } },
    streams: {
      [url]: [
        { sends: { sub: 'book:BTCEUR' } },
        { gets: { market: 'BTCEUR', book: { sequence: 5, bids: [['99', '7']] } } },
        { gets: { market: 'BTCEUR', book: { sequence: 6, bids: [['98', '2']] } } },
        {
          gets: {
            market: 'BTCEUR',
            book: {
              sequence: 7,
              asks: [
                ['101', '0'],
                ['102', '3'],
              ],
            },
          },
        },
        { sends: 'go on' },
        { gets: { market: 'BTCEUR', book: { sequence: 8, bids: [['98', '0']] } } },
      ],
    },
    returns: [
      {
        bids: [
          [99, 1],
          [98, 2],
        ],
        asks: [[102, 3]],
        nonce: 7,
      },
      { bids: [[99, 1]], asks: [[102, 3]], nonce: 8 },
    ],
  },
  'updates of a lost connection are not counted among those of the next': {
    // The updates 5 and 6 belong to the connection that closes. The second call must start from
    // the snapshot 8 and the updates 9 and 10 alone; had the older ones been kept, the bid at 97
    // could turn up beside the one at 99.
    call: async (exchange) => [
      await exchange.watchOrderBook('BTC/EUR').catch((error) => error.name),
      await exchange.watchOrderBook('BTC/EUR'),
    ],
    dialogue: { 'GET /depth': inTurn({ sequence: 4 }, { sequence: 8 }) },
    streams: {
      [url]: [
        { sends: { sub: 'book:BTCEUR' } },
        { gets: { market: 'BTCEUR', book: { sequence: 5, bids: [['97', '1']] } } },
        { gets: { market: 'BTCEUR', book: { sequence: 6 } } },
        { closes: 1001 },
        { sends: { sub: 'book:BTCEUR' } },
        { gets: { market: 'BTCEUR', book: { sequence: 9, bids: [['99', '1']] } } },
        { gets: { market: 'BTCEUR', book: { sequence: 10 } } },
      ],
    },
    returns: ['NetworkError', { bids: [[99, 1]], nonce: 10 }],
  },
  'a book whose snapshots stay behind fails, and its connection with it': {
    // The first update kept is 8, so a snapshot would need at least the sequence 7 to join it. The
    // answers 1, 2 and 3 are all too old, and after the third one the call gives up.
    call: (exchange) => exchange.watchOrderBook('BTC/EUR'),
    dialogue: { 'GET /depth': inTurn({ sequence: 1 }, { sequence: 2 }, { sequence: 3 }) },
    streams: {
      [url]: [
        { sends: { sub: 'book:BTCEUR' } },
        { gets: { market: 'BTCEUR', book: { sequence: 8 } } },
        { gets: { market: 'BTCEUR', book: { sequence: 9 } } },
      ],
    },
    throws: new ExchangeError('venue nonce is behind the cache after 3 tries.'),
  },
  'the snapshot of the positions is loaded once; updates go to those who asked for their symbols': {
    // Both calls share one subscription and one request. The update holds both symbols, and the
    // second caller gets just ETH/EUR; the unknown X/Y in its list does no harm.
    call: async (exchange) =>
      Promise.all([exchange.watchPositions(), exchange.watchPositions(['ETH/EUR', 'X/Y'])]),
    dialogue: { 'GET /positions': [{ symbol: 'BTC/EUR', side: 'long' }] },
    streams: {
      [url]: [
        { sends: { sub: 'positions' } },
        {
          gets: {
            positions: [
              { symbol: 'BTC/EUR', side: 'long' },
              { symbol: 'ETH/EUR', side: 'short' },
            ],
          },
        },
      ],
    },
    returns: [[{ symbol: 'BTC/EUR' }, { symbol: 'ETH/EUR' }], [{ symbol: 'ETH/EUR' }]],
  },
  'a failed snapshot fails its callers, and the next call loads again': {
    call: async (exchange) => {
      // The subscription outlives the failed request: "sub" stands once in the script, while the
      // dialogue has a second answer, an empty list. The position that the second call returns
      // thus comes from the stream.
      const failure = await exchange.watchPositions().catch((error) => error.name);
      return [failure, await exchange.watchPositions()];
    },
    dialogue: { 'GET /positions': inTurn(reply({ status: 500, body: 'out of order' }), []) },
    streams: {
      [url]: [
        { sends: { sub: 'positions' } },
        { gets: { positions: [{ symbol: 'BTC/EUR', side: 'long' }] } },
      ],
    },
    returns: ['ExchangeNotAvailable', [{ symbol: 'BTC/EUR' }]],
  },
  'compressed frames are read': {
    // The frame arrives as gzipped bytes and must give the same trade as plain text would. The
    // cookie is expected in the handshake as it was set, with its blank not encoded.
    call: (exchange) => exchange.watchTrades('BTC/EUR'),
    settings: { options: { ws: { gunzip: true, cookies: { session: 'a b' } } } },
    streams: {
      [url]: [
        { opens: { cookie: 'session=a b' } },
        { sends: { sub: 'trades:BTCEUR' } },
        { gets: gzipped(trade(1).gets) },
      ],
    },
    returns: [{ id: 1 }],
  },
});

test('a key is renewed while it is needed, and never after close', async () => {
  const exchange = new venue();
  const renewed = { briefly: 0, always: 0 };
  // The third argument tells whether the key is still needed. It turns false once two renewals are
  // counted, so this one ends by itself while the other goes on.
  exchange.renewEvery(
    2,
    async () => renewed.briefly++,
    () => renewed.briefly < 2,
  );
  exchange.renewEvery(2, async () => renewed.always++);
  await expect.poll(() => renewed.always).toBeGreaterThan(4);
  await exchange.close();
  // A copy of the number, taken after close has finished. Twenty milliseconds are ten periods, so
  // a timer left behind would raise the count in the object and fail the comparison.
  const { always } = renewed;
  await exchange.sleep(20);
  expect(renewed).toEqual({ briefly: 2, always });
});
