/*
 * Cancels orders and reads orders and own trades through the private endpoints. A single order is
 * found by way of the lists: fetchOrder tries the open ones and then the closed ones, and both
 * paths end in findOrder, which asks a list for one id. Answers to cancellations pass through
 * confirmedData before they are parsed, so an envelope must report success first. Where a symbol
 * is optional, it selects between an endpoint for one market and one for all.
 */
import { InvalidOrder, OrderNotFound } from '../../base/errors.ts';
import { harmlessParams } from '../../base/exchange/transport/retries.ts';
import type { Dict, Int, Order, Str } from '../../base/records.ts';
import { BitfinexOrders } from './orders.ts';

/** Cancels and finds orders and own trades. */
export class BitfinexOrderQueries extends BitfinexOrders {
  /** A client id is unique for one day only: the parameter `clientOrderId` needs `cidDate` ("YYYY-MM-DD"). */
  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // The exchange's own names win over the unified ones. All four are taken out here, so that the
    // aliases do not travel along in `query`.
    const { clientOrderId, cid = clientOrderId, cidDate, cid_date = cidDate, ...query } = params;
    if (cid !== undefined && !cid_date) {
      throw new InvalidOrder(
        `${this.id} canceling an order by clientOrderId ('cid') requires both 'cid' and 'cid_date' ('YYYY-MM-DD')`,
      );
    }
    // Once a client id is given, the argument `id` is not read at all.
    const request =
      cid === undefined
        ? { id: this.orderIdAsNumber('cancelOrder', id) }
        : { cid: this.orderIdAsNumber('cancelOrder', cid), cid_date };
    const response = await this.privatePostAuthWOrderCancel({ ...request, ...query });
    // Here the data is the row of the order itself, whereas createOrder has to take the first row
    // out of a list.
    const order = this.parseOrder({ result: this.confirmedData('cancelOrder', response) }, market);
    return this.requireOrderId(order, 'cancelOrder');
  }

  override async cancelOrders(ids: string[], symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const request = { id: ids.map((id) => this.orderIdAsNumber('cancelOrders', id)), ...params };
    return this.requireOrderIds(await this.cancelSeveral('cancelOrders', request), 'cancelOrders');
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    // The request below says `all` and names no market, so the symbol is checked before anything
    // is sent.
    this.refuseCancelBySymbol('cancelAllOrders', symbol);
    await this.loadMarkets();
    return this.cancelSeveral('cancelAllOrders', { all: 1, ...params });
  }

  private async cancelSeveral(methodName: string, request: Dict): Promise<Order[]> {
    const response = await this.privatePostAuthWOrderCancelMulti(request);
    // No market is handed over, since the cancelled orders may belong to several; parseOrder finds
    // each one from the id in its row.
    return this.parseOrders(this.wrappedRowsOf(this.confirmedData(methodName, response)));
  }

  /** Looks among the active orders, then in the history. */
  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    try {
      // The `await` keeps a rejection inside this `try`; returning the bare promise would skip the
      // search in the history.
      return await this.fetchOpenOrder(id, symbol, params);
    } catch (error) {
      // Only a missing order leads on to the history. A failed request is passed to the caller, as
      // it does not show that the order is no longer open.
      if (!(error instanceof OrderNotFound)) throw error;
      return this.fetchClosedOrder(id, symbol, params);
    }
  }

  /** With the exchange's own type, for ours does not tell that an order is a trailing stop. */
  protected override async lookUpOrder(id: string, symbol: Str, clientOrderId: Str) {
    // Parsed client ids are text and are compared strictly, so one given as a number has to be
    // converted first.
    const order = id
      ? await super.lookUpOrder(id, symbol, clientOrderId)
      : await this.findOpenOrderOfClient(String(clientOrderId), symbol);
    // Place 8 of the raw row keeps names such as TRAILING STOP, for which parseOrderType has no
    // entry.
    return order && { ...order, type: this.safeString(order.info, 8) };
  }

  /** Only the list of open orders tells which one a client id names. */
  private async findOpenOrderOfClient(clientOrderId: string, symbol: Str): Promise<Order | undefined> {
    const orders = await this.fetchOpenOrders(symbol, undefined, undefined, harmlessParams());
    return orders.find((order) => order.clientOrderId === clientOrderId);
  }

  override async fetchOpenOrder(id: string, symbol?: Str, params: Dict = {}) {
    return this.findOrder('fetchOpenOrders', id, symbol, params);
  }

  override async fetchClosedOrder(id: string, symbol?: Str, params: Dict = {}) {
    return this.findOrder('fetchClosedOrders', id, symbol, params);
  }

  private async findOrder(
    list: 'fetchOpenOrders' | 'fetchClosedOrders',
    id: string,
    symbol: Str,
    params: Dict,
  ): Promise<Order> {
    // The id goes out as a list of one number, unless the caller's params already bring an `id`.
    const query = { ...params, id: params.id ?? [this.orderIdAsNumber('fetchOrder', id)] };
    const [order] = await this[list](symbol, undefined, undefined, query);
    // An empty answer leaves `order` undefined, which ends in the same error as an order without
    // an id.
    if (order?.id) return order;
    throw new OrderNotFound(`${this.id} order ${id} not found`);
  }

  override async fetchOpenOrders(
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<Order[]> {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const response = market
      ? await this.privatePostAuthROrdersSymbol({ symbol: market.id, ...params })
      : await this.privatePostAuthROrders(params);
    // Neither `since` nor `limit` was part of the request, so they take effect only here.
    return this.parseOrders(this.wrappedRowsOf(response), market, since, limit);
  }

  override async fetchClosedOrders(
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<Order[]> {
    await this.loadMarkets();
    if (this.wantsPages('fetchClosedOrders', params)) {
      return this.fetchPaginatedCallDynamic('fetchClosedOrders', symbol, since, limit, params);
    }
    const market = this.marketOrNull(symbol);
    const [request, query] = this.handleUntilOption(
      'end',
      { symbol: market?.id, start: since, limit },
      params,
    );
    // The symbol is part of the path, hence two endpoints for the same history.
    const endpoint = market ? 'privatePostAuthROrdersSymbolHist' : 'privatePostAuthROrdersHist';
    const response = await this[endpoint]({ ...request, ...query });
    const orders = this.parseOrders(this.wrappedRowsOf(response), market, since, limit);
    // A partly filled order may still read as open in the history; endedOrder turns that into
    // canceled.
    return orders.map((order) => this.endedOrder(order));
  }

  override async fetchOrderTrades(id: string, symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // The endpoint has the symbol in its path, so this call cannot do without a market.
    const market = await this.requiredMarket('fetchOrderTrades', symbol);
    const response = await this.privatePostAuthROrderSymbolIdTrades({ id, symbol: market.id, ...params });
    return this.parseTrades(this.wrappedRowsOf(response), market, since, limit);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const endpoint = market ? 'privatePostAuthRTradesSymbolHist' : 'privatePostAuthRTradesHist';
    // The present moment is only the default end: an `until` that historyRequest turns into `end`
    // is spread later and replaces it.
    const response = await this[endpoint]({
      end: this.milliseconds(),
      ...this.historyRequest(market, since, limit, params),
    });
    return this.parseTrades(this.wrappedRowsOf(response), market, since, limit);
  }
}
