/*
 * Narrows the general exchange class to inverse futures by laying a small description over the
 * parent's, and adds shortcuts for moving funds in and out.
 */
import type { Dict, Transfer } from '../base/records.ts';
import { futuresOnly } from './binance/futuresOnly.ts';
import { binance } from './binance/index.ts';

/**
 * Both `swap` and `future` lead to the same wallet, so either type gives the same account.
 */
export const binancecoinmDescription = {
  id: 'binancecoinm',
  name: 'Binance COIN-M',
  has: futuresOnly,
  options: {
    fetchMarkets: { types: ['inverse'] },
    defaultSubType: 'inverse',
    accountsByType: { swap: 'CMFUTURE', future: 'CMFUTURE' },
  },
};

/** Binance's inverse futures on their own. */
export class binancecoinm extends binance {
  override describe(): Dict {
    // The own description comes second, so that its values win.
    return this.deepExtend(super.describe(), binancecoinmDescription);
  }

  /** From the spot wallet into that of these futures. */
  async transferIn(code: string, amount: number, params: Dict = {}): Promise<Transfer> {
    return this.futuresTransfer(code, amount, 3, params);
  }

  /** And back. */
  async transferOut(code: string, amount: number, params: Dict = {}): Promise<Transfer> {
    return this.futuresTransfer(code, amount, 4, params);
  }
}
