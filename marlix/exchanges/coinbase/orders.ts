/*
 * Places, previews, edits and cancels orders, and turns the answers into order records. A new
 * order passes readStop and orderConfiguration, which pick out the params they understand; what is
 * left goes through refuseUnreadParameters before anything is sent. New and edited orders share
 * parseAccepted, which either returns an order or raises. Markets are loaded first, since symbols,
 * precision and quote currencies depend on them. An answer that leaves the fate of an order open
 * is not taken for success: requireOrderProof or requireOrderId checks it.
 */
import { BadRequest, ExchangeError, NotSupported, OrderNotFound } from '../../base/errors.ts';
import type { Dict, Market, Num, Order, OrderSide, OrderType, Str } from '../../base/records.ts';
import { CoinbaseFunds } from './funds.ts';

/**
 * An order that waits for an edit or a cancel still counts as open. Expired and failed orders come
 * out as canceled, with no status of their own.
 */
const orderStatuses = {
  PENDING: 'open',
  QUEUED: 'open',
  OPEN: 'open',
  EDIT_QUEUED: 'open',
  CANCEL_QUEUED: 'open',
  FILLED: 'closed',
  CANCELLED: 'canceled',
  EXPIRED: 'canceled',
  FAILED: 'canceled',
};

/**
 * Both stop types count as limit orders; parseOrder reports the trigger separately as
 * triggerPrice.
 */
const orderTypes = { MARKET: 'market', LIMIT: 'limit', STOP: 'limit', STOP_LIMIT: 'limit' };

const timesInForce = {
  GOOD_UNTIL_CANCELLED: 'GTC',
  GOOD_UNTIL_DATE_TIME: 'GTD',
  IMMEDIATE_OR_CANCEL: 'IOC',
  FILL_OR_KILL: 'FOK',
};

/** The text unless it is one of those that stand for nothing, such as "UNKNOWN_ORDER_STATUS". */
export const known = (text: Str): Str => (/^unknown/i.test(text ?? '') ? undefined : text);

/** Placing, editing and cancelling orders. */
export class CoinbaseOrders extends CoinbaseFunds {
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
    // These three steer this method and are not sent on under their names. Only the value true
    // switches them on.
    const { reduceOnly, preview, test, ...given } = params;
    const others = { ...given, leverage: this.safeString(given, 'leverage') };
    const isPreview = preview === true || test === true;
    // A reducing market order becomes a call of closePosition with the rounded amount as size. The
    // params are checked first, so one that is refused raises before the order type is looked at.
    if (reduceOnly === true) {
      const query = this.refuseUnreadParameters('createOrder', others);
      if (type === 'market' && !isPreview) {
        const size = this.amountToPrecision(symbol, amount);
        return this.closePosition(symbol, side, { size, ...query });
      }
      throw new NotSupported(
        `${this.id} createOrder() supports reduceOnly for market orders only, and without a preview`,
      );
    }
    const [configuration, rest] = this.orderConfiguration(market, type, side, amount, price, others);
    // marginMode and clientOrderId are translated below; the rest has to pass the check and is
    // sent as it stands.
    const { marginMode, clientOrderId, ...query } = this.refuseUnreadParameters('createOrder', rest);
    // The query is spread last, so an order_configuration given by the caller replaces the
    // computed one. A marginMode other than isolated or cross, or none, adds no margin_type.
    const request = {
      client_order_id: clientOrderId ?? this.newClientOrderId(),
      product_id: market.id,
      side: side.toUpperCase(),
      order_configuration: configuration,
      ...(/^(isolated|cross)$/.test(marginMode) && { margin_type: marginMode.toUpperCase() }),
      ...query,
    };
    // A preview goes to its own endpoint and without the client's order id.
    const response = isPreview
      ? await this.v3PrivatePostBrokerageOrdersPreview(this.omit(request, 'client_order_id'))
      : await this.v3PrivatePostBrokerageOrders(request);
    const order = this.parseAccepted(response, market);
    // Only a real order must come back with an id; a preview is returned as parsed.
    return isPreview ? order : this.requireOrderId(order);
  }

  /**
   * The random part makes a new id for each order whose caller gave none.
   */
  protected newClientOrderId(): string {
    return `${this.options.brokerId}-${this.uuid()}`;
  }

  /** What the order wants, as one entry named after its kind, and the params without what was read. */
  private orderConfiguration(
    market: Market,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price: Num,
    params: Dict,
  ): [configuration: Dict, params: Dict] {
    const { symbol } = market;
    const isPostOnly = this.isPostOnly(type !== 'limit', undefined, params);
    const [stop, afterStop] = this.readStop(symbol, side, params);
    // The time in force and the post-only flags have been read or are read from params itself, so
    // they leave the rest here; otherwise they would count as unread later.
    const { end_time, ...rest } = this.omit(afterStop, 'timeInForce', 'postOnly', 'post_only');
    const timeInForce = this.safeStringUpper(params, 'timeInForce', 'GTC');
    // The presence of end_time makes an order dated, whether or not GTD is named. GTD without
    // end_time raises further down.
    const isDated = end_time !== undefined;
    const knownTimes = type === 'market' ? ['IOC'] : isDated ? ['PO', 'GTD'] : ['PO', 'GTD', 'IOC', 'FOK'];
    if (!knownTimes.includes(timeInForce)) this.refuseUnreadParameters('createOrder', { timeInForce });
    if (type !== 'limit') {
      if (stop) {
        throw new NotSupported(`${this.id} createOrder() only stop limit orders are supported`);
      }
      // Only a spot purchase at market is sized by its cost in quote currency. Sales and contracts
      // are sized by the amount.
      if (!market.spot || side !== 'buy') {
        return [{ market_market_ioc: { base_size: this.amountToPrecision(symbol, amount) } }, rest];
      }
      const [cost, query] = this.marketBuyCost(amount, price, rest);
      return [{ market_market_ioc: { quote_size: this.costToPrecision(symbol, cost) } }, query];
    }
    if (timeInForce === 'GTD' && !isDated) {
      throw new ExchangeError(`${this.id} createOrder() requires an end_time parameter for a GTD order`);
    }
    if (stop) this.checkTriggerTerms(isPostOnly, timeInForce);
    // A configuration of the caller's own takes the place of ours.
    this.checkRequiredArgument('createOrder', price ?? params.order_configuration, 'price');
    const terms = {
      base_size: this.amountToPrecision(symbol, amount),
      limit_price: this.priceToPrecision(symbol, price),
      ...stop,
      ...(isDated && { end_time }),
    };
    // Stops are settled first, because a stop order may be dated too: with end_time it becomes
    // stop_limit_stop_limit_gtd, without it the gtc kind.
    if (stop) return [{ [`stop_limit_stop_limit_${isDated ? 'gtd' : 'gtc'}`]: terms }, rest];
    if (isDated) return [{ limit_limit_gtd: { ...terms, post_only: isPostOnly } }, rest];
    if (timeInForce === 'IOC') return [{ sor_limit_ioc: terms }, rest];
    if (timeInForce === 'FOK') return [{ limit_limit_fok: terms }, rest];
    // What is left rests until cancelled. PO has no kind of its own here and shows only in the
    // post_only flag.
    return [{ limit_limit_gtc: { ...terms, post_only: isPostOnly } }, rest];
  }

  /** The price that the order waits for and from which side, and the params without them. */
  private readStop(symbol: string, side: OrderSide, params: Dict): [stop: Dict | undefined, params: Dict] {
    // stopDirection has to stand before stop_direction, which takes it as its default; if both are
    // given, stop_direction wins.
    const { stop_price, stopDirection, stop_direction = stopDirection, ...others } = params;
    // The exchange's own spelling is shown as stopPrice, so that it counts among the triggers.
    this.refuseSeveralTriggers('createOrder', { stopPrice: stop_price, ...others });
    const [direction, ofDirection] = this.handleTriggerDirectionAndParams(others, undefined, true);
    // A plain trigger price goes before the exchange's own stop_price, and both go before the
    // stop-loss and take-profit prices.
    const [triggerPrice = this.priceToPrecision(symbol, stop_price), stopLossPrice, takeProfitPrice, rest] =
      this.handleTriggerPricesAndParams(symbol, ofDirection);
    const price = triggerPrice ?? stopLossPrice ?? takeProfitPrice;
    if (price === undefined) return [undefined, rest];
    const isStopLoss = triggerPrice === undefined && stopLossPrice !== undefined;
    // Without a given direction, a stop-loss waits for a rise when buying and a fall when selling.
    // Take-profit and plain triggers are the reverse: for a purchase, true === false gives DOWN;
    // for a sale, false === false gives UP.
    const isRise = direction === undefined ? (side === 'buy') === isStopLoss : direction === 'ascending';
    const ownDirection = stop_direction ?? `STOP_DIRECTION_STOP_${isRise ? 'UP' : 'DOWN'}`;
    return [{ stop_price: price, stop_direction: ownDirection }, rest];
  }

  /**
   * Reads the answer to an order. Most refusals are raised before; some only say that there was no success, and a
   * preview only tells its reasons.
   */
  protected parseAccepted(response: any, market?: Market, methodName = 'createOrder'): Order {
    const errors = this.safeRecords(response, 'errors');
    // Reasons come as plain texts in errs or as fields in errors. Missing ones and those beginning
    // with "unknown" drop out, because they name no refusal.
    const reasons = [
      ...this.safeList(response, 'errs', []),
      ...errors.flatMap((error) => [error.edit_failure_reason, error.preview_failure_reason]),
    ].filter((reason) => known(reason));
    // An explicit success decides. Without one, as in a preview, the answer is accepted when no
    // reason is left, so a lone "UNKNOWN" text in errs does not refuse it.
    if (this.isDictionary(response) && (response.success ?? reasons.length === 0)) {
      return this.parseOrder(this.safeDict(response, 'success_response', response), market);
    }
    // An answer without a word leaves open whether there is an order.
    this.requireOrderProof(!/^\s*(null)?\s*$/.test(String(response)), methodName);
    const message = `${this.id} ${this.json(response)}`;
    // Known reasons and texts raise their own error class here; the line below is reached only
    // when none matches.
    this.throwMatchedException(message, { exact: reasons, broad: message }, null);
    throw this.refusalError(message);
  }

  override async createMarketBuyOrderWithCost(symbol: string, cost: number, params: Dict = {}) {
    return this.createSpotOrderWithCost(symbol, 'buy', cost, params);
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    // The first result exists whenever this returns, since cancelOrders raises on an empty answer
    // and when nothing was cancelled.
    const [order] = await this.cancelOrders([id], symbol, params);
    return order!;
  }

  /** Raises when no order was cancelled; else those that were not come back as rejected ones. */
  override async cancelOrders(ids: string[], symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const response = await this.v3PrivatePostBrokerageOrdersBatchCancel({ order_ids: ids, ...params });
    const results: Dict[] = this.safeList(response, 'results', []);
    // An empty list of results tells nothing about the orders, so it is handled apart from a
    // refusal.
    this.requireOrderProof(results.length > 0, 'cancelOrders');
    const isCancelled = (raw: Dict) => this.safeBool(raw, 'success', false);
    if (!results.some(isCancelled)) {
      // OrderNotFound needs every result to name an unknown order. If one of two fails for another
      // reason, BadRequest is raised.
      const areUnknown = results.every(
        (raw) => this.safeString(raw, 'failure_reason') === 'UNKNOWN_CANCEL_ORDER',
      );
      const ErrorClass = areUnknown ? OrderNotFound : BadRequest;
      throw new ErrorClass(`${this.id} cancelOrders() has failed, check your arguments and parameters`);
    }
    return results.map((raw) =>
      isCancelled(raw)
        ? this.parseOrder(raw, market)
        : this.rejectedOrder(raw, market, this.safeString(raw, 'order_id')),
    );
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
    const { preview, test, ...others } = params;
    const isPreview = preview === true || test === true;
    const query = this.refuseUnreadParameters('editOrder', others);
    // Type and side are not sent; the order keeps those it was placed with. Only size and price
    // are given, rounded to the steps of the market.
    const request = {
      order_id: id,
      size: this.amountToPrecision(symbol, amount),
      price: this.priceToPrecision(symbol, price),
      ...query,
    };
    const response = isPreview
      ? await this.v3PrivatePostBrokerageOrdersEditPreview(request)
      : await this.v3PrivatePostBrokerageOrdersEdit(request);
    const order = this.parseAccepted(response, market, 'editOrder');
    // parseAccepted also lets an answer pass that has neither success nor reasons. For a real edit
    // that is not enough: success or an order id must be there.
    this.requireOrderProof(isPreview || response.success || order.id, 'editOrder');
    // An answer without an id gets the one the caller gave.
    return { ...order, id: order.id ?? id };
  }

  override parseOrder(raw: Dict, market?: Market): Order {
    const orderMarket = this.safeMarket(this.safeString(raw, 'product_id'), market, '-');
    const configurations: unknown[] = Object.values(this.safeDict(raw, 'order_configuration', {}));
    // The configuration is a record under the name of its kind, as orderConfiguration builds it.
    // The name is not needed: the first value that is a record holds the terms. An order sized by
    // quote_size has no base_size, so no amount is read from its terms.
    const terms = configurations.find((configuration) => this.isDictionary(configuration));
    const datetime = this.safeString(raw, 'created_time');
    const fee = this.safeString(raw, 'total_fees');
    return this.safeOrder(
      {
        info: raw,
        id: this.safeString(raw, 'order_id'),
        clientOrderId: this.safeString(raw, 'client_order_id'),
        timestamp: this.parse8601(datetime),
        datetime,
        symbol: orderMarket.symbol,
        type: this.parseOrderType(this.safeString(raw, 'order_type')),
        timeInForce: this.parseTimeInForce(this.safeString(raw, 'time_in_force')),
        postOnly: this.safeBool(terms, 'post_only'),
        side: this.safeStringLower(raw, 'side'),
        price: this.safeString(terms, 'limit_price'),
        triggerPrice: this.safeString(terms, 'stop_price'),
        amount: this.safeString(terms, 'base_size'),
        filled: this.safeString(raw, 'filled_size'),
        average: this.safeString(raw, 'average_filled_price'),
        status: this.parseOrderStatus(this.safeString(raw, 'status')),
        fee: fee && { cost: fee, currency: orderMarket.quote },
      },
      orderMarket,
    );
  }

  /**
   * known() goes first, so a status such as "UNKNOWN_ORDER_STATUS" reaches the table as undefined.
   * The two methods below do the same.
   */
  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, known(status));
  }

  parseOrderType(type: Str): Str {
    return this.translate(orderTypes, known(type));
  }

  parseTimeInForce(timeInForce: Str): Str {
    return this.translate(timesInForce, known(timeInForce));
  }
}
