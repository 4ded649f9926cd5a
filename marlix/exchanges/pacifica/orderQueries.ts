/*
 * Reads the account's orders and fills and turns them into unified records. The closed and
 * canceled lists have no request of their own: they fetch the order history and keep the wanted
 * states. What the request cannot narrow is narrowed after parsing, so it matters for each method
 * whether symbol, `since` and `limit` are sent or applied afterwards. One order parser reads both
 * the long keys of the answers and the short keys of the stream.
 */
import type { Dict, Int, Market, Order, Str } from '../../base/records.ts';
import { PacificaOrders } from './orders.ts';
import { PAGE_SIZE } from './tables.ts';

/**
 * A partly filled order still counts as open. `open` and `rejected`, which are also used below,
 * have no entry here.
 */
const orderStatuses = { partially_filled: 'open', filled: 'closed', cancelled: 'canceled' };

/**
 * The type tells only how the order executes once triggered; the trigger itself is kept in
 * `triggerPrice`. So `stop_loss_market` becomes `market`.
 */
const orderTypes = {
  stop_limit: 'limit',
  take_profit_limit: 'limit',
  stop_loss_limit: 'limit',
  stop_market: 'market',
  take_profit_market: 'market',
  stop_loss_market: 'market',
};

/** Asks for orders and own trades. */
export class PacificaOrderQueries extends PacificaOrders {
  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const response = await this.publicGetOrdersHistoryById({ order_id: id, ...params });
    // The history has an entry for each event of the order.
    const timeOf = (raw: Dict) => this.safeInteger(raw, 'created_at', 0);
    // Newest first, so the first entry shows the latest state: times 100, 300 and 200 yield the
    // entry of 300. An entry without a time counts as 0 and sorts last. With no entries, `newest`
    // is undefined and parseFoundOrder has to deal with it.
    const [newest] = this.safeRecords(response, 'data').toSorted((one, other) => timeOf(other) - timeOf(one));
    return this.parseFoundOrder(newest, market);
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // Symbol, `since` and `limit` are not put in the request; parseOrders applies them to the
    // answer.
    const response = await this.publicGetOrders(this.accountRequest('fetchOpenOrders', params));
    return this.parseOrders(this.safeRecords(response, 'data'), market, since, limit);
  }

  override async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Order[]> {
    await this.loadMarkets();
    if (this.wantsPages('fetchOrders', params))
      return this.fetchPagesOfMarket('fetchOrders', symbol, since, params);
    const market = this.marketOrNull(symbol);
    // The limit is sent but the symbol is not, so it counts orders of all markets. With a limit of
    // 50 and 10 of those orders in the wanted market, 10 come back.
    const response = await this.publicGetOrdersHistory(this.accountRequest('fetchOrders', params, { limit }));
    return this.parseOrders(this.addPaginationCursorToResult(response), market, since, limit);
  }

  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchOrdersOf(['closed'], symbol, since, limit, params);
  }

  override async fetchCanceledOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchOrdersOf(['canceled'], symbol, since, limit, params);
  }

  override async fetchCanceledAndClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchOrdersOf(['canceled', 'closed', 'rejected'], symbol, since, limit, params);
  }

  private async fetchOrdersOf(statuses: string[], symbol: Str, since: Int, limit: Int, params: Dict) {
    // Pages that are put together must not be cut before the orders of other states are gone.
    const pageSize = this.wantsPages('fetchOrders', params) ? undefined : (limit ?? PAGE_SIZE);
    // `since` is held back here and applied after the states are sorted out. Without paging, the
    // limit bounds the orders asked for, not the matches: of 20 orders with 12 closed,
    // fetchClosedOrders gives at most 12.
    const orders = await this.fetchOrders(symbol, undefined, pageSize, params);
    // The guard of the list operation cuts to the limit, after the orders behind the wanted end are gone.
    return this.filterBySinceLimit(this.filterByArray(orders, 'status', statuses, false), since);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    if (this.wantsPages('fetchMyTrades', params)) {
      return this.fetchPagesByCursor('fetchMyTrades', symbol, since, limit, params);
    }
    const market = this.marketOrNull(symbol);
    const [range, query] = this.handleUntilOption('end_time', {}, params);
    // Unlike in fetchOrders, the symbol is sent, so the limit counts fills of that market alone.
    // `until` has already been turned into `end_time` in `range`.
    const request = this.accountRequest('fetchMyTrades', query, {
      symbol: market?.id,
      limit,
      start_time: since,
    });
    const response = await this.publicGetTradesHistory({ ...range, ...request });
    return this.parseTrades(this.addPaginationCursorToResult(response), market, since, limit);
  }

  /** The short keys are those of the stream. */
  override parseOrder(raw: Dict, market?: Market): Order {
    const own = this.safeNamedMarket(this.safeString2(raw, 'symbol', 's'), market);
    const side = this.safeString2(raw, 'side', 'd');
    // In the stream, `p` is the average price and `ip` the order's price, so the two must not be
    // swapped. The initial amount goes before `amount`. Any side other than `bid` becomes a sell,
    // while a missing one stays unset. An entry without a status counts as open. The type is put
    // in lower case because the keys of `orderTypes` are.
    const order = {
      id: this.safeString2(raw, 'order_id', 'i'),
      clientOrderId: this.safeString2(raw, 'client_order_id', 'I'),
      timestamp: this.safeInteger2(raw, 'created_at', 'ct'),
      lastUpdateTimestamp: this.safeInteger2(raw, 'updated_at', 'ut'),
      symbol: own.symbol,
      type: this.parseOrderType(this.safeStringLower2(raw, 'order_type', 'ot')),
      side: side && (side === 'bid' ? 'buy' : 'sell'),
      price: this.safeStringN(raw, ['price', 'initial_price', 'ip']),
      triggerPrice: this.safeString2(raw, 'stop_price', 'sp'),
      average: this.safeString2(raw, 'average_filled_price', 'p'),
      amount: this.safeStringN(raw, ['initial_amount', 'amount', 'a']),
      filled: this.safeString2(raw, 'filled_amount', 'f'),
      reduceOnly: this.safeBool2(raw, 'reduce_only', 'r'),
      status: this.parseOrderStatus(this.safeString2(raw, 'order_status', 'os', 'open')),
      info: raw,
    };
    return this.safeOrder(order, own);
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  parseOrderType(type: Str): Str {
    return this.translate(orderTypes, type);
  }
}
