/*
 * Turns unified order arguments into the request fields for a spot or a swap order, and throws on
 * combinations that the exchange would not carry out as asked. The market's type picks the
 * builder. Each builder checks the arguments, takes out the parameters it translates, rounds
 * prices and quantities to the market's precision, and passes the remainder to
 * `refuseUnreadParameters`. Nothing is awaited here, so the markets must be loaded before a
 * builder is called.
 */
import { NotSupported } from '../../base/errors.ts';
import type { Dict, Num, OrderSide, OrderType } from '../../base/records.ts';
import { HashkeyOrderQueries } from './orderQueries.ts';

/** Builds the requests of new orders, without sending them. */
export class HashkeyOrderRequests extends HashkeyOrderQueries {
  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    return this.isSwapType('createOrderRequest', this.market(symbol).type)
      ? this.createSwapOrderRequest(symbol, type, side, amount, price, params)
      : this.createSpotOrderRequest(symbol, type, side, amount, price, params);
  }

  createSpotOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    if (this.safeString2(params, 'stopPrice', 'triggerPrice') !== undefined) {
      throw new NotSupported(`${this.id} trigger orders are not supported for spot markets`);
    }
    const upperType = type.toUpperCase();
    // `cost` is an amount to spend, which makes sense only for a market buy. The order type is
    // compared in upper case, but `side` must be exactly "buy".
    const cost = this.safeText(params, 'cost');
    if (cost !== undefined && (upperType !== 'MARKET' || side !== 'buy')) {
      throw new NotSupported(
        `${this.id} createOrder() supports cost parameter for spot market buy orders only`,
      );
    }
    // Post-only can be asked for by a parameter or by the type LIMIT_MAKER itself. `clientOrderId`
    // is taken out because spot sends it under another name.
    const [postOnly, { clientOrderId, ...rest }] = this.handlePostOnly(
      upperType === 'MARKET',
      upperType === 'LIMIT_MAKER',
      this.omit(params, 'cost'),
    );
    // For types other than the two limit ones, the post-only flag is itself checked as an unread
    // parameter. Without that, it would turn the order into a LIMIT_MAKER below without a check
    // for a price.
    if (upperType === 'LIMIT' || upperType === 'LIMIT_MAKER')
      this.checkRequiredArgument('createOrder', price, 'price');
    else this.refuseUnreadParameters('createOrder', { postOnly });
    // A cost takes precedence over the amount: a market buy with amount 2 and cost 100 sends a
    // quantity of 100. Without a cost the quantity is the amount, and the sender must then choose
    // an endpoint that reads it so.
    return {
      symbol: this.marketId(symbol),
      side: side.toUpperCase(),
      type: postOnly ? 'LIMIT_MAKER' : upperType,
      quantity: this.costToPrecision(symbol, cost) ?? this.amountToPrecision(symbol, amount),
      price: this.priceToPrecision(symbol, price),
      newClientOrderId: clientOrderId,
      ...this.refuseUnreadParameters('createOrder', rest, 'timeInForce'),
    };
  }

  /** Every swap order has the type "LIMIT" or "STOP"; `priceType` tells whether it goes at the market. */
  createSwapOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const isMarket = type === 'market';
    if (!isMarket && type !== 'limit') {
      throw new NotSupported(`${this.id} createOrder() does not support ${type} orders on swap markets`);
    }
    if (!isMarket) this.checkRequiredArgument('createOrder', price, 'price');
    const limitPrice = this.priceToPrecision(symbol, price);
    if (isMarket && limitPrice !== undefined) {
      throw new NotSupported(
        `${this.id} createOrder() cannot send a price with a market order on a swap: it would be a limit order`,
      );
    }
    // On swaps post-only is a time in force, so LIMIT_MAKER is looked for there and not in the
    // order type.
    const [postOnly, afterPostOnly] = this.handlePostOnly(
      isMarket,
      params.timeInForce === 'LIMIT_MAKER',
      params,
    );
    const [reduceOnly, afterReduceOnly] = this.handleParamBool(afterPostOnly, 'reduceOnly');
    const [trigger, afterTrigger] = this.handleParamString2(afterReduceOnly, 'triggerPrice', 'stopPrice');
    const { timeInForce, clientOrderId, ...rest } = afterTrigger;
    // Side and effect are joined: a reduce-only sell becomes SELL_CLOSE, and a buy without the
    // flag BUY_OPEN. A market order with a trigger price of 50 gets type STOP, `priceType` MARKET
    // and `stopPrice` 50. An absent or empty client id is replaced by a fresh one.
    return {
      symbol: this.marketId(symbol),
      type: trigger === undefined ? 'LIMIT' : 'STOP',
      quantity: this.amountToPrecision(symbol, amount),
      price: limitPrice,
      priceType: isMarket ? 'MARKET' : 'INPUT',
      side: `${side.toUpperCase()}_${reduceOnly ? 'CLOSE' : 'OPEN'}`,
      timeInForce: postOnly ? 'LIMIT_MAKER' : timeInForce,
      clientOrderId: clientOrderId || this.uuid(),
      stopPrice: this.priceToPrecision(symbol, trigger),
      ...this.refuseUnreadParameters('createOrder', rest),
    };
  }
}
