import type { Socket, SocketOptions } from '#platform';
import { BaseError, NetworkError, NotSupported, RequestTimeout } from '../errors.ts';
import type { Dict } from '../records.ts';
import type { Throttler } from '../throttler.ts';
import { Deferred } from './deferred.ts';
import { decodeFrame } from './frames.ts';
import { readableUrl } from './readableUrl.ts';

type Table<Value> = { [hash: string]: Value };
type Timer = ReturnType<typeof setTimeout>;

/**
 * One connection. Callers wait for the next result of a message hash; the handler of the frames settles it. A client
 * that has failed or was closed stays so: the next subscription gets a new one.
 */
export class StreamClient {
  verbose = false;
  protocols: string | string[] | undefined;
  options: SocketOptions = {};
  cookies: { [name: string]: string } | undefined;
  /** Makes the agent when it takes time to get one. */
  loadAgent: (() => Promise<any>) | undefined;
  /** Paces the subscription messages. */
  throttler: Throttler | undefined;

  futures: Table<Deferred> = Object.create(null);
  subscriptions: Table<any> = Object.create(null);
  /** Errors that arrived before anybody waited. */
  rejections: Table<unknown> = Object.create(null);

  connection: Socket | undefined;
  connected = new Deferred<string>();
  disconnected: Deferred<boolean> | undefined;
  startedConnecting = false;
  isConnected = false;
  connectionStarted: number | undefined;
  connectionEstablished: number | undefined;
  connectionTimer: Timer | undefined;
  connectionTimeout = 10000;
  /** What ended the client, unless the server closed the connection. */
  error: unknown;

  pingInterval: Timer | undefined;
  /** Builds the keep-alive message, if the exchange wants one of its own. */
  ping: ((client: StreamClient) => unknown) | undefined;
  keepAlive = 30000;
  maxPingPongMisses = 2;
  lastPong: number | undefined;

  gunzip = false;
  inflate = false;
  decompressBinary = true;

  private ending: unknown;

  constructor(
    readonly url: string,
    readonly onMessageCallback: (client: StreamClient, message: any) => void,
    readonly onErrorCallback: (client: StreamClient, error: any) => void,
    readonly onCloseCallback: (client: StreamClient, event: any) => void,
    readonly onConnectedCallback: (client: StreamClient) => void,
    settings: Dict = {},
  ) {
    Object.assign(this, settings);
  }

  /** Opens the socket with the first call; gives the URL once it is open. */
  connect(_delay = 0): Deferred<string> {
    throw new NotSupported('connect() not implemented yet');
  }

  isOpen(): boolean {
    throw new NotSupported('isOpen() not implemented yet');
  }

  close(): Deferred<boolean> | undefined {
    throw new NotSupported('close() not implemented yet');
  }

  /** The next result of the hash. */
  future(messageHash: string): Deferred {
    const future = (this.futures[messageHash] ??= new Deferred());
    if (this.ending) {
      this.reject(this.ending, messageHash);
    } else if (messageHash in this.rejections) {
      this.reject(this.rejections[messageHash], messageHash);
      delete this.rejections[messageHash];
    }
    return future;
  }

  reusableFuture(messageHash: string): Deferred {
    return this.future(messageHash);
  }

  /** Gives the result to those who wait for the hash; without any it is not kept. */
  resolve<Result>(result: Result, messageHash: string | undefined): Result {
    if (messageHash === undefined) {
      this.trace('resolve received undefined messageHash');
      return result;
    }
    const future = this.futures[messageHash];
    if (future) {
      delete this.futures[messageHash];
      future.resolve(result);
    }
    return result;
  }

  /** Fails those who wait for the hash, or the next to do so; without a hash everybody. */
  reject<Failure>(error: Failure, messageHash?: string): Failure {
    if (!messageHash) {
      for (const [hash, future] of Object.entries(this.futures)) {
        if (!future.isSettled) this.reject(error, hash);
      }
      return error;
    }
    const future = this.futures[messageHash];
    delete this.futures[messageHash];
    if (future) future.reject(error);
    else this.rejections[messageHash] = error;
    return error;
  }

  /** Sends a text as it is, anything else as JSON. */
  send(message: unknown): Deferred<void> {
    const text = typeof message === 'string' ? message : JSON.stringify(message);
    this.trace('sending', text);
    const sent = new Deferred<void>();
    if (!this.connection) {
      sent.reject(new NetworkError(`${this.address} is not connected`));
      return sent;
    }
    try {
      this.connection.send(text, (error) => (error ? sent.reject(error) : sent.resolve()));
    } catch (error) {
      sent.reject(error);
    }
    return sent;
  }

  /** Stops the timers and fails everybody who waits. */
  reset(error: unknown): void {
    this.clearConnectionTimeout();
    this.clearPingInterval();
    this.connected.reject(error);
    this.reject(error);
  }

  /** Ends the client for this reason. Later frames are ignored. */
  end(error: unknown): void {
    if (this.ending) return;
    this.ending = error;
    this.throttler?.clear();
    this.reset(error);
  }

  get hasEnded(): boolean {
    return this.ending !== undefined;
  }

  /** The URL as people may read it. */
  get address(): string {
    return readableUrl(this.url);
  }

  log(...values: unknown[]): void {
    // oxlint-disable-next-line no-console
    console.log(...values);
  }

  setConnectionTimeout(): void {
    if (!this.connectionTimeout) return;
    this.connectionTimer = setTimeout(() => this.onConnectionTimeout(), this.connectionTimeout);
  }

  clearConnectionTimeout(): void {
    clearTimeout(this.connectionTimer);
    this.connectionTimer = undefined;
  }

  setPingInterval(): void {
    if (this.keepAlive) this.pingInterval = setInterval(() => this.onPingInterval(), this.keepAlive);
  }

  clearPingInterval(): void {
    clearInterval(this.pingInterval);
    this.pingInterval = undefined;
  }

  onConnectionTimeout(): void {
    if (this.isOpen()) return;
    this.onError(new RequestTimeout(`Connection to ${this.address} failed due to a connection timeout`));
  }

  /** Says that we are there, and notices when the exchange no longer answers. */
  onPingInterval(): void {
    if (!this.isOpen()) return;
    const now = Date.now();
    this.lastPong ??= now;
    if (this.lastPong + this.keepAlive * this.maxPingPongMisses < now) {
      const reason = 'timed out due to a ping-pong keepalive missing on time';
      this.onError(new RequestTimeout(`Connection to ${this.address} ${reason}`));
      return;
    }
    this.trace('onPingInterval');
    try {
      const message = this.ping?.(this);
      if (message) this.send(message).catch((error) => this.onError(error));
      else if (this.connection?.ping) this.connection.ping();
      else this.lastPong = now;
    } catch (error) {
      this.onError(error);
    }
  }

  onOpen(): void {
    if (this.ending) return;
    this.trace('onOpen');
    this.connectionEstablished = Date.now();
    this.isConnected = true;
    this.connected.resolve(this.url);
    this.clearConnectionTimeout();
    this.setPingInterval();
    this.onConnectedCallback(this);
  }

  onMessage(frame: string | Uint8Array): boolean {
    if (this.ending) return false;
    const settledBefore = Deferred.settledSoFar;
    try {
      const message = decodeFrame(frame, this);
      if (this.verbose) this.trace('onMessage', message);
      this.onMessageCallback(this, message);
    } catch (error) {
      this.trace('onMessage failed', String(error));
      this.reject(error);
    }
    return Deferred.settledSoFar > settledBefore;
  }

  onBrokenJson(error: unknown): void {
    this.log(new Date().toISOString(), 'onMessage JSON.parse', String(error), '|', this.address);
  }

  /** Ends the client because of a failure; adapters may report one here too. */
  onError(error: unknown): void {
    if (this.ending) return;
    this.trace('onError', String(error));
    this.error = error instanceof BaseError ? error : asNetworkError(error);
    this.end(this.error);
    this.connection?.abort();
    this.onErrorCallback(this, this.error);
  }

  onClose(event: { code: number; reason?: string }): void {
    this.trace('onClose', event.code, event.reason);
    this.end(new NetworkError(`connection closed by remote server, closing code ${event.code}`));
    this.isConnected = false;
    (this.disconnected ??= new Deferred()).resolve(true);
    this.onCloseCallback(this, event);
  }

  onPing(): void {
    this.trace('onPing');
  }

  onPong(): void {
    this.lastPong = Date.now();
    this.trace('onPong');
  }

  onUpgrade(): void {
    this.trace('onUpgrade');
  }

  protected trace(...values: unknown[]): void {
    if (this.verbose) this.log(new Date().toISOString(), ...values);
  }
}

function asNetworkError(error: unknown): NetworkError {
  // A host that refuses on all its addresses gives a code and no message.
  const { message, code } = error as { message?: string; code?: string };
  return new NetworkError(message || code || String(error), { cause: error });
}
