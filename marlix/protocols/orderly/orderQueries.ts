// Finding and cancelling orders on the Orderly network: modetrade and woofipro.
import type { Dict, Int, Order, Str } from '../../base/records.ts';
import { isSuccess, rowsOf, takeClientId } from '../woo/rowsAndAlgoOrders.ts';
import { OrderlyOrders } from './orders.ts';

/**
 * Finds and cancels orders and lists fills, for plain and algo orders alike. The methods that
 * serve both kinds split the trigger flag from the parameters, and the flag then picks the
 * endpoint; where one order is meant, a client id in the parameters takes precedence over the `id`
 * argument. The cancelling methods demand a successful answer before they return an order, while
 * the fetching ones go straight to the parsers. Long lists can be fetched in pages of `PAGE_SIZE`.
 */
const PAGE_SIZE = 500;

/**
 * The spellings under which a caller may pass client ids to `cancelOrders`. All are taken out of
 * the parameters, so that none is sent beside `client_order_ids`.
 */
const clientIdListNames = ['clOrdIDs', 'clientOrderIds', 'client_order_ids'];

/** Finds and cancels orders, and lists own trades. Algo orders are kept apart. */
export class OrderlyOrderQueries extends OrderlyOrders {
  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}): Promise<Order> {
    const [isAlgo, afterFlag] = this.handleTriggerAndParams(params);
    // Checked before the markets are loaded, so a plain cancel without a symbol fails without a
    // request. Algo orders can be cancelled without one.
    if (!isAlgo) this.checkRequiredArgument('cancelOrder', symbol, 'symbol');
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [clientOrderId, query] = takeClientId(afterFlag);
    // Only one of the two ids is sent, and it must fit the endpoint chosen below: with a client
    // id, `id` is ignored.
    const named = clientOrderId ? { client_order_id: clientOrderId } : { order_id: id };
    const [byId, byClientId] = isAlgo
      ? (['v1PrivateDeleteAlgoOrder', 'v1PrivateDeleteAlgoClientOrder'] as const)
      : (['v1PrivateDeleteOrder', 'v1PrivateDeleteClientOrder'] as const);
    const response = await this[clientOrderId ? byClientId : byId]({
      symbol: market?.id,
      ...named,
      ...query,
    });
    this.requireOrderProof(isSuccess(response), 'cancelOrder');
    // The answer for an algo order is parsed whole, that for a plain one from its `data`.
    const order = this.parseOrder(isAlgo ? response : this.recordOf(response.data), market);
    // The id used for the request replaces what was parsed, as the answer to a cancel need not
    // name the order. An algo order is reported as canceled whatever status was parsed.
    return {
      ...order,
      ...(clientOrderId ? { clientOrderId, ...named } : { id }),
      ...(isAlgo && { status: 'canceled' }),
    };
  }

  override async cancelOrders(ids: string[], symbol?: Str, params: Dict = {}) {
    this.refuseCancelOfTriggers('cancelOrders', params);
    await this.loadMarkets();
    // If client ids are given, `ids` is not used. `String(['a', 'b'])` gives `a,b`, the same form
    // as the joined `ids`, and a ready string passes unchanged.
    const clientOrderIds = this.safeValueN(params, clientIdListNames);
    const [, query] = this.handleTriggerAndParams(this.omit(params, clientIdListNames));
    const response = clientOrderIds
      ? await this.v1PrivateDeleteClientBatchOrder({ client_order_ids: String(clientOrderIds), ...query })
      : await this.v1PrivateDeleteBatchOrder({ order_ids: ids.join(','), ...query });
    this.requireOrderProof(isSuccess(response), 'cancelOrders');
    // The answer is for the whole batch, so one order that holds it as `info` is returned, not one
    // per id.
    return [this.safeOrder({ info: response })];
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const [isAlgo, query] = this.handleTriggerAndParams(params);
    // Without a symbol the request names no market.
    const request = { symbol: this.marketOrNull(symbol)?.id, ...query };
    const response = await (isAlgo
      ? this.v1PrivateDeleteAlgoOrders(request)
      : this.v1PrivateDeleteOrders(request));
    this.requireOrderProof(isSuccess(response), 'cancelAllOrders');
    return [this.safeOrder({ info: response })];
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [isAlgo, afterFlag] = this.handleTriggerAndParams(params);
    const [clientOrderId, query] = takeClientId(afterFlag);
    const [byId, byClientId] = isAlgo
      ? (['v1PrivateGetAlgoOrderOid', 'v1PrivateGetAlgoClientOrderClientOrderId'] as const)
      : (['v1PrivateGetOrderOid', 'v1PrivateGetClientOrderClientOrderId'] as const);
    // An empty `id` is sent as undefined rather than as an empty text.
    const response = clientOrderId
      ? await this[byClientId]({ client_order_id: clientOrderId, ...query })
      : await this[byId]({ oid: id || undefined, ...query });
    // The order may be wrapped in `data` or be the answer itself.
    return this.parseFoundOrder(response.data ?? response, market);
  }

  override async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Order[]> {
    await this.loadMarkets();
    const [isAlgo, rest] = this.handleTriggerAndParams(params);
    // The paginated call gets the untouched `params`, not `rest`: `rest` has lost the trigger
    // flag, and the pages of algo orders would be asked for as plain ones.
    if (this.wantsPages('fetchOrders', params)) {
      return this.fetchPaginatedCallIncremental(
        'fetchOrders',
        symbol,
        since,
        limit,
        params,
        'page',
        PAGE_SIZE,
      );
    }
    const market = this.marketOrNull(symbol);
    // Else the newest since then would come. The list of algo orders has no such field.
    const sort_by = since && !isAlgo ? 'CREATED_TIME_ASC' : undefined;
    const terms = { symbol: market?.id, start_t: since, size: limit ?? PAGE_SIZE, sort_by };
    const [request, query] = this.handleUntilOption('end_t', terms, rest);
    const response = isAlgo
      ? await this.v1PrivateGetAlgoOrders({ ...request, ...query })
      : await this.v1PrivateGetOrders({ ...request, ...query });
    // The rows are looked for under `data`, or at the top if there is no `data`. `since` and
    // `limit` are applied once more by the parser.
    return this.parseOrders(this.safeRecords(response.data ?? response, 'rows'), market, since, limit);
  }

  override async fetchOrderTrades(id: string, symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // The network's order id alone selects the fills; the symbol serves for parsing only.
    const response = await this.v1PrivateGetOrderOidTrades({ oid: id, ...params });
    return this.parseTrades(rowsOf(response), market, since, limit, params);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    if (this.wantsPages('fetchMyTrades', params)) {
      return this.fetchPaginatedCallIncremental(
        'fetchMyTrades',
        symbol,
        since,
        limit,
        params,
        'page',
        PAGE_SIZE,
      );
    }
    const market = this.marketOrNull(symbol);
    const terms = { symbol: market?.id, start_t: since, size: limit ?? PAGE_SIZE };
    // `paginate` is dropped because what is left of the parameters is spread into the request.
    const [request, query] = this.handleUntilOption('end_t', terms, this.omit(params, 'paginate'));
    const response = await this.v1PrivateGetTrades({ ...request, ...query });
    return this.parseTrades(rowsOf(response), market, since, limit, query);
  }
}
