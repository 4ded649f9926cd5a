// Endpoints that take few requests, each counted by itself: woo, modetrade and woofipro.
import type { PacedRequest, RateLimit } from '../../base/rateLimits.ts';
import { safeStringN } from '../../base/support/index.ts';

/** Not a batch, in which each order counts like a single one. */
const isDear = ({ cost, path }: PacedRequest) => cost >= 5 && path !== 'batch-order';

/** Algo orders, and all orders: a bracket is an algo order that places a plain one. */
const ofAlgoOrders = /algo|orders/i;

/** It would find nothing while the algo order waits. One that names the exchange's id comes after it anyhow. */
const mayOvertake = ({ method, path, params }: PacedRequest) =>
  (method === 'GET' ? /algo/i : ofAlgoOrders).test(path) &&
  method !== 'POST' &&
  safeStringN(params, ['order_id', 'oid', 'algoOrderId']) === undefined;

export const rateLimits: RateLimit[] = [
  // Nothing is limited here: cancels, and what is read of algo orders, wait for those of their market.
  {
    of: (request) => mayOvertake(request) || (isDear(request) && /algo/i.test(request.path)),
    most: Infinity,
    per: 1000,
    weight: (request) => (isDear(request) ? 1 : 0),
    by: (request) => (isDear(request) ? String(request.params.symbol) : request.params?.symbol),
  },
  { of: isDear, by: ({ method, path }) => method + path },
];

/** In the common line, a request that has waited in its own counts like any other. */
export const commonCost = (cost?: number, request?: PacedRequest) =>
  cost && request && isDear(request) ? 1 : cost;
