/*
 * Fetches borrow rates and accrued interest for Binance margin, and takes out or repays loans on
 * cross and isolated margin. The fetching methods load the markets, turn codes and symbols into
 * exchange ids, call an endpoint and hand the raw records to the parse methods. The borrowing and
 * repaying methods choose an endpoint and its flags, then leave the rest to `postLoan`, which
 * sends the request, parses the answer and demands a sign of success. In the requests the caller's
 * params are spread last, so they override computed fields of the same name.
 */
import { BadRequest } from '../../base/errors.ts';
import type {
  BorrowInterest,
  BorrowRate,
  Currency,
  Dict,
  Int,
  IsolatedBorrowRate,
  MarginLoan,
  Market,
  Str,
} from '../../base/records.ts';
import { BinanceConversions } from './conversions.ts';
import type { EndpointName } from './core.ts';

/** Rates are daily. */
const DAY = 86_400_000;
/**
 * Also the count that is used when no limit is given.
 */
const MOST_RATES = 93;
/**
 * Caps the range computed from `since`: the default of 93 daily rates would otherwise reach beyond
 * it.
 */
const LONGEST_RANGE_MS = 30 * DAY;

/** Borrowing on cross and isolated margin. */
export class BinanceMargin extends BinanceConversions {
  /**
   * The limit is not sent as such: it sets the end of the range and goes to the parser as the
   * count. Without `since` no end is computed either.
   */
  override async fetchBorrowRateHistory(code: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const count = limit ?? MOST_RATES;
    if (count > MOST_RATES) {
      throw new BadRequest(`${this.id} fetchBorrowRateHistory() limit parameter cannot exceed ${MOST_RATES}`);
    }
    const currency = this.currency(code);
    // One millisecond less keeps out the rate that falls exactly on the end. A limit of 7 gives
    // 604,799,999 ms, while the default of 93 is held to 2,591,999,999 ms, just under 30 days.
    const range = Math.min(count * DAY, LONGEST_RANGE_MS) - 1;
    // Only a part of a longer history ends earlier.
    const isPart = this.isPartOfHistory(params);
    // A missing `until` becomes Infinity and so drops out of the minimum below, where the current
    // time also caps the end.
    const [until = Infinity, query] = isPart ? this.handleParamInteger(params, 'until') : [undefined, params];
    const response = await this.sapiGetMarginInterestRateHistory({
      asset: currency.id,
      startTime: since,
      endTime: since === undefined ? undefined : Math.min(since + range, until, this.milliseconds()),
      ...query,
    });
    return this.parseBorrowRateHistory(response, currency.code, since, count);
  }

  /**
   * Asks the history endpoint without times and reads a single record. The parser gets no currency
   * here, so the code comes from the record's own `asset`.
   */
  override async fetchCrossBorrowRate(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.sapiGetMarginInterestRateHistory({
      asset: this.currency(code).id,
      ...params,
    });
    return this.parseBorrowRate(this.recordOf(response));
  }

  /**
   * `period` tells the caller what span `rate` is for, so the two must change together.
   */
  override parseBorrowRate(raw: Dict, currency?: Currency): BorrowRate {
    return this.withDatetimes({
      currency: this.safeCurrencyCode(this.safeString(raw, 'asset'), currency),
      rate: this.safeNumber(raw, 'dailyInterestRate'),
      period: DAY,
      timestamp: this.safeInteger(raw, 'timestamp'),
      info: raw,
    });
  }

  /**
   * The symbol is spread after the params and wins over one given there. The result is then looked
   * up under the very string that was passed in.
   */
  override async fetchIsolatedBorrowRate(symbol: string, params: Dict = {}): Promise<IsolatedBorrowRate> {
    this.checkRequiredArgument('fetchIsolatedBorrowRate', symbol, 'symbol');
    return this.safeValue(await this.fetchIsolatedBorrowRates({ ...params, symbol }), symbol);
  }

  override async fetchIsolatedBorrowRates(params: Dict = {}) {
    await this.loadMarkets();
    // The symbol is taken out of the params, since spreading it into the request would overwrite
    // the exchange id.
    const { symbol, ...query } = params;
    const response = await this.sapiGetMarginIsolatedMarginData({
      symbol: this.marketOrNull(symbol)?.id,
      ...query,
    });
    return this.parseIsolatedBorrowRates(response);
  }

  override parseIsolatedBorrowRate(raw: Dict, market?: Market): IsolatedBorrowRate {
    // The two sides are told apart by position alone: base first, quote second. An empty list
    // leaves both undefined.
    const [base, quote] = this.safeList(raw, 'data', []);
    return this.withDatetimes({
      info: raw,
      symbol: this.marketOf(raw, market, 'spot').symbol,
      base: this.safeString(base, 'coin'),
      baseRate: this.safeNumber(base, 'dailyInterest'),
      quote: this.safeString(quote, 'coin'),
      quoteRate: this.safeNumber(quote, 'dailyInterest'),
      period: DAY,
      timestamp: undefined,
    });
  }

  /** With a symbol, that of its isolated account; portfolio margin has none. */
  override async fetchBorrowInterest(code?: Str, symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const [isPortfolio, others] = this.handlePortfolioMargin('fetchBorrowInterest', params);
    const currency = this.currencyOrNull(code);
    // Portfolio margin drops the symbol here, which keeps `isolatedSymbol` undefined and stops the
    // parser from getting a market.
    const market = isPortfolio ? undefined : this.marketOrNull(symbol);
    const terms = { asset: currency?.id, startTime: since, size: limit, isolatedSymbol: market?.id };
    const [request, query] = this.handleUntilOption('endTime', terms, others);
    const endpoint = isPortfolio ? 'papiGetMarginMarginInterestHistory' : 'sapiGetMarginInterestHistory';
    const rows = this.safeList(await this[endpoint]({ ...request, ...query }), 'rows');
    return this.filterByCurrencySinceLimit(
      this.parseBorrowInterests(rows, market),
      currency?.code,
      since,
      limit,
    );
  }

  override parseBorrowInterest(raw: Dict, market?: Market): BorrowInterest {
    // This one field decides both the mode and the symbol: a row without it is cross margin and
    // has no symbol. The id is looked up as spot because a contract may share it.
    const marketId = this.safeText(raw, 'isolatedSymbol');
    return this.withDatetimes({
      info: raw,
      symbol: marketId && this.safeSymbol(marketId, market, undefined, 'spot'),
      marginMode: marketId ? 'isolated' : 'cross',
      currency: this.safeCurrencyCode(this.safeString(raw, 'asset')),
      interest: this.safeNumber(raw, 'interest'),
      interestRate: this.safeNumber(raw, 'interestRate'),
      amountBorrowed: this.safeNumber(raw, 'principal'),
      timestamp: this.safeInteger(raw, 'interestAccuredTime'),
    });
  }

  override async borrowCrossMargin(code: string, amount: number, params: Dict = {}) {
    const [isPortfolio, query] = this.handlePortfolioMargin('borrowCrossMargin', params);
    if (isPortfolio) return this.postLoan('borrowCrossMargin', 'papiPostMarginLoan', code, amount, query);
    // One endpoint serves borrowing and repaying, cross and isolated, so these flags alone make
    // the request a cross loan. The portfolio endpoint above is sent neither.
    const fields = { isIsolated: 'FALSE', type: 'BORROW', ...query };
    return this.postLoan('borrowCrossMargin', 'sapiPostMarginBorrowRepay', code, amount, fields);
  }

  /** Under portfolio margin the setting `repayCrossMarginMethod` may choose "papiPostMarginRepayDebt". */
  override async repayCrossMargin(code: string, amount: number, params: Dict = {}) {
    const operation = 'repayCrossMargin';
    const [isPortfolio, others] = this.handlePortfolioMargin(operation, params);
    const [method, query] = this.handleOptionAndParams2(
      others,
      operation,
      'repayCrossMarginMethod',
      'method',
    );
    if (isPortfolio) {
      // Any other value of the setting, or none, falls back to the usual repayment endpoint.
      const endpoint = method === 'papiPostMarginRepayDebt' ? method : 'papiPostRepayLoan';
      return this.postLoan(operation, endpoint, code, amount, query);
    }
    const fields = { isIsolated: 'FALSE', type: 'REPAY', ...query };
    return this.postLoan(operation, 'sapiPostMarginBorrowRepay', code, amount, fields);
  }

  override async borrowIsolatedMargin(symbol: string, code: string, amount: number, params: Dict = {}) {
    // The markets must be loaded before `marketId` can resolve the symbol, so this cannot be left
    // to `postLoan`.
    await this.loadMarkets();
    const fields = { symbol: this.marketId(symbol), isIsolated: 'TRUE', type: 'BORROW', ...params };
    return this.postLoan('borrowIsolatedMargin', 'sapiPostMarginBorrowRepay', code, amount, fields);
  }

  override async repayIsolatedMargin(symbol: string, code: string, amount: number, params: Dict = {}) {
    await this.loadMarkets();
    const fields = { symbol: this.marketId(symbol), isIsolated: 'TRUE', type: 'REPAY', ...params };
    return this.postLoan('repayIsolatedMargin', 'sapiPostMarginBorrowRepay', code, amount, fields);
  }

  /**
   * Shared end of all borrowing and repaying. `operation` names the public method for the proof
   * check, and `fields` holds what differs between the endpoints.
   */
  private async postLoan(
    operation: string,
    endpoint: EndpointName,
    code: string,
    amount: number,
    fields: Dict,
  ): Promise<MarginLoan> {
    await this.loadMarkets();
    const currency = this.currency(code);
    const request = { asset: currency.id, amount: this.currencyToPrecision(currency.code, amount) };
    // `fields` comes last, so an `asset` or `amount` in the caller's params replaces the computed
    // one.
    const response = this.recordOf(await this[endpoint]({ ...request, ...fields }));
    const loan = this.parseMarginLoan(response, currency);
    // The repayment of a debt gets no id, but tells when it was made.
    this.requireProof(operation, loan.id ?? (response.success === true || loan.timestamp !== undefined));
    return loan;
  }

  /**
   * The time read from `updateTime` matters to `postLoan`, which accepts it as proof when there is
   * no `tranId`. The symbol stays undefined for isolated loans too.
   */
  parseMarginLoan(raw: Dict, currency?: Currency): MarginLoan {
    return this.withDatetimes({
      id: this.safeString(raw, 'tranId'),
      currency: this.safeCurrencyCode(this.safeString(raw, 'asset'), currency),
      amount: this.safeNumber(raw, 'amount'),
      symbol: undefined,
      timestamp: this.safeInteger(raw, 'updateTime'),
      info: raw,
    });
  }
}
