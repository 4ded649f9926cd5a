import { AuthenticationError, BaseError, ExchangeError, PermissionDenied } from '../../errors.ts';
import { asPassing, rereadRefusal, textsIn } from '../../refusals.ts';
import type { Deferred } from '../../ws/deferred.ts';
import { secretsIn } from '../../ws/readableUrl.ts';
import type { StreamClient } from '../../ws/streamClient.ts';
import type { RequestId, Subject, Subscription } from '../../ws/topicTable.ts';
import { leavingHash, SubscriptionsLink } from './subscriptions.ts';

/** Requests and logins, and how the exchange's answers and refusals find those whom they concern. */
export class AnswersLink extends SubscriptionsLink {
  /**
   * Sends one request and gives its one answer, which the handler passes to `answerRequest` or `failRequest`; after
   * `timeout` it raises `RequestTimeout`. Where answers carry no counted id, `id` is what they are known by.
   */
  ask<Answer = any>(
    url: string,
    build: (id: RequestId) => unknown,
    id: RequestId = this.streamRequestId(url),
  ): Deferred<Answer> {
    const client = this.client(url);
    const hash = REQUEST + id;
    const answer = this.#expectAnswer(client, hash, [id], `request ${id}`);
    // An order whose caller has been told of a failure must not go out after all.
    const buildIfWanted = async () => {
      const isWanted = () => client.takesRequests && !answer.isSettled;
      const message = isWanted() ? await build(id) : undefined;
      if (!isWanted()) return undefined;
      client.sentRequests.set(hash, message);
      return message;
    };
    this.sendWhenConnected(client, buildIfWanted, client.requestThrottler).catch((error) =>
      failIfWaiting(client, hash, answer, error),
    );
    return answer;
  }

  /**
   * Logs in once per connection: all callers share the outcome, and a failure is forgotten. Its answer is known by the
   * id, or by the hash. The message is built before connecting, and may be built asynchronously.
   */
  loginOnce(url: string, build: (id: RequestId) => unknown, hash = 'authenticated'): Deferred {
    const client = this.client(url);
    const known = client.logins.get(hash);
    if (known) return known;
    const id = this.streamRequestId(url);
    const login = this.#expectAnswer(client, hash, [id, hash], 'the login');
    client.logins.set(hash, login);
    login.catch(() => client.logins.delete(hash));
    const send = async () => {
      const message = await build(id);
      client.secrets.push(...secretsIn(JSON.stringify(message ?? '')));
      await this.sendWhenConnected(client, () => (login.isSettled ? undefined : message));
    };
    send().catch((error) => failIfWaiting(client, hash, login, error));
    return login;
  }

  /**
   * The exchange has said yes: to a request, which gets the answer, to a login, a subscription or, by its id, an
   * unsubscription. Tells whether it concerned anybody.
   */
  answerRequest(client: StreamClient, subject: Subject | undefined, answer: unknown = true): boolean {
    if (subject === undefined || subject === null) return false;
    const hash = hashOfRequest(client, subject);
    if (hash !== undefined) {
      client.resolve(answer, hash);
      return true;
    }
    if (client.topics.leavingAs(subject).some(({ leaving }) => leaving!.id === String(subject))) {
      this.confirmUnsubscription(client, subject);
      return true;
    }
    const subscriptions = client.topics.subscribedAs(subject);
    for (const subscription of subscriptions) {
      subscription.state = 'confirmed';
      this.afterConfirmation(client, subscription);
    }
    return subscriptions.length > 0;
  }

  /**
   * The exchange has said no. Only those whom the subject concerns get the error, and the next call tries again; an
   * unknown subject concerns nobody, a missing one everybody. Tells whether it concerned anybody.
   */
  failRequest(client: StreamClient, subject: Subject | undefined, refusal: unknown): boolean {
    const hash = subject === undefined || subject === null ? undefined : hashOfRequest(client, subject);
    const error = rereadRefusal(
      refusal instanceof BaseError ? refusal : new ExchangeError(`${this.id} ${this.json(refusal)}`),
      { sent: () => textsIn(hash && client.sentRequests.get(hash)) },
    );
    if (subject === undefined || subject === null) {
      this.afterRefusal(client, error);
      return true;
    }
    // What answers an order or a cancel keeps its class: a refused order must not read as one that may stand.
    if (hash?.startsWith(REQUEST)) {
      client.rejectWaiting(error, hash);
      return true;
    }
    const passing = asPassing(error);
    const leaving = client.topics.leavingAs(subject);
    if (hash !== undefined || leaving.length > 0) {
      for (const waiting of hash === undefined ? leaving.map(leavingHash) : [hash]) {
        client.rejectWaiting(passing, waiting);
      }
      return true;
    }
    // The end of a login that had succeeded: what was subscribed under it is dead too.
    if (typeof subject === 'string' && client.logins.has(subject)) {
      client.onError(passing);
      return true;
    }
    const subscriptions = client.topics.subscribedAs(subject);
    this.failSubscriptions(client, subscriptions, passing);
    if (subscriptions.length > 0 && endsLogin(error)) this.forgetLogins(client);
    return subscriptions.length > 0;
  }

  /** The next private call logs in again, on the same connection. A login that is under way goes on. */
  forgetLogins(client: StreamClient): void {
    for (const [name, login] of client.logins) if (login.isSettled) client.logins.delete(name);
  }

  /** The error that `throwMatchedException` would raise, for a refusal that does not concern everybody. */
  matchedError(...terms: Parameters<AnswersLink['throwMatchedException']>): BaseError {
    try {
      this.throwMatchedException(...terms);
    } catch (error) {
      return error as BaseError;
    }
    return new ExchangeError(terms[0]);
  }

  protected afterConfirmation(client: StreamClient, subscription: Subscription): void {}

  /** An error that does not tell what it answers. It may be about any subscription of which nothing was heard yet. */
  protected override afterRefusal(client: StreamClient, refusal: BaseError): void {
    // Its words go into further errors.
    client.mask(refusal);
    const error = asPassing(refusal);
    const underWay = [...client.logins].filter(([, login]) => !login.isSettled);
    if (underWay.length > 0 && refusal instanceof AuthenticationError) {
      for (const [hash] of underWay) client.rejectWaiting(error, hash);
    } else if (client.logins.size > 0 && endsLogin(refusal)) {
      client.onError(error);
    } else {
      client.failSentRequests(refusal);
      client.reject(error);
      // A channel that has filled a book is running, though it may not have woken anybody yet.
      const hasBook = ({ hashes }: Subscription) =>
        [...hashes].some((hash) => client.books.get(hash)?.isWhole);
      const unanswered = client.topics.unanswered().filter((subscription) => !hasBook(subscription));
      this.failSubscriptions(client, unanswered, error);
    }
  }

  #expectAnswer(client: StreamClient, hash: string, ids: RequestId[], what: string): Deferred {
    const answer = client.future(hash);
    for (const id of ids) client.requests.set(String(id), hash);
    const forget = () => {
      // By now the next one may be under way.
      if (hash in client.futures) return;
      client.sentRequests.delete(hash);
      for (const id of ids) client.requests.delete(String(id));
    };
    answer.then(forget, forget);
    this.limitWait(client, hash, what);
    return answer;
  }
}

/** So begin the hashes of requests. */
const REQUEST = 'request:';

const endsLogin = (error: unknown) =>
  error instanceof AuthenticationError && !(error instanceof PermissionDenied);

const hashOfRequest = (client: StreamClient, subject: Subject) =>
  typeof subject === 'function' ? undefined : client.requests.get(String(subject));

function failIfWaiting(client: StreamClient, hash: string, waiting: Deferred, error: unknown): void {
  if (!waiting.isSettled) client.reject(error, hash);
}
