/*
 * Streams market data and account data over one websocket address and keeps the results under
 * stream names such as 'orderbook', 'myTrades' or 'balance/swap'. A watch method turns its feeds
 * into topics with a channel name and subscribes them through subscribePublic, subscribeAccount
 * or, where a token is needed, subscribePrivate. Frames come back through handleMessage, which
 * settles the waiting request first and then picks a handler by the channel; the handler must
 * store under the stream name that the watch method waits on. Held topics carry shared state: the
 * account they serve and, for books, the last nonce.
 */
import { lacks, supports } from '../base/capabilities.ts';
import { NotSupported } from '../base/errors.ts';
import { errorTable } from '../base/errorTable.ts';
import type { Dict, Int, Liquidation, Market, Order, Str, Strings, Trade } from '../base/records.ts';
import { RecordCache } from '../base/ws/cache.ts';
import type { Ending, Feed, Stream, Topic } from '../base/ws/feeds.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import type { HeldTopic } from '../base/ws/topicTable.ts';
import { lighter as lighterRest } from '../exchanges/lighter/index.ts';

/** By what a frame's channel contains, in this order. */
const handlers = [
  ['order_book:', 'handleOrderBook'],
  ['market_stats:', 'handleTicker'],
  ['trade:', 'handleTrades'],
  ['account_all_trades:', 'handleMyTrades'],
  ['account_all_assets:', 'handleBalance'],
  ['user_stats:', 'handleBalance'],
  ['account_orders:', 'handleOrders'],
  ['account_all_orders:', 'handleOrders'],
] as const;

/** Outages that only streams tell of: "Failed to fetch", "Failed to connect" and "Failed to subscribe". */
const outageCodes = errorTable({ ExchangeNotAvailable: '30004 30011 30012' });

/** Lighter streams all over one connection. Orders and spot balances need the token of an API key. */
export class lighter extends lighterRest {
  /**
   * The addresses keep their {hostname} placeholder here; streamUrl fills it in at each use, so a
   * changed hostname counts from the next call.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: {
        ...supports(`
          ws unWatchMarkPrice unWatchMarkPrices unWatchMyTrades unWatchOrderBook unWatchOrders unWatchTicker
          unWatchTickers unWatchTrades watchBalance watchLiquidations watchMarkPrice watchMarkPrices
          watchMyTrades watchOrderBook watchOrders watchTicker watchTickers watchTrades`),
        ...lacks(`
          watchBidsAsks watchFundingRate watchFundingRates watchLiquidationsForSymbols watchMyLiquidations
          watchMyLiquidationsForSymbols watchOHLCV watchOHLCVForSymbols watchOrderBookForSymbols watchPositions
          watchTradesForSymbols`),
      },
      urls: {
        api: { ws: 'wss://mainnet.{hostname}/stream' },
        test: { ws: 'wss://testnet.{hostname}/stream' },
      },
    });
  }

  override async watchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    // The limit goes to watchBooks and not to the exchange: the channel holds just the market id,
    // as in order_book/1.
    return this.watchBooks('orderbook', symbol, limit, (feeds) =>
      this.subscribePublic(feeds, ({ market }) => `order_book/${market.id}`, params),
    );
  }

  override async unWatchOrderBook(symbol: string, params: Dict = {}): Promise<unknown> {
    return this.unWatchMarket('orderbook', symbol, params);
  }

  override async watchTicker(symbol: string, params: Dict = {}) {
    // A spot market with id 5 gives spot_market_stats/5, another gives market_stats/5. Frames of
    // both reach handleTicker, because the mark 'market_stats:' is also contained in
    // 'spot_market_stats:'.
    return this.watchLatest('ticker', symbol, (feeds) =>
      this.subscribePublic(feeds, ({ market }) => `${statsOf(market)}/${market.id}`, params),
    );
  }

  override async unWatchTicker(symbol: string, params: Dict = {}): Promise<unknown> {
    return this.unWatchMarket('ticker', symbol, params);
  }

  override async watchTickers(symbols?: Strings, params: Dict = {}) {
    // The channel ends in "all" whatever symbols are asked for, so the choice of symbols is made
    // on this side. A feed without a market falls to market_stats/all.
    const subscribe = (feeds: Feed[]) =>
      this.subscribePublic(feeds, ({ market }) => `${statsOf(market)}/all`, params);
    // The stream name 'ticker/all' must match the one in handleTicker, which keeps these tickers
    // apart from those of single markets under 'ticker'.
    return this.watchLatestForSymbols('ticker/all', symbols, subscribe, { orAll: true });
  }

  override async unWatchTickers(symbols?: Strings, params: Dict = {}): Promise<unknown> {
    await this.loadMarkets();
    // Has to name the same stream as watchTickers, since the feeds to end are found by it.
    return this.unsubscribe(this.feedsOf('ticker/all', symbols), params);
  }

  /** The same stream as {@link watchTicker}. */
  override async watchMarkPrice(symbol: string, params: Dict = {}) {
    return this.watchTicker(symbol, params);
  }

  /**
   * Mark prices share the topic of the ticker, so this also ends a watchTicker of the same symbol.
   */
  override async unWatchMarkPrice(symbol: string, params: Dict = {}): Promise<unknown> {
    return this.unWatchTicker(symbol, params);
  }

  /** The same stream as {@link watchTickers}. */
  override async watchMarkPrices(symbols?: Strings, params: Dict = {}) {
    return this.watchTickers(symbols, params);
  }

  /**
   * Ends the feeds that watchTickers shares, for the same symbols.
   */
  override async unWatchMarkPrices(symbols?: Strings, params: Dict = {}): Promise<unknown> {
    return this.unWatchTickers(symbols, params);
  }

  override async watchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    // Trades and liquidations differ here just by the stream name: the channel and its frames are
    // the same for both.
    return this.watchTradeChannel<Trade>('trades', symbol, since, limit, params);
  }

  override async unWatchTrades(symbol: string, params: Dict = {}): Promise<unknown> {
    return this.unWatchMarket('trades', symbol, params);
  }

  override async watchLiquidations(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchTradeChannel<Liquidation>('liquidations', symbol, since, limit, params);
  }

  /**
   * Subscribes to trade/<market id>, whose frames may hold a list of trades and one of
   * liquidations. handleTrades splits them into the two streams, and `stream` tells which of them
   * this call waits for.
   */
  private watchTradeChannel<Item>(
    stream: 'trades' | 'liquidations',
    symbol: string,
    since: Int,
    limit: Int,
    params: Dict,
  ) {
    const subscribe = (feeds: Feed[]) =>
      this.subscribePublic(feeds, () => `trade/${this.marketId(symbol)}`, params);
    return this.watchRecords<Item>(stream, symbol, since, limit, subscribe);
  }

  /**
   * The channel serves all markets of the account, so a symbol does not change what is subscribed.
   * No token is sent, which is why this goes to subscribeAccount directly.
   */
  override async watchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords<Trade>('myTrades', symbol, since, limit, async (feeds) => {
      const [account, rest] = await this.requireAccountIndex(params, 'watchMyTrades');
      return this.subscribeAccount(feeds, 'account_all_trades', account, () => rest);
    });
  }

  override async unWatchMyTrades(symbol?: Str, params: Dict = {}): Promise<unknown> {
    // Ending the shared channel for one symbol would also silence the other markets, so a symbol
    // is refused before anything is sent.
    if (symbol) {
      throw new NotSupported(
        `${this.id} unWatchMyTrades() does not support a symbol argument: its channel serves all markets`,
      );
    }
    return this.unWatchAccount('unWatchMyTrades', 'myTrades', undefined, params);
  }

  /** Every update of an order is a record of its own. */
  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords<Order>('orders', symbol, since, limit, (feeds) => {
      const { market } = feeds[0]!;
      // subscribeAccount appends the account: market 3 and account 7 give account_orders/3/7, and
      // without a symbol account_all_orders/7. Both belong to the stream 'orders'.
      const channel = market ? `account_orders/${market.id}` : 'account_all_orders';
      return this.subscribePrivate('watchOrders', feeds, channel, params);
    });
  }

  override async unWatchOrders(symbol?: Str, params: Dict = {}): Promise<unknown> {
    // Needs the account index to find the topic, but no token: the message to unsubscribe holds
    // just the channel and the caller's parameters.
    return this.unWatchAccount('watchOrders', 'orders', symbol, params);
  }

  /** The tokens for the parameter `type: 'spot'`, else the collateral of the perpetuals. */
  override async watchBalance(params: Dict = {}) {
    await this.loadMarkets();
    // The type is taken out of the parameters here, so that it is not sent along with the
    // subscription. Whatever is not 'spot' is served by user_stats below.
    const [type, afterType] = this.handleMarketTypeAndParams('watchBalance', undefined, params);
    if (type === 'spot') {
      return this.watchKeptBalance('balance/spot', (feeds) =>
        this.subscribePrivate('watchBalance', feeds, 'account_all_assets', afterType),
      );
    }
    // Unlike the spot balances, user_stats is subscribed without a token, so the account index is
    // enough.
    const [account, rest] = await this.requireAccountIndex(afterType, 'watchBalance');
    return this.watchKeptBalance('balance/swap', (feeds) =>
      this.subscribeAccount(feeds, 'user_stats', account, () => rest),
    );
  }

  /**
   * Gives every feed its channel name and sends one message per topic. `Own` keeps the exact type
   * of the feeds, so that channelOf can read a market where the feeds have one.
   */
  subscribePublic<Own extends Feed>(feeds: Own[], channelOf: (feed: Own) => string, params: Dict) {
    const topics = feeds.map((feed) => ({ ...feed, name: channelOf(feed) }));
    // Reads just the first topic, which is right only together with `perMessage: 1` below. The
    // parameters are spread last and so can replace the fields before them.
    const build = ([topic]: Topic[]) => ({ type: 'subscribe', channel: topic!.name, ...params });
    return this.subscribeTopics(this.streamUrl(), topics, build, { perMessage: 1 });
  }

  /** The token is that of the call's account and API key. */
  async subscribePrivate(methodName: string, feeds: Feed[], channel: string, params: Dict) {
    const [indices, rest] = await this.indicesOf(methodName, params);
    // Must be awaited before createAuth is called in `terms`, which runs without waiting and needs
    // the library to be loaded.
    await this.preLoadLighterLibrary({ ...indices, ...rest });
    // A function, so that the token is made when a message is built and not when the call starts.
    // `libraryPath` concerns the loading alone and is kept out of the message.
    const terms = () => ({ ...this.omit(rest, 'libraryPath'), auth: this.createAuth(indices) });
    return this.subscribeAccount(feeds, channel, indices.account_index, terms);
  }

  /** A stream may have several channels, and keeps the records of all of them together. */
  private subscribeAccount([feed]: Feed[], kind: string, account: number, terms: () => Dict) {
    const url = this.streamUrl();
    const running: HeldTopic[] = this.client(url).topics.all;
    // Handlers store by stream name without the account, so two accounts in one stream would mix
    // their records. With 'orders' held for account 5, a call for account 7 is refused, while a
    // second channel of account 5 passes.
    const other = running.find((topic) => topic.stream === feed!.stream && topic.account !== account);
    if (other) {
      throw new NotSupported(
        `${this.id} ${other.name} is subscribed, and its stream cannot serve account ${account} as well`,
      );
    }
    const channel = `${kind}/${account}`;
    // The account is kept on the topic for the check above and for the filter in unWatchAccount.
    const topic = { ...feed!, name: channel, account };
    return this.subscribeTopics(url, [topic], () => ({ type: 'subscribe', channel, ...terms() }));
  }

  /**
   * Takes the channel names from the held topics instead of building them again, so they equal
   * those that were subscribed. `where` narrows the choice further, as by account.
   */
  unsubscribe(feeds: Ending[], params: Dict, where?: (topic: HeldTopic) => boolean) {
    const build = ([topic]: HeldTopic[]) => ({ type: 'unsubscribe', channel: topic!.name, ...params });
    return this.unsubscribeTopics(feeds, build, { perMessage: 1, where });
  }

  private async unWatchMarket(stream: Stream, symbol: string, params: Dict) {
    // Markets must be loaded before the symbol can be resolved to feeds.
    await this.loadMarkets();
    return this.unsubscribe(this.marketFeedsOf(stream, symbol), params);
  }

  private async unWatchAccount(methodName: string, stream: Stream, symbol: Str, params: Dict) {
    await this.loadMarkets();
    const [account, rest] = await this.requireAccountIndex(params, methodName);
    // The filter spares topics of another account: if account 5 is subscribed and 7 is asked for,
    // nothing matches.
    return this.unsubscribe(this.feedsOf(stream, symbol), rest, (topic) => topic.account === account);
  }

  /** Only a new subscription brings a snapshot, and that needs the end of the old one. */
  override onBookDropped(client: StreamClient, { name }: HeldTopic) {
    // Goes straight to the client, past unsubscribe. The frame that answers it has the type
    // 'unsubscribed' and is passed to handleSubscriptionStatus.
    client.send({ type: 'unsubscribe', channel: name });
  }

  /**
   * Public and private calls have to use this same address: subscribeAccount looks up the client
   * by it to see which topics already run.
   */
  private streamUrl(): string {
    return this.implodeHostname(this.urls.api.ws);
  }

  override handleMessage(client: StreamClient, message: Dict) {
    // Does not end the handling: a frame with an error still passes through the checks below.
    this.handleErrorMessage(client, message);
    const { type, channel } = message;
    if (type === 'ping') return void client.send({ type: 'pong' });
    // Has to come before the choice of a handler, since such a frame can name a channel and would
    // otherwise be read as data.
    if (type === 'unsubscribed') return this.handleSubscriptionStatus(client, message);
    if (typeof channel !== 'string') return;
    // A type such as 'subscribed/order_book' both answers the request and brings the first data,
    // so there is no return here and the frame goes on to its handler.
    if (String(type).startsWith('subscribed')) this.answerRequest(client, isNamedBy(channel));
    // The colon in the marks matters: 'trade:' is not found in 'account_all_trades:7', where an
    // "s" stands before the colon. A channel without a mark leaves the handler undefined, and the
    // frame is ignored.
    const [, handler] = handlers.find(([mark]) => channel.includes(mark)) ?? [];
    if (handler) this[handler](client, message);
  }

  /** An error does not tell what it answers, so it fails everybody who waits. */
  handleErrorMessage(client: StreamClient, message: Dict) {
    // Frames without an error object leave here, which is the usual case, as handleMessage passes
    // every frame through.
    if (!this.isDictionary(message.error)) return;
    const exact = this.safeString(message.error, 'code');
    // The outage codes are spread last, so they win where the REST table has the same code.
    const tables = { exact: { ...this.exceptions.exact, ...outageCodes } };
    const error = this.matchedError(`${this.id} ${this.json(message)}`, { exact }, undefined, tables);
    this.failRequest(client, undefined, error);
  }

  /** The end of the channel that it names, else of the one that has waited longest. */
  handleSubscriptionStatus(client: StreamClient, { channel }: Dict) {
    this.confirmUnsubscription(client, channel ? isNamedBy(channel) : undefined);
  }

  /** The offset is kept as the book's nonce. An update begins at the exchange's nonce with which the last one ended. */
  handleOrderBook(client: StreamClient, message: Dict) {
    const { type, order_book: levels } = message;
    const isSnapshot = type === 'subscribed/order_book';
    // Frames without levels, or of a type other than a snapshot or an update, leave the book and
    // the kept nonce untouched.
    if (!levels || (!isSnapshot && type !== 'update/order_book')) return;
    const symbol = this.safeSymbol(subjectOf(message));
    const topic = this.topicOf(client, 'orderbook', symbol);
    const begin = this.safeString(levels, 'begin_nonce');
    const last: Str = topic?.lastNonce;
    // After an update that ended at 125, one that begins at 125 fits, and one that begins at 130
    // shows a gap. Nonces are compared as text, for equality alone. A snapshot fits by itself, and
    // so does an update when either side of the comparison is missing.
    const isNext = isSnapshot || begin === undefined || last === undefined || begin === last;
    // Must follow the comparison, which needs the old value. A snapshot clears the nonce, so the
    // first update after it is accepted and starts the chain anew.
    if (topic) topic.lastNonce = isSnapshot ? undefined : this.safeString(levels, 'nonce');
    this[isSnapshot ? 'replaceBook' : 'updateBook'](client, 'orderbook', symbol, {
      bids: levels.bids,
      asks: levels.asks,
      keys: ['price', 'size'],
      timestamp: this.safeInteger(message, 'timestamp'),
      nonce: this.safeInteger(levels, 'offset'),
      // Continuity is judged by the nonces above and not by the offsets, so the arguments of this
      // callback are not used.
      isIntact: () => isNext,
    });
  }

  handleTicker(client: StreamClient, message: Dict) {
    const stats = this.safeDict2(message, 'market_stats', 'spot_market_stats', {});
    // A frame for one market holds its stats directly; one for "all" holds them by market id, and
    // there the key supplies the market.
    if (subjectOf(message) !== 'all') return this.keepLatest(client, 'ticker', [this.parseTicker(stats)]);
    const tickers = Object.entries(stats).map(([id, raw]) => this.parseTicker(raw, this.safeMarket(id)));
    this.keepLatest(client, 'ticker/all', tickers);
  }

  /** The lists of trades begin with the newest. */
  handleTrades(client: StreamClient, message: Dict) {
    // Both lists arrive in the same frame, so liquidations are stored from here; no mark in
    // `handlers` leads to them.
    this.handleLiquidation(client, message);
    const market = this.safeMarket(subjectOf(message));
    const trades = this.safeRecords(message, 'trades').map((raw) => this.parseWsTrade(raw, market));
    // Reversed so that records are added from oldest to newest: ids 9, 8, 7 are stored as 7, 8, 9.
    this.keepRecords(client, 'trades', trades.toReversed());
  }

  override parseWsTrade(raw: Dict, market?: Market): Trade {
    // A public trade is told from the taker's view, so the side and the role are fixed here rather
    // than taken from an account.
    const terms = this.termsOfTrade(raw, market);
    return this.safeTrade({ ...terms, side: takersSide(raw), takerOrMaker: 'taker' }, market);
  }

  /**
   * The fields that public trades, own trades and liquidations have in common. Side, role and fee
   * are left to the callers, as they depend on whose view is taken.
   */
  private termsOfTrade(raw: Dict, market?: Market) {
    return {
      id: this.safeString(raw, 'trade_id'),
      timestamp: this.safeInteger(raw, 'timestamp'),
      symbol: market?.symbol,
      price: this.safeString(raw, 'price'),
      amount: this.safeString(raw, 'size'),
      cost: this.safeString(raw, 'usd_amount'),
      info: raw,
    };
  }

  handleLiquidation(client: StreamClient, message: Dict) {
    const market = this.safeMarket(subjectOf(message));
    const listed = this.safeRecords(message, 'liquidation_trades');
    const liquidations = listed.map((raw) => this.parseWsLiquidation(raw, market));
    // Reversed for the same reason as the trades: the newest must be added last.
    this.keepRecords(client, 'liquidations', liquidations.toReversed());
  }

  parseWsLiquidation(raw: Dict, market?: Market): Liquidation {
    // The size of the trade becomes the number of contracts, and the side is again the taker's.
    const { symbol, timestamp, price, amount: contracts } = this.termsOfTrade(raw, market);
    return this.safeLiquidation(
      { info: raw, symbol, timestamp, price, contracts, side: takersSide(raw) },
      market,
    );
  }

  handleMyTrades(client: StreamClient, message: Dict) {
    const accountIndex = Number(subjectOf(message));
    // The account comes from the channel and is put into each record, because parseWsOrderTrade
    // needs it to tell which party is ours. 'account_all_trades:7' gives 7.
    const trades = this.listsByMarket(message, 'trades', 'market_id').flatMap(([market, listed]) =>
      listed.toReversed().map((raw) => this.parseWsOrderTrade({ ...raw, accountIndex }, market)),
    );
    // The lists were joined market by market, so times can run backwards where one market ends and
    // the next begins. Sorting restores one order over all markets.
    this.keepRecords(client, 'myTrades', this.sortBy(trades, 'timestamp'));
  }

  /** A trade names both its parties: it has a side only where `accountIndex` tells whose it is. */
  override parseWsOrderTrade(raw: Dict, market?: Market): Trade {
    const terms = this.termsOfTrade(raw, market);
    const account = this.safeText(raw, 'accountIndex');
    // With account 7 and a bid_account_id of 7 the party is 'bid'. If the account stands on both
    // sides, 'bid' is found first and the trade counts as a buy.
    const party =
      account && ['bid', 'ask'].find((name) => this.safeString(raw, `${name}_account_id`) === account);
    // Without a known party the trade keeps its price, amount and cost, but gets no order id,
    // side, role or fee.
    if (!party) return this.safeTrade(terms, market);
    // Two equal answers mean maker: the maker asks and we ask, or the maker bids and we bid. If
    // the maker asks and we are the bid, true differs from false and we are the taker.
    const role = (raw.is_maker_ask === true) === (party === 'ask') ? 'maker' : 'taker';
    return this.safeTrade(
      {
        ...terms,
        order: this.safeString(raw, `${party}_id`),
        side: party === 'bid' ? 'buy' : 'sell',
        takerOrMaker: role,
        fee: this.feeOfTrade(raw, role),
      },
      market,
    );
  }

  handleOrders(client: StreamClient, message: Dict) {
    // Orders name their market in 'market_index', trades in 'market_id', hence the third argument.
    const orders = this.listsByMarket(message, 'orders', 'market_index').flatMap(([market, listed]) =>
      listed.map((raw) => this.parseOrder(raw, market)),
    );
    // Unlike the usual list, this one does not merge the updates of an order.
    if (orders.length > 0)
      this.orders ??= new RecordCache(this.safeInteger(this.options, 'ordersLimit', 1000));
    this.keepRecords(client, 'orders', orders);
  }

  /** A frame may hold one list for all markets: then each record names its own. */
  private listsByMarket(message: Dict, key: string, marketIdKey: string): [Market, Dict[]][] {
    const given = message[key];
    // Records of markets 1, 2 and 1 in one array become two lists, that of market 1 with two
    // records. An object is taken as already keyed by market id, and without the key there are no
    // lists.
    const lists = Array.isArray(given)
      ? this.groupBy(this.recordsOf(given), marketIdKey)
      : this.safeDict(message, key, {});
    // Object.keys gives whole-number ids in ascending order, not in the order of the frame, so
    // callers cannot rely on time order across markets.
    return Object.keys(lists).map((id) => [this.safeMarket(id), this.safeRecords(lists, id)]);
  }

  handleBalance(client: StreamClient, message: Dict) {
    const isSwap = message.channel.includes('user_stats:');
    const info = this.safeDict(message, isSwap ? 'stats' : 'assets');
    // Leaves the kept balance as it is when the frame has no part for its channel.
    if (info === undefined) return;
    const balance = { info, timestamp: this.safeInteger(message, 'timestamp') };
    if (isSwap) {
      // The collateral is the total and the available balance the free part; the used part is not
      // given here.
      const USDC = {
        free: this.safeString(info, 'available_balance'),
        total: this.safeString(info, 'collateral'),
      };
      return this.keepBalance(client, 'balance/swap', { ...balance, USDC });
    }
    // Spot assets tell the locked part and the total instead, one entry per token, added to the
    // same object that holds info and timestamp.
    for (const raw of this.recordsOf(Object.values(info))) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'symbol')), {
        used: this.safeString(raw, 'locked_balance'),
        total: this.safeString(raw, 'balance'),
      });
    }
    this.keepBalance(client, 'balance/spot', balance);
  }
}

/**
 * No market counts as not spot, which is what watchTickers without symbols relies on.
 */
const statsOf = (market: Market | undefined) => (market?.spot ? 'spot_market_stats' : 'market_stats');

/** The market id or account index that a frame is about. */
const subjectOf = ({ channel }: Dict): Str => channel.split(':')[1];

/**
 * If the maker asks, the taker has bought; otherwise the taker has sold.
 */
const takersSide = (raw: Dict) => (raw.is_maker_ask === true ? 'buy' : 'sell');

/** Frames write a channel with ":" for "/", and that of one market's orders may lack the account. */
function isNamedBy(channel: string) {
  // The closing slash stops partial ids from matching: 'order_book:1' becomes 'order_book/1/',
  // which fits the topic order_book/1 but not order_book/12. As a prefix, 'account_orders/3/'
  // still fits account_orders/3/7.
  const named = `${channel.replaceAll(':', '/')}/`;
  return ({ name }: HeldTopic) => `${name}/`.startsWith(named);
}
