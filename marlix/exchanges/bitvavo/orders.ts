/*
 * Sends order requests and reads the answers into unified orders and trades. Calls load the
 * markets, build the request with the inherited builders, send it and parse the answer against the
 * market. Creating, changing or cancelling a single order also insists that the parsed answer
 * carries an order id. The lists of orders and own trades can be gathered page by page instead,
 * and `parseOrder` is the one place that defines how a raw order is read.
 */
import { BadRequest } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Int, Market, Num, Order, OrderSide, OrderType, Str } from '../../base/records.ts';
import { BitvavoOrderRequests } from './orderRequests.ts';

/**
 * Many states of the exchange fold into three: an order waiting for its trigger or filled in part
 * is still open, and one that expired or was rejected counts as canceled. The precise state
 * remains in the order's `info`.
 */
const orderStatuses = {
  new: 'open',
  partiallyFilled: 'open',
  awaitingTrigger: 'open',
  filled: 'closed',
  canceled: 'canceled',
  canceledAuction: 'canceled',
  canceledSelfTradePrevention: 'canceled',
  canceledIOC: 'canceled',
  canceledFOK: 'canceled',
  canceledMarketProtection: 'canceled',
  canceledPostOnly: 'canceled',
  expired: 'canceled',
  rejected: 'canceled',
};

/** Places, changes, cancels and finds orders, and lists the own trades. */
export class BitvavoOrders extends BitvavoOrderRequests {
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Promise<Order> {
    // `createOrderRequest` cannot wait for the markets itself, so they must be there before it
    // runs.
    await this.loadMarkets();
    const response = await this.privatePostOrder(
      this.createOrderRequest(symbol, type, side, amount, price, params),
    );
    return this.requireOrderId(this.parseOrder(response, this.market(symbol)));
  }

  /**
   * Only the cost is given, with no amount or price, so the order is sized in the quote currency.
   */
  override async createMarketBuyOrderWithCost(symbol: string, cost: number, params: Dict = {}) {
    return this.createSpotOrderWithCost(symbol, 'buy', cost, params);
  }

  override async createMarketSellOrderWithCost(symbol: string, cost: number, params: Dict = {}) {
    return this.createSpotOrderWithCost(symbol, 'sell', cost, params);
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
    const response = await this.privatePutOrder(
      this.editOrderRequest(id, symbol, type, side, amount, price, params),
    );
    return this.requireOrderId(this.parseOrder(response, this.market(symbol)), 'editOrder');
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    // Checked before the markets are loaded, so a call without a symbol fails before doing any
    // work; the builder checks again for those who call it directly.
    this.checkRequiredArgument('cancelOrder', symbol, 'symbol');
    await this.loadMarkets();
    const response = await this.privateDeleteOrder(this.cancelOrderRequest(id, symbol, params));
    return this.requireOrderId(this.parseOrder(response, this.market(symbol)), 'cancelOrder');
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    // Without a symbol the market is undefined and the request names none; each order in the
    // answer is then matched to its market by `parseOrder`.
    const market = this.marketOrNull(symbol);
    const [operatorId, query] = this.handleOperatorIdAndParams('cancelAllOrders', params, 'canceAllOrders');
    return this.parseOrders(
      await this.privateDeleteOrders({ market: market?.id, operatorId, ...query }),
      market,
    );
  }

  /** From 10 seconds to 5 minutes, for the orders of the group `codGroupId` (a parameter or option, else 1). */
  override async cancelAllOrdersAfter(timeoutMs: number, params: Dict = {}): Promise<Dict> {
    if (timeoutMs > 300000) {
      throw new BadRequest(
        `${this.id} cancelAllOrdersAfter() timeout should be less than or equal to 300000 milliseconds`,
      );
    }
    // Zero is let through on purpose of the condition: only values between 0 and 10000 are refused
    // here, and both 10000 and 300000 are accepted.
    if (timeoutMs > 0 && timeoutMs < 10000) {
      throw new BadRequest(
        `${this.id} cancelAllOrdersAfter() timeout should be 0 or greater than or equal to 10000 milliseconds`,
      );
    }
    await this.loadMarkets();
    const [codGroupId, query] = this.handleOptionAndParams(params, 'cancelAllOrdersAfter', 'codGroupId', 1);
    // The exchange takes whole seconds, so a fraction is cut off: 10999 ms becomes 10 s. A
    // negative timeout passes the checks above and is sent as 0.
    const expiryAfterSeconds = Math.max(0, Math.floor(timeoutMs / 1000));
    return this.privatePostCancelOrdersAfter({ codGroupId, expiryAfterSeconds, ...query });
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    // Takes the place of `loadMarkets` followed by `market`, and refuses a missing symbol.
    const market = await this.requiredMarket('fetchOrder', symbol);
    const request = { market: market.id, orderId: this.orderIdOf('fetchOrder', id, params) };
    // The parameters are spread over the request, so a `clientOrderId` in them is sent while
    // `orderId` is undefined.
    return this.parseFoundOrder(await this.privateGetOrder({ ...request, ...params }), market);
  }

  override async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    this.checkRequiredArgument('fetchOrders', symbol, 'symbol');
    await this.loadMarkets();
    // The paging helper is given the method's name and the untouched arguments; a plain call goes
    // on to one request.
    if (this.wantsPages('fetchOrders', params)) {
      return this.fetchPaginatedCallDynamic('fetchOrders', symbol, since, limit, params);
    }
    const response = await this.privateGetOrders(this.fetchOrdersRequest(symbol, since, limit, params));
    return this.parseOrders(response, this.market(symbol), since, limit);
  }

  /**
   * `since` and `limit` are not sent. They are given to `parseOrders` and so apply to the answer,
   * after the open orders have arrived; a time limit for the exchange itself would have to come
   * through `params`.
   */
  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    return this.parseOrders(
      await this.privateGetOrdersOpen({ market: market?.id, ...params }),
      market,
      since,
      limit,
    );
  }

  /**
   * Needs a symbol, as its request is built for one market.
   */
  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    this.checkRequiredArgument('fetchMyTrades', symbol, 'symbol');
    await this.loadMarkets();
    if (this.wantsPages('fetchMyTrades', params)) {
      return this.fetchPaginatedCallDynamic('fetchMyTrades', symbol, since, limit, params);
    }
    // `since` and `limit` are used twice, as terms of the request and again when the answer is
    // parsed.
    const response = await this.privateGetTrades(this.fetchMyTradesRequest(symbol, since, limit, params));
    return this.parseTrades(response, this.market(symbol), since, limit);
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  override parseOrder(raw: Dict, market?: Market) {
    // The market named in the record is looked up, with the caller's market as a help. Lists
    // fetched without a symbol depend on this, since they pass no market and may mix several.
    const own = this.safeMarket(this.safeString(raw, 'market'), market, '-');
    // What an order sized by cost has used so far: with `amountQuote` 100 and 40 remaining, 60 is
    // spent. It serves as the cost only where the record has no `filledAmountQuote`.
    const spent = Precise.stringSub(
      this.safeString(raw, 'amountQuote'),
      this.safeString(raw, 'amountQuoteRemaining'),
    );
    // As a string, a fee of "0" is truthy and kept; an order without the field gets no fee record.
    const fee = this.safeString(raw, 'feePaid');
    // Amounts and prices are handed over as strings along with the raw fills, and the order type
    // keeps the exchange's wording, such as 'stopLossLimit'.
    return this.safeOrder(
      {
        id: this.safeString(raw, 'orderId'),
        clientOrderId: this.safeString(raw, 'clientOrderId'),
        timestamp: this.safeInteger(raw, 'created'),
        symbol: own.symbol,
        type: this.safeString(raw, 'orderType'),
        side: this.safeString(raw, 'side'),
        timeInForce: this.safeString(raw, 'timeInForce'),
        postOnly: this.safeBool(raw, 'postOnly'),
        status: this.parseOrderStatus(this.safeString(raw, 'status')),
        price: this.safeString(raw, 'price'),
        triggerPrice: this.safeString(raw, 'triggerPrice'),
        amount: this.safeString(raw, 'amount'),
        filled: this.safeString(raw, 'filledAmount'),
        remaining: this.safeString(raw, 'amountRemaining'),
        cost: this.safeText(raw, 'filledAmountQuote') ?? spent,
        fee: fee && { cost: fee, currency: this.safeCurrencyCode(this.safeString(raw, 'feeCurrency')) },
        trades: this.safeRecords(raw, 'fills'),
        info: raw,
      },
      own,
    );
  }
}
