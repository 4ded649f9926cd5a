/*
 * Holds the fixed data that the exchange's classes work from: endpoints, error codes, candle
 * intervals, default fees, the coin and network, and the rules and features of the methods. It is
 * built once on loading and contains no requests. Endpoint paths and rule names must match the
 * methods that use them, so renaming a key here affects calls elsewhere.
 */
import { errorTable } from '../../base/errorTable.ts';
import type { ListRule } from '../../base/exchange/calls/pages.ts';
import { marketFeatures } from '../../base/features.ts';

/**
 * Callers use these paths as method names made of access, verb and path:
 * 'trade/account/trading_history' under private get is called as
 * privateGetTradeAccountTradingHistory.
 */
export const api = {
  public: {
    get: {
      'market/exchange-info': 1,
      'market/data/trades': 1,
      'market/data/prices': 1,
      'market/data/stats': 1,
      'market/data/klines': 1,
      'market/data/orderbook': 1,
      'market/data/open-interest': 1,
      'market/data/funding-rates': 1,
      'exchange/utc-timestamp': 1,
    },
  },
  private: {
    get: {
      'capital/deposit-info': 1,
      'capital/history': 1,
      'trade/account/trading_history': 1,
      'trade/account/info': 1,
      'trade/order': 1,
      'trade/account/trades': 1,
      'trade/orders': 1,
    },
    put: { 'trade/order': 1 },
    delete: { 'trade/order': 1, 'trade/orders': 1 },
    post: { 'trade/order': 1, 'trade/orders': 1, 'capital/withdraw': 1 },
  },
} as const;

export const errorCodes = errorTable({ BadRequest: '2 4', OrderNotFound: '3' });

/**
 * Only the minute intervals differ from the common names: "5m" is sent as "5min", while "4h" stays
 * the same.
 */
export const timeframes = {
  '1m': '1min',
  '5m': '5min',
  '15m': '15min',
  '1h': '1h',
  '4h': '4h',
  '1d': '1d',
  '1w': '1w',
};

/**
 * Used in signing only when neither the market nor the options give a rate. The rates are
 * fractions, so 0.00045 means 0.045 percent.
 */
export const tradingFees = { tierBased: false, percentage: true, maker: 0.00015, taker: 0.00045 };

/** The only currency, and the only network on which it comes and goes. */
export const COIN = 'USDT';
/**
 * Withdrawals send this name in lower case.
 */
export const NETWORK = 'ARBITRUM';

/** No length can be asked for. */
const ofAnyLength = { most: Infinity, picks: 'until' };
const newest = { most: 100, picks: 'since until' };
/** One answer holds the newest 100 of each kind; what trades have brought comes by itself, and has no type. */
const reach = { kind: 'transactionType' };
/**
 * Deposits and withdrawals share one rule because both are filtered out of the same capital
 * history.
 */
const payments: ListRule = { ...newest, reach };
export const listRules = {
  fetchTrades: newest,
  fetchMyTrades: {
    ...newest,
    days: Infinity,
    unit: 1000,
    turns: { cursor: 'maxJournalId', from: 'id' },
  },
  fetchOHLCV: { days: Infinity },
  fetchFundingRateHistory: { most: 100, picks: 'since' },
  fetchOpenOrders: ofAnyLength,
  fetchDeposits: payments,
  fetchWithdrawals: payments,
  fetchLedger: { ...ofAnyLength, usual: 100, picks: 'since until', reach },
};

/**
 * Swaps and futures both take the default set for linear contracts and have none for inverse ones.
 */
const ofContracts = { linear: { extends: 'default' }, inverse: undefined };

export const features = {
  default: marketFeatures({
    createOrder: { timeInForce: { IOC: true, PO: true } },
    fetchMyTrades: {},
    fetchOrder: {},
    fetchOpenOrders: {},
    fetchOHLCV: {},
  }),
  swap: ofContracts,
  future: ofContracts,
};
