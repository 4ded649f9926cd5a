import { looksAtKnownOrder, type PacedRequest, type RateLimit } from '../../base/rateLimits.ts';

/**
 * What is read of these endpoints ("group path") waits in a line of its own, at the usual pace, so that no order waits for
 * it. Orders count there with half their cost: else the exchange would have no room left for them.
 */
export function readingsApart(endpoints: RegExp) {
  const isAmong = ({ group, path }: PacedRequest) => endpoints.test(`${group} ${path}`);
  const isReading = (request: PacedRequest) => request.method === 'GET' && isAmong(request);
  const mayOvertake = (request: PacedRequest) =>
    isReading(request) && (request.group.includes('Public') || looksAtKnownOrder(request));
  const rateLimits: RateLimit[] = [
    {
      of: isReading,
      alsoCounts: (request) => request.method !== 'GET' && isAmong(request),
      weight: ({ method, cost }) => (method === 'GET' ? cost : cost / 2),
    },
    { of: mayOvertake, weight: 0, apart: true },
  ];
  return {
    rateLimits,
    /** What is read of the account only follows the orders that were sent before: else it would not tell of them. */
    commonCost: (cost?: number, request?: PacedRequest) =>
      request && isReading(request) && !mayOvertake(request) ? 0 : cost,
  };
}
