const ignore = () => {};

/** A result that others settle; one that nobody awaits never ends the process when it is rejected. */
export class Deferred<T = any> implements Promise<T> {
  readonly resolve: (value: T | PromiseLike<T>) => void;
  readonly reject: (reason: unknown) => void;
  private readonly promise: Promise<T>;

  constructor() {
    let settle: Pick<Deferred<T>, 'resolve' | 'reject'> | undefined;
    this.promise = new Promise<T>((resolve, reject) => {
      settle = { resolve, reject };
    });
    this.resolve = settle!.resolve;
    this.reject = settle!.reject;
    this.promise.catch(ignore);
  }

  get [Symbol.toStringTag]() {
    return 'Deferred';
  }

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

  /** Settles as the first of the given results does. */
  static race<T>(pending: Iterable<T | PromiseLike<T>>): Deferred<Awaited<T>> {
    const first = new Deferred<Awaited<T>>();
    Promise.race(pending).then(first.resolve, first.reject);
    return first;
  }
}
