/*
 * Looks up, lists and cancels plain and trigger orders on spot, swap, future and option markets. A
 * lookup or cancellation loads the markets first, because the request builders resolve symbols but
 * do not load anything themselves. The params are then peeled in stages (trigger flag, order id,
 * product, margin account), and a stage hands on what it has not used. In single and list requests
 * the remainder is spread last, so a leftover param wins over a built field of the same name. The
 * trigger flag and the product pick an endpoint name from a route table, and the answer goes to
 * the parsers inherited from GateOrders.
 */
import { ArgumentsRequired, NotSupported } from '../../base/errors.ts';
import type { CancellationRequest, Dict, Int, Market, Str } from '../../base/records.ts';
import type { Routes } from './core.ts';
import { GateOrders } from './orders.ts';

/** The exchange keeps orders that wait for a trigger price apart. */
interface OrderRoutes {
  plain: Routes;
  /**
   * Has no option entry in the tables below; callOrderRoute relies on that by sending options to
   * the plain table whatever the flag says.
   */
  trigger: Routes;
}

const fetchOne: OrderRoutes = {
  plain: {
    spot: 'privateSpotGetOrdersOrderId',
    swap: 'privateFuturesGetSettleOrdersOrderId',
    future: 'privateDeliveryGetSettleOrdersOrderId',
    option: 'privateOptionsGetOrdersOrderId',
  },
  trigger: {
    spot: 'privateSpotGetPriceOrdersOrderId',
    swap: 'privateFuturesGetSettlePriceOrdersOrderId',
    future: 'privateDeliveryGetSettlePriceOrdersOrderId',
  },
};

const cancelOne: OrderRoutes = {
  plain: {
    spot: 'privateSpotDeleteOrdersOrderId',
    swap: 'privateFuturesDeleteSettleOrdersOrderId',
    future: 'privateDeliveryDeleteSettleOrdersOrderId',
    option: 'privateOptionsDeleteOrdersOrderId',
  },
  trigger: {
    spot: 'privateSpotDeletePriceOrdersOrderId',
    swap: 'privateFuturesDeleteSettlePriceOrdersOrderId',
    future: 'privateDeliveryDeleteSettlePriceOrdersOrderId',
  },
};

const cancelAll: OrderRoutes = {
  plain: {
    spot: 'privateSpotDeleteOrders',
    swap: 'privateFuturesDeleteSettleOrders',
    future: 'privateDeliveryDeleteSettleOrders',
    option: 'privateOptionsDeleteOrders',
  },
  trigger: {
    spot: 'privateSpotDeletePriceOrders',
    swap: 'privateFuturesDeleteSettlePriceOrders',
    future: 'privateDeliveryDeleteSettlePriceOrders',
  },
};

const list: OrderRoutes = {
  plain: {
    spot: 'privateSpotGetOrders',
    swap: 'privateFuturesGetSettleOrders',
    future: 'privateDeliveryGetSettleOrders',
    option: 'privateOptionsGetOrders',
  },
  trigger: {
    spot: 'privateSpotGetPriceOrders',
    swap: 'privateFuturesGetSettlePriceOrders',
    future: 'privateDeliveryGetSettlePriceOrders',
  },
};

/** How many open orders of each pair come at once. */
const MOST_OPEN_OF_PAIR = 100;

/** Looking orders up and cancelling them. */
export class GateOrderQueries extends GateOrders {
  /**
   * Picks the table by the trigger flag and leaves the choice of endpoint within it to callRoute.
   * An option order asked for with the flag set still goes to the plain option endpoint, while a
   * swap order with the flag goes to the price_orders one.
   */
  private async callOrderRoute(
    routes: OrderRoutes,
    methodName: string,
    product: string,
    isTrigger: boolean | undefined,
    request: Dict,
  ): Promise<any> {
    const refusal = `${methodName}() not support this market type`;
    // Options have no trigger orders.
    const isKeptApart = isTrigger && product !== 'option';
    return this.callRoute(isKeptApart ? routes.trigger : routes.plain, product, request, refusal);
  }

  /** The exchange's own word for trigger orders counts, too. */
  override handleTriggerAndParams({ is_stop_order, ...params }: Dict): [boolean, Dict] {
    // The spread comes second, so an explicit `trigger` wins over `is_stop_order`. With {
    // is_stop_order: true } alone the parent sees { trigger: true }, and the exchange's word no
    // longer travels on in the params.
    return super.handleTriggerAndParams({ trigger: is_stop_order, ...params });
  }

  /** For requests that reach plain orders alone: they would hit one in place of a trigger order. */
  protected refuseTriggerOrders(methodName: string, params: Dict): Dict {
    // Callers must go on with the returned params, from which the flag has been read, and not with
    // the ones they passed in.
    const [isTrigger, rest] = this.handleTriggerAndParams(params);
    if (!isTrigger) return rest;
    throw new NotSupported(`${this.id} ${methodName}() does not support trigger orders`);
  }

  /** What names the pair and the account of a single spot order; a trigger order is found without them. */
  spotOrderPrepareRequest(
    market?: Market,
    trigger = false,
    params: Dict = {},
  ): [request: Dict, params: Dict] {
    if (!market && !trigger) {
      throw new ArgumentsRequired(
        `${this.id} spotOrderPrepareRequest() requires a market argument for non-trigger orders`,
      );
    }
    // The margin mode is read for trigger orders as well, although the account is not sent for
    // them: reading it is what separates its params from the rest.
    const [account, rest] = this.getMarginMode(trigger, params);
    return [trigger ? {} : { account, currency_pair: market!.id }, rest];
  }

  /** The same for many spot orders. */
  multiOrderSpotPrepareRequest(
    market?: Market,
    trigger = false,
    params: Dict = {},
  ): [request: Dict, params: Dict] {
    const [account, rest] = this.getMarginMode(trigger, params);
    // The pair goes under `market` for trigger orders and under `currency_pair` for plain ones.
    // Without a market the spread adds nothing, so the request names the account alone and is not
    // narrowed to a pair.
    return [{ account, ...(market && { [trigger ? 'market' : 'currency_pair']: market.id }) }, rest];
  }

  /**
   * Shared by fetchOrder, cancelOrder and fetchOrderRequest, so that they read the params alike.
   * The order of the steps matters: a step receives what the previous one left, which keeps the
   * trigger flag and the client order id out of the final request. The product and the flag are
   * returned beside the request because the caller needs them to choose the route.
   */
  protected orderRequest(
    methodName: string,
    id: Str,
    symbol: Str,
    params: Dict,
  ): { request: Dict; rest: Dict; product: string; isTrigger: boolean } {
    const market = this.marketOrNull(symbol);
    const [isTrigger, ofTrigger] = this.handleTriggerAndParams(params);
    const [order_id, ofId] = this.readOrderId(methodName, id, ofTrigger);
    const [product, ofProduct] = this.handleProductAndParams(methodName, market, ofId);
    const [base, rest] =
      product === 'spot'
        ? this.spotOrderPrepareRequest(market, isTrigger, ofProduct)
        : this.prepareRequest(market, product, ofProduct);
    // The id is set after the base, so nothing from the base can replace it.
    return { request: { ...base, order_id }, rest, product, isTrigger };
  }

  /** Also for the streaming connection; markets must be loaded. */
  fetchOrderRequest(id: string, symbol?: Str, params: Dict = {}): [request: Dict, params: Dict] {
    const { request, rest } = this.orderRequest('fetchOrder', id, symbol, params);
    return [request, rest];
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarketsAndAccount();
    const { request, rest, product, isTrigger } = this.orderRequest('fetchOrder', id, symbol, params);
    const response = await this.callOrderRoute(fetchOne, 'fetchOrder', product, isTrigger, {
      ...request,
      ...rest,
    });
    return this.parseFoundOrder(response, this.marketOrNull(symbol));
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarketsAndAccount();
    const { request, rest, product, isTrigger } = this.orderRequest('cancelOrder', id, symbol, params);
    const response = await this.callOrderRoute(cancelOne, 'cancelOrder', product, isTrigger, {
      ...request,
      ...rest,
    });
    const order = this.parseOrder(this.recordOf(response), this.marketOrNull(symbol));
    // The parsed answer must carry an order id; an answer without one is not passed off as a
    // cancelled order.
    return this.requireOrderId(order, 'cancelOrder');
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchOrdersByStatus('open', symbol, since, limit, params);
  }

  /**
   * Chooses between the list by status and the endpoint for a range of time. A swap with `since`
   * or `until` goes to the range endpoint, and so does a swap with `historical` set and no range.
   * A spot market without `historical` goes to the list by status even when `since` is given.
   * Trigger orders go there too, whatever the other params say.
   */
  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarketsAndAccount();
    const market = this.marketOrNull(symbol);
    const [historical, query] = this.handleOptionAndParams(params, 'fetchClosedOrders', 'historical', false);
    const [type, ofType] = this.handleProductAndParams('fetchClosedOrders', market, query);
    const hasRange = since !== undefined || this.safeInteger2(query, 'until', 'till') !== undefined;
    // The flag is only looked at here. The remaining params are dropped and `query` is passed on
    // with the flag still in it, because fetchOrdersByStatus has to read it again.
    const [isTrigger] = this.handleTriggerAndParams(query);
    if (isTrigger || (!historical && (type !== 'swap' || !hasRange))) {
      return this.fetchOrdersByStatus('finished', symbol, since, limit, query);
    }
    // Reached by other products just when `historical` is set, since without it they have returned
    // above.
    if (type !== 'swap') {
      throw new NotSupported(
        `${this.id} fetchClosedOrders() supports historical orders of swap markets only`,
      );
    }
    const [base, ofMarket] = this.prepareRequest(market, type, ofType);
    const [range, rest] = this.prepareRange(since, limit, ofMarket);
    const response = await this.privateFuturesGetSettleOrdersTimerange({ ...base, ...range, ...rest });
    return this.parseOrders(response, market, this.startOfCaller(params, since), limit);
  }

  /** Also for the streaming connection; markets must be loaded. */
  prepareOrdersByStatusRequest(
    status: string,
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): [request: Dict, params: Dict] {
    const market = this.marketOrNull(symbol);
    const [isTrigger, ofTrigger] = this.handleTriggerAndParams(params);
    const [range, ofRange] = this.prepareRange(since, limit, ofTrigger);
    const [product, query] = this.handleProductAndParams('fetchOrdersByStatus', market, ofRange);
    // Both spellings of the paging id are taken out of the params; `last_id` wins, and `lastId`
    // serves as its default.
    const { lastId, last_id = lastId, ...others } = query;
    // The exchange's word for closed orders is "finished"; other statuses pass through unchanged.
    const request = { status: status === 'closed' ? 'finished' : status, last_id };
    if (product !== 'spot') {
      const [base, rest] = this.prepareRequest(market, product, others);
      // The time range is left out for contracts, which receive the limit alone. The start of the
      // range is applied later, when fetchOrdersByStatus parses the answer.
      return [{ ...base, ...request, limit }, rest];
    }
    const [base, rest] = this.multiOrderSpotPrepareRequest(market, isTrigger, others);
    // multiOrderSpotPrepareRequest adds an account for trigger orders too, but this list is asked
    // for without one. The object was built for this call, so deleting from it touches nothing of
    // the caller's.
    if (isTrigger) delete base.account;
    return [{ ...base, ...request, ...range }, rest];
  }

  /**
   * The flag and the product are read here to pick the route, and again from the same untouched
   * params inside prepareOrdersByStatusRequest. Both readings must use the same method name and
   * params, or the request could be shaped for one product and sent to the endpoint of another.
   */
  override async fetchOrdersByStatus(
    status: string,
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ) {
    await this.loadMarketsAndAccount();
    const market = this.marketOrNull(symbol);
    const [isTrigger] = this.handleTriggerAndParams(params);
    const [product] = this.handleProductAndParams('fetchOrdersByStatus', market, params);
    const [base, rest] = this.prepareOrdersByStatusRequest(status, symbol, since, limit, params);
    const request = { ...base, ...rest };
    // Open plain spot orders are the one case with an endpoint of their own, whose answer is
    // grouped by pair; the remaining combinations go through the route table.
    if (product !== 'spot' || status !== 'open' || isTrigger) {
      const response = await this.callOrderRoute(list, 'fetchOrders', product, isTrigger, request);
      return this.parseOrders(response, market, this.startOfCaller(params, since), limit);
    }
    // Caps the limit and leaves a missing one undefined: 250 becomes 100, while 20 stays 20.
    const most = limit && Math.min(limit, MOST_OPEN_OF_PAIR);
    const pairs = this.recordsOf(await this.privateSpotGetOpenOrders({ ...request, limit: most }));
    // Flattens the groups into one list; a pair without an `orders` list contributes nothing.
    const orders = pairs.flatMap((pair) => this.safeList(pair, 'orders', []));
    // The limit is that of each pair.
    return this.parseOrders(orders, market, since);
  }

  override async fetchOrderTrades(id: string, symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    this.checkRequiredArgument('fetchOrderTrades', symbol, 'symbol');
    // Contracts ignore the order.
    const trades = await this.fetchMyTrades(symbol, since, limit, { order_id: id, ...params });
    // Since the answer may hold trades of other orders, the id is checked again here.
    return this.filterBy(trades, 'order', id);
  }

  /**
   * Spot ids are paired with the symbol and handed to cancelOrdersForSymbols, because a spot entry
   * must name its pair. Swap ids go out in one batch. The trigger check comes before either
   * branch.
   */
  override async cancelOrders(ids: string[], symbol?: Str, params: Dict = {}) {
    await this.loadMarketsAndAccount();
    const market = this.marketOrNull(symbol);
    const ofPlain = this.refuseTriggerOrders('cancelOrders', params);
    const [product, query] = this.handleProductAndParams('cancelOrders', market, ofPlain);
    if (product === 'spot') {
      if (symbol === undefined) {
        throw new ArgumentsRequired(`${this.id} cancelOrders requires a symbol argument for spot markets`);
      }
      return this.cancelOrdersForSymbols(
        ids.map((id) => ({ id, symbol })),
        query,
      );
    }
    if (product !== 'swap') {
      throw new NotSupported(`${this.id} cancelOrders() does not support ${product} markets`);
    }
    const [{ settle }] = this.prepareListRequest(product, query, market);
    // The settle currency travels as the first element of the list, before the ids: for ids "7"
    // and "8" the list is [{ settle }, "7", "8"].
    const response = await this.privateFuturesPostSettleBatchCancelOrders([{ settle }, ...ids]);
    return this.parseBatch('cancelOrders', response, market);
  }

  override async cancelOrdersForSymbols(orders: CancellationRequest[], params: Dict = {}) {
    await this.loadMarketsAndAccount();
    const [account] = this.getMarginMode(false, this.refuseTriggerOrders('cancelOrdersForSymbols', params));
    // The whole list is built before anything is sent, so one entry that is not spot stops the
    // call with no order cancelled.
    const requests = orders.map((order) => {
      const market = this.market(order.symbol);
      if (!market.spot) {
        throw new NotSupported(`${this.id} cancelOrdersForSymbols() supports only spot markets`);
      }
      // The entry itself serves as the params, so a client order id on it is used in place of its
      // `id`.
      const [id] = this.readOrderId('cancelOrdersForSymbols', order.id, order);
      return { id, currency_pair: market.id, ...(account !== 'spot' && { account }) };
    });
    const response = await this.privateSpotPostCancelBatchOrders(requests);
    // No market is given, as the entries may belong to different pairs.
    return this.parseBatch('cancelOrdersForSymbols', response);
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    await this.loadMarketsAndAccount();
    const market = this.marketOrNull(symbol);
    const [isTrigger, ofTrigger] = this.handleTriggerAndParams(params);
    const [product, query] = this.handleProductAndParams('cancelAllOrders', market, ofTrigger);
    // Without a symbol the request is not limited to one pair, so leaving the symbol out widens
    // what is cancelled.
    const [request, rest] =
      product === 'spot'
        ? this.multiOrderSpotPrepareRequest(market, isTrigger, query)
        : this.prepareRequest(market, product, query);
    const response = await this.callOrderRoute(cancelAll, 'cancelAllOrders', product, isTrigger, {
      ...request,
      ...rest,
    });
    return this.parseOrders(response, market);
  }
}
