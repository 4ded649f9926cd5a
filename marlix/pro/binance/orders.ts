/*
 * Turns order calls into signed requests over a websocket and reads the answers back as orders.
 * The methods share one path: load the markets, let `accountCall` check market type and account,
 * build the request, send it, parse the answer. Methods that place, change or cancel also demand
 * proof in the answer, an order id or a list, and fail without it; a test order is exempt.
 * `askSocket` sends just the request it is given, while `resultOf` adds the parameters that are
 * left, so code that uses the former must put them in itself.
 */
import { NotSupported } from '../../base/errors.ts';
import type { Dict, Int, Num, OrderSide, OrderType, Str } from '../../base/records.ts';
import { plainAccount } from '../../exchanges/binance/orders.ts';
import { BinanceStreamQueries, scopes } from './queries.ts';

/** Places, changes, cancels and reads orders over the connection for requests; not those of margin accounts. */
export class BinanceStreamOrders extends BinanceStreamQueries {
  /** Takes the parameters of `createOrder`; `sor` only together with `test`. */
  override async createOrderWs(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const call = this.accountCall('createOrderWs', scopes.all, market, params);
    // These switches choose the method and are taken out here so that they do not go out as fields
    // of the order.
    const { test, sor, SOR, ...query } = call.query;
    const isSmart = Boolean(sor ?? SOR);
    // A conditional order of a contract has its own method and needs `algoType`; on spot it goes
    // out as an ordinary order.
    const isAlgo = call.type !== 'spot' && this.isConditionalOrder(query);
    if (isSmart && !test) {
      throw new NotSupported(`${this.id} createOrderWs() can only test an order with sor: use createOrder()`);
    }
    if (isAlgo && test) {
      throw new NotSupported(`${this.id} createOrderWs() cannot test a conditional order of a contract`);
    }
    // `plainAccount` is spread last so that it wins over the caller's parameters of the same name.
    const request = this.createOrderRequest(symbol, type, side, amount, price, { ...query, ...plainAccount });
    if (isAlgo) request.algoType = 'CONDITIONAL';
    const placing = isAlgo ? 'algoOrder.place' : 'order.place';
    const testing = isSmart ? 'sor.order.test' : 'order.test';
    // With `test` and `sor` this sends "sor.order.test", with `test` alone "order.test". `isAlgo`
    // and `test` never meet here, as that pair was refused above.
    const { result } = await this.askSocket(call, test ? testing : placing, request);
    const order = this.parseOrder(this.recordOf(result), market);
    // A test places nothing, so no id can be demanded of it.
    return test ? order : this.requireOrderId(order, 'createOrderWs');
  }

  /** A spot order is replaced by a new one; of a futures order, quantity and price change in place. */
  override async editOrderWs(
    id: string,
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount?: Num,
    price?: Num,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Contracts are edited under another operation name on the REST side, so the default that
    // `accountCall` derives from "editOrderWs" would check the wrong one.
    const restOperation = market.spot ? 'editOrder' : 'editContractOrder';
    const call = this.accountCall('editOrderWs', scopes.all, market, params, restOperation);
    const terms = [id, symbol, type, side, amount, price] as const;
    // The client ids are left out of `rest`, and so are not refused as unread. The builder for
    // contracts still gets them, since it is given the whole `call.query`.
    const { clientOrderId, newClientOrderId, origClientOrderId, ...rest } = call.query;
    const [request, lasting] = market.spot
      ? await this.replacementRequest('editOrderWs', terms, { ...call.query, ...plainAccount })
      : [
          {
            ...this.editContractOrderRequest(...terms, call.query),
            ...this.refuseUnreadParameters('editOrder', rest),
          },
          call.query,
        ];
    const { result } = await this.askSocket(
      call,
      market.spot ? 'order.cancelReplace' : 'order.modify',
      request,
    );
    // A replacement answers with the new order inside `newOrderResponse`; a change in place
    // answers with the order itself.
    const order = this.parseOrder(this.safeDict(result, 'newOrderResponse') ?? this.recordOf(result), market);
    this.requireOrderId(order, 'editOrderWs');
    return market.spot ? this.notePlainOrder(order, request.type, lasting) : order;
  }

  /** `params.trigger` means a conditional order of a contract; `clientOrderId` takes the place of the id. */
  override async cancelOrderWs(id: string, symbol?: Str, params: Dict = {}) {
    const market = await this.requiredSocketMarket('cancelOrderWs', symbol);
    const call = this.accountCall('cancelOrderWs', scopes.all, market, params);
    const [isTrigger, query] = this.handleTriggerAndParams(call.query);
    const isAlgo = isTrigger && call.type !== 'spot';
    // The first of these keys that is set becomes the client id. All four are then removed from
    // the request, so that `idField` alone decides under which name an id is sent.
    const idKeys = ['clientAlgoId', 'origClientOrderId', 'clientOrderId', 'newClientStrategyId'];
    const clientOrderId = this.safeStringN(query, idKeys);
    const { result } = await this.askSocket(call, isAlgo ? 'algoOrder.cancel' : 'order.cancel', {
      symbol: market.id,
      ...this.idField(market, isAlgo ? 'algo' : 'book', id, clientOrderId),
      ...this.omit(query, idKeys),
    });
    return this.requireOrderId(this.parseCanceled(result, market, id, clientOrderId), 'cancelOrderWs');
  }

  override async cancelAllOrdersWs(symbol?: Str, params: Dict = {}) {
    this.checkRequiredArgument('cancelAllOrdersWs', symbol, 'symbol');
    await this.loadMarkets();
    const market = this.market(symbol);
    const call = this.accountCall('cancelAllOrdersWs', scopes.spot, market, params);
    const [isTrigger, query] = this.handleTriggerAndParams(call.query);
    // Refused rather than ignored: the method used below takes no such choice and cancels all open
    // orders of the symbol.
    if (isTrigger) {
      throw new NotSupported(
        `${this.id} cancelAllOrdersWs() cannot cancel only the trigger orders of ${market.symbol}: it would cancel the others too`,
      );
    }
    const { result } = await this.askSocket(call, 'openOrders.cancelAll', { symbol: market.id, ...query });
    // An answer that is not a list does not prove that anything was cancelled. An empty list
    // passes.
    this.requireOrderProof(Array.isArray(result), 'cancelAllOrdersWs');
    return this.parseAllCanceled(result, market);
  }

  override async fetchOrderWs(id: string, symbol?: Str, params: Dict = {}) {
    const market = await this.requiredSocketMarket('fetchOrderWs', symbol);
    // The trigger switch and the client ids must be out before the call is built, because
    // `resultOf` would lay them over the request.
    const [isTrigger, afterTrigger] = this.handleTriggerAndParams(params);
    const [clientOrderId, others] = this.handleParamString2(
      afterTrigger,
      'origClientOrderId',
      'clientOrderId',
    );
    const call = this.accountCall('fetchOrderWs', scopes.all, market, others);
    if (isTrigger && call.type !== 'spot') {
      throw new NotSupported(
        `${this.id} fetchOrderWs() cannot ask for a conditional order of a contract: use fetchOrder()`,
      );
    }
    const request = { symbol: market.id, ...this.idField(market, 'book', id, clientOrderId) };
    return this.parseFoundOrder(await this.resultOf(call, 'order.status', request), market);
  }

  override async fetchOrdersWs(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredSocketMarket('fetchOrdersWs', symbol);
    const call = this.accountCall('fetchOrdersWs', scopes.spot, market, params);
    // `since` and `limit` are not sent; they only narrow the list that came back. To narrow the
    // request itself, a caller has to add the exchange's own fields to `params`.
    return this.parseOrders(
      await this.resultOf(call, 'allOrders', { symbol: market.id }),
      market,
      since,
      limit,
    );
  }

  override async fetchOpenOrdersWs(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // Without a symbol there is no market, the request names none, and the open orders of all
    // symbols are asked for.
    const market = this.marketOrNull(symbol);
    const call = this.accountCall('fetchOpenOrdersWs', scopes.spot, market, params);
    const result = await this.resultOf(call, 'openOrders.status', { symbol: market?.id });
    return this.parseOrders(result, market, since, limit);
  }
}
