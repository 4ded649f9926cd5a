/*
 * Streams market and account data from Bitfinex, over one public and one private WebSocket
 * connection. A watch call registers a topic in `client.subscriptions` under a name built from its
 * request, and the server's confirmation files the same object a second time under the channel
 * number. Public frames find their topic by that number and account frames their handler by the
 * frame's name; both are then parsed into rows and passed to the inherited stores that the watch
 * calls wait on. Account streams need the login to come first. Ending or renewing a channel relies
 * on the topic's `chanId` and `isUnwanted`, which several handlers read and change.
 */
import { lacks, supports } from '../base/capabilities.ts';
import { AuthenticationError, ExchangeError, NetworkError } from '../base/errors.ts';
import { Precise } from '../base/precise.ts';
import type { Dict, Int, Market, Order, Str, Ticker, Trade } from '../base/records.ts';
import type { BookSnapshot } from '../base/ws/bookUpdates.ts';
import type { Ending, Feed, MarketFeed } from '../base/ws/feeds.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import type { HeldTopic } from '../base/ws/topicTable.ts';
import { bitfinex as bitfinexRest } from '../exchanges/bitfinex/index.ts';
import { interleavedChecksum } from '../protocols/streams/interleavedChecksum.ts';
import { sumWithOtherPlaces } from '../protocols/streams/splitBalances.ts';

const ACCOUNT_CHANNEL = '0';
/**
 * Goes out as `flags` of a "conf" event once a book snapshot has been stored.
 */
const CHECKSUM_FLAG = 131072;
const RAW_BOOK = 'R0';
/**
 * A row with more fields than this is read as an own trade; one of exactly 8 still counts as
 * public.
 */
const LONGEST_PUBLIC_TRADE = 8;

/**
 * The values are method names looked up on `this`, so a renamed handler must be renamed here too.
 * The keys are a mix: "cs" is a frame name, the others are channel names.
 */
const marketHandlers = {
  book: 'handleOrderBook',
  cs: 'handleChecksum',
  candles: 'handleOHLCV',
  ticker: 'handleTicker',
  trades: 'handleTrades',
} as const;

/**
 * Frames of the account whose name is missing here are dropped silently. An own trade is therefore
 * stored when "tu" comes, and a "te" before it has no effect.
 */
const accountHandlers = {
  os: 'handleOrders',
  ou: 'handleOrders',
  on: 'handleOrders',
  oc: 'handleOrders',
  wu: 'handleBalance',
  ws: 'handleBalance',
  tu: 'handleMyTrade',
} as const;

const eventHandlers = {
  subscribed: 'handleSubscriptionStatus',
  unsubscribed: 'handleUnsubscriptionStatus',
  auth: 'handleAuthenticationMessage',
  error: 'handleErrorMessage',
  info: 'handleInfoMessage',
} as const;

/** The server stops, or has synced anew: only a new connection goes on. */
const reconnectCodes = new Set(['20051', '20061']);

/**
 * Bitfinex numbers each channel that it opens, and its frames are lists that begin with that number. Those of the
 * account come by themselves after the login, on a connection of their own.
 */
export class bitfinex extends bitfinexRest {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: {
        ...supports(`
          ws unWatchOHLCV unWatchOrderBook unWatchTicker unWatchTrades watchBalance watchMyTrades watchOHLCV
          watchOrderBook watchOrders watchTicker watchTrades`),
        ...lacks('watchTickers', 'watchTradesForSymbols'),
      },
      urls: {
        api: { ws: { public: 'wss://api-pub.bitfinex.com/ws/2', private: 'wss://api.bitfinex.com/ws/2' } },
      },
      options: { watchOrderBook: { prec: 'P0', freq: 'F0', checksum: true }, ordersLimit: 1000 },
    });
  }

  override async watchTicker(symbol: string, params: Dict = {}) {
    return this.watchLatest('ticker', symbol, ([feed]) => this.subscribe('ticker', feed!, params));
  }

  override async unWatchTicker(symbol: string, params: Dict = {}): Promise<unknown> {
    await this.loadMarkets();
    return this.unSubscribe(this.marketFeedsOf('ticker', symbol), params);
  }

  override async watchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords('trades', symbol, since, limit, ([feed]) =>
      this.subscribe('trades', feed!, params),
    );
  }

  override async unWatchTrades(symbol: string, params: Dict = {}): Promise<unknown> {
    await this.loadMarkets();
    return this.unSubscribe(this.marketFeedsOf('trades', symbol), params);
  }

  /** `prec` tells how coarse the prices are, "R0" for single orders; `freq` is the pace of the updates. */
  override async watchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    // The call fails before anything is subscribed, so a limit of 50 never reaches the server. An
    // undefined limit passes and leaves `len` undefined in the request.
    if (limit !== undefined && limit !== 25 && limit !== 100) {
      throw new ExchangeError(`${this.id} watchOrderBook limit argument must be undefined, 25 or 100`);
    }
    // The caller's parameters are spread last and win over the options, so `prec: 'R0'` asks for a
    // raw book whatever the default is. Neither `prec`, `freq` nor `len` is part of the topic's
    // name: a symbol has one book topic on the connection.
    const subscribe = ([feed]: MarketFeed[]) => {
      const { prec = 'P0', freq = 'F0' } = this.safeDict(this.options, 'watchOrderBook', {});
      return this.subscribe('book', feed!, { prec, freq, len: limit, ...params });
    };
    return this.watchBooks('orderbook', symbol, limit, subscribe, params);
  }

  override async unWatchOrderBook(symbol: string, params: Dict = {}): Promise<unknown> {
    await this.loadMarkets();
    return this.unSubscribe(this.marketFeedsOf('orderbook', symbol), params);
  }

  override async watchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchCandles('ohlcv', symbol, timeframe, since, limit, ([feed]) => {
      // With the timeframe "1m" and a market id of tBTCUSD the key is "trade:1m:tBTCUSD" and the
      // topic becomes "candles:trade:1m:tBTCUSD". The key takes the place of `symbol` in the
      // request.
      const key = `trade:${this.translate(this.timeframes, timeframe)}:${feed!.market.id}`;
      return this.subscribe('candles', feed!, params, { key });
    });
  }

  /** The candles that have come stay in `ohlcvs`. */
  override async unWatchOHLCV(symbol: string, timeframe = '1m', params: Dict = {}): Promise<unknown> {
    await this.loadMarkets();
    return this.unSubscribe(this.candleFeedsOf('ohlcv', [[symbol, timeframe]]), params);
  }

  override cleanCache(subscription: Dict) {
    // Every topic but the candles gets the inherited cleanup.
    if (subscription.topic !== 'ohlcv') super.cleanCache(subscription);
  }

  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords<Order>('orders', symbol, since, limit, (feeds) => this.subscribePrivate(feeds));
  }

  override async watchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords<Trade>('myTrades', symbol, since, limit, (feeds) =>
      this.subscribePrivate(feeds),
    );
  }

  /** The parameter `wallet` is "exchange" (the default), "margin" or "funding". */
  override async watchBalance(params: Dict = {}) {
    await this.loadMarkets();
    // The wallet becomes part of the stream's name and must be spelled as in the first field of
    // the balance rows, from which `handleBalance` builds the same name.
    const wallet = this.safeString(params, 'wallet', 'exchange');
    return this.watchKeptBalance(`balance/${wallet}`, (feeds) => this.subscribePrivate(feeds));
  }

  /**
   * The topic's name is made from the bare request, before `params` are merged in, because
   * `handleSubscriptionStatus` builds it again from the confirmation and must arrive at the same
   * text.
   */
  subscribe(channel: string, feed: MarketFeed, params: Dict, subject: Dict = { symbol: feed.market.id }) {
    const request = { event: 'subscribe', channel, ...subject };
    const topic = { ...feed, channel, name: topicNameOf(request)! };
    return this.subscribeTopics(this.urls.api.ws.public, [topic], () => this.deepExtend(request, params));
  }

  /** A channel that has no number yet is ended as soon as it gets one. */
  unSubscribe(feeds: Ending[], params: Dict) {
    // Without a number there is nothing to name in the message, so none is built. The mark stays
    // on the topic until `handleSubscriptionStatus` learns the number and ends the channel.
    const build = ([topic]: HeldTopic[]) => {
      if (topic!.chanId !== undefined) return this.deepExtend(unsubscription(topic!.chanId), params);
      topic!.isUnwanted = true;
      return undefined;
    };
    // An "unsubscribe" event carries a single `chanId` and `build` looks at the first topic alone,
    // so feeds must not be bundled.
    return this.unsubscribeTopics(feeds, build, { perMessage: 1 });
  }

  /**
   * No function that builds a request is passed along: the topics merely record who waits, under
   * the feed's own hash. That is why the login has to be awaited before they are registered.
   */
  async subscribePrivate(feeds: Feed[]) {
    await this.authenticate();
    const topics = feeds.map((feed) => ({ ...feed, name: feed.hash }));
    return this.subscribeTopics(this.urls.api.ws.private, topics);
  }

  authenticate(params: Dict = {}) {
    this.checkRequiredCredentials();
    return this.loginOnce(this.urls.api.ws.private, () => {
      // The nonce is drawn once, as the signed text and the message must carry the same one: 123
      // gives the payload "AUTH123", which is signed with HMAC-SHA384 under the secret.
      const authNonce = this.nextNonce();
      const authPayload = `AUTH${authNonce}`;
      const authSig = this.hmac(authPayload, this.secret!, this.sha384);
      return { apiKey: this.apiKey, authSig, authNonce, authPayload, event: 'auth', ...params };
    });
  }

  override handleMessage(client: StreamClient, message: any) {
    // Events come as objects and data as lists. An event without an entry in the table is ignored.
    if (!Array.isArray(message)) {
      const handler = eventHandlers[message.event as keyof typeof eventHandlers];
      if (handler) this[handler](client, message);
      return;
    }
    const [chanId, second] = message;
    // Heartbeats carry no data and are dropped before routing, on the account's channel as well.
    if (second === 'hb') return;
    // In an unnamed frame the second element is the data itself. The name is then empty, and the
    // topic's channel decides on the handler.
    const name = typeof second === 'string' ? second : '';
    if (String(chanId) === ACCOUNT_CHANNEL) {
      const handler = accountHandlers[name as keyof typeof accountHandlers];
      if (handler) this[handler](client, message);
      return;
    }
    // An entry under the number is not proof enough. After `onBookDropped` the old entry still
    // stands but its topic has lost `chanId`, and a topic subscribed afresh may have replaced this
    // one under the name; in both cases the frame must not reach the stores.
    const topic: HeldTopic | undefined = client.subscriptions[chanId];
    // Frames of a channel that was given up may still be on their way.
    if (!topic || topic.chanId !== String(chanId) || client.subscriptions[topic.name] !== topic) return;
    // On a book channel [17, "cs", 5] goes to `handleChecksum`, as "cs" is in the table. On a
    // trades channel [17, "te", row] falls back to the channel, since "te" is not.
    const key: keyof typeof marketHandlers = name in marketHandlers ? name : topic.channel;
    this[marketHandlers[key]](client, message, topic);
  }

  /** A channel that nobody wants any more is ended: it would stand in the way of a later subscription. */
  handleSubscriptionStatus(client: StreamClient, message: Dict) {
    const chanId = this.safeString(message, 'chanId');
    const name = topicNameOf(message);
    if (chanId === undefined || name === undefined) return;
    const topic: HeldTopic | undefined = client.subscriptions[name];
    // An unwanted topic is still filed under its number below, because
    // `handleUnsubscriptionStatus` looks for it by `chanId` when the server confirms the end.
    if (!topic || topic.isUnwanted) client.send(unsubscription(chanId));
    if (!topic) return;
    const depth = this.safeInteger(message, 'len');
    // `Object.assign` changes the topic in place, so the name and the number lead to the same
    // object; `handleMessage` compares by identity and would drop the frames of a copy. Whether
    // the book is raw is taken from the server's answer, not from the request.
    client.subscriptions[chanId] = Object.assign(topic, { chanId, depth, isRaw: message.prec === RAW_BOOK });
    this.answerRequest(client, name);
  }

  handleUnsubscriptionStatus(client: StreamClient, message: Dict) {
    const chanId = String(message.chanId);
    // A topic that `onBookDropped` has stripped of its number does not match here, so the end of
    // its old channel does not count as the end of the subscription. The entry under the old
    // number goes in either case.
    this.confirmUnsubscription(client, (topic) => topic.chanId === chanId);
    delete client.subscriptions[chanId];
  }

  handleAuthenticationMessage(client: StreamClient, message: Dict) {
    // Settles the login that `authenticate` began. Any status but "OK" rejects it, with the whole
    // message as the error's text.
    if (message.status === 'OK') this.answerRequest(client, 'authenticated');
    else this.failRequest(client, 'authenticated', new AuthenticationError(this.json(message)));
  }

  /** An error that names neither a topic nor a channel concerns everybody. */
  handleErrorMessage(client: StreamClient, message: Dict) {
    const keys = { broad: this.safeString(message, 'msg'), exact: this.safeString(message, 'code') };
    const chanId = this.safeString(message, 'chanId');
    const ofChannel = chanId === undefined ? undefined : (topic: HeldTopic) => topic.chanId === chanId;
    const error = this.matchedError(`${this.id} ${this.json(message)}`, keys);
    // The topic's name is preferred: an error with channel "ticker" and symbol "tBTCUSD" fails
    // "ticker:tBTCUSD". Failing that, the topic is sought by its channel number.
    this.failRequest(client, topicNameOf(message) ?? ofChannel, error);
  }

  handleInfoMessage(client: StreamClient, message: Dict) {
    // The code may come as a number, hence the conversion to text before the lookup. Info messages
    // with other codes, or with none, change nothing.
    if (!reconnectCodes.has(String(message.code))) return;
    client.onError(new NetworkError(`${this.id} ${this.json(message)}`));
  }

  handleOrderBook(client: StreamClient, [, data]: any[], { symbol, isRaw }: HeldTopic) {
    if (!Array.isArray(data)) return;
    // An update is a single flat row and is wrapped in a list, so that both cases share one
    // parser. An empty list counts as a snapshot and replaces the book with an empty one.
    if (!isSnapshot(data)) {
      this.updateBook(client, 'orderbook', symbol!, this.parseBookRows([data], isRaw));
    } else if (this.replaceBook(client, 'orderbook', symbol!, this.parseBookRows(this.rowsOf(data), isRaw))) {
      if (this.safeBool(this.options, 'checksum', true)) client.send({ event: 'conf', flags: CHECKSUM_FLAG });
    }
  }

  /**
   * A row is price, count and amount, or in a raw book order id, price and amount. The amount of an ask is negative; a
   * count of 0 removes a level, a price of 0 an order.
   */
  private parseBookRows(rows: any[][], isRaw: boolean): BookSnapshot {
    const bids: unknown[][] = [];
    const asks: unknown[][] = [];
    for (const [key, second, amount] of rows) {
      // Without an amount neither the side nor the size can be told, so the row is passed over.
      if (amount === undefined || amount === null) continue;
      const size = Math.abs(amount);
      // The row [7000, 2, -1.5] becomes the ask level [7000, 1.5, 2]. In a raw book [555, 7000,
      // 1.5] becomes the bid level [7000, 1.5, "555"], and a price of 0 sets the size to 0.
      const level = isRaw ? [second, second > 0 ? size : 0, String(key)] : [key, size, second];
      // The checksum text keeps the first column and the sign that the level loses: "7000:-1.5"
      // for the ask above, "555:1.5" for the raw order. It rides along as the fourth element,
      // where `textOf` finds it.
      const text = `${this.numberToString(key)}:${this.numberToString(amount)}`;
      (amount < 0 ? asks : bids).push([...level, text]);
    }
    return { kind: isRaw ? 'indexed' : 'counted', bids, asks, textOf: (level) => level[3] };
  }

  handleChecksum(client: StreamClient, message: any[], { symbol }: HeldTopic) {
    const book = this.bookOf(client, 'orderbook', symbol!);
    // The checksum is the third element of the frame. A mismatch means that the local book has
    // drifted from the server's, so it is given up rather than mended.
    if (book && interleavedChecksum(book) !== this.safeInteger(message, 2)) {
      this.dropBook(client, 'orderbook', symbol!);
    }
  }

  /** Only a new channel begins with a snapshot. */
  override onBookDropped(client: StreamClient, topic: HeldTopic) {
    if (topic.chanId !== undefined) client.send(unsubscription(topic.chanId));
    // From here on `handleMessage` discards late frames of the old channel, and a second drop
    // sends no second message. The next confirmation gives the topic a new number.
    topic.chanId = undefined;
  }

  handleOHLCV(client: StreamClient, [, data]: any[], { market, timeframe }: HeldTopic) {
    const candles = this.rowsIn(data).map((row) => this.parseOHLCV(row, market));
    this.keepCandles(client, 'ohlcv', market!.symbol, timeframe, candles);
  }

  /** Each trade comes twice, as "te" and then as "tu". */
  handleTrades(client: StreamClient, [, second, third]: any[], { market }: HeldTopic) {
    // "te" is the copy that is kept; storing "tu" as well would put the same trade in twice.
    if (second === 'tu') return;
    // A snapshot has its rows in second place, a named update in third. The rows are stored from
    // last to first, on a copy that leaves the message as it came.
    const rows = this.rowsIn(third ?? second).toReversed();
    this.keepRecords(
      client,
      'trades',
      rows.map((row) => this.parseWsTrade(row, market)),
    );
  }

  /** Reads a public trade, or the longer row of an own one. */
  override parseWsTrade(raw: any, market?: Market): Trade {
    const isOwn = raw.length > LONGEST_PUBLIC_TRADE;
    // A public row is cut to its first four fields before the inherited parser sees it, while an
    // own row goes in whole. `info` is then set to the uncut row.
    const trade = this.parseTrade({ result: isOwn ? raw : raw.slice(0, 4) }, market);
    return { ...trade, type: isOwn ? orderTypeOf(this.safeString(raw, 6)) : undefined, info: raw };
  }

  handleTicker(client: StreamClient, [, data]: any[], { market }: HeldTopic) {
    if (Array.isArray(data)) this.keepLatest(client, 'ticker', [this.parseWsTicker(data, market)]);
  }

  parseWsTicker(raw: any[], market?: Market): Ticker {
    // The fields are read by position. The sixth is a fraction, so "0.0125" becomes a percentage
    // of "1.25".
    const ticker = {
      symbol: market?.symbol,
      bid: this.safeString(raw, 0),
      bidVolume: this.safeString(raw, 1),
      ask: this.safeString(raw, 2),
      askVolume: this.safeString(raw, 3),
      change: this.safeString(raw, 4),
      percentage: Precise.stringMul(this.safeString(raw, 5), '100'),
      last: this.safeString(raw, 6),
      baseVolume: this.safeString(raw, 7),
      high: this.safeString(raw, 8),
      low: this.safeString(raw, 9),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  handleOrders(client: StreamClient, [, name, data]: any[]) {
    const orders = this.rowsIn(data).map((row) => this.parseWsOrder(row));
    // "oc" reports an order that has ended, so its orders pass through `endedOrder` before they
    // are stored; those of the other three names are stored as parsed.
    const isEnd = name === 'oc';
    this.keepRecords(client, 'orders', isEnd ? orders.map((order) => this.endedOrder(order)) : orders);
  }

  override parseWsOrder(raw: any, market?: Market): Order {
    // The inherited parser does the bulk of the work; type and status are then overwritten with
    // what fields 8 and 13 of the row say.
    const order = this.parseOrder({ result: raw }, market);
    return {
      ...order,
      type: orderTypeOf(this.safeString(raw, 8, '')),
      status: this.parseWsOrderStatus(this.safeString(raw, 13)),
    };
  }

  parseWsOrderStatus(text: Str): Str {
    return this.parseOrderStatus(text);
  }

  handleMyTrade(client: StreamClient, [, , data]: any[]) {
    this.keepRecords(
      client,
      'myTrades',
      this.rowsIn(data).map((row) => this.parseWsTrade(row)),
    );
  }

  /** The margin wallet holds a currency under two ids, one of them for the derivatives. */
  handleBalance(client: StreamClient, message: any[]) {
    // One snapshot can mix rows of several wallets, so they are sorted by wallet first and each
    // wallet is stored as its own stream.
    const balances: { [wallet: string]: Dict } = {};
    for (const row of this.rowsIn(message[2])) {
      const [account, place] = row;
      const code = this.safeCurrencyCode(place);
      if (!account || code === undefined) continue;
      // `place` is the exchange's own id of the currency. Two ids can lead to the same `code`, and
      // without the sum the later row would overwrite the earlier.
      const part = { account, code, place, entry: this.parseWsBalance(row) };
      (balances[account] ??= { info: message })[code] = sumWithOtherPlaces(this, client, part);
    }
    for (const [wallet, balance] of Object.entries(balances)) {
      // Just "ws" is marked as the complete wallet. A "wu" carries a single row and must not pass
      // for the whole.
      this.keepBalance(client, `balance/${wallet}`, balance, { isComplete: message[1] === 'ws' });
    }
  }

  parseWsBalance(wallet: any[]): Dict {
    return { total: this.safeString(wallet, 2), free: this.safeString(wallet, 4) };
  }

  /** The rows of a snapshot, or the one of an update. */
  private rowsIn(data: unknown): any[][] {
    if (!Array.isArray(data)) return [];
    return isSnapshot(data) ? this.rowsOf(data) : [data];
  }
}

/**
 * Tells a list of rows from a single row by looking for a list inside: [[1, 2], [3, 4]] is a
 * snapshot, [1, 2, 3] an update. This holds as long as the fields of a row are not lists
 * themselves.
 */
const isSnapshot = (data: unknown[]) => data.length === 0 || data.some(Array.isArray);

const unsubscription = (chanId: string) => ({ event: 'unsubscribe', chanId });

/** Of a request, or of an event that answers one. */
function topicNameOf({ channel, key, symbol }: Dict): Str {
  // A key wins over a symbol. Without a channel, or with neither of the two, there is no name.
  return channel && (key ?? symbol) ? `${channel}:${key ?? symbol}` : undefined;
}

function orderTypeOf(text: Str): Str {
  // The order of the tests matters for the mixed names: "EXCHANGE STOP LIMIT" gives "limit". A
  // text with neither word, such as "EXCHANGE FOK", is returned unchanged.
  if (text?.includes('LIMIT')) return 'limit';
  return text?.includes('MARKET') ? 'market' : text;
}
