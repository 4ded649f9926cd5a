/*
 * Turns the arguments of an order call into the object of fields that Bitget expects, for placing
 * or changing an order on the classic or the unified account. A builder looks up the market and
 * its route, splits the waiting prices off the params, and lets a private method for that kind of
 * market or order make the fields. Most helpers return a pair: what they made, and the params they
 * have not used up, from which the next helper starts. What remains at the end goes through
 * refuseUnreadParameters, so a key that a helper handles but leaves in the remainder is judged
 * there. The state they read, such as the options, is inherited.
 */
import {
  ArgumentsRequired,
  BadRequest,
  ExchangeError,
  InvalidOrder,
  NotSupported,
} from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Market, Num, OrderSide, OrderType, Str } from '../../base/records.ts';
import { ownMarginModes } from './core.ts';
import { BitgetOrderQueries } from './orderQueries.ts';

/** What an order waits for. */
type Triggers = Record<'triggerPrice' | 'stopLossPrice' | 'takeProfitPrice' | 'trailingPercent', Str>;

/**
 * One order as the private helpers pass it around. The triggers have already been taken out of the
 * params by then. When an order is changed, the type can be undefined at run time, and some
 * helpers below test for that.
 */
interface Terms {
  market: Market;
  type: OrderType;
  side: OrderSide;
  amount: Num;
  price: Num;
  triggers: Triggers;
}

/**
 * The position in the tuple carries the meaning. A missing second or third name says that the
 * request has no field for a limit price or a kind of trigger price, and handleExits then refuses
 * an exit that asks for one.
 */
type ExitFields = [triggerPrice: string, price?: string, triggerType?: string];
/** The fields of the exits that are attached to an order, by the kind of request. */
const exitFields = {
  plain: { stopLoss: ['presetStopLossPrice'], takeProfit: ['presetStopSurplusPrice'] },
  plan: {
    stopLoss: ['stopLossTriggerPrice', 'stopLossExecutePrice', 'stopLossTriggerType'],
    takeProfit: ['stopSurplusTriggerPrice', 'stopSurplusExecutePrice', 'stopSurplusTriggerType'],
  },
  plainEdit: { stopLoss: ['newPresetStopLossPrice'], takeProfit: ['newPresetStopSurplusPrice'] },
  planEdit: {
    stopLoss: ['newStopLossTriggerPrice', 'newStopLossExecutePrice', 'newStopLossTriggerType'],
    takeProfit: ['newStopSurplusTriggerPrice', 'newStopSurplusExecutePrice', 'newStopSurplusTriggerType'],
  },
  uta: { stopLoss: ['stopLoss', 'slLimitPrice'], takeProfit: ['takeProfit', 'tpLimitPrice'] },
} satisfies { [kind: string]: { stopLoss: ExitFields; takeProfit: ExitFields } };

/** The fields of an exit that is an order of its own on the unified account. */
const utaExits = {
  stopLoss: { triggerBy: 'slTriggerBy', limitPrice: 'slLimitPrice', type: 'slOrderType' },
  takeProfit: { triggerBy: 'tpTriggerBy', limitPrice: 'tpLimitPrice', type: 'tpOrderType' },
};

/**
 * Fallback for new waiting orders of the classic account and for attached exits whose request has
 * a field for the kind of trigger price. The unified account's exits also accept this word as
 * another way to say 'mark'.
 */
const USUAL_TRIGGER_TYPE = 'mark_price';
/**
 * From the caller's triggerPriceType to the exchange's word: 'last' becomes 'fill_price', 'mark'
 * becomes 'mark_price'.
 */
const triggerTypes = { last: 'fill_price', mark: 'mark_price' };
/**
 * This key steers how a market buy is sized and is no field of the order, so the builders strip it
 * from the remaining params before those are checked and merged into the request.
 */
const REQUIRES_PRICE = 'createMarketBuyOrderRequiresPrice';

/** Builds the requests that place and change orders. Markets must be loaded. */
export class BitgetOrderRequests extends BitgetOrderQueries {
  /** The request of the classic account. */
  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const market = this.market(symbol);
    const route = this.typedRouteOf('createOrder', market, params);
    // The endpoint goes by the market, and would misread the fields of another type.
    if (!(market.spot ? ['spot'] : ['swap', 'future']).includes(route.type)) {
      throw new NotSupported(`${this.id} createOrder() does not support ${route.type} orders`);
    }
    // The triggers come out first, because nearly every later choice depends on them: the trigger
    // type, whether a time in force may be given, the plan type and the check of the price.
    const [triggers, afterTriggers] = this.handleTriggers(route.query, 'callbackRatio');
    this.checkOneTrigger('createOrder', triggers);
    const isWaiting = this.isWaiting(triggers);
    // The fallback applies to orders that do not wait as well, since handleTriggerType gives
    // undefined for them. That does no harm: the request below includes triggerType just when
    // isWaiting holds.
    const [triggerType = USUAL_TRIGGER_TYPE, afterType] = this.handleTriggerType(
      'createOrder',
      triggers,
      afterTriggers,
    );
    // These three are taken out here so that they do not travel on with the params. The exchange's
    // own force is kept apart from timeInForce, because handleForce passes it on unchanged.
    const { force: givenForce, hedged, oneWayMode, ...afterFlags } = afterType;
    // Must run before handleForce, which removes postOnly and timeInForce from the params.
    // Afterwards there would be nothing left to notice, and a waiting order would lose those terms
    // silently.
    if (isWaiting) this.refuseTermsOfWaiting(givenForce, afterFlags);
    const [force, rest] = this.handleForce(type, afterFlags, givenForce);
    const [clientOid, others] = this.handleParamString2(rest, 'clientOid', 'clientOrderId');
    const terms = { market, type, side, amount, price, triggers };
    // A boolean oneWayMode decides alone, even against hedged: oneWayMode false means hedged, true
    // means one position. Without it, hedged has to be exactly true; a string such as 'true' does
    // not count.
    const isHedged = typeof oneWayMode === 'boolean' ? !oneWayMode : hedged === true;
    const [fields, query] = market.spot
      ? this.spotFields(terms, route.marginMode, others)
      : this.contractFields(terms, route.marginMode, isHedged, others);
    // A stop loss without a price would be filled at the market.
    if (type === 'limit') this.checkRequiredArgument('createOrder', price ?? query.executePrice, 'price');
    else if (!isWaiting) this.refuseUnsentPrice('createOrder', type, price);
    // The order of the spreads matters. The fields come after price, so the undefined price of a
    // contract exit removes a limit price that is sent as executePrice instead. The remaining
    // params come last and replace what was computed, which is why an executePrice given there can
    // stand in for the price of a limit order.
    return {
      symbol: market.id,
      orderType: type,
      price: type === 'limit' ? this.priceToPrecision(symbol, price) : undefined,
      force,
      clientOid,
      productType: market.spot ? undefined : route.productType,
      triggerType: isWaiting ? triggerType : undefined,
      ...fields,
      ...this.refuseUnreadParameters('createOrder', this.omit(query, REQUIRES_PRICE)),
    };
  }

  /**
   * Takes two shapes: a margin order, whose size goes into quoteSize or baseSize, and a cash
   * order, whose size goes into one field and which may carry a trigger plan.
   */
  private spotFields(terms: Terms, marginMode: Str, params: Dict): [fields: Dict, params: Dict] {
    const { side } = terms;
    const { triggerPrice, stopLossPrice, takeProfitPrice, trailingPercent } = terms.triggers;
    if (stopLossPrice || takeProfitPrice || params.stopLoss || params.takeProfit) {
      throw new InvalidOrder(
        `${this.id} createOrder() does not support stop loss/take profit orders on spot markets, only swap markets`,
      );
    }
    // A margin order returns below without looking at the trigger price. Handing it over for
    // refusal here keeps a waiting order from going out as one that is filled at once.
    this.refuseUnreadParameters('createOrder', { trailingPercent, triggerPrice: marginMode && triggerPrice });
    const isByCost = isSizedByCost(terms);
    const [size, query] = this.handleSize(terms, params);
    if (marginMode) return [{ side, loanType: 'normal', [isByCost ? 'quoteSize' : 'baseSize']: size }, query];
    // Without a trigger price this is not an object, and spreading it adds nothing. The plan type
    // tells the exchange how to read size: a market buy sized by its cost is 'total', any other
    // order 'amount'.
    const plan = triggerPrice && {
      planType: isByCost ? 'total' : 'amount',
      ...this.planPrices(terms, triggerPrice),
    };
    return [{ side, size, ...plan }, query];
  }

  /** What a market buy of coins may spend; of any other order the amount. */
  private handleSize(terms: Terms, params: Dict): [size: Str, params: Dict] {
    // An amount of coins is rounded as an amount, money to spend as a cost. marketBuyCost also
    // returns the params that are left, so callers must go on with the second element and not with
    // the params they passed in.
    const { market, amount, price } = terms;
    if (!isSizedByCost(terms)) return [this.amountToPrecision(market.symbol, amount), params];
    const [cost, query] = this.marketBuyCost(amount, price, params);
    return [this.costToPrecision(market.symbol, cost), query];
  }

  /**
   * Exits of a whole position are settled first and return early, because they name the position
   * with holdSide and need neither a margin mode nor an order side. The remaining kinds share
   * size, margin mode and side, and differ in what fieldsOfKind adds.
   */
  private contractFields(
    terms: Terms,
    marginMode: Str,
    isHedged: boolean,
    params: Dict,
  ): [fields: Dict, params: Dict] {
    const { market, side, amount, triggers } = terms;
    const reduceOnly = this.reduceOnlyOf(params);
    const rest = this.omit(params, 'reduceOnly');
    const size = { marginCoin: market.settleId, size: this.amountToPrecision(market.symbol, amount) };
    // The earlier check lets through one trigger at most, so ?? merely picks the one that is
    // there.
    const exitPrice = triggers.stopLossPrice ?? triggers.takeProfitPrice;
    if (exitPrice !== undefined) {
      // An exit sell closes a long position. With hedged positions holdSide is therefore 'long';
      // with a single position it is the side that opened it, 'buy'.
      const exit = {
        planType: triggers.stopLossPrice === undefined ? 'profit_plan' : 'loss_plan',
        holdSide: isHedged ? closedSide(side) : this.oppositeOf(side),
        price: undefined,
      };
      return [{ ...size, ...exit, ...this.exitPrices(terms, exitPrice) }, rest];
    }
    const [ofKind, query] = this.fieldsOfKind(terms, rest);
    // With hedged positions the exchange wants the side of the position, not of the trade. A
    // reduce-only sell closes a long, so it goes out as side 'buy' with tradeSide 'Close', while a
    // sell that opens a short keeps 'sell' with 'Open'. With one position the side stays as given
    // and reduceOnly is sent as 'YES' or left out.
    const ofPosition = isHedged
      ? { side: reduceOnly ? this.oppositeOf(side) : side, tradeSide: reduceOnly ? 'Close' : 'Open' }
      : { side, reduceOnly: reduceOnly ? 'YES' : undefined };
    // Everything but 'isolated', including no margin mode at all, is sent as 'crossed'.
    return [
      { ...size, ...ofKind, marginMode: marginMode === 'isolated' ? 'isolated' : 'crossed', ...ofPosition },
      query,
    ];
  }

  /**
   * Tries the kinds from the most special to the plainest: trailing, then triggered, then
   * ordinary. A trailing order does not pass through handleExits, so an attached stopLoss or
   * takeProfit stays in the returned params and meets the final check.
   */
  private fieldsOfKind(terms: Terms, params: Dict): [fields: Dict, params: Dict] {
    const { triggerPrice, trailingPercent } = terms.triggers;
    if (trailingPercent !== undefined) {
      const [start, query] = this.handleTrailingStart('createOrder', terms, params);
      if (start === undefined) {
        throw new ArgumentsRequired(
          `${this.id} createOrder() bitget trailing orders must have a trailingTriggerPrice param`,
        );
      }
      return [{ planType: 'track_plan', triggerPrice: start, callbackRatio: trailingPercent }, query];
    }
    if (triggerPrice === undefined) return this.handleExits('createOrder', terms.market, 'plain', params);
    const [exits, query] = this.handleExits('createOrder', terms.market, 'plan', params);
    return [{ planType: 'normal_plan', ...this.planPrices(terms, triggerPrice), ...exits }, query];
  }

  /** The request of the unified account, which knows no trigger orders but the exits of a position. */
  createUtaOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const market = this.market(symbol);
    const route = this.routeOf('createOrder', market, params);
    if (market.spot && route.marginMode === 'isolated') {
      throw new NotSupported(
        `${this.id} createOrder() supports no isolated margin on spot markets of the unified account`,
      );
    }
    const [triggers, afterTriggers] = this.handleTriggers(route.query, 'callbackRatio');
    // Read from the original params, then removed from the working copy, since it is sent as
    // posSide or as 'yes' further down and must not turn up again among the leftovers.
    const reduceOnly = this.reduceOnlyOf(params);
    const [clientOid, { hedged, ...rest }] = this.handleParamString2(
      this.omit(afterTriggers, 'reduceOnly'),
      'clientOid',
      'clientOrderId',
    );
    const terms = { market, type, side, amount, price, triggers };
    // The exit fields decide the rest of the method. For an exit, utaPlainFields is skipped, so
    // its params reach the final check with timeInForce, postOnly and attached exits still in
    // them.
    const exit = this.utaExitFields('createOrder', terms, rest);
    const [fields, afterFields] = exit ? [exit, rest] : this.utaPlainFields(terms, rest);
    // A market buy of coins cannot be an exit here, as utaExitFields has thrown for it. The money
    // to spend therefore becomes qty just for ordinary orders.
    const [qty, others] = this.handleSize(terms, afterFields);
    const query = this.refuseUnreadParameters('createOrder', this.omit(others, REQUIRES_PRICE));
    // True where the order is bound to the position it closes. A hedged reduce-only sell then gets
    // posSide 'long', and reduceOnly is not sent because posSide says enough. A hedged sell that
    // opens gets 'short': the opposite side is 'buy', and a buy closes a short. With one position
    // and no exit, posSide is left out and reduceOnly may be 'yes'.
    const closesSide = exit !== undefined || (reduceOnly && hedged);
    return {
      category: route.category,
      symbol: market.id,
      qty,
      side,
      clientOid: clientOid ?? (this.mayReplace(params) ? this.uuid22() : undefined),
      ...fields,
      // Otherwise an exit covers the whole position, whatever its size.
      tpslMode: exit && 'partial',
      posSide: closesSide ? closedSide(side) : hedged ? closedSide(this.oppositeOf(side)) : undefined,
      reduceOnly: reduceOnly && !closesSide ? 'yes' : undefined,
      marginMode: market.spot ? undefined : this.translate(ownMarginModes, route.marginMode),
      ...query,
    };
  }

  /** Where a market has one position, an order that reduces it may take the place of an older one. */
  protected mayReplace(params: Dict): boolean {
    // The unified request uses this to decide whether an order without a client id gets a
    // generated one. Hedged positions are excluded, as a truthy hedged makes it false.
    return this.reduceOnlyOf(params) === true && !params.hedged;
  }

  /**
   * The exits are handled before the time in force, and the order types of the attached exits
   * follow from their limit prices: a stopLoss with a price gets slOrderType 'limit', one without
   * 'market', and no stopLoss leaves the field undefined.
   */
  private utaPlainFields({ market, type, price }: Terms, params: Dict): [fields: Dict, params: Dict] {
    if (type === 'limit') this.checkRequiredArgument('createOrder', price, 'price');
    const [exits, rest] = this.handleExits('createOrder', market, 'uta', params);
    const [force, query] = this.handleForce(type, rest);
    const fields = {
      ...exits,
      slOrderType: exits.stopLoss && (exits.slLimitPrice ? 'limit' : 'market'),
      tpOrderType: exits.takeProfit && (exits.tpLimitPrice ? 'limit' : 'market'),
      price: type === 'market' ? undefined : this.priceToPrecision(market.symbol, price),
      orderType: type,
      timeInForce: force.toLowerCase(),
    };
    return [fields, query];
  }

  /** The fields of a stop loss or take profit that is an order of its own; none for other orders. */
  private utaExitFields(methodName: string, terms: Terms, params: Dict): Dict | undefined {
    const { market, type, price } = terms;
    // Splitting off the two exit prices leaves triggerPrice and trailingPercent, for which the
    // unified account has no order. They are handed over for refusal before the early return, so
    // that they are not dropped without a word.
    const { stopLossPrice, takeProfitPrice, ...unknown } = terms.triggers;
    this.refuseUnreadParameters(methodName, unknown);
    this.refuseSeveralTriggers(methodName, terms.triggers);
    if (stopLossPrice === undefined && takeProfitPrice === undefined) return undefined;
    const name = stopLossPrice === undefined ? 'takeProfit' : 'stopLoss';
    if (isSizedByCost(terms)) {
      throw new NotSupported(
        `${this.id} ${methodName}() cannot buy coins at the market with ${name}Price: the exchange would count the money to spend as coins`,
      );
    }
    const fields = utaExits[name];
    if (!['mark', USUAL_TRIGGER_TYPE].includes(params.triggerPriceType ?? 'mark')) {
      throw new NotSupported(
        `${this.id} ${methodName}() does not support triggerPriceType on the unified account, use ${fields.triggerBy}`,
      );
    }
    // The exchange's own order type in the params wins; otherwise a price makes a limit order and
    // no price a market order. If that contradicts the caller's type, the next check throws:
    // 'market' with a price of 100 would have become 'limit'. When an order is changed without a
    // type, there is nothing to contradict.
    const orderType = params[fields.type] ?? (price === undefined ? 'market' : 'limit');
    if (type !== undefined && type !== orderType) {
      throw new NotSupported(
        `${this.id} ${methodName}() would send this ${type} order as a ${orderType} order: an exit with a price is a limit order, one without a market order`,
      );
    }
    return {
      [fields.triggerBy]: 'mark',
      [name]: this.priceToPrecision(market.symbol, stopLossPrice ?? takeProfitPrice),
      [fields.limitPrice]: this.priceToPrecision(market.symbol, price),
      [fields.type]: orderType,
    };
  }

  /** The request of either account. */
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
    const route = this.routeOf('editOrder', market, params);
    this.checkMarketType('editOrder', this.placeOf(route, market.spot), market.type);
    const [name, afterName] = this.handleOrderName(id, route.query);
    // The order can be named by either id, and the client id is looked at first. With neither,
    // there would be no telling which order to change.
    this.checkRequiredArgument('editOrder', name.clientOid ?? name.orderId, 'id');
    const [triggers, rest] = this.handleTriggers(afterName, 'newCallbackRatio');
    this.checkOneTrigger('editOrder', triggers);
    const terms = { market, type, side, amount, price, triggers };
    // The account is asked before the market, because the unified account changes spot and
    // contract orders through the same fields. The classic contract branch is the one that sends a
    // trigger type, so triggerType is taken out for the others. triggerPriceType stays for the
    // unified account, since utaExitFields still has to check it.
    const [fields, query] = route.isUta
      ? this.utaEditFields(
          terms,
          this.routeOf('createOrder', market, params).category,
          this.omit(rest, 'triggerType'),
        )
      : market.spot
        ? this.spotEditFields(terms, this.omit(rest, 'triggerType', 'triggerPriceType'))
        : this.contractEditFields(terms, rest);
    // Here symbol and product type are added for classic contracts alone. The unified and the spot
    // branch put in a symbol themselves where their kind of order needs one.
    return {
      ...name,
      ...(!route.isUta && !market.spot && { symbol: market.id, productType: route.productType }),
      ...fields,
      ...this.refuseUnreadParameters('editOrder', query),
    };
  }

  private utaEditFields(terms: Terms, category: string, params: Dict): [fields: Dict, params: Dict] {
    const { market, amount, price } = terms;
    // An exit is changed without category and symbol; an ordinary order needs both. The quantity
    // is common to the two and is treated as an amount of coins, never as a cost.
    const exit = this.utaExitFields('editOrder', terms, params);
    const fields = exit ?? {
      category,
      symbol: market.id,
      price: this.priceToPrecision(market.symbol, price),
    };
    return [{ qty: this.amountToPrecision(market.symbol, amount), ...fields }, params];
  }

  private spotEditFields(terms: Terms, params: Dict): [fields: Dict, params: Dict] {
    const { market, type, side, amount, price } = terms;
    const { triggerPrice, ...unknown } = terms.triggers;
    this.refuseUnreadParameters('editOrder', unknown);
    if (type === 'market' && triggerPrice === undefined) {
      throw new NotSupported(`${this.id} editOrder() cannot make a market order of a spot order`);
    }
    const [givenCost, rest] = this.handleParamString(params, 'cost');
    const requiresPrice = this.safeBool(this.options, 'editMarketBuyOrderRequiresPrice', true);
    // A market buy can get here just with a trigger price, after the check above. It is sized by
    // money if a cost is given or if the option asks for a price, which it does by default. With
    // the option off and no cost, the amount is sent as it is.
    const isByCost = type === 'market' && side === 'buy' && (requiresPrice || givenCost !== undefined);
    if (isByCost && price === undefined && givenCost === undefined) {
      throw new InvalidOrder(
        `${this.id} editOrder() requires price argument for market buy orders on spot markets to calculate the total amount to spend (amount * price), alternatively provide \`cost\` in the params`,
      );
    }
    // An amount of 2 at a price of 50 gives a cost of '100', computed on strings to avoid floating
    // point errors. A given cost goes first, and the result is used just where isByCost holds.
    const cost = givenCost ?? Precise.stringMul(this.numberToString(amount), this.numberToString(price));
    const fields = {
      size: isByCost
        ? this.priceToPrecision(market.symbol, cost)
        : this.amountToPrecision(market.symbol, amount),
      orderType: type,
      ...(triggerPrice === undefined
        ? { price: this.priceToPrecision(market.symbol, price), symbol: market.id }
        : this.planPrices(terms, triggerPrice)),
    };
    // If the cost was not used, the params go back with it still inside, so that the final check
    // sees it instead of losing it here.
    return [fields, isByCost ? rest : params];
  }

  private contractEditFields(terms: Terms, givenParams: Dict): [fields: Dict, params: Dict] {
    const { market, amount, price } = terms;
    const { triggerPrice, stopLossPrice, takeProfitPrice, trailingPercent } = terms.triggers;
    // Unlike for a new order, no 'mark_price' is filled in here when the result is undefined, so a
    // change does not set a kind of trigger price on its own account.
    const [triggerType, params] = this.handleTriggerType('editOrder', terms.triggers, givenParams);
    const newSize = this.amountToPrecision(market.symbol, amount);
    if (trailingPercent !== undefined) {
      const [newTriggerPrice, query] = this.handleTrailingStart('editOrder', terms, params);
      const fields = { newSize, newTriggerPrice, newTriggerType: triggerType };
      return [{ ...fields, newCallbackRatio: trailingPercent }, query];
    }
    const exitPrice = stopLossPrice ?? takeProfitPrice;
    if (exitPrice !== undefined) {
      const prices = this.exitPrices(terms, exitPrice);
      // Exits are changed with the plain names size, triggerPrice and executePrice, whereas the
      // other kinds below and above use names that start with 'new'.
      return [{ marginCoin: market.settleId, size: newSize, ...prices, triggerType }, params];
    }
    const newPrice = this.priceToPrecision(market.symbol, price);
    const [exits, rest] = this.handleExits(
      'editOrder',
      market,
      triggerPrice ? 'planEdit' : 'plainEdit',
      params,
    );
    if (triggerPrice !== undefined) {
      const newTriggerPrice = this.priceToPrecision(market.symbol, triggerPrice);
      return [{ newSize, newPrice, newTriggerPrice, newTriggerType: triggerType, ...exits }, rest];
    }
    // The ?? finds a value if either the amount or the price is to change. Both together with new
    // exits are refused as a whole, before anything is sent.
    if (!this.isEmpty(exits) && (newSize ?? newPrice) !== undefined) {
      throw new NotSupported(
        `${this.id} editOrder() cannot change stopLoss or takeProfit together with the amount or the price`,
      );
    }
    const [newClientOid, query] = this.handleParamString2(
      rest,
      'newClientOid',
      'newClientOrderId',
      this.uuid(),
    );
    return [{ newSize, newPrice, newClientOid, ...exits }, query];
  }

  /** The exchange's own name of the trailing percentage differs between new and changed orders. */
  protected handleTriggers(params: Dict, ratioKey: string): [Triggers, params: Dict] {
    // The caller's names and the exchange's are read side by side: triggerPrice or stopPrice,
    // trailingPercent or the ratio key. All six are then removed from the params, so later steps
    // must use the returned triggers. The attached stopLoss and takeProfit objects are different
    // keys and stay where they are.
    const triggers = {
      triggerPrice: this.safeString2(params, 'triggerPrice', 'stopPrice'),
      stopLossPrice: this.safeText(params, 'stopLossPrice'),
      takeProfitPrice: this.safeText(params, 'takeProfitPrice'),
      trailingPercent: this.safeString2(params, 'trailingPercent', ratioKey),
    };
    return [triggers, this.omit(params, Object.keys(triggers), 'stopPrice', ratioKey)];
  }

  /** The price that a waiting order of the classic account watches. */
  private handleTriggerType(methodName: string, triggers: Triggers, params: Dict): [Str, params: Dict] {
    if (!this.isWaiting(triggers)) return [undefined, this.omit(params, 'triggerPriceType', 'triggerType')];
    return this.handleTriggerPriceType(methodName, params, 'triggerType', triggerTypes);
  }

  private isWaiting(triggers: Triggers): boolean {
    // Undefined and empty strings do not count as a trigger, but the string '0' does.
    return Object.values(triggers).some(Boolean);
  }

  private checkOneTrigger(methodName: string, triggers: Triggers): void {
    if (Object.values(triggers).filter(Boolean).length <= 1) return;
    throw new ExchangeError(
      `${this.id} ${methodName}() params can only contain one of triggerPrice, stopLossPrice, takeProfitPrice, trailingPercent`,
    );
  }

  private planPrices({ market, price }: Terms, triggerPrice: string) {
    return {
      triggerPrice: this.priceToPrecision(market.symbol, triggerPrice),
      executePrice: this.priceToPrecision(market.symbol, price),
    };
  }

  /** With a price to execute at, the exchange makes a limit order of an exit. */
  private exitPrices(terms: Terms, triggerPrice: string) {
    // A market exit loses its price on a copy of the terms, which leaves the caller's object
    // unchanged. With a price of 100 left in, executePrice would turn it into a limit order.
    return this.planPrices(terms.type === 'market' ? { ...terms, price: undefined } : terms, triggerPrice);
  }

  /** The exchange has no field for them, and would place the order without. */
  private refuseTermsOfWaiting(force: Str, params: Dict): void {
    this.refuseUnreadParameters('createOrder', {
      postOnly: this.safeBool2(params, 'postOnly', 'post_only'),
      timeInForce: force ?? params.timeInForce,
    });
  }

  /** The price from which a trailing order follows the market. */
  private handleTrailingStart(methodName: string, { market, type, price }: Terms, params: Dict): [Str, Dict] {
    // An undefined type passes, as happens when an order is changed without naming one. Since the
    // order itself is filled at the market, a price given with it is free to serve as the starting
    // price when trailingTriggerPrice is missing.
    if (type !== undefined && type !== 'market') {
      throw new BadRequest(`${this.id} ${methodName}() bitget trailing orders must be market orders`);
    }
    const { trailingTriggerPrice, ...query } = params;
    return [this.priceToPrecision(market.symbol, trailingTriggerPrice ?? price), query];
  }

  /** "post_only", "GTC", "FOK" or "IOC", unless the caller has given the exchange's own word. */
  private handleForce(type: OrderType, params: Dict, given?: Str): [force: string, params: Dict] {
    // The caller's timeInForce comes before the configured default, and that before 'GTC'. Upper
    // case makes 'ioc' and 'IOC' the same, while the exchange's own word in given is returned
    // exactly as it came.
    const asked = this.safeText(params, 'timeInForce')?.toUpperCase();
    const force = asked ?? this.safeStringUpper(this.options, 'defaultTimeInForce', 'GTC');
    const [isPostOnly] = this.handlePostOnly(
      type === 'market',
      given === 'post_only' || force === 'POST_ONLY',
      params,
    );
    const query = this.omit(params, 'postOnly', 'timeInForce');
    // Post-only has to be settled before the list is checked, because 'POST_ONLY' is not among the
    // three accepted words.
    if (isPostOnly) return ['post_only', query];
    if (!['GTC', 'FOK', 'IOC'].includes(force))
      this.refuseUnreadParameters('createOrder', { timeInForce: force });
    return [given ?? force, query];
  }

  /** The fields of the attached stop loss and take profit. What the request has no field for is refused. */
  private handleExits(
    methodName: string,
    market: Market,
    kind: keyof typeof exitFields,
    params: Dict,
  ): [fields: Dict, params: Dict] {
    const fields: Dict = {};
    for (const name of ['stopLoss', 'takeProfit'] as const) {
      const exit = params[name];
      if (!exit) continue;
      const [triggerField, priceField, typeField]: ExitFields = exitFields[kind][name];
      const triggerPrice = this.safeString2(exit, 'triggerPrice', 'stopPrice');
      this.checkRequiredArgument(methodName, triggerPrice, `${name}.triggerPrice`);
      // The exchange's `type` is the kind of trigger price. Limit or market follows from the price.
      const triggerType = exit.type === (exit.price ? 'limit' : 'market') ? undefined : exit.type;
      const sendable = ['triggerPrice', 'stopPrice', priceField && 'price', typeField && 'type'];
      // Looks for the first key of the exit that the request cannot carry. A price on an exit of
      // kind 'plain' is reported as stopLoss.price, for example. The key type is put in for each
      // exit, often as undefined, so this relies on entriesOf passing over undefined values.
      const [lost] =
        this.entriesOf({ ...exit, type: triggerType }).find(([key]) => !sendable.includes(key)) ?? [];
      if (lost)
        throw new NotSupported(`${this.id} ${methodName}() does not support ${name}.${lost} for this order`);
      fields[triggerField] = this.priceToPrecision(market.symbol, triggerPrice);
      if (priceField) fields[priceField] = this.priceToPrecision(market.symbol, exit.price);
      if (typeField) fields[typeField] = triggerType ?? USUAL_TRIGGER_TYPE;
    }
    return [fields, this.omit(params, 'stopLoss', 'takeProfit')];
  }
}

/**
 * The one case in which the size is money and not coins. Both accounts ask here, so sizing, plan
 * type and the refusal of unified exits agree on it.
 */
const isSizedByCost = ({ market, type, side }: Terms): boolean =>
  market.spot && type === 'market' && side === 'buy';

/** The position that an order of this side closes. */
const closedSide = (side: Str): string => (side === 'sell' ? 'long' : 'short');
