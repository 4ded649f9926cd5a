/*
 * Streams Derive's tickers, trades, order books and the user's own orders and trades. Watch
 * methods name one channel per call and go through watchPublic, the private ones after a login.
 * handleMessage sorts what comes back into refusals, channel frames and answers to requests, and
 * the handlers store data under the stream key that the watch method used. That key holds the
 * depth for books and the subaccount for private streams, and the handlers read both back from the
 * channel's name. Ending a stream rejects those who still wait for it with an UnsubscribeError.
 */
import { lacks, supports } from '../base/capabilities.ts';
import { AuthenticationError, ExchangeError, UnsubscribeError } from '../base/errors.ts';
import type { Dict, Int, Order, Str, Trade } from '../base/records.ts';
import { kindOf, type Feed, type MarketFeed, type Stream, type Topic } from '../base/ws/feeds.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import type { RequestId } from '../base/ws/topicTable.ts';
import { derive as deriveRest } from '../exchanges/derive/index.ts';

/**
 * Applies when the caller gives no limit, or a limit of 0.
 */
const USUAL_DEPTH = 10;
/**
 * The depths that a book's channel can have; a caller's limit is rounded up to one of them.
 */
const depths = [1, 10, 20, 100];

/** A public channel begins with its kind, a private one with the subaccount. */
const publicHandlers = {
  orderbook: 'handleOrderBook',
  ticker: 'handleTicker',
  trades: 'handleTrade',
} as const;
/**
 * Looked up by the channel's second part, as in `123.trades`, because the first is the
 * subaccount's number. The name `trades` stands in both tables, for public trades and for the
 * user's own.
 */
const privateHandlers = { orders: 'handleOrder', trades: 'handleMyTrade' } as const;

/** Derive streams everything over one connection; its login is the time, signed with the Ethereum key. */
export class derive extends deriveRest {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: {
        ...supports(
          'ws unWatchOrderBook unWatchTrades watchMyTrades watchOrderBook watchOrders watchTicker watchTrades',
        ),
        ...lacks('watchBalance watchBidsAsks watchOHLCV watchPositions watchTickers watchTradesForSymbols'),
      },
      urls: { api: { ws: 'wss://api.lyra.finance/ws' }, test: { ws: 'wss://api-demo.lyra.finance/ws' } },
      streaming: { keepAlive: 9000 },
      options: { tradesLimit: 1000, ordersLimit: 1000 },
    });
  }

  override streamRequestId(url: string) {
    return this.nextRequestId(url);
  }

  override async watchTicker(symbol: string, _params: Dict = {}) {
    // One symbol makes one feed, which is why the first is taken without a check here and in the
    // other methods.
    return this.watchLatest('ticker', symbol, ([feed]) =>
      this.watchPublic({ ...feed!, name: `ticker.${feed!.market.id}.100` }),
    );
  }

  override async watchTrades(symbol: string, since?: Int, limit?: Int, _params: Dict = {}) {
    return this.watchRecords('trades', symbol, since, limit, ([feed]) =>
      this.watchPublic({ ...feed!, name: `trades.${feed!.market.id}` }),
    );
  }

  /** Each depth is a channel, and has its own book. */
  override watchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    const depth = this.bookDepthFor(limit);
    // The same depth goes into the channel's name and the stream key. handleOrderBook takes it
    // from the name's end, so a depth in another place would store the book where nobody looks for
    // it.
    const subscribe = ([feed]: MarketFeed[]) =>
      this.watchPublic({ ...feed!, depth, name: `orderbook.${feed!.market.id}.1.${depth}` });
    return this.watchBooks(`orderbook/${depth}`, symbol, limit, subscribe, params);
  }

  /** With the parameter `limit` it ends only the book that such a call watches. */
  override async unWatchOrderBook(symbol: string, params: Dict = {}): Promise<unknown> {
    const limit = this.safeInteger(params, 'limit');
    // Without a limit the star stands for the books of all depths. A limit of 5 means
    // `orderbook/10`, the key that watchOrderBook uses for the same limit.
    return this.unWatchPublic(`orderbook/${limit === undefined ? '*' : this.bookDepthFor(limit)}`, symbol);
  }

  private bookDepthFor(limit: Int): number {
    // Limits of 5 and 11 give 10 and 20. Watching and unwatching must both round here, or an
    // unsubscription would miss its book.
    return this.findNearestCeiling(depths, limit || USUAL_DEPTH)!;
  }

  override async unWatchTrades(symbol: string, _params: Dict = {}): Promise<unknown> {
    return this.unWatchPublic('trades', symbol);
  }

  /** Reads the parameter or option `subaccount_id`. */
  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const [subaccount, rest] = this.handleDeriveSubaccountId('watchOrders', params);
    // The subaccount in the key keeps the orders of two subaccounts apart. The channel itself
    // covers all markets, and the symbol merely selects from it.
    return this.watchRecords<Order>(`orders/${subaccount}`, symbol, since, limit, ([feed]) =>
      this.watchPrivate(feed!, `${subaccount}.orders`, rest),
    );
  }

  /** Reads the parameter or option `subaccount_id`. */
  override async watchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const [subaccount, rest] = this.handleDeriveSubaccountId('watchMyTrades', params);
    // Works like watchOrders, with a key of its own so that the user's trades do not mix with the
    // public `trades`.
    return this.watchRecords<Trade>(`myTrades/${subaccount}`, symbol, since, limit, ([feed]) =>
      this.watchPrivate(feed!, `${subaccount}.trades`, rest),
    );
  }

  watchPublic(topic: Topic, params: Dict = {}) {
    // Extra parameters are laid over the finished message at its top level, beside `method` and
    // `id`.
    return this.subscribeTopics(this.urls.api.ws, [topic], (added, id) => ({
      ...channelMessage('subscribe', added, id),
      ...params,
    }));
  }

  /** Its result is the error, not raised, that those get who still wait for the stream. */
  async unWatchPublic(stream: Stream, symbol: string) {
    // The markets must be loaded first, since the feeds are found by market.
    await this.loadMarkets();
    const feeds = this.marketFeedsOf(stream, symbol);
    await this.unsubscribeTopics(feeds, (topics, id) => channelMessage('unsubscribe', topics, id));
    // All the feeds belong to one symbol and one kind of stream, so the first is enough to word
    // the error.
    return this.endOf(feeds[0]!);
  }

  async watchPrivate(feed: Feed, channel: string, params: Dict) {
    // The private channel is asked for after the login has succeeded; a failed login raises its
    // error here and nothing is subscribed.
    await this.authenticate();
    return this.watchPublic({ ...feed, name: channel }, params);
  }

  authenticate(params: Dict = {}) {
    this.checkRequiredCredentials();
    return this.loginOnce(this.urls.api.ws, (id) => {
      // The signature covers exactly this string, so the same value has to be sent as `timestamp`.
      const timestamp = String(this.milliseconds());
      const signature = this.signMessage(timestamp, this.privateKey);
      // The wallet is read from an option and not worked out from the private key, so it has to be
      // configured.
      const wallet = this.options.deriveWalletAddress;
      return { id, method: 'public/login', params: { wallet, timestamp, signature }, ...params };
    });
  }

  override handleMessage(client: StreamClient, message: Dict) {
    // A refusal that found its request is finished here, and the branches below see successful
    // messages.
    if (!this.isDictionary(message) || this.handleErrorMessage(client, message)) return;
    const { id, params } = message;
    if (params?.channel && params.data) {
      const [first, second] = params.channel.split('.', 2);
      // The public table is tried first. `trades.BTC-PERP` matches there by its first part, while
      // `123.trades` finds nothing and falls through to the private table.
      const handler =
        publicHandlers[first as keyof typeof publicHandlers] ??
        privateHandlers[second as keyof typeof privateHandlers];
      if (handler) this[handler](client, message);
    } else if (client.requests.has(String(id))) {
      // Answers to subscriptions are tracked through the topics, so an id found among the client's
      // requests is treated as that of a login.
      this.handleAuth(client, message);
    } else if (message.result) {
      // The answer does not say what kind of request it belongs to, so both steps run and find no
      // topics where they don't apply. They come before answerRequest so that ended and refused
      // channels are rejected before the rest of the request is settled as successful.
      this.handleUnSubscribe(client, message);
      this.handleRefusedChannels(client, message);
      this.answerRequest(client, id);
    }
  }

  /** Tells whether the frame is a refusal. One that names no request of ours fails everybody who waits. */
  handleErrorMessage(client: StreamClient, message: Dict): boolean {
    // A message without an error code is not a refusal, and handleMessage goes on with it.
    const code = this.safeString(message.error, 'code');
    if (code === undefined) return false;
    const error = this.matchedError(`${this.id} ${this.json(message)}`, { exact: code });
    if (!this.failRequest(client, message.id, error)) throw error;
    return true;
  }

  /** The answer to a subscription has "ok" for each channel, or the reason of its refusal. */
  private handleRefusedChannels(client: StreamClient, { id, result }: Dict) {
    for (const subscription of client.topics.subscribedAs(id)) {
      const { name } = subscription.topic;
      // A channel that the status does not mention counts as accepted.
      const status = this.safeString(result.status, name, 'ok');
      if (status === 'ok') continue;
      this.failSubscriptions(client, [subscription], new ExchangeError(`${this.id} ${name} ${status}`));
    }
  }

  /** A login is answered with the subaccounts that it opens. */
  handleAuth(client: StreamClient, message: Dict) {
    // An empty list opens no subaccount, so it fails the login although the message carries no
    // error.
    if (this.safeList(message, 'result', []).length > 0) this.answerRequest(client, 'authenticated');
    else this.failRequest(client, 'authenticated', new AuthenticationError(this.json(message)));
  }

  handleUnSubscribe(client: StreamClient, { id }: Dict) {
    // Rejects those who wait on each topic that this request was to end; otherwise they would wait
    // for data that no longer comes.
    for (const { topic } of client.topics.leavingAs(String(id)))
      client.rejectWaiting(this.endOf(topic), topic.hash);
  }

  private endOf({ stream, symbol }: Partial<Feed>): UnsubscribeError {
    return new UnsubscribeError(`${this.id} ${kindOf(stream!)} ${symbol}`);
  }

  handleTicker(client: StreamClient, { params: { data } }: Dict) {
    // The ticker lies one level deeper than the other channels' data.
    this.keepLatest(client, 'ticker', [this.parseTicker(this.safeDict(data, 'instrument_ticker', {}))]);
  }

  handleTrade(client: StreamClient, { params: { channel, data } }: Dict) {
    const market = this.safeMarket(channel.split('.')[1]);
    this.keepRecords(
      client,
      'trades',
      this.recordsOf(data).map((raw) => this.parseTrade(raw, market)),
    );
  }

  /** Every frame holds the whole book. */
  handleOrderBook(client: StreamClient, { params: { channel, data } }: Dict) {
    const symbol = this.safeSymbol(this.safeString(data, 'instrument_name'));
    // `orderbook.BTC-PERP.1.10` ends in 10 and so fills `orderbook/10`. As the frame replaces the
    // book, no sequence number has to be checked.
    this.replaceBook(client, `orderbook/${channel.split('.').at(-1)}`, symbol, {
      bids: data.bids,
      asks: data.asks,
      timestamp: this.safeInteger(data, 'timestamp'),
    });
  }

  handleOrder(client: StreamClient, { params: { channel, data } }: Dict) {
    const orders = this.recordsOf(data).map((raw) => this.parseOrder(raw));
    // Orders without a symbol are left out. The updates are completed from the held orders before
    // any of them is stored, so two updates of one order in a frame are both compared with its
    // state before that frame.
    const updates = orders.filter(({ symbol }) => symbol).map((order) => this.asOrderUpdate(order));
    this.keepRecords(client, `orders/${channel.split('.')[0]}`, updates);
  }

  /** A known order keeps its time, and its fee unless the update names one. */
  private asOrderUpdate(order: Order): Dict {
    const held = this.heldOrder(order.id, order.symbol);
    if (!held) return order;
    // `fee` and `fees` are taken from the same order, so the two cannot contradict each other.
    const { fee, fees } = order.fee?.cost === undefined ? held : order;
    return { ...order, timestamp: held.timestamp, datetime: held.datetime, fee, fees };
  }

  handleMyTrade(client: StreamClient, { params: { channel, data } }: Dict) {
    const trades = this.recordsOf(data).map((raw) => this.parseTrade(raw));
    // The channel `123.trades` leads to the key `myTrades/123`, the one that watchMyTrades waits
    // on.
    this.keepRecords(
      client,
      `myTrades/${channel.split('.')[0]}`,
      trades.filter(({ symbol }) => symbol),
    );
  }
}

/**
 * Subscribing and unsubscribing share this form, so a channel is ended under the very name it was
 * opened with.
 */
function channelMessage(method: string, topics: Topic[], id: RequestId) {
  return { method, params: { channels: topics.map(({ name }) => name) }, id };
}
