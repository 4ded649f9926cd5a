/*
 * Takes the whole behaviour of the hitbtc class and changes only what describe returns: Bequant's
 * identity, capability flags and addresses are merged over the parent's description, so requests
 * and parsing stay those of the parent.
 */
import type { Dict } from '../base/records.ts';
import { apiUrlsAt } from './hitbtc/core.ts';
import { hitbtc } from './hitbtc/index.ts';

export const bequantDescription = {
  id: 'bequant',
  name: 'Bequant',
  countries: ['MT'],
  pro: true,
  has: { CORS: undefined, spot: true, margin: undefined, swap: false, future: undefined, option: undefined },
  urls: {
    api: apiUrlsAt('api.bequant.io'),
    www: 'https://bequant.io',
    doc: 'https://api.bequant.io',
    fees: 'https://bequant.io/fees-and-limits',
  },
};

/** Bequant runs HitBTC's interface; its sandbox is HitBTC's. */
export class bequant extends hitbtc {
  override describe(): Dict {
    return this.deepExtend(super.describe(), bequantDescription);
  }
}
