/*
 * Cancels and looks up orders that exist already, choosing for a call between the exchange's
 * ordinary endpoints and those for algo orders. orderKind makes that choice from the parameters,
 * and with it the names of the id fields and the endpoint. Cancellations in bulk meet in
 * cancelListed, past orders in fetchPastOrders. When algo orders are wanted without a type, the
 * open and closed lists call themselves once for each group of types and join the answers. Markets
 * have to be loaded before a symbol is turned into an instrument id.
 */
import { ArgumentsRequired } from '../../base/errors.ts';
import type { CancellationRequest, Dict, Int, Order, Str } from '../../base/records.ts';
import type { ListRule } from '../../base/exchange/calls/pages.ts';
import { givenParameters } from '../../base/givenParameters.ts';
import { OkxOrders } from './orders.ts';

/** Which of the exchange's two kinds of orders a call is about. */
interface OrderKind {
  /**
   * It decides both the endpoint and whether ids travel as algoId and algoClOrdId or as ordId and
   * clOrdId.
   */
  isAlgo: boolean;
  method: Str;
  /** What goes on to the exchange. */
  query: Dict;
}

/**
 * fetchPastOrders compares the chosen method with this name, and fetchCanceledOrders passes it on
 * to get its second list.
 */
const ARCHIVE = 'privateGetTradeOrdersHistoryArchive';

/**
 * The same names serve to read a client id and to strip it from the query afterwards, because it
 * goes out under a field that depends on the kind of order.
 */
const clientIdKeys = ['clOrdId', 'clientOrderId', 'clientOrderIds'];

/** Cancels orders and finds them again, and the trades of the account. */
export class OkxOrderQueries extends OkxOrders {
  private orderKind(operation: string, params: Dict): OrderKind {
    const [method, others] = this.handleOptionAndParams(params, operation, 'method');
    const [isTrigger, { trailing, ...query }] = this.handleTriggerAndParams(others);
    // The flag is the library's own, so it leaves the query and the exchange's type takes its
    // place, even over an ordType that was given.
    if (trailing) query.ordType = 'move_order_stop';
    const isAskedFor = Boolean(trailing || isTrigger || query.algoId);
    // Without a flag or an algoId, the type or the endpoint's name can still decide. An undefined
    // method is tested as the text 'undefined', which does not match.
    const isAlgo = isAskedFor || this.isAlgoType(query.ordType) || /Algo/.test(method);
    return { isAlgo, method, query };
  }

  /** Whether algo orders are asked for, but not of which type. */
  private isTypeOpen(params: Dict): boolean {
    // A trailing flag already implies a type. Once an ordType is filled in this turns false, which
    // is what ends the repeated calls made through joinAlgoLists.
    const [isTrigger, { trailing, ordType }] = this.handleTriggerAndParams(params);
    return isTrigger && !trailing && ordType === undefined;
  }

  /** Past algo orders are listed by their ids, whatever their time. Where two lists are joined, each is read by itself. */
  override historyRuleOf(method: string, symbol: Str, params: Dict): ListRule {
    const isOfPastOrders = method === 'fetchClosedOrders' || method === 'fetchCanceledOrders';
    // Asks orderKind just as fetchPastOrders does, so that the paging rule fits the endpoint that
    // will be called.
    if (!isOfPastOrders || !this.orderKind(method, params).isAlgo) {
      return super.historyRuleOf(method, symbol, params);
    }
    return this.isTypeOpen(params) ? {} : { turns: { cursor: 'after', from: 'algoId' } };
  }

  /** Stop losses and take profits are listed apart from the other trigger orders. */
  private async joinAlgoLists(
    operation: string,
    since: Int,
    limit: Int,
    ask: (ordType: string) => Promise<Order[]>,
  ) {
    // 'conditional,oco' goes out as one ordType, so two requests cover three types. They run
    // together, and if either fails the joined list fails.
    const lists = await Promise.all(['trigger', 'conditional,oco'].map(ask));
    // Where more is to be picked from, the largest page was asked for: here that of each list.
    const most = limit === this.listRules[operation]?.most ? undefined : limit;
    return this.joinLists(lists, since, most);
  }

  /** The pieces of a text with commas; any other value as it is. */
  parseIds(ids: any): any {
    return typeof ids === 'string' ? ids.split(',') : ids;
  }

  private listOfIds(ids: unknown): string[] {
    // Empty pieces are dropped: '1,,2' gives '1' and '2'.
    return this.toArray<string>(this.parseIds(ids)).filter(Boolean);
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    this.checkRequiredArgument('cancelOrder', symbol, 'symbol');
    await this.loadMarkets();
    const [isTrigger, query] = this.handleTriggerAndParams(givenParameters(params));
    // The endpoint below takes ordinary orders only, so others go through cancelOrders as a list
    // of one. The untouched params are handed on, since orderKind has to see the flags again;
    // without an id, cancelOrders finds the algoId in them.
    if (isTrigger || params.trailing || (!id && params.algoId)) {
      return (await this.cancelOrders(id ? [id] : [], symbol, params))[0]!;
    }
    const market = this.market(symbol);
    // A client id wins over the id argument, which is then not sent.
    const clOrdId = this.textOf(params, ...clientIdKeys);
    const request = { instId: market.id, ...(clOrdId === undefined ? { ordId: id } : { clOrdId }) };
    const response = await this.privatePostTradeCancelOrder({
      ...request,
      ...this.omit(query, clientIdKeys),
    });
    return this.requireOrderId(this.parseOrder(this.firstOf(response), market), 'cancelOrder');
  }

  /** The ids may also come as a text with commas. */
  override async cancelOrders(ids: string[] | string, symbol?: Str, params: Dict = {}) {
    this.checkRequiredArgument('cancelOrders', symbol, 'symbol');
    await this.loadMarkets();
    const instId = this.marketId(symbol);
    const { isAlgo, query } = this.orderKind('cancelOrders', params);
    // ordType has done its work in orderKind, and algoId becomes entries of the list below, so
    // neither stays among the other parameters.
    const { algoId, ordType, ...rest } = this.omit(query, clientIdKeys);
    const clientIds = this.listOfIds(this.safeValueN(query, clientIdKeys));
    // Client ids replace all the others. Otherwise both sources add up: the ids ['7'] with an
    // algoId of '5,6' make three requests, for the algoIds 5, 6 and 7.
    const requests = clientIds.length
      ? clientIds.map((id) => ({ instId, [isAlgo ? 'algoClOrdId' : 'clOrdId']: id }))
      : [
          ...this.listOfIds(algoId).map((id) => ({ instId, algoId: id })),
          ...this.listOfIds(ids).map((id) => ({ instId, [isAlgo ? 'algoId' : 'ordId']: id })),
        ];
    return this.cancelListed(isAlgo, requests, rest);
  }

  override async cancelOrdersForSymbols(orders: CancellationRequest[], params: Dict = {}) {
    await this.loadMarkets();
    // One kind holds for the whole list, so ordinary and algo orders need separate calls. The
    // options are those of cancelOrders.
    const { isAlgo, query } = this.orderKind('cancelOrders', params);
    const requests = orders.map((order) => {
      const instId = this.marketId(order.symbol);
      // Chosen order by order: a list may mix entries with client ids and entries with plain ids.
      const clientId = this.textOf(order, 'clOrdId', 'clientOrderId');
      return clientId === undefined
        ? { instId, [isAlgo ? 'algoId' : 'ordId']: order.id }
        : { instId, [isAlgo ? 'algoClOrdId' : 'clOrdId']: clientId };
    });
    return this.cancelListed(isAlgo, requests, this.omit(query, 'ordType'));
  }

  /**
   * The list itself is the body of the request; the remaining params go to parseResults alone.
   */
  private async cancelListed(isAlgo: boolean, requests: Dict[], params: Dict): Promise<Order[]> {
    const response = isAlgo
      ? await this.privatePostTradeCancelAlgos(requests)
      : await this.privatePostTradeCancelBatchOrders(requests);
    return this.requireOrderIds(this.parseResults(response, requests, params), 'cancelOrders');
  }

  /** The exchange counts whole seconds and takes 0 for an end of the countdown. */
  override async cancelAllOrdersAfter(timeoutMs: number, params: Dict = {}): Promise<Dict> {
    await this.loadMarkets();
    // 5500 ms becomes 5 seconds. 500 ms would round down to 0 and end the countdown, so it is
    // raised to 1; only zero or less gives 0.
    const timeOut = timeoutMs > 0 ? Math.max(1, Math.floor(timeoutMs / 1000)) : 0;
    return this.privatePostTradeCancelAllAfter({ timeOut, ...params });
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    const market = await this.requiredMarket('fetchOrder', symbol);
    const { isAlgo, query } = this.orderKind('fetchOrder', params);
    // ordType only helps to choose the endpoint here and is not sent.
    const { ordType, ...rest } = this.omit(query, clientIdKeys);
    const clientId = this.textOf(query, ...clientIdKeys);
    // Spread last into the request below, so an algoId in the params both selects the algo
    // endpoint and replaces the id argument.
    const request = { instId: market.id, ...rest };
    const response = isAlgo
      ? await this.privateGetTradeOrderAlgo({
          ...(clientId === undefined ? { algoId: id } : { algoClOrdId: clientId }),
          ...request,
        })
      : await this.privateGetTradeOrder({
          ...(clientId === undefined ? { ordId: id } : { clOrdId: clientId }),
          ...request,
        });
    return this.parseFoundOrder(this.firstOf(response), market);
  }

  override async fetchOpenOrders(
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<Order[]> {
    await this.loadMarkets();
    // This split comes before paging, so that each group of types turns its own pages.
    if (this.isTypeOpen(params)) {
      return this.joinAlgoLists('fetchOpenOrders', since, limit, (ordType) =>
        this.fetchOpenOrders(symbol, since, limit, { ...params, ordType }),
      );
    }
    if (this.wantsPages('fetchOpenOrders', params)) {
      return this.fetchPagesByCursor('fetchOpenOrders', symbol, since, limit, params);
    }
    const market = this.marketOrNull(symbol);
    const { isAlgo, query } = this.orderKind('fetchOpenOrders', params);
    // Unlike in fetchOrder, ordType stays in the query, because it tells the exchange which algo
    // orders to list.
    const request = { instId: market?.id, limit, ...query };
    const response = isAlgo
      ? await this.privateGetTradeOrdersAlgoPending(request)
      : await this.privateGetTradeOrdersPending(request);
    const orders = this.markOldest(this.dataOf(response), isAlgo ? 'algoId' : 'ordId');
    return this.parseOrders(orders, market, since, limit);
  }

  override async fetchCanceledOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    if (this.isTypeOpen(params)) {
      throw new ArgumentsRequired(
        `${this.id} fetchCanceledOrders() requires an "ordType" string parameter, "conditional", "oco", "trigger", "move_order_stop", "iceberg", or "twap"`,
      );
    }
    // Both reads share everything but the query, which may name another endpoint.
    const listOf = (query: Dict) =>
      this.fetchPastOrders('fetchCanceledOrders', 'canceled', 'canceled', symbol, since, limit, query);
    const { isAlgo } = this.orderKind('fetchCanceledOrders', params);
    const usual = await listOf(params);
    // Algo orders have one list only, and a caller who names a method gets just that list.
    if (isAlgo || params.method || !this.isPartOfHistory(params)) return usual;
    // The archive leaves out what was cancelled without any fill, which the usual list keeps for two hours.
    return this.joinLists([usual, await listOf({ ...params, method: ARCHIVE })], since);
  }

  override async fetchClosedOrders(
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<Order[]> {
    if (this.isTypeOpen(params)) {
      return this.joinAlgoLists('fetchClosedOrders', since, limit, (ordType) =>
        this.fetchClosedOrders(symbol, since, limit, { ...params, ordType }),
      );
    }
    // Ordinary orders are asked for as 'filled' and algo orders as 'effective'; fetchPastOrders
    // sends the one that fits the kind.
    return this.fetchPastOrders('fetchClosedOrders', 'filled', 'effective', symbol, since, limit, params);
  }

  private async fetchPastOrders(
    operation: string,
    state: string,
    algoState: string,
    symbol: Str,
    since: Int,
    limit: Int,
    params: Dict,
  ): Promise<Order[]> {
    await this.loadMarkets();
    if (this.wantsPages(operation, params)) {
      return this.fetchPagesByCursor(operation, symbol, since, limit, params);
    }
    const market = this.marketOrNull(symbol);
    const [type, others] = this.handleMarketTypeAndParams(operation, market, params);
    // Works on what is left after the market type was taken out, so the type reaches the exchange
    // only as instType.
    const { isAlgo, method, query } = this.orderKind(operation, others);
    const request = { instId: market?.id, instType: this.convertToInstrumentType(type), limit };
    // Only the ordinary endpoints get this time range. The algo request is built from the plain
    // request, and since is left to parseOrders.
    const [range, rest] = this.handleUntilOption('end', { ...request, state, begin: since }, query);
    let response;
    if (isAlgo) {
      // The query comes last, so a state or limit given by the caller wins over the one set here.
      response = await this.privateGetTradeOrdersAlgoHistory({ ...request, state: algoState, ...query });
    } else if (method === ARCHIVE) {
      // Only this exact method name leads to the archive; any other, or none, ends at the usual
      // history.
      response = await this.privateGetTradeOrdersHistoryArchive({ ...range, ...rest });
    } else {
      response = await this.privateGetTradeOrdersHistory({ ...range, ...rest });
    }
    const orders = this.markOldest(this.dataOf(response), isAlgo ? 'algoId' : 'ordId');
    return this.parseOrders(orders, market, since, limit);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    if (this.wantsPages('fetchMyTrades', params)) {
      return this.fetchPaginatedCallDynamic('fetchMyTrades', symbol, since, limit, params, 100);
    }
    const market = this.marketOrNull(symbol);
    const [type, others] = this.handleMarketTypeAndParams('fetchMyTrades', market, params);
    const request = {
      instId: market?.id,
      instType: this.convertToInstrumentType(type),
      begin: since,
      limit,
    };
    // The end of the range comes from the parameters, while since is its beginning.
    const [range, query] = this.handleUntilOption('end', request, others);
    const response = await this.privateGetTradeFillsHistory({ ...range, ...query });
    return this.parseTrades(this.dataOf(response), market, since, limit, query);
  }

  override async fetchOrderTrades(id: string, symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // fetchMyTrades passes on parameters it does not read, so the exchange itself narrows the
    // fills to this order. An ordId in the params would win over the argument.
    return this.fetchMyTrades(symbol, since, limit, { ordId: id, ...givenParameters(params) });
  }
}
