/*
 * Fetches the balances of one wallet and brings differently shaped answers into a common form.
 * fetchBalance settles the wallet type, calls its endpoint and hands the answer to
 * customParseBalance, which reads flat lists itself and passes isolated margin on to be grouped by
 * symbol. The markets are loaded before any parsing.
 */
import { Precise } from '../../base/precise.ts';
import type { Balance, Dict } from '../../base/records.ts';
import { BitmartMarketData } from './marketData.ts';

/**
 * The keys serve both as the list of accepted types and as the lookup, so a new wallet needs an
 * entry here and a parser that knows its shape.
 */
const walletEndpoints = {
  spot: 'privateGetSpotV1Wallet',
  swap: 'privateGetContractPrivateAssetsDetail',
  account: 'privateGetAccountV1Wallet',
  margin: 'privateGetSpotV1MarginIsolatedAccount',
} as const;

/** The four wallets. */
export class BitmartBalance extends BitmartMarketData {
  /** The parameter `type` is "spot", "swap", "account" or "margin"; the last gives one balance for each symbol. */
  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    // Takes the two margin parameters out of the query, so they are not sent.
    const [named, { marginMode, margin, ...query }] = this.handleMarketTypeAndParams(
      'fetchBalance',
      undefined,
      params,
    );
    // A margin parameter overrides the named type, even "spot".
    const type = this.valueIsDefined(marginMode) || margin === true ? 'margin' : named;
    // Checks own keys only, so that an inherited name such as "toString" is refused.
    if (!Object.hasOwn(walletEndpoints, type)) {
      throw this.typeRefusal('fetchBalance', type, 'spot, swap and account and margin', 'markets');
    }
    const response = await this[walletEndpoints[type as keyof typeof walletEndpoints]](query);
    return this.customParseBalance(response, type);
  }

  customParseBalance(response: Dict, type: string): Balance {
    if (type === 'margin' && this.isDictionary(response)) return this.parseIsolatedBalances(response);
    const balance = { info: response };
    // Contract records stand directly under `data`, those of the other wallets under
    // `data.wallet`.
    const entries =
      type === 'swap' ? this.safeRecords(response, 'data') : this.safeRecords(response.data, 'wallet');
    for (const raw of entries) {
      const total = this.safeText(raw, 'equity');
      this.addBalanceEntry(
        balance,
        this.safeCurrencyCode(this.safeStringN(raw, ['coin_code', 'id', 'currency'])),
        {
          free: this.safeString2(raw, 'available', 'available_balance'),
          // The equity of a contract account has the margin of positions in it too.
          used:
            total === undefined
              ? this.safeStringN(raw, ['unAvailable', 'frozen', 'frozen_balance'])
              : undefined,
          total,
        },
      );
    }
    return this.safeBalance(balance);
  }

  private parseIsolatedBalances(response: Dict): Balance {
    const balances: Dict = { info: response };
    for (const pair of this.safeRecords(response.data, 'symbols')) {
      const balance = {};
      for (const raw of this.recordsOf([pair.base, pair.quote])) {
        this.addBalanceEntry(
          balance,
          this.safeCurrencyCode(this.safeString(raw, 'currency')),
          this.parseBalanceHelper(raw),
        );
      }
      // Splits an id such as "BTC_USDT" at the underscore if it is not a known market.
      const symbol = this.safeSymbol(this.safeString(pair, 'symbol'), undefined, '_');
      if (symbol) balances[symbol] = this.safeBalance(balance);
    }
    return balances as Balance;
  }

  parseBalanceHelper(raw: Dict): Dict {
    // Debt is principal plus interest, added as decimal strings: "1.5" and "0.01" give "1.51".
    return {
      free: this.safeString(raw, 'available'),
      used: this.safeString(raw, 'frozen'),
      total: this.safeString(raw, 'total_asset'),
      debt: Precise.stringAdd(this.safeString(raw, 'borrow_unpaid'), this.safeString(raw, 'interest_unpaid')),
    };
  }
}
