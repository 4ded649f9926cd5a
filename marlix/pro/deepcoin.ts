import { lacks, supports } from '../base/capabilities.ts';
import { BadRequest } from '../base/errors.ts';
import type {
  Dict,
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
import type { BookUpdate } from '../base/ws/bookUpdates.ts';
import type { Feed, MarketFeed, Stream } from '../base/ws/feeds.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import type { HeldTopic, RequestId } from '../base/ws/topicTable.ts';
import { deepcoin as deepcoinRest } from '../exchanges/deepcoin/index.ts';

const HOST = 'wss://stream.deepcoin.com';
const RENEWAL_MS = 1_800_000;
const LAST_MINUTE_MS = 60_000;
const BOOK_DEPTH = 25;

const periods = {
  '1m': '1m',
  '5m': '5m',
  '15m': '15m',
  '30m': '30m',
  '1h': '1h',
  '4h': '4h',
  '12h': '12h',
  '1d': '1d',
  '1w': '1w',
  '1M': '1o',
  '1y': '1y',
};

const handlers = {
  RecvTopicAction: 'handleSubscriptionStatus',
  PO: 'handleTicker',
  PMT: 'handleTrades',
  PK: 'handleOHLCV',
  PMO: 'handleOrderBook',
  PushTrade: 'handleMyTrade',
  PushOrder: 'handleOrder',
  PushPosition: 'handlePosition',
} as const;

const sides = { '0': 'buy', '1': 'sell' };
const roles = { '0': 'maker', '1': 'taker' };
const orderStatuses = { '1': 'closed', '4': 'open', '6': 'canceled' };
const positionSides = { '0': 'long', '1': 'short' };
const marginModes = { '0': 'isolated', '1': 'cross' };

/** DeepCoin has a public connection for spot markets, one for swaps, and a private one that needs no subscription. */
export class deepcoin extends deepcoinRest {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: {
        ...supports(`
          ws unWatchOHLCV unWatchOrderBook unWatchTicker unWatchTrades watchMyTrades watchOHLCV watchOrderBook
          watchOrders watchPositions watchTicker watchTrades`),
        ...lacks(`
          cancelAllOrdersWs cancelOrdersWs cancelOrderWs createOrderWs editOrderWs watchBalance watchBidsAsks
          watchFundingRate watchFundingRates watchLiquidations watchLiquidationsForSymbols watchMarkPrice
          watchMarkPrices watchMyLiquidations watchMyLiquidationsForSymbols watchOHLCVForSymbols
          watchOrderBookForSymbols watchTickers watchTradesForSymbols`),
      },
      urls: {
        api: {
          ws: {
            public: {
              spot: `${HOST}/streamlet/trade/public/spot?platform=api`,
              swap: `${HOST}/streamlet/trade/public/swap?platform=api`,
            },
            private: `${HOST}/v1/private`,
          },
        },
      },
      options: { authenticate: { method: 'privateGetDeepcoinListenkeyExtend' }, timeframes: periods },
    });
  }

  override async watchTicker(symbol: string, params: Dict = {}) {
    return this.watchLatest('ticker', symbol, ([feed]) => this.watchPublic(feed!, '7', params));
  }

  override async watchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords('trades', symbol, since, limit, ([feed]) =>
      this.watchPublic(feed!, '2', params),
    );
  }

  override async watchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    const suffix = `_${this.translate(this.options.timeframes, timeframe)}`;
    return this.watchCandles('ohlcv', symbol, timeframe, since, limit, ([feed]) =>
      this.watchPublic(feed!, '11', params, suffix),
    );
  }

  override watchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    const subscribe = ([feed]: MarketFeed[]) =>
      this.watchPublic({ ...feed!, snapshot: 'pushed', depth: BOOK_DEPTH }, '25', params, '_0.1');
    return this.watchBooks('orderbook', symbol, limit, subscribe, params);
  }

  override async unWatchTicker(symbol: string, params: Dict = {}): Promise<unknown> {
    return this.unWatchPublic('ticker', symbol, params);
  }

  override async unWatchTrades(symbol: string, params: Dict = {}): Promise<unknown> {
    return this.unWatchPublic('trades', symbol, params);
  }

  override async unWatchOHLCV(symbol: string, timeframe = '1m', params: Dict = {}): Promise<unknown> {
    return this.unWatchPublic('ohlcv', symbol, params, timeframe);
  }

  override async unWatchOrderBook(symbol: string, params: Dict = {}): Promise<unknown> {
    return this.unWatchPublic('orderbook', symbol, params);
  }

  /** The topic keeps the number of its request: answers name it, and so does the unsubscription. */
  watchPublic(feed: MarketFeed & Dict, topicId: string, params: Dict = {}, suffix = '') {
    const topics: HeldTopic[] = [{ ...feed, name: nameOf(feed), topicId, suffix }];
    return this.subscribeTopics(this.urls.api.ws.public[feed.market.type], topics, ([topic], id) => {
      topic!.localNo = id;
      return this.deepExtend(this.createPublicRequest(feed.market, id, topicId, suffix), params);
    });
  }

  async unWatchPublic(stream: Stream, symbol: string, params: Dict = {}, timeframe?: string) {
    await this.loadMarkets();
    const feed = timeframe
      ? this.candleFeedsOf('ohlcv', [[symbol, timeframe]])[0]!
      : this.marketFeedsOf(stream, symbol)[0]!;
    const name = nameOf(feed);
    if (!Object.values(this.clients).some(({ subscriptions }) => name in subscriptions)) {
      throw new BadRequest(`${this.id} no subscription for ${name}`);
    }
    return this.unsubscribeTopics([feed], ([topic]) =>
      this.deepExtend(this.unsubscriptionOf(topic!), params),
    );
  }

  /** Only a new subscription is sure to begin with a full book. */
  override onBookDropped(client: StreamClient, topic: HeldTopic) {
    client.send(this.unsubscriptionOf(topic));
  }

  private unsubscriptionOf({ market, localNo, topicId, suffix }: HeldTopic) {
    return this.createPublicRequest(market!, localNo, topicId, suffix, true);
  }

  createPublicRequest(
    market: Market,
    localNo: RequestId,
    topicId: string,
    suffix = '',
    isUnsubscription = false,
  ) {
    const instrument = market.spot ? market.symbol : market.baseId + market.quoteId;
    return {
      sendTopicAction: {
        Action: isUnsubscription ? '2' : '1',
        FilterValue: `DeepCoin_${instrument}${suffix}`,
        LocalNo: localNo,
        ResumeNo: -1,
        TopicID: topicId,
      },
    };
  }

  override async watchMyTrades(symbol?: Str, since?: Int, limit?: Int, _params: Dict = {}) {
    return this.watchRecords<Trade>('myTrades', symbol, since, limit, (feeds) => this.watchPrivate(feeds));
  }

  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, _params: Dict = {}) {
    return this.watchRecords<Order>('orders', symbol, since, limit, (feeds) => this.watchPrivate(feeds));
  }

  override async watchPositions(symbols?: Strings, since?: Int, limit?: Int, _params: Dict = {}) {
    return this.watchKeptPositions('positions', symbols, since, limit, (feeds) => this.watchPrivate(feeds));
  }

  async watchPrivate(feeds: Feed[]) {
    const url = this.withQuery(this.urls.api.ws.private, { listenKey: await this.authenticate() });
    return this.subscribeTopics(
      url,
      feeds.map((feed) => ({ ...feed, name: 'private' })),
    );
  }

  /** Gives the listen key. It is renewed while a connection uses it, and by the first call in its last minute. */
  async authenticate(params: Dict = {}): Promise<string> {
    this.checkRequiredCredentials();
    const obtain = async (expiring: Str) => {
      const { data } = await this.requestListenKey(expiring, params);
      const expires = this.safeTimestamp(data, 'expire_time');
      const validForMs = expires === undefined ? undefined : expires - LAST_MINUTE_MS - this.milliseconds();
      return { key: this.safeString(data, 'listenkey'), validForMs };
    };
    const renew = (listenkey: string) =>
      this.privateGetDeepcoinListenkeyExtend({ listenkey, ...this.omit(params, 'method') });
    return this.streamKey('listenKey', { obtain, renew, renewEveryMs: RENEWAL_MS });
  }

  private async requestListenKey(listenkey: Str, params: Dict): Promise<Dict> {
    const [method, query] = this.handleOptionAndParams(params, 'authenticate', 'method');
    const acquire = () => this.privateGetDeepcoinListenkeyAcquire(query);
    if (listenkey === undefined || method === 'privateGetDeepcoinListenkeyAcquire') return acquire();
    return this.privateGetDeepcoinListenkeyExtend({ listenkey, ...query }).catch(acquire);
  }

  /** The private side never answers. */
  override ping(client: StreamClient) {
    if (client.url.includes('private')) this.handlePong(client);
    return 'ping';
  }

  handlePong(client: StreamClient) {
    client.lastPong = this.milliseconds();
  }

  override handleMessage(client: StreamClient, message: any) {
    if (message === 'pong') return this.handlePong(client);
    if (!this.isDictionary(message)) return;
    if (message.m && message.m !== 'Success') return this.handleErrorMessage(client, message);
    const handler = handlers[(message.a ?? message.action) as keyof typeof handlers];
    if (handler) this[handler](client, message);
  }

  /** An error that names no subscription of ours fails everybody who waits. */
  handleErrorMessage(client: StreamClient, message: Dict) {
    const text = this.safeString(message, 'm');
    const error = this.matchedError(`${this.id} ${this.json(message)}`, { exact: text, broad: text });
    if (!this.failRequest(client, this.subjectOf(message), error)) throw error;
  }

  handleSubscriptionStatus(client: StreamClient, message: Dict) {
    const isEnded = this.safeString(this.publicRecords(message)[0], 'A') === '2';
    if (isEnded) this.confirmUnsubscription(client, this.subjectOf(message));
    else this.answerRequest(client, this.subjectOf(message));
  }

  private subjectOf(message: Dict) {
    const number = this.safeInteger(this.publicRecords(message)[0], 'L');
    return ({ localNo }: HeldTopic) => number !== undefined && localNo === number;
  }

  handleTicker(client: StreamClient, message: Dict) {
    const tickers = this.publicRecords(message).map((raw) => this.parseWsTicker(raw));
    this.keepLatest(client, 'ticker', tickers);
  }

  parseWsTicker(raw: Dict, market?: Market): Ticker {
    const own = this.marketOf(raw, market);
    const volume = this.safeString(raw, 'V');
    const turnover = this.safeString(raw, 'T');
    const ticker = {
      timestamp: this.safeInteger(raw, 'U'),
      high: this.safeString(raw, 'H'),
      low: this.safeString(raw, 'L'),
      open: this.safeString(raw, 'O'),
      last: this.safeString(raw, 'N'),
      bid: this.safeString(raw, 'BP1'),
      ask: this.safeString(raw, 'AP1'),
      baseVolume: own.inverse ? turnover : volume,
      quoteVolume: own.inverse ? volume : turnover,
      ...(own.linear && this.volumesOfContracts(volume, turnover, own)),
      info: raw,
    };
    return this.safeTicker(ticker, own);
  }

  handleTrades(client: StreamClient, message: Dict) {
    const trades = this.publicRecords(message).map((raw) => this.parseWsTrade(raw));
    this.keepRecords(client, 'trades', trades);
  }

  /** "T" is the time of a public trade, and the cost of an own one, whose time is "TT". */
  override parseWsTrade(raw: Dict, market?: Market): Trade {
    const own = this.marketOf(raw, market);
    const ownTime = this.safeTimestamp(raw, 'TT');
    const fee = this.safeText(raw, 'F');
    const trade = {
      id: this.safeString2(raw, 'TradeID', 'TI'),
      order: this.safeString(raw, 'OS'),
      timestamp: ownTime ?? this.safeTimestamp(raw, 'T'),
      symbol: own.symbol,
      side: this.translate(sides, this.safeString(raw, 'D')),
      takerOrMaker: this.translate(roles, this.safeString(raw, 'm')),
      price: this.safeString(raw, 'P'),
      amount: this.safeString(raw, 'V'),
      cost: ownTime === undefined ? undefined : this.safeString(raw, 'T'),
      fee: fee && { cost: fee, currency: this.safeCurrencyCode(this.safeString(raw, 'f')) },
      info: raw,
    };
    return this.safeTrade(trade, own);
  }

  /** The candles of one frame belong to one subscription. */
  handleOHLCV(client: StreamClient, message: Dict) {
    const records = this.publicRecords(message);
    const period = this.safeString(records[0], 'P');
    const timeframe = this.findTimeframe(period, this.options.timeframes) ?? period;
    const { symbol } = this.marketOf(records[0]);
    this.keepCandles(client, 'ohlcv', symbol, timeframe, this.parseWsOHLCVs(records));
  }

  override parseWsOHLCV(raw: Dict, _market?: Market): OHLCV {
    const values = ['O', 'H', 'L', 'C', 'V'].map((key) => this.safeNumber(raw, key));
    return [this.safeTimestamp(raw, 'B'), ...values] as OHLCV;
  }

  handleOrderBook(client: StreamClient, message: Dict) {
    if (message.t === 'f') this.handleOrderBookSnapshot(client, message);
    else this.handleOrderBookMessage(client, message);
  }

  handleOrderBookSnapshot(client: StreamClient, message: Dict) {
    this.replaceBook(client, 'orderbook', ...this.bookUpdateOf(message));
  }

  handleOrderBookMessage(client: StreamClient, message: Dict) {
    this.updateBook(client, 'orderbook', ...this.bookUpdateOf(message));
  }

  /** A frame's time, if it has one, is its place in the sequence: a change not later than the book is passed over. */
  private bookUpdateOf(message: Dict): [symbol: string, update: BookUpdate] {
    const levels = this.publicRecords(message);
    const timestamp = this.safeInteger(message, 'mt');
    const update: BookUpdate = {
      bids: levels.filter(({ D }) => String(D) === '0'),
      asks: levels.filter(({ D }) => String(D) === '1'),
      keys: ['P', 'V'],
      timestamp,
      last: timestamp,
    };
    return [this.marketOf(levels[0]).symbol, update];
  }

  handleMyTrade(client: StreamClient, message: Dict) {
    const trades = this.privateRecords(message).map((raw) => this.parseWsTrade(raw));
    this.keepRecords(client, 'myTrades', trades);
  }

  handleOrder(client: StreamClient, message: Dict) {
    const orders = this.privateRecords(message).map((raw) => this.parseWsOrder(raw));
    this.keepRecords(client, 'orders', orders);
  }

  override parseWsOrder(raw: Dict, market?: Market): Order {
    const own = this.marketOf(raw, market);
    const order = {
      id: this.safeString(raw, 'OS'),
      timestamp: this.safeTimestamp(raw, 'IT'),
      lastUpdateTimestamp: this.safeTimestamp(raw, 'U'),
      status: this.translate(orderStatuses, this.safeString(raw, 'Or')),
      symbol: own.symbol,
      side: this.translate(sides, this.safeString(raw, 'D')),
      price: this.safeString(raw, 'P'),
      average: this.safeString(raw, 't'),
      amount: this.safeString(raw, 'V'),
      filled: this.safeString2(raw, 'VT', 'v'),
      cost: this.safeString(raw, 'T'),
      takeProfitPrice: this.safeString(raw, 'TPT'),
      stopLossPrice: this.safeString(raw, 'SLT'),
      info: raw,
    };
    return this.safeOrder(order, own);
  }

  handlePosition(client: StreamClient, message: Dict) {
    const positions = this.privateRecords(message).map((raw) => this.parseWsPosition(raw));
    this.keepPositions(client, 'positions', positions);
  }

  parseWsPosition(raw: Dict, market?: Market): Position {
    return this.safePosition({
      info: raw,
      symbol: this.marketOf(raw, market).symbol,
      timestamp: this.safeTimestamp(raw, 'U'),
      contracts: this.safeNumber(raw, 'Po'),
      side: this.translate(positionSides, this.safeString(raw, 'p')),
      leverage: this.safeNumberOmitZero(raw, 'l'),
      entryPrice: this.safeNumber(raw, 'OP'),
      marginMode: this.translate(marginModes, this.safeString(raw, 'i')),
      maintenanceMargin: this.safeNumber(raw, 'u'),
      hedged: true,
    });
  }

  private publicRecords(message: Dict): Dict[] {
    return this.recordsOf(this.safeRecords(message, 'r').map(({ d }) => d));
  }

  private privateRecords(message: Dict): Dict[] {
    return this.safeRecords(message, 'result').flatMap(({ data }) => (data?.I ? [data] : []));
  }

  private marketOf(raw: Dict | undefined, market?: Market): Market {
    return this.safeMarket(this.safeString(raw, 'I'), market, '/');
  }
}

const nameOf = ({ stream, symbol, timeframe }: MarketFeed & Dict) =>
  [stream, symbol, timeframe].filter(Boolean).join('::');
