import { ExchangeError, NotSupported, OperationFailed } from '../../errors.ts';
import type { Dict, Int } from '../../records.ts';
import type { Key } from '../../support/readers.ts';
import { CountedOrderBook, IndexedOrderBook, OrderBook } from '../../ws/orderBook.ts';
import type { StreamClient } from '../../ws/streamClient.ts';
import { ClientsLink } from './clients.ts';

/** Order books that a stream keeps up to date. */
export class LiveBooksLink extends ClientsLink {
  /** From which connection the parked updates of a book are. */
  private readonly parkedFrom = new WeakMap<OrderBook, StreamClient>();

  orderBook(snapshot: Dict = {}, depth: number = Number.MAX_SAFE_INTEGER): OrderBook {
    return new OrderBook(snapshot, depth);
  }

  countedOrderBook(snapshot: Dict = {}, depth: number = Number.MAX_SAFE_INTEGER): CountedOrderBook {
    return new CountedOrderBook(snapshot, depth);
  }

  indexedOrderBook(snapshot: Dict = {}, depth: number = Number.MAX_SAFE_INTEGER): IndexedOrderBook {
    return new IndexedOrderBook(snapshot, depth);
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

  /** The position of the first parked update that follows the snapshot, or -1. */
  getCacheIndex(snapshot: any, deltas: any[]): number {
    return -1;
  }

  orderbookChecksumMessage(symbol: string): string {
    return `${symbol} : orderbook data checksum validation failed. You can reconnect by calling watchOrderBook again or you can mute the error by setting exchange.options["watchOrderBook"]["checksum"] = false`;
  }

  /**
   * Keeps an update for which the symbol's book has no snapshot yet. With so many updates kept, the next one starts
   * loading the snapshot.
   */
  parkDelta(
    client: StreamClient,
    messageHash: string,
    symbol: string,
    delta: unknown,
    snapshotDelay = 0,
    limit?: Int,
    params: Dict = {},
  ): void {
    const book: OrderBook = this.orderbooks[symbol];
    if (this.parkedFrom.get(book) !== client) book.cache = [];
    this.parkedFrom.set(book, client);
    if (book.cache.length === snapshotDelay) {
      void this.spawn(() => this.loadOrderBook(client, messageHash, symbol, limit, params));
    }
    book.cache.push(delta);
  }

  /** Fills the symbol's book from a REST snapshot and the parked updates, and gives it to those who wait. */
  async loadOrderBook(
    client: StreamClient,
    messageHash: string,
    symbol: string,
    limit?: Int,
    params: Dict = {},
  ): Promise<void> {
    const tries = this.handleOption('watchOrderBook', 'snapshotMaxRetries', 3);
    const pauseMs = this.handleOption('watchOrderBook', 'snapshotRetryDelay', 1000);
    const book: OrderBook | undefined = this.orderbooks[symbol];
    if (!book) {
      const message = `${this.id} loadOrderBook() orderbook is not initiated`;
      client.reject(new ExchangeError(message), messageHash);
      return;
    }
    // Meanwhile the stream may have ended, or begun again with a new book.
    const isOver = () => this.clients[client.url] !== client || this.orderbooks[symbol] !== book;
    let failures = 0;
    for (let snapshots = 0; snapshots < tries;) {
      try {
        const snapshot = await this.fetchRestOrderBookSafe(symbol, limit, params);
        if (isOver()) return;
        if (this.fillBook(book, snapshot)) {
          client.resolve(book, messageHash);
          return;
        }
        snapshots++;
      } catch (error) {
        if (!(error instanceof OperationFailed) || ++failures > tries) {
          this.giveUpBook(client, messageHash, symbol, error);
          return;
        }
        await this.sleep(pauseMs);
        if (isOver()) return;
      }
    }
    const error = new ExchangeError(`${this.id} nonce is behind the cache after ${tries} tries.`);
    this.giveUpBook(client, messageHash, symbol, error);
  }

  /** Whether the snapshot reaches the parked updates; then the book is up to date. */
  private fillBook(book: OrderBook, snapshot: any): boolean {
    const position = this.getCacheIndex(snapshot, book.cache);
    if (position < 0) return false;
    try {
      book.reset(snapshot);
      this.handleDeltas(book, book.cache.slice(position));
    } catch (error) {
      // Half a book must not look like one that later updates can go into.
      book.reset({ symbol: book.symbol });
      throw error;
    }
    book.cache = [];
    return true;
  }

  /** The next subscription starts on a new connection, with nothing left of this one. */
  private giveUpBook(client: StreamClient, messageHash: string, symbol: string, error: unknown): void {
    if (this.clients[client.url] !== client) return;
    client.reject(error, messageHash);
    this.orderbooks[symbol] = this.orderBook();
    client.onError(error);
  }
}
