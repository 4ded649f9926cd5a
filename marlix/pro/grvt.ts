import { supports } from '../base/capabilities.ts';
import { ArgumentsRequired, AuthenticationError, NotSupported } from '../base/errors.ts';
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
import type { Feed, MarketFeed, Topic } from '../base/ws/feeds.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import type { HeldTopic } from '../base/ws/topicTable.ts';
import { grvt as grvtRest } from '../exchanges/grvt/index.ts';

const USUAL_INTERVAL_MS = 500;

/** The book stream whose every frame is a whole book. */
const WHOLE_BOOKS = 'v1.book.s';

const handlers = {
  'v1.ticker.s': 'handleTicker',
  'v1.ticker.d': 'handleTicker',
  'v1.mini.s': 'handleTicker',
  'v1.mini.d': 'handleTicker',
  'v1.trade': 'handleTrades',
  'v1.candle': 'handleOHLCV',
  'v1.book.s': 'handleOrderBook',
  'v1.book.d': 'handleOrderBook',
  'v1.fill': 'handleMyTrade',
  'v1.position': 'handlePosition',
  'v1.order': 'handleOrder',
} as const;

type Connection = 'publicMarket' | 'privateTrading';

/** A feed, with the text by which a stream of the exchange knows it, and the terms in it that nobody can change. */
type Selected = Feed & { selector: string; only?: string };

/** GRVT has a connection for market data, and one for a sub-account, which opens with the cookie of the sign-in. */
export class grvt extends grvtRest {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: supports(`
        ws watchMyTrades watchOHLCV watchOHLCVForSymbols watchOrderBook watchOrderBookForSymbols watchOrders
        watchPositions watchTicker watchTickers watchTrades watchTradesForSymbols`),
      urls: {
        api: {
          ws: {
            publicMarket: 'wss://market-data.grvt.io/ws/full',
            privateTrading: 'wss://trades.grvt.io/ws/full',
          },
        },
      },
      streaming: { keepAlive: 300_000 },
      options: { watchTickers: { channel: 'v1.ticker.s', interval: USUAL_INTERVAL_MS } },
    });
  }

  override async watchTicker(symbol: string, params: Dict = {}) {
    const tickers = await this.watchTickers([symbol], { ...params, callerMethodName: 'watchTicker' });
    return tickers[this.symbol(symbol)]!;
  }

  /** Reads the parameters or options `channel` and `interval` (in milliseconds). */
  override async watchTickers(symbols?: Strings, params: Dict = {}) {
    if (!symbols?.length) throw new ArgumentsRequired(`${this.id} watchTickers requires a symbols argument`);
    const [stream, afterChannel] = this.handleOptionAndParams(
      params,
      'watchTickers',
      'channel',
      'v1.ticker.s',
    );
    const others = this.omit(afterChannel, 'callerMethodName');
    const [interval, rest] = this.handleOptionAndParams(
      others,
      'watchTickers',
      'interval',
      USUAL_INTERVAL_MS,
    );
    return this.watchLatestForSymbols('ticker', symbols, (feeds) =>
      this.watchMarkets(
        stream,
        feeds.map((feed) => select(feed, interval)),
        rest,
      ),
    );
  }

  /** The parameter `limit` says with how many past trades the stream begins. */
  override async watchTradesForSymbols(symbols: string[], since?: Int, limit?: Int, params: Dict = {}) {
    const past = this.safeInteger(params, 'limit', 50);
    return this.watchRecords('trades', symbols, since, limit, (feeds) =>
      this.watchMarkets(
        'v1.trade',
        feeds.map((feed) => ({ ...select(feed, past), only: undefined })),
        params,
      ),
    );
  }

  override async watchOHLCVForSymbols(pairs: string[][], since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchCandlesForSymbols('ohlcv', pairs, since, limit, (feeds) => {
      const selected = feeds.map((feed) =>
        select(feed, `${this.translate(this.timeframes, feed.timeframe)}-TRADE`),
      );
      return this.watchMarkets('v1.candle', selected, this.omit(params, 'callerMethodName'));
    });
  }

  protected override candleCacheSize(): number {
    return this.handleOption('watchOHLCV', 'limit', super.candleCacheSize());
  }

  /** Reads the parameters or options `channel`, `interval` (in milliseconds) and, for "v1.book.s", `limit`. */
  override async watchOrderBookForSymbols(symbols: string[], limit?: Int, params: Dict = {}) {
    this.requireSymbols('watchOrderBookForSymbols', symbols);
    const methodName = 'watchOrderBook';
    const [stream, afterChannel] = this.handleOptionAndParams(params, methodName, 'channel', 'v1.book.d');
    const [depth, afterLimit] = this.handleOptionAndParams(afterChannel, methodName, 'limit', 100);
    const [interval, rest] = this.handleOptionAndParams(
      afterLimit,
      methodName,
      'interval',
      USUAL_INTERVAL_MS,
    );
    const terms = stream === WHOLE_BOOKS ? `${interval}-${limit ?? depth}` : interval;
    return this.watchBooks(bookStream(stream, terms), symbols, limit, (feeds) =>
      this.subscribeMultiple(
        'publicMarket',
        stream,
        feeds.map((feed) => select(feed, terms)),
        rest,
      ),
    );
  }

  /** Reads the parameter or option `accountId`, as the other private streams do. */
  override async watchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords<Trade>('myTrades', symbol, since, limit, (feeds) =>
      this.watchAccount('v1.fill', feeds, params),
    );
  }

  override async watchPositions(symbols?: Strings, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchKeptPositions('positions', symbols, since, limit, (feeds) =>
      this.watchAccount('v1.position', feeds, params),
    );
  }

  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords<Order>('orders', symbol, since, limit, (feeds) =>
      this.watchAccount('v1.order', feeds, params),
    );
  }

  /** Signs in, unless that still holds. With a `token` in the option `ws`, the headers are left to that option. */
  async authenticate(params: Dict = {}) {
    this.checkRequiredCredentials();
    const url = this.streamUrl('privateTrading');
    if (!this.options.ws?.token) this.useHandshake(url, () => ({ headers: this.sessionHeaders() }));
    await this.signIn(params);
  }

  /** No parameter replaces the stream or its selectors. */
  private watchMarkets(stream: string, feeds: Selected[], params: Dict) {
    return this.subscribeMultiple('publicMarket', stream, feeds, this.omit(params, 'stream', 'selectors'));
  }

  private async watchAccount(stream: string, feeds: Feed[], params: Dict) {
    await this.authenticate();
    const account = this.getSubAccountId(params);
    if (stream === 'v1.position') this.refuseSecondAccount(account);
    const selected = feeds.map((feed) => ({
      ...feed,
      account,
      selector: feed.market ? `${account}-${feed.market.id}` : account,
    }));
    return this.subscribeMultiple('privateTrading', stream, selected, this.omit(params, 'accountId'));
  }

  /** A position is known by its market alone, so that of one sub-account would pass for that of another. */
  private refuseSecondAccount(account: string) {
    const topics: HeldTopic[] = this.client(this.streamUrl('privateTrading')).topics.all;
    if (topics.some((topic) => topic.stream === 'positions' && topic.account !== account)) {
      throw new NotSupported(`${this.id} watchPositions() can follow only one sub-account at a time`);
    }
  }

  /** On one connection, a stream has one selector for each instrument: another one would take its place. */
  subscribeMultiple(connection: Connection, stream: string, feeds: Selected[], params: Dict) {
    const topics = feeds.map((feed) => ({ ...feed, name: topicName(stream, feed.selector) }));
    return this.subscribeTopics(this.streamUrl(connection), topics, (added, id) => ({
      jsonrpc: '2.0',
      method: 'subscribe',
      params: { stream, selectors: added.map(({ selector }) => selector), ...params },
      id,
    }));
  }

  private streamUrl(connection: Connection): string {
    const url = this.urls.api.ws?.[connection];
    if (url === undefined) throw new NotSupported(`${this.id} has no address for this stream in its urls`);
    return url;
  }

  override handleMessage(client: StreamClient, message: Dict) {
    if (!this.isDictionary(message) || this.handleErrorMessage(client, message)) return;
    const handler = handlers[message.stream as keyof typeof handlers];
    if (message.method === 'subscribe') this.answerRequest(client, message.id);
    else if (handler && this.isDictionary(message.feed)) this[handler](client, message);
  }

  /** Tells whether the frame is a refusal. One that names no request of ours fails everybody who waits. */
  handleErrorMessage(client: StreamClient, message: Dict): boolean {
    const code = this.safeString(message.error, 'code');
    if (code === undefined) return false;
    const text = this.safeString(message.error, 'message');
    const error = this.matchedError(`${this.id} ${this.json(message)}`, { exact: [code, text], broad: text });
    // A connection keeps the cookie with which it was opened.
    if (error instanceof AuthenticationError) client.onError(error);
    else if (!this.failRequest(client, message.id, error)) throw error;
    return true;
  }

  /** Where the exchange has ended the session, the next call signs in again. */
  override onError(_client: StreamClient, error: unknown) {
    if (error instanceof AuthenticationError) this.options.signInExpiration = 0;
  }

  /** A stream of changes begins with the whole ticker, which has the number 0. */
  handleTicker(client: StreamClient, { stream, selector, sequence_number, feed }: Dict) {
    const market = this.marketOfSelector(selector);
    const isChange = stream.endsWith('.d') && Number(sequence_number) > 0;
    const raw = isChange ? { ...this.tickers[market.symbol]?.info, ...feed } : feed;
    this.keepLatest(client, 'ticker', [this.parseWsTicker(raw, market)]);
  }

  parseWsTicker(raw: Dict, market?: Market): Ticker {
    return this.parseTicker(raw, market);
  }

  handleTrades(client: StreamClient, { selector, feed }: Dict) {
    this.keepRecords(client, 'trades', [this.parseWsTrade(feed, this.marketOfSelector(selector))]);
  }

  override parseWsTrade(raw: Dict, market?: Market): Trade {
    return this.parseTrade(raw, market);
  }

  handleOHLCV(client: StreamClient, { stream, selector, feed }: Dict) {
    const topic = client.subscriptions[topicName(stream, selector)];
    if (topic) this.keepCandles(client, 'ohlcv', topic.symbol, topic.timeframe, [this.parseWsOHLCV(feed)]);
  }

  override parseWsOHLCV(raw: Dict, market?: Market): OHLCV {
    return this.parseOHLCV(raw, market);
  }

  /** A stream of changes begins with the whole book, which has the number 0. */
  handleOrderBook(client: StreamClient, message: Dict) {
    const { stream, selector, feed } = message;
    const topic = client.subscriptions[topicName(stream, selector)];
    if (!topic) return;
    const nonce = this.safeInteger(message, 'sequence_number', 0);
    const step = stream === WHOLE_BOOKS || nonce <= 0 ? 'replaceBook' : 'updateBook';
    this[step](client, topic.stream, topic.symbol, {
      bids: feed.bids,
      asks: feed.asks,
      keys: ['price', 'size'],
      timestamp: this.timeOf(feed, 'event_time'),
      nonce,
    });
  }

  /** For a stream of changes, only a new connection is sure to bring the whole book. */
  override onBookDropped(client: StreamClient, { name }: Topic, error: Error) {
    if (!name.startsWith(WHOLE_BOOKS)) client.onError(error);
  }

  handleMyTrade(client: StreamClient, { feed }: Dict) {
    this.keepRecords(client, 'myTrades', [this.parseWsMyTrade(feed)]);
  }

  parseWsMyTrade(raw: Dict, market?: Market): Trade {
    return this.parseTrade(raw, market);
  }

  /** A market has one position, whose size is signed. */
  handlePosition(client: StreamClient, { feed }: Dict) {
    this.keepPositions(client, 'positions', [this.parseWsPosition(feed)], { isOneWay: true });
  }

  parseWsPosition(raw: Dict, market?: Market): Position {
    return this.parsePosition(raw, market);
  }

  handleOrder(client: StreamClient, { feed }: Dict) {
    this.keepRecords(client, 'orders', [this.parseWsOrder(feed)]);
  }

  override parseWsOrder(raw: Dict, market?: Market): Order {
    return this.parseOrder(raw, market);
  }

  private marketOfSelector(selector: Str): Market {
    return this.safeMarket(selector?.split('@')[0]);
  }
}

const select = (feed: MarketFeed, terms: string | number): Selected => ({
  ...feed,
  selector: `${feed.market.id}@${terms}`,
  only: String(terms),
});

/** A frame may name its instrument alone, without the terms behind it. */
const topicName = (stream: string, selector: Str) => `${stream} ${selector?.split('@')[0]}`;

/** Each stream, interval and depth has its own book. */
const bookStream = (stream: string, terms: string) => `orderbook/${stream}@${terms}` as const;
