/*
 * Builds and sends new orders, one at a time or as a batch. Both ways go through
 * createOrderRequest: handleTrigger first settles the exchange's order type, that type decides
 * which fields are needed, and handleCost decides whether a quote amount stands in for the
 * quantity. The parameters travel along this chain, each step handing on what it did not read,
 * until the remainder is checked and added to the request. Checks on the order itself come before
 * sending, so an order that fails them never reaches the exchange.
 */
import { ArgumentsRequired, InvalidOrder, NotSupported } from '../../base/errors.ts';
import type { Dict, Market, Num, OrderRequest, OrderSide, OrderType, Str } from '../../base/records.ts';
import { AsterOrderQueries } from './orderQueries.ts';

/** What each of the exchange's order types needs; any other goes out with the caller's parameters alone. */
const fieldsByType = new Map<string, ('quantity' | 'price' | 'stop')[]>([
  ['MARKET', ['quantity']],
  ['LIMIT', ['quantity', 'price']],
  ['STOP', ['quantity', 'price', 'stop']],
  ['TAKE_PROFIT', ['quantity', 'price', 'stop']],
  ['STOP_MARKET', ['quantity', 'stop']],
  ['TAKE_PROFIT_MARKET', ['quantity', 'stop']],
  ['TRAILING_STOP_MARKET', ['quantity']],
]);

/**
 * The plain type a caller gives selects the conditional one: LIMIT with a take-profit price
 * becomes TAKE_PROFIT, MARKET with a stop-loss price becomes STOP_MARKET.
 */
const stopLossTypes = { MARKET: 'STOP_MARKET', LIMIT: 'STOP' };
const takeProfitTypes = { MARKET: 'TAKE_PROFIT_MARKET', LIMIT: 'TAKE_PROFIT' };

/**
 * The names in each list are synonyms: one value is read from them and all of them are then
 * removed together, so that no second spelling is left for the check of unread parameters.
 */
const stopKeys = ['stopLossPrice', 'triggerPrice', 'stopPrice'];
const trailingKeys = ['trailingPercent', 'callbackRate', 'trailingDelta'];
const activationKeys = ['trailingTriggerPrice', 'activationPrice'];
const clientIdKeys = ['newClientOrderId', 'clientOrderId'];

/**
 * The error text in createOrders spells out the same number and has to change with it.
 */
const LARGEST_BATCH = 5;

/** The exchange's type of an order, and what it waits for. */
interface Trigger {
  /**
   * These names go into the request by a spread, so they are the exchange's own field names and
   * cannot be renamed freely.
   */
  type: string;
  stopPrice?: Str;
  callbackRate?: Str;
  activationPrice?: Str;
}

/** Places orders. */
export class AsterOrders extends AsterOrderQueries {
  /**
   * Reads `triggerPrice`, `stopLossPrice`, `takeProfitPrice`, `postOnly`, `timeInForce` and `clientOrderId`; on
   * perpetuals also `trailingPercent`, `trailingTriggerPrice`, `reduceOnly` and `closePosition`, on spot `cost`. A spot
   * market purchase that is given a price spends amount times price.
   */
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    // Loading must come first, because createOrderRequest looks the market up without loading it.
    await this.loadMarketsAndSignIn();
    const market = this.market(symbol);
    const request = this.createOrderRequest(symbol, type, side, amount, price, params);
    const response = await this[`${this.serviceOf(market)}PrivatePostV3Order`](request);
    return this.requireOrderId(this.parseOrder(this.recordOf(response), market));
  }

  /** At most five, of perpetuals. The result keeps their order; one that was refused is "rejected". */
  override async createOrders(orders: OrderRequest[], params: Dict = {}) {
    if (orders.length > LARGEST_BATCH) {
      throw new InvalidOrder(`${this.id} createOrders() order list max 5 orders`);
    }
    await this.loadMarketsAndSignIn();
    const symbols = orders.map(({ symbol }) => symbol);
    const markets = this.marketsForSymbols(this.marketSymbols(symbols, undefined, false, true, true));
    if (markets[0]!.spot) {
      throw new NotSupported(`${this.id} createOrders() does not support ${markets[0]!.type} orders`);
    }
    // All requests are built before anything is sent, so one invalid order stops the batch as a
    // whole. The parameters of the call are not merged into the orders; they go beside the list.
    const batchOrders = orders.map(({ symbol, type, side, amount, price, params: own }) =>
      this.createOrderRequest(symbol, type, side, amount, price, own ?? {}),
    );
    const query = this.refuseUnreadParameters('createOrders', params);
    const response = await this.fapiPrivatePostV3BatchOrders({ batchOrders, ...query });
    // Entries of the answer are matched to markets by place, so this list needs one market for
    // each order, in the same order, repeated symbols included.
    return this.parseBatch('createOrders', response, (place) => markets[place]);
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
    const [trigger, afterTrigger] = this.handleTrigger(market, type, price, params);
    // It gets the type from the trigger, not the caller's: a market order with a trigger price is
    // STOP_MARKET by now and can no longer be sized by cost.
    const [cost, afterCost] = this.handleCost(market, trigger.type, side, amount, price, afterTrigger);
    const needs = fieldsByType.get(trigger.type) ?? [];
    // The underscore matters: STOP_MARKET with closePosition goes out without a quantity, whereas
    // a plain MARKET order still needs one.
    const isClosing = params.closePosition === true && trigger.type.endsWith('_MARKET');
    const hasQuantity = needs.includes('quantity') && cost === undefined && !isClosing;
    const lack = (what: string) =>
      new InvalidOrder(`${this.id} createOrder() requires a ${what} for a ${type} order`);
    // A caller may name a conditional type directly. handleTrigger then passes it through without
    // a rate or stop price, so these are checked here and not only there.
    if (trigger.type === 'TRAILING_STOP_MARKET' && !trigger.callbackRate) throw lack('trailingPercent param');
    if (needs.includes('price') && !this.valueIsDefined(price)) throw lack('price argument');
    // A type missing from the table never sends the price argument, so a given price is refused
    // instead of being lost silently.
    if (needs.length === 0) this.refuseUnsentPrice('createOrder', type, price);
    if (needs.includes('stop') && !trigger.stopPrice) throw lack('stopPrice extra param');
    if (hasQuantity && !this.valueIsDefined(amount)) {
      throw new ArgumentsRequired(`${this.id} createOrder() requires an amount argument`);
    }
    const builder = market.swap ? this.builderAddress() : undefined;
    // The time in force and the client id are set below from the full params. Left in here, the
    // caller's raw timeInForce would overwrite the translated value, for instance GTX for a
    // post-only order, since the remainder is spread last.
    const rest = this.omit(afterCost, clientIdKeys, 'postOnly', 'post_only', 'timeInForce');
    return {
      symbol: market.id,
      side: side.toUpperCase(),
      newClientOrderId: this.safeStringN(params, clientIdKeys),
      ...trigger,
      quoteOrderQty: this.costToPrecision(symbol, cost),
      quantity: hasQuantity ? this.amountToPrecision(symbol, amount) : undefined,
      price: needs.includes('price') ? this.priceToPrecision(symbol, price) : undefined,
      timeInForce: this.timeInForceOf(trigger.type, params),
      builder,
      feeRate: builder && this.safeString(this.options, 'builderRate'),
      ...this.refuseUnreadParameters('createOrder', rest, ...(market.swap ? ['reduceOnly'] : [])),
    };
  }

  /** An order waits for one thing only. A plain trigger price counts as a stop loss. */
  private handleTrigger(market: Market, givenType: OrderType, price: Num, params: Dict): [Trigger, Dict] {
    const ownType = givenType.toUpperCase();
    const callbackRate = this.safeStringN(params, trailingKeys);
    // The synonyms are gathered under trailingPercent, so that a callbackRate beside a stop price
    // is also seen as two triggers.
    this.refuseSeveralTriggers('createOrder', { ...params, trailingPercent: callbackRate });
    const lost = (term: string) =>
      new NotSupported(
        `${this.id} createOrder() does not support ${term} for a ${givenType} order on a ${market.type} market`,
      );
    if (callbackRate !== undefined) {
      // It fills at the market: a limit price would be lost.
      const isAtMarket =
        ownType === 'LIMIT' ? price === undefined : /^(TRAILING_STOP_)?MARKET$/.test(ownType);
      if (!market.swap || !isAtMarket) throw lost('a trailing stop');
      const activationPrice = this.priceToPrecision(market.symbol, this.safeStringN(params, activationKeys));
      const trigger = { type: 'TRAILING_STOP_MARKET', callbackRate, activationPrice };
      return [trigger, this.omit(params, trailingKeys, activationKeys)];
    }
    const stopLoss = this.safeStringN(params, stopKeys);
    const stopPrice = this.priceToPrecision(
      market.symbol,
      stopLoss ?? this.safeText(params, 'takeProfitPrice'),
    );
    // Without a trigger the type goes on in upper case and the parameters untouched.
    if (stopPrice === undefined) return [{ type: ownType }, params];
    // Which price was given selects the table: a limit order with triggerPrice 90 becomes STOP,
    // with takeProfitPrice 110 it becomes TAKE_PROFIT. The result must be a type that takes a stop
    // price, which rules out TRAILING_STOP_MARKET at this point.
    const type = this.translate(stopLoss ? stopLossTypes : takeProfitTypes, ownType);
    if (!fieldsByType.get(type)?.includes('stop')) throw lost('a trigger');
    return [{ type, stopPrice }, this.omit(params, stopKeys, 'takeProfitPrice')];
  }

  /** What a plain market order on spot spends or brings in, where it is sized by that. */
  private handleCost(
    market: Market,
    type: string,
    side: OrderSide,
    amount: Num,
    price: Num,
    params: Dict,
  ): [Str, Dict] {
    const [cost, query] = this.handleParamString2(params, 'quoteOrderQty', 'cost');
    // Only here does a cost size the order, and the quantity is then left out of the request.
    // Everywhere else a cost is refused, because ignoring it would place an order of another size
    // than was asked for.
    if (type === 'MARKET' && market.spot && this.options.quoteOrderQty) {
      return [this.marketOrderCost(side, amount, price, cost), query];
    }
    this.refuseUnreadParameters('createOrder', { cost });
    return [undefined, query];
  }

  private timeInForceOf(type: string, params: Dict): Str {
    // Without an underscore this covers plain MARKET as well as the conditional market types.
    const isAtMarket = type.endsWith('MARKET');
    // Post-only outranks a given timeInForce. Otherwise GTC is dropped for market types and an
    // empty text counts as absent. The default applies to plain LIMIT alone, so a STOP order
    // without a timeInForce goes out with none.
    if (this.isPostOnly(isAtMarket, undefined, params)) return 'GTX';
    const given = this.safeStringUpper(params, 'timeInForce') || undefined;
    if (isAtMarket && given === 'GTC') return undefined;
    return given ?? (type === 'LIMIT' ? this.options.defaultTimeInForce : undefined);
  }
}
