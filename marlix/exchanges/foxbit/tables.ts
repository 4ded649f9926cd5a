/*
 * Holds one exchange's settings as plain data, built once when the module loads: routes, error
 * codes, list limits, features, and the tables that turn the exchange's own words into the
 * library's. Nothing here makes a call or keeps changing state. The two helpers take compact
 * descriptions for errors and market features, while the other tables are ready for direct lookup.
 * Some entries share one object, so they must be treated as read-only.
 */
import { errorTable } from '../../base/errorTable.ts';
import { marketFeatures } from '../../base/features.ts';

/**
 * Keys nest by group, access, HTTP method and path, with braces marking the parts of a path to
 * fill in. The const assertion keeps paths and numbers as literal types but freezes nothing at run
 * time.
 */
export const api = {
  v3: {
    public: {
      get: {
        currencies: 5,
        markets: 5,
        'markets/ticker/24hr': 60,
        'markets/{market}/orderbook': 6,
        'markets/{market}/candlesticks': 12,
        'markets/{market}/trades/history': 12,
        'markets/{market}/ticker/24hr': 15,
      },
    },
    private: {
      get: {
        accounts: 2,
        'accounts/{symbol}/transactions': 60,
        orders: 2,
        'orders/by-order-id/{id}': 2,
        trades: 6,
        'deposits/address': 10,
        deposits: 10,
        withdrawals: 10,
        'me/fees/trading': 60,
      },
      post: { orders: 2, 'orders/batch': 7.5, 'orders/cancel-replace': 3, withdrawals: 10 },
      put: { 'orders/cancel': 2 },
    },
  },
  status: { public: { get: { status: 30 } } },
} as const;

/**
 * Codes are separated by spaces under the error they raise. Each code stands under one error only,
 * so a new one must not repeat a code listed elsewhere.
 */
export const errorCodes = errorTable({
  BadRequest: '400 404 2004 4001 4005',
  RateLimitExceeded: '429 4011',
  AuthenticationError: '2001 2002 2003',
  PermissionDenied: '2005 3001 3002 4009',
  AccountSuspended: '3003',
  InsufficientFunds: '4002',
  InvalidOrder: '4003 4008 5004 5005 5006',
  BadSymbol: '4004',
  ExchangeNotAvailable: '5001',
  OnMaintenance: '5002 5003',
});

/**
 * Seven rules below point to this same object, so changing it through one would change them all.
 */
const page = { most: 100, picks: 'until' };
export const listRules = {
  fetchOrders: page,
  fetchOrdersByStatus: page,
  fetchOpenOrders: page,
  fetchClosedOrders: page,
  fetchCanceledOrders: page,
  fetchMyTrades: page,
  fetchLedger: page,
  fetchDeposits: { most: 100, picks: 'code until' },
  fetchWithdrawals: { most: 100, picks: 'code until' },
  fetchTransactions: { most: 100, picks: 'kind' },
  fetchTrades: { most: 200, days: Infinity, unit: 1000, turns: { page: 'page' } },
  fetchOHLCV: { most: 500 },
};

const recent = { limit: 100, daysBack: 90 };
/**
 * The spread copies the limit of 100 and the 90 days into a new object, leaving the shorter set
 * without untilDays. Order matters in such spreads: fetchOrder puts its limit of 1 last, so it
 * replaces 100.
 */
const history = { ...recent, untilDays: 10000 };
export const features = {
  spot: marketFeatures({
    createOrder: {
      triggerPrice: true,
      triggerPriceType: { last: true, mark: false, index: false },
      timeInForce: { GTC: true, FOK: true, IOC: true, PO: true },
      selfTradePrevention: { expire_maker: true, expire_taker: true, expire_both: true, none: true },
      icebergAmount: false,
    },
    createOrders: { max: 5 },
    fetchMyTrades: { ...history, symbolRequired: true },
    fetchOrder: { ...recent, limit: 1 },
    fetchOpenOrders: recent,
    fetchOrders: { ...history, marginMode: true },
    fetchClosedOrders: { ...history, marginMode: true, daysBackCanceled: 90 },
    fetchOHLCV: { limit: 500 },
  }),
};

/**
 * Maps each timeframe to itself, so '1h' gives '1h'. Case must be kept, since '1m' and '1M' are
 * separate keys.
 */
export const timeframes = Object.fromEntries(
  '1m 5m 15m 30m 1h 2h 4h 6h 12h 1d 1w 2w 1M'.split(' ').map((timeframe) => [timeframe, timeframe]),
);

/**
 * An id can't be had by lowercasing its key: ETH gives 'erc20' and BEP20 gives 'bsc'.
 */
export const networks = {
  ALGO: 'algorand',
  ARBITRUM: 'arbitrum',
  AVAX: 'avalanchecchain',
  BTC: 'bitcoin',
  BCH: 'bitcoincash',
  BEP20: 'bsc',
  ADA: 'cardano',
  ATOM: 'cosmos',
  DOGE: 'dogecoin',
  ETH: 'erc20',
  HBAR: 'hedera',
  LTC: 'litecoin',
  NEAR: 'near',
  OPTIMISM: 'optimism',
  DOT: 'polkadot',
  MATIC: 'polygon',
  XRP: 'ripple',
  SOL: 'solana',
  STX: 'stacks',
  XLM: 'stellar',
  XTZ: 'tezos',
  TRC20: 'trc20',
};

export const serviceStatuses = { NORMAL: 'ok', UNDER_MAINTENANCE: 'maintenance' };

export const orderTypes = ['LIMIT', 'MARKET', 'STOP_MARKET', 'STOP_LIMIT', 'INSTANT'];
/**
 * Derived by exclusion, so a type added to the list above also becomes editable unless it is
 * filtered out here.
 */
export const editableTypes = orderTypes.filter((type) => type !== 'STOP_LIMIT');
export const waitingTypes = { LIMIT: 'STOP_LIMIT', MARKET: 'STOP_MARKET' };

/**
 * Several statuses fold into one, so the original can't be recovered: three of them give 'open'.
 */
export const orderStatuses = {
  PARTIALLY_CANCELED: 'open',
  ACTIVE: 'open',
  PARTIALLY_FILLED: 'open',
  FILLED: 'closed',
  PENDING_CANCEL: 'canceled',
  CANCELED: 'canceled',
};

/**
 * Both spellings, CANCELLED and CANCELED, are keys and give the same result.
 */
export const transactionStatuses = {
  SUBMITTING: 'pending',
  SUBMITTED: 'pending',
  REJECTED: 'failed',
  CANCELLED: 'canceled',
  ACCEPTED: 'ok',
  WARNING: 'pending',
  UNBLOCKED: 'pending',
  BLOCKED: 'pending',
  PROCESSING: 'pending',
  CANCELED: 'canceled',
  FAILED: 'failed',
  DONE: 'ok',
};

/**
 * Deposits and withdrawals both become 'transaction', so the mapped type doesn't tell the
 * direction.
 */
export const ledgerTypes = {
  DEPOSITING: 'transaction',
  WITHDRAWING: 'transaction',
  TRADING: 'trade',
  INTERNAL_TRANSFERING: 'transfer',
  OTHERS: 'transaction',
};
