/*
 * Looks up and cancels orders and lists the account's own trades. The trigger flag in the
 * parameters decides between the endpoints for algo orders and those for ordinary ones, and it is
 * taken out before the request is built. Single orders are named through `orderName`, where a
 * client id takes the place of the exchange's id. Lists either go through the base's paging or
 * make one request whose rows are parsed and cut to `since` and `limit`.
 */
import type { Dict, Int, Order, Str } from '../../base/records.ts';
import { isSuccess, rowsOf, takeClientId } from '../../protocols/woo/rowsAndAlgoOrders.ts';
import { WooOrders } from './orders.ts';

/**
 * Serves as the page size for both paged lists and as the default trade limit in
 * `fetchOrderTrades`.
 */
const PAGE_SIZE = 500;
/**
 * 900,000 ms is 15 minutes.
 */
const LONGEST_COUNTDOWN_MS = 900_000;

/** Finds and cancels orders, and lists own trades. Algo orders are kept apart. */
export class WooOrderQueries extends WooOrders {
  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    const [isAlgo, afterFlag] = this.handleTriggerAndParams(params);
    // The symbol is sent only for ordinary orders, so an algo order can be cancelled without one.
    // The check comes before the markets load, so a missing symbol fails without a request.
    if (!isAlgo) this.checkRequiredArgument('cancelOrder', symbol, 'symbol');
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [clientOrderId, query] = takeClientId(afterFlag);
    const request = { ...this.orderName(isAlgo, id, clientOrderId), ...query };
    const response = isAlgo
      ? await this.v3PrivateDeleteTradeAlgoOrder(request)
      : await this.v3PrivateDeleteTradeOrder({ symbol: market?.id, ...request });
    // The id and client id go along because the answer to a cancel need not name the order.
    return this.parseChangedOrder('cancelOrder', response, id, clientOrderId, market);
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    const [isAlgo, query] = this.handleTriggerAndParams(params);
    if (isAlgo) this.refuseCancelBySymbol('cancelAllOrders', symbol);
    await this.loadMarkets();
    const response = isAlgo
      ? await this.v3PrivateDeleteTradeAlgoOrders(query)
      : await this.v3PrivateDeleteTradeOrders({ symbol: this.marketOrNull(symbol)?.id, ...query });
    // Throwing here keeps a failed cancel from being returned as an order.
    this.requireOrderProof(isSuccess(response), 'cancelAllOrders');
    // The answer is wrapped as a single order that holds nothing but the raw data, not one entry
    // per cancelled order.
    return [this.safeOrder({ info: response.data })];
  }

  override async cancelAllOrdersAfter(timeoutMs: number, params: Dict = {}): Promise<Dict> {
    // Longer times are cut to the maximum: 1,000,000 becomes 900,000. Zero or a negative time is
    // sent as 0.
    const triggerAfter = timeoutMs > 0 ? Math.min(timeoutMs, LONGEST_COUNTDOWN_MS) : 0;
    return this.v3PrivatePostTradeCancelAllAfter({ triggerAfter, ...params });
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [isAlgo, afterFlag] = this.handleTriggerAndParams(params);
    const [clientOrderId, query] = takeClientId(afterFlag);
    const request = { ...this.orderName(isAlgo, id, clientOrderId), ...query };
    const response = await (isAlgo
      ? this.v3PrivateGetTradeAlgoOrder(request)
      : this.v3PrivateGetTradeOrder(request));
    return this.parseFoundOrder(response.data, market);
  }

  override async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Order[]> {
    await this.loadMarkets();
    if (this.wantsPages('fetchOrders', params)) {
      return this.fetchPaginatedCallIncremental(
        'fetchOrders',
        symbol,
        since,
        limit,
        params,
        'page',
        PAGE_SIZE,
      );
    }
    const market = this.marketOrNull(symbol);
    const [isAlgo, rest] = this.handleTriggerAndParams(params);
    // `size` is this endpoint's name for the limit; the trade history below takes `limit`.
    const terms = { symbol: market?.id, startTime: since, size: limit };
    const [request, query] = this.handleUntilOption('endTime', terms, rest);
    const response = isAlgo
      ? await this.v3PrivateGetTradeAlgoOrders({ ...request, ...query })
      : await this.v3PrivateGetTradeOrders({ ...request, ...query });
    return this.parseOrders(rowsOf(response), market, this.startOfCaller(params, since), limit);
  }

  override async fetchOrderTrades(id: string, symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const order = await this.fetchOrder(id, symbol);
    const query = { limit: PAGE_SIZE, ...params };
    // Asks from the order's own time on, with no limit argument, so that `fetchMyTrades` does not
    // cut the list before the filter. The limit in `query` goes out in the request, and one from
    // the caller's parameters replaces the 500.
    const trades = await this.fetchMyTrades(order.symbol, order.timestamp, undefined, query);
    const ofOrder = trades.filter((trade) => trade.order === order.id);
    // The caller's `since` and `limit` apply after the filter by order. Applied earlier, the limit
    // would also count trades of other orders.
    return this.filterBySinceLimit(ofOrder, since, limit);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    if (this.wantsPages('fetchMyTrades', params)) {
      return this.fetchPaginatedCallIncremental(
        'fetchMyTrades',
        symbol,
        since,
        limit,
        params,
        'page',
        PAGE_SIZE,
      );
    }
    const market = this.marketOrNull(symbol);
    const terms = { symbol: market?.id, startTime: since, limit };
    const [request, query] = this.handleUntilOption('endTime', terms, params);
    const response = await this.v3PrivateGetTradeTransactionHistory({ ...request, ...query });
    return this.parseTrades(rowsOf(response), market, since, limit);
  }
}
