import { BadRequest, InvalidOrder, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Market, Num, OrderSide, OrderType, Str } from '../../base/records.ts';
import { OkxBalance } from './balance.ts';

/** The two stops that an order may have: our names for them, and how the exchange's fields begin. */
const legs = [
  { name: 'stopLoss', words: 'stop loss', prefix: 'sl', newPrefix: 'newSl' },
  { name: 'takeProfit', words: 'take profit', prefix: 'tp', newPrefix: 'newTp' },
] as const;
type Leg = (typeof legs)[number];

const readByCreation = `
  ccy clOrdId clientOrderId createMarketBuyOrderRequiresPrice currency hedged margin marginMode positionSide
  post_only postOnly slOrdPx stopLoss stopLossPrice stopPrice sz takeProfit takeProfitPrice tgtCcy timeInForce
  tpOrdPx trailingAmount trailingPercent trailingPrice triggerPrice triggerPriceType`
  .trim()
  .split(/\s+/);

/** What the exchange writes for the price of an order at the market. */
const AT_MARKET = '-1';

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
    params: Dict = {},
  ): Dict {
    const market = this.market(symbol);
    const plainType = this.plainOrderType(market, type, params);
    const atMarket = type === 'market' || type === 'optimal_limit_ioc';
    const limitPrice = atMarket ? undefined : this.numberToString(price);
    const order: Dict = this.trailingTerms(symbol, type, params) ??
      this.triggerTerms(symbol, type, atMarket ? AT_MARKET : limitPrice, params) ??
      this.stopTerms(symbol, type, limitPrice, params) ?? {
        ordType: plainType,
        px: this.priceToPrecision(symbol, limitPrice),
      };
    const isAlgo = this.isAlgoType(order.ordType);
    // Options may name their price in dollars or as a volatility.
    const anyPrice = limitPrice ?? params.px ?? params.pxUsd ?? params.pxVol;
    if (type === 'limit' && !isAlgo) this.checkRequiredArgument('createOrder', anyPrice, 'price');
    if (isAlgo) this.checkTriggerTerms(plainType === 'post_only', plainType.toUpperCase());
    const isTrailing = order.ordType === 'move_order_stop';
    const isStop = order.ordType === 'conditional' || order.ordType === 'oco';
    this.refuseLostTerms(type, order.ordType, limitPrice, params);
    const isWhole = isStop && params.closeFraction !== undefined;
    const { sz, tgtCcy } = this.sizeTerms(
      market,
      side,
      atMarket,
      isAlgo,
      isWhole ? undefined : amount,
      price,
      params,
    );
    // On margin, and for stops that sell, the exchange is told the unit of the size only where it was chosen.
    const isUnitChosen = params.tgtCcy !== undefined || (atMarket && tgtCcy === 'quote_ccy');
    const isUnitUsual = !this.isOnMargin(params) && !(isStop && side === 'sell');
    const [isHedged] = this.handleOptionAndParams(params, 'createOrder', 'hedged', false);
    const unread = this.omit(
      params,
      readByCreation,
      isHedged && (market.swap || market.future) ? 'reduceOnly' : [],
      isTrailing ? 'trailingTriggerPrice' : [],
      market.spot && atMarket ? 'cost' : [],
    );
    const query = this.refuseUnreadParameters('createOrder', unread, 'reduceOnly');
    return {
      instId: market.id,
      side,
      ...order,
      sz,
      ...(market.spot && (isUnitChosen || isUnitUsual) && { tgtCcy }),
      ...this.tradeMode(market, side, isStop, isHedged, params),
      ...(!isTrailing && this.attachedStops(symbol, params)),
      ...this.clientIdOf(params, isAlgo),
      ...query,
    };
  }

  /** An order has one type here, which its terms choose: what that type has no place for must not be dropped. */
  private refuseLostTerms(type: OrderType, ordType: string, limitPrice: Str, params: Dict): void {
    const { stopLoss, takeProfit, stopLossPrice, takeProfitPrice, trailingAmount, trailingPrice } = params;
    // The two stops go together.
    this.refuseSeveralTriggers('createOrder', {
      ...params,
      takeProfitPrice: stopLossPrice ? undefined : takeProfitPrice,
      trailingAmount: trailingAmount ?? trailingPrice,
    });
    const isTrailing = ordType === 'move_order_stop';
    if (isTrailing) this.refuseUnreadParameters('createOrder', { stopLoss, takeProfit });
    const isAlike = [type, ordType].every((name) => name === 'conditional' || name === 'oco');
    const isAnother =
      type === 'limit'
        ? isTrailing && limitPrice !== undefined
        : type === 'market' || type === 'optimal_limit_ioc'
          ? ordType === 'fok' || ordType === 'post_only'
          : type !== ordType && !isAlike;
    if (isAnother)
      throw new NotSupported(`${this.id} createOrder() cannot place a ${type} order as ${ordType}`);
  }

  private plainOrderType(market: Market, type: OrderType, params: Dict): string {
    const timeInForce = this.safeStringUpper(params, 'timeInForce');
    if (!['IOC', 'FOK', 'PO'].includes(timeInForce!))
      this.refuseUnreadParameters('createOrder', { timeInForce });
    const isMarket = type === 'market';
    if (this.isPostOnly(isMarket, type === 'post_only', params)) return 'post_only';
    const isImmediate = timeInForce === 'IOC' || type === 'ioc';
    if ((isMarket && isImmediate) || type === 'optimal_limit_ioc') {
      return market.contract ? 'optimal_limit_ioc' : 'market';
    }
    if (isImmediate) return 'ioc';
    return timeInForce === 'FOK' ? 'fok' : type;
  }

  /** An order that follows the price at a distance, perhaps only from a certain price on. */
  private trailingTerms(symbol: string, type: OrderType, params: Dict): Dict | undefined {
    const percent = this.textOf(params, 'trailingPercent');
    const distance = this.textOf(params, 'trailingPrice', 'trailingAmount');
    const own = this.textOf(params, 'callbackRatio', 'callbackSpread');
    if (type !== 'move_order_stop' && (percent ?? distance ?? own) === undefined) return undefined;
    return {
      ordType: 'move_order_stop',
      callbackRatio: Precise.stringDiv(percent, '100'),
      callbackSpread: percent === undefined ? distance : undefined,
      activePx: this.priceToPrecision(symbol, this.textOf(params, 'trailingTriggerPrice')),
    };
  }

  private triggerTerms(symbol: string, type: OrderType, price: Str, params: Dict): Dict | undefined {
    const triggerPrice = this.textOf(params, 'triggerPrice', 'stopPrice', 'triggerPx');
    if (type !== 'trigger' && triggerPrice === undefined) return undefined;
    if (type === 'limit') this.checkRequiredArgument('createOrder', price ?? params.orderPx, 'price');
    return {
      ordType: 'trigger',
      triggerPx: this.priceToPrecision(symbol, triggerPrice),
      orderPx: price && this.orderPrice(symbol, price),
      triggerPxType: this.textOf(params, 'triggerPriceType'),
    };
  }

  /** An order that closes at a loss, at a profit, or at whichever comes first. */
  private stopTerms(symbol: string, type: OrderType, price: Str, params: Dict): Dict | undefined {
    const terms: Dict = {};
    for (const { name, prefix } of legs) {
      const triggerPrice = this.textOf(params, `${name}Price`, `${prefix}TriggerPx`);
      if (triggerPrice === undefined) continue;
      terms.ordType = terms.ordType ? 'oco' : 'conditional';
      terms[`${prefix}TriggerPx`] = this.priceToPrecision(symbol, triggerPrice);
      const ownPrice = this.textOf(params, `${prefix}OrdPx`) ?? price;
      if (type === 'limit') this.checkRequiredArgument('createOrder', ownPrice, 'price');
      terms[`${prefix}OrdPx`] = this.orderPrice(symbol, ownPrice);
      terms[`${prefix}TriggerPxType`] = this.textOf(params, 'triggerPriceType') ?? 'last';
    }
    if (terms.ordType) return terms;
    return type === 'conditional' ? { ordType: type } : undefined;
  }

  /** Stops that come into being once the order itself is filled. */
  private attachedStops(symbol: string, params: Dict): Dict {
    const attached = legs
      .filter(({ name }) => params[name])
      .map((leg) => this.attachedStop(symbol, leg, params[leg.name]));
    return attached.length ? { attachAlgoOrds: [Object.assign({}, ...attached)] } : {};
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

  /** How much to trade: at the market a spot order may name what it spends or brings instead of the amount. */
  private sizeTerms(
    market: Market,
    side: OrderSide,
    atMarket: boolean,
    isAlgo: boolean,
    amount: Num,
    price: Num,
    params: Dict,
  ): { sz: Str; tgtCcy: string } {
    const [usualUnit] = this.handleOptionAndParams(params, 'createOrder', 'tgtCcy', 'base_ccy');
    const isSpotAtMarket = market.spot && atMarket;
    const isOnMargin = this.isOnMargin(params);
    const hasExits = Boolean(params.stopLoss || params.takeProfit || params.attachAlgoOrds);
    // A purchase on margin or with attached exits is always counted in quote money.
    const isCostOnly = side === 'buy' && (isOnMargin || hasExits) && !isAlgo && params.tgtCcy === undefined;
    const isByCost = isSpotAtMarket && (isCostOnly || this.textOf(params, 'cost') !== undefined);
    const tgtCcy = isByCost ? 'quote_ccy' : usualUnit;
    if (!isSpotAtMarket || tgtCcy !== 'quote_ccy') {
      const size = this.textOf(params, 'sz') ?? amount;
      return { tgtCcy, sz: this.amountToPrecision(market.symbol, size) };
    }
    if (side === 'sell' && (isOnMargin || hasExits || isAlgo)) {
      throw new NotSupported(
        `${this.id} createOrder() can only count a sale on margin, with a trigger or with attached exits in the base currency, not by its cost`,
      );
    }
    const needsPrice = isCostOnly && usualUnit !== 'quote_ccy';
    // The price that may be required is one of purchases.
    const query =
      side === 'buy'
        ? { ...(needsPrice && { createMarketBuyOrderRequiresPrice: true }), ...params }
        : { ...params, createMarketBuyOrderRequiresPrice: false };
    const [cost] = this.marketBuyCost(amount, price, query, {
      costKeys: ['cost', 'sz'],
      requiresPrice: false,
      costPlace: "in the amount argument, or in the 'cost' or 'sz' parameter",
      refusal: needsPrice
        ? 'createOrder() counts a market buy on margin or with attached exits in quote money: it requires a price, or the parameter cost'
        : undefined,
    });
    return { tgtCcy, sz: this.costToPrecision(market.symbol, cost) };
  }

  private isOnMargin(params: Dict): boolean {
    const marginMode = this.textOf(params, 'marginMode', 'tdMode') ?? 'cash';
    return marginMode !== 'cash' || this.safeBool(params, 'margin', false);
  }

  /** On whose money the order trades, and for which side of a hedged position. */
  private tradeMode(market: Market, side: OrderSide, isStop: boolean, isHedged: boolean, params: Dict): Dict {
    const usualMode = this.safeString2(this.options, 'defaultMarginMode', 'marginMode', 'cross');
    const given = this.textOf(params, 'marginMode', 'tdMode') ?? 'cash';
    const tdMode = given === 'cash' ? usualMode : given;
    if (market.spot) {
      if (!this.isOnMargin(params)) return { tdMode: 'cash' };
      const code = this.textOf(params, 'ccy');
      const usualId = side === 'buy' ? market.quoteId : market.baseId;
      return { tdMode, ccy: code === undefined ? usualId : this.currencyId(code) };
    }
    if (market.option) return { tdMode };
    const isClosing = isStop || Boolean(params.reduceOnly) || params.closeFraction !== undefined;
    const sideOfHedge = (side === 'buy') === isClosing ? 'short' : 'long';
    const [posSide] = this.handleOptionAndParams(
      params,
      'createOrder',
      'positionSide',
      isHedged ? sideOfHedge : undefined,
    );
    return { tdMode, posSide };
  }

  private clientIdOf(params: Dict, isAlgo: boolean): Dict {
    const given = this.textOf(params, 'clOrdId', 'clientOrderId', ...(isAlgo ? ['algoClOrdId'] : []));
    const tag = this.textOf(this.options, 'brokerId');
    if (given === undefined && tag === undefined) return {};
    const clOrdId = given ?? tag + this.uuid16();
    return {
      clOrdId,
      ...(isAlgo && { algoClOrdId: clOrdId }),
      ...(given === undefined && { tag }),
    };
  }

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
    const prices = isAlgo ? legs.map(({ name }) => `${name}Price`) : [];
    const unread = this.omit(params, 'clOrdId', 'clientOrderId', prices);
    const query = this.refuseUnreadParameters('editOrder', unread);
    return {
      instId: market.id,
      [isAlgo ? algoIdKey : idKey]: clientId ?? id,
      newSz: this.amountToPrecision(symbol, amount),
      newPx: isAlgo ? undefined : this.priceToPrecision(symbol, price),
      ...query,
      ...Object.assign({}, ...stops),
    };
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
