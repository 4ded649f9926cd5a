/*
 * Checks the arguments of a new order and builds the request body, without sending anything. A
 * trigger price decides between two builders, whose bodies use different field names. The regular
 * builder first settles the exchange's order type from post-only and time in force, then splits
 * into swaps and spot. Swaps and trigger orders share the code that works out margin mode and
 * position side. Parameters that are read here are removed on the way, and the remainder is
 * checked before it joins the request.
 */
import { ArgumentsRequired, BadRequest, InvalidOrder, NotSupported } from '../../base/errors.ts';
import type { Dict, Market, Num, OrderSide, OrderType, Str } from '../../base/records.ts';
import { DeepcoinMarketData } from './marketData.ts';

/** Builds the requests for new orders. Markets must be loaded. */
export class DeepcoinOrderRequests extends DeepcoinMarketData {
  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Dict {
    // Tests for presence, not for truth, and the same test with `cost` below lets a cost of 0 be
    // seen as given.
    const isTrigger = this.safeText(params, 'triggerPrice') !== undefined;
    // Catches a cost on swaps and trigger orders, whose builders would not read it. That the order
    // is a market order is checked later, in the spot part of the regular builder.
    if (this.safeText(params, 'cost') !== undefined && (isTrigger || !this.market(symbol).spot)) {
      throw new BadRequest(
        `${this.id} createOrder() accepts a cost parameter for spot non-trigger market orders only`,
      );
    }
    return isTrigger
      ? this.createTriggerOrderRequest(symbol, type.toLowerCase(), side, amount, price, params)
      : this.createRegularOrderRequest(symbol, type.toLowerCase(), side, amount, price, params);
  }

  createRegularOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const market = this.market(symbol);
    // The client id and the exits are taken out because they are sent under the exchange's names,
    // and `others` must not bring them along a second time.
    const [ordType, { clientOrderId, stopLoss, takeProfit, ...others }] =
      this.handleTypePostOnlyAndTimeInForce(type, params);
    // Both checks look at the unified `type`, not at `ordType`: a limit order turned into "ioc" or
    // "post_only" still needs its price.
    if (type === 'market' && price !== undefined) {
      throw new BadRequest(`${this.id} createOrder() does not require a price argument for market orders`);
    }
    if (type !== 'market' && price === undefined) {
      throw new BadRequest(`${this.id} createOrder() requires a price argument for limit orders`);
    }
    const request = {
      instId: market.id,
      side,
      ordType,
      clOrdId: clientOrderId,
      slTriggerPx: this.exitTriggerOf(symbol, 'stopLoss', stopLoss),
      tpTriggerPx: this.exitTriggerOf(symbol, 'takeProfit', takeProfit),
      px: this.priceToPrecision(symbol, price),
    };
    // Swaps return here, and everything below is for spot only. `reduceOnly` is read from `others`
    // because `positionTerms` strips it, and it is sent as true or not at all, never as false.
    if (!market.spot) {
      const [terms, query] = this.positionTerms(market, side, others);
      const reduceOnly = others.reduceOnly ? true : undefined;
      return { ...request, sz: this.amountToPrecision(symbol, amount), ...terms, reduceOnly, ...query };
    }
    const { cost, marginMode, ...rest } = others;
    if (marginMode) {
      throw new NotSupported(`${this.id} createOrder() does not support a marginMode on plain spot orders`);
    }
    // The cost replaces the amount as the order's size. A cost of 50 sends `sz` "50" with
    // `quote_ccy`; without a cost, an amount of 0.5 is sent with `base_ccy`. The currency field
    // must change together with the size, or 50 USDT would be read as 50 coins.
    const total = this.costToPrecision(symbol, cost as Str);
    if (total !== undefined && type !== 'market') {
      throw new BadRequest(`${this.id} createOrder() accepts a cost parameter for spot market orders only`);
    }
    return {
      ...request,
      sz: total ?? this.amountToPrecision(symbol, amount),
      tgtCcy: total === undefined ? 'base_ccy' : 'quote_ccy',
      tdMode: 'cash',
      ...this.refuseUnreadParameters('createOrder', rest),
    };
  }

  createTriggerOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const market = this.market(symbol);
    // A market trigger order needs no price, and one that is given is still sent, unlike in the
    // regular builder, which refuses it.
    if (type === 'limit' && price === undefined) {
      throw new ArgumentsRequired(
        `${this.id} createOrder() requires a price argument for limit trigger orders`,
      );
    }
    const { triggerPrice, ...rest } = params;
    const [terms, query] = this.positionTerms(market, side, rest);
    // `createOrder` recognises this request by its `triggerPrice` field, which regular requests
    // lack, and picks the endpoint by it. Margin is told twice, as `tdMode` and as a flag:
    // "isolated" gives "0", while "cross" and the "cash" of spot give "1".
    return {
      instId: market.id,
      // Here linear swaps are "Swap" too.
      productGroup: this.capitalize(market.type),
      sz: this.amountToPrecision(symbol, amount),
      side,
      orderType: type,
      triggerPrice: this.priceToPrecision(symbol, triggerPrice),
      price: this.priceToPrecision(symbol, price),
      isCrossMargin: terms.tdMode === 'isolated' ? '0' : '1',
      ...terms,
      ...query,
    };
  }

  /** Post-only and immediate-or-cancel are types of order here. */
  handleTypePostOnlyAndTimeInForce(type: OrderType, params: Dict = {}): [ordType: string, params: Dict] {
    const [isPostOnly, others] = this.handlePostOnly(type === 'market', type === 'post_only', params);
    // The two exclude each other, as one order may only rest in the book and the other may not
    // rest at all.
    if (isPostOnly && type === 'ioc') {
      throw new InvalidOrder(`${this.id} postOnly orders cannot have timeInForce equal to IOC`);
    }
    const isImmediate = this.handleTimeInForce(others) === 'IOC';
    // Post-only is tested first. A limit order becomes "post_only" with that flag, "ioc" with time
    // in force IOC, and otherwise stays "limit". `timeInForce` is dropped because the type now
    // says it.
    return [isPostOnly ? 'post_only' : isImmediate ? 'ioc' : type, this.omit(others, 'timeInForce')];
  }

  /** An attached exit is no more than the price at which it closes all of the order at the market. */
  private exitTriggerOf(symbol: string, name: string, exit: Dict | undefined): Str {
    if (!exit) return undefined;
    const trigger = this.safeText(exit, 'triggerPrice');
    // An exit that also names its own price would be a limit exit, which the request has no field
    // for, so it is refused instead of being sent without that price.
    if (trigger !== undefined && !this.valueIsDefined(exit.price))
      return this.priceToPrecision(symbol, trigger);
    throw new NotSupported(`${this.id} createOrder() supports a ${name} with a triggerPrice only`);
  }

  /** The position that an order opens or closes, and the parameters that are left to be sent. */
  private positionTerms(market: Market, side: OrderSide, params: Dict): [terms: Dict, params: Dict] {
    // The default mode differs by market: spot trades use the balance, swaps share margin across
    // positions.
    const usualMode = market.spot ? 'cash' : 'cross';
    const [tdMode, afterMode] = this.handleMarginModeAndParams('createOrder', params, usualMode);
    const [mrgPosition, others] = this.handleOptionAndParams(
      afterMode,
      'createOrder',
      'mrgPosition',
      'merge',
    );
    const { reduceOnly, ...rest } = others;
    // Gives the side of the position, not of the order. A plain buy opens a long and a plain sell
    // a short; with `reduceOnly`, a buy closes a short and a sell closes a long.
    const posSide = (side === 'buy') === Boolean(reduceOnly) ? 'short' : 'long';
    // For swaps `reduceOnly` has been used up by `posSide`, so it is set aside; on other markets
    // it stays among the parameters that are checked, since no position exists to be reduced.
    const query = this.refuseUnreadParameters('createOrder', market.swap ? rest : others);
    return [{ tdMode, mrgPosition, posSide: market.swap ? posSide : undefined }, query];
  }
}
