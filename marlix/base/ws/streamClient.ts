import type { Socket, SocketOptions } from '#platform';
import {
  AuthenticationError,
  BaseError,
  NetworkError,
  NotSupported,
  OperationFailed,
  RequestTimeout,
} from '../errors.ts';
import type { Dict } from '../records.ts';
import { asOutage, asPassing, wasTurnedAway } from '../refusals.ts';
import type { Throttler } from '../throttler.ts';
import type { LiveBook } from './bookUpdates.ts';
import type { RecordCache } from './cache.ts';
import { Deferred } from './deferred.ts';
import type { Stream } from './feeds.ts';
import { decodeFrame } from './frames.ts';
import { readableUrl } from './readableUrl.ts';
import { TopicTable } from './topicTable.ts';

/** The client's words for a connection that was refused, before the HTTP status. */
const HANDSHAKE = 'Unexpected server response:';

type Table<Value> = { [hash: string]: Value };
type Timer = ReturnType<typeof setTimeout>;

/** What the request that opens a connection carries. */
export interface Handshake {
  headers?: { [name: string]: string };
  cookies?: { [name: string]: string };
}

/** Something that is loaded once per connection. */
export interface Snapshot {
  result: Deferred;
  /** While it loads: how to store again what the stream has brought meanwhile. */
  pushes: (() => void)[];
}

/**
 * One connection. Callers wait for the next result of a message hash; the handler of the frames settles it. A client
 * that has failed or was closed stays so: the next subscription gets a new one.
 */
export class StreamClient {
  /** Counts the times that waiters were woken; those woken by one frame see the same number. */
  static round = 0;

  verbose = false;
  protocols: string | string[] | undefined;
  options: SocketOptions = {};
  cookies: { [name: string]: string } | undefined;
  /** Makes the agent when it takes time to get one. */
  loadAgent: (() => Promise<any>) | undefined;
  /** Builds the headers and cookies of this connection alone, when it opens. */
  buildHandshake: (() => Handshake | Promise<Handshake>) | undefined;
  /** Paces the subscription messages. */
  throttler: Throttler | undefined;
  /** Paces the requests, which must not wait behind subscriptions. */
  requestThrottler: Throttler | undefined;
  /** Settles when the last subscription message has had its turn. */
  outbox: Promise<unknown> = Promise.resolve();
  /** What the login and the handshake carried, to be masked where it shows again. */
  secrets: string[] = [];
  /** Whether its address or its headers log the user in. */
  isOfUser = false;

  // How the exchange takes part, beyond the callbacks that an adapter sees.
  mask: (error: unknown) => void = () => {};
  /** The handler of a frame has raised an error of the library. */
  onRefusal: (error: BaseError) => void = (error) => this.reject(error);
  /** A frame could not be decoded at all. */
  onLostFrame: () => void = () => {};
  onEnd: (error: unknown) => void = () => {};

  futures: Table<Deferred> = Object.create(null);
  subscriptions: Table<any> = Object.create(null);
  /** Errors that arrived before anybody waited. */
  rejections: Table<unknown> = Object.create(null);
  topics = new TopicTable(this.subscriptions);
  /** From the id of a request that awaits its answer to the hash under which it waits. */
  requests = new Map<string, string>();
  /** By that hash, the messages of those that have gone out. */
  sentRequests = new Map<string, unknown>();
  /** False once the user closes the connection. */
  takesRequests = true;
  /** Those under way and those that have succeeded. */
  logins = new Map<string, Deferred>();
  snapshots = new Map<string, Snapshot>();
  /** What it has brought of the account, by stream. */
  lists = new Map<Stream, RecordCache>();
  /** By hash. */
  books = new Map<string, LiveBook>();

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
  /** A message has come since the last ping. Any counts as a pong, but reading the clock for each would cost too much. */
  hasHeard = false;

  gunzip = false;
  inflate = false;
  decompressBinary = true;
  decodeBytes: ((bytes: Uint8Array) => unknown) | undefined;

  /** The feeds of the account that nobody waited for when the connection ended. */
  unheard: string[] = [];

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
      this.fail(messageHash, this.ending);
    } else if (messageHash in this.rejections) {
      this.fail(messageHash, this.rejections[messageHash]);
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
    this.topics.noteResult(messageHash, result);
    const future = this.futures[messageHash];
    if (future) {
      delete this.futures[messageHash];
      StreamClient.round++;
      future.resolve(result);
    }
    return result;
  }

  /** Fails those who wait for the hash, or the next to do so; without a hash everybody. */
  reject<Failure>(error: Failure, messageHash?: string): Failure {
    this.mask(error);
    if (!messageHash) {
      this.failSentRequests(error);
      for (const [hash, future] of Object.entries(this.futures))
        if (!future.isSettled) this.fail(hash, error);
    } else if (messageHash in this.futures) {
      this.fail(messageHash, error);
    } else {
      this.rejections[messageHash] = error;
    }
    return error;
  }

  /**
   * Fails the requests that have gone out, because of something that is no answer to them: what was asked for may have
   * been done. Tells whether there were any.
   */
  failSentRequests(error: unknown): boolean {
    const hashes = [...this.sentRequests.keys()].filter((hash) => this.futures[hash]?.isSettled === false);
    for (const hash of hashes) this.fail(hash, asUnanswered(error));
    return hashes.length > 0;
  }

  /** Fails those who wait for the hash now, and leaves no error for the next. */
  rejectWaiting(error: unknown, messageHash: string): void {
    if (messageHash in this.futures) this.reject(error, messageHash);
    delete this.rejections[messageHash];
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
    this.unheard = [...this.topics.ofAccount.keys()].filter((hash) => !this.futures[hash]?.racesFor);
    this.throttler?.clear();
    this.requestThrottler?.clear();
    this.reset(error);
    this.onEnd(error);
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
    // It came before this moment, so two silent intervals end the connection, and not three.
    if (this.hasHeard) this.lastPong = now - 1;
    this.hasHeard = false;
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
    this.hasHeard = true;
    const settledBefore = Deferred.settledSoFar;
    let isDecoded = false;
    try {
      const message = decodeFrame(frame, this);
      isDecoded = true;
      if (this.verbose) this.trace('onMessage', message);
      if (!this.ending) this.onMessageCallback(this, message);
    } catch (error) {
      if (isDecoded && error instanceof BaseError) this.onRefusal(error);
      else this.logOddFrame(error);
      if (!isDecoded) this.onLostFrame();
    }
    return Deferred.settledSoFar > settledBefore;
  }

  onBrokenJson(error: unknown): void {
    this.log(new Date().toISOString(), 'onMessage JSON.parse', String(error), '|', this.address);
    this.onLostFrame();
  }

  /** Such a frame costs nothing but itself, so the log is the only place where it shows. */
  logOddFrame(error: unknown): void {
    const story = (error instanceof Error && error.stack) || String(error);
    this.log(new Date().toISOString(), 'onMessage failed', story, '|', this.address);
  }

  /** Ends the client because of a failure; adapters may report one here too. */
  onError(error: unknown): void {
    if (this.ending) return;
    this.trace('onError', String(error));
    this.error = asLibraryError(error, this.isOfUser);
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

  private fail(messageHash: string, error: unknown): void {
    const future = this.futures[messageHash];
    delete this.futures[messageHash];
    future?.reject(error);
  }
}

function asUnanswered(error: unknown): unknown {
  // What was turned away was another message.
  if (error instanceof OperationFailed && !wasTurnedAway(error)) return error;
  const reason = error instanceof Error ? error.message : String(error);
  const text = `the request was not answered, and may have been carried out: ${reason}`;
  return new NetworkError(text, { cause: error });
}

function asLibraryError(error: unknown, isOfUser: boolean): BaseError {
  if (error instanceof BaseError) return asPassing(asOutage(error));
  // A host that refuses on all its addresses gives a code and no message.
  const { message, code } = error as { message?: string; code?: string };
  const text = message || code || String(error);
  // Who shows no key is forbidden to connect for a while, because he came too often.
  const isRefusal = text === `${HANDSHAKE} 401` || (isOfUser && text === `${HANDSHAKE} 403`);
  const ErrorClass = isRefusal ? AuthenticationError : NetworkError;
  return new ErrorClass(text, { cause: error });
}
