/*
 * Streams Bitrue order books, perpetual market data, balances and orders over websockets, on top
 * of the inherited exchange class. Public requests become a channel name that is both sent in the
 * subscribe message and used as the topic name, so handleChannel can find the market of a frame
 * again by its channel. Private requests first obtain a listen key, which is part of the address,
 * and their frames are told apart by the field `e`. Handlers store what they parse under the key
 * that the matching watch method waits on. Quantities of perpetuals arrive in contracts and are
 * converted to amounts on the way.
 */
import { lacks, supports } from '../base/capabilities.ts';
import type { Endpoints } from '../base/endpoints.ts';
import { NotSupported } from '../base/errors.ts';
import { Precise } from '../base/precise.ts';
import type { Dict, Int, Market, Num, OHLCV, Order, Str, Ticker, Trade } from '../base/records.ts';
import type { Feed, MarketFeed, Topic } from '../base/ws/feeds.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import { bitrue as bitrueRest } from '../exchanges/bitrue/index.ts';
import { replyToPing } from '../protocols/streams/pingReply.ts';

/**
 * Declares the operations behind the listen key: one to create it and, with the key in the path,
 * one to extend and one to delete it. The same object supplies the types of the generated methods
 * and, through describe, the definitions used at run time, so both change together.
 */
const api = {
  open: {
    v1: {
      private: {
        post: { 'poseidon/api/v1/listenKey': 1 },
        put: { 'poseidon/api/v1/listenKey/{listenKey}': 1 },
        delete: { 'poseidon/api/v1/listenKey/{listenKey}': 1 },
      },
    },
  },
} as const;

/**
 * Read in both directions: watchOHLCV turns "1h" into "60min" for the channel, and handleOHLCV
 * turns it back. A value must not contain an underscore, since handleOHLCV takes only what follows
 * the last one in the channel name.
 */
const futuresTimeframes = {
  '1m': '1min',
  '5m': '5min',
  '15m': '15min',
  '30m': '30min',
  '1h': '60min',
  '2h': '2h',
  '4h': '4h',
  '1d': '1day',
  '1w': '1week',
};

/** By the first of these that a frame's channel contains: that of trades ends in "_ticker" too. */
const channelHandlers = [
  ['_depth_step', 'handleOrderBook'],
  ['_trade_ticker', 'handleTrades'],
  ['_kline_', 'handleOHLCV'],
  ['_ticker', 'handleTicker'],
] as const;

/**
 * Numeric keys of an object are strings in JavaScript, so the codes that parseWsOrder reads as
 * text match them. Codes 1 and 3 both count as limit orders.
 */
const orderTypes = { 1: 'limit', 2: 'market', 3: 'limit' };
/**
 * Several codes share a status: 0, 1, 3 and 7 all leave the order open, 2 closes it and 4 cancels
 * it.
 */
const orderStatuses = { 0: 'open', 1: 'open', 2: 'closed', 3: 'open', 4: 'canceled', 7: 'open' };

/** Gives the operations of the listen key their types; adds no members. */
export interface BitrueStreamApi extends Endpoints<typeof api> {}
/**
 * TypeScript merges this class with the interface of the same name, which is how `bitrue` can call
 * openV1PrivatePostPoseidonApiV1ListenKey and its siblings with checked types.
 */
export class BitrueStreamApi extends bitrueRest {}

/** Bitrue has a connection for spot books, one for perpetuals, and one with a listen key for the account. */
export class bitrue extends BitrueStreamApi {
  /**
   * The refresh rate is in milliseconds, so the listen key is due for renewal every 30 minutes.
   * The timeframes are put into the options because both watchOHLCV and handleOHLCV read them from
   * there.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: {
        ...supports('ws watchBalance watchOHLCV watchOrderBook watchOrders watchTicker watchTrades'),
        ...lacks('watchMyTrades', 'watchTickers'),
      },
      urls: {
        api: {
          open: 'https://open.bitrue.com',
          ws: {
            public: 'wss://ws.bitrue.com/market/ws',
            futurePublic: 'wss://fmarket-ws.bitrue.com/kline-api/ws',
            private: 'wss://wsapi.bitrue.com',
          },
        },
      },
      api,
      options: { listenKeyRefreshRate: 1_800_000, ws: { gunzip: true }, futuresTimeframes },
    });
  }

  /** Amounts of perpetuals are not counted in contracts. */
  override async watchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    const subscribe = ([feed]: MarketFeed[]) => {
      // Both names, once prefixed by watchPublic, contain "_depth_step", which is what sends their
      // frames to handleOrderBook.
      const channel = feed!.market.swap ? 'depth_step0' : 'simple_depth_step0';
      return this.watchPublic(channel, { ...feed!, snapshot: 'always' }, params);
    };
    return this.watchBooks('orderbook', symbol, limit, subscribe, params);
  }

  /** Only for perpetuals. */
  override async watchTicker(symbol: string, params: Dict = {}) {
    // The check sits inside the callback because the market is known only there, from the feed. It
    // runs before watchPublic, so nothing is subscribed for a spot market.
    return this.watchLatest('ticker', symbol, ([feed]) => {
      this.requireSwap('watchTicker', feed!);
      return this.watchPublic('ticker', feed!, params);
    });
  }

  /** Only for perpetuals; amounts are not counted in contracts. */
  override async watchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords('trades', symbol, since, limit, ([feed]) => {
      this.requireSwap('watchTrades', feed!);
      return this.watchPublic('trade_ticker', feed!, params);
    });
  }

  /** Only for perpetuals, and the timeframes of the option `futuresTimeframes`. */
  override async watchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchCandles('ohlcv', symbol, timeframe, since, limit, ([feed]) => {
      this.requireSwap('watchOHLCV', feed!);
      // The timeframe "1h" leads to the kind "kline_60min". One without an entry, such as "3m", is
      // refused here, before it could become part of a channel name.
      const interval = this.safeString(this.options.futuresTimeframes, timeframe);
      if (interval === undefined) {
        throw new NotSupported(`${this.id} watchOHLCV does not support timeframe ${timeframe}`);
      }
      return this.watchPublic(`kline_${interval}`, feed!, params);
    });
  }

  override async watchBalance(params: Dict = {}) {
    return this.watchKeptBalance('balance', (feeds) =>
      this.watchPrivate('user_balance_update', feeds, params),
    );
  }

  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords<Order>('orders', symbol, since, limit, (feeds) =>
      this.watchPrivate('user_order_update', feeds, params),
    );
  }

  private requireSwap(methodName: string, { market }: MarketFeed): void {
    if (!market.swap) throw new NotSupported(`${this.id} ${methodName} is only supported for swap markets`);
  }

  /**
   * Builds the channel from the market: a perpetual of BTC and USDT with the kind "ticker" gives
   * "market_e_btcusdt_ticker", while a spot market uses its id in lower case without the "e_".
   * Perpetuals and spot markets also go to different addresses. `params` is merged into the
   * subscribe message last, so a caller can add to it or override it.
   */
  private watchPublic(kind: string, feed: MarketFeed & Partial<Topic>, params: Dict) {
    const { market } = feed;
    const cb_id = market.swap ? `e_${pairOf(market)}` : market.id.toLowerCase();
    const channel = `market_${cb_id}_${kind}`;
    const url = this.urls.api.ws[market.swap ? 'futurePublic' : 'public'];
    return this.subscribeTopics(url, [{ ...feed, name: channel }], () =>
      this.deepExtend({ event: 'sub', params: { cb_id, channel } }, params),
    );
  }

  /**
   * The address has to be awaited first, as it contains the listen key. All feeds get the channel
   * as their topic name, so it is the same whatever symbol was asked for.
   */
  private async watchPrivate(channel: string, feeds: Feed[], params: Dict) {
    const topics = feeds.map((feed) => ({ ...feed, name: channel }));
    return this.subscribeTopics(await this.authenticate(), topics, () =>
      this.deepExtend({ event: 'sub', params: { channel } }, params),
    );
  }

  /** The address of the private stream, with its listen key. */
  async authenticate(params: Dict = {}): Promise<string> {
    // streamKey is given one function to obtain a key and another to renew the one in use. Renewal
    // extends the same key, so the address built from it below stays valid.
    const listenKey = await this.streamKey('listenKey', {
      obtain: async () => {
        const response = await this.openV1PrivatePostPoseidonApiV1ListenKey(params);
        return this.safeString(this.safeDict(response, 'data'), 'listenKey');
      },
      renew: (key) => this.keepAliveListenKey(key),
      renewEveryMs: this.safeInteger(this.options, 'listenKeyRefreshRate'),
    });
    return `${this.urls.api.ws.private}/stream?listenKey=${listenKey}`;
  }

  /**
   * The key fills the placeholder in the path of the PUT operation.
   */
  keepAliveListenKey(listenKey: string, params: Dict = {}) {
    return this.openV1PrivatePutPoseidonApiV1ListenKeyListenKey({ listenKey, ...params });
  }

  /** The private side wants pongs unasked, and never answers them. */
  override ping(client: StreamClient) {
    // Compares only the start, because the address in use continues with the path and the listen
    // key. Public connections get no message from here; there the server sends the pings, which
    // handlePing answers.
    if (!client.url.startsWith(this.urls.api.ws.private)) return undefined;
    const now = this.milliseconds();
    // No answer will come to update this, so it is set by hand; otherwise a working connection
    // would look as if it had stopped responding.
    client.lastPong = now;
    return { event: 'pong', ts: String(now) };
  }

  /**
   * Frames with a channel are market data or confirmations and are tested first. A ping is
   * recognised by the presence of its field, so a value of 0 counts too. Order updates come under
   * two names with one handler, and a frame that fits no case is ignored.
   */
  override handleMessage(client: StreamClient, message: Dict) {
    if (typeof message.channel === 'string') this.handleChannel(client, message);
    else if (message.ping !== undefined) this.handlePing(client, message);
    else if (message.e === 'BALANCE') this.handleBalance(client, message);
    else if (message.e === 'ORDER' || message.e === 'executionReport') this.handleOrder(client, message);
  }

  /** A frame without `tick`, such as a confirmation, holds no records. */
  private handleChannel(client: StreamClient, message: Dict) {
    const { channel, tick } = message;
    const handler = channelHandlers.find(([part]) => channel.includes(part))?.[1];
    // The subscription knows its market exactly, so it comes first; taking the channel name apart
    // is the fallback. If neither gives a market, the frame is dropped.
    const market = client.subscriptions[channel]?.market ?? this.marketOfChannel(channel);
    if (handler && market && this.isDictionary(tick)) this[handler](client, message, market);
  }

  private marketOfChannel(channel: string): Market | undefined {
    // The first piece, "market", is skipped. "market_e_btcusdt_ticker" gives the name "e" and the
    // pair "btcusdt", a perpetual. "market_btcusdt_simple_depth_step0" gives the name "btcusdt",
    // which is looked up as the id "BTCUSDT".
    const [, name = '', pair = ''] = channel.split('_');
    return name === 'e'
      ? this.findSwapMarketByWsBaseQuote(pair)
      : this.markets_by_id?.[name.toUpperCase()]?.[0];
  }

  /**
   * Channels carry no market id for a perpetual, so the markets are searched for one whose pairOf
   * text is equal. Both sides are in lower case. Before markets are loaded the list is empty and
   * the result undefined.
   */
  findSwapMarketByWsBaseQuote(pair: string): Market | undefined {
    const wanted = pair.toLowerCase();
    return Object.values(this.markets ?? {}).find((market) => market.swap && pairOf(market) === wanted);
  }

  /**
   * The number of the ping is sent back unchanged as the pong.
   */
  handlePing(client: StreamClient, message: Dict) {
    replyToPing(this, client, { pong: this.safeInteger(message, 'ping') });
  }

  /** Each frame is the whole book. */
  handleOrderBook(client: StreamClient, message: Dict, { symbol, swap }: Market) {
    // Bids arrive under the name "buys". The order of the two names must match that of the
    // variables on the left. A missing side becomes an empty list, and spot levels pass through
    // unconverted.
    const [bids, asks] = ['buys', 'asks'].map((side) => {
      const levels = this.safeList(message.tick, side, []);
      return swap ? this.parseContractBidsAsks(levels, symbol) : levels;
    });
    this.replaceBook(client, 'orderbook', symbol, { bids, asks, timestamp: this.safeInteger(message, 'ts') });
  }

  /**
   * A level holds the price first and the quantity second; only the quantity is converted.
   */
  parseContractBidsAsks(levels: unknown[], symbol: string): Num[][] {
    return levels.map((level) => [
      this.safeNumber(level, 0),
      this.convertFromRawQuantity(symbol, this.safeString(level, 1)),
    ]);
  }

  /** Contracts, as the amount that they stand for. */
  convertFromRawQuantity(symbol: string, quantity: Str): Num {
    const { contract, contractSize } = this.market(symbol);
    // With a contract size of 0.001, a quantity of 500 becomes 0.5. A contract market without a
    // size counts as 1, and a spot quantity is left as it is. The multiplication works on decimal
    // text, which avoids the rounding errors of floating point.
    const factor = contract ? this.numberToString(contractSize ?? 1) : '1';
    return this.parseNumber(Precise.stringMul(quantity, factor));
  }

  handleTrades(client: StreamClient, { tick }: Dict, market: Market) {
    const trades = this.safeRecords(tick, 'data').map((raw) => this.parseWsTrade(raw, market));
    this.keepRecords(client, 'trades', trades);
  }

  /**
   * A volume of 200 at a contract size of 0.001 is stored as 0.2. The size is then set to 1 in a
   * copy of the market, so that it is not applied a second time to the cost, and the shared market
   * keeps its real size.
   */
  override parseWsTrade(raw: Dict, market: Market): Trade {
    const trade = {
      id: undefined,
      timestamp: this.safeInteger(raw, 'ts'),
      symbol: market.symbol,
      side: this.safeStringLower(raw, 'side'),
      takerOrMaker: 'taker',
      price: this.safeString(raw, 'price'),
      amount: this.convertFromRawQuantity(market.symbol, this.safeString(raw, 'vol')),
      info: raw,
    };
    // The amount holds the size of a contract already.
    return this.safeTrade(trade, { ...market, contractSize: 1 });
  }

  handleOHLCV(client: StreamClient, { channel, tick }: Dict, market: Market) {
    // The last piece of "market_e_btcusdt_kline_60min" is "60min", which is found again as the
    // timeframe "1h".
    const timeframe = this.findTimeframe(channel.split('_').at(-1), this.options.futuresTimeframes);
    this.keepCandles(client, 'ohlcv', market.symbol, timeframe, [this.parseWsOHLCV(tick, market)]);
  }

  override parseWsOHLCV(tick: Dict, market: Market): OHLCV {
    // The order of these keys is the order of the candle's fields, between its time and its
    // volume. The cast below hides a mistake here from the compiler.
    const prices = ['open', 'high', 'low', 'close'].map((key) => this.safeNumber(tick, key));
    const volume = this.convertFromRawQuantity(market.symbol, this.safeString(tick, 'vol'));
    return [this.safeTimestamp(tick, 'id'), ...prices, volume] as OHLCV;
  }

  /**
   * The time belongs to the frame, not to `tick`, so it is read here and passed along separately.
   */
  handleTicker(client: StreamClient, message: Dict, market: Market) {
    this.keepLatest(client, 'ticker', [
      this.parseWsTicker(message.tick, market, this.safeInteger(message, 'ts')),
    ]);
  }

  /**
   * `rose` is a fraction, so "0.0123" becomes a percentage of 1.23.
   */
  parseWsTicker(tick: Dict, market: Market, timestamp?: Int): Ticker {
    const { symbol } = market;
    const ticker = {
      symbol,
      timestamp,
      high: this.safeString(tick, 'high'),
      low: this.safeString(tick, 'low'),
      open: this.safeString(tick, 'open'),
      close: this.safeString(tick, 'close'),
      percentage: Precise.stringMul(this.safeString(tick, 'rose'), '100'),
      baseVolume: this.convertFromRawQuantity(symbol, this.safeString(tick, 'vol')),
      quoteVolume: this.convertFromRawQuantity(symbol, this.safeString(tick, 'amount')),
      info: tick,
    };
    return this.safeTicker(ticker, market);
  }

  handleBalance(client: StreamClient, message: Dict) {
    this.keepBalance(client, 'balance', this.parseWSBalances(this.safeRecords(message, 'B')));
  }

  /** "T" is the time at which the free amount has changed, "t" the same for the locked one; 0 where it has not. */
  parseWSBalances(entries: Dict[]): Dict {
    const balance: Dict = { info: entries };
    for (const raw of entries) {
      const code = this.safeCurrencyCode(this.safeString(raw, 'a'));
      // A time of 0 or a missing one is falsy, so the amount beside it is ignored instead of being
      // taken as news.
      const free = this.safeInteger(raw, 'T') ? this.safeString(raw, 'F') : undefined;
      const used = this.safeInteger(raw, 't') ? this.safeString(raw, 'L') : undefined;
      // Entries with no change on either side are skipped. The test is for undefined, so an amount
      // of "0" still counts as a change.
      if (code === undefined || (free ?? used) === undefined) continue;
      // A currency may occur twice in one frame. If the first entry gives free "5" and the second
      // only used "2", the result holds both; a side that no entry gave stays undefined.
      balance[code] = { free: free ?? balance[code]?.free, used: used ?? balance[code]?.used };
    }
    return balance;
  }

  handleOrder(client: StreamClient, message: Dict) {
    this.keepRecords(client, 'orders', [this.parseWsOrder(message)]);
  }

  /**
   * The market comes from the symbol in the frame, put in upper case to match the ids. Type and
   * status are translated from their codes by the tables at the top, so status "4" becomes
   * "canceled".
   */
  override parseWsOrder(raw: Dict, market?: Market): Order {
    const own = this.safeMarket(this.safeStringUpper(raw, 's'), market);
    const side = this.safeString(raw, 'S');
    const order = {
      id: this.safeString(raw, 'i'),
      clientOrderId: this.safeString(raw, 'c'),
      timestamp: this.safeInteger(raw, 'O'),
      lastTradeTimestamp: this.safeInteger(raw, 'T'),
      symbol: own.symbol,
      type: this.translate(orderTypes, this.safeString(raw, 'o')),
      side: side && (side === '1' ? 'buy' : 'sell'),
      price: this.safeString(raw, 'p'),
      amount: this.safeString(raw, 'q'),
      cost: this.safeString(raw, 'Y'),
      filled: this.safeString(raw, 'z'),
      status: this.translate(orderStatuses, this.safeString(raw, 'X')),
      fee: { currency: this.safeCurrencyCode(this.safeString(raw, 'N')), cost: this.safeString(raw, 'n') },
      info: raw,
    };
    return this.safeOrder(order, own);
  }
}

/** How channels name a perpetual: "btcusdt". */
const pairOf = ({ baseId, quoteId }: Market) => `${baseId}${quoteId}`.toLowerCase();
