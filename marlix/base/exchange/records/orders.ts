import { ArgumentsRequired, BadResponse, ExchangeError, OrderNotFound } from '../../errors.ts';
import { Precise } from '../../precise.ts';
import type { Dict, Fee, Int, Market, Num, Order, OrderSide, OrderType, Str, Trade } from '../../records.ts';
import { withOthers, withoutEmptyTexts } from '../../support/completion.ts';
import type { Items } from './parsing.ts';
import { TradesLink } from './trades.ts';

/** Completes orders. */
export class OrdersLink extends TradesLink {
  /**
   * The record of an order just placed, changed or cancelled. Without an id it must not pass for done; an order that
   * was there before may be named by its client id.
   */
  requireOrderId(order: Order, methodName = 'createOrder'): Order {
    this.requireOrderProof(
      order.id || (/^(edit|cancel)/.test(methodName) && order.clientOrderId),
      methodName,
    );
    return order;
  }

  /** The same for a batch. One entry that tells its fate is enough: raising would hide it from the caller. */
  requireOrderIds(orders: Order[], methodName = 'createOrders'): Order[] {
    const isTold = orders.some(
      ({ id, clientOrderId, status }) => id || clientOrderId || status === 'rejected',
    );
    this.requireOrderProof(isTold, methodName);
    return orders;
  }

  /** The same where the exchange gives no id by design: the proof is its word of success. */
  requireOrderProof(proof: unknown, methodName: string): void {
    if (proof) return;
    const deed = methodName.startsWith('edit')
      ? 'changed'
      : methodName.startsWith('cancel')
        ? 'cancelled'
        : 'placed';
    throw new BadResponse(
      `${this.id} ${methodName}() got no order id in return. The order may have been ${deed}: see the open orders before trying again`,
    );
  }

  /** The entry of a batch that the exchange refused; `info` holds its reason, which may leave its outcome open. */
  rejectedOrder(info: unknown, market?: Market, id?: Str, clientOrderId?: Str): Order {
    const status = this.statusOfRefusal(info, market);
    return this.safeOrder({ info, id, clientOrderId, symbol: market?.symbol, status }, market);
  }

  /**
   * The record of a stop that has triggered. The order that it has placed may still rest in the book, and only that one's
   * own record tells what it fills. Some exchanges tell it here, too; but a 0 says nothing.
   */
  protected withoutFill(order: Order, told?: Str): Order {
    if (this.omitZero(told)) return order;
    return { ...order, filled: undefined, remaining: undefined, cost: undefined };
  }

  /** Parses the answer to a query for one order, which may be empty where the exchange knows no such order. */
  parseFoundOrder(raw: unknown, market?: Market): Order {
    const order = this.isDictionary(raw) ? this.parseOrder(raw, market) : undefined;
    if (order?.id || order?.clientOrderId) return order;
    throw new OrderNotFound(`${this.id} fetchOrder() could not find the order`);
  }

  /** Derives what the exchange left out from the other amounts and from the trades of the order. */
  safeOrder(order: Dict, market?: Market): Order {
    const trades = this.tradesOfOrder(order, market);
    const ofTrades = (key: string): Str =>
      this.safeString(order, key) ??
      this.safeString(
        trades.find((trade) => trade[key] !== undefined),
        key,
      );
    const type = ofTrades('type');
    const [fee, fees] = this.feesOfOrder(order, trades);
    const timestamp = this.safeInteger(order, 'timestamp');
    const triggerPrice = this.parseNumber(this.safeString2(order, 'triggerPrice', 'stopPrice'));
    const { price, amount, cost, average, filled, remaining } = this.amountsOfOrder(
      order,
      trades,
      type,
      market,
    );
    const { timeInForce, postOnly } = this.timeInForceOfOrder(order, type);
    const record: Order = {
      info: order.info,
      id: (this.safeString(order, 'id') ?? this.safeString(trades[0], 'order'))!,
      clientOrderId: this.safeString(order, 'clientOrderId'),
      timestamp,
      datetime: this.safeString(order, 'datetime') ?? this.iso8601(timestamp),
      symbol: ofTrades('symbol'),
      type,
      side: ofTrades('side'),
      lastTradeTimestamp: this.safeInteger(order, 'lastTradeTimestamp') ?? latestOf(trades),
      lastUpdateTimestamp: this.safeInteger(order, 'lastUpdateTimestamp'),
      price,
      amount,
      cost,
      average,
      filled,
      remaining,
      timeInForce,
      postOnly,
      trades: trades.map((trade) => this.finishedTrade(trade)),
      reduceOnly: order.reduceOnly,
      stopPrice: triggerPrice,
      triggerPrice,
      takeProfitPrice: this.safeNumber(order, 'takeProfitPrice'),
      stopLossPrice: this.safeNumber(order, 'stopLossPrice'),
      status: this.safeString(order, 'status'),
      fee,
      fees,
    };
    return withoutEmptyTexts(withOthers(record, order));
  }

  /** Parses a list of orders, or a dictionary of orders by their ids. */
  parseOrders(orders: Items, market?: Market, since?: Int, limit?: Int, params: Dict = {}): Order[] {
    const parse = ([id, raw]: [Str, any]) => this.parseOrder(id === undefined ? raw : { id, ...raw }, market);
    // Beside its orders, a dictionary may hold a count or a word of success.
    const entries = this.itemsWithIds(orders).filter(([id, raw]) => id === undefined || this.isObject(raw));
    const records = this.parseEach(entries, parse, params);
    // Refused entries of a batch seldom name their market, and must not be sorted out for that.
    for (const order of records) {
      const isRefused = order.status === 'rejected' || (order.status === undefined && !order.id);
      if (isRefused) order.symbol ||= market?.symbol;
    }
    return this.cutToMarket(records, market, since, limit);
  }

  /** The exchange's own name of the wanted time in force, as the option `timeInForce` gives it. */
  handleTimeInForce(params: Dict = {}): Str {
    const timeInForce = this.safeStringUpper(params, 'timeInForce');
    if (timeInForce === undefined) return undefined;
    const own = this.safeString(this.safeDict(this.options, 'timeInForce'), timeInForce);
    if (own !== undefined) return own;
    throw new ExchangeError(`${this.id} does not support timeInForce "${timeInForce}"`);
  }

  checkOrderArguments(
    market: Market | undefined,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price: Num,
    params: Dict = {},
  ): void {
    if (price === undefined && type === 'limit') {
      throw new ArgumentsRequired(`${this.id} createOrder() requires a price argument for a limit order`);
    }
    if (amount !== undefined && amount <= 0) {
      throw new ArgumentsRequired(`${this.id} createOrder() amount should be above 0`);
    }
  }

  /** Trades that carry `info` and `id` are parsed already. */
  private tradesOfOrder(order: Dict, market?: Market): Dict[] {
    const trades = this.itemsOf(order.trades);
    const [first] = trades;
    if (first === undefined || (this.isDictionary(first) && 'info' in first && 'id' in first)) return trades;
    return this.parseTrades(trades, market);
  }

  private finishedTrade(trade: Dict): Trade {
    const fees: Dict[] = this.safeList(trade, 'fees', []);
    const finished = { ...trade } as Trade;
    finished.amount = this.parseNumber(trade.amount);
    finished.price = this.parseNumber(trade.price);
    finished.cost = this.parseNumber(trade.cost);
    finished.fee = this.parseFeeNumeric({ ...trade.fee });
    finished.fees = fees.map((fee) => this.parseFeeNumeric({ ...fee }));
    return finished;
  }

  /** The order's own fees count for all of it; those of its trades only stand in for them. */
  private feesOfOrder(order: Dict, trades: readonly Dict[]): [Fee | undefined, Fee[]] {
    const own = this.safeDict(order, 'fee');
    const listed: Dict[] = this.safeList(order, 'fees', []);
    const given = listed.length
      ? listed
      : trades.flatMap((trade) => this.safeList(trade, 'fees') ?? this.safeDict(trade, 'fee') ?? []);
    const merged = this.reduceFees ? this.reduceFeesByCurrency(given) : given;
    const fees = merged.map((fee) => this.parseFeeNumeric({ ...fee }));
    if (own === undefined) return [fees.length === 1 ? fees[0] : undefined, fees];
    const fee = this.parseFeeNumeric({ ...own });
    return [fee, fees.length ? fees : [{ ...fee }]];
  }

  private amountsOfOrder(order: Dict, trades: readonly Dict[], type: Str, market?: Market) {
    const isClosed = order.status === 'closed';
    let amount = this.omitZero(this.safeDecimal(order, 'amount'));
    let filled = this.safeDecimal(order, 'filled') ?? this.sumOfTrades(trades, 'amount');
    let remaining = this.safeDecimal(order, 'remaining');
    amount ??= Precise.stringAdd(filled, remaining) ?? (isClosed ? filled : undefined);
    filled ??= Precise.stringSub(amount, remaining) ?? (isClosed ? amount : undefined);
    remaining ??= Precise.stringSub(amount, filled) ?? (isClosed ? '0' : undefined);
    // Some exchanges say 0 as soon as nothing rests any more.
    const isGivenUp = ['canceled', 'expired', 'rejected'].includes(order.status);
    if (isGivenUp && !this.omitZero(remaining) && Precise.stringGt(amount, filled)) {
      remaining = Precise.stringSub(amount, filled);
    }

    const price = this.omitZero(this.safeDecimal(order, 'price'));
    const reportedAverage = this.omitZero(this.safeDecimal(order, 'average'));
    const reportedCost = this.safeDecimal(order, 'cost');
    const paid = reportedCost ?? this.sumOfTrades(trades, 'cost');
    const average = reportedAverage ?? this.averagePrice(filled, paid, market);
    // an average that was made from the cost would only bring back a less exact one
    const isFromAverage = reportedCost === undefined && (reportedAverage !== undefined || paid === undefined);
    const cost = isFromAverage ? (this.worthOf(filled, average ?? price, market) ?? paid) : paid;
    return {
      price: this.parseNumber(price ?? (type === 'market' ? average : undefined)),
      amount: this.parseNumber(amount),
      cost: this.parseNumber(cost),
      average: this.parseNumber(average),
      filled: this.parseNumber(filled),
      remaining: this.parseNumber(remaining),
    };
  }

  private timeInForceOfOrder(order: Dict, type: Str): Pick<Order, 'timeInForce' | 'postOnly'> {
    const timeInForce = this.safeString(order, 'timeInForce');
    const postOnly = this.safeValue(order, 'postOnly');
    if (timeInForce !== undefined) return { timeInForce, postOnly: postOnly ?? timeInForce === 'PO' };
    if (postOnly) return { timeInForce: 'PO', postOnly };
    const triggers = ['triggerPrice', 'stopLossPrice', 'takeProfitPrice'];
    const isImmediate = type === 'market' && this.safeValueN(order, triggers) === undefined;
    return { timeInForce: isImmediate ? 'IOC' : undefined, postOnly };
  }

  private averagePrice(filled: Str, cost: Str, market?: Market): Str {
    if (!Precise.stringGt(filled, '0') || this.isOfUnknownSize(market)) return undefined;
    const quantity = Precise.stringMul(filled, this.safeDecimal(market, 'contractSize') ?? '1');
    return this.hasInversePrice(market)
      ? Precise.stringDiv(quantity, cost)
      : Precise.stringDiv(cost, quantity);
  }
}

const latestOf = (trades: readonly Dict[]): Int =>
  trades.reduce<Int>((latest, { timestamp }) => (timestamp > (latest ?? 0) ? timestamp : latest), undefined);
