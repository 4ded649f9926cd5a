/*
 * Reads what the account holds and what it pays for trading, and brings both into the unified
 * form. `fetchBalance` lets the market type pick the spot or the contract endpoint and hands
 * either answer to `parseBalance`, which tells the two apart by their shape. The trading fees come
 * from a single request whose rates are handed to the markets together.
 */
import type { Dict, TradingFees } from '../../base/records.ts';
import { PoloniexMarketData } from './marketData.ts';

/** What the accounts hold, and what trading costs them. */
export class PoloniexBalance extends PoloniexMarketData {
  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    const [type, query] = this.handleMarketTypeAndParams('fetchBalance', undefined, params);
    if (type === 'spot') {
      // `query` is spread last, so an `accountType` given by the caller replaces SPOT.
      return this.parseBalance(await this.privateGetAccountsBalances({ accountType: 'SPOT', ...query }));
    }
    const response = await this.swapPrivateGetV3AccountBalance(query);
    return this.parseBalance(this.safeDict(response, 'data') ?? response);
  }

  /** Reads the list of spot accounts, or the one futures account. */
  override parseBalance(response: any) {
    const balance = { info: response, timestamp: this.safeInteger(response, 'uTime') };
    // Only the spot answer is a list. A futures account is one object, so this stays empty for it
    // and its `details` are read further down.
    const spotAccounts = Array.isArray(response) ? response : [];
    for (const raw of spotAccounts.flatMap((account) => this.safeRecords(account, 'balances'))) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'currency')), {
        free: this.safeString(raw, 'available'),
        used: this.safeString(raw, 'hold'),
      });
    }
    for (const raw of this.safeRecords(response, 'details')) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'ccy')), {
        total: this.safeString(raw, 'avail'),
        used: this.safeString(raw, 'im'),
      });
    }
    return this.safeBalance(balance);
  }

  override async fetchTradingFees(params: Dict = {}): Promise<TradingFees> {
    await this.loadMarkets();
    const response = await this.privateGetFeeinfo(params);
    // The rates do not depend on the market, so the callback takes no argument.
    return this.tradingFeesOfMarkets(() => ({
      info: response,
      maker: this.safeNumber(response, 'makerRate'),
      taker: this.safeNumber(response, 'takerRate'),
      percentage: true,
      tierBased: true,
    }));
  }
}
