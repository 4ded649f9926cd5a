import type { Dict } from '../../base/records.ts';
import { OkxDerivatives } from './derivatives.ts';

/** OKX: one account for spot, margin, futures, swaps and options, and one for funding. */
export class okx extends OkxDerivatives {}

/** What the sites of other regions have in common: they trade on spot markets only. */
const regional = {
  certified: false,
  has: { CORS: undefined, spot: true, margin: undefined, swap: false, future: false, option: false },
  features: {
    swap: { linear: undefined, inverse: undefined },
    future: { linear: undefined, inverse: undefined },
  },
};

/** OKX for the European Economic Area. */
export class myokx extends okx {
  override describe(): Dict {
    return this.deepExtend(super.describe(), regional, {
      id: 'myokx',
      name: 'MyOKX (EEA)',
      hostname: 'eea.okx.com',
      urls: {
        www: 'https://my.okx.com',
        doc: 'https://my.okx.com/docs-v5/en/',
        fees: 'https://my.okx.com/fees',
      },
    });
  }
}

/** OKX for the United States. */
export class okxus extends okx {
  override describe(): Dict {
    return this.deepExtend(super.describe(), regional, {
      id: 'okxus',
      name: 'OKX (US)',
      hostname: 'us.okx.com',
      urls: {
        www: 'https://app.okx.com',
        doc: 'https://app.okx.com/docs-v5/en/',
        fees: 'https://app.okx.com/fees',
      },
    });
  }
}
