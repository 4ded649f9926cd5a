/*
 * Places orders and translates the order records of the exchange. `createOrder` loads the markets,
 * lets the kind of market choose the builder and the endpoint, and reads the answer with
 * `parseOrder`. The inherited queries use the same `parseOrder`, so it has to cope with records of
 * both spot and swap orders.
 */
import type { Dict, Market, Num, Order, OrderSide, OrderType, Str } from '../../base/records.ts';
import { orderTerms, reduceOnlyOf, sideOf } from '../../protocols/toobit/records.ts';
import { ToobitOrderRequests } from './orderRequests.ts';

/** The state of a stop that has placed its order. */
export const TRIGGERED = 'ORDER_FILLED';

/**
 * An order whose cancel is pending still counts as open; it becomes canceled only when the
 * exchange reports it so.
 */
const orderStatuses = {
  PENDING_NEW: 'open',
  NEW: 'open',
  ORDER_NEW: 'open',
  PARTIALLY_FILLED: 'open',
  FILLED: 'closed',
  [TRIGGERED]: 'closed',
  PENDING_CANCEL: 'open',
  CANCELED: 'canceled',
  ORDER_CANCELED: 'canceled',
  REJECTED: 'canceled',
  ORDER_REJECTED: 'rejected',
  ORDER_FAILED: 'rejected',
};

const orderTypes = { MARKET: 'market', LIMIT: 'limit', LIMIT_MAKER: 'limit' };

/** Places orders, and reads what the exchange tells of them. */
export class ToobitOrders extends ToobitOrderRequests {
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
    // One tuple serves both builders, so their parameters must stay in the same order.
    const order = [symbol, type, side, amount, price, params] as const;
    const response = market.spot
      ? await this.privatePostApiV1SpotOrder(this.createOrderRequest(...order))
      : await this.privatePostApiV1FuturesOrder(this.createContractOrderRequest(...order));
    return this.requireOrderId(this.parseOrder(response, market));
  }

  /**
   * Builds the request just for the errors this may throw; the result is dropped and no order is
   * sent.
   */
  protected override async checkNewOrder(...order: Parameters<ToobitOrders['createOrder']>) {
    await this.loadMarkets();
    if (this.market(order[0]).spot) this.createOrderRequest(...order);
    else this.createContractOrderRequest(...order);
  }

  override parseOrder(raw: Dict, market?: Market): Order {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market);
    const type = this.safeString(raw, 'type');
    const timeInForce = this.safeText(raw, 'timeInForce');
    // The type STOP does not tell what is placed on the trigger, but the price does: "95" means a
    // limit order, while "0" or no price means a market order.
    const typeOnceTriggered = this.omitZero(this.safeText(raw, 'price')) ? 'limit' : 'market';
    const order = this.safeOrder(
      {
        ...orderTerms(this, raw, own),
        status: this.parseOrderStatus(this.safeString(raw, 'status')),
        type: type === 'STOP' ? typeOnceTriggered : this.parseOrderType(type),
        // Spot orders are post-only by their type, swap orders by their time in force.
        postOnly: type === 'LIMIT_MAKER' || timeInForce === 'LIMIT_MAKER',
        timeInForce,
        side: sideOf(this.safeString(raw, 'side')),
        reduceOnly: reduceOnlyOf(this.safeString(raw, 'side')),
        cost: this.omitZero(this.safeString(raw, 'cumulativeQuoteQty')),
      },
      own,
    );
    // This looks at the raw status, because the translated one is "closed" for FILLED as well, and
    // an ordinary filled order must keep its fill.
    return raw.status === TRIGGERED ? this.withoutFill(order, this.safeString(raw, 'executedQty')) : order;
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  parseOrderType(type: Str): Str {
    return this.translate(orderTypes, type);
  }
}
