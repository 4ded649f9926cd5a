/*
 * Borrows and repays on isolated margin, and reads the hourly borrow rates and the interest
 * records. Both loan methods run through changeLoan, which picks the endpoint from a table by the
 * method's name. Rates come from the list of margin pairs, where base and quote coin have a rate
 * each. Parsers get the resolved market or currency when the caller knows it.
 */
import type {
  BorrowInterest,
  Currency,
  Dict,
  Int,
  IsolatedBorrowRate,
  MarginLoan,
  Market,
  Str,
} from '../../base/records.ts';
import { BitmartFunds } from './funds.ts';

const HOUR_MS = 3_600_000;

/**
 * The keys are the public method names, which also serve in the error of requireProof. Declaring
 * the table constant keeps the endpoint names as literal types, so that indexing `this` with them
 * type checks.
 */
const loanEndpoints = {
  borrowIsolatedMargin: 'privatePostSpotV1MarginIsolatedBorrow',
  repayIsolatedMargin: 'privatePostSpotV1MarginIsolatedRepay',
} as const;

/** Loans on isolated margin. */
export class BitmartMargin extends BitmartFunds {
  override async borrowIsolatedMargin(symbol: string, code: string, amount: number, params: Dict = {}) {
    return this.changeLoan('borrowIsolatedMargin', symbol, code, amount, params);
  }

  override async repayIsolatedMargin(symbol: string, code: string, amount: number, params: Dict = {}) {
    return this.changeLoan('repayIsolatedMargin', symbol, code, amount, params);
  }

  private async changeLoan(
    methodName: keyof typeof loanEndpoints,
    symbol: string,
    code: string,
    amount: number,
    params: Dict,
  ): Promise<MarginLoan> {
    await this.loadMarkets();
    const currency = this.currency(code);
    // The amount is rounded to the currency's precision for the request only; the returned loan
    // carries the number the caller gave.
    const request = {
      symbol: this.marketId(symbol),
      currency: currency.id,
      amount: this.currencyToPrecision(code, amount),
    };
    const response = await this[loanEndpoints[methodName]]({ ...request, ...params });
    const loan = this.parseMarginLoan(this.recordOf(response.data), currency);
    // A loan without an id in the answer is not accepted as done, so this check has to stay before
    // the return.
    this.requireProof(methodName, loan.id);
    // The parser sets neither amount nor symbol, so both are filled in from the arguments.
    return { ...loan, amount, symbol };
  }

  parseMarginLoan(raw: Dict, currency?: Currency): MarginLoan {
    // One parser serves both directions: a borrowing has `borrow_id`, a repayment `repay_id`. The
    // currency comes from the argument, not from the record.
    return { info: raw, id: this.safeString2(raw, 'borrow_id', 'repay_id'), currency: currency?.code };
  }

  override async fetchIsolatedBorrowRate(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.privateGetSpotV1MarginIsolatedPairs({ symbol: market.id, ...params });
    // The endpoint answers with a list even for one symbol, so a single record is taken out of it
    // before parsing.
    return this.parseIsolatedBorrowRate(this.recordOf(this.safeList(response.data, 'symbols')), market);
  }

  override async fetchIsolatedBorrowRates(params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.privateGetSpotV1MarginIsolatedPairs(params);
    return this.parseIsolatedBorrowRates(this.safeRecords(response.data, 'symbols'));
  }

  /**
   * The two coins of a pair are nested records with their own rates. `period` must stay one hour
   * as long as the rates are read from `hourly_interest`.
   */
  override parseIsolatedBorrowRate(raw: Dict, market?: Market): IsolatedBorrowRate {
    return {
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      base: this.safeCurrencyCode(this.safeString(raw.base, 'currency')),
      baseRate: this.safeNumber(raw.base, 'hourly_interest'),
      quote: this.safeCurrencyCode(this.safeString(raw.quote, 'currency')),
      quoteRate: this.safeNumber(raw.quote, 'hourly_interest'),
      period: HOUR_MS,
    };
  }

  override async fetchBorrowInterest(code?: Str, symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchBorrowInterest', symbol);
    // The currency code is not sent but filtered below, after the exchange has already cut the
    // records to `N`. With a limit of 10 and a code given, fewer than 10 entries may therefore
    // return although more exist.
    const request = { symbol: market.id, N: limit, start_time: since };
    const response = await this.privateGetSpotV1MarginIsolatedBorrowRecord({ ...request, ...params });
    const interests = this.parseBorrowInterests(this.safeRecords(response.data, 'records'), market);
    return this.filterByCurrencySinceLimit(interests, code, since, limit);
  }

  /**
   * `create_time` goes through safeTimestamp, not safeInteger, so its unit is converted; changing
   * the reader would shift the times that `since` is compared with.
   */
  override parseBorrowInterest(raw: Dict, market?: Market): BorrowInterest {
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      currency: this.safeCurrencyCode(this.safeString(raw, 'currency')),
      interest: this.safeNumber(raw, 'interest_amount'),
      interestRate: this.safeNumber(raw, 'hourly_interest'),
      amountBorrowed: this.safeNumber(raw, 'borrow_amount'),
      marginMode: 'isolated',
      timestamp: this.safeTimestamp(raw, 'create_time'),
    });
  }
}
