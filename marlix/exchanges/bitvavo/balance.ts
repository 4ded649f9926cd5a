/*
 * Fetches the account's funds and fee rates and turns the replies into the library's common
 * records. Each fetch method loads the markets first and then passes the raw reply to a parser.
 * One fee parser serves both the reply for a single market and the account-wide reply.
 */
import type { Dict, Market, TradingFee, TradingFees } from '../../base/records.ts';
import { BitvavoMarketData } from './marketData.ts';

/** The account's balance and its trading fees. */
export class BitvavoBalance extends BitvavoMarketData {
  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    return this.parseBalance(await this.privateGetBalance(params));
  }

  override parseBalance(response: Dict[]) {
    const balance = { info: response };
    for (const raw of this.recordsOf(response)) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'symbol')), {
        free: this.safeString(raw, 'available'),
        used: this.safeString(raw, 'inOrder'),
      });
    }
    return this.safeBalance(balance);
  }

  override async fetchTradingFees(params: Dict = {}) {
    await this.loadMarkets();
    return this.parseTradingFees(await this.privateGetAccount(params));
  }

  /** The account has one pair of rates for all markets. */
  parseTradingFees(response: Dict, market?: Market): TradingFees {
    // No market is passed, so the rates are tied to none, and `info` holds the whole reply instead
    // of its `fees` part alone.
    const fee = { ...this.parseTradingFee(response.fees), info: response };
    return this.tradingFeesOfMarkets(() => fee);
  }

  override async fetchTradingFee(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The spread comes last, so a `market` given in `params` replaces the id found here.
    return this.parseTradingFee(await this.privateGetAccountFees({ market: market.id, ...params }), market);
  }

  parseTradingFee(raw: Dict, market?: Market): TradingFee {
    return {
      symbol: this.safeSymbol(undefined, market),
      maker: this.safeNumber(raw, 'maker'),
      taker: this.safeNumber(raw, 'taker'),
      percentage: true,
      tierBased: true,
      info: raw,
    };
  }
}
