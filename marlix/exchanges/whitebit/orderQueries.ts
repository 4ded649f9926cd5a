/*
 * Cancels orders and reads orders and trades back, translating between the caller's symbols and
 * the exchange's market ids. Most methods load the markets, resolve an optional symbol, send one
 * private request and parse the answer with that market. Histories may come grouped by market id,
 * so they pass through a shared helper that pairs each list with its own market before the lists
 * are merged. Looking up one order and listing all orders both combine the open orders with the
 * past ones, which come from separate endpoints.
 */
import { ArgumentsRequired, NotSupported, OrderNotFound } from '../../base/errors.ts';
import type { Dict, Int, Market, Order, Str } from '../../base/records.ts';
import { ORDER_RANGE } from './core.ts';
import { WhitebitOrders } from './orders.ts';

/** Cancels and looks up orders, and lists the user's own trades. */
export class WhitebitOrderQueries extends WhitebitOrders {
  /** The parameter `clientOrderId` may stand for the id. */
  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    const market = await this.requiredMarket('cancelOrder', symbol);
    // The numeric id is left out only when the caller gave no id but a `clientOrderId`, which
    // travels in `params`. With neither, the empty id still goes to `orderIdAsNumber`; with both,
    // both are sent.
    const orderId = !id && params.clientOrderId ? undefined : this.orderIdAsNumber('cancelOrder', id);
    const request = { market: market.id, orderId };
    const response = await this.v4PrivatePostOrderCancel({ ...request, ...params });
    return this.requireOrderId(this.parseOrder(this.recordOf(response), market), 'cancelOrder');
  }

  /** The orders of one kind: on swaps, on spot markets, or with the parameter `marginMode` or `isMargin` on margin. */
  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [type, others] = this.handleMarketTypeAndParams('cancelAllOrders', market, params);
    const [marginMode, afterMode] = this.handleMarginModeAndParams('cancelAllOrders', others);
    const [isMargin, query] = this.handleOptionAndParams(afterMode, 'cancelAllOrders', 'isMargin', false);
    // Either sign of margin is enough. This choice matters for the type "spot" only: a swap maps
    // to "futures" whatever the margin mode.
    const ofSpot = isMargin || marginMode !== undefined ? 'margin' : 'spot';
    // Types other than spot and swap find no entry here and are refused before anything is sent.
    const kind = this.safeString({ spot: ofSpot, swap: 'futures' }, type);
    if (kind === undefined)
      throw new NotSupported(`${this.id} cancelAllOrders() does not support ${type} type`);
    const response = await this.v4PrivatePostOrderCancelAll({ market: market?.id, type: [kind], ...query });
    this.requireOrderProof(this.isObject(response), 'cancelAllOrders');
    return this.parseOrders(response, market);
  }

  /** Each market has a countdown of its own: the parameter `symbol` names it. */
  override async cancelAllOrdersAfter(timeoutMs: number, params: Dict = {}): Promise<Dict> {
    await this.loadMarkets();
    const { symbol, ...query } = params;
    if (!symbol) {
      throw new ArgumentsRequired(`${this.id} cancelAllOrdersAfter() requires a symbol argument in params`);
    }
    // The caller counts in milliseconds and the request in seconds: 60000 becomes "60". Zero or
    // less sends null in place of a time.
    const timeout = timeoutMs > 0 ? this.numberToString(timeoutMs / 1000) : null;
    return this.v4PrivatePostOrderKillSwitch({ market: this.marketId(symbol), timeout, ...query });
  }

  /** Searches the open orders, then the past ones; the parameters `checkActive` and `checkExecuted` can skip either. */
  override async fetchOrder(id: string | number, symbol?: Str, params: Dict = {}): Promise<Order> {
    if (!id) throw new ArgumentsRequired(`${this.id} fetchOrder() requires an id argument`);
    await this.loadMarkets();
    // The two switches are taken out so that they do not reach the exchange; the loop below reads
    // them from `params` itself.
    const { checkActive, checkExecuted, ...query } = params;
    const request = { orderId: id, market: this.marketOrNull(symbol)?.id, ...query };
    // The keys double as the names of the switches, and their order is the order of the search.
    // Both functions return promises, so a failure in either reaches the `catch` in the loop.
    const searches = {
      checkActive: async () => this.parseOrders(await this.v4PrivatePostOrders(request)),
      checkExecuted: () => this.fetchPastOrders(request),
    };
    for (const [setting, search] of Object.entries(searches)) {
      // Only an explicit false skips a search; a missing switch or true runs it.
      if (params[setting] === false) continue;
      // The searches run one after the other, so the past orders are asked for only if the open
      // ones lack the id. An `OrderNotFound` counts as an empty list and lets the loop go on,
      // while any other error ends the lookup.
      const orders = await search().catch(noneIfNotFound);
      // The id may come as a number, but parsed ids are text: without `String`, 123 would never
      // equal "123".
      const order = orders.find((candidate) => candidate.id === String(id));
      if (order) return order;
    }
    throw new OrderNotFound(`${this.id} fetchOrder() order not found: ${id}`);
  }

  private async fetchPastOrders(request: Dict): Promise<Order[]> {
    const response = await this.v4PrivatePostTradeAccountOrderHistory(request);
    return this.listsByMarket(response).flatMap(([market, orders]) =>
      orders.map((raw) => this.parseOrder(raw, market)),
    );
  }

  /**
   * The keys of the answer are market ids whose parts are joined by "_". Callers use the paired
   * market to parse each list, so entries need not name their market themselves.
   */
  private listsByMarket(response: Dict): [Market, Dict[]][] {
    return this.entriesOf(response).map(([id, list]) => [
      this.safeMarket(id, undefined, '_'),
      this.recordsOf(list),
    ]);
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const response = await this.v4PrivatePostOrders({ market: market?.id, limit, ...params });
    return this.parseOrders(response, market, since, limit, { status: 'open' });
  }

  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [start, query] = this.rangeOfDays(ORDER_RANGE, since, params);
    // `start` belongs to the request. The cut at the end goes back to the caller's own `params`
    // and `since`.
    const orders = await this.fetchPastOrders(this.historyRequest(market, start, limit, query));
    // Past orders whose status is missing or has no translation count as closed. A known status,
    // such as "canceled", is kept.
    for (const order of orders) order.status ??= 'closed';
    return this.cutToMarket(orders, market, this.startOfCaller(params, since), limit);
  }

  /** Newest first. */
  override async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const isPage = this.isPartOfHistory(params);
    // How full the page of a history is, its past orders tell: the open ones are asked for by a call of their own.
    const ofOpen = isPage ? Object.fromEntries(Object.entries(params)) : params;
    // The two requests run side by side, and if either fails the whole call fails.
    const lists = await Promise.all([
      this.fetchOpenOrders(symbol, since, limit, ofOpen),
      this.fetchClosedOrders(symbol, since, limit, params),
    ]);
    const orders = this.sortBy(lists.flat(), 'timestamp', true);
    // Each list may hold up to `limit` orders, so with a limit of 10 the merged list can have 20
    // and is cut again here. A page of a history is returned whole instead.
    return isPage
      ? orders
      : this.filterBySinceLimit(orders, since, this.limitOfAnswer('fetchOrders', params, limit));
  }

  override async fetchOrderTrades(id: string, symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const orderId = this.orderIdAsNumber('fetchOrderTrades', id);
    const request = { orderId, market: market?.id, limit, ...params };
    const response = await this.v4PrivatePostTradeAccountOrder(request);
    // Each deal names the order of the other side.
    const order = this.safeString(request, 'orderId');
    return this.parseTrades(this.safeList(response, 'records'), market, undefined, undefined, { order });
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const request = this.historyRequest(market, since, limit, params);
    const response = await this.v4PrivatePostTradeAccountExecutedHistory(request);
    if (Array.isArray(response)) return this.parseTrades(response, market, since, limit);
    // Each list is parsed with its own market, so the merged trades are ordered by market and not
    // by time. They must be sorted before the cut, or `limit` would pick trades by their market.
    const trades = this.listsByMarket(response).flatMap(([own, list]) => this.parseTrades(list, own));
    return this.filterBySinceLimit(this.sortBy2(trades, 'timestamp', 'id'), since, limit);
  }
}

/**
 * Shared by both searches of `fetchOrder`: it rethrows everything but a missing order, so that a
 * failed request is not mistaken for an empty list.
 */
function noneIfNotFound(error: unknown): Order[] {
  if (error instanceof OrderNotFound) return [];
  throw error;
}
