/*
 * Feeds the order, own-trade and balance streams from the private connection. The watch methods
 * log in, subscribe, and wait on the streams `orders`, `myTrades` and `balance`; the handlers file
 * what arrives under the same names, so the names must agree on both sides. One order event may
 * serve two streams: it is parsed once, its fill goes to `myTrades`, and the order is then merged
 * with what is already held of it. The parsers also read the replies to order requests.
 */
import { NotSupported } from '../../base/errors.ts';
import type { Dict, Int, Market, Order, Str, Trade } from '../../base/records.ts';
import type { Feed } from '../../base/ws/feeds.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { PoloniexStreamMarketData } from './marketData.ts';

/**
 * Events of these types are not read as fills, whatever quantities they carry.
 */
const eventsWithoutFill = new Set(['place', 'canceled']);

/** Orders and own trades, which share a channel, and the spot balance. */
export class PoloniexStreamAccount extends PoloniexStreamMarketData {
  /**
   * The login is awaited first, so a failed login rejects the call before a subscription is sent.
   */
  private async watchPrivate(channel: string, feeds: Feed[], params: Dict) {
    await this.authenticate();
    return this.subscribe('private', channel, feeds, params);
  }

  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords<Order>('orders', symbol, since, limit, (feeds) =>
      this.watchPrivate('orders', feeds, params),
    );
  }

  /**
   * Subscribes to `orders` but waits on `myTrades`, which handleOrder fills from the same events.
   */
  override async watchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords<Trade>('myTrades', symbol, since, limit, (feeds) =>
      this.watchPrivate('orders', feeds, params),
    );
  }

  handleOrder(client: StreamClient, message: Dict) {
    for (const raw of this.marketRecordsOf(message)) {
      const order = this.parseWsOrder(raw);
      // parseWsOrder puts at most one trade on an order, so the first is the whole fill, or
      // undefined.
      const [fill] = order.trades;
      if (fill) this.handleMyTrades(client, fill);
      this.keepRecords(client, 'orders', [this.updateOf(order, fill)]);
    }
  }

  /** An event tells the order's totals, but of its trades and fees only those of this event. */
  private updateOf(order: Order, fill: Trade | undefined): Dict {
    // Must be read before handleOrder keeps the new record, as it supplies the earlier state to
    // merge with.
    const held = this.heldOrder(order.id, order.symbol);
    // Without a fill, the event's fee is cleared once the order is held or partly filled, because
    // it would pass for the fee of the whole order. A first event with nothing filled goes through
    // unchanged.
    if (!fill) return held || order.filled ? { ...order, fee: undefined, fees: [] } : order;
    // `ts` is the time of the event. An order that is already held keeps its first time, so later
    // fills do not move it.
    const { timestamp, datetime } = held ?? order;
    return this.orderWithFill({ ...order, timestamp, datetime }, fill);
  }

  handleMyTrades(client: StreamClient, trade: Trade) {
    this.keepRecords(client, 'myTrades', [trade]);
  }

  /** Reads an event, or the entry of a reply, which tells little more than the ids. */
  override parseWsOrder(raw: Dict, market?: Market): Order {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market);
    return this.safeOrder(
      {
        id: this.safeString(raw, 'orderId'),
        clientOrderId: this.safeString(raw, 'clientOrderId'),
        timestamp: this.safeInteger(raw, 'ts'),
        symbol: own.symbol,
        type: this.safeStringLower(raw, 'type'),
        side: this.safeStringLower(raw, 'side'),
        status: this.parseStatus(this.safeString(raw, 'state')),
        price: this.safeString(raw, 'price'),
        amount: this.safeString(raw, 'quantity'),
        filled: this.safeString(raw, 'filledQuantity'),
        remaining: this.safeString(raw, 'remaining_size'),
        cost: this.safeString(raw, 'filledAmount'),
        fee: this.tradeFeeOf(raw),
        trades: this.isFill(raw) ? [this.parseWsOrderTrade(raw, own)] : [],
        info: raw,
      },
      own,
    );
  }

  /**
   * An entry without `eventType`, such as that of a reply, is no fill. For event types outside the
   * set, `tradeQty` "0" gives false, while "4" or a missing `tradeQty` gives true;
   * parseWsOrderTrade then falls back on the totals.
   */
  private isFill(raw: Dict): boolean {
    const event = this.safeString(raw, 'eventType');
    return event !== undefined && !eventsWithoutFill.has(event) && this.safeNumber(raw, 'tradeQty') !== 0;
  }

  /** The fill of an event. Without its own size, the order's totals have to stand for it. */
  override parseWsOrderTrade(raw: Dict, market?: Market): Trade {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market);
    // Spread last, so that it replaces the totals from tradeTerms: with `filledQuantity` "10" and
    // `tradeQty` "4", the trade has the amount 4 and the cost in `tradeAmount`.
    const amount = this.safeText(raw, 'tradeQty');
    return this.safeTrade(
      {
        ...this.tradeTerms(raw, own),
        timestamp: this.safeInteger(raw, 'tradeTime'),
        ...(amount && { amount, cost: this.safeString(raw, 'tradeAmount') }),
      },
      own,
    );
  }

  parseStatus(state: Str): Str {
    return this.parseOrderStatus(state);
  }

  override async watchBalance(params: Dict = {}) {
    await this.loadMarkets();
    const [type] = this.handleMarketTypeAndParams('watchBalance', undefined, params);
    // Finds the first name that is not spot, in any case of letters: "SPOT" passes, "swap" is
    // refused before anything is sent.
    const other = [type, params.accountType].find((name) => name && !/^spot$/i.test(name));
    if (other) throw new NotSupported(`${this.id} watchBalance() does not support the type ${other}`);
    return this.watchKeptBalance('balance', (feeds) => this.watchPrivate('balances', feeds, params));
  }

  handleBalance(client: StreamClient, message: Dict) {
    this.keepBalance(client, 'balance', this.parseWsBalance(this.safeRecords(message, 'data')));
  }

  parseWsBalance(entries: Dict[]) {
    // The time of the first entry stands for the whole frame.
    const balance = { info: entries, timestamp: this.safeInteger(entries[0], 'ts') };
    for (const raw of entries) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'currency')), {
        free: this.safeString(raw, 'available'),
        used: this.safeString(raw, 'hold'),
      });
    }
    return this.safeBalance(balance);
  }
}
