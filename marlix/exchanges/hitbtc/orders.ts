/*
 * Sends orders to the exchange and reads them and their trades back. Most calls begin with
 * `routeOrders`, which loads the markets and yields the market, the section and the parameters
 * left over; the section then completes the endpoint's name. `createOrder` takes these steps
 * itself, because its request also depends on the market type and margin mode. Answers that place,
 * change or cancel a single order pass through `requireOrderId` before they are returned. Lookups
 * move between the history and the open orders, and an `OrderNotFound` is what sends them on.
 */
import { ExchangeError, InvalidOrder, OrderNotFound } from '../../base/errors.ts';
import type { Dict, Int, Market, Num, Order, OrderSide, OrderType, Str } from '../../base/records.ts';
import { sendCancels } from '../../protocols/records/manyCancels.ts';
import { MOST_RECORDS, type Section } from './core.ts';
import { HitbtcMarketData } from './marketData.ts';

/**
 * A partly filled or suspended order can still trade, so both count as open. An expired one
 * becomes `failed`, which is neither of the statuses that `fetchClosedOrders` keeps.
 */
const orderStatuses = {
  new: 'open',
  suspended: 'open',
  partiallyFilled: 'open',
  filled: 'closed',
  canceled: 'canceled',
  expired: 'failed',
};

/**
 * `createOrder` demands a price for these types and sends one for no others.
 */
const limitTypes = ['limit', 'stopLimit', 'takeProfitLimit'];
const marketTypes = ['market', 'stopMarket', 'takeProfitMarket'];
/**
 * These types wait for a trigger and are refused when none is given.
 */
const waitingTypes = ['stopLimit', 'stopMarket', 'takeProfitLimit', 'takeProfitMarket'];
/**
 * Callers may name the trigger in three ways. All three are taken out of the parameters, and the
 * value goes out as `stop_price`.
 */
const triggerNames = ['triggerPrice', 'stopPrice', 'stop_price'];
/**
 * A trigger turns a plain type into a waiting one: `limit` with a `triggerPrice` goes out as
 * `stopLimit`.
 */
const typesWithTrigger = { limit: 'stopLimit', market: 'stopMarket' };

/** They say no more than `post_only`: the order rests in the book. */
const restingTimes = ['PO', 'GTC'];

/** Places, changes, cancels and lists orders, and lists their fills. An order's id is its client order id. */
export class HitbtcOrders extends HitbtcMarketData {
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const [marketType, marginMode, others] = this.accountTerms('createOrder', market, params);
    const [request, query] = this.createOrderRequest(
      market,
      marketType,
      type,
      side,
      amount,
      price,
      marginMode,
      others,
    );
    const section = this.sectionOf('createOrder', marketType, marginMode);
    // The caller's remaining parameters are spread last, so one in the exchange's own words adds
    // to the request or replaces a field of it.
    const response = await this[`privatePost${section}Order`]({ ...request, ...query });
    return this.requireOrderId(this.parseOrder(response, market));
  }

  /** The request, and the parameters that the caller lays over it. */
  createOrderRequest(
    market: Market,
    marketType: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    marginMode?: Str,
    params: Dict = {},
  ): [request: Dict, params: Dict] {
    // Dated futures are refused before anything else is looked at, so no request for them is
    // built.
    if (market.future) throw this.unsupportedType('createOrder');
    // What is named here has its own handling or is dropped. It must not stay in `rest`, or it
    // would go out a second time under the caller's name and lie over the request.
    const { timeInForce, reduceOnly, postOnly, post_only, margin, clientOrderId, ...rest } = this.omit(
      params,
      triggerNames,
    );
    const query = this.refuseUnreadParameters('createOrder', rest);
    // This reads the full `params`, because the words that ask for a post-only order have just
    // been taken out of `rest`.
    const isPostOnly = this.isPostOnly(type === 'market', undefined, params);
    const isResting = restingTimes.includes(this.safeStringUpper(params, 'timeInForce', ''));
    // The trigger is rounded like a price. The checks below count on it being undefined when the
    // caller gave none.
    const trigger = this.priceToPrecision(market.symbol, this.safeStringN(params, triggerNames));
    // What matters is whether the parameter is given, not whether it is true.
    if (this.valueIsDefined(reduceOnly) && market.type !== 'swap' && market.type !== 'margin') {
      throw new InvalidOrder(
        `${this.id} createOrder() does not support reduce_only for ${market.type} orders, reduce_only orders are supported for swap and margin markets only`,
      );
    }
    if (limitTypes.includes(type) && !this.valueIsDefined(price)) {
      throw new ExchangeError(`${this.id} createOrder() requires a price argument for limit orders`);
    }
    // `expire_time` is not moved into the request. It stays in `query` under the exchange's name
    // and is sent from there.
    if (timeInForce === 'GTD' && !query.expire_time) {
      throw new ExchangeError(`${this.id} createOrder() requires an expire_time parameter for a GTD order`);
    }
    // Only the waiting types need this check. A plain `limit` or `market` without a trigger is an
    // ordinary order.
    if (trigger === undefined && waitingTypes.includes(type)) {
      throw new ExchangeError(
        `${this.id} createOrder() requires a triggerPrice parameter for stop-loss and take-profit orders`,
      );
    }
    // A `limit` order at 94 with a `triggerPrice` of 95 becomes a `stopLimit` with `price` 94 and
    // `stop_price` 95. False flags become undefined instead of going out as false. A post-only
    // order drops `GTC` or `PO` but keeps another time in force, such as `GTD`. A swap without a
    // margin mode is sent as `cross`.
    const request = {
      client_order_id: this.safeText(params, 'clientOrderId'),
      type: trigger === undefined ? type : this.translate(typesWithTrigger, type),
      side,
      quantity: this.amountToPrecision(market.symbol, amount),
      symbol: market.id,
      reduce_only: reduceOnly || undefined,
      post_only: isPostOnly || undefined,
      // Beside `post_only`, it would be refused.
      time_in_force: isPostOnly && isResting ? undefined : timeInForce,
      price: limitTypes.includes(type) ? this.priceToPrecision(market.symbol, price) : undefined,
      stop_price: trigger,
      margin_mode: marginMode ?? (marketType === 'swap' ? 'cross' : undefined),
    };
    return [request, query];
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
    const { market, section, query } = await this.routeOrders('editOrder', symbol, params);
    if ((type === 'limit' || type === 'stopLimit') && price === undefined) {
      throw new ExchangeError(`${this.id} editOrder() limit order requires price`);
    }
    // The id given is the client order id, and it names the order to change. Market types send no
    // price, even when the caller passes one.
    const response = await this[`privatePatch${section}OrderClientOrderId`]({
      client_order_id: id,
      quantity: this.amountToPrecision(symbol, amount),
      price: marketTypes.includes(type) ? undefined : this.priceToPrecision(symbol, price),
      ...this.refuseUnreadParameters('editOrder', query),
    });
    return this.requireOrderId(this.parseOrder(response, market), 'editOrder');
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    const { market, section, query } = await this.routeOrders('cancelOrder', symbol, params);
    return this.cancelOrderIn(section, { client_order_id: id, ...query }, market);
  }

  /**
   * `cancelOrder` and `cancelAllOrders` both end here. The latter already knows section and
   * market, so it need not find the route again for each order.
   */
  private async cancelOrderIn(section: Section, request: Dict, market?: Market) {
    const response = await this[`privateDelete${section}OrderClientOrderId`](request);
    return this.requireOrderId(this.parseOrder(response, market), 'cancelOrder');
  }

  /**
   * Those of one market are cancelled one by one. The exchange has a request for them, but reads its symbol from the query,
   * and does not say how that is signed. With the symbol in the body, the orders of all markets may go.
   */
  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    // The symbol may also stand among the parameters. Missing it there would widen the call from
    // one market to the whole section.
    const named = symbol ?? params.symbol;
    const { market, section, query } = await this.routeOrders('cancelAllOrders', named, params);
    // Without a market, a single request cancels every order of the section.
    if (!market) return this.parseOrders(this.recordsOf(await this[`privateDelete${section}Order`](query)));
    // The symbol comes after `query`, so no parameter can replace it.
    const response = await this[`privateGet${section}Order`]({ ...query, symbol: market.id });
    // An answer that is not a list must not be taken for an empty one, or the call would report
    // success with orders still open.
    this.requireOrderProof(Array.isArray(response), 'cancelAllOrders');
    // Orders of other markets are dropped even if the answer holds some, since whatever is left
    // here gets cancelled. An order that names no symbol counts as one of this market.
    const orders = this.recordsOf(response).filter(
      (raw) => this.safeString(raw, 'symbol', market.id) === market.id,
    );
    // Each callback runs as soon as `map` reaches it, so the cancels go out side by side. An error
    // inside one rejects its own promise and does not keep the others from starting.
    const cancels = orders.map(async (raw) => {
      // Without an id, the address is that of all orders.
      const { id } = this.requireOrderId(this.parseOrder(raw, market), 'cancelAllOrders');
      // The caller's parameters went into the listing and are not repeated for each cancel.
      return this.cancelOrderIn(section, { client_order_id: id }, market);
    });
    return sendCancels(cancels);
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    const { market, section, query } = await this.routeOrders('fetchOrder', symbol, params);
    const [clientOrderId, rest] = this.handleParamString(query, 'clientOrderId');
    // The argument comes first and the parameter `clientOrderId` second. An empty string in both
    // becomes undefined, which the check below can catch.
    const request = { client_order_id: id || clientOrderId || undefined, ...rest };
    // Without an id the answer is the whole history, and its first order another one.
    this.checkRequiredArgument('fetchOrder', request.client_order_id, 'id');
    return this.findOrder(section, request, market);
  }

  /** The history lacks what has been open for longer than a day. An order that was filled in between is there by then. */
  private async findOrder(section: Section, request: Dict, market?: Market): Promise<Order> {
    const findOpenOrder = async () =>
      this.parseFoundOrder(await this[`privateGet${section}OrderClientOrderId`](request), market);
    const findPastOrder = () => this.findPastOrder(section, request, market);
    // The steps are history, open orders, history again. A find ends the chain, because the
    // handlers after it run only on a failure. Errors other than `OrderNotFound` pass straight
    // through, and the last step's own error reaches the caller.
    return findPastOrder().catch(ifNotFound(findOpenOrder)).catch(ifNotFound(findPastOrder));
  }

  private async findPastOrder(section: Section, request: Dict, market?: Market): Promise<Order> {
    const response = await this[`privateGet${section}HistoryOrder`](request);
    return this.parseFoundOrder(this.recordOf(response), market);
  }

  override async fetchOpenOrder(id: string, symbol?: Str, params: Dict = {}) {
    const { market, section, query } = await this.routeOrders('fetchOpenOrder', symbol, params);
    // Only the open orders are asked. There is no step back to the history as in `fetchOrder`.
    const response = await this[`privateGet${section}OrderClientOrderId`]({ client_order_id: id, ...query });
    return this.parseFoundOrder(response, market);
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const { market, section, query } = await this.routeOrders('fetchOpenOrders', symbol, params);
    const response = await this[`privateGet${section}Order`]({ symbol: market?.id, ...query });
    return this.parseOrders(this.recordsOf(response), market, since, limit);
  }

  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const { market, section, query } = await this.routeOrders('fetchClosedOrders', symbol, params);
    const [request, rest] = this.handleRange({ symbol: market?.id, limit }, since, query);
    const response = await this[`privateGet${section}HistoryOrder`]({ ...request, ...rest });
    const start = this.startOfCaller(params, since);
    const orders = this.parseOrders(this.recordsOf(response), market, start, limit);
    // The status is checked after the limit was applied, so fewer orders than `limit` can come
    // back even when more exist. Cancelled orders count as closed here.
    return this.filterByArray(orders, 'status', ['closed', 'canceled'], false);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const { market, section, query } = await this.routeOrders('fetchMyTrades', symbol, params);
    const [request, rest] = this.handleRange({ symbol: market?.id, limit }, since, query);
    const response = await this[`privateGet${section}HistoryTrade`]({ ...request, ...rest });
    return this.parseTrades(response, market, since, limit);
  }

  override async fetchOrderTrades(id: string, symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const { market, section, query } = await this.routeOrders('fetchOrderTrades', symbol, params);
    // An `order_id` among the parameters replaces the id. The request asks for `MOST_RECORDS`
    // trades, and the caller's own `limit` is applied when they are parsed.
    const request = { order_id: id || undefined, limit: MOST_RECORDS, ...query };
    this.checkRequiredArgument('fetchOrderTrades', request.order_id, 'id');
    // With an order at hand, its number is taken from the raw record, since the unified id is the
    // client order id. Without one, the id goes out as it was given.
    const fetchTrades = async (order?: Order) => {
      const terms = { ...request, order_id: order?.info.id ?? request.order_id };
      return this.parseTrades(await this[`privateGet${section}HistoryTrade`](terms), market, since, limit);
    };
    // An `order_id` is already the exchange's number, so no order has to be looked up.
    if ('order_id' in query) return fetchTrades();
    // Trades are chosen by the number that the exchange gave the order. Callers may name that one, too.
    const ofOrder = { client_order_id: id };
    // An id with anything but digits cannot be that number, so the order must be found first. If
    // it is not, the error goes to the caller.
    if (!/^\d+$/.test(id)) return fetchTrades(await this.findOrder(section, ofOrder));
    // Digits can be either kind of id. "12345" is first sought in the history as a client order
    // id, and failing that, its trades are asked for as if it were the number.
    const pastOrder = await this.findPastOrder(section, ofOrder).catch(ifNotFound(() => undefined));
    const trades = await fetchTrades(pastOrder);
    if (pastOrder || trades.length > 0) return trades;
    // The digits may still be the client order id of an order that the history lacks.
    const order = await this.findOrder(section, ofOrder).catch(ifNotFound(() => undefined));
    // If no order turns up here either, the result is the empty list from before, not an error.
    return order ? fetchTrades(order) : trades;
  }

  /** A range of times goes out as dates. In the exchange's words, callers may name one of ids. */
  private handleRange(request: Dict, since: Int, params: Dict): [request: Dict, params: Dict] {
    const [range, query] = this.handleUntilOption('till', request, params);
    // A `from` without `by` is read as an id, since a start in time is given as `since`. Without
    // `from`, the range is one of times.
    const { from, until, by = this.valueIsDefined(from) ? 'id' : 'timestamp' } = params;
    const isOfTimes = by !== 'id' && (this.valueIsDefined(since) || this.valueIsDefined(until));
    // A range of ids is left as the caller wrote it. Turning its ends into dates would spoil them.
    if (isOfTimes) {
      Object.assign(range, { by, from: this.iso8601(since), till: this.iso8601(range.till) });
    }
    return [range, query];
  }

  /** Loads the markets, and tells in which section the orders of a call stand. */
  private async routeOrders(methodName: string, symbol: Str, params: Dict) {
    await this.loadMarkets();
    // The symbol is optional in most calls. Without one, the type and margin mode among the
    // parameters have to settle the section.
    const market = this.marketOrNull(symbol);
    const [type, marginMode, query] = this.accountTerms(methodName, market, params);
    return { market, section: this.sectionOf(methodName, type, marginMode), query };
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  override parseOrder(raw: Dict, given?: Market): Order {
    // The symbol in the record goes before the market given, which helps when the record has none.
    const market = this.safeMarket(this.safeString(raw, 'symbol'), given);
    const id = this.safeString(raw, 'client_order_id');
    // Equal stamps mean that nothing has happened since the order was placed, so no time of a last
    // change is reported.
    const updated = raw.updated_at === raw.created_at ? undefined : this.parse8601(raw.updated_at);
    // The exchange's own number is not among the unified fields. It stays in `info.id`, where
    // `fetchOrderTrades` picks it up.
    return this.safeOrder(
      {
        id,
        clientOrderId: id,
        timestamp: this.parse8601(raw.created_at),
        lastTradeTimestamp: updated,
        lastUpdateTimestamp: updated,
        symbol: market.symbol,
        type: this.safeString(raw, 'type'),
        side: this.safeString(raw, 'side'),
        price: this.safeString(raw, 'price'),
        amount: this.safeString(raw, 'quantity'),
        filled: this.safeString(raw, 'quantity_cumulative'),
        average: this.safeString(raw, 'price_average'),
        triggerPrice: this.safeString(raw, 'stop_price'),
        status: this.parseOrderStatus(this.safeString(raw, 'status')),
        timeInForce: this.safeString(raw, 'time_in_force'),
        postOnly: this.safeBool(raw, 'post_only'),
        reduceOnly: this.safeBool(raw, 'reduce_only'),
        trades: this.safeList(raw, 'trades'),
        info: raw,
      },
      market,
    );
  }
}

/**
 * Takes the next step to try and gives back a handler for `catch`. Only `OrderNotFound` leads to
 * that step; other errors are thrown again, so a failed connection is not mistaken for a missing
 * order. It can stand below the class because it is read only when a method runs.
 */
const ifNotFound =
  <Answer>(goOn: () => Answer) =>
  (error: unknown): Answer => {
    if (error instanceof OrderNotFound) return goOn();
    throw error;
  };
