/*
 * Builds the requests that cancel, look up and list orders, and turns the answers into unified
 * orders. Waiting spot orders stand in two lists, so the listing methods and the cancelling of all
 * orders first try askBothLists, which re-enters the same method once per list with an explicit
 * orderFilter; that field ends the recursion. Lookups of a single order pass their id through
 * soughtOrder and their result through onlyOrder. Unified and classic accounts part ways in
 * fetchOrder and fetchOrders. cancelOrderRequest resolves its symbol at once, so the markets have
 * to be loaded before it runs.
 */
import {
  ArgumentsRequired,
  ExchangeError,
  InvalidOrder,
  NotSupported,
  OrderNotFound,
} from '../../base/errors.ts';
import type { CancellationRequest, Dict, Int, Market, Order, Str } from '../../base/records.ts';
import type { ListRule } from '../../base/exchange/calls/pages.ts';
import { givenParameters } from '../../base/givenParameters.ts';
import { BybitOrders } from './orders.ts';

/** Waiting spot orders are kept in two lists: those with a trigger price, and stop losses and take profits. */
const spotTriggerFilters = ['StopOrder', 'tpslOrder'];

const triggerHint =
  ' If you are trying to fetch SL/TP conditional order, you might try setting params["trigger"] = true';

/** Cancels orders and asks for them. */
export class BybitOrderQueries extends BybitOrders {
  /**
   * The params are used up in turn, first the id, then the category, then the trigger flag. What
   * is left is spread last, so a field that the caller names wins over the one worked out here.
   */
  cancelOrderRequest(id: Str, symbol: string, params: Dict = {}): Dict {
    const market = this.market(symbol);
    const [identity, others] = this.orderIdentity(id, givenParameters(params));
    const [category, query] = this.categoryOfOrder(market, others);
    const request = { symbol: market.id, ...identity, category };
    if (!market.spot) return { ...request, ...query };
    // Without a trigger flag the default 'Order' applies, with one it is 'StopOrder'. An explicit
    // orderFilter in the params is still in `rest` and replaces either.
    const [orderFilter = 'Order', rest] = this.takeTriggerFilter(query);
    return { ...request, orderFilter, ...rest };
  }

  /** Whether the params mean the waiting spot orders of both lists. */
  private hasTwoLists(operation: string, market: Market | undefined, params: Dict): boolean {
    // With trigger: true on a spot market this holds. With orderFilter: 'tpslOrder' added it does
    // not, because the caller has then picked one list; askBothLists counts on that to stop.
    const [usualCategory] = this.getBybitType(operation, market, params);
    const { category = usualCategory, orderFilter } = params;
    const [triggerFilter] = this.takeTriggerFilter(params);
    return category === 'spot' && triggerFilter !== undefined && orderFilter === undefined;
  }

  /** What the operation gives for each of the two lists, if the params mean both. */
  private async askBothLists(
    operation: string,
    market: Market | undefined,
    params: Dict,
    ask: (params: Dict) => Promise<Order[]>,
  ): Promise<Order[][] | undefined> {
    if (!this.hasTwoLists(operation, market, params)) return undefined;
    // Both lists are asked at the same time, and a failure of one rejects the whole. Every copy of
    // the params names its orderFilter, so when `ask` leads back here hasTwoLists is false and a
    // single request follows.
    return Promise.all(spotTriggerFilters.map((orderFilter) => ask({ ...params, orderFilter })));
  }

  /** No cursor leads on where two lists are joined. */
  override historyRuleOf(method: string, symbol: Str, params: Dict): ListRule {
    const rule = super.historyRuleOf(method, symbol, params);
    const hasTwoLists = this.hasTwoLists(method, this.markets?.[symbol!], params);
    return hasTwoLists ? { ...rule, turns: undefined } : rule;
  }

  /** Trigger orders are listed and cancelled apart from the others. */
  private takeTriggerFilter(params: Dict): [orderFilter: Str, params: Dict] {
    const [isTrigger, query] = this.handleTriggerAndParams(params);
    return [isTrigger ? 'StopOrder' : undefined, query];
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    this.checkRequiredArgument('cancelOrder', symbol, 'symbol');
    await this.loadMarkets();
    const response = await this.cancelInAnyList(id, symbol, params, (request) =>
      this.privatePostV5OrderCancel(request),
    );
    const order = this.parseOrder(this.safeDict(response, 'result', {}), this.market(symbol));
    return this.requireOrderId(order, 'cancelOrder');
  }

  /** A spot order that one list lacks is sought in the next. */
  protected cancelInAnyList<Answer>(
    id: string,
    symbol: string,
    params: Dict,
    cancel: (request: Dict) => Promise<Answer>,
  ): Promise<Answer> {
    const request = this.cancelOrderRequest(id, symbol, params);
    // The first attempt is the starting value, and each further list hangs one more catch on it.
    // The attempts therefore run one after another, and a success passes through the remaining
    // catches untouched. A spot order sought by id goes through 'Order', 'StopOrder' and
    // 'tpslOrder'; if the last lacks it too, that OrderNotFound reaches the caller.
    return this.furtherLists(request, params).reduce(
      (answer, orderFilter) =>
        answer.catch((error) => {
          // Nothing but a missing order leads on to the next list. After another error, such as a
          // lost connection, it is unknown whether the order was cancelled, so the error goes to
          // the caller.
          if (error instanceof OrderNotFound) return cancel({ ...request, orderFilter });
          throw error;
        }),
      cancel(request),
    );
  }

  /** The open orders show those of all lists. But an entry and its stop may share a client id. */
  private furtherLists({ category, orderFilter, orderLinkId }: Dict, params: Dict): string[] {
    if (category !== 'spot' || givenParameters(params).orderFilter !== undefined) return [];
    // A filter other than 'Order' can here only be the 'StopOrder' of the trigger flag, which
    // cancelInAnyList tries first, so 'tpslOrder' is what remains.
    if (orderFilter !== 'Order') return spotTriggerFilters.slice(1);
    // With a client id the search ends at the first list: if the entry were already gone, going on
    // could cancel the stop that carries the same id.
    return orderLinkId === undefined ? spotTriggerFilters : [];
  }

  override async cancelOrders(ids: string[], symbol?: Str, params: Dict = {}) {
    const market = await this.requiredMarket('cancelOrders', symbol);
    await this.requireUnifiedAccount('cancelOrders');
    const [category, others] = this.categoryOfOrder(market, params);
    if (category === 'inverse') {
      throw new NotSupported(`${this.id} cancelOrders does not allow inverse orders`);
    }
    const { clientOids = [], clientOrderIds = clientOids, ...query } = others;
    // flat() lets a single client id stand for a list: 'a' becomes ['a'], and ['a', 'b'] stays as
    // it is. Orders named by client id come first, then those of `ids`, and a call may use both.
    const request = [
      ...[clientOrderIds].flat().map((orderLinkId: string) => ({ symbol: market.id, orderLinkId })),
      ...ids.map((orderId) => ({ symbol: market.id, orderId })),
    ];
    const response = await this.privatePostV5OrderCancelBatch({ category, request, ...query });
    return this.requireOrderIds(this.parseOrders(this.batchEntries(response), market), 'cancelOrders');
  }

  private async requireUnifiedAccount(operation: string): Promise<void> {
    const [, isUnifiedAccount] = await this.isUnifiedEnabled();
    if (!isUnifiedAccount) throw new NotSupported(`${this.id} ${operation}() supports UTA accounts only`);
  }

  override async cancelOrdersForSymbols(orders: CancellationRequest[], params: Dict = {}) {
    await this.loadMarkets();
    await this.requireUnifiedAccount('cancelOrdersForSymbols');
    // The batch carries one category for the whole request and not per order, so the categories
    // are gathered here and more than one is refused before the batch is sent.
    const categories = new Set<string>();
    const request = orders.map(({ id, clientOrderId, symbol }) => {
      const market = this.market(symbol);
      const [category] = this.categoryOfOrder(market, params);
      if (category === 'inverse') {
        throw new NotSupported(`${this.id} cancelOrdersForSymbols does not allow inverse orders`);
      }
      categories.add(category);
      return { symbol: market.id, ...this.orderIdentity(id, { clientOrderId })[0] };
    });
    if (categories.size > 1) {
      throw new ExchangeError(
        `${this.id} cancelOrdersForSymbols requires all orders to be of the same category (linear, spot or option))`,
      );
    }
    const [category] = categories;
    const [, query] = this.getBybitType('cancelOrders', undefined, params);
    const response = await this.privatePostV5OrderCancelBatch({ category, request, ...query });
    return this.requireOrderIds(this.parseOrders(this.batchEntries(response)), 'cancelOrdersForSymbols');
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const given = givenParameters(params);
    const query = market ? this.categoryOfOrder(market, given)[1] : given;
    // The exchange's own word for the kind of market goes before the options.
    const [type] = this.handleMarketTypeAndParams('cancelAllOrders', market, query, query.category);
    if (type === 'margin' || (given.marginMode && !market?.contract)) {
      throw new NotSupported(
        `${this.id} cancelAllOrders() cannot tell orders on margin from others: the type "spot" cancels both`,
      );
    }
    const isUnified = await this.isAnyUnified();
    const ask = (ofList: Dict) => this.cancelAllOrders(symbol, ofList);
    const lists = await this.askBothLists('cancelAllOrders', market, query, ask);
    if (lists) return lists.flat();
    const request = this.openOrdersRequest('cancelAllOrders', market, query);
    // One of the three fields is enough. Linear markets need no such check, because
    // openOrdersRequest fills in a settleCoin when neither a symbol nor a baseCoin is given.
    if (request.category === 'inverse' && !(request.symbol ?? request.settleCoin ?? request.baseCoin)) {
      throw new ArgumentsRequired(
        `${this.id} cancelAllOrders() requires a symbol, or the parameter settleCoin or baseCoin, for inverse markets`,
      );
    }
    if (request.category === 'option' && !isUnified) {
      throw new NotSupported(`${this.id} cancelAllOrders() Normal Account not support option market`);
    }
    const response = await this.privatePostV5OrderCancelAll(request);
    const cancelled = this.safeList(response.result, 'list');
    // If the answer has no list, the caller gets one order made from nothing but the raw answer,
    // not an empty list.
    return cancelled ? this.parseOrders(cancelled, market) : [this.safeOrder({ info: response })];
  }

  /** Without a symbol, linear contracts are chosen by the coin in which they are settled. */
  private openOrdersRequest(operation: string, market: Market | undefined, params: Dict): Dict {
    const [usualCategory, others] = this.getBybitType(operation, market, params);
    const [orderFilter, { category = usualCategory, ...query }] = this.takeTriggerFilter(others);
    const request = { symbol: market?.id, category, orderFilter };
    const isWide = market === undefined && category === 'linear';
    // The default comes before the query, so the caller's settleCoin wins. For linear without a
    // symbol, empty params give settleCoin 'USDT' if no option says otherwise, settleCoin: 'USDC'
    // gives 'USDC', and baseCoin: 'BTC' is sent without a settleCoin.
    return isWide ? { ...request, ...this.settlementFilter(query), ...query } : { ...request, ...query };
  }

  protected settlementFilter(params: Dict): Dict {
    return params.baseCoin === undefined ? { settleCoin: this.options.defaultSettle ?? 'USDT' } : {};
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    if (!(await this.isAnyUnified())) return this.fetchOrderClassic(id, symbol, params);
    const [isAcknowledged, others] = this.handleOptionAndParams(params, 'fetchOrder', 'acknowledged');
    if (!isAcknowledged) {
      throw new ArgumentsRequired(
        `${this.id} fetchOrder() can only access an order if it is in last 500 orders (of any status) for your account. Set params["acknowledged"] = true to hide this warning. Alternatively, we suggest to use fetchOpenOrder or fetchClosedOrder`,
      );
    }
    const market = this.market(symbol);
    const [category, afterCategory] = this.getBybitType('fetchOrder', market, others);
    const [orderFilter, query] = this.takeTriggerFilter(this.soughtOrder('fetchOrder', id, afterCategory));
    // A spot order is found by its id, whatever list it stands in.
    const filter = market.spot ? undefined : orderFilter;
    // The query comes last, so an orderFilter named by the caller is sent even on spot, where the
    // one from the trigger flag is dropped.
    const request = { symbol: market.id, category, orderFilter: filter, ...query };
    const response = await this.privateGetV5OrderRealtime(request);
    const orders = this.safeList(response.result, 'list', []).map((raw) => this.parseOrder(raw, market));
    // Cut to one entry, so onlyOrder cannot complain of several here. It gets the original params,
    // because the trigger flag that decides about the hint is gone from the query.
    return this.onlyOrder(orders.slice(0, 1), id, params);
  }

  /** The parameters that single out one order. Without any, the exchange would answer with others. */
  private soughtOrder(operation: string, id: Str, params: Dict): Dict {
    const [identity, query] = this.orderIdentity(id, params);
    const sought = { ...identity, ...query };
    // An empty string counts as no id here. With id '5' and clientOrderId 'x', orderIdentity keeps
    // orderLinkId 'x' alone.
    if (sought.orderId || sought.orderLinkId) return sought;
    throw new ArgumentsRequired(`${this.id} ${operation}() requires an id argument`);
  }

  private onlyOrder(orders: Order[], id: Str, params: Dict): Order {
    const [order, another] = orders;
    if (another) throw new InvalidOrder(`${this.id} returned more than one order`);
    if (order?.id) return order;
    const [isTrigger] = this.handleTriggerAndParams(params);
    const hint = isTrigger ? '' : triggerHint;
    const sought = id || this.safeString2(params, 'clientOrderId', 'orderLinkId');
    throw new OrderNotFound(`Order ${sought} was not found.${hint}`);
  }

  /** Accounts that are not unified find orders only in the history, and none of the spot market. */
  async fetchOrderClassic(id: string, symbol?: Str, params: Dict = {}): Promise<Order> {
    this.checkRequiredArgument('fetchOrder', symbol, 'symbol');
    await this.loadMarkets();
    if (this.market(symbol).spot) {
      throw new NotSupported(`${this.id} fetchOrder() is not supported for spot markets`);
    }
    const sought = this.soughtOrder('fetchOrder', id, params);
    return this.onlyOrder(await this.fetchOrders(symbol, undefined, undefined, sought), id, params);
  }

  override async fetchOpenOrder(id: string, symbol?: Str, params: Dict = {}) {
    const sought = this.soughtOrder('fetchOpenOrder', id, params);
    // No since and no limit, so nothing cuts the match away. On spot with the trigger flag both
    // lists are searched, and a client id that matches in each makes onlyOrder throw InvalidOrder.
    return this.onlyOrder(await this.fetchOpenOrders(symbol, undefined, undefined, sought), id, params);
  }

  override async fetchClosedOrder(id: string, symbol?: Str, params: Dict = {}) {
    const sought = this.soughtOrder('fetchClosedOrder', id, params);
    const found = await this.fetchCanceledAndClosedOrders(symbol, undefined, undefined, sought);
    // An entry whose status is still 'open' does not count as closed, unless the caller asked for
    // an orderStatus by name.
    const hasEnded = ({ status }: Order) => status !== 'open' || params.orderStatus !== undefined;
    return this.onlyOrder(found.filter(hasEnded), id, params);
  }

  override async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const [, isUnifiedAccount] = await this.isUnifiedEnabled();
    if (isUnifiedAccount) {
      throw new NotSupported(
        `${this.id} fetchOrders() is not supported after the 5/02 update for UTA accounts, please use fetchOpenOrders, fetchClosedOrders or fetchCanceledOrders`,
      );
    }
    return this.fetchOrdersClassic(symbol, since, limit, params);
  }

  fetchOrdersClassic(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Order[]> {
    return this.fetchHistory('fetchOrders', symbol, since, limit, params);
  }

  override fetchCanceledAndClosedOrders(
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<Order[]> {
    return this.fetchHistory('fetchCanceledAndClosedOrders', symbol, since, limit, params);
  }

  /**
   * `operation` is more than a label: it is what the options, the paging and the refusal of spot
   * go by. The order of steps matters too: two lists are split first, then pages are followed, and
   * after that a single request is built.
   */
  private async fetchHistory(
    operation: string,
    symbol: Str,
    since: Int,
    limit: Int,
    params: Dict,
  ): Promise<Order[]> {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const ask = (query: Dict) => this.fetchHistory(operation, symbol, since, limit, query);
    const lists = await this.askBothLists(operation, market, params, ask);
    // Uncut: what was asked for is still to be picked out.
    if (lists) return this.joinLists(lists, this.startOfCaller(params, since));
    if (this.wantsPages(operation, params)) {
      return this.fetchPagesByCursor(operation, symbol, since, limit, params);
    }
    const [category, others] = this.getBybitType(operation, market, params);
    if (category === 'spot' && operation === 'fetchOrders') {
      throw new NotSupported(`${this.id} fetchOrders() is not supported for spot markets`);
    }
    // `until` is the unified name and becomes endTime, but an endTime given by the caller goes
    // first. Both are taken out, so `until` is never sent.
    const [orderFilter, { until, endTime = until, ...query }] = this.takeTriggerFilter(others);
    const request = { symbol: market?.id, category, orderFilter, limit, startTime: since, endTime };
    const response = await this.privateGetV5OrderHistory({ ...request, ...query });
    const start = this.startOfCaller(params, since);
    return this.parseOrders(this.addPaginationCursorToResult(response), market, start, limit);
  }

  override fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Order[]> {
    // The spread comes second, so an orderStatus from the caller replaces 'Filled'; the field goes
    // out with the history request.
    const filter = { orderStatus: 'Filled', ...params };
    return this.fetchCanceledAndClosedOrders(symbol, since, limit, filter);
  }

  override fetchCanceledOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Order[]> {
    const filter = { orderStatus: 'Cancelled', ...params };
    return this.fetchCanceledAndClosedOrders(symbol, since, limit, filter);
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const ask = (query: Dict) => this.fetchOpenOrders(symbol, since, limit, query);
    const lists = await this.askBothLists('fetchOpenOrders', market, params, ask);
    // Uncut: what was asked for is still to be picked out.
    if (lists) return this.joinLists(lists, since);
    if (this.wantsPages('fetchOpenOrders', params)) {
      return this.fetchPagesByCursor('fetchOpenOrders', symbol, since, limit, params);
    }
    // `since` has no field in this request and takes effect when the answer is parsed. The limit
    // stands before the params, so a limit among them wins.
    const request = this.openOrdersRequest('fetchOpenOrders', market, { limit, ...params });
    const response = await this.privateGetV5OrderRealtime(request);
    return this.parseOrders(this.addPaginationCursorToResult(response), market, since, limit);
  }

  override async fetchOrderTrades(id: string, symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // soughtOrder throws when there is no id, since trades of other orders would come back
    // otherwise.
    return this.fetchMyTrades(symbol, since, limit, this.soughtOrder('fetchOrderTrades', id, params));
  }
}
