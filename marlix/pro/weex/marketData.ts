/*
 * Streams Weex's public market data. Watch methods turn symbols into topics named by market id and
 * channel, and subscribe them on the spot or the contract address; unwatch methods find the held
 * topics again by stream name and symbol. Handlers work out the market from the connection and the
 * frame's `s`, parse the entries and keep them under the stream name used to watch. One call uses
 * one address, which is why symbols of mixed types are refused before a message is sent.
 */
import { BadRequest, NotSupported } from '../../base/errors.ts';
import type { Dict, Int, Market, OHLCV, Strings, Ticker, Trade } from '../../base/records.ts';
import type { CandleFeed, MarketFeed, Stream } from '../../base/ws/feeds.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { WeexStreamCore } from './core.ts';

/**
 * Stands in the topic when no price type was chosen, as on spot. It equals the default that the
 * description sets for the candle options.
 */
const USUAL_PRICE_TYPE = 'LAST_PRICE';

/** Tickers, best prices, trades, candles and order books. The symbols of one call are all spot or all swaps. */
export class WeexStreamMarketData extends WeexStreamCore {
  subscribePublic(feeds: MarketFeed[], channel: string, params: Dict) {
    // The check comes first because the address is taken from the first feed alone. A swap among
    // spot symbols would otherwise be subscribed on the wrong connection.
    this.requireOneType(feeds);
    const topics = feeds.map((feed) => ({ ...feed, name: `${feed.market.id}@${channel}` }));
    return this.watchTopics(this.urlOf(feeds[0]!.market.type, 'public'), topics, params);
  }

  private async unWatchPublic(stream: Stream, symbols: Strings, params: Dict) {
    // Feeds are made from markets, so these must be loaded first.
    await this.loadMarkets();
    const feeds = this.marketFeedsOf(stream, symbols);
    this.requireOneType(feeds);
    return this.unWatchTopics(feeds, params);
  }

  private requireOneType(feeds: MarketFeed[]) {
    const symbols = feeds.map(({ symbol }) => symbol);
    // Called for its check alone; the result is not used.
    this.marketSymbols(symbols, undefined, false, true);
  }

  override async watchTickers(symbols?: Strings, params: Dict = {}) {
    return this.watchLatestForSymbols('ticker', symbols, (feeds) =>
      this.subscribePublic(feeds, 'ticker', params),
    );
  }

  override async unWatchTickers(symbols?: Strings, params: Dict = {}): Promise<unknown> {
    return this.unWatchPublic('ticker', symbols, params);
  }

  handleTicker(client: StreamClient, message: Dict) {
    const [raw] = this.safeRecords(message, 'd');
    const market = this.getMarketFromClientAndMessage(client, message);
    // Takes the first entry of the frame. An empty list gives undefined, and then the held ticker
    // stays.
    if (raw) this.keepLatest(client, 'ticker', [this.parseWsTicker(raw, market)]);
  }

  /**
   * Case matters in these keys: `c` is the closing price and `C` the time, `b` the bid price and
   * `B` its size.
   */
  parseWsTicker(raw: Dict, market: Market): Ticker {
    const ticker = {
      ...this.bestPricesOf(raw),
      timestamp: this.safeInteger(raw, 'C'),
      close: this.safeString(raw, 'c'),
      high: this.safeString(raw, 'h'),
      low: this.safeString(raw, 'l'),
      vwap: this.safeString(raw, 'w'),
      average: this.safeString(raw, 'w'),
      open: this.safeString(raw, 'o'),
      previousClose: this.safeString(raw, 'x'),
      change: this.safeString(raw, 'p'),
      baseVolume: this.safeString(raw, 'v'),
      quoteVolume: this.safeString(raw, 'q'),
      markPrice: this.safeString(raw, 'm'),
      indexPrice: this.safeString(raw, 'i'),
    };
    return this.safeTicker(ticker, market);
  }

  /**
   * Serves both ticker entries and `bookTicker` frames, which use the same four keys.
   */
  private bestPricesOf(raw: Dict) {
    return {
      bid: this.safeString(raw, 'b'),
      bidVolume: this.safeString(raw, 'B'),
      ask: this.safeString(raw, 'a'),
      askVolume: this.safeString(raw, 'A'),
      info: raw,
    };
  }

  override async watchBidsAsks(symbols?: Strings, params: Dict = {}) {
    // Must come before the subscription, so that a contract symbol fails without a message being
    // sent.
    await this.requireSpot('watchBidsAsks', symbols);
    return this.watchLatestForSymbols('bidsasks', symbols, (feeds) =>
      this.subscribePublic(feeds, 'bookTicker', params),
    );
  }

  override async unWatchBidsAsks(symbols?: Strings, params: Dict = {}): Promise<unknown> {
    await this.requireSpot('unWatchBidsAsks', symbols);
    return this.unWatchPublic('bidsasks', symbols, params);
  }

  private async requireSpot(methodName: string, symbols: Strings) {
    await this.loadMarkets();
    // The `?.` lets a call pass when no market comes from its symbols.
    if (this.getMarketFromSymbols(symbols)?.contract) {
      throw new NotSupported(`${this.id} ${methodName} is supported for spot markets only`);
    }
  }

  handleBidAsk(client: StreamClient, message: Dict) {
    const market = this.getMarketFromClientAndMessage(client, message);
    // The prices lie on the frame itself and not in a list `d`, so the message is parsed directly.
    this.keepLatest(client, 'bidsasks', [this.parseWsBidAsk(message, market)]);
  }

  parseWsBidAsk(message: Dict, market: Market): Ticker {
    return this.safeTicker(
      { ...this.bestPricesOf(message), timestamp: this.safeInteger(message, 'E') },
      market,
    );
  }

  override async watchTradesForSymbols(symbols: string[], since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords('trades', symbols, since, limit, (feeds) =>
      this.subscribePublic(feeds, 'trade', params),
    );
  }

  override async unWatchTradesForSymbols(symbols: string[], params: Dict = {}): Promise<unknown> {
    return this.unWatchPublic('trades', symbols, params);
  }

  handleTrade(client: StreamClient, message: Dict) {
    const market = this.getMarketFromClientAndMessage(client, message);
    const trades = this.safeRecords(message, 'd').map((raw) => this.parseWsTrade(raw, market));
    // A frame may bring several trades, as a snapshot does. They are sorted by time before they
    // join the kept ones, so that a batch goes in from oldest to newest.
    this.keepRecords(client, 'trades', this.sortBy(trades, 'timestamp'));
  }

  override parseWsTrade(raw: Dict, market?: Market): Trade {
    // Here `t` is the trade's id and `T` its time, whereas in candles `t` is the time.
    const trade = {
      id: this.safeString(raw, 't'),
      timestamp: this.safeInteger(raw, 'T'),
      symbol: market?.symbol,
      price: this.safeString(raw, 'p'),
      amount: this.safeString(raw, 'q'),
      cost: this.safeString(raw, 'v'),
      info: raw,
    };
    return this.safeTrade(trade, market);
  }

  override watchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    // The caller's name makes the shared method read the options of `watchOHLCV` and name it in
    // errors. It stands before the spread, so a name already in `params` wins; `topicMessage`
    // removes it before sending.
    return super.watchOHLCV(symbol, timeframe, since, limit, { callerMethodName: 'watchOHLCV', ...params });
  }

  /** On swaps the parameter `price` chooses another price type, such as "MARK_PRICE". */
  override async watchOHLCVForSymbols(pairs: string[][], since?: Int, limit?: Int, params: Dict = {}) {
    const caller = this.safeString(params, 'callerMethodName', 'watchOHLCVForSymbols');
    return this.watchCandlesForSymbols('ohlcv', pairs, since, limit, (feeds) => {
      const type = this.typeOfPairs(caller, feeds);
      // For the swap id BTCUSDT, a timeframe translated to `1m` and the price "MARK_PRICE", the
      // topic is `BTCUSDT@kline_1m` with `only` set to "MARK_PRICE". `topicMessage` joins them
      // into `BTCUSDT@kline_1m_MARK_PRICE`. On spot `priceType` is undefined, and the usual one
      // takes its place.
      const [priceType, rest] = this.priceTypeOf(caller, type, params);
      // A candle does not tell its price type, so a second one would be mixed into the first.
      const topics = feeds.map((feed) => ({
        ...feed,
        name: `${feed.market.id}@kline_${this.translate(this.timeframes, feed.timeframe)}`,
        only: priceType ?? USUAL_PRICE_TYPE,
      }));
      return this.watchTopics(this.urlOf(type, 'public'), topics, rest);
    });
  }

  override unWatchOHLCV(symbol: string, timeframe = '1m', params: Dict = {}) {
    return super.unWatchOHLCV(symbol, timeframe, { callerMethodName: 'unWatchOHLCV', ...params });
  }

  /** Ends the price type that was subscribed; with the parameter `price` only that one. */
  override async unWatchOHLCVForSymbols(pairs: string[][], params: Dict = {}): Promise<unknown> {
    // Leaves early, because `typeOfPairs` reads the first feed and needs at least one.
    if (!pairs?.length) return this.nothingToWatch();
    await this.loadMarkets();
    const caller = this.safeString(params, 'callerMethodName', 'unWatchOHLCVForSymbols');
    const feeds = this.candleFeedsOf('ohlcv', pairs);
    const [priceType, rest] = this.priceTypeOf(caller, this.typeOfPairs(caller, feeds), params);
    // Without a price type the test compares `only` with itself, so the held topic matches
    // whatever its type. With "MARK_PRICE", a topic held for "LAST_PRICE" is left alone.
    return this.unWatchTopics(feeds, rest, ({ only }) => only === (priceType ?? only));
  }

  /**
   * Expects at least one feed. The common type is returned because it chooses the address and
   * whether a price type applies.
   */
  private typeOfPairs(caller: string, feeds: CandleFeed[]): string {
    const { type } = feeds[0]!.market;
    if (feeds.every(({ market }) => market.type === type)) return type;
    throw new BadRequest(`${this.id} ${caller} market symbols must be of the same type`);
  }

  private priceTypeOf(caller: string, type: string, params: Dict): [priceType: string | undefined, Dict] {
    // Spot has no choice of price type, so `params` go back untouched. On swaps the parameter
    // `price` is read, with the option `priceType` of the calling method behind it.
    if (type === 'spot') return [undefined, params];
    return this.handleOptionAndParams2(params, caller, 'price', 'priceType');
  }

  handleOHLCV(client: StreamClient, message: Dict) {
    const { symbol } = this.getMarketFromClientAndMessage(client, message);
    const entries = this.safeRecords(message, 'd');
    // The first entry's interval is taken for the whole frame.
    const timeframe = this.findTimeframe(this.safeString(entries[0], 'i'));
    this.keepCandles(client, 'ohlcv', symbol, timeframe, this.parseWsOHLCVs(entries));
  }

  override parseWsOHLCV(raw: Dict, market?: Market): OHLCV {
    // The order of the keys is the order of the candle: time, open, high, low, close, volume.
    // Changing it would silently swap the values.
    const values = ['o', 'h', 'l', 'c', 'v'].map((key) => this.safeNumber(raw, key));
    return [this.safeInteger(raw, 't'), ...values] as OHLCV;
  }

  /** The parameter `depth` is how deep the exchange sends; `limit` cuts what the caller gets. */
  override watchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    return this.watchDepth('watchOrderBook', [symbol], limit, params);
  }

  override watchOrderBookForSymbols(symbols: string[], limit?: Int, params: Dict = {}) {
    return this.watchDepth('watchOrderBookForSymbols', symbols, limit, params);
  }

  private watchDepth(caller: string, symbols: string[], limit: Int, params: Dict) {
    // The depth is settled when the subscription is made: '200' gives the channel `depth200` and a
    // topic such as `BTCUSDT@depth200`. The caller's name decides which method's options apply.
    const subscribe = (feeds: MarketFeed[]) => {
      const [depth, rest] = this.handleOptionAndParams(params, caller, 'depth', '200');
      return this.subscribePublic(feeds, `depth${depth}`, rest);
    };
    return this.watchBooks('orderbook', symbols, limit, subscribe, params);
  }

  /** Ends the depth that was subscribed. */
  override async unWatchOrderBookForSymbols(symbols: string[], params: Dict = {}): Promise<unknown> {
    // The held topic already knows its depth. Left in, the parameter would be merged into the
    // message that unsubscribes.
    return this.unWatchPublic('orderbook', symbols, this.omit(params, 'depth'));
  }

  /** Updates apply as they come. */
  handleOrderBook(client: StreamClient, message: Dict) {
    const { symbol } = this.getMarketFromClientAndMessage(client, message);
    // A snapshot replaces the held book, and other frames are applied to it as changes. `u` is
    // kept as the book's nonce.
    this[message.e === 'depthSnapshot' ? 'replaceBook' : 'updateBook'](client, 'orderbook', symbol, {
      bids: message.b,
      asks: message.a,
      timestamp: this.safeInteger(message, 'E'),
      nonce: this.safeInteger(message, 'u'),
    });
  }
}
