/*
 * Places, cancels and lists orders and reads their fills, across separate endpoints for plain
 * orders, trigger orders and the stops of positions. New orders are built by the inherited request
 * builders, and the parameters and the finished request decide where they are sent. For cancelling
 * and listing, flags in the parameters choose the kind, and a configured method serves when no
 * flag is set. Answers run through `parseOrder`, which also handles refused entries, so a batch
 * can report successes and refusals side by side.
 */
import type { ListRule } from '../../base/exchange/calls/pages.ts';
import { InvalidOrder } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Dict,
  Int,
  Market,
  Num,
  Order,
  OrderRequest,
  OrderSide,
  OrderType,
  Str,
  Trade,
} from '../../base/records.ts';
import { AT_MARKET, BlofinOrderRequests } from './orderRequests.ts';

/**
 * An order that was cancelled after a partial fill counts as canceled, and what it did fill
 * remains visible in the `filled` amount.
 */
const orderStates = {
  canceled: 'canceled',
  partially_canceled: 'canceled',
  order_failed: 'canceled',
  live: 'open',
  partially_filled: 'open',
  filled: 'closed',
  effective: 'closed',
};

/**
 * Undoes the merging of time in force into the type: 'fok' comes back as a limit order with
 * `timeInForce` 'FOK'. Types not listed, such as 'market', are passed on unchanged by
 * `parseOrder`.
 */
const termsByType = {
  post_only: { type: 'limit', postOnly: true },
  fok: { type: 'limit', timeInForce: 'FOK' },
  ioc: { type: 'limit', timeInForce: 'IOC' },
  conditional: { type: 'trigger' },
};

/**
 * The order matters, as the first id found is taken: a record with both a `tpslId` and an
 * `orderId` is known by its `tpslId`. The same list gives the cursor for the next page.
 */
const idKeys = ['tpslId', 'orderId', 'algoId'];

/** Trigger orders ("algo") and the stops of positions ("tpsl") wait apart from the plain orders. */
const listMethods = {
  fetchOpenOrders: {
    plain: 'privateGetTradeOrdersPending',
    algo: 'privateGetTradeOrdersAlgoPending',
    tpsl: 'privateGetTradeOrdersTpslPending',
  },
  fetchClosedOrders: {
    plain: 'privateGetTradeOrdersHistory',
    algo: 'privateGetTradeOrdersAlgoHistory',
    tpsl: 'privateGetTradeOrdersTpslHistory',
  },
} as const;

/** Places, cancels and lists orders, and lists their fills. */
export class BlofinOrders extends BlofinOrderRequests {
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Promise<Order> {
    await this.loadMarkets();
    const market = this.market(symbol);
    const [isTpsl, others] = this.handleOptionAndParams(params, 'createOrder', 'tpsl', false);
    // This route takes the flag as text.
    const query = { ...others, reduceOnly: this.safeString(others, 'reduceOnly') };
    // Shared by the three endpoints below: it reads the record out of the answer, parses it and
    // insists on an order id, so that an answer without one does not pass for a placed order.
    const placed = (response: Dict) =>
      this.requireOrderId(this.parseOrder(this.recordOf(response.data), market));
    // Two exit prices together go to the endpoint for position stops even without the flag,
    // because `createOrderRequest` can carry only one trigger.
    if (isTpsl || (params.stopLossPrice && params.takeProfitPrice)) {
      const request = this.createTpslOrderRequest(symbol, type, side, amount, price, query);
      return placed(await this.privatePostTradeOrderTpsl(request));
    }
    const request = this.createOrderRequest(symbol, type, side, amount, price, query);
    // The builder sets `triggerPrice` only on trigger orders, so its presence tells which endpoint
    // the request was made for.
    if (request.triggerPrice !== undefined) return placed(await this.privatePostTradeOrderAlgo(request));
    // The type and side come from the arguments and replace the parsed ones, so a plain order
    // shows them even if the answer leaves them out.
    return { ...placed(await this.privatePostTradeOrder(request)), type, side };
  }

  override async createOrders(orders: OrderRequest[], params: Dict = {}) {
    await this.loadMarkets();
    // All requests are built before anything is sent, so one invalid order stops the whole batch.
    // Parameters of the call override those of a single order.
    const requests = orders.map(({ symbol, type, side, amount, price, params: own }) => {
      const query = { ...own, ...params };
      const { triggerPrice, stopLossPrice, takeProfitPrice } = query;
      // The batch goes to the endpoint for plain orders, while orders with these prices belong to
      // other endpoints, so they are refused here.
      this.refuseUnreadParameters('createOrders', { triggerPrice, stopLossPrice, takeProfitPrice });
      return this.createOrderRequest(symbol, type, side, amount, price, query);
    });
    const response = await this.privatePostTradeBatchOrders(requests);
    return this.requireOrderIds(this.parseOrders(this.safeList(response, 'data')));
  }

  /**
   * Both flags are removed from the returned parameters, so they do not reach the exchange. If
   * both are set, `tpsl` wins.
   */
  private handleWaitingKind(params: Dict): [kind: 'algo' | 'tpsl' | undefined, params: Dict] {
    const [isTpsl, rest] = this.handleParamBool2(params, 'tpsl', 'TPSL');
    const [isTrigger, query] = this.handleTriggerAndParams(rest);
    return [isTpsl ? 'tpsl' : isTrigger ? 'algo' : undefined, query];
  }

  /** Those that waited are listed by their ids, whatever their time. */
  override historyRuleOf(method: string, symbol: Str, params: Dict): ListRule {
    if (method !== 'fetchClosedOrders') return super.historyRuleOf(method, symbol, params);
    // The endpoint is resolved the same way as for the listing itself, so the rule also fits when
    // the endpoint was chosen by a method option and not by a flag.
    const [endpoint] = this.listMethodOf(method, params);
    if (endpoint === listMethods[method].algo) return { turns: { cursor: 'after', from: 'algoId' } };
    if (endpoint === listMethods[method].tpsl) return { turns: { cursor: 'after', from: 'tpslId' } };
    return super.historyRuleOf(method, symbol, params);
  }

  /** The parameter `trigger: true` means a trigger order, `tpsl: true` the stops of a position. */
  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}): Promise<Order> {
    this.checkRequiredArgument('cancelOrder', symbol, 'symbol');
    await this.loadMarkets();
    const market = this.market(symbol);
    // `orderId` is taken out along with the client id, so that spreading `query` into the request
    // cannot replace the id given as an argument.
    const [kind, { clientOrderId, orderId, ...query }] = this.handleWaitingKind(params);
    if (kind === 'tpsl') {
      // Stops of positions are cancelled through the list method, as a list of one. With an empty
      // `id` the list is empty too, and the order is found by its `clientOrderId`.
      const [order] = await this.cancelOrders(id ? [id] : [], symbol, {
        tpsl: true,
        ...(clientOrderId !== undefined && { clientOrderId: [clientOrderId] }),
      });
      // The list method hands back a refusal as an entry, while a caller who cancels one order
      // expects an error, so a refusal is raised here.
      this.raiseRefusal(order!.info, `${this.id} ${this.json(order!.info)}`);
      return order!;
    }
    // A client order id takes the place of the exchange's id; the two are not sent together.
    const name =
      clientOrderId === undefined
        ? { [kind ? 'algoId' : 'orderId']: this.numberToString(id) }
        : { clientOrderId };
    const request = { instId: market.id, ...name, ...query };
    const response = await (kind
      ? this.privatePostTradeCancelAlgo(request)
      : this.privatePostTradeCancelOrder(request));
    return this.requireOrderId(this.parseOrder(this.recordOf(response.data), market), 'cancelOrder');
  }

  /** The parameter `trigger: true` means trigger orders, `tpsl: true` the stops of positions. */
  override async cancelOrders(ids: string[], symbol?: Str, params: Dict = {}) {
    const market = await this.requiredMarket('cancelOrders', symbol);
    const [usual, others] = this.handleMethodAndParams(
      params,
      'cancelOrders',
      ['privatePostTradeCancelBatchOrders', 'privatePostTradeCancelTpsl'],
      { otherwise: 'privatePostTradeCancelBatchOrders' },
    );
    const [kind, { clientOrderId, tpslId, ...rest }] = this.handleWaitingKind(others);
    // Makes one record per id: the ids '1' and '2' under the key 'algoId' give two records, each
    // with the `instId` of the market.
    const entries = (key: string, given: unknown) =>
      this.parseIds(given).map((id) => ({ [key]: id, instId: market.id }));
    // The kind forms the key: 'algo' gives `algoId`, 'tpsl' gives `tpslId`, and no kind gives
    // `orderId`. If client order ids are given, they replace all other ids.
    const requests =
      clientOrderId === undefined
        ? [...entries('tpslId', tpslId), ...entries(`${kind ?? 'order'}Id`, ids)]
        : entries('clientOrderId', clientOrderId);
    // Trigger orders are cancelled by one request each, all at the same time. `Promise.all` keeps
    // the results in the order of the ids. The configured method in `usual` counts only when no
    // kind is set.
    const raws =
      kind === 'algo'
        ? await Promise.all(requests.map((request) => this.cancelTrigger(request)))
        : this.safeList(await this[kind ? 'privatePostTradeCancelTpsl' : usual](requests), 'data');
    const orders = this.parseOrders(raws, market, undefined, undefined, rest);
    return this.requireOrderIds(orders, 'cancelOrders');
  }

  /** One of several, which have no batch: a refusal becomes its entry, as raising would hide the others. */
  private async cancelTrigger(request: Dict): Promise<Dict> {
    try {
      return this.recordOf((await this.privatePostTradeCancelAlgo(request)).data);
    } catch (error) {
      // The request is spread into the entry so that it still carries its id, which the error
      // alone does not offer. Any other error rejects the whole call, even though some of the
      // other cancellations may already have gone through.
      if (error instanceof InvalidOrder) return { ...request, code: '1', msg: error.message };
      throw error;
    }
  }

  /** Ids come as a list, or as a text with commas. */
  parseIds(ids: unknown): unknown[] {
    // The text '1,2' gives two ids. Wrapping and flattening lets a single id that is not text,
    // such as a number, pass the same way as a list.
    return this.itemsOf(typeof ids === 'string' ? ids.split(',') : [ids].flat());
  }

  /** The parameter `trigger: true` means trigger orders, `tpsl: true` the stops of positions. */
  override async fetchOpenOrders(
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<Order[]> {
    await this.loadMarkets();
    if (this.wantsPages('fetchOpenOrders', params)) {
      return this.fetchPagesByCursor('fetchOpenOrders', symbol, since, limit, params);
    }
    const market = this.marketOrNull(symbol);
    // `since` is not part of this request. It is applied afterwards to the orders that came back,
    // so `limit` counts before that filter.
    const orders = await this.listOrders('fetchOpenOrders', { instId: market?.id, limit }, params);
    return this.parseOrders(orders, market, since, limit);
  }

  /** The parameter `trigger: true` means trigger orders, `tpsl: true` the stops of positions. */
  override async fetchClosedOrders(
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<Order[]> {
    await this.loadMarkets();
    if (this.wantsPages('fetchClosedOrders', params)) {
      return this.fetchPagesByCursor('fetchClosedOrders', symbol, since, limit, params);
    }
    const market = this.marketOrNull(symbol);
    // Here the range is sent as `begin` and `end`, unlike the `before` and `after` of the asset
    // histories.
    const terms = { instId: market?.id, limit, begin: since };
    const [request, query] = this.handleUntilOption('end', terms, params);
    const orders = await this.listOrders('fetchClosedOrders', request, query);
    return this.parseOrders(orders, market, this.startOfCaller(params, since), limit);
  }

  private listMethodOf(operation: keyof typeof listMethods, params: Dict) {
    const methods = listMethods[operation];
    const [kind, others] = this.handleWaitingKind(params);
    const terms = { otherwise: methods.plain };
    const [usual, query] = this.handleMethodAndParams(others, operation, Object.values(methods), terms);
    // A flag beats a configured method, which in turn beats the plain endpoint.
    return [kind ? methods[kind] : usual, query] as const;
  }

  private async listOrders(operation: keyof typeof listMethods, request: Dict, params: Dict): Promise<any[]> {
    const methods = listMethods[operation];
    const [method, query] = this.listMethodOf(operation, params);
    // The trigger endpoint gets an `orderType`, whether it was chosen by flag or by method. It is
    // spread first, so a value from the caller replaces it; for other endpoints the spread of
    // false adds nothing.
    const ofKind = method === methods.algo && { orderType: 'trigger' };
    const response = await this[method]({ ...ofKind, ...request, ...query });
    const orders = this.safeList(response, 'data', []);
    // The cursor is the id of the last raw record, taken before parsing can filter or reorder the
    // list. An answer without `data` counts as an empty list.
    return this.withPageCursor(orders, 'oldestId', this.safeStringN(orders.at(-1), idKeys));
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Trade[]> {
    await this.loadMarkets();
    if (this.wantsPages('fetchMyTrades', params)) {
      return this.fetchPaginatedCallDynamic('fetchMyTrades', symbol, since, limit, params);
    }
    const market = this.marketOrNull(symbol);
    // Without a symbol, parameter or option that says otherwise, the fills of swaps are fetched;
    // spot fills have an endpoint of their own.
    const [type, others] = this.handleMarketTypeAndParams('fetchMyTrades', market, params, 'swap');
    const terms = { instId: market?.id, limit, begin: since };
    const [request, query] = this.handleUntilOption('end', terms, others);
    if (type !== 'spot') {
      const response = await this.privateGetTradeFillsHistory({ ...request, ...query });
      return this.parseTrades(response.data, market, since, limit);
    }
    const response = await this.privateGetSpotTradeFillsHistory({ ...request, instType: 'SPOT', ...query });
    // Spot fills are asked for by the swap's symbol, and must not be sorted out for having another.
    return this.parseTrades(response.data, market?.spot ? market : undefined, since, limit);
  }

  parseOrderStatus(state: Str): Str {
    return this.translate(orderStates, state);
  }

  override parseOrder(raw: Dict, given?: Market): Order {
    const id = this.safeStringN(raw, idKeys);
    const clientOrderId = this.safeText(raw, 'clientOrderId');
    // Refusals are dealt with first, because such an entry need not hold the fields of an order
    // that are read below.
    if (this.isRefusal(raw)) return this.rejectedOrder(raw, given, id, clientOrderId);
    const market = this.safeMarket(this.safeString(raw, 'instId'), given, '-');
    const type = this.safeString(raw, 'orderType');
    // Takes the first of the given fields that is present and turns the marker '-1' into
    // undefined, so a market order does not show a price of -1. An `orderPrice` of '25' stays
    // '25'.
    const priceOf = (...keys: string[]) => {
      const price = this.safeStringN(raw, keys);
      return Precise.stringEq(price, AT_MARKET) ? undefined : price;
    };
    const fee = this.safeText(raw, 'fee');
    const state = this.safeString(raw, 'state');
    // Amounts and prices stay strings, which avoids rounding by floating point. The fee loses its
    // sign, so '-0.02' becomes a cost of '0.02'. Its currency comes from the record, then from the
    // settle currency of the market, and lastly USDT.
    const order = this.safeOrder(
      {
        id,
        clientOrderId,
        timestamp: this.safeInteger(raw, 'createTime'),
        lastTradeTimestamp: this.safeInteger(raw, 'fillTime'),
        lastUpdateTimestamp: this.safeInteger(raw, 'updateTime'),
        symbol: market.symbol,
        ...this.safeDict(termsByType, type ?? '', { type }),
        side: this.safeString(raw, 'side'),
        price: priceOf('px', 'price', 'orderPrice'),
        triggerPrice: priceOf('triggerPrice'),
        average: this.safeString(raw, 'averagePrice'),
        amount: this.safeString(raw, 'size'),
        filled: this.safeString(raw, 'filledSize'),
        status: this.parseOrderStatus(state),
        fee: fee && {
          cost: Precise.stringAbs(fee),
          currency: this.safeCurrencyCode(this.safeText(raw, 'feeCcy') ?? market.settleId ?? 'USDT'),
        },
        stopLossTriggerPrice: this.safeNumber(raw, 'slTriggerPrice'),
        stopLossPrice: priceOf('slTriggerPrice', 'slOrderPrice'),
        takeProfitTriggerPrice: this.safeNumber(raw, 'tpTriggerPrice'),
        takeProfitPrice: priceOf('tpTriggerPrice', 'tpOrderPrice'),
        reduceOnly: this.safeString(raw, 'reduceOnly') === 'true',
        info: raw,
      },
      market,
    );
    // The state 'effective' is mapped to 'closed' but does not tell that anything was filled, so
    // such an order takes the extra step through `withoutFill`.
    return state === 'effective' ? this.withoutFill(order) : order;
  }
}
