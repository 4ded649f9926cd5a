/*
 * Holds the fixed data of the exchange: its endpoints, error mappings, network names, status words
 * and feature limits.
 */
import { errorTable } from '../../base/errorTable.ts';
import { spotOnlyFeatures } from '../../base/features.ts';

/**
 * The const assertion keeps each path as a literal type, from which endpoint methods get their
 * names: 'user/balance' under private get is called as privateGetUserBalance().
 */
export const api = {
  public: {
    get: [
      'health',
      'constants',
      'kit',
      'tiers',
      'ticker',
      'tickers',
      'orderbook',
      'orderbooks',
      'trades',
      'chart',
      'charts',
      'minicharts',
      'oracle/prices',
      'quick-trade',
      'udf/config',
      'udf/history',
      'udf/symbols',
    ],
  },
  private: {
    get: [
      'user',
      'user/balance',
      'user/deposits',
      'user/withdrawals',
      'user/withdrawal/fee',
      'user/trades',
      'orders',
      'order',
    ],
    post: ['user/withdrawal', 'order'],
    delete: ['order/all', 'order'],
  },
} as const;

/**
 * Keyed by HTTP status, several to one string with spaces between.
 */
export const errorStatuses = errorTable({
  BadRequest: '400 404 405 410',
  AuthenticationError: '403',
});

/**
 * Parts of messages; they contain spaces themselves and so stand in arrays.
 */
export const errorTexts = errorTable({
  InvalidNonce: ['API request is expired'],
  AuthenticationError: ['Invalid token'],
  OrderNotFound: ['Order not found'],
  InsufficientFunds: ['Insufficient balance'],
  OrderImmediatelyFillable: [
    'Error 1001 - Order rejected. Order could not be submitted as this order was set to a post only order.',
  ],
});

/**
 * Two codes may share one id, so the way back needs a table of its own.
 */
export const networks = {
  BTC: 'btc',
  ETH: 'eth',
  ERC20: 'eth',
  TRX: 'trx',
  TRC20: 'trx',
  XRP: 'xrp',
  XLM: 'xlm',
  BNB: 'bnb',
  MATIC: 'matic',
};

/**
 * Settles on one code per chain, in either case of the id: 'ETH' goes out as 'eth' and returns as
 * 'ERC20'.
 */
export const networksById = {
  eth: 'ERC20',
  ETH: 'ERC20',
  ERC20: 'ERC20',
  trx: 'TRC20',
  TRX: 'TRC20',
  TRC20: 'TRC20',
};

/**
 * Canceled and filled orders are told apart, though neither is open.
 */
export const orderStatuses = { new: 'open', pfilled: 'open', filled: 'closed', canceled: 'canceled' };

/** The flags of a deposit or withdrawal; the first that is set tells its status. */
export const transactionFlags = [
  ['status', 'ok'],
  ['dismissed', 'canceled'],
  ['rejected', 'failed'],
] as const;

/**
 * Shared by trades, orders and closed orders.
 */
const history = { limit: 100, daysBack: 100000, untilDays: 100000 };
export const features = spotOnlyFeatures({
  sandbox: true,
  createOrder: { triggerPrice: true, timeInForce: { PO: true } },
  fetchMyTrades: history,
  fetchOrder: {},
  fetchOpenOrders: { limit: 100 },
  fetchOrders: history,
  fetchClosedOrders: { ...history, daysBackCanceled: 1 },
  fetchOHLCV: { limit: 1000 },
});
