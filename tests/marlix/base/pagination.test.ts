/*
 * Drives the paging engines of Exchange against a made-up history and checks both the merged
 * result and the exact requests that led to it. Archive replaces the fetch methods that the
 * engines call by name, logs the arguments of a request and throws an error where a test planned
 * one. The log also numbers the requests, so a test that uses one archive several times has to
 * plan later failures from the running count or clear the log first. Pauses are noted instead of
 * waited for, which lets retry delays of a minute be checked at once. The last tests check the
 * helpers that drop repeats and join lists.
 */
import { expect, test } from 'vitest';
import {
  ArgumentsRequired,
  AuthenticationError,
  BadRequest,
  DDoSProtection,
  ExchangeClosedByUser,
  ExchangeNotAvailable,
  RateLimitExceeded,
} from '../../../marlix/base/errors.ts';
import { Exchange } from '../../../marlix/base/exchange.ts';
import type { Dict, Int } from '../../../marlix/base/records.ts';
import { notePause } from '../../../marlix/base/refusals.ts';
import { sleep } from '../../../marlix/base/support/timers.ts';
import { withoutMarks } from '../harness.ts';

const minute = 60_000;

/** Answers from a history of five trades; the calls listed in `failures` fail. */
class Archive extends Exchange {
  calls: Dict[] = [];
  /**
   * Keyed by the number of the call, counted from 1 over the whole life of `calls`; a number
   * without an entry succeeds.
   */
  failures: { [call: number]: Error } = {};
  pauses: number[] = [];
  /**
   * Resolves at once and keeps the milliseconds, so that a test can add up the pauses without
   * waiting.
   */
  override sleep = async (ms: number): Promise<void> => {
    this.pauses.push(ms);
  };
  history = [1, 2, 3, 4, 5].map((timestamp) => ({ timestamp, id: `t${timestamp}` }));

  /**
   * Logs the call before looking for its failure, so a failed request counts too: with `failures =
   * { 2: e }` the second call throws and the repeat of it, being the third, gets its page.
   */
  private answer<Page>(call: Dict, page: Page): Page {
    this.calls.push(withoutMarks(call) as Dict);
    const failure = this.failures[this.calls.length];
    if (failure) throw failure;
    return page;
  }

  /**
   * With a start it gives the oldest trades from there on, without one the newest. A `since` of 0
   * counts as no start, so with limit 2 it gives 4 and 5, while `since` 1 gives 1 and 2.
   */
  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}): Promise<any[]> {
    const { until = Infinity } = params;
    const page = this.history.filter(({ timestamp }) => timestamp >= (since ?? 0) && timestamp <= until);
    return this.answer({ since, ...params }, since ? page.slice(0, limit) : page.slice(-limit!));
  }

  /**
   * Serves two trades at a time, by offset (`from`) or by page number, where the offset wins. Page
   * 1 starts at 0, page 2 at 2, and page 4 at 6, which is past the end and therefore empty.
   */
  override async fetchMyTrades(symbol?: string, since?: Int, limit?: Int, params: Dict = {}): Promise<any[]> {
    const start = Number(params.from ?? (params.page ?? 1) * 2 - 2);
    // The cursor is the offset of the next page, written as text. It is put on the raw trades,
    // which are then repeated under `info`, where a cursor can be found.
    const page = this.withPageCursor(this.history.slice(start, start + 2), 'next', String(start + 2));
    return this.answer(
      params,
      page.map((raw) => ({ ...raw, info: raw })),
    );
  }

  /**
   * Makes exactly `limit` candles, one minute apart, whatever `until` says; `until` is just
   * logged.
   */
  override async fetchOHLCV(symbol: string, timeframe = '', since = 0, limit = 0, params: Dict = {}) {
    const candles = Array.from({ length: limit }, (_, index) => [since + index * minute, 1, 1, 1, 1, 1]);
    return this.answer({ timeframe, since, until: params.until }, candles) as any[];
  }
}

const times = (list: any[]) => list.map(({ timestamp }) => timestamp);
const outage = new ExchangeNotAvailable('down');

test('the dynamic engine goes back from the newest and asks a failed page again', async () => {
  const archive = new Archive();
  archive.failures = { 2: outage };
  // Pages of 2 under a limit of 4. The first page holds 4 and 5, so the next one ends at 4 - 1 =
  // 3; that call fails and is repeated with the same `until`. Then come 1 and, after the page with
  // trade 1, 0, whose empty page ends the walk. The limit then keeps the newest four of the five
  // trades.
  const trades = await archive.fetchPaginatedCallDynamic('fetchTrades', 'X', undefined, 4, { a: 1 }, 2);
  expect(times(trades)).toEqual([2, 3, 4, 5]);
  const common = { a: 1, since: undefined, paginate: false };
  expect(archive.calls).toEqual([undefined, 3, 3, 1, 0].map((until) => ({ ...common, until })));
});

test('the dynamic engine goes forward from since to the end of the range', async () => {
  const archive = new Archive();
  const params = { paginationDirection: 'forward', until: 4 };
  const trades = await archive.fetchPaginatedCallDynamic('fetchTrades', 'X', 1, undefined, params, 2);
  expect(times(trades)).toEqual([1, 2, 3, 4]);
  // The page from 1 ends with trade 2, so the next starts at 3. That one reaches `until` 4, and no
  // further request is made.
  expect(archive.calls.map(({ since }) => since)).toEqual([1, 3]);
  // Going forward needs a place to begin, so a missing `since` is an error and not a walk from the
  // oldest trade.
  await expect(archive.fetchPaginatedCallDynamic('fetchTrades', 'X', undefined, 1, params)).rejects.toThrow(
    ArgumentsRequired,
  );
});

/**
 * Carries no noted pause, so the length of the wait is left to the engine, unlike the two errors
 * below.
 */
const refused = new RateLimitExceeded('slow down');
const ban = notePause(new DDoSProtection('banned'), { 'Retry-After': '7200' });
const asked = notePause(new RateLimitExceeded('slow down'), { 'Retry-After': '3' });

// The columns are the error, the parameters, the number of calls expected and the sum of the
// pauses in seconds. Without `maxRetries` a page is tried four times, once and three repeats. The
// unnoted rate limit waits 2, 10 and 50 seconds, the noted one 3 seconds before both repeats, and
// the ban of 7200 seconds is raised after one call with no wait.
test.each<[string, Error, Dict, number, number]>([
  ['an outage', outage, { maxRetries: 1 }, 2, 1],
  ['a rate limit of unknown length', refused, {}, 4, 2 + 10 + 50],
  ['one that tells its length', asked, { maxRetries: 2 }, 3, 3 + 3],
  ['a ban', ban, {}, 1, 0],
  ['a wrong key', new AuthenticationError('key'), {}, 4, 0],
  ['anything, where nothing is to be repeated', refused, { maxRetries: 0 }, 1, 0],
])('after %s, a page is asked for again, with pauses, until its error is raised', async (...terms) => {
  const [, error, params, calls, seconds] = terms;
  const archive = new Archive();
  // Four failures cover the longest row, so no row reaches a good page by accident.
  archive.failures = { 1: error, 2: error, 3: error, 4: error };
  // `toBe` asks for the very same error object, so the engine may not wrap it or raise another in
  // its place.
  await expect(archive.fetchPaginatedCallDynamic('fetchTrades', 'X', 0, 1, params)).rejects.toBe(error);
  expect(archive.calls).toHaveLength(calls);
  expect(archive.pauses.reduce((sum, ms) => sum + ms, 0)).toBe(seconds * 1000);
});

test('a page that failed is none of the allowed ones, and close() ends the pause after it', async () => {
  const archive = new Archive();
  archive.failures = { 1: outage };
  // One page is allowed. The first call fails, yet the second still brings a trade, so the failure
  // did not use up the allowance.
  const params = { paginationCalls: 1 };
  expect(await archive.fetchPaginatedCallDynamic('fetchTrades', 'X', 0, 1, params)).toHaveLength(1);
  // The reading above made two calls, so the third is the first call of the next reading.
  archive.failures = { 3: refused };
  // A real pause now never ends by itself, so the reading can finish only if close() breaks it
  // off. A pause of 0 still resolves.
  archive.sleep = (ms) => (ms === 0 ? sleep(0) : new Promise(() => {}));
  const reading = archive.fetchPaginatedCallDynamic('fetchTrades', 'X', 0, 1, params);
  // The rejection is awaited from the start, and close() comes 5 ms later, when the engine has had
  // time to reach its pause.
  await Promise.all([
    expect(reading).rejects.toThrow(ExchangeClosedByUser),
    sleep(5).then(() => archive.close()),
  ]);
});

test('the cursor engine adds its increment once for each cursor that it received', async () => {
  const archive = new Archive();
  archive.failures = { 2: outage };
  const follow = (increment?: number) =>
    archive.fetchPaginatedCallCursor(
      'fetchMyTrades',
      'X',
      undefined,
      undefined,
      {},
      'next',
      'from',
      increment,
    );
  // The first page gives cursor '2', which becomes 3 with the increment. The failed call is
  // repeated with 3 and not with 4. Offset 3 skips trade 3, and cursor '5' becomes 6, where
  // nothing is left.
  expect(times(await follow(1))).toEqual([5, 4, 2, 1]);
  expect(archive.calls.map(({ from }) => from)).toEqual([undefined, 3, 3, 6]);
  // Without an increment the offsets are 2 and 4, so no trade is skipped. The planned failure of
  // call 2 is already spent, as the log goes on counting.
  expect(times(await follow())).toEqual([5, 4, 3, 2, 1]);
  // With no cursor names given, there is nothing to follow and the first page is the whole result.
  const withoutCursor = await archive.fetchPaginatedCallCursor('fetchMyTrades', 'X');
  expect(times(withoutCursor)).toEqual([2, 1]);
});

test('the incremental engine asks a failed page again and ends when pages repeat', async () => {
  const archive = new Archive();
  archive.failures = { 2: outage };
  expect(times(await archive.fetchPaginatedCallIncremental('fetchMyTrades', 'X'))).toEqual([5, 4, 3, 2, 1]);
  // Page 2 is asked for twice because of the outage; page 4 is empty and ends the reading.
  expect(archive.calls.map(({ page }) => page)).toEqual([1, 2, 2, 3, 4]);
  // Clearing the log also restarts the numbering by which failures are found.
  archive.calls = [];
  archive.failures = {};
  // The page number goes into a parameter that Archive does not read, so the same first page comes
  // back each time. The engine has to notice this on the second call, or it would go on asking.
  const sameForEver = await archive.fetchPaginatedCallIncremental('fetchMyTrades', 'X', 0, 9, {}, 'ignored');
  expect(times(sameForEver)).toEqual([1, 2]);
  expect(archive.calls).toHaveLength(2);
});

// A page of 3 one-minute candles spans 3 * minute - 1 ms, which is why a range one millisecond
// longer needs a second page. The next page starts at the millisecond where the one before ended.
// Without `since` the starts are counted back from `until`, two spans for the two calls allowed.
test.each<[string, Int, Int, number[], number[]]>([
  ['one page', 0, 3 * minute - 1, [0], [3 * minute - 1]],
  ['two pages', 0, 3 * minute, [0, 3 * minute - 1], [3 * minute - 1, 3 * minute]],
  [
    'all pages before until',
    undefined,
    1.5e12,
    [1.5e12 - 6 * minute + 2, 1.5e12 - 3 * minute + 1],
    [1.5e12 - 3 * minute + 1, 1.5e12],
  ],
])('the deterministic engine asks for %s', async (_, since, until, starts, ends) => {
  const archive = new Archive();
  const params = { paginationCalls: 2, until };
  await archive.fetchPaginatedCallDeterministic('fetchOHLCV', 'X', since, undefined, '1m', params, 3);
  expect(archive.calls).toEqual(
    starts.map((start, index) => ({ timeframe: '1m', since: start, until: ends[index] })),
  );
});

test('the deterministic engine refuses a range that is too long, and asks after a rate limit only for what is missing', async () => {
  const archive = new Archive();
  const fetch = (until: number) =>
    archive.fetchPaginatedCallDeterministic('fetchOHLCV', 'X', minute, undefined, '1m', { till: until }, 1);
  // With one candle a page, 11 minutes need 12 pages of 59,999 ms. The range is refused before a
  // request goes out.
  await expect(fetch(12 * minute)).rejects.toThrow(BadRequest);
  expect(archive.calls).toHaveLength(0);
  archive.failures = { 1: outage };
  expect(await fetch(3 * minute)).toHaveLength(3);
  // Four calls were made so far, three pages and one repeat. Call 5 asks for minute 1 and is
  // refused, call 6 gets minute 2, call 7 asks for minute 1 again and is refused, and call 8
  // succeeds.
  archive.failures = { 5: refused, 7: refused };
  expect(await fetch(2 * minute)).toHaveLength(2);
  // Rounded because the second page starts 1 ms before the full minute, at 119,999.
  expect(archive.calls.slice(4).map(({ since }) => Math.round(since / minute))).toEqual([1, 2, 1, 1]);
});

test('the deterministic engine begins at the start where the limit allows it, unless nothing is there', async () => {
  const archive = new Archive();
  const fetch = (limit?: number) =>
    archive.fetchPaginatedCallDeterministic(
      'fetchOHLCV',
      'X',
      minute,
      limit,
      '1m',
      { paginationCalls: 2 },
      3,
    );
  // Two pages of 3 candles are room enough for a limit of 2, so reading begins at `since`.
  expect((await fetch(2)).map(([time]) => time)).toEqual([minute, 2 * minute]);
  expect(archive.calls.map(({ since }) => since)).toEqual([minute, 4 * minute - 1]);
  // Without a limit the two pages lie at the recent end: 1e12 ms is a time in 2001, far beyond the
  // start of one minute.
  expect((await fetch())[0]![0]).toBeGreaterThan(1e12);
  // The market is younger.
  const newest = archive.fetchOHLCV.bind(archive);
  archive.fetchOHLCV = async (symbol, timeframe, since = 0, ...terms) =>
    since < 1e12 ? [] : newest(symbol, timeframe, since, ...terms);
  expect((await fetch(2))[0]![0]).toBeGreaterThan(1e12);
});

test.each([false, true])(
  'candles from a start on have no hole where the newest of a long range come: %s',
  async (givesNewest) => {
    const archive = new Archive();
    const now = archive.milliseconds();
    const first = now - 20 * minute;
    // Stands for two kinds of exchange: where more candles match than the limit, one gives the
    // newest and the other the oldest. Asked from the first candle without an end, the former
    // would answer 18, 19 and 20 instead of 0, 1 and 2.
    archive.fetchOHLCV = async (_symbol, _timeframe, since = 0, limit = 0, { until = now } = {}) => {
      const all = Array.from({ length: 21 }, (_entry, index) => [first + index * minute, 1, 1, 1, 1, 1]);
      const found = all.filter(([time]) => time! >= since && time! <= until);
      return (givesNewest ? found.slice(-limit) : found.slice(0, limit)) as any[];
    };
    const timesOf = async (since: number, limit?: number, paginationCalls = 10) => {
      const params = { paginationCalls };
      const terms = ['fetchOHLCV', 'X', since, limit, '1m', params, 3] as const;
      const candles = await archive.fetchPaginatedCallDeterministic(...terms);
      return candles.map(([time]) => (time! - first) / minute);
    };
    expect(await timesOf(first)).toEqual(Array.from({ length: 21 }, (_entry, index) => index));
    // Two pages of 3 hold exactly the limit of 6, so a single misplaced page would leave a hole.
    expect(await timesOf(first, 6, 2)).toEqual([0, 1, 2, 3, 4, 5]);
    expect(await timesOf(first + 13 * minute, 6, 2)).toEqual([13, 14, 15, 16, 17, 18]);
  },
);

test('only what really repeats is removed', () => {
  const archive = new Archive();
  const records = [
    { id: 'a' },
    { id: 'a', x: 1 },
    { timestamp: 1 },
    { timestamp: 1 },
    { timestamp: 1, rate: 2 },
    {},
  ];
  // The same id makes a repeat even where other fields differ, and the first one stays. Without an
  // id the records must be alike: the one with a `rate` stays although its timestamp is taken, and
  // so does the empty one.
  expect(archive.removeRepeatedElementsFromArray(records)).toEqual([records[0], records[2], records[4], {}]);
  expect(archive.removeRepeatedElementsFromArray(records, false)).toHaveLength(5);
  // Candles repeat when their first value, the time, is the same; the first of them stays.
  expect(
    archive.removeRepeatedElementsFromArray([
      [1, 2],
      [1, 3],
      [2, 2],
    ]),
  ).toEqual([
    [1, 2],
    [2, 2],
  ]);
  // 1500 * 0.001 is 1.5, which is cut to 1; `until` leaves the parameters as it enters the
  // request.
  expect(archive.handleUntilOption('end', { a: 1 }, { until: 1500, b: 1 }, 0.001)).toEqual([
    { a: 1, end: 1 },
    { b: 1 },
  ]);
});

test('two lists become one, in order of time and within the limit', () => {
  const [a, b, c] = [5, 3, 1].map((timestamp) => ({ id: `${timestamp}`, timestamp }));
  const archive = new Archive();
  expect(
    archive.joinLists([
      [a, b],
      [b, c],
    ]),
  ).toEqual([c, b, a]);
  // Without a start the limit keeps the latest two, 3 and 5; with a start, as below, the earliest
  // two, 1 and 3.
  expect(archive.joinLists([[a, b], [c]], undefined, 2)).toEqual([b, a]);
  expect(archive.joinLists([[a, b], [c]], 1, 2)).toEqual([c, b]);
});

test('pages of borrow interest keep both their currency and their market', async () => {
  const calls: unknown[][] = [];
  // push() returns the new length, so the first call gives a record with a cursor and later ones
  // give an empty page.
  const fetchBorrowInterest = async (...values: unknown[]) =>
    calls.push(values) > 1 ? [] : [{ info: { next: 'n' } }];
  const exchange = new Exchange({ fetchBorrowInterest });
  const params = { symbol: 'BTC/USDT', a: 1 };
  await exchange.fetchPaginatedCallCursor('fetchBorrowInterest', 'BTC', 5, undefined, params, 'next', 'from');
  // The second call shows that `symbol` moved from the parameters to its own place after the
  // currency, and that it was not lost on the way to the next page.
  expect(calls[1]?.map(withoutMarks)).toEqual([
    'BTC',
    'BTC/USDT',
    5,
    1000,
    { a: 1, from: 'n', paginate: false },
  ]);
});
