/*
 * Subscribes to the public channels and turns their frames into tickers, trades, candles and order
 * books. Each watch method hands a subscribing callback to the inherited watcher, and the matching
 * handler later files parsed records under the same stream name, such as `ticker` or `ohlcv`.
 * Candles need the timeframe to agree as well, which timeframeOf ensures on both sides. tradeTerms
 * and tradeFeeOf also serve the private order events, so a change to them reaches own trades and
 * orders too.
 */
import { NotSupported } from '../../base/errors.ts';
import type { Dict, Int, Market, OHLCV, Strings, Trade } from '../../base/records.ts';
import type { Feed } from '../../base/ws/feeds.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { BOOK_CHANNEL, PoloniexStreamCore } from './core.ts';

/**
 * Goes onto each feed as its depth, whatever `limit` the caller gives.
 */
const BOOK_DEPTH = 20;

/** Tickers, trades, candles and order books. */
export class PoloniexStreamMarketData extends PoloniexStreamCore {
  /** Without symbols, of all markets. */
  override async watchTickers(symbols?: Strings, params: Dict = {}) {
    const subscribe = (feeds: Feed[]) => this.subscribe('public', 'ticker', feeds, params);
    return this.watchLatestForSymbols('ticker', symbols, subscribe, { orAll: true });
  }

  handleTicker(client: StreamClient, message: Dict) {
    const tickers = this.marketRecordsOf(message).map((raw) => this.parseTicker(raw));
    this.keepLatest(client, 'ticker', tickers);
  }

  override async watchTradesForSymbols(symbols: string[], since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols, undefined, false, true, true);
    return this.watchRecords('trades', wanted, since, limit, (feeds) =>
      this.subscribe('public', 'trades', feeds, params),
    );
  }

  handleTrade(client: StreamClient, message: Dict) {
    const trades = this.marketRecordsOf(message).map((raw) => this.parseWsTrade(raw));
    this.keepRecords(client, 'trades', trades);
  }

  override parseWsTrade(raw: Dict, market?: Market): Trade {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market);
    return this.safeTrade(this.tradeTerms(raw, own), own);
  }

  /**
   * Reads both public trades and private order events, hence the pairs of names, of which the
   * first found wins. An order event with `quantity` "10" and `filledQuantity` "4" gives the
   * amount 4, not the size of the order. parseWsOrderTrade replaces amount, cost and time when it
   * knows better.
   */
  protected tradeTerms(raw: Dict, market: Market) {
    return {
      id: this.safeString2(raw, 'id', 'tradeId'),
      order: this.safeString(raw, 'orderId'),
      timestamp: this.safeInteger(raw, 'createTime'),
      symbol: market.symbol,
      type: this.safeStringLower(raw, 'type'),
      side: this.safeStringLower2(raw, 'takerSide', 'side'),
      takerOrMaker: this.safeStringLower2(raw, 'matchRole', 'taker'),
      price: this.omitZero(this.safeString2(raw, 'tradePrice', 'price')),
      amount: this.omitZero(this.safeString2(raw, 'filledQuantity', 'quantity')),
      cost: this.safeString2(raw, 'amount', 'filledAmount'),
      fee: this.tradeFeeOf(raw),
      info: raw,
    };
  }

  /**
   * Without `tradeFee` there is no fee object at all, rather than one with a currency and no cost.
   * The fee is that of a single event, even where parseWsOrder puts it on an order.
   */
  protected tradeFeeOf(raw: Dict) {
    const cost = this.safeText(raw, 'tradeFee');
    return cost && { cost, currency: this.safeCurrencyCode(this.safeText(raw, 'feeCurrency')) };
  }

  /** The name of a channel may stand for its timeframe. */
  override async watchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    // "5m" gives the channel "candles_minute_5". That channel name given as the timeframe is no
    // key of the table, so it stands for itself, and timeframeOf turns it back into "5m", the name
    // under which handleOHLCV keeps the candles.
    const channel = this.safeString(this.options.timeframes, timeframe, timeframe);
    return this.watchCandles('ohlcv', symbol, this.timeframeOf(channel) ?? timeframe, since, limit, (feeds) =>
      this.subscribe('public', channel, feeds, params),
    );
  }

  /**
   * Gives nothing for a channel outside the table; handleMessage relies on this to tell candles
   * from unknown channels.
   */
  protected timeframeOf(channel: string) {
    return this.findTimeframe(channel, this.options.timeframes);
  }

  handleOHLCV(client: StreamClient, message: Dict) {
    const timeframe = this.timeframeOf(message.channel);
    // The timeframe holds for the whole frame, but the market is read from each record, so candles
    // are kept one by one.
    for (const raw of this.marketRecordsOf(message)) {
      this.keepCandles(client, 'ohlcv', this.safeSymbol(raw.symbol), timeframe, [this.parseWsOHLCV(raw)]);
    }
  }

  override parseWsOHLCV(raw: Dict, market?: Market): OHLCV {
    // The order is fixed by the candle format: after the start time come open, high, low, close
    // and volume, here taken from `quantity`.
    const values = ['open', 'high', 'low', 'close', 'quantity'].map((key) => this.safeNumber(raw, key));
    return [this.safeInteger(raw, 'startTime'), ...values] as OHLCV;
  }

  /** The exchange decides the depth; `limit` cuts what the caller gets. */
  override async watchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    // The parameter `name` wins over the option, and the option over the constant. It is taken out
    // of `rest` so that it does not go out with the subscription.
    const { name = this.options.watchOrderBook?.name ?? BOOK_CHANNEL, ...rest } = params;
    if (name !== BOOK_CHANNEL) {
      throw new NotSupported(`${this.id} watchOrderBook() supports only the channel ${BOOK_CHANNEL}`);
    }
    const subscribe = (feeds: Feed[]) => {
      const ofDepth = feeds.map((feed) => ({ ...feed, depth: BOOK_DEPTH }));
      return this.subscribe('public', BOOK_CHANNEL, ofDepth, rest);
    };
    return this.watchBooks('orderbook', symbol, limit, subscribe, params);
  }

  /** Updates apply as they come. */
  handleOrderBook(client: StreamClient, message: Dict) {
    // Other actions are ignored. A snapshot replaces the book, an update changes the one that is
    // held; treating an update as a whole book would lose the levels it does not mention.
    if (message.action !== 'snapshot' && message.action !== 'update') return;
    const step = message.action === 'snapshot' ? 'replaceBook' : 'updateBook';
    for (const raw of this.marketRecordsOf(message)) {
      const update = { bids: raw.bids, asks: raw.asks, timestamp: this.safeInteger(raw, 'ts') };
      this[step](client, 'orderbook', this.safeSymbol(raw.symbol), update);
    }
  }

  /** The old subscription runs on, so only a new connection is sure to bring a snapshot. */
  override onBookDropped(client: StreamClient, _topic: Dict, error: Error) {
    // The error goes to the connection as a whole, not just to the topic of this book.
    client.onError(error);
  }
}
