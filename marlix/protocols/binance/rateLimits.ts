import type { PacedRequest, RateLimit } from '../../base/rateLimits.ts';

/**
 * What is read of these groups waits in a line of its own, at the usual pace, so that no order waits for it. Orders count
 * there with half their cost: else the exchange would have no room left for them.
 */
export const readingsApart = (groups: RegExp): RateLimit => ({
  of: ({ method, group }: PacedRequest) => method === 'GET' && groups.test(group),
  alsoCounts: ({ method, group }: PacedRequest) => method !== 'GET' && groups.test(group),
  weight: ({ method, cost }: PacedRequest) => (method === 'GET' ? cost : cost / 2),
  apart: true,
});
