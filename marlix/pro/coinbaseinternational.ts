/*
 * Signs and sends subscriptions for market data, and turns the frames that come back into tickers,
 * trades, books, candles and funding rates. A watch method names a cache and passes a callback,
 * through which `subscribe` builds one signed request for the feeds that are new. Frames enter at
 * `handleMessage`, which deals with errors first and then picks a handler by the frame's channel.
 * Watcher and handler meet only in the cache name, such as `orderbook` or `ticker/LEVEL1`, so both
 * sides must spell it alike.
 */
import { lacks, supports } from '../base/capabilities.ts';
import { ArgumentsRequired, AuthenticationError, ExchangeError, NotSupported } from '../base/errors.ts';
import type { Dict, FundingRate, Int, Market, Strings, Ticker, Trade } from '../base/records.ts';
import type { Deferred } from '../base/ws/deferred.ts';
import type { Feed } from '../base/ws/feeds.ts';
import type { OrderBook } from '../base/ws/orderBook.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import { coinbaseinternational as coinbaseinternationalRest } from '../exchanges/coinbaseinternational/index.ts';
import { signWithBase64Secret } from '../protocols/signatures/passphrase.ts';

/**
 * Keys are compared with the whole `channel` of a frame. Candle channels are absent because
 * `handleMessage` recognises them by a part of their name.
 */
const handlers = {
  INSTRUMENTS: 'handleInstrument',
  LEVEL1: 'handleTicker',
  RISK: 'handleTicker',
  MATCH: 'handleTrade',
  LEVEL2: 'handleOrderBook',
  FUNDING: 'handleFundingRate',
} as const;

/**
 * Read in both directions: `watchOHLCV` goes from timeframe to channel, `handleOHLCV` from channel
 * back to timeframe. Two timeframes with one channel would make the way back ambiguous.
 */
const candleChannels = {
  '1m': 'CANDLES_ONE_MINUTE',
  '5m': 'CANDLES_FIVE_MINUTES',
  '30m': 'CANDLES_THIRTY_MINUTES',
  '1h': 'CANDLES_ONE_HOUR',
  '2h': 'CANDLES_TWO_HOURS',
  '1d': 'CANDLES_ONE_DAY',
};

/** Coinbase International streams market data only, and still wants every subscription signed. */
export class coinbaseinternational extends coinbaseinternationalRest {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: {
        ...supports(`
          ws watchFundingRate watchFundingRates watchOHLCV watchOrderBook watchOrderBookForSymbols watchTicker
          watchTickers watchTrades watchTradesForSymbols`),
        ...lacks(`
          cancelAllOrdersWs cancelOrdersWs cancelOrderWs createOrderWs editOrderWs fetchBalanceWs
          fetchMyTradesWs fetchOrdersWs fetchOrderWs watchBalance watchMyTrades watchOHLCVForSymbols
          watchOrders watchOrdersForSymbols watchPositions`),
      },
      urls: {
        api: { ws: 'wss://ws-md.international.coinbase.com' },
        test: { ws: 'wss://ws-md.n5e2.coinbase.com' },
      },
      options: {
        watchTicker: { channel: 'LEVEL1' },
        timeframes: candleChannels,
        tradesLimit: 1000,
        ordersLimit: 1000,
        myTradesLimit: 1000,
      },
      exceptions: { exact: { 'Unable to authenticate': AuthenticationError } },
    });
  }

  /** The setting `channel` chooses between best prices ("LEVEL1") and volumes ("INSTRUMENTS"). */
  override async watchTicker(symbol: string, params: Dict = {}) {
    // The channel becomes part of the cache name, so best prices and volumes of one symbol do not
    // overwrite each other. With "INSTRUMENTS" the caller waits on `ticker/INSTRUMENTS`, which
    // `handleInstrument` fills.
    const [channel, query] = this.handleOptionAndParams(params, 'watchTicker', 'channel', 'LEVEL1');
    return this.watchLatest(`ticker/${channel}`, symbol, (feeds) => this.subscribe(channel, feeds, query));
  }

  /** Without symbols: those of all active markets. Reads `channel` as `watchTicker` does. */
  override async watchTickers(symbols?: Strings, params: Dict = {}) {
    // Loading comes first because `getActiveSymbols` reads `this.symbols` without a check for
    // null.
    await this.loadMarkets();
    const [channel, query] = this.handleOptionAndParams(params, 'watchTickers', 'channel', 'LEVEL1');
    const subscribe = (feeds: Feed[]) => this.subscribe(channel, feeds, query);
    return this.watchLatestForSymbols(`ticker/${channel}`, symbols ?? this.getActiveSymbols(), subscribe, {
      orAll: true,
    });
  }

  /**
   * Keeps a market only if `active` is truthy, so one whose state is undefined is left out too.
   */
  getActiveSymbols(): string[] {
    return this.symbols!.filter((symbol) => this.market(symbol).active);
  }

  override async watchTradesForSymbols(symbols: string[], since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols, undefined, false, true, true);
    return this.watchRecords('trades', wanted, since, limit, (feeds) =>
      this.subscribe('MATCH', feeds, params),
    );
  }

  /** Without symbols: those of all markets. A book has at most the levels of the option `watchOrderBookLimit`. */
  override async watchOrderBookForSymbols(symbols?: Strings, limit?: Int, params: Dict = {}) {
    // A missing list and an empty one both mean all markets. Unlike in `watchTickers`, inactive
    // markets are included.
    const wanted = symbols?.length ? symbols : Object.keys(await this.loadMarkets());
    // `||` makes a limit of 0 count as no limit. With the option at 1000, a limit of 50 gives 50,
    // one of 5000 gives 1000, and none gives min(Infinity, 1000) = 1000.
    const levels = Math.min(limit || Infinity, this.safeInteger(this.options, 'watchOrderBookLimit', 1000));
    const subscribe = (feeds: Feed[]) => this.subscribe('LEVEL2', feeds, params);
    return this.watchBooks('orderbook', wanted, levels, subscribe, params);
  }

  override async watchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    // A timeframe that the table lacks is taken for the channel name itself. `handleOHLCV` falls
    // back in the same way, so candles of an unlisted channel are stored under the name they are
    // watched by.
    const channel = this.safeString(this.options.timeframes, timeframe, timeframe);
    return this.watchCandles('ohlcv', symbol, timeframe, since, limit, (feeds) =>
      this.subscribe(channel, feeds, params),
    );
  }

  /** An empty list stands for all markets. */
  override async watchFundingRates(symbols?: Strings, params: Dict = {}) {
    // Subscribing to everything must be asked for explicitly: a missing list is refused, an empty
    // one passes.
    if (!symbols) throw new ArgumentsRequired(`${this.id} watchFundingRates() requires an array of symbols`);
    const wanted = symbols.length > 0 ? symbols : Object.keys(await this.loadMarkets());
    return this.watchLatestForSymbols<FundingRate>('fundingRate', wanted, (feeds) =>
      this.subscribe('FUNDING', feeds, params),
    );
  }

  /**
   * Makes one topic for each feed, but the message built in the callback names only the markets of
   * the topics just added. It is signed when it is built, so its time belongs to that very
   * message.
   */
  subscribe(channel: string, feeds: Feed[], params: Dict): Deferred {
    this.checkRequiredCredentials();
    const url = this.urls.api.ws;
    if (!url) throw new NotSupported(`${this.id} is not supported in sandbox environment`);
    // For a market with the id "BTC-PERP" the name is "LEVEL2::BTC-PERP". A feed without a market
    // gets "LEVEL2::", which stands for the channel as a whole.
    const topics = feeds.map((feed) => ({ ...feed, name: `${channel}::${feed.market?.id ?? ''}` }));
    return this.subscribeTopics(url, topics, (added) => {
      // One value serves both the `time` member and the signed text. Calling `nonce` twice could
      // give two different times, and the signature would not fit the message.
      const time = String(this.nonce());
      // Feeds without a market add nothing here. If no id is left, `product_ids` is undefined and
      // JSON omits it.
      const ids = added.flatMap(({ market }) => market?.id ?? []);
      // `params` is spread last, so callers can replace any member. The signature is not computed
      // again for a replaced `time`, `key` or `passphrase`.
      return {
        type: 'SUBSCRIBE',
        channels: [channel],
        time,
        key: this.apiKey,
        passphrase: this.password,
        signature: signWithBase64Secret(this, `${time}${this.apiKey}CBINTLMD${this.password}`),
        product_ids: ids.length > 0 ? ids : undefined,
        ...params,
      };
    });
  }

  override handleMessage(client: StreamClient, message: Dict) {
    // Runs before the dispatch, so that an error it throws keeps the frame from reaching a
    // handler.
    this.handleErrorMessage(client, message);
    const channel = this.safeString(message, 'channel', '');
    // "CANDLES_ONE_HOUR" and its like share one handler, whatever the timeframe. A frame whose
    // channel has no entry, or that names none, is ignored.
    const handler = channel.includes('CANDLES') ? 'handleOHLCV' : handlers[channel as keyof typeof handlers];
    if (handler) this[handler](client, message);
  }

  /** An error does not tell what it answers, so it fails everybody who waits. */
  handleErrorMessage(_client: StreamClient, { type, message = '', reason = '' }: Dict) {
    if (type === 'error') throw new ExchangeError(message);
    if (type !== 'REJECT') return;
    // The reason "Unable to authenticate" meets the `exact` entry in `describe` and becomes an
    // `AuthenticationError`.
    this.throwMatchedException(`${this.id} ${message}${reason}`, { exact: reason, broad: reason });
  }

  /**
   * The cache name comes from the frame, not from a constant, because LEVEL1 and RISK both arrive
   * here and are kept apart.
   */
  handleTicker(client: StreamClient, message: Dict) {
    this.keepLatest(client, `ticker/${message.channel}`, [this.parseWsTicker(message)]);
  }

  /**
   * Yields best prices and their amounts only. They stay strings, so no digits are lost before
   * `safeTicker` gets them.
   */
  parseWsTicker(raw: Dict, market?: Market): Ticker {
    const ticker = {
      ...this.timeOf(raw),
      bid: this.safeString(raw, 'bid_price'),
      bidVolume: this.safeString(raw, 'bid_qty'),
      ask: this.safeString(raw, 'ask_price'),
      askVolume: this.safeString(raw, 'ask_qty'),
      info: raw,
    };
    return this.safeTicker(ticker, this.marketOf(raw, market));
  }

  handleInstrument(client: StreamClient, message: Dict) {
    this.keepLatest(client, 'ticker/INSTRUMENTS', [this.parseWsInstrument(message)]);
  }

  parseWsInstrument(raw: Dict, market?: Market): Ticker {
    // Either spelling of the 24-hour members is accepted. Quantity is counted in the base
    // currency, volume in the quote currency.
    const ticker = {
      ...this.timeOf(raw),
      baseVolume: this.safeString2(raw, 'total_24_hour_quantity', 'total24_hour_quantity'),
      quoteVolume: this.safeString2(raw, 'total_24_hour_volume', 'total24_hour_volume'),
      info: raw,
    };
    return this.safeTicker(ticker, this.marketOf(raw, market));
  }

  handleTrade(client: StreamClient, message: Dict) {
    this.keepRecords(client, 'trades', [this.parseWsTrade(message)]);
  }

  override parseWsTrade(raw: Dict, market?: Market): Trade {
    // The id may stand in `symbol` or in `product_id`. `marketOf` reads only the second, which is
    // why it is not used here.
    const own = this.safeMarket(this.safeString2(raw, 'symbol', 'product_id'), market);
    return this.safeTrade(
      {
        id: this.safeString(raw, 'match_id'),
        ...this.timeOf(raw),
        symbol: own.symbol,
        // So the exchange spells it.
        side: this.safeStringLower(raw, 'agressor_side'),
        price: this.safeString(raw, 'trade_price'),
        amount: this.safeString(raw, 'trade_qty'),
        info: raw,
      },
      own,
    );
  }

  handleOHLCV(client: StreamClient, message: Dict) {
    const market = this.marketOf(message);
    // The channel is translated back, for example "CANDLES_ONE_HOUR" to "1h", since watchers wait
    // under the timeframe.
    const timeframe = this.findTimeframe(message.channel, this.options.timeframes) ?? message.channel;
    const candles = this.safeRecords(message, 'candles').map((raw) => this.parseOHLCV(raw, market));
    this.keepCandles(client, 'ohlcv', market.symbol, timeframe, candles);
  }

  /** The sequence number is kept, but not checked. */
  handleOrderBook(client: StreamClient, message: Dict) {
    const { type, bids, asks, changes } = message;
    const { symbol } = this.marketOf(message);
    const stamps = { timestamp: this.parse8601(message.time), nonce: this.safeInteger(message, 'sequence') };
    // A snapshot carries full `bids` and `asks` and discards the old book. Every other type is
    // treated as a list of `changes` to the book already held.
    if (type === 'SNAPSHOT') this.replaceBook(client, 'orderbook', symbol, { bids, asks, ...stamps });
    else this.updateBook(client, 'orderbook', symbol, { changes, ...stamps });
  }

  override handleDelta(book: OrderBook, change: any[]) {
    // Index 0 of a change holds the side, so the level itself begins at index 1: ["BUY", "100",
    // "2"] goes to the bids. Any side but "buy", in whatever case, counts as an ask.
    const side = this.safeStringLower(change, 0) === 'buy' ? book.bids : book.asks;
    this.handleDeltasWithKeys(side, [change], 1, 2, 3);
  }

  /** Only a new connection is sure to bring a snapshot. */
  override onBookDropped(client: StreamClient, _topic: Dict, error: Error) {
    // The error therefore goes to the whole client, not only to the topic whose book was dropped.
    client.onError(error);
  }

  /**
   * The parser is inherited, so a change to it in the parent class also affects this stream.
   */
  handleFundingRate(client: StreamClient, message: Dict) {
    this.keepLatest(client, 'fundingRate', [this.parseFundingRate(message, this.marketOf(message))]);
  }

  private marketOf(raw: Dict, market?: Market): Market {
    return this.safeMarket(this.safeString(raw, 'product_id'), market);
  }

  /**
   * Returns one instant in two forms, ready to be spread into a record: "1970-01-01T00:00:01Z"
   * also gives the timestamp 1000.
   */
  private timeOf(raw: Dict) {
    const datetime = this.safeString(raw, 'time');
    return { timestamp: this.parse8601(datetime), datetime };
  }
}
