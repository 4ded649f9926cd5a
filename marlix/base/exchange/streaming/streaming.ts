import { AuthenticationError } from '../../errors.ts';
import type { Dict, Int, Str } from '../../records.ts';
import { isArray, isDictionary } from '../../support/index.ts';
import { CandleCache, RecordCache, SymbolIdCache } from '../../ws/cache.ts';
import type { Deferred } from '../../ws/deferred.ts';
import type { StreamClient } from '../../ws/streamClient.ts';
import { LiveBooksLink } from './liveBooks.ts';

/** What the streaming of many exchanges has in common: logins, snapshots, request ids, ends of subscriptions. */
export class StreamingLink extends LiveBooksLink {
  private readonly lastRequestIds: { [scope: string]: number } = {};

  // The caches of streamed records: made on first use, in the size that the options set.

  tradesCache(symbol: string): RecordCache {
    return (this.trades[symbol] ??= new RecordCache(this.cacheSize('tradesLimit')));
  }

  candlesCache(symbol: string, timeframe: string): CandleCache {
    const candles: Dict = (this.ohlcvs[symbol] ??= {});
    return (candles[timeframe] ??= new CandleCache(this.cacheSize('OHLCVLimit')));
  }

  ordersCache(): SymbolIdCache {
    return (this.orders ??= new SymbolIdCache(this.cacheSize('ordersLimit')));
  }

  myTradesCache(): SymbolIdCache {
    return (this.myTrades ??= new SymbolIdCache(this.cacheSize('tradesLimit')));
  }

  /**
   * What a caller gets from a cache: with `newUpdates` the records since its last call. A unified symbol picks its
   * records from a cache of many. The key is that of the time, 0 in candles.
   */
  newEntries<Item = any>(
    cache: RecordCache<any> | CandleCache,
    symbol?: Str,
    since?: Int,
    limit?: Int,
    key: 'timestamp' | 0 = 'timestamp',
  ): Item[] {
    const records: any[] = cache;
    const count = this.newUpdates ? cache.getLimit(symbol, limit) : limit;
    const wantedSymbol = key === 0 ? undefined : symbol;
    if (count !== undefined && since === undefined) return newest(records, count, wantedSymbol);
    return this.filterByValueSinceLimit(records, 'symbol', wantedSymbol, since, count, key, true);
  }

  /**
   * Logs in once per connection: all callers share the outcome. A refused login is forgotten, so that the next call
   * tries again. An `id` in the message also stands in the subscription, where the answer can be matched with it.
   */
  loginOnce(url: string, buildMessage: () => unknown, hash = 'authenticated'): Deferred {
    const client = this.client(url);
    const isKnown = hash in client.subscriptions && hash in client.futures;
    const login = client.future(hash);
    if (isKnown || login.isSettled) return login;
    client.subscriptions[hash] = true;
    login.then(
      () => (client.futures[hash] ??= login),
      // By now the next one may be under way.
      () => hash in client.futures || delete client.subscriptions[hash],
    );
    void this.sendLogin(client, buildMessage, hash);
    return login;
  }

  /**
   * Loads something in the background, once per connection and hash, and keeps it there for all who ask. A failure
   * goes to those who wait, and the next call loads again.
   */
  snapshotOnce<Result>(
    client: StreamClient,
    hash: string,
    load: () => Promise<Result> | Result,
  ): Deferred<Result> {
    const isLoading = hash in client.futures;
    const snapshot = client.future(hash);
    if (isLoading || snapshot.isSettled) return snapshot;
    this.spawn(load).then(snapshot.resolve, (error) => {
      if (client.futures[hash] === snapshot) client.reject(error, hash);
    });
    return snapshot;
  }

  /**
   * Delivers an error that the exchange has sent. One of authentication ends the login, so that the next call logs in
   * again. Any error fails those who wait for the message hash or, without one, everybody; but while the login is
   * under way its failure is the only one.
   */
  failStream(client: StreamClient, error: unknown, messageHash?: string, loginHash = 'authenticated'): void {
    const login = client.futures[loginHash];
    if (login && error instanceof AuthenticationError) {
      const wasUnderWay = !login.isSettled;
      delete client.subscriptions[loginHash];
      client.reject(error, loginHash);
      if (wasUnderWay && !(messageHash && messageHash in client.futures)) return;
    }
    client.reject(error, messageHash);
  }

  /** 1, 2, 3 ...: one count for the instance, or for each scope, such as a URL. */
  nextRequestId(scope = ''): number {
    const id = (this.lastRequestIds[scope] ?? 0) + 1;
    this.lastRequestIds[scope] = id;
    return id;
  }

  /**
   * Ends what the exchange has confirmed as unsubscribed. The record names the hashes of the unsubscriptions and,
   * where they are not the same without "unsubscribe:", those of the subscriptions; with `prefix` also all that
   * begin with these.
   */
  finishUnsubscription(client: StreamClient, record: Dict, prefix = false): void {
    const { messageHashes, subMessageHashes } = record;
    for (const [position, hash] of messageHashes.entries()) {
      const ended = subMessageHashes?.[position] ?? hash.replace(/^unsubscribe:+/, '');
      this.cleanUnsubscription(client, ended, hash, prefix);
    }
    this.cleanCache(record);
  }

  /**
   * Gives those who wait for certain symbols, under a hash of the prefix and the symbols joined by commas, their
   * choice of the records: a list of a list, a dictionary by symbol of a dictionary.
   */
  resolveForSymbols(client: StreamClient, prefix: string, records: Dict[] | Dict): void {
    for (const hash of Object.keys(client.futures)) {
      if (!hash.startsWith(prefix)) continue;
      const symbols = hash.slice(prefix.length).split(',');
      const chosen = this.filterByArray(records, 'symbol', symbols, !isArray(records));
      if (!this.isEmpty(chosen)) client.resolve(chosen, hash);
    }
  }

  /**
   * Renews a listen key or token at intervals while it is needed. `close` ends that, and so does a failure, whose
   * consequences are for `renew` to draw.
   */
  renewEvery(ms: number, renew: () => Promise<unknown>, stillNeeded: () => boolean = () => true): void {
    const timers = this.renewals;
    const renewNow = async () => {
      timers.delete(timer);
      if (!stillNeeded()) return;
      try {
        await renew();
      } catch (error) {
        this.trace('renewal failed', String(error));
        return;
      }
      if (timers === this.renewals && stillNeeded()) this.renewEvery(ms, renew, stillNeeded);
    };
    const timer = setTimeout(() => void renewNow(), ms);
    timers.add(timer);
  }

  private cacheSize(option: string): number {
    return this.safeInteger(this.options, option, 1000);
  }

  private async sendLogin(client: StreamClient, buildMessage: () => unknown, hash: string): Promise<void> {
    try {
      const message = await buildMessage();
      if (isDictionary(message) && 'id' in message) client.subscriptions[hash] = { id: message.id };
      await this.sendWhenConnected(client, message);
    } catch (error) {
      client.reject(error, hash);
    }
  }
}

/** Looks only as far back as it has to: a caller usually wants the last of a thousand. */
function newest(cache: any[], count: number, symbol: Str): any[] {
  const found = [];
  for (let i = cache.length - 1; i >= 0 && found.length < count; i--) {
    const item = cache[i];
    if (symbol === undefined || item.symbol === symbol) found.push(item);
  }
  return found.toReversed();
}
