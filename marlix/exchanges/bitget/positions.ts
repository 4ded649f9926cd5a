/*
 * Reads open and closed contract positions, closes them, and changes their margin, leverage,
 * margin mode and position mode. A call loads the markets, lets routeOf turn the market and the
 * parameters into the kind of account, the product type and the remaining query, and then sends
 * one request. That query is spread over the fields built here, so a caller's value wins over a
 * default of the same name. Answers that hold positions meet in parsePosition, which knows the
 * field names of both kinds of account. Nothing about positions is kept between calls.
 */
import { ArgumentsRequired, BadRequest } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Dict,
  Int,
  Leverage,
  MarginMode,
  MarginModification,
  Market,
  OrderSide,
  Position,
  Str,
  Strings,
} from '../../base/records.ts';
import { ownMarginModes } from './core.ts';
import { BitgetOrders } from './orders.ts';

/** What closing a position costs, as a share of its value, and what is left then. */
const CLOSING_FEE = '0.0006';
/**
 * This is 1 minus CLOSING_FEE (1 - 0.0006 = 0.9994), written out as a string for Precise. The two
 * must change together, or the maintenance margin and the estimated liquidation price would assume
 * different fees.
 */
const AFTER_CLOSING_FEE = '0.9994';

/**
 * Both constants hold names of methods on this object and are called as this[...]. They are also
 * the choices that fetchPositions offers for its method option, so a changed name alters what
 * callers may pass.
 */
const OPEN_POSITIONS = 'privateMixGetV2MixPositionAllPosition';
const PAST_POSITIONS = 'privateMixGetV2MixPositionHistoryPosition';

/** Inverse contracts have one margin coin each; every other product has USDT. */
const marginCoins = { 'USDC-FUTURES': 'USDC', 'SUSDT-FUTURES': 'SUSDT', 'SUSDC-FUTURES': 'SUSDC' };
/**
 * For these products no single coin can be assumed, so marginCoinOf throws instead of falling back
 * to USDT.
 */
const inverseProducts = new Set(['COIN-FUTURES', 'SCOIN-FUTURES']);
/**
 * Only the order words need an entry: "long" and "short" are already what the exchange expects and
 * pass through translate unchanged.
 */
const closedSides = { buy: 'long', sell: 'short' };
/**
 * A mode that is missing here stays unknown in the parsed position rather than being reported as
 * one-way.
 */
const hedgedByMode = { hedge_mode: true, one_way_mode: false };

/** Positions, their margin and their leverage. */
export class BitgetPositions extends BitgetOrders {
  override async fetchPosition(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const { isUta, productType, query } = this.routeOf('fetchPosition', market, params);
    // The unified account finds the position by symbol and category, while the classic one also
    // needs the margin coin, which nameOf adds.
    const response = isUta
      ? await this.privateUtaGetV3PositionCurrentPosition({
          symbol: market.id,
          category: productType,
          ...query,
        })
      : await this.privateMixGetV2MixPositionSinglePosition({
          ...this.nameOf(market),
          productType,
          ...query,
        });
    return this.parsePosition(this.recordOf(this.listOf(response, 'list')), market);
  }

  /** Those of one product; inverse contracts need a symbol or `marginCoin`. `useHistoryEndpoint` gives closed ones. */
  override async fetchPositions(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // This comes before any routing, so the paging helper gets the caller's parameters untouched.
    // The "endId" of one page is sent as "idLessThan" to get the next, older one.
    if (this.wantsPages('fetchPositions', params)) {
      const wanted = symbols as any;
      return this.fetchPaginatedCallCursor(
        'fetchPositions',
        wanted,
        undefined,
        undefined,
        params,
        'endId',
        'idLessThan',
      );
    }
    const market = this.getMarketFromSymbols(symbols);
    const { isUta, productType, query: rest } = this.routeOf('fetchPositions', market, params);
    // useHistoryEndpoint is taken out of the query here because it only steers the choice below
    // and is no field of the exchange.
    const [method, { useHistoryEndpoint, ...query }] = this.handleMethodAndParams(
      rest,
      'fetchPositions',
      [OPEN_POSITIONS, PAST_POSITIONS],
      { otherwise: PAST_POSITIONS },
    );
    let response;
    if (isUta) {
      response = await this.privateUtaGetV3PositionCurrentPosition({ category: productType, ...query });
    } else if (useHistoryEndpoint === true || method === PAST_POSITIONS) {
      response = await this[PAST_POSITIONS]({ symbol: this.soleMarketId(symbols), productType, ...query });
    } else {
      // The caller's coin comes first, then that of the market, then the default of the product.
      // Since ?? stops at the first value, marginCoinOf can throw only when neither a parameter
      // nor a symbol gave a coin. The result may stand after the query in the request because it
      // already prefers the caller's value.
      const marginCoin = query.marginCoin ?? market?.settleId ?? this.marginCoinOf(productType);
      response = await this[OPEN_POSITIONS]({ productType, ...query, marginCoin });
    }
    return this.parsePositions(this.listOf(response, 'list'), symbols);
  }

  private marginCoinOf(productType: string): string {
    // "USDC-FUTURES" gives "USDC", and a product without an entry, such as "USDT-FUTURES", gives
    // "USDT". "COIN-FUTURES" gets past this line and throws.
    if (!inverseProducts.has(productType)) return this.safeString(marginCoins, productType, 'USDT');
    throw new ArgumentsRequired(
      `${this.id} fetchPositions() requires a marginCoin parameter that matches the productType`,
    );
  }

  override async fetchPositionsHistory(symbols?: Strings, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const route = this.routeOf('fetchPositionsHistory', this.getMarketFromSymbols(symbols), params);
    const terms = { symbol: this.soleMarketId(symbols), startTime: since, limit };
    // The end of the time range goes into the request as endTime, next to the startTime and limit
    // set above.
    const [request, query] = this.handleUntilOption('endTime', terms, route.query);
    const response = route.isUta
      ? await this.privateUtaGetV3PositionHistoryPosition({
          ...request,
          category: route.productType,
          ...query,
        })
      : await this[PAST_POSITIONS]({ ...request, productType: route.productType, ...query });
    const positions = this.parsePositions(this.listOf(response, 'list'), symbols);
    // Start and limit were already sent, but they are applied once more to the parsed positions,
    // so the result keeps to them whatever the exchange returned.
    return this.filterBySinceLimit(positions, this.startOfCaller(params, since), limit);
  }

  /**
   * Turns a raw record of either account, open or closed, into a position. Where two or three keys
   * are given for a value, they are the names that different endpoints use for it, and the first
   * one present is taken. The arithmetic stays in strings through Precise and becomes numbers only
   * in the returned object, which avoids floating point errors in between.
   */
  override parsePosition(raw: Dict, market?: Market): Position {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market, undefined, 'contract');
    const marginMode = this.marginModeOf(raw);
    const unrealizedPnl = this.safeString2(raw, 'unrealizedPL', 'unrealisedPnl');
    const margin = this.safeString2(raw, 'marginSize', 'positionBalance');
    const size = this.safeString2(raw, 'total', 'openTotalPos');
    const entryPrice = this.safeStringN(raw, ['openPriceAvg', 'openAvgPrice', 'avgPrice']);
    const maintenanceRate = this.safeString(raw, 'keepMarginRate');
    const side = this.safeString2(raw, 'holdSide', 'posSide');
    const notional = Precise.stringMul(size, this.safeString(raw, 'markPrice'));
    // The margins of an inverse contract are in its coin, like the size: no price belongs into them.
    const value = own.inverse ? size : notional;
    // Example for a linear contract: size 0.2, entry price 50000, mark price 62500 and leverage 10
    // give a cost of 10000, an initial margin of 1000 and a value of 12500. The initial margin
    // percentage is then 1000 / 12500 = 0.08.
    const cost = own.inverse ? size : Precise.stringMul(entryPrice, size);
    // With cross margin the reported margin is taken as it is. Any other mode, also a missing one,
    // derives it from the cost at entry, so later price moves do not change it.
    const initialMargin =
      marginMode === 'cross' ? margin : Precise.stringDiv(cost, this.safeString(raw, 'leverage'));
    const isIsolated = marginMode === 'isolated';
    // The formula is for linear contracts with a margin of their own. The check for a size above
    // zero must come first, because the margin is divided by the size.
    const estimate =
      isIsolated && !own.inverse && Precise.stringGt(size, '0')
        ? estimateLiquidationPrice(side, entryPrice, Precise.stringDiv(margin, size), maintenanceRate)
        : undefined;
    // A record without a size gets its number of contracts from closeTotalPos. The maintenance
    // margin includes the fee for closing: a value of 12500 at a rate of 0.004 gives 12500 *
    // (0.004 + 0.0006) = 57.5. Collateral is set for isolated margin only, as margin plus
    // unrealized profit or loss. The estimated liquidation price is used only when
    // liquidationPriceOf gives none.
    return this.safePosition({
      info: raw,
      id: this.safeString2(raw, 'orderId', 'positionId'),
      symbol: this.symbolOfPosition(own),
      timestamp: this.safeIntegerN(raw, ['cTime', 'ctime', 'createdTime']),
      lastUpdateTimestamp: this.safeInteger2(raw, 'utime', 'updatedTime'),
      side,
      hedged: this.safeBool(hedgedByMode, this.safeString2(raw, 'posMode', 'holdMode', '')),
      marginMode,
      contracts:
        this.parseNumber(Precise.stringDiv(size, this.safeString(own, 'contractSize', '1'))) ??
        this.safeNumber(raw, 'closeTotalPos'),
      contractSize: own.contractSize,
      notional: this.parseNumber(notional),
      leverage: this.safeNumber(raw, 'leverage'),
      entryPrice: this.parseNumber(entryPrice),
      markPrice: this.safeNumber(raw, 'markPrice'),
      lastPrice: this.safeNumber2(raw, 'closeAvgPrice', 'closePriceAvg'),
      liquidationPrice: this.parseNumber(this.liquidationPriceOf(raw) ?? estimate),
      unrealizedPnl: this.parseNumber(unrealizedPnl),
      realizedPnl: this.safeNumberN(raw, ['pnl', 'curRealisedPnl', 'cumRealisedPnl']),
      collateral: isIsolated ? this.parseNumber(Precise.stringAdd(margin, unrealizedPnl)) : undefined,
      initialMargin: this.parseNumber(initialMargin),
      initialMarginPercentage: this.parseNumber(Precise.stringDiv(initialMargin, value)),
      maintenanceMargin: this.parseNumber(
        Precise.stringMul(value, Precise.stringAdd(maintenanceRate, CLOSING_FEE)),
      ),
      maintenanceMarginPercentage: this.safeNumber2(raw, 'keepMarginRate', 'mmr'),
      marginRatio: this.safeNumber(raw, 'marginRatio'),
    });
  }

  /** Zero or less means that no price would end the position. */
  protected liquidationPriceOf(raw: Dict): Str {
    const price = this.safeString2(raw, 'liquidationPrice', 'liqPrice');
    // Returning undefined, not "0", matters to parsePosition, whose ?? would otherwise keep the
    // zero as a real price.
    return Precise.stringGt(price, '0') ? price : undefined;
  }

  /** The side is that of the position: "long" or "buy", "short" or "sell". Without one, both are closed. */
  override async closePosition(symbol: string, side?: OrderSide, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    return this.parseSoleResult(
      'closePosition',
      await this.closeAt('closePosition', market, this.translate(closedSides, side?.toLowerCase()), params),
      market,
    );
  }

  /** Those of one product. Raises when one of them stays open. */
  override async closeAllPositions(params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.closeAt('closeAllPositions', undefined, undefined, params);
    // Failed entries are looked for before anything is parsed. When this throws, other positions
    // may already be closed, so a caller should fetch the positions again rather than assume that
    // nothing happened.
    this.throwFailedEntry(response);
    this.requireOrderProof(this.isSuccess(response), 'closeAllPositions');
    return this.parsePositions(this.listOf(response, 'successList', 'list'));
  }

  /**
   * Shared by closePosition and closeAllPositions. An undefined market or side widens the request:
   * without both, it covers the whole product. The accounts differ in the name of the side,
   * posSide or holdSide.
   */
  private closeAt(methodName: string, market: Market | undefined, side: Str, params: Dict): Promise<Dict> {
    const { isUta, productType, query } = this.routeOf(methodName, market, params);
    const symbol = market?.id;
    return isUta
      ? this.privateUtaPostV3TradeClosePositions({ symbol, posSide: side, category: productType, ...query })
      : this.privateMixPostV2MixOrderClosePositions({ symbol, holdSide: side, productType, ...query });
  }

  /** Requires the parameter `holdSide`. */
  override async addMargin(symbol: string, amount: number, params: Dict = {}) {
    // The sign is checked before any request goes out. Zero passes here and in reduceMargin.
    if (amount < 0) throw new BadRequest(`${this.id} addMargin() amount parameter must be a positive value`);
    return this.modifyMarginHelper(symbol, amount, 'add', params);
  }

  /** Takes a negative amount, and requires the parameter `holdSide`. */
  override async reduceMargin(symbol: string, amount: number, params: Dict = {}) {
    if (amount > 0)
      throw new BadRequest(`${this.id} reduceMargin() amount parameter must be a negative value`);
    return this.modifyMarginHelper(symbol, amount, 'reduce', params);
  }

  /**
   * The direction lies in the sign of the amount alone: reducing by 5 sends "-5". The type is not
   * sent; it forms the method name for routing and errors, so "add" becomes "addMargin", and it is
   * returned in the result.
   */
  async modifyMarginHelper(
    symbol: string,
    amount: number,
    type: string,
    params: Dict = {},
  ): Promise<MarginModification> {
    const methodName = `${type}Margin`;
    if (!params.holdSide) {
      throw new ArgumentsRequired(
        `${this.id} ${methodName}() requires a holdSide parameter, either long or short`,
      );
    }
    await this.loadMarkets();
    const market = this.market(symbol);
    const { productType, query } = this.routeOf(methodName, market, params);
    const request = { ...this.nameOf(market), amount: this.numberToString(amount), productType };
    const response = await this.privateMixPostV2MixAccountSetMargin({ ...request, ...query });
    this.requireProof(methodName, this.isSuccess(response));
    // Amount and type come from the call, not from the answer, and are added after the spread
    // because parseMarginModification does not set them.
    return { ...this.parseMarginModification(response, market), amount: this.parseNumber(amount), type };
  }

  /**
   * The mode is fixed because only isolated positions have a margin of their own to change.
   */
  override parseMarginModification(response: Dict, market?: Market): MarginModification {
    return this.withDatetimes({
      info: response,
      symbol: this.safeSymbol(undefined, market),
      marginMode: 'isolated',
      code: market?.settle,
      status: this.isSuccess(response) ? 'ok' : 'failed',
    });
  }

  override async fetchLeverage(symbol: string, params: Dict = {}) {
    const [raw, market] = await this.fetchContractAccount('fetchLeverage', symbol, params);
    return this.parseLeverage(raw, market);
  }

  /**
   * Cross margin has one leverage for both sides, so a crossedMarginLeverage of 20 is returned as
   * long 20 and short 20. Isolated margin has one for each side. A record without a mode is read
   * as isolated.
   */
  override parseLeverage(raw: Dict, market?: Market): Leverage {
    const isCross = this.marginModeOf(raw) === 'cross';
    return {
      info: raw,
      symbol: this.safeSymbol(undefined, market),
      marginMode: isCross ? 'cross' : 'isolated',
      longLeverage: this.safeInteger(raw, isCross ? 'crossedMarginLeverage' : 'isolatedLongLever'),
      shortLeverage: this.safeInteger(raw, isCross ? 'crossedMarginLeverage' : 'isolatedShortLever'),
    };
  }

  override async fetchMarginMode(symbol: string, params: Dict = {}) {
    const [raw, market] = await this.fetchContractAccount('fetchMarginMode', symbol, params);
    return this.parseMarginMode(raw, market);
  }

  /**
   * Unlike parseLeverage, this does not turn a missing or unfamiliar mode into "isolated".
   */
  override parseMarginMode(raw: Dict, market?: Market): MarginMode {
    return { info: raw, symbol: this.safeSymbol(undefined, market), marginMode: this.marginModeOf(raw) };
  }

  /**
   * Leverage and margin mode are both fields of the same account record, so both fetch methods
   * read it here. The market is returned too, as the parsers take the symbol from it.
   */
  private async fetchContractAccount(
    methodName: string,
    symbol: string,
    params: Dict,
  ): Promise<[Dict, Market]> {
    await this.loadMarkets();
    const market = this.market(symbol);
    const { productType, query } = this.routeOf(methodName, market, params);
    const response = await this.privateMixGetV2MixAccountAccount({
      ...this.nameOf(market),
      productType,
      ...query,
    });
    return [this.firstOf(response), market];
  }

  override async setLeverage(leverage: number, symbol?: Str, params: Dict = {}): Promise<Dict> {
    const market = await this.requiredMarket('setLeverage', symbol);
    const route = this.routeOf('setLeverage', market, params);
    const { isUta, productType, category, query } = route;
    // The unified account gets the routed mode in the exchange's own wording, while the classic
    // one gets the caller's parameter unchanged. For spot markets the field is left undefined
    // below.
    const marginMode = isUta ? this.translate(ownMarginModes, route.marginMode) : params.marginMode;
    const request = {
      symbol: market.id,
      leverage: this.numberToString(leverage),
      marginMode: market.spot ? undefined : marginMode,
    };
    return isUta
      ? this.privateUtaPostV3AccountSetLeverage({ ...request, coin: market.settleId, category, ...query })
      : this.privateMixPostV2MixAccountSetLeverage({
          ...request,
          marginCoin: market.settleId,
          productType,
          ...query,
        });
  }

  override async setMarginMode(marginMode: string, symbol?: Str, params: Dict = {}): Promise<Dict> {
    this.checkRequiredArgument('setMarginMode', symbol, 'symbol');
    // "CROSS" is lowered to "cross" and then becomes "crossed", the word that the exchange takes.
    // The check that follows runs on the translated word and before the markets are loaded, so a
    // wrong mode costs no request.
    const mode = this.translate(ownMarginModes, marginMode.toLowerCase());
    if (mode !== 'isolated' && mode !== 'crossed') {
      throw new ArgumentsRequired(
        `${this.id} setMarginMode() marginMode must be either isolated or crossed (cross)`,
      );
    }
    await this.loadMarkets();
    const market = this.market(symbol);
    const { productType, query } = this.routeOf('setMarginMode', market, params);
    return this.privateMixPostV2MixAccountSetMarginMode({
      ...this.nameOf(market),
      marginMode: mode,
      productType,
      ...query,
    });
  }

  override async setPositionMode(hedged: boolean, symbol?: Str, params: Dict = {}): Promise<Dict> {
    await this.loadMarkets();
    // The symbol serves only to find the route and is not sent. The mode therefore applies beyond
    // that one market: to the product type on the classic account, and with no product named at
    // all on the unified one.
    const { isUta, productType, query } = this.routeOf('setPositionMode', this.marketOrNull(symbol), params);
    const mode = hedged ? 'hedge_mode' : 'one_way_mode';
    return isUta
      ? this.privateUtaPostV3AccountSetHoldMode({ holdMode: mode, ...query })
      : this.privateMixPostV2MixAccountSetPositionMode({ posMode: mode, productType, ...query });
  }

  /** How the classic account names a contract. */
  protected nameOf(market: Market) {
    return { symbol: market.id, marginCoin: market.settleId };
  }

  /**
   * The reverse of the translation in setMarginMode: "crossed" becomes "cross", and "isolated"
   * stays. The comparisons in parsePosition and parseLeverage rely on this wording.
   */
  private marginModeOf(raw: Dict): Str {
    return this.translate({ crossed: 'cross' }, this.safeString(raw, 'marginMode'));
  }
}

/** The price at which an isolated position has no more margin than it must keep. */
function estimateLiquidationPrice(side: Str, entryPrice: Str, marginPerUnit: Str, maintenanceRate: Str): Str {
  // Margin and maintenance rate count downwards from the entry for a long position and upwards for
  // a short one, so one formula serves both once the sign is turned.
  const signed = (value: Str) => (side === 'short' ? Precise.stringNeg(value) : value);
  const numerator = Precise.stringSub(entryPrice, signed(marginPerUnit));
  const denominator = Precise.stringSub('1', signed(maintenanceRate));
  // With entry 100, margin 10 per unit and rate 0.004, a long position gives 90 / (0.996 *
  // 0.9994), about 90.42, and a short one 110 * 0.9994 / 1.004, about 109.50. The fee moves both
  // prices towards the entry, which is why it divides in one case and multiplies in the other.
  return side === 'long'
    ? Precise.stringDiv(numerator, Precise.stringMul(denominator, AFTER_CLOSING_FEE))
    : Precise.stringDiv(Precise.stringMul(numerator, AFTER_CLOSING_FEE), denominator);
}
