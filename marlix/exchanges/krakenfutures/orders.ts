/*
 * Sends new and changed orders and reads the exchange's many forms of an order into one. An action
 * first has its markets loaded, then builds and sends the request, then checks the outcome, and
 * only then parses it. The parser picks the record that shows the order, turns the execution
 * events into trades, and derives filled amount, status and average from both. Since some records
 * are older than the executions beside them, whether to add those executions or not is carried
 * along with the record.
 */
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

/**
 * The failures come first, so a word that is also listed below keeps the status given there. The
 * table decides as well which words count as known when a refusal is looked for, so adding a word
 * changes that test too.
 */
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
/**
 * The parser of trades looks for the same two names to find the order of an execution.
 */
const priorForms = ['orderPriorExecution', 'orderPriorEdit'];

/** An order as an answer shows it. */
interface ShownOrder {
  order: Dict;
  /**
   * Kept apart from the order, because the price may stand on the event and not on the order.
   */
  price: Str;
  /** The record is older than the executions beside it, and does not count them. */
  isPrior: boolean;
}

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
    // Building the request does not wait for anything, yet it needs the market's id and precision,
    // so the markets must be there first.
    await this.loadMarkets();
    const response = await this.privatePostSendorder(
      this.createOrderRequest(symbol, type, side, amount, price, params),
    );
    const outcome = this.safeDict(response, 'sendStatus', {});
    // A refused order would otherwise be parsed and returned as if it had been placed.
    this.verifyOutcome(outcome, 'createOrder');
    return this.requireOrderId(this.parseOrder(outcome, this.market(symbol)));
  }

  override async createOrders(orders: OrderRequest[], params: Dict = {}) {
    await this.loadMarkets();
    const batchOrder = orders.map(({ symbol, type, side, amount, price, params: own }, index) => {
      // The tag is the position counted from 1, so the second order gets "2", and answers are
      // matched by it. An order's own parameters may replace the tag, the common ones win over
      // those, and "send" comes last so that nothing replaces it.
      const terms = { order_tag: String(index + 1), ...own, ...params, order: 'send' };
      return this.createOrderRequest(symbol, type, side, amount, price, terms);
    });
    // Parameters that were already worked into the single orders are left out at the top level.
    const response = await this.privatePostBatchorder({ batchOrder, ...this.omit(params, orderParameters) });
    return this.requireOrderIds(this.parseBatch(response, batchOrder, 'order_tag'));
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
    // An empty id is not sent. The caller's own id then names the order and arrives through the
    // query.
    const request = { orderId: id || undefined, size: amount, qtyMode, limitPrice: price, ...query };
    const response = await this.privatePostEditorder(request);
    const outcome = this.safeDict(response, 'editStatus', {});
    this.verifyOutcome(outcome, 'editOrder');
    // The info holds the whole answer here, not only the part the order was read from.
    return this.requireOrderId({ ...this.parseOrder(outcome), info: response }, 'editOrder');
  }

  /**
   * Works in two steps: the status word is checked first, then the events, which can show a
   * refusal even when the word is unknown.
   */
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
    // The length is tested because a check of every entry also holds for an empty list. An unknown
    // word with a single REJECT event is a refusal, but with a further event of another type it is
    // not.
    return !isKnown && events.length > 0 && events.every(({ type }) => type === 'REJECT');
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  /** Reads an order as lists hold it, the answer to a query for its status, or the events that an action caused. */
  override parseOrder(raw: Dict, market?: Market): Order {
    // The answer to a status query nests the order and puts the status beside it, so it needs its
    // own reader. This must come first, as the code below looks for the fields on the outer
    // record.
    if (this.isDictionary(raw.order)) return this.parseQueriedOrder(raw, market);
    const ownStatus = this.safeText(raw, 'status');
    // A status with an empty list of events means a refusal. A record from a list of orders has no
    // such field at all and passes on.
    if (ownStatus && this.safeList(raw, 'orderEvents')?.length === 0) return this.rejectedOrder(raw, market);

    const events = this.safeRecords(raw, 'orderEvents');
    const shown = this.orderShownBy(events, raw);
    const { order } = shown;
    const own = this.marketOf(this.safeString2(order, 'symbol', 'tradeable'), market);
    const ownType = this.safeStringLower2(order, 'type', 'orderType');
    const type = this.parseOrderType(ownType);
    const limitTime = ownType === 'fok' ? 'fok' : 'gtc';
    // Only executions become trades. Other events tell of the order but not of a fill.
    const trades = this.parseTrades(events.filter((event) => event.type === 'EXECUTION'));
    const progress = this.progressOf(shown, trades);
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
        timeInForce: type === 'market' ? 'ioc' : limitTime,
        postOnly: ownType === 'post',
        reduceOnly: this.safeBool2(order, 'reduceOnly', 'reduce_only'),
        side: this.safeStringLower2(order, 'side', 'direction'),
        price: shown.price,
        triggerPrice:
          this.safeString2(order, 'triggerPrice', 'stopPrice') ??
          this.safeString(order.priceTriggerOptions, 'triggerPrice'),
        status: this.statusAfter(status, shown, progress.filled, trades),
        ...progress,
        average: this.averageOf(trades),
        trades,
        info: raw,
      },
      own,
    );
  }

  /** By the first event that shows it; without one, the answer itself is the order. */
  private orderShownBy(events: Dict[], raw: Dict): ShownOrder {
    // The first event that shows the order decides. Within one event, the order as it is
    // afterwards is preferred to the one before.
    for (const event of events) {
      const present = this.safeDictN(event, presentForms);
      if (present) return { order: present, price: this.safeString(present, 'limitPrice'), isPrior: false };
      const prior = this.safeDictN(event, priorForms);
      if (prior) return { order: prior, price: this.priceIn(event, prior), isPrior: true };
    }
    // Without events there is no last one, and the price is then the order's own limit price.
    return { order: raw, price: this.priceIn(events.at(-1), raw), isPrior: false };
  }

  /**
   * A price on the event goes before the limit price of the order.
   */
  private priceIn(event: Dict | undefined, order: Dict): Str {
    return this.safeText(event, 'price') ?? this.safeString(order, 'limitPrice');
  }

  /**
   * A prior record lacks the executions, so they are added: quantity 10, filled 0 and trades of 4
   * and 3 give 7 filled and 3 left. A present record already counts them, so the larger number is
   * taken: 7 and 7 stay 7 and do not become 14.
   */
  private progressOf({ order, isPrior }: ShownOrder, trades: Trade[]) {
    const amount = this.safeText(order, 'quantity');
    const counted = this.safeString2(order, 'filledSize', 'filled', '0');
    const executed = this.sumOfTrades(trades, 'amount') ?? '0';
    const left = isPrior ? Precise.stringSub(amount, executed) : undefined;
    return {
      amount,
      filled: isPrior ? Precise.stringAdd(counted, executed) : Precise.stringMax(counted, executed),
      remaining: this.safeText(order, 'unfilledSize') ?? left,
    };
  }

  private statusAfter(status: Str, { order, isPrior }: ShownOrder, filled: Str, trades: Trade[]): Str {
    // These two are final, even if part of the order was filled before.
    if (status === 'canceled' || status === 'rejected') return status;
    const amount = this.safeText(order, 'quantity');
    // A prior record still shows the order as open, so executions that cover its quantity close it
    // here.
    if (isPrior && Precise.stringGe(this.sumOfTrades(trades, 'amount'), amount)) return 'closed';
    // What is left of an immediate order does not rest.
    const isImmediate = order.type === 'ioc' || order.type === 'fok';
    // Applies only if something was filled. An immediate order of 10 with 4 filled becomes
    // canceled, and with 10 filled closed. With nothing filled, the status stays as it was told.
    const hasEnded = status === 'open' && isImmediate && Precise.stringGt(filled, '0');
    if (!hasEnded) return status;
    return Precise.stringGe(filled, amount) ? 'closed' : 'canceled';
  }

  /** By contracts: the cost of inverse ones is no product of price and amount. */
  private averageOf(trades: Trade[]): Str {
    const products = trades.map((trade) => ({
      cost: Precise.stringMul(this.safeString(trade, 'price'), this.safeString(trade, 'amount')),
    }));
    // Weighted by amount: 2 contracts at 100 and 3 at 110 give (200 + 330) / 5 = 106.
    return Precise.stringDiv(this.sumOfTrades(products, 'cost'), this.sumOfTrades(trades, 'amount'));
  }

  /**
   * No events come with this form, so the filled amount is the exchange's own count and there are
   * neither trades nor an average to derive. The status is read from the outer record, everything
   * else from the nested order.
   */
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
