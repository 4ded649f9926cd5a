/*
 * Subscribes the public market channels and turns their frames into unified tickers, best prices,
 * candles and trades. The watch methods settle whether the classic or the unified form is used,
 * then give the base a callback that subscribes through `watchPublic`. Frames arrive apart from
 * that call: a handler parses them and keeps the result under a kind of feed such as `ticker` or
 * `ohlcv`. That kind must be spelled alike in the watch method, the unwatch method and the
 * handler, or the result does not reach those who wait.
 */
import { NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Int, Market, OHLCV, Strings, Ticker, Trade } from '../../base/records.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { BitgetStreamCore, channelOf } from './core.ts';

/** From here on a classic channel counts the days of another city, unless it is asked for those of UTC. */
const SIX_HOURS = 6 * 3600;

/** Tickers, best prices, candles and trades. Of two names of a field the first is the classic one. */
export class BitgetStreamMarketData extends BitgetStreamCore {
  override async watchTicker(symbol: string, params: Dict = {}) {
    const [uta, query] = this.handleUtaAndParams('watchTicker', params);
    return this.watchLatest('ticker', symbol, (feeds) =>
      this.watchPublic('watchTicker', uta, feeds, 'ticker', query),
    );
  }

  override async watchTickers(symbols?: Strings, params: Dict = {}) {
    const [uta, query] = this.handleUtaAndParams('watchTickers', params);
    return this.watchLatestForSymbols('ticker', symbols, (feeds) =>
      this.watchPublic('watchTickers', uta, feeds, 'ticker', query),
    );
  }

  /**
   * Best prices come from the same `ticker` channel as the tickers. A topic is named after its
   * argument, so both methods arrive at the same topic name, and only the kind of feed differs.
   */
  override async watchBidsAsks(symbols?: Strings, params: Dict = {}) {
    const [uta, query] = this.handleUtaAndParams('watchTickers', params);
    return this.watchLatestForSymbols('bidsasks', symbols, (feeds) =>
      this.watchPublic('watchBidsAsks', uta, feeds, 'ticker', query),
    );
  }

  /** The channel stays subscribed while `watchBidsAsks` uses it. */
  override async unWatchTicker(symbol: string, params: Dict = {}): Promise<unknown> {
    // The feeds below are built from markets, so these must be loaded first.
    await this.loadMarkets();
    return this.unWatchChannel('watchTicker', this.marketFeedsOf('ticker', symbol), params);
  }

  handleTicker(client: StreamClient, message: Dict) {
    // A frame whose data does not begin with a record is passed over before either kind of feed is
    // touched.
    if (!this.isDictionary(message.data?.[0])) return;
    // One frame serves both kinds, as the channel is shared: without this call `watchBidsAsks`
    // would get nothing.
    this.handleBidAsk(client, message);
    this.keepLatest(client, 'ticker', [this.parseWsTicker(message)]);
  }

  handleBidAsk(client: StreamClient, message: Dict) {
    this.keepLatest(client, 'bidsasks', [this.parseWsBidAsk(message)]);
  }

  /**
   * The change arrives as a fraction and leaves as a percentage: "0.0123" becomes 1.23.
   */
  parseWsTicker(message: Dict, market?: Market): Ticker {
    const raw = this.recordOf(message.data);
    // If the record has no `instId`, the default of `marketOfFrame` steps in and takes the id from
    // `arg`. Spot or contract is decided by `arg.instType` in both cases.
    const own = this.marketOfFrame(message, raw.instId, market);
    const ticker = {
      ...this.bestPricesOf(message, own),
      high: this.safeString2(raw, 'high24h', 'highPrice24h'),
      low: this.safeString2(raw, 'low24h', 'lowPrice24h'),
      open: this.safeString2(raw, 'open24h', 'openPrice24h'),
      last: this.safeString2(raw, 'lastPr', 'lastPrice'),
      percentage: Precise.stringMul(this.safeString2(raw, 'price24hPcnt', 'change24h'), '100'),
      baseVolume: this.safeString2(raw, 'baseVolume', 'volume24h'),
      quoteVolume: this.safeString2(raw, 'quoteVolume', 'turnover24h'),
    };
    return this.safeTicker(ticker, own);
  }

  parseWsBidAsk(message: Dict, market?: Market): Ticker {
    const own = this.marketOfFrame(message, this.recordOf(message.data).instId, market);
    return this.safeTicker(this.bestPricesOf(message, own), own);
  }

  /**
   * The part that tickers and best prices have in common. The record's own time is preferred to
   * that of the frame, and `info` holds the record without its envelope.
   */
  private bestPricesOf(message: Dict, { symbol }: Market) {
    const raw = this.recordOf(message.data);
    return {
      symbol,
      timestamp: this.safeInteger(raw, 'ts') ?? this.safeInteger(message, 'ts'),
      bid: this.safeString2(raw, 'bidPr', 'bid1Price'),
      bidVolume: this.safeString2(raw, 'bidSz', 'bid1Size'),
      ask: this.safeString2(raw, 'askPr', 'ask1Price'),
      askVolume: this.safeString2(raw, 'askSz', 'ask1Size'),
      info: raw,
    };
  }

  override async watchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    const interval = this.options.timeframes[timeframe];
    // An unknown timeframe such as "2h" finds no entry and rejects here, before anything is
    // subscribed.
    if (typeof interval !== 'string') {
      throw new NotSupported(`${this.id} watchOHLCV() does not support the timeframe ${timeframe}`);
    }
    // "4h" is 14,400 seconds, below the limit of 21,600, and gives `candle4H`; "6h" reaches the
    // limit and gives `candle6Hutc`. The unified form does not use this name: its topic is
    // `kline`, and the interval is a field of its own.
    const channel = `candle${interval}${this.parseTimeframe(timeframe) < SIX_HOURS ? '' : 'utc'}`;
    const [uta, query] = this.handleUtaAndParams('watchOHLCV', params);
    return this.watchCandles('ohlcv', symbol, timeframe, since, limit, (feeds) =>
      uta
        ? this.watchPublic('watchOHLCV', uta, feeds, 'kline', { ...query, uta }, interval)
        : this.watchPublic('watchOHLCV', uta, feeds, channel, query),
    );
  }

  override async unWatchOHLCV(symbol: string, timeframe = '1m', params: Dict = {}): Promise<unknown> {
    await this.loadMarkets();
    return this.unWatchChannel('watchOHLCV', this.candleFeedsOf('ohlcv', [[symbol, timeframe]]), params);
  }

  handleOHLCV(client: StreamClient, message: Dict) {
    const market = this.marketOfFrame(message);
    // Undoes the naming of `watchOHLCV`: `candle6Hutc` loses both ends and leaves "6H", which
    // `findTimeframe` turns back into "6h". A new prefix or suffix there must be removed here too,
    // or the candles are not matched to their feed.
    const interval = message.arg.interval ?? channelOf(message.arg).replace(/^candle|utc$/g, '');
    const candles = this.itemsOf(message.data).map((raw) => this.parseWsOHLCV(raw));
    this.keepCandles(
      client,
      'ohlcv',
      market.symbol,
      this.findTimeframe(interval, this.options.timeframes),
      candles,
    );
  }

  /**
   * A classic candle is a list read by position, a unified one a record read by name, so each
   * field is asked for under both keys. Position 0 is the opening time, and what follows the
   * volume is not read.
   */
  override parseWsOHLCV(raw: Dict): OHLCV {
    return [
      this.safeInteger2(raw, 0, 'start'),
      this.safeNumber2(raw, 1, 'open'),
      this.safeNumber2(raw, 2, 'high'),
      this.safeNumber2(raw, 3, 'low'),
      this.safeNumber2(raw, 4, 'close'),
      this.safeNumber2(raw, 5, 'volume'),
    ];
  }

  override async watchTradesForSymbols(symbols: string[], since?: Int, limit?: Int, params: Dict = {}) {
    const methodName = 'watchTradesForSymbols';
    // `watchPublic` reads the market of the first feed without a check, so an empty list must not
    // get that far.
    this.requireSymbols('watchTradesForSymbols', symbols);
    const [uta, query] = this.handleUtaAndParams(methodName, params);
    const trades = await this.watchRecords('trades', symbols, since, limit, (feeds) =>
      uta
        ? this.watchPublic(methodName, uta, feeds, 'publicTrade', { ...query, uta })
        : this.watchPublic(methodName, uta, feeds, 'trade', query),
    );
    // The setting is looked up under `watchTrades`, not under the name of this method. When it is
    // off, the trades are returned as the base gave them, without the sorting below.
    if (!this.handleOption('watchTrades', 'ignoreDuplicates', true)) return trades;
    return this.sortBy(this.removeRepeatedTradesFromArray(trades), 'timestamp');
  }

  override async unWatchTrades(symbol: string, params: Dict = {}): Promise<unknown> {
    await this.loadMarkets();
    // Neither `trade` nor `publicTrade` has to be chosen here, as `unWatchChannel` takes the
    // argument from the topic that was subscribed.
    return this.unWatchChannel('watchTrades', this.marketFeedsOf('trades', symbol), params);
  }

  /** The newest trade stands first. */
  handleTrades(client: StreamClient, message: Dict) {
    const market = this.marketOfFrame(message);
    const trades = this.safeRecords(message, 'data').map((raw) => this.parseWsTrade(raw, market));
    // Turned round so that the oldest is kept first: a frame with trades of the times 3, 2, 1 is
    // stored as 1, 2, 3.
    this.keepRecords(client, 'trades', trades.toReversed());
  }

  /** Reads a public trade or an own one. */
  override parseWsTrade(raw: Dict, market?: Market): Trade {
    // `handleTrades` passes the market of the frame; without one the record itself must tell, as
    // for an own trade.
    const own = market ?? this.marketOfOwnRecord(raw);
    // Only the first entry of the fees is read. Without entries `paid` is undefined, and so is the
    // fee of the trade.
    const [paid] = this.safeRecords(raw, 'feeDetail');
    // Where several names are listed, the first that is present wins, so their order matters:
    // `priceAvg` goes before `price`, and `uTime` before `cTime`. The raw field `amount` is the
    // cost, not the quantity. `totalFee` loses its sign, so "-0.5" is a cost of 0.5, while `fee`
    // is taken as it stands.
    const trade = {
      info: raw,
      id: this.safeStringN(raw, ['tradeId', 'i', 'execId']),
      order: this.safeString2(raw, 'orderId', 'L'),
      timestamp: this.safeIntegerN(raw, ['uTime', 'cTime', 'ts', 'T', 'execTime']),
      symbol: own.symbol,
      type: this.safeString(raw, 'orderType'),
      side: this.safeString2(raw, 'side', 'S'),
      takerOrMaker: this.safeString(raw, 'tradeScope'),
      price: this.safeStringN(raw, ['priceAvg', 'price', 'execPrice', 'p', 'P']),
      amount: this.safeStringN(raw, ['size', 'baseVolume', 'execQty', 'v']),
      cost: this.safeStringN(raw, ['amount', 'quoteVolume', 'execValue']),
      fee: paid && {
        cost: Precise.stringAbs(this.safeText(paid, 'totalFee')) ?? this.safeText(paid, 'fee'),
        currency: this.safeCurrencyCode(this.safeString(paid, 'feeCoin')),
      },
    };
    return this.safeTrade(trade, own);
  }

  /** A record of the unified account names its category; of the classic ones only those of contracts have a mode. */
  protected marketOfOwnRecord(raw: Dict): Market {
    // The presence of the key `posMode` decides, whatever its value. The kind is needed because a
    // pair and its perpetual share one id, and `safeMarket` could not choose between them by that
    // alone.
    const kind = this.kindOfRecord(raw) ?? ('posMode' in raw ? 'contract' : 'spot');
    return this.safeMarket(this.safeString2(raw, 'symbol', 'instId'), undefined, undefined, kind);
  }
}
