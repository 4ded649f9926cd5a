/*
 * Holds the fixed data of one exchange connector: endpoint paths, error texts, fees, page rules,
 * feature limits and translations of names. Nothing here sends a request; the tables are built
 * once, when the module loads. The list rules and the features partly state the same limits for
 * two uses, so a changed page size has to reach both.
 */
import { errorTable } from '../../base/errorTable.ts';
import { InvalidOrder, OnMaintenance, OrderNotFound } from '../../base/errors.ts';
import { spotOnlyFeatures } from '../../base/features.ts';

/**
 * Paths are grouped by access and then by HTTP method, so one path may stand in several lists, as
 * `orders` does under get, post and delete. Without `as const` the paths would widen to plain
 * strings and no types could be derived from them.
 */
export const api = {
  public: {
    get: [
      'currencies',
      'products',
      'products/{id}',
      'products/{id}/book',
      'products/{id}/candles',
      'products/{id}/stats',
      'products/{id}/ticker',
      'products/{id}/trades',
      'time',
      'products/spark-lines',
      'products/volume-summary',
    ],
  },
  private: {
    get: [
      'address-book',
      'accounts',
      'accounts/{id}',
      'accounts/{id}/holds',
      'accounts/{id}/ledger',
      'accounts/{id}/transfers',
      'coinbase-accounts',
      'fills',
      'funding',
      'fees',
      'margin/profile_information',
      'margin/buying_power',
      'margin/withdrawal_power',
      'margin/withdrawal_power_all',
      'margin/exit_plan',
      'margin/liquidation_history',
      'margin/position_refresh_amounts',
      'margin/status',
      'oracle',
      'orders',
      'orders/{id}',
      'orders/client:{client_oid}',
      'otc/orders',
      'payment-methods',
      'position',
      'profiles',
      'profiles/{id}',
      'reports/{report_id}',
      'transfers',
      'transfers/{transfer_id}',
      'users/self/exchange-limits',
      'users/self/hold-balances',
      'users/self/trailing-volume',
      'withdrawals/fee-estimate',
      'conversions/{conversion_id}',
      'conversions',
      'conversions/fees',
      'loans/lending-overview',
      'loans/lending-overview-xm',
      'loans/loan-preview',
      'loans/loan-preview-xm',
      'loans/repayment-preview',
      'loans/repayment-preview-xm',
      'loans/interest/{loan_id}',
      'loans/interest/history/{loan_id}',
      'loans/interest',
      'loans/assets',
      'loans',
    ],
    post: [
      'conversions',
      'deposits/coinbase-account',
      'deposits/payment-method',
      'coinbase-accounts/{id}/addresses',
      'funding/repay',
      'orders',
      'position/close',
      'profiles',
      'profiles/margin-transfer',
      'profiles/transfer',
      'reports',
      'withdrawals/coinbase',
      'withdrawals/coinbase-account',
      'withdrawals/crypto',
      'withdrawals/payment-method',
      'loans/open',
      'loans/repay-interest',
      'loans/repay-principal',
    ],
    delete: ['orders', 'orders/client:{client_oid}', 'orders/{id}'],
    put: ['profiles/{id}/deactivate', 'profiles/{id}'],
  },
} as const;

/**
 * The two halves run in opposite directions: in `exact` the name of an error leads to its texts,
 * in `broad` a text leads to the error class. A new broad entry therefore needs its class imported
 * above, an exact one only the name.
 */
export const exceptions = {
  exact: errorTable({
    InsufficientFunds: ['Insufficient funds'],
    OrderNotFound: ['NotFound'],
    AuthenticationError: ['Invalid API Key', 'invalid signature', 'Invalid Passphrase'],
    InvalidOrder: ['Invalid order id', 'Product not found'],
    RateLimitExceeded: ['Private rate limit exceeded'],
    PermissionDenied: ['Trading pair not available'],
  }),
  broad: {
    'Order already done': OrderNotFound,
    'order not found': OrderNotFound,
    'price too small': InvalidOrder,
    'price too precise': InvalidOrder,
    'under maintenance': OnMaintenance,
    'size is too small': InvalidOrder,
    'Cancel only mode': OnMaintenance,
  },
};

/**
 * Trading fees are fractions of the traded value: an order of 1000 costs 4 as maker and 6 as
 * taker. Funding fees are flat amounts in the currency itself, so a USD withdrawal costs 25
 * whatever its size.
 */
export const fees = {
  trading: { tierBased: true, percentage: true, maker: 0.004, taker: 0.006 },
  funding: {
    tierBased: false,
    percentage: false,
    withdraw: { BCH: 0, BTC: 0, LTC: 0, ETH: 0, EUR: 0.15, USD: 25 },
    deposit: { BCH: 0, BTC: 0, LTC: 0, ETH: 0, EUR: 0.15, USD: 10 },
  },
};

/**
 * Shared by the list rules and the features below. The 300 of `fetchOHLCV` is written out in both
 * places instead and must be changed in both.
 */
const MOST_RECORDS = 100;

/** Whether orders are chosen by their first time or by their last is not told. */
const ofOrders = { most: MOST_RECORDS, picks: 'since', days: Infinity, ofChanges: true };

/**
 * One object serves three methods, so a change here reaches all of them. Unlike orders, transfers
 * can also be picked by `until`.
 */
const transfers = { most: MOST_RECORDS, picks: 'since until', days: Infinity, endsOnly: true };

/** Lists begin with the latest record. */
export const listRules = {
  fetchClosedOrders: ofOrders,
  fetchDeposits: transfers,
  fetchDepositsWithdrawals: transfers,
  fetchLedger: { most: MOST_RECORDS, picks: 'since', days: Infinity },
  fetchMyTrades: { most: MOST_RECORDS, picks: 'since', days: Infinity },
  fetchOHLCV: { most: 300 },
  // Among them stand orders that are done, but not settled.
  fetchOpenOrders: { most: MOST_RECORDS, picks: 'kind' },
  fetchOrders: ofOrders,
  fetchOrderTrades: { least: Infinity, most: Infinity },
  fetchTrades: { most: 1000, picks: 'since until' },
  fetchWithdrawals: transfers,
};

/**
 * The 100000 days are more than 270 years, so in practice age sets no bound.
 */
const history = { limit: MOST_RECORDS, daysBack: 100000, untilDays: 100000 };

/**
 * Where `history` is spread, it comes first, so that a method can add to it or override it, as
 * `fetchClosedOrders` does with its one day for canceled orders.
 */
export const features = spotOnlyFeatures({
  sandbox: true,
  createOrder: {
    triggerPrice: true,
    timeInForce: { IOC: true, FOK: true, PO: true, GTD: true },
    iceberg: true,
  },
  fetchMyTrades: { ...history, symbolRequired: true },
  fetchOrder: {},
  fetchOpenOrders: { limit: MOST_RECORDS },
  fetchOrders: history,
  fetchClosedOrders: { ...history, daysBackCanceled: 1 },
  fetchOHLCV: { limit: 300 },
});

/**
 * An id cannot be worked out from its code, as EGLD with `elrond` shows, so each network needs its
 * own entry. No id occurs twice, which keeps the table reversible.
 */
export const networks = {
  BTC: 'bitcoin',
  ETH: 'ethereum',
  SOL: 'solana',
  ARBONE: 'arbitrum',
  AVAXC: 'avacchain',
  MATIC: 'polygon',
  BASE: 'base',
  SUI: 'sui',
  OP: 'optimism',
  NEAR: 'near',
  APT: 'aptos',
  KAVA: 'kava',
  BLAST: 'blast',
  XLM: 'stellar',
  SEI: 'sei',
  ADA: 'cardano',
  CORE: 'coredao',
  ALGO: 'algorand',
  OSMO: 'osmosis',
  CELO: 'celo',
  HBAR: 'hedera',
  ZKSYNC: 'zksync',
  STX: 'stacks',
  XTZ: 'tezos',
  EGLD: 'elrond',
  LTC: 'litecoin',
  ATOM: 'cosmos',
  FIL: 'filecoin',
  DOT: 'polkadot',
  DOGE: 'dogecoin',
  XRP: 'ripple',
  DASH: 'dash',
};

/**
 * An order that is being canceled still counts as open, since it may yet be filled before the
 * cancellation takes effect. Four statuses share `open`, so the table cannot be read backwards.
 */
export const orderStatuses = {
  pending: 'open',
  active: 'open',
  open: 'open',
  done: 'closed',
  canceled: 'canceled',
  canceling: 'open',
};

/**
 * A conversion counts as a trade because it, too, swaps one currency for another.
 */
export const ledgerTypes = {
  transfer: 'transfer',
  match: 'trade',
  fee: 'fee',
  rebate: 'rebate',
  conversion: 'trade',
};
