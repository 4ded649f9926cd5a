import type { Dict } from '../../marlix/base/records.ts';
import type { Account, Credentials, WorldState } from './state.ts';

export interface ServiceRequest {
  method: string;
  /** As it was sent to the service, still percent-encoded; the query stands apart, without its "?". */
  path: string;
  query: string;
  /** By lower-case name. */
  headers: { [name: string]: string | undefined };
  body: string;
  /** The decoded fields of the query, and those of a JSON or form body. */
  params: Dict;
  fields: Dict;
}

/** An answer other than 200; `throw` it. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    readonly answer: unknown,
  ) {
    super(`HTTP ${status}`);
  }
}

/** "METHOD /path" to what is answered as JSON; a "*" stands for one segment. */
export interface Routes<Call> {
  [route: string]: (call: Call) => unknown;
}
export interface PublicCall {
  state: WorldState;
  request: ServiceRequest;
}
export interface PrivateCall extends PublicCall {
  account: Account;
}

export interface Service {
  public: Routes<PublicCall>;
}

/**
 * An exchange. To add one:
 * 1. Write `services/<id>.ts` after the model of onetrading.ts, with the requests behind `fetchBalance`, `loadMarkets`
 *    and `fetchTickers`. Answer them from the shared state: `balancesOf`, `pairsOf` and `withdraw` of state.ts.
 * 2. Enter it in `services/index.ts` under the app's exchange id. That gives it an account and makes world.test.ts
 *    connect, refuse and price it through the whole app.
 * Compute signatures with node:crypto, never with the library, which they are to prove.
 */
export interface ExchangeService extends Service {
  /** The login of the first account. Any text that has the form of the real ones. */
  credentials: Credentials;
  /**
   * Whether the request names this key and carries everything that only its owner can make. An exchange that answers
   * a known key with a wrong signature in its own way throws that refusal.
   */
  isSignedBy(credentials: Credentials, request: ServiceRequest): boolean;
  /** The answer to a request that no account has signed. */
  refusal: Refusal;
  private: Routes<PrivateCall>;
}
