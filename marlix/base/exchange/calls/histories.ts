import { BadRequest } from '../../errors.ts';
import type { Dict, Int, Str } from '../../records.ts';
import { prop } from '../../support/readers.ts';
import { asListCall, endOf, listCallOf, type ListCall } from '../transport/listCalls.ts';
import { textOf } from './historyPages.ts';
import { HistoryReader } from './historyReader.ts';
import { EARLIEST, PagesLink, timeKeyOf, type ListRule } from './pages.ts';

const MINUTE = 60_000;
const DAY = 1440 * MINUTE;

const isOfLivingRecords = /Order|Deposit|Withdraw|Transaction|Transfer/;

/** Tells a record from all others. Orders and payments may still change, and so may the last candle. */
function keyOf(method: string, record: any): string {
  if (Array.isArray(record)) return String(record[0]);
  return isOfLivingRecords.test(method) && record.id ? `${record.type} ${record.id}` : textOf(record);
}

/** Reads whole histories from a start on. */
export class HistoriesLink extends PagesLink {
  /** What is known of a list. Adapters replace it where that depends on the market or the account. */
  historyRuleOf(method: string, symbol: Str, params: Dict): ListRule {
    return this.listRules[method] ?? {};
  }

  /** Whether the exchange has a way to read the list from a start to its end. */
  hasHistory(method: string, symbol: Str, params: Dict): boolean {
    const { days, turns } = this.historyRuleOf(method, symbol, params);
    return days !== undefined || turns !== undefined;
  }

  /** Whether the call is for a part of a whole history. */
  protected isPartOfHistory(params: Dict): boolean {
    return listCallOf([params])?.since !== undefined;
  }

  /** For lists that the exchange chooses by another time than that of the record: the start that their parser cuts at. */
  protected startOfCaller(params: Dict, since: Int): Int {
    return listCallOf([params])?.since ?? since;
  }

  /**
   * All records from `since` to `until` or now, the oldest first. Nothing where the exchange has no way to read them
   * all, or ignores which ones it is asked for.
   */
  protected async readHistory(
    method: string,
    symbol: Str,
    since: Int,
    limit: Int,
    params: Dict,
  ): Promise<any[] | undefined> {
    const call = listCallOf([params]);
    const { hasNoHistory, otherwise } = call ?? {};
    if (since === undefined || since === null || hasNoHistory) return undefined;
    if (!this.hasHistory(method, symbol, params)) return undefined;
    const pages = this.pagesOfHistory(method, symbol, since, params);
    const until = Math.min(endOf(params) ?? pages.now, pages.now);
    const { timeKey = timeKeyOf(method) } = pages.rule;
    // Where lists are joined, `limit` is the length of a page. A list that is read whole for another one has none.
    const wanted = limit === undefined ? undefined : this.limitOfCaller(params, limit);
    const reader = new HistoryReader({
      ...pages,
      until,
      limit: wanted,
      timeOf: (record) => Number(prop(record, timeKey)) || 0,
      changeOf: ({ lastUpdateTimestamp = 0, lastTradeTimestamp = 0 }) =>
        Math.max(lastUpdateTimestamp, lastTradeTimestamp),
      keyOf: (record) => keyOf(method, record),
      fail: (reason) => new BadRequest(`${this.id} ${method}() ${reason}`),
    });
    const found = await reader.read();
    if (found === undefined) return otherwise?.();
    // Where only the operation itself knew the way, its guard must not take the result for a page.
    if (call) call.turning = { calls: pages.calls, hasEnded: true };
    const records = this.sortBy(found, timeKey).filter((record) => prop(record, timeKey) <= until);
    return this.filterBySinceLimit(records, since, wanted, timeKey);
  }

  /** What the rules of the list tell the reader, and how it gets a page. */
  private pagesOfHistory(method: string, symbol: Str, since: number, params: Dict) {
    const rule = this.historyRuleOf(method, symbol, params);
    const others = this.omit(params, 'until', 'till', 'untill', 'paginationDirection', 'removeRepeated');
    const { calls, retries, pageSize, timeframe, query } = this.pagingOf(method, others, rule.page);
    const now = this.milliseconds();
    const askOnce = async (from: Int, to: number, place: Dict) => {
      // Some exchanges refuse an end that is still to come, or that stands alone. Where they know nothing else, newer
      // records would come without it.
      const isOpen = to === Infinity || (from === undefined && to >= now && !rule.endsOnly);
      const until = isOpen ? undefined : Math.min(to, now);
      const ofPage = { ...rule.using, until, paginate: false, ...place };
      const call: ListCall = { hasUnreadEnd: false, since, answers: [], place: ofPage };
      const range = asListCall({ ...rule.using, ...query, until, ...place }, call);
      const records = await this.fetchPage(method, symbol, timeframe, from, pageSize, range);
      return { records, answers: call.answers!, ignoresEnd: call.hasUnreadEnd };
    };
    return {
      rule,
      calls,
      pageSize,
      now,
      since: Math.max(since, EARLIEST, now - (rule.kept ?? Infinity) * DAY + MINUTE),
      ask: (from: Int, to: number, place: Dict) => this.askAgain(retries, () => askOnce(from, to, place)),
    };
  }
}
