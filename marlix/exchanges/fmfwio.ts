/*
 * Describes FMFW.io as a variant of HitBTC: its own names, addresses and fees are merged over the
 * inherited description, and whatever is not named here stays as the parent has it.
 */
import type { Dict } from '../base/records.ts';
import { apiUrlsAt } from './hitbtc/core.ts';
import { hitbtc } from './hitbtc/index.ts';

/** FMFW.io runs HitBTC's REST interface, without streams; its sandbox is HitBTC's. */
export class fmfwio extends hitbtc {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'fmfwio',
      name: 'FMFW.io',
      countries: ['KN'],
      pro: false,
      urls: {
        api: apiUrlsAt('api.fmfw.io'),
        www: 'https://fmfw.io',
        doc: 'https://api.fmfw.io',
        fees: 'https://fmfw.io/fees-and-limits',
      },
      fees: { trading: { maker: 0.005, taker: 0.005 } },
    });
  }
}
