/*
 * Streams tickers, trades, books, orders and own trades from Coinbase Exchange. Watch methods call
 * `subscribe`, which signs the request where the channel needs it and picks the connection;
 * `handleMessage` then sends each message to a handler by its type. Orders are not delivered
 * whole: their state is built up from successive messages and from fills, each merged into the
 * order already held. Sequence numbers keep an old message from being applied again.
 */
import { lacks, supports } from '../base/capabilities.ts';
import { AuthenticationError, BadRequest, BadSymbol, ExchangeError } from '../base/errors.ts';
import { Precise } from '../base/precise.ts';
import type { Dict, Int, Market, Order, Str, Strings, Ticker, Trade } from '../base/records.ts';
import type { Feed } from '../base/ws/feeds.ts';
import type { OrderBook } from '../base/ws/orderBook.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import { coinbaseexchange as coinbaseexchangeRest } from '../exchanges/coinbaseexchange/index.ts';
import { signWithBase64Secret } from '../protocols/signatures/passphrase.ts';

/**
 * Keyed by message type. Four types tell of the life of an order, while a `match` is a public or
 * an own trade depending on its connection.
 */
const handlers = {
  snapshot: 'handleOrderBook',
  l2update: 'handleOrderBook',
  ticker: 'handleTicker',
  match: 'handleTrade',
  received: 'handleOrder',
  open: 'handleOrder',
  change: 'handleOrder',
  done: 'handleOrder',
} as const;

/**
 * A subscription to one of these channels needs credentials and carries a signature.
 */
const signedChannels = ['level2', 'user'];

/** By the reason why an order is done. */
const orderStatuses = { filled: 'closed', canceled: 'canceled' };

/**
 * Used to get the side of the taker, since a match gives only that of the maker.
 */
const oppositeSides = { buy: 'sell', sell: 'buy' };

/**
 * Coinbase Exchange has no login: a subscription to books or to the account is signed. Own and public trades look
 * alike, so the account has a connection of its own, whose address ends in "?".
 */
export class coinbaseexchange extends coinbaseexchangeRest {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: {
        ...supports(`
          ws watchMyTrades watchMyTradesForSymbols watchOrderBook watchOrderBookForSymbols watchOrders
          watchOrdersForSymbols watchTicker watchTickers watchTrades watchTradesForSymbols`),
        ...lacks('watchBalance watchOHLCV watchStatus'),
      },
      urls: {
        api: { ws: 'wss://ws-feed.exchange.coinbase.com' },
        test: { ws: 'wss://ws-feed-public.sandbox.exchange.coinbase.com' },
      },
      options: { tradesLimit: 1000, ordersLimit: 1000, myTradesLimit: 1000 },
    });
  }

  override async watchTickers(symbols?: Strings, params: Dict = {}) {
    // The request needs product ids, so an empty list is refused and does not mean all markets.
    if (!symbols?.length) throw new BadSymbol(`${this.id} watchTickers requires a non-empty symbols array`);
    return this.watchLatestForSymbols('ticker', symbols, (feeds) => this.subscribe('ticker', feeds, params));
  }

  override async watchTradesForSymbols(symbols: string[], since?: Int, limit?: Int, params: Dict = {}) {
    if (!symbols?.length) {
      throw new BadRequest(`${this.id} watchTradesForSymbols() requires a non-empty array of symbols`);
    }
    return this.watchRecords('trades', symbols, since, limit, (feeds) =>
      this.subscribe('matches', feeds, params),
    );
  }

  /** Needs credentials. */
  override async watchOrderBookForSymbols(symbols: string[], limit?: Int, params: Dict = {}) {
    if (!symbols?.length) {
      throw new BadRequest(`${this.id} watchOrderBookForSymbols() requires a non-empty array of symbols`);
    }
    const subscribe = (feeds: Feed[]) => this.subscribe('level2', feeds, params);
    return this.watchBooks('orderbook', symbols, limit, subscribe, params);
  }

  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // The subscription is made per market, so orders cannot be watched for the whole account at
    // once.
    if (!symbol) throw new BadSymbol(`${this.id} watchOrders() requires a symbol argument`);
    return this.watchOrdersForSymbols([symbol], since, limit, params);
  }

  override async watchOrdersForSymbols(symbols: string[], since?: Int, limit?: Int, params: Dict = {}) {
    // Orders and own trades are two streams of the same `user` channel; each call subscribes with
    // feeds of its own stream.
    return this.watchRecords<Order>('orders', symbols, since, limit, () =>
      this.subscribe('user', this.marketFeedsOf('orders', symbols), params),
    );
  }

  override async watchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    this.checkRequiredArgument('watchMyTrades', symbol || undefined, 'symbol');
    return this.watchMyTradesForSymbols([symbol!], since, limit, params);
  }

  override async watchMyTradesForSymbols(symbols: string[], since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords<Trade>('myTrades', symbols, since, limit, () =>
      this.subscribe('user', this.marketFeedsOf('myTrades', symbols), params),
    );
  }

  subscribe(channel: string, feeds: Feed[], params: Dict) {
    const isSigned = signedChannels.includes(channel);
    if (isSigned) this.checkRequiredCredentials();
    // The name joins channel and market id, so the order feed and the own-trade feed of one market
    // share a name such as "user:BTC-USD".
    const topics = feeds.map((feed) => ({ ...feed, name: `${channel}:${feed.market!.id}` }));
    // The signature is spread after the caller's parameters, so these cannot replace its fields.
    // The "?" gives the account a separate connection, and `handleTrade` depends on it to
    // recognise own trades.
    return this.subscribeTopics(this.urls.api.ws + (channel === 'user' ? '?' : ''), topics, (added) => ({
      type: 'subscribe',
      product_ids: added.map(({ market }) => market!.id),
      channels: [channel],
      ...params,
      ...(isSigned && this.authenticate()),
    }));
  }

  /** The fields that sign a subscription. */
  authenticate(): Dict {
    this.checkRequiredCredentials();
    const timestamp = this.nonce();
    // The signed text is the timestamp followed directly by the method and a fixed path, whatever
    // the channel. The timestamp sent must be the very one that was signed.
    const signature = signWithBase64Secret(this, `${timestamp}GET/users/self/verify`);
    return { timestamp, key: this.apiKey, signature, passphrase: this.password };
  }

  override handleMessage(client: StreamClient, message: Dict) {
    if (message.type === 'error') return this.handleErrorMessage(client, message);
    const handler = handlers[message.type as keyof typeof handlers];
    // Messages of unknown type, and those without a product, are ignored.
    if (handler && message.product_id) this[handler](client, message);
  }

  /** An error does not tell what it answers, so it fails everybody who waits on its connection. */
  handleErrorMessage(_client: StreamClient, { message, reason = message }: Dict) {
    // `reason` falls back to the message text, so the error says something even when no reason is
    // given.
    if (message === 'Authentication Failed')
      throw new AuthenticationError(`Authentication failed: ${reason}`);
    throw new ExchangeError(`${this.id} ${reason}`);
  }

  handleTicker(client: StreamClient, message: Dict) {
    this.keepLatest(client, 'ticker', [this.parseTicker(message)]);
  }

  /** Only a streamed ticker has a `type`. */
  override parseTicker(raw: Dict, market?: Market): Ticker {
    // Tickers fetched by request come through this method too, and go on to the inherited parser.
    if (raw.type === undefined) return super.parseTicker(raw, market);
    const ticker = {
      timestamp: this.parse8601(raw.time),
      last: this.safeString(raw, 'price'),
      open: this.safeString(raw, 'open_24h'),
      high: this.safeString(raw, 'high_24h'),
      low: this.safeString(raw, 'low_24h'),
      bid: this.safeString(raw, 'best_bid'),
      bidVolume: this.safeString(raw, 'best_bid_size'),
      ask: this.safeString(raw, 'best_ask'),
      askVolume: this.safeString(raw, 'best_ask_size'),
      baseVolume: this.safeString(raw, 'volume_24h'),
      info: raw,
    };
    return this.safeTicker(ticker, this.marketOf(raw, market));
  }

  handleOrderBook(client: StreamClient, message: Dict) {
    const { type, bids, asks, changes, time } = message;
    const { symbol } = this.marketOf(message);
    // A snapshot brings both sides whole and replaces the book, while later messages bring only
    // changes and carry the time.
    if (type === 'snapshot') this.replaceBook(client, 'orderbook', symbol, { bids, asks });
    else this.updateBook(client, 'orderbook', symbol, { changes, timestamp: this.parse8601(time) });
  }

  override handleDelta(book: OrderBook, change: any[]) {
    // A change begins with its side, so the price is at index 1 and the size at index 2: ["buy",
    // "50000", "0.5"] concerns the bid at 50000.
    this.handleDeltasWithKeys(change[0] === 'buy' ? book.bids : book.asks, [change], 1, 2, 3);
  }

  /** Only a new connection is sure to bring a snapshot. */
  override onBookDropped(client: StreamClient, _topic: Dict, error: Error) {
    client.onError(error);
  }

  handleTrade(client: StreamClient, message: Dict) {
    if (client.url.endsWith('?')) this.handleMyTrade(client, message);
    else this.keepRecords(client, 'trades', [this.parseWsTrade(message)]);
  }

  /** An own trade is a fill of its order too. */
  handleMyTrade(client: StreamClient, message: Dict) {
    // The trade is stored first in any case. The checks further down only decide whether it also
    // alters an order.
    const trade = this.parseWsTrade(message);
    this.keepRecords(client, 'myTrades', [trade]);
    // The id chosen by the role comes first, then both ids of the match, so a held order is found
    // even if the role points to the other side.
    const held = [trade.order, message.maker_order_id, message.taker_order_id]
      .map((id) => this.heldOrder(id, trade.symbol))
      .find(Boolean);
    // A fill that is older than the held order, or already among its trades, must not be added
    // again, or `filled` would count it twice.
    if (held && (isOutdated(message, held) || held.trades.some(({ id }) => id && id === trade.id))) return;
    this.keepRecords(client, 'orders', [held ? this.afterFill(held, trade) : this.orderOfFill(trade)]);
  }

  /** A match names the maker's side. It is the maker's own trade only where it tells the maker's fee. */
  override parseWsTrade(raw: Dict, market?: Market): Trade {
    const trade = this.parseTrade(raw, market);
    const own = this.marketOf(raw, market);
    // Suppose a match names the side "sell". With a maker fee rate it is the maker's own sale;
    // without one it is read as the taker's purchase, with the taker's order id.
    const role = 'maker_fee_rate' in raw ? 'maker' : 'taker';
    const rate = this.safeString(raw, `${role}_fee_rate`);
    // The fee is the cost times the rate: a cost of 200 at a rate of 0.005 gives 1, in the quote
    // currency. The `fees` of the parsed trade are cleared below, so only this fee is passed on.
    const cost = Precise.stringMul(this.safeString(trade, 'cost'), rate);
    return this.safeTrade(
      {
        ...trade,
        order: this.safeString(raw, `${role}_order_id`),
        side: role === 'maker' ? trade.side : this.translate(oppositeSides, trade.side),
        takerOrMaker: role,
        fee: { rate, cost, currency: own.quote },
        fees: undefined,
      },
      own,
    );
  }

  /** All that is known of an order that is first heard of through a fill. */
  private orderOfFill(trade: Trade): Order {
    // The total size of the order is not known from a fill, so no amount is set, and the status is
    // assumed to be open.
    const { order: id, symbol, side, timestamp, price, info } = trade;
    return this.safeOrder({ id, symbol, side, timestamp, price, status: 'open', trades: [trade], info });
  }

  /**
   * Builds the update that a new fill makes to a held order. It carries the id and the symbol, so
   * that it lands on the same order when kept.
   */
  private afterFill(held: Order, trade: Trade): Dict {
    const update = this.orderWithFill<Dict>({ id: held.id, symbol: held.symbol }, trade);
    // Cost and average are worked out from all fills held, not only from the new one.
    const { cost, average } = this.safeOrder({ trades: update.trades });
    const amount = this.safeString(trade, 'amount');
    // A fill of 0.3 on an order with 0.2 filled and 0.8 left gives 0.5 filled and 0.5 left. The
    // sums are done on strings to avoid rounding errors of floating point.
    return {
      ...update,
      lastTradeTimestamp: trade.timestamp,
      cost,
      average,
      filled: this.parseNumber(Precise.stringAdd(this.safeString(held, 'filled'), amount)),
      remaining: this.parseNumber(Precise.stringSub(this.safeString(held, 'remaining'), amount)),
    };
  }

  handleOrder(client: StreamClient, message: Dict) {
    // The held order decides the path: an unknown one is built from the message alone, a known one
    // is updated.
    const held = this.heldOrder(message.order_id, this.marketOf(message).symbol);
    if (!held) return this.keepRecords(client, 'orders', [this.parseWsOrder(message)]);
    // An `open` message is skipped for a held order, as are messages whose sequence is not newer
    // than the one last stored.
    if (message.type === 'open' || isOutdated(message, held)) return;
    if (message.type === 'change') {
      return this.keepRecords(client, 'orders', [this.afterChange(held, message)]);
    }
    // The size and the side of a match are not those of its order, and a change names the size otherwise.
    const known = { ...held.info, size: held.amount, side: held.side, price: held.price };
    const order = this.parseWsOrder({ ...known, ...message });
    // What was paid is told by the fills, not by the limit.
    this.keepRecords(client, 'orders', [
      held.trades.length > 0 ? this.omit(order, 'cost', 'average') : order,
    ]);
  }

  /** A change tells the size that was left of the order, and the one that is. */
  private afterChange(held: Order, message: Dict): Dict {
    // If 1 was left and 0.7 is now, the change is -0.3. An order with the amount 2 then becomes
    // 1.7, with 0.7 remaining. Taking the new size as the amount would lose the part already
    // filled.
    const [before, after] = [this.safeString(message, 'old_size'), this.safeString(message, 'new_size')];
    const change = Precise.stringSub(after, before);
    const moved = (key: 'amount' | 'remaining') =>
      this.parseNumber(Precise.stringAdd(this.safeString(held, key), change));
    // The merged `info` takes over the sequence of this message, against which `isOutdated`
    // measures the next one.
    return {
      id: held.id,
      symbol: held.symbol,
      price: this.safeNumber2(message, 'new_price', 'price'),
      amount: moved('amount'),
      remaining: moved('remaining'),
      info: { ...held.info, ...message },
    };
  }

  /**
   * Reads an order from a raw message, or from one that `handleOrder` has completed with held
   * fields. Without a known reason for its end the order counts as open.
   */
  override parseWsOrder(raw: Dict, market?: Market): Order {
    const own = this.marketOf(raw, market);
    // The filled part is the size less what remains: 1 with 0.25 remaining gives 0.75. If that
    // cannot be worked out, a `received` order has "0" filled, and for other types it stays
    // undefined.
    const amount = this.safeString(raw, 'size');
    const remaining = this.safeString(raw, 'remaining_size');
    return this.safeOrder(
      {
        id: this.safeString(raw, 'order_id'),
        clientOrderId: this.safeString(raw, 'client_oid'),
        timestamp: this.parse8601(raw.time),
        status: this.safeString(orderStatuses, raw.reason, 'open'),
        symbol: own.symbol,
        type: this.safeString(raw, 'order_type'),
        side: this.safeString(raw, 'side'),
        price: this.safeString2(raw, 'new_price', 'price'),
        amount,
        remaining,
        filled: Precise.stringSub(amount, remaining) ?? (raw.type === 'received' ? '0' : undefined),
        info: raw,
      },
      own,
    );
  }

  /**
   * The market is found by the product id, whose two currencies are separated by a dash.
   */
  private marketOf(raw: Dict, market?: Market): Market {
    return this.safeMarket(this.safeString(raw, 'product_id'), market, '-');
  }
}

/**
 * An equal sequence counts as outdated, so a repeated message is dropped. If either number is
 * missing the comparison with NaN is false, and the message is applied. The constant stands after
 * the class, which works because it is read only when a method runs.
 */
const isOutdated = (message: Dict, { info }: Order) => Number(message.sequence) <= Number(info.sequence);
