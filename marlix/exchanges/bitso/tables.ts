/*
 * Holds the fixed data for one exchange: endpoint paths with their request costs, and maps that
 * turn its error codes, statuses, networks and ledger types into the library's own terms. Nothing
 * here sends a request or keeps state. `MOST_RECORDS` feeds both the paging rules and the feature
 * limits, so those two stay in step when it changes. The names in `withdrawalMethods` mirror
 * `post` paths in `api`, so a renamed path needs its method name changed too.
 */
import { errorTable } from '../../base/errorTable.ts';
import { spotOnlyFeatures } from '../../base/features.ts';

/**
 * The `const` type parameter keeps each path as a literal type, and the cast carries those names
 * over, since `Object.fromEntries` alone would only promise arbitrary string keys. For example,
 * `atCost(0.11, ['orders', 'orders/{oid}'])` gives `{ orders: 0.11, 'orders/{oid}': 0.11 }`.
 */
const atCost = <const Path extends string>(cost: number, paths: Path[]) =>
  Object.fromEntries(paths.map((path) => [path, cost])) as { [Name in Path]: number };

/**
 * A public call weighs five times a private one, 0.55 against 0.11. Names in braces are
 * placeholders for parameters.
 */
export const api = {
  public: { get: atCost(0.55, ['available_books', 'ticker', 'order_book', 'trades', 'ohlc']) },
  private: {
    get: atCost(0.11, [
      'account_status',
      'balance',
      'fees',
      'fundings',
      'fundings/{fid}',
      'funding_destination',
      'kyc_documents',
      'ledger',
      'ledger/trades',
      'ledger/fees',
      'ledger/fundings',
      'ledger/withdrawals',
      'mx_bank_codes',
      'open_orders',
      'order_trades/{oid}',
      'orders',
      'orders/{oid}',
      'user_trades',
      'user_trades/{tid}',
      'withdrawals/',
      'withdrawals/{wid}',
    ]),
    post: atCost(0.11, [
      'bitcoin_withdrawal',
      'debit_card_withdrawal',
      'ether_withdrawal',
      'orders',
      'phone_number',
      'phone_verification',
      'phone_withdrawal',
      'spei_withdrawal',
      'ripple_withdrawal',
      'bcash_withdrawal',
      'litecoin_withdrawal',
    ]),
    delete: atCost(0.11, ['orders', 'orders/{oid}', 'orders/all']),
  },
} as const;

/**
 * Codes are text separated by spaces, and their leading zeros count: '0201' is a different key
 * from '201'.
 */
export const errorCodes = errorTable({
  AuthenticationError: '0201 0326',
  PermissionDenied: '0202 0213',
  InvalidNonce: '104 0206 0207',
  BadRequest: '0304',
  DuplicateOrderId: '0356',
  ExchangeNotAvailable: '0101 1000',
  InsufficientFunds: '0379 0601 0602',
  OrderNotFound: '0312',
  RateLimitExceeded: '0801 0802',
  RequestTimeout: '1003',
});

/**
 * Values are lengths in seconds, written as text: '4h' is 4 × 3600 = '14400'.
 */
export const timeframes = {
  '1m': '60',
  '5m': '300',
  '15m': '900',
  '30m': '1800',
  '1h': '3600',
  '4h': '14400',
  '12h': '43200',
  '1d': '86400',
  '1w': '604800',
};

/**
 * Precisions are step sizes, not counts of decimals: 0.01 means two places, and the default means
 * eight.
 */
export const options = {
  precision: { XRP: 0.000001, MXN: 0.01, TUSD: 0.01 },
  defaultPrecision: 0.00000001,
  networks: { TRC20: 'trx', ERC20: 'erc20', BEP20: 'bsc', BEP2: 'bep2' },
};

const MOST_RECORDS = 100;

/**
 * The cursor parameter has the same name for each history, but the record field that fills it
 * differs: `fid`, `eid` or `tid`.
 */
const behind = (id: string) => ({ cursor: 'marker', from: id });

/** Histories are paged by a `marker`, the id of a record, and know neither times nor currencies. */
export const listRules = {
  fetchDeposits: { most: MOST_RECORDS, picks: 'code since until', turns: behind('fid') },
  fetchLedger: { most: MOST_RECORDS, picks: 'code since until', turns: behind('eid') },
  fetchMyTrades: { most: MOST_RECORDS, picks: 'since until', turns: behind('tid') },
  fetchOpenOrders: { most: 500, picks: 'since until' },
  fetchTrades: { most: MOST_RECORDS, picks: 'since until', turns: behind('tid') },
};

/**
 * The 500 for open orders is written here and in `listRules`, so change both together.
 */
export const features = spotOnlyFeatures({
  // Triggers and times in force go only under the exchange's own names.
  createOrder: { triggerDirection: undefined },
  fetchMyTrades: { limit: MOST_RECORDS, symbolRequired: true },
  fetchOrder: { symbolRequired: true },
  fetchOpenOrders: { limit: 500, symbolRequired: true },
  fetchOHLCV: { limit: 300 },
});

/** Each coin that can be withdrawn has an endpoint of its own. */
export const withdrawalMethods = {
  BTC: 'privatePostBitcoinWithdrawal',
  ETH: 'privatePostEtherWithdrawal',
  XRP: 'privatePostRippleWithdrawal',
  BCH: 'privatePostBcashWithdrawal',
  LTC: 'privatePostLitecoinWithdrawal',
} as const;

/**
 * Three texts for an unfinished order collapse into 'open', and 'cancelled' loses an l to match
 * the library's spelling.
 */
export const orderStatuses = {
  'partial-fill': 'open',
  'partially filled': 'open',
  queued: 'open',
  completed: 'closed',
  cancelled: 'canceled',
};
/**
 * A finished transaction is 'complete' here, while a finished order is 'completed', so the two
 * tables can't stand in for each other.
 */
export const transactionStatuses = {
  pending: 'pending',
  in_progress: 'pending',
  complete: 'ok',
  cancelled: 'canceled',
  failed: 'failed',
};
export const ledgerTypes = { funding: 'transaction', withdrawal: 'transaction', trade: 'trade', fee: 'fee' };
/**
 * Funding and withdrawal share the type 'transaction', so this table is what tells them apart. A
 * trade has no entry, and looking one up gives undefined.
 */
export const ledgerDirections = { funding: 'in', withdrawal: 'out', fee: 'out' };
