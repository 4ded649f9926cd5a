/*
 * Cancels orders and fetches orders and own trades, of one market or of one currency.
 * `scopeAndParams` settles which of the two a list is about, and the method picks the matching
 * endpoint. Deribit keeps recent and historical records apart, so closed orders and trades go
 * through one helper that asks for both and returns one or two raw results. The callers parse each
 * result by itself and join the lists.
 */
import type { Endpoint } from '../../base/endpoints.ts';
import type { Dict, Int, Str } from '../../base/records.ts';
import { DeribitOrders } from './orders.ts';

/** Cancels and lists orders and own trades. Without a symbol a list is that of one currency: see `codeFromOptions`. */
export class DeribitOrderQueries extends DeribitOrders {
  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.privateGetCancel({ order_id: id, ...params });
    const order = this.parseOrder(this.recordOf(this.resultOf(response)));
    // A cancelled stop still reads "untriggered".
    const status = order.status === 'open' ? 'canceled' : order.status;
    // The corrected status is written over the parsed one. An order that reads other than "open",
    // such as one already filled, keeps its status.
    return this.requireOrderId({ ...order, status }, 'cancelOrder');
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const response = market
      ? await this.privateGetCancelAllByInstrument({ instrument_name: market.id, ...params })
      : await this.privateGetCancelAll(params);
    // The answer does not list the cancelled orders, so the proof is merely that a result is
    // there. The one order returned below carries the raw response and no id.
    this.requireOrderProof(this.valueIsDefined(this.resultOf(response)), 'cancelAllOrders');
    return [this.safeOrder({ info: response })];
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const response = await this.privateGetGetOrderState({ order_id: id, ...params });
    return this.parseFoundOrder(this.resultOf(response), market);
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [scope, query] = this.scopeAndParams('fetchOpenOrders', market, params);
    const response = market
      ? await this.privateGetGetOpenOrdersByInstrument({ ...scope, ...query })
      : await this.privateGetGetOpenOrdersByCurrency({ ...scope, ...query });
    return this.parseOrders(this.recordsOf(this.resultOf(response)), market, since, limit);
  }

  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [scope, query] = this.scopeAndParams('fetchClosedOrders', market, params);
    // The count is set even without a limit, because `askForAllAges` compares the length of the
    // answer with it to see whether it was cut off.
    const request = { ...scope, count: limit ?? 1000, ...query };
    const endpoint = market
      ? this.privateGetGetOrderHistoryByInstrument
      : this.privateGetGetOrderHistoryByCurrency;
    // No start is passed on, so the recent orders are asked for first; `since` is applied when the
    // rows are parsed. `include_old` goes along with the historical request alone, unless the
    // caller gave it.
    const results = await this.askForAllAges(endpoint, request, undefined, { include_old: true });
    return this.joinLists(results.map((result) => this.parseOrders(this.recordsOf(result), market, since)));
  }

  override async fetchOrderTrades(id: string, symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const request = { order_id: id, ...params };
    // This request has no `count` unless the caller gives one. The comparison with it is then
    // false, so the first answer does not count as full and the second one is fetched too. The
    // limit is applied when parsing and joining.
    const results = await this.askForAllAges(this.privateGetGetUserTradesByOrder, request, since);
    const lists = results.map((result) => this.parseTrades(result, undefined, since, limit));
    return this.joinLists(lists, since, limit);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [scope, afterScope] = this.scopeAndParams('fetchMyTrades', market, params);
    const [until, query] = this.handleParamInteger2(afterScope, 'until', 'end_timestamp');
    const range = { start_timestamp: since, end_timestamp: until };
    const request = { include_old: true, count: limit ?? 1000, ...scope, ...range, ...query };
    // These are names, not functions, so that one lookup below can choose by time whatever the
    // scope is.
    const [latest, byTime] = market
      ? (['privateGetGetUserTradesByInstrument', 'privateGetGetUserTradesByInstrumentAndTime'] as const)
      : (['privateGetGetUserTradesByCurrency', 'privateGetGetUserTradesByCurrencyAndTime'] as const);
    const endpoint = this[since === undefined && until === undefined ? latest : byTime];
    const results = await this.askForAllAges(endpoint, request, since);
    return this.joinLists(
      results.map((result) => this.parseTrades(this.safeList(result, 'trades'), market, since)),
    );
  }

  /**
   * What is older than a day, of orders than half an hour, comes only with `historical`, and the rest only without. So
   * both are asked for, unless the caller names one, or the first answer is cut off: then a gap would follow it.
   */
  private async askForAllAges(
    endpoint: Endpoint,
    request: Dict,
    since?: Int,
    ofOlder: Dict = {},
  ): Promise<any[]> {
    // Any value named by the caller, even false, means one request and a list with one result.
    if (this.valueIsDefined(request.historical)) return [this.resultOf(await endpoint.call(this, request))];
    const older = { ...ofOlder, ...request, historical: true };
    const hasStart = [since, request.start_seq, request.start_id].some((start) => start !== undefined);
    // With a start the list begins at the old end, so the historical part comes first; otherwise
    // the recent part does. If the first answer is cut off, the other part would lie beyond the
    // missing rows.
    const [first, second] = hasStart ? [older, request] : [request, older];
    const result = this.resultOf(await endpoint.call(this, first));
    // An offset counts in each of the two lists.
    const isFull =
      Array.isArray(result) && result.length >= Number(request.count) && request.offset === undefined;
    // Order lists are plain arrays and are judged by length: with a count of 1000, 1000 rows end
    // the search and 999 lead to the second request. Answers that are records tell it by
    // `has_more`.
    if (isFull || this.safeBool(result, 'has_more')) return [result];
    return [result, this.resultOf(await endpoint.call(this, second))];
  }
}
