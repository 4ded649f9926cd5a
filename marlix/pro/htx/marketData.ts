/*
 * Subscribes to public HTX data and files the frames that come back. Each watch method gives a
 * shared base method a callback that turns feeds into a channel name and sends the subscription;
 * the unwatch methods look up the same feeds and send one message for each. The handlers pass a
 * frame and its topic to the keepers that store the result. Order books are the special case:
 * contracts get theirs from the stream alone, while spot books use a separate connection and join
 * a requested snapshot to the updates parked meanwhile.
 */
import { BadRequest, ExchangeError, InvalidNonce } from '../../base/errors.ts';
import type { Dict, Int, Market, Trade } from '../../base/records.ts';
import type { BookSnapshot, BookUpdate } from '../../base/ws/bookUpdates.ts';
import type { Ending, MarketFeed } from '../../base/ws/feeds.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import {
  candleTopic,
  keepCandle,
  keepTicker,
  keepTrades,
  spotBookTopic,
  spotBookUpdate,
  subscribeChannel,
  TICKER_CHANNEL,
  topicOn,
  TRADE_CHANNEL,
  type MarketTopic,
} from '../../protocols/htx/streams.ts';
import { HtxStreamCore } from './core.ts';

/**
 * `watchOrderBook` refuses other depths before it subscribes, since the number becomes part of the
 * channel name.
 */
const offeredDepths = new Set([5, 20, 150, 400]);
/**
 * Added to both the subscription and the unsubscription of contract books. It is spread after the
 * caller's params, so they cannot replace it.
 */
const incremental = { data_type: 'incremental' };

/** The exchange takes one request for a snapshot in this time. */
const SNAPSHOT_SPACING_MS = 1000;

/** Tickers, trades, candles and order books. */
export class HtxStreamMarketData extends HtxStreamCore {
  /**
   * The market of the topic picks the connection, so a topic must carry the market it was made
   * for.
   */
  subscribePublic(topic: MarketTopic, params: Dict) {
    const { type, linear } = topic.market;
    return subscribeChannel(this, this.getUrlByMarketType(type, linear), topic, params);
  }

  unsubscribePublic(feeds: Ending[], params: Dict) {
    // The message names only the first topic it is given, so `perMessage` must stay 1; with a
    // larger number the other topics would never be named. The caller's params come last and can
    // override `id`.
    return this.unsubscribeTopics(feeds, ([topic], id) => ({ unsub: topic!.name, id, ...params }), {
      perMessage: 1,
    });
  }

  /** The option `name` is the channel: the default, "market.{marketId}.bbo" or, for spot, "market.{marketId}.ticker". */
  override async watchTicker(symbol: string, params: Dict = {}) {
    return this.watchLatest('ticker', symbol, ([feed]) =>
      this.subscribePublic(topicOn(this.tickerChannel(feed!.market), feed!), params),
    );
  }

  override async unWatchTicker(symbol: string, params: Dict = {}): Promise<unknown> {
    await this.loadMarkets();
    // Called only for its check: it throws for a channel that this market does not have, before
    // any message goes out. The name it returns is not needed. Markets must be loaded first, as
    // `market` looks the symbol up.
    this.tickerChannel(this.market(symbol));
    return this.unsubscribePublic(this.marketFeedsOf('ticker', [symbol]), params);
  }

  private tickerChannel(market: Market): string {
    const name = this.safeString(this.options.watchTicker, 'name', TICKER_CHANNEL);
    // A contract market with the spot-only name fails here with a hint, instead of sending a
    // subscription.
    if (name === 'market.{marketId}.ticker' && !market.spot) {
      throw new BadRequest(
        `${this.id} watchTicker() with name market.{marketId}.ticker is only allowed for spot markets, use market.{marketId}.detail instead`,
      );
    }
    return name;
  }

  handleTicker(client: StreamClient, message: Dict, topic: MarketTopic) {
    keepTicker(this, client, message, topic);
  }

  override async watchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}): Promise<Trade[]> {
    // The option `name` replaces the usual channel here too, but without a check against the kind
    // of market.
    const channel = this.safeString(this.options.watchTrades, 'name', TRADE_CHANNEL);
    return this.watchRecords('trades', symbol, since, limit, ([feed]) =>
      this.subscribePublic(topicOn(channel, feed!), params),
    );
  }

  override async unWatchTrades(symbol: string, params: Dict = {}): Promise<unknown> {
    await this.loadMarkets();
    return this.unsubscribePublic(this.marketFeedsOf('trades', [symbol]), params);
  }

  handleTrades(client: StreamClient, message: Dict, topic: MarketTopic) {
    keepTrades(this, client, message, topic);
  }

  override async watchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchCandles('ohlcv', symbol, timeframe, since, limit, ([feed]) =>
      this.subscribePublic(candleTopic(this, feed!), params),
    );
  }

  override async unWatchOHLCV(symbol: string, timeframe = '1m', params: Dict = {}): Promise<unknown> {
    await this.loadMarkets();
    return this.unsubscribePublic(this.candleFeedsOf('ohlcv', [[symbol, timeframe]]), params);
  }

  handleOHLCV(client: StreamClient, message: Dict, topic: MarketTopic) {
    keepCandle(this, client, message, topic);
  }

  override async watchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    // Without a limit the depth comes from the options, 150 by default, and is checked like one
    // that the caller gave.
    const depth = limit ?? this.safeInteger(this.options.watchOrderBook, 'depth', 150);
    if (!offeredDepths.has(depth)) {
      throw new ExchangeError(`${this.id} watchOrderBook market accepts limits of 5, 20, 150 or 400 only`);
    }
    const subscribe = ([feed]: MarketFeed[]) => {
      if (feed!.market.spot) return this.subscribeSpotBook(feed!, depth, params);
      // A limit of 20 gives "market.{marketId}.depth.size_20.high_freq". The depth also stays on
      // the topic.
      const topic = topicOn(`market.{marketId}.depth.size_${depth}.high_freq`, feed!);
      return this.subscribePublic({ ...topic, depth }, { ...params, ...incremental });
    };
    return this.watchBooks('orderbook', symbol, limit, subscribe, params);
  }

  private subscribeSpotBook(feed: MarketFeed, depth: number, params: Dict) {
    // The last argument chooses the feed connection, which is apart from the one that carries spot
    // tickers and trades.
    const url = this.getUrlByMarketType('spot', true, false, true);
    const retries: number = this.handleOption('watchOrderBook', 'maxRetries', 3);
    const error = () =>
      new InvalidNonce(
        `${this.id} failed to synchronize WebSocket feed with the snapshot for symbol ${feed.symbol} in ${retries} attempts`,
      );
    // With `maxRetries` at 3, `most` is 4: the first request and three more. `error` is a
    // function, so the exception is built only when it is called.
    const attempts = { most: retries + 1, spacingMs: SNAPSHOT_SPACING_MS, error };
    return subscribeChannel(this, url, spotBookTopic(this, url, feed, depth, attempts), params);
  }

  /** Snapshots lag behind the stream, so one is of no use before an update can vouch for it. */
  override getCacheIndex(snapshot: BookSnapshot, parked: BookUpdate[]): number {
    // With no parked updates the answer is -1 whatever the snapshot holds; otherwise the inherited
    // rule decides.
    return parked.length === 0 ? -1 : super.getCacheIndex(snapshot, parked);
  }

  /** Ends the book at the depth that it has. */
  override async unWatchOrderBook(symbol: string, params: Dict = {}): Promise<unknown> {
    await this.loadMarkets();
    const feeds = this.marketFeedsOf('orderbook', [symbol]);
    // One symbol was asked for, so the first feed tells the kind of market. For spot the condition
    // is false, and spreading false adds nothing.
    return this.unsubscribePublic(feeds, { ...params, ...(!feeds[0]!.market.spot && incremental) });
  }

  handleOrderBook(client: StreamClient, message: Dict, { symbol, market }: MarketTopic) {
    const { tick, ts } = message;
    const version = this.safeInteger(tick, 'version');
    // A frame with a version replaces the book if its event is "snapshot"; another contract frame
    // updates it. For example, a contract frame with version 8 and another event goes to
    // `updateBook` with `first` 8. A contract frame without a version is dropped.
    if (version !== undefined && (market.contract || tick.event === 'snapshot')) {
      const update = { bids: tick.bids, asks: tick.asks, timestamp: ts, first: version };
      this[tick.event === 'snapshot' ? 'replaceBook' : 'updateBook'](client, 'orderbook', symbol, update);
    } else if (market.spot) {
      // Spot frames that are no versioned snapshot come here, where `spotBookUpdate` reads the
      // numbering from the whole message.
      this.updateBook(client, 'orderbook', symbol, spotBookUpdate(message));
    }
  }
}
