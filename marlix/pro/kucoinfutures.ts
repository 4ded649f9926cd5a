import type { Dict } from '../base/records.ts';
import { kucoinfutures as kucoinfuturesRest, kucoinfuturesDescription } from '../exchanges/kucoinfutures.ts';
import { kucoin } from './kucoin/index.ts';

const rest = kucoinfuturesRest.prototype;

/** KuCoin's streams with contracts as the usual markets, and the REST operations that this id has of its own. */
export class kucoinfutures extends kucoin {
  override describe(): Dict {
    return this.deepExtend(super.describe(), kucoinfuturesDescription, {
      // With this, deposits and withdrawals are those of the contract account.
      options: { defaultAccountType: 'contract' },
    });
  }

  override fetchBidsAsks(...values: Parameters<typeof rest.fetchBidsAsks>) {
    return rest.fetchBidsAsks.apply(this, values);
  }

  override transfer(...values: Parameters<typeof rest.transfer>) {
    return rest.transfer.apply(this, values);
  }

  parseTransferType(account: string): string {
    return rest.parseTransferType.call(this, account);
  }
}
