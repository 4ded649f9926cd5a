/*
 * Looks up, lists and cancels orders and lists own trades through private endpoints. The entry
 * points settle whether a call concerns spot or swap, take the options they understand out of
 * `params`, and spread what is left last into the request, so a leftover caller parameter
 * overrides a computed field of the same name. On the reading side a sub-account id may change the
 * endpoint, the name of a request field, or both. The answers then go to the inherited parsers,
 * which get `since` and `limit` again where a list is returned.
 */
import { ArgumentsRequired, BadRequest } from '../../base/errors.ts';
import type { Bool, Dict, Int, Market, Order, Str } from '../../base/records.ts';
import { HashkeyBalance } from './balance.ts';

/** Finds and cancels orders, and lists own trades. The setting `accountId` names a sub-account. */
export class HashkeyOrderQueries extends HashkeyBalance {
  /**
   * Here `type` means the kind of market, while the swap endpoints have their own `type` field
   * holding LIMIT or STOP. A caller who passes "STOP" is therefore stopped with BadRequest and
   * pointed to `trigger`; an absent type passes. Callers run this before loading markets, so a
   * wrong value fails before any request.
   */
  checkTypeParam(methodName: string, params: Dict): void {
    const type = this.safeString(params, 'type');
    if (type === undefined || type === 'spot' || type === 'swap') return;
    throw new BadRequest(
      `${this.id} ${methodName} () type parameter can not be "${type}". It should define the type of the market ("spot" or "swap"). To define the type of an order use the trigger parameter (true for trigger orders)`,
    );
  }

  /**
   * Accepts the flag under either name, `stop` or `trigger`. Callers must go on with the returned
   * params instead of the ones they passed in, and they treat an undefined flag as "not a trigger
   * order".
   */
  handleTriggerOptionAndParams(params: Dict, methodName: string, defaultValue?: Bool): [Bool, Dict] {
    return this.handleOptionAndParams2(params, methodName, 'stop', 'trigger', defaultValue);
  }

  /**
   * Swap listings need a symbol where the spot ones can go without. Callers therefore use this
   * only on their swap path, and it narrows the market to a defined value; `purpose` only changes
   * the end of the error text.
   */
  private requireSwapMarket(
    methodName: string,
    market: Market | undefined,
    purpose = 'swap markets',
  ): Market {
    if (market) return market;
    throw new ArgumentsRequired(`${this.id} ${methodName}() requires a symbol argument for ${purpose}`);
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    this.checkTypeParam('cancelOrder', params);
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [isSwap, rest] = this.meansSwaps('cancelOrder', market, params);
    const [isTrigger, query] = this.handleTriggerOptionAndParams(rest, 'cancelOrder');
    // A `clientOrderId` in the parameters takes the place of `id`. It stays inside `query` and
    // reaches the request from there, so only the exchange's id has to be blanked.
    const orderId = query.clientOrderId === undefined ? id : undefined;
    // Only the swap request carries these fields. Since `query` is spread after them, it can still
    // override the type or the symbol.
    const ofSwap = { type: isTrigger ? 'STOP' : 'LIMIT', symbol: market?.id };
    const response = isSwap
      ? await this.privateDeleteApiV1FuturesOrder({ orderId, ...ofSwap, ...query })
      : await this.privateDeleteApiV1SpotOrder({ orderId, ...query });
    return this.requireOrderId(this.parseOrder(response), 'cancelOrder');
  }

  /** The parameter `side` leaves the orders of the other side alone. */
  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    const market = await this.requiredMarket('cancelAllOrders', symbol);
    const request = { symbol: market.id, ...params };
    // The market of the symbol decides the endpoint here; a `type` in `params` is not consulted.
    const response = this.isSwapType('cancelAllOrders', market.type)
      ? await this.privateDeleteApiV1FuturesBatchOrders(request)
      : await this.privateDeleteApiV1SpotOpenOrders(request);
    // The answer is not broken up into orders: the caller gets one order that carries only the raw
    // response in `info`.
    return [this.safeOrder({ info: response })];
  }

  override async cancelOrders(ids: string[], symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [isSwap, query] = this.meansSwaps('cancelOrders', market, params);
    // The ids travel as one comma-separated string: ['11', '12'] becomes "11,12".
    const request = { ids: ids.join(','), ...query };
    const response = isSwap
      ? await this.privateDeleteApiV1FuturesCancelOrderByIds(request)
      : await this.privateDeleteApiV1SpotCancelOrderByIds(request);
    const entries = this.safeRecords(response, 'result');
    // The shape of the result depends on the outcome. If every entry was accepted, or there are no
    // entries, one order wraps the whole response. Otherwise each entry gives its own order: of
    // three entries with one refused, two come back as canceled and one as rejected.
    if (entries.every((entry) => this.isAccepted(entry))) return [this.safeOrder({ info: response })];
    return entries.map((entry) => {
      const id = this.safeString(entry, 'orderId');
      return this.isAccepted(entry)
        ? this.safeOrder({ info: entry, id, status: 'canceled' }, market)
        : this.rejectedOrder(entry, market, id);
    });
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    this.checkTypeParam('fetchOrder', params);
    await this.loadMarkets();
    const [isSwap, rest] = this.meansSwaps('fetchOrder', this.marketOrNull(symbol), params);
    // `clientOrderId` is taken out by name because the two endpoints call it differently: swap
    // keeps the name, spot expects `origClientOrderId`.
    const [isTrigger, { clientOrderId, ...query }] = this.handleTriggerOptionAndParams(rest, 'fetchOrder');
    // A client id wins over `id`, and an empty `id` becomes undefined instead of being sent as an
    // empty string.
    const orderId = clientOrderId ? undefined : id || undefined;
    // Unlike in cancelOrder, the type stays undefined for an ordinary order; only trigger orders
    // name it.
    const type = isTrigger ? 'STOP' : undefined;
    const response = isSwap
      ? await this.privateGetApiV1FuturesOrder({ orderId, clientOrderId, type, ...query })
      : await this.privateGetApiV1SpotOrder({ orderId, origClientOrderId: clientOrderId, ...query });
    return this.parseFoundOrder(response);
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    this.checkTypeParam('fetchOpenOrders', params);
    await this.loadMarkets();
    const [isSwap, rest] = this.meansSwaps('fetchOpenOrders', this.marketOrNull(symbol), params);
    // Hands the public method's name down, so that option lookups and error texts refer to
    // fetchOpenOrders and not to the helper. The helper removes it again before building its
    // request.
    const query = { methodName: 'fetchOpenOrders', ...rest };
    return isSwap
      ? this.fetchOpenSwapOrders(symbol, since, limit, query)
      : this.fetchOpenSpotOrders(symbol, since, limit, query);
  }

  async fetchOpenSpotOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Order[]> {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const { methodName = 'fetchOpenSpotOrders', ...rest } = params;
    const [subAccountId, query] = this.handleOptionAndParams(rest, methodName, 'accountId');
    // For the main account the exchange receives the symbol and the limit. The sub-account
    // endpoint gets neither, so they are applied to its answer afterwards.
    if (subAccountId === undefined) {
      const response = await this.privateGetApiV1SpotOpenOrders({ symbol: market?.id, limit, ...query });
      return this.parseOrders(response, market, since, limit);
    }
    // A sub-account tells the orders of all markets.
    const response = await this.privateGetApiV1SpotSubAccountOpenOrders({ subAccountId, ...query });
    // The limit should count orders of the wanted market only. Parsing therefore runs without
    // market, `since` or `limit`, and the cut follows.
    return this.cutToMarket(this.parseOrders(response), market, since, limit);
  }

  async fetchOpenSwapOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Order[]> {
    await this.loadMarkets();
    const { methodName = 'fetchOpenSwapOrders', ...rest } = params;
    const market = this.requireSwapMarket(methodName, this.marketOrNull(symbol), 'swap market orders');
    const [isTrigger, afterTrigger] = this.handleTriggerOptionAndParams(rest, methodName);
    const [subAccountId, query] = this.handleOptionAndParams(afterTrigger, methodName, 'accountId');
    // At most 500 orders are requested: a limit of 800 is sent as 500, one of 50 stays 50, and an
    // undefined limit stays undefined. `subAccountId` is both sent and used below to choose the
    // endpoint.
    const request = {
      symbol: market.id,
      type: isTrigger ? 'STOP' : 'LIMIT',
      limit: limit && Math.min(limit, 500),
      subAccountId,
      ...query,
    };
    const response =
      subAccountId === undefined
        ? await this.privateGetApiV1FuturesOpenOrders(request)
        : await this.privateGetApiV1FuturesSubAccountOpenOrders(request);
    return this.parseOrders(response, market, since, limit);
  }

  override async fetchCanceledAndClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const methodName = 'fetchCanceledAndClosedOrders';
    this.checkTypeParam(methodName, params);
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // Each step from here on takes the parameters left over by the one before. Passing the
    // original `params` to a later step would bring back options already dealt with and send them
    // to the exchange.
    const [isSwap, afterType] = this.meansSwaps(methodName, market, params);
    const [range, afterRange] = this.historyRange(methodName, since, limit, afterType);
    const [isTrigger, afterTrigger] = this.handleTriggerOptionAndParams(afterRange, methodName);
    const [accountId, query] = this.handleOptionAndParams(afterTrigger, methodName, 'accountId');
    // Spot uses one endpoint for main and sub-accounts and names the field `accountId`. Swap calls
    // it `subAccountId` and has a separate endpoint. The symbol is demanded only after this
    // branch, so a spot history may span all markets.
    if (!isSwap) {
      const request = { ...range, symbol: market?.id, accountId, ...query };
      return this.parseOrders(await this.privateGetApiV1SpotTradeOrders(request), market, since, limit);
    }
    const request = {
      ...range,
      symbol: this.requireSwapMarket(methodName, market).id,
      type: isTrigger ? 'STOP' : 'LIMIT',
      subAccountId: accountId,
      ...query,
    };
    const response =
      accountId === undefined
        ? await this.privateGetApiV1FuturesHistoryOrders(request)
        : await this.privateGetApiV1FuturesSubAccountHistoryOrders(request);
    return this.parseOrders(response, market, since, limit);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [type, afterType] = this.handleMarketTypeAndParams('fetchMyTrades', market, params);
    const [range, afterRange] = this.historyRange('fetchMyTrades', since, limit, afterType);
    const [accountId, query] = this.handleOptionAndParams(afterRange, 'fetchMyTrades', 'accountId');
    // Follows the same split as the order history: spot takes `accountId` and an optional symbol,
    // swap needs the symbol and switches the endpoint when a sub-account is named.
    if (!this.isSwapType('fetchMyTrades', type)) {
      const request = { ...range, symbol: market?.id, accountId, ...query };
      return this.parseTrades(await this.privateGetApiV1AccountTrades(request), market, since, limit);
    }
    const marketId = this.requireSwapMarket('fetchMyTrades', market).id;
    const request = { ...range, symbol: marketId, subAccountId: accountId, ...query };
    const response =
      accountId === undefined
        ? await this.privateGetApiV1FuturesUserTrades(request)
        : await this.privateGetApiV1FuturesSubAccountUserTrades(request);
    return this.parseTrades(response, market, since, limit);
  }
}
