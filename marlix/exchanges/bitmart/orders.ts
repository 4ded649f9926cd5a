/*
 * Routes an order to the BitMart endpoint that fits its market and kind, and turns the answer into
 * the order handed back. The inherited builders make the request bodies; the code here chooses the
 * endpoint from what the built request and the parameters contain, and throws before sending when
 * no endpoint fits. Markets are loaded before a symbol is looked up, so the private submit methods
 * rely on `createOrder` having done that.
 */
import { NotSupported } from '../../base/errors.ts';
import type { Dict, Num, Order, OrderRequest, OrderSide, OrderType } from '../../base/records.ts';
import { BitmartOrderRequests, marketBuyTerms } from './orderRequests.ts';

/** Batches and isolated margin have another name for the client id. */
const withLongIdName = ({ client_order_id: clientOrderId, ...request }: Dict): Dict => ({
  ...request,
  clientOrderId,
});

/** Places and changes orders. */
export class BitmartOrders extends BitmartOrderRequests {
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Promise<Order> {
    await this.loadMarkets();
    const market = this.market(symbol);
    const { data } = market.spot
      ? await this.submitSpotOrder(symbol, type, side, amount, price, params)
      : await this.submitContractOrder(symbol, type, side, amount, price, params);
    // An answer without data is parsed as an empty record, so the demand for an id still applies
    // to it.
    const order = this.requireOrderId(this.parseOrder(data ?? {}, market));
    const asked = this.askedAmount({ symbol, type, side, amount, params }, marketBuyTerms);
    // The caller's own terms overwrite the parsed ones. An asked amount of 0 is reported as
    // undefined, not as a size of zero.
    return { ...order, type, side, amount: asked || undefined, price };
  }

  private submitSpotOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price: Num,
    params: Dict,
  ) {
    const [marginMode, query] = this.handleMarginModeAndParams('createOrder', params);
    const request = this.createSpotOrderRequest(symbol, type, side, amount, price, query);
    // The built request decides this, not `params`, so a trigger price counts whichever parameter
    // the builder took it from.
    const isWaiting = request.trigger_price !== undefined;
    if (marginMode === undefined) {
      return isWaiting
        ? this.privatePostSpotV4AlgoSubmitOrder(request)
        : this.privatePostSpotV2SubmitOrder(request);
    }
    // A cross order, or an isolated one with a trigger price, falls through to the error below;
    // nothing has been sent by then.
    if (marginMode === 'isolated' && !isWaiting)
      return this.privatePostSpotV1MarginSubmitOrder(withLongIdName(request));
    throw new NotSupported(
      `${this.id} createOrder() takes spot orders on margin only if they are isolated and not conditional`,
    );
  }

  private submitContractOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price: Num,
    params: Dict,
  ) {
    const request = this.createSwapOrderRequest(symbol, type, side, amount, price, params);
    const { trigger, exit } = this.waitingTerms('createOrder', symbol, params);
    // The order of these tests matters: an activation price wins over a trigger, and a trigger
    // over an exit. An order with both a trigger and an exit therefore goes to the plan endpoint.
    if (request.activation_price) return this.privatePostContractPrivateSubmitTrailOrder(request);
    if (trigger) return this.privatePostContractPrivateSubmitPlanOrder(request);
    return exit
      ? this.privatePostContractPrivateSubmitTpSlOrder(request)
      : this.privatePostContractPrivateSubmitOrder(request);
  }

  override async createMarketBuyOrderWithCost(symbol: string, cost: number, params: Dict = {}) {
    return this.createSpotOrderWithCost(symbol, 'buy', cost, params);
  }

  /** Spot orders of one market; each takes its own `params` only. */
  override async createOrders(orders: OrderRequest[], params: Dict = {}) {
    await this.loadMarkets();
    if (orders.some(({ symbol }) => !this.market(symbol).spot)) {
      throw new NotSupported(`${this.id} createOrders() supports spot orders only`);
    }
    const market = this.marketOfBatch('createOrders', orders);
    this.refuseUnreadParameters('createOrders', params);
    // The shared parameters are tested with those of each order, so one margin mode anywhere
    // refuses the whole batch before a request goes out.
    const allParams = [params, ...orders.map((order) => order.params)];
    if (allParams.some((own) => this.handleMarginModeAndParams('createOrder', own)[0] !== undefined)) {
      throw new NotSupported(`${this.id} createOrders() does not support orders on margin`);
    }
    // The batch names its market once beside the list, so each entry drops its own `symbol`.
    const orderParams = orders.map(({ symbol, type, side, amount, price, params: own }) =>
      this.omit(
        withLongIdName(this.createSpotOrderRequest(symbol, type, side, amount, price, own)),
        'symbol',
      ),
    );
    const response = await this.privatePostSpotV4BatchOrders({ symbol: market.id, orderParams });
    // The ids lie two levels down, at `data.data.orderIds` of the response.
    const ids = this.safeList(this.safeDict(response.data, 'data'), 'orderIds');
    return this.requireOrderIds(this.ordersOfIds(ids, market));
  }

  /** Swaps only. Of an order that waits, only the prices can change. */
  override async editOrder(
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
    if (!market.swap) {
      throw new NotSupported(
        `${this.id} editOrder() does not support ${market.type} markets, only swap markets are supported`,
      );
    }
    // The builder returns the name of the endpoint method along with its request, since the kind
    // of order decides both. The side is not passed on, so an edit cannot turn a buy into a sell.
    const [endpoint, request] = this.editOrderRequest(id, symbol, type, amount, price, params);
    const { data } = await this[endpoint](request);
    return this.requireOrderId(this.parseOrder(data ?? {}, market), 'editOrder');
  }
}
