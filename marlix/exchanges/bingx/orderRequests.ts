/*
 * Turns the caller's order into the dictionary of fields that the exchange takes, for spot, swap
 * and TWAP orders, without sending it. `createOrderRequest` finds the market, checks the price and
 * sets the common fields. It then spreads in what `spotFields` or `swapFields` returns, while a
 * TWAP order leaves early with a form of its own. Each of the three builders takes out the
 * parameters it knows and hands the rest to `refuseUnreadParameters`, so a newly supported
 * parameter must be taken out there first. Prices and amounts get the market's precision while
 * still text and become numbers last.
 */
import { ArgumentsRequired, BadSymbol, InvalidOrder, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Market, Num, OrderSide, OrderType, Str } from '../../base/records.ts';
import { BingxBalance } from './balance.ts';

/** An order as the caller gave it, its type in upper case. */
interface Draft {
  market: Market;
  type: string;
  side: OrderSide;
  amount: Num;
  price: Num;
}

/** What a limit and a market order become when they wait for each kind of price. */
const triggerTypes = { LIMIT: 'TRIGGER_LIMIT', MARKET: 'TRIGGER_MARKET' };
/**
 * Spot has one pair for both exits, so a stop loss and a take profit get the same type there.
 */
const spotExitTypes = { LIMIT: 'TAKE_STOP_LIMIT', MARKET: 'TAKE_STOP_MARKET' };
/**
 * On swaps the bare names `STOP` and `TAKE_PROFIT` are the limit forms.
 */
const stopLossTypes = { LIMIT: 'STOP', MARKET: 'STOP_MARKET' };
const takeProfitTypes = { LIMIT: 'TAKE_PROFIT', MARKET: 'TAKE_PROFIT_MARKET' };

/** What the trigger of a swap order watches. */
const watchedPrices = { last: 'CONTRACT_PRICE', mark: 'MARK_PRICE' };

/**
 * Swap types that send a price. Spot types are missing because `createOrderRequest` counts every
 * spot order as priced.
 */
const pricedSwapTypes = new Set(['LIMIT', 'TRIGGER_LIMIT', 'STOP', 'TAKE_PROFIT']);

/** Builds the requests for new orders, without sending them. */
export class BingxOrderRequests extends BingxBalance {
  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const market = this.market(symbol);
    const draft = { market, type: type.toUpperCase(), side, amount, price };
    // The market alone chooses the endpoint, so a type among the parameters must not choose another form.
    const query = this.omit(params, 'type', 'defaultType');
    this.refuseSeveralTriggers('createOrder', query);
    // Types ending in `MARKET` are let through, so a swap market order may come with a price,
    // which `swapFields` then leaves out. A price given with `TWAP` goes to the refusal.
    const hasPrice = market.spot || pricedSwapTypes.has(draft.type);
    if (!hasPrice && !draft.type.endsWith('MARKET')) this.refuseUnsentPrice('createOrder', type, price);
    if (draft.type === 'TWAP') return this.twapRequest(draft, query);
    // A trailing order is let past without a price, since its distance takes that field later.
    if (draft.type === 'LIMIT' && !this.isTrailing(query))
      this.checkRequiredArgument('createOrder', price, 'price');
    const wantedTime = this.safeStringUpper(query, 'timeInForce');
    // Both spellings of the client id and `timeInForce` are taken out here so that they don't
    // reach the builders as unread. `clientOrderID` wins if both spellings are given.
    const [isPostOnly, { clientOrderId, clientOrderID = clientOrderId, timeInForce, ...rest }] =
      this.handlePostOnly(draft.type === 'MARKET', wantedTime === 'POSTONLY', query);
    // The builder's fields are spread last and would replace a common field of the same name. The
    // time in force goes out in upper case, so `ioc` becomes `IOC`; only `PostOnly` keeps its
    // mixed case.
    return {
      symbol: market.id,
      side: side.toUpperCase(),
      [market.spot ? 'newClientOrderId' : 'clientOrderId']: clientOrderID,
      timeInForce: isPostOnly ? 'PostOnly' : wantedTime || undefined,
      ...(market.spot ? this.spotFields(draft, rest) : this.swapFields(draft, rest)),
    };
  }

  private twapRequest({ market, side, amount }: Draft, params: Dict): Dict {
    if (market.spot) throw new BadSymbol(`${this.id} createOrder() twap order supports swap contracts only`);
    if (market.inverse)
      throw new NotSupported(`${this.id} createOrder() twap order supports linear swaps only`);
    // `stopPrice` stands in only where `triggerPrice` is undefined. `hedged` is dropped because
    // the side alone sets the position here: a buy is `LONG`, a sell `SHORT`.
    const { stopPrice, triggerPrice = stopPrice, hedged, ...rest } = params;
    this.checkRequiredArgument('createOrder', triggerPrice, 'triggerPrice');
    return {
      symbol: market.id,
      side: side.toUpperCase(),
      positionSide: side === 'buy' ? 'LONG' : 'SHORT',
      triggerPrice: this.priceField(market, triggerPrice),
      totalAmount: this.amountField(market, amount),
      ...this.refuseUnreadParameters('createOrder', rest),
    };
  }

  private spotFields({ market, type, side, amount, price }: Draft, params: Dict): Dict {
    const [trigger, stopLoss, takeProfit, others] = this.handleTriggerPricesAndParams(market.symbol, params);
    const [cost, { hedged, ...rest }] = this.handleParamString2(others, 'cost', 'quoteOrderQty');
    const isMarket = type === 'MARKET';
    const worth = isMarket ? this.marketOrderCost(side, amount, price) : undefined;
    // A cost given by the caller comes before the one worked out from amount and price. Once there
    // is a cost, `quantity` is left out, so the order has one size and not two.
    const quoteOrderQty = this.asNumber(this.costToPrecision(market.symbol, cost) ?? worth);
    if (trigger && isMarket && side === 'buy' && quoteOrderQty === undefined) {
      throw new ArgumentsRequired(
        `${this.id} createOrder() requires the cost parameter (or the amount + price) for placing spot market-buy trigger orders`,
      );
    }
    // A plain trigger comes first, and it also picks the table: `LIMIT` becomes `TRIGGER_LIMIT`
    // with a trigger, but `TAKE_STOP_LIMIT` with a stop loss or take profit.
    const stopPrice = trigger ?? stopLoss ?? takeProfit;
    return {
      type: stopPrice ? this.translate(trigger ? triggerTypes : spotExitTypes, type) : type,
      quoteOrderQty,
      quantity: quoteOrderQty === undefined ? this.amountField(market, amount) : undefined,
      price: isMarket ? undefined : this.priceField(market, price),
      stopPrice: this.asNumber(stopPrice),
      ...this.refuseUnreadParameters('createOrder', rest),
    };
  }

  private swapFields(draft: Draft, params: Dict): Dict {
    const { market, type, side, amount, price } = draft;
    const [workingType, afterPriceType] = this.handleTriggerPriceType(
      'createOrder',
      params,
      'workingType',
      watchedPrices,
    );
    const [trigger, stopLossPrice, takeProfitPrice, others] = this.handleTriggerPricesAndParams(
      market.symbol,
      afterPriceType,
    );
    // The trailing values are taken out only to keep them from `rest`; `trailingFields` reads them
    // again from `params`. `priceRate` stays in `rest`.
    const {
      trailingAmount,
      trailingPercent,
      trailingType,
      stopLoss,
      takeProfit,
      hedged,
      reduceOnly,
      ...rest
    } = others;
    const exitPrice = stopLossPrice ?? takeProfitPrice;
    const stopPrice = trigger ?? exitPrice;
    const exitTypes = stopLossPrice ? stopLossTypes : takeProfitTypes;
    // A stop loss or take profit price makes the order reducing even without the flag, which may
    // be a boolean or text.
    const isReducing = String(reduceOnly) === 'true' || exitPrice !== undefined;
    // A buy opens a long or reduces a short. So a hedged buy with `reduceOnly` gets `SHORT`, and
    // without it `LONG`.
    const [openedSide, reducedSide] = side === 'buy' ? ['LONG', 'SHORT'] : ['SHORT', 'LONG'];
    const hedgedSide = isReducing ? reducedSide : openedSide;
    const positionSide = params.positionSide ?? (hedged === true ? hedgedSide : 'BOTH');
    const heldSide = String(positionSide).toUpperCase();
    // This catches a side named by the caller, such as a reducing sell with `positionSide`
    // `SHORT`. `BOTH` passes, as it equals neither side.
    if (isReducing && heldSide === openedSide) {
      throw new InvalidOrder(
        `${this.id} createOrder() cannot reduce the ${openedSide} position by a ${side} order: it would open it`,
      );
    }
    // The price depends on the caller's type, not the translated one: `LIMIT` with a stop loss
    // becomes `STOP` and keeps its price. The trailing fields must follow `type` and `price`
    // because they replace both, and they are skipped when there is a stop price.
    return {
      type: stopPrice ? this.translate(trigger ? triggerTypes : exitTypes, type) : type,
      price: pricedSwapTypes.has(type) ? this.priceField(market, price) : undefined,
      stopPrice: this.asNumber(stopPrice),
      workingType,
      ...(this.isTrailing(params) && !stopPrice && this.trailingFields(type, params)),
      stopLoss: this.attachedExit(draft, 'stopLoss', stopLoss, stopLossTypes),
      takeProfit: this.attachedExit(draft, 'takeProfit', takeProfit, takeProfitTypes),
      positionSide,
      // In hedge mode the side of the position says that the order closes it.
      reduceOnly: heldSide === 'BOTH' ? exitPrice !== undefined || reduceOnly : undefined,
      quantity: market.inverse ? amount : this.amountField(market, amount),
      ...this.refuseUnreadParameters('createOrder', { cost: rest.quoteOrderQty, ...rest }),
    };
  }

  private isTrailing(params: Dict): boolean {
    return this.safeStringN(params, ['trailingAmount', 'trailingPercent', 'priceRate']) !== undefined;
  }

  /** The distance travels as the price, so a trailing order has no limit. A `priceRate` is a fraction already. */
  private trailingFields(type: string, params: Dict): Dict {
    const isOwnType = type.startsWith('TRAILING');
    if (type !== 'MARKET' && !isOwnType) {
      throw new NotSupported(
        `${this.id} createOrder() does not support trailing ${type.toLowerCase()} orders`,
      );
    }
    // With `MARKET` and a `trailingAmount` of 25 this gives `TRAILING_STOP_MARKET` and price 25. A
    // `trailingPercent` of 2 gives a `priceRate` of 0.02.
    return {
      type: this.safeString(params, 'trailingType', isOwnType ? type : 'TRAILING_STOP_MARKET'),
      price: this.asNumber(this.safeText(params, 'trailingAmount')),
      priceRate: this.asNumber(Precise.stringDiv(this.safeText(params, 'trailingPercent'), '100')),
    };
  }

  /** The JSON text of an exit that is given as its trigger price, or as a dictionary. It closes the whole order. */
  private attachedExit(
    { market, amount }: Draft,
    name: string,
    given: unknown,
    types: typeof stopLossTypes,
  ): Str {
    // Zero is not taken for a missing exit, so it goes on to the checks instead of being dropped
    // silently.
    if (!given && given !== 0) return undefined;
    const exit = this.isDictionary(given) ? given : { triggerPrice: given };
    const triggerPrice = this.safeString2(exit, 'triggerPrice', 'stopPrice');
    this.checkRequiredArgument('createOrder', triggerPrice, `${name}.triggerPrice`);
    // `priceType` is put before the spread, so a `triggerPriceType` in the exit wins. Without
    // either, the mark price is watched.
    const [workingType = 'MARK_PRICE'] = this.handleTriggerPriceType(
      'createOrder',
      { triggerPriceType: exit.priceType, ...exit },
      'workingType',
      watchedPrices,
    );
    const quantity = this.safeNumber2(exit, 'quantity', 'amount');
    // An exit may repeat the order's size but not differ from it: with an amount of 2, a quantity
    // of 2 passes and 1 throws.
    if (quantity !== undefined && quantity !== Number(amount)) {
      throw new NotSupported(`${this.id} createOrder() does not support a quantity of its own for ${name}`);
    }
    const price = this.priceField(market, exit.price);
    // The type is `LIMIT` unless given, but without a price it turns into `MARKET`. A stop loss
    // given as the bare number 95 thus becomes `STOP_MARKET`, and one with a price as well becomes
    // `STOP`.
    const type = this.safeStringUpper(exit, 'type', 'LIMIT');
    return this.json({
      stopPrice: this.priceField(market, triggerPrice),
      workingType,
      type: this.translate(types, type === 'LIMIT' && price === undefined ? 'MARKET' : type),
      price,
    });
  }

  private priceField(market: Market, price: Num | string): Num {
    return this.asNumber(this.priceToPrecision(market.symbol, price));
  }

  private amountField(market: Market, amount: Num | string): Num {
    return this.asNumber(this.amountToPrecision(market.symbol, amount));
  }

  /** In batches and attached exits, which are JSON, the exchange wants numbers. */
  private asNumber(text: Str): Num {
    // Undefined is passed on, so that an optional field stays absent.
    return text === undefined ? undefined : this.parseToNumeric(text);
  }
}
