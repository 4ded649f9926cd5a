/*
 * Places orders and turns the exchange's answers into unified orders. A single order takes one of
 * three paths by its market: spot, linear contract or inverse contract, each with its own
 * endpoints and shape of answer. Inherited builders make the request bodies, and parsed answers
 * pass an order id check before they are returned. A batch builds all its requests first, then
 * sends them in one call for one market.
 */
import { ArgumentsRequired, NotSupported } from '../../base/errors.ts';
import type { Dict, Market, Num, Order, OrderRequest, OrderSide, OrderType } from '../../base/records.ts';
import { HtxOrderRequests } from './orderRequests.ts';

/**
 * Looked up by market kind, then by the condition found in the params, or "ordinary" without one.
 * stopLoss and takeProfit share an endpoint, so createOrder tells them apart again when it reads
 * the answer.
 */
const inverseOrderEndpoints = {
  swap: {
    ordinary: 'contractPrivatePostSwapApiV1SwapOrder',
    trigger: 'contractPrivatePostSwapApiV1SwapTriggerOrder',
    stopLoss: 'contractPrivatePostSwapApiV1SwapTpslOrder',
    takeProfit: 'contractPrivatePostSwapApiV1SwapTpslOrder',
    trailing: 'contractPrivatePostSwapApiV1SwapTrackOrder',
  },
  future: {
    ordinary: 'contractPrivatePostApiV1ContractOrder',
    trigger: 'contractPrivatePostApiV1ContractTriggerOrder',
    stopLoss: 'contractPrivatePostApiV1ContractTpslOrder',
    takeProfit: 'contractPrivatePostApiV1ContractTpslOrder',
    trailing: 'contractPrivatePostApiV1ContractTrackOrder',
  },
} as const;

/** Order entry. */
export class HtxOrders extends HtxOrderRequests {
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const market = this.market(symbol);
    if (market.spot) return this.createSpotOrder(market, type, side, amount, price, params);
    const condition = this.conditionOf(params);
    const request = this.contractOrderRequest(symbol, type, side, amount, price, params);
    if (market.linear) {
      const { data } = condition
        ? await this.contractPrivatePostV5AlgoOrder(request)
        : await this.contractPrivatePostV5TradeOrder(request);
      // The data may be a list or a single record. An empty list or absent data becomes an empty
      // record, so the parser still gets an object and the id check decides.
      const order = this.requireOrderId(
        this.parseOrder((Array.isArray(data) ? data[0] : data) ?? {}, market),
      );
      // The caller's values are spread last and win over the parsed ones: an order placed without
      // a price comes back with price undefined, whatever the answer said.
      return { ...order, type, side, price, amount };
    }
    const endpoints = inverseOrderEndpoints[market.future ? 'future' : 'swap'];
    const { data = {} } = await this[endpoints[condition ?? 'ordinary']](request);
    const ofCondition = { stopLoss: data.sl_order, takeProfit: data.tp_order };
    // A stop loss is read from sl_order and a take profit from tp_order. Other kinds have no entry
    // in ofCondition, so data itself is parsed, as it is when the nested record is absent.
    const order = this.parseOrder(this.safeDict(ofCondition, condition ?? '', data), market);
    return this.requireOrderId(order);
  }

  /**
   * Builds the same request as createOrder and drops it, so errors in the arguments surface
   * without an order being sent.
   */
  protected override async checkNewOrder(...order: Parameters<HtxOrders['createOrder']>) {
    await this.loadMarkets();
    if (this.market(order[0]).spot) await this.createSpotOrderRequest(...order);
    else this.contractOrderRequest(...order);
  }

  /**
   * Looks for the offset in the finished request rather than in the params, so one filled in by
   * the builder counts too.
   */
  private contractOrderRequest(...order: Parameters<HtxOrders['createOrder']>): Dict {
    const request = this.createContractOrderRequest(...order);
    if (this.market(order[0]).linear || request.offset !== undefined) return request;
    throw new ArgumentsRequired(
      `${this.id} createOrder () requires an extra parameter params["offset"] to be set to "open" or "close" when placing orders in inverse markets`,
    );
  }

  private async createSpotOrder(
    market: Market,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price: Num,
    params: Dict,
  ): Promise<Order> {
    const { symbol } = market;
    const request = await this.createSpotOrderRequest(symbol, type, side, amount, price, params);
    const response = await this.spotPrivatePostV1OrderOrdersPlace(request);
    // The amount of a "buy-market" request is money to spend, not a quantity: if it is 50, the
    // order gets cost 50 and no amount. Other types keep the caller's amount.
    const size = request.type === 'buy-market' ? { cost: request.amount } : { amount };
    const id = this.safeString(response, 'data');
    const order = this.safeOrder({ info: response, id, symbol, type, side, price, ...size }, market);
    return this.requireOrderId(order);
  }

  override async createOrders(orders: OrderRequest[], params: Dict = {}) {
    this.refuseUnreadParameters('createOrders', params);
    await this.loadMarkets();
    if (orders.length === 0) return [];
    const market = this.marketOfBatch('createOrders', orders);
    this.marginModeOfBatch('createOrders', orders);
    // Nothing is sent until each request is built, so one bad order stops the whole batch before
    // any of it is placed.
    const requests: Dict[] = [];
    for (const { symbol, type, side, amount, price, params: own = {} } of orders) {
      if (market.contract && this.conditionOf(own)) {
        throw new NotSupported(`${this.id} createOrders() does not support conditional orders for contracts`);
      }
      const request = market.spot
        ? await this.createSpotOrderRequest(symbol, type, side, amount!, price, own)
        : this.createContractOrderRequest(symbol, type, side, amount!, price, own);
      requests.push(request);
    }
    let response: Dict;
    if (market.spot) response = await this.privatePostOrderBatchOrders(requests);
    else if (market.linear) response = await this.contractPrivatePostV5TradeBatchOrders(requests);
    else if (market.swap) {
      response = await this.contractPrivatePostSwapApiV1SwapBatchorder({ orders_data: requests });
    } else response = await this.contractPrivatePostApiV1ContractBatchorder({ orders_data: requests });
    const { data } = response;
    // Those of inverse contracts name their place in the batch.
    const placeOf = (raw: Dict) => this.safeInteger(raw, 'index', 0);
    // Inverse answers split the batch into successes and errors; sorting restores the caller's
    // order. Successes at 1 and 3 with an error at 2 join as 1, 3, 2 and end as 1, 2, 3.
    const results = Array.isArray(data)
      ? data
      : [...(data?.success ?? []), ...(data?.errors ?? [])].toSorted((a, b) => placeOf(a) - placeOf(b));
    return this.requireOrderIds(this.parseOrders(results, market));
  }

  override async createMarketBuyOrderWithCost(symbol: string, cost: number, params: Dict = {}) {
    return this.createSpotOrderWithCost(symbol, 'buy', cost, params);
  }

  override async createTrailingPercentOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    trailingPercent?: Num,
    trailingTriggerPrice?: Num,
    params: Dict = {},
  ) {
    const method = 'createTrailingPercentOrder';
    this.checkRequiredArgument(method, trailingPercent, 'trailingPercent');
    this.checkRequiredArgument(method, trailingTriggerPrice, 'trailingTriggerPrice');
    // The named arguments come after params and replace entries of the same name there;
    // createOrder then finds them as part of the query.
    const query = { ...params, trailingPercent, trailingTriggerPrice };
    return this.createOrder(symbol, type, side, amount, price, query);
  }
}
