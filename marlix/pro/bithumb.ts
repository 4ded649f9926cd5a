/*
 * Streams tickers, trades and order books over a public connection, and the balance and orders
 * over a private one. The watch methods give the base a callback that ends in `watchPublic` or
 * `watchPrivate`; the latter calls `authenticate` first, because the token must be ready when the
 * connection opens. Frames of both connections come to `handleMessage`, which checks for a refusal
 * and then chooses a handler by `type`. The handler parses the frame and keeps the result under
 * the kind of feed that the watch method named, so the two must agree.
 */
import { lacks, supports } from '../base/capabilities.ts';
import { jwt } from '../base/crypto/index.ts';
import { ExchangeError } from '../base/errors.ts';
import type { Dict, Int, Market, Order, Str, Strings, Ticker, Trade } from '../base/records.ts';
import type { Feed, MarketFeed } from '../base/ws/feeds.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import { bithumb as bithumbRest, KOREAN_OFFSET_MS } from '../exchanges/bithumb.ts';

/**
 * The keys are the same words that the subscriptions send as `type`: the first three come from
 * `watchPublic`, the last two from `watchPrivate`.
 */
const handlers = {
  ticker: 'handleTicker',
  orderbookdepth: 'handleOrderBook',
  transaction: 'handleTrades',
  myAsset: 'handleBalance',
  myOrder: 'handleOrders',
} as const;

/** Of public trades, by the number of the taker's side. */
const takerSides = { 1: 'sell', 2: 'buy' };
/**
 * "trade" reports a fill and leaves the order open; "done" is what closes it. A state that is not
 * listed gives no status.
 */
const orderStatuses = { wait: 'open', trade: 'open', done: 'closed', cancel: 'canceled' };

/** "price" is a market buy for a sum of money. */
const orderTypes = { limit: 'limit', price: 'market', market: 'market' };

const SUCCESS = '0000';

/** Bithumb streams its markets in Korean time, and the account on a newer interface that opens with a token. */
export class bithumb extends bithumbRest {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: {
        ...supports('ws watchBalance watchOrderBook watchOrders watchTicker watchTickers watchTrades'),
        ...lacks('watchOHLCV'),
      },
      urls: {
        api: {
          ws: {
            public: 'wss://pubwss.bithumb.com/pub/ws',
            publicV2: 'wss://ws-api.bithumb.com/websocket/v1',
            privateV2: 'wss://ws-api.bithumb.com/websocket/v2/private',
          },
        },
      },
      // No document allows the pace of the REST interface here.
      streaming: { window: { maxWeight: 1, windowSize: 500 } },
    });
  }

  /** `tickTypes` is the span of time that the figures cover, "24H" by default. */
  override async watchTickers(symbols?: Strings, params: Dict = {}) {
    // Accepts one span or a list: "1H" becomes ["1H"], and ["1H", "24H"] stays as it is. The
    // result is spread after `params`, so it replaces the value given there.
    const tickTypes = [params.tickTypes ?? '24H'].flat();
    return this.watchLatestForSymbols('ticker', symbols, (feeds) =>
      this.watchPublic('ticker', feeds, { ...params, tickTypes }),
    );
  }

  override async watchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords('trades', symbol, since, limit, (feeds) =>
      this.watchPublic('transaction', feeds, params),
    );
  }

  /** The stream has only changes, so the book begins with that of `fetchOrderBook`. */
  override async watchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    // `snapshot` is put on copies, so the feeds handed in stay as they were; `asTopic` spreads the
    // feed and thus carries it on to `subscribeTopics`.
    const subscribe = (feeds: MarketFeed[]) =>
      this.watchPublic(
        'orderbookdepth',
        feeds.map((feed) => ({ ...feed, snapshot: {} })),
        params,
      );
    return this.watchBooks('orderbook', symbol, limit, subscribe, params);
  }

  override async watchBalance(params: Dict = {}) {
    await this.loadMarkets();
    return this.watchKeptBalance('balance', (feeds) => this.watchPrivate(feeds, { type: 'myAsset' }));
  }

  /** The parameter `codes` lists the markets that the exchange is to tell of; by default all. */
  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // `symbol` does not narrow the request: it goes only to `watchRecords`, while `codes` alone
    // tells the exchange which markets to report.
    const request = { type: 'myOrder', codes: this.safeList(params, 'codes', []) };
    return this.watchRecords<Order>('orders', symbol, since, limit, (feeds) =>
      this.watchPrivate(feeds, request),
    );
  }

  /**
   * The message names the markets of all feeds of the call, in the form "BTC_KRW". `params` are
   * spread last, so they can add fields such as `tickTypes` and also override `type` or `symbols`.
   */
  private watchPublic(type: string, feeds: MarketFeed[], params: Dict) {
    return this.subscribeTopics(this.urls.api.ws.public, feeds.map(asTopic), () => ({
      type,
      symbols: feeds.map(({ market }) => `${market.baseId}_${market.quoteId}`),
      ...params,
    }));
  }

  /**
   * The message is a list: a ticket first, then the request itself. The address comes from the
   * client that `authenticate` returns, so the handshake is in place before anything is
   * subscribed.
   */
  private watchPrivate(feeds: Feed[], request: Dict) {
    const { url } = this.authenticate();
    return this.subscribeTopics(url, feeds.map(asTopic), () => [{ ticket: 'marlix' }, request]);
  }

  /** The private connection, which alone opens with a token: each time with a new one, unless the user has given his. */
  authenticate(params: Dict = {}): StreamClient {
    this.checkRequiredCredentials();
    const url = this.urls.api.ws.privateV2;
    // A function rather than finished headers, so that the nonce and the time in the token are
    // made when it is called and not when the first watch method runs.
    const handshake = () => {
      const claims = { access_key: this.apiKey, nonce: this.uuid(), timestamp: this.milliseconds() };
      // A token in the `ws` options takes precedence; otherwise the claims are signed with the
      // secret.
      const token = this.safeString(this.options.ws, 'token') ?? jwt(claims, this.secret!, this.sha256);
      return { headers: { authorization: `Bearer ${token}` } };
    };
    // Must come before `client(url)`: headers can be sent only while a WebSocket connection is
    // being opened, not afterwards.
    this.useHandshake(url, handshake, { isOptional: true });
    return this.client(url);
  }

  override handleMessage(client: StreamClient, message: Dict) {
    this.handleErrorMessage(client, message);
    // A frame without a known `type`, such as a bare status answer, goes no further.
    const handler = handlers[message.type as keyof typeof handlers];
    if (handler) this[handler](client, message);
  }

  /** A refusal does not tell what it answers, so it fails everybody who waits. */
  handleErrorMessage(client: StreamClient, message: Dict) {
    // A missing status counts as success, so ordinary data passes unless it has an `error`. Any
    // status other than "0000" is a refusal.
    if (this.safeString(message, 'status', SUCCESS) === SUCCESS && !message.error) return;
    // If there is no message text, the whole frame is put into the error, so that its cause can
    // still be seen.
    const text = this.safeText(message, 'resmsg') ?? this.json(message);
    this.failRequest(client, undefined, new ExchangeError(`${this.id} ${text}`));
  }

  handleTicker(client: StreamClient, message: Dict) {
    this.keepLatest(client, 'ticker', [this.parseWsTicker(this.recordOf(message.content))]);
  }

  parseWsTicker(raw: Dict, market?: Market): Ticker {
    const own = this.marketOfPair(raw, market);
    // Date and time come as separate digits: "20240131" and "091500" are joined and rewritten as
    // "2024-01-31T09:15:00", which `parseKoreanTime` then shifts to UTC. The pattern wants exactly
    // 14 characters; any other text is passed on unchanged.
    const digits = `${raw.date}${raw.time}`;
    const ticker = {
      symbol: own.symbol,
      timestamp: this.parseKoreanTime(digits.replace(/^(\d{4})(..)(..)(..)(..)(..)$/, '$1-$2-$3T$4:$5:$6')),
      high: this.safeString(raw, 'highPrice'),
      low: this.safeString(raw, 'lowPrice'),
      bidVolume: this.safeString(raw, 'buyVolume'),
      askVolume: this.safeString(raw, 'sellVolume'),
      open: this.safeString(raw, 'openPrice'),
      close: this.safeString(raw, 'closePrice'),
      previousClose: this.safeString(raw, 'prevClosePrice'),
      change: this.safeString(raw, 'chgAmt'),
      percentage: this.safeString(raw, 'chgRate'),
      baseVolume: this.safeString(raw, 'volume'),
      quoteVolume: this.safeString(raw, 'value'),
      info: raw,
    };
    return this.safeTicker(ticker, own);
  }

  /** The time is in microseconds. */
  handleOrderBook(client: StreamClient, { content }: Dict) {
    // The first 13 of 16 digits are the milliseconds: "1700000000123456" gives 1700000000123.
    // Cutting the text avoids a division and drops the rest without rounding.
    const timestamp = this.parseNumber(this.safeString(content, 'datetime')?.slice(0, 13));
    // One frame may hold changes of several markets, so they are grouped and each book is updated
    // once. A group has at least one change, which makes `changes[0]` sure to exist. Whatever is
    // not marked "bid" is taken for an ask.
    for (const changes of Object.values(this.groupBy(this.safeRecords(content, 'list'), 'symbol'))) {
      this.updateBook(client, 'orderbook', this.marketOfPair(changes[0]!).symbol, {
        bids: changes.filter(({ orderType }) => orderType === 'bid'),
        asks: changes.filter(({ orderType }) => orderType !== 'bid'),
        keys: ['price', 'quantity'],
        timestamp,
      });
    }
  }

  handleTrades(client: StreamClient, { content }: Dict) {
    this.keepRecords(
      client,
      'trades',
      this.safeRecords(content, 'list').map((raw) => this.parseWsTrade(raw)),
    );
  }

  /**
   * The side is looked up by number: 1 gives "sell", 2 gives "buy". A missing number becomes an
   * empty key, finds nothing and leaves the side undefined.
   */
  override parseWsTrade(raw: Dict, market?: Market): Trade {
    const own = this.marketOfPair(raw, market);
    const trade = {
      info: raw,
      symbol: own.symbol,
      timestamp: this.parseKoreanTime(raw.contDtm),
      side: this.safeString(takerSides, this.safeString(raw, 'buySellGb', '')),
      price: this.safeString(raw, 'contPrice'),
      amount: this.safeString(raw, 'contQty'),
      cost: this.safeString(raw, 'contAmt'),
    };
    return this.safeTrade(trade, own);
  }

  handleBalance(client: StreamClient, message: Dict) {
    const balance: Dict = { info: message, timestamp: this.safeInteger(message, 'timestamp') };
    for (const raw of this.safeRecords(message, 'assets')) {
      const code = this.safeCurrencyCode(this.safeString(raw, 'currency'));
      // An entry without a currency is left out, as it would otherwise be stored under the key
      // "undefined". `balance` is the free part and `locked` the used one: 1000 and 200 are stored
      // as free 1000 and used 200.
      if (code !== undefined) balance[code] = { free: raw.balance, used: raw.locked };
    }
    this.keepBalance(client, 'balance', balance);
  }

  /**
   * The frame is itself the order, with no envelope around it, so each one yields a single record.
   */
  handleOrders(client: StreamClient, message: Dict) {
    this.keepRecords(client, 'orders', [this.parseWsOrder(message)]);
  }

  /** Reads the names of both versions of the interface. */
  override parseWsOrder(raw: Dict, market?: Market): Order {
    // The code names the quote first: "KRW-BTC".
    const pair = this.safeString(raw, 'code')?.split('-').toReversed().join('-');
    // "KRW-BTC" has been turned into "BTC-KRW", so the base comes first, as the delimiter passed
    // here requires.
    const own = this.safeMarket(pair, market, '-');
    const fee = this.safeText(raw, 'paid_fee');
    // In the frame of a fill, `price` and `volume` are the fill's.
    const terms = raw.state === 'trade' ? undefined : raw;
    // After a fill of 0.5 in an order for 2, `volume` is 0.5. As `terms` is then undefined, 0.5
    // does not become the order's amount; only `order_quantity` may supply it, and a zero there
    // counts as absent. The filled and remaining quantities have fields of their own and are read
    // in every state. Without `side`, any `ask_bid` but "BID" means a sale.
    const order = {
      info: raw,
      id: this.safeString2(raw, 'order_id', 'uuid'),
      symbol: own.symbol,
      timestamp: this.safeInteger(raw, 'order_timestamp'),
      lastTradeTimestamp: this.safeInteger(raw, 'trade_timestamp'),
      side: this.safeString(raw, 'side') ?? (raw.ask_bid === 'BID' ? 'buy' : 'sell'),
      type: this.safeString(orderTypes, this.safeString(raw, 'order_type', '')),
      status: this.safeString(orderStatuses, this.safeString(raw, 'state', '')),
      price: this.omitZero(this.safeString(raw, 'order_price')) ?? this.safeString(terms, 'price'),
      amount: this.omitZero(this.safeString(raw, 'order_quantity')) ?? this.safeString(terms, 'volume'),
      remaining: this.safeString2(raw, 'remaining_quantity', 'remaining_volume'),
      filled: this.safeString2(raw, 'executed_quantity', 'executed_volume'),
      cost: this.safeString2(raw, 'executed_amount', 'executed_funds'),
      fee: fee && { cost: fee, currency: own.quote },
    };
    return this.safeOrder(order, own);
  }

  /**
   * Public frames write a pair as "BTC_KRW", the form in which `watchPublic` asks for it; orders
   * use a hyphen and do not come through here.
   */
  private marketOfPair(raw: Dict, market?: Market): Market {
    return this.safeMarket(this.safeString(raw, 'symbol'), market, '_');
  }

  /**
   * The text has no time zone and is read as if it were UTC, so the Korean offset is taken off:
   * 09:15 in Seoul becomes 00:15 UTC. A time that cannot be read stays undefined instead of
   * becoming NaN.
   */
  private parseKoreanTime(text: Str): Int {
    const local = this.parse8601(text);
    return local === undefined ? undefined : local - KOREAN_OFFSET_MS;
  }
}

/**
 * `subscribeTopics` needs a name for each topic, and the hash of the feed serves as one.
 */
const asTopic = (feed: Feed) => ({ ...feed, name: feed.hash });
