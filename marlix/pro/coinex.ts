/*
 * Streams tickers, best prices, trades, books, orders and balances, for spot markets and swaps
 * alike. A watch method first settles the market type, which picks the connection; private data
 * also waits for the login on that connection. Requests carry an id, and a frame without a known
 * `method` is taken as the answer to the request with its id. Update frames are dispatched by
 * `method`, and their handlers store records under the cache name that the watch method waits on.
 */
import { lacks, supports } from '../base/capabilities.ts';
import { ArgumentsRequired, NotSupported } from '../base/errors.ts';
import { errorTable } from '../base/errorTable.ts';
import { Precise } from '../base/precise.ts';
import type { Dict, Int, Market, Order, Str, Strings, Ticker, Trade } from '../base/records.ts';
import type { Feed, MarketFeed } from '../base/ws/feeds.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import { coinex as coinexRest } from '../exchanges/coinex/index.ts';

/**
 * Each class lists its codes separated by spaces. `handleErrorMessage` looks a frame's code up
 * here by way of `exceptions.exact`.
 */
const errorCodes = errorTable({
  BadRequest: '20001 30001',
  NotSupported: '20002 30002',
  AuthenticationError: '21001 21002 31001 31002',
  RequestTimeout: '23001 33001',
  RateLimitExceeded: '23002 33002',
  ExchangeNotAvailable: '24002 34002',
});

/**
 * Timeframes are given in seconds, so "4h" is 4 × 3600 = 14400. The aggregations are strings and
 * are compared as such: "0.1" is offered, "0.10" is not.
 */
const options = {
  ws: { gunzip: true },
  timeframes: {
    '1m': 60,
    '3m': 180,
    '5m': 300,
    '15m': 900,
    '30m': 1800,
    '1h': 3600,
    '2h': 7200,
    '4h': 14400,
    '6h': 21600,
    '12h': 43200,
    '1d': 86400,
    '3d': 259200,
    '1w': 604800,
  },
  account: 'spot',
  watchOrderBook: {
    limits: [5, 10, 20, 50],
    defaultLimit: 50,
    aggregations: `
      1000 100 10 1 0 0.1 0.01 0.001 0.0001 0.00001 0.000001 0.0000001 0.00000001 0.000000001 0.0000000001
      0.00000000001`
      .trim()
      .split(/\s+/),
    defaultAggregation: '0',
  },
};

/**
 * Plain and trigger orders share a handler, which tells them apart by the member that holds the
 * order. A method missing here makes `handleMessage` treat the frame as an answer to a request.
 */
const handlers = {
  'state.update': 'handleTicker',
  'balance.update': 'handleBalance',
  'deals.update': 'handleTrades',
  'user_deals.update': 'handleMyTrades',
  'depth.update': 'handleOrderBook',
  'order.update': 'handleOrders',
  'stop.update': 'handleOrders',
  'bbo.update': 'handleBidAsk',
} as const;

/** By the status of an order, or by the event that tells of it. */
const orderStatuses = {
  put: 'open',
  update: 'open',
  modify: 'open',
  active_success: 'open',
  active_fail: 'canceled',
  cancel: 'canceled',
};

/** CoinEx has one connection for spot markets and one for swaps, each with its own login. */
export class coinex extends coinexRest {
  override describe(): Dict {
    // The keys under `ws` are the market types that pick a connection. `marketOn` searches the
    // address for "spot", so that word must stay in the first address and out of the second.
    return this.deepExtend(super.describe(), {
      has: {
        ...supports(`
          ws watchBalance watchBidsAsks watchMyTrades watchOrderBook watchOrderBookForSymbols watchOrders
          watchTicker watchTickers watchTrades watchTradesForSymbols`),
        ...lacks('fetchOHLCVWs watchOHLCV'),
      },
      urls: {
        api: {
          ws: { spot: 'wss://socket.coinex.com/v2/spot/', swap: 'wss://socket.coinex.com/v2/futures/' },
        },
      },
      options,
      exceptions: { exact: errorCodes },
    });
  }

  override async watchTickers(symbols?: Strings, params: Dict = {}) {
    // Goes through `watchListed`, not `watchMethod`, because a later request must repeat the
    // markets watched before.
    const subscribe = (feeds: Feed[]) => this.watchListed('watchTickers', 'state.subscribe', feeds, params);
    return this.watchLatestForSymbols('ticker', symbols, subscribe, { orAll: true });
  }

  override async watchBidsAsks(symbols?: Strings, params: Dict = {}) {
    const subscribe = (feeds: Feed[]) => this.watchListed('watchBidsAsks', 'bbo.subscribe', feeds, params);
    // Has a cache of its own, so that best prices do not replace the fuller tickers of
    // `watchTickers`.
    return this.watchLatestForSymbols('bidsasks', symbols, subscribe, { orAll: true });
  }

  override async watchTradesForSymbols(symbols?: Strings, since?: Int, limit?: Int, params: Dict = {}) {
    const subscribe = (feeds: Feed[]) => {
      const [type, rest] = this.typeAndParams('watchTradesForSymbols', feeds, params);
      // Without symbols the feeds have no market, and `idsOf` yields an empty list.
      return this.watchMethod(type, 'deals.subscribe', feeds, () => ({ market_list: idsOf(feeds) }), rest);
    };
    return this.watchRecords<Trade>('trades', symbols, since, limit, subscribe, { orAll: true });
  }

  /** The parameter `aggregation` is the price step in which levels are merged. */
  override async watchOrderBookForSymbols(symbols: string[], limit?: Int, params: Dict = {}) {
    const { limits, defaultLimit, aggregations, defaultAggregation } = this.options.watchOrderBook;
    // `??` replaces only a missing limit, here by 50. A limit of 0 is kept and then refused, as it
    // is not among 5, 10, 20 and 50.
    const depth = limit ?? defaultLimit;
    const [aggregation, others] = this.handleParamString(params, 'aggregation', defaultAggregation);
    // Checked before anything is sent, so the caller gets a clear error at once.
    this.checkBookTerm('limit', depth, limits);
    this.checkBookTerm('aggregation', aggregation, aggregations);
    if (!symbols?.length) {
      throw new ArgumentsRequired(`${this.id} watchOrderBookForSymbols() requires a symbol argument`);
    }
    const subscribe = (feeds: MarketFeed[]) => {
      const [type, rest] = this.typeAndParams('watchOrderBookForSymbols', feeds, others);
      // One entry for each market, for example ["BTCUSDT", 50, "0", true]. Depth and aggregation
      // are the same for all markets of a call.
      const request = () => ({ market_list: idsOf(feeds).map((id) => [id, depth, aggregation, true]) });
      return this.watchMethod(type, 'depth.subscribe', feeds, request, rest);
    };
    return this.watchBooks('orderbook', symbols, limit, subscribe, params);
  }

  /**
   * `includes` compares without conversion: the number 20 passes, while 25 or the string "20"
   * throws an error that lists the choices.
   */
  private checkBookTerm(name: string, value: unknown, offered: unknown[]) {
    if (offered.includes(value)) return;
    throw new NotSupported(
      `${this.id} watchOrderBookForSymbols() ${name} must be one of ${offered.join(', ')}`,
    );
  }

  /** The parameter `type` chooses the account: "spot" or "swap". */
  override async watchBalance(params: Dict = {}) {
    // The request reads `this.currencies`, which has to be loaded by then.
    await this.loadMarkets();
    const [type, rest] = this.handleMarketTypeAndParams('watchBalance', undefined, params, 'spot');
    const request = () => ({
      ccy_list: Object.values(this.currencies).flatMap(({ id, active }) => (active ? [id] : [])),
    });
    // The login must be done before the subscription is sent, and on the same connection, hence
    // the same `type`.
    await this.authenticate(type);
    // The type is part of the name, so spot and swap balances stay apart. `handleBalance` builds
    // the same name.
    return this.watchKeptBalance(`balance/${type}`, (feeds) =>
      this.watchMethod(type, 'balance.subscribe', feeds, request, rest),
    );
  }

  override async watchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords<Trade>('myTrades', symbol, since, limit, (feeds) =>
      this.watchPrivate('watchMyTrades', 'user_deals.subscribe', feeds, params),
    );
  }

  /** With the parameter `trigger` it subscribes the trigger orders; both kinds are kept in one list. */
  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // `query` is what remains for the request once the trigger choice has been read.
    const [isTrigger, query] = this.handleTriggerAndParams(params);
    const method = isTrigger ? 'stop.subscribe' : 'order.subscribe';
    return this.watchRecords<Order>('orders', symbol, since, limit, (feeds) =>
      this.watchPrivate('watchOrders', method, feeds, query),
    );
  }

  authenticate(type: string) {
    this.checkRequiredCredentials();
    // The login belongs to one address, so an account used for both spot and swap logs in once on
    // each.
    return this.loginOnce(this.urls.api.ws[type], (id) => {
      // The same milliseconds are signed and sent. The signature is an HMAC with SHA-256 over
      // their decimal text, so a second clock reading would not match it.
      const timestamp = this.milliseconds();
      const signed_str = this.hmac(String(timestamp), this.secret!, this.sha256);
      return { id, method: 'server.sign', params: { access_id: this.apiKey, signed_str, timestamp } };
    });
  }

  private async watchPrivate(methodName: string, method: string, feeds: Feed[], params: Dict) {
    // "spot" is the usual type here, which matters when no symbol is given and so no market can
    // decide.
    const [type, rest] = this.typeAndParams(methodName, feeds, params, 'spot');
    await this.authenticate(type);
    return this.watchMethod(type, method, feeds, () => ({ market_list: idsOf(feeds) }), rest);
  }

  /** Each message lists all markets that the connection watches with this method; an empty list means all. */
  private watchListed(methodName: string, method: string, feeds: Feed[], params: Dict) {
    const [type, rest] = this.typeAndParams(methodName, feeds, params);
    const url = this.urls.api.ws[type];
    // A topic without a market is named by the method alone. Once it exists, "state.subscribe"
    // already covers each market, so further feeds join it under that name instead of opening
    // "state.subscribe BTCUSDT".
    const hasAll = method in this.client(url).subscriptions;
    const topics = feeds.map((feed) => ({ ...feed, method, name: hasAll ? method : nameOf(method, feed) }));
    return this.subscribeTopics(url, topics, (_added, id, all) => {
      // `all` also holds topics of other methods on this connection, such as those of
      // "bbo.subscribe", and these must not enter the list.
      const listed = all.filter((topic) => topic.method === method);
      // If BTCUSDT is watched and ETHUSDT is added, the list names both, or the first would be
      // lost. A single topic without a market empties the list, which asks for all.
      const market_list = listed.every(({ market }) => market) ? idsOf(listed) : [];
      return this.deepExtend({ method, params: { market_list }, id }, rest);
    });
  }

  /**
   * Unlike `watchListed`, it tells only of the feeds of this call. `params` is merged in depth, so
   * a caller can add to the nested `params` of the request without replacing it.
   */
  private watchMethod(type: string, method: string, feeds: Feed[], request: () => Dict, params: Dict) {
    const topics = feeds.map((feed) => ({ ...feed, name: nameOf(method, feed) }));
    return this.subscribeTopics(this.urls.api.ws[type], topics, (_added, id) =>
      this.deepExtend({ method, params: request(), id }, params),
    );
  }

  /** A market of the other type would be taken for its namesake on this connection. */
  private typeAndParams(methodName: string, feeds: Feed[], params: Dict, usual?: string): [string, Dict] {
    // The last feed speaks for all, so the list must not be empty. Its market may be undefined,
    // and then the parameters or defaults decide.
    const [type, rest] = this.handleMarketTypeAndParams(methodName, feeds.at(-1)!.market, params, usual);
    // Called for its check alone, the result being unused: symbols of another type than the chosen
    // one are refused.
    this.marketSymbols(
      feeds.flatMap(({ symbol }) => symbol ?? []),
      type,
    );
    // `callerMethodName` is meant for our own methods and must not reach the exchange.
    return [type, this.omit(rest, 'callerMethodName')];
  }

  override handleMessage(client: StreamClient, message: Dict) {
    // A refusal ends here, so it cannot be taken for the yes to a request further down.
    if (!this.isDictionary(message) || this.handleErrorMessage(client, message)) return;
    const handler = handlers[message.method as keyof typeof handlers];
    // A frame with a known method but no dictionary in `data` is dropped, because the handlers
    // read members of it unchecked.
    if (!handler) this.handleSubscriptionStatus(client, message);
    else if (this.isDictionary(message.data)) this[handler](client, message);
  }

  /** Tells whether the frame is a refusal. One that names no request of ours fails everybody who waits. */
  handleErrorMessage(client: StreamClient, message: Dict): boolean {
    const text = this.safeString(message, 'message');
    const code = this.safeString(message, 'code', '0');
    // Both parts must agree. Code 0 with "OK", or with no message, is fine; code 0 with another
    // text is a refusal, and so is any other code, even beside "OK".
    if (code === '0' && (text ?? 'ok').toLowerCase() === 'ok') return false;
    // Texts are tried in lower case and as written, since a table may hold either form.
    const keys = { exact: code, broad: [text?.toLowerCase(), text] };
    const error = this.matchedError(`${this.id} ${this.json(text ?? message)}`, keys);
    // If the id belongs to a waiting request, only that request fails and the frame counts as
    // handled.
    if (!this.failRequest(client, message.id, error)) throw error;
    return true;
  }

  /** The yes to a login or a subscription. */
  handleSubscriptionStatus(client: StreamClient, message: Dict) {
    this.answerRequest(client, message.id);
  }

  handleTicker(client: StreamClient, { data }: Dict) {
    const tickers = this.safeRecords(data, 'state_list').map((raw) =>
      this.parseWSTicker(raw, this.marketOn(client, raw)),
    );
    this.keepLatest(client, 'ticker', tickers);
  }

  parseWSTicker(raw: Dict, market?: Market): Ticker {
    // The given market decides the type; the default type serves only callers that pass none.
    const own = this.marketOf(raw, market, this.options.defaultType);
    const ticker = {
      symbol: own.symbol,
      high: this.safeString(raw, 'high'),
      low: this.safeString(raw, 'low'),
      bidVolume: this.safeString(raw, 'volume_buy'),
      askVolume: this.safeString(raw, 'volume_sell'),
      open: this.safeString(raw, 'open'),
      close: this.safeString(raw, 'close'),
      last: this.safeString(raw, 'last'),
      baseVolume: this.safeString(raw, 'volume'),
      quoteVolume: this.safeString(raw, 'value'),
      info: raw,
    };
    return this.safeTicker(ticker, own);
  }

  handleBidAsk(client: StreamClient, { data }: Dict) {
    // `data` is itself the one record, whereas tickers come in a `state_list`.
    this.keepLatest(client, 'bidsasks', [this.parseWsBidAsk(data, this.marketOn(client, data))]);
  }

  parseWsBidAsk(raw: Dict, market?: Market): Ticker {
    const own = this.marketOf(raw, market, this.options.defaultType);
    const ticker = {
      symbol: own.symbol,
      timestamp: this.safeInteger(raw, 'updated_at'),
      ask: this.safeString(raw, 'best_ask_price'),
      askVolume: this.safeString(raw, 'best_ask_size'),
      bid: this.safeString(raw, 'best_bid_price'),
      bidVolume: this.safeString(raw, 'best_bid_size'),
      info: raw,
    };
    return this.safeTicker(ticker, own);
  }

  handleOrderBook(client: StreamClient, { data }: Dict) {
    const { depth, is_full: isFull } = data;
    if (!depth) return;
    const { symbol } = this.marketOn(client, data);
    const update = { bids: depth.bids, asks: depth.asks, timestamp: this.safeInteger(depth, 'updated_at') };
    // A full frame replaces the book, any other changes it. Changes use their time as `nonce`, the
    // only mark of order taken from the frame.
    if (isFull) this.replaceBook(client, 'orderbook', symbol, update);
    else this.updateBook(client, 'orderbook', symbol, { ...update, nonce: update.timestamp });
  }

  handleTrades(client: StreamClient, { data }: Dict) {
    // The market stands beside the list of deals, so it is read once and handed to each of them.
    const market = this.marketOn(client, data);
    const trades = this.safeRecords(data, 'deal_list').map((raw) => this.parseWsTrade(raw, market));
    this.keepRecords(client, 'trades', trades);
  }

  handleMyTrades(client: StreamClient, { data }: Dict) {
    const market = this.marketOn(client, data);
    // Trades of a market that is not loaded are skipped, as are orders in `handleOrders`.
    if (this.isListed(market)) this.keepRecords(client, 'myTrades', [this.parseWsTrade(data, market)]);
  }

  override parseWsTrade(raw: Dict, market?: Market): Trade {
    // Serves public and own trades alike. Without a market, the type is guessed from the members
    // of the record.
    const own = this.marketOf(raw, market, typeOfOwnRecord(raw));
    const trade = {
      id: this.safeString(raw, 'deal_id'),
      order: this.safeString(raw, 'order_id'),
      timestamp: this.safeInteger(raw, 'created_at'),
      symbol: own.symbol,
      side: this.safeString(raw, 'side'),
      takerOrMaker: this.safeString(raw, 'role'),
      price: this.safeString(raw, 'price'),
      amount: this.safeString(raw, 'amount'),
      fee: this.feeOf(raw, own, ['fee']),
      info: raw,
    };
    return this.safeTrade(trade, own);
  }

  handleOrders(client: StreamClient, { data }: Dict) {
    // A plain order lies under `order`, a trigger order under `stop`. If neither is there,
    // `market` stays undefined and nothing is stored.
    const raw = this.safeDict2(data, 'order', 'stop');
    const market = raw && this.marketOn(client, raw);
    if (market && this.isListed(market))
      this.keepRecords(client, 'orders', [this.parseWsOrder(raw, market, data.event)]);
  }

  /** Plain orders have no status: the event beside them tells it. */
  override parseWsOrder(raw: Dict, market?: Market, event?: Str): Order {
    const own = this.marketOf(raw, market, typeOfOwnRecord(raw));
    // A status in the record goes before the event. With the event "put" and no status the order
    // is open; "finish" says only that it ended, so the amounts must tell how.
    const status = this.safeString(raw, 'status') ?? event;
    const order = {
      id: this.safeString2(raw, 'order_id', 'stop_id'),
      clientOrderId: this.safeString(raw, 'client_id'),
      timestamp: this.safeInteger(raw, 'created_at'),
      lastTradeTimestamp: this.safeInteger(raw, 'updated_at'),
      symbol: own.symbol,
      type: this.safeString(raw, 'type'),
      side: this.safeString(raw, 'side'),
      price: this.safeString(raw, 'price'),
      triggerPrice: this.safeString(raw, 'trigger_price'),
      amount: this.safeString(raw, 'amount'),
      filled: this.safeString(raw, 'filled_amount'),
      cost: this.safeString(raw, 'filled_value'),
      remaining: this.safeString2(raw, 'unfilled_amount', 'unfill_amount'),
      status: status === 'finish' ? this.finalStatusOf(raw) : this.translate(orderStatuses, status),
      fee: this.feeOf(raw, own, ['fee', 'quote_ccy_fee']),
      info: raw,
    };
    return this.safeOrder(order, own);
  }

  /** An order at the market may leave a rest that is too small to trade. */
  private finalStatusOf(raw: Dict): string {
    // A market order with 0.999 filled and 0.001 left is closed, a limit order with the same
    // amounts is canceled. With nothing left, either is closed.
    const hasTraded = Precise.stringGt(this.safeString(raw, 'filled_amount'), '0');
    const isWhole = Precise.stringEq(this.safeString2(raw, 'unfilled_amount', 'unfill_amount'), '0');
    return isWhole || (hasTraded && raw.type === 'market') ? 'closed' : 'canceled';
  }

  /** The first of these members that is not zero. */
  private feeOf(raw: Dict, market: Market, keys: string[]) {
    // `omitZero` removes zeros, so `find` moves on to the next member: a `fee` of "0" and a
    // `quote_ccy_fee` of "0.2" give "0.2". If all are zero, the order has no fee at all.
    const cost = keys.map((key) => this.omitZero(this.safeText(raw, key))).find(Boolean);
    // Without a fee currency in the record, the quote currency of the market is assumed.
    return cost && { cost, currency: this.safeCurrencyCode(this.safeText(raw, 'fee_ccy')) ?? market.quote };
  }

  /** Only the members of the entries tell which account they are about. */
  handleBalance(client: StreamClient, { data }: Dict) {
    const entries = this.safeRecords(data, 'balance_list');
    // The first entry speaks for the whole list. An empty list gives {}, which fits neither
    // account, and the frame is ignored.
    const [first = {}] = entries;
    // The order of the tests matters: an entry with both members counts as a swap balance.
    const type = 'unrealized_pnl' in first ? 'swap' : 'updated_at' in first ? 'spot' : undefined;
    if (type === undefined) return;
    const balance: Dict = { info: entries };
    for (const raw of entries) {
      const code = this.safeCurrencyCode(this.safeString(raw, 'ccy'));
      if (code !== undefined) balance[code] = { free: raw.available, used: this.usedOf(raw) };
    }
    this.keepBalance(client, `balance/${type}`, balance);
  }

  /** A spot market and a swap may have the same id: the connection tells which is meant. */
  private marketOn(client: StreamClient, raw: Dict): Market {
    return this.marketOf(raw, undefined, client.url.includes('spot') ? 'spot' : 'swap');
  }

  private marketOf(raw: Dict, market: Market | undefined, otherwise: 'spot' | 'swap'): Market {
    // A known market keeps its own type; `otherwise` helps only when there is none.
    return this.safeMarket(this.safeString(raw, 'market'), market, undefined, market?.type ?? otherwise);
  }

  private isListed({ symbol }: Market): boolean {
    // Also false while no markets are loaded, so own trades and orders are not stored before that.
    return this.markets?.[symbol] !== undefined;
  }
}

/**
 * "depth.subscribe BTCUSDT" for one market, the bare method for all. `watchListed` looks for
 * exactly that bare name.
 */
const nameOf = (method: string, { market }: Feed) => (market ? `${method} ${market.id}` : method);

/**
 * Feeds without a market vanish from the result, since `flatMap` flattens their empty list away.
 */
const idsOf = (feeds: Partial<Feed>[]) => feeds.flatMap(({ market }) => market?.id ?? []);

/**
 * Only the presence of the member counts, not its value.
 */
const typeOfOwnRecord = (raw: Dict) => ('margin_market' in raw ? 'spot' : 'swap');
