import { lacks, supports } from '../base/capabilities.ts';
import { ExchangeError, NotSupported } from '../base/errors.ts';
import type {
  Balance,
  Dict,
  Int,
  Market,
  OHLCV,
  Order,
  Str,
  Strings,
  Ticker,
  Trade,
} from '../base/records.ts';
import { Precise } from '../base/precise.ts';
import type { OrderBook } from '../base/ws/orderBook.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import { onetrading as onetradingRest } from '../exchanges/onetrading/index.ts';

const granularities = {
  '1m': { unit: 'MINUTES', period: 1 },
  '5m': { unit: 'MINUTES', period: 5 },
  '15m': { unit: 'MINUTES', period: 15 },
  '30m': { unit: 'MINUTES', period: 30 },
  '1h': { unit: 'HOURS', period: 1 },
  '4h': { unit: 'HOURS', period: 4 },
  '1d': { unit: 'DAYS', period: 1 },
  '1w': { unit: 'WEEKS', period: 1 },
  '1M': { unit: 'MONTHS', period: 1 },
};

const handlers = {
  ORDER_BOOK_SNAPSHOT: 'handleOrderBook',
  ORDER_BOOK_UPDATE: 'handleOrderBook',
  ACTIVE_ORDERS_SNAPSHOT: 'handleOrders',
  INACTIVE_ORDERS_SNAPSHOT: 'handleOrders',
  ACCOUNT_UPDATE: 'handleAccountUpdate',
  BALANCES_SNAPSHOT: 'handleBalanceSnapshot',
  PRICE_TICK: 'handleTicker',
  MARKET_TICKER_UPDATES: 'handleTicker',
  CANDLESTICK_SNAPSHOT: 'handleOHLCV',
  CANDLESTICK: 'handleOHLCV',
  AUTHENTICATED: 'handleAuthenticationMessage',
  FILL: 'handleTrading',
  DONE: 'handleTrading',
  BOOKED: 'handleTrading',
  UPDATE: 'handleTrading',
  TRACKED: 'handleTrading',
  TRIGGERED: 'handleTrading',
  STOP_TRACKED: 'handleTrading',
  STOP_TRIGGERED: 'handleTrading',
} as const;

const tradingStatuses = {
  CANCELLED: 'canceled',
  SELF_TRADE: 'rejected',
  FILLED_FULLY: 'closed',
  INSUFFICIENT_FUNDS: 'rejected',
  INSUFFICIENT_LIQUIDITY: 'rejected',
  TIME_TO_MARKET_EXCEEDED: 'rejected',
  LAST_PRICE_UNKNOWN: 'rejected',
};

/** The account updates that tell only how an order has ended. */
const endings = {
  ORDER_REJECTED: 'rejected',
  ORDER_CLOSED: 'closed',
  STOP_ORDER_TRIGGERED: 'triggered',
};

const balanceChanges = ['locked', 'unlocked', 'spent', 'spent_on_fees', 'credited', 'deducted'];

/** One Trading streams everything over one connection; only its private channels need a login. */
export class onetrading extends onetradingRest {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: {
        ...supports(`
          ws watchBalance watchMyTrades watchOHLCV watchOrderBook watchOrders watchTicker watchTickers`),
        ...lacks('watchTrades', 'watchTradesForSymbols'),
      },
      urls: { api: { ws: 'wss://streams.onetrading.com/' } },
      options: { bp_remaining_quota: 200, timeframes: granularities },
    });
  }

  override async watchTicker(symbol: string, params: Dict = {}): Promise<Ticker> {
    await this.loadMarkets();
    const market = this.market(symbol);
    return this.watchTickerChannel(`ticker.${market.symbol}`, [market.symbol], params);
  }

  override async watchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = symbols?.length ? this.marketSymbols(symbols) : undefined;
    const tickers = await this.watchTickerChannel('tickers', wanted, params);
    return this.filterByArrayTickers<Ticker>(tickers, 'symbol', wanted);
  }

  override async watchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const request = { channels: [{ name: 'ORDER_BOOK', depth: limit ?? 0 }] };
    const book: OrderBook = await this.watchMany(
      `book:${market.symbol}`,
      request,
      'ORDER_BOOK',
      [market.symbol],
      params,
    );
    return book.limit();
  }

  override async watchOHLCV(
    symbol: string,
    timeframe = '1m',
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<OHLCV[]> {
    await this.loadMarkets();
    const market = this.market(symbol);
    const { timeframes } = this.options;
    if (!Object.hasOwn(timeframes, timeframe)) {
      throw new NotSupported(
        `${this.id} this interval is not supported, please provide one of the supported timeframes`,
      );
    }
    const channel = 'CANDLESTICKS';
    const [type, subscribed] = this.subscriptionFor(channel, (known) => known[market.id]?.[timeframe]);
    (subscribed[market.id] ??= {})[timeframe] = true;
    const properties = Object.entries<Dict>(subscribed).flatMap(([id, names]) =>
      Object.keys(names).map((name) => ({ instrument_code: id, time_granularity: timeframes[name] })),
    );
    const candles = await this.watch(
      this.urls.api.ws,
      `ohlcv.${market.symbol}.${timeframe}`,
      this.deepExtend({ type, channels: [{ name: channel, properties }] }, params),
      channel,
      subscribed,
    );
    return this.newEntries(candles, market.symbol, since, limit, 0);
  }

  override async watchBalance(params: Dict = {}): Promise<Balance> {
    return this.watchAccount('balance', 'ACCOUNT_HISTORY', params);
  }

  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Order[]> {
    const channel = this.safeString(params, 'channel', 'ACCOUNT_HISTORY');
    return this.watchRecords('orders', channel, symbol, since, limit, params);
  }

  override async watchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Trade[]> {
    return this.watchRecords('myTrades', 'ACCOUNT_HISTORY', symbol, since, limit, params);
  }

  authenticate(params: Dict = {}) {
    return this.loginOnce(this.urls.api.ws, () => {
      this.checkRequiredCredentials();
      return { type: 'AUTHENTICATE', api_token: this.apiKey, ...params };
    });
  }

  /** Subscribes on a channel whose request lists its markets; without symbols, for all there are. */
  async watchMany(
    messageHash: string,
    request: Dict,
    subscribeHash: string,
    symbols: string[] = [],
    params: Dict = {},
  ) {
    const ids = symbols.length > 0 ? this.marketIds(symbols) : this.ids!;
    const [type, subscribed] = this.subscriptionFor(subscribeHash, (known) => ids.every((id) => known[id]));
    for (const id of ids) subscribed[id] = true;
    const channels = [{ ...request.channels[0], instrument_codes: Object.keys(subscribed) }];
    const message = this.deepExtend(request, { type, channels }, params);
    return this.watch(this.urls.api.ws, messageHash, message, subscribeHash, subscribed);
  }

  private watchTickerChannel(messageHash: string, symbols: Strings, params: Dict) {
    const request = { channels: [{ name: 'MARKET_TICKER', price_points_mode: 'INLINE' }] };
    return this.watchMany(messageHash, request, 'MARKET_TICKER', symbols, params);
  }

  /**
   * What has been subscribed on the channel, and the type of a message that adds to it. Unless everything wanted is
   * there, the channel counts as new, so that the message goes out.
   */
  private subscriptionFor(channel: string, coversAll: (subscribed: Dict) => boolean): [type: string, Dict] {
    const { subscriptions } = this.client(this.urls.api.ws);
    const subscribed = subscriptions[channel];
    if (subscribed === undefined) return ['SUBSCRIBE', {}];
    if (!coversAll(subscribed)) delete subscriptions[channel];
    return ['UPDATE_SUBSCRIPTION', subscribed];
  }

  private async watchAccount(messageHash: string, channel: string, params: Dict) {
    await this.authenticate(params);
    const request = {
      type: 'SUBSCRIBE',
      bp_remaining_quota: this.safeInteger(this.options, 'bp_remaining_quota', 200),
      channels: [{ name: channel }],
    };
    const message = this.deepExtend(request, params);
    return this.watch(this.urls.api.ws, messageHash, message, channel, message);
  }

  /** Waits until there is something that the caller has asked for. */
  private async watchRecords(
    topic: string,
    channel: string,
    symbol: Str,
    since: Int,
    limit: Int,
    params: Dict,
  ): Promise<any[]> {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const cache = await this.watchAccount(market ? `${topic}:${market.symbol}` : topic, channel, params);
    const records = this.newEntries(cache, market?.symbol, since, limit);
    return records.length > 0 ? records : this.watchRecords(topic, channel, symbol, since, limit, params);
  }

  override handleMessage(client: StreamClient, message: Dict) {
    const handler = message.error ? 'handleErrorMessage' : handlers[message.type as keyof typeof handlers];
    if (handler) this[handler](client, message);
  }

  /** An error does not tell what it answers, so it fails everybody who waits. */
  handleErrorMessage(client: StreamClient, message: Dict) {
    this.failStream(client, new ExchangeError(`${this.id} ${this.json(message)}`));
  }

  handleAuthenticationMessage(client: StreamClient, _message: Dict) {
    client.resolve(true, 'authenticated');
  }

  handleTicker(client: StreamClient, message: Dict) {
    const timestamp = this.parse8601(this.safeString(message, 'time'));
    for (const raw of this.safeList(message, 'ticker_updates', [])) {
      const ticker = { ...this.parseWSTicker(raw), timestamp, datetime: this.iso8601(timestamp) };
      this.tickers[ticker.symbol] = ticker;
      client.resolve(ticker, `ticker.${ticker.symbol}`);
    }
    client.resolve(this.tickers, 'tickers');
  }

  parseWSTicker(raw: Dict, market?: Market) {
    const ticker = {
      symbol: this.safeSymbol(this.safeString(raw, 'instrument'), market, '_'),
      high: this.safeString(raw, 'high'),
      low: this.safeString(raw, 'low'),
      last: this.safeString(raw, 'last_price'),
      change: this.safeString(raw, 'price_change'),
      percentage: this.safeString(raw, 'price_change_percentage'),
      quoteVolume: this.safeString(raw, 'volume'),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  handleOrderBook(client: StreamClient, message: Dict) {
    const symbol = this.symbolOf(message);
    const timestamp = this.parse8601(this.safeString(message, 'time'));
    const book: OrderBook = (this.orderbooks[symbol] ??= this.orderBook());
    if (message.type === 'ORDER_BOOK_SNAPSHOT') book.reset(this.parseOrderBook(message, symbol));
    else this.handleDeltas(book, this.safeList(message, 'changes', []));
    Object.assign(book, { symbol, nonce: timestamp, timestamp, datetime: this.iso8601(timestamp) });
    client.resolve(book, `book:${symbol}`);
  }

  override handleDelta(book: OrderBook, change: any[]) {
    const side = { BUY: book.bids, SELL: book.asks }[change[0] as string];
    if (!side) {
      throw new NotSupported(
        `${this.id} watchOrderBook () received unknown change type ${this.json(change)}`,
      );
    }
    this.handleDeltasWithKeys(side, [change], 1, 2, 3);
  }

  handleOHLCV(client: StreamClient, message: Dict) {
    const symbol = this.symbolOf(message);
    const timeframe = this.findTimeframe(message.granularity);
    if (timeframe === undefined) return;
    const candles = this.candlesCache(symbol, timeframe);
    candles.append([
      this.parse8601(this.safeString(message, 'time')),
      this.safeNumber(message, 'open'),
      this.safeNumber(message, 'high'),
      this.safeNumber(message, 'low'),
      this.safeNumber(message, 'close'),
      this.safeNumber(message, 'volume'),
    ]);
    client.resolve(candles, `ohlcv.${symbol}.${timeframe}`);
  }

  override findTimeframe(granularity: Dict, timeframes: Dict = this.options.timeframes): Str {
    return Object.keys(timeframes).find(
      (name) =>
        timeframes[name].unit === granularity?.unit &&
        timeframes[name].period === this.safeInteger(granularity, 'period'),
    );
  }

  handleBalanceSnapshot(client: StreamClient, message: Dict) {
    this.balance = this.parseBalance(message);
    client.resolve(this.balance, 'balance');
  }

  updateBalance(change: Dict) {
    const code = this.safeCurrencyCode(this.safeString(change, 'currency_code'));
    if (code === undefined) return;
    const entry = {
      free: this.safeString(change, 'new_available'),
      used: this.safeString(change, 'new_locked'),
    };
    this.balance = this.safeBalance({ ...this.balance, [code]: entry });
  }

  handleOrders(client: StreamClient, message: Dict) {
    const entries = this.safeList(message, 'orders', []);
    for (const entry of entries) {
      const order = this.parseOrder(entry);
      this.ordersCache().append(order);
      client.resolve(this.orders, `orders:${order.symbol}`);
      for (const raw of this.safeList(entry, 'trades', [])) this.keepTrade(client, raw, order.symbol);
    }
    if (entries.length === 0) return;
    client.resolve(this.orders, 'orders');
    client.resolve(this.myTradesCache(), 'myTrades');
  }

  handleAccountUpdate(client: StreamClient, message: Dict) {
    const update = this.safeDict(message, 'update', {});
    const order = this.parseAccountUpdate(update);
    this.updateOrder(client, order);
    for (const name of balanceChanges) if (update[name]) this.updateBalance(update[name]);
    client.resolve(this.balance, 'balance');
    if (update.type !== 'TRADE_SETTLED') return;
    this.keepTrade(client, update, order.symbol);
    client.resolve(this.myTrades, 'myTrades');
  }

  private parseAccountUpdate(update: Dict): Dict {
    const type = this.safeString(update, 'type', '');
    const id = this.safeString(update, 'order_id');
    const known = this.ordersCache().find((order) => order.id === id);
    if (type in endings) {
      const isUnfilled = Precise.stringEq(this.safeString(update, 'filled_amount'), '0');
      const datetime = this.safeString2(update, 'time', 'timestamp');
      return {
        id,
        symbol: known?.symbol,
        status: type === 'ORDER_CLOSED' && isUnfilled ? 'canceled' : this.parseWsOrderStatus(type),
        timestamp: this.parse8601(datetime),
        datetime,
      };
    }
    // The type is that of the update; and a trade's time, price and amount are not those of its order.
    const others = type === 'TRADE_SETTLED' && known ? ['type', 'time', 'price', 'amount'] : ['type'];
    return { ...this.parseOrder(this.omit(update, others)), info: update };
  }

  parseWsOrderStatus(type: Str): Str {
    return this.safeString(endings, type ?? '', type);
  }

  handleTrading(client: StreamClient, message: Dict) {
    this.updateOrder(client, this.parseTradingOrder(message));
  }

  parseTradingOrder(raw: Dict, market?: Market) {
    const datetime = this.safeString(raw, 'time');
    const order = {
      id: this.safeString(raw, 'order_id'),
      clientOrderId: this.safeString(raw, 'client_id'),
      timestamp: this.parse8601(datetime),
      datetime,
      symbol: this.symbolOf(raw, market),
      side: this.safeStringLower(raw, 'side'),
      price: this.safeString2(raw, 'price', 'matched_price'),
      triggerPrice: this.safeString(raw, 'trigger_price'),
      amount: this.safeString(raw, 'amount'),
      remaining: this.safeString(raw, 'remaining'),
      status: this.parseTradingOrderStatus(this.safeString(raw, 'status')),
      info: raw,
    };
    return this.safeOrder(order, market);
  }

  parseTradingOrderStatus(status: Str): Str {
    return this.safeString(tradingStatuses, status ?? '', status);
  }

  /** Takes in what has become known of an order; what an update leaves out stays as it was. */
  private updateOrder(client: StreamClient, order: Dict) {
    const orders = this.ordersCache();
    const isKnown = orders.hashmap[order.symbol]?.[order.id] !== undefined;
    const told = Object.entries(order).filter(([, value]) => !this.isEmpty(value));
    orders.append(isKnown ? Object.fromEntries(told) : order);
    if (order.symbol !== undefined) client.resolve(orders, `orders:${order.symbol}`);
    client.resolve(orders, 'orders');
  }

  private keepTrade(client: StreamClient, raw: Dict, symbolOfOrder: Str) {
    const trade = this.parseTrade(raw);
    trade.symbol ??= symbolOfOrder!;
    this.myTradesCache().append(trade);
    client.resolve(this.myTrades, `myTrades:${trade.symbol}`);
  }

  private symbolOf(message: Dict, market?: Market) {
    return this.safeSymbol(this.safeString(message, 'instrument_code'), market, '_');
  }
}
