/*
 * Looks up, lists and cancels orders on spot and contract markets, and lists own trades. Most
 * calls begin by resolving a scope, that is the market, its type and the remaining parameters, and
 * use it to choose the endpoint and to match raw records to markets. Past orders have separate
 * sources: fetchOrders() for spot and fetchCanceledAndClosedOrders() for swaps, with the closed
 * and canceled lists filtered out of whichever applies. Paged calls put the type back into the
 * parameters, because the scope has taken it out.
 */
import { ArgumentsRequired, NotSupported } from '../../base/errors.ts';
import type { ListRule } from '../../base/exchange/calls/pages.ts';
import type { Dict, Int, Market, Order, Str, Trade } from '../../base/records.ts';
import { WeexBalance } from './balance.ts';

/**
 * The page size for open orders and own trades.
 */
const PAGE_SIZE = 100;
/**
 * The page size for past orders of both kinds of market, and the cap on the limit in
 * fetchOrders().
 */
const HISTORY_PAGE_SIZE = 1000;

/** Which markets a call is about, and its other parameters. */
interface Scope {
  /**
   * Undefined when the caller gave no symbol; marketOf() then finds the market of a record by its
   * type.
   */
  market: Market | undefined;
  type: string;
  isSpot: boolean;
  /**
   * What is left after the market type has been taken out. A call that is made anew with it has to
   * add the type again.
   */
  query: Dict;
}

/** Finds and cancels orders, and lists own trades. */
export class WeexOrderQueries extends WeexBalance {
  /**
   * Markets have to be loaded before the symbol can be resolved, and the market before the type,
   * which it helps to settle.
   */
  private async scopeOf(methodName: string, symbol: Str, params: Dict): Promise<Scope> {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [type, query] = this.handleMarketTypeAndParams(methodName, market, params);
    return { market, type, isSpot: type === 'spot', query };
  }

  /**
   * Lets contract calls pass without a symbol. On spot it raises before the request is sent.
   */
  private requireSymbolOnSpot(methodName: string, { isSpot, market }: Scope): void {
    if (!isSpot || market) return;
    throw new ArgumentsRequired(`${this.id} ${methodName}() requires a symbol argument for spot markets`);
  }

  /**
   * The market of the call wins over the record. Without one, the type is needed besides the raw
   * id, as a swap and a spot market can share that id.
   */
  private marketOf({ market, type }: Scope, raw: Dict): Market {
    return market ?? this.marketIn(type, raw);
  }

  /**
   * `known` holds fields the caller is sure of from the endpoint it asked, such as the status of
   * an open order. The list is cut after parsing, so the bounds also hold where the request could
   * not carry them.
   */
  private ordersIn(scope: Scope, response: Dict[], since: Int, limit: Int, known: Dict = {}): Order[] {
    const orders = this.parseEach(response, (raw) => this.parseOrder(raw, this.marketOf(scope, raw)), known);
    return this.cutToMarket(orders, scope.market, since, limit);
  }

  /** Raising for one refused cancel would hide that the others were carried out. */
  private canceledOrdersIn(scope: Scope, entries: Dict[] | undefined): Order[] {
    return this.parseEach(entries, (raw) => {
      const market = this.marketOf(scope, raw);
      // A refused entry becomes a rejected order with the ids it came with, so the caller can tell
      // which cancel failed. The others are reported as canceled, whatever status the parser
      // found.
      if (!this.isRefused(raw)) return { ...this.parseOrder(raw, market), status: 'canceled' };
      return this.rejectedOrder(
        raw,
        market,
        this.safeString(raw, 'orderId'),
        this.safeString(raw, 'origClientOrderId'),
      );
    });
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}): Promise<Order> {
    const scope = await this.scopeOf('cancelOrder', symbol, params);
    // The trigger flag and the client id are taken out here, so that neither is sent under its
    // unified name.
    const [isTrigger, { clientOrderId, ...query }] = this.handleTriggerAndParams(scope.query);
    // One kind of id is sent: a client order id displaces `id`, which is then ignored.
    const request = {
      origClientOrderId: clientOrderId,
      orderId: clientOrderId === undefined ? id : undefined,
      ...query,
    };
    // The trigger flag chooses between the two contract endpoints and has no effect on the spot
    // one.
    const ofContracts = isTrigger
      ? 'contractPrivateDeleteCapiV3AlgoOrder'
      : 'contractPrivateDeleteCapiV3Order';
    const raw = this.recordOf(await this[scope.isSpot ? 'privateDeleteApiV3Order' : ofContracts](request));
    const order = this.parseOrder(raw, this.marketOf(scope, raw));
    // A successful answer means that the cancel was accepted, so the status is set here over what
    // the parser made of it. The id is checked first.
    return { ...this.requireOrderId(order, 'cancelOrder'), status: 'canceled' };
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    const scope = await this.scopeOf('cancelAllOrders', symbol, params);
    // Comes before the check for triggers, so a spot call that lacks a symbol is told about the
    // symbol even if it asks for trigger orders.
    this.requireSymbolOnSpot('cancelAllOrders', scope);
    const [isTrigger, query] = this.handleTriggerAndParams(scope.query);
    if (isTrigger && scope.isSpot)
      throw new NotSupported(`${this.id} cancelAllOrders() knows no trigger orders on spot markets`);
    const ofContracts = isTrigger
      ? 'contractPrivateDeleteCapiV3AlgoOpenOrders'
      : 'contractPrivateDeleteCapiV3AllOpenOrders';
    const endpoint = scope.isSpot ? 'privateDeleteApiV3OpenOrders' : ofContracts;
    // A contract call may leave the symbol out, and then sends an undefined one. The answer is the
    // list of entries itself, whereas cancelOrders() finds it under `orderList`.
    return this.canceledOrdersIn(scope, await this[endpoint]({ symbol: scope.market?.id, ...query }));
  }

  override async cancelOrders(ids: string[], symbol?: Str, params: Dict = {}) {
    // Stands before the scope is resolved, so a call for trigger orders is turned down before
    // markets are loaded.
    this.refuseCancelOfTriggers('cancelOrders', params);
    const scope = await this.scopeOf('cancelOrders', symbol, params);
    // The flag itself is skipped, as trigger orders were dealt with above; the call is still
    // needed to take its parameter out of the query.
    const [, { clientOrderIds, ...query }] = this.handleTriggerAndParams(scope.query);
    // Client ids displace the plain ones, so a request does not mix both lists.
    const orderIds = clientOrderIds ? undefined : ids;
    // The two hosts name the same lists differently, with the suffix "List" on contracts.
    const response = scope.isSpot
      ? await this.privateDeleteApiV3OrderBatch({ origClientOrderIds: clientOrderIds, orderIds, ...query })
      : await this.contractPrivateDeleteCapiV3BatchOrders({
          origClientOrderIdList: clientOrderIds,
          orderIdList: orderIds,
          ...query,
        });
    return this.canceledOrdersIn(scope, this.safeRecords(response, 'orderList'));
  }

  override async cancelOrdersWithClientOrderId(clientOrderIds: string[], symbol?: Str, params: Dict = {}) {
    return this.cancelOrdersWithClientOrderIds(clientOrderIds, symbol, params);
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    const scope = await this.scopeOf('fetchOrder', symbol, params);
    // The look-up knows the plain orders alone, and would tell a stop that waits as gone.
    if (!scope.isSpot && this.handleTriggerAndParams(scope.query)[0]) {
      throw new NotSupported(
        `${this.id} fetchOrder() cannot look up a trigger order: fetchOpenOrders() lists those that wait with trigger: true`,
      );
    }
    const { clientOrderId, ...query } = scope.query;
    // A client order id is enough by itself, so the check fails only if both are lacking.
    if (!id && !clientOrderId) {
      const lacking = scope.isSpot ? 'or clientOrderId parameter for spot markets' : 'for non-spot markets';
      throw new ArgumentsRequired(`${this.id} fetchOrder() requires an id argument ${lacking}`);
    }
    // The client order id takes precedence over `id` when both are given, as in cancelOrder().
    const request = { ...(clientOrderId ? { origClientOrderId: clientOrderId } : { orderId: id }), ...query };
    const response = scope.isSpot
      ? await this.privateGetApiV3Order(request)
      : await this.contractPrivateGetCapiV3Order(request);
    // With no symbol given, the market is found from the order that came back and the type of the
    // scope.
    return this.parseFoundOrder(response, this.marketOf(scope, response));
  }

  override async fetchOpenOrders(
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<Order[]> {
    const scope = await this.scopeOf('fetchOpenOrders', symbol, params);
    const { market, type, isSpot, query } = scope;
    // Paging is decided before the trigger flag is read, so the flag stays in `query` and reaches
    // the pages.
    if (this.wantsPages('fetchOpenOrders', query)) {
      if (isSpot)
        throw new NotSupported(`${this.id} fetchOpenOrders() pagination is not supported for spot markets`);
      // The type goes back in because the pages are requested through this method again. Without a
      // symbol they would otherwise fall back to the default type.
      return this.fetchPaginatedCallDynamic(
        'fetchOpenOrders',
        symbol,
        since,
        limit,
        { ...query, type },
        PAGE_SIZE,
      );
    }
    const [isTrigger, rest] = this.handleTriggerAndParams(query);
    const ofContracts = isTrigger
      ? 'contractPrivateGetCapiV3OpenAlgoOrders'
      : 'contractPrivateGetCapiV3OpenOrders';
    // The spot endpoint is sent no `since` or `limit`; ordersIn() applies them to the answer. The
    // contract request carries them, and they are applied again afterwards.
    const response = isSpot
      ? await this.privateGetApiV3OpenOrders({ symbol: market?.id, ...rest })
      : await this[ofContracts](this.historyRequest(market, since, limit, rest));
    // The endpoint lists open orders, so the status is passed on as known instead of being left to
    // the raw record.
    return this.ordersIn(scope, response, since, limit, { status: 'open' });
  }

  override async fetchClosedOrders(
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<Order[]> {
    // The limit is applied before the status is looked at, so fewer orders than asked for may come
    // back: if 4 of 10 past orders are closed, a limit of 10 gives 4.
    return this.filterBy(
      await this.fetchPastOrders('fetchClosedOrders', symbol, since, limit, params),
      'status',
      'closed',
    );
  }

  override async fetchCanceledOrders(
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<Order[]> {
    // As with closed orders, the limit counts past orders of any status, not just the canceled
    // ones.
    return this.filterBy(
      await this.fetchPastOrders('fetchCanceledOrders', symbol, since, limit, params),
      'status',
      'canceled',
    );
  }

  /**
   * Resolves the type under the name of the public method, so that settings made for that method
   * count, and then hands over to the source that fits.
   */
  private async fetchPastOrders(methodName: string, symbol: Str, since: Int, limit: Int, params: Dict) {
    const scope = await this.scopeOf(methodName, symbol, params);
    this.requireSymbolOnSpot(methodName, scope);
    // The swap branch passes the type on, since the next method works out a scope of its own. The
    // spot branch needs none, as fetchOrders() takes the kind from the symbol that was required
    // above.
    return scope.isSpot
      ? this.fetchOrders(symbol, since, limit, scope.query)
      : this.fetchCanceledAndClosedOrders(symbol, since, limit, { ...scope.query, type: scope.type });
  }

  /** Of one spot market. `since` and the parameter `until` are in epoch milliseconds. */
  override async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Order[]> {
    // Stands before the markets are loaded, so a missing symbol fails without a request.
    this.checkRequiredArgument('fetchOrders', symbol, 'symbol');
    await this.loadMarkets();
    const market = this.market(symbol);
    if (!market.spot) throw new NotSupported(`${this.id} fetchOrders() supports spot markets only`);
    if (this.wantsPages('fetchOrders', params)) {
      return this.fetchPaginatedCallDynamic('fetchOrders', symbol, since, limit, params, HISTORY_PAGE_SIZE);
    }
    // The request is capped, so a limit of 5000 goes out as 1000; more than that takes paging. An
    // undefined limit is passed on as it is.
    const request = this.historyRequest(market, since, limit && Math.min(limit, HISTORY_PAGE_SIZE), params);
    return this.parseOrders(await this.privateGetApiV3AllOrders(request), market, since, limit);
  }

  /** Of swaps only. `since` and the parameter `until` are in epoch milliseconds. */
  override async fetchCanceledAndClosedOrders(
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<Order[]> {
    // The type, and below the wish for pages, are looked up under the name "fetchOrders". The
    // pages themselves are fetched under this method's own name, because fetchOrders() turns
    // contracts away.
    const scope = await this.scopeOf('fetchOrders', symbol, params);
    const { market, type, isSpot, query } = scope;
    if (isSpot) {
      throw new NotSupported(
        `${this.id} fetchCanceledAndClosedOrders() does not support spot markets. Use fetchOrders() instead and filter by status "canceled" or "closed"`,
      );
    }
    if (this.wantsPages('fetchOrders', query)) {
      // Keeps the pages on the same type, which the scope has removed from `query`.
      const ofPages = { ...query, type };
      return this.fetchPaginatedCallDynamic(
        'fetchCanceledAndClosedOrders',
        symbol,
        since,
        limit,
        ofPages,
        HISTORY_PAGE_SIZE,
      );
    }
    const response = await this.contractPrivateGetCapiV3OrderHistory(
      this.historyRequest(market, since, limit, query),
    );
    return this.ordersIn(scope, response, since, limit);
  }

  /** Only of contracts it is documented how own trades go on. */
  override historyRuleOf(method: string, symbol: Str, params: Dict): ListRule {
    const rule = super.historyRuleOf(method, symbol, params);
    if (method !== 'fetchMyTrades') return rule;
    const [type] = this.handleMarketTypeAndParams(method, undefined, params);
    // A symbol decides by its form: "BTC/USDT:USDT" has a settle coin and keeps the rule, while
    // "BTC/USDT" gets an empty one. This needs no loaded markets. The type counts only when there
    // is no symbol.
    return (symbol ? symbol.includes(':') : type !== 'spot') ? rule : {};
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Trade[]> {
    const scope = await this.scopeOf('fetchMyTrades', symbol, params);
    const { market, type, isSpot, query } = scope;
    // Contract trades can be listed over several markets, but a spot call without a symbol stops
    // here, before paging begins.
    this.requireSymbolOnSpot('fetchMyTrades', scope);
    if (this.wantsPages('fetchMyTrades', query)) {
      return this.fetchPaginatedCallDynamic(
        'fetchMyTrades',
        symbol,
        since,
        limit,
        { ...query, type },
        PAGE_SIZE,
      );
    }
    const request = this.historyRequest(market, since, limit, query);
    const response = isSpot
      ? await this.privateGetApiV3MyTrades(request)
      : await this.contractPrivateGetCapiV3UserTrades(request);
    const trades = this.parseEach(response, (raw) => this.parseTrade(raw, this.marketOf(scope, raw)));
    // Trades are put in the order of their ids first and then cut to the market, `since` and
    // `limit`.
    return this.cutToMarket(this.sortBy(trades, 'id'), market, since, limit);
  }

  override async fetchOrderTrades(id: string, symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // Own trades are narrowed by the order id as a plain request parameter, so the rules of
    // fetchMyTrades() hold here too: on spot a symbol is required. An `orderId` in the parameters
    // replaces `id`.
    return this.fetchMyTrades(symbol, since, limit, { orderId: id, ...params });
  }
}
