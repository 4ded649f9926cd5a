/*
 * Reads balances, accounts, own trades and the trading fee from the spot or the contract
 * interface. The market type, taken from the parameters, the market or the defaults, picks the
 * interface in most cases, and isolated margin uses the spot one. The two differ in shape:
 * contract answers wrap their lists in `data`, and many fields have another name. The parsers
 * therefore read both names and serve both interfaces. Balances pass from `fetchBalance` through
 * `customParseBalance` to `balanceOf`, which adds up one currency record at a time.
 */
import { ArgumentsRequired, BadRequest, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Account, Balance, Dict, Int, Str, TradingFee } from '../../base/records.ts';
import { isSpotType } from './core.ts';
import { MexcMarketData } from './marketData.ts';

/** Balances, accounts, own trades and what trading costs. */
export class MexcBalance extends MexcMarketData {
  /** Isolated margin accounts come by symbol, each with a balance of its own. */
  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    const [type, afterType] = this.handleMarketTypeAndParams('fetchBalance', undefined, params);
    // The two margin settings only choose the branch and are not meant for the request. They are
    // read from `afterType`, because `query` no longer has them.
    const query = this.omit(afterType, 'marginMode', 'margin');
    const marginMode = this.safeString(afterType, 'marginMode');
    if (marginMode !== undefined || afterType.margin === true || type === 'margin') {
      // A single `symbol` takes precedence over `symbols`. The request then carries one list of
      // market ids joined by commas.
      const symbols = query.symbol === undefined ? query.symbols : [query.symbol];
      if (!symbols?.length) {
        throw new ArgumentsRequired(`${this.id} fetchBalance() requires a symbol or symbols argument`);
      }
      const request = { ...this.omit(query, 'symbol'), symbols: this.marketIds(symbols).join(',') };
      return this.customParseBalance(await this.spotPrivateGetMarginIsolatedAccount(request), 'margin');
    }
    if (type === 'spot') return this.customParseBalance(await this.spotPrivateGetAccount(query), type);
    if (type === 'swap') {
      return this.customParseBalance(await this.contractPrivateGetAccountAssets(query), type);
    }
    throw new NotSupported(`${this.id} fetchBalance() not support this method`);
  }

  /**
   * Spot and swap give one balance keyed by currency. Margin gives an object keyed by symbol, so
   * `safeBalance` runs for each pair inside `balanceOf` and not on the outer object.
   */
  customParseBalance(response: Dict, type: string): Balance {
    const balances: Dict = { info: response };
    if (type !== 'margin') {
      const entries = this.safeList(response, type === 'swap' ? 'data' : 'balances', []);
      return this.balanceOf(entries, balances);
    }
    for (const { symbol, baseAsset, quoteAsset } of this.safeList(response, 'assets', [])) {
      // No target is passed, so each pair starts from a fresh balance. A shared one would mix the
      // USDT of different pairs.
      balances[this.safeSymbol(symbol)] = this.balanceOf([baseAsset, quoteAsset]);
    }
    return balances as Balance;
  }

  /**
   * Fills the object it is given, which lets the caller put `info` in first.
   */
  private balanceOf(entries: Dict[], balance: Dict = {}): Balance {
    for (const entry of entries) {
      const code = this.safeCurrencyCode(this.safeString2(entry, 'asset', 'currency'));
      this.addBalanceEntry(balance, code, this.parseBalanceHelper(entry));
    }
    return this.safeBalance(balance);
  }

  /** Contract accounts do not count what secures positions as frozen. */
  parseBalanceHelper(entry: Dict): Dict {
    const held = this.safeString2(entry, 'locked', 'frozenBalance');
    // Only margin records have these fields. Without both, the sum is undefined and the key `debt`
    // is left out altogether.
    const debt = Precise.stringAdd(this.safeString(entry, 'borrowed'), this.safeString(entry, 'interest'));
    // A contract account with 5 in `frozenBalance` and 20 in `positionMargin` has 25 used.
    // `totalAsset` is read when present; otherwise the total is left to be derived from free and
    // used.
    return {
      free: this.safeString2(entry, 'free', 'availableBalance'),
      used: Precise.stringAdd(held, this.safeString(entry, 'positionMargin', '0')),
      total: this.safeString(entry, 'totalAsset'),
      ...(debt !== undefined && { debt }),
    };
  }

  override async fetchAccounts(params: Dict = {}) {
    const [type, query] = this.handleMarketTypeAndParams('fetchAccounts', undefined, params);
    await this.loadMarkets();
    const response = await this.fetchAccountHelper(type, query);
    // The contract answer was already unwrapped to a list by `fetchAccountHelper`, while the spot
    // answer is an object with the list in `balances`.
    return this.parseAccounts(Array.isArray(response) ? response : this.safeList(response, 'balances', []));
  }

  async fetchAccountHelper(type: string, params: Dict = {}): Promise<any> {
    return isSpotType(type)
      ? this.spotPrivateGetAccount(params)
      : (await this.contractPrivateGetAccountAssets(params)).data;
  }

  override parseAccount(raw: Dict): Account {
    return {
      id: this.safeString(raw, 'id'),
      type: this.safeString(raw, 'type'),
      code: this.safeCurrencyCode(this.safeString2(raw, 'asset', 'currency')),
      info: raw,
    };
  }

  override async fetchTradingFee(symbol: string, params: Dict = {}): Promise<TradingFee> {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The check comes before the request, so a contract symbol fails without a call.
    if (!market.spot) {
      throw new BadRequest(`${this.id} fetchTradingFee() supports spot markets only`);
    }
    const response = await this.spotPrivateGetTradeFee({ symbol: market.id, ...params });
    const raw = this.safeDict(response, 'data', {});
    return {
      symbol,
      maker: this.safeNumber(raw, 'makerCommission'),
      taker: this.safeNumber(raw, 'takerCommission'),
      percentage: undefined,
      tierBased: undefined,
      info: raw,
    };
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchMyTrades', symbol);
    const [type, afterType] = this.handleMarketTypeAndParams('fetchMyTrades', market, params);
    if (isSpotType(type)) {
      const start = { symbol: market.id, startTime: since, limit };
      // Moves an `until` from the parameters into `endTime`, the name the spot interface uses.
      const [request, query] = this.handleUntilOption('endTime', start, afterType);
      const trades = await this.spotPrivateGetMyTrades({ ...request, ...query });
      return this.parseTrades(trades, market, since, limit);
    }
    // Without `since` and `until` no times are sent. With `since` alone, the end is set by the
    // widest range in the options.
    const [range, query] = this.handleRangeAndParams(since, afterType);
    const request = { symbol: market.id, ...range, page_size: limit };
    const response = await this.contractPrivateGetOrderListOrderDeals({ ...request, ...query });
    return this.parseTrades(this.safeList(response, 'data', []), market, since, limit);
  }

  override async fetchOrderTrades(id: string, symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [type, query] = this.handleMarketTypeAndParams('fetchOrderTrades', market, params);
    if (!isSpotType(type)) {
      const response = await this.contractPrivateGetOrderDealDetailsOrderId({ order_id: id, ...query });
      return this.parseTrades(this.safeList(response, 'data', []), market, since, limit);
    }
    // Only the spot interface needs the symbol; contract deals are found by the order id in the
    // path. The check therefore stands after the contract branch.
    this.checkRequiredArgument('fetchOrderTrades', market, 'symbol');
    const trades = await this.spotPrivateGetMyTrades({ symbol: market.id, orderId: id, ...query });
    return this.parseTrades(trades, market, since, limit);
  }
}
