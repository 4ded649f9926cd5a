import type { Dict } from '../base/records.ts';
import { myokxDescription } from '../exchanges/myokx.ts';
import { streamUrls } from './okx/core.ts';
import { okx } from './okx/index.ts';

/** The streams of OKX for the European Economic Area. */
export class myokx extends okx {
  override describe(): Dict {
    return this.deepExtend(super.describe(), myokxDescription, { urls: streamUrls('wseea') });
  }
}
