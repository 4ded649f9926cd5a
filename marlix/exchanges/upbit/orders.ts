import { Precise } from '../../base/precise.ts';
import type { Dict, Int, Market, Num, Order, OrderSide, OrderType, Str } from '../../base/records.ts';
import { UpbitOrderRequests } from './orderRequests.ts';
import { sides } from './tables.ts';

const orderStatuses = { wait: 'open', done: 'closed', cancel: 'canceled', watch: 'open' };

/** Places, replaces, cancels and reads orders. */
export class UpbitOrders extends UpbitOrderRequests {
  /**
   * `amount` is in the base currency. A market buy spends amount times `price`, or the parameter `cost`. Further
   * parameters: `timeInForce`, `postOnly`, `selfTradePrevention`, `clientOrderId`, `test`, and `ordType: 'best'`, which
   * needs "IOC" or "FOK".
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
    const [isTest, query] = this.handleParamBool(params, 'test');
    const request = this.createOrderRequest(symbol, type, side, amount, price, query);
    if (isTest) return this.parseOrder(await this.privatePostOrdersTest(request));
    return this.requireOrderId(this.parseOrder(await this.privatePostOrders(request)));
  }

  /**
   * Cancels the order and places a new one in one request. The parameter `clientOrderId` may name the old one;
   * `newClientOrderId`, `newTimeInForce` and `newOrdType` are those of the new one.
   */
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
    const response = await this.privatePostOrdersCancelAndNew(request);
    // All else in the answer tells of the old order.
    const order = this.parseOrder({
      uuid: response.new_order_uuid,
      identifier: response.new_order_identifier,
      side: response.side,
      market: response.market,
    });
    return this.requireOrderId(order, 'editOrder');
  }

  /** The parameter `identifier`, the caller's own id of the order, may stand for the id. */
  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.privateDeleteOrder({ uuid: id === '' ? undefined : id, ...params });
    // Some of its sites answer with a list.
    return this.requireOrderId(this.parseOrder(this.recordOf(response)), 'cancelOrder');
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const { clientOrderId, ...query } = params;
    const name = id ? { uuid: id } : { identifier: clientOrderId };
    return this.parseFoundOrder(await this.privateGetOrder({ ...name, ...query }));
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const response = await this.privateGetOrdersOpen({ market: market?.id, limit, ...params });
    return this.parseOrders(response, market, since, limit);
  }

  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const [done, ended] = await Promise.all([
      this.fetchEndedOrders('done', symbol, since, limit, params),
      this.fetchEndedOrders('cancel', symbol, since, limit, params),
    ]);
    return this.joinLists([done, ended.filter(({ status }) => status === 'closed')], since, limit);
  }

  override async fetchCanceledOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const ended = await this.fetchEndedOrders('cancel', symbol, since, limit, params);
    return ended.filter(({ status }) => status !== 'closed');
  }

  private async fetchEndedOrders(state: string, symbol: Str, since: Int, limit: Int, params: Dict) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const terms = { state, market: market?.id, start_time: since, limit };
    const [request, query] = this.handleUntilOption('end_time', terms, params);
    return this.parseOrders(
      await this.privateGetOrdersClosed({ ...request, ...query }),
      market,
      since,
      limit,
    );
  }

  /** A market buy that leaves a few won over ends as cancelled, though it is done. */
  protected stateOf(raw: Dict, ownType: Str): Str {
    const state = this.safeString(raw, 'state');
    const hasBought = ownType === 'price' && Precise.stringGt(this.safeString(raw, 'executed_volume'), '0');
    return state === 'cancel' && hasBought ? 'done' : state;
  }

  parseOrderStatus(state: Str): Str {
    return this.translate(orderStatuses, state);
  }

  parseTimeInForce(timeInForce: Str): Str {
    const text = timeInForce?.toUpperCase();
    return text === 'POST_ONLY' ? 'PO' : text;
  }

  override parseOrder(raw: Dict, market?: Market): Order {
    const own = this.safeMarket(this.safeString(raw, 'market'), market, '-');
    const id = this.safeString(raw, 'uuid');
    const side = this.safeString(sides, this.safeString(raw, 'side', ''));
    const ownType = this.safeText(raw, 'ord_type');
    const type = ownType === 'price' ? 'market' : ownType;
    const trades = this.parseTrades(this.safeList(raw, 'trades'), own, undefined, undefined, {
      order: id,
      type,
    });
    // The price of such a purchase is what it may spend, not what it has.
    const isByCost = ownType === 'price' || (ownType === 'best' && side === 'buy');
    const price = this.safeString(raw, 'price');
    const fee = this.safeText(raw, 'paid_fee');
    return this.safeOrder(
      {
        id,
        clientOrderId: this.safeString(raw, 'identifier'),
        timestamp: this.parse8601(raw.created_at),
        status: this.parseOrderStatus(this.stateOf(raw, ownType)),
        symbol: own.symbol,
        type,
        timeInForce: this.parseTimeInForce(this.safeText(raw, 'time_in_force')),
        side,
        price: isByCost ? undefined : price,
        cost: this.safeString(raw, 'executed_funds', isByCost && !trades.length ? price : undefined),
        amount: this.safeString(raw, 'volume'),
        filled: this.safeString(raw, 'executed_volume'),
        remaining: this.safeString(raw, 'remaining_volume'),
        fee: fee && { cost: fee, currency: own.quote },
        trades,
        info: raw,
      },
      own,
    );
  }
}
