/*
 * Cancels orders and looks them up, one by one, in batches or by status, across spot, contract and
 * unified ("uta") accounts. The general methods settle the market type and whether the account is
 * unified, then hand over to a spot, contract or uta variant that builds the request. Params are
 * passed along a chain of handlers, each taking out the keys it understands, and what is left over
 * is sent to the exchange, so the order of these steps matters. Spot variants choose their
 * endpoint by the kind that spotOrderKind derives. Answers go mostly through the parsers inherited
 * from KucoinOrderRecords, while some cancellations only wrap the raw response in an order.
 */
import {
  ArgumentsRequired,
  BadRequest,
  CancelPending,
  InvalidOrder,
  NotSupported,
  type ErrorClass,
} from '../../base/errors.ts';
import type { Dict, Int, Market, Order, Str } from '../../base/records.ts';
import { sendCancels } from '../../protocols/records/manyCancels.ts';
import { isSpotType } from './core.ts';
import {
  cancelsByClientId,
  cancelsById,
  queriesByClientId,
  queriesById,
  spotOrderKind,
  type SpotOrderKind,
} from './orderEndpoints.ts';
import { KucoinOrderRecords } from './orderRecords.ts';

/**
 * Tells a caller's market type from a value meant for the exchange's own "type" filter in
 * fetchOrdersByStatus.
 */
const marketTypes = new Set<Str>(['spot', 'margin', 'swap', 'future', 'contract']);
/** How many orders of a unified account one request cancels. */
const CANCELLATION_BATCH = 100;
/** How often in a row the next one may name the same orders, which are still being cancelled. */
const MOST_REPEATED_BATCHES = 10;
const noIdToCancel = 'cancelOrder() requires an id argument or clientOrderId parameter';
/**
 * Words that are not keys here, such as 'active' and 'done' themselves, pass through the
 * safeString lookups below in lower case, so translating a state twice does no harm.
 */
const exchangeStates = { open: 'active', closed: 'done' };
/** By the words of both interfaces. */
const marginModesOfTrades = {
  MARGIN_TRADE: 'cross',
  CROSS: 'cross',
  MARGIN_ISOLATED_TRADE: 'isolated',
  ISOLATED: 'isolated',
};

/** Cancels and looks up orders. */
export class KucoinOrderQueries extends KucoinOrderRecords {
  /**
   * The market type is worked out before the account check, which takes it as an argument. Only
   * the classic branches go on without the type among their params.
   */
  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [type] = this.handleMarketTypeAndParams('cancelOrder', market, params);
    const [isUta, afterUta] = await this.handleUtaAndParams('cancelOrder', params, type);
    if (isUta) return this.cancelUtaOrder(id, symbol, afterUta);
    // Asked a second time only for the params: the first call's remainder was dropped, and this
    // one starts from afterUta, so both the uta and the type keys are gone from query.
    const [, query] = this.handleMarketTypeAndParams('cancelOrder', market, afterUta);
    return isSpotType(type)
      ? this.cancelSpotOrder(id, symbol, query)
      : this.cancelContractOrder(id, symbol, query);
  }

  /**
   * The endpoint depends on two things: the kind of order, and whether it is named by the caller's
   * id or the exchange's. An order placed with sync has to be cancelled with the sync option too,
   * since nothing in the id tells it.
   */
  override async cancelSpotOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [reference, afterReference] = this.orderReference(id, params, noIdToCancel);
    const [isSync, afterSync] = this.handleOptionAndParams(afterReference, 'cancelOrder', 'sync', false);
    // The margin mode is asked under the name of createOrder, so that a cancellation looks for the
    // order under the same settings as its placement.
    const [placement, query] = this.spotPlacement('createOrder', afterSync);
    const kind = spotOrderKind({ ...placement, isSync });
    const needsSymbol = kind === 'hf' || kind === 'sync' || kind === 'margin';
    if (needsSymbol && market === undefined) {
      throw new ArgumentsRequired(`${this.id} cancelOrder() requires a symbol parameter for hf orders`);
    }
    const endpoint = ('clientOid' in reference ? cancelsByClientId : cancelsById)[kind];
    // The other kinds get no symbol even if the caller gave one; it then serves only to parse the
    // answer. The assertion on market holds because of the check above.
    const request = { ...reference, symbol: needsSymbol ? market!.id : undefined };
    const { data } = await this[endpoint]({ ...request, ...query });
    return this.requireOrderId(this.parseOrder(data, market), 'cancelOrder');
  }

  /**
   * By the exchange's id no symbol is needed, and one that is given goes unused. By client id the
   * request must name the market. In both cases the returned order holds little more than the id
   * and the raw response.
   */
  override async cancelContractOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const [reference, query] = this.orderReference(id, params, noIdToCancel);
    if ('orderId' in reference) {
      const response = await this.futuresPrivateDeleteOrdersOrderId({ ...reference, ...query });
      return this.safeOrder({ id: this.safeString(response.data?.cancelledOrderIds, 0), info: response });
    }
    if (symbol === undefined) {
      throw new ArgumentsRequired(
        `${this.id} cancelOrder() requires a symbol argument when cancelling by clientOrderId`,
      );
    }
    const request = { symbol: this.marketId(symbol), ...reference, ...query };
    const response = await this.futuresPrivateDeleteOrdersClientOrderClientOid(request);
    return this.safeOrder({ clientOrderId: reference.clientOid, info: response });
  }

  async cancelUtaOrder(id: string, symbol?: Str, params: Dict = {}): Promise<Order> {
    await this.loadMarkets();
    if (symbol === undefined) {
      throw new ArgumentsRequired(`${this.id} cancelOrder() requires a symbol argument for uta endpoint`);
    }
    const market = this.market(symbol);
    const [reference, query] = this.orderReference(id, params, noIdToCancel);
    // The account terms are read under the name 'fetchOrder', as in fetchUtaOrder, so an order
    // that can be looked up is cancelled with the same account mode and margin mode.
    const request = {
      symbol: market.id,
      ...reference,
      ...this.utaTerms(market.contract, query, 'fetchOrder'),
    };
    const { data } = await this.utaPrivatePostAccountModeOrderCancel(request);
    return this.requireOrderId(this.parseOrder(data, market), 'cancelOrder');
  }

  /** What names an order: the caller's own id for it, else the exchange's. */
  protected orderReference(
    id: Str,
    params: Dict,
    refusal: string,
    RefusalClass: ErrorClass = ArgumentsRequired,
  ): [{ clientOid: string } | { orderId: string }, Dict] {
    // A client id wins over the id argument: with id '1' and clientOrderId 'a' the result is {
    // clientOid: 'a' }. An empty client id falls back to the id, and an empty id is refused as
    // well. Callers tell the two results apart by testing for the key 'clientOid'.
    const [clientOid, query] = this.handleParamString2(params, 'clientOid', 'clientOrderId');
    if (clientOid) return [{ clientOid }, query];
    if (id) return [{ orderId: id }, query];
    throw new RefusalClass(`${this.id} ${refusal}`);
  }

  /** How a spot order was placed, and the params without what tells it. */
  private spotPlacement(methodName: string, params: Dict) {
    const [isHf, afterHf] = this.handleHfAndParams(params);
    const [given, afterMode] = this.handleMarginModeAndParams(methodName, afterHf);
    const [isStop, { tradeType = '', ...query }] = this.handleTriggerAndParams(afterMode);
    // An explicit margin mode wins over the trade type. With tradeType 'MARGIN_ISOLATED_TRADE' and
    // no mode given, marginMode becomes 'isolated' and isMargin true; 'TRADE' is no key of the
    // table, so the order counts as not on margin. The tradeType is taken out of query either way,
    // so a caller that has to send it must derive it again with marginTradeType.
    const marginMode: Str = given ?? this.safeString(marginModesOfTrades, tradeType);
    return [{ isStop, isMargin: marginMode !== undefined, isHf, marginMode }, query] as const;
  }

  /**
   * Adds to the params in which account and trade type the unified endpoints find an order. The names are those of
   * the operations whose options are asked.
   */
  protected utaTerms(
    isContract: boolean,
    params: Dict,
    methodName: string,
    marginMethodName = methodName,
  ): Dict {
    const [accountMode, rest] = this.handleOptionAndParams(params, methodName, 'accountMode', 'unified');
    const [marginMode, query] = this.handleMarginModeAndParams(marginMethodName, rest);
    const tradeType = this.handleTradeType(isContract, marginMode, accountMode === 'unified', query);
    // What remains of the params is spread last, so a tradeType or accountMode still in there
    // replaces the derived one.
    return { accountMode, tradeType, ...query };
  }

  /**
   * Unlike cancelOrder, this refuses the type 'margin' unless the params or options say which
   * margin is meant, before anything is sent.
   */
  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [type] = this.handleMarketTypeAndParams('cancelOrder', market, params);
    const [isUta, afterUta] = await this.handleUtaAndParams('cancelAllOrders', params, type);
    // Reads the original params merely to learn whether margin is named; the stripped params are
    // dropped, and cancelAllSpotOrders works out the placement again for itself.
    const [{ isMargin }] = this.spotPlacement('cancelAllOrders', params);
    // Classic accounts do not know this word.
    const namesMargin = isMargin || (isUta && params.tradeType === 'MARGIN');
    if (type === 'margin' && !namesMargin) {
      throw new NotSupported(`${this.id} cancelAllOrders() of orders on margin requires a marginMode`);
    }
    if (isUta) return this.cancelAllUtaOrders(symbol, afterUta);
    const [, query] = this.handleMarketTypeAndParams('cancelOrder', market, afterUta);
    return isSpotType(type)
      ? this.cancelAllSpotOrders(symbol, query)
      : this.cancelAllContractOrders(symbol, query);
  }

  /**
   * Margin orders without a trigger need a symbol, and stop orders on isolated margin are refused.
   * For high-frequency orders the symbol picks the endpoint: one for a single market, another for
   * all of them. The result is a single order that carries only the raw response, not one entry
   * per cancelled order.
   */
  override async cancelAllSpotOrders(symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const [{ marginMode, ...placement }, query] = this.spotPlacement('cancelAllOrders', params);
    const kind = spotOrderKind(placement);
    if (kind === 'margin' && symbol === undefined) {
      throw new ArgumentsRequired(
        `${this.id} cancelAllOrders() requires a symbol argument for margin non-trigger orders`,
      );
    }
    if (kind === 'marginStop' && marginMode === 'isolated') {
      throw new BadRequest(`${this.id} cancelAllOrders does not support isolated margin for stop orders`);
    }
    const endpoint = {
      marginStop: 'privateDeleteHfMarginStopOrderCancel',
      stop: 'privateDeleteStopOrderCancel',
      margin: 'privateDeleteHfMarginOrders',
      hf: symbol === undefined ? 'privateDeleteHfOrdersCancelAll' : 'privateDeleteHfOrders',
      sync: 'privateDeleteHfOrders',
      plain: 'privateDeleteOrders',
    } as const;
    const response = await this[endpoint[kind]]({
      symbol: this.marketOrNull(symbol)?.id,
      tradeType: this.marginTradeType(marginMode),
      ...query,
    });
    return [this.safeOrder({ info: response })];
  }

  /**
   * Turns a margin mode back into the exchange's word by way of the options. Without a mode the
   * default counts: 'TRADE' when orders are listed by status, nothing when all are cancelled.
   */
  protected marginTradeType(marginMode: Str, defaultType?: string): Str {
    return marginMode === undefined ? defaultType : this.translate(this.options.marginModes, marginMode);
  }

  override async cancelAllContractOrders(symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const [isStop, query] = this.handleTriggerAndParams(params);
    const request = { symbol: this.marketOrNull(symbol)?.id, ...query };
    // For one market, the third version cancels the same at an eightieth of the weight.
    const { data } = isStop
      ? await this.futuresPrivateDeleteStopOrders(request)
      : await this.futuresPrivateDeleteOrders({ version: request.symbol && 'v3', ...request });
    return [this.safeOrder({ info: data })];
  }

  /**
   * Cancels batch after batch, since one request covers at most CANCELLATION_BATCH orders. With
   * 250 open orders that leave the book at once, the answers hold 100, 100 and 50 entries, and the
   * third, being short, ends the loop. Orders still being cancelled may be named again, so the
   * answers are gathered by id and such repeats are counted.
   */
  async cancelAllUtaOrders(symbol?: Str, params: Dict = {}): Promise<Order[]> {
    await this.loadMarkets();
    if (symbol === undefined) {
      throw new ArgumentsRequired(`${this.id} cancelAllOrders() requires a symbol argument for uta endpoint`);
    }
    const market = this.market(symbol);
    const [isTrigger, query] = this.handleTriggerAndParams(params);
    const request = {
      symbol: market.id,
      orderFilter: isTrigger ? 'ADVANCED' : 'NORMAL',
      ...this.utaTerms(market.contract, query, 'cancelAllOrders'),
    };
    const answers = new Map<unknown, Order>();
    let repeated = 0;
    // The count goes back to 0 whenever a batch brings a new id. If the first full batch is
    // followed by nothing but the same orders, the eleventh repeat raises the count to 11 and the
    // loop ends with CancelPending, after 12 requests.
    while (repeated <= MOST_REPEATED_BATCHES) {
      const known = answers.size;
      const response = await this.utaPrivatePostAccountModeOrderCancelAll(request);
      const orders = this.parseOrders(this.rowsOf(response), market);
      const cancelled = orders.filter(({ info }) => !this.isRefused(info));
      // Sets the status on the very objects that are stored in answers next. Refused entries keep
      // the status that parseOrder gave them.
      for (const order of cancelled) order.status = 'canceled';
      // A later answer for the same id replaces the earlier one, so each order is returned once.
      // An order without an id is its own key and is never merged with another.
      for (const order of orders) answers.set(order.id ?? order, order);
      // Where none could be cancelled, the same would come again.
      if (orders.length < CANCELLATION_BATCH || cancelled.length === 0) return [...answers.values()];
      repeated = answers.size > known ? 0 : repeated + 1;
    }
    throw new CancelPending(
      `${this.id} cancelAllOrders() gets the same orders again and again: some may still be open`,
    );
  }

  /** Classic accounts have batches for contracts alone. */
  override async cancelOrders(ids: string[], symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // Without a symbol the orders are taken to be contracts, as only their classic batch can do
    // without a market.
    const type = market?.type ?? 'contract';
    const [isUta, afterUta] = await this.handleUtaAndParams('cancelOrders', params, type);
    // Flattening allows a single client id in place of a list: 'a' and ['a'] both give ['a'].
    const clientIds: string[] = [this.safeValue2(afterUta, 'clientOrderIds', 'clientOids', [])].flat();
    const query = this.omit(afterUta, 'clientOrderIds', 'clientOids');
    if (market?.spot && !isUta) {
      // A client id left in here would be found by orderReference for every order named by its
      // exchange id, and each of those requests would then cancel the same order. Trigger params
      // stay, because cancelOrder needs them to find the endpoint.
      const others = this.omit(query, 'clientOrderId', 'clientOid', 'accountMode');
      return this.cancelEachOrder(ids, clientIds, market, others);
    }
    const [, rest] = this.handleTriggerAndParams(query);
    if (market === undefined && isUta) {
      throw new ArgumentsRequired(`${this.id} cancelOrders() requires a symbol argument for uta endpoint`);
    }
    // Every entry of a list of client ids names its market, whereas exchange ids go without one.
    if (market === undefined && clientIds.length > 0) {
      throw new ArgumentsRequired(
        `${this.id} cancelOrders() requires a symbol argument when cancelling by clientOrderIds`,
      );
    }
    const byClientId = clientIds.map((clientOid) => ({ symbol: market?.id, clientOid }));
    if (market !== undefined && isUta) {
      // Here both sorts of ids fit into one list, with the symbol in each entry. The account mode
      // is read from the options of cancelOrders, the margin mode from those of fetchOrder.
      const response = await this.utaPrivatePostAccountModeOrderCancelBatch({
        cancelOrderList: [...byClientId, ...ids.map((orderId) => ({ symbol: market.id, orderId }))],
        ...this.utaTerms(market.contract, rest, 'cancelOrders', 'fetchOrder'),
      });
      return this.parseOrders(this.rowsOf(response), market);
    }
    // A request takes one of the two lists.
    const lists = [
      byClientId.length > 0 && { clientOidsList: byClientId },
      ids.length > 0 && { orderIdsList: ids },
    ];
    // With ids ['1', '2'] and client id 'a', two requests run side by side, and their rows are
    // joined with those by client id first. With no ids at all nothing is sent and the result is
    // empty. If one request fails, the whole call fails, even though the other may have cancelled
    // its orders.
    const responses = await Promise.all(
      lists.filter(Boolean).map((list) => this.futuresPrivateDeleteOrdersMultiCancel({ ...list, ...rest })),
    );
    return this.parseOrders(
      responses.flatMap((response) => this.rowsOf(response)),
      market,
    );
  }

  /** One request for each. An order that can no longer be cancelled stays in the list, as "rejected". */
  private cancelEachOrder(
    ids: string[],
    clientIds: string[],
    market: Market,
    params: Dict,
  ): Promise<Order[]> {
    // Passing uta as false keeps cancelOrder on the classic route that cancelOrders has already
    // settled. The empty id does no harm, since orderReference takes the client id first.
    const cancel = (id?: string, clientOrderId?: string) =>
      this.cancelOrder(id ?? '', market.symbol, { ...params, clientOrderId, uta: false }).catch((error) => {
        // Only an InvalidOrder concerns the single order and becomes an entry; other errors are
        // thrown on to sendCancels.
        if (!(error instanceof InvalidOrder)) throw error;
        const info = { msg: error.message };
        return this.safeOrder({ info, id, clientOrderId, symbol: market.symbol, status: 'rejected' }, market);
      });
    return sendCancels([
      ...clientIds.map((clientId) => cancel(undefined, clientId)),
      ...ids.map((id) => cancel(id)),
    ]);
  }

  /**
   * The paginate option is read under this method's own name and then passed on explicitly, even
   * when false.
   */
  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const [paginates, query] = this.handleOptionAndParams(params, 'fetchOpenOrders', 'paginate', false);
    return this.fetchOrdersByStatus('active', symbol, since, limit, { ...query, paginate: paginates });
  }

  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const [paginates, query] = this.handleOptionAndParams(params, 'fetchClosedOrders', 'paginate', false);
    return this.fetchOrdersByStatus('done', symbol, since, limit, { ...query, paginate: paginates });
  }

  override async fetchOrdersByStatus(
    status: string,
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    // 'open' becomes 'active' and 'closed' becomes 'done'; another word is only put in lower case.
    const state = this.safeString(exchangeStates, status.toLowerCase(), status.toLowerCase());
    const [paginates, rest] = this.handleOptionAndParams(params, 'fetchOrdersByStatus', 'paginate', false);
    // How a history is read depends on it, too.
    const [isUta, afterUta] = await this.handleUtaAndParams('fetchOrdersByStatus', rest);
    if (paginates) {
      // The pages are asked for by an operation that knows the status.
      const method = state === 'active' ? 'fetchOpenOrders' : 'fetchClosedOrders';
      // The pages get rest instead of afterUta, because each of them runs through the whole path
      // again and must still find the caller's uta param.
      return this.fetchPaginatedCallDynamic(method, symbol, since, limit, rest, 100);
    }
    // The exchange has a filter "type" of its own, for the types of orders.
    const [named, query] = marketTypes.has(this.safeString(afterUta, 'type'))
      ? this.handleMarketTypeAndParams('fetchOrdersByStatus', undefined, afterUta)
      : [undefined, afterUta];
    // The market of the symbol counts first, then the type named in the params, and the default
    // only if both are missing.
    const type =
      this.marketOrNull(symbol)?.type ?? named ?? this.handleMarketTypeAndParams('fetchOrdersByStatus')[0];
    if (isUta) {
      // The type travels as marketType because the uta variant may get no symbol to read it from.
      return this.fetchUtaOrdersByStatus(state, symbol, since, limit, { ...query, marketType: type });
    }
    return isSpotType(type)
      ? this.fetchSpotOrdersByStatus(state, symbol, since, limit, query)
      : this.fetchContractOrdersByStatus(state, symbol, since, limit, query);
  }

  /**
   * Checks what the chosen endpoint can answer before it asks: ended stop orders are refused, and
   * high-frequency orders without a trigger need a symbol, on margin too.
   */
  async fetchSpotOrdersByStatus(
    status: string,
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<Order[]> {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const state = this.safeString(exchangeStates, status.toLowerCase(), status.toLowerCase());
    const isActive = state === 'active';
    const [{ marginMode, ...placement }, rest] = this.spotPlacement('fetchOrdersByStatus', params);
    this.refuseEndedStops(placement.isStop, isActive);
    const kind = spotOrderKind(placement);
    if (placement.isHf && !placement.isStop && market === undefined) {
      throw new ArgumentsRequired(
        `${this.id} fetchOrdersByStatus() requires a symbol parameter for hf orders`,
      );
    }
    // Nothing is asked for a state other than 'active' or 'done', as these two are all that the
    // high-frequency endpoints tell apart.
    if (kind === 'hf' && !isActive && state !== 'done') return [];
    const endpoint = {
      marginStop: 'privateGetHfMarginStopOrders',
      stop: 'privateGetStopOrder',
      margin: isActive ? 'privateGetHfMarginOrdersActive' : 'privateGetHfMarginOrdersDone',
      hf: isActive ? 'privateGetHfOrdersActive' : 'privateGetHfOrdersDone',
      sync: 'privateGetHfOrdersDone',
      plain: 'privateGetOrders',
    } as const;
    const request = { symbol: market?.id, tradeType: this.marginTradeType(marginMode, 'TRADE') };
    const [range, query] = this.handleUntilOption(
      'endAt',
      { startAt: since, ...this.spotPageSize(kind, isActive, limit) },
      rest,
    );
    // Margin requests carry no status; for those without a trigger the endpoint itself stands for
    // active or done. Active ones also go without time range and page size, so since and limit
    // reach them only through parseOrders.
    const filters = {
      ...(!placement.isMargin && { status: state }),
      ...(!(kind === 'margin' && isActive) && range),
    };
    const response = await this[endpoint[kind]]({ ...request, ...filters, ...query });
    return this.parseOrders(this.rowsOf(response), market, this.startOfCaller(params, since), limit);
  }

  private refuseEndedStops(isStop: boolean, isActive: boolean): void {
    if (!isStop || isActive) return;
    throw new BadRequest(`${this.id} fetchOrdersByStatus() can only fetch untriggered stop orders`);
  }

  /** High-frequency accounts get all of their open orders at once. */
  private spotPageSize(kind: SpotOrderKind, isActive: boolean, limit: Int): Dict {
    if (kind !== 'hf' && kind !== 'margin') return { pageSize: limit && Math.min(limit, 500) };
    return isActive ? {} : { limit: limit && Math.min(limit, 100) };
  }

  async fetchContractOrdersByStatus(
    status: string,
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<Order[]> {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const state = this.translate(exchangeStates, status);
    const [isStop, others] = this.handleTriggerAndParams(params);
    this.refuseEndedStops(isStop, state === 'active');
    // Stop orders have an endpoint of their own that is asked only for untriggered ones, so no
    // status goes with them.
    const [request, query] = this.handleUntilOption(
      'endAt',
      { symbol: market?.id, startAt: since, pageSize: limit, status: isStop ? undefined : state },
      others,
    );
    const response = isStop
      ? await this.futuresPrivateGetStopOrders({ ...request, ...query })
      : await this.futuresPrivateGetOrders({ ...request, ...query });
    return this.parseOrders(this.rowsOf(response), market, this.startOfCaller(params, since), limit);
  }

  async fetchUtaOrdersByStatus(
    status: string,
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<Order[]> {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [marketType, rest] = this.handleParamString(params, 'marketType');
    // Without a symbol the marketType from fetchOrdersByStatus decides: 'swap' may go on for all
    // markets, while 'spot' is refused below. A given symbol outweighs it.
    const isContract = !isSpotType(market?.type ?? marketType);
    if (!isContract && market === undefined) {
      throw new ArgumentsRequired(
        `${this.id} fetchOrdersByStatus() requires a symbol argument for spot and margin markets when using uta endpoint`,
      );
    }
    // The page size is capped at 200, so a limit of 500 asks for 200.
    const span = { startAt: since, pageSize: limit && Math.min(limit, 200) };
    const [range, others] = this.handleUntilOption('endAt', span, rest);
    const terms = this.utaTerms(isContract, others, 'fetchUtaOrdersByStatus', 'fetchOrdersByStatus');
    const request = { symbol: market?.id, ...range, ...terms };
    const state = this.safeString(exchangeStates, status.toLowerCase(), status.toLowerCase());
    // Every state but 'active' is read from the history.
    const response =
      state === 'active'
        ? await this.utaPrivateGetAccountModeOrderOpenList(request)
        : await this.utaPrivateGetAccountModeOrderHistory(request);
    return this.parseOrders(this.rowsOf(response), market, this.startOfCaller(params, since), limit);
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const [isUta, afterUta] = await this.handleUtaAndParams('fetchOrder', params);
    if (isUta) return this.fetchUtaOrder(id, symbol, afterUta);
    const [type, query] = this.handleMarketTypeAndParams('fetchOrder', this.marketOrNull(symbol), afterUta);
    return isSpotType(type)
      ? this.fetchSpotOrder(id, symbol, query)
      : this.fetchContractOrder(id, symbol, query);
  }

  /**
   * Which kinds need a symbol differs from cancelling: a stop order looked up by client id sends
   * one as well, if the caller gave it, but is not refused without it. A missing id raises
   * InvalidOrder here, not the usual ArgumentsRequired.
   */
  async fetchSpotOrder(id: string, symbol?: Str, params: Dict = {}): Promise<Order> {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [placement, rest] = this.spotPlacement('fetchOrder', params);
    const kind = spotOrderKind(placement);
    if ((kind === 'hf' || kind === 'margin') && market === undefined) {
      throw new ArgumentsRequired(
        `${this.id} fetchOrder() requires a symbol parameter for hf and margin orders`,
      );
    }
    const [reference, query] = this.orderReference(
      id,
      rest,
      'fetchOrder() requires an order id',
      InvalidOrder,
    );
    const isByClientId = 'clientOid' in reference;
    const needsSymbol = kind === 'hf' || kind === 'margin' || (kind === 'stop' && isByClientId);
    const endpoint = (isByClientId ? queriesByClientId : queriesById)[kind];
    const request = { ...reference, symbol: needsSymbol ? market?.id : undefined };
    return this.parseAnsweredOrder(await this[endpoint]({ ...request, ...query }), market);
  }

  /** Some endpoints answer with a list of the one order. */
  private parseAnsweredOrder(response: Dict, market?: Market): Order {
    // Wrapping and flattening treats both forms alike: an object comes out as it is, a list gives
    // its first entry, and an empty list gives undefined, which parseFoundOrder receives.
    return this.parseFoundOrder([response.data].flat()[0], market);
  }

  /**
   * The symbol is never sent; it only helps to parse the answer.
   */
  async fetchContractOrder(id: string, symbol?: Str, params: Dict = {}): Promise<Order> {
    await this.loadMarkets();
    const refusal = 'fetchOrder() requires an order id argument or clientOrderId in params';
    const [reference, query] = this.orderReference(id, params, refusal);
    const response =
      'clientOid' in reference
        ? await this.futuresPrivateGetOrdersByClientOid({ ...reference, ...query })
        : await this.futuresPrivateGetOrdersOrderId({ ...reference, ...query });
    return this.parseAnsweredOrder(response, this.marketOrNull(symbol));
  }

  async fetchUtaOrder(id: string, symbol?: Str, params: Dict = {}): Promise<Order> {
    await this.loadMarkets();
    if (symbol === undefined) {
      throw new ArgumentsRequired(`${this.id} fetchOrder() requires a symbol argument for uta orders`);
    }
    const market = this.market(symbol);
    const refusal = 'fetchOrder() requires an id argument or clientOrderId parameter';
    const [reference, rest] = this.orderReference(id, params, refusal);
    const request = {
      symbol: market.id,
      ...reference,
      ...this.utaTerms(market.contract, rest, 'fetchOrder'),
    };
    return this.parseAnsweredOrder(await this.utaPrivateGetAccountModeOrderDetail(request), market);
  }
}
