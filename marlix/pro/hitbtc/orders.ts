/*
 * Sends order requests over the connection with the login and turns the answers into unified
 * orders. The public methods load the markets, let `routeOrderEntry` choose the account, and put
 * its word before the request's method, as in "spot_new_order". `tradeRequest` then logs in, sends
 * and waits for the answer. The records in it go through `parseWsOrder`, which adds the latest
 * fill where a report has one.
 */
import { BadResponse, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Int, Market, Num, Order, OrderSide, OrderType, Str, Trade } from '../../base/records.ts';
import { HitbtcStreamAccount } from './account.ts';

/** Places, cancels and lists orders over the socket. As over REST, an order's id is its client order id. */
export class HitbtcStreamOrders extends HitbtcStreamAccount {
  override async createOrderWs(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    // The markets must be loaded first, because `newOrderRequest` looks the market up without
    // waiting.
    await this.loadMarkets();
    const [account, request] = this.newOrderRequest(symbol, type, side, amount, price, params);
    const result = await this.tradeRequest(`${account}_new_order`, request);
    return this.requireOrderId(
      this.parseWsOrder(this.recordOf(result), this.market(symbol)),
      'createOrderWs',
    );
  }

  /**
   * Builds the request without sending it, so that `createOrderWs` and `checkNewOrder` apply the
   * same rules. It gives the account's word and the body, in which the remaining params win over
   * fields of the same name.
   */
  private newOrderRequest(...order: Parameters<HitbtcStreamOrders['createOrder']>): [string, Dict] {
    const [symbol, type, side, amount, price, params = {}] = order;
    const market = this.market(symbol);
    const { account, marketType, marginMode, query } = this.routeOrderEntry('createOrder', market, params);
    const [request, rest] = this.createOrderRequest(
      market,
      marketType,
      type,
      side,
      amount,
      price,
      marginMode,
      query,
    );
    return [account, { ...request, ...rest }];
  }

  /**
   * The built request is thrown away: what counts is whether building it throws. No order is sent.
   */
  protected override async checkNewOrder(...order: Parameters<HitbtcStreamOrders['createOrder']>) {
    await this.loadMarkets();
    this.newOrderRequest(...order);
  }

  /** The symbol only chooses the account. */
  override async cancelOrderWs(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const { account, query } = this.routeOrderEntry('cancelOrderWs', market, params);
    const result = await this.tradeRequest(`${account}_cancel_order`, { client_order_id: id, ...query });
    return this.requireOrderId(this.parseWsOrder(this.recordOf(result), market), 'cancelOrderWs');
  }

  /** Cancels the orders of all markets in the account that `params.type` chooses. */
  override async cancelAllOrdersWs(symbol?: Str, params: Dict = {}) {
    // This stands before the loading of markets, so a refused call costs no request.
    this.refuseCancelBySymbol('cancelAllOrdersWs', symbol);
    await this.loadMarkets();
    const { account, query } = this.routeOrderEntry('cancelAllOrdersWs', undefined, params);
    // The account is known only after routing, and the refusal must come before `tradeRequest`
    // sends anything.
    if (account === 'margin') {
      throw new NotSupported(`${this.id} cancelAllOrdersWs is not supported for margin orders`);
    }
    const result = await this.tradeRequest(`${account}_cancel_orders`, query);
    // An empty list is still a list: it passes as proof and the method gives no orders.
    this.requireOrderProof(Array.isArray(result), 'cancelAllOrdersWs');
    // No market is passed on, since the list may span several; each report names its own.
    return this.recordsOf(result).map((raw) => this.parseWsOrder(raw));
  }

  /** The `params` only choose the account. */
  override async fetchOpenOrdersWs(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const { account } = this.routeOrderEntry('fetchOpenOrdersWs', market, params);
    // Without a symbol the field is undefined, which JSON leaves out, so the request names no
    // market.
    const result = await this.tradeRequest(`${account}_get_orders`, { symbol: market?.id });
    // This keeps a malformed answer apart from an account without open orders, for which an empty
    // list comes back.
    if (!Array.isArray(result)) throw new BadResponse(`${this.id} fetchOpenOrdersWs() got no list in return`);
    const orders = this.recordsOf(result).map((raw) => this.parseWsOrder(raw));
    return this.filterBySymbolSinceLimit(this.sortBy(orders, 'timestamp'), market?.symbol, since, limit);
  }

  /** The account of a call, as the word with which its methods begin. Dated futures have none. */
  private routeOrderEntry(methodName: string, market: Market | undefined, params: Dict) {
    const [marketType, marginMode, query] = this.accountTerms(methodName, market, params);
    // Thrown before the account's word is formed, so no request is made for this type.
    if (marketType === 'future') throw this.unsupportedType(methodName);
    const account = this.sectionOf(methodName, marketType, marginMode).toLowerCase();
    return { account, marketType, marginMode, query };
  }

  /** Gives the `result` of the answer. */
  async tradeRequest(method: string, params: Dict): Promise<unknown> {
    await this.authenticate();
    // The id is sent as a string, and `handleReply` uses the id in the answer to find the caller
    // who waits.
    const answer = await this.ask(this.urls.api.ws.private, (id) => ({ method, params, id: String(id) }));
    return answer.result;
  }

  /** A report names only the latest fill: that tells the order's cost and fee only where it is the only one. */
  override parseWsOrder(raw: Dict, market?: Market): Order {
    // The type of the report goes before its status: a report of a cancellation gives a canceled
    // order whatever `status` says.
    const status = raw.report_type === 'canceled' ? 'canceled' : raw.status;
    const trades = this.valueIsDefined(raw.trade_id) ? [this.parseWsOrderTrade(raw, market)] : [];
    // With a latest fill of "0.5" and a cumulative quantity of "0.5", the fill is the whole story.
    // With "1.2" filled in total, a cost worked out from that 0.5 would be too low, so the fill is
    // withheld from `parseOrder`.
    const isOnlyFill = Precise.stringEq(
      this.safeString(raw, 'trade_quantity'),
      this.safeString(raw, 'quantity_cumulative'),
    );
    const order = this.parseOrder({ ...raw, status, trades: isOnlyFill ? trades : [] }, market);
    // The fill is put back for the caller even where it was withheld above, and `info` is the
    // report as received, not the altered copy.
    return { ...order, trades, info: raw };
  }

  override parseWsOrderTrade(raw: Dict, market?: Market): Trade {
    // The report's own symbol finds the market, which matters to callers that pass none, such as
    // `cancelAllOrdersWs`.
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market);
    // True means taker and false maker. Undefined is handled apart, or a report without the flag
    // would pass for a maker's; a word in its place is kept as it is.
    const isTaker = this.safeBool(raw, 'trade_taker');
    const trade = {
      id: this.safeString(raw, 'trade_id'),
      order: this.safeString(raw, 'client_order_id'),
      timestamp: this.parse8601(raw.created_at),
      symbol: own.symbol,
      side: this.safeString(raw, 'side'),
      takerOrMaker: isTaker === undefined ? this.safeString(raw, 'trade_taker') : isTaker ? 'taker' : 'maker',
      price: this.safeString(raw, 'trade_price'),
      amount: this.safeString(raw, 'trade_quantity'),
      fee: { cost: this.safeString(raw, 'trade_fee') },
      info: raw,
    };
    return this.safeTrade(trade, own);
  }
}
