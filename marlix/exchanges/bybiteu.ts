import { lacks, supports } from '../base/capabilities.ts';
import type { Dict } from '../base/records.ts';
import { bybit } from './bybit/index.ts';

export const bybiteuDescription = {
  id: 'bybiteu',
  name: 'Bybit EU',
  countries: ['EU'],
  hostname: 'bybit.eu',
  certified: false,
  has: { ...supports('CORS spot margin'), ...lacks('swap future'), option: undefined },
  urls: { www: 'https://www.bybit.eu' },
  options: {
    defaultType: 'spot',
    // The exchange tells these of contracts alone.
    fetchPositions: { defaultType: 'swap' },
    fetchTradingFees: { defaultType: 'swap' },
  },
};

/** Bybit's branch for the European Union, with hosts and accounts of its own. */
export class bybiteu extends bybit {
  override describe(): Dict {
    return this.deepExtend(super.describe(), bybiteuDescription);
  }
}
