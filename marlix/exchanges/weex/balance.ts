/*
 * Reads account balances and the fee rates of swaps. The market type decides whether the spot or
 * the contract account is asked, and both answers pass through one parser that accepts either
 * shape. The fee request needs loaded markets, since it translates the symbol to an id, whereas
 * the balance request does not load them itself.
 */
import { NotSupported } from '../../base/errors.ts';
import type { Balance, Dict, Market, TradingFee } from '../../base/records.ts';
import { WeexMarketData } from './marketData.ts';

/** What the accounts hold, and what trading costs. */
export class WeexBalance extends WeexMarketData {
  override async fetchBalance(params: Dict = {}) {
    // The type is taken out of the parameters, and `query` holds what is left to send. Whatever is
    // not 'spot' goes to the contract account.
    const [type, query] = this.handleMarketTypeAndParams('fetchBalance', undefined, params);
    const response =
      type === 'spot'
        ? await this.privateGetApiV3Account(query)
        : await this.contractPrivateGetCapiV3AccountBalance(query);
    return this.parseBalance(response);
  }

  /** The contract account answers with a bare list. Of two entries of one currency the later counts. */
  override parseBalance(response: Dict): Balance {
    const balance: Dict = { info: response };
    // Spot wraps its entries in `balances`; without that field the response itself is read as the
    // list.
    for (const raw of this.recordsOf(this.safeList(response, 'balances') ?? response)) {
      const code = this.safeCurrencyCode(this.safeString(raw, 'asset'));
      // Without this an entry with no asset would be stored under the key 'undefined'.
      if (code === undefined) continue;
      balance[code] = {
        free: this.safeString2(raw, 'availableBalance', 'free'),
        used: this.safeString2(raw, 'frozen', 'locked'),
        total: this.safeString(raw, 'balance'),
      };
    }
    return this.safeBalance(balance);
  }

  override async fetchTradingFee(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Stands before the request because the endpoint belongs to the contract account.
    if (market.spot) throw new NotSupported(`${this.id} fetchTradingFee() is not supported for spot markets`);
    const response = await this.contractPrivateGetCapiV3AccountCommissionRate({
      symbol: market.id,
      ...params,
    });
    return this.parseTradingFee(response, market);
  }

  parseTradingFee(raw: Dict, market?: Market): TradingFee {
    return {
      symbol: this.swapSymbol(raw, market),
      maker: this.safeNumber(raw, 'makerCommissionRate'),
      taker: this.safeNumber(raw, 'takerCommissionRate'),
      percentage: true,
      tierBased: true,
      info: raw,
    };
  }

  protected swapSymbol(raw: Dict, market?: Market): string {
    // Spot and swap markets can share an id, so the type 'swap' settles which one is meant.
    return this.safeSymbol(this.safeString(raw, 'symbol'), market, undefined, 'swap');
  }
}
