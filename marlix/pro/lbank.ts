/*
 * Streams LBank's market and account data over one WebSocket connection and sends one-off requests
 * over it too. The watch methods end in watchTopic, which subscribes, and the fetch methods in
 * askFor, which waits under a subject such as 'fetchTicker:BTC/USDT'. handleMessage picks a
 * handler by the frame's type or action; the handler parses the frame, answers a waiting request
 * or updates what is watched, and for some frames does both. A subject is built once when asking
 * and again when answering, so the two spellings must agree. Private topics need a subscribe key
 * first, which is renewed while it is in use.
 */
import { lacks, supports } from '../base/capabilities.ts';
import { ExchangeError } from '../base/errors.ts';
import { Precise } from '../base/precise.ts';
import type { Dict, Int, Market, OHLCV, Order, OrderBook, Str, Ticker, Trade } from '../base/records.ts';
import type { Feed, MarketFeed, Topic } from '../base/ws/feeds.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import { lbank as lbankRest } from '../exchanges/lbank/index.ts';
import { replyToPing } from '../protocols/streams/pingReply.ts';

/** A key is valid for an hour. */
const RENEWAL_MS = 1_800_000;
/** As milliseconds this is in 1973, so a smaller time is one in seconds. */
const EARLIEST_MS = 1e11;
/**
 * The depths that are requested. A limit is raised to the nearest of them, so 20 asks for 50.
 */
const bookDepths = [10, 50, 100];
/** Times that name no zone are so far ahead of UTC. */
const ZONE_OFFSET_MS = 8 * 3_600_000;

/**
 * Read in both directions: from timeframe to interval for a request, and back again for the `slot`
 * of a candle. The code reads it through options.watchOHLCV, so a table set there takes effect.
 */
const timeframes = {
  '1m': '1min',
  '5m': '5min',
  '15m': '15min',
  '30m': '30min',
  '1h': '1hr',
  '4h': '4hr',
  '1d': 'day',
  '1w': 'week',
  '1M': 'month',
  '1y': 'year',
};

/**
 * The keys are the `type` or `action` of a frame, the values are method names that handleMessage
 * calls through `this`. Renaming a handler means changing it here too; `as const` lets the type
 * checker notice if it is forgotten.
 */
const handlers = {
  ping: 'handlePing',
  kbar: 'handleOHLCV',
  depth: 'handleOrderBook',
  trade: 'handleTrades',
  tick: 'handleTicker',
  orderUpdate: 'handleOrders',
  assetUpdate: 'handleBalance',
} as const;

/** LBank streams its spot markets over one connection, and answers requests there. Private subscriptions carry a key. */
export class lbank extends lbankRest {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: {
        ...supports(`
          ws fetchOHLCVWs fetchOrderBookWs fetchTickerWs fetchTradesWs watchBalance watchOHLCV watchOrderBook
          watchOrders watchTicker watchTrades`),
        ...lacks('watchMyTrades watchTickers watchTradesForSymbols'),
      },
      urls: { api: { ws: 'wss://www.lbkex.net/ws/V2/' } },
      options: { watchOHLCV: { timeframes } },
    });
  }

  override async watchTicker(symbol: string, params: Dict = {}) {
    return this.watchLatest('ticker', symbol, ([feed]) =>
      this.watchPublic(feed!, { subscribe: 'tick' }, params),
    );
  }

  override async fetchTickerWs(symbol: string, params: Dict = {}): Promise<Ticker> {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The request carries the exchange's id, but the subject carries the unified symbol, since
    // handleTicker builds it from the parsed ticker.
    return this.askFor(`fetchTicker:${market.symbol}`, { request: 'tick', pair: market.id }, params);
  }

  override async watchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    const subscribe = ([feed]: MarketFeed[]) => this.watchPublic(feed!, { subscribe: 'trade' }, params);
    const trades = await this.watchRecords('trades', symbol, since, limit, subscribe);
    return this.sortBy(trades, 'timestamp');
  }

  override async fetchTradesWs(symbol: string, since?: Int, limit: Int = 10, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const request = { request: 'trade', pair: market.id, size: limit };
    const trades = await this.askFor<Trade[]>(`fetchTrades:${market.symbol}`, request, params);
    // The request has no `since`, so it is applied here to what came back. With the default of 10
    // trades, of which 4 are older than `since`, 6 are left.
    return this.filterBySinceLimit<Trade>(this.sortBy(trades, 'timestamp'), since, limit);
  }

  override async watchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    const kbar = this.translate(this.streamTimeframes(), timeframe);
    // The interval is turned back into a timeframe so that the candles are watched under the name
    // that handleOHLCV derives from `slot`: '1h' becomes '1hr' and then '1h' again.
    return this.watchCandles('ohlcv', symbol, this.timeframeOf(kbar), since, limit, ([feed]) =>
      this.watchPublic(feed!, { subscribe: 'kbar', kbar }, params),
    );
  }

  override async fetchOHLCVWs(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const kbar = this.translate(this.streamTimeframes(), timeframe);
    // The request takes whole seconds: 1700000000500 becomes 1700000000. An undefined `since` must
    // skip the division, which would give NaN.
    const start = since === undefined ? undefined : Math.trunc(since / 1000);
    const request = { request: 'kbar', kbar, pair: market.id, start, size: limit };
    // The subject ends in the exchange's interval, not the timeframe, because the answer repeats
    // `kbar` and handleOHLCV builds the subject from that.
    return this.askFor<OHLCV[]>(`fetchOHLCV:${market.symbol}:${kbar}`, request, params);
  }

  private streamTimeframes(): Dict {
    return this.safeDict(this.options.watchOHLCV, 'timeframes', {});
  }

  /**
   * An interval that the table does not know stands for itself, so its candles are still kept
   * under some name.
   */
  private timeframeOf(interval: string): string {
    return this.findTimeframe(interval, this.streamTimeframes()) ?? interval;
  }

  /** A running book keeps the depth with which it began. */
  override watchOrderBook(symbol: string, limit: Int = 100, params: Dict = {}) {
    // `aggregation` is kept out of the request but still reaches watchBooks through `params`.
    const subscribe = ([feed]: MarketFeed[]) =>
      this.watchPublic(
        { ...feed!, snapshot: 'always' },
        { subscribe: 'depth', depth: this.findNearestCeiling(bookDepths, limit) },
        this.omit(params, 'aggregation'),
      );
    return this.watchBooks('orderbook', symbol, limit, subscribe, params);
  }

  override async fetchOrderBookWs(symbol: string, limit: Int = 100, params: Dict = {}): Promise<OrderBook> {
    await this.loadMarkets();
    const market = this.market(symbol);
    const depth = this.findNearestCeiling(bookDepths, limit);
    const request = { request: 'depth', depth, pair: market.id };
    const book = await this.askFor<OrderBook>(`fetchOrderbook:${market.symbol}`, request, params);
    // The depth asked for may exceed the limit: for 20 the exchange is asked for 50 levels, and
    // the book is cut here.
    return this.cutOrderBook(book, limit);
  }

  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // Without a symbol the feed has no market, and the pair 'all' asks for the orders of every
    // market.
    return this.watchRecords<Order>('orders', symbol, since, limit, ([feed]) =>
      this.watchPrivate(feed!, 'orderUpdate', feed!.market?.id ?? 'all', params),
    );
  }

  override async watchBalance(params: Dict = {}) {
    await this.loadMarkets();
    // A balance belongs to no market, so the pair is left undefined.
    return this.watchKeptBalance('balance', ([feed]) =>
      this.watchPrivate(feed!, 'assetUpdate', undefined, params),
    );
  }

  private watchPublic(feed: MarketFeed & Partial<Topic>, request: Dict, params: Dict) {
    return this.watchTopic({ ...feed, name: feed.hash }, { ...request, pair: feed.market.id }, params);
  }

  private async watchPrivate(feed: Feed, subscribe: string, pair: Str, params: Dict) {
    // The key has to be there before the request can be built, so a failure to get one ends the
    // call before anything is subscribed.
    const subscribeKey = await this.authenticate(params);
    // `isPrivate` is what authenticate looks for when the key is lost, to fail these topics and
    // spare the public ones.
    const topic = { ...feed, name: feed.hash, isPrivate: true };
    return this.watchTopic(topic, { subscribe, subscribeKey, pair }, params);
  }

  private watchTopic(topic: Topic, request: Dict, params: Dict) {
    // `params` is merged last, so a caller can add fields to the request or replace those set
    // here.
    return this.subscribeTopics(this.urls.api.ws, [topic], () =>
      this.deepExtend({ action: 'subscribe', ...request }, params),
    );
  }

  /** Answers carry no id: each is known by its subject, and goes to the oldest request about that. */
  private askFor<Answer>(subject: string, request: Dict, params: Dict) {
    const build = () => this.deepExtend({ action: 'request', ...request }, params);
    // The number makes each hash unique, as in 'fetchTicker:BTC/USDT #7', so two equal requests
    // wait side by side and each gets an answer of its own. It is not sent to the exchange.
    return this.ask<Answer>(this.urls.api.ws, build, `${subject} #${this.nextRequestId()}`);
  }

  /** Tells whether anybody had asked; only then is the answer read. */
  private answerOldest(client: StreamClient, subject: string, read: () => unknown): boolean {
    // The ' #' closes the subject, so that a subject which merely begins with the same text does
    // not match. The first hash found is taken as the oldest.
    const [hash] = this.findMessageHashes(client, `${subject} #`);
    // `read` runs only here, which spares the parsing when nobody waits.
    if (hash !== undefined) client.resolve(read(), hash);
    return hash !== undefined;
  }

  /** The subscribe key of the connection. */
  async authenticate(params: Dict = {}): Promise<string> {
    this.checkRequiredCredentials();
    const url = this.urls.api.ws;
    // The key is renewed every 30 minutes, half of its hour, so it still has time left when a
    // renewal is due.
    return this.streamKey('subscribeKey', {
      obtain: () => this.fetchSubscribeKey(params),
      renew: (key) => this.refreshSubscribeKey(key, params),
      renewEveryMs: RENEWAL_MS,
      url,
      endsWithConnection: true,
      whenLost: (error) => {
        // What was subscribed with the key would fall silent; the rest of the connection goes on.
        const client = this.clients[url];
        // Without a client for this address there are no topics to fail, so the loss needs no
        // further step.
        if (client) this.failRequest(client, ({ isPrivate }) => isPrivate, error);
      },
    });
  }

  private async fetchSubscribeKey(params: Dict): Promise<Str> {
    const response = await this.spotPrivatePostSubscribeGetKey(params);
    // A missing response fails here as well, since `?.` then gives undefined.
    if (response?.result !== true) throw new ExchangeError(`${this.id} failed to get subscribe key`);
    return this.safeString(response, 'data');
  }

  /**
   * Returns nothing, because a refresh prolongs the same key and the exchange hands out no new
   * one.
   */
  private async refreshSubscribeKey(subscribeKey: string, params: Dict): Promise<void> {
    const response = await this.spotPrivatePostSubscribeRefreshKey({ subscribeKey, ...params });
    // The result may be a boolean or a text: String() makes 'true' of both.
    if (String(response?.result) === 'true') return;
    throw new ExchangeError(`${this.id} failed to refresh the SubscribeKey`);
  }

  override handleMessage(client: StreamClient, message: Dict) {
    if (!this.isDictionary(message)) return;
    // Errors are taken out before the lookup, so a failed answer never reaches a handler that
    // would try to read data from it.
    if (message.status === 'error') return this.handleErrorMessage(client, message);
    // `type` goes before `action`, which is used only when a frame has no type. A frame of an
    // unknown kind finds no handler and is ignored.
    const handler = handlers[(message.type ?? message.action) as keyof typeof handlers];
    if (handler) this[handler](client, message);
  }

  /** An error does not tell what it answers, so it fails everybody who waits. */
  handleErrorMessage(_client: StreamClient, message: Dict) {
    throw new ExchangeError(`${this.id} ${this.safeString(message, 'message', '')}`);
  }

  handlePing(client: StreamClient, message: Dict) {
    // The value of the ping is sent back unchanged as `pong`.
    replyToPing(this, client, { action: 'pong', pong: message.ping });
  }

  /** A ticker serves those who have asked and those who watch alike. */
  handleTicker(client: StreamClient, message: Dict) {
    // A frame without a ticker record is skipped, as the parser reads its fields from `tick`.
    if (!this.isDictionary(message.tick)) return;
    const ticker = this.parseWsTicker(message);
    this.answerOldest(client, `fetchTicker:${ticker.symbol}`, () => ticker);
    this.keepLatest(client, 'ticker', [ticker]);
  }

  parseWsTicker(message: Dict, market?: Market): Ticker {
    // The whole message comes in because the pair and the time `TS` stand beside `tick`, not
    // inside it.
    const own = this.marketOfFrame(message, market);
    const { tick } = message;
    const ticker = {
      timestamp: this.timeOf(message.TS),
      symbol: own.symbol,
      high: this.safeString(tick, 'high'),
      low: this.safeString(tick, 'low'),
      last: this.safeString(tick, 'latest'),
      percentage: this.safeString(tick, 'change'),
      baseVolume: this.safeString(tick, 'vol'),
      quoteVolume: this.safeString(tick, 'turnover'),
      info: message,
    };
    return this.safeTicker(ticker, own);
  }

  /** A list that was asked for is no news to those who watch. */
  handleTrades(client: StreamClient, message: Dict) {
    const market = this.marketOfFrame(message);
    // A list under `trades` is the shape of an answer, a single `trade` that of the stream. The
    // single one is wrapped so that both take the same path.
    const list = this.safeList(message, 'trades');
    const trades = (list ?? this.recordsOf([message.trade])).map((raw) => this.parseWsTrade(raw, market));
    // A list that finds no waiting request falls through and is kept for the watchers.
    if (list && this.answerOldest(client, `fetchTrades:${market.symbol}`, () => trades)) return;
    this.keepRecords(client, 'trades', trades);
  }

  /** Reads a row or a record. A direction such as "sell_maker" names the side of the maker. */
  override parseWsTrade(raw: Dict, market?: Market): Trade {
    // A row holds time, price, volume and direction in places 0 to 3, a record has names for them.
    // From "sell_maker" come side 'sell' and role 'maker'; the maker sold, so the taker bought,
    // and the trade's side is 'buy'. A plain "sell" has no role and stays 'sell'.
    const [side, role] = this.safeString2(raw, 'direction', 3)?.split('_') ?? [];
    const trade = {
      id: undefined,
      timestamp: this.safeInteger(raw, 0) ?? this.timeOf(raw.TS),
      symbol: market?.symbol,
      side: role === 'maker' ? (side === 'buy' ? 'sell' : 'buy') : side,
      price: this.safeString2(raw, 'price', 1),
      amount: this.safeString2(raw, 'volume', 2),
      cost: this.safeString(raw, 'amount'),
      info: raw,
    };
    return this.safeTrade(trade, market);
  }

  /** In an answer `kbar` is the interval of its `records`; otherwise it is the candle. */
  handleOHLCV(client: StreamClient, message: Dict) {
    const { symbol } = this.marketOfFrame(message);
    const { records, kbar } = message;
    if (Array.isArray(records)) {
      // Sorted by the time in place 0, so the answer runs from oldest to newest. A list that
      // nobody asked for is dropped.
      const read = () => this.sortBy(this.parseWsOHLCVs(records), 0);
      this.answerOldest(client, `fetchOHLCV:${symbol}:${kbar}`, read);
    } else if (this.isDictionary(kbar)) {
      // A live candle tells its interval in `slot`, which leads back to the timeframe under which
      // it is watched.
      this.keepCandles(client, 'ohlcv', symbol, this.timeframeOf(kbar.slot), [this.parseWsOHLCV(kbar)]);
    }
  }

  override parseWsOHLCV(raw: Dict, market?: Market): OHLCV {
    const time = this.safeInteger(raw, 0) ?? this.timeOf(raw.t);
    // A record is read by key, a row by place: 'o' is place 1 and 'v' place 5, as place 0 holds
    // the time.
    const values = ['o', 'h', 'l', 'c', 'v'].map((key, place) => this.safeNumber2(raw, key, place + 1));
    // 1700000000 is below the bound and becomes 1700000000000, while a time already in
    // milliseconds is left alone. An undefined time must skip the comparison and stays undefined.
    return [time !== undefined && time < EARLIEST_MS ? time * 1000 : time, ...values] as OHLCV;
  }

  /** Each frame is the whole book. An answer, which has no `depth`, may hold fewer levels than are watched. */
  handleOrderBook(client: StreamClient, message: Dict) {
    const { symbol } = this.marketOfFrame(message);
    // Without `depth` the sides are taken from the message itself. One side is enough to go on;
    // with neither there is no book to store.
    const { bids, asks } = this.safeDict(message, 'depth', message);
    if (!bids && !asks) return;
    const snapshot = { bids, asks, timestamp: this.timeOf(message.TS) };
    const read = () => this.parseOrderBook(snapshot, symbol, snapshot.timestamp);
    const wasAsked = this.answerOldest(client, `fetchOrderbook:${symbol}`, read);
    // An answer that served a request stops here, so that a shallow one does not replace the
    // watched book. A frame with `depth` may do both: answer the request and update the book.
    if (wasAsked && !this.isDictionary(message.depth)) return;
    this.replaceBook(client, 'orderbook', symbol, snapshot);
  }

  handleOrders(client: StreamClient, message: Dict) {
    // The parser gets the whole message, since the pair stands outside `orderUpdate`. Frames
    // without that record are skipped.
    if (this.isDictionary(message.orderUpdate))
      this.keepRecords(client, 'orders', [this.parseWsOrder(message)]);
  }

  /** The "orderAmt" of a market buy is the sum to spend. "amount" and "price" may be those of the latest fill. */
  override parseWsOrder(message: Dict, market?: Market): Order {
    const raw = message.orderUpdate;
    const own = this.marketOfFrame(message, market);
    // "buy_market" splits into side 'buy' and kind 'market'. A plain "sell" has no kind, which
    // leaves the order's type undefined; a kind other than 'market' counts as 'limit'.
    const [side, kind] = this.safeString(raw, 'type')?.split('_') ?? [];
    // For a market buy an `orderAmt` of '100' means 100 of the quote currency, so it goes to
    // `cost`, and no amount is set that could be mistaken for it.
    const isMarketBuy = side === 'buy' && kind === 'market';
    const size = this.safeString(raw, 'orderAmt');
    // What remains is size less filled: '10' and '4' give '6'. If that cannot be worked out,
    // `remainAmt` is used instead.
    const filled = this.safeString(raw, 'accAmt');
    const timestamp = this.safeInteger(raw, 'updateTime');
    const order = {
      id: this.safeString(raw, 'uuid'),
      clientOrderId: this.safeString(raw, 'customerID'),
      timestamp,
      lastUpdateTimestamp: timestamp,
      status: this.parseOrderStatus(this.safeString(raw, 'orderStatus')),
      symbol: own.symbol,
      type: kind && (kind === 'market' ? 'market' : 'limit'),
      side,
      price: this.safeString2(raw, 'orderPrice', 'price'),
      average: this.safeString(raw, 'avgPrice'),
      ...(isMarketBuy
        ? { cost: size }
        : {
            amount: size ?? this.safeString(raw, 'amount'),
            remaining: Precise.stringSub(size, filled) ?? this.safeString(raw, 'remainAmt'),
          }),
      filled,
      info: message,
    };
    return this.safeOrder(order, own);
  }

  handleBalance(client: StreamClient, message: Dict) {
    const { data } = message;
    const code = this.safeCurrencyCode(this.safeString(data, 'assetCode'));
    // The entry is stored under its currency code, so a frame without one is dropped.
    if (!code) return;
    const entry = {
      free: this.safeString(data, 'free'),
      used: this.safeString(data, 'freeze'),
      total: this.safeString(data, 'asset'),
    };
    // A frame tells of one currency, and only that entry is handed to the kept balance.
    this.keepBalance(client, 'balance', { timestamp: this.timeOf(message.TS), info: data, [code]: entry });
  }

  private marketOfFrame(message: Dict, market?: Market): Market {
    // Pairs are written with an underscore, as in "btc_usdt", which is the separator given here.
    return this.safeMarket(this.safeString(message, 'pair'), market, '_');
  }

  private timeOf(text: unknown): Int {
    // A text without a zone is first read as UTC and then moved back: "2024-01-01T08:00:00"
    // becomes midnight UTC. One that ends in "Z", "+08:00" or "+0800" already says its zone and
    // must not be moved. Unreadable text stays undefined.
    const time = this.parse8601(text);
    const hasZone = /(Z|[+-]\d\d:?\d\d)$/.test(String(text));
    return time === undefined || hasZone ? time : time - ZONE_OFFSET_MS;
  }
}
