/*
 * Reads a user's open positions on Hyperliquid and changes their leverage, margin mode and
 * isolated margin. Reading posts a `clearinghouseState` query for one DEX and turns the entries of
 * `assetPositions` into unified positions. The setters of leverage and of margin mode both end in
 * one signed `updateLeverage` action, which carries the two together; adding and reducing margin
 * both end in one signed `updateIsolatedMargin` action. A symbol can be resolved only once the
 * markets are loaded, so each path loads them first.
 */
import { ArgumentsRequired, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, MarginModification, Market, Position, Str, Strings } from '../../base/records.ts';
import { HyperliquidFunds } from './funds.ts';

/** Positions, their leverage and their margin. */
export class HyperliquidPositions extends HyperliquidFunds {
  override async fetchPosition(symbol: string, params: Dict = {}) {
    const [position] = await this.fetchPositions([symbol], params);
    // With no position found the caller gets an empty object, not undefined, so test a field such
    // as `symbol` rather than the result itself.
    return position ?? ({} as Position);
  }

  /** Those of one DEX: the main one, or that of the symbols. */
  override async fetchPositions(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const [user, query] = this.handlePublicAddress('fetchPositions', params);
    const dex = this.getDexFromSymbols('fetchPositions', symbols);
    // `query` is spread last, so a `dex` that the caller names replaces the one worked out from
    // the symbols.
    const response = await this.publicPostInfo({ type: 'clearinghouseState', user, dex, ...query });
    return this.parsePositions(response.assetPositions, symbols);
  }

  /** The one DEX of the symbols, none for the main one. A query of one DEX would show no position in the others. */
  getDexFromSymbols(methodName: string, symbols: Strings = []): Str {
    // A symbol of the main DEX gives undefined, and that counts as a DEX too: two of them make a
    // set of one, while one of them beside a HIP3 symbol makes a set of two and throws.
    const dexes = this.marketsForSymbols(symbols).map((market) => this.getDexFromHip3Symbol(market));
    if (new Set(dexes).size <= 1) return dexes[0];
    throw new NotSupported(
      `${this.id} ${methodName} only supports fetching positions for one DEX at a time for HIP3 markets`,
    );
  }

  override parsePosition(raw: Dict, market?: Market): Position {
    const position = this.safeDict(raw, 'position', {});
    const marginMode = this.safeString(position.leverage, 'type');
    const isolated = marginMode === 'isolated';
    const [side, size] = this.positionSideAndSize(this.safeString(position, 'szi'));
    const margin = this.safeString(position, 'marginUsed');
    const profit = this.safeString(position, 'unrealizedPnl');
    // This is a fraction, multiplied by 100 below: a profit of 5 on a margin of 50 is 0.1, so
    // `percentage` is 10.
    const returned = this.safeString(position, 'returnOnEquity') ?? Precise.stringDiv(profit, margin);
    // For `initialMargin`, an isolated position with a margin of 120 and a profit of 20 gives 100;
    // with a loss of 20 it gives 140. A cross position keeps its margin as told.
    return this.safePosition({
      info: raw,
      symbol: this.marketOfCoin(this.safeString(position, 'coin')).symbol,
      isolated,
      marginMode,
      side,
      contracts: this.parseNumber(size),
      entryPrice: this.safeNumber(position, 'entryPx'),
      notional: this.safeNumber(position, 'positionValue'),
      leverage: this.safeNumber(position.leverage, 'value'),
      collateral: this.parseNumber(margin),
      // An isolated position's margin includes what it has gained or lost.
      initialMargin: this.parseNumber(isolated ? Precise.stringSub(margin, profit) : margin),
      unrealizedPnl: this.parseNumber(profit),
      liquidationPrice: this.safeNumber(position, 'liquidationPx'),
      percentage: this.parseNumber(Precise.stringMul(returned, '100')),
    });
  }

  override async setMarginMode(marginMode: string, symbol?: Str, params: Dict = {}): Promise<Dict> {
    this.checkRequiredArgument('setMarginMode', symbol, 'symbol');
    const leverage = this.safeInteger(params, 'leverage');
    // The action carries mode and leverage together, so a mode can't be sent alone. Throwing here
    // avoids changing the leverage to a guessed value.
    if (leverage === undefined) {
      throw new ArgumentsRequired(`${this.id} setMarginMode() requires a leverage parameter`);
    }
    return this.updateLeverage('setMarginMode', symbol, marginMode, leverage, params);
  }

  /** Also sets the margin mode: the parameter `marginMode`, else "cross". */
  override async setLeverage(leverage: number, symbol?: Str, params: Dict = {}): Promise<Dict> {
    this.checkRequiredArgument('setLeverage', symbol, 'symbol');
    const marginMode = this.safeString(params, 'marginMode', 'cross');
    return this.updateLeverage('setLeverage', symbol, marginMode, this.parseToNumeric(leverage), params);
  }

  private async updateLeverage(
    methodName: string,
    symbol: string,
    mode: string,
    leverage: number,
    params: Dict,
  ) {
    // Lowered before the check, so "ISOLATED" passes and the comparison for `isCross` meets the
    // right spelling.
    const marginMode = mode.toLowerCase();
    this.checkRequiredArgument(methodName, marginMode, 'marginMode', ['cross', 'isolated']);
    await this.loadMarkets();
    const asset = this.assetOf(this.market(symbol));
    // The signature covers the packed bytes of this object, so the order of its members must stay
    // as it is.
    const action = { type: 'updateLeverage', asset, isCross: marginMode === 'cross', leverage };
    const [vaultAddress] = this.handleVaultAddress(methodName, params);
    return this.privatePostExchange(this.l1Request(action, { vaultAddress }));
  }

  override async addMargin(symbol: string, amount: number, params: Dict = {}) {
    return this.modifyMarginHelper(symbol, amount, 'add', params);
  }

  override async reduceMargin(symbol: string, amount: number, params: Dict = {}) {
    return this.modifyMarginHelper(symbol, amount, 'reduce', params);
  }

  async modifyMarginHelper(symbol: string, amount: number, type: 'add' | 'reduce', params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const size = this.currencyToPrecision(market.settle ?? market.quote, amount);
    // The sign tells the direction: reducing by 5 becomes "-5" before the conversion, adding 5
    // stays "5".
    const ntli = this.microUsd(type === 'reduce' ? Precise.stringNeg(size) : size);
    const action = { type: 'updateIsolatedMargin', asset: this.assetOf(market), isBuy: true, ntli };
    const [vaultAddress] = this.handleVaultAddress('modifyMargin', params);
    const response = await this.privatePostExchange(this.l1Request(action, { vaultAddress }));
    // Checked before the result is built, so that an unconfirmed answer does not pass for a
    // changed margin.
    this.requireProof(`${type}Margin`, this.isConfirmed(response));
    return this.parseMarginModification(response, market);
  }

  /**
   * The result names the market and its settle currency but holds no amount; the exchange's answer
   * stays in `info`.
   */
  override parseMarginModification(raw: Dict, market?: Market): MarginModification {
    return {
      info: raw,
      symbol: this.safeSymbol(undefined, market),
      marginMode: 'isolated',
      code: market?.settle,
    };
  }
}
