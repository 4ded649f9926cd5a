import { BadRequest, InvalidOrder, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Market, Num, OrderSide, OrderType, Str } from '../../base/records.ts';
import { givenParameters } from '../../base/givenParameters.ts';
import { OkxBalance } from './balance.ts';

/** The two stops that an order may have: our names for them, and how the exchange's fields begin. */
const legs = [
  { name: 'stopLoss', words: 'stop loss', prefix: 'sl', newPrefix: 'newSl' },
  { name: 'takeProfit', words: 'take profit', prefix: 'tp', newPrefix: 'newTp' },
] as const;
type Leg = (typeof legs)[number];

/** What the parts of a request go by. */
interface Terms {
  market: Market;
  type: OrderType;
  side: OrderSide;
  amount: Num;
  /** As it was given. At the market it only tells what a purchase costs. */
  price: Num;
  atMarket: boolean;
}

/** The same once the exchange's own type is known. */
interface TypedTerms extends Terms {
  ordType: string;
  isAlgo: boolean;
  /** It closes at a loss or at a profit. */
  isExit: boolean;
  isOnMargin: boolean;
}

/** The fields of a part of a request, and the parameters that it has not read. */
type Part = [fields: Dict, params: Dict];

/** What the exchange writes for the price of an order at the market. */
const AT_MARKET = '-1';

/** They say on whose money an order trades, which no edit changes. */
export const modeParameters = ['marginMode', 'tdMode', 'margin'];

/** Builds the requests of orders apart from sending them: they also travel over the streaming connection. */
export class OkxOrderRequests extends OkxBalance {
  /** "Algo" orders wait apart from the order book and have ids and endpoints of their own. */
  protected isAlgoType(type: Str): boolean {
    return type !== undefined && this.safeBool(this.options.algoOrderTypes, type, false);
  }

  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    given: Dict = {},
  ): Dict {
    const params = givenParameters(given);
    const market = this.market(symbol);
    const atMarket = type === 'market' || type === 'optimal_limit_ioc';
    const order = { market, type, side, amount, price, atMarket };
    const [kind, afterKind] = this.handleKind(order, params);
    const { ordType } = kind;
    const isExit = ordType === 'conditional' || ordType === 'oco';
    const isAlgo = this.isAlgoType(ordType);
    const isOnMargin = this.isOnMargin(params);
    const isWaitingPurchase = market.spot && isOnMargin && isAlgo && side === 'buy';
    if (isAlgo) this.refuseDeadline('createOrder', params);
    const terms = {
      ...order,
      // An exit may close a fraction of the position instead.
      amount: isExit && params.closeFraction !== undefined ? undefined : amount,
      // A price in the exchange's own words is the one that goes out.
      atMarket: isWaitingPurchase ? this.isCostLater({ ...kind, ...afterKind }) : atMarket,
      ordType,
      isAlgo,
      isExit,
      isOnMargin,
    };
    const [size, afterSize] = this.handleSize(terms, afterKind);
    const [mode, afterMode] = this.handleTradeMode(terms, afterSize);
    const [stops, afterStops] = this.handleAttachedStops(terms, afterMode);
    const [name, rest] = this.handleClientId(terms, afterStops);
    const query = this.refuseUnreadParameters('createOrder', rest, 'reduceOnly');
    return { instId: market.id, side, ...kind, ...size, ...mode, ...stops, ...name, ...query };
  }

  /** The exchange has one type for an order, which its terms choose. */
  private handleKind(order: Terms, params: Dict): Part {
    const { market, type, price, atMarket } = order;
    const [plainType, rest] = this.handlePlainType(order, params);
    const limitPrice = atMarket ? undefined : this.numberToString(price);
    const px = this.priceToPrecision(market.symbol, limitPrice);
    const [fields, query] = this.handleTrailing(order, rest) ??
      this.handleTrigger(order, atMarket ? AT_MARKET : limitPrice, rest) ??
      this.handleExit(order, limitPrice, rest) ?? [{ ordType: plainType, px }, rest];
    if (this.isAlgoType(fields.ordType)) {
      this.checkTriggerTerms(plainType === 'post_only', plainType.toUpperCase());
    } else if (type === 'limit') {
      // Options may name their price in dollars or as a volatility.
      const anyPrice = limitPrice ?? params.px ?? params.pxUsd ?? params.pxVol;
      this.checkRequiredArgument('createOrder', anyPrice, 'price');
    }
    if (!this.isSameOrder(type, fields.ordType, limitPrice)) {
      throw new NotSupported(`${this.id} createOrder() cannot place a ${type} order as ${fields.ordType}`);
    }
    return [fields, this.omit(query, 'triggerPriceType', 'slOrdPx', 'tpOrdPx')];
  }

  /** Whether the exchange's type keeps what the caller's type means. Only the exchange's own types must be the same. */
  private isSameOrder(type: OrderType, ordType: string, limitPrice: Str): boolean {
    // A trailing order goes at the market.
    if (type === 'limit') return ordType !== 'move_order_stop' || limitPrice === undefined;
    if (type === 'market' || type === 'optimal_limit_ioc')
      return ordType !== 'fok' && ordType !== 'post_only';
    const exits = ['conditional', 'oco'];
    return type === ordType || (exits.includes(type) && exits.includes(ordType));
  }

  /** The type of an order that does not wait, which also says how long it lasts. */
  private handlePlainType({ market, type }: Terms, params: Dict): [ordType: string, params: Dict] {
    const timeInForce = this.safeStringUpper(params, 'timeInForce');
    if (!['IOC', 'FOK', 'PO'].includes(timeInForce!))
      this.refuseUnreadParameters('createOrder', { timeInForce });
    const isMarket = type === 'market';
    const isPostOnly = this.isPostOnly(isMarket, type === 'post_only', params);
    const rest = this.omit(params, 'postOnly', 'post_only', 'timeInForce');
    if (isPostOnly) return ['post_only', rest];
    const isImmediate = timeInForce === 'IOC' || type === 'ioc';
    if ((isMarket && isImmediate) || type === 'optimal_limit_ioc') {
      return [market.contract ? 'optimal_limit_ioc' : 'market', rest];
    }
    if (isImmediate) return ['ioc', rest];
    return [timeInForce === 'FOK' ? 'fok' : type, rest];
  }

  /** An order that follows the price at a distance, perhaps only from a certain price on. */
  private handleTrailing({ market, type }: Terms, params: Dict): Part | undefined {
    const percent = this.textOf(params, 'trailingPercent');
    const distance = this.textOf(params, 'trailingPrice', 'trailingAmount');
    const own = this.textOf(params, 'callbackRatio', 'callbackSpread');
    if (type !== 'move_order_stop' && (percent ?? distance ?? own) === undefined) return undefined;
    this.refuseSeveralTriggers('createOrder', { trailingPercent: percent, trailingAmount: distance });
    const fields = {
      ordType: 'move_order_stop',
      callbackRatio: Precise.stringDiv(percent, '100'),
      callbackSpread: distance,
      activePx: this.priceToPrecision(market.symbol, this.textOf(params, 'trailingTriggerPrice')),
    };
    const names = ['trailingPercent', 'trailingPrice', 'trailingAmount', 'trailingTriggerPrice'];
    return [fields, this.omit(params, names)];
  }

  private handleTrigger({ market, type }: Terms, price: Str, params: Dict): Part | undefined {
    const triggerPrice = this.textOf(params, 'triggerPrice', 'stopPrice', 'triggerPx');
    if (type !== 'trigger' && triggerPrice === undefined) return undefined;
    if (type === 'limit') this.checkRequiredArgument('createOrder', price ?? params.orderPx, 'price');
    const fields = {
      ordType: 'trigger',
      triggerPx: this.priceToPrecision(market.symbol, triggerPrice),
      orderPx: price && this.orderPrice(market.symbol, price),
      triggerPxType: this.textOf(params, 'triggerPriceType'),
    };
    return [fields, this.omit(params, 'triggerPrice', 'stopPrice')];
  }

  /** An order that closes at a loss, at a profit, or at whichever comes first. */
  private handleExit({ market, type }: Terms, price: Str, params: Dict): Part | undefined {
    const fields: Dict = {};
    for (const { name, prefix } of legs) {
      const triggerPrice = this.textOf(params, `${name}Price`, `${prefix}TriggerPx`);
      if (triggerPrice === undefined) continue;
      const ownPrice = this.textOf(params, `${prefix}OrdPx`) ?? price;
      if (type === 'limit') this.checkRequiredArgument('createOrder', ownPrice, 'price');
      fields.ordType = fields.ordType ? 'oco' : 'conditional';
      fields[`${prefix}TriggerPx`] = this.priceToPrecision(market.symbol, triggerPrice);
      fields[`${prefix}OrdPx`] = this.orderPrice(market.symbol, ownPrice);
      fields[`${prefix}TriggerPxType`] = this.textOf(params, 'triggerPriceType') ?? 'last';
    }
    if (!fields.ordType) return type === 'conditional' ? [{ ordType: type }, params] : undefined;
    return [fields, this.omit(params, 'stopLossPrice', 'takeProfitPrice')];
  }

  /** Whether an order that waits goes at the market once it has triggered, whatever it is called until then. */
  protected willGoAtMarket(algoOrder: Dict): boolean {
    const prices = ['orderPx', 'ordPx', 'slOrdPx', 'tpOrdPx'].map((key) => this.textOf(algoOrder, key));
    return algoOrder.ordType === 'move_order_stop' || prices.includes(AT_MARKET);
  }

  /** Whether a purchase on margin that waits is counted in quote money, as one at the market is. */
  private isCostLater(algoOrder: Dict): boolean {
    const { slOrdPx, tpOrdPx } = algoOrder;
    if (slOrdPx && tpOrdPx && (slOrdPx === AT_MARKET) !== (tpOrdPx === AT_MARKET)) {
      throw new NotSupported(
        `${this.id} createOrder() cannot buy on margin with one exit at the market and another one at a limit: they count their size in different money`,
      );
    }
    return this.willGoAtMarket(algoOrder);
  }

  /** Orders that wait are placed whenever the request arrives. */
  private refuseDeadline(methodName: string, params: Dict): void {
    if (this.textOf(params, 'expTime') === undefined) return;
    throw new NotSupported(`${this.id} ${methodName}() does not support expTime for orders that wait`);
  }

  private handleSize(terms: TypedTerms, params: Dict): Part {
    const byCost = this.handleCost(terms, params);
    if (byCost) return byCost;
    const { market, side, amount, isExit, isOnMargin } = terms;
    const [unit, query] = this.handleOptionAndParams(params, 'createOrder', 'tgtCcy', 'base_ccy');
    // On margin, and for exits that sell, the exchange is told the unit of the size only where it was chosen.
    const isUnitTold = params.tgtCcy !== undefined || (!isOnMargin && !(isExit && side === 'sell'));
    const fields = {
      sz: this.amountToPrecision(market.symbol, this.textOf(params, 'sz') ?? amount),
      tgtCcy: market.spot && isUnitTold ? unit : undefined,
    };
    return [fields, this.omit(query, 'sz', 'createMarketBuyOrderRequiresPrice')];
  }

  /** At the market a spot order may name what it spends or brings instead of the amount. */
  private handleCost(terms: TypedTerms, params: Dict): Part | undefined {
    const { market, side, amount, price, atMarket, isAlgo, isOnMargin } = terms;
    if (!market.spot || !atMarket) return undefined;
    const [unit, afterUnit] = this.handleOptionAndParams(params, 'createOrder', 'tgtCcy', 'base_ccy');
    const isTied = isOnMargin || Boolean(params.stopLoss || params.takeProfit || params.attachAlgoOrds);
    // A purchase on margin or with attached exits is always counted in quote money.
    const isCostOnly = side === 'buy' && (isOnMargin || (isTied && !isAlgo)) && params.tgtCcy === undefined;
    const isByCost = isCostOnly || unit === 'quote_ccy' || this.textOf(params, 'cost') !== undefined;
    if (!isByCost) return undefined;
    if (side === 'sell' && (isTied || isAlgo)) {
      throw new NotSupported(
        `${this.id} createOrder() can only count a sale on margin, with a trigger or with attached exits in the base currency, not by its cost`,
      );
    }
    // An amount that was meant in the base currency needs a price to become a cost.
    const needsPrice = isCostOnly && unit !== 'quote_ccy';
    // The price that may be required is one of purchases.
    const query =
      side === 'buy'
        ? { ...(needsPrice && { createMarketBuyOrderRequiresPrice: true }), ...afterUnit }
        : { ...afterUnit, createMarketBuyOrderRequiresPrice: false };
    const [cost, rest] = this.marketBuyCost(amount, price, query, {
      costKeys: ['cost', 'sz'],
      requiresPrice: false,
      costPlace: "in the amount argument, or in the 'cost' or 'sz' parameter",
      refusal: needsPrice
        ? 'createOrder() counts a market buy on margin or with attached exits in quote money: it requires a price, or the parameter cost'
        : undefined,
    });
    return [{ sz: this.costToPrecision(market.symbol, cost), tgtCcy: 'quote_ccy' }, rest];
  }

  private isOnMargin(params: Dict): boolean {
    const marginMode = this.textOf(params, 'marginMode', 'tdMode') ?? 'cash';
    return marginMode !== 'cash' || this.safeBool(params, 'margin', false);
  }

  /** On whose money the order trades, and for which side of a hedged position. */
  private handleTradeMode({ market, side, isExit, isOnMargin }: TypedTerms, params: Dict): Part {
    const usualMode = this.safeString2(this.options, 'defaultMarginMode', 'marginMode', 'cross');
    const given = this.textOf(params, 'marginMode', 'tdMode') ?? 'cash';
    const tdMode = given === 'cash' ? usualMode : given;
    const [isHedged, afterHedged] = this.handleOptionAndParams(params, 'createOrder', 'hedged', false);
    const [givenSide, afterSide] = this.handleOptionAndParams(afterHedged, 'createOrder', 'positionSide');
    const rest = this.omit(afterSide, 'marginMode', 'margin', 'ccy', 'currency');
    const isClosing = isExit || Boolean(params.reduceOnly) || params.closeFraction !== undefined;
    const isOfLong = (side === 'buy') !== isClosing;
    if (market.spot) {
      if (!isOnMargin) return [{ tdMode: 'cash' }, rest];
      const code = this.textOf(params, 'ccy');
      const usualId = isOfLong ? market.quoteId : market.baseId;
      return [{ tdMode, ccy: code === undefined ? usualId : this.currencyId(code) }, rest];
    }
    if (market.option) return [{ tdMode }, rest];
    const posSide = givenSide ?? (isHedged ? (isOfLong ? 'long' : 'short') : undefined);
    return [{ tdMode, posSide }, isHedged ? this.omit(rest, 'reduceOnly') : rest];
  }

  /** Stops that come into being once the order itself is filled. Trailing orders have none. */
  private handleAttachedStops({ market, ordType }: TypedTerms, params: Dict): Part {
    const wanted = ordType === 'move_order_stop' ? [] : legs.filter(({ name }) => params[name]);
    if (wanted.length === 0) return [{}, params];
    const attached = wanted.map((leg) => this.attachedStop(market.symbol, leg, params[leg.name]));
    return [
      { attachAlgoOrds: [Object.assign({}, ...attached)] },
      this.omit(params, 'stopLoss', 'takeProfit'),
    ];
  }

  private attachedStop(symbol: string, { name, words, prefix }: Leg, stop: Dict): Dict {
    const place = (key: string) => `params["${name}"]["${key}"]`;
    const triggerPrice = this.textOf(stop, 'triggerPrice', 'stopPrice', `${prefix}TriggerPx`);
    if (triggerPrice === undefined) {
      throw new InvalidOrder(
        `${this.id} createOrder() requires a trigger price in ${place('triggerPrice')}, or ${place('stopPrice')}, or ${place(`${prefix}TriggerPx`)} for a ${words} order`,
      );
    }
    const type = this.textOf(stop, 'type');
    if (type !== undefined && type !== 'limit' && type !== 'market') {
      throw new InvalidOrder(`${this.id} createOrder() ${place('type')} must be either "limit" or "market"`);
    }
    const price = this.textOf(stop, 'price', `${name}Price`, `${prefix}OrdPx`);
    const kind = this.textOf(stop, 'tpOrdKind');
    if ((type === 'limit' || kind === 'limit') && price === undefined) {
      throw new InvalidOrder(
        `${this.id} createOrder() requires a limit price in ${place('price')} or ${place(`${prefix}OrdPx`)} for a ${words} limit order`,
      );
    }
    const priceType = this.textOf(stop, 'triggerPriceType', 'priceType', `${prefix}TriggerPxType`) ?? 'last';
    if (!['last', 'index', 'mark'].includes(priceType)) {
      throw new InvalidOrder(
        `${this.id} createOrder() ${words} trigger price type must be one of "last", "index" or "mark"`,
      );
    }
    const isLimit = type !== 'market' && price !== undefined && price !== AT_MARKET;
    return {
      [`${prefix}TriggerPx`]: this.priceToPrecision(symbol, triggerPrice),
      // A "limit" take profit does not wait for its trigger.
      ...(prefix === 'tp' && isLimit && { tpOrdKind: kind }),
      [`${prefix}OrdPx`]: this.orderPrice(symbol, isLimit ? price : undefined),
      [`${prefix}TriggerPxType`]: priceType,
    };
  }

  private orderPrice(symbol: string, price: Str): string {
    return price === undefined || price === AT_MARKET ? AT_MARKET : this.priceToPrecision(symbol, price);
  }

  private handleClientId({ isAlgo }: TypedTerms, params: Dict): Part {
    const given = this.textOf(params, 'clOrdId', 'clientOrderId', ...(isAlgo ? ['algoClOrdId'] : []));
    const tag = this.textOf(this.options, 'brokerId');
    const rest = this.omit(params, 'clOrdId', 'clientOrderId');
    if (given === undefined && tag === undefined) return [{}, rest];
    const clOrdId = given ?? tag + this.uuid16();
    const fields = {
      clOrdId,
      ...(isAlgo && { algoClOrdId: clOrdId }),
      ...(given === undefined && { tag }),
    };
    return [fields, rest];
  }

  editOrderRequest(
    id: string,
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount?: Num,
    price?: Num,
    given: Dict = {},
  ): Dict {
    const params = givenParameters(given);
    const market = this.market(symbol);
    const isAlgo = this.isAlgoType(type);
    const clientId = this.textOf(params, 'clOrdId', 'clientOrderId');
    const idKey = clientId === undefined ? 'ordId' : 'clOrdId';
    const algoIdKey = clientId === undefined ? 'algoId' : 'algoClOrdId';
    const stops = isAlgo ? legs.map((leg) => this.changedStop(symbol, leg, params)) : [];
    if (isAlgo && stops.every((stop) => this.isEmpty(stop))) {
      throw new BadRequest(
        `${this.id} editOrder() requires a stopLossPrice or takeProfitPrice parameter for editing an algo order`,
      );
    }
    if (isAlgo) this.refuseDeadline('editOrder', params);
    const prices = isAlgo ? legs.map(({ name }) => `${name}Price`) : [];
    const order = { market, type, side, amount, price, atMarket: true };
    const [cost, afterCost] = this.handleNewCost(order, Object.assign({}, ...stops), params);
    const unread = this.omit(afterCost, 'clOrdId', 'clientOrderId', modeParameters, prices);
    const query = this.refuseUnreadParameters('editOrder', unread);
    return {
      instId: market.id,
      [isAlgo ? algoIdKey : idKey]: clientId ?? id,
      newSz: cost ?? this.amountToPrecision(symbol, amount),
      newPx: isAlgo ? undefined : this.priceToPrecision(symbol, price),
      ...query,
      ...Object.assign({}, ...stops),
    };
  }

  /**
   * Whether only the order itself tells in what an edit counts its new size: a purchase on a pair that will go at the
   * market, where the caller names no mode.
   */
  protected isUnitOpen(market: Market, type: OrderType, side: OrderSide, amount: Num, given: Dict): boolean {
    const { newSlOrdPx: slOrdPx, newTpOrdPx: tpOrdPx, ...params } = givenParameters(given);
    const isPurchase = market.spot && side === 'buy' && this.isAlgoType(type);
    const isResized =
      (this.valueIsDefined(amount) || params.cost !== undefined) && params.newSz === undefined;
    const isModeNamed = modeParameters.some((name) => name in params);
    return isPurchase && isResized && !isModeNamed && this.willGoAtMarket({ slOrdPx, tpOrdPx });
  }

  /** What waits for a purchase at the market on margin goes on being counted in quote money. */
  private handleNewCost(order: Terms, stops: Dict, params: Dict): [cost: Str, params: Dict] {
    const isPurchase = order.market.spot && order.side === 'buy' && this.isOnMargin(params);
    const isChanged = order.amount !== undefined || params.cost !== undefined;
    const { newSlOrdPx: slOrdPx, newTpOrdPx: tpOrdPx } = stops;
    if (!isPurchase || !isChanged || !this.isCostLater({ slOrdPx, tpOrdPx })) return [undefined, params];
    const terms = { ...order, ordType: order.type, isAlgo: true, isExit: true, isOnMargin: true };
    const [fields, rest] = this.handleCost(terms, params) ?? [{}, params];
    return [fields.sz, rest];
  }

  private changedStop(symbol: string, { name, newPrefix }: Leg, params: Dict): Dict {
    const triggerPrice = this.textOf(params, `${name}Price`, `${newPrefix}TriggerPx`);
    if (triggerPrice === undefined) return {};
    const price = this.textOf(params, `${newPrefix}OrdPx`);
    if (price === undefined) {
      throw new BadRequest(
        `${this.id} editOrder() requires a ${newPrefix}OrdPx parameter for editing an algo order`,
      );
    }
    return {
      [`${newPrefix}TriggerPx`]: this.priceToPrecision(symbol, triggerPrice),
      [`${newPrefix}OrdPx`]: this.orderPrice(symbol, price),
      [`${newPrefix}TriggerPxType`]: this.textOf(params, `${newPrefix}TriggerPxType`) ?? 'last',
    };
  }
}
