import { ExchangeClosedByUser } from '../../errors.ts';
import type { Dict } from '../../records.ts';
import { asOutage } from '../../refusals.ts';
import { wrapOperation } from '../../wrapping.ts';
import { Deferred } from '../../ws/deferred.ts';
import { OrderWrappersLink } from '../calls/orderWrappers.ts';

const streamed = /^(watch|unWatch)|Ws$/;

interface OpenCall {
  /** Its index in the list of all. */
  place: number;
  outcome: PromiseLike<any>;
  end: (error: unknown) => void;
}

/**
 * The calls of streamed operations, from their start. Before a call has a connection, it may wait for markets, a key or
 * an account, for which REST calls wait too. So `close` ends the call, but not its loading: what goes on of it gets no
 * connection, and the next call begins when that is over.
 */
export class OpenCallsLink extends OrderWrappersLink {
  // A `Set` would cost each frame more than all the rest here.
  #calls: OpenCall[] = [];
  /** Only while something goes on of the calls that `close` has ended; settles when that is over. */
  #comingToRest: Promise<void> | undefined;
  #moment = 0;

  /**
   * Wraps the streamed operations that a class brings itself; those of the base call them. One that calls another must
   * do so before it waits for anything but a connection: the other would be taken for a new call.
   */
  protected watchStreamedOperations(prototype: Dict, base: Dict): void {
    for (const name of Object.keys(this.has).filter((operation) => streamed.test(operation))) {
      if (prototype[name] === base[name]) continue;
      wrapOperation(prototype, name, streamed, function (this: OpenCallsLink, operation, values) {
        return this.#run(name, operation, values);
      });
    }
  }

  /** Whoever asks for a connection now belongs to a call that has ended. */
  protected get isComingToRest(): boolean {
    return this.#comingToRest !== undefined;
  }

  protected endCalls(): void {
    const calls = this.#calls;
    if (calls.length === 0) return;
    this.#calls = [];
    const outcomes = calls.map(({ outcome }) => outcome);
    const atRest = Promise.allSettled([this.#comingToRest, ...outcomes]).then(() => {
      if (this.#comingToRest === atRest) this.#comingToRest = undefined;
    });
    this.#comingToRest = atRest;
    for (const { end } of calls) end(this.closedByUser());
  }

  /** Puts ends of connections and failures in their order, and calls between them. */
  protected nextMoment(): number {
    return ++this.#moment;
  }

  /** Whether this failure tells the caller of a watch operation nothing new: it then begins anew at once. */
  protected isKnownTo(name: string, values: unknown[], begunAt: number, error: unknown): boolean {
    return false;
  }

  #run(name: string, operation: Function, values: unknown[]): Promise<unknown> {
    const begunAt = this.#moment;
    const outcome: PromiseLike<unknown> = this.#comingToRest
      ? this.#comingToRest.then(() => this.#runUnlessClosed(operation, values))
      : operation.apply(this, values);
    // It ends with its connection.
    if (outcome instanceof Deferred) return outcome.promise;
    return new Promise((resolve, reject) => {
      const call = { place: this.#calls.length, outcome, end: reject };
      this.#calls.push(call);
      outcome.then(
        (result) => {
          this.#forget(call);
          resolve(result);
        },
        (error) => {
          this.#forget(call);
          const onlyWatches = name.startsWith('watch');
          const failure = onlyWatches ? asOutage(error) : error;
          if (onlyWatches && this.isKnownTo(name, values, begunAt, failure)) {
            resolve(this.#run(name, operation, values));
            return;
          }
          // Who changes nothing has nothing to look after.
          const onlyAsks = onlyWatches || name.startsWith('fetch');
          reject(onlyAsks && error?.cause instanceof ExchangeClosedByUser ? error.cause : failure);
        },
      );
    });
  }

  #runUnlessClosed(operation: Function, values: unknown[]): unknown {
    if (this.#comingToRest) throw this.closedByUser();
    return operation.apply(this, values);
  }

  #forget(call: OpenCall): void {
    if (this.#calls[call.place] !== call) return;
    const last = this.#calls.pop()!;
    if (last === call) return;
    this.#calls[call.place] = last;
    last.place = call.place;
  }
}
