/*
 * Reads open positions and sets the collateral behind them, turning the exchange's rows into
 * unified records. The rows are arrays, so each field is found by its index and not by a name.
 * Both calls load the markets first, since symbols and market ids are resolved through them.
 */
import { NotSupported } from '../../base/errors.ts';
import type { Dict, MarginModification, Market, Position, Strings } from '../../base/records.ts';
import { BitfinexFunds } from './funds.ts';

/** Positions and their collateral. */
export class BitfinexPositions extends BitfinexFunds {
  override async fetchPositions(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols);
    // The request carries no symbols: `wanted` only narrows the answer once it is parsed.
    return this.parsePositions(this.wrappedRowsOf(await this.privatePostAuthRPositions(params)), wanted);
  }

  /** Takes the row under `result`. */
  override parsePosition(raw: Dict, market?: Market): Position {
    const row = this.safeList(raw, 'result', []);
    // The one value at index 2 gives both side and size, so the two are split before the record is
    // built.
    const [side, contracts] = this.positionSideAndSize(this.safeString(row, 2));
    return this.safePosition({
      info: row,
      id: this.safeString(row, 11),
      symbol: this.safeSymbol(this.safeString(row, 0), market),
      timestamp: this.safeInteger(row, 12),
      lastUpdateTimestamp: this.safeInteger(row, 13),
      side,
      marginMode: 'isolated',
      contracts: this.parseNumber(contracts),
      entryPrice: this.safeNumber(row, 3),
      unrealizedPnl: this.safeNumber(row, 6),
      percentage: this.safeNumber(row, 7),
      liquidationPrice: this.safeNumber(row, 8),
      leverage: this.safeNumber(row, 9),
      collateral: this.safeNumber(row, 17),
      maintenanceMargin: this.safeNumber(row, 18),
    });
  }

  override async setMargin(symbol: string, amount: number, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    if (!market.swap) throw new NotSupported(`${this.id} setMargin() only support swap markets`);
    const request = { symbol: market.id, collateral: this.parseToNumeric(amount), ...params };
    const response = await this.privatePostAuthWDerivCollateralSet(request);
    // An answer without a first entry becomes an empty row, which parses as `failed` and so
    // reaches the check below as false.
    const change = this.parseMarginModification(this.safeList(response, 0, []), market);
    this.requireProof('setMargin', change.status === 'ok');
    return change;
  }

  /**
   * Only a 1 at index 0 means `ok`; a 0 or a missing value means `failed`.
   */
  override parseMarginModification(row: Dict, market?: Market): MarginModification {
    return {
      info: row,
      symbol: this.safeSymbol(undefined, market),
      marginMode: 'isolated',
      status: this.safeInteger(row, 0) === 1 ? 'ok' : 'failed',
    };
  }
}
