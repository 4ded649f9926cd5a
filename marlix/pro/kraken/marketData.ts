/*
 * Turns requests for public market data into subscriptions on the public connection, and turns the
 * frames that come back into kept tickers, trades and candles. A watch method hands a subscribing
 * callback to a shared helper, and the matching handler later stores what it parsed under the same
 * stream name, so both sides have to agree on names such as 'trades'. Candles need one more link:
 * the handler rebuilds the subscription's name from the frame to learn which timeframe was asked
 * for.
 */
import { Precise } from '../../base/precise.ts';
import type { Dict, Int, OHLCV, Strings, Ticker } from '../../base/records.ts';
import type { MarketFeed } from '../../base/ws/feeds.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { KrakenStreamCore } from './core.ts';

/**
 * Both the subscribing side and the handler build this name, and they must get the same text.
 * `String` makes an interval of 5 and one of "5" agree: both give "ohlc BTC/USD 5".
 */
const candlesName = (symbol: string, interval: unknown) => `ohlc ${symbol} ${String(interval)}`;

/** Tickers, trades, candles and the heartbeat. Messages name markets by their unified symbols. */
export class KrakenStreamMarketData extends KrakenStreamCore {
  /** Subscribes a channel for the symbols of the feeds. */
  watchMultiHelper(feeds: MarketFeed[], channel: string, params: Dict) {
    this.refuseRenamedCoins(feeds.map(({ market }) => market));
    // The parameters are no part of the name: with or without `event_trigger`, the topic is
    // "ticker BTC/USD". That is why one symbol cannot have both kinds of ticker.
    const topics = feeds.map((feed) => ({ ...feed, name: `${channel} ${feed.symbol}` }));
    return this.subscribeTopics(this.urls.api.ws.publicV2, topics, (added, id) => ({
      method: 'subscribe',
      params: { channel, symbol: added.map(({ symbol }) => symbol), ...params },
      req_id: id,
    }));
  }

  override async watchTickers(symbols?: Strings, params: Dict = {}) {
    return this.watchLatestForSymbols('ticker', symbols, (feeds) =>
      this.watchMultiHelper(feeds, 'ticker', params),
    );
  }

  /** Tickers that come with each change of the best prices. A symbol has one kind or the other: the first asked for. */
  override async watchBidsAsks(symbols?: Strings, params: Dict = {}) {
    return this.watchTickers(symbols, { ...params, event_trigger: 'bbo' });
  }

  handleTicker(client: StreamClient, message: Dict) {
    const tickers = this.safeRecords(message, 'data').map((raw) => this.parseWsTicker(raw));
    this.keepLatest(client, 'ticker', tickers);
  }

  parseWsTicker(raw: Dict): Ticker {
    // The quote volume below is derived from these two as decimal text: a volume of 10 at a vwap
    // of 20000 gives 200000.
    const baseVolume = this.safeString(raw, 'volume');
    const vwap = this.safeString(raw, 'vwap');
    return this.safeTicker({
      symbol: this.safeString(raw, 'symbol'),
      high: this.safeString(raw, 'high'),
      low: this.safeString(raw, 'low'),
      bid: this.safeString(raw, 'bid'),
      bidVolume: this.safeString(raw, 'bid_qty'),
      ask: this.safeString(raw, 'ask'),
      askVolume: this.safeString(raw, 'ask_qty'),
      vwap,
      last: this.safeString(raw, 'last'),
      change: this.safeString(raw, 'change'),
      percentage: this.safeString(raw, 'change_pct'),
      baseVolume,
      quoteVolume: Precise.stringMul(baseVolume, vwap),
      info: raw,
    });
  }

  override async watchTradesForSymbols(symbols: string[], since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords('trades', symbols, since, limit, (feeds) =>
      this.watchMultiHelper(feeds, 'trade', params),
    );
  }

  handleTrades(client: StreamClient, message: Dict) {
    const trades = this.safeRecords(message, 'data').map((raw) =>
      this.parseTrade(raw, this.markets?.[raw.symbol]),
    );
    // Sorted by time before they are kept, so the order within the frame does not matter.
    this.keepRecords(client, 'trades', this.sortBy(trades, 'timestamp'));
  }

  override async watchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    // A timeframe that the table lacks goes out as it was given.
    const interval = this.safeValue(this.timeframes, timeframe, timeframe);
    return this.watchCandles('ohlcv', symbol, timeframe, since, limit, (feeds) => {
      this.refuseRenamedCoins(feeds.map(({ market }) => market));
      const topics = feeds.map((feed) => ({
        ...feed,
        name: candlesName(feed.symbol, interval),
        only: timeframe,
      }));
      return this.subscribeTopics(this.urls.api.ws.publicV2, topics, (added, id) => {
        const request = { channel: 'ohlc', symbol: [added[0]!.symbol], interval };
        // Here the caller's parameters merge with the whole request, so they need their own
        // `params` level to reach the channel's settings. The id comes last, so they cannot
        // replace it.
        return this.deepExtend({ method: 'subscribe', params: request }, params, { req_id: id });
      });
    });
  }

  handleOHLCV(client: StreamClient, message: Dict) {
    const entries = this.safeRecords(message, 'data');
    // The first candle speaks for the whole frame; with no candles, symbol and interval stay
    // undefined.
    const { symbol, interval } = entries[0] ?? {};
    const timeframe = client.subscriptions[candlesName(symbol, interval)]?.timeframe;
    this.keepCandles(client, 'ohlcv', symbol, timeframe, this.parseWsOHLCVs(entries));
  }

  override parseWsOHLCV(raw: Dict): OHLCV {
    const values = ['open', 'high', 'low', 'close', 'volume'].map((key) => this.safeNumber(raw, key));
    // A candle is dated by the start of its interval; `timestamp` serves only where that is
    // missing.
    return [this.parse8601(raw.interval_begin ?? raw.timestamp), ...values] as OHLCV;
  }

  /** The next heartbeat of the public connection, as it comes. */
  async watchHeartbeat(params: Dict = {}): Promise<Dict> {
    await this.loadMarkets();
    // The hash must be the one that handleHeartbeat resolves.
    return this.subscribeTopics(this.urls.api.ws.publicV2, [{ hash: 'heartbeat', name: 'heartbeat' }]);
  }

  handleHeartbeat(client: StreamClient, message: Dict) {
    client.resolve(message, 'heartbeat');
  }
}
