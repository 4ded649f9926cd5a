/*
 * Adds live market data, orders and positions to the REST class it extends, over a single address
 * for public and private topics. A watch method builds feeds, topicsOf names their channels, and
 * watchPublic or watchPrivate subscribes, the latter with a signature in the message.
 * handleMessage raises errors first, then picks a handler by the payload's event name, and the
 * handler parses the payload and stores it under the stream name that the watch method waits on.
 * Unsubscribing goes through handleUnsubscriptions for markets and account alike. Order books
 * differ from the rest: they start from a snapshot and are then kept up by numbered updates.
 */
import { lacks, supports } from '../base/capabilities.ts';
import { ArgumentsRequired } from '../base/errors.ts';
import { Precise } from '../base/precise.ts';
import type {
  Dict,
  Int,
  Market,
  OHLCV,
  Order,
  Position,
  Str,
  Strings,
  Ticker,
  Trade,
} from '../base/records.ts';
import type { BookSnapshot, BookUpdate } from '../base/ws/bookUpdates.ts';
import type { Feed, MarketFeed, Stream, Topic } from '../base/ws/feeds.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import { backpack as backpackRest } from '../exchanges/backpack/index.ts';

/** A side of the list with which a book begins. */
const MOST_LEVELS = 1000;

/**
 * Used for both the public and the private entry, so topics of both kinds go to the same address.
 */
const STREAM_URL = 'wss://ws.backpack.exchange';

/** By the event of a frame's payload. */
const handlers = {
  ticker: 'handleTicker',
  bookTicker: 'handleBidAsk',
  kline: 'handleOHLCV',
  trade: 'handleTrades',
  depth: 'handleOrderBook',
  orderAccepted: 'handleOrder',
  orderUpdate: 'handleOrder',
  orderFill: 'handleOrder',
  orderCancelled: 'handleOrder',
  orderExpired: 'handleOrder',
  orderModified: 'handleOrder',
  triggerPlaced: 'handleOrder',
  triggerFailed: 'handleOrder',
  positionAdjusted: 'handlePositions',
  positionOpened: 'handlePositions',
  positionClosed: 'handlePositions',
  positionUpdated: 'handlePositions',
} as const;

/**
 * Several exchange states share one unified status: an order that waits for its trigger is still
 * "open", and an expired one counts as "canceled". A trigger that fails is "rejected", which keeps
 * it apart from an order that someone ended.
 */
const orderStatuses = {
  New: 'open',
  PartiallyFilled: 'open',
  TriggerPending: 'open',
  Filled: 'closed',
  Cancelled: 'canceled',
  Expired: 'canceled',
  TriggerFailed: 'rejected',
};

/**
 * Orders name their side by the side of the book they belong to.
 */
const orderSides = { Bid: 'buy', Ask: 'sell' };

/** Backpack streams everything over one connection. It has no login: each private message is signed. */
export class backpack extends backpackRest {
  /**
   * watchMyTrades is marked as lacking although fills do arrive: they come as order events, and
   * handleOrder folds them into the orders. The keep-alive interval of 119,000 ms is just under
   * two minutes.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: {
        ...supports(`
          ws unWatchBidsAsks unWatchOHLCV unWatchOHLCVForSymbols unWatchOrderBook unWatchOrderBookForSymbols
          unWatchOrders unWatchPositions unWatchTicker unWatchTickers unWatchTrades unWatchTradesForSymbols
          watchBidsAsks watchOHLCV watchOHLCVForSymbols watchOrderBook watchOrderBookForSymbols watchOrders
          watchPositions watchTicker watchTickers watchTrades watchTradesForSymbols`),
        ...lacks('watchBalance', 'watchMyTrades'),
      },
      urls: { api: { ws: { public: STREAM_URL, private: STREAM_URL } } },
      streaming: { keepAlive: 119_000 },
      options: { timeframes: {} },
    });
  }

  /** Gives all that are known of these symbols, not only the one that has changed. */
  override async watchTickers(symbols?: Strings, params: Dict = {}) {
    // The awaited value is only the signal that something changed; what is returned comes from the
    // cache below.
    await this.watchLatestForSymbols('ticker', symbols, (feeds) =>
      this.watchPublic(topicsOf('ticker', feeds), params),
    );
    // handleTicker has stored the new ticker by now, so the filter finds it together with the
    // earlier ones.
    return this.filterByArrayTickers<Ticker>(this.tickers, 'symbol', this.marketSymbols(symbols));
  }

  override async unWatchTickers(symbols?: Strings, params: Dict = {}): Promise<unknown> {
    return this.unWatchMarkets('ticker', symbols, params);
  }

  /** Gives all that are known of these symbols, not only the one that has changed. */
  override async watchBidsAsks(symbols?: Strings, params: Dict = {}) {
    // The channel is called "bookTicker" but the stream "bidsasks". handleBidAsk stores under the
    // latter, so the two names must not be mixed up.
    await this.watchLatestForSymbols('bidsasks', symbols, (feeds) =>
      this.watchPublic(topicsOf('bookTicker', feeds), params),
    );
    return this.filterByArrayTickers<Ticker>(this.bidsasks, 'symbol', this.marketSymbols(symbols));
  }

  override async unWatchBidsAsks(symbols?: Strings, params: Dict = {}): Promise<unknown> {
    return this.unWatchMarkets('bidsasks', symbols, params);
  }

  override async watchOHLCVForSymbols(pairs: string[][], since?: Int, limit?: Int, params: Dict = {}) {
    // Checked before anything is subscribed, so a wrong shape fails at once.
    this.requirePairs('watchOHLCVForSymbols', pairs);
    return this.watchCandlesForSymbols('ohlcv', pairs, since, limit, (feeds) => {
      // Each feed may have its own timeframe, and that is part of the channel, so topicsOf gets
      // one feed at a time. With the timeframe 1m and the market id "SOL_USDC" the name is
      // "kline.1m.SOL_USDC".
      const topics = feeds.flatMap((feed) =>
        topicsOf(`kline.${this.translate(this.timeframes, feed.timeframe)}`, [feed]),
      );
      return this.watchPublic(topics, params);
    });
  }

  override async unWatchOHLCVForSymbols(pairs: string[][], params: Dict = {}): Promise<unknown> {
    this.requirePairs('unWatchOHLCVForSymbols', pairs);
    // The feeds are built directly here, without a watch helper, so the markets have to be loaded
    // first.
    await this.loadMarkets();
    return this.handleUnsubscriptions(this.candleFeedsOf('ohlcv', pairs), () => params);
  }

  override async watchTradesForSymbols(symbols: string[], since?: Int, limit?: Int, params: Dict = {}) {
    this.requireSymbols('watchTradesForSymbols', symbols);
    const trades = await this.watchRecords('trades', symbols, since, limit, (feeds) =>
      this.watchPublic(topicsOf('trade', feeds), params),
    );
    // Trades of several symbols may come back together, so they are put in order of time across
    // the symbols.
    return this.sortBy(trades, 'timestamp');
  }

  override async unWatchTradesForSymbols(symbols: string[], params: Dict = {}): Promise<unknown> {
    this.requireSymbols('unWatchTradesForSymbols', symbols);
    return this.unWatchMarkets('trades', symbols, params);
  }

  /** The first book comes after `snapshotDelay` updates. */
  override async watchOrderBookForSymbols(symbols: string[], limit?: Int, params: Dict = {}) {
    const subscribe = (feeds: MarketFeed[]) => {
      // The option is read when subscribing, so a changed delay counts for later subscriptions and
      // not for a book that already runs. The default is 10 updates.
      const delay = this.handleOption('watchOrderBook', 'snapshotDelay', 10);
      const snapshot = { delay, levels: MOST_LEVELS };
      // The delay and the number of levels travel with the topic, so the base class knows for each
      // book when to load its snapshot and how deep.
      const topics = topicsOf('depth', feeds).map((topic) => ({ ...topic, snapshot }));
      return this.watchPublic(topics, params);
    };
    return this.watchBooks('orderbook', symbols, limit, subscribe, params);
  }

  override async unWatchOrderBookForSymbols(symbols: string[], params: Dict = {}): Promise<unknown> {
    return this.unWatchMarkets('orderbook', symbols, params);
  }

  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // With a symbol the topic is the account channel followed by the market's id; without one it
    // is the bare channel.
    return this.watchRecords<Order>('orders', symbol, since, limit, (feeds) =>
      this.watchPrivate(topicsOf('account.orderUpdate', feeds), params),
    );
  }

  /** Without a symbol it ends the stream of all markets; those of single ones go on. */
  override async unWatchOrders(symbol?: Str, params: Dict = {}): Promise<unknown> {
    return this.unWatchAccount('orders', symbol, params);
  }

  override async watchPositions(symbols?: Strings, since?: Int, limit?: Int, params: Dict = {}) {
    // No loader for a snapshot is passed, since the stream itself begins with the open positions,
    // as handleMessage shows.
    return this.watchKeptPositions('positions', symbols, since, limit, (feeds) =>
      this.watchPrivate(topicsOf('account.positionUpdate', feeds), params),
    );
  }

  /** Without symbols it ends the stream of all markets; those of single ones go on. */
  override async unWatchPositions(symbols?: Strings, params: Dict = {}): Promise<unknown> {
    return this.unWatchAccount('positions', symbols, params);
  }

  private requirePairs(methodName: string, pairs: unknown[] | undefined): void {
    // Only the first entry is looked at. Undefined, an empty list and a flat ["ETH/USDC", "1m"]
    // are refused, while [["ETH/USDC", "1m"]] passes.
    if (Array.isArray(pairs?.[0])) return;
    throw new ArgumentsRequired(
      `${this.id} ${methodName}() requires a an array of symbols and timeframes, like  ['ETH/USDC', '1m']`,
    );
  }

  /**
   * The message carries no request id, which is why an error cannot be matched to the subscription
   * that caused it.
   */
  watchPublic(topics: Topic[], params: Dict) {
    return this.subscribeTopics(this.urls.api.ws.public, topics, (added) =>
      this.topicMessage('SUBSCRIBE', added, params),
    );
  }

  watchPrivate(topics: Topic[], params: Dict) {
    // Missing keys are reported before a subscription is started, not after the exchange refuses
    // it.
    this.checkRequiredCredentials();
    // The signature is made inside the callback, when the message is built. It contains a
    // timestamp, so one made earlier and reused could be out of its window.
    return this.subscribeTopics(this.urls.api.ws.private, topics, (added) =>
      this.topicMessage('SUBSCRIBE', added, this.withSignature(params)),
    );
  }

  private async unWatchMarkets(stream: Stream, symbols: Strings, params: Dict) {
    await this.loadMarkets();
    // Public topics need no signature, so the fields are just the caller's params.
    return this.handleUnsubscriptions(this.marketFeedsOf(stream, symbols), () => params);
  }

  /**
   * Takes a single symbol, a list or nothing, because orders are unwatched by one symbol and
   * positions by several.
   */
  private async unWatchAccount(stream: Stream, symbols: Str | Strings, params: Dict) {
    this.checkRequiredCredentials();
    await this.loadMarkets();
    // The signature is passed as a function, so it is made only when handleUnsubscriptions builds
    // the message.
    return this.handleUnsubscriptions(this.feedsOf(stream, symbols), () => this.withSignature(params));
  }

  /** The streams end when the message is sent: no answer is awaited. */
  handleUnsubscriptions(feeds: Feed[], buildFields: () => Dict) {
    return this.unsubscribeTopics(
      feeds,
      (topics) => this.topicMessage('UNSUBSCRIBE', topics, buildFields()),
      {
        isConfirmed: false,
        // Only topics with exactly the hash of a given feed are ended. This is what keeps the
        // streams of single markets alive when the stream of all markets is ended.
        where: (topic) => feeds.some(({ hash }) => hash === topic.hash),
      },
    );
  }

  private topicMessage(method: string, topics: Topic[], fields: Dict): Dict {
    // The fields are merged last, so params of the caller can override the method and the list of
    // topics. A plain trade subscription becomes a message with the method "SUBSCRIBE" and the
    // params ["trade.SOL_USDC"].
    return this.deepExtend({ method, params: topics.map(({ name }) => name) }, fields);
  }

  /** An unsubscription signs the instruction "subscribe" too. */
  private withSignature(params: Dict): Dict {
    // Only the bare instruction is signed: the empty entry means that the topics are not part of
    // the signed text.
    const { signature, timestamp, window } = this.signInstruction('subscribe', [{}]);
    // The four values are read by position, so their order must not change. Params come last, so a
    // signature given by the caller replaces this one.
    return { signature: [this.apiKey, signature, timestamp, window], ...params };
  }

  override handleMessage(client: StreamClient, message: Dict) {
    // Throws on an error and so ends the handling of the frame. A frame without data, such as a
    // plain acknowledgement, stops at the next step.
    this.handleErrorMessage(client, message);
    if (!message.data) return;
    // The positions that are open at the start name no event.
    const hasPositions = this.safeString(message, 'stream', '').startsWith('account.positionUpdate');
    // The opening frame may hold a list, which has no "e", so it is given an event that leads to
    // handlePositions. Elsewhere a payload without an event name stays undefined and is ignored.
    const event = message.data.e ?? (hasPositions ? 'positionOpened' : undefined);
    const handler = handlers[event as keyof typeof handlers];
    if (handler) this[handler](client, message);
  }

  /** An error does not tell what it answers, so it fails everybody who waits. */
  handleErrorMessage(_client: StreamClient, { error }: Dict) {
    // Frames without an error, or with one that has no code, pass through and are handled as
    // usual.
    if (this.valueIsDefined(error?.code)) throw this.refusalError(`${this.id} ${error.message}`);
  }

  handleTicker(client: StreamClient, { data }: Dict) {
    this.keepLatest(client, 'ticker', [this.parseWsTicker(data)]);
  }

  /**
   * Here and in the other parsers the market is optional: handlers leave it out, and marketOf
   * finds it by the id in the payload.
   */
  parseWsTicker(raw: Dict, market?: Market): Ticker {
    const own = this.marketOf(raw, market);
    const ticker = {
      symbol: own.symbol,
      timestamp: this.timestampOf(raw),
      high: this.safeString(raw, 'h'),
      low: this.safeString(raw, 'l'),
      open: this.safeString(raw, 'o'),
      close: this.safeString(raw, 'c'),
      baseVolume: this.safeString(raw, 'v'),
      quoteVolume: this.safeString(raw, 'V'),
      info: raw,
    };
    return this.safeTicker(ticker, own);
  }

  handleBidAsk(client: StreamClient, { data }: Dict) {
    this.keepLatest(client, 'bidsasks', [this.parseWsBidAsk(data)]);
  }

  /**
   * Lower-case letters are the prices and upper-case ones the amounts, the ask under "a" and "A",
   * the bid under "b" and "B".
   */
  parseWsBidAsk(raw: Dict, market?: Market): Ticker {
    const own = this.marketOf(raw, market);
    const ticker = {
      symbol: own.symbol,
      timestamp: this.timestampOf(raw),
      ask: this.safeString(raw, 'a'),
      askVolume: this.safeString(raw, 'A'),
      bid: this.safeString(raw, 'b'),
      bidVolume: this.safeString(raw, 'B'),
      info: raw,
    };
    return this.safeTicker(ticker, own);
  }

  handleOHLCV(client: StreamClient, { stream, data }: Dict) {
    // The market and timeframe come from the subscription itself, found by the stream's name, so
    // the exchange's interval need not be translated back. A frame that arrives after the topic
    // has ended finds no entry and is dropped.
    const topic = client.subscriptions[stream];
    if (topic) this.keepCandles(client, 'ohlcv', topic.symbol, topic.timeframe, [this.parseWsOHLCV(data)]);
  }

  override parseWsOHLCV(raw: Dict, market?: Market): OHLCV {
    // Candle times are ISO 8601 text, unlike the microseconds of other payloads, so timestampOf
    // does not fit here. "t" is preferred and "T" is used if it is absent. The order after the
    // time is open, high, low, close, volume.
    return [
      this.parse8601(this.safeString2(raw, 't', 'T')),
      ...['o', 'h', 'l', 'c', 'v'].map((key) => this.safeNumber(raw, key)),
    ] as OHLCV;
  }

  handleTrades(client: StreamClient, { data }: Dict) {
    this.keepRecords(client, 'trades', [this.parseWsTrade(data)]);
  }

  /** "m" tells that the buyer was the maker. Side and order are those of the taker. */
  override parseWsTrade(raw: Dict, market?: Market): Trade {
    const own = this.marketOf(raw, market);
    // If "m" is true the seller was the taker, so the side is "sell" and the order is taken from
    // "a". If it is false the side is "buy" and the order comes from "b". If it is missing, no
    // side is given and the order is read from "a".
    const isSale = this.safeBool(raw, 'm');
    const trade = {
      id: this.safeString(raw, 't'),
      timestamp: this.timestampOf(raw),
      symbol: own.symbol,
      ...(isSale !== undefined && { side: isSale ? 'sell' : 'buy', takerOrMaker: 'taker' }),
      order: this.safeString(raw, isSale === false ? 'b' : 'a'),
      price: this.safeString(raw, 'p'),
      amount: this.safeString(raw, 'q'),
      info: raw,
    };
    return this.safeTrade(trade, own);
  }

  /** Once the book runs, an update that ends where it stands applies once more. */
  handleOrderBook(client: StreamClient, { data }: Dict) {
    const first = this.safeInteger(data, 'U');
    const last = this.safeInteger(data, 'u');
    // Without its last number an update cannot be placed in the sequence, so it is left out.
    if (last === undefined) return;
    // The book's time is taken from "T", while the other payloads use "E".
    this.updateBook(client, 'orderbook', this.marketOf(data).symbol, {
      bids: data.b,
      asks: data.a,
      timestamp: this.timestampOf(data, 'T'),
      first,
      last,
      // Take an update from 101 to 105. A book that stands at 105 accepts it as "next", while a
      // book at any other number is judged by followSequence with the same bounds.
      follows: (nonce) => (nonce === last ? 'next' : this.followSequence(nonce, first, last)),
    });
  }

  /** The snapshot is held to the stricter, usual rule: it must reach the first update that it lacks. */
  override getCacheIndex(snapshot: BookSnapshot, parked: BookUpdate[]): number {
    // Copying only the two numbers leaves out the "follows" function of handleOrderBook, so the
    // base class applies its own rule to the parked updates. The updates themselves are not
    // changed.
    const spans = parked.map(({ first, last }) => ({ first, last }));
    return super.getCacheIndex(snapshot, spans);
  }

  /** Only a fill tells a fee, and only its own: the order gets the sum. */
  handleOrder(client: StreamClient, { data }: Dict) {
    const order = this.parseWsOrder(data);
    // Events other than a fill are stored as parsed. A fill is read twice from the same payload,
    // once as an order and once as a trade, and orderWithFill then joins them.
    const update = data.e === 'orderFill' ? this.orderWithFill(order, this.parseFill(data)) : order;
    this.keepRecords(client, 'orders', [update]);
  }

  /**
   * The letters differ from those of the order: "L" and "l" are the price and amount of this one
   * fill, whereas parseWsOrder takes the order's own price from "p" and amount from "q". "n" and
   * "N" give the fee and its currency.
   */
  private parseFill(raw: Dict): Trade {
    const market = this.marketOf(raw);
    return this.safeTrade(
      {
        id: this.safeString(raw, 't'),
        order: this.safeString(raw, 'i'),
        timestamp: this.timestampOf(raw),
        symbol: market.symbol,
        side: this.parseWsOrderSide(this.safeString(raw, 'S')),
        takerOrMaker: raw.m === true ? 'maker' : 'taker',
        price: this.safeString(raw, 'L'),
        amount: this.safeString(raw, 'l'),
        fee: { cost: this.safeString(raw, 'n'), currency: this.safeCurrencyCode(this.safeString(raw, 'N')) },
        info: raw,
      },
      market,
    );
  }

  /**
   * Two values have a second source: the amount falls back from "q" to "Y", and the filled part
   * from the total in "z" to the single fill in "l".
   */
  override parseWsOrder(raw: Dict, market?: Market): Order {
    const own = this.marketOf(raw, market);
    const order = {
      id: this.safeString(raw, 'i'),
      clientOrderId: this.safeString(raw, 'c'),
      timestamp: this.timestampOf(raw),
      symbol: own.symbol,
      status: this.parseWsOrderStatus(this.safeString(raw, 'X')),
      type: this.safeStringLower(raw, 'o'),
      timeInForce: this.safeString(raw, 'f'),
      postOnly: this.safeBool(raw, 'y'),
      reduceOnly: this.safeBool(raw, 'r'),
      side: this.parseWsOrderSide(this.safeString(raw, 'S')),
      price: this.safeString(raw, 'p'),
      triggerPrice: this.safeString(raw, 'P'),
      amount: this.safeString2(raw, 'q', 'Y'),
      cost: this.safeString(raw, 'Z'),
      filled: this.safeString2(raw, 'z', 'l'),
      info: raw,
    };
    return this.safeOrder(order, own);
  }

  parseWsOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  parseWsOrderSide(side: Str): Str {
    return this.translate(orderSides, side);
  }

  handlePositions(client: StreamClient, { data }: Dict) {
    // The payload is one position or a list of them. Wrapping and flattening gives a list in both
    // cases.
    const positions = [data].flat().map((raw) => this.parseWsPosition(raw));
    this.keepPositions(client, 'positions', positions);
  }

  /** The sign of the net quantity tells the side. */
  parseWsPosition(raw: Dict, market?: Market): Position {
    // With "q" at "-2" and "M" at "150" the position is short, has 2 contracts and a notional of
    // 300, since both sizes are made absolute. Without "q" the contracts come from "Q", and hedged
    // stays undefined.
    const net = this.safeString(raw, 'q');
    const [side] = this.positionSideAndSize(net);
    const markPrice = this.safeString(raw, 'M');
    return this.safePosition({
      id: this.safeString(raw, 'i'),
      symbol: this.marketOf(raw, market).symbol,
      timestamp: this.timestampOf(raw),
      side,
      hedged: net === undefined ? undefined : false,
      // "Q" includes the open orders.
      contracts: this.parseNumber(Precise.stringAbs(net ?? this.safeString(raw, 'Q'))),
      notional: this.parseNumber(Precise.stringAbs(Precise.stringMul(net, markPrice))),
      entryPrice: this.safeNumber2(raw, 'B', 'b'),
      markPrice: this.parseNumber(markPrice),
      liquidationPrice: this.safeNumberOmitZero(raw, 'l'),
      realizedPnl: this.safeNumber(raw, 'p'),
      unrealizedPnl: this.safeNumber(raw, 'P'),
      maintenanceMarginPercentage: this.safeNumber(raw, 'm'),
      initialMarginPercentage: this.safeNumber(raw, 'f'),
      info: raw,
    });
  }

  private marketOf(raw: Dict, market?: Market): Market {
    // Looks the market up by the payload's id, with the market passed in as a help when there is
    // one.
    return this.safeMarket(this.safeString(raw, 's'), market);
  }

  /** Payloads tell their times in microseconds. */
  private timestampOf(raw: Dict, key = 'E'): Int {
    // Multiplying by 0.001 gives milliseconds: 1,700,000,000,000,000 becomes 1,700,000,000,000.
    // "E" is the default key, and handleOrderBook passes "T" instead.
    return this.safeIntegerProduct(raw, key, 0.001);
  }
}

/** A channel without a market's id tells of all markets. */
const topicsOf = (channel: string, feeds: Feed[]): Topic[] =>
  feeds.map((feed) => ({ ...feed, name: feed.market ? `${channel}.${feed.market.id}` : channel }));
