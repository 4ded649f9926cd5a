/*
 * Constant tables that put the BTC Markets exchange into common terms: endpoint paths, error
 * words, names of orders and transfers, and the limits of its list requests. The error and feature
 * tables pass through shared helpers when the module loads. The list rules are put together by
 * spreading small pieces, so a change to one piece reaches several entries at once.
 */
import { errorTable } from '../../base/errorTable.ts';
import { spotOnlyFeatures } from '../../base/features.ts';

/**
 * Paths are grouped by access and then by HTTP verb. Braces mark the parts that a request fills
 * in, and `as const` keeps each path a literal type instead of widening it to string.
 */
export const api = {
  public: {
    get: [
      'markets',
      'markets/{marketId}/ticker',
      'markets/{marketId}/trades',
      'markets/{marketId}/orderbook',
      'markets/{marketId}/candles',
      'markets/tickers',
      'markets/orderbooks',
      'time',
    ],
  },
  private: {
    get: [
      'orders',
      'orders/{id}',
      'batchorders/{ids}',
      'trades',
      'trades/{id}',
      'withdrawals',
      'withdrawals/{id}',
      'deposits',
      'deposits/{id}',
      'transfers',
      'transfers/{id}',
      'addresses',
      'withdrawal-fees',
      'assets',
      'accounts/me/trading-fees',
      'accounts/me/withdrawal-limits',
      'accounts/me/balances',
      'accounts/me/transactions',
      'reports/{id}',
    ],
    post: ['orders', 'batchorders', 'withdrawals', 'reports'],
    delete: ['orders', 'orders/{id}', 'batchorders/{ids}'],
    put: ['orders/{id}'],
  },
} as const;

/**
 * A cancelled or otherwise final order shares OrderNotFound with an unknown id, so callers cannot
 * tell these cases apart by the error class alone.
 */
export const errorCodes = errorTable({
  InsufficientFunds: 'InsufficientFund',
  InvalidOrder: `
    InvalidPrice InvalidAmount InvalidOrderType InvalidOrderSide`,
  AuthenticationError: 'InvalidApiKey',
  BadSymbol: 'InvalidMarketId',
  BadRequest: 'MissingArgument InvalidPaginationParameter',
  OrderNotFound: 'OrderNotFound OrderAlreadyCancelled OrderStatusIsFinal',
});

/**
 * The newest records come first, and none can be chosen by time. `turns` names the fields with the id that leads on to older
 * ones, and with the time.
 */
const newest = { most: 200, picks: 'since until' };
/**
 * Both arguments are names of fields, not values: behind('id', 'timestamp') gives turns with
 * cursor 'before', from 'id' and time 'timestamp'.
 */
const behind = (id: string, time: string) => ({ turns: { cursor: 'before', from: id, time } });
const orders = { ...newest, ...behind('orderId', 'creationTime') };
/**
 * The order matters here: `picks` follows the spread of `newest` and replaces its whole string,
 * while `most` stays 200.
 */
const transfers = { ...newest, picks: 'code since until', ...behind('id', 'creationTime') };
/**
 * Open orders use `newest` without `turns`, so their rule names no way on to older records.
 */
export const listRules = {
  fetchOrders: orders,
  fetchClosedOrders: orders,
  fetchOpenOrders: newest,
  fetchMyTrades: { ...newest, ...behind('id', 'timestamp') },
  fetchDeposits: transfers,
  fetchWithdrawals: transfers,
  fetchDepositsWithdrawals: transfers,
  fetchTrades: { least: Infinity, most: Infinity, picks: 'until' },
};

/**
 * Spread into entries that add to it, so closed orders keep these three values and gain
 * `daysBackCanceled`.
 */
const history = { limit: 100, daysBack: 100000, untilDays: 100000 };

export const features = spotOnlyFeatures({
  createOrder: {
    triggerPrice: true,
    timeInForce: { IOC: true, FOK: true, PO: true },
    selfTradePrevention: true,
  },
  fetchMyTrades: { ...history, symbolRequired: true },
  fetchOrder: {},
  fetchOpenOrders: { limit: 100 },
  fetchOrders: history,
  fetchClosedOrders: { ...history, daysBackCanceled: 1 },
  fetchOHLCV: { limit: 1000 },
});

/** The option `orderTypes` may replace these. */
export const orderTypes = {
  limit: 'Limit',
  market: 'Market',
  stop: 'Stop',
  'stop limit': 'Stop Limit',
  'take profit': 'Take Profit',
};
export const pricedOrderTypes = ['limit', 'stop limit'];
/**
 * The names are keys of `orderTypes`, not the exchange's words. 'stop limit' stands in both this
 * list and the one above, 'market' in neither.
 */
export const waitingOrderTypes = ['stop', 'stop limit', 'take profit'];

export const sides = { Bid: 'buy', Ask: 'sell' };

/**
 * Several words share one status, so the table cannot be read backwards. An order cancelled after
 * a partial match counts as canceled, not closed.
 */
export const orderStatuses = {
  Accepted: 'open',
  Placed: 'open',
  'Partially Matched': 'open',
  'Fully Matched': 'closed',
  Cancelled: 'canceled',
  'Partially Cancelled': 'canceled',
  Failed: 'rejected',
};

export const transactionTypes = { Withdraw: 'withdrawal', Deposit: 'deposit' };

export const transactionStatuses = {
  Accepted: 'pending',
  'Pending Authorization': 'pending',
  Complete: 'ok',
  Cancelled: 'cancelled',
  Failed: 'failed',
};
