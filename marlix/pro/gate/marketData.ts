/*
 * Joins calls for public market data to the frames that answer them. Each watch method gives a
 * helper of the base class a stream name and a callback, which subscribes through subscribePublic.
 * The handlers parse the frames of a channel and store the result under a stream name, too. Both
 * sides must use the same name, or the calls would wait for records that are kept elsewhere.
 */
import { NotSupported } from '../../base/errors.ts';
import type { Dict, Int, Strings } from '../../base/records.ts';
import type { MarketFeed } from '../../base/ws/feeds.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { GateStreamCore } from './core.ts';

/** Among the channels of options, these are those of the contracts, and not of what underlies them. */
const channelsOfOptions = { tickers: 'contract_tickers', candlesticks: 'contract_candlesticks' };

/**
 * Gives the stream that each channel feeds, and serves as the list of methods that are accepted.
 */
const tickerStreams = { tickers: 'ticker', book_ticker: 'bidsasks' } as const;

/** Tickers, best prices, trades and candles. The first symbol of a call chooses the address. */
export class GateStreamMarketData extends GateStreamCore {
  /** The parameter `method` names the channel: "tickers" or "book_ticker". */
  override async watchTickers(symbols?: Strings, params: Dict = {}) {
    // The caller's parameters come last, so a `method` among them wins; with "book_ticker" this
    // call waits on the stream "bidsasks".
    return this.subscribeWatchTickersAndBidsAsks(symbols, 'watchTickers', { method: 'tickers', ...params });
  }

  override async watchBidsAsks(symbols?: Strings, params: Dict = {}) {
    return this.subscribeWatchTickersAndBidsAsks(symbols, 'watchBidsAsks', {
      method: 'book_ticker',
      ...params,
    });
  }

  private subscribeWatchTickersAndBidsAsks(symbols: Strings, methodName: string, params: Dict) {
    // Both names are taken out here so that they do not end up in the message to the exchange.
    const { method, callerMethodName = methodName, ...rest } = params;
    // Only own keys count, so an inherited name such as "toString" is refused as well.
    if (!Object.hasOwn(tickerStreams, method)) {
      throw new NotSupported(`${this.id} ${callerMethodName}() does not support the method ${method}`);
    }
    const stream = tickerStreams[method as keyof typeof tickerStreams];
    return this.watchLatestForSymbols(stream, symbols, (feeds) => this.subscribePublic(method, feeds, rest));
  }

  handleTicker(client: StreamClient, message: Dict) {
    this.handleTickerAndBidAsk('ticker', client, message);
  }

  handleBidAsk(client: StreamClient, message: Dict) {
    this.handleTickerAndBidAsk('bidsasks', client, message);
  }

  private handleTickerAndBidAsk(stream: 'ticker' | 'bidsasks', client: StreamClient, message: Dict) {
    const tickers = this.resultsOf(message).map((raw) => {
      // The field that holds the market's id differs between frames; the first one present is
      // used.
      const marketId = this.safeStringN(raw, ['s', 'currency_pair', 'contract', 'name']);
      const market = this.marketOn(message.channel, marketId);
      // The parser alone would take a contract without a mark price for the pair of the same id.
      return { ...this.parseTicker(raw, market), symbol: market.symbol };
    });
    this.keepLatest(client, stream, tickers);
  }

  override async watchTradesForSymbols(symbols: string[], since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords('trades', symbols, since, limit, (feeds) =>
      this.subscribePublic('trades', feeds, params),
    );
  }

  override async unWatchTradesForSymbols(symbols: string[], params: Dict = {}): Promise<unknown> {
    await this.loadMarkets();
    return this.unsubscribe(this.marketFeedsOf('trades', symbols), params);
  }

  handleTrades(client: StreamClient, message: Dict) {
    this.keepRecords(client, 'trades', this.parseTrades(this.resultsOf(message)));
  }

  override async watchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    // The interval goes before the id: "1w" of BTC_USDT gives the payload ["7d", "BTC_USDT"].
    return this.watchCandles('ohlcv', symbol, timeframe, since, limit, (feeds) =>
      this.subscribePublic('candlesticks', feeds, params, [this.intervalOf(timeframe)]),
    );
  }

  handleOHLCV(client: StreamClient, message: Dict) {
    for (const raw of this.resultsOf(message)) {
      // The split is at the first underscore, as ids contain one too: "1m_BTC_USDT" gives "1m" and
      // "BTC_USDT". A name of another form is skipped.
      const [, interval, marketId] = /^([^_]+)_(.+)$/.exec(raw.n) ?? [];
      if (interval === undefined) continue;
      const market = this.marketOn(message.channel, marketId);
      const { symbol } = market;
      // One interval may serve two timeframes, as "7d" does "1w".
      const timeframes = Object.keys(this.timeframes).filter((name) => this.intervalOf(name) === interval);
      // For "7d" this tries "7d" and "1w". The set keeps a timeframe that equals its interval from
      // being stored twice.
      for (const timeframe of new Set([interval, ...timeframes])) {
        if (this.topicOf(client, 'ohlcv', symbol, timeframe)) {
          this.keepCandles(client, 'ohlcv', symbol, timeframe, [this.parseOHLCV(raw, market)]);
        }
      }
    }
  }

  /**
   * The first feed sets address and channel for all, so the list must not be empty. Tickers of an
   * option go to "options.contract_tickers".
   */
  private subscribePublic(word: string, feeds: MarketFeed[], params: Dict, beforeId: string[] = []) {
    const { market } = feeds[0]!;
    const name = market.option ? this.translate(channelsOfOptions, word) : word;
    const named = feeds.map((feed) => ({ ...feed, payload: [...beforeId, feed.market.id] }));
    return this.subscribe(
      this.getUrlByMarket(market),
      `${this.getTypeByMarket(market)}.${name}`,
      named,
      params,
    );
  }
}
