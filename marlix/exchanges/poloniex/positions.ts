/*
 * Reads open contract positions, and reads or changes their leverage, margin and position mode.
 * The requests go to the contract endpoints, and the parse methods turn the answers into the base
 * records. Both leverage calls get their margin mode from requiredMarginMode(), which throws
 * before anything is sent if there is none. Adding and reducing margin meet in
 * modifyMarginHelper(), which also checks that the answer proves the change.
 */
import { ArgumentsRequired } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Dict,
  Leverage,
  MarginModification,
  Market,
  Position,
  PositionMode,
  Str,
  Strings,
} from '../../base/records.ts';
import { PoloniexFunds } from './funds.ts';

/**
 * Covers two vocabularies: LONG and SHORT come from `posSide`, BUY and SELL from `side`.
 */
const positionSides = { LONG: 'long', SHORT: 'short', BUY: 'long', SELL: 'short' };

/** Positions, with their leverage and margin. */
export class PoloniexPositions extends PoloniexFunds {
  override async fetchPositions(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // The request does not carry the wanted symbols; they are handed to parsePositions() to narrow
    // the answer.
    const wanted = this.marketSymbols(symbols);
    const response = await this.swapPrivateGetV3TradePositionOpens(params);
    return this.parsePositions(this.safeList(response, 'data'), wanted);
  }

  override parsePosition(raw: Dict, market?: Market): Position {
    // The initial margin serves three fields: it is the collateral, the initial margin, and a
    // factor of the notional value. A margin of 50 at leverage 10 gives a notional of 500. With
    // `posSide` "BOTH" the direction is read from `side`, so "SELL" gives "short", while a
    // `posSide` of "LONG" gives "long" directly.
    const margin = this.safeString(raw, 'im');
    return this.safePosition({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      timestamp: this.safeInteger(raw, 'cTime'),
      side: this.translate(positionSides, this.safeString(raw, raw.posSide === 'BOTH' ? 'side' : 'posSide')),
      marginMode: this.safeStringLower(raw, 'mgnMode'),
      contracts: this.safeNumber(raw, 'qty'),
      notional: this.parseNumber(Precise.stringMul(this.safeString(raw, 'lever'), margin)),
      leverage: this.safeInteger(raw, 'lever'),
      entryPrice: this.safeNumber(raw, 'openAvgPx'),
      markPrice: this.safeNumber(raw, 'markPx'),
      liquidationPrice: this.safeNumber(raw, 'liqPx'),
      stopLossPrice: this.safeNumber(raw, 'slTrgPx'),
      takeProfitPrice: this.safeNumber(raw, 'tpTrgPx'),
      unrealizedPnl: this.safeNumber(raw, 'upl'),
      collateral: this.parseNumber(margin),
      initialMargin: this.parseNumber(margin),
      maintenanceMargin: this.safeNumber(raw, 'mm'),
      marginRatio: this.safeNumber(raw, 'mgnRatio'),
    });
  }

  /** Needs the parameter `marginMode`; with `hedged` also `posSide` ("LONG", "SHORT"), which is else "BOTH". */
  override async setLeverage(leverage: number, symbol?: Str, params: Dict = {}): Promise<Dict> {
    const market = await this.requiredMarket('setLeverage', symbol);
    const [mgnMode, { hedged, posSide, ...query }] = this.requiredMarginMode('setLeverage', params);
    if (hedged === true && !posSide) {
      throw new ArgumentsRequired(
        `${this.id} setLeverage() requires a posSide parameter for hedged mode: "LONG" or "SHORT"`,
      );
    }
    // The query is spread last, so a remaining parameter of the caller can replace a value set
    // here.
    return this.swapPrivatePostV3PositionLeverage({
      lever: leverage,
      mgnMode,
      posSide: posSide || 'BOTH',
      symbol: market.id,
      ...query,
    });
  }

  /** Needs the parameter `marginMode`. */
  override async fetchLeverage(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const [mgnMode, query] = this.requiredMarginMode('fetchLeverage', params);
    const response = await this.swapPrivateGetV3PositionLeverages({ symbol: market.id, mgnMode, ...query });
    return this.parseLeverage(response, market);
  }

  /**
   * Gives the mode in upper case, "cross" as "CROSS", together with the parameters that are left.
   */
  private requiredMarginMode(methodName: string, params: Dict): [mgnMode: string, query: Dict] {
    const [marginMode, query] = this.handleMarginModeAndParams(methodName, params);
    if (marginMode) return [marginMode.toUpperCase(), query];
    throw new ArgumentsRequired(
      `${this.id} ${methodName}() requires a marginMode parameter "cross" or "isolated"`,
    );
  }

  /** An entry that is for neither side alone holds for both. */
  override parseLeverage(response: Dict, market?: Market): Leverage {
    const entries = this.safeRecords(response, 'data');
    // Picks the last entry that is not for the given side. With LONG at 10 and SHORT at 20,
    // leaving out SHORT finds 10 for the long side and leaving out LONG finds 20 for the short
    // side. A single "BOTH" entry at 5 is found both times. With no entries the result is
    // undefined.
    const lastBut = (side: string) => entries.findLast((entry) => entry.posSide !== side);
    return {
      info: response,
      symbol: this.safeSymbol(this.safeString(entries.at(-1), 'symbol'), market),
      marginMode: this.safeText(entries.at(-1), 'mgnMode'),
      longLeverage: this.safeInteger(lastBut('SHORT'), 'lever'),
      shortLeverage: this.safeInteger(lastBut('LONG'), 'lever'),
    };
  }

  override async fetchPositionMode(symbol?: Str, params: Dict = {}): Promise<PositionMode> {
    const response = await this.swapPrivateGetV3PositionMode(params);
    // Only the exact value "HEDGE" counts as hedged; a missing mode gives false.
    return { info: response, hedged: this.safeString(response.data, 'posMode') === 'HEDGE' };
  }

  override async setPositionMode(hedged: boolean, symbol?: Str, params: Dict = {}): Promise<Dict> {
    return this.swapPrivatePostV3PositionMode({ posMode: hedged ? 'HEDGE' : 'ONE_WAY', ...params });
  }

  override async addMargin(symbol: string, amount: number, params: Dict = {}) {
    return this.modifyMarginHelper(symbol, amount, 'add', params);
  }

  override async reduceMargin(symbol: string, amount: number, params: Dict = {}) {
    // The sign does not reach the exchange. The helper sends the absolute amount, so -5 goes out
    // as "5", and the direction is told by the type REDUCE.
    return this.modifyMarginHelper(symbol, -amount, 'reduce', params);
  }

  async modifyMarginHelper(
    symbol: string,
    amount: number,
    type: 'add' | 'reduce',
    params: Dict = {},
  ): Promise<MarginModification> {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.swapPrivatePostV3TradePositionMargin({
      symbol: market.id,
      amt: Precise.stringAbs(this.numberToString(amount)),
      type: type.toUpperCase(),
      posMode: 'BOTH',
      ...params,
    });
    const change = this.parseMarginModification(this.recordOf(response.data), market);
    // An amount in the answer or the code "200" counts as proof that the margin was changed; it is
    // enough to have one of them.
    this.requireProof(
      `${type}Margin`,
      change.amount !== undefined || this.safeString(response, 'code') === '200',
    );
    // The type of the call replaces the parsed one, because parseMarginModification() reads
    // anything but "ADD" as "reduce". An answer without a type would otherwise turn an added
    // margin into a reduced one.
    return { ...change, type };
  }

  /**
   * The status is always "ok" here, so a caller has to check for failure itself, as
   * modifyMarginHelper() does.
   */
  override parseMarginModification(raw: Dict, market?: Market): MarginModification {
    return {
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      type: raw.type === 'ADD' ? 'add' : 'reduce',
      amount: this.safeNumber(raw, 'amt'),
      status: 'ok',
    };
  }
}
