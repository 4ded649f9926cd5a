/*
 * Borrows and repays on cross and isolated margin, and reads borrowing rates, charged interest and
 * liquidations. The four loan methods meet in `changeLoan`, which takes endpoint and amount field
 * from a table. The two histories meet in `fetchMarginHistory`, which settles the margin mode and
 * thereby the endpoint, while their callers do the paging, parsing and filtering. Records are
 * matched with spot markets, because margin loans here serve spot trading.
 */
import { NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  BorrowInterest,
  BorrowRate,
  Currency,
  Dict,
  Int,
  IsolatedBorrowRate,
  Liquidation,
  MarginLoan,
  Market,
  Str,
} from '../../base/records.ts';
import { DAY_MS } from './core.ts';
import { BitgetPositions } from './positions.ts';

/** The endpoint of each operation, and its field for the amount. */
const loanMethods = {
  borrowCrossMargin: ['privateMarginPostV2MarginCrossedAccountBorrow', 'borrowAmount'],
  borrowIsolatedMargin: ['privateMarginPostV2MarginIsolatedAccountBorrow', 'borrowAmount'],
  repayCrossMargin: ['privateMarginPostV2MarginCrossedAccountRepay', 'repayAmount'],
  repayIsolatedMargin: ['privateMarginPostV2MarginIsolatedAccountRepay', 'repayAmount'],
} as const;

/**
 * Looked up by operation and then by margin mode, so a new history needs an endpoint for both
 * modes.
 */
const historyMethods = {
  fetchMyLiquidations: {
    cross: 'privateMarginGetV2MarginCrossedLiquidationHistory',
    isolated: 'privateMarginGetV2MarginIsolatedLiquidationHistory',
  },
  fetchBorrowInterest: {
    cross: 'privateMarginGetV2MarginCrossedInterestHistory',
    isolated: 'privateMarginGetV2MarginIsolatedInterestHistory',
  },
} as const;

/** Loans for spot trading on margin, their interest and their liquidations. */
export class BitgetMargin extends BitgetPositions {
  /**
   * Passes no symbol, since a cross loan belongs to the whole account and not to one market.
   */
  override async borrowCrossMargin(code: string, amount: number, params: Dict = {}) {
    return this.changeLoan('borrowCrossMargin', undefined, code, amount, params);
  }

  override async repayCrossMargin(code: string, amount: number, params: Dict = {}) {
    return this.changeLoan('repayCrossMargin', undefined, code, amount, params);
  }

  override async borrowIsolatedMargin(symbol: string, code: string, amount: number, params: Dict = {}) {
    // `changeLoan` accepts an undefined symbol because cross loans have none, so the check for
    // isolated margin has to be made here.
    this.checkRequiredArgument('borrowIsolatedMargin', symbol, 'symbol');
    return this.changeLoan('borrowIsolatedMargin', symbol, code, amount, params);
  }

  override async repayIsolatedMargin(symbol: string, code: string, amount: number, params: Dict = {}) {
    this.checkRequiredArgument('repayIsolatedMargin', symbol, 'symbol');
    return this.changeLoan('repayIsolatedMargin', symbol, code, amount, params);
  }

  private async changeLoan(
    operation: keyof typeof loanMethods,
    symbol: Str,
    code: string,
    amount: number,
    params: Dict,
  ) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const currency = this.currency(code);
    // Borrowing and repaying name the amount differently, hence a computed key in the request
    // below.
    const [method, amountField] = loanMethods[operation];
    const request = {
      coin: currency.id,
      [amountField]: this.currencyToPrecision(code, amount),
      symbol: market?.id,
    };
    // The request's currency and market go along as fallbacks for an answer that does not name
    // them.
    const loan = this.parseMarginLoan(
      this.firstOf(await this[method]({ ...request, ...params })),
      currency,
      market,
    );
    // The id of the loan or repayment is the evidence that the exchange accepted the request, so
    // it is checked before the loan is returned.
    this.requireProof(operation, loan.id);
    return loan;
  }

  /**
   * One parser for both directions: the id is `loanId` or `repayId`, and the amount follows the
   * same pattern. No time is read from the answer, so the timestamp stays undefined.
   */
  parseMarginLoan(raw: Dict, currency?: Currency, market?: Market): MarginLoan {
    return this.withDatetimes({
      id: this.safeString2(raw, 'loanId', 'repayId'),
      currency: this.safeCurrencyCode(this.safeString(raw, 'coin'), currency),
      amount: this.safeNumber2(raw, 'borrowAmount', 'repayAmount'),
      symbol: this.marketOfRecord(raw, market, 'spot').symbol,
      timestamp: undefined,
      info: raw,
    });
  }

  /** Those of cross margin, or with `marginMode` "isolated" those of the symbol. */
  override async fetchMyLiquidations(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // Each page continues from the `minId` of the one before, sent as `idLessThan`.
    if (this.wantsPages('fetchMyLiquidations', params)) {
      return this.fetchPaginatedCallCursor(
        'fetchMyLiquidations',
        symbol,
        since,
        limit,
        params,
        'minId',
        'idLessThan',
      );
    }
    const market = this.marketOrNull(symbol);
    const [type, rest] = this.handleMarketTypeAndParams('fetchMyLiquidations', market, params);
    // A contract symbol or another market type is turned away here, before the margin endpoints
    // are asked.
    if (type !== 'spot')
      throw new NotSupported(`${this.id} fetchMyLiquidations() supports spot margin markets only`);
    // No start is set at this point; `fetchMarginHistory` derives it from `since`.
    const [request, query] = this.handleUntilOption('endTime', { limit }, rest);
    const records = await this.fetchMarginHistory('fetchMyLiquidations', market, since, {
      ...request,
      ...query,
    });
    // The limit is applied once more to the parsed records, together with the start that the
    // caller gave.
    return this.parseLiquidations(records, market, this.startOfCaller(params, since), limit);
  }

  /**
   * The value is the fee plus the debt: a fee of 2 and a debt of 98 give 100. The fee is read
   * under both spellings, and the time is that at which the liquidation ended.
   */
  override parseLiquidation(raw: Dict, market?: Market): Liquidation {
    const liquidation = {
      info: raw,
      symbol: this.marketOfRecord(raw, market, 'spot').symbol,
      quoteValue: Precise.stringAdd(
        this.safeString2(raw, 'LiqFee', 'liqFee'),
        this.safeString(raw, 'totalDebt'),
      ),
      timestamp: this.safeInteger(raw, 'liqEndTime'),
    };
    return this.safeLiquidation(liquidation);
  }

  /** That of cross margin, or with `marginMode` "isolated" that of the symbol. */
  override async fetchBorrowInterest(code?: Str, symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    if (this.wantsPages('fetchBorrowInterest', params)) {
      // The pager has room for one subject, which is the currency code here, so the symbol travels
      // inside the parameters.
      const query = { ...params, symbol };
      return this.fetchPaginatedCallCursor(
        'fetchBorrowInterest',
        code,
        since,
        limit,
        query,
        'minId',
        'idLessThan',
      );
    }
    const market = this.marketOrNull(symbol);
    const currency = this.currencyOrNull(code);
    const [request, query] = this.handleUntilOption('endTime', { coin: currency?.id, limit }, params);
    const records = await this.fetchMarginHistory('fetchBorrowInterest', market, since, {
      ...request,
      ...query,
    });
    // Filtered again after parsing, by unified code, so the result keeps to the caller's currency,
    // start and limit whatever the list contained.
    return this.filterByCurrencySinceLimit(
      this.parseBorrowInterests(records, market),
      currency?.code,
      since,
      limit,
    );
  }

  /**
   * A record that names a symbol counts as isolated and one without as cross. The rate is the
   * daily one.
   */
  override parseBorrowInterest(raw: Dict, market?: Market): BorrowInterest {
    return this.withDatetimes({
      info: raw,
      symbol: this.marketOfRecord(raw, market, 'spot').symbol,
      currency: this.safeCurrencyCode(this.safeString(raw, 'interestCoin')),
      interest: this.safeNumber(raw, 'interestAmount'),
      interestRate: this.safeNumber(raw, 'dailyInterestRate'),
      marginMode: raw.symbol ? 'isolated' : 'cross',
      timestamp: this.safeInteger(raw, 'cTime'),
    });
  }

  private async fetchMarginHistory(
    operation: keyof typeof historyMethods,
    market: Market | undefined,
    since: Int,
    params: Dict,
  ) {
    // Without a margin mode the history is that of cross margin.
    const [marginMode, query] = this.handleMarginModeAndParams(operation, params, 'cross');
    const isIsolated = marginMode === 'isolated';
    // Isolated history belongs to one market, so a call without a symbol stops here and not at the
    // exchange.
    if (isIsolated) this.checkRequiredArgument(operation, market, 'symbol');
    // On cross margin the symbol is left undefined even when the caller gave one. Any mode other
    // than "isolated" uses the cross endpoint, and a `startTime` in the parameters wins over the
    // derived one.
    const response = await this[historyMethods[operation][isIsolated ? 'isolated' : 'cross']]({
      symbol: isIsolated ? market?.id : undefined,
      startTime: this.startOf(since, query),
      ...query,
    });
    return this.listOf(response, 'resultList');
  }

  override async fetchIsolatedBorrowRate(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.privateMarginGetV2MarginIsolatedInterestRateAndLimit({
      symbol: market.id,
      ...params,
    });
    // The time stands on the answer as a whole and not on the rate, so it is copied into the
    // record for the parser to find.
    return this.parseIsolatedBorrowRate(
      { ...this.firstOf(response), timestamp: response.requestTime },
      market,
    );
  }

  /**
   * Base and quote coin have separate rates; both are per day, which is what `period` states in
   * milliseconds.
   */
  override parseIsolatedBorrowRate(raw: Dict, market?: Market): IsolatedBorrowRate {
    return this.withDatetimes({
      symbol: this.marketOfRecord(raw, market, 'spot').symbol,
      base: this.safeCurrencyCode(this.safeString(raw, 'baseCoin')),
      baseRate: this.safeNumber(raw, 'baseDailyInterestRate'),
      quote: this.safeCurrencyCode(this.safeString(raw, 'quoteCoin')),
      quoteRate: this.safeNumber(raw, 'quoteDailyInterestRate'),
      period: DAY_MS,
      timestamp: this.safeInteger(raw, 'timestamp'),
      info: raw,
    });
  }

  override async fetchCrossBorrowRate(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currency(code);
    // The classic account is the default; `uta` in the parameters or in the options of this method
    // switches to the unified one.
    const [isUta, query] = this.handleOptionAndParams(params, 'fetchCrossBorrowRate', 'uta', false);
    // The unified endpoint is public, whereas the classic one is private and so needs credentials.
    const method = isUta
      ? 'publicUtaGetV3MarketMarginLoans'
      : 'privateMarginGetV2MarginCrossedInterestRateAndLimit';
    const response = await this[method]({ coin: currency.id, ...query });
    return this.parseBorrowRate({ ...this.firstOf(response), timestamp: response.requestTime }, currency);
  }

  /**
   * The two endpoints name the daily rate differently: `dailyInterestRate` is tried first, then
   * `dailyInterest`.
   */
  override parseBorrowRate(raw: Dict, currency?: Currency): BorrowRate {
    return this.withDatetimes({
      currency: this.safeCurrencyCode(this.safeString(raw, 'coin'), currency),
      rate: this.safeNumber2(raw, 'dailyInterestRate', 'dailyInterest'),
      period: DAY_MS,
      timestamp: this.safeInteger(raw, 'timestamp'),
      info: raw,
    });
  }
}
