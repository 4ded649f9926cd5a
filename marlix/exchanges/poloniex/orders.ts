/*
 * Sends new and changed orders and turns the exchange's answers into order records. createOrder()
 * and editOrder() load the markets, let the inherited orderRequest() build the request, and pick a
 * smart order path for spot when that request has a `stopPrice`. Their answers go to parseOrder(),
 * which reads the field names of spot, contract and trigger orders alike. The two tables translate
 * the exchange's states and types for it.
 */
import { NotSupported } from '../../base/errors.ts';
import type { Dict, Market, Num, Order, OrderSide, OrderType, Str } from '../../base/records.ts';
import { PoloniexOrderRequests } from './orderRequests.ts';

/**
 * TRIGGERED is absent, because parseOrder() then takes the state of the order that the trigger
 * placed. An order waiting for its cancellation still counts as open, and one cancelled after a
 * partial fill counts as canceled.
 */
const orderStatuses = {
  NEW: 'open',
  PARTIALLY_FILLED: 'open',
  FILLED: 'closed',
  PENDING_CANCEL: 'open',
  PARTIALLY_CANCELED: 'canceled',
  CANCELED: 'canceled',
  FAILED: 'canceled',
};

/**
 * Stop types are named by what they place once triggered: STOP a market order, STOP_LIMIT a limit
 * order. LIMIT_MAKER becomes a plain "limit", and parseOrder() keeps the difference in `postOnly`.
 */
const orderTypes = {
  MARKET: 'market',
  LIMIT: 'limit',
  LIMIT_MAKER: 'limit',
  STOP: 'market',
  STOP_LIMIT: 'limit',
  'STOP-LIMIT': 'limit',
  'STOP-MARKET': 'market',
};

/** Places and changes orders, and reads what the exchange tells of them. Trigger orders are its "smart orders". */
export class PoloniexOrders extends PoloniexOrderRequests {
  /**
   * Only spot orders can have a trigger. A `hedged` order on a contract needs `marginMode` and `posSide`; with
   * `marginMode` alone, `posSide` is "BOTH".
   */
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    // Has to come first, because market() and orderRequest() below look the symbol up without
    // waiting for a load.
    await this.loadMarkets();
    const market = this.market(symbol);
    if (type === 'limit') this.checkRequiredArgument('createOrder', price, 'price');
    const named = { symbol: market.id, side: side.toUpperCase() };
    const [request, query] = this.orderRequest(symbol, type, side, amount, named, price, params);
    // This choice matters to spot alone: for a contract with a trigger, orderRequest() has already
    // thrown.
    const ofSpot = request.stopPrice === undefined ? 'privatePostOrders' : 'privatePostSmartorders';
    // A contract answer wraps the order in `data`, while a spot answer is read as the order
    // itself.
    const raw = market.contract
      ? (await this.swapPrivatePostV3TradeOrder({ ...request, ...query })).data
      : await this[ofSpot]({ ...request, ...query });
    return this.requireOrderId(this.parseOrder(this.recordOf(raw), market));
  }

  override async createMarketBuyOrderWithCost(
    symbol: string,
    cost: number,
    params: Dict = {},
  ): Promise<Order> {
    this.checkRequiredArgument('createMarketBuyOrderWithCost', cost, 'cost');
    return this.createSpotOrderWithCost(symbol, 'buy', cost, params);
  }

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
    if (!market.spot) {
      throw new NotSupported(
        `${this.id} editOrder() does not support ${market.type} orders, only spot orders are accepted`,
      );
    }
    this.checkRequiredArgument('editOrder', type, 'type');
    const [request, query] = this.orderRequest(symbol, type, side, amount, { id }, price, params);
    // The path follows from the trigger price in this call and not from the order being changed,
    // so `params` must give a trigger price to reach a smart order.
    const method = request.stopPrice === undefined ? 'privatePutOrdersId' : 'privatePutSmartordersId';
    const response = await this[method]({ ...request, ...query });
    // `side` and `type` come from the arguments and are spread last, so they win over values in
    // the answer.
    return this.requireOrderId(
      this.parseOrder({ ...this.recordOf(response), side, type }, market),
      'editOrder',
    );
  }

  parseOrderStatus(state: Str): Str {
    return this.translate(orderStatuses, state);
  }

  parseOrderType(type: Str): Str {
    return this.translate(orderTypes, type);
  }

  override parseOrder(raw: Dict, market?: Market): Order {
    const marketId = this.safeString(raw, 'symbol');
    const own = this.safeMarket(marketId, market, '_');
    const type = this.safeString(raw, 'type');
    // If the state is TRIGGERED and the placed order is FILLED, the status becomes "closed", and
    // the average price and filled amount come from the placed order too. Price and amount are
    // still read from the trigger order.
    const state = this.safeString(raw, 'state');
    // Of a trigger order that has gone out, only the order that it placed tells what has become of it.
    const outcome = state === 'TRIGGERED' ? this.recordOf(raw.triggeredOrder) : raw;
    const feeCurrencyId = this.safeString2(raw, 'tokenFeeCurrency', 'feeCcy');
    // Without a fee currency there is no fee amount either, and the order then carries no fee
    // record.
    const fee = feeCurrencyId && this.safeString2(raw, 'tokenFee', 'feeAmt');
    // The trades come either as a list or as a record of lists by market id, such as { BTC_USDT:
    // [...] }. The second form is tried when the first gives nothing.
    const trades =
      this.safeList(raw, 'resultingTrades') ?? this.safeList(raw.resultingTrades, own.id ?? marketId);
    return this.safeOrder(
      {
        id: this.safeStringN(raw, ['orderNumber', 'id', 'orderId', 'ordId']),
        clientOrderId: this.safeString2(raw, 'clientOrderId', 'clOrdId'),
        timestamp: this.safeIntegerN(raw, ['timestamp', 'createTime', 'cTime']) ?? this.parse8601(raw.date),
        lastTradeTimestamp: this.safeInteger(raw, 'updateTime'),
        symbol: own.symbol,
        type: this.parseOrderType(type),
        side: this.safeStringLower(raw, 'side'),
        status: this.parseOrderStatus(this.safeString(outcome, 'state')),
        timeInForce: this.safeString(raw, 'timeInForce'),
        postOnly: type === 'LIMIT_MAKER',
        reduceOnly: this.safeBool(raw, 'reduceOnly'),
        price: this.safeStringN(raw, ['price', 'rate', 'px']),
        triggerPrice: this.safeString2(raw, 'triggerPrice', 'stopPrice'),
        average: this.safeString2(outcome, 'avgPrice', 'avgPx'),
        amount: this.safeString2(raw, 'quantity', 'sz'),
        filled: this.safeString2(outcome, 'filledQuantity', 'execQty'),
        cost: this.safeString(raw, 'execAmt'),
        fee: fee && {
          rate: this.safeString(raw, 'fee'),
          cost: fee,
          currency: this.safeCurrencyCode(feeCurrencyId),
        },
        trades,
        marginMode: this.safeStringLower(raw, 'mgnMode'),
        leverage: this.safeInteger(raw, 'lever'),
        hedged: raw.posSide !== 'BOTH',
        info: raw,
      },
      own,
    );
  }

  /** Adds open orders of the older form, whose `type` is their side, to the list. */
  parseOpenOrders(orders: Dict[], market: Market | undefined, result: Order[]): Order[] {
    // Each record is copied and then overridden, so `raw.type` still has its old meaning: a `type`
    // of "buy" becomes the side, and the copy's type becomes "limit". The orders are appended to
    // the caller's own `result`, whose earlier entries stay.
    for (const raw of this.recordsOf(orders)) {
      result.push(
        this.parseOrder({ ...raw, status: 'open', type: 'limit', side: raw.type, price: raw.rate }, market),
      );
    }
    return result;
  }
}
