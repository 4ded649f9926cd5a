import { InvalidOrder } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Dict,
  Market,
  Num,
  Order,
  OrderRequest,
  OrderSide,
  OrderType,
  Str,
  Trade,
} from '../../base/records.ts';
import { actionFailures } from './errors.ts';
import { KrakenfuturesOrderRequests, orderParameters } from './orderRequests.ts';

const orderStatuses = {
  ...Object.fromEntries(Object.keys(actionFailures).map((failure) => [failure, 'rejected'])),
  placed: 'open',
  edited: 'open',
  untouched: 'open',
  partiallyFilled: 'open',
  ENTERED_BOOK: 'open',
  TRIGGER_PLACED: 'open',
  PARTIALLY_FILLED: 'open',
  UNTOUCHED: 'open',
  filled: 'closed',
  FULLY_EXECUTED: 'closed',
  cancelled: 'canceled',
  CANCELLED: 'canceled',
  REJECTED: 'rejected',
  TRIGGER_ACTIVATION_FAILURE: 'rejected',
};

/** Where an event shows the order: as it is afterwards, or as it was before. */
const presentForms = ['new', 'order', 'orderTrigger'];
const priorForms = ['orderPriorExecution', 'orderPriorEdit'];

/** Places and changes orders, and reads what the exchange tells of them. */
export class KrakenfuturesOrders extends KrakenfuturesOrderRequests {
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Promise<Order> {
    await this.loadMarkets();
    const response = await this.privatePostSendorder(
      this.createOrderRequest(symbol, type, side, amount, price, params),
    );
    const outcome = this.safeDict(response, 'sendStatus', {});
    this.verifyOutcome(outcome, 'createOrder');
    return this.requireOrderId(this.parseOrder(outcome, this.market(symbol)));
  }

  override async createOrders(orders: OrderRequest[], params: Dict = {}) {
    await this.loadMarkets();
    const batchOrder = orders.map(({ symbol, type, side, amount, price, params: own }, index) => {
      const terms = { order_tag: String(index + 1), ...own, ...params, order: 'send' };
      return this.createOrderRequest(symbol, type, side, amount, price, terms);
    });
    const response = await this.privatePostBatchorder({ batchOrder, ...this.omit(params, orderParameters) });
    return this.requireOrderIds(this.parseOrders(this.safeRecords(response, 'batchStatus')));
  }

  /** Changes amount and price, which go out as they are given, and the parameter `stopPrice`. */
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
    this.checkRequiredArgument('editOrder', id || params.cliOrdId, 'non-empty id');
    const query = this.refuseUnreadParameters('editOrder', params, 'stopPrice');
    // Otherwise the amount would count for what is still open.
    const qtyMode = this.valueIsDefined(amount) ? 'ABSOLUTE' : undefined;
    const request = { orderId: id || undefined, size: amount, qtyMode, limitPrice: price, ...query };
    const response = await this.privatePostEditorder(request);
    const outcome = this.safeDict(response, 'editStatus', {});
    this.verifyOutcome(outcome, 'editOrder');
    return this.requireOrderId({ ...this.parseOrder(outcome), info: response }, 'editOrder');
  }

  private verifyOutcome(outcome: Dict, methodName: string): void {
    const status = this.safeString(outcome, 'status');
    this.verifyOrderActionSuccess(status, methodName, ['filled']);
    if (!this.isRejected(outcome)) return;
    throw new InvalidOrder(`${this.id}: ${methodName} failed due to ${status}`);
  }

  /** Whether the events tell of a refusal for which the status has a word that is not known. */
  private isRejected(outcome: Dict): boolean {
    const events = this.safeRecords(outcome, 'orderEvents');
    const isKnown = Object.hasOwn(orderStatuses, this.safeString(outcome, 'status', ''));
    return !isKnown && events.length > 0 && events.every(({ type }) => type === 'REJECT');
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  /** Reads an order as lists hold it, the answer to a query for its status, or the events that an action caused. */
  override parseOrder(raw: Dict, market?: Market): Order {
    if (this.isDictionary(raw.order)) return this.parseQueriedOrder(raw, market);
    const ownStatus = this.safeText(raw, 'status');
    if (ownStatus && this.safeList(raw, 'orderEvents')?.length === 0) return this.rejectedOrder(raw, market);

    const events = this.safeRecords(raw, 'orderEvents');
    const first =
      events.find((event) => this.safeDictN(event, [...presentForms, ...priorForms])) ?? events.at(-1);
    const present = this.safeDictN(first, presentForms);
    const prior = present ? undefined : this.safeDictN(first, priorForms);
    const order = present ?? prior ?? raw;
    const own = this.marketOf(this.safeString2(order, 'symbol', 'tradeable'), market);
    const ownType = this.safeStringLower2(order, 'type', 'orderType');
    const type = this.parseOrderType(ownType);
    const trades = this.parseTrades(events.filter((event) => event.type === 'EXECUTION'));
    const status = this.isRejected(raw) ? 'rejected' : this.parseOrderStatus(ownStatus);
    return this.safeOrder(
      {
        id: this.safeString2(raw, 'order_id', 'orderId') ?? this.safeString2(order, 'orderId', 'uid'),
        clientOrderId: this.safeStringN(order, ['clientOrderId', 'clientId', 'cliOrdId']),
        timestamp: this.safeInteger(order, 'timestamp') ?? this.timeOf(order, 'timestamp', 'receivedTime'),
        lastUpdateTimestamp:
          this.safeInteger(order, 'lastUpdateTimestamp') ?? this.timeOf(order, 'lastUpdateTime'),
        symbol: own.symbol,
        type,
        timeInForce: type === 'market' ? 'ioc' : 'gtc',
        postOnly: ownType === 'post',
        reduceOnly: this.safeBool2(order, 'reduceOnly', 'reduce_only'),
        side: this.safeStringLower2(order, 'side', 'direction'),
        price: (present ? undefined : this.safeText(first, 'price')) ?? this.safeString(order, 'limitPrice'),
        triggerPrice:
          this.safeString2(order, 'triggerPrice', 'stopPrice') ??
          this.safeString(order.priceTriggerOptions, 'triggerPrice'),
        ...this.progressOf(order, status, trades, prior !== undefined),
        trades,
        info: raw,
      },
      own,
    );
  }

  /** A record from before the executions does not count them yet. */
  private progressOf(order: Dict, status: Str, trades: Trade[], isPrior: boolean): Dict {
    const amount = this.safeText(order, 'quantity');
    const filled = this.safeString2(order, 'filledSize', 'filled', '0');
    const executed = this.sumOfTrades(trades, 'amount') ?? '0';
    const weighted = trades.reduce<Str>(
      (sum, trade) =>
        Precise.stringAdd(
          sum,
          Precise.stringMul(this.safeString(trade, 'amount'), this.safeString(trade, 'price')),
        ),
      '0',
    );
    const total = isPrior ? Precise.stringAdd(filled, executed) : Precise.stringMax(filled, executed);
    const isUsedUp = isPrior && trades.length > 0 && Precise.stringGe(executed, amount);
    return {
      status: this.statusAfter(order, status, total, isUsedUp),
      amount,
      filled: total,
      remaining:
        this.safeText(order, 'unfilledSize') ?? (isPrior ? Precise.stringSub(amount, executed) : undefined),
      average: Precise.stringDiv(weighted, executed),
    };
  }

  private statusAfter(order: Dict, status: Str, filled: Str, isUsedUp: boolean): Str {
    if (status === 'canceled' || status === 'rejected') return status;
    if (isUsedUp) return 'closed';
    // What is left of an immediate order does not rest.
    const hasEnded = status === 'open' && order.type === 'ioc' && Precise.stringGt(filled, '0');
    if (!hasEnded) return status;
    return Precise.stringGe(filled, this.safeText(order, 'quantity')) ? 'closed' : 'canceled';
  }

  private parseQueriedOrder(raw: Dict, market?: Market): Order {
    const { order } = raw;
    const own = this.marketOf(this.safeString(order, 'symbol'), market);
    return this.safeOrder(
      {
        id: this.safeString(order, 'orderId'),
        clientOrderId: this.safeString(order, 'cliOrdId'),
        timestamp: this.timeOf(order, 'timestamp'),
        datetime: this.safeText(order, 'timestamp'),
        lastUpdateTimestamp: this.timeOf(order, 'lastUpdateTimestamp'),
        symbol: own.symbol,
        status: this.parseOrderStatus(this.safeString(raw, 'status')),
        reduceOnly: this.safeBool(order, 'reduceOnly'),
        side: this.safeString(order, 'side'),
        price: this.safeString(order, 'limitPrice'),
        triggerPrice: this.safeString(order.priceTriggerOptions, 'triggerPrice'),
        amount: this.safeString(order, 'quantity'),
        filled: this.safeString(order, 'filled'),
        info: raw,
      },
      own,
    );
  }
}
