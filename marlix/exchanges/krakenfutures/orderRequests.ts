import { NotSupported } from '../../base/errors.ts';
import type { Dict, Num, OrderSide, OrderType, Str } from '../../base/records.ts';
import { KrakenfuturesOrderQueries } from './orderQueries.ts';

const ownTypes = { limit: 'lmt', market: 'mkt' };

/** What `createOrderRequest` reads. */
export const orderParameters =
  `orderType postOnly timeInForce clientOrderId cliOrdId triggerPrice stopPrice stopLossPrice
  takeProfitPrice triggerDirection triggerSignal triggerPriceType reduceOnly`.split(/\s+/);

/** Builds the requests of new orders, without sending them. */
export class KrakenfuturesOrderRequests extends KrakenfuturesOrderQueries {
  /** The exchange's one field `orderType` tells both how long an order stands and what it waits for. */
  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    this.refuseSeveralTriggers('createOrder', params);
    const ownType = this.translate(ownTypes, this.safeString(params, 'orderType', type));
    // Without its price, one that is immediate or waits would go at the market.
    if (ownType === 'lmt') this.checkRequiredArgument('createOrder', price ?? params.limitPrice, 'price');
    const standingType = this.standingType(ownType, params);
    const [trigger, stopLoss, takeProfit] = this.handleTriggerPricesAndParams(symbol, params);
    const exitType = stopLoss ? 'stp' : takeProfit && 'take_profit';
    const stopPrice = trigger ?? stopLoss ?? takeProfit;
    const kind = this.kindByDirection(side, trigger, params) ?? exitType;
    const limitPrice = this.priceToPrecision(symbol, price);
    return {
      symbol: this.marketId(symbol),
      side,
      size: this.amountToPrecision(symbol, amount),
      cliOrdId: this.safeString2(params, 'clientOrderId', 'cliOrdId'),
      triggerSignal: this.safeString(
        params,
        'triggerSignal',
        stopPrice && this.safeString(params, 'triggerPriceType', 'last'),
      ),
      stopPrice,
      reduceOnly: exitType || this.safeString(params, 'reduceOnly') === 'true' ? true : undefined,
      orderType: stopPrice ? this.waitingType(standingType, kind, limitPrice) : standingType,
      limitPrice,
      ...this.refuseUnreadParameters('createOrder', this.omit(params, orderParameters)),
    };
  }

  private standingType(type: string, params: Dict): string {
    const [postOnly, { timeInForce }] = this.handlePostOnly(type === 'mkt', type === 'post', params);
    const asked = String(timeInForce).toUpperCase();
    const isImmediate =
      (asked === 'IOC' && ['lmt', 'ioc', 'mkt'].includes(type)) || (asked === 'FOK' && type === 'lmt');
    const canRest = type === 'lmt' || type === 'post';
    this.refuseUnreadParameters('createOrder', {
      postOnly: postOnly && !canRest,
      timeInForce: isImmediate ? undefined : timeInForce,
    });
    if (postOnly) return 'post';
    return isImmediate && type === 'lmt' ? asked.toLowerCase() : type;
  }

  /** Which way an order waits. An exit tells it by its name, and without a word it is a stop. */
  private kindByDirection(side: OrderSide, trigger: Str, { triggerDirection }: Dict): Str {
    if (!triggerDirection) return undefined;
    if (!trigger) this.refuseUnreadParameters('createOrder', { triggerDirection });
    const [direction] = this.handleTriggerDirectionAndParams({ triggerDirection });
    return (side === 'buy') === (direction === 'ascending') ? 'stp' : 'take_profit';
  }

  /** Once it is triggered, an order is a limit order if it has a limit price, and else one at the market. */
  private waitingType(type: string, kind: Str, limitPrice: Str): string {
    if (type === 'mkt' && limitPrice !== undefined) {
      throw new NotSupported(
        `${this.id} createOrder() cannot send a price with a market order that waits: it would be a limit order`,
      );
    }
    if (type === 'lmt' || type === 'mkt') return kind ?? 'stp';
    if (!['post', 'ioc', 'fok'].includes(type) && type === (kind ?? type)) return type;
    throw new NotSupported(`${this.id} createOrder() cannot make a ${type} order wait for this price`);
  }
}
