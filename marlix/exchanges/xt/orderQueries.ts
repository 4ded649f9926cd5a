/*
 * Finds, lists and cancels orders and lists own trades, on spot and on contracts. The order
 * methods first go through `routeOf`, which loads the markets and settles the family of endpoints
 * and the kind of order. On contracts the kind picks a row of `contractNames`, and its words are
 * joined with the family into the name of the endpoint method to call. Open, closed and canceled
 * lists share one method that differs by status. Parsing and the check that a change was confirmed
 * are inherited.
 */
import { ArgumentsRequired, NotSupported } from '../../base/errors.ts';
import type { Dict, Int, Market, Str } from '../../base/records.ts';
import type { ListRule } from '../../base/exchange/calls/pages.ts';
import type { Family } from './core.ts';
import type { OrderKind } from './orderRequests.ts';
import { XtOrders } from './orders.ts';

/** What contracts call each step for each kind of order. */
const contractNames = {
  plain: {
    id: 'orderId',
    detail: 'OrderDetail',
    list: 'OrderList',
    cancel: 'OrderCancel',
    cancelAll: 'OrderCancelAll',
  },
  plan: {
    id: 'entrustId',
    detail: 'EntrustPlanDetail',
    list: 'EntrustPlanList',
    cancel: 'EntrustCancelPlan',
    cancelAll: 'EntrustCancelAllPlan',
  },
  profit: {
    id: 'profitId',
    detail: 'EntrustProfitDetail',
    list: 'EntrustProfitList',
    cancel: 'EntrustCancelProfitStop',
    cancelAll: 'EntrustCancelAllProfitStop',
  },
} as const;

/**
 * There is no word for `open` here because `fetchOrdersByStatus` treats plain open orders apart,
 * with an endpoint of their own on spot and `openState` on contracts.
 */
const plainStates = { closed: 'FILLED', canceled: 'CANCELED' };
/**
 * Trigger orders and exits use these words, and for them `open` is looked up like any other
 * status.
 */
const waitingStates = { open: 'NOT_TRIGGERED', closed: 'TRIGGERED', canceled: 'USER_REVOCATION' };

/** The lists that spot and contracts page in their own ways. */
const idsOfRecords = {
  fetchCanceledOrders: 'orderId',
  fetchClosedOrders: 'orderId',
  fetchMyTrades: 'tradeId',
  fetchOrders: 'orderId',
};

/**
 * The largest page asked for when listing open orders on contracts, and also the size used when
 * the caller gives no limit.
 */
const MOST_OPEN_ORDERS = 100;

/**
 * What `routeOf` settles for a call. `market` is undefined if no symbol was given, and `query`
 * holds the parameters left over for the request.
 */
interface Route {
  market: Market | undefined;
  family: Family;
  kind: OrderKind;
  query: Dict;
}

/**
 * Finds and cancels orders, and lists own trades. On contracts the parameter `trigger` or `stop` means trigger orders,
 * and `stopLossTakeProfit` the exits of positions.
 */
export class XtOrderQueries extends XtOrders {
  /**
   * Changes the inherited paging rule for the four lists in `idsOfRecords` and returns it
   * untouched for other methods. It is synchronous, so it reads `this.markets` as it stands and
   * cannot load them.
   */
  override historyRuleOf(method: string, symbol: Str, params: Dict): ListRule {
    const rule = super.historyRuleOf(method, symbol, params);
    const from = this.safeString(idsOfRecords, method);
    if (from === undefined) return rule;
    const market = this.safeDict(this.markets, symbol ?? '') as Market | undefined;
    const [family] = this.familyOf(method, market, params);
    // Spot pages by the id of a record: `fetchMyTrades` passes a `tradeId` on as `fromId`. On
    // contracts `fetchOrders` uses an id cursor too, while the other three lists count pages.
    if (family === 'Spot')
      return { ...rule, turns: { cursor: 'fromId', from }, using: { direction: 'NEXT' } };
    return { ...rule, turns: method === 'fetchOrders' ? { cursor: 'id', from } : { page: 'page' } };
  }

  /**
   * Markets must be loaded before the symbol is looked up. If both a trigger flag and
   * `stopLossTakeProfit` are given, the trigger wins and the kind is `plan`.
   */
  private async routeOf(methodName: string, symbol: Str, params: Dict): Promise<Route> {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [isTrigger, { stopLossTakeProfit, ...rest }] = this.handleTriggerAndParams(params);
    const kind = isTrigger ? 'plan' : stopLossTakeProfit ? 'profit' : 'plain';
    const [family, query] = this.familyOf(methodName, market, rest);
    if (kind === 'plain' || family !== 'Spot') return { market, family, kind, query };
    // Spot may be no more than the answer for a call that names no market. Unless the market is
    // spot or the parameters say `type: 'spot'`, a trigger order or exit goes to the linear
    // family. For example, `cancelAllOrders(undefined, { trigger: true })` that resolves to spot
    // is sent to linear. An explicit wish for spot reaches the error below.
    if (!market?.spot && params.type !== 'spot') return { market, family: 'Linear', kind, query };
    throw new NotSupported(
      `${this.id} ${methodName}() supports trigger orders and exits on contract markets only`,
    );
  }

  /**
   * Raises `OrderNotFound` if there is none. On contracts the parameter `trigger: true` means a trigger order, and
   * `stopLossTakeProfit: true` an exit.
   */
  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    // Checked before `routeOf`, so a missing id fails without loading any markets.
    if (!id) throw new ArgumentsRequired(`${this.id} fetchOrder() requires an id argument`);
    const { market, family, kind, query } = await this.routeOf('fetchOrder', symbol, params);
    // The kind decides the name of the id field. On spot it is `orderId`, since `routeOf` lets no
    // other kind through with that family.
    const request = { [contractNames[kind].id]: id, ...query };
    // The contract method name is put together from parts: Linear and `plan` give
    // `privateLinearGetFutureTradeV1EntrustPlanDetail`. A change to `contractNames` therefore
    // changes which endpoint is called.
    const response =
      family === 'Spot'
        ? await this.privateSpotGetOrderOrderId(request)
        : await this[`private${family}GetFutureTradeV1${contractNames[kind].detail}`](request);
    return this.parseFoundOrder(this.resultOf(response), market);
  }

  override async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const { market, family, kind, query } = await this.routeOf('fetchOrders', symbol, params);
    if (kind === 'profit')
      throw new NotSupported(`${this.id} fetchOrders() does not support stopLossTakeProfit`);
    const terms = { symbol: market?.id, startTime: since, limit };
    const request = this.withEnd(family, terms, query);
    // The contract history is the list name with `History` added, so `plan` reads
    // `EntrustPlanListHistory`. `fetchOrdersByStatus` uses the same name without the ending.
    const response =
      family === 'Spot'
        ? await this.privateSpotGetHistoryOrder(this.withBizType('fetchOrders', request))
        : await this[`private${family}GetFutureTradeV1${contractNames[kind].list}History`](request);
    return this.parseOrders(this.pageOf(response), market, this.startOfCaller(params, since), limit);
  }

  override async fetchOrdersByStatus(
    status: string,
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ) {
    const operation = 'fetchOrdersByStatus';
    const { market, family, kind, query } = await this.routeOf(operation, symbol, params);
    const [type] = this.handleMarketTypeAndParams(operation, market, params);
    // Open plain orders are the special case below: they take no word from the state tables and
    // are not given to `withEnd`.
    const isPlainOpen = kind === 'plain' && status === 'open';
    const openState = type === 'swap' && family !== 'Spot' ? 'UNFINISHED' : undefined;
    // On spot, all open orders come. Those of contracts since a time are picked out of a whole page.
    const wanted = since === undefined ? limit : undefined;
    // For open orders on contracts, a limit of 20 asks for 20, while 500, 0 or no limit asks for
    // 100. With `since` the page is also 100 even if the limit is 5, because the limit must count
    // the orders left after the time filter. Other lists pass the limit on unchanged.
    const pageSize =
      status === 'open' && family !== 'Spot' ? Math.min(wanted || MOST_OPEN_ORDERS, MOST_OPEN_ORDERS) : limit;
    // The page size is called `limit` in the spot history and `size` elsewhere. For `closed`, a
    // plain order is asked for as FILLED and a trigger order or exit as TRIGGERED.
    const terms = {
      symbol: market?.id,
      startTime: since,
      state: isPlainOpen ? openState : this.translate(kind === 'plain' ? plainStates : waitingStates, status),
      [family === 'Spot' && !isPlainOpen ? 'limit' : 'size']: pageSize,
    };
    const request = isPlainOpen ? { ...terms, ...query } : this.withEnd(family, terms, query);
    // Spot keeps open orders behind a separate endpoint. Every other status is read from the
    // history, narrowed by `state`.
    const spotList = isPlainOpen ? 'privateSpotGetOpenOrder' : 'privateSpotGetHistoryOrder';
    const response =
      family === 'Spot'
        ? await this[spotList](this.withBizType(operation, request))
        : await this[`private${family}GetFutureTradeV1${contractNames[kind].list}`](request);
    // The result can be the list itself. If it is not, `pageOf` takes the records out of the page
    // around them.
    const orders = this.safeList(response, 'result') ?? this.pageOf(response);
    return this.parseOrders(orders, market, this.startOfCaller(params, since), limit);
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchOrdersByStatus('open', symbol, since, limit, params);
  }

  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchOrdersByStatus('closed', symbol, since, limit, params);
  }

  override async fetchCanceledOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchOrdersByStatus('canceled', symbol, since, limit, params);
  }

  /**
   * Spot deletes by id, while contracts post to a cancel endpoint chosen by kind. The given id is
   * passed to `parseChangedOrder`, which uses it when the answer carries none.
   */
  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    const { market, family, kind, query } = await this.routeOf('cancelOrder', symbol, params);
    const request = { [contractNames[kind].id]: id, ...query };
    const response =
      family === 'Spot'
        ? await this.privateSpotDeleteOrderOrderId(request)
        : await this[`private${family}PostFutureTradeV1${contractNames[kind].cancel}`](request);
    return this.parseChangedOrder('cancelOrder', response, family === 'Spot', id, market);
  }

  /**
   * Batch cancelling exists here for plain spot orders only. With a trigger or exit parameter,
   * `routeOf` either throws or returns a contract family, which is refused below.
   */
  override async cancelOrders(ids: string[], symbol?: Str, params: Dict = {}) {
    const { family, query } = await this.routeOf('cancelOrders', symbol, params);
    if (family !== 'Spot') {
      throw new NotSupported(
        `${this.id} cancelOrders() does not support swap and future orders, only spot orders are accepted`,
      );
    }
    const response = await this.privateSpotDeleteBatchOrder({ orderIds: ids, ...query });
    this.requireOrderProof(this.isConfirmed(response), 'cancelOrders');
    // However many ids were sent, one order comes back that holds just the raw response. It does
    // not tell what became of each id.
    return [this.safeOrder({ info: response })];
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    const { market, family, kind, query } = await this.routeOf('cancelAllOrders', symbol, params);
    const request = { symbol: market?.id, ...query };
    // Built for contracts as well, since the guard below reads its `bizType`. The contract request
    // itself is sent without that field.
    const ofSpot = this.withBizType('cancelAllOrders', request);
    const [type] = this.handleMarketTypeAndParams('cancelAllOrders', market, params);
    // A call for type `margin` must not cancel orders elsewhere. Without a margin mode `bizType`
    // is SPOT, and the request would hit ordinary spot orders. With a trigger parameter and no
    // symbol the family becomes Linear, and it would hit contract orders. Both cases are refused
    // before anything is sent.
    const reachesOthers = ofSpot.bizType !== 'LEVER' || (family !== 'Spot' && !market);
    if (type === 'margin' && reachesOthers) {
      throw new NotSupported(
        `${this.id} cancelAllOrders() of orders on margin requires a marginMode, and knows no trigger orders`,
      );
    }
    const response =
      family === 'Spot'
        ? await this.privateSpotDeleteOpenOrder(ofSpot)
        : await this[`private${family}PostFutureTradeV1${contractNames[kind].cancelAll}`](request);
    this.requireOrderProof(this.isConfirmed(response), 'cancelAllOrders');
    return [this.safeOrder({ info: response })];
  }

  /**
   * Trades have no order kind, so this asks `familyOf` directly and has to load the markets
   * itself.
   */
  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [family, query] = this.familyOf('fetchMyTrades', market, params);
    const terms = {
      symbol: market?.id,
      startTime: since,
      [family === 'Spot' ? 'limit' : 'size']: limit,
    };
    const request = this.withEnd(family, terms, query);
    const response =
      family === 'Spot'
        ? await this.privateSpotGetTrade(this.withBizType('fetchMyTrades', request))
        : await this[`private${family}GetFutureTradeV1OrderTradeList`](request);
    return this.parseTrades(this.pageOf(response), market, since, limit);
  }
}
