import {
  ArgumentsRequired,
  InvalidProxySettings,
  NotSupported,
  UnsubscribeError,
  type BaseError,
} from '../../errors.ts';
import type { Dict, Str } from '../../records.ts';
import { holdsSecret, redact } from '../../redact.ts';
import { Throttler } from '../../throttler.ts';
import type { OwnTradeCache, RecordCache } from '../../ws/cache.ts';
import { Deferred } from '../../ws/deferred.ts';
import type { Stream } from '../../ws/feeds.ts';
import { secretsInUrl } from '../../ws/readableUrl.ts';
import type { Handshake, StreamClient } from '../../ws/streamClient.ts';
import { WebSocketClient } from '../../ws/webSocketClient.ts';
import { OpenCallsLink } from './openCalls.ts';

const wsProxySettings = ['wsProxy', 'wssProxy', 'wsSocksProxy'];

/** The member in which each kind of record is kept by symbol. */
export const storesBySymbol = {
  trades: 'trades',
  orderbook: 'orderbooks',
  ticker: 'tickers',
  bidsasks: 'bidsasks',
  markPrice: 'markPrices',
  fundingRate: 'fundingRates',
} as const;

const listStores = [
  'orders',
  'triggerOrders',
  'myTrades',
  'positions',
  'liquidations',
  'myLiquidations',
] as const;

/** Connections: one client per URL, what goes out on it, and its end. */
export class ClientsLink extends OpenCallsLink {
  clients: { [url: string]: StreamClient } = {};
  /** Where several accounts stream records of one kind, what each has brought, by its stream. */
  protected readonly listsOfAccounts = new Map<Stream, RecordCache>();
  /** By stream and address, the own trades that the last connection has brought. */
  protected readonly endedLists = new Map<string, OwnTradeCache>();
  readonly #handshakes = new Map<string, () => Handshake | Promise<Handshake>>();

  /**
   * Sees every frame: a JSON value, another text, or bytes. An error of the library that it raises goes to everybody
   * who waits on the connection; any other exception is logged and costs only that frame.
   */
  handleMessage(client: StreamClient, message: any): void {}

  /** Reads a binary frame for `handleMessage` while the option `decompressBinary` is false. */
  decodeBinaryFrame(bytes: Uint8Array): unknown {
    return bytes;
  }

  /** The keep-alive message of the exchange, if it wants one of its own. */
  ping(client: StreamClient): unknown {
    return undefined;
  }

  onConnected(client: StreamClient, message?: any): void {}

  /** The client has failed, and has left `clients`. */
  onError(client: StreamClient, error: any): void {}

  /** The client's socket has closed, and it has left `clients`. */
  onClose(client: StreamClient, event: any): void {}

  /** The client of the URL; a failed or closed one has given way to a new one. */
  client(url: string): StreamClient {
    if (typeof url !== 'string')
      throw new NotSupported(`${this.id} has no address for this stream in its urls`);
    if (this.isComingToRest) throw this.closedByUser();
    return (this.clients[url] ??= this.#createClient(url));
  }

  /**
   * Every connection to the URL, and no other, opens with these headers and cookies; they are built anew each time.
   * A browser cannot send them, and refuses unless they are optional.
   */
  useHandshake(url: string, build: () => Handshake | Promise<Handshake>, { isOptional = false } = {}): void {
    if (this.isNode) this.#handshakes.set(url, build);
    else if (!isOptional)
      throw new NotSupported(`${this.id} this stream needs headers, which a browser cannot send`);
  }

  /**
   * The next result of the message hash. The message goes out once per subscribe hash and client; a call without a
   * subscribe hash joins those who already wait, or else sends its message.
   */
  watch(
    url: string,
    messageHash: string,
    message?: unknown,
    subscribeHash?: string,
    subscription?: unknown,
  ): Deferred {
    const client = this.client(url);
    const pending = client.futures[messageHash];
    if (subscribeHash === undefined && pending) return pending;
    const future = client.future(messageHash);
    const isNew = subscribeHash === undefined || !(subscribeHash in client.subscriptions);
    if (isNew) client.subscriptions[subscribeHash ?? messageHash] = subscription ?? true;
    this.#sendPlainly(client, isNew ? message : undefined);
    return future;
  }

  /** The first result of any of the message hashes. The message goes out if one of the subscribe hashes is new. */
  watchMultiple(
    url: string,
    messageHashes: string[],
    message?: unknown,
    subscribeHashes?: string[],
    subscription?: unknown,
  ): Deferred {
    if (messageHashes.length === 0) return this.nothingToWatch();
    const client = this.client(url);
    const first = Deferred.race(messageHashes.map((hash) => client.future(hash)));
    const newHashes = subscribeHashes?.filter((hash) => !(hash in client.subscriptions));
    for (const hash of newHashes ?? []) client.subscriptions[hash] = subscription ?? true;
    this.#sendPlainly(client, newHashes?.length === 0 ? undefined : message);
    return first;
  }

  /** Ends all connections and timers; with `clean` also forgets what they and the REST requests have brought. */
  async close(clean = false): Promise<void> {
    await this.sleep(0);
    // Who has sent an order hears that it may have been placed, before all calls end.
    if (this.#endSentRequests()) await this.sleep(0);
    this.endStreaming();
    const clients = Object.values(this.clients);
    for (const client of clients) {
      client.error = this.closedByUser();
      client.end(client.error);
    }
    this.endCalls();
    await Promise.all(clients.map(async (client) => client.close()));
    if (!clean) return;
    this.cleanWsData();
    this.cleanRestData();
  }

  /** The hashes that somebody waits for and that contain the text. */
  findMessageHashes(client: StreamClient, element: string): string[] {
    return Object.keys(client.futures).filter((hash) => hash.includes(element));
  }

  /** Ends a subscription of `watch` that the exchange has confirmed as ended. */
  cleanUnsubscription(
    client: StreamClient,
    subHash: string,
    unsubHash: string,
    subHashIsPrefix = false,
  ): void {
    const isMeant = (hash: string) => (subHashIsPrefix ? hash.startsWith(subHash) : hash === subHash);
    delete client.subscriptions[unsubHash];
    for (const hash of Object.keys(client.subscriptions).filter(isMeant)) delete client.subscriptions[hash];
    for (const hash of Object.keys({ ...client.futures, ...client.rejections }).filter(isMeant)) {
      client.rejectWaiting(new UnsubscribeError(`${this.id} ${hash}`), hash);
    }
    client.resolve(true, unsubHash);
  }

  /** Forgets what an ended subscription has brought: of its symbols or, without any, all of its kind. */
  cleanCache(subscription: Dict): void {
    const { topic, symbols = [], symbolsAndTimeframes = [] } = subscription;
    const members = this as Dict;
    const store = this.safeString(storesBySymbol, topic);
    if (topic === 'ohlcv') {
      for (const [symbol, timeframe] of symbolsAndTimeframes) delete this.ohlcvs[symbol]?.[timeframe];
    } else if (store !== undefined) {
      for (const symbol of symbols) delete members[store][symbol];
      if (symbols.length === 0 && topic !== 'trades' && topic !== 'orderbook') members[store] = {};
    } else if (symbols.length === 0 && listStores.includes(topic)) {
      members[topic] = undefined;
      this.forgetSnapshots((key) => key.startsWith(topic));
    }
  }

  /** Forgets everything that was streamed. */
  cleanWsData(): void {
    for (const store of [...Object.values(storesBySymbol), 'balance', 'transactions', 'ohlcvs'] as const) {
      this[store] = {};
    }
    for (const store of listStores) this[store] = undefined;
    this.listsOfAccounts.clear();
    this.endedLists.clear();
    this.forgetSnapshots(() => true);
  }

  checkWsProxySettings(): [wsProxy: Str, wssProxy: Str, wsSocksProxy: Str] {
    const members = this as Dict;
    const proxies = wsProxySettings.map((name) => members[name] || members[this.unCamelCase(name)]);
    const used = wsProxySettings.filter((_name, position) => proxies[position]);
    if (used.length > 1) {
      throw new InvalidProxySettings(
        `${this.id} you have multiple conflicting proxy settings (${used.join(',')}), please use only one from: wsProxy, wssProxy, wsSocksProxy`,
      );
    }
    return proxies as [Str, Str, Str];
  }

  /** Builds the message only when it can go, so that a time signed in it is fresh. Raises what `build` raises. */
  protected async sendWhenConnected(client: StreamClient, build: () => unknown, throttler?: Throttler) {
    await client.connect();
    if (this.enableRateLimit && !client.hasEnded) {
      const cost = this.safeNumber(this.options.ws, 'cost', 1);
      // Within a window the exchange counts messages: a cost that the user has set is a pause after each.
      const isPause = this.streaming.window && this.options.ws?.cost !== undefined;
      await (isPause ? throttler?.throttle(1, cost * this.rateLimit) : throttler?.throttle(cost));
    }
    const message = client.hasEnded ? undefined : await build();
    if (message === undefined || message === null || client.hasEnded) return;
    client.send(message).catch((error) => client.onError(error));
  }

  /** Subscriptions and unsubscriptions go out in the order of their calls, as fast as the rate limit admits. */
  protected sendInTurn(client: StreamClient, build: () => unknown): Promise<void> {
    void client.connect();
    const turn = client.outbox.then(() => this.sendWhenConnected(client, build, client.throttler));
    client.outbox = turn.catch(() => {});
    return turn;
  }

  protected nothingToWatch(): Deferred {
    const refused = new Deferred();
    refused.reject(new ArgumentsRequired(`${this.id} empty list of symbols is not supported`));
    return refused;
  }

  protected discardBook(client: StreamClient, hash: string): void {
    const live = client.books.get(hash);
    client.books.delete(hash);
    if (live && this.orderbooks[live.symbol] === live.book) delete this.orderbooks[live.symbol];
  }

  /** The next call loads them again. */
  protected forgetSnapshots(isMeant: (key: string) => boolean): void {
    for (const client of Object.values(this.clients)) {
      for (const key of [...client.snapshots.keys()].filter(isMeant)) {
        client.snapshots.delete(key);
        client.rejectWaiting(new UnsubscribeError(`${this.id} ${key}`), snapshotHash(key));
      }
    }
  }

  // What later links add to.

  protected afterRefusal(client: StreamClient, error: BaseError): void {
    client.reject(error);
  }

  protected afterLostFrame(client: StreamClient): void {}

  protected afterClientEnd(client: StreamClient, error: unknown): void {
    if (this.clients[client.url] === client) delete this.clients[client.url];
    for (const hash of client.books.keys()) this.discardBook(client, hash);
  }

  protected endStreaming(): void {
    this.endTimers();
    this.#handshakes.clear();
  }

  /** Tells whether there were any. Others do not go out any more: a program may try again at once. */
  #endSentRequests(): boolean {
    const clients = Object.values(this.clients);
    for (const client of clients) client.takesRequests = false;
    return clients.filter((client) => client.failSentRequests(this.closedByUser())).length > 0;
  }

  #sendPlainly(client: StreamClient, message: unknown): void {
    if (message === undefined || message === null) void client.connect();
    else this.sendInTurn(client, () => message).catch((error) => client.onError(error));
  }

  #createClient(url: string): StreamClient {
    const [wsProxy, wssProxy, wsSocksProxy] = this.checkWsProxySettings();
    const isProxied = Boolean(wsProxy || wssProxy || wsSocksProxy);
    const loadAgent = async () => {
      await this.loadProxyModules();
      // A proxy that forwards requests one by one cannot carry a socket: it has to be a tunnel.
      return this.setProxyAgents(undefined, wsProxy || wssProxy, wsSocksProxy);
    };
    // Some exchanges count the messages within a window, and cut off who sends more; the first ones wait for nothing.
    const { window, ...streaming } = this.streaming;
    const pace = { ...this.tokenBucket, ...(window && { algorithm: 'rollingWindow', ...window }) };
    const settings = this.deepExtend(
      streaming,
      {
        log: (...values: unknown[]) => this.log(...redact(this.redact(values), client.secrets)),
        ping: () => this.ping(client),
        verbose: this.verbose,
        throttler: new Throttler(pace),
        requestThrottler: new Throttler(pace),
        loadAgent: isProxied ? loadAgent : undefined,
        options: { agent: url.startsWith('ws:') ? this.httpAgent : this.agent },
        decompressBinary: this.safeBool(this.options, 'decompressBinary', true),
      },
      this.options.ws,
    );
    const client: StreamClient = new WebSocketClient(
      url,
      (_client, message) => this.handleMessage(client, message),
      (_client, error) => this.onError(client, error),
      (_client, event) => this.onClose(client, event),
      () => this.onConnected(client),
      settings,
    );
    client.secrets = secretsInUrl(url);
    client.isOfUser = holdsSecret(url, this.ownSecrets());
    client.buildHandshake = () => this.#handshakes.get(url)?.() ?? {};
    client.decodeBytes = (bytes) => this.decodeBinaryFrame(bytes);
    client.mask = (error) => maskError(this.redactError(error), client.secrets);
    client.onRefusal = (error) => this.afterRefusal(client, error);
    client.onLostFrame = () => this.afterLostFrame(client);
    client.onEnd = (error) => this.afterClientEnd(client, error);
    return client;
  }
}

export const snapshotHash = (key: string) => `snapshot:${key}`;

function maskError(error: unknown, secrets: string[]): void {
  if (!(error instanceof Error)) return;
  maskError(error.cause, secrets);
  if (!secrets.some((secret) => error.message.includes(secret))) return;
  error.message = redact(error.message, secrets);
  error.stack = redact(error.stack, secrets);
}
