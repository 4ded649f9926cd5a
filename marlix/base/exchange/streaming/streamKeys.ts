import { AuthenticationError, NetworkError } from '../../errors.ts';
import type { Int, Str } from '../../records.ts';
import type { StreamClient } from '../../ws/streamClient.ts';
import { AnswersLink } from './answers.ts';

type Obtained = Str | { key: Str; validForMs: Int };

export interface KeyTerms {
  /** Gets the key, with its lifetime if a later call is to get a new one. It sees the one that has run out. */
  obtain: (expired: Str) => Promise<Obtained>;
  /** Keeps the key alive, every `renewEveryMs` while a connection uses it. */
  renew?: (key: string) => Promise<unknown>;
  renewEveryMs?: Int;
  /** The connection that uses it, where the key is not part of the address. */
  url?: string;
  /** Each connection needs a new one. */
  endsWithConnection?: boolean;
  /** It logs nobody in. */
  isPublic?: boolean;
  /** Ends what a failed renewal leaves without a key, where that is not the whole connection. */
  whenLost?: (error: NetworkError) => void;
}

interface HeldKey extends KeyTerms {
  name: string;
  /** Missing while it is obtained. */
  key?: string;
  expires: number;
  /** When its next renewal is due. */
  renewsAt?: number;
  stopRenewing?: () => void;
}

/** Timers may run late by so much. */
const LATEST_RENEWAL_MS = 60_000;

/** Listen keys and tokens: what a private stream needs from the REST interface before it connects. */
export class StreamKeysLink extends AnswersLink {
  readonly #keys = new Map<string, HeldKey>();

  /**
   * The key of that name, obtained once for all callers and masked in errors and logs. It is forgotten on `close` and
   * when a renewal fails, which also ends its connection. One that was not renewed in time, because the
   * computer slept, is replaced before another connection opens with it.
   */
  async streamKey(name: string, terms: KeyTerms): Promise<string> {
    if (this.isComingToRest) throw this.closedByUser();
    const isValid = (held: HeldKey) => {
      const now = this.milliseconds();
      const isOverdue = now > (held.renewsAt ?? Infinity) + LATEST_RENEWAL_MS;
      return now < held.expires && (!isOverdue || this.#usersOf(held).length > 0);
    };
    return (await this.setUpOnce(setUpOf(name), () => this.#obtain(name, terms), isValid)).key!;
  }

  /** Forgets the key of that name, or those that the connection uses; with an error, their connections end with it. */
  dropStreamKey(nameOrClient: string | StreamClient, error?: unknown): void {
    for (const held of this.#keys.values()) {
      const isMeant =
        typeof nameOrClient === 'string' ? held.name === nameOrClient : uses(nameOrClient, held);
      if (!isMeant || held.key === undefined) continue;
      this.#forget(held);
      for (const client of error === undefined ? [] : this.#usersOf(held)) client.onError(error);
    }
  }

  protected override afterClientEnd(client: StreamClient, error: unknown): void {
    super.afterClientEnd(client, error);
    for (const held of this.#keys.values()) {
      const isSpent = held.endsWithConnection || error instanceof AuthenticationError;
      if (isSpent && uses(client, held)) this.#forget(held);
    }
  }

  protected override endStreaming(): void {
    super.endStreaming();
    for (const held of this.#keys.values()) this.#forget(held);
  }

  async #obtain(name: string, terms: KeyTerms): Promise<HeldKey> {
    const expired = this.#keys.get(name);
    expired?.stopRenewing?.();
    const held: HeldKey = { ...terms, name, expires: Infinity };
    this.#keys.set(name, held);
    const askedAt = this.milliseconds();
    const obtained = await terms.obtain(expired?.key);
    if (this.#keys.get(name) !== held) throw this.closedByUser();
    const { key, validForMs } = typeof obtained === 'object' && obtained ? obtained : { key: obtained };
    if (!key) throw new AuthenticationError(`${this.id} got no key for its private stream`);
    held.key = terms.isPublic ? key : this.keepSecret(key);
    held.expires = askedAt + (validForMs ?? Infinity);
    this.#renewLater(held);
    return held;
  }

  #renewLater(held: HeldKey): void {
    const { name, key, renew, renewEveryMs } = held;
    if (!renew || !renewEveryMs) return;
    const isCurrent = () => this.#keys.get(name) === held;
    const renewNow = async () => {
      if (this.#usersOf(held).length === 0) return this.#forget(held);
      try {
        await renew(key!);
        if (!isCurrent()) return;
        held.expires += renewEveryMs;
        this.#renewLater(held);
      } catch (error) {
        if (isCurrent()) this.#lose(held, error);
      }
    };
    held.renewsAt = this.milliseconds() + renewEveryMs;
    held.stopRenewing = this.runLater(renewEveryMs, () => void renewNow());
  }

  /** The next call asks for a new key, and hears then if the user may have none. */
  #lose(held: HeldKey, cause: unknown): void {
    const message = cause instanceof Error ? cause.message : String(cause);
    const error = cause instanceof NetworkError ? cause : new NetworkError(message, { cause });
    this.dropStreamKey(held.name, held.whenLost ? undefined : error);
    held.whenLost?.(error);
  }

  #forget(held: HeldKey): void {
    held.stopRenewing?.();
    this.#keys.delete(held.name);
    this.forgetSetUp(setUpOf(held.name));
  }

  #usersOf(held: HeldKey): StreamClient[] {
    return Object.values(this.clients).filter((client) => uses(client, held));
  }
}

const setUpOf = (name: string) => `streamKey:${name}`;

function uses(client: StreamClient, { key, url }: HeldKey): boolean {
  if (key === undefined) return false;
  return client.url === url || client.url.includes(key) || client.url.includes(encodeURIComponent(key));
}
