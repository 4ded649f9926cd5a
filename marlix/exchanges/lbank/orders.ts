/*
 * Turns an order into the exchange's request, and the exchange's orders into the base library's
 * records. The exchange packs side, order type and time in force into one text such as "buy_ioc":
 * createOrderRequest puts it together with the help of kindOfOrder, and parseOrder takes it apart.
 * The first relies on kindsByTimeInForce and the second on its inversion, so a new kind is added
 * in one place. createOrder loads the markets, builds and sends the request, and returns an order
 * that holds little more than its id.
 */
import { InvalidOrder, NotSupported } from '../../base/errors.ts';
import type { Dict, Market, Num, Order, OrderSide, OrderType, Str } from '../../base/records.ts';
import { invertFlatStringDictionary } from '../../base/support/index.ts';
import { LbankOrderQueries } from './orderQueries.ts';

/**
 * The first is used unless the parameters choose the other.
 */
const creationMethods = ['spotPrivatePostSupplementCreateOrder', 'spotPrivatePostCreateOrder'] as const;

/** 4 is being cancelled. */
const orderStatuses = { '-1': 'canceled', 0: 'open', 1: 'open', 2: 'closed', 3: 'canceled', 4: 'open' };

/** An order's type is its side, followed by one of these or by "market". */
const kindsByTimeInForce = { IOC: 'ioc', FOK: 'fok', PO: 'maker' };
/**
 * Maps back from 'ioc' to 'IOC' and from 'maker' to 'PO'.
 */
const timesInForceByKind = invertFlatStringDictionary(kindsByTimeInForce);

/** Places orders, and reads what the exchange tells of them. */
export class LbankOrders extends LbankOrderQueries {
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Promise<Order> {
    // Must come before createOrderRequest, which is synchronous and expects the market to be
    // there.
    await this.loadMarkets();
    const choice = { otherwise: creationMethods[0] };
    const [method, query] = this.handleMethodAndParams(params, 'createOrder', creationMethods, choice);
    const response = await this[method](this.createOrderRequest(symbol, type, side, amount, price, query));
    const market = this.market(symbol);
    // Only the id is read from the reply. Price, amount and status are not copied from the
    // arguments.
    const order = {
      id: this.safeString(response.data, 'order_id'),
      symbol: market.symbol,
      info: response.data,
    };
    return this.requireOrderId(this.safeOrder(order, market));
  }

  override async createMarketBuyOrderWithCost(symbol: string, cost: number, params: Dict = {}) {
    return this.createSpotOrderWithCost(symbol, 'buy', cost, params);
  }

  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const market = this.market(symbol);
    if (!market.spot) throw new NotSupported(`${this.id} createOrder() supports spot orders only`);
    if (type === 'limit') this.checkRequiredArgument('createOrder', price, 'price');
    // The parameters pass through a chain of helpers, each returning them without what it has
    // used. What is left in `rest` at the end was read by none of them, and goes to
    // refuseUnreadParameters. A new option must therefore be taken out along this chain.
    const [kind, afterKind] = this.kindOfOrder(type, params);
    const [clientOrderId, afterId] = this.handleParamString2(afterKind, 'custom_id', 'clientOrderId');
    const [cost, rest] =
      type === 'market' && side === 'buy' ? this.marketBuyCost(amount, price, afterId) : [undefined, afterId];
    // A limit buy with IOC becomes "buy_ioc" with price and amount. A market buy becomes
    // "buy_market" with the cost as price and no amount, and a market sell becomes "sell_market"
    // with its amount.
    return {
      symbol: market.id,
      type: kind ? `${side}_${kind}` : side,
      // A market buy names the sum to spend as its price.
      price: type === 'market' ? this.costToPrecision(symbol, cost) : this.priceToPrecision(symbol, price),
      amount: cost === undefined ? this.amountToPrecision(symbol, amount) : undefined,
      custom_id: clientOrderId,
      ...this.refuseUnreadParameters('createOrder', rest),
    };
  }

  private kindOfOrder(type: OrderType, params: Dict): [kind: Str, params: Dict] {
    const [postOnly, rest] = this.handlePostOnly(false, false, params);
    // Post-only takes precedence over a time in force. A value without an entry, such as GTC,
    // gives undefined, which means a plain order.
    const kind = this.safeString(
      kindsByTimeInForce,
      postOnly ? 'PO' : this.safeStringUpper(rest, 'timeInForce', ''),
    );
    // IOC and FOK are now part of the kind, so the parameter is removed. One that gave no kind
    // stays and goes on to refuseUnreadParameters.
    if (type !== 'market') return [kind, kind && !postOnly ? this.omit(rest, 'timeInForce') : rest];
    if (kind === undefined) return ['market', rest];
    throw new InvalidOrder(
      `${this.id} createOrder () does not allow market FOK, IOC, or postOnly orders. Only limit IOC, FOK, and postOnly orders are allowed`,
    );
  }

  override parseOrder(raw: Dict, market?: Market): Order {
    // The given market serves when the record names no symbol.
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market);
    const ownType = this.safeString2(raw, 'type', 'tradeType');
    // "sell_ioc" gives a limit sell with IOC, "buy_maker" a post-only limit buy with 'PO', and
    // plain "buy" a limit buy without a time in force. A record without a type has no side and
    // counts as limit.
    const [side, kind = ''] = ownType?.split('_') ?? [];
    // The price of a market buy is the sum to spend, and it has no amount.
    const size = { price: this.safeString(raw, 'price'), amount: this.safeString2(raw, 'origQty', 'amount') };
    // For "buy_market" the spread of false adds nothing, so price and amount are absent and
    // safeOrder gets only the cost and the filled amount.
    return this.safeOrder(
      {
        id: this.safeString2(raw, 'orderId', 'order_id'),
        clientOrderId: this.safeString2(raw, 'clientOrderId', 'custom_id'),
        timestamp: this.safeInteger2(raw, 'time', 'create_time'),
        status: this.parseOrderStatus(this.safeString(raw, 'status')),
        symbol: own.symbol,
        type: kind === 'market' ? 'market' : 'limit',
        timeInForce: this.safeString(timesInForceByKind, kind),
        postOnly: kind === 'maker',
        side,
        ...(ownType !== 'buy_market' && size),
        cost: this.safeString(raw, 'cummulativeQuoteQty'),
        filled: this.safeString2(raw, 'executedQty', 'deal_amount'),
        info: raw,
      },
      own,
    );
  }

  parseOrderStatus(status: Str): Str {
    // The status arrives as text, which matches the numeric keys of the table because property
    // names are text as well.
    return this.translate(orderStatuses, status);
  }
}
