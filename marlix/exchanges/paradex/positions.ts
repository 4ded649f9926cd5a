/*
 * Reads positions, liquidations and funding payments, and reads or sets the margin of a market.
 * The exchange keeps margin mode and leverage in one record, so both getters parse the same answer
 * and both setters send the same request, each filling in the half that its caller did not name. A
 * setter therefore overwrites the other half as well. The public calls log in and load the markets
 * before they translate symbols, and rows are matched to markets by the exchange's own market name
 * where they carry one.
 */
import { Precise } from '../../base/precise.ts';
import type {
  Dict,
  FundingHistoryEntry,
  Int,
  Leverage,
  Liquidation,
  MarginMode,
  Market,
  Position,
  Str,
  Strings,
} from '../../base/records.ts';
import { PAGE_SIZE } from './core.ts';
import { ParadexFunds } from './funds.ts';

const marginTypes = { cross: 'CROSS', isolated: 'ISOLATED' };

/** Positions, liquidations, funding payments, and the margin of a market, whose mode and leverage are set together. */
export class ParadexPositions extends ParadexFunds {
  override async fetchPositions(symbols?: Strings, params: Dict = {}) {
    await this.logInAndLoadMarkets();
    // The symbols are not sent: all positions are fetched, and parsePositions narrows them to the
    // wanted ones.
    const wanted = this.marketSymbols(symbols);
    return this.parsePositions(this.resultsOf(await this.privateGetPositions()), wanted);
  }

  override async fetchPosition(symbol: string, params: Dict = {}) {
    // Without a position in this market the result is an empty object, not undefined, so test a
    // field such as contracts before using it.
    const [position = {} as Position] = await this.fetchPositions([symbol], params);
    return position;
  }

  override parsePosition(raw: Dict, market?: Market): Position {
    // The size loses its sign and the direction comes from side alone: a size of "-0.5" gives 0.5
    // contracts.
    return this.safePosition({
      info: raw,
      id: this.safeString(raw, 'id'),
      symbol: this.safeSymbol(this.safeString(raw, 'market'), market),
      timestamp: this.safeInteger(raw, 'created_at'),
      side: this.safeStringLower(raw, 'side'),
      contracts: this.parseNumber(Precise.stringAbs(this.safeString(raw, 'size'))),
      entryPrice: this.safeNumber(raw, 'average_entry_price'),
      unrealizedPnl: this.safeNumber(raw, 'unrealized_pnl'),
      liquidationPrice: this.safeNumberOmitZero(raw, 'liquidation_price'),
      leverage: this.safeNumber(raw, 'leverage'),
    });
  }

  override async fetchMyLiquidations(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.logInAndLoadMarkets();
    const market = this.marketOrNull(symbol);
    // Without since the range starts at 1, so from is sent in either case.
    const [request, query] = this.handleUntilOption('to', { from: since ?? 1 }, params);
    const response = await this.privateGetLiquidations({ ...request, ...query });
    return this.parseLiquidations(this.resultsOf(response), market, since, limit);
  }

  /** A liquidation names no market. */
  override parseLiquidation(raw: Dict, market?: Market): Liquidation {
    // The symbol can only come from the market the caller asked for. Without one it stays
    // undefined.
    return this.safeLiquidation({
      info: raw,
      symbol: market?.symbol,
      timestamp: this.safeInteger(raw, 'created_at'),
    });
  }

  override async fetchMarginMode(symbol: string, params: Dict = {}) {
    // The order of the two arguments matters: fetchMarginConfig is awaited first and loads the
    // markets, which this.market(symbol) then needs. The same holds for fetchLeverage.
    return this.parseMarginMode(await this.fetchMarginConfig(symbol, params), this.market(symbol));
  }

  override async fetchLeverage(symbol: string, params: Dict = {}) {
    return this.parseLeverage(await this.fetchMarginConfig(symbol, params), this.market(symbol));
  }

  private async fetchMarginConfig(symbol: string, params: Dict): Promise<Dict> {
    await this.logInAndLoadMarkets();
    const response = await this.privateGetAccountMargin({ market: this.marketId(symbol), ...params });
    return this.recordOf(response.configs);
  }

  override parseMarginMode(raw: Dict, market?: Market): MarginMode {
    return {
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'market'), market),
      marginMode: this.safeStringLower(raw, 'margin_type') || undefined,
    };
  }

  override parseLeverage(raw: Dict, market?: Market): Leverage {
    const leverage = this.safeInteger(raw, 'leverage');
    // The exchange has one leverage for both directions, so a value of 10 is reported as 10 for
    // long and 10 for short.
    return { ...this.parseMarginMode(raw, market), longLeverage: leverage, shortLeverage: leverage };
  }

  /** Also sets the leverage: to the parameter or option `leverage`, else to 1. */
  override async setMarginMode(marginMode: string, symbol?: Str, params: Dict = {}): Promise<Dict> {
    this.checkRequiredArgument('setMarginMode', symbol, 'symbol');
    // A market that stands at leverage 10 falls to 1 if only the mode is passed. To keep it, pass
    // the current leverage along.
    const [leverage, query] = this.handleOptionAndParams(params, 'setMarginMode', 'leverage', 1);
    return this.setMarginConfig(symbol, leverage, marginMode, query);
  }

  /** Also sets the margin mode: to the parameter or option `marginMode`, else to "cross". */
  override async setLeverage(leverage: number, symbol?: Str, params: Dict = {}): Promise<Dict> {
    this.checkRequiredArgument('setLeverage', symbol, 'symbol');
    // Likewise, an isolated market turns to cross here unless marginMode is given.
    const [marginMode, query] = this.handleMarginModeAndParams('setLeverage', params, 'cross');
    return this.setMarginConfig(symbol, leverage, marginMode, query);
  }

  private async setMarginConfig(
    symbol: string,
    leverage: number,
    marginMode: Str,
    params: Dict,
  ): Promise<Dict> {
    await this.logInAndLoadMarkets();
    // Mode and leverage travel in one request, so one cannot change while the other fails. Entries
    // left in params are spread last and win over these.
    const request = {
      market: this.marketId(symbol),
      leverage,
      margin_type: this.encodeMarginMode(marginMode),
    };
    return this.privatePostAccountMarginMarket({ ...request, ...params });
  }

  encodeMarginMode(marginMode: Str): Str {
    return this.translate(marginTypes, marginMode);
  }

  override async fetchFundingHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    this.checkRequiredArgument('fetchFundingHistory', symbol, 'symbol');
    await this.logInAndLoadMarkets();
    if (this.wantsPages('fetchFundingHistory', params)) {
      return this.fetchPagesByCursor('fetchFundingHistory', symbol, since, limit, params, PAGE_SIZE);
    }
    const market = this.market(symbol);
    // The request asks for PAGE_SIZE rows when no limit is given, while parseIncomes gets the
    // caller's own limit, so nothing more is cut off when there was none.
    const request = this.historyRequest(market.id, since, limit ?? PAGE_SIZE, params);
    return this.parseIncomes(
      this.resultsOf(await this.privateGetFundingPayments(request)),
      market,
      since,
      limit,
    );
  }

  /**
   * The row is not read for a currency: the code is the one in which its market settles.
   */
  override parseIncome(raw: Dict, market?: Market): FundingHistoryEntry {
    const own = this.safeMarket(this.safeString(raw, 'market'), market);
    return this.withDatetimes({
      info: raw,
      symbol: own.symbol,
      code: own.settle,
      timestamp: this.safeInteger(raw, 'created_at'),
      id: this.safeString(raw, 'id'),
      amount: this.safeNumber(raw, 'payment'),
    });
  }
}
