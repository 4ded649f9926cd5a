/*
 * Turns calls for special kinds of order into a single call of `createOrder`, or of
 * `createOrderWs` for the streaming twins. A wrapper fixes the type or the side where its name
 * says so, and may add keys to a copy of the caller's parameters. Kinds that an exchange must
 * support expressly first pass `requireOffer`, and those that hinge on a price or a distance also
 * pass `requireArgument`, so a refusal comes before any order goes out. Because the caller's
 * parameters are spread first, a value given as an argument wins over the same key in `params`.
 * The methods are async, so a failed check reaches the caller as a rejected promise.
 */
import { ArgumentsRequired } from '../errors.ts';
import type { Dict, Num, Order, OrderSide, OrderType } from '../records.ts';
import { OrderParametersLink } from './orderParameters.ts';

/**
 * Orders of special kinds, each a plain order with more parameters. Every operation has a twin,
 * ending in "Ws", that sends the order over the streaming connection.
 */
export class OrderWrappersLink extends OrderParametersLink {
  /**
   * No offer is asked for in this and the other plain forms: they need nothing beyond
   * `createOrder` itself, and `params` is handed over as the same object, not a copy.
   */
  async createLimitOrder(
    symbol: string,
    side: OrderSide,
    amount: number,
    price: number,
    params: Dict = {},
  ): Promise<Order> {
    return this.createOrder(symbol, 'limit', side, amount, price, params);
  }

  /**
   * Depends on `createOrderWs` alone; it does not fall back to `createOrder` when streaming orders
   * are refused.
   */
  async createLimitOrderWs(
    symbol: string,
    side: OrderSide,
    amount: number,
    price: number,
    params: Dict = {},
  ): Promise<Order> {
    return this.createOrderWs(symbol, 'limit', side, amount, price, params);
  }

  /**
   * The price does not limit a market order, but it is passed on since some exchanges take a sum
   * to spend: `marketBuyCost` makes 100 out of amount 2 and price 50.
   */
  async createMarketOrder(
    symbol: string,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Promise<Order> {
    return this.createOrder(symbol, 'market', side, amount, price, params);
  }

  /**
   * Keeps the optional price for the same reason as `createMarketOrder`.
   */
  async createMarketOrderWs(
    symbol: string,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Promise<Order> {
    return this.createOrderWs(symbol, 'market', side, amount, price, params);
  }

  /**
   * The price is a required argument here, as a limit order has no meaning without one; its value
   * is not checked at this level.
   */
  async createLimitBuyOrder(
    symbol: string,
    amount: number,
    price: number,
    params: Dict = {},
  ): Promise<Order> {
    return this.createOrder(symbol, 'limit', 'buy', amount, price, params);
  }

  /**
   * Both fixed words, type and side, must match those of `createLimitBuyOrder`, or the twins would
   * place different orders.
   */
  async createLimitBuyOrderWs(
    symbol: string,
    amount: number,
    price: number,
    params: Dict = {},
  ): Promise<Order> {
    return this.createOrderWs(symbol, 'limit', 'buy', amount, price, params);
  }

  /**
   * The amount is what is sold, in the same unit as for a purchase; only the side differs from
   * `createLimitBuyOrder`.
   */
  async createLimitSellOrder(
    symbol: string,
    amount: number,
    price: number,
    params: Dict = {},
  ): Promise<Order> {
    return this.createOrder(symbol, 'limit', 'sell', amount, price, params);
  }

  async createLimitSellOrderWs(
    symbol: string,
    amount: number,
    price: number,
    params: Dict = {},
  ): Promise<Order> {
    return this.createOrderWs(symbol, 'limit', 'sell', amount, price, params);
  }

  /**
   * Has no place for a price. An exchange that works with `marketBuyCost` then needs a `cost` in
   * the parameters, or `createMarketBuyOrderRequiresPrice: false`, in which case an amount of 30
   * is taken as 30 to spend.
   */
  async createMarketBuyOrder(symbol: string, amount: number, params: Dict = {}): Promise<Order> {
    return this.createOrder(symbol, 'market', 'buy', amount, undefined, params);
  }

  /**
   * The missing price has the same effect as in `createMarketBuyOrder`, if the exchange's
   * `createOrderWs` works out a cost.
   */
  async createMarketBuyOrderWs(symbol: string, amount: number, params: Dict = {}): Promise<Order> {
    return this.createOrderWs(symbol, 'market', 'buy', amount, undefined, params);
  }

  /**
   * A sale is sized by its amount, so leaving out the price costs nothing here, unlike with a
   * market buy.
   */
  async createMarketSellOrder(symbol: string, amount: number, params: Dict = {}): Promise<Order> {
    return this.createOrder(symbol, 'market', 'sell', amount, undefined, params);
  }

  async createMarketSellOrderWs(symbol: string, amount: number, params: Dict = {}): Promise<Order> {
    return this.createOrderWs(symbol, 'market', 'sell', amount, undefined, params);
  }

  /**
   * The type is passed as given: a market type is not turned away here, and judging the
   * combination is left to `createOrder`.
   */
  async createPostOnlyOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Promise<Order> {
    // Asks for this wrapper by its own name. That an exchange has `createOrder` is not enough, for
    // it might not know the `postOnly` flag.
    this.requireOffer('createPostOnlyOrder', 'createPostOnlyOrder()');
    return this.createOrder(symbol, type, side, amount, price, { ...params, postOnly: true });
  }

  async createPostOnlyOrderWs(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Promise<Order> {
    // The twin is offered separately: support for post-only orders over plain requests does not
    // open the streaming form.
    this.requireOffer('createPostOnlyOrderWs', 'createPostOnlyOrderWs()');
    return this.createOrderWs(symbol, type, side, amount, price, { ...params, postOnly: true });
  }

  async createReduceOnlyOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Promise<Order> {
    this.requireOffer('createReduceOnlyOrder', 'createReduceOnlyOrder()');
    // The flag stands after the spread, so a `reduceOnly: false` in the parameters cannot undo
    // what the method promises.
    return this.createOrder(symbol, type, side, amount, price, { ...params, reduceOnly: true });
  }

  async createReduceOnlyOrderWs(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Promise<Order> {
    // Checked under the streaming name, before anything is sent.
    this.requireOffer('createReduceOnlyOrderWs', 'createReduceOnlyOrderWs()');
    return this.createOrderWs(symbol, type, side, amount, price, { ...params, reduceOnly: true });
  }

  /**
   * The trigger travels under the key `stopPrice`, whereas `createTriggerOrder` sends it as
   * `triggerPrice`; an exchange's `createOrder` has to read the one that belongs to the kinds it
   * offers.
   */
  async createStopOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    triggerPrice?: Num,
    params: Dict = {},
  ): Promise<Order> {
    this.requireOffer('createStopOrder', 'createStopOrder()');
    // Looks at the argument alone: a `stopPrice` that is given only inside `params` still counts
    // as missing.
    this.requireArgument(triggerPrice, 'create_stop_order()', 'stopPrice');
    return this.createOrder(symbol, type, side, amount, price, { ...params, stopPrice: triggerPrice });
  }

  async createStopOrderWs(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    triggerPrice?: Num,
    params: Dict = {},
  ): Promise<Order> {
    this.requireOffer('createStopOrderWs', 'createStopOrderWs()');
    this.requireArgument(triggerPrice, 'createStopOrderWs()', 'stopPrice');
    // A `stopPrice` in the parameters is overwritten by the argument, which the check above has
    // shown to be given.
    return this.createOrderWs(symbol, type, side, amount, price, { ...params, stopPrice: triggerPrice });
  }

  /**
   * Two prices with different roles: `price` is the limit of the order, `triggerPrice` the level
   * that sets it off. With 100 and 105 the call carries price 100 and `stopPrice: 105`.
   */
  async createStopLimitOrder(
    symbol: string,
    side: OrderSide,
    amount: number,
    price: number,
    triggerPrice?: Num,
    params: Dict = {},
  ): Promise<Order> {
    this.requireOffer('createStopLimitOrder', 'createStopLimitOrder()');
    this.requireArgument(triggerPrice, 'createStopLimitOrder()', 'triggerPrice');
    return this.createOrder(symbol, 'limit', side, amount, price, { ...params, stopPrice: triggerPrice });
  }

  /**
   * Sends the same two prices through `createOrderWs`.
   */
  async createStopLimitOrderWs(
    symbol: string,
    side: OrderSide,
    amount: number,
    price: number,
    triggerPrice?: Num,
    params: Dict = {},
  ): Promise<Order> {
    this.requireOffer('createStopLimitOrderWs', 'createStopLimitOrderWs()');
    this.requireArgument(triggerPrice, 'createStopLimitOrderWs()', 'triggerPrice');
    return this.createOrderWs(symbol, 'limit', side, amount, price, { ...params, stopPrice: triggerPrice });
  }

  /**
   * Takes no limit price, so the fourth argument is already the trigger, not a price as in
   * `createStopLimitOrder`.
   */
  async createStopMarketOrder(
    symbol: string,
    side: OrderSide,
    amount: number,
    triggerPrice?: Num,
    params: Dict = {},
  ): Promise<Order> {
    this.requireOffer('createStopMarketOrder', 'createStopMarketOrder()');
    this.requireArgument(triggerPrice, 'createStopMarketOrder()', 'triggerPrice');
    // The price is passed as undefined to keep the parameters in their place. A sale of 2 with
    // trigger 90 becomes a market order of 2 without price and with `stopPrice: 90`.
    return this.createOrder(symbol, 'market', side, amount, undefined, {
      ...params,
      stopPrice: triggerPrice,
    });
  }

  async createStopMarketOrderWs(
    symbol: string,
    side: OrderSide,
    amount: number,
    triggerPrice?: Num,
    params: Dict = {},
  ): Promise<Order> {
    this.requireOffer('createStopMarketOrderWs', 'createStopMarketOrderWs()');
    this.requireArgument(triggerPrice, 'createStopMarketOrderWs()', 'triggerPrice');
    // The undefined holds the place of the price here too.
    return this.createOrderWs(symbol, 'market', side, amount, undefined, {
      ...params,
      stopPrice: triggerPrice,
    });
  }

  async createTriggerOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    triggerPrice?: Num,
    params: Dict = {},
  ): Promise<Order> {
    // Here the argument is checked before the offer, the other way round from the stop orders.
    // With both missing, the caller hears of the argument first.
    this.requireArgument(triggerPrice, 'createTriggerOrder()', 'triggerPrice');
    this.requireOffer('createTriggerOrder', 'createTriggerOrder()');
    return this.createOrder(symbol, type, side, amount, price, { ...params, triggerPrice });
  }

  /**
   * Sends the key `triggerPrice`, not `stopPrice`, over the stream as well.
   */
  async createTriggerOrderWs(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    triggerPrice?: Num,
    params: Dict = {},
  ): Promise<Order> {
    this.requireArgument(triggerPrice, 'createTriggerOrderWs()', 'triggerPrice');
    this.requireOffer('createTriggerOrderWs', 'createTriggerOrderWs()');
    return this.createOrderWs(symbol, type, side, amount, price, { ...params, triggerPrice });
  }

  /**
   * Puts `stopLossPrice` on this very order as a plain number. Exits attached to an entry order
   * are built by `createOrderWithTakeProfitAndStopLoss` instead.
   */
  async createStopLossOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    stopLossPrice?: Num,
    params: Dict = {},
  ): Promise<Order> {
    this.requireArgument(stopLossPrice, 'createStopLossOrder()', 'stopLossPrice');
    this.requireOffer('createStopLossOrder', 'createStopLossOrder()');
    return this.createOrder(symbol, type, side, amount, price, { ...params, stopLossPrice });
  }

  async createStopLossOrderWs(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    stopLossPrice?: Num,
    params: Dict = {},
  ): Promise<Order> {
    this.requireArgument(stopLossPrice, 'createStopLossOrderWs()', 'stopLossPrice');
    this.requireOffer('createStopLossOrderWs', 'createStopLossOrderWs()');
    // The shorthand makes the name of the argument the key that is sent, so renaming the argument
    // would change the order.
    return this.createOrderWs(symbol, type, side, amount, price, { ...params, stopLossPrice });
  }

  /**
   * Mirrors `createStopLossOrder` with the key `takeProfitPrice`; whether the price lies on the
   * profitable side of the market is not looked at.
   */
  async createTakeProfitOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    takeProfitPrice?: Num,
    params: Dict = {},
  ): Promise<Order> {
    this.requireArgument(takeProfitPrice, 'createTakeProfitOrder()', 'takeProfitPrice');
    this.requireOffer('createTakeProfitOrder', 'createTakeProfitOrder()');
    return this.createOrder(symbol, type, side, amount, price, { ...params, takeProfitPrice });
  }

  async createTakeProfitOrderWs(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    takeProfitPrice?: Num,
    params: Dict = {},
  ): Promise<Order> {
    // A price of 0 passes this check, which turns away undefined only.
    this.requireArgument(takeProfitPrice, 'createTakeProfitOrderWs()', 'takeProfitPrice');
    this.requireOffer('createTakeProfitOrderWs', 'createTakeProfitOrderWs()');
    return this.createOrderWs(symbol, type, side, amount, price, { ...params, takeProfitPrice });
  }

  /**
   * Two optional numbers follow the price: the distance, which is required after all, and the
   * price at which trailing starts, which may be left out.
   */
  async createTrailingAmountOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    trailingAmount?: Num,
    trailingTriggerPrice?: Num,
    params: Dict = {},
  ): Promise<Order> {
    this.requireArgument(trailingAmount, 'createTrailingAmountOrder()', 'trailingAmount');
    this.requireOffer('createTrailingAmountOrder', 'createTrailingAmountOrder()');
    // The parameters come from `withTrailing`, which leaves the caller's own object unchanged.
    return this.createOrder(
      symbol,
      type,
      side,
      amount,
      price,
      this.withTrailing(params, { trailingAmount }, trailingTriggerPrice),
    );
  }

  /**
   * Shares `withTrailing` with the other three trailing forms, so a change there reaches all four.
   */
  async createTrailingAmountOrderWs(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    trailingAmount?: Num,
    trailingTriggerPrice?: Num,
    params: Dict = {},
  ): Promise<Order> {
    this.requireArgument(trailingAmount, 'createTrailingAmountOrderWs()', 'trailingAmount');
    this.requireOffer('createTrailingAmountOrderWs', 'createTrailingAmountOrderWs()');
    return this.createOrderWs(
      symbol,
      type,
      side,
      amount,
      price,
      this.withTrailing(params, { trailingAmount }, trailingTriggerPrice),
    );
  }

  /**
   * Differs from the trailing amount in the key alone: the number goes out as `trailingPercent`,
   * without conversion to an amount.
   */
  async createTrailingPercentOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    trailingPercent?: Num,
    trailingTriggerPrice?: Num,
    params: Dict = {},
  ): Promise<Order> {
    this.requireArgument(trailingPercent, 'createTrailingPercentOrder()', 'trailingPercent');
    this.requireOffer('createTrailingPercentOrder', 'createTrailingPercentOrder()');
    return this.createOrder(
      symbol,
      type,
      side,
      amount,
      price,
      this.withTrailing(params, { trailingPercent }, trailingTriggerPrice),
    );
  }

  async createTrailingPercentOrderWs(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    trailingPercent?: Num,
    trailingTriggerPrice?: Num,
    params: Dict = {},
  ): Promise<Order> {
    this.requireArgument(trailingPercent, 'createTrailingPercentOrderWs()', 'trailingPercent');
    this.requireOffer('createTrailingPercentOrderWs', 'createTrailingPercentOrderWs()');
    // The percentage goes out as it was given, just as in `createTrailingPercentOrder`.
    return this.createOrderWs(
      symbol,
      type,
      side,
      amount,
      price,
      this.withTrailing(params, { trailingPercent }, trailingTriggerPrice),
    );
  }

  /**
   * One entry order that carries its exits. There is no `requireArgument` for the two of them
   * here: what they must look like is left to `setTakeProfitAndStopLossParams`.
   */
  async createOrderWithTakeProfitAndStopLoss(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    takeProfit?: Num,
    stopLoss?: Num,
    params: Dict = {},
  ): Promise<Order> {
    // Runs before the offer is checked, so an error raised while building the parameters comes
    // ahead of a refusal.
    const attached = this.setTakeProfitAndStopLossParams(
      symbol,
      type,
      side,
      amount,
      price,
      takeProfit,
      stopLoss,
      params,
    );
    this.requireOffer('createOrderWithTakeProfitAndStopLoss', 'createOrderWithTakeProfitAndStopLoss()');
    // Passes `attached` in place of `params`; handing over `params` here would send the order
    // without its exits.
    return this.createOrder(symbol, type, side, amount, price, attached);
  }

  async createOrderWithTakeProfitAndStopLossWs(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    takeProfit?: Num,
    stopLoss?: Num,
    params: Dict = {},
  ): Promise<Order> {
    // The same builder as for the plain form, so both twins describe the exits alike.
    const attached = this.setTakeProfitAndStopLossParams(
      symbol,
      type,
      side,
      amount,
      price,
      takeProfit,
      stopLoss,
      params,
    );
    this.requireOffer('createOrderWithTakeProfitAndStopLossWs', 'createOrderWithTakeProfitAndStopLossWs()');
    return this.createOrderWs(symbol, type, side, amount, price, attached);
  }

  /** Never sends the cost as an amount: the form for the side decides how the exchange takes it. */
  async createMarketOrderWithCost(
    symbol: string,
    side: OrderSide,
    cost: number,
    params: Dict = {},
  ): Promise<Order> {
    // Must come first, because the choice below treats whatever is not "buy" as a sale: a misspelt
    // side would otherwise sell.
    this.checkRequiredArgument('createMarketOrderWithCost', side, 'side', ['buy', 'sell']);
    const hasBothSides =
      this.offers('createMarketBuyOrderWithCost') && this.offers('createMarketSellOrderWithCost');
    // Forms for both sides make up for a missing offer of this one. A single side does not, even
    // if it is the side asked for.
    if (!hasBothSides) this.requireOffer('createMarketOrderWithCost', 'createMarketOrderWithCost()');
    // Called through `this`, so an exchange's own form is used where it has one. Otherwise the
    // forms below run, each with a check of its own, and send the cost with a price of 1.
    return side === 'buy'
      ? this.createMarketBuyOrderWithCost(symbol, cost, params)
      : this.createMarketSellOrderWithCost(symbol, cost, params);
  }

  async createMarketBuyOrderWithCost(symbol: string, cost: number, params: Dict = {}): Promise<Order> {
    // With the option set, `createOrder` works out amount times price, and that is all the call
    // below needs. The option is read from `options` only, not from `params`; unset counts as
    // false and calls for the offer.
    if (!this.options.createMarketBuyOrderRequiresPrice) {
      this.requireOffer('createMarketBuyOrderWithCost', 'createMarketBuyOrderWithCost()');
    }
    // A price of 1 makes the product equal to the cost: for 25 to spend, `marketBuyCost` gets 25
    // times 1, which is 25. If the option is off it takes the amount itself, again 25.
    return this.createOrder(symbol, 'market', 'buy', cost, 1, params);
  }

  async createMarketSellOrderWithCost(symbol: string, cost: number, params: Dict = {}): Promise<Order> {
    // Sales have an option of their own, so an exchange can let costs through for one side and not
    // for the other.
    if (!this.options.createMarketSellOrderRequiresPrice) {
      this.requireOffer('createMarketSellOrderWithCost', 'createMarketSellOrderWithCost()');
    }
    // Relies on `createOrder` reading amount times price as the sum to bring in: 25 at price 1
    // stands for 25 of proceeds, not for 25 units.
    return this.createOrder(symbol, 'market', 'sell', cost, 1, params);
  }

  /**
   * Unlike its twin it does not hand over to the forms for each side: it places the order itself,
   * and the offers serve only as permission.
   */
  async createMarketOrderWithCostWs(
    symbol: string,
    side: OrderSide,
    cost: number,
    params: Dict = {},
  ): Promise<Order> {
    const hasBothSides =
      this.offers('createMarketBuyOrderWithCostWs') && this.offers('createMarketSellOrderWithCostWs');
    if (!hasBothSides) this.requireOffer('createMarketOrderWithCostWs', 'createMarketOrderWithCostWs()');
    // The cost takes the place of the amount at a price of 1 for both sides, and the exchange's
    // `createOrderWs` has to read it so.
    return this.createOrderWs(symbol, 'market', side, cost, 1, params);
  }

  /**
   * Merges the trailing distance, a dictionary with one key, and the optional starting price into
   * a new object.
   */
  private withTrailing(params: Dict, trailing: Dict, trailingTriggerPrice?: Num): Dict {
    // The key is left out rather than set to undefined, so a `trailingTriggerPrice` inside
    // `params` survives: 90 there stays 90 without the argument, and becomes 95 if the argument is
    // 95.
    if (trailingTriggerPrice === undefined) return { ...params, ...trailing };
    return { ...params, ...trailing, trailingTriggerPrice };
  }

  /**
   * Only undefined counts as missing; null, 0 and an empty text pass and reach `createOrder`. The
   * names are plain text for the message, so they have to be kept in step with the methods by
   * hand.
   */
  private requireArgument(value: unknown, operation: string, name: string): void {
    if (value !== undefined) return;
    throw new ArgumentsRequired(`${this.id} ${operation} requires a ${name} argument`);
  }
}
