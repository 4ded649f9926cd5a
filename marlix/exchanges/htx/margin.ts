/*
 * Reads what margin loans and funding cost, and borrows or repays on margin. Loan calls share
 * loanTerms for the request and confirmedLoan for the answer, so that a loan without an id is not
 * reported as made. Funding calls choose an endpoint by whether the market is linear or inverse,
 * because the two kinds differ in field names, paging and limits. The parse methods then bring the
 * answers to one form. Funding history can follow several pages by itself or leave that to the
 * caller, and the limit is applied at a different step in each case.
 */
import { NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  BorrowInterest,
  Currency,
  Dict,
  FundingHistoryEntry,
  FundingRate,
  FundingRateHistoryEntry,
  Int,
  IsolatedBorrowRate,
  MarginLoan,
  Market,
  Str,
  Strings,
} from '../../base/records.ts';
import { HtxFunds } from './funds.ts';

/**
 * The keys are the values familyOf returns, and fetchFundingHistory looks the endpoint up by them.
 */
const fundingHistoryEndpoints = {
  spot: 'contractPrivatePostApiV3ContractFinancialRecordExact',
  linear: 'contractPrivateGetV5AccountBills',
  inverseSwap: 'contractPrivatePostSwapApiV3SwapFinancialRecordExact',
  inverseFuture: 'contractPrivatePostApiV3ContractFinancialRecordExact',
} as const;

/** What borrowed money and open contracts cost: margin loans and funding. */
export class HtxMargin extends HtxFunds {
  override async fetchIsolatedBorrowRates(params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.spotPrivateGetV1MarginLoanInfo(params);
    return this.parseIsolatedBorrowRates(this.safeList(response, 'data', []));
  }

  override parseIsolatedBorrowRate(raw: Dict, market?: Market): IsolatedBorrowRate {
    // The place in the list tells base from quote: the first currency is the base. Reading them in
    // another order would give each coin the other's rate.
    const [base, quote] = this.safeList(raw, 'currencies', []);
    return {
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      base: this.safeCurrencyCode(this.safeString(base, 'currency')),
      baseRate: this.safeNumber(base, 'actual-rate'),
      quote: this.safeCurrencyCode(this.safeString(quote, 'currency')),
      quoteRate: this.safeNumber(quote, 'actual-rate'),
      period: 86_400_000,
      info: raw,
    };
  }

  /**
   * Isolated loans are asked for by market and cross loans by currency. Cross is assumed when the
   * caller names no margin mode.
   */
  override async fetchBorrowInterest(code?: Str, symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const [marginMode, query] = this.handleMarginModeAndParams('fetchBorrowInterest', params, 'cross');
    const market = this.marketOrNull(symbol);
    // The exchange takes a start date without a time of day, so the answer can hold entries from
    // earlier on the day of since.
    const request = {
      'start-date': since === undefined ? undefined : this.yyyymmdd(since),
      size: limit,
      ...query,
    };
    const response =
      marginMode === 'isolated'
        ? await this.privateGetMarginLoanOrders({ symbol: market?.id, ...request })
        : await this.privateGetCrossMarginLoanOrders({
            currency: code === undefined ? undefined : this.currency(code).id,
            ...request,
          });
    const interests = this.parseBorrowInterests(this.safeList(response, 'data', []), market);
    // Drops those earlier entries. For isolated margin this is also the only place where the
    // currency is applied, as that request does not name it.
    return this.filterByCurrencySinceLimit(interests, code, since, limit);
  }

  /**
   * A row with a symbol belongs to an isolated loan and one without to a cross loan; the margin
   * mode is read from that alone.
   */
  override parseBorrowInterest(raw: Dict, market?: Market): BorrowInterest {
    const marketId = this.safeString(raw, 'symbol');
    return this.withDatetimes({
      info: raw,
      symbol: marketId === undefined ? undefined : this.safeSymbol(marketId, market),
      currency: this.safeCurrencyCode(this.safeString(raw, 'currency')),
      interest: this.safeNumber(raw, 'interest-amount'),
      interestRate: this.safeNumber(raw, 'interest-rate'),
      amountBorrowed: this.safeNumber(raw, 'loan-amount'),
      marginMode: marketId === undefined ? 'cross' : 'isolated',
      timestamp: this.safeInteger(raw, 'accrued-at'),
    });
  }

  override async borrowIsolatedMargin(
    symbol: string,
    code: string,
    amount: number,
    params: Dict = {},
  ): Promise<MarginLoan> {
    await this.loadMarkets();
    const request = { ...this.loanTerms(code, amount), symbol: this.marketId(symbol) };
    const response = await this.privatePostMarginOrders({ ...request, ...params });
    // The answer to a loan is read for its id and time only, so amount and symbol are added from
    // the arguments. The amount is the one asked for, before rounding.
    return { ...this.confirmedLoan('borrowIsolatedMargin', response, code), amount, symbol };
  }

  override async borrowCrossMargin(code: string, amount: number, params: Dict = {}): Promise<MarginLoan> {
    await this.loadMarkets();
    const request = { ...this.loanTerms(code, amount), ...params };
    const response = await this.privatePostCrossMarginOrders(request);
    return { ...this.confirmedLoan('borrowCrossMargin', response, code), amount };
  }

  override async repayIsolatedMargin(
    symbol: string,
    code: string,
    amount: number,
    params: Dict = {},
  ): Promise<MarginLoan> {
    return { ...(await this.repay('isolated', symbol, code, amount, params)), symbol };
  }

  override async repayCrossMargin(code: string, amount: number, params: Dict = {}) {
    return this.repay('cross', undefined, code, amount, params);
  }

  /**
   * Both kinds of repayment go through one endpoint and differ in the account that pays, which is
   * found from the margin mode and, for isolated margin, the symbol.
   */
  private async repay(
    marginMode: string,
    symbol: Str,
    code: string,
    amount: number,
    params: Dict,
  ): Promise<MarginLoan> {
    await this.loadMarkets();
    const accountId = await this.fetchAccountIdByType('spot', marginMode, symbol, params);
    // Params come last, so an accountId given there replaces the one just found.
    const request = { ...this.loanTerms(code, amount), accountId, ...params };
    const response = await this.v2PrivatePostAccountRepayment(request);
    // The list may stand under either spelling, and its first entry is taken. An empty list gives
    // an empty record, which has no id to pass the check in confirmedLoan.
    const [raw = {}] = this.safeList2(response, 'Data', 'data', []);
    const methodName = marginMode === 'cross' ? 'repayCrossMargin' : 'repayIsolatedMargin';
    return { ...this.confirmedLoan(methodName, raw, code), amount };
  }

  /**
   * Parses the answer and demands an id before anything is returned. The method name serves to
   * tell the caller which call failed.
   */
  private confirmedLoan(methodName: string, raw: Dict, code: string): MarginLoan {
    const loan = this.parseMarginLoan(raw, this.currency(code));
    this.requireProof(methodName, loan.id);
    return loan;
  }

  private loanTerms(code: string, amount: number): Dict {
    const currency = this.currency(code);
    return {
      currency: currency.id,
      amount: this.currencyToPrecision(currency.code, amount),
    };
  }

  /**
   * Reads two shapes: a repayment is an entry with repayId and repayTime, while a new loan is a
   * whole answer with its id under data. The currency is taken from the argument, not from the
   * answer.
   */
  parseMarginLoan(raw: Dict, currency?: Currency): MarginLoan {
    return this.withDatetimes({
      id: this.safeString2(raw, 'repayId', 'data'),
      currency: currency?.code,
      timestamp: this.safeInteger(raw, 'repayTime'),
      info: raw,
    });
  }

  override async fetchFundingRate(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const request = { contract_code: market.id, ...params };
    let response: Dict;
    if (market.inverse) response = await this.contractPublicGetSwapApiV1SwapFundingRate(request);
    else if (market.linear) response = await this.contractPublicGetV5MarketFundingRate(request);
    else throw new NotSupported(`${this.id} fetchFundingRate() supports inverse and linear swaps only`);
    // The data may be one record or a list of them; of a list the first is used. An empty list or
    // missing data becomes an empty record, so the result still carries the market's symbol but no
    // rates.
    const { data } = response;
    return this.parseFundingRate((Array.isArray(data) ? data[0] : data) ?? {}, market);
  }

  /**
   * Only inverse contracts can be asked for in one batch. The default is linear, so a caller must
   * pass inverse symbols or a subType of inverse to get past the check.
   */
  override async fetchFundingRates(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const known = this.marketSymbols(symbols);
    const [given, query] = this.handleOptionAndParams(params, 'fetchFundingRates', 'subType', 'linear');
    const market = this.getMarketFromSymbols(known);
    // Given symbols outrank the subType from the params or options.
    const subType = market === undefined ? given : market.linear ? 'linear' : 'inverse';
    if (subType !== 'inverse') {
      throw new NotSupported(`${this.id} fetchFundingRates() not support this market type`);
    }
    const response = await this.contractPublicGetSwapApiV1SwapBatchFundingRate(query);
    // The request does not name the symbols, so the answer is narrowed down to them here.
    return this.parseFundingRates(this.safeList(response, 'data', []), known);
  }

  override parseFundingRate(raw: Dict, market?: Market): FundingRate {
    // The time between two payments is not read from a field but worked out: times that lie
    // 28,800,000 milliseconds apart mean an interval of eight hours.
    const interval = Precise.stringSub(
      this.safeString(raw, 'next_funding_time'),
      this.safeString(raw, 'funding_time'),
    );
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'contract_code'), market),
      fundingRate: this.safeNumber(raw, 'funding_rate'),
      fundingTimestamp: this.safeInteger(raw, 'funding_time'),
      nextFundingRate: this.safeNumber(raw, 'estimated_rate'),
      nextFundingTimestamp: this.safeInteger(raw, 'next_funding_time'),
      interval: this.parseFundingInterval(interval),
    });
  }

  override async fetchFundingRateHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    this.checkRequiredArgument('fetchFundingRateHistory', symbol, 'symbol');
    await this.loadMarkets();
    const market = this.market(symbol);
    const method = 'fetchFundingRateHistory';
    const [paginates, query] = this.handleOptionAndParams(params, method, 'paginate');
    if (paginates) {
      // Linear history is paged by time. Inverse history is paged by number: the helper reads
      // current_page from the last result, adds 1 and sends it as page_index. Both use pages of
      // 50.
      return market.linear
        ? this.fetchPaginatedCallDynamic(method, symbol, since, limit, query, 50)
        : this.fetchPaginatedCallCursor(
            method,
            symbol,
            since,
            limit,
            query,
            'current_page',
            'page_index',
            1,
            50,
          );
    }
    const contract = { contract_code: market.id };
    let rawRates: Dict[];
    if (market.linear) {
      // Linear requests can name a start, an end and a limit.
      const range = { ...contract, limit, start_time: since };
      const [request, rest] = this.handleUntilOption('end_time', range, query);
      const response = await this.contractPublicGetV5MarketFundingRateHistory({ ...request, ...rest });
      rawRates = this.safeList(response, 'data', []);
    } else if (market.inverse) {
      // Inverse requests take no start here, so since is applied only when the rows are parsed. A
      // limit of 80 is cut to 50, and no limit means 50 too.
      const request = { ...contract, page_size: Math.min(limit ?? 50, 50), ...query };
      const response = await this.contractPublicGetSwapApiV1SwapHistoricalFundingRate(request);
      const page = this.safeDict(response, 'data');
      const current_page = this.safeValue(page, 'current_page');
      // The page number stands beside the rows. It is copied into each, since
      // parseFundingRateHistory keeps the raw row as info and the paging helper needs to find the
      // number there.
      rawRates = this.safeList(page, 'data', []).map((raw: Dict) => ({ ...raw, current_page }));
    } else {
      throw new NotSupported(`${this.id} fetchFundingRateHistory() supports inverse and linear swaps only`);
    }
    return this.parseFundingRateHistories(rawRates, market, since, limit);
  }

  override parseFundingRateHistory(raw: Dict, market?: Market): FundingRateHistoryEntry {
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'contract_code'), market),
      fundingRate: this.safeNumber(raw, 'funding_rate'),
      timestamp: this.safeInteger(raw, 'funding_time'),
    });
  }

  override async fetchFundingHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Called only to take the market type out of the params, as the market itself already tells
    // it.
    const [, afterType] = this.handleMarketTypeAndParams('fetchFundingHistory', market, params);
    // Linear contracts get an end without bound on the window, inverse ones a window of 2.
    const [end, afterUntil] = this.handleEndOfWindow(since, market.linear ? Infinity : 2, afterType);
    const range = { type: '30,31', start_time: since, end_time: end };
    const [marginMode, query] = this.handleMarginModeAndParams('fetchFundingHistory', afterUntil, 'cross');
    const isTurned = this.turnsPages(query);
    // Older payments are cut off only after all pages are read.
    const wanted = since === undefined || isTurned ? limit : undefined;
    const contract = market.linear
      ? { contract_code: market.id, margin_mode: marginMode, limit: wanted }
      : // The exchange reads one of the two names of the start.
        { [market.future ? 'symbol' : 'contract']: market.id, start_date: since };
    const endpoint = fundingHistoryEndpoints[this.familyOf(market)];
    // Who reads a whole history turns the pages himself.
    const pageSize = this.isPartOfHistory(params) ? Infinity : undefined;
    // Each round gets the last record of the round before. On the first there is none, so position
    // is undefined and adds nothing; later it names the record to go on from. It is spread last so
    // that a position in the caller's params cannot hold the loop on one page.
    const rawPayments = await this.followPages({ pageSize, limit: wanted }, async (_, last) => {
      const position = last && { [market.linear ? 'from' : 'from_id']: this.recordId(last), direct: 'next' };
      const response = await this[endpoint]({ ...range, ...contract, ...query, ...position });
      return this.safeList(response, 'data', []);
    });
    // A caller who turns pages gets the page uncut, since the next request starts from its last
    // record.
    return this.parseIncomes(rawPayments, market, since, isTurned ? undefined : limit);
  }

  /**
   * The answers name the currency and the time in different fields, and the first field found
   * counts.
   */
  override parseIncome(raw: Dict, market?: Market): FundingHistoryEntry {
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'contract_code'), market),
      code: this.safeCurrencyCode(this.safeStringN(raw, ['symbol', 'asset', 'currency'])),
      timestamp: this.safeInteger2(raw, 'ts', 'created_time'),
      id: this.safeString(raw, 'id'),
      amount: this.safeNumber(raw, 'amount'),
    });
  }
}
