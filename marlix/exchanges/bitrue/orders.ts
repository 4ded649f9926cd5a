/*
 * Builds order requests and sends them. `createOrder` loads the market, lets `createOrderRequest`
 * put the request together and posts it to the group the market belongs to. The common fields are
 * joined there with those of spot or of perpetuals, which differ in names, in order types and in
 * how a size is given. `createMarketBuyOrderWithCost` takes the same path with the price
 * requirement switched off.
 */
import { InvalidOrder, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Market, Num, OrderSide, OrderType } from '../../base/records.ts';
import { BitrueOrderQueries } from './orderQueries.ts';

const REQUIRES_PRICE = 'createMarketBuyOrderRequiresPrice';

/** Places orders. */
export class BitrueOrders extends BitrueOrderQueries {
  /**
   * Reads `clientOrderId` and `timeInForce`; on spot also `triggerPrice`, on perpetuals `postOnly`, `reduceOnly`,
   * `marginMode` and `leverage` (1 unless given). A market buy of a perpetual is sized by `cost`, else by amount times price.
   */
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    const market = await this.loadMarket('createOrder', symbol);
    const request = this.createOrderRequest(symbol, type, side, amount, price, params);
    const group = market.swap ? (`${this.futuresGroupOf(market)}V2` as const) : 'spotV1';
    const response = await this[`${group}PrivatePostOrder`](request);
    // An answer without an order id is refused, as nothing would then show that the order was
    // placed.
    return this.requireOrderId(this.parseOrder(this.recordOf(this.payloadOf(market, response)), market));
  }

  /** Of perpetuals only. */
  override async createMarketBuyOrderWithCost(symbol: string, cost: number, params: Dict = {}) {
    await this.loadMarkets();
    if (!this.market(symbol).swap) {
      throw new NotSupported(`${this.id} createMarketBuyOrderWithCost() supports swap orders only`);
    }
    // With the flag off, `swapOrderFields` does not multiply by a price and takes the amount as it
    // stands, which here is the cost. The flag follows `params`, so a caller's own value cannot
    // undo it.
    return this.createOrder(symbol, 'market', 'buy', cost, undefined, { ...params, [REQUIRES_PRICE]: false });
  }

  /** The parameters that are not read are laid over it. The markets must be loaded. */
  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const market = this.market(symbol);
    const isLimit = type.toUpperCase() === 'LIMIT';
    if (isLimit && !this.valueIsDefined(price)) {
      throw new InvalidOrder(`${this.id} createOrder() requires a price argument`);
    }
    // Other types send no price, so one that was given is not dropped silently.
    if (!isLimit) this.refuseUnsentPrice('createOrder', type, price);
    // The spread has to stay last: for perpetuals it brings its own `type`, such as 'IOC', which
    // replaces the plain 'LIMIT' above it.
    return {
      side: side.toUpperCase(),
      type: type.toUpperCase(),
      price: isLimit ? this.priceToPrecision(symbol, price) : undefined,
      ...(market.swap
        ? this.swapOrderFields(market, type.toUpperCase(), side, amount, price, params)
        : this.spotOrderFields(symbol, type, amount, params)),
    };
  }

  private spotOrderFields(symbol: string, type: OrderType, amount: Num, params: Dict): Dict {
    const market = this.market(symbol);
    // The comparison with false is deliberate in effect: a market without a list of types gives
    // undefined and passes, and a list that lacks the type is refused.
    if (this.safeList(market.info, 'orderTypes')?.includes(type.toUpperCase()) === false) {
      throw new InvalidOrder(`${this.id} ${type} is not a valid order type in market ${symbol}`);
    }
    if (this.isPostOnly(type === 'market', undefined, params)) {
      throw new NotSupported(`${this.id} createOrder() does not support post-only orders on spot markets`);
    }
    this.checkRequiredArgument('createOrder', amount, 'amount');
    const [newClientOrderId, others] = this.handleParamString2(params, 'newClientOrderId', 'clientOrderId');
    const [triggerPrice, rest] = this.handleParamString2(others, 'triggerPrice', 'stopPrice');
    // The price option concerns perpetuals alone, so it is removed before the leftovers are
    // checked. `timeInForce` is named as one that may pass.
    return {
      symbol: market.id,
      quantity: this.amountToPrecision(symbol, amount),
      newClientOrderId,
      stopPrice: this.priceToPrecision(symbol, triggerPrice),
      ...this.refuseUnreadParameters('createOrder', this.omit(rest, REQUIRES_PRICE), 'timeInForce'),
    };
  }

  private swapOrderFields(
    market: Market,
    type: string,
    side: OrderSide,
    amount: Num,
    price: Num,
    params: Dict,
  ) {
    const ownType = this.swapOrderType(type, params);
    // A value in `params` goes before the one in the options, and true holds if neither is set.
    // The key is removed from `others`, so it does not reach the exchange.
    const [needsPrice, others] = this.handleOptionAndParams(params, 'createOrder', REQUIRES_PRICE, true);
    const isByCost = type === 'MARKET' && side === 'buy';
    const [givenCost, query] = isByCost ? this.handleParamString(others, 'cost') : [undefined, others];
    // Amount 2 at price 30 gives a cost of "60", while a given `cost` of "50" wins over it. With
    // the flag off and no `cost`, this is undefined and the amount becomes the size.
    const cost = givenCost || (isByCost && needsPrice ? this.costOf(amount, price) : undefined);
    // With a cost at hand the amount may be missing; in the other cases this check is what allows
    // `amount!` below.
    if (cost === undefined) this.checkRequiredArgument('createOrder', amount, 'amount');
    const size = this.costToPrecision(market.symbol, cost) ?? this.parseToNumeric(amount!);
    const [marginMode, terms] = this.handleMarginModeAndParams('createOrder', query);
    // Post-only and `timeInForce` were already read by `swapOrderType` from the untouched
    // `params`. They are taken out here so that `rest` holds just what nobody has read.
    const { leverage, reduceOnly, reduce_only, postOnly, post_only, timeInForce, ...rest } = terms;
    // The size goes out under two names with one value. Comparing as text lets both true and
    // "true" mark a closing order, and either spelling of reduce-only will do.
    return {
      type: ownType,
      contractName: market.id,
      amount: size,
      volume: size,
      positionType: marginMode === 'isolated' ? 2 : 1,
      open: String(reduceOnly ?? reduce_only) === 'true' ? 'CLOSE' : 'OPEN',
      leverage: this.parseToNumeric(leverage ?? 1),
      ...this.refuseUnreadParameters('createOrder', rest),
    };
  }

  /** Post-only, FOK and IOC are types of limit orders. A market order is IOC anyway. */
  private swapOrderType(type: string, params: Dict): string {
    const timeInForce = this.safeStringUpper(params, 'timeInForce') || 'GTC';
    const isPostOnly = this.isPostOnly(type === 'MARKET', undefined, params);
    // Post-only goes before any `timeInForce` that is given with it.
    const term = isPostOnly ? 'POST_ONLY' : timeInForce;
    // A market order with IOC stays 'MARKET'. A limit order with FOK goes on to the next line and
    // is sent as type 'FOK', while a market order with FOK ends in the error.
    if (term === 'GTC' || term === type || (term === 'IOC' && type === 'MARKET')) return type;
    if (type === 'LIMIT' && ['POST_ONLY', 'FOK', 'IOC'].includes(term)) return term;
    throw new NotSupported(`${this.id} createOrder() does not support ${term} for a ${type} order`);
  }

  private costOf(amount: Num, price: Num): string {
    // The product is undefined if the amount or the price is missing, and that leads to the error.
    const cost = Precise.stringMul(this.numberToString(amount), this.numberToString(price));
    if (cost !== undefined) return cost;
    throw new InvalidOrder(
      `${this.id} createOrder() requires the price argument with swap market buy orders to calculate total order cost (amount to spend), where cost = amount * price. Supply a price argument to createOrder() call if you want the cost to be calculated for you from price and amount, or, alternatively, add .options["createMarketBuyOrderRequiresPrice"] = false to supply the cost in the amount argument (the exchange-specific behaviour)`,
    );
  }
}
