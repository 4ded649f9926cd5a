/*
 * Streams WOO market data and account reports over two connections, a public one and a private one
 * whose address carries a key. Watch methods hand feeds to `watchPublic` or `watchTopics`, which
 * name the topics and send them in batches. Incoming frames enter at `handleMessage`, which
 * settles answers to requests first and then picks a handler by command or by the first word of
 * the topic. A handler parses the short field names and stores the result under the stream name
 * that the matching watch method waits on, so both sides must use the same name. Private methods
 * must authenticate before they subscribe.
 */
import { lacks, supports } from '../base/capabilities.ts';
import { ExchangeError, NetworkError, NotSupported } from '../base/errors.ts';
import type {
  Dict,
  FundingRate,
  Int,
  Market,
  OHLCV,
  Order,
  Position,
  Str,
  Strings,
  Ticker,
  Trade,
} from '../base/records.ts';
import type { BookSnapshot, BookUpdate } from '../base/ws/bookUpdates.ts';
import type { Ending, Feed, MarketFeed, Stream, Topic } from '../base/ws/feeds.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import type { RequestId } from '../base/ws/topicTable.ts';
import { woo as wooRest } from '../exchanges/woo/index.ts';

/**
 * Holds for subscribing and unsubscribing alike: 45 topics take three messages, of 20, 20 and 5.
 */
const TOPICS_PER_MESSAGE = 20;
/**
 * One day: 24 × 60 × 60 × 1000 milliseconds.
 */
const KEY_VALID_MS = 86_400_000;

/**
 * A depth becomes the last part of the topic name, so these values reach the exchange as they
 * stand.
 */
const bookDepths = [50, 200, 500];

/**
 * Serves as the check on the argument and, unchanged, as the last part of the candle topic.
 */
const streamedTimeframes = ['1m', '5m', '15m', '30m', '1h', '1d', '1w', '1M'];

/** The `mt` of a report that an edit or a cancel was refused: it is about no order. */
const refusals = [1, 2, 3];

/** By command, or by the first word of a topic. */
const handlers = new Map<unknown, string>(
  Object.entries({
    PING: 'handlePing',
    orderbookupdate: 'handleOrderBook',
    ticker: 'handleTickers',
    tickers: 'handleTickers',
    bbo: 'handleBidAsk',
    kline: 'handleOHLCV',
    trade: 'handleTrades',
    estfundingrate: 'handleFundingRate',
    executionreport: 'handleOrderUpdate',
    algoexecutionreport: 'handleOrderUpdate',
    position: 'handlePositions',
    balance: 'handleBalance',
  }),
);

/**
 * Production and staging differ in the host alone; both connections have the same paths on each.
 */
const addressesAt = (host: string) => ({
  ws: { public: `wss://${host}/v3/public`, private: `wss://${host}/v3/private` },
});

/**
 * What a watch method passes on before `watchTopics` has given it its name.
 */
type UnnamedTopic = Omit<Topic, 'name'>;

/** The names of fields are short here: `s` is a market's id, `ts` a time in milliseconds. */
export class woo extends wooRest {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: {
        ...supports(`
          ws unWatchBidsAsks unWatchOHLCV unWatchOrderBook unWatchTicker unWatchTickers unWatchTrades
          watchBalance watchBidsAsks watchFundingRate watchMyTrades watchOHLCV watchOrderBook watchOrders
          watchPositions watchTicker watchTickers watchTrades`),
        ...lacks('watchFundingRates watchTradesForSymbols'),
      },
      urls: { api: addressesAt('wss.woox.io'), test: addressesAt('wss.staging.woox.io') },
      streaming: { keepAlive: 9000 },
      options: {
        tradesLimit: 1000,
        ordersLimit: 1000,
        watchPositions: { fetchPositionsSnapshot: true, awaitPositionsSnapshot: true },
      },
    });
  }

  override async watchTicker(symbol: string, params: Dict = {}) {
    return this.watchLatest('ticker', symbol, (feeds) => this.watchPublic(feeds, 'ticker', params));
  }

  override async watchTickers(symbols?: Strings, params: Dict = {}) {
    // The name does not depend on the feed: one topic brings the tickers of all markets, whatever
    // symbols were asked for.
    const subscribe = (feeds: Feed[]) =>
      this.watchTopics(this.urls.api.ws.public, feeds, () => 'tickers', params);
    // Kept apart from the stream `ticker` of single markets; `handleTickers` makes the same split
    // by the topic of the frame.
    return this.watchLatestForSymbols('ticker/all', symbols, subscribe, { orAll: true });
  }

  override async watchBidsAsks(symbols?: Strings, params: Dict = {}) {
    return this.watchLatestForSymbols('bidsasks', symbols, (feeds) => this.watchPublic(feeds, 'bbo', params));
  }

  override async watchFundingRate(symbol: string, params: Dict = {}) {
    return this.watchLatest<FundingRate>('fundingRate', symbol, (feeds) =>
      this.watchPublic(feeds, 'estfundingrate', params),
    );
  }

  override async watchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords('trades', symbol, since, limit, (feeds) =>
      this.watchPublic(feeds, 'trade', params),
    );
  }

  override async watchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    // Refused before anything is subscribed, since the timeframe would otherwise go into a topic
    // name that the exchange does not stream.
    if (!streamedTimeframes.includes(timeframe)) {
      throw new ExchangeError(
        `${this.id} watchOHLCV timeframe argument must be ${streamedTimeframes.join(', ')}`,
      );
    }
    return this.watchCandles('ohlcv', symbol, timeframe, since, limit, (feeds) =>
      this.watchPublic(feeds, 'kline', params, timeframe),
    );
  }

  /** A book has 50, 200 or 500 levels; while it runs it keeps the depth that it began with. */
  override async watchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    // A limit of 100 gives a depth of 200; without a limit the 0 gives the smallest, 50.
    const depth = this.findNearestCeiling(bookDepths, limit ?? 0);
    return this.watchBooks('orderbook', symbol, limit, (feeds) => {
      // The snapshot is asked for with the same depth as the stream, so that the updates fit the
      // book they are applied to.
      const topics = feeds.map((feed) => ({ ...feed, depth, snapshot: { limit: depth, params } }));
      // With the depth in the name, as in "orderbookupdate@PERP_BTC_USDT@200", `handleOrderBook`
      // can tell frames of another depth from those of the running topic.
      return this.watchPublic(topics, 'orderbookupdate', params, depth);
    });
  }

  /** The parameter `trigger: true` means algo orders. */
  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const [isAlgo, rest] = this.handleTriggerAndParams(params);
    // `handleOrderUpdate` chooses between the same two names by topic; a change here has to be
    // made there too.
    const stream = isAlgo ? 'orders/algo' : 'orders';
    return this.watchRecords<Order>(stream, symbol, since, limit, (feeds) =>
      this.watchReports(feeds, isAlgo, rest),
    );
  }

  /** The parameter `trigger: true` means the trades of algo orders. */
  override async watchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const [isAlgo, rest] = this.handleTriggerAndParams(params);
    // Fills of plain and of algo orders share this one stream, although they arrive on different
    // topics.
    return this.watchRecords<Trade>('myTrades', symbol, since, limit, (feeds) =>
      this.watchReports(feeds, isAlgo, rest),
    );
  }

  /**
   * Orders and own trades both live on this topic, because a report on an order also carries its
   * fill. The topic names no market, so a symbol does not narrow what the exchange sends.
   */
  private async watchReports(feeds: Feed[], isAlgo: boolean, params: Dict) {
    const topic = isAlgo ? 'algoexecutionreport' : 'executionreport';
    return this.watchTopics(await this.authenticate(), feeds, () => topic, params);
  }

  override async watchPositions(symbols?: Strings, since?: Int, limit?: Int, params: Dict = {}) {
    // The address contains the key, so it is obtained once and used both for the subscription and
    // as the source of the first positions.
    const url = await this.authenticate();
    const subscribe = (feeds: Feed[]) => this.watchTopics(url, feeds, () => 'position', params);
    const source = { url, load: () => this.loadOpenPositions() };
    return this.watchKeptPositions('positions', symbols, since, limit, subscribe, source);
  }

  override async watchBalance(params: Dict = {}) {
    await this.loadMarkets();
    const url = await this.authenticate();
    return this.watchKeptBalance('balance', (feeds) => this.watchTopics(url, feeds, () => 'balance', params));
  }

  override async unWatchTicker(symbol: string, params: Dict = {}): Promise<unknown> {
    return this.unWatchMarkets('ticker', [symbol], params);
  }

  override async unWatchBidsAsks(symbols?: Strings, params: Dict = {}): Promise<unknown> {
    return this.unWatchMarkets('bidsasks', symbols, params);
  }

  override async unWatchOrderBook(symbol: string, params: Dict = {}): Promise<unknown> {
    return this.unWatchMarkets('orderbook', [symbol], params);
  }

  override async unWatchTrades(symbol: string, params: Dict = {}): Promise<unknown> {
    return this.unWatchMarkets('trades', [symbol], params);
  }

  /**
   * Candles are told apart by symbol and timeframe: the timeframe must be the one that was
   * watched, or another feed is meant.
   */
  override async unWatchOHLCV(symbol: string, timeframe = '1m', params: Dict = {}): Promise<unknown> {
    await this.loadMarkets();
    return this.unWatchTopics(this.candleFeedsOf('ohlcv', [[symbol, timeframe]]), params);
  }

  override async unWatchTickers(symbols?: Strings, params: Dict = {}): Promise<unknown> {
    // An empty list counts as no list and ends the stream of all tickers.
    if (symbols?.length) {
      throw new NotSupported(
        `${this.id} unWatchTickers() does not support a symbols argument. Only unwatch all tickers at once`,
      );
    }
    await this.unWatchMarkets('ticker/all', undefined, params);
    // Its frames have brought all markets, also those that nobody asked for.
    this.cleanCache({ topic: 'ticker' });
    return true;
  }

  /**
   * `stream` must be the name that the watch method used. Markets are loaded first because the
   * feeds are built from them.
   */
  private async unWatchMarkets(stream: Stream, symbols: Strings, params: Dict) {
    await this.loadMarkets();
    return this.unWatchTopics(this.feedsOf(stream, symbols), params);
  }

  /**
   * Mirrors `watchTopics`: the same batches and message shape, with only the command changed.
   */
  private unWatchTopics(feeds: Ending[], params: Dict) {
    return this.unsubscribeTopics(feeds, requestOf('UN_SUBSCRIBE', params), {
      perMessage: TOPICS_PER_MESSAGE,
    });
  }

  /** One topic for each market, such as "kline@PERP_BTC_USDT@1m". */
  watchPublic(feeds: (UnnamedTopic & MarketFeed)[], word: string, params: Dict, detail?: string | number) {
    // Without a detail the part is left out altogether, which gives "ticker@PERP_BTC_USDT" with no
    // "@" at its end.
    const nameOf = ({ market }: MarketFeed) =>
      [word, market.id, detail].filter((part) => part !== undefined).join('@');
    return this.watchTopics(this.urls.api.ws.public, feeds, nameOf, params);
  }

  private watchTopics<Own extends UnnamedTopic>(
    url: string,
    feeds: Own[],
    nameOf: (feed: Own) => string,
    params: Dict,
  ) {
    // Fields such as `depth` and `snapshot` stay on the topic. The name added here is what the
    // request lists and what `handleOrderBook` later compares with the topic of a frame.
    const topics = feeds.map((feed) => ({ ...feed, name: nameOf(feed) }));
    return this.subscribeTopics(url, topics, requestOf('SUBSCRIBE', params), {
      perMessage: TOPICS_PER_MESSAGE,
    });
  }

  /**
   * The address of the private streams, with a new key for each connection: the account has one at a time. It is good
   * for a day and cannot be renewed, so the connection ends with it.
   */
  async authenticate(): Promise<string> {
    const address = this.urls.api.ws.private;
    // The key is held under the plain address, while the connection opens at the address with the
    // key in its query. Private methods therefore subscribe with the returned address, not with
    // the configured one.
    const key = await this.streamKey(address, {
      obtain: async () => {
        const { data } = await this.v3PrivatePostAccountListenKey({ type: 'WEBSOCKET' });
        return this.safeString(data, 'authKey');
      },
      // Called when the day is over; throwing is how the end of the key is reported, as there is
      // no request that could extend it.
      renew: async () => {
        throw new NetworkError(`${this.id} the key of the private streams has run out`);
      },
      renewEveryMs: KEY_VALID_MS,
      endsWithConnection: true,
    });
    return this.withQuery(address, { key });
  }

  override ping() {
    return { cmd: 'PING', ts: this.milliseconds() };
  }

  /**
   * The time of the exchange's own ping goes back unchanged.
   */
  handlePing(client: StreamClient, { ts }: Dict) {
    client.send({ cmd: 'PONG', ts });
  }

  /** Only an answer tells its success. */
  override handleMessage(client: StreamClient, message: Dict) {
    // Tested against undefined, so that `success: false` also counts as an answer and reaches the
    // waiting request.
    if (message.success !== undefined) return this.handleAnswer(client, message);
    // A command goes before a topic; "kline@PERP_BTC_USDT@1m" is looked up as "kline". Frames with
    // an unlisted word are ignored.
    const handler = handlers.get(message.cmd ?? this.safeString(message, 'topic')?.split('@')[0]);
    if (handler) (this as Dict)[handler](client, message);
  }

  /**
   * The id is the one that `requestOf` put into the message. A refusal hands over the whole answer
   * as the reason.
   */
  private handleAnswer(client: StreamClient, message: Dict) {
    if (message.success) this.answerRequest(client, message.id);
    else this.failRequest(client, message.id, message);
  }

  handleTickers(client: StreamClient, { topic, data }: Dict) {
    // Wrapping and flattening turns a single record into a list of one and leaves a list as it is.
    const tickers = this.recordsOf([data].flat()).map((raw) => this.parseWsTicker(raw));
    this.keepLatest(client, topic === 'tickers' ? 'ticker/all' : 'ticker', tickers);
  }

  parseWsTicker(raw: Dict, market?: Market): Ticker {
    const own = this.safeMarket(this.safeString(raw, 's'), market);
    const ticker = {
      symbol: own.symbol,
      timestamp: this.safeInteger(raw, 'ts'),
      high: this.safeString(raw, 'h'),
      low: this.safeString(raw, 'l'),
      open: this.safeString(raw, 'o'),
      close: this.safeString(raw, 'c'),
      baseVolume: this.safeString(raw, 'v'),
      quoteVolume: this.safeString(raw, 'a'),
      info: raw,
    };
    return this.safeTicker(ticker, own);
  }

  handleBidAsk(client: StreamClient, { data }: Dict) {
    this.keepLatest(client, 'bidsasks', [this.parseWsBidAsk(data)]);
  }

  /**
   * The result is a ticker with the best prices and their sizes only; no last price or volume is
   * read.
   */
  parseWsBidAsk(raw: Dict, market?: Market): Ticker {
    const own = this.safeMarket(this.safeString(raw, 's'), market);
    const ticker = {
      symbol: own.symbol,
      timestamp: this.safeInteger(raw, 'ts'),
      ask: this.safeString(raw, 'ap'),
      askVolume: this.safeString(raw, 'aq'),
      bid: this.safeString(raw, 'bp'),
      bidVolume: this.safeString(raw, 'bq'),
      info: raw,
    };
    return this.safeTicker(ticker, own);
  }

  handleFundingRate(client: StreamClient, { data }: Dict) {
    const { s: symbol, r: fundingRate, ft: fundingTs, ts: estFundingRateTimestamp } = data;
    // The short names are translated to those that the parser of the REST side reads. `info` is
    // then set back to the raw data, since it should not show the translated copy.
    const rate = this.parseFundingRate({ symbol, fundingRate, fundingTs, estFundingRateTimestamp });
    this.keepLatest(client, 'fundingRate', [{ ...rate, info: data }]);
  }

  handleOHLCV(client: StreamClient, { data }: Dict) {
    // The order of the keys is the order of a candle after its opening time: open, high, low,
    // close, volume.
    const values = ['o', 'h', 'l', 'c', 'v'].map((key) => this.safeNumber(data, key));
    const candle = [this.safeInteger(data, 'st'), ...values] as OHLCV;
    // `data.t` is the timeframe and has to be spelled as in the subscription, or the candle lands
    // under another feed.
    this.keepCandles(client, 'ohlcv', this.safeSymbol(data.s), data.t, [candle]);
  }

  /** Updates are known by their times: each names that of the one before. */
  handleOrderBook(client: StreamClient, { topic, ts, data }: Dict) {
    const symbol = this.safeSymbol(data.s);
    // The time inside the data comes first; that of the frame stands in for it.
    const time = this.safeInteger(data, 'ts', ts);
    const previous = this.safeInteger(data, 'prevTs');
    const bookTime = this.bookOf(client, 'orderbook', symbol)?.timestamp;
    // Skips what the book already contains and frames of a topic that is not the current one. The
    // check below then looks for a hole: with a book at 1000, an update from 1100 to 1200 means
    // that one was lost and the book is dropped, while one from 900 to 1200 overlaps and passes.
    // Without a book, Infinity keeps that check from firing.
    if (time <= (bookTime ?? 0) || this.topicOf(client, 'orderbook', symbol)?.name !== topic) return;
    // A snapshot has no nonce that the first update could follow.
    if ((previous ?? 0) > (bookTime ?? Infinity)) return this.dropBook(client, 'orderbook', symbol);
    // The time doubles as the sequence number: the next update must name exactly this `last` as
    // its `prevTs`. An update without `prevTs` is accepted as the next.
    this.updateBook(client, 'orderbook', symbol, {
      bids: data.bids,
      asks: data.asks,
      timestamp: time,
      first: previous,
      last: time,
      follows: (nonce) => (previous === undefined || previous === nonce ? 'next' : 'gap'),
    });
  }

  /** A snapshot has a time of its own, somewhere between those of two updates. */
  override getCacheIndex({ timestamp = 0 }: BookSnapshot, parked: BookUpdate[]): number {
    // Finds the first parked update newer than the snapshot; one with an equal time is already in
    // it. For a snapshot at 1000, updates 800–900 and 900–1100 give index 1. If all are older, the
    // length says that none is left to apply. If the first newer one starts at 1050, -1 says that
    // the stretch between is not covered.
    const position = parked.findIndex(({ last }) => last! > timestamp);
    if (position < 0) return parked.length;
    return (parked[position]!.first ?? 0) > timestamp ? -1 : position;
  }

  /** One trade, or a list of them. */
  handleTrades(client: StreamClient, { data }: Dict) {
    const trades = this.recordsOf([data].flat()).map((raw) => this.parseWsTrade(raw));
    this.keepRecords(client, 'trades', trades);
  }

  /** Reads a public trade, or the fill in a report on an order. */
  override parseWsTrade(raw: Dict, market?: Market): Trade {
    const own = this.safeMarket(this.safeString(raw, 's'), market);
    // The flag comes under either name. Without it the role stays undefined rather than becoming
    // taker.
    const isMaker = this.safeBool2(raw, 'mk', 'im');
    const fee = this.safeText(raw, 'f');
    // In a report `px` and `sx` belong to the order, `epx` and `esx` to the fill, so the latter
    // are read first: an order for 10 at 100 that fills 2 at 99.5 gives a trade of 2 at 99.5. A
    // public trade falls back to `px` and `sx`.
    return this.safeTrade(
      {
        id: this.safeString(raw, 'tid'),
        order: this.safeString2(raw, 'aid', 'oid'),
        timestamp: this.safeInteger(raw, 'ts'),
        symbol: own.symbol,
        type: this.safeStringLower(raw, 't'),
        side: this.safeStringLower(raw, 'sd'),
        takerOrMaker: isMaker === undefined ? undefined : isMaker ? 'maker' : 'taker',
        price: this.safeString2(raw, 'epx', 'px'),
        amount: this.safeString2(raw, 'esx', 'sx'),
        fee: fee && { cost: fee, currency: this.safeCurrencyCode(this.safeString(raw, 'fa')) },
        info: raw,
      },
      own,
    );
  }

  /** One report, or a list of them. */
  handleOrderUpdate(client: StreamClient, { topic, data }: Dict) {
    for (const report of this.recordsOf([data].flat())) {
      // A report without a market is passed over too, for it could not be filed under a symbol.
      if (refusals.includes(Number(report.mt)) || !this.safeText(report, 's')) continue;
      // Only a report with a positive trade id contains a fill; a missing id becomes NaN and fails
      // the comparison. The same report still updates the order below.
      if (Number(report.tid) > 0) this.keepRecords(client, 'myTrades', [this.parseWsTrade(report)]);
      this.handleOrder(client, report, topic === 'executionreport' ? 'orders' : 'orders/algo');
    }
  }

  /** A report has only its own time; the order keeps that of the first. */
  private handleOrder(client: StreamClient, report: Dict, stream: Stream<'orders'>) {
    const order = this.parseWsOrder(report);
    // Looked up before the new state is stored. With reports at 1000 and 1500, the order keeps
    // 1000 as its timestamp while `lastTradeTimestamp` becomes 1500. `datetime` is rewritten so
    // that it agrees.
    const timestamp = this.heldOrder(order.id, order.symbol)?.timestamp ?? order.timestamp;
    this.keepRecords(client, stream, [{ ...order, timestamp, datetime: this.iso8601(timestamp) }]);
  }

  /** Of two names, the first is that of an algo order. */
  override parseWsOrder(raw: Dict, market?: Market): Order {
    const own = this.safeMarket(this.safeString(raw, 's'), market);
    const timestamp = this.safeInteger(raw, 'ts');
    const fee = this.safeText(raw, 'tf');
    // One field tells both the type and the time in force, so it is read once and given to both.
    const type = this.safeStringLower(raw, 't');
    // `px` and `sx` are the order's own price and size; `aepx` and `tesx` cover all its fills so
    // far, unlike the single fill that `parseWsTrade` reads.
    return this.safeOrder(
      {
        id: this.safeString2(raw, 'aid', 'oid'),
        clientOrderId: this.omitZero(this.safeString2(raw, 'caid', 'cid')),
        timestamp,
        lastTradeTimestamp: timestamp,
        status: this.parseOrderStatus(this.safeString2(raw, 'as', 'ss')),
        symbol: own.symbol,
        type,
        timeInForce: this.parseTimeInForce(type),
        side: this.safeStringLower(raw, 'sd'),
        reduceOnly: this.safeBool(raw, 'ro'),
        price: this.safeString(raw, 'px'),
        triggerPrice: this.omitZero(this.safeString(raw, 'trp')),
        average: this.safeString(raw, 'aepx'),
        amount: this.safeString(raw, 'sx'),
        filled: this.safeString(raw, 'tesx'),
        fee: fee && { cost: fee, currency: this.safeCurrencyCode(this.safeString(raw, 'tfc')) },
        info: raw,
      },
      own,
    );
  }

  handlePositions(client: StreamClient, { data }: Dict) {
    const positions = this.safeRecords(data, 'positions').map((raw) => this.parseWsPosition(raw));
    // One hedged position is enough to treat the whole frame as hedged; an empty list counts as
    // one-way.
    this.keepPositions(client, 'positions', positions, { isOneWay: !positions.some(({ hedged }) => hedged) });
  }

  /** Only a position that names its side has another beside it; once it is closed, its size no longer tells which. */
  private parseWsPosition(raw: Dict): Position {
    // Renames the short fields to those that the REST parser knows, so both sources yield the same
    // kind of position.
    const position = this.parsePosition({
      symbol: raw.s,
      holding: raw.h,
      averageOpenPrice: raw.aop,
      markPrice: raw.mp,
      leverage: raw.lv,
      marginMode: raw.m,
      positionSide: raw.ps,
      timestamp: raw.ts,
    });
    const side = this.safeStringLower(raw, 'ps');
    const hedged = side === 'long' || side === 'short';
    // A closed position with `h` 0 and `ps` "LONG" stays long; any other `ps` leaves the side to
    // the parser.
    return { ...position, info: raw, hedged, side: hedged ? side : position.side };
  }

  handleBalance(client: StreamClient, { ts, data }: Dict) {
    const balance = { info: data, timestamp: ts };
    for (const raw of this.safeRecords(data, 'balances')) {
      // Only the total and the used part are read here; no free amount is taken from the record.
      const entry = { total: this.safeString(raw, 'h'), used: this.safeString(raw, 'f') };
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 't')), entry);
    }
    this.keepBalance(client, 'balance', balance);
  }
}

/**
 * The command and parameters are fixed first; topics and id follow for each message, as in `{ id:
 * 7, cmd: 'SUBSCRIBE', params: ['tickers'] }`. The caller's parameters are spread last and replace
 * a field of the same name. Being a constant below the class, it may be used inside methods but
 * not while the class is being defined.
 */
const requestOf = (cmd: string, params: Dict) => (topics: Topic[], id: RequestId) => ({
  id,
  cmd,
  params: topics.map(({ name }) => name),
  ...params,
});
