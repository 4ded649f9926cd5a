import type { Dict, Market, Num, Order, OrderSide, OrderType, Str } from '../../base/records.ts';
import { WhitebitOrderRequests } from './orderRequests.ts';

const orderTypes = {
  'stop market': 'market',
  'stop limit': 'limit',
  'stock market': 'market',
  'margin limit': 'limit',
  'margin market': 'market',
};

const orderStatuses = {
  OPEN: 'open',
  PARTIALLY_FILLED: 'open',
  FILLED: 'closed',
  MAINTENANCE: 'canceled',
};

/** Places and changes orders, and reads what the exchange tells of them. */
export class WhitebitOrders extends WhitebitOrderRequests {
  /**
   * With the `marginMode` "cross" a spot order trades on margin. A spot market buy with a trigger needs a `cost`. On
   * margin and on swaps, `stopLoss` and `takeProfit` are plain prices.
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
    const [method, request] = this.createOrderRequest(symbol, type, side, amount, price, params);
    const response = await this[method](request);
    return this.requireOrderId(this.parseOrder(this.recordOf(response), this.market(symbol)));
  }

  /** Only a purchase can be sized by its cost. */
  override async createMarketOrderWithCost(symbol: string, side: OrderSide, cost: number, params: Dict = {}) {
    this.checkRequiredArgument('createMarketOrderWithCost', cost, 'cost');
    return this.createOrder(symbol, 'market', side, 0, undefined, { cost, ...params });
  }

  override async createMarketBuyOrderWithCost(symbol: string, cost: number, params: Dict = {}) {
    return this.createMarketOrderWithCost(symbol, 'buy', cost, params);
  }

  /** A market buy is resized by the parameter `total`: the sum to spend, in the quote currency. */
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
    const response = await this.v4PrivatePostOrderModify(request);
    return this.requireOrderId(this.parseOrder(this.recordOf(response), this.market(symbol)), 'editOrder');
  }

  parseOrderType(type: Str): Str {
    return this.translate(orderTypes, type);
  }

  /** There are many words for a cancel, such as "AUTO_CANCELED_LIQUIDATION". */
  parseOrderStatus(status: Str): Str {
    return status?.includes('CANCELED') ? 'canceled' : this.translate(orderStatuses, status);
  }

  protected parseOrderFee(raw: Dict, costKey: string, market: Market) {
    const cost = this.safeText(raw, costKey);
    const currency = this.safeCurrencyCode(this.safeText(raw, 'feeAsset')) ?? market.quote;
    return cost && { cost, currency };
  }

  override parseOrder(raw: Dict, market?: Market): Order {
    const own = this.safeMarket(this.safeString(raw, 'market'), market, '_');
    const type = this.parseOrderType(this.safeString(raw, 'type'));
    // The `amount` of these purchases is money, but on swaps it is coins.
    const isByCost = !own.swap && raw.side === 'buy' && (raw.type === 'market' || raw.type === 'stop market');
    return this.safeOrder(
      {
        id: this.safeString2(raw, 'orderId', 'id'),
        clientOrderId: this.safeString(raw, 'clientOrderId'),
        timestamp: this.safeTimestamp2(raw, 'ctime', 'timestamp'),
        lastTradeTimestamp: this.safeTimestamp(raw, 'ftime'),
        symbol: own.symbol,
        type,
        side: this.safeString(raw, 'side'),
        status: this.parseOrderStatus(this.safeString(raw, 'status')),
        price: this.safeString(raw, 'price'),
        triggerPrice: this.safeString(raw, 'activation_price'),
        amount: this.safeString(raw, isByCost ? 'dealStock' : 'amount'),
        filled: this.safeString(raw, 'dealStock'),
        remaining: type === 'market' ? undefined : this.safeString(raw, 'left'),
        cost: this.safeString(raw, 'dealMoney'),
        fee: this.parseOrderFee(raw, 'dealFee', own),
        info: raw,
      },
      own,
    );
  }
}
