/*
 * Adds live streams to the REST class it extends: market data over one public connection per
 * market type, and balances, positions, orders and fills over an account connection whose address
 * ends in a listen key. A watch method turns symbols into feeds, names a topic for each feed, and
 * hands them to subscribeTopics, then waits on a stream kept by the base class. Incoming frames go
 * through handleMessage, which picks a handler by event name; the handler parses the payload and
 * stores it under the same stream name that the watch method waits on. Those stream names, and the
 * connection's address that tells spot from swap, must agree on both paths.
 */
import { supports } from '../base/capabilities.ts';
import { ArgumentsRequired } from '../base/errors.ts';
import type {
  Dict,
  Int,
  Market,
  MarketType,
  OHLCV,
  Order,
  Position,
  Str,
  Strings,
  Ticker,
  Trade,
} from '../base/records.ts';
import type { Feed, MarketFeed, MarketKind } from '../base/ws/feeds.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import type { RequestId } from '../base/ws/topicTable.ts';
import { aster as asterRest } from '../exchanges/aster/index.ts';
import {
  balanceStream,
  connectAccount,
  endExpiredKey,
  loadBalance,
  loadOpenPositions,
  orderWithFees,
  parseBalanceEvent,
  parseCandleEvent,
  parseMarkPriceEvent,
  parseOrderEvent,
  parsePositionEntry,
  parseTradeEvent,
  periodOfTicker,
  positionsOfEvent,
} from '../protocols/streams/letteredEvents.ts';

/**
 * Gives the handler's method name for an event's name. The const assertion keeps the names
 * literal, so the call through this[handler] is type-checked. Several events may share a handler,
 * which then tells them apart by the payload, as handleTicker does with "e".
 */
const handlers = new Map([
  ['24hrTicker', 'handleTicker'],
  ['markPriceUpdate', 'handleTicker'],
  ['bookTicker', 'handleBidAsk'],
  ['aggTrade', 'handleTrade'],
  ['depthUpdate', 'handleOrderBook'],
  ['kline', 'handleOHLCV'],
  ['outboundAccountPosition', 'handleBalance'],
  ['ACCOUNT_UPDATE', 'handleBalanceAndPosition'],
  ['executionReport', 'handleOrderUpdate'],
  ['ORDER_TRADE_UPDATE', 'handleOrderUpdate'],
] as const);

/**
 * A limit must equal one of these exactly to be used. A limit of 7 is not rounded to 10 but falls
 * back to the usual 20.
 */
const depths = [5, 10, 20];
const USUAL_DEPTH = 20;
/** Half of a listen key's life. */
const KEY_RENEWAL_MS = 1_800_000;

/** Aster's spot and futures each have one connection for market data, and one with a listen key for the account. */
export class aster extends asterRest {
  /**
   * The stream addresses are keyed by market type because watchPublic and authenticate look them
   * up that way. typeOn compares a connection's address with these same entries to learn its type,
   * so both uses depend on them.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: supports(`
        ws unWatchBidsAsks unWatchMarkPrice unWatchMarkPrices unWatchOHLCV unWatchOHLCVForSymbols
        unWatchOrderBook unWatchOrderBookForSymbols unWatchTicker unWatchTickers unWatchTrades
        unWatchTradesForSymbols watchBalance watchBidsAsks watchMarkPrice watchMarkPrices watchMyTrades
        watchOHLCV watchOHLCVForSymbols watchOrderBook watchOrderBookForSymbols watchOrders watchPositions
        watchTicker watchTickers watchTrades watchTradesForSymbols`),
      urls: {
        api: {
          ws: {
            public: { spot: 'wss://sstream.asterdex.com/stream', swap: 'wss://fstream.asterdex.com/stream' },
            private: { spot: 'wss://sstream.asterdex.com/ws', swap: 'wss://fstream.asterdex.com/ws' },
          },
        },
      },
      options: {
        listenKeyRefreshRate: { spot: KEY_RENEWAL_MS, swap: KEY_RENEWAL_MS },
        watchBalance: { fetchBalanceSnapshot: false, awaitBalanceSnapshot: true },
        watchPositions: { fetchPositionsSnapshot: true, awaitPositionsSnapshot: true },
        /** The total of a futures balance: "wb" is the wallet, "cw" its part in cross margin. */
        wallet: 'wb',
      },
    });
  }

  /**
   * The stream name "ticker" must match the one that handleTicker stores under, or the waiting
   * call would never be woken.
   */
  override async watchTickers(symbols?: Strings, params: Dict = {}) {
    const wanted = await this.requiredSymbols('watchTickers', symbols, params);
    return this.watchLatestForSymbols('ticker', wanted, (feeds) =>
      this.watchPublic(feeds, () => 'ticker', params),
    );
  }

  /**
   * Only the feeds are named here. The topics handed to the message builder carry their channel
   * names already, so an unwatch method need not rebuild them.
   */
  override async unWatchTickers(symbols?: Strings, params: Dict = {}) {
    return this.unWatchSymbols('unWatchTickers', 'ticker', symbols, params);
  }

  /** They come every second, or every three with `params.use1sFreq` false. */
  override async watchMarkPrices(symbols?: Strings, params: Dict = {}) {
    const wanted = await this.requiredSymbols('watchMarkPrices', symbols, params);
    // The choice changes only the topic's name. Both speeds feed the one stream "markPrice", so
    // handleTicker and unWatchMarkPrices need not know which was chosen.
    const channel = this.safeBool(params, 'use1sFreq', true) ? 'markPrice@1s' : 'markPrice';
    return this.watchLatestForSymbols('markPrice', wanted, (feeds) =>
      this.watchPublic(feeds, () => channel, params),
    );
  }

  override async unWatchMarkPrices(symbols?: Strings, params: Dict = {}) {
    return this.unWatchSymbols('unWatchMarkPrices', 'markPrice', symbols, params);
  }

  override async watchBidsAsks(symbols?: Strings, params: Dict = {}) {
    // No params are passed, so an error about missing symbols names this method even when params
    // hold a callerMethodName.
    const wanted = await this.requiredSymbols('watchBidsAsks', symbols);
    return this.watchLatestForSymbols('bidsasks', wanted, (feeds) =>
      this.watchPublic(feeds, () => 'bookTicker', params),
    );
  }

  override async unWatchBidsAsks(symbols?: Strings, params: Dict = {}) {
    // Without the caller's name, requiredSymbols reports missing symbols under the name of this
    // method.
    return this.unWatchSymbols('unWatchBidsAsks', 'bidsasks', symbols, this.omit(params, 'callerMethodName'));
  }

  override async watchTradesForSymbols(symbols: string[], since?: Int, limit?: Int, params: Dict = {}) {
    const wanted = await this.requiredSymbols('watchTradesForSymbols', symbols, params);
    // Trades are kept as a list of records that since and limit narrow, unlike tickers, where only
    // the latest counts.
    return this.watchRecords('trades', wanted, since, limit, (feeds) =>
      this.watchPublic(feeds, () => 'aggTrade', params),
    );
  }

  override async unWatchTradesForSymbols(symbols: string[], params: Dict = {}) {
    return this.unWatchSymbols('unWatchTradesForSymbols', 'trades', symbols, params);
  }

  /** A book has 5, 10 or, with any other limit, 20 levels; while it runs it keeps the depth that it began with. */
  override async watchOrderBookForSymbols(symbols: string[], limit?: Int, params: Dict = {}) {
    const wanted = await this.requiredSymbols('watchOrderBookForSymbols', symbols, params);
    // A limit of 10 subscribes to "depth10", while 50 or no limit at all gives "depth20". The
    // limit itself still goes on to watchBooks.
    const depth = depths.find((offered) => offered === limit) ?? USUAL_DEPTH;
    const subscribe = (feeds: MarketFeed[]) => {
      // The mark "always" tells the base class that a frame replaces the book instead of changing
      // it, which matches the use of replaceBook in handleOrderBook. The feeds are copied, so
      // those of the caller stay unmarked.
      const whole = feeds.map((feed) => ({ ...feed, snapshot: 'always' as const }));
      return this.watchPublic(whole, () => `depth${depth}`, params);
    };
    return this.watchBooks('orderbook', wanted, limit, subscribe, params);
  }

  /**
   * The limit is dropped from params because streamMessage spreads what is left there into the
   * message.
   */
  override async unWatchOrderBookForSymbols(symbols: string[], params: Dict = {}) {
    return this.unWatchSymbols(
      'unWatchOrderBookForSymbols',
      'orderbook',
      symbols,
      this.omit(params, 'limit'),
    );
  }

  override async watchOHLCVForSymbols(pairs: string[][], since?: Int, limit?: Int, params: Dict = {}) {
    // The result is unused: the call is made to load the markets and to throw for an empty list or
    // mixed market types. The pairs go on as they came, since they also hold the timeframes.
    await this.requiredSymbols('watchOHLCVForSymbols', symbolsOfPairs(pairs), params);
    // The timeframe belongs to the feed and not to the call, so one call can mix pairs such as 1m
    // of one market and 5m of another. It is translated into the exchange's own spelling for the
    // topic's name.
    return this.watchCandlesForSymbols('ohlcv', pairs, since, limit, (feeds) =>
      this.watchPublic(
        feeds,
        ({ timeframe }) => `kline_${this.translate(this.timeframes, timeframe)}`,
        params,
      ),
    );
  }

  override async unWatchOHLCVForSymbols(pairs: string[][], params: Dict = {}) {
    // This must be awaited before candleFeedsOf runs, since it also loads the markets that the
    // pairs refer to.
    await this.requiredSymbols('unWatchOHLCVForSymbols', symbolsOfPairs(pairs), params);
    return this.unWatchPublic(this.candleFeedsOf('ohlcv', pairs), params);
  }

  /** The markets of one call share a connection, so they must be of one type. */
  private async requiredSymbols(methodName: string, symbols: Strings, params: Dict = {}): Promise<string[]> {
    // Symbols can be resolved only once the markets are loaded, so callers rely on this method for
    // that and do not load them again.
    await this.loadMarkets();
    if (symbols?.length) return this.marketSymbols(symbols, undefined, false, true, true);
    // A method that delegates here can put its own name in params.callerMethodName, and the error
    // then names the method that the user called.
    const caller = this.safeString(params, 'callerMethodName', methodName);
    throw new ArgumentsRequired(`${this.id} ${caller}() requires a non-empty array of symbols`);
  }

  /**
   * The generic type keeps the extra fields of a feed, so that channelOf can read the timeframe of
   * a candle feed.
   */
  private watchPublic<Own extends MarketFeed>(feeds: Own[], channelOf: (feed: Own) => string, params: Dict) {
    // A market with the id "BTCUSDT" and the channel "aggTrade" give the topic "btcusdt@aggTrade".
    // The id must be in lower case here, though events are matched by the id as it comes.
    const topics = feeds.map((feed) => ({
      ...feed,
      name: `${feed.market.id.toLowerCase()}@${channelOf(feed)}`,
    }));
    // The first feed decides the connection for the whole call. This needs at least one feed and a
    // single market type, both of which requiredSymbols has ensured.
    const url = this.urls.api.ws.public[feeds[0]!.market.type];
    return this.subscribeTopics(url, topics, (added, id) =>
      this.streamMessage('SUBSCRIBE', added, params, id),
    );
  }

  /**
   * The symbols are awaited before feedsOf is called, so the markets are loaded by the time the
   * feeds are built.
   */
  private async unWatchSymbols(methodName: string, kind: MarketKind, symbols: Strings, params: Dict) {
    return this.unWatchPublic(
      this.feedsOf(kind, await this.requiredSymbols(methodName, symbols, params)),
      params,
    );
  }

  /** A reply does not tell what it answers, so none is waited for. */
  private unWatchPublic(feeds: Feed[], params: Dict): Promise<unknown> {
    return this.unsubscribeTopics(
      feeds,
      (topics, id) => this.streamMessage('UNSUBSCRIBE', topics, params, id),
      { isConfirmed: false },
    );
  }

  /**
   * Extra params come after the method and the topics, so a caller may override those two, but the
   * id comes last and stays the one given by the base class. The caller's name is for errors only
   * and is not sent.
   */
  private streamMessage(method: string, topics: { name: string }[], params: Dict, id: RequestId): Dict {
    return { method, params: topics.map(({ name }) => name), ...this.omit(params, 'callerMethodName'), id };
  }

  /** Holds only the currencies that have changed, unless the option `watchBalance.fetchBalanceSnapshot` is on. */
  override async watchBalance(params: Dict = {}) {
    await this.loadMarkets();
    // Splits the account type from the remaining params; the rest is sent with the request for a
    // listen key.
    const [type, query] = this.handleKnownType('watchBalance', undefined, params);
    const url = await this.authenticate(type, query);
    // The stream's name depends on the account type, so spot and futures balances are kept apart.
    // handleBalance derives the same name from the connection.
    return this.watchKeptBalance(balanceStream(type), (feeds) => this.watchAccount(url, feeds), {
      url,
      load: () => loadBalance(this, url, { type }),
    });
  }

  override async watchPositions(symbols?: Strings, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols, 'swap', true, true);
    // Positions exist only on the futures account, so the type is fixed, and one given in params
    // is taken out before they reach the listen key request.
    const url = await this.authenticate('swap', this.omit(params, 'type'));
    return this.watchKeptPositions(
      'positions',
      wanted,
      since,
      limit,
      (feeds) => this.watchAccount(url, feeds),
      {
        url,
        load: () => loadOpenPositions(this, url),
      },
    );
  }

  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords<Order>('orders', symbol, since, limit, (feeds) =>
      this.watchOwn('watchOrders', feeds, params),
    );
  }

  override async watchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords<Trade>('myTrades', symbol, since, limit, (feeds) =>
      this.watchOwn('watchMyTrades', feeds, params),
    );
  }

  private async watchOwn(methodName: string, feeds: Feed[], params: Dict) {
    // Without a symbol the feed has no market, and the account type is then settled from the
    // params and options alone.
    const { market } = feeds[0]!;
    const [type, query] = this.handleKnownType(methodName, market, params);
    // The other account would never tell of this market.
    if (market) this.marketSymbols([market.symbol], type);
    // The address contains the listen key, so it has to be obtained before the feeds can be
    // attached to a connection.
    return this.watchAccount(await this.authenticate(type, query), feeds);
  }

  /** Nothing is sent: the connection brings all the events of its account. */
  private watchAccount(url: string, feeds: Feed[]) {
    // The feeds share the topic name "account" but keep their own stream and market, so one
    // connection serves orders, fills, balances and positions together. No message builder is
    // passed, which is why nothing goes out.
    const topics = feeds.map((feed) => ({ ...feed, name: 'account' }));
    return this.subscribeTopics(url, topics);
  }

  /** Opens the connection of the account, "spot" or "swap", and gives its address. */
  async authenticate(type = 'spot', params: Dict = {}): Promise<string> {
    // Any type other than "spot" uses the futures service.
    const service = type === 'spot' ? 'sapi' : 'fapi';
    // The key is obtained through streamKey, which is also told how to renew it and how often:
    // 1,800,000 ms is 30 minutes. A renewal on spot must name the key, while the futures request
    // takes none.
    const key = await this.streamKey(type, {
      obtain: async () =>
        this.safeString(await this[`${service}PrivatePostV3ListenKey`](params), 'listenKey'),
      renew: (listenKey) =>
        type === 'spot' ? this.sapiPrivatePutV3ListenKey({ listenKey }) : this.fapiPrivatePutV3ListenKey(),
      renewEveryMs: this.safeInteger(this.options.listenKeyRefreshRate, type, KEY_RENEWAL_MS),
    });
    // A different key makes a different address, and so a different connection. Watch methods
    // therefore use the address returned here and do not build it themselves.
    const url = `${this.urls.api.ws.private[type]}/${key}`;
    connectAccount(this, url, type);
    return url;
  }

  override handleMessage(client: StreamClient, frame: any) {
    // Some frames wrap the payload in "data" and others are the payload itself; from here on both
    // look the same.
    const message: Dict = this.isDictionary(frame.data) ? frame.data : frame;
    // On spot the best prices come without the name of an event.
    const event = message.e ?? (message.A === undefined ? undefined : 'bookTicker');
    // The order matters: listed events first, then the end of the key, and only a frame without
    // any event name is read as a reply. A frame with an unlisted name is ignored, so it cannot
    // fail a subscription.
    const handler = handlers.get(event);
    if (handler) this[handler](client, message);
    else if (event === 'listenKeyExpired') endExpiredKey(this, client);
    else if (event === undefined) this.handleReply(client, message);
  }

  /** A refusal may be about any subscription that has had no frame yet. */
  private handleReply(client: StreamClient, message: Dict) {
    // A refusal is either nested under "error" or is the message itself, so the code and text are
    // read from whichever is present.
    const refusal = this.safeDict(message, 'error', message);
    const code = this.safeText(refusal, 'code');
    // A reply with neither an error nor a code counts as "200" and is a success. An error object
    // is treated as a refusal whatever its code.
    if (!message.error && (code ?? '200') === '200') return;
    const text = this.safeText(refusal, 'msg');
    const error = this.matchedError(`${this.id} ${this.json(message)}`, { exact: [text, code], broad: text });
    // Subscriptions that have already had a frame are left running, because they were evidently
    // accepted.
    this.failSubscriptions(client, client.topics.unanswered(), error);
  }

  handleTicker(client: StreamClient, message: Dict) {
    // The two events arrive here together but are kept under separate names, so a mark price does
    // not wake someone who waits for a ticker.
    const stream = message.e === 'markPriceUpdate' ? 'markPrice' : 'ticker';
    this.keepLatest(client, stream, [this.parseWsTicker(message, this.typeOn(client))]);
  }

  /**
   * The market type is passed in because the payload's id alone may fit both a spot market and a
   * perpetual.
   */
  parseWsTicker(raw: Dict, marketType: MarketType): Ticker {
    const market = this.safeMarket(this.safeString(raw, 's'), undefined, undefined, marketType);
    if (raw.e === 'markPriceUpdate') return parseMarkPriceEvent(this, raw, market);
    const timestamp = this.safeInteger(raw, 'E');
    return this.safeTicker(
      { symbol: market.symbol, timestamp, ...periodOfTicker(this, raw), info: raw },
      market,
    );
  }

  handleBidAsk(client: StreamClient, message: Dict) {
    this.keepLatest(client, 'bidsasks', [this.parseWsBidAsk(message, this.marketOn(client, message))]);
  }

  /**
   * Lower-case "b" and "a" are the prices, upper-case "B" and "A" the amounts. The values stay
   * strings until safeTicker.
   */
  parseWsBidAsk(raw: Dict, market: Market): Ticker {
    const ticker = {
      symbol: market.symbol,
      timestamp: this.safeInteger(raw, 'T'),
      bid: this.safeString(raw, 'b'),
      bidVolume: this.safeString(raw, 'B'),
      ask: this.safeString(raw, 'a'),
      askVolume: this.safeString(raw, 'A'),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  handleTrade(client: StreamClient, message: Dict) {
    this.keepRecords(client, 'trades', [this.parseWsTrade(message, this.marketOn(client, message))]);
  }

  /**
   * Serves both the public trades and the account's own fills, since handleMyTrade passes order
   * events through it as well.
   */
  override parseWsTrade(raw: Dict, market?: Market): Trade {
    return parseTradeEvent(this, raw, this.marketOfEvent(raw, market));
  }

  /** Every frame is the whole book. */
  handleOrderBook(client: StreamClient, message: Dict) {
    // The sides may come under short or long names, so either is accepted.
    const snapshot = {
      bids: message.b ?? message.bids,
      asks: message.a ?? message.asks,
      timestamp: this.safeInteger(message, 'T'),
    };
    this.replaceBook(client, 'orderbook', this.marketOn(client, message).symbol, snapshot);
  }

  handleOHLCV(client: StreamClient, message: Dict) {
    // The candle lies under "k", but the market's id is read from the message around it.
    const { symbol } = this.marketOn(client, message);
    const interval = this.safeString(message.k, 'i');
    // Candles are stored by timeframe, so the exchange's interval is turned back into the
    // timeframe that the watcher asked with. An interval without a match is stored under its own
    // name.
    this.keepCandles(client, 'ohlcv', symbol, this.findTimeframe(interval) ?? interval, [
      this.parseWsOHLCV(message.k),
    ]);
  }

  override parseWsOHLCV(raw: Dict): OHLCV {
    return parseCandleEvent(this, raw);
  }

  handleBalance(client: StreamClient, message: Dict) {
    this.keepBalance(client, balanceStream(this.typeOn(client)), parseBalanceEvent(this, message));
  }

  /**
   * One futures event carries both parts, so the same message is passed to each handler, and each
   * takes what it needs.
   */
  handleBalanceAndPosition(client: StreamClient, message: Dict) {
    this.handleBalance(client, message);
    this.handlePositions(client, message);
  }

  handlePositions(client: StreamClient, message: Dict) {
    // The arrow function keeps "this", so a subclass that overrides parseWsPosition is still
    // respected.
    const positions = positionsOfEvent(this, message, (raw) => this.parseWsPosition(raw));
    this.keepPositions(client, 'positions', positions);
  }

  parseWsPosition(raw: Dict, market?: Market): Position {
    return parsePositionEntry(this, raw, market);
  }

  /** The futures wrap the order; on spot the event is the order, and "o" its type. */
  handleOrderUpdate(client: StreamClient, message: Dict) {
    const raw = this.safeDict(message, 'o', message);
    // The fill is handled first, as the argument is evaluated before the call. It is thus stored
    // under "myTrades" before its order is stored, and is then passed on for the order's fees. A
    // payload without a market id is skipped.
    if (raw.s !== undefined) this.handleOrder(client, raw, this.handleMyTrade(client, raw));
  }

  /** Gives the fill, if the event tells of one. */
  handleMyTrade(client: StreamClient, raw: Dict): Trade | undefined {
    // "x" tells what happened to the order. Only "TRADE" yields a fill; for other values the order
    // is still updated, but without one.
    if (raw.x !== 'TRADE') return undefined;
    const fill = this.parseWsTrade(raw, this.marketOn(client, raw));
    this.keepRecords(client, 'myTrades', [fill]);
    return fill;
  }

  handleOrder(client: StreamClient, raw: Dict, fill?: Trade) {
    const order = this.parseWsOrder(raw, this.marketOn(client, raw));
    this.keepRecords(client, 'orders', [orderWithFees(this, order, fill)]);
  }

  override parseWsOrder(raw: Dict, market?: Market): Order {
    // What a trailing stop waits for is its activation price.
    const isTrailing = [raw.o, raw.ot].includes('TRAILING_STOP_MARKET');
    // Spot may tell 0 for the time of creation.
    const event = { ...raw, O: this.safeIntegerOmitZero(raw, 'O') };
    // Parsing uses the copy whose zero creation time was removed, so 0 is not taken for a real
    // time. The trigger price is overridden only for a trailing stop, whose type may stand in
    // either "o" or "ot".
    const order = parseOrderEvent(this, event, this.marketOfEvent(raw, market), {
      type: this.parseOrderType(this.safeStringUpper(raw, 'o')),
      status: this.parseOrderStatus(this.safeString(raw, 'X')),
      ...(isTrailing && { triggerPrice: this.safeString(raw, 'AP') }),
    });
    // The copy was changed for parsing, so "info" is set back to the payload as it was received.
    return { ...order, info: raw };
  }

  /**
   * The public address is compared whole, but an account address has a slash and the key after it
   * and is compared by its beginning. Anything that is not recognised as swap counts as spot.
   */
  private typeOn({ url }: StreamClient): 'spot' | 'swap' {
    const { ws } = this.urls.api;
    return url === ws.public.swap || url.startsWith(`${ws.private.swap}/`) ? 'swap' : 'spot';
  }

  /** A spot market and a perpetual may have the same id: the connection tells which is meant. */
  private marketOn(client: StreamClient, raw: Dict): Market {
    return this.safeMarket(this.safeString(raw, 's'), undefined, undefined, this.typeOn(client));
  }

  /**
   * Parsers can be called without a connection, so the type comes from the market passed in and
   * otherwise from the default type in the options.
   */
  private marketOfEvent(raw: Dict, market?: Market): Market {
    return this.safeMarket(
      this.safeString(raw, 's'),
      market,
      undefined,
      market?.type ?? this.options.defaultType,
    );
  }
}

/**
 * Takes the first item of each pair: [["BTC/USDT", "1m"], ["ETH/USDT", "5m"]] gives ["BTC/USDT",
 * "ETH/USDT"]. Undefined pairs become an empty list, so the caller gets the error about missing
 * symbols and not a failed property access.
 */
const symbolsOfPairs = (pairs: string[][] = []) => pairs.map(([symbol]) => symbol!);
