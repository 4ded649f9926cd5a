/*
 * Turns unified order arguments into requests for the exchange's REST endpoints, sends them, and
 * turns the answers back into order records. A new order, single or in a batch, runs through
 * orderRequest, which gives back the fields it built and the parameters it did not use; the caller
 * merges both and sends them. Edits build a smaller request of their own, and cancellations share
 * parseCancellation. The class keeps no state of its own, but markets must be loaded before a
 * symbol is resolved or a price is rounded.
 */
import { ArgumentsRequired, BadRequest, NotSupported, OrderNotFound } from '../../base/errors.ts';
import { givenParameters } from '../../base/givenParameters.ts';
import type {
  Dict,
  Market,
  Num,
  Order,
  OrderRequest,
  OrderSide,
  OrderType,
  Str,
} from '../../base/records.ts';
import { ownIdNames } from './core.ts';
import { KrakenOrderQueries } from './orderQueries.ts';

/** A stop order is what the exchange calls a stop loss. */
const stopLossKeys = ['stopLossPrice', 'triggerPrice', 'stopPrice'];
/** The distance of a limit from the trigger, which only a new order can have, and only over REST. */
export const trailingLimitKeys = ['trailingLimitAmount', 'trailingLimitPercent'];
const trailingKeys = ['trailingAmount', 'trailingPercent', ...trailingLimitKeys];
/**
 * Whatever can describe a trigger. New orders and edits both read these and then strip them, so
 * that none is sent on under its unified name.
 */
const triggerKeys = [...stopLossKeys, 'takeProfitPrice', ...trailingKeys, 'offset'];
/**
 * orderRequest reads these itself and, where the exchange needs them, sends them under its own
 * field names. A key that it reads but that is not listed here would stay in the remaining
 * parameters and be handled a second time.
 */
const consumedKeys = [
  ...triggerKeys,
  'marginMode',
  'clientOrderId',
  'oflags',
  'close',
  'reduceOnly',
  'reduce_only',
  'timeInForce',
  'timeinforce',
  'triggerDirection',
];

/** What is said of the request with a batch, not of each order. */
const batchFields = [
  'pair',
  'asset_class',
  'deadline',
  'validate',
  'broker',
  'otp',
  'maxRetriesOnFailure',
  'maxRetriesOnFailureDelay',
];

/** Of orders that close another one, prices may be distances from its price: "+5%", "-10", "#10". */
const isDistance = /^[+#-]|%$/;

const DAY = 86400000;
/** Of the orders that one request can cancel. */
export const CANCELLATION_BATCH = 50;

/** Places, edits and cancels orders. */
export class KrakenOrders extends KrakenOrderQueries {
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
    const order = { pair: market.id, type: side, ordertype: type };
    const [request, query] = this.orderRequest('createOrder', symbol, type, order, amount, price, params);
    // The remaining parameters are spread last, so a raw exchange field given by the caller
    // replaces the one that was computed.
    return this.placeOrder('createOrder', market, { ...request, ...query });
  }

  private async placeOrder(methodName: string, market: Market, request: Dict): Promise<Order> {
    const { result } = await this.privatePostAddOrder(request);
    // `usingCost` tells parseOrder that the volume sent was an amount of money. The answer does
    // not carry this, so it is worked out from the flags of the request.
    const placed = this.parseOrder({ ...result, usingCost: isByCost(request) }, market);
    // A request with `validate` only has the order checked, so there is no order id to insist on.
    return request.validate ? placed : this.requireOrderId(placed, methodName);
  }

  /** Only buys, and without `leverage`. */
  override async createMarketOrderWithCost(symbol: string, side: OrderSide, cost: number, params: Dict = {}) {
    // The cost goes in twice: as the amount, which the signature demands, and as the parameter
    // `cost`, which makes orderRequest set the `viqc` flag and is preferred to the amount there.
    return this.createOrder(symbol, 'market', side, cost, undefined, { ...params, cost });
  }

  override async createMarketBuyOrderWithCost(symbol: string, cost: number, params: Dict = {}) {
    return this.createMarketOrderWithCost(symbol, 'buy', cost, params);
  }

  override async createOrders(orders: OrderRequest[], params: Dict = {}) {
    const given = this.refuseUnreadParameters('createOrders', params);
    // Splits the batch's parameters in two: with { validate: true, leverage: 2 }, `ofOrders`
    // becomes { leverage: 2 } and is applied to each order, while `shared` becomes { validate:
    // true } and is sent once beside the list.
    const ofOrders = this.omit(given, batchFields);
    const shared = this.omit(given, Object.keys(ofOrders));
    await this.loadMarkets();
    const market = this.marketOfBatch('createOrders', orders);
    const requests = orders.map(({ symbol, type, side, amount, price, params: own }) => {
      const order = { pair: market.id, type: side, ordertype: type };
      // An order that brings an id of its own under one of these names drops the batch's values
      // for all of them, so that it cannot end up with two ids under different names.
      const hasOwnId = ownIdNames.some((name) => own?.[name] !== undefined);
      const terms = {
        ...this.omit(ofOrders, hasOwnId ? ownIdNames : []),
        ...this.refuseParameters('createOrders', own, 'validate'),
      };
      const [request, query] = this.orderRequest('createOrders', symbol, type, order, amount, price, terms);
      // The batch's `type` or `price` must not replace the side or the price of an order.
      const said = Object.keys(givenParameters(request)).filter((name) => own?.[name] === undefined);
      // `said` names the fields that the built request already fills and that the order did not
      // pass itself; they are removed from the leftovers. With a batch-wide `price` of 5, a limit
      // order at 100 thus keeps 100, while a raw field in the order's own parameters still wins.
      return { ...request, ...this.omit(query, said) };
    });
    // The exchange takes no batch of one.
    if (requests.length === 1) {
      // A single order goes the way of createOrder, with the shared fields laid flat beside its
      // own, and is still returned as a list.
      const request = { ...shared, ...givenParameters(requests[0]) };
      return [await this.placeOrder('createOrders', market, request)];
    }
    const { result } = await this.privatePostAddOrderBatch({ orders: requests, pair: market.id, ...shared });
    // Answers are matched to requests by position, so neither list may be filtered or sorted
    // before this. An entry with an `error` becomes a rejected order carrying the client id that
    // was sent.
    const placed = this.safeList(result, 'orders', []).map((raw: Dict, index: number) =>
      this.safeString(raw, 'error')
        ? this.rejectedOrder(raw, market, undefined, requests[index]?.cl_ord_id)
        : this.parseOrder({ ...raw, usingCost: isByCost(requests[index]) }, market),
    );
    return shared.validate ? placed : this.requireOrderIds(placed);
  }

  /** For parameters that would be lost or misread; gives the others. */
  protected refuseParameters(methodName: string, params: Dict = {}, ...names: string[]): Dict {
    // A 0 counts as given although it is falsy. Values such as false, null or an empty string
    // count as not given and are dropped without an error, so `validate: false` on an order of a
    // batch is accepted.
    const given = names.find((name) => params[name] === 0 || params[name]);
    if (given === undefined) return this.omit(params, names);
    throw new NotSupported(`${this.id} ${methodName}() does not support the parameter ${given}`);
  }

  /** The exchange knows no margin mode: only this term makes an order one on margin, else it trades the user's own coins. */
  protected requireMarginTerm(methodName: string, params: Dict, name: 'leverage' | 'margin'): void {
    if (!params.marginMode || params[name]) return;
    throw new ArgumentsRequired(
      `${this.id} ${methodName}() requires the parameter ${name} for an order on margin`,
    );
  }

  /** Adds amount, prices and conditions to a request that names pair, side and type. */
  orderRequest(
    methodName: string,
    symbol: string,
    type: OrderType,
    request: Dict,
    amount?: Num,
    price?: Num,
    params: Dict = {},
  ): [request: Dict, params: Dict] {
    this.requireMarginTerm(methodName, params, 'leverage');
    const isMarket = type === 'market';
    // True for `limit`, `iceberg` and the types that end in it, such as `stop-loss-limit`; these
    // need a limit price or a limit distance.
    const isLimit = type === 'iceberg' || type.endsWith('limit');
    const [isPostOnly, query] = this.handlePostOnly(isMarket, false, params);
    // A set, so that a flag from the caller's comma-separated `oflags` and the same flag added
    // below are sent once.
    const flags = new Set(this.safeString(query, 'oflags')?.split(','));
    const cost = this.safeString(query, 'cost');
    if (isMarket && cost !== undefined) flags.add('viqc');
    if (isPostOnly) flags.add('post');
    // Holds for a `cost` and equally for a `viqc` flag that the caller set; in the second case the
    // plain amount is taken as the money to spend.
    const byCost = isMarket && flags.has('viqc');
    const limitPrice = isLimit ? this.priceToPrecision(symbol, price) : undefined;
    const close = this.safeDict(query, 'close');
    this.refuseSeveralTriggers(methodName, query);
    const trigger = this.triggerOfRequest(symbol, request.type, isLimit, limitPrice, query);
    // A trailing order keeps its distance instead.
    if (isLimit && !trigger.trigger) {
      // With a trigger, `price` holds the trigger and `price2` the limit, so a limit passed as a
      // raw field is looked for under a different name in each case.
      const ownPrice = trigger.ordertype ? query.price2 : query.price;
      this.checkRequiredArgument(methodName, limitPrice ?? ownPrice, 'price');
    }
    // Plain market and limit orders may become a waiting type. Any other named type must agree
    // with the trigger parameters: `take-profit` with a `stopLossPrice` and no direction works out
    // as `stop-loss` and is refused.
    if (!isMarket && type !== 'limit' && (trigger.ordertype ?? type) !== type) {
      throw new NotSupported(
        `${this.id} ${methodName}() cannot place a ${type} order as ${trigger.ordertype}`,
      );
    }
    // The trigger's fields must come after `price` and the request, because they replace both
    // price and type. A limit sell at 94 with a `stopLossPrice` of 95 is sent as `stop-loss-limit`
    // with price 95 and price2 94.
    const order = {
      ...request,
      volume: byCost ? this.costToPrecision(symbol, cost ?? amount) : this.amountToPrecision(symbol, amount),
      price: limitPrice,
      ...trigger,
      cl_ord_id: this.safeString(query, 'clientOrderId'),
      oflags: [...flags].join(',') || undefined,
      timeinforce: this.safeString2(query, 'timeInForce', 'timeinforce'),
      reduce_only: this.safeString2(query, 'reduceOnly', 'reduce_only') === 'true' || undefined,
      close: close && {
        ...close,
        price: this.closePrice(symbol, close.price),
        price2: this.closePrice(symbol, close.price2),
      },
    };
    // The exchange counts in money for no other order.
    const takesCost = isMarket && request.type === 'buy' && !trigger.ordertype && !query.leverage;
    // `cost` is removed only where it may serve as the volume. Elsewhere it stays among the
    // leftovers and reaches refuseUnreadParameters, so it does not vanish unnoticed.
    const rest = this.omit(query, consumedKeys, takesCost ? 'cost' : []);
    const others = this.refuseUnreadParameters(methodName, rest);
    // At the market, one that waits the wrong way is filled at once. A `stopPrice` says that it is a stop.
    if (isMarket && this.valueIsDefined(query.triggerPrice)) this.handleTriggerDirectionAndParams(query);
    return [order, others];
  }

  /**
   * Distances such as "+5%" or "#10" are passed on as text, since rounding is meant for absolute
   * prices. A negative number counts as a distance too: -10 becomes "-10".
   */
  private closePrice(symbol: string, price?: string | number): Str {
    return isDistance.test(String(price)) ? String(price) : this.priceToPrecision(symbol, price);
  }

  /** What differs for an order that waits: its type, and two prices or two distances from the market. */
  private triggerOfRequest(
    symbol: string,
    side: OrderSide,
    isLimit: boolean,
    limitPrice: Str,
    params: Dict,
  ): Dict {
    const stopLossPrice = this.safeStringN(params, stopLossKeys);
    const triggerPrice = stopLossPrice ?? this.safeString(params, 'takeProfitPrice');
    if (triggerPrice !== undefined) {
      const [direction] = this.handleTriggerDirectionAndParams(params, undefined, true);
      // A stop loss buys when the price has risen and sells when it has fallen.
      const isStopLoss =
        direction === undefined
          ? stopLossPrice !== undefined
          : (side === 'buy') === (direction === 'ascending');
      // For a buy, an ascending direction gives a stop loss and a descending one a take profit;
      // for a sell it is the reverse. Without a direction, the name of the parameter decides.
      const kind = isStopLoss ? 'stop-loss' : 'take-profit';
      return {
        ordertype: isLimit ? `${kind}-limit` : kind,
        price: this.priceToPrecision(symbol, triggerPrice),
        price2: limitPrice,
      };
    }
    const distance = this.distanceIn(params, 'trailing');
    const limitDistance = this.distanceIn(params, 'trailingLimit');
    if (distance === undefined && limitDistance === undefined) return {};
    // A limit distance alone is not enough: it is measured from the trigger, which needs a
    // trailing distance first.
    this.checkRequiredArgument('createOrder', distance, 'trailingAmount');
    // The sign belongs to the limit distance and is a minus by default. A `trailingAmount` of 10
    // with a `trailingLimitPercent` of 1 gives price "+10" and price2 "-1%".
    const sign = this.safeString(params, 'offset', '-');
    return {
      ordertype: isLimit || limitDistance ? 'trailing-stop-limit' : 'trailing-stop',
      trigger: this.safeString(params, 'trigger', 'last'),
      price: `+${distance}`,
      price2: limitDistance && sign + limitDistance,
    };
  }

  /**
   * A percentage wins over an amount, and the sign may be given or left out: 5 and "5%" both yield
   * "5%".
   */
  private distanceIn(params: Dict, name: 'trailing' | 'trailingLimit'): Str {
    const percent = this.safeString(params, `${name}Percent`);
    if (percent === undefined) return this.safeString(params, `${name}Amount`);
    return percent.endsWith('%') ? percent : `${percent}%`;
  }

  /**
   * Changes quantity, limit, trigger and post-only of a standing order. `side` is not read, and
   * `type` matters only to the post-only check.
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
    const market = this.market(symbol);
    if (!market.spot) {
      throw new NotSupported(
        `${this.id} editOrder() does not support ${market.type} orders, only spot orders are accepted`,
      );
    }
    const [isPostOnly, query] = this.handlePostOnly(
      type === 'market',
      false,
      this.refuseParameters('editOrder', params, ...trailingLimitKeys),
    );
    this.refuseSeveralTriggers('editOrder', query);
    const ids = this.idOfRequest(id, query);
    const request = {
      ...ids,
      order_qty: this.amountToPrecision(symbol, amount),
      limit_price: this.priceToPrecision(symbol, price),
      trigger_price: this.editedTrigger(symbol, query),
      post_only: isPostOnly ? 'true' : undefined,
    };
    const rest = this.refuseUnreadParameters(
      'editOrder',
      this.omit(query, triggerKeys, 'clientOrderId', 'cl_ord_id'),
    );
    // Leftover raw fields come last and replace computed ones. The unified trigger and id names
    // were removed above, as they already stand in the request.
    const { result } = await this.privatePostAmendOrder({ ...request, ...rest });
    this.requireOrderProof(this.safeString(result, 'amend_id'), 'editOrder');
    // The given id comes first as a fallback, so the record keeps it even when the request named
    // the order by its client id.
    return this.parseOrder({ txid: id, ...ids, ...result }, market);
  }

  /** A price, or a distance from the market behind its sign. */
  private editedTrigger(symbol: string, params: Dict): Str {
    // Here `offset` is the sign of the trigger itself, not of a limit: a `triggerPrice` of 10 with
    // offset "-" gives "-10", and a `trailingPercent` of 2 gives "+2%". Without a trigger the
    // result is undefined.
    const price = this.safeStringN(params, [...stopLossKeys, 'takeProfitPrice']);
    const offset = this.safeString(params, 'offset');
    if (price !== undefined)
      return offset === undefined ? this.priceToPrecision(symbol, price) : offset + price;
    const distance = this.distanceIn(params, 'trailing');
    return distance && (offset ?? '+') + distance;
  }

  /**
   * Exactly one name is sent, and a client id takes precedence over the exchange's id.
   */
  private idOfRequest(id: string, params: Dict): Dict {
    const clientOrderId = this.safeString2(params, 'clientOrderId', 'cl_ord_id');
    return clientOrderId === undefined ? { txid: id } : { cl_ord_id: clientOrderId };
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    // A `userref` takes the place of the id and is sent in the same field, unless a client id is
    // given, which outranks both.
    const { userref = id, ...query } = params;
    const rest = this.omit(query, 'clientOrderId', 'cl_ord_id');
    try {
      const response = await this.privatePostCancelOrder({ ...this.idOfRequest(userref, query), ...rest });
      return this.parseCancellation('cancelOrder', response);
    } catch (cause) {
      if (!(cause instanceof OrderNotFound)) throw cause;
      // Cuts the exchange's id and the character after it from the message, because the new
      // message begins with that id again.
      const answer = cause.message.slice(this.id.length + 1);
      throw new OrderNotFound(`${this.id} cancelOrder() error ${answer}`, { cause });
    }
  }

  /**
   * Sends one request whatever the length of the list, so a caller with more than
   * CANCELLATION_BATCH ids must split them first. An empty list is sent as undefined, which leaves
   * it to `params` to name the orders.
   */
  override async cancelOrders(ids: string[], symbol?: Str, params: Dict = {}) {
    const orders = ids.length > 0 ? ids : undefined;
    const response = await this.privatePostCancelOrderBatch({ orders, ...params });
    return [this.parseCancellation('cancelOrders', response)];
  }

  /** The answer names no order; that it has a result is its word of success. */
  private parseCancellation(methodName: string, response: Dict): Order {
    this.requireOrderProof(this.safeDict(response, 'result'), methodName);
    return this.safeOrder({ info: response });
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    if (symbol === undefined) {
      return [this.parseCancellation('cancelAllOrders', await this.privatePostCancelAll(params))];
    }
    // The exchange itself knows no cancellation by market.
    const ids = (await this.fetchOpenOrders(symbol)).map((order) => order.id);
    // 120 open orders go out as 50, 50 and 20 and give three answers; with none open, nothing is
    // sent and the list is empty. If a request fails, the batches before it stay cancelled.
    const answers: Order[] = [];
    while (ids.length > 0) {
      answers.push(...(await this.cancelOrders(ids.splice(0, CANCELLATION_BATCH), symbol, params)));
    }
    return answers;
  }

  override async cancelAllOrdersAfter(timeoutMs: number, params: Dict = {}): Promise<Dict> {
    // A full day itself is still accepted. The exchange counts in seconds: 2500 ms becomes 2, 500
    // ms is raised to 1, and 0 or less becomes 0.
    if (timeoutMs > DAY) {
      throw new BadRequest(`${this.id} cancelAllOrdersAfter timeout should be less than ${DAY} milliseconds`);
    }
    await this.loadMarkets();
    // 0 would switch the timer off.
    const timeout = timeoutMs > 0 ? Math.max(1, this.parseToInt(timeoutMs / 1000)) : 0;
    return this.privatePostCancelAllOrdersAfter({ timeout, ...params });
  }
}

/**
 * An undefined request gives false, which covers a batch answer that has no request at its
 * position.
 */
const isByCost = (request: Dict | undefined): boolean => Boolean(request?.oflags?.includes('viqc'));
