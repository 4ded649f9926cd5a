/*
 * Runs Bitvavo's streams, its account queries and its order entry over a single websocket. A watch
 * method names its topics and subscribes through watchChannel; a request method builds its request
 * with the REST class, sends it through watchRequest and parses the answer with the REST parsers.
 * Whatever is private waits for authenticate first. handleMessage routes stream data by event or
 * action and matches the remaining answers by request id, while subjectsOf works out which waiting
 * calls an error should fail.
 */
import { lacks, supports } from '../base/capabilities.ts';
import { AuthenticationError, ExchangeError } from '../base/errors.ts';
import type {
  Dict,
  Int,
  Market,
  Num,
  Order,
  OrderBook,
  OrderSide,
  OrderType,
  Str,
  Strings,
  Ticker,
  Trade,
} from '../base/records.ts';
import type { Feed, MarketFeed } from '../base/ws/feeds.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import type { Subject } from '../base/ws/topicTable.ts';
import { bitvavo as bitvavoRest } from '../exchanges/bitvavo/index.ts';

/** By a frame's event, else by its action. The answers to all other actions are known by their request id. */
const handlers = {
  subscribed: 'handleSubscriptionStatus',
  book: 'handleOrderBook',
  getBook: 'handleOrderBookSnapshot',
  trade: 'handleTrade',
  candle: 'handleOHLCV',
  candles: 'handleOHLCV',
  ticker24h: 'handleTicker',
  authenticate: 'handleAuthenticationMessage',
  order: 'handleOrder',
  fill: 'handleMyTrade',
} as const;

/** A request for a book carries no id: it is known by this and its market. */
const BOOK_REQUEST = 'getBook@';

/** Bitvavo has one connection for streams, orders and queries; one login covers all that is private. */
export class bitvavo extends bitvavoRest {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: {
        ...supports(`
          ws cancelAllOrdersWs cancelOrderWs createOrderWs createStopLimitOrderWs createStopMarketOrderWs
          createStopOrderWs editOrderWs fetchBalanceWs fetchCurrenciesWs fetchDepositsWs fetchMarketsWs
          fetchMyTradesWs fetchOHLCVWs fetchOpenOrdersWs fetchOrdersWs fetchOrderWs fetchTradingFeesWs
          fetchWithdrawalsWs watchBidsAsks watchMyTrades watchOHLCV watchOrderBook watchOrders watchTicker
          watchTickers watchTrades withdrawWs`),
        ...lacks(`
          cancelOrdersWs fetchDepositAddressWs fetchDepositWithdrawFeesWs fetchOrderBookWs fetchTickersWs
          fetchTickerWs fetchTimeWs fetchTradesWs`),
      },
      urls: { api: { ws: 'wss://ws.bitvavo.com/v2' } },
      options: {
        supressMultipleWsRequestsError: false,
        tradesLimit: 1000,
        ordersLimit: 1000,
        OHLCVLimit: 1000,
      },
    });
  }

  override async watchTickers(symbols?: Strings, params: Dict = {}) {
    return this.watchLatestForSymbols('ticker', symbols, (feeds) =>
      this.watchChannel('ticker24h', feeds, params),
    );
  }

  override async watchBidsAsks(symbols?: Strings, params: Dict = {}) {
    // Best bids and asks have no channel of their own. They come from ticker24h as well, and
    // handleTicker fills both stores from each frame.
    return this.watchLatestForSymbols('bidsasks', symbols, (feeds) =>
      this.watchChannel('ticker24h', feeds, params),
    );
  }

  override async watchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}): Promise<Trade[]> {
    return this.watchRecords('trades', symbol, since, limit, (feeds) =>
      this.watchChannel('trades', feeds, params),
    );
  }

  override async watchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    // The timeframe is translated to Bitvavo's own form, which goes into both the topic's name and
    // the request.
    return this.watchCandles('ohlcv', symbol, timeframe, since, limit, (feeds) =>
      this.watchChannel('candles', feeds, params, this.translate(this.timeframes, timeframe)),
    );
  }

  /** The book is asked for after its first update, and `delay` milliseconds of the option `watchOrderBookSnapshot`. */
  override async watchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    const subscribe = ([feed]: MarketFeed[]) => {
      // The connection is captured now, so that the delayed snapshot request can tell whether this
      // very connection has ended in the meantime.
      const client = this.client(this.urls.api.ws);
      const snapshot = { delay: 0, load: () => this.watchOrderBookSnapshot(client, feed!.market, params) };
      const topic = { ...feed!, snapshot };
      return this.watchChannel('book', [topic], params);
    };
    return this.watchBooks('orderbook', symbol, limit, subscribe, params);
  }

  private async watchOrderBookSnapshot(client: StreamClient, market: Market, params: Dict) {
    // Without the option the wait is the exchange's rateLimit.
    const delayMs = this.safeInteger(this.options.watchOrderBookSnapshot, 'delay', this.rateLimit);
    await new Promise((resolve, reject) => this.runLater(delayMs, () => resolve(true), reject));
    // Asking now would open a new connection, for nobody.
    if (client.hasEnded) throw this.closedByUser();
    const request = { action: 'getBook', market: market.id, ...params };
    // handleOrderBookSnapshot rebuilds this key from the answer's market, for instance
    // getBook@BTC-EUR. Both places must form it alike, or the request would never be answered.
    return this.ask<OrderBook>(client.url, () => request, BOOK_REQUEST + market.id);
  }

  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Order[]> {
    // The check turns an empty symbol into undefined, so it counts as missing. A symbol is
    // required because the account channel is subscribed market by market.
    this.checkRequiredArgument('watchOrders', symbol || undefined, 'symbol');
    return this.watchRecords('orders', symbol, since, limit, (feeds) => this.watchAccount(feeds));
  }

  override async watchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Trade[]> {
    this.checkRequiredArgument('watchMyTrades', symbol || undefined, 'symbol');
    // Fills arrive on the same account channel as orders. handleMyTrade stores them under
    // 'myTrades', apart from the orders.
    return this.watchRecords('myTrades', symbol, since, limit, (feeds) => this.watchAccount(feeds));
  }

  private async watchAccount(feeds: Feed[]) {
    // The login has to be confirmed before the private channel is asked for. The cast below holds
    // because both callers insist on a symbol, so their feeds have a market.
    await this.authenticate();
    return this.watchChannel('account', feeds as MarketFeed[], {});
  }

  private watchChannel(channel: string, feeds: MarketFeed[], params: Dict, interval?: Str) {
    // The interval keeps candle topics of one market apart: candles@BTC-EUR_1m and
    // candles@BTC-EUR_5m, against plain trades@BTC-EUR. These names serve only to tell topics
    // apart on this side; the request carries channel, markets and interval as separate fields.
    const suffix = interval === undefined ? '' : `_${interval}`;
    const topics = feeds.map((feed) => ({ ...feed, channel, name: `${channel}@${feed.market.id}${suffix}` }));
    // One request covers all the topics that are passed to the callback. For channels other than
    // candles the interval is undefined, and JSON leaves it out.
    return this.subscribeTopics(this.urls.api.ws, topics, (added) => {
      const markets = added.map(({ market }) => market.id);
      const channels = [{ name: channel, interval: interval && [interval], markets }];
      return { action: 'subscribe', channels, ...params };
    });
  }

  authenticate(params: Dict = {}) {
    this.checkRequiredCredentials();
    // The signed text joins the time, the method and the path, such as
    // 1700000000000GET/v2/websocket for version v2. The timestamp sent must be the one that was
    // signed, so it is read once and used in both places. The answer is awaited under the key
    // 'authenticated', which handleAuthenticationMessage uses.
    return this.loginOnce(this.urls.api.ws, () => {
      const timestamp = this.milliseconds();
      const signature = this.hmac(`${timestamp}GET/${this.version}/websocket`, this.secret!, this.sha256);
      return { action: 'authenticate', key: this.apiKey, signature, timestamp, ...params };
    });
  }

  override async createOrderWs(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    // The markets come first, because the request is built from a unified symbol that has to be
    // resolved to Bitvavo's market.
    await this.loadMarkets();
    const request = this.createOrderRequest(symbol, type, side, amount, price, params);
    return this.askAboutOrder('createOrderWs', 'privateCreateOrder', request, symbol);
  }

  override async editOrderWs(
    id: string,
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount?: Num,
    price?: Num,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    // The REST class builds the request, so an edit over the websocket follows the same rules for
    // amount and price as one over HTTP.
    const request = this.editOrderRequest(id, symbol, type, side, amount, price, params);
    return this.askAboutOrder('editOrderWs', 'privateUpdateOrder', request, symbol);
  }

  override async cancelOrderWs(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const request = this.cancelOrderRequest(id, symbol, params);
    return this.askAboutOrder('cancelOrderWs', 'privateCancelOrder', request, symbol);
  }

  /**
   * The common end of creating, editing and canceling an order. An answer counts as success only
   * if the parsed order has an id; the method's name is passed along so that a failure can say
   * which call it belongs to.
   */
  private async askAboutOrder(methodName: string, action: string, request: Dict, symbol: Str) {
    const response = await this.askPrivately(action, request);
    return this.requireOrderId(this.parseOrder(this.recordOf(response), this.market(symbol)), methodName);
  }

  override async cancelAllOrdersWs(symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // The operator id is split off from the other parameters. What remains is spread last into the
    // request, so it can override the market.
    const [operatorId, query] = this.handleOperatorIdAndParams(
      'cancelAllOrdersWs',
      params,
      'canceAllOrdersWs',
    );
    const response = await this.askPrivately('privateCancelOrders', {
      operatorId,
      market: market?.id,
      ...query,
    });
    // Only a list proves that the request was carried out. An empty list passes and gives no
    // orders.
    this.requireOrderProof(Array.isArray(response), 'cancelAllOrdersWs');
    return this.parseOrders(response, market);
  }

  override async fetchOrderWs(id: string, symbol?: Str, params: Dict = {}) {
    this.checkRequiredArgument('fetchOrder', symbol, 'symbol');
    await this.loadMarkets();
    const market = this.market(symbol);
    // The params are spread last, so a caller can replace the order id or the market that this
    // method fills in.
    const request = { orderId: this.orderIdOf('fetchOrder', id, params), market: market.id, ...params };
    return this.parseFoundOrder(await this.askPrivately('privateGetOrder', request), market);
  }

  override async fetchOrdersWs(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // The signature allows a missing symbol, but both the request and the parsing of the answer
    // depend on its market.
    this.checkRequiredArgument('fetchOrdersWs', symbol, 'symbol');
    await this.loadMarkets();
    const request = this.fetchOrdersRequest(symbol, since, limit, params);
    const response = await this.askPrivately('privateGetOrders', request);
    return this.parseOrders(response, this.market(symbol), since, limit);
  }

  override async fetchOpenOrdersWs(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // Without a symbol the market is undefined and falls out of the JSON, so the request is not
    // limited to one market, and each order has to name its own.
    const response = await this.askPrivately('privateGetOrdersOpen', { market: market?.id, ...params });
    return this.parseOrders(response, market, since, limit);
  }

  override async fetchMyTradesWs(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    this.checkRequiredArgument('fetchMyTradesWs', symbol, 'symbol');
    await this.loadMarkets();
    const request = this.fetchMyTradesRequest(symbol, since, limit, params);
    const response = await this.askPrivately('privateGetTrades', request);
    return this.parseTrades(response, this.market(symbol), since, limit);
  }

  override async fetchBalanceWs(params: Dict = {}) {
    await this.loadMarkets();
    // An answer without a response is parsed as an empty list instead of failing in the parser.
    return this.parseBalance((await this.askPrivately('privateGetBalance', params)) ?? []);
  }

  override async fetchTradingFeesWs(params: Dict = {}) {
    await this.loadMarkets();
    return this.parseTradingFees(this.recordOf(await this.askPrivately('privateGetAccount', params)));
  }

  override async fetchDepositsWs(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const request = this.fetchDepositsRequest(code, since, limit, params);
    const response = await this.askPrivately('privateGetDepositHistory', request);
    // The history itself is chosen by the action, so the type is added here for the parsed
    // records; fetchWithdrawalsWs does the same with its own type.
    return this.parseTransactions(response, this.currencyOrNull(code), since, limit, { type: 'deposit' });
  }

  override async fetchWithdrawalsWs(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const request = this.fetchWithdrawalsRequest(code, since, limit, params);
    const response = await this.askPrivately('privateGetWithdrawalHistory', request);
    return this.parseTransactions(response, this.currencyOrNull(code), since, limit, { type: 'withdrawal' });
  }

  override async withdrawWs(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    // The amount is checked before the withdrawal is prepared, so a call without one ends before
    // anything is sent.
    this.checkRequiredArgument('withdrawWs', amount, 'amount');
    const sends = { tag: true, network: true };
    const { currency, memo, network, query } = await this.prepareWithdrawal(
      code,
      address,
      tag,
      params,
      sends,
    );
    // prepareWithdrawal hands the network back apart from the other parameters, so it is put back
    // in for withdrawRequest.
    const request = this.withdrawRequest(code, amount, address, memo, { ...query, network });
    const response = this.recordOf(await this.askPrivately('privateWithdrawAssets', request));
    // Only the boolean true counts. A missing field or the text "true" is taken as no proof, and
    // no transaction is returned.
    this.requireProof('withdrawWs', response.success === true);
    return this.parseTransaction(response, currency);
  }

  override async fetchOHLCVWs(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const request = this.fetchOHLCVRequest(symbol, timeframe, since, limit, params);
    // Entries that are not lists are dropped here, since parseOHLCV reads a candle by position.
    const candles = this.itemsOf(await this.watchRequest('getCandles', request)).filter(this.isArray);
    return this.parseOHLCVs(candles, this.market(symbol), timeframe, since, limit, true);
  }

  override async fetchMarketsWs(params: Dict = {}) {
    // Markets are not loaded first, unlike in the other requests, because this call is itself the
    // one that asks for them.
    return this.parseMarkets(await this.watchRequest('getMarkets', params));
  }

  override async fetchCurrenciesWs(params: Dict = {}) {
    await this.loadMarkets();
    return this.parseCurrencies(await this.watchRequest('getAssets', params));
  }

  private async askPrivately(action: string, request: Dict) {
    // The login belongs to the connection, not to the request, so it has to be done before the
    // request goes out on that connection.
    await this.authenticate();
    return this.watchRequest(action, request);
  }

  /** Gives the `response` of the answer. */
  async watchRequest(action: string, request: Dict): Promise<any> {
    // Action and request id come after the request's own fields, so parameters from a caller
    // cannot replace them. The id is what handleMessage finds the waiting call by.
    const answer = await this.ask(this.urls.api.ws, (requestId) => ({ ...request, action, requestId }));
    return answer.response;
  }

  override handleMessage(client: StreamClient, message: Dict) {
    if (message.error !== undefined) return this.handleErrorMessage(client, message);
    // The event wins over the action. A frame with event trade goes to handleTrade, while an
    // answer with action privateGetOrder and request id 5 has no handler and resolves request 5.
    // Errors are taken out before this, or a failed request would look answered.
    const handler =
      handlers[message.event as keyof typeof handlers] ?? handlers[message.action as keyof typeof handlers];
    if (handler) this[handler](client, message);
    else this.answerRequest(client, message.requestId, message);
  }

  handleErrorMessage(client: StreamClient, message: Dict) {
    const text = this.safeString(message, 'error');
    const code = this.safeString(message, 'errorCode');
    // An error without a code becomes a plain ExchangeError showing the whole frame. With a code,
    // the class is looked up by that code and by parts of the text.
    const error =
      code === undefined
        ? new ExchangeError(`${this.id} ${this.json(message)}`)
        : this.matchedError(`${this.id} ${text}`, { broad: text, exact: code });
    for (const subject of this.subjectsOf(client, message)) this.failRequest(client, subject, error);
  }

  /** Whom an error concerns. Without a request id only its action tells, and an unknown one means everybody. */
  private subjectsOf(client: StreamClient, { requestId, action }: Dict): (Subject | undefined)[] {
    if (this.valueIsDefined(requestId)) return [requestId];
    switch (action) {
      case 'authenticate':
        // The key under which the login is awaited, so a refused login fails the calls that wait
        // for it and leaves the streams alone.
        return ['authenticated'];
      case 'subscribe':
        // The error does not say which subscription was refused, so every topic still without an
        // answer fails. Topics already confirmed keep running.
        return client.topics.unanswered().map(({ topic }) => topic.name);
      case 'getBook':
        // The market is not known here either, so all book requests that are waiting fail
        // together.
        return [...client.requests.keys()].filter((id) => id.startsWith(BOOK_REQUEST));
      default:
        return [undefined];
    }
  }

  handleAuthenticationMessage(client: StreamClient, message: Dict) {
    // Anything but the boolean true fails the login, a missing field included.
    if (message.authenticated === true) this.answerRequest(client, 'authenticated', message);
    else this.failRequest(client, 'authenticated', new AuthenticationError(this.json(message)));
  }

  handleSubscriptionStatus(client: StreamClient, { subscriptions }: Dict) {
    // The confirmation lists market ids by channel. With trades holding BTC-EUR, the topic of
    // trades for BTC-EUR is answered and the one for ETH-EUR goes on waiting. A channel that is
    // not listed counts as an empty list.
    this.answerRequest(client, ({ channel, market }) =>
      this.safeList(subscriptions, channel, []).includes(market!.id),
    );
  }

  /** The figures of a single market may stand outside a list. */
  handleTicker(client: StreamClient, message: Dict) {
    this.handleBidAsk(client, message);
    // Wrapping and flattening makes both forms alike: a single record becomes a list of one, and a
    // list of two stays a list of two.
    const tickers = this.recordsOf([message.data].flat()).map((raw) => this.parseTicker(raw));
    this.keepLatest(client, 'ticker', tickers);
  }

  handleBidAsk(client: StreamClient, message: Dict) {
    const prices = this.recordsOf([message.data].flat()).map((raw) => this.parseWsBidAsk(raw));
    this.keepLatest(client, 'bidsasks', prices);
  }

  /**
   * Takes just the best prices and their sizes from a ticker24h record, for the store that
   * watchBidsAsks reads.
   */
  parseWsBidAsk(raw: Dict, market?: Market): Ticker {
    const ticker = {
      timestamp: this.safeInteger(raw, 'timestamp'),
      bid: this.safeString(raw, 'bid'),
      bidVolume: this.safeString(raw, 'bidSize'),
      ask: this.safeString(raw, 'ask'),
      askVolume: this.safeString(raw, 'askSize'),
      info: raw,
    };
    return this.safeTicker(ticker, this.marketOf(raw, market));
  }

  handleTrade(client: StreamClient, message: Dict) {
    this.keepRecords(client, 'trades', [this.parseTrade(message)]);
  }

  handleOHLCV(client: StreamClient, message: Dict) {
    const market = this.marketOf(message);
    // An interval that matches no known timeframe is kept as it came, so its candles are still
    // stored under a name.
    const timeframe = this.findTimeframe(message.interval) ?? message.interval;
    const candles = this.safeList(message, 'candle', []).map((raw) => this.parseOHLCV(raw, market));
    this.keepCandles(client, 'ohlcv', market.symbol, timeframe, candles);
  }

  /** An update counts if its nonce is above the book's; gaps are not looked for. */
  handleOrderBook(client: StreamClient, message: Dict) {
    const { bids, asks } = message;
    const last = this.safeInteger(message, 'nonce');
    this.updateBook(client, 'orderbook', this.marketOf(message).symbol, { bids, asks, last });
  }

  handleOrderBookSnapshot(client: StreamClient, { response }: Dict) {
    // An answer without a usable book is passed over; the request that waits for it is not
    // resolved by it.
    if (!this.isDictionary(response)) return;
    const book = this.parseOrderBook(response, this.marketOf(response).symbol);
    const nonce = this.safeInteger(response, 'nonce');
    // The nonce is set from the raw answer, because updates that came in before the snapshot are
    // compared with it. The key uses Bitvavo's market id, not the unified symbol, as the request
    // did.
    this.answerRequest(client, BOOK_REQUEST + response.market, { ...book, nonce });
  }

  handleOrder(client: StreamClient, message: Dict) {
    // The frame is itself the order, with no wrapper around it, so it goes to the REST parser
    // whole.
    this.keepRecords(client, 'orders', [this.parseOrder(message)]);
  }

  handleMyTrade(client: StreamClient, message: Dict) {
    this.keepRecords(client, 'myTrades', [this.parseTrade(message)]);
  }

  private marketOf(raw: Dict, market?: Market): Market {
    // The dash lets an id that is not among the loaded markets be split into base and quote:
    // BTC-EUR gives BTC and EUR.
    return this.safeMarket(this.safeString(raw, 'market'), market, '-');
  }
}
