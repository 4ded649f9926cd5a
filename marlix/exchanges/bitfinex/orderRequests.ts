/*
 * Translates the unified arguments of new and changed orders into the fields of the exchange.
 * createOrderRequest works out the order type and rejects combinations that cannot be expressed,
 * while editOrderRequest settles which id names the order. Both then use signedAmount, where a
 * sale is negative, and orderFields for prices, flags and the client id. The markets must be
 * loaded beforehand, because symbols are looked up here without waiting for them.
 */
import { InvalidOrder, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Num, OrderSide, OrderType, Str } from '../../base/records.ts';
import { BitfinexBalance } from './balance.ts';

/** The bits of an order's `flags`. */
export const orderFlags = { reduceOnly: 1024, postOnly: 4096 };

/** Builds the requests for new and changed orders, without sending them. */
export class BitfinexOrderRequests extends BitfinexBalance {
  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const market = this.market(symbol);
    const [marginMode, query] = this.handleMarginModeAndParams('createOrder', params);
    const timeInForce = this.safeStringUpper(query, 'timeInForce');
    const isImmediate = timeInForce === 'IOC' || timeInForce === 'FOK';
    const waitingType = this.waitingTypeOf(type, query);
    if (isImmediate) this.checkImmediateOrder(timeInForce, type, price, waitingType);
    // A trigger or trailing amount decides first, then IOC or FOK, then the given type: a limit
    // order with IOC becomes IOC, and one with a trigger STOP LIMIT.
    const ownType = waitingType ?? (isImmediate ? timeInForce : type.toUpperCase());
    const isPlainType = type === 'limit' || type === 'market';
    // A type in the exchange's own words is accepted only if the parameters lead to the same one.
    // EXCHANGE STOP with a trigger comes out as STOP and is refused, for the wallet it names would
    // be lost.
    if (!isPlainType && ownType !== type.toUpperCase()) {
      throw new NotSupported(
        `${this.id} createOrder() cannot place a ${type} order with these parameters: it would be ${ownType}`,
      );
    }
    // This matches STOP LIMIT and EXCHANGE FOK too, but not STOP or MARKET, which need no limit
    // price.
    if (/(LIMIT|FOK|IOC)$/.test(ownType)) {
      // The limit may also come under the exchange's own name, which beside a trigger is
      // `price_aux_limit`, as `price` then holds the trigger.
      const ownPrice = waitingType ? query.price_aux_limit : query.price;
      this.checkRequiredArgument('createOrder', price ?? ownPrice, 'price');
    }
    // On a spot market LIMIT becomes EXCHANGE LIMIT. With a margin mode it stays LIMIT, and a type
    // that already has the prefix does not get it twice.
    const isFromSpotWallet = market.spot && marginMode === undefined && !ownType.startsWith('EXCHANGE ');
    return {
      symbol: market.id,
      amount: this.signedAmount(symbol, side, amount),
      type: isFromSpotWallet ? `EXCHANGE ${ownType}` : ownType,
      ...this.orderFields(
        'createOrder',
        symbol,
        type,
        price,
        isImmediate ? this.omit(query, 'timeInForce') : query,
      ),
    };
  }

  private waitingTypeOf(type: OrderType, params: Dict): Str {
    // A trailing amount comes before a trigger price, and its order type does not depend on
    // whether the order is limit or market.
    if (this.safeText(params, 'trailingAmount')) return 'TRAILING STOP';
    if (this.safeString2(params, 'stopPrice', 'triggerPrice') === undefined) return undefined;
    return type === 'limit' ? 'STOP LIMIT' : 'STOP';
  }

  /** IOC and FOK are types of their own, both limit orders. */
  private checkImmediateOrder(timeInForce: string, type: OrderType, price: Num, waitingType: Str): void {
    if (waitingType) {
      throw new NotSupported(
        `${this.id} createOrder() does not support ${timeInForce} with a trigger price or a trailing amount`,
      );
    }
    if (price === undefined)
      throw new InvalidOrder(`${this.id} createOrder() requires a price argument with IOC and FOK orders`);
    if (type === 'market')
      throw new InvalidOrder(`${this.id} createOrder() does not allow market IOC and FOK orders`);
  }

  editOrderRequest(
    id: string,
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount?: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    // The sign of the amount is the side.
    if (this.valueIsDefined(amount)) this.checkRequiredArgument('editOrder', side, 'side', ['buy', 'sell']);
    // Beside a trigger the type tells whether the price is a limit.
    if (price !== undefined && this.waitingTypeOf(type, params) === 'STOP') {
      // With a trigger of 100, a price of 99 and no type, the 99 would reach no field: orderFields
      // sends it as a limit only if the type is limit.
      this.checkRequiredArgument('editOrder', type, 'type', ['limit', 'market']);
    }
    // A client id names the order only if `id` is empty; otherwise `id` is converted and sent.
    const isNamedByClient = !id && !this.isEmptyString(params.cid ?? params.clientOrderId);
    return {
      id: isNamedByClient ? undefined : this.orderIdAsNumber('editOrder', id),
      amount: this.signedAmount(symbol, side, amount),
      ...this.orderFields('editOrder', symbol, type, price, params),
    };
  }

  /** What new and changed orders have alike. The `price` of a stop order is its trigger. */
  private orderFields(methodName: string, symbol: string, type: OrderType, price: Num, params: Dict): Dict {
    this.refuseSeveralTriggers(methodName, params);
    const [trigger, afterTrigger] = this.handleParamString2(params, 'stopPrice', 'triggerPrice');
    // The names taken out here are handled below. What remains in `rest` is checked by
    // refuseUnreadParameters before it joins the request.
    const { trailingAmount, postOnly, reduceOnly, timeInForce, clientOrderId, cid, leverage, ...rest } =
      afterTrigger;
    const clientId = cid ?? clientOrderId;
    const isNamedPostOnly = this.safeStringUpper(params, 'timeInForce') === 'PO';
    // Each option is one bit, so post-only and reduce-only together give 4096 + 1024 = 5120.
    // Comparing as text accepts both true and "true".
    const flags =
      (isNamedPostOnly || String(postOnly) === 'true' ? orderFlags.postOnly : 0) |
      (String(reduceOnly) === 'true' ? orderFlags.reduceOnly : 0);
    // A limit order at 99 with a trigger of 100 sends 100 as `price` and 99 as `price_aux_limit`;
    // a market order without a trigger sends neither. Fields from `rest` are spread later and
    // replace computed ones, except the flags, which are merged: a caller's 64 with post-only
    // gives 4160, and 0 is left out.
    return {
      price: this.priceToPrecision(symbol, trigger ?? (type === 'market' ? undefined : price)),
      price_aux_limit: trigger && type === 'limit' ? this.priceToPrecision(symbol, price) : undefined,
      price_trailing: this.safeText(params, 'trailingAmount'),
      cid: this.isEmptyString(clientId) ? undefined : this.orderIdAsNumber(methodName, clientId),
      lev: this.safeInteger(params, 'leverage'),
      ...this.refuseUnreadParameters(methodName, {
        ...rest,
        timeInForce: isNamedPostOnly ? undefined : timeInForce,
      }),
      // The caller's own flags, such as that of a hidden order, must not take ours away.
      flags: flags | this.safeInteger(rest, 'flags', 0) || undefined,
    };
  }

  private signedAmount(symbol: string, side: OrderSide, amount: Num): Str {
    const size = this.amountToPrecision(symbol, amount);
    // Anything but "buy" becomes negative, so 1.5 for a sale is sent as -1.5. This is why
    // editOrderRequest insists on a side once an amount is given.
    return side === 'buy' ? size : Precise.stringNeg(size);
  }
}
