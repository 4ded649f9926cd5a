/*
 * Fetches current and past funding rates and the account's own funding payments, and turns each
 * raw record into a common shape. Markets are loaded before a request, because ids and symbols are
 * translated with them; the answer then goes to a list parser and from there to the parser for a
 * single record. Past rates are asked for by a time range, whereas payments are narrowed down by
 * their start only after they arrive.
 */
import type {
  Dict,
  FundingHistoryEntry,
  FundingRate,
  FundingRateHistoryEntry,
  Int,
  Market,
  Str,
  Strings,
} from '../../base/records.ts';
import { WhitebitPositions } from './positions.ts';

/** Funding rates and payments. Past fundings are timed in seconds, the next one in milliseconds. */
export class WhitebitDerivatives extends WhitebitPositions {
  override async fetchFundingRates(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols);
    const response = await this.v4PublicGetFutures(params);
    return this.parseFundingRates(this.safeList(response, 'result'), wanted);
  }

  override parseFundingRate(raw: Dict, market?: Market): FundingRate {
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'ticker_id'), market),
      markPrice: this.safeNumber(raw, 'markPrice'),
      indexPrice: this.safeNumber(raw, 'indexPrice'),
      interestRate: this.safeNumber(raw, 'interestRate'),
      fundingRate: this.safeNumber(raw, 'funding_rate'),
      fundingTimestamp: this.safeInteger(raw, 'next_funding_rate_timestamp'),
    });
  }

  override async fetchFundingRateHistory(
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<FundingRateHistoryEntry[]> {
    this.checkRequiredArgument('fetchFundingRateHistory', symbol, 'symbol');
    // Pages are handled before a single request is built. With 100 entries of 8 hours, one page
    // spans 800 hours, a little over 33 days.
    if (this.wantsPages('fetchFundingRateHistory', params)) {
      return this.fetchPaginatedCallDeterministic(
        'fetchFundingRateHistory',
        symbol,
        since,
        limit,
        '8h',
        params,
        100,
      );
    }
    await this.loadMarkets();
    const market = this.market(symbol);
    // `Math.round` takes the nearest second, so a start of 1_700_000_000_600 is sent as
    // 1_700_000_001; the parser below still gets the caller's milliseconds.
    const terms = { market: market.id, startDate: since && Math.round(since / 1000), limit };
    const [request, query] = this.handleUntilOption('endDate', terms, params, 0.001);
    const response = await this.v4PublicGetFundingHistoryMarket({ ...request, ...query });
    return this.parseFundingRateHistories(response, market, since, limit);
  }

  override parseFundingRateHistory(raw: Dict, market?: Market): FundingRateHistoryEntry {
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'market'), market),
      fundingRate: this.safeNumber(raw, 'fundingRate'),
      timestamp: this.safeTimestamp(raw, 'fundingTime'),
    });
  }

  override async fetchFundingHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchFundingHistory', symbol);
    // `since` is not sent: it only picks among the records that this one answer brings, so fewer
    // than `limit` may remain.
    const request = { market: market.id, limit, ...params };
    const response = await this.v4PrivatePostCollateralAccountFundingHistory(request);
    return this.parseFundingHistories(this.safeRecords(response, 'records'), market, since, limit);
  }

  parseFundingHistories(payments: Dict[], market?: Market, since?: Int, limit?: Int): FundingHistoryEntry[] {
    const entries = this.parseEach(payments, (raw) => this.parseFundingHistory(raw, market));
    // Sorting comes first, because the limit counts along the list: unsorted, the cut would follow
    // the order of arrival rather than time.
    return this.filterBySinceLimit(this.sortBy(entries, 'timestamp'), since, limit);
  }

  /**
   * The type 'swap' settles which market is meant when the id alone does not.
   */
  parseFundingHistory(raw: Dict, market?: Market): FundingHistoryEntry {
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'market'), market, undefined, 'swap'),
      timestamp: this.safeTimestamp(raw, 'fundingTime'),
      amount: this.safeNumber(raw, 'fundingAmount'),
    });
  }
}
