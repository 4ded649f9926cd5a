/*
 * Runs the order book streaming of `venue` against scripted exchanges, one case per title in a
 * single table. Each case makes its calls on an exchange while the frames under `url`, and
 * sometimes HTTP replies to `GET /depth`, are played in the listed order, and then compares the
 * outcome with `returns`. Books are written as compact "price x size" text both in the frames and
 * in the results, so a case can be traced by hand. The update numbers decide which frames count,
 * so the order and numbering within a script matter.
 */
import { expect } from 'vitest';
import { InvalidNonce } from '../../../../marlix/base/errors.ts';
import type { Dict } from '../../../../marlix/base/records.ts';
import { failureOf, inTurn, reply, testStreams } from '../../streamingHarness.ts';
import { venue } from '../../venue.ts';
import { BTC, credentials, ETH, markets, ok, sub, trade, unsub, url } from './venueFrames.ts';

/** Bids as "price x size". */
const levels = (text: string) => (text ? text.split(',').map((level) => level.split('x')) : []);
/**
 * `first` equals `last` unless `more` overrides it, which works because `more` is spread last. So
 * `change(7, '98x2', { first: 4 })` covers 4 to 7 with the single bid `['98', '2']`. Empty text
 * gives no levels.
 */
const frame =
  (kind: string) =>
  (last: number, bids = '', more: Dict = {}, market = 'BTCEUR') => ({
    gets: { market, [kind]: { first: last, last, bids: levels(bids), ...more } },
  });
const [book, change] = [frame('book'), frame('change')];
/** So many levels from 100 down. */
const steps = (count: number, size = 1) =>
  Array.from({ length: count }, (_, i) => `${100 - i}x${size}`).join();
const depth = (last: number, bids = '') => ({ last, bids: levels(bids) });
const books = sub('book:BTCEUR');
/**
 * The text goes into a regular expression unescaped, so characters special to patterns would not
 * be matched literally.
 */
const startsWith = (text: string) => expect.stringMatching(`^${text}`);

/** What so many calls give, one after the other: the bids, or the name of the error. */
async function watch(exchange: venue, calls: number, limit?: number, params?: Dict): Promise<string[]> {
  const seen = [];
  // A failed call fills a slot just as a book does, so a case can watch a book break and recover
  // within one run.
  while (seen.length < calls) {
    const next = exchange.watchOrderBook(BTC, limit, params);
    // The bids become text as soon as the call settles, so later updates to the book cannot change
    // what was recorded.
    seen.push(
      await next.then(
        ({ bids }) => bids.map((level) => level.join('x')).join(),
        ({ name }) => name,
      ),
    );
  }
  return seen;
}

const loaded = (bookSnapshot: unknown, checksum = true) => ({
  options: { bookSnapshot, watchOrderBook: { checksum, snapshotRetryDelay: 1 } },
});

testStreams(venue, credentials, markets, {
  'a book begins with its snapshot and takes each update once': {
    // Updates 4 and 5 are already covered by snapshot 5. The one spanning 4 to 7 overlaps it but
    // brings news, so it is taken.
    call: (exchange) => watch(exchange, 2),
    streams: {
      [url]: [books, change(4, '1x1'), book(5, '99x1'), change(5, '2x2'), change(7, '98x2', { first: 4 })],
    },
    returns: ['99x1', '99x1,98x2'],
  },
  "a caller's limit costs the live book nothing": {
    // 97 must still be there once 99 is gone. It would be lost if the limit of 2 cut the stored
    // book instead of the answer.
    call: (exchange) => watch(exchange, 2, 2),
    streams: { [url]: [books, book(1, '99x1,98x1,97x1'), change(2, '99x0')] },
    returns: ['99x1,98x1', '98x1,97x1'],
  },
  'a book keeps the depth that it was subscribed with, also for another caller and in the unsubscription': {
    // At depth 2, adding 99 pushes out 97, so removing 98 leaves 99 alone. The second caller's
    // depth of 9 neither widens the book nor subscribes again.
    call: async (exchange) => {
      const seen = [
        await watch(exchange, 2, undefined, { depth: 2 }),
        await watch(exchange, 1, 9, { depth: 9 }),
      ];
      return [...seen, await exchange.unWatchOrderBook(BTC), BTC in exchange.orderbooks];
    },
    streams: {
      [url]: [
        sub('book2:BTCEUR'),
        book(1, '98x1,97x1'),
        change(2, '99x1'),
        change(3, '98x0'),
        unsub('book2:BTCEUR'),
        ok,
      ],
    },
    returns: [['98x1,97x1', '99x1,98x1'], ['99x1'], true, false],
  },
  'a gap fails that book alone, and the next call starts afresh': {
    call: async (exchange) => {
      // Started but not awaited, since its snapshot is the last frame. It stays pending while the
      // other book breaks on 3 after 1.
      const other = exchange.watchOrderBook(ETH);
      return [await watch(exchange, 3), await other];
    },
    streams: {
      [url]: [
        sub('book:ETHEUR'),
        books,
        book(1, '99x1'),
        change(3, '98x1'),
        books,
        change(4, '97x1'),
        book(4, '96x1'),
        book(1, '5x1', {}, 'ETHEUR'),
      ],
    },
    returns: [['99x1', 'ChecksumError', '96x1'], { symbol: ETH, bids: [[5, 1]] }],
  },
  'a book whose updates are numbered anew begins anew; one or two late ones are passed over': {
    // Three old updates right after the snapshot do no harm. Once 10 has been applied, 8, 9 and
    // the repeated 10s are passed over too, but 1, 2 and 3 in a row end the book.
    call: (exchange) => watch(exchange, 5),
    streams: {
      [url]: [
        books,
        book(9, '99x1'),
        // They may lag behind the snapshot.
        ...[6, 7, 8].map((last) => change(last, '1x1')),
        change(10, '98x1'),
        ...[8, 9, 10, 10].map((last) => change(last, '1x1')),
        change(11, '97x1'),
        ...[1, 2, 3].map((last) => change(last, '1x1')),
        books,
        book(4, '96x1'),
      ],
    },
    returns: ['99x1', '99x1,98x1', '99x1,98x1,97x1', 'ChecksumError', '96x1'],
  },
  'so does one that has only begun, if updates have followed its snapshot': {
    // Update 10 is parked and applied on top of snapshot 9. As the book has already moved on, 1, 2
    // and 3 break it, unlike the three late ones after the bare snapshot above.
    call: (exchange) => watch(exchange, 3),
    settings: loaded('pushed'),
    streams: {
      [url]: [
        books,
        change(10, '98x1'),
        book(9, '99x1'),
        ...[1, 2, 3].map((last) => change(last, '1x1')),
        books,
        book(4, '96x1'),
      ],
    },
    returns: ['99x1,98x1', 'ChecksumError', '96x1'],
  },
  "a checksum is over the exchange's own texts": {
    // The last checksum equals the book in value but lacks the trailing zeros, as in `99x1`
    // against `99.0x1.00`, and so must fail.
    call: (exchange) => watch(exchange, 3),
    streams: {
      [url]: [
        books,
        book(1, '99.0x1.50,97.0x1.00,96.0x1.00', { checksum: '99.0x1.50,97.0x1.00,96.0x1.00' }),
        change(2, '98.0x2.00,97.0x0,99.0x1.00', { checksum: '99.0x1.00,98.0x2.00,96.0x1.00' }),
        change(3, '', { checksum: '99x1,98x2,96x1' }),
      ],
    },
    returns: ['99x1.5,97x1,96x1', '99x1,98x2,96x1', 'ChecksumError'],
  },
  'with the checksum off a broken book starts again silently, but not for ever': {
    // The gap from 1 to 3 only leads to a new subscription. After the gap at 9, three fresh
    // snapshots in a row fail their checksum, and then the caller gets the error.
    call: async (exchange) => [await watch(exchange, 2), await failureOf(exchange.watchOrderBook(BTC))],
    settings: loaded(undefined, false),
    streams: {
      [url]: [
        books,
        book(1, '99x1'),
        change(3, '98x1'),
        books,
        book(4, '96x1'),
        change(9),
        ...[1, 2, 3].flatMap(() => [books, book(9, '1x1', { checksum: 'wrong' })]),
      ],
    },
    returns: [
      ['99x1', '96x1'],
      startsWith('ChecksumError: venue BTC/EUR : orderbook data checksum validation failed'),
    ],
  },
  'a book does not outlive its connection': {
    // Update 2 would follow book 1 by number, but it arrives on the new connection, before that
    // one's snapshot.
    call: (exchange) => watch(exchange, 3),
    streams: { [url]: [books, book(1, '99x1'), { closes: 1001 }, books, change(2, '98x1'), book(2, '97x1')] },
    returns: ['99x1', 'NetworkError', '97x1'],
  },
  'half an update, and a frame that cannot be read, cost the book but no other stream': {
    // The level `98x1` is readable, yet it must not reach the book once its neighbour `none`
    // fails. The trades call is pending throughout and still gets its trade.
    call: async (exchange) => {
      const trades = exchange.watchTrades(BTC);
      return [await watch(exchange, 5), await trades];
    },
    settings: { options: { ws: { gunzip: true } } },
    streams: {
      [url]: [
        sub('trades:BTCEUR'),
        books,
        book(1, '99x1'),
        change(2, '98x1,nonex1'),
        books,
        book(3, '97x1'),
        { gets: 'pong' },
        change(4, '96x1'),
        { gets: Buffer.from('no gzip') },
        trade(1),
      ],
    },
    oddFrames: 2,
    returns: [['99x1', 'BadResponse', '97x1', '97x1,96x1', 'BadResponse'], [{ id: 1 }]],
  },
  'a book that only a new connection can bring ends its connection': {
    call: async (exchange) => {
      const topics = exchange.feedsOf('orderbook', BTC).map((feed) => ({ ...feed, name: 'book' }));
      // No function that builds a subscription message is passed, so there is nothing to send
      // again. After the gap the snapshot can only come from the newly opened connection.
      const next = () => exchange.subscribeTopics(url, topics);
      await next();
      return [await failureOf(next()), await next()];
    },
    streams: { [url]: [book(1, '99x1'), change(3), { opens: {} }, book(4, '98x1')] },
    returns: [startsWith('ChecksumError'), { nonce: 4 }],
  },
  'a book that joins a running channel has it sent again, for the snapshot': {
    call: async (exchange) => {
      // The trades feed is put on the book's channel name, so the channel is already running when
      // `watch` asks for the book. Without a second subscription no snapshot would come.
      const topics = exchange.feedsOf('trades', BTC).map((feed) => ({ ...feed, name: 'book:BTCEUR' }));
      await exchange.subscribeTopics(url, topics, ([topic], id) => ({ id, sub: topic!.name }));
      return watch(exchange, 1);
    },
    streams: { [url]: [books, trade(1), books, book(1, '99x1')] },
    returns: ['99x1'],
  },
  'updates are parked while the snapshot loads, and those that follow it are taken in': {
    // Update 5 is dropped because the snapshot already holds 5, so 99 keeps size 1 rather than 7.
    // Updates 6 and 7 are applied on top before the first answer.
    call: (exchange) => watch(exchange, 2),
    settings: loaded({ delay: 1 }),
    dialogue: { 'GET /depth': depth(5, '99x1') },
    streams: {
      [url]: [
        books,
        ok,
        change(5, '99x7'),
        change(6, '98x2'),
        change(7, '97x3'),
        { answers: 'GET /depth' },
        change(8, '98x0'),
      ],
    },
    returns: ['99x1,98x2,97x3', '99x1,97x3'],
  },
  'a quiet book loads at the confirmation; after a gap it loads again without a new subscription': {
    // No update is needed to start the first load. Update 8 after 5 is a gap; it is kept and
    // applied to the second snapshot, numbered 7.
    call: (exchange) => watch(exchange, 2),
    settings: loaded({}, false),
    dialogue: { 'GET /depth': inTurn(depth(5, '99x1'), depth(7, '97x1')) },
    streams: { [url]: [books, ok, { after: 'GET /depth' }, change(8, '96x1')] },
    returns: ['99x1', '97x1,96x1'],
  },
  'a book whose price leaves the list that it began with begins with a new one': {
    // The list runs from 100 to 81, and update 6 leaves 84 to 81. Update 7 then removes 84 and
    // adds 60, but what lies between 81 and 60 is unknown, so a new snapshot is loaded.
    call: (exchange) => watch(exchange, 3, 2),
    settings: loaded({}),
    dialogue: { 'GET /depth': inTurn(depth(5, steps(20)), depth(7, '83x1,82x1,50x1')) },
    streams: {
      [url]: [
        books,
        ok,
        { after: 'GET /depth' },
        change(6, steps(16, 0)),
        // Behind the list, where the stream has told no other level.
        change(7, '84x0,60x1'),
        { after: 'GET /depth' },
        change(8, '83x0'),
      ],
    },
    returns: ['100x1,99x1', '84x1,83x1', '83x1,82x1'],
  },
  'a thin book that came whole goes on, however few levels are left': {
    // Of the 21 levels from 100 to 80 only 80 is left, and the book still goes on without another
    // load.
    call: (exchange) => watch(exchange, 2),
    settings: loaded({}),
    dialogue: { 'GET /depth': depth(5, steps(21)) },
    streams: { [url]: [books, ok, { after: 'GET /depth' }, change(6, steps(20, 0))] },
    returns: [steps(21), '80x1'],
  },
  'so does one with fewer levels than the exchange can give': {
    // With 31 levels possible, a snapshot of 30 has to be the whole book, so the single level left
    // at 71 is enough.
    call: (exchange) => watch(exchange, 2),
    settings: loaded({ levels: 31 }),
    dialogue: { 'GET /depth': depth(5, steps(30)) },
    streams: { [url]: [books, ok, { after: 'GET /depth' }, change(6, steps(29, 0))] },
    returns: [steps(30), '71x1'],
  },
  'a list may be cut to very few levels': {
    // Three levels out of a possible three may be a cut list, yet losing one of them does not
    // force a new load.
    call: (exchange) => watch(exchange, 2),
    settings: loaded({ levels: 3 }),
    dialogue: { 'GET /depth': depth(5, steps(3)) },
    streams: { [url]: [books, ok, { after: 'GET /depth' }, change(6, '99x0')] },
    returns: [steps(3), '100x1,98x1'],
  },
  'a notice of maintenance in place of a snapshot is an outage': {
    // A page in place of data must not be taken for a snapshot that is behind, which would give
    // `InvalidNonce` here.
    call: (exchange) => failureOf(exchange.watchOrderBook(BTC)),
    settings: loaded({ attempts: { most: 1, error: () => new InvalidNonce('behind') } }),
    dialogue: { 'GET /depth': reply({ body: '<html>back soon</html>' }) },
    streams: { [url]: [books, ok] },
    returns:
      'ExchangeNotAvailable: venue got a page instead of an answer: GET https://venue.test/depth <html>back soon</html>',
  },
  'updates and the snapshot of a lost connection do not count on the next': {
    // Had the old state survived, 97x1 or 1x1 would show up in the second answer.
    call: (exchange) => watch(exchange, 2),
    settings: loaded({}),
    dialogue: { 'GET /depth': inTurn(depth(4, '1x1'), depth(8)) },
    streams: {
      [url]: [
        books,
        change(5, '97x1'),
        { closes: 1001 },
        books,
        { answers: 'GET /depth' },
        change(9, '99x1'),
      ],
    },
    returns: ['NetworkError', '99x1'],
  },
  'a book whose snapshots stay behind fails alone; a busy exchange is asked again': {
    // Snapshots 1, 2 and 3 are all too old for update 8 and use up the three tries. The three 503
    // replies in the next round do not count as tries, or the fourth request, which brings
    // snapshot 9, would never be made.
    call: async (exchange) => {
      const trades = exchange.watchTrades(BTC);
      return [await failureOf(exchange.watchOrderBook(BTC)), await watch(exchange, 1), await trades];
    },
    settings: loaded({}),
    dialogue: {
      'GET /depth': inTurn(
        depth(1),
        depth(2),
        depth(3),
        ...Array(3).fill(reply({ status: 503 })),
        depth(9, '99x1'),
      ),
    },
    streams: {
      [url]: [sub('trades:BTCEUR'), books, change(8), books, change(9), trade(1)],
    },
    returns: ['ExchangeError: venue nonce is behind the cache after 3 tries.', ['99x1'], [{ id: 1 }]],
  },
  'an exchange may have its own number and pace of snapshots, and its own error': {
    // The second request is made only after 20,000 ms have passed, and the case's own error
    // replaces the default one.
    call: (exchange) => failureOf(exchange.watchOrderBook(BTC)),
    settings: loaded({ attempts: { most: 2, spacingMs: 20_000, error: () => new InvalidNonce('behind') } }),
    dialogue: { 'GET /depth': inTurn(depth(1), depth(2)) },
    streams: { [url]: [books, change(8), { after: 'GET /depth' }, { passes: 20_000 }] },
    returns: 'InvalidNonce: behind',
  },
  'updates are parked for a snapshot that the stream brings': {
    // Update 5 is covered by the pushed snapshot, so its 1x1 is missing from the answer, while 6
    // is applied.
    call: (exchange) => watch(exchange, 1),
    settings: loaded('pushed'),
    streams: { [url]: [books, change(5, '1x1'), change(6, '98x1'), book(5, '99x1')] },
    returns: ['99x1,98x1'],
  },
  'a book of single orders, with levels of another form': {
    // Orders are told apart by `id`, so two can share the price 9, and they come out sorted by it.
    // The update names no price: order `b` keeps its 9 and only its size becomes 5.
    call: (exchange) => watch(exchange, 2),
    streams: {
      [url]: [
        books,
        book(1, '', {
          kind: 'indexed',
          keys: ['p', 's', 'id'],
          bids: ['b', 'a'].map((id) => ({ p: '9', s: '1', id })),
        }),
        change(2, '', { keys: ['p', 's', 'id'], bids: [{ s: '5', id: 'b' }] }),
      ],
    },
    returns: ['9x1xa,9x1xb', '9x1xa,9x5xb'],
  },
});
