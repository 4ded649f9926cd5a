import type { Dict, Market, Num, Order, OrderSide, OrderType, Str } from '../../base/records.ts';
import { DeriveOrderRequests, timesInForce } from './orderRequests.ts';
import { COIN } from './tables.ts';

const orderStatuses = { untriggered: 'open', filled: 'closed', cancelled: 'canceled' };
const sidesByIsBid = { true: 'buy', false: 'sell' };

/** Places and replaces orders, and reads what the exchange tells of them. */
export class DeriveOrders extends DeriveOrderRequests {
  /**
   * Every order signs a `price`, at the market the worst that it may get, and the parameter or option `max_fee`.
   * `stopLossPrice` or `takeProfitPrice` makes it wait for that price: the mark price, or what `triggerPriceType` names
   * ("index"). `test` has it checked instead of placed.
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
    const [isTest, query] = this.handleParamBool(params, 'test');
    const request = this.createOrderRequest(symbol, type, side, amount, price, query);
    const response = await (isTest ? this.privatePostOrderDebug(request) : this.privatePostOrder(request));
    const raw = this.safeDict2(response.result, 'raw_data', 'order', {});
    const order = { ...this.parseOrder(raw, this.market(symbol)), type };
    return isTest ? order : this.requireOrderId(order);
  }

  /** Signs a whole new order in place of the old one. It needs the parameter or option `max_fee` too. */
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
    const request = this.editOrderRequest(id, symbol, type, side, amount, price, params);
    const { result } = await this.privatePostReplace(request);
    const refusal = this.safeDict(result, 'create_order_error');
    if (refusal) {
      const text = `${this.id} editOrder() has cancelled the old order, and the new one was refused: ${this.json(refusal)}`;
      this.throwMatchedException(text, { exact: this.safeString(refusal, 'code') }, null);
      throw this.refusalError(text);
    }
    const order = this.parseOrder(this.safeDict(result, 'order', {}), this.market(symbol));
    return this.requireOrderId(order, 'editOrder');
  }

  /** Reads an order as it stands, or the answer to a test, which holds it under `data`. */
  override parseOrder(raw: Dict, market?: Market): Order {
    const order = this.safeDict(raw, 'data', raw);
    const own = this.safeMarket(this.safeString(order, 'instrument_name'), market);
    const triggerType = this.safeText(order, 'trigger_type');
    const triggerPrice = triggerType && this.safeString(order, 'trigger_price');
    return this.safeOrder(
      {
        id: this.safeString(order, 'order_id'),
        clientOrderId: this.safeString(order, 'label'),
        timestamp: this.safeInteger2(raw, 'creation_timestamp', 'nonce'),
        lastUpdateTimestamp: this.safeInteger(raw, 'last_update_timestamp'),
        symbol: own.symbol,
        type: this.safeStringLower(order, 'order_type'),
        timeInForce: this.parseTimeInForce(this.safeString(order, 'time_in_force')),
        reduceOnly: this.safeBool(order, 'reduce_only'),
        side:
          this.safeText(order, 'direction') ??
          this.safeString(sidesByIsBid, this.safeString(order, 'is_bid', '')),
        price: this.safeString(order, 'limit_price'),
        triggerPrice,
        [triggerType === 'stoploss' ? 'stopLossPrice' : 'takeProfitPrice']: triggerPrice,
        average: this.safeString(order, 'average_price'),
        amount: this.safeString2(order, 'amount', 'desired_amount'),
        filled: this.safeString(order, 'filled_amount'),
        status: this.parseOrderStatus(this.safeString(order, 'order_status')),
        fee: { cost: this.safeString(order, 'order_fee'), currency: COIN },
        info: order,
      },
      own,
    );
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  parseTimeInForce(timeInForce: Str): Str {
    return this.safeString(timesInForce, timeInForce ?? '');
  }
}
