import type { Dict, Str } from '../records.ts';
import type { Deferred } from './deferred.ts';
import { isOfAccount, type Topic } from './feeds.ts';

export type RequestId = string | number;

/** A topic as it comes back to its adapter, with the members that it was given. */
export type HeldTopic = Topic & Dict;

/**
 * Builds the message for these topics when its turn has come; `all` is what the connection has with it, for exchanges
 * that want the whole set each time. It may be asynchronous.
 */
export type BuildMessage<Own = HeldTopic> = (topics: Own[], id: RequestId, all: HeldTopic[]) => unknown;

/** What an answer is about: the id of a request, the name of a topic, or the topics that pass a test. */
export type Subject = RequestId | ((topic: HeldTopic) => boolean);

export interface Subscription {
  topic: Topic;
  /** Of the feeds that it serves. */
  hashes: Set<string>;
  /** Of the feeds whose book was given up while it ran on: only sending it again brings them a snapshot. */
  lostBooks: Set<string>;
  /** Missing where opening the connection is the subscription. */
  build: BuildMessage<any> | undefined;
  id?: string;
  state: 'queued' | 'sent' | 'confirmed';
  /** The last unsubscription; it is under way until `done` has settled. */
  leaving?: { id: string; hashes: string[]; done: Deferred };
}

/** What is subscribed on one connection, and for whom. */
export class TopicTable {
  readonly byName = new Map<string, Subscription>();
  /** By hash, the topic with which each feed began. */
  readonly feeds = new Map<string, Topic>();
  /** By hash, of the feeds of the account the last result, until a caller has read it. */
  readonly unread = new Map<string, unknown>();
  /** The hashes of the account's feeds; how many calls have waited for one at once, so many loops read it. */
  readonly ofAccount = new Map<string, { loops: number }>();
  /** The hashes of feeds that began with a whole list which holds nothing for them, until it does. */
  readonly empty = new Set<string>();
  private readonly withoutResult = new Set<string>();
  private readonly ended = new Set<string>();

  /** `shown` is where adapters look a topic up by its name. */
  constructor(private readonly shown: Dict) {}

  get all(): Topic[] {
    return Array.from(this.byName.values(), ({ topic }) => topic);
  }

  add(topic: Topic, build: Subscription['build']): Subscription {
    let subscription = this.byName.get(topic.name);
    if (!subscription) {
      subscription = { topic, hashes: new Set(), lostBooks: new Set(), build, state: 'queued' };
      this.byName.set(topic.name, subscription);
      this.shown[topic.name] = topic;
    }
    subscription.hashes.add(topic.hash);
    if (!this.feeds.has(topic.hash)) {
      this.feeds.set(topic.hash, topic);
      this.withoutResult.add(topic.hash);
      if (isOfAccount(topic.stream)) this.ofAccount.set(topic.hash, { loops: 1 });
    }
    return subscription;
  }

  /** The subscription no longer serves the hash, and goes with its last one. Tells whether the feed is gone too. */
  detach(subscription: Subscription, hash: string): boolean {
    subscription.hashes.delete(hash);
    const { name } = subscription.topic;
    if (subscription.hashes.size === 0 && this.byName.get(name) === subscription) {
      this.byName.delete(name);
      delete this.shown[name];
    }
    if (this.serving(hash).length > 0) return false;
    this.withoutResult.delete(hash);
    this.empty.delete(hash);
    this.unread.delete(hash);
    this.ofAccount.delete(hash);
    return this.feeds.delete(hash);
  }

  /** Frames that are still on their way for the hash are of no use any more. */
  markEnded(hash: string): void {
    this.ended.add(hash);
  }

  /** Whether the feed, or that of all symbols, was ended, and neither is subscribed again. */
  hasEnded(hash: string, hashOfAll: string): boolean {
    const { ended, feeds } = this;
    if (ended.size === 0 || feeds.has(hash) || feeds.has(hashOfAll)) return false;
    return ended.has(hash) || ended.has(hashOfAll);
  }

  noteResult(hash: string, result: unknown): void {
    if (this.withoutResult.size > 0) this.withoutResult.delete(hash);
    if (this.ofAccount.size > 0 && this.ofAccount.has(hash)) this.unread.set(hash, result);
  }

  /** The caller has this very result; one that is newer stays unread. */
  noteReading(hash: string, result: unknown): void {
    if (this.unread.get(hash) === result) this.unread.delete(hash);
  }

  /** The hashes of the feeds that pass the test and have had no result yet. */
  waitingFeeds(test: (topic: Topic) => boolean): string[] {
    return [...this.withoutResult].filter((hash) => test(this.feeds.get(hash)!));
  }

  hasResults({ hashes }: Subscription): boolean {
    return [...hashes].some((hash) => !this.withoutResult.has(hash));
  }

  serving(hash: string): Subscription[] {
    return this.where(({ hashes }) => hashes.has(hash));
  }

  /** Those that were sent, and of which nothing has been heard since. */
  unanswered(): Subscription[] {
    return this.where((subscription) => subscription.state === 'sent' && !this.hasResults(subscription));
  }

  subscribedAs(subject: Subject): Subscription[] {
    return this.where(({ topic, id }) => isAbout(subject, topic, id));
  }

  /** Those whose unsubscription is under way, the oldest first; without a subject all of them. */
  leavingAs(subject: Subject = () => true): Subscription[] {
    return this.where(
      (subscription) =>
        isLeaving(subscription) && isAbout(subject, subscription.topic, subscription.leaving!.id),
    ).toSorted((a, b) => a.leaving!.id.localeCompare(b.leaving!.id, 'en', { numeric: true }));
  }

  where(test: (subscription: Subscription) => boolean): Subscription[] {
    return [...this.byName.values()].filter(test);
  }
}

export const isLeaving = ({ leaving }: Subscription): boolean => leaving?.done.isSettled === false;

function isAbout(subject: Subject, topic: Topic, id: Str): boolean {
  return typeof subject === 'function' ? subject(topic) : [id, topic.name].includes(String(subject));
}
