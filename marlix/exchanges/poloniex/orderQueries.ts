/*
 * Cancels, finds and lists orders and the user's trades on spot and contract markets. The methods
 * that serve both sides settle the market type from the symbol or the params before they build a
 * request, because the two sides differ in paths, parameter names and supported features. Spot
 * answers are parsed as they come, contract answers from their `data` field. fetchOrderStatus()
 * builds on fetchOpenOrders() and falls back to the inherited lookup.
 */
import { ArgumentsRequired, NotSupported } from '../../base/errors.ts';
import type { ListRule } from '../../base/exchange/calls/pages.ts';
import type { Dict, Int, Order, Str, Trade } from '../../base/records.ts';
import { PoloniexOrders } from './orders.ts';

/** On spot markets it is 1000. */
const MOST_CONTRACT_TRADES = 100;

/** Cancels and looks up orders, and lists the user's own trades. */
export class PoloniexOrderQueries extends PoloniexOrders {
  /** On spot markets the parameter `clientOrderId` may stand for the id, on contracts `clOrdId`. */
  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    const market = await this.requiredMarket('cancelOrder', symbol);
    // `clientOrderId` is split off so that a spot request does not repeat it in the query.
    // spotOrderKey() reads it from the untouched params and puts it into the path.
    const [isTrigger, { clientOrderId, ...query }] = this.handleTriggerAndParams(params);
    let raw;
    if (market.spot) {
      const method = isTrigger ? 'privateDeleteSmartordersId' : 'privateDeleteOrdersId';
      raw = await this[method]({ id: this.spotOrderKey(id, params), ...query });
    } else {
      // A contract order may be named by either id, so an empty `id` is accepted as long as
      // `clOrdId` is given. It then goes out as undefined instead of an empty string.
      if (!id && !query.clOrdId) {
        throw new ArgumentsRequired(
          `${this.id} cancelOrder() requires an id argument or clOrdId parameter for contracts`,
        );
      }
      const request = { symbol: market.id, ordId: id || undefined, clientOrderId };
      raw = (await this.swapPrivateDeleteV3TradeOrder({ ...request, ...query })).data;
    }
    return this.requireOrderId(this.parseOrder(this.recordOf(raw)), 'cancelOrder');
  }

  /** What stands for a spot order in a path: its id, or the client's own one behind "cid:". */
  private spotOrderKey(id: string | number, params: Dict): string | number {
    const clientOrderId = this.safeText(params, 'clientOrderId');
    // A prefix that the caller already wrote is removed first, so both "abc" and "cid:abc" give
    // "cid:abc". The client's id wins over `id` when both are given.
    return clientOrderId ? `cid:${clientOrderId.replace(/^cid:/, '')}` : id;
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [type, others] = this.handleMarketTypeAndParams('cancelAllOrders', market, params);
    const [isTrigger, query] = this.handleTriggerAndParams(others);
    // Without a symbol the list is empty, and the request names no market.
    const symbols = market ? [market.id] : [];
    if (!this.isContractType(type)) {
      const method = isTrigger ? 'privateDeleteSmartorders' : 'privateDeleteOrders';
      return this.parseOrders(await this[method]({ symbols, ...query }), market);
    }
    // The contract request below makes no use of `isTrigger`, so without this check a call meant
    // for trigger orders would cancel plain ones.
    if (isTrigger) {
      throw new NotSupported(
        `${this.id} cancelAllOrders() does not support trigger orders for ${type} markets`,
      );
    }
    // Both keys go out: were the one ignored, the orders of all markets would go.
    const response = await this.swapPrivateDeleteV3TradeAllOrders({ symbols, symbol: market?.id, ...query });
    return this.parseOrders(this.safeList(response, 'data'), market);
  }

  /** Of spot only. The parameter `clientOrderId` may stand for the id. */
  override async fetchOrder(id: string | number, symbol?: Str, params: Dict = {}): Promise<Order> {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [type, others] = this.handleMarketTypeAndParams('fetchOrder', market, params);
    const [isTrigger, { clientOrderId, ...query }] = this.handleTriggerAndParams(others);
    if (type !== 'spot')
      throw new NotSupported(`${this.id} fetchOrder() is not supported for ${type} markets yet`);
    const method = isTrigger ? 'privateGetSmartordersId' : 'privateGetOrdersId';
    const key = this.spotOrderKey(id, params);
    const order = this.parseFoundOrder(
      this.recordOf(await this[method]({ id: key, symbol: market?.id, ...query })),
    );
    // When the order was asked for by `id`, that id is put on the result as a string, so 123 comes
    // back as "123". With a client's id the parsed id stands, since the key is then not the
    // order's own id.
    return key === id ? { ...order, id: String(id) } : order;
  }

  override async fetchOrderStatus(id: string | number, symbol?: Str, params: Dict = {}): Promise<Str> {
    // Zero and the empty string count as missing too.
    if (!id) throw new ArgumentsRequired(`${this.id} fetchOrderStatus() requires an id argument`);
    // An order in this list is open, and no second lookup is needed. One that is not there, be it
    // finished or beyond the page, is left to the inherited method. Ids are compared as strings
    // because `id` may be a number.
    const open = await this.fetchOpenOrders(symbol, undefined, undefined, params);
    return open.some((order) => order.id === String(id))
      ? 'open'
      : super.fetchOrderStatus(String(id), symbol, params);
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [type, others] = this.handleMarketTypeAndParams('fetchOpenOrders', market, params);
    const [isTrigger, query] = this.handleTriggerAndParams(others);
    const isSpot = type === 'spot';
    // Always the largest page: what is wanted is picked out here.
    const request = { symbol: market?.id, limit: isSpot ? 2000 : 100, ...query };
    const orders = isSpot
      ? await this[isTrigger ? 'privateGetSmartorders' : 'privateGetOrders'](request)
      : this.safeList(await this.swapPrivateGetV3TradeOrderOpens(request), 'data');
    // The caller's `since` and `limit` are handed to the parser and not to the exchange: a limit
    // of 5 on spot still asks for 2000 orders.
    return this.parseOrders(orders, market, since, limit, { status: 'open' });
  }

  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // "swap" is handed over as the default type, since the spot branch below can only throw.
    const [type, query] = this.handleMarketTypeAndParams('fetchClosedOrders', market, params, 'swap');
    if (type === 'spot') {
      throw new NotSupported(`${this.id} fetchClosedOrders() is not supported for spot markets yet`);
    }
    const range = this.historyRequest(true, since, limit, query);
    const response = await this.swapPrivateGetV3TradeOrderHistory({ symbol: market?.id, ...range });
    const start = this.startOfCaller(params, since);
    return this.parseOrders(this.safeList(response, 'data'), market, start, limit);
  }

  override async fetchOrderTrades(id: string, symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    return this.parseTrades(await this.privateGetOrdersIdTrades({ id, ...params }));
  }

  override historyRuleOf(method: string, symbol: Str, params: Dict): ListRule {
    const rule = super.historyRuleOf(method, symbol, params);
    if (method !== 'fetchMyTrades') return rule;
    const [type] = this.handleMarketTypeAndParams(method, this.marketOrNull(symbol), params);
    // The rule is copied with the smaller page, so the inherited rule object itself stays
    // unchanged.
    return this.isContractType(type) ? { ...rule, page: MOST_CONTRACT_TRADES } : rule;
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Trade[]> {
    await this.loadMarkets();
    if (this.wantsPages('fetchMyTrades', params)) {
      return this.fetchPaginatedCallDynamic('fetchMyTrades', symbol, since, limit, params);
    }
    const market = this.marketOrNull(symbol);
    const [type, query] = this.handleMarketTypeAndParams('fetchMyTrades', market, params);
    const isContract = this.isContractType(type);
    // A limit of 500 on contracts asks for 100, and a missing limit stays undefined. parseTrades()
    // still gets the caller's own limit.
    const pageSize = limit && isContract ? Math.min(limit, MOST_CONTRACT_TRADES) : limit;
    const range = this.historyRequest(isContract, since, pageSize, query);
    // Contracts take the market id as `symbol`, spot trades as `symbols`.
    const trades = isContract
      ? (await this.swapPrivateGetV3TradeOrderTrades({ symbol: market?.id, ...range })).data
      : await this.privateGetTrades({ symbols: market?.id, ...range });
    return this.parseTrades(trades, market, since, limit);
  }
}
