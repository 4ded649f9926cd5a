/*
 * Lays Bequant's own description over that of the HitBTC class, then its stream addresses over
 * both; all other behaviour is inherited.
 */
import type { Dict } from '../base/records.ts';
import { bequantDescription } from '../exchanges/bequant.ts';
import { streamUrlsAt } from './hitbtc/core.ts';
import { hitbtc } from './hitbtc/index.ts';

/** Bequant runs HitBTC's streams; its sandbox is HitBTC's. */
export class bequant extends hitbtc {
  override describe(): Dict {
    return this.deepExtend(super.describe(), bequantDescription, {
      urls: { api: streamUrlsAt('api.bequant.io') },
    });
  }
}
