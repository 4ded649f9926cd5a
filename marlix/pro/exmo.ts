/*
 * Streams EXMO prices, books, trades, orders and balances over websockets and turns each frame
 * into the library's own records. A watch method names a store and hands over a callback that
 * builds the topics; the callback ends in `subscribe`, which sends them on the public connection
 * or on that of the account. Frames come back through `handleMessage`, whose handler writes to the
 * store that the watch method waits on, so a name such as 'orders' or `balance/spot` must be the
 * same on both sides. Private topics need a login on their own connection before they are sent.
 */
import { lacks, supports } from '../base/capabilities.ts';
import { AuthenticationError, NotSupported } from '../base/errors.ts';
import type { Dict, Int, Market, Order, Str, Strings, Ticker, Trade } from '../base/records.ts';
import type { Feed, MarketFeed, Topic } from '../base/ws/feeds.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import { exmo as exmoRest } from '../exchanges/exmo/index.ts';

const HOST = 'wss://ws-api.exmo.com';
/**
 * Goes with each book feed as its `depth`, whatever limit the caller gives; that limit is handed
 * to `watchBooks` separately.
 */
const BOOK_DEPTH = 400;

/** By what stands before the colon of a topic. */
const handlers = {
  'spot/ticker': 'handleTicker',
  'spot/trades': 'handleTrades',
  'margin/trades': 'handleTrades',
  'spot/order_book_updates': 'handleOrderBook',
  'spot/wallet': 'handleBalance',
  'margin/wallet': 'handleBalance',
  'margin/wallets': 'handleBalance',
  'spot/orders': 'handleOrders',
  'margin/orders': 'handleOrders',
  'spot/user_trades': 'handleMyTrades',
  'margin/user_trades': 'handleMyTrades',
} as const;

/** EXMO has a public connection, and a private one for each account; the parameter `type` chooses "spot" or "margin". */
export class exmo extends exmoRest {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: {
        ...supports(
          'ws watchBalance watchMyTrades watchOrderBook watchOrders watchTicker watchTickers watchTrades',
        ),
        ...lacks('watchOHLCV'),
      },
      urls: {
        api: {
          ws: {
            public: `${HOST}/v1/public`,
            spot: `${HOST}/v1/private`,
            margin: `${HOST}/v1/margin/private`,
          },
        },
      },
    });
  }

  override async watchTickers(symbols?: Strings, params: Dict = {}) {
    await this.watchLatestForSymbols('ticker', symbols, (feeds) => this.watchPublic('ticker', feeds, params));
    // The store can also hold tickers that other calls asked for, so the result is cut down to the
    // symbols of this one.
    return this.filterByArrayTickers<Ticker>(this.tickers, 'symbol', this.marketSymbols(symbols));
  }

  override async watchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    const subscribe = (feeds: MarketFeed[]) => this.watchPublic('trades', feeds, params);
    return this.watchRecords('trades', symbol, since, limit, subscribe);
  }

  override watchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    const subscribe = (feeds: MarketFeed[]) => {
      const ofDepth = feeds.map((feed) => ({ ...feed, depth: BOOK_DEPTH }));
      // `subscribe` merges the params it gets into the message, so `aggregation` is taken out here
      // to keep it from being sent; `watchBooks` still gets it with the full params.
      return this.watchPublic('order_book_updates', ofDepth, this.omit(params, 'aggregation'));
    };
    return this.watchBooks('orderbook', symbol, limit, subscribe, params);
  }

  override async watchBalance(params: Dict = {}) {
    // The type is settled first because it names the store: spot and margin balances are kept
    // apart, and `handleBalance` builds the same name from the topic.
    const [type, rest] = this.handleMarketTypeAndParams('watchBalance', undefined, params);
    return this.watchKeptBalance(`balance/${type}`, (feeds) =>
      this.watchPrivate(type, 'wallet', feeds, rest),
    );
  }

  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const [type, rest] = this.handleMarketTypeAndParams('watchOrders', undefined, params);
    const subscribe = (feeds: Feed[]) => this.watchPrivate(type, 'orders', feeds, rest);
    // Spot and margin orders go into the same store; the type chooses only the connection and the
    // topic.
    return this.watchRecords<Order>('orders', symbol, since, limit, subscribe);
  }

  override async watchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const [type, rest] = this.handleMarketTypeAndParams('watchMyTrades', undefined, params);
    const subscribe = (feeds: Feed[]) => this.watchPrivate(type, 'user_trades', feeds, rest);
    return this.watchRecords<Trade>('myTrades', symbol, since, limit, subscribe);
  }

  /** Gives the answer to the login. */
  authenticate(params: Dict = {}) {
    const [type, rest] = this.handleMarketTypeAndParams('authenticate', undefined, params);
    this.checkRequiredCredentials();
    return this.loginOnce(this.urls.api.ws[type], (id) => {
      const nonce = this.milliseconds();
      // The signature covers the key followed directly by the nonce, so key "abc" and nonce
      // 1700000000000 sign "abc1700000000000". The message must carry that very nonce, which is
      // why the clock is read once.
      const sign = this.hmac(`${this.apiKey}${nonce}`, this.secret!, this.sha512, 'base64');
      return { method: 'login', id, api_key: this.apiKey, sign, nonce, ...rest };
    });
  }

  private watchPublic(channel: string, feeds: MarketFeed[], params: Dict) {
    const topics = feeds.map((feed) => {
      // A name looks like `spot/trades:BTC_USD`. `handleMessage` later reads the part before the
      // colon and `marketOfTopic` the part after it, so the two must stay in this form.
      const name = `spot/${channel}:${feed.market.id}`;
      return { ...feed, name, sentAs: name };
    });
    return this.subscribe('public', topics, params);
  }

  /** A private topic tells of all markets. It is subscribed again for each symbol, whose caller gets a snapshot then. */
  private async watchPrivate(type: string, channel: string, feeds: Feed[], params: Dict) {
    // The callers have already split the type off from the params, so it is put back; without it
    // the login could go to another connection than the one subscribed on below. Waiting here
    // keeps the subscription from being sent before the login is answered.
    await this.authenticate({ ...params, type });
    const topics = feeds.map((feed) => ({ ...feed, name: feed.hash, sentAs: `${type}/${channel}` }));
    return this.subscribe(type, topics, params);
  }

  private subscribe(connection: string, topics: (Topic & { sentAs: string })[], params: Dict) {
    // Only the topics in `added` are listed. The caller's params are merged last, so they can
    // replace a field of the message.
    return this.subscribeTopics(this.urls.api.ws[connection], topics, (added, id) =>
      this.deepExtend({ method: 'subscribe', topics: added.map(({ sentAs }) => sentAs), id }, params),
    );
  }

  override handleMessage(client: StreamClient, message: Dict) {
    if (!this.isDictionary(message) || message.event === 'info') return;
    const { event, id, topic } = message;
    if (event === 'logged_in') {
      this.handleAuthenticationMessage(client, message);
    } else if (event === 'subscribed') {
      this.answerRequest(client, id);
    } else if (event === 'update' || event === 'snapshot') {
      // `spot/ticker:BTC_USD` gives `spot/ticker`, and a private topic without a colon gives
      // itself. A missing or unknown topic finds no handler, and the frame is dropped without an
      // error.
      const handler = handlers[topic?.split(':')[0] as keyof typeof handlers];
      if (handler && message.data) this[handler](client, message);
    } else if (event === 'error' || id !== undefined) {
      this.handleErrorMessage(client, message);
    }
  }

  handleAuthenticationMessage(client: StreamClient, message: Dict) {
    this.answerRequest(client, 'authenticated', message);
  }

  /** Any other answer than a yes is a no. While a login is under way, nothing else has been asked. */
  handleErrorMessage(client: StreamClient, message: Dict) {
    // The test is for exactly false: with no login on this client the value is undefined, and the
    // error is then NotSupported, as it is once the login has been settled.
    const error =
      client.logins.get('authenticated')?.isSettled === false
        ? new AuthenticationError(`${this.id} ${this.json(message)}`)
        : new NotSupported(`${this.id} received an unsupported message: ${this.json(message)}`);
    // An error that no request takes is thrown if the frame is an `error` event; any other frame
    // with an unclaimed id is passed over.
    if (!this.failRequest(client, message.id, error) && message.event === 'error') throw error;
  }

  handleTicker(client: StreamClient, { topic, data }: Dict) {
    this.keepLatest(client, 'ticker', [this.parseTicker(data, this.marketOfTopic(topic))]);
  }

  handleTrades(client: StreamClient, { topic, data }: Dict) {
    // The market is read once from the topic and used for each trade in the frame.
    const market = this.marketOfTopic(topic);
    this.keepRecords(
      client,
      'trades',
      this.recordsOf(data).map((raw) => this.parseTrade(raw, market)),
    );
  }

  handleOrderBook(client: StreamClient, message: Dict) {
    const { event, topic, data } = message;
    const update = { bids: data.bid, asks: data.ask, timestamp: this.safeInteger(message, 'ts') };
    // A snapshot starts the book afresh, while an update changes only the levels it lists. Both
    // steps take the same arguments, so only the method's name is chosen.
    const step = event === 'snapshot' ? 'replaceBook' : 'updateBook';
    this[step](client, 'orderbook', this.marketOfTopic(topic).symbol, update);
  }

  /** Only a new connection is sure to bring a snapshot. */
  override onBookDropped(client: StreamClient, _topic: Topic, error: Error) {
    client.onError(error);
  }

  handleBalance(client: StreamClient, message: Dict) {
    const [type] = message.topic.split('/');
    const balance = type === 'spot' ? this.parseSpotBalance(message) : this.parseMarginBalance(message);
    // A spot update brings a single currency. Marked as complete, it would stand for the whole
    // balance, and the other currencies would be lost.
    this.keepBalance(client, `balance/${type}`, balance, { isComplete: message.event === 'snapshot' });
  }

  /** A snapshot lists all currencies, an update tells of one. */
  parseSpotBalance({ event, data }: Dict): Dict {
    const balance = { info: data };
    // Serves both shapes of frame. A snapshot with `balances` {USD: "5"} and `reserved` {USD: "1"}
    // enters 5 free and 1 used for USD; if `reserved` is missing, the used amount stays undefined.
    const add = (currencyId: Str, free: unknown, used: unknown) =>
      this.addBalanceEntry(balance, this.safeCurrencyCode(currencyId), { free, used });
    if (event === 'update') add(data.currency, data.balance, data.reserved);
    else for (const [id, free] of Object.entries(data.balances)) add(id, free, data.reserved?.[id]);
    return balance;
  }

  parseMarginBalance({ data }: Dict): Dict {
    const balance = { info: data };
    for (const [id, raw] of Object.entries<Dict>(data)) {
      // The amounts are fields of a dictionary for each currency, so a member of another kind is
      // skipped.
      if (!this.isDictionary(raw)) continue;
      this.addBalanceEntry(balance, this.safeCurrencyCode(id), {
        free: raw.free,
        used: raw.used,
        total: raw.balance,
      });
    }
    return balance;
  }

  /** A snapshot is a list, an update one order. */
  handleOrders(client: StreamClient, { data }: Dict) {
    // `[data].flat()` makes a list of one from a single order and leaves a list as it is, so both
    // shapes take the same path.
    this.keepRecords(
      client,
      'orders',
      this.recordsOf([data].flat()).map((raw) => this.parseWsOrder(raw)),
    );
  }

  handleMyTrades(client: StreamClient, { data }: Dict) {
    this.keepRecords(client, 'myTrades', this.parseTrades([data].flat()));
  }

  /** An order names only its last trade, which joins the record after the sums are made. */
  override parseWsOrder(raw: Dict, market?: Market): Order {
    const own = this.safeMarket(this.safeString(raw, 'pair'), market, '_');
    // A `client_id` or `stop_price` of zero is dropped, or the order would seem to have a client
    // id or a trigger price. With `original_quantity` 3 and `quantity` 1, the amount is 3 and 1
    // remains.
    const order = {
      id: this.safeString(raw, 'order_id'),
      clientOrderId: this.omitZero(this.safeString(raw, 'client_id')),
      timestamp: this.creationTimeOf(raw),
      status: this.parseStatus(this.safeString(raw, 'status')),
      symbol: own.symbol,
      ...this.typeAndSideOf(raw),
      price: this.safeString(raw, 'price'),
      triggerPrice: this.omitZero(this.safeString(raw, 'stop_price')),
      amount: this.safeString(raw, 'original_quantity'),
      remaining: this.safeString(raw, 'quantity'),
      info: raw,
    };
    const trades = this.safeText(raw, 'last_trade_id') ? [this.parseWsTrade(raw, own)] : [];
    // Take an order of 3 that was filled by two trades of 1. Given to `safeOrder`, the last trade
    // alone could make it look filled by 1 instead of 2.
    return { ...this.safeOrder(order, own), trades };
  }

  /** Reads the last trade of an order. */
  override parseWsTrade(raw: Dict, market?: Market): Trade {
    const own = this.safeMarket(this.safeString(raw, 'pair'), market, '_');
    // Built from the same raw order, so the type and side are those of the order, while the id,
    // price and amount come from the `last_trade_` fields.
    const trade = {
      id: this.safeString(raw, 'last_trade_id'),
      order: this.safeString(raw, 'order_id'),
      symbol: own.symbol,
      ...this.typeAndSideOf(raw),
      price: this.safeString(raw, 'last_trade_price'),
      amount: this.safeString(raw, 'last_trade_quantity'),
      info: raw,
    };
    return this.safeTrade(trade, own);
  }

  private typeAndSideOf(raw: Dict) {
    const type = this.safeString(raw, 'type');
    // The field can name a bare side or an order type. "buy" and "sell" leave the type undefined,
    // any other text is kept whole as the type, and `parseSide` gets the text in each case.
    return { type: type === 'buy' || type === 'sell' ? undefined : type, side: this.parseSide(type) };
  }

  private marketOfTopic(topic: string): Market {
    // Works for topics with a market after the colon; the private ones have none, and their
    // handlers take the market from the records.
    return this.safeMarket(topic.split(':')[1]);
  }
}
