/*
 * Holds the fixed data that the classes of this exchange work from: endpoint paths, error texts,
 * paging rules, fees, options and features. Nothing here runs requests. The tables depend on each
 * other and on the classes by name, so a renamed path, method or option has to be changed wherever
 * it is used.
 */
import { errorTable } from '../../base/errorTable.ts';
import { marketFeatures } from '../../base/features.ts';
import { feeTiers } from '../../base/feeTiers.ts';

/**
 * The names of the callable operations follow these paths: a private GET of
 * `portfolios/{portfolio}/positions` under `v1` is called as
 * `v1PrivateGetPortfoliosPortfolioPositions`. Changing a path therefore changes the method name
 * that callers need.
 */
export const api = {
  v1: {
    public: {
      get: [
        'assets',
        'assets/{assets}',
        'assets/{asset}/networks',
        'instruments',
        'instruments/{instrument}',
        'instruments/{instrument}/quote',
        'instruments/{instrument}/funding',
        'instruments/{instrument}/candles',
      ],
    },
    private: {
      get: [
        'orders',
        'orders/{id}',
        'portfolios',
        'portfolios/{portfolio}',
        'portfolios/{portfolio}/detail',
        'portfolios/{portfolio}/summary',
        'portfolios/{portfolio}/balances',
        'portfolios/{portfolio}/balances/{asset}',
        'portfolios/{portfolio}/positions',
        'portfolios/{portfolio}/positions/{instrument}',
        'portfolios/fills',
        'portfolios/{portfolio}/fills',
        'transfers',
        'transfers/{transfer_uuid}',
      ],
      post: [
        'orders',
        'portfolios',
        'portfolios/margin',
        'portfolios/transfer',
        'transfers/withdraw',
        'transfers/address',
        'transfers/create-counterparty-id',
        'transfers/validate-counterparty-id',
        'transfers/withdraw/counterparty',
      ],
      put: ['orders/{id}', 'portfolios/{portfolio}'],
      delete: ['orders', 'orders/{id}'],
    },
  },
} as const;

/** The first text that the title of an error contains counts. */
export const errorTexts = errorTable({
  DuplicateOrderId: ['DUPLICATE_CLIENT_ORDER_ID'],
  InvalidOrder: [
    'Order rejected',
    'market orders must be IoC',
    'tif is required',
    'Invalid replace order request',
  ],
  PermissionDenied: ['Unauthorized'],
  BadRequest: ['invalid result_limit', 'is a required field', 'Not Found'],
  AuthenticationError: ['ip not allowed'],
  NotSupported: ['cbe spot routing instrument not supported'],
});

/** The most records that one answer lists. */
export const PAGE_SIZE = 100;

/**
 * Paged calls move on by a count of records, sent as `result_offset`.
 */
const turns = { offset: 'result_offset' };
/**
 * Shared by the lists below. `Infinity` sets no bound to the days that one request may span.
 */
const ofTimes = { most: PAGE_SIZE, days: Infinity, turns };
/** Transfers are chosen by their last change. */
const ofTransfers = { ...ofTimes, ofChanges: true };

/**
 * Rules for the list calls, keyed by method name. Where a rule spreads `ofTimes` or `ofTransfers`,
 * it takes on the page size and the offset paging from there, so a change to those constants
 * reaches several methods at once.
 */
export const listRules = {
  fetchDeposits: { picks: 'kind', ...ofTimes },
  fetchDepositsWithdrawals: { picks: 'kind', ...ofTimes },
  fetchFundingHistory: { picks: 'symbol since until', ...ofTransfers },
  fetchFundingRateHistory: { most: PAGE_SIZE, picks: 'since until', turns },
  fetchMyTrades: {
    refusal: 'maximum limit is 100. Consider setting paginate to true to fetch more trades.',
    picks: 'symbol since',
    ...ofTimes,
  },
  fetchOpenOrders: { most: PAGE_SIZE, refusal: 'maximum limit is 100', picks: 'since until' },
  fetchTransfers: { picks: 'code since until', ...ofTransfers },
  fetchWithdrawals: { picks: 'kind', ...ofTimes },
};

/**
 * A tier lists its threshold, then the taker rate, then the maker rate: from 1,000,000 on the
 * taker pays 0.004, which is 0.4%, and the maker 0.0016. The first tier repeats the two base rates
 * above it, so they have to change together.
 */
export const tradingFees = {
  taker: 0.004,
  maker: 0.002,
  tierBased: true,
  percentage: true,
  tiers: feeTiers([
    [0, 0.004, 0.002],
    [1_000_000, 0.004, 0.0016],
    [5_000_000, 0.0035, 0.001],
    [10_000_000, 0.0035, 0.0008],
    [50_000_000, 0.003, 0.0005],
    [250_000_000, 0.0025, 0],
  ]),
};

/**
 * Defaults that a caller may override. `brokerId` begins the generated client order ids, and
 * `withdraw.method` has to match the operation name of the path `transfers/withdraw`.
 */
export const options = {
  brokerId: 'nfqkvdjp',
  // Empty until the caller names one, or the account's default portfolio has been looked up.
  portfolio: '',
  withdraw: { method: 'v1PrivatePostTransfersWithdraw' },
  networksById: {
    ethereum: 'ETH',
    arbitrum: 'ARBITRUM',
    avacchain: 'AVAX',
    optimism: 'OPTIMISM',
    polygon: 'MATIC',
    solana: 'SOL',
    bitcoin: 'BTC',
  },
};

/**
 * Spot and both kinds of swap take over `default` as it is, so an edit there changes all of them.
 * The limits of 100 match `PAGE_SIZE` and have to follow it.
 */
export const features = {
  default: marketFeatures({
    sandbox: true,
    createOrder: {
      triggerPrice: true,
      timeInForce: { IOC: true, FOK: true, PO: true, GTD: true, GTC: true },
      marketBuyRequiresPrice: true,
      selfTradePrevention: true,
    },
    fetchMyTrades: { limit: 100, untilDays: 10000 },
    fetchOrder: {},
    fetchOpenOrders: { limit: 100 },
    fetchOHLCV: { limit: 300 },
  }),
  spot: { extends: 'default' },
  swap: { linear: { extends: 'default' }, inverse: { extends: 'default' } },
  future: { linear: undefined, inverse: undefined },
};
