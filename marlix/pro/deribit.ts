/*
 * Turns Deribit's JSON-RPC stream into the library's watch methods. A watch method builds channel
 * names for its feeds and passes them to the base class together with a stream key such as
 * `trades/100ms`. Incoming frames enter at handleMessage, which picks a handler by the channel's
 * name, and that handler stores the parsed data under the same key. The key is written once on the
 * watching side and once in the handler, so the two must be changed together. Private channels,
 * and public ones with the interval "raw", wait for the login before they are subscribed.
 */
import { supports } from '../base/capabilities.ts';
import { ArgumentsRequired, ExchangeError } from '../base/errors.ts';
import type { Dict, Int, Market, OHLCV, Order, Str, Strings, Ticker, Trade } from '../base/records.ts';
import type { Feed, MarketFeed, Topic } from '../base/ws/feeds.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import type { RequestId } from '../base/ws/topicTable.ts';
import { deribit as deribitRest } from '../exchanges/deribit/index.ts';

/**
 * Used where the caller names no interval for tickers, trades or books. As it is not "raw", these
 * public streams work without credentials.
 */
const USUAL_INTERVAL = '100ms';
/**
 * Compared with the length of the message's JSON text in `subscribe`; a text of exactly this
 * length still passes.
 */
const LONGEST_MESSAGE = 32_766;

/** By the first part of a channel's name; for the user's own channels by the first two. */
const handlers = {
  ticker: 'handleTicker',
  quote: 'handleBidAsk',
  book: 'handleOrderBook',
  trades: 'handleTrades',
  chart: 'handleOHLCV',
  'user.trades': 'handleMyTrades',
  'user.portfolio': 'handleBalance',
  'user.orders': 'handleOrders',
} as const;

/** In a counted book, the count 0 removes a level whatever its amount. */
const countsByAction: Dict = { new: 1, change: 1, delete: 0 };

/** Deribit streams everything over one JSON-RPC connection. The interval "raw" needs the login, also for public data. */
export class deribit extends deribitRest {
  override describe(): Dict {
    // Held in a variable because its `timeframes` are needed again below, as the option that lets
    // handleOHLCV turn a resolution back into a timeframe.
    const rest = super.describe();
    // Ten subscriptions use up the 30,000 credits, which take 3 seconds to come back, a little
    // less than the window of 3300.
    return this.deepExtend(rest, {
      has: supports(`
        ws watchBalance watchBidsAsks watchMyTrades watchOHLCV watchOHLCVForSymbols watchOrderBook
        watchOrderBookForSymbols watchOrders watchTicker watchTickers watchTrades watchTradesForSymbols`),
      urls: {
        api: { ws: 'wss://www.deribit.com/ws/api/v2' },
        test: { ws: 'wss://test.deribit.com/ws/api/v2' },
      },
      // A subscription costs 3,000 of 30,000 credits, and 10,000 come back in a second.
      streaming: { window: { maxWeight: 10, windowSize: 3300 } },
      options: {
        ws: { timeframes: rest.timeframes },
        watchTradesForSymbols: { interval: USUAL_INTERVAL },
        watchOrderBookForSymbols: {
          interval: USUAL_INTERVAL,
          useDepthEndpoint: false,
          depth: '20',
          group: 'none',
        },
        currencies: ['BTC', 'ETH', 'SOL', 'USDC'],
      },
    });
  }

  /** Reads the parameter `interval`. */
  override async watchTickers(symbols?: Strings, params: Dict = {}) {
    // Taking `interval` out of the parameters matters because what remains is merged into the
    // message that is sent.
    const [interval, rest] = this.handleParamString(params, 'interval', USUAL_INTERVAL);
    // The interval is part of the key, so the tickers of two intervals don't overwrite each other.
    // The handler rebuilds the key from the channel: `ticker.BTC-PERPETUAL.100ms` gives
    // `ticker/100ms`.
    return this.watchLatestForSymbols(`ticker/${interval}`, symbols, (feeds) =>
      this.watchMultipleWrapper('ticker', interval, feeds, rest),
    );
  }

  override async watchBidsAsks(symbols?: Strings, params: Dict = {}) {
    return this.watchLatestForSymbols('bidsasks', symbols, (feeds) => {
      // A quote channel has no interval, so these names are built here and not by
      // watchMultipleWrapper, and the stream key is the bare `bidsasks`.
      const topics = feeds.map((feed) => ({ ...feed, name: `quote.${feed.market.id}` }));
      return this.subscribe('public', topics, params);
    });
  }

  override watchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    // The added `callerMethodName` is removed again in intervalAndParams, so it does not end up in
    // the message.
    return this.watchTradesForSymbols([symbol], since, limit, { ...params, callerMethodName: 'watchTrades' });
  }

  /** Reads the parameter or option `interval`. */
  override async watchTradesForSymbols(symbols: string[], since?: Int, limit?: Int, params: Dict = {}) {
    const [interval, rest] = this.intervalAndParams('watchTradesForSymbols', params);
    return this.watchRecords(`trades/${interval}`, symbols, since, limit, (feeds) =>
      this.watchMultipleWrapper('trades', interval, feeds, rest),
    );
  }

  override watchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    return this.watchOrderBookForSymbols([symbol], limit, { ...params, callerMethodName: 'watchOrderBook' });
  }

  /** Reads the parameter or option `interval` and, with `useDepthEndpoint`, `group` and `depth`. */
  override async watchOrderBookForSymbols(symbols: string[], limit?: Int, params: Dict = {}) {
    const [interval, afterInterval] = this.intervalAndParams('watchOrderBookForSymbols', params);
    const [grouping, rest] = this.groupingAndParams(afterInterval);
    // Ungrouped, the suffix is just `100ms`; grouped, it is for instance `none.20.100ms`. The
    // interval must come last, since watchMultipleWrapper looks for "raw" at the end, and
    // handleOrderBook recognises a grouped book by the dot.
    const suffix = [...grouping, interval].join('.');
    return this.watchBooks(`orderbook/${suffix}`, symbols, limit, (feeds) =>
      this.watchMultipleWrapper('book', suffix, feeds, rest),
    );
  }

  private intervalAndParams(methodName: string, params: Dict): [interval: string, params: Dict] {
    const [interval, rest] = this.handleOptionAndParams(params, methodName, 'interval', USUAL_INTERVAL);
    // Without this, `callerMethodName` from the single-symbol methods would be merged into the
    // subscription message.
    return [interval, this.omit(rest, 'callerMethodName')];
  }

  private groupingAndParams(params: Dict): [groupAndDepth: string[], params: Dict] {
    const methodName = 'watchOrderBookForSymbols';
    const [isGrouped, afterChoice] = this.handleOptionAndParams(
      params,
      methodName,
      'useDepthEndpoint',
      false,
    );
    // An empty list adds nothing to the suffix, which leaves the interval alone in it.
    if (!isGrouped) return [[], afterChoice];
    const [group, afterGroup] = this.handleOptionAndParams(afterChoice, methodName, 'group', 'none');
    const [depth, rest] = this.handleOptionAndParams(afterGroup, methodName, 'depth', '20');
    // The order is that of the channel's name: group first, then depth.
    return [[group, depth], rest];
  }

  override async watchOHLCVForSymbols(pairs: string[][], since?: Int, limit?: Int, params: Dict = {}) {
    // Looks at the first entry alone: an empty list and a flat one such as ['BTC/USDT', '1m'] are
    // both refused here.
    if (!Array.isArray(pairs?.[0])) {
      throw new ArgumentsRequired(
        `${this.id} watchOHLCVForSymbols() requires a an array of symbols and timeframes, like  [['BTC/USDT', '1m'], ['LTC/USDT', '5m']]`,
      );
    }
    return this.watchCandlesForSymbols('ohlcv', pairs, since, limit, (feeds) => {
      // The name carries the exchange's resolution while the feed keeps the caller's timeframe.
      // handleOHLCV finds the topic again by this name and reads the timeframe from it.
      const topics = feeds.map((feed) => ({
        ...feed,
        name: `chart.trades.${feed.market.id}.${this.translate(this.timeframes, feed.timeframe)}`,
      }));
      return this.subscribe('public', topics, params);
    });
  }

  /** Reads the parameter `interval`. */
  override async watchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const { interval = 'raw', ...rest } = params;
    // The channel covers all kinds and currencies, so a symbol narrows what the caller receives,
    // not what is subscribed.
    const subscribe = (feeds: Feed[]) => this.watchPrivate([`user.trades.any.any.${interval}`], feeds, rest);
    return this.watchRecords<Trade>('myTrades', symbol, since, limit, subscribe);
  }

  /** The parameters `kind`, `currency` and `interval` choose the channel. */
  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // The three choices are taken out of the parameters so that they shape the channel's name
    // without being sent as fields. The stream key stays `orders` whatever they are, so orders
    // from differently chosen channels are kept together.
    const { kind = 'any', currency = 'any', interval = 'raw', ...rest } = params;
    return this.watchRecords<Order>('orders', symbol, since, limit, (feeds) =>
      this.watchPrivate([`user.orders.${kind}.${currency}.${interval}`], feeds, rest),
    );
  }

  /** Covers the currencies of the option `currencies`. */
  override async watchBalance(params: Dict = {}) {
    // Gives one channel for each currency, such as `user.portfolio.BTC`. The option must list a
    // currency for its balance to be streamed.
    const channels = this.safeList(this.options, 'currencies', []).map((code) => `user.portfolio.${code}`);
    return this.watchKeptBalance('balance', (feeds) => this.watchPrivate(channels, feeds, params));
  }

  /** Gives the answer to the login. */
  authenticate(params: Dict = {}) {
    // Missing credentials raise an error here, before a login message is built.
    this.checkRequiredCredentials();
    return this.loginOnce(this.urls.api.ws, (id) => {
      // One reading of the clock serves as timestamp and nonce. The signed text has to contain the
      // same two values as the fields sent below, so neither may be computed a second time.
      const timestamp = this.milliseconds();
      const nonce = String(timestamp);
      const signature = this.hmac(`${timestamp}\n${nonce}\n`, this.secret!, this.sha256);
      const login = {
        grant_type: 'client_signature',
        client_id: this.apiKey,
        timestamp,
        signature,
        nonce,
        data: '',
      };
      // Extra parameters are spread last and at the top level, so they can replace the fields
      // before them.
      return { jsonrpc: '2.0', id, method: 'public/auth', params: login, ...params };
    });
  }

  /** Subscribes the channel "name.instrument.suffix" of each feed; a suffix ends with the interval. */
  async watchMultipleWrapper(name: string, suffix: string, feeds: MarketFeed[], params: Dict) {
    // A grouped suffix such as `none.20.raw` counts too. The login must be finished before the
    // subscription goes out, as the exchange ties it to the connection.
    if (suffix.endsWith('raw')) await this.authenticate();
    const topics = feeds.map((feed) => ({ ...feed, name: `${name}.${feed.market.id}.${suffix}` }));
    return this.subscribe('public', topics, params);
  }

  private async watchPrivate(channels: string[], feeds: Feed[], params: Dict) {
    await this.authenticate(params);
    // Pairs each feed with each channel. For the balance, one feed and four currencies become four
    // topics that share the feed's other fields, so a frame on any of the four serves the same
    // waiting caller.
    const topics = feeds.flatMap((feed) => channels.map((name) => ({ ...feed, name })));
    return this.subscribe('private', topics, params);
  }

  private subscribe(access: 'public' | 'private', topics: Topic[], params: Dict) {
    // The channels are taken from the topics that the base class hands to this callback, not from
    // the full list passed in.
    return this.subscribeTopics(this.urls.api.ws, topics, (added, id) => {
      const channels = added.map(({ name }) => name);
      // A deep merge lets a caller add fields inside `params` without losing `channels`.
      const message = this.deepExtend(
        { jsonrpc: '2.0', method: `${access}/subscribe`, params: { channels }, id },
        params,
      );
      // The check runs on the finished message, after the caller's parameters are merged in, and
      // an overlong one raises an error instead of being returned for sending.
      if (this.json(message).length <= LONGEST_MESSAGE) return message;
      throw new ExchangeError(
        `${this.id} requested subscription length over limit, try to reduce symbols amount`,
      );
    });
  }

  /**
   * Errors are tested first, then channel frames, then the two kinds of answers: a login is known
   * by its access token, a subscription by a result that is a list. Other messages are ignored.
   */
  override handleMessage(client: StreamClient, message: Dict) {
    if (!this.isDictionary(message)) return;
    const { id, error, result, params } = message;
    if (error) {
      const exact = this.safeString(error, 'code');
      const text = `${this.id} ${this.json(error)}`;
      // The table of exceptions is flat, so it is passed as the `exact` part; a code that it lacks
      // becomes a plain ExchangeError.
      const refusal = this.matchedError(text, { exact }, ExchangeError, { exact: this.exceptions });
      // An error that belongs to a known request fails that request alone; otherwise it is raised
      // for the whole connection.
      if (!this.failRequest(client, id, refusal)) throw refusal;
    } else if (params?.channel && params.data) {
      // `trades.BTC-PERPETUAL.100ms` is looked up as `trades`, but `user.trades.any.any.raw` as
      // `user.trades`, which keeps the user's own trades apart from the public ones.
      const [first, second] = params.channel.split('.', 2);
      const handler = handlers[(first === 'user' ? `user.${second}` : first) as keyof typeof handlers];
      if (handler) this[handler](client, message);
    } else if (result?.access_token) {
      this.handleAuthenticationMessage(client, message);
    } else if (Array.isArray(result)) {
      this.handleGrants(client, id, result);
    }
  }

  /** The answer to a subscription lists the granted channels; names of currencies may come back in small letters. */
  private handleGrants(client: StreamClient, id: RequestId, channels: unknown[]) {
    // Both sides of the comparison are put in small letters, here and in isGranted; otherwise
    // `user.portfolio.BTC` would look refused when it comes back as `user.portfolio.btc`.
    const granted = new Set(channels.map((name) => String(name).toLowerCase()));
    const isGranted = ({ name }: Topic) => granted.has(name.toLowerCase());
    this.answerRequest(client, isGranted);
    // What this request asked for and did not get fails topic by topic, so one refused channel
    // leaves the granted ones working.
    for (const subscription of client.topics.subscribedAs(id)) {
      if (isGranted(subscription.topic)) continue;
      const error = new ExchangeError(`${this.id} did not grant the channel ${subscription.topic.name}`);
      this.failSubscriptions(client, [subscription], error);
    }
  }

  handleAuthenticationMessage(client: StreamClient, message: Dict) {
    // Passing the message along is what gives callers of `authenticate` the exchange's answer.
    this.answerRequest(client, 'authenticated', message);
  }

  handleTicker(client: StreamClient, { params: { channel, data } }: Dict) {
    this.keepLatest(client, `ticker/${suffixOf(channel)}`, [this.parseTicker(data)]);
  }

  handleBidAsk(client: StreamClient, { params: { data } }: Dict) {
    this.keepLatest(client, 'bidsasks', [this.parseWsBidAsk(data)]);
  }

  parseWsBidAsk(raw: Dict, market?: Market): Ticker {
    // Prices and amounts stay strings here and are left to safeTicker to convert.
    const ticker = {
      symbol: this.safeSymbol(this.safeString(raw, 'instrument_name'), market),
      timestamp: this.safeInteger(raw, 'timestamp'),
      ask: this.safeString(raw, 'best_ask_price'),
      askVolume: this.safeString(raw, 'best_ask_amount'),
      bid: this.safeString(raw, 'best_bid_price'),
      bidVolume: this.safeString(raw, 'best_bid_amount'),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  handleTrades(client: StreamClient, { params: { channel, data } }: Dict) {
    // The market comes from the channel's second part, so it is known before any trade is parsed.
    const market = this.safeMarket(channel.split('.')[1]);
    const trades = this.recordsOf(data).map((raw) => this.parseTrade(raw, market));
    this.keepRecords(client, `trades/${suffixOf(channel)}`, trades);
  }

  /** The first frame of a channel fills its book, and the later ones change it; those of a grouped one are all whole. */
  handleOrderBook(client: StreamClient, { params: { channel, data } }: Dict) {
    // For `book.BTC-PERPETUAL.none.20.100ms` this is `none.20.100ms`, the same text from which
    // watchOrderBookForSymbols made its key.
    const suffix = suffixOf(channel);
    const stream = `orderbook/${suffix}` as const;
    const symbol = this.safeSymbol(this.safeString(data, 'instrument_name'));
    const timestamp = this.safeInteger(data, 'timestamp');
    const nonce = this.safeInteger(data, 'change_id');
    const update = { bids: levelsOf(data.bids), asks: levelsOf(data.asks), timestamp, nonce };
    const isGrouped = suffix.includes('.');
    // Whether a book is held decides how an ungrouped frame is read, so a held book must be
    // dropped before a fresh first frame can be accepted.
    if (isGrouped || !this.bookOf(client, stream, symbol)) {
      this.replaceBook(client, stream, symbol, { ...update, kind: 'counted' });
      return;
    }
    const previous = this.safeInteger(data, 'prev_change_id');
    this.updateBook(client, stream, symbol, {
      ...update,
      // With a book at change 100, a frame whose previous change is 100 follows it, while one that
      // names 103 shows that frames were lost. A frame without a previous change is accepted as
      // the next.
      follows: (last) => (previous === undefined || previous === last ? 'next' : 'gap'),
    });
  }

  /** On this connection, the next change would pass for a whole book. */
  override onBookDropped(client: StreamClient, _topic: Topic, error: Error) {
    // With no book held, handleOrderBook would store a mere change as the full book. The error
    // therefore goes to the whole client and not just to this book.
    client.onError(error);
  }

  /** Frames name a resolution; the caller of one that the table lacks gets its candles under that name. */
  handleOHLCV(client: StreamClient, { params: { channel, data } }: Dict) {
    // `chart.trades.BTC-PERPETUAL.60` splits into four parts, of which the last two are used.
    const [, , marketId, resolution] = channel.split('.');
    // The subscription knows the timeframe that the caller asked for, so it comes before the
    // reverse lookup in the table.
    const timeframe =
      client.subscriptions[channel]?.timeframe ?? this.findTimeframe(resolution, this.options.ws?.timeframes);
    this.keepCandles(client, 'ohlcv', this.safeSymbol(marketId), timeframe, [this.parseWsOHLCV(data)]);
  }

  override parseWsOHLCV(raw: Dict, _market?: Market): OHLCV {
    // The order of the keys is that of the candle's positions after the time, so it must not
    // change.
    const values = ['open', 'high', 'low', 'close', 'volume'].map((key) => this.safeNumber(raw, key));
    return [this.safeInteger(raw, 'tick'), ...values] as OHLCV;
  }

  handleMyTrades(client: StreamClient, { params: { data } }: Dict) {
    this.keepRecords(client, 'myTrades', this.parseTrades(data));
  }

  /** The interval "raw" sends single orders, the others lists. */
  handleOrders(client: StreamClient, { params: { data } }: Dict) {
    // Wrapping and then flattening turns a single order into a list of one and leaves a list as it
    // was.
    this.keepRecords(client, 'orders', this.parseOrders([data].flat()));
  }

  handleBalance(client: StreamClient, { params: { data } }: Dict) {
    this.keepBalance(client, 'balance', this.parseBalance(data));
  }
}

/** What follows the instrument in a channel's name. */
const suffixOf = (channel: string) => channel.slice(channel.indexOf('.', channel.indexOf('.') + 1) + 1);

/** A change names its action first; a grouped book has levels of price and amount alone. */
function levelsOf(levels: any[][] | undefined) {
  // ['new', 100, 5] becomes [100, 5, 1] and ['delete', 100, 0] becomes [100, 0, 0]; the grouped
  // level [100, 5] is first read as ['new', 100, 5]. Levels with an unknown action are left out,
  // and a missing side stays undefined.
  return levels
    ?.map((level) => (level?.length === 2 ? ['new', ...level] : level))
    .filter((change) => change?.[0] in countsByAction)
    .map(([action, price, amount]) => [price, amount, countsByAction[action]]);
}
