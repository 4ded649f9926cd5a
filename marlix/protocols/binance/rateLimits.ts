import type { PacedRequest, RateLimit } from '../../base/rateLimits.ts';

/**
 * What is read of these endpoints ("group path") waits in a line of its own, at the usual pace, so that no order waits for
 * it. Orders count there with half their cost: else the exchange would have no room left for them.
 */
export function readingsApart(endpoints: RegExp): RateLimit {
  const isAmong = ({ group, path }: PacedRequest) => endpoints.test(`${group} ${path}`);
  return {
    of: (request) => request.method === 'GET' && isAmong(request),
    alsoCounts: (request) => request.method !== 'GET' && isAmong(request),
    afterCommon: ({ group }) => !group.includes('Public'),
    weight: ({ method, cost }) => (method === 'GET' ? cost : cost / 2),
    apart: true,
  };
}
