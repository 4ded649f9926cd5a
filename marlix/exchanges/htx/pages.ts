import type { ListOf } from '../../base/exchange/calls/pages.ts';
import type { Dict, Int, Str } from '../../base/records.ts';
import { HtxBalance } from './balance.ts';

const hourMs = 3_600_000;
const dayMs = 24 * hourMs;

interface Following {
  /** How many records a full page has; without it, only a page with nothing new is the last one. */
  pageSize?: Int;
  /** How many records are wanted. */
  limit?: Int;
}

/** Reads lists to their end that the exchange gives in pieces. */
export class HtxPages extends HtxBalance {
  /** With a start, everything since then; without one, from now back until nothing more comes. */
  protected fetchWholeHistory<Method extends string>(
    method: Method,
    symbolOrCode: Str,
    since: Int,
    limit: Int,
    params: Dict,
    pageSize = 100,
    days = 2,
  ): Promise<ListOf<Method>> {
    return since === undefined
      ? this.fetchPaginatedCallDynamic(method, symbolOrCode, since, limit, params, pageSize)
      : this.fetchInWindows(method, symbolOrCode, since, limit, params, pageSize, days);
  }

  /**
   * Histories are given for a few days at a time. Goes from window to window, also across those that hold nothing,
   * and within each from the newest record back.
   */
  private async fetchInWindows<Method extends string>(
    method: Method,
    symbolOrCode: Str,
    since: number,
    limit: Int,
    params: Dict,
    pageSize: number,
    days: number,
  ): Promise<ListOf<Method>> {
    const end = this.safeInteger2(params, 'until', 'till', this.milliseconds());
    const wanted = this.limitOfCaller(params, limit);
    let records: any[] = [];
    const first = Math.max(since, this.oldestTime(method, symbolOrCode));
    for (let start = first; start <= end; start += days * dayMs) {
      let until = Math.min(start + days * dayMs - 1, end);
      for (;;) {
        const range = { ...this.omit(params, 'till'), until };
        const page = await this.safeDeterministicCall(
          method,
          symbolOrCode,
          start,
          pageSize,
          undefined,
          range,
        );
        const known = records.length;
        records = this.removeRepeatedElementsFromArray([...records, ...page]);
        if (records.length === known) break;
        until = page[0].timestamp;
      }
      if (wanted !== undefined && records.length >= wanted) break;
    }
    return this.filterBySinceLimit(this.sortBy(records, 'timestamp'), since, wanted) as ListOf<Method>;
  }

  /** The exchange refuses questions about times of which it keeps no records any more. */
  private oldestTime(method: string, symbolOrCode: Str): number {
    const market = this.safeDict(this.markets, symbolOrCode ?? '');
    const days = market?.contract ? 90 : this.featureValueByType('spot', undefined, method, 'daysBack', 180);
    return this.milliseconds() - days * dayMs + hourMs;
  }

  /** The end to ask for: a window that is longer than so many days is refused, so it ends earlier. */
  protected handleEndOfWindow(since: Int, days: number, params: Dict): [end: Int, params: Dict] {
    const [until, query] = this.handleParamInteger2(params, 'until', 'till');
    const longest = (since ?? Infinity) + days * dayMs;
    return [longest < (until ?? this.milliseconds()) ? longest : until, query];
  }

  /** Whether the caller goes on from a place in the list: he would never see what is cut off of his page. */
  protected turnsPages(params: Dict): boolean {
    return this.safeStringN(params, ['from', 'from_id', 'page_index']) !== undefined;
  }

  /** Joins the raw records of all pages; each page is asked for by its number or by the last record before it. */
  protected async followPages(
    { pageSize = 1, limit = Infinity }: Following,
    fetchPage: (number: number, last?: Dict) => Promise<Dict[]>,
  ): Promise<Dict[]> {
    const records = new Map<string, Dict>();
    let last: Dict | undefined;
    for (let number = 1; ; number++) {
      const page = await fetchPage(number, last);
      const known = records.size;
      for (const raw of page) records.set(this.recordId(raw) ?? this.json(raw), raw);
      if (page.length < pageSize || records.size === known || records.size >= limit) break;
      last = page.at(-1);
    }
    return [...records.values()];
  }

  protected recordId(raw?: Dict): Str {
    return this.safeStringN(raw, ['query_id', 'id', 'algo_id', 'order_id']);
  }
}
