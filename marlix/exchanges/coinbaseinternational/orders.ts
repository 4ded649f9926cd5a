/*
 * Turns unified order calls into requests to the exchange's private v1 order and fill endpoints,
 * and turns the answers back into unified orders and trades. A call first loads the markets,
 * because symbols, instrument ids and precisions are looked up in them. Apart from
 * `fetchMyTrades`, the calls then have a portfolio put into the request by inherited helpers.
 * `createOrderRequest` does no loading or sending itself, so whoever calls it must have loaded the
 * markets. Answers go through `parseOrder` or `parseTrade`, and a created, edited or canceled
 * order also has to pass `requireOrderId`.
 */
import { BadRequest, InvalidOrder, NotSupported } from '../../base/errors.ts';
import type { Dict, Int, Market, Num, Order, OrderSide, OrderType, Str, Trade } from '../../base/records.ts';
import { CoinbaseinternationalMarketData } from './marketData.ts';
import { options } from './tables.ts';

/**
 * The default broker id takes eight characters and the hyphen one, which leaves eight characters
 * of the UUID to tell orders apart. A longer broker id leaves fewer.
 */
const CLIENT_ID_LENGTH = 17;

/**
 * Names under which a caller may give the trigger. They are also taken out of the parameters
 * afterwards, so that the request carries the trigger as `stop_price` alone.
 */
const triggerNames = ['triggerPrice', 'stopPrice', 'stop_price'];

/** What each type is called once it waits for a trigger. */
const stopTypes = { LIMIT: 'STOP_LIMIT', STOP_LIMIT: 'STOP_LIMIT', MARKET: 'STOP', STOP: 'STOP' };

/**
 * Undoes `stopTypes` when an order is read: a limit order placed with a trigger goes out as
 * STOP_LIMIT and comes back as "limit", with the trigger in `triggerPrice`.
 */
const orderTypes = { MARKET: 'market', STOP: 'market', LIMIT: 'limit', STOP_LIMIT: 'limit' };

/**
 * An order whose cancellation or replacement is still pending counts as open. One that has been
 * replaced counts as canceled.
 */
const orderStatuses = {
  NEW: 'open',
  PARTIAL_FILLED: 'open',
  PENDING_CANCEL: 'open',
  PENDING_NEW: 'open',
  PENDING_REPLACE: 'open',
  FILLED: 'closed',
  CANCELED: 'canceled',
  REPLACED: 'canceled',
  REJECTED: 'rejected',
  EXPIRED: 'expired',
};

/** Places, changes, cancels and lists orders, and lists own trades. */
export class CoinbaseinternationalOrders extends CoinbaseinternationalMarketData {
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const request = this.createOrderRequest(symbol, type, side, amount, price, params);
    const response = await this.v1PrivatePostOrders(await this.inPortfolio('createOrder', request));
    return this.requireOrderId(this.parseOrder(this.recordOf(response), this.market(symbol)));
  }

  /** The client order id is always a generated one, which begins with the broker's. */
  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const trigger = this.triggerOf(params, triggerNames);
    // With a trigger, "limit" becomes STOP_LIMIT and "market" becomes STOP. A type that
    // `stopTypes` lacks gives undefined and is refused below; without a trigger the type is passed
    // on in upper case.
    const ownType =
      trigger === undefined ? type.toUpperCase() : this.safeString(stopTypes, type.toUpperCase());
    if (ownType === undefined) {
      throw new NotSupported(`${this.id} createOrder() does not support a trigger price with ${type} orders`);
    }
    // A price given with another type than limit would not be sent, since `price` below is set for
    // limit orders alone, so it is checked here instead of being dropped silently.
    if (type !== 'limit') this.refuseUnsentPrice('createOrder', type, price);
    else if (!this.valueIsDefined(price)) {
      throw new InvalidOrder(`${this.id} createOrder() requires a price parameter for a limit order types`);
    }
    // The trigger has been read by now, so its aliases can go. Dropping `client_order_id` keeps
    // the last spread below from replacing the generated id.
    const [terms, rest] = this.timeTermsAndParams(
      ownType,
      this.omit(params, triggerNames, 'client_order_id', 'user'),
    );
    const brokerId = this.safeString(this.options, 'brokerId', options.brokerId);
    // Later spreads win: the time terms come after the fixed fields, and the caller's remaining
    // parameters come after both.
    return {
      client_order_id: `${brokerId}-${this.uuid()}`.slice(0, CLIENT_ID_LENGTH),
      side: side.toUpperCase(),
      instrument: this.marketId(symbol),
      size: this.amountToPrecision(symbol, amount),
      type: ownType,
      stop_price: trigger,
      price: type === 'limit' ? price : undefined,
      ...terms,
      ...this.refuseUnreadParameters('createOrder', rest),
    };
  }

  /** A trigger that is no number must not leave an order that is filled at once. */
  private triggerOf(params: Dict, names: string[]): Num {
    // No value under any of the names means an order without trigger. The text "100" gives 100,
    // while "abc" parses to undefined although something was given, and therefore throws.
    const given = this.safeValueN(params, names);
    const trigger = this.parseNumber(given);
    if (given === undefined || trigger !== undefined) return trigger;
    throw new InvalidOrder(`${this.id} cannot read the trigger price ${this.json(given)}`);
  }

  /**
   * Works out `post_only` and `tif`, and returns the parameters without the names it has read. A
   * limit order with `timeInForce` "PO" gets `post_only` true and `tif` "GTC"; a market order
   * without any time gets "IOC".
   */
  private timeTermsAndParams(ownType: string, params: Dict): [terms: Dict, params: Dict] {
    // Both spellings are collected, since a caller may give a time under one and "PO" under the
    // other. A missing one adds nothing to the list.
    const times = ['tif', 'timeInForce'].flatMap((name) => this.safeStringUpper(params, name) || []);
    const isMarket = ownType === 'MARKET';
    // "PO" is refused here, too. A market order with a trigger has the type STOP by now, so this
    // check passes it over and its default below is "GTC".
    if (isMarket && times.some((time) => time !== 'IOC')) {
      throw new InvalidOrder(`${this.id} createOrder() market orders must have tif set to "IOC"`);
    }
    const [postOnly, query] = this.handleParamBool2(params, 'postOnly', 'post_only');
    // "PO" is no value of `tif` but a flag of its own, so the first other time is sent as `tif`.
    const terms = {
      post_only: times.includes('PO') || postOnly,
      tif: times.find((time) => time !== 'PO') ?? (isMarket ? 'IOC' : 'GTC'),
    };
    return [terms, this.omit(query, 'tif', 'timeInForce')];
  }

  /** Needs the parameter `clientOrderId`. `amount` is in the base currency; type and side stay as they are. */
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
    // Taken out of the parameters, so that the id goes out once, under the exchange's name for it.
    const [clientOrderId, rest] = this.handleParamString2(params, 'client_order_id', 'clientOrderId');
    if (clientOrderId === undefined)
      throw new BadRequest(`${this.id} editOrder() requires a clientOrderId parameter`);
    // The trigger is read from the full `params`, while its aliases are removed from what is
    // spread last. Without that removal `triggerPrice` or `stopPrice` would be passed on beside
    // `stop_price`.
    const request = await this.inPortfolio('editOrder', {
      id,
      client_order_id: clientOrderId,
      size: this.amountToPrecision(symbol, amount),
      price: this.priceToPrecision(symbol, price),
      stop_price: this.triggerOf(params, ['stopPrice', 'stop_price', 'triggerPrice']),
      ...this.refuseUnreadParameters('editOrder', this.omit(rest, triggerNames)),
    });
    const response = await this.v1PrivatePutOrdersId(request);
    return this.requireOrderId(this.parseOrder(this.recordOf(response), market), 'editOrder');
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const response = await this.v1PrivateDeleteOrdersId(
      await this.inPortfolio('cancelOrder', { id, ...params }),
    );
    return this.requireOrderId(this.parseOrder(this.recordOf(response), market), 'cancelOrder');
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // Without a symbol the request names no instrument, so the cancellation is not narrowed to one
    // market.
    const request = await this.inPortfolio('cancelAllOrders', { instrument: market?.id, ...params });
    return this.parseOrders(await this.v1PrivateDeleteOrders(request), market);
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const request = await this.inPortfolio('fetchOrder', { id, ...params });
    return this.parseFoundOrder(await this.v1PrivateGetOrdersId(request), market);
  }

  override async fetchOpenOrders(
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<Order[]> {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // The portfolio is settled once, before paging is decided, so that all pages are asked of the
    // same one.
    const [portfolio, rest] = await this.handlePortfolioAndParams('fetchOpenOrders', params);
    // The pages are fetched without `since` and `limit`; both are applied once to the joined list.
    if (this.wantsPages('fetchOpenOrders', rest)) {
      // A page that filtering has emptied would pass for the last.
      const orders = await this.fetchByOffset('fetchOpenOrders', symbol, undefined, undefined, {
        ...rest,
        portfolio,
      });
      return this.filterBySinceLimit(orders, since, this.limitOfCaller(params, limit));
    }
    const [offset, query] = this.offsetAndParams('fetchOpenOrders', rest);
    const request = {
      portfolio,
      result_offset: offset,
      instrument: market?.id,
      result_limit: limit,
      ...query,
    };
    // `since` is not part of the request. It takes effect in `parseOrders`, on the records that
    // this one answer holds.
    const response = await this.v1PrivateGetOrders(request);
    return this.parseOrders(response.results, market, since, limit);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Trade[]> {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    if (this.wantsPages('fetchMyTrades', params)) {
      // Pages hold all markets: one without trades of this market is not the last.
      const trades = await this.fetchByOffset('fetchMyTrades', undefined, since, undefined, params);
      return this.filterBySymbolSinceLimit(trades, market?.symbol, since, this.limitOfCaller(params, limit));
    }
    const [offset, rest] = this.offsetAndParams('fetchMyTrades', params);
    const [until, query] = this.handleParamInteger(rest, 'until');
    // The request names no market, so `result_limit` counts fills of all markets. The symbol is
    // applied afterwards, and fewer than `limit` trades may remain.
    const response = await this.v1PrivateGetPortfoliosFills({
      result_offset: offset,
      result_limit: limit,
      time_from: this.iso8601(since),
      ref_datetime: this.iso8601(until),
      ...query,
    });
    return this.parseTrades(response.results, market, since, limit);
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  /**
   * The exchange's own word for an unknown type becomes undefined, so that it does not reach the
   * caller as if it were a type.
   */
  parseOrderType(type: Str): Str {
    return type === 'UNKNOWN_ORDER_TYPE' ? undefined : this.translate(orderTypes, type);
  }

  /**
   * Reads the answers of placing, editing and canceling as well as those of the fetch calls, so a
   * changed field name here affects them all.
   */
  override parseOrder(raw: Dict, market?: Market): Order {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market);
    // Without a fee the field stays empty instead of holding an object without cost. The text "0"
    // is truthy, so a fee of zero is kept.
    const fee = this.safeString(raw, 'fee');
    return this.safeOrder(
      {
        id: this.safeString(raw, 'order_id'),
        clientOrderId: this.safeString(raw, 'client_order_id'),
        ...this.timesOf(raw, 'submit_time', 'event_time'),
        symbol: own.symbol,
        type: this.parseOrderType(this.safeString(raw, 'type')),
        timeInForce: this.safeText(raw, 'tif'),
        side: this.safeStringLower(raw, 'side'),
        price: this.safeString(raw, 'price'),
        triggerPrice: this.safeText(raw, 'stop_price'),
        amount: this.safeString(raw, 'size'),
        filled: this.safeString(raw, 'exec_qty'),
        remaining: this.safeString(raw, 'leaves_qty'),
        average: this.safeString(raw, 'avg_price'),
        status: this.parseOrderStatus(this.safeString(raw, 'order_status')),
        fee: fee && { cost: fee },
        info: raw,
      },
      own,
    );
  }

  override parseTrade(raw: Dict, market?: Market): Trade {
    const own = this.safeNamedMarket(this.safeString(raw, 'symbol'), market);
    return this.safeTrade(
      {
        id: this.safeString2(raw, 'fill_id', 'exec_id'),
        order: this.safeString(raw, 'order_id'),
        ...this.timesOf(raw, 'event_time'),
        symbol: own.symbol,
        side: this.safeStringLower(raw, 'side'),
        price: this.safeString(raw, 'fill_price'),
        amount: this.safeString(raw, 'fill_qty'),
        fee: {
          cost: this.safeString(raw, 'fee'),
          currency: this.safeCurrencyCode(this.safeString(raw, 'fee_asset')),
        },
        info: raw,
      },
      own,
    );
  }
}
