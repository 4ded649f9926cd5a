import { Precise } from '../../base/precise.ts';
import type { Balance, Dict, Int, Market, Order, Str, Trade } from '../../base/records.ts';
import type { Feed } from '../../base/ws/feeds.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { pairOf } from './core.ts';
import { CexStreamMarketData } from './marketData.ts';

/** The balance, and the orders and own trades of a pair. */
export class CexStreamAccount extends CexStreamMarketData {
  /** The exchange does not push the balance: each call asks for it. */
  override async watchBalance(params: Dict = {}): Promise<Balance> {
    await this.loadMarkets();
    await this.authenticate(params);
    return this.askFor(this.deepExtend({ e: 'get-balance', data: {} }, params));
  }

  override async fetchBalanceWs(params: Dict = {}): Promise<Balance> {
    await this.loadMarkets();
    await this.authenticate();
    return this.askFor({ e: 'get-balance', ...params });
  }

  handleBalance(client: StreamClient, { data, oid }: Dict) {
    if (!this.isDictionary(data?.balance)) return;
    const balance = { info: data };
    for (const id of Object.keys(data.balance)) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(id), {
        free: this.safeString(data.balance, id),
        used: this.safeString(data.obalance, id),
      });
    }
    this.keepBalance(client, 'balance', balance, { isComplete: true });
    this.answerRequest(client, oid, this.balance);
  }

  /** Begins with the orders that are open. */
  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Order[]> {
    this.checkRequiredArgument('watchOrders', symbol || undefined, 'symbol');
    return this.watchRecords('orders', symbol, since, limit, ([feed]) => this.watchPair(feed!, params));
  }

  override async watchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Trade[]> {
    this.checkRequiredArgument('watchMyTrades', symbol || undefined, 'symbol');
    const subscribe = ([feed]: Feed[]) => this.watchPair(feed!, params);
    return this.watchRecords('myTrades', symbol, since, limit, subscribe);
  }

  /** The request has the symbol as its id, and so has its answer. */
  private async watchPair(feed: Feed, params: Dict) {
    await this.authenticate(params);
    const oid = feed.symbol!;
    return this.subscribeTopics(this.urls.api.ws, [{ ...feed, name: oid }], () =>
      this.deepExtend({ e: 'open-orders', data: { pair: pairOf(feed.market!) } }, params, { oid }),
    );
  }

  handleOpenOrders(client: StreamClient, message: Dict) {
    this.resolveData(client, message);
    const market: Market | undefined = client.subscriptions[message.oid]?.market;
    if (!market) return;
    const orders = this.safeRecords(message, 'data').map((raw) => this.parseOrder(raw, market));
    this.keepRecords(
      client,
      'orders',
      orders.map((order) => ({ ...order, status: 'open' })),
    );
  }

  /** Answers on the socket have further names for the id. */
  override parseOrder(raw: Dict, market?: Market): Order {
    const order = super.parseOrder(raw, market);
    return { ...order, id: order.id ?? this.safeString2(raw, 'id', 'order_id') };
  }

  handleOrderUpdate(client: StreamClient, { data }: Dict) {
    if (this.isDictionary(data)) this.keepRecords(client, 'orders', [this.parseWsOrderUpdate(data)]);
  }

  /** Only a transaction in two currencies is a trade. */
  handleTransaction(client: StreamClient, { data }: Dict) {
    if (this.safeString(data, 'symbol2') === undefined) return;
    const trade = this.parseWsTrade(data);
    if (trade.order !== undefined) this.keepRecords(client, 'orders', [this.parseWsOrderUpdate(data, trade)]);
    this.keepRecords(client, 'myTrades', [trade]);
  }

  /** The order as it is after this update, or after this transaction with its trade. */
  parseWsOrderUpdate(raw: Dict, trade?: Trade): Order {
    const id = trade ? trade.order : this.safeString2(raw, 'id', 'order');
    const { symbol1 = raw.symbol, symbol2 = raw.symbol2 } = this.safeDict(raw, 'pair', {});
    const symbol = trade?.symbol ?? this.symbolOf(symbol1, symbol2);
    const [base, quote] = symbol?.split('/') ?? [];
    const held = this.heldOrder(id, symbol);
    const scaled = (key: string) => this.currencyFromPrecision(base, this.safeString(raw, key));
    // The amount of a transaction is not that of its order.
    const amount = (trade ? undefined : scaled('amount')) ?? this.safeString(held, 'amount');
    const remaining = scaled('remains') ?? this.safeString(held, 'remaining');
    const fills = trade && this.orderWithFill<Dict>({ id, symbol }, trade);
    const trades = fills?.trades ?? held?.trades ?? [];
    const fee =
      this.safeString(raw, 'fee') ?? (fills?.fee?.cost as Str) ?? this.safeString(raw, 'fee_amount');
    const isCanceled = raw.cancel === true || held?.status === 'canceled';
    const order = this.safeOrder({
      id,
      symbol,
      timestamp: trade ? undefined : this.safeInteger(raw, 'time'),
      lastTradeTimestamp: trade?.timestamp,
      status: isCanceled ? 'canceled' : Precise.stringEq(remaining, '0') ? 'closed' : 'open',
      side: held?.side ?? this.safeString(raw, 'type'),
      price: trade ? (held?.price ?? trade.price) : (this.safeString(raw, 'price') ?? held?.price),
      amount,
      remaining,
      // Trades may lag behind the remainder: they tell what is filled only where nothing else does, and never the amount.
      trades: amount === undefined ? trades : [],
      fee: fee === undefined ? held?.fee : { cost: fee, currency: quote },
      info: raw,
    });
    return { ...order, amount: this.parseNumber(amount), trades };
  }

  /** Updates count in the smallest unit of the currency. */
  currencyFromPrecision(code: Str, value: Str): Str {
    const step = this.safeString(this.safeDict(this.currencies, code ?? ''), 'precision', '1');
    return this.fromPrecision(value, this.precisionFromString(step) ?? 0);
  }

  fromPrecision(value: Str, decimals: number): Str {
    return Precise.stringMul(value, this.parsePrecision(String(decimals)));
  }

  /** A transaction names first the currency that was received, and its amount in that. */
  override parseWsTrade(raw: Dict, market?: Market): Trade {
    const side = this.safeString(raw, 'type');
    const isSale = side === 'sell';
    const [received, given] = [this.safeString(raw, 'symbol'), this.safeString(raw, 'symbol2')];
    const price = this.safeString(raw, 'price');
    const amount = this.safeString(raw, 'amount');
    const datetime = this.safeString(raw, 'time');
    const fee = this.safeString(raw, 'fee_amount');
    return this.safeTrade(
      {
        id: this.safeString(raw, 'id'),
        order: this.safeString(raw, 'order'),
        timestamp: this.parse8601(datetime),
        datetime,
        symbol: isSale ? this.symbolOf(given, received) : this.symbolOf(received, given),
        side,
        price,
        amount: isSale ? Precise.stringDiv(amount, price) : amount,
        fee: fee && { cost: fee, currency: this.safeCurrencyCode(given) },
        info: raw,
      },
      market,
    );
  }
}
