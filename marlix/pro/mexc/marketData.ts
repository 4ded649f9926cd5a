/*
 * Subscribes to market data and turns the frames that arrive into unified records. A watch method
 * describes its feed under a stream name such as "ticker" or "ohlcv" and waits, while a handler
 * parses each frame and stores the result under the same name, which is what joins the two. The
 * names must therefore agree on both sides, and an unwatch method must build the same feeds as its
 * watch method. Pairs and contracts differ in both their subscriptions and their field names, so
 * many steps branch on the kind of market.
 */
import { ArgumentsRequired, NotSupported } from '../../base/errors.ts';
import type { Dict, FundingRate, Int, Market, OHLCV, Strings, Ticker, Trade } from '../../base/records.ts';
import type { Feed, MarketFeed } from '../../base/ws/feeds.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { MexcStreamCore } from './core.ts';

/**
 * Serves both "ticker" and "bidsasks", so one frame of this channel has to feed both streams.
 */
const bookTickerChannel = (id: string) => `spot@public.aggre.bookTicker.v3.api.pb@100ms@${id}`;
const dealsChannel = (id: string) => `spot@public.aggre.deals.v3.api.pb@100ms@${id}`;

/** Tickers, best prices, trades, candles and funding rates. A value has a short name in JSON and a long one in binary. */
export class MexcStreamMarketData extends MexcStreamCore {
  /** Subscribes a pair to its channel, or a contract by its method. */
  protected watchMarket(
    feed: MarketFeed,
    channelOf: (marketId: string) => string,
    method: string,
    params: Dict,
    param: Dict = {},
  ) {
    // A pair uses only `channelOf`, a contract only `method` and `param`. Candles of a contract,
    // for example, send "sub.kline" with the symbol and the interval inside `param`. The caller's
    // `params` are spread last, so a `param` of their own replaces that whole object.
    return feed.market.spot
      ? this.watchSpotPublic([feed], channelOf, params)
      : this.watchSwapPublic([feed], method, { param: { symbol: feed.market.id, ...param } }, params);
  }

  /** The ticker of a pair has only its best prices. */
  override async watchTicker(symbol: string, params: Dict = {}) {
    return this.watchLatest('ticker', symbol, ([feed]) =>
      this.watchMarket(feed!, bookTickerChannel, 'sub.ticker', params),
    );
  }

  override async unWatchTicker(symbol: string, params: Dict = {}) {
    // The markets must be there before a symbol can be turned into a feed.
    await this.loadMarkets();
    return this.unWatchFeeds(this.marketFeedsOf('ticker', [symbol]), params);
  }

  /** Contracts only. Gives all that are known of these symbols, not only those that have changed. */
  override async watchTickers(symbols?: Strings, params: Dict = {}) {
    // The message names no symbol, so the symbols serve to build the feeds and, after the wait, to
    // filter what has been stored.
    const [feeds, rest] = await this.handleTickerFeeds(symbols, params);
    await this.watchSwapPublic(feeds, 'sub.tickers', { params: {} }, rest);
    // An empty list counts as no list, and then no symbol is picked out.
    const wanted = symbols?.length ? this.marketSymbols(symbols) : undefined;
    return this.filterByArrayTickers<Ticker>(this.tickers, 'symbol', wanted);
  }

  override async unWatchTickers(symbols?: Strings, params: Dict = {}) {
    // Awaited before the running feeds are read, so that the feed just ended is not counted among
    // them.
    await this.unWatchFeeds(...(await this.handleTickerFeeds(symbols, params)));
    // The channel has brought the tickers of all contracts, whichever were asked for.
    const running = Object.values(this.clients).flatMap(({ topics }) => [...topics.feeds.values()]);
    // Another watcher of the whole channel, on whichever connection, still needs every stored
    // ticker.
    if (running.some(({ stream }) => stream === 'ticker/all')) return;
    // Contracts watched one by one keep their tickers. If three are stored and one of them has its
    // own "ticker" feed, the other two are deleted.
    const watched = running.flatMap(({ stream, symbol }) => (stream === 'ticker' ? [symbol!] : []));
    for (const symbol of Object.keys(this.tickers))
      if (!watched.includes(symbol)) delete this.tickers[symbol];
  }

  /**
   * Shared by watching and unwatching, so both build the same feeds and refuse the same markets.
   * The second value is what remains of the parameters for the message.
   */
  private async handleTickerFeeds(symbols: Strings, params: Dict): Promise<[Feed[], Dict]> {
    await this.loadMarkets();
    const feeds = this.feedsOf('ticker/all', symbols);
    const [type, rest] = this.handleMarketTypeAndParams('watchTickers', feeds[0]!.market, params);
    // The type alone is judged from the first feed, so each market is tested too: a contract
    // followed by a pair would pass the first test and fail the second.
    if (type === 'spot' || feeds.some(({ market }) => market?.spot)) {
      throw new NotSupported(`${this.id} watchTickers does not support spot markets`);
    }
    return [feeds, rest];
  }

  /** Pairs only. */
  override async watchBidsAsks(symbols?: Strings, params: Dict = {}) {
    // The feeds are built and checked here, before anything is subscribed, and the callback uses
    // them instead of those it is given.
    const [feeds, rest] = await this.handleBidAskFeeds(symbols, params);
    return this.watchLatestForSymbols('bidsasks', symbols, () =>
      this.watchSpotPublic(feeds, bookTickerChannel, rest),
    );
  }

  override async unWatchBidsAsks(symbols?: Strings, params: Dict = {}) {
    return this.unWatchFeeds(...(await this.handleBidAskFeeds(symbols, params)));
  }

  private async handleBidAskFeeds(symbols: Strings, params: Dict): Promise<[MarketFeed[], Dict]> {
    // Each pair has a channel of its own, so without symbols there is nothing to subscribe to.
    // This is tested before the markets are loaded.
    if (!symbols?.length) throw new ArgumentsRequired(`${this.id} watchBidsAsks required symbols argument`);
    await this.loadMarkets();
    const feeds = this.marketFeedsOf('bidsasks', symbols);
    const [type, rest] = this.handleMarketTypeAndParams('watchBidsAsks', feeds[0]!.market, params);
    // As with tickers, the type follows the first market, and the test of each one catches a
    // contract further down the list.
    if (type !== 'spot' || feeds.some(({ market }) => !market.spot)) {
      throw new NotSupported(`${this.id} watchBidsAsks only support spot market`);
    }
    return [feeds, rest];
  }

  /**
   * A contract's record is parsed by the REST parser and stored as a ticker alone. A pair's frame
   * is stored twice, first as best prices and then as a ticker, because both streams listen to the
   * same channel.
   */
  handleTicker(client: StreamClient, message: Dict) {
    const raw = this.safeDictN(message, ['d', 'data', 'publicAggreBookTicker']);
    if (raw === undefined) return;
    const market = this.marketOfFrame(message, raw);
    if (!market.spot) return this.keepLatest(client, 'ticker', [this.parseTicker(raw, market)]);
    this.handleBidAsk(client, message);
    const timestamp = this.safeInteger2(message, 't', 'sendTime');
    // The time stands in the frame, outside the record, so it replaces the one that the parser
    // looked for, and `datetime` is set with it to keep the two in step.
    const ticker = { ...this.parseWsTicker(raw, market), timestamp, datetime: this.iso8601(timestamp) };
    this.keepLatest(client, 'ticker', [ticker]);
  }

  /**
   * Takes the whole frame and not just its record, since the symbol and the time are read from the
   * frame.
   */
  handleBidAsk(client: StreamClient, message: Dict) {
    this.keepLatest(client, 'bidsasks', [this.parseWsBidAsk(message)]);
  }

  handleTickers(client: StreamClient, message: Dict) {
    // Left undefined when the frame names no market. The prefix of its channel then tells a pair
    // from a contract, and each record has to name its own symbol.
    const market = message.s === undefined ? undefined : this.marketOfFrame(message);
    const isSpot = market ? market.spot : this.safeString(message, 'c')?.startsWith('spot');
    const tickers = this.recordsOf(message.data ?? message.d).map((raw) =>
      isSpot ? this.parseWsTicker(raw, market) : this.parseTicker(raw),
    );
    // Every ticker goes to "ticker/all", but "ticker" gets just those with a topic of their own on
    // this connection. Of three tickers with one watched alone, three are stored under the first
    // name and one under the second.
    const watchedAlone = tickers.filter(({ symbol }) => this.topicOf(client, 'ticker', symbol));
    this.keepLatest(client, 'ticker/all', tickers);
    this.keepLatest(client, 'ticker', watchedAlone);
  }

  /**
   * The symbol in the record wins over the given market, which is the fallback. Fields that a
   * record lacks stay undefined, so one with only best prices yields no high, low or last price
   * here.
   */
  parseWsTicker(raw: Dict, market?: Market): Ticker {
    const own = this.safeMarket(this.safeString(raw, 's'), market);
    const ticker = {
      symbol: own.symbol,
      timestamp: this.safeInteger(raw, 't'),
      high: this.safeString(raw, 'h'),
      low: this.safeString(raw, 'l'),
      last: this.safeString(raw, 'p'),
      ...this.bestPricesOf(raw),
      percentage: this.safeString(raw, 'tr'),
      baseVolume: this.safeString(raw, 'v'),
      quoteVolume: this.safeString(raw, 'q'),
      info: raw,
    };
    return this.safeTicker(ticker, own);
  }

  parseWsBidAsk(message: Dict): Ticker {
    const market = this.marketOfFrame(message);
    const ticker = {
      symbol: market.symbol,
      timestamp: this.safeInteger2(message, 't', 'sendTime'),
      ...this.bestPricesOf(message.d ?? message.publicAggreBookTicker),
      info: message,
    };
    return this.safeTicker(ticker, market);
  }

  /**
   * Case matters in the short names: "b" is the bid price and "B" its volume, and likewise "a" and
   * "A" for the ask.
   */
  private bestPricesOf(raw: Dict) {
    return {
      bid: this.safeString2(raw, 'b', 'bidPrice'),
      bidVolume: this.safeString2(raw, 'B', 'bidQuantity'),
      ask: this.safeString2(raw, 'a', 'askPrice'),
      askVolume: this.safeString2(raw, 'A', 'askQuantity'),
    };
  }

  override async watchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords('trades', [symbol], since, limit, ([feed]) =>
      this.watchMarket(feed!, dealsChannel, 'sub.deal', params),
    );
  }

  override async unWatchTrades(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    return this.unWatchFeeds(this.marketFeedsOf('trades', [symbol]), params);
  }

  /**
   * Brings several shapes to one list. A body holds its deals under "deals" or "dealsList", or is
   * itself the one deal; without a body, "data" may be one deal or a list, which `flat` makes
   * alike. Entries without a price are dropped before parsing.
   */
  handleTrades(client: StreamClient, message: Dict) {
    const market = this.marketOfFrame(message);
    const body = this.safeDict2(message, 'd', 'publicAggreDeals');
    const deals = this.recordsOf(body ? (body.deals ?? body.dealsList ?? [body]) : [message.data].flat());
    // A binary body without deals shows no list, and is no deal itself.
    const trades = deals
      .filter((raw) => (raw.p ?? raw.price) !== undefined)
      .map((raw) => (market.spot ? this.parseWsTrade(raw, market) : this.parseTrade(raw, market)));
    this.keepRecords(client, 'trades', trades);
  }

  /** Reads a public or an own trade in a pair. */
  override parseWsTrade(raw: Dict, market?: Market): Trade {
    // With T = 2000 and t = 7, the trade has the time 2000 and the id "7"; with t = 2000 alone, it
    // has the time 2000 and no id. A side other than 1 reads as a sell, and a maker flag that is
    // 0, false or absent reads as a taker.
    const time = this.safeInteger2(raw, 'T', 'time');
    const trade = {
      // Without another time, "t" is the time and not the id.
      id: time === undefined ? undefined : this.safeString2(raw, 't', 'tradeId'),
      timestamp: time ?? this.safeInteger(raw, 't'),
      symbol: market?.symbol,
      order: this.safeString2(raw, 'i', 'orderId'),
      side: this.safeString2(raw, 'S', 'tradeType') === '1' ? 'buy' : 'sell',
      takerOrMaker: Number(raw.m ?? raw.isMaker) ? 'maker' : 'taker',
      price: this.safeString2(raw, 'p', 'price'),
      amount: this.safeString2(raw, 'v', 'quantity'),
      cost: this.safeString(raw, 'amount'),
      fee: {
        cost: this.safeString2(raw, 'n', 'feeAmount'),
        currency: this.safeCurrencyCode(this.safeString2(raw, 'N', 'feeCurrency')),
      },
      info: raw,
    };
    return this.safeTrade(trade, market);
  }

  override async watchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    // Looked up first, so an unknown timeframe throws before anything is subscribed. A pair
    // carries the interval in its channel name, a contract in its `param`.
    const interval = this.intervalOf('watchOHLCV', timeframe);
    const channelOf = (id: string) => `spot@public.kline.v3.api.pb@${id}@${interval}`;
    return this.watchCandles('ohlcv', symbol, timeframe, since, limit, ([feed]) =>
      this.watchMarket(feed!, channelOf, 'sub.kline', params, { interval }),
    );
  }

  override async unWatchOHLCV(symbol: string, timeframe = '1m', params: Dict = {}) {
    // Called for its check alone: the result is not used, as the feed is found by the unified
    // timeframe.
    this.intervalOf('unWatchOHLCV', timeframe);
    await this.loadMarkets();
    return this.unWatchFeeds(this.candleFeedsOf('ohlcv', [[symbol, timeframe]]), params);
  }

  private intervalOf(methodName: string, timeframe: string): string {
    const interval = this.options.timeframes[timeframe];
    if (typeof interval === 'string') return interval;
    throw new NotSupported(`${this.id} ${methodName}() does not support the timeframe ${timeframe}`);
  }

  /**
   * A record may lie one level deeper, under "k"; otherwise the body itself is the record. The
   * market is taken from the frame if it names one, else from the record.
   */
  handleOHLCV(client: StreamClient, message: Dict) {
    const body = this.safeDictN(message, ['publicSpotKline', 'd', 'data'], {});
    const raw = this.safeDict(body, 'k', body);
    const market = this.marketOfFrame(message, raw);
    // The reverse of `intervalOf`, over the same table, so that a candle is stored under the
    // timeframe that was asked for.
    const timeframe = this.findTimeframe(this.safeString2(raw, 'i', 'interval'), this.options.timeframes);
    this.keepCandles(client, 'ohlcv', market.symbol, timeframe, [this.parseWsOHLCV(raw, market)]);
  }

  /**
   * "q" stands in for a missing volume unless the market is known to be a pair. A volume of 0 is
   * kept, since only a missing value falls through.
   */
  override parseWsOHLCV(raw: Dict, market?: Market): OHLCV {
    return [
      this.safeTimestamp2(raw, 't', 'windowStart'),
      this.safeNumber2(raw, 'o', 'openingPrice'),
      this.safeNumber2(raw, 'h', 'highestPrice'),
      this.safeNumber2(raw, 'l', 'lowestPrice'),
      this.safeNumber2(raw, 'c', 'closingPrice'),
      this.safeNumber2(raw, 'v', 'volume') ?? (market?.spot ? undefined : this.safeNumber(raw, 'q')),
    ];
  }

  override async watchFundingRate(symbol: string, params: Dict = {}) {
    // Resolved before the wait because the message needs the market id, and so that a pair is
    // refused before a subscription is tried.
    const feeds = await this.fundingRateFeeds('watchFundingRate', symbol);
    const param = { symbol: feeds[0]!.market.id };
    return this.watchLatest<FundingRate>('fundingRate', symbol, () =>
      this.watchSwapPublic(feeds, 'sub.funding.rate', { param }, params),
    );
  }

  override async unWatchFundingRate(symbol: string, params: Dict = {}) {
    return this.unWatchFeeds(await this.fundingRateFeeds('unWatchFundingRate', symbol), params);
  }

  /**
   * The caller passes its own name so that the error tells which method was called. The markets
   * are loaded first, as the test looks the symbol up.
   */
  private async fundingRateFeeds(methodName: string, symbol: string): Promise<MarketFeed[]> {
    await this.loadMarkets();
    if (this.market(symbol).spot) {
      throw new NotSupported(`${this.id} ${methodName}() does not support spot markets`);
    }
    return this.marketFeedsOf('fundingRate', [symbol]);
  }

  /**
   * A frame without "data" is parsed as an empty record. The REST parser reads it and is given no
   * market, so the symbol has to come from the record.
   */
  handleFundingRate(client: StreamClient, message: Dict) {
    this.keepLatest(client, 'fundingRate', [this.parseFundingRate(this.safeDict(message, 'data', {}))]);
  }
}
