/*
 * Places, replaces, cancels and lists orders, and reads the user's own trades. Except for a cancel
 * by the exchange's own id, each call resolves the account through `loadAccountAndParams` and
 * merges it into the request. New orders and replacements share `orderTerms` and then pass
 * `requireStopPrice`, so a rule changed there affects both. The public request builders look up
 * markets without loading them, so a direct caller must load the markets first.
 */
import { BadRequest, NotSupported } from '../../base/errors.ts';
import type { Dict, Int, Market, Num, Order, OrderSide, OrderType, Str } from '../../base/records.ts';
import { NdaxMarketData } from './marketData.ts';

/**
 * Sent for every order that does not choose another time in force.
 */
const GOOD_TILL_CANCELED = 1;
/**
 * Offered to limit orders alone; `orderTerms` passes an empty table for other types.
 */
const immediateTimes = { IOC: 3, FOK: 4 };

/**
 * The same number as `Limit` in the table of order types; the two must stay equal.
 */
const LIMIT = 2;
/** The price that stop and trailing orders, the types 3 to 6, follow. */
const LAST_PRICE = 1;

/** StopMarket and StopLimit. Trailing orders keep a distance instead. */
const stopTypes = new Set([3, 4]);

/**
 * Turns a plain type into its waiting form once a trigger is given. The numbers stand beside the
 * names because a caller may pass the type as 1 or 2.
 */
const waitingTypes = { Market: 'StopMarket', '1': 'StopMarket', Limit: 'StopLimit', '2': 'StopLimit' };

const orderStatuses = {
  Accepted: 'open',
  Working: 'open',
  Rejected: 'rejected',
  Canceled: 'canceled',
  Expired: 'expired',
  FullyExecuted: 'closed',
};

/** Orders and own trades. The parameter `accountId` chooses among the user's accounts. */
export class NdaxOrders extends NdaxMarketData {
  /**
   * `amount` is in the base currency; `type` may be any of the option `orderTypes`. Parameters: `triggerPrice`,
   * `clientOrderId` (an integer), `accountId`, and for limit orders `timeInForce` ("IOC", "FOK").
   */
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    // Resolving the account comes first, since the request builder is synchronous and expects the
    // account fields among its parameters.
    const [account, query] = await this.loadAccountAndParams(params);
    const request = this.createOrderRequest(symbol, type, side, amount, price, { ...account, ...query });
    return this.requireOrderId(
      this.parseOrder(await this.privatePostSendOrder(request), this.market(symbol)),
    );
  }

  /** The parameters name the account: `omsId` and `AccountId`. */
  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    // Takes the trigger out under either name, so that it goes out as `StopPrice` and not a second
    // time under the caller's name.
    const [trigger, rest] = this.handleParamString2(params, 'triggerPrice', 'stopPrice');
    // The tables are keyed by capitalised names, so 'limit' has to become 'Limit'. A numeric type
    // becomes its text, such as '2'.
    const name = this.capitalize(String(type));
    // A 'limit' order with a trigger becomes 'StopLimit', which is number 4; without one it stays
    // 'Limit', number 2.
    const ownType = trigger ? this.translate(waitingTypes, name) : name;
    const [terms, query] = this.orderTerms('createOrder', symbol, ownType, side, amount, price, rest);
    // The test runs on the merged request, so a raw `StopPrice` among the parameters satisfies it
    // as well as a trigger does.
    return this.requireStopPrice('createOrder', 'triggerPrice', { ...terms, StopPrice: trigger, ...query });
  }

  /** Replaces the order by a new one with an id of its own. It cannot be given a trigger. */
  override async editOrder(
    id: string,
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount?: Num,
    price?: Num,
    params: Dict = {},
  ) {
    const [account, query] = await this.loadAccountAndParams(params);
    // Built before anything is sent, so bad arguments surface while the old order still stands.
    const request = this.editOrderRequest(id, symbol, type, side, amount, price, { ...account, ...query });
    // A type may be a number. Those that wait follow a price.
    const ownType = request.PegPriceType === undefined ? type : 'stop';
    // Has to come before the replacement is sent; afterwards the old order would already be gone.
    await this.requirePlainOrder('editOrder', { id, symbol, type: ownType, params, query: account });
    const response = await this.privatePostCancelReplaceOrder(request);
    const order = this.requireOrderId(this.parseOrder(response, this.market(symbol)), 'editOrder');
    return this.notePlainOrder(order, ownType, params);
  }

  editOrderRequest(
    id: string,
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount?: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    // Without this, a missing type would become the text 'undefined' in the conversion below.
    this.checkRequiredArgument('editOrder', type, 'type');
    // `orderTerms` sends every side but 'buy' as a sell, so a missing side must be stopped here.
    this.checkRequiredArgument('editOrder', side, 'side', ['buy', 'sell']);
    const ownType = this.capitalize(String(type));
    const [terms, query] = this.orderTerms('editOrder', symbol, ownType, side, amount, price, params);
    const request = { OrderIdToReplace: this.orderIdAsNumber('editOrder', id), ...terms, ...query };
    // An edit reads no trigger of its own, so a stop type can bring its price just in the raw
    // field `StopPrice`; that is why the error names this field.
    return this.requireStopPrice('editOrder', 'StopPrice', request);
  }

  /** What a new order and a replacement have alike, and the parameters that are left to send. */
  private orderTerms(
    methodName: string,
    symbol: string,
    ownType: string,
    side: OrderSide,
    amount: Num,
    price: Num,
    params: Dict,
  ): [terms: Dict, params: Dict] {
    const market = this.market(symbol);
    // The table holds names and numbers alike, so 'StopLimit' and '4' both give 4. An unknown type
    // has no entry and is refused.
    const typeNumber = this.safeInteger(this.options.orderTypes, ownType);
    if (typeNumber === undefined) {
      throw new NotSupported(`${this.id} ${methodName}() does not support ${ownType} orders`);
    }
    this.checkRequiredArgument(methodName, amount, 'amount');
    if (ownType === 'Limit' || ownType === 'StopLimit')
      this.checkRequiredArgument(methodName, price, 'price');
    // Removes every field that is handled here, so `rest` keeps just what is still unread. A raw
    // `OrderType` parameter replaces the number found from the type.
    const { omsId, AccountId, ClientOrderId, clientOrderId, OrderType = typeNumber, ...rest } = params;
    // Reads from `params`, because both names have already been taken out of `rest`.
    const clientId = this.safeString2(params, 'ClientOrderId', 'clientOrderId');
    const limitPrice = this.priceToPrecision(symbol, price);
    // Compares the final number, so a raw `OrderType` also decides whether IOC (3) and FOK (4) are
    // on offer.
    const ownTimes = Number(OrderType) === LIMIT ? immediateTimes : {};
    const [TimeInForce = GOOD_TILL_CANCELED, query] = this.takeOwnTimeInForce(ownTimes, rest);
    // Side 0 is a buy and 1 a sell, as in own trades. `LimitPrice` and `ClientOrderId` stay
    // undefined when not given; a bare `Number(undefined)` would put NaN into the request.
    const terms = {
      InstrumentId: this.safeInteger(market, 'id'),
      omsId,
      AccountId,
      TimeInForce,
      Side: side === 'buy' ? 0 : 1,
      Quantity: Number(this.amountToPrecision(symbol, amount)),
      OrderType,
      PegPriceType: OrderType >= 3 && OrderType <= 6 ? LAST_PRICE : undefined,
      LimitPrice: limitPrice && Number(limitPrice),
      ClientOrderId: clientId && this.orderIdAsNumber(methodName, clientId),
    };
    return [terms, this.refuseUnreadParameters(methodName, query)];
  }

  /** Without its price, a stop would wait for 0. */
  private requireStopPrice(methodName: string, name: string, request: Dict): Dict {
    // `Number` lets a raw type given as the text '4' match the set. `omitZero` makes a price of 0
    // count as missing. Types 5 and 6 pass without a stop price.
    if (stopTypes.has(Number(request.OrderType))) {
      this.checkRequiredArgument(methodName, this.omitZero(this.safeText(request, 'StopPrice')), name);
    }
    return request;
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}): Promise<Order> {
    await this.loadMarkets();
    await this.loadAccounts();
    const market = this.marketOrNull(symbol);
    const [clientOrderId, others] = this.handleParamString2(params, 'clientOrderId', 'ClOrderId');
    // One name is sent, not both: with a client id the exchange's `id` stays out of the request.
    const [name, query] = clientOrderId
      ? await this.clientIdAndParams(clientOrderId, others)
      : [{ OrderId: this.orderIdAsNumber('cancelOrder', id) }, others];
    const response = await this.privatePostCancelOrder({ omsId: this.omsId(), ...name, ...query });
    // The caller's `id` and client id are spread last and so replace whatever the answer says
    // about them.
    return this.withDatetimes({ ...this.parseOrder(response, market), id, clientOrderId });
  }

  /** What names an order by its client id in a cancel, and the parameters that are left. */
  private async clientIdAndParams(clientOrderId: string, params: Dict): Promise<[name: Dict, params: Dict]> {
    const number = this.orderIdAsNumber('cancelOrder', clientOrderId);
    if (number === 0) {
      throw new BadRequest(
        `${this.id} cancelOrder() cannot use the client id 0: every order without one has it`,
      );
    }
    const [account, query] = await this.loadAccountAndParams(params);
    return [{ ...account, ClOrderId: number, ClientOrderId: number }, query];
  }

  /** Only some accounts can choose a market, by the parameter `InstrumentId`; with others the orders of all go. */
  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    // Comes before any request, since a cancel meant for one market could otherwise take the
    // orders of all markets.
    this.refuseCancelBySymbol('cancelAllOrders', symbol);
    const [account, query] = await this.loadAccountAndParams(params);
    // The single record carries the raw answer to the whole cancel; it is not a list of the
    // cancelled orders.
    return [this.safeOrder({ info: await this.privatePostCancelAllOrders({ ...account, ...query }) })];
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    const [account, query] = await this.loadAccountAndParams(params);
    const market = this.marketOrNull(symbol);
    const request = { ...account, OrderId: this.orderIdAsNumber('fetchOrder', id) };
    const response = await this.privateGetGetOrderStatus({ ...request, ...query });
    return this.parseFoundOrder(this.recordOf(response), market);
  }

  /**
   * Symbol, `since` and limit are not sent; they are applied when the answer is parsed.
   */
  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const [account, query] = await this.loadAccountAndParams(params);
    const market = this.marketOrNull(symbol);
    return this.parseOrders(
      await this.privateGetGetOpenOrders({ ...account, ...query }),
      market,
      since,
      limit,
    );
  }

  override async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const [request, market] = await this.historyRequest(symbol, since, limit, params);
    // Since a start, all come at once: where pages are to be joined, none may be cut off.
    const page = this.limitOfAnswer('fetchOrders', params, limit);
    return this.parseOrders(await this.privateGetGetOrdersHistory(request), market, since, page);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const [request, market] = await this.historyRequest(symbol, since, limit, params);
    const page = this.limitOfAnswer('fetchMyTrades', params, limit);
    return this.parseTrades(await this.privateGetGetTradesHistory(request), market, since, page);
  }

  /**
   * Serves order and trade history alike. The start goes out in whole seconds, so 1700000000500
   * becomes 1700000000, slightly early; the callers therefore pass the exact `since` on to the
   * parser. With a start, `limit` is left out of the request.
   */
  private async historyRequest(symbol: Str, since: Int, limit: Int, params: Dict) {
    const [account, query] = await this.loadAccountAndParams(params);
    const market = this.marketOrNull(symbol);
    // A depth counts from the newest record on; without one, all that came since the start are told.
    const range = since === undefined ? { Depth: limit } : { StartTimeStamp: this.parseToInt(since / 1000) };
    return [{ ...account, InstrumentId: market?.id, ...range, ...query }, market] as const;
  }

  /**
   * Uses the same endpoint as `fetchMyTrades`, narrowed by the order's number instead of a range.
   * `since` and `limit` apply to the answer.
   */
  override async fetchOrderTrades(id: string, symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const [account, query] = await this.loadAccountAndParams(params);
    const market = this.marketOrNull(symbol);
    const request = { ...account, OrderId: this.orderIdAsNumber('fetchOrderTrades', id) };
    return this.parseTrades(
      await this.privateGetGetTradesHistory({ ...request, ...query }),
      market,
      since,
      limit,
    );
  }

  parseOrderStatus(state: Str): Str {
    return this.translate(orderStatuses, state);
  }

  /**
   * Also reads the answers to a new order and to a replacement. For a replacement the new order's
   * numbers win: ReplacementOrderId 1234 beside OrderId 1200 gives '1234'. Elsewhere a replacement
   * number of 0 is dropped and `OrderId` is used; a `StopPrice` of 0 likewise means no trigger.
   */
  override parseOrder(raw: Dict, market?: Market): Order {
    const own = this.safeNamedMarket(this.safeString(raw, 'Instrument'), market);
    // A number that does not apply is 0.
    const numberOf = (key: string) => this.omitZero(this.safeText(raw, key));
    return this.safeOrder(
      {
        id: numberOf('ReplacementOrderId') ?? numberOf('OrderId'),
        clientOrderId: numberOf('ReplacementClOrdId') ?? numberOf('ClientOrderId'),
        timestamp: this.safeInteger(raw, 'ReceiveTime'),
        lastTradeTimestamp: this.safeInteger(raw, 'LastUpdatedTime'),
        status: this.parseOrderStatus(this.safeString(raw, 'OrderState')),
        symbol: own.symbol,
        type: this.safeStringLower(raw, 'OrderType'),
        side: this.safeStringLower(raw, 'Side'),
        price: this.safeString(raw, 'Price'),
        triggerPrice: numberOf('StopPrice'),
        average: this.safeString(raw, 'AvgPrice'),
        amount: this.safeString(raw, 'OrigQuantity'),
        filled: this.safeString(raw, 'QuantityExecuted'),
        cost: this.safeString(raw, 'GrossValueExecuted'),
        info: raw,
      },
      own,
    );
  }
}
