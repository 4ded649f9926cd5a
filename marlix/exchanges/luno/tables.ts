/*
 * Holds Luno's fixed data: endpoints, error codes, paging rules, features, candle lengths and the
 * words for sides and ledger entries. The exchange class puts most of it into its description and
 * reads `sides` and `ledgerTypes` directly while parsing. Paging rules and methods depend on each
 * other: cursors such as `isPage` and `earlierThanRow` are named here and handled there, so a
 * change on one side needs the other.
 */
import { errorTable } from '../../base/errorTable.ts';
import { spotOnlyFeatures } from '../../base/features.ts';

/**
 * A group lists its paths either as an array or as an object that gives each path a cost, and
 * marks `send` as moving money. Words in braces are filled from the parameters. `LunoApi` derives
 * its operations from the literal types that `as const` keeps.
 */
export const api = {
  exchange: { get: ['markets'] },
  exchangePrivate: { get: ['candles'] },
  public: { get: ['orderbook', 'orderbook_top', 'ticker', 'tickers', 'trades'] },
  private: {
    get: [
      'accounts/{id}/pending',
      'accounts/{id}/transactions',
      'balance',
      'beneficiaries',
      'send/networks',
      'fee_info',
      'funding_address',
      'listorders',
      'listtrades',
      'send_fee',
      'orders/{id}',
      'withdrawals',
      'withdrawals/{id}',
      'transfers',
    ],
    post: {
      accounts: 1,
      'address/validate': 1,
      postorder: 1,
      marketorder: 1,
      stoporder: 1,
      funding_address: 1,
      withdrawals: 1,
      send: { cost: 1, movesMoney: true },
      'oauth2/grant': 1,
      beneficiaries: 1,
    },
    put: ['accounts/{id}/name'],
    delete: ['withdrawals/{id}', 'beneficiaries/{id}'],
  },
} as const;

/**
 * The classes steer behavior too: `fetchCurrencies` gives an empty result for the codes of
 * `PermissionDenied` but throws on `ErrApiKeyRevoked`.
 */
export const errorCodes = errorTable({
  AuthenticationError: 'ErrApiKeyRevoked',
  PermissionDenied: 'ErrInsufficientPerms ErrUnauthorised',
  InsufficientFunds: 'ErrInsufficientFunds ErrInsufficientBalance',
  OrderNotFound: 'ErrOrderNotFound ErrCannotStopUnknownOrNonPendingOrder',
  DuplicateOrderId: 'ErrDuplicateClientOrderID',
  RateLimitExceeded: 'ErrTooManyRequests',
  OnMaintenance: 'ErrUnderMaintenance',
  ExchangeNotAvailable: 'ErrInternal',
});

/**
 * One object shared by three methods, which all send the same request with just an end time; a
 * change here affects all three.
 */
const orders = { most: 1000, picks: 'since', days: Infinity, endsOnly: true };
/** The exchange gives the newest orders and entries, and the trades of all from a time on. */
export const listRules = {
  fetchOrders: orders,
  fetchOpenOrders: orders,
  fetchClosedOrders: orders,
  fetchMyTrades: { most: 1000, turns: { cursor: 'after_seq', from: 'sequence', isOnward: true } },
  fetchLedger: {
    most: 1000,
    picks: 'since until',
    turns: { cursor: 'earlierThanRow', from: 'earlierThanRow' },
  },
  // Trades are kept for a day.
  fetchTrades: {
    most: 100,
    picks: 'until',
    kept: 1,
    using: { isPage: true },
    turns: { cursor: 'since', from: 'timestamp', isOnward: true },
  },
  fetchOHLCV: { most: 1000, picks: 'until' },
};

/**
 * Spread into two entries below and used as it is for `fetchOrders`.
 */
const history = { limit: 1000, daysBack: 100000 };
/**
 * Has to agree with the methods: `symbolRequired` with the required market in `fetchMyTrades`, and
 * the times in force with `durationAndParams`.
 */
export const features = spotOnlyFeatures({
  fetchCurrencies: { private: true },
  createOrder: { marketBuyByCost: true, timeInForce: { IOC: true, FOK: true, PO: true } },
  fetchMyTrades: { ...history, untilDays: 100000, symbolRequired: true },
  fetchOrder: {},
  fetchOpenOrders: { limit: 1000 },
  fetchOrders: history,
  fetchClosedOrders: { ...history, daysBackCanceled: 1 },
  fetchOHLCV: {},
});

/**
 * In seconds, as the candle request sends them: `3h` is 3 × 3600 = 10800.
 */
export const timeframes = {
  '1m': 60,
  '5m': 300,
  '15m': 900,
  '30m': 1800,
  '1h': 3600,
  '3h': 10800,
  '4h': 14400,
  '1d': 86400,
  '3d': 259200,
  '1w': 604800,
};

/**
 * The sides of limit orders (`ASK`, `BID`) and of market orders (`SELL`, `BUY`) in one table, for
 * orders and own trades alike.
 */
export const sides = { ASK: 'sell', SELL: 'sell', BID: 'buy', BUY: 'buy' };

/** By the first word of an entry's description. */
export const ledgerTypes = {
  Withdrawal: 'fee',
  Trading: 'fee',
  Payment: 'transaction',
  Sent: 'transaction',
  Deposit: 'transaction',
  Received: 'transaction',
  Released: 'released',
  Reserved: 'reserved',
  Sold: 'trade',
  Bought: 'trade',
  Failure: 'failed',
};
