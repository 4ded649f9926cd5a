/*
 * Reads what an account holds and what a market costs to trade, choosing the endpoint from a table
 * keyed by account. The name found there is called on `this`, and the reply goes to a parser that
 * evens out the differences between the accounts' records. Markets are loaded first, because both
 * the choice of the family and the lookup of a symbol depend on them.
 */
import { Precise } from '../../base/precise.ts';
import type { Balance, Dict, Market, TradingFee } from '../../base/records.ts';
import { BingxMarketData } from './marketData.ts';

const balanceEndpoints = {
  standard: 'contractV1PrivateGetBalance',
  funding: 'fundV1PrivateGetAccountBalance',
  spot: 'spotV1PrivateGetAccountBalance',
  linear: 'swapV3PrivateGetUserBalance',
  inverse: 'cswapV1PrivateGetUserBalance',
} as const;

const feeEndpoints = {
  spot: 'spotV1PrivateGetUserCommissionRate',
  linear: 'swapV2PrivateGetUserCommissionRate',
  inverse: 'cswapV1PrivateGetUserCommissionRate',
} as const;

/** What each account holds, and what it pays for trading. */
export class BingxBalance extends BingxMarketData {
  /** Parameters: `type` ("spot", "funding", "swap"), `subType` ("inverse"), `standard` for the standard contracts. */
  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    const [isStandard, rest] = this.handleOptionAndParams(params, 'fetchBalance', 'standard');
    const [family, query, type] = this.handleFamilyAndParams('fetchBalance', undefined, rest);
    // The family knows just spot, linear and inverse, so a type of "funding" would come out as
    // "linear"; it has to be caught here by its type.
    const account = type === 'funding' || type === 'fund' ? 'funding' : family;
    const response = await this[balanceEndpoints[isStandard ? 'standard' : account]](query);
    return this.parseBalance(response, isStandard ? 'balance' : 'maxWithdrawAmount');
  }

  /** Contract accounts answer with a list; the others with a dictionary that holds one. */
  override parseBalance(response: Dict, totalKey = 'maxWithdrawAmount'): Balance {
    const balance = { info: response };
    const isList = Array.isArray(response.data);
    for (const raw of this.recordsOf(
      isList ? response.data : this.safeList2(response.data, 'balances', 'assets'),
    )) {
      // Used margin is a sum of strings: "10" in use and "2.5" frozen give "12.5", and a missing
      // frozen part counts as "0". Entries from the dictionary form set no total.
      const entry = isList
        ? {
            free: this.safeString2(raw, 'availableMargin', 'availableBalance'),
            used: Precise.stringAdd(
              this.safeString(raw, 'usedMargin'),
              this.safeString(raw, 'freezedMargin', '0'),
            ),
            total: this.safeString2(raw, totalKey, 'maxWithdrawAmount'),
          }
        : { free: this.safeString(raw, 'free'), used: this.safeString(raw, 'locked') };
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'asset')), entry);
    }
    return this.safeBalance(balance);
  }

  override async fetchTradingFee(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const family = this.familyOf(market);
    // Contract markets send no symbol unless `params` names one, since `params` is spread last.
    const { data } = await this[feeEndpoints[family]]({
      symbol: market.spot ? market.id : undefined,
      ...params,
    });
    // The linear reply nests its rates one level deeper, under `commission`.
    return this.parseTradingFee(
      this.recordOf(family === 'linear' ? this.safeDict(data, 'commission') : data),
      market,
    );
  }

  parseTradingFee(raw: Dict, market: Market): TradingFee {
    return {
      info: raw,
      symbol: market.symbol,
      maker: this.safeNumber(raw, 'makerCommissionRate'),
      taker: this.safeNumber(raw, 'takerCommissionRate'),
      percentage: false,
      tierBased: false,
    };
  }
}
