/*
 * Cancels orders and reads back orders and own trades on spot, margin and swap markets. The public
 * methods load the markets first, then routeOf yields the family, the market type and the leftover
 * parameters, and the endpoint is picked from one table by operation and family. The three
 * listings share fetchList, which returns raw entries with their market, and each listing parses
 * them itself. Cancels on pairs go through parseCancelOrders for one id or many, while a swap
 * cancel reads its id straight from the answer.
 */
import { NotSupported, OrderNotFound } from '../../base/errors.ts';
import type { Dict, Int, Market, Order, Str } from '../../base/records.ts';
import { SWAP_LIMIT } from './core.ts';
import { DigifinexOrders } from './orders.ts';

/** So far back go the lists of pairs unless they are told a start. */
const DAYS_UNASKED = 3;

/**
 * The inner keys must equal the family names that routeOf returns, since both index this table.
 * `as const` keeps the endpoint names as literal types, so that calling `this[...]` with them
 * still type-checks. cancelOrders has no row of its own and uses that of cancelOrder.
 */
const endpoints = {
  cancelOrder: {
    spot: 'privateSpotPostSpotOrderCancel',
    margin: 'privateSpotPostMarginOrderCancel',
    swap: 'privateSwapPostTradeCancelOrder',
  },
  fetchOrder: {
    spot: 'privateSpotGetSpotOrder',
    margin: 'privateSpotGetMarginOrder',
    swap: 'privateSwapGetTradeOrderInfo',
  },
  fetchOpenOrders: {
    spot: 'privateSpotGetSpotOrderCurrent',
    margin: 'privateSpotGetMarginOrderCurrent',
    swap: 'privateSwapGetTradeOpenOrders',
  },
  fetchOrders: {
    spot: 'privateSpotGetSpotOrderHistory',
    margin: 'privateSpotGetMarginOrderHistory',
    swap: 'privateSwapGetTradeHistoryOrders',
  },
  fetchMyTrades: {
    spot: 'privateSpotGetSpotMytrades',
    margin: 'privateSpotGetMarginMytrades',
    swap: 'privateSwapGetTradeHistoryTrades',
  },
} as const;

/** Cancels and lists orders and own trades. */
export class DigifinexOrderQueries extends DigifinexOrders {
  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const { family, marketType, query } = this.routeOf('cancelOrder', market, params);
    const isSwap = family === 'swap';
    // A swap can be routed to without a symbol, and market is then undefined. Without this check
    // the request would go out with no instrument_id.
    if (isSwap) this.checkRequiredArgument('cancelOrder', market, 'symbol');
    const request = {
      order_id: this.numberToString(id),
      instrument_id: isSwap ? market?.id : undefined,
      market: marketType,
    };
    // The leftover parameters are spread last, so a caller's own `order_id` or `market` replaces
    // the computed one.
    const response = await this[endpoints.cancelOrder[family]]({ ...request, ...query });
    if (isSwap) {
      return this.requireOrderId(
        this.safeOrder({ info: response, id: this.safeString(response, 'data') }),
        'cancelOrder',
      );
    }
    // Success counts only if exactly one id is listed there. The first parsed order is then that
    // one, because parseCancelOrders puts the cancelled before the failed. An id listed under
    // `error`, or an answer with neither list filled, ends in OrderNotFound.
    if (this.itemsOf(response.success).length === 1) return this.parseCancelOrders(response)[0]!;
    throw new OrderNotFound(`${this.id} cancelOrder() ${id} not found`);
  }

  /** Not of swaps. An order that could not be cancelled has the status "failed". */
  override async cancelOrders(ids: string[], symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const { family, marketType, query } = this.routeOf('cancelOrders', this.marketOrNull(symbol), params);
    if (family === 'swap') throw new NotSupported(`${this.id} cancelOrders() not support this market type`);
    // The ids travel as one text: ['a', 'b'] becomes "a,b".
    const request = { market: marketType, order_id: ids.join(',') };
    return this.parseCancelOrders(await this[endpoints.cancelOrder[family]]({ ...request, ...query }));
  }

  /**
   * The result holds the cancelled orders first and the failed ones after them, not in the order
   * of the ids asked for. Callers of cancelOrders must match by id, and cancelOrder relies on the
   * cancelled coming first.
   */
  parseCancelOrders(response: Dict): Order[] {
    const canceled = this.parseEach(response.success, (id) =>
      this.safeOrder({ info: id, id, status: 'canceled' }),
    );
    // A failed entry is either a record, with its id spelled with a hyphen or an underscore, or
    // the bare id itself.
    const failed = this.parseEach(response.error, (raw) =>
      this.safeOrder({
        info: raw,
        id: this.isDictionary(raw) ? this.safeString2(raw, 'order-id', 'order_id') : raw,
        clientOrderId: this.safeString(raw, 'client-order-id'),
        status: 'failed',
      }),
    );
    return [...canceled, ...failed];
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const { family, marketType, query } = this.routeOf('fetchOrder', market, params);
    const request = {
      order_id: id,
      instrument_id: family === 'swap' ? market?.id : undefined,
      market: marketType,
    };
    const { data } = this.recordOf(await this[endpoints.fetchOrder[family]]({ ...request, ...query }));
    const order = this.parseOrder(this.recordOf(data), market);
    // parseOrder gives back an order even for a record without content, so a missing id is the
    // sign that nothing was found.
    if (order.id) return order;
    throw new OrderNotFound(`${this.id} fetchOrder() order ${id} not found`);
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const [list, market] = await this.fetchList('fetchOpenOrders', symbol, since, limit, params);
    return this.parseOrders(list, market, since, limit);
  }

  override async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const [list, market] = await this.fetchList('fetchOrders', symbol, since, limit, params);
    // The start for filtering is worked out from the parameters as well as from since; the other
    // two listings filter by since alone.
    return this.parseOrders(list, market, this.startOfCaller(params, since), limit);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const [list, market] = await this.fetchList('fetchMyTrades', symbol, since, limit, params);
    return this.parseTrades(list, market, since, limit);
  }

  /**
   * Returns the market beside the raw entries so that the callers can parse without resolving the
   * symbol again. It does not filter: since and limit only shape the request here, and the callers
   * apply them once more while parsing.
   */
  private async fetchList(
    operation: 'fetchOpenOrders' | 'fetchOrders' | 'fetchMyTrades',
    symbol: Str,
    since: Int,
    limit: Int,
    params: Dict,
  ): Promise<[Dict[], Market | undefined]> {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const { family, marketType, query } = this.routeOf(operation, market, params);
    const isSwap = family === 'swap';
    // For open orders of pairs this range is thrown away again, and `rest` goes back to the full
    // query along with it. Elsewhere an end without a start gets one: end_time 1700000000 minus 3
    // * 86400 seconds makes start_time 1699740800. A start that is already set stays.
    let [range, rest] = this.rangeOf(family, market, since, limit, query);
    if (operation === 'fetchOpenOrders') {
      // Those of pairs come all at once.
      if (isSwap) range.limit ??= SWAP_LIMIT;
      else [range, rest] = [this.scopeOf(family, market), query];
    }
    // Without a start it lies three days before now, which may be after the end.
    if (range.end_time !== undefined) range.start_time ??= range.end_time - DAYS_UNASKED * 86_400;
    const response = await this[endpoints[operation][family]]({ ...range, market: marketType, ...rest });
    // Own trades of pairs are found under `list`, while swap trades and the orders of every family
    // are found under `data`.
    return [this.listOf(response, operation === 'fetchMyTrades' && !isSwap ? 'list' : 'data'), market];
  }
}
