/*
 * Checks that a history longer than one page is read completely, or that an error tells when it
 * was not. The fake exchange below answers requests from a list in memory, under limits like those
 * of a real server, and its habits change the order, shape and size of the pages. A call with
 * paginate set leads Exchange to call the same fetch method repeatedly, guided by listRules; each
 * request is noted in asked, where fetch finds its parameters. Tests compare the ids that were
 * found with those expected, and often the number of requests too.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { ExchangeNotAvailable } from '../../../marlix/base/errors.ts';
import { Exchange } from '../../../marlix/base/exchange.ts';
import type { Dict, Int, Str, Strings } from '../../../marlix/base/records.ts';

const day = 86_400_000;
/**
 * The clock is held at this moment, so the ranges up to now are the same in each run.
 */
const now = 1_700_000_000_000;

/** 400 records of two markets: some hours apart, some seconds, some at one moment, and 50 days without any. */
let last = now - 80 * day;
const history = Array.from({ length: 400 }, (_, index) => {
  // In a run of 60 records the first 30 follow their predecessors by 0 ms, 1 ms and 7 s in turn,
  // the other 30 by two hours. Record 200 comes 50 days after record 199. In sum this makes about
  // 66 days, so the last record still lies some 14 days before now.
  last += index === 200 ? 50 * day : [0, 1, 7_000, 2 * 3_600_000][index % 60 < 30 ? index % 3 : 3]!;
  return { id: String(1000 + index), timestamp: last, symbol: index % 4 === 3 ? 'B' : 'A' };
});
const ofA = history.filter(({ symbol }) => symbol === 'A');
/**
 * The start is the exact time of a record, so a range that wrongly leaves out its first moment
 * loses a record and is noticed. Ten older records of A must stay out.
 */
const start = ofA[10]!.timestamp;
const wanted = ofA.filter(({ timestamp }) => timestamp >= start);

// Only Date is faked. Real timers go on, so nothing that waits for one can hang.
beforeAll(() => vi.useFakeTimers({ toFake: ['Date'], now }));
afterAll(() => vi.useRealTimers());

interface Habits {
  newestFirst?: boolean;
  /** The ends of a range are left out. */
  isOpen?: boolean;
  /**
   * Times are compared in whole seconds, so a range also brings records from before its start
   * within the same second.
   */
  inSeconds?: boolean;
  ignoresTimes?: boolean;
  /** Records stand under their ids. */
  isKeyed?: boolean;
  /** Records stand in several lists. */
  isParted?: boolean;
  /** They stand in the only entry of a list. */
  isWrapped?: boolean;
  /** A page begins with its newest record, though it is the oldest that come. */
  isTurned?: boolean;
  /** Behind the last page, too. */
  namesNextPage?: boolean;
  /**
   * The true size of a page where it is less than the 20 that listRules promises.
   */
  most?: number;
  /** The adapter sends none of the caller's own parameters. */
  isDeaf?: boolean;
}

/** An exchange that gives 20 records at most, of a week at most. */
class venue extends Exchange {
  /**
   * Allows calls such as privateGetRecords, which Exchange makes from the api description and the
   * class does not declare.
   */
  [endpoint: string]: any;
  asked: Dict[] = [];
  habits: Habits = {};
  /**
   * How many of the coming requests fail before one is answered.
   */
  failures = 0;
  override sleep = async () => {};
  records: { id: string; timestamp: number; symbol: string; changed?: number }[] = history;

  /**
   * The rules tell the reader how long a page and a range may be, and how a list goes on: a cursor
   * names the request parameter, and from the field of the last record that fills it. They differ
   * from method to method, so that each way of reading has a method to be tested with.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'venue',
      enableRateLimit: false,
      api: { private: { get: ['records'] } },
      listRules: {
        fetchMyTrades: { most: 20, days: 7 },
        fetchTrades: {
          most: 20,
          days: Infinity,
          endsOnly: true,
          turns: { cursor: 'marker', from: 'id' },
        },
        fetchDeposits: { most: 20, days: 7, ofChanges: true },
        fetchFundingHistory: { most: 20, days: 7 },
        fetchLedger: { most: 20, turns: { offset: 'offset' } },
        fetchOHLCV: { most: 20, days: Infinity },
        fetchPositionsHistory: { most: 20, days: 7, timeKey: 'changed' },
        fetchTransfers: { most: 20, turns: { cursor: 'marker', from: 'id', time: 'timestamp' } },
        fetchWithdrawals: { most: 20, turns: { cursor: 'from', from: 'timestamp', isOnward: true } },
        fetchMarginAdjustmentHistory: {
          most: 20,
          turns: { cursor: 'fromId', from: 'id', isOnward: true, isAlone: true },
        },
      },
    });
  }

  override sign(path: string, _group: string, _method: string, params: Dict) {
    // Nothing is sent. The parameters are kept as a copy, and fetch takes the latest entry as its
    // request, so requests have to run one after the other.
    this.asked.push({ ...params });
    return { url: `https://venue.test/${path}` };
  }

  override async fetch() {
    // With 1 the first request fails and the second is answered. With 0 the count falls below zero
    // at once and nothing fails, while Infinity stays Infinity and so fails without end.
    if (--this.failures >= 0) throw new ExchangeNotAvailable('down');
    const {
      newestFirst,
      isOpen,
      inSeconds,
      ignoresTimes,
      isKeyed,
      isParted,
      isWrapped,
      isTurned,
      namesNextPage,
      most = 20,
    } = this.habits;
    // A parameter that is missing restricts nothing. The marker itself is left out of the page,
    // whereas fromId belongs to it, so a reader going on by fromId meets one record twice.
    const {
      from = -Infinity,
      to = Infinity,
      offset = 0,
      marker = Infinity,
      fromId = 0,
      of: market,
    } = this.asked.at(-1)!;
    if (fromId > 0 && (from > 0 || to < Infinity)) throw new Error('an id and a time');
    // A range is refused if it is longer than a week and has both ends. One that is open at an end
    // passes, for its length is infinite.
    if (to - from > 7 * day && to - from < Infinity) throw new Error('too long');
    const count = (time: number) => (inSeconds ? Math.floor(time / 1000) : time);
    // With the range 10 to 20, a record at 10 is given as a rule, but not when the range is open.
    const isIn = (time: number) =>
      ignoresTimes ||
      (isOpen ? time > count(from) && time < count(to) : time >= count(from) && time <= count(to));
    // A record with a changed time is found by that time, others by their timestamp. Without a
    // market in the request, records of both markets fill the page, and the adapter has to sort
    // out the foreign ones later.
    const found = this.records.filter(
      ({ id, timestamp, symbol, changed = timestamp }) =>
        isIn(count(changed)) && (market ?? symbol) === symbol && Number(id) < marker && Number(id) >= fromId,
    );
    // Turned before the page is cut, so the page holds the newest records. The filter made a new
    // array, so the list of the exchange keeps its order.
    if (newestFirst) found.reverse();
    const list = found.slice(offset, offset + most);
    // Turned after the cut: the page holds the same records, just in the other order.
    if (isTurned) list.reverse();
    // Behind the last page this is '0', which still looks like a cursor. A reader that goes on as
    // long as an id is named would never stop.
    const id = namesNextPage ? (list.at(-1)?.id ?? '0') : undefined;
    // Spreads the records over three lists by the rest of their id divided by 3, so no single list
    // has the length of the page.
    const part = (place: number) => list.filter((record) => Number(record.id) % 3 === place);
    if (isWrapped) return { data: [{ list, total: found.length }] };
    if (isParted) return { data: { list: { A: part(0), B: part(1), C: part(2) } } };
    // Ids are whole numbers, and JavaScript lists such keys in rising order. A keyed page
    // therefore comes oldest first, even when newestFirst chose its records.
    return { data: { list: isKeyed ? this.indexBy(list, 'id') : list, id } };
  }

  private async read(symbol: Str, since: Int, request: Dict): Promise<any[]> {
    const { data } = await this.privateGetRecords(request);
    const { list } = Array.isArray(data) ? data[0] : data;
    // Works for the three shapes of a list: the values of an array or of a keyed page are records,
    // and flat leaves them alone, while the parted lists are joined by it.
    const records = Object.values<Dict>(list)
      .flat()
      .map((raw) => ({ ...raw, info: raw }));
    // The filter may leave few records or none of a full page. Whether a page was full can thus
    // not be told from what this method returns.
    return this.filterBySymbolSinceLimit(this.sortBy(records, 'timestamp'), symbol, since);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // Takes until out of the parameters and puts it into the request as to, the name that fetch
    // reads.
    const [request, query] = this.handleUntilOption('to', { from: since, limit }, params);
    // The parameters of the caller come last and win over the request. A deaf adapter drops them,
    // so the reader cannot use them to ask for another page size.
    const records = await this.read(symbol, since, { ...request, ...(!this.habits.isDeaf && query) });
    return this.parseEach(records, (record) => ({ ...record }), params);
  }

  /** The volume changes with each request. */
  override async fetchOHLCV(symbol: string, timeframe?: string, since?: Int, limit?: Int, params: Dict = {}) {
    const trades = await this.fetchMyTrades(symbol, since, limit, params);
    // The last value is the number of requests so far, so the same candle from two pages is never
    // equal in full.
    return trades.map(({ timestamp }): any => [timestamp, 1, 1, 1, 1, this.asked.length]);
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    // No start is sent. The request knows an end alone, as endsOnly says in the rules, and since
    // is applied to the answer.
    const [request, query] = this.handleUntilOption('to', { limit }, params);
    return this.read(symbol, since, { ...request, ...query });
  }

  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const [request, query] = this.handleUntilOption('to', { from: since, limit }, params);
    // The range of the request goes by the time of change, but records are kept by their
    // timestamp. So they are measured by what startOfCaller gives, and not by the since of this
    // one request.
    return this.read(code, this.startOfCaller(params, since), { ...request, ...query });
  }

  /** Each market has a list of its own. */
  override async fetchFundingHistory(_symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const [request, query] = this.handleUntilOption('to', { from: since, limit }, params);
    // One call makes two requests, and each list can be cut off at a different time.
    const listOf = (of: string) => this.read(of, since, { ...request, of, ...query });
    return this.joinLists([await listOf('A'), await listOf('B')], since);
  }

  override async fetchPositionsHistory(symbols?: Strings, since?: Int, limit?: Int, params: Dict = {}) {
    const [request, query] = this.handleUntilOption('to', { from: since, limit }, params);
    // Neither symbols nor since are applied. The range goes by the changed time, and a filter by
    // timestamp would drop records that rightly belong to it.
    return this.read(undefined, undefined, { ...request, ...query });
  }

  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // The list knows a start but no end, and the start is not applied again to what comes back.
    return this.read(code, undefined, { from: since, limit, ...params });
  }

  override async fetchMarginAdjustmentHistory(
    symbol?: Str,
    type?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ) {
    // The type is sent along, so that a test can see whether each page was asked for with it.
    const [request, query] = this.handleUntilOption('to', { from: since, limit, type }, params);
    return this.read(symbol, since, { ...request, ...query });
  }

  /** What it answers may depend on the market. */
  override historyRuleOf(method: string, symbol: Str, params: Dict) {
    // Makes sure that the markets are loaded before the rule is asked for, since a rule may depend
    // on them.
    if (!this.markets) throw new Error('the markets are not there yet');
    return super.historyRuleOf(method, symbol, params);
  }

  override async fetchLedger(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // No time goes into the request. Pages come by offset, and since just filters what has
    // arrived.
    return this.read(code, since, { limit, ...params });
  }

  override async fetchTransfers(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.read(code, since, { limit, ...params });
  }
}

/** Records of one moment may stand in any order. */
const ids = (records: any[]) => records.map(({ id }) => Number(id)).toSorted((one, other) => one - other);
/**
 * So many requests are allowed that the limit plays no part. Tests that are about the limit set a
 * small one.
 */
const all = { paginate: true, paginationCalls: 1000 };

function build(habits: Habits = {}): venue {
  const exchange = new venue();
  exchange.habits = habits;
  return exchange;
}

test.each<[string, Habits, number]>([
  ['the oldest first', {}, 48],
  ['the newest first', { newestFirst: true }, 50],
  ['no record at the ends of a range', { newestFirst: true, isOpen: true }, 50],
  ['shorter pages than it tells', { newestFirst: true, most: 10 }, 110],
  ['such pages, to an adapter that sends none of our parameters', { most: 10, isDeaf: true }, 110],
])('a whole history comes from an exchange that gives %s', async (_, habits, mostRequests) => {
  // A new exchange for each row, since the number of requests is counted from its start.
  const exchange = build(habits);
  expect(ids(await exchange.fetchMyTrades('A', start, undefined, all))).toEqual(ids(wanted));
  // From start to now it is almost 80 days, so ranges of 7 days alone come to 12 requests. The
  // rest of the allowance is for full pages and crowded moments, and it keeps the reader from
  // asking in needlessly small steps.
  expect(exchange.asked.length).toBeLessThanOrEqual(mostRequests);
  const until = wanted[150]!.timestamp;
  const before = wanted.filter(({ timestamp }) => timestamp <= until);
  expect(ids(await exchange.fetchMyTrades('A', start, undefined, { ...all, until }))).toEqual(ids(before));
  // The limit counts from the start on. The oldest 70 are wanted, more than three pages of 20.
  expect(ids(await exchange.fetchMyTrades('A', start, 70, all))).toEqual(ids(wanted).slice(0, 70));
});

test.each([{}, { newestFirst: true }])('where two lists are joined, each is whole: %j', async (habits) => {
  const both = history.filter(({ timestamp }) => timestamp >= start);
  expect(ids(await build(habits).fetchFundingHistory(undefined, start, undefined, all))).toEqual(ids(both));
});

test('records are told apart where the parameters of the call are added to each', async () => {
  const found = await build().fetchMyTrades('A', start, undefined, { ...all, note: 'mine' });
  // Had the added note made records look different or alike, there would be too many or too few of
  // them.
  expect(found).toHaveLength(wanted.length);
  // The note stands on the record, not in its raw data under info.
  expect(found[0]).toEqual({ ...wanted[0], info: wanted[0], note: 'mine' });
});

test('a history since 0 begins when the first exchange did', async () => {
  const exchange = build();
  expect(ids(await exchange.fetchMyTrades('A', 0, 10, all))).toEqual(ids(ofA).slice(0, 10));
  // Steps of 7 days from 1970 on would take some 2000 requests to reach 2009, twice what is
  // allowed here. So the first request has to start later than the 0 that was given.
  expect(exchange.asked[0]!.from).toBeGreaterThan(Date.parse('2009-01-01'));
});

test.each<[string, Habits]>([
  ['under their ids', { isKeyed: true }],
  ['in a list for each market', { isParted: true }],
  ['in a single entry beside their number', { isWrapped: true }],
])('a page is full of records that stand %s, also where few are of the market', async (_, habits) => {
  const exchange = build({ newestFirst: true, ...habits });
  // One record in 20 belongs to A, so a full page brings a single wanted one. A reader that
  // counted those would think that each page was the last.
  exchange.records = history.map((record, index) => ({ ...record, symbol: index % 20 ? 'B' : 'A' }));
  const few = exchange.records.filter(({ timestamp, symbol }) => timestamp >= start && symbol === 'A');
  expect(ids(await exchange.fetchMyTrades('A', start, undefined, all))).toEqual(ids(few));
});

test('whoever goes on from the last record gets the rest, and an empty list means that nothing is left', async () => {
  const exchange = build({ newestFirst: true });
  const found = new Set<number>();
  // Two requests per call do not reach the end, so each round goes on from the time of its last
  // record. That record comes again, and the loop ends when a round brings no new id.
  for (let from = start, isNew = true; isNew;) {
    const records = await exchange.fetchMyTrades('A', from, undefined, {
      paginate: true,
      paginationCalls: 2,
    });
    // Asked before the ids are added, as afterwards none would be new.
    isNew = ids(records).some((id) => !found.has(id));
    for (const id of ids(records)) found.add(id);
    from = records.at(-1)!.timestamp!;
  }
  expect([...found].toSorted((one, other) => one - other)).toEqual(ids(wanted));
  expect(await exchange.fetchMyTrades('A', wanted.at(-1)!.timestamp + 1, undefined, all)).toEqual([]);
});

test('a candle that still changes comes once', async () => {
  const exchange = build({ newestFirst: true });
  // Candles one minute apart, the last one a minute before now. The shared history would not do,
  // for it has several records at one moment.
  exchange.records = ofA.map((record, index) => ({
    ...record,
    timestamp: now - (ofA.length - index) * 60_000,
  }));
  const candles = await exchange.fetchOHLCV('A', '1m', exchange.records[0]!.timestamp, undefined, all);
  // Pages may overlap, and the volume differs between them, so doubles have to be recognised by
  // the time of the candle alone.
  expect(candles).toHaveLength(ofA.length);
});

test.each(['fetchLedger', 'fetchTransfers'] as const)(
  '%s, which knows no times, is read back to its start, or tells that it was not',
  async (method) => {
    const exchange = build({ newestFirst: true });
    expect(ids(await exchange[method]('A', start, undefined, all))).toEqual(ids(wanted));
    // Three pages hold 60 records at most, but 387 lie between now and the start. A short list
    // would look complete, so an error names the option to raise.
    const tooFew = exchange[method]('A', start, undefined, { paginate: true, paginationCalls: 3 });
    await expect(tooFew).rejects.toThrow(/paginationCalls \(3\)/);
    // Now each page names a next one, even the empty page behind the end. The reading has to stop
    // all the same.
    exchange.habits.namesNextPage = true;
    expect(ids(await exchange[method]('A', start, undefined, all))).toEqual(ids(wanted));
  },
);

test('records that changed long after they were made are found, also the oldest of them', async () => {
  const exchange = build({ newestFirst: true });
  // Of the first 200 records, one in seven changed 20 days after it was made, so it lies in a
  // later range than its neighbours.
  const changed = history.map((record, index) => ({
    ...record,
    changed: record.timestamp + (index < 200 && index % 7 === 0 ? 20 * day : 0),
  }));
  // The exchange gives its list in the order of the changes, by which its ranges go.
  exchange.records = changed.toSorted((one, other) => one.changed - other.changed);
  const until = wanted[150]!.timestamp;
  const before = wanted.filter(({ timestamp }) => timestamp <= until);
  // The end means the time when a record was made. One made before until and changed after it must
  // be found, so the reading has to go on past until.
  expect(ids(await exchange.fetchDeposits('A', start, undefined, { ...all, until }))).toEqual(ids(before));
  expect(ids(await exchange.fetchDeposits('A', start, 10, all))).toEqual(ids(wanted).slice(0, 10));
  const tooFew = exchange.fetchDeposits('A', start, undefined, { paginate: true, paginationCalls: 24 });
  await expect(tooFew).rejects.toThrow(/paginationCalls \(24\)/);
  // Where it is known that such records exist, none need have come yet.
  exchange.listRules = { fetchDeposits: { most: 20, days: 7, ofChanges: 'always' } };
  // With 'always' in the rule, one request is not enough even though it need not have shown a
  // record that changed late.
  const one = { paginate: true, paginationCalls: 1 };
  await expect(exchange.fetchDeposits('A', start, undefined, one)).rejects.toThrow('read to its end');
});

test('old records that change together, and nothing beside them, do not end the reading', async () => {
  const exchange = build({ newestFirst: true });
  const changed = start + day;
  // Made long before the start and changed together a day after it. Their range holds nothing
  // else, and the next wanted record comes more than nine days later, so a range without a wanted
  // record must not end the reading.
  const old = Array.from({ length: 5 }, (_, id) => ({ id: `${id}`, timestamp: 1, changed, symbol: 'A' }));
  const later = ofA.filter(({ timestamp }) => timestamp > start + 10 * day);
  exchange.records = [...old, ...later];
  expect(ids(await exchange.fetchDeposits('A', start, undefined, all))).toEqual(ids(later));
});

test('a history may go by another time than the first one of its records', async () => {
  const exchange = build({ newestFirst: true });
  // The timestamp lies 20 days before the time by which the exchange gives the record. The rule
  // names that time in timeKey.
  exchange.records = history.map((record) => ({
    ...record,
    timestamp: record.timestamp - 20 * day,
    changed: record.timestamp,
  }));
  const wantedOfBoth = history.filter(({ timestamp }) => timestamp >= start);
  expect(ids(await exchange.fetchPositionsHistory(undefined, start, undefined, all))).toEqual(
    ids(wantedOfBoth),
  );
});

test('pages that lead back end at the start, also where no record there is wanted', async () => {
  const exchange = build({ newestFirst: true });
  // The last nine records belong to A, and the one at the start to B.
  exchange.records = history.map((record, index) => ({ ...record, symbol: index > 390 ? 'A' : 'B' }));
  const { timestamp } = history[390]!;
  // The newest page of 20 already reaches back beyond the start. That shows in its raw records,
  // though none of those is of A, and so three requests are enough.
  const few = { paginate: true, paginationCalls: 3 };
  expect(await exchange.fetchTransfers('A', timestamp, undefined, few)).toHaveLength(9);
});

test('records that show their last change are found by the time when they were made', async () => {
  const exchange = build({ newestFirst: true });
  exchange.records = Array.from({ length: 30 }, (_, index) => {
    const changed = start + index * day;
    // The range goes by the earlier time, kept under changed, and the timestamp shown is 15 days
    // later. Ranges chosen by the shown time would miss the records.
    return { id: String(1000 + index), timestamp: changed + 15 * day, symbol: 'A', changed };
  });
  expect(await exchange.fetchDeposits('A', start, undefined, all)).toHaveLength(30);
});

test('old orders that have changed last do not hide newer ones behind them', async () => {
  const exchange = build({ newestFirst: true });
  const old = { timestamp: start - day, symbol: 'A', lastUpdateTimestamp: now };
  // 25 of them are more than a page, and they stand before the five wanted ones when the newest
  // come first. The first page thus shows nothing but times before the start, and the reading has
  // to go on.
  const changed = Array.from({ length: 25 }, (_, index) => ({ ...old, id: `${5000 + index}` }));
  exchange.records = [...history.slice(-5), ...changed];
  expect(await exchange.fetchLedger(undefined, start, undefined, all)).toHaveLength(5);
});

test('a second that is full before the start is read to its end, also behind another full one', async () => {
  const exchange = build({ inSeconds: true });
  exchange.listRules = { fetchMyTrades: { most: 20, days: 7, unit: 1000, turns: { offset: 'offset' } } };
  const second = Math.floor(start / 1000) * 1000;
  // 20 ms apart, 50 records fall into the second before start's and 50 into start's own. The
  // wanted ones begin at 800 ms, so a range that begins with the full second has 40 others, two
  // whole pages, in front of them.
  exchange.records = Array.from({ length: 100 }, (_, index) => ({
    id: String(1000 + index),
    timestamp: second + (index - 50) * 20,
    symbol: 'A',
  }));
  const rest = exchange.records.slice(90);
  expect(ids(await exchange.fetchMyTrades('A', rest[0]!.timestamp, undefined, all))).toEqual(ids(rest));
});

test('moments that are full of other records, one after the other, are no end', async () => {
  const exchange = build({ newestFirst: true });
  exchange.listRules = { fetchMyTrades: { most: 20, days: 7, turns: { offset: 'offset' } } };
  // 25 records in each of six moments that follow one another by 1 ms. A page of 20 holds less
  // than one moment, and none of them is of A.
  const others = Array.from({ length: 150 }, (_, index) => ({
    id: `${5000 + index}`,
    timestamp: start + day + Math.floor(index / 25),
    symbol: 'B',
  }));
  exchange.records = [...history, ...others].toSorted((one, other) => one.timestamp - other.timestamp);
  expect(ids(await exchange.fetchMyTrades('A', start, undefined, all))).toEqual(ids(wanted));
});

test('a crowded moment is read on by its cursor, and nothing older with it', async () => {
  const exchange = build({ newestFirst: true });

  // The records 60 to 85 share one moment, 26 in number, and the others lie an hour apart.
  exchange.records = Array.from({ length: 150 }, (_, index) => ({
    id: String(1000 + index),
    timestamp: start + (index >= 60 && index < 86 ? 60 : index) * 3_600_000,
    symbol: 'A',
  }));
  const moment = exchange.records[60]!.timestamp;
  expect(await exchange.fetchTrades('A', moment, undefined, { ...all, until: moment })).toHaveLength(26);
  // Two pages hold the 26. The 60 older records would take more requests, so the bound shows that
  // they are not read.
  expect(exchange.asked.length).toBeLessThan(6);
  expect(await exchange.fetchTrades('A', start, undefined, all)).toHaveLength(150);
  // Of the page that begins there, some are missing.
  exchange.habits.isOpen = true;
  // This list has no cursor in its rules, so the crowded moment cannot be read further, and an
  // error has to say so.
  await expect(exchange.fetchMyTrades('A', start, undefined, all)).rejects.toThrow(/more records at/);
});

test('a day whose pages begin before the start is read to its end', async () => {
  const exchange = build();
  exchange.listRules = { fetchMyTrades: { most: 20, days: 7, unit: day, turns: { offset: 'offset' } } };
  const midnight = Math.floor(start / day) * day;
  // Ten minutes apart from midnight on, all within one day. The wanted ones begin with the 46th at
  // 07:30, behind more than two full pages of a range that starts at midnight.
  exchange.records = Array.from({ length: 70 }, (_, index) => ({
    id: String(1000 + index),
    timestamp: midnight + index * 600_000,
    symbol: 'A',
  }));
  const rest = exchange.records.slice(45);
  expect(ids(await exchange.fetchMyTrades('A', rest[0]!.timestamp, undefined, all))).toEqual(ids(rest));
});

test.each([
  ['in one evening', 60_000, 3],
  ['in one moment', 0, 5],
  ['of one order', 0.2, 15],
])('ten records %s are no page that was cut off', async (_, apart, mostRequests) => {
  const exchange = build({ newestFirst: true });
  // Ten is half of what a page holds, and could be taken for a lower limit that nobody told. The
  // step of 0.2 is rounded down, which puts five records at one moment and five a millisecond
  // later.
  exchange.records = Array.from({ length: 10 }, (_entry, index) => ({
    id: String(1000 + index),
    timestamp: Math.floor(now - 3 * day + index * apart),
    symbol: 'A',
  }));
  expect(await exchange.fetchMyTrades('A', now - 6 * day, undefined, all)).toHaveLength(10);
  expect(exchange.asked.length).toBeLessThanOrEqual(mostRequests);
});

test('candles are asked for once, whatever their number ends with', async () => {
  const exchange = build({ most: 1000 });
  exchange.listRules = { fetchOHLCV: { most: 1000, days: 7 } };
  // Hourly candles that fill the time from the start to now without a gap. 75 are far from the
  // 1000 of a page, so one request has to do.
  exchange.records = Array.from({ length: 75 }, (_, index) => ({
    id: String(1000 + index),
    timestamp: now - (75 - index) * 3_600_000,
    symbol: 'A',
  }));
  expect(await exchange.fetchOHLCV('A', '1h', now - 3 * day - 3_600_000 * 3, undefined, all)).toHaveLength(
    75,
  );
  expect(exchange.asked).toHaveLength(1);
});

test.each([{}, { isTurned: true }])(
  'a list that knows only a start is read on by its times: %j',
  async (habits) => {
    // With isTurned the oldest records come, but the newest of them first. The next start must be
    // the latest time of the page, not the time of its last record.
    const exchange = build(habits);
    expect(ids(await exchange.fetchWithdrawals('A', start, undefined, all))).toEqual(ids(wanted));
    // From record 61 on they all stand at now, far more than a page. A start can then move no
    // further, and an error is better than asking for the same page for ever.
    exchange.records = history.map((record, index) => (index > 60 ? { ...record, timestamp: now } : record));
    await expect(exchange.fetchWithdrawals('A', start, undefined, all)).rejects.toThrow(/more records at/);
  },
);

test('a list that goes on by ids alone is read from its start on, with all arguments of the call', async () => {
  const exchange = build();
  const changes = await exchange.fetchMarginAdjustmentHistory('A', 'add', start, undefined, all);
  expect(ids(changes)).toEqual(ids(wanted));
  // Each page was asked for with the type that the caller gave, also those that went on by id. The
  // exchange throws if an id and a time come together, so those requests carried no start.
  expect(new Set(exchange.asked.map(({ type }) => type))).toEqual(new Set(['add']));
});

test('a moment with more records than a page holds is told, and so is a list that ignores times', async () => {
  const crowded = build();
  crowded.records = history.map((record) => ({ ...record, timestamp: start }));
  await expect(crowded.fetchMyTrades('A', start, undefined, all)).rejects.toThrow(/more records at/);
  const exchange = build({ newestFirst: true, ignoresTimes: true });
  await expect(exchange.fetchMyTrades('A', start, undefined, all)).rejects.toThrow('gives a single page');
  // That the times are ignored has to be noticed after a few pages, not after reading through the
  // allowed 1000 requests.
  expect(exchange.asked.length).toBeLessThan(5);
  const own = build({ newestFirst: true });
  // The caller's own from replaces the one that the reader sets, so the ranges have no start. The
  // call begins in the 50 days without records, where such a range brings older ones again and
  // again.
  const ofOwnRange = own.fetchMyTrades('A', history[199]!.timestamp + day, undefined, {
    ...all,
    from: -Infinity,
  });
  await expect(ofOwnRange).rejects.toThrow('gives a single page');
  expect(own.asked.length).toBeLessThan(100);
  // Also where a list goes by changes, whose time its records do not tell.
  const changing = build({ newestFirst: true, ignoresTimes: true });
  await expect(changing.fetchDeposits('A', start, undefined, all)).rejects.toThrow('gives a single page');
  expect(changing.asked.length).toBeLessThan(100);
  // Also where it holds only other records, and has a cursor.
  const foreign = build({ newestFirst: true, ignoresTimes: true });
  foreign.listRules = { fetchMyTrades: { most: 20, days: 7, turns: { offset: 'offset' } } };
  // No record is of C, so the filtered pages are empty throughout. That the times are ignored can
  // be told from the raw records alone.
  const ofOthers = foreign.fetchMyTrades('C', start, undefined, all);
  await expect(ofOthers).rejects.toThrow('gives a single page');
  expect(foreign.asked.length).toBeLessThan(150);
});

test('a page that fails is asked for again, and what goes on failing is raised', async () => {
  const exchange = build();
  exchange.failures = 1;
  // The failed request costs no records: its page is asked for once more.
  expect(await exchange.fetchMyTrades('A', start, undefined, all)).toHaveLength(wanted.length);
  exchange.failures = Infinity;
  await expect(exchange.fetchMyTrades('A', start, undefined, all)).rejects.toThrow('down');
});
