import type { Dict } from '../base/records.ts';
import { okxusDescription } from '../exchanges/okxus.ts';
import { streamUrls } from './okx/core.ts';
import { okx } from './okx/index.ts';

/** The streams of OKX for the United States. */
export class okxus extends okx {
  override describe(): Dict {
    return this.deepExtend(super.describe(), okxusDescription, { urls: streamUrls('wsus') });
  }
}
