/*
 * Streams public market data and the user's orders from Coinbase, and passes each incoming message
 * to a handler by its channel. A watch method turns symbols into feeds, `subscribe` turns those
 * into topics and sends them, and the handlers store what arrives under the same streams. A feed
 * of a USDC pair gets a second, aliased topic under the symbol of the USD pair, because records
 * may come with that label. Subscribing, unsubscribing and confirming must therefore agree on the
 * topics that `topicsOf` makes. Only one unsubscription may run at a time, guarded by a flag in
 * the options.
 */
import { lacks, supports } from '../base/capabilities.ts';
import { ExchangeError } from '../base/errors.ts';
import { Precise } from '../base/precise.ts';
import type { Dict, Int, Market, Order, Str, Strings, Ticker } from '../base/records.ts';
import { SymbolIdCache } from '../base/ws/cache.ts';
import { hashOf, type Feed, type MarketFeed, type Stream, type StreamKind } from '../base/ws/feeds.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import type { HeldTopic } from '../base/ws/topicTable.ts';
import { coinbase as coinbaseRest } from '../exchanges/coinbase/index.ts';

/**
 * From the stream names used inside the program to the channel names sent to the exchange.
 * `topicsOf` and `handleTickers` rely on the same table, so a name has to be changed here and not
 * where it is used.
 */
const channels = {
  ticker: 'ticker',
  'ticker/batch': 'ticker_batch',
  trades: 'market_trades',
  orderbook: 'level2',
  orders: 'user',
} as const;

/**
 * Keyed by the channel that an incoming message names, which can differ from the one subscribed
 * to: books are asked for as `level2` and arrive as `l2_data`. A channel without an entry, such as
 * the heartbeats, is ignored by `handleMessage`.
 */
const handlers = {
  subscriptions: 'handleSubscriptionStatus',
  ticker: 'handleTickers',
  ticker_batch: 'handleTickers',
  market_trades: 'handleTrade',
  user: 'handleOrder',
  l2_data: 'handleOrderBook',
} as const;

/** Without its messages the exchange closes a quiet connection. */
const heartbeats = { hash: 'heartbeats', name: 'heartbeats', channel: 'heartbeats' };

/** The stream in which the records of a USD pair reach those who watch the USDC pair. */
const aliasOf = <Kind extends StreamKind>(stream: Stream<Kind>) => `${stream}/usdc` as Stream<Kind>;

/**
 * Coinbase streams everything over one connection, without a login: each private message proves itself. It labels what
 * happens in most USDC pairs with their USD pair, so their watchers get records with that symbol; orders have their own.
 */
export class coinbase extends coinbaseRest {
  override describe(): Dict {
    // The `sides` option maps the side names of book updates to the two sides of a book;
    // `handleOrderBook` reads it for each change.
    return this.deepExtend(super.describe(), {
      has: {
        ...supports(`
          ws unWatchOrderBook unWatchOrders unWatchTicker unWatchTickers unWatchTrades unWatchTradesForSymbols
          watchOrderBook watchOrderBookForSymbols watchOrders watchTicker watchTickers watchTrades
          watchTradesForSymbols`),
        ...lacks(`
          cancelAllOrdersWs cancelOrdersWs cancelOrderWs createOrderWs editOrderWs fetchBalanceWs
          fetchOpenOrdersWs fetchOrderWs fetchTradesWs watchBalance watchMyTrades watchOHLCV`),
      },
      urls: { api: { ws: 'wss://advanced-trade-ws.coinbase.com' } },
      // It takes 8 messages a second.
      streaming: { window: { maxWeight: 8, windowSize: 1500 } },
      options: {
        tradesLimit: 1000,
        ordersLimit: 1000,
        myTradesLimit: 1000,
        sides: { bid: 'bids', offer: 'asks' },
      },
    });
  }

  override async watchTicker(symbol: string, _params: Dict = {}): Promise<Ticker> {
    await this.loadMarkets();
    const feeds = this.marketFeedsOf('ticker', [symbol]);
    const arrived = await this.subscribe(feeds);
    // The result is keyed by symbol, and a USDC pair may be answered under either label. For
    // BTC/USDC the labels are BTC/USDC and, if that market exists, BTC/USD; the first that has a
    // ticker is returned.
    return this.labelsOf(feeds)
      .map((label) => arrived[label])
      .find(Boolean);
  }

  override async unWatchTicker(symbol: string, _params: Dict = {}) {
    await this.loadMarkets();
    return this.unSubscribe(this.marketFeedsOf('ticker', [symbol]));
  }

  /** Without symbols, all markets. */
  override async watchTickers(symbols?: Strings, _params: Dict = {}) {
    await this.loadMarkets();
    const feeds = this.marketFeedsOf('ticker/batch', symbols ?? this.symbols);
    // The labels, not the requested symbols, say which tickers to wait for, since one for a USDC
    // pair may carry the USD symbol.
    return this.watchLatestForSymbols('ticker/batch', this.labelsOf(feeds), () => this.subscribe(feeds));
  }

  override async unWatchTickers(symbols?: Strings, _params: Dict = {}) {
    await this.loadMarkets();
    return this.unSubscribe(this.marketFeedsOf('ticker/batch', symbols ?? this.symbols));
  }

  override async watchTradesForSymbols(symbols: string[], since?: Int, limit?: Int, _params: Dict = {}) {
    return this.watchRecords('trades', symbols, since, limit, (feeds) => this.subscribe(feeds));
  }

  override async unWatchTradesForSymbols(symbols: string[], _params: Dict = {}) {
    await this.loadMarkets();
    return this.unSubscribe(this.marketFeedsOf('trades', symbols));
  }

  override async watchOrderBookForSymbols(symbols: string[], limit?: Int, _params: Dict = {}) {
    return this.watchBooks('orderbook', symbols, limit, (feeds) => this.subscribe(feeds));
  }

  override async unWatchOrderBook(symbol: string, _params: Dict = {}) {
    await this.loadMarkets();
    return this.unSubscribe(this.marketFeedsOf('orderbook', [symbol]));
  }

  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, _params: Dict = {}) {
    // Checked here so that a call without credentials fails before any market is loaded or any
    // topic is made.
    this.checkRequiredCredentials();
    return this.watchRecords<Order>('orders', symbol, since, limit, (feeds) => this.subscribe(feeds));
  }

  /** Without a symbol it ends the calls for all markets, and leaves those for single ones. */
  override async unWatchOrders(symbol?: Str, _params: Dict = {}) {
    await this.loadMarkets();
    return this.unSubscribe(this.feedsOf('orders', symbol));
  }

  /**
   * Sends a subscription for the feeds and one for the heartbeats to the same address. The promise
   * of the feeds is taken first and returned last, so the caller waits for its own data and not
   * for a heartbeat.
   */
  subscribe(feeds: Feed[]) {
    const { ws } = this.urls.api;
    const next = this.subscribeTopics(ws, this.topicsOf(feeds), (added) =>
      this.topicMessage('subscribe', added),
    );
    this.subscribeTopics(ws, [heartbeats], () => ({ type: 'subscribe', channel: 'heartbeats' }));
    return next;
  }

  async unSubscribe(feeds: Feed[]): Promise<unknown> {
    // No await stands between this check and the setting of the flag, so two calls cannot both get
    // past it. An await put in between would break that.
    if (this.options.unSubscriptionPending) {
      throw new ExchangeError(
        `${this.id} another unSubscription is pending, coinbase does not support concurrent unSubscriptions`,
      );
    }
    const topics = this.topicsOf(feeds);
    // The hashes include those of the aliased topics, so both feeds of a USDC pair end together.
    const hashes = new Set(topics.map(({ hash }) => hash));
    this.options.unSubscriptionPending = true;
    try {
      return await this.unsubscribeTopics(topics, (ending) => this.topicMessage('unsubscribe', ending), {
        where: ({ hash }) => hashes.has(hash),
      });
    } finally {
      // The flag is cleared on failure too; otherwise one failed attempt would block every later
      // unsubscription.
      this.options.unSubscriptionPending = false;
    }
  }

  /** A snapshot comes with a new subscription, so the old one ends. */
  override onBookDropped(client: StreamClient, topic: HeldTopic) {
    // Nobody awaits this message, so a failure to send it is reported to the client instead of
    // being lost as an unhandled rejection.
    this.sendInTurn(client, () => this.topicMessage('unsubscribe', [topic])).catch((error) =>
      client.onError(error),
    );
  }

  /**
   * The subscription of a USDC pair serves two feeds: its own, and that of the records labelled USD. Orders have one for
   * all markets.
   */
  private topicsOf(feeds: Feed[]): HeldTopic[] {
    // For an order book feed of BTC/USDC with the market id BTC-USDC this gives two topics, both
    // named "level2 BTC-USDC". The first has the stream `orderbook` and the USDC symbol, the
    // second the stream `orderbook/usdc` and the symbol BTC/USD. Other pairs give one topic.
    return feeds.flatMap((feed): HeldTopic[] => {
      const channel = channels[feed.stream as keyof typeof channels];
      // An order topic has no `productId`, even if its feed is for a single market, so the message
      // sent for it has an empty list of products.
      if (channel === channels.orders) return [{ ...feed, channel, name: channel }];
      const productId = feed.market!.id;
      const terms = { channel, productId, name: `${channel} ${productId}` };
      const usdSymbol = this.usdSymbolOf(feed);
      const aliases = usdSymbol ? this.feedsOf(aliasOf(feed.stream), usdSymbol) : [];
      // The shared terms are spread last: an alias keeps its own stream and symbol, but is
      // subscribed to with the product id of the USDC pair.
      return [feed, ...aliases].map((served) => ({ ...served, ...terms }));
    });
  }

  /** The symbols that the records of these feeds may have. */
  private labelsOf(feeds: MarketFeed[]): string[] {
    // A pair without a USD counterpart adds only its own symbol, since the empty array vanishes
    // when flattened.
    return feeds.flatMap((feed) => [feed.symbol, this.usdSymbolOf(feed) ?? []].flat());
  }

  private usdSymbolOf({ symbol }: Feed): Str {
    // Cutting off the last letter turns BTC/USDC into BTC/USD. The result is undefined for any
    // other quote, for a feed without a symbol, and where no such USD market is loaded.
    return symbol?.endsWith('/USDC') ? this.markets?.[symbol.slice(0, -1)]?.symbol : undefined;
  }

  /**
   * One message covers one channel, taken from the first topic. The list must not be empty, and
   * its topics must all belong to that channel.
   */
  private topicMessage(type: string, topics: HeldTopic[]): Dict {
    const { channel } = topics[0]!;
    const productIds = topics.flatMap(({ productId }) => productId ?? []);
    // For public channels this is `false`, and spreading `false` adds no fields.
    const proof = channel === channels.orders && this.createWSAuth(channel, productIds);
    return { type, product_ids: productIds, channel, ...proof };
  }

  /**
   * Gives the fields that prove a private message, either a token or a key with a signature. Both
   * are made from the current time, so they are built anew for each message and not stored.
   */
  createWSAuth(channel: string, productIds: string[]): Dict {
    this.checkRequiredCredentials();
    const seconds = this.exchangeSeconds();
    if (this.signsTokens()) return { jwt: this.createAuthToken(seconds) };
    // The signed text is the seconds, the channel and the ids joined by commas, without separators
    // between the three parts. At second 1700000000, for `user` without products, it is
    // "1700000000user". The same seconds must go out as the timestamp, or the signature does not
    // match.
    const signature = this.hmac(seconds + channel + productIds.join(','), this.secret!, this.sha256);
    return { api_key: this.apiKey, timestamp: String(seconds), signature };
  }

  override handleMessage(client: StreamClient, message: Dict) {
    // An error does not tell what it answers, so it fails everybody who waits.
    if (message?.type === 'error') {
      // Without a text of its own, the error shows the whole message as JSON.
      throw new ExchangeError(this.safeString(message, 'message') ?? `${this.id} ${this.json(message)}`);
    }
    const handler = handlers[message?.channel as keyof typeof handlers];
    if (handler) this[handler](client, message);
  }

  /** Every change is answered with the list of all that is subscribed now. */
  handleSubscriptionStatus(client: StreamClient, message: Dict) {
    // Only the first event is read. Without a list of subscriptions nothing can be concluded, so
    // the message is skipped, whereas an empty list means that nothing is subscribed.
    const listed = this.safeDict(this.safeRecords(message, 'events')[0], 'subscriptions');
    if (listed === undefined) return;
    // A topic with a product id must find that id under its channel. One without, such as the
    // orders or the heartbeats, counts as listed when its channel has any entry at all. A channel
    // that is absent reads as empty.
    const isListed = ({ channel, productId }: Dict) => {
      const entries = this.safeList(listed, channel, []);
      return productId === undefined ? entries.length > 0 : entries.includes(productId);
    };
    // The same list settles both directions: a topic that is now in it answers a subscription, and
    // one that is no longer in it confirms an unsubscription.
    this.answerRequest(client, isListed);
    this.confirmUnsubscription(client, (topic) => !isListed(topic));
  }

  handleTickers(client: StreamClient, message: Dict) {
    const stream = message.channel === channels.ticker ? 'ticker' : 'ticker/batch';
    const datetime = this.safeString(message, 'timestamp');
    const timestamp = this.parse8601(datetime);
    // The time stands on the message and not on its tickers, so it is added to each after parsing.
    const tickers = this.entriesOfEvents(message, 'tickers').map((raw) => ({
      ...this.parseWsTicker(raw),
      timestamp,
      datetime,
    }));
    this.keepLatest(client, stream, tickers);
    // The same tickers go to the aliased stream too, but only those whose symbol somebody follows
    // through the USDC pair.
    this.keepLatest(client, aliasOf(stream), this.watchedAsUsdc(client, stream, tickers));
  }

  parseWsTicker(raw: Dict, market?: Market): Ticker {
    const own = this.safeMarket(this.safeString(raw, 'product_id'), market, '-');
    const ticker = {
      symbol: own.symbol,
      last: this.safeString(raw, 'price'),
      high: this.safeString(raw, 'high_24_h'),
      low: this.safeString(raw, 'low_24_h'),
      bid: this.safeString(raw, 'best_bid'),
      bidVolume: this.safeString(raw, 'best_bid_quantity'),
      ask: this.safeString(raw, 'best_ask'),
      askVolume: this.safeString(raw, 'best_ask_quantity'),
      percentage: this.safeString(raw, 'price_percent_chg_24_h'),
      baseVolume: this.safeString(raw, 'volume_24_h'),
      info: raw,
    };
    return this.safeTicker(ticker, own);
  }

  handleTrade(client: StreamClient, message: Dict) {
    const trades = this.entriesOfEvents(message, 'trades').map((raw) => this.asTaken(this.parseTrade(raw)));
    const aliased = this.watchedAsUsdc(client, 'trades', trades);
    // Trades labelled USD may arrive only because the USDC pair is subscribed. They are kept under
    // the plain stream only if that symbol is streamed in its own right.
    const direct = trades.filter(({ symbol }) =>
      this.isStreamed(client, 'trades', symbol, hashOf('trades', symbol)),
    );
    // Each subscription begins with the latest trades, which must not be kept twice.
    for (const { symbol } of [...direct, ...aliased]) {
      // An existing cache is left alone, so trades already held stay. Both streams of a symbol
      // share this one cache.
      this.trades[symbol!] ??= new SymbolIdCache(this.options.tradesLimit);
    }
    this.keepRecords(client, 'trades', direct);
    this.keepRecords(client, aliasOf('trades'), aliased);
  }

  handleOrder(client: StreamClient, message: Dict) {
    const orders = this.entriesOfEvents(message, 'orders').map((raw) => this.parseWsOrder(raw));
    this.keepRecords(client, 'orders', orders);
  }

  override parseWsOrder(raw: Dict, market?: Market): Order {
    const own = this.safeMarket(this.safeString(raw, 'product_id'), market);
    // The first of the two fields that is present gives the time of the order.
    const datetime = this.safeString2(raw, 'time', 'creation_time');
    const type = this.parseOrderType(this.safeStringUpper(raw, 'order_type'));
    const side = this.safeStringLower2(raw, 'side', 'order_side');
    const status = this.parseOrderStatus(this.safeString(raw, 'status'));
    const filled = this.safeString(raw, 'cumulative_quantity');
    // What is left of a market buy is money, so its amount shows only when all of that is spent.
    const spendsMoney = type === 'market' && side === 'buy' && !own.contract;
    const rest = status === 'closed' ? '0' : undefined;
    // The amount below is the filled part plus this. A limit order with 0.3 filled and 0.7 left
    // has the amount 1. A closed spot market buy with 0.5 filled has "0" left, hence the amount
    // 0.5.
    const remaining = spendsMoney ? rest : this.safeString(raw, 'leaves_quantity');
    const feeCost = this.safeString(raw, 'total_fees');
    // The flag is compared as text. Where the field is missing the result stays undefined, which
    // differs from a known `false`.
    const postOnly = this.safeText(raw, 'post_only');
    const order = {
      id: this.safeString(raw, 'order_id'),
      clientOrderId: this.safeString(raw, 'client_order_id'),
      symbol: own.symbol,
      timestamp: this.parse8601(datetime),
      datetime,
      type,
      timeInForce: this.parseTimeInForce(this.safeString(raw, 'time_in_force')),
      postOnly: postOnly && postOnly === 'true',
      side,
      price: this.safeString(raw, 'limit_price'),
      triggerPrice: this.omitZero(this.safeString(raw, 'stop_price')),
      amount: Precise.stringAdd(filled, remaining),
      filled,
      remaining,
      cost: this.omitZero(this.safeString(raw, 'filled_value')),
      average: this.safeString(raw, 'avg_price'),
      status,
      fee: feeCost && { cost: feeCost, currency: own.quote },
      info: raw,
    };
    return this.safeOrder(order, own);
  }

  /** Changes apply as they come: there is neither a sequence nor a checksum. */
  handleOrderBook(client: StreamClient, message: Dict) {
    const datetime = this.safeString(message, 'timestamp');
    for (const event of this.safeRecords(message, 'events')) {
      const symbol = this.safeSymbol(this.safeString(event, 'product_id'));
      const changes = this.safeRecords(event, 'updates');
      // A change whose side is not in the `sides` option falls into neither list.
      const levelsOf = (name: string) => changes.filter(({ side }) => this.options.sides[side] === name);
      const update = {
        bids: levelsOf('bids'),
        asks: levelsOf('asks'),
        keys: ['price_level', 'new_quantity'] as const,
        timestamp: this.parse8601(datetime),
      };
      const step = event.type === 'snapshot' ? 'replaceBook' : 'updateBook';
      // Streams without a held topic are left out, so no book is built for a symbol that nobody
      // follows.
      const streams = ['orderbook' as const, aliasOf('orderbook')].filter((stream) =>
        this.topicOf(client, stream, symbol),
      );
      // The results stay in the order of `streams`, so the same index finds a stream and its book
      // below. A place is empty where the step gave no book.
      const books = streams.map((stream) => this[step](client, stream, symbol, update));
      // Any book that came out of the step can fill the one that is still missing. With results
      // [book, nothing], the second stream is given its start from the first.
      const whole = books.find(Boolean);
      for (const [place, stream] of streams.entries()) {
        // Of a USD pair and its USDC pair, the second to be watched may get no snapshot of its own.
        const book = books[place] ?? (whole && this.replaceBook(client, stream, symbol, whole));
        if (book) book.datetime = datetime;
      }
    }
  }

  private entriesOfEvents(message: Dict, name: string): Dict[] {
    // Entries without a product id are dropped, because they could not be assigned to a market.
    return this.safeRecords(message, 'events')
      .flatMap((event) => this.safeRecords(event, name))
      .filter((raw) => raw.product_id);
  }

  /**
   * Selects the records whose symbol has an aliased topic. They keep their USD symbol; only the
   * stream they are stored under differs.
   */
  private watchedAsUsdc<Item extends Dict>(client: StreamClient, stream: Stream, records: Item[]): Item[] {
    const alias = aliasOf(stream);
    return records.filter(({ symbol }) => this.topicOf(client, alias, symbol));
  }
}
