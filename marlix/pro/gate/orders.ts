/*
 * Sends orders and order queries as signed requests over the socket, and parses the answers with
 * inherited parsers. The market of a call decides both the address and the first word of the
 * channel. Requests pass through requestPrivate, which logs in at that address before it asks. The
 * login and the requests are both built by signedRequest, so a change there affects every call.
 */
import { NotSupported } from '../../base/errors.ts';
import type { Dict, Int, Market, Num, OrderRequest, OrderSide, OrderType, Str } from '../../base/records.ts';
import { GateStreamAccount } from './account.ts';

/**
 * Whole channel names are compared, so "options.order_place" and "futures.order_batch_place" go
 * without the extra header.
 */
const taggedChannels = new Set(['spot.order_place', 'futures.order_place']);

/** Orders and queries over the socket; each address has a login of its own. */
export class GateStreamOrders extends GateStreamAccount {
  override async createOrderWs(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    // Stands before the loading, so that a refused order costs no request.
    this.refuseTriggers('createOrderWs', params);
    await this.loadMarketsAndAccount();
    const market = this.market(symbol);
    // `textIsRequired` follows the caller's parameters, which therefore cannot switch it off.
    const request = this.createOrderRequest(symbol, type, side, amount, price, {
      ...params,
      textIsRequired: true,
    });
    const answer = await this.requestPrivate(market, this.channelOf(market, 'order_place'), request);
    return this.requireOrderId(this.parseOrder(this.recordOf(answer), market));
  }

  /** `cost` is what the order spends, in the quote currency. Spot markets only. */
  async createMarketBuyOrderWithCostWs(symbol: string, cost: number, params: Dict = {}) {
    // The amount of 0 only fills its place, as the size of the order is given by `cost`. Written
    // last, the argument replaces a `cost` in the parameters.
    return this.createOrderWs(symbol, 'market', 'buy', 0, undefined, { ...params, cost });
  }

  /** Orders that the exchange refuses come back as rejected ones. */
  override async createOrdersWs(orders: OrderRequest[], params: Dict = {}) {
    // Markets must be there before the requests are built and the first symbol is looked up.
    await this.loadMarkets();
    const requests = this.createOrdersRequest(orders, params);
    // The first order stands for the whole batch: its market alone is checked and chooses the
    // address, so the list needs at least one order.
    const market = this.market(orders[0]!.symbol);
    if (!market.swap) throw new NotSupported(`${this.id} createOrdersWs() supports swap markets only`);
    const answer = await this.requestPrivate(market, this.channelOf(market, 'order_batch_place'), requests);
    return this.parseBatch('createOrdersWs', answer);
  }

  override async editOrderWs(
    id: string,
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount?: Num,
    price?: Num,
    params: Dict = {},
  ) {
    // The query is what remains of the parameters after the check for trigger orders.
    const [market, query] = await this.plainOrdersOf('editOrderWs', symbol, params);
    const request = this.editOrderRequest(id, symbol, type, side, amount, price, query);
    const answer = await this.requestPrivate(market, this.channelOf(market, 'order_amend'), request);
    return this.requireOrderId(this.parseOrder(this.recordOf(answer), market), 'editOrderWs');
  }

  override async cancelOrderWs(id: string, symbol?: Str, params: Dict = {}) {
    const [market, query] = await this.plainOrdersOf('cancelOrderWs', symbol, params);
    const { request, rest } = this.orderRequest('cancelOrderWs', id, symbol, query);
    const channel = this.channelOf(market, 'order_cancel');
    // Parameters left over are merged last, so they win over a field of the same name in the built
    // request.
    const answer = await this.requestPrivate(market, channel, { ...request, ...rest });
    return this.requireOrderId(this.parseOrder(this.recordOf(answer), market), 'cancelOrderWs');
  }

  /** The parameter or option `channel` replaces the usual one. */
  override async cancelAllOrdersWs(symbol?: Str, params: Dict = {}) {
    const methodName = 'cancelAllOrdersWs';
    const [market, ofPlain] = await this.plainOrdersOf(methodName, symbol, params);
    const usual = this.channelOf(market, 'order_cancel_cp');
    // Each step works on the parameters that the one before it left, so that what was read as a
    // setting is not sent as a field of the request. The order of these steps matters for that
    // reason.
    const [channel, ofChannel] = this.handleOptionAndParams(ofPlain, methodName, 'channel', usual);
    const [product, query] = this.handleProductAndParams(methodName, market, ofChannel);
    const [request, rest] = market.spot
      ? this.multiOrderSpotPrepareRequest(market, false, query)
      : this.prepareRequest(market, product, query);
    const answer = await this.requestPrivate(market, channel, { ...request, ...rest });
    // An empty list passes this check, but an answer without any result does not; it must not look
    // like a cancel that found no orders.
    this.requireOrderProof(answer !== undefined, methodName);
    return this.parseOrders(answer, market);
  }

  override async fetchOrderWs(id: string, symbol?: Str, params: Dict = {}) {
    const [market, query] = await this.plainOrdersOf('fetchOrderWs', symbol, params);
    const [request, rest] = this.fetchOrderRequest(id, symbol, query);
    const channel = this.channelOf(market, 'order_status');
    return this.parseFoundOrder(await this.requestPrivate(market, channel, { ...request, ...rest }), market);
  }

  override async fetchOpenOrdersWs(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // Without a limit only 100 would come, and none can be chosen by its time.
    const { most } = this.listRules.fetchOpenOrders!;
    const orders = await this.fetchOrdersByStatusWs('open', symbol, undefined, most, params);
    // The exchange was asked for neither `since` nor `limit`; both are applied here to the orders
    // that came. A limit of 5 thus still requests the largest page and then cuts it down.
    return this.filterBySinceLimit(orders, since, limit);
  }

  override async fetchClosedOrdersWs(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // Unlike with open orders, `since` and `limit` go into the request itself.
    return this.fetchOrdersByStatusWs('finished', symbol, since, limit, params);
  }

  override async fetchOrdersByStatusWs(
    status: string,
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ) {
    const [market, query] = await this.plainOrdersOf('fetchOrdersByStatusWs', symbol, params);
    // Can only be checked now, as the kind of market is known once the markets are loaded.
    if (!market.swap) {
      throw new NotSupported(
        `${this.id} fetchOrdersByStatusWs is only supported by swap markets. Use rest API for other markets`,
      );
    }
    const [base, rest] = this.prepareOrdersByStatusRequest(status, symbol, since, limit, query);
    // The currency of settlement is left out because the address already says it: getUrlByMarket
    // has one for usdt and one for btc.
    const request = { ...this.omit(base, 'settle'), ...rest };
    const answer = await this.requestPrivate(market, this.channelOf(market, 'order_list'), request);
    return this.parseOrders(answer, market, since, limit);
  }

  /** The market chooses the address. Its channels know no trigger orders. */
  private async plainOrdersOf(methodName: string, symbol: Str, params: Dict): Promise<[Market, Dict]> {
    // Both checks come before the loading, so a call without a symbol fails without any traffic.
    this.checkRequiredArgument(methodName, symbol, 'symbol');
    const rest = this.refuseTriggerOrders(methodName, params);
    await this.loadMarketsAndAccount();
    return [this.market(symbol), rest];
  }

  /**
   * Swaps and futures share a word: both give "futures.order_place", a pair gives
   * "spot.order_place".
   */
  private channelOf(market: Market, word: string): string {
    return `${this.getTypeByMarket(market)}.${word}`;
  }

  /** `type` is the word with which the channels of that address begin. */
  authenticate(url: string, type: string) {
    // The fixed id "authenticated" matters to handleMessage, which accepts a frame with that id
    // even if it is marked as an acknowledgement. Other requests wait for the frame after it.
    this.checkRequiredCredentials();
    return this.loginOnce(url, () => this.signedRequest('authenticated', `${type}.login`, {}));
  }

  /**
   * The login is awaited first, and a failed one keeps the request from being sent. Gives
   * undefined when the answer has no result, which callers have to expect.
   */
  private async requestPrivate(market: Market, channel: string, request: Dict | Dict[]): Promise<any> {
    const url = this.getUrlByMarket(market);
    await this.authenticate(url, this.getTypeByMarket(market));
    const { data } = await this.ask(url, (id) => this.signedRequest(String(id), channel, request));
    return data?.result;
  }

  /**
   * The clock is read once, because the signed text and the sent timestamp must agree. The
   * signature covers "api", the channel, the request as JSON and the time, joined by line breaks,
   * so the request must not change after this point. The id and the extra header are not part of
   * it.
   */
  private signedRequest(id: string, channel: string, request: Dict | Dict[]): Dict {
    const time = this.seconds();
    const payload = {
      req_id: id,
      timestamp: String(time),
      api_key: this.apiKey,
      signature: this.hmac(['api', channel, this.json(request), time].join('\n'), this.secret!, this.sha512),
      req_param: request,
      ...(taggedChannels.has(channel) && { req_header: { 'X-Gate-Channel-Id': 'marlix' } }),
    };
    return { id, time, channel, event: 'api', payload };
  }
}
