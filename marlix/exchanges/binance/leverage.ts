/*
 * Changes and reads how futures positions are held: leverage, margin mode, position mode and the
 * margin of isolated positions. Most methods follow the same path: find the market, settle whether
 * the linear or the inverse side is meant, and choose the endpoint by that. Leverage and changes
 * of position mode go through futuresRoute, whose tables also cover portfolio accounts, while the
 * other methods choose between the two plain futures endpoints. Leverages and margin modes are
 * read from the same settings, so their parsers build on each other.
 */
import { ArgumentsRequired, BadRequest, MarginModeAlreadySet, NotSupported } from '../../base/errors.ts';
import type {
  Dict,
  Int,
  Leverage,
  MarginMode,
  MarginModification,
  Market,
  PositionMode,
  Str,
  Strings,
} from '../../base/records.ts';
import {
  ADD,
  leverageBySide,
  marginChangeOf,
  marginTypeOf,
  parseMarginChange,
  REDUCE,
  requireMarginChange,
  type MarginChange,
} from '../../protocols/binance/positionSettings.ts';
import { BinancePositions } from './positions.ts';
import type { FuturesAccount, Routes, Side } from './routing.ts';

/**
 * Indexed by the account that futuresRoute returns; the two portfolio entries are reached only
 * when it chooses them.
 */
const leverageChanges: Routes<FuturesAccount> = {
  linear: 'fapiPrivatePostLeverage',
  inverse: 'dapiPrivatePostLeverage',
  portfolioLinear: 'papiPostUmLeverage',
  portfolioInverse: 'papiPostCmLeverage',
};

/** Each tells leverage and margin mode by market. */
const marketSettings: Routes<FuturesAccount> = {
  linear: 'fapiPrivateGetSymbolConfig',
  inverse: 'dapiPrivateGetAccount',
  portfolioLinear: 'papiGetUmAccount',
  portfolioInverse: 'papiGetCmAccount',
};

const positionModeChanges: Routes<FuturesAccount> = {
  linear: 'fapiPrivatePostPositionSideDual',
  inverse: 'dapiPrivatePostPositionSideDual',
  portfolioLinear: 'papiPostUmPositionSideDual',
  portfolioInverse: 'papiPostCmPositionSideDual',
};

/** How futures positions are held: leverage, margin mode, position mode, and the margin of an isolated one. */
export class BinanceLeverage extends BinancePositions {
  /**
   * The arguments are checked before the markets are loaded, so a bad call fails early. The
   * comparison is negated to refuse NaN along with 0 and 0.5.
   */
  override async setLeverage(leverage: number, symbol?: Str, params: Dict = {}): Promise<Dict> {
    this.checkRequiredArgument('setLeverage', symbol, 'symbol');
    // The highest one depends on the market: the exchange knows it.
    if (!(leverage >= 1)) throw new BadRequest(`${this.id} leverage should be 1 or more`);
    await this.loadMarkets();
    const market = this.market(symbol);
    const { account, query } = this.futuresRoute(
      'setLeverage',
      this.requireSide('setLeverage', market),
      params,
    );
    return this[leverageChanges[account]]({ symbol: market.id, leverage, ...query });
  }

  /**
   * Gives the side of a market or throws, so callers need not handle undefined. The operation only
   * serves the message.
   */
  protected requireSide(operation: string, market: Market): Side {
    const side = this.sideOfMarket(market);
    if (side !== undefined) return side;
    throw new NotSupported(`${this.id} ${operation}() supports linear and inverse contracts only`);
  }

  /** For the calls that have no usual side: the market or a sub-type must tell it. */
  protected requireSubType(
    operation: string,
    market: Market | undefined,
    params: Dict,
    refusal: string,
  ): [Side, Dict] {
    // No default is passed, unlike in fetchTradingFees, so that an undecided side ends in the
    // refusal. The query comes back without the sub-type, which is not meant for the exchange.
    const [subType, query] = this.handleSubTypeAndParams(operation, market, params);
    const side = this.sideOf(undefined, subType);
    if (side === undefined) throw new BadRequest(`${this.id} ${refusal}`);
    return [side, query];
  }

  override async fetchLeverages(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const { account, query } = await this.routeWithBrackets('fetchLeverages', symbols, params);
    // The endpoints answer in different shapes, which settingsIn evens out before parsing.
    const entries = this.settingsIn(await this[marketSettings[account]](query));
    return this.parseLeverages(entries, this.marketSymbols(symbols), 'symbol');
  }

  /**
   * An answer that is an object keeps its entries under positions; otherwise the answer is taken
   * as the list itself.
   */
  private settingsIn(response: unknown): Dict[] {
    return this.recordsOf(this.isDictionary(response) ? this.safeList(response, 'positions') : response);
  }

  /**
   * The margin mode parser supplies info, symbol and mode, and the leverages are laid over them. A
   * change to parseMarginMode therefore shows up in leverages too.
   */
  override parseLeverage(raw: Dict, market?: Market): Leverage {
    return { ...this.parseMarginMode(raw, market), ...leverageBySide(raw) };
  }

  /** A mode that is set already is no error, unless the option `throwMarginModeAlreadySet` is on. */
  override async setMarginMode(marginMode: string, symbol?: Str, params: Dict = {}): Promise<Dict> {
    this.checkRequiredArgument('setMarginMode', symbol, 'symbol');
    // The mode is translated before the markets are loaded, so that step comes ahead of both
    // requests.
    const marginType = marginTypeOf(this, marginMode);
    await this.loadMarkets();
    const market = this.market(symbol);
    const isLinear = this.requireSide('setMarginMode', market) === 'linear';
    const endpoint = isLinear ? 'fapiPrivatePostMarginType' : 'dapiPrivatePostMarginType';
    try {
      // The await is needed inside the try: if the promise were returned as it is, a rejection
      // would bypass the catch below.
      return await this[endpoint]({ symbol: market.id, marginType, ...params });
    } catch (error) {
      // Other errors pass through unchanged, and so does this one when the option is on.
      if (!(error instanceof MarginModeAlreadySet) || this.options.throwMarginModeAlreadySet) throw error;
      // Stands in for an answer, so a caller who sets the same mode twice gets a result both
      // times.
      return { code: -4046, msg: 'No need to change margin type.' };
    }
  }

  override async fetchMarginModes(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const refusal = 'fetchMarginModes () supports linear and inverse subTypes only';
    const [side, query] = this.requireSubType(
      'fetchMarginMode',
      this.getMarketFromSymbols(symbols),
      params,
      refusal,
    );
    // A side is itself a key of the table, so only the linear and inverse entries are used here,
    // not those of portfolio accounts.
    const entries = this.settingsIn(await this[marketSettings[side]](query));
    return this.parseMarginModes(entries, this.marketSymbols(symbols), 'symbol', 'swap');
  }

  override async fetchMarginMode(symbol: string, params: Dict = {}): Promise<MarginMode> {
    await this.loadMarkets();
    const market = this.market(symbol);
    const refusal = 'fetchMarginMode () supports linear and inverse subTypes only';
    const [side, query] = this.requireSubType('fetchMarginMode', market, params, refusal);
    // The inverse settings come for the whole account, so the list method reads them and the one
    // market is picked out. It gets the original params because it settles the side again itself.
    // The linear endpoint can be asked for a single symbol.
    if (side === 'inverse')
      return this.safeValue(await this.fetchMarginModes([symbol], params), market.symbol);
    const response = await this.fapiPrivateGetSymbolConfig({ symbol: market.id, ...query });
    return this.parseMarginMode(this.recordOf(response), market);
  }

  override parseMarginMode(raw: Dict, market?: Market): MarginMode {
    const marginType = this.safeStringLower(raw, 'marginType');
    // A marginType goes before the isolated flag, and whatever it says other than 'crossed' counts
    // as isolated: 'CROSSED' gives cross and 'ISOLATED' isolated. Without it, isolated false gives
    // cross. If neither is there, the mode stays undefined instead of being guessed.
    const isIsolated = marginType ? marginType !== 'crossed' : this.safeBool(raw, 'isolated');
    return {
      info: raw,
      symbol: this.marketOf(raw, market, 'contract').symbol,
      marginMode: isIsolated === undefined ? undefined : isIsolated ? 'isolated' : 'cross',
    };
  }

  /** Holds for all markets of one side, which the symbol, `params.type` or `subType` chooses. */
  override async setPositionMode(hedged: boolean, symbol?: Str, params: Dict = {}): Promise<Dict> {
    const market = await this.loadMarketOrNull(symbol);
    const [type, afterType] = this.handleMarketTypeAndParams('setPositionMode', market, params);
    const [subType, others] = this.handleSubTypeAndParams('setPositionMode', market, afterType);
    const side = this.sideOf(type, subType);
    // Without a recognised side there is nothing to route by, so the call is refused before a
    // request to change the mode.
    if (side === undefined) {
      throw new BadRequest(`${this.id} setPositionMode() supports linear and inverse contracts only`);
    }
    const { account, query } = this.futuresRoute('setPositionMode', side, others);
    // The flag is sent as the text 'true' or 'false', not as a boolean.
    return this[positionModeChanges[account]]({ dualSidePosition: hedged ? 'true' : 'false', ...query });
  }

  /**
   * Needs a symbol or a sub-type, since the two sides keep separate position modes. Portfolio
   * accounts are not routed here, although setPositionMode does so.
   */
  override async fetchPositionMode(symbol?: Str, params: Dict = {}): Promise<PositionMode> {
    const market = await this.loadMarketOrNull(symbol);
    const refusal = 'fetchPositionMode requires either a symbol argument or params["subType"]';
    const [side, query] = this.requireSubType('fetchPositionMode', market, params, refusal);
    const endpoint = side === 'linear' ? 'fapiPrivateGetPositionSideDual' : 'dapiPrivateGetPositionSideDual';
    const response = await this[endpoint](query);
    return { info: response, hedged: this.safeBool(response, 'dualSidePosition') };
  }

  /**
   * Markets are loaded only when there is a symbol to look up; a call that names just the side
   * does without them.
   */
  private async loadMarketOrNull(symbol: Str): Promise<Market | undefined> {
    if (this.valueIsDefined(symbol)) await this.loadMarkets();
    return this.marketOrNull(symbol);
  }

  /** The amount is in the currency that the position is settled in. */
  override async addMargin(symbol: string, amount: number, params: Dict = {}) {
    return this.modifyMarginHelper(symbol, amount, ADD, params);
  }

  override async reduceMargin(symbol: string, amount: number, params: Dict = {}) {
    return this.modifyMarginHelper(symbol, amount, REDUCE, params);
  }

  /**
   * Shared by addMargin and reduceMargin, which differ only in the kind they pass.
   */
  async modifyMarginHelper(
    symbol: string,
    amount: number,
    kind: MarginChange,
    params: Dict = {},
  ): Promise<MarginModification> {
    // The type must be taken out of params: the request has a type of its own, the kind of change,
    // and the params are spread after it and would overwrite it.
    const [type, query] = this.handleParamString(params, 'type');
    // An explicit type goes before the default: with defaultType 'margin', a params.type of
    // 'future' is still accepted. The default is compared only with 'margin', not with 'spot'.
    if (type === 'spot' || (type ?? this.options.defaultType) === 'margin') {
      throw new NotSupported(`${this.id} add / reduce margin only supported with type future or delivery`);
    }
    await this.loadMarkets();
    const market = this.market(symbol);
    const endpoint = market.linear ? 'fapiPrivatePostPositionMargin' : 'dapiPrivatePostPositionMargin';
    const response = this.recordOf(await this[endpoint]({ type: kind, symbol: market.id, amount, ...query }));
    // The answer is checked with the requested kind before it is parsed, so a refusal raised there
    // keeps a result from being returned.
    requireMarginChange(this, kind, response);
    // The code is written after the parsed fields and so replaces theirs. A linear BTC/USDT market
    // gives USDT, the quote, and an inverse BTC/USD market gives BTC, the base.
    return {
      ...this.parseMarginModification(response, market),
      code: market.linear ? market.quote : market.base,
    };
  }

  /** The type is "add" or "reduce". */
  override async fetchMarginAdjustmentHistory(
    symbol?: Str,
    type?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    if (market === undefined) {
      throw new ArgumentsRequired(`${this.id} fetchMarginAdjustmentHistory () requires a symbol argument`);
    }
    // The margin history is kept by side, so a market that is neither linear nor inverse is
    // refused before the request.
    if (this.sideOfMarket(market) === undefined) {
      throw new BadRequest(
        `${this.id} fetchMarginAdjustmentHistory () is not supported for markets of type ${market.type}`,
      );
    }
    const [endTime, query] = this.handleParamInteger(params, 'until');
    const endpoint = market.linear
      ? 'fapiPrivateGetPositionMarginHistory'
      : 'dapiPrivateGetPositionMarginHistory';
    // The word for the type is turned into the exchange's own value by marginChangeOf. As params
    // are spread last, a type given there would take its place.
    const response = await this[endpoint]({
      symbol: market.id,
      type: marginChangeOf(type),
      startTime: since,
      limit,
      endTime,
      ...query,
    });
    // The start and the limit are applied once more to the parsed records, together with the
    // unified symbol rather than the market id.
    return this.filterBySymbolSinceLimit(
      this.parseMarginModifications(response),
      market.symbol,
      since,
      limit,
    );
  }

  /**
   * Serves both the answer to a change and the records of the history. The market passed in helps
   * to resolve the symbol, which is looked for among swaps.
   */
  override parseMarginModification(raw: Dict, market?: Market): MarginModification {
    return parseMarginChange(this, raw, this.marketOf(raw, market, 'swap'));
  }
}
