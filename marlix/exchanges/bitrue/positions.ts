/*
 * Sets the leverage of a perpetual and changes the margin of its position. Both operations get
 * their market from `loadSwap`, which refuses other markets before a request is sent, and post to
 * the futures group of that market.
 */
import { NotSupported } from '../../base/errors.ts';
import type { Dict, MarginModification, Market, Str } from '../../base/records.ts';
import { checkLeverage } from '../../protocols/binance/positionSettings.ts';
import { BitrueFunds } from './funds.ts';

/** Leverage and margin of perpetuals. */
export class BitruePositions extends BitrueFunds {
  override async setLeverage(leverage: number, symbol?: Str, params: Dict = {}): Promise<Dict> {
    this.checkRequiredArgument('setLeverage', symbol, 'symbol');
    // Comes before the markets are loaded, so a refused value costs no request.
    checkLeverage(this, leverage);
    const market = await this.loadSwap('setLeverage', symbol);
    // Extra parameters come last and can replace the fields before them.
    const request = { contractName: market.id, leverage, ...params };
    return this[`${this.futuresGroupOf(market)}V2PrivatePostLevelEdit`](request);
  }

  override async setMargin(symbol: string, amount: number, params: Dict = {}) {
    const market = await this.loadSwap('setMargin', symbol);
    const request = { contractName: market.id, amount: this.parseToNumeric(amount), ...params };
    const response = await this[`${this.futuresGroupOf(market)}V2PrivatePostPositionMargin`](request);
    // Must come before the parsing, which would build a result from a refusal just as well.
    this.requireProof('setMargin', this.isSuccess(response));
    return this.parseMarginModification(response, market);
  }

  /** The answer tells nothing about the change. */
  override parseMarginModification(raw: Dict, market?: Market): MarginModification {
    return { symbol: market?.symbol as string, marginMode: 'isolated', info: raw };
  }

  /**
   * Loads the markets first, because `market` looks the symbol up among them.
   */
  private async loadSwap(operation: string, symbol: string): Promise<Market> {
    await this.loadMarkets();
    const market = this.market(symbol);
    if (market.swap) return market;
    throw new NotSupported(`${this.id} ${operation} only support swap markets`);
  }
}
