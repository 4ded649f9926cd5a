/*
 * Reads the balances of WhiteBIT's separate accounts and lists the sub-accounts. `fetchBalance`
 * picks one of three endpoints from the market type and the `account` parameter, and
 * `parseBalance` accepts the different shapes they answer with.
 */
import { BadResponse } from '../../base/errors.ts';
import type { Account, Dict } from '../../base/records.ts';
import { WhitebitMarketData } from './marketData.ts';

const namesOfMainAccount = new Set(['main', 'funding']);

/** The main account takes deposits, the trade account serves spot orders, the collateral account the others. */
export class WhitebitBalance extends WhitebitMarketData {
  /** The trade account, unless `type` or `account` is "main" or "funding", or `type` is "margin" or "swap". */
  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    const [type, { account, ...query }] = this.handleMarketTypeAndParams('fetchBalance', undefined, params);
    this.checkAccountType('fetchBalance', type, 'trade', ...namesOfMainAccount);
    // "swap" leads to the collateral account whatever `account` says, while "margin" does so only
    // when no `account` is given.
    if (type === 'swap' || (type === 'margin' && !account)) {
      return this.parseBalance(await this.v4PrivatePostCollateralAccountBalance(query));
    }
    // An explicit `account` beats the type, and the type beats the configured option. So type
    // "main" with account "trade" reads the trade account, and type "spot" with account "funding"
    // reads the main one.
    const usual = namesOfMainAccount.has(type) ? type : this.safeString(this.options.fetchBalance, 'account');
    const isMain = namesOfMainAccount.has(account ?? usual);
    const method = isMain ? 'v4PrivatePostMainAccountBalance' : 'v4PrivatePostTradeAccountBalance';
    return this.parseBalance(await this[method](query));
  }

  override parseBalance(response: any) {
    if (!this.isObject(response)) {
      throw new BadResponse(
        `${this.id} got an answer that is no balance: ${this.redact(String(response)).slice(0, 200)}`,
      );
    }
    const balance = {};
    for (const [id, raw] of this.entriesOf(response)) {
      // An entry is either a record or a bare amount. `{ available: '5', freeze: '2' }` gives 5
      // free and 2 used with no total, `{ main_balance: '7' }` gives 7 as both free and total, and
      // a bare "3" is a total alone.
      const amounts = this.isDictionary(raw)
        ? {
            free: this.safeString2(raw, 'available', 'main_balance'),
            used: this.safeString(raw, 'freeze'),
            total: this.safeString(raw, 'main_balance'),
          }
        : { total: raw };
      this.addBalanceEntry(balance, this.safeCurrencyCode(id), amounts);
    }
    return this.safeBalance(balance);
  }

  /** The sub-accounts. */
  override async fetchAccounts(params: Dict = {}): Promise<Account[]> {
    await this.loadMarkets();
    const response = await this.v4PrivatePostSubAccountList(params);
    // The list may come bare or wrapped in `data`. Entries without an id are dropped afterwards.
    const list = Array.isArray(response) ? response : this.safeRecords(response, 'data');
    return this.parseAccounts(list).filter(({ id }) => id);
  }

  override parseAccount(raw: Dict): Account & { name: string } {
    const id = this.safeString(raw, 'id');
    // The alias is preferred to the name; with neither, id 42 is called "SubAccount 42".
    return {
      id,
      type: 'subaccount',
      name: this.safeText(raw, 'alias') ?? this.safeText(raw, 'name') ?? `SubAccount ${id}`,
      code: undefined,
      info: raw,
    };
  }
}
