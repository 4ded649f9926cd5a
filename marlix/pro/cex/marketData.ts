/*
 * Serves tickers, trades, candles and order books, partly by joining rooms and partly by asking
 * once and waiting for the answer with the same `oid`. Some frames lack their market or timeframe,
 * so handlers read it back from `client.subscriptions`, which makes the topic names shared state:
 * "trades" and "ohlcv:" plus the symbol must be the same where they are subscribed and where they
 * are read. Order books need a login first, then a snapshot, and after it updates whose ids follow
 * one another without a gap.
 */
import { ArgumentsRequired, ExchangeError, InvalidNonce } from '../../base/errors.ts';
import type { Dict, Int, Market, OHLCV, Str, Strings, Ticker, Trade } from '../../base/records.ts';
import type { Feed, MarketFeed } from '../../base/ws/feeds.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { CexStreamCore, pairOf } from './core.ts';

/** Tickers, trades, candles and order books. */
export class CexStreamMarketData extends CexStreamCore {
  /** Asks for the ticker after a login; with any other `method` than "private" it waits for the next public one. */
  override async watchTicker(symbol: string, params: Dict = {}): Promise<Ticker> {
    // A missing `method` counts as "private", so the request with login is the default.
    if (this.safeString(params, 'method', 'private') !== 'private') {
      return this.watchLatest('ticker', symbol, (feeds) =>
        this.watchRoom('tickers', 'tickers', feeds, params),
      );
    }
    await this.loadMarkets();
    // Needs the loaded markets, and fails on an unknown symbol before any login is tried.
    const data = pairOf(this.market(symbol));
    await this.authenticate();
    return this.askFor(this.deepExtend({ e: 'ticker', data }, params));
  }

  override async watchTickers(symbols?: Strings, params: Dict = {}) {
    // One room brings the tickers of all markets, so the wanted symbols do not appear in the
    // message.
    const subscribe = (feeds: Feed[]) => this.watchRoom('tickers', 'tickers', feeds, params);
    return this.watchLatestForSymbols('ticker', symbols, subscribe, { orAll: true });
  }

  override async fetchTickerWs(symbol: string, params: Dict = {}): Promise<Ticker> {
    await this.loadMarkets();
    const { base, quote } = this.market(symbol);
    // Makes no login of its own, unlike the default way of watchTicker. The spread is shallow: a
    // `data` among the parameters replaces the pair as a whole.
    return this.askFor({ e: 'ticker', data: [base, quote], ...params });
  }

  /**
   * `name` is our key for the topic and `room` is what the exchange is told. All feeds of a call
   * get the same name and so share one subscription.
   */
  private watchRoom(name: string, room: string, feeds: Feed[], params: Dict) {
    const topics = feeds.map((feed) => ({ ...feed, name }));
    return this.subscribeTopics(this.urls.api.ws, topics, () =>
      this.deepExtend({ e: 'subscribe', rooms: [room] }, params),
    );
  }

  handleTicker(client: StreamClient, { data, oid }: Dict) {
    if (!this.isDictionary(data)) return;
    const ticker = this.parseWsTicker(data);
    // Both ways meet here: storing serves those who watch, and the next line settles the request
    // whose `oid` came back.
    this.keepLatest(client, 'ticker', [ticker]);
    this.answerRequest(client, oid, ticker);
  }

  parseWsTicker(raw: Dict, market?: Market): Ticker {
    // The pair comes as two fields or as a list, so symbol1 "BTC" with symbol2 "USD" and pair
    // ["BTC", "USD"] both give "BTC/USD". If a half is missing, the symbol is undefined.
    const symbol = this.symbolOf(
      this.safeString(raw, 'symbol1') ?? this.safeString(raw.pair, 0),
      this.safeString(raw, 'symbol2') ?? this.safeString(raw.pair, 1),
    );
    const ticker = {
      symbol,
      timestamp: this.safeTimestamp(raw, 'timestamp'),
      high: this.safeString(raw, 'high'),
      low: this.safeString(raw, 'low'),
      bid: this.safeString(raw, 'bid'),
      ask: this.safeString(raw, 'ask'),
      open: this.safeString(raw, 'open24'),
      last: this.safeString2(raw, 'price', 'last'),
      change: this.safeString(raw, 'priceChange'),
      percentage: this.safeString(raw, 'priceChangePercentage'),
      quoteVolume: this.safeString(raw, 'volume'),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  /**
   * Trades do not name their market, so an instance can watch those of one symbol only.
   */
  override async watchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}): Promise<Trade[]> {
    // Without a set symbol the fallback is the argument itself, so the first call passes. That
    // call then sets the option, and later calls for another symbol stop here.
    if (this.safeString(this.options.watchTrades, 'symbol', symbol) !== symbol) {
      throw new ArgumentsRequired(
        `${this.id} : this exchange only supports watching trades for one symbol per instance. You should either set .options["watchTrades"]["symbol"] to new symbol, or create a new instance`,
      );
    }
    const subscribe = (feeds: MarketFeed[]) => {
      const { market } = feeds[0]!;
      // The option can be changed from outside while a stream runs. This second check stops that
      // case, because new trades would be filed under the running market.
      const running = this.marketOfTrades(this.client(this.urls.api.ws));
      if (running && running.symbol !== market.symbol) {
        throw new ExchangeError(`${this.id} watchTrades() only supports watching one symbol at a time.`);
      }
      // Set only after the check, so a refused call leaves the option as it was.
      this.options.watchTrades = { ...this.options.watchTrades, symbol };
      // The fixed name "trades" is the key that marketOfTrades looks up. The room for BTC/USD is
      // "pair-BTC-USD".
      return this.watchRoom('trades', `pair-${market.base}-${market.quote}`, feeds, params);
    };
    return this.watchRecords('trades', symbol, since, limit, subscribe);
  }

  private marketOfTrades(client: StreamClient): Market | undefined {
    return client.subscriptions.trades?.market;
  }

  /** The newest trade comes first. */
  handleTrade(client: StreamClient, message: Dict) {
    const market = this.marketOfTrades(client);
    // Without a running subscription nobody can tell whose trades these are, so they are dropped.
    if (!market) return;
    const trades = this.safeList(message, 'data', []).map((raw) => this.parseWsOldTrade(raw, market));
    // Stored from oldest to newest: ids 3, 2, 1 go in as 1, 2, 3. The copy leaves the parsed list
    // as it was.
    this.keepRecords(client, 'trades', trades.toReversed());
  }

  /** Side, time, amount, price and id: as a list, or as a text with colons. */
  parseWsOldTrade(raw: string | unknown[], market?: Market): Trade {
    // "buy:1000:0.5:200:7" splits into side buy, time 1000, amount 0.5, price 200 and id 7. Amount
    // stands before price.
    const values = typeof raw === 'string' ? raw.split(':') : raw;
    return this.safeTrade(
      {
        id: this.safeString(values, 4),
        timestamp: this.safeInteger(values, 1),
        symbol: market?.symbol,
        side: this.safeString(values, 0),
        price: this.safeString(values, 3),
        amount: this.safeString(values, 2),
        info: values,
      },
      market,
    );
  }

  /** Candles do not tell their timeframe, so a connection can follow only one for each symbol. */
  override async watchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchCandles('ohlcv', symbol, timeframe, since, limit, ([feed]) => {
      // The name leaves out the timeframe, so "1m" and "5m" of one symbol would look the same;
      // `only` records which one the topic is for.
      const topic = { ...feed!, name: `ohlcv:${feed!.symbol}`, only: timeframe };
      const rooms = [`pair-${feed!.market.baseId}-${feed!.market.quoteId}`];
      return this.subscribeTopics(this.urls.api.ws, [topic], () => ({
        e: 'init-ohlcv',
        i: timeframe,
        rooms,
        ...params,
      }));
    });
  }

  handleOHLCV(client: StreamClient, message: Dict) {
    const symbol = this.pairToSymbol(message.pair);
    // Read from the topic that watchOHLCV named, so the symbol must be spelled here exactly as
    // there.
    const timeframe: Str = client.subscriptions[`ohlcv:${symbol}`]?.timeframe;
    const candles = this.safeList(message, 'data', []).map((raw) => this.candleOf(raw, 0, [1, 2, 3, 4, 5]));
    this.keepCandles(client, 'ohlcv', symbol, timeframe, candles);
  }

  /** These come whatever the timeframe is. */
  handleOHLCV1m(client: StreamClient, { data }: Dict) {
    const symbol = this.pairToSymbol(this.safeString(data, 'pair'));
    // Lets minute candles through only where "1m" is being followed, so they cannot mix with the
    // candles of another timeframe.
    if (!this.topicOf(client, 'ohlcv', symbol, '1m')) return;
    this.keepCandles(client, 'ohlcv', symbol, '1m', [this.candleOf(data, 'time', ['o', 'h', 'l', 'c', 'v'])]);
  }

  /**
   * Takes lists by index and objects by name. The order of `keys` decides the result, so it must
   * be open, high, low, close, volume.
   */
  private candleOf(raw: Dict, timeKey: string | number, keys: (string | number)[]): OHLCV {
    return [this.safeTimestamp(raw, timeKey), ...keys.map((key) => this.safeNumber(raw, key))] as OHLCV;
  }

  /** Needs a login. The exchange keeps the book to the limit of the first call. */
  override async watchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    const subscribe = async ([feed]: MarketFeed[]) => {
      // The login has to be finished before the subscription is sent.
      await this.authenticate();
      // A missing limit is sent as depth 0.
      const data = { pair: pairOf(feed!.market), subscribe: true, depth: limit ?? 0 };
      // The `oid` is merged last so that parameters cannot replace it.
      return this.subscribeTopics(this.urls.api.ws, [{ ...feed!, name: feed!.hash }], (_, oid) =>
        this.deepExtend({ e: 'order-book-subscribe', data }, params, { oid }),
      );
    };
    return this.watchBooks('orderbook', symbol, limit, subscribe, params);
  }

  handleOrderBookSnapshot(client: StreamClient, { data }: Dict) {
    // The id stored here as nonce is the number that the first update has to continue.
    this.replaceBook(client, 'orderbook', this.pairToSymbol(this.safeString(data, 'pair')), {
      bids: data?.bids,
      asks: data?.asks,
      timestamp: this.safeInteger2(data, 'timestamp_ms', 'timestamp'),
      nonce: this.safeInteger(data, 'id'),
    });
  }

  handleOrderBookUpdate(client: StreamClient, { data }: Dict) {
    const id = this.safeInteger(data, 'id');
    this.updateBook(client, 'orderbook', this.pairToSymbol(this.safeString(data, 'pair')), {
      bids: data?.bids,
      asks: data?.asks,
      timestamp: this.safeInteger(data, 'time'),
      nonce: id,
      // After nonce 10 only id 11 is next. A repeated 10, a skipped 12 and a missing id all count
      // as a gap.
      follows: (nonce) => (id === nonce + 1 ? 'next' : 'gap'),
    });
  }

  override brokenBookError() {
    return new InvalidNonce(`${this.id} watchOrderBook() skipped a message`);
  }
}
