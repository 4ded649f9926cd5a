/*
 * Holds the fixed data of the exchange: endpoints with their costs, rate limits, error tables,
 * default options, and the rules and features of its lists. The costs in `api` are what the limits
 * in `rateLimits` add up, so the two must be changed together. The page size is shared by the list
 * rules and the announced features.
 */
import { errorTable } from '../../base/errorTable.ts';
import { marketFeatures } from '../../base/features.ts';
import type { RateLimit } from '../../base/rateLimits.ts';

/**
 * Sorted by access, then HTTP method, then path, each path with its cost. The operations take
 * their names from these keys: `account/leverage` under private post is called as
 * `privatePostAccountLeverage`, so a renamed path needs its callers renamed too. A cancellation at
 * 0.5 uses half the allowance of an order at 1.
 */
export const api = {
  public: {
    get: {
      info: 1,
      'info/prices': 1,
      kline: 12,
      'kline/mark': 12,
      book: 1,
      trades: 1,
      'trades/history': 12,
      'funding_rate/history': 1,
      'funding/history': 1,
      account: 1,
      'account/settings': 1,
      'account/balance/history': 12,
      'account/builder_codes/approvals': 1,
      positions: 1,
      portfolio: 1,
      orders: 1,
      'orders/history': 12,
      'orders/history_by_id': 1,
    },
  },
  private: {
    post: {
      'account/leverage': 1,
      'account/margin': 1,
      'account/withdraw': 1,
      'account/subaccount/create': 1,
      'account/subaccount/list': 1,
      'account/subaccount/transfer': 1,
      'account/builder_codes/approve': 1,
      'account/builder_codes/revoke': 1,
      'account/api_keys': 1,
      'account/api_keys/create': 1,
      'account/api_keys/revoke': 1,
      'agent/bind': 1,
      'orders/create': 1,
      'orders/create_market': 1,
      'orders/stop/create': 1,
      'orders/edit': 1,
      'orders/batch': 1,
      'orders/cancel': 0.5,
      'orders/cancel_all': 0.5,
      'orders/stop/cancel': 0.5,
      'positions/tpsl': 1,
    },
  },
} as const;

/** At the usual pace, costs of 1200 fill a minute. What is read weighs more in its line, so that it takes 70 % of them. */
export const rateLimits: RateLimit[] = [
  {
    of: /^GET/,
    alsoCounts: /^(?!GET)/,
    most: 1200,
    // A read of cost 1 weighs 1.425, so 842 of them fill the 1200 (842 × 1.425 = 1199.85); a read
    // of cost 12 weighs 17.1, which leaves room for 70. Other methods count here too, at their
    // plain cost.
    weight: ({ method, cost }) => (method === 'GET' ? cost * 1.425 : cost),
  },
  { of: /./, most: 1200, apart: true },
];

/** The cost of one of the exchange's credits: 100 may be spent in a minute, with its API key 300. */
export const creditCosts = { usual: 12, withApiKey: 4 };

/**
 * Codes are parted by spaces, numbers and names alike. The texts of the next table contain spaces
 * themselves and therefore stand in lists.
 */
export const errorCodes = errorTable({
  AuthenticationError: '401 402',
  BadRequest: '400 404',
  PermissionDenied: '403',
  RateLimitExceeded: '429',
  ExchangeNotAvailable: '500 503 INTERNAL UNKNOWN',
  RequestTimeout: '504',
});

/** Beside these, an answer has a number, which differs between the exchange's versions. */
export const errorTexts = errorTable({
  InvalidOrder: ['INVALID_TICK_LEVEL', 'POSITION_TPSL_LIMIT_EXCEEDED'],
  DuplicateOrderId: ['Duplicate client order id'],
  InsufficientFunds: ['INSUFFICIENT_BALANCE', 'Insufficient balance', 'OVER_WITHDRAWAL'],
  OrderNotFound: ['ORDER_NOT_FOUND', 'Order not found', 'Stop order not found', 'Unused client order id'],
});

/**
 * The exchange's names equal the unified ones, so each maps to itself: `1h` to `1h`.
 */
export const timeframes = Object.fromEntries(
  '1m 3m 5m 15m 30m 1h 2h 4h 8h 12h 1d'.split(' ').map((timeframe) => [timeframe, timeframe]),
);

/**
 * Defaults that the methods look up by name. An action carries the builder code only if its type
 * is true in `builderSupportOperations`; `update_leverage` is not listed and goes without.
 * `batchOrdersMax` repeats the 10 that `features` announces for `createOrders`, so both must
 * change together.
 */
export const options = {
  agentAddress: undefined,
  // Raises the rate limit; it is no login.
  apiKey: undefined,
  // False stops the approval of `builderCode` up to `feeRate`, and that code on orders.
  builderFee: true,
  builderCode: 'MARLIX',
  feeRate: '0.01',
  builderSupportOperations: {
    create_market_order: true,
    create_order: true,
    create_stop_order: true,
    set_position_tpsl: true,
  },
  batchOrdersMax: 10,
  defaultType: 'swap',
  // In percent.
  defaultSlippage: '0.5',
  defaultMarginMode: 'cross',
  expiryWindow: 5000,
  maxCostHugeWithApiKey: 3,
  marketHelperProps: [],
};

/** The only currency. */
export const COIN = 'USDC';
export const PAGE_SIZE = 100;
export const MOST_CANDLES = 3950;

/**
 * The answer's `next_cursor` is sent back as `cursor` to get the following page.
 */
const history = { most: PAGE_SIZE, turns: { cursor: 'cursor', from: 'next_cursor' } };
const ofOneState = { ...history, picks: 'kind' };
/** They take no limit. */
const ofAnyLength = { most: Infinity, picks: 'until' };

/**
 * Keyed by method name. Apart from the two lists of any length, the entries are copies of
 * `history`, so a change of its page size or cursor reaches them all.
 */
export const listRules = {
  fetchCanceledAndClosedOrders: ofOneState,
  fetchCanceledOrders: ofOneState,
  fetchClosedOrders: ofOneState,
  fetchFundingHistory: { ...history, picks: 'symbol since until' },
  fetchFundingRateHistory: { ...history, picks: 'since until' },
  fetchLedger: { ...history, picks: 'since until' },
  fetchMyTrades: { ...history, picks: 'since', days: Infinity },
  fetchOpenOrders: ofAnyLength,
  fetchOrders: { ...history, picks: 'symbol since until' },
  fetchTrades: ofAnyLength,
};

/**
 * The text must match the key `forPerps` in `features`; linear and inverse contracts, whether swap
 * or future, thus share one description.
 */
const ofContracts = { linear: { extends: 'forPerps' }, inverse: { extends: 'forPerps' } };

export const features = {
  forPerps: marketFeatures({
    sandbox: true,
    createOrder: {
      stopLossPrice: true,
      takeProfitPrice: true,
      attachedStopLossTakeProfit: { triggerPriceType: undefined, price: true },
      timeInForce: { IOC: true, PO: true },
    },
    createOrders: { max: 10 },
    editOrder: { side: false, type: false },
    fetchMyTrades: { limit: PAGE_SIZE },
    fetchOrder: {},
    fetchOpenOrders: { limit: PAGE_SIZE },
    fetchOrders: { limit: PAGE_SIZE },
    fetchClosedOrders: { limit: PAGE_SIZE },
    fetchOHLCV: { limit: MOST_CANDLES },
    fetchLedger: { code: false },
  }),
  swap: ofContracts,
  future: ofContracts,
};
