/*
 * Cancels and looks up orders, and lists orders and fills. Where a single order is meant, a client
 * id in the parameters takes precedence over the `id` argument and chooses the endpoint or the
 * key. The lists share `historyRequest`, except for open orders, and the base parsers apply start
 * and limit to what returns.
 */
import type { Dict, Int, Str } from '../../base/records.ts';
import { ApexOrders } from './orders.ts';

/** Cancels orders, and lists them and their trades. */
export class ApexOrderQueries extends ApexOrders {
  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    const [clientId, query] = this.handleClientIdAndParams(params);
    // Both endpoints call their key `id`, so the endpoint alone tells which kind of id is meant.
    const response = await (clientId
      ? this.privatePostV3DeleteClientOrderId({ id: clientId, ...query })
      : this.privatePostV3DeleteOrder({ id, ...query }));
    const { data } = response;
    // A response without an error code is not enough: with `data` missing or empty, the
    // cancellation is not taken as done.
    this.requireOrderProof(data && !this.isEmpty(data), 'cancelOrder');
    // The fields of `data` are spread only if it is a record; `info` holds it in either case.
    return this.safeOrder({ ...this.safeDict(response, 'data'), info: data });
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // Without a symbol the request names no market.
    const response = await this.privatePostV3DeleteOpenOrders({ symbol: market?.id, ...params });
    // The answer is read as one order, so the list has one element however many orders were
    // cancelled.
    return [this.parseOrder(this.safeDict(response, 'data', {}), market)];
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    const [clientId, query] = this.handleClientIdAndParams(params);
    // Either id will do, so an empty `id` passes when the parameters hold a client id.
    this.checkRequiredArgument('fetchOrder', id || clientId, 'id');
    await this.loadMarkets();
    const response = await (clientId
      ? this.privateGetV3OrderByClientOrderId({ id: clientId, ...query })
      : this.privateGetV3Order({ id, ...query }));
    return this.parseFoundOrder(response.data);
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // Neither the symbol, the start nor the limit is sent; `parseOrders` gets them to narrow the
    // list afterwards.
    const response = await this.privateGetV3OpenOrders(params);
    return this.parseOrders(this.safeList(response, 'data'), market, since, limit);
  }

  override async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // The end of the range travels inside `params`, from which `historyRequest` takes it.
    const response = await this.privateGetV3HistoryOrders(this.historyRequest(market, since, limit, params));
    const orders = this.safeList(response.data, 'orders');
    return this.parseOrders(orders, market, this.startOfCaller(params, since), limit);
  }

  override async fetchOrderTrades(id: string, symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const [clientOrderId, query] = this.handleClientIdAndParams(params);
    this.checkRequiredArgument('fetchOrderTrades', id || clientOrderId, 'id');
    await this.loadMarkets();
    // Here one endpoint serves both ids and the key tells them apart, unlike in `fetchOrder`.
    const request = clientOrderId ? { clientOrderId } : { orderId: id };
    const response = await this.privateGetV3OrderFills({ ...request, ...query });
    // The fills arrive under the name `orders`. No market is passed, so each fill finds its own by
    // the symbol in its record.
    return this.parseTrades(this.safeList(response.data, 'orders'), undefined, since, limit);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const response = await this.privateGetV3Fills(this.historyRequest(market, since, limit, params));
    // As in `fetchOrderTrades`, `orders` holds fills here.
    return this.parseTrades(this.safeList(response.data, 'orders'), market, since, limit);
  }
}
