import { Precise } from '../../precise.ts';
import type { Dict, Int, OHLCV, Order, Str, Ticker, Trade } from '../../records.ts';
import { CandleCache, OwnTradeCache, RecordCache, SymbolIdCache, TradeCache } from '../../ws/cache.ts';
import { promiseOf } from '../../ws/deferred.ts';
import {
  candlesKey,
  hashOf,
  kindOf,
  type CandleFeed,
  type Feed,
  type LatestKind,
  type ListKind,
  type MarketFeed,
  type Stream,
} from '../../ws/feeds.ts';
import { StreamClient } from '../../ws/streamClient.ts';
import { storesBySymbol } from './clients.ts';
import { LiveBooksLink, type Subscribe } from './liveBooks.ts';
import type { Symbols } from './subscriptions.ts';

type BySymbol<Item> = { [symbol: string]: Item };

interface ListTerms {
  /** The exchange streams the public trades of all its markets at once, so the list of symbols may be empty. */
  orAll?: boolean;
}

/** For each list its class, and the options that set its size. */
const lists = {
  orders: [SymbolIdCache, ['ordersLimit']],
  triggerOrders: [SymbolIdCache, ['ordersLimit']],
  myTrades: [OwnTradeCache, ['myTradesLimit', 'tradesLimit']],
  liquidations: [RecordCache, ['liquidationsLimit']],
  myLiquidations: [RecordCache, ['myLiquidationsLimit', 'liquidationsLimit']],
} as const;

/** Streamed records: a handler keeps them under a stream's name, and that wakes the calls that watch the same. */
export class LiveRecordsLink extends LiveBooksLink {
  /** Waits until there are records of these symbols; with `newUpdates` it gives those since the last call. */
  watchRecords<Item = Trade>(
    stream: Stream<'trades'>,
    symbols: Symbols,
    since: Int,
    limit: Int,
    subscribe: Subscribe<MarketFeed>,
  ): Promise<Item[]>;
  watchRecords<Item = any>(
    stream: Stream<'trades' | ListKind | 'positions'>,
    symbols: Symbols,
    since: Int,
    limit: Int,
    subscribe: Subscribe<Feed>,
    terms?: ListTerms,
  ): Promise<Item[]>;
  async watchRecords(
    stream: Stream,
    symbols: Symbols,
    since: Int,
    limit: Int,
    subscribe: Subscribe<any>,
    terms?: ListTerms,
  ) {
    await this.loadMarkets();
    // Public trades have a cache for each symbol.
    const isApart = kindOf(stream) === 'trades';
    const feeds =
      isApart && !terms?.orAll ? this.marketFeedsOf(stream, symbols) : this.feedsOf(stream, symbols);
    const wanted = isApart && !terms?.orAll ? undefined : symbolsOf(feeds);
    for (;;) {
      const cache = await promiseOf(subscribe(feeds));
      const records = this.newEntries(cache, wanted, since, limit);
      if (!isApart) this.noteReading(feeds, cache);
      if (records.length > 0 || limit === 0 || this.#beganEmpty(feeds)) return records;
    }
  }

  /**
   * Adds the records, oldest first, and wakes the watchers of their symbols and those of all. An update of an order or
   * of an own trade changes only the members that it has.
   */
  keepRecords(client: StreamClient, stream: Stream<'trades' | ListKind>, records: readonly Dict[]): void {
    const kind = kindOf(stream);
    const isPublic = kind === 'trades' || kind === 'liquidations';
    const woken = new Map<string, RecordCache>();
    for (const given of records) {
      const record = kind === 'orders' || kind === 'triggerOrders' ? this.#asUpdate(kind, given) : given;
      const { symbol } = record;
      const hash = hashOf(stream, symbol);
      if (isPublic ? !this.isStreamed(client, stream, symbol, hash) : client.topics.hasEnded(hash, stream))
        continue;
      const cache = kind === 'trades' ? this.#tradesOf(symbol) : this.#listOf(kind);
      cache.append(record);
      const isOfAll = isPublic || (kind === stream && !this.newUpdates);
      const read = isOfAll ? cache : this.#listOfAccount(client, stream, kind, cache.at(-1)!);
      woken.set(hash, read);
      if (kind !== 'trades' || client.topics.feeds.has(stream)) woken.set(stream, read);
      if (read instanceof OwnTradeCache) {
        for (const [reader, feed] of [
          [symbol, hash],
          ['', stream],
        ]) {
          // Who has read on an earlier connection, and has not come back yet, finds what is new to him.
          if (read.readings.has(reader) && !client.topics.feeds.has(feed))
            client.topics.unread.set(feed, read);
        }
      }
    }
    for (const [hash, cache] of woken) client.resolve(cache, hash);
  }

  /** The order as it is known so far; without a symbol it is looked for by its id alone. */
  heldOrder(id: Str, symbol?: Str, kind: 'orders' | 'triggerOrders' = 'orders'): Order | undefined {
    const orders: SymbolIdCache<Order> | undefined = this[kind];
    if (id === undefined || orders === undefined) return undefined;
    return symbol === undefined ? orders.findLast((order) => order.id === id) : orders.hashmap[symbol]?.[id];
  }

  /** The update of an order with one more fill: among its `trades` once, and in the sums of its fees. */
  orderWithFill<Update extends Dict>(update: Update, fill: Trade): Update {
    const known = this.heldOrder(update.id, update.symbol)?.trades ?? [];
    const trades = [...known.filter(({ id }) => id === undefined || id !== fill.id), fill];
    if (Precise.stringLt(this.sumOfTrades(trades, 'amount'), this.safeString(update, 'filled'))) {
      // Nobody has seen the first fills, so the sum of all fees is not known.
      const held = this.heldOrder(update.id, update.symbol);
      if (held) Object.assign(held, { fee: undefined, fees: [] });
      return { ...update, trades, fee: undefined, fees: [] };
    }
    const paid = trades.flatMap((trade) => (trade.fees?.length ? trade.fees : [trade.fee ?? {}]));
    const sums = this.reduceFeesByCurrency(paid.map(({ currency, cost }) => ({ currency, cost })));
    const fees = sums.map((fee) => this.parseFeeNumeric(fee));
    return { ...update, trades, fees, fee: fees.length === 1 ? fees[0] : undefined };
  }

  /** The next ticker, best prices, mark price or funding rate of one symbol. */
  async watchLatest<Item = Ticker>(
    stream: Stream<LatestKind>,
    symbol: string,
    subscribe: Subscribe<MarketFeed>,
  ): Promise<Item> {
    await this.loadMarkets();
    const feeds = this.marketFeedsOf(stream, [symbol]);
    return (await subscribe(feeds))[feeds[0]!.symbol];
  }

  /**
   * The same by symbol: with `newUpdates` those of the frame, else all that are kept. The list must not be empty unless
   * the exchange streams all its markets at once.
   */
  watchLatestForSymbols<Item = Ticker>(
    stream: Stream<LatestKind>,
    symbols: Symbols,
    subscribe: Subscribe<MarketFeed>,
  ): Promise<BySymbol<Item>>;
  watchLatestForSymbols<Item = Ticker>(
    stream: Stream<LatestKind>,
    symbols: Symbols,
    subscribe: Subscribe<Feed>,
    terms: { orAll: true },
  ): Promise<BySymbol<Item>>;
  async watchLatestForSymbols(
    stream: Stream<LatestKind>,
    symbols: Symbols,
    subscribe: Subscribe<any>,
    { orAll = false } = {},
  ) {
    await this.loadMarkets();
    const feeds = orAll ? this.feedsOf(stream, symbols) : this.marketFeedsOf(stream, symbols);
    const arrived: Dict = await subscribe(feeds);
    const records = this.newUpdates ? arrived : this[storesBySymbol[kindOf(stream)]];
    const chosen: Dict = {};
    for (const symbol of symbolsOf(feeds) ?? Object.keys(records)) {
      if (records[symbol] !== undefined) chosen[symbol] = records[symbol];
    }
    return chosen;
  }

  /** Each record takes the place of its symbol's last one. */
  keepLatest(client: StreamClient, stream: Stream<LatestKind>, records: readonly Dict[]): void {
    const store = this[storesBySymbol[kindOf(stream)]];
    const arrived: Dict = {};
    const hashes: string[] = [];
    for (const record of records) {
      const hash = hashOf(stream, record.symbol);
      if (!this.isStreamed(client, stream, record.symbol, hash)) continue;
      store[record.symbol] = arrived[record.symbol] = record;
      hashes.push(hash);
    }
    for (const hash of hashes) client.resolve(arrived, hash);
    if (hashes.length > 0) client.resolve(arrived, stream);
  }

  async watchCandles(
    stream: Stream<'ohlcv'>,
    symbol: string,
    timeframe: string,
    since: Int,
    limit: Int,
    subscribe: Subscribe<CandleFeed>,
  ): Promise<OHLCV[]> {
    await this.loadMarkets();
    const [, , cache] = await subscribe(this.candleFeedsOf(stream, [[symbol, timeframe]]));
    return this.newEntries(cache, undefined, since, limit);
  }

  /** The candles of whichever pair of symbol and timeframe changes next. */
  async watchCandlesForSymbols(
    stream: Stream<'ohlcv'>,
    pairs: readonly string[][],
    since: Int,
    limit: Int,
    subscribe: Subscribe<CandleFeed>,
  ): Promise<BySymbol<{ [timeframe: string]: OHLCV[] }>> {
    if (!pairs?.length) return this.nothingToWatch();
    await this.loadMarkets();
    const [symbol, timeframe, cache] = await subscribe(this.candleFeedsOf(stream, pairs));
    return this.createOHLCVObject(symbol, timeframe, this.newEntries<OHLCV>(cache, undefined, since, limit));
  }

  /** Adds or updates the candles, in whatever order the frame has them. */
  keepCandles(
    client: StreamClient,
    stream: Stream<'ohlcv'>,
    symbol: string,
    timeframe: Str,
    candles: readonly OHLCV[],
  ): void {
    const hash = hashOf(stream, symbol, timeframe);
    const timed = candles.filter(([time]) => time !== undefined);
    if (timeframe === undefined || timed.length === 0 || !this.isStreamed(client, stream, symbol, hash))
      return;
    const caches: Dict = (this.ohlcvs[symbol] ??= {});
    const cache: CandleCache = (caches[candlesKey(stream, timeframe)] ??= new CandleCache(
      this.candleCacheSize(),
    ));
    for (const candle of timed.toSorted((a, b) => a[0]! - b[0]!)) cache.append(candle);
    client.resolve([symbol, timeframe, cache], hash);
  }

  /** How many candles are kept of each symbol and timeframe. */
  protected candleCacheSize(): number {
    return this.#size('OHLCVLimit');
  }

  /** What a caller gets from a cache, the newest last: with `newUpdates` only what came since its last call. */
  newEntries<Item = any>(
    cache: RecordCache<any> | CandleCache,
    symbols?: readonly string[],
    since?: Int,
    limit?: Int,
  ): Item[] {
    const found: any[] = this.newUpdates
      ? cache.unread(StreamClient.round, symbols)
      : (cache as any[]).filter((record) => !symbols || symbols.includes(record.symbol));
    // A list of public trades may be a little longer.
    const { maxSize = 0 } = cache;
    const records = maxSize > 0 && found.length > maxSize ? found.slice(-maxSize) : found;
    if (since === undefined && limit === undefined) return records;
    // A pushed record that tells no time is news: held back, it would leave its caller waiting for ever.
    const timeOf = (record: any): Int =>
      cache instanceof CandleCache ? record[0] : (record.timestamp ?? record.lastUpdateTimestamp);
    const recent = since ? records.filter((record) => (timeOf(record) ?? since) >= since) : records;
    return this.filterBySinceLimit(recent, undefined, limit, undefined, true);
  }

  /** Whether all that these feeds have brought so far are whole lists without anything of theirs. */
  #beganEmpty(feeds: readonly Feed[]): boolean {
    return Object.values(this.clients).some(
      ({ topics: { empty } }) => empty.size > 0 && feeds.every(({ hash }) => empty.has(hash)),
    );
  }

  /** Finds the order that the update is about, and sees to it that what stays of that does not contradict it. */
  #asUpdate(kind: 'orders' | 'triggerOrders', order: Dict): Dict {
    const held = this.heldOrder(order.id, order.symbol, kind);
    if (!held) return order;
    // A stop that has triggered: what was told before is no fill of the order that it has placed.
    if (order.status === 'closed' && order.filled === undefined && order.remaining === undefined) {
      Object.assign(held, { filled: undefined, remaining: undefined, cost: undefined });
    }
    const amount = this.safeString(order, 'amount') ?? this.safeString(held, 'amount');
    const restOf = (part: unknown) => this.parseNumber(Precise.stringSub(amount, this.safeString([part], 0)));
    const filled = order.filled ?? restOf(order.remaining);
    const remaining = order.remaining ?? restOf(filled ?? (order.amount && held.filled));
    // The cost of fewer fills is not its cost.
    if (order.cost === undefined && Number(filled) > (held.filled ?? 0)) {
      Object.assign(held, { cost: undefined, average: undefined });
    }
    // Fees in several currencies have no single one.
    if (order.fees?.length > 1 && order.fee === undefined) held.fee = undefined;
    return { ...order, symbol: held.symbol, filled, remaining };
  }

  protected override afterClientEnd(client: StreamClient, error: unknown): void {
    for (const [stream, list] of client.lists) {
      if (list instanceof OwnTradeCache)
        this.endedLists.set(`${stream} ${this.streamLineOf(client.url)}`, list);
    }
    super.afterClientEnd(client, error);
  }

  #tradesOf(symbol: string): RecordCache {
    return (this.trades[symbol] ??= new TradeCache(this.#size('tradesLimit')));
  }

  #listOf(kind: ListKind): RecordCache {
    return (this[kind] ??= this.#newList(kind));
  }

  #newList(kind: ListKind): RecordCache {
    const [CacheClass, options] = lists[kind];
    return new CacheClass(this.#size(...options));
  }

  /**
   * The list of one account, with this record: who watches another one must not read it there. Where the stream does not
   * name its account, each has a connection of its own, and the next one to the same address goes on with its own trades.
   */
  #listOfAccount(client: StreamClient, stream: Stream, kind: ListKind, record: Dict): RecordCache {
    const held: Map<Stream, RecordCache> = kind === stream ? client.lists : this.listsOfAccounts;
    let list = held.get(stream);
    if (!list) {
      held.set(stream, (list = this.#newList(kind)));
      const earlier = this.endedLists.get(`${stream} ${this.streamLineOf(client.url)}`);
      if (list instanceof OwnTradeCache && earlier) list.goOnAfter(earlier);
    }
    // The client itself would be kept with its trades, long after its end.
    if (list instanceof OwnTradeCache) list.bring(record as Trade, client.connected);
    else if (list instanceof SymbolIdCache) list.replace(record);
    else list.append(record);
    return list;
  }

  #size(...options: string[]): number {
    return this.safeIntegerN(this.options, options, 1000);
  }
}

/** Nothing for the feed of all symbols. */
export const symbolsOf = (feeds: Feed[]): string[] | undefined =>
  feeds[0]!.symbol === undefined ? undefined : feeds.map(({ symbol }) => symbol!);
