/*
 * Asks for funding rates, their history, and the funding payments of the user's own positions, and
 * turns the answers into the library's records. The current rates come from one endpoint, whether
 * for one symbol or several, and share one parser. The two histories build their requests with
 * historyRequest, and the rate history can also be gathered page by page. Each parser adds its
 * dates through withDatetimes.
 */
import { Precise } from '../../base/precise.ts';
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
import { CoinexPositions } from './positions.ts';

/** Funding rates, and the funding that own positions paid and received. */
export class CoinexDerivatives extends CoinexPositions {
  override async fetchFundingRate(symbol: string, params: Dict = {}) {
    const market = await this.requiredSwap('fetchFundingRate', symbol);
    const response = await this.v2PublicGetFuturesFundingRate({ market: market.id, ...params });
    return this.parseFundingRate(this.recordOf(response.data), market);
  }

  /**
   * The record of a funding rate already holds the interval, so the same request serves here.
   */
  override async fetchFundingInterval(symbol: string, params: Dict = {}) {
    return this.fetchFundingRate(symbol, params);
  }

  override async fetchFundingRates(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // Given symbols, their ids travel as one text joined by commas, such as "A,B". Without symbols
    // the list stays undefined, no market is checked and no id is put into the request.
    const wanted = this.marketSymbols(symbols);
    if (wanted) await this.requiredSwap('fetchFundingRates', wanted[0]);
    const response = await this.v2PublicGetFuturesFundingRate({
      market: this.marketIds(wanted)?.join(','),
      ...params,
    });
    return this.parseFundingRates(response.data, wanted);
  }

  override parseFundingRate(raw: Dict, market?: Market): FundingRate {
    // The interval is not read from a field but is the distance between two funding times in
    // milliseconds. Times that lie 28800000 apart mean 8 hours.
    const intervalMs = Precise.stringSub(
      this.safeString(raw, 'next_funding_time'),
      this.safeString(raw, 'latest_funding_time'),
    );
    return this.withDatetimes({
      info: raw,
      symbol: this.swapOf(raw, market).symbol,
      markPrice: this.safeNumber(raw, 'mark_price'),
      fundingRate: this.safeNumber(raw, 'latest_funding_rate'),
      fundingTimestamp: this.safeInteger(raw, 'latest_funding_time'),
      nextFundingRate: this.safeNumber(raw, 'next_funding_rate'),
      nextFundingTimestamp: this.safeInteger(raw, 'next_funding_time'),
      interval: this.parseFundingInterval(intervalMs),
    });
  }

  override async fetchFundingRateHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchFundingRateHistory', symbol);
    // Paging hands the whole task over, and the code below serves a single request. At a step of 8
    // hours, 1000 entries cover 8000 hours, or about 333 days, for each page.
    if (this.wantsPages('fetchFundingRateHistory', params)) {
      return this.fetchPaginatedCallDeterministic(
        'fetchFundingRateHistory',
        symbol,
        since,
        limit,
        '8h',
        params,
        1000,
      );
    }
    // The caller's since and limit go into the request and are applied again when the answer is
    // parsed.
    const request = this.historyRequest({ market: market.id }, since, limit, params);
    const response = await this.v2PublicGetFuturesFundingRateHistory(request);
    return this.parseFundingRateHistories(response.data, market, since, limit);
  }

  override parseFundingRateHistory(raw: Dict, market?: Market): FundingRateHistoryEntry {
    return this.withDatetimes({
      info: raw,
      symbol: this.swapOf(raw, market).symbol,
      fundingRate: this.safeNumber(raw, 'actual_funding_rate'),
      timestamp: this.safeInteger(raw, 'funding_time'),
    });
  }

  override async fetchFundingHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchFundingHistory', symbol);
    const request = this.historyRequest({ market: market.id, market_type: 'FUTURES' }, since, limit, params);
    const response = await this.v2PrivateGetFuturesPositionFundingHistory(request);
    // The arrow function passes the market along, since parseIncome takes the symbol from it alone
    // and not from the row.
    return this.parseEach(response.data, (raw) => this.parseIncome(raw, market));
  }

  /**
   * The id is that of the position, so several payments for one position share it. Do not use it
   * as a unique key for payments.
   */
  override parseIncome(raw: Dict, market?: Market): FundingHistoryEntry {
    return this.withDatetimes({
      info: raw,
      id: this.safeString(raw, 'position_id'),
      symbol: market?.symbol,
      code: this.safeCurrencyCode(this.safeString(raw, 'ccy')),
      timestamp: this.safeInteger(raw, 'created_at'),
      amount: this.safeNumber(raw, 'funding_value'),
    });
  }
}
