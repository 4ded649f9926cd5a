const ignore = () => {};
const nobody: readonly Deferred[] = [];

/** A result that others settle; one that nobody awaits never ends the process when it is rejected. */
export class Deferred<T = any> implements Promise<T> {
  /** How many have been settled in all. */
  static settledSoFar = 0;

  /** Whether it has its result, or follows another promise for it. */
  isSettled = false;
  readonly promise: Promise<T>;
  private fulfil!: (value: T | PromiseLike<T>) => void;
  private refuse!: (reason: unknown) => void;
  private races: Set<Deferred> | undefined;
  private entrants = nobody;

  constructor() {
    this.promise = new Promise<T>((resolve, reject) => {
      this.fulfil = resolve;
      this.refuse = reject;
    });
  }

  /** Settles as the first of the given results does, and leaves nothing behind at the others. */
  static race<T>(entrants: readonly Deferred<T>[]): Deferred<T> {
    const race = new Deferred<T>();
    const settled = entrants.find(({ isSettled }) => isSettled);
    if (settled) race.resolve(settled);
    else for (const entrant of entrants) (entrant.races ??= new Set()).add(race);
    race.entrants = settled ? nobody : entrants;
    return race;
  }

  /** Both can be handed on alone, as the functions of a promise can. */
  get resolve(): (value: T | PromiseLike<T>) => void {
    return (value) => this.succeed(value);
  }

  get reject(): (reason: unknown) => void {
    return (reason) => this.fail(reason);
  }

  /** How many races wait for it; who awaits it alone leaves no trace. */
  get racesFor(): number {
    return this.races?.size ?? 0;
  }

  get [Symbol.toStringTag]() {
    return 'Deferred';
  }

  // oxlint-disable-next-line unicorn/no-thenable -- it is a promise
  then<Result = T, Failure = never>(
    onResolved?: ((value: T) => Result | PromiseLike<Result>) | null,
    onRejected?: ((reason: any) => Failure | PromiseLike<Failure>) | null,
  ): Promise<Result | Failure> {
    return this.promise.then(onResolved, onRejected);
  }

  catch<Failure = never>(onRejected?: ((reason: any) => Failure | PromiseLike<Failure>) | null) {
    return this.promise.catch(onRejected);
  }

  finally(onSettled?: (() => void) | null) {
    return this.promise.finally(onSettled);
  }

  private succeed(value: T | PromiseLike<T>): void {
    if (this.isSettled) return;
    if (value instanceof Deferred || value instanceof Promise) this.promise.catch(ignore);
    this.fulfil(value);
    this.finish();
    this.races?.forEach((race) => race.resolve(value));
  }

  private fail(reason: unknown): void {
    if (this.isSettled) return;
    this.promise.catch(ignore);
    this.refuse(reason);
    this.finish();
    this.races?.forEach((race) => race.reject(reason));
  }

  private finish(): void {
    this.isSettled = true;
    Deferred.settledSoFar++;
    for (const entrant of this.entrants) entrant.races?.delete(this);
  }
}

/** Awaiting a promise of the platform saves two turns, which count where it happens for every frame. */
export const promiseOf = <T>(result: PromiseLike<T>): PromiseLike<T> =>
  result instanceof Deferred ? result.promise : result;
