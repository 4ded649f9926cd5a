import type { Dict, Int, Str } from '../../base/records.ts';
import { DeribitOrders } from './orders.ts';

/** Cancels and lists orders and own trades. Without a symbol a list is that of one currency: see `codeFromOptions`. */
export class DeribitOrderQueries extends DeribitOrders {
  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.privateGetCancel({ order_id: id, ...params });
    return this.requireOrderId(this.parseOrder(this.recordOf(this.resultOf(response))), 'cancelOrder');
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const response = market
      ? await this.privateGetCancelAllByInstrument({ instrument_name: market.id, ...params })
      : await this.privateGetCancelAll(params);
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
    const request = { ...scope, count: limit ?? 1000, ...query };
    const response = market
      ? await this.privateGetGetOrderHistoryByInstrument(request)
      : await this.privateGetGetOrderHistoryByCurrency(request);
    return this.parseOrders(this.recordsOf(this.resultOf(response)), market, since, limit);
  }

  override async fetchOrderTrades(id: string, symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.privateGetGetUserTradesByOrder({ order_id: id, ...params });
    return this.parseTrades(this.resultOf(response), undefined, since, limit);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [scope, query] = this.scopeAndParams('fetchMyTrades', market, params);
    const request = { include_old: true, count: limit, ...scope, start_timestamp: since, ...query };
    const [latest, byTime] = market
      ? (['privateGetGetUserTradesByInstrument', 'privateGetGetUserTradesByInstrumentAndTime'] as const)
      : (['privateGetGetUserTradesByCurrency', 'privateGetGetUserTradesByCurrencyAndTime'] as const);
    const response = await this[since === undefined ? latest : byTime](request);
    return this.parseTrades(this.safeList(this.resultOf(response), 'trades'), market, since, limit);
  }
}
