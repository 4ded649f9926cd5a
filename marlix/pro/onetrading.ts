/*
 * Turns the single websocket of One Trading into tickers, books, candles, a balance, orders and
 * own trades. The watch methods name a stream to wait on and pass a callback that subscribes:
 * public channels meet in watchEntries, which lists the markets of a channel in one message, and
 * private ones in watchAccount, which logs in first. Incoming frames pass through handleMessage,
 * which picks a method from the `handlers` table. That method either settles a waiting login or
 * subscription, or parses the data and keeps it under the stream name that the watch method waits
 * on.
 */
import { lacks, supports } from '../base/capabilities.ts';
import { ExchangeError, NotSupported } from '../base/errors.ts';
import { Precise } from '../base/precise.ts';
import type { Dict, Int, Market, OHLCV, Order, Str, Strings, Ticker, Trade } from '../base/records.ts';
import type { Feed } from '../base/ws/feeds.ts';
import type { OrderBook } from '../base/ws/orderBook.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import { onetrading as onetradingRest } from '../exchanges/onetrading/index.ts';

/**
 * The table is read in both directions: watchOHLCV sends the value for a timeframe, and
 * findTimeframe looks for the timeframe of a value that came in. Two timeframes with the same unit
 * and period would therefore be mixed up, as the first one found wins.
 */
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

/** By the `event` of a frame, or else by its `type`. */
const handlers = {
  ORDER: 'handleTrading',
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
  SUBSCRIPTIONS: 'handleSubscriptions',
  SUBSCRIPTION_UPDATED: 'handleSubscriptions',
} as const;

/**
 * A FILL leaves the order open, since something of it remains; only FILLED_FULLY closes it.
 */
const tradingStatuses = {
  OPEN: 'open',
  FILL: 'open',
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

const tickerChannel = { name: 'MARKET_TICKER', price_points_mode: 'INLINE' };

/**
 * The parts of an account update that may each carry the new balance of one currency. They are
 * read in this order, so where two parts name the same currency, the later one in the list stands.
 */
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

  override async watchTicker(symbol: string, params: Dict = {}) {
    return this.watchLatest('ticker', symbol, (feeds) => this.watchMany(feeds, tickerChannel, params));
  }

  override async watchTickers(symbols?: Strings, params: Dict = {}) {
    const subscribe = (feeds: Feed[]) => this.watchMany(feeds, tickerChannel, params);
    // The wait serves only to learn that a ticker has come. The answer is read from this.tickers,
    // so it can also hold tickers that arrived earlier; an empty list of symbols counts as no
    // list.
    await this.watchLatestForSymbols('ticker', symbols, subscribe, { orAll: true });
    const wanted = symbols?.length ? this.marketSymbols(symbols) : undefined;
    return this.filterByArrayTickers<Ticker>(this.tickers, 'symbol', wanted);
  }

  override async watchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    const channel = { name: 'ORDER_BOOK', depth: limit ?? 0 };
    return this.watchBooks('orderbook', symbol, limit, (feeds) => this.watchMany(feeds, channel, params));
  }

  override async watchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    // The timeframes come from the options, as they do in findTimeframe, so a timeframe added
    // there works for the request and for the frames alike.
    const time_granularity = this.safeDict(this.options.timeframes, timeframe);
    if (time_granularity === undefined) {
      throw new NotSupported(
        `${this.id} this interval is not supported, please provide one of the supported timeframes`,
      );
    }
    return this.watchCandles('ohlcv', symbol, timeframe, since, limit, (feeds) => {
      // The granularity is part of the entry, so two timeframes of one market become two topics.
      // For "4h" the entry holds the market's id and { unit: "HOURS", period: 4 }.
      const entries = feeds.map((feed) => ({
        ...feed,
        entry: { instrument_code: feed.market.id, time_granularity },
      }));
      return this.watchEntries(entries, { name: 'CANDLESTICKS' }, 'properties', params);
    });
  }

  override async watchBalance(params: Dict = {}) {
    return this.watchKeptBalance('balance', (feeds) => this.watchAccount(feeds, params), {
      url: this.urls.api.ws,
      load: () => this.fetchBalance(),
      isAwaited: false,
    });
  }

  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Order[]> {
    return this.watchRecords('orders', symbol, since, limit, (feeds) => this.watchAccount(feeds, params));
  }

  override async watchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Trade[]> {
    return this.watchRecords('myTrades', symbol, since, limit, (feeds) => this.watchAccount(feeds, params));
  }

  authenticate(params: Dict = {}) {
    // The credentials are checked where the login frame is built. The parameters are spread last
    // and may replace its fields; the AUTHENTICATED frame then settles the login through
    // handleAuthenticationMessage.
    return this.loginOnce(this.urls.api.ws, () => {
      this.checkRequiredCredentials();
      return { type: 'AUTHENTICATE', api_token: this.apiKey, ...params };
    });
  }

  /** Subscribes on a channel whose request lists its markets; for the feed of all, all there are. */
  watchMany(feeds: Feed[], channel: Dict, params: Dict) {
    // A feed without a market is spread over the ids of all the markets, which must be loaded by
    // then: with BTC_EUR and ETH_EUR known it becomes two entries, each with a copy of the feed's
    // own fields.
    const entries = feeds.flatMap((feed) =>
      (feed.market ? [feed.market.id] : this.ids!).map((entry) => ({ ...feed, entry })),
    );
    return this.watchEntries(entries, channel, 'instrument_codes', params);
  }

  /** A message that adds to a channel lists all its entries, also those that it had before. */
  private watchEntries(feeds: (Feed & { entry: unknown })[], channel: Dict, listName: string, params: Dict) {
    const { name } = channel;
    // The name is what tells topics apart, so it is made of the channel and the entry as JSON,
    // such as `MARKET_TICKER "BTC_EUR"`. Another call for the same market arrives at the same
    // name.
    const topics = feeds.map((feed) => ({
      ...feed,
      channel: name,
      name: `${name} ${this.json(feed.entry)}`,
    }));
    return this.subscribeTopics(this.urls.api.ws, topics, (added, _id, all) => {
      // The connection is shared, so `all` can also hold topics of other channels, whose entries
      // must not get into this list.
      const entries = all.filter((topic) => topic.channel === name).map(({ entry }) => entry);
      // With nothing held before, one new entry gives 1 > 1, which is false, and the channel is
      // subscribed. If BTC_EUR is held and ETH_EUR is added, 2 > 1 makes it an update that lists
      // both.
      const type = entries.length > added.length ? 'UPDATE_SUBSCRIPTION' : 'SUBSCRIBE';
      return this.deepExtend({ type, channels: [{ ...channel, [listName]: entries }] }, params);
    });
  }

  /** The parameter `channel` may name another source. */
  private async watchAccount(feeds: Feed[], params: Dict) {
    const channel = this.safeString(params, 'channel', 'TRADING');
    // The login has to be finished before the subscription is sent, as a private channel is
    // refused without it.
    await this.authenticate(params);
    // The name is the channel alone, without a market. Balance, orders and own trades of whatever
    // symbol thus share one subscription, unless the parameter `channel` sets them apart.
    const topics = feeds.map((feed) => ({ ...feed, channel, name: channel }));
    return this.subscribeTopics(this.urls.api.ws, topics, () => {
      const bp_remaining_quota = this.safeInteger(this.options, 'bp_remaining_quota', 200);
      return this.deepExtend(
        { type: 'SUBSCRIBE', bp_remaining_quota, channels: [{ name: channel }] },
        params,
      );
    });
  }

  override handleMessage(client: StreamClient, message: Dict) {
    // A known `event` goes before the `type`. A frame without an event, or with one that the table
    // lacks, is judged by its type, and if that is unknown too, the frame is ignored.
    const kind: keyof typeof handlers = message.event in handlers ? message.event : message.type;
    const handler = message.error ? 'handleErrorMessage' : handlers[kind];
    if (handler) this[handler](client, message);
  }

  /** An error does not tell what it answers, so it fails everybody who waits. */
  handleErrorMessage(_client: StreamClient, message: Dict) {
    throw new ExchangeError(`${this.id} ${this.json(message)}`);
  }

  handleAuthenticationMessage(client: StreamClient) {
    this.answerRequest(client, 'authenticated');
  }

  handleSubscriptions(client: StreamClient, message: Dict) {
    const names = this.safeList(message, 'channels', []).map((channel) => this.safeString(channel, 'name'));
    // The answer goes by the channel name that watchEntries and watchAccount put on their topics,
    // so one frame settles the waiting topics of each channel it lists.
    this.answerRequest(client, ({ channel }) => names.includes(channel));
  }

  handleTicker(client: StreamClient, message: Dict) {
    const timestamp = this.parse8601(this.safeString(message, 'time'));
    // The time stands once in the frame and not in its updates, so it is laid over each parsed
    // ticker.
    const time = { timestamp, datetime: this.iso8601(timestamp) };
    const tickers = this.safeList(message, 'ticker_updates', []).map((raw) => ({
      ...this.parseWSTicker(raw),
      ...time,
    }));
    this.keepLatest(client, 'ticker', tickers);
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
    const { type, bids, asks, changes } = message;
    const timestamp = this.timeOf(message);
    // A snapshot starts the book afresh, while the `changes` of an update go one by one through
    // handleDelta. Both give the frame's time as the nonce too.
    const step = type === 'ORDER_BOOK_SNAPSHOT' ? 'replaceBook' : 'updateBook';
    this[step](client, 'orderbook', this.symbolOf(message), {
      bids,
      asks,
      changes,
      timestamp,
      nonce: timestamp,
    });
  }

  override handleDelta(book: OrderBook, change: any[]) {
    // A change is a list of side, price and amount: ["BUY", "100", "2"] sets the bid at 100 to 2.
    // Another side raises an error, because a change passed over would leave the book wrong
    // without a sign.
    const side = { BUY: book.bids, SELL: book.asks }[change[0] as string];
    if (!side) {
      throw new NotSupported(
        `${this.id} watchOrderBook () received unknown change type ${this.json(change)}`,
      );
    }
    // The numbers are the places of the price, the amount and the optional third value within the
    // change; place 0 holds the side.
    this.handleDeltasWithKeys(side, [change], 1, 2, 3);
  }

  /** The exchange offers no unsubscription, so only a new connection is sure to bring a snapshot. */
  override onBookDropped(client: StreamClient, _topic: Dict, error: Error) {
    client.onError(error);
  }

  handleOHLCV(client: StreamClient, message: Dict) {
    const values = ['open', 'high', 'low', 'close', 'volume'].map((key) => this.safeNumber(message, key));
    const start = this.parse8601(this.safeString2(message, 'start_time', 'time'));
    // A candle is a row that begins with the start of its period, followed by the values in the
    // order of the list above.
    const candle = [start, ...values] as OHLCV;
    this.keepCandles(client, 'ohlcv', this.symbolOf(message), this.findTimeframe(message.granularity), [
      candle,
    ]);
  }

  override findTimeframe(granularity: Dict, timeframes: Dict = this.options.timeframes): Str {
    // The period is read as an integer, so { unit: "HOURS", period: "4" } also finds "4h". Without
    // a match the result is undefined.
    return Object.keys(timeframes).find(
      (name) =>
        timeframes[name].unit === granularity?.unit &&
        timeframes[name].period === this.safeInteger(granularity, 'period'),
    );
  }

  handleBalanceSnapshot(client: StreamClient, message: Dict) {
    // Only a snapshot is marked complete; updateBalance leaves the mark out, because its frames
    // tell of just the currencies that have changed.
    this.keepBalance(client, 'balance', this.parseBalance(message), { isComplete: true });
  }

  updateBalance(client: StreamClient, update: Dict) {
    const balance: Dict = {};
    for (const name of balanceChanges) {
      // A part that is missing from the update gives no currency code and is passed over, which
      // also keeps the next lines from reading fields of undefined. The amounts are new totals,
      // not differences, so nothing is added up.
      const code = this.safeCurrencyCode(this.safeString(update[name], 'currency_code'));
      if (code !== undefined)
        balance[code] = { free: update[name].new_available, used: update[name].new_locked };
    }
    this.keepBalance(client, 'balance', balance);
  }

  handleOrders(client: StreamClient, message: Dict) {
    const entries = this.safeList(message, 'orders', []);
    const orders = entries.map((entry) => this.parseOrder(entry));
    // Trades lie inside the entry of their order. The orders are parsed first, so that a trade can
    // take its symbol from the order at the same place.
    const trades = entries.flatMap((entry, place) =>
      this.safeList(entry, 'trades', []).map((raw) => this.parseOwnTrade(raw, orders[place]!)),
    );
    this.keepRecords(client, 'orders', orders);
    this.keepRecords(client, 'myTrades', trades);
  }

  handleAccountUpdate(client: StreamClient, message: Dict) {
    const update = this.safeDict(message, 'update');
    if (update === undefined) return;
    const order = this.parseAccountUpdate(update);
    // A deposit, for instance, is about no order.
    if (order.id !== undefined) this.keepRecords(client, 'orders', [order]);
    // This runs for updates without an order as well, since a deposit changes the balance too.
    this.updateBalance(client, update);
    if (update.type === 'TRADE_SETTLED')
      this.keepRecords(client, 'myTrades', [this.parseOwnTrade(update, order)]);
  }

  private parseAccountUpdate(update: Dict): Dict {
    const type = this.safeString(update, 'type', '');
    const id = this.safeString(update, 'order_id');
    if (type in endings) {
      // A closed order of which nothing was filled counts as canceled: ORDER_CLOSED with a filled
      // amount of "0" gives "canceled", with "0.5" it gives "closed". The other endings keep their
      // own status whatever was filled.
      const isUnfilled = Precise.stringEq(this.safeString(update, 'filled_amount'), '0');
      const status = type === 'ORDER_CLOSED' && isUnfilled ? 'canceled' : this.parseWsOrderStatus(type);
      const datetime = this.safeString2(update, 'time', 'timestamp');
      // An ending yields no more than id, status and time, so the order gets no price or amount
      // from a frame that is not about them.
      return { id, status, timestamp: this.parse8601(datetime), datetime };
    }
    // The type is that of the update; and a trade's time, price and amount are not those of its order.
    const others =
      type === 'TRADE_SETTLED' && this.heldOrder(id) ? ['type', 'time', 'price', 'amount'] : ['type'];
    // While the order is not held yet, the figures of its trade are let through, as there are no
    // better ones. The untrimmed update is put back as `info`, because parseOrder saw a shortened
    // copy.
    return { ...this.parseOrder(this.omit(update, others)), info: update };
  }

  parseWsOrderStatus(type: Str): Str {
    return this.translate(endings, type);
  }

  handleTrading(client: StreamClient, message: Dict) {
    this.keepRecords(client, 'orders', [this.parseTradingOrder(message)]);
    // One frame can tell of both an order and a match; the trade_id shows that there is a match to
    // keep as well.
    if (message.trade_id) this.keepRecords(client, 'myTrades', [this.parseTradingTrade(message)]);
    // Whether the figures of a frame count what is locked is not documented.
    if (message.bals) void this.reloadBalance(client, 'balance', () => this.fetchBalance());
  }

  /** The match that the frame of an order tells of. */
  parseTradingTrade(raw: Dict, market?: Market): Trade {
    const fee = this.safeString(raw, 'fee');
    // The figures of the match are used here, while parseTradingOrder takes those of the order
    // from the same frame. A fee of "0" is a non-empty string and is kept; a missing fee gives no
    // fee object at all.
    const trade = {
      id: this.safeString(raw, 'trade_id'),
      order: this.safeString(raw, 'order_id'),
      timestamp: this.timeOf(raw),
      symbol: this.symbolOf(raw, market),
      side: this.safeStringLower(raw, 'side'),
      takerOrMaker: this.safeStringLower(raw, 'matched_as'),
      price: this.safeString2(raw, 'matched_price_avg', 'matched_price'),
      amount: this.safeString(raw, 'matched_amount'),
      fee: fee && { cost: fee, currency: this.safeCurrencyCode(this.safeString(raw, 'fee_currency')) },
      info: raw,
    };
    return this.safeTrade(trade, market);
  }

  parseTradingOrder(raw: Dict, market?: Market) {
    const order = {
      id: this.safeString(raw, 'order_id'),
      clientOrderId: this.safeString(raw, 'client_id'),
      timestamp: this.timeOf(raw),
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
    return this.translate(tradingStatuses, status);
  }

  private parseOwnTrade(raw: Dict, order: Dict): Trade {
    const trade = this.parseTrade(raw);
    // A trade that does not name its market takes the symbol of the order it belongs to.
    return { ...trade, symbol: trade.symbol ?? order.symbol };
  }

  private symbolOf(message: Dict, market?: Market) {
    // The underscore is the separator by which an id such as BTC_EUR can be split when its market
    // is not known.
    return this.safeSymbol(this.safeString(message, 'instrument_code'), market, '_');
  }
}
