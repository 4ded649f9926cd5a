/*
 * Reads what the user's accounts hold and turns each answer into one balance keyed by currency.
 * The entry point settles the account type and margin mode, then passes the remaining parameters
 * to one of four fetchers, which load the markets before they ask the exchange. Spot, futures and
 * financial answers go through the same parser, while margin answers, which nest their amounts by
 * side, are read where they are fetched. Both ways fill one object entry by entry and end in
 * safeBalance.
 */
import { Precise } from '../../base/precise.ts';
import type { Balance, Dict, Str } from '../../base/records.ts';
import { CoinexMarketData } from './marketData.ts';

/** The balances of the spot, margin, futures and financial accounts. */
export class CoinexBalance extends CoinexMarketData {
  override async fetchBalance(params: Dict = {}) {
    const [type, rest] = this.handleMarketTypeAndParams('fetchBalance', undefined, params);
    this.checkAccountType('fetchBalance', type, 'financial');
    const [marginMode, query] = this.handleMarginModeAndParams('fetchBalance', rest);
    // Swap and financial are settled first, so a margin mode given with them changes nothing. For
    // the remaining types a margin mode is enough to choose the margin accounts, even when the
    // type is "spot".
    if (type === 'swap') return this.fetchSwapBalance(query);
    if (type === 'financial') return this.fetchFinancialBalance(query);
    return marginMode || type === 'margin' ? this.fetchMarginBalance(query) : this.fetchSpotBalance(query);
  }

  async fetchSpotBalance(params: Dict = {}): Promise<Balance> {
    await this.loadMarkets();
    return this.parseBalance(await this.v2PrivateGetAssetsSpotBalance(params));
  }

  async fetchSwapBalance(params: Dict = {}): Promise<Balance> {
    await this.loadMarkets();
    return this.parseBalance(await this.v2PrivateGetAssetsFuturesBalance(params));
  }

  async fetchFinancialBalance(params: Dict = {}): Promise<Balance> {
    await this.loadMarkets();
    return this.parseBalance(await this.v2PrivateGetAssetsFinancialBalance(params));
  }

  override parseBalance(response: Dict): Balance {
    const balance = { info: response };
    for (const raw of this.safeRecords(response, 'data')) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'ccy')), {
        free: this.safeString(raw, 'available'),
        used: this.usedOf(raw),
      });
    }
    return this.safeBalance(balance);
  }

  /** On futures, the margin of open positions is kept apart from that of the orders. */
  protected usedOf(raw: Dict): Str {
    // The default "0" stands in for rows that have no margin field. On futures, frozen 5 and
    // margin 20 give 25 used.
    return Precise.stringAdd(this.safeString(raw, 'frozen'), this.safeString(raw, 'margin', '0'));
  }

  /** Each margin market has an account with two sides; what they hold is added up by currency. */
  async fetchMarginBalance(params: Dict = {}): Promise<Balance> {
    await this.loadMarkets();
    const response = await this.v2PrivateGetAssetsMarginBalance(params);
    const balance = { info: response };
    for (const raw of this.safeRecords(response, 'data')) {
      for (const side of ['base_ccy', 'quote_ccy']) {
        // "repaid" is what has yet to be repaid.
        const loan = this.safeText(raw.repaid, side);
        const interest = this.safeText(raw.interest, side);
        // A loan of 10 with interest of 0.5 is a debt of 10.5. If no sum can be formed, whichever
        // part is known stands for the debt.
        this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, side)), {
          free: this.safeString(raw.available, side),
          used: this.safeString(raw.frozen, side),
          debt: Precise.stringAdd(loan, interest) ?? loan ?? interest,
        });
      }
    }
    return this.safeBalance(balance);
  }
}
