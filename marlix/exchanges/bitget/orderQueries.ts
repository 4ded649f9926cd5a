/*
 * Cancels orders, looks them up, and lists open orders, past orders and fills. Each call first
 * resolves a route from the market and parameters, then a place: the unified account, contracts,
 * spot or one of two margin modes. The place picks the endpoint from the tables on top, where a
 * second entry serves trigger orders. Flags for waiting orders are taken out of the parameters
 * before a request is sent. Answers go through shared parsers, which turn refused entries into
 * rejected orders or errors, and lists are finally cut to the market, start and limit asked for.
 */
import { ExchangeError, ExchangeNotAvailable, NotSupported, OrderNotFound } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Bool, Dict, Int, Market, Order, Str, Trade } from '../../base/records.ts';
import { SUCCESS, type Route } from './core.ts';
import { BitgetFunds } from './funds.ts';

/** Where an order stands. Each place has endpoints of its own, and most have others for trigger orders. */
type Place = 'uta' | 'contract' | 'spot' | 'isolated' | 'cross';
/**
 * The unified account is left out because its lists have methods of their own, with other
 * parameters and other answers.
 */
type ClassicPlace = Exclude<Place, 'uta'>;
/**
 * Position carries the meaning: first the endpoint for plain orders, then the one for trigger
 * orders, if there is one.
 */
type MethodsByPlace = { [Name in ClassicPlace]: readonly [plain: string, trigger?: string] };

/**
 * Margin has a single entry, so cancelling a trigger order there ends in NotSupported. The literal
 * types kept by `as const` let the names index the class's own methods.
 */
const cancelMethods = {
  uta: ['privateUtaPostV3TradeCancelOrder', 'privateUtaPostV3TradeCancelStrategyOrder'],
  contract: ['privateMixPostV2MixOrderCancelOrder', 'privateMixPostV2MixOrderCancelPlanOrder'],
  spot: ['privateSpotPostV2SpotTradeCancelOrder', 'privateSpotPostV2SpotTradeCancelPlanOrder'],
  isolated: ['privateMarginPostV2MarginIsolatedCancelOrder'],
  cross: ['privateMarginPostV2MarginCrossedCancelOrder'],
} as const;

/**
 * The trigger entry for contracts is the endpoint that cancelOrder uses too, since it takes a list
 * of ids in any case.
 */
const batchCancelMethods = {
  uta: ['privateUtaPostV3TradeCancelBatch'],
  contract: ['privateMixPostV2MixOrderBatchCancelOrders', 'privateMixPostV2MixOrderCancelPlanOrder'],
  spot: ['privateSpotPostV2SpotTradeBatchCancelOrder'],
  isolated: ['privateMarginPostV2MarginIsolatedBatchCancelOrder'],
  cross: ['privateMarginPostV2MarginCrossedBatchCancelOrder'],
} as const;

/**
 * Margin is absent, so cancelAllOrders must turn those places away before it indexes this table.
 * Contracts reuse the batch endpoints and name a symbol instead of ids.
 */
const cancelAllMethods = {
  uta: ['privateUtaPostV3TradeCancelSymbolOrder'],
  contract: batchCancelMethods.contract,
  spot: ['privateSpotPostV2SpotTradeCancelSymbolOrder', 'privateSpotPostV2SpotTradeBatchCancelPlanOrder'],
} as const;

/**
 * `satisfies` checks that every classic place has an entry while the names stay literal. Where a
 * second name is absent, as on margin, the list of plain orders is read instead.
 */
const listMethods = {
  fetchOpenOrders: {
    contract: ['privateMixGetV2MixOrderOrdersPending', 'privateMixGetV2MixOrderOrdersPlanPending'],
    spot: ['privateSpotGetV2SpotTradeUnfilledOrders', 'privateSpotGetV2SpotTradeCurrentPlanOrder'],
    isolated: ['privateMarginGetV2MarginIsolatedOpenOrders'],
    cross: ['privateMarginGetV2MarginCrossedOpenOrders'],
  },
  fetchCanceledAndClosedOrders: {
    contract: ['privateMixGetV2MixOrderOrdersHistory', 'privateMixGetV2MixOrderOrdersPlanHistory'],
    spot: ['privateSpotGetV2SpotTradeHistoryOrders', 'privateSpotGetV2SpotTradeHistoryPlanOrder'],
    isolated: ['privateMarginGetV2MarginIsolatedHistoryOrders'],
    cross: ['privateMarginGetV2MarginCrossedHistoryOrders'],
  },
} as const satisfies { [operation: string]: MethodsByPlace };

/**
 * One endpoint per place, as fills are not split into plain and trigger ones.
 */
const fillMethods = {
  contract: 'privateMixGetV2MixOrderFills',
  spot: 'privateSpotGetV2SpotTradeFills',
  isolated: 'privateMarginGetV2MarginIsolatedFills',
  cross: 'privateMarginGetV2MarginCrossedFills',
} as const;

/**
 * Merges the spellings of the different endpoints. A stop that has triggered counts as closed: its
 * own task is done, even if the order it placed is still working.
 */
const orderStatuses = {
  new: 'open',
  init: 'open',
  not_trigger: 'open',
  partial_fill: 'open',
  partially_fill: 'open',
  partially_filled: 'open',
  live: 'open',
  executing: 'open',
  triggered: 'closed',
  full_fill: 'closed',
  filled: 'closed',
  executed: 'closed',
  fail_trigger: 'rejected',
  fail_execute: 'rejected',
  reject: 'rejected',
  cancel: 'canceled',
  cancelled: 'canceled',
  canceled: 'canceled',
};

/** A stop in such a state has placed its order. */
const triggeredStates = new Set<Str>(['triggered', 'executed']);

/** For what became of them, past exits of the unified account have other words than the plans of the classic one. */
const exitStates = { success: 'executed', failed: 'fail_execute' };

/** What an entry of an answer may have as its code when all went well. */
const successCodes = new Set([SUCCESS, '0']);

/** Any of these parameters chooses a product. */
const productParameters = ['type', 'defaultType', 'subType', 'defaultSubType', 'productType', 'category'];

/**
 * For turning a side around. It differs from closingSides, which starts from the side of a
 * position.
 */
const oppositeSides = { buy: 'sell', sell: 'buy' };

/** What closes a position. */
const closingSides = { long: 'sell', short: 'buy' };

/**
 * A type guard, so that after a check the compiler knows which places remain and allows tables
 * without margin entries to be indexed.
 */
const isOnMargin = (place: Place): place is 'isolated' | 'cross' => place === 'isolated' || place === 'cross';

const FULL_PAGE = 100;
const FULL_PAGE_ON_MARGIN = 500;

/**
 * A missing or zero limit is passed on as it is. A limit of 800 becomes 500 on margin and 100
 * elsewhere.
 */
const pageAt = (place: Place, limit: Int): Int =>
  limit && Math.min(limit, isOnMargin(place) ? FULL_PAGE_ON_MARGIN : FULL_PAGE);

/** For lists of the unified account that know no market: it is picked out here. From a cursor on, the caller pages. */
const wholePageFor = (market: Market | undefined, limit: Int, { cursor }: Dict) => ({
  limit: market && !cursor ? FULL_PAGE : pageAt('uta', limit),
});

/** The list of exits that wait tells neither their status nor their side. */
const asOpenExit = (order: Order): Order => ({
  ...order,
  status: 'open',
  side: order.side ?? (order.info.posSide === 'long' ? 'sell' : 'buy'),
});

/** Finds and cancels orders, and lists their fills. `trigger` and `trailing` ask for orders that wait. */
export class BitgetOrderQueries extends BitgetFunds {
  /**
   * Accepts the order id or, through the parameters, a client id, which then takes precedence.
   */
  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    const { market, place, productType, isTrigger, isTrailing, query } = await this.cancelRoute(
      'cancelOrder',
      symbol,
      params,
    );
    this.checkMarketType('cancelOrder', place, market.type);
    // Waiting orders of contracts share one endpoint, trailing ones too, and it takes a list.
    const isListed = place === 'contract' && (isTrigger || isTrailing);
    // For contracts a trailing order is sent to the trigger endpoint, so it is reported here as a
    // trigger order. Elsewhere the trailing flag is passed on and leads to NotSupported.
    const method = this.cancelMethod(
      'cancelOrder',
      cancelMethods[place],
      isTrigger || isListed,
      isTrailing && !isListed,
    );
    const [name, rest] = this.handleOrderName(id, query);
    // The listed form wraps the name in an array; the others put it at the top level. planType is
    // set for trailing orders alone. The caller's remaining parameters come last and can override
    // any of these fields.
    const response = await this[method]({
      symbol: place === 'spot' && isTrigger ? undefined : market.id,
      ...(isListed ? { orderIdList: [name] } : name),
      productType: place === 'contract' ? productType : undefined,
      planType: isTrailing ? 'track_plan' : undefined,
      ...rest,
    });
    if (isListed) return this.parseSoleResult('cancelOrder', response, market);
    // Comes before parsing, so that a refusal inside a successful envelope raises an error instead
    // of being returned as an order.
    this.throwFailedEntry(response);
    // Other trigger orders are not always named in the answer.
    const order = this.parseOrder(place === 'uta' && isTrigger ? response : this.firstOf(response), market);
    // A plain order must come back with an id. A trigger order may lack one as long as the
    // envelope reports success.
    return isTrigger && this.isSuccess(response) ? order : this.requireOrderId(order, 'cancelOrder');
  }

  /**
   * Takes order ids, not client ids. Refused entries come back as rejected orders next to the
   * cancelled ones, so callers must look at each status.
   */
  override async cancelOrders(ids: string[], symbol?: Str, params: Dict = {}) {
    const route = await this.cancelRoute('cancelOrders', symbol, params);
    const { market, place, productType, category, isTrigger, isTrailing, query } = route;
    const method = this.cancelMethod('cancelOrders', batchCancelMethods[place], isTrigger, isTrailing);
    // The unified account expects a bare array, which leaves no room for further parameters. The
    // other places take an object, in which spot names the list differently.
    const response = await this[method](
      place === 'uta'
        ? ids.map((orderId) => ({ orderId, symbol: market.id, category }))
        : {
            symbol: market.id,
            [place === 'spot' ? 'orderList' : 'orderIdList']: ids.map((orderId) => ({ orderId })),
            productType: place === 'contract' ? productType : undefined,
            ...query,
          },
    );
    return this.requireOrderIds(this.parseResults(response, market), 'cancelOrders');
  }

  async cancelUtaOrders(ids: string[], symbol?: Str, params: Dict = {}) {
    // The flag follows the caller's parameters, so it holds even if they say otherwise.
    return this.cancelOrders(ids, symbol, { ...params, uta: true });
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    const route = await this.cancelRoute('cancelAllOrders', symbol, params);
    const { market, place, productType, category, isTrigger, isTrailing, query } = route;
    // Also narrows the place: neither cancelAllMethods nor the requests below have entries for
    // margin.
    if (isOnMargin(place)) {
      throw new NotSupported(
        `${this.id} cancelAllOrders() does not support margin markets, you can use cancelOrders() instead`,
      );
    }
    const method = this.cancelMethod('cancelAllOrders', cancelAllMethods[place], isTrigger, isTrailing);
    // All three bodies are built and the place picks one. Plans on spot are cancelled by a list of
    // symbols, plain orders by a single one.
    const requests = {
      uta: { symbol: market.id, category },
      contract: { symbol: market.id, productType },
      spot: isTrigger ? { symbolList: [market.id] } : { symbol: market.id },
    };
    const response = await this[method]({ ...requests[place], ...query });
    this.requireOrderProof(this.isSuccess(response), 'cancelAllOrders');
    if (place !== 'spot') return this.parseResults(response, market);
    const timestamp = this.safeInteger(response, 'requestTime');
    return [this.safeOrder({ info: response, symbol: market.symbol, timestamp })];
  }

  /**
   * The common start of the three cancelling methods. All of them need a symbol, because the
   * market decides the place.
   */
  private async cancelRoute(methodName: string, symbol: Str, params: Dict) {
    const market = await this.requiredMarket(methodName, symbol);
    const route = this.routeOf(methodName, market, params);
    // The flags are spread after the route so that their query, without trigger and trailing,
    // replaces the route's own.
    return { ...route, ...this.waitingFlags(route.query), market, place: this.placeOf(route, market.spot) };
  }

  /** The endpoint of plain orders never stands in for a missing one: it would cancel other orders than those meant. */
  private cancelMethod<const Methods extends readonly string[]>(
    methodName: string,
    methods: Methods,
    isTrigger: boolean,
    isTrailing: boolean,
  ): Methods[number] {
    // No table has an entry for trailing orders, so that flag always ends in the error. A trigger
    // order on margin gets there too, as the second entry is absent.
    const method = isTrailing ? undefined : methods[isTrigger ? 1 : 0];
    if (method !== undefined) return method;
    const kind = isTrailing ? 'trailing' : 'trigger';
    throw new NotSupported(
      `${this.id} ${methodName}() does not support ${kind} orders on this market or account`,
    );
  }

  /**
   * Takes both flags out of the parameters, since they are meant for this library and must not
   * reach the exchange.
   */
  private waitingFlags(params: Dict) {
    const [isTrigger, { trailing, ...query }] = this.handleTriggerAndParams(params);
    return { isTrigger, isTrailing: Boolean(trailing), query };
  }

  /**
   * The unified account comes first: there the market's kind and the margin mode do not change the
   * place.
   */
  protected placeOf(route: Route, isSpot: boolean): Place {
    return route.isUta ? 'uta' : this.classicPlaceOf(route, isSpot);
  }

  private classicPlaceOf({ marginMode }: Route, isSpot: boolean): ClassicPlace {
    // Margin modes have the same names as the margin places, which is what the cast relies on. For
    // contracts the mode is ignored, so a cross-margined swap is still 'contract'.
    return isSpot ? ((marginMode as ClassicPlace | undefined) ?? 'spot') : 'contract';
  }

  protected checkMarketType(methodName: string, place: Place, type: string): void {
    // Every market that is not spot lands in 'contract' on the classic account, so a market of
    // some other type has to be stopped here.
    if (place !== 'contract' || type === 'swap' || type === 'future') return;
    throw new NotSupported(`${this.id} ${methodName}() does not support ${type} orders`);
  }

  /** The field that names an order, by its client id if the parameters have one. */
  protected handleOrderName(id: Str, params: Dict): [name: Dict, params: Dict] {
    const clientOid = this.safeString2(params, 'clientOrderId', 'clientOid');
    // An empty id becomes undefined instead of being sent as a name. With a client id, the order
    // id is left out altogether.
    const name = clientOid === undefined ? { orderId: id || undefined } : { clientOid };
    return [name, this.omit(params, 'clientOrderId', 'clientOid')];
  }

  /**
   * Looks up one plain order by id or client id. An empty answer raises OrderNotFound, so the
   * result is never undefined.
   */
  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    const market = await this.requiredMarket('fetchOrder', symbol);
    const route = this.routeOf('fetchOrder', market, params);
    const place = this.placeOf(route, market.spot);
    this.checkMarketType('fetchOrder', place, market.type);
    const { isTrigger, isTrailing } = this.waitingFlags(route.query);
    // The look-up knows the plain orders alone, and would tell others that are open as gone.
    if (isTrigger || isTrailing || isOnMargin(place)) {
      // Margin is tested first, so a trigger order on margin is reported as being on margin.
      const kind = isOnMargin(place) ? 'on margin' : 'that waits';
      throw new NotSupported(
        `${this.id} fetchOrder() cannot look up an order ${kind}: fetchOpenOrders() and fetchCanceledAndClosedOrders() list them with the same parameter`,
      );
    }
    const [name, query] = this.handleOrderName(id, route.query);
    let response;
    if (route.isUta) {
      response = await this.privateUtaGetV3TradeOrderInfo({ ...name, ...query });
    } else if (market.spot) {
      response = await this.privateSpotGetV2SpotTradeOrderInfo({ ...name, ...query });
    } else {
      // Contracts are the one place where the name alone does not suffice; symbol and product go
      // with it.
      const request = { ...name, symbol: market.id, productType: route.productType };
      response = await this.privateMixGetV2MixOrderDetail({ ...request, ...query });
    }
    const raw = this.firstOf(response);
    if (!this.isEmpty(raw)) return this.parseFoundOrder(raw, market);
    throw new OrderNotFound(
      `${this.id} fetchOrder() could not find order id ${id} in ${this.json(response)}`,
    );
  }

  /**
   * Trigger and trailing orders are listed apart from plain ones, so one call does not return
   * both.
   */
  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchOrderList('fetchOpenOrders', symbol, since, limit, params);
  }

  override async fetchCanceledAndClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchOrderList('fetchCanceledAndClosedOrders', symbol, since, limit, params);
  }

  async fetchUtaCanceledAndClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchCanceledAndClosedOrders(symbol, since, limit, { ...params, uta: true });
  }

  /**
   * Filters after the limit was applied. If 10 orders are asked for and 7 of them were cancelled,
   * 3 at most remain, and an empty result does not mean that there are no older ones.
   */
  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.filterBy(
      await this.fetchCanceledAndClosedOrders(symbol, since, limit, params),
      'status',
      'closed',
    );
  }

  /**
   * Shares the limit's effect with fetchClosedOrders. Rejected orders are in neither of the two
   * lists.
   */
  override async fetchCanceledOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.filterBy(
      await this.fetchCanceledAndClosedOrders(symbol, since, limit, params),
      'status',
      'canceled',
    );
  }

  /**
   * Decides between paging, the classic account and the unified one. The operation's name doubles
   * as the key of listMethods.
   */
  private async fetchOrderList(
    operation: keyof typeof listMethods,
    symbol: Str,
    since: Int,
    limit: Int,
    params: Dict,
  ): Promise<Order[]> {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const route = this.typedRouteOf(operation, market, params);
    // Asked before anything is sent. Paging gets the original parameters, not the route's query,
    // because each page has to resolve its route again.
    if (this.wantsPages(operation, params)) {
      const [received, sent] = this.cursorFieldsOf(route, route.type === 'spot');
      return this.fetchPaginatedCallCursor(operation, symbol, since, limit, params, received, sent);
    }
    if (!route.isUta) return this.fetchClassicOrders(operation, market, route, since, limit);
    return operation === 'fetchOpenOrders'
      ? this.fetchUtaOpenOrders(market, route, since, limit, params)
      : this.fetchUtaPastOrders(market, route, since, limit);
  }

  /**
   * Serves open and past orders in every classic place. The place and the kind of order decide
   * which terms the endpoint needs.
   */
  private async fetchClassicOrders(
    operation: keyof typeof listMethods,
    market: Market | undefined,
    route: Route & { type: string },
    since: Int,
    limit: Int,
  ): Promise<Order[]> {
    const usualKind = route.type === 'spot' ? 'spot' : 'contract';
    const place = this.classicPlaceOf(route, usualKind === 'spot');
    const { isTrigger, isTrailing, query } = this.waitingFlags(route.query);
    // On contracts a trailing flag or a planType is enough to mean the plan list. On spot and
    // margin it takes the trigger flag.
    const isPlan = isTrigger || (place === 'contract' && (isTrailing || query.planType !== undefined));
    const isOfPastSpotPlans = operation !== 'fetchOpenOrders' && isPlan && place === 'spot';
    if (isOfPastSpotPlans) this.checkRequiredArgument(operation, market, 'symbol');
    // These lists need a start, so one is filled in where the caller gave none. For other lists,
    // since is passed on even if undefined.
    const needsStart = isOnMargin(place) || isOfPastSpotPlans;
    const startTime = needsStart ? this.startOf(since, query) : since;
    // Spot lists are not asked by name, so the parameters pass through unchanged. The others may
    // carry a client id, which is moved into the form the exchange expects.
    const [name, others] = place === 'spot' ? [{}, query] : this.handleOrderName(undefined, query);
    // Past plans on spot need an end as well, and the present moment serves as one by default.
    const terms = {
      symbol: market?.id,
      ...(place === 'contract' && { productType: route.productType }),
      ...(place === 'contract' && isPlan && { planType: isTrailing ? 'track_plan' : 'normal_plan' }),
      startTime,
      endTime: isOfPastSpotPlans ? this.milliseconds() : undefined,
      limit: pageAt(place, limit),
      ...name,
    };
    const [request, rest] = this.handleUntilOption('endTime', terms, others);
    // Where a place has no plan endpoint, the plain one takes over by default. For a list this is
    // harmless, unlike for cancelling, where cancelMethod refuses.
    const [plainMethod, planMethod = plainMethod] = listMethods[operation][place];
    // The caller's parameters come last, so a planType of their own wins over 'normal_plan'.
    const response = await this[isPlan ? planMethod : plainMethod]({ ...request, ...rest });
    const records = this.listOf(response, 'orderList', 'entrustedList');
    // Has to happen on the raw records, before parseOrder keeps them as info.
    if (place === 'spot') this.markOldest(records, 'orderId');
    // startTime may have been filled in above, so the start for the final cut is worked out from
    // the caller's parameters too.
    const start = this.startOfCaller(query, startTime);
    return this.cutToMarket(this.ordersIn(records, market, usualKind), market, start, limit);
  }

  /** Those of all products at once, unless the caller chooses one. */
  private async fetchUtaOpenOrders(
    market: Market | undefined,
    { type, marginMode, category: usualCategory, query }: Route & { type: string },
    since: Int,
    limit: Int,
    params: Dict,
  ): Promise<Order[]> {
    const { isTrigger, query: rest } = this.waitingFlags(query);
    // Looks at the original parameters, because resolving the route may have taken some of these
    // keys out of the query.
    const isChosen = Boolean(market ?? marginMode ?? this.safeStringN(params, productParameters));
    const chosenCategory = type === 'spot' && marginMode ? 'MARGIN' : usualCategory;
    // Trigger orders need a category in any case. Plain ones go without when nothing was chosen,
    // which lists all products; with a symbol, the category of its market is sent.
    const category = isChosen || isTrigger ? chosenCategory : undefined;
    const method = isTrigger
      ? 'privateUtaGetV3TradeUnfilledStrategyOrders'
      : 'privateUtaGetV3TradeUnfilledOrders';
    const terms = { symbol: market?.id, category, startTime: since, limit: pageAt('uta', limit) };
    const [request, others] = this.handleUntilOption('endTime', terms, rest);
    const orders = this.utaOrdersIn(await this[method]({ ...request, ...others }), market, category);
    // Exits get their status and side before the cut, since their list tells neither.
    return this.cutToMarket(isTrigger ? orders.map(asOpenExit) : orders, market, since, limit);
  }

  /**
   * Unlike the open orders, past ones are asked for by category even if the caller chose none.
   */
  private async fetchUtaPastOrders(
    market: Market | undefined,
    { category, query }: Route,
    since: Int,
    limit: Int,
  ): Promise<Order[]> {
    const { isTrigger, query: rest } = this.waitingFlags(query);
    const method = isTrigger
      ? 'privateUtaGetV3TradeHistoryStrategyOrders'
      : 'privateUtaGetV3TradeHistoryOrders';
    // For exits of one market with a limit of 5, a page of 100 is requested and cut to 5 at the
    // end. Without a market, or once a cursor is given, 5 is sent.
    const terms = {
      category,
      startTime: since,
      // The list of exits knows no market.
      ...(isTrigger
        ? wholePageFor(market, limit, rest)
        : { symbol: market?.id, limit: pageAt('uta', limit) }),
    };
    const [request, others] = this.handleUntilOption('endTime', terms, rest);
    const listed = this.utaOrdersIn(await this[method]({ ...request, ...others }), market, category);
    // Exits are translated a second time, because parseOrder does not know their words for success
    // and failure.
    const orders = isTrigger ? listed.map((order) => this.asPastExit(order)) : listed;
    return this.cutToMarket(orders, market, this.startOfCaller(query, since), limit);
  }

  private asPastExit(order: Order): Order {
    // "success" becomes "executed" here and then "closed"; "failed" becomes "fail_execute" and
    // then "rejected". This relies on parseOrder having left words it does not know as they were.
    const state = this.translate(exitStates, order.status);
    const side = order.side ?? this.safeString(closingSides, order.info.posSide);
    // withToldFill gets the exchange's word, not the parsed status: "executed" marks a triggered
    // stop, "closed" would not.
    return this.withToldFill({ ...order, side, status: this.parseOrderStatus(state) }, state);
  }

  private utaOrdersIn(response: Dict, market: Market | undefined, category: Str): Order[] {
    const records = this.recordsOfMarket(this.listOf(response, 'list'), market);
    // Records that do not tell their kind are taken for what the category stands for, and for
    // contracts if there is no category.
    return this.ordersIn(records, market, this.kindOfRecord({ category }) ?? 'contract');
  }

  private ordersIn(records: Dict[], market: Market | undefined, usualKind: 'spot' | 'contract'): Order[] {
    // The market is found for each record by itself, since a list without a symbol may mix
    // several.
    return records.map((raw) => this.parseOrder(raw, this.marketOfRecord(raw, market, usualKind)));
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const route = this.routeOf('fetchMyTrades', market, params);
    // The classic account lists fills for one symbol at a time, whereas the unified one can do
    // without.
    if (!route.isUta) this.checkRequiredArgument('fetchMyTrades', symbol, 'symbol');
    const isSpot = market?.spot === true;
    if (this.wantsPages('fetchMyTrades', params)) {
      // The field a page ends with and the parameter that continues from it depend on the account
      // and on spot or contract.
      const [received, sent] = this.cursorFieldsOf(route, isSpot);
      // The unified account lists all markets: a page without this one must not end the paging.
      const [listed, query] = route.isUta
        ? [undefined, { ...(market?.contract && { category: route.category }), ...params }]
        : [symbol, params];
      const trades = await this.fetchPaginatedCallCursor(
        'fetchMyTrades',
        listed,
        since,
        limit,
        query,
        received,
        sent,
      );
      // Needed for the unified account, whose pages were read without a symbol. Fewer trades than
      // the limit may remain.
      return this.filterBySymbol(trades, market?.symbol);
    }
    if (route.isUta) return this.fetchUtaTrades(market, route, since, limit, params);
    const place = this.classicPlaceOf(route, isSpot);
    // Margin fills need a start, which startOf supplies when since is absent.
    const terms = {
      symbol: market?.id,
      productType: place === 'contract' ? route.productType : undefined,
      startTime: isOnMargin(place) ? this.startOf(since, route.query) : since,
      limit: pageAt(place, limit),
    };
    const [request, query] = this.handleUntilOption('endTime', terms, route.query);
    const response = await this[fillMethods[place]]({ ...request, ...query });
    const fills = this.listOf(response, 'fillList', 'fills');
    if (place === 'spot') this.markOldest(fills, 'tradeId');
    return this.parseTrades(fills, market, since, limit);
  }

  /** Those of a pair may be of two categories. Without one, the exchange lists the fills of all products. */
  private async fetchUtaTrades(
    market: Market | undefined,
    { category: usualCategory, query }: Route,
    since: Int,
    limit: Int,
    params: Dict,
  ): Promise<Trade[]> {
    // A spot pair may have been traded as SPOT or as MARGIN, so no category is assumed for it. A
    // contract belongs to just one.
    const ofContract = market?.contract ? usualCategory : undefined;
    const category = this.safeString2(params, 'productType', 'category', ofContract);
    // With a market and no cursor a whole page is read, because its fills are picked out
    // afterwards and a short page might hold none of them.
    const terms = { category, startTime: since, ...wholePageFor(market, limit, query) };
    const [request, rest] = this.handleUntilOption('endTime', terms, query);
    const response = await this.privateUtaGetV3TradeFills({ ...request, ...rest });
    const fills = this.recordsOfMarket(this.listOf(response, 'list'), market);
    return this.parseTrades(fills, market, since, limit);
  }

  /** The entries of the answer to a batch: those that were carried out, then the others as rejected orders. */
  protected parseResults(response: Dict, market: Market): Order[] {
    // The order of the result is by outcome, not by request, so entries must be matched by id and
    // not by position.
    return [
      ...this.resultsOf(response).map((raw) => this.parseOrder(raw, market)),
      ...this.failuresOf(response).map((raw) => this.parseRefusal(raw, market)),
    ];
  }

  /** The same for a batch of one, whose failure is that of the call. */
  protected parseSoleResult(methodName: string, response: Dict, market: Market): Order {
    this.throwFailedEntry(response);
    // If the answer has no entries, an order without an id is made up, which leaves the decision
    // to the check for an id below.
    const [order = this.parseOrder({}, market)] = this.parseResults(response, market);
    return this.requireOrderId(order, methodName);
  }

  /** The envelope reports success even where what it holds was refused. */
  protected throwFailedEntry(response: Dict): void {
    const entries = [this.firstOf(response), ...this.resultsOf(response)];
    // The explicit list of failures comes first; otherwise the first entry that looks refused
    // counts.
    const failure = this.failuresOf(response)[0] ?? entries.find((raw) => this.isRefusal(raw));
    if (failure === undefined) return;
    // Codes are put before messages, so that the more exact key can match first.
    const exact = ['errorCode', 'code', 'errorMsg', 'msg'].map((key) => this.safeString(failure, key));
    // Used when no known error matches. A refusal that clearly rejects the order gives
    // ExchangeError; one that leaves its fate open gives ExchangeNotAvailable.
    const Unnamed = this.statusOfRefusal(failure) === 'rejected' ? ExchangeError : ExchangeNotAvailable;
    this.throwMatchedException(`${this.id} ${this.json(response)}`, { exact }, Unnamed);
  }

  private resultsOf(response: Dict): Dict[] {
    // The name of the list differs between endpoints, so each one in use is given.
    return this.listOf(response, 'resultList', 'successList', 'list');
  }

  private failuresOf(response: Dict): Dict[] {
    return this.recordsOf(this.safeList2(this.dataOf(response), 'failure', 'failureList'));
  }

  private isRefusal(raw: Dict): boolean {
    // One sign is enough. A missing code counts as success, because ordinary order records have
    // none.
    return (
      this.safeText(raw, 'errorMsg') !== undefined ||
      !successCodes.has(this.safeText(raw, 'code') ?? SUCCESS) ||
      this.safeString2(raw, 'success', 'result') === 'failure'
    );
  }

  /**
   * Keeps both ids, so that the caller can tell which order of a batch was refused.
   */
  private parseRefusal(raw: Dict, market?: Market): Order {
    const clientOrderId = this.safeString2(raw, 'clientOrderId', 'clientOid');
    return this.rejectedOrder(raw, market, this.safeString(raw, 'orderId'), clientOrderId);
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  override parseOrder(raw: Dict, market?: Market): Order {
    // Comes first, as a refused entry has none of the fields of an order.
    if (this.isRefusal(raw)) return this.parseRefusal(raw, market);
    // posSide appears on contract records, so its presence decides the kind if the record does not
    // tell its market otherwise.
    const own = this.marketOfRecord(raw, market, raw.posSide ? 'contract' : 'spot');
    // The first key with a value wins, so the order of the keys in each call below is one of
    // precedence.
    const text = (...keys: string[]) => this.safeStringN(raw, keys);
    const side = this.sideOfOrder(raw);
    const type = text('orderType');
    const updated = this.safeInteger2(raw, 'uTime', 'updatedTime');
    // The exchange's word is kept beside the parsed status, because "triggered" and "filled" both
    // become "closed" and only the former concerns withToldFill.
    const state = text('status', 'state', 'orderStatus', 'planStatus');
    // Later spreads win. With baseSize "2", size "0.5" and amount "100", the order is for 2, of
    // which 0.5 is filled at a cost of 100. A spot market buy with size "100" and baseVolume
    // "0.002" has 0.002 as its amount, and none if baseVolume is missing.
    const order = this.safeOrder(
      {
        id: text('orderId', 'data'),
        clientOrderId: text('clientOrderId', 'clientOid'),
        timestamp: this.safeIntegerN(raw, ['cTime', 'ctime', 'createdTime']),
        lastTradeTimestamp: updated,
        lastUpdateTimestamp: updated,
        symbol: own.symbol,
        type,
        side,
        // The list of open spot orders, and those of margin, give the same names another meaning.
        ...(text('basePrice') === undefined
          ? {
              price: text('price', 'executePrice', 'slLimitPrice', 'tpLimitPrice'),
              average: text('priceAvg', 'avgPrice'),
            }
          : { price: text('priceAvg'), average: text('basePrice') }),
        ...(raw.baseSize === undefined
          ? {
              amount: text('size', 'qty'),
              filled: text('baseVolume', 'cumExecQty'),
              cost: text('quoteVolume', 'cumExecValue', 'quoteSize'),
            }
          : { amount: text('baseSize'), filled: text('size'), cost: text('amount') }),
        // The size of a market buy is what it may spend.
        ...(!own.contract && side === 'buy' && type === 'market' && { amount: text('baseVolume') }),
        timeInForce: this.timeInForceOf(raw),
        reduceOnly: this.reduceOnlyOf(raw),
        triggerPrice: text('triggerPrice'),
        takeProfitPrice: text('presetStopSurplusPrice', 'stopSurplusTriggerPrice', 'takeProfit'),
        stopLossPrice: text('presetStopLossPrice', 'stopLossTriggerPrice', 'stopLoss'),
        status: this.parseOrderStatus(state),
        fee: this.feeOfOrder(raw, own),
        info: raw,
      },
      own,
    );
    return this.withToldFill(order, state);
  }

  /** Of the stops that have triggered, only those of contracts tell what was filled. */
  protected withToldFill(order: Order, state: Str): Order {
    const told = this.safeText(order.info, 'baseVolume');
    // Expects the exchange's word; a status that was already parsed would match nothing.
    return triggeredStates.has(state) ? this.withoutFill(order, told) : order;
  }

  /** Of an order or a caller's parameters: a flag, or the exchange's "YES" and "NO" in any letter case. */
  protected reduceOnlyOf(fields: Dict): Bool {
    const word = this.safeText(fields, 'reduceOnly');
    // An absent field stays undefined, which is not the same as false. "NO", "false" and "0" give
    // false, any other word true.
    return word === undefined ? undefined : !/^(no|false|0)$/i.test(word);
  }

  /** With positions on both sides, an order that closes one names the side that opened it. */
  protected sideOfOrder(raw: Dict): Str {
    const deed = this.safeStringLower(raw, 'tradeSide', '');
    const position = /long|short/.exec(deed)?.[0] ?? this.safeStringLower(raw, 'posSide', '');
    // "close_long" gives "sell" by itself; a plain "close" needs posSide to tell which position is
    // meant. If neither names one, the stated side is used below.
    const closing = deed.includes('close') ? this.safeString(closingSides, position) : undefined;
    if (closing) return closing;
    const side = this.sideOf(raw);
    // In hedge mode a reducing order that states "buy" closes a long position, so its real side is
    // "sell".
    return this.reduceOnlyOf(raw) && raw.posMode === 'hedge_mode' ? this.oppositeOf(side) : side;
  }

  protected timeInForceOf(raw: Dict): Str {
    const word = this.safeString2(raw, 'force', 'timeInForce')?.toUpperCase();
    // The post-only word gets its common short form; others are just put in upper case, so "gtc"
    // becomes "GTC".
    return word === 'POST_ONLY' ? 'PO' : word;
  }

  protected oppositeOf(side: Str): Str {
    return this.translate(oppositeSides, side);
  }

  /** The unified account lists its details; a classic spot order has them by coin, as JSON in a text. */
  private feeOfOrder(raw: Dict, market: Market): Dict | undefined {
    const details = typeof raw.feeDetail === 'string' ? this.parseJson(raw.feeDetail) : raw.feeDetail;
    // Entries without a coin code are passed over, as the text may also hold totals that belong to
    // no coin.
    const ofCoin = this.isDictionary(details) && this.recordsOf(details).find((detail) => detail.feeCoinCode);
    if (ofCoin) {
      const currency = this.safeCurrencyCode(this.safeString(ofCoin, 'feeCoinCode'));
      // Paid fees are negative here, so "-0.5" becomes a cost of "0.5".
      return { cost: Precise.stringNeg(this.safeString(ofCoin, 'totalFee')), currency };
    }
    // Only the unified account counts a paid fee above zero.
    if (raw.category) {
      // The sign stays as it is, and the settle coin is used if the detail names none.
      const paid = this.recordOf(details);
      const currency = this.safeCurrencyCode(this.safeString(paid, 'feeCoin')) ?? market.settle;
      const cost = this.safeText(paid, 'fee');
      return cost === undefined ? undefined : { cost, currency };
    }
    // What remains are classic records with a single fee field, charged in the settle coin: "-0.1"
    // becomes a cost of "0.1".
    const fee = this.safeText(raw, 'fee');
    return fee === undefined ? undefined : { cost: Precise.stringNeg(fee), currency: market.settle };
  }
}
