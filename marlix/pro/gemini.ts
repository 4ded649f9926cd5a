import { lacks, supports } from '../base/capabilities.ts';
import { ExchangeError, NotSupported, type BaseError } from '../base/errors.ts';
import { Precise } from '../base/precise.ts';
import type { Dict, Int, Market, Order, Str, Strings, Trade } from '../base/records.ts';
import type { BookUpdate } from '../base/ws/bookUpdates.ts';
import type { Feed, MarketFeed, Stream, Topic } from '../base/ws/feeds.ts';
import type { OrderBook } from '../base/ws/orderBook.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import { gemini as geminiRest } from '../exchanges/gemini/index.ts';
import { orderTypes, timesInForce } from '../exchanges/gemini/tables.ts';

const MARKET_DATA_PATH = '/v2/marketdata';
const BEST_PRICES = 'top_of_book=true';

/** What a connection for several markets asks for. */
const multiMarketQueries = {
  trades: 'trades=true&bids=false&offers=false',
  orderbook: 'trades=false&bids=true&offers=true',
  bidsasks: `trades=false&bids=true&offers=true&${BEST_PRICES}`,
};

const orderEventsQuery = ['initial', 'accepted', 'rejected', 'fill', 'cancelled', 'booked']
  .map((type) => `eventTypeFilter=${type}`)
  .join('&');

const handlers = {
  l2_updates: 'handleL2Updates',
  trade: 'handleTrade',
  update: 'handleMultidata',
} as const;

const orderStatuses = {
  initial: 'open',
  accepted: 'open',
  booked: 'open',
  fill: 'closed',
  cancelled: 'canceled',
  rejected: 'rejected',
};
const sidesByMakerSide = { bid: 'sell', ask: 'buy' };

/**
 * Gemini has one connection on which single markets are subscribed. A list of markets, and the user's orders, each get
 * a connection whose address says what it brings.
 */
export class gemini extends geminiRest {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: {
        ...supports(`
          ws watchBidsAsks watchOHLCV watchOrderBook watchOrderBookForSymbols watchOrders watchTrades
          watchTradesForSymbols`),
        ...lacks('watchBalance watchMyTrades watchTicker watchTickers'),
      },
      hostname: 'api.gemini.com',
      urls: { api: { ws: 'wss://{hostname}' }, test: { ws: 'wss://api.sandbox.gemini.com' } },
    });
  }

  override async watchTrades(symbol: string, since?: Int, limit?: Int, _params: Dict = {}) {
    return this.watchRecords('trades', symbol, since, limit, (feeds) => this.watchMarketData('l2', feeds));
  }

  override watchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    return this.watchBooks('orderbook', symbol, limit, (feeds) => this.watchMarketData('l2', feeds), params);
  }

  override async watchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, _params: Dict = {}) {
    return this.watchCandles('ohlcv', symbol, timeframe, since, limit, (feeds) =>
      this.watchMarketData(`candles_${this.translate(this.timeframes, timeframe)}`, feeds),
    );
  }

  override async watchTradesForSymbols(symbols: string[], since?: Int, limit?: Int, _params: Dict = {}) {
    const subscribe = await this.helperForWatchMultipleConstruct('trades', symbols);
    return this.watchRecords('trades', symbols, since, limit, subscribe);
  }

  override async watchOrderBookForSymbols(symbols: string[], limit?: Int, _params: Dict = {}) {
    const subscribe = await this.helperForWatchMultipleConstruct('orderbook', symbols);
    return this.watchBooks('orderbook/multi', symbols, limit, subscribe);
  }

  override async watchBidsAsks(symbols?: Strings, _params: Dict = {}) {
    const subscribe = await this.helperForWatchMultipleConstruct('bidsasks', symbols);
    return this.watchLatestForSymbols('bidsasks', symbols, subscribe);
  }

  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, _params: Dict = {}) {
    const url = this.streamUrl(`/v1/order/events?${orderEventsQuery}`);
    return this.watchRecords<Order>('orders', symbol, since, limit, (feeds) => {
      this.authenticate({ url });
      return this.subscribeTopics(url, feeds.map(asTopic));
    });
  }

  /** The channel "l2" brings both the book and the trades of its market. */
  private watchMarketData(channel: string, [feed]: MarketFeed[]) {
    const symbol = feed!.market.id.toUpperCase();
    return this.subscribeTopics(
      this.streamUrl(MARKET_DATA_PATH),
      [{ ...feed!, name: `${channel}:${symbol}` }],
      () => ({
        type: 'subscribe',
        subscriptions: [{ name: channel, symbols: [symbol] }],
      }),
    );
  }

  /** Checks the symbols, and gives the function that waits on their connection. */
  async helperForWatchMultipleConstruct(kind: keyof typeof multiMarketQueries, symbols: Strings) {
    await this.loadMarkets();
    if (symbols === undefined)
      throw new NotSupported(`${this.id} watchMultiple requires at least one symbol`);
    const markets = this.marketSymbols(symbols, undefined, false, true, true).map((symbol) =>
      this.market(symbol),
    );
    if (!markets[0]!.spot && !markets[0]!.linear) {
      throw new NotSupported(`${this.id} watchMultiple supports only spot or linear-swap symbols`);
    }
    const ids = markets.map(({ id }) => id).join(',');
    const url = this.streamUrl(
      `/v1/multimarketdata?symbols=${ids}&heartbeat=true&${multiMarketQueries[kind]}`,
    );
    return (feeds: Feed[]) => this.subscribeTopics(url, feeds.map(asTopic));
  }

  /** Each connection to the parameter `url` opens with newly signed headers. */
  authenticate({ url }: Dict) {
    this.checkRequiredCredentials();
    this.useHandshake(url, () => {
      const [request] = url.slice(this.streamUrl('').length).split('?');
      const payload = this.stringToBase64(this.json({ request, nonce: this.nonceOfRequest() }));
      const headers = {
        'X-GEMINI-APIKEY': this.apiKey!,
        'X-GEMINI-PAYLOAD': payload,
        'X-GEMINI-SIGNATURE': this.hmac(payload, this.secret!, this.sha384),
      };
      return { headers };
    });
  }

  private streamUrl(path: string): string {
    return this.implodeHostname(this.urls.api.ws) + path;
  }

  override handleMessage(client: StreamClient, message: any) {
    if (Array.isArray(message)) return this.handleOrder(client, message);
    if (!this.isDictionary(message)) return;
    if (message.reason === 'error' || message.result === 'error') return this.handleError(client, message);
    const type = this.safeString(message, 'type', '');
    const handler = type.includes('candles') ? 'handleOHLCV' : handlers[type as keyof typeof handlers];
    if (handler) this[handler](client, message);
  }

  /** It fails everybody who waits. Where the address is the subscription, only a new connection tries again. */
  handleError(client: StreamClient, message: Dict) {
    const error = new ExchangeError(this.json(message));
    if (client.url.endsWith(MARKET_DATA_PATH)) throw error;
    client.onError(error);
  }

  handleL2Updates(client: StreamClient, message: Dict) {
    this.handleOrderBook(client, message);
    this.handleTrades(client, message);
  }

  /** The book is kept also while only trades are watched: the exchange would not send it again. */
  handleOrderBook(client: StreamClient, message: Dict) {
    const { changes } = message;
    if (changes) this.changeBook(client, 'orderbook', this.marketOf(message).symbol, { changes });
  }

  override handleDelta(book: OrderBook, change: any[]) {
    this.handleDeltasWithKeys(change[0] === 'buy' ? book.bids : book.asks, [change], 1, 2, 3);
  }

  /** The first frame of a market lists its whole book as changes. */
  private changeBook(client: StreamClient, stream: Stream, symbol: string, update: BookUpdate) {
    this[this.bookOf(client, stream, symbol) ? 'updateBook' : 'replaceBook'](client, stream, symbol, update);
  }

  /** On this connection the next change would pass for a whole book, also where nobody watches the book yet. */
  override dropBook(client: StreamClient, _stream: Stream, symbol: string, error?: BaseError) {
    client.onError(
      error ?? new ExchangeError(`${this.id} ${symbol} : the order book needs a new connection`),
    );
  }

  handleTrades(client: StreamClient, message: Dict) {
    const market = this.marketOf(message);
    const trades = this.safeRecords(message, 'trades').map((raw) => this.parseWsTrade(raw, market));
    this.keepRecords(client, 'trades', trades);
  }

  handleTrade(client: StreamClient, message: Dict) {
    this.keepRecords(client, 'trades', [this.parseWsTrade(message)]);
  }

  override parseWsTrade(raw: Dict, market?: Market): Trade {
    const own = this.marketOf(raw, market);
    const makerSide = this.safeStringLower(raw, 'makerSide', '');
    const trade = {
      id: this.safeString2(raw, 'event_id', 'tid'),
      timestamp: this.safeInteger(raw, 'timestamp'),
      symbol: own.symbol,
      side: this.safeStringLower(raw, 'side') ?? this.safeString(sidesByMakerSide, makerSide),
      price: this.safeString(raw, 'price'),
      amount: this.safeString2(raw, 'quantity', 'amount'),
      info: raw,
    };
    return this.safeTrade(trade, own);
  }

  /** The type of such a frame is "candles_1hr_updates". */
  handleOHLCV(client: StreamClient, message: Dict) {
    const [, interval] = message.type.split('_');
    const topic = client.subscriptions[`candles_${interval}:${this.safeStringUpper(message, 'symbol')}`];
    const candles = this.safeList(message, 'changes', []).map((row) => this.parseOHLCV(row));
    if (topic) this.keepCandles(client, 'ohlcv', topic.symbol, topic.timeframe, candles);
  }

  /** Best prices and levels of a book look alike: the connection tells which they are. */
  handleMultidata(client: StreamClient, message: Dict) {
    const events = this.safeRecords(message, 'events');
    const time = this.safeInteger(message, 'timestampms') ?? this.milliseconds();
    if (client.url.includes(BEST_PRICES)) {
      const best = events.filter((event) => isChange(event) || event.reason === 'top-of-book');
      this.handleBidsAsksForMultidata(client, best, time);
    } else {
      this.handleOrderBookForMultidata(
        client,
        events.filter(isChange),
        time,
        this.safeInteger(message, 'eventId'),
      );
    }
    this.handleTradesForMultidata(
      client,
      events.filter(({ type }) => type === 'trade'),
      time,
    );
  }

  /** An event with nothing left is about the price that was the best one until now. */
  handleBidsAsksForMultidata(client: StreamClient, events: Dict[], timestamp: number) {
    const tickers = this.eventsBySymbol(events).map(([symbol, own]) => {
      const prices: Dict = { ...this.bidsasks[symbol], symbol, timestamp, datetime: undefined, info: own };
      for (const { side, price, remaining } of own) {
        if (Number(remaining) === 0) continue;
        Object.assign(
          prices,
          side === 'bid' ? { bid: price, bidVolume: remaining } : { ask: price, askVolume: remaining },
        );
      }
      return this.safeTicker(prices);
    });
    this.keepLatest(client, 'bidsasks', tickers);
  }

  handleOrderBookForMultidata(client: StreamClient, events: Dict[], timestamp: number, eventId: Int) {
    for (const [symbol, own] of this.eventsBySymbol(events)) {
      this.changeBook(client, 'orderbook/multi', symbol, {
        bids: own.filter(({ side }) => side === 'bid'),
        asks: own.filter(({ side }) => side === 'ask'),
        keys: ['price', 'remaining'],
        timestamp,
        nonce: eventId,
      });
    }
  }

  handleTradesForMultidata(client: StreamClient, events: Dict[], timestamp: number) {
    const time = { timestamp, datetime: this.iso8601(timestamp) };
    this.keepRecords(
      client,
      'trades',
      events.map((raw) => ({ ...this.parseWsTrade(raw), ...time })),
    );
  }

  private eventsBySymbol(events: Dict[]): [symbol: string, events: Dict[]][] {
    return Object.values<Dict[]>(this.groupBy(events, 'symbol')).map((own) => [
      this.marketOf(own[0]!).symbol,
      own,
    ]);
  }

  handleOrder(client: StreamClient, events: unknown[]) {
    const orders = this.recordsOf(events).flatMap((raw): Dict[] => {
      const order = this.parseWsOrder(raw);
      if (order.id === undefined) return [];
      // Not every event repeats how long its order holds.
      const keepsTerms = !raw.behavior && this.heldOrder(order.id, order.symbol);
      return [keepsTerms ? this.omit(order, 'timeInForce', 'postOnly') : order];
    });
    this.keepRecords(client, 'orders', orders);
  }

  override parseWsOrder(raw: Dict, market?: Market): Order {
    const own = this.marketOf(raw, market);
    const type = this.safeString(raw, 'type');
    const amount = this.safeString(raw, 'original_amount');
    const filled = this.safeString(raw, 'executed_amount');
    const remaining = this.safeString(raw, 'remaining_amount') ?? Precise.stringSub(amount, filled);
    const isPartialFill = type === 'fill' && !Precise.stringEq(remaining, '0');
    const order = {
      id: this.safeString(raw, 'order_id'),
      clientOrderId: this.safeString(raw, 'client_order_id'),
      timestamp: this.safeInteger(raw, 'timestampms'),
      status: isPartialFill ? 'open' : this.parseWsOrderStatus(type),
      symbol: own.symbol,
      type: this.parseWsOrderType(this.safeString(raw, 'order_type')),
      timeInForce: this.safeString(timesInForce, this.safeString(raw, 'behavior', ''), 'GTC'),
      side: this.safeString(raw, 'side'),
      price: this.safeString(raw, 'price'),
      average: this.safeString(raw, 'avg_execution_price'),
      triggerPrice: this.safeString(raw, 'stop_price'),
      amount,
      filled,
      remaining,
      info: raw,
    };
    return this.safeOrder(order, own);
  }

  /** A cancel that was refused says nothing about its order. */
  parseWsOrderStatus(type: Str): Str {
    return type === 'cancel_rejected' ? undefined : this.translate(orderStatuses, type);
  }

  parseWsOrderType(type: Str): Str {
    return this.translate(orderTypes, type);
  }

  private marketOf(raw: Dict, market?: Market): Market {
    return this.safeMarket(this.safeStringLower(raw, 'symbol'), market);
  }
}

const asTopic = (feed: Feed): Topic => ({ ...feed, name: feed.hash });

const isChange = ({ type, side }: Dict) => type === 'change' && (side === 'bid' || side === 'ask');
