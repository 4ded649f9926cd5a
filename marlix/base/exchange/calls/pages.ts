import { UnsubscribeError } from '../../errors.ts';
import type { Dict, Int, OHLCV, Order, Str } from '../../records.ts';
import { secondsToWaitAfter, wasTurnedAway } from '../../refusals.ts';
import {
  asListCall,
  keepCall,
  keepOwnEnd,
  listCallOf,
  listIn,
  type ListCall,
} from '../transport/listCalls.ts';
import { isPatient } from '../transport/turns.ts';
import type { Key } from '../../support/readers.ts';
import { Deferred } from '../../ws/deferred.ts';
import { DerivativesLink } from '../records/derivatives.ts';

/** What a list operation gives, by its name. Those for candles and for open and closed orders come in a later link. */
export type ListOf<Method extends string> = Method extends `fetch${string}OHLCV`
  ? OHLCV[]
  : Method extends 'fetchOpenOrders' | 'fetchClosedOrders'
    ? Order[]
    : Method extends keyof DerivativesLink
      ? Awaited<ReturnType<DerivativesLink[Method]>>
      : any[];

/** No exchange has older records. */
export const EARLIEST = 1241440531000;

const SECOND = 1000;
const nothing = () => {};

/** What asks the caller to stay away for longer is a ban. */
const LONGEST_WAIT = 120;

interface Paging {
  calls: number;
  retries: number;
  pageSize: number;
  timeframe: Str;
  query: Dict;
}

export const timeKeyOf = (method: string): Key => (method.endsWith('OHLCV') ? 0 : 'timestamp');
const takesTimeframe = (method: string) =>
  /OHLCV$|^fetchOpenInterestHistory$|^fetchLongShortRatioHistory$/.test(method);

/** Arguments that stand between the subject of a list and its start. While pages are turned, they travel as parameters. */
const secondArguments: { [operation: string]: string } = {
  fetchBorrowInterest: 'symbol',
  fetchMarginAdjustmentHistory: 'type',
  fetchOrdersByStatus: 'symbol',
  fetchOrderTrades: 'symbol',
};

/** How the pages of a list are turned: by one of these fields. */
export interface Turning {
  /** It takes the number of the records before the page. */
  offset?: string;
  /** It takes the number of the page. */
  page?: string;
  /** The number of the first page, if it is not 1. */
  first?: number;
  /** It takes what the last page tells under the name `from`: beside its records, or else in the last of them. */
  cursor?: string;
  from?: string;
  /**
   * Where pages lead back and hold other records, too, the field of the exchange's records with their time: it shows
   * that the start is reached, also where no record of the page is wanted.
   */
  time?: string;
  /** Pages lead from the start on to newer records. Else they lead back from the newest. */
  isOnward?: boolean;
  /** The exchange takes the start without an end, and then the cursor without any time. */
  isAlone?: boolean;
}

/** What an exchange leaves to us when it gives a list. */
export interface ListRule {
  /**
   * The largest page, of any kind of market; `Infinity` where the exchange is told no length, and gives all, or a page of
   * its own.
   */
  most?: number;
  /** With these words a limit above that is refused, unless pages are joined. Else a page comes, which may fall short. */
  refusal?: string;
  /** Where nobody knows that: the page that comes without a limit. Longer ones may be asked for. */
  usual?: number;
  /** Without a limit, few records would come: ask for `most`, unless the caller names a place in the list. */
  asksMost?: boolean;
  /** The shortest page; a shorter one is refused. */
  least?: number;
  /**
   * The terms that it cannot choose by, separated by spaces: arguments, "until", or "kind" where records of other
   * kinds always stand among the wanted ones.
   */
  picks?: string;
  /**
   * Where a range can be chosen: the longest one of a single request, in days, or `Infinity`. By such ranges a whole
   * history is read, whichever end of them the exchange gives first.
   */
  days?: number;
  /**
   * How many records a request for a part of a history asks for, if not `most`, or 1000 where that is more; `Infinity`
   * where a single answer holds all that there are since a time.
   */
  page?: number;
  /**
   * Where other records stand among those that the page was cut to, which ones tell how far it reaches back: the "last"
   * one alone; or, where each kind was cut by itself, those of the same kind, which this field of theirs names.
   */
  reach?: 'last' | { kind: string };
  /** The field of the answer that counts all records, also those that it lacks. */
  total?: string;
  /** The exchange knows only the end of a range, and gives the newest records before it. */
  endsOnly?: boolean;
  /**
   * The exchange may choose by another time than that of the record, such as that of an order's last change. The parser
   * is to cut at `startOfCaller` then. "always" where its document says so: such a list must be read to its end.
   */
  ofChanges?: boolean | 'always';
  /** The field of the record with the time that a history goes by, if it is not the `timestamp`. */
  timeKey?: string;
  /** What a request for a part of a history needs beside its range, such as the name of an archive. */
  using?: Dict;
  /** An earlier start than so many days ago is refused, or useless. */
  kept?: number;
  /** Where the exchange does not count times in milliseconds: its own unit. */
  unit?: number;
  /** Without `days`, a whole history is read by turning its pages; else, only a moment that holds more than a page. */
  turns?: Turning;
}

/** Asks for single pages of a history, and puts pages together. */
export class PagesLink extends DerivativesLink {
  /** By the name of the list operation; `guardLists` follows them. */
  listRules: { [operation: string]: ListRule } = {};
  /** Where the records of a page hold the cursor of the next one, and the field that takes it. */
  pageCursor = { received: 'cursor', sent: 'cursor' };
  /** The exchange's parameters that name a place in its lists, beyond the names that `guardLists` knows. */
  listPlaces: string[] = [];

  handleMaxEntriesPerRequestAndParams(
    method: string,
    maxEntriesPerRequest?: Int,
    params: Dict = {},
  ): [number, Dict] {
    const wanted = maxEntriesPerRequest ?? 1000;
    const [pageSize, rest] = this.handleOptionAndParams(params, method, 'maxEntriesPerRequest', wanted);
    const { usual = pageSize, most = usual } = this.listRules[method] ?? {};
    // A shorter page than was asked for would leave a gap.
    return [Math.min(pageSize, most), rest];
  }

  /** Whether the params or the options ask for more than one page. */
  wantsPages(method: string, params: Dict): boolean {
    return Boolean(this.handleOptionAndParams(params, method, 'paginate')[0]);
  }

  /** Whether the call is for one of the pages that `fetchPaginatedCallDeterministic` asks for side by side. */
  protected isOneOfPages(params: Dict): boolean {
    return isPatient(params);
  }

  /** For operations that join pages: how many records the caller wants, where `limit` may be the length of a page. */
  protected limitOfCaller(params: Dict, limit: Int): Int {
    const call = listCallOf([params]);
    return call === undefined ? limit : call.limit;
  }

  /** How many records of an answer are kept: of a whole list all, for more may come than were asked for. */
  protected limitOfAnswer(method: string, params: Dict, limit: Int): Int {
    return this.wantsPages(method, params) ? undefined : limit;
  }

  /** Moves the end of the wanted range from the params into the request. */
  handleUntilOption(key: string, request: Dict, params: Dict, multiplier = 1): [request: Dict, params: Dict] {
    const until = this.safeInteger2(params, 'until', 'till');
    keepCall(request, params);
    if (until === undefined) return [request, params];
    request[key] = this.parseToInt(until * multiplier);
    keepOwnEnd(request, key);
    return [request, this.omit(params, 'until', 'till')];
  }

  /** Leaves the cursor of the next page in the last raw record, where `fetchPaginatedCallCursor` finds it. */
  withPageCursor(rawRecords: Dict[], key: string, cursor: Str): Dict[] {
    const last = rawRecords.at(-1);
    if (this.isObject(last) && cursor) last[key] = cursor;
    return rawRecords;
  }

  /** Candles repeat when their time does, records with an id when it does, others when all of them is equal. */
  removeRepeatedElementsFromArray<Entry>(list: Entry[], fallbackToTimestamp = true): Entry[] {
    const seen = new Set<unknown>();
    return list.filter((entry) => {
      const id = this.safeString(entry, Array.isArray(entry) ? 0 : 'id');
      const key = id || (fallbackToTimestamp ? JSON.stringify(entry) : undefined);
      if (key === undefined) return true;
      return !seen.has(key) && seen.add(key);
    });
  }

  /** Lists that the exchange keeps apart as one, in order of time: each record once, no more than the limit. */
  joinLists<Entry>(lists: readonly Entry[][], since?: Int, limit?: Int): Entry[] {
    const records = this.removeRepeatedElementsFromArray(lists.flat());
    return this.filterBySinceLimit(this.sortBy(records, 'timestamp'), since, limit);
  }

  /** Newest first. */
  sortCursorPaginatedResult<Entry>(list: Entry[]): Entry[] {
    const key = ['timestamp', 'id'].find((name) => this.safeValue(list[0], name) !== undefined);
    return key === undefined ? list : this.sortBy(list, key, true);
  }

  /** One page of the deterministic engine; a failed call is made again, unless there were too many already. */
  async safeDeterministicCall(
    method: string,
    symbol?: Str,
    since?: Int,
    limit?: Int,
    timeframe?: Str,
    params: Dict = {},
  ): Promise<any[]> {
    const [maxRetries, query] = this.handleOptionAndParams(params, method, 'maxRetries', 3);
    // Whoever lets many pages wait pauses for all of them.
    const endsAtOnce = (error: unknown) =>
      isPatient(params) && (wasTurnedAway(error) || error instanceof UnsubscribeError);
    const ask = () => this.fetchPage(method, symbol, timeframe, since, limit, query);
    return this.askAgain(maxRetries, ask, endsAtOnce);
  }

  /** What still fails after so many repetitions is raised. */
  protected async askAgain<Answer>(
    retries: number,
    ask: () => Promise<Answer>,
    endsAtOnce: (error: unknown) => boolean = () => false,
  ): Promise<Answer> {
    for (let failures = 1; ; failures++) {
      try {
        return await ask();
      } catch (error) {
        if (endsAtOnce(error)) throw error;
        await this.pauseAfter(error, failures, retries);
      }
    }
  }

  /** Waits for as long as the failure may last, or raises it. No other call waits meanwhile, and `close` ends the pause. */
  protected async pauseAfter(error: unknown, failures: number, retries: number): Promise<void> {
    const seconds = secondsToWaitAfter(error, failures);
    if (failures > retries || seconds > LONGEST_WAIT) throw error;
    if (seconds === 0) return;
    const closed = new Deferred<never>();
    const forget = this.runLater((seconds + LONGEST_WAIT) * SECOND, nothing, closed.reject);
    // In short steps, for nobody can end a `sleep`.
    for (let left = seconds; left > 0; left--)
      await Promise.race([this.sleep(Math.min(left, 1) * SECOND), closed]);
    forget();
  }

  protected pagingOf(method: string, params: Dict, maxEntriesPerRequest: Int): Paging {
    const [calls, afterCalls] = this.handleOptionAndParams(params, method, 'paginationCalls', 10);
    const [retries, afterRetries] = this.handleOptionAndParams(afterCalls, method, 'maxRetries', 3);
    const [pageSize, rest] = this.handleMaxEntriesPerRequestAndParams(
      method,
      maxEntriesPerRequest,
      afterRetries,
    );
    const [timeframe, query] = this.handleParamString(rest, 'timeframe');
    return { calls, retries, pageSize, timeframe, query };
  }

  /**
   * Joins pages until one is empty or the same as the one before, or `moveOn` finds the end. A failed page is
   * asked again; calls and failures in a row are limited.
   */
  protected async collectPages(
    engine: string,
    method: string,
    { calls, retries, query }: Paging,
    fetchNext: () => Promise<any[]>,
    moveOn: (page: any[]) => boolean,
    position = () => '',
  ): Promise<any[]> {
    const listCall = listCallOf([query]);
    const pages: any[][] = [];
    for (let call = 1; call <= calls; call++) {
      if (listCall?.answers) listCall.answers = [];
      const page = await this.askAgain(retries, fetchNext);
      if (this.verbose) {
        this.log(
          `${engine} pagination call ${call} method ${method} response length ${page.length}${position()}`,
        );
      }
      const isRepeated = isSamePage(page, pages.at(-1));
      if (!isRepeated) pages.push(page);
      const goesOn = !isRepeated && page.length > 0 && moveOn(page);
      // A page that comes again may end where the exchange does not go on, and one that holds nothing but other records is
      // no end either, though nobody knows how to go on from it.
      const isStuck = isRepeated || (page.length === 0 && hasRecords(listCall));
      if (listCall) listCall.turning = isStuck ? undefined : { calls, hasEnded: !goesOn };
      if (!goesOn) break;
    }
    return pages.flat();
  }

  /** Calls the operation with the arguments that it takes, and so that it cannot start a pagination itself. */
  protected async fetchPage(
    method: string,
    symbol: Str,
    timeframe: Str,
    since: Int,
    limit: Int,
    params: Dict,
  ): Promise<any[]> {
    const query = { ...asListCall(params), paginate: false };
    let values: unknown[] = [symbol, since, limit, query];
    if (method === 'fetchAccounts') values = [query];
    else if (method === 'fetchPositions' || method === 'getLeverageTiersPaginated') values = [symbol, query];
    else if (takesTimeframe(method)) values = [symbol, timeframe, since, limit, query];
    else if (secondArguments[method]) {
      const name = secondArguments[method];
      values = [symbol, params[name], since, limit, this.omit(query, name)];
    }
    return this.toArray(await (this as Dict)[method](...values));
  }
}

/** Whether the exchange has given any, wanted or not. */
const hasRecords = (call: ListCall | undefined) =>
  (call?.answers ?? []).some((answer) => listIn(answer).length > 0);

const endsOf = (list: any[]) => JSON.stringify([list[0], list.at(-1), list.length]);

/** An exchange that ignores where the page should start sends the same one for ever. */
const isSamePage = (page: any[], previous: any[] | undefined) =>
  previous !== undefined && endsOf(page) === endsOf(previous);
