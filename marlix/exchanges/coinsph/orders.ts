/*
 * Places, cancels and looks up orders, and lists the account's own trades. An order is built in
 * createOrderRequest, which checks and rounds everything before createOrder sends it, so bad input
 * fails without reaching the exchange. Every order that comes back goes through parseOrder, and
 * trades go to the parser inherited from the market data class. The tables below translate between
 * the exchange's upper-case words and the unified ones; the one for types also decides how a
 * request is built. Histories of orders and trades share one helper for their time window.
 */
import { ArgumentsRequired, InvalidOrder, NotSupported } from '../../base/errors.ts';
import type { Dict, Int, Market, Num, OrderSide, OrderType, Str } from '../../base/records.ts';
import { CoinsphMarketData } from './marketData.ts';

/** The exchange's types, which callers write in lower case. */
const orderTypes = {
  MARKET: 'market',
  STOP_LOSS: 'market',
  TAKE_PROFIT: 'market',
  LIMIT: 'limit',
  LIMIT_MAKER: 'limit',
  STOP_LOSS_LIMIT: 'limit',
  TAKE_PROFIT_LIMIT: 'limit',
};
/**
 * In the exchange's upper-case form, as the check runs after encodeOrderType. These types demand a
 * trigger price.
 */
const stopTypes = ['STOP_LOSS', 'STOP_LOSS_LIMIT', 'TAKE_PROFIT', 'TAKE_PROFIT_LIMIT'];

const orderSides = { BUY: 'buy', SELL: 'sell' };

/**
 * A partly filled order is still open, but a partly canceled one is finished and counts as
 * canceled; what it traded shows in its filled amount.
 */
const orderStatuses = {
  NEW: 'open',
  PARTIALLY_FILLED: 'open',
  FILLED: 'closed',
  CANCELED: 'canceled',
  PARTIALLY_CANCELED: 'canceled',
  REJECTED: 'rejected',
  EXPIRED: 'expired',
};

/** Orders and own trades. */
export class CoinsphOrders extends CoinsphMarketData {
  /**
   * A `triggerPrice` goes with the types "stop_loss", "take_profit", "stop_loss_limit" and "take_profit_limit" only. A
   * post-only order has the type "limit_maker". A buy at the market names what it spends.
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
    const market = this.market(symbol);
    // `test` is taken off the parameters because createOrderRequest refuses those it does not
    // know.
    const [isTest, query] = this.handleParamBool(params, 'test');
    const request = this.createOrderRequest(symbol, type, side, amount, price, query);
    // A test order is parsed without demanding an id; a real one must prove with an id that it was
    // placed.
    if (isTest) return this.parseOrder(await this.privatePostOpenapiV1OrderTest(request), market);
    return this.requireOrderId(this.parseOrder(await this.privatePostOpenapiV1Order(request), market));
  }

  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Dict {
    // A `type` among the parameters overrides the argument. `cost` wins over `quoteOrderQty`, its
    // other name, and both are removed from the rest so that neither is sent as given.
    const {
      type: asked = type,
      timeInForce,
      quoteOrderQty,
      cost = quoteOrderQty,
      clientOrderId,
      ...others
    } = params;
    const ownType = this.encodeOrderType(asked);
    // The lookup sorts the type into market or limit: "stop_loss" becomes STOP_LOSS and gives
    // "market", "limit_maker" gives "limit". A type outside the table is refused.
    const kind = this.safeString(orderTypes, ownType);
    if (kind === undefined)
      throw new NotSupported(`${this.id} createOrder() does not support ${asked} orders`);
    const isLimit = kind === 'limit';
    if (isLimit && !this.valueIsDefined(price)) {
      throw new ArgumentsRequired(`${this.id} createOrder() requires a price argument for a ${type} order`);
    }
    // Only sells are checked, because a buy at the market may use the price to work out what it
    // spends.
    if (!isLimit && side === 'sell') this.refuseUnsentPrice('createOrder', ownType.toLowerCase(), price);
    // Post-only is asked for by the type "limit_maker", so "PO" is refused here in any case of
    // letters. With no value the pattern is tested against the text "undefined" and does not
    // match.
    if (/^PO$/i.test(timeInForce)) this.refuseUnreadParameters('createOrder', { timeInForce });
    // The cost goes back among the parameters, where marketBuyCost looks for it. On a limit order
    // or a sell nobody takes it out, so it reaches the refusal of unread parameters at the end.
    const [trigger, terms] = this.handleStopPrice(symbol, ownType, { ...others, cost });
    const [spent, rest] =
      !isLimit && side === 'buy' ? this.marketBuyCost(amount, price, terms) : [undefined, terms];
    // An order sized by what it spends needs no amount; every other order does.
    if (!spent) this.checkRequiredArgument('createOrder', amount, 'amount');
    const settings = this.options.createOrder;
    // LIMIT_MAKER is a limit type but gets no default time in force, and neither do market types.
    // A value from the caller is still sent.
    const usualTime =
      isLimit && ownType !== 'LIMIT_MAKER' ? this.safeString(settings, 'timeInForce', 'GTC') : undefined;
    // An order's size goes out either as `quantity` or as `quoteOrderQty`: when `spent` is set,
    // the quantity is left undefined. The answer's level of detail is looked up by "market" or
    // "limit" and falls back to FULL. `price` and `quantity` are dropped from the leftovers
    // because the spread comes last and would overwrite the rounded values.
    return {
      symbol: this.marketId(symbol),
      type: ownType,
      side: this.encodeOrderSide(side),
      price: isLimit ? this.priceToPrecision(symbol, price) : undefined,
      quantity: spent ? undefined : this.amountToPrecision(symbol, amount),
      quoteOrderQty: this.costToPrecision(symbol, spent),
      timeInForce: timeInForce ?? usualTime,
      stopPrice: trigger,
      newClientOrderId: clientOrderId,
      newOrderRespType: this.safeString(this.safeDict(settings, 'newOrderRespType'), kind, 'FULL'),
      ...this.refuseUnreadParameters('createOrder', this.omit(rest, 'price', 'quantity')),
    };
  }

  /** The other types leave a trigger among the parameters, where it is refused. */
  private handleStopPrice(symbol: string, ownType: string, params: Dict): [stopPrice: Str, params: Dict] {
    if (!stopTypes.includes(ownType)) return [undefined, params];
    // Both names of the trigger are accepted and taken off, so that the later check does not
    // refuse them. An empty trigger is treated as missing and throws.
    const [trigger, rest] = this.handleParamString2(params, 'triggerPrice', 'stopPrice');
    if (trigger) return [this.priceToPrecision(symbol, trigger), rest];
    throw new InvalidOrder(
      `${this.id} createOrder () requires a triggerPrice or stopPrice param for stop_loss, take_profit, stop_loss_limit, and take_profit_limit orders`,
    );
  }

  encodeOrderType(type: string): string {
    return type.toUpperCase();
  }

  encodeOrderSide(side: string): string {
    return side.toUpperCase();
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    // The order is named by its id alone; the symbol is not sent, and the market is taken from the
    // answer.
    const response = await this.privateDeleteOpenapiV1Order(this.namedOrder(id, params));
    return this.requireOrderId(this.parseOrder(response), 'cancelOrder');
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const response = await this.privateGetOpenapiV1Order(this.namedOrder(id, params));
    // The answer may be one record or a list, and both become a list here.
    const records = this.isDictionary(response) ? [response] : this.recordsOf(response);
    // Orders of several markets may share a client id.
    const isMeant = (raw: Dict) => !market || records.length === 1 || raw.symbol === market.id;
    return this.parseFoundOrder(records.find(isMeant));
  }

  private namedOrder(id: string, params: Dict): Dict {
    // A client id takes precedence over the order's id, and `origClientOrderId` over
    // `clientOrderId`. With a `clientOrderId` of "a1" the request holds `origClientOrderId` "a1"
    // and no `orderId`. An empty id becomes undefined.
    const { clientOrderId, origClientOrderId = clientOrderId, ...query } = params;
    return origClientOrderId ? { origClientOrderId, ...query } : { orderId: id || undefined, ...query };
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    const market = await this.requiredMarket('cancelAllOrders', symbol);
    return this.parseOrders(
      await this.privateDeleteOpenapiV1OpenOrders({ symbol: market.id, ...params }),
      market,
    );
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // Here the symbol is optional: without one, `symbol` is undefined and each order's market
    // comes from its own record.
    const response = await this.privateGetOpenapiV1OpenOrders({ symbol: market?.id, ...params });
    return this.parseOrders(response, market, since, limit);
  }

  /** Canceled orders are among them. */
  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchClosedOrders', symbol);
    const request = this.historyRequest(market, since, limit, params);
    const response = await this.privateGetOpenapiV1HistoryOrders(request);
    return this.parseOrders(response, market, since, limit);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchMyTrades', symbol);
    const request = this.historyRequest(market, since, limit, params);
    const response = await this.privateGetOpenapiV1MyTrades(request);
    return this.parseTrades(response, market, since, limit);
  }

  override async fetchOrderTrades(id: string, symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // Checked here first so that the error names this method and not fetchMyTrades, which needs
    // the symbol too.
    this.checkRequiredArgument('fetchOrderTrades', symbol, 'symbol');
    return this.fetchMyTrades(symbol, since, limit, { orderId: id, ...params });
  }

  private historyRequest(market: Market, since: Int, limit: Int, params: Dict): Dict {
    // `since` becomes `startTime`, and the end of the window is handled under the name `endTime`.
    // Both histories rely on this, so a change affects closed orders and trades alike.
    const terms = { symbol: market.id, startTime: since, limit };
    const [request, query] = this.handleUntilOption('endTime', terms, params);
    return { ...request, ...query };
  }

  override parseOrder(raw: Dict, market?: Market) {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market);
    // Serves answers to new, canceled and fetched orders, which is why the time has two possible
    // names. A stop price of zero means no trigger and is omitted. The key `cummulativeQuoteQty`
    // must keep its spelling, or the cost is lost. Any `fills` are passed on as the order's
    // trades.
    const order = {
      id: this.safeString(raw, 'orderId'),
      clientOrderId: this.safeString(raw, 'clientOrderId'),
      timestamp: this.safeInteger2(raw, 'time', 'transactTime'),
      status: this.parseOrderStatus(this.safeString(raw, 'status')),
      symbol: own.symbol,
      type: this.parseOrderType(this.safeString(raw, 'type')),
      timeInForce: this.safeText(raw, 'timeInForce'),
      side: this.parseOrderSide(this.safeString(raw, 'side')),
      price: this.safeString(raw, 'price'),
      triggerPrice: this.omitZero(this.safeText(raw, 'stopPrice')),
      amount: this.safeString(raw, 'origQty'),
      filled: this.safeString(raw, 'executedQty'),
      cost: this.safeString(raw, 'cummulativeQuoteQty'),
      trades: this.safeRecords(raw, 'fills'),
      info: raw,
    };
    return this.safeOrder(order, own);
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  parseOrderType(type: Str): Str {
    // The way back loses detail: LIMIT_MAKER reads as "limit" and STOP_LOSS as "market". The exact
    // type remains in the order's `info`.
    return this.translate(orderTypes, type);
  }

  parseOrderSide(side: Str): Str {
    return this.translate(orderSides, side);
  }
}
