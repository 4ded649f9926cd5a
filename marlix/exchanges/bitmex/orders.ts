/*
 * Builds the requests that create, change and close orders, and parses their answers. The public
 * methods load the markets, let a request builder check and translate the arguments, send the
 * result and insist on an order id. The builders send nothing themselves, but need the markets
 * loaded. `waitingType` picks the exchange's order type from side and direction, and
 * `trailingOffset` derives the sign of a trailing distance from that type. Parameters that no step
 * has read go to `refuseUnreadParameters`, so each builder must take out the ones it uses.
 */
import { InvalidOrder, NotSupported } from '../../base/errors.ts';
import type { Dict, Num, OrderSide, OrderType, Str } from '../../base/records.ts';
import { invertFlatStringDictionary } from '../../base/support/index.ts';
import { BitmexOrderQueries, timesInForce } from './orderQueries.ts';

/**
 * From the short names to the exchange's own, such as "GTC" to "GoodTillCancel".
 */
const ownTimesInForce = invertFlatStringDictionary(timesInForce);

/** A stop buys above the market and sells below it; the other kind waits for a better price. */
const stopTypes = { limit: 'StopLimit', market: 'Stop' };
const touchTypes = { limit: 'LimitIfTouched', market: 'MarketIfTouched' };
const directions = { ascending: 'above', descending: 'below' };
const watchedPrices = { last: 'LastPrice', mark: 'MarkPrice', index: 'IndexPrice' };
/**
 * The types that carry a limit price. They require one, and for the rest a given price is refused
 * rather than silently dropped.
 */
const pricedTypes = new Set(['Limit', 'StopLimit', 'LimitIfTouched']);

/** Places and changes orders. */
export class BitmexOrders extends BitmexOrderQueries {
  /** An order that waits or trails needs the parameter `triggerDirection`: "ascending" ("above") or "descending" ("below"). */
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const response = await this.privatePostOrder(
      this.createOrderRequest(symbol, type, side, amount, price, params),
    );
    return this.requireOrderId(this.parseOrder(response, this.market(symbol)));
  }

  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const market = this.market(symbol);
    this.checkRequiredArgument('createOrder', amount, 'amount');
    const [isPostOnly, query] = this.handlePostOnly(type === 'market', false, params);
    // What is taken out here counts as read. A new parameter must be added to this list, or it
    // ends up among the unread ones in `rest`.
    const {
      reduceOnly,
      execInst,
      timeInForce,
      marginMode,
      clientOrderId,
      clOrdID = clientOrderId,
      triggerPrice,
      stopPx,
      stopPrice,
      triggerDirection,
      trailingAmount,
      pegOffsetValue,
      ...rest
    } = query;
    // Even an explicit `reduceOnly: false` is refused on a spot market, as the check is for
    // presence and not for truth.
    if (reduceOnly !== undefined && !market.contract) {
      throw new InvalidOrder(
        `${this.id} createOrder() does not support reduceOnly for ${market.type} orders, reduceOnly orders are supported for swap and future markets only`,
      );
    }
    if (marginMode !== undefined) {
      throw new NotSupported(
        `${this.id} createOrder() cannot choose a margin mode, use setMarginMode() before`,
      );
    }
    // Three names for the same price; the first that is set wins. A trigger price together with a
    // trailing distance is refused two lines below.
    const trigger = triggerPrice ?? stopPx ?? stopPrice;
    const distance = trailingAmount ?? pegOffsetValue;
    this.refuseSeveralTriggers('createOrder', { triggerPrice: trigger, trailingAmount: distance });
    // Trigger and trailing orders both wait, and so both need a type that fits their direction.
    const isWaiting = this.valueIsDefined(trigger ?? distance);
    const ordType = isWaiting
      ? this.waitingType('createOrder', type, side, triggerDirection)
      : this.capitalize(type);
    if (pricedTypes.has(ordType)) this.checkRequiredArgument('createOrder', price, 'price');
    else this.refuseUnsentPrice('createOrder', type, price);
    // For an order that does not wait, `triggerDirection` is put back among the unread parameters,
    // since nothing has made use of it.
    const [watchedPrice, others] = isWaiting
      ? this.handleTriggerPriceType('createOrder', rest, 'triggerPriceType', watchedPrices)
      : [undefined, { ...rest, triggerDirection }];
    // If the caller's `execInst` already names a watched price, none is added, so the order does
    // not carry two.
    const namesPrice = Object.values(watchedPrices).some((name) => String(execInst).includes(name));
    // Order matters only for the text: a post-only, reduce-only order gives
    // "ReduceOnly,ParticipateDoNotInitiate". Unset entries are filtered out below, and an empty
    // result is sent as undefined.
    const instructions = [
      reduceOnly && 'ReduceOnly',
      isPostOnly && 'ParticipateDoNotInitiate',
      !namesPrice && watchedPrice,
      execInst,
    ];
    // A time in force is accepted in any case and in either naming: "ioc" becomes
    // "ImmediateOrCancel", and a name not in the table goes out as given. A `trailingAmount`
    // receives its sign here, while `pegOffsetValue` is sent as the caller wrote it.
    return {
      symbol: market.id,
      side: this.capitalize(side),
      orderQty: this.quantityOf(symbol, amount),
      ordType,
      text: this.brokerText(),
      execInst: instructions.filter(Boolean).join(',') || undefined,
      timeInForce: this.safeString(ownTimesInForce, String(timeInForce).toUpperCase(), timeInForce),
      pegOffsetValue: this.trailingOffset(ordType, side, trailingAmount) ?? pegOffsetValue,
      pegPriceType: this.valueIsDefined(distance) ? 'TrailingStopPeg' : undefined,
      stopPx: this.priceOnTick(symbol, trigger),
      price: pricedTypes.has(ordType) ? this.priceOnTick(symbol, price) : undefined,
      clOrdID,
      ...this.refuseUnreadParameters('createOrder', others),
    };
  }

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
    const response = await this.privatePutOrder(
      this.editOrderRequest(id, symbol, type, side, amount, price, params),
    );
    return this.requireOrderId(this.parseOrder(response), 'editOrder');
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
    const {
      clientOrderId,
      origClOrdID = clientOrderId,
      triggerDirection,
      trailingAmount,
      pegOffsetValue,
      ...rest
    } = params;
    // The order may be named by the client's id or the exchange's; one of them must be there, and
    // the client's is preferred below.
    this.checkRequiredArgument('editOrder', origClOrdID || id || undefined, 'id');
    const isTrailing = this.valueIsDefined(trailingAmount ?? pegOffsetValue);
    // The type is not sent with the change. It is worked out only because the sign of the trailing
    // distance depends on it.
    const ordType = isTrailing ? this.waitingType('editOrder', type, side, triggerDirection) : undefined;
    // Quantity and price stay undefined unless the caller gives them. A trigger direction without
    // a trailing distance has no use here, so it is put back to be refused as unread.
    return {
      pegOffsetValue: this.trailingOffset(ordType, side, trailingAmount) ?? pegOffsetValue,
      ...(origClOrdID ? { origClOrdID } : { orderID: id }),
      orderQty: amount === undefined ? undefined : this.quantityOf(symbol, amount),
      price,
      text: this.brokerText(),
      ...this.refuseUnreadParameters('editOrder', isTrailing ? rest : { ...rest, triggerDirection }),
    };
  }

  /** `side` is that of the closing order. */
  override async closePosition(symbol: string, side?: OrderSide, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const plainSide = side?.toLowerCase();
    // The side is lowered first, so "SELL" passes the check and is sent as "Sell".
    this.checkRequiredArgument('closePosition', plainSide, 'side', ['buy', 'sell']);
    // No quantity is sent; the instruction Close stands in its place.
    const request = { symbol: market.id, side: this.capitalize(plainSide), execInst: 'Close' };
    const response = await this.privatePostOrder({
      ...request,
      ...this.refuseUnreadParameters('closePosition', params),
    });
    return this.requireOrderId(this.parseOrder(response, market), 'closePosition');
  }

  /** The exchange's type of an order that waits for the price to go in that direction. */
  private waitingType(methodName: string, type: OrderType, side: OrderSide, triggerDirection: Str): string {
    this.checkRequiredArgument(methodName, type, 'type');
    this.checkRequiredArgument(methodName, side, 'side', ['buy', 'sell']);
    const isUnified = type === 'limit' || type === 'market';
    // The exchange's own type already implies a direction, so without one it is taken as it is.
    // The plain "limit" and "market" cannot do without.
    if (!isUnified && triggerDirection === undefined) return this.capitalize(type);
    const [unified] = this.handleTriggerDirectionAndParams({ triggerDirection }, undefined, true);
    const direction = unified && directions[unified];
    this.checkRequiredArgument(methodName, direction, 'triggerDirection', ['above', 'below']);
    // True for a buy above or a sell below, the two cases of a stop. A buy below or a sell above
    // waits for a better price and takes a touch type: a limit buy below becomes "LimitIfTouched".
    const types = (side === 'buy') === (direction === 'above') ? stopTypes : touchTypes;
    const ordType = this.translate(types, type);
    // One of the exchange's own types must also belong to the chosen table. A "Stop" to sell above
    // the market is not among the touch types and ends in the error below.
    if (Object.values(types).includes(this.capitalize(ordType))) return this.capitalize(ordType);
    throw new NotSupported(
      `${this.id} ${methodName}() a ${type} order to ${side} cannot wait ${direction} the market`,
    );
  }

  /** The distance is negative for a trigger that follows below the market. */
  private trailingOffset(ordType: Str, side: OrderSide, trailingAmount: unknown): Num {
    // Undefined lets the callers fall back to a raw `pegOffsetValue` by way of `??`.
    if (!this.valueIsDefined(trailingAmount)) return undefined;
    const distance = Number(trailingAmount);
    if (!Number.isFinite(distance)) throw new InvalidOrder(`${this.id} trailingAmount must be a number`);
    // Selling stops and buying touch orders trigger below the market. A selling "Stop" with a
    // distance of 50 is sent as -50; for the other types the distance goes out as given.
    const isBelow = Object.values(side === 'sell' ? stopTypes : touchTypes).includes(ordType!);
    return isBelow ? -Math.abs(distance) : distance;
  }

  /**
   * `amountToPrecision` already answers in the exchange's count, so the whole number is one of
   * smallest units on spot markets and of contracts elsewhere. With a base unit of 0.00000001, 0.5
   * becomes 50000000.
   */
  private quantityOf(symbol: string, amount: number): number {
    return this.parseToInt(this.amountToPrecision(symbol, amount));
  }

  /**
   * A missing price stays undefined instead of becoming NaN, which lets orders without a trigger
   * use this too.
   */
  private priceOnTick(symbol: string, price: Num): Num {
    const text = this.priceToPrecision(symbol, price);
    return text === undefined ? undefined : Number(text);
  }

  /**
   * Sent as the `text` of new and changed orders; the option `brokerId` replaces the default.
   */
  private brokerText(): string {
    return this.safeString(this.options, 'brokerId', 'MARLIX');
  }
}
