import { lacks, supports } from '../base/capabilities.ts';
import { AuthenticationError, ExchangeError, NotSupported } from '../base/errors.ts';
import type { Dict, Int, Market, Order, Str, Strings, Tickers, Trade } from '../base/records.ts';
import type { BookSnapshot, BookUpdate } from '../base/ws/bookUpdates.ts';
import type { Ending, Feed, Stream, Topic } from '../base/ws/feeds.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import type { HeldTopic, RequestId } from '../base/ws/topicTable.ts';
import type { Kind } from '../exchanges/xt/core.ts';
import { xt as xtRest } from '../exchanges/xt/index.ts';
import { TRIGGERED } from '../exchanges/xt/orders.ts';

type Access = 'public' | 'private';

const paths = {
  spot: { public: 'public', private: 'private' },
  contract: { public: 'market', private: 'user' },
};

const handlers = {
  kline: 'handleOHLCV',
  depth: 'handleOrderBook',
  depth_update: 'handleOrderBook',
  ticker: 'handleTicker',
  agg_ticker: 'handleTicker',
  tickers: 'handleTickers',
  agg_tickers: 'handleTickers',
  trade: 'handleTrade',
  balance: 'handleBalance',
  order: 'handleOrder',
  position: 'handlePosition',
} as const;

/** As milliseconds this is in 1973, so a smaller time is one in seconds. */
const EARLIEST_MS = 1e11;

/** Of a pair. The stream tells only what changes, so a book knows nothing behind the levels that it begins with. */
const DEEPEST_BOOK = 500;
const CONTRACT_LEVELS = 50;

const tokenRefusals = ['invalid_listen_key', 'token expire'];

/** So may the wallet for contracts be asked for. */
const typesOfContracts = /swap|future|contract|linear|inverse|option/i;

/** XT has a public and a private connection for spot, and two more for contracts. Both kinds share their market ids. */
export class xt extends xtRest {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: {
        ...supports(`
          ws unWatchOHLCV unWatchOrderBook unWatchTicker unWatchTickers unWatchTrades watchBalance watchMyTrades
          watchOHLCV watchOrderBook watchOrders watchPositions watchTicker watchTickers watchTrades`),
        ...lacks('watchTradesForSymbols'),
      },
      urls: { api: { ws: { spot: 'wss://stream.xt.com', contract: 'wss://fstream.xt.com/ws' } } },
      streaming: { keepAlive: 20_000 },
      options: {
        tradesLimit: 1000,
        ordersLimit: 1000,
        OHLCVLimit: 1000,
        watchTicker: { method: 'ticker' },
        watchTickers: { method: 'tickers' },
        watchPositions: { type: 'swap', fetchPositionsSnapshot: true, awaitPositionsSnapshot: true },
      },
    });
  }

  /** Contracts also have the `method` "agg_ticker". */
  override async watchTicker(symbol: string, params: Dict = {}) {
    const [method, rest] = this.handleOptionAndParams(params, 'watchTicker', 'method', 'ticker');
    return this.watchLatest(`ticker/${method}`, symbol, (feeds) =>
      this.subscribe(`${method}@${feeds[0]!.market.id}`, 'public', 'watchTicker', feeds, rest),
    );
  }

  override async unWatchTicker(symbol: string, params: Dict = {}): Promise<unknown> {
    const usual = this.handleOption('watchTicker', 'method', 'ticker');
    const [method, rest] = this.handleOptionAndParams(params, 'unWatchTicker', 'method', usual);
    return this.unWatchMarket(`ticker/${method}`, symbol, rest);
  }

  /**
   * Of the symbols' one kind, else of the parameter `type`; without symbols it gives all that are kept. Contracts also
   * have the `method` "agg_tickers".
   */
  override async watchTickers(symbols?: Strings, params: Dict = {}): Promise<Tickers> {
    await this.loadMarkets();
    const [method, rest] = this.handleOptionAndParams(params, 'watchTickers', 'method', 'tickers');
    const [kind] = this.kindOfCall('watchTickers', this.marketOrNull(symbols?.[0]), rest);
    // The connection would never tell of a market of the other kind.
    const stranger = symbols?.find((symbol) => !this.market(symbol)[kind]);
    if (stranger) this.marketSymbols([symbols![0]!, stranger], undefined, false, true);
    const subscribe = (feeds: Feed[]) => this.subscribe(method, 'public', 'watchTickers', feeds, rest);
    const tickers = await this.watchLatestForSymbols(`ticker/${kind} ${method}`, symbols, subscribe, {
      orAll: true,
    });
    return symbols?.length ? tickers : { ...this.tickers };
  }

  override async unWatchTickers(symbols?: Strings, params: Dict = {}): Promise<unknown> {
    if (symbols?.length) {
      throw new NotSupported(
        `${this.id} unWatchTickers() does not support symbols argument, unsubscribtion is for all tickers at once only`,
      );
    }
    await this.loadMarkets();
    const usual = this.handleOption('watchTickers', 'method', 'tickers');
    const [method, rest] = this.handleOptionAndParams(params, 'unWatchTickers', 'method', usual);
    const [kind] = this.kindOfCall('unWatchTickers', undefined, rest);
    await this.unSubscribe(this.feedsOf(`ticker/${kind} ${method}`), rest);
    // Its frames have brought all markets, also those that nobody asked for.
    this.cleanCache({ topic: 'ticker' });
    return this.newUpdates || this.tickers;
  }

  override async watchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords('trades', symbol, since, limit, (feeds) =>
      this.subscribe(`trade@${feeds[0]!.market.id}`, 'public', 'watchTrades', feeds, params),
    );
  }

  override async unWatchTrades(symbol: string, params: Dict = {}): Promise<unknown> {
    return this.unWatchMarket('trades', symbol, params);
  }

  override async watchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchCandles('ohlcv', symbol, timeframe, since, limit, (feeds) =>
      this.subscribe(`kline@${feeds[0]!.market.id},${timeframe}`, 'public', 'watchOHLCV', feeds, params),
    );
  }

  override async unWatchOHLCV(symbol: string, timeframe = '1m', params: Dict = {}): Promise<unknown> {
    await this.loadMarkets();
    return this.unSubscribe(this.candleFeedsOf('ohlcv', [[symbol, timeframe]]), params);
  }

  /** The parameter `levels` asks for the channel of that depth. */
  override async watchOrderBook(symbol: string, limit?: Int, { levels, ...rest }: Dict = {}) {
    const delay = this.handleOption('watchOrderBook', 'snapshotDelay', 25);
    return this.watchBooks('orderbook', symbol, limit, ([feed]) => {
      const { id, spot } = feed!.market;
      const limits = spot ? { limit: DEEPEST_BOOK, levels: DEEPEST_BOOK } : { levels: CONTRACT_LEVELS };
      const snapshot = levels ? 'always' : { delay, ...limits };
      const name = levels ? `depth@${id},${levels}` : `depth_update@${id}`;
      return this.subscribe(name, 'public', 'watchOrderBook', [{ ...feed!, snapshot }], rest);
    });
  }

  /** Ends the book as it was subscribed, whatever its `levels` were. */
  override async unWatchOrderBook(symbol: string, params: Dict = {}): Promise<unknown> {
    return this.unWatchMarket('orderbook', symbol, this.omit(params, 'levels'));
  }

  /** Without a symbol, the parameter `type` tells whether spot or contracts are meant. */
  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const [kind] = this.kindOfCall('watchOrders', this.marketOrNull(symbol), params);
    return this.watchRecords<Order>(`orders/${kind}`, symbol, since, limit, (feeds) =>
      this.subscribe('order', 'private', 'watchOrders', feeds, params),
    );
  }

  /** Without a symbol, the parameter `type` tells whether spot or contracts are meant. */
  override async watchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const [kind] = this.kindOfCall('watchMyTrades', this.marketOrNull(symbol), params);
    return this.watchRecords<Trade>(`myTrades/${kind}`, symbol, since, limit, (feeds) =>
      this.subscribe('trade', 'private', 'watchMyTrades', feeds, params),
    );
  }

  /** The parameter `type` tells whether spot or contracts are meant; no other wallet is streamed. */
  override async watchBalance(params: Dict = {}) {
    await this.loadMarkets();
    const [type] = this.handleMarketTypeAndParams('watchBalance', undefined, params);
    if (type !== 'spot' && !typesOfContracts.test(type)) {
      throw new NotSupported(`${this.id} watchBalance() does not support the type ${type}`);
    }
    const [kind] = this.kindOfCall('watchBalance', undefined, params);
    return this.watchKeptBalance(`balance/${kind}`, (feeds) =>
      this.subscribe('balance', 'private', 'watchBalance', feeds, params),
    );
  }

  override async watchPositions(symbols?: Strings, since?: Int, limit?: Int, params: Dict = {}) {
    const subscribe = (feeds: Feed[]) =>
      this.subscribe('position', 'private', 'watchPositions', feeds, params);
    // REST lists either the linear or the inverse ones.
    const [family] = this.contractFamilyOf('fetchPositions', undefined, {});
    return this.watchKeptPositions('positions', symbols, since, limit, subscribe, {
      url: this.streamUrl('contract', 'private'),
      load: () => this.loadOpenPositions(),
      covers: (market) => this.familyOfMarket(market) === family,
    });
  }

  /** The token of a private connection, for as long as that lives. */
  async getListenKey(isContract: boolean): Promise<string> {
    this.checkRequiredCredentials();
    const url = this.streamUrl(isContract ? 'contract' : 'spot', 'private');
    const obtain = async () =>
      isContract
        ? this.safeText(await this.privateLinearGetFutureUserV1UserListenKey(), 'result')
        : this.safeText(this.resultOf(await this.privateSpotPostWsToken()), 'accessToken');
    return this.streamKey(url, { obtain, url, endsWithConnection: true });
  }

  /** All feeds go to the connection of the first. */
  async subscribe(
    name: string,
    access: Access,
    methodName: string,
    feeds: Omit<Topic, 'name'>[],
    params: Dict,
  ) {
    const [kind, rest] = this.kindOfCall(methodName, feeds[0]!.market, params);
    const isContract = kind === 'contract';
    const token = access === 'private' ? await this.getListenKey(isContract) : undefined;
    const withToken = token && (isContract ? { params: [`${name}@${token}`] } : { listenKey: token });
    const topics = feeds.map((feed) => ({ ...feed, name, kind }));
    return this.subscribeTopics(this.streamUrl(kind, access), topics, ([topic], id) => ({
      ...topicMessage('subscribe', topic!, id),
      ...withToken,
      ...rest,
    }));
  }

  unSubscribe(feeds: Ending[], params: Dict) {
    const rest = this.omit(params, 'type', 'defaultType');
    const build = ([topic]: HeldTopic[], id: RequestId) => ({
      ...topicMessage('unsubscribe', topic!, id),
      ...rest,
    });
    return this.unsubscribeTopics(feeds, build, { perMessage: 1 });
  }

  private async unWatchMarket(stream: Stream, symbol: string, params: Dict) {
    await this.loadMarkets();
    return this.unSubscribe(this.marketFeedsOf(stream, symbol), params);
  }

  /** A market is streamed only by the connection of its own kind, whatever the parameter `type` says. */
  private kindOfCall(methodName: string, market: Market | undefined, params: Dict): [Kind, Dict] {
    const [type, rest] = this.handleMarketTypeAndParams(methodName, market, params);
    return [(market?.type ?? type) === 'spot' ? 'spot' : 'contract', rest];
  }

  private streamUrl(kind: Kind, access: Access): string {
    return `${this.urls.api.ws[kind]}/${paths[kind][access]}`;
  }

  /** The time in milliseconds; in a message the name of the stream follows it. */
  override streamRequestId() {
    return this.nextNonce(this.milliseconds());
  }

  override ping() {
    return 'ping';
  }

  override handleMessage(client: StreamClient, message: Dict) {
    const { event, topic, data, msg } = message;
    if (tokenRefusals.includes(msg)) {
      client.onError(new AuthenticationError(`${this.id} ${this.json(message)}`));
    } else if (event === undefined) {
      this.handleSubscriptionStatus(client, message);
    } else if (data && Object.hasOwn(handlers, topic)) {
      const isOwnTrade = topic === 'trade' && isPrivate(client);
      this[isOwnTrade ? 'handleMyTrades' : handlers[topic as keyof typeof handlers]](client, message);
    }
  }

  /** The answer to a subscription or an unsubscription. A refusal whose id is unknown concerns everybody. */
  handleSubscriptionStatus(client: StreamClient, message: Dict) {
    const id = /^\d+/.exec(this.safeString(message, 'id', ''))?.[0];
    if (['0', '200'].includes(this.safeString(message, 'code', '0')))
      return void this.answerRequest(client, id);
    const error = new ExchangeError(`${this.id} ${this.json(message)}`);
    if (!this.failRequest(client, id, error)) this.failRequest(client, undefined, error);
  }

  handleTicker(client: StreamClient, { event, data }: Dict) {
    const market = this.marketOn(client, data);
    if (market) this.keepLatest(client, `ticker/${event.split('@')[0]}`, [this.parseTicker(data, market)]);
  }

  handleTickers(client: StreamClient, message: Dict) {
    const tickers = this.safeRecords(message, 'data').flatMap((raw) => {
      const market = this.marketOn(client, raw);
      return market ? this.parseTicker(raw, market) : [];
    });
    this.keepLatest(client, `ticker/${kindOn(client)} ${message.topic}`, tickers);
  }

  handleTrade(client: StreamClient, { data }: Dict) {
    this.keepRecords(client, 'trades', this.tradesOf(data, this.marketOn(client, data)));
  }

  handleMyTrades(client: StreamClient, { data }: Dict) {
    const trades = this.tradesOf(data, this.marketOfAccount(client, data));
    this.keepRecords(client, `myTrades/${kindOn(client)}`, trades);
  }

  /** A trade may name its market in capitals, or one that is newer than the list. */
  private tradesOf(raw: Dict, market?: Market): Trade[] {
    if (!market) return [];
    const t = this.timeOf(raw, 't', 'time', 'timestamp');
    return [{ ...this.parseTrade({ ...raw, s: undefined, symbol: undefined, t }, market), info: raw }];
  }

  /** Contracts tell the times of the account in seconds. */
  private timeOf(raw: Dict, ...keys: string[]): Int {
    const time = this.safeIntegerN(raw, keys);
    return time !== undefined && time < EARLIEST_MS ? time * 1000 : time;
  }

  handleOHLCV(client: StreamClient, { data }: Dict) {
    const market = this.marketOn(client, data);
    if (market) this.keepCandles(client, 'ohlcv', market.symbol, data.i, [this.parseOHLCV(data, market)]);
  }

  /** A frame of a channel with `levels` is the whole book; in others, spot and contracts name the span differently. */
  handleOrderBook(client: StreamClient, { topic, data }: Dict) {
    const symbol = this.marketOn(client, data)?.symbol;
    if (!symbol || !this.topicOf(client, 'orderbook', symbol)?.name.startsWith(`${topic}@`)) return;
    this[topic === 'depth' ? 'replaceBook' : 'updateBook'](client, 'orderbook', symbol, {
      bids: data.b,
      asks: data.a,
      timestamp: this.safeInteger(data, 't'),
      first: this.safeInteger2(data, 'fi', 'fu'),
      last: this.safeInteger2(data, 'i', 'u'),
    });
  }

  override getCacheIndex(snapshot: BookSnapshot, parked: BookUpdate[]): number {
    const isTooOld = Number(snapshot.nonce) < Number(parked[0]?.first ?? parked[0]?.last) - 1;
    return isTooOld ? -1 : super.getCacheIndex(snapshot, parked);
  }

  handleOrder(client: StreamClient, { data }: Dict) {
    const market = this.marketOfAccount(client, data);
    if (market) this.keepRecords(client, `orders/${kindOn(client)}`, [this.parseWsOrder(data, market)]);
  }

  /** Spot has the short keys, contracts have the long ones. */
  override parseWsOrder(raw: Dict, market?: Market): Order {
    const own = market ?? this.marketOfRecord(this.safeString2(raw, 's', 'symbol'), undefined, raw, ['s']);
    const fee = this.safeText(raw, 'f');
    const filled = this.safeString2(raw, 'eq', 'executedQty');
    const state = this.safeString2(raw, 'st', 'state');
    const order = this.safeOrder(
      {
        id: this.safeString2(raw, 'i', 'orderId'),
        clientOrderId: this.safeString2(raw, 'ci', 'clientOrderId'),
        timestamp: this.timeOf(raw, 'ct', 'createdTime', 'createTime'),
        symbol: own.symbol,
        type: this.safeStringLower2(raw, 'tp', 'orderType'),
        side: this.safeStringLower2(raw, 'sd', 'orderSide'),
        price: this.safeString2(raw, 'p', 'price'),
        average: this.safeString2(raw, 'ap', 'avgPrice'),
        amount: this.safeString2(raw, 'oq', 'origQty'),
        filled,
        remaining: this.safeString(raw, 'lq'),
        status: this.parseOrderStatus(state),
        fee: fee && { cost: fee, currency: undefined },
        info: raw,
      },
      own,
    );
    return state === TRIGGERED ? this.withoutFill(order, filled) : order;
  }

  /** The account of spot also tells of the one on margin. */
  handleBalance(client: StreamClient, { data }: Dict) {
    const code = this.safeCurrencyCode(this.safeString2(data, 'c', 'coin'));
    if (code === undefined || data.z === 'LEVER') return;
    const entry = {
      free: this.safeString(data, 'availableBalance'),
      used: this.safeString(data, 'f') ?? this.marginsOf(data),
      total: this.safeString2(data, 'b', 'walletBalance'),
    };
    this.keepBalance(client, `balance/${kindOn(client)}`, { info: data, [code]: entry });
  }

  handlePosition(client: StreamClient, { data }: Dict) {
    const id = this.safeStringLower2(data, 's', 'symbol');
    // The contract may be newer than the markets.
    const market =
      this.marketOn(client, data) ?? (id && this.safeMarket(id, undefined, undefined, 'contract'));
    if (market) this.keepPositions(client, 'positions', [this.parsePosition(data, market)]);
  }

  /** The account also tells of markets that are newer than the list. */
  private marketOfAccount(client: StreamClient, raw: Dict): Market | undefined {
    const id = this.safeStringLower2(raw, 's', 'symbol');
    return id ? this.marketOfKind(id, kindOn(client)) : undefined;
  }

  /** The market of a record, if the connection's kind has one of that id. */
  private marketOn(client: StreamClient, raw: Dict): Market | undefined {
    const id = this.safeStringLower2(raw, 's', 'symbol');
    const kind = kindOn(client);
    return this.safeList(this.markets_by_id, id ?? '')?.find((market) => market[kind]);
  }
}

const kindOn = ({ url }: StreamClient): Kind =>
  Object.values(paths.spot).some((path) => url.endsWith(`/${path}`)) ? 'spot' : 'contract';

const isPrivate = ({ url }: StreamClient) =>
  Object.values(paths).some((path) => url.endsWith(`/${path.private}`));

function topicMessage(method: string, { name, kind }: HeldTopic, id: RequestId) {
  return { method: kind === 'spot' ? method : method.toUpperCase(), id: `${id}${name}`, params: [name] };
}
