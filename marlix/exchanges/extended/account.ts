/*
 * Reads the accounts, spot balances and fee rates of the API key's owner and parses them into
 * unified records. The raw account record is kept in the options after the first successful fetch,
 * so later callers get it without a request. Lists go through dataOf, which also keeps the page
 * cursor, while single records are taken directly from `data`.
 */
import type { Account, Balance, Dict, Market, TradingFee, TradingFees } from '../../base/records.ts';
import { ExtendedSigning } from './signing.ts';

/** The accounts, their balance and their fees. */
export class ExtendedAccount extends ExtendedSigning {
  /** The raw record of the key's account, which names its vault and its public key; kept in the option `account`. */
  async fetchExtendedAccount(params: Dict = {}): Promise<Dict> {
    // A dictionary that is already in the options is used as it is, so a caller can also supply it
    // up front. `params` then have no effect.
    if (this.isDictionary(this.options.account)) return this.options.account;
    const fetchOnce = async () => {
      const { info } = await this.fetchAccount(params);
      // An empty record is returned but not kept, so it cannot block a later fetch.
      if (!this.isEmpty(info)) this.options.account = info;
      return info;
    };
    return this.setUpOnce('account', fetchOnce, () => false);
  }

  /** The account that the API key belongs to. */
  async fetchAccount(params: Dict = {}): Promise<Account> {
    const response = await this.v1PrivateGetUserAccountInfo(params);
    return this.parseAccount(this.recordOf(response.data));
  }

  override async fetchAccounts(params: Dict = {}) {
    return this.parseAccounts(this.dataOf(await this.v1PrivateGetUserAccounts(params)));
  }

  override parseAccount(raw: Dict): Account {
    // Index 0 is the main account and any other index, such as 3, a subaccount. Without an index
    // the type stays undefined, so the test for undefined must come first.
    const index = this.safeInteger(raw, 'accountIndex');
    return {
      id: this.safeString2(raw, 'accountId', 'id'),
      type: index === undefined ? undefined : index === 0 ? 'main' : 'subaccount',
      code: undefined,
      info: raw,
    };
  }

  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    return this.parseBalance(this.dataOf(await this.v1PrivateGetUserSpotBalances(params)));
  }

  override parseBalance(assets: Dict[]): Balance {
    const balance = { info: assets };
    for (const raw of this.recordsOf(assets)) {
      // Only free and total are given, as strings to keep their digits; what is in use follows
      // from the difference.
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'asset')), {
        free: this.safeString(raw, 'availableToWithdraw'),
        total: this.safeString(raw, 'balance'),
      });
    }
    return this.safeBalance(balance);
  }

  override async fetchTradingFee(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The caller's parameters come last and can replace the market.
    const response = await this.v1PrivateGetUserFees({ market: market.id, ...params });
    return this.parseTradingFee(this.recordOf(response.data), market);
  }

  override async fetchTradingFees(params: Dict = {}): Promise<TradingFees> {
    await this.loadMarkets();
    // No market is passed here, so each symbol comes from the record's own `market` field. The
    // markets must be loaded by then.
    const fees = this.dataOf(await this.v1PrivateGetUserFees(params)).map((raw) => this.parseTradingFee(raw));
    return this.indexBy(fees, 'symbol');
  }

  /**
   * The rates are taken over unscaled, unlike values that arrive as percentages. The optional
   * market is handed to safeSymbol beside the id from the record.
   */
  parseTradingFee(raw: Dict, market?: Market): TradingFee {
    return {
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'market'), market),
      maker: this.safeNumber(raw, 'makerFeeRate'),
      taker: this.safeNumber(raw, 'takerFeeRate'),
      percentage: true,
      tierBased: undefined,
    };
  }
}
