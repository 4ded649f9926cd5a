/*
 * Cancels orders and reads back orders and own trades, on top of the parsing that the parent class
 * brings. The calls log in and load the markets before they send anything, since the requests are
 * private and symbols are translated through the loaded markets. Single orders can be named by the
 * exchange's id or by the caller's own, which is looked for in the parameters and goes first. The
 * histories of orders and trades either come as one request or are handed to a cursor loop that
 * joins several pages.
 */
import { ArgumentsRequired } from '../../base/errors.ts';
import type { Dict, Int, Order, Str } from '../../base/records.ts';
import { PAGE_SIZE } from './core.ts';
import { ParadexOrders } from './orders.ts';
import { clientIdListNames, clientIdNames } from './tables.ts';

/**
 * These words come from the rows of a batch cancel and are not the statuses of ordinary orders, so
 * they have a table of their own. An order that was already closed is reported as closed, not as
 * canceled.
 */
const cancelResults = {
  QUEUED_FOR_CANCELLATION: 'canceled',
  ALREADY_CLOSED: 'closed',
  NOT_FOUND: 'rejected',
};

/** Cancels, order queries and own trades. */
export class ParadexOrderQueries extends ParadexOrders {
  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.logInAndLoadMarkets();
    // A client id in the parameters wins over the id argument. Its names are then taken out of the
    // query, because the id already travels as client_id.
    const clientId = this.safeStringN(params, clientIdNames);
    const query = this.omit(params, clientIdNames);
    const response = clientId
      ? await this.privateDeleteOrdersByClientIdClientId({ client_id: clientId, ...query })
      : await this.privateDeleteOrdersOrderId({ order_id: id, ...query });
    return this.parseOrder(this.recordOf(response));
  }

  override async cancelOrders(ids: string[], symbol?: Str, params: Dict = {}): Promise<Order[]> {
    // The spellings are tried in the order of the table, and the first that holds a list is used.
    // The others are dropped from the request below.
    const clientIds = clientIdListNames.map((name) => this.safeList(params, name)).find(Boolean);
    if (ids.length === 0 && clientIds === undefined) {
      throw new ArgumentsRequired(
        `${this.id} cancelOrders() requires a non-empty ids argument or a non-empty clientOrderIds parameter`,
      );
    }
    await this.logInAndLoadMarkets();
    // An empty ids array is sent as undefined, so that a cancel by client ids alone carries no
    // empty list of order ids.
    const response = await this.privateDeleteOrdersBatch({
      order_ids: ids.length > 0 ? ids : undefined,
      client_order_ids: clientIds,
      ...this.omit(params, clientIdListNames),
    });
    // Each row tells the fate of one order, so a call that succeeds can still contain failures: a
    // row with NOT_FOUND becomes an order with the status "rejected" and raises no error here.
    return this.resultsOf(response).map((raw) =>
      this.safeOrder({
        info: raw,
        id: this.safeString(raw, 'id'),
        clientOrderId: this.safeString(raw, 'client_id'),
        status: this.safeString(cancelResults, this.safeString(raw, 'status', '')),
        symbol: this.safeSymbol(this.safeString(raw, 'market')),
      }),
    );
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    this.checkRequiredArgument('cancelAllOrders', symbol, 'symbol');
    await this.logInAndLoadMarkets();
    const response = await this.privateDeleteOrders({ market: this.marketId(symbol), ...params });
    // The answer is not read for single orders. The caller gets one order that has nothing but the
    // raw response in info.
    return [this.safeOrder({ info: response })];
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    const clientId = this.safeStringN(params, clientIdNames);
    // Checked before the login, so a call without any id costs no request. An empty id is fine as
    // long as a client id is given.
    if (!clientId && !id) throw new ArgumentsRequired(`${this.id} fetchOrder() requires an id argument`);
    await this.logInAndLoadMarkets();
    const query = this.omit(params, clientIdNames);
    const response = clientId
      ? await this.privateGetOrdersByClientIdClientId({ client_id: clientId, ...query })
      : await this.privateGetOrdersOrderId({ order_id: id, ...query });
    return this.parseFoundOrder(response);
  }

  override async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Order[]> {
    await this.logInAndLoadMarkets();
    // The pages call for 50 orders each here, while fetchMyTrades below uses PAGE_SIZE.
    if (this.wantsPages('fetchOrders', params))
      return this.fetchPagesByCursor('fetchOrders', symbol, since, limit, params, 50);
    const market = this.marketOrNull(symbol);
    const response = await this.privateGetOrdersHistory(
      this.historyRequest(market?.id, since, limit, params),
    );
    return this.parseOrders(this.resultsOf(response), market, this.startOfCaller(params, since), limit);
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.logInAndLoadMarkets();
    const market = this.marketOrNull(symbol);
    // Neither since nor limit is sent: both are applied to the received rows by parseOrders.
    const response = await this.privateGetOrders({ market: market?.id, ...params });
    return this.parseOrders(this.resultsOf(response), market, since, limit);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.logInAndLoadMarkets();
    if (this.wantsPages('fetchMyTrades', params))
      return this.fetchPagesByCursor('fetchMyTrades', symbol, since, limit, params, PAGE_SIZE);
    const market = this.marketOrNull(symbol);
    const response = await this.privateGetFills(this.historyRequest(market?.id, since, limit, params));
    return this.parseTrades(this.resultsOf(response), market, since, limit);
  }
}
