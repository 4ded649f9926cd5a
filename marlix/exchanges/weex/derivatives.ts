/*
 * Reads funding rates, their history and the open interest of swaps from the contract host and
 * turns the answers into unified records. The fetching methods resolve the market first, since its
 * id goes into the request, and then hand the answer to a parser. The parsers take one raw record
 * each and resolve its symbol through swapSymbol(), with the market as an optional help. Caller
 * parameters are spread last where a request is built here, so they win over the computed fields.
 */
import { Precise } from '../../base/precise.ts';
import type {
  Dict,
  FundingRate,
  FundingRateHistoryEntry,
  Int,
  Market,
  OpenInterest,
  Str,
  Strings,
} from '../../base/records.ts';
import { WeexPositions } from './positions.ts';

/** Funding rates and open interest. */
export class WeexDerivatives extends WeexPositions {
  override async fetchFundingRates(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols);
    const response = await this.contractGetCapiV3MarketPremiumIndex({
      symbol: this.soleMarketId(wanted),
      ...params,
    });
    return this.parseFundingRates(response, wanted);
  }

  override parseFundingRate(raw: Dict, market?: Market): FundingRate {
    const timestamp = this.safeInteger(raw, 'time');
    // The cycle comes in minutes and the interval is told in hours: "480" gives "8" and then "8h".
    const hours = Precise.stringDiv(this.safeString(raw, 'collectCycle'), '60');
    // The one `time` of the record serves as both its timestamp and the funding timestamp. The
    // guard on `hours` keeps a missing cycle from turning into the text "undefinedh".
    return this.withDatetimes({
      symbol: this.swapSymbol(raw, market),
      timestamp,
      markPrice: this.safeNumber(raw, 'markPrice'),
      indexPrice: this.safeNumber(raw, 'indexPrice'),
      interestRate: this.safeNumber(raw, 'interestRate'),
      fundingRate: this.safeNumber(raw, 'lastFundingRate'),
      fundingTimestamp: timestamp,
      nextFundingRate: this.safeNumber(raw, 'forecastFundingRate'),
      nextFundingTimestamp: this.safeInteger(raw, 'nextFundingTime'),
      interval: hours && `${hours}h`,
      info: raw,
    });
  }

  override async fetchFundingRateHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchFundingRateHistory', symbol);
    // `since` and `limit` are used twice: here for the request, and again when the answer is
    // parsed.
    const response = await this.contractGetCapiV3MarketFundingRate(
      this.historyRequest(market, since, limit, params),
    );
    return this.parseFundingRateHistories(response, market, since, limit);
  }

  override parseFundingRateHistory(raw: Dict, market?: Market): FundingRateHistoryEntry {
    return this.withDatetimes({
      symbol: this.swapSymbol(raw, market),
      fundingRate: this.safeNumber(raw, 'fundingRate'),
      timestamp: this.safeInteger(raw, 'fundingTime'),
      info: raw,
    });
  }

  override async fetchOpenInterest(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.contractGetCapiV3MarketOpenInterest({ symbol: market.id, ...params });
    return this.parseOpenInterest(response, market);
  }

  override parseOpenInterest(raw: Dict, market?: Market): OpenInterest {
    // The amount stays a string here, unlike the numbers of the funding records, and goes through
    // safeOpenInterest() before it is returned.
    const interest = {
      symbol: this.swapSymbol(raw, market),
      openInterestAmount: this.safeString(raw, 'openInterest'),
      timestamp: this.safeInteger(raw, 'time'),
      info: raw,
    };
    return this.safeOpenInterest(interest, market);
  }
}
