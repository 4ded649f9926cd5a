/*
 * Streams public market data and the user's orders over two connections and turns the frames into
 * unified records. A watch method hands the base class a callback that names the channels, and
 * watchTopics sends one JSON-RPC message per channel. Public topics use the address with the
 * binary schema in its query, orders the plain address after a login. Binary frames are decoded by
 * the layouts into the shape of the JSON notifications, so handleMessage treats both alike and
 * picks a handler by the first word of the channel. The handler files its result under the key
 * that the watch method uses, such as 'trades' or 'orderbook'.
 */
import { lacks, supports } from '../base/capabilities.ts';
import { BadRequest, ExchangeError } from '../base/errors.ts';
import type { Dict, FundingRate, Int, Market, Order, Str, Strings, Trade } from '../base/records.ts';
import type { Feed, Topic } from '../base/ws/feeds.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import { paradex as paradexRest } from '../exchanges/paradex/index.ts';
import {
  decimalAt,
  integerAt,
  readBinaryFrame,
  shortAt,
  timeAt,
  wordAt,
  type BinaryLayout,
} from '../protocols/streams/simpleBinary.ts';

/** By what stands before the first point of a channel. */
const handlers = {
  trades: 'handleTrade',
  order_book: 'handleOrderBook',
  markets_summary: 'handleTicker',
  orders: 'handleOrder',
  funding_data: 'handleFundingRate',
} as const;

/** Asks for public data in the one form in which it is served. */
const binarySchema = 'sbeSchemaId=1&sbeSchemaVersion=1';

/**
 * The side is not read from the bytes of a level: it is fixed by which of the two groups the level
 * stands in. Both groups end up under `inserts`, and handleOrderBook needs this member to split
 * them again.
 */
const levelsOf = (side: string) => ({ side: () => side, price: decimalAt(0), size: decimalAt(8) });

/** The binary frames by their template. Their members have the names and the units of the JSON interface. */
const layouts: { [template: number]: BinaryLayout } = {
  1: {
    channel: 'trades',
    // The number at 16 is the trade's id cut off.
    block: {
      side: wordAt(24, { 1: 'BUY', 2: 'SELL' }),
      price: decimalAt(25),
      size: decimalAt(33),
      created_at: timeAt(41),
    },
    texts: ['market', 'id'],
  },
  3: {
    channel: 'order_book',
    block: { last_updated_at: timeAt(0), seq_no: integerAt(8) },
    lists: { inserts: [levelsOf('BUY'), levelsOf('SELL')] },
    texts: ['market'],
  },
  4: {
    channel: 'markets_summary',
    block: {
      created_at: timeAt(0),
      mark_price: decimalAt(16),
      underlying_price: decimalAt(24),
      last_traded_price: decimalAt(32),
      volume_24h: decimalAt(40),
      open_interest: decimalAt(48),
      funding_rate: decimalAt(56),
      bid: decimalAt(64),
      ask: decimalAt(72),
      total_volume: decimalAt(80),
      price_change_rate_24h: decimalAt(88),
    },
    texts: ['symbol'],
  },
  5: {
    channel: 'funding_data',
    block: {
      funding_rate: decimalAt(16),
      funding_index: decimalAt(24),
      created_at: timeAt(32),
      funding_premium: decimalAt(40),
      funding_rate_8h: decimalAt(48),
      funding_period_hours: shortAt(56),
    },
    texts: ['market'],
  },
};

/**
 * Paradex speaks JSON-RPC. Public data comes in binary frames, on a connection of its own; the token of the REST side logs
 * in the one for orders.
 */
export class paradex extends paradexRest {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: {
        ...supports(`
          ws watchFundingRate watchFundingRates watchOrderBook watchOrders watchTicker watchTickers watchTrades`),
        ...lacks('watchBalance watchOHLCV watchTradesForSymbols'),
      },
      urls: {
        api: { ws: 'wss://ws.api.prod.{hostname}/v1' },
        test: { ws: 'wss://ws.api.testnet.{hostname}/v1' },
      },
      options: { decompressBinary: false },
    });
  }

  /** Without a symbol, the trades of whichever market trades next. */
  override async watchTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Trade[]> {
    // With a symbol the channel is `trades.` and the market's id, without one it is `trades.ALL`.
    // Both may be open at once, which is why handleTrade looks for doubles.
    const subscribe = (feeds: Feed[]) => this.watchChannel(feeds, channelOf('trades', feeds), params);
    return this.watchRecords('trades', symbol, since, limit, subscribe, { orAll: true });
  }

  /** Every frame is a whole book of up to 15 levels. */
  override async watchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    return this.watchBooks('orderbook', symbol, limit, (feeds) => {
      // For a market with the id X this gives `order_book.X.snapshot@15@100ms`. handleMessage
      // looks only at what precedes the first point, so the rest may change without touching the
      // handlers.
      const channel = `${channelOf('order_book', feeds)}.snapshot@15@100ms`;
      // Marks the feed as one whose frames are all snapshots. This goes with handleOrderBook,
      // which replaces the book on every frame and never merges.
      return this.watchChannel([{ ...feeds[0]!, snapshot: 'always' }], channel, params);
    });
  }

  override async watchTickers(symbols?: Strings, params: Dict = {}) {
    const subscribe = (feeds: Feed[]) => this.watchChannel(feeds, 'markets_summary', params);
    return this.watchLatestForSymbols('ticker', symbols, subscribe, { orAll: true });
  }

  override async watchFundingRates(symbols?: Strings, params: Dict = {}) {
    // Unlike tickers, which share one channel, funding rates have a channel per market. So each
    // feed gets a name of its own here instead of passing through watchChannel.
    const subscribe = (feeds: Feed[]) => this.watchTopics(feeds.map(fundingTopicOf), params);
    return this.watchLatestForSymbols<FundingRate>('fundingRate', symbols, subscribe, { orAll: true });
  }

  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords<Order>('orders', symbol, since, limit, async (feeds) => {
      // The login must be complete before the subscription goes out, and both must use the same
      // address: the token admits just the connection on which it was sent.
      await this.authenticate();
      return this.watchChannel(feeds, channelOf('orders', feeds), params, this.streamUrl());
    });
  }

  authenticate(params: Dict = {}) {
    // The id given to the callback has to be in the message, since the reply to a login names no
    // channel and is matched by that id. The REST token is fetched inside the callback, when a
    // login message is really to be built.
    return this.loginOnce(this.streamUrl(), async (id) => {
      const bearer = await this.authenticateRest();
      return this.deepExtend({ jsonrpc: '2.0', id, method: 'auth', params: { bearer } }, params);
    });
  }

  /**
   * Gives all the feeds one channel name. Without `url` the topics go to the public connection,
   * because an undefined argument lets the default of watchTopics apply.
   */
  private watchChannel(feeds: Omit<Topic, 'name'>[], channel: string, params: Dict, url?: string) {
    const topics = feeds.map((feed) => ({ ...feed, name: channel }));
    return this.watchTopics(topics, params, url);
  }

  private watchTopics(topics: Topic[], params: Dict, url = `${this.streamUrl()}?${binarySchema}`) {
    // Reads just the first topic of a batch, so `perMessage: 1` below is required: with larger
    // batches the other topics would never be asked for.
    const build = ([topic]: Topic[]) =>
      this.deepExtend({ jsonrpc: '2.0', method: 'subscribe', params: { channel: topic!.name } }, params);
    return this.subscribeTopics(url, topics, build, { perMessage: 1 });
  }

  private streamUrl(): string {
    return this.implodeHostname(this.urls.api.ws);
  }

  /**
   * Wraps the decoded frame in `params`, where handleMessage looks for `channel` and `data`. With
   * neither `error` nor `result` in it, the frame passes straight on to the handlers.
   */
  override decodeBinaryFrame(bytes: Uint8Array): Dict {
    return { params: readBinaryFrame(bytes, layouts) };
  }

  override handleMessage(client: StreamClient, message: Dict) {
    // Errors come first, then replies, then data, as replies lack the `params` that the data
    // branch reads.
    if (!this.handleErrorMessage(client, message)) return;
    if (message.result !== undefined) return this.handleAuthenticationMessage(client, message);
    const kind = this.safeString(message.params, 'channel', '').split('.')[0]!;
    // The own-property test keeps a channel word such as `constructor` from being found on the
    // prototype. Unknown channels and frames without a data object are dropped silently.
    if (!Object.hasOwn(handlers, kind) || !this.isDictionary(message.params.data)) return;
    this[handlers[kind as keyof typeof handlers]](client, message);
  }

  /** Tells whether the frame is free of errors. Only the login has an id: any other refusal concerns everybody. */
  handleErrorMessage(client: StreamClient, { id, error }: Dict): boolean {
    if (!this.isDictionary(error)) return true;
    // A refusal with a code is reported as a bad request, one without a code as a general exchange
    // error.
    const ErrorClass = error.code === undefined ? ExchangeError : BadRequest;
    const refusal = new ErrorClass(`${this.id} ${this.json(error)}`);
    // The second call runs only if no request was found under the id. It passes undefined to reach
    // everybody.
    if (!this.failRequest(client, id, refusal)) this.failRequest(client, undefined, refusal);
    return false;
  }

  /** The reply to a subscription names its channel, that to the login its id. */
  handleAuthenticationMessage(client: StreamClient, { id, result }: Dict) {
    if (this.isDictionary(result)) this.answerRequest(client, result.channel ?? id);
  }

  handleTrade(client: StreamClient, { params }: Dict) {
    const trade = this.parseTrade(params.data);
    const { id, symbol } = trade;
    // With the channel of all markets beside that of its own, a trade comes twice.
    const isDoubled = id && this.topicOf(client, 'trades') && this.topicOf(client, 'trades', symbol);
    // The search starts at the newest trade, as the twin usually came just before. A trade without
    // an id cannot be compared and is always kept.
    if (isDoubled && this.trades[symbol!]?.findLast((kept: Trade) => kept.id === id)) return;
    this.keepRecords(client, 'trades', [trade]);
  }

  handleOrderBook(client: StreamClient, { params: { data } }: Dict) {
    // A frame without a list of levels leaves the present book as it is, whereas an empty list
    // replaces it with an empty one.
    if (!Array.isArray(data.inserts)) return;
    const levels = this.recordsOf(data.inserts);
    this.replaceBook(client, 'orderbook', this.safeSymbol(this.safeString(data, 'market')), {
      bids: levels.filter(({ side }) => side === 'BUY'),
      asks: levels.filter(({ side }) => side !== 'BUY'),
      keys: ['price', 'size'],
      timestamp: this.safeInteger(data, 'last_updated_at'),
      nonce: this.safeInteger(data, 'seq_no'),
    });
  }

  handleTicker(client: StreamClient, { params }: Dict) {
    this.keepLatest(client, 'ticker', [this.parseTicker(params.data)]);
  }

  handleOrder(client: StreamClient, { params }: Dict) {
    const order = this.parseOrder(params.data);
    // An order that was parsed without an id is dropped, since later updates could not be matched
    // to it.
    if (order.id) this.keepRecords(client, 'orders', [order]);
  }

  handleFundingRate(client: StreamClient, { params }: Dict) {
    this.keepLatest(client, 'fundingRate', [this.parseFundingRateWs(params.data)]);
  }

  parseFundingRateWs(raw: Dict, market?: Market): FundingRate {
    // A period of 8 becomes the interval `8h`. If the period is missing, the interval stays
    // undefined instead of reading `undefinedh`.
    const hours = this.safeText(raw, 'funding_period_hours');
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'market'), market),
      timestamp: this.safeInteger(raw, 'created_at'),
      fundingRate: this.safeNumber(raw, 'funding_rate'),
      interestRate: 0,
      interval: hours && `${hours}h`,
    });
  }
}

/**
 * Without a market the name is the bare `funding_data`, not `funding_data.ALL`, so channelOf
 * cannot be used for it.
 */
const fundingTopicOf = (feed: Feed): Topic => ({
  ...feed,
  name: feed.market ? `funding_data.${feed.market.id}` : 'funding_data',
});

/**
 * Reads only the first feed, which must exist. That suffices where a subscription concerns either
 * one market or all of them.
 */
const channelOf = (kind: string, [feed]: Feed[]) => `${kind}.${feed!.market?.id ?? 'ALL'}`;
