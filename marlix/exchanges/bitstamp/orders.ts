/*
 * Places, replaces, cancels and looks up orders, and picks own trades out of the account's
 * movements. Methods that send an order check their arguments before the request, then pass the
 * answer through parseOrder and requireOrderId, so an answer without an id does not pass for
 * success. An order can be named by the exchange's id or by a client id, which is taken out of
 * `params` under either spelling. movementsRequest and movementsOfTypes are shared with the funds
 * class, which reads deposits and the ledger from the same list.
 */
import { NotSupported, OrderNotFound } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Int, Market, Num, Order, OrderSide, OrderType, Str } from '../../base/records.ts';
import { BitstampBalance } from './balance.ts';

/**
 * The endpoint alone tells the exchange type and side, as neither is a field of the request. An
 * undefined entry makes createOrder refuse the order.
 */
const orderEndpoints = {
  limit: { buy: 'privatePostBuyPair', sell: 'privatePostSellPair' },
  market: { buy: 'privatePostBuyMarketPair', sell: 'privatePostSellMarketPair' },
  // A buy of this type would spend its amount in quote money.
  instant: { buy: undefined, sell: 'privatePostSellInstantPair' },
} as const;

/**
 * Keys are the exchange's own words and must match to the letter, spaces and capitals included.
 */
const orderStatuses = {
  'In Queue': 'open',
  Open: 'open',
  Finished: 'closed',
  Canceled: 'canceled',
  'Cancel pending': 'canceling',
  Expired: 'expired',
};

/** Movements can be asked for since a time that is not longer ago. */
const LONGEST_SPAN_MS = 30 * 86_400_000;

/** Places, changes, cancels and finds orders, and lists the own trades. */
export class BitstampOrders extends BitstampBalance {
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Promise<Order> {
    const endpoint =
      orderEndpoints[type.toLowerCase() as keyof typeof orderEndpoints][side as 'buy' | 'sell'];
    // Stops an instant buy before the markets are loaded or anything is sent.
    if (!endpoint) throw new NotSupported(`${this.id} createOrder() does not support ${type} ${side} orders`);
    await this.loadMarkets();
    const market = this.market(symbol);
    // The client id is taken out first, so that refuseUnreadParameters sees only what is left and
    // does not trip over it.
    const [clientOrderId, rest] = this.handleParamString2(params, 'client_order_id', 'clientOrderId');
    const query = this.refuseUnreadParameters('createOrder', rest);
    const isLimit = type === 'limit';
    // A limit order cannot do without a price. For other types no price goes out, so one that was
    // given is refused here instead of being dropped unseen.
    if (isLimit) this.checkRequiredArgument('createOrder', price, 'price');
    else this.refuseUnsentPrice('createOrder', type, price);
    const request = {
      pair: market.id,
      amount: this.amountToPrecision(symbol, amount),
      client_order_id: clientOrderId,
      price: isLimit ? this.priceToPrecision(symbol, price) : undefined,
    };
    const response = await this[endpoint]({ ...request, ...query });
    // parseOrder reads no order type, so the one asked for is added to the result.
    return { ...this.requireOrderId(this.parseOrder(this.recordOf(response), market)), type };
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
    // Only limit orders can be replaced; an empty type is let through.
    if (type && type !== 'limit')
      throw new NotSupported(`${this.id} editOrder() does not support ${type} orders`);
    await this.loadMarkets();
    const market = this.market(symbol);
    const [clientOrderId, rest] = this.handleParamString2(params, 'client_order_id', 'clientOrderId');
    // With id "123" and client id "b" the request holds `id` "123" and `client_order_id` "b", the
    // name of the new order. With client id "b" alone it becomes `orig_client_order_id` and names
    // the old one. If none of the three is given, the check below throws.
    const oldName = id || rest.orig_client_order_id;
    this.checkRequiredArgument('editOrder', oldName || clientOrderId, 'id');
    const request = {
      amount: this.amountToPrecision(symbol, amount),
      price: this.priceToPrecision(symbol, price),
      id: id || undefined,
      // The client id is that of the new order, unless nothing else names the old one.
      [oldName ? 'client_order_id' : 'orig_client_order_id']: clientOrderId,
      ...this.refuseUnreadParameters('editOrder', rest),
    };
    const response = await this.privatePostReplaceOrder(request);
    return { ...this.requireOrderId(this.parseOrder(this.recordOf(response), market), 'editOrder'), type };
  }

  /** The parameters behind the order's client id, if they hold one, else behind its id. */
  private withOrderName(methodName: string, id: string, params: Dict): Dict {
    const [clientOrderId, query] = this.handleParamString2(params, 'client_order_id', 'clientOrderId');
    if (clientOrderId !== undefined) return { client_order_id: clientOrderId, ...query };
    // An empty id is turned into undefined, so that it counts as missing.
    this.checkRequiredArgument(methodName, id || undefined, 'id');
    return { id, ...query };
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const response = this.recordOf(await this.privatePostCancelOrder({ id, ...params }));
    // An order that is being cancelled already is told by its status alone.
    const raw = response.status === 'Cancel pending' ? { id, ...response } : response;
    return this.requireOrderId(this.parseOrder(raw), 'cancelOrder');
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const response = market
      ? await this.privatePostCancelAllOrdersPair({ pair: market.id, ...params })
      : await this.privatePostCancelAllOrders(params);
    // Only an explicit false is a refusal; an answer without the field goes on to be parsed.
    if (response.success === false) {
      throw this.refusalError(`${this.id} cancelAllOrders() did not succeed: ${this.json(response)}`);
    }
    return this.parseOrders(response.canceled);
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const response = await this.privatePostOrderStatus(this.withOrderName('fetchOrder', id, params));
    return this.parseFoundOrder(response, market);
  }

  override async fetchOrderStatus(id: string, symbol?: Str, params: Dict = {}): Promise<Str> {
    await this.loadMarkets();
    const response = await this.privatePostOrderStatus(this.withOrderName('fetchOrderStatus', id, params));
    const status = this.parseOrderStatus(this.safeString(response, 'status'));
    // Without a status there is nothing to return, so the order counts as not found.
    if (status === undefined)
      throw new OrderNotFound(`${this.id} fetchOrderStatus() could not find the order`);
    return status;
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const response = await this.privatePostOpenOrdersAll(params);
    // The endpoint is asked about the whole account, so the market serves only to sort the answer.
    // Status and type are filled in here, because the list holds open limit orders.
    return this.parseOrders(response, market, since, limit, { status: 'open', type: 'limit' });
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const request = this.movementsRequest(since, limit, params);
    const response = market
      ? await this.privatePostUserTransactionsPair({ pair: market.id, ...request })
      : await this.privatePostUserTransactions(request);
    // The limit sent counts deposits and other movements as well, so fewer trades than `limit` may
    // remain.
    return this.parseTrades(this.movementsOfTypes(response, '2'), market, since, limit);
  }

  /** For the list of movements. It refuses times that lie too long ago. */
  protected movementsRequest(since: Int, limit: Int, params: Dict): Dict {
    // Times at or before this point are not sent. A `since` of 40 days ago goes out as no start at
    // all, and the callers apply it to the parsed records.
    const oldest = this.milliseconds() - LONGEST_SPAN_MS;
    // Seconds are rounded down, so the start never falls after `since`. Ascending order makes a
    // limited answer begin at `since` instead of holding the newest movements. If the condition
    // fails, the spread below adds nothing.
    const range = since && since > oldest && { since_timestamp: Math.floor(since / 1000), sort: 'asc' };
    // A missing end reads as 0 and so is never late; `params` then pass through as they are.
    const hasLateEnd = this.safeInteger2(params, 'until', 'till', 0) > oldest;
    const [request, query] = hasLateEnd
      ? this.handleUntilOption('until_timestamp', { limit, ...range }, params, 0.001)
      : [{ limit, ...range }, params];
    return { ...request, ...query };
  }

  /** One list holds all movements of the account: 0 is a deposit, 1 a withdrawal, 2 a trade. */
  protected movementsOfTypes(response: unknown, ...types: string[]): Dict[] {
    // The type is compared as text. A record without one reads as '', which matches none of the
    // types asked for.
    return this.recordsOf(response).filter((raw) => types.includes(this.safeString(raw, 'type', '')));
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  /** An order names its pair with a slash, which the id of a listed market lacks. */
  private marketOfOrder(raw: Dict, market?: Market): Market | undefined {
    // The order's own pair goes before the market of the caller, which serves alone only when the
    // order names none.
    const pair = this.safeStringLower2(raw, 'currency_pair', 'market');
    if (!pair) return market;
    // "BTC/USD" is read in lower case and becomes "btcusd". If that id is listed, it leads to the
    // market; if not, the form with the slash is kept, so that the two currencies can still be
    // split apart.
    const marketId = pair.replace('/', '');
    return this.safeMarket(this.safeList(this.markets_by_id, marketId) ? marketId : pair, market, '/');
  }

  override parseOrder(raw: Dict, market?: Market) {
    const direction = this.safeString(raw, 'type');
    const amount = this.safeString(raw, 'amount');
    const originalAmount = this.safeString(raw, 'amount_at_create');
    const remaining = this.safeString(raw, 'amount_remaining');
    // Remaining money with an empty list of fills proves that nothing was filled. A missing list
    // proves nothing, so then the filled part is worked out from the amounts.
    const isUntouched = remaining && this.safeList(raw, 'transactions')?.length === 0;
    const own = this.marketOfOrder(raw, market);
    // Where `amount_at_create` is present, `amount` is what is still open: 1.0 at creation and 0.4
    // now mean 0.6 filled. Without it `amount` counts as the whole order, unless
    // `amount_remaining` is there, in which case the total stays undefined. A side is given only
    // if the order has a type, '1' being a sale and anything else a purchase.
    return this.safeOrder(
      {
        id: this.safeString2(raw, 'id', 'order_id'),
        clientOrderId: this.safeString(raw, 'client_order_id'),
        timestamp: this.parse8601(this.safeString(raw, 'datetime')),
        symbol: own?.symbol,
        side: direction && (direction === '1' ? 'sell' : 'buy'),
        status: this.parseOrderStatus(this.safeString(raw, 'status')),
        price: this.safeString(raw, 'price'),
        amount: originalAmount ?? (remaining ? undefined : amount),
        filled: isUntouched ? '0' : Precise.stringSub(originalAmount, amount),
        remaining,
        trades: this.safeRecords(raw, 'transactions'),
        info: raw,
      },
      own,
    );
  }
}
