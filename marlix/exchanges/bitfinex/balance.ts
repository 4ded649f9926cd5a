/*
 * Reads wallet balances and trading fees over signed requests, after the markets are loaded. Both
 * methods pick values out of plain lists by position, so the indexes follow the order in which the
 * exchange sends its fields. A balance row is kept or skipped by its wallet first and by the
 * suffix of its currency id second.
 */
import type { Balance, Dict } from '../../base/records.ts';
import { BitfinexMarketData } from './marketData.ts';
import { derivativesAccounts } from './options.ts';

const stableCoins = ['USDT', 'USDC'];

/** What the wallets hold, and what trading costs. */
export class BitfinexBalance extends BitfinexMarketData {
  /** The parameter `type` names the wallet: "exchange" (the default), "funding", "margin" or "swap". */
  override async fetchBalance(params: Dict = {}): Promise<Balance> {
    await this.loadMarkets();
    const [type, query] = this.handleParamString(params, 'type', 'exchange');
    const wallets = this.options.v2AccountsByType;
    this.checkAccountType('fetchBalance', type, ...Object.keys(wallets));
    const account = type.toLowerCase();
    const wallet = this.translate(wallets, account);
    const response = await this.privatePostAuthRWallets(query);
    const balance = { info: response };
    for (const row of this.rowsOf(response)) {
      // The id is in upper case before the suffix test below, which looks for a capital "F0".
      const id = this.safeStringUpper(row, 1);
      if (row[0] !== wallet) continue;
      // The derivatives platform keeps its money in the margin wallet, under ids of its own.
      if (wallet === 'margin' && Boolean(id?.endsWith('F0')) !== derivativesAccounts.has(account)) continue;
      // A zero debt becomes undefined, and the spread below then leaves the key `debt` out of the
      // entry.
      const debt = this.omitZero(this.safeText(row, 3));
      const entry = { total: this.safeString(row, 2), free: this.safeString(row, 4), ...(debt && { debt }) };
      this.addBalanceEntry(balance, this.safeCurrencyCode(id), entry);
    }
    return this.safeBalance(balance);
  }

  override async fetchTradingFees(params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.privatePostAuthRSummary(params);
    const rates = this.safeList(response, 4);
    return this.tradingFeesOfMarkets((market) => {
      const cryptoPlace = market.contract ? 5 : 0;
      const place = this.isFiat(market.quote) ? 2 : cryptoPlace;
      // Only the taker rate sets stable coins apart: a spot market quoted in USDT takes its maker
      // rate from place 0 and its taker rate from place 1, while a contract that isn't quoted in
      // fiat uses place 5 for both.
      const takerPlace = market.spot && stableCoins.includes(market.quote) ? 1 : place;
      return {
        info: response,
        maker: this.safeNumber(this.safeList(rates, 0), place),
        taker: this.safeNumber(this.safeList(rates, 1), takerPlace),
        percentage: true,
        tierBased: true,
      };
    });
  }
}
