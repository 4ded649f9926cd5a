import { ProxiesLink } from './proxies.ts';

interface SetUp {
  outcome: Promise<any>;
  /** Absent while the set-up is under way. */
  done?: { value: any };
}

/** What has to happen once before other calls can go: a login, a listen key, an approval. */
export class SetUpsLink extends ProxiesLink {
  // Hidden from consoles: the results are often tokens.
  readonly #setUps = new Map<string, SetUp>();

  /**
   * Runs the set-up of this key once: concurrent and later callers get the same result. It runs again after it has
   * failed or was forgotten, and when `isValid` says that its result has expired.
   */
  setUpOnce<Value>(
    key: string,
    run: () => Promise<Value>,
    isValid: (value: Value) => boolean = () => true,
  ): Promise<Value> {
    const known = this.#setUps.get(key);
    if (known && (known.done === undefined || isValid(known.done.value))) return known.outcome;
    const setUp: SetUp = {
      outcome: (async () => run())().then(
        (value) => {
          setUp.done = { value };
          return value;
        },
        (error) => {
          if (this.#setUps.get(key) === setUp) this.#setUps.delete(key);
          throw error;
        },
      ),
    };
    this.#setUps.set(key, setUp);
    return setUp.outcome;
  }

  /** The next caller starts the set-up anew; those who already wait still get their result. */
  forgetSetUp(key: string): void {
    this.#setUps.delete(key);
  }
}
