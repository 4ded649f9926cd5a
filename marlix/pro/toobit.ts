/*
 * Streams Toobit's quotes and account events into the unified records. Public watchers subscribe
 * by topic on the quotes connection; private ones first obtain a listen key, which is part of the
 * address of the account connection, and then wait for events that come unasked. handleMessage
 * sorts the frames of both connections, errors first, and picks a handler by the name of the topic
 * or event. Watchers and handlers meet through stream names such as `balance/spot` or
 * `orderbook/depth`, which must be the same on both sides. Balances and positions may also start
 * from a snapshot loaded over REST.
 */
import { supports } from '../base/capabilities.ts';
import { AuthenticationError, ExchangeError, NotSupported, OperationFailed } from '../base/errors.ts';
import type { Dict, Int, Market, Order, Position, Str, Strings, Ticker, Trade } from '../base/records.ts';
import type { Deferred } from '../base/ws/deferred.ts';
import type { Feed, MarketFeed } from '../base/ws/feeds.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import type { HeldTopic } from '../base/ws/topicTable.ts';
import { toobit as toobitRest } from '../exchanges/toobit/index.ts';
import { TRIGGERED } from '../exchanges/toobit/orders.ts';
import { reduceOnlyOf, sideOf, timeframes } from '../protocols/toobit/records.ts';
import { loadBalance } from '../protocols/streams/letteredEvents.ts';
import {
  balanceEntries,
  bookTerms,
  orderEventTerms,
  positionEventTerms,
  subscribeQuotes,
  tradeEventTerms,
} from '../protocols/toobit/streams.ts';

const QUOTE_PATH = '/quote/ws/v1';
/**
 * The listen key follows the last slash. onConnected looks for this path to recognise the account
 * connection, so the address of the quotes must not contain it.
 */
const ACCOUNT_PATH = '/api/v1/ws/';

/**
 * Each name is at once a topic to subscribe to, a key of the handlers and the end of a stream
 * name.
 */
const bookChannels = ['depth', 'diffDepth'];

/** By the topic of a quote, or the name of an account's event. */
const handlers = {
  trade: 'handleTrades',
  kline: 'handleOHLCV',
  realtimes: 'handleTickers',
  depth: 'handleOrderBookPartialSnapshot',
  diffDepth: 'handleOrderBook',
  outboundAccountInfo: 'handleBalance',
  outboundContractAccountInfo: 'handleBalance',
  executionReport: 'handleOrder',
  contractExecutionReport: 'handleOrder',
  ticketInfo: 'handleMyTrade',
  outboundContractPositionInfo: 'handlePositions',
} as const;

/** Toobit has one connection for quotes, and one with a listen key for the spot and the contract account. */
export class toobit extends toobitRest {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: supports(`
        ws watchBalance watchMyTrades watchOHLCV watchOHLCVForSymbols watchOrderBook watchOrderBookForSymbols
        watchOrders watchPositions watchTicker watchTickers watchTrades watchTradesForSymbols`),
      urls: { api: { ws: { common: 'wss://stream.toobit.com' } } },
      // Five messages a second may go out, pings included.
      streaming: { keepAlive: 60_000, window: { maxWeight: 4, windowSize: 1200 } },
      options: {
        ws: { timeframes, watchOrderBookForSymbols: { channel: 'depth' }, listenKeyRefreshRate: 1_200_000 },
      },
      exceptions: { ws: { exact: {} } },
    });
  }

  override async watchTickers(symbols?: Strings, params: Dict = {}) {
    return this.watchLatestForSymbols('ticker', symbols, (feeds) =>
      this.watchPublic(feeds, 'realtimes', params),
    );
  }

  override async watchTradesForSymbols(symbols: string[], since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords('trades', symbols, since, limit, (feeds) =>
      this.watchPublic(feeds, 'trade', params),
    );
  }

  override async watchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    return super.watchOHLCV(symbol, timeframe, since, limit, { ...params, callerMethodName: 'watchOHLCV' });
  }

  /** All pairs must have the same timeframe. */
  override async watchOHLCVForSymbols(pairs: string[][], since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchCandlesForSymbols('ohlcv', pairs, since, limit, (feeds) => {
      // The set holds the distinct intervals, so a second element exists only if the feeds differ.
      // Pairs that all have "1m" leave `other` undefined; adding one with "5m" fills it, and the
      // call is refused, because the topic below has room for one interval.
      const [interval, other] = new Set(
        feeds.map(({ timeframe }) => this.translate(this.options.ws.timeframes, timeframe)),
      );
      if (other !== undefined) {
        throw new NotSupported(
          `${this.id} watchOHLCVForSymbols() only supports a single timeframe for all symbols`,
        );
      }
      return this.watchPublic(feeds, `kline_${interval}`, params);
    });
  }

  /**
   * The parameter `channel` chooses whole books ("depth") or changes ("diffDepth"). The caller gets at most as many
   * levels as `orderBookLimit` of the option `ws` says.
   */
  override async watchOrderBookForSymbols(symbols: string[], limit?: Int, params: Dict = {}) {
    // The option supplies the channel when the caller names none. `rest` no longer holds
    // `channel`, so it is not sent as a parameter.
    const { watchOrderBookForSymbols: usual, orderBookLimit = 1000 } = this.options.ws;
    const [channel, rest] = this.handleOptionAndParams(
      params,
      'watchOrderBookForSymbols',
      'channel',
      usual.channel,
    );
    if (!bookChannels.includes(channel)) {
      throw new NotSupported(
        `${this.id} watchOrderBookForSymbols() channel must be one of ${bookChannels.join(', ')}`,
      );
    }
    const subscribe = (feeds: MarketFeed[]) => this.watchPublic(feeds, channel, rest);
    // A missing or zero `limit` becomes infinite, so the cap alone counts. With the cap at 1000, a
    // limit of 5 gives 5 levels, while 5000 or none gives 1000.
    const levels = Math.min(limit || Infinity, orderBookLimit);
    // The channel is part of the stream name, so the two kinds of book for one symbol do not
    // overwrite each other.
    return this.watchBooks(`orderbook/${channel}`, symbols, levels, subscribe, rest);
  }

  /** Every `type` but "spot" means the contract account. */
  override async watchBalance(params: Dict = {}) {
    await this.loadMarkets();
    const [type, rest] = this.handleMarketTypeAndParams('watchBalance', undefined, params);
    // The two accounts share a connection but are kept as separate streams, whose names
    // handleBalance builds again from the event.
    const isSpot = type === 'spot';
    // The address is fetched once and used for both the stream and its snapshot, so both refer to
    // the same connection even if the key changes meanwhile.
    const url = await this.getUserStreamUrl();
    return this.watchKeptBalance(
      isSpot ? 'balance/spot' : 'balance/contract',
      (feeds) => this.watchPrivate(feeds, rest),
      { url, load: () => loadBalance(this, url, { type: isSpot ? 'spot' : 'swap' }), isAwaited: false },
    );
  }

  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords<Order>('orders', symbol, since, limit, (feeds) =>
      this.watchPrivate(feeds, params),
    );
  }

  override async watchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords<Trade>('myTrades', symbol, since, limit, (feeds) =>
      this.watchPrivate(feeds, params),
    );
  }

  override async watchPositions(symbols?: Strings, since?: Int, limit?: Int, _params: Dict = {}) {
    await this.loadMarkets();
    // As in watchBalance, the stream and the snapshot must use one and the same address.
    const url = await this.getUserStreamUrl();
    return this.watchKeptPositions(
      'positions/contract',
      symbols,
      since,
      limit,
      (feeds) => this.watchPrivate(feeds),
      {
        url,
        // Called for a snapshot, which is off by default: the option `fetchPositionsSnapshot` has
        // to turn it on.
        load: () => this.loadPositionsSnapshot(url),
        isWanted: this.handleOption('watchPositions', 'fetchPositionsSnapshot', false),
      },
    );
  }

  /** Asked for once the connection stands, so that no change falls between the two. */
  private async loadPositionsSnapshot(url: string): Promise<Position[]> {
    // Uses the client of the address that the watcher waits on; connecting another would not guard
    // against a missed change.
    await this.client(url).connect();
    return this.fetchPositions(undefined, { type: 'contract' });
  }

  /**
   * All quotes share this one address, whatever their topic, so they also share the connection.
   */
  private watchPublic(feeds: MarketFeed[], topic: string, params: Dict): Deferred {
    return subscribeQuotes(this, this.urls.api.ws.common + QUOTE_PATH, feeds, topic, params);
  }

  /** The account's events need no subscription: the message is only what the caller has given. */
  private async watchPrivate(feeds: Feed[], message?: Dict) {
    // The hash of the feed serves as the name of the topic, since the exchange has none for these
    // events. watchPositions gives no message, and then no builder is passed on.
    const topics = feeds.map((feed) => ({ ...feed, name: feed.hash }));
    return this.subscribeTopics(await this.getUserStreamUrl(), topics, message && (() => message));
  }

  /**
   * The address depends on the current listen key. Ask for it anew with each watch instead of
   * storing it, or a replaced key stays in use.
   */
  async getUserStreamUrl(): Promise<string> {
    return this.urls.api.ws.common + ACCOUNT_PATH + (await this.authenticate());
  }

  /** The listen key. */
  async authenticate(params: Dict = {}): Promise<string> {
    this.checkRequiredCredentials();
    // An OperationFailed passes through as it is, so callers can tell a request that failed to go
    // through from one that was refused. Other errors become an AuthenticationError that keeps the
    // first one as its cause.
    const refuse = (cause: unknown) => {
      if (cause instanceof OperationFailed) throw cause;
      throw new AuthenticationError(`${this.id} ${this.exceptionMessage(cause, false)}`, { cause });
    };
    // Both callbacks end in fetchListenKey, but only `obtain` translates its errors through
    // `refuse`. The refresh rate set in describe is 1,200,000 ms, which is 20 minutes.
    return this.streamKey('listenKey', {
      obtain: () => this.fetchListenKey(params).catch(refuse),
      renew: (key) => this.keepAliveListenKey(key, params),
      renewEveryMs: this.safeInteger(this.options.ws, 'listenKeyRefreshRate'),
    });
  }

  /** Asking for a key again keeps it alive. If the answer is another, later calls must not use the old one. */
  async keepAliveListenKey(listenKey: string, params: Dict = {}): Promise<void> {
    const renewed = await this.fetchListenKey(params);
    // Has to come before the comparison: a missing key also differs from the old one, and would
    // then drop it without an error.
    if (!renewed) throw new AuthenticationError(`${this.id} got no key for its private stream`);
    if (renewed !== listenKey) this.dropStreamKey('listenKey');
  }

  private async fetchListenKey(params: Dict): Promise<Str> {
    return this.safeString(await this.privatePostApiV1UserDataStream(params), 'listenKey');
  }

  /** What an earlier connection has told of the balances is out of date. */
  override onConnected(client: StreamClient) {
    // Quotes reconnect on their own, and that must not wipe the balances, hence the check of the
    // address. The reset covers both accounts, as they share the connection.
    if (client.url.includes(ACCOUNT_PATH)) this.balance = {};
  }

  override ping() {
    return { ping: this.milliseconds() };
  }

  /**
   * A frame may be one message or a list of them; wrapping and flattening gives a list in both
   * cases. Errors are handled before that, on the frame as it came.
   */
  override handleMessage(client: StreamClient, frame: Dict | Dict[]) {
    if (this.handleErrorMessage(client, frame)) return;
    for (const message of this.recordsOf([frame].flat())) {
      // Quotes carry their name in `topic`, account events in `e`. A message with a name that is
      // not in the table, or with none, is passed over.
      const handler = handlers[(message.topic ?? message.e) as keyof typeof handlers];
      if (handler) this[handler](client, message);
    }
  }

  /** Tells whether the frame is an error. It names no subscription, so it fails everybody who waits. */
  handleErrorMessage(client: StreamClient, message: Dict): boolean {
    // The presence of a code makes the frame an error, whatever its value. Frames without one go
    // on to the handlers.
    const code = this.safeString(message, 'code');
    if (code === undefined) return false;
    const text = `${this.id} code: ${code} message: ${this.safeString(message, 'desc', '')}`;
    return this.failRequest(
      client,
      undefined,
      this.matchedError(text, { exact: code }, ExchangeError, this.exceptions.ws),
    );
  }

  handleTickers(client: StreamClient, message: Dict) {
    const tickers = this.safeRecords(message, 'data').map((raw) => this.parseWsTicker(raw));
    this.keepLatest(client, 'ticker', tickers);
  }

  parseWsTicker(raw: Dict, market?: Market): Ticker {
    return this.parseTicker(raw, market);
  }

  handleTrades(client: StreamClient, message: Dict) {
    // The frame names the market once for all its trades, so it is looked up here and handed to
    // the parser.
    const market = this.safeMarket(this.safeString(message, 'symbol'));
    const trades = this.safeRecords(message, 'data').map((raw) => this.parseWsTrade(raw, market));
    this.keepRecords(client, 'trades', trades);
  }

  override parseWsTrade(raw: Dict, market?: Market): Trade {
    return this.parseTrade(raw, market);
  }

  handleOHLCV(client: StreamClient, message: Dict) {
    const symbol = this.safeSymbol(this.safeString(message, 'symbol'));
    const interval = this.safeString(message.params, 'klineType');
    // Candles must be kept under the unified timeframe, as that is what the watcher waits on. An
    // interval missing from the table is kept under its own name.
    const timeframe = this.findTimeframe(interval, this.options.ws.timeframes) ?? interval;
    this.keepCandles(
      client,
      'ohlcv',
      symbol,
      timeframe,
      this.parseWsOHLCVs(this.safeRecords(message, 'data')),
    );
  }

  protected override candleCacheSize(): number {
    // The option `OHLCVLimit` under `ws` goes before the inherited size.
    return this.safeInteger(this.options.ws, 'OHLCVLimit') ?? super.candleCacheSize();
  }

  handleOrderBookPartialSnapshot(client: StreamClient, message: Dict) {
    this.setOrderBookSnapshot(client, message, 'depth');
  }

  /**
   * Serves both channels: `channel` decides which stream gets the book, so a whole book that
   * arrives on diffDepth does not land in the stream for depth.
   */
  setOrderBookSnapshot(client: StreamClient, message: Dict, channel: string) {
    for (const raw of this.safeRecords(message, 'data')) {
      // The symbol of the record goes before that of the frame, which fills in when the record has
      // none.
      const symbol = this.safeSymbol(this.safeString(raw, 's') ?? this.safeString(message, 'symbol'));
      this.replaceBook(client, `orderbook/${channel}`, symbol, bookTerms(this, raw));
    }
  }

  /** "f" marks a whole book. Changes have no sequence numbers. */
  handleOrderBook(client: StreamClient, message: Dict) {
    // Only the value true counts. A frame with `f` false or missing is applied as changes to the
    // book that is held.
    if (message.f === true) return this.setOrderBookSnapshot(client, message, 'diffDepth');
    const symbol = this.safeSymbol(this.safeString(message, 'symbol'));
    // With no sequence numbers to sort by, the records are applied in the order they have in the
    // frame.
    for (const raw of this.safeRecords(message, 'data')) {
      this.updateBook(client, 'orderbook/diffDepth', symbol, bookTerms(this, raw));
    }
  }

  /** Nothing is ever unsubscribed, so only a new connection is sure to begin the changes with a whole book. */
  override onBookDropped(client: StreamClient, topic: HeldTopic, error: Error) {
    // A book of the channel depth needs no new connection, as its next frame brings it whole
    // again.
    if (topic.stream === 'orderbook/diffDepth') client.onError(error);
  }

  handleBalance(client: StreamClient, event: Dict) {
    // The contract event is the one that is tested for; outboundAccountInfo, the other event sent
    // here, means spot.
    const account = event.e === 'outboundContractAccountInfo' ? 'contract' : 'spot';
    // `info` stands after the spread so that the raw list `B` replaces whatever balanceEntries has
    // put there.
    this.keepBalance(client, `balance/${account}`, {
      ...balanceEntries(this, event, { withInfo: true }),
      info: this.safeList(event, 'B'),
      timestamp: this.safeInteger(event, 'E'),
    });
  }

  handleOrder(client: StreamClient, event: Dict) {
    this.keepRecords(client, 'orders', [this.parseWsOrder(event)]);
  }

  override parseWsOrder(raw: Dict, market?: Market): Order {
    const own = this.safeMarket(this.safeString(raw, 's'), market);
    const fee = this.safeText(raw, 'n');
    // `pt` is asked before `o`: a `pt` of "MARKET" makes a market order whatever `o` says.
    // Otherwise an `o` of "STOP" becomes "limit", and other types stay as they are in lower case.
    const type = this.safeStringLower(raw, 'o');
    const timeInForce = this.safeStringUpper(raw, 'f');
    // The shared terms come first so that the fields below can replace them. `postOnly` is true
    // for "LIMIT_MAKER" in either `o` or `f`, and otherwise undefined rather than false, as the
    // event does not rule it out.
    const order = {
      ...orderEventTerms(this, raw, own),
      lastUpdateTimestamp: this.safeInteger2(raw, 'U', 'E'),
      status: this.parseOrderStatus(this.safeString(raw, 'X')),
      type: this.safeStringLower(raw, 'pt') === 'market' ? 'market' : type === 'stop' ? 'limit' : type,
      timeInForce,
      postOnly: type === 'limit_maker' || timeInForce === 'LIMIT_MAKER' || undefined,
      side: sideOf(this.safeString(raw, 'S')),
      reduceOnly: reduceOnlyOf(this.safeString(raw, 'S')),
      price: this.safeString(raw, 'p'),
      cost: this.safeString(raw, 'Z'),
      fee: fee && { cost: fee, currency: this.safeCurrencyCode(this.safeText(raw, 'N')) },
    };
    const parsed = this.safeOrder(order, own);
    // Tests the raw state, because the parsed status need not tell a triggered order from others.
    // It runs after safeOrder, on the finished order.
    return raw.X === TRIGGERED ? this.withoutFill(parsed, this.safeString(raw, 'z')) : parsed;
  }

  handleMyTrade(client: StreamClient, event: Dict) {
    this.keepRecords(client, 'myTrades', [this.parseMyTrade(event)]);
  }

  parseMyTrade(raw: Dict, market?: Market): Trade {
    const own = this.safeMarket(this.safeString(raw, 's'), market);
    // The fields after the spread win over the shared terms. A trade counts as maker only if `m`
    // is true; false or missing gives taker.
    const trade = {
      ...tradeEventTerms(this, raw, own),
      id: this.safeString(raw, 'T'),
      side: sideOf(this.safeString(raw, 'S')),
      takerOrMaker: this.safeBool(raw, 'm') ? 'maker' : 'taker',
    };
    return this.safeTrade(trade, own);
  }

  handlePositions(client: StreamClient, event: Dict) {
    // An event tells of one position, so it is kept as a list of one, under the name that
    // watchPositions waits on.
    this.keepPositions(client, 'positions/contract', [this.parseWsPosition(event)]);
  }

  /**
   * The fields below are added to the shared terms or replace them. A zero in `pv` or `m` is left
   * out instead of being reported as a notional or margin of 0, while `mp` and `v` are read as
   * they stand.
   */
  parseWsPosition(raw: Dict, market?: Market): Position {
    return this.safePosition({
      ...positionEventTerms(this, raw, market),
      markPrice: this.safeNumber(raw, 'mp'),
      notional: this.safeNumberOmitZero(raw, 'pv'),
      initialMargin: this.safeNumberOmitZero(raw, 'm'),
      leverage: this.safeNumber(raw, 'v'),
    });
  }
}
