/*
 * Holds constant tables that describe the exchange's endpoints, errors, list limits and order
 * words; nothing here sends a request. Two helpers turn plain objects into the error table and the
 * feature description, and the rest is exported as written. Small shared objects feed several
 * entries of the list rules and features, so changing one changes each method that refers to it.
 */
import { errorTable } from '../../base/errorTable.ts';
import { spotOnlyFeatures } from '../../base/features.ts';

export const api = {
  public: {
    get: {
      'common/symbol': 1,
      'common/symbols': 1,
      'common/timestamp': 1,
      'market/ticker': 1,
      'market/depth': 1,
      'market/tickers': 5,
      'market/trades': 5,
      'market/kline/history': 5,
    },
  },
  private: {
    get: {
      'orders/get': 1,
      'account/getBalance': 1,
      'account/subs': 1,
      'account/subs/balance': 1,
      'orders/fill': 3,
      'wallet/query/deposit-withdraw': 3,
      'orders/list': 10,
      'orders/fills': 10,
      'account/subs/transfer/record': 10,
    },
    post: {
      'orders/cancel': 1,
      'wallet/withdraw/coin': 3,
      'account/withdraw/coin': 3,
      'orders/create': 5,
      'account/subs/transfer': 5,
      'orders/batch-cancel': 10,
      'orders/cancel-by-symbol': 10,
      'orders/batch-create': 50,
    },
  },
} as const;

/**
 * Codes that mean the same error stand in one string with spaces between them: A30001, A30008 and
 * A30009 all belong to OrderNotFound.
 */
export const errorCodes = errorTable({
  BadRequest: 'A10001',
  AuthenticationError: 'A10003',
  RateLimitExceeded: 'A10004',
  PermissionDenied: 'A10005',
  AccountSuspended: 'A10006',
  AccountNotEnabled: 'A10007',
  BadSymbol: 'A10011 A10012',
  OnMaintenance: 'A10013',
  OrderNotFound: 'A30001 A30008 A30009',
  InvalidOrder: 'A30002 A30003 A30004 A30005 A30006 A30011 A30012',
  InsufficientFunds: 'A30007 A40004',
  CancelPending: 'A30010',
});

const untimed = { usual: 100, picks: 'since until' };
/**
 * Adds to the terms above a way to turn pages: the cursor start takes the id of a record.
 */
const transfers = { ...untimed, turns: { cursor: 'start', from: 'id' } };
const byTime = { most: 100, picks: 'since', days: Infinity };
/** The exchange gives the newest records, of transfers without regard to a time. */
export const listRules = {
  fetchOrders: byTime,
  fetchOpenOrders: byTime,
  fetchClosedOrders: byTime,
  fetchMyTrades: byTime,
  fetchTrades: untimed,
  fetchDeposits: transfers,
  fetchWithdrawals: transfers,
  fetchDepositsWithdrawals: transfers,
};

const history = { limit: 100, daysBack: 100000, untilDays: 100000 };
export const features = spotOnlyFeatures({
  createOrder: {
    triggerPrice: true,
    triggerDirection: true,
    marketBuyByCost: true,
    marketBuyRequiresPrice: true,
    iceberg: true,
  },
  fetchMyTrades: history,
  fetchOrder: {},
  fetchOpenOrders: {},
  fetchOrders: history,
  fetchClosedOrders: { ...history, daysBackCanceled: 1 },
  fetchOHLCV: {},
});

/** The exchange does cut its words short. */
export const timeframes = {
  '1m': 'ONE_MIN',
  '5m': 'FIVE_MIN',
  '15m': 'FIFTEEN_MIN',
  '30m': 'HALF_HOU',
  '1h': 'ONE_HOU',
  '1d': 'ONE_DAY',
  '1w': 'ONE_WEE',
  '1M': 'ONE_MON',
};

export const waitingTypes = { LIMIT: 'STOP_LIMIT', MARKET: 'STOP_MARKET' };
/**
 * An ascending trigger fires at or above its price, a descending one at or below it.
 */
export const operators = { ascending: 'GTE', descending: 'LTE' };

/**
 * A partly filled order stays open, but one that ends partly canceled or partly rejected counts as
 * canceled, so canceled does not mean that nothing was filled.
 */
export const orderStatuses = {
  SUBMITTED: 'open',
  PROCESSING: 'open',
  PARTIAL_FILLED: 'open',
  CANCELING: 'open',
  FILLED: 'closed',
  CANCELED: 'canceled',
  PARTIAL_CANCELED: 'canceled',
  PARTIAL_REJECTED: 'canceled',
  REJECTED: 'rejected',
};

export const transactionTypes = { COIN_IN: 'deposit', COIN_OUT: 'withdrawal' };
/**
 * The keys keep the exchange's mixed case, since a lookup by key is exact: pending would not find
 * Pending.
 */
export const transactionStatuses = {
  Pending: 'pending',
  confirming: 'pending',
  SUCCESS: 'ok',
  FAIL: 'failed',
};
