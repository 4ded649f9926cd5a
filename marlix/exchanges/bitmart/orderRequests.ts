/*
 * Builds the requests that place spot and contract orders and change contract orders, without
 * sending them. A builder first takes the trigger, stop loss or take profit out of the parameters,
 * then peels off further groups; each helper returns its values with the parameters that remain.
 * What is left at the end goes through `refuseUnreadParameters`, so a parameter has to be taken
 * out by its helper before that step. A change returns its endpoint along with the request, since
 * the kind of change decides where it goes.
 */
import { ArgumentsRequired, InvalidOrder, NotSupported } from '../../base/errors.ts';
import type { Dict, Num, OrderSide, OrderType, Str } from '../../base/records.ts';
import { BitmartOrderQueries } from './orderQueries.ts';

/** How long a contract order stands. */
const modes = { GTC: 1, FOK: 2, IOC: 3, PO: 4 };
/** By what price a contract order that waits is triggered. */
const triggerPrices = { last: 1, mark: 2 };
const LAST_PRICE = triggerPrices.last;
const PARTIAL_EXIT = 1;
/** The price of an exit that is a market order. */
const AT_MARKET = '0';

export const marketBuyTerms = {
  costKeys: ['cost', 'notional'],
  costPlace: 'in the amount argument or in the "notional" extra parameter (the exchange-specific behaviour)',
};

/** What an order waits for, at the precision of its market. */
interface Waiting {
  trigger: Str;
  /** The price of a stop loss or a take profit. */
  exit: Str;
  /**
   * Tells which of the two exits `exit` holds; contract orders send it as their order type.
   */
  exitType: 'stop_loss' | 'take_profit' | undefined;
  /** The parameters that are left. */
  query: Dict;
}

/** The endpoints that change a contract order: each takes one kind of change. */
type EditEndpoint = `privatePostContractPrivateModify${'Plan' | 'TpSl' | 'PresetPlan' | 'Limit'}Order`;

/** Builds the requests that place and change orders. */
export class BitmartOrderRequests extends BitmartOrderQueries {
  /** The margin mode is no part of it: it chooses the endpoint. */
  createSpotOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const { trigger, exit, query: others } = this.waitingTerms('createOrder', symbol, params);
    const timeInForce = this.safeStringUpper(others, 'timeInForce');
    if (timeInForce === 'FOK') {
      throw new InvalidOrder(
        `${this.id} createOrder() only accepts timeInForce parameter values of IOC or PO`,
      );
    }
    const isMarket = type === 'market';
    // Two of the exchange's own ways to ask for a maker order, the type 'limit_maker' and mode 4,
    // count as post-only like the unified flag.
    const isMakerOnly = type === 'limit_maker' || this.safeInteger(others, 'mode') === modes.PO;
    const [isPostOnly, { clientOrderId, ...rest }] = this.handlePostOnly(isMarket, isMakerOnly, others);
    const isImmediate = type === 'ioc' || timeInForce === 'IOC';
    const waitingType = trigger ? 'trigger' : exit && 'tp/sl';
    // Post-only goes before IOC. A limit order with IOC becomes 'ioc'; a market order with IOC
    // gets no type of its own and stays 'market'.
    const limitType = isPostOnly ? 'limit_maker' : isImmediate && !isMarket ? 'ioc' : undefined;
    // The request has one type field. A waiting order fills it with 'trigger' or 'tp/sl', which
    // leaves no room for 'limit_maker' or 'ioc'.
    if (waitingType && (isPostOnly || isImmediate)) {
      throw new NotSupported(`${this.id} createOrder() conditional spot orders cannot be post-only or IOC`);
    }
    const ownType = this.replaceType(type, waitingType ?? limitType);
    // 'limit_maker' and 'ioc' count as limit orders too, so they need a price. For a waiting order
    // this also decides `trigger_type`: a limit order with a trigger is sent with the type
    // 'trigger' and the trigger type 'limit'.
    const isLimit = type === 'limit' || limitType !== undefined;
    if (isLimit) this.checkRequiredArgument('createOrder', price, 'price');
    // A market buy is sized by the money it spends: `notional` is filled and `size` is left
    // undefined. A market sell is the reverse, sized by its amount.
    const isMarketBuy = isMarket && side === 'buy';
    const [cost, query] = isMarketBuy
      ? this.marketBuyCost(amount, price, rest, marketBuyTerms)
      : [undefined, rest];
    // IOC is dropped from the remaining parameters because the type has already dealt with it.
    // Another `timeInForce` stays in and meets the check for unread parameters.
    return {
      symbol: this.marketId(symbol),
      side,
      type: ownType,
      trigger_type: waitingType && (isLimit ? 'limit' : 'market'),
      trigger_price: trigger ?? exit,
      size: isLimit || (isMarket && !isMarketBuy) ? this.amountToPrecision(symbol, amount) : undefined,
      price: isLimit ? this.priceToPrecision(symbol, price) : undefined,
      notional: this.costToPrecision(symbol, cost),
      client_order_id: clientOrderId,
      ...this.refuseUnreadParameters(
        'createOrder',
        timeInForce === 'IOC' ? this.omit(query, 'timeInForce') : query,
      ),
    };
  }

  createSwapOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    // The exchange's names for the trailing terms are moved to the unified ones, which win where
    // both are given. From here on, one set of names has to be handled.
    const { callback_rate, activation_price, ...unified } = params;
    const { trigger, exit, exitType, query } = this.waitingTerms('createOrder', symbol, {
      ...unified,
      trailingPercent: unified.trailingPercent ?? callback_rate,
      trailingTriggerPrice: unified.trailingTriggerPrice ?? activation_price,
    });
    const [marginMode, afterMargin] = this.handleMarginModeAndParams('createOrder', query, 'cross');
    const [mode, afterMode] = this.modeAndParams(type, afterMargin);
    // `leverage` leaves the remaining parameters here but is read again from the original `params`
    // for the request, where a triggered order without one gets 1.
    const { reduceOnly, clientOrderId, ...others } = this.omit(afterMode, 'leverage');
    // One of the exchange's own order types counts as a limit order when its mode is IOC or PO. A
    // market order does not, whatever its mode.
    const isLimit = type === 'limit' || (type !== 'market' && (mode === modes.IOC || mode === modes.PO));
    const isTrailing = type === 'trailing' || this.valueIsDefined(others.trailingPercent);
    if (isTrailing && isLimit) {
      throw new NotSupported(`${this.id} createOrder() trailing orders cannot be limit orders`);
    }
    if (isLimit) this.checkRequiredArgument('createOrder', price, 'price');
    const [trailing, afterTrailing] = isTrailing ? this.trailingTerms(symbol, price, others) : [{}, others];
    if (exit && mode === modes.PO) {
      throw new NotSupported(`${this.id} createOrder() stop loss and take profit orders cannot be post-only`);
    }
    // The price type is taken out for waiting orders alone. On another order a `price_type` stays
    // among the parameters and reaches the check for unread ones.
    const [priceType, afterPriceType] =
      trigger || exit ? this.triggerPriceAndParams('createOrder', afterTrailing) : [undefined, afterTrailing];
    // The side of an exit does not tell whether it takes a profit or stops a loss.
    const mayLackDirection = !others.triggerDirection && !reduceOnly;
    const [direction, rest] = trigger
      ? this.handleTriggerDirectionAndParams(afterPriceType, 'price_way', mayLackDirection)
      : [undefined, afterPriceType];
    // The type of a trailing order is not sent, yet the call matters: it refuses a conflicting
    // type, such as 'stop_loss' with a trailing percentage.
    const ownType = this.replaceType(type, exitType ?? (isTrailing ? 'trailing' : undefined));
    const isBuy = side === 'buy';
    // An exit counts as reducing even without `reduceOnly`. Together with the side this gives the
    // code sent below: 1 buys to open, 2 buys to reduce, 3 sells to reduce, 4 sells to open.
    const isReducing = Boolean(reduceOnly || exit);
    // The fallback for a trigger without a direction: a buy waits for a rise, sent as 1, and a
    // sell for a fall, sent as 2.
    const usualDirection = isBuy ? 'ascending' : 'descending';
    const execution = { executive_price: this.priceToPrecision(symbol, price), price_type: priceType };
    // The trigger and exit parts add their fields only when they apply. An exit without a price is
    // executed at market, marked by "0", and carries no `open_type`, which the other orders get
    // from the margin mode.
    return {
      symbol: this.marketId(symbol),
      size: this.contractsOf(symbol, amount),
      mode,
      price: isLimit ? this.priceToPrecision(symbol, price) : undefined,
      ...trailing,
      ...(trigger && {
        ...execution,
        trigger_price: trigger,
        price_way: (direction ?? usualDirection) === 'ascending' ? 1 : 2,
      }),
      ...(exit
        ? {
            ...this.exitTerms(type, amount, execution.executive_price ?? AT_MARKET),
            price_type: priceType,
            trigger_price: exit,
            category: isLimit ? 'limit' : 'market',
          }
        : { open_type: marginMode }),
      side: isBuy ? (isReducing ? 2 : 1) : isReducing ? 3 : 4,
      client_order_id: clientOrderId,
      leverage: this.numberToString(this.safeInteger(params, 'leverage') ?? (trigger ? 1 : undefined)),
      type: isTrailing ? undefined : ownType,
      ...this.refuseUnreadParameters('createOrder', rest),
    };
  }

  /** Contracts are counted in whole numbers. */
  private contractsOf(symbol: string, amount: Num): Num {
    const contracts = this.amountToPrecision(symbol, amount);
    // A missing amount stays undefined, so an exit without one can be sent without a size.
    return contracts === undefined ? undefined : this.parseToInt(contracts);
  }

  /** Without the category of a partial exit it would close the whole position. */
  private exitTerms(type: OrderType, amount: Num, price: Str): Dict {
    // An amount of 0 is treated like a missing one and gives no category. A market exit gets "0"
    // as its price even if a price was passed.
    return {
      plan_category: amount ? PARTIAL_EXIT : undefined,
      executive_price: type === 'market' ? AT_MARKET : price,
    };
  }

  private triggerPriceAndParams(methodName: string, params: Dict): [priceType: Num, params: Dict] {
    const [priceType, query] = this.handleTriggerPriceType(methodName, params, 'price_type', triggerPrices);
    // Without a choice by the caller, the last price is what sets off the trigger.
    return [priceType ?? LAST_PRICE, query];
  }

  private modeAndParams(type: OrderType, { mode, ...params }: Dict): [mode: Num, params: Dict] {
    const ownMode = this.parseNumber(mode);
    const [isPostOnly, query] = this.handlePostOnly(type === 'market', ownMode === modes.PO, params);
    // The order of precedence is post-only, then `timeInForce`, then the exchange's `mode`: mode 3
    // with FOK gives 2, mode 3 alone stays 3. A `timeInForce` that is not in the table remains in
    // the parameters and is not dropped silently.
    const unifiedMode = this.safeInteger(modes, this.safeStringUpper(query, 'timeInForce', ''));
    const rest = unifiedMode === undefined ? query : this.omit(query, 'timeInForce');
    return [isPostOnly ? modes.PO : (unifiedMode ?? ownMode), rest];
  }

  private trailingTerms(symbol: string, price: Num, params: Dict): [fields: Dict, params: Dict] {
    // The price argument stands in when no activation price is given. The default also applies
    // where the caller's object has the key with the value undefined, as `createSwapOrderRequest`
    // passes it.
    const { trailingPercent, trailingTriggerPrice = price, ...query } = params;
    // The type 'trailing' leads here without a percentage, so it has to be checked.
    this.checkRequiredArgument('createOrder', trailingPercent, 'trailingPercent');
    const activation = this.priceToPrecision(symbol, trailingTriggerPrice);
    if (activation === undefined) {
      throw new ArgumentsRequired(
        `${this.id} createOrder() requires a trailingTriggerPrice parameter or a price argument for trailing orders`,
      );
    }
    const callbackRate = this.numberToString(trailingPercent);
    return [
      { callback_rate: callbackRate, activation_price: activation, activation_price_type: LAST_PRICE },
      query,
    ];
  }

  /** The parameters may make another type of a limit or market order, but not of one of the exchange's own. */
  private replaceType(type: OrderType, replacement: Str): string {
    // 'limit' with 'ioc' gives 'ioc', and 'ioc' with 'ioc' is unchanged. 'ioc' with 'trigger'
    // throws, since one of the two wishes would be lost.
    if (replacement === undefined || [replacement, 'limit', 'market'].includes(type))
      return replacement ?? type;
    throw new NotSupported(`${this.id} createOrder() cannot place a ${type} order as a ${replacement} order`);
  }

  protected waitingTerms(methodName: string, symbol: string, { trigger_price, ...params }: Dict): Waiting {
    // Three names are accepted for the trigger, in this order: `triggerPrice`, `stopPrice`, and
    // the exchange's `trigger_price`.
    const terms = { ...params, triggerPrice: params.triggerPrice ?? params.stopPrice ?? trigger_price };
    // This comes before the prices are read because the result has a single `exit`: given both
    // exits, the lines below would keep the stop loss and lose the take profit.
    this.refuseSeveralTriggers(methodName, terms);
    const [trigger, stopLoss, takeProfit, query] = this.handleTriggerPricesAndParams(symbol, terms);
    const exitType = stopLoss ? 'stop_loss' : takeProfit ? 'take_profit' : undefined;
    return { trigger, exit: stopLoss ?? takeProfit, exitType, query };
  }

  editOrderRequest(
    id: string,
    symbol: string,
    type: OrderType,
    amount?: Num,
    price?: Num,
    params: Dict = {},
  ): [endpoint: EditEndpoint, request: Dict] {
    const { trigger, exit, query } = this.waitingTerms('editOrder', symbol, params);
    const [priceType, { clientOrderId, ...rest }] = this.triggerPriceAndParams('editOrder', query);
    // Any one of three ids will do: the argument, the unified client id or the exchange's
    // `client_order_id`, which stays in `rest` and is sent from there.
    this.checkRequiredArgument('editOrder', id || clientOrderId || rest.client_order_id, 'id');
    const order = {
      symbol: this.marketId(symbol),
      client_order_id: clientOrderId,
      order_id: this.numberToString(id) || undefined,
    };
    // The check for unread parameters runs inside the chosen branch, because what counts as read
    // differs: a preset change passes its own remainder, without `stopLoss` and `takeProfit`.
    const requestOf = (fields: Dict, others = rest) => ({
      ...order,
      ...fields,
      ...this.refuseUnreadParameters('editOrder', others),
    });
    const ownPrice = this.priceToPrecision(symbol, price);
    // The branches are tried in a fixed order: trigger, exit, attached exit, plain limit order.
    // The first that applies decides the endpoint, so the kind of waiting order goes before
    // `type`.
    if (trigger) {
      const plan = { price_type: priceType, executive_price: ownPrice, trigger_price: trigger, type };
      return ['privatePostContractPrivateModifyPlanOrder', requestOf(plan)];
    }
    if (exit) {
      const terms = { ...this.exitTerms(type, amount, ownPrice), price_type: priceType };
      return [
        'privatePostContractPrivateModifyTpSlOrder',
        requestOf({ ...terms, trigger_price: exit, category: type }),
      ];
    }
    // Here `stopLoss` and `takeProfit` are objects with a `triggerPrice` that belong to another
    // order, unlike the exits above, which are orders themselves.
    if (rest.stopLoss || rest.takeProfit) {
      return [
        'privatePostContractPrivateModifyPresetPlanOrder',
        requestOf(...this.presetTerms(symbol, priceType, rest)),
      ];
    }
    if (type === 'limit') {
      // Size and price are both optional in the signature; one that is left out stays undefined in
      // the request.
      const size = this.contractsOf(symbol, amount);
      return ['privatePostContractPrivateModifyLimitOrder', requestOf({ size, price: ownPrice })];
    }
    throw new NotSupported(
      `${this.id} editOrder() only supports limit, trigger, stop loss and take profit orders`,
    );
  }

  /** The one exit that a request can attach to an order. */
  private presetTerms(symbol: string, priceType: Num, params: Dict): [fields: Dict, params: Dict] {
    const { stopLoss, takeProfit, ...query } = params;
    const preset = stopLoss || takeProfit;
    // The request has one trigger price and no field for a limit price, so both exits at once, or
    // an exit with a price of its own, cannot be expressed.
    if ((stopLoss && takeProfit) || this.valueIsDefined(preset.price)) {
      throw new NotSupported(
        `${this.id} editOrder() takes either stopLoss or takeProfit, and without a limit price`,
      );
    }
    const price = this.priceToPrecision(symbol, this.safeString(preset, 'triggerPrice'));
    this.checkRequiredArgument('editOrder', price, 'triggerPrice');
    // The side that is present picks the field names: `stopLoss` with a trigger of 90 fills
    // `preset_stop_loss_price` and leaves the take profit fields out.
    const fields = stopLoss
      ? { preset_stop_loss_price_type: priceType, preset_stop_loss_price: price }
      : { preset_take_profit_price_type: priceType, preset_take_profit_price: price };
    return [fields, query];
  }
}
