/*
 * Layers three descriptions, later ones winning: that of okx, the part shared by regions, and this
 * region's own names and addresses. Everything else is inherited from okx.
 */
import type { Dict } from '../base/records.ts';
import { okx } from './okx/index.ts';
import { regionalDescription, regionalMarkets } from './okx/regions.ts';

export const myokxDescription = {
  id: 'myokx',
  name: 'MyOKX (EEA)',
  hostname: 'eea.okx.com',
  has: regionalMarkets,
  urls: {
    www: 'https://my.okx.com',
    doc: 'https://my.okx.com/docs-v5/en/',
    fees: 'https://my.okx.com/fees',
  },
};

/** OKX for the European Economic Area. */
export class myokx extends okx {
  override describe(): Dict {
    return this.deepExtend(super.describe(), regionalDescription, myokxDescription);
  }
}
