/*
 * Fetches current funding rates and the history of settled ones, both from public endpoints. Each
 * fetch loads the markets, resolves the symbols and passes the answer to a base class parser,
 * which is served by the record parsers here. The history can also be gathered page by page.
 */
import type {
  Dict,
  FundingRate,
  FundingRateHistoryEntry,
  Int,
  Market,
  Str,
  Strings,
} from '../../base/records.ts';
import { settledRateTerms } from '../../protocols/toobit/records.ts';
import { ToobitPositions } from './positions.ts';

/** Funding rates. */
export class ToobitDerivatives extends ToobitPositions {
  override async fetchFundingRates(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols);
    // The answer is still filtered by `wanted` when it is parsed, so the symbol sent here only
    // narrows the request. A caller's own `symbol` in `params` replaces it.
    const response = await this.commonGetApiV1FuturesFundingRate({
      symbol: this.soleMarketId(wanted),
      ...params,
    });
    return this.parseFundingRates(response, wanted);
  }

  override parseFundingRate(raw: Dict, market?: Market): FundingRate {
    return this.withDatetimes({
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      fundingRate: this.safeNumber(raw, 'rate'),
      fundingTimestamp: this.safeInteger(raw, 'nextFundingTime'),
      info: raw,
    });
  }

  override async fetchFundingRateHistory(
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<FundingRateHistoryEntry[]> {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Paging steps through time in units of "8h", the spacing of settlements that it counts on to
    // work out where a page ends.
    if (this.wantsPages('fetchFundingRateHistory', params)) {
      return this.fetchPaginatedCallDeterministic(
        'fetchFundingRateHistory',
        symbol,
        since,
        limit,
        '8h',
        params,
      );
    }
    // `since` isn't sent. It goes to the parser instead, with `limit`.
    const response = await this.commonGetApiV1FuturesHistoryFundingRate({
      symbol: market.id,
      limit,
      ...params,
    });
    return this.parseFundingRateHistories(response, market, since, limit);
  }

  override parseFundingRateHistory(raw: Dict, market?: Market): FundingRateHistoryEntry {
    // The shared terms come first, so the rate and time read here replace fields of the same name.
    return this.withDatetimes({
      ...settledRateTerms(this, raw, market),
      fundingRate: this.safeNumber2(raw, 'settleRate', 'fundingRate'),
      timestamp: this.safeInteger2(raw, 'settleTime', 'fundingTime'),
    });
  }
}
