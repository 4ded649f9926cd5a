/*
 * Looks up single orders and lists of them, and turns raw orders into unified ones. The public
 * calls settle the market type first and then take a spot or a contract path; the latter splits
 * again into linear and inverse endpoints and by the kind of conditional order. The handlers on
 * the way take flags and ids out of the parameters and pass on the rest, so their order matters.
 * Lists of closed and canceled contract orders are the general history with a status filter laid
 * beneath the caller's parameters. The parser works out from the fields which interface a raw
 * order came from.
 */
import { ArgumentsRequired, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { ListRule } from '../../base/exchange/calls/pages.ts';
import type { Bool, Dict, Int, Market, Order, Str } from '../../base/records.ts';
import { allOrderStates, fillOfOrder, sideAndType, spotOrderStatuses } from '../../protocols/htx/spot.ts';
import { HtxMarketData } from './marketData.ts';

/** The exchange's names of other conditional orders than triggers, by flag; the first flag that is set counts. */
const linearConditions = {
  trailing: 'trailing_stop',
  stopLossTakeProfit: 'tpsl',
  stopLoss: 'sl',
  takeProfit: 'tp',
};
/**
 * The order of the keys differs from the linear table: with both flags set, linear markets take
 * trailing and inverse ones tpsl. A lone stopLoss or takeProfit matches nothing here.
 */
const inverseConditions = {
  stopLossTakeProfit: 'tpsl',
  trailing: 'track',
};

/**
 * Names of endpoint methods by contract type and kind of order, called on the exchange object.
 * Their spelling has to match the methods exactly, odd as it looks.
 */
const inverseHistories = {
  swap: {
    ordinary: 'contractPrivatePostSwapApiV3SwapHisorders',
    trigger: 'contractPrivatePostSwapApiV1SwapTriggerHisorders',
    tpsl: 'contractPrivatePostSwapApiV1SwapTpslHisorders',
    track: 'contractPrivatePostSwapApiV1SwapTrackHisorders',
  },
  future: {
    ordinary: 'contractPrivatePostApiV3ContractHisorders',
    trigger: 'contractPrivatePostApiV1ContractTriggerHisorders',
    tpsl: 'contractPrivatePostApiV1ContractTpslHisorders',
    track: 'contractPrivatePostApiV1ContractTrackHisorders',
  },
} as const;

/**
 * The keys are the same as those of the histories, so a condition that was worked out once picks
 * an endpoint from either table.
 */
const inverseOpenOrders = {
  swap: {
    ordinary: 'contractPrivatePostSwapApiV1SwapOpenorders',
    trigger: 'contractPrivatePostSwapApiV1SwapTriggerOpenorders',
    tpsl: 'contractPrivatePostSwapApiV1SwapTpslOpenorders',
    track: 'contractPrivatePostSwapApiV1SwapTrackOpenorders',
  },
  future: {
    ordinary: 'contractPrivatePostApiV1ContractOpenorders',
    trigger: 'contractPrivatePostApiV1ContractTriggerOpenorders',
    tpsl: 'contractPrivatePostApiV1ContractTpslOpenorders',
    track: 'contractPrivatePostApiV1ContractTrackOpenorders',
  },
} as const;

/** Inverse markets take an order at the market as one at the best twenty prices. */
export const marketOrderTypes = { immediate: 'optimal_20_ioc', waiting: 'optimal_20' };

/** Words of the spot and linear interfaces, numbers of the inverse one. */
const orderStatuses: { [state: string]: string } = {
  ...spotOrderStatuses,
  created: 'open',
  active: 'open',
  new: 'open',
  partially_filled: 'open',
  partially_canceled: 'canceled',
  '1': 'open',
  '2': 'open',
  '3': 'open',
  '4': 'open',
  '5': 'canceled',
  '6': 'closed',
  '7': 'canceled',
  '11': 'canceling',
};

/** Inverse conditional orders have numbers of their own; one that was submitted has become another order. */
const inverseConditionalStatuses: { [state: string]: string } = {
  ...orderStatuses,
  '4': 'closed',
  '5': 'canceled',
  '6': 'canceled',
  '8': 'canceled',
  '9': 'canceling',
  '10': 'canceled',
  '11': 'canceled',
};

/** The position that an order of this side closes, where a market has one for each side. */
const closedPositions: { [side: string]: string } = { buy: 'short', sell: 'long' };

/** A linear order also has the id of its record, which only serves to page through a list. */
const orderIds = ['algo_id', 'id', 'order_id_str', 'order-id', 'order_id'];
/**
 * Here order_id goes before id, the reverse of the list above: a linear order with id 7 and
 * order_id 42 is known as 42.
 */
const linearOrderIds = ['algo_id', 'order_id', 'id'];

/**
 * The keys of the swap table stand for the future table and for the open orders as well, so all of
 * them need the same kinds.
 */
type InverseCondition = keyof typeof inverseHistories.swap;

/** What histories are asked for: plain orders, and waiting ones of some or of any kind. */
type HistoryStates = { [direction in 'linear' | 'inverse']: { [condition: string]: string } };

/**
 * For inverse markets, waiting serves every conditional kind that has no entry of its own. The
 * numbers agree with the two status tables: 6 is a closed plain order, 4 a closed conditional one.
 */
const closedStates: HistoryStates = {
  linear: { ordinary: 'filled', waiting: 'effective' },
  inverse: { ordinary: '6', waiting: '4' },
};

/**
 * Inverse tpsl orders have an entry of their own because 11 means canceled for them as well.
 */
const canceledStates: HistoryStates = {
  linear: { ordinary: 'partially_canceled,canceled', waiting: 'canceled' },
  inverse: { ordinary: '5,7', waiting: '5,6', tpsl: '5,6,11' },
};

/** One order and lists of orders. */
export class HtxOrderQueries extends HtxMarketData {
  /** How private requests name a contract; inverse futures often go by their coin alone. */
  protected contractField(market: Market): Dict {
    // The settlement currency of an inverse future is its base coin, so this field names the coin
    // but no delivery date.
    return market.inverse && market.future ? { symbol: market.settleId } : { contract_code: market.id };
  }

  /** The kind of conditional orders that the caller's flags ask for, as the exchange calls it. */
  protected handleConditionAndParams(
    isLinear: boolean,
    params: Dict,
    ofInverse: Dict = inverseConditions,
  ): [condition: Str, params: Dict] {
    const conditions: Dict = isLinear ? linearConditions : ofInverse;
    // A trigger flag outranks all others, whatever else is set.
    const [isTrigger, others] = this.handleTriggerAndParams(params);
    // The search follows the order of the table, not that in which the caller wrote the flags.
    const flag = Object.keys(conditions).find((name) => others[name]);
    const condition = isTrigger ? 'trigger' : flag && conditions[flag];
    // The linear names include the inverse ones, so this one list clears the flags for both kinds.
    // A flag that matched nothing is removed too and never reaches the exchange.
    return [condition, this.omit(others, Object.keys(linearConditions))];
  }

  /** Past conditional orders of inverse contracts know no times, and are read by the number of the page. */
  override historyRuleOf(method: string, symbol: Str, params: Dict): ListRule {
    // Markets that are not loaded and unknown symbols count as not inverse, which leaves the
    // general rule in force.
    const isOfInverse = method.endsWith('Orders') && this.markets?.[symbol!]?.inverse;
    // False selects the inverse names; the result only counts when the market is inverse.
    const [condition] = this.handleConditionAndParams(false, params);
    if (!isOfInverse || condition === undefined) return super.historyRuleOf(method, symbol, params);
    return { page: 50, turns: { page: 'page_index' }, using: { page_size: 50 } };
  }

  /** The caller's own id of a contract order, and the parameters without its three names. */
  protected handleClientOrderIdAndParams(params: Dict): [clientOrderId: Str, params: Dict] {
    // The first name with a value wins. All of them are removed because each endpoint wants the id
    // under one particular name, which the caller of this method sets.
    const names = ['client_order_id', 'clientOrderId', 'algo_client_order_id'];
    return [this.safeStringN(params, names), this.omit(params, names)];
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    // The symbol may be missing for spot, where the id alone finds the order; contracts insist on
    // it further down.
    const market = this.marketOrNull(symbol);
    const [type, query] = this.handleMarketTypeAndParams('fetchOrder', market, params);
    const response =
      type === 'spot'
        ? await this.askForSpotOrder(id, query)
        : await this.askForContractOrder(id, market, type, query);
    const { data } = response;
    // Some answers hold a list and others a single order. An empty list gives undefined, which
    // parseFoundOrder has to deal with.
    const raw = Array.isArray(data) ? data[0] : data;
    return this.parseFoundOrder(raw, market);
  }

  private askForSpotOrder(id: string, params: Dict): Promise<Dict> {
    // When a client order id is given, the id argument is left out of the request altogether.
    return params.clientOrderId === undefined
      ? this.spotPrivateGetV1OrderOrdersOrderId({ 'order-id': id, ...params })
      : this.spotPrivateGetV1OrderOrdersGetClientOrder(params);
  }

  private askForContractOrder(
    id: string,
    market: Market | undefined,
    type: string,
    params: Dict,
  ): Promise<Dict> {
    this.checkRequiredArgument('fetchOrder', market, 'symbol');
    // The flags come off first, then the client ids, so that neither is sent along with the rest.
    const [condition, afterCondition] = this.handleConditionAndParams(Boolean(market.linear), params);
    const [clientOrderId, rest] = this.handleClientOrderIdAndParams(afterCondition);
    // Exactly one of the two ids is set. With the client id "a1", order_id is undefined and
    // client_order_id is "a1"; a conditional order uses the algo names for the same pair.
    const ids = condition
      ? { algo_id: clientOrderId === undefined ? id : undefined, algo_client_order_id: clientOrderId }
      : { order_id: clientOrderId === undefined ? id : undefined, client_order_id: clientOrderId };
    if (market.linear && condition) {
      return this.contractPrivateGetV5AlgoOrder({ ...ids, type: condition, ...rest });
    }
    if (market.linear) {
      // Plain linear orders are looked up by margin mode, cross unless told otherwise; the
      // conditional look-up above sends none of its own.
      const [marginMode, query] = this.handleMarginModeAndParams('fetchOrder', rest, 'cross');
      const request = { ...ids, contract_code: market.id, margin_mode: marginMode };
      return this.contractPrivateGetV5TradeOrder({ ...request, ...query });
    }
    // The look-up knows the plain orders alone, and would tell a stop that waits as gone.
    if (condition) {
      throw new NotSupported(
        `${this.id} fetchOrder() cannot look up an order that waits in inverse markets: fetchOpenOrders() and fetchOrders() list them with the same parameter`,
      );
    }
    const request = { ...ids, ...this.contractField(market), ...rest };
    if (type === 'future') return this.contractPrivatePostApiV1ContractOrderInfo(request);
    if (type === 'swap') return this.contractPrivatePostSwapApiV1SwapOrderInfo(request);
    throw new NotSupported(`${this.id} fetchOrder() does not support ${type} markets`);
  }

  async fetchSpotOrdersByStates(
    states: string,
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<Order[]> {
    const method = this.safeString(this.options, 'fetchOrdersByStatesMethod');
    const isOfMarket = method === 'spot_private_get_v1_order_orders';
    // This is checked before the markets load, so a call that cannot work costs no request.
    if (isOfMarket && symbol === undefined) {
      throw new ArgumentsRequired(`${this.id} fetchOrders() requires a symbol argument`);
    }
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // The window is counted in days, here two from since. The end may come from the caller, which
    // is why the parameters are handed back changed.
    const [end, query] = this.handleEndOfWindow(since, 2, params);
    const request = { states, symbol: market?.id, size: limit, 'start-time': since, 'end-time': end };
    // The first endpoint lists the orders of one market; the history also answers without a
    // symbol.
    const response = isOfMarket
      ? await this.spotPrivateGetV1OrderOrders({ ...request, ...query })
      : await this.spotPrivateGetV1OrderHistory({ ...request, ...query });
    return this.parseOrders(this.safeList(response, 'data', []), market, since, limit);
  }

  async fetchSpotOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Order[]> {
    return this.fetchSpotOrdersByStates(allOrderStates, symbol, since, limit, params);
  }

  async fetchClosedSpotOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Order[]> {
    return this.fetchSpotOrdersByStates('filled', symbol, since, limit, params);
  }

  async fetchContractOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Order[]> {
    const market = await this.requiredMarket('fetchContractOrders', symbol);
    const [condition, afterCondition] = this.handleConditionAndParams(Boolean(market.linear), params);
    // Conditional orders are not chosen by times.
    const days = market.linear || condition ? Infinity : 2;
    const [end, query] = this.handleEndOfWindow(since, days, afterCondition);
    const range = { start_time: since, end_time: end };
    // An undefined condition turns into "ordinary" through the default of askForInverseHistory.
    // The limit is not passed to the inverse request; it is applied when the orders are parsed.
    const response = market.linear
      ? await this.askForLinearHistory(market, condition, limit, range, query)
      : await this.askForInverseHistory(market, condition as InverseCondition, { ...range, ...query });
    // Where the parameters turn pages, the page is handed on whole, since cutting it to the limit
    // would drop orders that no other page brings.
    const count = this.turnsPages(query) ? undefined : limit;
    return this.parseOrders(this.listIn(response, 'orders'), market, since, count);
  }

  private askForLinearHistory(
    market: Market,
    condition: Str,
    limit: Int,
    range: Dict,
    params: Dict,
  ): Promise<Dict> {
    const [marginMode, query] = this.handleMarginModeAndParams('fetchContractOrders', params, 'cross');
    const request = { ...range, limit, margin_mode: marginMode, contract_code: market.id };
    // The query is spread last, which lets the filter from contractStates and the caller's own
    // fields through.
    return condition
      ? this.contractPrivateGetV5AlgoOrderHistory({ ...request, type: condition, ...query })
      : this.contractPrivateGetV5TradeOrderHistory({ ...request, ...query });
  }

  private askForInverseHistory(
    market: Market,
    condition: InverseCondition = 'ordinary',
    params: Dict = {},
  ): Promise<Dict> {
    // These are defaults that the parameters can replace. For closed plain orders the status '0'
    // gives way to '6'.
    const request = {
      contract: market.id,
      type: 1,
      trade_type: 0,
      status: '0',
      ...(market.future && { symbol: market.settleId }),
      // Conditional orders are found by other fields.
      ...(condition !== 'ordinary' && { contract_code: market.id, create_date: 90 }),
    };
    // Whatever is not a dated contract is read as a swap.
    const endpoints = inverseHistories[market.future ? 'future' : 'swap'];
    return this[endpoints[condition]]({ ...request, ...params });
  }

  async fetchClosedContractOrders(
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<Order[]> {
    this.checkRequiredArgument('fetchClosedContractOrders', symbol, 'symbol');
    // The markets must be there before contractStates runs, as it looks up the symbol to tell
    // linear from inverse.
    await this.loadMarkets();
    // The flags are only read here and stay in the parameters, because fetchContractOrders needs
    // them again to choose the endpoint.
    const states = this.contractStates(symbol, params, closedStates);
    // The caller's own state or status comes last and beats the filter.
    return this.fetchContractOrders(symbol, since, limit, { ...states, ...params });
  }

  private contractStates(symbol: string, params: Dict, { linear, inverse }: HistoryStates): Dict {
    const isLinear = Boolean(this.market(symbol).linear);
    const [condition = 'ordinary'] = this.handleConditionAndParams(isLinear, params);
    // For canceled orders this gives '5,7' for plain ones, '5,6,11' for tpsl, and '5,6' for
    // trigger and track, which fall back on waiting.
    if (!isLinear) return { status: inverse[condition] ?? inverse.waiting };
    // The name of the field changes with the endpoint: state for plain orders, states for
    // conditional ones.
    return condition === 'ordinary' ? { state: linear.ordinary } : { states: linear.waiting };
  }

  override async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [type, query] = this.handleMarketTypeAndParams('fetchOrders', market, params);
    // Any type other than the two kinds of contract is treated as spot.
    if (type !== 'swap' && type !== 'future') return this.fetchSpotOrders(symbol, since, limit, query);
    if (symbol === undefined) {
      throw new ArgumentsRequired(`${this.id} fetchOrders() requires a symbol argument for ${type} orders`);
    }
    return this.fetchContractOrders(symbol, since, limit, query);
  }

  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // The flag is taken out of the parameters before the pager gets them, as the pager is handed
    // the name of this same method to call for each page.
    const [paginates, afterPaginate] = this.handleOptionAndParams(params, 'fetchClosedOrders', 'paginate');
    if (paginates) {
      return this.fetchPaginatedCallDynamic('fetchClosedOrders', symbol, since, limit, afterPaginate, 100);
    }
    const market = this.marketOrNull(symbol);
    const [type, query] = this.handleMarketTypeAndParams('fetchClosedOrders', market, afterPaginate);
    return type === 'spot'
      ? this.fetchClosedSpotOrders(symbol, since, limit, query)
      : this.fetchClosedContractOrders(symbol, since, limit, query);
  }

  override async fetchCanceledOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const [paginates, afterPaginate] = this.handleOptionAndParams(params, 'fetchCanceledOrders', 'paginate');
    if (paginates) {
      return this.fetchPaginatedCallDynamic('fetchCanceledOrders', symbol, since, limit, afterPaginate, 100);
    }
    const market = this.marketOrNull(symbol);
    const [type, query] = this.handleMarketTypeAndParams('fetchCanceledOrders', market, afterPaginate);
    if (type === 'spot') {
      // Spot writes its states with a hyphen where the linear interface has an underscore, so this
      // text cannot be shared with canceledStates.
      return this.fetchSpotOrdersByStates('partial-canceled,canceled', symbol, since, limit, query);
    }
    if (symbol === undefined) {
      throw new ArgumentsRequired(
        `${this.id} fetchCanceledOrders() requires a symbol argument for ${type} orders`,
      );
    }
    // The states are worked out while the condition flags are still in the query, and both are
    // then passed on together.
    const states = this.contractStates(symbol, query, canceledStates);
    return this.fetchContractOrders(symbol, since, limit, { ...states, ...query });
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [type, afterType] = this.handleMarketTypeAndParams('fetchOpenOrders', market, params);
    // The sub type is taken from the market if there is one, and is linear by default. Only
    // contracts use it, but it is removed from the query for spot too.
    const [subType, query] = this.handleSubTypeAndParams('fetchOpenOrders', market, afterType, 'linear');
    const isTurned = this.turnsPages(query);
    // Older orders are cut off only after all pages are read.
    const wanted = since === undefined || isTurned ? limit : undefined;
    // With since and a limit of 10, wanted is undefined and the pages are read to the end.
    // Stopping at 10 could leave only orders from before since, and the filter would then return
    // too few.
    const rawOrders =
      type === 'spot'
        ? await this.readOpenSpotOrders(market, wanted, query)
        : await this.readOpenContractOrders(market, type, subType === 'linear', wanted, query);
    // Here since and the limit are applied to what was read. A caller that turns the pages itself
    // gets its page uncut.
    return this.parseOrders(rawOrders, market, since, isTurned ? undefined : limit);
  }

  /** Orders on margin rest in accounts of their own; that of isolated margin belongs to a market. */
  private async readOpenSpotOrders(market: Market | undefined, limit: Int, params: Dict): Promise<Dict[]> {
    // There is no default mode, so without one the search goes to the plain spot account.
    const [marginMode, query] = this.handleMarginModeAndParams('fetchOpenOrders', params);
    // A limit of 30 asks for a page of 30; one of 1200, or none, asks for pages of 500.
    const pageSize = Math.min(limit ?? 500, 500);
    // The account is found once, before the first page, so all pages come from the same one. An
    // account-id from the caller was already honored in that search and is therefore left out of
    // the rest.
    const request = {
      symbol: market?.id,
      'account-id': await this.fetchAccountIdByType('spot', marginMode, market?.symbol, query),
      size: pageSize,
      ...this.omit(query, 'account-id'),
    };
    // The first call has no last record, and spreading an undefined position adds nothing. Later
    // calls go on from the last record of the page before.
    return this.followPages({ pageSize, limit }, async (_, last) => {
      const position = last && { from: this.recordId(last), direct: 'next' };
      const response = await this.spotPrivateGetV1OrderOpenOrders({ ...request, ...position });
      return this.safeList(response, 'data', []);
    });
  }

  private async readOpenContractOrders(
    market: Market | undefined,
    type: string,
    isLinear: boolean,
    limit: Int,
    params: Dict,
  ): Promise<Dict[]> {
    const [condition, query] = this.handleConditionAndParams(isLinear, params);
    const pageSize = Math.min(limit ?? 50, 50);
    const contract = { contract_code: market?.id };
    // Linear lists go on from a record, not from a page number, so the first argument is unused.
    // The position is spread last, otherwise a from in the query would hold every request at the
    // same place.
    const fetchLinearPage = (_: number, last?: Dict) => {
      const position = last && { from: this.recordId(last), direct: 'next' };
      const request = { ...contract, limit: pageSize, ...query, ...position };
      return condition
        ? this.contractPrivateGetV5AlgoOrderOpens({ type: condition, ...request })
        : this.contractPrivateGetV5TradeOrderOpens(request);
    };
    // Inverse lists are read by page number and ignore the last record.
    const fetchInversePage = (number: number) => {
      const endpoints = inverseOpenOrders[type === 'future' ? 'future' : 'swap'];
      const symbol = type === 'future' ? (market?.settleId ?? 'usdt') : undefined;
      const request = { ...contract, symbol, page_size: pageSize, page_index: number, ...query };
      // Without a condition the plain orders are asked for.
      return this[endpoints[(condition ?? 'ordinary') as InverseCondition]](request);
    };
    // Both functions accept the same two arguments, so the loop below need not know how a page is
    // found.
    const fetchPage = isLinear ? fetchLinearPage : fetchInversePage;
    return this.followPages({ pageSize, limit }, async (number, last) =>
      this.listIn(await fetchPage(number, last), 'orders'),
    );
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  override parseOrder(raw: Dict, market?: Market): Order {
    // Only contracts carry a contract_code; its absence marks a spot order throughout this method.
    const contractId = this.safeString(raw, 'contract_code');
    const orderMarket = this.safeMarket(contractId ?? this.safeString(raw, 'symbol'), market);
    const isLinear = contractId !== undefined && orderMarket.linear === true;
    const { side, type } = isLinear ? this.termsOfLinearOrder(raw) : this.termsOfOrder(raw);
    // A market buy on spot names what it may spend in the place of the amount.
    const isByCost = !isLinear && type === 'market' && side === 'buy' && contractId === undefined;
    // A trigger price or a callback rate is what gives an inverse conditional order away. The
    // choice of status table and the treatment of fills below hang on it.
    const isInverseConditional =
      contractId !== undefined &&
      !isLinear &&
      this.safeString2(raw, 'trigger_price', 'callback_rate') !== undefined;
    const state = this.safeString2(raw, 'state', 'status');
    // The same number has two meanings: state 4 is open for a plain inverse order and closed for a
    // conditional one.
    const status = isInverseConditional
      ? this.translate(inverseConditionalStatuses, state)
      : this.parseOrderStatus(state);
    const { filled, cost, feeCost } = fillOfOrder(raw);
    // Fields of all interfaces are tried side by side, as each raw order fills only some of them.
    // A conditional inverse order without a traded volume gets a fill of 0, since it does not
    // trade itself. For an entry that a batch refused, the status comes from the refusal and not
    // from its state.
    const order = this.safeOrder(
      {
        info: raw,
        id: this.safeStringN(raw, orderMarket.linear ? linearOrderIds : orderIds),
        clientOrderId: this.safeStringN(raw, ['client_order_id', 'client-order-id', 'algo_client_order_id']),
        timestamp: this.safeIntegerN(raw, ['created_at', 'created-at', 'create_date', 'created_time']),
        symbol: orderMarket.symbol,
        type,
        timeInForce: this.safeStringUpper(raw, 'time_in_force'),
        side,
        price: this.safeString2(raw, 'price', 'order_price'),
        triggerPrice: this.safeString2(raw, 'stop-price', 'trigger_price'),
        stopLossPrice: this.safeString2(raw, 'sl_trigger_price', 'sl_order_price'),
        takeProfitPrice: this.safeString2(raw, 'tp_trigger_price', 'tp_order_price'),
        average: this.safeString(raw, 'trade_avg_price'),
        cost: cost ?? this.turnoverOf(raw, orderMarket),
        amount: isByCost ? undefined : this.safeString2(raw, 'volume', 'amount'),
        filled: filled ?? this.safeString(raw, 'trade_volume', isInverseConditional ? '0' : undefined),
        postOnly: this.postOnlyOf(raw),
        reduceOnly: this.reduceOnlyOf(raw),
        status: this.refusalCodeOf(raw) ? this.statusOfRefusal(raw) : status,
        fee: this.feeOfOrder(raw, feeCost, side, orderMarket),
        trades: this.safeList(raw, 'trades'),
      },
      orderMarket,
    );
    // Closed means submitted for these orders, not traded. What safeOrder derives from a closed
    // status must not stand as a fill, because the trades belong to the order that followed.
    return isInverseConditional && status === 'closed' ? this.withoutFill(order) : order;
  }

  /** Post-only is a type here. */
  protected postOnlyOf({ type, order_price_type }: Dict): Bool {
    // "buy-limit-maker" and "post_only" give true. The price type counts only where type is
    // missing, and a type that does not match gives undefined, not false.
    return /-limit-maker$|^post_only$/.test(type ?? order_price_type) || undefined;
  }

  /** With one position for each side the flag is of no use: the order says which of them it closes. */
  protected reduceOnlyOf(raw: Dict): Bool {
    const { offset, side, position_side } = raw;
    // A sell on the long side or a buy on the short side closes a position, whatever the flag
    // says. A buy on the long side opens one and goes on to the flag.
    if (offset === 'close' || (position_side && closedPositions[side] === position_side)) return true;
    const flag = this.safeText(raw, 'reduce_only');
    // The flag comes as a number, a word or a boolean, so it is compared as text: 0 and false are
    // false, 1 and true are true, and no flag stays undefined.
    return flag === undefined ? undefined : flag !== '0' && flag !== 'false';
  }

  /** The code for which an entry of a batch was refused; linear markets have one for those that were accepted too. */
  protected refusalCodeOf(raw: Dict): Str {
    const code = this.safeStringN(raw, ['err_code', 'err-code', 'code']);
    return code === '200' ? undefined : code;
  }

  private termsOfLinearOrder(raw: Dict): { side: Str; type: Str } {
    const type = this.safeString(raw, 'type');
    // For these types the field names the kind of condition, not how the order trades. With type
    // "tpsl" and tp_type "market" the result is "market"; with type "limit" the field is taken as
    // it is.
    const isStop = type === undefined || ['tp', 'sl', 'tpsl'].includes(type);
    const ownType = isStop ? this.safeString2(raw, 'tp_type', 'sl_type') : type;
    // A type of '0' is no order type and becomes undefined.
    return { side: this.safeString2(raw, 'direction', 'side'), type: ownType === '0' ? undefined : ownType };
  }

  private termsOfOrder(raw: Dict): { side: Str; type: Str } {
    const { side, type } = sideAndType(raw);
    // A hyphen, as in "buy-limit", shows a spot type that holds side and type together. Otherwise
    // the price type of a contract comes first, and the plain type only where there is none.
    const isCombined = this.safeString(raw, 'type', '').includes('-');
    return { side, type: isCombined ? type : (this.inverseTypeOf(raw) ?? type) };
  }

  protected inverseTypeOf(raw: Dict): Str {
    const type = this.safeString(raw, 'order_price_type');
    // "optimal_20_ioc" and "optimal_20" read as market, the reverse of what is sent for orders at
    // the market. A missing type stays undefined, so that the caller can fall back.
    return Object.values(marketOrderTypes).includes(type!) ? 'market' : type;
  }

  private feeOfOrder(raw: Dict, ofSpot: Str, side: Str, market: Market): Dict | undefined {
    // As in trades of contracts, what was paid stands below zero.
    const ofContract = Precise.stringAbs(this.safeString(raw, 'fee'));
    // A contract fee of "-0.5" becomes "0.5" and goes before the one of spot. A fee of zero counts
    // as none, and the order then has no fee at all.
    const cost = this.omitZero(ofContract ?? ofSpot);
    if (cost === undefined) return undefined;
    const currencyId = this.safeString2(raw, 'fee_asset', 'fee_currency');
    // Without a named currency the fee is taken from what the order brought in: on BTC/USDT a sell
    // pays in USDT and a buy in BTC.
    const received = side === 'sell' ? market.quote : market.base;
    return { cost, currency: currencyId ? this.safeCurrencyCode(currencyId) : received };
  }
}
