/*
 * Sends order requests over the private connection and turns the replies into orders. The public
 * methods load the markets and check their arguments before tradeRequest logs in and sends the
 * message under a fresh id. handleOrderRequest passes the reply with that id back to the waiting
 * call. Refusals are judged there: soleOrderOf throws for a single order, while ordersOf marks
 * refused entries as rejected so that the rest of a batch survives.
 */
import { NotSupported } from '../../base/errors.ts';
import type { Dict, Market, Num, Order, OrderSide, OrderType, Str } from '../../base/records.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { PoloniexStreamAccount } from './account.ts';

/** Places and cancels spot orders over the private connection; contracts and trigger orders go over REST only. */
export class PoloniexStreamOrders extends PoloniexStreamAccount {
  override async createOrderWs(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    // newOrderRequest looks up the market without waiting, so the markets must be there first.
    await this.loadMarkets();
    const request = this.newOrderRequest(symbol, type, side, amount, price, params);
    const reply = await this.tradeRequest('createOrder', request);
    return this.soleOrderOf(reply, 'createOrderWs', this.market(symbol));
  }

  /**
   * Does all checks before anything is sent and is also run by checkNewOrder, so it must stay free
   * of side effects.
   */
  private newOrderRequest(...order: Parameters<PoloniexStreamOrders['createOrder']>): Dict {
    const [symbol, type, side, amount, price, params = {}] = order;
    const market = this.market(symbol);
    this.requireSpot('createOrderWs', market.type);
    const { triggerPrice, stopPrice } = params;
    // Trigger prices are refused rather than dropped, as the order would otherwise go out as an
    // ordinary one.
    this.refuseUnreadParameters('createOrderWs', { triggerPrice, stopPrice });
    if (type === 'limit') this.checkRequiredArgument('createOrderWs', price, 'price');
    const named = { symbol: market.id, side: side.toUpperCase() };
    const [request, query] = this.orderRequest(symbol, type, side, amount, named, price, params);
    // What is left of the caller's parameters comes last and wins over a field of the same name.
    return { ...request, ...query };
  }

  /**
   * Builds the request and throws it away: what matters is that it fails for the same input as
   * createOrderWs.
   */
  protected override async checkNewOrder(...order: Parameters<PoloniexStreamOrders['createOrder']>) {
    await this.loadMarkets();
    this.newOrderRequest(...order);
  }

  /** The parameter `clientOrderId` may stand for the id. */
  override async cancelOrderWs(id: string, symbol?: Str, params: Dict = {}) {
    const clientOrderId = this.safeText(params, 'clientOrderId');
    // `clOrdId` names orders on contracts alone.
    this.checkRequiredArgument('cancelOrderWs', id || clientOrderId, 'id');
    // Appends to a list the caller may have given: `clientOrderIds` ["a"] with `clientOrderId` "b"
    // gives ["a", "b"]. The order id, if there is one, is sent beside them.
    const byClientId = clientOrderId && { clientOrderIds: [...(params.clientOrderIds ?? []), clientOrderId] };
    const reply = await this.askToCancel('cancelOrderWs', id ? [id] : [], symbol, {
      ...params,
      ...byClientId,
    });
    return this.soleOrderOf(reply, 'cancelOrderWs');
  }

  /** Gives all the orders; those that could not be cancelled are "rejected". */
  override async cancelOrdersWs(ids: string[], symbol?: Str, params: Dict = {}) {
    const reply = await this.askToCancel('cancelOrdersWs', ids, symbol, params);
    return this.requireOrderIds(this.ordersOf(reply), 'cancelOrdersWs');
  }

  /** Of all spot markets at once. */
  override async cancelAllOrdersWs(symbol?: Str, params: Dict = {}) {
    // A symbol is refused because the request covers all spot markets and would cancel more than
    // the caller asked for.
    this.refuseCancelBySymbol('cancelAllOrdersWs', symbol);
    await this.loadMarkets();
    const [type, rest] = this.handleMarketTypeAndParams('cancelAllOrdersWs', undefined, params);
    this.requireSpot('cancelAllOrdersWs', type);
    const reply = await this.tradeRequest('cancelAllOrders', this.withoutTrigger('cancelAllOrdersWs', rest));
    // An empty list is a valid answer, meaning that nothing was cancelled; a reply without a list
    // proves nothing.
    this.requireOrderProof(Array.isArray(reply.data), 'cancelAllOrdersWs');
    const orders = this.ordersOf(reply);
    // The length is checked because `every` is true for an empty list. Of two entries, one refused
    // gives both orders back, while two refused throw the error of the first.
    if (orders.length > 0 && orders.every(({ status }) => status === 'rejected')) throw this.errorOf(reply);
    return orders;
  }

  private async askToCancel(methodName: string, ids: string[] | undefined, symbol: Str, params: Dict) {
    await this.loadMarkets();
    if (symbol) this.requireSpot(methodName, this.market(symbol).type);
    // An empty list becomes undefined and so is left out of the JSON, as when orders are named by
    // client ids alone.
    const orderIds = ids?.length ? ids : undefined;
    return this.tradeRequest('cancelOrders', { orderIds, ...this.withoutTrigger(methodName, params) });
  }

  private requireSpot(methodName: string, type: string) {
    if (type !== 'spot')
      throw new NotSupported(`${this.id} ${methodName}() does not support ${type} markets`);
  }

  /** The cancel would hit ordinary orders in their place. */
  private withoutTrigger(methodName: string, params: Dict): Dict {
    const [isTrigger, query] = this.handleTriggerAndParams(params);
    if (isTrigger) throw new NotSupported(`${this.id} ${methodName}() does not support trigger orders`);
    return query;
  }

  async tradeRequest(event: string, params: Dict): Promise<Dict> {
    // The login has to be complete before an order request goes out on this connection.
    await this.authenticate();
    return this.ask(this.urlOf('private'), (id) => ({ id, event, params }));
  }

  handleOrderRequest(client: StreamClient, message: Dict) {
    this.answerRequest(client, message.id, message);
  }

  private soleOrderOf(reply: Dict, methodName: string, market?: Market): Order {
    // An empty reply gives an order without an id, which is left to requireOrderId to judge.
    const [raw = {}] = this.safeRecords(reply, 'data');
    if (this.isRefusedEntry(raw)) throw this.errorOf(reply);
    return this.requireOrderId(this.parseWsOrder(raw, market), methodName);
  }

  /**
   * Keeps the order and number of the entries. A refused one has no usable order id, so its client
   * id is passed on to tell which order it was.
   */
  private ordersOf(reply: Dict): Order[] {
    return this.safeRecords(reply, 'data').map((raw) =>
      this.isRefusedEntry(raw)
        ? this.rejectedOrder(raw, undefined, undefined, this.safeText(raw, 'clientOrderId'))
        : this.parseWsOrder(raw),
    );
  }
}
