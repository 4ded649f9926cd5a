/*
 * Checks when requests leave under rate limits, with a simulated clock in place of real waiting. A
 * test builds a paced exchange, replaces its fetch by a function that notes the time, sends
 * requests without awaiting them and lets the clock run. Many cases go through departures, which
 * turns the notes into lines such as "book 1100"; tests that need pauses between requests move the
 * clock themselves. Requests without a limit of their own share the common line, while a limit
 * adds a line with its own count, window or place behind the common one.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { readsAfterOrders, type RateLimit } from '../../../marlix/base/rateLimits.ts';
import { venue } from '../venue.ts';

/**
 * The expected times build on this pace: one unit of cost is 100 ms in the common line.
 */
class paced extends venue {
  override describe() {
    return this.deepExtend(super.describe(), { rateLimit: 100 });
  }
}

// Fake timers replace Date as well, so the measured times move with the simulated clock.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** Sends requests such as "GET book" at once, and tells after how many tens of milliseconds each has left, in their order. */
async function departures(rateLimits: RateLimit[], requests: [string, object?][], settings = {}) {
  // The settings come last, so a test can replace the pace or switch the limits off.
  const exchange = new paced({ enableRateLimit: true, rateLimits, ...settings });
  const times: [string, number][] = [];
  const start = Date.now();
  exchange.fetch = async (url) => void times.push([new URL(url).pathname.slice(1), Date.now() - start]);
  for (const [line, params = {}] of requests) {
    const [method, path] = line.split(' ') as [string, string];
    // Not awaited: the requests must queue up in the same moment, and waiting here could hang,
    // since the clock moves only further down.
    void exchange.request(path, 'rest', method, params);
  }
  await vi.runAllTimersAsync();
  // Times are rounded down to tens, so that a few milliseconds of timer delay do not count: 1104
  // becomes 1100.
  return times.map(([path, time]) => `${path} ${Math.floor(time / 10) * 10}`);
}

const times = (count: number, request: string, params?: object): [string, object?][] =>
  Array.from({ length: count }, () => [request, params]);
/**
 * Limits are matched against method, api and path, joined by spaces.
 */
const of = /^GET rest book/;
/**
 * The result may be one market, a list of markets, or undefined for a request that names none,
 * such as a cancel of everything.
 */
const marketsOf = ({ params }: { params: any }) => params.markets;

/** One order a second in each market. */
const perMarket: RateLimit = {
  of: /./,
  most: 1,
  per: 1000,
  by: marketsOf,
  // A weight of zero uses up nothing, yet the cancel still keeps its place behind an order for the
  // same market.
  weight: ({ path }) => (path.startsWith('cancel') ? 0 : 1),
  apart: true,
};

// A window lasts a tenth longer than its figure: per 1000 makes 1100. Without per it comes from
// the pace: most 4 at 100 ms makes 440, and with weight 2 two books fit in. Where orders count
// against what is read, five of them leave from 0 to 400 without waiting for it; the second book
// leaves at 1300, when the order of 200 has dropped out and those of 300 and 400 leave one of
// three places. Of the batches, the late one waits for A, which is full, while the last one finds
// room in B.
test.each<[string, RateLimit[], [string, object?][], string[]]>([
  [
    'a figure has a tenth more time, and others do not wait for it',
    [{ of, most: 2, per: 1000, apart: true }],
    [...times(3, 'GET book'), ['POST order'], ['POST order']],
    ['book 0', 'book 0', 'order 0', 'order 100', 'book 1100'],
  ],
  [
    'it counts from when a request has left the common line, where nonces stay in order',
    [{ of, most: 2, per: 1000 }],
    [...times(3, 'POST order'), ...times(3, 'GET book')],
    ['order 0', 'order 100', 'order 200', 'book 300', 'book 400', 'book 1400'],
  ],
  [
    'a cost alone follows the common pace',
    [{ of, most: 4, weight: 2, apart: true }],
    times(4, 'GET book'),
    ['book 0', 'book 0', 'book 440', 'book 440'],
  ],
  [
    'without a figure, requests go one by one',
    [{ of, apart: true }],
    [...times(2, 'GET book'), ['POST order']],
    ['book 0', 'order 0', 'book 100'],
  ],
  [
    'each order of a batch counts in its market',
    [{ of: /batch/, most: 2, per: 1000, by: marketsOf, apart: true }],
    [
      ['POST batch', { markets: ['A', 'A'] }],
      ['POST batch', { markets: ['B', 'C'] }],
      ['POST batch/late', { markets: ['B', 'A'] }],
      ['POST batch/last', { markets: ['B'] }],
    ],
    ['batch 0', 'batch 0', 'batch/last 0', 'batch/late 1100'],
  ],
  [
    'batches of the same markets do not wait for each other for ever',
    [{ of: /batch/, most: 1, per: 1000, by: marketsOf, apart: true }],
    [
      ['POST batch', { markets: ['A', 'B'] }],
      ['POST batch', { markets: ['B', 'A'] }],
      ['POST batch', { markets: ['A', 'B'] }],
    ],
    ['batch 0', 'batch 1100', 'batch 2200'],
  ],
  [
    'a cancel does not overtake the order that it may be for, named or not, and counts nothing',
    [perMarket],
    [
      ...times(2, 'POST order', { markets: 'A' }),
      ['POST cancel/other', { markets: 'B' }],
      ['POST cancel', { markets: 'A' }],
      ['POST cancel/all'],
      ['POST order/next', { markets: 'B' }],
    ],
    ['order 0', 'cancel/other 0', 'order/next 0', 'order 1100', 'cancel 1100', 'cancel/all 1100'],
  ],
  [
    'nor a batch that waits for another market first',
    [perMarket],
    [
      ['POST order', { markets: 'A' }],
      ['POST batch', { markets: ['A', 'B'] }],
      ['POST cancel', { markets: 'B' }],
    ],
    ['order 0', 'batch 1100', 'cancel 1100'],
  ],
  [
    'what is read leaves room for orders, which do not wait for it',
    [{ of, alsoCounts: /^POST/, most: 3, per: 1000, apart: true }],
    [...times(2, 'POST order'), ...times(2, 'GET book'), ...times(3, 'POST order')],
    ['book 0', 'order 0', 'order 100', 'order 200', 'order 300', 'order 400', 'book 1300'],
  ],
  [
    'nor a batch that has room in its market, and waits for another one',
    [perMarket],
    [
      ['POST order', { markets: 'B' }],
      ['POST batch', { markets: ['A', 'B'] }],
      ['POST cancel', { markets: 'A' }],
      ['POST cancel', { markets: 'C' }],
    ],
    ['order 0', 'cancel 0', 'batch 1100', 'cancel 1100'],
  ],
  [
    'what is read of the account follows the orders before it alone, among which cancels keep their place',
    [readsAfterOrders(/order/), { of: /^POST/, most: 2, per: 1000, apart: true }],
    [
      ...times(2, 'POST order'),
      ['POST order/cancel'],
      ['GET orders'],
      ['GET book'],
      ...times(2, 'POST order/later'),
    ],
    [
      'order 0',
      'order 0',
      'book 0',
      'order/cancel 1100',
      'orders 1100',
      'order/later 1100',
      'order/later 2200',
    ],
  ],
  [
    'what follows the common line keeps its own pace after that, and no order waits for it',
    [{ of: /^GET/, afterCommon: /account/, apart: true }],
    [...times(2, 'POST order'), ...times(2, 'GET account'), ['GET book'], ['POST order/later']],
    ['book 0', 'order 0', 'order 100', 'account 200', 'order/later 200', 'account 300'],
  ],
  [
    'nor for hundreds that follow it together',
    [{ of: /^GET/, most: 300, per: 1000, afterCommon: /./, apart: true }],
    [['POST order'], ...times(299, 'GET account'), ['POST order/later'], ['GET account/last']],
    ['order 0', ...Array(299).fill('account 100'), 'order/later 100', 'account/last 200'],
  ],
  [
    'who does not stand apart leaves from its own line, too, and the next one in the common line keeps its distance',
    [{ of: /stop/, most: 1, per: 1000, afterCommon: /./ }],
    [...times(2, 'POST stop'), ['POST order']],
    ['stop 0', 'order 100', 'stop 1100'],
  ],
  [
    'a cancel that gets its place in the common line leaves at once, before the order behind it',
    [{ of: /cancel/, weight: 2, afterCommon: /./ }],
    [...times(2, 'DELETE cancel'), ['POST order']],
    ['cancel 0', 'cancel 100', 'order 200'],
  ],
  [
    'and it does not put off what has waited elsewhere',
    [
      { of: /stop/, most: 1, per: 200, afterCommon: /./ },
      { of: /stop|cancel/, weight: ({ path }) => (path === 'cancel' ? 2 : 1), afterCommon: /./ },
    ],
    [...times(2, 'POST stop'), ...times(4, 'DELETE cancel')],
    ['stop 0', 'cancel 100', 'cancel 200', 'stop 220', 'cancel 400', 'cancel 500'],
  ],
])('%s', async (_, limits, requests, expected) => {
  expect(await departures(limits, requests)).toEqual(expected);
});

test('with room in its line, an order leaves before the cancel that was asked for after it', async () => {
  const limits: RateLimit[] = [{ of: /order/, most: 5, per: 1000 }];
  expect(await departures(limits, [['POST order'], ['POST cancel']])).toEqual(['order 0', 'cancel 100']);
});

test('what is owed in a line of its own is paid while nobody waits there', async () => {
  // A weight of 50 at 100 ms each is a debt of 5 s.
  const rateLimits: RateLimit[] = [{ of, weight: 50, apart: true }];
  const exchange = new paced({ enableRateLimit: true, rateLimits });
  const left: number[] = [];
  exchange.fetch = async () => void left.push(Date.now() - start);
  // An idle minute comes first, to show that rest saves up no credit: the second book still has to
  // wait.
  await vi.advanceTimersByTimeAsync(60_000);
  const start = Date.now();
  // The books are asked for at 0, 3 and 63 s. The second waits until the debt is paid at 5 s; the
  // third comes long after its line is free and leaves at once.
  for (const pause of [3000, 60_000, 0]) {
    void exchange.request('book', 'rest');
    await vi.advanceTimersByTimeAsync(pause);
  }
  await vi.runAllTimersAsync();
  expect(left.map((time) => Math.floor(time / 10) * 10)).toEqual([0, 5000, 63_000]);
});

test("a program's own `throttle` sees every request, and without `enableRateLimit` nothing waits", async () => {
  const costs: number[] = [];
  const limits: RateLimit[] = [{ of, most: 1, per: 1000, apart: true }];
  const requests = [...times(2, 'GET book'), ...times(2, 'POST order')];
  const atOnce = ['book 0', 'book 0', 'order 0', 'order 0'];
  expect(
    await departures(limits, requests, { throttle: async (cost: number) => void costs.push(cost) }),
  ).toEqual(atOnce);
  // There is one call for each request, also for the books, which have a line apart.
  expect(costs).toEqual([1, 1, 1, 1]);
  expect(await departures(limits, requests, { enableRateLimit: false })).toEqual(atOnce);
});

test("a program's own throttler needs `throttle` alone", async () => {
  const costs: (number | undefined)[] = [];
  const exchange = new paced({ enableRateLimit: true });
  Object.assign(exchange, { throttler: { throttle: async (cost?: number) => void costs.push(cost) } });
  exchange.fetch = async () => 'answer';
  expect(await exchange.request('order', 'rest', 'POST')).toBe('answer');
  expect(costs).toEqual([1]);
});

test("a program's own throttler may return nothing, also while a request waits in its own line", async () => {
  const exchange = new paced({ enableRateLimit: true, rateLimits: [{ of, most: 1, per: 1000 }] });
  // This throttle returns undefined and not a promise, so nothing may be chained to its result.
  Object.assign(exchange, { throttler: { throttle() {} } });
  exchange.fetch = async () => 'answer';
  // The promise is taken before the clock moves: the second book leaves after 1.1 s, and awaiting
  // it at this point would hang.
  const answers = Promise.all([exchange.request('book', 'rest'), exchange.request('book', 'rest')]);
  await vi.runAllTimersAsync();
  expect(await answers).toEqual(['answer', 'answer']);
});

test('who replaces the `throttle` of our throttler may refuse what would leave from a line of its own', async () => {
  const exchange = new paced({
    enableRateLimit: true,
    rateLimits: [{ of: /stop/, most: 1, per: 1000, afterCommon: /./ }],
  });
  // The stop has room and could leave from its own line, but throttle is still called, and its
  // error reaches the caller.
  exchange.throttler.throttle = async () => {
    throw new Error('closed');
  };
  exchange.fetch = async () => 'answer';
  await expect(exchange.request('stop', 'rest', 'POST')).rejects.toThrow('closed');
});

test('a cancel of all markets waits for those before it alone, however many come after', async () => {
  const limits: RateLimit[] = [perMarket];
  const orders = ['A', 'B', 'A', 'B'].map((markets): [string, object] => ['POST order', { markets }]);
  const later = ['A', 'B'].map((markets): [string, object] => ['POST later', { markets }]);
  const found = await departures(limits, [...orders, ['POST cancel'], ...later]);
  // Two orders leave at 0. The other two leave at 1100 and release the cancel, while the later
  // ones get their turn a window after that and must not hold it. The slice takes the third to the
  // fifth departure.
  expect(found.slice(2, 5)).toEqual(['order 1100', 'order 1100', 'cancel 1100']);
});

// A refill rate of 1/200 tokens per millisecond is the same pace as a rateLimit of 200.
test.each([{ rateLimit: 200 }, { tokenBucket: { refillRate: 1 / 200 } }])(
  'who asks for a slower pace gets it for all requests: %j',
  async (settings) => {
    const limits: RateLimit[] = [{ of, most: 5, per: 1000, apart: true }];
    const requests = [...times(2, 'GET book'), ...times(1, 'POST order')];
    // By their own limit the books could leave together and beside the order, but the slower pace
    // puts all three in steps of 200 ms.
    expect(await departures(limits, requests, settings)).toEqual(['book 0', 'book 200', 'order 400']);
  },
);

test('an order keeps its distance from one that has just left its own line, however long nobody has waited', async () => {
  const rateLimits: RateLimit[] = [{ of: /stop/, most: 1, per: 1000, afterCommon: /./ }];
  const exchange = new paced({ enableRateLimit: true, rateLimits });
  const left: number[] = [];
  exchange.fetch = async () => void left.push(Date.now() - start);
  await vi.advanceTimersByTimeAsync(60_000);
  const start = Date.now();
  void exchange.request('stop', 'rest', 'POST');
  void exchange.request('stop', 'rest', 'POST');
  await vi.advanceTimersByTimeAsync(1105);
  // The second stop has left at 1100, so the order, asked for at 1105, has to wait until 1200. If
  // the idle minute counted as credit, it would leave at once.
  void exchange.request('order', 'rest', 'POST');
  await vi.runAllTimersAsync();
  expect(left.map((time) => Math.floor(time / 50) * 50)).toEqual([0, 1100, 1200]);
});

test('with a slower pace, who follows the common line does not wait there once more', async () => {
  const limits: RateLimit[] = [{ of: /stop/, most: 1, per: 1000, afterCommon: /./ }];
  const requests = [...times(2, 'POST order'), ...times(1, 'POST stop'), ...times(2, 'POST order')];
  // The stop takes a single place in the common line, at 400. If it waited there once more, it
  // could not leave before 600.
  const found = await departures(limits, requests, { rateLimit: 200 });
  expect(found).toEqual(['order 0', 'order 200', 'stop 400', 'order 600', 'order 800']);
});

test('a slower pace makes no window longer, and a line without a figure stays apart, at that pace', async () => {
  // Two books of weight 2 fill a window of 440 ms. When it ends, the trades hold the places at 400
  // and 600, so the third book leaves at 800; a window stretched with the slower pace would last
  // 880 and keep it longer. The orders run beside the GET requests in steps of their own.
  const limits: RateLimit[] = [
    { of, most: 4, weight: 2 },
    { of: /^GET/, apart: true },
  ];
  const requests = [...times(3, 'GET book'), ...times(2, 'GET trades'), ...times(2, 'POST order')];
  expect(await departures(limits, requests, { rateLimit: 200 })).toEqual([
    'book 0',
    'order 0',
    'book 200',
    'order 200',
    'trades 400',
    'trades 600',
    'book 800',
  ]);
});

test('the debt of the common line is paid by a rest of more than a second, and loops keep their pace', async () => {
  // Both runs must give the same times, because a separate line for books changes nothing in the
  // common line, where these orders wait.
  for (const rateLimits of [[], [{ of, apart: true }]]) {
    const exchange = new paced({ enableRateLimit: true, rateLimits });
    const left: number[] = [];
    exchange.fetch = async () => void left.push(Date.now() - start);
    const start = Date.now();
    for (const pause of [900, 6000, 0, 0]) {
      // At this pace a cost of 20 is a debt of 2 s.
      void exchange.fetch2('order', 'rest', 'POST', {}, undefined, undefined, { cost: 20 });
      await vi.advanceTimersByTimeAsync(pause);
    }
    await vi.runAllTimersAsync();
    // The second asks after 0.9 s and pays all of the 2 s; the third has rested; the fourth comes behind it.
    expect(left.map((time) => Math.floor(time / 10) * 10)).toEqual([0, 2900, 6900, 8900]);
  }
});

test('market data come through a proxy of the instance', async () => {
  // In a method called through a proxy, this is the proxy and not the instance, so reading a
  // private # field from it would throw a TypeError. Requests for market data must work without
  // that.
  const exchange = new Proxy(new paced({ enableRateLimit: true, rateLimits: [{ of: /^GET public/ }] }), {});
  exchange.fetch = async () => 'answer';
  expect(await exchange.request('book', 'public')).toBe('answer');
});

test('a faster pace does not touch the figures', async () => {
  const limits: RateLimit[] = [{ of, most: 1, per: 1000 }];
  // The window of 1100 ms stays, although the pace alone would allow a request each millisecond.
  const found = await departures(limits, times(2, 'GET book'), { rateLimit: 1 });
  expect(found).toEqual(['book 0', 'book 1100']);
});
