/*
 * Subscribes to the public channels for tickers, trades, candles and liquidations, and parses what
 * they send. A watch method hands over a callback that turns feeds into named topics, mostly
 * through watchPublic, which picks the address and sends the subscription. Frames come back to the
 * handlers, which find the market from the record or from the end of the topic, parse the data and
 * store it under the same kind of feed ('ticker', 'trades', 'ohlcv', 'liquidations') that the
 * watch method used. Ticker changes and candles also depend on state kept earlier: the last raw
 * ticker and the subscribed topic.
 */
import { BadRequest } from '../../base/errors.ts';
import type { Dict, Int, Liquidation, Market, OHLCV, Strings, Trade } from '../../base/records.ts';
import type { MarketFeed } from '../../base/ws/feeds.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { BybitStreamCore } from './core.ts';

/** A liquidation names the side of the position; it is the other one on which that was closed. */
const liquidationSides = { buy: 'sell', sell: 'buy' };

/** Tickers, trades, candles and liquidations. */
export class BybitStreamMarketData extends BybitStreamCore {
  /**
   * The topic of each feed is the channel and its market's id, but the trades of options have one for each base
   * coin. All go to the address of the first.
   */
  protected async watchPublic(methodName: string, feeds: MarketFeed[], channel: string, params: Dict) {
    const url = await this.getUrlByMarketType(feeds[0]!.symbol, false, methodName, params);
    const topics = feeds.map((feed) => {
      const { id, baseId, option } = feed.market;
      // Trades of two BTC options both get the name 'publicTrade.BTC', while their tickers keep a
      // topic for each market id.
      return { ...feed, name: `${channel}.${option && channel === 'publicTrade' ? baseId : id}` };
    });
    return this.watchTopics(url, topics, this.cleanParams(params));
  }

  override async watchTicker(symbol: string, params: Dict = {}) {
    return this.watchLatest('ticker', symbol, (feeds) => {
      const name = this.safeString(this.options.watchTicker, 'name', 'tickers');
      // Another channel name can be set in the options, but it is accepted for spot markets only.
      if (name !== 'tickers' && !feeds[0]!.market.spot) {
        throw new BadRequest(`${this.id} watchTicker() only supports name tickers for contract markets`);
      }
      return this.watchPublic('watchTicker', feeds, name, params);
    });
  }

  override async watchTickers(symbols?: Strings, params: Dict = {}) {
    const name = this.safeString(this.options.watchTickers, 'name', 'tickers');
    return this.watchLatestForSymbols('ticker', symbols, (feeds) =>
      this.watchPublic('watchTickers', feeds, name, params),
    );
  }

  override async unWatchTickers(symbols?: Strings, params: Dict = {}): Promise<unknown> {
    await this.loadMarkets();
    return this.unWatchTopics(this.marketFeedsOf('ticker', symbols), params);
  }

  /** After a snapshot, a frame holds only what has changed. */
  handleTicker(client: StreamClient, { topic, type, data, ts }: Dict) {
    if ((type !== 'snapshot' && type !== 'delta') || !this.isDictionary(data)) return;
    const market = this.marketOn(client, marketIdOf(topic));
    const { symbol } = market;
    // The change is laid over the raw data of the last ticker: a kept { lastPrice: '100',
    // volume24h: '5' } and a delta { lastPrice: '101' } give the new price with the old volume.
    // Parsing the delta alone would lose the fields it leaves out. With no ticker kept yet, the
    // delta stands by itself.
    const raw = type === 'delta' ? { ...this.tickers[symbol]?.info, ...data } : data;
    // Symbol and time come after the spread, so they win over what parseTicker returns; the time
    // is that of the frame.
    const ticker = { ...this.parseTicker(raw, market), symbol, timestamp: ts, datetime: this.iso8601(ts) };
    this.keepLatest(client, 'ticker', [ticker]);
  }

  override async watchTradesForSymbols(symbols: string[], since?: Int, limit?: Int, params: Dict = {}) {
    this.requireSymbols('watchTradesForSymbols', symbols);
    return this.watchRecords('trades', symbols, since, limit, (feeds) =>
      this.watchPublic('watchTrades', feeds, 'publicTrade', params),
    );
  }

  override async unWatchTradesForSymbols(symbols: string[], params: Dict = {}): Promise<unknown> {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols, undefined, false, true);
    return this.unWatchTopics(this.feedsOf('trades', wanted), params);
  }

  handleTrades(client: StreamClient, message: Dict) {
    // The record's own 's' comes first because the topic for option trades ends in a base coin,
    // not in a market id.
    const trades = this.safeRecords(message, 'data').map((raw) =>
      this.parseWsTrade(raw, this.marketOn(client, this.safeString(raw, 's', marketIdOf(message.topic)))),
    );
    this.keepRecords(client, 'trades', trades);
  }

  /** Reads a public trade, or an own one of the older spot interface. */
  override parseWsTrade(raw: Dict, market?: Market): Trade {
    // With no market given, the presence of the key 'BT', whatever its value, marks a contract
    // trade; without it the trade counts as spot.
    const marketType = market?.type ?? ('BT' in raw ? 'contract' : 'spot');
    const ofTrade = this.safeMarket(this.safeString(raw, 's'), market, undefined, marketType);
    const side = this.safeStringLower(raw, 'S');
    const flag = this.safeBool(raw, 'm');
    // A missing flag has to stay apart from false, or a trade without it would be reported as a
    // taker's.
    const role = flag === undefined ? undefined : flag ? 'maker' : 'taker';
    // The two formats use the same letters differently, so the order of the keys matters. { i:
    // 'a1', T: 1700, v: '2' } gives id a1, time 1700 and amount 2. { T: '77', t: 1700, q: '2' }
    // gives id 77, time 1700 and amount 2. Trying 'T' before 'i', or 'v' before 'q', could put a
    // time in place of the id or an id in place of the amount.
    return this.safeTrade(
      {
        info: raw,
        id: this.safeStringN(raw, ['i', 'T', 'v']),
        timestamp: this.safeInteger2(raw, 't', 'T'),
        symbol: ofTrade.symbol,
        order: this.safeString(raw, 'o'),
        // Where the side is not named, "m" tells it in place of the role.
        side: side ?? (flag ? 'buy' : 'sell'),
        takerOrMaker: side && role,
        price: this.safeString(raw, 'p'),
        amount: this.safeString2(raw, 'q', 'v'),
      },
      ofTrade,
    );
  }

  override async watchOHLCVForSymbols(pairs: string[][], since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchCandlesForSymbols('ohlcv', pairs, since, limit, async (feeds) => {
      // The address is worked out from the first symbol alone, so all pairs have to belong to one
      // category.
      const [symbol] = this.symbolsOfOneCategory(pairs);
      const url = await this.getUrlByMarketType(symbol, false, 'watchOHLCVForSymbols', params);
      // The name carries the exchange's code for the interval, while the feed keeps the caller's
      // timeframe, which handleOHLCV needs again.
      const topics = feeds.map((feed) => ({
        ...feed,
        name: `kline.${this.translate(this.timeframes, feed.timeframe)}.${feed.market.id}`,
        only: feed.timeframe,
      }));
      return this.watchTopics(url, topics, params);
    });
  }

  override async unWatchOHLCVForSymbols(pairs: string[][], params: Dict = {}): Promise<unknown> {
    await this.loadMarkets();
    this.symbolsOfOneCategory(pairs);
    return this.unWatchTopics(this.candleFeedsOf('ohlcv', pairs), params);
  }

  private symbolsOfOneCategory(pairs: string[][] = []): string[] {
    const symbols = pairs.map(([symbol]) => symbol!);
    return this.marketSymbols(symbols, undefined, false, true, true);
  }

  handleOHLCV(client: StreamClient, message: Dict) {
    const market = this.marketOn(client, marketIdOf(message.topic));
    const candles = this.parseWsOHLCVs(this.safeRecords(message, 'data'), market);
    // The timeframe is looked up by the full topic name, since the topic itself holds only the
    // translated code.
    this.keepCandles(client, 'ohlcv', market.symbol, client.subscriptions[message.topic]?.timeframe, candles);
  }

  override parseWsOHLCV(raw: Dict, market?: Market): OHLCV {
    // For inverse markets the last value of the candle is read from 'turnover'; an unknown market
    // falls back to 'volume'.
    const keys = ['open', 'high', 'low', 'close', market?.inverse ? 'turnover' : 'volume'];
    return [this.safeInteger(raw, 'start'), ...keys.map((key) => this.safeNumber(raw, key))] as OHLCV;
  }

  override async watchLiquidations(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    this.checkRequiredArgument('watchLiquidations', symbol, 'symbol');
    // The channel can be chosen by the parameter or option `method`; the remaining parameters go
    // on to the subscription.
    const [channel, rest] = this.handleOptionAndParams(
      params,
      'watchLiquidations',
      'method',
      'allLiquidation',
    );
    return this.watchRecords<Liquidation>('liquidations', symbol, since, limit, (feeds) =>
      this.watchPublic('watchLiquidations', feeds as MarketFeed[], channel, rest),
    );
  }

  /** One channel sends lists, the other single records. */
  handleLiquidation(client: StreamClient, { data }: Dict) {
    // A single record becomes a list of one, and a list stays as it is, so both shapes take the
    // same path.
    const liquidations = this.recordsOf([data].flat()).map((raw) => this.parseWsLiquidation(raw));
    this.keepRecords(client, 'liquidations', liquidations);
  }

  parseWsLiquidation(raw: Dict, market?: Market): Liquidation {
    // Each value has two possible keys, one for each channel's format. Asking for a contract
    // settles an id that a spot market shares.
    const own = this.safeMarket(this.safeString2(raw, 'symbol', 's'), market, undefined, 'contract');
    const liquidation = {
      info: raw,
      symbol: own.symbol,
      contracts: this.safeString2(raw, 'size', 'v'),
      price: this.safeString2(raw, 'price', 'p'),
      side: this.translate(liquidationSides, this.safeStringLower2(raw, 'side', 'S')),
      timestamp: this.safeInteger2(raw, 'updatedTime', 'T'),
    };
    return this.safeLiquidation(liquidation, own);
  }
}

/**
 * 'kline.5.BTCUSDT' gives 'BTCUSDT'. A topic without a dot comes back whole, because the missing
 * index of -1 plus 1 starts the slice at 0.
 */
const marketIdOf = (topic = '') => topic.slice(topic.lastIndexOf('.') + 1);
