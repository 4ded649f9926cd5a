// Positions and leverage on the Orderly network: modetrade and woofipro.
import { BadRequest } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Leverage, Market, Position, Str, Strings } from '../../base/records.ts';
import { rowsOf } from '../woo/rowsAndAlgoOrders.ts';
import { OrderlyFunds } from './funds.ts';

/** A market can have a cross and an isolated position at once. */
export class OrderlyPositions extends OrderlyFunds {
  override async fetchPosition(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.v1PrivateGetPositionSymbol({ symbol: market.id, ...params });
    // The position is the `data` of the answer itself, not a row in a list.
    return this.parsePosition(this.recordOf(response.data), market);
  }

  override async fetchPositions(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    return this.parsePositions(rowsOf(await this.v1PrivateGetPositions(params)), symbols);
  }

  /**
   * Also serves the stream, whose `parseWsPosition` renames its fields to the ones read here. A
   * field renamed on one side must be renamed on the other.
   */
  override parsePosition(raw: Dict, market?: Market): Position {
    const quantity = this.safeString(raw, 'position_qty');
    // The sign of the quantity carries the side. If no side comes back, `short` stands in, but
    // `size && side` drops it again when there is no size.
    const [side = 'short', size] = this.positionSideAndSize(quantity);
    const markPrice = this.safeString(raw, 'mark_price');
    const entryPrice = this.safeString(raw, 'average_open_price');
    // The profit uses the signed quantity, so one formula fits both sides: a quantity of -2 opened
    // at 100 and marked at 90 gives (90 - 100) × -2 = 20. The notional uses the unsigned size: 2 ×
    // 90 = 180.
    return this.safePosition({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      timestamp: this.safeInteger(raw, 'timestamp'),
      side: size && side,
      contracts: this.parseNumber(size),
      notional: this.parseNumber(Precise.stringMul(size, markPrice)),
      entryPrice: this.parseNumber(entryPrice),
      markPrice: this.parseNumber(markPrice),
      liquidationPrice: this.safeNumber(raw, 'est_liq_price'),
      unrealizedPnl: this.parseNumber(Precise.stringMul(Precise.stringSub(markPrice, entryPrice), quantity)),
      marginMode: this.safeStringLower(raw, 'margin_mode', 'cross'),
    });
  }

  /** Without the parameter `marginMode`, that of cross margin. */
  override async fetchLeverage(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Takes the margin mode out of the parameters, so that it is sent just once, as `margin_mode`
    // in the network's wording.
    const [marginMode, query] = this.handleMarginModeAndParams('fetchLeverage', params);
    const request = { symbol: market.id, margin_mode: this.encodeMarginMode(marginMode) };
    const response = await this.v1PrivateGetClientLeverage({ ...request, ...query });
    return this.parseLeverage(this.recordOf(response.data), market);
  }

  /**
   * The network gives one factor, which is reported for both sides. The symbol comes from the
   * market passed in, not from the record, and the margin mode is left open.
   */
  override parseLeverage(raw: Dict, market?: Market): Leverage {
    const leverage = this.safeInteger(raw, 'leverage');
    return {
      info: raw,
      symbol: this.safeSymbol(undefined, market),
      marginMode: undefined,
      longLeverage: leverage,
      shortLeverage: leverage,
    };
  }

  /**
   * `leverage` is a factor from 1 to 100. Without a symbol it holds for all markets, and without the parameter
   * `marginMode` for cross margin.
   */
  override async setLeverage(leverage: number, symbol?: Str, params: Dict = {}): Promise<Dict> {
    await this.loadMarkets();
    // Both ends are allowed: 1 and 100 pass, 0.5 and 101 are refused before anything is set.
    if (leverage < 1 || leverage > 100) {
      throw new BadRequest(`${this.id} leverage should be between 1 and 100`);
    }
    const [marginMode, query] = this.handleMarginModeAndParams('setLeverage', params);
    // Without a symbol the request has no market. The raw answer is returned unparsed.
    return this.v1PrivatePostClientLeverages({
      symbol: this.marketOrNull(symbol)?.id,
      leverage,
      margin_mode: this.encodeMarginMode(marginMode),
      ...query,
    });
  }
}
