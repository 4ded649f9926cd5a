import { ArgumentsRequired, NotSupported, OrderNotFound } from '../../base/errors.ts';
import type { Dict, Int, Market, Str } from '../../base/records.ts';
import { sendCancels } from '../../protocols/records/manyCancels.ts';
import { ToobitBalance } from './balance.ts';

/** The answer to a cancel shows the order as it was before, or as it is afterwards. */
const statusesOfCancel = new Set([
  'PENDING_NEW',
  'NEW',
  'ORDER_NEW',
  'PARTIALLY_FILLED',
  'PENDING_CANCEL',
  'CANCELED',
  'ORDER_CANCELED',
]);

/** Finds and cancels orders, and lists own trades. */
export class ToobitOrderQueries extends ToobitBalance {
  /** A cancel never falls back on the default type of the options. */
  private cancelsOnSpot(methodName: string, market: Market | undefined, params: Dict): [boolean, Dict] {
    const [type, query] = this.handleMarketTypeAndParams(methodName, market, params, 'none');
    if (type !== 'none') return [type === 'spot', query];
    throw new ArgumentsRequired(
      `${this.id} ${methodName}() requires a symbol argument or the "defaultType" parameter to be set to "spot" or "swap"`,
    );
  }

  /** Only by their type does the exchange find the orders of swaps that wait for a trigger. */
  private waitingOrPlain(params: Dict): Dict {
    const [isWaiting, query] = this.handleTriggerAndParams(params);
    return isWaiting ? { ...query, type: 'STOP' } : query;
  }

  /** Waiting orders of swaps need the parameter `trigger`. */
  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [isSpot, { clientOrderId, ...query }] = this.cancelsOnSpot('cancelOrder', market, params);
    const request = { orderId: clientOrderId === undefined ? id : undefined, symbol: market?.id };
    const response = isSpot
      ? await this.privateDeleteApiV1SpotOrder({ ...request, clientOrderId, ...query })
      : await this.privateDeleteApiV1FuturesOrder({
          ...request,
          origClientOrderId: clientOrderId,
          ...this.waitingOrPlain(query),
        });
    if (statusesOfCancel.has(this.safeString(response, 'status', '')))
      return this.parseOrder(response, market);
    throw new OrderNotFound(`${this.id} order ${id} can not be canceled, ${this.json(response)}`);
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [isSpot, query] = this.cancelsOnSpot('cancelAllOrders', market, params);
    const request = { symbol: market?.id, ...query };
    if (isSpot) return [this.safeOrder({ info: await this.privateDeleteApiV1SpotOpenOrders(request) })];
    // Of swaps, one request cancels the orders of one side.
    const sides = query.side ? [query.side] : ['BUY', 'SELL'];
    const cancels = sides.map((side) => this.privateDeleteApiV1FuturesBatchOrders({ ...request, side }));
    return (await sendCancels(cancels)).map((info) => this.safeOrder({ info }));
  }

  /** Gives only the orders that could not be cancelled: the exchange lists no others. */
  override async cancelOrders(ids: string[], symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [isSpot, query] = this.cancelsOnSpot('cancelOrders', market, params);
    const request = { ids: ids.join(','), ...query };
    const response = isSpot
      ? await this.privateDeleteApiV1SpotCancelOrderByIds(request)
      : await this.privateDeleteApiV1FuturesCancelOrderByIds(request);
    const failures = this.safeRecords(response, 'result');
    return failures.map((raw) => this.rejectedOrder(raw, market, this.safeString(raw, 'orderId')));
  }

  /** Waiting orders of swaps need the parameter `trigger`. */
  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    const market = await this.requiredMarket('fetchOrder', symbol);
    const { clientOrderId, ...query } = params;
    const request = { orderId: id || undefined, origClientOrderId: clientOrderId };
    const response = market.spot
      ? await this.privateGetApiV1SpotOrder({ ...request, ...query })
      : await this.privateGetApiV1FuturesOrder({ ...request, ...this.waitingOrPlain(query) });
    return this.parseFoundOrder(response, market);
  }

  /** Waiting orders of swaps need the parameter `trigger`. */
  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [type, query] = this.handleMarketTypeAndParams('fetchOrders', market, params);
    const request = { symbol: market?.id, limit };
    const response =
      type === 'spot'
        ? await this.privateGetApiV1SpotOpenOrders({ ...request, ...query })
        : await this.privateGetApiV1FuturesOpenOrders({ ...request, ...this.waitingOrPlain(query) });
    return this.parseOrders(response, market, since, limit);
  }

  /** Of spot markets only. `since` and the parameter `until` are in epoch milliseconds. */
  override async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [type] = this.handleMarketTypeAndParams('fetchOrders', market, params);
    if (type !== 'spot')
      throw new NotSupported(`${this.id} fetchOrders() is not supported for ${type} markets`);
    const [request] = this.handleUntilOption(
      'endTime',
      { limit, startTime: since, symbol: market?.id },
      params,
    );
    return this.parseOrders(await this.privateGetApiV1SpotTradeOrders(request), market, since, limit);
  }

  /** Of swaps only, with `trigger` those that waited. `since` and `until` are in epoch milliseconds. */
  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [type] = this.handleMarketTypeAndParams('fetchClosedOrders', market, params);
    if (type === 'spot')
      throw new NotSupported(`${this.id} fetchClosedOrders() is not supported for spot markets`);
    const [isWaiting] = this.handleTriggerAndParams(params);
    const terms = { symbol: market?.id, startTime: since, limit, type: isWaiting ? 'STOP' : undefined };
    const [request] = this.handleUntilOption('endTime', terms, params);
    return this.parseOrders(await this.privateGetApiV1FuturesHistoryOrders(request), market, since, limit);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchMyTrades', symbol);
    const [type, rest] = this.handleMarketTypeAndParams('fetchMyTrades', market, params);
    const [request, query] = this.handleUntilOption(
      'endTime',
      { startTime: since, limit, symbol: market.id },
      rest,
    );
    const response =
      type === 'spot'
        ? await this.privateGetApiV1AccountTrades({ ...request, ...query })
        : await this.privateGetApiV1FuturesUserTrades(request);
    return this.parseTrades(response, market, since, limit);
  }
}
