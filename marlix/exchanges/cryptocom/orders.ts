/*
 * Builds the exchange's order requests from the caller's arguments, sends them and parses the
 * answers into orders. For new orders orderTerms makes the common part, and triggerTerms within it
 * decides whether the order waits for a price; the resulting type then selects between the plain
 * and the advanced endpoints in askForOrders. Calls on existing orders cannot see that type, so
 * there the caller's parameters say whether waiting orders are meant. Keys that orderTerms has
 * used are removed, and the rest goes through refuseUnreadParameters before it joins the request.
 */
import { ArgumentsRequired, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Bool,
  CancellationRequest,
  Dict,
  Int,
  Market,
  Num,
  Order,
  OrderRequest,
  OrderSide,
  OrderType,
  Str,
} from '../../base/records.ts';
import { CryptocomMarketData } from './marketData.ts';

/**
 * Three of the exchange's states count as open, so the difference between them survives only in
 * the info of the order.
 */
const orderStatuses = {
  NEW: 'open',
  PENDING: 'open',
  ACTIVE: 'open',
  CANCELED: 'canceled',
  FILLED: 'closed',
  REJECTED: 'rejected',
  EXPIRED: 'expired',
};

const timesInForce = { GOOD_TILL_CANCEL: 'GTC', IMMEDIATE_OR_CANCEL: 'IOC', FILL_OR_KILL: 'FOK' };
/**
 * The reverse of the table above; an entry added to one is needed in the other too, or an order
 * would not read back as it was placed.
 */
const timeInForceIds = { GTC: 'GOOD_TILL_CANCEL', IOC: 'IMMEDIATE_OR_CANCEL', FOK: 'FILL_OR_KILL' };

/**
 * Translates the caller's triggerPriceType into what goes along with ref_price.
 */
const referencePrices = { last: 'LAST_PRICE', mark: 'MARK_PRICE', index: 'INDEX_PRICE' };

/** What the exchange calls orders that wait for a price: with a limit, and at the market. */
const waitingTypes = {
  stopLoss: ['STOP_LIMIT', 'STOP_LOSS'],
  takeProfit: ['TAKE_PROFIT_LIMIT', 'TAKE_PROFIT'],
};
type Purpose = keyof typeof waitingTypes;
/**
 * Object.keys is typed as plain strings, so the cast is needed to use the names as keys of
 * waitingTypes.
 */
const purposes = Object.keys(waitingTypes) as Purpose[];

/**
 * These two may be combined with a trigger and are then replaced by a waiting type. See
 * triggerTerms.
 */
const plainTypes = ['LIMIT', 'MARKET'];
/**
 * Orders of these types need a price; for the others the price is left undefined.
 */
const limitTypes = ['LIMIT', 'STOP_LIMIT', 'TAKE_PROFIT_LIMIT'];
/**
 * Expects a built request with the exchange's capitals, not the caller's arguments. A waiting
 * purchase at the market has the type STOP_LOSS or TAKE_PROFIT and so does not count.
 */
const isMarketBuy = ({ type, side }: Dict) => type === 'MARKET' && side === 'BUY';

/** What `spot_margin` says, by the type of market; it is not sent for contracts. */
const accounts = { spot: 'SPOT', margin: 'MARGIN' };

/**
 * Parameters that orderTerms and its helpers have read. A key that is read there but missing here
 * would remain among the rest and be treated as unread, or be sent a second time under the
 * caller's name.
 */
const consumedKeys = [
  'postOnly',
  'clientOrderId',
  'timeInForce',
  'time_in_force',
  'exec_inst',
  'ref_price',
  'stopPrice',
  'triggerPrice',
  'triggerDirection',
  'triggerPriceType',
  'stopLossPrice',
  'takeProfitPrice',
];

/**
 * The endings of endpoint names that exist both plain and with 'Advanced' before them.
 * askForOrders puts the method name together from them, so a call without such a twin does not
 * belong here; amending, for one, is called directly.
 */
type OrderCall =
  | 'CreateOrder'
  | 'CreateOrderList'
  | 'CancelOrder'
  | 'CancelOrderList'
  | 'CancelAllOrders'
  | 'GetOrderDetail'
  | 'GetOpenOrders'
  | 'GetOrderHistory';

/** Places, changes, cancels and lists orders; lists the account's own trades. */
export class CryptocomOrders extends CryptocomMarketData {
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const request = this.createOrderRequest(symbol, type, side, amount, price, params);
    // The built request is asked and not the caller's type, because a 'limit' order with a trigger
    // has turned into STOP_LIMIT or TAKE_PROFIT_LIMIT by now.
    const { result } = await this.askForOrders('CreateOrder', this.hasWaitingType(request), request);
    return this.requireOrderId(this.parseOrder(result, this.market(symbol)));
  }

  /** Waiting orders have endpoints of their own, with the same fields. */
  private askForOrders(name: OrderCall, isWaiting: Bool, request: Dict): Promise<Dict> {
    const group = isWaiting ? 'Advanced' : '';
    // 'CancelOrder' becomes v1PrivatePostPrivateAdvancedCancelOrder for a waiting order and
    // v1PrivatePostPrivateCancelOrder otherwise. The const assertion keeps the name a literal
    // type, so that it can be checked against the methods of the class.
    return this[`v1PrivatePostPrivate${group}${name}` as const](request);
  }

  protected hasWaitingType(request: Dict): boolean {
    // Looks at the exchange's type, so it works on finished requests and on the terms from
    // orderTerms alike.
    return Object.values(waitingTypes).flat().includes(request.type);
  }

  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const market = this.market(symbol);
    // The parameters get shorter with each of these three steps, and each must work on what the
    // one before has left. Otherwise keys already dealt with would end up in the request.
    const [marginMode, ofMarket] = this.customHandleMarginModeAndParams('createOrder', params, market);
    const [marketType, query] = this.handleMarketTypeAndParams('createOrder', market, ofMarket);
    const [terms, rest] = this.orderTerms(market, type, side, price, query);
    // Margin can be asked for in three ways: by a margin mode, by the market type, or by the
    // exchange's own spot_margin field.
    const isOnMargin = marginMode !== undefined || marketType === 'margin' || rest.spot_margin === 'MARGIN';
    if (this.hasWaitingType(terms)) {
      if (isOnMargin || rest.notional) {
        throw new NotSupported(
          `${this.id} createOrder() does not support waiting orders on margin or with a notional`,
        );
      }
      const others = this.refuseUnreadParameters('createOrder', rest);
      return { ...terms, quantity: this.amountToPrecision(symbol, amount), ...others };
    }
    // Types such as 'swap' have no entry in the table, so the field stays undefined for them
    // unless margin was asked for.
    const spot_margin = this.safeString(accounts, isOnMargin ? 'margin' : marketType);
    // A cost replaces the amount only for a spot purchase at the market. With a cost of 25 the
    // request has a notional made from 25 and no quantity, and the amount is not read. For other
    // orders the cost stays in the rest and is handed on as unread.
    const cost = market.spot && isMarketBuy(terms) ? this.safeText(rest, 'cost') : undefined;
    const size =
      cost === undefined
        ? { quantity: this.amountToPrecision(symbol, amount) }
        : { notional: this.costToPrecision(symbol, cost) };
    const others = cost === undefined ? rest : this.omit(rest, 'cost');
    return { ...terms, ...size, spot_margin, ...this.refuseUnreadParameters('createOrder', others) };
  }

  /** One entry of a list of orders, where a market buy names what it may spend. One that waits is as if it were alone. */
  createAdvancedOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const market = this.market(symbol);
    const [marginMode, query] = this.customHandleMarginModeAndParams('createOrder', params, market);
    if (marginMode !== undefined) {
      throw new NotSupported(`${this.id} createOrders() does not support orders on margin`);
    }
    const [terms, rest] = this.orderTerms(market, type, side, price, query);
    // Starts over with the caller's own params and not with rest, from which orderTerms has
    // already removed the trigger; with rest the order would no longer wait.
    if (this.hasWaitingType(terms))
      return this.createOrderRequest(symbol, type, side, amount!, price, params);
    if (!isMarketBuy(terms)) {
      const others = this.refuseUnreadParameters('createOrders', rest);
      return { ...terms, quantity: this.amountToPrecision(symbol, amount), ...others };
    }
    // The spending may come from either parameter or from the amount, so both names are taken out
    // of the rest here. The entry then carries a notional and no quantity.
    const [cost, unread] = this.marketBuyCost(amount, price, rest, {
      costKeys: ['cost', 'notional'],
      costPlace: '(quote quantity) in the amount argument',
    });
    const others = this.refuseUnreadParameters('createOrders', unread);
    return { ...terms, notional: this.costToPrecision(symbol, cost), ...others };
  }

  /** What a single order and an entry of a list have in common, and the parameters that it leaves. */
  private orderTerms(
    market: Market,
    type: OrderType,
    side: OrderSide,
    price: Num,
    params: Dict,
  ): [request: Dict, params: Dict] {
    // Upper case lets 'ioc' match the table, which then gives IMMEDIATE_OR_CANCEL.
    const timeInForce = this.safeStringUpper2(params, 'timeInForce', 'time_in_force');
    const isPostOnly = this.isPostOnly(false, false, { postOnly: params.postOnly, timeInForce });
    if (isPostOnly && timeInForce !== 'PO' && timeInForce !== timeInForceIds.GTC) {
      this.refuseUnreadParameters('createOrder', { timeInForce });
    }
    // Compared as text, so that true and 'true' both count. On a spot market this is false, and
    // the parameter stays among the rest.
    const isReduceOnly = market.contract && this.safeString(params, 'reduceOnly') === 'true';
    // The caller's own instructions, such as that for isolated margin, must not take ours away.
    const instructions = this.unique<string>([
      ...[params.exec_inst ?? []].flat(),
      ...(isPostOnly ? ['POST_ONLY'] : []),
      ...(isReduceOnly ? ['REDUCE_ONLY'] : []),
    ]);
    const isLimit = limitTypes.includes(type.toUpperCase());
    // Checked before the request is built, so that a limit order without a price fails here and
    // not at the exchange.
    if (isLimit) this.checkRequiredArgument('createOrder', price ?? params.price, 'price');
    // A post-only order is sent as GOOD_TILL_CANCEL, with POST_ONLY among the instructions saying
    // the rest, since 'PO' is not in the table of times in force.
    const request = {
      instrument_name: market.id,
      side: side.toUpperCase(),
      ...this.triggerTerms(market, type, side, price, params),
      price: isLimit ? this.priceToPrecision(market.symbol, price) : undefined,
      time_in_force: isPostOnly ? 'GOOD_TILL_CANCEL' : this.translate(timeInForceIds, timeInForce),
      exec_inst: instructions.length > 0 ? instructions : undefined,
      client_oid: this.safeString(params, 'clientOrderId'),
      broker_id: this.safeString(this.options, 'broker', 'MARLIX'),
    };
    // reduceOnly is removed only if it took effect. Otherwise it is left for
    // refuseUnreadParameters to see.
    return [request, this.omit(params, consumedKeys, isReduceOnly ? 'reduceOnly' : [])];
  }

  /** The exchange's type of the order, and the price that sets it off. */
  private triggerTerms(market: Market, type: OrderType, side: OrderSide, price: Num, params: Dict): Dict {
    const ownType = type.toUpperCase();
    // The first name that is present wins. These three leave open what the order waits for, while
    // stopLossPrice and takeProfitPrice, read next, say it themselves.
    const triggerPrice = this.safeStringN(params, ['stopPrice', 'triggerPrice', 'ref_price']);
    const referencePrice = triggerPrice ?? this.safeString2(params, 'stopLossPrice', 'takeProfitPrice');
    if (referencePrice === undefined) return { type: ownType };
    // The plain trigger is passed under one name, so that a stopPrice or ref_price next to a
    // stopLossPrice is noticed as well.
    this.refuseSeveralTriggers('createOrder', { ...params, triggerPrice });
    const purpose = this.purposeOfOrder(ownType, side, this.numberToString(price), triggerPrice, params);
    const [withLimit, atMarket] = waitingTypes[purpose];
    // A 'limit' order with a stopLossPrice becomes STOP_LIMIT, and a 'market' order with the same
    // parameter becomes STOP_LOSS.
    const fittingType = limitTypes.includes(ownType) ? withLimit : atMarket;
    // A caller who names a waiting type must agree with the trigger. TAKE_PROFIT with a
    // stopLossPrice leads to STOP_LOSS here, which differs, so it throws instead of changing the
    // order silently.
    if (!plainTypes.includes(ownType) && ownType !== fittingType) {
      throw new NotSupported(`${this.id} createOrder() does not support ${type} orders with this trigger`);
    }
    return {
      type: fittingType,
      ref_price: this.priceToPrecision(market.symbol, referencePrice),
      ref_price_type: this.translate(referencePrices, params.triggerPriceType),
    };
  }

  /** What an order waits for: the parameters say it, else the exchange's own type, else where the limit lies. */
  private purposeOfOrder(
    type: string,
    side: OrderSide,
    price: Str,
    triggerPrice: Str,
    params: Dict,
  ): Purpose {
    // A purchase that waits for a rise is a stop loss and one that waits for a fall a take profit;
    // for a sale it is the other way round.
    const [ifRising, ifFalling] =
      side === 'buy' ? (['stopLoss', 'takeProfit'] as const) : (['takeProfit', 'stopLoss'] as const);
    // A given direction outranks everything below, including the exchange's own type.
    const [direction] = this.handleTriggerDirectionAndParams(params, undefined, true);
    if (direction !== undefined) return direction === 'ascending' ? ifRising : ifFalling;
    // Without a plain trigger the reference price came from one of the two named parameters, so
    // the name of that parameter decides.
    if (triggerPrice === undefined) return this.safeText(params, 'stopLossPrice') ? 'stopLoss' : 'takeProfit';
    const ofType = purposes.find((purpose) => waitingTypes[purpose].includes(type));
    if (ofType !== undefined) return ofType;
    // With a trigger at 100, a purchase limited to 90 waits for the fall and is a take profit, and
    // one at 105 waits for the rise and is a stop loss. A sale at 95 is a stop loss and at 105 a
    // take profit. An order at the market has no limit to compare, so a sale of that kind reaches
    // the error below, as does a sale whose limit equals the trigger.
    const limit = type === 'LIMIT' ? price : undefined;
    if (Precise.stringLt(limit, triggerPrice)) return ifFalling;
    // A purchase that does not tell waits for the rise.
    if (Precise.stringGt(limit, triggerPrice) || side === 'buy') return ifRising;
    throw new NotSupported(
      `${this.id} createOrder() cannot tell which way a sale with a triggerPrice waits: pass triggerDirection, or stopLossPrice or takeProfitPrice instead`,
    );
  }

  /**
   * The parameter `margin` asks for cross margin as well, the only mode there is. Cross margin as the default of the
   * instance concerns spot alone.
   */
  customHandleMarginModeAndParams(
    methodName: string,
    params: Dict = {},
    market?: Market,
  ): [marginMode: Str, params: Dict] {
    // The margin flag is taken out first and read from params further down, so it does not remain
    // in what is returned.
    const [usualMode, rest] = this.handleMarginModeAndParams(methodName, this.omit(params, 'margin'));
    if (usualMode !== undefined && usualMode !== 'cross') {
      throw new NotSupported(`${this.id} only cross margin is supported`);
    }
    const ofParams = this.safeString2(params, 'marginMode', 'defaultMarginMode');
    // For a contract only a mode in the parameters counts, as the mode found above may come from
    // the settings of the instance.
    const marginMode = market?.contract ? ofParams : usualMode;
    const isByDefault = this.options.defaultType === 'margin' && !market?.contract;
    const isOnMargin = this.safeBool(params, 'margin') || isByDefault;
    // An explicit mode comes first. Without one, margin: true on a spot market gives 'cross'.
    return [marginMode ?? (isOnMargin ? 'cross' : undefined), rest];
  }

  /** A list of waiting orders has an endpoint of its own, as a single one has. */
  override async createOrders(orders: OrderRequest[], params: Dict = {}) {
    const {
      contingency_type = 'LIST',
      margin,
      ...query
    } = this.refuseUnreadParameters('createOrders', params);
    await this.loadMarkets();
    // The shared margin flag is passed to every entry, and an entry's own params can override it
    // because they come later.
    const entries = orders.map((order) =>
      this.createAdvancedOrderRequest(order.symbol, order.type, order.side, order.amount, order.price, {
        margin,
        ...order.params,
      }),
    );
    // One endpoint takes the whole list, so a plain list must be all waiting or not at all. With
    // another contingency_type the entries are not sorted this way and go to the plain endpoint.
    const isWaiting = contingency_type === 'LIST' && entries.some((entry) => this.hasWaitingType(entry));
    if (isWaiting && !entries.every((entry) => this.hasWaitingType(entry))) {
      throw new NotSupported(`${this.id} createOrders() cannot place waiting orders together with others`);
    }
    // The contingency_type is sent only to the plain endpoint. A trigger_price already in an entry
    // wins over the copy of ref_price, since the entry is spread after it.
    const request = isWaiting
      ? // Lists also know the price that sets an order off by a name of their own.
        { order_list: entries.map((entry) => ({ trigger_price: entry.ref_price, ...entry })), ...query }
      : { contingency_type, order_list: entries, ...query };
    const response = await this.askForOrders('CreateOrderList', isWaiting, request);
    const listId = this.safeString(response.result, 'list_id');
    // An answer with a list id names no single orders, so one order comes back that carries the id
    // of the list, however many were placed.
    if (listId !== undefined) return [this.safeOrder({ id: listId, info: response })];
    // Here the result itself is the list, with one record for each order, and refused ones become
    // rejected orders in parseOrder.
    return this.requireOrderIds(this.parseOrders(this.safeList(response, 'result', [])));
  }

  override async editOrder(
    id: string,
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount?: Num,
    price?: Num,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    // Neither type nor side is passed on; the symbol is needed only for rounding the amount and
    // the price.
    const request = this.editOrderRequest(id, symbol, amount, price, params);
    const { result } = await this.v1PrivatePostPrivateAmendOrder(request);
    return this.requireOrderId(this.parseOrder(result), 'editOrder');
  }

  editOrderRequest(id: Str, symbol: string, amount?: Num, price?: Num, params: Dict = {}): Dict {
    const clientOrderId = this.safeString2(params, 'orig_client_oid', 'clientOrderId');
    if (!id && !clientOrderId) {
      throw new ArgumentsRequired(
        `${this.id} editOrder() requires an id argument or orig_client_oid parameter`,
      );
    }
    // Compares with undefined, so a 0 passes this check and is left to the rounding below.
    if (amount === undefined || price === undefined) {
      throw new ArgumentsRequired(
        `${this.id} editOrder() requires both amount and price arguments. If you do not want to change the amount or price, you should pass the original values`,
      );
    }
    const query = this.refuseUnreadParameters('editOrder', params);
    // The order id wins if both are given. Both names of the client's id are then removed from the
    // rest, so that the request names the order once.
    return {
      ...(id ? { order_id: id } : { orig_client_oid: clientOrderId }),
      new_quantity: this.amountToPrecision(symbol, amount),
      new_price: this.priceToPrecision(symbol, price),
      ...this.omit(query, 'orig_client_oid', 'clientOrderId'),
    };
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // An id does not show whether its order waits, so the caller's parameters choose the endpoint.
    // An order of the other kind has to be asked for with the matching parameter.
    const [isWaiting, query] = this.handleTriggerAndParams(params);
    const request = this.cancelOrderRequest(id, query);
    const { result } = await this.askForOrders('CancelOrder', isWaiting, request);
    return this.requireOrderId(this.parseOrder(result, market), 'cancelOrder');
  }

  protected cancelOrderRequest(id: string, { clientOrderId, ...query }: Dict): Dict {
    // An empty id becomes undefined, so that the order can be named by the client's id alone.
    return { order_id: id || undefined, client_oid: clientOrderId, ...query };
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const [isWaiting, query] = this.handleTriggerAndParams(params);
    // Without a symbol no instrument is named, and the request is not narrowed to one market.
    const request = { instrument_name: this.marketOrNull(symbol)?.id, ...query };
    const response = await this.askForOrders('CancelAllOrders', isWaiting, request);
    // The answer is not read for single orders; it is kept as the info of one otherwise empty
    // order.
    return [this.safeOrder({ info: response })];
  }

  override async cancelOrders(ids: string[], symbol?: Str, params: Dict = {}) {
    // Entries of a plain list name their instrument, which can only come from this one symbol.
    this.checkRequiredArgument('cancelOrders', symbol, 'symbol');
    await this.loadMarkets();
    const orders = ids.map((id) => ({ id, symbol }));
    const canceled = await this.cancelOrderList(orders, params);
    return this.parseOrders(canceled, this.market(symbol), undefined, undefined, params);
  }

  override async cancelOrdersForSymbols(orders: CancellationRequest[], params: Dict = {}) {
    await this.loadMarkets();
    // No market is passed, because the orders may belong to different ones.
    return this.parseOrders(await this.cancelOrderList(orders, params));
  }

  private async cancelOrderList(orders: CancellationRequest[], params: Dict): Promise<Dict[]> {
    const [isWaiting, query] = this.handleTriggerAndParams(params);
    const plainTerms = { contingency_type: 'LIST' };
    // Waiting orders are listed by id alone, while plain ones name their instrument as well. For
    // plain ones a missing contingency_type is filled in below, and the caller's parameters can
    // replace it.
    const order_list = orders.map(({ id, symbol }) => ({
      instrument_name: isWaiting ? undefined : this.marketId(symbol),
      order_id: String(id),
    }));
    const request = { ...(!isWaiting && plainTerms), order_list, ...query };
    return this.safeList(await this.askForOrders('CancelOrderList', isWaiting, request), 'result', []);
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [isWaiting, query] = this.handleTriggerAndParams(params);
    const clientOrderId = this.safeString(query, 'clientOrderId');
    // The client's id is used only if the id is empty. If both are given it is dropped, as the
    // next line removes it from the query.
    const name = clientOrderId && !id ? { client_oid: clientOrderId } : { order_id: id };
    const request = { ...name, ...this.omit(query, 'clientOrderId') };
    const { result } = await this.askForOrders('GetOrderDetail', isWaiting, request);
    return this.parseFoundOrder(result, market);
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [isWaiting, query] = this.handleTriggerAndParams(params);
    const request = { instrument_name: market?.id, ...query };
    const { result } = await this.askForOrders('GetOpenOrders', isWaiting, request);
    // Neither since nor limit is part of the request; they are handed to parseOrders together with
    // the whole answer.
    return this.parseOrders(this.safeList(result, 'data', []), market, since, limit);
  }

  override async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    if (this.wantsPages('fetchOrders', params)) {
      // The pages are fetched by calling this method again under its name, with narrower bounds.
      return this.fetchPaginatedCallDynamic('fetchOrders', symbol, since, limit, params);
    }
    const market = this.marketOrNull(symbol);
    const [isWaiting, query] = this.handleTriggerAndParams(params);
    const request = this.historyRequest(market, since, limit, query);
    const { result } = await this.askForOrders('GetOrderHistory', isWaiting, request);
    return this.parseOrders(
      this.safeList(result, 'data', []),
      market,
      this.startOfCaller(params, since),
      limit,
    );
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    if (this.wantsPages('fetchMyTrades', params)) {
      return this.fetchPaginatedCallDynamic('fetchMyTrades', symbol, since, limit, params);
    }
    const market = this.marketOrNull(symbol);
    // As with public trades, the end is drawn to within a week of since, and an exact nanosecond
    // from paging replaces it below.
    const [end_time, query] = this.endOfWeek(since, params);
    const request = { instrument_name: market?.id, start_time: since, limit, end_time };
    const { result } = await this.v1PrivatePostPrivateGetTrades({
      ...request,
      ...this.withLastNanosecond('end_time', query),
    });
    return this.parseTrades(this.safeList(result, 'data', []), market, since, limit);
  }

  protected historyRequest(market: Market | undefined, since: Int, limit: Int, params: Dict): Dict {
    const range = { instrument_name: market?.id, start_time: since, limit };
    // Unlike the trade lists, no week limits the range here: the end comes from the caller, if at
    // all. A nanosecond from paging is spread last and takes its place.
    const [request, query] = this.handleUntilOption('end_time', range, params);
    return { ...request, ...this.withLastNanosecond('end_time', query) };
  }

  override parseOrder(raw: Dict, market?: Market): Order {
    const id = this.safeString(raw, 'order_id');
    const clientOrderId = this.safeString(raw, 'client_oid');
    // An entry of a list that was refused says little more than why.
    if (this.safeString(raw, 'code', '0') !== '0') {
      // A record without a code counts as '0' and is parsed as usual, so only a refused one comes
      // this way.
      return this.rejectedOrder(raw, market, id, clientOrderId);
    }
    // A ref_price of zero means that there is no trigger, so it becomes undefined. The fee keeps
    // its sign, whereas parseTrade turns it round. If exec_inst is missing, postOnly is undefined
    // rather than false.
    return this.safeOrder(
      {
        id,
        clientOrderId,
        timestamp: this.safeInteger(raw, 'create_time'),
        lastTradeTimestamp: this.safeInteger(raw, 'update_time'),
        status: this.parseOrderStatus(this.safeString(raw, 'status')),
        symbol: this.safeSymbol(this.safeString(raw, 'instrument_name'), market),
        type: this.safeStringLower(raw, 'order_type'),
        timeInForce: this.parseTimeInForce(this.safeString(raw, 'time_in_force')),
        postOnly: this.safeList(raw, 'exec_inst')?.includes('POST_ONLY'),
        side: this.safeStringLower(raw, 'side'),
        price: this.safeString(raw, 'limit_price'),
        triggerPrice: this.omitZero(this.safeString(raw, 'ref_price')),
        amount: this.safeString(raw, 'quantity'),
        filled: this.safeString(raw, 'cumulative_quantity'),
        average: this.safeString(raw, 'avg_price'),
        cost: this.safeString(raw, 'cumulative_value'),
        fee: {
          currency: this.safeCurrencyCode(this.safeString(raw, 'fee_instrument_name')),
          cost: this.safeString(raw, 'cumulative_fee'),
        },
        trades: [],
        info: raw,
      },
      market,
    );
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  parseTimeInForce(timeInForce: Str): Str {
    return this.translate(timesInForce, timeInForce);
  }
}
