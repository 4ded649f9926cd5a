/*
 * Subscribes to KuCoin's public streams and turns their messages into tickers, best prices,
 * candles and trades. A watch method picks a channel, by whether the market is a contract and,
 * where it is offered, by the `uta` flag, and hands a subscribing callback to an inherited helper.
 * Messages take the other way: a handler parses them and stores the result under a kind such as
 * 'ticker' or 'trades'. That kind is what joins the two halves, so a handler must store under the
 * same word that the watch method waits on.
 */
import { ArgumentsRequired } from '../../base/errors.ts';
import type { Dict, Int, Market, OHLCV, Strings, Ticker, Trade } from '../../base/records.ts';
import type { Feed, MarketFeed } from '../../base/ws/feeds.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { KucoinStreamCore, partsOfTopic, utaTopicName } from './core.ts';

/**
 * Used for one contract and for a list of them. The part `contractMarket` is also what
 * handleTicker looks for when it chooses the contract parser.
 */
const CONTRACT_TICKERS = '/contractMarket/ticker';
const MOST_BEST_PRICES = 100;

/** Tickers, best prices, candles and trades. The setting `uta` chooses the unified streams where there are any. */
export class KucoinStreamMarketData extends KucoinStreamCore {
  override async watchTicker(symbol: string, params: Dict = {}) {
    // The settings are taken one after another, each call working on what the one before left
    // over, so only `rest` goes on to the subscription.
    const [isUta, afterUta] = this.handleOptionAndParams(params, 'watchTicker', 'uta', false);
    const [spotChannel, rest] = this.handleOptionAndParams(
      afterUta,
      'watchTicker',
      'spotMethod',
      '/market/snapshot',
    );
    // One symbol gives one feed, so feeds[0] is the whole request. For a contract the `spotMethod`
    // read above has no effect.
    return this.watchLatest('ticker', symbol, (feeds) =>
      isUta
        ? this.subscribePublicUta(feeds[0]!, 'ticker', rest)
        : this.subscribeMultiple(feeds[0]!.market.contract ? CONTRACT_TICKERS : spotChannel, feeds, rest),
    );
  }

  override async unWatchTicker(symbol: string, params: Dict = {}): Promise<unknown> {
    await this.loadMarkets();
    const feeds = this.marketFeedsOf('ticker', [symbol]);
    // No channel is passed on: the kind 'ticker' and the symbol in the feeds stand for the
    // subscription, so `spotMethod` has no use here and is taken out.
    return this.unSubscribe('unWatchTicker', feeds, this.omit(params, 'spotMethod'));
  }

  /** Always on the classic streams, where only spot has a channel of all markets. */
  override async watchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.getMarketFromSymbols(this.marketSymbols(symbols, undefined, true, true));
    // Without symbols `market` is undefined, and the type found in the params or settings alone
    // decides between spot and contracts.
    const [type, afterType] = this.handleMarketTypeAndParams('watchTickers', market, params);
    const [isUta, afterUta] = this.handleOptionAndParams(afterType, 'watchTickers', 'uta', false);
    const isContract = this.isForContracts(type, market);
    // A call without symbols passes only for spot with `uta` off. With symbols, `uta` is read and
    // then dropped, so that it does not reach the classic request.
    if (!market && (isContract || isUta)) {
      throw new ArgumentsRequired(
        `${this.id} watchTickers() requires a list of symbols for ${type} markets and unified trading account (uta)`,
      );
    }
    // Either name sets the spot channel. The default here is '/market/ticker', whereas watchTicker
    // starts from '/market/snapshot'.
    const [spotChannel, rest] = this.handleOptionAndParams2(
      afterUta,
      'watchTickers',
      'method',
      'spotMethod',
      '/market/ticker',
    );
    const subscribe = async (feeds: Feed[]) => {
      const url = await this.negotiate(false, isContract);
      // A feed without a market stands for all of them. Its item 'all' comes back in the topic,
      // where handleTicker checks for that very word.
      const named = feeds.map((feed) => ({ ...feed, item: feed.market?.id ?? 'all' }));
      return this.subscribe(url, isContract ? CONTRACT_TICKERS : spotChannel, named, rest);
    };
    return this.watchLatestForSymbols('ticker', symbols, subscribe, { orAll: true });
  }

  /** On the unified streams. With `newUpdates` it gives the one ticker that has changed, else all by symbol. */
  async watchUtaTickers(symbols?: Strings, params: Dict = {}) {
    const tickers = await this.watchLatestForSymbols('ticker', symbols, (feeds) =>
      this.subscribePublicMultipleUta(this.ofOneType(feeds), 'ticker', params),
    );
    return this.newUpdates ? Object.values(tickers)[0]! : tickers;
  }

  /**
   * The call to marketSymbols serves as a check that the symbols are of one type, and its result
   * is dropped. The feeds come back unchanged so that the check can wrap an argument. Callers need
   * it because they choose the channel from the first feed alone.
   */
  protected ofOneType(feeds: MarketFeed[]): MarketFeed[] {
    const symbols = feeds.map(({ symbol }) => symbol);
    this.marketSymbols(symbols, undefined, false, true);
    return feeds;
  }

  /** On the channel of all markets the subject names the market; snapshots wrap their record once more. */
  handleTicker(client: StreamClient, message: Dict) {
    const [channel, item] = partsOfTopic(message);
    if (channel.includes('contractMarket')) return this.handleContractTicker(client, message);
    // From "/market/ticker:all" the item is 'all', and the subject gives the market id; from
    // "/market/snapshot:BTC-USDT" the item is the id itself.
    const market = this.safeMarket(item === 'all' ? message.subject : item, undefined, '-');
    const raw = this.safeDict(message.data, 'data') ?? message.data;
    this.keepLatest(client, 'ticker', [this.parseSpotOrUtaTicker(raw, market)]);
  }

  handleContractTicker(client: StreamClient, { data }: Dict) {
    // No market is handed over from the topic, so parseTicker has to find it in the record.
    this.keepLatest(client, 'ticker', [this.parseTicker(data)]);
  }

  handleUtaTicker(client: StreamClient, { d }: Dict) {
    this.keepLatest(client, 'ticker', [this.parseWsUtaTicker(d)]);
  }

  /**
   * Keys differ by case alone: `b` and `a` are prices, `B` and `A` their sizes. Values stay
   * strings until safeTicker, so no digits are lost on the way. `given` is the fallback for a
   * record without a known `s`.
   */
  parseWsUtaTicker(raw: Dict, given?: Market): Ticker {
    const market = this.safeMarket(this.safeString(raw, 's'), given);
    const ticker = {
      symbol: market.symbol,
      timestamp: this.timeOf(raw, 'M'),
      bid: this.safeString(raw, 'b'),
      bidVolume: this.safeString(raw, 'B'),
      ask: this.safeString(raw, 'a'),
      askVolume: this.safeString(raw, 'A'),
      last: this.safeString(raw, 'l'),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  override async watchBidsAsks(symbols?: Strings, params: Dict = {}) {
    return this.watchLatestForSymbols('bidsasks', symbols, (feeds) => {
      // The count is checked before the subscription is made: 100 feeds pass, 101 throw.
      if (feeds.length > MOST_BEST_PRICES) {
        throw new ArgumentsRequired(
          `${this.id} watchBidsAsks() accepts a maximum of ${MOST_BEST_PRICES} symbols`,
        );
      }
      const channel = feeds[0]!.market.contract ? '/contractMarket/tickerV2' : '/spotMarket/level1';
      return this.subscribeMultiple(channel, this.ofOneType(feeds), params);
    });
  }

  handleBidAsk(client: StreamClient, message: Dict) {
    // The whole message is passed, not just its data, because the parser needs the topic to tell
    // the two layouts apart.
    this.keepLatest(client, 'bidsasks', [this.parseWsBidAsk(message)]);
  }

  parseWsBidAsk(message: Dict, given?: Market): Ticker {
    const { data } = message;
    const [channel, item] = partsOfTopic(message);
    const isContract = channel.includes('contractMarket');
    // A contract names itself in the data, a pair only in the topic.
    const market = this.safeMarket(isContract ? data.symbol : item, given);
    // A spot side is a single [price, size] pair: asks of ['101.5', '2'] give an ask of 101.5 with
    // volume 2. A missing side becomes an empty list, so both values are undefined and the
    // destructuring does not throw.
    const [ask, askVolume] = isContract ? [data.bestAskPrice, data.bestAskSize] : (data.asks ?? []);
    const [bid, bidVolume] = isContract ? [data.bestBidPrice, data.bestBidSize] : (data.bids ?? []);
    const timestamp = this.timeOf(data, 'timestamp', 'ts');
    return this.safeTicker(
      { symbol: market.symbol, timestamp, ask, askVolume, bid, bidVolume, info: message },
      market,
    );
  }

  override async watchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    const [isUta, rest] = this.handleOptionAndParams(params, 'watchOHLCV', 'uta', false);
    const interval = this.translate(this.timeframes, timeframe);
    return this.watchCandles('ohlcv', symbol, timeframe, since, limit, ([own]) => {
      const feed = { ...own!, only: timeframe };
      if (isUta) return this.subscribePublicUta(feed, 'kline', rest, { interval });
      const channel = feed.market.contract ? '/contractMarket/limitCandle' : '/market/candles';
      // The classic topic joins market and interval: id 'BTC-USDT' with interval '1min' gives
      // 'BTC-USDT_1min'. Each interval of a market is thus a topic of its own.
      return this.subscribeMultiple(channel, [{ ...feed, item: `${feed.market.id}_${interval}` }], rest);
    });
  }

  override async unWatchOHLCV(symbol: string, timeframe = '1m', params: Dict = {}): Promise<unknown> {
    await this.loadMarkets();
    // The feed is named by symbol and timeframe together, so other timeframes of the same symbol
    // are not part of the request.
    return this.unSubscribe('unWatchOHLCV', this.candleFeedsOf('ohlcv', [[symbol, timeframe]]), params);
  }

  /** The close stands in the third place, and the volume of a contract one place later than that of a pair. */
  handleOHLCV(client: StreamClient, { topic, data }: Dict) {
    const row = this.safeList(data, 'candles');
    // The places are in the order open, high, low, close, volume. A row ['1700000000', '10', '12',
    // '13', '9', '500', '6000'] gives 10, 13, 9, 12, then volume 500 for a pair or 6000 for a
    // contract.
    const places = [1, 3, 4, 2, String(topic).includes('contractMarket') ? 6 : 5];
    // The row's time is in seconds, and safeTimestamp makes milliseconds of it.
    const candle = [this.safeTimestamp(row, 0), ...places.map((place) => this.safeNumber(row, place))];
    this.keepCandle(client, topic, candle as OHLCV);
  }

  handleUtaOHLCV(client: StreamClient, { d }: Dict) {
    const values = ['o', 'h', 'l', 'c', 'v'].map((key) => this.safeNumber(d, key));
    // The topic name is rebuilt from market and interval. It must equal the name under which the
    // subscription is held, or keepCandle finds nothing and drops the candle.
    this.keepCandle(client, utaTopicName('kline', d.s, d.i), [
      this.safeTimestamp(d, 'O'),
      ...values,
    ] as OHLCV);
  }

  private keepCandle(client: StreamClient, topicName: string, candle: OHLCV) {
    // Symbol and timeframe come from the subscription, as the topic name has only the exchange's
    // own terms. A candle whose subscription is gone is dropped.
    const topic = client.subscriptions[topicName];
    if (topic) this.keepCandles(client, 'ohlcv', topic.symbol, topic.timeframe, [candle]);
  }

  override async watchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    const [isUta, rest] = this.handleOptionAndParams(params, 'watchTrades', 'uta', false);
    // A single classic symbol is a list of one, so both methods share the same channels and stored
    // trades.
    if (!isUta) return this.watchTradesForSymbols([symbol], since, limit, rest);
    return this.watchRecords('trades', symbol, since, limit, ([feed]) =>
      this.subscribePublicUta(feed!, 'trade', rest),
    );
  }

  /** Always on the classic streams. */
  override async watchTradesForSymbols(symbols: string[], since?: Int, limit?: Int, params: Dict = {}) {
    // The callback reads feeds[0], so an empty list has to be refused first.
    this.requireSymbols('watchTradesForSymbols', symbols);
    return this.watchRecords('trades', symbols, since, limit, (feeds) => {
      const channel = feeds[0]!.market.contract ? '/contractMarket/execution' : '/market/match';
      return this.subscribeMultiple(channel, this.ofOneType(feeds), params);
    });
  }

  override async unWatchTrades(symbol: string, params: Dict = {}): Promise<unknown> {
    await this.loadMarkets();
    return this.unSubscribe('watchTrades', this.marketFeedsOf('trades', [symbol]), params);
  }

  override async unWatchTradesForSymbols(symbols: string[], params: Dict = {}): Promise<unknown> {
    await this.loadMarkets();
    const feeds = this.ofOneType(this.marketFeedsOf('trades', symbols));
    return this.unSubscribe('unWatchTradesForSymbols', feeds, params);
  }

  handleTrade(client: StreamClient, { data }: Dict) {
    this.keepRecords(client, 'trades', [this.parseTrade(data)]);
  }

  /**
   * Stores under the same 'trades' as handleTrade, so those who wait need not know which stream
   * served them.
   */
  handleUtaTrade(client: StreamClient, { d }: Dict) {
    this.keepRecords(client, 'trades', [this.parseWsUtaTrade(d)]);
  }

  /** Reads a public trade or an own one. */
  parseWsUtaTrade(raw: Dict, given?: Market): Trade {
    const market = this.safeMarket(this.safeString(raw, 's'), given);
    // Without a fee text the `&&` below leaves `fee` undefined instead of building a fee that has
    // no cost.
    const feeCost = this.safeText(raw, 'f');
    const trade = {
      info: raw,
      id: this.safeString(raw, 'ti'),
      order: this.safeString(raw, 'oi'),
      timestamp: this.timeOf(raw, 'M', 'E'),
      symbol: market.symbol,
      type: this.safeStringLower(raw, 'oT'),
      side: this.safeStringLower(raw, 'S'),
      takerOrMaker: this.safeStringLower(raw, 'lR'),
      price: this.safeString(raw, 'p'),
      amount: this.safeString(raw, 'q'),
      fee: feeCost && { cost: feeCost, currency: this.safeCurrencyCode(this.safeString(raw, 'fC')) },
    };
    return this.safeTrade(trade, market);
  }
}
