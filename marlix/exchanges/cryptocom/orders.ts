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
const timeInForceIds = { GTC: 'GOOD_TILL_CANCEL', IOC: 'IMMEDIATE_OR_CANCEL', FOK: 'FILL_OR_KILL' };

const referencePrices = { last: 'LAST_PRICE', mark: 'MARK_PRICE', index: 'INDEX_PRICE' };

const limitTypes = ['LIMIT', 'STOP_LIMIT', 'TAKE_PROFIT_LIMIT'];
const marketTypes = ['MARKET', 'STOP_LOSS', 'TAKE_PROFIT'];
/** Those of both kinds that wait for a price. */
const waitingTypes = ['STOP_LIMIT', 'TAKE_PROFIT_LIMIT', 'STOP_LOSS', 'TAKE_PROFIT'];
/** What `spot_margin` says, by the type of market; it is not sent for contracts. */
const accounts = { spot: 'SPOT', margin: 'MARGIN' };
const isMarketBuy = (type: OrderType, side: OrderSide) =>
  side === 'buy' && marketTypes.includes(type.toUpperCase());

const consumedKeys = [
  'postOnly',
  'clientOrderId',
  'timeInForce',
  'time_in_force',
  'ref_price',
  'stopPrice',
  'triggerPrice',
  'triggerDirection',
  'triggerPriceType',
  'stopLossPrice',
  'takeProfitPrice',
];

type OrderCall =
  | 'CreateOrder'
  | 'CancelOrder'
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
    const { result } = await this.askForOrders('CreateOrder', this.isWaiting(request), request);
    return this.requireOrderId(this.parseOrder(result, this.market(symbol)));
  }

  /** Waiting orders have endpoints of their own, with the same fields. */
  private askForOrders(name: OrderCall, isWaiting: Bool, request: Dict): Promise<Dict> {
    const group = isWaiting ? 'Advanced' : '';
    return this[`v1PrivatePostPrivate${group}${name}` as const](request);
  }

  protected isWaiting(request: Dict): boolean {
    return waitingTypes.includes(request.type);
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
    const [marginMode, ofMarket] = this.customHandleMarginModeAndParams('createOrder', params);
    const [marketType, query] = this.handleMarketTypeAndParams('createOrder', market, ofMarket);
    const [request, rest] = this.orderTerms(market, type, side, price, query);
    const isOnMargin = marginMode !== undefined || marketType === 'margin' || rest.spot_margin === 'MARGIN';
    const isWaiting = this.isWaiting(request);
    if (isWaiting && (isOnMargin || rest.notional)) {
      throw new NotSupported(
        `${this.id} createOrder() does not support waiting orders on margin or with a notional`,
      );
    }
    const takesCost = !isWaiting && market.spot && isMarketBuy(type, side);
    const cost = takesCost ? this.safeString(rest, 'cost') : undefined;
    const account = this.safeString(accounts, isOnMargin ? 'margin' : marketType);
    const others = this.refuseUnreadParameters(
      'createOrder',
      cost === undefined ? rest : this.omit(rest, 'cost'),
    );
    return {
      ...request,
      quantity: cost === undefined ? this.amountToPrecision(market.symbol, amount) : undefined,
      notional: this.costToPrecision(market.symbol, cost),
      spot_margin: isWaiting ? undefined : account,
      ...others,
    };
  }

  /** One entry of a list of orders, where a market buy names what it may spend. */
  createAdvancedOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const market = this.market(symbol);
    const [request, query] = this.orderTerms(market, type, side, price, params);
    if (!isMarketBuy(type, side)) {
      const others = this.refuseUnreadParameters('createOrders', query);
      return { ...request, quantity: this.amountToPrecision(market.symbol, amount), ...others };
    }
    const [cost, rest] = this.marketBuyCost(amount, price, query, {
      costKeys: ['cost', 'notional'],
      costPlace: '(quote quantity) in the amount argument',
    });
    const others = this.refuseUnreadParameters('createOrders', rest);
    return { ...request, notional: this.costToPrecision(market.symbol, cost), ...others };
  }

  /** What a single order and an entry of a list have in common, and the parameters that it leaves. */
  private orderTerms(
    market: Market,
    type: OrderType,
    side: OrderSide,
    price: Num,
    params: Dict,
  ): [request: Dict, params: Dict] {
    const timeInForce = this.safeStringUpper2(params, 'timeInForce', 'time_in_force');
    const isPostOnly = this.isPostOnly(false, false, { postOnly: params.postOnly, timeInForce });
    if (isPostOnly && timeInForce !== 'PO' && timeInForce !== timeInForceIds.GTC) {
      this.refuseUnreadParameters('createOrder', { timeInForce });
    }
    const isLimit = limitTypes.includes(type.toUpperCase());
    if (isLimit) this.checkRequiredArgument('createOrder', price ?? params.price, 'price');
    const request = {
      instrument_name: market.id,
      side: side.toUpperCase(),
      ...this.triggerTerms(market, type, side, price, params),
      price: isLimit ? this.priceToPrecision(market.symbol, price) : undefined,
      time_in_force: isPostOnly ? 'GOOD_TILL_CANCEL' : this.translate(timeInForceIds, timeInForce),
      exec_inst: isPostOnly ? ['POST_ONLY'] : undefined,
      client_oid: this.safeString(params, 'clientOrderId'),
      broker_id: this.safeString(this.options, 'broker', 'MARLIX'),
    };
    return [request, this.omit(params, consumedKeys)];
  }

  /** The exchange's type of the order, and the price that sets it off. */
  private triggerTerms(market: Market, type: OrderType, side: OrderSide, price: Num, params: Dict): Dict {
    const upperType = type.toUpperCase();
    const trigger = this.safeStringN(params, ['stopPrice', 'triggerPrice', 'ref_price']);
    const stopLoss = this.safeString(params, 'stopLossPrice');
    const referencePrice = trigger ?? stopLoss ?? this.safeString(params, 'takeProfitPrice');
    if (referencePrice === undefined) return { type: upperType };
    this.refuseSeveralTriggers('createOrder', { ...params, triggerPrice: trigger });
    const limitPrice = this.numberToString(price);
    const isBelow = Precise.stringLt(limitPrice, trigger);
    const [direction] = this.handleTriggerDirectionAndParams(params, undefined, true);
    // A purchase that waits for the price to fall takes profit, as does a sale that waits for it to rise.
    const takesProfit =
      direction !== undefined
        ? (side === 'buy') === (direction === 'descending')
        : trigger === undefined
          ? stopLoss === undefined
          : (side === 'buy') === isBelow;
    const [limitType, marketType] = takesProfit
      ? ['TAKE_PROFIT_LIMIT', 'TAKE_PROFIT']
      : ['STOP_LIMIT', 'STOP_LOSS'];
    const fitting = limitTypes.includes(upperType) ? limitType : marketType;
    const isPlain = upperType === 'LIMIT' || upperType === 'MARKET';
    // The exchange's own waiting types say which way they wait, unless the parameters say it too.
    const isTold = direction !== undefined || trigger === undefined;
    const isWaiting = [...limitTypes, ...marketTypes].includes(upperType);
    if (!isPlain && upperType !== fitting && (isTold || !isWaiting)) {
      throw new NotSupported(`${this.id} createOrder() does not support ${type} orders with this trigger`);
    }
    const isToldByPrice = upperType === 'LIMIT' && (isBelow || Precise.stringGt(limitPrice, trigger));
    if (isPlain && side !== 'buy' && !isTold && !isToldByPrice) {
      throw new NotSupported(
        `${this.id} createOrder() cannot tell which way a sale with a triggerPrice waits: pass triggerDirection, or stopLossPrice or takeProfitPrice instead`,
      );
    }
    return {
      type: isPlain ? fitting : upperType,
      ref_price: this.priceToPrecision(market.symbol, referencePrice),
      ref_price_type: this.translate(referencePrices, params.triggerPriceType),
    };
  }

  /** The parameter `margin` asks for cross margin as well, the only mode there is. */
  customHandleMarginModeAndParams(methodName: string, params: Dict = {}): [marginMode: Str, params: Dict] {
    const [marginMode, rest] = this.handleMarginModeAndParams(methodName, this.omit(params, 'margin'));
    if (marginMode !== undefined && marginMode !== 'cross') {
      throw new NotSupported(`${this.id} only cross margin is supported`);
    }
    const isOnMargin = this.safeBool(params, 'margin') || this.options.defaultType === 'margin';
    return [marginMode ?? (isOnMargin ? 'cross' : undefined), rest];
  }

  override async createOrders(orders: OrderRequest[], params: Dict = {}) {
    const query = this.refuseUnreadParameters('createOrders', params);
    await this.loadMarkets();
    const entries = orders.map((order) =>
      this.createAdvancedOrderRequest(
        order.symbol,
        order.type,
        order.side,
        order.amount,
        order.price,
        order.params,
      ),
    );
    const { contingency_type = 'LIST', ...rest } = query;
    // Plain lists have a name of their own for the price that sets an order off.
    const order_list =
      contingency_type === 'LIST'
        ? entries.map((entry) => ({ trigger_price: entry.ref_price, ...entry }))
        : entries;
    const request = { contingency_type, order_list, ...rest };
    const response = await this.v1PrivatePostPrivateCreateOrderList(request);
    const listId = this.safeString(response.result, 'list_id');
    if (listId !== undefined) return [this.safeOrder({ id: listId, info: response })];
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
    if (amount === undefined || price === undefined) {
      throw new ArgumentsRequired(
        `${this.id} editOrder() requires both amount and price arguments. If you do not want to change the amount or price, you should pass the original values`,
      );
    }
    const query = this.refuseUnreadParameters('editOrder', params);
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
    const [isWaiting, query] = this.handleParamBool2(params, 'trigger', 'stop');
    const request = this.cancelOrderRequest(id, query);
    const { result } = await this.askForOrders('CancelOrder', isWaiting, request);
    return this.requireOrderId(this.parseOrder(result, market), 'cancelOrder');
  }

  protected cancelOrderRequest(id: string, { clientOrderId, ...query }: Dict): Dict {
    return { order_id: id || undefined, client_oid: clientOrderId, ...query };
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const [isWaiting, query] = this.handleParamBool2(params, 'trigger', 'stop');
    const request = { instrument_name: this.marketOrNull(symbol)?.id, ...query };
    const response = await this.askForOrders('CancelAllOrders', isWaiting, request);
    return [this.safeOrder({ info: response })];
  }

  override async cancelOrders(ids: string[], symbol?: Str, params: Dict = {}) {
    this.checkRequiredArgument('cancelOrders', symbol, 'symbol');
    await this.loadMarkets();
    const orders = ids.map((id) => ({ id, symbol }));
    const canceled = await this.cancelOrderList(orders, params);
    return this.parseOrders(canceled, this.market(symbol), undefined, undefined, params);
  }

  override async cancelOrdersForSymbols(orders: CancellationRequest[], params: Dict = {}) {
    await this.loadMarkets();
    return this.parseOrders(await this.cancelOrderList(orders, params));
  }

  private async cancelOrderList(orders: CancellationRequest[], params: Dict): Promise<Dict[]> {
    const entries = orders.map(({ id, symbol }) => ({
      instrument_name: this.marketId(symbol),
      order_id: String(id),
    }));
    const request = { contingency_type: 'LIST', order_list: entries, ...params };
    return this.safeList(await this.v1PrivatePostPrivateCancelOrderList(request), 'result', []);
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [isWaiting, query] = this.handleParamBool2(params, 'trigger', 'stop');
    const { result } = await this.askForOrders('GetOrderDetail', isWaiting, { order_id: id, ...query });
    return this.parseFoundOrder(result, market);
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [isWaiting, query] = this.handleParamBool2(params, 'trigger', 'stop');
    const request = { instrument_name: market?.id, ...query };
    const { result } = await this.askForOrders('GetOpenOrders', isWaiting, request);
    return this.parseOrders(this.safeList(result, 'data', []), market, since, limit);
  }

  override async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    if (this.wantsPages('fetchOrders', params)) {
      return this.fetchPaginatedCallDynamic('fetchOrders', symbol, since, limit, params, 100);
    }
    const market = this.marketOrNull(symbol);
    const [isWaiting, query] = this.handleParamBool2(params, 'trigger', 'stop');
    const request = this.historyRequest(market, since, limit, query);
    const { result } = await this.askForOrders('GetOrderHistory', isWaiting, request);
    return this.parseOrders(this.safeList(result, 'data', []), market, since, limit);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    if (this.wantsPages('fetchMyTrades', params)) {
      return this.fetchPaginatedCallDynamic('fetchMyTrades', symbol, since, limit, params, 100);
    }
    const market = this.marketOrNull(symbol);
    const request = this.historyRequest(market, since, limit, params);
    const { result } = await this.v1PrivatePostPrivateGetTrades(request);
    return this.parseTrades(this.safeList(result, 'data', []), market, since, limit);
  }

  protected historyRequest(market: Market | undefined, since: Int, limit: Int, params: Dict): Dict {
    const range = { instrument_name: market?.id, start_time: since, limit };
    const [request, query] = this.handleUntilOption('end_time', range, params);
    return { ...request, ...query };
  }

  override parseOrder(raw: Dict, market?: Market): Order {
    const id = this.safeString(raw, 'order_id');
    const clientOrderId = this.safeString(raw, 'client_oid');
    // An entry of a list that was refused says little more than why.
    if (this.safeString(raw, 'code', '0') !== '0') {
      return this.rejectedOrder(raw, market, id, clientOrderId);
    }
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
