/*
 * Cancels orders and reads open orders, past orders and own trades. A call works out which list or
 * family is meant, takes the endpoint's name from a table and passes the answer to the parsers.
 * The three calls for past orders meet in fetchPastOrders, and historyTerms sets the range and
 * page size they ask for. historyRuleOf describes the paging of the same histories, so a change to
 * one may need a change to the other.
 */
import { ArgumentsRequired, BadRequest, NotSupported } from '../../base/errors.ts';
import type { ListRule } from '../../base/exchange/calls/pages.ts';
import type { Dict, Int, Market, Order, Str } from '../../base/records.ts';
import { BingxOrders } from './orders.ts';

const cancelEndpoints = {
  spot: 'spotV1PrivatePostTradeCancel',
  linear: 'swapV2PrivateDeleteTradeOrder',
  inverse: 'cswapV1PrivateDeleteTradeCancelOrder',
} as const;

const cancelAllEndpoints = {
  spot: 'spotV1PrivatePostTradeCancelOpenOrders',
  linear: 'swapV2PrivateDeleteTradeAllOpenOrders',
  inverse: 'cswapV1PrivateDeleteTradeAllOpenOrders',
} as const;

const orderEndpoints = {
  spot: 'spotV1PrivateGetTradeQuery',
  linear: 'swapV2PrivateGetTradeOrder',
  inverse: 'cswapV1PrivateGetTradeOrderDetail',
} as const;

const openOrderEndpoints = {
  spot: 'spotV1PrivateGetTradeOpenOrders',
  linear: 'swapV2PrivateGetTradeOpenOrders',
  inverse: 'cswapV1PrivateGetTradeOpenOrders',
  twap: 'swapV1PrivateGetTwapOpenOrders',
} as const;

const historyEndpoints = {
  standard: 'contractV1PrivateGetAllOrders',
  spot: 'spotV1PrivateGetTradeHistoryOrders',
  linear: 'swapV2PrivateGetTradeAllOrders',
  inverse: 'cswapV1PrivateGetTradeOrderHistory',
  twap: 'swapV1PrivateGetTwapHistoryOrders',
} as const;

/**
 * The key is spelled differently for spot and for swaps, so it has to be computed from the family
 * whenever a request carries a client id.
 */
const clientIdKeyOf = (family: keyof typeof orderEndpoints) =>
  family === 'spot' ? 'clientOrderID' : 'clientOrderId';

/**
 * These three read the same history and so share one paging rule. fetchOrders is not among them,
 * as it has an endpoint of its own.
 */
const pastOrders = ['fetchCanceledAndClosedOrders', 'fetchCanceledOrders', 'fetchClosedOrders'];

const WEEK_MS = 604_800_000;
/**
 * Thirty times 86,400,000 ms; the span that fetchMyTrades covers for linear swaps when no start is
 * given.
 */
const THIRTY_DAYS_MS = 2_592_000_000;

/** Cancels and finds orders and own trades. TWAP orders are kept apart: the parameter `twap: true` means those. */
export class BingxOrderQueries extends BingxOrders {
  override historyRuleOf(method: string, symbol: Str, params: Dict): ListRule {
    const rule = super.historyRuleOf(method, symbol, params);
    const market = this.safeDict(this.markets, symbol ?? '');
    const turns = { page: 'pageIndex' };
    // Own trades of inverse swaps are paged by number, from page 1. The pageIndex is also what
    // makes fetchMyTrades send a page size.
    if (method === 'fetchMyTrades') return market?.inverse ? { turns, using: { pageIndex: 1 } } : rule;
    if (!pastOrders.includes(method)) return rule;
    // Read under the name fetchClosedOrders for all three methods, just as fetchPastOrders does.
    // Both places must decide alike, or the paging would follow the rule of another list.
    const [isStandard] = this.handleOptionAndParams(params, 'fetchClosedOrders', 'standard');
    if (isStandard) return {};
    // The page of 100 matches the cap that historyTerms puts on spot, and the infinite number of
    // days sets no bound on the span.
    return market?.spot ? { ...rule, page: 100, days: Infinity, turns } : rule;
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    // Both spellings of the client id are accepted, and clientOrderID wins if both are given. They
    // leave the parameters so that only the spelling of the family is sent.
    const { twap, clientOrderId, clientOrderID = clientOrderId, ...rest } = params;
    // Handled before the symbol is checked, because a TWAP order is found by its id alone.
    if (twap === true) {
      const response = await this.swapV1PrivatePostTwapCancelOrder(this.twapQuery('cancelOrder', id, rest));
      return this.requireOrderId(this.parseOrder(this.orderOf(response)), 'cancelOrder');
    }
    this.checkRequiredArgument('cancelOrder', symbol, 'symbol');
    const market = this.market(symbol);
    const [family, query] = this.handleFamilyAndParams('cancelOrder', market, rest);
    // A client id takes the place of the order id; this method does not send both.
    const order = clientOrderID ? { [clientIdKeyOf(family)]: clientOrderID } : { orderId: id };
    const response = await this[cancelEndpoints[family]]({ symbol: market.id, ...order, ...query });
    return this.requireOrderId(this.parseOrder(this.orderOf(response), market), 'cancelOrder');
  }

  private twapQuery(methodName: string, id: string, params: Dict): Dict {
    // The parameters are spread last, so a mainOrderId among them overrules the id. The check
    // looks at the joined request, so either source is enough.
    const request = { mainOrderId: id, ...params };
    if (request.mainOrderId) return request;
    throw new ArgumentsRequired(`${this.id} ${methodName}() requires an id argument for twap orders`);
  }

  override async cancelOrders(ids: string[], symbol?: Str, params: Dict = {}) {
    const market = await this.requiredMarket('cancelOrders', symbol);
    const { clientOrderIds, twap, ...query } = params;
    this.refuseTwap('cancelOrders', twap);
    // A single client id and a list of them both work: 'a' and ['a'] give ['a']. Client ids, where
    // given, replace the plain ids entirely.
    const names = [clientOrderIds ?? ids].flat().map(String);
    // Spot takes the ids as one text joined by commas. The other endpoint takes the order ids as a
    // list but the client ids as JSON text.
    const response = market.spot
      ? await this.spotV1PrivatePostTradeCancelOrders({
          symbol: market.id,
          [clientOrderIds ? 'clientOrderIDs' : 'orderIds']: names.join(','),
          ...query,
        })
      : await this.swapV2PrivateDeleteTradeBatchOrders({
          symbol: market.id,
          ...(clientOrderIds ? { clientOrderIdList: this.json(names) } : { orderIdList: names }),
          ...query,
        });
    return this.requireOrderIds(this.parseCancels(response, market), 'cancelOrders');
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [family, { twap, ...query }, type] = this.handleFamilyAndParams('cancelAllOrders', market, params);
    this.refuseTwap('cancelAllOrders', twap);
    // The family only says spot, linear or inverse, so another type, such as future, can be told
    // only from `type`. It is refused before anything is cancelled.
    if (type !== 'spot' && type !== 'swap') {
      throw new BadRequest(`${this.id} cancelAllOrders is only supported for spot and swap markets.`);
    }
    const response = await this[cancelAllEndpoints[family]]({ symbol: market?.id, ...query });
    return this.parseCancels(response, market);
  }

  private parseCancels({ data }: Dict, market?: Market): Order[] {
    // An answer can hold both cancelled and refused orders. The refused ones are returned as
    // rejected orders behind the others, so the caller can see which ids did not go through.
    const refused = this.safeRecords(data, 'failed').map((raw) => {
      const { id, clientOrderId } = this.parseOrder(raw, market);
      return this.rejectedOrder(raw, market, id, clientOrderId);
    });
    return [...this.parseOrders(this.safeList2(data, 'success', 'orders'), market), ...refused];
  }

  override async cancelAllOrdersAfter(timeoutMs: number, params: Dict = {}): Promise<Dict> {
    await this.loadMarkets();
    const [type, query] = this.handleMarketTypeAndParams('cancelAllOrdersAfter', undefined, params);
    // Milliseconds become whole seconds, rounded down: 5500 gives 5. Zero or a negative time sends
    // CLOSE instead of a countdown.
    const countdown =
      timeoutMs > 0
        ? { type: 'ACTIVATE', timeOut: Math.trunc(timeoutMs / 1000) }
        : { type: 'CLOSE', timeOut: 0 };
    if (type === 'spot') return this.spotV1PrivatePostTradeCancelAllAfter({ ...countdown, ...query });
    if (type === 'swap') return this.swapV2PrivatePostTradeCancelAllAfter({ ...countdown, ...query });
    throw new NotSupported(`${this.id} cancelAllOrdersAfter() is not supported for ${type} markets`);
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const { twap, ...rest } = params;
    // Only the boolean true counts, not the text 'true'. As in cancelOrder, this path needs no
    // symbol.
    if (twap === true) {
      const response = await this.swapV1PrivateGetTwapOrderDetail(this.twapQuery('fetchOrder', id, rest));
      return this.parseFoundOrder(this.orderOf(response));
    }
    this.checkRequiredArgument('fetchOrder', symbol, 'symbol');
    const market = this.market(symbol);
    const [family, { clientOrderId, ...query }] = this.handleFamilyAndParams('fetchOrder', market, rest);
    // An empty id is sent as undefined, so an order can be looked up by its client id alone.
    const response = await this[orderEndpoints[family]]({
      symbol: market.id,
      orderId: id || undefined,
      [clientIdKeyOf(family)]: clientOrderId,
      ...query,
    });
    return this.parseFoundOrder(this.orderOf(response), market);
  }

  override async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [type, rest] = this.handleMarketTypeAndParams('fetchOrders', market, params);
    if (type !== 'swap')
      throw new NotSupported(`${this.id} fetchOrders() is only supported for swap markets`);
    const [request, query] = this.handleUntilOption(
      'endTime',
      { symbol: market?.id, limit, startTime: since },
      rest,
    );
    const response = await this.swapV1PrivateGetTradeFullOrder({ ...request, ...query });
    const orders = this.safeList(response.data, 'orders');
    return this.parseOrders(orders, market, this.startOfCaller(params, since), limit);
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [list, query] = this.handleListAndParams('fetchOpenOrders', market, params);
    // Neither `since` nor `limit` is sent; both take effect on the parsed orders.
    const response = await this[openOrderEndpoints[list]]({ symbol: market?.id, ...query });
    return this.parseOrders(this.safeList2(response.data, 'orders', 'list'), market, since, limit);
  }

  override async fetchCanceledAndClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchPastOrders(undefined, symbol, since, limit, params);
  }

  /** Only the history of spot can be told which state is wanted. */
  private async fetchPastOrders(status: Str, symbol: Str, since: Int, limit: Int, params: Dict) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // `standard` is taken out before the family is worked out, and it overrules the list chosen
    // there.
    const [isStandard, afterStandard] = this.handleOptionAndParams(params, 'fetchClosedOrders', 'standard');
    const [chosen, rest] = this.handleListAndParams('fetchClosedOrders', market, afterStandard);
    const list = isStandard ? 'standard' : chosen;
    const { until, ...query } = rest;
    // These terms are spread before the query, so a caller's parameter with the endpoint's own
    // key, such as startTime, replaces the computed value.
    const terms: Dict = {
      ...this.historyTerms(list, since, limit, until),
      ...(list === 'spot' && { status }),
    };
    // Who names the order to begin at turns the pages himself.
    if (query.orderId && terms.limit) terms.limit = limit ?? terms.limit;
    const response = await this[historyEndpoints[list]]({ symbol: market?.id, ...terms, ...query });
    const orders = this.safeList2(response.data, 'orders', 'list');
    return this.parseOrders(orders, market, this.startOfCaller(params, since), limit);
  }

  /** Of swaps, the exchange tells the orders of one week at most. */
  private historyTerms(list: keyof typeof historyEndpoints, since: Int, limit: Int, until: Int): Dict {
    // Standard contracts get no range and no limit in the request; both are applied to the answer
    // by fetchPastOrders.
    if (list === 'standard') return {};
    // A limit of 500 is sent as 100, and no limit stays undefined.
    if (list === 'spot') return { pageSize: limit && Math.min(limit, 100), startTime: since, endTime: until };
    const now = this.milliseconds();
    // TWAP requests carry a full range and a page: without bounds they run from 1 to now, with the
    // first page of 100.
    if (list === 'twap')
      return { pageIndex: 1, pageSize: limit ?? 100, startTime: since ?? 1, endTime: until ?? now };
    // With neither bound, the range is left to the exchange. A bound of 0 still counts as given,
    // since only undefined is passed over.
    if ((since ?? until) === undefined) return { limit: 1000 };
    // Only an end gives the week before it. Only a start gives the week after it, or less if now
    // comes sooner: a start ten days ago ends three days ago. If both are given and lie further
    // apart, the first week is asked for. The assertion on `until` holds because one of the two is
    // defined here.
    const startTime = since ?? until! - WEEK_MS;
    return { limit: 1000, startTime, endTime: Math.min(until ?? now, startTime + WEEK_MS) };
  }

  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // The state is sent only for spot. The other lists come back mixed, so the filter on the
    // parsed status is still needed.
    return this.filterBy(
      await this.fetchPastOrders('FILLED', symbol, since, limit, params),
      'status',
      'closed',
    );
  }

  override async fetchCanceledOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // No state is sent here, not even for spot, so the filter alone picks out the canceled orders.
    return this.filterBy(
      await this.fetchCanceledAndClosedOrders(symbol, since, limit, params),
      'status',
      'canceled',
    );
  }

  private handleListAndParams(methodName: string, market: Market | undefined, params: Dict) {
    const [family, { twap, ...query }] = this.handleFamilyAndParams(methodName, market, params);
    // On spot the flag has no effect and the ordinary list is used. It is removed from the
    // parameters in either case, so it does not reach the request.
    return [twap === true && family !== 'spot' ? 'twap' : family, query] as const;
  }

  /** The trades of an inverse swap are told by order: they need the parameter `orderId`. */
  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchMyTrades', symbol);
    const [isInverse, rest] = this.handleInverseAndParams('fetchMyTrades', market, params);
    if (isInverse) {
      // Checked before the request, so a call without the order's id fails here with a clear
      // message.
      if (!rest.orderId) {
        throw new ArgumentsRequired(
          `${this.id} fetchMyTrades() requires an orderId argument for inverse swap trades`,
        );
      }
      // A page size goes out only together with a page number. Otherwise the limit is applied just
      // when the trades are parsed.
      const page = rest.pageIndex && { pageSize: limit };
      const response = await this.cswapV1PrivateGetTradeAllFillOrders({ ...page, ...rest });
      return this.parseTrades(
        this.safeRecords(response, 'data'),
        market,
        since,
        limit,
        this.omit(rest, 'orderId'),
      );
    }
    // Taken out here because the two branches below send the end under different keys, endTime for
    // spot and endTs for linear swaps.
    const [until, others] = this.handleParamInteger(rest, 'until');
    if (market.spot) {
      // Here the id of an order is no place in the list: the oldest trades of that order are picked out of a whole page.
      const isPicked = this.valueIsDefined(since) && others.orderId && !others.fromId;
      // With an order and a start given, a limit of 10 sent as it is could end the page before
      // that order's trades are reached. The full page is asked for instead, and the 10 is applied
      // on parsing.
      const page = isPicked ? this.listRules.fetchMyTrades!.most : limit;
      const request = { symbol: market.id, startTime: since, endTime: until, limit: page };
      const response = await this.spotV1PrivateGetTradeMyTrades({ ...request, ...others });
      return this.parseTrades(this.safeRecords(response.data, 'fills'), market, since, limit, others);
    }
    const [unit, query] = this.handleParamString(others, 'tradingUnit', 'CONT');
    // The same unit goes into the request and to parseTrade, and the two must agree: in CONT the
    // volume is multiplied by the lot size, otherwise it is taken as it stands. Upper case makes
    // 'cont' match that test.
    const tradingUnit = unit.toUpperCase();
    const endTs = until ?? this.milliseconds();
    // Without a start the range covers the thirty days before the end, and without an end it stops
    // now. No limit is sent.
    const response = await this.swapV2PrivateGetTradeAllFillOrders({
      symbol: market.id,
      startTs: since ?? endTs - THIRTY_DAYS_MS,
      endTs,
      tradingUnit,
      ...query,
    });
    const fills = this.safeRecords(response.data, 'fill_orders');
    // Each fill is parsed through a closure because parseTrade needs the trading unit as its third
    // argument; its default would read the volume as CONT.
    const trades = this.parseEach(fills, (raw) => this.parseTrade(raw, market, tradingUnit), query);
    // All fills of the range come at once.
    return this.cutToMarket(trades, market, since, this.limitOfCaller(params, limit));
  }
}
