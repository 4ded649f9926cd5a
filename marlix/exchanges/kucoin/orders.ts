/*
 * Turns the common order arguments into requests for three KuCoin interfaces: spot, contracts and
 * the unified account. createOrder picks the interface, a create...Order method picks the endpoint
 * and sends, and a create...Request method builds the body without sending, so the batch methods
 * can use it too. Along the way each step takes the parameters it understands out of params. What
 * remains goes through refuseUnreadParameters and is spread last into the body, where it can
 * replace computed fields. Markets must be loaded before a request is built, since symbols, steps
 * and market kinds are looked up there.
 */
import {
  ArgumentsRequired,
  BadRequest,
  ExchangeError,
  InvalidOrder,
  NotSupported,
} from '../../base/errors.ts';
import { TRUNCATE } from '../../base/precision.ts';
import type { Dict, Num, Order, OrderRequest, OrderSide, OrderType, Str } from '../../base/records.ts';
import { placements, spotOrderKind } from './orderEndpoints.ts';
import { KucoinOrderQueries } from './orderQueries.ts';

/**
 * The keys are the words accepted in triggerPriceType and its relatives, the values those that go
 * to the exchange. priceTypeOf falls back on "mark", so that key must stay.
 */
const priceTypes = { mark: 'MP', last: 'TP', index: 'IP' };
/**
 * Parameters that the spot builder has already turned into stop and stopPrice. They are dropped
 * afterwards, or they would reach the body a second time under their raw names.
 */
const triggerKeys = ['triggerPrice', 'stopPrice', 'stopLossPrice', 'takeProfitPrice'];
/**
 * The contract builder drops these once contractTrigger has read them. A trigger parameter added
 * there belongs here too, or it ends up among the unread ones.
 */
const contractTriggerKeys = [
  ...triggerKeys,
  'triggerDirection',
  'triggerPriceType',
  'stopLoss',
  'takeProfit',
];
/**
 * The unified account also takes a price type for each kind of stop, which utaTrigger hands to
 * priceTypeOf as the key to try first.
 */
const utaTriggerKeys = [...contractTriggerKeys, 'stopPriceType', 'stopLossPriceType', 'takeProfitPriceType'];

/** In hedge mode an order names the position that it opens or, if it may only reduce, closes. */
const positionSideOf = (side: OrderSide, isReduceOnly: boolean): string =>
  (side === 'buy') === isReduceOnly ? 'SHORT' : 'LONG';

/** Places and changes orders. */
export class KucoinOrders extends KucoinOrderQueries {
  /**
   * The unified account is tested before the market kind, because its one endpoint serves spot and
   * contracts alike. Only when it is not in use does the kind of market decide.
   */
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const [isUta, query] = await this.handleUtaAndParams('createOrder', params, market.type);
    if (isUta) return this.createUtaOrder(symbol, type, side, amount, price, query);
    if (market.spot) return this.createSpotOrder(symbol, type, side, amount, price, query);
    if (market.contract) return this.createContractOrder(symbol, type, side, amount, price, query);
    throw new NotSupported(`${this.id} createOrder() does not support market ${market.type}`);
  }

  /** Trigger, stop-loss and take-profit price; an order has one of them at most. */
  handleTriggerPrices(params: Dict): [Str, Str, Str] {
    // stopPrice is a second name for triggerPrice. Both fill the same slot, so giving the two
    // together does not count as a conflict below.
    const triggerPrice = this.safeString2(params, 'triggerPrice', 'stopPrice');
    const stopLossPrice = this.safeString(params, 'stopLossPrice');
    const takeProfitPrice = this.safeString(params, 'takeProfitPrice');
    // Empty values are not counted, only prices that are really there. A stopLossPrice of 90 with
    // a takeProfitPrice of 110 makes two and throws.
    if ([triggerPrice, stopLossPrice, takeProfitPrice].filter(Boolean).length > 1) {
      throw new ExchangeError(
        `${this.id} createOrder() - you should use either triggerPrice or stopLossPrice or takeProfitPrice`,
      );
    }
    return [triggerPrice, stopLossPrice, takeProfitPrice];
  }

  /** A quote amount at the step in which the market takes it. */
  marketOrderAmountToPrecision(symbol: string, cost: string | number): string {
    // The step comes from the raw market record, since amounts in the quote currency have a step
    // apart from the base amount's. Without one the cost goes out as it was given.
    const { info } = this.market(symbol);
    const step = this.safeString2(info, 'quoteIncrement', 'quoteOrderStep');
    if (step === undefined) return this.numberToString(cost);
    // Cutting instead of rounding keeps the order from spending more than was asked. With a step
    // of 0.01, a cost of 10.567 becomes 10.56.
    const text = this.decimalToPrecision(cost, TRUNCATE, step, this.precisionMode, this.paddingMode);
    // A cost below one step is cut to zero, as 0.004 is with a step of 0.01, and ends in the error
    // below instead of an order for nothing.
    if (Number(text) !== 0) return text;
    throw new InvalidOrder(
      `${this.id} amount of ${symbol} must be greater than minimum amount precision of ${step}`,
    );
  }

  override async createMarketOrderWithCost(symbol: string, side: OrderSide, cost: number, params: Dict = {}) {
    // The cost also fills the amount argument, but the builders look at params.cost first and then
    // leave the amount alone. It is spread last so that it wins over a cost already in params.
    return this.createOrder(symbol, 'market', side, cost, undefined, { ...params, cost });
  }

  override async createMarketBuyOrderWithCost(symbol: string, cost: number, params: Dict = {}) {
    return this.createMarketOrderWithCost(symbol, 'buy', cost, params);
  }

  override async createMarketSellOrderWithCost(symbol: string, cost: number, params: Dict = {}) {
    return this.createMarketOrderWithCost(symbol, 'sell', cost, params);
  }

  /**
   * Reads the flags that choose the endpoint, has the body built by createSpotOrderRequest, sends
   * it and parses the answer. The flags decide where the order goes, the builder what it says.
   */
  async createSpotOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Promise<Order> {
    await this.loadMarkets();
    // test and sync are taken out here because they only choose the endpoint and must not reach
    // the body.
    const [isTest, afterTest] = this.handleParamBool(params, 'test', false);
    const [isSync, query] = this.handleOptionAndParams(afterTest, 'createOrder', 'sync', false);
    // The shortened params of this call and the next are left aside on purpose:
    // createSpotOrderRequest gets the full query, drops hf and reads the margin mode again for
    // fields of its own.
    const [isHf] = this.handleHfAndParams(query);
    const [marginMode] = this.handleMarginModeAndParams('createOrder', query);
    // A caller may ask for margin through the common marginMode or through the exchange's own
    // tradeType.
    const isMargin = marginMode !== undefined || query.tradeType === 'MARGIN_TRADE';
    // This also throws on conflicting trigger prices before anything is built or sent.
    const isStop = this.handleTriggerPrices(query).some(Boolean);
    const request = this.createSpotOrderRequest(symbol, type, side, amount, price, query);
    let response: Dict;
    // Test orders look only at margin and hf. Whether the order is a stop or synchronous makes no
    // difference to the test endpoint.
    if (isTest && isMargin) {
      response = await this.privatePostHfMarginOrderTest(request);
    } else if (isTest) {
      response = isHf
        ? await this.privatePostHfOrdersTest(request)
        : await this.privatePostOrdersTest(request);
    } else {
      // spotOrderKind reduces the four flags to one kind, and placements gives the name of the
      // endpoint method for it.
      response = await this[placements[spotOrderKind({ isStop, isMargin, isSync, isHf })]](request);
    }
    const order = this.parseOrder(response.data, this.market(symbol));
    // An id is demanded only of real orders; a test order is returned as parsed.
    return isTest ? order : this.requireOrderId(order);
  }

  /**
   * Builds the body of one spot order without sending it. createSpotOrder and createSpotOrders
   * share it, so a change here reaches single orders and batches alike.
   */
  createSpotOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    // A new id is made only if neither name was given, so a caller who repeats an order with the
    // same id keeps that id.
    const [clientOid = this.uuid(), afterId] = this.handleParamString2(params, 'clientOid', 'clientOrderId');
    const [marginMode, afterMode] = this.handleMarginModeAndParams('createOrder', this.omit(afterId, 'hf'));
    const request: Dict = { clientOid, side, symbol: this.marketId(symbol), type };
    const isMarket = type === 'market';
    // Cost is read for market orders alone. On other types it stays in the params and is treated
    // as unread at the end.
    const cost = isMarket ? this.safeString2(afterMode, 'cost', 'funds') : undefined;
    // The body holds either funds, in the quote currency, or size, in the base currency. With a
    // cost given, the amount is ignored.
    if (cost !== undefined) request.funds = this.marketOrderAmountToPrecision(symbol, cost);
    else request.size = this.amountToPrecision(symbol, amount);
    if (!isMarket) {
      // A price inside params satisfies this check as well as the argument does.
      this.checkRequiredArgument('createOrder', price ?? params.price, 'price');
      request.price = this.priceToPrecision(symbol, price);
    }

    const [triggerPrice, stopLossPrice, takeProfitPrice] = this.handleTriggerPrices(afterMode);
    const stopPrice = triggerPrice ?? stopLossPrice ?? takeProfitPrice;
    // A buy at a plain trigger price may wait for a rise or for a fall, so its direction must be
    // told. The other orders may leave it out.
    const mustTellWay = side === 'buy' && triggerPrice !== undefined;
    const [direction, afterDirection] = this.handleTriggerDirectionAndParams(afterMode, 'stop', !mustTellWay);
    if (stopPrice !== undefined) {
      // All three kinds of trigger share the one field stopPrice; the field stop tells which way
      // the price has to move.
      request.stopPrice = this.priceToPrecision(symbol, stopPrice);
      // "entry" waits for a rise, "loss" for a fall.
      if (stopLossPrice) request.stop = side === 'buy' ? 'entry' : 'loss';
      // The reverse of a stop-loss. A sell with a takeProfitPrice closes a long position at a
      // gain, so it waits for a rise and becomes "entry"; a buy closes a short and waits for a
      // fall.
      if (takeProfitPrice) request.stop = side === 'buy' ? 'loss' : 'entry';
      // For a plain trigger the caller's direction counts, not the side. If none came, which is
      // possible on a sell, nothing is set here.
      if (triggerPrice && direction) request.stop = direction === 'ascending' ? 'entry' : 'loss';
      if (marginMode === 'isolated') {
        throw new BadRequest(`${this.id} createOrder does not support isolated margin for stop orders`);
      }
      // Only stop orders name cross margin in the body. For other orders createSpotOrder has
      // already used the margin mode to choose the endpoint.
      if (marginMode === 'cross') request.tradeType = 'MARGIN_TRADE';
    } else if (marginMode === 'isolated') {
      request.isIsolated = true;
    }

    // Post-only is worked out from the params left after the direction was read, so that neither
    // is passed on twice.
    const [isPostOnly, query] = this.handlePostOnly(isMarket, false, afterDirection);
    if (isPostOnly) request.postOnly = true;
    // cost is dropped only where it was used, on market orders. Elsewhere it has to remain, so
    // that refuseUnreadParameters sees it.
    const rest = this.omit(query, triggerKeys, 'funds', isMarket ? 'cost' : []);
    // timeInForce is named here because the spot endpoints take it as it is; the check lets it
    // through.
    return { ...request, ...this.refuseUnreadParameters('createOrder', rest, 'timeInForce') };
  }

  /**
   * Sends one contract order. Orders with an attached stopLoss or takeProfit have their own
   * endpoint, while a test goes to the test endpoint whether stops are attached or not.
   */
  async createContractOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Promise<Order> {
    await this.loadMarkets();
    const [isTest, query] = this.handleParamBool(params, 'test', false);
    // This looks only for the attached objects. A stopLossPrice or takeProfitPrice makes the order
    // itself a trigger, and that goes to the usual endpoint.
    const hasAttached = query.stopLoss !== undefined || query.takeProfit !== undefined;
    const request = this.createContractOrderRequest(symbol, type, side, amount, price, query);
    const { data } = isTest
      ? await this.futuresPrivatePostOrdersTest(request)
      : hasAttached
        ? await this.futuresPrivatePostStOrders(request)
        : await this.futuresPrivatePostOrders(request);
    const order = this.parseOrder(data, this.market(symbol));
    return isTest ? order : this.requireOrderId(order);
  }

  /**
   * Builds the body of one contract order, also for createContractOrders. Checks come first, then
   * the trigger fields, then the size, so a refused order throws before anything is sent.
   */
  createContractOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const [clientOid = this.uuid(), afterId] = this.handleParamString2(params, 'clientOid', 'clientOrderId');
    const isLimit = type.toUpperCase() === 'LIMIT';
    if (isLimit && price === undefined) {
      throw new ArgumentsRequired(`${this.id} createOrder() requires a price argument for limit orders`);
    }
    const [isPostOnly, afterPostOnly] = this.handlePostOnly(type === 'market', false, afterId);
    // Any given value of hidden is refused beside post-only, even false, because the test is for
    // undefined.
    if (isPostOnly && afterPostOnly.hidden !== undefined) {
      throw new BadRequest(
        `${this.id} createOrder() does not support the postOnly parameter together with a hidden parameter`,
      );
    }
    // An iceberg order shows part of its size, so the visible part must be stated.
    if (afterPostOnly.iceberg && afterPostOnly.visibleSize === undefined) {
      throw new ArgumentsRequired(
        `${this.id} createOrder() requires a visibleSize parameter for iceberg orders`,
      );
    }
    // The trigger is read while its parameters are still in place; they are removed only when the
    // final body is put together.
    const trigger = this.contractTrigger(symbol, side, afterPostOnly);
    // These five are taken out because each is converted before it is sent. What is left in rest
    // travels under its own name.
    const { marginMode, cost, hedged, reduceOnly, timeInForce, ...rest } = afterPostOnly;
    // Contracts know IOC alone beside the usual GTC, and a market order is immediate anyway.
    if (timeInForce?.toUpperCase() !== 'IOC') this.refuseUnreadParameters('createOrder', { timeInForce });
    // Stop-loss and take-profit orders come back from contractTrigger as reduce-only even if the
    // caller did not say so. In hedge mode this decides the position: a sell with a stopLossPrice
    // closes LONG, while a plain sell opens SHORT.
    const isReduceOnly = Boolean(reduceOnly || trigger.reduceOnly);
    // reduceOnly stands after the trigger fields so that it joins the caller's wish with the
    // trigger's. The leverage of 1 is a default that the caller's own can replace, as the rest is
    // spread later.
    const request = {
      clientOid,
      side,
      symbol: this.marketId(symbol),
      type,
      leverage: 1,
      marginMode: marginMode?.toUpperCase(),
      ...this.contractSize(symbol, amount, cost),
      ...trigger,
      reduceOnly: isReduceOnly || undefined,
      price: isLimit ? this.priceToPrecision(symbol, price) : undefined,
      timeInForce: isLimit ? timeInForce?.toUpperCase() : undefined,
      postOnly: isPostOnly || undefined,
      positionSide: hedged ? positionSideOf(side, isReduceOnly) : undefined,
    };
    return {
      ...request,
      ...this.refuseUnreadParameters('createOrder', this.omit(rest, contractTriggerKeys)),
    };
  }

  /**
   * Gives the one field that sizes a contract order: valueQty for a cost, otherwise size in whole
   * lots. A cost wins over an amount.
   */
  private contractSize(symbol: string, amount: Num, cost?: number): Dict {
    // Inverse contracts are counted in lots alone.
    if (this.market(symbol).inverse) this.refuseUnreadParameters('createOrder', { cost });
    if (cost !== undefined) return { valueQty: this.costToPrecision(symbol, cost) };
    // An amount of 0.5 is refused here, since the conversion to a whole number below would leave
    // no lot at all.
    if (amount !== undefined && amount < 1) {
      throw new InvalidOrder(`${this.id} createOrder() minimum contract order amount is 1`);
    }
    return { size: this.parseToInt(this.amountToPrecision(symbol, amount!)) };
  }

  /** Attached stops have no limit price, and no place on an order that waits itself. */
  private checkAttachedStops({ stopLoss, takeProfit, ...params }: Dict): void {
    // Without attached stops there is nothing to check, and triggers on the order itself stay
    // allowed.
    if (!stopLoss && !takeProfit) return;
    const { triggerPrice, stopPrice, stopLossPrice, takeProfitPrice } = params;
    this.refuseUnreadParameters('createOrder', { triggerPrice, stopPrice, stopLossPrice, takeProfitPrice });
    // A stop that is absent passes. One that is present needs a price under triggerPrice or its
    // second name, and these names must match the ones that contractTrigger and utaTrigger read.
    const isPriced = (stop: unknown, key: string) => !stop || this.safeString2(stop, 'triggerPrice', key);
    if (!isPriced(stopLoss, 'stopPrice') || !isPriced(takeProfit, 'takeProfitPrice')) {
      throw new ArgumentsRequired(`${this.id} createOrder() requires a triggerPrice for attached stops`);
    }
    if ((stopLoss?.price ?? takeProfit?.price) === undefined) return;
    throw new NotSupported(`${this.id} createOrder() attached stops close at the market, not at a price`);
  }

  /**
   * Turns the trigger parameters into the contract fields, or into an empty object if there are
   * none. The check comes first, so from there on an order either waits for a trigger or carries
   * attached stops, not both.
   */
  private contractTrigger(symbol: string, side: OrderSide, params: Dict): Dict {
    this.checkAttachedStops(params);
    const [triggerPrice, stopLossPrice, takeProfitPrice] = this.handleTriggerPrices(params);
    const stopPriceType = this.priceTypeOf(params);
    if (triggerPrice) {
      const [direction] = this.handleTriggerDirectionAndParams(params, undefined, true);
      // With no direction told, the side decides: a buy waits for a rise and a sell for a fall.
      const isRise = direction === undefined ? side === 'buy' : direction === 'ascending';
      return {
        stop: isRise ? 'up' : 'down',
        stopPrice: this.priceToPrecision(symbol, triggerPrice),
        stopPriceType,
      };
    }
    // Attached stops travel as two prices beside the main order, which is not held back by them.
    const { stopLoss, takeProfit } = params;
    if (stopLoss || takeProfit) {
      const stopLossTrigger = this.safeNumber2(stopLoss, 'triggerPrice', 'stopPrice');
      const takeProfitTrigger = this.safeNumber2(takeProfit, 'triggerPrice', 'takeProfitPrice');
      // There is one price type for both stops, so if the two differ, that of the take-profit is
      // used.
      return {
        triggerStopDownPrice: this.priceToPrecision(symbol, stopLossTrigger),
        triggerStopUpPrice: this.priceToPrecision(symbol, takeProfitTrigger),
        stopPriceType: this.priceTypeOf(takeProfit ?? stopLoss),
      };
    }
    if (!stopLossPrice && !takeProfitPrice) return {};
    // A buy closes a short, whose loss comes with a rise, so its stop-loss is "up" and its
    // take-profit "down". For a sell the two are reversed: stopLossPrice gives false === true,
    // which is "down".
    return {
      stop: (side === 'buy') === Boolean(stopLossPrice) ? 'up' : 'down',
      stopPrice: this.priceToPrecision(symbol, stopLossPrice ?? takeProfitPrice),
      reduceOnly: true,
      stopPriceType,
    };
  }

  /** Which price a trigger watches, in the exchange's words. */
  private priceTypeOf(params: Dict, ...keys: string[]): string {
    // The keys passed in are tried before triggerPriceType, so a type meant for one kind of stop
    // wins over the general one.
    const type = this.safeStringN(params, [...keys, 'triggerPriceType'], 'mark');
    return this.translate(priceTypes, type);
  }

  /**
   * Places a spot or contract order through the single endpoint of the unified account. The
   * account mode and the trade type travel in the body instead of choosing an endpoint.
   */
  async createUtaOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Promise<Order> {
    await this.loadMarkets();
    const request = this.createUtaOrderRequest(symbol, type, side, amount, price, params);
    const { data } = await this.utaPrivatePostAccountModeOrderPlace(request);
    return this.requireOrderId(this.parseOrder(data, this.market(symbol)));
  }

  /**
   * Builds the unified body for either kind of market. Each helper returns its fields with the
   * params it did not use, so the chain of names from afterTerms to afterPostOnly has to keep its
   * order.
   */
  createUtaOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const market = this.market(symbol);
    const isMarket = type.toLowerCase() === 'market';
    if (!isMarket) this.checkRequiredArgument('createOrder', price ?? params.price, 'price');
    const [marginMode] = this.handleMarginModeAndParams('createOrder', params);
    const { accountMode, tradeType, ...afterTerms } = this.utaTerms(market.contract, params, 'createOrder');
    const [clientOid = this.uuid(), afterId] = this.handleParamString2(
      afterTerms,
      'clientOid',
      'clientOrderId',
    );
    // The size comes as a pair of number and unit, because here a size may be counted in base
    // currency, quote currency or a contract unit.
    const [size, afterSize] = this.utaSize(symbol, isMarket, amount, afterId);
    const [isPostOnly, afterPostOnly] = this.handlePostOnly(isMarket, false, afterSize);
    const trigger = this.utaTrigger(symbol, side, afterPostOnly);
    // timeInForce is left out because handleTimeInForce reads it below from afterPostOnly, where
    // it is still present. hedged is taken out because it only helps to find positionSide.
    const { hedged, ...unread } = this.omit(afterPostOnly, utaTriggerKeys, 'timeInForce');
    // reduceOnly is let through: it is a field of the exchange too, and the position side below
    // depends on it.
    const query = this.refuseUnreadParameters('createOrder', unread, 'reduceOnly');
    const request = {
      accountMode,
      tradeType,
      clientOid,
      symbol: market.id,
      side: side.toUpperCase(),
      orderType: type.toUpperCase(),
      ...size,
      price: isMarket ? undefined : this.priceToPrecision(symbol, price),
      timeInForce: this.handleTimeInForce(afterPostOnly),
      postOnly: isPostOnly || undefined,
      ...trigger,
    };
    // Margin mode, leverage and position side are sent only for contracts in the classic account
    // mode. Other orders are complete at this point.
    if (!market.contract || accountMode !== 'classic') return { ...request, ...query };
    // The original params are asked here because the trigger keys are gone from query. A hedged
    // buy with a takeProfitPrice therefore names SHORT, the position that it closes.
    const isReduceOnly = Boolean(query.reduceOnly || this.closesPosition(params));
    return {
      ...request,
      marginMode: marginMode?.toUpperCase(),
      leverage: marginMode === 'isolated' ? 1 : undefined,
      positionSide: hedged ? positionSideOf(side, isReduceOnly) : undefined,
      ...query,
    };
  }

  /** Stop-loss and take-profit orders close a position, whether they say so or not. */
  private closesPosition(params: Dict): boolean {
    return params.stopLossPrice !== undefined || params.takeProfitPrice !== undefined;
  }

  /**
   * Returns the size fields and the params left over. Only a spot market order can be sized by
   * cost; on other orders a cost throws instead of being dropped.
   */
  private utaSize(symbol: string, isMarket: boolean, amount: Num, params: Dict): [Dict, Dict] {
    const { spot } = this.market(symbol);
    const [cost, afterCost] = this.handleParamString(params, 'cost');
    if (cost !== undefined) {
      if (!spot || !isMarket) {
        throw new NotSupported(`${this.id} createOrder() with cost is supported for spot market orders only`);
      }
      const size = this.marketOrderAmountToPrecision(symbol, cost);
      return [{ sizeUnit: 'QUOTECCY', size }, afterCost];
    }
    const size = this.amountToPrecision(symbol, amount);
    if (spot) return [{ sizeUnit: 'BASECCY', size }, afterCost];
    // Contracts are counted in UNIT unless the parameter or the option sizeUnit says otherwise.
    const [sizeUnit, query] = this.handleOptionAndParams(afterCost, 'createOrder', 'sizeUnit', 'UNIT');
    return [{ sizeUnit, size }, query];
  }

  /**
   * Does the work of contractTrigger for the unified account, with other field names. It serves
   * spot too, where a trigger on the order itself is allowed but attached stops are not.
   */
  private utaTrigger(symbol: string, side: OrderSide, params: Dict): Dict {
    const { contract } = this.market(symbol);
    this.checkAttachedStops(params);
    const [triggerPrice, stopLossPrice, takeProfitPrice] = this.handleTriggerPrices(params);
    const price = triggerPrice ?? stopLossPrice ?? takeProfitPrice;
    const { stopLoss, takeProfit } = params;
    if (price !== undefined) {
      const ownKey = stopLossPrice ? 'stopLossPriceType' : 'takeProfitPriceType';
      // A plain trigger follows the stated direction and takes nothing from the side. The other
      // two follow from the side: a sell with a stopLossPrice waits for a fall, so DOWN.
      const isRise = triggerPrice
        ? this.handleTriggerDirectionAndParams(params)[0] === 'ascending'
        : (side === 'buy') === Boolean(stopLossPrice);
      // Spot orders have no position to reduce and no mark or index price to watch, so both fields
      // stay undefined there.
      return {
        triggerDirection: isRise ? 'UP' : 'DOWN',
        triggerPrice: this.priceToPrecision(symbol, price),
        triggerPriceType: contract ? this.priceTypeOf(params, ownKey) : undefined,
        reduceOnly: (contract && this.closesPosition(params)) || undefined,
      };
    }
    if (!stopLoss && !takeProfit) return {};
    if (!contract) {
      throw new NotSupported(
        `${this.id} createOrder() stopLoss and takeProfit parameters are only supported for contract orders`,
      );
    }
    const slTriggerPrice = this.safeNumber2(stopLoss, 'triggerPrice', 'stopPrice');
    const tpTriggerPrice = this.safeNumber2(takeProfit, 'triggerPrice', 'takeProfitPrice');
    // Unlike in contractTrigger, each stop keeps its own price type, and a missing stop gets none.
    return {
      slTriggerPrice: this.priceToPrecision(symbol, slTriggerPrice),
      slTriggerPriceType: stopLoss && this.priceTypeOf(stopLoss),
      tpTriggerPrice: this.priceToPrecision(symbol, tpTriggerPrice),
      tpTriggerPriceType: takeProfit && this.priceTypeOf(takeProfit),
    };
  }

  /**
   * A batch goes to one endpoint, so its markets must be of one kind. An empty list passes the
   * first test, as every() is true for it, and goes on to createSpotOrders.
   */
  override async createOrders(orders: OrderRequest[], params: Dict = {}) {
    await this.loadMarkets();
    const markets = orders.map(({ symbol }) => this.market(symbol));
    if (markets.every(({ spot }) => spot)) return this.createSpotOrders(orders, params);
    if (markets.every(({ contract }) => contract)) return this.createContractOrders(orders, params);
    // Both kinds are supported but mixed here, which is the caller's mistake. The error after it
    // is for markets that are neither.
    if (markets.every(({ spot, contract }) => spot || contract)) {
      throw new BadRequest(`${this.id} createOrders() requires all orders to be either spot or contract`);
    }
    throw new NotSupported(`${this.id} createOrders() does not support the markets of the orders provided`);
  }

  /**
   * Sends limit orders of one market in a single request. The symbol stands once beside the list,
   * so marketOfBatch has to settle it before the list is built.
   */
  override async createSpotOrders(orders: OrderRequest[], params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOfBatch('createOrders', orders);
    const given = this.refuseUnreadParameters('createOrders', params);
    await this.loadMigrationStatus();
    const [isHf, afterHf] = this.handleHfAndParams(given);
    const [isSync, query] = this.handleOptionAndParams(afterHf, 'createOrders', 'sync', false);
    // Each order is built from its own params, while hf and sync hold for the whole batch. One
    // refused order throws inside the map, so none of the batch is sent.
    const orderList = orders.map(({ symbol, type, side, amount, price, params: own }) => {
      if (type !== 'limit') throw new BadRequest(`${this.id} createOrders() only supports limit orders`);
      const order = this.createSpotOrderRequest(symbol, type, side, amount, price, own);
      const [marginMode] = this.handleMarginModeAndParams('createOrder', own);
      // In such a batch the order would be placed at once, and with the account's own money.
      if (marginMode !== undefined || (order.stopPrice !== undefined && (isHf || isSync))) {
        throw new NotSupported(
          `${this.id} createOrders() supports no margin orders and, on high-frequency accounts, no trigger orders`,
        );
      }
      return order;
    });
    const request = { symbol: market.id, orderList, ...query };
    // A synchronous batch has only the high-frequency endpoint, so sync is tested before hf.
    const response = isSync
      ? await this.privatePostHfOrdersMultiSync(request)
      : isHf
        ? await this.privatePostHfOrdersMulti(request)
        : await this.privatePostOrdersMulti(request);
    return this.requireOrderIds(this.parseOrders(this.rowsOf(response), market));
  }

  /**
   * The body is the bare list of orders, with no place for parameters of the batch. They are
   * therefore only checked, and options belong in the params of each order.
   */
  override async createContractOrders(orders: OrderRequest[], params: Dict = {}) {
    await this.loadMarkets();
    this.refuseUnreadParameters('createOrders', params);
    const requests = orders.map(({ symbol, type, side, amount, price, params: own = {} }) => {
      // Orders with stops have an endpoint of their own, one by one.
      this.refuseUnreadParameters('createOrders', { stopLoss: own.stopLoss, takeProfit: own.takeProfit });
      return this.createContractOrderRequest(symbol, type, side, amount, price, own);
    });
    const response = await this.futuresPrivatePostOrdersMulti(requests);
    // No market is passed to the parser, because the orders of this batch may have different
    // symbols.
    return this.requireOrderIds(this.parseOrders(this.rowsOf(response)));
  }

  /** Only high-frequency spot orders can be changed. */
  override async editOrder(
    id: string,
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount?: Num,
    price?: Num,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const market = this.market(symbol);
    if (market.contract) throw new NotSupported(`${this.id} editOrder() supports spot orders only`);
    const refusal = 'editOrder() requires an id argument or clientOrderId parameter';
    // The order is named by its id or by the caller's own id. The reference holds the matching
    // field, and the remaining params come back apart from it.
    const [reference, others] = this.orderReference(id, params, refusal);
    const query = this.refuseUnreadParameters('editOrder', others);
    const request = {
      symbol: market.id,
      ...reference,
      newSize: this.amountToPrecision(symbol, amount),
      newPrice: this.priceToPrecision(symbol, price),
    };
    const { data } = await this.privatePostHfOrdersAlter({ ...request, ...query });
    // The id is read from the answer to the change, not copied from the argument.
    return this.requireOrderId(this.parseOrder(data, market), 'editOrder');
  }
}
