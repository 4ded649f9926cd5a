/*
 * Reads what an account holds and brings the differing fields of its wallets to free, used, total
 * and debt. The route decides between the unified account, parsed by `parseUtaBalance`, and the
 * classic wallets, parsed by `parseBalance`. Both collect their entries in one object and let
 * `safeBalance` complete it.
 */
import { NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Balance, Dict } from '../../base/records.ts';
import { BitgetMarketData } from './marketData.ts';

/** What the accounts hold. */
export class BitgetBalance extends BitgetMarketData {
  /** On the classic account `type`, `subType` and `marginMode` choose the wallet. */
  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    const { isUta, type, marginMode, productType, query } = this.typedRouteOf(
      'fetchBalance',
      undefined,
      params,
    );
    if (isUta)
      return this.parseUtaBalance(this.listOf(await this.privateUtaGetV3AccountAssets(query), 'assets'));
    let response;
    // The order decides: a contract type wins over a margin mode, and a margin mode over `spot`. A
    // spot request with `isolated` therefore reads the margin wallet.
    if (type === 'swap' || type === 'future') {
      response = await this.privateMixGetV2MixAccountAccounts({ productType, ...query });
    } else if (marginMode === 'isolated') {
      response = await this.privateMarginGetV2MarginIsolatedAccountAssets(query);
    } else if (marginMode === 'cross') {
      response = await this.privateMarginGetV2MarginCrossedAccountAssets(query);
    } else if (type === 'spot') {
      response = await this.privateSpotGetV2SpotAccountAssets(query);
    } else {
      throw new NotSupported(`${this.id} fetchBalance() does not support ${type} accounts`);
    }
    // An answer without data is parsed as an empty list.
    return this.parseBalance(this.dataOf(response) ?? []);
  }

  /** Isolated margin lists a coin once for each pair that holds it: the entries are added up. */
  override parseBalance(entries: Dict[]): Balance {
    const balance = { info: entries };
    for (const raw of this.recordsOf(entries)) {
      // Contract wallets call the coin `marginCoin`, which is looked for first.
      const code = this.safeCurrencyCode(this.safeString2(raw, 'marginCoin', 'coin'));
      this.addBalanceEntry(balance, code, this.amountsOf(raw));
    }
    return this.safeBalance(balance);
  }

  /** The wallets of margin, of contracts and of spot each have their own fields. */
  private amountsOf(raw: Dict): Dict {
    const amount = (key: string) => this.safeText(raw, key);
    // The wallet is recognised by a field that it has. Debt includes interest: 1 borrowed with
    // 0.01 of interest gives 1.01.
    if (amount('borrow') !== undefined) {
      const debt = Precise.stringAdd(amount('borrow'), amount('interest'));
      return { free: amount('available') ?? amount('transferable'), total: amount('totalAmount'), debt };
    }
    if (amount('maxTransferOut') !== undefined) {
      return { free: amount('maxTransferOut'), total: amount('accountEquity') };
    }
    // Used is the sum of two holds and the total is left to be derived: 5 available, 1 frozen and
    // 2 locked give 3 used and 8 in total.
    return { free: amount('available'), used: Precise.stringAdd(amount('frozen'), amount('locked')) };
  }

  parseUtaBalance(assets: Dict[]): Balance {
    const balance = { info: assets };
    for (const raw of this.recordsOf(assets)) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'coin')), {
        ...this.utaAmountsOf(raw),
        debt: this.safeText(raw, 'debt'),
      });
    }
    return this.safeBalance(balance);
  }

  /** The exchange's `balance` leaves out what open spot orders hold. */
  protected utaAmountsOf(raw: Dict) {
    const free = this.safeText(raw, 'available');
    const used = this.safeText(raw, 'locked');
    // With 7 available and 3 locked the total is 10. `balance` serves only when no sum can be
    // formed.
    return { free, used, total: Precise.stringAdd(free, used) ?? this.safeText(raw, 'balance') };
  }
}
