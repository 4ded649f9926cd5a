/*
 * Holds the settings of the exchange: which endpoints are signed, their versions, the fees, and
 * how heavily requests count against the rate limits. The weights are functions because some
 * depend on the parameters of a request and not just on its path.
 */
import { feeTiers } from '../../base/feeTiers.ts';
import type { PacedRequest, RateLimit } from '../../base/rateLimits.ts';
import { weightOf } from '../../base/requestWeights.ts';

export const options = {
  /** Endpoints outside the private group that are signed all the same. */
  access: {
    history: {
      GET: {
        orders: 'private',
        executions: 'private',
        triggers: 'private',
        accountlogcsv: 'private',
        'account-log': 'private',
      },
    },
  },
  settlementCurrencies: { flex: ['USDT', 'BTC', 'USD', 'GBP', 'EUR', 'USDC'] },
  symbol: { quoteIds: ['USD', 'XBT'], reversed: false },
  versions: {
    public: { GET: { historicalfundingrates: 'v4' } },
    charts: { GET: { '{price_type}/{symbol}/{interval}': 'v1' } },
    history: { GET: { orders: 'v2', executions: 'v2', triggers: 'v2', accountlogcsv: 'v2' } },
  },
  fetchTrades: { method: 'historyGetMarketSymbolExecutions' },
};

/**
 * A tier holds the volume from which it applies, then the taker rate, then the maker rate. The
 * first tier repeats the two rates above it, so they have to change together.
 */
export const tradingFees = {
  tierBased: true,
  percentage: true,
  taker: 0.0005,
  maker: 0.0002,
  tiers: feeTiers([
    [0, 0.0005, 0.0002],
    [100000, 0.0004, 0.00015],
    [1000000, 0.0003, 0.000125],
    [5000000, 0.00025, 0.0001],
    [10000000, 0.0002, 0.000075],
    [20000000, 0.00015, 0.00005],
    [50000000, 0.000125, 0.000025],
    [100000000, 0.0001, 0],
  ]),
};

/** What private requests weigh, if not 10. */
const weights: { [request: string]: number } = {
  'GET accounts': 2,
  'GET fills': 2,
  'GET leveragepreferences': 2,
  'GET openorders': 2,
  'GET openpositions': 2,
  'GET pnlpreferences': 2,
  'POST cancelallorders': 25,
  'POST cancelallordersafter': 25,
  'POST orders/status': 1,
  'POST withdrawal': 100,
};

/**
 * The two special cases come before the table, since "fills" is also listed there: it weighs 2,
 * but 25 once a last fill time is given. A batch of 3 orders weighs 9 + 3 = 12. The limiter
 * divides the result by 27.
 */
function weightOfPrivate({ method, path, params }: PacedRequest): number {
  if (path === 'batchorder') return 9 + (params.batchOrder?.length ?? 0);
  if (path === 'fills' && params.lastFillTime !== undefined) return 25;
  return weights[`${method} ${path}`] ?? 10;
}

/** By the number of entries that are asked for: without one, 500 come. */
const ofAccountLog = {
  cost: 10,
  byLimit: [
    [25, 1],
    [50, 2],
    [1000, 3],
    [5000, 6],
  ],
};

/**
 * The log's weight grows with the count, so the default of 500 is filled in before the lookup. The
 * CSV form has a fixed weight, and other history requests weigh 1.
 */
function weightOfHistory({ path, params }: PacedRequest): number {
  if (path === 'account-log') return weightOf(ofAccountLog, { limit: params.count ?? 500 });
  return path === 'accountlogcsv' ? 6 : 1;
}

/** Public requests weigh nothing. Private ones may weigh 500 in ten seconds: 27 for each cost stay below that. */
export const rateLimits: RateLimit[] = [
  { of: /^GET (public|charts|history market)/, apart: true },
  { of: /^GET history/, most: 100, per: 600_000, weight: weightOfHistory, apart: true },
  { of: /^\w+ private/, weight: (request) => weightOfPrivate(request) / 27, apart: true },
];
