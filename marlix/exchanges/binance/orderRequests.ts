import { ArgumentsRequired, InvalidOrder, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Market, Num, OrderSide, OrderType, Str } from '../../base/records.ts';
import { BinanceOrderQueries } from './orderQueries.ts';
import { keeperOf } from './orderRoutes.ts';
import type { Account, OrderRoute } from './routing.ts';

type Field = 'quantity' | 'price' | 'timeInForce' | 'stop';

/** What each of the exchange's order types needs; any other goes out with the caller's parameters alone. */
const fieldsByType = new Map<string, Field[]>([
  ['MARKET', ['quantity']],
  ['LIMIT', ['quantity', 'price', 'timeInForce']],
  ['LIMIT_MAKER', ['quantity', 'price']],
  ['STOP_LOSS', ['quantity', 'stop']],
  ['TAKE_PROFIT', ['quantity', 'stop']],
  ['STOP_LOSS_LIMIT', ['quantity', 'price', 'timeInForce', 'stop']],
  ['TAKE_PROFIT_LIMIT', ['quantity', 'price', 'timeInForce', 'stop']],
  ['STOP', ['quantity', 'price', 'stop']],
  ['STOP_MARKET', ['quantity', 'stop']],
  ['TAKE_PROFIT_MARKET', ['quantity', 'stop']],
  ['TRAILING_STOP_MARKET', ['quantity']],
]);

/** What a market or limit order becomes when it waits for a price. */
const exitTypes = {
  spot: {
    stopLoss: { MARKET: 'STOP_LOSS', LIMIT: 'STOP_LOSS_LIMIT' },
    takeProfit: { MARKET: 'TAKE_PROFIT', LIMIT: 'TAKE_PROFIT_LIMIT' },
  },
  contract: {
    stopLoss: { MARKET: 'STOP_MARKET', LIMIT: 'STOP' },
    takeProfit: { MARKET: 'TAKE_PROFIT_MARKET', LIMIT: 'TAKE_PROFIT' },
  },
};

const spotExitTypes = new Set(['STOP_LOSS', 'TAKE_PROFIT', 'STOP_LOSS_LIMIT', 'TAKE_PROFIT_LIMIT']);
/** With `closePosition` they take the whole position and name no quantity. */
const closingTypes = new Set(['STOP_MARKET', 'TAKE_PROFIT_MARKET', 'TRAILING_STOP_MARKET']);

/** What the exchange calls the prices that a stop can watch. */
const workingTypes = { mark: 'MARK_PRICE', last: 'CONTRACT_PRICE' };

/** What the keepers of an order call the same things. */
const fieldNames = {
  book: {
    type: 'type',
    clientOrderId: 'newClientOrderId',
    stopPrice: 'stopPrice',
    activationPrice: 'activationPrice',
  },
  algo: {
    type: 'type',
    clientOrderId: 'clientAlgoId',
    stopPrice: 'triggerPrice',
    activationPrice: 'activatePrice',
  },
};

const stopKeys = ['stopLossPrice', 'triggerPrice', 'stopPrice'];
const trailingKeys = ['trailingPercent', 'callbackRate', 'trailingDelta'];
const activationKeys = ['trailingTriggerPrice', 'activationPrice'];

/** An order on its way from the caller's words to the exchange's. */
interface Draft {
  operation: 'createOrder' | 'editOrder';
  market: Market;
  /** As the caller wrote it. */
  givenType: OrderType;
  type: string;
  side: OrderSide;
  amount: Num;
  price: Num;
  stopPrice?: Str;
  /** The request's fields that make the stop follow the price. */
  trailing?: Dict;
  /** Options have a field for it. */
  postOnly?: true;
  /** The parameters that are left. */
  query: Dict;
}

/** Builds the requests that place and change orders, without sending them. The markets must be loaded. */
export class BinanceOrderRequests extends BinanceOrderQueries {
  /** Whether the parameters make an order wait for a price. */
  isConditionalOrder(params: Dict): boolean {
    return this.safeStringN(params, [...stopKeys, 'takeProfitPrice', ...trailingKeys]) !== undefined;
  }

  /** The parameters that are not read are laid over it. `test` is the sender's to read: here it is refused. */
  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const market = this.market(symbol);
    if (market.option && type === 'market') throw this.invalidType(symbol, type);
    const route = this.orderRoute('createOrder', market, params);
    const draft = this.withTrigger(
      this.draftOf('createOrder', market, type, side, amount, price, route.query),
      symbol,
    );
    this.checkOrderType(draft, symbol);
    const order = this.withPostOnly(draft);
    const names = fieldNames[keeperOf(route.account, this.isConditionalOrder(params))];
    const { activationPrice, ...trailing } = order.trailing ?? {};
    const isExit = this.safeString2(params, 'stopLossPrice', 'takeProfitPrice') !== undefined;
    const [{ stopPrice, ...size }, afterSize] = this.sizeFields(order);
    const [clientOrderId, afterId] = this.handleClientOrderId(market, afterSize);
    const [purpose, afterPurpose] = this.handlePurpose(order, route, isExit, afterId);
    const [conditions, rest] = this.handleConditions(market, route.account, afterPurpose);
    return {
      symbol: market.id,
      side: side.toUpperCase(),
      [names.type]: order.type,
      ...this.withoutAbsent({
        ...size,
        [names.stopPrice]: stopPrice,
        ...trailing,
        [names.activationPrice]: activationPrice,
        postOnly: order.postOnly,
        [market.option ? 'clientOrderId' : names.clientOrderId]: clientOrderId,
        newOrderRespType:
          market.spot && !route.isPortfolio
            ? this.safeString(this.options.newOrderRespType, type, 'FULL')
            : 'RESULT',
        ...purpose,
        ...conditions,
      }),
      ...this.withoutAbsent(this.refuseUnreadParameters('createOrder', rest, 'timeInForce', 'reduceOnly')),
    };
  }

  private handleClientOrderId(market: Market, params: Dict): [clientOrderId: string, params: Dict] {
    const keys = ['clientAlgoId', 'newClientOrderId', 'clientOrderId'];
    const brokerKind = market.spot ? 'spot' : market.swap && market.linear ? 'swap' : 'inverse';
    const given = this.safeStringN(params, keys);
    return [given ?? this.generateClientOrderId(brokerKind), this.omit(params, keys)];
  }

  /** Whether the order opens or closes. On margin and in hedge mode, other fields than `reduceOnly` say so. */
  private handlePurpose(
    { market, side }: Draft,
    { isOnMargin, isIsolated }: OrderRoute,
    isExit: boolean,
    { hedged, ...params }: Dict,
  ): [fields: Dict, params: Dict] {
    const isHedged = hedged === true && (market.swap || market.future);
    if (!isOnMargin && !isHedged) return [{}, params];
    const { reduceOnly, ...query } = params;
    const isReducing = String(reduceOnly) === 'true';
    if (!isReducing) this.refuseUnreadParameters('createOrder', { reduceOnly });
    const isClosing = isReducing || isExit || this.safeString(query, 'closePosition') === 'true';
    const fields = {
      sideEffectType: isOnMargin && isReducing ? 'AUTO_REPAY' : undefined,
      isIsolated,
      // A sale that closes belongs to the long position.
      positionSide: isHedged ? ((side === 'buy') === isClosing ? 'SHORT' : 'LONG') : undefined,
    };
    return [fields, query];
  }

  /** The price that a stop watches, what becomes of a trade with oneself, and how much of the order shows. */
  private handleConditions(market: Market, account: Account, params: Dict): [fields: Dict, params: Dict] {
    const [workingType, others] =
      market.swap || market.future
        ? this.handleTriggerPriceType('createOrder', params, 'workingType', workingTypes)
        : [undefined, params];
    const [selfTradePreventionMode, { icebergAmount, ...query }] = this.handleSelfTradePrevention(
      account,
      others,
    );
    const icebergQty = market.spot ? this.amountToPrecision(market.symbol, icebergAmount) : undefined;
    return [{ workingType, selfTradePreventionMode, icebergQty }, query];
  }

  /** Cancels the old order and places the new one, or stops at the first failure. */
  editSpotOrderRequest(
    id: string,
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const market = this.market(symbol);
    this.checkRequiredArgument('editOrder', side, 'side');
    this.checkRequiredArgument('editOrder', type, 'type');
    const { account, query } = this.orderRoute('editOrder', market, params);
    if (account === 'margin' || account === 'portfolioMargin') {
      throw new NotSupported(`${this.id} editOrder() does not support margin orders`);
    }
    const isNamedOtherwise = this.safeText(query, 'cancelOrigClientOrderId') !== undefined;
    if (!isNamedOtherwise) this.checkRequiredArgument('editOrder', id || undefined, 'id');
    const [stopPrice, others] = this.handleParamString2(query, 'stopPrice', 'triggerPrice');
    const draft = this.draftOf('editOrder', market, type, side, amount, price, others);
    const order = this.withPostOnly(stopPrice ? this.withStop(draft, 'stopLoss', stopPrice) : draft);
    this.checkOrderType(order, symbol);
    const [size, rest] = this.sizeFields(order);
    const idKeys = ['newClientOrderId', 'clientOrderId', 'origClientOrderId'];
    const hasBroker = this.safeString(this.options.broker, 'spot') !== undefined;
    return {
      ...this.withoutAbsent({
        symbol: market.id,
        side: side.toUpperCase(),
        type: order.type,
        newClientOrderId:
          this.safeStringN(rest, idKeys) ?? (hasBroker ? this.generateClientOrderId('spot') : undefined),
        newOrderRespType: this.safeString(this.options.newOrderRespType, type, 'RESULT'),
        ...size,
        cancelReplaceMode: 'STOP_ON_FAILURE',
        cancelOrderId: isNamedOtherwise ? undefined : id,
      }),
      ...this.withoutAbsent(this.refuseUnreadParameters('editOrder', this.omit(rest, idKeys), 'timeInForce')),
    };
  }

  /** Only quantity and price can change. Unlike the other two, this request holds none of the parameters. */
  editContractOrderRequest(
    id: string,
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const market = this.market(symbol);
    if (!market.contract) {
      throw new NotSupported(`${this.id} editContractOrder() does not support ${market.type} orders`);
    }
    this.checkRequiredArgument('editOrder', side, 'side');
    this.refuseUnreadParameters('editOrder', params);
    const origClientOrderId = this.safeStringN(params, [
      'newClientOrderId',
      'clientOrderId',
      'origClientOrderId',
    ]);
    this.checkRequiredArgument('editOrder', id || origClientOrderId, 'id');
    return this.withoutAbsent({
      symbol: market.id,
      side: side.toUpperCase(),
      orderId: id || undefined,
      quantity: this.amountToPrecision(market.symbol, amount),
      price: this.priceToPrecision(market.symbol, price),
      origClientOrderId,
    });
  }

  private draftOf(
    operation: Draft['operation'],
    market: Market,
    givenType: OrderType,
    side: OrderSide,
    amount: Num,
    price: Num,
    query: Dict,
  ): Draft {
    return { operation, market, givenType, type: givenType.toUpperCase(), side, amount, price, query };
  }

  private handleSelfTradePrevention(account: Account, params: Dict): [mode: Str, params: Dict] {
    const [mode, query] = this.handleOptionAndParams(params, 'createOrder', 'selfTradePrevention');
    if (mode && account === 'portfolioInverse') {
      throw new NotSupported(
        `${this.id} createOrder() does not support selfTradePrevention on inverse contracts under portfolio margin`,
      );
    }
    return [mode?.toUpperCase(), query];
  }

  /** An order waits for one thing only. A plain trigger price counts as a stop loss. */
  private withTrigger(draft: Draft, symbol: string): Draft {
    const { query } = draft;
    const trailingPercent = this.safeStringN(query, trailingKeys);
    this.refuseSeveralTriggers('createOrder', { ...query, trailingPercent });
    const stopLoss = this.safeStringN(query, stopKeys);
    const takeProfit = this.safeText(query, 'takeProfitPrice');
    const order = { ...draft, query: this.omit(query, stopKeys, 'takeProfitPrice', 'stopLossOrTakeProfit') };
    if (trailingPercent) return this.withTrailing(order, symbol, query.stopLossOrTakeProfit);
    if (stopLoss) return this.withStop(order, 'stopLoss', stopLoss);
    if (takeProfit) return this.withStop(order, 'takeProfit', takeProfit);
    // A price that could not be read stays among the parameters, to be refused.
    return { ...draft, query: this.omit(query, 'stopLossOrTakeProfit') };
  }

  private withStop(draft: Draft, exit: 'stopLoss' | 'takeProfit', stopPrice: string): Draft {
    const type = this.translate(exitTypes[draft.market.contract ? 'contract' : 'spot'][exit], draft.type);
    if (!fieldsByType.get(type)?.includes('stop')) throw this.lostTerm(draft, 'a trigger');
    return { ...draft, type, stopPrice };
  }

  /** Perpetuals and futures trail by a percentage, all others by hundredths of one, in `trailingDelta`. */
  private withTrailing(draft: Draft, symbol: string, exit: unknown): Draft {
    const { market } = draft;
    const trailsByPercent = market.swap || market.future;
    const percent = this.safeString2(draft.query, 'trailingPercent', 'callbackRate');
    const delta = this.safeText(draft.query, 'trailingDelta');
    const activation = this.safeStringN(draft.query, activationKeys);
    const query = this.omit(draft.query, trailingKeys, activationKeys);
    if (delta && (percent || trailsByPercent)) {
      throw new NotSupported(
        `${this.id} createOrder() does not support trailingDelta on perpetuals and futures, nor beside a percentage`,
      );
    }
    if (trailsByPercent) {
      // It fills at the market: a limit price would be lost.
      const isAtMarket =
        draft.type === 'LIMIT' ? draft.price === undefined : /^(TRAILING_STOP_)?MARKET$/.test(draft.type);
      if (!isAtMarket) throw this.lostTerm(draft, 'a trailing stop');
      const trailing = {
        callbackRate: percent,
        activationPrice: this.priceToPrecision(market.symbol, activation),
      };
      return { ...draft, type: 'TRAILING_STOP_MARKET', trailing, query };
    }
    const trailing = { trailingDelta: delta ?? Precise.stringMul(percent, '100') };
    if (spotExitTypes.has(draft.type)) return { ...draft, stopPrice: activation, trailing, query };
    if (exit !== 'stopLoss' && exit !== 'takeProfit') {
      throw new InvalidOrder(
        `${this.id}${symbol} trailingPercent orders require a stopLossOrTakeProfit parameter of either stopLoss or takeProfit`,
      );
    }
    const type = this.safeString(exitTypes.spot[exit], draft.type);
    if (type === undefined) throw this.lostTerm(draft, 'a trailing stop');
    return { ...draft, type, stopPrice: activation, trailing, query };
  }

  /** Futures say it by their time in force, options by a field, spot by a type of its own, which knows no trigger. */
  private withPostOnly(draft: Draft): Draft {
    const givenType = draft.givenType.toUpperCase();
    const isPostOnly = this.isPostOnly(givenType === 'MARKET', givenType === 'LIMIT_MAKER', draft.query);
    if (!isPostOnly) return { ...draft, query: this.omit(draft.query, 'post_only') };
    const query = this.omit(draft.query, 'postOnly', 'post_only');
    const isImplied = ['PO', 'GTC'].includes(this.safeStringUpper(query, 'timeInForce', 'PO'));
    const timed = isImplied ? this.omit(query, 'timeInForce') : query;
    if (draft.market.option) return { ...draft, postOnly: true, query: timed };
    if (draft.market.contract) return { ...draft, query: { ...query, timeInForce: 'GTX' } };
    if (draft.type !== 'LIMIT' && draft.type !== 'LIMIT_MAKER') {
      throw new NotSupported(
        `${this.id} ${draft.operation}() cannot make a ${draft.type} order post-only on a spot market`,
      );
    }
    return { ...draft, type: 'LIMIT_MAKER', query: timed };
  }

  private checkOrderType({ market, givenType, type }: Draft, symbol: string): void {
    const allowed = this.safeList(market.info, 'orderTypes');
    if (market.option || allowed === undefined || allowed.includes(type)) return;
    if (type === givenType.toUpperCase()) throw this.invalidType(symbol, givenType);
    throw new InvalidOrder(
      `${this.id} triggerPrice parameter is not allowed for ${symbol} ${givenType} orders`,
    );
  }

  /** Quantity or cost, price, time in force and stop price, as far as the type has them. */
  private sizeFields(order: Draft): [fields: Dict, params: Dict] {
    const { operation, market, type, amount, price, stopPrice, trailing, query } = order;
    const needs = fieldsByType.get(type) ?? [];
    const lack = (what: string) =>
      new InvalidOrder(`${this.id} ${operation}() requires a ${what} for a ${order.givenType} order`);
    const cost = this.quoteQuantity(order);
    const hasQuantity =
      needs.includes('quantity') &&
      cost === undefined &&
      !(closingTypes.has(type) && query.closePosition === true);
    // On contracts these two types are limit orders.
    const isLimitExit = (type === 'STOP_LOSS' || type === 'TAKE_PROFIT') && market.contract && !trailing;
    const isLimit = needs.includes('price') || isLimitExit;
    const hasPrice = isLimit && !this.safeText(query, 'priceMatch');
    if (!isLimit && !/MARKET$/i.test(order.givenType))
      this.refuseUnsentPrice(operation, order.givenType, price);
    if (type === 'TRAILING_STOP_MARKET' && !trailing) throw lack('trailingPercent param');
    if (hasQuantity && !this.valueIsDefined(amount)) {
      throw new ArgumentsRequired(`${this.id} ${operation}() requires an amount argument`);
    }
    if (hasPrice && !this.valueIsDefined(price)) throw lack('price argument');
    if (needs.includes('stop') && stopPrice === undefined) {
      if (market.contract || operation === 'editOrder') throw lack('triggerPrice extra param');
      if (!trailing) throw lack('triggerPrice, trailingDelta or trailingPercent param');
    }
    const fields = {
      quantity: hasQuantity ? this.amountToPrecision(market.symbol, amount) : undefined,
      quoteOrderQty: this.costToPrecision(market.symbol, cost),
      price: hasPrice ? this.priceToPrecision(market.symbol, price) : undefined,
      timeInForce: needs.includes('timeInForce') ? this.options.defaultTimeInForce : undefined,
      stopPrice: this.priceToPrecision(market.symbol, stopPrice),
    };
    return [fields, this.handleParamString2(query, 'quoteOrderQty', 'cost')[1]];
  }

  /** What a plain market order on spot spends or brings in, where it is sized by that. */
  private quoteQuantity(order: Draft): Str {
    const cost = this.safeString2(order.query, 'quoteOrderQty', 'cost');
    if (order.type === 'MARKET' && order.market.spot && this.options.quoteOrderQty) {
      return this.marketOrderCost(order.side, order.amount, order.price, cost);
    }
    if (cost === undefined) return undefined;
    throw new NotSupported(
      `${this.id} ${order.operation}() does not support the parameter cost for this order`,
    );
  }

  /** Streams sort and sign the fields as they stand, and an absent parameter must not wipe out a field. */
  private withoutAbsent(fields: Dict): Dict {
    const absent = Object.keys(fields).filter((name) => !this.valueIsDefined(fields[name]));
    return this.omit(fields, absent);
  }

  private invalidType(symbol: string, type: OrderType): Error {
    return new InvalidOrder(`${this.id} ${type} is not a valid order type for the ${symbol} market`);
  }

  private lostTerm({ operation, givenType }: Draft, term: string): Error {
    return new NotSupported(`${this.id} ${operation}() does not support ${term} for a ${givenType} order`);
  }
}
