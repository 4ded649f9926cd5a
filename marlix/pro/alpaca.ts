/*
 * Streams market data and the account's orders and fills over two websockets, on top of the REST
 * class. Each watch method first waits for the login on its connection and then subscribes. Lists
 * of market data are sent element by element to the handler named in cryptoHandlers, and account
 * frames are sorted by their `stream`. Handlers parse and store records under the names the watch
 * methods wait on. Orders kept this way are also read back, because a fill without its own figures
 * is worked out from the order as last held.
 */
import { lacks, supports } from '../base/capabilities.ts';
import { AuthenticationError, ExchangeError, NotSupported } from '../base/errors.ts';
import { Precise } from '../base/precise.ts';
import type { Dict, Int, Market, Order, Str, Trade } from '../base/records.ts';
import type { Feed, MarketFeed } from '../base/ws/feeds.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import { alpaca as alpacaRest } from '../exchanges/alpaca/index.ts';

/**
 * `{hostname}` has no dollar sign, so it stays as literal text until urlOf fills it in. Only the
 * trading host differs between live and test; both use the same address for market data.
 */
const streamUrlsAt = (tradingHost: string) => ({
  ws: {
    crypto: 'wss://stream.data.{hostname}/v1beta3/crypto/us',
    trading: `wss://${tradingHost}.{hostname}/stream`,
  },
});

/** By the "T" of an element of market data. */
const cryptoHandlers = {
  b: 'handleOHLCV',
  q: 'handleTicker',
  t: 'handleTrades',
  o: 'handleOrderBook',
  error: 'handleErrorMessage',
  subscription: 'handleSubscription',
} as const;

/**
 * One constant serves as topic name, as requested stream and as the stream tested on incoming
 * frames, because the three must agree.
 */
const TRADE_UPDATES = 'trade_updates';

/** Alpaca has one connection for market data and one for the account. Both log in with the key and the secret itself. */
export class alpaca extends alpacaRest {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: {
        ...supports('ws watchMyTrades watchOHLCV watchOrderBook watchOrders watchTicker watchTrades'),
        ...lacks(`
          createOrderWithTakeProfitAndStopLossWs createReduceOnlyOrderWs createStopLossOrderWs
          createTakeProfitOrderWs fetchPositionForSymbolWs fetchPositionsForSymbolWs fetchPositionsWs
          fetchPositionWs unWatchPositions watchBalance watchLiquidations watchLiquidationsForSymbols
          watchMarkPrice watchMarkPrices watchMyLiquidations watchMyLiquidationsForSymbols watchPosition
          watchPositions watchTickers`),
      },
      urls: { api: streamUrlsAt('api'), test: streamUrlsAt('paper-api') },
    });
  }

  /** Only the best bid and ask. */
  override async watchTicker(symbol: string, params: Dict = {}) {
    return this.watchLatest('ticker', symbol, ([feed]) => this.watchMarket('quotes', feed!, params));
  }

  override async watchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords('trades', symbol, since, limit, ([feed]) =>
      this.watchMarket('trades', feed!, params),
    );
  }

  override async watchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    // handleOHLCV files every bar under '1m', so a caller with another timeframe would wait on
    // candles that nothing fills.
    if (timeframe !== '1m') throw new NotSupported(`${this.id} watchOHLCV() supports only the timeframe 1m`);
    return this.watchCandles('ohlcv', symbol, timeframe, since, limit, ([feed]) =>
      this.watchMarket('bars', feed!, params),
    );
  }

  override async watchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    const subscribe = ([feed]: MarketFeed[]) => this.watchMarket('orderbooks', feed!, params);
    return this.watchBooks('orderbook', symbol, limit, subscribe, params);
  }

  /**
   * Shares its subscription with watchMyTrades: one trade update feeds both the orders and the
   * fills.
   */
  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords<Order>('orders', symbol, since, limit, (feeds) =>
      this.watchAccount(feeds, params),
    );
  }

  override async watchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords<Trade>('myTrades', symbol, since, limit, (feeds) =>
      this.watchAccount(feeds, params),
    );
  }

  private async watchMarket(channel: string, feed: MarketFeed, params: Dict) {
    const url = this.urlOf('crypto');
    const { id } = feed.market;
    // A subscription is sent only after the login has succeeded; if that fails, the error reaches
    // the caller from here.
    await this.authenticate(url);
    // handleSubscription compares `channel` and the market with the confirmation, so the topic has
    // to carry both. Its name joins them, as in 'trades BTC/USD' for a market with that id.
    const topic = { ...feed, channel, name: `${channel} ${id}` };
    // The channel is itself the key of the list, as in { action: 'subscribe', trades: ['BTC/USD']
    // }.
    return this.subscribeTopics(url, [topic], () => ({ action: 'subscribe', [channel]: [id], ...params }));
  }

  private async watchAccount(feeds: Feed[], params: Dict) {
    const url = this.urlOf('trading');
    await this.authenticate(url);
    // All feeds get the same name, so the single 'listening' reply answers every one of them.
    const topics = feeds.map((feed) => ({ ...feed, name: TRADE_UPDATES }));
    return this.subscribeTopics(url, topics, () => ({
      action: 'listen',
      data: { streams: [TRADE_UPDATES] },
      ...params,
    }));
  }

  private urlOf(socket: 'crypto' | 'trading'): string {
    return this.implodeHostname(this.urls.api.ws[socket]);
  }

  /**
   * Market data need credentials too, so they are checked for either connection. The URL decides
   * the form of the login: the trading socket nests the key and secret in `data`, the other has
   * them at the top level. Both replies end in handleAuthenticate or, for refused market data, in
   * handleErrorMessage.
   */
  authenticate(url: string) {
    this.checkRequiredCredentials();
    return this.loginOnce(url, () =>
      url === this.urlOf('trading')
        ? { action: 'authenticate', data: { key_id: this.apiKey, secret_key: this.secret } }
        : { action: 'auth', key: this.apiKey, secret: this.secret },
    );
  }

  /** Market data come in lists, news of the account one by one. */
  override handleMessage(client: StreamClient, message: Dict) {
    if (Array.isArray(message)) this.handleCryptoMessage(client, message);
    else this.handleTradingMessage(client, message);
  }

  handleCryptoMessage(client: StreamClient, elements: unknown[]) {
    for (const element of this.recordsOf(elements)) {
      // The cast hides that `T` may be missing or unknown. The lookup then gives undefined, and
      // the element is skipped unless it confirms the login. Other 'success' elements do not count
      // as a login.
      const handler = cryptoHandlers[element.T as keyof typeof cryptoHandlers];
      if (handler) this[handler](client, element);
      else if (element.T === 'success' && element.msg === 'authenticated')
        this.handleAuthenticate(client, element);
    }
  }

  handleTradingMessage(client: StreamClient, message: Dict) {
    // Both good and bad login replies arrive on this stream, so handleAuthenticate has to tell
    // them apart.
    if (message.stream === 'authorization') this.handleAuthenticate(client, message);
    else if (message.stream === 'listening') this.answerRequest(client, TRADE_UPDATES);
    else if (message.stream === TRADE_UPDATES) this.handleTradeUpdate(client, message);
  }

  handleAuthenticate(client: StreamClient, message: Dict) {
    // The first test fits the market data socket, the second the trading socket. From the
    // dispatchers here, only a trading reply can reach the failure branch, since
    // handleCryptoMessage passes on nothing but successes.
    if (message.T === 'success' || message.data?.status === 'authorized') {
      this.answerRequest(client, 'authenticated', message);
    } else {
      this.failRequest(
        client,
        'authenticated',
        new AuthenticationError(`${this.id} failed to authenticate.`),
      );
    }
  }

  /** A confirmation lists all that is subscribed, channel by channel. */
  handleSubscription(client: StreamClient, message: Dict) {
    // Answers the waiting topics whose market id is listed under their channel. With { trades:
    // ['BTC/USD'] }, the trades topic of that market is answered while its quotes topic goes on
    // waiting, because a missing channel counts as an empty list.
    this.answerRequest(client, ({ channel, market }) =>
      this.safeList(message, channel, []).includes(market?.id),
    );
  }

  /** An error does not tell what it answers, so it fails everybody who waits. */
  handleErrorMessage(client: StreamClient, { code, msg }: Dict) {
    this.failRequest(client, undefined, new ExchangeError(`${this.id} code: ${code} message: ${msg}`));
  }

  handleTicker(client: StreamClient, quote: Dict) {
    this.keepLatest(client, 'ticker', [this.parseTicker(quote)]);
  }

  /** A streamed quote names its market; a snapshot of the REST interface does not. */
  override parseTicker(raw: Dict, market?: Market) {
    // `S` is the symbol in a streamed quote, so its absence sends the data to the REST parser.
    if (raw.S === undefined) return super.parseTicker(raw, market);
    const ticker = {
      symbol: this.safeSymbol(this.safeString(raw, 'S'), market),
      ...this.timeOf(raw, 't'),
      bid: this.safeString(raw, 'bp'),
      bidVolume: this.safeString(raw, 'bs'),
      ask: this.safeString(raw, 'ap'),
      askVolume: this.safeString(raw, 'as'),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  handleTrades(client: StreamClient, raw: Dict) {
    this.keepRecords(client, 'trades', [this.parseTrade(raw)]);
  }

  handleOHLCV(client: StreamClient, bar: Dict) {
    // Must store under '1m', the one timeframe that watchOHLCV accepts.
    this.keepCandles(client, 'ohlcv', this.safeSymbol(bar.S), '1m', [this.parseOHLCV(bar)]);
  }

  handleOrderBook(client: StreamClient, { S, r, b, a, t }: Dict) {
    // Only `r` equal to true marks a full book, which replaces the held one; anything else is
    // applied as a change. Levels are objects, and `keys` names their price and size members.
    this[r === true ? 'replaceBook' : 'updateBook'](client, 'orderbook', this.safeSymbol(S), {
      bids: b,
      asks: a,
      keys: ['p', 's'],
      timestamp: this.parse8601(t),
    });
  }

  /** Without an unsubscription, only a new connection is sure to bring a snapshot. */
  override onBookDropped(client: StreamClient, _topic: Dict, error: Error) {
    client.onError(error);
  }

  /** The trade comes first: it is read against the order as it was before. */
  handleTradeUpdate(client: StreamClient, message: Dict) {
    // Both handlers below read the order, so a frame without one is dropped.
    if (!this.isDictionary(message.data?.order)) return;
    this.handleMyTrade(client, message);
    this.handleOrder(client, message);
  }

  /**
   * Runs for every event that has an order, not just for fills, so new and canceled orders are
   * stored as well.
   */
  handleOrder(client: StreamClient, { data }: Dict) {
    this.keepRecords(client, 'orders', [this.parseOrder(data.order)]);
  }

  handleMyTrade(client: StreamClient, { data }: Dict) {
    // Other events change the order without executing anything, so they give no trade.
    if (data.event !== 'fill' && data.event !== 'partial_fill') return;
    // When toldFill returns undefined, the default parameter of parseMyTrade steps in and
    // fillByTotals works out the fill. The test below also drops a trade without an amount,
    // because Number(undefined) is NaN and no comparison with NaN holds.
    const trade = this.parseMyTrade(data.order, undefined, this.toldFill(data));
    // A fill that is told again adds nothing.
    if (Number(trade.amount) > 0) this.keepRecords(client, 'myTrades', [trade]);
  }

  /** The latest fill of an order. */
  parseMyTrade(raw: Dict, market?: Market, fill: Dict = this.fillByTotals(raw)): Trade {
    // A type that contains 'limit' is reported as plain 'limit', so 'stop_limit' becomes 'limit'.
    // Other types keep their name.
    const type = this.safeString(raw, 'type');
    const trade = {
      order: this.safeString(raw, 'id'),
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market, '/'),
      type: type?.includes('limit') ? 'limit' : type,
      side: this.safeString(raw, 'side'),
      takerOrMaker: type === 'market' ? 'taker' : 'maker',
      ...fill,
      info: raw,
    };
    return this.safeTrade(trade, market);
  }

  /** The fill that stands beside the order. */
  private toldFill(data: Dict): Dict | undefined {
    const [amount, price] = [this.safeText(data, 'qty'), this.safeText(data, 'price')];
    // Quantity and price are needed together; with just one of them the fill is derived from the
    // totals instead.
    if (amount === undefined || price === undefined) return undefined;
    return { id: this.safeString(data, 'execution_id'), ...this.timeOf(data, 'timestamp'), price, amount };
  }

  /** An order alone has only running totals, so its fill is what they have grown by. */
  private fillByTotals(order: Dict): Dict {
    // Suppose the held order had 2 filled at an average of 100, and now 5 are filled at 106. The
    // costs are 200 and 530, so this fill is 3 for 330, at a price of 110. The same totals told
    // again give an amount of 0, which handleMyTrade drops.
    const now = this.totalsOf(order);
    // Reads the order as stored by an earlier update. If handleOrder ran first, this would be the
    // new order itself and the difference would vanish.
    const before = this.totalsOf(this.heldOrder(this.safeString(order, 'id'))?.info);
    // With nothing filled before, or no order held, there is nothing to subtract and the totals
    // are the fill.
    const isFirst = !Precise.stringGt(before.amount, '0');
    const amount = isFirst ? now.amount : Precise.stringSub(now.amount, before.amount);
    const cost = isFirst ? now.cost : Precise.stringSub(now.cost, before.cost);
    const price = Precise.stringDiv(cost, amount);
    return { id: this.safeString(order, 'i'), ...this.timeOf(order, 'filled_at'), price, amount, cost };
  }

  /**
   * The order gives an average price, and averages cannot be subtracted from one another.
   * Multiplying by the filled quantity yields a cost, which can. The figures stay strings, so that
   * Precise works on decimals and not on floats.
   */
  private totalsOf(order: Dict | undefined): { amount: Str; cost: Str } {
    const amount = this.safeString(order, 'filled_qty');
    return { amount, cost: Precise.stringMul(amount, this.safeString(order, 'filled_avg_price')) };
  }
}
