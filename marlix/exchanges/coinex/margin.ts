/*
 * Reads the loan terms and loans of isolated spot margin accounts, and borrows and repays in them.
 * Leverage and borrow rate come from one endpoint: a private helper checks the arguments, asks for
 * the terms and returns the record with its market, and each public method parses that record in
 * its own way. Borrowing and repaying send the amount at the currency's precision and demand proof
 * of success before they return a loan. The parsers resolve market ids as spot through a shared
 * helper.
 */
import { ArgumentsRequired } from '../../base/errors.ts';
import type {
  BorrowInterest,
  Currency,
  Dict,
  Int,
  IsolatedBorrowRate,
  Leverage,
  MarginLoan,
  Market,
  Str,
} from '../../base/records.ts';
import { CoinexFunds } from './funds.ts';

/**
 * 24 × 60 × 60 × 1000 milliseconds, the span that a daily interest rate covers.
 */
const DAY_MS = 86_400_000;

/** Loans on spot markets, each of which has an isolated account. */
export class CoinexMargin extends CoinexFunds {
  /** The leverage of a spot margin market. Needs the parameter `code`, one of the market's two currencies. */
  override async fetchLeverage(symbol: string, params: Dict = {}) {
    const [raw, market] = await this.fetchLoanTerms('fetchLeverage', symbol, params);
    return this.parseLeverage(raw, market);
  }

  override async fetchIsolatedBorrowRate(symbol: string, params: Dict = {}) {
    const [raw, market] = await this.fetchLoanTerms('fetchIsolatedBorrowRate', symbol, params);
    return this.parseIsolatedBorrowRate(raw, market);
  }

  /**
   * The method name serves the error text alone. `code` is taken out of the parameters because the
   * request carries it as `ccy`; the rest is spread last, so a caller's own `market` or `ccy`
   * wins.
   */
  private async fetchLoanTerms(methodName: string, symbol: string, params: Dict): Promise<[Dict, Market]> {
    await this.loadMarkets();
    const { code, ...query } = params;
    // An empty code is refused like a missing one, before any request for terms goes out.
    if (!code) throw new ArgumentsRequired(`${this.id} ${methodName}() requires a code parameter`);
    const market = this.market(symbol);
    const request = { market: market.id, ccy: this.currency(code).id, ...query };
    const response = await this.v2PrivateGetAssetsMarginInterestLimit(request);
    return [this.recordOf(response.data), market];
  }

  /**
   * The record holds one leverage, which is told for long and short alike.
   */
  override parseLeverage(raw: Dict, market?: Market): Leverage {
    const leverage = this.safeInteger(raw, 'leverage');
    return {
      info: raw,
      symbol: this.spotMarketOf(raw, market).symbol,
      marginMode: 'isolated',
      longLeverage: leverage,
      shortLeverage: leverage,
    };
  }

  /**
   * A record tells the rate of one currency, so the other side stays undefined: on BTC/USDT with
   * `ccy` USDT, `quoteRate` is set and `baseRate` is not. The comparison uses the exchange's ids,
   * since `raw.ccy` is not a unified code.
   */
  override parseIsolatedBorrowRate(raw: Dict, market?: Market): IsolatedBorrowRate {
    const { symbol, base, quote, baseId, quoteId } = this.spotMarketOf(raw, market);
    const rate = this.safeNumber(raw, 'daily_interest_rate');
    return this.withDatetimes({
      info: raw,
      symbol,
      base,
      baseRate: raw.ccy === baseId ? rate : undefined,
      quote,
      quoteRate: raw.ccy === quoteId ? rate : undefined,
      period: DAY_MS,
      timestamp: undefined,
    });
  }

  override async fetchBorrowInterest(code?: Str, symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const response = await this.v2PrivateGetAssetsMarginBorrowHistory({
      market: market?.id,
      limit: this.pageLength(limit, params),
      ...params,
    });
    // `code` and `since` are not part of the request built above; they are applied to the page
    // that came back. The result can therefore be shorter than `limit`: if 10 loans arrive and 4
    // are in the wanted currency, 4 remain.
    return this.filterByCurrencySinceLimit(
      this.parseBorrowInterests(response.data, market),
      code,
      since,
      this.limitOfAnswer('fetchBorrowInterest', params, limit),
    );
  }

  override parseBorrowInterest(raw: Dict, market?: Market): BorrowInterest {
    return this.withDatetimes({
      info: raw,
      symbol: this.spotMarketOf(raw, market).symbol,
      currency: this.safeCurrencyCode(this.safeString(raw, 'ccy')),
      interest: this.safeNumber(raw, 'to_repaied_amount'),
      interestRate: this.safeNumber(raw, 'daily_interest_rate'),
      amountBorrowed: this.safeNumber(raw, 'borrow_amount'),
      marginMode: 'isolated',
      timestamp: this.safeInteger(raw, 'expired_at'),
    });
  }

  override async borrowIsolatedMargin(
    symbol: string,
    code: string,
    amount: number,
    params: Dict = {},
  ): Promise<MarginLoan> {
    await this.loadMarkets();
    const currency = this.currency(code);
    const [isAutoRenew, query] = this.handleParamBool2(params, 'isAutoRenew', 'is_auto_renew', false);
    const response = await this.v2PrivatePostAssetsMarginBorrow({
      market: this.marketId(symbol),
      ccy: currency.id,
      borrow_amount: this.currencyToPrecision(code, amount),
      is_auto_renew: isAutoRenew,
      ...query,
    });
    const loan = this.parseMarginLoan(this.recordOf(response.data), currency);
    // A loan without an id does not count as borrowed.
    this.requireProof('borrowIsolatedMargin', loan.id);
    // The caller's amount and symbol replace the parsed ones, so the loan tells the amount as
    // asked for, not as rounded for the request.
    return { ...loan, amount, symbol };
  }

  override async repayIsolatedMargin(
    symbol: string,
    code: string,
    amount: number,
    params: Dict = {},
  ): Promise<MarginLoan> {
    await this.loadMarkets();
    const currency = this.currency(code);
    const response = await this.v2PrivatePostAssetsMarginRepay({
      market: this.marketId(symbol),
      ccy: currency.id,
      amount: this.currencyToPrecision(code, amount),
      ...params,
    });
    // Here the answer's success code is the proof, not a loan id, so the id of the returned loan
    // can be undefined.
    this.requireProof('repayIsolatedMargin', this.hasSuccessCode(response));
    return { ...this.parseMarginLoan(this.recordOf(response.data), currency), amount, symbol };
  }

  parseMarginLoan(raw: Dict, currency?: Currency): MarginLoan {
    return this.withDatetimes({
      info: raw,
      id: this.safeString(raw, 'borrow_id'),
      currency: this.safeCurrencyCode(this.safeString(raw, 'ccy'), currency),
      amount: this.safeNumber(raw, 'borrow_amount'),
      symbol: this.spotMarketOf(raw).symbol,
      timestamp: this.safeInteger(raw, 'expired_at'),
    });
  }

  /**
   * The type has to be fixed as spot: a swap can bear the same id, and the id alone would not tell
   * which of the two is meant.
   */
  private spotMarketOf(raw: Dict, market?: Market): Market {
    return this.safeMarket(this.safeString(raw, 'market'), market, undefined, 'spot');
  }
}
