/*
 * Builds the request for one order in the exchange's own field names and returns it without
 * sending it. The spot path folds time in force, post-only and triggers into the order type. The
 * contract path first settles the arguments into a ContractTerms record, then lets a linear or an
 * inverse builder name the fields. Both paths put the parameters that remain unread through
 * refuseUnreadParameters and spread the result last, so an exchange-named value from the caller
 * overrides a computed one. Only the spot path loads the markets itself; the contract path looks
 * its market up straight away.
 */
import { ArgumentsRequired, InvalidOrder, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Market, Num, OrderSide, OrderType, Str } from '../../base/records.ts';
import { HtxOrderQueries, marketOrderTypes } from './orderQueries.ts';

/** What a margin order names as its origin. */
const marginSources = { cross: 'super-margin-api', isolated: 'margin-api', c2c: 'c2c-margin-api' };

export type Condition = 'trigger' | 'stopLoss' | 'takeProfit' | 'trailing';

/** The parameters that make a contract order wait. */
const conditionKeys: { [condition in Condition]: string[] } = {
  trigger: ['triggerPrice', 'stopPrice', 'trigger_price'],
  stopLoss: ['stopLossPrice', 'sl_trigger_price'],
  takeProfit: ['takeProfitPrice', 'tp_trigger_price'],
  trailing: ['trailingPercent', 'callback_rate'],
};

/**
 * Keeps the insertion order of conditionKeys, which decides the kind named first when conditionOf
 * refuses a pair.
 */
const conditions = Object.keys(conditionKeys) as Condition[];
/**
 * Used both to read the id and to drop it from the leftovers, so a new spelling added here takes
 * effect in both places.
 */
const clientOrderIdKeys = ['client_order_id', 'clientOrderId', 'algo_client_order_id'];
/**
 * Names under which a caller may give the direction in the exchange's own words. The inverse
 * builder sends such a value as it stands, in preference to a mapped direction.
 */
const ownDirectionKeys = ['triggerType', 'trigger_type'];
const triggerTypes = { ascending: 'ge', descending: 'le' };
/**
 * Only these types take a limit price when the order does not wait. For any other type
 * immediatePrice returns undefined, even if the caller gave a price.
 */
const pricedTypes = ['limit', 'ioc', 'fok', 'post_only'];

/** How the fields of a stop that closes a position begin. */
const stopPrefixes: { [condition: string]: string } = { stopLoss: 'sl', takeProfit: 'tp' };

/** What a contract order says in other words. */
const consumedKeys = [
  'reduceOnly',
  'triggerPrice',
  'triggerDirection',
  'stopPrice',
  'stopLossPrice',
  'takeProfitPrice',
  'stopLoss',
  'takeProfit',
  'triggerType',
  'leverRate',
  'timeInForce',
  'leverage',
  'trailingPercent',
  'hedged',
  'subType',
  'defaultSubType',
];

/**
 * Concerns stops that come along with another order. An order that is itself a stop uses
 * stopLossPrice or takeProfitPrice instead and is not matched here.
 */
const hasAttachedStops = (params: Dict) => params.stopLoss !== undefined || params.takeProfit !== undefined;

/** What a contract order says, whichever of the two interfaces takes it. */
interface ContractTerms {
  market: Market;
  /** As the caller gave it. */
  type: OrderType;
  /** The same, unless the order is post-only by another word. */
  ownType: OrderType;
  side: OrderSide;
  price: Num;
  /** All that the caller gave. */
  params: Dict;
  marginMode: Str;
  timeInForce: string;
  condition: Condition | undefined;
  /** How the fields of a stop that closes a position begin; other orders have none. */
  stopPrefix: Str;
  /**
   * Undefined if the caller gave no id, and also for conditional orders in inverse markets.
   */
  clientOrderId: number | undefined;
  isHedged: boolean;
  /**
   * True for reduce-only orders and for every stop-loss or take-profit order, even when the caller
   * did not say reduceOnly.
   */
  isClosing: boolean;
  /**
   * Left out for orders with a stopPrefix, which count as closing through isClosing instead.
   */
  reduceOnly: 1 | undefined;
}

/**
 * With the prefix "sl", a trigger of "90" and a limit of "89" this gives sl_trigger_price "90" and
 * sl_order_price "89".
 */
const stopFields = (prefix: string, triggerPrice: Str, limitPrice: Str) => ({
  [`${prefix}_trigger_price`]: triggerPrice,
  [`${prefix}_order_price`]: limitPrice,
});

/** Builds the requests of orders: one form for spot, one for linear and one for inverse contracts. */
export class HtxOrderRequests extends HtxOrderQueries {
  async createSpotOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Promise<Dict> {
    await this.loadMarkets();
    const market = this.market(symbol);
    if (params.trailingPercent !== undefined) {
      throw new NotSupported(`${this.id} createOrder() does not support trailing orders for spot markets`);
    }
    if (
      hasAttachedStops(params) ||
      params.stopLossPrice !== undefined ||
      params.takeProfitPrice !== undefined
    ) {
      throw new NotSupported(
        `${this.id} createOrder() does not support stop-loss and take-profit orders for spot markets`,
      );
    }
    // Each of these steps returns its result together with the parameters it leaves over, and the
    // next step must start from those. Passing the original params further on would bring back
    // values that have already been used.
    const [marginMode, afterMode] = this.handleMarginModeAndParams('createOrder', params);
    const [orderType, trigger, afterType] = this.spotOrderType(symbol, type, side, afterMode);
    // The test needs the type from spotOrderType, which has lost any "buy-" prefix. A market buy
    // is sized by its cost, so the amount field below carries the cost and not the quantity.
    const isMarketBuy = orderType === 'market' && side === 'buy';
    const [cost, afterCost] = isMarketBuy
      ? this.marketBuyCost(amount, price, afterType)
      : [undefined, afterType];
    const isLimit = this.safeBool(this.options.spot.limitOrderTypes, orderType);
    // A price in params also satisfies the check, because the leftover parameters are spread over
    // the price field at the end.
    if (isLimit) this.checkRequiredArgument('createOrder', price ?? params.price, 'price');
    const query = this.refuseUnreadParameters('createOrder', afterCost);
    const clientOrderId = this.safeString2(query, 'clientOrderId', 'client-order-id');
    // The account is looked up with the full query, before accountId is omitted from it. Without a
    // margin mode the lookup in marginSources finds no entry, so no source is named.
    return {
      'account-id': await this.fetchAccountIdByType(market.type, marginMode, symbol, query),
      symbol: market.id,
      type: `${side}-${orderType}`,
      'client-order-id': clientOrderId ?? this.brokerId() + this.uuid(),
      source: this.safeString(marginSources, marginMode ?? ''),
      amount: isMarketBuy ? this.costToPrecision(symbol, cost) : this.amountToPrecision(symbol, amount),
      price: isLimit ? this.priceToPrecision(symbol, price) : undefined,
      ...trigger,
      ...this.omit(query, 'accountId', 'clientOrderId', 'client-order-id'),
    };
  }

  /** The exchange's order type behind the side, the fields of a trigger, and the parameters without both. */
  private spotOrderType(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    params: Dict,
  ): [type: string, trigger: Dict, params: Dict] {
    // Accepts the exchange's full names too: "buy-limit" becomes "limit", and the caller puts the
    // side in front again.
    const ownType = type.replace('buy-', '').replace('sell-', '');
    const isMarket = ownType === 'market';
    const [isPostOnly, afterPostOnly] = this.handlePostOnly(isMarket, ownType === 'limit-maker', params);
    const [direction, afterDirection] = this.handleTriggerDirectionAndParams(afterPostOnly, undefined, true);
    const timeInForce = this.safeStringUpper(afterDirection, 'timeInForce', 'GTC');
    const triggerKeys = ['triggerPrice', 'stopPrice', 'stop-price'];
    const triggerPrice = this.safeStringN(params, triggerKeys);
    // These must go: the leftovers are spread after the trigger fields, so a "stop-price" that
    // stayed here would replace the rounded one.
    const rest = this.omit(afterDirection, [...triggerKeys, 'operator', 'timeInForce']);
    const isStop = this.safeBool(this.options.spot.stopOrderTypes, ownType, false);
    // FOK is a suffix and not a type of its own: "limit" becomes "limit-fok", while a type that
    // already ends that way stays as it is.
    const ending = timeInForce === 'FOK' && !ownType.endsWith('-fok') ? '-fok' : '';
    // Post-only and IOC are types here, and would replace any other.
    const replacement = isPostOnly ? 'limit-maker' : timeInForce === 'IOC' && !isMarket ? 'ioc' : undefined;
    // Only a plain limit order may turn into another type. A "limit-fok" order that is also
    // post-only is refused, since "limit-maker" would silently drop the FOK. Stop types go on to
    // the trigger checks below.
    if (replacement && !isStop && ownType !== 'limit' && ownType !== replacement) {
      throw new NotSupported(`${this.id} createOrder() cannot place a ${type} order as ${replacement}`);
    }
    if (!['IOC', 'FOK'].includes(timeInForce)) this.refuseUnreadParameters('createOrder', { timeInForce });

    if (triggerPrice === undefined) {
      if (isStop) {
        throw new ArgumentsRequired(`${this.id} createOrder() requires a triggerPrice for a trigger order`);
      }
      // A limit order with IOC leaves here as "ioc", and a buy is then sent as "buy-ioc".
      return [replacement ?? ownType + ending, {}, rest];
    }
    if (!isStop && ownType !== 'limit' && ownType !== 'limit-fok') {
      throw new NotSupported(`${this.id} createOrder() does not support ${type} orders`);
    }
    // The replacement type is not used beyond this point, so this is the last step that looks at
    // post-only and IOC for a trigger order.
    this.checkTriggerTerms(isPostOnly, timeInForce, ['IOC']);
    // Without a direction a buy waits for the price to rise and a sell for it to fall. An operator
    // given by the caller overrides both.
    const isAbove = direction === undefined ? side === 'buy' : direction === 'ascending';
    const trigger = {
      'stop-price': this.priceToPrecision(symbol, triggerPrice),
      operator: this.safeString(params, 'operator', isAbove ? 'gte' : 'lte'),
    };
    // A "limit" order with FOK becomes "stop-limit-fok"; "stop-limit" already has its prefix and
    // keeps it.
    return [(isStop ? ownType : `stop-${ownType}`) + ending, trigger, rest];
  }

  /** Which kind of waiting order the parameters make of a contract order, if any. */
  protected conditionOf(params: Dict): Condition | undefined {
    // Two spellings of one kind, such as triggerPrice and stopPrice, count once. Only two
    // different kinds fill the second variable and lead to the error; no match leaves both
    // undefined.
    const [condition, other] = conditions.filter(
      (name) => this.safeValueN(params, conditionKeys[name]) !== undefined,
    );
    if (other === undefined) return condition;
    throw new NotSupported(
      `${this.id} createOrder() does not support a ${condition} together with a ${other}`,
    );
  }

  createContractOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const market = this.market(symbol);
    const condition = this.conditionOf(params);
    const isMarket = type === 'market';
    const [isPostOnly, afterPostOnly] = this.handlePostOnly(isMarket, type === 'post_only', params);
    const timeInForce = this.safeStringLower2(afterPostOnly, 'timeInForce', 'time_in_force', 'gtc');
    if (condition) {
      this.checkTriggerTerms(isPostOnly, timeInForce.toUpperCase(), condition === 'trigger' ? ['IOC'] : []);
    }
    const [marginMode, afterMode] = this.handleMarginModeAndParams('createOrder', afterPostOnly, 'cross');
    const isReduceOnly = this.safeBool2(params, 'reduceOnly', 'reduce_only', false);
    // Set for stopLoss and takeProfit only. A trigger, a trailing order and an order without a
    // condition all get undefined, and the builders branch on that.
    const stopPrefix = this.safeString(stopPrefixes, condition ?? '');
    // The terms keep the original params, so the builders can read any key, whatever the handlers
    // above have taken out.
    const terms: ContractTerms = {
      market,
      type,
      ownType: isPostOnly ? 'post_only' : type,
      side,
      price,
      params,
      marginMode,
      // A market order never waits in the book anyway.
      timeInForce: isMarket && timeInForce === 'ioc' ? 'gtc' : timeInForce,
      condition,
      stopPrefix,
      // Conditional orders in inverse markets have no such id.
      clientOrderId: market.linear || !condition ? this.contractClientOrderId(params) : undefined,
      isHedged: this.safeBool(params, 'hedged', false),
      isClosing: isReduceOnly || stopPrefix !== undefined,
      reduceOnly: isReduceOnly && stopPrefix === undefined ? 1 : undefined,
    };
    const fields = market.linear ? this.linearOrderFields(terms) : this.inverseOrderFields(terms);
    // Drops only what the fields already express. An id that was not used stays in, and so does
    // trailingTriggerPrice on an order that is not trailing, so that refuseUnreadParameters gets
    // to see them.
    const unread = this.omit(
      afterMode,
      consumedKeys,
      terms.clientOrderId === undefined ? [] : clientOrderIdKeys,
      condition === 'trailing' ? 'trailingTriggerPrice' : [],
    );
    return {
      contract_code: market.id,
      volume: this.amountToPrecision(symbol, amount),
      ...fields,
      channel_code: this.brokerId(),
      ...this.refuseUnreadParameters('createOrder', unread),
    };
  }

  private linearOrderFields(terms: ContractTerms): Dict {
    const { market, type, side, params, condition, stopPrefix, isClosing } = terms;
    this.refuseOtherType(type, terms.ownType);
    // A stop order has its own prices in the fields of attached stops.
    if (stopPrefix) {
      // Attached stops would use the same keys as the order's own prices, such as
      // sl_trigger_price, and one would overwrite the other.
      const { stopLoss, takeProfit } = params;
      this.refuseUnreadParameters('createOrder', { stopLoss, takeProfit });
    }
    // Opening buys and closing sells concern the long side; opening sells and closing buys the
    // short side. A sell that closes gives false !== true, hence "long".
    const opensLong = (side === 'buy') !== isClosing;
    // The price fields must come last. Without attached stops, attachedFields still yields its sl_
    // and tp_ keys as undefined, and these would wipe out the prices of a stop order if they were
    // spread after them.
    return {
      side,
      margin_mode: terms.marginMode,
      lever_rate: this.safeInteger2(params, 'leverRate', 'leverage'),
      time_in_force: terms.timeInForce,
      position_side: terms.isHedged ? (opensLong ? 'long' : 'short') : undefined,
      [condition ? 'algo_client_order_id' : 'client_order_id']: terms.clientOrderId,
      ...this.attachedFields(market.symbol, 'sl', params.stopLoss),
      ...this.attachedFields(market.symbol, 'tp', params.takeProfit),
      reduce_only: terms.reduceOnly,
      ...this.linearPriceFields(terms),
    };
  }

  private linearPriceFields(terms: ContractTerms): Dict {
    const { ownType, params, condition, stopPrefix } = terms;
    if (condition === undefined) return { type: ownType, price: this.immediatePrice(terms, ownType) };
    if (condition === 'trailing') return { ...this.trailingFields(terms), type: 'trailing_stop' };
    const [triggerPrice, limitPrice] = this.waitingPrices(terms, ownType);
    if (stopPrefix) return { type: stopPrefix, ...stopFields(stopPrefix, triggerPrice, limitPrice) };
    const [direction] = this.handleTriggerDirectionAndParams(params, ownDirectionKeys, true);
    // Without a direction trigger_type stays undefined here, whereas the inverse builder falls
    // back to "le".
    return {
      type: 'trigger',
      trigger_price: triggerPrice,
      trigger_type: direction && triggerTypes[direction],
      price: limitPrice,
    };
  }

  /** Inverse markets take the time in force for a type, and have no stops attached to orders. */
  private inverseOrderFields(terms: ContractTerms): Dict {
    const { type, side, params, condition, stopPrefix, timeInForce } = terms;
    const isTimed = ['ioc', 'fok'].includes(timeInForce);
    if (!isTimed || condition === 'trailing') this.refuseUnreadParameters('createOrder', { timeInForce });
    const orderType = isTimed ? timeInForce : terms.ownType;
    // A market order with FOK fails here, because its type would become "fok". With IOC it passes,
    // as createContractOrderRequest has already turned that into "gtc".
    this.refuseOtherType(type, orderType);
    // A waiting order fails if it names another leverage than that of the position which it closes.
    const isWaitingExit = condition !== undefined && (terms.isClosing || params.offset === 'close');
    if (hasAttachedStops(params)) {
      throw new NotSupported(`${this.id} createOrder() cannot attach stops to orders in inverse markets`);
    }
    const leverage = this.safeIntegerN(params, ['leverRate', 'lever_rate', 'leverage']);
    // A stop order sends no leverage, even if the caller gave one. Other orders send the caller's
    // value; without one, a waiting exit sends none and the rest send 1.
    return {
      direction: side,
      offset: terms.isHedged ? (terms.isClosing ? 'close' : 'open') : undefined,
      client_order_id: terms.clientOrderId,
      lever_rate: stopPrefix ? undefined : (leverage ?? (isWaitingExit ? undefined : 1)),
      reduce_only: terms.reduceOnly,
      ...this.inversePriceFields(terms, orderType),
    };
  }

  private inversePriceFields(terms: ContractTerms, orderType: string): Dict {
    const { side, params, condition, stopPrefix } = terms;
    const kind = condition ? 'waiting' : 'immediate';
    // The name of a market order depends on whether it waits, so it comes from a table. Other
    // types are sent under their own name.
    const priceType = orderType === 'market' ? marketOrderTypes[kind] : orderType;
    if (condition === undefined) {
      return { order_price_type: priceType, price: this.immediatePrice(terms, orderType) };
    }
    if (condition === 'trailing') {
      // At the "formula_price" it becomes a limit order, which a market that goes on leaves behind.
      return this.trailingFields(terms, orderType === 'limit' ? undefined : priceType);
    }
    const [triggerPrice, limitPrice] = this.waitingPrices(terms, orderType);
    if (stopPrefix) {
      const typeKey = `${stopPrefix}_order_price_type`;
      return { [typeKey]: priceType, ...stopFields(stopPrefix, triggerPrice, limitPrice) };
    }
    const [direction] = this.handleTriggerDirectionAndParams(params, ownDirectionKeys, side === 'sell');
    // The caller's own trigger type wins, then the mapped direction, and "le" if there is neither.
    return {
      order_price_type: priceType,
      trigger_price: triggerPrice,
      trigger_type: this.safeStringN(params, ownDirectionKeys, triggerTypes[direction ?? 'descending']),
      order_price: limitPrice,
    };
  }

  /** Contract orders take only integers for an id; under another one the caller would never find the order. */
  private contractClientOrderId(params: Dict): number | undefined {
    const given = this.safeStringN(params, clientOrderIdKeys);
    const id = this.safeIntegerN(params, clientOrderIdKeys);
    // Comparing the text with the printed integer catches every id that would change on the way:
    // "007" would be sent as 7, and digits beyond the exact range of a number would be rounded. No
    // id at all passes as undefined.
    if (given === undefined || given === this.numberToString(id)) return id;
    throw new InvalidOrder(`${this.id} createOrder() clientOrderId must be an integer of at most 15 digits`);
  }

  /** A stop that starts to wait when its order is filled. Without a type the exchange sends it to the market. */
  private attachedFields(symbol: string, prefix: string, stop?: Dict): Dict {
    if (stop) this.checkRequiredArgument('createOrder', stop.triggerPrice, 'triggerPrice');
    const limitPrice = this.priceToPrecision(symbol, stop?.price);
    // Given a trigger of 90 and a price of 89, the type is "limit". Without a price the type stays
    // undefined unless the stop names one.
    return {
      [`${prefix}_trigger_price`]: this.priceToPrecision(symbol, stop?.triggerPrice),
      [`${prefix}_order_price`]: limitPrice,
      [`${prefix}_type`]: stop?.type ?? (limitPrice && 'limit'),
    };
  }

  private refuseOtherType(type: OrderType, sent: string): void {
    // A limit order may be sent as a narrower type such as "post_only" or "fok"; any other type
    // must be sent exactly as given.
    if (type === 'limit' || type === sent) return;
    throw new NotSupported(`${this.id} createOrder() cannot place a ${type} order as ${sent}`);
  }

  /** The price of an order that does not wait. It may take a place in the book instead, such as "opponent". */
  private immediatePrice({ market, price, params }: ContractTerms, orderType: string): Str {
    if (!pricedTypes.includes(orderType)) return undefined;
    const limitPrice = this.priceToPrecision(market.symbol, price);
    // A place in the book satisfies the check but is not returned. It reaches the request with the
    // leftover parameters in createContractOrderRequest.
    const anyPrice = limitPrice ?? this.safeStringN(params, ['price', 'price_match', 'order_price_type']);
    this.checkRequiredArgument('createOrder', anyPrice, 'price');
    return limitPrice;
  }

  /** What an order waits for, and its limit: in linear markets only that tells it from one at the market. */
  private waitingPrices(terms: ContractTerms, orderType: string): [triggerPrice: Str, limitPrice: Str] {
    const { market, price, params, condition } = terms;
    // A price given with a market order is dropped, since sending it would turn the order into a
    // limit order in linear markets.
    const limitPrice = orderType === 'market' ? undefined : this.priceToPrecision(market.symbol, price);
    if (orderType === 'limit') this.checkRequiredArgument('createOrder', limitPrice, 'price');
    // The callers have already ruled out a missing condition. If several spellings are present,
    // the first in conditionKeys counts.
    const trigger = this.safeStringN(params, conditionKeys[condition!]);
    return [this.priceToPrecision(market.symbol, trigger), limitPrice];
  }

  private trailingFields({ price, params }: ContractTerms, priceType = 'formula_price'): Dict {
    const percent = this.safeStringN(params, conditionKeys.trailing);
    // The rate is a fraction: a trailingPercent of 5 is sent as 0.05. Without a
    // trailingTriggerPrice the order's price becomes the activation price.
    return {
      callback_rate: this.parseToNumeric(Precise.stringDiv(percent, '100')!),
      order_price_type: this.safeString(params, 'order_price_type', priceType),
      active_price: this.safeValue(params, 'trailingTriggerPrice', price),
    };
  }
}
