// The streams of venues on the Orderly network: modetrade and woofipro.
import { lacks, supports } from '../../base/capabilities.ts';
import { AuthenticationError, ExchangeError, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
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
} from '../../base/records.ts';
import type { Feed, Stream, Topic } from '../../base/ws/feeds.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import type { OrderlyVenue } from './index.ts';

/** By event, or by the word of a topic. */
const handlers = new Map<unknown, string>(
  Object.entries({
    ping: 'handlePing',
    subscribe: 'handleSubscribe',
    auth: 'handleAuth',
    orderbook: 'handleOrderBook',
    ticker: 'handleTicker',
    tickers: 'handleTickers',
    bbos: 'handleBidAsk',
    kline: 'handleOHLCV',
    trade: 'handleTrade',
    executionreport: 'handleOrderUpdate',
    algoexecutionreport: 'handleOrderUpdate',
    position: 'handlePositions',
    balance: 'handleBalance',
  }),
);

/**
 * `watchOHLCV` refuses other timeframes before it subscribes. These words go into the topic
 * unchanged.
 */
const streamedTimeframes = ['1m', '5m', '15m', '30m', '1h', '1d', '1w', '1M'];

/**
 * The prefix is put in front of the host name: an empty one gives the live network, `testnet-` the
 * test network. The addresses are not complete yet, as `streamUrl` adds the id at their end.
 */
const addressesAt = (prefix: string) => ({
  ws: {
    public: `wss://${prefix}ws-evm.orderly.org/ws/stream`,
    private: `wss://${prefix}ws-private-evm.orderly.org/v2/ws/private/stream`,
  },
});

/**
 * Callers describe what they want to feed, and `watchTopic` adds the name, so that all feeds of
 * one subscription carry the same topic.
 */
type UnnamedTopic = Omit<Topic, 'name'>;

/** What {@link withOrderlyStreams} adds to the operations of a venue. */
export interface OrderlyStreams extends OrderlyVenue {
  authenticate(params?: Dict): Promise<unknown>;
  parseWsPosition(raw: Dict, market?: Market): Position;
}

/**
 * The streams of a venue on the Orderly network: a public and a private connection, on which requests carry an `event`,
 * and frames a `topic`, their time `ts` and their `data`. None can be ended, and best prices take the place of tickers.
 */
export function withOrderlyStreams<Venue extends typeof OrderlyVenue>(
  RestAdapter: Venue,
): new (...settings: ConstructorParameters<Venue>) => InstanceType<Venue> & OrderlyStreams {
  // Each `watch` method names a store, such as `trades`, and gives a callback that subscribes
  // through `watchPublic` or `watchPrivate`. Frames come back through `handleMessage`, whose
  // handlers parse them and put them into the store of the same name. A store's name must
  // therefore match in the method and in its handler, or the watcher is not served. The cast gives
  // the class a concrete base whose methods can be overridden.
  class Streams extends (RestAdapter as typeof OrderlyVenue) {
    /**
     * Merged over the description of the venue, so what the venue says elsewhere stays in place.
     */
    override describe(): Dict {
      return this.deepExtend(super.describe(), {
        has: {
          ...supports(`
            ws watchBalance watchBidsAsks watchMyTrades watchOHLCV watchOrderBook watchOrders watchPositions
            watchTicker watchTickers watchTrades`),
          ...lacks('watchTradesForSymbols'),
        },
        urls: { api: addressesAt(''), test: addressesAt('testnet-') },
        streaming: { keepAlive: 10_000 },
        options: {
          tradesLimit: 1000,
          ordersLimit: 1000,
          watchPositions: { fetchPositionsSnapshot: true, awaitPositionsSnapshot: true },
          // The public address ends in the `accountId`; this stands in for it.
          publicStreamId: 'Vt7rKmBq2LxNw9HsJd4FcYp6GzRa8UeXh3WnTb5Q',
        },
        exceptions: { ws: { exact: { 'Auth is needed.': AuthenticationError } } },
      });
    }

    /**
     * One symbol gives one topic, made of the market's id and the word `ticker`. `handleTicker`
     * fills the store.
     */
    override async watchTicker(symbol: string, params: Dict = {}) {
      return this.watchLatest('ticker', symbol, (feeds) =>
        this.watchPublic(feeds, `${feeds[0]!.market.id}@ticker`, params),
      );
    }

    /**
     * One topic covers all markets, so the symbols are not part of the request. The store is kept
     * apart from that of `watchTicker`, since the two topics are separate subscriptions; without
     * symbols, any ticker will do.
     */
    override async watchTickers(symbols?: Strings, params: Dict = {}) {
      const subscribe = (feeds: Feed[]) => this.watchPublic(feeds, 'tickers', params);
      return this.watchLatestForSymbols('ticker/all', symbols, subscribe, { orAll: true });
    }

    /** Every frame is a whole book. */
    override async watchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
      // The mark `snapshot: 'always'` goes with the topic, as there are no changes to be merged
      // into a first book. `handleOrderBook` later compares the topic's name with that of the
      // frame.
      return this.watchBooks('orderbook', symbol, limit, ([feed]) =>
        this.watchPublic([{ ...feed!, snapshot: 'always' }], `${feed!.market.id}@orderbook`, params),
      );
    }

    /**
     * Built like `watchTickers`, on the topic `bbos` and with a store of its own, so best prices
     * do not overwrite full tickers.
     */
    override async watchBidsAsks(symbols?: Strings, params: Dict = {}) {
      const subscribe = (feeds: Feed[]) => this.watchPublic(feeds, 'bbos', params);
      return this.watchLatestForSymbols('ticker/bbos', symbols, subscribe, { orAll: true });
    }

    override async watchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
      return this.watchRecords('trades', symbol, since, limit, (feeds) =>
        this.watchPublic(feeds, `${feeds[0]!.market.id}@trade`, params),
      );
    }

    override async watchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
      // Checked first, so that an unknown timeframe fails at once instead of waiting on a topic.
      if (!streamedTimeframes.includes(timeframe)) {
        throw new NotSupported(
          `${this.id} watchOHLCV timeframe argument must be ${streamedTimeframes.join(', ')}`,
        );
      }
      // The topic for five minutes is `PERP_BTC_USDC@kline_5m`. The frames repeat the timeframe in
      // `data.type`, and `handleOHLCV` files the candle under that.
      return this.watchCandles('ohlcv', symbol, timeframe, since, limit, (feeds) =>
        this.watchPublic(feeds, `${feeds[0]!.market.id}@kline_${timeframe}`, params),
      );
    }

    /** The parameter `trigger: true` means algo orders. */
    override async watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
      // The topic decides the store as well: through `ordersOf`, plain and algo orders are kept
      // apart here just as `handleOrder` keeps them.
      const [topic, rest] = this.reportTopic(params);
      return this.watchRecords<Order>(ordersOf(topic), symbol, since, limit, (feeds) =>
        this.watchPrivate(feeds, topic, rest),
      );
    }

    /** The parameter `trigger: true` means the trades of algo orders. */
    override async watchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
      // Uses the same reports as `watchOrders`, because a fill arrives as part of a report on its
      // order. Unlike orders, the trades of both topics share one store.
      const [topic, rest] = this.reportTopic(params);
      return this.watchRecords<Trade>('myTrades', symbol, since, limit, (feeds) =>
        this.watchPrivate(feeds, topic, rest),
      );
    }

    /**
     * Removes the flag from the parameters, so that it is not sent with the subscription.
     */
    private reportTopic(params: Dict): [topic: string, params: Dict] {
      const [isAlgo, rest] = this.handleTriggerAndParams(params);
      return [isAlgo ? 'algoexecutionreport' : 'executionreport', rest];
    }

    /** Its parameters go with the login. */
    override async watchPositions(symbols?: Strings, since?: Int, limit?: Int, params: Dict = {}) {
      // Missing credentials are reported before a connection is opened or positions are loaded.
      this.checkRequiredCredentials();
      // The empty third parameter keeps the caller's parameters out of the subscription; the
      // fourth puts them into the login frame.
      const subscribe = (feeds: Feed[]) => this.watchPrivate(feeds, 'position', {}, params);
      // Says how to load the open positions over REST and for which connection, so that the store
      // can start from them. The address must be the one that `watchPrivate` uses.
      const source = { url: this.streamUrl('private'), load: () => this.loadOpenPositions() };
      return this.watchKeptPositions('positions', symbols, since, limit, subscribe, source);
    }

    override async watchBalance(params: Dict = {}) {
      await this.loadMarkets();
      // In contrast to `watchPositions`, the parameters here go with the subscription.
      return this.watchKeptBalance('balance', (feeds) => this.watchPrivate(feeds, 'balance', params));
    }

    /**
     * The private address ends in the account's id as well. Login, subscriptions and the source of
     * positions all build their address here, and so mean the same connection; an empty
     * `accountId` counts as missing.
     */
    private streamUrl(access: 'public' | 'private'): string {
      return `${this.urls.api.ws[access]}/${this.accountId || this.options.publicStreamId}`;
    }

    /**
     * Needs no credentials: there is no login on the public connection.
     */
    watchPublic(feeds: UnnamedTopic[], topic: string, params: Dict) {
      return this.watchTopic(this.streamUrl('public'), feeds, topic, params);
    }

    /**
     * The login must be awaited before the subscription is sent, as the network answers a private
     * topic without one with an error, which `describe` maps to `AuthenticationError`.
     */
    async watchPrivate(feeds: UnnamedTopic[], topic: string, params: Dict, loginParams: Dict = {}) {
      await this.authenticate(loginParams);
      return this.watchTopic(this.streamUrl('private'), feeds, topic, params);
    }

    /**
     * Several feeds can hang on one topic, so one request with one name serves them all, and the
     * list of added feeds is not needed. The `id` comes back in the answer, where
     * `handleSubscribe` uses it. Parameters are spread last and can replace fields of the request.
     */
    private watchTopic(url: string, feeds: UnnamedTopic[], topic: string, params: Dict) {
      const topics = feeds.map((feed) => ({ ...feed, name: topic }));
      return this.subscribeTopics(url, topics, (_added, id) => ({
        id,
        event: 'subscribe',
        topic,
        ...params,
      }));
    }

    authenticate(params: Dict = {}) {
      this.checkRequiredCredentials();
      // The frame is built in a callback, so the timestamp and signature are made when the login
      // is really sent. `watchPrivate` can therefore call this for each subscription. The outcome
      // arrives in `handleAuth`.
      return this.loginOnce(this.streamUrl('private'), () => {
        // The same text is signed and sent; a second call of `nonce()` could give another time,
        // and the signature would not fit.
        const timestamp = String(this.nonce());
        return {
          event: 'auth',
          params: { orderly_key: this.apiKey, sign: this.orderlySignature(timestamp), timestamp },
          ...params,
        };
      });
    }

    /**
     * Numbers requests per address, so an id is to be understood within its own connection.
     */
    override streamRequestId(url: string) {
      return this.nextRequestId(url);
    }

    /**
     * The keep-alive is an ordinary message with an `event`, in the same form as the network's
     * own.
     */
    override ping() {
      return { event: 'ping' };
    }

    /**
     * Answers without looking at the message, since the network's ping needs nothing repeated.
     */
    pong(client: StreamClient, message?: Dict) {
      client.send({ event: 'pong' });
    }

    /** A topic is a word, or a market id, "@" and a word that may go on: "PERP_BTC_USDC@kline_1m". */
    override handleMessage(client: StreamClient, message: Dict) {
      // Refusals are sorted out first; a refused subscription also carries an `event` and would
      // otherwise be taken by `handleSubscribe` as granted.
      if (this.handleErrorMessage(client, message)) return;
      const topic = this.safeString(message, 'topic', '');
      // Splits at the "@" before the "_", because market ids contain underscores, too:
      // `PERP_BTC_USDC@kline_1m` gives `kline_1m` and then `kline`. A topic without "@", such as
      // `tickers`, is the word itself.
      const word = topic.includes('@') ? topic.split('@')[1]!.split('_')[0] : topic;
      // The event goes before the topic. A topic's handler is looked up only if the frame has
      // `data`, as the handlers read from it; frames that fit neither are dropped.
      const handler = handlers.get(message.event) ?? (message.data && handlers.get(word));
      if (handler) (this as Dict)[handler](client, message);
    }

    /** Tells whether the frame is a refusal. One whose id is unknown concerns everybody. */
    handleErrorMessage(client: StreamClient, message: Dict): boolean {
      // Frames of data have no `success` and pass. A failed login passes as well, as `handleAuth`
      // must end the wait for the login itself.
      if (message.success === undefined || message.success || message.event === 'auth') return false;
      const text = `${this.id} ${this.json(message)}`;
      // The error class is looked up by the exact `errorMsg`; other texts give an `ExchangeError`.
      // The whole frame becomes the message.
      const error = this.matchedError(text, { exact: message.errorMsg }, ExchangeError, this.exceptions.ws);
      return this.failRequest(client, message.id, error) || this.failRequest(client, undefined, error);
    }

    /**
     * The login frame carries no id, so its outcome is filed under the fixed name `authenticated`.
     * A failure rejects the callers that wait for it.
     */
    handleAuth(client: StreamClient, message: Dict) {
      if (message.success) this.answerRequest(client, 'authenticated');
      else this.failRequest(client, 'authenticated', new AuthenticationError(this.json(message)));
    }

    /**
     * Only granted subscriptions get this far, because `handleErrorMessage` has taken the refused
     * ones. The id is the one that `watchTopic` sent.
     */
    handleSubscribe(client: StreamClient, message: Dict) {
      this.answerRequest(client, message.id);
    }

    handlePing(client: StreamClient, message: Dict) {
      this.pong(client, message);
    }

    /** A frame with a whole book. */
    handleOrderBook(client: StreamClient, { topic, ts, data }: Dict) {
      const symbol = this.safeSymbol(data.symbol);
      // A frame whose topic is not the one subscribed to for this symbol is dropped, so it cannot
      // replace the book.
      if (this.topicOf(client, 'orderbook', symbol)?.name !== topic) return;
      this.replaceBook(client, 'orderbook', symbol, { bids: data.bids, asks: data.asks, timestamp: ts });
    }

    /**
     * The time stands on the frame and not in its `data`. It is copied into the raw ticker as
     * `date`, and so is found in `info`.
     */
    handleTicker(client: StreamClient, { ts, data }: Dict) {
      this.keepLatest(client, 'ticker', [this.parseWsTicker({ ...data, date: ts })]);
    }

    handleTickers(client: StreamClient, message: Dict) {
      // The frame has one time for the whole list, and each entry gets a copy of it.
      const tickers = this.safeRecords(message, 'data').map((raw) =>
        this.parseWsTicker({ ...raw, date: message.ts }),
      );
      this.keepLatest(client, 'ticker/all', tickers);
    }

    /**
     * `volume` counts the base currency and `amount` the quote currency. The values stay text
     * until `safeTicker` completes the record, which avoids rounding on the way.
     */
    parseWsTicker(raw: Dict, market?: Market): Ticker {
      const own = this.safeMarket(this.safeString(raw, 'symbol'), market);
      const ticker = {
        symbol: own.symbol,
        high: this.safeString(raw, 'high'),
        low: this.safeString(raw, 'low'),
        open: this.safeString(raw, 'open'),
        close: this.safeString(raw, 'close'),
        baseVolume: this.safeString(raw, 'volume'),
        quoteVolume: this.safeString(raw, 'amount'),
        info: raw,
      };
      return this.safeTicker(ticker, own);
    }

    handleBidAsk(client: StreamClient, message: Dict) {
      // The entries share the time of the frame; it is added to each as `ts`, which
      // `parseWsBidAsk` reads as the timestamp.
      const prices = this.safeRecords(message, 'data').map((raw) =>
        this.parseWsBidAsk({ ...raw, ts: message.ts }),
      );
      this.keepLatest(client, 'ticker/bbos', prices);
    }

    /**
     * Fills just the best prices and their sizes; a last price or volume is not among the fields
     * read.
     */
    parseWsBidAsk(raw: Dict, market?: Market): Ticker {
      const own = this.safeMarket(this.safeString(raw, 'symbol'), market);
      const ticker = {
        symbol: own.symbol,
        timestamp: this.safeInteger(raw, 'ts'),
        ask: this.safeString(raw, 'ask'),
        askVolume: this.safeString(raw, 'askSize'),
        bid: this.safeString(raw, 'bid'),
        bidVolume: this.safeString(raw, 'bidSize'),
        info: raw,
      };
      return this.safeTicker(ticker, own);
    }

    handleOHLCV(client: StreamClient, { data }: Dict) {
      // The order of the keys is the order within a candle: time, open, high, low, close, volume.
      // Another order would put prices in the wrong place without an error.
      const values = ['open', 'high', 'low', 'close', 'volume'].map((key) => this.safeNumber(data, key));
      const candle = [this.safeInteger(data, 'startTime'), ...values] as OHLCV;
      // `data.type` is the timeframe, which together with the symbol selects the list. The same
      // start time marks the candle in progress when it comes again.
      this.keepCandles(client, 'ohlcv', this.safeSymbol(data.symbol), data.type, [candle]);
    }

    handleTrade(client: StreamClient, { ts, data }: Dict) {
      // The time of the frame is written over any `timestamp` in the data.
      this.keepRecords(client, 'trades', [this.parseWsTrade({ ...data, timestamp: ts })]);
    }

    /** Reads a public trade, or the fill in a report on an order. */
    override parseWsTrade(raw: Dict, market?: Market): Trade {
      const own = this.safeMarket(this.safeString(raw, 'symbol'), market);
      // A public trade may not say who was the maker. Then `takerOrMaker` stays undefined instead
      // of becoming `taker`.
      const isMaker = this.safeBool(raw, 'maker');
      const fee = this.safeText(raw, 'fee');
      const feeCurrency = this.safeCurrencyCode(this.safeString2(raw, 'feeAsset', 'feeCurrency'));
      // `executedPrice` and `executedQuantity` are tried first, as a report can also carry the
      // price of the order, which need not be that of the fill. Public trades use `price` and
      // `size`.
      return this.safeTrade(
        {
          id: this.safeString(raw, 'tradeId'),
          order: this.safeString2(raw, 'orderId', 'algoOrderId'),
          timestamp: this.safeInteger(raw, 'timestamp'),
          symbol: own.symbol,
          type: this.safeStringLower(raw, 'type'),
          side: this.safeStringLower(raw, 'side'),
          takerOrMaker: isMaker === undefined ? undefined : isMaker ? 'maker' : 'taker',
          price: this.safeString2(raw, 'executedPrice', 'price'),
          amount: this.safeString2(raw, 'executedQuantity', 'size'),
          fee: fee && { cost: fee, currency: feeCurrency },
          info: raw,
        },
        own,
      );
    }

    /** One report, or a list of them. */
    handleOrderUpdate(client: StreamClient, { topic, data }: Dict) {
      // A single report is wrapped into a list and a list stays as it is, so one loop serves both.
      for (const report of this.recordsOf([data].flat())) {
        // Without a symbol the report cannot be assigned to a market, and it is passed over while
        // the others are still read.
        if (!this.safeText(report, 'symbol')) continue;
        // A missing `tradeId`, or one of 0, means that the report tells of no fill. Otherwise the
        // report is used twice: for the trade and then for the order.
        if (this.omitZero(this.safeString(report, 'tradeId'))) this.handleMyTrade(client, report);
        this.handleOrder(client, report, topic);
      }
    }

    /**
     * The report is parsed as a trade directly; unlike in `handleTrade`, its own timestamp is
     * used.
     */
    handleMyTrade(client: StreamClient, report: Dict) {
      this.keepRecords(client, 'myTrades', [this.parseWsTrade(report)]);
    }

    /** A report has only its own time; the order keeps that of the first. */
    handleOrder(client: StreamClient, report: Dict, topic: string) {
      const order = this.parseWsOrder(report);
      // If the first report came at 1000 and the next at 2000, the order keeps 1000 as its
      // timestamp, while `lastTradeTimestamp` becomes 2000. An order not held yet takes the time
      // of the report.
      const timestamp = this.heldOrder(order.id, order.symbol)?.timestamp ?? order.timestamp;
      // `datetime` is made anew because `parseWsOrder` derived the order from the time of the
      // latest report. The topic selects the same store that `watchOrders` reads.
      this.keepRecords(client, ordersOf(topic), [{ ...order, timestamp, datetime: this.iso8601(timestamp) }]);
    }

    /**
     * Reads the camel case fields of the stream. The type word gives both type and time in force,
     * as in `parseOrder`, and an order without an `orderId` goes by its `algoOrderId`. A price of
     * exactly `0` is replaced by `avgPrice`.
     */
    override parseWsOrder(raw: Dict, market?: Market): Order {
      const own = this.safeMarket(this.safeString(raw, 'symbol'), market);
      const timestamp = this.safeInteger(raw, 'timestamp');
      const type = this.safeStringLower(raw, 'type');
      const fee = this.safeText(raw, 'totalFee');
      const amount = this.safeString(raw, 'quantity');
      const filled = this.safeString(raw, 'totalExecutedQuantity');
      return this.safeOrder(
        {
          id: this.safeString2(raw, 'orderId', 'algoOrderId'),
          clientOrderId: this.safeString(raw, 'clientOrderId'),
          timestamp,
          lastTradeTimestamp: timestamp,
          symbol: own.symbol,
          type: this.parseOrderType(type),
          timeInForce: this.parseTimeInForce(type),
          reduceOnly: this.safeBool(raw, 'reduceOnly'),
          side: this.safeStringLower(raw, 'side'),
          price: this.safeString(raw, this.safeString(raw, 'price') === '0' ? 'avgPrice' : 'price'),
          triggerPrice: this.safeString(raw, 'triggerPrice'),
          average: this.safeString2(raw, 'avgExecutedPrice', 'averageExecutedPrice'),
          amount,
          filled,
          remaining: Precise.stringGt(filled, amount) ? amount : undefined,
          status: this.parseOrderStatus(this.safeString2(raw, 'status', 'algoStatus')),
          fee: fee && { cost: fee, currency: this.safeText(raw, 'feeAsset') },
          info: raw,
        },
        own,
      );
    }

    handleBalance(client: StreamClient, message: Dict) {
      const entries = this.safeDict(message.data, 'balances');
      // A frame without balances changes nothing: the balance held so far stays.
      if (entries === undefined) return;
      const balance = { info: message.data, timestamp: this.safeInteger(message, 'ts') };
      for (const [id, raw] of Object.entries(entries)) {
        // `holding` is the total and `frozen` the part in use. The free part is not among the
        // fields set here.
        const entry = { total: this.safeString(raw, 'holding'), used: this.safeString(raw, 'frozen') };
        this.addBalanceEntry(balance, this.safeCurrencyCode(id), entry);
      }
      this.keepBalance(client, 'balance', balance);
    }

    /**
     * Adds the margin mode to what tells kept positions apart, so that a cross and an isolated
     * position in one market do not replace each other.
     */
    protected override positionMark() {
      return 'marginMode' as const;
    }

    /** A market has one position per margin mode, whichever its side. */
    handlePositions(client: StreamClient, { data }: Dict) {
      const positions = this.safeRecords(data, 'positions').map((raw) => this.parseWsPosition(raw));
      // With `isOneWay`, a position that turns from long to short replaces the old one, instead of
      // standing beside it as a second side.
      this.keepPositions(client, 'positions', positions, { isOneWay: true });
    }

    /**
     * Renames the fields to those of the REST answer, so that side, notional and profit are worked
     * out in `parsePosition` alone. `info` is set afterwards, as it would otherwise hold the
     * renamed copy and not the frame's own record. Without a `marginMode` the position counts as
     * cross.
     */
    parseWsPosition(raw: Dict, market?: Market): Position {
      const fields = {
        symbol: raw.symbol,
        timestamp: raw.timestamp,
        position_qty: raw.positionQty,
        average_open_price: raw.averageOpenPrice,
        mark_price: raw.markPrice,
        est_liq_price: raw.estLiqPrice,
        margin_mode: raw.marginMode,
      };
      return { ...this.parsePosition(fields, market), info: raw };
    }
  }
  // The cast hands the class over to the declared return type, which joins the operations of the
  // given venue with those of the streams.
  return Streams as never;
}

/**
 * Used by both `watchOrders` and `handleOrder`, which keeps the reading and the writing side on
 * the same store. A topic other than `executionreport` counts as that of algo orders.
 */
const ordersOf = (topic: string): Stream<'orders'> =>
  topic === 'executionreport' ? 'orders' : 'orders/algo';
