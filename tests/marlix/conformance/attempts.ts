import { isDeepStrictEqual } from 'node:util';
import { BadRequest, NotSupported } from '../../../marlix/base/errors.ts';
import type { Exchange } from '../../../marlix/base/exchange.ts';
import type { Dict } from '../../../marlix/base/records.ts';
import type { Probe } from '../probe.ts';

/** How far a call got, on whatever road it takes. */
export interface Attempt {
  /** The names of the requests or frames that are more than preparation; none if the call was refused. */
  sent: string[];
  /** All that left, exactly as it left. */
  wire: unknown;
  /** The same as named values, before they were encoded. */
  fields: unknown;
  /** Why nothing was sent. */
  refusal?: Error | undefined;
}

export interface OrderTerms {
  symbol: string;
  type: string;
  side: string;
  amount: number;
  price?: number | undefined;
  params: Dict;
}

/** One way to place an order: `createOrder`, a batch, a frame over a socket. */
export type Placer = (order: OrderTerms) => Promise<Attempt>;

export const isSent = (attempt: Attempt): boolean => attempt.sent.length > 0;

/** Some operations serve only some kinds of market. */
export const isDeclined = ({ refusal }: Attempt): boolean =>
  refusal instanceof NotSupported || refusal instanceof BadRequest;

export const sendTheSame = (one: Attempt, other: Attempt): boolean =>
  isSent(one) && isDeepStrictEqual(one.wire, other.wire);

/** For the message of a test that did not get as far as it must. */
export function storyOf({ sent, refusal }: Attempt): string {
  if (sent.length === 0)
    return `nothing was sent (${refusal}); the fixture may lack markets, settings or params`;
  return `it sent ${sent.join(' and ')}; what only prepares the call needs an answer in the fixture`;
}

const cut = new Error('the connection is cut');

/** Follows a call up to the first request that the fixture does not answer. */
export async function attemptOf(
  probe: Probe,
  call: (exchange: Exchange & Dict) => unknown,
): Promise<Attempt> {
  const { requests, error } = await probe.run((exchange) => {
    // Masking the error that ends each run would take a quarter of the time.
    exchange.redactError = (failure) => failure;
    return call(exchange);
  }, cut);
  const sent = requests.filter(({ isPreparatory }) => !isPreparatory).map(({ endpoint }) => endpoint);
  return {
    sent,
    wire: requests.map(({ method, url, headers, body }) => [method, url, headers, body]),
    fields: requests.map(({ params }) => params),
    refusal: sent.length === 0 ? error : undefined,
  };
}

/** The call of `createOrder`, or of `createOrders` with a batch of one. */
export function placing(probe: Probe, operation: string, order: OrderTerms) {
  const { symbol, type, side, amount, price } = order;
  const params = probe.paramsOf('createOrder', order.params);
  return (exchange: Dict): unknown =>
    operation.startsWith('createOrders')
      ? exchange[operation]([{ ...order, params }], probe.paramsOf('createOrders'))
      : exchange[operation](symbol, type, side, amount, price, params);
}

export function placerOf(probe: Probe, operation: string): Placer {
  return (order) => attemptOf(probe, placing(probe, operation, order));
}
