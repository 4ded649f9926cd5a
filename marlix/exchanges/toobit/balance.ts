/*
 * Reads balances and the commission rate of one contract market and shapes both answers into the
 * library's common records. Both fetches load the markets first, because market types, symbols and
 * currency codes are looked up in them. The market type then picks the endpoint for balances,
 * while fees exist here for contract types alone.
 */
import { BadRequest, NotSupported } from '../../base/errors.ts';
import type { Balance, Dict, Market, TradingFee, TradingFees } from '../../base/records.ts';
import { ToobitMarketData } from './marketData.ts';

const contractTypes = ['swap', 'future'];

/** What the accounts hold, and what trading costs. */
export class ToobitBalance extends ToobitMarketData {
  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    const [type] = this.handleMarketTypeAndParams('fetchBalance', undefined, params);
    this.checkAccountType('fetchBalance', type, 'main');
    // Both contract types share one account. What else passes the check above is read from the
    // spot account.
    const response = contractTypes.includes(type)
      ? await this.privateGetApiV1FuturesBalance()
      : await this.privateGetApiV1Account();
    return this.parseBalance(response);
  }

  /** The contract account answers with a bare list. */
  override parseBalance(response: Dict): Balance {
    const balance = { info: response, timestamp: undefined };
    for (const raw of this.recordsOf(this.safeList(response, 'balances') ?? response)) {
      // The two accounts name the same amounts differently, so the first name found counts: a row
      // with `availableBalance` 5 and `balance` 8 gives free 5 and total 8.
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'asset')), {
        free: this.safeString2(raw, 'free', 'availableBalance'),
        used: this.safeString(raw, 'locked'),
        total: this.safeString2(raw, 'total', 'balance'),
      });
    }
    return this.safeBalance(balance);
  }

  /** Of the one swap that the parameter `symbol` names; the parameter `type` must be "swap". */
  override async fetchTradingFees(params: Dict = {}): Promise<TradingFees> {
    await this.loadMarkets();
    // `symbol` is taken out of the rest because `query` is spread last into the request and would
    // put the unified symbol back over `market.id`.
    const [type, { symbol, ...query }] = this.handleMarketTypeAndParams(
      'fetchTradingFees',
      undefined,
      params,
    );
    if (!contractTypes.includes(type)) {
      throw new NotSupported(`${this.id} fetchTradingFees(): does not support ${type} markets`);
    }
    if (!symbol) throw new BadRequest(`${this.id} fetchTradingFees requires a params["symbol"]`);
    const market = this.market(symbol);
    const response = await this.privateGetApiV1FuturesCommissionRate({ symbol: market.id, ...query });
    const fee = this.parseTradingFee(response, market);
    return { [fee.symbol]: fee };
  }

  parseTradingFee(raw: Dict, market?: Market): TradingFee {
    return {
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      maker: this.safeNumber(raw, 'closeMakerFee'),
      taker: this.safeNumber(raw, 'closeTakerFee'),
      percentage: undefined,
      tierBased: undefined,
      info: raw,
    };
  }
}
