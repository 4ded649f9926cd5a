/*
 * Finds, cancels and parses orders of the spot, margin and perpetual accounts. Most calls start in
 * loadRoute, which loads the account group, looks up the market and lets orderRoute settle the
 * account fields, the endpoint prefix and the leftover parameters. The method then adds the rest
 * of the endpoint's name to that prefix and calls it. fetchClosedOrders uses orderRoute directly,
 * because its endpoints do not follow that naming. parseOrder maps the differing field names of
 * the answers to one order shape.
 */
import type { Dict, Int, Market, Order, Str } from '../../base/records.ts';
import { AscendexMarketData } from './marketData.ts';

/**
 * The keys must match the exchange's spelling exactly, because parseOrderStatus looks the status
 * up without changing its case.
 */
const orderStatuses = {
  PendingNew: 'open',
  New: 'open',
  PartiallyFilled: 'open',
  Filled: 'closed',
  Canceled: 'canceled',
  Rejected: 'rejected',
};

/**
 * Keys are in lower case because parseOrder lowers the type before the lookup. A stop order thus
 * reads as plain limit or market, and its trigger shows in triggerPrice.
 */
const orderTypes = { stoplimit: 'limit', stopmarket: 'market' };

/**
 * These are method names called through this[method], so they must agree with the endpoint table.
 */
const spotHistories = ['v2PrivateDataGetOrderHist', 'v1PrivateAccountCategoryGetOrderHistCurrent'] as const;

/** Where the orders of a call are kept. */
interface Route {
  /**
   * The market type, such as "spot" or "swap". A margin mode changes the category but not this.
   */
  type: string;
  /**
   * The account's name at the exchange, sent as "account-category" or, for one of the histories,
   * as "account".
   */
  category: string;
  /** The fields that address that account. */
  account: Dict;
  /** What the names of its endpoints begin with, by method. */
  endpoint: <Method extends 'Get' | 'Post' | 'Delete'>(
    method: Method,
  ) => `v2PrivateAccountGroup${Method}Futures` | `v1PrivateAccountCategory${Method}`;
  /** The parameters that are left. */
  query: Dict;
}

/** Finds and cancels orders. `params.type` "margin", or a `marginMode`, means those of the margin account. */
export class AscendexOrderQueries extends AscendexMarketData {
  /** The accounts must be loaded. */
  protected orderRoute(operation: string, market: Market | undefined, params: Dict): Route {
    // The margin mode is read from what the first step leaves, and only what both leave goes on as
    // query.
    const [type, others] = this.handleMarketTypeAndParams(operation, market, params);
    const [marginMode, query] = this.handleMarginModeAndParams(operation, others);
    // A margin mode turns spot into margin: type "spot" with marginMode "cross" asks for the
    // margin category. Any other type keeps its own category.
    const category = this.categoryOf(operation, marginMode && type === 'spot' ? 'margin' : type, marginMode);
    return {
      type,
      category,
      account: { ...this.groupField(), 'account-category': category },
      // For a swap, endpoint('Get') followed by "OrderOpen" gives
      // v2PrivateAccountGroupGetFuturesOrderOpen; for spot it gives
      // v1PrivateAccountCategoryGetOrderOpen.
      endpoint: (method) =>
        type === 'swap' ? `v2PrivateAccountGroup${method}Futures` : `v1PrivateAccountCategory${method}`,
      query,
    };
  }

  private async loadRoute(operation: string, symbol: Str, params: Dict) {
    // This wait must come first, since the steps after it are synchronous and work on loaded
    // markets and accounts.
    await this.loadGroup();
    const market = this.marketOrNull(symbol);
    return { market, ...this.orderRoute(operation, market, params) };
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    const { market, account, endpoint, query } = await this.loadRoute('fetchOrder', symbol, params);
    // An empty id is sent as undefined, and query comes last, so a field from params replaces one
    // set here.
    const response = await this[`${endpoint('Get')}OrderStatus`]({
      ...account,
      orderId: id || undefined,
      ...query,
    });
    return this.parseFoundOrder(this.recordOf(this.dataOf(response)), market);
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const { market, account, endpoint, query } = await this.loadRoute('fetchOpenOrders', symbol, params);
    const response = await this[`${endpoint('Get')}OrderOpen`]({ ...account, ...query });
    // The request carries no symbol, start or limit, so parseOrders has to narrow the list.
    return this.parseOrders(this.dataOf(response), market, since, limit);
  }

  /** Reads `params.until`. For spot and margin, the setting `method` chooses between two histories. */
  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadGroup();
    const market = this.marketOrNull(symbol);
    const [type] = this.handleMarketTypeAndParams('fetchClosedOrders', market, params);
    const isSwap = this.getSupportedMapping(type, { spot: false, margin: false, swap: true });
    // orderRoute gets the untouched params, because it has to work out the market type for itself
    // again.
    const { category, account, query: others } = this.orderRoute('fetchClosedOrders', market, params);
    const [range, rest] = this.handleUntilOption('endTime', { symbol: market?.id, startTime: since }, others);
    let response;
    if (isSwap) {
      // The perpetual history takes the limit as pageSize. "method" is removed because it chooses
      // between the spot histories only and would otherwise be sent along.
      const request = { ...range, ...account, pageSize: limit, ...this.omit(rest, 'method') };
      response = await this.v2PrivateAccountGroupGetFuturesOrderHistCurrent(request);
    } else {
      const refusal = `fetchClosedOrders() is not currently supported for ${type} markets`;
      const [method, query] = this.handleMethodAndParams(rest, 'fetchClosedOrders', spotHistories, {
        refusal,
      });
      // The path of the v2 history has no account group or category in it, so the account is named
      // by a field of its own.
      const owner = method === 'v2PrivateDataGetOrderHist' ? { account: category } : account;
      response = await this[method]({ ...range, ...owner, limit, ...query });
    }
    const data = this.dataOf(response);
    // The list is either the data itself or sits one level deeper, under "data".
    const orders = Array.isArray(data) ? data : this.safeList(data, 'data');
    return this.parseOrders(orders, market, this.startOfCaller(params, since), limit);
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    // The request names the market, so a cancel cannot be built from the order id alone.
    this.checkRequiredArgument('cancelOrder', symbol, 'symbol');
    const { market, account, endpoint, query } = await this.loadRoute('cancelOrder', symbol, params);
    const [clientOrderId, rest] = this.handleParamString2(query, 'clientOrderId', 'id');
    const response = await this[`${endpoint('Delete')}Order`]({
      ...account,
      symbol: market?.id,
      time: this.milliseconds(),
      // Every cancel needs a client id, though the exchange's own names the order.
      id: clientOrderId ?? 'foobar',
      orderId: id,
      ...rest,
    });
    return this.requireOrderId(this.parseAcknowledgement(response, market), 'cancelOrder');
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    const { market, account, endpoint, query } = await this.loadRoute('cancelAllOrders', symbol, params);
    const request = { ...account, time: this.milliseconds(), symbol: market?.id, ...query };
    const response = await this[`${endpoint('Delete')}OrderAll`](request);
    // Success is judged by code "0" alone. The result is one record holding the raw response, not
    // an entry for each cancelled order.
    this.requireOrderProof(this.safeString(response, 'code') === '0', 'cancelAllOrders');
    return [this.safeOrder({ info: response })];
  }

  /** The order in the answer to a placement or a cancel. */
  protected parseAcknowledgement(response: unknown, market?: Market): Order {
    // If neither field is there, an empty record is parsed. That gives an order without an id,
    // which the callers then pass to requireOrderId.
    return this.parseOrder(this.safeDict2(this.dataOf(response), 'order', 'info', {}), market);
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  override parseOrder(raw: Dict, market?: Market): Order {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market, '/');
    // The cumulative fee is preferred. With neither field present, the order's fee stays undefined
    // instead of becoming a record without a cost.
    const fee = this.safeString2(raw, 'cumFee', 'fee');
    // Where several names are listed, the first one present counts. The time of the last execution
    // is thus only a last resort for the order's timestamp.
    const order = {
      id: this.safeString(raw, 'orderId'),
      clientOrderId: this.safeString(raw, 'id'),
      timestamp: this.safeIntegerN(raw, ['timestamp', 'sendingTime', 'time', 'createTime', 'lastExecTime']),
      lastTradeTimestamp: this.safeInteger(raw, 'lastExecTime'),
      symbol: own.symbol,
      type: this.translate(orderTypes, this.safeStringLower(raw, 'orderType')),
      side: this.safeStringLower(raw, 'side'),
      price: this.safeString(raw, 'price'),
      triggerPrice: this.omitZero(this.safeString(raw, 'stopPrice')),
      amount: this.safeString(raw, 'orderQty'),
      average: this.safeStringN(raw, ['avgPx', 'avgFilledPx', 'avgFillPrice']),
      filled: this.safeStringN(raw, ['cumFilledQty', 'cumQty', 'fillQty']),
      status: this.parseOrderStatus(this.safeString(raw, 'status')),
      fee: fee && { cost: fee, currency: this.safeCurrencyCode(this.safeString(raw, 'feeAsset')) },
      ...this.instructionOf(this.safeStringLower(raw, 'execInst')),
      info: raw,
    };
    return this.safeOrder(order, own);
  }

  protected instructionOf(word: Str) {
    // A flag is true or undefined, not false: "post" gives postOnly true and leaves reduceOnly
    // open. The word comes in lower case.
    return { reduceOnly: word === 'reduceonly' || undefined, postOnly: word === 'post' || undefined };
  }
}
