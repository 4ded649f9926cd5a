/*
 * Finds out which kind of account the user has and reads its balance accordingly. isUnifiedEnabled
 * keeps its answer in options, where keepsInverseApart reads part of it, so fetchBalance has to
 * settle the kind of account before it picks an account type. Funding accounts have an endpoint of
 * their own, the others share the wallet endpoint. Both answers go through parseBalance, which
 * tells their shapes apart and leaves the coins of trading accounts to addTradingCoin.
 */
import { Precise } from '../../base/precise.ts';
import type { Balance, Dict } from '../../base/records.ts';
import { BybitMarkets } from './markets.ts';

const tradingAccounts = ['UNIFIED', 'CONTRACT', 'SPOT'];

/** Which kind of account the user has, and what is in it. */
export class BybitBalance extends BybitMarkets {
  /** Whether the account has unified margin, and whether it is a unified trading account. Asked once. */
  async isUnifiedEnabled(params: Dict = {}): Promise<[hasUnifiedMargin: boolean, isUnifiedAccount: boolean]> {
    const { options } = this;
    // Both flags must be booleans to count as known; setting both in options beforehand saves the
    // requests.
    const isKnown =
      typeof options.enableUnifiedMargin === 'boolean' && typeof options.enableUnifiedAccount === 'boolean';
    if (!isKnown && options.enableDemoTrading) {
      Object.assign(options, {
        enableUnifiedMargin: false,
        enableUnifiedAccount: true,
        unifiedMarginStatus: 6,
      });
    } else if (!isKnown) {
      // Nothing is stored until both requests have succeeded, so after a failure the next call
      // asks again. A flag missing from the answer becomes false.
      const [key, account] = await Promise.all([
        this.privateGetV5UserQueryApi(params),
        this.privateGetV5AccountInfo(params),
      ]);
      options.enableUnifiedMargin = this.safeInteger(key.result, 'unified') === 1;
      options.enableUnifiedAccount = this.safeInteger(key.result, 'uta') === 1;
      options.unifiedMarginStatus = this.safeInteger(account.result, 'unifiedMarginStatus', 6);
    }
    return [options.enableUnifiedMargin, options.enableUnifiedAccount];
  }

  /** Either kind of unified account: some operations make no difference between the two. */
  protected async isAnyUnified(): Promise<boolean> {
    const flags = await this.isUnifiedEnabled();
    return flags.includes(true);
  }

  /** The first generation of unified accounts kept inverse contracts apart. */
  protected keepsInverseApart(): boolean {
    // A status of 3 gives true, 5 or 6 gives false. Without a stored status the fallback of 6
    // applies.
    return this.safeInteger(this.options, 'unifiedMarginStatus', 6) < 5;
  }

  async upgradeUnifiedTradeAccount(params: Dict = {}): Promise<Dict> {
    return this.privatePostV5AccountUpgradeToUta(params);
  }

  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    const isUnified = await this.isAnyUnified();
    const [marketType, afterType] = this.handleMarketTypeAndParams('fetchBalance', undefined, params);
    const [subType, afterSubType] = this.handleSubTypeAndParams('fetchBalance', undefined, afterType);
    // The margin mode itself is not used here, but taking it out keeps it from being sent.
    const [, query] = this.handleMarginModeAndParams('fetchBalance', afterSubType);
    const type = marketType === 'swap' || marketType === 'future' ? subType! : marketType;
    this.checkAccountType('fetchBalance', type, 'trading', ...Object.keys(this.options.accountsByType));
    if (['fund', 'funding'].includes(type.toLowerCase())) {
      const request = { accountType: 'FUND', ...query };
      return this.parseBalance(await this.privateGetV5AssetTransferQueryAccountCoinsBalance(request));
    }
    // With a unified account only inverse contracts can lie apart: 'inverse' gives 'contract' at
    // status 3 and 'unified' at 6. Otherwise linear and inverse both give 'contract', and 'spot'
    // stays 'spot'.
    const isContract = isUnified
      ? type === 'inverse' && this.keepsInverseApart()
      : type === 'linear' || type === 'inverse';
    const account = isContract ? 'contract' : isUnified ? 'unified' : type;
    const accountType = this.safeStringUpper(this.options.accountsByType, account, account);
    return this.parseBalance(await this.privateGetV5AccountWalletBalance({ accountType, ...query }));
  }

  override parseBalance(response: Dict): Balance {
    const balance: Dict = { info: response, timestamp: this.safeInteger(response, 'time') };
    const result = this.safeDict(response, 'result', {});
    // The first of these fields that is a list is taken. Without one, the result itself is read as
    // a single USDC balance.
    const listed = [result.loanAccountList, result.list, result.balance].find(this.isArray);
    if (listed === undefined) {
      balance.USDC = {
        free: this.safeString(result, 'availableBalance'),
        total: this.safeString(result, 'walletBalance'),
      };
      return this.safeBalance(balance);
    }
    for (const entry of listed) {
      // A trading account nests its coins inside the entry; any other entry is read as one coin
      // itself.
      if (tradingAccounts.includes(this.safeString(entry, 'accountType', ''))) {
        for (const coin of this.safeList(entry, 'coin', [])) this.addTradingCoin(balance, coin);
      } else {
        const id = this.safeStringN(entry, ['tokenId', 'coin', 'currencyCoin']);
        this.addBalanceEntry(balance, this.safeCurrencyCode(id), {
          total: this.safeString2(entry, 'total', 'walletBalance'),
          free: this.safeStringN(entry, [
            'free',
            'availableBalanceWithoutConvert',
            'availableBalance',
            'transferBalance',
          ]),
          used: this.safeString(entry, 'locked'),
          debt: Precise.stringAdd(this.safeString(entry, 'loan'), this.safeString(entry, 'interest')),
        });
      }
    }
    return this.safeBalance(balance);
  }

  protected addTradingCoin(balance: Dict, coin: Dict): void {
    const free = this.safeString2(coin, 'availableToWithdraw', 'free');
    // The sum serves only when free is unknown: locked '1', totalPositionIM '2', totalOrderIM
    // '0.5' and no bonus give '3.5'. With free known, used is left undefined for safeBalance.
    const inUse = ['locked', 'totalPositionIM', 'totalOrderIM', 'bonus'].map(
      (key) => this.safeString(coin, key) || '0',
    );
    this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(coin, 'coin')), {
      total: this.safeString(coin, 'walletBalance'),
      free,
      used: free === undefined ? inUse.reduce((sum, amount) => Precise.stringAdd(sum, amount)) : undefined,
      // The amount borrowed in all counts the losses of contracts, too, which the balance has lost already.
      debt: Precise.stringAdd(
        this.safeString2(coin, 'spotBorrow', 'borrowAmount'),
        this.safeString(coin, 'accruedInterest'),
      ),
    });
  }
}
