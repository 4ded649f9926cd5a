/*
 * Cancels orders, looks them up, lists them with the user's trades, and reads raw orders into
 * unified ones. A call typically loads the markets, settles the market type, takes the flags for
 * waiting orders out of the parameters, and picks its endpoint from type and flags. Two builders
 * prepare history requests, and they differ in the unit of time: milliseconds for spot, seconds
 * for contracts. Replies end in `parseOrder`, where the market type decides what a status code
 * means.
 */
import { InvalidOrder, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Int, Market, Order, Str } from '../../base/records.ts';
import { BitmartBalance } from './balance.ts';

/**
 * The tables are kept apart by market type because the codes collide: 4 is an open order on spot
 * and an ended one on swaps. An ended swap order may be filled or cut short, which `isCutShort`
 * settles before this table is read.
 */
const orderStatuses = {
  spot: {
    1: 'rejected',
    2: 'open',
    3: 'rejected',
    4: 'open',
    5: 'open',
    6: 'closed',
    7: 'canceled',
    8: 'canceled',
    new: 'open',
    failed: 'rejected',
    partially_filled: 'open',
    filled: 'closed',
    partially_canceled: 'canceled',
  },
  swap: { 1: 'open', 2: 'open', 4: 'closed' },
};

/** Order types of the exchange that are limit orders on a condition. */
const limitTypes = {
  limit_maker: { type: 'limit', postOnly: true, timeInForce: 'PO' },
  ioc: { type: 'limit', timeInForce: 'IOC' },
};

/** The kinds of waiting spot orders, which the exchange keeps apart from the others. */
type WaitingKind = 'trigger' | 'tp/sl' | undefined;

/** Finds and cancels orders, and lists the user's trades. */
export class BitmartOrderQueries extends BitmartBalance {
  /** The parameters `trigger`, `stopLossTakeProfit` (spot) and `trailing` (swaps) mean orders of these kinds. */
  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    const market = await this.requiredMarket('cancelOrder', symbol);
    const { isTrigger, kindToCancel, query } = this.waitingFlags(params);
    // Both spellings of the client id are taken out of `rest`, because `rest` is spread into the
    // request last and would bring them in a second time.
    const { clientOrderId, client_order_id, trailing, ...rest } = query;
    const clientId = clientOrderId ?? client_order_id;
    // A client id replaces the order id; the two are not sent together. The `id` argument then
    // still appears in the spot result and in the error messages.
    const request = {
      symbol: market.id,
      ...(clientId ? { client_order_id: clientId } : { order_id: this.numberToString(id) }),
    };
    if (market.spot) {
      const response = kindToCancel
        ? await this.privatePostSpotV4AlgoCancelOrder({ ...request, type: kindToCancel, ...rest })
        : await this.privatePostSpotV3CancelOrder({ ...request, ...rest });
      this.checkSpotCancel(response.data, market, id);
      return this.safeOrder({ id, clientOrderId: clientId, symbol: market.symbol, info: response }, market);
    }
    // Only the exact value `true` selects trailing orders here. A trigger flag goes first: with
    // both set, the plan endpoint is used.
    const plainEndpoint =
      trailing === true
        ? 'privatePostContractPrivateCancelTrailOrder'
        : 'privatePostContractPrivateCancelOrder';
    const endpoint = isTrigger ? 'privatePostContractPrivateCancelPlanOrder' : plainEndpoint;
    const response = await this[endpoint]({ ...request, ...rest });
    this.requireOrderProof(this.isSuccess(response), 'cancelOrder');
    return this.safeOrder({ info: response });
  }

  /**
   * The reply has two shapes. With a `succeed` list, an empty list means that nothing was
   * canceled. Without one, `data` is either `true` itself or an object with a `result` flag. So `{
   * succeed: [] }` throws the first error, `{ result: false }` throws the second, and `true`
   * passes.
   */
  private checkSpotCancel(data: unknown, { symbol }: Market, id: string): void {
    const succeeded = this.safeList(data, 'succeed');
    if (succeeded !== undefined && this.safeValue(succeeded, 0) === undefined) {
      throw new InvalidOrder(`${this.id} cancelOrder() failed to cancel ${symbol} order id ${id}`);
    }
    if (succeeded === undefined && data !== true && !this.safeBool(data, 'result')) {
      throw new InvalidOrder(`${this.id} cancelOrder() ${symbol} order id ${id} is filled or canceled`);
    }
  }

  override async cancelOrders(ids: string[], symbol?: Str, params: Dict = {}) {
    const market = await this.requiredMarket('cancelOrders', symbol);
    // These checks stand before the request, so a refused call cancels nothing.
    if (!market.spot) throw this.typeRefusal('cancelOrders', market.type, 'spot');
    const { kindToCancel, query } = this.waitingFlags(params);
    if (kindToCancel) throw new NotSupported(`${this.id} cancelOrders() does not support waiting orders`);
    // Client ids in the parameters take the place of the `ids` argument; they reach the request
    // through the spread of `query`.
    const request = { symbol: market.id, orderIds: query.clientOrderIds ? undefined : ids };
    const { data } = await this.privatePostSpotV4CancelOrders({ ...request, ...query });
    // A partial failure does not throw. For the ids 1 and 2, where 2 could not be canceled, the
    // result is order 1 as 'canceled' and order 2 as 'failed', so callers must look at the status.
    // The canceled ones come first, whatever the order of `ids`.
    return [
      ...this.ordersOfIds(this.safeList(data, 'successIds'), market, 'canceled'),
      ...this.ordersOfIds(this.safeList(data, 'failIds'), market, 'failed'),
    ];
  }

  /**
   * The exchange answers with bare ids, so these orders carry an id, a symbol and a status, and
   * the id itself stands as `info`.
   */
  protected ordersOfIds(ids: unknown[] | undefined, market: Market, status?: string): Order[] {
    return this.parseEach(ids, (id) =>
      this.safeOrder({ id, symbol: market.symbol, status, info: id }, market),
    );
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    const { market, type, query: others } = await this.scopeOf('cancelAllOrders', symbol, params);
    const { kindToCancel, query } = this.waitingFlags(others);
    const isSwap = type === 'swap';
    if (!isSwap && type !== 'spot') throw this.typeRefusal('cancelAllOrders', type, 'spot and swap');
    // On spot the symbol may be left out, and the request then names no market. A swap call must
    // name one.
    if (isSwap) this.checkRequiredArgument('cancelAllOrders', symbol, 'symbol');
    // A trailing flag is refused for both types, a trigger or exit flag on swaps alone, since spot
    // has an endpoint of its own for those two kinds.
    if (query.trailing || (isSwap && kindToCancel)) {
      throw new NotSupported(`${this.id} cancelAllOrders() cannot cancel such ${type} orders alone`);
    }
    const spotEndpoint = kindToCancel ? 'privatePostSpotV4AlgoCancelAll' : 'privatePostSpotV4CancelAll';
    const endpoint = isSwap ? 'privatePostContractPrivateCancelOrders' : spotEndpoint;
    const response = await this[endpoint]({ symbol: market?.id, type: kindToCancel, ...query });
    this.requireOrderProof(this.isSuccess(response), 'cancelAllOrders');
    // No canceled ids are read from the reply, so the list holds a single order with nothing but
    // the raw response.
    return [this.safeOrder({ info: response })];
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    const { market, type, query } = await this.scopeOf('fetchOrder', symbol, params);
    if (type === 'spot') {
      const { kindToList, query: rest } = this.waitingFlags(query);
      // The choice has two steps: the kind of order gives a pair of endpoints, and the presence of
      // a client id picks one of the pair.
      const [byId, byClientId] = kindToList
        ? (['privatePostSpotV4QueryAlgoOrder', 'privatePostSpotV4QueryAlgoClientOrder'] as const)
        : (['privatePostSpotV4QueryOrder', 'privatePostSpotV4QueryClientOrder'] as const);
      // With a client id the `id` argument is not sent; the client id travels inside `rest`.
      const response = rest.clientOrderId
        ? await this[byClientId](rest)
        : await this[byId]({ orderId: id, ...rest });
      return this.parseFoundOrder(response.data, market);
    }
    if (type !== 'swap') throw this.typeRefusal('fetchOrder', type, 'spot and swap');
    // A contract order is looked up by symbol and id together, while a spot order needs no symbol.
    this.checkRequiredArgument('fetchOrder', market, 'symbol');
    const response = await this.privateGetContractPrivateOrder({
      symbol: market.id,
      order_id: id,
      ...this.withOrderType(query),
    });
    return this.parseFoundOrder(response.data, market);
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const { market, type, query: others } = await this.scopeOf('fetchOpenOrders', symbol, params);
    const { isTrigger, kindToList, query } = this.waitingFlags(others);
    if (type === 'spot') {
      const endpoint = kindToList
        ? 'privatePostSpotV4QueryAlgoOpenOrders'
        : 'privatePostSpotV4QueryOpenOrders';
      const request = this.spotHistoryRequest('fetchOpenOrders', market, since, query, kindToList);
      const response = await this[endpoint]({ limit, ...request });
      return this.parseOrders(response.data, market, since, limit);
    }
    if (type !== 'swap') throw this.typeRefusal('fetchOpenOrders', type, 'spot and swap');
    // The request asks for at most 100 orders: a limit of 250 is sent as 100, one of 20 stays 20.
    // An undefined limit stays undefined, where `Math.min` alone would turn it into NaN.
    const request = { symbol: market?.id, limit: limit && Math.min(limit, 100) };
    const response = isTrigger
      ? await this.privateGetContractPrivateCurrentPlanOrder({ ...request, ...query })
      : await this.privateGetContractPrivateGetOpenOrders({ ...request, ...this.withOrderType(query) });
    return this.parseOrders(response.data, market, since, limit);
  }

  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const { market, type, query: others } = await this.scopeOf('fetchClosedOrders', symbol, params);
    const { kindToList, query } = this.waitingFlags(others);
    const spotEndpoint = kindToList
      ? 'privatePostSpotV4QueryAlgoHistoryOrders'
      : 'privatePostSpotV4QueryHistoryOrders';
    // Neither request takes the `limit` argument; it is applied when the reply is parsed. On the
    // contract side a symbol is required, which `contractHistoryRequest` checks.
    const response =
      type === 'spot'
        ? await this[spotEndpoint](
            this.spotHistoryRequest('fetchClosedOrders', market, since, query, kindToList),
          )
        : await this.privateGetContractPrivateOrderHistory(
            this.contractHistoryRequest('fetchClosedOrders', market, since, query),
          );
    return this.parseOrders(response.data, market, this.startOfCaller(params, since), limit);
  }

  /**
   * What `subject` means depends on the method: for `fetchOrdersByStatus` it is read as a status,
   * otherwise it is looked up as a symbol. The status goes through the spot table first, so the
   * exchange's own "new" or "2" counts as open too and gets an empty rule.
   */
  override historyRuleOf(method: string, subject: Str, params: Dict) {
    const rule = super.historyRuleOf(method, subject, params);
    // What is open now is no history.
    const isOfOpenOnes =
      method === 'fetchOrdersByStatus' && this.parseOrderStatusByType('spot', subject) === 'open';
    if (isOfOpenOnes) return {};
    return this.safeDict(this.markets, subject ?? '')?.spot ? { ...rule, unit: 1 } : rule;
  }

  override async fetchOrdersByStatus(
    status: string,
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ) {
    const market = await this.requiredMarket('fetchOrdersByStatus', symbol);
    if (!market.spot) throw this.typeRefusal('fetchOrdersByStatus', market.type, 'spot');
    // The status may be one of the exchange's codes: "8" becomes 'canceled' and "6" becomes
    // 'closed'. The translated word is needed both to choose the list and to compare with parsed
    // orders.
    const wanted = this.parseOrderStatusByType('spot', status);
    const list = wanted === 'open' ? 'fetchOpenOrders' : 'fetchClosedOrders';
    // The limit is held back because the status filter comes afterwards. With a limit of 2 and the
    // orders closed, canceled, canceled, cutting to the first two would leave one canceled order
    // where two exist.
    const orders = await this[list](market.symbol, since, undefined, params);
    const start = this.startOfCaller(params, since);
    return this.filterBySinceLimit(this.filterBy(orders, 'status', wanted), start, limit);
  }

  override async fetchCanceledOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchOrdersByStatus('canceled', symbol, since, limit, params);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const { market, type, query } = await this.scopeOf('fetchMyTrades', symbol, params);
    if (type === 'spot') {
      // Without a limit the option decides, and 200 if there is none. A larger number is brought
      // down to 200: 500 gives 200, 50 stays 50. The same count then limits the parsed trades.
      const count = Math.min(limit ?? this.safeInteger(this.options.fetchMyTrades, 'limit', 200), 200);
      const request = this.spotHistoryRequest('fetchMyTrades', market, since, query);
      const response = await this.privatePostSpotV4QueryTrades({ limit: count, ...request });
      return this.parseTrades(response.data, market, since, count);
    }
    if (type !== 'swap') throw this.typeRefusal('fetchMyTrades', type, 'spot and swap');
    // The contract request carries no limit from the argument; the trades are cut to it while
    // parsing.
    const request = this.contractHistoryRequest('fetchMyTrades', market, since, query);
    const response = await this.privateGetContractPrivateTrades(request);
    return this.parseTrades(response.data, market, since, limit);
  }

  override async fetchOrderTrades(id: string, symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.privatePostSpotV4QueryOrderTrades({ orderId: id, ...params });
    return this.parseTrades(response.data, undefined, since, limit);
  }

  /** The market that a call names, if any, and the type of markets that it is about. */
  private async scopeOf(methodName: string, symbol: Str, params: Dict) {
    // The markets must be loaded before the symbol is looked up, and the market found takes part
    // in settling the type.
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [type, query] = this.handleMarketTypeAndParams(methodName, market, params);
    return { market, type, query };
  }

  /** Where both flags are set, a cancel means the exits and a list the trigger orders. */
  private waitingFlags(params: Dict) {
    // Both flags leave the parameters here, so that `query` can be spread into a request without
    // sending them to the exchange.
    const [isTrigger, { stopLossTakeProfit, ...query }] = this.handleTriggerAndParams(params);
    const triggers: WaitingKind = isTrigger ? 'trigger' : undefined;
    const exits: WaitingKind = stopLossTakeProfit ? 'tp/sl' : undefined;
    return { isTrigger, kindToCancel: exits ?? triggers, kindToList: triggers ?? exits, query };
  }

  /**
   * A trailing flag overrules `orderType`: the result has the type 'trailing' and `orderType` is
   * dropped. A `type` among the remaining parameters wins over both, because it is spread last.
   */
  private withOrderType({ trailing, orderType, ...query }: Dict): Dict {
    return { type: trailing === true ? 'trailing' : orderType, ...query };
  }

  private spotHistoryRequest(
    methodName: string,
    market: Market | undefined,
    since: Int,
    params: Dict,
    kind?: WaitingKind,
  ): Dict {
    const [marginMode, others] = this.handleMarginModeAndParams(methodName, params);
    const [endTime, query] = this.untilAndParams(others);
    // One field carries both the kind of waiting order and the margin mode, and the kind goes
    // first: isolated margin together with 'trigger' sends 'trigger'. Times stay in milliseconds,
    // unlike in `contractHistoryRequest`.
    const orderMode = kind ?? (marginMode === 'isolated' ? 'iso_margin' : undefined);
    return { symbol: market?.id, orderMode, startTime: since, endTime, ...query };
  }

  protected contractHistoryRequest(
    methodName: string,
    market: Market | undefined,
    since: Int,
    params: Dict,
  ): Dict {
    this.checkRequiredArgument(methodName, market, 'symbol');
    // `end_time` is the exchange's own parameter and already in seconds. It has to come out before
    // `untilAndParams`, which knows that name too and whose result is divided by 1000.
    const { end_time, ...others } = params;
    const [until, query] = this.untilAndParams(others);
    // The rounding goes outward so that the range in seconds covers the one asked for: a start of
    // 1500 ms becomes 1 and an end of 1500 ms becomes 2. An undefined time stays undefined and
    // does not turn into NaN.
    return {
      symbol: market.id,
      start_time: since && Math.floor(since / 1000),
      end_time: end_time ?? (until && Math.ceil(until / 1000)),
      ...query,
    };
  }

  private untilAndParams(params: Dict): [until: Int, params: Dict] {
    // Whichever name supplies the value, all four are removed, so a second spelling cannot slip
    // into the request beside the field that is built from it.
    const names = ['until', 'till', 'endTime', 'end_time'];
    return [this.safeIntegerN(params, names), this.omit(params, names)];
  }

  parseOrderStatusByType(type: Str, status: Str): Str {
    // There are tables for 'spot' and 'swap' only. A missing type is looked up as an empty string,
    // which matches neither.
    return this.translate(this.safeDict(orderStatuses, type ?? ''), status);
  }

  /** An order of a contract that ended before it was filled has the same state as a filled one. */
  protected isCutShort(raw: Dict | string): boolean {
    const [amount, filled] = ['size', 'deal_size'].map((key) => this.safeString(raw, key));
    // With state 4, a size of 10 and 4 filled, the order was cut short; with 10 of 10 it was
    // filled. The numbers are compared as decimal strings, free of floating-point rounding. The
    // test suits swaps alone, since on spot the status 4 means an open order.
    return this.safeString2(raw, 'status', 'state') === '4' && Precise.stringLt(filled, amount);
  }

  /** A contract order that waits has its price beside the trigger; "0" stands for none. */
  protected pricesOf(raw: Dict | string) {
    // Zeros have to go before the `??` fallbacks below, which pass over undefined but would keep
    // "0". With an `executive_price` of "0" and a `price` of "25", the price is 25. A trailing
    // order has no trigger price of this name, so its activation price is used.
    const [trigger, execution] = ['trigger_price', 'executive_price'].map((key) =>
      this.omitZero(this.safeString(raw, key)),
    );
    return {
      price: execution ?? this.safeString(raw, 'price'),
      triggerPrice: trigger ?? this.safeString(raw, 'activation_price'),
    };
  }

  /** The exchange has types of its own for some limit orders. */
  protected typeTerms(ownType: string, type: Str = ownType): Dict {
    // 'limit_maker' becomes a post-only limit order and 'ioc' an immediate limit order. A type
    // outside the table comes back as it is, or as the second argument where one is given.
    return this.safeDict(limitTypes, ownType, { type });
  }

  /** Reads an order, or its bare id. */
  override parseOrder(raw: Dict | string, market?: Market): Order {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market);
    const { price, triggerPrice } = this.pricesOf(raw);
    // Field names come in snake case or camel case depending on the reply, hence the paired
    // lookups. The price can be the text 'market price', which is dropped as it is no number. For
    // swaps `isCutShort` is asked before the status table; otherwise an order that ended with 4 of
    // 10 filled would be reported as closed.
    return this.safeOrder(
      {
        id: typeof raw === 'string' ? raw : this.safeString2(raw, 'order_id', 'orderId'),
        clientOrderId: this.safeString2(raw, 'client_order_id', 'clientOrderId'),
        timestamp: this.safeInteger2(raw, 'create_time', 'createTime'),
        lastTradeTimestamp: this.safeInteger(raw, 'update_time'),
        symbol: own.symbol,
        ...this.typeTerms(this.safeString(raw, 'type', '')),
        side: this.parseOrderSide(this.safeString(raw, 'side')),
        price: price === 'market price' ? undefined : price,
        triggerPrice,
        amount: this.safeString(raw, 'size'),
        cost: this.safeString2(raw, 'filled_notional', 'filledNotional'),
        average: this.safeStringN(raw, ['price_avg', 'priceAvg', 'deal_avg_price']),
        filled: this.safeStringN(raw, ['filled_size', 'filledSize', 'deal_size']),
        status:
          own.swap && this.isCutShort(raw)
            ? 'canceled'
            : this.parseOrderStatusByType(own.type ?? 'spot', this.safeString2(raw, 'status', 'state')),
        info: raw,
      },
      own,
    );
  }
}
