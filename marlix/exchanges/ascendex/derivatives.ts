/*
 * Reads funding rates, open interest and the user's funding payments on perpetuals. Rates and open
 * interest come from one public answer that lists the contracts, and two parsers take different
 * fields from it. Payments are private: they need the account group, and can be fetched page by
 * page.
 */
import type {
  Dict,
  FundingHistoryEntry,
  FundingRate,
  Int,
  Market,
  OpenInterest,
  Str,
  Strings,
} from '../../base/records.ts';
import { AscendexPositions } from './positions.ts';

/** Funding and open interest. */
export class AscendexDerivatives extends AscendexPositions {
  override async fetchFundingRates(symbols?: Strings, params: Dict = {}) {
    // The order of the arguments matters: the first loads the markets, and only then can the
    // second turn `symbols` into unified ones.
    return this.parseFundingRates(await this.fetchPricing(params), this.marketSymbols(symbols));
  }

  override async fetchOpenInterests(symbols?: Strings, params: Dict = {}) {
    return this.parseOpenInterests(await this.fetchPricing(params), this.marketSymbols(symbols));
  }

  private async fetchPricing(params: Dict): Promise<Dict[]> {
    await this.loadMarkets();
    // `params` go to the exchange as they are; choosing among the symbols is left to the parsers'
    // callers.
    return this.safeRecords(this.dataOf(await this.v2PublicGetFuturesPricingData(params)), 'contracts');
  }

  override parseFundingRate(raw: Dict, market?: Market): FundingRate {
    return this.withDatetimes({
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      timestamp: this.safeInteger(raw, 'time'),
      fundingRate: this.safeNumber(raw, 'fundingRate'),
      fundingTimestamp: this.safeInteger(raw, 'nextFundingTime'),
      markPrice: this.safeNumber(raw, 'markPrice'),
      indexPrice: this.safeNumber(raw, 'indexPrice'),
      interestRate: this.parseNumber('0'),
      info: raw,
    });
  }

  override parseOpenInterest(raw: Dict, market?: Market): OpenInterest {
    // The exchange gives an amount in the base currency and no value in the quote currency, so the
    // one number fills both volume and amount.
    const amount = this.safeString(raw, 'openInterest');
    const interest = {
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market, undefined, 'swap'),
      timestamp: this.safeInteger(raw, 'time'),
      baseVolume: amount,
      openInterestAmount: amount,
      info: raw,
    };
    return this.safeOpenInterest(interest, market);
  }

  /** The newest payments; `since` only cuts them. Reads `params.paginate`. */
  override async fetchFundingHistory(
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<FundingHistoryEntry[]> {
    // The group is loaded even when pages are wanted, so the calls for single pages find it ready.
    const group = await this.loadGroup();
    if (this.wantsPages('fetchFundingHistory', params)) {
      // Pages are counted up through the field `page`, with 25 payments to each.
      return this.fetchPaginatedCallIncremental(
        'fetchFundingHistory',
        symbol,
        since,
        limit,
        params,
        'page',
        25,
      );
    }
    const market = this.marketOrNull(symbol);
    // `since` is not sent, so payments older than the newest page are missed unless pages are
    // asked for. Without a symbol the payments of all markets are requested.
    const request = { ...group, symbol: market?.id, pageSize: limit, ...params };
    const response = await this.v2PrivateAccountGroupGetFuturesFundingPayments(request);
    return this.parseIncomes(this.safeList(this.dataOf(response), 'data'), market, since, limit);
  }

  override parseIncome(raw: Dict, market?: Market): FundingHistoryEntry {
    // Payments carry no id, so two of them can be told apart only by symbol, time and amount. The
    // currency follows from the field `paymentInUSDT`.
    return this.withDatetimes({
      id: undefined,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market, '-', 'swap'),
      code: 'USDT',
      amount: this.safeNumber(raw, 'paymentInUSDT'),
      timestamp: this.safeInteger(raw, 'timestamp'),
      info: raw,
    });
  }
}
