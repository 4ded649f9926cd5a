/*
 * Turns unified order arguments into the exchange's request for a new or an edited order. On
 * creation the parameters pass through a chain of steps, each of which takes out what it
 * understands and hands on the rest; what remains goes through `refuseUnreadParameters` before it
 * joins the request. A step that leaves a name it has already used would therefore let it reach
 * that check. The same test, `isAlgoOrder`, also serves the callers that choose the endpoint, so
 * the request's shape and its destination agree.
 */
import { ArgumentsRequired } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Market, Num, OrderSide, OrderType } from '../../base/records.ts';
import {
  checkLimitPrice,
  editedTriggerNames,
  exitsOf,
  takeClientId,
  takeOrderType,
} from '../../protocols/woo/rowsAndAlgoOrders.ts';
import { WooBalance } from './balance.ts';

const trailingNames = ['trailingAmount', 'trailingPercent', 'trailingTriggerPrice'];
/**
 * These names are both read for the cost and removed from the query, so a new alias has to be
 * added only here.
 */
const costNames = ['cost', 'order_amount', 'orderAmount'];

/** Builds the requests for orders. One that waits, trails or brings exits is an algo order. */
export class WooOrderRequests extends WooBalance {
  /**
   * An edit passes its own list of trigger names. Trailing, exits and child orders count in either
   * case.
   */
  protected isAlgoOrder(params: Dict, triggerNames = ['triggerPrice', 'stopPrice']): boolean {
    const waits = this.safeStringN(params, triggerNames) !== undefined || this.isTrailing(params);
    return waits || Boolean(params.stopLoss || params.takeProfit || params.childOrders);
  }

  /**
   * Holds both the unified names and the exchange's own. A `trailingTriggerPrice` alone does not
   * make an order trailing, as it gives a start but no distance.
   */
  private isTrailing(params: Dict): boolean {
    const names = ['trailingAmount', 'callbackValue', 'trailingPercent', 'callbackRate'];
    return this.safeStringN(params, names) !== undefined;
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
    const isAlgo = this.isAlgoOrder(params);
    const [marginMode, afterMode] = this.handleMarginModeAndParams('createOrder', params);
    const [orderType, afterType] = takeOrderType(this, 'createOrder', type, isAlgo, afterMode);
    const [clientOrderId, afterId] = takeClientId(afterType);
    const [conditions, afterConditions] = this.takeConditions(market, side, price, afterId);
    const { reduceOnly, reduce_only, ...rest } = this.omit(afterConditions, costNames);
    const isMarket = orderType === 'MARKET';
    // Only a spot market order that is not an algo order is sized by cost; others are sized by
    // quantity.
    const takesCost = isMarket && market.spot && !isAlgo;
    const givenCost = this.safeStringN(params, costNames);
    // A cost given where none is taken is put back among the parameters, so that the check sees it
    // instead of it vanishing with `costNames`.
    const query = this.refuseUnreadParameters('createOrder', { ...rest, cost: !takesCost && givenCost });
    const cost = takesCost
      ? this.costToPrecision(symbol, this.marketOrderCost(side, amount, price, givenCost))
      : undefined;
    // An order that closes a whole position is sent without a quantity and skips the limit price
    // check.
    const closesPosition = params.algoType === 'POSITIONAL_TP_SL' && (isAlgo || !isMarket);
    if (!closesPosition) checkLimitPrice(this, orderType, price ?? query.price);
    // `amount` carries the cost and `quantity` the size, and with a cost set, `quantity` stays
    // undefined. A false `reduceOnly` becomes undefined too. The conditions and the remaining
    // parameters come last and so replace fields of the same name.
    return {
      symbol: market.id,
      side: side.toUpperCase(),
      type: orderType,
      marginMode: this.encodeMarginMode(marginMode),
      reduceOnly: Boolean(reduceOnly ?? reduce_only) || undefined,
      price: isMarket ? undefined : this.priceToPrecision(symbol, price),
      amount: cost,
      quantity: cost || closesPosition ? undefined : this.amountToPrecision(symbol, amount),
      [isAlgo ? 'clientAlgoOrderId' : 'clientOrderId']: clientOrderId,
      ...conditions,
      ...query,
    };
  }

  /** The fields of the one condition that an order can have. Another one stays among the parameters, to be refused. */
  private takeConditions(market: Market, side: OrderSide, price: Num, params: Dict): [Dict, Dict] {
    // Trailing is tested first, then a trigger, then exits; the first match decides `algoType`.
    if (this.isTrailing(params)) {
      const fields = this.trailingFields('createOrder', market, price, params);
      if (fields.activatedPrice === undefined) {
        throw new ArgumentsRequired(
          `${this.id} createOrder() requires a trailingTriggerPrice parameter for trailing orders`,
        );
      }
      return [{ ...fields, algoType: 'TRAILING_STOP' }, this.omit(params, trailingNames)];
    }
    const [trigger, afterTrigger] = this.handleParamString2(params, 'triggerPrice', 'stopPrice');
    if (trigger !== undefined) {
      // A caller who names the trailing type without a distance keeps all parameters as given;
      // nothing is built for them here.
      if (params.algoType === 'TRAILING_STOP') return [{}, params];
      return [
        { triggerPrice: this.priceToPrecision(market.symbol, trigger), algoType: 'STOP' },
        afterTrigger,
      ];
    }
    const exits = exitsOf(this, market, side, params).map((exit) => ({
      side: exit.side,
      algoType: exit.kind,
      triggerPrice: exit.triggerPrice,
      type: 'CLOSE_POSITION',
      reduceOnly: true,
    }));
    // The caller's own children would take the place of the exits.
    if (exits.length === 0 || params.childOrders) return [{}, params];
    // The exits sit two levels down: the BRACKET order has one POSITIONAL_TP_SL child, whose own
    // children are the exits.
    const position = {
      symbol: market.id,
      reduceOnly: false,
      algoType: 'POSITIONAL_TP_SL',
      childOrders: exits,
    };
    return [{ algoType: 'BRACKET', childOrders: [position] }, this.omit(params, 'stopLoss', 'takeProfit')];
  }

  /** The exchange's own names for these fields stay among the parameters, and go out as they were given. */
  private trailingFields(methodName: string, market: Market, price: Num, params: Dict): Dict {
    this.refuseSeveralTriggers(methodName, this.omit(params, editedTriggerNames));
    // The order's price serves as the start when neither trigger name is given. If that is missing
    // too, creation throws for want of a start, while an edit goes on.
    const start = this.safeString2(params, 'trailingTriggerPrice', 'activatedPrice') ?? price;
    // The percentage goes out as a fraction: a `trailingPercent` of 1 becomes 0.01.
    return {
      activatedPrice: this.priceToPrecision(market.symbol, start),
      callbackValue: this.safeText(params, 'trailingAmount'),
      callbackRate: Precise.stringDiv(this.safeString(params, 'trailingPercent'), '100'),
    };
  }

  /** All of an edit but the order's name. */
  editOrderRequest(symbol: string, amount?: Num, price?: Num, params: Dict = {}): Dict {
    const market = this.market(symbol);
    const isTrailing = this.isTrailing(params);
    this.refuseSeveralTriggers('editOrder', this.omit(params, trailingNames));
    // The trailing names are dropped only for a trailing edit, where `trailingFields` reads them.
    // Otherwise they stay in `rest` and meet the check for unread parameters.
    const rest = this.omit(params, editedTriggerNames, isTrailing ? trailingNames : []);
    return {
      price: this.priceToPrecision(symbol, price),
      quantity: this.amountToPrecision(symbol, amount),
      triggerPrice: this.priceToPrecision(symbol, this.safeStringN(params, editedTriggerNames)),
      ...(isTrailing && this.trailingFields('editOrder', market, price, params)),
      ...this.refuseUnreadParameters('editOrder', rest, 'reduceOnly'),
    };
  }
}
