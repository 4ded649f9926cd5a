/*
 * Holds constant tables for one exchange: its endpoints, error matches, feature limits and word
 * lists. Code runs here just once, at load, when errorTable and spotOnlyFeatures expand their
 * short forms. Timeframes and ownTimesInForce lead from the library's names to the values sent
 * out, while timesInForce, currencyTypes and ledgerEntryTypes lead from received values to the
 * library's names.
 */
import { errorTable } from '../../base/errorTable.ts';
import {
  BadRequest,
  InsufficientFunds,
  InvalidOrder,
  PermissionDenied,
  RateLimitExceeded,
} from '../../base/errors.ts';
import { spotOnlyFeatures } from '../../base/features.ts';

/**
 * The `get` groups pair a path with a number, while `post` and `put` are bare lists, so a reader
 * of this table must take both shapes. `jwt` stands under both `post` and `put`: a path identifies
 * an operation only together with its method.
 */
export const api = {
  public: {
    get: {
      'demo/temp': 1,
      'exchange/candles/{pair}/{timeframe}/{from}/{to}': 3,
      'exchange/prices': 1,
      'exchange/ticks/{pair}/{from}': 3,
      assets: 1,
      markets: 1,
      'exchange/book/{pair}': 3,
      'exchange/bookUpdates/{pair}/{from}': 1,
    },
  },
  private: {
    get: {
      'users/balances': 1,
      'users/wallets': 1,
      'users/wallets/history/{since}': 1.67,
      'exchange/orders/status/{orderID}': 1,
      'exchange/orders/active': 1,
      'exchange/orders/history/{since}': 1.67,
      'exchange/fills/{since}': 1.67,
      'exchange/margin': 1,
    },
    post: [
      'jwt',
      'jwtDevice',
      'devices',
      'jwt-read-only',
      'exchange/orders/create',
      'exchange/orders/modify/{orderID}',
      'exchange/swap',
      'exchange/swap/confirm/{swapId}',
      'exchange/orders/close/{orderID}',
      'exchange/orders/hedge',
    ],
    put: [
      'jwt',
      'exchange/orders/cancel/{orderID}',
      'users/margin/collateral',
      'users/margin/primary/{currency}',
    ],
  },
} as const;

/**
 * The two halves are written differently. `exact` lists whole messages under the name of an error
 * class, as text, while `broad` leads from a fragment of a message to the class itself, so a class
 * used there has to be imported.
 */
export const exceptions = {
  exact: errorTable({
    InvalidOrder: [
      'Both buyingCurrency and sellingCurrency are required',
      'One and only one of buyingQty and sellingQty is required',
      'Invalid buyingCurrency',
      'Invalid sellingCurrency',
      'Invalid buyingQty',
      'Invalid sellingQty',
      'Expiration date is in the past or too near in the future',
    ],
    BadRequest: ["Invalid 'from'", 'since must be a millisecond timestamp'],
    InsufficientFunds: ['Insufficient balance'],
    PermissionDenied: ['Forbidden'],
    OrderNotFound: ['Order Not Found', 'Not Found!'],
    BadSymbol: ['This pair is disabled on margin'],
  }),
  broad: {
    'accessing from a new IP': PermissionDenied,
    'available to allocate as collateral': InsufficientFunds,
    'At least': BadRequest,
    'collateral is not allowed': BadRequest,
    'Insufficient liquidity': InvalidOrder,
    'Insufficient order size': InvalidOrder,
    'Invalid quantity': InvalidOrder,
    'Invalid Stop Loss': InvalidOrder,
    'Invalid stop price!': InvalidOrder,
    'Not enough balance': InsufficientFunds,
    'Not enough margin': InsufficientFunds,
    'orderType missing': BadRequest,
    'Time in force has to be IOC or FOK for market orders': InvalidOrder,
    'Too many attempts': RateLimitExceeded,
  },
};

/**
 * A `daysBack` of 100000 is about 274 years, so in effect history has no limit.
 */
export const features = spotOnlyFeatures({
  sandbox: true,
  createOrder: {
    triggerPrice: true,
    attachedStopLossTakeProfit: { triggerPriceType: undefined, price: false },
    timeInForce: { IOC: true, FOK: true, GTD: true },
    marketBuyByCost: true,
    iceberg: true,
  },
  fetchMyTrades: { daysBack: 100000 },
  fetchOrder: {},
  fetchOpenOrders: {},
  fetchOrders: { daysBack: 100000 },
  fetchOHLCV: { limit: 1000 },
});

/**
 * Lengths in milliseconds, as text: '5m' is 5 × 60 × 1000 = 300000.
 */
export const timeframes = {
  '1m': '60000',
  '5m': '300000',
  '30m': '1800000',
  '4h': '14400000',
  '1d': '86400000',
};

/**
 * Several received kinds fold into 'crypto'. A kind that is not listed finds nothing.
 */
export const currencyTypes = {
  coin: 'crypto',
  token: 'crypto',
  erc20: 'crypto',
  crypto: 'crypto',
  fiat: 'fiat',
};

/**
 * The inverse of timesInForce, so a change to one needs the same change in the other: GTD gives 3,
 * and 3 gives GTD.
 */
export const ownTimesInForce = { GTC: 1, IOC: 2, GTD: 3, FOK: 4 };
/**
 * Object keys are text, so both 3 and '3' find 'GTD'.
 */
export const timesInForce = { 1: 'GTC', 2: 'IOC', 3: 'GTD', 4: 'FOK' };

/** By the first word of the description. */
export const ledgerEntryTypes = { Deposit: 'transaction', Withdraw: 'transaction', Order: 'trade' };
