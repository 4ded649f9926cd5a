/*
 * Looks up, lists and cancels orders and lists own trades, on spot and on perpetuals. A method
 * resolves the market first, because the market decides which endpoint group is called, how the
 * market is named in the request and how `payloadOf` unwraps the reply. Raw orders then take their
 * unified form in `parseOrder`. `cancelAllOrders` lists the open orders and runs `cancelOrder` for
 * each one.
 */
import { NotSupported, OrderNotFound } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Int, Market, Order, Str } from '../../base/records.ts';
import { sendCancels } from '../../protocols/records/manyCancels.ts';
import { BitrueMarketData } from './marketData.ts';

/**
 * Both spellings of cancelled occur as keys. Orders that are still being created count as open
 * already.
 */
const orderStatuses = {
  INIT: 'open',
  PENDING_CREATE: 'open',
  NEW: 'open',
  PARTIALLY_FILLED: 'open',
  FILLED: 'closed',
  CANCELED: 'canceled',
  CANCELLED: 'canceled',
  PENDING_CANCEL: 'canceling',
  REJECTED: 'rejected',
  EXPIRED: 'expired',
};

/** "Order status does not allow cancellation". */
const endedCode = /"code":\s*"?-1145\b/;
/**
 * Recognises an order that was already over when its cancel arrived. The code matches with or
 * without quotes, and the word boundary keeps a longer number such as -11450 from matching.
 */
const hasEnded = (error: any): boolean => error instanceof OrderNotFound || endedCode.test(error.message);

/** Finds and cancels orders, and lists own trades. All of it needs a symbol. */
export class BitrueOrderQueries extends BitrueMarketData {
  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    const market = await this.requiredMarket('fetchOrder', symbol);
    const request = this.oneOrderRequest(market, id, params);
    // Spot wants the id even beside a client id.
    const response = market.swap
      ? await this[`${this.futuresGroupOf(market)}V2PrivateGetOrder`](request)
      : await this.spotV1PrivateGetOrder({ orderId: id || undefined, ...request });
    return this.parseFoundOrder(this.recordOf(this.payloadOf(market, response)), market);
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchOpenOrders', symbol);
    // The group completes the endpoint's name below: spot gives `spotV1PrivateGetOpenOrders`,
    // while a perpetual puts its futures group and "V2" in front.
    const group = market.swap ? (`${this.futuresGroupOf(market)}V2` as const) : 'spotV1';
    const response = await this[`${group}PrivateGetOpenOrders`]({ ...this.marketField(market), ...params });
    return this.parseOrders(this.payloadOf(market, response), market, since, limit);
  }

  /** Of spot markets only: all that are no longer open. */
  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchClosedOrders', symbol);
    if (!market.spot) throw new NotSupported(`${this.id} fetchClosedOrders only support spot markets`);
    const terms = { symbol: market.id, startTime: since, limit };
    // Takes the caller's end of the range out of `params` and puts it into the request as
    // `endTime`; `query` is what remains.
    const [request, query] = this.handleUntilOption('endTime', terms, params);
    const orders = this.parseOrders(await this.spotV1PrivateGetAllOrders({ ...request, ...query }), market);
    // The limit has been applied by the exchange before this filter runs: with a limit of 10 and 3
    // open orders among the answers, 7 are returned.
    return orders.filter(({ status }) => status !== 'open');
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchMyTrades', symbol);
    const terms = { ...this.marketField(market), startTime: since, limit };
    const [request, query] = this.handleUntilOption('endTime', terms, params);
    const group = market.swap ? this.futuresGroupOf(market) : 'spot';
    const response = await this[`${group}V2PrivateGetMyTrades`]({ ...request, ...query });
    return this.parseTrades(this.payloadOf(market, response), market, since, limit);
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    const market = await this.requiredMarket('cancelOrder', symbol);
    const request = this.oneOrderRequest(market, id, params);
    const response = market.swap
      ? await this[`${this.futuresGroupOf(market)}V2PrivatePostCancel`](request)
      : await this.spotV1PrivateDeleteOrder(request);
    const order = this.parseOrder(this.recordOf(this.payloadOf(market, response)), market);
    // An answer without an order id does not count as a cancel.
    return this.requireOrderId(order, 'cancelOrder');
  }

  /** Of one perpetual. The exchange cancels them one by one. */
  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    if (!market.swap) throw new NotSupported(`${this.id} cancelAllOrders only support future markets`);
    const request = { contractName: market.id, ...params };
    const response = await this[`${this.futuresGroupOf(market)}V2PrivateGetOpenOrders`](request);
    // The raw records are kept, because `conditionOrder` is needed below and `parseOrder` does not
    // carry it over.
    const orders = this.safeRecords(response, 'data');
    // An empty list could also stem from a failed request, so it needs the reply's success mark.
    // Listed orders are proof enough by themselves.
    this.requireOrderProof(orders.length > 0 || this.isSuccess(response), 'cancelAllOrders');
    // Each `cancelOrder` call starts within this loop, so `sendCancels` receives promises that are
    // already running.
    const cancels = orders.map((raw) => {
      const id = this.safeString(raw, 'orderId', '');
      // False becomes undefined, so the flag has a value for conditional orders alone.
      const conditionOrder = this.safeBool(raw, 'conditionOrder') || undefined;
      // The caller's parameters come last and can override the flag that was read from the order.
      return this.cancelOrder(id, market.symbol, { conditionOrder, ...params });
    });
    // `hasEnded` marks the failures that mean the order was filled or cancelled between the
    // listing and its own cancel.
    return sendCancels(cancels, hasEnded);
  }

  /**
   * The symbol is checked first, so a call without one fails before any markets are loaded.
   */
  protected override async requiredMarket(operation: string, symbol: Str): Promise<Market> {
    this.checkRequiredArgument(operation, symbol, 'symbol');
    return this.loadMarket(operation, symbol);
  }

  /** A client id takes the place of the id. */
  private oneOrderRequest(market: Market, id: Str, params: Dict): Dict {
    // Both names are accepted from the caller and taken out of `query`, so the client id is not
    // sent a second time under the other name.
    const [clientId, query] = this.handleParamString2(params, 'origClientOrderId', 'clientOrderId');
    const clientIdName = market.swap ? 'clientOrderId' : 'origClientOrderId';
    // On spot, an empty id with `clientOrderId` "a1" gives `origClientOrderId: "a1"` and no
    // `orderId`. Without a client id, an empty id turns into undefined.
    const name = clientId ? { [clientIdName]: clientId } : { orderId: id || undefined };
    return { ...name, ...this.marketField(market), ...query };
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  override parseOrder(raw: Dict, market?: Market): Order {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market);
    const status = this.parseOrderStatus(this.safeString2(raw, 'status', 'orderStatus'));
    const type = this.safeStringLower(raw, 'type');
    const timeInForce = this.safeText(raw, 'timeInForce');
    const action = this.safeText(raw, 'action');
    const filled = this.safeString(raw, 'executedQty');
    // When this is missing, `updateTime` steps in below, though for open orders alone: a finished
    // order may have been updated by its end.
    const placed = this.safeInteger2(raw, 'time', 'transactTime');
    // An open order was last changed by its latest fill, or else by being placed.
    const changed =
      placed === undefined && status === 'open' ? this.safeInteger(raw, 'updateTime') : undefined;
    const hasFills = Precise.stringGt(filled, '0');
    // Take an open order without a placing time and with `updateTime` 1700. If nothing is filled,
    // 1700 is its `timestamp`; if "2" is filled, 1700 is its `lastTradeTimestamp` and `timestamp`
    // stays undefined. The type 'limit_maker' is reported as 'limit' with `postOnly` set, so no
    // information is lost.
    const order = {
      id: this.safeString(raw, 'orderId'),
      clientOrderId: this.safeString(raw, 'clientOrderId'),
      timestamp: placed ?? (hasFills ? undefined : changed),
      lastTradeTimestamp: hasFills ? changed : undefined,
      symbol: own.symbol,
      status,
      type: type === 'limit_maker' ? 'limit' : type,
      side: this.safeStringLower(raw, 'side'),
      timeInForce,
      postOnly: type === 'limit_maker' || type === 'post_only' || timeInForce === 'GTX',
      reduceOnly: action && action === 'CLOSE',
      price: this.safeString(raw, 'price'),
      triggerPrice: this.omitZero(this.safeString2(raw, 'stopPrice', 'triggerPrice')),
      amount: this.safeString(raw, 'origQty'),
      filled,
      cost: this.safeString2(raw, 'cummulativeQuoteQty', 'cumQuote'),
      average: this.safeString(raw, 'avgPrice'),
      trades: this.safeRecords(raw, 'fills'),
      info: raw,
    };
    return this.safeOrder(order, own);
  }
}
