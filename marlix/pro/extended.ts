/*
 * Streams Extended's market and account data, where the URL says what is wanted, so that
 * subscribing means opening a connection. Market watches fill the market's id into a path, account
 * watches share `/account` with the API key in the handshake, and both end in `connectTo`.
 * `handleMessage` tells frames apart by their shape and passes them to handlers that write to the
 * stores the watch methods wait on. Books, trades and candles also follow the frame's `seq`: a gap
 * breaks a book, while for the other two only a frame that is not newer is dropped.
 */
import { lacks, supports } from '../base/capabilities.ts';
import { InvalidNonce } from '../base/errors.ts';
import type {
  Dict,
  FundingRate,
  Int,
  Market,
  Order,
  Position,
  Str,
  Strings,
  Trade,
} from '../base/records.ts';
import type { Feed, MarketFeed } from '../base/ws/feeds.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import type { HeldTopic } from '../base/ws/topicTable.ts';
import { extended as extendedRest } from '../exchanges/extended/index.ts';

/**
 * A path, though it looks like a host: it follows the host in both the live and the test URL.
 */
const STREAM_PATH = '/stream.extended.exchange/v1';

/**
 * Turns the parameter `price` into the exchange's `candleType`; a price that is not listed here
 * gives "trades".
 */
const candleTypesByPrice = { mark: 'mark-prices', index: 'index-prices' };

/** One frame may be for several: each handler runs if the frame has its type, or one of its members. */
const accountHandlers = [
  { handler: 'handleOrders', type: 'ORDER', members: ['orders'] },
  { handler: 'handleMyTrades', type: 'TRADE', members: ['trades'] },
  { handler: 'handlePositions', type: 'POSITION', members: ['positions'] },
  { handler: 'handleBalance', type: 'BALANCE', members: ['balance', 'spotBalances'] },
] as const;

/** Each stream of Extended is a connection of its own, on which nothing is sent; only the account's streams share one. */
export class extended extends extendedRest {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: {
        ...supports(`
          ws watchBalance watchFundingRate watchMarkPrice watchMyTrades watchOHLCV watchOrderBook watchOrders
          watchPositions watchTrades`),
        ...lacks('watchIndexPrice'),
      },
      urls: {
        api: { ws: `wss://api.starknet.{hostname}${STREAM_PATH}` },
        test: { ws: `wss://starknet.sepolia.{hostname}${STREAM_PATH}` },
      },
      options: { ws: { options: { headers: { 'User-Agent': this.userAgents.chrome } } } },
    });
  }

  /** Without a limit, the option `watchOrderBookLimit` says how many levels the caller gets. */
  override watchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    const levels = limit ?? this.safeInteger(this.options, 'watchOrderBookLimit', 1000);
    const subscribe = (feeds: MarketFeed[]) => this.watchPublic('/orderbooks/{market}', feeds, params);
    return this.watchBooks('orderbook', symbol, levels, subscribe, params);
  }

  override async watchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords('trades', symbol, since, limit, (feeds) =>
      this.watchPublic('/publicTrades/{market}', feeds, params),
    );
  }

  /** The parameter `price` ("mark" or "index"), or the exchange's own `candleType`, chooses other prices than those traded. */
  override async watchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    // A given `candleType` wins, because its default is worked out only when it is missing. Price
    // "mark" gives "mark-prices", and neither parameter gives "trades".
    const { price = '', candleType = this.safeString(candleTypesByPrice, price, 'trades'), ...rest } = params;
    // Candles of other prices must not mix with those traded, so "1m" stays "1m" for trades but
    // becomes "1m:mark-prices" for mark prices.
    const key = candleType === 'trades' ? timeframe : `${timeframe}:${candleType}`;
    // `candleType` fills its place in the path below, and what is left over becomes the query. An
    // `interval` among the caller's params replaces the translated timeframe.
    const query = { interval: this.translate(this.timeframes, timeframe), ...rest, candleType };
    return this.watchCandles('ohlcv', symbol, key, since, limit, (feeds) =>
      this.watchPublic('/candles/{market}/{candleType}', feeds, query),
    );
  }

  override async watchFundingRate(symbol: string, params: Dict = {}) {
    return this.watchLatest<FundingRate>('fundingRate', symbol, (feeds) =>
      this.watchPublic('/funding/{market}', feeds, params),
    );
  }

  override async watchMarkPrice(symbol: string, params: Dict = {}) {
    return this.watchLatest('ticker/markPrice', symbol, (feeds) =>
      this.watchPublic('/prices/mark/{market}', feeds, params),
    );
  }

  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, _params: Dict = {}) {
    return this.watchRecords<Order>('orders', symbol, since, limit, (feeds) => this.watchPrivate(feeds));
  }

  override async watchMyTrades(symbol?: Str, since?: Int, limit?: Int, _params: Dict = {}) {
    return this.watchRecords<Trade>('myTrades', symbol, since, limit, (feeds) => this.watchPrivate(feeds));
  }

  override async watchPositions(symbols?: Strings, since?: Int, limit?: Int, _params: Dict = {}) {
    return this.watchKeptPositions('positions', symbols, since, limit, (feeds) => this.watchPrivate(feeds));
  }

  override async watchBalance(_params: Dict = {}) {
    // `handleBalance` has to turn currency ids into codes, and a frame can come as soon as the
    // connection is open, so the markets are loaded first.
    await this.loadMarkets();
    return this.watchKeptBalance('balance', (feeds) => this.watchPrivate(feeds));
  }

  private watchPublic(path: string, feeds: MarketFeed[], params: Dict) {
    // Each public watch asks for one symbol, so the first feed's market is enough for the path. It
    // is set after the params, so a `market` among them cannot send the stream elsewhere.
    const [filledPath, query] = this.resolvePath(path, { ...params, market: feeds[0]!.market.id });
    return this.connectTo(this.withQuery(this.streamUrl(filledPath), query), feeds);
  }

  /**
   * Takes no params, so orders, trades, positions and balance get the same URL and with it the
   * same connection. The handshake must be set before connecting, because the headers can go only
   * with the request that opens the socket.
   */
  watchPrivate(feeds: Feed[]) {
    this.checkRequiredCredentials();
    const url = this.streamUrl('/account');
    this.useHandshake(url, () => ({ headers: { 'X-Api-Key': this.apiKey! } }));
    return this.connectTo(url, feeds);
  }

  private connectTo(url: string, feeds: Feed[]) {
    // No builder for a message is passed, as opening the URL is the whole subscription. The feed's
    // hash serves as the topic's name, which is never sent.
    return this.subscribeTopics(
      url,
      feeds.map((feed) => ({ ...feed, name: feed.hash })),
    );
  }

  private streamUrl(path: string): string {
    return this.implodeHostname(this.urls.api.ws) + path;
  }

  override handleMessage(client: StreamClient, message: Dict) {
    if (!this.isDictionary(message) || this.handleErrorMessage(client, message)) return;
    const { data } = message;
    // Trades have a member `S` and candles do not. An empty list goes to `handleOHLCV` too, which
    // finds no candle topic on a trades connection and returns.
    if (Array.isArray(data)) return this[data[0]?.S ? 'handleTrades' : 'handleOHLCV'](client, message);
    if (!this.isDictionary(data)) return;
    // A member counts by being present, even if it is null, so a handler can be called with
    // nothing to read. Data with both `orders` and `positions` runs both handlers, in the order of
    // the table.
    const ofAccount = accountHandlers.filter(
      ({ type, members }) => message.type === type || members.some((name) => name in data),
    );
    // The order matters: a book is not tested for but taken as what remains, so a further kind of
    // frame needs its own test before the last branch.
    if (ofAccount.length > 0) for (const { handler } of ofAccount) this[handler](client, message);
    else if (message.type === 'MP') this.handleMarkPrice(client, message);
    else if ('f' in data) this.handleFundingRate(client, message);
    else this.handleOrderBook(client, message);
  }

  /** Tells whether the frame is an error. That ends the connection, for only a new one tries again. */
  handleErrorMessage(client: StreamClient, message: Dict): boolean {
    const { error } = message;
    // An `error` that is missing, null or empty counts as none, and the frame goes on to the
    // handlers.
    if (!error) return false;
    const keys = { exact: this.safeString(error, 'code'), broad: this.safeString(error, 'message') };
    client.onError(this.matchedError(`${this.id} ${this.json(message)}`, keys));
    return true;
  }

  /** In a change, "q" is the difference and "c", where it is given, the new size. */
  handleOrderBook(client: StreamClient, message: Dict) {
    const { data } = message;
    const symbol = this.safeSymbol(this.safeString(data, 'm'));
    const sequence = this.safeInteger(message, 'seq');
    const terms = { timestamp: this.safeInteger(message, 'ts'), nonce: sequence };
    // The kind can stand on the frame or inside its data; the frame's own `type` wins. Whatever is
    // not a snapshot is treated as a change.
    if ((message.type ?? data.t) === 'SNAPSHOT') {
      // Levels of a snapshot are passed as they come, so `keys` says which members hold price and
      // size. Changes are made into pairs first and need no keys.
      this.replaceBook(client, 'orderbook', symbol, {
        ...terms,
        bids: data.b,
        asks: data.a,
        keys: ['p', 'q'],
      });
      return;
    }
    this.updateBook(client, 'orderbook', symbol, {
      ...terms,
      bids: data.b?.map(changedLevel),
      asks: data.a?.map(changedLevel),
      // With the book at 7, only 8 is next. A jump to 9, a repeated 7 or a missing number are all
      // gaps, since a change applied out of turn would leave wrong sizes in the book.
      follows: (nonce) => (sequence === nonce + 1 ? 'next' : 'gap'),
    });
  }

  override brokenBookError() {
    return new InvalidNonce(`${this.id} watchOrderBook received invalid nonce`);
  }

  handleTrades(client: StreamClient, message: Dict) {
    // The first trade is sure to exist, because `handleMessage` sends only lists whose first item
    // has `S`. Its market is used for the whole frame.
    const market = this.safeMarket(this.safeString(message.data[0], 'm'));
    // Checked before anything is stored, so that a repeated frame does not add its trades twice. A
    // frame whose topic is no longer held is dropped as well.
    if (!this.takeIfNew(this.topicOf(client, 'trades', market.symbol), message)) return;
    this.keepRecords(
      client,
      'trades',
      this.recordsOf(message.data).map((raw) => this.parseTrade(raw, market)),
    );
  }

  /** Candles name neither their market nor their timeframe: the connection does. */
  handleOHLCV(client: StreamClient, message: Dict) {
    // The market, price type and interval are all fixed in the URL, so the first candle topic on
    // the connection tells what the frame is about.
    const topic = client.topics.all.find(({ stream }) => stream === 'ohlcv');
    if (!topic || !this.takeIfNew(topic, message)) return;
    const candles = this.recordsOf(message.data).map((raw) => this.parseOHLCV(raw));
    this.keepCandles(client, 'ohlcv', topic.symbol!, topic.timeframe, candles);
  }

  /** Tells whether the frame is later than the topic's last one, and notes its number. */
  private takeIfNew(topic: HeldTopic | undefined, message: Dict): boolean {
    const sequence = this.safeInteger(message, 'seq');
    // Only a stale frame is refused. With the last number at 5, frame 9 is taken although 6 to 8
    // never came, because each trade or candle stands by itself, unlike a change to a book.
    if (!topic || this.followSequence(topic.nonce, sequence) === 'stale') return false;
    // A frame without a number leaves the last known one in place, so later frames are still
    // compared with it.
    topic.nonce = sequence ?? topic.nonce;
    return true;
  }

  handleFundingRate(client: StreamClient, message: Dict) {
    // The whole frame goes along because its time, `ts`, stands outside the data. Without it, the
    // rate would have no timestamp.
    this.keepLatest(client, 'fundingRate', [this.parseWsFundingRate(message.data, undefined, message)]);
  }

  parseWsFundingRate(raw: Dict, market?: Market, message?: Dict): FundingRate {
    const timestamp = this.safeInteger(message, 'ts');
    const fundingTimestamp = this.safeInteger(raw, 'T');
    return {
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'm'), market),
      timestamp,
      datetime: this.iso8601(timestamp),
      fundingRate: this.safeNumber(raw, 'f'),
      fundingTimestamp,
      fundingDatetime: this.iso8601(fundingTimestamp),
    };
  }

  handleMarkPrice(client: StreamClient, message: Dict) {
    const { data } = message;
    const ticker = this.safeTicker({
      symbol: this.safeSymbol(this.safeString(data, 'm')),
      timestamp: this.safeInteger(data, 'ts') || this.safeInteger(message, 'ts'),
      markPrice: this.safeString(data, 'p'),
      info: message,
    });
    this.keepLatest(client, 'ticker/markPrice', [ticker]);
  }

  handleOrders(client: StreamClient, { data }: Dict) {
    this.keepRecords(
      client,
      'orders',
      this.safeRecords(data, 'orders').map((raw) => this.parseOrder(raw)),
    );
  }

  handleMyTrades(client: StreamClient, { data }: Dict) {
    this.keepRecords(
      client,
      'myTrades',
      this.safeRecords(data, 'trades').map((raw) => this.parseTrade(raw)),
    );
  }

  /** A market has one position. When it turns, the end of the old one must not close the new one, so it comes first. */
  handlePositions(client: StreamClient, { data }: Dict) {
    // A closed position may still state its old size, so it is set to zero to be read as closed.
    // When a long turns short in one frame, the closed long sorts as 0 and the open short as 1, so
    // the closing is handled first.
    const positions = this.safeRecords(data, 'positions')
      .map((raw) => this.parsePosition(raw.status === 'CLOSED' ? { ...raw, size: '0' } : raw))
      .toSorted((a, b) => Number(isOpen(a)) - Number(isOpen(b)));
    this.keepPositions(client, 'positions', positions, { isOneWay: true });
  }

  handleBalance(client: StreamClient, message: Dict) {
    const { data } = message;
    const balance: Dict = { info: data, timestamp: this.safeInteger(message, 'ts') };
    const enter = (raw: unknown, currencyKey: string, freeKey: string) => {
      const code = this.safeCurrencyCode(this.safeString(raw, currencyKey));
      // An entry whose currency gives no code is skipped, as it would have no key to stand under.
      if (code)
        balance[code] = { free: this.safeString(raw, freeKey), total: this.safeString(raw, 'balance') };
    };
    // Collateral and spot entries share one dictionary by currency code, so a spot entry with the
    // same code replaces the collateral entered before it.
    enter(data.balance, 'collateralName', 'availableForWithdrawal');
    for (const raw of this.safeRecords(data, 'spotBalances')) enter(raw, 'asset', 'availableToWithdraw');
    this.keepBalance(client, 'balance', balance);
  }
}

/**
 * {p: "100", q: "-2", c: "3"} gives ["100", "3"], the size to set at that price. Without `c`, `q`
 * takes its place.
 */
const changedLevel = ({ p, q, c }: Dict) => [p, c ?? q];

/**
 * A position without `contracts` counts as open, since Number(undefined) is NaN, which differs
 * from 0.
 */
const isOpen = ({ contracts }: Position) => Number(contracts) !== 0;
