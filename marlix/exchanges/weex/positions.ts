/*
 * Reads and closes contract positions, and reads and changes their margin mode, leverage, position
 * mode and margin. Margin mode, leverage and position mode of a market are parsed from the same
 * symbol configuration record, through `fetchSymbolConfig`. Writing is split differently: margin
 * mode and position mode go to one endpoint and leverage to another. The small tables at the top
 * translate between the exchange's words and the common ones in both directions. Symbols can be
 * resolved only after `loadMarkets`, so the public methods await it, directly or through a helper,
 * before looking one up.
 */
import { ArgumentsRequired, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Dict,
  Leverage,
  MarginMode,
  MarginModification,
  Market,
  Order,
  OrderSide,
  Position,
  PositionMode,
  Str,
  Strings,
} from '../../base/records.ts';
import { invertFlatStringDictionary } from '../../base/support/index.ts';
import { WeexFunds } from './funds.ts';

const marginModes = { CROSSED: 'cross', ISOLATED: 'isolated' };
/**
 * Derived from the table above, so that reading and writing cannot drift apart: "CROSSED" reads as
 * "cross", and "cross" is written as "CROSSED".
 */
const ownMarginModes = invertFlatStringDictionary(marginModes);
const isHedgedByMode = { SEPARATED: true, COMBINED: false };
/**
 * If the caller passes one of these fields, `setLeverage` leaves its own `leverage` argument out
 * of the request.
 */
const leverageFields = ['isolatedLongLeverage', 'isolatedShortLeverage', 'crossLeverage'];
/**
 * The names under which a caller may give the position's id. The request itself uses only the last
 * one.
 */
const positionIdNames = ['positionId', 'id', 'isolatedPositionId'];

/**
 * These two values are sent as the `type` of a margin change, and are compared again when the
 * result is labelled "add" or "reduce".
 */
const ADD_MARGIN = 1;
const REDUCE_MARGIN = 2;

/** Positions, their modes, leverage and margin. */
export class WeexPositions extends WeexFunds {
  /**
   * The request names no symbols: all positions are asked for, and `wanted` is handed to the
   * parser to narrow them down.
   */
  override async fetchPositions(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols);
    return this.parsePositions(await this.contractPrivateGetCapiV3AccountPositionAllPosition(params), wanted);
  }

  override async fetchPositionsForSymbol(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.contractPrivateGetCapiV3AccountPositionSinglePosition({
      symbol: market.id,
      ...params,
    });
    return this.parsePositions(response, [market.symbol]);
  }

  override async fetchPosition(symbol: string, params: Dict = {}): Promise<Position> {
    // Only the first parsed position is returned, even if the market holds a long and a short one.
    // The `!` affects the type checker alone: an empty list gives undefined.
    return (await this.fetchPositionsForSymbol(symbol, params))[0]!;
  }

  override parsePosition(raw: Dict, market?: Market): Position {
    this.checkEntry(raw);
    // The "contract" hint matters because the same id could otherwise be resolved to a spot
    // market.
    const own = this.safeMarket(this.safeString2(raw, 'symbol', 'coinId'), market, undefined, 'contract');
    // The entry price is derived by dividing the opening value by the size: 3000 over 0.5 gives
    // 6000. Any margin type other than "ISOLATED", a missing one included, is reported as cross.
    return this.safePosition({
      id: this.safeString2(raw, 'id', 'positionId'),
      symbol: this.symbolOfPosition(own),
      timestamp: this.safeInteger(raw, 'createdTime'),
      lastUpdateTimestamp: this.safeInteger(raw, 'updatedTime'),
      side: this.safeStringLower(raw, 'side'),
      marginMode: this.safeString2(raw, 'marginType', 'marginMode') === 'ISOLATED' ? 'isolated' : 'cross',
      hedged: this.safeBool(isHedgedByMode, this.safeString(raw, 'separatedMode', '')),
      contracts: this.safeNumber(raw, 'size'),
      notional: this.safeNumber(raw, 'openValue'),
      entryPrice: this.parseNumber(
        Precise.stringDiv(this.safeString(raw, 'openValue'), this.safeString(raw, 'size')),
      ),
      leverage: this.safeNumber(raw, 'leverage'),
      unrealizedPnl: this.safeNumber(raw, 'unrealizePnl'),
      liquidationPrice: this.safeNumberOmitZero(raw, 'liquidatePrice'),
      initialMargin: this.safeNumber(raw, 'marginSize'),
      info: raw,
    });
  }

  override async closeAllPositions(params: Dict = {}) {
    await this.loadMarkets();
    // No symbol is sent, and that is what makes this request differ from the one of
    // `closePosition`.
    return this.parsePositions(await this.closePositions('closeAllPositions', params));
  }

  /** Closes all positions of the market. So a `side` is refused while both a long and a short one are open. */
  override async closePosition(symbol: string, side?: OrderSide, params: Dict = {}): Promise<Order> {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The check costs an extra request, so it is made only when a side is given. It has to come
    // before the closing request, which names a market but no side. `side` itself is never sent,
    // nor compared with the position that is open.
    if (side && (await this.holdsBothSides(market))) {
      throw new NotSupported(
        `${this.id} closePosition() cannot close one side alone: both positions would be closed`,
      );
    }
    const results = await this.closePositions('closePosition', { symbol: market.id, ...params });
    // Only the first result is returned. An empty list means that nothing was open, so the method
    // then gives undefined instead of failing for want of an order id.
    const [order] = this.parseOrders(results, market);
    return order ? this.requireOrderId(order, 'closePosition') : undefined!;
  }

  /** An empty list says that there was none. */
  private async closePositions(methodName: string, request: Dict): Promise<Dict[]> {
    const response = await this.contractPrivatePostCapiV3ClosePositions(request);
    // Both closing methods go through the answer as a list, so anything else is reported here,
    // under the name of the method that was called.
    this.requireOrderProof(Array.isArray(response), methodName);
    return response;
  }

  private async holdsBothSides(market: Market): Promise<boolean> {
    const response = await this.contractPrivateGetCapiV3AccountPositionSinglePosition({ symbol: market.id });
    // Entries with a size of zero do not count as open. An entry without a size does, since
    // `Number(undefined)` is NaN and NaN differs from 0, so in doubt the close is refused.
    const open = this.parsePositions(response).filter(({ contracts }) => Number(contracts) !== 0);
    return new Set(open.map(({ side }) => side)).size > 1;
  }

  /** Margin mode, leverage and position mode stand in one record for each market. */
  private async fetchSymbolConfig(symbol: Str, params: Dict): Promise<[response: Dict, market: Market]> {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The market is returned along with the answer so that callers can parse the record without
    // resolving the symbol again.
    return [await this.contractPrivateGetCapiV3AccountSymbolConfig({ symbol: market.id, ...params }), market];
  }

  override async fetchMarginMode(symbol: string, params: Dict = {}) {
    const [response, market] = await this.fetchSymbolConfig(symbol, params);
    return this.parseMarginMode(this.recordOf(response), market);
  }

  override async fetchMarginModes(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols);
    // Leaving the symbol out of the request asks for the configuration of all markets at once;
    // "symbol" names the field by which the records are matched to `wanted`.
    return this.parseMarginModes(
      await this.contractPrivateGetCapiV3AccountSymbolConfig(params),
      wanted,
      'symbol',
    );
  }

  override parseMarginMode(raw: Dict, market?: Market): MarginMode {
    const marginMode = this.parseMarginType(this.safeString(raw, 'marginType'));
    return { symbol: this.swapSymbol(raw, market), marginMode, info: raw };
  }

  parseMarginType(marginType: Str): Str {
    return this.translate(marginModes, marginType);
  }

  /**
   * Only "cross" and "isolated", in exactly this spelling, have an entry. Anything else throws
   * before a request is sent.
   */
  encodeMarginMode(marginMode: string): string {
    const marginType = this.safeString(ownMarginModes, marginMode);
    if (marginType !== undefined) return marginType;
    throw new ArgumentsRequired(`${this.id} marginMode must be either cross or isolated`);
  }

  override async setMarginMode(marginMode: string, symbol?: Str, params: Dict = {}): Promise<Dict> {
    this.checkRequiredArgument('setMarginMode', symbol, 'symbol');
    await this.loadMarkets();
    const request = { symbol: this.marketId(symbol), marginType: this.encodeMarginMode(marginMode) };
    // `params` is spread last, so a caller's own `symbol` or `marginType` replaces the one built
    // here.
    return this.contractPrivatePostCapiV3AccountMarginType({ ...request, ...params });
  }

  override async fetchLeverage(symbol: string, params: Dict = {}) {
    const [response, market] = await this.fetchSymbolConfig(symbol, params);
    return this.parseLeverage(this.recordOf(response), market);
  }

  override async fetchLeverages(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols);
    return this.parseLeverages(
      await this.contractPrivateGetCapiV3AccountSymbolConfig(params),
      wanted,
      'symbol',
    );
  }

  override parseLeverage(raw: Dict, market?: Market): Leverage {
    const marginMode = this.parseMarginType(this.safeString(raw, 'marginType'));
    // Cross margin has a single leverage, which is reported for both long and short. Isolated
    // margin has one for each side, and these fields are also read when the margin mode is
    // unknown.
    const isCross = marginMode === 'cross';
    return {
      symbol: this.swapSymbol(raw, market),
      marginMode,
      longLeverage: this.safeNumber(raw, isCross ? 'crossLeverage' : 'isolatedLongLeverage'),
      shortLeverage: this.safeNumber(raw, isCross ? 'crossLeverage' : 'isolatedShortLeverage'),
      info: raw,
    };
  }

  override async setLeverage(leverage: number, symbol?: Str, params: Dict = {}): Promise<Dict> {
    this.checkRequiredArgument('setLeverage', symbol, 'symbol');
    await this.loadMarkets();
    const [marginMode, query] = this.handleMarginModeAndParams('setLeverage', params);
    // With a leverage of 10, isolated mode sends 10 for both long and short. Cross mode, or no
    // mode at all, sends 10 as `crossLeverage`.
    const leverages =
      marginMode === 'isolated'
        ? { isolatedLongLeverage: leverage, isolatedShortLeverage: leverage }
        : { crossLeverage: leverage };
    // Without a margin mode, `marginType` stays undefined instead of reaching `encodeMarginMode`,
    // which would throw. When the caller gave a leverage field, the condition is false, and
    // spreading false adds nothing.
    return this.contractPrivatePostCapiV3AccountLeverage({
      symbol: this.marketId(symbol),
      marginType: marginMode && this.encodeMarginMode(marginMode),
      ...(this.safeValueN(query, leverageFields) === undefined && leverages),
      ...query,
    });
  }

  override async fetchPositionMode(symbol?: Str, params: Dict = {}): Promise<PositionMode> {
    this.checkRequiredArgument('fetchPositionMode', symbol, 'symbol');
    const [response] = await this.fetchSymbolConfig(symbol, params);
    // Only "SEPARATED" counts as hedged; any other value, or none, is reported as not hedged.
    return {
      hedged: this.safeString(this.recordOf(response), 'separatedType') === 'SEPARATED',
      info: response,
    };
  }

  /** For one market; needs the parameter `marginMode`, which it sets too. */
  override async setPositionMode(hedged: boolean, symbol?: Str, params: Dict = {}): Promise<Dict> {
    this.checkRequiredArgument('setPositionMode', symbol, 'symbol');
    await this.loadMarkets();
    const [marginMode, query] = this.handleMarginModeAndParams('setPositionMode', params);
    // The mode is demanded and not guessed, because this endpoint is the one `setMarginMode` uses:
    // a default could switch the market's margin mode unnoticed.
    if (marginMode === undefined) {
      throw new ArgumentsRequired(
        `${this.id} setPositionMode() also sets marginMode, so a marginMode parameter is required`,
      );
    }
    return this.contractPrivatePostCapiV3AccountMarginType({
      symbol: this.marketId(symbol),
      marginType: this.encodeMarginMode(marginMode),
      separatedType: hedged ? 'SEPARATED' : 'COMBINED',
      ...query,
    });
  }

  override async addMargin(symbol: string, amount: number, params: Dict = {}) {
    return this.modifyMarginHelper(symbol, amount, ADD_MARGIN, params);
  }

  override async reduceMargin(symbol: string, amount: number, params: Dict = {}) {
    return this.modifyMarginHelper(symbol, amount, REDUCE_MARGIN, params);
  }

  /** Needs the parameter `positionId`. */
  async modifyMarginHelper(
    symbol: string,
    amount: number,
    type: 1 | 2,
    params: Dict = {},
  ): Promise<MarginModification> {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The first name that has a value wins. All three are omitted from the request below, so the
    // id is sent once, as `isolatedPositionId`.
    const isolatedPositionId = this.safeStringN(params, positionIdNames);
    if (isolatedPositionId === undefined) {
      throw new ArgumentsRequired(`${this.id} modifyMarginHelper() requires a positionId parameter`);
    }
    const response = await this.contractPrivatePostCapiV3AccountPositionMargin({
      isolatedPositionId,
      amount: this.costToPrecision(symbol, amount),
      type,
      ...this.omit(params, positionIdNames),
    });
    // The parser fills in neither amount nor direction, so both are added here from the arguments.
    // The amount is the one the caller passed, not the text rounded by `costToPrecision` that was
    // sent.
    const change = { amount: this.parseNumber(amount), type: type === ADD_MARGIN ? 'add' : 'reduce' };
    return { ...this.parseMarginModification(response, market), ...change };
  }

  /** A change that failed has raised before it gets here. */
  override parseMarginModification(raw: Dict, market?: Market): MarginModification {
    return this.withDatetimes({
      symbol: this.safeSymbol(undefined, market),
      marginMode: 'isolated',
      code: market?.settle,
      status: 'ok',
      timestamp: this.safeInteger(raw, 'requestTime'),
      info: raw,
    });
  }
}
