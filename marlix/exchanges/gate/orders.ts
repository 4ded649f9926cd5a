/*
 * Builds, sends and parses orders: single ones, batches, edits and orders that wait for a trigger
 * price. createOrderRequest is the centre: it reads the trigger, then the time in force, and then
 * shapes the request for a contract or a spot market, nesting the order one level deeper when a
 * trigger is present. createOrder, createOrders and the streaming connection share it, and markets
 * must be loaded before it runs. Answers go through parseOrder, which undoes that nesting and
 * brings spot, contract and batch records into one form. Helpers that consume params return the
 * rest of them, and callers must continue with that rest, or a consumed key would reach the
 * exchange.
 */
import {
  ArgumentsRequired,
  BadRequest,
  ExchangeError,
  InvalidOrder,
  NotSupported,
} from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Bool,
  Dict,
  Int,
  Market,
  Num,
  Order,
  OrderRequest,
  OrderSide,
  OrderType,
  Str,
} from '../../base/records.ts';
import type { Routes } from './core.ts';
import { GateTrades } from './trades.ts';

const plainOrders: Routes = {
  spot: 'privateSpotPostOrders',
  swap: 'privateFuturesPostSettleOrders',
  future: 'privateDeliveryPostSettleOrders',
  option: 'privateOptionsPostOrders',
};

/**
 * Options are absent; contractTriggerRequest refuses them before a route is looked up.
 */
const triggerOrders: Routes = {
  spot: 'privateSpotPostPriceOrders',
  swap: 'privateFuturesPostSettlePriceOrders',
  future: 'privateDeliveryPostSettlePriceOrders',
};

/**
 * One table serves words from several fields of an order: its status, the reason why it ended and
 * the `open` field of streams. The reasons matter, because "finished" alone reads as closed while
 * a reason such as "ioc" turns the order into a canceled one.
 */
const orderStatuses = {
  open: 'open',
  _new: 'open',
  inactive: 'open',
  filled: 'closed',
  cancelled: 'canceled',
  liquidated: 'canceled',
  reduce_only: 'canceled',
  position_closed: 'canceled',
  stp: 'canceled',
  price_protect_cancelled: 'canceled',
  unified_check_failed: 'canceled',
  liquidate_cancelled: 'canceled',
  depth_not_enough: 'canceled',
  trader_not_enough: 'canceled',
  small: 'canceled',
  poc: 'canceled',
  fok: 'canceled',
  ioc: 'canceled',
  auto_deleveraged: 'canceled',
  reduce_out: 'canceled',
  mmp_cancelled: 'canceled',
  failed: 'canceled',
  expired: 'canceled',
  invalid: 'canceled',
  finished: 'closed',
  finish: 'closed',
  succeeded: 'closed',
};

/** What spot orders are called in the streams when they borrow or repay. */
const orderTypes = {
  market_borrow: 'market',
  market_repay: 'market',
  limit_borrow: 'limit',
  limit_repay: 'limit',
  limit_borrow_repay: 'limit',
};

/**
 * The numbers go out as `price_type`; contractTriggerRequest allows the range 0 to 2, so a new
 * entry needs that check widened.
 */
const priceTypes = { last: 0, mark: 1, index: 2 };

/**
 * Params that make an order wait; refuseTriggers rejects a batch order holding one of these, or a
 * raw `trigger`.
 */
const triggerPriceKeys = ['triggerPrice', 'stopPrice', 'stopLossPrice', 'takeProfitPrice'];

/** What a trigger order waits for; `isRise` when the price must rise to it. */
interface Trigger {
  /**
   * Kept as a string, so that no digits are lost before it is sent.
   */
  price: string;
  isRise: boolean;
}

/** Placing and editing orders. */
export class GateOrders extends GateTrades {
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    await this.loadMarketsAndAccount();
    const market = this.market(symbol);
    const request = this.createOrderRequest(symbol, type, side, amount, price, params);
    // The request itself tells which table applies: both trigger builders put `trigger` at its top
    // level, and plain orders have none.
    const routes = request.trigger === undefined ? plainOrders : triggerOrders;
    const refusal = 'createOrder() conditional option orders are not supported';
    const response = await this.callRoute(routes, market.type, request, refusal);
    return this.requireOrderId(this.parseOrder(this.recordOf(response), market));
  }

  /** Also for the streaming connection, which takes the same requests. Markets must be loaded. */
  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount?: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const market = this.market(symbol);
    // Works on the params in a fixed order: the trigger prices come out first, then the time in
    // force, and the branches below see what is left.
    const [trigger, ofTrigger] = this.readTrigger(symbol, side, params);
    const [timeInForce, ofTime] = this.readTimeInForce(type, ofTrigger);
    if (type === 'limit' && price === undefined) {
      throw new ArgumentsRequired(`${this.id} createOrder () requires a price argument for ${type} orders`);
    }
    // A caller may also pass the exchange's own `trigger` object. It then stays in the params, and
    // the builders below spread it into the request in place of a computed one.
    const isTrigger = trigger !== undefined || ofTime.trigger !== undefined;
    if (isTrigger && (timeInForce === 'poc' || timeInForce === 'fok')) {
      throw new NotSupported(`${this.id} createOrder() trigger orders can only be GTC or IOC`);
    }
    // A contract order may come without a side when it closes a position, so the side is not
    // checked here as it is for spot.
    if (market.contract) {
      const query = this.refuseUnreadParameters('createOrder', ofTime, 'reduceOnly');
      const others = this.omit(query, 'reduceOnly', 'hedged');
      // A market order on a contract has no type field: it is told by the price "0", which
      // parseOrder reads back together with IOC. `reduce_only` is read from the original params,
      // because reduceOnlyOf looks for the stop-loss and take-profit prices that readTrigger has
      // already removed.
      const order = {
        contract: market.id,
        size: this.contractSize(symbol, side, amount, others),
        price: type === 'market' ? '0' : this.priceToPrecision(symbol, price),
        reduce_only: this.reduceOnlyOf(params),
        tif: timeInForce,
      };
      // Options are sent without a settle currency.
      const settle = market.option ? undefined : market.settleId;
      if (!isTrigger) return this.withClientOrderId({ ...order, settle }, others);
      return this.contractTriggerRequest(market, { ...order, settle }, trigger, others);
    }
    this.checkRequiredArgument('createOrder', side, 'side', ['buy', 'sell']);
    // `cost` is accepted just for a market buy that is placed at once. Elsewhere it is not named
    // as a known param, since the amount there is counted in coins.
    const isByCost = type === 'market' && side === 'buy' && !isTrigger;
    const others = this.refuseUnreadParameters('createOrder', ofTime, ...(isByCost ? ['cost'] : []));
    const [account, query] = this.getMarginMode(isTrigger, others);
    const order = { type, account, side, time_in_force: timeInForce };
    if (isTrigger) return this.spotTriggerRequest(market, order, amount, price, trigger, query);
    // For a market buy the size is what may be spent, not a number of coins.
    const [size, rest] = this.spotAmount(symbol, type, side, amount, price, query);
    const request = {
      currency_pair: market.id,
      ...order,
      amount: size,
      price: type === 'limit' ? this.priceToPrecision(symbol, price) : undefined,
    };
    return this.withClientOrderId(request, rest);
  }

  /** The price that the order waits for, which way it must go, and the params without them. */
  private readTrigger(symbol: string, side: OrderSide, params: Dict): [Trigger | undefined, Dict] {
    // A plain trigger price stands in for a missing stop-loss price, so it takes the stop-loss
    // direction below. It also means that a trigger price together with a take-profit price is
    // refused as two conflicting prices.
    const [triggerPrice, stopLossPrice = triggerPrice, takeProfitPrice, query] =
      this.handleTriggerPricesAndParams(symbol, params);
    if (stopLossPrice !== undefined && takeProfitPrice !== undefined) {
      throw new ExchangeError(
        `${this.id} createOrder() stopLossPrice and takeProfitPrice cannot both be defined`,
      );
    }
    this.refuseSeveralTriggers('createOrder', params);
    const price = stopLossPrice ?? takeProfitPrice;
    if (price === undefined) return [undefined, query];
    // What closes a position may come without a side, which would tell the way.
    const [direction, rest] = this.handleTriggerDirectionAndParams(query, undefined, Boolean(side));
    // A stop-loss buy waits for a rise and a stop-loss sale for a fall; take-profit turns both
    // round. For a sale with a take-profit price both comparisons give false, false equals false,
    // and so the price must rise. An explicit direction replaces this result.
    const isRiseByKind = (side === 'buy') === (takeProfitPrice === undefined);
    return [{ price, isRise: direction === undefined ? isRiseByKind : direction === 'ascending' }, rest];
  }

  /**
   * Post-only, given either as a flag or as "poc", ends up as "poc". Market orders fall back to
   * the `defaultTimeInForce` option, or IOC without it, while limit orders may return undefined
   * and leave the choice to later code.
   */
  private readTimeInForce(type: OrderType, params: Dict): [Str, Dict] {
    const isMarket = type === 'market';
    const own = this.safeStringLowerN(params, ['timeInForce', 'tif', 'time_in_force']);
    const [isPostOnly, rest] = this.handlePostOnly(isMarket, own === 'poc', params);
    const usual = isMarket ? this.safeString(this.options, 'defaultTimeInForce', 'IOC') : undefined;
    const timeInForce = isPostOnly
      ? 'poc'
      : this.handleTimeInForce({ timeInForce: rest.timeInForce ?? usual });
    // A market order fills at once or not at all, so values that would let it rest in the book are
    // refused.
    if (isMarket && (timeInForce === 'poc' || timeInForce === 'gtc')) {
      throw new ExchangeError(
        `${this.id} createOrder () timeInForce for market order can only be "FOK" or "IOC"`,
      );
    }
    return [timeInForce, this.omit(rest, 'timeInForce', 'postOnly')];
  }

  /** With a position for each side, what closes one must say so: else it opens another on the other side. */
  private reduceOnlyOf(params: Dict): Bool {
    // Example: a hedged order with a stop-loss price and no `reduceOnly` gives true, while an
    // explicit false is kept. Without `hedged`, or without either price, the result is
    // `reduceOnly` as given, possibly undefined.
    const closesSide = params.hedged && this.safeValue2(params, 'stopLossPrice', 'takeProfitPrice');
    return closesSide ? this.safeValue2(params, 'reduceOnly', 'reduce_only', true) : params.reduceOnly;
  }

  /** Contracts are counted in whole ones, below zero for a sale; none closes the position. */
  private contractSize(symbol: string, side: OrderSide, amount: Num, params: Dict): number {
    // `close` takes precedence over the amount. Otherwise a sale of 3 gives -3 and a purchase of 3
    // gives 3, and a missing amount counts as 0.
    if (this.safeBool(params, 'close')) return 0;
    const size = this.parseToInt(this.amountToPrecision(symbol, amount ?? 0));
    return side === 'sell' ? -size : size;
  }

  /** A market buy names what it may spend, unless it waits for a trigger. */
  private spotAmount(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price: Num,
    params: Dict,
  ): [Str, Dict] {
    // Sales and limit orders keep the amount in coins and their params as they are.
    if (type !== 'market' || side !== 'buy') return [this.amountToPrecision(symbol, amount), params];
    const costPlace = '(quote quantity) in the amount argument';
    // The cost is worked out from the amount, the price and the params, so the returned rest must
    // replace the params that were passed in.
    const [cost, rest] = this.marketBuyCost(amount, price, params, { costPlace });
    return [this.costToPrecision(symbol, cost), rest];
  }

  /**
   * Used for orders that are placed at once; the trigger builders store the text elsewhere. `text`
   * wins over `clientOrderId`, and a null counts as missing. The request object is changed in
   * place, so callers pass one they have just built.
   */
  private withClientOrderId(request: Dict, params: Dict): Dict {
    const { text, clientOrderId, textIsRequired, ...rest } = params;
    const id: Str = text ?? clientOrderId ?? undefined;
    // The length is measured before the prefix is added: 28 characters without "t-" are accepted
    // and go out as 30.
    if (id !== undefined && id.length > 28) {
      throw new BadRequest(
        `${this.id} createOrder () clientOrderId or text param must be up to 28 characters`,
      );
    }
    if (id !== undefined) request.text = this.ownClientOrderId(id);
    else if (textIsRequired) request.text = `t-${this.uuid16()}`;
    return { ...request, ...rest };
  }

  /** The exchange tells client order ids from its own by how they begin. */
  private ownClientOrderId(id: string): string {
    // Leaves an id that has the prefix alone, so "abc" and "t-abc" both give "t-abc".
    return id.startsWith('t-') ? id : `t-${id}`;
  }

  private contractTriggerRequest(
    market: Market,
    order: Dict,
    trigger: Trigger | undefined,
    params: Dict,
  ): Dict {
    if (market.option) {
      throw new NotSupported(`${this.id} createOrder() conditional option orders are not supported`);
    }
    // These keys are taken out because they are placed by hand below or, like `textIsRequired`,
    // serve this class alone; what is left is spread over the top level.
    const { text, clientOrderId, textIsRequired, price_type, triggerPriceType, close, auto_size, ...rest } =
      params;
    // The settle currency belongs beside `initial`, not inside it.
    const { settle, ...initial } = order;
    // A numeric `price_type` wins over the name in `triggerPriceType`. "mark" gives 1, and with
    // neither given the result is 0, the last price.
    const priceType = this.safeInteger(
      params,
      'price_type',
      this.safeInteger(priceTypes, triggerPriceType, 0),
    );
    if (priceType < 0 || priceType > 2) {
      throw new BadRequest(
        `${this.id} createOrder () price_type should be 0 latest deal price, 1 mark price, 2 index price`,
      );
    }
    // The rest comes last on purpose: when `trigger` is undefined, a raw one among the params
    // fills its place. Rule 1 stands for a rise to the price and 2 for a fall.
    return {
      initial: { ...initial, close, auto_size, text: text ?? clientOrderId ?? undefined },
      settle,
      trigger: trigger && { price_type: priceType, price: trigger.price, rule: trigger.isRise ? 1 : 2 },
      ...rest,
    };
  }

  private spotTriggerRequest(
    market: Market,
    order: Dict,
    amount: Num,
    price: Num,
    trigger: Trigger | undefined,
    params: Dict,
  ): Dict {
    // Must run before the amount is used below, as it decides whether the amount may be read as
    // coins at all.
    const query = this.refuseCostAsAmount(order, params);
    const { text, clientOrderId, textIsRequired, expiration, ...rest } = query;
    // The order to place sits under `put`, and the client order id goes inside `trigger`, where
    // parseOrder looks for it when the order has no text of its own. The expiration falls back to
    // the createOrder options. A raw `trigger` among the params replaces the computed one, as it
    // is spread last.
    return {
      put: {
        ...order,
        price: this.priceToPrecision(market.symbol, price),
        amount: this.amountToPrecision(market.symbol, amount),
        time_in_force: order.time_in_force ?? 'gtc',
      },
      market: market.id,
      trigger: trigger && {
        price: trigger.price,
        rule: trigger.isRise ? '>=' : '<=',
        expiration: expiration ?? this.safeInteger(this.options.createOrder, 'expiration'),
        text: text ?? clientOrderId ?? undefined,
      },
      ...rest,
    };
  }

  /** Orders that wait are counted in coins: of an `amount` that is to be spent, 100 USDT, it would make 100 coins. */
  private refuseCostAsAmount({ type, side }: Dict, params: Dict): Dict {
    if (type !== 'market' || side !== 'buy') return params;
    const option = 'createMarketBuyOrderRequiresPrice';
    // The option counts as true unless the params or the options say otherwise, so a waiting
    // market buy is normally allowed and its amount taken as coins.
    const [isInCoins, rest] = this.handleOptionAndParams(params, 'createOrder', option, true);
    if (isInCoins) return rest;
    throw new NotSupported(
      `${this.id} createOrder() counts a market buy that waits in coins, but ${option} is false: the amount would be a cost`,
    );
  }

  /** Orders that the exchange refuses come back as rejected ones. */
  override async createOrders(orders: OrderRequest[], params: Dict = {}) {
    await this.loadMarketsAndAccount();
    // Comes before the first symbol is read below: an empty list throws here, which is what makes
    // `orders[0]!` valid.
    const requests = this.createOrdersRequest(orders, params);
    // The whole batch goes to one endpoint, so the first market decides for the rest.
    const isSpot = this.market(orders[0]!.symbol).spot;
    const response = isSpot
      ? await this.privateSpotPostBatchOrders(requests)
      : await this.privateFuturesPostSettleBatchOrders(requests);
    return this.parseBatch('createOrders', response);
  }

  /**
   * In the order of the answer, which is that of what was asked: nothing else tells which entry was refused. Any answer
   * but a list would be read as orders by their ids.
   */
  protected parseBatch(methodName: string, response: unknown, market?: Market): Order[] {
    // An answer that is not a list yields no entries, and requireOrderIds is then left to judge an
    // empty result.
    const outcomes = Array.isArray(response) ? response : [];
    return this.requireOrderIds(
      this.parseEach(outcomes, (raw) => this.parseOrder(raw, market)),
      methodName,
    );
  }

  createOrdersRequest(orders: OrderRequest[], params: Dict = {}): Dict[] {
    if (orders.length === 0) {
      throw new BadRequest(`${this.id} createOrders() requires at least one order`);
    }
    // Ten orders pass and eleven are refused, before any request is built.
    if (orders.length > 10) {
      throw new BadRequest(`${this.id} createOrders() accepts a maximum of 10 orders at a time`);
    }
    const symbols = orders.map(({ symbol }) => symbol);
    const [first] = this.marketSymbols(symbols, undefined, false, true, true);
    const { future, option } = this.market(first);
    if (future || option) {
      throw new NotSupported(`${this.id} createOrders() does not support futures or options markets`);
    }
    return orders.map(({ symbol, type, side, amount, price, params: own }) => {
      // Params of the whole batch win over those of a single order. Merging first also lets the
      // trigger check below cover both sources.
      const query = { ...own, ...params, textIsRequired: true };
      this.refuseTriggers('createOrders', query);
      return this.createOrderRequest(symbol, type, side, amount, price, query);
    });
  }

  /** Only single requests over REST place orders that wait. */
  protected refuseTriggers(methodName: string, params: Dict): void {
    if (this.safeValueN(params, [...triggerPriceKeys, 'trigger']) === undefined) return;
    throw new NotSupported(
      `${this.id} ${methodName}() does not support advanced order properties (stopPrice, takeProfitPrice, stopLossPrice)`,
    );
  }

  override async createMarketBuyOrderWithCost(symbol: string, cost: number, params: Dict = {}) {
    return this.createSpotOrderWithCost(symbol, 'buy', cost, params);
  }

  /**
   * The side may stay empty because `close` makes contractSize return 0 without looking at it. A
   * swap position thus goes out as size 0 with price "0".
   */
  override async closePosition(symbol: string, side: OrderSide = '', params: Dict = {}) {
    return this.createOrder(symbol, 'market', side, 0, undefined, { close: true, ...params });
  }

  override async editOrder(
    id: string,
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount?: Num,
    price?: Num,
    params: Dict = {},
  ) {
    await this.loadMarketsAndAccount();
    const market = this.market(symbol);
    const request = this.editOrderRequest(id, symbol, type, side, amount, price, params);
    // Other contract types have been refused by editOrderRequest, so what is not spot here is a
    // swap.
    const response = market.spot
      ? await this.privateSpotPatchOrdersOrderId(request)
      : await this.privateFuturesPutSettleOrdersOrderId(request);
    return this.requireOrderId(this.parseOrder(this.recordOf(response), market), 'editOrder');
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
    if (market.future || market.option) {
      throw new NotSupported(`${this.id} editOrder() does not support ${market.type} markets`);
    }
    const [orderId, others] = this.readOrderId('editOrder', id, params);
    const [product, query] = this.handleProductAndParams('editOrder', market, others);
    const [spotAccount, rest] = this.getMarginMode(false, this.refuseUnreadParameters('editOrder', query));
    // A unified account is kept for swaps too; otherwise the account of a swap follows from the
    // product.
    const account =
      market.spot || spotAccount === 'unified' ? spotAccount : this.convertTypeToAccount(product);
    if (account === 'spot' && type !== 'limit') {
      throw new InvalidOrder(
        `${this.id} editOrder() does not support ${type} orders for ${market.type} markets`,
      );
    }
    const size = this.amountToPrecision(symbol, amount);
    const request: Dict = {
      order_id: orderId,
      currency_pair: market.id,
      account,
      price: this.priceToPrecision(symbol, price),
    };
    // Spot takes the unsigned size under `amount`, while a swap takes a signed number under
    // `size`.
    if (market.spot) return { ...request, amount: size, ...rest };
    // The sign of the size is its side: without one a sale would turn into a purchase.
    if (size !== undefined) this.checkRequiredArgument('editOrder', side, 'side', ['buy', 'sell']);
    // The sign is put before the text and then turned into a number: a sale of "5" gives -5. A
    // missing amount stays undefined, so an edit of the price alone sends no size.
    const signedSize = size && this.parseToNumeric(side === 'sell' ? `-${size}` : size);
    return { ...request, size: signedSize, settle: market.settleId, ...this.omit(rest, 'hedged') };
  }

  /** The client order id of the params goes before the exchange's own. */
  protected readOrderId(methodName: string, id: Str, params: Dict): [id: string, params: Dict] {
    // `text` is looked at before `clientOrderId`, and both leave the params so that they are not
    // sent a second time. "abc" is looked up as "t-abc", the form under which a plain order was
    // placed.
    const clientOrderId = this.safeString2(params, 'text', 'clientOrderId');
    const rest = this.omit(params, 'text', 'clientOrderId');
    if (clientOrderId) return [this.ownClientOrderId(clientOrderId), rest];
    // Without an id the address would be that of all orders.
    if (!id) throw new ArgumentsRequired(`${this.id} ${methodName}() requires an id argument`);
    return [id, rest];
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  /** Reads an order, a trigger order, which holds the order to place within it, and what became of one of a batch. */
  override parseOrder(raw: Dict, givenMarket?: Market): Order {
    // Spot records name their pair in `currency_pair`, or in `market` for trigger orders; contract
    // records have neither key.
    const marketType = 'currency_pair' in raw || 'market' in raw ? 'spot' : 'contract';
    const inner = this.safeDict2(raw, 'put', 'initial', {});
    // Lifts the fields of the nested order to the top level. Fields of the outer record win, so
    // its own id and status are not hidden by the nested ones.
    const order: Dict = { ...inner, ...raw };
    order.type = this.translate(orderTypes, this.safeString(order, 'type'));
    const contract = this.safeString(order, 'contract');
    // How an order has ended may be "unknown".
    const stateKeys = raw.finish_as === 'unknown' ? ['status'] : ['finish_as', 'status', 'open'];
    const marketId = this.safeString2(raw, 'currency_pair', 'market') ?? contract;
    // Lists of all markets come without one, and the cost depends on the size of the contract.
    const market = this.safeMarket(marketId, givenMarket, '_', marketType);
    const { symbol } = market;
    const id = this.safeString(raw, 'id');
    // Strictly false, because single orders have no such field and must go on to be parsed.
    if (raw.succeeded === false) {
      return this.rejectedOrder(raw, market, id, this.safeString(raw, 'text'));
    }
    const trigger = this.safeDict(raw, 'trigger');
    const timeInForce = this.safeStringUpper2(order, 'time_in_force', 'tif');
    const [sideOfSize, amount] = this.sideAndSize(this.safeString2(order, 'amount', 'size'));
    const price = this.safeString(order, 'price');
    // Contract records carry no type, so this pair of values, the one createOrderRequest sends for
    // a default market order, marks a market order.
    const isMarket = price === '0' && timeInForce === 'IOC';
    const triggerPrice = this.safeString(trigger, 'price');
    // The spread of parseFilling stands after `price` so that it can blank the price of a spot
    // market buy.
    const parsed = this.safeOrder(
      {
        id,
        clientOrderId: this.safeString(order, 'text') ?? this.safeString(trigger, 'text'),
        timestamp: this.timeOf(raw, 'create_time_ms', 'create_time', 'ctime'),
        lastTradeTimestamp: this.timeOf(raw, 'update_time_ms', 'update_time', 'finish_time'),
        status: this.parseOrderStatus(this.safeStringN(raw, stateKeys)),
        symbol,
        type: contract ? (isMarket ? 'market' : 'limit') : order.type,
        timeInForce: timeInForce === 'POC' ? 'PO' : timeInForce,
        postOnly: timeInForce === 'POC',
        reduceOnly: this.safeBool(order, 'is_reduce_only'),
        side: contract ? sideOfSize : this.safeString(order, 'side'),
        price,
        triggerPrice,
        ...this.parseFilling(order, amount, triggerPrice),
        fees: this.parseOrderFees(raw),
        info: raw,
      },
      market,
    );
    // Closed tells here that the trigger order is done waiting, not that the order it placed was
    // filled, so the fill is taken out.
    if (this.omitZero(triggerPrice) && parsed.status === 'closed') return this.withoutFill(parsed);
    return contract && !givenMarket?.spot ? this.withKnownCost(parsed) : parsed;
  }

  private timeOf(raw: Dict, millisecondsKey: string, ...keys: [string, string]): Int {
    // The millisecond field is used as it is; the other keys are converted, and just when that
    // field is missing.
    return this.safeInteger(raw, millisecondsKey) ?? this.parseTime(this.safeString2(raw, ...keys));
  }

  private parseFilling(order: Dict, amount: Str, triggerPrice: Str): Dict {
    // A waiting order has filled nothing, so its full amount remains. A trigger price of zero
    // counts as none.
    if (this.omitZero(triggerPrice) !== undefined) {
      return { amount, remaining: amount, cost: '0' };
    }
    // Contract sales count below zero, so the sign is dropped here; the side already holds it.
    const left = Precise.stringAbs(this.safeString(order, 'left'));
    const cost = Precise.stringAbs(this.safeString(order, 'filled_total'));
    const average = this.safeString(order, 'avg_deal_price');
    const filled = this.safeString(order, 'filled_amount');
    // The account field tells spot records from contract ones.
    const isSpot = order.account !== undefined;
    if (!isSpot)
      return { amount, remaining: left, cost, average: average ?? this.safeString(order, 'fill_price') };
    if (order.type !== 'market' || order.side !== 'buy') return { amount, remaining: left, cost, average };
    // A market buy is counted in what it may spend, beside the coins that it has bought.
    const remaining = Precise.stringDiv(left, average);
    return {
      price: undefined,
      amount: filled ? Precise.stringAdd(filled, remaining) : Precise.stringDiv(amount, average),
      filled,
      remaining,
      cost: cost ?? Precise.stringSub(amount, left),
      average,
    };
  }

  /**
   * An order can bear several fees at once, in different currencies. A rebate is money returned,
   * so it is listed as a negative cost: "0.1" becomes "-0.1". Entries whose cost is missing are
   * dropped at the end.
   */
  private parseOrderFees(raw: Dict): Dict[] {
    const feeOf = (costKey: string, currencyKey: string) => ({
      cost: this.safeString(raw, costKey),
      currency: this.safeCurrencyCode(this.safeString(raw, currencyKey)),
    });
    const rebate = feeOf('rebated_fee', 'rebated_fee_currency');
    const fees = [
      { cost: this.safeString(raw, 'gt_fee'), currency: 'GT' },
      feeOf('fee', 'fee_currency'),
      { ...rebate, cost: Precise.stringNeg(rebate.cost) },
    ];
    return fees.filter(({ cost }) => cost !== undefined);
  }
}
