/*
 * Reads the balance and the account over signed requests. The fetch methods unwrap the `data` of a
 * response and pass it to their parsers, and `getAccountId` builds on `fetchAccount`. It keeps the
 * id it finds in `options.accountId`, so later calls can answer without a request.
 */
import type { Account, Dict } from '../../base/records.ts';
import { ApexMarketData } from './marketData.ts';
import { COIN } from './tables.ts';

const UNKNOWN_ACCOUNT = '0';

/** The one account and its balance. */
export class ApexBalance extends ApexMarketData {
  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.privateGetV3AccountBalance(params);
    // Without `data`, the response itself is read as the balance.
    return this.parseBalance(this.safeDict(response, 'data', response));
  }

  override parseBalance(raw: Dict) {
    return this.safeBalance({
      info: raw,
      timestamp: this.milliseconds(),
      [COIN]: {
        free: this.safeString(raw, 'availableBalance'),
        total: this.safeString(raw, 'totalEquityValue'),
      },
    });
  }

  async fetchAccount(params: Dict = {}): Promise<Account> {
    await this.loadMarkets();
    return this.parseAccount(this.safeDict(await this.privateGetV3Account(params), 'data', {}));
  }

  override parseAccount(raw: Dict): Account {
    return { id: this.safeText(raw, 'id') ?? UNKNOWN_ACCOUNT, type: undefined, code: undefined, info: raw };
  }

  async getAccountId(): Promise<string> {
    // A missing option and a stored '0' both count as unknown and lead to a request.
    const known = this.safeText(this.options, 'accountId') ?? UNKNOWN_ACCOUNT;
    if (known !== UNKNOWN_ACCOUNT) return known;
    // The option holds the outcome, so only a request that is under way is shared.
    const { id } = await this.setUpOnce(
      'account',
      () => this.fetchAccount(),
      () => false,
    );
    // If the exchange tells no id, '0' is stored, so the next call asks again.
    return (this.options.accountId = id!);
  }
}
