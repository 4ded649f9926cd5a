/*
 * Turns BingX's websocket frames into the library's unified records, and its watch calls into
 * subscriptions. A public watch method picks a socket through socketOf and names its topic after
 * the channel, such as "BTC-USDT@trade". An account method first gets a listen key and puts it
 * into the connection's address. handleMessage then sorts incoming frames by channel, else by
 * event name, and each handler stores what it parsed under the stream name that the watch method
 * used. As spot and swap share market ids, handlers learn the type from the connection's address,
 * so the addresses and typeOn must stay in step.
 */
import { lacks, supports } from '../base/capabilities.ts';
import { BadRequest, NetworkError, NotSupported } from '../base/errors.ts';
import type {
  Dict,
  Int,
  Market,
  OHLCV,
  Order,
  Position,
  Str,
  Strings,
  Ticker,
  Trade,
} from '../base/records.ts';
import type { Feed, MarketFeed, MarketKind } from '../base/ws/feeds.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import type { RequestId } from '../base/ws/topicTable.ts';
import { bingx as bingxRest } from '../exchanges/bingx/index.ts';
import {
  balanceStream,
  connectAccount,
  endExpiredKey,
  loadBalance,
  loadOpenPositions,
  parseCandleEvent,
  parsePositionEntry,
  positionsOfEvent,
} from '../protocols/streams/letteredEvents.ts';

/** By the first of these that a frame's channel contains. */
const channelHandlers = [
  ['@depth', 'handleOrderBook'],
  ['@ticker', 'handleTicker'],
  ['@trade', 'handleTrades'],
  ['@kline', 'handleOHLCV'],
  ['executionReport', 'handleOrderUpdate'],
] as const;

/**
 * These names equal the library's own, so each maps to itself in the options; spot spells its six
 * intervals differently.
 */
const swapTimeframes = '1m 3m 5m 15m 30m 1h 2h 4h 6h 12h 1d 3d 1w 1M'.split(' ');

/** A spot account subscribes to these two channels; a swap account's connection brings everything. */
const spotOrders = { reqType: 'sub', dataType: 'spot.executionReport' };
/**
 * In watchAccount the dataType of such a request is both what is sent and the name of the topic.
 */
const spotBalance = { dataType: 'ACCOUNT_UPDATE' };

const BOOK_DEPTH = 100;

/** BingX has a socket each for spot, linear and inverse swaps; with a listen key the first two tell of the account. */
export class bingx extends bingxRest {
  /**
   * Merged over the description of the REST class, so what is not named here stays as it was. The
   * key is renewed after 3,540,000 ms, which is 59 minutes and so one minute before its hour is
   * up. The sandbox lists an address for linear swaps alone.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: {
        ...supports(`
          ws unWatchOHLCV unWatchOrderBook unWatchTicker unWatchTrades watchBalance watchMyTrades watchOHLCV
          watchOrderBook watchOrders watchPositions watchTicker watchTrades`),
        ...lacks('watchOHLCVForSymbols watchOrderBookForSymbols watchTickers watchTradesForSymbols'),
      },
      urls: {
        api: {
          ws: {
            spot: 'wss://open-api-ws.{hostname}/market',
            linear: 'wss://open-api-swap.{hostname}/swap-market',
            inverse: 'wss://open-api-cswap-ws.{hostname}/market',
          },
        },
        test: { ws: { linear: 'wss://vst-open-api-ws.{hostname}/swap-market' } },
      },
      options: {
        /** A key lasts for an hour. */
        listenKeyRefreshRate: 3_540_000,
        ws: { gunzip: true },
        swap: { timeframes: Object.fromEntries(swapTimeframes.map((timeframe) => [timeframe, timeframe])) },
        spot: {
          timeframes: {
            '1m': '1min',
            '5m': '5min',
            '15m': '15min',
            '30m': '30min',
            '1h': '60min',
            '1d': '1day',
          },
        },
        watchBalance: { fetchBalanceSnapshot: true, awaitBalanceSnapshot: true },
        watchPositions: { fetchPositionsSnapshot: true, awaitPositionsSnapshot: false },
        watchOrderBook: { depth: BOOK_DEPTH },
        watchTrades: { ignoreDuplicates: true },
      },
    });
  }

  /**
   * Answers and refusals are matched to their request by this id, so two open requests must never
   * share one.
   */
  override streamRequestId(): RequestId {
    return this.uuid();
  }

  override async watchTicker(symbol: string, params: Dict = {}) {
    // One symbol makes one feed, hence the callback takes only the first; the same holds for
    // trades, books and candles.
    return this.watchLatest('ticker', symbol, ([feed]) =>
      this.watchPublic('watchTicker', feed!, 'ticker', params),
    );
  }

  override async unWatchTicker(symbol: string, params: Dict = {}) {
    return this.unWatchSymbol('ticker', symbol, params);
  }

  override async watchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    const trades = await this.watchRecords('trades', symbol, since, limit, ([feed]) =>
      this.watchPublic('watchTrades', feed!, 'trade', params),
    );
    // With the option off, the records are returned just as watchRecords gives them, repeats
    // included.
    if (!this.handleOption('watchTrades', 'ignoreDuplicates', true)) return trades;
    return this.sortBy(this.removeRepeatedTradesFromArray(trades), 'timestamp');
  }

  override async unWatchTrades(symbol: string, params: Dict = {}) {
    return this.unWatchSymbol('trades', symbol, params);
  }

  /** The stream's depth is that of the option `watchOrderBook.depth`, whatever the limit. */
  override watchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    const subscribe = ([feed]: MarketFeed[]) => {
      // The option ends up in the channel's name: a depth of 20 subscribes to "depth20", and
      // without the option it is "depth100".
      const depth = this.safeString(this.options.watchOrderBook, 'depth', String(BOOK_DEPTH));
      // Each frame replaces the book in handleOrderBook, so the feed is marked as bringing a
      // snapshot every time, not changes to merge.
      const whole = { ...feed!, snapshot: 'always' as const, depth: BOOK_DEPTH };
      return this.watchPublic('watchOrderBook', whole, `depth${depth}`, params);
    };
    return this.watchBooks('orderbook', symbol, limit, subscribe, params);
  }

  override async unWatchOrderBook(symbol: string, params: Dict = {}) {
    return this.unWatchSymbol('orderbook', symbol, params);
  }

  override async watchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchCandles('ohlcv', symbol, timeframe, since, limit, ([feed]) => {
      const { type } = feed!.market;
      // The table depends on the market's type: "1h" becomes "kline_60min" for spot but "kline_1h"
      // for a swap. Spot has no entry for "3m", so that call throws before anything is subscribed.
      const interval = this.safeString(this.options[type]?.timeframes, timeframe);
      if (interval !== undefined) return this.watchPublic('watchOHLCV', feed!, `kline_${interval}`, params);
      throw new NotSupported(
        `${this.id} watchOHLCV() does not support the timeframe ${timeframe} for ${type} markets`,
      );
    });
  }

  override async unWatchOHLCV(symbol: string, timeframe = '1m', params: Dict = {}) {
    // The feeds are built from symbols, which needs the markets to be loaded first.
    await this.loadMarkets();
    return this.unWatch(this.candleFeedsOf('ohlcv', [[symbol, timeframe]]), params);
  }

  private watchPublic(methodName: string, feed: MarketFeed, channel: string, params: Dict) {
    const { type, url, query } = this.socketOf(methodName, feed.market, params);
    // Frames come back with this same string, and unWatch sends the topic's name as the channel to
    // leave. The name must therefore stay exactly what was subscribed, for example
    // "BTC-USDT@kline_1m".
    const dataType = `${feed.market.id}@${channel}`;
    // The caller's parameters are spread after the channel and before the id, so they may replace
    // the former but not the id by which the answer is matched.
    return this.subscribeTopics(url, [{ ...feed, name: dataType }], (_topics, id) => ({
      dataType,
      reqType: type === 'swap' ? 'sub' : undefined,
      ...query,
      id,
    }));
  }

  private async unWatchSymbol(kind: MarketKind, symbol: string, params: Dict) {
    await this.loadMarkets();
    return this.unWatch(this.marketFeedsOf(kind, symbol), params);
  }

  private unWatch(feeds: Feed[], params: Dict): Promise<unknown> {
    // These two only choose a socket and are no part of the request.
    const query = this.omit(params, 'type', 'subType');
    // A request has room for one channel, so each topic goes out in a message of its own; the
    // builder relies on this when it reads just the first topic.
    return this.unsubscribeTopics(
      feeds,
      ([topic], id) => ({ dataType: topic!.name, reqType: 'unsub', ...query, id }),
      { perMessage: 1 },
    );
  }

  /** The socket that the parameters, the market or the options choose. Only its own tells of a market. */
  private socketOf(methodName: string, market: Market | undefined, params: Dict, usualType?: string) {
    // The type is settled first, as the subtype matters only for swaps. Each step also takes its
    // own parameters out, so that what remains as the query can be sent to the exchange.
    const [type, others] = this.handleMarketTypeAndParams(methodName, market, params, usualType);
    const [subType, query] = this.handleSubTypeAndParams(methodName, market, others, 'linear');
    // Gives a key of the address table: "spot" stays "spot", while "swap" becomes "linear" unless
    // the subtype says "inverse".
    const family = type === 'swap' ? subType! : type;
    const address = this.safeString(this.urls.api.ws, family);
    // Refuses a type without a socket, and also a market of another family than the chosen one,
    // such as an inverse swap on the linear socket. Its watcher would otherwise wait for frames
    // that do not come.
    if (address === undefined || (market && family !== this.familyOf(market))) {
      throw new BadRequest(`${this.id} ${methodName} is not supported for ${type} markets.`);
    }
    return { type, family, url: this.implodeHostname(address), query };
  }

  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords<Order>('orders', symbol, since, limit, (feeds) =>
      this.watchOwn('watchOrders', feeds, params),
    );
  }

  /** Of a swap it may tell only the fill that completes an order. */
  override async watchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords<Trade>('myTrades', symbol, since, limit, (feeds) =>
      this.watchOwn('watchMyTrades', feeds, params),
    );
  }

  private async watchOwn(methodName: string, feeds: Feed[], params: Dict) {
    // The first feed's market decides the connection for all of them; without a market, the
    // parameters or options do.
    const { type, url } = await this.openAccount(methodName, feeds[0]!.market, params);
    // For a swap the empty request is still sent, unlike in watchPositions, which passes none.
    return this.watchAccount(url, feeds, type === 'spot' ? spotOrders : {});
  }

  /** Reads `type` ("spot", "swap"), `fetchBalanceSnapshot` and `awaitBalanceSnapshot`. */
  override async watchBalance(params: Dict = {}) {
    await this.loadMarkets();
    const { type, url } = await this.openAccount('watchBalance', undefined, params);
    const subscribe = (feeds: Feed[]) => this.watchAccount(url, feeds, type === 'spot' ? spotBalance : {});
    // The name must be the one handleBalance stores under. There the type comes from the address,
    // here from openAccount, and both say "spot" or "swap".
    return this.watchKeptBalance(balanceStream(type), subscribe, {
      url,
      load: () => loadBalance(this, url, { type, subType: 'linear' }),
      isWanted: this.safeBool(params, 'fetchBalanceSnapshot'),
      isAwaited: this.safeBool(params, 'awaitBalanceSnapshot'),
    });
  }

  /** Reads `fetchPositionsSnapshot` and `awaitPositionsSnapshot`. */
  override async watchPositions(symbols?: Strings, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.getMarketFromSymbols(this.marketSymbols(symbols));
    // Checked before openAccount, so that a refused call neither asks for a listen key nor opens a
    // connection. Both are given "swap" as the usual type and so decide alike.
    if (this.handleMarketTypeAndParams('watchPositions', market, params, 'swap')[0] === 'spot') {
      throw new NotSupported(`${this.id} watchPositions is not supported for spot markets`);
    }
    const { type, url } = await this.openAccount('watchPositions', market, params, 'swap');
    return this.watchKeptPositions(
      'positions',
      symbols,
      since,
      limit,
      (feeds) => this.watchAccount(url, feeds),
      {
        url,
        load: () => loadOpenPositions(this, url, { type, subType: 'linear' }),
        isWanted: this.safeBool(params, 'fetchPositionsSnapshot'),
        isAwaited: this.safeBool(params, 'awaitPositionsSnapshot'),
      },
    );
  }

  private async openAccount(
    methodName: string,
    market: Market | undefined,
    params: Dict,
    usualType?: string,
  ) {
    const socket = this.socketOf(methodName, market, params, usualType);
    // Inverse swaps have a public socket, so socketOf lets them through; they must be stopped
    // here, before a key is requested.
    if (socket.family === 'inverse') {
      throw new NotSupported(`${this.id} ${methodName} is not supported for inverse swap markets yet`);
    }
    const type = socket.family === 'spot' ? 'spot' : 'swap';
    // The key makes this address differ from the public one, so account events have a connection
    // apart from market data. typeOn reads only what precedes the question mark, and the key
    // cannot mislead it.
    const url = `${socket.url}?listenKey=${await this.authenticate()}`;
    connectAccount(this, url, type);
    return { type, url };
  }

  /** A request without a channel goes out as it is; without a request, nothing does. */
  private watchAccount(url: string, feeds: Feed[], request?: Dict) {
    // On a swap connection orders, trades, balance and positions all share the topic
    // "swap:private"; on spot each channel has its own.
    const topics = feeds.map((feed) => ({ ...feed, name: request?.dataType ?? 'swap:private' }));
    const build = (_topics: unknown, id: RequestId) => (request!.dataType ? { id, ...request } : request);
    return this.subscribeTopics(url, topics, request && build);
  }

  /** Gives the listen key, which serves both accounts. Named by its host, one of the sandbox stays apart. */
  authenticate(): Promise<string> {
    // Watching both spot and swap asks for the key under the same name, so both addresses carry
    // the same key.
    return this.streamKey(this.urls.api.user, {
      obtain: async () => this.safeString(await this.userAuthPrivatePostUserDataStream(), 'listenKey'),
      renew: (listenKey) => this.userAuthPrivatePutUserDataStream({ listenKey }),
      renewEveryMs: this.safeInteger(this.options, 'listenKeyRefreshRate', 3_600_000),
    });
  }

  override handleMessage(client: StreamClient, message: any) {
    // Comes first because a ping may be plain text, which the next line would drop unanswered.
    if (message === 'Ping' || message.ping !== undefined) return this.pong(client, message);
    // Refusals are taken out before routing, so no handler below sees a frame with an error code.
    if (!this.isDictionary(message) || this.handleErrorMessage(client, message)) return;
    const channel = this.safeString(message, 'dataType', '');
    // A frame without a channel has the empty string here, matches nothing and goes on to the
    // event names.
    const handler = channelHandlers.find(([part]) => channel.includes(part))?.[1];
    if (handler) return this[handler](client, message);
    switch (message.e ?? message.data?.e) {
      case 'ACCOUNT_UPDATE':
        // One event tells of both balances and positions, so both handlers get it.
        this.handleBalance(client, message);
        return this.handlePositions(client, message);
      case 'TRADE_UPDATE':
      case 'ORDER_TRADE_UPDATE':
        return this.handleOrderUpdate(client, message);
      case '24hTicker':
        return this.handleTicker(client, message);
      case 'listenKeyExpired':
        return endExpiredKey(this, client);
      case undefined:
        // Only a frame with neither event nor channel counts as the answer to a request; others
        // that nothing above knows are passed over.
        if (channel === '') this.answerRequest(client, message.id);
    }
  }

  /** Tells whether the frame is a refusal. One that names no request of ours concerns everybody. */
  handleErrorMessage(client: StreamClient, message: Dict): boolean {
    // A missing code counts as "0", since ordinary data frames need not have one.
    const code = this.safeText(message, 'code') ?? '0';
    if (code === '0') return false;
    const error = this.matchedError(`${this.id} ${this.json(message)}`, { exact: code });
    // The first call tells whether the id belonged to a waiting request; only if not is the error
    // spread to the whole connection.
    if (!this.failRequest(client, message.id, error)) this.failRequest(client, undefined, error);
    return true;
  }

  pong(client: StreamClient, message: any) {
    // The answer mirrors the form of the ping: text for text, or a record that repeats its ping
    // and time values.
    const answer =
      message === 'Ping'
        ? 'Pong'
        : { pong: this.safeString(message, 'ping'), time: this.safeString(message, 'time') };
    // Nobody awaits the sending, so a failure is passed to the connection as a network error
    // instead of becoming an unhandled rejection.
    client.send(answer).catch((error) => {
      client.onError(new NetworkError(`${this.id} pong failed with error ${this.exceptionMessage(error)}`));
    });
  }

  handleTicker(client: StreamClient, { data }: Dict) {
    this.keepLatest(client, 'ticker', [this.parseWsTicker(data, this.marketOn(client, data?.s))]);
  }

  /** Here the capital letters are the best prices, and the small ones their volumes. */
  parseWsTicker(raw: Dict, market: Market): Ticker {
    const ticker = {
      symbol: market.symbol,
      timestamp: this.safeInteger(raw, 'C'),
      high: this.safeString(raw, 'h'),
      low: this.safeString(raw, 'l'),
      bid: this.safeString(raw, 'B'),
      bidVolume: this.safeString(raw, 'b'),
      ask: this.safeString(raw, 'A'),
      askVolume: this.safeString(raw, 'a'),
      open: this.safeString(raw, 'o'),
      last: this.safeString(raw, 'c'),
      change: this.safeString(raw, 'p'),
      // The volume of an inverse swap counts contracts.
      baseVolume: this.safeString(raw, market.inverse ? 'm' : 'v'),
      // Of linear swaps the exchange tells only a ten-thousandth of the turnover.
      quoteVolume: market.linear ? undefined : this.safeString(raw, 'q'),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  handleTrades(client: StreamClient, { dataType, data }: Dict) {
    const market = this.marketOn(client, marketIdOf(dataType));
    // Wrapping and flattening lets a single trade and a list of trades take the same path.
    this.keepRecords(client, 'trades', this.parseTrades(this.recordsOf([data].flat()), market));
  }

  /** Every frame is the whole book. */
  handleOrderBook(client: StreamClient, message: Dict) {
    const { dataType, data } = message;
    // Without a book in the frame, the one kept so far stays as it is.
    if (!this.isDictionary(data)) return;
    const market = this.marketOn(client, data.symbol ?? marketIdOf(dataType));
    // One level shows the format of all; asks are tried when there are no bids. The pair ["100",
    // "2"] is read by 0 and 1, the record {p: "100", a: "2"} by "p" and "a". With both sides empty
    // the choice makes no difference.
    const level = data.bids?.[0] ?? data.asks?.[0];
    this.replaceBook(client, 'orderbook', market.symbol, {
      bids: data.bids,
      asks: data.asks,
      // Inverse swaps are documented with pairs and with records.
      keys: this.isDictionary(level) ? ['p', 'a'] : [0, 1],
      timestamp: this.safeInteger2(data, 'timestamp', 'ts') ?? this.safeInteger2(message, 'timestamp', 'ts'),
      nonce: this.safeInteger(data, 'lastUpdateId'),
    });
  }

  /** Linear swaps send a list of candles, inverse ones a single one, and spot wraps its one. */
  handleOHLCV(client: StreamClient, { dataType, data, s }: Dict) {
    const market = this.marketOn(client, s ?? marketIdOf(dataType));
    const type = typeOn(client);
    const raws = this.recordsOf([type === 'swap' ? data : data?.K].flat());
    // "BTC-USDT@kline_60min" gives "60min", which the spot table turns back into "1h". The table
    // has to be that of the connection's type, as in watchOHLCV.
    const interval = dataType.slice(dataType.lastIndexOf('_') + 1);
    const timeframe = this.findTimeframe(interval, this.options[type].timeframes);
    this.keepCandles(client, 'ohlcv', market.symbol, timeframe, this.parseWsOHLCVs(raws, market));
  }

  override parseWsOHLCV(raw: Dict, market?: Market): OHLCV {
    // Spot and inverse candles have their time under "t", linear ones under "T"; without a market
    // the linear form is assumed.
    return parseCandleEvent(this, raw, market?.spot || market?.inverse ? 't' : 'T');
  }

  handleOrderUpdate(client: StreamClient, message: Dict) {
    // The order lies under "data" or under "o", depending on the event; a frame without a symbol
    // in it is ignored.
    const raw = this.safeDict2(message, 'data', 'o');
    if (raw?.s === undefined) return;
    // Where a swap's event does not tell the amount of the fill, the last one makes a trade of the whole order.
    const isTold = typeOn(client) === 'spot' || raw.l !== undefined;
    // A swap event without "l" makes no trade while the order is PARTIALLY_FILLED and one when it
    // is FILLED. With "l" told, or on spot, every TRADE event makes one. The order itself is
    // stored in each case.
    if (raw.x === 'TRADE' && (isTold || raw.X === 'FILLED')) this.handleMyTrades(client, raw);
    this.handleOrder(client, raw);
  }

  handleOrder(client: StreamClient, raw: Dict) {
    this.keepRecords(client, 'orders', [this.parseOrder(raw, this.marketOn(client, raw.s, '-'))]);
  }

  handleMyTrades(client: StreamClient, raw: Dict) {
    this.keepRecords(client, 'myTrades', [this.parseTrade(raw, this.marketOn(client, raw.s, '-'))]);
  }

  handleBalance(client: StreamClient, message: Dict) {
    const entries = this.safeRecords(message.a, 'B');
    const balance = { info: entries, timestamp: this.safeInteger2(message, 'T', 'E') };
    for (const raw of entries) {
      const [wallet, used] = [this.safeString(raw, 'wb'), this.safeText(raw, 'lk')];
      // A swap entry {wb: "100"} without a locked amount gives a total of 100, whereas {wb: "100",
      // lk: "5"} gives 100 free and 5 used. On spot the wallet amount is the free one even where
      // "lk" is absent.
      const isTotal = used === undefined && typeOn(client) === 'swap';
      const entry = isTotal ? { total: wallet } : { free: wallet, used };
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'a')), {
        info: raw,
        ...entry,
      });
    }
    this.keepBalance(client, balanceStream(typeOn(client)), balance);
  }

  handlePositions(client: StreamClient, message: Dict) {
    const positions = positionsOfEvent(this, message, (raw) => this.parseWsPosition(raw));
    this.keepPositions(client, 'positions', positions);
  }

  parseWsPosition(raw: Dict, market?: Market): Position {
    // Only an isolated position has collateral of its own here; for others it stays undefined.
    const collateral = raw.mt === 'isolated' ? this.safeNumber(raw, 'iw') : undefined;
    // The type is fixed to "swap", because the same id may also belong to a spot market.
    const own = this.safeMarket(this.safeString(raw, 's'), market, '-', 'swap');
    // The symbol and collateral come after the spread so that they replace those of the parsed
    // entry.
    return { ...parsePositionEntry(this, raw, market), symbol: this.symbolOfPosition(own), collateral };
  }

  /** A spot market and a linear swap may have the same id: the connection tells which is meant. */
  private marketOn(client: StreamClient, id: Str, delimiter?: string): Market {
    return this.safeMarket(id, undefined, delimiter, typeOn(client));
  }
}

/** The addresses of swaps, and only they, have that word before the listen key. */
const typeOn = ({ url }: StreamClient) => (/^[^?]*swap/.test(url) ? 'swap' : 'spot');

/**
 * "BTC-USDT@trade" gives "BTC-USDT"; a channel without "@" comes back whole.
 */
const marketIdOf = (channel: string) => channel.split('@')[0];
