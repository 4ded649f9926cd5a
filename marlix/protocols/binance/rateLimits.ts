import type { PacedRequest, RateLimit } from '../../base/rateLimits.ts';

/**
 * What is read of these endpoints ("group path") waits in a line of its own, at the usual pace, so that no order waits for
 * it. Orders count there with half their cost: else the exchange would have no room left for them.
 */
export const readingsApart = (endpoints: RegExp): RateLimit => ({
  of: ({ method, group, path }: PacedRequest) => method === 'GET' && endpoints.test(`${group} ${path}`),
  alsoCounts: ({ method, group, path }: PacedRequest) =>
    method !== 'GET' && endpoints.test(`${group} ${path}`),
  weight: ({ method, cost }: PacedRequest) => (method === 'GET' ? cost : cost / 2),
  apart: true,
});
