/*
 * Follows a Kraken account over the private v2 socket: balances, orders and own trades. The watch
 * methods subscribe through watchPrivate, and the handlers put what arrives under the stream names
 * that those methods wait on. Executions are cumulative: each entry is laid over the order already
 * kept, and the merged result is kept in turn as the ground for the next one. A fill therefore
 * feeds two streams, first the orders and then the own trades.
 */
import { Precise } from '../../base/precise.ts';
import type { Dict, Int, Market, Order, Str, Trade } from '../../base/records.ts';
import type { Feed } from '../../base/ws/feeds.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { renamedCoins } from '../../exchanges/kraken/options.ts';
import { KrakenStreamBooks } from './books.ts';

/** The balance, and the "executions" that tell of orders and own trades alike. */
export class KrakenStreamAccount extends KrakenStreamBooks {
  /** Only a message needs the token, so a call that finds its channel running waits for no new one. */
  watchPrivate(feeds: Feed[], channel: string, additions: Dict) {
    // Both checks throw before subscribeTopics is reached, so a call without credentials or with a
    // renamed coin asks for no token.
    this.checkRequiredCredentials();
    this.refuseRenamedCoins(feeds.map(({ market }) => market));
    // The topic is named after the channel and not after a market, because the subscription covers
    // the whole account.
    const topics = feeds.map((feed) => ({ ...feed, name: channel }));
    return this.subscribeTopics(this.urls.api.ws.privateV2, topics, async (_added, id) => {
      const token = await this.authenticate();
      // The merge is deep, so an addition such as { params: { snap_orders: true } } joins channel
      // and token instead of replacing them. The request id is merged last, so no addition can
      // displace the one by which the answer is found.
      return this.deepExtend({ method: 'subscribe', params: { channel, token } }, additions, { req_id: id });
    });
  }

  /** The stream tells only totals. */
  override async watchBalance(params: Dict = {}) {
    await this.loadMarkets();
    return this.watchKeptBalance('balance/spot', (feeds) => this.watchPrivate(feeds, 'balances', params));
  }

  /**
   * The balance built here holds only the assets that the frame names, and goes out under the name
   * used by watchBalance.
   */
  handleBalance(client: StreamClient, message: Dict) {
    const balance: Dict = { info: message };
    for (const raw of this.safeRecords(message, 'data')) {
      const code = this.safeCurrencyCode(this.safeString(raw, 'asset'));
      // Without this test an asset that yields no code would be stored under the key "undefined".
      if (code !== undefined) balance[code] = { total: this.safeString(raw, 'balance') };
    }
    this.keepBalance(client, 'balance/spot', balance);
  }

  /**
   * The snapshot flag stands after the caller's params, so it cannot be switched off through them.
   */
  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords<Order>('orders', symbol, since, limit, (feeds) =>
      this.watchPrivate(feeds, 'executions', { params: { ...params, snap_orders: true } }),
    );
  }

  override async watchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords<Trade>('myTrades', symbol, since, limit, (feeds) =>
      this.watchPrivate(feeds, 'executions', { params: { ...params, snap_trades: true } }),
    );
  }

  /** An entry holds only what has changed, often not even the symbol. */
  handleExecutions(client: StreamClient, message: Dict) {
    for (const raw of this.safeRecords(message, 'data')) {
      // The symbol may be undefined here, so the order id has to be enough to find the kept order.
      const held = this.heldOrder(this.safeString(raw, 'order_id'), this.symbolOf(raw));
      // Fields of the entry win over the kept ones: a kept { limit_price: 100, cum_qty: 0 } and an
      // entry { cum_qty: 2 } give a price of 100 with 2 filled. parseWsOrder stores the merged
      // fields as info, which the next entry builds on.
      const order = this.parseWsOrder({ ...held?.info, ...raw });
      if (order.id !== undefined) this.keepRecords(client, 'orders', [order]);
      if (raw.exec_type !== 'trade') continue;
      // The trade is read from the bare entry, so that nothing of an earlier fill slips into it.
      // Only the market comes from the merged order, since the entry may not name it.
      this.keepRecords(client, 'myTrades', [this.parseWsTrade(raw, this.markets?.[order.symbol!])]);
    }
  }

  /** Frames have the exchange's own names. That of a renamed coin may mean another one here, so it is left out. */
  private symbolOf(raw: Dict): Str {
    const symbol = this.safeString(raw, 'symbol');
    // Both halves of the symbol are checked, and one renamed coin is enough to leave it out.
    const isRenamed = symbol?.split('/').some((name) => Object.hasOwn(renamedCoins, name));
    return isRenamed ? undefined : symbol;
  }

  override parseWsOrder(raw: Dict): Order {
    const datetime = this.safeString(raw, 'timestamp');
    const fee = this.safeString(raw, 'fee_usd_equiv');
    // A cost of zero shows that nothing is filled, so filled becomes 0 even without cum_qty. With
    // a cost of 50 and no cum_qty it stays undefined.
    const cost = this.safeString(raw, 'cum_cost');
    const type = this.safeString(raw, 'order_type');
    const triggerPrice = this.triggerPriceOf(raw);
    return this.safeOrder({
      info: raw,
      id: this.safeString(raw, 'order_id'),
      clientOrderId: this.ownReference(raw, 'order_userref'),
      timestamp: this.parse8601(datetime),
      datetime,
      status: this.parseOrderStatus(this.safeString(raw, 'order_status')),
      symbol: this.symbolOf(raw),
      type: this.parseOrderType(type),
      timeInForce: this.safeString(raw, 'time_in_force'),
      postOnly: this.safeBool(raw, 'post_only'),
      reduceOnly: this.safeBool(raw, 'reduce_only'),
      side: this.safeString(raw, 'side'),
      price: this.safeString(raw, 'limit_price'),
      triggerPrice,
      ...this.exitPrices(type ?? '', triggerPrice),
      cost,
      amount: this.safeString2(raw, 'order_qty', 'cum_qty'),
      // Until the first fill only the cost is told.
      filled: this.safeString(raw, 'cum_qty', Precise.stringEq(cost, '0') ? '0' : undefined),
      average: this.safeString(raw, 'avg_price'),
      fee: fee && { cost: fee, currency: 'USD' },
    });
  }

  /** A trigger may be told as a distance, beside the price that this gives at present. */
  private triggerPriceOf(raw: Dict): Str {
    // The present price of the trigger comes first. The plain price counts only if its type is
    // static, as it is a distance otherwise, and stop_price comes last, where a zero means that
    // there is none.
    const triggers = this.safeDict(raw, 'triggers');
    const isPrice = this.safeString(triggers, 'price_type') === 'static';
    return (
      this.safeString(triggers, 'actual_price') ??
      (isPrice ? this.safeString(triggers, 'price') : undefined) ??
      this.omitZero(this.safeString(raw, 'stop_price'))
    );
  }

  override parseWsTrade(raw: Dict, market?: Market): Trade {
    const datetime = this.safeString(raw, 'timestamp');
    // Only the first fee is read; without one, fee is undefined and fees is an empty list.
    const [paid] = this.safeRecords(raw, 'fees');
    const fee = paid && { cost: this.safeNumber(paid, 'qty'), currency: this.safeString(paid, 'asset') };
    return {
      info: raw,
      id: this.safeString(raw, 'exec_id'),
      order: this.safeString(raw, 'order_id'),
      timestamp: this.parse8601(datetime),
      datetime,
      symbol: market?.symbol ?? this.symbolOf(raw),
      type: this.safeString(raw, 'order_type'),
      side: this.safeString(raw, 'side'),
      takerOrMaker: raw.liquidity_ind === 't' ? 'taker' : 'maker',
      price: this.safeNumber(raw, 'last_price'),
      amount: this.safeNumber(raw, 'last_qty'),
      cost: this.safeNumber(raw, 'cost'),
      fee,
      fees: fee ? [fee] : [],
    } as Trade;
  }
}
