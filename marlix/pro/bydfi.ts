/*
 * Streams tickers, candles, order books, orders, positions and the balance through one websocket
 * address. A watch method turns its arguments into feeds, watchPublic or watchPrivate gives each
 * feed a topic name, and subscribeTopics gets a builder for the message to send. The way back
 * starts in handleMessage, which sorts frames into errors, answers and events; the event handlers
 * parse and store under the same kind, such as 'ticker' or 'orders', that the watch method used.
 * These kinds must agree on both sides, or a watcher would wait for data that is stored elsewhere.
 */
import { lacks, supports } from '../base/capabilities.ts';
import { ArgumentsRequired, AuthenticationError, PermissionDenied } from '../base/errors.ts';
import { Precise } from '../base/precise.ts';
import type { Dict, Int, Market, Order, Position, Str, Strings, Ticker } from '../base/records.ts';
import type { Feed, MarketFeed, Topic } from '../base/ws/feeds.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import type { HeldTopic, RequestId } from '../base/ws/topicTable.ts';
import { bydfi as bydfiRest } from '../exchanges/bydfi/index.ts';

/**
 * Keyed by the `e` of a frame. The values are method names of the class below, and `as const`
 * keeps them literal so that `this[handler]` is checked by the compiler.
 */
const handlers = {
  '24hrTicker': 'handleTicker',
  kline: 'handleOHLCV',
  depthUpdate: 'handleOrderBook',
  ORDER_TRADE_UPDATE: 'handleOrder',
  ACCOUNT_UPDATE: 'handleAccountUpdate',
} as const;

/**
 * Becomes a map of each name to itself in the options. "1m" and "1M" differ only by case, so these
 * names must never be lowercased.
 */
const timeframes = ['1m', '3m', '5m', '15m', '30m', '1h', '2h', '4h', '6h', '8h', '12h', '1d', '1w', '1M'];

/**
 * Object keys are strings at run time, so the text "1" that safeString gives finds the entry
 * written as the number 1.
 */
const positionSides = { 1: 'long', 2: 'short' };

/**
 * The name of the ticker stream that belongs to no market; watching and unwatching must both use
 * it.
 */
const ALL_TICKERS = '!ticker@arr';

/** The one topic of all private feeds. */
const LOGIN = 'private';

/** BYDFi streams its contracts over one connection. The login is the subscription to all events of the account. */
export class bydfi extends bydfiRest {
  override describe(): Dict {
    // Later arguments win in the merge, so these entries go over those of the REST class. The
    // options under `watchOrderBookForSymbols` are looked up by that method's name.
    return this.deepExtend(super.describe(), {
      has: {
        ...supports(`
          ws unWatchOHLCV unWatchOHLCVForSymbols unWatchOrderBook unWatchOrderBookForSymbols unWatchTicker
          unWatchTickers watchBalance watchOHLCV watchOHLCVForSymbols watchOrderBook watchOrderBookForSymbols
          watchOrders watchOrdersForSymbols watchPositions watchTicker watchTickers`),
        ...lacks(`
          unWatchBidsAsks unWatchOrders unWatchOrdersForSymbols unWatchPositions unWatchTrades
          unWatchTradesForSymbols watchBidsAsks watchMyTrades watchTrades watchTradesForSymbols`),
      },
      urls: { api: { ws: 'wss://stream.bydfi.com/v1/public/fapi' } },
      streaming: { keepAlive: 119_000 },
      options: {
        watchOrderBookForSymbols: { depth: '100', frequency: '1000ms' },
        watchBalance: { fetchBalanceSnapshot: false, awaitBalanceSnapshot: true },
        timeframes: Object.fromEntries(timeframes.map((timeframe) => [timeframe, timeframe])),
      },
    });
  }

  /** Gives the tickers of all the symbols as far as they are known, also with `newUpdates`. */
  override async watchTickers(symbols?: Strings, params: Dict = {}) {
    const subscribe = (feeds: Feed[]) =>
      this.watchPublic(feeds, ({ market }) => (market ? `${market.id}@ticker` : ALL_TICKERS), params);
    // The result is dropped on purpose: the call only waits for news, and the answer is then built
    // from the whole store in `this.tickers`.
    await this.watchLatestForSymbols('ticker', symbols, subscribe, { orAll: true });
    // An empty list counts as no list, so both leave `wanted` undefined and choose no symbols.
    const wanted = symbols?.length ? this.marketSymbols(symbols) : undefined;
    return this.filterByArrayTickers<Ticker>(this.tickers, 'symbol', wanted);
  }

  /** Without symbols it ends every stream of tickers. */
  override async unWatchTickers(symbols?: Strings, params: Dict = {}): Promise<unknown> {
    // The markets must be there before symbols can be turned into feeds.
    await this.loadMarkets();
    return this.unsubscribeTopics(this.feedsOf('ticker', symbols), (topics, id) => {
      // Without symbols the common stream is named even if no held topic has it. The Set keeps it
      // from being sent twice when one does.
      const names = new Set([...namesOf(topics), ...(symbols?.length ? [] : [ALL_TICKERS])]);
      return this.messageOf('UNSUBSCRIBE', [...names], id, params);
    });
  }

  override async watchOHLCVForSymbols(pairs: string[][], since?: Int, limit?: Int, params: Dict = {}) {
    this.checkPairs('watchOHLCVForSymbols', pairs);
    return this.watchCandlesForSymbols('ohlcv', pairs, since, limit, (feeds) =>
      this.watchPublic(
        feeds,
        ({ market, timeframe }) => `${market.id}@kline_${this.translate(this.options.timeframes, timeframe)}`,
        params,
      ),
    );
  }

  override async unWatchOHLCVForSymbols(pairs: string[][], params: Dict = {}): Promise<unknown> {
    this.checkPairs('unWatchOHLCVForSymbols', pairs);
    await this.loadMarkets();
    return this.unWatchPublic(this.candleFeedsOf('ohlcv', pairs), params);
  }

  private checkPairs(methodName: string, pairs: string[][]) {
    // Only the first entry is looked at. A flat list such as ['ETH/USDC', '1m'] fails because its
    // first entry is a text, and an empty or missing list fails because there is no first entry.
    if (Array.isArray(pairs?.[0])) return;
    throw new ArgumentsRequired(
      `${this.id} ${methodName}() requires a an array of symbols and timeframes, like  ['ETH/USDC', '1m']`,
    );
  }

  /** The settings `depth` ("100") and `frequency` ("1000ms" or "100ms") choose the stream. */
  override async watchOrderBookForSymbols(symbols: string[], limit?: Int, params: Dict = {}) {
    const subscribe = (feeds: MarketFeed[]) => {
      const methodName = 'watchOrderBookForSymbols';
      const [levels, others] = this.handleOptionAndParams(params, methodName, 'depth', '100');
      // Reads from `others`, what the first call left over, so that neither setting remains in
      // `query`, which messageOf merges into the message.
      const [frequency, query] = this.handleOptionAndParams(others, methodName, 'frequency', '100ms');
      // Only "100ms" adds a suffix: depth "100" gives "depth100@100ms" with it and "depth100" with
      // any other frequency.
      const channel = `depth${levels}${frequency === '100ms' ? '@100ms' : ''}`;
      // These stay on the topic, where unWatchOrderBookForSymbols compares them later. The levels
      // become text, so that 100 and "100" count as the same.
      const terms = { levels: String(levels), frequency, snapshot: 'always' as const };
      const books = feeds.map((feed) => ({ ...feed, ...terms }));
      return this.watchPublic(books, ({ market }) => `${market.id}@${channel}`, query);
    };
    return this.watchBooks('orderbook', symbols, limit, subscribe, params);
  }

  /** With the parameters `depth` or `frequency` it ends only books that have these. */
  override async unWatchOrderBookForSymbols(symbols: string[], params: Dict = {}): Promise<unknown> {
    await this.loadMarkets();
    // Both are taken out of the parameters because they select held topics and are not meant for
    // the message.
    const { depth, frequency, ...query } = params;
    // A setting that is not given is compared with the topic's own value and so fits each topic.
    // With { depth: 50 } a book of levels "50" is ended at any frequency, and one of levels "100"
    // goes on.
    const isMeant = (topic: HeldTopic) =>
      topic.levels === String(depth ?? topic.levels) && topic.frequency === (frequency ?? topic.frequency);
    return this.unWatchPublic(this.marketFeedsOf('orderbook', symbols), query, isMeant);
  }

  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchOrdersForSymbols(symbol ? [symbol] : [], since, limit, params);
  }

  override async watchOrdersForSymbols(symbols?: Strings, since?: Int, limit?: Int, params: Dict = {}) {
    // The symbols never reach the exchange, as the login covers the whole account; they only shape
    // the feeds.
    return this.watchRecords<Order>('orders', symbols, since, limit, (feeds) =>
      this.watchPrivate(feeds, params),
    );
  }

  override async watchPositions(symbols?: Strings, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchKeptPositions('positions', symbols, since, limit, (feeds) =>
      this.watchPrivate(feeds, params),
    );
  }

  override async watchBalance(params: Dict = {}) {
    await this.loadMarkets();
    return this.watchKeptBalance('balance', (feeds) => this.watchPrivate(feeds, params), {
      url: this.urls.api.ws,
      // Account updates list single currencies, so this request is the source of a full balance,
      // and it asks for that of the swap account.
      load: () => this.fetchBalance({ type: 'swap' }),
    });
  }

  watchPublic<Own extends Feed>(feeds: Own[], nameOf: (feed: Own) => string, params: Dict) {
    // The other fields of a feed stay on its topic, so handlers and unwatch methods can read them
    // from there.
    const topics = feeds.map((feed) => ({ ...feed, name: nameOf(feed) }));
    return this.subscribeTopics(this.urls.api.ws, topics, (added, id) =>
      this.messageOf('SUBSCRIBE', namesOf(added), id, params),
    );
  }

  private unWatchPublic(feeds: Feed[], params: Dict, where?: (topic: HeldTopic) => boolean) {
    const build = (topics: Topic[], id: RequestId) =>
      this.messageOf('UNSUBSCRIBE', namesOf(topics), id, params);
    // Without `where` the held topics are chosen by the feeds alone.
    return this.unsubscribeTopics(feeds, build, { where });
  }

  watchPrivate(feeds: Feed[], params: Dict) {
    this.checkRequiredCredentials();
    // All private feeds share one name, so orders, positions and balance rest on the same login,
    // and the builder below has no need of the topics.
    const topics = feeds.map((feed) => ({ ...feed, name: LOGIN }));
    return this.subscribeTopics(this.urls.api.ws, topics, (_, id) => {
      // Taken when the message is built, not when the watch method is called. The same text must
      // go into the signature and the message, or the two would not match.
      const timestamp = String(this.milliseconds());
      // HMAC with SHA-256 over key and time without a separator: key "abc" and time "1000" sign
      // "abc1000".
      const sign = this.hmac(this.apiKey + timestamp, this.secret!, this.sha256);
      return this.messageOf('LOGIN', { apiKey: this.apiKey, timestamp, sign }, id, params);
    });
  }

  private messageOf(method: string, terms: string[] | Dict, id: RequestId, params: Dict): Dict {
    // The caller's parameters may replace the method and the terms, but the id comes last, because
    // the answer is matched by it.
    return this.deepExtend({ method, params: terms }, params, { id });
  }

  override ping() {
    return { id: this.nextRequestId(), method: 'ping' };
  }

  override handleMessage(client: StreamClient, message: Dict) {
    // A missing code counts as "0", so events, which need not have one, pass. Errors are sorted
    // out first, as they may carry an id just like good answers.
    if (this.safeString(message, 'code', '0') !== '0') return this.handleErrorMessage(client, message);
    // A `result` of null is still an answer; only a frame without the field goes on to the event
    // table.
    if (message.result !== undefined) return this.handleSubscriptionStatus(client, message);
    const handler = handlers[message.e as keyof typeof handlers];
    if (handler) this[handler](client, message);
  }

  /** An error that answers no known message concerns everybody. */
  handleErrorMessage(client: StreamClient, message: Dict) {
    const text = this.safeString(message, 'msg');
    const code = this.safeString(message, 'code');
    // What the text tells goes before the code.
    const isTold = this.findBroadlyMatchedKey(this.exceptions.broad, text) !== undefined;
    // If the text has a broad match, the code is withheld so that it cannot decide the error
    // class; otherwise both are tried as exact keys.
    const keys = { exact: isTold ? text : [text, code], broad: text };
    const error = this.matchedError(`${this.id} ${this.json(message)}`, keys);
    const isAnswer = this.failRequest(client, message.id, error);
    // PermissionDenied is kept apart, since a refused action does not mean that the login itself
    // is bad.
    const endsLogin = error instanceof AuthenticationError && !(error instanceof PermissionDenied);
    // The shared topic fails too, so that those who wait for any private feed learn of it. This
    // does not count as an answer: without a known id the error is thrown as well.
    if (endsLogin) this.failRequest(client, LOGIN, error);
    if (!isAnswer) throw error;
  }

  handleSubscriptionStatus(client: StreamClient, message: Dict) {
    this.answerRequest(client, message.id);
  }

  handleTicker(client: StreamClient, message: Dict) {
    this.keepLatest(client, 'ticker', [this.parseTicker(message)]);
  }

  handleOHLCV(client: StreamClient, message: Dict) {
    const market = this.safeMarket(this.safeString(message, 's'));
    // Translates the exchange's name back to ours; a name that is not in the options is used as it
    // came.
    const timeframe = this.findTimeframe(message.i, this.options.timeframes) ?? message.i;
    this.keepCandles(client, 'ohlcv', market.symbol, timeframe, [this.parseWsOHLCV(message, market)]);
  }

  /** Every event is the whole book. */
  handleOrderBook(client: StreamClient, message: Dict) {
    // As each event replaces the stored book, no sequence number is read and a lost event needs no
    // repair.
    const book = { bids: message.b, asks: message.a, timestamp: this.safeInteger(message, 'E') };
    this.replaceBook(client, 'orderbook', this.safeSymbol(this.safeString(message, 's')), book);
  }

  handleOrder(client: StreamClient, message: Dict) {
    if (!this.isDictionary(message.o)) return;
    const lastUpdateTimestamp = this.safeInteger(message, 'T');
    // The time stands beside the order in the frame, not in it, so it is added after parsing and
    // replaces any value the parser gave.
    this.keepRecords(client, 'orders', [{ ...this.parseWsOrder(message.o), lastUpdateTimestamp }]);
  }

  override parseWsOrder(raw: Dict, market?: Market): Order {
    const own = this.safeMarket(this.safeString(raw, 's'), market);
    // The cost is kept without its sign, so "-0.05" becomes "0.05", and it is counted in the quote
    // currency. Without a fee the field stays unset. Note below that `v` is the full amount, while
    // `qty` is only what remains.
    const fee = this.safeText(raw, 'fee');
    return this.safeOrder(
      {
        id: this.safeString(raw, 'o'),
        clientOrderId: this.safeString(raw, 'cid'),
        status: this.parseOrderStatus(this.safeString(raw, 'st')),
        symbol: own.symbol,
        type: this.parseOrderType(this.safeString(raw, 't')),
        reduceOnly: this.safeBool(raw, 'ro'),
        side: this.safeStringLower(raw, 'S'),
        price: this.safeString(raw, 'p'),
        amount: this.safeString(raw, 'v'),
        filled: this.safeString(raw, 'ev'),
        remaining: this.safeString(raw, 'qty'),
        average: this.safeString(raw, 'ap'),
        fee: fee && { cost: Precise.stringAbs(fee), currency: own.quote },
        info: raw,
      },
      own,
    );
  }

  handleAccountUpdate(client: StreamClient, message: Dict) {
    // One event may carry balances under `B`, positions under `p`, or both.
    this.handleBalance(client, message);
    this.handlePositions(client, message);
  }

  handleBalance(client: StreamClient, message: Dict) {
    const entries = this.safeRecords(message.a, 'B');
    // An event about positions alone must not store an empty balance.
    if (entries.length === 0) return;
    const balance = { info: message, timestamp: this.safeInteger(message, 'T') };
    for (const raw of entries) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'a')), {
        total: this.safeString(raw, 'wb'),
        used: this.safeString(raw, 'tfm'),
      });
    }
    this.keepBalance(client, 'balance', balance);
  }

  handlePositions(client: StreamClient, message: Dict) {
    const timestamp = this.safeInteger(message, 'T');
    // All positions of an event share its time. It is spread last, over whatever the parser set.
    const time = { timestamp, datetime: this.iso8601(timestamp) };
    const positions = this.safeRecords(message.a, 'p').map((raw) => ({
      ...this.parseWsPosition(raw),
      ...time,
    }));
    this.keepPositions(client, 'positions', positions);
  }

  parseWsPosition(raw: Dict, market?: Market): Position {
    // Any `pt` other than "ONEWAY" counts as hedged, also a missing one.
    return this.safePosition({
      info: raw,
      id: this.safeString(raw, 'id'),
      symbol: this.safeSymbol(this.safeString(raw, 's'), market),
      side: this.parseWsPositionSide(this.safeString(raw, 'S')),
      hedged: raw.pt !== 'ONEWAY',
      contracts: this.safeNumber(raw, 'v'),
      contractSize: this.safeNumber(raw, 'uq'),
      entryPrice: this.safeNumber(raw, 'ap'),
      realizedPnl: this.safeNumber(raw, 'rp'),
      initialMargin: this.safeNumber(raw, 'pm'),
      leverage: this.safeInteger(raw, 'l'),
      liquidationPrice: this.safeNumber(raw, 'lq'),
      marginMode: this.safeStringLower(raw, 'mt'),
    });
  }

  parseWsPositionSide(side: Str): Str {
    return this.translate(positionSides, side);
  }
}

/**
 * Keeps order and duplicates. As a `const` below the class it can be used inside methods, which
 * run later, but not in anything evaluated while the class is being defined.
 */
const namesOf = (topics: Topic[]) => topics.map(({ name }) => name);
