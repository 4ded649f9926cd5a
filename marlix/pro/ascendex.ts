/*
 * Adds streaming to the REST class for AscendEX: public channels at one address, and orders and
 * balances at an address that contains the account group and needs a login. The watch methods
 * build channel names and subscribe, and `handleMessage` passes each frame to the handlers listed
 * for its "m". Handlers keep their results under names such as "orders/CASH" or "balance/spot",
 * which must equal those the watch methods wait on. An order book needs two sources: numbered
 * changes from the depth channel, and a snapshot that is requested separately, over the socket or
 * over REST.
 */
import { lacks, supports } from '../base/capabilities.ts';
import { ExchangeClosedByUser, ExchangeError } from '../base/errors.ts';
import type { Dict, Int, Market, Order, OrderBook, Str } from '../base/records.ts';
import type { Feed, MarketFeed, Topic } from '../base/ws/feeds.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import { ascendex as ascendexRest } from '../exchanges/ascendex/index.ts';
import { replyToPing } from '../protocols/streams/pingReply.ts';

/**
 * The private address is a template: `watchPrivate` puts the account group in place of the braces
 * before it connects.
 */
const streamUrlsAt = (host: string) => ({
  ws: {
    public: `wss://${host}:443/api/pro/v2/stream`,
    private: `wss://${host}:443/{accountGroup}/api/pro/v2/stream`,
  },
});

/** By the "m" of a frame. */
const handlers = {
  ping: ['handlePing'],
  auth: ['handleAuthenticate'],
  sub: ['handleSubscriptionStatus'],
  depth: ['handleOrderBook'],
  'depth-snapshot': ['handleOrderBookSnapshot'],
  trades: ['handleTrades'],
  bar: ['handleOHLCV'],
  balance: ['handleBalance'],
  'futures-account-update': ['handleBalance'],
  order: ['handleOrder', 'handleBalance'],
  'futures-order': ['handleOrder'],
} as const;

/**
 * Stands for every account type other than spot and margin, both in calls and in frames, so that
 * the two sides meet under one name.
 */
const FUTURES = 'FUTURES';
const MOST_CANDLES = 1440;
const USUAL_CANDLES = 100;
/** A side of the book that is asked for over the socket; nobody knows how many come otherwise. */
const PUSHED_LEVELS = 500;

/** AscendEX has one connection for market data, and one at the user's group for all three accounts. */
export class ascendex extends ascendexRest {
  /**
   * The keys of `categoriesAccount` are in lower case because `balanceStreamOf` lowers the
   * category before it looks there.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: {
        ...supports(
          'ws watchBalance watchOHLCV watchOrderBook watchOrders watchTrades watchTradesForSymbols',
        ),
        ...lacks('watchTicker'),
      },
      urls: { api: streamUrlsAt('ascendex.com'), test: streamUrlsAt('api-test.ascendex-sandbox.com') },
      options: {
        tradesLimit: 1000,
        ordersLimit: 1000,
        OHLCVLimit: 1000,
        categoriesAccount: { cash: 'spot', futures: 'swap', margin: 'margin' },
      },
    });
  }

  override async watchTradesForSymbols(symbols: string[], since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords('trades', symbols, since, limit, (feeds) => {
      // The result is not used: the call is there for the checks it makes on the symbols before
      // anything is subscribed.
      this.marketSymbols(symbols, undefined, false, true, true);
      return this.watchPublic('trades', feeds, params);
    });
  }

  /** Gives 100 candles at most, unless the limit is another one up to 1440. The `params` are not sent. */
  override async watchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    // A limit above the maximum is not cut down to it: 1440 stays 1440, but 1441 gives 100.
    const count = limit === undefined || limit > MOST_CANDLES ? USUAL_CANDLES : limit;
    return this.watchCandles('ohlcv', symbol, timeframe, since, count, (feeds) =>
      this.watchPublic(`bar:${this.translate(this.timeframes, timeframe)}`, feeds),
    );
  }

  override async watchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    // There is exactly one feed here, because the book is watched for a single symbol.
    const subscribe = ([feed]: MarketFeed[]) => {
      // Contracts load their snapshot over REST and other markets over the socket. A default type
      // of "swap" sends every market to REST.
      const isOverRest = feed!.market.contract || this.options.defaultType === 'swap';
      const load = (query: Dict) =>
        isOverRest
          ? this.fetchOrderBookSnapshotCustom(symbol, undefined, query)
          : this.watchOrderBookSnapshot(symbol);
      const levels = isOverRest ? undefined : PUSHED_LEVELS;
      // The loader travels with the topic, since the snapshot is wanted only once the channel has
      // been confirmed.
      return this.watchPublic('depth', [{ ...feed!, snapshot: { load, levels } }], params);
    };
    return this.watchBooks('orderbook', symbol, limit, subscribe, params);
  }

  /** Asks for the whole book once, over the socket. */
  async watchOrderBookSnapshot(symbol: string, limit?: Int, params: Dict = {}): Promise<OrderBook> {
    // Markets must be loaded first, as the request and the name of the answer both need the
    // market's id.
    await this.loadMarkets();
    const { id } = this.market(symbol);
    const request = { op: 'req', action: 'depth-snapshot', args: { symbol: id }, ...params };
    // The answer is awaited under a name made of action and market id, and
    // `handleOrderBookSnapshot` builds the same name from the frame.
    return this.ask(this.urls.api.ws.public, () => this.withId(request), `depth-snapshot:${id}`);
  }

  async fetchOrderBookSnapshotCustom(symbol: string, limit?: Int, params: Dict = {}): Promise<OrderBook> {
    return (await this.fetchRestOrderBookSafe(symbol, limit, params))!;
  }

  /** `params.type` chooses among the accounts "spot", "margin" and "swap". */
  override async watchBalance(params: Dict = {}) {
    await this.loadMarkets();
    const [category, query] = this.handleCategoryAndParams('watchBalance', undefined, params);
    // Spot and margin balances come with the order frames, so this is the same channel that
    // `watchOrders` uses. Only futures have a channel for account updates.
    const channel = category === FUTURES ? 'futures-account-update' : `order:${category}`;
    return this.watchKeptBalance(this.balanceStreamOf(category), (feeds) =>
      this.watchPrivate(channel, feeds, query),
    );
  }

  /** `params.type` chooses among the accounts "spot", "margin" and "swap". */
  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // The symbol can be resolved to a market only after loading, and that market helps to choose
    // the account.
    await this.loadMarkets();
    const [category, query] = this.handleCategoryAndParams('watchOrders', this.marketOrNull(symbol), params);
    const channel = category === FUTURES ? 'futures-order' : `order:${category}`;
    // Each account has its own store, so a caller who watches margin orders is not given those of
    // the cash account.
    return this.watchRecords<Order>(`orders/${category}`, symbol, since, limit, (feeds) =>
      this.watchPrivate(channel, feeds, query),
    );
  }

  /** The account of a call as the streams write it, such as "CASH". */
  private handleCategoryAndParams(
    methodName: string,
    market: Market | undefined,
    params: Dict,
  ): [string, Dict] {
    const [type, query] = this.handleMarketTypeAndParams(methodName, market, params);
    // Types such as "swap" or "future" all end here, because contracts share one account.
    if (type !== 'spot' && type !== 'margin') return [FUTURES, query];
    const { accountCategories, accountsByType } = this.options;
    // The first table that knows the type decides, and "cash" is used if neither does. The result
    // is in capitals, like the category that `categoryOfFrame` reads.
    const category =
      this.safeString(accountCategories, type) ?? this.safeString(accountsByType, type, 'cash');
    return [category.toUpperCase(), query];
  }

  private balanceStreamOf(category: string) {
    // "CASH" gives "balance/spot" and "FUTURES" gives "balance/swap". A category that the table
    // lacks counts as spot.
    return `balance/${this.safeString(this.options.categoriesAccount, category.toLowerCase(), 'spot')}` as const;
  }

  /** One message names ten new markets of a channel at most. */
  watchPublic(channel: string, feeds: (MarketFeed & Partial<Topic>)[], params: Dict = {}) {
    // Each market is a topic of its own, such as "bar:1:BTC/USDT", even though one request may
    // name several. `handleOHLCV` finds its subscription by this name.
    const topics = feeds.map((feed) => ({ ...feed, name: `${channel}:${feed.market.id}` }));
    return this.subscribeTopics(
      this.urls.api.ws.public,
      topics,
      (added) => {
        // The ids are joined with commas behind one channel. With 23 new markets there are three
        // messages, of 10, 10 and 3 ids.
        const ids = added.map(({ market }) => market.id);
        return this.withId({ op: 'sub', ...params, ch: `${channel}:${ids.join(',')}` });
      },
      { perMessage: 10 },
    );
  }

  async watchPrivate(channel: string, feeds: Feed[], params: Dict) {
    // The group is part of the address, so it has to be known before the login and the
    // subscription.
    const { 'account-group': accountGroup } = await this.loadGroup();
    const url = this.implodeParams(this.urls.api.ws.private, { accountGroup });
    await this.authenticate(url, params);
    const topics = feeds.map((feed) => ({ ...feed, name: channel }));
    // All feeds share the one channel, so the message doesn't depend on which of them were added.
    return this.subscribeTopics(url, topics, () => this.withId({ op: 'sub', ch: channel, ...params }));
  }

  /** The login is signed with the secret as it stands, like a REST request; if that is refused, with the decoded one. */
  async authenticate(url: string, params: Dict = {}): Promise<unknown> {
    this.checkRequiredCredentials();
    try {
      // The `await` matters: without it a refused login would leave this method without passing
      // through the catch below.
      return await this.loginWith(this.secret!, url, params);
    } catch (error) {
      // Only a refusal by the exchange is worth a second try. Other errors, and a connection that
      // the user closed, are passed on at once.
      if (!(error instanceof ExchangeError) || error instanceof ExchangeClosedByUser) throw error;
      const decoded = this.signWithKey(() => this.base64ToBinary(this.secret!));
      // There is no third attempt, so a refusal of the decoded secret reaches the caller.
      return this.loginWith(decoded, url, params);
    }
  }

  private loginWith(key: string | Uint8Array, url: string, params: Dict) {
    return this.loginOnce(url, () => {
      // Taken anew for each login message, so a second attempt is signed with its own time.
      const t = String(this.milliseconds());
      // Only the last two parts of the address are signed: for one that ends in
      // "/api/pro/v2/stream" the text is the time, a plus sign and "v2/stream". The account group
      // is not part of it.
      const payload = `${t}+${url.split('/').slice(-2).join('/')}`;
      const sig = this.hmac(payload, key, this.sha256, 'base64');
      return this.withId({ op: 'auth', t, key: this.apiKey, sig, ...params });
    });
  }

  /** The id is only the current second, so no answer is known by it. */
  private withId(message: Dict): Dict {
    // Requests within the same second share an id. Answers are therefore matched by names, such as
    // the channel or "authenticated".
    return { id: String(this.nonce()), ...message };
  }

  override handleMessage(client: StreamClient, message: Dict) {
    if (this.handleErrorMessage(client, message)) return;
    // An "order" frame goes to two handlers, orders first and then balances. A frame with an
    // unknown "m" finds no handler and is ignored.
    for (const handler of handlers[message.m as keyof typeof handlers] ?? []) this[handler](client, message);
  }

  /** Tells whether the frame is a refusal. That fails everybody who waits, unless it is about the login. */
  handleErrorMessage(client: StreamClient, message: Dict): boolean {
    // Ordinary data without a code counts as 0 and goes on to its handler.
    const code = this.safeInteger(message, 'code', 0);
    if (code === 0) return false;
    const keys = { exact: String(code), broad: this.safeString(message, 'message') };
    return this.failRequest(client, undefined, this.matchedError(`${this.id} ${this.json(message)}`, keys));
  }

  handleAuthenticate(client: StreamClient, message: Dict) {
    // No check for success is needed here, because a reply with a code other than 0 has already
    // been taken out by `handleErrorMessage`.
    this.answerRequest(client, 'authenticated', message);
  }

  /** The confirmation of a depth channel is the moment to ask for its snapshot. */
  handleSubscriptionStatus(client: StreamClient, { ch }: Dict) {
    // `ch` must equal the whole name of a topic. That holds for depth, such as "depth:BTC/USDT",
    // since `watchOrderBook` subscribes one market at a time.
    this.answerRequest(client, ({ name }) => name === ch);
  }

  handlePing(client: StreamClient, message: Dict) {
    // The pong returns the `hp` value of the ping.
    replyToPing(this, client, { op: 'pong', hp: this.safeInteger(message, 'hp') });
  }

  handleTrades(client: StreamClient, message: Dict) {
    const market = this.safeMarket(message.symbol);
    this.keepRecords(client, 'trades', this.parseTrades(this.safeRecords(message, 'data'), market));
  }

  handleOHLCV(client: StreamClient, message: Dict) {
    // Interval and market id from the frame rebuild the topic's name. A candle that nobody
    // subscribed to finds no topic and is dropped.
    const topic = client.subscriptions[`bar:${this.safeString(message.data, 'i')}:${message.s}`];
    if (topic) this.keepCandles(client, 'ohlcv', topic.symbol, topic.timeframe, [this.parseOHLCV(message)]);
  }

  /** Only the numbers of a spot book rise one by one. */
  handleOrderBook(client: StreamClient, { symbol, data }: Dict) {
    const last = this.safeInteger(data, 'seqnum');
    // A change without a number can't be placed in the sequence, so it is skipped.
    if (last === undefined) return;
    const market = this.safeMarket(symbol);
    // For spot each frame covers exactly one number: after 100, the frame 101 fits and 103 shows a
    // gap. For contracts `first` stays undefined, because their numbers may jump without a loss.
    this.updateBook(client, 'orderbook', market.symbol, {
      bids: data.bids,
      asks: data.asks,
      timestamp: this.safeInteger(data, 'ts'),
      first: market.spot ? last : undefined,
      last,
    });
  }

  /** After a gap the book starts again from a new snapshot, and its watchers go on waiting. */
  override brokenBookError() {
    return undefined;
  }

  handleOrderBookSnapshot(client: StreamClient, { symbol, data }: Dict) {
    const nonce = this.safeInteger(data, 'seqnum');
    // A snapshot without a number gives no point from which changes could follow, so the request
    // is left unanswered.
    if (nonce === undefined) return;
    // The number becomes the book's `nonce` and comes from the same field, `seqnum`, that numbers
    // the changes.
    const book = { ...this.parseOrderBook(data, this.safeSymbol(symbol)), nonce };
    this.answerRequest(client, `depth-snapshot:${symbol}`, book);
  }

  handleBalance(client: StreamClient, message: Dict) {
    // Entries need a currency and at least one amount. A balance of "0" is a non-empty string and
    // stays, so an emptied account is still reported.
    const entries = this.balanceEntriesOf(message).filter(([code, free, total]) => code && (free ?? total));
    if (entries.length === 0) return;
    const balance: Dict = { info: message };
    for (const [code, free, total] of entries) balance[code!] = { free, total };
    // The account is read from the frame, so an order on margin updates "balance/margin" and
    // leaves the spot balance alone.
    this.keepBalance(client, this.balanceStreamOf(this.categoryOfFrame(message)), balance);
  }

  /** The frame of an order tells the balances of its market's two currencies. */
  private balanceEntriesOf(message: Dict): [code: Str, free: Str, total: Str][] {
    const { m, data } = message;
    if (m === 'order') {
      // The two currencies come from the market, because the amounts are marked only as those of
      // base and quote.
      const { base, quote } = this.safeMarket(this.safeString(data, 's'), undefined, '/');
      return [
        [base, this.safeString(data, 'bab'), this.safeString(data, 'btb')],
        [quote, this.safeString(data, 'qab'), this.safeString(data, 'qtb')],
      ];
    }
    // Other frames hold either one currency in `data` or a list in `col`. Both become a list here,
    // so one mapping serves for the two.
    return (data ? [data] : this.safeRecords(message, 'col')).map((raw) => [
      this.safeCurrencyCode(this.safeString(raw, 'a')),
      this.safeString(raw, 'ab'),
      this.safeString2(raw, 'tb', 'b'),
    ]);
  }

  private categoryOfFrame(message: Dict): string {
    // Without an account in the frame the kind of message decides: "futures-order" gives "FUTURES"
    // and any other gives "CASH".
    return this.safeStringUpper2(message, 'ac', 'at') ?? (message.m.startsWith('futures') ? FUTURES : 'CASH');
  }

  handleOrder(client: StreamClient, message: Dict) {
    // Some frames wrap the order in `data`; otherwise the frame itself is read as the order.
    const order = this.parseWsOrder(this.safeDict(message, 'data', message));
    // A frame without an order id is not kept as an order.
    if (order.id !== undefined) this.keepRecords(client, `orders/${this.categoryOfFrame(message)}`, [order]);
  }

  override parseWsOrder(raw: Dict, market?: Market): Order {
    const own = this.safeMarket(this.safeString(raw, 's'), market, '/');
    // Without a fee amount the whole `fee` entry stays empty, rather than naming a currency with
    // no cost.
    const fee = this.safeString(raw, 'cf');
    // Where `ct` is missing, `t` fills both the order's time and that of its last trade. A trigger
    // price of zero means that there is none, so it is left out.
    const order = {
      id: this.safeString(raw, 'orderId'),
      // Only contracts tell when the order was placed.
      timestamp: this.safeInteger2(raw, 'ct', 't'),
      lastTradeTimestamp: this.safeInteger(raw, 't'),
      symbol: own.symbol,
      status: this.parseOrderStatus(this.safeString(raw, 'st')),
      type: this.safeStringLower(raw, 'ot'),
      side: this.safeStringLower(raw, 'sd'),
      price: this.safeString(raw, 'p'),
      triggerPrice: this.omitZero(this.safeString(raw, 'sp')),
      amount: this.safeString(raw, 'q'),
      average: this.safeString(raw, 'ap'),
      filled: this.safeString(raw, 'cfq'),
      fee: fee && { cost: fee, currency: this.safeCurrencyCode(this.safeString(raw, 'fa')) },
      ...this.instructionOf(this.safeStringLower(raw, 'ei')),
      info: raw,
    };
    return this.safeOrder(order, own);
  }
}
