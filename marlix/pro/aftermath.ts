/*
 * Streams trades, order books and the positions of an account over websockets, on top of the REST
 * class. A watch method builds its topics and its subscription message, and watchPublic sends them
 * to the URL of the channel. Frames come back through handleMessage, which picks a handler by the
 * members it finds, and the handler parses the frame and stores the result for those who wait. The
 * name a handler stores under, such as 'trades' or 'orderbook', has to match the one its watch
 * method waits on.
 */
import { lacks, supports } from '../base/capabilities.ts';
import { ExchangeError } from '../base/errors.ts';
import type { Dict, Int, Strings } from '../base/records.ts';
import type { Feed, MarketFeed, Topic } from '../base/ws/feeds.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import { aftermath as aftermathRest } from '../exchanges/aftermath/index.ts';

const streamUrlsAt = (host: string) => ({ ws: { swap: `wss://${host}/iperps-api/marlix/stream` } });

/** Aftermath has a connection for each channel. Nothing is signed, and its frames have our own field names. */
export class aftermath extends aftermathRest {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: {
        ...supports('ws watchOrderBook watchPositions watchTrades'),
        ...lacks(`
          watchBalance watchBidsAsks watchMyTrades watchOHLCV watchOrders watchTicker watchTickers
          watchTradesForSymbols`),
      },
      urls: { api: streamUrlsAt('aftermath.finance'), test: streamUrlsAt('testnet.aftermath.finance') },
      streaming: { keepAlive: 59_000 },
      options: {
        tradesLimit: 1000,
        ordersLimit: 1000,
        watchPositions: { fetchPositionsSnapshot: true, awaitPositionsSnapshot: true },
      },
    });
  }

  override async watchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords('trades', symbol, since, limit, ([feed]) =>
      this.watchMarket('trades', feed!, params),
    );
  }

  /** The depth is `params.limit`, which is sent too, or the option `watchOrderBookLimit`. */
  override async watchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    // The argument `limit` has no part in this and is not sent; it only trims the result below.
    const depth =
      this.safeInteger(params, 'limit') ?? this.safeInteger(this.options, 'watchOrderBookLimit', 1000);
    const snapshot = { delay: 0, limit: depth, params: this.safeDict(params, 'params', {}) };
    // The limit handed on never exceeds the depth. With a depth of 1000, a limit of 50 stays 50,
    // while 5000 or no limit at all becomes 1000.
    return this.watchBooks('orderbook', symbol, Math.min(limit ?? depth, depth), ([feed]) =>
      this.watchMarket('orderbook', { ...feed!, snapshot }, params),
    );
  }

  /** Needs the parameter or option `accountNumber`. Frames do not name their account, so a connection serves one. */
  override async watchPositions(symbols?: Strings, since?: Int, limit?: Int, params: Dict = {}) {
    const [accountNumber, query] = this.handleAccountNumberAndParams('fetchPositions', params);
    // Both the subscription and the REST snapshot use this request, so they ask about the same
    // account.
    const request = { accountNumber, ...query };
    const subscribe = (feeds: Feed[]) => {
      const topics = feeds.map((feed) => ({ ...feed, name: 'positions', only: String(accountNumber) }));
      return this.watchPublic('positions', topics, request);
    };
    // The account number is part of the key, so account 7 is kept under 'positions/7', apart from
    // other accounts.
    return this.watchKeptPositions(`positions/${accountNumber}`, symbols, since, limit, subscribe, {
      url: this.urlOf('positions'),
      // Loads the positions of the whole account, not just those of the wanted symbols.
      load: () => this.fetchPositions(undefined, request),
    });
  }

  /**
   * The market id serves both as the topic name and as `chId` in the message. Since `params` is
   * spread last, a caller's own `chId` would win.
   */
  private watchMarket(channel: string, feed: MarketFeed & Partial<Topic>, params: Dict) {
    const chId = feed.market.id;
    return this.watchPublic(channel, [{ ...feed, name: chId }], { chId, ...params });
  }

  watchPublic(channel: string, topics: Topic[], message: Dict) {
    return this.subscribeTopics(this.urlOf(channel), topics, () => message);
  }

  /**
   * The channel is the last part of the path, which is what gives each channel a connection of its
   * own.
   */
  private urlOf(channel: string): string {
    return `${this.urls.api.ws.swap}/${channel}`;
  }

  /** A frame does not tell its kind: its members do. */
  override handleMessage(client: StreamClient, message: unknown) {
    // Refusals are tested first because they are strings, and the `in` checks below would throw on
    // a string. Other text, lists and the like are dropped here.
    if (this.handleErrorMessage(client, message) || !this.isDictionary(message)) return;
    // The order of the tests matters: whatever has neither `asks` nor `notional` is taken for a
    // trade, so another kind of frame needs its own test before the last branch.
    if ('asks' in message) this.handleOrderBook(client, message);
    else if ('notional' in message) this.handlePositions(client, message);
    else this.handleTrade(client, message);
  }

  /** Tells whether the frame is a refusal. That is plain text, and fails everybody who waits. */
  handleErrorMessage(client: StreamClient, message: unknown): boolean {
    if (typeof message !== 'string' || !message.includes('error')) return false;
    // When this throws a more specific error, the general failure below is not reached.
    this.throwMatchedException(`${this.id} ${message}`, { exact: message }, null);
    return this.failRequest(client, undefined, new ExchangeError(message));
  }

  handleTrade(client: StreamClient, message: Dict) {
    this.keepRecords(client, 'trades', [this.parseTrade(message)]);
  }

  handleOrderBook(client: StreamClient, message: Dict) {
    const nonce = this.safeInteger(message, 'nonce');
    // Without a nonce the update cannot be placed in the sequence, so the frame is dropped.
    // Otherwise the one nonce is both first and last, as each frame is a single step.
    if (nonce === undefined) return;
    this.updateBook(client, 'orderbook', message.symbol, {
      bids: this.safeList(message, 'bids', []).map(asPair),
      asks: this.safeList(message, 'asks', []).map(asPair),
      timestamp: this.safeInteger(message, 'timestamp'),
      first: nonce,
      last: nonce,
    });
  }

  /** A position may name its market by the id. */
  handlePositions(client: StreamClient, message: Dict) {
    // The frame lacks the account number, so the key to store under is taken from the
    // subscription. With no subscription there is nowhere to put the position.
    const stream = client.subscriptions.positions?.stream;
    if (stream === undefined) return;
    const market = this.safeMarket(this.safeString(message, 'symbol'));
    // `symbol` comes after the spread so that the unified symbol replaces whatever the parser
    // found.
    const position = this.safePosition({ ...this.parsePosition(message, market), symbol: market.symbol });
    // A position that does not say whether it is hedged counts as one-way.
    this.keepPositions(client, stream, [position], { isOneWay: position.hedged !== true });
  }
}

/**
 * Levels may come as pairs already or as objects: { price: 5, quantity: 2 } becomes [5, 2].
 */
const asPair = (level: Dict) => (Array.isArray(level) ? level : [level.price, level.quantity]);
