/*
 * Turns order calls into requests to the exchange's trade endpoints, and the answers into common
 * order and trade records. A call resolves its symbols against the loaded markets, builds a
 * request, passes it through `withSettings`, sends it and parses the `data` of the answer. Single
 * and batch calls share the same request builders, so a rule for one order holds in a batch too.
 * `parseOrder` holds the mapping of raw order fields, while refused entries of a batch take a path
 * of their own.
 */
import { BadRequest } from '../../base/errors.ts';
import type {
  Dict,
  EditOrderRequest,
  Int,
  Market,
  Num,
  Order,
  OrderRequest,
  OrderSide,
  OrderType,
  Str,
} from '../../base/records.ts';
import { BydfiOrderRequests } from './orderRequests.ts';

/**
 * The most entries that `createOrders` and `editOrders` take in one call. The feature table states
 * the same 5 for `createOrders`, so the two numbers have to change together.
 */
const LARGEST_BATCH = 5;
const PAGE_SIZE = 500;

/**
 * Several statuses fold into one: a partly filled order is still open, while one that expired or
 * was cancelled after a partial fill counts as canceled. The keys '2' and '4' serve records that
 * carry a number in place of a word.
 */
const orderStatuses = {
  NEW: 'open',
  PARTIALLY_FILLED: 'open',
  FILLED: 'closed',
  EXPIRED: 'canceled',
  PART_FILLED_CANCELLED: 'canceled',
  CANCELED: 'canceled',
  '2': 'closed',
  '4': 'canceled',
};

/**
 * Only the way an order executes survives this table: STOP and TAKE_PROFIT both become 'limit'.
 * The kind of trigger has to be read from the raw type, which `parseOrder` tests against the two
 * sets below.
 */
const orderTypes = {
  LIMIT: 'limit',
  MARKET: 'market',
  STOP: 'limit',
  STOP_MARKET: 'market',
  TAKE_PROFIT: 'limit',
  TAKE_PROFIT_MARKET: 'market',
  TRAILING_STOP_MARKET: 'market',
};

const stopLossTypes = new Set(['STOP', 'STOP_MARKET', 'TRAILING_STOP_MARKET']);
const takeProfitTypes = new Set(['TAKE_PROFIT', 'TAKE_PROFIT_MARKET']);

const timesInForce = { POST_ONLY: 'PO', TRAILING_STOP: 'IOC' };

/** Places, changes and lists orders, and lists own trades. Orders can only be cancelled all at once. */
export class BydfiOrders extends BydfiOrderRequests {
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
    const response = await this.privatePostV1FapiTradePlaceOrder(
      this.withSettings('createOrder', request, 'wallet'),
    );
    return this.requireOrderId(this.parseOrder(this.recordOf(response.data), this.market(symbol)));
  }

  override async createOrders(orders: OrderRequest[], params: Dict = {}) {
    await this.loadMarkets();
    const query = this.paramsOfBatch('createOrders', orders, params);
    const requests = orders.map(({ symbol, type, side, amount, price, params: own }) =>
      this.createOrderRequest(symbol, type, side, amount, price, own),
    );
    // Batch placing reads its settings under 'createOrder', so what is configured for single
    // orders holds for batches as well.
    const request = this.withSettings('createOrder', { orders: requests, ...query }, 'wallet');
    return this.parseBatch('createOrders', await this.privatePostV1FapiTradeBatchPlaceOrder(request));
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
    // The order is described as 'limit' whatever `type` the caller passes. `editOrders` does the
    // same and so takes no type from its entries.
    const request = this.createEditOrderRequest(id, symbol, 'limit', side, amount, price, params);
    const response = await this.privatePostV1FapiTradeEditOrder(
      this.withSettings('editOrder', request, 'wallet'),
    );
    return this.requireOrderId(this.parseOrder(this.recordOf(response.data)), 'editOrder');
  }

  override async editOrders(orders: EditOrderRequest[], params: Dict = {}) {
    await this.loadMarkets();
    const query = this.paramsOfBatch('editOrders', orders, params);
    const requests = orders.map(({ id, symbol, side, amount, price, params: own }) =>
      this.createEditOrderRequest(id, symbol, 'limit', side, amount, price, own),
    );
    const request = this.withSettings('editOrder', { editOrders: requests, ...query }, 'wallet');
    return this.parseBatch('editOrders', await this.privatePostV1FapiTradeBatchEditOrder(request));
  }

  private paramsOfBatch(methodName: string, orders: OrderRequest[], params: Dict): Dict {
    // Five entries pass and six throw, before any order is sent. Within the limit, the parameters
    // of the batch go through the check for unread ones, and the result is spread beside the list
    // of orders.
    if (orders.length <= LARGEST_BATCH) return this.refuseUnreadParameters(methodName, params);
    throw new BadRequest(`${this.id} ${methodName}() accepts a maximum of ${LARGEST_BATCH} orders`);
  }

  /** An entry with a code or message in place of an order id was refused. */
  private parseBatch(methodName: string, response: Dict): Order[] {
    // Entries are judged one at a time, so a refused order becomes a rejected record in its own
    // place and the others are still parsed. An `orderId` settles the matter: an entry that has
    // one is parsed as an order even if it also carries a code or message.
    const orders = this.safeRecords(response, 'data').map((raw) =>
      !raw.orderId && (raw.code || raw.message) && !this.isSuccess(raw)
        ? this.rejectedOrder(raw, undefined, undefined, this.safeString(raw, 'clientOrderId'))
        : this.parseOrder(raw),
    );
    return this.requireOrderIds(orders, methodName);
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    const market = await this.requiredMarket('cancelAllOrders', symbol);
    const request = this.withSettings('cancelAllOrders', { symbol: market.id, ...params }, 'wallet');
    const response = await this.privatePostV1FapiTradeCancelAllOrder(request);
    return this.parseOrders(this.safeList(response, 'data'), market);
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchOpenOrders', symbol);
    const orders = await this.listOpenOrders('fetchOpenOrders', { symbol: market.id, ...params });
    return this.parseOrders(orders, market, since, limit);
  }

  override async fetchOpenOrder(id: string, symbol?: Str, params: Dict = {}) {
    const market = await this.requiredMarket('fetchOpenOrder', symbol);
    const orderId = this.orderIdOrClientId('fetchOpenOrder', id, params);
    // The caller's parameters come last and can replace the symbol or the id. Only the first
    // record is used; with an empty list `raw` is undefined, and `parseFoundOrder` has to deal
    // with that.
    const [raw] = await this.listOpenOrders('fetchOpenOrder', { symbol: market.id, orderId, ...params });
    return this.parseFoundOrder(raw, market);
  }

  /** The setting `trigger` chooses the orders that wait for a price. */
  private async listOpenOrders(methodName: string, params: Dict): Promise<Dict[]> {
    const [isTrigger, query] = this.handleOptionAndParams(params, methodName, 'trigger', false);
    const endpoint = isTrigger ? 'privateGetV1FapiTradePlanOrder' : 'privateGetV1FapiTradeOpenOrder';
    return this.safeRecords(await this[endpoint](this.withSettings(methodName, query, 'wallet')), 'data');
  }

  override async fetchCanceledAndClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const methodName = 'fetchCanceledAndClosedOrders';
    await this.loadMarkets();
    // Paging is decided before a request is built, since `fetchBackward` takes over the whole call
    // with the caller's original arguments.
    if (params.paginate) return this.fetchBackward(methodName, symbol, since, limit, params, PAGE_SIZE);
    const market = this.marketOrNull(symbol);
    const request = this.historyRequest(methodName, market, since, limit, params);
    const response = await this.privateGetV1FapiTradeHistoryOrder(request);
    const start = this.startOfCaller(params, since);
    return this.parseOrders(this.safeList(response, 'data'), market, start, limit);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    if (params.paginate) return this.fetchBackward('fetchMyTrades', symbol, since, limit, params, PAGE_SIZE);
    const market = this.marketOrNull(symbol);
    const request = this.historyRequest('fetchMyTrades', market, since, limit, params);
    const response = await this.privateGetV1FapiTradeHistoryTrade(request);
    return this.parseTrades(response.data, market, since, limit);
  }

  protected historyRequest(
    methodName: string,
    market: Market | undefined,
    since: Int,
    limit: Int,
    params: Dict,
  ): Dict {
    // The result of `handleSinceAndUntil` is spread last, so a symbol given among the parameters
    // takes the place of the undefined one when no market is passed.
    const request = { symbol: market?.id, limit, ...this.handleSinceAndUntil(methodName, since, params) };
    return this.withSettings(methodName, request, 'contractType');
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  parseOrderType(type: Str): Str {
    return this.translate(orderTypes, type);
  }

  parseOrderTimeInForce(timeInForce: Str): Str {
    return this.translate(timesInForce, timeInForce);
  }

  override parseOrder(raw: Dict, market?: Market): Order {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market);
    // The raw type is kept beside its translation because the stop-loss and take-profit fields
    // depend on it. A STOP_MARKET record with `stopPrice` '100' gives type 'market', trigger price
    // '100' and stop-loss price '100', but no take-profit price. A missing type matches neither
    // set.
    const type = this.safeString(raw, 'orderType', '');
    const triggerPrice = this.safeStringN(raw, ['stopPrice', 'activatePrice', 'triggerPrice']);
    // The fee counts in the quote currency of the market. Without `quoteFee` the order gets an
    // empty fee object, not a cost of zero.
    const fee = this.safeString(raw, 'quoteFee');
    return this.safeOrder(
      {
        id: this.safeString(raw, 'orderId'),
        clientOrderId: this.safeString(raw, 'clientOrderId'),
        timestamp: this.safeInteger2(raw, 'createTime', 'ctime'),
        lastUpdateTimestamp: this.safeInteger2(raw, 'updateTime', 'mtime'),
        status: this.parseOrderStatus(this.safeString(raw, 'status')),
        symbol: own.symbol,
        type: this.parseOrderType(type),
        timeInForce: this.parseOrderTimeInForce(this.safeString(raw, 'timeInForce')),
        reduceOnly: this.safeBool(raw, 'reduceOnly'),
        side: this.safeStringLower(raw, 'side'),
        price: this.safeString(raw, 'price'),
        triggerPrice,
        stopLossPrice: stopLossTypes.has(type) ? triggerPrice : undefined,
        takeProfitPrice: takeProfitTypes.has(type) ? triggerPrice : undefined,
        amount: this.safeString(raw, 'origQty'),
        filled: this.safeString(raw, 'executedQty'),
        average: this.safeString(raw, 'avgPrice'),
        fee: fee ? { cost: fee, currency: own.quote } : {},
        info: raw,
      },
      own,
    );
  }
}
