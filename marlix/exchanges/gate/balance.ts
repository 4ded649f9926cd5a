import type { Balance, Dict } from '../../base/records.ts';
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
    const [isUnified, query] = this.handleOptionAndParams(others, 'fetchBalance', 'unifiedAccount');
    const [type, ofType] = this.handleMarketTypeAndParams('fetchBalance', undefined, query);
    const market = this.marketOrNull(symbol);
    const [base, ofAccount] = this.prepareListRequest(type, ofType, market);
    const [account, rest] = this.getMarginMode(false, { ...ofAccount, unifiedAccount: isUnified });
    const isInUnified =
      type === 'spot'
        ? unifiedAccounts.has(account)
        : (params.unifiedAccount ?? (isUnified && !this.options.contractAccounts));
    if (isInUnified) return this.parseBalance(await this.privateUnifiedGetAccounts(rest));
    const request = { ...base, currency_pair: market?.id, ...rest };
    if (type !== 'spot') {
      const refusal = 'fetchBalance() not support this market type';
      return this.parseBalance(await this.callRoute(accounts, type, request, refusal));
    }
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
    const debt = this.safeString(item, 'borrowed');
    return {
      free: this.safeString(item, 'available'),
      used: this.safeString2(item, 'freeze', 'locked'),
      total: this.safeString(item, 'total'),
      ...(debt !== undefined && { debt }),
    };
  }
}
