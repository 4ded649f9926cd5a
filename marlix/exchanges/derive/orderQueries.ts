/*
 * Cancels orders and lists orders and trades of one subaccount. The calls for open, closed and
 * canceled orders are `fetchOrders` with a fixed status, and both trade calls end in
 * `fetchOwnTrades`. Long lists are turned page by page through the `page` parameter, and
 * `entriesOfPage` returns nothing beyond the last page, which ends the turning. The subaccount is
 * settled before a request is built, since the requests here name it.
 */
import { OrderNotFound } from '../../base/errors.ts';
import type { Dict, Int, Order, Str } from '../../base/records.ts';
import { DeriveOrders } from './orders.ts';
import { PAGE_SIZE } from './tables.ts';

/** Cancels orders, and lists them and their trades. */
export class DeriveOrderQueries extends DeriveOrders {
  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}): Promise<Order> {
    const market = await this.requiredMarket('cancelOrder', symbol);
    // The trigger flag, the label and the subaccount are taken out one after another, each from
    // what the step before left over. What remains in `query` is sent as it is, so a skipped step
    // would send its key to the exchange.
    const [isTrigger, afterTrigger] = this.handleTriggerAndParams(params);
    const [label, rest] = this.handleParamString2(afterTrigger, 'label', 'clientOrderId');
    const [subaccountId, query] = this.handleDeriveSubaccountId('cancelOrder', rest);
    const request = { instrument_name: market.id, subaccount_id: subaccountId, ...query };
    // A label takes precedence: the order is then cancelled by it and `id` isn't read.
    if (label !== undefined) {
      const { result } = await this.privatePostCancelByLabel({ label, ...request });
      this.requireOrderProof(result, 'cancelOrder');
      // The exchange can accept the request and still cancel nothing, which shows only in this
      // count. A missing count is not taken for 0.
      if (this.safeInteger(result, 'cancelled_orders') === 0) {
        throw new OrderNotFound(
          `${this.id} cancelOrder() found no open order with the clientOrderId ${label}`,
        );
      }
      // The label is added to the order because the caller knows it by that and not by an id.
      const order = { ...this.parseOrder(this.recordOf(result), market), client_order_id: label };
      return order;
    }
    // The exchange allows no further field where the order waits.
    const { result } = isTrigger
      ? await this.privatePostCancelTriggerOrder({ order_id: id, subaccount_id: subaccountId })
      : await this.privatePostCancel({ order_id: id, ...request });
    return this.requireOrderId(this.parseOrder(this.recordOf(result), market), 'cancelOrder');
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [subaccountId, query] = this.handleDeriveSubaccountId('cancelAllOrders', params);
    const request = { subaccount_id: subaccountId, instrument_name: market?.id, ...query };
    // With a symbol only the orders of that instrument are cancelled, without one those of the
    // whole subaccount.
    const response = await (market
      ? this.privatePostCancelByInstrument(request)
      : this.privatePostCancelAll(request));
    this.requireOrderProof(response.result, 'cancelAllOrders');
    // No single orders are read from the answer. The list holds one order that carries nothing but
    // the answer in `info`.
    return [this.safeOrder({ info: response })];
  }

  override async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Order[]> {
    await this.loadMarkets();
    // The pages come back through this method with `page` set, so the check stands before the
    // request is built.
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
    const [isTrigger, rest] = this.handleTriggerAndParams(params);
    const [subaccountId, query] = this.handleDeriveSubaccountId('fetchOrders', rest);
    // `query` comes last so that a `status` from the calls below beats the one chosen here.
    // Without a trigger flag or a status, orders of any state are asked for.
    const response = await this.privatePostGetOrders({
      subaccount_id: subaccountId,
      instrument_name: market?.id,
      page_size: limit ?? PAGE_SIZE,
      status: isTrigger ? 'untriggered' : undefined,
      ...query,
    });
    // `query` still holds `page`, which decides whether this page lies beyond the last.
    return this.parseOrders(this.entriesOfPage(response, 'orders', query), market, since, limit);
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // The trigger flag is used up here and becomes a status. The status follows `query` in the
    // spread, so it also beats one given by the caller.
    const [isTrigger, query] = this.handleTriggerAndParams(params);
    const status = isTrigger ? 'untriggered' : 'open';
    return this.fetchOrders(symbol, since, limit, { ...query, status });
  }

  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // The fixed status also wins over a trigger flag in `params`, because `fetchOrders` spreads
    // its query after the status it derives from that flag.
    return this.fetchOrders(symbol, since, limit, { ...params, status: 'filled' });
  }

  override async fetchCanceledOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchOrders(symbol, since, limit, { ...params, status: 'cancelled' });
  }

  override async fetchOrderTrades(id: string, symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // The id may come as the argument or as `order_id` in `params`. If both are given, the one in
    // `params` is sent, as it is spread later.
    this.checkRequiredArgument('fetchOrderTrades', id || params.order_id, 'id');
    await this.loadMarkets();
    // Whoever turns its pages counts them: they are all as long as the first.
    const size = limit ?? this.listRules.fetchOrderTrades!.most;
    return this.fetchOwnTrades('fetchOrderTrades', symbol, since, size, { order_id: id, ...params });
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // Pages are of `PAGE_SIZE` entries and counted by `page`, as for the orders.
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
    return this.fetchOwnTrades('fetchMyTrades', symbol, since, limit, params);
  }

  /**
   * The name of the public method is passed in, so that options and error messages refer to what
   * the caller used. Markets must be loaded before, which both callers do.
   */
  private async fetchOwnTrades(methodName: string, symbol: Str, since: Int, limit: Int, params: Dict) {
    const market = this.marketOrNull(symbol);
    const [subaccountId, rest] = this.handleDeriveSubaccountId(methodName, params);
    const terms = {
      subaccount_id: subaccountId,
      instrument_name: market?.id,
      page_size: limit,
      from_timestamp: since,
    };
    const [request, query] = this.handleUntilOption('to_timestamp', terms, rest);
    const response = await this.privatePostGetTradeHistory({ ...request, ...query });
    // The leftover parameters go on to the trade parser. The order id and the page settings only
    // steer the request and describe no trade, so they are dropped first.
    const others = this.omit(query, 'order_id', 'page', 'paginate');
    // Takes `query` and not `others` for the page check, as `page` has already been removed from
    // the latter.
    return this.parseTrades(this.entriesOfPage(response, 'trades', query), market, since, limit, others);
  }
}
