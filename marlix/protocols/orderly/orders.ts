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
    const response = this.isAlgoOrder(params)
      ? await this.v1PrivatePostAlgoOrder(request)
      : await this.v1PrivatePostOrder(request);
    const order = this.parseOrder(placedOrderOf(response, idKeys), this.market(symbol));
    return { ...this.requireOrderId(order), type };
  }

  override async createOrders(orders: OrderRequest[], params: Dict = {}) {
    await this.loadMarkets();
    if (orders.some((order) => this.isAlgoOrder(order.params))) {
      throw new NotSupported(`${this.id} createOrders() only support non-stop order`);
    }
    const response = await this.v1PrivatePostBatchOrder({
      orders: orders.map(({ symbol, type, side, amount, price, params: own }) =>
        this.createOrderRequest(symbol, type, side, amount!, price, own),
      ),
      ...this.refuseUnreadParameters('createOrders', params),
    });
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
    this.requireOrderProof(isSuccess(response), 'editOrder');
    const order = this.parseOrder(placedOrderOf(response, idKeys), this.market(symbol));
    return {
      ...order,
      id: order.id ?? request.order_id,
      clientOrderId: order.clientOrderId ?? request.client_order_id,
    };
  }

  override parseOrder(raw: Dict, market?: Market): Order {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market);
    const type = this.safeStringLower2(raw, 'order_type', 'type');
    const feeCost = this.safeString2(raw, 'total_fee', 'totalFee');
    // Exits have no mark but their place, so a lone one could be either.
    const exits = this.safeRecords(this.safeRecords(raw, 'childOrders')[0], 'childOrders');
    const [stopLoss, takeProfit] = exits.length > 1 ? exits : [];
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
        triggerPrice: this.safeNumber(raw, 'triggerPrice'),
        stopLossPrice: this.safeNumber(stopLoss, 'triggerPrice'),
        takeProfitPrice: this.safeNumber(takeProfit, 'triggerPrice'),
        average: this.safeString2(raw, 'average_executed_price', 'averageExecutedPrice'),
        amount: this.safeString2(raw, 'order_quantity', 'quantity'),
        cost: this.safeString2(raw, 'order_amount', 'amount'),
        filled: this.omitZero(this.safeString2(raw, 'executed', 'totalExecutedQuantity')),
        trades: this.safeRecords(raw, 'Transactions'),
        fee: feeCost && { cost: feeCost, currency: this.safeString2(raw, 'fee_asset', 'feeAsset') },
        info: raw,
      },
      own,
    );
  }

  /** The answer to a new order may tell no more than whether it was taken. */
  private statusWordOf(raw: Dict): Str {
    if (raw.success === false) return 'REJECTED';
    return this.safeString2(raw, 'status', 'algoStatus') ?? (isSuccess(raw) ? 'NEW' : undefined);
  }

  parseOrderType(type: Str): Str {
    return this.translate({ post_only: 'limit' }, type?.toLowerCase());
  }
}
