/*
 * Fetches the current funding rates of swaps and the settled rates of a single swap. One endpoint
 * serves both calls for current rates: with a symbol it is asked about one market, without it the
 * answer is narrowed to the wanted symbols afterwards. Every record then goes through a parser
 * that gives it a unified symbol or market terms and its datetimes.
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
import { HashkeyPositions } from './positions.ts';

/** Funding rates. */
export class HashkeyDerivatives extends HashkeyPositions {
  override async fetchFundingRate(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The parameters come last, so a caller can replace the timestamp.
    const request = { symbol: market.id, timestamp: this.milliseconds(), ...params };
    return this.parseFundingRate(this.recordOf(await this.publicGetApiV1FuturesFundingRate(request)), market);
  }

  override async fetchFundingRates(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols);
    const response = await this.publicGetApiV1FuturesFundingRate({
      timestamp: this.milliseconds(),
      ...params,
    });
    return this.parseFundingRates(response, wanted);
  }

  /**
   * The hint "swap" settles which market an id belongs to when no market is handed over.
   */
  override parseFundingRate(raw: Dict, market?: Market): FundingRate {
    return this.withDatetimes({
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market, undefined, 'swap'),
      fundingRate: this.safeNumber(raw, 'rate'),
      nextFundingTimestamp: this.safeInteger(raw, 'nextSettleTime'),
      info: raw,
    });
  }

  override async fetchFundingRateHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    this.checkRequiredArgument('fetchFundingRateHistory', symbol, 'symbol');
    const market = this.market(symbol);
    // The start is not sent, as the endpoint takes no times; `since` is applied to the parsed
    // records instead.
    const response = await this.publicGetApiV1FuturesHistoryFundingRate({
      symbol: market.id,
      limit,
      ...params,
    });
    return this.parseFundingRateHistories(response, market, since, limit);
  }

  override parseFundingRateHistory(raw: Dict, market?: Market): FundingRateHistoryEntry {
    return this.withDatetimes(settledRateTerms(this, raw, market));
  }
}
