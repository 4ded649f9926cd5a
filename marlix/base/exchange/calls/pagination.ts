import { ArgumentsRequired, BadRequest } from '../../errors.ts';
import type { Dict, Int, Str } from '../../records.ts';
import { secondsToWaitAfter, wasTurnedAway } from '../../refusals.ts';
import { holdsOwnRecords } from '../../cutLists.ts';
import { prop, type Key } from '../../support/readers.ts';
import { listCallOf } from '../transport/listCalls.ts';
import { patientParams } from '../transport/turns.ts';
import { HistoriesLink } from './histories.ts';
import { EARLIEST, timeKeyOf, type ListOf } from './pages.ts';

/** Fetches long histories by asking one of the exchange's own list operations page after page. */
export class PaginationLink extends HistoriesLink {
  /** Moves by the time of the records, backward from the newest or forward from `since`. */
  async fetchPaginatedCallDynamic<Method extends string>(
    method: Method,
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
    maxEntriesPerRequest?: Int,
    removeRepeated = true,
  ): Promise<ListOf<Method>> {
    const history = await this.readHistory(method, symbol, since, limit, params);
    if (history) return history as ListOf<Method>;
    const [direction, afterDirection] = this.handleOptionAndParams(
      params,
      method,
      'paginationDirection',
      'backward',
    );
    const [isUnique, rest] = this.handleOptionAndParams(
      afterDirection,
      method,
      'removeRepeated',
      removeRepeated,
    );
    const paging = this.pagingOf(method, rest, maxEntriesPerRequest);
    const { query, timeframe, pageSize } = paging;
    const isForward = direction === 'forward';
    if (isForward && since === undefined) {
      throw new ArgumentsRequired(
        `${this.id} pagination requires a since argument when paginationDirection set to forward`,
      );
    }
    const timeKey = timeKeyOf(method);
    const until = this.safeIntegerN(query, ['until', 'untill', 'till']);
    let time = isForward ? since : undefined;
    // Of own records that share a moment, some may stand on the next page: it begins with that moment again.
    const isOverlapping = since !== undefined && isUnique && holdsOwnRecords(method);
    const records = await this.collectPages(
      'Dynamic',
      method,
      paging,
      () => {
        const isFollowing = !isForward && time !== undefined;
        const range = isFollowing
          ? { ...this.omit(query, 'untill', 'till'), until: time! - (isOverlapping ? 0 : 1) }
          : query;
        return this.fetchPage(method, symbol, timeframe, isForward ? time : undefined, pageSize, range);
      },
      (page) => {
        time = this.safeInteger(page.at(isForward ? -1 : 0), timeKey);
        if (time === undefined) return false;
        if (!isForward) return since === undefined || time > since;
        time++;
        return until === undefined || time < until;
      },
      () => (time === undefined ? '' : ` timestamp ${time}`),
    );
    const turning = listCallOf([params])?.turning;
    if (turning && isForward) turning.hasEnded = true;
    const unique = isUnique ? this.removeRepeatedElementsFromArray(records) : records;
    return this.cutPages(this.sortBy(unique, timeKey), since, limit, timeKey, params) as ListOf<Method>;
  }

  /** Cuts the wanted time into windows of one page each and asks for all of them at once. */
  async fetchPaginatedCallDeterministic<Method extends string>(
    method: Method,
    symbol?: Str,
    since?: Int,
    limit?: Int,
    timeframe = '1m',
    params: Dict = {},
    maxEntriesPerRequest?: Int,
  ): Promise<ListOf<Method>> {
    const [calls, rest] = this.handleOptionAndParams(params, method, 'paginationCalls', 10);
    const [pageSize, query] = this.handleMaxEntriesPerRequestAndParams(method, maxEntriesPerRequest, rest);
    const length = this.parseTimeframe(timeframe) * 1000 * pageSize;
    const until = this.safeInteger2(query, 'until', 'till');
    const now = this.milliseconds();
    if (since !== undefined && until !== undefined) {
      const required = Math.ceil((until - since) / length);
      if (required > calls) {
        throw new BadRequest(
          `${this.id} the number of required calls is greater than the max number of calls allowed, either increase the paginationCalls or decrease the since-until gap. Current paginationCalls limit is ${calls} required calls is ${required}`,
        );
      }
    }
    const step = length - 1;
    const farthest = until === undefined ? now - calls * length - 1 : until - calls * step;
    const newest = since !== undefined && until !== undefined ? since : Math.max(farthest, since ?? EARLIEST);
    const end = Math.min(until ?? now, now);
    const retries = this.handleOptionAndParams(query, method, 'maxRetries', 3)[0];
    const timeKey = timeKeyOf(method);
    const readFrom = async (first: number) => {
      const starts: number[] = [];
      for (let start = first; starts.length < calls && (start < end || start === first); start += step) {
        starts.push(start);
      }
      const asks = starts.map((start) => async (patience: Dict) => {
        const ask = (range: Dict) =>
          this.safeDeterministicCall(method, symbol, start, pageSize, timeframe, { ...range, ...patience });
        const window = { ...this.omit(query, 'till'), until: Math.min(until ?? Infinity, start + step) };
        if (until !== undefined || start !== starts.at(-1)) return ask(window);
        // The candle that still runs has no end yet.
        const page = await ask(query);
        const oldest = page.reduce((time, record) => Math.min(time, prop(record, timeKey)), Infinity);
        const isOutside = oldest > window.until;
        // A full page that begins a candle late or more may be the newer part of a range that is longer than its window.
        const isCut = page.length >= pageSize && oldest > start + length / pageSize;
        if (page.length === 0 || !(isOutside || isCut)) return page;
        // The newest have come, or the first ones of a young market.
        const own = await ask(window);
        if (own.length === 0) return page;
        return isOutside ? own : [...own, ...page];
      });
      return this.removeRepeatedElementsFromArray((await this.askForAll(asks, retries)).flat());
    };
    // So few records fit into the pages from the start on, unless the market is younger.
    const isFew = (this.limitOfCaller(params, limit) ?? Infinity) <= calls * pageSize;
    let records = isFew && since !== undefined && since < newest ? await readFrom(since) : [];
    if (records.length === 0 && newest <= end) records = await readFrom(newest);
    return this.cutPages(records, since, limit, timeKey, params) as ListOf<Method>;
  }

  /**
   * Lets all pages wait for the rate limit at once, behind any other call. When the exchange turns one away, those that
   * still wait are not sent; after a pause, only what is missing is asked for.
   */
  private async askForAll(asks: ((patience: Dict) => Promise<any[]>)[], retries: number): Promise<any[][]> {
    const pages: any[][] = [];
    for (let failures = 1; ; failures++) {
      let refusal: unknown;
      let hasNews = false;
      const patience = patientParams(() => refusal === undefined);
      const askOnce = async (ask: (typeof asks)[number], place: number) => {
        try {
          pages[place] = await ask(patience);
          hasNews = true;
        } catch (error) {
          const isFirst = refusal === undefined;
          // Of several that were on their way, one may tell of a ban.
          if (isFirst || secondsToWaitAfter(error, 1) > secondsToWaitAfter(refusal, 1)) refusal = error;
          if (isFirst && !wasTurnedAway(error)) throw error;
        }
      };
      await Promise.all(asks.flatMap((ask, place) => (pages[place] ? [] : askOnce(ask, place))));
      if (refusal === undefined) return pages;
      if (hasNews) failures = 1;
      await this.pauseAfter(refusal, failures, retries);
    }
  }

  /** Follows the cursor that the exchange leaves in the `info` of a page's records. */
  async fetchPaginatedCallCursor<Method extends string>(
    method: Method,
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
    cursorReceived?: Str,
    cursorSent?: Str,
    cursorIncrement?: Int,
    maxEntriesPerRequest?: Int,
  ): Promise<ListOf<Method>> {
    const history = await this.readHistory(method, symbol, since, limit, params);
    if (history) return history as ListOf<Method>;
    const paging = this.pagingOf(method, params, maxEntriesPerRequest);
    const { query, timeframe, pageSize } = paging;
    let cursor: string | number | undefined;
    const records = await this.collectPages(
      'Cursor',
      method,
      paging,
      () => {
        const position = cursor === undefined ? query : { ...query, [cursorSent!]: cursor };
        return this.fetchPage(method, symbol, timeframe, since, pageSize, position);
      },
      (page) => {
        if (cursorReceived === undefined || cursorSent === undefined) return false;
        const cursorOf = (record: any) => this.safeString(this.safeValue(record, 'info'), cursorReceived);
        const received = cursorOf(page.findLast(cursorOf));
        if (received === undefined) return false;
        cursor = cursorIncrement === undefined ? received : this.parseToInt(received) + cursorIncrement;
        const time = this.safeInteger(page.at(-1), 'timestamp');
        return since === undefined || time === undefined || time >= since;
      },
      () => ` cursor ${cursor ?? ''}`,
    );
    return this.cutPages(
      this.sortJoinedPages(records, method, since, params),
      since,
      limit,
      timeKeyOf(method),
      params,
    ) as ListOf<Method>;
  }

  /** The same for the exchange's usual lists; their rules tell how long a page is. */
  async fetchPagesByCursor<Method extends string>(
    method: Method,
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
    pageSize = this.listRules[method]?.most,
  ): Promise<ListOf<Method>> {
    const { received, sent } = this.pageCursor;
    const terms = [received, sent, undefined, pageSize] as const;
    return this.fetchPaginatedCallCursor(method, symbol, since, limit, params, ...terms);
  }

  /** Counts pages from 1. */
  async fetchPaginatedCallIncremental<Method extends string>(
    method: Method,
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
    pageKey = 'page',
    maxEntriesPerRequest?: Int,
  ): Promise<ListOf<Method>> {
    const paging = this.pagingOf(method, params, maxEntriesPerRequest);
    const { query, timeframe, pageSize } = paging;
    let number = 1;
    const records = await this.collectPages(
      'Incremental',
      method,
      paging,
      () => this.fetchPage(method, symbol, timeframe, since, pageSize, { ...query, [pageKey]: number }),
      () => {
        number++;
        return true;
      },
    );
    return this.cutPages(
      this.sortJoinedPages(records, method, since, params),
      since,
      limit,
      timeKeyOf(method),
      params,
    ) as ListOf<Method>;
  }

  /** A history from a start on begins with the oldest record, any other list with the newest. */
  private sortJoinedPages(records: any[], method: string, since: Int, params: Dict): any[] {
    return since === undefined || listCallOf([params])?.hasNoHistory
      ? this.sortCursorPaginatedResult(records)
      : this.sortBy(records, timeKeyOf(method));
  }

  /** The guard of the list operation cuts to the limit, after the adapter has picked what was asked for. */
  private cutPages(records: any[], since: Int, limit: Int, timeKey: Key, params: Dict): any[] {
    return this.filterBySinceLimit(records, since, listCallOf([params]) ? undefined : limit, timeKey);
  }
}
