import { ArgumentsRequired } from '../../base/errors.ts';
import type {
  Dict,
  EditOrderRequest,
  Market,
  Num,
  Order,
  OrderRequest,
  OrderSide,
  OrderType,
  Str,
} from '../../base/records.ts';
import { HyperliquidOrderRequests } from './orderRequests.ts';
import type { SignedAction } from './signing.ts';

const orderStatuses = { triggered: 'open', filled: 'closed', scheduledCancel: 'canceled' };
const orderTypes = { 'stop limit': 'limit', 'stop market': 'market' };

/** Places and changes orders, and reads what the exchange tells of them. */
export class HyperliquidOrders extends HyperliquidOrderRequests {
  /**
   * A market order needs a `price`, and is filled within the parameter `slippage` of it (a fraction, 0.05 by default).
   * One that waits is filled within that of its trigger, and needs none. `vaultAddress` or `subAccountAddress` trades for
   * that account. After `expiresAfter`, in milliseconds, the exchange no longer accepts the order. With
   * `grouping: 'positionTpsl'` only the attached exits are placed, for the whole position.
   */
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Promise<Order> {
    await this.prepareTrading();
    const [order, shared] = this.parseCreateEditOrderArgs(
      undefined,
      symbol,
      type,
      side,
      amount,
      price,
      params,
    );
    return this.sendOne('createOrder', this.createOrdersRequest([order], shared));
  }

  override async createOrders(orders: OrderRequest[], params: Dict = {}) {
    await this.prepareTrading();
    return this.sendBatch('createOrders', this.createOrdersRequest(orders, params));
  }

  override async editOrder(
    id: string,
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount?: Num,
    price?: Num,
    params: Dict = {},
  ): Promise<Order> {
    if (!id) throw new ArgumentsRequired(`${this.id} editOrder() requires an id argument`);
    await this.prepareTrading();
    const [order, shared] = this.parseCreateEditOrderArgs(id, symbol, type, side, amount, price, params);
    return this.sendOne('editOrder', this.editOrdersRequest([order], shared));
  }

  override async editOrders(orders: EditOrderRequest[], params: Dict = {}) {
    await this.prepareTrading();
    return this.sendBatch('editOrders', this.editOrdersRequest(orders, params));
  }

  /** The time counts in whole minutes. Parameters: `randomize`, `reduceOnly`, `expiresAfter`. */
  override async createTwapOrder(
    symbol: string,
    side: OrderSide,
    amount: number,
    durationMs: number,
    params: Dict = {},
  ): Promise<Order> {
    this.checkRequiredArgument('createTwapOrder', amount, 'amount');
    this.checkRequiredArgument('createTwapOrder', durationMs, 'duration');
    this.refuseUnreadParameters('createTwapOrder', params, 'reduceOnly');
    await this.prepareTrading();
    const market = this.market(symbol);
    const twap = {
      a: this.assetOf(market),
      b: side === 'buy',
      s: this.amountToPrecision(symbol, amount),
      r: Boolean(params.reduceOnly),
      m: Math.floor(durationMs / 60_000),
      t: this.safeBool(params, 'randomize', false),
    };
    const status = await this.sendTwapAction('createOrder', { type: 'twapOrder', twap }, params);
    const oid = this.safeString(this.safeDict(status, 'running'), 'twapId');
    return this.requireOrderId(this.parseOrder({ status: 'running', oid }, market), 'createTwapOrder');
  }

  /** Gives the `status` of the answer: a word, or a record. */
  protected async sendTwapAction(methodName: string, action: Dict, params: Dict): Promise<any> {
    const terms = this.termsOfAction(methodName, params);
    const response = await this.privatePostExchange(this.l1Request(action, terms));
    return this.dataOf(response).status;
  }

  protected async prepareTrading(): Promise<void> {
    this.checkRequiredCredentials();
    await this.loadMarkets();
    await this.initializeClient();
  }

  protected async sendOne(methodName: string, request: SignedAction): Promise<Order> {
    const response = await this.privatePostExchange(request);
    this.checkStatuses(response);
    return this.parseActionResults(methodName, response, request)[0]!;
  }

  protected async sendBatch(methodName: string, request: SignedAction): Promise<Order[]> {
    return this.parseActionResults(methodName, await this.privatePostExchange(request), request);
  }

  /** The answer to orders, edits or cancels. It names no market: each status belongs to the entry at its place. */
  parseActionResults(methodName: string, response: Dict, { action }: SignedAction): Order[] {
    const entries: Dict[] = action.orders ?? action.cancels ?? action.modifies;
    const marketsByAsset = this.indexBy<Market>(this.markets, 'baseId');
    const told = this.safeList(this.dataOf(response), 'statuses', []);
    // An error may stand for the whole batch.
    const statuses = told.length === 1 && this.safeText(told[0], 'error') ? entries.map(() => told[0]) : told;
    const orders = statuses.map((status, place) => {
      const { oid, order, ...entry } = entries[place] ?? {};
      const { a, asset = a, o, c, cloid = c } = order ?? entry;
      const market = marketsByAsset[asset];
      const id = this.numberToString(o ?? oid);
      if (this.safeText(status, 'error')) return this.rejectedOrder(status, market, id, cloid);
      if (action.cancels) return this.parseCancellation(status, market, id, cloid);
      // An attached order is answered with a bare word, such as "waitingForTrigger".
      return this.parseOrder(this.isDictionary(status) ? status : { status }, market);
    });
    this.requireOrderProof(
      orders.some(({ status }) => status),
      methodName,
    );
    return orders;
  }

  protected parseCancellation(word: unknown, market?: Market, id?: Str, clientOrderId?: Str): Order {
    const status = word === 'success' ? 'canceled' : word;
    return this.safeOrder({ info: word, id, clientOrderId, symbol: market?.symbol, status }, market);
  }

  /** Reads an order as it stands, one in its `order` beside its status, and the result of an action. */
  override parseOrder(raw: Dict, market?: Market): Order {
    if (this.safeText(raw, 'error')) return this.rejectedOrder(raw, market);
    const order = this.safeDictN(raw, ['order', 'resting', 'filled'], raw);
    const own = this.marketOfCoin(this.safeString(order, 'coin'), market);
    const result = ['resting', 'filled'].find((key) => this.safeDict(raw, key));
    const status = this.safeString2(raw, 'status', 'marlixStatus', result === 'resting' ? 'open' : result);
    const timeInForce = this.safeStringUpper(order, 'tif') || undefined;
    const parsed = this.safeOrder(
      {
        id: this.safeString(order, 'oid'),
        clientOrderId: this.safeString(order, 'cloid'),
        timestamp: this.safeInteger(order, 'timestamp'),
        lastUpdateTimestamp: this.safeInteger(raw, 'statusTimestamp'),
        symbol: own.symbol,
        type: this.parseOrderType(this.safeStringLower(order, 'orderType')),
        timeInForce,
        postOnly: timeInForce === undefined ? undefined : timeInForce === 'ALO',
        reduceOnly: this.safeBool(order, 'reduceOnly'),
        side: this.parseSide(this.safeText(order, 'side')),
        price: this.safeString(order, 'limitPx'),
        triggerPrice: this.safeBool(order, 'isTrigger') ? this.safeString(order, 'triggerPx') : undefined,
        amount: this.safeString2(order, 'origSz', 'totalSz'),
        remaining: this.safeString(order, 'sz'),
        filled: this.safeString(raw.filled, 'totalSz'),
        average: this.safeString(order, 'avgPx'),
        status: this.parseOrderStatus(status),
        info: this.omit(raw, 'marlixStatus'),
      },
      own,
    );
    // The limit is up to 5 % away from what a market order was filled at.
    return parsed.filled && parsed.average === undefined ? { ...parsed, cost: undefined } : parsed;
  }

  /** Many words tell why an order has ended: "marginCanceled", "tickRejected". */
  parseOrderStatus(status: Str): Str {
    return (
      /(Rejected|Canceled)$/.exec(status ?? '')?.[1]!.toLowerCase() ?? this.translate(orderStatuses, status)
    );
  }

  parseOrderType(type: Str): Str {
    return this.translate(orderTypes, type);
  }
}
