/*
 * Implements an exchange adapter for REST and sockets that leaves the bookkeeping of its streams
 * to the base class. A watch method gives the base a stream name and a callback that subscribes
 * the feeds it is handed; the frames that come back pass through `handleMessage`, which files them
 * under a stream name that has to agree with the one watched. Own orders, own positions and socket
 * commands wait for `authenticate` first, while balances have a socket URL that ends in a listen
 * key. Topic names are the second link: candles are looked up by them, and unsubscribing sends
 * them again.
 */
import { supports } from '../../marlix/base/capabilities.ts';
import { sha256 } from '../../marlix/base/crypto/index.ts';
import { AuthenticationError, BadSymbol, PermissionDenied } from '../../marlix/base/errors.ts';
import { Exchange } from '../../marlix/base/exchange.ts';
import type { Dict, Int, Market, Num, Order, Str, Strings } from '../../marlix/base/records.ts';
import type { BookUpdate } from '../../marlix/base/ws/bookUpdates.ts';
import type { Feed, Stream } from '../../marlix/base/ws/feeds.ts';
import type { StreamClient } from '../../marlix/base/ws/streamClient.ts';

/**
 * An exchange that exists only here, streamed as most are: one of each thing that a streaming adapter can need. Its
 * books begin with a frame, or with the option `bookSnapshot` as that says; its balances come with a listen key.
 */
export class venue extends Exchange {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'venue',
      rateLimit: 1,
      has: supports(`
        ws watchBalance watchBidsAsks watchOHLCV watchOrderBook watchOrderBookForSymbols watchOrders watchPositions
        watchTicker watchTickers watchTrades watchTradesForSymbols unWatchOrderBook unWatchTicker unWatchTickers
        unWatchTrades unWatchTradesForSymbols createOrderWs cancelOrderWs cancelAllOrdersWs
        fetchOpenOrdersWs`),
      urls: { api: { rest: 'https://venue.test', ws: 'wss://venue.test/stream' } },
      api: { rest: { get: ['balance', 'depth', 'positions'], post: ['key'], put: ['key'] } },
      options: { watchBalance: { fetchBalanceSnapshot: false, awaitBalanceSnapshot: false } },
      exceptions: { exact: { '401': AuthenticationError, '403': PermissionDenied, '404': BadSymbol } },
    });
  }

  override sign(path: string, _api: string, method: string) {
    return { url: `${this.urls.api.rest}/${path}`, method };
  }

  override async fetchOrderBook(symbol: string, _limit?: Int, params: Dict = {}) {
    // `last` is split off before parsing and comes back as the numeric `nonce`, written after the
    // spread so that it wins over one from `parseOrderBook`.
    const { last, ...book } = await this.request('depth', 'rest', 'GET', params);
    return { ...this.parseOrderBook(book, symbol), nonce: Number(last) };
  }

  override async watchTradesForSymbols(symbols: string[], since?: Int, limit?: Int) {
    return this.watchRecords('trades', symbols, since, limit, (feeds) => this.subscribe('trades', feeds));
  }

  override async watchTickers(symbols?: Strings) {
    return this.watchLatestForSymbols('ticker', symbols, (feeds) => this.subscribe('ticker', feeds));
  }

  override async watchBidsAsks(symbols?: Strings) {
    // The channel is `ticker`, not `bidsasks`: both streams share one topic for a market, and
    // `handleTicker` files a frame under both.
    return this.watchLatestForSymbols('bidsasks', symbols, (feeds) => this.subscribe('ticker', feeds));
  }

  /** Its frames do not name their timeframe. */
  override async watchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int) {
    // The topic name holds the market but no timeframe, so two timeframes of one market would
    // share a name. `handleCandle` reads the timeframe from the topic.
    return this.watchCandles('ohlcv', symbol, timeframe, since, limit, (feeds) =>
      this.subscribe('candles', feeds, { only: timeframe }),
    );
  }

  /**
   * A depth of 10 gives the channel `book10`; no depth, or 0, gives plain `book`. The option is
   * read at the call, so a later change of it counts for later calls.
   */
  override watchOrderBookForSymbols(symbols: string[], limit?: Int, { depth }: Dict = {}) {
    const terms = { depth, snapshot: this.options.bookSnapshot };
    return this.watchBooks('orderbook', symbols, limit, (feeds) =>
      this.subscribe(depth ? `book${depth}` : 'book', feeds, terms),
    );
  }

  override async watchOrders(symbol?: Str, since?: Int, limit?: Int): Promise<Order[]> {
    return this.watchRecords('orders', symbol, since, limit, (feeds) => this.subscribeOwn('orders', feeds));
  }

  override async watchPositions(symbols?: Strings, since?: Int, limit?: Int) {
    // `load` is a function so that nothing is requested until the base asks for it.
    const source = { url: this.urls.api.ws, load: () => this.request('positions').then(withNumbers) };
    const subscribe = (feeds: Feed[]) => this.subscribeOwn('positions', feeds);
    return this.watchKeptPositions('positions', symbols, since, limit, subscribe, source);
  }

  override async watchBalance({ type = 'spot' }: Dict = {}) {
    const key = await this.streamKey('balance', {
      obtain: async () => this.safeString(await this.request('key', 'rest', 'POST'), 'key'),
      renew: () => this.request('key', 'rest', 'PUT'),
      renewEveryMs: 60_000,
    });
    // The key is part of the address, and no message builder is passed to `subscribeTopics`,
    // unlike for the other feeds.
    const url = `${this.urls.api.ws}/${key}`;
    const subscribe = (feeds: Feed[]) => this.subscribeTopics(url, named('balance', feeds));
    // For the type `spot` the balance is kept under `balance/spot`, which is where `handleMessage`
    // puts a frame whose `account` is `spot`. The two words must be equal.
    return this.watchKeptBalance(`balance/${type}`, subscribe, { url, load: () => this.request('balance') });
  }

  override async unWatchTradesForSymbols(symbols: string[]) {
    return this.unsubscribe('trades', symbols);
  }

  override async unWatchTickers(symbols?: Strings) {
    return this.unsubscribe('ticker', symbols);
  }

  override async unWatchOrderBook(symbol: string) {
    return this.unsubscribe('orderbook', [symbol]);
  }

  override async createOrderWs(
    symbol: string,
    type: string,
    side: string,
    size: number,
    price?: Num,
    params = {},
  ) {
    // Only a limit order needs a price; other types go out with whatever price they were given.
    if (type === 'limit') this.checkRequiredArgument('createOrderWs', price, 'price');
    // `clientOrderId` travels as `label`, so it is taken out before the remaining parameters are
    // checked. What the check returns is spread last into the order.
    const { clientOrderId: label, ...rest }: Dict = params;
    const others = this.refuseUnreadParameters('createOrderWs', rest);
    const order = { market: this.marketId(symbol), type, side, size, price, label, ...others };
    return this.requireOrderId(this.safeOrder(await this.command({ order })));
  }

  override async cancelOrderWs(id: string) {
    return this.safeOrder(await this.command({ cancel: id }));
  }

  override async fetchOpenOrdersWs() {
    return [this.safeOrder(await this.command({ list: 'open' }))];
  }

  override async cancelAllOrdersWs(symbol?: Str) {
    // With a known symbol the value is its market id; with no market it is `true`, for all of
    // them.
    return [this.safeOrder(await this.command({ cancelAll: this.marketOrNull(symbol)?.id ?? true }))];
  }

  /**
   * The credentials are checked while the message is built, before `hmac` needs the secret.
   */
  authenticate() {
    return this.loginOnce(this.urls.api.ws, (id) => {
      this.checkRequiredCredentials();
      return { id, login: [this.apiKey, this.hmac(`${this.milliseconds()}`, this.secret!, sha256)] };
    });
  }

  override handleMessage(client: StreamClient, message: Dict) {
    const { id, error, answer, market } = message;
    const symbol = this.safeSymbol(market);
    // The symbol of the frame is laid under the record, so a record that names its own keeps it.
    // Orders and positions do not pass through here.
    const of = (records: Dict[]) => records.map((record) => ({ symbol, ...record }));
    // The first kind that fits decides. Errors come before answers because a failed request
    // carries an `id` too, and would otherwise be settled with an empty answer.
    if (error) this.failRequest(client, id, this.matchedError(`${this.id} ${error}`, { exact: error }));
    else if (id) this.answerRequest(client, id, answer);
    else if (message.trades) this.keepRecords(client, 'trades', of(message.trades));
    else if (message.ticker) this.handleTicker(client, of([message.ticker]));
    else if (message.candle) this.handleCandle(client, market, message.candle);
    else if (message.book) this.replaceBook(client, 'orderbook', symbol, this.withChecksum(message.book));
    else if (message.change) this.updateBook(client, 'orderbook', symbol, this.withChecksum(message.change));
    else if (message.orders) this.keepRecords(client, 'orders', message.orders);
    else if (message.positions) this.keepPositions(client, 'positions', message.positions, message.terms);
    else if (message.balance) this.keepBalance(client, `balance/${message.account}`, message.balance);
  }

  private subscribe(channel: string, feeds: Feed[], terms?: Dict) {
    // For a market with the id `A` the channel `trades` gives `trades:A`. The message lists only
    // the topics in `added`, joined by commas.
    const topics = feeds.map((feed) => ({ ...feed, ...terms, name: nameOf(channel, feed.market) }));
    return this.subscribeTopics(this.urls.api.ws, topics, (added, id) => ({ id, sub: namesOf(added) }));
  }

  private async subscribeOwn(channel: string, feeds: Feed[]) {
    await this.authenticate();
    // These topics bear the bare channel name without a market, so the message needs nothing from
    // the added ones.
    return this.subscribeTopics(this.urls.api.ws, named(channel, feeds), (_added, id) => ({
      id,
      sub: channel,
    }));
  }

  private unsubscribe(stream: Stream, symbols: Strings) {
    const feeds = this.feedsOf(stream, symbols);
    return this.unsubscribeTopics(
      feeds,
      (topics, id) => ({ id, unsub: namesOf(topics) }),
      this.options.unsubscription,
    );
  }

  private async command(request: Dict): Promise<Dict> {
    await this.authenticate();
    // The answer is put into a list so that `safeDict` can read it at index 0, with an empty
    // dictionary to fall back on.
    return this.safeDict([await this.ask(this.urls.api.ws, (id) => ({ id, ...request }))], 0, {});
  }

  private handleTicker(client: StreamClient, tickers: Dict[]) {
    this.keepLatest(client, 'ticker', tickers);
    this.keepLatest(client, 'bidsasks', tickers);
  }

  private handleCandle(client: StreamClient, market: string, candle: any) {
    // The key must match what `nameOf` builds. Without a topic the timeframe is unknown, and the
    // candle is dropped.
    const topic = client.subscriptions[`candles:${market}`];
    if (topic) this.keepCandles(client, 'ohlcv', topic.symbol, topic.timeframe, [candle]);
  }

  /** Its checksum is the very text of all bids. */
  private withChecksum({ checksum, ...update }: Dict): BookUpdate {
    if (checksum === undefined) return update;
    return {
      ...update,
      // The level [100, 2] becomes `100x2`; with [99, 1] as the next bid, the text compared is
      // `100x2,99x1`. Asks do not count.
      textOf: (level) => level.join('x'),
      isIntact: ({ bids }) => bids.texts.join() === checksum,
    };
  }
}

const nameOf = (channel: string, market?: Market) => `${channel}:${market?.id}`;
const namesOf = (topics: { name: string }[]) => topics.map(({ name }) => name).join();
const named = (name: string, feeds: Feed[]) => feeds.map((feed) => ({ ...feed, name }));
const withNumbers = (positions: any[]) =>
  positions.map((position) => ({ ...position, contracts: Number(position.contracts) }));
