/*
 * Adds live streams and websocket orders to the Crypto.com REST class. A watch method turns
 * markets into topics named after channels, and the subscribe helpers send those names, logging in
 * first for account data. Incoming frames enter through handleMessage, which deals with refusals,
 * then picks a handler by `method` and, for subscription frames, a second one by `channel`. Those
 * handlers parse the records and keep them under the same stream name, such as 'ticker' or
 * 'orders', that the watch method used. Order requests are paired with their answers by message id
 * instead.
 */
import { supports } from '../base/capabilities.ts';
import { NetworkError } from '../base/errors.ts';
import type {
  Bool,
  Dict,
  Int,
  Market,
  Num,
  Order,
  OrderSide,
  OrderType,
  Str,
  Strings,
  Ticker,
  Trade,
} from '../base/records.ts';
import type { Ending, Feed, MarketFeed, Topic } from '../base/ws/feeds.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import type { HeldTopic, Subject } from '../base/ws/topicTable.ts';
import { cryptocom as cryptocomRest } from '../exchanges/cryptocom/index.ts';

/**
 * Maps the `method` of a frame to the class method that takes it. A frame whose method is not
 * listed is dropped without an error, so a new request type needs an entry here before its answer
 * can reach the caller.
 */
const methodHandlers = {
  '': 'handlePing',
  'public/heartbeat': 'handlePing',
  'public/auth': 'handleAuthenticate',
  'private/create-order': 'handleAnswer',
  'private/amend-order': 'handleAnswer',
  'private/cancel-order': 'handleAnswer',
  'private/close-position': 'handleAnswer',
  'private/cancel-all-orders': 'handleAnswer',
  'private/advanced/create-order': 'handleAnswer',
  'private/advanced/cancel-order': 'handleAnswer',
  'private/advanced/cancel-all-orders': 'handleAnswer',
  subscribe: 'handleSubscribe',
  unsubscribe: 'handleAnswer',
} as const;

/**
 * Looked up by handleSubscribe after it has cut the instrument off the two user channels. Both
 * book channels share one handler, which tells full books from changes by the channel name.
 */
const channelHandlers = {
  candlestick: 'handleOHLCV',
  ticker: 'handleTicker',
  trade: 'handleTrades',
  book: 'handleOrderBook',
  'book.update': 'handleOrderBook',
  'user.order': 'handleOrders',
  'user.trade': 'handleMyTrades',
  'user.balance': 'handleBalance',
  'user.position_balance': 'handlePositions',
} as const;

const bookDepths = [10, 50];
const USUAL_DEPTH = 50;

const addressesAt = (host: string) => ({
  ws: { public: `wss://${host}/exchange/v1/market`, private: `wss://${host}/exchange/v1/user` },
});

/** Crypto.com has one connection for market data, and one for the account and its orders. */
export class cryptocom extends cryptocomRest {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: supports(`
        ws cancelAllOrdersWs cancelOrderWs createOrderWs editOrderWs unWatchOHLCV unWatchOrderBook
        unWatchOrderBookForSymbols unWatchTicker unWatchTickers unWatchTrades unWatchTradesForSymbols
        watchBalance watchBidsAsks watchMyTrades watchOHLCV watchOrderBook watchOrderBookForSymbols watchOrders
        watchPositions watchTicker watchTickers watchTrades watchTradesForSymbols`),
      urls: { api: addressesAt('stream.crypto.com'), test: addressesAt('uat-stream.3ona.co') },
      options: {
        watchPositions: { fetchPositionsSnapshot: true, awaitPositionsSnapshot: true },
        watchOrderBook: { checksum: true },
      },
    });
  }

  override async watchTickers(symbols?: Strings, params: Dict = {}) {
    return this.watchLatestForSymbols('ticker', symbols, (feeds) =>
      this.watchPublic(feeds, 'ticker', params),
    );
  }

  override async unWatchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    return this.unWatchPublicMultiple(this.marketFeedsOf('ticker', symbols), params);
  }

  /**
   * Uses the same 'ticker' channel as watchTickers but reads another stream, 'bidsasks'.
   * handleTicker fills both streams from each frame.
   */
  override async watchBidsAsks(symbols?: Strings, params: Dict = {}) {
    return this.watchLatestForSymbols('bidsasks', symbols, (feeds) =>
      this.watchPublic(feeds, 'ticker', params),
    );
  }

  override async watchTradesForSymbols(symbols: string[], since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords('trades', symbols, since, limit, (feeds) =>
      this.watchPublicMultiple(topicsOf(feeds, 'trade'), params),
    );
  }

  override async unWatchTradesForSymbols(symbols: string[], params: Dict = {}) {
    await this.loadMarkets();
    return this.unWatchPublicMultiple(this.marketFeedsOf('trades', symbols), params);
  }

  override async watchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    // The translated interval becomes part of the channel, and topicsOf then appends the market
    // id, so the full name reads candlestick, interval, id, joined by dots.
    const channel = `candlestick.${this.translate(this.timeframes, timeframe)}`;
    return this.watchCandles('ohlcv', symbol, timeframe, since, limit, (feeds) =>
      this.watchPublic(
        feeds.map((feed) => ({ ...feed, only: timeframe })),
        channel,
        params,
      ),
    );
  }

  override async unWatchOHLCV(symbol: string, timeframe = '1m', params: Dict = {}) {
    await this.loadMarkets();
    return this.unWatchPublicMultiple(this.candleFeedsOf('ohlcv', [[symbol, timeframe]]), params);
  }

  /** Each level has its number of orders too. Reads `bookSubscriptionType` and `bookUpdateFrequency`. */
  override async watchOrderBookForSymbols(symbols: string[], limit?: Int, params: Dict = {}) {
    // Fixed once for the whole call, because the depth is part of each topic's name and is also
    // stored on the topic, where unWatchOrderBookForSymbols and handleOrderBook depend on it.
    const depth = this.bookDepth(limit);
    const subscribe = (feeds: MarketFeed[]) => {
      const topics = feeds.map((feed) => ({ ...feed, depth, name: `book.${feed.market.id}.${depth}` }));
      return this.watchPublicMultiple(topics, this.withBookTerms(params));
    };
    // A limit of 0 is passed on as undefined, in line with bookDepth, which also treats 0 as no
    // limit.
    return this.watchBooks('orderbook', symbols, limit || undefined, subscribe, params);
  }

  /** With the parameter `limit` it ends only books of that depth. */
  override async unWatchOrderBookForSymbols(symbols: string[], params: Dict = {}) {
    await this.loadMarkets();
    const limit = this.safeInteger(params, 'limit');
    // `limit` is taken out of the parameters so that it isn't sent. The filter rounds it as the
    // subscription did: a limit of 20 selects the topics held with depth 50.
    return this.unWatchPublicMultiple(
      this.marketFeedsOf('orderbook', symbols),
      this.withBookTerms(this.omit(params, 'limit')),
      ({ depth }) => !limit || depth === this.bookDepth(limit),
    );
  }

  private bookDepth(limit: Int): number {
    // Rounds up to a depth in the list: 5 gives 10, 20 gives 50, and a missing or zero limit gives
    // 50.
    return this.findNearestCeiling(bookDepths, limit || USUAL_DEPTH)!;
  }

  /** The two settings of a book stand beside the channels of a message. */
  private withBookTerms(params: Dict): Dict {
    // The first value that is neither null nor undefined wins: the call's own parameter, then the
    // option under watchOrderBookForSymbols, then the one under watchOrderBook, then the usual
    // value.
    const termOf = (name: string, usual?: string) =>
      params[name] ??
      this.safeValue(this.options.watchOrderBookForSymbols, name) ??
      this.handleOption('watchOrderBook', name, usual);
    const terms = {
      book_subscription_type: termOf('bookSubscriptionType', 'SNAPSHOT_AND_UPDATE'),
      book_update_frequency: termOf('bookUpdateFrequency'),
    };
    // The terms are nested under `params` so that the deep merge in the subscribe and unsubscribe
    // helpers puts them next to `channels`. The camel-case originals are removed, or they would be
    // sent at the top level as well.
    return this.deepExtend(
      { params: terms },
      this.omit(params, 'bookSubscriptionType', 'bookUpdateFrequency'),
    );
  }

  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords<Order>('orders', symbol, since, limit, (feeds) =>
      this.watchPrivateSubscribe(topicsOf(feeds, 'user.order'), params),
    );
  }

  override async watchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords<Trade>('myTrades', symbol, since, limit, (feeds) =>
      this.watchPrivateSubscribe(topicsOf(feeds, 'user.trade'), params),
    );
  }

  override async watchBalance(params: Dict = {}) {
    return this.watchKeptBalance('balance', (feeds) =>
      this.watchPrivateSubscribe(topicsOf(feeds, 'user.balance'), params),
    );
  }

  override async watchPositions(symbols?: Strings, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    await this.authenticate();
    // The channel name carries no market id, unlike those made by topicsOf: one channel reports
    // the positions of all instruments, whichever symbols were asked for.
    const subscribe = (feeds: Feed[]) =>
      this.watchPrivateSubscribe(
        feeds.map((feed) => ({ ...feed, name: 'user.position_balance' })),
        params,
      );
    return this.watchKeptPositions('positions', symbols, since, limit, subscribe, {
      url: this.urls.api.ws.private,
      load: () => this.loadOpenPositions(),
    });
  }

  override async createOrderWs(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const request = this.createOrderRequest(symbol, type, side, amount, price, params);
    // The method depends on the finished request, so the request has to be built first. A waiting
    // type goes to 'private/advanced/create-order', any other to 'private/create-order'.
    const method = methodFor('create-order', this.hasWaitingType(request));
    return this.askAboutOrder('createOrderWs', method, request, this.market(symbol));
  }

  override async editOrderWs(
    id: string,
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount?: Num,
    price?: Num,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    // `type` and `side` are accepted for the common signature but not sent; an amendment passes on
    // only the id, symbol, amount, price and extra parameters.
    const request = this.editOrderRequest(id, symbol, amount, price, params);
    return this.askAboutOrder('editOrderWs', 'private/amend-order', request, this.market(symbol));
  }

  /** The parameter `clientOrderId` may stand for the id; the symbol is not used. */
  override async cancelOrderWs(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const [isWaiting, query] = this.handleTriggerAndParams(params);
    const request = this.cancelOrderRequest(id, query);
    // No market is handed over, so the answer is parsed from its own fields alone.
    return this.askAboutOrder('cancelOrderWs', methodFor('cancel-order', isWaiting), request);
  }

  /** Gives the exchange's answer as it is, which lists no orders. */
  override async cancelAllOrdersWs(symbol?: Str, params: Dict = {}): Promise<Dict> {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [isWaiting, query] = this.handleTriggerAndParams(params);
    // Without a symbol the request has no `instrument_name` and so is not narrowed to one market.
    const request = { ...query, ...(market && { instrument_name: market.id }) };
    const answer = await this.watchPrivateRequest(methodFor('cancel-all-orders', isWaiting), request);
    // Stricter than handleErrorMessage, which reads a missing code as '0': here an answer without
    // a code does not count as proof.
    this.requireOrderProof(this.safeString(answer, 'code') === '0', 'cancelAllOrdersWs');
    return answer;
  }

  private async askAboutOrder(methodName: string, method: string, request: Dict, market?: Market) {
    // An answer without a `result` is parsed as an empty record, which leaves it to requireOrderId
    // to judge an order that has no id.
    const answer = await this.watchPrivateRequest(method, request);
    return this.requireOrderId(this.parseOrder(this.safeDict(answer, 'result', {}), market), methodName);
  }

  /** The id of a message is its nonce too. */
  override streamRequestId() {
    return this.nextNonce();
  }

  authenticate(params: Dict = {}) {
    this.checkRequiredCredentials();
    // The message id serves as the nonce, and the signature covers method, nonce, key and nonce
    // again. With id 17 the signed text is 'public/auth', '17', the API key, '17'. The nonce sent
    // must be the one signed, so both come from the same constant.
    return this.loginOnce(this.urls.api.ws.private, (id) => {
      const method = 'public/auth';
      const nonce = String(id);
      const sig = this.hmac(method + nonce + this.apiKey + nonce, this.secret!, this.sha256);
      return { id, nonce, method, api_key: this.apiKey, sig, ...params };
    });
  }

  watchPublic(feeds: Feed[], channel: string, params: Dict) {
    // The caller's parameters are spread over the message at its top level, so a field of the same
    // name replaces the one built here; watchPublicMultiple merges in depth instead.
    return this.subscribeTopics(this.urls.api.ws.public, topicsOf(feeds, channel), (added) => ({
      ...this.topicMessage('subscribe', added),
      ...params,
    }));
  }

  /** Here the caller's parameters may add to those of the message. */
  watchPublicMultiple(topics: Topic[], params: Dict) {
    return this.subscribeTopics(this.urls.api.ws.public, topics, (added) =>
      this.deepExtend(this.topicMessage('subscribe', added), params),
    );
  }

  /**
   * Unlike a subscription, this message carries an id, by which handleAnswer finds the waiting
   * caller. The id is merged last so that the caller's parameters can't change it, while the nonce
   * set just before them can be overridden. `where` narrows which held topics are ended.
   */
  unWatchPublicMultiple(
    feeds: Ending[],
    params: Dict,
    where?: (topic: HeldTopic) => boolean,
  ): Promise<unknown> {
    return this.unsubscribeTopics(
      feeds,
      (topics, id) =>
        this.deepExtend(this.topicMessage('unsubscribe', topics), { nonce: id }, params, { id }),
      { where },
    );
  }

  async watchPrivateSubscribe(topics: Topic[], params: Dict) {
    // Login must come before the subscription, which goes out on the same private connection.
    // Calling this for every subscription is fine, since authenticate goes through loginOnce.
    await this.authenticate();
    return this.subscribeTopics(this.urls.api.ws.private, topics, (added) => ({
      ...this.topicMessage('subscribe', added),
      ...params,
    }));
  }

  async watchPrivateRequest(method: string, request: Dict): Promise<Dict> {
    await this.authenticate();
    // The request goes under `params` whole. handleAnswer settles it by this id, and
    // subjectOfError uses the same id when the exchange refuses.
    return this.ask(this.urls.api.ws.private, (id) => ({ id, nonce: id, method, params: request }));
  }

  private topicMessage(method: string, topics: Topic[]): Dict {
    // Holds no id, so the answer to a subscription has to be matched by channel name.
    return { method, params: { channels: topics.map(({ name }) => name) }, nonce: this.nonce() };
  }

  override handleMessage(client: StreamClient, message: Dict) {
    // Refusals are checked first because they carry the same `method` as a success; without this
    // step a refused order would reach handleAnswer and be taken as accepted.
    if (this.handleErrorMessage(client, message)) return;
    const handler = methodHandlers[message?.method as keyof typeof methodHandlers];
    if (handler) this[handler](client, message);
  }

  /** Tells whether the frame is a refusal. */
  handleErrorMessage(client: StreamClient, message: Dict): boolean {
    // Data frames may lack a code, so a missing one counts as '0', meaning no error.
    const code = this.safeString(message, 'code', '0');
    if (code === '0') return false;
    const keys = { exact: code, broad: this.safeString(message, 'message') };
    const error = this.matchedError(`${this.id} ${this.json(message)}`, keys);
    this.failRequest(client, this.subjectOfError(client, message), error);
    return true;
  }

  /** Subscriptions have no id: their refusal is about the channel that it names, else about the unanswered ones. */
  private subjectOfError(client: StreamClient, { method, channel, id }: Dict): Subject | undefined {
    // Must be the same word that handleAuthenticate answers with, or a refused login would not
    // reach those waiting for it.
    if (method === 'public/auth') return 'authenticated';
    // Orders, cancels and unsubscriptions are found by their id. A missing, zero or non-numeric id
    // gives undefined, so the error is tied to no particular request.
    if (method !== 'subscribe') return Number(id) > 0 ? id : undefined;
    if (channel in client.subscriptions) return channel;
    // The names are collected now, not when the returned test runs, so a topic added later under a
    // new name is not blamed for this refusal.
    const names = client.topics.unanswered().map(({ topic }) => topic.name);
    return names.length > 0 ? ({ name }) => names.includes(name) : undefined;
  }

  handlePing(client: StreamClient, message: Dict) {
    // The promise is deliberately not awaited, as message handling is synchronous. pong catches
    // its own failures, so a failed send goes to the client's onError.
    void this.pong(client, message);
  }

  async pong(client: StreamClient, message: Dict) {
    try {
      // The reply repeats the id of the heartbeat it answers.
      await client.send({ id: this.safeInteger(message, 'id'), method: 'public/respond-heartbeat' });
    } catch (error) {
      client.onError(new NetworkError(`${this.id} pong failed with error ${this.exceptionMessage(error)}`));
    }
  }

  handleAuthenticate(client: StreamClient) {
    this.answerRequest(client, 'authenticated');
  }

  /** The yes to an order, a cancel or an unsubscription. */
  handleAnswer(client: StreamClient, message: Dict) {
    this.answerRequest(client, this.safeString(message, 'id'), message);
  }

  handleSubscribe(client: StreamClient, message: Dict) {
    const payload = this.safeDict2(message, 'result', 'info', {});
    // A frame with no data, or an empty list, is the plain yes to a subscription. It is matched by
    // the topic name in `subscription`, or else by the channel of the message. Handlers below this
    // point can rely on at least one record.
    if (!payload.data?.length) {
      this.answerRequest(client, payload.subscription ?? message.channel);
      return;
    }
    // These two may have the instrument in their name.
    const channel = /^user\.order|user\.trade/.exec(payload.channel)?.[0] ?? payload.channel;
    const handler = channelHandlers[channel as keyof typeof channelHandlers];
    if (handler) this[handler](client, payload);
  }

  handleTicker(client: StreamClient, payload: Dict) {
    // One frame serves two streams, so the best bid and ask are stored here too, for callers of
    // watchBidsAsks.
    this.handleBidAsk(client, payload);
    const market = this.marketOfPayload(payload);
    const tickers = this.safeRecords(payload, 'data').map((raw) => this.parseWsTicker(raw, market));
    this.keepLatest(client, 'ticker', tickers);
  }

  handleBidAsk(client: StreamClient, payload: Dict) {
    // Only the first record is used, and an empty frame stores nothing.
    const [raw] = this.safeRecords(payload, 'data');
    if (raw) this.keepLatest(client, 'bidsasks', [this.parseWsBidAsk(raw, this.marketOfPayload(payload))]);
  }

  parseWsTicker(raw: Dict, market?: Market): Ticker {
    // The sizes at the best bid and ask are laid over the result of the REST parser and replace
    // whatever it gave for them.
    const volumes = { bidVolume: this.safeNumber(raw, 'bs'), askVolume: this.safeNumber(raw, 'ks') };
    return { ...this.parseTicker(raw, market), ...volumes };
  }

  parseWsBidAsk(raw: Dict, market?: Market): Ticker {
    const own = this.safeMarket(this.safeString(raw, 'i'), market);
    const ticker = {
      symbol: own.symbol,
      timestamp: this.safeInteger(raw, 't'),
      bid: this.safeString(raw, 'b'),
      bidVolume: this.safeString(raw, 'bs'),
      ask: this.safeString(raw, 'k'),
      askVolume: this.safeString(raw, 'ks'),
      info: raw,
    };
    return this.safeTicker(ticker, own);
  }

  handleTrades(client: StreamClient, payload: Dict) {
    const trades = this.parseTrades(this.safeRecords(payload, 'data'), this.marketOfPayload(payload));
    this.keepRecords(client, 'trades', trades);
  }

  handleOHLCV(client: StreamClient, payload: Dict) {
    const market = this.marketOfPayload(payload);
    const candles = this.safeRecords(payload, 'data').map((raw) => this.parseOHLCV(raw, market));
    // The timeframe kept with the subscription comes first, since it is the one the caller asked
    // for; the frame's interval is translated back only when no such topic is held.
    const timeframe =
      client.subscriptions[payload.subscription]?.timeframe ?? this.findTimeframe(payload.interval);
    this.keepCandles(client, 'ohlcv', market.symbol, timeframe, candles);
  }

  /** Each update names the sequence number of the one before it. */
  handleOrderBook(client: StreamClient, payload: Dict) {
    const { symbol } = this.marketOfPayload(payload);
    const topic = this.topicOf(client, 'orderbook', symbol);
    const [raw] = this.safeRecords(payload, 'data');
    // Frames of another depth may still be on their way.
    if (!raw || !topic || topic.name !== (payload.subscription ?? topic.name)) return;
    const last = this.safeInteger2(raw, 'u', 's');
    // 'book' brings a full book that replaces the old one, with its sides directly on the record.
    // 'book.update' brings changes, with its sides under `update`.
    if (payload.channel === 'book') {
      this.replaceBook(client, 'orderbook', symbol, {
        kind: 'counted',
        depth: this.safeInteger(payload, 'depth'),
        bids: raw.bids,
        asks: raw.asks,
        timestamp: this.safeInteger(raw, 't'),
        last,
      });
      return;
    }
    this.updateBook(client, 'orderbook', symbol, {
      bids: raw.update?.bids,
      asks: raw.update?.asks,
      last,
      // `pu` must equal the number the book stands at. For a book at 100, a change with `pu` 100
      // is 'next', and one with 103 is a 'gap', because changes in between were missed.
      follows: (nonce) => (nonce === this.safeInteger(raw, 'pu') ? 'next' : 'gap'),
    });
  }

  handleOrders(client: StreamClient, payload: Dict) {
    this.keepRecords(client, 'orders', this.parseOrders(this.safeRecords(payload, 'data')));
  }

  handleMyTrades(client: StreamClient, payload: Dict) {
    const trades = this.safeRecords(payload, 'data').map((raw) =>
      this.parseTrade(raw, this.marketOfPayload(raw.instrument_name ? raw : payload)),
    );
    this.keepRecords(client, 'myTrades', this.sortBy(trades, 'timestamp'));
  }

  handleBalance(client: StreamClient, payload: Dict) {
    // The parser expects the REST shape, so the payload is wrapped in `result`. `info` is set
    // after the spread and so holds the raw data of the frame.
    this.keepBalance(client, 'balance', { ...this.parseBalance({ result: payload }), info: payload.data });
  }

  /** An instrument has one position, whose side is the sign of its quantity; so a closed one tells none. */
  handlePositions(client: StreamClient, payload: Dict) {
    // Reading the first record needs no check here, because handleSubscribe passes on only frames
    // with data.
    const positions = this.safeRecords(payload.data[0], 'positions')
      .map((raw) => this.parsePosition(raw))
      .map((position) => (Number(position.contracts) > 0 ? position : { ...position, side: undefined }));
    this.keepPositions(client, 'positions', positions, { isOneWay: true });
  }

  private marketOfPayload(payload: Dict): Market {
    return this.safeMarket(this.safeString(payload, 'instrument_name'));
  }
}

/** Waiting orders have methods of their own. */
const methodFor = (name: string, isWaiting: Bool) => `private/${isWaiting ? 'advanced/' : ''}${name}`;

/** The channel of a feed ends in its market's id, if it has a market. */
function topicsOf(feeds: Feed[], channel: string): Topic[] {
  // 'trade' with the market BTC_USDT becomes 'trade.BTC_USDT', while 'user.order' without a market
  // stays as it is and covers all. The name is both what is sent as a channel and what incoming
  // frames are matched against, so the two must stay identical.
  return feeds.map((feed) => ({ ...feed, name: feed.market ? `${channel}.${feed.market.id}` : channel }));
}
