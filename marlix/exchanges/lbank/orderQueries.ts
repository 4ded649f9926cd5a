/*
 * Looks up, lists and cancels orders, and lists own trades, over the private spot endpoints. The
 * methods that send a request first get their market from requiredMarket, and then use it both for
 * the id in the request and for parsing the reply. The parsing of orders is supplied by
 * LbankOrders, which extends this class and overrides parseOrder. Extra parameters are spread
 * after the computed fields and so replace those of the same name, except for the day range in
 * fetchMyTrades.
 */
import { BadRequest } from '../../base/errors.ts';
import type { Dict, Int, Order, Str } from '../../base/records.ts';
import { LbankBalance } from './balance.ts';
import { DAY_MS } from './core.ts';

/** Finds and cancels orders, and lists own trades. Each needs the symbol. */
export class LbankOrderQueries extends LbankBalance {
  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}): Promise<Order> {
    const sources = ['fetchOrderSupplement', 'fetchOrderDefault'] as const;
    // The fallback is the second of the sources, not the first.
    const [method, query] = this.handleMethodAndParams(params, 'fetchOrder', sources, {
      otherwise: 'fetchOrderDefault',
    });
    return this[method](id, symbol, query);
  }

  async fetchOrderSupplement(id: string, symbol?: Str, params: Dict = {}): Promise<Order> {
    const market = await this.requiredMarket('fetchOrder', symbol);
    // An empty id becomes undefined, so that the order can be named by another field in the
    // parameters.
    const response = await this.spotPrivatePostSupplementOrdersInfo({
      symbol: market.id,
      orderId: id || undefined,
      ...params,
    });
    return this.parseFoundOrder(response.data, market);
  }

  async fetchOrderDefault(id: string, symbol?: Str, params: Dict = {}): Promise<Order> {
    const market = await this.requiredMarket('fetchOrder', symbol);
    const response = await this.spotPrivatePostOrdersInfo({
      symbol: market.id,
      order_id: id || undefined,
      ...params,
    });
    // The reply is a list even for one order. An empty list passes undefined on to
    // parseFoundOrder, one record is parsed, and two or more are refused rather than silently cut
    // to the first.
    const [order, ...others] = this.safeRecords(response, 'data');
    if (others.length > 0) throw new BadRequest(`${this.id} fetchOrder() can only fetch one order at a time`);
    return this.parseFoundOrder(order, market);
  }

  /** With `since`, or the parameter `start_date` in epoch milliseconds, those of that day and the next. */
  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchMyTrades', symbol);
    // `start_date` wins over `since`, and the result also filters the parsed trades.
    const [start, query] = this.handleParamInteger(params, 'start_date', since);
    const days = this.daysOfHistory(since, params);
    // The order of the spreads matters: `days` comes last and replaces the dates computed from
    // `start`. Then `until` has been used up and is left out; otherwise it is passed on. Spreading
    // false or undefined adds nothing.
    const response = await this.spotPrivatePostTransactionHistory({
      symbol: market.id,
      size: limit,
      ...(start !== undefined && {
        start_date: this.ymd(start, '-'),
        end_date: this.ymd(start + DAY_MS, '-'),
      }),
      ...this.omit(query, days ? 'until' : []),
      ...days,
    });
    return this.parseTrades(this.safeRecords(response, 'data'), market, start, limit);
  }

  /** Where a whole history is read: the days of the range, without the one that the reader has added on each side. */
  private daysOfHistory(since: Int, params: Dict): Dict | undefined {
    if (since === undefined || !this.isPartOfHistory(params)) return undefined;
    const start = since + DAY_MS;
    // The millisecond taken off makes the end exclusive, so an `until` at midnight names the day
    // that closes there. The maximum keeps a short range from ending before it starts.
    return { start_date: this.ymd(start, '-'), end_date: this.ymd(Math.max(start, params.until - 1), '-') };
  }

  override async fetchOrders(symbol?: Str, since?: Int, limit: Int = 100, params: Dict = {}) {
    const market = await this.requiredMarket('fetchOrders', symbol);
    // Asks for the first page unless the parameters name another. `since` is not sent; parseOrders
    // gets it for the orders of that page.
    const request = { symbol: market.id, current_page: 1, page_length: limit, ...params };
    const response = await this.spotPrivatePostSupplementOrdersInfoHistory(request);
    return this.parseOrders(this.safeRecords(response.data, 'orders'), market, since, limit);
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit: Int = 100, params: Dict = {}) {
    const market = await this.requiredMarket('fetchOpenOrders', symbol);
    const request = { symbol: market.id, current_page: 1, page_length: limit, ...params };
    const response = await this.spotPrivatePostSupplementOrdersInfoNoDeal(request);
    return this.parseOrders(this.safeRecords(response.data, 'orders'), market, since, limit);
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    const market = await this.requiredMarket('cancelOrder', symbol);
    // The client's id is accepted under either name but sent as `origClientOrderId`. With an empty
    // `id`, it alone names the order.
    const [origClientOrderId, query] = this.handleParamString2(params, 'origClientOrderId', 'clientOrderId');
    const request = { symbol: market.id, orderId: id || undefined, origClientOrderId, ...query };
    const response = await this.spotPrivatePostSupplementCancelOrder(request);
    return this.parseOrder(this.recordOf(response.data), market);
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    const market = await this.requiredMarket('cancelAllOrders', symbol);
    const response = await this.spotPrivatePostSupplementCancelOrderBySymbol({
      symbol: market.id,
      ...params,
    });
    // Here the orders are directly under `data`, not under `data.orders` as in the order lists.
    return this.parseOrders(this.safeRecords(response, 'data'), market);
  }
}
