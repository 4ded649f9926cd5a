/*
 * Streams Bullish's public trades, books and tickers, and the user's own orders, trades, balances
 * and positions. Subscriptions are JSON-RPC commands sent through `watchPublic` or `watchPrivate`,
 * except for tickers, whose address already names the market. `handleMessage` separates answers to
 * commands from errors and data, and chooses a handler for data by `dataType`. The private
 * connection depends on the token of the REST class, whose expiry in `options` is reset when the
 * token is refused. Frames of several trading accounts can arrive there, so balances and positions
 * are kept with regard to `tradingAccountId`.
 */
import { lacks, supports } from '../base/capabilities.ts';
import { AuthenticationError, PermissionDenied, type BaseError } from '../base/errors.ts';
import type { Dict, Int, Market, Order, Position, Str, Strings, Trade } from '../base/records.ts';
import type { Feed, MarketFeed, Topic } from '../base/ws/feeds.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import type { RequestId } from '../base/ws/topicTable.ts';
import { bullish as bullishRest } from '../exchanges/bullish/index.ts';

/**
 * Positions are missing here because `handleMessage` recognises them by a part of the `dataType`.
 * The last entry is for errors that arrive as data and not as the answer to a command.
 */
const handlers = {
  V1TAAnonymousTradeUpdate: 'handleTrades',
  V1TATickerResponse: 'handleTicker',
  V1TALevel2: 'handleOrderBook',
  V1TAOrder: 'handleOrders',
  V1TATrade: 'handleMyTrades',
  V1TAAssetAccount: 'handleBalance',
  V1TAErrorResponse: 'handleErrorMessage',
} as const;

/**
 * The private address is complete, while the public one is only the host; `publicUrl` adds the
 * path.
 */
const addressesAt = (host: string) => ({
  ws: { public: `wss://${host}`, private: `wss://${host}/trading-api/v1/private-data` },
});

/**
 * Bullish has a connection for trades, one for books, one for each ticker, and a private one that opens with the token
 * of the REST login as a cookie. A browser cannot set that.
 */
export class bullish extends bullishRest {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: {
        ...supports(
          'ws watchBalance watchMyTrades watchOrderBook watchOrders watchPositions watchTicker watchTrades',
        ),
        ...lacks('watchOHLCV watchTickers'),
      },
      urls: {
        api: addressesAt('api.exchange.bullish.com'),
        test: addressesAt('api.simnext.bullish-test.com'),
      },
      streaming: { keepAlive: 99_000 },
      options: { ws: { cookies: {} } },
    });
  }

  /**
   * JSON-RPC repeats the id in the answer, and `handleMessage` finds the waiting request by it.
   * Ids are sent as text.
   */
  override streamRequestId(): string {
    return String(this.nextRequestId());
  }

  override async watchTicker(symbol: string, params: Dict = {}) {
    return this.watchLatest('ticker', symbol, ([feed]) => {
      const url = this.publicUrl(`tick/${feed!.market.id}`);
      // Each market has a connection to itself, so the constant name 'tick' cannot clash. The
      // message consists of the caller's parameters alone, without a subscribe command.
      return this.subscribeTopics(url, [{ ...feed!, name: 'tick' }], () => params);
    });
  }

  override async watchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}): Promise<Trade[]> {
    return this.watchRecords('trades', symbol, since, limit, ([feed]) =>
      this.watchPublic('trades', 'anonymousTrades', feed!, params),
    );
  }

  override async watchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    // The `snapshot` setting goes with `handleOrderBook`, which replaces the book with each frame
    // and never applies a change to it.
    const subscribe = ([feed]: MarketFeed[]) =>
      this.watchPublic('orderbook', 'l2Orderbook', { ...feed!, snapshot: 'always' }, params);
    return this.watchBooks('orderbook', symbol, limit, subscribe, params);
  }

  /** The parameter `tradingAccountId` adds that account's orders to the stream. */
  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Order[]> {
    // The account is taken out of the params because it belongs inside the command's own `params`,
    // whereas the rest is merged at the top level.
    const [account, query] = this.handleParamString(params, 'tradingAccountId');
    return this.watchRecords('orders', symbol, since, limit, (feeds) =>
      this.watchPrivate('orders', feeds, query, account),
    );
  }

  /** The parameter `tradingAccountId` adds that account's trades to the stream. */
  override async watchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Trade[]> {
    const [account, query] = this.handleParamString(params, 'tradingAccountId');
    // The exchange calls this private topic 'trades' as well, but the records go to 'myTrades',
    // since 'trades' holds the public ones.
    return this.watchRecords('myTrades', symbol, since, limit, (feeds) =>
      this.watchPrivate('trades', feeds, query, account),
    );
  }

  /** The balance of the account that the parameter `tradingAccountId` names, else of whichever changes next. */
  override async watchBalance(params: Dict = {}) {
    await this.loadMarkets();
    const [account, query] = this.handleParamString(params, 'tradingAccountId');
    // Account 123 is awaited under 'balance/123'. Without an account the key is plain 'balance',
    // which `handleBalance` resolves after every frame it keeps.
    return this.watchKeptBalance(account === undefined ? 'balance' : `balance/${account}`, (feeds) =>
      this.watchPrivate('assetAccounts', feeds, query, account),
    );
  }

  override async watchPositions(symbols?: Strings, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchKeptPositions('positions', symbols, since, limit, (feeds) =>
      this.watchPrivate('derivativesPositionsV2', feeds, params),
    );
  }

  watchPublic(path: string, topic: string, feed: MarketFeed & Pick<Topic, 'snapshot'>, params: Dict) {
    const symbol = feed.market.id;
    // The caller's parameters are laid over the whole command, beside `method` and `id`. One that
    // is meant for the inner `params` has to be nested there.
    return this.subscribeTopics(this.publicUrl(path), [{ ...feed, name: `${topic}:${symbol}` }], (_, id) =>
      this.deepExtend(command('subscribe', { topic, symbol }, id), params),
    );
  }

  watchPrivate(topic: string, feeds: Feed[], params: Dict, tradingAccountId?: Str) {
    const url = this.urls.api.ws.private;
    // The handshake must be set before the subscription opens the connection. The token is fetched
    // inside the callback, so a later connection asks for it again and does not reuse one captured
    // here.
    this.useHandshake(url, async () => ({ cookies: { JWT_COOKIE: await this.handleToken() } }));
    // Orders of account 123 get the name 'orders:123', those without an account 'orders:'. The two
    // are separate topics on one connection.
    const topics = feeds.map((feed) => ({ ...feed, name: `${topic}:${tradingAccountId ?? ''}` }));
    // An undefined account vanishes when the command is written as JSON, so it need not be left
    // out by hand.
    return this.subscribeTopics(url, topics, (_, id) =>
      this.deepExtend(command('subscribe', { topic, tradingAccountId }, id), params),
    );
  }

  private publicUrl(path: string): string {
    return `${this.urls.api.ws.public}/trading-api/v1/market-data/${path}`;
  }

  /** A token that was refused is not tried again. */
  override onError(client: StreamClient, error: unknown) {
    if (this.refusesToken(client, error)) this.options.tokenExpires = 0;
  }

  private refusesToken(client: StreamClient, error: unknown): boolean {
    // `PermissionDenied` is a kind of `AuthenticationError`, hence the second test: a missing
    // permission is no reason to give up the token.
    const isAboutLogin = error instanceof AuthenticationError && !(error instanceof PermissionDenied);
    return isAboutLogin && client.url === this.urls.api.ws.private;
  }

  override ping() {
    // The ping is a command like the others and so takes a fresh id from the same sequence.
    return command('keepalivePing', {}, this.streamRequestId());
  }

  override handleMessage(client: StreamClient, message: Dict) {
    // The default for `dataType` lets `includes` below work on frames that have none.
    const { id, result, error, data, dataType = '' } = message;
    // Answers are dealt with before data, since they carry an id and no `dataType` to choose a
    // handler by.
    if (result) return void this.answerRequest(client, id);
    if (error) return this.handleErrorMessage(client, message);
    const handler = dataType.includes('Position')
      ? 'handlePositions'
      : handlers[dataType as keyof typeof handlers];
    // An unknown data type, or a frame without data, is ignored.
    if (handler && data) this[handler](client, message);
  }

  /** The refusal of a command names its id; any other error concerns everybody on the connection. */
  handleErrorMessage(client: StreamClient, message: Dict) {
    // A refused command has its details in `error`, an error sent as data has them in `data`.
    const error = this.errorOf(message.error ?? message.data);
    // Only a new connection can carry another token.
    if (this.refusesToken(client, error)) client.onError(error);
    else this.failRequest(client, message.error && message.id, error);
  }

  private errorOf(raw: Dict): BaseError {
    return this.matchedError(`${this.id} ${this.json(raw)}`, {
      exact: this.safeString(raw, 'errorCode'),
      broad: this.safeString(raw, 'errorCodeName'),
    });
  }

  /** An update holds only what has changed. */
  handleTicker(client: StreamClient, { type, data }: Dict) {
    if (type !== 'snapshot' && type !== 'update') return;
    const market = this.safeMarket(this.safeString(data, 'symbol'));
    // If the held `info` is {last: 100, bid: 99} and the update {bid: 98}, the result is {last:
    // 100, bid: 98}. This relies on `info` holding the merged raw record of the frame before. With
    // no ticker held yet, the update stands alone.
    const raw = type === 'update' ? { ...this.tickers[market.symbol]?.info, ...data } : data;
    this.keepLatest(client, 'ticker', [this.parseTicker(raw, market)]);
  }

  handleTrades(client: StreamClient, { data }: Dict) {
    const market = this.safeMarket(this.safeString(data, 'symbol'));
    this.keepRecords(client, 'trades', this.parseTrades(this.safeRecords(data, 'trades'), market));
  }

  /** Every frame is the whole book. */
  handleOrderBook(client: StreamClient, { data }: Dict) {
    // Of a range such as [101, 105] the last number, 105, becomes the nonce. An empty range gives
    // none.
    const range = this.safeList(data, 'sequenceNumberRange', []);
    this.replaceBook(client, 'orderbook', this.safeSymbol(this.safeString(data, 'symbol')), {
      bids: this.separateBidsOrAsks(this.safeList(data, 'bids', [])),
      asks: this.separateBidsOrAsks(this.safeList(data, 'asks', [])),
      timestamp: this.safeInteger(data, 'timestamp'),
      nonce: this.safeInteger(range, range.length - 1),
    });
  }

  /** A side comes as one flat list, in which each price is followed by its quantity. */
  separateBidsOrAsks(values: unknown[]): unknown[][] {
    const levels = [];
    // The step of two pairs the values up: ['100', '2', '101', '3'] becomes [['100', '2'], ['101',
    // '3']].
    for (let place = 0; place < values.length; place += 2) levels.push([values[place], values[place + 1]]);
    return levels;
  }

  handleOrders(client: StreamClient, message: Dict) {
    const orders = this.entriesOfFrame(message).map((raw) => this.parseOrder(raw));
    this.keepRecords(client, 'orders', orders);
  }

  handleMyTrades(client: StreamClient, message: Dict) {
    const trades = this.entriesOfFrame(message).map((raw) => this.parseTrade(raw));
    this.keepRecords(client, 'myTrades', trades);
  }

  handleBalance(client: StreamClient, message: Dict) {
    // A frame that names no account is kept under 'default'.
    const account = this.safeString(message, 'tradingAccountId', 'default');
    const isComplete = message.type === 'snapshot';
    // The copy lets `info` be set below without touching the object that `parseBalance` returned.
    const balance = { ...this.parseBalance(this.entriesOfFrame(message)) };
    if (!isComplete) balance.info = message;
    this.keepBalance(client, `balance/${account}`, balance, { isComplete });
    // This wakes those who named no account. It has to follow `keepBalance`, which stores the
    // balance that is read here.
    client.resolve((this.balance as Dict)[account], 'balance');
  }

  /** Positions are netted. A snapshot lists all that are open, but only those of its own account. */
  handlePositions(client: StreamClient, message: Dict) {
    const positions = this.entriesOfFrame(message).map((raw) => this.parsePosition(raw));
    const account = this.safeString(message, 'tradingAccountId');
    // A held position whose record names no account counts as belonging to this frame's account.
    // If the frame itself names none, no position is taken for another's.
    const isOfOther = ({ info }: Position) =>
      account !== undefined && this.safeString(info, 'tradingAccountId', account) !== account;
    // Says whether this frame may speak for a market. If account A holds an open position in one
    // and the frame is of account B, the answer is no; a held position with zero contracts does
    // not stand in the way.
    const covers = ({ symbol }: Market | Position) =>
      !this.positions?.some((held: Position) => held.symbol === symbol && held.contracts && isOfOther(held));
    const isComplete = message.type === 'snapshot';
    // Where another account holds the market too, the opposite side may be that account's.
    const isOneWay = positions.every(covers);
    // The snapshot is complete only for the markets that `covers` accepts, so that positions of
    // another account are not taken for closed because they are absent from it.
    this.keepPositions(client, 'positions', positions, {
      isOneWay,
      isComplete,
      covers,
      // Another account may hold some that are still to come.
      isFor: () => false,
    });
  }

  /** An update is one record, a snapshot a list. */
  private entriesOfFrame({ data }: Dict): Dict[] {
    // Wrapping and flattening by one level turns a single record into a list of one and leaves a
    // list as it was.
    return this.recordsOf([data].flat());
  }
}

const command = (method: string, params: Dict, id: RequestId) => ({
  jsonrpc: '2.0',
  type: 'command',
  method,
  params,
  id,
});
