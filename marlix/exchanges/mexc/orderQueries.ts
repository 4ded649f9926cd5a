/*
 * Finds, lists and cancels orders on both interfaces and reads the answers into unified orders. A
 * call is first assigned to spot or contracts by its market and parameters. Spot requests then
 * pass through callSpot, which picks the endpoint by margin mode; where contracts have a pair of
 * endpoints, handleContractEndpoint picks between plain and trigger orders. The answers end in
 * parseOrder, which also recognises refused entries. Lists by state are built on fetchOrders and
 * exist for contracts alone.
 */
import {
  ArgumentsRequired,
  BadRequest,
  ExchangeNotAvailable,
  InvalidOrder,
  NotSupported,
} from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Int, Market, Order, Str } from '../../base/records.ts';
import { MexcBalance } from './balance.ts';
import { isSpotType } from './core.ts';

/** For plain trading, and for isolated margin. */
const spotEndpoints = {
  fetchOrder: ['spotPrivateGetOrder', 'spotPrivateGetMarginOrder'],
  fetchOrders: ['spotPrivateGetAllOrders', 'spotPrivateGetMarginAllOrders'],
  fetchOpenOrders: ['spotPrivateGetOpenOrders', 'spotPrivateGetMarginOpenOrders'],
  cancelOrder: ['spotPrivateDeleteOrder', 'spotPrivateDeleteMarginOrder'],
  cancelAllOrders: ['spotPrivateDeleteOpenOrders', 'spotPrivateDeleteMarginOpenOrders'],
} as const;

/** For plain orders, and for trigger orders. */
const contractEndpoints = {
  fetchOrders: ['contractPrivateGetOrderListHistoryOrders', 'contractPrivateGetPlanorderListOrders'],
  cancelOrder: ['contractPrivatePostOrderCancel', 'contractPrivatePostPlanorderCancel'],
  cancelOrders: ['contractPrivatePostOrderCancel', 'contractPrivatePostPlanorderCancel'],
  cancelAllOrders: ['contractPrivatePostOrderCancelAll', 'contractPrivatePostPlanorderCancelAll'],
} as const;

/**
 * The variants of a limit order fall together here; what sets them apart is kept in
 * timesInForceOfTypes, so IMMEDIATE_OR_CANCEL is a 'limit' in this table and an 'IOC' in that one.
 */
const orderTypes = {
  MARKET: 'market',
  LIMIT: 'limit',
  LIMIT_MAKER: 'limit',
  IMMEDIATE_OR_CANCEL: 'limit',
  FILL_OR_KILL: 'limit',
};

/**
 * Used where a raw order has no `timeInForce` of its own.
 */
const timesInForceOfTypes = {
  LIMIT: 'GTC',
  LIMIT_MAKER: 'POST_ONLY',
  IMMEDIATE_OR_CANCEL: 'IOC',
  MARKET: 'IOC',
  FILL_OR_KILL: 'FOK',
};

/** The `orderType` of a contract order that only rests on the book. */
const POST_ONLY = '2';

/** The sides of contract orders: open long, close short, open short, close long. */
const reducesBySide = { 1: false, 2: true, 3: false, 4: true };

/**
 * Names and numbers share one table because their keys cannot collide. The numbers hold for plain
 * contract orders. A partly filled order that was cancelled is 'canceled', not 'closed'.
 */
const orderStatuses = {
  NEW: 'open',
  PARTIALLY_FILLED: 'open',
  FILLED: 'closed',
  CANCELED: 'canceled',
  PARTIALLY_CANCELED: 'canceled',
  1: 'open',
  2: 'open',
  3: 'closed',
  4: 'canceled',
  5: 'rejected',
};

/** The states of trigger orders have the same numbers and other meanings. */
const triggerOrderStatuses = { 1: 'open', 2: 'canceled', 3: 'closed', 4: 'rejected', 5: 'rejected' };

/** Where an answer has the first one, the second names the cancellation. */
const clientOrderIds = ['origClientOrderId', 'clientOrderId', 'newClientOrderId', 'externalOid'];

/** Looks orders up, cancels and reads them. */
export class MexcOrderQueries extends MexcBalance {
  /**
   * An undefined mode means plain trading and passes, as does 'isolated'; 'cross', for example, is
   * refused.
   */
  protected checkSpotMarginMode(operation: string, marginMode: Str): void {
    if (marginMode !== undefined && marginMode !== 'isolated') {
      throw new BadRequest(
        `${this.id} ${operation}() does not support marginMode ${marginMode} for spot-margin trading`,
      );
    }
  }

  private async callSpot(
    operation: keyof typeof spotEndpoints,
    marginMode: Str,
    request: Dict,
  ): Promise<any> {
    // Must come before the choice below, which sends every defined mode to the isolated endpoint:
    // 'cross' would otherwise end up there.
    this.checkSpotMarginMode(operation, marginMode);
    const [plain, isolated] = spotEndpoints[operation];
    // No orders wait for a price here.
    const [, query] = this.handleTriggerAndParams(request);
    return this[marginMode === undefined ? plain : isolated](query);
  }

  /** The parameter `trigger` chooses, else the name in the parameter `method` or the operation's option. */
  private handleContractEndpoint(operation: keyof typeof contractEndpoints, params: Dict) {
    const endpoints = contractEndpoints[operation];
    const [isTrigger, afterTrigger] = this.handleTriggerAndParams(params);
    // The option named after the operation counts for plain calls; with a trigger flag it is not
    // looked at, and the second endpoint of the pair becomes the default.
    const usual = isTrigger ? endpoints[1] : this.safeString(this.options, operation, endpoints[0]);
    const [method, query] = this.handleParamString(afterTrigger, 'method', usual);
    // The name is matched against the pair, so `this[endpoint]` in the callers can reach no method
    // but these two.
    const endpoint = endpoints.find((name) => name === method);
    if (endpoint) return [endpoint, query] as const;
    throw new NotSupported(`${this.id} ${operation}() not support this method`);
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    // The symbol is required before the interfaces part, since the requests of both carry the
    // market's id.
    const market = await this.requiredMarket('fetchOrder', symbol);
    const [isSpot, marginMode, query] = this.handleSpotAndParams('fetchOrder', market, params);
    if (!isSpot) {
      // The look-up knows the plain orders alone, and would tell a stop that waits as gone.
      if (this.handleTriggerAndParams(query)[0]) {
        throw new NotSupported(
          `${this.id} fetchOrder() cannot look up a trigger order: fetchOpenOrders() and fetchOrders() list them with trigger: true`,
        );
      }
      const request = { order_id: id, symbol: market.id, ...query };
      const response = await this.contractPrivateGetOrderGetOrderId(request);
      return this.parseFoundOrder(this.safeDict(response, 'data'), market);
    }
    const request = { symbol: market.id, ...this.spotOrderId(id, query) };
    return this.parseFoundOrder(await this.callSpot('fetchOrder', marginMode, request), market);
  }

  /** An order of one's own name, else the one of the exchange's id; and the other parameters. */
  private spotOrderId(id: string, { clientOrderId, ...query }: Dict): Dict {
    // With a client order id, the `id` argument is not sent at all. An empty `id` becomes
    // undefined, so no blank value goes out as an order id.
    return clientOrderId === undefined
      ? { orderId: id || undefined, ...query }
      : { origClientOrderId: clientOrderId, ...query };
  }

  override async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [isSpot, marginMode, query] = this.handleSpotAndParams('fetchOrders', market, params);
    // Contracts leave before the symbol check, because their orders can be listed without a
    // market.
    if (!isSpot) return this.fetchContractOrders(market, since, limit, query);
    if (market === undefined) {
      throw new ArgumentsRequired(`${this.id} fetchOrders() requires a symbol argument for spot market`);
    }
    const start = { symbol: market.id, startTime: since, limit };
    // A unified `until` becomes `endTime`. The remaining parameters are spread over the request
    // afterwards, so raw values of the caller win.
    const [request, rest] = this.handleUntilOption('endTime', start, query);
    const orders = await this.callSpot('fetchOrders', marginMode, { ...request, ...rest });
    return this.parseOrders(orders, market, since, limit);
  }

  private async fetchContractOrders(
    market: Market | undefined,
    since: Int,
    limit: Int,
    params: Dict,
  ): Promise<Order[]> {
    const [range, afterRange] = this.handleRangeAndParams(since, params);
    const [endpoint, query] = this.handleContractEndpoint('fetchOrders', afterRange);
    // A limit of 250 asks for a page of 100, while parseOrders is still given 250.
    const pageSize = limit && Math.min(limit, 100);
    // `query` comes last on purpose: fetchOpenOrders passes its own `page_size` of 100 through it,
    // which then replaces the size made from the limit. With a limit of 5, 100 orders are
    // requested and the 5 are chosen after parsing.
    const request = { symbol: market?.id, ...range, page_size: pageSize, ...query };
    const response = await this[endpoint](request);
    return this.parseOrders(
      this.safeList(response, 'data', []),
      market,
      this.startOfCaller(params, since),
      limit,
    );
  }

  async fetchOrdersByIds(ids: string[], symbol?: Str, params: Dict = {}): Promise<Order[]> {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const query = this.contractOnly('fetchOrdersByIds', market, params, BadRequest);
    // The ids travel in one request as a single text: ['11', '12'] becomes '11,12'.
    const request = { symbol: market?.id, order_ids: ids.join(','), ...query };
    const response = await this.contractPrivateGetOrderBatchQuery(request);
    return this.parseOrders(this.safeList(response, 'data', []), market);
  }

  /** The parameters without the market type, which must be that of contracts. */
  private contractOnly(
    operation: string,
    market: Market | undefined,
    params: Dict,
    Refusal: typeof BadRequest | typeof NotSupported,
  ): Dict {
    // The caller chooses the error class: fetchOrdersByIds and cancelOrders refuse spot with
    // BadRequest, fetchOrdersByState with NotSupported.
    const [type, query] = this.handleMarketTypeAndParams(operation, market, params);
    if (isSpotType(type)) throw new Refusal(`${this.id} ${operation}() is not supported for ${type}`);
    return query;
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [isSpot, marginMode, query] = this.handleSpotAndParams('fetchOpenOrders', market, params);
    if (isSpot) {
      const request = { symbol: market?.id, ...query };
      const orders = await this.callSpot('fetchOpenOrders', marginMode, request);
      return this.parseOrders(orders, market, since, limit);
    }
    // All contracts come together: a smaller page might miss the orders of the one that was asked for.
    const [isTrigger, rest] = this.handleTriggerAndParams(query);
    // The caller's parameters follow the default, so a `page_size` among them takes its place.
    const request = { page_size: 100, ...rest };
    if (isTrigger) {
      // Waiting trigger orders are taken from the list of trigger orders by state '1', which
      // triggerOrderStatuses reads as 'open'. The `trigger` flag was taken out above and must be
      // put back, or handleContractEndpoint would choose the plain list.
      return this.fetchContractOrders(market, since, limit, { trigger: true, states: '1', ...request });
    }
    const response = await this.contractPrivateGetOrderListOpenOrders(request);
    return this.parseOrders(this.safeList(response, 'data', []), market, since, limit);
  }

  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // No look at the trigger flag is needed, as 3 means 'closed' in both status tables.
    return this.fetchOrdersByState('3', symbol, since, limit, params);
  }

  override async fetchCanceledOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // 'canceled' is 4 for plain orders and 2 for trigger orders, where a 4 would list rejected
    // ones. The flag is just read here: the untouched `params` go on, so that the endpoint is
    // chosen by it later.
    const [isTrigger] = this.handleTriggerAndParams(params);
    return this.fetchOrdersByState(isTrigger ? '2' : '4', symbol, since, limit, params);
  }

  async fetchOrdersByState(state: string, symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // Called for its refusal alone. The result is dropped, because fetchOrders works out the
    // market type from the same parameters again.
    this.contractOnly('fetchOrdersByState', this.marketOrNull(symbol), params, NotSupported);
    // `states` comes after the spread, so the state of this call wins over one in the parameters.
    return this.fetchOrders(symbol, since, limit, { ...params, states: state });
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [isSpot, marginMode, query] = this.handleSpotAndParams('cancelOrder', market, params);
    if (!isSpot) return this.cancelContractOrderById(id, market, query);
    // Checked after contracts have branched off, since a plain contract order can be cancelled
    // without a symbol.
    this.checkRequiredArgument('cancelOrder', market, 'symbol');
    const request = { symbol: market.id, ...this.spotOrderId(id, query) };
    const response = await this.callSpot('cancelOrder', marginMode, request);
    return this.requireOrderId(this.parseOrder(response, market), 'cancelOrder');
  }

  /** Trigger orders are known by their contract and id, plain ones by the id alone. */
  private cancellationsOf(
    operation: 'cancelOrder' | 'cancelOrders',
    endpoint: string,
    ids: string[],
    market?: Market,
  ): (string | Dict)[] {
    // The endpoint is compared, not the trigger flag, so a trigger endpoint chosen through
    // `method` or the option gets the right body, too.
    if (endpoint !== contractEndpoints[operation][1]) return ids;
    this.checkRequiredArgument(operation, market, 'symbol');
    // For a market with the id BTC_USDT, ['7'] becomes [{ symbol: 'BTC_USDT', orderId: '7' }].
    return ids.map((orderId) => ({ symbol: market.id, orderId }));
  }

  private async cancelContractOrderById(id: string, market?: Market, params: Dict = {}): Promise<Order> {
    if (!id) throw new ArgumentsRequired(`${this.id} cancelOrder() requires an id argument for contracts`);
    const [endpoint] = this.handleContractEndpoint('cancelOrder', params);
    // The endpoint takes a list even for one order, hence the id in brackets.
    const response = await this[endpoint](this.cancellationsOf('cancelOrder', endpoint, [id], market));
    // The list of results is the evidence of the cancel; the `success` flag is consulted where
    // there is no such list.
    this.requireOrderProof(
      this.safeList(response, 'data') ?? this.safeBool(response, 'success'),
      'cancelOrder',
    );
    // For trigger orders, a success may come without the list of results.
    const [result = {}] = this.safeList(response, 'data', [{ orderId: id, errorMsg: 'success' }]);
    // A result without a message gives '' here, which is not 'success', so silence about the
    // outcome is treated as a refusal.
    const errorMsg = this.safeString(result, 'errorMsg', '');
    if (errorMsg !== 'success') {
      // The class to throw when the error code has no class of its own: InvalidOrder if the
      // refusal counts as 'rejected', else ExchangeNotAvailable.
      const Unnamed = this.statusOfRefusal(result) === 'rejected' ? InvalidOrder : ExchangeNotAvailable;
      this.throwMatchedException(
        `${this.id} cancelOrder() the order with id ${id} cannot be cancelled: ${errorMsg}`,
        { exact: this.safeString(result, 'errorCode') },
        Unnamed,
      );
    }
    // `info` follows the spread, so the caller sees the whole list of results, or the whole
    // answer, in place of the single entry.
    return { ...this.parseOrder(result, market), info: response.data ?? response };
  }

  override async cancelOrders(ids: string[], symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const query = this.contractOnly('cancelOrders', market, params, BadRequest);
    const [endpoint] = this.handleContractEndpoint('cancelOrders', query);
    const response = await this[endpoint](this.cancellationsOf('cancelOrders', endpoint, ids, market));
    // A refused entry does not throw as it does in cancelOrder: parseOrder turns it into a
    // rejected order, so the caller has to look at the status of each result.
    const results = this.parseOrders(this.safeList(response, 'data', []), market);
    // An empty list of results is accepted if the answer reports success.
    this.requireOrderProof(results.length > 0 || this.safeBool(response, 'success'), 'cancelOrders');
    return results;
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [isSpot, marginMode, query] = this.handleSpotAndParams('cancelAllOrders', market, params);
    if (!isSpot) {
      const [endpoint, rest] = this.handleContractEndpoint('cancelAllOrders', query);
      // The symbol is optional for contracts, so the request may go out without a market's id.
      const response = await this[endpoint]({ symbol: market?.id, ...rest });
      return this.parseOrders(this.safeList(response, 'data', []), market);
    }
    if (market === undefined) {
      throw new ArgumentsRequired(`${this.id} cancelAllOrders() requires a symbol argument on spot`);
    }
    // Has to run before callSpot, which takes the trigger flag out of the request: a call meant
    // for trigger orders would then cancel the plain ones.
    this.refuseCancelOfTriggers('cancelAllOrders', query);
    const request = { symbol: market.id, ...query };
    return this.parseOrders(await this.callSpot('cancelAllOrders', marginMode, request), market);
  }

  /** Reads an order, the refused entry of a batch, the result of a cancel, or a bare id. */
  override parseOrder(raw: any, market?: Market): Order {
    const clientOrderId = this.safeStringN(raw, clientOrderIds);
    // The presence of `executeCycle` marks a trigger order. It decides below which id counts,
    // which status table applies and whether the fill is kept.
    const isTrigger = this.safeString(raw, 'executeCycle') !== undefined;
    // Once a stop has triggered, its `orderId` is that of the order that it has placed.
    const idKeys = isTrigger ? ['id', 'orderId'] : ['orderId', 'id'];
    // A bare string is the id itself; in a record, the keys are tried in the order set above.
    const id = typeof raw === 'string' ? raw : this.safeStringN(raw, idKeys);
    const errorMsg = this.safeString(raw, 'errorMsg') || 'success';
    // An integer `code` marks a refusal whatever its number, and so does a message other than
    // 'success'. An empty message was turned into 'success' above and does not count as one.
    if (this.safeInteger(raw, 'code') !== undefined || errorMsg !== 'success') {
      return this.rejectedOrder(raw, market, id, clientOrderId);
    }
    const orderMarket = this.safeNamedMarket(this.safeString(raw, 'symbol'), market);
    const rawType = this.safeString(raw, 'type');
    const side = this.safeString(raw, 'side');
    // Spot tells a post-only order by its type, contracts by `orderType`.
    const isPostOnly = rawType === 'LIMIT_MAKER' || this.safeString(raw, 'orderType') === POST_ONLY;
    const state = this.safeString2(raw, 'status', 'state');
    // The same number differs by table: a 2 is 'canceled' for a trigger order and 'open' for a
    // plain one.
    const status = isTrigger ? this.translate(triggerOrderStatuses, state) : this.parseOrderStatus(state);
    const feeCurrency = this.safeString(raw, 'feeCurrency');
    // Where the interfaces name a value differently, the names are tried in turn, as with
    // `origQty`, `Qty` and `vol` for the amount. A contract side of 4 gives `reduceOnly` true,
    // while a spot side such as 'BUY' is not in that table and leaves it undefined. The fee is the
    // sum of both parts: '0.02' as taker and '0.01' as maker make '0.03'. `postOnly` is true or
    // undefined, not false.
    const order = this.safeOrder(
      {
        id,
        clientOrderId,
        timestamp: this.safeIntegerN(raw, ['time', 'createTime', 'transactTime']),
        lastUpdateTimestamp: this.safeInteger(raw, 'updateTime'),
        status,
        symbol: orderMarket.symbol,
        type: this.parseOrderType(rawType),
        timeInForce:
          this.parseOrderTimeInForce(this.safeString(raw, 'timeInForce')) ??
          this.getTifFromRawOrderType(rawType),
        postOnly: isPostOnly || undefined,
        reduceOnly: this.safeBool(reducesBySide, side ?? ''),
        side: this.parseOrderSide(side),
        price: this.safeString(raw, 'price'),
        triggerPrice: this.safeString2(raw, 'stopPrice', 'triggerPrice'),
        average: this.safeString(raw, 'dealAvgPrice'),
        amount: this.safeStringN(raw, ['origQty', 'Qty', 'vol']),
        cost: this.safeString(raw, 'cummulativeQuoteQty'),
        filled: this.safeString2(raw, 'executedQty', 'dealVol'),
        fee: feeCurrency && {
          currency: feeCurrency,
          cost: Precise.stringAdd(this.safeString(raw, 'takerFee'), this.safeString(raw, 'makerFee')),
        },
        info: raw,
      },
      orderMarket,
    );
    // A closed trigger order has fired, which says nothing about a fill: what trades is the order
    // that it placed, under another id.
    return isTrigger && status === 'closed' ? this.withoutFill(order) : order;
  }

  parseOrderType(type: Str): Str {
    return this.translate(orderTypes, type);
  }

  /**
   * Knows the numbers of plain orders. States of trigger orders must go through
   * triggerOrderStatuses instead, as parseOrder does.
   */
  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  /**
   * The name passes through unchanged. An undefined one stays undefined, which lets parseOrder
   * fall back on the order type.
   */
  parseOrderTimeInForce(timeInForce: Str): Str {
    return timeInForce;
  }

  /**
   * LIMIT_MAKER gives 'POST_ONLY' and MARKET gives 'IOC'. parseOrder asks for this when the order
   * states no time in force.
   */
  getTifFromRawOrderType(type: Str): Str {
    return this.translate(timesInForceOfTypes, type);
  }
}
