import type { Balance, Dict, Int, Market, Position } from '../../records.ts';
import { PositionIdCache, PositionModeCache, SymbolSideCache } from '../../ws/cache.ts';
import type { Deferred } from '../../ws/deferred.ts';
import { hashOf, variantOf, type Feed, type Stream, type Topic } from '../../ws/feeds.ts';
import { StreamClient } from '../../ws/streamClient.ts';
import { snapshotHash } from './clients.ts';
import type { Subscribe } from './liveBooks.ts';
import { LiveRecordsLink, symbolsOf } from './liveRecords.ts';
import type { Symbols } from './subscriptions.ts';

/** How the REST interface tells the state with which a stream of changes begins. */
interface AccountSource<State> {
  /** Of the connection that brings the changes: the state is loaded once for each. */
  url: string;
  load: () => Promise<State>;
  /** Where the state is loaded piece by piece, such as by symbol: each piece is loaded once. */
  piece?: string | undefined;
  /** In place of the options `fetch…Snapshot` and `await…Snapshot` of the operation; both are true by default. */
  isWanted?: boolean | undefined;
  isAwaited?: boolean | undefined;
}

interface PositionSource extends AccountSource<Position[]> {
  /** Where `load` asks only for some markets: a position in another is not closed by its absence. */
  covers?: ((market: Market) => boolean) | undefined;
}

interface PositionTerms {
  /** These are all that are open, in the markets that `covers` passes: any other there has been closed. */
  isComplete?: boolean;
  covers?: PositionSource['covers'];
  /** Which of the stream's feeds hear from such a list that nothing is open for them; by default all. */
  isFor?: (topic: Topic) => boolean;
  /** A symbol has one position, whichever its side. By default where `hedged` is false or there is no side. */
  isOneWay?: boolean;
}

const optionSymbol = /:[^-]+-\d{6}-[^-]+-[CP]$/;
const cachesByMark = { id: PositionIdCache, marginMode: PositionModeCache };

/** A few exchanges name a position after the order that opens it. */
const sides = new Set<unknown>(['long', 'short', 'buy', 'sell']);
const amounts = ['used', 'free', 'total'];
const maps = [...amounts, 'debt'];
const notCurrencies = new Set([...maps, 'info', 'timestamp', 'datetime']);

/**
 * Balances and positions. What follows the slash of a stream is a kind of account with a store of its own, such as
 * `balance.spot`; an adapter names one always or never.
 */
export class LiveAccountsLink extends LiveRecordsLink {
  /** The feeds whose balance is being loaded, each with whether it has changed since. */
  readonly #staleBalances = new WeakMap<Topic, boolean>();

  /**
   * Loads something once per connection and key, for all who ask. A failure goes to them and is forgotten. `store` sees
   * the result unless the connection has ended meanwhile.
   */
  oncePerConnection<Loaded, Result = Loaded>(
    client: StreamClient,
    key: string,
    load: () => PromiseLike<Loaded>,
    store: (loaded: Loaded) => Result = (loaded) => loaded as unknown as Result,
  ): Deferred<Result> {
    const known = client.snapshots.get(key);
    if (known) return known.result;
    const hash = snapshotHash(key);
    const snapshot = { result: client.future(hash), pushes: [] };
    const { result } = snapshot;
    client.snapshots.set(key, snapshot);
    result.catch(() => client.snapshots.get(key) === snapshot && client.snapshots.delete(key));
    const run = async () => {
      const loaded = await load();
      if (!result.isSettled) client.resolve(store(loaded), hash);
    };
    run().catch((error) => result.isSettled || client.reject(error, hash));
    return result;
  }

  /** The balance after its next change. A snapshot that is not awaited first counts as such a change. */
  async watchKeptBalance(
    stream: Stream<'balance'>,
    subscribe: Subscribe<Feed>,
    source?: AccountSource<Dict>,
  ): Promise<Balance> {
    const feeds = this.feedsOf(stream);
    if (source) this.tellEnd(feeds, source.url);
    const snapshot = this.#snapshotOf('Balance', stream, source, (client, loaded, storePushes) => {
      this.#storeBalance(stream, loaded, true);
      storePushes();
      return client.resolve(this.#balanceOf(stream), stream);
    });
    if (snapshot?.isAwaited) this.noteReading(feeds, await snapshot.result);
    const balance = await orSnapshot(subscribe(feeds), snapshot?.result);
    this.noteReading(feeds, balance);
    return balance;
  }

  /**
   * Merges an update in the form that `safeBalance` takes or gives. Other currencies stay as they were; so does what an
   * entry leaves out, as far as `total` can still be `free` plus `used`.
   */
  keepBalance(
    client: StreamClient,
    stream: Stream<'balance'>,
    update: Dict,
    { isComplete = false } = {},
  ): void {
    storeOverSnapshot(client, stream, () => this.#storeBalance(stream, update, isComplete));
    client.resolve(this.#balanceOf(stream), stream);
  }

  /**
   * Asks for the whole balance, where a frame tells only that it has changed: once for all frames that come meanwhile,
   * and once more after them.
   */
  async reloadBalance(
    client: StreamClient,
    stream: Stream<'balance'>,
    load: () => Promise<Dict>,
  ): Promise<void> {
    const topic = client.topics.feeds.get(stream);
    if (topic === undefined) return;
    const isLoading = this.#staleBalances.has(topic);
    this.#staleBalances.set(topic, true);
    if (isLoading) return;
    while (this.#staleBalances.get(topic)) {
      this.#staleBalances.set(topic, false);
      try {
        this.keepBalance(client, stream, await load(), { isComplete: true });
      } catch (error) {
        client.reject(error, stream);
      }
    }
    this.#staleBalances.delete(topic);
  }

  /** As `watchRecords`; but while an awaited snapshot is new, a call gives that and subscribes nothing yet. */
  async watchKeptPositions(
    stream: Stream<'positions'>,
    symbols: Symbols,
    since: Int,
    limit: Int,
    subscribe: Subscribe<Feed>,
    source?: PositionSource,
  ): Promise<Position[]> {
    await this.loadMarkets();
    const feeds = this.feedsOf(stream, symbols);
    const wanted = symbolsOf(feeds);
    if (source) this.tellEnd(feeds, source.url);
    const snapshot = this.#snapshotOf('Positions', stream, source, (client, loaded, storePushes) => {
      const changed = this.#storePositions(stream, loaded, { isComplete: true, covers: source?.covers });
      storePushes();
      return this.#wakeForPositions(client, stream, changed);
    });
    if (!snapshot) return this.watchRecords(stream, symbols, since, limit, subscribe);
    if (!snapshot.isAwaited) {
      let first: PromiseLike<any> | undefined;
      const next = (watched: Feed[]) => {
        // It still waits after a snapshot without news, and a second one beside it would pass for another loop.
        const held = first;
        first = held ? undefined : subscribe(watched);
        return held ?? orSnapshot(first!, snapshot.result);
      };
      return this.watchRecords(stream, symbols, since, limit, next);
    }
    const cache: SymbolSideCache<Position> = await snapshot.result;
    cache.unread(StreamClient.round, wanted);
    this.noteReading(feeds, cache);
    return this.filterBySymbolsSinceLimit([...cache], wanted, since, limit, true);
  }

  /** A snapshot of positions, for exchanges that also list those that are closed. */
  async loadOpenPositions(params: Dict = {}): Promise<Position[]> {
    const positions = await this.fetchPositions(undefined, params);
    return positions.filter(({ contracts }) => Number(contracts) > 0);
  }

  /** Stores the positions and wakes their watchers; one that was closed or turned reaches them with 0 contracts. */
  keepPositions(
    client: StreamClient,
    stream: Stream<'positions'>,
    positions: readonly Position[],
    terms: PositionTerms = {},
  ): void {
    // After an unsubscription there is no store that a late frame could keep right.
    if (client.topics.hasEnded(stream, stream) && !this.#isWatched(client, stream)) return;
    const changed = storeOverSnapshot(client, stream, () => this.#storePositions(stream, positions, terms));
    this.#wakeForPositions(client, stream, changed);
    if (terms.isComplete) this.#tellEmpty(client, stream, terms);
  }

  /** What a position is known by beside its symbol and side: an update concerns only those with the same. */
  protected positionMark(): keyof typeof cachesByMark | undefined {
    return undefined;
  }

  /** The snapshot while it is being loaded; the first call on a connection starts that. */
  #snapshotOf<State>(
    name: 'Balance' | 'Positions',
    stream: Stream,
    source: AccountSource<State> | undefined,
    store: (client: StreamClient, loaded: State, storePushes: () => void) => unknown,
  ): { result: Deferred; isAwaited: boolean } | undefined {
    const option = (verb: string): boolean =>
      this.handleOption(`watch${name}`, `${verb}${name}Snapshot`, true);
    if (!source || !(source.isWanted ?? option('fetch'))) return undefined;
    const client = this.client(source.url);
    const key = hashOf(stream, source.piece);
    const storePushes = () => {
      for (const push of client.snapshots.get(key)!.pushes.splice(0)) push();
    };
    const result = this.oncePerConnection(client, key, source.load, (loaded) =>
      store(client, loaded, storePushes),
    );
    return result.isSettled ? undefined : { result, isAwaited: source.isAwaited ?? option('await') };
  }

  #balanceOf(stream: Stream): Dict | undefined {
    const kind = variantOf(stream);
    const balances: Dict = this.balance;
    return kind === undefined ? balances : balances[kind];
  }

  /** A new record each time: the one that a caller holds stays as it is. */
  #storeBalance(stream: Stream, update: Dict, isComplete: boolean): void {
    const balance = this.#mergeBalance(update, isComplete ? undefined : this.#balanceOf(stream));
    const kind = variantOf(stream);
    this.balance = kind === undefined ? balance : { ...this.balance, [kind]: balance };
  }

  /** Where each market has an account of its own, its balance stands under its symbol. */
  #mergeBalance(update: Dict, held: Dict = {}): Dict {
    const changed: Dict = { info: update.info ?? held.info, timestamp: update.timestamp ?? held.timestamp };
    const ofMarkets: Dict = {};
    for (const [name, entry] of Object.entries(update)) {
      if (notCurrencies.has(name) || !this.isDictionary(entry)) continue;
      const isOfMarket = Object.entries(entry).some(
        ([key, value]) => key !== 'info' && this.isDictionary(value),
      );
      if (isOfMarket) ofMarkets[name] = this.#mergeBalance(entry, held[name]);
      else changed[name] = mergeEntry(held[name], entry);
    }
    const balance: Dict = { ...held, ...this.safeBalance(changed), ...ofMarkets };
    for (const map of maps) if (held[map] && changed[map]) balance[map] = { ...held[map], ...changed[map] };
    return balance;
  }

  #positionsOf(stream: Stream): SymbolSideCache<Position> {
    const kind = variantOf(stream);
    const mark = this.positionMark();
    const CacheClass = mark ? cachesByMark[mark] : SymbolSideCache;
    if (kind === undefined) return (this.positions ??= new CacheClass());
    return ((this.positions ??= {})[kind] ??= new CacheClass());
  }

  /** Gives the symbols that have changed. */
  #storePositions(stream: Stream, positions: readonly Position[], terms: PositionTerms): Set<string> {
    const cache = this.#positionsOf(stream);
    const mark = this.positionMark();
    const isCovered = ({ symbol }: Position) => {
      if (!terms.covers) return true;
      const market = this.markets?.[symbol] ?? this.#unlistedOption(symbol);
      return market !== undefined && terms.covers(market);
    };
    const placeOf = (position: Position) => `${position.symbol} ${cache.keyOf(position)}`;
    const untold = new Set(terms.isComplete ? cache.filter(isOpen).filter(isCovered).map(placeOf) : []);
    const changed = new Set<string>();
    for (const given of positions) {
      if (given.symbol === undefined) continue;
      const open = Object.values(cache.hashmap[given.symbol] ?? {}).filter(
        (held) => isOpen(held) && (!mark || held[mark] === given[mark]),
      );
      for (const position of this.#outcomesOf(given, open, terms.isOneWay)) {
        const held = open.find(({ side }) => side === position.side);
        if (terms.isComplete || !isOpen(position) || !held) {
          cache.replace(position);
        } else {
          if (position.contracts !== undefined && position.contracts !== held.contracts) forgetOldSize(held);
          cache.append(position);
        }
        untold.delete(placeOf(position));
      }
      changed.add(given.symbol);
    }
    for (const held of cache.filter((position) => untold.size > 0 && untold.has(placeOf(position)))) {
      cache.replace(this.#closed(held));
      changed.add(held.symbol);
    }
    return changed;
  }

  /** What an update makes of the positions that are open in its symbol; copies, for the cache changes them. */
  #outcomesOf(update: Position, open: Position[], isOneWay = update.hedged === false): Position[] {
    const hasSide = sides.has(update.side);
    if (!hasSide && open.length > 0 && (!isOpen(update) || open.length === 1)) {
      return open.map(({ side }) => ({ ...update, side }));
    }
    const turned = isOneWay || !hasSide ? open.filter(({ side }) => side !== update.side) : [];
    return [...turned.map((held) => this.#closed(held, update)), { ...update }];
  }

  #closed({ id, symbol, side, contractSize, marginMode, hedged }: Position, by?: Position): Position {
    const timestamp = by?.timestamp ?? this.milliseconds();
    const contracts = this.parseNumber('0');
    return this.safePosition({
      info: by?.info,
      id,
      symbol,
      side,
      contracts,
      contractSize,
      marginMode,
      hedged,
      timestamp,
    });
  }

  /** The market of an option that is newer than the loaded ones, or gone from them; it has no `info`. */
  #unlistedOption(symbol: string): Market | undefined {
    if (!optionSymbol.test(symbol)) return undefined;
    if (this.optionName) return this.createExpiredOptionMarket(symbol);
    return this.buildMarket({ symbol, type: 'option', baseId: undefined, quoteId: undefined });
  }

  #wakeForPositions(client: StreamClient, stream: Stream, symbols: Set<string>): SymbolSideCache<Position> {
    const cache = this.#positionsOf(stream);
    const hashes = [...symbols].map((symbol) => hashOf(stream, symbol));
    for (const hash of symbols.size > 0 ? [...hashes, stream] : hashes) {
      client.topics.empty.delete(hash);
      client.resolve(cache, hash);
    }
    return cache;
  }

  /** A whole list has come: who waits for a first one, and has no position in it, hears that nothing is open. */
  #tellEmpty(client: StreamClient, stream: Stream, { covers, isFor }: PositionTerms): void {
    const isOfList = ({ market }: Topic) => market === undefined || !covers || covers(market);
    const hashes = client.topics.waitingFeeds(
      (topic) => topic.stream === stream && isOfList(topic) && (!isFor || isFor(topic)),
    );
    // Not what is kept: a call for several markets would get the others once more.
    const nothing = new SymbolSideCache();
    for (const hash of hashes) {
      client.topics.empty.add(hash);
      client.resolve(nothing, hash);
    }
  }

  #isWatched({ topics, snapshots }: StreamClient, stream: Stream): boolean {
    return snapshots.has(stream) || [...topics.feeds.values()].some((topic) => topic.stream === stream);
  }
}

const isOpen = ({ contracts }: Position) => Number(contracts) !== 0;

/** An update tells anew what it knows of it. */
function forgetOldSize(position: Position): void {
  position.notional = undefined;
  position.initialMargin = undefined;
  position.maintenanceMargin = undefined;
  position.collateral = undefined;
  position.marginRatio = undefined;
  position.unrealizedPnl = undefined;
  position.percentage = undefined;
  position.liquidationPrice = undefined;
}

/** What is pushed while a snapshot loads may be newer than that, so it is stored once more on top of it. */
function storeOverSnapshot<Result>(client: StreamClient, stream: Stream, store: () => Result): Result {
  const result = store();
  for (const [key, snapshot] of client.snapshots) {
    if (!snapshot.result.isSettled && (key === stream || key.startsWith(`${stream}:`)))
      snapshot.pushes.push(store);
  }
  return result;
}

const orSnapshot = (next: PromiseLike<any>, snapshot: Deferred | undefined) =>
  snapshot?.isSettled === false ? Promise.race([next, snapshot]) : next;

/** Two of the three amounts give the third: the update's come first, then those that were known. */
function mergeEntry(held: Dict | undefined, update: Dict): Dict {
  const entry: Dict = { ...update };
  if (held?.debt !== undefined) entry.debt ??= held.debt;
  const isKnown = (name: string) => (entry[name] ?? '') !== '';
  for (const name of amounts) {
    if (!isKnown(name) && amounts.filter(isKnown).length < 2) entry[name] = held?.[name];
  }
  return entry;
}
