import {
  BadResponse,
  BaseError,
  ChecksumError,
  ExchangeError,
  NetworkError,
  NotSupported,
  OperationFailed,
} from '../../errors.ts';
import type { Dict, Int, OrderBook as BookRecord, Str } from '../../records.ts';
import type { Key } from '../../support/readers.ts';
import {
  followSequence,
  isBehind,
  isOlder,
  reachesOf,
  storeLevels,
  successionOf,
  type BookSnapshot,
  type BookUpdate,
  type LiveBook,
  type Succession,
} from '../../ws/bookUpdates.ts';
import { promiseOf } from '../../ws/deferred.ts';
import { hashOf, kindOf, type BookSource, type MarketFeed, type Stream, type Topic } from '../../ws/feeds.ts';
import { CountedOrderBook, IndexedOrderBook, OrderBook } from '../../ws/orderBook.ts';
import type { StreamClient } from '../../ws/streamClient.ts';
import { isLeaving, type HeldTopic, type Subject, type Subscription } from '../../ws/topicTable.ts';
import { asOutage } from '../../refusals.ts';
import { patientParams } from '../transport/turns.ts';
import { StreamKeysLink } from './streamKeys.ts';
import { awaitsPushedSnapshot, isBook, type Symbols } from './subscriptions.ts';

/** Subscribes what the feeds need, and gives their next result: as a rule by `subscribeTopics`. */
export type Subscribe<Own> = (feeds: Own[]) => PromiseLike<any>;

/** With so many updates parked, the snapshot is not going to come. */
const MOST_PARKED = 20_000;

/** One or two updates may come late. With so many in a row, the exchange has begun to number them anew. */
const OLDER_AFTER_RESTART = 3;

/** So many milliseconds the stream may lag behind a snapshot. */
const LONGEST_LAG = 60_000;

/**
 * Order books that a stream keeps up to date. Each belongs to one feed on one connection, and is handed out only while
 * it is whole. The book of another stream than "orderbook" is the adapter's to read, for the best prices for instance.
 */
export class LiveBooksLink extends StreamKeysLink {
  /** By hash, the last call that was given a book, for as long as that book lives. */
  readonly #plainCalls = new Map<string, { client: StreamClient; limit: Int; addresses: unknown }>();

  orderBook(snapshot: Dict = {}, depth: number = Number.MAX_SAFE_INTEGER): OrderBook {
    return new OrderBook(snapshot, depth);
  }

  countedOrderBook(snapshot: Dict = {}, depth: number = Number.MAX_SAFE_INTEGER): CountedOrderBook {
    return new CountedOrderBook(snapshot, depth);
  }

  indexedOrderBook(snapshot: Dict = {}, depth: number = Number.MAX_SAFE_INTEGER): IndexedOrderBook {
    return new IndexedOrderBook(snapshot, depth);
  }

  /**
   * The book of whichever symbol changes next. The limit cuts what the caller gets, never the live book. Given the
   * call's `params`, it spares `subscribe` where a call without any only repeats the last one for a running book.
   */
  watchBooks(
    stream: Stream<'orderbook'>,
    symbols: Symbols,
    limit: Int,
    subscribe: Subscribe<MarketFeed>,
    params?: Dict,
  ): Promise<BookRecord> {
    const symbol = typeof symbols === 'string' ? symbols : symbols?.length === 1 ? symbols[0] : undefined;
    const hash = symbol && params && this.isEmpty(params) ? hashOf(stream, symbol) : undefined;
    const last = hash === undefined ? undefined : this.#plainCalls.get(hash);
    if (!last || last.limit !== limit || last.addresses !== this.urls.api) {
      return this.#subscribeBooks(stream, symbols, limit, subscribe, hash);
    }
    const next = last.client.future(hash!);
    return limit ? next.then((book: OrderBook) => book.top(limit)) : next;
  }

  /** This connection's book, while it is whole. */
  bookOf(client: StreamClient, stream: Stream, symbol: string): OrderBook | undefined {
    const live = client.books.get(hashOf(stream, symbol));
    return live?.isWhole ? live.book : undefined;
  }

  /** Starts the book anew from a snapshot, with the parked updates that follow it. Gives the book if it is whole. */
  replaceBook(
    client: StreamClient,
    stream: Stream,
    symbol: string,
    snapshot: BookSnapshot,
  ): OrderBook | undefined {
    const hash = hashOf(stream, symbol);
    if (!this.isStreamed(client, stream, symbol, hash)) return undefined;
    const live = client.books.get(hash) ?? this.#open(client, stream, symbol);
    return this.#change(client, live, () => this.#fill(client, live, snapshot));
  }

  /**
   * Applies an update and wakes the waiters; gives the book if it has changed. Before the snapshot the update is parked
   * if the topic says so, else passed over. A gap or a wrong checksum drops the book.
   */
  updateBook(
    client: StreamClient,
    stream: Stream,
    symbol: string,
    update: BookUpdate,
  ): OrderBook | undefined {
    const hash = hashOf(stream, symbol);
    const live = client.books.get(hash);
    const book = live?.isWhole ? this.#change(client, live, () => this.#follow(live, update)) : undefined;
    if (!book && !client.books.get(hash)?.isWhole) this.#park(client, hash, update);
    return book;
  }

  /**
   * Gives up one book. Its waiters get the error, and the next call starts afresh; without an error it starts again at
   * once, and they go on waiting. The connection ends only where nothing else would bring a new snapshot.
   */
  dropBook(client: StreamClient, stream: Stream, symbol: string, error = this.brokenBookError(symbol)): void {
    const { topics } = client;
    const hash = hashOf(stream, symbol);
    const topic = topics.feeds.get(hash);
    const subscriptions = topics.serving(hash);
    const restarts = (client.books.get(hash)?.restarts ?? 0) + 1;
    const canRestart = sourceOf(topic) !== undefined || subscriptions.every(({ build }) => build);
    const failure = error ?? this.#checksumError(symbol);
    this.discardBook(client, hash);
    // It was about to end anyway.
    const leaving = subscriptions.find(isLeaving);
    if (leaving) return this.confirmUnsubscription(client, leaving.topic.name);
    if (topic) this.onBookDropped(client, topic, failure);
    if (client.hasEnded) return;
    if (topic && !error && canRestart && restarts <= this.#snapshotTries()) {
      this.#open(client, stream, symbol).restarts = restarts;
      for (const subscription of sourceOf(topic) ? [] : subscriptions)
        this.sendSubscription(client, [subscription]);
      return;
    }
    for (const subscription of subscriptions) {
      topics.detach(subscription, hash);
      subscription.lostBooks.add(hash);
    }
    // A book that only the adapter reads begins again with whichever snapshot comes.
    if (kindOf(stream) === 'orderbook') topics.markEnded(hash);
    client.rejectWaiting(failure, hash);
    if (!canRestart) client.onError(failure);
  }

  /**
   * The exchange says that it has the subscription already. That is a yes, except to a book that waits for the snapshot
   * with which a subscription begins: only a new connection brings it one.
   */
  answerAlreadySubscribed(client: StreamClient, subject: Subject | undefined): boolean {
    const subscriptions = subject === undefined ? [] : client.topics.subscribedAs(subject);
    const stuck = subscriptions
      .flatMap(({ hashes }) => [...hashes].map((hash) => client.topics.feeds.get(hash)!))
      .find(
        (topic) => isBook(topic) && awaitsPushedSnapshot(topic) && !client.books.get(topic.hash)?.isWhole,
      );
    if (!stuck) return this.answerRequest(client, subject);
    client.onError(new NetworkError(`${this.id} ${stuck.symbol} : the order book needs a new connection`));
    return true;
  }

  /** What a gap or a wrong checksum raises; nothing lets the book start again silently. */
  brokenBookError(symbol: string): BaseError | undefined {
    return this.handleOption('watchOrderBook', 'checksum', true) ? this.#checksumError(symbol) : undefined;
  }

  /** For exchanges that send a new snapshot only after an unsubscription, or on a new connection. */
  onBookDropped(client: StreamClient, topic: HeldTopic, error: BaseError): void {}

  orderbookChecksumMessage(symbol: string): string {
    return `${symbol} : orderbook data checksum validation failed. You can reconnect by calling watchOrderBook again or you can mute the error by setting exchange.options["watchOrderBook"]["checksum"] = false`;
  }

  followSequence(nonce: Int, first: Int, last?: Int): Succession {
    return followSequence(nonce, first, last);
  }

  /** Applies updates in their order, to a book or to one of its sides. */
  handleDeltas(bookOrSide: any, deltas: any[]): void {
    for (const delta of deltas) this.handleDelta(bookOrSide, delta);
  }

  handleDelta(bookOrSide: any, delta: any): void {
    throw new NotSupported(`${this.id} handleDelta not supported yet`);
  }

  /** Stores levels of the exchange's own form in a side. */
  handleDeltasWithKeys(
    side: OrderBook['asks'],
    deltas: any[],
    priceKey: Key = 0,
    amountKey: Key = 1,
    countOrIdKey: Key = 2,
  ): void {
    for (const delta of deltas) {
      side.storeArray(this.parseOrderBookBidAsk(delta, priceKey, amountKey, countOrIdKey));
    }
  }

  /** The position of the first parked update that follows the snapshot; -1 if the snapshot is too old for them. */
  getCacheIndex(snapshot: BookSnapshot, parked: BookUpdate[]): number {
    const nonce = snapshot.last ?? snapshot.nonce;
    const position = parked.findIndex((update) => successionOf(nonce, update) !== 'stale');
    if (position < 0) return parked.length;
    return successionOf(nonce, parked[position]!) === 'next' ? position : -1;
  }

  /** Fills the book from a snapshot that is asked for and the parked updates. Its topic's `snapshot` sets this off. */
  async loadOrderBook(
    client: StreamClient,
    messageHash: string,
    symbol: string,
    limit?: Int,
    params: Dict = {},
  ): Promise<void> {
    const live = client.books.get(messageHash);
    if (!live) {
      client.reject(new ExchangeError(`${this.id} loadOrderBook() orderbook is not initiated`), messageHash);
      return;
    }
    live.isLoading = true;
    const { load, attempts } = sourceOf(client.topics.feeds.get(messageHash)) ?? {};
    // Meanwhile the stream may have ended, begun again, or brought a snapshot of its own.
    const isOver = () => client.books.get(messageHash) !== live || live.isWhole;
    const query = { ...params, ...patientParams(() => !isOver()) };
    const pause = (ms: number) => new Promise((resolve) => this.runLater(ms, () => resolve(true), resolve));
    const tries = attempts?.most ?? this.#snapshotTries();
    let failure: unknown =
      attempts?.error() ?? new ExchangeError(`${this.id} nonce is behind the cache after ${tries} tries.`);
    for (let snapshots = 0, failures = 0; snapshots < tries && !isOver();) {
      try {
        const askedAt = this.milliseconds();
        const snapshot = await (load ? load(query) : this.fetchRestOrderBookSafe(symbol, limit, query));
        if (isOver()) return;
        if (this.getCacheIndex(snapshot!, live.book.cache) >= 0) {
          this.#change(client, live, () => this.#fill(client, live, snapshot!, true));
        } else if (++snapshots < tries && attempts?.spacingMs) {
          await pause(Math.max(0, askedAt + attempts.spacingMs - this.milliseconds()));
        }
      } catch (error) {
        if (attempts || !(error instanceof OperationFailed) || ++failures > tries) {
          failure = asOutage(error);
          break;
        }
        if (!isOver()) await pause(this.handleOption('watchOrderBook', 'snapshotRetryDelay', 1000));
      }
    }
    if (!isOver()) this.#spoil(client, live, failure);
  }

  /** The feeds of a stream that exists only symbol by symbol. */
  protected marketFeedsOf(stream: Stream, symbols: Symbols): MarketFeed[] {
    if (!symbols?.length) this.marketSymbols([], undefined, false);
    return this.feedsOf(stream, symbols) as MarketFeed[];
  }

  protected override afterConfirmation(client: StreamClient, { hashes }: Subscription): void {
    for (const hash of hashes) {
      const source = sourceOf(client.topics.feeds.get(hash));
      if (source && source.delay === undefined) this.#park(client, hash);
    }
  }

  /** It may have been an update of any of the books. */
  protected override afterLostFrame(client: StreamClient): void {
    const lives = [...client.books.values()];
    for (const { stream, symbol } of lives) {
      const text = `${this.id} ${symbol} : the order book may have missed an update in a frame that could not be read`;
      this.dropBook(client, stream, symbol, new BadResponse(text));
    }
  }

  protected override discardBook(client: StreamClient, hash: string): void {
    super.discardBook(client, hash);
    this.#plainCalls.delete(hash);
  }

  async #subscribeBooks(
    stream: Stream,
    symbols: Symbols,
    limit: Int,
    subscribe: Subscribe<MarketFeed>,
    hash: Str,
  ) {
    await this.loadMarkets();
    const addresses = this.urls.api;
    const book: OrderBook = await promiseOf(subscribe(this.marketFeedsOf(stream, symbols)));
    const client = hash && Object.values(this.clients).find(({ books }) => books.get(hash)?.book === book);
    if (client) this.#plainCalls.set(hash, { client, limit, addresses });
    return book.top(limit);
  }

  #open(client: StreamClient, stream: Stream, symbol: string): LiveBook {
    const hash = hashOf(stream, symbol);
    const live = {
      hash,
      stream,
      symbol,
      book: this.orderBook(),
      isWhole: false,
      isLoading: false,
      restarts: 0,
      olderUpdates: 0,
      mayLagUntil: 0,
    };
    client.books.set(hash, live);
    return live;
  }

  #park(client: StreamClient, hash: string, update?: BookUpdate): void {
    const topic = client.topics.feeds.get(hash);
    if (!topic?.snapshot || topic.snapshot === 'always') return;
    const live = client.books.get(hash) ?? this.#open(client, topic.stream!, topic.symbol!);
    if (live.isWhole) return;
    const parked = live.book.cache;
    const source = sourceOf(topic);
    const isDue = source && !live.isLoading && parked.length >= (source.delay ?? 0);
    if (update) parked.push(update);
    if (isDue) void this.loadOrderBook(client, hash, live.symbol, source.limit, source.params);
    if (parked.length <= MOST_PARKED) return;
    this.#spoil(
      client,
      live,
      new BadResponse(`${this.id} ${live.symbol} : no snapshot of the order book has come`),
    );
  }

  #change(client: StreamClient, live: LiveBook, work: () => Succession): OrderBook | undefined {
    const { hash, stream, symbol } = live;
    let outcome: Succession;
    try {
      outcome = work();
    } catch (error) {
      this.#spoil(client, live, error);
      return undefined;
    }
    if (outcome === 'gap') this.dropBook(client, stream, symbol);
    if (outcome !== 'next') return undefined;
    if (live.reaches?.some(isBehind)) {
      // As after a subscription: those who wait get the book that begins with a new list.
      this.discardBook(client, hash);
      this.#open(client, stream, symbol);
      return undefined;
    }
    live.isWhole = true;
    live.restarts = 0;
    if (kindOf(stream) !== 'orderbook') return live.book;
    this.orderbooks[symbol] = live.book;
    return client.resolve(live.book, hash);
  }

  #fill(client: StreamClient, live: LiveBook, snapshot: BookSnapshot, isAskedFor = false): Succession {
    const parked: BookUpdate[] = live.book.cache;
    const position = parked.length === 0 ? 0 : this.getCacheIndex(snapshot, parked);
    if (!live.isWhole) {
      const { kind, depth = client.topics.feeds.get(live.hash)?.depth } = snapshot;
      live.book = this[kind ? (`${kind}OrderBook` as const) : 'orderBook']({}, depth);
    }
    const book = live.book.reset({ symbol: live.symbol });
    if (position < 0 || !this.#apply(book, snapshot)) return 'gap';
    live.olderUpdates = 0;
    live.mayLagUntil = performance.now() + LONGEST_LAG;
    // Of a book with a fixed depth, the stream tells each level that comes into it.
    const mayLackLevels = isAskedFor && client.topics.feeds.get(live.hash)?.depth === undefined;
    live.reaches = mayLackLevels
      ? reachesOf(book, sourceOf(client.topics.feeds.get(live.hash))?.levels)
      : undefined;
    return parked.slice(position).some((update) => this.#follow(live, update) === 'gap') ? 'gap' : 'next';
  }

  /** After a restart of the exchange, all updates would be older than the book, until it went on with old levels. */
  #follow(live: LiveBook, update: BookUpdate): Succession {
    const succession = this.#advance(live.book, update);
    if (succession === 'next') {
      live.olderUpdates = 0;
      live.mayLagUntil = 0;
    }
    if (succession !== 'stale' || !isOlder(live.book.nonce, update)) return succession;
    live.olderUpdates++;
    const isRestart = live.olderUpdates >= OLDER_AFTER_RESTART && performance.now() > live.mayLagUntil;
    return isRestart ? 'gap' : 'stale';
  }

  #advance(book: OrderBook, update: BookUpdate): Succession {
    const succession = successionOf(book.nonce, update);
    return succession === 'next' && !this.#apply(book, update) ? 'gap' : succession;
  }

  /** Tells whether the book passes the update's check. */
  #apply(book: OrderBook, update: BookUpdate): boolean {
    storeLevels(book.asks, update.asks, update);
    storeLevels(book.bids, update.bids, update);
    if (update.changes) this.handleDeltas(book, update.changes);
    book.limit();
    book.nonce = update.last ?? update.first ?? update.nonce ?? book.nonce;
    if (update.timestamp !== undefined && update.timestamp !== book.timestamp) {
      book.timestamp = update.timestamp;
      book.datetime = this.iso8601(update.timestamp);
    }
    return update.isIntact?.(book) ?? true;
  }

  #spoil(client: StreamClient, { stream, symbol }: LiveBook, error: unknown): void {
    if (!(error instanceof BaseError)) client.logOddFrame(error);
    const text = `${this.id} ${symbol} : an update of the order book could not be read`;
    this.dropBook(
      client,
      stream,
      symbol,
      error instanceof BaseError ? error : new BadResponse(text, { cause: error }),
    );
  }

  #checksumError(symbol: string): ChecksumError {
    return new ChecksumError(`${this.id} ${this.orderbookChecksumMessage(symbol)}`);
  }

  #snapshotTries(): number {
    return this.handleOption('watchOrderBook', 'snapshotMaxRetries', 3);
  }
}

const sourceOf = (topic: Topic | undefined): BookSource | undefined =>
  typeof topic?.snapshot === 'object' ? topic.snapshot : undefined;
