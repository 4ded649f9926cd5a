/*
 * Places, changes, cancels and lists orders and own trades, choosing between spot, stop and margin
 * endpoints. Methods load the markets, take the margin mode out of the parameters, send the
 * request and hand the answer to one of the parsers. Order requests are built by the parent class,
 * and parseOrder reads the answers of all these endpoints, including the trade sum that fetchOrder
 * receives. Spot answers often group records by pair and leave out the status, so the listing
 * methods flatten the groups and supply the status themselves.
 */
import { BadRequest, OrderNotFound } from '../../base/errors.ts';
import type { Dict, Int, Market, Num, Order, OrderSide, OrderType, Str } from '../../base/records.ts';
import { MILLISECONDS_PER_NANOSECOND, PAGE_SIZE } from './core.ts';
import { ExmoOrderRequests } from './orderRequests.ts';

/** Orders and own trades. The parameter `marginMode: 'isolated'` means those of the margin wallet. */
export class ExmoOrders extends ExmoOrderRequests {
  /**
   * `amount` is in the base currency. Parameters: `clientOrderId` (an integer), `triggerPrice` (on spot only for market
   * orders), `marginMode: 'isolated'` with `leverage`; on spot orders that do not wait also `postOnly`, `timeInForce`
   * and, at the market, `cost`.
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
    const [isMargin, query] = this.handleIsolatedAndParams('createOrder', params);
    // The three request builders take their arguments in exactly this order. The constant tuple
    // lets one list be spread into whichever is chosen.
    const order = [symbol, type, side, amount, price, query] as const;
    let response;
    // Margin is tested first, because a margin order with a trigger price goes to the margin
    // endpoint and carries the trigger as stop_price. Only spot orders reach the separate stop
    // endpoint.
    if (isMargin) {
      response = await this.privatePostMarginUserOrderCreate(this.createMarginOrderRequest(...order));
    } else if (this.triggerPriceOf(symbol, query)) {
      response = await this.privatePostStopMarketOrderCreate(this.createStopOrderRequest(...order));
    } else {
      response = await this.privatePostOrderCreate(this.createSpotOrderRequest(...order));
    }
    return this.requireOrderId(this.parseOrder(response, market));
  }

  override async createMarketBuyOrderWithCost(symbol: string, cost: number, params: Dict = {}) {
    return this.createSpotOrderWithCost(symbol, 'buy', cost, params);
  }

  override async createMarketSellOrderWithCost(symbol: string, cost: number, params: Dict = {}) {
    return this.createSpotOrderWithCost(symbol, 'sell', cost, params);
  }

  /** Changes amount, price or `triggerPrice` of a margin order; type and side stay. */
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
    const [marginMode, query] = this.handleMarginModeAndParams('editOrder', params);
    // Anything but isolated is refused before a request is sent, also when no margin mode is
    // known.
    if (marginMode !== 'isolated') {
      throw new BadRequest(`${this.id} editOrder() can only be used for isolated margin orders`);
    }
    // `type` and `side` are part of the signature but are not sent.
    const request = this.editOrderRequest(id, market.symbol, amount, price, query);
    const response = await this.privatePostMarginUserOrderUpdate(request);
    // A change is confirmed by a dictionary without an error, which may be empty.
    this.requireOrderProof(this.isDictionary(response), 'editOrder');
    return this.parseOrder(response);
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    // The trigger flag is taken out even for margin orders, so it is not sent along; there it
    // makes no difference to the endpoint.
    const [isTrigger, others] = this.handleTriggerAndParams(params);
    const [isMargin, query] = this.handleIsolatedAndParams('cancelOrder', others);
    if (isMargin)
      return this.parseOrder(await this.privatePostMarginUserOrderCancel({ order_id: id, ...query }));
    // A stop order is cancelled by its parent_order_id, an ordinary one by its order_id.
    // parseOrder accepts either name as the id.
    const response = isTrigger
      ? await this.privatePostStopMarketOrderCancel({ parent_order_id: id, ...query })
      : await this.privatePostOrderCancel({ order_id: id, ...query });
    return this.parseOrder(response);
  }

  /** The exchange knows a spot order only by its trades: one without any raises `OrderNotFound`. */
  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}): Promise<Order> {
    await this.loadMarkets();
    const response = await this.privatePostOrderTrades({ order_id: id, ...params });
    // The answer sums up the order's trades instead of describing the order, so symbol and amount
    // are derived from the currencies that came in and went out.
    const order = this.parseOrder(this.recordOf(response));
    // Either an id or a symbol is enough to accept the answer; only the lack of both means that
    // nothing was found.
    if (!order.id && !order.symbol)
      throw new OrderNotFound(`${this.id} fetchOrder() could not find the order`);
    // The id that was asked for goes before one found in the answer.
    return { ...order, id: this.safeText({ id }, 'id') ?? order.id };
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [marginMode, query] = this.handleMarginModeAndParams('fetchOpenOrders', params);
    // parseOrder takes the status from order_status alone, so "open" is handed along for lists
    // that hold nothing but open orders.
    const fields = { ...query, status: 'open' };
    // Cross is accepted here next to isolated, and both read the same margin list.
    if (marginMode === 'isolated' || marginMode === 'cross') {
      const response = await this.privatePostMarginUserOrderList(query);
      return this.parseOrders(this.safeList(response, 'orders'), market, since, limit, fields);
    }
    // The spot answer maps pair ids to lists. `since` and `limit` are left undefined here and
    // applied once to the joined list: a limit of 10 over three pairs would otherwise let through
    // up to 30 orders.
    const orders = this.entriesOf(await this.privatePostUserOpenOrders(query)).flatMap(([id, list]) =>
      this.parseOrders(list, this.safeMarket(id, undefined, '_'), undefined, undefined, fields),
    );
    return this.cutToMarket(orders, market, since, limit);
  }

  override async fetchCanceledOrders(symbol?: Str, since?: Int, limit: Int = PAGE_SIZE, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [isMargin, query] = this.handleIsolatedAndParams('fetchOrders', params);
    // The query comes last, so a caller can set another `offset` to reach older pages.
    const request = { limit, offset: 0, ...query };
    const page = this.limitOfAnswer('fetchCanceledOrders', params, limit);
    if (!isMargin) {
      const response = await this.privatePostUserCancelledOrders(request);
      // This endpoint returns cancelled orders only, so their status is supplied here and not read
      // from them.
      return this.parseOrders(response, market, since, page, { ...query, status: 'canceled' });
    }
    const response = await this.privatePostMarginUserOrderHistory(request);
    const orders = this.parseOrders(this.safeList(response, 'items'), market, since, page);
    // The margin history mixes orders of different statuses. The limit is applied before this
    // filter, so the result may hold fewer orders than asked for.
    return orders.filter(({ status }) => status === 'canceled');
  }

  override async fetchOrderTrades(id: string, symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [isMargin, query] = this.handleIsolatedAndParams('fetchOrderTrades', params);
    const request = { order_id: id, ...query };
    const response = isMargin
      ? await this.privatePostMarginUserOrderTrades(request)
      : await this.privatePostOrderTrades(request);
    return this.parseTrades(this.safeList(response, 'trades'), market, since, limit);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit: Int = PAGE_SIZE, params: Dict = {}) {
    // Checked before the markets are loaded, so a missing symbol costs no request.
    this.checkRequiredArgument('fetchMyTrades', symbol, 'symbol');
    const refusal = 'only isolated margin is supported';
    const [isMargin, query] = this.handleIsolatedAndParams('fetchMyTrades', params, refusal);
    await this.loadMarkets();
    // The margin endpoint calls the pair pair_name, the spot endpoint calls it pair.
    const request = { [isMargin ? 'pair_name' : 'pair']: this.marketId(symbol), limit, offset: 0, ...query };
    // Margin wraps the map of pairs in a "trades" field, while on spot the answer is the map
    // itself. Both then have the same shape for the loop below.
    const byPair = isMargin
      ? this.safeDict(await this.privatePostMarginTrades(request), 'trades')
      : await this.privatePostUserTrades(request);
    const page = this.limitOfAnswer('fetchMyTrades', params, limit);
    const trades = this.entriesOf(byPair).flatMap(([id, list]) =>
      this.parseTrades(list, this.safeMarket(id, undefined, '_'), since, page),
    );
    // The limit above held for each pair alone; this applies it to the joined list.
    return this.filterBySinceLimit(trades, since, page);
  }

  /**
   * "cancelled" and "canceled" both become "canceled". Other statuses pass unchanged, and
   * undefined stays undefined.
   */
  parseStatus(status: Str): Str {
    return status?.includes('cancel') ? 'canceled' : status;
  }

  /** Spot counts in seconds, margin in nanoseconds. */
  protected creationTimeOf(raw: Dict): Int {
    // The number of digits tells the unit: 1700000000 has 10 and is multiplied by 1000,
    // 1700000000000000000 has 19 and counts as nanoseconds; both mean the same moment. A missing
    // value is treated as seconds, and parseOrder then falls back to other time fields.
    const isInSeconds = this.safeString(raw, 'created', '').length < 19;
    return this.safeIntegerProduct(raw, 'created', isInSeconds ? 1000 : MILLISECONDS_PER_NANOSECOND);
  }

  /** Also reads the sum of an order's trades, which tells what came in and what went out. */
  override parseOrder(raw: Dict, market?: Market): Order {
    const type = this.safeString2(raw, 'type', 'order_type');
    const side = this.parseSide(type);
    // Seen from the user, a buy brings the base currency in and sends the quote out. Any other
    // side, also an unknown one, is read the opposite way.
    const [baseWay, quoteWay] = side === 'buy' ? ['in', 'out'] : ['out', 'in'];
    const baseId = this.safeText(raw, `${baseWay}_currency`);
    const quoteId = this.safeText(raw, `${quoteWay}_currency`);
    // An explicit pair wins. Otherwise a sale with BTC out and USDT in gives "BTC_USDT"; if one of
    // the two is missing no id is built, and the market passed in serves as fallback.
    const marketId = this.safeText(raw, 'pair') ?? (baseId && quoteId && `${baseId}_${quoteId}`);
    const own = this.safeMarket(marketId, market, '_');
    // A raw type of "buy" or "sell" tells only the side, so the order type stays undefined.
    // Without a quantity, the amount comes from the base currency's flow: in_amount for a buy,
    // out_amount for a sell. A stop price of zero means that there is no trigger.
    return this.safeOrder(
      {
        id: this.safeString2(raw, 'order_id', 'parent_order_id'),
        clientOrderId: this.safeString(raw, 'client_id'),
        timestamp:
          this.creationTimeOf(raw) ??
          this.safeIntegerProduct(raw, 'event_time', MILLISECONDS_PER_NANOSECOND) ??
          this.safeTimestamp(raw, 'date'),
        lastTradeTimestamp: this.safeIntegerProduct(raw, 'updated', MILLISECONDS_PER_NANOSECOND),
        status: this.parseStatus(this.safeString(raw, 'order_status')),
        symbol: own.symbol,
        type: type === 'buy' || type === 'sell' ? undefined : type,
        side,
        price: this.safeString(raw, 'price'),
        triggerPrice: this.omitZero(this.safeString(raw, 'stop_price')),
        amount: this.safeString2(raw, 'quantity', `${baseWay}_amount`),
        trades: this.safeList(raw, 'trades'),
        info: raw,
      },
      own,
    );
  }
}
