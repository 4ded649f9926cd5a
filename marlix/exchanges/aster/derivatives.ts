/*
 * Reads funding rates, funding intervals, past rates and the user's own funding payments, all from
 * the perpetuals service. A fetch method loads the markets, sends one request and passes the raw
 * answer on; the parse methods turn a single raw entry into the common record and keep the
 * original under `info`. Rates are public, while payments need the wallet to be signed in first.
 * Caller parameters are spread last or merged in the range, so they can replace what a method
 * sets.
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
import { AsterLeverage } from './leverage.ts';

/** Funding: its rates, and what the user's positions paid. */
export class AsterDerivatives extends AsterLeverage {
  override async fetchFundingRate(symbol: string, params: Dict = {}) {
    this.checkRequiredArgument('fetchFundingRate', symbol, 'symbol');
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.fapiPublicGetV3PremiumIndex({ symbol: market.id, ...params });
    return this.parseFundingRate(this.recordOf(response), market);
  }

  override async fetchFundingRates(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    return this.parseFundingRates(
      await this.fapiPublicGetV3PremiumIndex(params),
      this.marketSymbols(symbols),
    );
  }

  /**
   * The answer goes through the same parser as the rates. What an entry lacks, such as a mark
   * price, simply stays undefined.
   */
  override async fetchFundingIntervals(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    return this.parseFundingRates(await this.fapiPublicGetV3FundingInfo(params), this.marketSymbols(symbols));
  }

  override parseFundingRate(raw: Dict, market?: Market): FundingRate {
    // An entry with 8 hours gives the interval "8h"; one without hours leaves it undefined instead
    // of "undefinedh".
    const hours = this.safeText(raw, 'fundingIntervalHours');
    return this.withDatetimes({
      symbol: this.marketOf(raw, market, 'contract').symbol,
      timestamp: this.safeInteger(raw, 'time'),
      markPrice: this.safeNumber(raw, 'markPrice'),
      indexPrice: this.safeNumber(raw, 'indexPrice'),
      interestRate: this.safeNumber(raw, 'interestRate'),
      estimatedSettlePrice: this.safeNumber(raw, 'estimatedSettlePrice'),
      fundingRate: this.safeNumber(raw, 'lastFundingRate'),
      nextFundingTimestamp: this.safeInteger(raw, 'nextFundingTime'),
      interval: hours && `${hours}h`,
      info: raw,
    });
  }

  override async fetchFundingRateHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // Without a symbol the market is undefined, and then each entry must name its own.
    const request = { symbol: market?.id, ...this.rangeQuery(since, limit, params) };
    return this.parseFundingRateHistories(await this.fapiPublicGetV3FundingRate(request), market);
  }

  override parseFundingRateHistory(raw: Dict, market?: Market): FundingRateHistoryEntry {
    return this.withDatetimes({
      symbol: this.marketOf(raw, market, 'swap').symbol,
      fundingRate: this.safeNumber(raw, 'fundingRate'),
      timestamp: this.safeInteger(raw, 'fundingTime'),
      info: raw,
    });
  }

  /**
   * Uses the endpoint that fetchLedger() reads too, narrowed by `incomeType` to funding.
   */
  override async fetchFundingHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarketsAndSignIn();
    const market = this.marketOrNull(symbol);
    const request = {
      incomeType: 'FUNDING_FEE',
      symbol: market?.id,
      ...this.rangeQuery(since, limit, params),
    };
    return this.parseIncomes(await this.fapiPrivateGetV3Income(request), market, since, limit);
  }

  /**
   * The amount keeps its sign here, while parseLedgerEntry() splits it into a direction and an
   * absolute amount.
   */
  override parseIncome(raw: Dict, market?: Market): FundingHistoryEntry {
    return this.withDatetimes({
      id: this.safeString(raw, 'tranId'),
      symbol: this.marketOf(raw, market, 'swap').symbol,
      code: this.safeCurrencyCode(this.safeString(raw, 'asset')),
      amount: this.safeNumber(raw, 'income'),
      timestamp: this.safeInteger(raw, 'time'),
      info: raw,
    });
  }
}
