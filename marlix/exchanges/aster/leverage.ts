/*
 * Changes and reads the settings of perpetual positions. Leverages and margin modes are two
 * readings of the same position risk list, so parseLeverage() builds on parseMarginMode(). Adding
 * and reducing margin share one helper, which differs only by the kind of change sent. Translation
 * between common words and those of the exchange, and checks of its answers, are left to the
 * shared position settings helpers.
 */
import { ArgumentsRequired } from '../../base/errors.ts';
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
  checkLeverage,
  leverageBySide,
  marginChangeOf,
  marginTypeOf,
  parseMarginChange,
  REDUCE,
  requireMarginChange,
  type MarginChange,
} from '../../protocols/binance/positionSettings.ts';
import { AsterPositions } from './positions.ts';

/** How positions are held: leverage, margin mode, position mode, and the margin of an isolated one. */
export class AsterLeverage extends AsterPositions {
  override async setLeverage(leverage: number, symbol?: Str, params: Dict = {}): Promise<Dict> {
    this.checkRequiredArgument('setLeverage', symbol, 'symbol');
    // Symbol and leverage are checked first, so bad input fails before markets are loaded or
    // anything is signed.
    checkLeverage(this, leverage);
    await this.loadMarketsAndSignIn();
    return this.fapiPrivatePostV3Leverage({ symbol: this.marketId(symbol), leverage, ...params });
  }

  /** In hedged mode a market shows the side that the exchange lists last. */
  override async fetchLeverages(symbols?: Strings, params: Dict = {}) {
    await this.loadMarketsAndSignIn();
    // The symbols are not sent. The request covers whatever `params` asks for, and the symbols are
    // applied when the list is parsed.
    const response = await this.fapiPrivateGetV3PositionRisk(params);
    return this.parseLeverages(response, this.marketSymbols(symbols), 'symbol');
  }

  override parseLeverage(raw: Dict, market?: Market): Leverage {
    // The margin mode gives symbol, mode and `info`; the leverage fields are laid over them.
    return { ...this.parseMarginMode(raw, market), ...leverageBySide(raw) };
  }

  override async setMarginMode(marginMode: string, symbol?: Str, params: Dict = {}): Promise<Dict> {
    this.checkRequiredArgument('setMarginMode', symbol, 'symbol');
    // Translated before signing in, so the request carries the exchange's word for the mode and
    // not the caller's.
    const marginType = marginTypeOf(this, marginMode);
    await this.loadMarketsAndSignIn();
    return this.fapiPrivatePostV3MarginType({ symbol: this.marketId(symbol), marginType, ...params });
  }

  override async fetchMarginModes(symbols?: Strings, params: Dict = {}) {
    await this.loadMarketsAndSignIn();
    const response = await this.fapiPrivateGetV3PositionRisk(params);
    return this.parseMarginModes(response, this.marketSymbols(symbols), 'symbol');
  }

  /**
   * The mode is put in lower case, so "ISOLATED" reads "isolated"; an empty text becomes
   * undefined.
   */
  override parseMarginMode(raw: Dict, market?: Market): MarginMode {
    return {
      symbol: this.marketOf(raw, market, 'swap').symbol,
      marginMode: this.safeStringLower(raw, 'marginType') || undefined,
      info: raw,
    };
  }

  /** Holds for all markets, whatever the symbol. */
  override async setPositionMode(hedged: boolean, symbol?: Str, params: Dict = {}): Promise<Dict> {
    // The flag travels as the text "true" or "false", not as a boolean. The symbol is ignored.
    return this.fapiPrivatePostV3PositionSideDual({ dualSidePosition: hedged ? 'true' : 'false', ...params });
  }

  override async fetchPositionMode(symbol?: Str, params: Dict = {}): Promise<PositionMode> {
    const response = await this.fapiPrivateGetV3PositionSideDual(params);
    return { info: response, hedged: this.safeBool(response, 'dualSidePosition') };
  }

  override async addMargin(symbol: string, amount: number, params: Dict = {}) {
    return this.modifyMarginHelper(symbol, amount, ADD, params);
  }

  override async reduceMargin(symbol: string, amount: number, params: Dict = {}) {
    return this.modifyMarginHelper(symbol, amount, REDUCE, params);
  }

  /**
   * Both directions take a positive amount by the same path; `type` alone tells whether margin is
   * added or taken away.
   */
  async modifyMarginHelper(
    symbol: string,
    amount: number,
    type: MarginChange,
    params: Dict = {},
  ): Promise<MarginModification> {
    await this.loadMarketsAndSignIn();
    const market = this.market(symbol);
    // The amount is rounded to the precision of the settlement currency, or of the quote currency
    // if the market names none.
    const response = await this.fapiPrivatePostV3PositionMargin({
      type,
      symbol: market.id,
      amount: this.currencyToPrecision(market.settle ?? market.quote, amount),
      ...params,
    });
    const raw = this.recordOf(response);
    // The answer is checked against the requested change before it is parsed, since the result
    // below takes its type from the request and would report an addition or reduction either way.
    requireMarginChange(this, type, raw);
    const change = this.parseMarginModification(raw, market);
    return { ...change, type: type === ADD ? 'add' : 'reduce', code: market.quote };
  }

  /** The type is "add" or "reduce". */
  override async fetchMarginAdjustmentHistory(
    symbol?: Str,
    type?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ) {
    // The symbol may be left out by the signature but not by this operation, so its absence is
    // reported before any request.
    if (!this.valueIsDefined(symbol)) {
      throw new ArgumentsRequired(`${this.id} fetchMarginAdjustmentHistory () requires a symbol argument`);
    }
    await this.loadMarketsAndSignIn();
    const market = this.market(symbol);
    const request = {
      symbol: market.id,
      type: marginChangeOf(type),
      ...this.rangeQuery(since, limit, params),
    };
    // The entries are parsed without a market, each finding its own by the raw symbol as a
    // perpetual. The filter after it then applies symbol, start and limit to the common records.
    const changes = this.parseMarginModifications(await this.fapiPrivateGetV3PositionMarginHistory(request));
    return this.filterBySymbolSinceLimit(changes, market.symbol, since, limit);
  }

  /**
   * Shared by the history and by modifyMarginHelper(), which passes the market it already knows.
   */
  override parseMarginModification(raw: Dict, market?: Market): MarginModification {
    return parseMarginChange(this, raw, this.marketOf(raw, market, 'swap'));
  }
}
