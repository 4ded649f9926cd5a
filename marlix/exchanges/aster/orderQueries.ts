/*
 * Looks up and cancels orders, and reads own trades and the commission rate. Apart from the lists
 * that also work without a symbol, a call first settles its market, because the market decides
 * which service the endpoint name is built for. Calls about a single order share one request
 * builder, in which a client id outranks the exchange's id. Answers then pass through parseOrder,
 * or through parseBatch where entries can be refused one by one; a bare acknowledgement becomes a
 * single order that holds only the raw answer.
 */
import { ExchangeError } from '../../base/errors.ts';
import type { Dict, Int, Market, Order, Str, TradingFee } from '../../base/records.ts';
import { AsterMarketData } from './marketData.ts';

/**
 * A partly filled order still counts as open. Rejected and expired orders are both reported as
 * canceled, so the raw status in info is needed to tell them apart.
 */
const orderStatuses = {
  NEW: 'open',
  PARTIALLY_FILLED: 'open',
  FILLED: 'closed',
  CANCELED: 'canceled',
  REJECTED: 'canceled',
  EXPIRED: 'canceled',
};

/**
 * A conditional type is reported as the kind of order it places once triggered: STOP carries a
 * limit price and reads as limit, while STOP_MARKET reads as market.
 */
const orderTypes = {
  LIMIT: 'limit',
  MARKET: 'market',
  STOP: 'limit',
  STOP_MARKET: 'market',
  TAKE_PROFIT: 'limit',
  TAKE_PROFIT_MARKET: 'market',
  TRAILING_STOP_MARKET: 'market',
};

/** Finds and cancels orders; own trades and what they cost. */
export class AsterOrderQueries extends AsterMarketData {
  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    return this.findOrder('fetchOrder', 'Order', id, symbol, params);
  }

  override async fetchOpenOrder(id: string, symbol?: Str, params: Dict = {}) {
    return this.findOrder('fetchOpenOrder', 'OpenOrder', id, symbol, params);
  }

  /**
   * The kind is the tail of the endpoint name, so its two values must match the endpoints letter
   * for letter: OpenOrder on a perpetual calls fapiPrivateGetV3OpenOrder.
   */
  private async findOrder(
    operation: string,
    kind: 'Order' | 'OpenOrder',
    id: Str,
    symbol: Str,
    params: Dict,
  ) {
    const market = await this.requiredMarket(operation, symbol);
    // These are the keys a client id is read from here; cancelOrder accepts a different pair. A
    // key outside the pair is not taken for a client id and goes out as a plain parameter.
    const request = this.oneOrderRequest(market, id, params, 'clientOrderId', 'clientOid');
    return this.parseFoundOrder(await this[`${this.serviceOf(market)}PrivateGetV3${kind}`](request), market);
  }

  override async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchOrders', symbol);
    const request = { symbol: market.id, ...this.rangeQuery(since, limit, params) };
    const response = await this[`${this.serviceOf(market)}PrivateGetV3AllOrders`](request);
    return this.parseOrders(response, market, this.startOfCaller(params, since), limit);
  }

  /** Without a symbol it is refused until the option `fetchOpenOrders.warnIfNoSymbol` is false. */
  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarketsAndSignIn();
    const market = this.marketOrNull(symbol);
    if (market === undefined && this.safeBool(this.options.fetchOpenOrders, 'warnIfNoSymbol')) {
      throw new ExchangeError(
        `${this.id} fetchOpenOrders(): WARNING - this method without providing "symbol" argument uses 40 times more rate-limit quota. If you acknowledge this warning, set ${this.id}.options["fetchOpenOrders"]["warnIfNoSymbol"] = false to suppress this warning message.`,
      );
    }
    const [type, others] = this.handleMarketTypeAndParams('fetchOpenOrders', market, params);
    const [subType, query] = this.handleSubTypeAndParams('fetchOpenOrders', market, others);
    // A sub-type among the options must not lead a spot market to the perpetuals.
    const isSwap = this.isLinear(type, market ? undefined : subType);
    // Only linear perpetuals and spot have an endpoint here. Other types are turned away at this
    // point, since the choice below would send them to spot.
    if (!isSwap && type !== 'spot') this.refuseType('fetchOpenOrders', type);
    const endpoint = isSwap ? 'fapiPrivateGetV3OpenOrders' : 'sapiPrivateGetV3OpenOrders';
    return this.parseOrders(await this[endpoint]({ symbol: market?.id, ...query }), market, since, limit);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarketsAndSignIn();
    const market = this.marketOrNull(symbol);
    const [type, query] = this.handleMarketTypeAndParams('fetchMyTrades', market, params);
    const request = { symbol: market?.id, ...this.rangeQuery(since, limit, query) };
    const response = await this[`${this.serviceOf({ type })}PrivateGetV3UserTrades`](request);
    return this.parseTrades(response, market, since, limit, this.omit(query, 'until', 'till', 'symbol'));
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    const market = await this.requiredMarket('cancelOrder', symbol);
    const request = this.oneOrderRequest(market, id, params, 'origClientOrderId', 'clientOrderId');
    const response = await this[`${this.serviceOf(market)}PrivateDeleteV3Order`](request);
    return this.requireOrderId(this.parseOrder(this.recordOf(response), market), 'cancelOrder');
  }

  /** `params.origClientOrderIdList` may stand in for the ids. */
  override async cancelOrders(ids: string[], symbol?: Str, params: Dict = {}) {
    const market = await this.requiredMarket('cancelOrders', symbol);
    // A list of client ids replaces the ids altogether. With ids 1 and 2 the request has
    // orderIdList [1, 2]; with origClientOrderIdList it has that list, and orderIdList is
    // undefined. Because orderIdList is written after the spread of params, a parameter of the
    // same name cannot displace it.
    const orderIdList = params.origClientOrderIdList ? undefined : ids;
    // On spot it is the request for all orders of the market, narrowed by the list: no parameter may empty that.
    const endpoint = market.swap ? 'fapiPrivateDeleteV3BatchOrders' : 'sapiPrivateDeleteV3AllOpenOrders';
    const response = await this[endpoint]({ symbol: market.id, ...params, orderIdList });
    // Code 200 acknowledges the request as a whole and names no single order, so the result is one
    // order with the raw answer rather than one for each id. A list of entries goes on to
    // parseBatch.
    if (this.safeString(response, 'code') === '200') return [this.safeOrder({ info: response })];
    return this.parseBatch('cancelOrders', response, () => market);
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    const market = await this.requiredMarket('cancelAllOrders', symbol);
    const request = { symbol: market.id, ...params };
    const response = await this[`${this.serviceOf(market)}PrivateDeleteV3AllOpenOrders`](request);
    // The result has one element however many orders were canceled, so its length must not be read
    // as a count.
    return [this.safeOrder({ info: response })];
  }

  override async fetchTradingFee(symbol: string, params: Dict = {}) {
    await this.loadMarketsAndSignIn();
    const market = this.market(symbol);
    const request = { symbol: market.id, ...params };
    const response = await this[`${this.serviceOf(market)}PrivateGetV3CommissionRate`](request);
    return this.parseTradingFee(this.recordOf(response), market);
  }

  parseTradingFee(raw: Dict, market?: Market): TradingFee {
    return {
      symbol: this.marketOf(raw, market).symbol,
      maker: this.safeNumber(raw, 'makerCommissionRate'),
      taker: this.safeNumber(raw, 'takerCommissionRate'),
      percentage: false,
      tierBased: false,
      info: raw,
    };
  }

  /**
   * The symbol is checked before anything is loaded, so a call without one fails early. The lookup
   * has to come last because it needs the loaded markets.
   */
  protected override async requiredMarket(operation: string, symbol: Str): Promise<Market> {
    this.checkRequiredArgument(operation, symbol, 'symbol');
    await this.loadMarketsAndSignIn();
    return this.market(symbol);
  }

  /** A client id under one of the keys takes the place of the id. */
  private oneOrderRequest(market: Market, id: Str, params: Dict, ...clientIdKeys: string[]): Dict {
    // The first of the keys that holds a value supplies the client id, and whichever key it was,
    // it goes out as origClientOrderId. Given id 7 and clientOrderId "a", the request has
    // origClientOrderId "a" and no orderId. An empty id becomes undefined rather than an empty
    // text.
    const origClientOrderId = this.safeStringN(params, clientIdKeys);
    const name = origClientOrderId ? { origClientOrderId } : { orderId: id || undefined };
    // The client id keys are taken out because their value is already in the request under its own
    // name. What remains is laid over it last, so a caller's symbol or orderId replaces the one
    // set here.
    return { symbol: market.id, ...name, ...this.omit(params, clientIdKeys) };
  }

  /** Keeps the order of the answer: a refused entry tells only its reason, so its place must tell which it is. */
  protected parseBatch(
    operation: string,
    response: unknown,
    marketAt: (place: number) => Market | undefined,
  ) {
    // An entry counts as refused only if it has a code and no orderId; one that has both is parsed
    // as an order. For the answer [{orderId: 1}, {code: -1}] the second entry becomes a rejected
    // order with the market at place 1. This is why entries must not be filtered or sorted before
    // this step.
    const orders = this.recordsOf(response).map((raw, place) =>
      this.safeText(raw, 'orderId') === undefined && this.safeText(raw, 'code') !== undefined
        ? this.rejectedOrder(raw, marketAt(place))
        : this.parseOrder(raw, marketAt(place)),
    );
    return this.requireOrderIds(orders, operation);
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  parseOrderType(type: Str): Str {
    return this.translate(orderTypes, type);
  }

  override parseOrder(raw: Dict, market?: Market): Order {
    // A given market is passed on as it is. The position side serves as the sign of a perpetual's
    // order, and without one the order is looked up as spot.
    const own = this.marketOf(raw, market, this.safeText(raw, 'positionSide') ? 'swap' : 'spot');
    // Either field may name the trailing stop, so both are looked at. For such an order the
    // trigger price is read from activatePrice instead of stopPrice, and a zero there counts as no
    // trigger.
    const isTrailing = [raw.type, raw.origType].includes('TRAILING_STOP_MARKET');
    // Prices and amounts stay text until safeOrder, which keeps their digits exact. GTX is the
    // time in force that marks a post-only order; with any other value postOnly is undefined, not
    // false, as the answer does not state it outright.
    const order = {
      id: this.safeString(raw, 'orderId'),
      clientOrderId: this.safeString(raw, 'clientOrderId'),
      symbol: own.symbol,
      timestamp: this.safeInteger(raw, 'time'),
      lastUpdateTimestamp: this.safeInteger(raw, 'updateTime'),
      type: this.parseOrderType(this.safeStringUpper(raw, 'type')),
      timeInForce: this.safeText(raw, 'timeInForce'),
      postOnly: raw.timeInForce === 'GTX' || undefined,
      side: this.safeStringLower(raw, 'side'),
      price: this.safeString(raw, 'price'),
      triggerPrice: this.omitZero(this.safeString(raw, isTrailing ? 'activatePrice' : 'stopPrice')),
      average: this.safeString(raw, 'avgPrice'),
      cost: this.safeString(raw, 'cumQuote'),
      amount: this.safeString(raw, 'origQty'),
      filled: this.safeString(raw, 'executedQty'),
      status: this.parseOrderStatus(this.safeStringUpper(raw, 'status')),
      reduceOnly: this.safeBool2(raw, 'reduceOnly', 'ro'),
      info: raw,
    };
    return this.safeOrder(order, own);
  }
}
