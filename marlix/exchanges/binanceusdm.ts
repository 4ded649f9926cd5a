/*
 * Narrows the Binance client to linear swaps by merging a small description over the inherited
 * one, and adds two transfer shorthands that differ only in the direction number they give to
 * `futuresTransfer`.
 */
import { errorTable } from '../base/errorTable.ts';
import type { Dict, Transfer } from '../base/records.ts';
import { futuresOnly } from './binance/futuresOnly.ts';
import { binance } from './binance/index.ts';

export const binanceusdmDescription = {
  id: 'binanceusdm',
  name: 'Binance USDⓈ-M',
  has: futuresOnly,
  options: { fetchMarkets: { types: ['linear'] }, defaultType: 'swap', defaultSubType: 'linear' },
  exceptions: { exact: errorTable({ InvalidOrder: '-5021 -5022 -5028' }) },
};

/** Binance's linear futures on their own. */
export class binanceusdm extends binance {
  override describe(): Dict {
    // Later arguments win in the merge, so the description names just what differs from `binance`.
    return this.deepExtend(super.describe(), binanceusdmDescription);
  }

  /** From the spot wallet into that of these futures. */
  async transferIn(code: string, amount: number, params: Dict = {}): Promise<Transfer> {
    return this.futuresTransfer(code, amount, 1, params);
  }

  /** And back. */
  async transferOut(code: string, amount: number, params: Dict = {}): Promise<Transfer> {
    return this.futuresTransfer(code, amount, 2, params);
  }
}
