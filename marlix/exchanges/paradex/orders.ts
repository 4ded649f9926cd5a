/*
 * Places and edits orders and translates the exchange's records of them into the common form. A
 * new order runs through three steps: the inherited builder makes the request, the inherited
 * signer adds the signature, and parseOrder reads the answer. The markets must be loaded before
 * the first step, as building a request looks up its market. An edit takes the same path, but
 * strips the fields that it cannot send before signing. parseOrder also serves the cancels and
 * queries of the subclass.
 */
import { ArgumentsRequired } from '../../base/errors.ts';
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
import { ParadexOrderRequests } from './orderRequests.ts';

/**
 * A trigger order that still waits for its price counts as open.
 */
const orderStatuses = { NEW: 'open', UNTRIGGERED: 'open', OPEN: 'open', CLOSED: 'closed' };
const orderTypes = { LIMIT: 'limit', STOP_LIMIT: 'limit', MARKET: 'market', STOP_MARKET: 'market' };
/**
 * The exchange keeps post-only and time in force in one field, its instruction, so POST_ONLY also
 * comes back as a time in force. An instruction not listed here has no counterpart.
 */
const timesInForce = { IOC: 'IOC', GTC: 'GTC', POST_ONLY: 'PO' };
/** An order that ends for any other reason was canceled. */
const refusals = ['NOT_ENOUGH_MARGIN', 'ORDER_EXCEEDS_POSITION_LIMIT'];

/** Places and changes orders, and reads what the exchange tells of them. */
export class ParadexOrders extends ParadexOrderRequests {
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    await this.logInAndLoadMarkets();
    const request = this.createOrderRequest(symbol, type, side, amount, price, params);
    const response = await this.privatePostOrders(await this.signOrderRequest(request));
    return this.requireOrderId(this.parseOrder(this.recordOf(response), this.market(symbol)));
  }

  override async createOrders(orders: OrderRequest[], params: Dict = {}) {
    await this.logInAndLoadMarkets();
    // The parameters of a single order win over the shared ones: with timeInForce "IOC" for all
    // and "PO" in one order, that one gets "PO". All requests are built before the first is signed
    // or sent, so one invalid order stops the whole batch.
    const requests = orders.map(({ symbol, type, side, amount, price, params: own }) =>
      this.createOrderRequest(symbol, type, side, amount, price, { ...params, ...own }),
    );
    // The signatures are made side by side, yet Promise.all keeps them in the order of the
    // requests.
    const response = await this.privatePostOrdersBatch(
      await Promise.all(requests.map((request) => this.signOrderRequest(request))),
    );
    // Where an order was taken, its place among the errors may hold a null.
    const refused = this.itemsOf(this.safeList(response, 'errors')).map((raw) => this.rejectedOrder(raw));
    // Accepted orders come first and refused ones after them, so a position in the result need not
    // match the position in the caller's list. Match them by client id instead.
    return this.requireOrderIds([...this.parseOrders(this.safeRecords(response, 'orders')), ...refused]);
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
    // These checks stand before the login, so a call that lacks an argument fails without any
    // request.
    if (!id) throw new ArgumentsRequired(`${this.id} editOrder() requires an id argument`);
    if (amount === undefined)
      throw new ArgumentsRequired(`${this.id} editOrder() requires an amount argument`);
    // The price is required whatever the type, unlike in createOrder, where a market order goes
    // without.
    this.checkRequiredArgument('editOrder', price, 'price');
    this.checkRequiredArgument('editOrder', type, 'type');
    this.checkRequiredArgument('editOrder', side, 'side', ['buy', 'sell']);
    // An edit has no fields for these.
    this.refuseUnreadParameters('editOrder', {
      timeInForce: params.timeInForce,
      postOnly: params.postOnly ?? params.post_only,
      reduceOnly: params.reduceOnly ?? params.reduce_only,
    });
    await this.logInAndLoadMarkets();
    const order = this.createOrderRequest(symbol, type, side, amount, price, params);
    // The id is needed twice: order_id fills the path of the request, and id is the member that
    // signOrderRequest adds to the signed message of an edit. The dropped fields are none of the
    // signed ones.
    const request = { ...this.omit(order, 'instruction', 'client_id', 'flags'), order_id: id, id };
    const response = await this.privatePutOrdersOrderId(await this.signOrderRequest(request, true));
    return this.requireOrderId(this.parseOrder(this.recordOf(response), this.market(symbol)), 'editOrder');
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  parseOrderType(type: Str): Str {
    return this.translate(orderTypes, type);
  }

  parseTimeInForce(instruction: Str): Str {
    return this.safeString(timesInForce, instruction ?? '');
  }

  override parseOrder(raw: Dict, market?: Market): Order {
    const own = this.safeMarket(this.safeString(raw, 'market'), market);
    // The reason goes before the status, because CLOSED alone does not tell how an order ended.
    // CLOSED with NOT_ENOUGH_MARGIN reads "rejected", with another reason "canceled", and without
    // a reason "closed".
    const reason = this.safeText(raw, 'cancel_reason');
    const ending = reason && (refusals.includes(reason) ? 'rejected' : 'canceled');
    // An order without the REDUCE_ONLY flag gets reduceOnly undefined, not false. Prices and sizes
    // are passed on as texts, which keeps their digits exact up to safeOrder.
    return this.safeOrder(
      {
        id: this.safeString(raw, 'id'),
        clientOrderId: this.omitZero(this.safeString(raw, 'client_id')),
        timestamp: this.safeInteger(raw, 'created_at'),
        lastUpdateTimestamp: this.safeInteger(raw, 'last_updated_at'),
        status: ending ?? this.parseOrderStatus(this.safeString(raw, 'status')),
        symbol: own.symbol,
        type: this.parseOrderType(this.safeString(raw, 'type')),
        timeInForce: this.parseTimeInForce(this.safeString(raw, 'instruction')),
        reduceOnly: this.safeList(raw, 'flags', []).includes('REDUCE_ONLY') || undefined,
        side: this.safeStringLower(raw, 'side'),
        price: this.safeString(raw, 'price'),
        triggerPrice: this.safeString(raw, 'trigger_price'),
        average: this.safeString(raw, 'avg_fill_price'),
        amount: this.safeString(raw, 'size'),
        remaining: this.omitZero(this.safeString(raw, 'remaining_size')),
        fee: { cost: undefined, currency: undefined },
        info: raw,
      },
      own,
    );
  }
}
