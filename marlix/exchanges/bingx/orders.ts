/*
 * Sends new and replacement orders to the endpoint that fits their market, and turns the answers
 * into unified orders. The placing methods load the markets first, since building a request looks
 * up the symbol, and build their requests with the inherited `createOrderRequest`. The answers go
 * through `parseOrder`, which also understands the short keys of the stream, and then through a
 * check that an order id came back; a test order skips that check. Replacing takes an extra step:
 * terms of the old order are looked up and merged before the request is built a second time.
 */
import { ArgumentsRequired, InvalidOrder, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Bool,
  Dict,
  Market,
  Num,
  Order,
  OrderRequest,
  OrderSide,
  OrderType,
  Str,
} from '../../base/records.ts';
import { BingxOrderRequests } from './orderRequests.ts';

/**
 * These are names of methods on this object, called by key in `createOrder`. `as const` keeps them
 * as literals, so that the compiler can check the call.
 */
const orderEndpoints = {
  spot: 'spotV1PrivatePostTradeOrder',
  linear: 'swapV2PrivatePostTradeOrder',
  inverse: 'cswapV1PrivatePostTradeOrder',
  twap: 'swapV1PrivatePostTwapOrder',
  test: 'swapV2PrivatePostTradeOrderTest',
} as const;

/**
 * The keys are in lower case because `parseOrder` lowers the type before it is looked up; those of
 * the statuses are in upper case for the same reason.
 */
const orderTypes = {
  trigger_market: 'market',
  trigger_limit: 'limit',
  stop_limit: 'limit',
  stop_market: 'market',
  take_profit_market: 'market',
  stop: 'limit',
};

/**
 * Both spellings of cancelled and of partially filled occur. An order filled in part whose
 * remainder failed or was cancelled counts as `canceled`, not `closed`.
 */
const orderStatuses = {
  NEW: 'open',
  PENDING: 'open',
  PARTIALLY_FILLED: 'open',
  PARTIALLYFILLED: 'open',
  RUNNING: 'open',
  CANCELING: 'open',
  FILLED: 'closed',
  CANCELED: 'canceled',
  CANCELLED: 'canceled',
  FAILED: 'canceled',
  PARTIALLYFILLEDANDRESIDUEFAILED: 'canceled',
  PARTIALLYFILLEDANDRESIDUECANCELLED: 'canceled',
  EXPIRED: 'expired',
};

/** With one position for each side: what closes it. */
const closingSides = { LONG: 'sell', SHORT: 'buy' };

const isTwap = (type: OrderType) => type.toUpperCase() === 'TWAP';

/** Places and replaces orders, and reads what the exchange tells of them. */
export class BingxOrders extends BingxOrderRequests {
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Promise<Order> {
    await this.loadMarkets();
    // `test` is taken out before the request is built, so it isn't sent as a field of the order.
    const market = this.market(symbol);
    // Spot has no endpoint for tests: there the parameter stays, and is refused.
    const [isTest, query] = market.spot ? [false, params] : this.handleParamBool(params, 'test');
    const request = this.createOrderRequest(symbol, type, side, amount, price, query);
    // A TWAP order on spot or on an inverse swap never gets this far, as building its request
    // throws. A test goes to the test endpoint whatever the route says.
    const route = isTwap(type) ? 'twap' : this.familyOf(market);
    const response = await this[orderEndpoints[isTest ? 'test' : route]](request);
    // The answer for an inverse swap has no envelope.
    const order = this.parseOrder(market.inverse ? this.recordOf(response) : this.orderOf(response), market);
    // A test order is returned as parsed, without asking for an id.
    return isTest ? order : this.requireOrderId(order);
  }

  override async createMarketBuyOrderWithCost(symbol: string, cost: number, params: Dict = {}) {
    return this.createSpotOrderWithCost(symbol, 'buy', cost, params);
  }

  override async createMarketSellOrderWithCost(symbol: string, cost: number, params: Dict = {}) {
    return this.createSpotOrderWithCost(symbol, 'sell', cost, params);
  }

  /** All of one kind: spot, linear or inverse. The parameter `sync` has spot orders placed one after the other. */
  override async createOrders(orders: OrderRequest[], params: Dict = {}) {
    await this.loadMarkets();
    this.refuseUnreadParameters('createOrders', params);
    // `markets[index]` below pairs markets with orders by position, so the symbols must keep the
    // order of the list and its duplicates.
    const symbols = this.marketSymbols(
      orders.map(({ symbol }) => symbol),
      undefined,
      false,
      true,
      true,
    );
    const markets = this.marketsForSymbols(symbols);
    // The first market speaks for the whole batch and picks the endpoint and the limit: five swap
    // orders pass, six throw.
    const isSpot = markets[0]!.spot;
    if (!isSpot && orders.length > 5) {
      throw new InvalidOrder(
        `${this.id} createOrders() can not create more than 5 orders at once for swap markets`,
      );
    }
    // The requests are all built before anything is sent, so one bad order throws while none has
    // been placed.
    const requests = orders.map(({ symbol, type, side, amount, price, params: own }) => {
      this.refuseTwap('createOrders', isTwap(type));
      return this.createOrderRequest(symbol, type, side, amount, price, own);
    });
    const response = isSpot
      ? await this.spotV1PrivatePostTradeBatchOrders({
          data: this.json(requests),
          sync: params.sync === true || undefined,
        })
      : await this.swapV2PrivatePostTradeBatchOrders({ batchOrders: this.json(requests) });
    // Answers are matched to markets by their position too. An entry without an id stays in the
    // list with the status of a refusal, so the caller can see which order failed.
    const results = this.safeRecords(response.data, 'orders').map((raw, index) => {
      const order = this.parseOrder(raw, markets[index]);
      return order.id ? order : { ...order, status: this.statusOfRefusal(raw, markets[index]) };
    });
    return this.requireOrderIds(results);
  }

  /** The exchange cancels the order and places a new one: go on with the `id` of the result. */
  override async editOrder(
    id: string,
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount?: Num,
    price?: Num,
    params: Dict = {},
  ): Promise<Order> {
    await this.loadMarkets();
    const market = this.market(symbol);
    this.checkRequiredArgument('editOrder', type, 'type');
    this.checkRequiredArgument('editOrder', side, 'side', ['buy', 'sell']);
    this.refuseTwap('editOrder', isTwap(type));
    // Looks for the old order's client id under whatever name the caller used, such as
    // `cancelClientOrderId` or `cancelClientOrderID`. An empty value doesn't count.
    const named = Object.keys(params).find((name) => /^cancel\w*id$/i.test(name) && params[name]);
    if (!id && !named) throw new ArgumentsRequired(`${this.id} editOrder() requires an id argument`);
    // Called twice: first with the caller's parameters for the checks, then with the terms that
    // last. The cancel fields come first, so a field of the same name from the order request
    // replaces them.
    const requestOf = (terms: Dict): Dict => ({
      cancelOrderId: id || undefined,
      cancelReplaceMode: 'STOP_ON_FAILURE',
      ...this.createOrderRequest(symbol, type, side, amount, price, terms),
    });
    const request = requestOf(params);
    // Without a size the old order would be gone and the new one refused.
    if (request.quantity === undefined && request.quoteOrderQty === undefined) {
      throw new ArgumentsRequired(`${this.id} editOrder() requires an amount argument`);
    }
    // This must be awaited before the replacement is sent, because the old order's terms are
    // needed to build the final request. It gets the type as the exchange names it, after triggers
    // and exits have changed it.
    const lasting = await this.requirePlainOrder('editOrder', {
      id: request.cancelOrderId ?? '',
      symbol,
      type: request.type,
      side,
      params: { clientOrderId: named && params[named] },
      exits: request,
    });
    // From here on `terms` counts and not `params`; sending the first `request` would leave out
    // what was merged in.
    const terms = this.withLastingTerms(type, params, lasting);
    const response = market.swap
      ? await this.swapV1PrivatePostTradeCancelReplace(requestOf(terms))
      : await this.spotV1PrivatePostTradeOrderCancelReplace(requestOf(terms));
    const order = this.parseOrder(this.recordOf(response.data), market);
    // The proof comes before the note, so a replacement without an id is not noted as a plain
    // order.
    this.requireOrderProof(order.id, 'editOrder');
    return this.notePlainOrder(order, request.type, terms, market.symbol, side);
  }

  protected refuseTwap(methodName: string, isAsked: unknown): void {
    if (isAsked) throw new NotSupported(`${this.id} ${methodName}() does not support twap orders`);
  }

  /** The one order of an answer. */
  protected orderOf(response: Dict): Dict {
    // Some answers wrap the order in `data.order`, others have it as `data` itself.
    return this.safeDict(response.data, 'order') ?? this.recordOf(response.data);
  }

  parseOrderType(type: Str): Str {
    return this.translate(orderTypes, type);
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  /** Of a replacement it reads the new order. The keys of one or two letters are those of the stream. */
  override parseOrder(raw: Dict, market?: Market): Order {
    // An answer without either wrapper is read as the order itself. `info` still keeps the whole
    // raw answer.
    const order = this.safeDict2(raw, 'newOrderResponse', 'orderOpenResponse', raw);
    const own = this.safeMarketOfOrder(order, market);
    const type = this.safeStringLower2(order, 'type', 'o');
    const side = this.parseOrderSide(this.safeStringLower2(order, 'side', 'S'));
    const timeInForce = this.safeString(order, 'timeInForce');
    // A fee without a currency is put in the base currency for a spot buy and in the quote
    // currency otherwise, and its sign is dropped: -0.02 becomes 0.02. An update time of zero
    // gives no `lastTradeTimestamp`. `postOnly` is true or undefined, never false.
    return this.safeOrder(
      {
        id: this.omitZero(this.safeStringN(order, ['orderId', 'i', 'mainOrderId'])),
        clientOrderId: this.safeStringN(order, ['clientOrderID', 'clientOrderId', 'origClientOrderId', 'c']),
        symbol: own.symbol,
        timestamp: this.safeIntegerN(order, ['time', 'transactTime', 'O', 'E', 'createdTime']),
        lastTradeTimestamp: this.safeInteger2(order, 'updateTime', 'T') || undefined,
        lastUpdateTimestamp: this.safeInteger(order, 'updateTime'),
        type: this.parseOrderType(type),
        timeInForce,
        postOnly: timeInForce === 'PostOnly' || undefined,
        side,
        price: this.safeString2(order, 'price', 'p'),
        ...this.stopPricesOf(order, type),
        average: this.safeString2(order, 'avgPrice', 'ap'),
        cost: this.safeString2(order, 'cummulativeQuoteQty', 'Z'),
        amount: this.safeStringN(order, ['origQty', 'q', 'quantity', 'totalAmount']),
        filled: this.safeString2(order, 'executedQty', 'z'),
        status: this.parseOrderStatus(this.safeStringUpperN(order, ['status', 'X', 'orderStatus'])),
        fee: {
          cost: Precise.stringAbs(this.safeStringN(order, ['fee', 'commission', 'n'])),
          currency:
            this.safeCurrencyCode(this.safeString2(order, 'feeAsset', 'N')) ??
            (own.spot && side === 'buy' ? own.base : own.quote),
        },
        reduceOnly: this.reduceOnlyOf(order, side),
        info: raw,
      },
      own,
    );
  }

  /** Where the order names the side of its position, that tells, whatever its own flag says. */
  private reduceOnlyOf(order: Dict, side: Str): Bool {
    // `BOTH` or a missing side finds nothing in the table, which leaves the answer to the flag.
    const closingSide = this.safeString(closingSides, this.safeStringUpper2(order, 'positionSide', 'ps', ''));
    // A sell on `LONG` is reducing. A buy on `LONG` is not, even if its flag says true.
    if (side && closingSide) return side === closingSide;
    // It may come as text.
    const flag = this.safeString2(order, 'reduceOnly', 'ro');
    // Without a flag the result is undefined and not false, as the order then doesn't tell.
    return flag ? flag === 'true' : undefined;
  }

  /** The order's own stop price is an exit's where its type says so. Attached exits may come as JSON text. */
  private stopPricesOf(order: Dict, type = '') {
    const stopPrice = this.omitZero(this.safeString2(order, 'StopPrice', 'stopPrice'));
    // A dictionary is tried first and JSON text second, so both forms of an attached exit end in
    // the same `stopPrice` lookup.
    const attached = (key: string) =>
      this.omitZero(this.safeText(this.safeDict(order, key) ?? this.parseJson(order[key]), 'stopPrice'));
    const [stopLoss, takeProfit] = [attached('stopLoss'), attached('takeProfit')];
    // An attached exit keeps its field, and the order's own stop price then counts as a trigger.
    // Without one, `stop_market` at 95 gives a `stopLossPrice` of 95 and no trigger, while
    // `trigger_limit` at 95 gives a `triggerPrice` of 95. `take_stop_limit` contains both words,
    // so its stop price can appear as stop loss and as take profit.
    const isStopLoss = type.includes('stop') && stopLoss === undefined;
    const isTakeProfit = type.includes('take') && takeProfit === undefined;
    return {
      triggerPrice: isStopLoss || isTakeProfit ? undefined : stopPrice,
      stopLossPrice: isStopLoss ? stopPrice : stopLoss,
      takeProfitPrice: isTakeProfit ? stopPrice : takeProfit,
    };
  }
}
