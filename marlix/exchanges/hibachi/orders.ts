/*
 * Sends the signed requests and turns the answers into order records. Single calls have their own
 * endpoints, while batches of new orders, edits and cancels share one, where each entry's action
 * tells them apart. Markets are loaded before an order or edit is built, because building looks up
 * the symbol, and the account is added after signing. Placing and changing give back little more
 * than an id and a status; full details come from the fetch methods through the order parser.
 */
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
import { HibachiOrderRequests } from './orderRequests.ts';

/**
 * Orders that are still waiting or only partly filled count as open.
 */
const orderStatuses = {
  PENDING: 'open',
  CHILD_PENDING: 'open',
  SCHEDULED_TWAP: 'open',
  PLACED: 'open',
  PARTIALLY_FILLED: 'open',
  FILLED: 'closed',
  CANCELLED: 'canceled',
  REJECTED: 'rejected',
};

/**
 * Reverses the side names that createOrderRequest writes.
 */
const sides = { BID: 'buy', ASK: 'sell' };
const timesInForce = { POST_ONLY: 'PO', IOC: 'IOC' };

/** Places, changes, cancels and asks for orders. An edit or a cancel is done when its answer is no error. */
export class HibachiOrders extends HibachiOrderRequests {
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Promise<Order> {
    await this.loadMarkets();
    // The nonce is taken after the markets are loaded, so the time spent loading does not lie
    // between it and the request.
    const request = this.createOrderRequest(this.nextNonce(), symbol, type, side, amount, price, params);
    const response = await this.privatePostTradeOrder(this.withAccount(request));
    // The id is the only field read from the answer, and the result is not returned until
    // requireOrderId has had it.
    const id = this.safeString(response, 'orderId');
    return this.requireOrderId(this.safeOrder({ info: response, id, status: 'pending' }));
  }

  override async createOrders(orders: OrderRequest[], params: Dict = {}) {
    await this.loadMarkets();
    // The clock is read once for the batch, but nextNonce is called for each entry, since each
    // order is signed on its own.
    const clock = this.nonce();
    // All entries are built and signed before anything is sent, so one invalid order throws and no
    // order of the batch goes out. Each order's own parameters belong to its entry, those of the
    // call to the whole batch.
    const entries = orders.map(({ symbol, type, side, amount, price, params: own }) => ({
      ...this.createOrderRequest(this.nextNonce(clock), symbol, type, side, amount, price, own),
      action: 'place',
    }));
    const results = await this.sendBatch(
      entries,
      'pending',
      this.refuseUnreadParameters('createOrders', params),
    );
    return this.requireOrderIds(results);
  }

  /** The whole order is signed anew: it needs its type, side and amount, and a limit order its price. */
  override async editOrder(
    id: string,
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount?: Num,
    price?: Num,
    params: Dict = {},
  ): Promise<Order> {
    await this.loadMarkets();
    const request = this.editOrderRequest(this.nextNonce(), id, symbol, type, side, amount, price, params);
    const response = await this.privatePutTradeOrder(this.withAccount(request));
    // The id is the caller's, not one read from the answer.
    return this.safeOrder({ info: response, id, status: 'pending' });
  }

  override async editOrders(orders: EditOrderRequest[], params: Dict = {}) {
    await this.loadMarkets();
    const clock = this.nonce();
    const entries = orders.map(({ id, symbol, type, side, amount, price, params: own }) => ({
      ...this.editOrderRequest(this.nextNonce(clock), id, symbol, type, side, amount, price, own),
      action: 'modify',
    }));
    // Unlike new orders, edits need no check for ids afterwards: where an answer has none,
    // sendBatch takes it from the entry.
    return this.sendBatch(entries, 'pending', this.refuseUnreadParameters('editOrders', params));
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    // No markets are loaded, because the signature of a cancel covers the id alone.
    const request = this.withAccount(this.withUnsigned(this.cancelOrderRequest(id), params));
    return this.safeOrder({ info: await this.privateDeleteTradeOrder(request), id, status: 'canceled' });
  }

  override async cancelOrders(ids: string[], symbol?: Str, params: Dict = {}) {
    const entries = ids.map((id) => ({ ...this.cancelOrderRequest(id), action: 'cancel' }));
    return this.sendBatch(entries, 'canceled', params);
  }

  private async sendBatch(entries: Dict[], status: string, params: Dict): Promise<Order[]> {
    const response = await this.privatePostTradeOrders(this.withAccount({ orders: entries, ...params }));
    // The answer may be a bare list or an object with the list under "orders".
    const results = Array.isArray(response) ? response : this.safeList(response, 'orders');
    // Results are matched to entries by position, so this relies on the answer keeping the order
    // of the request.
    return this.recordsOf(results).map((raw, place) => {
      // Edits and cancels carry an id in their entry to fall back on. A new order has none, so
      // without an id in the answer it counts as refused.
      const id = this.safeText(raw, 'orderId') ?? this.safeText(entries[place], 'orderId');
      // A refusal becomes a rejected order in its own place and does not fail the others. If the
      // second of three cancels has an errorCode, the result still has three orders, and the
      // second is rejected.
      const isRefused = id === undefined || this.safeString(raw, 'status') === 'failed' || raw.errorCode;
      return isRefused ? this.rejectedOrder(raw, undefined, id) : this.safeOrder({ info: raw, id, status });
    });
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const nonce = this.nextNonce();
    // With no symbol there is no contract number, so the cancel is not narrowed to one market.
    const query = this.withAccount({ contractId: this.marketOrNull(symbol)?.numericId, ...params });
    // The signed message is the nonce alone, in 8 bytes, and the body must carry the same nonce.
    const signature = this.signMessage(this.numberToBE(nonce, 8), this.privateKey);
    const request = this.withUnsigned({ nonce, signature }, query);
    // Gives one record that holds the raw answer, not one for each cancelled order.
    return [this.safeOrder({ info: await this.privateDeleteTradeOrders(request) })];
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const request = { orderId: id, ...this.withAccount(params) };
    return this.parseFoundOrder(await this.privateGetTradeOrder(request), market);
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // The market, start and limit are not sent; they are applied to the answer.
    return this.parseOrders(await this.privateGetTradeOrders(this.withAccount(params)), market, since, limit);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // The start is rounded down to seconds for the request, and the parser below gets it again in
    // milliseconds.
    const terms = {
      contractId: market?.numericId,
      startTime: since && Math.floor(since / 1000),
      limit,
    };
    // Only a part of a history has its end converted: 1700000060000 goes out as endTime
    // 1700000060. Otherwise the parameters are sent as they came.
    const [request, query] = this.isPartOfHistory(params)
      ? this.handleUntilOption('endTime', terms, params, 0.001)
      : [terms, params];
    const response = await this.privateGetTradeAccountTrades(this.withAccount({ ...request, ...query }));
    return this.parseTrades(response.trades, market, since, limit);
  }

  override parseOrder(raw: Dict, market?: Market): Order {
    // Open orders can be fetched without a symbol, so the record's own symbol is looked up first
    // and the passed market may be missing.
    const own = this.safeNamedMarket(this.safeString(raw, 'symbol'), market);
    const flag = this.safeString(raw, 'orderFlags', '');
    // The single flag sets three fields: "POST_ONLY" gives "PO" and postOnly, while "REDUCE_ONLY"
    // gives reduceOnly and stays "GTC". No filled amount is set, since it follows from the other
    // two: 5 in total with 2 left means 3 filled.
    const order = {
      id: this.safeString(raw, 'orderId'),
      clientOrderId: this.safeString(raw, 'clientId'),
      timestamp: this.safeTimestamp(raw, 'creationTime'),
      symbol: own.symbol,
      status: this.parseOrderStatus(this.safeString(raw, 'status')),
      type: this.safeStringLower(raw, 'orderType'),
      side: this.safeString(sides, this.safeString(raw, 'side', '')),
      price: this.safeString(raw, 'price'),
      triggerPrice: this.safeString(raw, 'triggerPrice'),
      amount: this.safeString(raw, 'totalQuantity'),
      remaining: this.safeString(raw, 'availableQuantity'),
      timeInForce: this.safeString(timesInForce, flag, 'GTC'),
      postOnly: flag === 'POST_ONLY',
      reduceOnly: flag === 'REDUCE_ONLY',
      info: raw,
    };
    return this.safeOrder(order, own);
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }
}
