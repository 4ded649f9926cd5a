// Placing and changing orders on the Orderly network: modetrade and woofipro.
import { NotSupported } from '../../base/errors.ts';
import type {
  Dict,
  Market,
  Num,
  Order,
  OrderRequest,
  OrderSide,
  OrderType,
  Str,
} from '../../base/records.ts';
import { isSuccess, placedOrderOf, rowsOf } from '../woo/rowsAndAlgoOrders.ts';
import { OrderlyOrderRequests } from './orderRequests.ts';

/**
 * Sends new and changed orders, and turns the network's order records into the library's. A
 * request is built by the inherited class, sent to the plain or the algo endpoint, and the order
 * is taken from the answer by `placedOrderOf` with the id names below. `parseOrder` accepts the
 * snake case and the camel case spellings, so that answers of either kind pass through one parser.
 * The markets are loaded before a request is built, since the builders look up the symbol.
 */
const idKeys = ['order_id', 'orderId', 'algoOrderId', 'algo_order_id'];

/** Places and changes orders, and reads what the network tells of them. */
export class OrderlyOrders extends OrderlyOrderRequests {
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
    // Asks the same question of the same parameters as `createOrderRequest` does; another answer
    // would send fields under names meant for the other endpoint.
    const response = this.isAlgoOrder(params)
      ? await this.v1PrivatePostAlgoOrder(request)
      : await this.v1PrivatePostOrder(request);
    const order = this.parseOrder(placedOrderOf(response, idKeys), this.market(symbol));
    // The caller's `type` replaces the parsed one, and an answer without an order id is not
    // accepted.
    return { ...this.requireOrderId(order), type };
  }

  override async createOrders(orders: OrderRequest[], params: Dict = {}) {
    // The parameters of the whole batch are tested like those of one more order, so a trigger
    // given there is refused, too. This happens before any request.
    if ([{ params }, ...orders].some((order) => this.isAlgoOrder(order.params))) {
      throw new NotSupported(`${this.id} createOrders() only support non-stop order`);
    }
    // The exchange ignores the flag in a batch.
    for (const { params: own = {} } of orders) {
      this.refuseUnreadParameters('createOrders', { reduceOnly: own.reduceOnly ?? own.reduce_only });
    }
    await this.loadMarkets();
    const response = await this.v1PrivatePostBatchOrder({
      orders: orders.map(({ symbol, type, side, amount, price, params: own }) =>
        this.createOrderRequest(symbol, type, side, amount!, price, own),
      ),
      ...this.refuseUnreadParameters('createOrders', params),
    });
    // No market is passed on, because the orders of a batch can belong to different ones: each row
    // is read by its own symbol.
    return this.requireOrderIds(this.parseOrders(rowsOf(response)));
  }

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
    const request = this.editOrderRequest(id, symbol, type, side, amount, price, params);
    const response = this.isAlgoEdit(params)
      ? await this.v1PrivatePutAlgoOrder(request)
      : await this.v1PrivatePutOrder(request);
    // Success is checked first, because the ids below fall back on the request and would make a
    // refused edit look accepted.
    this.requireOrderProof(isSuccess(response), 'editOrder');
    const order = this.parseOrder(placedOrderOf(response, idKeys), this.market(symbol));
    return {
      ...order,
      id: order.id ?? request.order_id,
      clientOrderId: order.clientOrderId ?? request.client_order_id,
    };
  }

  /**
   * One word holds both type and time in force: `POST_ONLY` gives the type `limit`, while
   * `parseTimeInForce` reads the same word for its part. A client id of 0 counts as none, and a
   * fee is given only if the record has one.
   */
  override parseOrder(raw: Dict, market?: Market): Order {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market);
    const type = this.safeStringLower2(raw, 'order_type', 'type');
    const feeCost = this.safeString2(raw, 'total_fee', 'totalFee');
    const [stopLoss, takeProfit] = this.exitsOfOrder(raw);
    return this.safeOrder(
      {
        id: this.safeStringN(raw, idKeys),
        clientOrderId: this.omitZero(this.safeString2(raw, 'client_order_id', 'clientOrderId')),
        timestamp: this.safeIntegerN(raw, ['timestamp', 'created_time', 'createdTime']),
        lastUpdateTimestamp: this.safeInteger2(raw, 'updatedTime', 'updated_time'),
        status: this.parseOrderStatus(this.statusWordOf(raw)),
        symbol: own.symbol,
        type: this.parseOrderType(type),
        timeInForce: this.parseTimeInForce(type),
        reduceOnly: this.safeBool(raw, 'reduce_only'),
        side: this.safeStringLower(raw, 'side'),
        price: this.safeString2(raw, 'order_price', 'price'),
        triggerPrice: this.safeNumber2(raw, 'trigger_price', 'triggerPrice'),
        stopLossPrice: this.safeNumber2(stopLoss, 'trigger_price', 'triggerPrice'),
        takeProfitPrice: this.safeNumber2(takeProfit, 'trigger_price', 'triggerPrice'),
        average: this.safeString2(raw, 'average_executed_price', 'averageExecutedPrice'),
        amount: this.safeString2(raw, 'order_quantity', 'quantity'),
        filled: this.safeStringN(raw, ['executed', 'total_executed_quantity', 'totalExecutedQuantity']),
        trades: this.safeRecords(raw, 'Transactions'),
        fee: feeCost && { cost: feeCost, currency: this.safeString2(raw, 'fee_asset', 'feeAsset') },
        info: raw,
      },
      own,
    );
  }

  /** The stop loss and the take profit: children of the order, or of one of its children. */
  private exitsOfOrder(raw: Dict): (Dict | undefined)[] {
    // In this spelling exits have no mark but their place, so a lone one could be either.
    const unnamed = this.safeRecords(this.safeRecords(raw, 'childOrders')[0], 'childOrders');
    // With two or more exits, the first is taken as the stop loss and the second as the take
    // profit.
    if (unnamed.length > 1) return unnamed;
    const children = this.safeRecords(raw, 'child_orders');
    // Searches the direct children before the grandchildren, so an exit on the upper level wins. A
    // kind that is not found stays undefined, and its price with it.
    const exits = [...children, ...children.flatMap((child) => this.safeRecords(child, 'child_orders'))];
    return ['STOP_LOSS', 'TAKE_PROFIT'].map((kind) => exits.find(({ algo_type }) => algo_type === kind));
  }

  /** The answer to a new order may tell no more than whether it was taken. */
  private statusWordOf(raw: Dict): Str {
    // A refusal is dealt with first, before any status word. Otherwise the status in the record is
    // used, and a bare success counts as `NEW`.
    if (raw.success === false) return this.statusOfRefusal(raw);
    return (
      this.safeStringN(raw, ['status', 'algo_status', 'algoStatus']) ?? (isSuccess(raw) ? 'NEW' : undefined)
    );
  }

  /**
   * Ignores case, and passes on words other than `post_only` in lower case.
   */
  parseOrderType(type: Str): Str {
    return this.translate({ post_only: 'limit' }, type?.toLowerCase());
  }
}
