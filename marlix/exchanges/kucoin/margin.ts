/*
 * Borrows and repays on cross and isolated margin, reads interest and its rates, and reads or sets
 * leverage and its tiers. The public methods for borrowing and repaying only add what marks an
 * isolated loan, then share one private method per action, and both actions end in the same check
 * of the loan's id. Leverage splits by market: contracts go their own way, while spot margin needs
 * a margin mode or, on unified accounts, a currency. Rows from classic and unified endpoints meet
 * in the same parsers, which try the field names of both.
 */
import { ArgumentsRequired, BadRequest, NotSupported } from '../../base/errors.ts';
import type {
  BorrowInterest,
  BorrowRate,
  Currency,
  Dict,
  Int,
  Leverage,
  LeverageTier,
  MarginLoan,
  Market,
  Str,
  Strings,
} from '../../base/records.ts';
import { isSpotType } from './core.ts';
import { KucoinDerivatives } from './derivatives.ts';

/**
 * Borrow rates are daily ones, so this is the `period` reported with each of them.
 */
const dayMs = 86_400_000;

/** Borrowing, leverage and its tiers. */
export class KucoinMargin extends KucoinDerivatives {
  override async fetchCrossBorrowRate(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currency(code);
    const { data } = await this.utaPrivateGetAccountInterestLimits({ currency: currency.id, ...params });
    return this.parseBorrowRate(data, currency);
  }

  override async fetchBorrowRateHistory(code: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currency(code);
    // The currency goes along inside `params`, because `borrowRateRows` passes whatever it does
    // not handle itself on to the request.
    const rows = await this.borrowRateRows({ currency: currency.id, ...params }, since, limit);
    return this.parseBorrowRateHistory(rows, currency.code, since, limit);
  }

  override async fetchBorrowRateHistories(
    codes?: Strings,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<{ [code: string]: BorrowRate[] }> {
    await this.loadMarkets();
    // A page has 10 entries at least.
    const rows = await this.borrowRateRows(params, since, limit && Math.max(limit, 10));
    // The caller's own limit counts again here: for a limit of 3, a page of 10 is requested and
    // each currency's history is then cut to 3.
    return this.parseBorrowRateHistories(rows, codes, since, limit);
  }

  /**
   * Serves both history methods, so the margin mode is looked up under `fetchBorrowRateHistories`
   * for either of them. Without one, cross margin is assumed and `isIsolated` is sent as false.
   */
  private async borrowRateRows(params: Dict, since: Int, limit: Int): Promise<Dict[]> {
    const [marginMode, rest] = this.handleMarginModeAndParams('fetchBorrowRateHistories', params, 'cross');
    const range = { isIsolated: marginMode === 'isolated', startTime: since, pageSize: limit };
    const [request, query] = this.handleUntilOption('endTime', range, rest);
    return this.rowsOf(await this.privateGetMarginInterest({ ...request, ...query }));
  }

  parseBorrowRateHistories(
    rows: Dict[],
    codes?: Strings,
    since?: Int,
    limit?: Int,
  ): { [code: string]: BorrowRate[] } {
    const rates = rows.map((row) => this.parseBorrowRate(row));
    // No `codes` means all currencies, whereas an empty list matches none and gives an empty
    // result. A wanted currency without rates gets no key at all.
    const wanted = codes ? rates.filter(({ currency }) => codes.includes(currency!)) : rates;
    return Object.fromEntries(
      Object.entries(this.groupBy(wanted, 'currency')).map(([code, history]) => [
        code,
        this.filterByCurrencySinceLimit(history, code, since, limit),
      ]),
    );
  }

  /**
   * The daily rate has a different name at each source, so three are tried in turn. A record
   * without a time is a current rate and gets the present moment.
   */
  override parseBorrowRate(raw: Dict, currency?: Currency): BorrowRate {
    return this.withDatetimes({
      currency: this.safeCurrencyCode(this.safeString(raw, 'currency'), currency),
      rate: this.safeNumberN(raw, ['dailyIntRate', 'dayRatio', 'currentRateDaily']),
      period: dayMs,
      timestamp: this.timeOf(raw, 'createdAt', 'timestamp') ?? this.milliseconds(),
      info: raw,
    });
  }

  override async fetchBorrowInterest(code?: Str, symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const [marginMode, query] = this.handleMarginModeAndParams('fetchBorrowInterest', params, 'cross');
    const currency = code && this.currencyId(code);
    // The two endpoints name the same filter differently, `balanceCurrency` and `quoteCurrency`,
    // and return their lists as `assets` or `accounts`, hence the two keys read below.
    const { data } =
      marginMode === 'isolated'
        ? await this.privateGetIsolatedAccounts({ balanceCurrency: currency, ...query })
        : await this.privateGetMarginAccounts({ quoteCurrency: currency, ...query });
    const market = this.marketOrNull(symbol);
    const interests = this.parseBorrowInterests(this.safeList2(data, 'assets', 'accounts'), market);
    // What is owed now has no time.
    const ofCurrency = this.filterByCurrencySinceLimit(interests, code && this.currency(code).code);
    // The limit is applied only in this last filter. Given to the one before, it could cut off
    // rows of the wanted symbol in favour of others.
    return this.filterBySymbolSinceLimit(ofCurrency, market?.symbol, undefined, limit);
  }

  /** An isolated account may owe both of its currencies. */
  override parseBorrowInterests(rows: Dict[] | undefined, market?: Market): BorrowInterest[] {
    // A row with a `quoteAsset` yields two entries, base first, so three isolated accounts give
    // six. `flatMap` lets a cross row add just its single entry.
    return this.toArray(rows).flatMap((raw) =>
      raw.quoteAsset
        ? [this.parseBorrowInterest(raw, market), this.interestOf(raw.quoteAsset, raw, market)]
        : this.parseBorrowInterest(raw, market),
    );
  }

  /**
   * An isolated account keeps its loan in `baseAsset`. A cross row has no such part and is itself
   * the loan, hence the fallback to `raw`.
   */
  override parseBorrowInterest(raw: Dict, market?: Market): BorrowInterest {
    return this.interestOf(this.safeDict(raw, 'baseAsset', raw), raw, market);
  }

  /**
   * Currency, interest and principal come from the loan, symbol and rate from the account around
   * it; for a cross row both are the same object. An account without a symbol counts as cross.
   */
  private interestOf(loan: Dict, account: Dict, market?: Market): BorrowInterest {
    const marketId = this.safeString(account, 'symbol');
    return {
      info: account,
      symbol: this.safeSymbol(marketId, market, '-'),
      currency: this.safeCurrencyCode(this.safeString(loan, 'currency')),
      interest: this.safeNumber(loan, 'liabilityInterest'),
      interestRate: this.safeNumber(account, 'dailyIntRate'),
      amountBorrowed: this.safeNumber(loan, 'liabilityPrincipal'),
      marginMode: marketId === undefined ? 'cross' : 'isolated',
      timestamp: undefined,
      datetime: undefined,
    };
  }

  override async borrowCrossMargin(code: string, amount: number, params: Dict = {}) {
    return this.borrow(code, amount, params);
  }

  override async borrowIsolatedMargin(symbol: string, code: string, amount: number, params: Dict = {}) {
    await this.loadMarkets();
    // `symbol` and `isIsolated` go in as parameters, which is all that sets an isolated loan apart
    // from a cross one. The markets must be loaded before `marketId` can resolve the symbol.
    return this.borrow(code, amount, { symbol: this.marketId(symbol), isIsolated: true, ...params });
  }

  private async borrow(code: string, amount: number, params: Dict): Promise<MarginLoan> {
    await this.loadMarkets();
    const currency = this.currency(code);
    const size = this.currencyToPrecision(code, amount);
    // FOK asks for the whole amount or nothing. The caller's `params` come last and may replace
    // it.
    const request = { currency: currency.id, size, timeInForce: 'FOK', ...params };
    return this.confirmedLoan('borrow', request, await this.privatePostMarginBorrow(request), currency);
  }

  override async repayCrossMargin(code: string, amount: number, params: Dict = {}) {
    return this.repay(code, amount, params);
  }

  override async repayIsolatedMargin(symbol: string, code: string, amount: number, params: Dict = {}) {
    await this.loadMarkets();
    return this.repay(code, amount, { symbol: this.marketId(symbol), isIsolated: true, ...params });
  }

  private async repay(code: string, amount: number, params: Dict): Promise<MarginLoan> {
    await this.loadMarkets();
    const currency = this.currency(code);
    const request = { currency: currency.id, size: this.currencyToPrecision(code, amount), ...params };
    return this.confirmedLoan('repay', request, await this.privatePostMarginRepay(request), currency);
  }

  /**
   * Rebuilds the public method's name for the check, such as `borrowIsolatedMargin` from `borrow`
   * and a set `isIsolated`. The flag is read from the request that was sent, so one given through
   * `params` counts too.
   */
  private confirmedLoan(action: string, request: Dict, response: Dict, currency: Currency): MarginLoan {
    const loan = this.parseMarginLoan(response.data, currency);
    this.requireProof(`${action}${request.isIsolated ? 'Isolated' : 'Cross'}Margin`, loan.id);
    return loan;
  }

  /**
   * The amount is the `actualSize` from the answer, not the size requested. The time is that of
   * the local clock, since none is read from the answer.
   */
  parseMarginLoan(raw: Dict, currency?: Currency): MarginLoan {
    return this.withDatetimes({
      id: this.safeString(raw, 'orderNo'),
      currency: this.safeCurrencyCode(this.safeString(raw, 'currency'), currency),
      amount: this.safeNumber(raw, 'actualSize'),
      timestamp: this.milliseconds(),
      info: raw,
    });
  }

  override async fetchLeverage(symbol: string, params: Dict = {}): Promise<Leverage> {
    const [marginMode, query] = this.handleMarginModeAndParams('fetchLeverage', params);
    // There is no default, so a missing margin mode is refused as well. The check comes before the
    // markets are loaded and costs no request.
    if (marginMode !== 'cross') {
      throw new NotSupported(
        `${this.id} fetchLeverage() currently supports only params["marginMode"] = "cross"`,
      );
    }
    await this.loadMarkets();
    const market = this.market(symbol);
    if (!market.contract) {
      throw new NotSupported(`${this.id} fetchLeverage() supports contract markets only`);
    }
    const response = await this.futuresPrivateGetGetCrossUserLeverage({ symbol: market.id, ...query });
    return { ...this.parseLeverage(response, market), marginMode };
  }

  /**
   * One value stands for both sides, long and short. `market` must be given despite its optional
   * type, as its symbol is read without a check.
   */
  override parseLeverage(response: Dict, market?: Market): Leverage {
    const leverage = this.safeNumber(response.data, 'leverage');
    return {
      info: response,
      symbol: market!.symbol,
      longLeverage: leverage,
      shortLeverage: leverage,
    };
  }

  /**
   * Takes one of three ways: contract markets, unified accounts and classic margin. The checks
   * follow that order, because each way requires different arguments.
   */
  override async setLeverage(leverage: number, symbol?: Str, params: Dict = {}): Promise<Dict> {
    await this.loadMarkets();
    const [type, afterType] = this.handleMarketTypeAndParams('setLeverage', undefined, params);
    if (symbol === undefined && !isSpotType(type)) {
      throw new ArgumentsRequired(`${this.id} setLeverage requires a symbol argument for contract markets`);
    }
    const market = this.marketOrNull(symbol);
    // The market decides here, not the type, so a contract symbol takes this way even if the type
    // is spot. It gets `afterType`, which still holds the margin mode that `setContractLeverage`
    // reads itself.
    if (market?.contract) return this.setContractLeverage(leverage, symbol!, afterType);
    const [marginMode, afterMode] = this.handleMarginModeAndParams('setLeverage', afterType);
    const [isUta, rest] = await this.handleUtaAndParams('setLeverage', afterMode);
    const request = { leverage: this.numberToString(leverage) };
    if (isUta) {
      if (marginMode === 'isolated') {
        throw new NotSupported(`${this.id} unified trading account does not support isolated margin`);
      }
      // On unified accounts leverage is set per currency rather than per symbol, so a code is
      // required, under `currency` or `code`.
      const [code, query] = this.handleOptionAndParams2(rest, 'setLeverage', 'currency', 'code');
      if (code === undefined) {
        throw new ArgumentsRequired(
          `${this.id} setLeverage requires a currency code in the params["code"] for unified trading account`,
        );
      }
      return this.utaPrivatePostAccountModeAccountModifyLeverageMarginCross({
        accountMode: 'unified',
        currency: this.currencyId(code),
        ...request,
        ...query,
      });
    }
    if (marginMode === undefined) {
      throw new ArgumentsRequired(`${this.id} setLeverage requires a marginMode parameter`);
    }
    const isIsolated = marginMode === 'isolated';
    // Cross margin works without a symbol, which is then sent as undefined; isolated leverage
    // belongs to one pair.
    if (isIsolated && market === undefined) {
      throw new ArgumentsRequired(`${this.id} setLeverage requires a symbol parameter for isolated margin`);
    }
    return this.privatePostPositionUpdateUserLeverage({
      ...request,
      symbol: market?.id,
      isIsolated,
      ...rest,
    });
  }

  async setContractLeverage(leverage: number, symbol: string, params: Dict = {}): Promise<Leverage> {
    const [marginMode, afterMode] = this.handleMarginModeAndParams('setLeverage', params);
    // A missing margin mode passes as cross; only another explicit mode is refused.
    if (marginMode !== undefined && marginMode !== 'cross') {
      throw new NotSupported(
        `${this.id} setLeverage() currently supports only params["marginMode"] = "cross" for contracts`,
      );
    }
    await this.loadMarkets();
    const market = this.market(symbol);
    const [isUta, query] = await this.handleUtaAndParams('setLeverage', afterMode);
    const request = { symbol: market.id, leverage: this.numberToString(leverage), ...query };
    const response = isUta
      ? await this.utaPrivatePostAccountModeAccountModifyLeverage({ accountMode: 'unified', ...request })
      : await this.futuresPrivatePostChangeCrossUserLeverage(request);
    return this.parseLeverage(response, market);
  }

  override async fetchMarketLeverageTiers(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    if (!market.contract) {
      throw new BadRequest(`${this.id} fetchMarketLeverageTiers() supports contract markets only`);
    }
    const [isUta, query] = this.handleOptionAndParams(params, 'fetchMarketLeverageTiers', 'uta', false);
    // The unified endpoint is reached through the method for several symbols, called with just
    // one. If no tiers come back for it, the result is an empty list rather than undefined.
    if (isUta) return (await this.fetchLeverageTiers([market.symbol], query))[market.symbol] ?? [];
    const request = { symbol: market.id, ...query };
    const response = await this.futuresPublicGetContractsRiskLimitSymbol(request);
    return this.parseMarketLeverageTiers(this.rowsOf(response), market);
  }

  override async fetchLeverageTiers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    this.checkRequiredArgument('fetchLeverageTiers', symbols, 'symbols');
    const wanted = this.marketSymbols(symbols, 'swap');
    const [marginMode, query] = this.handleMarginModeAndParams('fetchLeverageTiers', params, 'cross');
    // Compared in upper case, so `cross` and `CROSS` are both accepted; the request itself has the
    // mode fixed.
    if (marginMode?.toUpperCase() !== 'CROSS') {
      throw new BadRequest(`${this.id} fetchLeverageTiers() supports cross margin only`);
    }
    const response = await this.utaGetMarketPositionTiers({
      tradeType: 'FUTURES',
      marginMode: 'CROSS',
      data: 'RISK_LIMIT',
      accountType: 'UNIFIED',
      symbol: this.marketIds(wanted).join(','),
      ...query,
    });
    return this.groupBy(this.parseMarketLeverageTiers(this.rowsOf(response)), 'symbol');
  }

  override parseMarketLeverageTiers(rows: Dict[], given?: Market): LeverageTier[] {
    // Carries the last known market from row to row: rows naming A, nothing and B belong to A, A
    // and B. The rows must therefore be parsed in the order received, with each market's tiers
    // together.
    let market = given;
    return rows.map((raw) => {
      // Only the first tier of a market may name it.
      market = this.safeMarket(this.safeString(raw, 'symbol'), market);
      return {
        tier: this.safeInteger2(raw, 'level', 'tier'),
        symbol: market.symbol,
        currency: market.settle,
        minNotional: this.safeNumber2(raw, 'minRiskLimit', 'minSize'),
        maxNotional: this.safeNumber2(raw, 'maxRiskLimit', 'maxSize'),
        maintenanceMarginRate: this.safeNumber2(raw, 'maintainMargin', 'maintainMarginRate'),
        maxLeverage: this.safeNumber(raw, 'maxLeverage'),
        info: raw,
      };
    });
  }
}
