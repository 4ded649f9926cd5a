/*
 * Builds requests that place, change and cancel orders, sends them over the private connection and
 * checks that the answer proves the result. Creating and editing share the common terms and the
 * reading of a trigger; creating can also attach an exit order. Combinations that cannot be
 * expressed are refused before anything is sent. Markets have to be loaded before prices and
 * amounts are rounded, and every request ends in the one method that adds the token.
 */
import { ArgumentsRequired, NotSupported } from '../../base/errors.ts';
import type { Dict, Num, OrderSide, OrderType, Str } from '../../base/records.ts';
import { CANCELLATION_BATCH, trailingLimitKeys } from '../../exchanges/kraken/orders.ts';
import { KrakenStreamAccount } from './account.ts';

/** What an order can wait for, and the type that this gives it. */
const triggerTypes = {
  stopLossPrice: 'stop-loss',
  takeProfitPrice: 'take-profit',
  trailingAmount: 'trailing-stop',
  trailingPercent: 'trailing-stop',
};

/** The orders that can follow once an order is filled. */
const exitTypes = { stopLoss: 'stop-loss', takeProfit: 'take-profit' };

/**
 * The declared order counts: triggerOf takes the first of these names that has a value.
 */
const triggerNames = Object.keys(triggerTypes) as (keyof typeof triggerTypes)[];
const exitNames = Object.keys(exitTypes) as (keyof typeof exitTypes)[];

/** Places, changes and cancels orders over the private connection. Prices and amounts travel as numbers. */
export class KrakenStreamOrders extends KrakenStreamAccount {
  override async createOrderWs(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const market = this.market(symbol);
    this.refuseRenamedCoins([market]);
    // The socket knows margin only as the exchange's own parameter `margin`.
    this.requireMarginTerm('createOrderWs', params, 'margin');
    // `marginMode` has been dealt with by the check above, so it is dropped here and does not end
    // up among the unread parameters.
    const query = this.refuseParameters('createOrderWs', this.omit(params, 'marginMode'), 'leverage');
    const [terms, others] = this.orderRequestWs('createOrderWs', symbol, type, amount, price, query);
    // Reads the caller's own `params`, because `others` has already lost the trigger names.
    const trigger = this.triggerOf('createOrderWs', symbol, type, params);
    // The type may be plain, or the very one that the trigger leads to. With `stopLossPrice`, both
    // "limit" and "stop-loss-limit" pass and are sent as "stop-loss-limit", while "take-profit" is
    // refused.
    if (trigger && !['limit', 'market', trigger.type].includes(type)) {
      throw new NotSupported(`${this.id} createOrderWs() cannot place a ${type} order as ${trigger.type}`);
    }
    // exitOf reads the exits from `params`, so they are taken out here. What stays in `rest` is
    // what the request has not used.
    const { reduceOnly, timeInForce, ...rest } = this.omit(others, exitNames);
    const request = {
      order_type: trigger?.type ?? type,
      side,
      symbol: market.symbol,
      ...terms,
      reduce_only: reduceOnly ? true : undefined,
      time_in_force: timeInForce?.toLowerCase(),
      conditional: this.exitOf(symbol, params),
      triggers: trigger && { price: trigger.price, price_type: trigger.unit },
    };
    const answer = await this.askPrivately(
      'add_order',
      request,
      this.refuseUnreadParameters('createOrderWs', rest),
    );
    return this.requireOrderId(this.parseOrder(this.safeDict(answer, 'result', {}), market), 'createOrderWs');
  }

  override async editOrderWs(
    id: string,
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount?: Num,
    price?: Num,
    params: Dict = {},
  ) {
    // Checked first, so the refusal needs neither markets nor a connection.
    if (exitNames.some((name) => params[name])) {
      throw new NotSupported(
        `${this.id} editing the stopLoss and takeProfit on existing orders is currently not supported`,
      );
    }
    await this.loadMarkets();
    const market = this.market(symbol);
    const [terms, rest] = this.orderRequestWs('editOrderWs', symbol, type, amount, price, params);
    const trigger = this.triggerOf('editOrderWs', symbol, type, params);
    // An empty id becomes undefined, which lets `clientOrderId`, sent as `cl_ord_id` among the
    // terms, name the order alone.
    const request = {
      order_id: id || undefined,
      ...terms,
      trigger_price: trigger?.price,
      trigger_price_type: trigger?.unit,
    };
    const answer = await this.askPrivately(
      'amend_order',
      request,
      this.refuseUnreadParameters('editOrderWs', rest),
    );
    const result = this.safeDict(answer, 'result', {});
    // Any one of the three ids proves the change, since an order named by its client id need not
    // be answered with `order_id`.
    this.requireOrderProof(this.safeStringN(result, ['amend_id', 'order_id', 'cl_ord_id']), 'editOrderWs');
    return this.parseOrder(result, market);
  }

  /** What a new order and a change have in common, and the parameters without these and the trigger. */
  orderRequestWs(
    methodName: string,
    symbol: string,
    type: Str,
    amount: Num,
    price: Num,
    params: Dict,
  ): [terms: Dict, params: Dict] {
    // Here the first might not hold back the order, and the others would be read as a price.
    const query = this.refuseParameters(methodName, params, 'validate', ...trailingLimitKeys);
    // At most one exit or trigger may be given. `stopLoss` with `takeProfit` is refused, and so is
    // `stopLossPrice` with `trailingPercent`. triggerOf and exitOf rely on this, as they look no
    // further than the first match.
    const [first, second] = [...exitNames, ...triggerNames].filter(
      (name) => this.safeValue(params, name) !== undefined,
    );
    if (second)
      throw new NotSupported(`${this.id} ${methodName}() does not support ${first} together with ${second}`);
    // A change need not name the type.
    const isLimit = type?.endsWith('limit') ?? this.valueIsDefined(price);
    // Only a named type can fail here, such as "stop-loss-limit" without a price. Where the type
    // is left out, it is the price itself that makes the order a limit.
    if (isLimit && !this.valueIsDefined(price)) {
      throw new ArgumentsRequired(`${this.id} limit orders require a price argument`);
    }
    // `limit_price` is filled for limit orders alone, so a price given with another type would
    // otherwise be lost without a word.
    if (!isLimit) this.refuseUnsentPrice(methodName, type!, price);
    const [isPostOnly, rest] = this.handlePostOnly(type === 'market', false, query);
    const terms = {
      order_qty: this.parseNumber(this.amountToPrecision(symbol, amount)),
      limit_price: isLimit ? this.priceAsNumber(symbol, price) : undefined,
      post_only: isPostOnly || undefined,
      cl_ord_id: this.safeString(params, 'clientOrderId'),
    };
    // These have been read into the terms or are read by triggerOf. The exits stay in, and
    // createOrderWs removes them itself.
    return [terms, this.omit(rest, 'clientOrderId', 'offset', triggerNames)];
  }

  /** A trailing order waits for a distance, in percent or in the quote currency, to which `offset` gives a sign. */
  private triggerOf(methodName: string, symbol: string, type: Str, params: Dict) {
    // Callers run orderRequestWs first, which has ruled out a second trigger.
    const name = triggerNames.find((each) => this.safeValue(params, each) !== undefined);
    if (name === undefined) return undefined;
    const isLimit = type?.endsWith('limit');
    if (!name.startsWith('trailing')) {
      // With `takeProfitPrice`, a "limit" order becomes "take-profit-limit" and a "market" order
      // "take-profit". No unit is given, so the price type stays undefined.
      return {
        type: triggerTypes[name] + (isLimit ? '-limit' : ''),
        price: this.priceAsNumber(symbol, params[name]),
      };
    }
    if (isLimit)
      throw new NotSupported(`${this.id} ${methodName}() does not support ${name} for limit orders`);
    // The sign is put before the digits as text: an `offset` of "-" with 1.5 gives -1.5, and
    // without an offset it stays 1.5. The distance is not rounded to the market's price precision,
    // as it may be a percentage.
    const price = this.parseNumber(this.safeString(params, 'offset', '') + this.numberToString(params[name]));
    // Checked after parsing, so it is the number to be sent that must be there, not just some
    // input.
    this.checkRequiredArgument(methodName, price, name);
    const unit = name.endsWith('Percent') ? 'pct' : 'quote';
    return { type: triggerTypes[name], price, unit };
  }

  /**
   * Describes the order that follows a fill. A `stopLoss` with triggerPrice 90 and price 89 gives
   * "stop-loss-limit", triggered at 90 with its limit at 89; without the price it is a plain
   * "stop-loss".
   */
  private exitOf(symbol: string, params: Dict): Dict | undefined {
    const name = exitNames.find((each) => params[each]);
    if (name === undefined) return undefined;
    const triggerPrice = this.safeString(params[name], 'triggerPrice');
    if (triggerPrice === undefined) {
      throw new ArgumentsRequired(`${this.id} an attached ${name} requires a triggerPrice`);
    }
    const limitPrice = this.priceAsNumber(symbol, this.safeString(params[name], 'price'));
    return {
      order_type: exitTypes[name] + (limitPrice === undefined ? '' : '-limit'),
      trigger_price: this.priceAsNumber(symbol, triggerPrice),
      limit_price: limitPrice,
    };
  }

  /**
   * Rounds to the market's precision as text and only then makes a number of it, so the markets
   * must be loaded.
   */
  private priceAsNumber(symbol: string, price: Num | Str): Num {
    return this.parseNumber(this.priceToPrecision(symbol, price));
  }

  /** Gives the exchange's answer as it is. */
  override async cancelOrderWs(id: string, symbol?: Str, params: Dict = {}): Promise<Dict> {
    // An empty id becomes an empty list, so the check in cancelByIds meets a missing id and not an
    // empty text.
    return this.cancelByIds('cancelOrderWs', id ? [id] : [], symbol, params);
  }

  /** Gives the exchange's answer as it is: it tells the `count` of the orders that were cancelled. */
  override async cancelOrdersWs(ids: string[], symbol?: Str, params: Dict = {}): Promise<Dict> {
    // Each order would have an answer of its own.
    if (ids.length > CANCELLATION_BATCH) {
      throw new NotSupported(
        `${this.id} cancelOrdersWs() does not support more than ${CANCELLATION_BATCH} orders at a time`,
      );
    }
    return this.cancelByIds('cancelOrdersWs', ids, symbol, params);
  }

  /** Gives the exchange's answer as it is. */
  override async cancelAllOrdersWs(symbol?: Str, params: Dict = {}): Promise<Dict> {
    if (this.valueIsDefined(symbol)) {
      throw new NotSupported(
        `${this.id} cancelAllOrdersWs () does not support cancelling orders in a specific market.`,
      );
    }
    return this.askToCancel('cancelAllOrdersWs', 'cancel_all', {});
  }

  private cancelByIds(methodName: string, ids: string[], symbol: Str, params: Dict) {
    if (symbol) {
      throw new NotSupported(
        `${this.id} ${methodName} () does not support cancelling orders for a specific symbol.`,
      );
    }
    // Client ids name orders only over REST.
    this.checkRequiredArgument(methodName, ids[0], 'id');
    // A single id goes out as a list under `order_id`, two or more under `orders`. An empty list
    // does not get this far, because its first id is missing.
    return ids.length > 1
      ? this.askToCancel(methodName, 'batch_cancel', { orders: ids }, params)
      : this.askToCancel(methodName, 'cancel_order', { order_id: ids }, params);
  }

  private async askToCancel(methodName: string, method: string, request: Dict, params?: Dict) {
    await this.loadMarkets();
    const answer = await this.askPrivately(method, request, params);
    // `result` is looked at only where `success` is absent; a `success` of false is handed on as
    // it is.
    this.requireOrderProof(answer.success ?? answer.result, methodName);
    return answer;
  }

  private async askPrivately(method: string, request: Dict, params: Dict = {}): Promise<Dict> {
    // The token must be there before the request is built. It is spread last, so no parameter of
    // the caller can take its place.
    const token = await this.authenticate();
    return this.ask(this.urls.api.ws.privateV2, (id) => ({
      method,
      params: { ...request, ...params, token },
      req_id: id,
    }));
  }
}
