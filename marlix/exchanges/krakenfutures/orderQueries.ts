/*
 * Cancels orders and finds them again, by id or by the caller's own id. Open orders and single
 * orders come from private endpoints, while closed and canceled ones are picked out of the events
 * of the history, which carry an order under the name of what happened to it. The status is then
 * written into a copy of that order, because the order parser reads it from there. Batches of new
 * orders share the reading of batch answers with the cancelling of several.
 */
import { OrderNotFound } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Int, Market, Order, Str } from '../../base/records.ts';
import { KrakenfuturesBalance } from './balance.ts';

/** The events of the history that end an order without filling it, with the status that it then has. */
const endingEvents = {
  OrderTriggerCancelled: 'canceled',
  OrderCancelled: 'canceled',
  OrderRejected: 'rejected',
};

/** Finds and cancels orders, and lists own trades. */
export class KrakenfuturesOrderQueries extends KrakenfuturesBalance {
  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const { clientOrderId, ...query } = params;
    // The exchange's id goes first. An empty one makes the caller's own id count instead.
    const request = id ? { order_id: id } : { cliOrdId: clientOrderId };
    const response = await this.privatePostCancelorder({ ...request, ...query });
    const outcome = this.safeDict(response, 'cancelStatus');
    // A refusal comes inside a successful answer, so the status has to be checked before the
    // outcome is read as an order.
    this.verifyOrderActionSuccess(this.safeString(outcome, 'status'), 'cancelOrder');
    return outcome ? this.parseOrder(outcome) : this.safeOrder({ info: response });
  }

  override async cancelOrders(ids: string[], symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const { clientOrderIds, ...query } = params;
    // The caller's own ids replace the list of ids if they are given, and a single one may come
    // without a list. The field used here must be the one named to the batch parser below, or no
    // answer would find its entry.
    const batchOrder = clientOrderIds
      ? [clientOrderIds].flat().map((cliOrdId) => ({ order: 'cancel', cliOrdId }))
      : ids.map((id) => ({ order: 'cancel', order_id: id }));
    const response = await this.privatePostBatchorder({ batchOrder, ...query });
    return this.parseBatch(response, batchOrder, clientOrderIds ? 'cliOrdId' : 'order_id');
  }

  /** In the order of what was asked, for the answer need not keep it: the field tells which entry is meant. */
  protected parseBatch(response: Dict, batchOrder: Dict[], field: string): Order[] {
    const names = batchOrder.map((entry) => this.safeString(entry, field));
    const outcomes = this.safeRecords(response, 'batchStatus').map((raw, index) => {
      // If A and B were asked for and the answer holds B and then A, their places are 1 and 0, and
      // sorting restores A, B. An entry that matches nothing keeps its position in the answer.
      const place = names.indexOf(this.safeString(raw, field));
      const order = this.parseOrder(raw);
      // A refused entry has no events, which would name the order.
      order.id ??= this.safeText(raw, 'order_id')!;
      // Fills only what the parser left open, so an id read from the events stays.
      order.clientOrderId ??= this.safeText(raw, 'cliOrdId');
      return { order, place: place < 0 ? index : place };
    });
    return this.sortBy(outcomes, 'place').map(({ order }) => order);
  }

  /**
   * Without a symbol, no market is named in the request. The result holds the orders that the
   * answer's events tell of.
   */
  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.privatePostCancelallorders({
      symbol: this.marketOrNull(symbol)?.id,
      ...params,
    });
    const events = this.safeRecords(response.cancelStatus, 'orderEvents');
    return this.parseOrders(events.map((event) => this.safeDict(event, 'order')));
  }

  /**
   * A time of 2500 ms becomes 2 seconds. One of 400 ms would be cut to 0 and disarm the timer, so
   * it is raised to 1. Zero or less disarms it on purpose.
   */
  override async cancelAllOrdersAfter(timeoutMs: number, params: Dict = {}): Promise<Dict> {
    await this.loadMarkets();
    // It is told in whole seconds, and 0 switches the timer off.
    const timeout = timeoutMs > 0 ? Math.max(1, Math.trunc(timeoutMs / 1000)) : 0;
    return this.privatePostCancelallordersafter({ timeout, ...params });
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const response = await this.privateGetOpenorders(params);
    // The request names neither market, start nor limit. They are applied to the answer.
    return this.parseOrders(this.safeRecords(response, 'openOrders'), market, since, limit);
  }

  /** Tells of the orders that the parameter `orderIds` lists. */
  override async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const response = await this.privatePostOrdersStatus(params);
    return this.parseOrders(this.safeRecords(response, 'orders'), market, since, limit);
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}): Promise<Order> {
    const { clientOrderId, ...query } = params;
    const request = id ? { orderIds: [id] } : { cliOrdIds: clientOrderId };
    // No symbol is passed on, as the id alone finds the order. The markets are loaded by the
    // called method.
    const [order] = await this.fetchOrders(undefined, undefined, undefined, { ...request, ...query });
    // An empty list leaves no order, and a record without either id counts as not found too.
    if (order?.id || order?.clientOrderId) return order;
    throw new OrderNotFound(`${this.id} fetchOrder could not find order id ${id || clientOrderId}`);
  }

  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const events = await this.fetchOrderEvents(market, since, params);
    // Events that did not complete an order yield an empty list, which flattening removes.
    const orders = events.flatMap((event) => this.orderFilledBy(event) ?? []);
    return this.parseOrders(
      orders.map((order) => ({ ...order, status: 'closed' })),
      market,
      this.startOfCaller(params, since),
    );
  }

  /**
   * An order is complete in one of two ways: at once, when it is placed or its trigger fires, or
   * later, through an update whose reason is a full fill.
   */
  private orderFilledBy(event: Dict): Dict | undefined {
    const placed = this.safeDict(this.safeDict2(event, 'OrderPlaced', 'OrderTriggerActivated'), 'order');
    if (placed) {
      const filled = this.safeString(placed, 'filled');
      // The first test keeps out an order with quantity 0 and nothing filled, for which 0 >= 0
      // would hold. With 5 of 5 filled the order counts, with 3 of 5 it does not.
      const isFull =
        Precise.stringGt(filled, '0') && Precise.stringGe(filled, this.safeString(placed, 'quantity'));
      return isFull ? placed : undefined;
    }
    const isFullFill = this.safeString(event.OrderUpdated, 'reason') === 'full_fill';
    return isFullFill ? this.safeDict(event.OrderUpdated, 'newOrder') : undefined;
  }

  override async fetchCanceledOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const events = await this.fetchOrderEvents(market, since, params);
    const orders = events.flatMap((event) =>
      Object.entries(endingEvents).flatMap(([name, status]) => {
        // The name of the event is the key under which it lies, so names that do not apply give
        // nothing.
        const order = this.safeDict(event[name], 'order');
        return order ? [{ ...order, status }] : [];
      }),
    );
    return this.parseOrders(orders, market, this.startOfCaller(params, since));
  }

  /**
   * Triggers and orders have endpoints of their own, but their answers are unwrapped alike. An
   * element without an event becomes an empty record, since the callers look into it without a
   * check.
   */
  private async fetchOrderEvents(market: Market | undefined, since: Int, params: Dict): Promise<Dict[]> {
    const [isTrigger, rest] = this.handleTriggerAndParams(params);
    // With a start, the oldest events come first, so the answer begins at the start and not at the
    // newest event.
    const sort = since === undefined ? undefined : 'asc';
    const [request, query] = this.handleUntilOption('before', { tradeable: market?.id, since, sort }, rest);
    const response = isTrigger
      ? await this.historyGetTriggers({ ...request, ...query })
      : await this.historyGetOrders({ ...request, ...query });
    return this.safeRecords(response, 'elements').map((element) => this.safeDict(element, 'event', {}));
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [until, rest] = this.handleParamInteger2(params, 'until', 'till');
    // An explicit last fill time wins over until, which is turned into the same text form.
    const { lastFillTime = this.iso8601(until), ...query } = rest;
    // The exchange leaves out fills of the very time, and the next page of a history may hold more of them.
    const isOfHistory = this.isPartOfHistory(params);
    const time = isOfHistory ? this.parse8601(lastFillTime) : undefined;
    // For a page of a history the end moves by 1 ms: a time ending in .000 goes out ending in
    // .001. Fills of the border time may thus come twice, but none of them is lost.
    const end = time ? this.iso8601(time + 1) : lastFillTime;
    const response = await this.privateGetFills({ lastFillTime: end, ...query });
    return this.parseTrades(this.safeRecords(response, 'fills'), market, since, limit);
  }
}
