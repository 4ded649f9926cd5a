import type { Dict, Int, Str } from '../../base/records.ts';
import { HtxBalance } from './balance.ts';

const dayMs = 86_400_000;

interface Following {
  /** How many records a full page has; without it, only a page with nothing new is the last one. */
  pageSize?: Int;
  /** How many records are wanted. */
  limit?: Int;
}

/** Reads lists to their end that the exchange gives in pieces. */
export class HtxPages extends HtxBalance {
  /** The exchange gives short ranges. Unless the caller limits their number, all pages are read. */
  protected override async readHistory(method: string, symbol: Str, since: Int, limit: Int, params: Dict) {
    const [paginationCalls, query] = this.handleOptionAndParams(params, method, 'paginationCalls', Infinity);
    return super.readHistory(method, symbol, since, limit, { ...query, paginationCalls });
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
