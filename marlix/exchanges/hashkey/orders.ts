/*
 * Places orders, singly or in batches, and translates the exchange's order records into unified
 * ones. A new order passes through an inherited request builder, is posted to the endpoint for its
 * market type, and comes back through `parseOrder`; outside test mode the result must then pass
 * the check for an order id. Batches use the same builders but add rules of their own, since one
 * request serves the whole list. The inherited query methods rely on `parseOrder` too, so a change
 * there affects cancelling as well as placing.
 */
import { BadRequest, NotSupported } from '../../base/errors.ts';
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
import { orderTerms } from '../../protocols/toobit/records.ts';
import { HashkeyOrderRequests } from './orderRequests.ts';

/**
 * PENDING_CANCEL still counts as open because the cancel has not been completed.
 * PARTIALLY_CANCELED counts as canceled.
 */
const orderStatuses = {
  NEW: 'open',
  PARTIALLY_FILLED: 'open',
  ORDER_NEW: 'open',
  FILLED: 'closed',
  PARTIALLY_CANCELED: 'canceled',
  CANCELED: 'canceled',
  ORDER_CANCELED: 'canceled',
  PENDING_CANCEL: 'open',
  REJECTED: 'rejected',
};

/**
 * LIMIT_MAKER becomes a plain limit order here; that it is post-only is reported separately.
 */
const orderTypes = { MARKET: 'market', LIMIT: 'limit', LIMIT_MAKER: 'limit', MARKET_OF_BASE: 'market' };

/**
 * Keyed by the part of a swap side after the underscore.
 */
const reducesByEffect = { open: false, close: true };

/** Places orders, and reads what the exchange tells of them. */
export class HashkeyOrders extends HashkeyOrderRequests {
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Promise<Order> {
    await this.loadMarkets();
    return this.isSwapType('createOrder', this.market(symbol).type)
      ? this.createSwapOrder(symbol, type, side, amount, price, params)
      : this.createSpotOrder(symbol, type, side, amount, price, params);
  }

  override async createMarketBuyOrderWithCost(symbol: string, cost: number, params: Dict = {}) {
    await this.loadMarkets();
    // The cost goes in twice. As the amount it only fills the argument, since the builder prefers
    // `params.cost`; as a parameter it also keeps the order off the version 1.1 endpoint. It is
    // spread last, so it replaces a `cost` already in `params`.
    if (this.market(symbol).spot)
      return this.createOrder(symbol, 'market', 'buy', cost, undefined, { ...params, cost });
    throw new NotSupported(`${this.id} createMarketBuyOrderWithCost() is supported for spot markets only`);
  }

  /** With the parameter `test` the exchange only checks the order. */
  async createSpotOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Promise<Order> {
    await this.loadMarkets();
    const market = this.market(symbol);
    const [isTest, query] = this.handleParamBool(params, 'test');
    const request = this.createSpotOrderRequest(symbol, type, side, amount, price, query);
    // A test order is returned without the id check that a placed order goes through.
    if (isTest) return this.parseOrder(await this.privatePostApiV1SpotOrderTest(request), market);
    const response = this.isMarketBuyByAmount(request, params)
      ? await this.privatePostApiV11SpotOrder(request)
      : await this.privatePostApiV1SpotOrder(request);
    return this.requireOrderId(this.parseOrder(response, market));
  }

  /** Only version 1.1 takes the quantity of such an order as an amount; the others would spend it. */
  private isMarketBuyByAmount(request: Dict, params: Dict | undefined): boolean {
    // Looks at the finished request, whose type and side are in upper case. Swap requests never
    // match, because their type is LIMIT or STOP, so batches of either kind can use this test.
    return request.type === 'MARKET' && request.side === 'BUY' && this.safeText(params, 'cost') === undefined;
  }

  async createSwapOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Promise<Order> {
    await this.loadMarkets();
    const request = this.createSwapOrderRequest(symbol, type, side, amount, price, params);
    const response = await this.privatePostApiV1FuturesOrder(request);
    return this.requireOrderId(this.parseOrder(response, this.market(symbol)));
  }

  override async createOrders(orders: OrderRequest[], params: Dict = {}) {
    await this.loadMarkets();
    // Checking the first element rejects an empty list, and the later uses of `markets[0]!` depend
    // on that.
    this.checkRequiredArgument('createOrders', orders[0], 'non-empty orders');
    const query = this.refuseUnreadParameters('createOrders', params);
    const markets = orders.map(({ symbol }) => this.market(symbol));
    // The whole batch goes to one endpoint, chosen by the first market, so a list that mixes
    // market types is refused before anything is sent.
    if (markets.some(({ type }) => type !== markets[0]!.type)) {
      throw new BadRequest(`${this.id} createOrders() cannot place spot and swap orders in one batch`);
    }
    // All entries are built before the request goes out. One invalid order therefore throws while
    // none has been placed.
    const requests = orders.map((order) => this.batchEntry(order));
    const response = markets[0]!.swap
      ? await this.privatePostApiV1FuturesBatchOrders({ orders: requests, ...query })
      : await this.privatePostApiV1SpotBatchOrders({ orders: requests, ...query });
    // Entries are matched to requests by position: entry 2 is taken to answer `requests[2]`. A
    // rejected entry gets its client id from the request, so the caller can tell which order
    // failed; spot and swap store that id under different names.
    const results = this.safeRecords(response, 'result').map((entry, index) => {
      if (this.isAccepted(entry)) return this.parseOrder(this.safeDict(entry, 'order', {}));
      const clientOrderId = this.safeString2(requests[index], 'newClientOrderId', 'clientOrderId');
      return this.rejectedOrder(entry, markets[index], undefined, clientOrderId);
    });
    return this.requireOrderIds(results);
  }

  private batchEntry({ symbol, type, side, amount, price, params }: OrderRequest): Dict {
    const request = this.createOrderRequest(symbol, type, side, amount, price, params);
    // The batch endpoint would read the quantity as money to spend, so such a buy must state its
    // cost.
    if (this.isMarketBuyByAmount(request, params)) {
      throw new NotSupported(`${this.id} createOrders() requires the cost parameter for a spot market buy`);
    }
    // A swap entry keeps the client id its builder set. A spot entry, whose builder writes
    // `newClientOrderId`, receives a new `clientOrderId` beside it.
    return { ...request, clientOrderId: request.clientOrderId ?? this.uuid() };
  }

  override parseOrder(raw: Dict, market?: Market): Order {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market);
    // A price of zero is treated as absent; the unified price then falls back to `avgPrice`.
    const price = this.omitZero(this.safeText(raw, 'price'));
    // Swap orders are sent as LIMIT or STOP even when they go at the market, so `priceType` has to
    // be consulted before `type`.
    const ownType = this.safeString(raw, 'priceType') === 'MARKET' ? 'market' : this.safeString(raw, 'type');
    // STOP does not say what the order becomes once triggered, so the price decides: with a price
    // of 25 it is a limit order, with zero or none a market order.
    const typeOnceTriggered = price === undefined ? 'market' : 'limit';
    const [type, timeInForce, postOnly] = this.parseOrderTypeTimeInForceAndPostOnly(
      ownType === 'STOP' ? typeOnceTriggered : ownType,
      this.safeText(raw, 'timeInForce'),
    );
    const [side, reduceOnly] = this.parseOrderSideAndReduceOnly(this.safeStringLower(raw, 'side'));
    // The fields written after `orderTerms` replace any it supplies under the same name. The
    // traded cost is looked up under two spellings, and a zero cost or fee is left out.
    return this.safeOrder(
      {
        ...orderTerms(this, raw, own),
        status: this.parseOrderStatus(this.safeString(raw, 'status')),
        type,
        timeInForce,
        postOnly,
        side,
        reduceOnly,
        price: price ?? this.safeString(raw, 'avgPrice'),
        cost: this.omitZero(this.safeString2(raw, 'cumulativeQuoteQty', 'cummulativeQuoteQty')),
        fee: {
          cost: this.omitZero(this.safeText(raw, 'feeAmount')),
          currency: this.safeCurrencyCode(this.safeString(raw, 'feeCoin')),
        },
      },
      own,
    );
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  parseOrderType(type: Str): Str {
    return this.translate(orderTypes, type);
  }

  /** Spot orders are post-only by their type, swap orders by their time in force. */
  parseOrderTypeTimeInForceAndPostOnly(
    type: Str,
    timeInForce: Str,
  ): [type: Str, timeInForce: Str, postOnly: Bool] {
    // A spot LIMIT_MAKER keeps the time in force it came with. A swap order with LIMIT_MAKER or
    // MAKER as time in force is reported as "PO". In other cases post-only is undefined, not
    // false.
    const unified = this.parseOrderType(type);
    if (type === 'LIMIT_MAKER') return [unified, timeInForce, true];
    if (timeInForce === 'LIMIT_MAKER' || timeInForce === 'MAKER') return [unified, 'PO', true];
    return [unified, timeInForce, undefined];
  }

  /** Takes the side in lower case, as in "buy_close". */
  parseOrderSideAndReduceOnly(ownSide: Str): [side: Str, reduceOnly: Bool] {
    // "buy_close" gives buy and true, "sell_open" gives sell and false. A spot side such as "buy"
    // has no second part, so reduce-only stays undefined; with no side at all both values are
    // undefined.
    const [side, effect = ''] = ownSide?.split('_') ?? [];
    return [side, this.safeBool(reducesByEffect, effect)];
  }
}
