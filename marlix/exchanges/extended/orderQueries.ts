/*
 * Cancels orders and reads orders and own trades of the account. Each method loads the markets,
 * resolves the optional symbol, and sends one request, or hands a long history to the paging
 * helper. Where one order is meant, a client order id in the parameters decides which endpoint is
 * used and wins over the `id` argument. Closed and canceled orders have no request of their own
 * here: they are picked out of what fetchOrders() returns.
 */
import { ArgumentsRequired } from '../../base/errors.ts';
import type { Dict, Int, Order, Str } from '../../base/records.ts';
import { ExtendedOrders } from './orders.ts';
import { clientIdListNames, MOST_RECORDS } from './tables.ts';

/**
 * Handed to the paging helper for both order and trade histories.
 */
const PAGE_SIZE = 100;

/** They would make a mass cancel hit other orders than those named. */
const wideningNames = ['orderIds', 'order_ids', 'markets', 'cancelAll', 'cancel_all'];

/** Cancels, order queries and own trades. */
export class ExtendedOrderQueries extends ExtendedOrders {
  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [clientOrderId, query] = this.handleParamString2(params, 'clientOrderId', 'client_id');
    // With a client id the `id` argument is not sent at all, so the two can never name different
    // orders in one request.
    const response = clientOrderId
      ? await this.v1PrivateDeleteUserOrder({ externalId: clientOrderId, ...query })
      : await this.v1PrivateDeleteUserOrderId({ id, ...query });
    const ids = clientOrderId ? { clientOrderId } : { id };
    // The order is put together here and not read from the answer. It carries only the id that was
    // used for the cancel, and the status is set to canceled once the request has succeeded.
    return this.safeOrder({ info: response, ...ids, symbol: market?.symbol, status: 'canceled' }, market);
  }

  override async cancelOrders(ids: string[], symbol?: Str, params: Dict = {}): Promise<Order[]> {
    await this.loadMarkets();
    const names = [...clientIdListNames, 'clientOrderId', 'client_id'];
    // The first of the names that has a value is taken, be it a list or a single id. Further down,
    // `[x].flat()` makes a list of both: "a" gives ["a"], and ["a", "b"] stays as it is.
    const clientIds = this.safeValueN(params, names);
    // An empty `ids` is passed as undefined and not as an empty list. The names already read and
    // the widening ones are taken out of the rest, so the request names orders by their ids alone.
    await this.v1PrivatePostUserOrderMassCancel({
      orderIds: ids.length > 0 ? ids : undefined,
      externalOrderIds: clientIds === undefined ? undefined : [clientIds].flat(),
      ...this.omit(params, names, wideningNames),
    });
    return [];
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}): Promise<Order[]> {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // A `markets` list from the caller replaces the one made from the symbol. The caller's
    // cancelAll is taken out and decided anew: with a symbol only [market.id] is sent, with
    // neither symbol nor list cancelAll is true.
    const { markets = market && [market.id], cancelAll, ...query } = params;
    // "cancelAll" means every order of the account, whatever markets are named beside it.
    await this.v1PrivatePostUserOrderMassCancel({ markets, cancelAll: !markets || undefined, ...query });
    return [];
  }

  override async cancelAllOrdersAfter(timeoutMs: number, params: Dict = {}): Promise<Dict> {
    await this.loadMarkets();
    // In whole seconds, and 0 stands for no timer.
    const countdownTime = timeoutMs > 0 ? Math.max(1, Math.trunc(timeoutMs / 1000)) : 0;
    // 5999 ms is sent as 5. 500 ms would be cut to 0 and switch the timer off, so any positive
    // time is at least 1; zero and negative times are sent as 0.
    return this.v1PrivatePostUserDeadmanswitch({ countdownTime, ...params });
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [externalId, query] = this.handleParamString2(params, 'clientOrderId', 'client_id');
    // Checked after the client id is read, because an empty `id` is fine when a client id is
    // there.
    if (!externalId && !id) throw new ArgumentsRequired(`${this.id} fetchOrder() requires an id argument`);
    const response = externalId
      ? await this.v1PrivateGetUserOrdersExternalExternalId({ externalId, ...query })
      : await this.v1PrivateGetUserOrdersId({ id, ...query });
    return this.parseFoundOrder(this.recordOf(response.data), market);
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const response = await this.v1PrivateGetUserOrders({ market: market?.id, ...params });
    // The limit and `since` are applied here only; the request asks for the open orders without
    // them.
    return this.parseOrders(this.dataOf(response), market, since, limit);
  }

  override async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Order[]> {
    await this.loadMarkets();
    if (this.wantsPages('fetchOrders', params)) {
      return this.fetchPagesByCursor('fetchOrders', symbol, since, limit, params, PAGE_SIZE);
    }
    const market = this.marketOrNull(symbol);
    // The limit is sent to the exchange, but `since` is not: it only filters the orders that came
    // back.
    const response = await this.v1PrivateGetUserOrdersHistory({ market: market?.id, limit, ...params });
    return this.parseOrders(this.dataOf(response), market, since, limit);
  }

  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchPastOrders('closed', symbol, since, limit, params);
  }

  override async fetchCanceledOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchPastOrders('canceled', symbol, since, limit, params);
  }

  /**
   * The limit counts the orders of that status, so the history is asked without one, but for a page of it. The guard of
   * the list operation applies it, after the orders behind the wanted end are gone.
   */
  private async fetchPastOrders(
    status: string,
    symbol: Str,
    since: Int,
    limit: Int,
    params: Dict,
  ): Promise<Order[]> {
    const pageSize = limit && limit < MOST_RECORDS ? limit : undefined;
    const orders = await this.fetchOrders(symbol, since, pageSize, params);
    // Compares the status after parsing, so the callers pass the common names "closed" and
    // "canceled" and not the exchange's own words.
    return this.filterBy(orders, 'status', status);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    if (this.wantsPages('fetchMyTrades', params)) {
      return this.fetchPagesByCursor('fetchMyTrades', symbol, since, limit, params, PAGE_SIZE);
    }
    const market = this.marketOrNull(symbol);
    const response = await this.v1PrivateGetUserTrades({ market: market?.id, limit, ...params });
    // Own trades go through the same parseTrade() as public ones, which tells the two by their
    // keys.
    return this.parseTrades(this.dataOf(response), market, since, limit);
  }
}
