/*
 * Reads positions, margin modes and leverage of perpetuals and changes their settings. The three
 * reading calls share one request, fetchContracts, and parsePosition and parseLeverage both build
 * on parseMarginMode, so the symbol and mode are worked out in one place. The two setters check
 * their arguments before swapRequest loads the account group and refuses markets that are not
 * swaps. Margin changes meet in modifyMarginHelper, where the sign of the amount gives the
 * direction. Leverage tiers come from the public contract list and need no account.
 */
import { BadRequest, BadSymbol } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Dict,
  Leverage,
  LeverageTier,
  MarginMode,
  MarginModification,
  Market,
  Position,
  Str,
  Strings,
} from '../../base/records.ts';
import { AscendexFunds } from './funds.ts';

/**
 * Used in both directions: setMarginMode takes the word to send from here, and parseMarginMode
 * uses it to recognise the exchange's answer. Both "cross" and "crossed" are accepted.
 */
const marginTypes = { cross: 'crossed', crossed: 'crossed', isolated: 'isolated' };

/** Positions in perpetuals, their leverage and their margin. */
export class AscendexPositions extends AscendexFunds {
  override async fetchPositions(symbols?: Strings, params: Dict = {}) {
    return this.parsePositions(await this.fetchContracts(params), symbols);
  }

  override async fetchMarginModes(symbols?: Strings, params: Dict = {}) {
    // The last argument names the raw field that holds the market's id.
    return this.parseMarginModes(await this.fetchContracts(params), this.marketSymbols(symbols), 'symbol');
  }

  override async fetchLeverages(symbols?: Strings, params: Dict = {}) {
    return this.parseLeverages(await this.fetchContracts(params), this.marketSymbols(symbols), 'symbol');
  }

  /** One entry for each market tells its position and its settings. */
  private async fetchContracts(params: Dict): Promise<Dict[]> {
    // The params follow the group, so a caller's own field replaces the loaded one.
    const response = await this.v2PrivateAccountGroupGetFuturesPosition({
      ...(await this.loadGroup()),
      ...params,
    });
    return this.safeRecords(this.dataOf(response), 'contracts');
  }

  override parsePosition(raw: Dict, market?: Market): Position {
    const { symbol, marginMode } = this.parseMarginMode(raw, market);
    // The sign is dropped because the side has a field of its own. A position of "-2" at a mark
    // price of "100" gives 2 contracts and a notional of 200.
    const contracts = Precise.stringAbs(this.safeString(raw, 'position'));
    // Collateral is given for isolated positions only; under cross margin it stays undefined.
    return this.safePosition({
      id: undefined,
      symbol,
      timestamp: undefined,
      side: this.safeStringLower(raw, 'side'),
      contracts: this.parseNumber(contracts),
      notional: this.parseNumber(Precise.stringMul(contracts, this.safeString(raw, 'markPrice'))),
      marginMode,
      collateral: marginMode === 'isolated' ? this.safeNumber(raw, 'isolatedMargin') : undefined,
      leverage: this.safeInteger(raw, 'leverage'),
      entryPrice: this.safeNumber(raw, 'avgOpenPrice'),
      markPrice: this.safeNumber(raw, 'markPrice'),
      unrealizedPnl: this.safeNumber(raw, 'unrealizedPnl'),
      stopLossPrice: this.safeNumber(raw, 'stopLossPrice'),
      takeProfitPrice: this.safeNumber(raw, 'takeProfitPrice'),
      info: raw,
    });
  }

  override parseMarginMode(raw: Dict, market?: Market): MarginMode {
    // Whatever the table does not map to "crossed", a missing type included, is reported as
    // isolated.
    return {
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      marginMode: this.safeString(marginTypes, raw.marginType) === 'crossed' ? 'cross' : 'isolated',
      info: raw,
    };
  }

  override parseLeverage(raw: Dict, market?: Market): Leverage {
    const leverage = this.safeInteger(raw, 'leverage');
    // The exchange gives one leverage for the market, so long and short report the same number.
    return { ...this.parseMarginMode(raw, market), longLeverage: leverage, shortLeverage: leverage };
  }

  override async setLeverage(leverage: number, symbol?: Str, params: Dict = {}): Promise<Dict> {
    this.checkRequiredArgument('setLeverage', symbol, 'symbol');
    // The range is tested in the positive and then negated so that NaN is refused too: each
    // comparison with NaN is false. Both 1 and 100 are allowed.
    if (!(leverage >= 1 && leverage <= 100))
      throw new BadRequest(`${this.id} leverage should be between 1 and 100`);
    const request = await this.swapRequest('setLeverage', symbol);
    return this.v2PrivateAccountGroupPostFuturesLeverage({ ...request, leverage, ...params });
  }

  override async setMarginMode(marginMode: string, symbol?: Str, params: Dict = {}): Promise<Dict> {
    this.checkRequiredArgument('setMarginMode', symbol, 'symbol');
    // "Cross" becomes "crossed" and "ISOLATED" becomes "isolated". An unknown word gives undefined
    // and is refused before any request.
    const marginType = this.safeString(marginTypes, marginMode.toLowerCase());
    if (marginType === undefined) {
      throw new BadRequest(`${this.id} setMarginMode() marginMode argument should be isolated or cross`);
    }
    const request = await this.swapRequest('setMarginMode', symbol);
    return this.v2PrivateAccountGroupPostFuturesMarginType({ ...request, marginType, ...params });
  }

  private async swapRequest(operation: string, symbol: string): Promise<Dict> {
    // The group is loaded before the market is looked up, because the lookup is synchronous and
    // needs loaded markets.
    const group = await this.loadGroup();
    const market = this.market(symbol);
    if (market.swap) return { ...group, symbol: market.id };
    throw new BadSymbol(`${this.id} ${operation}() supports swap contracts only`);
  }

  override async addMargin(symbol: string, amount: number, params: Dict = {}) {
    return this.modifyMarginHelper(symbol, amount, 'add', params);
  }

  /** Reduces, whatever the sign of the amount. */
  override async reduceMargin(symbol: string, amount: number, params: Dict = {}) {
    // Both 5 and -5 become -5, since the helper expects a reduction below zero.
    return this.modifyMarginHelper(symbol, -Math.abs(amount), 'reduce', params);
  }

  /** The amount of a reduction is below zero. */
  async modifyMarginHelper(
    symbol: string,
    amount: number,
    type: 'add' | 'reduce',
    params: Dict = {},
  ): Promise<MarginModification> {
    const group = await this.loadGroup();
    const market = this.market(symbol);
    // The sign is sent as it is: the same endpoint adds and reduces, and the request has no other
    // field for the direction.
    const request = { ...group, symbol: market.id, amount: this.numberToString(amount), ...params };
    const response = await this.v2PrivateAccountGroupPostFuturesIsolatedPositionMargin(request);
    const change = this.parseMarginModification(response, market);
    // A response code other than "0" gives the status "failed", which is reported under the name
    // of the method called, addMargin or reduceMargin.
    this.requireProof(`${type}Margin`, change.status === 'ok');
    // Type and amount come from the call, not from the response. A reduction sent as -5 is
    // returned as 5.
    return { ...change, type, amount: this.parseNumber(type === 'reduce' ? Math.abs(amount) : amount) };
  }

  override parseMarginModification(response: Dict, market?: Market): MarginModification {
    // Symbol and currency are taken from the market passed in, so without one both are undefined.
    return {
      symbol: market?.symbol as string,
      marginMode: 'isolated',
      code: market?.quote,
      status: this.safeString(response, 'code') === '0' ? 'ok' : 'failed',
      info: response,
    };
  }

  override async fetchLeverageTiers(symbols?: Strings, params: Dict = {}) {
    // The request is public, so the markets are enough and no account group is loaded.
    await this.loadMarkets();
    const contracts = this.recordsOf(this.dataOf(await this.v2PublicGetFuturesContract(params)));
    return this.parseLeverageTiers(contracts, symbols, 'symbol');
  }

  override parseMarketLeverageTiers(raw: Dict, market?: Market): LeverageTier[] {
    const { symbol, quote } = this.safeMarket(this.safeString(raw, 'symbol'), market, undefined, 'contract');
    // Tiers are numbered from 1 in the order the exchange lists them. The bounds are looked up
    // under two spellings. The highest leverage is the inverse of the initial margin rate: "0.05"
    // gives 1 / 0.05 = 20.
    return this.safeRecords(raw, 'marginRequirements').map((tier, place) => ({
      tier: place + 1,
      symbol,
      currency: quote,
      minNotional: this.safeNumber2(tier, 'positionNotionalLowerBound', 'positionNotionalLowerbound'),
      maxNotional: this.safeNumber2(tier, 'positionNotionalUpperBound', 'positionNotionalUpperbound'),
      maintenanceMarginRate: this.safeNumber(tier, 'maintenanceMarginRate'),
      maxLeverage: this.parseNumber(Precise.stringDiv('1', this.safeString(tier, 'initialMarginRate'))),
      info: tier,
    }));
  }
}
