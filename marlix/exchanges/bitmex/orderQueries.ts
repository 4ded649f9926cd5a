/*
 * Looks up and cancels orders and lists the user's trades. The order queries meet in
 * `fetchOrders`, which sends the filter they built and parses the rows, while `fetchMyTrades`
 * filters what `fetchExecutions` returns. Cancellations by id share `deleteOrders`. The exchange
 * can report a refused cancellation inside a successful answer, so each entry's `error` is
 * examined: for a single order it is thrown, for several it becomes the order's status.
 */
import { OrderNotFound } from '../../base/errors.ts';
import type { Dict, Int, Market, Order, Str, Trade } from '../../base/records.ts';
import { BitmexMarketData } from './marketData.ts';

const PAGE_SIZE = 100;
/**
 * The page size for executions; it counts raw rows, before anything but trades is filtered out.
 */
const FULL_PAGE = 500;

/**
 * Orders that wait for a trigger, or for their own cancellation, still count as open. Only Filled
 * gives "closed".
 */
const orderStatuses = {
  New: 'open',
  PartiallyFilled: 'open',
  Filled: 'closed',
  DoneForDay: 'open',
  Canceled: 'canceled',
  PendingCancel: 'open',
  PendingNew: 'open',
  Rejected: 'rejected',
  Expired: 'expired',
  Stopped: 'open',
  Untriggered: 'open',
  Triggered: 'open',
};

/**
 * The values must stay distinct: the order requests use this table inverted, where two equal
 * values would collapse into one.
 */
export const timesInForce = {
  Day: 'Day',
  GoodTillCancel: 'GTC',
  ImmediateOrCancel: 'IOC',
  FillOrKill: 'FOK',
};

/** Finds and cancels orders, and lists the user's trades. */
export class BitmexOrderQueries extends BitmexMarketData {
  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    // A filter in the params may stand in for the id, for example to look an order up by another
    // field.
    this.checkRequiredArgument('fetchOrder', id || params.filter, 'id');
    // The merge is deep, so a caller's `filter` adds to the order id instead of replacing it. An
    // empty id is turned into undefined, so it is not searched for.
    const query = this.deepExtend({ filter: { orderID: id || undefined } }, params);
    const [order, ...others] = await this.fetchOrders(symbol, undefined, undefined, query);
    // Exactly one match is accepted. A filter that fits two orders ends in the same error as one
    // that fits none.
    if (order?.id && others.length === 0) return order;
    throw new OrderNotFound(`${this.id}: The order ${id} not found.`);
  }

  override async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Order[]> {
    await this.loadMarkets();
    if (this.wantsPages('fetchOrders', params)) {
      return this.fetchPaginatedCallDynamic('fetchOrders', symbol, since, limit, params, PAGE_SIZE);
    }
    const market = this.marketOrNull(symbol);
    // Without a symbol the request names no market and covers the orders of them all.
    const request = this.historyRequest(market?.id, since, limit, params);
    return this.parseOrders(await this.privateGetOrder(request), market, since, limit);
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // A deep merge keeps `open: true` beside the caller's own filter fields; a caller who sets
    // `open` explicitly wins.
    return this.fetchOrders(symbol, since, limit, this.deepExtend({ filter: { open: true } }, params));
  }

  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const orders = await this.fetchOrders(symbol, since, limit, params);
    // The filter runs after the limit, so fewer orders than asked for may come back. Rejected and
    // expired orders are left out.
    return this.filterByArray(orders, 'status', ['closed', 'canceled'], false);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const paging = { ...this.options.fetchMyTrades, ...params };
    // When paging, the caller's limit is withheld, because it would count funding rows too; it is
    // applied at the end. Without paging it goes into the request, so 100 executions with 8
    // funding rows among them give 92 trades.
    const executions: Trade[] = this.wantsPages('fetchMyTrades', params)
      ? await this.fetchPaginatedCallDynamic('fetchExecutions', symbol, since, undefined, paging, FULL_PAGE)
      : await this.fetchExecutions(symbol, since, limit, params);
    // A row without an `execType` counts as a trade.
    const trades = executions.filter(({ info }) => (info.execType ?? 'Trade') === 'Trade');
    return this.filterBySinceLimit(trades, since, this.limitOfCaller(params, limit));
  }

  /** Funding and settlement stand between the trades: without them, a page could pass for the end. */
  protected async fetchExecutions(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const request = this.historyRequest(market?.id, since, limit, params);
    const response = await this.privateGetExecutionTradeHistory(request);
    return this.parseTrades(response, market, since, limit);
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    const [raw] = await this.deleteOrders(id, params);
    if (raw === undefined) throw new OrderNotFound(`${this.id}: The order ${id} not found.`);
    // The request itself succeeded; a refusal shows only in this field of the entry.
    const error = this.safeText(raw, 'error');
    if (error === undefined) return this.requireOrderId(this.parseOrder(raw), 'cancelOrder');
    const message = `${this.id} cancelOrder() failed: ${error}`;
    // An order that is already filled or cancelled can no longer be cancelled, and is reported
    // like one that does not exist. Other refusals get their error from `refusalError`.
    if (error.includes('Unable to cancel order due to existing state')) throw new OrderNotFound(message);
    throw this.refusalError(message);
  }

  override async cancelOrders(ids: string[], symbol?: Str, params: Dict = {}) {
    return this.parseCancellations(await this.deleteOrders(ids, params));
  }

  private async deleteOrders(orderID: string | string[], params: Dict): Promise<Dict[]> {
    await this.loadMarkets();
    // `clOrdID` wins over `clientOrderId`, and either one replaces the order id altogether, so the
    // id passed by the caller is then not sent. Both names are taken out of the remaining params.
    const { clientOrderId, clOrdID = clientOrderId, ...query } = params;
    const request = clOrdID === undefined ? { orderID } : { clOrdID };
    return this.recordsOf(await this.privateDeleteOrder({ ...request, ...query }));
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // Without a symbol no market is named, and the request is not confined to one.
    const response = await this.privateDeleteOrderAll({ symbol: market?.id, ...params });
    return this.parseCancellations(this.recordsOf(response), market);
  }

  /** An order that could not be cancelled comes back with an `error`, under the status of success. */
  private parseCancellations(entries: Dict[], market?: Market): Order[] {
    // A refusal does not throw here, so the results of the other orders in the same answer still
    // reach the caller.
    return this.parseOrders(entries, market).map((order) =>
      this.safeText(order.info, 'error') ? { ...order, status: this.statusOfRefusal(order.info) } : order,
    );
  }

  override async cancelAllOrdersAfter(timeoutMs: number, params: Dict = {}): Promise<Dict> {
    await this.loadMarkets();
    return this.privatePostOrderCancelAllAfter({ timeout: timeoutMs, ...params });
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  parseTimeInForce(timeInForce: Str): Str {
    return this.translate(timesInForce, timeInForce);
  }

  override parseOrder(raw: Dict, market?: Market): Order {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market);
    // Quantities are scaled by the order's own market; the prices below are used as sent.
    const quantityOf = (key: string) => this.convertFromRawQuantity(own.symbol, this.safeString(raw, key));
    // Holds several instructions in one string. Both ReduceOnly and Close make an order
    // reduce-only, so "Close,LastPrice" gives true. Without instructions, `postOnly` and
    // `reduceOnly` stay undefined rather than false.
    const instructions = this.safeText(raw, 'execInst');
    // A row whose market is unknown cannot tell whether it is inverse, so the option
    // `defaultSubType` decides.
    return this.safeOrder(
      {
        id: this.safeString(raw, 'orderID'),
        clientOrderId: this.safeString(raw, 'clOrdID'),
        timestamp: this.parse8601(raw.timestamp),
        lastTradeTimestamp: this.parse8601(raw.transactTime),
        symbol: own.symbol,
        type: this.safeStringLower(raw, 'ordType'),
        timeInForce: this.parseTimeInForce(this.safeString(raw, 'timeInForce')),
        postOnly: instructions?.includes('ParticipateDoNotInitiate'),
        reduceOnly: instructions && /ReduceOnly|Close/.test(instructions),
        side: this.safeStringLower(raw, 'side'),
        price: this.safeString(raw, 'price'),
        triggerPrice: this.safeString(raw, 'stopPx'),
        amount: quantityOf('orderQty'),
        average: this.safeString(raw, 'avgPx'),
        filled: quantityOf('cumQty'),
        remaining: quantityOf('leavesQty'),
        status: this.parseOrderStatus(this.safeString(raw, 'ordStatus')),
        info: raw,
      },
      own.symbol === undefined ? { ...own, inverse: this.options.defaultSubType === 'inverse' } : own,
    );
  }
}
