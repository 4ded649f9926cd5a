/*
 * Reads the open and past positions of the collateral account, sets its leverage, and reports
 * borrowing. Answers become shared records through one parser for each kind, and filtering by
 * symbol, currency or time follows the parsing. The interest owed has no request of its own: it is
 * read from the same list of open positions that the position methods use. Every method loads the
 * markets first, since the symbols and currencies are resolved from them.
 */
import { BadRequest, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  BorrowInterest,
  BorrowRate,
  Currency,
  Dict,
  Int,
  Market,
  Position,
  Str,
  Strings,
} from '../../base/records.ts';
import { WhitebitFunds } from './funds.ts';

/** No answer tells it. */
const INTEREST_RATE = 0.00098;

/** The positions of the collateral account, on margin and on swaps, and what they borrow. */
export class WhitebitPositions extends WhitebitFunds {
  /** One leverage holds for the whole account. */
  override async setLeverage(leverage: number, symbol?: Str, params: Dict = {}): Promise<Dict> {
    await this.loadMarkets();
    // Any symbol is refused rather than ignored, so that a caller does not change the whole
    // account while meaning one market.
    if (symbol) throw new NotSupported(`${this.id} setLeverage() does not allow to set per symbol`);
    // Both ends are allowed: 1 and 100 pass, 0.5 and 101 are refused before a request is made.
    if (leverage < 1 || leverage > 100) {
      throw new BadRequest(`${this.id} setLeverage() leverage should be between 1 and 100`);
    }
    return this.v4PrivatePostCollateralAccountLeverage({ leverage, ...params });
  }

  override async fetchPositions(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols);
    return this.parsePositions(await this.v4PrivatePostCollateralAccountPositionsOpen(params), wanted);
  }

  override async fetchPosition(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.v4PrivatePostCollateralAccountPositionsOpen({ symbol: market.id, ...params });
    // The answer may list the positions of other markets too.
    return this.parsePositions(response, [market.symbol])[0] ?? this.parsePosition({}, market);
  }

  override async fetchPositionHistory(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const request = this.historyRequest(market, since, limit, params);
    const response = await this.v4PrivatePostCollateralAccountPositionsHistory(request);
    // The cut uses the start that the caller asked for, taken from `params` and `since`.
    const start = this.startOfCaller(params, since);
    return this.filterBySymbolSinceLimit(this.parsePositions(response), market.symbol, start, limit);
  }

  /**
   * Also called with an empty record by `fetchPosition`, so every field has to cope with being
   * absent.
   */
  override parsePosition(raw: Dict, market?: Market): Position {
    const amount = this.safeText(raw, 'amount');
    // Either a side of "SHORT" or a negative amount marks a short. An amount of "-0.5" gives side
    // "short" and 0.5 contracts, because the sign is removed below; "0.5" with the side "SHORT"
    // gives the same.
    const isShort =
      this.safeString2(raw, 'positionSide', 'side') === 'SHORT' || Precise.stringLt(amount, '0');
    // The side depends on the amount: without one it stays empty instead of falling back to
    // "long".
    return this.safePosition({
      info: raw,
      id: this.safeString(raw, 'positionId'),
      symbol: this.safeSymbol(this.safeString(raw, 'market'), market),
      timestamp: this.safeTimestamp(raw, 'openDate'),
      lastUpdateTimestamp: this.safeTimestamp(raw, 'modifyDate'),
      side: amount && (isShort ? 'short' : 'long'),
      contracts: this.parseNumber(Precise.stringAbs(amount)),
      entryPrice: this.safeNumber(raw, 'basePrice'),
      liquidationPrice: this.safeNumber(raw, 'liquidationPrice'),
      stopLossPrice: this.safeNumber(raw.tpsl, 'stopLoss'),
      takeProfitPrice: this.safeNumber(raw.tpsl, 'takeProfit'),
      unrealizedPnl: this.safeNumber2(raw, 'unrealizedPnl', 'pnl'),
      realizedPnl: this.safeNumber(raw.orderDetail, 'realizedPnl'),
      percentage: this.safeNumber(raw, 'pnlPercent'),
      collateral: this.safeNumber(raw, 'margin'),
    });
  }

  override async fetchBorrowInterest(code?: Str, symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const response = await this.v4PrivatePostCollateralAccountPositionsOpen({
      market: market?.id,
      ...params,
    });
    // Each record is parsed with the currency "USDT", so the filter by `code` leaves nothing for
    // another currency.
    return this.filterByCurrencySinceLimit(this.parseBorrowInterests(response, market), code, since, limit);
  }

  /**
   * Reads an open position as a loan. The interest is the position's unrealized funding, while the
   * rate is the same constant for every record and does not come from the answer.
   */
  override parseBorrowInterest(raw: Dict, market?: Market): BorrowInterest {
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'market'), market, '_'),
      currency: 'USDT',
      interest: this.safeNumber(raw, 'unrealizedFunding'),
      interestRate: INTEREST_RATE,
      amountBorrowed: this.safeNumber(raw, 'amount'),
      marginMode: 'cross',
      timestamp: this.safeTimestamp(raw, 'modifyDate'),
    });
  }

  override async fetchCrossBorrowRate(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currency(code);
    const response = await this.v4PrivatePostMainAccountSmartPlans({ ticker: currency.id, ...params });
    // The answer is reduced to one record before parsing; `currency` goes along as the fallback
    // for a record without a ticker.
    return this.parseBorrowRate(this.recordOf(response), currency);
  }

  override parseBorrowRate(raw: Dict, currency?: Currency): BorrowRate {
    return {
      info: raw,
      currency: this.safeCurrencyCode(this.safeString(raw, 'ticker'), currency),
      rate: this.safeFraction(raw, 'percent'),
      period: this.safeInteger(raw, 'duration'),
    };
  }
}
