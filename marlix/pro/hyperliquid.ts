/*
 * Streams Hyperliquid's market data and wallet state over one public address, and sends orders
 * over the same address. A watch method describes its channel as `terms`, from which `nameOf`
 * derives the name that also matches confirmations. Incoming frames pass `handleErrorMessage`
 * first and then go to the handler that the table gives for their channel. Order methods build a
 * signed action with the REST code, wrap it with a request id and wait until `handleWsPost` or a
 * refusal settles that id. Balance and positions of the perpetuals share one channel, so a change
 * to its terms or name touches both.
 */
import { supports } from '../base/capabilities.ts';
import { ExchangeError, NotSupported } from '../base/errors.ts';
import type {
  Balance,
  Bool,
  Dict,
  Int,
  Market,
  Num,
  Order,
  OrderRequest,
  OrderSide,
  OrderType,
  Str,
  Strings,
  Ticker,
  Trade,
} from '../base/records.ts';
import { kindOf, type Feed, type Stream } from '../base/ws/feeds.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import type { HeldTopic, RequestId } from '../base/ws/topicTable.ts';
import { hyperliquid as hyperliquidRest } from '../exchanges/hyperliquid/index.ts';
import type { SignedAction } from '../exchanges/hyperliquid/signing.ts';
import {
  handlerOf,
  withChannelStreams,
  type AnyFeed,
  type Channel,
  type Method,
} from '../protocols/streams/walletChannels.ts';

/**
 * Maps the channel of a frame to the method that takes it. `clearinghouseState` leads only to
 * `handleBalance`, which passes the frame on to the positions itself. `as const` keeps the names
 * literal, so that `this[handler]` can be typed.
 */
const handlers = {
  trades: 'handleTrades',
  l2Book: 'handleOrderBook',
  candle: 'handleOHLCV',
  orderUpdates: 'handleOrder',
  userFills: 'handleMyTrades',
  webData2: 'handleWsTickers',
  allMids: 'handleWsTickers',
  post: 'handleWsPost',
  subscriptionResponse: 'handleSubscriptionResponse',
  clearinghouseState: 'handleBalance',
  spotState: 'handleBalance',
} as const;

/**
 * Used by `channelOf` alone. Tickers, balances and positions are not listed, because their watch
 * methods build the channel themselves.
 */
const channelTypes: Dict = {
  orderbook: 'l2Book',
  trades: 'trades',
  ohlcv: 'candle',
  orders: 'orderUpdates',
  myTrades: 'userFills',
};

/** Hyperliquid streams anybody's account, but one address per channel. Orders are the signed actions of REST. */
export class hyperliquid extends withChannelStreams(hyperliquidRest) {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: supports('createOrdersWs unWatchBalance unWatchPositions watchBalance watchPositions'),
      urls: {
        api: { ws: { public: 'wss://api.{hostname}/ws' } },
        test: { ws: { public: 'wss://api.hyperliquid-testnet.xyz/ws' } },
      },
    });
  }

  /** The markets of a HIP-3 DEX have only their mid price; without symbols, the parameter `dex` asks for all of one. */
  override async watchTickers(symbols?: Strings, params: Dict = {}) {
    // `dex` is taken out here, so it is not sent along with the remaining params.
    const [type, { dex: namedDex, ...rest }] = this.handleOptionAndParams(
      params,
      'watchTickers',
      'channel',
      'webData2',
    );
    // The market's own DEX counts; the parameter `dex` matters only for a feed without a market.
    // With `dex: 'abc'` and no symbols, the terms have the type "allMids", the name is "allMids
    // abc" and the stream is "ticker/abc". Without a DEX the type stays the chosen channel.
    const topicOf = ({ symbol, market }: Feed) => {
      const dex = market ? this.safeText(market.info, 'dex') : namedDex;
      const terms = { type: dex ? 'allMids' : type, user: this.options.zeroAddress, dex };
      // The feed is made anew under the stream of its DEX, since `handleWsTickers` files the
      // tickers of a DEX under that same stream.
      return { ...this.feedsOf(tickersOf(dex), symbol)[0]!, name: nameOf(terms), terms };
    };
    const subscribe = (feeds: Feed[]) => this.watchChannels(feeds.map(topicOf), rest);
    return this.watchLatestForSymbols('ticker', symbols, subscribe, { orAll: true });
  }

  /** With the parameter `dex` it ends only the tickers of that DEX. */
  override async unWatchTickers(symbols?: Strings, params: Dict = {}): Promise<unknown> {
    await this.loadMarkets();
    // There is no default channel here, so `type` can be undefined and then limits nothing.
    const [type, { dex, ...rest }] = this.handleOptionAndParams(params, 'unWatchTickers', 'channel');
    const feeds = this.feedsOf(tickersOf(dex ?? '*'), symbols);
    // Topics of a DEX pass whatever the channel option says, as they use "allMids" in any case.
    // For the main tickers a given channel must match: with "webData2", a held main topic of type
    // "allMids" goes on.
    return this.unWatchChannels(feeds, rest, ({ terms }) => !type || terms.dex || terms.type === type);
  }

  /**
   * The perpetuals' balance; the tokens for the parameter `type: 'spot'` and for a unified account. `dex` names a
   * HIP-3 DEX, `user` another wallet.
   */
  override async watchBalance(params: Dict = {}): Promise<Balance> {
    // The stream chosen here must be the one under which `handleBalance` keeps the result,
    // "balance/swap" or "balance/spot".
    const [stream, channel, rest] = await this.balanceChannel('watchBalance', params);
    return this.watchKeptBalance(stream, ([feed]) => this.watchChannels([{ ...feed!, ...channel }], rest));
  }

  /** Positions share a channel with the perpetuals' balance, and go on. */
  async unWatchBalance(params: Dict = {}): Promise<unknown> {
    const [stream, { terms }, rest] = await this.balanceChannel('unWatchBalance', params);
    return this.unWatchState(stream, terms.user, rest);
  }

  /**
   * Decides between the two kinds of balance for both watching and unwatching, so that the second
   * finds what the first opened. A `dex` leads to the perpetuals' state even with `type: 'spot'`,
   * and spares the question about the account's kind. Otherwise a spot type or a unified account
   * leads to the tokens.
   */
  private async balanceChannel(
    methodName: string,
    params: Dict,
  ): Promise<[Stream<'balance'>, Channel, Dict]> {
    await this.loadMarkets();
    const [type, afterType] = this.handleMarketTypeAndParams(methodName, undefined, params);
    const [user, afterUser] = this.handlePublicAddress(methodName, afterType);
    // `enableUnifiedMargin` is only a hint for this choice and must not reach the message, so it
    // is dropped from `rest`. `isUnifiedUser` still gets it through `afterUser`.
    const { enableUnifiedMargin, ...rest } = afterUser;
    const isUnified = !rest.dex && (await this.isUnifiedUser(methodName, user, afterUser));
    if (rest.dex || (type !== 'spot' && !isUnified)) {
      return ['balance/swap', userChannel({ type: 'clearinghouseState', user, dex: rest.dex }), rest];
    }
    // For a unified account the terms carry `isPortfolioMargin: true`; for a plain spot balance
    // the key is absent, not false.
    const terms = { type: 'spotState', user, ...(isUnified && { isPortfolioMargin: true }) };
    return ['balance/spot', userChannel(terms), rest];
  }

  /** The options remember only the own wallet's kind; that of another must not be asked for anew with each frame. */
  private isUnifiedUser(methodName: string, user: string, params: Dict): Promise<Bool> {
    const ask = async () => (await this.isUnifiedEnabled(methodName, user, false, params))[0];
    // Addresses are compared in lower case, as the same wallet may be written in either case.
    const isOwn = user.toLowerCase() === this.walletAddress?.toLowerCase();
    if (isOwn || params.enableUnifiedMargin !== undefined) return ask();
    // The key holds the address, so the answers for different wallets stay apart. The last
    // argument accepts only a definite answer; undefined does not count as one.
    return this.setUpOnce(`kind of ${user}`, ask, (isUnified) => isUnified !== undefined);
  }

  /** Those of one DEX: that of the symbols, else the parameter `dex`, else the main one. */
  override async watchPositions(symbols?: Strings, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchKeptPositions('positions', symbols, since, limit, (feeds) => {
      const [user, rest] = this.handlePublicAddress('watchPositions', params);
      // Symbols outrank the parameter `dex`. An empty list counts as no symbols.
      const dex = symbols?.length ? this.getDexFromSymbols('watchPositions', symbols) : rest.dex;
      const channel = userChannel({ type: 'clearinghouseState', user, dex });
      return this.watchChannels(
        feeds.map((feed) => ({ ...feed, ...channel })),
        rest,
      );
    });
  }

  override async unWatchPositions(symbols?: Strings, params: Dict = {}): Promise<unknown> {
    // The state arrives for a whole wallet, so a single symbol cannot be ended. An empty list is
    // let through like none.
    if (symbols?.length) {
      throw new NotSupported(
        `${this.id} unWatchPositions() does not support a symbol parameter, you must unwatch all orders`,
      );
    }
    await this.loadMarkets();
    return this.unWatchState('positions', ...this.handlePublicAddress('unWatchPositions', params));
  }

  private unWatchState(stream: Stream, user: string, params: Dict) {
    // Without `dex`, the comparison sets the topic's DEX against itself and holds for any of them;
    // with `dex: 'abc'` only topics on "abc" match. The user is lowered because `userChannel`
    // stores the account that way.
    const isMeant = ({ account, terms }: HeldTopic) =>
      account === user.toLowerCase() && terms.dex === (params.dex ?? terms.dex);
    return this.unWatchChannels(this.feedsOf(stream), params, isMeant);
  }

  override async createOrderWs(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    // Markets must be loaded before the arguments are parsed, since the symbol has to be turned
    // into a market.
    await this.loadMarkets();
    // The undefined first argument is the place of the order id, which `editOrderWs` fills.
    const [order, shared] = this.parseCreateEditOrderArgs(
      undefined,
      symbol,
      type,
      side,
      amount,
      price,
      params,
    );
    return this.postOne('createOrderWs', this.createOrdersRequest([order], shared));
  }

  override async createOrdersWs(orders: OrderRequest[], params: Dict = {}) {
    await this.loadMarkets();
    // The orders share one action and thus one request id, so a single reply settles the whole
    // batch.
    return this.postBatch('createOrdersWs', this.createOrdersRequest(orders, params));
  }

  override async editOrderWs(
    id: string,
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount?: Num,
    price?: Num,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const [order, shared] = this.parseCreateEditOrderArgs(id, symbol, type, side, amount, price, params);
    return this.postOne('editOrderWs', this.editOrdersRequest([order], shared));
  }

  override async cancelOrderWs(id: string, symbol?: Str, params: Dict = {}) {
    return this.postOne('cancelOrderWs', await this.cancelAction('cancelOrderWs', [id], symbol, params));
  }

  override async cancelOrdersWs(ids: string[], symbol?: Str, params: Dict = {}) {
    return this.postBatch('cancelOrdersWs', await this.cancelAction('cancelOrdersWs', ids, symbol, params));
  }

  /**
   * Credentials, the symbol and the TWAP parameter are checked before the markets are loaded, so a
   * call that cannot succeed fails without that request.
   */
  private async cancelAction(methodName: string, ids: string[], symbol: Str, params: Dict) {
    this.checkRequiredCredentials();
    this.checkRequiredArgument(methodName, symbol, 'symbol');
    // The id of a TWAP order may be that of another order too.
    if (params.twap) throw new NotSupported(`${this.id} ${methodName}() does not support TWAP orders`);
    await this.loadMarkets();
    return this.cancelOrdersRequest(ids, symbol, params);
  }

  private async postOne(methodName: string, action: SignedAction): Promise<Order> {
    const response = await this.ask(this.streamUrl(), (id) => this.wrapAsPostAction(action, id));
    // With a single order, a refused status should fail the call, so it is checked before the
    // results are read. `postBatch` leaves this step out, because one refused order must not hide
    // the results of the others.
    this.checkStatuses(response);
    return this.parseActionResults(methodName, response, action)[0]!;
  }

  private async postBatch(methodName: string, action: SignedAction): Promise<Order[]> {
    const response = await this.ask(this.streamUrl(), (id) => this.wrapAsPostAction(action, id));
    return this.parseActionResults(methodName, response, action);
  }

  /**
   * `ask` supplies the id under which it waits for the reply; the default serves a direct call.
   */
  wrapAsPostAction(payload: SignedAction, id: RequestId = this.nextRequestId()): Dict {
    return { method: 'post', id, request: { type: 'action', payload } };
  }

  protected override streamUrl(): string {
    return this.implodeHostname(this.urls.api.ws.public);
  }

  /**
   * Orders and own trades belong to a wallet, so their channel takes the user from the params and
   * ignores the market. The others need a market: one-minute candles of the coin BTC get the name
   * "candle BTC 1m". For trades and books the interval is undefined and drops out of the name.
   */
  protected override channelOf(
    { stream, market, timeframe }: AnyFeed,
    methodName: string,
    params: Dict,
  ): [Channel, Dict] {
    const type = channelTypes[kindOf(stream)];
    if (stream === 'orders' || stream === 'myTrades') {
      const [user, rest] = this.handlePublicAddress(methodName, params);
      return [userChannel({ type, user }), rest];
    }
    const terms = { type, coin: this.coinOf(market!), interval: timeframe };
    return [{ name: nameOf(terms), terms }, params];
  }

  /**
   * A subscription sends the terms as they are. An unsubscription leaves out `isPortfolioMargin`,
   * and only that of an order book carries an id.
   */
  protected override channelMessage(method: Method, { terms }: HeldTopic): Dict {
    if (method === 'subscribe') return { method, subscription: terms };
    const id = terms.type === 'l2Book' ? String(this.seconds()) : undefined;
    return { id, method, subscription: this.omit(terms, 'isPortfolioMargin') };
  }

  override handleMessage(client: StreamClient, message: Dict) {
    // Refusals must be sorted out first: `handleWsPost` would otherwise settle a refused request
    // as if it had been answered.
    if (this.handleErrorMessage(client, message)) return;
    const handler = handlerOf(handlers, message.channel);
    if (handler) this[handler](client, message);
  }

  /** Tells whether the frame is a refusal. One of a single order in a batch is none: the others may have gone through. */
  handleErrorMessage(client: StreamClient, { channel, id, data }: Dict): boolean {
    if (channel === 'error') {
      const reason = typeof data === 'string' ? data : this.json(data);
      // An error frame is not tied to a request id here, so the error goes out without a subject,
      // and the result of `failRequest` becomes the answer of this method.
      return this.failRequest(client, undefined, new ExchangeError(`${this.id} ${reason}`));
    }
    // Only replies to posted requests have a `response`; frames of data stop here and go on to
    // their handler.
    if (!data?.response) return false;
    const { type, payload } = data.response;
    // What `checkResponse` throws and the error thrown below end in the same catch, so either way
    // the waiting request fails and nothing escapes into the message loop.
    try {
      const message = `${this.id} ${this.json(payload)}`;
      if (payload) this.checkResponse(payload, message);
      // A payload without a status counts as "ok". One with the status "err" is refused, as is an
      // "error" type on the payload or on the response itself.
      const isRefused = (payload?.status ?? 'ok') !== 'ok' || payload?.type === 'error' || type === 'error';
      if (isRefused) throw new ExchangeError(message);
      return false;
    } catch (error) {
      this.failRequest(client, id ?? data.id, error);
      return true;
    }
  }

  handleWsPost(client: StreamClient, { data }: Dict) {
    // A reply without a payload still settles its request, with an empty record.
    this.answerRequest(client, data?.id, this.safeDict(data?.response, 'payload', {}));
  }

  handleSubscriptionResponse(client: StreamClient, { data }: Dict) {
    // The name is worked out again from the subscription that the frame repeats. It matches the
    // held topic only while `nameOf` uses nothing but terms that the exchange sends back.
    if (data?.subscription) this.confirmChannel(client, data.method, nameOf(data.subscription));
  }

  handleOrderBook(client: StreamClient, { data }: Dict) {
    if (!Array.isArray(data?.levels)) return;
    const [bids, asks] = data.levels;
    // Price levels are records here, not pairs, so `keys` tells which fields hold price and
    // amount. Each frame replaces the book, and there are no updates to join.
    const book = { bids, asks, keys: ['px', 'sz'] as const, timestamp: this.safeInteger(data, 'time') };
    this.replaceBook(client, 'orderbook', this.marketOfCoin(data.coin).symbol, book);
  }

  /**
   * An "allMids" frame gives just one price per coin, stored in the stream of the DEX that the
   * frame names. Other frames hold two lists, spot contexts that name their `coin` and perpetuals
   * that are named by `name`, and both end up in the main ticker stream.
   */
  handleWsTickers(client: StreamClient, { channel, data }: Dict) {
    const tickerOf = (raw: Dict, coin: Str): Ticker => this.parseTicker(raw, this.marketOfCoin(coin));
    if (channel === 'allMids') {
      const mids = Object.entries(this.safeDict(data, 'mids', {}));
      const tickers = mids.map(([coin, mid]) => tickerOf({ price: this.parseNumber(mid) }, coin));
      return this.keepLatest(client, tickersOf(data?.dex), tickers);
    }
    this.keepLatest(client, 'ticker', [
      ...this.safeRecords(data, 'spotAssetCtxs').map((raw) => tickerOf(raw, raw.coin)),
      ...this.perpetualsOf([data?.meta, data?.assetCtxs]).map((raw) => tickerOf(raw, raw.name)),
    ]);
  }

  handleTrades(client: StreamClient, message: Dict) {
    const trades = this.safeRecords(message, 'data').map((raw) => this.parseWsTrade(raw));
    this.keepRecords(client, 'trades', trades);
  }

  handleMyTrades(client: StreamClient, { data }: Dict) {
    // The coin is what leads to the market, so a fill without one is left out.
    const fills = this.safeRecords(data, 'fills').filter(({ coin }) => coin);
    const trades = fills.map((raw) => this.parseWsTrade(raw));
    this.keepRecords(client, 'myTrades', trades);
  }

  override parseWsTrade(raw: Dict, market?: Market): Trade {
    const own = this.marketOfCoin(this.safeString(raw, 'coin'), market);
    return this.safeTrade(
      {
        id: this.safeString(raw, 'tid'),
        order: this.safeString(raw, 'oid'),
        timestamp: this.safeInteger(raw, 'time'),
        symbol: own.symbol,
        side: this.parseSide(this.safeText(raw, 'side')),
        takerOrMaker: this.roleIn(raw),
        price: this.safeString(raw, 'px'),
        amount: this.safeString(raw, 'sz'),
        fee: { cost: this.safeString(raw, 'fee'), currency: this.safeText(raw, 'feeToken') ?? 'USDC' },
        info: raw,
      },
      own,
    );
  }

  handleOHLCV(client: StreamClient, { data }: Dict) {
    if (!data) return;
    // `s` holds the coin and `i` the timeframe; together they choose the series that the candle
    // belongs to.
    this.keepCandles(client, 'ohlcv', this.marketOfCoin(data.s).symbol, data.i, [this.parseOHLCV(data)]);
  }

  /**
   * The two shapes are told apart by their content, not by the channel's name. A perpetuals' state
   * serves two streams: its positions are kept first, then its balance. A frame with neither shape
   * changes nothing.
   */
  handleBalance(client: StreamClient, message: Dict) {
    const { spotState, clearinghouseState: state } = message.data ?? {};
    if (Array.isArray(spotState?.balances)) {
      const entries = this.recordsOf(spotState.balances).filter(({ coin }) => coin);
      // The entries of the tokens are merged into one record by currency code, so of two with the
      // same code the later one stays.
      const balance = Object.assign({ info: entries }, ...entries.map((raw) => this.parseWsBalance(raw)));
      this.keepBalance(client, 'balance/spot', balance);
    } else if (this.isDictionary(state)) {
      this.handlePositions(client, message);
      const timestamp = this.safeInteger(state, 'time');
      this.keepBalance(client, 'balance/swap', { info: state, timestamp, ...this.parseWsBalance(state) });
    }
  }

  /** The entry of a token, or that of the perpetuals' state, under its currency: UBTC is BTC, as in the symbols. */
  parseWsBalance(raw: Dict): Dict {
    // A `coin` marks a token's entry: with hold "1" and total "3", UBTC gives BTC with used "1"
    // and total "3", and no free amount is set. Without a coin the record is read as the
    // perpetuals' state, which is counted in USDC.
    if (raw.coin) {
      const entry = { used: this.safeString(raw, 'hold'), total: this.safeString(raw, 'total') };
      return { [this.updateSpotCurrencyCode(this.safeCurrencyCode(raw.coin))!]: entry };
    }
    const free = this.safeString(raw, 'withdrawable');
    const used = this.safeString(raw.marginSummary, 'totalMarginUsed');
    return { USDC: { free, used, total: this.safeString(raw.marginSummary, 'accountValue') } };
  }

  /** A state lists all positions that are open on its DEX. */
  handlePositions(client: StreamClient, { data }: Dict) {
    const listed = this.safeList(data.clearinghouseState, 'assetPositions');
    // A state without a list is skipped, because an empty list means something else: nothing is
    // open any more.
    if (listed === undefined) return;
    const positions = this.recordsOf(listed).map((raw) => this.parsePosition(raw));
    // The frame's DEX is read from the held subscription, as the channel's name leaves it out. An
    // empty text becomes undefined, so that it compares as no DEX below.
    const dex = client.subscriptions.clearinghouseState?.terms.dex || undefined;
    // Completeness holds only for the markets of this DEX. Without this limit, a state of one DEX
    // would also speak for positions on another that it does not list.
    const covers = (market: Market) => this.getDexFromHip3Symbol(market) === dex;
    this.keepPositions(client, 'positions', positions, { isComplete: true, covers });
  }
}

/**
 * "abc" gives "ticker/abc", while undefined or an empty text gives "ticker". `unWatchTickers`
 * passes "*" to mean more than one stream.
 */
const tickersOf = (dex: Str): Stream<'ticker'> => (dex ? `ticker/${dex}` : 'ticker');

/** The frames of a user's channel do not tell whose they are, so neither user nor DEX is part of its name. */
function nameOf({ type, coin, interval, dex }: Dict): string {
  // Parts that are undefined or false drop out. The DEX counts only for "allMids", so the
  // perpetuals' state has the same name on whichever DEX it is asked for.
  return [type, coin, interval, type === 'allMids' && dex].filter(Boolean).join(' ');
}

/**
 * As the name is the same for different wallets, `only` says whom the channel is held for: user
 * "0xAB" on "abc" gives "0xab on abc". The terms keep the address as it was written.
 */
function userChannel(terms: Dict): Channel {
  const account = terms.user.toLowerCase();
  return { name: nameOf(terms), terms, account, only: terms.dex ? `${account} on ${terms.dex}` : account };
}
