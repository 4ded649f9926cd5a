import type { Dict } from '../base/records.ts';
import { binanceusdmDescription } from '../exchanges/binanceusdm.ts';
import { binance } from './binance/index.ts';

/** The streams of Binance's linear futures on their own. */
export class binanceusdm extends binance {
  override describe(): Dict {
    return this.deepExtend(super.describe(), binanceusdmDescription);
  }
}
