/*
 * Builds and signs orders, sends and cancels them, and reads orders and fills back. `createOrder`
 * leaves the work to `createOrderRequest`, which settles trigger, time in force and lifetime
 * before it signs, as the signature must cover the finished order. `checkNewOrder` takes the same
 * path without sending. Replies go through `parseOrder`, which handles full orders as well as bare
 * acknowledgements. The counter behind generated client ids lives in `options`.
 */
import { ArgumentsRequired, NotSupported, OperationRejected, OrderNotFound } from '../../base/errors.ts';
import type { Dict, Int, Market, Num, Order, OrderSide, OrderType, Str } from '../../base/records.ts';
import { invertFlatStringDictionary } from '../../base/support/index.ts';
import { GrvtMarketData } from './marketData.ts';

const orderStatuses = {
  PENDING: 'pending',
  OPEN: 'open',
  FILLED: 'closed',
  REJECTED: 'rejected',
  CANCELLED: 'canceled',
};

/**
 * Used in both directions: as it stands to read orders, and inverted below to send them.
 */
const timesInForce = { GOOD_TILL_TIME: 'GTC', IMMEDIATE_OR_CANCEL: 'IOC', FILL_OR_KILL: 'FOK' };
/**
 * The median is the one price source listed here because its name differs at the exchange.
 */
const triggerPriceTypes = { MEDIAN: 'MID' };
/**
 * Such orders never rest in the book, so without a trigger they need no long-lived signature.
 */
const immediate = ['IMMEDIATE_OR_CANCEL', 'FILL_OR_KILL'];
/**
 * The exchange has no separate word for post-only. "PO" is sent as GOOD_TILL_TIME, and the order's
 * `post_only` field says the rest.
 */
const ownTimesInForce = { ...invertFlatStringDictionary(timesInForce), PO: 'GOOD_TILL_TIME' };

/** An order ends with its signature, for which the exchange allows 30 days. */
const ORDER_SECONDS = 29 * 86_400;

/** Places, cancels and asks for orders, and their fills. */
export class GrvtOrders extends GrvtMarketData {
  /**
   * A trigger also reads `triggerPriceType` ("last", "mark", "index", "median") and `closePosition`. An order that rests
   * or waits ends after 29 days, or after as many seconds as the option `expirationSeconds` says.
   */
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Promise<Order> {
    await this.loadMarketsAndSignIn();
    const request = this.createOrderRequest(symbol, type, side, amount, price, params);
    const response = await this.privateTradingPostFullV1CreateOrder(request);
    return this.requireOrderId(this.parseOrder(this.recordOf(response.result), this.market(symbol)));
  }

  /**
   * Runs every check and even signs, but sends nothing. Where no client id is given it still uses
   * up a number from `requestId`.
   */
  protected override async checkNewOrder(...order: Parameters<GrvtOrders['createOrder']>) {
    await this.loadMarketsAndSignIn();
    this.createOrderRequest(...order);
  }

  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const market = this.market(symbol);
    this.checkRequiredArgument('createOrder', amount, 'amount');
    this.checkOrderArguments(market, type, side, amount, price);
    const isBuy = side === 'buy';
    const [trigger, afterTrigger] = this.triggerOf(symbol, isBuy, params);
    // These names are taken out so that `refuseUnreadParameters` sees just what nobody reads;
    // several are then read from `params` itself. A newly supported parameter has to be added
    // here, or it would be refused.
    const { clientOrderId, builderFee, reduceOnly, postOnly, post_only, timeInForce, ...rest } = afterTrigger;
    // The sub-account id is split off because it belongs inside the signed order, while the
    // remaining query travels beside it.
    const { sub_account_id, ...query } = this.withSubAccount(
      this.refuseUnreadParameters('createOrder', rest),
    );
    const builder = this.builderAddress(params);
    const time_in_force = this.timeInForceOf(params);
    // A limit order that is good till cancelled waits, and so does anything with a trigger, even
    // an immediate one. A plain market order or an untriggered IOC does not, and gets the default
    // signature lifetime.
    const waits = trigger !== undefined || (type !== 'market' && !immediate.includes(time_in_force));
    // A generated client id joins the nonce, three zeros and the counter: 1712345678901 and 7 give
    // "17123456789010007". A market order has a null price. The builder fields are left out
    // altogether when there is no builder.
    const order = {
      sub_account_id,
      time_in_force,
      legs: [
        {
          instrument: market.id,
          size: this.amountToPrecision(symbol, amount),
          limit_price: type === 'market' ? null : (this.priceToPrecision(symbol, price) ?? null),
          is_buying_asset: isBuy,
        },
      ],
      signature: this.defaultSignature(waits ? ORDER_SECONDS : undefined),
      metadata: {
        client_order_id: this.safeText(params, 'clientOrderId') ?? `${this.nonce()}000${this.requestId()}`,
        trigger,
      },
      is_market: type === 'market',
      post_only: this.isPostOnly(type === 'market', undefined, params),
      reduce_only: Boolean(reduceOnly),
      ...(builder && { builder, builder_fee: this.safeString(this.options, 'builderRate') }),
    };
    // The signed type has to agree with the fields present, so an order with a builder needs the
    // type that includes it.
    const typeName = builder ? 'EIP712_ORDER_WITH_BUILDER_TYPE' : 'EIP712_ORDER_TYPE';
    return { order: this.createSignedRequest(order, typeName), ...query };
  }

  /**
   * The first call gives 1, and each later one adds 1, so two orders made with the same nonce
   * still get different ids.
   */
  requestId(): number {
    this.options.requestId = this.safeInteger(this.options, 'requestId', 0) + 1;
    return this.options.requestId;
  }

  private timeInForceOf(params: Dict): string {
    // Lower case is accepted, and a missing value means GTC: "ioc" becomes IMMEDIATE_OR_CANCEL.
    const word = this.translate(ownTimesInForce, this.safeStringUpper(params, 'timeInForce') || 'GTC');
    // A result of zero marks a word that has no number for the signature, so it is refused before
    // anything is signed.
    if (this.timeInForceToInt(word) !== 0) return word;
    throw new NotSupported(`${this.id} createOrder() does not support the timeInForce ${word}`);
  }

  /** The exchange knows no direction: a stop loss buys on a rising price and sells on a falling one. */
  private triggerOf(symbol: string, isBuy: boolean, params: Dict): [trigger: Dict | undefined, params: Dict] {
    this.refuseSeveralTriggers('createOrder', params);
    const [triggerPrice, stopLossPrice, takeProfitPrice, afterPrices] = this.handleTriggerPricesAndParams(
      symbol,
      params,
    );
    const { triggerPriceType, closePosition, ...rest } = afterPrices;
    // Several triggers at once were refused above, so the order of these fallbacks does not decide
    // between competing prices.
    const price = triggerPrice ?? stopLossPrice ?? takeProfitPrice;
    if (price === undefined) {
      if (!closePosition) return [undefined, rest];
      throw new NotSupported(`${this.id} createOrder() supports closePosition only with a trigger`);
    }
    // The direction is taken out of the query here even for stop-loss and take-profit prices,
    // whose kind is already known.
    const [direction, query] = this.handleTriggerDirectionAndParams(rest, undefined, true);
    if (triggerPrice !== undefined && direction === undefined) {
      throw new ArgumentsRequired(
        `${this.id} createOrder() requires a triggerDirection parameter when triggerPrice is specified, must be "ascending" or "descending"`,
      );
    }
    // For a plain trigger, a buy with "ascending" or a sell with "descending" is a stop loss; the
    // two other pairings take profit. Otherwise the presence of a stop-loss price decides.
    const isStopLoss = triggerPrice === undefined ? stopLossPrice : isBuy === (direction === 'ascending');
    const tpsl = {
      trigger_by: this.translate(triggerPriceTypes, this.safeStringUpper(params, 'triggerPriceType', 'LAST')),
      trigger_price: price,
      close_position: this.safeBool(params, 'closePosition', false),
    };
    return [{ trigger_type: isStopLoss ? 'STOP_LOSS' : 'TAKE_PROFIT', tpsl }, query];
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarketsAndSignIn();
    const response = await this.privateTradingPostFullV1CancelOrder(this.namingOrder(id, params));
    this.requireOrderProof(this.isAcknowledged(response), 'cancelOrder');
    // An acknowledgement holds no order details, so the returned order carries little beyond
    // `info`.
    return this.parseOrder(response.result);
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    await this.loadMarketsAndSignIn();
    const market = this.marketOrNull(symbol);
    // Without a symbol both the currency filter and the kind are left open, so the request names
    // no market at all.
    const filter = { ...this.marketFilter(market), kind: market && ['PERPETUAL'] };
    const response = await this.privateTradingPostFullV1CancelAllOrders(
      this.withSubAccount({ ...filter, ...params }),
    );
    this.requireOrderProof(this.isAcknowledged(response), 'cancelAllOrders');
    // The list holds one entry for the acknowledgement, not one for each cancelled order.
    return [this.parseOrder(response.result)];
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarketsAndSignIn();
    try {
      const response = await this.privateTradingPostFullV1Order(this.namingOrder(id, params));
      return this.parseFoundOrder(response.result);
    } catch (cause) {
      // The pattern accepts the code with or without quotes, and the word boundary keeps 10041
      // from passing as 1004. Other rejections are rethrown as they came.
      const isUnknown = cause instanceof OperationRejected && /"code":\s*"?1004\b/.test(cause.message);
      throw isUnknown ? new OrderNotFound(cause.message, { cause }) : cause;
    }
  }

  private namingOrder(id: string, params: Dict): Dict {
    // A client id in either spelling takes the place of `id`, so the request names the order in
    // one way only.
    const [clientOrderId, query] = this.handleParamString2(params, 'clientOrderId', 'client_order_id');
    const name = clientOrderId === undefined ? { order_id: id } : { client_order_id: clientOrderId };
    return this.withSubAccount({ ...name, ...query });
  }

  override async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarketsAndSignIn();
    const market = this.marketOrNull(symbol);
    const request = this.historyRequest(this.marketFilter(market), since, limit, params);
    const response = await this.privateTradingPostFullV1OrderHistory(this.withSubAccount(request));
    return this.parseOrders(response.result, market, this.startOfCaller(params, since), limit);
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarketsAndSignIn();
    const market = this.marketOrNull(symbol);
    // The request carries neither market nor time nor limit; those are given to the parser
    // together with the reply.
    const response = await this.privateTradingPostFullV1OpenOrders(this.withSubAccount(params));
    return this.parseOrders(response.result, market, since, limit);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarketsAndSignIn();
    if (this.wantsPages('fetchMyTrades', params)) {
      return this.fetchPaginatedCallDynamic('fetchMyTrades', symbol, since, limit, params);
    }
    const request = this.historyRequest(this.marketFilter(this.marketOrNull(symbol)), since, limit, params);
    const response = await this.privateTradingPostFullV1FillHistory(this.withSubAccount(request));
    // No market is passed on, as each fill names its own instrument and `parseTrade` looks it up.
    return this.parseTrades(response.result, undefined, since, limit);
  }

  /** Of an order with several legs, the first one counts. */
  override parseOrder(raw: Dict, market?: Market): Order {
    // Replies to cancellations carry `ack` in place of an order, so there are no legs or state to
    // read.
    if (this.safeValue(raw, 'ack') !== undefined) return this.safeOrder({ info: raw });
    const legs = this.safeRecords(raw, 'legs');
    const [leg] = legs;
    const own = this.safeNamedMarket(this.safeString(leg, 'instrument'), market);
    const postOnly = this.safeBool(raw, 'post_only');
    // With no legs the side stays undefined instead of turning into "sell". Filled size and
    // average price are lists with the first leg at index 0. A trigger price of zero means there
    // is none. A post-only order is reported as "PO", which undoes the mapping used when sending.
    const order = {
      id: this.safeString(raw, 'order_id'),
      clientOrderId: this.safeString(raw.metadata, 'client_order_id'),
      timestamp: this.timeOf(raw.metadata, 'create_time'),
      lastUpdateTimestamp: this.timeOf(raw.state, 'update_time'),
      symbol: own.symbol,
      type: this.safeBool(raw, 'is_market') ? 'market' : 'limit',
      timeInForce: postOnly ? 'PO' : this.parseTimeInForce(this.safeString(raw, 'time_in_force')),
      postOnly,
      reduceOnly: this.safeBool(raw, 'reduce_only'),
      side: leg && (this.safeBool(leg, 'is_buying_asset') ? 'buy' : 'sell'),
      price: this.safeString(leg, 'limit_price'),
      triggerPrice: this.omitZero(this.safeString(raw.metadata?.trigger?.tpsl, 'trigger_price')),
      amount: this.safeString(leg, 'size'),
      filled: this.safeString(this.safeList(raw.state, 'traded_size'), 0),
      average: this.safeString(this.safeList(raw.state, 'avg_fill_price'), 0),
      status: this.parseOrderStatus(this.safeString(raw.state, 'status')),
      isMultiLeg: legs.length > 1,
      info: raw,
    };
    return this.safeOrder(order, own);
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  parseTimeInForce(timeInForce: Str): Str {
    return this.translate(timesInForce, timeInForce);
  }
}
