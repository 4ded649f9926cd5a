/*
 * Both reads rest on one public account request: the markets are loaded, the account index is
 * settled, and the answer is cut into accounts or balances. The index comes from the parameters,
 * the options or the wallet's address, and a call that finds none raises before the request is
 * sent. Creating a sub-account is the exception, as it goes through a signed transaction.
 */
import type { Account, Dict } from '../../base/records.ts';
import { LighterOrderQueries } from './orderQueries.ts';

/** The accounts and their balances, which anybody may read. */
export class LighterBalance extends LighterOrderQueries {
  protected async fetchAccountDetails(methodName: string, params: Dict): Promise<Dict> {
    await this.loadMarkets();
    const [index, query] = await this.requireAccountIndex(params, methodName);
    // What is left of the caller's parameters is spread last, so a `by` or `value` among them
    // replaces the index settled above.
    return this.publicGetAccount({ by: 'index', value: index, ...query });
  }

  override async fetchAccounts(params: Dict = {}) {
    return this.parseAccounts(
      this.listOf(await this.fetchAccountDetails('fetchAccounts', params), 'accounts'),
    );
  }

  override parseAccount(raw: Dict): Account {
    // Only type 0 is the main account; a record without a type counts as a sub-account too.
    return {
      id: this.safeString(raw, 'account_index'),
      type: this.safeString(raw, 'account_type') === '0' ? 'main' : 'subaccount',
      code: undefined,
      info: raw,
    };
  }

  /** The exchange keeps no name for it. */
  override async createSubAccount(name: string, params: Dict = {}): Promise<Dict> {
    return this.transact('createSubAccount', {}, params, (signer, request) =>
      this.lighterSignCreateSubAccount(signer, request),
    );
  }

  override async fetchBalance(params: Dict = {}) {
    const [type, query] = this.handleMarketTypeAndParams('fetchBalance', undefined, params);
    const response = await this.fetchAccountDetails('fetchBalance', query);
    // A missing amount counts as zero, so an entry has both of its figures.
    const amountOf = (raw: Dict, key: string) => this.safeText(raw, key) ?? '0';
    const balance = { info: response };
    for (const account of this.listOf(response, 'accounts')) {
      // Any type but spot reads the account's USDC collateral, and the `continue` keeps its spot
      // assets out of the same balance.
      if (type !== 'spot') {
        const entry = {
          total: amountOf(account, 'collateral'),
          free: amountOf(account, 'available_balance'),
        };
        this.addBalanceEntry(balance, 'USDC', entry);
        continue;
      }
      for (const raw of this.safeRecords(account, 'assets')) {
        // Spot assets tell the total and the locked part, where the collateral above tells the
        // total and the free part.
        const entry = { total: amountOf(raw, 'balance'), used: amountOf(raw, 'locked_balance') };
        this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'symbol')), entry);
      }
    }
    return this.safeBalance(balance);
  }
}
