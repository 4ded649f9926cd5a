import { NotSupported } from '../../base/errors.ts';
import type { Dict, Market, Num, Order, OrderSide, OrderType, Str } from '../../base/records.ts';
import { DydxOrderRequests } from './orderRequests.ts';

const orderStatuses = {
  UNTRIGGERED: 'open',
  OPEN: 'open',
  BEST_EFFORT_OPENED: 'open',
  FILLED: 'closed',
  CANCELED: 'canceled',
  BEST_EFFORT_CANCELED: 'canceling',
};

const orderTypes = {
  STOP_LIMIT: 'LIMIT',
  TAKE_PROFIT_LIMIT: 'LIMIT',
  STOP_MARKET: 'MARKET',
  TAKE_PROFIT_MARKET: 'MARKET',
  TRAILING_STOP: 'MARKET',
};

/** Places orders, and reads what the indexer tells of them. */
export class DydxOrders extends DydxOrderRequests {
  /**
   * A market order needs a `price` too: the worst that it accepts, beyond its trigger if it has one. With `triggerPrice`
   * goes `triggerDirection`. `clientOrderId` is a number of 32 bits; keep that of the result, for cancels know no other
   * id. Further parameters: `subAccountId`, and how long the order lasts, `goodTillBlock` (market and IOC orders) or
   * `goodTillBlockTimeInSeconds`.
   */
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const signer = await this.loadSigner();
    const query = { ...params, latestBlockHeight: await this.fetchLatestBlockHeight() };
    const [id, message] = this.createOrderRequest(symbol, type, side, amount, price, query);
    const response = await this.broadcast(signer, message);
    this.requireOrderProof(this.isAccepted(response), 'createOrder');
    return this.safeOrder({ id, clientOrderId: message.value.order.orderId.clientId, info: response.result });
  }

  /** Cancels go by the client id, the indexer by its own: nobody could tell whether the old order was filled. */
  override async editOrder(..._order: Parameters<DydxOrderRequests['editOrder']>): Promise<Order> {
    throw new NotSupported(`${this.id} editOrder() is not supported: cancel the order and place a new one`);
  }

  override parseOrder(raw: Dict, market?: Market): Order {
    const timestamp = this.parse8601(this.safeString(raw, 'updatedAt'));
    const order = this.safeOrder(
      {
        id: this.safeString(raw, 'id'),
        clientOrderId: this.safeString(raw, 'clientId'),
        timestamp,
        lastUpdateTimestamp: timestamp,
        symbol: this.safeSymbol(this.safeString(raw, 'ticker'), market),
        type: this.parseOrderType(this.safeString(raw, 'type')),
        timeInForce: this.safeStringUpper(raw, 'timeInForce'),
        postOnly: this.safeBool(raw, 'postOnly'),
        reduceOnly: this.safeBool(raw, 'reduceOnly'),
        side: this.safeStringLower(raw, 'side'),
        price: this.safeString(raw, 'price'),
        amount: this.safeString(raw, 'size'),
        filled: this.safeString(raw, 'totalFilled'),
        status: this.parseOrderStatus(this.safeStringUpper(raw, 'status')),
        info: raw,
      },
      market,
    );
    // The price is the worst that the order accepts, and nothing tells what it was filled at.
    return order.filled ? { ...order, cost: undefined } : order;
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  /** In upper case, unlike on other exchanges. */
  parseOrderType(type: Str): Str {
    return this.translate(orderTypes, type?.toUpperCase());
  }
}
