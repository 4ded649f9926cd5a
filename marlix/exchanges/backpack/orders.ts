/*
 * Places, cancels and looks up orders, and reads the account's fills. New orders, whether single,
 * in a batch or sized by cost, are translated in createOrderRequest, and parseOrder is its
 * counterpart for the answers. The markets must be loaded before a symbol can be looked up, so the
 * public methods do that first, directly or through loadRequiredMarket. Fills go through the
 * inherited parseTrade.
 */
import { NotSupported } from '../../base/errors.ts';
import type {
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
import { BackpackMarketData } from './marketData.ts';

/**
 * The largest unsigned number of 32 bits, 2^32 - 1, which is itself still allowed.
 */
const MAX_UINT32 = 4294967295;

const ownSides = { buy: 'Bid', sell: 'Ask' };
/**
 * A rule without an entry, such as NONE, becomes undefined in createOrderRequest, so no rule is
 * set for the order.
 */
const selfTradeRules = {
  EXPIRE_MAKER: 'RejectMaker',
  EXPIRE_TAKER: 'RejectTaker',
  EXPIRE_BOTH: 'RejectBoth',
};

/**
 * An order that waits for its trigger counts as open and an expired one as canceled; TriggerFailed
 * is the one state that gives rejected.
 */
const orderStatuses = {
  New: 'open',
  PartiallyFilled: 'open',
  TriggerPending: 'open',
  Filled: 'closed',
  Cancelled: 'canceled',
  Expired: 'canceled',
  TriggerFailed: 'rejected',
};

/** Places, cancels and lists orders, and lists their fills. */
export class BackpackOrders extends BackpackMarketData {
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
    // The id is demanded here, since parseOrder itself accepts a record without one.
    return this.requireOrderId(
      this.parseOrder(await this.privatePostApiV1Order(request), this.market(symbol)),
    );
  }

  override async createOrders(orders: OrderRequest[], params: Dict = {}) {
    await this.loadMarkets();
    // The shared params are spread last and win over those of a single order. All requests are
    // built before anything is sent, so one invalid order throws and none of the batch is placed.
    const requests = orders.map(({ symbol, type, side, amount, price, params: own }) =>
      this.createOrderRequest(symbol, type, side, amount, price, { ...own, ...params }),
    );
    const response = await this.privatePostApiV1Orders(requests);
    // In the order of the requests: a refused entry has nothing else to tell which one it is.
    return this.requireOrderIds(this.recordsOf(response).map((raw) => this.parseOrder(raw)));
  }

  /**
   * The amount of 0 is a placeholder: when a cost is given, createOrderRequest sends quoteQuantity
   * and does not read the amount. The cost argument follows params, so it replaces a cost given
   * there.
   */
  override async createMarketBuyOrderWithCost(symbol: string, cost: number, params: Dict = {}) {
    return this.createOrder(symbol, 'market', 'buy', 0, undefined, { ...params, cost });
  }

  /**
   * The cost is in the quote currency here too: 50 is sent as a quoteQuantity of 50, not as 50
   * units of the base.
   */
  override async createMarketSellOrderWithCost(symbol: string, cost: number, params: Dict = {}) {
    return this.createOrder(symbol, 'market', 'sell', 0, undefined, { ...params, cost });
  }

  /**
   * Takes the parameters apart step by step, each helper handing on what it did not use. What
   * remains at the end goes to refuseUnreadParameters, which is given timeInForce and reduceOnly
   * as the names that may stay. A newly supported parameter must therefore be taken out before
   * that call or be added to those names. The markets must already be loaded.
   */
  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const market = this.market(symbol);
    const isMarket = type === 'market';
    if (!isMarket) this.checkRequiredArgument('createOrder', price, 'price');
    const [isPostOnly, afterPostOnly] = this.handlePostOnly(isMarket, false, params);
    const [rule, afterRule] = this.handleOptionAndParams(afterPostOnly, 'createOrder', 'selfTradePrevention');
    // Only a market order can be sized by cost. For other types a cost stays among the parameters
    // and meets the check for unread ones.
    const [cost, afterCost] = isMarket
      ? this.handleParamString2(afterRule, 'cost', 'quoteQuantity')
      : [undefined, afterRule];
    const { triggerPrice, clientOrderId, stopLoss, takeProfit, ...rest } = afterCost;
    const query = this.refuseUnreadParameters('createOrder', rest, 'timeInForce', 'reduceOnly');
    const trigger = this.priceToPrecision(symbol, triggerPrice);
    // One size field is set. A cost of 50 gives a quoteQuantity of 50, even with a trigger.
    // Without a cost, an amount of 2 becomes triggerQuantity if there is a trigger price, and
    // quantity if there is none.
    return {
      symbol: market.id,
      side: this.encodeOrderSide(side),
      orderType: this.capitalize(type),
      price: isMarket ? undefined : this.priceToPrecision(symbol, price),
      ...(cost === undefined
        ? { [trigger === undefined ? 'quantity' : 'triggerQuantity']: this.amountToPrecision(symbol, amount) }
        : { quoteQuantity: this.costToPrecision(symbol, cost) }),
      triggerPrice: trigger,
      clientId: this.clientIdOf('createOrder', clientOrderId),
      postOnly: isPostOnly || undefined,
      takeProfitTriggerPrice: this.triggerOfExit(symbol, takeProfit, 'takeProfit'),
      takeProfitLimitPrice: this.priceToPrecision(symbol, takeProfit?.price),
      stopLossTriggerPrice: this.triggerOfExit(symbol, stopLoss, 'stopLoss'),
      stopLossLimitPrice: this.priceToPrecision(symbol, stopLoss?.price),
      selfTradePrevention: this.safeString(selfTradeRules, rule),
      ...query,
    };
  }

  /** The exchange knows client ids of 32 bits only, and ignores what it does not know. */
  private clientIdOf(methodName: string, clientOrderId: unknown): Int {
    // A missing id is no error and simply sends none. Otherwise only digits pass, which refuses
    // -1, 1.5 and abc. The limit is inclusive: 4294967295 is accepted and 4294967296 throws.
    if (!this.valueIsDefined(clientOrderId)) return undefined;
    const id = /^\d+$/.test(String(clientOrderId)) ? Number(clientOrderId) : undefined;
    if (id !== undefined && id <= MAX_UINT32) return id;
    throw new NotSupported(
      `${this.id} ${methodName}() supports as clientOrderId only a whole number from 0 to ${MAX_UINT32}`,
    );
  }

  /** Without its trigger an exit would be lost, and the order placed unprotected. */
  private triggerOfExit(symbol: string, exit: unknown, name: string): Str {
    if (!exit) return undefined;
    const trigger = this.safeText(exit, 'triggerPrice');
    // An exit with only a limit price throws here, before the order is sent. The limit price
    // itself is optional and read in createOrderRequest.
    this.checkRequiredArgument('createOrder', trigger, `${name}.triggerPrice`);
    return this.priceToPrecision(symbol, trigger);
  }

  encodeOrderSide(side: OrderSide): string {
    return this.translate(ownSides, side);
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    const market = await this.loadRequiredMarket('cancelOrder', symbol);
    const response = await this.privateDeleteApiV1Order({ orderId: id, symbol: market.id, ...params });
    return this.requireOrderId(this.parseOrder(response, market), 'cancelOrder');
  }

  /**
   * A missing symbol throws before anything is canceled, so a call never reaches beyond one market
   * by omission.
   */
  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    const market = await this.loadRequiredMarket('cancelAllOrders', symbol);
    const response = await this.privateDeleteApiV1Orders({ symbol: market.id, ...params });
    return this.parseOrders(this.recordsOf(response), market);
  }

  override async fetchOpenOrder(id: string, symbol?: Str, params: Dict = {}) {
    const market = await this.loadRequiredMarket('fetchOpenOrder', symbol);
    // The client id is taken out of params even when an order id is given, and the order id wins.
    // An empty order id falls back to the client id, which must pass the same 32-bit check as for
    // a new order.
    const { clientOrderId, ...query } = params;
    // Both at once are refused.
    const name = id ? { orderId: id } : { clientId: this.clientIdOf('fetchOpenOrder', clientOrderId) };
    const response = await this.privateGetApiV1Order({ symbol: market.id, ...name, ...query });
    return this.parseFoundOrder(response, market);
  }

  private async loadRequiredMarket(methodName: string, symbol: Str): Promise<Market> {
    await this.loadMarkets();
    this.checkRequiredArgument(methodName, symbol, 'symbol');
    return this.market(symbol);
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // Neither since nor limit is sent; parseOrders applies them to the returned list.
    const response = await this.privateGetApiV1Orders({ symbol: market?.id, ...params });
    return this.parseOrders(this.recordsOf(response), market, since, limit);
  }

  override async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const response = await this.privateGetWapiV1HistoryOrders({ symbol: market?.id, limit, ...params });
    return this.parseOrders(this.recordsOf(response), market, since, limit);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // With a start time the fills are requested oldest first, so that a limit keeps those right
    // after since. Newest first, the limit would keep the latest ones and could skip the fills in
    // between.
    const terms = {
      symbol: market?.id,
      from: since,
      sortDirection: since === undefined ? undefined : 'Asc',
      limit,
      fillType: 'User',
    };
    const [request, query] = this.handleUntilOption('to', terms, params);
    const response = await this.privateGetWapiV1HistoryFills({ ...request, ...query });
    return this.parseTrades(response, market, since, limit);
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  /**
   * Reads new, canceled and listed orders alike. Without a given market, as in a batch, the symbol
   * comes from the record.
   */
  override parseOrder(raw: Dict, given?: Market): Order {
    const id = this.safeString(raw, 'id');
    const clientOrderId = this.safeString(raw, 'clientId');
    const market = this.safeMarket(this.safeString(raw, 'symbol'), given);
    // A record with a code is a refusal and has no order to read, so it leaves before the normal
    // fields are parsed.
    if (this.safeText(raw, 'code')) return this.rejectedOrder(raw, market, id, clientOrderId);
    // The size is read from triggerQuantity when quantity is absent, mirroring the two names used
    // in the request. The stop-loss and take-profit prices prefer the trigger price and fall back
    // to the limit price.
    return this.safeOrder(
      {
        id,
        clientOrderId,
        timestamp: this.parse8601(raw.createdAt) ?? this.safeInteger(raw, 'createdAt'),
        symbol: market.symbol,
        type: this.safeStringLower(raw, 'orderType'),
        timeInForce: this.safeString(raw, 'timeInForce'),
        side: this.parseOrderSide(this.safeString(raw, 'side')),
        amount: this.safeString2(raw, 'quantity', 'triggerQuantity'),
        price: this.safeString(raw, 'price'),
        triggerPrice: this.safeString(raw, 'triggerPrice'),
        filled: this.safeString(raw, 'executedQuantity'),
        cost: this.safeString(raw, 'executedQuoteQuantity'),
        status: this.parseOrderStatus(this.safeString(raw, 'status')),
        reduceOnly: this.safeBool(raw, 'reduceOnly'),
        postOnly: this.safeBool(raw, 'postOnly'),
        stopLossPrice: this.safeString2(raw, 'stopLossTriggerPrice', 'stopLossLimitPrice'),
        takeProfitPrice: this.safeString2(raw, 'takeProfitTriggerPrice', 'takeProfitLimitPrice'),
        info: raw,
      },
      market,
    );
  }
}
