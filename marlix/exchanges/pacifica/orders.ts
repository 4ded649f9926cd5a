import { ArgumentsRequired, OrderNotFound } from '../../base/errors.ts';
import type { Dict, Num, Order, OrderRequest, OrderSide, OrderType, Str } from '../../base/records.ts';
import { PacificaOrderRequests } from './orderRequests.ts';

const endpointsByAction = {
  create_order: 'privatePostOrdersCreate',
  create_market_order: 'privatePostOrdersCreateMarket',
  create_stop_order: 'privatePostOrdersStopCreate',
  set_position_tpsl: 'privatePostPositionsTpsl',
} as const;

/** Places, changes and cancels orders. */
export class PacificaOrders extends PacificaOrderRequests {
  /**
   * `stopLoss` and `takeProfit`, each `{ triggerPrice, price }`, attach exits to the order. So do `stopLossPrice` and
   * `takeProfitPrice`; with the type "limit" and no price they are set for the whole position instead.
   * `stopLossLimitPrice` and `takeProfitLimitPrice` are their limits. A market order reads `slippage`, in percent.
   */
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Promise<Order> {
    await this.prepareTrading();
    const [body, action] = this.createOrderRequest(symbol, type, side, amount, price, params);
    const query = this.unreadOrderParameters('createOrder', params);
    const response = await this[endpointsByAction[action]]({ ...body, ...query });
    return this.parseResult('createOrder', response, 'open', { symbol: this.symbol(symbol) });
  }

  /** Limit orders only. */
  override async createOrders(orders: OrderRequest[], params: Dict = {}) {
    await this.prepareTrading();
    const batch = this.createOrdersRequest(orders, params);
    return this.sendBatch('createOrders', batch, 'open', this.unreadOrderParameters('createOrders', params));
  }

  /** It needs amount and price; type and side stay as they are. */
  override async editOrder(
    id: string,
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount?: Num,
    price?: Num,
    params: Dict = {},
  ): Promise<Order> {
    await this.prepareTrading();
    const market = this.market(symbol);
    const body = this.editOrderRequest(id, symbol, type, side, amount, price, market, params);
    const query = this.refuseUnreadParameters('editOrder', this.unreadParameters(params, 'clientOrderId'));
    const response = await this.privatePostOrdersEdit({ ...body, ...query });
    return this.parseResult('editOrder', response, undefined, { symbol: market.symbol });
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    this.checkRequiredArgument('cancelOrder', symbol, 'symbol');
    await this.prepareTrading();
    const [isTrigger] = this.handleTriggerAndParams(params);
    try {
      return await this.sendCancel(id, symbol, params, isTrigger);
    } catch (error) {
      // The open orders show stops, too. But an entry and its stop may share a client id.
      const isStop = !isTrigger && !params.clientOrderId && error instanceof OrderNotFound;
      if (!isStop) throw error;
      return this.sendCancel(id, symbol, { ...params, trigger: true }, true);
    }
  }

  private async sendCancel(id: string, symbol: Str, params: Dict, isTrigger: boolean): Promise<Order> {
    const body = this.cancelOrderRequest(id, symbol, params);
    const request = { ...body, ...this.unreadParameters(params, 'trigger', 'stop', 'clientOrderId') };
    const response = isTrigger
      ? await this.privatePostOrdersStopCancel(request)
      : await this.privatePostOrdersCancel(request);
    return this.parseResult('cancelOrder', response, 'canceled', this.namesIn(body));
  }

  override async cancelOrders(ids: string[], symbol?: Str, params: Dict = {}) {
    if (symbol === undefined)
      throw new ArgumentsRequired(`${this.id} cancelOrders() requires a "symbol" argument!`);
    this.refuseCancelOfTriggers('cancelOrders', params);
    await this.prepareTrading();
    const query = this.unreadParameters(params, 'trigger', 'stop', 'clientOrderIds', 'clientOrderId');
    return this.sendBatch('cancelOrders', this.cancelOrdersRequest(ids, symbol, params), 'canceled', query);
  }

  /** The parameter `excludeReduceOnly: true` spares the orders that only reduce a position. */
  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    await this.prepareTrading();
    const body = this.cancelAllOrdersRequest(symbol, params);
    const response = await this.privatePostOrdersCancelAll({
      ...body,
      ...this.unreadParameters(params, 'excludeReduceOnly'),
    });
    return [this.parseResult('cancelAllOrders', response)];
  }

  protected async prepareTrading(): Promise<void> {
    this.checkRequiredCredentials();
    await this.loadMarkets();
    await this.initializeClient();
  }

  /** An answer with neither an id, a count nor `success` does not tell what has happened. */
  private parseResult(methodName: string, response: Dict, status?: Str, names: Dict = {}): Order {
    const result = this.safeDict(response, 'data', response);
    const id = this.safeText(result, 'order_id');
    const isDone = this.safeBool(response, 'success');
    const proof = id ?? this.safeText(result, 'cancelled_count') ?? isDone;
    this.requireOrderProof(proof !== undefined, methodName);
    const outcome = isDone === false ? this.statusOfRefusal(response) : status;
    return this.safeOrder({ info: response, id, ...names, status: outcome });
  }

  private async sendBatch(methodName: string, batch: Dict, status: string, query: Dict): Promise<Order[]> {
    const response = await this.privatePostOrdersBatch({ ...batch, ...query });
    const results = this.safeRecords(response.data, 'results');
    this.requireOrderProof(results.length > 0, methodName);
    return results.map((raw, place) => {
      const { id, ...names } = this.namesIn(batch.actions[place]?.data);
      const isDone = raw.success === true && !raw.error;
      const order = { info: raw, id: this.safeText(raw, 'order_id') ?? id, ...names };
      return this.safeOrder({ ...order, status: isDone ? status : this.statusOfRefusal(raw) });
    });
  }

  /** What an action tells of its order; answers do not repeat it. */
  protected namesIn(body: Dict | undefined): Dict {
    return {
      id: this.safeString(body, 'order_id'),
      clientOrderId: this.safeString(body, 'client_order_id'),
      symbol: this.safeSymbol(this.safeString(body, 'symbol')),
    };
  }
}
