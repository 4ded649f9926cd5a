/*
 * Places and edits orders, and converts the exchange's order records into unified ones. Creation
 * and editing share a path: load the markets, build the request with the inherited builders, pick
 * the algo or the ordinary endpoint, then parse the answer. The markets must be loaded first,
 * since the builders look up the symbol's market. The variants for cost and trailing orders add
 * parameters and end in the same creation path. `orderName` and `parseChangedOrder` also serve the
 * subclass that finds and cancels orders.
 */
import { ArgumentsRequired } from '../../base/errors.ts';
import type { Dict, Market, Num, Order, OrderSide, OrderType, Str } from '../../base/records.ts';
import {
  editedTriggerNames,
  isSuccess,
  placedOrderOf,
  takeClientId,
  timeOf,
} from '../../protocols/woo/rowsAndAlgoOrders.ts';
import { WooOrderRequests } from './orderRequests.ts';

/**
 * An order has its id under one of these names, depending on whether it is ordinary or algo.
 */
const idKeys = ['orderId', 'algoOrderId'];

/** Places and changes orders, and reads what the exchange tells of them. */
export class WooOrders extends WooOrderRequests {
  /**
   * Units and parameters are the unified ones. A spot market purchase with a `price` goes out as the sum that `amount`
   * is worth at that price.
   */
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Promise<Order> {
    await this.loadMarkets();
    const request = this.createOrderRequest(symbol, type, side, amount, price, params);
    // Tests the same `params` as the builder did. A different test could send a request with
    // `clientAlgoOrderId` to the ordinary endpoint.
    const response = this.isAlgoOrder(params)
      ? await this.v3PrivatePostTradeAlgoOrder(request)
      : await this.v3PrivatePostTradeOrder(request);
    // `algoType` comes from the built request, because the builder may have set it to STOP,
    // TRAILING_STOP or BRACKET without the caller naming it.
    return this.requireOrderId(
      this.parseOrder(placedOrderOf(response, idKeys, request.algoType), this.market(symbol)),
    );
  }

  override async createMarketBuyOrderWithCost(symbol: string, cost: number, params: Dict = {}) {
    return this.createSpotOrderWithCost(symbol, 'buy', cost, params);
  }

  override async createMarketSellOrderWithCost(symbol: string, cost: number, params: Dict = {}) {
    return this.createSpotOrderWithCost(symbol, 'sell', cost, params);
  }

  /** Follows the price at the distance `trailingAmount`, from `trailingTriggerPrice` on. Both are required. */
  override async createTrailingAmountOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    trailingAmount?: Num,
    trailingTriggerPrice?: Num,
    params: Dict = {},
  ) {
    // Both checks run before anything is sent. The two values are spread after `params`, so the
    // arguments win over parameters of the same name, and the distance makes `createOrder` treat
    // the order as algo.
    this.checkRequiredArgument('createTrailingAmountOrder', trailingAmount, 'trailingAmount');
    this.checkRequiredArgument('createTrailingAmountOrder', trailingTriggerPrice, 'trailingTriggerPrice');
    return this.createOrder(symbol, type, side, amount, price, {
      ...params,
      trailingAmount,
      trailingTriggerPrice,
    });
  }

  /** Follows the price at the distance `trailingPercent` (1 is 1 %), from `trailingTriggerPrice` on. Both are required. */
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
    this.checkRequiredArgument('createTrailingPercentOrder', trailingPercent, 'trailingPercent');
    this.checkRequiredArgument('createTrailingPercentOrder', trailingTriggerPrice, 'trailingTriggerPrice');
    // The percentage is passed on as given; the division by 100 happens once, when the request is
    // built.
    return this.createOrder(symbol, type, side, amount, price, {
      ...params,
      trailingPercent,
      trailingTriggerPrice,
    });
  }

  /** The parameter `trigger: true` means an algo order, also where its trigger stays as it is. */
  override async editOrder(
    id: string,
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount?: Num,
    price?: Num,
    params: Dict = {},
  ): Promise<Order> {
    await this.loadMarkets();
    const [isAskedFor, afterFlag] = this.handleTriggerAndParams(params);
    const [clientOrderId, rest] = takeClientId(afterFlag);
    // A client id is enough to name the order, so the id may then be empty.
    if (!id && !clientOrderId) throw new ArgumentsRequired(`${this.id} editOrder() requires an id argument`);
    // An edit of just the price or amount carries no sign of an algo order, so the flag has to
    // tell. A new trigger, a trailing distance or exits tell it without the flag.
    const isAlgo = isAskedFor || this.isAlgoOrder(params, editedTriggerNames);
    // Builds from `rest`, without the trigger flag and client id, which would otherwise be treated
    // as fields of the edit.
    const request = {
      ...this.orderName(isAlgo, id, clientOrderId),
      ...this.editOrderRequest(symbol, amount, price, rest),
    };
    const response = isAlgo
      ? await this.v3PrivatePutTradeAlgoOrder(request)
      : await this.v3PrivatePutTradeOrder(request);
    return this.parseChangedOrder('editOrder', response, id, clientOrderId, this.market(symbol));
  }

  /**
   * The client id has precedence over the id. For an algo order with client id "a1" this gives
   * `clientAlgoOrderId: "a1"`; an empty client id falls back to the exchange's id.
   */
  protected orderName(isAlgo: boolean, id: string, clientOrderId: Str): Dict {
    if (clientOrderId) return { [isAlgo ? 'clientAlgoOrderId' : 'clientOrderId']: clientOrderId };
    return { [isAlgo ? 'algoOrderId' : 'orderId']: id };
  }

  /** The answer to an edit or a cancel tells its success, and need not name the order. */
  protected parseChangedOrder(
    methodName: string,
    response: Dict,
    id: string,
    clientOrderId: Str,
    market?: Market,
  ) {
    // Success is checked before parsing, since the order built below would look valid even from a
    // failed answer.
    this.requireOrderProof(isSuccess(response), methodName);
    // The name that the caller used is spread over the answer's fields, so the returned order
    // carries it even when the answer names none. `clientOrderId` serves for algo orders too,
    // because `parseOrder` reads that name first.
    const named = clientOrderId ? { clientOrderId } : { orderId: id };
    return this.parseOrder({ ...placedOrderOf(response, idKeys), ...named }, market);
  }

  /**
   * Reads ordinary and algo records alike, so several fields have two possible names. The creation
   * time falls back to `timestamp` when there is no `createdTime`, and a client id of zero counts
   * as none.
   */
  override parseOrder(raw: Dict, market?: Market): Order {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market);
    // The lowercased type also feeds `parseTimeInForce`, so the time in force is derived from the
    // order type and not from a field of its own.
    const type = this.safeStringLower(raw, 'type');
    // Without a `totalFee` the order has no fee at all, rather than a fee with an empty cost.
    const feeCost = this.safeText(raw, 'totalFee');
    return this.safeOrder(
      {
        id: this.safeStringN(raw, idKeys),
        clientOrderId: this.omitZero(this.safeString2(raw, 'clientOrderId', 'clientAlgoOrderId')),
        timestamp: timeOf(raw, 'createdTime') ?? this.safeInteger(raw, 'timestamp'),
        lastUpdateTimestamp: timeOf(raw, 'updatedTime'),
        status: this.parseOrderStatus(this.safeString2(raw, 'status', 'algoStatus')),
        symbol: own.symbol,
        type,
        timeInForce: this.parseTimeInForce(type),
        reduceOnly: this.safeBool(raw, 'reduceOnly'),
        side: this.safeStringLower(raw, 'side'),
        price: this.safeString(raw, 'price'),
        triggerPrice: this.safeNumber(raw, 'triggerPrice'),
        average: this.safeString(raw, 'averageExecutedPrice'),
        amount: this.safeString(raw, 'quantity'),
        filled: this.safeString2(raw, 'executed', 'totalExecutedQuantity'),
        fee: feeCost && { cost: feeCost, currency: this.safeText(raw, 'feeAsset') },
        info: raw,
      },
      own,
    );
  }
}
