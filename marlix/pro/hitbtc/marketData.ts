/*
 * Builds the public subscriptions and turns their frames into unified records. Each watch method
 * completes a channel name and gives a callback around `subscribePublic` to a base watcher, under
 * a store name such as "ticker" or "bidsasks". The handler for that channel later keeps its parsed
 * records under the same store name, and so the two must agree. Frames are read through
 * `byMarket`, which pairs each entry with its market. Candles also depend on the key from
 * `topicName`, under which their subscription is found again.
 */
import type { Dict, Int, Market, OHLCV, Strings, Ticker, Trade } from '../../base/records.ts';
import type { Feed } from '../../base/ws/feeds.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { HitbtcStreamCore } from './core.ts';

/** Tickers, best prices, trades, candles and books. A frame holds its records by the ids of their markets. */
export class HitbtcStreamMarketData extends HitbtcStreamCore {
  /** One message names all the new markets of a channel; "*" stands for all there are. */
  subscribePublic(channel: string, feeds: Feed[], params: Dict) {
    // The name joins channel and market, as "ticker/1s BTCUSDT". A feed without a market becomes
    // "ticker/1s *".
    const topics = feeds.map((feed) => {
      const marketId = feed.market?.id ?? '*';
      return { ...feed, marketId, name: topicName(channel, marketId) };
    });
    // The caller's params are merged deeply, so a nested `params` joins `symbols` instead of
    // replacing it. The id is merged last, and nothing from the caller can displace it.
    return this.subscribeTopics(this.urls.api.ws.public, topics, (added, id) => {
      const symbols = added.map(({ marketId }) => marketId);
      return this.deepExtend({ method: 'subscribe', ch: channel, params: { symbols } }, params, { id });
    });
  }

  /** Reads `params.method`, the channel, else the option of `watchTicker`; and `params.speed`, by default "1s". */
  override async watchTickers(symbols?: Strings, params: Dict = {}) {
    // `speed` is taken out here because it belongs in the channel name: "ticker/{speed}" with the
    // default becomes "ticker/1s". What is left in `query` goes into the message.
    const [method, { speed = '1s', ...query }] = this.channelOf(
      'watchTicker',
      params,
      'ticker/{speed}/batch',
    );
    const subscribe = (feeds: Feed[]) =>
      this.subscribePublic(this.implodeParams(method, { speed }), feeds, query);
    return this.watchLatestForSymbols('ticker', symbols, subscribe, { orAll: true });
  }

  /** Reads `params.method`, the channel, and `params.speed`, by default "100ms". */
  override async watchBidsAsks(symbols?: Strings, params: Dict = {}) {
    const usual = 'orderbook/top/{speed}/batch';
    const [method, { speed = '100ms', ...query }] = this.channelOf('watchBidsAsks', params, usual);
    return this.watchLatestForSymbols('bidsasks', symbols, (feeds) =>
      this.subscribePublic(this.implodeParams(method, { speed }), feeds, query),
    );
  }

  /**
   * Reads `params.method`, the channel, and for "orderbook/{depth}/{speed}" also `params.depth` (20) and `params.speed`
   * (100, in milliseconds).
   */
  override async watchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    const [method, others] = this.channelOf('watchOrderBook', params, 'orderbook/full');
    const { depth = '20', speed = '100', ...query } = others;
    // With the defaults, "orderbook/{depth}/{speed}" becomes "orderbook/D20/100ms".
    // "orderbook/full" has no placeholders and stays as it is.
    const channel = this.implodeParams(method, { depth: `D${depth}`, speed: `${speed}ms` });
    return this.watchBooks('orderbook', symbol, limit, (feeds) =>
      this.subscribePublic(channel, feeds, query),
    );
  }

  /**
   * The pattern comes back with its placeholders unfilled. `method` has to leave the params, since
   * `subscribePublic` merges them over its message, where it would replace "subscribe".
   */
  private channelOf(methodName: string, params: Dict, usual: string): [method: string, params: Dict] {
    return this.handleOptionAndParams(params, methodName, 'method', usual);
  }

  override async watchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords('trades', symbol, since, limit, (feeds) =>
      this.subscribePublic('trades', feeds, { limit, ...params }),
    );
  }

  /**
   * The limit is nested under `params` to stand beside `symbols` in the message.
   */
  override async watchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    const channel = `candles/${this.translate(this.timeframes, timeframe)}`;
    return this.watchCandles('ohlcv', symbol, timeframe, since, limit, (feeds) =>
      this.subscribePublic(channel, feeds, this.deepExtend({ params: { limit } }, params)),
    );
  }

  handleTicker(client: StreamClient, { data }: Dict) {
    const tickers = this.byMarket(data).map(([market, raw]) => this.parseWsTicker(raw, market));
    this.keepLatest(client, 'ticker', tickers);
  }

  /**
   * The case of the keys matters in the prices that both ticker parsers share: `b` is the bid and
   * `B` its volume.
   */
  parseWsTicker(raw: Dict, market: Market): Ticker {
    const ticker = {
      ...this.bestPricesOf(raw, market),
      high: this.safeString(raw, 'h'),
      low: this.safeString(raw, 'l'),
      open: this.safeString(raw, 'o'),
      close: this.safeString(raw, 'c'),
      baseVolume: this.safeString(raw, 'v'),
      quoteVolume: this.safeString(raw, 'q'),
    };
    return this.safeTicker(ticker, market);
  }

  /**
   * Best prices have a store of their own, so these shorter records do not mix with the full
   * tickers.
   */
  handleBidAsk(client: StreamClient, { data }: Dict) {
    const tickers = this.byMarket(data).map(([market, raw]) => this.parseWsBidAsk(raw, market));
    this.keepLatest(client, 'bidsasks', tickers);
  }

  parseWsBidAsk(raw: Dict, market: Market): Ticker {
    return this.safeTicker(this.bestPricesOf(raw, market), market);
  }

  private bestPricesOf(raw: Dict, { symbol }: Market): Dict {
    return {
      symbol,
      timestamp: this.safeInteger(raw, 't'),
      bid: this.safeString(raw, 'b'),
      bidVolume: this.safeString(raw, 'B'),
      ask: this.safeString(raw, 'a'),
      askVolume: this.safeString(raw, 'A'),
      info: raw,
    };
  }

  /** The channels with a depth bring whole books, under `data`. */
  handleOrderBook(client: StreamClient, { data, snapshot = data, update }: Dict) {
    // A frame with `data` alone counts as a snapshot through the default above, and replaces the
    // book. One with `update` alone changes the book that is kept.
    for (const [{ symbol }, raw] of this.byMarket(snapshot ?? update)) {
      this[snapshot ? 'replaceBook' : 'updateBook'](client, 'orderbook', symbol, {
        bids: raw.b,
        asks: raw.a,
        timestamp: this.safeInteger(raw, 't'),
        nonce: this.safeInteger(raw, 's'),
      });
    }
  }

  /** Without an unsubscription, only a new connection is sure to bring a snapshot. */
  override onBookDropped(client: StreamClient, _topic: Dict, error: Error) {
    // The error goes to the whole client, and the public channels here share one address, so it
    // concerns more than the one book.
    client.onError(error);
  }

  /**
   * Snapshots and updates are treated alike. The lists of several markets are joined, so one frame
   * leads to one call of `keepRecords`.
   */
  handleTrades(client: StreamClient, { snapshot, update }: Dict) {
    const trades = this.byMarket(snapshot ?? update).flatMap(([market, list]) =>
      this.parseWsTrades(this.recordsOf(list), market),
    );
    this.keepRecords(client, 'trades', trades);
  }

  override parseWsTrade(raw: Dict, market?: Market): Trade {
    const trade = {
      id: this.safeString(raw, 'i'),
      timestamp: this.safeInteger(raw, 't'),
      symbol: market?.symbol,
      side: this.safeString(raw, 's'),
      price: this.safeString(raw, 'p'),
      amount: this.safeString(raw, 'q'),
      info: raw,
    };
    return this.safeTrade(trade, market);
  }

  handleOHLCV(client: StreamClient, { ch, snapshot, update }: Dict) {
    for (const [market, list] of this.byMarket(snapshot ?? update)) {
      // The channel holds the exchange's own word for the timeframe. The unified one is read from
      // the subscription instead, under the key that `subscribePublic` made; without such a
      // subscription it is undefined.
      const timeframe = client.subscriptions[topicName(ch, market.id)]?.timeframe;
      this.keepCandles(client, 'ohlcv', market.symbol, timeframe, this.parseWsOHLCVs(this.recordsOf(list)));
    }
  }

  /**
   * Candles are read by position: time, open, high, low, close, volume. A missing value keeps its
   * place, so the others do not shift.
   */
  override parseWsOHLCV(raw: Dict, market?: Market): OHLCV {
    const values = ['o', 'h', 'l', 'c', 'v'].map((key) => this.safeNumber(raw, key));
    return [this.safeInteger(raw, 't'), ...values] as OHLCV;
  }

  /**
   * A payload that is no dictionary, such as an absent one, gives an empty list, and the handlers
   * then have nothing to loop over. Entries may be records or lists, depending on the channel.
   */
  private byMarket(payload: unknown): [Market, any][] {
    return Object.entries(this.isDictionary(payload) ? payload : {})
      .filter(([, entry]) => this.isObject(entry))
      .map(([id, entry]) => [this.safeMarket(id), entry]);
  }
}

/**
 * Subscribing and `handleOHLCV` must build this key alike, or candles lose their timeframe.
 */
const topicName = (channel: string, marketId: string) => `${channel} ${marketId}`;
