/*
 * Streams books, trades, orders and balances over a plain connection and a signed one. The watch
 * methods end in `watchTopic`, which names the topic and sends the subscription, while
 * `handleMessage` passes each frame by its `topic` to a handler that keeps the records under the
 * watcher's store name. The signed address depends on a shared expiry in the options. The first
 * private call sets it, later ones reuse it, and the end of a signed connection removes it so that
 * the next call signs anew.
 */
import { lacks, supports } from '../base/capabilities.ts';
import { AuthenticationError, ExchangeError } from '../base/errors.ts';
import { errorTable } from '../base/errorTable.ts';
import type { Dict, Int, Order, Str, Trade } from '../base/records.ts';
import type { Feed, MarketFeed, Topic } from '../base/ws/feeds.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import { hollaex as hollaexRest } from '../exchanges/hollaex/index.ts';
import { expiringSignature } from '../protocols/signatures/expiring.ts';

/**
 * The keys are the same words that the watch methods subscribe with. A frame with another topic is
 * passed over in silence.
 */
const handlers = {
  trade: 'handleTrades',
  orderbook: 'handleOrderBook',
  order: 'handleOrder',
  wallet: 'handleBalance',
  usertrade: 'handleMyTrades',
} as const;

/**
 * These are compared as exact texts. The class matters later: `handleErrorMessage` treats an
 * AuthenticationError on a signed connection differently from the rest.
 */
const errorTexts = errorTable({
  AuthenticationError: ['Bearer or HMAC authentication required'],
  BadRequest: ['Error: wrong input'],
});

/** HollaEx has one address. With a signature in its query, it makes a connection for the account. */
export class hollaex extends hollaexRest {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: {
        ...supports('ws watchBalance watchMyTrades watchOrderBook watchOrders watchTrades'),
        ...lacks('watchOHLCV watchTicker watchTickers watchTradesForSymbols'),
      },
      urls: {
        api: { ws: 'wss://api.hollaex.com/stream' },
        test: { ws: 'wss://api.sandbox.hollaex.com/stream' },
      },
      options: { watchBalance: {}, watchOrders: {} },
      exceptions: { ws: { exact: errorTexts } },
    });
  }

  override watchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    // `snapshot` travels with the feed into the topic and fits `handleOrderBook`, which replaces
    // the book and never updates it. The limit is not part of the message.
    const subscribe = ([feed]: MarketFeed[]) =>
      this.watchPublic('orderbook', { ...feed!, snapshot: 'always' }, params);
    return this.watchBooks('orderbook', symbol, limit, subscribe, params);
  }

  override async watchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords('trades', symbol, since, limit, ([feed]) =>
      this.watchPublic('trade', feed!, params),
    );
  }

  /**
   * The exchange's word "usertrade" and the store "myTrades" differ: the first goes into the
   * subscription, the second must match `handleMyTrades`.
   */
  override async watchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords<Trade>('myTrades', symbol, since, limit, ([feed]) =>
      this.watchPrivate('usertrade', feed!, params),
    );
  }

  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords<Order>('orders', symbol, since, limit, ([feed]) =>
      this.watchPrivate('order', feed!, params),
    );
  }

  override async watchBalance(params: Dict = {}) {
    return this.watchKeptBalance('balance', ([feed]) => this.watchPrivate('wallet', feed!, params));
  }

  watchPublic(kind: string, feed: Feed & Partial<Topic>, params: Dict = {}) {
    return this.watchTopic(this.urls.api.ws, kind, feed, params);
  }

  /** While the option `ws-expires` keeps its value, all calls come to the same address and so share a connection. */
  watchPrivate(kind: string, feed: Feed, params: Dict = {}) {
    this.checkRequiredCredentials();
    // The timeout is in milliseconds and the expiry in seconds: at second 1000 with a timeout of
    // 10000, the value is "1010". It is set only when absent, since a new value would change the
    // address.
    const expires = (this.options['ws-expires'] ??= String(this.seconds() + Math.trunc(this.timeout / 1000)));
    // The expiry is part of what is signed, so the query must carry this same value.
    const signature = expiringSignature(this.secret!, { method: 'CONNECT', address: '/stream', expires });
    const query = { 'api-key': this.apiKey, 'api-signature': signature, 'api-expires': expires };
    return this.watchTopic(this.withQuery(this.urls.api.ws, query), kind, feed, params);
  }

  private watchTopic(url: string, kind: string, feed: Feed, params: Dict) {
    // With a market whose id is "btc-usdt" the name is "orderbook:btc-usdt". Without one it is the
    // bare kind, such as "wallet".
    const name = feed.market ? `${kind}:${feed.market.id}` : kind;
    return this.subscribeTopics(url, [{ ...feed, name }], () => ({
      op: 'subscribe',
      args: [name],
      ...params,
    }));
  }

  protected override afterClientEnd(client: StreamClient, error: unknown) {
    super.afterClientEnd(client, error);
    // The end of a public connection must leave the expiry alone. Otherwise the next private call
    // would get another address, and so a second connection beside a signed one still in use.
    if (isSigned(client)) delete this.options['ws-expires'];
  }

  override ping() {
    return { op: 'ping' };
  }

  override handleMessage(client: StreamClient, message: Dict) {
    if (!this.isDictionary(message)) return;
    // Errors are looked for first, as they need no `topic`. The check of `data` below is needed
    // because the handlers read its fields directly.
    if (message.error) return this.handleErrorMessage(client, message);
    const handler = handlers[message.topic as keyof typeof handlers];
    if (handler && this.isObject(message.data)) this[handler](client, message);
  }

  /** An error names no subscription. A signature that was refused can be made anew only with a new connection. */
  handleErrorMessage(client: StreamClient, message: Dict) {
    // The raw error text is the key for the table above; a text that is not found there falls back
    // to ExchangeError.
    const keys = { exact: this.safeString(message, 'error') };
    const error = this.matchedError(
      `${this.id} ${this.json(message)}`,
      keys,
      ExchangeError,
      this.exceptions.ws,
    );
    // On a signed connection the failure goes to the client itself; once that has ended,
    // `afterClientEnd` clears the expiry. Other errors fail the waiting callers without going
    // through `onError`.
    if (error instanceof AuthenticationError && isSigned(client)) client.onError(error);
    else this.failRequest(client, undefined, error);
  }

  /** Each frame is the whole book. */
  handleOrderBook(client: StreamClient, { symbol: id, data }: Dict) {
    const snapshot = { bids: data.bids, asks: data.asks, timestamp: this.parse8601(data.timestamp) };
    this.replaceBook(client, 'orderbook', this.safeSymbol(id), snapshot);
  }

  /**
   * The market's id stands beside `data`, not in the trades, so it is handed to the parser for the
   * whole list.
   */
  handleTrades(client: StreamClient, { symbol: id, data }: Dict) {
    this.keepRecords(client, 'trades', this.parseTrades(data, this.safeMarket(id)));
  }

  handleMyTrades(client: StreamClient, { data }: Dict) {
    // Wrapping and flattening lets one record and a list of records take the same path, as in
    // `handleOrder`.
    const trades = this.recordsOf([data].flat()).map((raw) => this.parseTrade(raw));
    this.keepRecords(client, 'myTrades', trades);
  }

  handleOrder(client: StreamClient, { data }: Dict) {
    const orders = this.recordsOf([data].flat()).map((raw) => this.parseOrder(raw));
    this.keepRecords(client, 'orders', orders);
  }

  /** Keys like "btc_available" and "btc_balance" name currencies. What is used always follows from those two. */
  handleBalance(client: StreamClient, message: Dict) {
    const { data } = message;
    const balance: Dict = { info: data, timestamp: this.safeTimestamp(message, 'time') };
    for (const key of Object.keys(data)) {
      // "btc_available" gives the id "btc" and the field "available". A key with neither ending
      // leaves `id` undefined and is skipped.
      const [, id, field] = /^(.+)_(available|balance)$/.exec(key) ?? [];
      if (id === undefined) continue;
      const code = this.safeCurrencyCode(id);
      // A frame may bring one amount of the two, so the other starts from what is already kept.
      // With 1 free of 3 held, a lone "btc_available" of 2 gives 2 free and still 3 in total.
      const { free, total } = this.safeDict(this.balance, code, {});
      // The first key of a currency creates its entry and the second completes it, in whichever
      // order they come.
      (balance[code] ??= { free, total })[field === 'available' ? 'free' : 'total'] = this.safeString(
        data,
        key,
      );
    }
    this.keepBalance(client, 'balance', balance);
  }
}

/**
 * This relies on the parameter name that `watchPrivate` puts into the query; the two must change
 * together.
 */
const isSigned = ({ url }: StreamClient) => url.includes('api-signature=');
