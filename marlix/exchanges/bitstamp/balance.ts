/*
 * Fetches the account's balances and trading fees, and turns the answers into the library's
 * records. Each fetch method loads the markets first, then passes the answer to a parse method
 * that makes no request itself. The fee methods share one endpoint and one parser; asking for a
 * single symbol adds a market filter and picks out its entry.
 */
import type { Dict, Market, TradingFee, TradingFees } from '../../base/records.ts';
import { BitstampMarketData } from './marketData.ts';

/** The account's balance and its trading fees. */
export class BitstampBalance extends BitstampMarketData {
  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    return this.parseBalance(await this.privatePostAccountBalances(params));
  }

  override parseBalance(response: Dict[] = []) {
    const balance = { info: response };
    for (const raw of this.recordsOf(response)) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'currency')), {
        free: this.safeString(raw, 'available'),
        used: this.safeString(raw, 'reserved'),
        total: this.safeString(raw, 'total'),
      });
    }
    return this.safeBalance(balance);
  }

  override async fetchTradingFee(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // `params` is spread last, so a caller's own `market_symbol` wins over the one derived here.
    const response = await this.privatePostFeesTrading({ market_symbol: market.id, ...params });
    const raw = this.recordsOf(response).find(({ currency_pair }) => currency_pair === market.id);
    // With no matching entry an empty record is parsed, leaving `market` as the only source for
    // the symbol.
    return this.parseTradingFee(raw ?? {}, market);
  }

  override async fetchTradingFees(params: Dict = {}) {
    await this.loadMarkets();
    return this.parseTradingFees(await this.privatePostFeesTrading(params));
  }

  /** By symbol, beside the whole answer under `info`. */
  parseTradingFees(response: Dict[]): TradingFees {
    // The arrow function passes on only the record; handing the parser straight to `map` would
    // make the index arrive as `market`.
    const fees = this.recordsOf(response).map((raw) => this.parseTradingFee(raw));
    // `info` sits among the symbol keys, so code that walks the result must step over it.
    return Object.assign(this.indexBy(fees, 'symbol'), { info: response });
  }

  parseTradingFee(raw: Dict, market?: Market): TradingFee {
    return {
      symbol: this.safeSymbol(this.safeString(raw, 'market'), market),
      maker: this.safeFraction(raw.fees, 'maker'),
      taker: this.safeFraction(raw.fees, 'taker'),
      percentage: undefined,
      tierBased: undefined,
      info: raw,
    };
  }
}
