/*
 * Streams HashKey quotes and account events on top of the REST class, whose parsers and endpoints
 * it reuses. Each watch method hands the base class a callback that subscribes; quotes go through
 * `wathPublic`, account data through `watchPrivate`, which first needs a listen key. Incoming
 * frames come back through `handleMessage`, which picks a handler by topic or event name. The
 * handler parses the record and stores it under the same stream name that the watch method waits
 * on, such as 'trades' or `balance/spot`, so both ends must agree on that name.
 */
import { lacks, supports } from '../base/capabilities.ts';
import type { Dict, Int, Market, OHLCV, Order, Position, Str, Strings, Trade } from '../base/records.ts';
import type { Deferred } from '../base/ws/deferred.ts';
import type { Feed, MarketFeed } from '../base/ws/feeds.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import { hashkey as hashkeyRest } from '../exchanges/hashkey/index.ts';
import { loadBalance, parseCandleEvent } from '../protocols/streams/letteredEvents.ts';
import { replyToPing } from '../protocols/streams/pingReply.ts';
import {
  balanceEntries,
  bookTerms,
  orderEventTerms,
  positionEventTerms,
  subscribeQuotes,
  tradeEventTerms,
} from '../protocols/toobit/streams.ts';

/**
 * Live and test hosts differ only in the host name. The private address is a base, to which
 * `getPrivateUrl` adds the listen key.
 */
const addressesAt = (host: string) => ({
  ws: { public: `wss://${host}/quote/ws/v1`, private: `wss://${host}/api/v1/ws` },
});

/** By the topic of a quote, or the name of an account's event. */
const handlers = {
  kline: 'handleOHLCV',
  realtimes: 'handleTicker',
  trade: 'handleTrades',
  depth: 'handleOrderBook',
  executionReport: 'handleOrder',
  contractExecutionReport: 'handleOrder',
  ticketInfo: 'handleMyTrade',
  outboundContractPositionInfo: 'handlePosition',
  outboundAccountInfo: 'handleBalance',
  outboundContractAccountInfo: 'handleBalance',
} as const;

/** HashKey has one connection for quotes, and one with a listen key that tells of the account without being asked. */
export class hashkey extends hashkeyRest {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: {
        ...supports(`
          ws watchBalance watchMyTrades watchOHLCV watchOrderBook watchOrders watchPositions watchTicker
          watchTrades`),
        ...lacks('watchTradesForSymbols'),
      },
      urls: {
        api: addressesAt('stream-glb.hashkey.com'),
        test: addressesAt('stream-glb.sim.hashkeydev.com'),
      },
      streaming: { keepAlive: 10_000 },
      options: {
        listenKeyRefreshRate: 1_800_000,
        listenKey: undefined,
        watchBalance: { fetchBalanceSnapshot: true, awaitBalanceSnapshot: false },
      },
    });
  }

  override async watchTicker(symbol: string, params: Dict = {}) {
    return this.watchLatest('ticker', symbol, (feeds) => this.wathPublic(feeds, 'realtimes', params));
  }

  override async watchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords('trades', symbol, since, limit, (feeds) =>
      this.wathPublic(feeds, 'trade', params),
    );
  }

  override async watchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    // The request names the interval inside the topic, while `handleMessage` looks for plain
    // `kline` and `handleOHLCV` reads the interval from the frame's `params`.
    const topic = `kline_${this.translate(this.timeframes, timeframe)}`;
    return this.watchCandles('ohlcv', symbol, timeframe, since, limit, (feeds) =>
      this.wathPublic(feeds, topic, params),
    );
  }

  /**
   * The limit goes to `watchBooks` alone and is not part of the subscription; `params` go to both.
   */
  override watchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    const subscribe = (feeds: MarketFeed[]) => this.wathPublic(feeds, 'depth', params);
    return this.watchBooks('orderbook', symbol, limit, subscribe, params);
  }

  /**
   * The account's connection sends its events unasked, so orders, own trades and positions all
   * wait on the same connection and differ only in the name they are kept under.
   */
  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, _params: Dict = {}) {
    return this.watchRecords<Order>('orders', symbol, since, limit, (feeds) => this.watchPrivate(feeds));
  }

  override async watchMyTrades(symbol?: Str, since?: Int, limit?: Int, _params: Dict = {}) {
    return this.watchRecords<Trade>('myTrades', symbol, since, limit, (feeds) => this.watchPrivate(feeds));
  }

  override async watchPositions(symbols?: Strings, since?: Int, limit?: Int, _params: Dict = {}) {
    return this.watchKeptPositions('positions', symbols, since, limit, (feeds) => this.watchPrivate(feeds));
  }

  /** The parameter `type` is "spot" or "swap". */
  override async watchBalance(params: Dict = {}) {
    const [isSwap] = this.meansSwaps('watchBalance', undefined, params);
    // The type ends the stream name, and `handleBalance` must build the same one from the event:
    // `balance/swap` here is answered by `outboundContractAccountInfo`.
    const type = isSwap ? 'swap' : 'spot';
    await this.loadMarkets();
    // The address contains the listen key, so the key has to be there before the address can be
    // built.
    const url = this.getPrivateUrl(await this.authenticate());
    // An option set at the top level wins over the one under `watchBalance`, even when it is
    // false, since `??` passes over null and undefined only.
    const option = (name: string) => this.options[name] ?? this.handleOption('watchBalance', name);
    return this.watchKeptBalance(`balance/${type}`, (feeds) => this.watchPrivate(feeds), {
      url,
      load: () => loadBalance(this, url, { type }),
      isWanted: option('fetchBalanceSnapshot'),
      isAwaited: option('awaitBalanceSnapshot'),
    });
  }

  wathPublic(feeds: MarketFeed[], topic: string, params: Dict = {}): Deferred {
    return subscribeQuotes(this, this.urls.api.ws.public, feeds, topic, params);
  }

  async watchPrivate(feeds: Feed[]) {
    // There is no stream name of the exchange to use here, so the feed's own hash names the topic.
    const topics = feeds.map((feed) => ({ ...feed, name: feed.hash }));
    // Unlike a subscription that sends a request, this one passes no function to build a message:
    // opening the address is enough.
    return this.subscribeTopics(this.getPrivateUrl(await this.authenticate()), topics);
  }

  getPrivateUrl(listenKey: string): string {
    return `${this.urls.api.ws.private}/${listenKey}`;
  }

  /** The listen key. One that is given as the option `listenKey` is the caller's to keep alive. */
  async authenticate(params: Dict = {}): Promise<string> {
    // A given key returns before `streamKey` is reached, so it is neither requested nor renewed
    // here.
    const given = this.safeText(this.options, 'listenKey');
    if (given) return this.keepSecret(given);
    // By default the key is renewed every 1,800,000 ms, which is 30 minutes.
    return this.streamKey('listenKey', {
      obtain: async () => this.safeString(await this.privatePostApiV1UserDataStream(params), 'listenKey'),
      renew: (key) => this.keepAliveListenKey(key, params),
      renewEveryMs: this.safeInteger(this.options, 'listenKeyRefreshRate'),
    });
  }

  keepAliveListenKey(listenKey: string, params: Dict = {}) {
    return this.privatePutApiV1UserDataStream({ listenKey, ...params });
  }

  /** What an earlier connection has told of the balances is out of date. */
  override onConnected(client: StreamClient) {
    // Spot and swap balances are cleared together, as both come over this connection. The opening
    // of the quotes connection must leave them alone.
    if (this.isOfAccount(client)) this.balance = {};
  }

  private isOfAccount({ url }: StreamClient): boolean {
    // The account's address changes with its key, so it is told apart by not being the fixed
    // public one.
    return url !== this.urls.api.ws.public;
  }

  override ping() {
    return { ping: this.milliseconds() };
  }

  override handleMessage(client: StreamClient, frame: Dict | Dict[]) {
    // A frame may be one message or a list of them; wrapping and flattening turns both into a
    // list.
    for (const message of this.recordsOf([frame].flat())) {
      // Quotes carry `topic` and account events carry `e`. A ping is answered first with its own
      // number, so `ping: 7` gets `pong: 7`, and a `code` counts as an error only where no handler
      // fits.
      const handler = handlers[(message.topic ?? message.e) as keyof typeof handlers];
      if (message.ping !== undefined) replyToPing(this, client, { pong: this.safeInteger(message, 'ping') });
      else if (handler) this[handler](client, message);
      else if (this.safeText(message, 'code') && !this.isAccepted(message))
        this.handleErrorMessage(client, message);
    }
  }

  /** Nothing is ever subscribed on the account's connection, so only a new key and a new connection try again. */
  handleErrorMessage(client: StreamClient, message: Dict) {
    const error = this.matchedError(`${this.id} ${this.json(message)}`, {
      exact: this.safeString(message, 'code'),
    });
    // An error on the quotes connection is thrown and leaves that connection open. On the
    // account's, the key is dropped before the client is told, so that a call made in response
    // does not pick up the old key.
    if (!this.isOfAccount(client)) throw error;
    this.dropStreamKey(client);
    client.onError(error);
  }

  handleTicker(client: StreamClient, message: Dict) {
    const tickers = this.safeRecords(message, 'data').map((raw) => this.parseTicker(raw));
    // Only the first ticker is kept; with empty data the list stays empty.
    this.keepLatest(client, 'ticker', tickers.slice(0, 1));
  }

  handleTrades(client: StreamClient, message: Dict) {
    // The symbol stands on the message, not on its trades, so one market serves them all.
    const market = this.safeMarket(this.safeString(message, 'symbol'));
    const trades = this.safeRecords(message, 'data').map((raw) => this.parseWsTrade(raw, market));
    this.keepRecords(client, 'trades', this.sortBy(trades, 'timestamp'));
  }

  /** In a public trade "m" tells that the buyer was the maker; in an own one, an event, that the user was. */
  override parseWsTrade(raw: Dict, market?: Market): Trade {
    const own = this.safeMarket(this.safeString(raw, 's'), market);
    const flag = this.safeBool(raw, 'm');
    // The presence of `e` decides. A public trade with `m` true is a sell by the taker; an event
    // with `S` "BUY" and `m` true is a buy by the maker. Without `m`, neither side nor role is set
    // here.
    const sideAndRole =
      raw.e === undefined
        ? { side: flag ? 'sell' : 'buy', takerOrMaker: 'taker' }
        : { side: this.safeStringLower(raw, 'S'), takerOrMaker: flag ? 'maker' : 'taker' };
    return this.safeTrade(
      {
        ...tradeEventTerms(this, raw, own),
        id: this.safeString2(raw, 'v', 'T'),
        ...(flag !== undefined && sideAndRole),
      },
      own,
    );
  }

  handleOHLCV(client: StreamClient, message: Dict) {
    const symbol = this.safeSymbol(this.safeString(message, 'symbol'));
    const interval = this.safeString(message.params, 'klineType');
    const candles = this.parseWsOHLCVs(this.safeRecords(message, 'data'));
    // The interval is turned back into the timeframe that `watchOHLCV` was called with, or else
    // its candles would be kept under another name. An unknown interval is kept as it is.
    this.keepCandles(client, 'ohlcv', symbol, this.findTimeframe(interval) ?? interval, candles);
  }

  override parseWsOHLCV(raw: Dict, market?: Market): OHLCV {
    return parseCandleEvent(this, raw);
  }

  /** Each frame is the whole book. */
  handleOrderBook(client: StreamClient, message: Dict) {
    const [raw] = this.safeRecords(message, 'data');
    // A frame without a record leaves the present book untouched.
    if (!raw) return;
    const snapshot = { ...bookTerms(this, raw), nonce: this.safeInteger(message, 'id') };
    this.replaceBook(client, 'orderbook', this.safeSymbol(this.safeString(message, 'symbol')), snapshot);
  }

  handleOrder(client: StreamClient, event: Dict) {
    this.keepRecords(client, 'orders', [this.parseWsOrder(event)]);
  }

  override parseWsOrder(raw: Dict, market?: Market): Order {
    const own = this.safeMarket(this.safeString(raw, 's'), market);
    const [side, reduceOnly] = this.parseOrderSideAndReduceOnly(this.safeStringLower(raw, 'S'));
    const [type, timeInForce, postOnly] = this.parseOrderTypeTimeInForceAndPostOnly(
      this.safeString(raw, 'o'),
      this.safeText(raw, 'f'),
    );
    // A zero cost counts as none. The fee is still reported if a currency is named, and is left
    // out when both are missing.
    const fee = {
      cost: this.omitZero(this.safeText(raw, 'n')),
      currency: this.safeCurrencyCode(this.safeText(raw, 'N')),
    };
    // The shared terms come first, so the fields below win where both set the same one.
    const order = {
      ...orderEventTerms(this, raw, own),
      status: this.parseOrderStatus(this.safeString(raw, 'X')),
      // The events of contracts do not tell a market order from a limit order.
      type: own.contract ? undefined : type,
      timeInForce,
      postOnly,
      side,
      reduceOnly,
      price: this.safeString(raw, 'p'),
      average: this.safeString(raw, 'V'),
      remaining: this.safeString(raw, 'r'),
      cost: this.omitZero(this.safeString(raw, 'Z')),
      fee: (fee.cost ?? fee.currency) && fee,
    };
    return this.safeOrder(order, own);
  }

  /**
   * These events carry `e`, so `parseWsTrade` reads them as the user's own trades.
   */
  handleMyTrade(client: StreamClient, event: Dict) {
    this.keepRecords(client, 'myTrades', [this.parseWsTrade(event)]);
  }

  handlePosition(client: StreamClient, event: Dict) {
    this.keepPositions(client, 'positions', [this.parseWsPosition(event)]);
  }

  /**
   * The letters differ from those of a trade: here `m` is the initial margin and `v` the leverage,
   * not the maker flag and the id.
   */
  parseWsPosition(raw: Dict, market?: Market): Position {
    return this.safePosition({
      ...positionEventTerms(this, raw, market),
      notional: this.safeNumber(raw, 'pv'),
      initialMargin: this.safeNumber(raw, 'm'),
      leverage: this.safeInteger(raw, 'v'),
      hedged: true,
    });
  }

  handleBalance(client: StreamClient, event: Dict) {
    const type = event.e === 'outboundAccountInfo' ? 'spot' : 'swap';
    this.keepBalance(client, `balance/${type}`, { ...balanceEntries(this, event), info: event });
  }
}
