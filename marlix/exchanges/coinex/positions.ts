/*
 * Reads and changes futures positions, their leverage and their margin. Private requests name the
 * market type `FUTURES`, and the raw records in the answers are turned into positions, leverage
 * tiers or margin changes by parsers that resolve the market through `swapOf`. Margin mode and
 * leverage are set through one shared endpoint, so either setter has to send both values. Markets
 * must be loaded first, since symbols are exchanged for market ids before a request goes out.
 */
import { ArgumentsRequired, BadRequest, BadSymbol } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Dict,
  Int,
  LeverageTier,
  MarginModification,
  Market,
  Position,
  Str,
  Strings,
} from '../../base/records.ts';
import { CoinexMargin } from './margin.ts';

const positionLists = ['v2PrivateGetFuturesPendingPosition', 'v2PrivateGetFuturesFinishedPosition'] as const;

/** Positions in swaps, their leverage and their margin. */
export class CoinexPositions extends CoinexMargin {
  override async fetchPositions(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const [method, query] = this.handleMethodAndParams(params, 'fetchPositions', positionLists, {
      otherwise: 'v2PrivateGetFuturesFinishedPosition',
    });
    // The request has room for one market id, so a longer list is refused rather than cut down.
    // With no symbols the id stays undefined and no filter by symbol is applied below.
    if (symbols && symbols.length > 1) {
      throw new BadRequest(`${this.id} fetchPositions() symbols argument cannot contain more than 1 symbol`);
    }
    const market = this.getMarketFromSymbols(symbols);
    const response = await this[method]({ market_type: 'FUTURES', market: market?.id, ...query });
    const positions = this.parseEach(response.data, (raw) => this.parsePosition(raw, market));
    return this.filterByArrayPositions(positions, 'symbol', market && [market.symbol], false);
  }

  override async fetchPosition(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const request = { market_type: 'FUTURES', market: market.id, ...params };
    const response = await this.v2PrivateGetFuturesPendingPosition(request);
    return this.parsePosition(this.recordOf(response.data), market);
  }

  override async fetchPositionHistory(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const request = this.historyRequest({ market_type: 'FUTURES', market: market.id }, since, limit, params);
    const response = await this.v2PrivateGetFuturesFinishedPosition(request);
    const positions = this.parsePositions(response.data);
    // The start used for filtering is worked out from the caller's parameters as well as from
    // `since`, apart from the request built above.
    const start = this.startOfCaller(params, since);
    return this.filterBySymbolSinceLimit(positions, market.symbol, start, limit);
  }

  /**
   * The size is read from `open_interest`, with `close_avbl` as the second choice. A stop-loss or
   * take-profit price of zero means that none is set, so it is left out instead of being shown as
   * a price of 0.
   */
  override parsePosition(raw: Dict, market?: Market): Position {
    const own = this.swapOf(raw, market);
    return this.safePosition({
      info: raw,
      id: this.safeString(raw, 'position_id'),
      symbol: this.symbolOfPosition(own),
      timestamp: this.safeInteger(raw, 'created_at'),
      lastUpdateTimestamp: this.safeInteger(raw, 'updated_at'),
      side: this.safeString(raw, 'side'),
      marginMode: this.safeString(raw, 'margin_mode'),
      leverage: this.safeNumber(raw, 'leverage'),
      contracts: this.safeNumber2(raw, 'open_interest', 'close_avbl'),
      contractSize: own.contractSize,
      notional: this.safeNumber(raw, 'settle_value'),
      entryPrice: this.safeNumber(raw, 'avg_entry_price'),
      liquidationPrice: this.safeNumber(raw, 'liq_price'),
      unrealizedPnl: this.safeNumber(raw, 'unrealized_pnl'),
      realizedPnl: this.safeNumber(raw, 'realized_pnl'),
      maintenanceMargin: this.safeNumber(raw, 'maintenance_margin_value'),
      maintenanceMarginPercentage: this.safeNumber(raw, 'maintenance_margin_rate'),
      collateral: this.safeNumber(raw, 'margin_avbl'),
      marginRatio: this.safeNumber(raw, 'position_margin_rate'),
      stopLossPrice: this.safeNumberOmitZero(raw, 'stop_loss_price'),
      takeProfitPrice: this.safeNumberOmitZero(raw, 'take_profit_price'),
    });
  }

  override async setMarginMode(marginMode: string, symbol?: Str, params: Dict = {}): Promise<Dict> {
    this.checkRequiredArgument('setMarginMode', symbol, 'symbol');
    // Lower-casing lets `ISOLATED` pass as `isolated`, and the lower-case form is what gets sent.
    // A wrong mode is refused before the market is looked up.
    const mode = marginMode.toLowerCase();
    if (mode !== 'isolated' && mode !== 'cross') {
      throw new BadRequest(`${this.id} setMarginMode() marginMode argument should be isolated or cross`);
    }
    const market = await this.requiredSwap('setMarginMode', symbol);
    // The endpoint sets mode and leverage together, so the mode cannot be changed alone: the
    // caller must state the leverage, for example `{ leverage: 5 }`.
    const [leverage, query] = this.handleParamInteger(params, 'leverage');
    if (leverage === undefined)
      throw new ArgumentsRequired(`${this.id} setMarginMode() requires a leverage parameter`);
    this.checkLeverage('setMarginMode', market, leverage, 1);
    const request = { market: market.id, market_type: 'FUTURES', margin_mode: mode, leverage, ...query };
    return this.v2PrivatePostFuturesAdjustPositionLeverage(request);
  }

  override async setLeverage(leverage: number, symbol?: Str, params: Dict = {}): Promise<Dict> {
    const market = await this.requiredSwap('setLeverage', symbol);
    // The mode travels with the leverage, and `cross` is the fallback. A caller who wants an
    // isolated position has to name that mode here too.
    const [mode, query] = this.handleMarginModeAndParams('setLeverage', params, 'cross');
    this.checkLeverage('setLeverage', market, leverage, market.limits.leverage?.min);
    const request = { market: market.id, market_type: 'FUTURES', margin_mode: mode, leverage, ...query };
    return this.v2PrivatePostFuturesAdjustPositionLeverage(request);
  }

  /**
   * Both bounds are inclusive. A market without limits gets 1 to 100; with a maximum of 50, a
   * leverage of 50 passes and 51 throws. `NaN` fails both comparisons and so throws as well.
   */
  private checkLeverage(methodName: string, market: Market, leverage: number, min = 1): void {
    const max = this.safeInteger(market.limits.leverage, 'max', 100);
    if (leverage >= min && leverage <= max) return;
    throw new BadRequest(
      `${this.id} ${methodName}() leverage should be between ${min} and ${max} for ${market.symbol}`,
    );
  }

  override async fetchLeverageTiers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // Several ids are joined by commas into one field. Without symbols the field stays undefined,
    // which asks for no particular market.
    const request = { market: this.marketIds(symbols)?.join(','), ...params };
    const response = await this.v2PublicGetFuturesPositionLevel(request);
    return this.parseLeverageTiers(this.safeList(response, 'data'), symbols, 'market');
  }

  /**
   * A level states only its upper bound, so the lower one is taken from the level before. Amounts
   * of 1000 and 5000 give tier 1 from 0 to 1000 and tier 2 from 1000 to 5000. This relies on the
   * levels arriving in ascending order.
   */
  override parseMarketLeverageTiers(raw: Dict, market?: Market): LeverageTier[] {
    const own = this.swapOf(raw, market);
    return this.safeRecords(raw, 'level').map((level, index, levels) => ({
      info: level,
      tier: index + 1,
      symbol: own.symbol,
      currency: own.linear ? own.base : own.quote,
      minNotional: index === 0 ? 0 : this.safeNumber(levels[index - 1], 'amount'),
      maxNotional: this.safeNumber(level, 'amount'),
      maintenanceMarginRate: this.safeNumber(level, 'maintenance_margin_rate'),
      maxLeverage: this.safeInteger(level, 'leverage'),
    }));
  }

  override async addMargin(symbol: string, amount: number, params: Dict = {}) {
    return this.modifyMarginHelper(symbol, amount, 'add', params);
  }

  override async reduceMargin(symbol: string, amount: number, params: Dict = {}) {
    return this.modifyMarginHelper(symbol, amount, 'reduce', params);
  }

  /**
   * The direction is sent as the sign of the amount: 5 with `reduce` goes out as -5, with `add` as
   * 5. Callers therefore pass a positive amount and leave the sign to `type`.
   */
  async modifyMarginHelper(
    symbol: string,
    amount: number,
    type: 'add' | 'reduce',
    params: Dict = {},
  ): Promise<MarginModification> {
    await this.loadMarkets();
    const market = this.market(symbol);
    const change = this.amountToPrecision(symbol, amount);
    const response = await this.v2PrivatePostFuturesAdjustPositionMargin({
      market: market.id,
      market_type: 'FUTURES',
      amount: type === 'reduce' ? Precise.stringNeg(change) : change,
      ...params,
    });
    // Success is established before the answer is parsed, so a refused change is not returned as a
    // modification.
    this.requireProof(`${type}Margin`, this.hasSuccessCode(response));
    // The fields after the spread must stay there: the parser leaves `type` and `status`
    // undefined, and its amount gives way to the one the caller asked for.
    return {
      ...this.parseMarginModification(this.recordOf(response.data), market),
      type,
      amount: this.parseNumber(amount),
      status: this.safeText(response, 'message')?.toLowerCase(),
    };
  }

  /** Needs the parameter `positionId`. `since` and the parameter `until` are in epoch milliseconds. */
  override async fetchMarginAdjustmentHistory(
    symbol?: Str,
    type?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ) {
    const market = await this.requiredMarket('fetchMarginAdjustmentHistory', symbol);
    // Both spellings are accepted and removed from the parameters, so the id is sent once, as
    // `position_id`.
    const [positionId, rest] = this.handleParamInteger2(params, 'positionId', 'position_id');
    if (positionId === undefined) {
      throw new ArgumentsRequired(
        `${this.id} fetchMarginAdjustmentHistory() requires a positionId parameter`,
      );
    }
    const terms = { market: market.id, market_type: 'FUTURES', position_id: positionId };
    const response = await this.v2PrivateGetFuturesPositionMarginHistory(
      this.historyRequest(terms, since, limit, rest),
    );
    const changes = this.parseMarginModifications(response.data, undefined, 'market', 'swap');
    return this.filterBySymbolSinceLimit(changes, market.symbol, since, limit);
  }

  /**
   * The sign of `margin_change` is dropped, so -5 is reported as 5. The direction is not derived
   * from it: `type` stays undefined here, and `modifyMarginHelper` fills it in from its own
   * argument.
   */
  override parseMarginModification(raw: Dict, market?: Market): MarginModification {
    return this.withDatetimes({
      info: raw,
      symbol: this.swapOf(raw, market).symbol,
      type: undefined,
      marginMode: 'isolated',
      amount: this.parseNumber(Precise.stringAbs(this.safeString(raw, 'margin_change'))),
      total: this.safeNumber(raw, 'margin_avbl'),
      code: market?.quote,
      status: undefined,
      timestamp: this.safeInteger2(raw, 'updated_at', 'created_at'),
    });
  }

  /**
   * The type `swap` is given because a market id alone need not tell a swap from a spot market.
   * The `market` argument is handed on to help resolve the record's own id.
   */
  protected swapOf(raw: Dict, market?: Market): Market {
    return this.safeMarket(this.safeString(raw, 'market'), market, undefined, 'swap');
  }

  /**
   * Guards the two setters: a spot symbol is refused here, before a leverage request is built for
   * it.
   */
  protected async requiredSwap(methodName: string, symbol: Str): Promise<Market> {
    const market = await this.requiredMarket(methodName, symbol);
    if (market.swap) return market;
    throw new BadSymbol(`${this.id} ${methodName}() supports swap contracts only`);
  }
}
