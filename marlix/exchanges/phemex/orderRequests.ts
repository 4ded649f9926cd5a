/*
 * Builds the bodies of new and changed orders without sending them. A new order first gets the
 * fields that spot and swaps share, then those of its own kind, which are spread later and may
 * replace shared ones. Each step takes the parameters it understands out of the caller's set, and
 * what is left at the end goes through `refuseUnreadParameters`. Prices pass through `priceField`,
 * which knows the two forms in which markets take them. Markets are looked up synchronously, so
 * they must be loaded before.
 */
import { ArgumentsRequired, InvalidOrder, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Market, Num, OrderSide, OrderType, Str } from '../../base/records.ts';
import { invertFlatStringDictionary } from '../../base/support/index.ts';
import { PhemexBalance } from './balance.ts';
import { timesInForce } from './options.ts';

const typesWithLimit = new Set(['Limit', 'StopLimit', 'LimitIfTouched']);
/**
 * These do not send `price` as a field. On spot it may still serve to work out what the order
 * costs.
 */
const typesAtMarket = new Set(['Market', 'Stop', 'MarketIfTouched']);

/** What an order becomes that waits for the price to move against it, or in its favour. */
const stopTypes = { Market: 'Stop', Limit: 'StopLimit' };
const touchTypes = { Market: 'MarketIfTouched', Limit: 'LimitIfTouched' };

/**
 * Leads from the unified name back to the exchange's, "IOC" to "ImmediateOrCancel".
 */
const ownTimesInForce = invertFlatStringDictionary(timesInForce);

/**
 * `source` is both the field of the request and a name under which the caller may give it. `words`
 * only serves the error message.
 */
const exitFields = {
  stopLoss: { words: 'stop loss', source: 'slTrigger', limit: 'slPxRp' },
  takeProfit: { words: 'take profit', source: 'tpTrigger', limit: 'tpPxRp' },
};

/** A new order as far as spot and swaps have it in common. */
interface OrderTerms {
  market: Market;
  /** The caller's type, as the exchange spells it. */
  type: string;
  side: OrderSide;
  amount: number;
  /**
   * Kept for market orders too, since a spot order can be sized with it.
   */
  price: Num;
  isTrigger: boolean;
}

/** Builds the requests for new and changed orders. */
export class PhemexOrderRequests extends PhemexBalance {
  createOrderRequest(
    symbol: string,
    orderType: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const market = this.market(symbol);
    const type = this.capitalize(orderType);
    // There are three cases: limit types need a price, market types may carry one, and for other
    // types a given price goes to `refuseUnsentPrice`.
    if (typesWithLimit.has(type)) this.checkRequiredArgument('createOrder', price, 'price');
    else if (!typesAtMarket.has(type)) this.refuseUnsentPrice('createOrder', type, price);
    const [timeInForce, afterTime] = this.takeTimeInForce(type, params);
    // These names are dropped from the rest because their values are read from `params` and sent
    // under the exchange's names. Left in, they would reach the check for unread parameters.
    const { clOrdID, clientOrderId, stopPx, stopPrice, triggerPrice, ...others } = afterTime;
    const trigger = this.safeStringN(params, ['stopPx', 'stopPrice', 'triggerPrice']);
    const terms = { market, type, side, amount, price, isTrigger: trigger !== undefined };
    // The fields of the market's kind come last, so that a trigger can replace `ordType`: a
    // "Limit" with a trigger price leaves as "StopLimit" or "LimitIfTouched".
    return {
      symbol: market.id,
      side: this.capitalize(side),
      ordType: type,
      clOrdID: this.safeString2(params, 'clOrdID', 'clientOrderId'),
      timeInForce,
      ...this.priceField('price', market, typesWithLimit.has(type) ? price : undefined),
      ...this.priceField('stopPx', market, trigger),
      ...(market.spot ? this.spotOrderFields(terms, others) : this.swapOrderFields(terms, others)),
    };
  }

  /**
   * Gives the time in force as the exchange spells it, and the parameters without it.
   */
  private takeTimeInForce(type: string, params: Dict): [Str, Dict] {
    const [isPostOnly, { timeInForce, ...query }] = this.handlePostOnly(
      typesAtMarket.has(type),
      false,
      params,
    );
    // Post-only is itself a time in force here, so another one given beside it is handed on as
    // unread.
    if (isPostOnly && timeInForce !== 'PostOnly') {
      this.refuseUnreadParameters('createOrder', { timeInForce });
      return ['PostOnly', query];
    }
    // A value in the exchange's own spelling is a key of the table and passes as it is.
    if (this.safeString(timesInForce, timeInForce)) return [timeInForce, query];
    // A unified name is matched in upper case, so "ioc" is found as "IOC". Without any value the
    // empty default finds nothing and the field stays undefined.
    const own = this.safeString(ownTimesInForce, this.safeStringUpper(params, 'timeInForce', ''));
    if (own === undefined) this.refuseUnreadParameters('createOrder', { timeInForce });
    return [own, query];
  }

  private spotOrderFields(terms: OrderTerms, params: Dict): Dict {
    const { market, type, side, amount, price, isTrigger } = terms;
    const { qtyType: givenQtyType, triggerPriceType, ...others } = params;
    const cost = this.safeText(params, 'cost');
    // The sum only tells whether the order is sized in the quote currency; `quoteSize` works out
    // the figure. Limit types are not asked, so they stay with the base currency unless the caller
    // gives a `qtyType`.
    const sum = typesAtMarket.has(type) ? this.marketOrderCost(side, amount, price, cost) : undefined;
    const qtyType = givenQtyType ?? (sum === undefined ? 'ByBase' : 'ByQuote');
    const isByQuote = qtyType === 'ByQuote';
    // `cost` is taken off only where it was used. In an order sized in the base currency it stays
    // among the unread parameters. Spot triggers become stop types whatever the direction, and
    // watch the last price by default.
    return {
      qtyType,
      ...(isByQuote
        ? { quoteQtyEv: this.quoteSize(terms, cost) }
        : { baseQtyEv: this.toEv(this.requiredAmount(amount), market) }),
      ...(isTrigger && {
        ordType: this.translate(stopTypes, type),
        trigger: this.triggerSource(triggerPriceType) ?? 'ByLastPrice',
      }),
      ...this.refuseUnreadParameters('createOrder', isByQuote ? this.omit(others, 'cost') : others),
    };
  }

  private quoteSize({ market, amount, price }: OrderTerms, cost: Str) {
    // The field is sent at the one scale and comes back at the other: where they differ, one of them is wrong.
    if (market.valueScale !== market.ratioScale) {
      throw new NotSupported(
        `${this.id} createOrder() cannot size an order on ${market.symbol} in the quote currency, give a market order neither a price nor a cost`,
      );
    }
    // A cost is the size itself, so neither amount nor price is looked at.
    if (cost !== undefined) return this.toEv(cost, market);
    const size = this.numberToString(this.requiredAmount(amount));
    // With this option off, the amount is understood as a sum in the quote currency already.
    if (!this.options.createOrderByQuoteRequiresPrice) return this.toEv(size, market);
    // An amount of 0.5 at a price of 30000 gives 15000. The product is worked out on text, which
    // avoids binary rounding.
    const sum = Precise.stringMul(size, this.numberToString(price));
    if (sum !== undefined) return this.toEv(sum, market);
    throw new ArgumentsRequired(
      `${this.id} createOrder() ByQuote requires a price argument or a cost parameter`,
    );
  }

  /**
   * Asked for where the amount is used and not at the start, because a spot order sized by `cost`
   * can do without one.
   */
  private requiredAmount(amount: Num): number {
    this.checkRequiredArgument('createOrder', amount, 'amount');
    return amount;
  }

  private swapOrderFields(terms: OrderTerms, params: Dict): Dict {
    const { market, side, isTrigger } = terms;
    const amount = this.requiredAmount(terms.amount);
    const { hedged, posSide, reduceOnly, stopLoss, takeProfit, ...others } = params;
    // An empty `posSide` counts as not given.
    const namedSide = this.safeStringLower(params, 'posSide') || undefined;
    // In hedge mode, an order reduces a position by naming the one on the other side.
    const isSideImplied = hedged === true && namedSide === undefined;
    // A buy opens the long and a sell the short. With `reduceOnly` it turns round: a buy gives
    // true === true, so it names the short that it reduces, and a sell names the long.
    const impliedSide = (side === 'buy') === Boolean(reduceOnly) ? 'short' : 'long';
    const [trigger, query] = isTrigger ? this.swapTrigger(terms, others) : [{}, others];
    // `reduceOnly` is left out where the side was implied, as that side already expresses it.
    // Outside hedge mode, an order without a `posSide` goes to "Merged".
    return {
      posSide: this.capitalize(isSideImplied ? impliedSide : (namedSide ?? 'merged')),
      reduceOnly: isSideImplied ? undefined : reduceOnly,
      ...(this.hasPlainNumbers(market)
        ? { orderQtyRq: amount }
        : { orderQty: this.contractCount(market, amount) }),
      ...trigger,
      ...this.attachedExit('stopLoss', stopLoss, market),
      ...this.attachedExit('takeProfit', takeProfit, market),
      ...this.refuseUnreadParameters('createOrder', query),
    };
  }

  /** The exchange has no field for the direction: it follows from the side and the type. */
  private swapTrigger({ type, side }: OrderTerms, params: Dict): [fields: Dict, query: Dict] {
    const [direction, { triggerType, triggerPriceType, ...query }] = this.handleTriggerDirectionAndParams(
      params,
      undefined,
      true,
    );
    if (direction === undefined) {
      // A direction that was given but not understood is an invalid order; one that was not given
      // is a missing argument.
      const Refusal = this.valueIsDefined(params.triggerDirection) ? InvalidOrder : ArgumentsRequired;
      throw new Refusal(
        `${this.id} createOrder() also requires a 'triggerDirection' parameter with either 'ascending' or 'descending' value`,
      );
    }
    // A buy on a rising price and a sell on a falling one are stops. A buy on a fall and a sell on
    // a rise are touch orders.
    const types = (side === 'buy') === (direction === 'ascending') ? stopTypes : touchTypes;
    const ordType = this.translate(types, type);
    // Catches a type that contradicts the direction: a "Stop" to buy on a falling price is not
    // among the touch types.
    if (!Object.values(types).includes(ordType)) {
      throw new NotSupported(
        `${this.id} createOrder() cannot place a ${type} ${side} with a ${direction} trigger`,
      );
    }
    // The exchange's own `triggerType` wins over the unified one. The default is the mark price,
    // whereas spot takes the last price.
    return [
      { ordType, triggerType: triggerType ?? this.triggerSource(triggerPriceType) ?? 'ByMarkPrice' },
      query,
    ];
  }

  private attachedExit(name: keyof typeof exitFields, exit: Dict | undefined, market: Market): Dict {
    if (!exit) return {};
    const { words, source, limit } = exitFields[name];
    const trigger = this.safeString2(exit, 'triggerPrice', 'stopPrice');
    // An exit with nothing but a limit price is refused, since nothing would say when to start it.
    if (trigger === undefined) {
      throw new InvalidOrder(
        `${this.id} createOrder() requires a trigger price in params["${name}"]["triggerPrice"] for a ${words} order`,
      );
    }
    // For a stop loss on a USDT swap this gives `stopLossRp`, `slTrigger` and `slPxRp`.
    return {
      ...this.priceField(name, market, trigger),
      [source]: this.triggerSource(this.safeString2(exit, 'triggerPriceType', source)),
      [limit]: this.priceToPrecision(market.symbol, this.safeString(exit, 'price')),
    };
  }

  private triggerSource(priceType: Str): Str {
    return this.translate(this.options.triggerPriceTypesMap, priceType);
  }

  /** A price under the name, and in the form, that its market takes. */
  private priceField(stem: string, market: Market, price: string | Num): Dict {
    // The stem "price" becomes `priceRp` with a decimal text here, and `priceEp` with a scaled
    // number below.
    if (this.hasPlainNumbers(market)) {
      return { [`${stem}Rp`]: this.priceToPrecision(market.symbol, price) };
    }
    const scaled = this.toEp(price, market);
    // A price too small for the scale would be sent as 0, so it is refused. A price that was not
    // given passes and leaves the field undefined.
    if (this.valueIsDefined(scaled) && Number(scaled) < 1) throw this.nothingLeft('price', market);
    return { [`${stem}Ep`]: scaled };
  }

  /** Only swaps with plain numbers have fractions of a contract. */
  private contractCount(market: Market, amount: number): number {
    const count = this.parseToInt(amount);
    // An amount below one contract, such as 0.4, leaves nothing to order and is refused.
    if (count === 0) throw this.nothingLeft('amount', market);
    return count;
  }

  private nothingLeft(name: string, { symbol }: Market): InvalidOrder {
    return new InvalidOrder(`${this.id} ${name} of ${symbol} would be rounded to 0`);
  }

  editOrderRequest(id: string, symbol: string, amount?: Num, price?: Num, params: Dict = {}): Dict {
    const market = this.market(symbol);
    // The client's id is taken out because a change names the existing order with `origClOrdID`.
    // If the order is named by the exchange's id, that field stays undefined.
    const [{ clOrdID, ...order }, ofOrder] = this.namedOrder('editOrder', id, market, params);
    const [posSide, query] = this.positionOfOrder('editOrder', market, ofOrder);
    // Both spellings are accepted and the one with the capital V wins. A size given like this
    // replaces the `amount` argument.
    const { baseQtyEv, baseQtyEV = baseQtyEv, triggerPrice, stopPx, stopPrice, ...others } = query;
    return {
      ...order,
      origClOrdID: clOrdID,
      ...this.priceField('price', market, price),
      ...(this.valueIsDefined(baseQtyEV) ? spotSize(baseQtyEV) : this.newSize(market, amount)),
      ...this.priceField('stopPx', market, this.safeStringN(params, ['triggerPrice', 'stopPx', 'stopPrice'])),
      posSide,
      ...this.refuseUnreadParameters('editOrder', others),
    };
  }

  private newSize(market: Market, amount: Num): Dict {
    // Without a new amount no size field is sent at all.
    if (!this.valueIsDefined(amount)) return {};
    if (market.spot) return spotSize(this.toEv(amount, market));
    return this.hasPlainNumbers(market)
      ? { orderQtyRq: this.amountToPrecision(market.symbol, amount) }
      : { orderQty: this.contractCount(market, amount!) };
  }

  /** The position that an order is looked for at. With one for each side, only the caller knows it. */
  protected positionOfOrder(methodName: string, market: Market, params: Dict): [posSide: Str, params: Dict] {
    if (!this.hasPlainNumbers(market)) return [undefined, params];
    const { hedged, ...query } = params;
    // `posSide` is checked but left in the parameters. The result still says "Merged", so callers
    // must spread the parameters after it.
    if (hedged === true) this.checkRequiredArgument(methodName, this.safeText(params, 'posSide'), 'posSide');
    return ['Merged', query];
  }

  /** The fields that name an order, by the client's id if there is one, and the parameters that are left. */
  protected namedOrder(
    methodName: string,
    id: Str,
    market: Market,
    params: Dict,
  ): [fields: Dict, query: Dict] {
    const clOrdID = this.safeString2(params, 'clientOrderId', 'clOrdID');
    // An empty id counts as missing, for both kinds.
    if (!clOrdID && !id) throw new ArgumentsRequired(`${this.id} ${methodName}() requires an id argument`);
    // Just one id is sent. If both are given, the exchange's is ignored.
    const fields = { symbol: market.id, ...(clOrdID ? { clOrdID } : { orderID: id }) };
    return [fields, this.omit(params, 'clientOrderId', 'clOrdID')];
  }
}

/** The exchange has changed the spelling of this field. */
const spotSize = (size: unknown) => ({ baseQtyEv: size, baseQtyEV: size });
