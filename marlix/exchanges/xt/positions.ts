/*
 * Reads contract positions and leverage tiers, and changes leverage, margin mode and margin. The
 * methods resolve a market where one is named, then let `contractFamilyOf` pick the linear or
 * inverse family and return the parameters left for the request. The family becomes part of the
 * endpoint method's name, except for the margin mode, which has one fixed path. Raw answers go
 * through the parsers here, which also accept a known market. No position or setting is remembered
 * between calls.
 */
import { ArgumentsRequired, BadRequest } from '../../base/errors.ts';
import type {
  Dict,
  LeverageTier,
  MarginModification,
  Market,
  Position,
  Str,
  Strings,
} from '../../base/records.ts';
import { XtFunds } from './funds.ts';

/**
 * The values accepted for `positionSide` when leverage or margin changes. `setMarginMode` checks
 * only that something was given.
 */
const positionSides = ['LONG', 'SHORT'];

/** Positions, with their leverage and margin. Each market has a long and a short one. */
export class XtPositions extends XtFunds {
  /**
   * Resolves to undefined when the market has no open position. The `!` at the end only satisfies
   * the declared type and checks nothing at run time.
   */
  override async fetchPosition(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const [family, query] = this.contractFamilyOf('fetchPosition', market, params);
    const response = await this[`private${family}GetFutureUserV1PositionList`]({
      symbol: market.id,
      ...query,
    });
    // The answer can hold both sides of the market, and empty ones are passed over. If long and
    // short are both open, the first in the answer is returned. A record without a readable size
    // is not equal to 0 and so counts as open.
    const raw = this.recordsOf(this.resultOf(response)).find(
      (entry) => this.safeNumber(entry, 'positionSize') !== 0,
    );
    return (raw && this.parsePosition(raw, market))!;
  }

  /**
   * One request covers one family, chosen from the symbols and parameters. The symbols are not
   * sent; they are given to `parsePositions` with the whole answer.
   */
  override async fetchPositions(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const [family, query] = this.contractFamilyOf(
      'fetchPositions',
      this.getMarketFromSymbols(symbols),
      params,
    );
    const response = await this[`private${family}GetFutureUserV1PositionList`](query);
    return this.parsePositions(this.resultOf(response), symbols);
  }

  /**
   * Collateral and initial margin are both read from `isolatedMargin`. Any `positionType` other
   * than CROSSED, a missing one included, is reported as isolated.
   */
  override parsePosition(raw: Dict, market?: Market): Position {
    const margin = this.safeNumber(raw, 'isolatedMargin');
    // The hint `contract` settles which market is meant, since an id alone may not tell a contract
    // from a spot market.
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market, undefined, 'contract');
    return this.safePosition({
      info: raw,
      symbol: this.symbolOfPosition(own),
      timestamp: undefined,
      side: this.safeStringLower(raw, 'positionSide'),
      contracts: this.safeNumber(raw, 'positionSize'),
      entryPrice: this.safeNumber(raw, 'entryPrice'),
      leverage: this.safeInteger(raw, 'leverage'),
      collateral: margin,
      initialMargin: margin,
      marginMode: this.safeString(raw, 'positionType') === 'CROSSED' ? 'cross' : 'isolated',
    });
  }

  /** `leverage` is a factor from 1 to 125. The parameter `positionSide` ("LONG", "SHORT") is required. */
  override async setLeverage(leverage: number, symbol?: Str, params: Dict = {}): Promise<Dict> {
    // The arguments are checked before the markets load, so a wrong call fails without a request.
    this.checkRequiredArgument('setLeverage', symbol, 'symbol');
    this.checkRequiredArgument('setLeverage', params.positionSide, 'positionSide', positionSides);
    // Both bounds are allowed: 1 and 125 pass, while 0.5 and 126 are refused.
    if (leverage < 1 || leverage > 125) {
      throw new BadRequest(`${this.id} setLeverage() leverage should be between 1 and 125`);
    }
    await this.loadMarkets();
    const market = this.market(symbol);
    const [family, query] = this.contractFamilyOf('setLeverage', market, params);
    // `positionSide` is not named here but reaches the request through `query`, as it does in the
    // other methods that change a position.
    return this[`private${family}PostFutureUserV1PositionAdjustLeverage`]({
      symbol: market.id,
      leverage,
      ...query,
    });
  }

  /** "cross" or "isolated". The parameter `positionSide` ("LONG", "SHORT") is required. */
  override async setMarginMode(marginMode: string, symbol?: Str, params: Dict = {}): Promise<Dict> {
    const market = await this.requiredMarket('setMarginMode', symbol);
    // Only the linear family has this path; it serves both.
    const [, query] = this.contractFamilyOf('setMarginMode', market, params);
    // The mode is matched in lower case, so "Cross" gives CROSSED. Any other word gives undefined
    // and is refused just below, before the request is sent.
    const positionType = this.safeString(
      { cross: 'CROSSED', isolated: 'ISOLATED' },
      marginMode.toLowerCase(),
    );
    if (positionType === undefined) {
      throw new BadRequest(`${this.id} setMarginMode() marginMode argument should be isolated or cross`);
    }
    if (!params.positionSide) {
      throw new ArgumentsRequired(
        `${this.id} setMarginMode() requires a positionSide parameter, either "LONG" or "SHORT"`,
      );
    }
    return this.privateLinearPostFutureUserV1PositionChangeType({
      positionType,
      symbol: market.id,
      ...query,
    });
  }

  /**
   * `amount` is in the currency of the margin. The parameter `positionSide` ("LONG", "SHORT") is required. General retry
   * settings never repeat it.
   */
  override async addMargin(symbol: string, amount: number, params: Dict = {}) {
    return this.modifyMarginHelper(symbol, amount, 'ADD', params);
  }

  /** Behaves like {@link addMargin}. */
  override async reduceMargin(symbol: string, amount: number, params: Dict = {}) {
    return this.modifyMarginHelper(symbol, amount, 'SUB', params);
  }

  /**
   * Serves both `addMargin` and `reduceMargin`. The amount is sent as given, and the direction
   * lies in `type`, ADD or SUB, not in a sign.
   */
  async modifyMarginHelper(symbol: string, amount: number, type: string, params: Dict = {}) {
    this.checkRequiredArgument('modifyMarginHelper', params.positionSide, 'positionSide', positionSides);
    await this.loadMarkets();
    const market = this.market(symbol);
    const [family, query] = this.contractFamilyOf('modifyMarginHelper', market, params);
    const request = { symbol: market.id, margin: amount, type, ...query };
    const response = await this[`private${family}PostFutureUserV1PositionMargin`](request);
    // The confirmation is checked before the answer is parsed, and under the name of the public
    // method, so that an error names the call the user made.
    this.requireProof(type === 'ADD' ? 'addMargin' : 'reduceMargin', this.isConfirmed(response));
    return this.parseMarginModification(response, market);
  }

  /**
   * Takes nothing out of the answer but keeps it whole in `info`. The symbol comes from the market
   * passed in, and amount and type are not filled in.
   */
  override parseMarginModification(response: Dict, market?: Market): MarginModification {
    return this.withDatetimes({
      info: response,
      symbol: this.safeSymbol(undefined, market),
      timestamp: undefined,
    });
  }

  /**
   * Asks for the brackets of a whole family at once. As in `fetchPositions`, the symbols help to
   * choose the family and are then passed to the parser, not to the exchange.
   */
  override async fetchLeverageTiers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const [family, query] = this.contractFamilyOf(
      'fetchLeverageTiers',
      this.getMarketFromSymbols(symbols),
      params,
    );
    const response = await this[`public${family}GetFutureMarketV1PublicLeverageBracketList`](query);
    return this.parseLeverageTiers(this.recordsOf(this.resultOf(response)), symbols, 'symbol');
  }

  /**
   * Uses the detail endpoint for one market, so the result is a single record and goes straight to
   * `parseMarketLeverageTiers`.
   */
  override async fetchMarketLeverageTiers(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const [family, query] = this.contractFamilyOf('fetchMarketLeverageTiers', market, params);
    const request = { symbol: market.id, ...query };
    const response = await this[`public${family}GetFutureMarketV1PublicLeverageBracketDetail`](request);
    return this.parseMarketLeverageTiers(this.resultOf(response), market);
  }

  override parseMarketLeverageTiers(raw: Dict, market?: Market): LeverageTier[] {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market, '_', 'contract');
    const brackets = this.safeRecords(raw, 'leverageBrackets');
    // A bracket states only its upper end, so its lower end is taken from the one before. Upper
    // ends of 5000 and 20000 give the tiers 0 to 5000 and 5000 to 20000. The first bracket has no
    // predecessor and starts at the default 0. This relies on the exchange listing brackets in
    // ascending order, as they are not sorted here.
    return brackets.map((bracket, place) => ({
      tier: this.safeInteger(bracket, 'bracket'),
      symbol: own.symbol,
      currency: own.settle,
      minNotional: this.safeNumber(brackets[place - 1], 'maxNominalValue', 0),
      maxNotional: this.safeNumber(bracket, 'maxNominalValue'),
      maintenanceMarginRate: this.safeNumber(bracket, 'maintMarginRate'),
      maxLeverage: this.safeNumber(bracket, 'maxLeverage'),
      info: bracket,
    }));
  }
}
