/*
 * Turns watch calls into feed subscriptions and the frames that arrive into kept tickers, books,
 * trades, balances, orders and positions. A watch method gives a shared helper a stream name and a
 * subscribing callback; handleMessage then picks a handler by the frame's event or feed, and that
 * handler stores its result under the same stream name. Private feeds first pass through
 * authenticate: the handler of its answer leaves the challenge and the signature in `options`,
 * where subscribePrivate reads them. Order updates may hold no more than an id, so they are
 * completed from the orders already held.
 */
import { lacks, supports } from '../base/capabilities.ts';
import { ArgumentsRequired, AuthenticationError, ExchangeError } from '../base/errors.ts';
import { Precise } from '../base/precise.ts';
import type { Dict, Int, Market, Order, Position, Str, Strings, Ticker, Trade } from '../base/records.ts';
import type { Feed, MarketFeed, Stream } from '../base/ws/feeds.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import { krakenfutures as krakenfuturesRest } from '../exchanges/krakenfutures/index.ts';

/**
 * Events concern the connection and its requests, not data. One that is not listed here is
 * ignored.
 */
const eventHandlers = {
  challenge: 'handleAuthenticate',
  alert: 'handleErrorMessage',
  error: 'handleErrorMessage',
} as const;

/**
 * A snapshot shares the handler of its updates where both are added in the same way. Books and
 * orders have a second handler, because their snapshot replaces what is held.
 */
const feedHandlers = {
  ticker: 'handleTicker',
  ticker_lite: 'handleBidAsk',
  trade: 'handleTrade',
  trade_snapshot: 'handleTrade',
  book: 'handleOrderBook',
  book_snapshot: 'handleOrderBookSnapshot',
  open_orders: 'handleOrder',
  open_orders_verbose: 'handleOrder',
  open_orders_snapshot: 'handleOrderSnapshot',
  open_orders_verbose_snapshot: 'handleOrderSnapshot',
  fills: 'handleMyTrades',
  fills_snapshot: 'handleMyTrades',
  balances: 'handleBalance',
  balances_snapshot: 'handleBalance',
  open_positions: 'handlePositions',
} as const;

/** The reason why a stop is taken off the list. */
const TRIGGERED = 'stop_order_triggered';

/**
 * The values are stream names and must match those that handleBalance builds as "balance/" with
 * the account's name.
 */
const balancesByAccount = { futures: 'balance/margin', flex_futures: 'balance/flex' };

/** Kraken Futures streams everything over one connection. A private subscription carries a signed challenge. */
export class krakenfutures extends krakenfuturesRest {
  override describe(): Dict {
    // Merged into the REST description level by level, so the socket address joins the REST
    // addresses and does not replace them.
    return this.deepExtend(super.describe(), {
      has: {
        ...supports(`
          ws watchBalance watchBidsAsks watchMyTrades watchOrderBook watchOrderBookForSymbols watchOrders
          watchPositions watchTicker watchTickers watchTrades watchTradesForSymbols`),
        ...lacks(`
          cancelAllOrdersWs cancelOrdersWs cancelOrderWs createOrderWs editOrderWs fetchBalanceWs
          fetchOpenOrdersWs fetchOrderWs fetchTradesWs watchOHLCV`),
      },
      urls: {
        api: { ws: 'wss://futures.kraken.com/ws/v1' },
        test: { ws: 'wss://demo-futures.kraken.com/ws/v1' },
      },
      streaming: { keepAlive: 30_000 },
      secretOptions: ['signedChallenge'],
      options: {
        tradesLimit: 1000,
        ordersLimit: 1000,
        OHLCVLimit: 1000,
        connectionLimit: 100,
        requestLimit: 100,
        fetchBalance: { type: undefined },
      },
    });
  }

  override async watchTickers(symbols?: Strings, params: Dict = {}) {
    return this.watchLatestForSymbols('ticker', symbols, (feeds) =>
      this.watchMultiHelper('ticker', feeds, params),
    );
  }

  override async watchBidsAsks(symbols?: Strings, params: Dict = {}) {
    // Kept apart from 'ticker', so that the frames of `ticker_lite` do not overwrite the fuller
    // tickers of the other feed. handleBidAsk stores under this same name.
    return this.watchLatestForSymbols('bidsasks', symbols, (feeds) =>
      this.watchMultiHelper('ticker_lite', feeds, params),
    );
  }

  override async watchTradesForSymbols(symbols: string[], since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords('trades', symbols, since, limit, (feeds) =>
      this.watchMultiHelper('trade', feeds, params),
    );
  }

  override watchOrderBookForSymbols(symbols: string[], limit?: Int, params: Dict = {}) {
    const subscribe = (feeds: MarketFeed[]) => this.watchMultiHelper('book', feeds, params);
    return this.watchBooks('orderbook', symbols, limit, subscribe, params);
  }

  /**
   * The parameter `account` chooses the margin accounts ("futures") or the multi-collateral one ("flex_futures"). Without
   * it the result is the cash account or, where a frame does not tell of that, all three: `cash`, `margin` and `flex`.
   */
  override async watchBalance(params: Dict = {}) {
    await this.loadMarkets();
    // `account` only chooses the stream. It is taken out of `rest`, so it is not sent to the
    // exchange.
    const [account, rest] = this.handleOptionAndParams(params, 'watchBalance', 'account');
    // No account gives "balance", "futures" gives "balance/margin", and a name that the table
    // lacks gives undefined, which is refused below.
    const stream = account === undefined ? 'balance' : this.safeString(balancesByAccount, account);
    if (stream === undefined) {
      throw new ArgumentsRequired(
        `${this.id} watchBalance account must be either 'futures' or 'flex_futures'`,
      );
    }
    return this.watchKeptBalance(stream as Stream<'balance'>, (feeds) =>
      this.subscribePrivate('balances', feeds, rest),
    );
  }

  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords<Order>('orders', symbol, since, limit, (feeds) =>
      this.subscribePrivate('open_orders', feeds, params),
    );
  }

  override async watchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords<Trade>('myTrades', symbol, since, limit, (feeds) =>
      this.subscribePrivate('fills', feeds, params),
    );
  }

  override async watchPositions(symbols?: Strings, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchKeptPositions('positions', symbols, since, limit, (feeds) =>
      this.subscribePrivate('open_positions', feeds, params),
    );
  }

  watchMultiHelper(feed: string, feeds: MarketFeed[], params: Dict = {}) {
    const symbols = feeds.map(({ symbol }) => symbol);
    // The result is not used: the call is there for the symbols that it refuses.
    this.marketSymbols(symbols, undefined, false, true);
    // The exchange wants its own market ids here, not unified symbols. The caller's parameters
    // come last and can replace any field above them.
    return this.subscribeTopics(this.urls.api.ws, topicsOf(feeds), (added) => ({
      event: 'subscribe',
      feed,
      product_ids: added.map(({ market }) => market.id),
      ...params,
    }));
  }

  /** A private feed tells of all markets. Each new symbol subscribes it again, which brings its snapshot. */
  async subscribePrivate(feed: string, feeds: Feed[], params: Dict = {}) {
    // Has to finish first: the challenge and its signature are in `options` only once
    // handleAuthenticate has run. Without the wait the request could go out with both undefined.
    await this.authenticate();
    // The credentials are read when the request is built, so it carries the challenge that is
    // current at that moment.
    return this.subscribeTopics(this.urls.api.ws, topicsOf(feeds), () => ({
      event: 'subscribe',
      feed,
      api_key: this.apiKey,
      original_challenge: this.options.challenge,
      signed_challenge: this.options.signedChallenge,
      ...params,
    }));
  }

  authenticate(params: Dict = {}) {
    // Missing credentials fail here, before a challenge is asked for.
    this.checkRequiredCredentials();
    const build = () => ({ event: 'challenge', api_key: this.apiKey, ...params });
    // The key 'challenge' ties three places together: this login, the answer in handleAuthenticate
    // and the check for an open login in handleErrorMessage.
    return this.loginOnce(this.urls.api.ws, build, 'challenge');
  }

  override handleMessage(client: StreamClient, message: Dict) {
    if (!this.isDictionary(message)) return;
    // The event goes before the feed, since a frame can carry both. One with the event
    // "subscribed" and the feed "ticker" finds no handler and is dropped; read by its feed, it
    // would be parsed as a ticker without prices.
    const handler =
      message.event === undefined
        ? feedHandlers[message.feed as keyof typeof feedHandlers]
        : eventHandlers[message.event as keyof typeof eventHandlers];
    if (handler) this[handler](client, message);
  }

  handleAuthenticate(client: StreamClient, message: Dict) {
    const challenge = this.safeText(message, 'message');
    // Without a text there is nothing to sign, so the frame is reported as a failed login.
    if (challenge === undefined) throw new AuthenticationError(`${this.id} ${this.json(message)}`);
    // The secret is kept as base64, and the key is the bytes that it stands for.
    const key = this.signWithKey(() => this.base64ToBinary(this.secret!));
    // The signature takes two steps: SHA-256 over the challenge, then HMAC-SHA-512 over that
    // digest, written as base64. The digest must stay in raw bytes, as its hex text would give
    // another signature.
    const digest = this.hash(challenge, this.sha256, 'binary');
    // Both values are stored before the login is answered, because the answer lets a waiting
    // subscribePrivate go on, and it reads them at once.
    this.options.challenge = challenge;
    this.options.signedChallenge = this.hmac(digest, key, this.sha512, 'base64');
    this.answerRequest(client, 'challenge');
  }

  /** An alert does not tell what it answers: the challenge, if that is open, or any subscription. */
  handleErrorMessage(client: StreamClient, message: Dict) {
    // Where the frame has no message of its own, its whole JSON becomes the text, so the error
    // still tells what came.
    const text = `${this.id} ${this.safeString(message, 'message') ?? this.json(message)}`;
    // The feed is already running, so this is no failure. It can follow from subscribePrivate,
    // which asks for the same feed again for a new symbol.
    if (text.includes('Already subscribed')) return;
    // Compared with false on purpose: where there was no login at all the value is undefined, and
    // that must not count as an open one.
    if (client.logins.get('challenge')?.isSettled === false) {
      this.failRequest(client, 'challenge', new AuthenticationError(text));
    }
    throw new ExchangeError(text);
  }

  handleTicker(client: StreamClient, message: Dict) {
    this.keepLatest(client, 'ticker', [this.parseWsTicker(message)]);
  }

  handleBidAsk(client: StreamClient, message: Dict) {
    this.keepLatest(client, 'bidsasks', [this.parseWsTicker(message)]);
  }

  parseWsTicker(raw: Dict, market?: Market): Ticker {
    const own = this.marketOf(this.safeString(raw, 'product_id'), market);
    // A given open leaves `percentage` undefined below, for safeTicker to work out; `change` is
    // used only where there is no open.
    const open = this.safeString(raw, 'open');
    const ticker = {
      symbol: own.symbol,
      timestamp: this.safeInteger(raw, 'time') ?? this.timeOf(raw, 'lastTime'),
      high: this.safeString(raw, 'high'),
      low: this.safeString(raw, 'low'),
      open,
      last: this.safeString(raw, 'last'),
      bid: this.safeString(raw, 'bid'),
      bidVolume: this.safeString(raw, 'bid_size'),
      ask: this.safeString(raw, 'ask'),
      askVolume: this.safeString(raw, 'ask_size'),
      percentage: open === undefined ? this.safeString(raw, 'change') : undefined,
      // That of an inverse market is counted in dollars.
      baseVolume: own.inverse ? undefined : this.safeString(raw, 'volume'),
      quoteVolume: this.safeString(raw, 'volumeQuote'),
      markPrice: this.safeString(raw, 'markPrice'),
      indexPrice: this.safeString(raw, 'index'),
      info: raw,
    };
    return this.safeTicker(ticker, own);
  }

  /** A snapshot lists the newest trade first. */
  handleTrade(client: StreamClient, message: Dict) {
    const market = this.marketOf(this.safeString(message, 'product_id'));
    // A "trade" frame is itself the one trade. A snapshot's list is turned round, so the oldest is
    // kept first, in line with the trades that follow. `toReversed` makes a new list and leaves
    // the message as it came.
    const entries = message.feed === 'trade' ? [message] : this.safeRecords(message, 'trades').toReversed();
    const trades = entries.map((raw) => this.parseWsTrade(raw, market));
    this.keepRecords(client, 'trades', trades);
  }

  override parseWsTrade(raw: Dict, market?: Market): Trade {
    // A market named by the trade itself counts; the one passed in is the fallback for entries
    // without a `product_id`.
    const own = this.marketOf(this.safeString(raw, 'product_id'), market);
    // Price and amount can each come under two names, and the first that is present is taken.
    const trade = {
      id: this.safeString(raw, 'uid'),
      timestamp: this.safeInteger(raw, 'time'),
      symbol: own.symbol,
      type: this.safeString(raw, 'type'),
      side: this.safeString(raw, 'side'),
      takerOrMaker: 'taker',
      price: this.safeString2(raw, 'price', 'limit_price'),
      amount: this.safeString2(raw, 'filled', 'qty'),
      info: raw,
    };
    return this.safeTrade(trade, own);
  }

  handleOrderBookSnapshot(client: StreamClient, message: Dict) {
    const { product_id, bids, asks } = message;
    // The snapshot takes the place of the whole book, so no level from before it can remain.
    this.replaceBook(client, 'orderbook', this.safeSymbol(product_id), {
      ...this.bookTerms(message),
      bids,
      asks,
    });
  }

  /** The frame itself is the one level that changes. */
  handleOrderBook(client: StreamClient, message: Dict) {
    // A frame with side "sell", price 100 and qty 5 becomes a list of one ask; any other side goes
    // to the bids. The frame can stand for the level as it is, because bookTerms names the fields
    // to read.
    const update = { ...this.bookTerms(message), [message.side === 'sell' ? 'asks' : 'bids']: [message] };
    this.updateBook(client, 'orderbook', this.safeSymbol(message.product_id), update);
  }

  private bookTerms(message: Dict) {
    // Levels are objects here, not pairs, so the book has to be told which fields hold the price
    // and the amount.
    return { keys: ['price', 'qty'] as const, timestamp: this.safeInteger(message, 'timestamp') };
  }

  /** Nothing is ever unsubscribed, so only a new connection is sure to bring a snapshot. */
  override onBookDropped(client: StreamClient, _topic: Dict, error: Error) {
    client.onError(error);
  }

  /** A frame tells of any of the three kinds of account. */
  handleBalance(client: StreamClient, message: Dict) {
    const { holding, futures, flex_futures } = message;
    const keep = (account: string, entries: [Str, Dict][]) => {
      // Spread after the entries, so `info` and the time always come from the frame.
      const update = { info: message, timestamp: this.safeInteger(message, 'timestamp') };
      // Only a snapshot lists a whole account. Other frames are marked as partial, so that what
      // they leave out is not taken for gone.
      const isComplete = message.feed === 'balances_snapshot';
      this.keepBalance(
        client,
        `balance/${account}`,
        { ...Object.fromEntries(entries), ...update },
        { isComplete },
      );
    };
    // The three accounts are tested one by one, as a single frame may tell of several.
    if (holding) keep('cash', this.cashEntries(holding));
    if (futures) keep('margin', this.marginEntries(futures));
    if (flex_futures) keep('flex', this.flexEntries(flex_futures));
    // Comes after the accounts are kept, so that whoever waits sees the new state. A frame with
    // `futures` alone gives the whole balance, one with `holding` just the cash account.
    client.resolve(holding ? this.safeDict(this.balance, 'cash') : this.balance, 'balance');
  }

  private cashEntries(holding: Dict): [Str, Dict][] {
    // The cash account maps each currency straight to an amount, so only the total is known.
    return Object.keys(holding).map((id) => [
      this.safeCurrencyCode(id),
      { total: this.safeString(holding, id) },
    ]);
  }

  private marginEntries(futures: Dict): [Str, Dict][] {
    // Margin accounts belong to markets, so the outer key is a market's symbol. Within it there is
    // one currency, the account's `unit`, and the initial margin counts as used.
    return this.entriesOf(futures).map(([id, raw]) => {
      const account = {};
      this.addBalanceEntry(account, this.safeCurrencyCode(this.safeString(raw, 'unit')), {
        free: this.safeString(raw, 'available'),
        used: this.safeString(raw, 'initial_margin'),
        total: this.safeString(raw, 'balance'),
      });
      return [this.safeSymbol(id), account];
    });
  }

  private flexEntries({ currencies }: Dict): [Str, Dict][] {
    // The multi-collateral account is listed by currency, and its `quantity` is the total. What is
    // used is not set here.
    return this.entriesOf(currencies).map(([id, raw]) => [
      this.safeCurrencyCode(id),
      { free: this.safeString(raw, 'available'), total: this.safeString(raw, 'quantity') },
    ]);
  }

  handleOrderSnapshot(client: StreamClient, message: Dict) {
    // Parsed before the held orders are cleared, so an entry that cannot be read does not cost the
    // old list.
    const orders = this.safeRecords(message, 'orders').map((raw) => this.parseWsOrder(raw));
    // The snapshot replaces the list; otherwise an order that ended while the connection was down
    // would stay open here. On the first snapshot there may be no list yet.
    this.orders?.clear();
    this.keepRecords(client, 'orders', orders);
  }

  handleOrder(client: StreamClient, message: Dict) {
    // A frame with an `order` can be read by itself. Without one it can only tell of an end, and
    // the rest comes from the held order.
    const order = this.isDictionary(message.order) ? this.parseWsOrder(message) : this.endedOrder(message);
    // Nothing is kept for an id that is not held, or for a frame that does not mark an end.
    if (!order) return;
    const isTriggered = message.is_cancel === true && message.reason === TRIGGERED;
    // A stop that has fired gets the status "closed", as a filled order does, but firing is not a
    // fill. It therefore passes through withoutFill before it is kept.
    this.keepRecords(client, 'orders', [isTriggered ? this.withoutFill(order) : order]);
  }

  /** The end of an order may be told by its id alone. */
  private endedOrder(message: Dict): Order | undefined {
    const held = this.heldOrder(this.safeString(message, 'order_id'));
    if (message.is_cancel !== true || !held) return undefined;
    const isFilled = message.reason === 'full_fill';
    // A full fill of a held order of 10 gives filled 10 and remaining 0. The old cost belonged to
    // the earlier fill, so it is cleared. For any other end this is false, which spreads to
    // nothing, and the held amounts stay.
    const amounts = isFilled && { filled: held.amount, remaining: 0, cost: undefined };
    const market = this.markets?.[held.symbol!] ?? this.safeMarket(held.symbol);
    // The held order comes first, so the new status and amounts win over its old ones.
    return this.safeOrder({ ...held, status: statusOf(message), ...amounts }, market);
  }

  /** Reads an order, or a frame that holds one. "qty" is what remains. */
  override parseWsOrder(entry: Dict, market?: Market): Order {
    // A snapshot lists bare orders, while an update wraps its order in a frame. Where there is no
    // `order` field, the entry itself is the order.
    const raw = this.safeDict(entry, 'order', entry);
    const own = this.marketOf(this.safeString(raw, 'instrument'), market);
    // Read as text, because the number 0 is falsy and a buy would lose its side in the test below.
    // "0" becomes "buy", any other value "sell", and a missing one stays undefined.
    const direction = this.safeString(raw, 'direction');
    // The status is read from `entry`, not `raw`, since `is_cancel` and `reason` stand on the
    // frame beside the order. A stop price of 0 means that there is no trigger. No amount is set:
    // filled 3 and remaining 7 stand for an order of 10.
    const order = {
      id: this.safeString(raw, 'order_id'),
      clientOrderId: this.safeString(raw, 'cli_ord_id'),
      timestamp: this.safeInteger(raw, 'time'),
      status: statusOf(entry),
      symbol: own.symbol,
      type: this.safeString(raw, 'type'),
      side: direction && (direction === '0' ? 'buy' : 'sell'),
      price: this.safeString(raw, 'limit_price'),
      triggerPrice: this.omitZero(this.safeString(raw, 'stop_price')),
      reduceOnly: this.safeBool(raw, 'reduce_only'),
      filled: this.safeString(raw, 'filled'),
      remaining: this.safeString(raw, 'qty'),
      fee: { cost: undefined, currency: undefined },
      info: entry,
    };
    return this.safeOrder(order, own);
  }

  handleMyTrades(client: StreamClient, message: Dict) {
    // Snapshots and updates both list their trades under `fills`, so one way of reading serves the
    // two.
    const trades = this.safeRecords(message, 'fills').map((raw) => this.parseWsMyTrade(raw));
    this.keepRecords(client, 'myTrades', trades);
  }

  parseWsMyTrade(raw: Dict, market?: Market): Trade {
    const own = this.marketOf(this.safeString(raw, 'instrument'), market);
    // The side comes from a flag: `buy` set to true is a buy, and false or a missing flag is a
    // sell.
    const trade = {
      id: this.safeString(raw, 'fill_id'),
      order: this.safeString(raw, 'order_id'),
      timestamp: this.safeInteger(raw, 'time'),
      symbol: own.symbol,
      type: this.safeString(raw, 'type'),
      side: this.safeBool(raw, 'buy') ? 'buy' : 'sell',
      takerOrMaker: this.parseRole(this.safeString(raw, 'fill_type')),
      price: this.safeString(raw, 'price'),
      amount: this.safeString(raw, 'qty'),
      fee: {
        cost: this.safeString(raw, 'fee_paid'),
        currency: this.safeCurrencyCode(this.safeString(raw, 'fee_currency')),
      },
      info: raw,
    };
    return this.safeTrade(trade, own);
  }

  /** Each frame lists all that are open. */
  handlePositions(client: StreamClient, message: Dict) {
    const timestamp = this.safeInteger(message, 'timestamp');
    // The frame has one time for all its positions, and it is spread over each of them after
    // parsing.
    const time = { timestamp, datetime: this.iso8601(timestamp) };
    const positions = this.safeRecords(message, 'positions').map((raw) => ({
      ...this.parseWsPosition(raw),
      ...time,
    }));
    // An empty list is complete and says that no position is open. A frame without a list says
    // nothing, so it must not clear what is held.
    this.keepPositions(client, 'positions', positions, { isComplete: Array.isArray(message.positions) });
  }

  parseWsPosition(raw: Dict, market?: Market): Position {
    const size = this.safeString(raw, 'balance');
    // The sign of the balance gives the side: "-3" is a short of 3 contracts, "3" a long, and 0
    // has no side. The return on equity is a fraction, so "0.05" becomes 5 percent.
    return this.safePosition({
      symbol: this.marketOf(this.safeString(raw, 'instrument'), market).symbol,
      side: Number(size) > 0 ? 'long' : Number(size) < 0 ? 'short' : undefined,
      contracts: this.parseNumber(Precise.stringAbs(size)),
      entryPrice: this.safeNumber(raw, 'entry_price'),
      markPrice: this.safeNumber(raw, 'mark_price'),
      liquidationPrice: this.safeNumber(raw, 'liquidation_threshold'),
      unrealizedPnl: this.safeNumber(raw, 'pnl'),
      percentage: this.parseNumber(Precise.stringMul(this.safeString(raw, 'return_on_equity'), '100')),
      maintenanceMargin: this.safeNumber(raw, 'maintenance_margin'),
      initialMargin: this.safeNumber(raw, 'initial_margin'),
      hedged: false,
      info: raw,
    });
  }
}

/**
 * The subscription takes the feed's own hash as its name. The other fields are kept, because
 * watchMultiHelper still reads the market of each topic.
 */
const topicsOf = <Own extends Feed>(feeds: Own[]) => feeds.map((feed) => ({ ...feed, name: feed.hash }));

/** "is_cancel" marks every end of an order, also that of a stop which has fired. */
function statusOf({ is_cancel, reason }: Dict): string {
  // Only a plain true marks an end, so the orders of a snapshot, which lack the flag, count as
  // open.
  if (is_cancel !== true) return 'open';
  // With `is_cancel` set, the reason "full_fill" gives "closed", as does a stop that fired; any
  // other reason, or none, gives "canceled".
  return reason === 'full_fill' || reason === TRIGGERED ? 'closed' : 'canceled';
}
