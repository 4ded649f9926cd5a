/*
 * Cancels orders and looks up single orders, order lists and the user's trades. Most operations
 * check their arguments, resolve the market, choose between the endpoints for regular and trigger
 * orders, and give the raw records to the parsers of the parent classes. Closed and canceled
 * orders are both read through one history method, which the narrower methods call with an extra
 * state. Operations for swaps only get their market from `swapMarketOf`, which refuses spot.
 */
import type { ListRule } from '../../base/exchange/calls/pages.ts';
import type { Endpoint } from '../../base/endpoints.ts';
import { ArgumentsRequired, BadRequest } from '../../base/errors.ts';
import type { Dict, Int, Order, Str, Trade } from '../../base/records.ts';
import { DeepcoinOrders } from './orders.ts';

/** Cancels and lists orders and own trades. */
export class DeepcoinOrderQueries extends DeepcoinOrders {
  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    // The exchange needs the instrument next to the order id, so a symbol is required here
    // although the signature leaves it optional.
    const market = await this.requiredMarket('cancelOrder', symbol);
    // The trigger flag is removed from `query` because it only selects the endpoint; the request
    // has the same form for both.
    const [isTrigger, query] = this.handleTriggerAndParams(params);
    const request = { instId: market.id, ordId: id, ...query };
    const response = isTrigger
      ? await this.privatePostDeepcoinTradeCancelTriggerOrder(request)
      : await this.privatePostDeepcoinTradeCancelOrder(request);
    return this.parseOrder(this.recordOf(response.data), market);
  }

  /** Swaps only. Gives only the orders that could not be cancelled: the exchange lists no others. */
  override async cancelOrders(ids: string[], symbol?: Str, params: Dict = {}) {
    // Comes before the flag is stripped in the next step, after which a trigger request could no
    // longer be told from a regular one.
    this.refuseCancelOfTriggers('cancelOrders', params);
    const [, query] = this.handleTriggerAndParams(params);
    await this.loadMarkets();
    // The symbol may be missing: `market` is then undefined and the ids alone go to the exchange.
    // A given symbol must be that of a swap.
    const market = this.swapMarketOf('cancelOrders', symbol);
    const response = await this.privatePostDeepcoinTradeBatchCancelOrder({ OrderSysIDs: ids, ...query });
    // Refused cancels do not throw but come back as rejected orders, so a caller has to look at
    // the result. Entries with code "0" are left out, while an entry without a code is kept, since
    // undefined is not "0".
    const refused = this.safeRecords(response.data, 'errorList')
      .filter((raw) => this.safeText(raw, 'errorCode') !== '0')
      .map((raw) => this.rejectedOrder(raw, market, this.safeString(raw, 'orderSysId')));
    return [...this.parseOrders(this.safeRecords(response, 'data'), market), ...refused];
  }

  /** Swaps only: the orders of one `marginMode`, and of merged positions unless the parameter `merged` is false. */
  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    // This check makes the `!` on the market below hold, as `swapMarketOf` gives undefined only
    // without a symbol.
    this.checkRequiredArgument('cancelAllOrders', symbol, 'symbol');
    await this.loadMarkets();
    const market = this.swapMarketOf('cancelAllOrders', symbol)!;
    const [isMerged, { marginMode, ...rest }] = this.handleOptionAndParams(
      params,
      'cancelAllOrders',
      'merged',
      true,
    );
    // The instrument goes by its two currencies alone, as in BTCUSDT, not by the market id. Margin
    // counts as cross unless `marginMode` is exactly "isolated", so leaving it out cancels the
    // orders of cross positions only.
    const response = await this.privatePostDeepcoinTradeSwapCancelAll({
      InstrumentID: market.baseId + market.quoteId,
      ProductGroup: this.getProductGroupFromMarket(market),
      IsCrossMargin: marginMode === 'isolated' ? 0 : 1,
      IsMergeMode: isMerged ? 1 : 0,
      ...rest,
    });
    return this.parseOrders(this.safeRecords(response, 'data'), market);
  }

  override async fetchOpenOrder(id: string, symbol?: Str, params: Dict = {}) {
    return this.findOrder('fetchOpenOrder', this.privateGetDeepcoinTradeOrderByID, id, symbol, params);
  }

  override async fetchClosedOrder(id: string, symbol?: Str, params: Dict = {}) {
    return this.findOrder(
      'fetchClosedOrder',
      this.privateGetDeepcoinTradeFinishOrderByID,
      id,
      symbol,
      params,
    );
  }

  /**
   * The endpoint arrives as a bare function, detached from the object, so it needs `call(this)` to
   * reach the instance.
   */
  private async findOrder(operation: string, endpoint: Endpoint, id: string, symbol: Str, params: Dict) {
    const market = await this.requiredMarket(operation, symbol);
    const response = await endpoint.call(this, { instId: market.id, ordId: id, ...params });
    return this.parseFoundOrder(this.recordOf(response.data), market);
  }

  /** The parameter `index` is the page, from 1. */
  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchOpenOrders', symbol);
    const [isTrigger, query] = this.handleTriggerAndParams(params);
    const request = { instId: market.id, limit };
    const instType = this.convertToInstrumentType(market.type);
    // Only the regular list takes a page. `index` stands before `query`, so the caller's value
    // replaces the 1. Trigger orders need the instrument type instead.
    const response = isTrigger
      ? await this.privateGetDeepcoinTradeTriggerOrdersPending({ ...request, instType, ...query })
      : await this.privateGetDeepcoinTradeV2OrdersPending({ ...request, index: 1, ...query });
    // The status is supplied here because waiting trigger orders carry no state, and `parseOrder`
    // would leave theirs undefined.
    return this.parseOrders(this.safeRecords(response, 'data'), market, since, limit, { status: 'open' });
  }

  /** Of past trigger orders, the exchange gives one page. */
  override historyRuleOf(method: string, symbol: Str, params: Dict): ListRule {
    // An empty rule describes no way to a further page, so trigger orders do not inherit the rule
    // of regular ones.
    const [isTrigger] = this.handleTriggerAndParams(params);
    return isTrigger ? {} : super.historyRuleOf(method, symbol, params);
  }

  override async fetchCanceledAndClosedOrders(
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<Order[]> {
    await this.loadMarkets();
    const operation = 'fetchCanceledAndClosedOrders';
    // `methodName` is an internal parameter by which `fetchClosedOrders` and `fetchCanceledOrders`
    // make errors and options carry their own name. It is taken out here, so it does not reach the
    // exchange.
    const [isTrigger, { methodName = operation, ...rest }] = this.handleTriggerAndParams(params);
    // Trigger history is served only by the combined method; the narrower ones add a `state` that
    // is meant for regular orders.
    if (isTrigger && methodName !== operation) {
      throw new BadRequest(`${this.id} ${methodName}() does not support trigger orders`);
    }
    const market = this.marketOrNull(symbol);
    if (isTrigger && market === undefined) {
      throw new ArgumentsRequired(
        `${this.id} fetchCanceledAndClosedOrders() requires a symbol argument for trigger orders`,
      );
    }
    // Passes the full `params`, with `methodName` and `state` still in them, so that each page
    // asks for the same kind of order as the first.
    if (this.wantsPages(operation, params))
      return this.fetchPagesByCursor(operation, symbol, since, limit, params);
    const [instType, query] = this.instrumentTypeAndParams(methodName, market, rest, 'spot');
    const request = { instId: market?.id, instType, limit, ...query };
    const response = isTrigger
      ? await this.privateGetDeepcoinTradeTriggerOrdersHistory(request)
      : await this.privateGetDeepcoinTradeOrdersHistory(request);
    const orders = this.safeRecords(response, 'data');
    // The last record is taken as the oldest. On an empty answer `at(-1)` is undefined, and so is
    // the id.
    const oldestId = this.safeString(orders.at(-1), 'ordId');
    // The cursor is attached to the raw records before parsing, so it travels with the orders
    // inside their `info`.
    return this.parseOrders(this.withPageCursor(orders, 'oldestId', oldestId), market, since, limit);
  }

  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // The caller's parameters come first, so they cannot replace the state or the method name.
    const query = { ...params, methodName: 'fetchClosedOrders', state: 'filled' };
    return this.fetchCanceledAndClosedOrders(symbol, since, limit, query);
  }

  override async fetchCanceledOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const query = { ...params, methodName: 'fetchCanceledOrders', state: 'canceled' };
    return this.fetchCanceledAndClosedOrders(symbol, since, limit, query);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Trade[]> {
    await this.loadMarkets();
    if (this.wantsPages('fetchMyTrades', params)) {
      return this.fetchPaginatedCallDynamic('fetchMyTrades', symbol, since, limit, params);
    }
    const market = this.marketOrNull(symbol);
    const [instType, others] = this.instrumentTypeAndParams('fetchMyTrades', market, params, 'spot');
    // Here the exchange does take a start, so `since` is sent as `begin` and the end time as
    // `end`; both also apply to each page of a paged call.
    const [request, query] = this.handleUntilOption(
      'end',
      { instType, instId: market?.id, begin: since, limit },
      others,
    );
    const response = await this.privateGetDeepcoinTradeFills({ ...request, ...query });
    return this.parseTrades(this.safeRecords(response, 'data'), market, since, limit);
  }

  override async fetchOrderTrades(id: string, symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // Without a symbol or a type, `fetchMyTrades` would fall back to "spot", and the trades of a
    // swap order would be looked for in the wrong place.
    if (!symbol && !params.type) {
      throw new ArgumentsRequired(
        `${this.id} fetchOrderTrades requires a symbol argument or a market type in the params`,
      );
    }
    return this.fetchMyTrades(symbol, since, limit, { ordId: id, ...params });
  }
}
