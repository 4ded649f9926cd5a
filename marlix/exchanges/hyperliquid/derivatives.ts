/*
 * Reads funding rates, the funding an account has paid or received, and open interest. Rates and
 * open interest come from the list of perpetuals, whose entries are matched to markets by coin
 * name. Funding history is the involved part: with a start it takes one request, without one it
 * reads either a fixed stretch forwards or, for a wanted number of payments, ever earlier ranges
 * backwards. Both ways hand raw records to the same parser, which applies market, start and limit.
 */
import { BadRequest } from '../../base/errors.ts';
import type {
  Dict,
  FundingHistoryEntry,
  FundingRate,
  FundingRateHistoryEntry,
  Int,
  Market,
  OpenInterest,
  Str,
  Strings,
} from '../../base/records.ts';
import { HyperliquidPositions } from './positions.ts';
import { RANGE_PAGE } from './tables.ts';

const HOUR_MS = 3_600_000;

/** A page with more records than this is likely to have been cut off. */
const FILLED_PAGE = 0.9 * RANGE_PAGE;

/** Funding, which is paid every hour, and open interest. */
export class HyperliquidDerivatives extends HyperliquidPositions {
  override async fetchFundingRates(symbols?: Strings, params: Dict = {}) {
    const response = await this.publicPostInfo({
      type: 'metaAndAssetCtxs',
      ...this.withoutMarketType(params),
    });
    return this.parseFundingRates(this.perpetualsOf(response), symbols);
  }

  /**
   * The next payment is due at the coming full hour: at 14:20 the time is rounded to 14:00, and
   * one hour more gives 15:00.
   */
  override parseFundingRate(raw: Dict, market?: Market): FundingRate {
    return this.withDatetimes({
      info: raw,
      symbol: this.marketOfCoin(this.safeString(raw, 'name'), market).symbol,
      markPrice: this.safeNumber(raw, 'markPx'),
      indexPrice: this.safeNumber(raw, 'oraclePx'),
      fundingRate: this.safeNumber(raw, 'funding'),
      fundingTimestamp: this.roundTimeframe('1h', this.milliseconds()) + HOUR_MS,
      interval: '1h',
    });
  }

  override async fetchFundingRateHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchFundingRateHistory', symbol);
    const until = this.safeInteger2(params, 'until', 'till') ?? this.milliseconds();
    // One record falls due each hour, so a limit of 24 starts 24 hours before the end. Without
    // `since` and `limit` the start lies 500 hours back.
    const startTime = since ?? until - (limit ?? 500) * HOUR_MS;
    const terms = { type: 'fundingHistory', coin: market.baseName, startTime };
    const [request, query] = this.handleUntilOption('endTime', terms, this.withoutMarketType(params));
    const response = await this.publicPostInfo({ ...request, ...query });
    return this.parseFundingRateHistories(response, market, since, limit);
  }

  override parseFundingRateHistory(raw: Dict, market?: Market): FundingRateHistoryEntry {
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(undefined, market),
      fundingRate: this.safeNumber(raw, 'fundingRate'),
      timestamp: this.safeInteger(raw, 'time'),
    });
  }

  /**
   * Without `since` and `limit`, that of the last 500 hours. With a `limit`, that of one market is looked for until
   * `paginationCalls` whole pages (10) have held that of others alone.
   */
  override async fetchFundingHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const request = this.historyRequest('fetchFundingHistory', 'userFunding', since, params);
    const wanted = this.limitOfCaller(params, limit);
    // A start, from `since` or from the parameters, wins over the other two ways. The backward
    // search is for a caller who wants a number of payments but names no start.
    const read = async (): Promise<Dict[]> => {
      if (request.startTime !== undefined) return this.publicPostInfo(request);
      const end = this.safeInteger(request, 'endTime') ?? this.milliseconds();
      if (wanted === undefined) return this.readOnward({ ...request, startTime: end - 500 * HOUR_MS });
      const calls = this.handleOptionAndParams(params, 'fetchFundingHistory', 'paginationCalls', 10)[0];
      return this.readFundingBack(request, end, wanted, calls, market);
    };
    return this.parseIncomes(await read(), market, since, limit);
  }

  /**
   * The last payments before a time, at least as many as wanted. The exchange gives the oldest of a range: one that holds
   * more than a page would lack the newest, and is made shorter.
   */
  private async readFundingBack(
    request: Dict,
    until: number,
    wanted: number,
    calls: number,
    market?: Market,
  ): Promise<Dict[]> {
    let records: Dict[] = [];
    let found = 0;
    let passed = 0;
    // Counts records read in a row without one of the wanted market; a single match sets the count
    // back to zero.
    const isLost = () => passed >= calls * RANGE_PAGE;
    let range = request;
    let end = until;
    // A single position is paid for in each.
    let hours = Math.min(wanted, FILLED_PAGE);
    // Ends when time zero is reached, enough is found or the search counts as lost. `end` moves
    // only after a complete range, so no stretch is skipped.
    while (end > 0 && found < wanted && !isLost()) {
      const startTime = Math.max(0, end - hours * HOUR_MS);
      const terms = { ...range, startTime };
      // A range of one hour is not shortened further, so it is read page by page instead and
      // cannot count as cut.
      const page =
        hours > 1 ? this.recordsOf(await this.publicPostInfo(terms)) : await this.readOnward(terms);
      const isCut = hours > 1 && page.length >= RANGE_PAGE;
      // A cut page is thrown away whole, since it lacks the newest records of its range. The same
      // end is then asked for again with fewer hours.
      if (!isCut) {
        // Reading goes backwards, so an earlier page belongs in front to keep the records in order
        // of time.
        records = [...page, ...records];
        const count = this.parseIncomes(page, market).length;
        found += count;
        passed = count > 0 ? 0 : passed + page.length;
        // One millisecond before the last start, so that a payment on the boundary is not read
        // twice.
        end = startTime - 1;
        range = { ...request, endTime: end };
      }
      // A cut page shows how many hours really fill a page, capped at half so that the range must
      // shrink. If 100 hours were asked for and an exactly full page spans 25, `covered` is 25,
      // and 25 times 0.9 is floored to 22.
      const covered = isCut ? Math.min(hours / 2, (page.at(-1)!.time - page[0]!.time) / HOUR_MS) : hours;
      // A thin page widens the next range, tenfold at most. That cap also covers an empty page,
      // where the division gives Infinity.
      hours = Math.max(1, Math.floor(covered * Math.min(FILLED_PAGE / page.length, 10)));
    }
    // Finding nothing back to time zero is a valid answer; giving up earlier without a match is an
    // error, so that it is not mistaken for an empty history.
    if (found > 0 || !isLost()) return records;
    throw new BadRequest(
      `${this.id} fetchFundingHistory() has read back to ${this.iso8601(end)} and found nothing: go on with that time as until, or raise paginationCalls (${calls})`,
    );
  }

  /**
   * The figures of a payment stand in `delta`, its hash and time beside it. A market without a
   * settle currency counts as paid in USDC.
   */
  override parseIncome(raw: Dict, market?: Market): FundingHistoryEntry {
    const own = this.marketOfCoin(this.safeString(raw.delta, 'coin'), market);
    return this.withDatetimes({
      info: raw,
      id: this.safeString(raw, 'hash'),
      symbol: own.symbol,
      code: own.settle ?? 'USDC',
      timestamp: this.safeInteger(raw, 'time'),
      amount: this.safeNumber(raw.delta, 'usdc'),
      rate: this.safeNumber(raw.delta, 'fundingRate'),
    });
  }

  /** Of the main DEX only. */
  override async fetchOpenInterests(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // Symbols are resolved against the loaded markets, but the figures come from a list fetched
    // anew, since open interest in loaded markets would be old.
    const wanted = this.marketSymbols(symbols);
    return this.parseOpenInterests(await this.fetchSwapMarkets(), wanted);
  }

  override async fetchOpenInterest(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    return super.fetchOpenInterest(this.symbol(symbol), params);
  }

  /** Reads a market that was just fetched: the figure stands in its `info`. */
  override parseOpenInterest(fetched: Dict, market?: Market): OpenInterest {
    const raw = this.safeDict(fetched, 'info', {});
    return this.safeOpenInterest({
      info: raw,
      symbol: this.marketOfCoin(this.safeString(raw, 'name'), market).symbol,
      openInterestAmount: this.safeString(raw, 'openInterest'),
    });
  }
}
