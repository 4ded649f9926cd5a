/*
 * Streams Upbit's market data and the user's own orders, trades and balance on top of the REST
 * class. A watch method gives an inherited watcher a stream name and a subscribe callback, and the
 * callback ends in `watchChannel`, which builds and sends the subscription. Incoming frames pass
 * through `handleMessage`, which picks a handler by `type`; the handler parses the frame and keeps
 * the result. A handler must keep it under the stream name that its watch method waits on, such as
 * 'ticker' or 'myTrades'. Private calls go through `authenticate` first, which prepares the
 * handshake before the address is used.
 */
import { supports } from '../base/capabilities.ts';
import { AuthenticationError, NotSupported } from '../base/errors.ts';
import type { Dict, Int, Market, Order, Str, Strings, Trade } from '../base/records.ts';
import type { Feed, MarketFeed } from '../base/ws/feeds.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import { upbit as upbitRest } from '../exchanges/upbit/index.ts';

/**
 * The keys are both the `type` of incoming frames and the channel names that the watch methods
 * subscribe. A frame whose type has no entry here is dropped without a report. `as const` keeps
 * the values as literal method names, which `this[handler]` needs to type-check.
 */
const handlers = {
  ticker: 'handleTicker',
  orderbook: 'handleOrderBook',
  trade: 'handleTrades',
  myOrder: 'handleMyOrder',
  myAsset: 'handleBalance',
  'candle.1s': 'handleOHLCV',
} as const;

/** The states that only the stream tells. */
const streamedStatuses = { trade: 'open', prevented: 'open' };

/** Upbit has a public and a private connection. Each subscription takes the place of the last, so it lists all. */
export class upbit extends upbitRest {
  /**
   * These entries are laid over the REST description. The window of 5 messages in 3100 ms respects
   * both limits: 60000 / 3100 × 5 is about 97 messages in a minute. The `{hostname}` in the
   * address is filled in later, by `implodeHostname`.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: supports(`
        ws watchBalance watchMyTrades watchOHLCV watchOrderBook watchOrders watchTicker watchTickers
        watchTrades watchTradesForSymbols`),
      urls: { api: { ws: 'wss://{hostname}/websocket/v1' } },
      // It takes 5 messages in a second, and 100 in a minute.
      streaming: { window: { maxWeight: 5, windowSize: 3100 } },
      options: { tradesLimit: 1000 },
    });
  }

  /** Without symbols, those of all markets. */
  override async watchTickers(symbols?: Strings, _params: Dict = {}) {
    return this.watchLatestForSymbols('ticker', await this.symbolsOrAll(symbols), (feeds) =>
      this.watchPublicMultiple(feeds, 'ticker'),
    );
  }

  /** Without symbols, those of all markets. */
  override async watchTradesForSymbols(symbols: Strings, since?: Int, limit?: Int, _params: Dict = {}) {
    return this.watchRecords('trades', await this.symbolsOrAll(symbols), since, limit, (feeds) =>
      this.watchPublicMultiple(feeds, 'trade'),
    );
  }

  /**
   * Markets are loaded before `this.symbols` is read, because that list comes from them. An empty
   * list counts as no symbols: its length 0 is falsy, so the call covers all markets.
   */
  private async symbolsOrAll(symbols: Strings): Promise<Strings> {
    await this.loadMarkets();
    return symbols?.length ? symbols : this.symbols;
  }

  /** A book is at most as deep as `limit` of the option `watchOrderBook` says, by default 15. */
  override watchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    // One symbol was asked for, so `feeds[0]` is the whole list. The extra terms travel on the
    // feed, and `watchChannel` copies them into the topic.
    const subscribe = (feeds: MarketFeed[]) => {
      const terms = { snapshot: 'always', depth: this.safeInteger(this.options.watchOrderBook, 'limit', 15) };
      return this.watchPublicMultiple([{ ...feeds[0]!, ...terms }], 'orderbook');
    };
    return this.watchBooks('orderbook', symbol, limit, subscribe, params);
  }

  /** Only the timeframe "1s" is streamed. */
  override async watchOHLCV(symbol: string, timeframe = '1s', since?: Int, limit?: Int, _params: Dict = {}) {
    // Refuses before anything is subscribed. The method is async, so the caller sees a rejected
    // promise and not a synchronous throw.
    if (timeframe !== '1s')
      throw new NotSupported(`${this.id} watchOHLCV does not support${timeframe} candle.`);
    return this.watchCandles('ohlcv', symbol, timeframe, since, limit, (feeds) =>
      this.watchPublicMultiple(feeds, 'candle.1s'),
    );
  }

  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, _params: Dict = {}) {
    // Shares the channel 'myOrder' with `watchMyTrades`. The stream name 'orders' is what keeps
    // the two results apart.
    return this.watchRecords<Order>('orders', symbol, since, limit, (feeds) =>
      this.watchPrivate(feeds, 'myOrder'),
    );
  }

  override async watchMyTrades(symbol?: Str, since?: Int, limit?: Int, _params: Dict = {}) {
    // Trades have no channel of their own here: `handleMyOrder` takes them out of the order
    // frames.
    return this.watchRecords<Trade>('myTrades', symbol, since, limit, (feeds) =>
      this.watchPrivate(feeds, 'myOrder'),
    );
  }

  override async watchBalance(_params: Dict = {}) {
    await this.loadMarkets();
    return this.watchKeptBalance('balance', (feeds) => this.watchPrivate(feeds, 'myAsset'));
  }

  watchPublicMultiple(feeds: MarketFeed[], channel: string) {
    return this.watchChannel(this.implodeHostname(this.urls.api.ws), feeds, channel);
  }

  watchPrivate(feeds: Feed[], channel: string) {
    return this.watchChannel(this.authenticate(), feeds, channel);
  }

  /**
   * The name tells topics apart: the feed of "BTC/KRW" on 'ticker' becomes `ticker:BTC/KRW`, while
   * an account feed without a symbol is just `myOrder`. The type is also kept on the topic, since
   * the message is built from it.
   */
  private watchChannel(url: string, feeds: Feed[], type: string) {
    const topics = feeds.map((feed) => ({
      ...feed,
      type,
      name: feed.symbol ? `${type}:${feed.symbol}` : type,
    }));
    // The message is built from `all` and not from the added topics, or a new subscription would
    // end the earlier ones. With a ticker and trades of one market it reads: the ticket, then `{
    // type: 'ticker', codes: ['KRW-BTC'] }`, then the same with 'trade'. A topic without a market
    // gets no codes.
    return this.subscribeTopics(url, topics, (_added, _id, all) => [
      { ticket: this.uuid() },
      ...all.map((topic) => ({ type: topic.type, codes: topic.market && [topic.market.id] })),
    ]);
  }

  /** The private address. Each connection to it opens with a new token. */
  authenticate(): string {
    // Missing credentials throw here, before a handshake is registered.
    this.checkRequiredCredentials();
    const url = `${this.implodeHostname(this.urls.api.ws)}/private`;
    // The token is made inside the callback. Made outside it, one token and its nonce would be
    // used again when the connection is reopened.
    this.useHandshake(url, () => {
      const token = this.jwt({ access_key: this.apiKey, nonce: this.uuid() }, this.secret!, this.sha256);
      return { headers: { authorization: `Bearer ${token}` } };
    });
    return url;
  }

  override handleMessage(client: StreamClient, message: Dict) {
    if (!this.isDictionary(message)) return;
    // `error` is looked at before `type`, so a frame that carries an error does not reach a data
    // handler.
    const handler = message.error ? 'handleErrorMessage' : handlers[message.type as keyof typeof handlers];
    if (handler) this[handler](client, message);
  }

  /** An error has the form that it has over REST. After a refused token, only a new connection tries again. */
  handleErrorMessage(client: StreamClient, message: Dict) {
    // The error may be known by its message or by its name, so both texts are offered for exact
    // and for broad matches.
    const texts = [this.safeString(message.error, 'message'), this.safeString(message.error, 'name')];
    const error = this.matchedError(`${this.id} ${this.json(message)}`, { exact: texts, broad: texts });
    // `onError` fails the connection itself. Other errors go to `failRequest` without a request
    // id, because none is read from the frame.
    if (error instanceof AuthenticationError) client.onError(error);
    else this.failRequest(client, undefined, error);
  }

  handleTicker(client: StreamClient, message: Dict) {
    this.keepLatest(client, 'ticker', [this.parseTicker(message)]);
  }

  handleTrades(client: StreamClient, message: Dict) {
    this.keepRecords(client, 'trades', [this.parseTrade(message)]);
  }

  handleOHLCV(client: StreamClient, message: Dict) {
    // The timeframe is fixed because `watchOHLCV` lets no other through.
    this.keepCandles(client, 'ohlcv', this.marketOfFrame(message).symbol, '1s', [this.parseOHLCV(message)]);
  }

  /** Each frame is the whole book, whatever its `stream_type`. A unit holds one level of each side. */
  handleOrderBook(client: StreamClient, message: Dict) {
    const units = this.safeList(message, 'orderbook_units');
    // A frame without units leaves the held book as it is, instead of emptying it.
    if (!units) return;
    // A unit with bid_price 99, bid_size 2, ask_price 101 and ask_size 3 becomes the bid [99, 2]
    // and the ask [101, 3].
    this.replaceBook(client, 'orderbook', this.marketOfFrame(message).symbol, {
      bids: units.map((unit) => [unit.bid_price, unit.bid_size]),
      asks: units.map((unit) => [unit.ask_price, unit.ask_size]),
      timestamp: this.safeInteger(message, 'timestamp'),
    });
  }

  handleMyOrder(client: StreamClient, message: Dict) {
    // A frame with `trade_uuid` reports a trade and the order's new state at once, so it feeds
    // both streams. Without it, the frame is only a change of the order.
    if (message.trade_uuid) this.handleMyTrade(client, message);
    this.handleOrder(client, message);
  }

  handleMyTrade(client: StreamClient, message: Dict) {
    this.keepRecords(client, 'myTrades', [this.parseWsTrade(message)]);
  }

  /**
   * Of a frame that tells of a trade, `price`, `volume` and `trade_fee` are the trade's, `executed_funds` and `paid_fee`
   * the whole order's.
   */
  override parseWsTrade(raw: Dict, market?: Market): Trade {
    const own = this.marketOfFrame(raw, market);
    const isMaker = this.safeBool(raw, 'is_maker');
    // A missing `is_maker` leaves `takerOrMaker` undefined; a plain truth test would call such a
    // trade a taker's. The fee is passed in because the default of `termsOfOwnFrame` is the
    // order's `paid_fee`.
    const trade = {
      ...this.termsOfOwnFrame(raw, own, this.safeText(raw, 'trade_fee')),
      id: this.safeString(raw, 'trade_uuid'),
      order: this.safeString(raw, 'uuid'),
      timestamp: this.timeOf(raw.trade_timestamp),
      takerOrMaker: isMaker === undefined ? undefined : isMaker ? 'maker' : 'taker',
      price: this.safeString(raw, 'price'),
      amount: this.safeString(raw, 'volume'),
    };
    return this.safeTrade(trade, own);
  }

  /** An order keeps the time of its first report. */
  handleOrder(client: StreamClient, message: Dict) {
    const order = this.parseWsOrder(message);
    // The held order must be read before `keepRecords` stores the new one. If it was first
    // reported at 1000 and this frame says 2000, the time stays 1000, and `datetime` is made again
    // to agree with it. With no held order, the frame's own time is used.
    const { timestamp = order.timestamp } = this.heldOrder(order.id, order.symbol) ?? {};
    this.keepRecords(client, 'orders', [{ ...order, timestamp, datetime: this.iso8601(timestamp) }]);
  }

  override parseWsOrder(raw: Dict, market?: Market): Order {
    const own = this.marketOfFrame(raw, market);
    const terms = this.termsOfOwnFrame(raw, own);
    // The price of such a purchase is the sum to spend.
    const isByCost = raw.order_type === 'price' || (raw.order_type === 'best' && terms.side === 'buy');
    // In the state 'trade' the price belongs to the trade, so the order gets none from such a
    // frame. A 'best' order with side 'buy' gets none either, as its price is a sum of money.
    const hasOwnPrice = !isByCost && raw.state !== 'trade';
    // `amount` is left out when the frame tells of a trade, because `volume` is then the trade's
    // size. The executed and remaining volumes are still passed on.
    const order = {
      ...terms,
      id: this.safeString(raw, 'uuid'),
      clientOrderId: this.safeText(raw, 'identifier'),
      timestamp: this.timeOf(raw.order_timestamp),
      lastTradeTimestamp: this.timeOf(raw.trade_timestamp),
      status: this.parseWsOrderStatus(this.stateOf(raw, raw.order_type)),
      timeInForce: this.parseTimeInForce(this.safeText(raw, 'time_in_force')),
      price: hasOwnPrice ? this.safeString(raw, 'price') : undefined,
      average: this.safeString(raw, 'avg_price'),
      cost: this.safeString(raw, 'executed_funds'),
      amount: raw.trade_uuid ? undefined : this.safeString(raw, 'volume'),
      filled: this.safeString(raw, 'executed_volume'),
      remaining: this.safeString(raw, 'remaining_volume'),
    };
    return this.safeOrder(order, own);
  }

  parseWsOrderStatus(state: Str): Str {
    // The stream's own states are translated first, so 'trade' and 'prevented' reach the REST
    // mapping as 'open'.
    return this.parseOrderStatus(this.translate(streamedStatuses, state));
  }

  /** What an order and its trade have in common. */
  private termsOfOwnFrame(raw: Dict, { symbol, quote }: Market, fee = this.safeText(raw, 'paid_fee')) {
    // "BID" is lowered to 'bid' and becomes 'buy'; another side becomes 'sell', and a missing one
    // stays undefined. The fee is counted in the quote currency on both sides.
    const side = this.safeStringLower(raw, 'ask_bid');
    return {
      symbol,
      type: raw.order_type === 'price' ? 'market' : this.safeString(raw, 'order_type'),
      side: side && (side === 'bid' ? 'buy' : 'sell'),
      fee: fee && { cost: fee, currency: quote },
      info: raw,
    };
  }

  handleBalance(client: StreamClient, message: Dict) {
    const balance = { info: message, timestamp: this.safeInteger(message, 'timestamp') };
    // `addBalanceEntry` collects the assets into one balance, which is handed over once, after the
    // loop.
    for (const raw of this.safeRecords(message, 'assets')) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'currency')), {
        free: this.safeString(raw, 'balance'),
        used: this.safeString(raw, 'locked'),
      });
    }
    this.keepBalance(client, 'balance', balance);
  }

  private marketOfFrame(message: Dict, market?: Market): Market {
    // The '-' tells how a code such as "KRW-BTC" is divided.
    return this.safeMarket(this.safeString(message, 'code'), market, '-');
  }

  private timeOf(time: unknown): Int {
    // Times come as numbers or as text. A number is returned unchanged, and the rest is parsed as
    // an ISO 8601 date.
    return typeof time === 'number' ? time : this.parse8601(time);
  }
}
