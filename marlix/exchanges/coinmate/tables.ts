/*
 * Holds the fixed data of one exchange, with no request logic: endpoint paths, error texts, fees,
 * withdrawal operations, feature limits and the tables that turn exchange words into unified ones.
 * Some tables lean on others by name: an operation in `withdrawalMethods` is spelled from the
 * group, the verb and a path in `api`, so a path renamed in one has to be renamed in both.
 */
import { errorTable } from '../../base/errorTable.ts';
import { spotOnlyFeatures } from '../../base/features.ts';
import { feeTiers } from '../../base/feeTiers.ts';

/**
 * `as const` keeps the paths as literal types instead of plain strings. The path
 * 'bitcoinWithdrawal' under private and post is the operation `privatePostBitcoinWithdrawal`.
 */
export const api = {
  public: {
    get: ['orderBook', 'ticker', 'tickerAll', 'products', 'transactions', 'tradingPairs', 'system/time'],
  },
  private: {
    post: [
      'currencies',
      'balances',
      'bitcoinCashWithdrawal',
      'bitcoinCashDepositAddresses',
      'bitcoinDepositAddresses',
      'bitcoinWithdrawal',
      'bitcoinWithdrawalFees',
      'buyInstant',
      'buyLimit',
      'cancelOrder',
      'cancelOrderWithInfo',
      'createVoucher',
      'dashDepositAddresses',
      'dashWithdrawal',
      'ethereumWithdrawal',
      'ethereumDepositAddresses',
      'litecoinWithdrawal',
      'litecoinDepositAddresses',
      'openOrders',
      'order',
      'orderHistory',
      'orderById',
      'pusherAuth',
      'redeemVoucher',
      'replaceByBuyLimit',
      'replaceByBuyInstant',
      'replaceBySellLimit',
      'replaceBySellInstant',
      'rippleDepositAddresses',
      'rippleWithdrawal',
      'sellInstant',
      'sellLimit',
      'transactionHistory',
      'traderFees',
      'tradeHistory',
      'transfer',
      'transferHistory',
      'unconfirmedBitcoinDeposits',
      'unconfirmedBitcoinCashDeposits',
      'unconfirmedDashDeposits',
      'unconfirmedEthereumDeposits',
      'unconfirmedLitecoinDeposits',
      'unconfirmedRippleDeposits',
      'cancelAllOpenOrders',
      'withdrawVirtualCurrency',
      'virtualCurrencyDepositAddresses',
      'unconfirmedVirtualCurrencyDeposits',
      'adaWithdrawal',
      'adaDepositAddresses',
      'unconfirmedAdaDeposits',
      'solWithdrawal',
      'solDepositAddresses',
      'unconfirmedSolDeposits',
      'bankWireWithdrawal',
    ],
  },
} as const;

/**
 * The texts are kept letter for letter, down to the space that ends 'Minimum Order Size '.
 */
export const exceptions = {
  exact: errorTable({ OrderNotFound: ['No order with given ID'] }),
  broad: errorTable({
    InsufficientFunds: ['Not enough account balance available'],
    InvalidOrder: ['Incorrect order ID', 'Minimum Order Size ', 'max allowed precision'],
    RateLimitExceeded: ['TOO MANY REQUESTS'],
    AuthenticationError: ['Access denied.'],
  }),
};

/**
 * Rates are fractions: 0.006 takes 6 from a trade of 1000. A tier lists its threshold, taker rate
 * and maker rate; the first tier repeats the flat `taker` and `maker`, so these have to change
 * together. From 15000000 the maker rate is negative: on 100000 it comes to -40, a payment to the
 * maker.
 */
export const tradingFees = {
  tierBased: true,
  percentage: true,
  taker: 0.006,
  maker: 0.004,
  tiers: feeTiers([
    [0, 0.006, 0.004],
    [10000, 0.003, 0.002],
    [100000, 0.0023, 0.0012],
    [250000, 0.0021, 0.0009],
    [500000, 0.0018, 0.0005],
    [1000000, 0.0015, 0.0003],
    [3000000, 0.0012, 0.0002],
    [15000000, 0.001, -0.0004],
  ]),
};

/**
 * `withdrawalEndpoints` is derived from these values, so a currency added here widens that list
 * too.
 */
export const withdrawalMethods = {
  BTC: 'privatePostBitcoinWithdrawal',
  LTC: 'privatePostLitecoinWithdrawal',
  BCH: 'privatePostBitcoinCashWithdrawal',
  ETH: 'privatePostEthereumWithdrawal',
  XRP: 'privatePostRippleWithdrawal',
  DASH: 'privatePostDashWithdrawal',
  ADA: 'privatePostAdaWithdrawal',
  SOL: 'privatePostSolWithdrawal',
} as const;

/** All that the option `withdraw.methods` may name. */
export const withdrawalEndpoints = [
  ...Object.values(withdrawalMethods),
  'privatePostWithdrawVirtualCurrency',
] as const;

export const features = spotOnlyFeatures({
  createOrder: { iceberg: true, timeInForce: { IOC: true, PO: true } },
  fetchMyTrades: { limit: 1000, daysBack: 100000, untilDays: 100000 },
  fetchOrder: {},
  fetchOpenOrders: { symbolRequired: true },
  fetchOrders: { limit: 100, symbolRequired: true },
});

/**
 * A partly filled order still counts as open.
 */
export const orderStatuses = {
  FILLED: 'closed',
  CANCELLED: 'canceled',
  PARTIALLY_FILLED: 'open',
  OPEN: 'open',
};

/**
 * Three exchange types fall together as 'market', so this table cannot be read backwards.
 */
export const orderTypes = { LIMIT: 'limit', MARKET: 'market', INSTANT: 'market', QUICK: 'market' };

/**
 * Both spellings of a cancellation are listed. SENT is still 'pending'.
 */
export const transactionStatuses = {
  COMPLETED: 'ok',
  OK: 'ok',
  VERIFIED: 'ok',
  WAITING: 'pending',
  SENT: 'pending',
  CREATED: 'pending',
  NEW: 'pending',
  PENDING: 'pending',
  BEFORE_SEND: 'pending',
  CANCELED: 'canceled',
  CANCELLED: 'canceled',
  ERROR: 'failed',
};
