/*
 * Turns the arguments of an order call into a request body; sending it is left to the caller.
 * Parameters are taken out step by step, and the remainder goes through `refuseUnreadParameters`
 * before it joins the request, so a newly supported parameter must be taken out before that point.
 * Spot orders yield a request alone. Contract orders also yield a kind, by which the caller picks
 * the endpoint. Precision is looked up by symbol, so markets must already be loaded.
 */
import { InvalidOrder, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Market, Num, OrderSide, OrderType, Str } from '../../base/records.ts';
import { XtBalance } from './balance.ts';

/** The exchange's word for an order that waits for a trigger is "plan", for an exit of a position "profit". */
export type OrderKind = 'plain' | 'plan' | 'profit';

/**
 * Request field of each exit, with the parameter names that may carry its price. The first name
 * that has a value wins, and all names of the chosen exit are removed from the parameters.
 */
const exitNames = {
  triggerStopPrice: ['stopLoss', 'triggerStopPrice'],
  triggerProfitPrice: ['takeProfit', 'triggerProfitPrice'],
};

/**
 * Maps the common names of a watched price to the exchange's words. `last` is also what a trigger
 * order watches by default.
 */
const watchedPrices = { last: 'LATEST_PRICE', mark: 'MARK_PRICE', index: 'INDEX_PRICE' };

/**
 * Post-only, written "PO" in any letter case, becomes "GTX". Everything else passes unchanged, and
 * undefined stays undefined so that callers can apply their own default.
 */
const ownTimeInForce = (given: Str): Str => (String(given).toUpperCase() === 'PO' ? 'GTX' : given);

/** Builds the requests for orders. */
export class XtOrderRequests extends XtBalance {
  /** Any margin mode means leveraged spot. */
  protected withBizType(methodName: string, params: Dict): Dict {
    // The remaining parameters are spread last, so a `bizType` given by the caller replaces the
    // one derived here.
    const [marginMode, query] = this.handleMarginModeAndParams(methodName, params);
    return { bizType: marginMode ? 'LEVER' : 'SPOT', ...query };
  }

  createSpotOrderRequest(
    market: Market,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price: Num,
    params: Dict,
  ): Dict {
    const isMarket = type === 'market';
    if (type === 'limit') this.checkRequiredArgument('createOrder', price ?? params.price, 'price');
    // Only a market buy is sized by the money to spend. Market sells and orders of other types are
    // sized by quantity.
    const [cost, afterCost] =
      isMarket && side === 'buy' ? this.costOfPurchase(amount, price, params) : [undefined, params];
    const { timeInForce, ...rest } = this.withBizType('createOrder', afterCost);
    // A market buy of 0.5 at price 200 sends `quoteQty` for 100 and no `quantity`; a market sell
    // of 0.5 sends the quantity. Without a time in force, market orders get FOK and others GTC.
    return {
      symbol: market.id,
      side: side.toUpperCase(),
      type: type.toUpperCase(),
      timeInForce: ownTimeInForce(timeInForce) || (isMarket ? 'FOK' : 'GTC'),
      price: isMarket ? undefined : this.priceToPrecision(market.symbol, price),
      quantity: cost ? undefined : this.amountToPrecision(market.symbol, amount),
      quoteQty: this.costToPrecision(market.symbol, cost),
      ...this.refuseUnreadParameters('createOrder', rest),
    };
  }

  /**
   * Works out the sum to spend, in the quote currency. While the option is on, which is the
   * default here, a price gives amount * price: 2 at 30 makes "60".
   */
  private costOfPurchase(amount: number, price: Num, params: Dict): [cost: Str, params: Dict] {
    const option = 'createMarketBuyOrderRequiresPrice';
    const [needsPrice, { cost, ...query }] = this.handleOptionAndParams(params, 'createOrder', option, true);
    const size = this.numberToString(amount);
    const worth = needsPrice ? Precise.stringMul(size, this.numberToString(price)) : undefined;
    // With a price the sum is already fixed, so a `cost` beside it is handed over as a parameter
    // that is not read.
    if (worth !== undefined) this.refuseUnreadParameters('createOrder', { cost });
    // Without a price, `cost` is the sum. If that is missing too, the option decides: when on,
    // there is no sum and the error follows; when off, the amount itself is the sum, so 100 means
    // spend 100.
    const sum = worth ?? this.numberToString(cost) ?? (needsPrice ? undefined : size);
    if (sum) return [sum, query];
    throw new InvalidOrder(
      `${this.id} createOrder() requires a price argument or cost in params for market buy orders on spot markets to calculate the total amount to spend (amount * price), alternatively set the ${option} option to false and pass in the cost to spend into the amount parameter`,
    );
  }

  createContractOrderRequest(
    market: Market,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price: Num,
    params: Dict,
  ): [kind: OrderKind, request: Dict] {
    const { symbol } = market;
    this.refuseSeveralTriggers('createOrder', params);
    // Exits are taken out first. Left in, a plain `stopLoss` price would reach
    // `refuseUnreadParameters` further down.
    const [exit, afterExit] = this.takeExit('createOrder', market, params);
    const [triggerPriceType, afterPriceType] = this.handleTriggerPriceType(
      'createOrder',
      afterExit,
      'triggerPriceType',
      watchedPrices,
    );
    const [triggerPrice, stopLossPrice, takeProfitPrice, afterTriggers] = this.handleTriggerPricesAndParams(
      symbol,
      afterPriceType,
    );
    const { reduceOnly, timeInForce: givenTime, ...rest } = afterTriggers;
    const timeInForce = ownTimeInForce(givenTime);
    const query = {
      ...this.refuseUnreadParameters('createOrder', rest),
      ...(triggerPriceType && { triggerPriceType }),
    };
    // A stop-loss or take-profit price closes a position, while `triggerPrice` alone may open one.
    // The two are kept apart because the position side depends on it.
    const closingTrigger = stopLossPrice ?? takeProfitPrice;
    const trigger = triggerPrice ?? closingTrigger;
    if (exit && trigger) {
      throw new NotSupported(`${this.id} createOrder() does not support an exit together with a trigger`);
    }
    if ((exit || trigger) && type !== 'limit' && type !== 'market') {
      throw new NotSupported(
        `${this.id} createOrder() does not support ${type} orders that wait for a price`,
      );
    }
    // An exit is returned before the price is added to the request, so a limit type needs no price
    // there.
    if (type === 'limit' && !exit) this.checkRequiredArgument('createOrder', price ?? params.price, 'price');
    // The side of the position is all that makes an order reduce.
    const isClosing = Boolean(reduceOnly || closingTrigger);
    // Opening, a buy gives LONG and a sell gives SHORT. Closing turns this round: a buy reduces a
    // SHORT and a sell reduces a LONG.
    const positionSide = (side === 'buy') === isClosing ? 'SHORT' : 'LONG';
    // A `positionSide` from the caller is compared in upper case, and a missing one counts as
    // matching. The test applies only to closing orders.
    if (isClosing && this.safeStringUpper(params, 'positionSide', positionSide) !== positionSide) {
      throw new InvalidOrder(
        `${this.id} createOrder() a ${side} order cannot reduce a ${params.positionSide} position`,
      );
    }
    const request = {
      symbol: market.id,
      origQty: this.amountToPrecision(symbol, amount),
      timeInForce,
      positionSide,
    };
    if (exit) return ['profit', { ...request, ...exit, ...query }];
    const order = { ...request, price: this.priceToPrecision(symbol, price), orderSide: side.toUpperCase() };
    if (!trigger) return ['plain', { ...order, orderType: type.toUpperCase(), ...query }];
    // A market order with a stop-loss price becomes STOP_MARKET with IOC by default; a limit order
    // with a take-profit price becomes TAKE_PROFIT with GTC.
    const [ending, usualTimeInForce] = type === 'market' ? ['_MARKET', 'IOC'] : ['', 'GTC'];
    const plan = {
      timeInForce: timeInForce ?? usualTimeInForce,
      triggerPriceType: watchedPrices.last,
      stopPrice: trigger,
      entrustType: (takeProfitPrice ? 'TAKE_PROFIT' : 'STOP') + ending,
    };
    // The order of the spreads matters: `plan` replaces the possibly undefined `timeInForce` of
    // `order`, and `query` replaces the default `triggerPriceType` with the caller's choice.
    return ['plan', { ...order, ...plan, ...query }];
  }

  /** The field of the one exit that is given as a price. One in another form stays in the parameters, to be refused. */
  protected takeExit(
    methodName: string,
    market: Market,
    params: Dict,
  ): [exit: Dict | undefined, params: Dict] {
    // Only values that read as a number count, so a `stopLoss` given as a record is not found here
    // and remains in the parameters.
    const [first, second] = Object.entries(exitNames).filter(
      ([, names]) => this.safeNumberN(params, names) !== undefined,
    );
    if (second)
      throw new NotSupported(`${this.id} ${methodName}() does not support stopLoss together with takeProfit`);
    if (!first) return [undefined, params];
    const [field, names] = first;
    return [
      { [field]: this.priceToPrecision(market.symbol, this.safeStringN(params, names)) },
      this.omit(params, names),
    ];
  }
}
