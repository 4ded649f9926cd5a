// The requests for orders on the Orderly network: modetrade and woofipro.
import { ArgumentsRequired, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Market, Num, OrderSide, OrderType } from '../../base/records.ts';
import {
  checkLimitPrice,
  editedTriggerNames,
  exitsOf,
  takeClientId,
  takeOrderType,
} from '../woo/rowsAndAlgoOrders.ts';
import { OrderlyMarketData } from './marketData.ts';

/** The network's own words for what only algo orders have: a plain one would ignore them, and be filled at once. */
const algoNames = ['algo_type', 'algoType', 'trigger_price', 'child_orders', 'callbackRate', 'callbackValue'];
/**
 * Left out of the parameters in two places: to see whether a trailing order has another trigger as
 * well, and to keep these names out of the request, where `trailingFields` has already put their
 * translation.
 */
const trailingNames = ['trailingAmount', 'trailingPercent', 'trailingTriggerPrice'];

/** Builds the requests for orders. Plain orders and algo orders have other names for type, price and amount. */
export class OrderlyOrderRequests extends OrderlyMarketData {
  /**
   * Decides both the field names in `createOrderRequest` and the endpoint in `createOrder`, so
   * both must pass the same parameters. Triggers and the network's own names count when they are
   * present, exits and trailing values when they are truthy: a `trailingAmount` of 0 does not make
   * an algo order.
   */
  protected isAlgoOrder(params: Dict = {}): boolean {
    const hasTrigger = this.safeString2(params, 'triggerPrice', 'stopPrice') !== undefined;
    const isNamed = this.safeValueN(params, algoNames) !== undefined;
    const hasExits = Boolean(params.stopLoss || params.takeProfit || params.childOrders);
    return hasTrigger || isNamed || hasExits || this.isTrailing(params);
  }

  /**
   * `trailingTriggerPrice` alone does not count, as it says when to start but not how far to
   * follow.
   */
  private isTrailing({ trailingAmount, trailingPercent }: Dict): boolean {
    return Boolean(trailingAmount || trailingPercent);
  }

  /**
   * Takes the parameters apart step by step: each helper returns what it read and what is left,
   * and the remainder ends in `query`. The markets must be loaded before the call.
   */
  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const market = this.market(symbol);
    const isAlgo = this.isAlgoOrder(params);
    const [marginMode, afterMode] = this.handleMarginModeAndParams('createOrder', params);
    const [orderType, afterType] = takeOrderType(this, 'createOrder', type, isAlgo, afterMode);
    const [clientOrderId, afterId] = takeClientId(afterType);
    // Pulled out so that they do not reach the request under these names. The triggers and exits
    // are read again from `params` below.
    const { reduceOnly, reduce_only, triggerPrice, stopPrice, stopLoss, takeProfit, ...rest } = afterId;
    const trailing = this.trailingFields(symbol, orderType, params);
    const query = this.refuseUnreadParameters(
      'createOrder',
      trailing ? this.omit(rest, trailingNames) : rest,
    );
    const trigger = this.priceToPrecision(symbol, this.safeString2(params, 'triggerPrice', 'stopPrice'));
    // A trigger and exits would each set `algo_type`, and the later spread would silently win, so
    // the combination goes to the check for unread parameters.
    if (trigger !== undefined) this.refuseUnreadParameters('createOrder', { stopLoss, takeProfit });
    // An order that closes the position has no amount of its own: the quantity is left out, and no
    // limit price is demanded.
    const closesPosition = params.algoType === 'POSITIONAL_TP_SL';
    // A plain order sends `order_type`, `order_price` and `order_quantity`; an algo order sends
    // `type`, `price` and `quantity`.
    const prefix = isAlgo ? '' : 'order_';
    // The price may also come in the parameters under the network's own name, such as
    // `order_price` for a plain order.
    if (!closesPosition) checkLimitPrice(this, orderType, price ?? query[`${prefix}price`]);
    // `query` is spread last, so a field that the caller gives in the network's own words replaces
    // the computed one. A false `reduce_only` becomes undefined.
    return {
      symbol: market.id,
      side: side.toUpperCase(),
      [`${prefix}type`]: orderType,
      margin_mode: this.encodeMarginMode(marginMode),
      reduce_only: Boolean(reduceOnly ?? reduce_only) || undefined,
      [`${prefix}price`]: this.priceToPrecision(symbol, price),
      [`${prefix}quantity`]: closesPosition ? undefined : this.amountToPrecision(symbol, amount),
      client_order_id: clientOrderId,
      ...(trigger && { trigger_price: trigger, algo_type: 'STOP' }),
      ...trailing,
      ...this.attachedExits(market, side, params),
      ...query,
    };
  }

  /** `trailingPercent` is 1 for 1 %. The order follows the price from `trailingTriggerPrice` on, if that is given. */
  private trailingFields(symbol: string, orderType: string, params: Dict): Dict | undefined {
    if (!this.isTrailing(params)) return undefined;
    this.refuseSeveralTriggers('createOrder', params);
    // With the trailing names removed, `isAlgoOrder` is true only if something else makes it an
    // algo order, for example a `stopLoss` next to `trailingPercent`.
    if (orderType !== 'MARKET' || this.isAlgoOrder(this.omit(params, trailingNames))) {
      throw new NotSupported(
        `${this.id} createOrder() supports trailing orders only at the market, and without another trigger`,
      );
    }
    // The network takes the rate as a fraction: a `trailingPercent` of 1.5 is sent as a
    // `callbackRate` of 0.015. An amount is sent as it is.
    return {
      algo_type: 'TRAILING_STOP',
      ...(params.trailingAmount
        ? { callbackValue: this.safeString(params, 'trailingAmount') }
        : { callbackRate: Precise.stringDiv(this.safeString(params, 'trailingPercent'), '100') }),
      activatedPrice: this.priceToPrecision(symbol, this.safeText(params, 'trailingTriggerPrice')),
    };
  }

  /** The exits are the children of one child that stands for the position. */
  private attachedExits(market: Market, side: OrderSide, params: Dict): Dict | undefined {
    const exits = exitsOf(this, market, side, params).map((exit) => ({
      symbol: market.id,
      side: exit.side,
      algo_type: exit.kind,
      trigger_price: exit.triggerPrice,
      type: 'CLOSE_POSITION',
      reduce_only: true,
    }));
    if (exits.length === 0) return undefined;
    // Two levels deep: the bracket holds one `POSITIONAL_TP_SL` child, and that child holds the
    // exits. `exitsOfOrder` searches both levels when it reads orders back.
    return {
      algo_type: 'BRACKET',
      child_orders: [
        { symbol: market.id, reduce_only: false, algo_type: 'POSITIONAL_TP_SL', child_orders: exits },
      ],
    };
  }

  /**
   * `editOrder` picks its endpoint by this and `editOrderRequest` the shape of the request, so the
   * two must see the same parameters.
   */
  protected isAlgoEdit(params: Dict): boolean {
    return this.safeValueN(params, [...editedTriggerNames, 'childOrders']) !== undefined;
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
    const market = this.market(symbol);
    // The trigger names are removed because the trigger is sent as `trigger_price`. `childOrders`
    // stays, and goes on to the check for unread parameters.
    const [clientOrderId, afterId] = takeClientId(this.omit(params, editedTriggerNames));
    if (!id && !clientOrderId) throw new ArgumentsRequired(`${this.id} editOrder() requires an id argument`);
    const ids = { order_id: id || undefined, client_order_id: clientOrderId };
    if (this.isAlgoEdit(params)) {
      this.refuseSeveralTriggers('editOrder', params);
      // An edit of an algo order names neither market, side nor type; price and quantity have no
      // `order_` in front.
      return {
        ...ids,
        trigger_price: this.priceToPrecision(symbol, this.safeStringN(params, editedTriggerNames)),
        price: this.priceToPrecision(symbol, price),
        quantity: this.amountToPrecision(symbol, amount),
        ...this.refuseUnreadParameters('editOrder', afterId),
      };
    }
    // A plain edit sends side and type again, so both are needed, unlike for an algo order.
    this.checkRequiredArgument('editOrder', side, 'side', ['buy', 'sell']);
    this.checkRequiredArgument('editOrder', type, 'type');
    const [orderType, rest] = takeOrderType(this, 'editOrder', type, false, afterId);
    return {
      ...ids,
      symbol: market.id,
      side: side.toUpperCase(),
      order_type: orderType,
      order_price: this.priceToPrecision(symbol, price),
      order_quantity: this.amountToPrecision(symbol, amount),
      ...this.refuseUnreadParameters('editOrder', rest),
    };
  }
}
