import { Precise } from '../../base/precise.ts';
import type { Balance, Dict, Market } from '../../base/records.ts';
import type { Routes } from './core.ts';
import { GateMarkets } from './markets.ts';

const spotAccounts: Routes = {
  spot: 'privateSpotGetAccounts',
  margin: 'privateMarginGetAccounts',
};

/** Cross margin is that of the unified account, whatever kind of account there is. */
const unifiedAccounts = new Set(['unified', 'cross_margin']);

const accounts: Routes = {
  funding: 'privateMarginGetFundingAccounts',
  swap: 'privateFuturesGetSettleAccounts',
  future: 'privateDeliveryGetSettleAccounts',
  option: 'privateOptionsGetAccounts',
};

/** Every product has an account of its own, unless the user has unified them. */
export class GateBalance extends GateMarkets {
  override async fetchBalance(params: Dict = {}) {
    await this.loadMarketsAndAccount();
    const { symbol, ...others } = params;
    const market = this.marketOrNull(symbol);
    const [isUnified, ofAccount] = this.handleOptionAndParams(others, 'fetchBalance', 'unifiedAccount');
    const [type, query] = this.handleMarketTypeAndParams('fetchBalance', undefined, ofAccount);
    // Which account a margin mode means depends on whether they are unified.
    if (type === 'spot') return this.fetchSpotBalance(market, { ...query, unifiedAccount: isUnified });
    const [base, ofSettle] = this.prepareListRequest(type, query, market);
    const rest = this.omit(ofSettle, 'marginMode', 'account');
    // Beside a unified account, contracts may have kept balances of their own.
    if (params.unifiedAccount ?? (isUnified && !this.options.contractAccounts)) {
      return this.parseBalance(await this.privateUnifiedGetAccounts(rest));
    }
    const request = { ...base, currency_pair: market?.id, ...rest };
    const refusal = 'fetchBalance() not support this market type';
    return this.parseBalance(await this.callRoute(accounts, type, request, refusal));
  }

  private async fetchSpotBalance(market: Market | undefined, params: Dict): Promise<Balance> {
    const [account, query] = this.getMarginMode(false, params);
    if (unifiedAccounts.has(account)) return this.parseBalance(await this.privateUnifiedGetAccounts(query));
    const request = { currency_pair: market?.id, ...query };
    const refusal = 'fetchBalance() not support this marginMode';
    const response = await this.callRoute(spotAccounts, account, request, refusal);
    return account === 'margin' ? this.parseIsolatedBalances(response) : this.parseBalance(response);
  }

  /** Reads a list of accounts, a dictionary of them by currency, or the only account of a product. */
  override parseBalance(response: Dict | Dict[]): Balance {
    const byCurrency = this.safeDict(response, 'balances');
    const info = byCurrency || Array.isArray(response) ? response : [response];
    const items: Dict[] = byCurrency ? this.addKeyInArrayItems(byCurrency, 'currency') : (info as Dict[]);
    return this.balanceOf(items, { info });
  }

  /** By symbol: every pair has its own account. */
  private parseIsolatedBalances(response: Dict[]): Balance {
    const balances: Dict = { info: response };
    for (const pair of response) {
      const symbol = this.safeSymbol(this.safeString(pair, 'currency_pair'), undefined, '_', 'spot');
      balances[symbol] = this.balanceOf([pair.base, pair.quote]);
    }
    return balances as Balance;
  }

  private balanceOf(items: Dict[], balance: Dict = {}): Balance {
    for (const item of items) {
      const code = this.safeCurrencyCode(this.safeString(item, 'currency'));
      this.addBalanceEntry(balance, code, this.parseBalanceHelper(item));
    }
    return this.safeBalance(balance);
  }

  parseBalanceHelper(item: Dict): Dict {
    const borrowed = this.safeString(item, 'borrowed');
    const unpaidInterest = this.safeString(item, 'interest') || '0';
    return {
      free: this.safeString(item, 'available'),
      // What is lent out includes what is locked.
      used: this.safeStringN(item, ['total_lent', 'freeze', 'locked']),
      total: this.safeString(item, 'total'),
      ...(borrowed !== undefined && { debt: Precise.stringAdd(borrowed, unpaidInterest) }),
    };
  }
}
