/*
 * Turns order calls into exchange requests and the raw answers back into orders and trades. Before
 * a request goes out, withAccount is awaited to add the trading account to the caller's
 * parameters. New orders have an endpoint of their own, while changes and cancels go to one shared
 * endpoint, told apart by commandType. The lists of open, closed and canceled orders are
 * fetchOrders with a preset status, and fetchOrderTrades likewise rests on fetchMyTrades. Raw
 * orders pass through parseOrder, which settles status, type and fee.
 */
import { BadRequest, NotSupported } from '../../base/errors.ts';
import type { Dict, Int, Market, Num, Order, OrderSide, OrderType, Str, Trade } from '../../base/records.ts';
import { DAY } from './core.ts';
import { BullishMarketData } from './marketData.ts';

const orderStatuses = { OPEN: 'open', CLOSED: 'closed', CANCELLED: 'canceled', REJECTED: 'rejected' };
/**
 * Three of the exchange's types become 'limit'. What sets them apart survives in the parsed order
 * as postOnly and triggerPrice.
 */
const orderTypes = { LMT: 'limit', MKT: 'market', POST_ONLY: 'limit', STOP_LIMIT: 'limit' };

/** Places, changes, cancels and lists orders, and lists their fills. */
export class BullishOrders extends BullishMarketData {
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    const query = await this.withAccount(params);
    const request = this.createOrderRequest(symbol, type, side, amount, price, query);
    return this.requireOrderId(this.parseOrder(await this.privatePostV2Orders(request), this.market(symbol)));
  }

  /** The trading account is among the parameters. */
  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const market = this.market(symbol);
    if (type !== 'market') this.checkRequiredArgument('createOrder', price, 'price');
    // timeInForce is taken out here and handed back in the next step, so that handlePostOnly sees
    // it wherever it was set.
    const [wantedTime, others] = this.handleOptionAndParams(params, 'createOrder', 'timeInForce');
    const [ownType, { timeInForce, triggerPrice, stopPrice, ...rest }] = this.orderTypeAndParams(
      'createOrder',
      type,
      { ...others, timeInForce: wantedTime },
    );
    const query = this.refuseUnreadParameters('createOrder', rest);
    // Both names were taken out of rest above, so neither counts as unread. The value comes from
    // the untouched params, with triggerPrice looked up before stopPrice.
    const trigger = this.priceToPrecision(symbol, this.safeString2(params, 'triggerPrice', 'stopPrice'));
    // Only limit orders take a trigger: 'limit' with a triggerPrice of 100 goes out as STOP_LIMIT
    // with stopPrice 100, while 'market' or post-only with a trigger throws.
    if (trigger !== undefined && ownType !== 'LIMIT' && ownType !== 'STOP_LIMIT') {
      throw new NotSupported(
        `${this.id} createOrder() does not support ${ownType?.toLowerCase()} trigger orders`,
      );
    }
    // query is spread last, so a parameter of the caller replaces a field of the same name built
    // here. Without timeInForce the order gets GTC.
    return {
      commandType: 'V3CreateOrder',
      symbol: market.id,
      type: trigger === undefined ? ownType : 'STOP_LIMIT',
      side: side.toUpperCase(),
      quantity: this.amountToPrecision(symbol, amount),
      price: type === 'market' ? undefined : this.priceToPrecision(symbol, price),
      stopPrice: trigger,
      timeInForce: String(timeInForce || 'GTC').toUpperCase(),
      ...query,
    };
  }

  /** Post-only is a type of its own here. */
  private orderTypeAndParams(methodName: string, type: Str, params: Dict): [Str, Dict] {
    const ownType = type?.toUpperCase();
    const [isPostOnly, query] = this.handlePostOnly(type === 'market', ownType === 'POST_ONLY', params);
    if (!isPostOnly) return [ownType, query];
    // An absent type is let through as if it were a limit order. STOP_LIMIT together with
    // post-only falls through to the error, since the one type field cannot hold both.
    if ([undefined, 'LIMIT', 'POST_ONLY'].includes(ownType)) return ['POST_ONLY', query];
    throw new NotSupported(`${this.id} ${methodName}() cannot make ${type} orders post-only`);
  }

  override async editOrder(
    id: string,
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount?: Num,
    price?: Num,
    params: Dict = {},
  ) {
    // A clientOrderId takes the place of id: orderId is then left undefined, and an empty id
    // passes the check below.
    const clientOrderId = this.safeText(params, 'clientOrderId');
    this.checkRequiredArgument('editOrder', id || clientOrderId, 'id');
    const [ownType, rest] = this.orderTypeAndParams('editOrder', type, params);
    const query = await this.withAccount(this.refuseUnreadParameters('editOrder', rest));
    const market = this.market(symbol);
    const response = await this.privatePostV2Command({
      commandType: 'V1AmendOrder',
      symbol: market.id,
      orderId: clientOrderId ? undefined : id,
      type: ownType,
      quantity: this.amountToPrecision(symbol, amount),
      price: this.priceToPrecision(symbol, price),
      ...query,
    });
    return this.requireOrderId(this.parseOrder(response, market), 'editOrder');
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    this.checkRequiredArgument('cancelOrder', symbol, 'symbol');
    const query = await this.withAccount(params);
    const market = this.market(symbol);
    // An empty id counts as none, which leaves room for another identifier in params; those are
    // spread after this request and win over it.
    const request = { commandType: 'V3CancelOrder', symbol: market.id, orderId: id || undefined };
    const response = await this.privatePostV2Command({ ...request, ...query });
    return this.requireOrderId(this.parseOrder(response, market), 'cancelOrder');
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    const query = await this.withAccount(params);
    const market = this.marketOrNull(symbol);
    // With a symbol the command is confined to that market; without one the wider command goes out
    // and symbol stays undefined.
    const commandType = market ? 'V1CancelAllOrdersByMarket' : 'V1CancelAllOrders';
    const response = await this.privatePostV2Command({ commandType, symbol: market?.id, ...query });
    return this.parseOrders([response], market);
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    const query = await this.withAccount(params);
    const market = this.marketOrNull(symbol);
    return this.parseFoundOrder(await this.privateGetV2OrdersOrderId({ orderId: id, ...query }), market);
  }

  override async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Order[]> {
    const ofAccount = await this.withAccount(params);
    const market = this.marketOrNull(symbol);
    const [method, query] = this.handleOptionAndParams(
      ofAccount,
      'fetchOrders',
      'method',
      'privateGetV2HistoryOrders',
    );
    if (method !== 'privateGetV2Orders' && method !== 'privateGetV2HistoryOrders') {
      throw new BadRequest(
        `${this.id} fetchOrders() method parameter must be either "privateGetV2Orders" or "privateGetV2HistoryOrders"`,
      );
    }
    // Pagination gets ofAccount rather than query, because query has lost the method and the
    // choice of endpoint would be forgotten.
    if (params.paginate === true) return this.fetchBackward('fetchOrders', symbol, since, limit, ofAccount);
    const request = { symbol: market?.id, ...this.historyQuery(since, limit, query) };
    const response = await (method === 'privateGetV2Orders'
      ? this.privateGetV2Orders(request)
      : this.privateGetV2HistoryOrders(request));
    return this.parseOrders(this.recordsOf(this.pageOf(response)), market, since, limit);
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // The preset stands before params, so a status from the caller wins. No method is set, which
    // leaves the endpoint to fetchOrders.
    return this.fetchOrders(symbol, since, limit, { status: 'OPEN', ...params });
  }

  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchOrders(symbol, since, limit, {
      status: 'CLOSED',
      method: this.methodForEndedOrders(since),
      ...params,
    });
  }

  override async fetchCanceledOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchOrders(symbol, since, limit, {
      status: 'CANCELLED',
      method: this.methodForEndedOrders(since),
      ...params,
    });
  }

  /** Only the history reaches back further than a day. */
  private methodForEndedOrders(since: Int): string {
    // A since of two hours ago picks privateGetV2Orders, one of three days ago the history.
    // Exactly a day ago still counts as the last day, and without since the history is read.
    const isOfLastDay = since !== undefined && since >= this.milliseconds() - DAY;
    return isOfLastDay ? 'privateGetV2Orders' : 'privateGetV2HistoryOrders';
  }

  override async fetchCanceledAndClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // status is taken out of params because query is spread after it below: left in, it would
    // replace the status of each round. A single string works as well as a list.
    const { status = ['CLOSED', 'CANCELLED'], ...others } = params;
    const query = { method: 'privateGetV2HistoryOrders', ...others };
    const lists: Order[][] = [];
    // One after the other: both at once would sign in twice.
    for (const each of [status].flat()) {
      lists.push(await this.fetchOrders(symbol, since, limit, { status: each, ...query }));
    }
    return this.joinLists(lists, since);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Trade[]> {
    const query = await this.withAccount(params);
    const market = this.marketOrNull(symbol);
    // Fills of one client order come from a separate endpoint. since and limit are not added to
    // that request but handed to parseTrades, and pagination is not considered.
    if (this.safeText(query, 'clientOrderId')) {
      const response = await this.privateGetV1TradesClientOrderIdClientOrderId({
        symbol: market?.id,
        ...query,
      });
      return this.parseTrades(response, market, since, limit);
    }
    if (this.wantsPages('fetchMyTrades', query))
      return this.fetchBackward('fetchMyTrades', symbol, since, limit, query);
    const request = { symbol: market?.id, ...this.historyQuery(since, limit, query) };
    const response = await this.privateGetV1HistoryTrades(request);
    return this.parseTrades(this.pageOf(response), market, since, limit);
  }

  override async fetchOrderTrades(id: string, symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // A clientOrderId takes precedence, and id is then not passed on: fetchMyTrades picks the
    // matching endpoint.
    if (this.safeText(params, 'clientOrderId')) return this.fetchMyTrades(symbol, since, limit, params);
    const query = { orderId: id || undefined, ...params };
    // The check looks at the merged query, so an orderId in params satisfies it even when id is
    // empty.
    this.checkRequiredArgument('fetchOrderTrades', query.orderId, 'id');
    return this.fetchMyTrades(symbol, since, limit, query);
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  parseOrderType(type: Str): Str {
    return this.translate(orderTypes, type);
  }

  override parseOrder(raw: Dict, given?: Market): Order {
    const market = this.safeMarket(this.safeString(raw, 'symbol'), given);
    const type = this.safeString(raw, 'type');
    // The reason refines this below: CLOSED with 'User cancelled' becomes 'canceled', CLOSED with
    // another reason stays 'closed'.
    const status = this.parseOrderStatus(this.safeString(raw, 'status'));
    // quoteFee is passed on as a rate, not as an amount, and the fee has a currency only where the
    // rate is present.
    const feeRate = this.safeText(raw, 'quoteFee');
    return this.safeOrder(
      {
        id: this.safeString(raw, 'orderId'),
        clientOrderId: this.safeString(raw, 'clientOrderId'),
        timestamp: this.safeInteger(raw, 'createdAtTimestamp'),
        status: status === 'closed' && raw.statusReason === 'User cancelled' ? 'canceled' : status,
        symbol: market.symbol,
        type: this.parseOrderType(type),
        postOnly: type === 'POST_ONLY',
        timeInForce: this.safeString(raw, 'timeInForce'),
        side: this.safeStringLower(raw, 'side'),
        price: this.safeString(raw, 'price'),
        triggerPrice: this.safeString(raw, 'stopPrice'),
        amount: this.safeString(raw, 'quantity'),
        filled: this.safeString(raw, 'quantityFilled'),
        cost: this.safeString(raw, 'quoteAmount'),
        average: this.safeString(raw, 'averageFillPrice'),
        fee: { rate: feeRate, currency: feeRate && market.quote },
        info: raw,
      },
      market,
    );
  }
}
