/*
 * Turns the arguments of a new order into the fields the exchange reads, with one builder for spot
 * markets and one for swaps. Both are synchronous and need the markets loaded beforehand, since
 * ids and precision are looked up by symbol. Each takes the parameters it knows out of `params`
 * step by step and passes the remainder through `refuseUnreadParameters`, so a newly supported
 * parameter has to be taken out before that point.
 */
import { ArgumentsRequired, NotSupported } from '../../base/errors.ts';
import type { Dict, Num, OrderSide, OrderType } from '../../base/records.ts';
import { ToobitOrderQueries } from './orderQueries.ts';

/**
 * A swap side tells both the direction and whether a position is opened or closed. `reduceOnly`
 * chooses the table: a sell gives SELL_CLOSE with it and SELL_OPEN without it.
 */
const openingSides = { buy: 'BUY_OPEN', sell: 'SELL_OPEN' };
const closingSides = { buy: 'BUY_CLOSE', sell: 'SELL_CLOSE' };
const triggerPriceTypes = { mark: 'MARK_PRICE', last: 'CONTRACT_PRICE' };

/** Builds the requests of new orders, without sending them. */
export class ToobitOrderRequests extends ToobitOrderQueries {
  /** For spot markets. The quantity of a market buy is what it spends. */
  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    // For a market buy `amount` is not used: with amount 2 and cost 100, the quantity comes from
    // the 100.
    const isMarketBuy = type === 'market' && side === 'buy';
    const cost = this.safeText(params, 'cost');
    if (isMarketBuy && cost === undefined) {
      throw new ArgumentsRequired(`${this.id} createOrder() requires params["cost"] for market buy order`);
    }
    const upperType = type.toUpperCase();
    const [postOnly, { clientOrderId, ...rest }] = this.handlePostOnly(type === 'market', false, params);
    // Other types need no price. They hand `postOnly` on to be refused, because below it would
    // turn the type into LIMIT_MAKER although no price was asked for.
    if (upperType === 'LIMIT' || upperType === 'LIMIT_MAKER')
      this.checkRequiredArgument('createOrder', price, 'price');
    else this.refuseUnreadParameters('createOrder', { postOnly });
    return {
      symbol: this.marketId(symbol),
      side: side.toUpperCase(),
      price: this.priceToPrecision(symbol, price),
      quantity: isMarketBuy ? this.costToPrecision(symbol, cost) : this.amountToPrecision(symbol, amount),
      type: postOnly ? 'LIMIT_MAKER' : upperType,
      newClientOrderId: clientOrderId,
      ...this.refuseUnreadParameters(
        'createOrder',
        isMarketBuy ? this.omit(rest, 'cost') : rest,
        'timeInForce',
      ),
    };
  }

  /** Every swap order has the type "LIMIT" or "STOP"; `priceType` tells that it goes at the market. */
  createContractOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const isMarket = type === 'market';
    // A stop is no type of its own here: it is a market or limit order with `triggerPrice` or
    // `stopPrice`.
    if (!isMarket && type !== 'limit') {
      throw new NotSupported(`${this.id} createOrder() does not support ${type} orders on swap markets`);
    }
    if (!isMarket) this.checkRequiredArgument('createOrder', price, 'price');
    const [postOnly, afterPostOnly] = this.handlePostOnly(isMarket, false, params);
    const [reduceOnly, afterReduceOnly] = this.handleParamBool(afterPostOnly, 'reduceOnly');
    const [trigger, afterTrigger] = this.handleParamString2(afterReduceOnly, 'triggerPrice', 'stopPrice');
    const { timeInForce, stopLoss, takeProfit, clientOrderId, ...rest } = afterTrigger;
    // A reduce-only market sell with a trigger price of 90 gets side SELL_CLOSE, type STOP,
    // priceType MARKET and stopPrice 90. An empty client id is replaced by a fresh uuid, just like
    // a missing one.
    return {
      symbol: this.marketId(symbol),
      quantity: this.amountToPrecision(symbol, amount),
      side: this.translate(reduceOnly ? closingSides : openingSides, side),
      price: this.priceToPrecision(symbol, price),
      type: trigger === undefined ? 'LIMIT' : 'STOP',
      priceType: isMarket ? 'MARKET' : undefined,
      timeInForce: postOnly ? 'LIMIT_MAKER' : timeInForce,
      stopPrice: this.priceToPrecision(symbol, trigger),
      ...this.attachedExit(symbol, 'stopLoss', 'sl', stopLoss),
      ...this.attachedExit(symbol, 'takeProfit', 'tp', takeProfit),
      newClientOrderId: clientOrderId || this.uuid(),
      ...this.refuseUnreadParameters('createOrder', rest),
    };
  }

  /** A bare price is the exchange's own form. */
  private attachedExit(symbol: string, name: string, prefix: string, exit: unknown): Dict {
    // A bare 0 or empty text counts as no exit at all.
    if (!this.isDictionary(exit)) return { [name]: exit || undefined };
    this.checkRequiredArgument('createOrder', exit.triggerPrice, `${name}.triggerPrice`);
    const priceType = this.safeString2(exit, 'triggerPriceType', 'priceType');
    const limitPrice = this.priceToPrecision(symbol, this.safeString(exit, 'price'));
    // The limit price decides the order type: a stop loss with price 95 gets `slOrderType` LIMIT
    // and `slLimitPrice` 95, while one without a price gets neither.
    return {
      [name]: exit.triggerPrice,
      [`${prefix}OrderType`]: limitPrice && 'LIMIT',
      [`${prefix}LimitPrice`]: limitPrice,
      [`${prefix}TriggerBy`]: this.translate(triggerPriceTypes, priceType),
    };
  }
}
