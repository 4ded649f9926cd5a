/*
 * Streams public trades, order books and the caller's own orders from Bitstamp on top of the REST
 * class. A watch method gives its topic the name of a Bitstamp channel, and subscribe sends that
 * name out. An incoming frame carries the same name, so handleSubject finds the topic by it and
 * passes the frame on with the topic's market. The order channel also needs a token and a user id,
 * which authenticate fetches over REST, so it has to finish before that channel can be named.
 * Order books are patched by time, and getCacheIndex decides whether a snapshot fits the updates
 * that were held back.
 */
import { lacks, supports } from '../base/capabilities.ts';
import { AuthenticationError } from '../base/errors.ts';
import { Precise } from '../base/precise.ts';
import type { Dict, Int, Market, Order, Str, Trade } from '../base/records.ts';
import type { BookSnapshot, BookUpdate } from '../base/ws/bookUpdates.ts';
import type { Feed, MarketFeed, Topic } from '../base/ws/feeds.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import { bitstamp as bitstampRest } from '../exchanges/bitstamp/index.ts';

/** By the beginning of a frame's channel; the market's id follows. */
const handlers = [
  ['live_trades', 'handleTrade'],
  ['diff_order_book', 'handleOrderBook'],
  ['private-my_orders', 'handleOrders'],
] as const;

/**
 * The event alone does not tell a filled order from a canceled one. order_deleted gives canceled
 * here, but parseWsOrder puts closed in its place when the filled amount equals the whole amount.
 */
const orderStatuses = { order_created: 'open', order_changed: 'open', order_deleted: 'canceled' };

/**
 * The entry is spread into the parsed order, so subtype 4 sets both type limit and timeInForce
 * IOC, while subtype 0 sets the type alone.
 */
const orderSubtypes = {
  0: { type: 'limit' },
  2: { type: 'market' },
  4: { type: 'limit', timeInForce: 'IOC' },
  6: { type: 'limit', timeInForce: 'FOK' },
  8: { type: 'limit', timeInForce: 'GTD' },
};

/** Bitstamp streams everything over one connection; a private subscription carries a short-lived token. */
export class bitstamp extends bitstampRest {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: {
        ...supports('ws watchOrderBook watchOrders watchTrades'),
        ...lacks('watchOHLCV watchTicker watchTickers watchTradesForSymbols'),
      },
      urls: { api: { ws: 'wss://ws.bitstamp.net' } },
      options: {
        /** Part of every private channel's name; it comes with the token. */
        userId: '',
        watchOrderBook: { snapshotDelay: 6, snapshotMaxRetries: 3 },
        tradesLimit: 1000,
        OHLCVLimit: 1000,
      },
      exceptions: { exact: { 4009: AuthenticationError } },
    });
  }

  override async watchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords('trades', symbol, since, limit, ([feed]) =>
      this.subscribe({ ...feed!, name: `live_trades_${feed!.market.id}` }, params),
    );
  }

  /** The first book comes after `snapshotDelay` updates. */
  override async watchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    const subscribe = ([feed]: MarketFeed[]) => {
      // The option is read when a subscription is made, so a changed delay counts for the next one
      // and not for a book already running.
      const delay = this.handleOption('watchOrderBook', 'snapshotDelay', 6);
      const snapshot = { delay, levels: Infinity };
      return this.subscribe({ ...feed!, name: `diff_order_book_${feed!.market.id}`, snapshot }, params);
    };
    return this.watchBooks('orderbook', symbol, limit, subscribe, params);
  }

  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // An empty symbol becomes undefined, so it is treated like a missing one. The market is needed
    // because its id is part of the channel's name.
    this.checkRequiredArgument('watchOrders', symbol || undefined, 'symbol');
    return this.watchRecords<Order>('orders', symbol, since, limit, ([feed]) =>
      this.subscribePrivate('private-my_orders', feed!, params),
    );
  }

  /** A running subscription needs no token, and its caller would miss frames while a new one is fetched. */
  async subscribePrivate(channel: string, feed: Feed, params: Dict) {
    // The running topic already has its full name, user id included, so it can be passed on as it
    // is. It is looked up by stream and symbol because the name is not known before the token is
    // fetched.
    const running = this.topicOf(this.client(this.urls.api.ws), feed.stream, feed.symbol);
    if (running) return this.subscribe(running, params);
    // This has to come before the name is built, since authenticate is what fills options.userId.
    // With market id btcusd and user id 42 the name becomes private-my_orders_btcusd-42.
    const auth = await this.authenticate();
    const name = `${channel}_${feed.market!.id}-${this.options.userId}`;
    return this.subscribe({ ...feed, name }, params, auth);
  }

  /**
   * Public channels leave auth undefined, and JSON drops such a field. The params are spread last
   * and not merged deeply, so a `data` given by the caller replaces the channel and the token as
   * well.
   */
  private subscribe(topic: Topic, params: Dict, auth?: string) {
    return this.subscribeTopics(this.urls.api.ws, [topic], () => ({
      event: 'bts:subscribe',
      data: { channel: topic.name, auth },
      ...params,
    }));
  }

  /** The token for private subscriptions; a new one once it has run out. */
  async authenticate(params: Dict = {}): Promise<string> {
    this.checkRequiredCredentials();
    // The user id is stored before the token is handed back, because both belong to the same
    // answer. An answer without a user id gives no key at all. valid_sec is in seconds, so 60
    // becomes 60000 milliseconds, and a missing one counts as 0.
    const obtain = async () => {
      const response = await this.privatePostWebsocketsToken(params);
      const userId = this.safeString(response, 'user_id');
      if (userId === undefined) return undefined;
      this.options.userId = userId;
      return {
        key: this.safeString(response, 'token'),
        validForMs: this.safeTimestamp(response, 'valid_sec', 0),
      };
    };
    return this.streamKey('wsSessionToken', { obtain, url: this.urls.api.ws });
  }

  override handleMessage(client: StreamClient, message: Dict) {
    if (message.event === 'bts:error') this.handleErrorMessage(client, message);
    else if (message.event === 'bts:subscription_succeeded') this.handleSubscriptionStatus(client, message);
    else this.handleSubject(client, message);
  }

  /** An error does not tell what it answers, so it fails everybody who waits. */
  handleErrorMessage(client: StreamClient, message: Dict) {
    const code = this.safeString(message.data, 'code');
    const error = this.matchedError(`${this.id} ${this.json(message)}`, { exact: code });
    // describe maps code 4009 to AuthenticationError. The token is dropped before the waiting
    // calls fail, so a caller who tries again at once does not start from the refused one.
    if (error instanceof AuthenticationError) this.dropStreamKey(client);
    this.failRequest(client, undefined, error);
  }

  handleSubscriptionStatus(client: StreamClient, { channel }: Dict) {
    // The channel in the confirmation is the very name the topic was subscribed under, so it
    // serves as the request's key.
    this.answerRequest(client, channel);
  }

  handleSubject(client: StreamClient, message: Dict) {
    // Frames of a channel that is not subscribed, and frames with no data, are dropped here. Every
    // topic name is built from one of the beginnings in `handlers`, so the search below finds an
    // entry; a new channel needs its own entry there, or reading [1] would throw.
    const topic = client.subscriptions[message.channel];
    if (!topic || !this.isDictionary(message.data) || this.isEmpty(message.data)) return;
    const handler = handlers.find(([channel]) => topic.name.startsWith(channel))![1];
    this[handler](client, message, topic.market);
  }

  handleTrade(client: StreamClient, { data }: Dict, market: Market) {
    this.keepRecords(client, 'trades', [this.parseWsTrade(data, market)]);
  }

  /**
   * microtimestamp is in microseconds and is scaled to milliseconds: 1700000000123000 becomes
   * 1700000000123. Price and amount stay strings, so no digits are lost before safeTrade works on
   * them.
   */
  override parseWsTrade(raw: Dict, market?: Market): Trade {
    const trade = {
      id: this.safeString(raw, 'id'),
      timestamp: this.safeIntegerProduct(raw, 'microtimestamp', 0.001),
      symbol: market?.symbol,
      side: this.safeInteger(raw, 'type') === 0 ? 'buy' : 'sell',
      price: this.safeString(raw, 'price'),
      amount: this.safeString(raw, 'amount'),
      info: raw,
    };
    return this.safeTrade(trade, market);
  }

  /** A book's nonce is its time in microseconds. */
  handleOrderBook(client: StreamClient, { data }: Dict, { symbol }: Market) {
    const last = this.safeInteger(data, 'microtimestamp');
    // Without its time an update cannot be put in order with the others or with a snapshot, so it
    // is skipped.
    if (last === undefined) return;
    const update = {
      bids: data.bids,
      asks: data.asks,
      timestamp: this.safeTimestamp(data, 'timestamp'),
      last,
    };
    this.updateBook(client, 'orderbook', symbol, update);
  }

  /** Times show no gap, so a snapshot is of use only if it is not older than the first update. */
  override getCacheIndex(snapshot: BookSnapshot, parked: BookUpdate[]): number {
    // If the first parked update has time 200, a snapshot of 150 gives -1, while one of 200 goes
    // on to the usual search. A snapshot without a nonce counts as 0, and with nothing parked no
    // snapshot is too old.
    const isTooOld = (snapshot.nonce ?? 0) < (parked[0]?.last ?? 0);
    return isTooOld ? -1 : super.getCacheIndex(snapshot, parked);
  }

  handleOrders(client: StreamClient, { event, data }: Dict, market: Market) {
    // The event stands beside the data in the frame, and parseWsOrder needs it for the status, so
    // it is copied into the record.
    this.keepRecords(client, 'orders', [this.parseWsOrder({ ...data, event }, market)]);
  }

  override parseWsOrder(raw: Dict, market?: Market): Order {
    const remaining = this.safeString(raw, 'amount_str');
    const originalAmount = this.safeString(raw, 'amount_at_create');
    const amount = originalAmount ?? remaining;
    // With 2 at creation and 0.5 remaining, 1.5 is filled and the status follows the event. With 0
    // remaining, 2 of 2 are filled and the order is closed, even on order_deleted. Without the
    // amount at creation the subtraction gives nothing, and amount_traded is used.
    const filled = Precise.stringSub(originalAmount, remaining) ?? this.safeString(raw, 'amount_traded');
    const isFilled = amount !== undefined && Precise.stringEq(filled, amount);
    // Reading the type as a string matters: '0' is truthy and becomes buy, whereas the number 0
    // would fall through the check below and leave the order without a side.
    const side = this.safeString(raw, 'order_type');
    const order = {
      id: this.safeString(raw, 'id_str'),
      timestamp: this.safeTimestamp(raw, 'datetime'),
      symbol: market?.symbol,
      ...this.safeDict(orderSubtypes, this.safeString(raw, 'order_subtype', '')),
      side: side && (side === '1' ? 'sell' : 'buy'),
      price: this.safeString(raw, 'price_str'),
      amount,
      filled,
      status: isFilled ? 'closed' : this.safeString(orderStatuses, raw.event),
      info: raw,
    };
    return this.safeOrder(order, market);
  }
}
