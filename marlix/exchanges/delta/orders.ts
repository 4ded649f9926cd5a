/*
 * Turns unified order calls into requests to the exchange, and its answers back into unified
 * orders and trades. On creation the parameters run through a chain of handlers: each takes out
 * the names it understands and hands on the others, and what remains at the end goes to the check
 * of unread parameters. Symbols become product numbers on the way out, so the markets must be
 * loaded first. On the way back `parseOrder` finds the market by that number, even if the caller
 * named no symbol. Open and closed orders share one path and differ only in the endpoint.
 */
import { givenParameters } from '../../base/givenParameters.ts';
import type { Dict, Int, Market, Num, Order, OrderSide, OrderType, Str } from '../../base/records.ts';
import { DeltaMarketData } from './marketData.ts';

/**
 * A `pending` order counts as open, and `cancelled` gets the unified spelling with one "l".
 */
const orderStatuses = { open: 'open', pending: 'open', closed: 'closed', cancelled: 'canceled' };
/**
 * The keys are the unified words for `triggerPriceType`, the values what `stop_trigger_method` is
 * sent as: `mark` becomes `mark_price`.
 */
const watchedPrices = { last: 'last_traded_price', mark: 'mark_price', index: 'spot_price' };
/**
 * The values are beginnings of names. `handleExits` adds `_price` for the trigger and
 * `_limit_price` for the limit.
 */
const exitFields = { stopLoss: 'bracket_stop_loss', takeProfit: 'bracket_take_profit' };
/** Beside the exchange's own names for the prices of stops and exits, ours would be lost. */
const ownStopPrices = /^(stop_price|trail_amount|bracket_.*(price|amount))$/;
/** Documented as texts, and shown as plain values. */
const flags = { true: true, false: false };

/** Places, changes, cancels and lists orders; and own trades. */
export class DeltaOrders extends DeltaMarketData {
  /** A `triggerPrice` is that of a stop: a sale waits for a fall, a purchase for a rise. */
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
    // Only a limit order has its price sent. With another type the price goes to
    // `refuseUnsentPrice`, as it would otherwise be missing from the request without notice.
    if (type === 'limit') this.checkRequiredArgument('createOrder', price, 'price');
    else this.refuseUnsentPrice('createOrder', type, price);
    // The type gets an ending, so `limit` is sent as `limit_order`; `parseOrder` takes it off
    // again. The terms are spread last, so a name among them wins over the same name above.
    const response = await this.privatePostOrders({
      product_id: this.productId(market),
      size: this.amountToPrecision(symbol, amount),
      side,
      order_type: `${type}_order`,
      limit_price: type === 'limit' ? this.priceToPrecision(symbol, price) : undefined,
      ...this.orderTerms(symbol, type, params),
    });
    return this.requireOrderId(this.parseOrder(this.resultOf(response), market));
  }

  /**
   * Each step returns its own terms and the parameters it did not take, and the next step must
   * work on those. A step that read from `params` again would bring names back that were already
   * handled, and the last check would meet them as unread.
   */
  private orderTerms(symbol: string, type: OrderType, params: Dict): Dict {
    const [isPostOnly, afterPostOnly] = this.handlePostOnly(type === 'market', false, params);
    const [stops, afterStops] = this.handleStops(symbol, afterPostOnly);
    const [time_in_force, afterTime] = this.takeOwnTimeInForce({ IOC: 'ioc' }, afterStops);
    // Both spellings of the client's id are taken out, and the unified one wins when both are
    // given. A false `reduceOnly` or post-only turns into undefined, not into false.
    const { clientOrderId, client_order_id, reduceOnly, ...rest } = afterTime;
    return {
      client_order_id: clientOrderId ?? client_order_id,
      reduce_only: reduceOnly ? true : undefined,
      post_only: isPostOnly || undefined,
      time_in_force,
      ...stops,
      ...this.refuseUnreadParameters('createOrder', rest),
    };
  }

  /** An order waits for its trigger or brings exits along. What is left unread is refused. */
  private handleStops(symbol: string, params: Dict): [terms: Dict, params: Dict] {
    // The name alone counts, whatever its value: `bracket_stop_loss_price` matches,
    // `stop_trigger_method` does not. With such a name present no unified price is read. A
    // `triggerPrice` beside it stays in the parameters and so reaches the check of unread ones in
    // `orderTerms`.
    const hasOwnPrices = Object.keys(params).some((name) => ownStopPrices.test(name));
    const trigger = hasOwnPrices ? undefined : this.safeNumber2(params, 'triggerPrice', 'stopPrice');
    // Without a trigger price there is nothing to watch, so the table is empty and no word for the
    // price type has a translation.
    const words = trigger === undefined ? {} : watchedPrices;
    const [method, query] = this.handleTriggerPriceType('createOrder', params, 'triggerPriceType', words);
    if (hasOwnPrices) return [{}, query];
    // Trigger and exits exclude each other. Exits are read only without a trigger; beside one,
    // `stopLoss` and `takeProfit` stay in the parameters and meet the check of unread ones.
    if (trigger === undefined) return this.handleExits(symbol, query);
    const stop_price = this.priceToPrecision(symbol, trigger);
    const terms = { stop_order_type: 'stop_loss_order', stop_price, stop_trigger_method: method };
    return [terms, this.omit(query, 'triggerPrice', 'stopPrice')];
  }

  private handleExits(symbol: string, params: Dict): [terms: Dict, params: Dict] {
    // Only exits given as objects are taken. A bare number as `stopLoss` is not, and stays among
    // the parameters handed back.
    const exits = Object.entries(exitFields).filter(([name]) => this.isDictionary(params[name]));
    const terms: Dict = {};
    for (const [name, field] of exits) {
      // `priceType` is a second name for `triggerPriceType` and serves only where the latter is
      // undefined.
      const { triggerPrice, price, priceType, triggerPriceType = priceType } = givenParameters(params[name]);
      // `|| undefined` makes a trigger price of 0 or an empty text count as missing.
      this.checkRequiredArgument('createOrder', triggerPrice || undefined, `${name}.triggerPrice`);
      // Called for its check only, with no words to translate to; its result does not enter the
      // terms.
      this.handleTriggerPriceType('createOrder', { triggerPriceType }, 'triggerPriceType', {});
      // A `takeProfit` of `{ triggerPrice: 70, price: 69 }` fills `bracket_take_profit_price` with
      // 70 and `bracket_take_profit_limit_price` with 69, each brought to the precision of the
      // market.
      terms[`${field}_price`] = this.priceToPrecision(symbol, triggerPrice);
      terms[`${field}_limit_price`] = this.priceToPrecision(symbol, price);
    }
    return [terms, this.omit(params, ...exits.map(([name]) => name))];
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
    // Taken out so that it does not count as unread. Unlike in `orderTerms`, no `|| undefined`
    // follows, so an explicit false is not turned into undefined.
    const [postOnly, query] = this.handleParamBool(params, 'postOnly');
    // An amount left out must stay undefined, since `Number(undefined)` would be NaN. One that is
    // given is first brought to the market's precision, then made a number.
    const response = await this.privatePutOrders({
      id: this.orderIdAsNumber('editOrder', id),
      product_id: this.productId(market),
      size: amount === undefined ? undefined : Number(this.amountToPrecision(symbol, amount)),
      limit_price: this.priceToPrecision(symbol, price),
      post_only: postOnly,
      ...this.refuseUnreadParameters('editOrder', query),
    });
    return this.requireOrderId(this.parseOrder(this.resultOf(response), market), 'editOrder');
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    const market = await this.requiredMarket('cancelOrder', symbol);
    // The exchange is told the product beside the order's id, hence the need for a symbol.
    const request = { id: this.orderIdAsNumber('cancelOrder', id), product_id: this.productId(market) };
    const response = await this.privateDeleteOrders({ ...request, ...params });
    return this.requireOrderId(this.parseOrder(this.resultOf(response), market), 'cancelOrder');
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    this.checkRequiredArgument('cancelAllOrders', symbol, 'symbol');
    await this.loadMarkets();
    const request = { product_id: this.productId(this.market(symbol)) };
    // The result is a list of one order that carries the raw answer in `info`; it does not list
    // the cancelled orders.
    return [this.safeOrder({ info: await this.privateDeleteOrdersAll({ ...request, ...params }) })];
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const { clientOrderId, client_oid, clientOid, ...rest } = params;
    // `||` skips empty texts as well, so the first of the three names with a real value is used.
    const clientId = clientOrderId || client_oid || clientOid;
    // A client's id decides the endpoint, and `id` is then not sent at all.
    const response = clientId
      ? await this.privateGetOrdersClientOrderIdClientOid({ client_oid: clientId, ...rest })
      : await this.privateGetOrdersOrderId({ order_id: id || undefined, ...rest });
    return this.parseFoundOrder(this.resultOf(response), market);
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchOrdersWithMethod('privateGetOrders', symbol, since, limit, params);
  }

  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchOrdersWithMethod('privateGetOrdersHistory', symbol, since, limit, params);
  }

  async fetchOrdersWithMethod(
    method: 'privateGetOrders' | 'privateGetOrdersHistory',
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<Order[]> {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // Without a symbol the filter is undefined, and the list is not narrowed to one product.
    const filter = { product_ids: market && this.productId(market) };
    const request = this.historyRequest(filter, since, limit, params);
    const response =
      method === 'privateGetOrders'
        ? await this.privateGetOrders(request)
        : await this.privateGetOrdersHistory(request);
    return this.parseOrders(this.resultsOf(response), market, this.startOfCaller(params, since), limit);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // Fills name their product, so those of an expired option can be picked from all.
    const request = this.historyRequest({ product_ids: market?.numericId }, since, limit, params);
    const response = await this.privateGetFills(request);
    return this.parseTrades(this.resultsOf(response), market, since, limit);
  }

  override parseOrder(raw: Dict, market?: Market): Order {
    const productId = this.safeString(raw, 'product_id', '');
    // The product named in the answer comes first, then the market passed in, then a makeshift
    // one. An order of another product therefore does not get the symbol of the caller's market.
    const own: Market =
      this.safeValue(this.options.marketsByNumericId, productId, market) ??
      this.unlistedMarket(raw, productId);
    // The text "0" is truthy, so a commission of zero still yields a fee; only a missing one
    // yields none.
    const commission = this.safeText(raw, 'paid_commission');
    // Amounts and prices stay texts here. The two flags are looked up by their text, so "true"
    // becomes true, while a missing flag is looked up as an empty text and finds no entry.
    return this.safeOrder(
      {
        id: this.safeString(raw, 'id'),
        clientOrderId: this.safeString(raw, 'client_order_id'),
        timestamp: this.parse8601(raw.created_at) ?? this.timeOf(raw, 'created_at'),
        symbol: own.symbol,
        type: this.safeString(raw, 'order_type')?.replace('_order', ''),
        side: this.safeString(raw, 'side'),
        price: this.safeString(raw, 'limit_price'),
        amount: this.safeString(raw, 'size'),
        remaining: this.safeString(raw, 'unfilled_size'),
        average: this.safeString(raw, 'average_fill_price'),
        triggerPrice: this.safeString(raw, 'stop_price'),
        postOnly: this.safeBool(flags, this.safeString(raw, 'post_only', '')),
        reduceOnly: this.safeBool(flags, this.safeString(raw, 'reduce_only', '')),
        status: this.parseOrderStatus(this.safeString(raw, 'state')),
        fee: commission && { cost: commission, currency: this.settleCodeOf(own.info) ?? own.settle },
        info: raw,
      },
      own,
    );
  }

  /** A past order may name its contract by a number only, which does not tell how much one of them counts. */
  private unlistedMarket(raw: Dict, symbol: string): Market {
    // With no name either, the product number stands in as the symbol: product 27 gives the symbol
    // "27", marked as a contract. Without a number the symbol is empty and it is not marked so.
    const marketId = this.safeText(raw, 'product_symbol');
    return marketId
      ? this.safeMarket(marketId)
      : this.safeMarketStructure({ symbol, contract: symbol !== '' });
  }

  parseOrderStatus(state: Str): Str {
    return this.translate(orderStatuses, state);
  }
}
