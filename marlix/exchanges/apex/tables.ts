/*
 * Holds the exchange's fixed data: endpoints, request limits, error codes and texts, candle
 * lengths and the features of its markets. Nothing here runs beyond the helpers that build the
 * tables; the exchange's classes read them.
 */
import { errorTable } from '../../base/errorTable.ts';
import { marketFeatures } from '../../base/features.ts';
import type { RateLimit } from '../../base/rateLimits.ts';

/** Balances and funding payments are counted in it. */
export const COIN = 'USDT';

/**
 * Each path yields a method name: `v3/set-initial-margin-rate` under private post is called as
 * `privatePostV3SetInitialMarginRate`, so changing a path here renames the method its callers use.
 * `as const` keeps the paths as literal types.
 */
export const api = {
  public: {
    get: [
      'v3/symbols',
      'v3/history-funding',
      'v3/ticker',
      'v3/klines',
      'v3/trades',
      'v3/depth',
      'v3/time',
      'v3/data/all-ticker-info',
    ],
  },
  private: {
    get: [
      'v3/account',
      'v3/account-balance',
      'v3/fills',
      'v3/order-fills',
      'v3/order',
      'v3/history-orders',
      'v3/order-by-client-order-id',
      'v3/funding',
      'v3/historical-pnl',
      'v3/open-orders',
      'v3/transfers',
      'v3/transfer',
    ],
    post: [
      'v3/delete-open-orders',
      'v3/delete-client-order-id',
      'v3/delete-order',
      'v3/order',
      'v3/set-initial-margin-rate',
      'v3/transfer-out',
      'v3/contract-transfer-out',
    ],
  },
} as const;

/**
 * An address has 600 requests a minute, an account 300 that change something. With these stands the account, for the first
 * order needs it: other readings of it, such as positions, leave room for orders.
 */
export const rateLimits: RateLimit[] = [
  { of: / v3\/account$/, most: 240, per: 60_000 },
  { of: /^POST| v3\/account$/, most: 300, per: 60_000, apart: true },
  { of: /^GET/, most: 300, per: 60_000 },
];

/**
 * One string lists several codes, parted by white space.
 */
export const errorCodes = errorTable({
  AuthenticationError: '10002 20006',
  BadRequest: '10001 20016',
  RateLimitExceeded: '10003',
});

/**
 * These names are compared with what the exchange sends, so their spelling must stay as it is, odd
 * words included.
 */
export const errorTexts = errorTable({
  AuthenticationError: 'INVALID_L2_SIGNATURE',
  InsufficientFunds: 'ORDER_THERE_IS_NOT_ENOUGH_MARGIN_TO_OPEN_POSITION WALLET_BALANCE_NOT_ENOUGH',
  InvalidOrder: `
    ORDER_PRICE_MUST_GREETER_ZERO ORDER_POSSIBLE_LEAD_TO_ACCOUNT_LIQUIDATED
    ORDER_WITH_THIS_PRICE_CANNOT_REDUCE_POSITION_ONLY`,
  OrderNotFound: 'ORDER_NOT_FOUND ORDER_NOT_CANCEL_FILLED',
});

/**
 * Up to twelve hours the value is a count of minutes, so "4h" is 240; from a day on it is a
 * letter. "1m" and "1M" differ only in case: a minute and a month.
 */
export const timeframes = {
  '1m': '1',
  '5m': '5',
  '15m': '15',
  '30m': '30',
  '1h': '60',
  '2h': '120',
  '4h': '240',
  '6h': '360',
  '12h': '720',
  '1d': 'D',
  '1w': 'W',
  '1M': 'M',
};

/**
 * 100000 days are some 273 years, which in practice means no bound.
 */
const anyTime = { daysBack: 100000, untilDays: 100000 };

/**
 * Linear swaps take over the default entry whole; inverse ones are marked as absent.
 */
export const features = {
  default: marketFeatures({
    sandbox: true,
    createOrder: {
      triggerPrice: true,
      triggerDirection: true,
      timeInForce: { IOC: true, FOK: true, PO: true },
    },
    fetchMyTrades: { limit: 500, ...anyTime },
    fetchOrder: {},
    fetchOpenOrders: {},
    fetchOrders: { limit: 100, ...anyTime },
    fetchOHLCV: { limit: 200 },
  }),
  swap: { linear: { extends: 'default' }, inverse: undefined },
};
