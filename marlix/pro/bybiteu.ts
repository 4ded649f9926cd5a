import type { Dict } from '../base/records.ts';
import { bybiteuDescription } from '../exchanges/bybiteu.ts';
import { streamUrls } from './bybit/core.ts';
import { bybit } from './bybit/index.ts';

/** The streams of Bybit's branch for the European Union. */
export class bybiteu extends bybit {
  override describe(): Dict {
    return this.deepExtend(super.describe(), bybiteuDescription, { urls: streamUrls('bybit.eu') });
  }
}
