import { ExchangeClosedByUser, InvalidProxySettings, UnsubscribeError } from '../../errors.ts';
import type { Dict, Str } from '../../records.ts';
import { Throttler } from '../../throttler.ts';
import { Deferred } from '../../ws/deferred.ts';
import type { StreamClient } from '../../ws/streamClient.ts';
import { WebSocketClient } from '../../ws/webSocketClient.ts';
import { OrderWrappersLink } from '../calls/orderWrappers.ts';

const wsProxySettings = ['wsProxy', 'wssProxy', 'wsSocksProxy'];

/** Subscriptions: one client per URL, and who waits for what it brings. */
export class ClientsLink extends OrderWrappersLink {
  clients: { [url: string]: StreamClient } = {};
  /** Calls that come back at intervals, until `close`. */
  protected renewals: Set<ReturnType<typeof setTimeout>> = new Set();

  /** Sees every frame: a JSON value, another text, or bytes. */
  handleMessage(client: StreamClient, message: any): void {}

  /** The keep-alive message of the exchange, if it wants one of its own. */
  ping(client: StreamClient): unknown {
    return undefined;
  }

  onConnected(client: StreamClient, message?: any): void {}

  onError(client: StreamClient, error: any): void {
    this.forgetClient(client);
  }

  onClose(client: StreamClient, event: any): void {
    this.forgetClient(client);
  }

  /** The client of the URL; a failed or closed one has given way to a new one. */
  client(url: string): StreamClient {
    return (this.clients[url] ??= this.createClient(url));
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
    void (isNew ? this.sendWhenConnected(client, message) : client.connect());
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
    const client = this.client(url);
    const first = Deferred.race(messageHashes.map((hash) => client.future(hash)));
    const newHashes = subscribeHashes?.filter((hash) => !(hash in client.subscriptions));
    for (const hash of newHashes ?? []) client.subscriptions[hash] = subscription ?? true;
    void (newHashes?.length === 0 ? client.connect() : this.sendWhenConnected(client, message));
    return first;
  }

  /** Ends all connections; with `clean` also forgets what they and the REST requests have brought. */
  async close(clean = false): Promise<void> {
    await this.sleep(0);
    for (const timer of this.renewals) clearTimeout(timer);
    this.renewals = new Set();
    const clients = Object.values(this.clients);
    this.clients = {};
    for (const client of clients) {
      client.error = new ExchangeClosedByUser(`${this.id} closedByUser`);
      client.end(client.error);
    }
    await Promise.all(clients.map(async (client) => client.close()));
    if (!clean) return;
    this.cleanWsData();
    this.cleanRestData();
  }

  /** The hashes that somebody waits for and that contain the text. */
  findMessageHashes(client: StreamClient, element: string): string[] {
    return Object.keys(client.futures).filter((hash) => hash.includes(element));
  }

  /** Ends a subscription that the exchange has confirmed as ended. */
  cleanUnsubscription(
    client: StreamClient,
    subHash: string,
    unsubHash: string,
    subHashIsPrefix = false,
  ): void {
    const isMeant = (hash: string) => (subHashIsPrefix ? hash.startsWith(subHash) : hash === subHash);
    delete client.subscriptions[unsubHash];
    for (const hash of Object.keys(client.subscriptions).filter(isMeant)) delete client.subscriptions[hash];
    for (const hash of Object.keys(client.futures).filter(isMeant)) {
      client.reject(new UnsubscribeError(`${this.id} ${hash}`), hash);
    }
    client.resolve(true, unsubHash);
  }

  /** Forgets what an ended subscription has brought. */
  cleanCache(subscription: Dict): void {
    const { topic, symbols = [], symbolsAndTimeframes = [] } = subscription;
    if (topic === 'ohlcv') {
      for (const [symbol, timeframe] of symbolsAndTimeframes) delete this.ohlcvs[symbol]?.[timeframe];
      return;
    }
    const stores: Dict = {
      trades: this.trades,
      orderbook: this.orderbooks,
      ticker: this.tickers,
      bidsasks: this.bidsasks,
    };
    for (const symbol of symbols) delete stores[topic]?.[symbol];
    if (symbols.length > 0) return;
    if (topic === 'myTrades') this.myTrades = undefined;
    else if (topic === 'orders') this.orders = undefined;
    else if (topic === 'positions') this.forgetPositions();
    else if (topic === 'ticker' || topic === 'markPrice') this.tickers = {};
    else if (topic === 'bidsasks') this.bidsasks = {};
  }

  /** Forgets everything that was streamed. */
  cleanWsData(): void {
    this.balance = {};
    this.orderbooks = {};
    this.tickers = {};
    this.bidsasks = {};
    this.trades = {};
    this.transactions = {};
    this.ohlcvs = {};
    this.fundingRates = {};
    this.orders = undefined;
    this.triggerOrders = undefined;
    this.myTrades = undefined;
    this.positions = undefined;
    this.liquidations = undefined;
    this.myLiquidations = undefined;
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

  /** Every subscription message goes this way, in the order that the client's rate limit admits. */
  protected async sendWhenConnected(client: StreamClient, message: unknown): Promise<void> {
    try {
      await client.connect();
      if (message === undefined || message === null) return;
      if (this.enableRateLimit) {
        await client.throttler?.throttle(this.safeNumber(this.options.ws, 'cost', 1));
      }
      if (!client.hasEnded) await client.send(message);
    } catch (error) {
      client.onError(error);
    }
  }

  private createClient(url: string): StreamClient {
    const [wsProxy, wssProxy, wsSocksProxy] = this.checkWsProxySettings();
    const isProxied = Boolean(wsProxy || wssProxy || wsSocksProxy);
    const loadAgent = async () => {
      await this.loadProxyModules();
      // A proxy that forwards requests one by one cannot carry a socket: it has to be a tunnel.
      return this.setProxyAgents(undefined, wsProxy || wssProxy, wsSocksProxy);
    };
    const settings = this.deepExtend(
      this.streaming,
      {
        log: (...values: unknown[]) => this.log(...this.redact(values)),
        ping: (client: StreamClient) => this.ping(client),
        verbose: this.verbose,
        throttler: new Throttler(this.tokenBucket ?? {}),
        loadAgent: isProxied ? loadAgent : undefined,
        options: { agent: url.startsWith('ws:') ? this.httpAgent : this.agent },
        decompressBinary: this.safeBool(this.options, 'decompressBinary', true),
      },
      this.options.ws,
    );
    return new WebSocketClient(
      url,
      (client, message) => this.handleMessage(client, message),
      (client, error) => this.onError(client, error),
      (client, event) => this.onClose(client, event),
      (client) => this.onConnected(client),
      settings,
    );
  }

  private forgetClient(client: StreamClient): void {
    if (this.clients[client.url] === client) delete this.clients[client.url];
  }

  private forgetPositions(): void {
    this.positions = undefined;
    const hash = 'fetchPositionsSnapshot';
    for (const client of Object.values(this.clients)) {
      if (hash in client.futures) client.reject(new UnsubscribeError(`${this.id} ${hash}`), hash);
    }
  }
}
