import { UnsubscribeError } from '../../errors.ts';
import type { PacedRequest } from '../../rateLimits.ts';
import type { Dict } from '../../records.ts';
import type { Params } from '../setup/settings.ts';
import { RetriesLink } from './retries.ts';

/** The entry of `params` that tells whether the answer is still wanted. Being a symbol, it is never sent. */
const wantedMark = Symbol('wanted');

/** For a request that lets others go first, and that is not sent once nobody wants its answer. */
export const patientParams = (isWanted: () => boolean): Dict => ({ [wantedMark]: isWanted });

export const isPatient = (params: Params): boolean => wantedIn(params) !== undefined;

/** When a request may go. */
export class TurnsLink extends RetriesLink {
  /** By the limits that hold them: when the last of the patient requests has had its turn. */
  readonly #patientLines = new Map<string, Promise<void>>();

  /** Patient requests come to the rate limits one by one, so that any other waits for one of them at most. */
  protected awaitTurn(request: PacedRequest): Promise<void> {
    const { cost, path, params } = request;
    const isWanted = wantedIn(params);
    if (!isWanted) return this.throttle(cost, path, request);
    const line = this.rateLimitLines.nameOf(request);
    const turn = (this.#patientLines.get(line) ?? Promise.resolve()).then(async () => {
      // While the last request is being paid off, one that comes later can still go first.
      if (isWanted()) await this.throttle(0, path, { ...request, looks: true });
      if (isWanted()) await this.throttle(cost, path, request);
    });
    this.#patientLines.set(
      line,
      turn.catch(() => {}),
    );
    return turn;
  }

  protected refuseUnwanted(params: Params): void {
    if (wantedIn(params)?.() === false)
      throw new UnsubscribeError(`${this.id} the answer is no longer wanted`);
  }
}

const wantedIn = (params: Params): (() => boolean) | undefined => (params as any)?.[wantedMark];
