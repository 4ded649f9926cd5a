/*
 * Reads what an account holds and what it pays for a trade, both through the public info endpoint,
 * so a wallet address is enough and nothing is signed. A balance query first settles three things,
 * whose account, which kind of balance and whether the account is unified, and then lets the shape
 * of the answer choose between the token list and the perpetuals' summary. Fee rates are narrowed
 * to the four figures that matter and mapped by the kind of market.
 */
import type { Dict, Market, TradingFee } from '../../base/records.ts';
import { HyperliquidMarketData } from './marketData.ts';

/** What an account holds, and what it pays for a trade. */
export class HyperliquidBalance extends HyperliquidMarketData {
  /**
   * The perpetuals' balance; the tokens for the parameter `type: 'spot'` and for a unified account. `dex` names a
   * HIP-3 DEX, `user` another wallet.
   */
  override async fetchBalance(params: Dict = {}) {
    const namesUser = this.safeString2(params, 'user', 'address') !== undefined;
    // What is known about the own wallet need not hold for another one, so naming a user asks for
    // a forced lookup, unless the caller states `enableUnifiedMargin` outright.
    const forceFetch = namesUser && params.enableUnifiedMargin === undefined;
    const [type, afterType] = this.handleMarketTypeAndParams('fetchBalance', undefined, params);
    const [user, afterUser] = this.handlePublicAddress('fetchBalance', afterType);
    const [marginMode, rest] = this.handleMarginModeAndParams('fetchBalance', afterUser);
    const isOfDex = this.safeString(rest, 'dex') !== undefined;
    // Whoever names one of them gets it from every kind of account.
    const isSure = isOfDex || type === 'spot';
    // `query` is spread into the request body, so `enableUnifiedMargin` is taken out here, where
    // `isUnifiedEnabled` does not run to deal with it.
    const [isUnified, query] = isSure
      ? [false, this.omit(rest, 'enableUnifiedMargin')]
      : await this.isUnifiedEnabled('fetchBalance', user, forceFetch, rest);
    // A `dex` outranks `type: 'spot'`: with both given, `clearinghouseState` is asked for, and
    // `dex` travels along in `query`.
    const isSpot = !isOfDex && (type === 'spot' || isUnified);
    const request = { type: isSpot ? 'spotClearinghouseState' : 'clearinghouseState', user };
    const response = await this.publicPostInfo({ ...request, ...query });
    // The answer decides, not `isSpot`: `query` is spread last and may have replaced the request's
    // `type`.
    if (this.safeList(response, 'balances') === undefined) {
      return this.parsePerpetualBalance(response, marginMode === 'isolated');
    }
    const balance = { info: response };
    for (const raw of this.safeRecords(response, 'balances')) {
      const code = this.safeCurrencyCode(this.safeString(raw, 'coin'));
      this.addBalanceEntry(balance, isSpot ? this.updateSpotCurrencyCode(code) : code, {
        total: this.safeString(raw, 'total'),
        used: this.safeString(raw, 'hold'),
      });
    }
    return this.safeBalance(balance);
  }

  /**
   * Two of the three figures are given and the remaining one is left to `safeBalance`: isolated
   * margin states what can be withdrawn as `free`, any other mode states the margin in use as
   * `used`.
   */
  private parsePerpetualBalance(response: Dict, isIsolated: boolean) {
    const total = this.safeString(response.marginSummary, 'accountValue');
    return this.safeBalance({
      info: response,
      timestamp: this.safeInteger(response, 'time'),
      USDC: isIsolated
        ? { total, free: this.safeString(response, 'withdrawable') }
        : { total, used: this.safeString(response.marginSummary, 'totalMarginUsed') },
    });
  }

  override async fetchTradingFee(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const [user, query] = this.handlePublicAddress('fetchTradingFee', params);
    const { userCrossRate, userAddRate, userSpotCrossRate, userSpotAddRate } = await this.publicPostInfo({
      type: 'userFees',
      user,
      ...query,
    });
    // Just these rates go on, so they are also what the caller finds in `info`, not the whole
    // answer.
    const rates = { userCrossRate, userAddRate, userSpotCrossRate, userSpotAddRate };
    return this.parseTradingFee(rates, market);
  }

  /**
   * For a spot market `userSpotAddRate` is tried before `userAddRate`; without a market the
   * perpetuals' rates apply. "Add" is the maker's side, "Cross" the taker's.
   */
  parseTradingFee(raw: Dict, market?: Market): TradingFee {
    const kind = market?.spot ? 'userSpot' : 'user';
    return {
      info: raw,
      symbol: this.safeSymbol(undefined, market),
      maker: this.safeNumber2(raw, `${kind}AddRate`, 'userAddRate'),
      taker: this.safeNumber2(raw, `${kind}CrossRate`, 'userCrossRate'),
      percentage: undefined,
      tierBased: undefined,
    };
  }
}
