/*
 * Translates unified order arguments into request bodies for plain orders, trigger orders and the
 * stops of a position. One builder chooses between plain and trigger by whether a trigger price is
 * given; the other fills in the stop loss, the take profit or both. Each sets aside the parameters
 * it reads itself and has the remainder checked before passing it on. Symbols are resolved from
 * the loaded markets, so these must be loaded before a builder is called.
 */
import { ArgumentsRequired, NotSupported } from '../../base/errors.ts';
import type { Dict, Num, OrderSide, OrderType, Str } from '../../base/records.ts';
import { BlofinFunds } from './funds.ts';

/** The order price that means "at the market". */
export const AT_MARKET = '-1';

/** A time in force reaches the exchange as the type of the order. */
const typesByTimeInForce = { IOC: 'ioc', FOK: 'fok' };

/**
 * These types cannot do without a price, so `createOrderRequest` demands one for them.
 */
const limitTypes = ['limit', 'post_only', 'ioc', 'fok'];

/** The two stops that an order may have: our names for them, and how the exchange's fields begin. */
const legs = [
  { name: 'stopLoss', words: 'stop loss', prefix: 'sl' },
  { name: 'takeProfit', words: 'take profit', prefix: 'tp' },
] as const;

/** In hedge mode an order names its position: the one that it opens, or the one that it closes. */
const positionSideOf = (side: OrderSide, isClosing: boolean) =>
  (side === 'buy') === isClosing ? 'short' : 'long';

/** Builds the requests for new orders, without sending anything. */
export class BlofinOrderRequests extends BlofinFunds {
  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const market = this.market(symbol);
    // The request has room for one trigger price, so several of them must be turned down before
    // one is picked.
    this.refuseSeveralTriggers('createOrder', params);
    const [marginMode, afterMode] = this.handleMarginModeAndParams('createOrder', params, 'cross');
    const [orderType, afterType] = this.orderTypeAndParams(type, afterMode);
    const { triggerPrice, stopLossPrice, takeProfitPrice, stopLoss, takeProfit, hedged, ...rest } = afterType;
    const query = this.refuseUnreadParameters('createOrder', rest, 'reduceOnly');
    // The exit prices are read from the original `params`, as the line above has already removed
    // them from what is passed through.
    const exitPrice = this.safeString2(params, 'stopLossPrice', 'takeProfitPrice');
    const trigger = this.safeText(params, 'triggerPrice') ?? exitPrice;
    if (limitTypes.includes(orderType)) {
      // A trigger order may bring its limit as the exchange's own `orderPrice`, which stays in
      // `query` and is sent from there. A plain order needs the `price` argument.
      const limit = trigger === undefined ? price : (price ?? query.orderPrice);
      this.checkRequiredArgument('createOrder', limit, 'price');
    }
    const isExit = exitPrice !== undefined;
    const isClosing = isExit || this.safeString(params, 'reduceOnly') === 'true';
    // In hedge mode a buy that opens names 'long', a buy that closes names 'short', and a sell
    // that closes names 'long'. Without `hedged: true` no position side is set.
    const request = {
      instId: market.id,
      side,
      orderType,
      size: this.amountToPrecision(symbol, amount),
      brokerId: this.safeText(this.options, 'brokerId'),
      marginMode,
      positionSide: hedged === true ? positionSideOf(side, isClosing) : undefined,
    };
    if (trigger === undefined) {
      const limit = type === 'market' ? undefined : this.priceToPrecision(symbol, price);
      return { ...request, price: limit, ...this.attachedStops(symbol, { stopLoss, takeProfit }), ...query };
    }
    this.refuseUnreadParameters('createOrder', { stopLoss, takeProfit });
    // The type is overwritten with 'trigger' below, so a wish such as post-only or IOC would be
    // lost without notice. It is refused instead.
    if (!['limit', 'market', 'trigger'].includes(orderType)) {
      throw new NotSupported(`${this.id} createOrder() does not support a trigger on ${orderType} orders`);
    }
    // `reduceOnly` must follow the spread of `query`, which may hold the key with an undefined
    // value. A value from the caller stands, an exit order defaults to true, and other orders
    // leave it unset.
    return {
      ...request,
      orderType: 'trigger',
      triggerPrice: this.priceToPrecision(symbol, trigger),
      orderPrice: this.orderPrice(symbol, type === 'market' ? AT_MARKET : price),
      ...query,
      reduceOnly: query.reduceOnly ?? (isExit || undefined),
    };
  }

  /** The exchange's type for ours together with `postOnly` and `timeInForce`. */
  private orderTypeAndParams(type: OrderType, params: Dict): [string, Dict] {
    const [isPostOnly, query] = this.handlePostOnly(type === 'market', type === 'post_only', params);
    const ofTimeInForce = this.safeString(typesByTimeInForce, this.safeStringUpper(query, 'timeInForce', ''));
    const wanted = isPostOnly ? 'post_only' : ofTimeInForce;
    if (wanted === undefined) return [type, query];
    // A limit order with `timeInForce` 'IOC' becomes type 'ioc', and the parameter is dropped
    // because the type now says it. A market order with the same parameter reaches the error
    // below.
    if (type === 'limit' || type === wanted)
      return [wanted, isPostOnly ? query : this.omit(query, 'timeInForce')];
    throw new NotSupported(`${this.id} createOrder() cannot place a ${type} order as ${wanted}`);
  }

  private attachedStops(symbol: string, stops: Dict): Dict {
    const fields: Dict = {};
    for (const { name, prefix } of legs) {
      if (!stops[name]) continue;
      const trigger = this.safeString2(stops[name], 'triggerPrice', 'stopPrice');
      this.checkRequiredArgument('createOrder', trigger, `${name}.triggerPrice`);
      // The prefix forms the field names: `stopLoss` fills `slTriggerPrice` and `slOrderPrice`. A
      // stop without a price of its own is executed at the market.
      fields[`${prefix}TriggerPrice`] = this.priceToPrecision(symbol, trigger);
      fields[`${prefix}OrderPrice`] = this.orderPrice(
        symbol,
        this.safeText(stops[name], 'price') ?? AT_MARKET,
      );
    }
    return fields;
  }

  /** The request for the stop loss and the take profit of a position. Each has a limit price of its own. */
  createTpslOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount?: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const market = this.market(symbol);
    if (type !== 'limit' && type !== 'market') {
      throw new NotSupported(`${this.id} createTpslOrder() does not support ${type} orders`);
    }
    const [marginMode, { hedged, reduceOnly, ...others }] = this.checkedMarginMode(
      'createTpslOrder',
      params,
      'createOrder',
    );
    // These prices are read from `params` in the loop below, so they are removed before the check
    // for parameters that nobody reads.
    const rest = this.omit(
      others,
      legs.flatMap(({ name }) => [`${name}Price`, `${name}LimitPrice`]),
    );
    const query = this.refuseUnreadParameters('createOrder', rest);
    // Such an order closes a position, so a sell names 'long' in hedge mode. `reduceOnly` is on
    // unless the caller gives false, as a boolean or as text; when it is missing, it counts as
    // true.
    const request: Dict = {
      instId: market.id,
      side,
      positionSide: hedged === true ? positionSideOf(side, true) : 'net',
      brokerId: this.safeText(this.options, 'brokerId'),
      reduceOnly: String(reduceOnly) !== 'false',
      size: this.amountToPrecision(symbol, amount),
      marginMode,
    };
    for (const { name, words, prefix } of legs) {
      const trigger = this.safeText(params, `${name}Price`);
      if (trigger === undefined) continue;
      const limit = type === 'market' ? AT_MARKET : this.safeText(params, `${name}LimitPrice`);
      if (limit === undefined) {
        throw new ArgumentsRequired(
          `${this.id} createTpslOrder() requires a "${name}LimitPrice" parameter (instead of "price" argument) for ${words} orders when the order type is not market`,
        );
      }
      request[`${prefix}TriggerPrice`] = this.priceToPrecision(symbol, trigger);
      request[`${prefix}OrderPrice`] = this.orderPrice(symbol, limit);
    }
    return { ...request, ...query };
  }

  /**
   * The marker '-1' must skip the rounding, since it is a signal and not a price. Comparing as
   * text also catches the number -1.
   */
  private orderPrice(symbol: string, price: Num | string): Str {
    return String(price) === AT_MARKET ? AT_MARKET : this.priceToPrecision(symbol, price);
  }
}
