/*
 * Reads one wallet, spot or contracts, and turns its rows into a balance per currency. The type
 * and subType in the parameters choose the family, the family chooses the endpoint, and
 * parseBalance then reads the field names of both families, so it need not be told which wallet it
 * was given.
 */
import { NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Str } from '../../base/records.ts';
import { XtMarketData } from './marketData.ts';

/** The spot wallet and the two wallets for contracts. */
export class XtBalance extends XtMarketData {
  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    const [type] = this.handleMarketTypeAndParams('fetchBalance', undefined, params);
    this.checkAccountType('fetchBalance', type);
    // Takes the untouched params, since familyOf looks for an explicit type in them itself.
    const [family, query] = this.familyOf('fetchBalance', undefined, params);
    // Margin without a subType ends in the Spot family, so without this stop it would be answered
    // with the spot wallet.
    if (family === 'Spot' && type === 'margin') {
      throw new NotSupported(`${this.id} fetchBalance() does not support the type ${type}`);
    }
    const wallet =
      family === 'Spot'
        ? this.safeRecords(this.resultOf(await this.privateSpotGetBalances(query)), 'assets')
        : this.recordsOf(this.resultOf(await this[`private${family}GetFutureUserV1BalanceList`](query)));
    return this.parseBalance(wallet);
  }

  override parseBalance(wallet: Dict[]) {
    const balance = { info: wallet };
    for (const raw of wallet) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString2(raw, 'currency', 'coin')), {
        free: this.safeString2(raw, 'availableAmount', 'availableBalance'),
        used: this.safeText(raw, 'frozenAmount') ?? this.marginsOf(raw),
        total: this.safeString2(raw, 'totalAmount', 'walletBalance'),
      });
    }
    return this.safeBalance(balance);
  }

  /** What a wallet for contracts holds back for orders and positions. */
  protected marginsOf(raw: Dict): Str {
    // Adds decimal strings, which avoids the rounding of floats: "1.5", "2" and "0.5" give "4".
    return ['openOrderMarginFrozen', 'crossedMargin', 'isolatedMargin']
      .map((key) => this.safeString(raw, key))
      .reduce((sum, margin) => Precise.stringAdd(sum, margin));
  }
}
