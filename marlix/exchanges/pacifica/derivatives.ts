/*
 * Reads funding rates, funding payments and open interest and turns the raw records into the
 * unified ones. Current rates and open interest come from the same prices endpoint, whose answer
 * covers many markets, so the wanted symbols are picked out during parsing. The two histories
 * first ask whether the caller wants all pages. If so, they hand over to the cursor loop; if not,
 * they make one request and attach the cursor to its records before parsing.
 */
import { Precise } from '../../base/precise.ts';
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
import { PacificaPositions } from './positions.ts';
import { COIN } from './tables.ts';

const HOUR_MS = 3_600_000;

/** Funding, which is paid every hour, and open interest. */
export class PacificaDerivatives extends PacificaPositions {
  override async fetchFundingRates(symbols?: Strings, params: Dict = {}) {
    // Must come first: marketSymbols and the symbols of the parsed records depend on loaded
    // markets.
    await this.loadMarkets();
    const response = await this.publicGetInfoPrices(params);
    return this.parseFundingRates(this.safeRecords(response, 'data'), this.marketSymbols(symbols));
  }

  override parseFundingRate(raw: Dict, market?: Market): FundingRate {
    // `next_funding` is reported as the current rate and `funding` as the previous one. The
    // funding time is not in the raw record but is worked out from the clock: at 10:25 the hour
    // rounds down to 10:00, and adding HOUR_MS gives 11:00.
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      timestamp: this.safeInteger(raw, 'timestamp'),
      markPrice: this.safeNumber(raw, 'mark'),
      indexPrice: this.safeNumber(raw, 'oracle'),
      fundingRate: this.safeNumber(raw, 'next_funding'),
      fundingTimestamp: this.roundTimeframe('1h', this.milliseconds()) + HOUR_MS,
      previousFundingRate: this.safeNumber(raw, 'funding'),
      interval: '1h',
    });
  }

  override async fetchFundingRateHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    this.checkRequiredArgument('fetchFundingRateHistory', symbol, 'symbol');
    await this.loadMarkets();
    const market = this.market(symbol);
    if (this.wantsPages('fetchFundingRateHistory', params)) {
      return this.fetchPagesByCursor('fetchFundingRateHistory', symbol, since, limit, params);
    }
    const response = await this.publicGetFundingRateHistory({ symbol: market.id, limit, ...params });
    // `since` is not part of the request. It is applied to the records of this one page, so older
    // pages need the paging branch above.
    return this.parseFundingRateHistories(this.addPaginationCursorToResult(response), market, since, limit);
  }

  override parseFundingRateHistory(raw: Dict, market?: Market): FundingRateHistoryEntry {
    // The symbol is not read from the raw record; it comes from the market that the caller passes.
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(undefined, market),
      fundingRate: this.safeNumber(raw, 'funding_rate'),
      timestamp: this.safeInteger(raw, 'created_at'),
    });
  }

  override async fetchFundingHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    if (this.wantsPages('fetchFundingHistory', params)) {
      return this.fetchPagesOfMarket('fetchFundingHistory', symbol, since, params);
    }
    const market = this.marketOrNull(symbol);
    // The request names the account but no market, so the answer may mix markets, and `market` and
    // `since` come into play only in parseIncomes.
    const request = this.accountRequest('fetchFundingHistory', params, { limit });
    const records = this.addPaginationCursorToResult(await this.publicGetFundingHistory(request));
    return this.parseIncomes(records, market, since, limit);
  }

  override parseIncome(raw: Dict, market?: Market): FundingHistoryEntry {
    return this.withDatetimes({
      info: raw,
      id: this.safeString(raw, 'history_id'),
      symbol: this.safeNamedMarket(this.safeString(raw, 'symbol'), market).symbol,
      code: COIN,
      timestamp: this.safeInteger(raw, 'created_at'),
      amount: this.safeNumber(raw, 'payout'),
      rate: this.safeNumber(raw, 'rate'),
    });
  }

  override async fetchOpenInterests(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // Resolved ahead of the request, so a symbol that cannot be resolved fails before anything is
    // sent.
    const wanted = this.marketSymbols(symbols);
    return this.parseOpenInterests(this.safeRecords(await this.publicGetInfoPrices(), 'data'), wanted);
  }

  override async fetchOpenInterest(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    // Turns the caller's symbol into the unified one before the base method works with it, which
    // is why the markets are loaded first.
    return super.fetchOpenInterest(this.symbol(symbol), params);
  }

  override parseOpenInterest(raw: Dict, market?: Market): OpenInterest {
    // Kept as a string so that the value is multiplied in decimals, without the rounding of
    // floating point: an amount of '2.5' at a mark price of '100.2' gives '250.5'.
    const amount = this.safeString(raw, 'open_interest');
    return this.safeOpenInterest({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      openInterestAmount: amount,
      openInterestValue: Precise.stringMul(amount, this.safeString(raw, 'mark')),
      timestamp: this.safeInteger(raw, 'timestamp'),
    });
  }
}
