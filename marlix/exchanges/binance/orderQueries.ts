/*
 * Looks up, lists and cancels orders on the product lines and accounts of the exchange, and lists
 * the user's trades. A typical call resolves the market, takes the trigger flag out of the params,
 * lets a route choose the account, and picks the endpoint from a table by account and flag. These
 * steps hand on the params that remain, so their order decides what reaches the request. The
 * answers meet in parseOrder, which brings the records of spot, contract and conditional orders
 * into one shape. Closed and canceled orders are filtered from fetchOrders, and trades of one
 * order from fetchMyTrades.
 */
import {
  ArgumentsRequired,
  BadRequest,
  ExchangeError,
  NotSupported,
  OrderNotFound,
} from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Int, Market, Order, Str, Trade } from '../../base/records.ts';
import { BinanceMarketData } from './marketData.ts';
import {
  allOrders,
  cancellingAll,
  cancellingOne,
  endpointOf,
  keeperOf,
  oneOpenOrder,
  oneOrder,
  openOrders,
  ownTrades,
  type Keeper,
} from './orderRoutes.ts';
import type { Account, OrderRoute, ProductLine } from './routing.ts';

const DAY = 86_400_000;
const WEEK = 7 * DAY;

/**
 * Covers plain and conditional orders together. A conditional order that has triggered counts as
 * closed, although it has itself traded nothing; parseOrder takes care of its fill.
 */
const orderStatuses = {
  NEW: 'open',
  PENDING_NEW: 'open',
  PARTIALLY_FILLED: 'open',
  ACCEPTED: 'open',
  TRIGGERING: 'open',
  FILLED: 'closed',
  TRIGGERED: 'closed',
  FINISHED: 'closed',
  CANCELED: 'canceled',
  CANCELLED: 'canceled',
  PENDING_CANCEL: 'canceling',
  REJECTED: 'rejected',
  EXPIRED: 'expired',
  EXPIRED_IN_MATCH: 'expired',
};

/**
 * Keys are in lower case because parseOrder lowers the type before it is translated.
 */
const spotTypes = {
  limit_maker: 'limit',
  stop_loss_limit: 'limit',
  stop_loss: 'market',
  take_profit_limit: 'limit',
  take_profit: 'market',
};

/**
 * The same word can differ from spot: here "take_profit" is a limit order and the market variant
 * has the suffix "_market".
 */
const contractTypes = {
  limit_maker: 'limit',
  stop: 'limit',
  stop_market: 'market',
  take_profit: 'limit',
  take_profit_market: 'market',
  trailing_stop_market: 'market',
};

/**
 * Messages that mean success even when the code beside them is not 200. Without them parseOrder
 * would report such an answer as a rejected order.
 */
const wordsOfSuccess = new Set(['success', 'The operation of cancel all open order is done.']);

/** Where a page of orders is shorter than the others' 1000. */
const shorterPages: Partial<Record<Account, number>> = {
  inverse: 100,
  portfolioInverse: 100,
  margin: 500,
  portfolioMargin: 500,
};

/**
 * The names under which a caller may give a client id. Methods read the id with this list and then
 * omit the same names from the query, so that idField alone decides under which name it is sent.
 */
const clientIdKeys = ['origClientOrderId', 'clientOrderId', 'newClientStrategyId', 'clientAlgoId'];

/** A conditional order has placed another one by then. */
const triggeredStatuses = new Set(['TRIGGERED', 'FINISHED']);

/**
 * Reads and cancels orders, and lists own trades. `params.trigger` means the orders that wait for a trigger;
 * `type: 'margin'`, `marginMode` and `portfolioMargin` choose the account.
 */
export class BinanceOrderQueries extends BinanceMarketData {
  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  /** "take_profit" is a market order on spot and a limit order on contracts. */
  parseOrderTypeByMarket(type: Str, marketKind: Str): Str {
    return this.translate(marketKind === 'spot' ? spotTypes : contractTypes, type);
  }

  /**
   * Works on the answers of many endpoints, so most fields are looked up under several names. An
   * entry of a batch can carry an error instead of an order; it is turned into a rejected order at
   * once, before its missing fields are read.
   */
  override parseOrder(raw: Dict, market?: Market): Order {
    // Ordinary orders have no code, and count as successful.
    const code = this.safeText(raw, 'code') ?? '200';
    if (code !== '200' && !wordsOfSuccess.has(raw.msg)) return this.rejectedOrder(raw, market);
    // Spot and contracts can share an id, such as "BTCUSDT". These two fields betray a contract
    // order and tell marketOf on which side to look when the caller gave no market.
    const isOfContract = raw.positionSide !== undefined || raw.cumQuote !== undefined;
    const own = this.marketOf(raw, market, isOfContract ? 'contract' : 'spot');
    // A contract order may lack both fields, so the market found has its say too.
    const isOnContract = isOfContract || own.contract;
    const type = this.safeStringLower2(raw, 'type', 'orderType');
    // Once it has triggered, its type may be that of the order that it has placed.
    const ownTypes = [raw.type, raw.orderType, raw.origType];
    const isTrailing = ownTypes.includes('TRAILING_STOP_MARKET');
    const status = this.parseOrderStatus(this.safeString2(raw, 'status', 'algoStatus'));
    const timeInForce = this.translate({ GTX: 'PO' }, this.safeString(raw, 'timeInForce'));
    // The amounts of sold options are below zero.
    const filled = Precise.stringAbs(this.safeText(raw, 'executedQty') ?? '0');
    // The update time is taken for the last trade only if there was a fill: an open order with 0
    // filled gets no trade time, one with 0.5 filled does. For the other states, such as canceled,
    // the last update need not be a trade, so the time stays undefined.
    const hasTraded = status === 'closed' || (status === 'open' && Precise.stringGt(filled, '0'));
    const fee = this.safeNumber(raw, 'fee');
    // Below zero, these two mean that the exchange does not know.
    const unknown = ['workingTime', 'cummulativeQuoteQty'].filter((name) => Number(raw[name]) < 0);
    // With the negative values gone, the lookups below move on to the next name: a `workingTime`
    // of -1 gives way to `transactTime` instead of becoming the order's timestamp.
    const known = this.omit(raw, unknown);
    // Lists of contract orders have both sums, and only one of them tells what was paid: of a market that is newer than
    // ours, the one that is not 0.
    const isPaidInCoins = own.inverse ?? (raw.cumBase !== undefined && !Number(raw.cumQuote));
    // Inverse contracts are paid in the base coin, so their cost is `cumBase`. The others take the
    // sum in the quote currency, under its spot name or its contract name.
    const cost = isPaidInCoins
      ? this.safeString(raw, 'cumBase')
      : this.safeString2(known, 'cummulativeQuoteQty', 'cumQuote');
    const average = this.safeString(raw, 'avgPrice');
    const order = this.safeOrder(
      {
        info: raw,
        id: this.safeString2(raw, 'orderId', 'algoId'),
        clientOrderId: this.safeStringN(raw, clientIdKeys),
        timestamp: this.safeIntegerN(known, [
          'time',
          'createTime',
          'workingTime',
          'transactTime',
          'updateTime',
        ]),
        lastTradeTimestamp: hasTraded ? this.safeInteger2(raw, 'updateTime', 'transactTime') : undefined,
        lastUpdateTimestamp: this.safeInteger2(raw, 'transactTime', 'updateTime'),
        symbol: own.symbol,
        type: this.parseOrderTypeByMarket(type, isOnContract ? 'contract' : 'spot'),
        timeInForce,
        postOnly: type === 'limit_maker' || timeInForce === 'PO' || raw.postOnly === true,
        reduceOnly: this.safeBool(raw, 'reduceOnly'),
        side: this.safeStringLower(raw, 'side'),
        price: this.safeString(raw, 'price'),
        triggerPrice: isTrailing
          ? undefined
          : this.omitZero(this.safeString2(raw, 'stopPrice', 'triggerPrice')),
        amount: Precise.stringAbs(this.safeString2(raw, 'origQty', 'quantity')),
        cost,
        average,
        filled,
        status,
        fee:
          fee === undefined
            ? undefined
            : { currency: this.safeText(raw, 'quoteAsset'), cost: fee, rate: undefined },
        trades: this.safeRecords(raw, 'fills'),
      },
      own,
    );
    // What was traded belongs to the order that was placed on triggering. Keeping a fill here as
    // well would count the same trade twice.
    if (triggeredStatuses.has(raw.algoStatus)) return this.withoutFill(order);
    // The answer to placing, changing or cancelling a contract order does not tell it, and the limit is not what was paid.
    const isCostUntold = isOnContract && average === undefined && cost === undefined;
    // Clears the cost only where something was filled. With 0 filled, the cost that safeOrder
    // arrived at stays.
    return isCostUntold && Precise.stringGt(filled, '0') ? { ...order, cost: undefined } : order;
  }

  /** The answers to a batch stay in its order: nothing else tells which entry was refused. */
  protected parseBatch(
    operation: string,
    response: unknown,
    marketAt: (place: number) => Market | undefined,
  ) {
    // The place in the answer picks the market, which a refused entry may not name itself. Sorting
    // or filtering the list before this point would pair entries with the wrong markets.
    const orders = this.listOf(response).map((raw, place) => this.parseOrder(raw, marketAt(place)));
    return this.requireOrderIds(orders, operation);
  }

  /** Here waiting orders are also called "conditional". */
  override handleTriggerAndParams(params: Dict): [boolean, Dict] {
    // `conditional` is taken out of the query, so it does not reach the exchange, and is read by
    // the same rules as `trigger`. Either of the two is enough.
    const [isTrigger, { conditional, ...query }] = super.handleTriggerAndParams(params);
    return [isTrigger || super.handleTriggerAndParams({ trigger: conditional })[0], query];
  }

  /** A client id takes the place of the id; what both are called depends on where the order is kept. */
  protected idField(market: Market, keeper: Keeper, id: Str, clientOrderId: Str): Dict {
    // With id "7" and no client id, a plain order gives { orderId: "7" } and a conditional one {
    // algoId: "7" }. If a client id is given, the id is not sent at all. An empty id becomes
    // undefined rather than an empty string.
    const [idName, clientIdName] = {
      book: ['orderId', market.option ? 'clientOrderId' : 'origClientOrderId'] as const,
      algo: ['algoId', 'clientAlgoId'] as const,
    }[keeper];
    return clientOrderId ? { [clientIdName]: clientOrderId } : { [idName]: id || undefined };
  }

  /**
   * The trigger flag must be read before the route, as both it and the account settle the endpoint
   * and the name of the id. The query is spread last, so the caller's remaining params win over
   * the fields set here.
   */
  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    const market = await this.requiredMarket('fetchOrder', symbol);
    const [isTrigger, others] = this.handleTriggerAndParams(params);
    const { account, isIsolated, query } = this.orderRoute('fetchOrder', market, others);
    const response = await this[endpointOf(oneOrder, account, isTrigger)]({
      symbol: market.id,
      ...this.idField(market, keeperOf(account, isTrigger), id, this.safeStringN(query, clientIdKeys)),
      isIsolated,
      ...this.omit(query, clientIdKeys),
    });
    return this.parseFoundOrder(response, market);
  }

  override async fetchOpenOrder(id: string, symbol?: Str, params: Dict = {}) {
    const market = await this.requiredMarket('fetchOpenOrder', symbol);
    const line = this.lineOf(market);
    // Refused before a request is made; fetchOrder is the way to a single order on these two
    // lines.
    if (line === 'option' || line === 'spot') {
      throw new NotSupported(`${this.id} fetchOpenOrder() does not support ${line} markets`);
    }
    // The market has already settled the line, so a `type` from the caller is dropped instead of
    // being passed on to the exchange.
    const [isTrigger, others] = this.handleTriggerAndParams(this.omit(params, 'type'));
    const { account, query } = this.futuresRoute('fetchOpenOrder', line, others);
    const response = await this[endpointOf(oneOpenOrder, account, isTrigger)]({
      symbol: market.id,
      ...this.idField(market, keeperOf(account, isTrigger), id, this.safeStringN(query, clientIdKeys)),
      ...this.omit(query, clientIdKeys),
    });
    // Of an inverse contract under portfolio margin, it may stand in a list.
    const order = this.parseFoundOrder(this.recordOf(response), market);
    // A conditional order is also found after it has left.
    if (!isTrigger || (order.status ?? 'open') === 'open') return order;
    throw new OrderNotFound(`${this.id} fetchOpenOrder() found no order that still waits`);
  }

  override async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Order[]> {
    const market = await this.requiredMarket('fetchOrders', symbol);
    // Paging calls back into this method for its single pages, so this must return before the
    // params are taken apart.
    if (this.wantsPages('fetchOrders', params)) {
      return this.fetchPaginatedCallDynamic('fetchOrders', symbol, since, limit, params);
    }
    const [isTrigger, others] = this.handleTriggerAndParams(params);
    const route = this.orderRoute('fetchOrders', market, others);
    // The shorter pages concern plain orders only. Conditional orders are kept elsewhere and keep
    // the caller's limit.
    const most = keeperOf(route.account, isTrigger) === 'book' ? shorterPages[route.account] : undefined;
    // Asking for 500 inverse orders sends 100, as a single page has no more, while 500 linear ones
    // are sent as 500. Without a limit none is sent.
    const count = limit && Math.min(limit, most ?? limit);
    const terms = { symbol: market.id, startTime: since, limit: count, isIsolated: route.isIsolated };
    const [request, query] = this.handleUntilOption('endTime', terms, route.query);
    const response = await this[endpointOf(allOrders, route.account, isTrigger)]({ ...request, ...query });
    return this.parseOrders(response, market, this.startOfCaller(params, since), limit);
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // Despite the word in its message, this stops the call with an error until the option is set
    // to false. Naming a symbol avoids it.
    if (market === undefined && this.options.warnOnFetchOpenOrdersWithoutSymbol) {
      throw new ExchangeError(
        `${this.id} fetchOpenOrders() WARNING: fetching open orders without specifying a symbol has stricter rate limits (10 times more for spot, 40 times more for other markets) compared to requesting with symbol argument. To acknowledge this warning, set ${this.id}.options["warnOnFetchOpenOrdersWithoutSymbol"] = false to suppress this warning message.`,
      );
    }
    // With a symbol, the type follows from the market unless `params.type` says otherwise; without
    // one, it comes from the params and the defaults. Options form a line of their own, and
    // whatever has no linear or inverse side is treated as spot, margin included.
    const [isTrigger, others] = this.handleTriggerAndParams(params);
    const [type, afterType] = market
      ? this.handleParamString(others, 'type', this.typeOfOrders(market))
      : this.handleType('fetchOpenOrders', others);
    const [side, afterSide] = this.handleSide('fetchOpenOrders', market, type, afterType);
    const line = type === 'option' ? type : (side ?? 'spot');
    const { account, isIsolated, query } = this.routeOfLine('fetchOpenOrders', line, type, afterSide);
    // Isolated accounts exist per pair, so there is no account to ask without a symbol.
    if (isIsolated && market === undefined) {
      throw new ArgumentsRequired(
        `${this.id} fetchOpenOrders() requires a symbol argument for isolated markets`,
      );
    }
    // Only options are sent `since` and `limit`. For the other lines the two are applied to the
    // answer by parseOrders.
    const request = { symbol: market?.id, ...(line === 'option' && { startTime: since, limit }), isIsolated };
    const response = await this[endpointOf(openOrders, account, isTrigger)]({ ...request, ...query });
    return this.parseOrders(response, this.marketOnLine(line, market), since, limit);
  }

  /**
   * A spot market does not tell whether the user trades it on margin, so `defaultType` decides.
   * fetchOpenOrders and fetchMyTrades share this, and thus look at the same account.
   */
  private typeOfOrders(market: Market): string {
    return market.spot && this.options.defaultType === 'margin' ? 'margin' : market.type;
  }

  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchEndedOrders('fetchClosedOrders', ['closed'], symbol, since, limit, params);
  }

  override async fetchCanceledOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchEndedOrders('fetchCanceledOrders', ['canceled'], symbol, since, limit, params);
  }

  override async fetchCanceledAndClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const statuses = ['canceled', 'closed'];
    return this.fetchEndedOrders('fetchCanceledAndClosedOrders', statuses, symbol, since, limit, params);
  }

  /**
   * Fetches orders of all states and keeps the wanted ones. Without paging the limit already
   * applies to the request, so the result can be shorter than asked: of 10 orders with 4 still
   * open, 6 closed ones remain.
   */
  private async fetchEndedOrders(
    operation: string,
    statuses: string[],
    symbol: Str,
    since: Int,
    limit: Int,
    params: Dict,
  ): Promise<Order[]> {
    // Checked here as well as in fetchOrders, so that the error names the method that the user
    // called.
    this.checkRequiredArgument(operation, symbol, 'symbol');
    // Where pages are joined, a limit would count the orders of other states, too.
    const count = this.wantsPages('fetchOrders', params) ? undefined : limit;
    const orders = await this.fetchOrders(symbol, since, count, params);
    const ended = this.filterByArray(orders, 'status', statuses, false);
    const start = this.startOfCaller(params, since);
    // The limit is applied again after filtering, as a paged result was fetched without one.
    return this.filterBySinceLimit(ended, start, this.limitOfCaller(params, limit));
  }

  /**
   * The id and the client id are also handed to parseCanceled, which needs them to find the right
   * report in the answer.
   */
  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    const market = await this.requiredMarket('cancelOrder', symbol);
    const [isTrigger, others] = this.handleTriggerAndParams(params);
    const { account, isIsolated, query } = this.orderRoute('cancelOrder', market, others);
    const clientOrderId = this.safeStringN(query, clientIdKeys);
    const response = await this[endpointOf(cancellingOne, account, isTrigger)]({
      symbol: market.id,
      ...this.idField(market, keeperOf(account, isTrigger), id, clientOrderId),
      isIsolated,
      ...this.omit(query, clientIdKeys),
    });
    return this.requireOrderId(this.parseCanceled(response, market, id, clientOrderId), 'cancelOrder');
  }

  /**
   * With one order of a list the exchange cancels them all, and reports on each: the one that was asked for. Of a
   * waiting order under portfolio margin, it says only that the cancel is complete.
   */
  protected parseCanceled(response: unknown, market: Market, id: Str, clientOrderId: Str): Order {
    const answer = this.recordOf(response);
    // This answer holds no order, so one is made from what the caller gave: the client id if there
    // was one, otherwise the id. Its status is set by hand.
    if (answer.complete === true) {
      const name = clientOrderId ? { clientOrderId } : { id };
      return this.safeOrder({ info: answer, ...name, symbol: market.symbol, status: 'canceled' }, market);
    }
    // The client id is compared with `origClientOrderId`, the name that the order had before the
    // cancel. Ids are compared as strings, since either side may be a number. If no report fits,
    // the answer itself is parsed as the order.
    const report = this.safeRecords(answer, 'orderReports').find((raw) =>
      clientOrderId
        ? raw.origClientOrderId === clientOrderId
        : this.safeString(raw, 'orderId') === String(id),
    );
    return this.parseOrder(report ?? answer, market);
  }

  /** The orders of a list stand inside it. */
  protected parseAllCanceled(response: unknown, market: Market): Order[] {
    // A list entry is replaced by its reports and a plain order stays as it is: one list of two
    // orders plus one single order gives three.
    const records = this.recordsOf(response);
    return this.parseOrders(
      records.flatMap((raw) => (raw.orderReports ? this.safeRecords(raw, 'orderReports') : raw)),
      market,
    );
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    const market = await this.requiredMarket('cancelAllOrders', symbol);
    const [isTrigger, others] = this.handleTriggerAndParams(params);
    const { account, isIsolated, query } = this.orderRoute('cancelAllOrders', market, others);
    // The table has gaps where an account cannot cancel its waiting orders separately. Such a call
    // is refused instead of falling back to the plain endpoint, which would take the other orders
    // along.
    const endpoint = cancellingAll[isTrigger ? 'trigger' : 'plain'][account];
    if (endpoint === undefined) {
      throw new NotSupported(
        `${this.id} cancelAllOrders() cannot cancel only the trigger orders of ${market.symbol}: it would cancel the others too`,
      );
    }
    const response = await this[endpoint]({ symbol: market.id, isIsolated, ...query });
    if (Array.isArray(response)) return this.parseAllCanceled(response, market);
    // Contracts do not list what was cancelled: they answer with a status or a word alone.
    const proof = this.safeString2(response, 'code', 'msg') ?? this.safeBool(response, 'complete');
    this.requireOrderProof(proof, 'cancelAllOrders');
    // A single order without an id, holding just the raw answer. The length of the result
    // therefore does not tell how many orders were cancelled.
    return [this.safeOrder({ info: response })];
  }

  /** Plain orders of futures only, by their ids or by `params.clientOrderIds`. */
  override async cancelOrders(ids: string[], symbol?: Str, params: Dict = {}) {
    const market = await this.requiredMarket('cancelOrders', symbol);
    if (!market.contract) throw new BadRequest(`${this.id} cancelOrders is only supported for swap markets.`);
    const [isTrigger, others] = this.handleTriggerAndParams(params);
    const { account, isPortfolio, query } = this.orderRoute('cancelOrders', market, others);
    // The batch endpoints below exist for the two plain futures accounts. This refusal must come
    // first, because the choice further down takes every account but linear for inverse.
    if (isTrigger || (account !== 'linear' && account !== 'inverse')) {
      const kind = isTrigger ? 'trigger' : isPortfolio ? 'portfolio margin' : market.type;
      throw new NotSupported(`${this.id} cancelOrders() does not support ${kind} orders`);
    }
    // `clientOrderIds` is another name for `origClientOrderIdList`, which wins if both are given.
    // Neither remains in `rest`, so the list is not sent twice.
    const { clientOrderIds, origClientOrderIdList = clientOrderIds, ...rest } = query;
    // Client ids replace `ids` entirely. A single one may be given without an array: 'a' becomes
    // ['a'], and ['a', 'b'] stays as it is.
    const request = {
      symbol: market.id,
      ...(origClientOrderIdList
        ? { origClientOrderIdList: [origClientOrderIdList].flat() }
        : { orderidlist: ids }),
    };
    const endpoint = account === 'linear' ? 'fapiPrivateDeleteBatchOrders' : 'dapiPrivateDeleteBatchOrders';
    return this.parseBatch('cancelOrders', await this[endpoint]({ ...request, ...rest }), () => market);
  }

  override async fetchOrderTrades(id: string, symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchOrderTrades', symbol);
    // A spot pair can also be traded on margin, so an explicit `type` other than "spot" is refused
    // too.
    if (!market.spot || this.safeString(params, 'type', 'spot') !== 'spot') {
      throw new NotSupported(`${this.id} fetchOrderTrades() supports spot markets only`);
    }
    // The order id travels inside the params, and the methods on the way leave it in the query
    // that is sent.
    return this.fetchMyTrades(symbol, since, limit, { orderId: id, ...params });
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Trade[]> {
    await this.loadMarkets();
    if (this.wantsPages('fetchMyTrades', params)) {
      return this.fetchPaginatedCallDynamic('fetchMyTrades', symbol, since, limit, params);
    }
    const { market, line, ...route } = this.ownTradesRoute(symbol, params);
    const [until, query] = this.handleParamInteger2(route.query, 'until', 'endTime');
    // Linear contracts tell one week at most.
    const isLongAgo = line === 'linear' && since !== undefined && this.milliseconds() - since >= WEEK;
    // With a start 10 days back and no `until`, the end is set to 3 days ago, so the first week is
    // told. With a start 2 days back no end is sent. An `until` from the caller is passed on
    // unchanged, however long the span.
    const response = await this[ownTrades[route.account]]({
      symbol: market?.id,
      startTime: since,
      endTime: until ?? (isLongAgo ? since + WEEK : undefined),
      limit,
      isIsolated: route.isIsolated,
      ...query,
    });
    return this.parseTrades(response, this.marketOnLine(line, market), since, limit);
  }

  /**
   * Settles the type before the symbol is demanded, because options alone may be listed without
   * one. The other types need the market, also to tell linear from inverse.
   */
  protected ownTradesRoute(
    symbol: Str,
    params: Dict,
  ): OrderRoute & { market: Market | undefined; line: ProductLine } {
    const market = this.marketOrNull(symbol);
    const usualType = market && this.typeOfOrders(market);
    const [type, others] = this.handleMarketTypeAndParams('fetchMyTrades', undefined, params, usualType);
    // The `market!` below relies on this check: past it, a market is missing only for options.
    if (type !== 'option') this.checkRequiredArgument('fetchMyTrades', market, 'symbol');
    const line =
      type === 'option' ? type : type === 'spot' || type === 'margin' ? 'spot' : this.sideOfMarket(market!);
    if (line === undefined) {
      throw new NotSupported(`${this.id} fetchMyTrades() does not support the type ${type} for ${symbol}`);
    }
    return { market, line, ...this.routeOfLine('fetchMyTrades', line, type, others) };
  }

  /** The conversions of small remains, of all assets. Reads `until`, `paginate` and `type`, the account. */
  async fetchMyDustTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Trade[]> {
    await this.loadMarkets();
    // Paging needs a start to proceed from, so without `since` a request for pages is answered
    // with a single one.
    if (since !== undefined && this.wantsPages('fetchMyDustTrades', params)) {
      return this.fetchPaginatedCallDynamic('fetchMyDustTrades', symbol, since, limit, params);
    }
    const [type, afterType] = this.handleParamString(params, 'type');
    const [until, query] = this.handleParamInteger(afterType, 'until');
    // The span is cut to 90 days from the start: with `since` at day 0 and `until` at day 120, the
    // end is day 90. Without a start, `until` is sent as given, or left out.
    const response = await this.sapiGetAssetDribblet({
      startTime: since,
      endTime: since === undefined ? until : Math.min(until ?? Infinity, since + 90 * DAY),
      accountType: type?.toUpperCase(),
      ...query,
    });
    const trades = this.safeList(response, 'userAssetDribblets', [])
      .slice(0, this.safeInteger(response, 'total', 0))
      .flatMap((conversion) => {
        // A conversion holds several assets, and each becomes a trade of its own. The target asset
        // stands on the conversion, so it is copied down, but a detail that names one itself keeps
        // it. The mark `isDustTrade` comes last so that no field of the record can replace it.
        const targetAsset = this.safeText(conversion, 'targetAsset');
        const details = this.safeRecords(conversion, 'userAssetDribbletDetails');
        return details.map((raw) => ({ ...(targetAsset && { targetAsset }), ...raw, isDustTrade: true }));
      });
    // No market is passed, since the trades belong to many assets; `symbol` does not narrow the
    // result.
    return this.parseTrades(trades, undefined, since, this.limitOfCaller(params, limit));
  }
}
