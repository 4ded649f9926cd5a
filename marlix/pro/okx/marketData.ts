/*
 * Watches public market data and hands the parsed frames to the callers that wait for them. A
 * watch method settles the channel, looks up the stream that belongs to it and subscribes; the
 * handler later finds that stream again from the channel in the frame's `arg`, so both directions
 * have to agree on the stream names. Frames of tickers serve two streams, the tickers themselves
 * and the bids and asks. Ending a subscription works from the same stream names, and so needs the
 * same choice of channel as the watching did.
 */
import { ArgumentsRequired, NotSupported } from '../../base/errors.ts';
import type { Dict, FundingRate, Int, Liquidation, Market, Strings, Ticker } from '../../base/records.ts';
import type { CandleFeed } from '../../base/ws/feeds.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { nameOf, OkxStreamCore } from './core.ts';

/** The stream that each channel of tickers feeds. */
const tickerStreams = {
  tickers: 'ticker',
  'mark-price': 'markPrice',
  'index-tickers': 'ticker/index',
  'sprd-tickers': 'ticker/spread',
  'block-tickers': 'ticker/block',
} as const;

/**
 * Two streams keep the channels apart, so a caller of one does not receive the trades of the
 * other.
 */
const tradeStreams = { trades: 'trades', 'trades-all': 'trades/all' } as const;

type TickerChannel = keyof typeof tickerStreams;
type TradeChannel = keyof typeof tradeStreams;

/** Tickers, trades, funding rates, candles and liquidations. */
export class OkxStreamMarketData extends OkxStreamCore {
  override async watchTicker(symbol: string, params: Dict = {}) {
    return this.watchOneTicker(symbol, ...this.tickerChannel('watchTicker', params, 'tickers'));
  }

  override async watchTickers(symbols?: Strings, params: Dict = {}) {
    return this.watchSeveralTickers(symbols, ...this.tickerChannel('watchTickers', params, 'tickers'));
  }

  override async watchMarkPrice(symbol: string, params: Dict = {}) {
    return this.watchOneTicker(symbol, ...this.tickerChannel('watchMarkPrice', params, 'mark-price'));
  }

  override async watchMarkPrices(symbols?: Strings, params: Dict = {}) {
    return this.watchSeveralTickers(symbols, ...this.tickerChannel('watchMarkPrices', params, 'mark-price'));
  }

  override async watchBidsAsks(symbols?: Strings, params: Dict = {}) {
    const [channel, rest] = this.tickerChannel('watchBidsAsks', params, 'tickers');
    // These two channels carry no quotes, and `handleBidAsk` drops records without them, so a
    // caller would wait for a result that does not come.
    if (channel === 'mark-price' || channel === 'index-tickers') {
      throw new NotSupported(`${this.id} watchBidsAsks() gets no bids and asks from the channel ${channel}`);
    }
    return this.watchLatestForSymbols('bidsasks', symbols, (feeds) =>
      this.subscribeMultiple('public', channel, feeds, rest),
    );
  }

  override async unWatchTickers(symbols?: Strings, params: Dict = {}): Promise<unknown> {
    await this.loadMarkets();
    // The option is read under the name `watchTickers`, so that a channel configured there is also
    // the one ended here. A channel given as a parameter has to be given again.
    const [channel] = this.tickerChannel('watchTickers', params, 'tickers');
    return this.unsubscribe(this.marketFeedsOf(tickerStreams[channel], symbols));
  }

  private tickerChannel(methodName: string, params: Dict, usual: TickerChannel): [TickerChannel, Dict] {
    // The parameter or option `channel` wins over the usual one. The name is checked before it
    // serves as a key of `tickerStreams`, and the remaining parameters go into the subscribed
    // entries.
    const [channel, rest] = this.handleOptionAndParams(params, methodName, 'channel', usual);
    this.checkChannel(methodName, channel, Object.keys(tickerStreams));
    return [channel, rest];
  }

  private watchOneTicker(symbol: string, channel: TickerChannel, params: Dict) {
    return this.watchLatest(tickerStreams[channel], symbol, (feeds) =>
      this.subscribeMultiple('public', channel, feeds, params),
    );
  }

  private watchSeveralTickers(symbols: Strings, channel: TickerChannel, params: Dict) {
    return this.watchLatestForSymbols(tickerStreams[channel], symbols, (feeds) =>
      this.subscribeMultiple('public', channel, feeds, params),
    );
  }

  handleTicker(client: StreamClient, message: Dict) {
    // The same frame may answer `watchBidsAsks` too, whichever method subscribed the channel.
    this.handleBidAsk(client, message);
    const market = this.marketOfFrame(message);
    const tickers = this.safeRecords(message, 'data').map((raw) => this.parseTicker(raw, market));
    this.keepLatest(client, tickerStreams[message.arg.channel as TickerChannel], tickers);
  }

  /** Mark and index prices have none. */
  handleBidAsk(client: StreamClient, message: Dict) {
    // One side is enough: a record with only an `askPx` is kept, and one where both are absent or
    // empty is left out.
    const quoted = this.safeRecords(message, 'data').filter(({ bidPx, askPx }) => bidPx || askPx);
    const prices = quoted.map((raw) => this.parseWsBidAsk(raw));
    this.keepLatest(client, 'bidsasks', prices);
  }

  parseWsBidAsk(raw: Dict, market?: Market): Ticker {
    const own = this.safeMarket(this.textOf(raw, 'instId'), market);
    const ticker = {
      symbol: own.symbol,
      timestamp: this.safeInteger(raw, 'ts'),
      ask: this.textOf(raw, 'askPx'),
      askVolume: this.textOf(raw, 'askSz'),
      bid: this.textOf(raw, 'bidPx'),
      bidVolume: this.textOf(raw, 'bidSz'),
      info: raw,
    };
    return this.safeTicker(ticker, own);
  }

  /** The `channel` "trades-all" tells each trade apart, and needs credentials. */
  override async watchTradesForSymbols(symbols: string[], since?: Int, limit?: Int, params: Dict = {}) {
    this.requireSymbols('watchTradesForSymbols', symbols);
    const channel = this.tradeChannel(params);
    return this.watchRecords(tradeStreams[channel], symbols, since, limit, async (feeds) => {
      const access = channel === 'trades-all' ? 'business' : 'public';
      // The login has to finish first, and on the business address, because the subscription goes
      // out on that connection.
      if (access === 'business') await this.authenticate({ access });
      return this.subscribeMultiple(access, channel, feeds);
    });
  }

  override async unWatchTradesForSymbols(symbols: string[], params: Dict = {}): Promise<unknown> {
    await this.loadMarkets();
    return this.unsubscribe(this.marketFeedsOf(tradeStreams[this.tradeChannel(params)], symbols));
  }

  private tradeChannel(params: Dict): TradeChannel {
    // Watching and ending both read the option under `watchTrades`, which keeps them on the same
    // stream. The other parameters are not passed on.
    const [channel] = this.handleOptionAndParams(params, 'watchTrades', 'channel', 'trades');
    this.checkChannel('watchTrades', channel, Object.keys(tradeStreams));
    return channel;
  }

  handleTrades(client: StreamClient, message: Dict) {
    const market = this.marketOfFrame(message);
    const trades = this.safeRecords(message, 'data').map((raw) => this.parseTrade(raw, market));
    this.keepRecords(client, tradeStreams[message.arg.channel as TradeChannel], trades);
  }

  override async watchFundingRates(symbols?: Strings, params: Dict = {}) {
    // Refuses an empty list as well as a missing one, since the entries subscribed below are made
    // market by market.
    if (!symbols?.length) {
      throw new ArgumentsRequired(`${this.id} watchFundingRates() requires an array of symbols`);
    }
    return this.watchLatestForSymbols<FundingRate>('fundingRate', symbols, (feeds) =>
      this.subscribeMultiple('public', 'funding-rate', feeds),
    );
  }

  handleFundingRate(client: StreamClient, message: Dict) {
    const rates = this.safeRecords(message, 'data').map((raw) => this.parseFundingRate(raw));
    this.keepLatest(client, 'fundingRate', rates);
  }

  override async watchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchCandles('ohlcv', symbol, timeframe, since, limit, (feeds) =>
      this.subscribeCandles(feeds, params),
    );
  }

  override async watchOHLCVForSymbols(pairs: string[][], since?: Int, limit?: Int, params: Dict = {}) {
    this.checkPairs(pairs);
    return this.watchCandlesForSymbols('ohlcv', pairs, since, limit, (feeds) => this.subscribeCandles(feeds));
  }

  override async unWatchOHLCVForSymbols(pairs: string[][], params: Dict = {}): Promise<unknown> {
    this.checkPairs(pairs);
    await this.loadMarkets();
    return this.unsubscribe(this.candleFeedsOf('ohlcv', pairs));
  }

  /**
   * Looks at the first element: `[['BTC/USDT', '1m']]` passes, while the flat `['BTC/USDT', '1m']`
   * fails because its first element is a string. An empty or missing list fails too.
   */
  private checkPairs(pairs: string[][]): void {
    if (this.isArray(pairs?.[0])) return;
    throw new ArgumentsRequired(
      `${this.id} watchOHLCVForSymbols() requires a an array of symbols and timeframes, like  [['BTC/USDT', '1m'], ['LTC/USDT', '5m']]`,
    );
  }

  /**
   * The timeframe becomes part of the channel's name, so two timeframes of a market are separate
   * topics. The feed's fields are copied into its topic, where `handleOHLCV` reads the timeframe
   * back.
   */
  private subscribeCandles(feeds: CandleFeed[], selectors: Dict = {}) {
    const timed = feeds.map((feed) => ({ ...feed, only: feed.timeframe }));
    return this.subscribe('business', timed, ({ market, timeframe }) => ({
      channel: `candle${this.barOf(timeframe)}`,
      instId: market.id,
      ...selectors,
    }));
  }

  handleOHLCV(client: StreamClient, message: Dict) {
    const market = this.marketOfFrame(message);
    // The topic remembers the timeframe the caller asked for. Without a topic it is derived from
    // the channel: `candle6Hutc` loses both its prefix and its suffix, which takes the `g` flag,
    // and `6H` is looked up.
    const timeframe =
      client.subscriptions[nameOf(message.arg)]?.timeframe ??
      this.findTimeframe(message.arg.channel.replace(/^candle|utc$/g, ''));
    const candles = this.dataOf(message).map((raw) => this.parseOHLCV(raw, market));
    this.keepCandles(client, 'ohlcv', market.symbol, timeframe, candles);
  }

  /** One channel tells of all markets of a type; without symbols the parameter `type` chooses it. */
  override async watchLiquidationsForSymbols(symbols?: Strings, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords<Liquidation>('liquidations', symbols, since, limit, (feeds) => {
      this.marketSymbols(symbols, undefined, true, true);
      // The first feed's market stands for the whole list. A type of `future` becomes `FUTURES`,
      // and `spot` becomes `SWAP`.
      const [type] = this.handleMarketTypeAndParams('watchliquidationsForSymbols', feeds[0]!.market, params);
      const instType = this.translate({ spot: 'swap', future: 'futures' }, type).toUpperCase();
      // A spot market whose type came out as `SWAP` would be subscribed to the liquidations of
      // swaps, so it is refused unless the type is margin.
      if (feeds[0]!.market?.spot && instType !== 'MARGIN') {
        throw new NotSupported(
          `${this.id} watchLiquidationsForSymbols() supports spot markets only with the type margin`,
        );
      }
      // The entry ignores the feed, so several symbols share one topic name and one subscription.
      return this.subscribe('public', feeds, () => ({ channel: 'liquidation-orders', instType }));
    });
  }

  handleLiquidation(client: StreamClient, message: Dict) {
    // An entry with three details gives three liquidations, and one without details gives none.
    // The market is left undefined so that the entry's own `instId` decides it.
    const liquidations = this.safeRecords(message, 'data').flatMap((entry) =>
      this.safeRecords(entry, 'details').map((detail) => this.parseWsLiquidation(entry, undefined, detail)),
    );
    this.keepRecords(client, 'liquidations', liquidations);
  }

  /** An entry names the market, and each of its details is one liquidation. */
  parseWsLiquidation(entry: Dict, market?: Market, detail = this.recordOf(entry.details)): Liquidation {
    const own = this.safeMarket(this.textOf(entry, 'instId'), market);
    // `info` holds the whole entry, so liquidations from the same entry share it; size, price,
    // side and time come from the detail.
    const liquidation = {
      info: entry,
      symbol: own.symbol,
      contracts: this.textOf(detail, 'sz'),
      price: this.textOf(detail, 'bkPx'),
      side: this.textOf(detail, 'side'),
      timestamp: this.safeInteger(detail, 'ts'),
    };
    return this.safeLiquidation(liquidation, own);
  }
}
