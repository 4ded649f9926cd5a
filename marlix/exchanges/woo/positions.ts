/*
 * Reads futures positions and their auto-deleveraging ranks, and switches the position mode.
 * Positions and ranks come from the same endpoint through `fetchRawPositions`; they differ in the
 * parser that reads the rows. The fetching methods load the markets first, so that symbols can be
 * resolved.
 */
import { Precise } from '../../base/precise.ts';
import type { ADLRank, Dict, Market, Position, Str, Strings } from '../../base/records.ts';
import { timeOf } from '../../protocols/woo/rowsAndAlgoOrders.ts';
import { WooMargin } from './margin.ts';

/** Positions, and their places in the queue for auto-deleveraging. */
export class WooPositions extends WooMargin {
  override async setPositionMode(hedged: boolean, symbol?: Str, params: Dict = {}): Promise<Dict> {
    return this.v3PrivatePutFuturesPositionMode({
      positionMode: hedged ? 'HEDGE_MODE' : 'ONE_WAY',
      ...params,
    });
  }

  override async fetchPosition(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Takes the first row. An empty list gives an empty record, so `parsePosition` still has
    // something to read.
    const [raw = {}] = await this.fetchRawPositions({ symbol: market.id, ...params });
    return this.parsePosition(raw, market);
  }

  override async fetchPositions(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // The symbols are not sent to the exchange; they go to the parser along with all the rows.
    return this.parsePositions(await this.fetchRawPositions(params), symbols);
  }

  override async fetchPositionsADLRank(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols, undefined, true, true, true);
    return this.parseADLRanks(await this.fetchRawPositions(params), wanted);
  }

  private async fetchRawPositions(request: Dict): Promise<Dict[]> {
    const response = await this.v3PrivateGetFuturesPositions(request);
    return this.safeRecords(response.data, 'positions');
  }

  override parsePosition(raw: Dict, market?: Market): Position {
    const holding = this.safeString(raw, 'holding');
    // 'short' stands in when no side is returned, but `size && side` below drops the side again
    // where there is no size.
    const [side = 'short', size] = this.positionSideAndSize(holding);
    const markPrice = this.safeString2(raw, 'markPrice', 'mark_price');
    const entryPrice = this.safeString2(raw, 'averageOpenPrice', 'average_open_price');
    // The profit uses the signed `holding`, so one formula fits both sides. A short holding of -2
    // opened at 100 and marked at 90 gives (90 - 100) * -2 = 20. The notional uses the unsigned
    // size: 2 * 90 = 180. A `positionSide` other than 'BOTH', or none, counts as hedged.
    return this.safePosition({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      timestamp: timeOf(raw, 'timestamp'),
      side: size && side,
      hedged: this.safeString(raw, 'positionSide') !== 'BOTH',
      contracts: this.parseNumber(size),
      notional: this.parseNumber(Precise.stringMul(size, markPrice)),
      entryPrice: this.parseNumber(entryPrice),
      markPrice: this.parseNumber(markPrice),
      liquidationPrice: this.safeNumber2(raw, 'estLiqPrice', 'est_liq_price'),
      unrealizedPnl: this.parseNumber(Precise.stringMul(Precise.stringSub(markPrice, entryPrice), holding)),
      leverage: this.safeNumber(raw, 'leverage'),
      marginMode: this.safeStringLower2(raw, 'marginMode', 'margin_mode'),
    });
  }

  /**
   * The rank is the raw `adlQuantile`; rating and percentage are left undefined.
   */
  override parseADLRank(raw: Dict, market?: Market): ADLRank {
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market, undefined, 'contract'),
      rank: this.safeNumber(raw, 'adlQuantile'),
      rating: undefined,
      percentage: undefined,
      timestamp: this.safeInteger(raw, 'timestamp'),
    });
  }
}
