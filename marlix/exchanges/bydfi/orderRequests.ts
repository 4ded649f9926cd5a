/*
 * Turns the unified arguments of an order into the fields that the exchange expects.
 * `createOrderRequest` passes the parameters through a chain of steps, each of which returns its
 * fields and the parameters it did not use. What is left at the end goes to
 * `refuseUnreadParameters`, so a step has to remove what it has read. Edits take a shorter way,
 * with only the check that something identifies the order.
 */
import { ArgumentsRequired, NotSupported } from '../../base/errors.ts';
import type { Dict, Num, OrderSide, OrderType, Str } from '../../base/records.ts';
import { BydfiMarketData } from './marketData.ts';

/** What a step adds to the request, and the parameters that it has left. */
type Step = [fields: Dict, params: Dict];

/** By the parameter that an order waits for: what limit and market orders then become. */
const waitingTypes = {
  stopLossPrice: { LIMIT: 'STOP', MARKET: 'STOP_MARKET' },
  takeProfitPrice: { LIMIT: 'TAKE_PROFIT', MARKET: 'TAKE_PROFIT_MARKET' },
  trailingPercent: { MARKET: 'TRAILING_STOP_MARKET' },
};
const waitingTerms = Object.keys(waitingTypes) as (keyof typeof waitingTypes)[];

/**
 * Types that need no price, including the exchange's own names, which a caller may give directly.
 */
const marketTypes = new Set(['MARKET', 'STOP_MARKET', 'TAKE_PROFIT_MARKET', 'TRAILING_STOP_MARKET']);
/**
 * Types that take a `stopPrice`; the trailing type is absent because it uses `activationPrice` and
 * `callbackRate`.
 */
const stopTypes = new Set(['STOP', 'STOP_MARKET', 'TAKE_PROFIT', 'TAKE_PROFIT_MARKET']);

const workingTypes = {
  markPrice: 'MARK_PRICE',
  mark: 'MARK_PRICE',
  contractPrice: 'CONTRACT_PRICE',
  contract: 'CONTRACT_PRICE',
  last: 'CONTRACT_PRICE',
};

/** Builds the requests for orders, without I/O. */
export class BydfiOrderRequests extends BydfiMarketData {
  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const givenType = type.toUpperCase();
    const isAtMarket = marketTypes.has(givenType);
    const [typeTerms, afterType] = this.typeTerms(symbol, givenType, price, params);
    // Judged by the type as given. A market order with `stopLossPrice` therefore needs no price,
    // while a limit order with it does.
    if (!isAtMarket && !this.valueIsDefined(price)) {
      throw new ArgumentsRequired(
        `${this.id} createOrder() requires a price argument for a ${givenType} order`,
      );
    }
    // Gets the converted type, because `closePosition` depends on it: 'market' with
    // `stopLossPrice` has become STOP_MARKET by now and may close the position.
    const [positionTerms, afterPosition] = this.positionTerms(
      symbol,
      typeTerms.type,
      side,
      amount,
      afterType,
    );
    const timeInForce = this.handleTimeInForce(afterPosition);
    const [isPostOnly, rest] = this.handlePostOnly(isAtMarket, timeInForce === 'POST_ONLY', afterPosition);
    // A raw `stopPrice` may pass only when the caller named a stop type and no trigger has set
    // that field. Otherwise it would overwrite the computed one, as the remaining parameters are
    // spread last.
    const ownNames =
      stopTypes.has(givenType) && !typeTerms.stopPrice ? ['reduceOnly', 'stopPrice'] : ['reduceOnly'];
    // `timeInForce` was read without being removed, so it is omitted from the rest here; left in,
    // it could override POST_ONLY.
    return {
      symbol: this.marketId(symbol),
      side: side.toUpperCase(),
      price: givenType === 'MARKET' ? undefined : this.priceToPrecision(symbol, price),
      timeInForce: isPostOnly ? 'POST_ONLY' : timeInForce,
      ...typeTerms,
      ...positionTerms,
      ...this.refuseUnreadParameters('createOrder', this.omit(rest, 'timeInForce'), ...ownNames),
    };
  }

  /** The exchange's type of the order, and what it waits for. */
  private typeTerms(symbol: string, givenType: string, price: Num, params: Dict): Step {
    this.refuseSeveralTriggers('createOrder', params);
    const term = waitingTerms.find((name) => this.safeText(params, name));
    if (term === undefined) return [{ type: givenType }, params];
    const types: Dict = waitingTypes[term];
    // An exchange type that fits the trigger is kept, others are converted: LIMIT with
    // `takeProfitPrice` becomes TAKE_PROFIT. LIMIT with `trailingPercent` has no entry and is
    // refused.
    const type = Object.values(types).includes(givenType) ? givenType : this.safeString(types, givenType);
    if (type === undefined) {
      throw new NotSupported(`${this.id} createOrder() does not support ${term} with a ${givenType} order`);
    }
    // The trigger itself is taken out by its computed name, so it does not go on under its unified
    // name beside `stopPrice` or `callbackRate`.
    const [priceType, { [term]: value, ...rest }] = this.handleOptionAndParams(
      params,
      'createOrder',
      'triggerPriceType',
      'CONTRACT_PRICE',
    );
    const terms = { type, workingType: this.encodeWorkingType(priceType) };
    if (term !== 'trailingPercent')
      return [{ ...terms, stopPrice: this.priceToPrecision(symbol, value) }, rest];
    const { trailingTriggerPrice, ...query } = rest;
    // Falls back on the order's price, which a plain market order does not send as `price`.
    const activationPrice = this.priceToPrecision(symbol, trailingTriggerPrice ?? price);
    return [{ ...terms, callbackRate: this.numberToString(value), activationPrice }, query];
  }

  /** Which position the order concerns, and how much of it. In hedge mode the side of the position says "reduce". */
  private positionTerms(symbol: string, type: string, side: OrderSide, amount: Num, params: Dict): Step {
    const [isHedged, afterHedged] = this.handleOptionAndParams(params, 'createOrder', 'hedged', false);
    const [closesAll, rest] = this.handleParamBool(afterHedged, 'closePosition');
    if (closesAll && type !== 'STOP_MARKET' && type !== 'TAKE_PROFIT_MARKET') {
      throw new NotSupported(
        `${this.id} createOrder() closePosition is only supported for stopLoss and takeProfit market orders`,
      );
    }
    // When the whole position is closed, `amount` is ignored and no quantity is sent.
    const size = closesAll ? { closePosition: true } : { quantity: this.amountToPrecision(symbol, amount) };
    if (!isHedged) return [size, rest];
    // The default matters: undefined equals neither true nor false, and the comparison below would
    // then choose LONG for sells too. In hedge mode `reduceOnly` is used up here and not sent.
    const [isReduceOnly = false, query] = this.handleParamBool(rest, 'reduceOnly');
    // Opening: buy gives LONG, sell gives SHORT. Reducing: sell gives LONG, buy gives SHORT.
    return [{ ...size, positionSide: (side === 'buy') === isReduceOnly ? 'SHORT' : 'LONG' }, query];
  }

  encodeWorkingType(priceType: Str): Str {
    return this.translate(workingTypes, priceType);
  }

  createEditOrderRequest(
    id: Str,
    symbol: string,
    type: OrderType,
    side: OrderSide | undefined,
    amount?: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    return {
      orderId: this.orderIdOrClientId('editOrder', id, params),
      symbol: this.marketId(symbol),
      side: side?.toUpperCase(),
      quantity: this.amountToPrecision(symbol, amount),
      price: this.priceToPrecision(symbol, price),
      ...this.refuseUnreadParameters('editOrder', params),
    };
  }

  /** The id, which may be missing while the parameter `clientOrderId` names the order. */
  protected orderIdOrClientId(methodName: string, id: Str, params: Dict): Str {
    // An id wins if both are given. An empty id becomes undefined, and `clientOrderId` stays among
    // the parameters.
    if (id || params.clientOrderId) return id || undefined;
    throw new ArgumentsRequired(
      `${this.id} ${methodName}() requires an id argument or a clientOrderId parameter`,
    );
  }
}
