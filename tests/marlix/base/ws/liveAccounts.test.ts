/*
 * Checks what an account's streams of orders, own trades, positions and balances hand to callers
 * that watch in loops. The first cases play whole conversations with logins, snapshots and dropped
 * connections. The tests below them pass updates straight to keepRecords, keepPositions and
 * keepBalance on an instance that opens no connection. The lists are shared while each loop has
 * its own place in them, so the order of watch calls and updates decides what a call returns.
 */
import { expect, test } from 'vitest';
import { AuthenticationError, NetworkError } from '../../../../marlix/base/errors.ts';
import type { Dict, Order, Position, Trade } from '../../../../marlix/base/records.ts';
import type { Feed } from '../../../../marlix/base/ws/feeds.ts';
import { failureOf, inTurn, reply, testStreams } from '../../streamingHarness.ts';
import { venue } from '../../venue.ts';
import { BTC, credentials, ETH, login, markets, ok, orders, sub, url } from './venueFrames.ts';

const keyed = `${url}/listen-key`;
const key = { 'POST /key': { key: 'listen-key' } };
const funds = (balance: Dict, account = 'spot') => ({ gets: { account, balance } });
const position = (symbol: string, side: string | undefined, contracts: number, more: Dict = {}) =>
  ({ symbol, side, contracts, ...more }) as Position;
const positions = (...list: Dict[]) => ({ gets: { positions: list } });
/**
 * Marks the list as complete, which makes the absence of a position a statement of its own: it is
 * closed.
 */
const whole = (...list: Dict[]) => ({ gets: { positions: list, terms: { isComplete: true } } });
/**
 * Shortens a position to the first three letters of its symbol, its side and its size, so a closed
 * one reads 'BTC long 0'.
 */
const told = (list: Position[]) =>
  list.map(({ symbol, side, contracts }) => `${symbol.slice(0, 3)} ${side} ${contracts}`).join();
const ids = (list: { id?: string }[]) => list.map(({ id }) => id).join();

testStreams(venue, credentials, markets, {
  'each reader gets its own records once, whoever else reads and whenever': {
    call: async (exchange) => {
      const first = await Promise.all([exchange.watchOrders(BTC), exchange.watchOrders()]);
      const all = [await exchange.watchOrders(), await exchange.watchOrders()];
      // The BTC loop has not read since a. It still gets c, which the loop for all symbols took
      // long before, and f with it; d and e belong to the other symbol.
      return [...first, ...all, await exchange.watchOrders(BTC)].map(ids);
    },
    streams: {
      [url]: [
        login,
        ok,
        sub('orders'),
        orders({ id: 'a', symbol: BTC }, { id: 'b', symbol: ETH }),
        orders({ id: 'c', symbol: BTC }),
        orders({ id: 'd', symbol: ETH }),
        orders({ id: 'e', symbol: ETH }),
        orders({ id: 'f', symbol: BTC }),
      ],
    },
    returns: ['a', 'a,b', 'c', 'd', 'c,f'],
  },
  'orders tell a drop that nobody waited through, once': {
    call: async (exchange) => {
      const first = await exchange.watchOrders();
      // The client leaves `clients` when the connection has ended. Waiting for that makes sure
      // that the drop falls between two calls, with nobody there to be rejected.
      while (exchange.clients[url]) await exchange.sleep(1);
      const failure = await failureOf(exchange.watchOrders());
      return [ids(first), failure, ids(await exchange.watchOrders())];
    },
    streams: {
      [url]: [
        login,
        ok,
        sub('orders'),
        orders({ id: 'a', symbol: BTC }),
        { closes: 1006 },
        login,
        ok,
        sub('orders'),
        orders({ id: 'b', symbol: BTC }),
      ],
    },
    returns: ['a', 'NetworkError: connection closed by remote server, closing code 1006', 'b'],
  },
  'a loop that has failed since the drop is not told of it again, and another one is': {
    call: async (exchange) => {
      // The two calls differ in their symbol and so count as two loops, each with its own
      // knowledge of the drop.
      const seen = [ids(await exchange.watchOrders()), ids(await exchange.watchOrders(BTC))];
      while (exchange.clients[url]) await exchange.sleep(1);
      // This call gets as far as the second connection and fails there with 1013. The loop without
      // a symbol has thereby heard of a failure and goes on to c, while the BTC loop has heard of
      // none and is told of the earlier 1006.
      seen.push(await failureOf(exchange.watchOrders(undefined, undefined, 5)));
      return [...seen, ids(await exchange.watchOrders()), await failureOf(exchange.watchOrders(BTC))];
    },
    streams: {
      [url]: [
        login,
        ok,
        sub('orders'),
        orders({ id: 'a', symbol: BTC }),
        orders({ id: 'b', symbol: BTC }),
        { closes: 1006 },
        login,
        { closes: 1013 },
        login,
        ok,
        sub('orders'),
        orders({ id: 'c', symbol: BTC }),
      ],
    },
    returns: [
      'a',
      'a,b',
      'NetworkError: connection closed by remote server, closing code 1013',
      'c',
      'NetworkError: connection closed by remote server, closing code 1006',
    ],
  },
  'two loops with the same call both hear of a drop, and several topics of one feed tell it once': {
    call: async (exchange) => {
      const watch = () => {
        // Both topics lead to the one feed `orders`. If the drop were noted for each topic, a loop
        // would hear of it twice.
        const topics = ['a', 'b'].map((name) => ({ hash: 'orders', stream: 'orders' as const, name }));
        const call = () => exchange.subscribeTopics(url, topics);
        return exchange
          .watchRecords('orders', undefined, undefined, undefined, call)
          .then(ids, ({ name }) => name);
      };
      const seen = await Promise.all([watch(), watch()]);
      while (exchange.clients[url]) await exchange.sleep(1);
      // Equal calls cannot be told apart by their arguments, so the drop has to be told as often
      // as there were loops: two failures, and the third call gets b.
      return [...seen, await watch(), await watch(), await watch()];
    },
    streams: {
      [url]: [orders({ id: 'a', symbol: BTC }), { closes: 1006 }, orders({ id: 'b', symbol: BTC })],
    },
    returns: ['a', 'a', 'NetworkError', 'NetworkError', 'b'],
  },
  'two loops that wait with the same call both hear of a drop, whoever else was busy': {
    call: async (exchange) => {
      await exchange.watchOrders(BTC);
      await Promise.all([exchange.watchOrders(), exchange.watchOrders()]);
      const both = [exchange.watchOrders(), exchange.watchOrders()].map(failureOf);
      // The pause lets both calls begin to wait. The script holds the close back until it sees 'go
      // on', so the connection cannot end before they do.
      await exchange.sleep(0);
      void exchange.client(url).send('go on');
      return Promise.all(both);
    },
    streams: {
      [url]: [
        login,
        ok,
        sub('orders'),
        orders({ id: 'a', symbol: BTC }),
        orders({ id: 'b', symbol: BTC }),
        { sends: 'go on' },
        { closes: 1006 },
      ],
    },
    returns: Array.from(
      { length: 2 },
      () => 'NetworkError: connection closed by remote server, closing code 1006',
    ),
  },
  'who began with no position is one loop, and hears of a drop once': {
    call: async (exchange) => {
      // The snapshot is not awaited and turns out empty, so this call returns with the pushed
      // position. After the drop one call fails, and the next gets size 2 from the second
      // snapshot, since the new connection pushes nothing.
      const first = told(await exchange.watchPositions());
      while (exchange.clients[url]) await exchange.sleep(1);
      return [first, await failureOf(exchange.watchPositions()), told(await exchange.watchPositions())];
    },
    settings: { options: { watchPositions: { awaitPositionsSnapshot: false } } },
    dialogue: { 'GET /positions': inTurn([], [position(BTC, 'long', 2)]) },
    streams: {
      [url]: [
        login,
        ok,
        sub('positions'),
        { answers: 'GET /positions' },
        positions(position(BTC, 'long', 1)),
        { closes: 1006 },
        login,
        ok,
        sub('positions'),
      ],
    },
    returns: [
      'BTC long 1',
      'NetworkError: connection closed by remote server, closing code 1006',
      'BTC long 2',
    ],
  },
  'calls that a program has given up do not each have it told of a drop': {
    call: async (exchange) => {
      // Thirty equal calls look like thirty loops, but the program goes on with a single one. It
      // must not have to sit through thirty failures for one drop.
      await Promise.all(Array.from({ length: 30 }, () => exchange.watchOrders()));
      while (exchange.clients[url]) await exchange.sleep(1);
      // The count has no bound of its own: the loop ends with the first call that succeeds, and
      // fewer than five may fail before it.
      for (let failures = 0; ; failures++) {
        const next = await exchange.watchOrders().catch(() => undefined);
        if (next) return failures < 5;
      }
    },
    streams: {
      [url]: [
        login,
        ok,
        sub('orders'),
        orders({ id: 'a', symbol: BTC }),
        { closes: 1006 },
        login,
        ok,
        sub('orders'),
        orders({ id: 'b', symbol: BTC }),
      ],
    },
    returns: true,
  },
  'of two lines with the same orders, each tells its own drop to its own loop': {
    call: async (exchange) => {
      const feeds = exchange.feedsOf('orders');
      const watch = (line: string) => {
        const topics = feeds.map((feed) => ({ ...feed, name: line }));
        // The key differs from call to call, so the address cannot tell which line a loop belongs
        // to. The topic's name, a or b, has to.
        const call = () => exchange.subscribeTopics(`${url}?line=${line}&key=${Math.random()}`, topics);
        return exchange
          .watchRecords('orders', undefined, undefined, undefined, call)
          .then(ids, ({ name }) => name);
      };
      const seen = [await watch('a'), await watch('b')];
      // With random keys there is no known address to look up, so this waits until no client is
      // left and both lines have dropped.
      while (Object.keys(exchange.clients).length > 0) await exchange.sleep(1);
      for (const line of ['a', 'b', 'a', 'b']) seen.push(await watch(line));
      return seen;
    },
    streams: Object.fromEntries(
      ['a', 'b'].map((line) => [
        `${url}?line=${line}&key=*`,
        [orders({ id: `${line}1`, symbol: BTC }), { closes: 1006 }, orders({ id: `${line}2`, symbol: BTC })],
      ]),
    ),
    returns: ['a1', 'b1', 'NetworkError', 'NetworkError', 'a2', 'b2'],
  },
  'a drop before close() is not told after it': {
    call: async (exchange) => {
      const first = await exchange.watchOrders();
      while (exchange.clients[url]) await exchange.sleep(1);
      // Closing also discards the drop that was not told yet, so the next call logs in and gets b
      // instead of the 1006.
      await exchange.close();
      return [first, await exchange.watchOrders()].map(ids);
    },
    streams: {
      [url]: [
        login,
        ok,
        sub('orders'),
        orders({ id: 'a', symbol: BTC }),
        { closes: 1006 },
        login,
        ok,
        sub('orders'),
        orders({ id: 'b', symbol: BTC }),
      ],
    },
    returns: ['a', 'b'],
  },
  'what depended on the size of a position goes when that changes, unless it is told anew': {
    call: async (exchange) => {
      const seen = [];
      for (let frames = 0; frames < 3; frames++) {
        // The second frame leaves the size at 1, so all three values stay. The third doubles it:
        // notional is told anew as 200, the liquidation price of 50 belonged to the old size and
        // goes, and the leverage does not depend on the size.
        const [{ notional, liquidationPrice, leverage }] = (await exchange.watchPositions()) as [Position];
        seen.push([notional, liquidationPrice, leverage]);
      }
      return seen;
    },
    settings: { options: { fetchPositionsSnapshot: false } },
    streams: {
      [url]: [
        login,
        ok,
        sub('positions'),
        positions(position(BTC, 'long', 1, { notional: 100, liquidationPrice: 50, leverage: 5 })),
        positions(position(BTC, 'long', 1, { entryPrice: 99 })),
        positions(position(BTC, 'long', 2, { notional: 200 })),
      ],
    },
    returns: [
      [100, 50, 5],
      [100, 50, 5],
      [200, undefined, 5],
    ],
  },
  'a cache that is resolved without news gives no old records, unless the caller wants all': {
    call: async (exchange) => {
      await exchange.watchOrders();
      const next = exchange.watchOrders();
      await exchange.sleep(0);
      // Wakes the waiting call with the list unchanged. Everything in it has been read, so the
      // call must go on waiting and return c, not a and b again.
      exchange.client(url).resolve(exchange.client(url).lists.get('orders'), 'orders');
      await exchange.sleep(0);
      void exchange.client(url).send('go on');
      const news = await next;
      // From here on calls return what is kept instead of what is new: the BTC orders are a, b and
      // d, and the limit of 2 leaves the last two.
      exchange.newUpdates = false;
      return [news, await exchange.watchOrders(BTC, undefined, 2)].map(ids);
    },
    streams: {
      [url]: [
        login,
        ok,
        sub('orders'),
        orders({ id: 'a', symbol: BTC }, { id: 'b', symbol: BTC }),
        { sends: 'go on' },
        orders({ id: 'c', symbol: ETH }),
        orders({ id: 'd', symbol: BTC }),
      ],
    },
    returns: ['c', 'b,d'],
  },
  'accounts keep their balances apart, and a snapshot gives way to what was pushed while it loaded': {
    call: async (exchange) => {
      const seen = [await exchange.watchBalance(), await exchange.watchBalance()];
      // The first result is the pushed spot balance, where free 5 alone gives no total. With the
      // snapshot, the pushed 5 outlasts its older 1, used 2 is added and makes 7, and BTC is 3 +
      // 0. The 7 of the swap account stays under its own key.
      return [seen.map(({ total }) => JSON.stringify(total)), seen[1]!.EUR, exchange.balance];
    },
    settings: { options: { watchBalance: { fetchBalanceSnapshot: true } } },
    dialogue: { ...key, 'GET /balance': { EUR: { free: '1', used: '2' }, BTC: { free: '3', used: '0' } } },
    streams: {
      [keyed]: [
        funds({ EUR: { total: '7' } }, 'swap'),
        funds({ EUR: { free: '5' } }),
        { answers: 'GET /balance' },
      ],
    },
    returns: [['{}', '{"EUR":7,"BTC":3}'], { free: 5, used: 2 }, { swap: { total: { EUR: 7 } } }],
  },
  'a failed snapshot fails its callers; the next one is loaded once, and again on a new connection': {
    call: async (exchange) => {
      const failure = await failureOf(exchange.watchPositions());
      // Both calls are answered by the same second reply; a load for each would use up the third
      // as well. The ETH call gets an empty list, since that snapshot names BTC only.
      const first = await Promise.all(
        [exchange.watchPositions(), exchange.watchPositions([ETH])].map((call) => call.then(told)),
      );
      const pushed = await exchange.watchPositions([ETH]);
      await failureOf(exchange.watchPositions());
      // The snapshot of the new connection lists only ETH with 3 contracts. BTC was held until
      // then and is missing from it, so it is told as closed, with 0.
      return [failure.split(':')[0], ...first, ...[pushed, await exchange.watchPositions()].map(told)];
    },
    dialogue: {
      'GET /positions': inTurn(
        reply({ status: 500 }),
        [position(BTC, 'long', 1)],
        [position(ETH, 'short', 3)],
      ),
    },
    streams: {
      [url]: [
        login,
        ok,
        sub('positions'),
        positions(position(BTC, 'long', 2)),
        positions(position(ETH, 'short', 1)),
        { closes: 1001 },
      ],
    },
    returns: ['ExchangeNotAvailable', 'BTC long 1', '', 'ETH short 1', 'ETH short 3,BTC long 0'],
  },
  'a whole list without a position answers the first call that it concerns; later calls wait for news': {
    call: async (exchange) => {
      // The first empty list answers the first call with nothing. The second one brings no change,
      // so the next call waits for the BTC position.
      const seen = [await exchange.watchPositions(), await exchange.watchPositions()];
      const others = [exchange.watchPositions([ETH]), exchange.watchPositions([ETH, BTC])];
      await exchange.sleep(0);
      void exchange.client(url).send('go on');
      // The list with BTC at 2 is the first whole one to answer the call for ETH alone, which
      // therefore gets an empty result. The later ETH call has had that answer, and waits through
      // the repeated list until ETH is at 3.
      return [...seen, ...(await Promise.all(others)), await exchange.watchPositions([ETH])].map(told);
    },
    settings: { options: { fetchPositionsSnapshot: false } },
    streams: {
      [url]: [
        login,
        ok,
        sub('positions'),
        whole(),
        whole(),
        positions(position(BTC, 'long', 1)),
        { sends: 'go on' },
        whole(position(BTC, 'long', 2)),
        whole(position(BTC, 'long', 2)),
        positions(position(ETH, 'long', 3)),
      ],
    },
    returns: ['', 'BTC long 1', '', 'BTC long 2', 'ETH long 3'],
  },
  'a position that is closed while the snapshot loads stays closed': {
    call: async (exchange) => {
      await exchange.watchPositions();
      // The second call takes in the late snapshot, which still shows BTC at 1. The push that
      // closed it came while the snapshot was loading, so it counts as the newer word.
      await exchange.watchPositions();
      // Closed positions stay in the list with 0 contracts, so they are filtered out before the
      // comparison.
      return told(exchange.positions.filter(({ contracts }: Position) => contracts));
    },
    settings: { options: { watchPositions: { awaitPositionsSnapshot: false } } },
    dialogue: { 'GET /positions': [position(BTC, 'long', 1), position(ETH, 'long', 1)] },
    streams: {
      [url]: [
        login,
        ok,
        sub('positions'),
        positions(position(BTC, undefined, 0)),
        { answers: 'GET /positions' },
      ],
    },
    returns: 'ETH long 1',
  },
});

/** An instance whose frames a test hands in itself. */
function unconnected() {
  const exchange = new venue();
  return { exchange, client: exchange.client(url) };
}

// Each update meets an entry of free 1, used 2 and total 3, and what it leaves out is worked out
// anew. Free 5 keeps used 2 and gives 7, a total of 5 keeps used 2 and gives free 3, and free 4
// with a total of 5 gives used 1, as an undefined member counts as not told.
test.each<[name: string, update: Dict, entry: Dict]>([
  ['only free', { free: '5' }, { free: 5, used: 2, total: 7 }],
  ['only used', { used: '5' }, { free: 1, used: 5, total: 6 }],
  ['only the total', { total: '5' }, { free: 3, used: 2, total: 5 }],
  ['free and the total', { free: '4', total: '5', used: undefined }, { free: 4, used: 1, total: 5 }],
])('a balance entry with %s', (_name, update, entry) => {
  const { exchange, client } = unconnected();
  exchange.keepBalance(client, 'balance', { EUR: { free: '1', used: '2', debt: '9' }, BTC: { total: '1' } });
  const before = exchange.balance;
  exchange.keepBalance(client, 'balance', { EUR: update, timestamp: 1000 });
  // Text amounts have become numbers, and the debt and the BTC entry, which the update does not
  // mention, are still there.
  expect(exchange.balance).toMatchObject({
    EUR: { ...entry, debt: 9 },
    total: { EUR: entry.total, BTC: 1 },
    datetime: '1970-01-01T00:00:01.000Z',
  });
  // An update leaves the earlier balance object as it was, so a result that a caller still holds
  // does not change in its hands.
  expect(before.EUR).toMatchObject({ free: 1, used: 2, total: 3 });
});

test('the balance of an account ends with its stream, and leaves the others', async () => {
  const { exchange, client } = unconnected();
  exchange.keepBalance(client, 'balance/spot', { EUR: { total: '1' } });
  exchange.keepBalance(client, 'balance/swap', { EUR: { total: '2' } });
  // The part after the slash names the account, so ending this one feed removes the key `spot` and
  // nothing else.
  await exchange.unsubscribeTopics(exchange.feedsOf('balance/spot'));
  expect(Object.keys(exchange.balance)).toEqual(['swap']);
});

// The held position is BTC long 1. An update without a side applies to it; one for the other side
// closes it when the account is one-way, by `hedged: false` or by the terms, and stands beside it
// when hedged.
test.each<[name: string, update: Position[], terms: Dict, heard: string]>([
  ['closed without a side', [position(BTC, undefined, 0)], {}, 'BTC long 0'],
  ['turned', [position(BTC, 'short', 2, { hedged: false })], {}, 'BTC long 0,BTC short 2'],
  ['turned by a sale', [position(BTC, 'sell', 2)], { isOneWay: true }, 'BTC long 0,BTC sell 2'],
  ['closed under the other side', [position(BTC, 'short', 0)], { isOneWay: true }, 'BTC long 0,BTC short 0'],
  ['hedged', [position(BTC, 'short', 2, { hedged: true })], {}, 'BTC short 2'],
  ['changed without a side', [position(BTC, undefined, 3)], {}, 'BTC long 3'],
  ['missing from a complete list', [position(ETH, 'long', 1)], { isComplete: true }, 'ETH long 1,BTC long 0'],
])('a position that is %s', (_name, update, terms, heard) => {
  const { exchange, client } = unconnected();
  exchange.keepPositions(client, 'positions/swap', [position(BTC, 'long', 1, { entryPrice: 5 })]);
  const cache = exchange.positions.swap;
  // This reading takes the first list as read, so the next one tells only what the update has
  // changed.
  cache.unread(1);
  exchange.keepPositions(client, 'positions/swap', update, terms);
  expect(told(cache.unread(2))).toBe(heard);
  // A position that is closed loses its entry price; one that is merely resized, or joined by the
  // other side, keeps its 5.
  expect(cache.hashmap[BTC].long.entryPrice).toBe(heard.includes('BTC long 0') ? undefined : 5);
});

test('an option that a complete list lacks has ended, also where no market is loaded for it', () => {
  const { exchange, client } = unconnected();
  const option = 'BTC/EUR:EUR-231229-30000-P';
  const held = [position(option, 'long', 1), position('NEW/EUR:EUR', 'long', 1), position(ETH, 'long', 1)];
  exchange.keepPositions(client, 'positions', held);
  exchange.keepPositions(client, 'positions', [], {
    isComplete: true,
    // The empty list speaks only for the symbols accepted here, so ETH stays open.
    covers: ({ symbol }) => symbol !== ETH,
  });
  // The option and NEW are both covered and both missing, with no market loaded for either. Only
  // the option is closed; being changed last, it moves to the end of the list.
  expect(told(exchange.positions)).toBe('NEW long 1,ETH long 1,BTC long 0');
});

/** Watches orders, where the test hands in what the streams bring. */
function watchingOrders() {
  const { exchange } = unconnected();
  // Once a client has ended, the exchange makes a new one for the address, so connect has to be
  // replaced at each use and not just once.
  const clientOf = (address: string) => {
    const client = exchange.client(address);
    client.connect = () => client.connected;
    return client;
  };
  const watch = async (stream: OrderStream = 'orders', address = url) => {
    clientOf(address);
    const subscribe = (feeds: Feed[]) => exchange.subscribeTopics(address, named(feeds), () => undefined);
    return ids(await exchange.watchRecords<Order>(stream, undefined, undefined, undefined, subscribe));
  };
  const bring = (id: string, stream: OrderStream = 'orders', address = url) =>
    exchange.keepRecords(clientOf(address), stream, [{ id, symbol: BTC }]);
  return { exchange, watch, bring };
}
type OrderStream = 'orders' | `orders/${string}`;
/**
 * Topics are named by the hash of their feed, so two streams at the same address remain two
 * subscriptions.
 */
const named = (feeds: Feed[]) => feeds.map((feed) => ({ ...feed, name: feed.hash }));

test('two loops with the same call both get what came while they were busy', async () => {
  const { exchange, watch, bring } = watchingOrders();
  const first = [watch(), watch()];
  // Without this pause the order would come before the two calls have begun to wait.
  await exchange.sleep(1);
  bring('a');
  expect(await Promise.all(first)).toEqual(['a', 'a']);
  bring('b');
  // Order b has come while neither loop was waiting. The first call takes it, and the equal call 5
  // ms later has to be recognized as the other loop, which has not seen b, and not as the next
  // turn of the first.
  const early = watch();
  await exchange.sleep(5);
  expect(await Promise.all([early, watch()])).toEqual(['b', 'b']);
});

test('who watches all that is kept gets what an earlier connection has brought, too', async () => {
  const { exchange, watch, bring } = watchingOrders();
  exchange.newUpdates = false;
  for (const [id, kept] of [
    ['a', 'a'],
    ['b', 'a,b'],
  ] as const) {
    const all = watch();
    await exchange.sleep(1);
    bring(id);
    // In the second round a new client has brought only b, yet the call returns a as well: the
    // list belongs to the exchange and outlives the connection that filled it.
    expect(await all).toBe(kept);
    exchange.client(url).end(new AuthenticationError('login'));
  }
});

/**
 * The same trade id can occur under two orders, so id and order together identify a trade. The
 * timestamps are all equal and give no order to go by.
 */
const ownTrade = (id: string, order = 'x', symbol = BTC) => ({ id, order, symbol, timestamp: 1 });

test('each own trade is told once, also where a new connection begins with the last ones', async () => {
  const { exchange } = unconnected();
  exchange.setMarkets(
    ['BTC', 'ETH'].map((baseId) => exchange.buildMarket({ id: `${baseId}EUR`, baseId, quoteId: 'EUR' })),
  );
  const clientOf = () => {
    const client = exchange.client(url);
    client.connect = () => client.connected;
    return client;
  };
  const heard: { [symbol: string]: string[] } = { [BTC]: [], [ETH]: [] };
  const watch = async (symbol: string) => {
    clientOf();
    const subscribe = (feeds: Feed[]) =>
      exchange.subscribeTopics(
        url,
        feeds.map((feed) => ({ ...feed, name: 'fills' })),
        () => undefined,
      );
    const trades = await exchange.watchRecords('myTrades', symbol, undefined, undefined, subscribe);
    heard[symbol]!.push(...trades.map(({ id, order }) => `${id}${order}`));
  };
  const bring = (...trades: Dict[]) => exchange.keepRecords(clientOf(), 'myTrades', trades);
  const begin = async (symbol: string) => {
    const next = watch(symbol);
    await exchange.sleep(1);
    return next;
  };

  // The list has room for three trades in all, over both symbols.
  exchange.options.myTradesLimit = 3;
  const first = [watch(BTC), watch(ETH)];
  await exchange.sleep(1);
  // One trade with oneself, and more fills than the list holds.
  const known = [ownTrade('1', 'x', ETH), ownTrade('2'), ownTrade('3'), ownTrade('4'), ownTrade('4', 'y')];
  bring(...known.slice(0, 1));
  // The ETH loop gets its turn to read trade 1 here, before the four BTC trades push it out of the
  // list.
  await exchange.sleep(1);
  bring(...known.slice(1));
  await Promise.all(first);
  // Of the four BTC trades the first, number 2, was already dropped when the loop came to read; 4x
  // and 4y are one trade id under two orders.
  expect(heard).toEqual({ [BTC]: ['3x', '4x', '4y'], [ETH]: ['1x'] });
  const unread = ownTrade('5', 'x', ETH);
  // No loop is waiting now, so trade 5 is still unread when the connection is lost.
  bring(unread);

  clientOf().end(new NetworkError('lost'));
  // Both loops are told of the loss once, and their next calls start the new connection.
  for (const symbol of [BTC, ETH]) await expect(watch(symbol)).rejects.toThrow('lost');
  const next = watch(BTC);
  await exchange.sleep(1);
  // The newest first: what happened during the break must find room.
  bring(ownTrade('6'), unread, ...known.toReversed());
  // The new connection repeats everything known. BTC gets only trade 6 and ETH the unread 5; even
  // trade 2, which the loop never got, is not told as if it were new.
  await Promise.all([next, begin(ETH)]);
  expect(heard).toEqual({ [BTC]: ['3x', '4x', '4y', '6x'], [ETH]: ['1x', '5x'] });
});

// The first pair is two streams at one address, the second the same stream at two addresses. In
// either case each loop has to keep its own place.
test.each<[one: [OrderStream, string], other: [OrderStream, string]]>([
  [
    ['orders/spot', url],
    ['orders/swap', url],
  ],
  [
    ['orders', url],
    ['orders', keyed],
  ],
])('a loop for %j takes nothing from the loop for %j, and one list has all orders', async (one, other) => {
  const { exchange, watch, bring } = watchingOrders();
  const first = [watch(...one), watch(...other)];
  await exchange.sleep(1);
  bring('a', ...one);
  bring('b', ...other);
  expect(await Promise.all(first)).toEqual(['a', 'b']);
  bring('c', ...one);
  bring('d', ...other);
  // The calls are made in the opposite order of the arrivals, so a mix-up of the two loops would
  // show as c before d.
  expect([await watch(...other), await watch(...one)]).toEqual(['d', 'c']);
  expect(ids(exchange.orders)).toBe('a,b,c,d');
});

test('a stop that has triggered keeps no amounts of before', () => {
  const { exchange, client } = unconnected();
  const keep = (order: Dict) => exchange.keepRecords(client, 'orders', [order]);
  keep(exchange.safeOrder({ id: 'a', symbol: BTC, amount: '1', filled: '0', status: 'open' }));
  // Here `filled` and `remaining` are named and undefined while the order changes to closed. Kept
  // from before, a filled 0 and a remaining 1 would describe a closed order as untouched.
  keep({ id: 'a', symbol: BTC, amount: 1, status: 'closed', filled: undefined, remaining: undefined });
  expect(exchange.heldOrder('a')).toMatchObject({ amount: 1, status: 'closed' });
  expect(exchange.heldOrder('a')).toMatchObject({ filled: undefined, remaining: undefined });
});

test('an update that tells more filled, but no cost, leaves none', () => {
  const { exchange, client } = unconnected();
  const keep = (order: Dict) => exchange.keepRecords(client, 'orders', [{ id: 'a', symbol: BTC, ...order }]);
  keep({ amount: 2, filled: 1, cost: 50, average: 50 });
  // Nothing in this update touches the filled amount, so cost and average still hold.
  keep({ status: 'open' });
  expect(exchange.heldOrder('a')).toMatchObject({ cost: 50, average: 50 });
  // The cost of 50 was for one unit. With two filled it would be too low, so it is dropped
  // together with the average instead of being kept or guessed.
  keep({ filled: 2 });
  expect(exchange.heldOrder('a')).toMatchObject({ filled: 2, cost: undefined, average: undefined });
});

const fill = (id: string, cost: number, currency = 'EUR') => ({ id, fee: { cost, currency } }) as Trade;

test('an update finds its order without a symbol, keeps the amounts in step and counts each fill once', () => {
  const { exchange, client } = unconnected();
  const keep = (order: Dict) => exchange.keepRecords(client, 'orders', [order]);
  keep(exchange.safeOrder({ id: 'a', symbol: BTC, price: '9', amount: '1', filled: '0', status: 'open' }));
  // Fill 2 comes twice and must be counted once: 0.1 + 0.2 is 0.3, not 0.5. Plain floating point
  // would give 0.30000000000000004, both here and for the remaining 1 - 0.7, so the exact
  // comparison also demands decimal arithmetic.
  for (const trade of [fill('1', 0.1), fill('2', 0.2), fill('2', 0.2)]) {
    // The update names no symbol, so the held order is found by its id alone and lends its symbol,
    // price and status.
    keep(exchange.orderWithFill(exchange.safeOrder({ id: 'a', filled: '0.7' }), trade));
  }
  const order = exchange.heldOrder('a')!;
  expect(order).toMatchObject({ symbol: BTC, price: 9, status: 'open', remaining: 0.3, fee: { cost: 0.3 } });
  // A fee in a second currency cannot be added to the first, so the single `fee` goes and `fees`
  // holds one entry for each currency.
  keep(exchange.orderWithFill({ id: 'a' }, fill('3', 1, 'BTC')));
  expect([exchange.orders.length, ids(order.trades), order.fee, order.fees?.length]).toEqual([
    1,
    '1,2,3',
    undefined,
    2,
  ]);
});

test('the fees of an order are not told where the first fills were missed', () => {
  const { exchange, client } = unconnected();
  const keep = (filled: number, trade: Trade) =>
    exchange.keepRecords(client, 'orders', [exchange.orderWithFill({ id: 'a', symbol: BTC, filled }, trade)]);
  // The one known fill covers the whole filled amount of 1, so its fee is the fee of the order.
  keep(1, { ...fill('1', 0.1), amount: 1 });
  expect(exchange.heldOrder('a')!.fee).toMatchObject({ cost: 0.1 });
  // The known fills add up to 2 while 3 are filled, so a fee is missing. A sum of 0.4 would pass
  // for the whole, hence no fee is told.
  keep(3, { ...fill('3', 0.3), amount: 1 });
  expect(exchange.heldOrder('a')).toMatchObject({ fee: undefined, fees: [] });
});
