import type { Dict } from '../base/records.ts';
import { binancecoinmDescription } from '../exchanges/binancecoinm.ts';
import { binance } from './binance/index.ts';

/** The streams of Binance's inverse futures on their own. */
export class binancecoinm extends binance {
  override describe(): Dict {
    return this.deepExtend(super.describe(), binancecoinmDescription);
  }
}
