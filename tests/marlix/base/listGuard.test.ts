/*
 * Checks how an Exchange adapts the limit, start and end of a list call to its listRules, and when
 * it refuses a list that may be incomplete. A call on the test exchange passes through sign, which
 * stores its parameters in asked, and then fetch, which cuts the answer out of records according
 * to the latest entry there. The tests compare the timestamps that come back with the requests
 * that were stored. Some of them replace listRules, records or fetch on their own instance before
 * calling, and the last ones check candles and two-sided ledgers with subclasses.
 */
import { expect, test } from 'vitest';
import { BadRequest, NotSupported } from '../../../marlix/base/errors.ts';
import { Exchange } from '../../../marlix/base/exchange.ts';
import type { ListRule } from '../../../marlix/base/exchange/calls/pages.ts';
import type { Dict, Int, Str } from '../../../marlix/base/records.ts';

/**
 * Every third record is open (3, 6, 9), odd times are in A and even ones in B, so a list of
 * timestamps shows which filter ran.
 */
const history = [1, 2, 3, 4, 5, 6, 7, 8, 9].map((time) => ({
  timestamp: time,
  status: time % 3 ? 'closed' : 'open',
  currency: time % 2 ? 'A' : 'B',
}));

/** Its exchange knows the oldest records from a start on, and else the newest; only deposits have an end. */
class venue extends Exchange {
  /**
   * Lets the tables below call an operation by its name, as in exchange[operation].
   */
  [endpoint: string]: any;
  /**
   * In the order of signing; the tests count its entries to see how many requests a call made.
   */
  asked: Dict[] = [];
  records = history;

  /**
   * Each rule has its own numbers, so the count in a request tells which rule was applied: 8 for
   * closed orders, for instance, can only stem from fetchOrders.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'venue',
      enableRateLimit: false,
      has: { fetchOrders: true, fetchMarkOHLCV: true },
      api: { private: { get: ['records'] } },
      listRules: {
        fetchOrders: { most: 8 },
        fetchOpenOrders: { most: 7 },
        fetchLedger: { most: 6, picks: 'code' },
        fetchTrades: { most: 5, picks: 'since until' },
        fetchOrderTrades: { most: 5 },
        fetchTransfers: { usual: 3, picks: 'code' },
        fetchDeposits: { most: 4, least: 2 },
        fetchBorrowInterest: { most: 5, asksMost: true },
      },
      listPlaces: ['start'],
    });
  }

  override sign(path: string, _group: string, _method: string, params: Dict) {
    // Stores a copy, so that later changes to params do not alter what a test sees.
    this.asked.push({ ...params });
    return { url: `https://venue.test/${path}` };
  }

  override async fetch() {
    // Reads the entry that sign stored last, so a request has to be answered before another is
    // signed. The defaults stand in for undefined only: a count that is missing gives 3 records, a
    // null would not.
    const { since, count = 3, end = 9 } = this.asked.at(-1)!;
    const records = this.records.filter(({ timestamp }) => timestamp >= (since ?? 0) && timestamp <= end);
    // With a start the page begins there and runs forward; without one it holds the newest
    // records, still in rising order.
    return since === undefined ? records.slice(-count) : records.slice(0, count);
  }

  private async listOf(code: Str, since: Int, count: Int, params: Dict): Promise<any[]> {
    // The caller's params are spread last and win over since and count, while the filter below
    // keeps the limit that was passed to this method.
    const records = await this.privateGetRecords({ since, count, ...params });
    return this.filterByCurrencySinceLimit(records, code, since, count);
  }

  override async fetchOrders(_symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.listOf(undefined, since, limit, params);
  }

  override async fetchLedger(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.listOf(code, since, limit, params);
  }

  override async fetchTransfers(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.listOf(code, since, limit, params);
  }

  override async fetchOrderTrades(_id: string, _symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.listOf(undefined, since, limit, params);
  }

  override async fetchBorrowInterest(code?: Str, _symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.listOf(code, since, limit, params);
  }

  /**
   * The request carries no start, so it gets the newest records, and since is applied to those
   * alone. From 6 on with a limit of 2, a request for 2 would bring 8 and 9; the 5 of the rule
   * bring 5 to 9, from which 6 and 7 are taken.
   */
  override async fetchTrades(_symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    const records = await this.listOf(undefined, undefined, limit, params);
    return this.filterBySinceLimit(records, since, limit);
  }

  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // Has to come before the request is built: the paginated call fetches the pages and joins
    // them.
    if (this.wantsPages('fetchDeposits', params)) {
      return this.fetchPaginatedCallDynamic('fetchDeposits', code, since, limit, params);
    }
    // Moves until into the field end, which fetch understands; what remains in query goes along
    // unchanged.
    const [request, query] = this.handleUntilOption('end', {}, params);
    return this.listOf(code, since, limit, { ...request, ...query });
  }

  /**
   * Here the field of the exchange is itself named until, so the name has to survive on the way to
   * the request.
   */
  override async fetchWithdrawals(_code?: Str, _since?: Int, _limit?: Int, params: Dict = {}) {
    const [request, query] = this.handleUntilOption('until', {}, params);
    return this.privateGetRecords({ ...request, ...query });
  }

  /**
   * Gives no candles, so that a test can tell a call that was let through from one that was
   * refused.
   */
  override async fetchOHLCV(..._terms: Parameters<Exchange['fetchOHLCV']>): Promise<any[]> {
    return [];
  }
}

const times = (records: any[]) => records.map(({ timestamp }) => timestamp);

// Each row holds an operation, its arguments, fields of the one expected request and the resulting
// times. A ledger of A with limit 2 asks for 6, since the code is picked afterwards: 4 to 9
// arrive, 5, 7 and 9 are in A, and the last two remain. From 2 on, 2 to 7 arrive and the first two
// in A are 3 and 5. Without a code nothing is picked, and 2 are asked for. The nulls for deposits
// have to become undefined, or fetch would start at the oldest record.
test.each<[string, unknown[], Dict, number[]]>([
  ['fetchLedger', ['A', undefined, 2], { count: 6 }, [7, 9]],
  ['fetchLedger', ['A', 2, 2], { since: 2, count: 6 }, [3, 5]],
  ['fetchLedger', [undefined, undefined, 2], { count: 2 }, [8, 9]],
  ['fetchLedger', ['A', undefined, undefined, { page: 2 }], { page: 2, count: 6 }, [5, 7, 9]],
  ['fetchLedger', [undefined, 1, 20, { until: 4 }], { since: 1, count: 6 }, [1, 2, 3, 4]],
  ['fetchClosedOrders', [undefined, undefined, 2], { count: 8 }, [7, 8]],
  ['fetchClosedOrders', [undefined, 1, 2, { till: 4 }], { since: 1, count: 8 }, [1, 2]],
  ['fetchOpenOrders', [], { count: 7 }, [3, 6, 9]],
  ['fetchOrderTrades', ['7'], { count: 5 }, [5, 6, 7, 8, 9]],
  ['fetchOrderTrades', ['7', 'A/B', undefined, undefined, { start: 0 }], { count: undefined }, [7, 8, 9]],
  ['fetchBorrowInterest', [], { count: 5 }, [5, 6, 7, 8, 9]],
  ['fetchBorrowInterest', [undefined, undefined, undefined, 2], { count: 2 }, [8, 9]],
  ['fetchTrades', ['A/B', 6, 2], { count: 5 }, [6, 7]],
  ['fetchTrades', ['A/B', undefined, 2, { until: 7 }], { count: 5 }, [6, 7]],
  ['fetchDeposits', [undefined, undefined, 9, { until: 7 }], { end: 7, count: 4 }, [4, 5, 6, 7]],
  ['fetchDeposits', [undefined, undefined, 1], { count: 2 }, [9]],
  ['fetchDeposits', [null, null, 3], { count: 3 }, [7, 8, 9]],
  ['fetchTransfers', ['A', undefined, 1], { count: 3 }, [9]],
  ['fetchTransfers', ['A', undefined, 5], { count: 5 }, [5, 7, 9]],
])('%s%j', async (operation, values, request, expected) => {
  const exchange = new venue();
  expect(times(await exchange[operation](...values))).toEqual(expected);
  // The array has one element, so a second request would fail the test as well.
  expect(exchange.asked).toEqual([expect.objectContaining(request)]);
  // This exchange has no such field for these lists, so the end has to be translated or applied to
  // the answer.
  expect(exchange.asked[0]).not.toHaveProperty('until');
});

// A place in the params, such as a page number or cursor, means that the caller steps through the
// list. The limit is then not raised to pick from more records: transfers in A with limit 1 ask
// for 1 here, but for 3 in the table above.
test.each<[string, unknown[], Dict]>([
  ['fetchLedger', [undefined, 2, 3], { page_no: 2 }],
  ['fetchClosedOrders', [undefined, undefined, 3], { fromId: '5' }],
  ['fetchDeposits', [undefined, undefined, 1], { cursor: 'x' }],
  ['fetchTransfers', ['A', undefined, 1], { start: 10 }],
])('a caller who turns the pages of %s gets each as it is', async (operation, terms, place) => {
  const exchange = new venue();
  // Neither filters nor cuts, so that records beyond the limit stay visible in what goes through
  // it.
  exchange.filterBySinceLimit = (records) => exchange.toArray(records);
  const records = await exchange[operation](...terms, place);
  const [request] = exchange.asked;
  // Deposits cannot be asked for fewer than 2, so a limit of 1 becomes 2, and both records are
  // handed over.
  const count = Math.max(terms[2] as number, operation === 'fetchDeposits' ? 2 : 0);
  expect(request).toMatchObject({ ...place, count });
  // Of the newest three orders, 7, 8 and 9, the last is open, which leaves two closed ones.
  expect(records).toHaveLength(operation === 'fetchClosedOrders' ? 2 : count);
});

test('where nothing is known of it, a list that has an end is cut behind that', async () => {
  const exchange = new venue();
  exchange.listRules = {};
  // Answers with all nine records whatever is asked, so the end and the limit have to be applied
  // afterwards.
  exchange.fetch = async () => history;
  const orders = [undefined, undefined, 1, { until: 7 }] as const;
  // Open orders up to 7 are 3 and 6, and the limit of 1 keeps the later.
  expect(times(await exchange.fetchOpenOrders(...orders))).toEqual([6]);
  expect(times(await exchange.fetchOrderTrades('7', ...orders))).toEqual([7]);
  // The limit must not be sent: an exchange that heeds it could answer with 9 alone, which lies
  // behind the end, and nothing would be left.
  expect(exchange.asked.map(({ count }) => count)).toEqual([undefined, undefined]);
});

test('a limit that the rule refuses asks for nothing, unless pages are joined', async () => {
  const exchange = new venue();
  // The text follows the name of the operation in the error message.
  exchange.listRules.fetchDeposits!.refusal = 'takes no more than 4';
  const tooMany = exchange.fetchDeposits(undefined, undefined, 5);
  await expect(tooMany).rejects.toThrow(new BadRequest('venue fetchDeposits() takes no more than 4'));
  expect(exchange.asked).toEqual([]);
  // The same 5 is fine here, as it is gathered from pages of at most 4.
  expect(await exchange.fetchDeposits(undefined, 1, 5, { paginate: true })).toHaveLength(5);
});

test('the latest closed positions are those that closed last, whenever they were opened', async () => {
  class positions extends venue {
    override async fetchPositionsHistory(_symbols?: string[], _since?: Int, limit?: Int): Promise<any[]> {
      // Sorted by closing time, the latest first. The opening times run differently, so choosing
      // by timestamp would give 6 and 4 as the latest two.
      const closed = [
        { timestamp: 1, lastUpdateTimestamp: 9 },
        { timestamp: 6, lastUpdateTimestamp: 7 },
        { timestamp: 4, lastUpdateTimestamp: 5 },
        { timestamp: 2, lastUpdateTimestamp: 3 },
      ];
      return closed.slice(0, limit);
    }
  }
  const exchange = new positions();
  exchange.listRules = { fetchPositionsHistory: { most: 4, picks: 'symbols since' } };
  const read = async (since?: Int) => times(await exchange.fetchPositionsHistory(['A/B'], since, 2));
  // Without a start the latest closings are 9 and 7, opened at 1 and 6. From 2 on the earliest
  // closings are 3 and 5, opened at 2 and 4, and they stay in the order of the list. That needs
  // more than the first two records, so the limit of 2 cannot have been passed on.
  expect([await read(), await read(2)]).toEqual([
    [1, 6],
    [4, 2],
  ]);
});

test('pages are no longer than the exchange gives them, and join without gaps', async () => {
  const exchange = new venue();
  expect(times(await exchange.fetchDeposits(undefined, 1, 20, { paginate: true, until: 8 }))).toEqual([
    1, 2, 3, 4, 5, 6, 7, 8,
  ]);
  // The newest four up to 8 are 5 to 8, and the next page ends at 5 again. Records that share the
  // time of a page's edge are thus not lost, and the one read twice appears once in the result.
  expect(exchange.asked.map(({ count, end }) => [count, end])).toContainEqual([4, 5]);
});

test('own records that cannot be read back to their start raise an error, all other lists come as ever', async () => {
  const exchange = new venue();
  const all = { paginate: true };
  // fetchLedger does not turn pages itself. From 2 on it gets 2 to 7, which is as many as its rule
  // allows, so the list may have been cut.
  await expect(exchange.fetchLedger('A', 2, undefined, all)).rejects.toThrow(
    'venue fetchLedger() gives a single page, which does not reach back to its start: set paginate to false',
  );
  // Two pages of four that overlap by one record go from 9 back to 3, short of the start at 1.
  const tooFew = exchange.fetchDeposits(undefined, 1, undefined, { ...all, paginationCalls: 2 });
  await expect(tooFew).rejects.toThrow('raise paginationCalls (2)');
  expect(exchange.asked.map(({ count }) => count)).toEqual([6, 4, 4]);
  // Only five records exist from 5 on, fewer than the 6 asked for, so nothing was cut.
  expect(times(await exchange.fetchLedger('A', 5, undefined, all))).toEqual([5, 7, 9]);
  // Trades are not the account's own records here: the list begins at 5 instead of 1, and still no
  // error is raised.
  expect(times(await exchange.fetchTrades('A/B', 1, undefined, all))).toEqual([5, 6, 7, 8, 9]);
  // With page set to Infinity a list of exactly six records, 2 to 7, no longer counts as cut.
  exchange.listRules = { fetchLedger: { usual: 6, page: Infinity } };
  expect(times(await exchange.fetchLedger('A', 2, 6, all))).toEqual([3, 5, 7]);
  // A time without an end tells nothing.
  const endless = new venue();
  // Six records fill the page and the oldest is from 4, later than the start at 2; the added field
  // must not pass for proof of anything else.
  endless.fetch = async () => history.slice(-6).map((record) => ({ ...record, expireTime: 'Infinity' }));
  await expect(endless.fetchLedger('A', 2, undefined, all)).rejects.toThrow('gives a single page');
});

const day = 86_400_000;
const newest = Date.parse('2020-01-01');
/**
 * Lies 1000 days back, while the longest list below goes back 499, so daily records alone never
 * reach it.
 */
const start = newest - 1000 * day;
/** So many records, the newest first. */
const daily = (count: number): Dict[] =>
  Array.from({ length: count }, (_, index) => ({ currency: 'A', timestamp: newest - index * day }));
/**
 * Stands exactly at the start. It is in B while the test asks for A, so it serves to show how far
 * a page reaches.
 */
const older = { currency: 'B', timestamp: start };

// The flag says whether the list is accepted as whole. A list of 200 may have been cut unless a
// usual page is known to be longer; 150 is no such length. Judged by kind, 100 records in A fill a
// page of 100 although one in B reaches the start, whereas 99 do not. In the last two rows the old
// record also bears a later date, 2019-12-01, and must still count as old.
test.each<[string, ListRule, Dict[], boolean]>([
  ['a length at which many exchanges cut', {}, daily(200), false],
  ['any other length', {}, daily(150), true],
  ['less than a usual page', { usual: 500 }, daily(200), true],
  ['a usual page', { usual: 500 }, daily(500), false],
  ['a full page with a record from before the start', {}, [older, ...daily(99)], true],
  ['one whose last record alone tells that', { reach: 'last' }, [older, ...daily(99)], false],
  [
    'one whose kinds are cut by themselves',
    { usual: 100, reach: { kind: 'currency' } },
    [older, ...daily(100)],
    false,
  ],
  [
    'several kinds that fill it together',
    { usual: 100, reach: { kind: 'currency' } },
    [older, ...daily(99)],
    true,
  ],
  [
    'an old record that has expired since',
    {},
    [{ ...older, expire_date: '2019-12-01T00:00:00' }, ...daily(99)],
    true,
  ],
  [
    'an old record that was good until later',
    {},
    [{ ...older, goodTilBlockTime: '2019-12-01T00:00:00' }, ...daily(99)],
    true,
  ],
])('whether a page is whole, or reaches back: %s', async (_, rule, records, isWhole) => {
  const exchange = new venue();
  exchange.listRules = { fetchLedger: rule };
  exchange.fetch = async () => records as typeof history;
  const outcome = exchange.fetchLedger('A', start, undefined, { paginate: true });
  // Turns both outcomes into text, so that an unexpected error shows its own message when the
  // match fails.
  const told = await outcome.then(
    () => 'whole',
    ({ message }) => message,
  );
  expect(told).toMatch(isWhole ? /^whole$/ : /gives a single page/);
});

test('a page that is longer than was asked for is not cut off, and one that is full of a single moment is', async () => {
  const exchange = new venue();
  // Five records share the time 5, and the ids keep them distinct.
  exchange.records = [1, 2, 5, 5, 5, 5, 5, 8, 9].map((time, id) => ({ ...history[time - 1]!, id }));
  const all = { paginate: true };
  // The count in the params overrides the one derived from the limit, so seven records arrive from
  // 3 on. That is more than the limit called for, which shows that the limit did not cut the page.
  expect(times(await exchange.fetchTransfers(undefined, 3, 2, { ...all, count: 7 }))).toEqual([5, 5]);
  // Once a page of four holds nothing but the time 5, a request that ends at 5 brings the same
  // four again, and the start at 1 stays out of reach.
  await expect(exchange.fetchDeposits(undefined, 1, undefined, all)).rejects.toThrow('does not reach back');
});

test('orders of one state are picked out of all pages, and cut to the limit after that', async () => {
  class paging extends venue {
    override async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<any[]> {
      if (this.wantsPages('fetchOrders', params)) {
        // Pages hold two orders, so that each result below has to be put together from several.
        return this.fetchPaginatedCallDynamic('fetchOrders', symbol, since, limit, params, 2);
      }
      const [request, query] = this.handleUntilOption('end', {}, params);
      return super.fetchOrders(symbol, since, limit, { ...request, ...query });
    }

    /**
     * Hands on whatever fetchOrders gives, without picking by state.
     */
    override async fetchCanceledOrders(...terms: Parameters<Exchange['fetchCanceledOrders']>) {
      return this.fetchOrders(...terms);
    }
  }
  const [exchange, params] = [new paging(), { paginate: true }];
  expect(times(await exchange.fetchOpenOrders(undefined, undefined, undefined, params))).toEqual([3, 6, 9]);
  // Cutting first would leave 7, 8 and 9, of which only two are closed; picking first gives 5, 7
  // and 8.
  expect(times(await exchange.fetchClosedOrders(undefined, undefined, 3, params))).toEqual([5, 7, 8]);
  expect(times(await exchange.fetchClosedOrders(undefined, 1, 3, params))).toEqual([1, 2, 4]);
  expect(times(await exchange.fetchOrders(undefined, undefined, 5, params))).toEqual([5, 6, 7, 8, 9]);
  // Pages can also be turned on in the options of fetchOrders, which has to work when another
  // operation calls it. The result holds 8 and 9, as nothing is picked by state here.
  exchange.options.fetchOrders = params;
  expect(times(await exchange.fetchCanceledOrders(undefined, undefined, 2))).toEqual([8, 9]);
});

test('an endpoint that is called by itself keeps its fields, and so does one with a field of that name', async () => {
  const exchange = new venue();
  // A direct call of the endpoint bypasses the list operations, so its parameters must arrive
  // untouched.
  await exchange.privateGetRecords({ until: 5 });
  await exchange.fetchWithdrawals(undefined, undefined, undefined, { until: 6 });
  expect(exchange.asked.map(({ until }) => until)).toEqual([5, 6]);
});

test('candles of a price that the exchange lacks are refused', async () => {
  const exchange = new venue();
  // The venue declares fetchMarkOHLCV but no counterpart for index prices.
  expect(await exchange.fetchOHLCV('A/B', '1m', 0, 1, { price: 'mark' })).toEqual([]);
  await expect(exchange.fetchOHLCV('A/B', '1m', 0, 1, { price: 'index' })).rejects.toThrow(NotSupported);
});

test('a start before the first candle gives the first ones, and none comes that began after the end', async () => {
  const hour = 3_600_000;
  // Half an hour into candle 1000, which is therefore still running.
  const now = 1000.5 * hour;
  const asked: number[] = [];
  /** Its exchange gives the candles of 10 hours from a start on, the running one included, and knows no end. */
  class young extends venue {
    override async fetchOHLCV(...[, , since = 0]: Parameters<Exchange['fetchOHLCV']>): Promise<any[]> {
      asked.push(since);
      // Rounds up, as a candle that opened before the start is not given. From 5 on the ten
      // openings are 5 to 14, all before the first candle at 990, so the answer is empty.
      const openings = Array.from({ length: 10 }, (_, index) => Math.ceil(since / hour) + index);
      return openings
        .filter((time) => time >= 990 && time <= 1000)
        .map((time) => [time * hour, 1, 1, 1, 1, 1]);
    }
  }
  const exchange = new young({ milliseconds: () => now });
  // The market began within candle 990, so the first candle opens before the market's creation.
  exchange.markets = { 'A/B': { created: 990.3 * hour } } as any;
  const openings = async (since: number, limit?: number, params?: Dict) =>
    (await exchange.fetchOHLCV('A/B', '1h', since * hour, limit, params)).map(([time]) => time! / hour);

  expect(await openings(5, 2)).toEqual([990, 991]);
  // The second request starts one candle length before the creation, plus a millisecond. Rounded
  // up, that is 990, the candle in which the market was created.
  expect(asked).toEqual([5 * hour, 989.3 * hour + 1]);
  // Candle 1000 opens one millisecond after the end and has to be removed from the answer.
  expect(await openings(998, undefined, { until: 1000 * hour - 1 })).toEqual([998, 999]);
  // Empties the array in place, because the subclass above pushes into this same one.
  asked.length = 0;
  // A loop from the last candle on ends, and so does one over a market that has not begun.
  expect(await openings(1000.1)).toEqual([]);
  exchange.markets!['A/B']!.created = 1001 * hour;
  expect(await openings(5)).toEqual([]);
  // Nor is anything asked for behind an end in the exchange's own words, or by one of its timeframes.
  exchange.markets!['A/B']!.created = 990 * hour;
  expect(await openings(5, undefined, { endTime: 6 * hour })).toEqual([]);
  expect(await exchange.fetchOHLCV('A/B', '1H', 5 * hour)).toEqual([]);
  // One request for each of the four calls: none of the empty answers led to a second attempt.
  expect(asked).toEqual([1000.1, 5, 5, 5].map((time) => time * hour));
});

test('a ledger that a subclass hands on has each side of a trade once, and its limit counts trades', async () => {
  class parent extends venue {
    override parseLedgerEntry(raw: Dict) {
      return this.safeLedgerEntry({ info: raw, id: raw.id, currency: 'A', timestamp: raw.time });
    }

    /**
     * Gives the second entry of the same raw trade, with the same id and time but the other
     * currency.
     */
    protected override parseOtherSide(raw: Dict) {
      return this.safeLedgerEntry({ info: raw, id: raw.id, currency: 'B', timestamp: raw.time });
    }

    override async fetchLedger(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
      const raws = [1, 2, 3].map((time) => ({ id: String(time), time }));
      return this.parseLedger(raws, undefined, since, limit, params);
    }
  }
  class own extends parent {
    override async fetchLedger(code?: Str, since?: Int, limit?: Int) {
      // Both the inner and the outer call are list operations, so completing and cutting the
      // ledger must not happen twice.
      return super.fetchLedger(code, since, limit);
    }
  }
  for (const exchange of [new parent(), new own()]) {
    const entries = await exchange.fetchLedger(undefined, undefined, 2);
    // Limit 2 keeps trades 2 and 3 with both sides each; counted by entries, only trade 3 would
    // remain.
    expect(entries.map(({ id, currency }) => `${id}${currency}`)).toEqual(['2A', '2B', '3A', '3B']);
  }
});
