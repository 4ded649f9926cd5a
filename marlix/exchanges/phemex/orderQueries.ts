/*
 * Cancels orders, looks them up and lists trades, each time at the endpoint that fits the kind of
 * market: spot, swaps with plain numbers, or the other swaps. Methods that need a symbol resolve
 * the market, build their request and leave the choice of endpoint to `sendFor`. Closed orders and
 * trades can also be asked without a symbol, so they choose for themselves and then take the swaps
 * with plain numbers. The rows go through the inherited parsers, together with the caller's limit.
 */
import { OrderNotFound } from '../../base/errors.ts';
import type { Dict, Int, Str } from '../../base/records.ts';
import { PhemexOrders } from './orders.ts';

const DAY = 86_400_000;

/** Of past orders and of own trades. */
const LONGEST_PAGE = 200;

/** Cancels and looks up orders, and lists the user's own trades. */
export class PhemexOrderQueries extends PhemexOrders {
  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    const market = await this.requiredMarket('cancelOrder', symbol);
    // The client's id is taken out of the parameters here, so that it is sent once and under one
    // name.
    const [order, others] = this.namedOrder('cancelOrder', id, market, params);
    const [posSide, query] = this.positionOfOrder('cancelOrder', market, others);
    // The remaining parameters come last on purpose: `positionOfOrder` proposes "Merged", and a
    // `posSide` of the caller has to replace it.
    const response = await this.sendFor('cancelOrder', market, { ...order, posSide, ...query });
    return this.requireOrderId(this.parseOrder(this.recordOf(response.data), market), 'cancelOrder');
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    const market = await this.requiredMarket('cancelAllOrders', symbol);
    const [isTrigger, query] = this.handleTriggerAndParams(params);
    // The exchange has spelt this flag in two ways. Where it misses it, it cancels the plain orders instead.
    const flags = isTrigger ? { untriggerred: true, untriggered: true } : {};
    const request = { symbol: market.id, ...flags };
    // The result is a list of one order that holds only the raw answer. The cancelled orders are
    // not listed one by one.
    return [
      this.safeOrder({ info: await this.sendFor('cancelAllOrders', market, { ...request, ...query }) }),
    ];
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    const market = await this.requiredMarket('fetchOrder', symbol);
    const [request, query] = this.namedOrder('fetchOrder', id, market, params);
    const response = await this.sendFor('fetchOrder', market, { ...request, ...query });
    // Where the answer has a list of `rows`, the order is taken from that, else from `data`
    // itself.
    const order = this.parseOrder(
      this.recordOf(this.safeList(response.data, 'rows') ?? response.data),
      market,
    );
    // An answer with neither id counts as not found, so the caller never gets an empty order.
    if (order.id || order.clientOrderId) return order;
    // The message names the id that was sent. `namedOrder` prefers the client's id, so `id` may
    // have played no part.
    const name = request.clOrdID ? `clientOrderId ${request.clOrdID}` : `id ${id}`;
    throw new OrderNotFound(`${this.id} fetchOrder() ${symbol} order with ${name} not found`);
  }

  override async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchOrders', symbol);
    // The currency doubles as a flag: it is set for swaps with plain numbers, and below it decides
    // whether the range is filled in.
    const currency = this.hasPlainNumbers(market) ? market.settle : undefined;
    const terms = { symbol: market.id, start: since, limit, currency };
    const [request, query] = this.handleUntilOption('end', terms, params);
    // The caller's parameters are merged before the range is filled in, so their own `start`,
    // `end` or `limit` is respected.
    const asked = { ...request, ...query };
    const response = await this.sendFor('fetchOrders', market, currency ? this.withWholeRange(asked) : asked);
    return this.parseOrders(this.rowsOf(response), market, this.startOfCaller(params, since), limit);
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchOpenOrders', symbol);
    try {
      // `since` and `limit` are not sent. They are applied when the rows are parsed.
      const response = await this.sendFor('fetchOpenOrders', market, { symbol: market.id, ...params });
      return this.parseOrders(this.rowsOf(response), market, since, limit);
    } catch (error) {
      // That is how the exchange says that there are none.
      if (error instanceof OrderNotFound) return [];
      // Other errors must go on, or a failed request would look like an account without open
      // orders.
      throw error;
    }
  }

  /** Without a symbol: the orders of the swaps that the parameter `settle` names, which is USDT without it. */
  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const { settle, ...others } = params;
    const terms = { symbol: market?.id, start: since, limit };
    const [request, query] = this.handleUntilOption('end', terms, others);
    let response;
    if (market === undefined || this.hasPlainNumbers(market)) {
      // The `settle` parameter wins over the currency of the market. It was taken out of the
      // parameters above because the exchange is given `currency` instead.
      const currency = settle ?? market?.settle ?? 'USDT';
      const asked = { ...request, currency, ...query };
      response = await this.privateGetExchangeOrderV2OrderList(this.withWholeRange(asked));
    } else if (market.swap) {
      response = await this.privateGetExchangeOrderList({ ...request, ...query });
    } else {
      response = await this.privateGetExchangeSpotOrder({ ...request, ...query });
    }
    return this.parseOrders(this.rowsOf(response), market, this.startOfCaller(params, since), limit);
  }

  /** Of swaps with plain numbers, the list of past orders needs all of this. It knows those of two months. */
  private withWholeRange(request: Dict): Dict {
    const now = this.milliseconds();
    const { end = now, offset = 0, limit = LONGEST_PAGE } = request;
    // The start is 59 days back, but never after the end. If the caller asks for an end 70 days
    // ago, the start becomes that same moment instead of lying 11 days after it.
    const { start = Math.min(now - 59 * DAY, end) } = request;
    // The request is spread first, because it may hold keys that are `undefined`. Spread last,
    // they would wipe out the defaults.
    return { ...request, start, end, offset, limit };
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [type, others] = this.handleMarketTypeAndParams('fetchMyTrades', market, params);
    const terms = { symbol: market?.id, limit, start: since };
    const [request, query] = this.handleUntilOption('end', terms, others);
    let response;
    // Without a symbol, and unless the type is spot, this asks for the trades of swaps settled in
    // USDT.
    if (type !== 'spot' && (market === undefined || this.hasPlainNumbers(market))) {
      const currency = market?.settle ?? 'USDT';
      const ofAccount = { ...request, currency, offset: 0, limit: limit ?? LONGEST_PAGE };
      // `isTimed` only picks one of two endpoints and is not sent.
      const { isTimed, ...rest } = query;
      response = isTimed
        ? await this.privateGetApiDataGFuturesTrades({ ...ofAccount, ...rest })
        : await this.privateGetExchangeOrderV2TradingList({ ...ofAccount, ...rest });
    } else if (type === 'swap') {
      // The caller can replace this `tradeType`, as the parameters come after it.
      response = await this.privateGetExchangeOrderTrade({ ...request, tradeType: 'Trade', ...query });
    } else {
      response = await this.privateGetExchangeSpotOrderTrades({ ...request, ...query });
    }
    return this.parseTrades(this.rowsOf(response), market, since, limit);
  }
}
