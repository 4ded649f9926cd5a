/*
 * Turns the arguments of order calls into the terms the exchange expects, without sending them.
 * The builders look markets up synchronously, so the markets must be loaded beforehand. When an
 * order is placed or changed, the parameters pass through a chain of steps: each takes out what it
 * has read and hands on the rest, and what remains is checked before it joins the request. Missing
 * prices, ids and operator ids are therefore refused before there is a request to send.
 */
import { ArgumentsRequired, NotSupported } from '../../base/errors.ts';
import { TRUNCATE } from '../../base/precision.ts';
import type { Dict, Int, Market, Num, OrderSide, OrderType, Str } from '../../base/records.ts';
import { BitvavoBalance } from './balance.ts';

/**
 * Three names for one trigger, used both to read it and to take it out of the parameters, so that
 * it is not sent a second time in raw form.
 */
const triggerKeys = ['triggerPrice', 'stopPrice', 'triggerAmount'];

/** What an order can wait for; with a limit, the exchange's type ends in "Limit". */
const conditions = ['stopLoss', 'takeProfit'];

/** Builds requests about orders without sending them: the stream sends the same ones. */
export class BitvavoOrderRequests extends BitvavoBalance {
  /** A price beside a market purchase makes it one by cost. */
  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const market = this.market(symbol);
    // Looks at the end of the type in either case: 'limit' and 'stopLossLimit' have a limit price,
    // 'market' and 'stopLoss' do not.
    const hasLimit = /limit$/i.test(type);
    // This reads the parameters without removing anything, which is why the post-only names are
    // omitted further down.
    const postOnly = this.isPostOnly(!hasLimit, false, params);
    const timeInForce = this.safeText(params, 'timeInForce')?.toUpperCase();
    const [condition, trigger, afterTrigger] = this.conditionOf(type, params);
    const [operatorId, afterOperator] = this.handleOperatorIdAndParams('createOrder', afterTrigger);
    const [selfTrade, rest] = this.handleOptionAndParams(afterOperator, 'createOrder', 'selfTradePrevention');
    const cost = hasLimit
      ? undefined
      : this.marketOrderCost(side, amount, price, this.safeText(params, 'cost'));
    // Beside a price a cost is refused: only one of the two can hold.
    const takesCost = !hasLimit && !this.valueIsDefined(price);
    // A `cost` is taken out only where it can hold. Beside a limit type or a price it stays among
    // the rest and so reaches the check for unread parameters.
    const read = ['timeInForce', 'postOnly', 'post_only', ...(takesCost ? ['cost'] : [])];
    const query = this.refuseUnreadParameters('createOrder', this.omit(rest, read));
    if (hasLimit) this.checkRequiredArgument('createOrder', price, 'price');
    // An order is sized by `amount` or by `amountQuote`, not both: a cost of "100" leaves `amount`
    // undefined. A 'limit' type with a stop-loss price becomes 'stopLoss' + 'Limit', that is
    // 'stopLossLimit'. 'PO' is dropped from `timeInForce`, leaving `postOnly` to express it.
    return {
      market: market.id,
      side,
      orderType: condition === undefined ? type : condition + (hasLimit ? 'Limit' : ''),
      price: hasLimit ? this.priceToPrecision(symbol, price) : undefined,
      amount: cost === undefined ? this.amountToPrecision(symbol, amount) : undefined,
      amountQuote: cost && this.quoteAmountOf(market, cost),
      ...(trigger && {
        triggerAmount: this.priceToPrecision(symbol, trigger),
        triggerType: 'price',
        triggerReference: 'lastTrade',
      }),
      timeInForce: timeInForce === 'PO' ? undefined : timeInForce,
      postOnly: postOnly || undefined,
      operatorId,
      selfTradePrevention: selfTrade === 'EXPIRE_BOTH' ? 'cancelBoth' : selfTrade,
      ...query,
    };
  }

  /** What the order waits for and at which price, and the parameters without that. A plain trigger is a stop loss. */
  private conditionOf(type: OrderType, params: Dict): [condition: Str, trigger: Str, params: Dict] {
    const triggerPrice = this.safeStringN(params, triggerKeys);
    // The trigger is passed under one name, so an alias such as `stopPrice` beside a
    // `stopLossPrice` is judged like `triggerPrice` would be.
    this.refuseSeveralTriggers('createOrder', { ...params, triggerPrice });
    const ofType = conditions.find((name) => type.toLowerCase().startsWith(name.toLowerCase()));
    const ofPrice = conditions.find((name) => this.safeText(params, `${name}Price`));
    // A type and a price parameter may both name the condition, but only the same one;
    // 'takeProfit' with a `stopLossPrice` is refused rather than one of them winning.
    if (ofType && ofPrice && ofType !== ofPrice) {
      throw new NotSupported(`${this.id} createOrder() cannot place a ${type} order with a ${ofPrice}Price`);
    }
    const trigger = triggerPrice ?? this.safeString2(params, 'stopLossPrice', 'takeProfitPrice');
    if (ofType) this.checkRequiredArgument('createOrder', trigger, 'triggerPrice');
    // The type decides first, then the price parameter, then the bare trigger. Type 'takeProfit'
    // with `triggerPrice` 100 gives 'takeProfit' at "100"; type 'market' with the same trigger
    // gives 'stopLoss'; with no trigger at all the condition stays undefined.
    const condition = ofType ?? ofPrice ?? (trigger && 'stopLoss');
    return [condition, trigger, this.omit(params, triggerKeys, 'stopLossPrice', 'takeProfitPrice')];
  }

  /**
   * Cuts the cost to the step of the quote currency instead of rounding it, so the order does not
   * exceed the cost asked for: with a step of 0.01, 10.019 becomes 10.01. Without a known step the
   * market's own cost precision is used.
   */
  private quoteAmountOf(market: Market, cost: string): string {
    const step = this.safeNumber(this.currencies[market.quote], 'precision');
    if (step === undefined) return this.costToPrecision(market.symbol, cost);
    return this.decimalToPrecision(cost, TRUNCATE, step, this.precisionMode);
  }

  /** `amountRemaining` and `triggerPrice` can be changed through `params`. */
  editOrderRequest(
    id: string,
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount?: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    // Of the arguments, `type` and `side` do not enter the request: a change covers prices,
    // amounts and parameters.
    const market = this.market(symbol);
    // These are taken out here because they return below in rounded form; left in `others`, the
    // raw values would meet the check for unread parameters.
    const { amountRemaining, ...others } = this.omit(params, triggerKeys);
    const changes = {
      price: this.priceToPrecision(symbol, price),
      amount: this.amountToPrecision(symbol, amount),
      amountRemaining: this.amountToPrecision(symbol, amountRemaining),
      triggerAmount: this.priceToPrecision(symbol, this.safeStringN(params, triggerKeys)),
    };
    // This must run before the operator id and post-only flag are taken out, since any remaining
    // parameter counts as something to send.
    if (!Object.values(changes).some(Boolean) && this.isEmpty(others)) {
      throw new ArgumentsRequired(
        `${this.id} editOrder() requires an amount argument, or a price argument, or non-empty params`,
      );
    }
    const [postOnly, afterPostOnly] = this.handlePostOnly(false, false, others);
    const [operatorId, rest] = this.handleOperatorIdAndParams('editOrder', afterPostOnly);
    const query = this.refuseUnreadParameters('editOrder', rest, 'timeInForce', 'postOnly');
    const orderId = this.orderIdOf('editOrder', id, params);
    // Unlike in `createOrderRequest`, `operatorId` and `market` follow the spread, so parameters
    // cannot replace them.
    return { ...changes, postOnly: postOnly || undefined, orderId, ...query, operatorId, market: market.id };
  }

  cancelOrderRequest(id: string, symbol?: Str, params: Dict = {}): Dict {
    this.checkRequiredArgument('cancelOrder', symbol, 'symbol');
    const market = this.market(symbol);
    const [operatorId, query] = this.handleOperatorIdAndParams('cancelOrder', params);
    // With a `clientOrderId`, `orderId` is undefined and the client's id travels within `query`.
    return { market: market.id, orderId: this.orderIdOf('cancelOrder', id, params), operatorId, ...query };
  }

  /**
   * `limit` is passed on as given, and the callers are expected to have checked that there is a
   * symbol.
   */
  fetchOrdersRequest(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Dict {
    return this.withEnd({ market: this.market(symbol).id, start: since, limit }, params);
  }

  fetchMyTradesRequest(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Dict {
    return this.withEnd({ market: this.market(symbol).id, start: since, limit }, params);
  }

  /** None where the parameters name the order by `clientOrderId`, which is the exchange's word too. */
  protected orderIdOf(methodName: string, id: string, params: Dict): Str {
    if (this.safeText(params, 'clientOrderId') !== undefined) return undefined;
    // An empty id is turned into undefined so that it is checked as a missing argument.
    this.checkRequiredArgument(methodName, id || undefined, 'id');
    return id;
  }

  /**
   * `methodName` selects the option to read, while `shownName` only appears in the error.
   */
  protected handleOperatorIdAndParams(
    methodName: string,
    params: Dict,
    shownName = methodName,
  ): [number, Dict] {
    const [operatorId, query] = this.handleOptionAndParams(params, methodName, 'operatorId');
    // Only undefined counts as missing, so an id of 0 passes this check; an id given as text is
    // sent as an integer.
    if (operatorId !== undefined) return [this.parseToInt(operatorId), query];
    throw new ArgumentsRequired(
      `${this.id} ${shownName}() requires an operatorId in params or options, eg: exchange.options['operatorId'] = 1234567890`,
    );
  }
}
