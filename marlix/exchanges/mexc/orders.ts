/*
 * Turns a unified order call into a request for the spot or the contract endpoints, and the answer
 * back into an order. createOrder loads the markets, splits the margin mode from the parameters
 * and branches on `market.spot`. Each branch has its own request builder, which takes out the
 * parameters it understands and hands the others to refuseUnreadParameters. checkNewOrder runs the
 * same builders without sending, and createOrders runs the spot builder once for each order. The
 * builders work on a market that is already resolved, so the markets have to be loaded before they
 * are called.
 */
import { ArgumentsRequired, InvalidOrder, NotSupported } from '../../base/errors.ts';
import { givenParameters } from '../../base/givenParameters.ts';
import type {
  Dict,
  Market,
  Num,
  Order,
  OrderRequest,
  OrderSide,
  OrderType,
  Str,
} from '../../base/records.ts';
import { openTypes } from './core.ts';
import { MexcOrderQueries } from './orderQueries.ts';

/**
 * On the spot market the time in force is sent as the order type itself. The keys are in upper
 * case because the caller's value is put in upper case before the lookup.
 */
const typesOfTimeInForce = { IOC: 'IMMEDIATE_OR_CANCEL', FOK: 'FILL_OR_KILL' };

/**
 * A market order named by word becomes 6, while MARKET below is 5. The code treats both as market
 * orders by testing for `>= MARKET`, so a new code above 5 would count as one too.
 */
const contractTypes = { limit: 1, market: 6 };
const contractTypesOfTimeInForce = { IOC: 3, FOK: 4 };
const POST_ONLY = 2;
/** Trigger orders know only this kind of market order. */
const MARKET = 5;

/**
 * The side sent for a contract says both the direction and whether a position is opened or closed.
 * A plain sell is 3, and a reduce-only sell is 4.
 */
const openingSides = { buy: 1, sell: 3 };
const closingSides = { buy: 2, sell: 4 };

/**
 * Any of these makes the spot builder refuse the order. The contract path reads just the first two
 * as its trigger price.
 */
const triggerPrices = ['triggerPrice', 'stopPrice', 'stopLossPrice', 'takeProfitPrice'];
const triggerPriceTypes = { last: 1, mark: 2, index: 3 };

/** Places orders on the spot market and on contracts. */
export class MexcOrders extends MexcOrderQueries {
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    // Has to come first, since the market is looked up among those that were loaded.
    await this.loadMarkets();
    const market = this.market(symbol);
    const [marginMode, query] = this.handleMarginModeAndParams('createOrder', params);
    return market.spot
      ? this.createSpotOrder(market, type, side, amount, price, marginMode, query)
      : this.createSwapOrder(market, type, side, amount, price, marginMode, query);
  }

  /**
   * Builds the request and throws it away, so whatever the builder would refuse is refused here
   * too, with no order sent.
   */
  protected override async checkNewOrder(
    ...[symbol, type, side, amount, price, params]: Parameters<MexcOrders['createOrder']>
  ) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const [marginMode, query] = this.handleMarginModeAndParams('createOrder', params);
    // Both builders take the same arguments in the same order, which lets one call serve either. A
    // change to one signature has to be made in the other as well.
    const requestOf = market.spot ? 'createSpotOrderRequest' : 'createSwapOrderRequest';
    this[requestOf](market, type, side, amount, price, marginMode, query);
  }

  override async createMarketBuyOrderWithCost(symbol: string, cost: number, params: Dict = {}) {
    return this.createSpotOrderWithCost(symbol, 'buy', cost, params);
  }

  override async createMarketSellOrderWithCost(symbol: string, cost: number, params: Dict = {}) {
    return this.createSpotOrderWithCost(symbol, 'sell', cost, params);
  }

  async createSpotOrder(
    market: Market,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    marginMode?: Str,
    params: Dict = {},
  ): Promise<Order> {
    // Taken out before the request is built, so that `test` is not met there as an unread
    // parameter.
    const [isTest, query] = this.handleParamBool(params, 'test', false);
    const request = this.createSpotOrderRequest(market, type, side, amount, price, marginMode, query);
    const response = isTest
      ? await this.spotPrivatePostOrderTest(request)
      : await this.spotPrivatePostOrder(request);
    const order = this.parseOrder(response, market);
    // Side and type are set back to the caller's words, because the type sent may differ: a
    // post-only `limit` order goes out as LIMIT_MAKER but is returned as `limit`. Price and amount
    // only fill gaps in the answer.
    order.side = side;
    order.type = type;
    order.price ??= price;
    // An amount of 0 says nothing about the order's size, so it is left undefined.
    order.amount ??= amount || undefined;
    // The answer to a test is not required to carry an order id.
    return isTest ? order : this.requireOrderId(order);
  }

  /**
   * Settles one exchange type from the type, post-only and time in force, then sizes the order
   * either by quantity or by cost. Post-only wins over the time in force, which wins over the
   * type: `limit` with `ioc` goes out as IMMEDIATE_OR_CANCEL. The remaining parameters are spread
   * last, so they override computed fields of the same name.
   */
  createSpotOrderRequest(
    market: Market,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    marginMode?: Str,
    params: Dict = {},
  ): Dict {
    this.checkSpotMarginMode('createOrder', marginMode);
    // The exchange would ignore the price to wait for, and carry the order out at once.
    if (this.safeValueN(params, triggerPrices) !== undefined) {
      throw new NotSupported(`${this.id} createOrder() supports trigger orders for contracts only`);
    }
    const { symbol } = market;
    const upperType = type.toUpperCase();
    const isMarket = upperType === 'MARKET';
    const [isPostOnly, query] = this.handlePostOnly(isMarket, upperType === 'LIMIT_MAKER', params);
    const timeInForce = this.safeStringUpper(query, 'timeInForce', '');
    // A market order is immediate by nature, so IOC leaves its type alone. Without this it would
    // turn into IMMEDIATE_OR_CANCEL and be refused by the type check below.
    const isImmediateAnyway = isMarket && timeInForce === 'IOC';
    const typeOfTimeInForce = isImmediateAnyway
      ? upperType
      : this.safeString(typesOfTimeInForce, timeInForce);
    // A time in force that the table does not know is reported by name instead of being silently
    // dropped.
    if (typeOfTimeInForce === undefined) this.refuseUnreadParameters('createOrder', { timeInForce });
    const ownType = isPostOnly ? 'LIMIT_MAKER' : (typeOfTimeInForce ?? upperType);
    // Only a plain limit order may change its type on the way. A market order with FOK would
    // become FILL_OR_KILL, so it is refused.
    if (upperType !== 'LIMIT' && upperType !== ownType) {
      throw new NotSupported(`${this.id} createOrder() cannot place a ${type} order as ${ownType}`);
    }
    if (!isMarket) this.checkRequiredArgument('createOrder', price ?? params.price, 'price');
    const givenCost = this.safeString2(query, 'cost', 'quoteOrderQty');
    // Only market orders can be sized by cost. Once there is a cost, `quantity` stays undefined
    // and `quoteOrderQty` carries the size.
    const cost = isMarket ? this.marketOrderCost(side, amount, price, givenCost) : undefined;
    const { clientOrderId } = query;
    // `cost` is removed for market orders alone, because no other type has used it by now. It then
    // reaches refuseUnreadParameters with the rest.
    const unread = this.omit(
      query,
      'quoteOrderQty',
      'timeInForce',
      'clientOrderId',
      'type',
      isMarket ? 'cost' : [],
    );
    const rest = this.refuseUnreadParameters('createOrder', unread);
    const quantity = cost === undefined ? this.amountToPrecision(symbol, amount) : undefined;
    const quoteOrderQty = this.costToPrecision(symbol, cost);
    // Only a purchase can name what it spends in place of the amount.
    const size = cost === undefined || side === 'buy' ? (quantity ?? quoteOrderQty) : amount;
    this.checkRequiredArgument('createOrder', size, 'amount');
    return {
      symbol: market.id,
      side: side.toUpperCase(),
      type: ownType,
      quantity,
      quoteOrderQty,
      price: this.priceToPrecision(symbol, price),
      newClientOrderId: clientOrderId,
      ...rest,
    };
  }

  async createSwapOrder(
    market: Market,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    marginMode?: Str,
    params: Dict = {},
  ): Promise<Order> {
    const request = this.createSwapOrderRequest(market, type, side, amount, price, marginMode, params);
    // A trigger price in the finished request decides the endpoint: orders that wait go to the
    // plan order endpoint, the others to the ordinary one.
    const response =
      request.triggerPrice === undefined
        ? await this.contractPrivatePostOrderCreate(request)
        : await this.contractPrivatePostPlanorderPlaceV2(request);
    // The id may lie in `data.orderId` or be `data` itself: both `{ data: { orderId: '12' } }` and
    // `{ data: '12' }` give '12'. Only the first form can bring a timestamp.
    const order = {
      id: this.safeString(response.data, 'orderId') ?? this.safeString(response, 'data'),
      clientOrderId: request.externalOid,
      timestamp: this.safeInteger(response.data, 'ts'),
      symbol: market.symbol,
      info: response,
    };
    return this.requireOrderId(this.safeOrder(order, market));
  }

  /**
   * Works in stages, each passing on the parameters it did not take: first the type code, then the
   * trigger, then the check of what is left. Trigger fields and remaining parameters are spread
   * over the basic request in that order.
   */
  private createSwapOrderRequest(
    market: Market,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    marginMode?: Str,
    params: Dict = {},
  ): Dict {
    const { symbol } = market;
    const [typeCode, afterType] = this.contractTypeAndParams(type, params);
    // Holds for codes 5 and 6, which need no price and are sent without one.
    const isMarket = typeCode >= MARKET;
    // An order may take the best price of the book instead.
    const anyPrice = price ?? params.price ?? params.bboTypeNum;
    if (!isMarket) this.checkRequiredArgument('createOrder', anyPrice, 'price');
    const vol = this.amountToPrecision(symbol, amount);
    this.checkRequiredArgument('createOrder', vol, 'amount');
    // `externalOid` wins when the caller gives both names of the client's order id.
    const { reduceOnly, hedged, clientOrderId, externalOid = clientOrderId } = afterType;
    // openTypeOf gets the original `params` and only reads them, so `openType` and `leverage` stay
    // among the parameters checked at the end. `positionMode` is sent for hedged orders only.
    const request = {
      symbol: market.id,
      vol: Number(vol),
      type: typeCode,
      openType: this.openTypeOf(marginMode, params),
      price: isMarket ? undefined : this.parseNumber(this.priceToPrecision(symbol, price)),
      positionMode: hedged ? 1 : undefined,
      side: (reduceOnly ? closingSides : openingSides)[side as 'buy' | 'sell'],
      externalOid,
    };
    // A market order given as 6 waits as 5, while other codes are kept: a post-only order waits as
    // 2.
    const waitingType = isMarket ? MARKET : typeCode;
    const [trigger, afterTrigger] = this.triggerAndParams(symbol, waitingType, side, afterType);
    const unread = this.omit(afterTrigger, 'reduceOnly', 'hedged', 'clientOrderId', 'externalOid');
    return { ...request, ...trigger, ...this.refuseUnreadParameters('createOrder', unread) };
  }

  /**
   * A named margin mode wins over a numeric `openType`, and with neither the order is cross. A
   * name missing from `openTypes` yields undefined and is refused, as is an isolated order without
   * leverage.
   */
  private openTypeOf(marginMode: Str, params: Dict): number {
    const openType =
      marginMode === undefined
        ? this.safeInteger(params, 'openType', openTypes.cross)
        : this.safeInteger(openTypes, marginMode);
    if (openType === undefined) {
      throw new ArgumentsRequired(
        `${this.id} createSwapOrder() marginMode parameter should be either "cross" or "isolated"`,
      );
    }
    if (openType === openTypes.isolated && this.safeInteger(params, 'leverage') === undefined) {
      throw new ArgumentsRequired(
        `${this.id} createSwapOrder() requires a leverage parameter for isolated margin orders`,
      );
    }
    return openType;
  }

  /** The exchange counts its order types; callers may pass the number itself. */
  private contractTypeAndParams(type: OrderType, params: Dict): [code: number, params: Dict] {
    const named = this.safeInteger(contractTypes, type);
    // Wrapping the type in a list lets safeInteger convert it: '3' gives 3, while an unknown word
    // falls back to 0 and fails the range check.
    const code = named ?? this.safeInteger([type], 0, 0);
    if (code < 1 || code > 6) {
      throw new InvalidOrder(
        `${this.id} createSwapOrder() order type must either limit, market, or 1 for limit orders, 2 for post-only orders, 3 for IOC orders, 4 for FOK orders, 5 for market orders or 6 to convert market price to current price`,
      );
    }
    const [isPostOnly, query] = this.handlePostOnly(type === 'market', code === POST_ONLY, params);
    const timeInForce = this.safeStringUpper(query, 'timeInForce', '');
    const isImmediateAnyway = code >= MARKET && timeInForce === 'IOC';
    const ofTime = isImmediateAnyway ? code : this.safeInteger(contractTypesOfTimeInForce, timeInForce);
    if (ofTime === undefined) this.refuseUnreadParameters('createOrder', { timeInForce });
    const ownCode = isPostOnly ? POST_ONLY : (ofTime ?? code);
    // Only code 1 may be changed by post-only or time in force. `limit` with FOK becomes 4, but 3
    // with FOK is refused, since 3 and 4 contradict each other. `market` with IOC stays 6.
    if (code === contractTypes.limit || code === ownCode) return [ownCode, this.omit(query, 'timeInForce')];
    throw new NotSupported(`${this.id} createOrder() cannot place a ${type} order as type ${ownCode}`);
  }

  /**
   * Gives the fields that make an order wait, together with the parameters left over. Without a
   * trigger price the first part is undefined, and spreading it adds nothing to the request. A
   * trigger price of 0 counts as none and stays among the parameters.
   */
  private triggerAndParams(
    symbol: string,
    orderType: number,
    side: OrderSide,
    params: Dict,
  ): [trigger: Dict | undefined, params: Dict] {
    const triggerPrice = this.safeNumber2(params, 'triggerPrice', 'stopPrice');
    if (!triggerPrice) return [undefined, params];
    const query = this.omit(params, 'triggerPrice', 'stopPrice');
    const [direction, afterDirection] = this.handleTriggerDirectionAndParams(
      query,
      'triggerType',
      side === 'buy',
    );
    const priceType = this.safeString(afterDirection, 'triggerPriceType', 'last');
    // Only a descending direction gives 2; any other result gives 1. For `trend`, `mark` gives 2,
    // and a price type missing from the table falls back to 1, the same as `last`.
    const trigger = {
      triggerPrice: this.priceToPrecision(symbol, triggerPrice),
      triggerType: direction === 'descending' ? 2 : 1,
      // Seven days, the longest: after 24 hours the position would be without its stop.
      executeCycle: 2,
      trend: this.safeInteger(triggerPriceTypes, priceType, 1),
      orderType,
    };
    return [trigger, this.omit(afterDirection, 'triggerPriceType')];
  }

  override async createOrders(orders: OrderRequest[], params: Dict = {}) {
    this.refuseUnreadParameters('createOrders', params);
    await this.loadMarkets();
    // A single contract in the list refuses the whole batch before anything is sent.
    if (orders.some(({ symbol }) => !this.market(symbol).spot)) {
      throw new NotSupported(`${this.id} createOrders() is only supported for spot markets`);
    }
    const market = this.marketOfBatch('createOrders', orders);
    const { defaultMarginMode, recvWindow } = params;
    const shared = givenParameters({ defaultMarginMode });
    const requests = orders.map(({ type, side, amount, price, params: own }) => {
      // An order's own parameters are spread last, so its `defaultMarginMode` wins over the one
      // shared by the batch.
      const [marginMode, query] = this.handleMarginModeAndParams('createOrder', { ...shared, ...own });
      // This builder throws on an order it refuses, so one bad order keeps the whole batch from
      // being sent.
      return this.createSpotOrderRequest(market, type, side, amount, price, marginMode, query);
    });
    const response = await this.spotPrivatePostBatchOrders({
      batchOrders: this.json(requests),
      ...givenParameters({ recvWindow }),
    });
    // An answer that is not a list holds no orders to parse, so requireOrderIds is given an empty
    // list.
    return this.requireOrderIds(Array.isArray(response) ? this.parseOrders(response, market) : []);
  }
}
