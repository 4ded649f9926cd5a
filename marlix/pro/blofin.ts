/*
 * Subscribes to BloFin's swap channels and turns the frames that come back into trades, books,
 * tickers, candles, funding rates, orders, positions and balances. The watch methods end in a
 * helper of the base class and give it a callback, which passes the feeds to
 * `watchMultipleWrapper`; that names a topic for each feed and sends the subscription. On the way
 * back `handleMessage` picks a handler by the frame's channel, and the handler keeps its records
 * under the key the watch method waits on, such as 'trades' or 'balance/swap'. Keys and topic
 * names must therefore agree on both sides.
 */
import { lacks, supports } from '../base/capabilities.ts';
import { ArgumentsRequired, NotSupported } from '../base/errors.ts';
import type { Dict, FundingRate, Int, Market, Order, Str, Strings, Ticker } from '../base/records.ts';
import type { BookUpdate } from '../base/ws/bookUpdates.ts';
import type { Feed } from '../base/ws/feeds.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import { blofin as blofinRest } from '../exchanges/blofin/index.ts';

/**
 * Keyed by the `channel` of a frame. Candle channels are not in here because their names end in an
 * interval; `handleMessage` tests for them apart. Both order channels share a handler, which tells
 * them apart by the channel again.
 */
const handlers = {
  trades: 'handleTrades',
  books: 'handleOrderBook',
  tickers: 'handleTicker',
  'funding-rate': 'handleFundingRate',
  account: 'handleBalance',
  orders: 'handleOrders',
  'orders-algo': 'handleOrders',
  positions: 'handlePositions',
} as const;

/** A message may have 4,096 bytes, and each argument takes some 60 of them. */
const MOST_ARGUMENTS = 50;

/**
 * The nesting is what `streamUrl` reads, `urls.api.ws.swap.public` or `.private`, so the two must
 * change together.
 */
const addressesAt = (host: string) => ({
  ws: { swap: { public: `wss://${host}/ws/public`, private: `wss://${host}/ws/private` } },
});

/** BloFin streams swaps only, over a public and a private connection. Its private channels tell of all markets. */
export class blofin extends blofinRest {
  /**
   * These entries are laid over those of the REST class, so whatever is not named here stays. The
   * two `channel` options are looked up by method name in `watchLevels`, which refuses a value
   * other than 'books'.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: {
        ...supports(`
          ws watchBalance watchBidsAsks watchFundingRate watchOHLCV watchOHLCVForSymbols watchOrderBook
          watchOrderBookForSymbols watchOrders watchOrdersForSymbols watchPositions watchTicker watchTickers
          watchTrades watchTradesForSymbols`),
        ...lacks('watchFundingRates'),
      },
      urls: { api: addressesAt('openapi.blofin.com'), test: addressesAt('demo-trading-openapi.blofin.com') },
      streaming: { keepAlive: 25_000 },
      options: {
        defaultType: 'swap',
        tradesLimit: 1000,
        watchOrderBook: { channel: 'books' },
        watchOrderBookForSymbols: { channel: 'books' },
      },
    });
  }

  /**
   * The method name goes first in the spread, so a `callerMethodName` already in the params wins.
   * It makes options and error texts refer to `watchTrades` although the work is done by the
   * method for several symbols.
   */
  override async watchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchTradesForSymbols([symbol], since, limit, { callerMethodName: 'watchTrades', ...params });
  }

  override async watchTradesForSymbols(symbols: string[], since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords('trades', symbols, since, limit, (feeds) =>
      this.watchMultipleWrapper(true, 'trades', 'watchTradesForSymbols', feeds, params),
    );
  }

  override watchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    return this.watchLevels('watchOrderBook', [symbol], limit, params);
  }

  override watchOrderBookForSymbols(symbols: string[], limit?: Int, params: Dict = {}) {
    return this.watchLevels('watchOrderBookForSymbols', symbols, limit, params);
  }

  private watchLevels(methodName: string, symbols: string[], limit: Int, params: Dict) {
    // Nothing in here runs before `watchBooks` calls it with its feeds, so an unsupported channel
    // is refused only then.
    const subscribe = (feeds: Feed[]) => {
      const [caller, others] = this.handleParamString(params, 'callerMethodName', methodName);
      // The option is read under the caller's own name: for `watchOrderBook` that is
      // `options.watchOrderBook.channel`, which gives each of the two methods its own setting.
      const [channel, query] = this.handleOptionAndParams(others, caller, 'channel', 'books');
      if (channel !== 'books') {
        throw new NotSupported(
          `${this.id} ${caller}() at this moment ${channel} is not supported, coming soon`,
        );
      }
      // `query` is passed on instead of `params`, since whatever is left in it gets merged into
      // the message to the exchange. The caller's name has been taken out by now and is handed
      // over as an argument.
      return this.watchMultipleWrapper(true, channel, caller, feeds, query);
    };
    return this.watchBooks('orderbook', symbols, limit, subscribe, params);
  }

  override async watchTicker(symbol: string, params: Dict = {}) {
    return this.watchLatest('ticker', symbol, (feeds) =>
      this.watchMultipleWrapper(true, 'tickers', 'watchTicker', feeds, params),
    );
  }

  override async watchTickers(symbols?: Strings, params: Dict = {}) {
    if (!symbols) throw new NotSupported(`${this.id} watchTickers() requires a list of symbols`);
    return this.watchLatestForSymbols('ticker', symbols, (feeds) =>
      this.watchMultipleWrapper(true, 'tickers', 'watchTickers', feeds, params),
    );
  }

  /**
   * This uses the same channel as the tickers, hence the same topic name for the same market. One
   * stream can serve both, because `handleTicker` also fills 'bidsasks'.
   */
  override async watchBidsAsks(symbols?: Strings, params: Dict = {}) {
    return this.watchLatestForSymbols('bidsasks', symbols, (feeds) =>
      this.watchMultipleWrapper(true, 'tickers', 'watchBidsAsks', feeds, params),
    );
  }

  override async watchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    return super.watchOHLCV(symbol, timeframe, since, limit, { callerMethodName: 'watchOHLCV', ...params });
  }

  override async watchOHLCVForSymbols(pairs: string[][], since?: Int, limit?: Int, params: Dict = {}) {
    // Looking at the first element is enough to catch three mistakes: no argument, an empty list,
    // and a flat pair such as ['BTC/USDT', '1m'], whose first element is a string.
    if (!Array.isArray(pairs?.[0])) {
      throw new ArgumentsRequired(
        `${this.id} watchOHLCVForSymbols() requires a an array of symbols and timeframes, like  [['BTC/USDT', '1m'], ['LTC/USDT', '5m']]`,
      );
    }
    return this.watchCandlesForSymbols('ohlcv', pairs, since, limit, (feeds) =>
      this.watchMultipleWrapper(true, 'candle', 'watchOHLCVForSymbols', feeds, params),
    );
  }

  override async watchFundingRate(symbol: string, params: Dict = {}) {
    return this.watchLatest<FundingRate>('fundingRate', symbol, (feeds) =>
      this.watchMultipleWrapper(true, 'funding-rate', 'watchFundingRate', feeds, params),
    );
  }

  override async watchBalance(params: Dict = {}) {
    await this.loadMarkets();
    // Only the type is read here. The params go on whole, because `watchMultipleWrapper` reads the
    // type again and keeps it out of the request.
    if (this.handleMarketTypeAndParams('watchBalance', undefined, params)[0] === 'spot') {
      throw new NotSupported(`${this.id} watchBalance() is not supported for spot markets yet`);
    }
    return this.watchKeptBalance('balance/swap', (feeds) =>
      this.watchMultipleWrapper(false, 'account', 'watchBalance', feeds, params),
    );
  }

  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const query = { callerMethodName: 'watchOrders', ...params };
    // Without a symbol the list is empty. The subscription is the same either way, as the name of
    // a private topic holds no market.
    return this.watchOrdersForSymbols(symbol ? [symbol] : [], since, limit, query);
  }

  /** The parameter `trigger: true` means trigger orders; they are kept apart, in `triggerOrders`. */
  override async watchOrdersForSymbols(symbols: string[], since?: Int, limit?: Int, params: Dict = {}) {
    // With `trigger: true` the channel becomes 'orders-algo' and the records are awaited in
    // 'triggerOrders'. The flag itself is taken out of the query, so it is not sent.
    const [isTrigger, query] = this.handleTriggerAndParams(params);
    const channel = isTrigger ? 'orders-algo' : 'orders';
    return this.watchRecords<Order>(listOf(channel), symbols, since, limit, (feeds) =>
      this.watchMultipleWrapper(false, channel, 'watchOrdersForSymbols', feeds, query),
    );
  }

  override async watchPositions(symbols?: Strings, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchKeptPositions('positions', symbols, since, limit, (feeds) =>
      this.watchMultipleWrapper(false, 'positions', 'watchPositions', feeds, params),
    );
  }

  /** The channel of a candle feed gets its interval appended. */
  async watchMultipleWrapper(
    isPublic: boolean,
    channel: string,
    methodName: string,
    feeds: (Feed & { timeframe?: string })[],
    params: Dict,
  ) {
    const [caller, others] = this.handleParamString(params, 'callerMethodName', methodName);
    // A feed without a symbol, as a private one may be, adds nothing to the list.
    const symbols = feeds.flatMap(({ symbol }) => symbol ?? []);
    // The result is dropped, so the call counts only for what it may throw. The step after it
    // reads the type from the first market alone and lets it stand for all feeds.
    this.marketSymbols(symbols, undefined, true, true);
    // At least one feed is needed here, since the first one is read without a check.
    const [type, query] = this.handleMarketTypeAndParams(caller, feeds[0]!.market, others);
    if (type !== 'swap')
      throw new NotSupported(`${this.id} ${caller}() does not support ${type} markets yet`);
    // The login is awaited before subscribing, because private channels go over the same
    // connection that `authenticate` logs in.
    if (!isPublic) await this.authenticate();
    const topics = feeds.map((feed) => {
      // Feeds other than candles have no timeframe, so they get an empty suffix and keep the
      // channel as it is. With an interval of `1m`, 'candle' becomes 'candle1m'.
      const interval = this.translate(this.timeframes, feed.timeframe) ?? '';
      // A private argument leaves out the instrument even if the feed has a market, so watchers of
      // different markets share one topic.
      const arg = { channel: channel + interval, instId: isPublic ? feed.market!.id : undefined };
      // The spread keeps the feed's `timeframe` in the topic; `handleOHLCV` reads it back from the
      // subscription with this name.
      return { ...feed, arg, name: nameOf(arg) };
    });
    // The caller's extra parameters are merged into each message, at the top level beside `op` and
    // `args`.
    const build = (added: typeof topics) =>
      this.deepExtend(this.getSubscriptionRequest(added.map(({ arg }) => arg)), query);
    // Fifty arguments of about 60 bytes come to some 3,000 bytes, which leaves about 1,000 of the
    // 4,096 for the envelope and the caller's parameters.
    return this.subscribeTopics(this.streamUrl(isPublic), topics, build, { perMessage: MOST_ARGUMENTS });
  }

  getSubscriptionRequest(args: Dict[]): Dict {
    return { op: 'subscribe', args };
  }

  private streamUrl(isPublic: boolean): string {
    return this.implodeHostname(this.urls.api.ws.swap[isPublic ? 'public' : 'private']);
  }

  authenticate(params: Dict = {}) {
    this.checkRequiredCredentials();
    // The request is built in the callback, so its timestamp dates from the moment the login is
    // asked for.
    return this.loginOnce(this.streamUrl(false), () => {
      const timestamp = String(this.milliseconds());
      const nonce = `n_${timestamp}`;
      // The signed text joins path, method, timestamp and nonce without separators, in this order.
      // The same timestamp and nonce must stand in `args`, or the signature will not match them.
      const digest = this.hmac(`/users/self/verifyGET${timestamp}${nonce}`, this.secret!, this.sha256);
      const sign = this.stringToBase64(digest);
      const args = [{ apiKey: this.apiKey, passphrase: this.password, timestamp, nonce, sign }];
      return this.deepExtend({ op: 'login', args }, params);
    });
  }

  override ping() {
    return 'ping';
  }

  override handleMessage(client: StreamClient, message: any) {
    // A plain text frame has none of these properties. It passes every test below and ends without
    // effect.
    const { event, arg } = message;
    // An error does not tell what it answers.
    if (event === 'error') throw this.refusalError(`${this.id} error: ${this.json(message)}`);
    if (event === 'login' || event === 'subscribe') {
      // A login is answered under a fixed id. A subscription is answered under its topic name,
      // rebuilt from the argument that the exchange sends back, so `nameOf` must give the same
      // result for both.
      this.answerRequest(client, event === 'login' ? 'authenticated' : arg && nameOf(arg));
      return;
    }
    const channel = this.safeString(arg, 'channel', '');
    const handler = channel.includes('candle') ? 'handleOHLCV' : handlers[channel as keyof typeof handlers];
    // Frames of an unknown channel and those without data are dropped in silence.
    if (handler && message.data) this[handler](client, message);
  }

  handleTrades(client: StreamClient, { data }: Dict) {
    const trades = this.recordsOf(data).map((raw) => this.parseTrade(raw));
    // Sorting by time makes a batch that comes newest first go into the store oldest first.
    this.keepRecords(client, 'trades', this.sortBy(trades, 'timestamp'));
  }

  /** An update names the one before it; the numbers need not grow. */
  handleOrderBook(client: StreamClient, { arg, action, data }: Dict) {
    const symbol = this.safeSymbol(arg.instId);
    const previous = this.safeInteger(data, 'prevSeqId');
    const update: BookUpdate = {
      bids: data.bids,
      asks: data.asks,
      timestamp: this.safeInteger(data, 'ts'),
      nonce: this.safeInteger(data, 'seqId'),
      // With a `prevSeqId` of 100, a book that stands at 100 may take the update, while one at 98
      // has a gap. Equality is tested, not a step of one. An update that names no predecessor is
      // taken as the next.
      follows: (nonce) => (previous === undefined || previous === nonce ? 'next' : 'gap'),
    };
    this[action === 'snapshot' ? 'replaceBook' : 'updateBook'](client, 'orderbook', symbol, update);
  }

  /** Only a new connection is sure to bring a snapshot. */
  override onBookDropped(client: StreamClient, _topic: Dict, error: Error) {
    // The error goes to the whole connection and not just to the one book, so other feeds on that
    // connection are affected too.
    client.onError(error);
  }

  handleTicker(client: StreamClient, message: Dict) {
    // One frame fills two stores, so whoever waits for bids and asks is served by the same message
    // as whoever waits for the ticker.
    this.handleBidAsk(client, message);
    const tickers = this.safeRecords(message, 'data').map((raw) => this.parseTicker(raw));
    this.keepLatest(client, 'ticker', tickers);
  }

  handleBidAsk(client: StreamClient, { data }: Dict) {
    const prices = this.recordsOf(data).map((raw) => this.parseWsBidAsk(raw));
    this.keepLatest(client, 'bidsasks', prices);
  }

  parseWsBidAsk(raw: Dict, market?: Market): Ticker {
    const ticker = {
      timestamp: this.safeInteger(raw, 'ts'),
      bid: this.safeString(raw, 'bidPrice'),
      bidVolume: this.safeString(raw, 'bidSize'),
      ask: this.safeString(raw, 'askPrice'),
      askVolume: this.safeString(raw, 'askSize'),
      info: raw,
    };
    // The dash lets an id such as BTC-USDT be split into its currencies when no market is known by
    // it.
    return this.safeTicker(ticker, this.safeMarket(this.safeString(raw, 'instId'), market, '-'));
  }

  handleOHLCV(client: StreamClient, { arg, data }: Dict) {
    const market = this.safeMarket(arg.instId);
    const candles = this.itemsOf(data).map((raw) => this.parseOHLCV(raw, market));
    // The timeframe comes from the subscription and not from the channel's name, which holds the
    // exchange's own spelling of the interval.
    this.keepCandles(client, 'ohlcv', market.symbol, client.subscriptions[nameOf(arg)]?.timeframe, candles);
  }

  handleFundingRate(client: StreamClient, { data }: Dict) {
    this.keepLatest(client, 'fundingRate', [this.parseFundingRate(this.recordOf(data))]);
  }

  handleBalance(client: StreamClient, message: Dict) {
    // Without this test a frame that lists no details would be kept as a complete balance and
    // could displace the one that is held.
    if (!Array.isArray(message.data.details)) return;
    this.keepBalance(client, 'balance/swap', this.parseBalance(message), { isComplete: true });
  }

  handleOrders(client: StreamClient, { arg, data }: Dict) {
    const orders = this.recordsOf(data).map((raw) => this.parseOrder(raw));
    // The list is derived from the channel by the same function as in `watchOrdersForSymbols`, so
    // trigger orders reach those who wait for them.
    this.keepRecords(client, listOf(arg.channel), orders);
  }

  handlePositions(client: StreamClient, { data }: Dict) {
    const positions = this.recordsOf(data).map((raw) => this.parsePosition(raw));
    this.keepPositions(client, 'positions', positions);
  }
}

/**
 * 'trades' with the instrument BTC-USDT becomes 'trades:BTC-USDT'; 'account', which has none,
 * stays 'account'.
 */
const nameOf = ({ channel, instId }: Dict): string => (instId ? `${channel}:${instId}` : channel);

const listOf = (channel: string) => (channel === 'orders-algo' ? 'triggerOrders' : 'orders');
