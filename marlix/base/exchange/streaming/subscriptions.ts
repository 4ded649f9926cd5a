import {
  ArgumentsRequired,
  type BaseError,
  type ErrorClass,
  ExchangeClosedByUser,
  NetworkError,
  NotSupported,
  RequestTimeout,
  UnsubscribeError,
} from '../../errors.ts';
import type { Str } from '../../records.ts';
import { isEmpty } from '../../support/dictionaries.ts';
import { readableUrl } from '../../ws/readableUrl.ts';
import { Deferred } from '../../ws/deferred.ts';
import {
  candlesKey,
  covers,
  hashOf,
  kindOf,
  variantOf,
  type CandleFeed,
  type Ending,
  type Feed,
  type Stream,
  type Topic,
} from '../../ws/feeds.ts';
import type { StreamClient } from '../../ws/streamClient.ts';
import {
  isLeaving,
  type BuildMessage,
  type HeldTopic,
  type RequestId,
  type Subject,
  type Subscription,
} from '../../ws/topicTable.ts';
import { ClientsLink, storesBySymbol } from './clients.ts';

/** One symbol or several; none, or an empty list, stands for all. */
export type Symbols = Str | readonly string[];

/** Loops with the same call come back one after the other: so long, the first one waits for another. */
const SHARING_MS = 500;

/** Calls for which a program no longer waits look like loops, too: a lost connection is not told for each of them. */
const MOST_LOOPS = 3;

interface Sending {
  /** The most topics that the exchange takes in one message. */
  perMessage?: number;
}

interface Leaving extends Sending {
  /** False where the exchange does not answer: the stream then ends when the message is sent. */
  isConfirmed?: boolean;
  /** Where the call names more than the feeds, such as a depth: only the topics that pass end. */
  where?: ((topic: HeldTopic) => boolean) | undefined;
  /** Where a message can name only one channel: topics for which this differs never share a message. */
  groupBy?: (topic: HeldTopic) => unknown;
}

/** What is subscribed for whom: a topic goes out once per connection, and ends with the last feed that it serves. */
export class SubscriptionsLink extends ClientsLink {
  readonly #lastRequestIds = new Map<string, number>();
  /** By feed and line, what ended it while nobody waited; it is told so often. */
  readonly #untoldEnds = new Map<string, Map<string, { error: BaseError; times: number }>>();
  /** When a connection ended with this error, where no other loop needs to hear of it. */
  readonly #endedAt = new WeakMap<object, number>();
  /** By call, when it has last failed for the network. */
  readonly #failedAt = new Map<string, number>();

  /** 1, 2, 3 ...: one count for the instance, or for each scope, such as a URL. */
  nextRequestId(scope = ''): number {
    const id = (this.#lastRequestIds.get(scope) ?? 0) + 1;
    this.#lastRequestIds.set(scope, id);
    return id;
  }

  /** The id of the next message; an exchange that wants another form, or a count per URL, replaces this. */
  streamRequestId(url: string): RequestId {
    return this.nextRequestId();
  }

  /** One feed for each symbol or, without any, the feed of all. */
  feedsOf(stream: Stream, symbols?: Symbols): Feed[] {
    if (!symbols?.length) return [{ hash: stream, stream, symbol: undefined, market: undefined }];
    return (typeof symbols === 'string' ? [symbols] : symbols).map((given) => {
      const market = this.market(given);
      return { hash: hashOf(stream, market.symbol), stream, symbol: market.symbol, market };
    });
  }

  /** One feed for each pair of symbol and timeframe; a pair without a timeframe means "1m". */
  candleFeedsOf(stream: Stream<'ohlcv'>, pairs: readonly string[][]): CandleFeed[] {
    return pairs.map(([given, timeframe = '1m']) => {
      const market = this.market(given);
      const { symbol } = market;
      return { hash: hashOf(stream, symbol, timeframe), stream, symbol, market, timeframe };
    });
  }

  /** The topic with which the feed was subscribed on this connection, while it is. */
  topicOf(client: StreamClient, stream: Stream, symbol?: Str, timeframe?: Str): HeldTopic | undefined {
    return client.topics.feeds.get(hashOf(stream, symbol, timeframe));
  }

  /**
   * The next result of any of the topics' feeds. A message goes out for those that the connection does not have yet;
   * without `build`, connecting is the subscription.
   */
  subscribeTopics<Own extends Topic>(
    url: string,
    topics: readonly Own[],
    build?: BuildMessage<Own>,
    { perMessage }: Sending = {},
  ): Deferred {
    if (topics.length === 0) return this.nothingToWatch();
    const end = this.#untoldEnds.size > 0 && this.#endOf(topics, url);
    if (end) {
      const ended = new Deferred();
      ended.reject(end);
      return ended;
    }
    const client = this.client(url);
    // As a rule a call finds its one topic running.
    if (
      topics.length === 1 &&
      !this.#isMissing(client, topics[0]!) &&
      !client.topics.ofAccount.has(topics[0]!.hash)
    )
      return client.future(topics[0]!.hash);
    const missing = topics.filter((topic) => this.#isMissing(client, topic));
    const byName = new Map(missing.map((topic) => [topic.name, topic]));
    for (const topic of missing) this.#refuseSecond(topic, byName.get(topic.name));
    const futures = topics.map(({ hash }) => client.future(hash));
    const unsent = new Set(missing.flatMap((topic) => join(client, topic, build)));
    for (const batch of batchesOf([...unsent], perMessage)) this.sendSubscription(client, batch);
    for (const { hash } of topics) this.#giveUnread(client, hash);
    return Deferred.race(futures);
  }

  /**
   * Ends the feeds, on whatever connections they run: their waiters get `UnsubscribeError`, and what they have brought
   * is forgotten. The message is built from the topics as they were subscribed, and only from those that serve no
   * other feed; with none of these, nothing is sent.
   */
  async unsubscribeTopics(
    feeds: readonly Ending[],
    build?: BuildMessage,
    terms: Leaving = {},
  ): Promise<true> {
    const clients = Object.values(this.clients);
    const idle = feeds.filter((feed) => !this.#runs((topic) => covers(feed, topic)));
    for (const { stream, symbol } of idle)
      if (stream !== undefined) this.#untoldEnds.delete(hashOf(stream, symbol));
    for (const feed of idle) this.#forgetStored(feed);
    await Promise.all(clients.flatMap((client) => this.#leave(client, feeds, build, terms)));
    return true;
  }

  /** For a confirmation that carries no id: it names its topic, or else means the oldest unsubscription. */
  confirmUnsubscription(client: StreamClient, subject?: Subject): void {
    const leaving = client.topics.leavingAs(subject);
    const oldest = leaving[0]?.leaving!.id;
    for (const subscription of leaving) {
      if (subject !== undefined || subscription.leaving!.id === oldest)
        this.#finishLeaving(client, subscription);
    }
  }

  /**
   * What happens to an account between two connections comes on neither. So who watches it hears once that the
   * connection has ended, also if nobody waited then. Loops with the same feed may have a line each.
   */
  protected tellEnd(feeds: readonly Feed[], url: string): void {
    const end = this.#endOf(feeds, url);
    if (end) throw end;
  }

  protected override afterClientEnd(client: StreamClient, error: unknown): void {
    super.afterClientEnd(client, error);
    if (error instanceof ExchangeClosedByUser) return;
    // What else ends a connection is no gap in the network: it is told to who waits, unless something unread is lost.
    const isGap = error instanceof NetworkError;
    const untold = client.unheard.filter((hash) => isGap || client.topics.unread.has(hash));
    if (untold.length > 0) this.#noteEnd(client, untold, error);
  }

  protected override endStreaming(): void {
    super.endStreaming();
    this.#untoldEnds.clear();
    this.#failedAt.clear();
  }

  /** A call that has failed since the connection ended has heard of that: it asks what was missed only once. */
  protected override isKnownTo(name: string, values: unknown[], begunAt: number, error: unknown): boolean {
    const endedAt = this.#endedAt.get(error as object);
    // Most failures come while nothing is left untold.
    if (!(error instanceof NetworkError) || (endedAt === undefined && this.#untoldEnds.size === 0))
      return false;
    const call = callOf(name, values);
    const failedAt = this.#failedAt.get(call) ?? 0;
    // One that waited already when that one failed belongs to another loop.
    if (endedAt !== undefined && endedAt < failedAt && failedAt <= begunAt) return true;
    this.#failedAt.set(call, this.nextMoment());
    return false;
  }

  protected requireSymbols(methodName: string, symbols: Symbols): void {
    if (symbols?.length) return;
    throw new ArgumentsRequired(`${this.id} ${methodName}() requires a non-empty array of symbols`);
  }

  protected sendSubscription(client: StreamClient, subscriptions: Subscription[]): void {
    const { build } = subscriptions[0]!;
    void client.connect();
    if (!build) return;
    const id = this.streamRequestId(client.url);
    const { all } = client.topics;
    for (const subscription of subscriptions)
      Object.assign(subscription, { id: String(id), state: 'queued' });
    const buildNow = async () => {
      const message = await build(topicsOf(subscriptions), id, all);
      for (const subscription of subscriptions) subscription.state = 'sent';
      return message;
    };
    this.sendInTurn(client, buildNow).catch((error) => this.failSubscriptions(client, subscriptions, error));
  }

  /** Their waiters get the error, and the next call subscribes again. */
  protected failSubscriptions(client: StreamClient, subscriptions: Subscription[], error: unknown): void {
    // The end of a whole connection tells of its gap itself.
    const isEnding = error instanceof NetworkError && !client.hasEnded;
    for (const subscription of subscriptions) {
      if (isLeaving(subscription)) this.#finishLeaving(client, subscription);
      for (const hash of subscription.hashes) {
        const { unread, ofAccount } = client.topics;
        const isGap = isEnding && ofAccount.has(hash);
        const isUntold = (isGap || unread.has(hash)) && !client.futures[hash]?.racesFor;
        if (client.topics.detach(subscription, hash)) {
          this.discardBook(client, hash);
          if (isUntold) this.#noteEnd(client, [hash], error);
        }
        client.rejectWaiting(error, hash);
      }
    }
  }

  /** Those who wait for the hash get `RequestTimeout` unless it is settled within `timeout`. */
  protected limitWait(client: StreamClient, hash: string, what: string, onTimeout?: () => void): void {
    const future = client.futures[hash];
    if (!future) return;
    const cancel = this.runLater(this.timeout, () => {
      const text = `${this.id} ${client.address} did not answer ${what} within ${this.timeout} ms`;
      client.reject(new RequestTimeout(text), hash);
      onTimeout?.();
    });
    future.then(cancel, cancel);
  }

  /** Whether a frame's public records are of use: their market is known, and their feed has not ended. */
  protected isStreamed(client: StreamClient, stream: Stream, symbol: Str, hash: string): boolean {
    if (symbol === undefined) return false;
    if (client.topics.feeds.has(hash)) return true;
    return this.markets?.[symbol] !== undefined && !client.topics.hasEnded(hash, stream);
  }

  /** What the account's feeds have brought while nobody waited goes to the call that begins to wait. */
  #giveUnread(client: StreamClient, hash: string): void {
    const { unread, ofAccount } = client.topics;
    const feed = ofAccount.get(hash);
    if (!feed) return;
    const others = client.futures[hash]?.racesFor ?? 0;
    feed.loops = Math.min(MOST_LOOPS, Math.max(feed.loops, others + 1));
    if (!unread.has(hash)) return;
    const isFirst = feed.loops > 1 && others === 0;
    this.runLater(isFirst ? SHARING_MS : 0, () => {
      if (!unread.has(hash)) return;
      // Nobody else has come.
      if (isFirst) feed.loops = 1;
      client.resolve(unread.get(hash), hash);
    });
  }

  /** The caller has read what these feeds have brought. */
  protected noteReading(feeds: readonly Feed[], result: unknown): void {
    for (const { topics } of Object.values(this.clients)) {
      if (topics.unread.size > 0) for (const { hash } of feeds) topics.noteReading(hash, result);
    }
  }

  /** Keeps for the next call what has ended these feeds while nobody waited; of several loops, each is to hear it. */
  #noteEnd(client: StreamClient, hashes: string[], error: unknown): void {
    const text = `${this.id} ${client.address} has ended, and what it had brought was not read yet`;
    const end = error instanceof NetworkError ? error : new NetworkError(text, { cause: error });
    if (this.#untoldEnds.size === 0) this.#failedAt.clear();
    this.#endedAt.set(end, this.nextMoment());
    for (const hash of hashes) {
      const ends = this.#untoldEnds.get(hash) ?? new Map();
      const times = client.topics.ofAccount.get(hash)?.loops ?? 1;
      this.#untoldEnds.set(
        hash,
        ends.set(this.streamLineOf(client.url), { error: times > 1 ? copyOf(end) : end, times }),
      );
    }
  }

  /** What ended one of the feeds on this line, for its one listener. */
  #endOf(feeds: readonly { hash: string }[], url: string): BaseError | undefined {
    // Several topics may serve one feed.
    const hashes = new Set(feeds.map(({ hash }) => hash).filter((hash) => this.#untoldEnds.has(hash)));
    if (hashes.size === 0) return undefined;
    const line = this.streamLineOf(url);
    let told: BaseError | undefined;
    for (const hash of hashes) {
      const ends = this.#untoldEnds.get(hash)!;
      const end = ends.get(line);
      told ??= end?.error;
      if (end && --end.times === 0) ends.delete(line);
      if (ends.size === 0) this.#untoldEnds.delete(hash);
    }
    return told;
  }

  /** The address without what changes from one connection to the next: keys, signatures and times. */
  protected streamLineOf(url: string): string {
    const kept = this.keptSecrets.filter((secret) => typeof secret === 'string');
    const address = kept.reduce((rest, secret) => rest.replaceAll(secret, '***'), url);
    return readableUrl(address).replace(/\d{10,}/g, '***');
  }

  #isMissing({ topics }: StreamClient, topic: Topic): boolean {
    // Two topics would write into one book: it stays with the one that it began with.
    if (isBook(topic) && topics.feeds.has(topic.hash)) return false;
    const held = topics.byName.get(topic.name);
    this.#refuseSecond(topic, held?.topic);
    return !held?.hashes.has(topic.hash);
  }

  /** The other topic has the same name, and runs already or is asked for in the same call. */
  #refuseSecond({ name, only }: Topic, other?: Topic): void {
    if (!other || other.only === only) return;
    const text = `${name} is subscribed for ${other.only}, and cannot be for ${only} as well`;
    throw new NotSupported(`${this.id} ${text}`);
  }

  #leave(client: StreamClient, feeds: readonly Ending[], build: BuildMessage | undefined, terms: Leaving) {
    const { topics } = client;
    const asked = [...topics.feeds.values()].filter(
      (topic) => feeds.some((feed) => covers(feed, topic)) && (terms.where?.(topic) ?? true),
    );
    const hashes = new Set(asked.map(({ hash }) => hash));
    const waits: Deferred[] = [];
    const unneeded: Subscription[] = [];
    for (const subscription of topics.where((held) => [...held.hashes].some((hash) => hashes.has(hash)))) {
      const ending = [...subscription.hashes].filter((hash) => hashes.has(hash));
      if (isLeaving(subscription)) {
        subscription.leaving!.hashes.push(...ending);
        waits.push(subscription.leaving!.done);
      } else if (build && ending.length === subscription.hashes.size) {
        unneeded.push(subscription);
      } else {
        this.#endFeeds(client, subscription, ending);
      }
    }
    const groupOf = ({ topic }: Subscription) => terms.groupBy?.(topic);
    const groups = [...new Set(unneeded.map(groupOf))].map((key) =>
      unneeded.filter((held) => groupOf(held) === key),
    );
    for (const batch of groups.flatMap((group) => batchesOf(group, terms.perMessage))) {
      waits.push(...this.#sendUnsubscription(client, batch, build!, terms));
    }
    return waits;
  }

  #sendUnsubscription(client: StreamClient, batch: Subscription[], build: BuildMessage, terms: Leaving) {
    const id = this.streamRequestId(client.url);
    const waits = batch.map((subscription) => {
      const done = client.future(leavingHash(subscription));
      subscription.leaving = { id: String(id), hashes: [...subscription.hashes], done };
      return done;
    });
    const others = topicsOf(client.topics.where((subscription) => !isLeaving(subscription)));
    const awaitAnswer = (subscription: Subscription) => {
      const finish = () => this.#finishLeaving(client, subscription);
      // Without an answer nobody knows whether the stream goes on, so the next call subscribes again.
      if (terms.isConfirmed === false) finish();
      else this.limitWait(client, leavingHash(subscription), 'the unsubscription', finish);
    };
    this.sendInTurn(client, () => build(topicsOf(batch), id, others)).then(
      () => batch.filter(isLeaving).forEach(awaitAnswer),
      (error) => batch.forEach((subscription) => client.rejectWaiting(error, leavingHash(subscription))),
    );
    return waits;
  }

  #finishLeaving(client: StreamClient, subscription: Subscription): void {
    this.#endFeeds(client, subscription, subscription.leaving!.hashes);
    client.resolve(true, leavingHash(subscription));
    // Another feed has joined it meanwhile.
    if (subscription.hashes.size > 0) this.sendSubscription(client, [subscription]);
  }

  #endFeeds(client: StreamClient, subscription: Subscription, hashes: string[]): void {
    for (const hash of hashes) {
      const topic = client.topics.feeds.get(hash);
      if (!topic || !client.topics.detach(subscription, hash)) continue;
      client.topics.markEnded(hash);
      if (client.books.has(hash)) subscription.lostBooks.add(hash);
      this.discardBook(client, hash);
      client.rejectWaiting(new UnsubscribeError(`${this.id} ${hash}`), hash);
      this.#forgetStored(topic);
    }
  }

  /** What is kept for a symbol, or for all together, stays as long as another feed of its kind fills it. */
  #forgetStored({ stream, symbol, timeframe }: Ending): void {
    if (stream === undefined) return;
    const topic = kindOf(stream);
    const isOfKind = (other: Topic) => other.stream !== undefined && kindOf(other.stream) === topic;
    if (symbol !== undefined && timeframe !== undefined) {
      this.cleanCache({ topic, symbolsAndTimeframes: [[symbol, candlesKey(stream, timeframe)]] });
    } else if (symbol !== undefined && topic in storesBySymbol) {
      const isStillFed = this.#runs((other) => other.symbol === symbol && isOfKind(other));
      if (!isStillFed) this.cleanCache({ topic, symbols: [symbol] });
    } else if (!this.#runs((other) => other.stream === stream)) {
      this.forgetSnapshots((key) => key === stream);
      this.listsOfAccounts.delete(stream);
      for (const key of this.endedLists.keys()) if (key.startsWith(`${stream} `)) this.endedLists.delete(key);
      for (const { lists } of Object.values(this.clients)) lists.delete(stream);
      if (topic === 'balance') {
        const account = variantOf(stream);
        this.balance = account === undefined ? {} : this.omit(this.balance, account);
      }
      if (!this.#runs(isOfKind)) this.cleanCache({ topic });
    }
  }

  #runs(test: (topic: Topic) => boolean): boolean {
    return Object.values(this.clients).some(({ topics }) => [...topics.feeds.values()].some(test));
  }
}

export const leavingHash = ({ topic }: Subscription) => `unsubscribe:${topic.name}`;

const topicsOf = (subscriptions: Subscription[]) => subscriptions.map(({ topic }) => topic);

export const isBook = ({ stream }: Topic) => stream !== undefined && kindOf(stream) === 'orderbook';

/** Whether a book of this topic gets its snapshot only as the answer to a subscription. */
export const awaitsPushedSnapshot = ({ snapshot = 'pushed' }: Topic) => snapshot === 'pushed';

/** Enters the topic, and gives its subscription if a message has to go out for it. */
function join({ topics, books }: StreamClient, topic: Topic, build: Subscription['build']): Subscription[] {
  const held = topics.byName.get(topic.name);
  // A book that joins a running channel has missed the snapshot, unless it was kept all along.
  const hasMissedSnapshot = held && isBook(topic) && !books.has(topic.hash) && topics.hasResults(held);
  const needsSnapshot =
    (held?.lostBooks.delete(topic.hash) || hasMissedSnapshot) && awaitsPushedSnapshot(topic);
  const subscription = topics.add(topic, build);
  return !held || (needsSnapshot && !isLeaving(held)) ? [subscription] : [];
}

/** By its name, symbols and parameters: the same call may ask for other times and numbers of records. */
function callOf(name: string, values: unknown[]): string {
  const terms = values.filter((value) => typeof value !== 'number' && !isEmpty(value));
  return JSON.stringify([name, ...terms], (_key, value) => (typeof value === 'bigint' ? `${value}` : value));
}

/** Nobody has heard of this one yet. */
const copyOf = (error: BaseError): BaseError =>
  new (error.constructor as ErrorClass)(error.message, { cause: error });

function batchesOf<Item>(items: Item[], size = items.length): Item[][] {
  const batches = [];
  for (let start = 0; start < items.length; start += size) batches.push(items.slice(start, start + size));
  return batches;
}
