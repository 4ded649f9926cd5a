/*
 * Turns the OKX adapter into one for the US site by merging, over the inherited description, first
 * what the regional sites share and then this site's own host and links.
 */
import type { Dict } from '../base/records.ts';
import { okx } from './okx/index.ts';
import { regionalDescription, regionalMarkets } from './okx/regions.ts';

export const okxusDescription = {
  id: 'okxus',
  name: 'OKX (US)',
  hostname: 'us.okx.com',
  has: regionalMarkets,
  urls: {
    www: 'https://app.okx.com',
    doc: 'https://app.okx.com/docs-v5/en/',
    fees: 'https://app.okx.com/fees',
  },
};

/** OKX for the United States. */
export class okxus extends okx {
  override describe(): Dict {
    return this.deepExtend(super.describe(), regionalDescription, okxusDescription);
  }
}
