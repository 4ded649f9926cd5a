/*
 * Adds streaming to the REST class for ApeX, over one public address for market data and one
 * private address that needs a login. The watch methods turn their feeds into named topics and
 * pass them to `watchTopics`, while names such as "trades" or "orders" say which records a caller
 * waits for. Each incoming frame goes through `handleMessage`, which sorts out refusals first and
 * then picks a handler by the frame's topic or operation. The handler parses the data and keeps it
 * under the same name that the watch method gave, so the two sides must agree on these names.
 */
import { lacks, supports } from '../base/capabilities.ts';
import { AuthenticationError, ExchangeError, type BaseError } from '../base/errors.ts';
import type { Dict, Int, Market, OHLCV, Order, Str, Strings, Trade } from '../base/records.ts';
import type { Feed, MarketFeed, Topic } from '../base/ws/feeds.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import { apex as apexRest } from '../exchanges/apex/index.ts';
import { replyToPing } from '../protocols/streams/pingReply.ts';

/**
 * Both addresses already have a query, so the getters below can append their time with "&".
 */
const streamUrlsAt = (host: string) => ({
  ws: { public: `wss://${host}/realtime_public?v=2`, private: `wss://${host}/realtime_private?v=2` },
});

/**
 * Serves as the subscribed topic, as the topic named in the login and as the key that leads to
 * `handleAccount`.
 */
const ACCOUNT_TOPIC = 'ws_zk_accounts_v3';
/**
 * Goes into the login twice, as `requestPath` and inside the signed text, and the two must be
 * equal.
 */
const LOGIN_PATH = '/ws/accounts';
/**
 * Must stay in ascending order, because the first depth that is large enough is taken.
 */
const BOOK_DEPTHS = [25, 200];

/** By a frame's topic or operation: the first entry that it contains. */
const handlers = {
  [ACCOUNT_TOPIC]: 'handleAccount',
  orderBook: 'handleOrderBook',
  depth: 'handleOrderBook',
  candle: 'handleOHLCV',
  kline: 'handleOHLCV',
  ticker: 'handleTicker',
  instrumentInfo: 'handleTicker',
  trade: 'handleTrades',
  recentlyTrade: 'handleTrades',
  auth: 'handleAuthenticate',
  ping: 'handlePing',
} as const;
/**
 * The match respects case: "recentlyTrade" does not contain "trade", which is why the table has an
 * entry for both.
 */
const keys = Object.keys(handlers) as (keyof typeof handlers)[];

/** ApeX names a market by its `id2` in the streams. The account has one topic. */
export class apex extends apexRest {
  /**
   * `watchBalance` is marked as lacking, in line with `handleAccount`, which takes only fills,
   * positions and orders from a frame.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: {
        ...supports(`
          ws watchMyTrades watchOHLCV watchOHLCVForSymbols watchOrderBook watchOrderBookForSymbols watchOrders
          watchPositions watchTicker watchTickers watchTrades watchTradesForSymbols`),
        ...lacks('watchBalance'),
      },
      urls: {
        api: streamUrlsAt('quote.omni.apex.exchange'),
        test: streamUrlsAt('qa-quote.omni.apex.exchange'),
      },
      streaming: { keepAlive: 18_000 },
    });
  }

  /** An address carries the time of its first use, and stays in the options from then on. */
  getWsPublicUrl(): string {
    // A fresh time on each call would give a different address each time, and topics would no
    // longer share one.
    return (this.options.wsPublicUrl ??= `${this.urls.api.ws.public}&timestamp=${this.milliseconds()}`);
  }

  getWsPrivateUrl(): string {
    // `watchPositions` logs in at this address and `watchAccount` asks for it again, so both have
    // to get the same string.
    return (this.options.wsPrivateUrl ??= `${this.urls.api.ws.private}&timestamp=${this.milliseconds()}`);
  }

  override async watchTickers(symbols?: Strings, params: Dict = {}) {
    return this.watchLatestForSymbols('ticker', symbols, (feeds) =>
      this.watchMarkets('instrumentInfo.H', feeds, params),
    );
  }

  override async watchTradesForSymbols(symbols: string[], since?: Int, limit?: Int, params: Dict = {}) {
    this.requireSymbols('watchTradesForSymbols', symbols);
    return this.watchRecords('trades', symbols, since, limit, (feeds) =>
      this.watchMarkets('recentlyTrade.H', feeds, params),
    );
  }

  /** The limit chooses the channel, of 25 levels or 200; a book stays on the one that it began with. */
  override async watchOrderBookForSymbols(symbols: string[], limit?: Int, params: Dict = {}) {
    this.requireSymbols('watchOrderBookForSymbols', symbols);
    // No limit or 25 gives 25, and 26 gives 200. For 500 no depth is large enough, so the last
    // one, 200, is used.
    const depth = BOOK_DEPTHS.find((each) => each >= (limit ?? 0)) ?? BOOK_DEPTHS.at(-1);
    const subscribe = (feeds: MarketFeed[]) => {
      const ofDepth = feeds.map((feed) => ({ ...feed, depth }));
      return this.watchMarkets(`orderBook${depth}.H`, ofDepth, params);
    };
    return this.watchBooks('orderbook', symbols, limit, subscribe, params);
  }

  override async watchOHLCVForSymbols(pairs: string[][], since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchCandlesForSymbols('ohlcv', pairs, since, limit, (feeds) => {
      // The spread keeps market and timeframe beside the name, for `handleOHLCV` looks both up in
      // the client's subscriptions by topic. A name has the form "candle.5.BTCUSDT".
      const topics = feeds.map((feed) => ({
        ...feed,
        name: `candle.${this.translate(this.timeframes, feed.timeframe)}.${feed.market.id2}`,
      }));
      return this.watchTopics(this.getWsPublicUrl(), topics, params);
    });
  }

  override async watchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords<Trade>('myTrades', symbol, since, limit, (feeds) =>
      this.watchAccount(feeds, params),
    );
  }

  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords<Order>('orders', symbol, since, limit, (feeds) =>
      this.watchAccount(feeds, params),
    );
  }

  override async watchPositions(symbols?: Strings, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const url = this.getWsPrivateUrl();
    // The login is awaited before the kept positions are set up with their loader, so refused
    // credentials end the call here.
    await this.authenticate(url);
    const subscribe = (feeds: Feed[]) => this.watchAccount(feeds, params);
    return this.watchKeptPositions('positions', symbols, since, limit, subscribe, {
      url,
      load: () => this.fetchPositions(),
    });
  }

  private watchMarkets(channel: string, feeds: MarketFeed[], params: Dict) {
    // The market id has to be the last part after a dot, as in "orderBook25.H.BTCUSDT", because
    // `marketOfFrame` falls back on that part.
    const topics = feeds.map((feed) => ({ ...feed, name: `${channel}.${feed.market.id2}` }));
    return this.watchTopics(this.getWsPublicUrl(), topics, params);
  }

  /** One topic brings fills, positions and orders. */
  private async watchAccount(feeds: Feed[], params: Dict) {
    const url = this.getWsPrivateUrl();
    // Subscribing waits for the login, and a failed login throws before any topic is asked for.
    await this.authenticate(url);
    // Every feed gets the same name, whichever method it came from. So a subscription made for
    // orders also fills the trades and the positions.
    const topics = feeds.map((feed) => ({ ...feed, name: ACCOUNT_TOPIC }));
    return this.watchTopics(url, topics, params);
  }

  /**
   * Names only the topics that `subscribeTopics` passes as added. `params` come last and can
   * therefore replace `op` or `args`.
   */
  watchTopics(url: string, topics: Topic[], params: Dict) {
    return this.subscribeTopics(url, topics, (added) => ({
      op: 'subscribe',
      args: added.map(({ name }) => name),
      ...params,
    }));
  }

  authenticate(url: string) {
    this.checkRequiredCredentials();
    return this.loginOnce(url, () => {
      // Read once, since the time that is sent and the time that is signed must be the same. At
      // 1700000000000 the signed text is "1700000000000GET/ws/accounts".
      const timestamp = String(this.milliseconds());
      const login = {
        type: 'login',
        topics: [ACCOUNT_TOPIC],
        httpMethod: 'GET',
        requestPath: LOGIN_PATH,
        apiKey: this.apiKey,
        passphrase: this.password,
        timestamp,
        signature: this.signatureOf(`${timestamp}GET${LOGIN_PATH}`),
      };
      // The login travels as a JSON string within `args`, not as a nested object.
      return { op: 'login', args: [this.json(login)] };
    });
  }

  override handleMessage(client: StreamClient, message: Dict) {
    // Refusals come first, so that a handler doesn't take one for data.
    if (this.handleErrorMessage(client, message)) return;
    // A login reply may have neither field. The subject is then empty and contains no key, which
    // leaves the frame to `answersLogin` below. Other frames without a match, such as a confirmed
    // subscription, are dropped.
    const subject = this.safeString2(message, 'topic', 'op', '');
    const key = keys.find((each) => subject.includes(each));
    if (key) this[handlers[key]](client, message);
    else if (answersLogin(message)) this.handleAuthenticate(client, message);
  }

  handleAuthenticate(client: StreamClient, message: Dict) {
    // A reply has to show its success. One with just `op: 'auth'` passes `errorOf`, having no bad
    // code and no `success: false`, but it still fails the login here.
    if (message.success || this.safeInteger(message, 'retCode') === 0) {
      this.answerRequest(client, 'authenticated');
    } else {
      this.failRequest(client, 'authenticated', new AuthenticationError(`${this.id} ${this.json(message)}`));
    }
  }

  /** Tells whether the frame is a refusal. Subscriptions carry no id, so that of one fails everybody who waits. */
  handleErrorMessage(client: StreamClient, message: Dict): boolean {
    const error = this.errorOf(message);
    if (error === undefined) return false;
    // A refused login fails the request "authenticated" alone; with undefined there is no single
    // request to name.
    return this.failRequest(client, answersLogin(message) ? 'authenticated' : undefined, error);
  }

  private errorOf(message: Dict): BaseError | undefined {
    // A frame without a code counts as 0, and the conversion makes the number 0 and the string "0"
    // equal.
    const code = String(message.code ?? message.ret_code ?? message.retCode ?? 0);
    if (code !== '0') {
      const broad = this.safeString2(message, 'retMsg', 'ret_msg');
      return this.matchedError(`${this.id} ${this.json(message)}`, { exact: code, broad });
    }
    // Only an explicit false is a refusal. Data frames that have no `success` field pass.
    if (message.success !== false) return undefined;
    const reason = this.safeString(message, 'ret_msg') ?? this.json(message);
    // The topic is already running in this case, so an error would needlessly fail everybody who
    // waits on the connection.
    if (reason.includes('already subscribed')) return undefined;
    return answersLogin(message)
      ? new AuthenticationError(`Authentication failed: ${reason}`)
      : new ExchangeError(`${this.id} ${reason}`);
  }

  override ping() {
    return { args: [String(this.milliseconds())], op: 'ping' };
  }

  handlePing(client: StreamClient) {
    replyToPing(this, client, { args: [String(this.milliseconds())], op: 'pong' });
  }

  /** After a snapshot, a frame holds only what has changed. */
  handleTicker(client: StreamClient, message: Dict) {
    const { type, data } = message;
    // Frames of another type, or without an object as data, leave the kept ticker as it is.
    if ((type !== 'snapshot' && type !== 'delta') || !this.isDictionary(data)) return;
    const market = this.marketOfFrame(client, message);
    // The change is laid over the raw fields of the last ticker. If `info` holds a price of 100
    // and a volume of 5 and the change brings a price of 101, the parser sees 101 and 5. Without a
    // kept ticker the change stands alone.
    const raw = type === 'delta' ? { ...this.tickers[market.symbol]?.info, ...data } : data;
    const timestamp = this.timestampOf(message);
    // The time belongs to the frame and not to its data, so it is set over whatever the parser
    // found.
    const ticker = { ...this.parseTicker(raw, market), timestamp, datetime: this.iso8601(timestamp) };
    this.keepLatest(client, 'ticker', [ticker]);
  }

  /** A frame has its newest trade first. */
  handleTrades(client: StreamClient, message: Dict) {
    const market = this.marketOfFrame(client, message);
    const trades = this.safeRecords(message, 'data').map((raw) => this.parseWsTrade(raw, market));
    // Records are kept from oldest to newest: a frame with trades 3, 2, 1 is stored as 1, 2, 3.
    this.keepRecords(client, 'trades', trades.toReversed());
  }

  /** Reads a public trade, with its short keys, or an own fill. */
  override parseWsTrade(raw: Dict, market?: Market): Trade {
    // `handleMyTrades` passes no market, so a fill has to name its own. A public trade without a
    // symbol takes the market of its topic.
    const own = this.safeMarket(this.safeString2(raw, 's', 'symbol'), market);
    // Prices and amounts stay strings until `safeTrade` completes the record. The fee is counted
    // in the settlement currency of the market.
    const trade = {
      id: this.safeStringN(raw, ['i', 'id', 'v']),
      order: this.safeString(raw, 'orderId'),
      timestamp: this.safeIntegerN(raw, ['t', 'T', 'createdAt']),
      symbol: own.symbol,
      side: this.safeStringLower2(raw, 'S', 'side'),
      price: this.safeString2(raw, 'p', 'price'),
      takerOrMaker: this.safeStringLower(raw, 'liquidity'),
      amount: this.safeStringN(raw, ['q', 'v', 'size']),
      fee: { cost: this.safeString(raw, 'fee'), currency: own.settleId },
      info: raw,
    };
    return this.safeTrade(trade, own);
  }

  /** Changes are numbered one by one; the number of a snapshot is not theirs. */
  handleOrderBook(client: StreamClient, message: Dict) {
    const { type, data } = message;
    if (!this.isDictionary(data)) return;
    const { symbol } = this.safeMarket(this.safeString(data, 's'), this.marketOfFrame(client, message));
    const levels = { bids: data.b, asks: data.a, timestamp: this.timestampOf(message) };
    // A snapshot replaces the whole book and passes no `nonce`, so its number is never compared
    // with those of the changes.
    if (type === 'snapshot') {
      this.replaceBook(client, 'orderbook', symbol, levels);
      return;
    }
    const number = this.safeInteger(data, 'u');
    this.updateBook(client, 'orderbook', symbol, {
      ...levels,
      nonce: number,
      // With the book at 41, a change numbered 42 is next, while 44 is a gap and so is a repeated
      // 41. A change without a number can't be checked and is accepted.
      follows: (nonce) => (number === undefined || number === nonce + 1 ? 'next' : 'gap'),
    });
  }

  /** A topic that is subscribed again brings no snapshot: only a new connection does. */
  override onBookDropped(client: StreamClient, _topic: Dict, error: Error) {
    // The error goes to the client as a whole and not just to this topic.
    client.onError(error);
  }

  handleOHLCV(client: StreamClient, message: Dict) {
    const market = this.marketOfFrame(client, message);
    const { topic = '' } = message;
    // The subscription knows the timeframe. Without one it is found from the second part of the
    // topic, which is "5" in "candle.5.BTCUSDT".
    const timeframe = client.subscriptions[topic]?.timeframe ?? this.findTimeframe(topic.split('.')[1]);
    const candles = this.parseWsOHLCVs(this.safeRecords(message, 'data'), market);
    this.keepCandles(client, 'ohlcv', market.symbol, timeframe, candles);
  }

  override parseWsOHLCV(raw: Dict, market?: Market): OHLCV {
    const prices = ['open', 'high', 'low', 'close'].map((key) => this.safeNumber(raw, key));
    // The order is fixed: start time, open, high, low, close, volume. The turnover is taken only
    // where the volume is missing.
    return [this.safeInteger(raw, 'start'), ...prices, this.safeNumber2(raw, 'volume', 'turnover')] as OHLCV;
  }

  /**
   * Feeds three stores from one frame, and trades are kept before the orders they belong to.
   */
  handleAccount(client: StreamClient, { contents }: Dict) {
    this.handleMyTrades(client, this.safeRecords(contents, 'fills'));
    this.handlePositions(client, this.safeRecords(contents, 'positions'));
    this.handleOrder(client, this.safeRecords(contents, 'orders'));
  }

  handleMyTrades(client: StreamClient, fills: Dict[]) {
    // Fills keep the order of the frame, unlike the public trades, which are reversed.
    const trades = fills.map((raw) => this.parseWsTrade(raw));
    this.keepRecords(client, 'myTrades', trades);
  }

  handlePositions(client: StreamClient, entries: Dict[]) {
    const positions = entries.map((raw) => this.parsePosition(raw));
    this.keepPositions(client, 'positions', positions);
  }

  handleOrder(client: StreamClient, entries: Dict[]) {
    const orders = entries.map((raw) => this.parseOrder(raw));
    this.keepRecords(client, 'orders', orders);
  }

  private marketOfFrame(client: StreamClient, { topic = '' }: Dict): Market {
    // The subscription is asked first, as it holds the exact market. Otherwise the id at the end
    // of the topic decides.
    return client.subscriptions[topic]?.market ?? this.safeMarket(topic.split('.').at(-1));
  }

  /** Frames tell their time in microseconds. */
  private timestampOf(message: Dict): Int {
    // A `ts` of 1700000000000000 becomes 1700000000000 milliseconds.
    return this.safeIntegerProduct(message, 'ts', 0.001);
  }
}

/**
 * A reply may name the operation itself, repeat the request or carry only a type. Routing and
 * error handling both rely on this test, so a new form of reply has to be added here.
 */
const answersLogin = ({ op, request, type }: Dict) =>
  op === 'auth' || request?.op === 'auth' || request?.op === 'login' || type === 'AUTH_RESP';
