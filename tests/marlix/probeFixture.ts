import { existsSync } from 'node:fs';
import type { Currency, Dict, Market } from '../../marlix/base/records.ts';

export interface ProbeRequest {
  /** Method and path as the endpoint table has them: "DELETE orders/{id}"; on a socket "a frame" or "a connection". */
  endpoint: string;
  /** What the operation handed to `sign`. */
  params: unknown;
  method: string;
  url: string;
  headers: Dict;
  body: string | Uint8Array | undefined;
  /** The fixture has answered it. */
  isPreparatory: boolean;
}

/**
 * What an exchange needs in order to take part in the tests over the registries. It is the export `probeFixture` of
 * `exchanges/<id>.probe.ts` or `exchanges/<id>/probe.ts`, beside the exchange's own tests; most need none.
 */
export interface ProbeFixture {
  /** Laid over the stand-in credentials. */
  settings?: Dict;
  /** The header in which the exchange wants the secret itself; anywhere else it is still a leak. */
  secretHeader?: string;
  /** In place of BTC/USDT and BTC/USDT:USDT. A symbol is enough; add the `id`, `info` or `precision` that is read. */
  markets?: Partial<Market>[];
  /** By code; laid over the currencies that the markets name. */
  currencies?: { [code: string]: Partial<Currency> };
  /**
   * Answers to what is asked before the real request: a login, the accounts, a price. The key is the method and the
   * path as the endpoint table has them ("POST auth/{id}"); a function gets the request, and returns nothing for one that
   * is not preparatory.
   */
  answers?: { [endpoint: string]: unknown };
  /** Where `cancelAllOrders` first asks for them: more `answers`, for that probe alone, with an order in each market. */
  openOrders?: { [endpoint: string]: unknown };
  /** The kinds of market ("swap") on which `cancelOrder` names the order by `clientOrderId` alone. */
  cancelsByClientId?: string[];
  /** By operation: the `params` without which it refuses to work. */
  params?: { [operation: string]: Dict };
  /** In place of the first market's quote currency and the stand-in wallet; the address "" where money goes to none. */
  withdrawal?: { code?: string; address?: string };
  /** By operation: arguments in place of the usual ones, under their names in `conformance/operationCalls.ts`. */
  arguments?: { [operation: string]: Dict };
  /** The exchange has limit orders only. Market orders must then be refused. */
  hasNoMarketOrders?: boolean;
  /** The `amount` of a market buy is the sum to spend, whatever price is given. */
  marketBuySpendsAmount?: boolean;
  /** Unified order parameters that the exchange knows by that very name, so that they may travel unchanged. */
  ownNames?: string[];
  /** Terms that such an order has anyway, as the failing test names them: "swap: reduceOnly beside stopLossPrice". */
  impliedTerms?: string[];
  /** Where the exchange gives no order id by design: the answer with its word of success. */
  orderPlacedAnswer?: unknown;
  /** Kinds of account whose orders take other roads, by name: each is laid over this fixture and probed too. */
  variants?: { [name: string]: ProbeFixture };
  /** Laid over this fixture for the streaming class: answers that bring a listen key, for instance. */
  streaming?: ProbeFixture;
  /**
   * The answer to a frame that only prepares the call, such as a challenge; nothing for any other. A plain login needs
   * none: the probe confirms it.
   */
  frames?: (frame: any) => unknown;
  /** The exchange wants the secret itself in the login of a stream. */
  loginCarriesSecret?: boolean;
}

/** The fixture of the class, else that of the nearest exchange that it extends. */
export async function probeFixtureOf(ExchangeClass: Function): Promise<ProbeFixture> {
  for (let current = ExchangeClass; current.name; current = Object.getPrototypeOf(current)) {
    const file = [`${current.name}.probe.ts`, `${current.name}/probe.ts`]
      .map((name) => new URL(`exchanges/${name}`, import.meta.url))
      .find((url) => existsSync(url));
    if (file) return (await import(file.href)).probeFixture;
  }
  return {};
}
