/*
 * Describes an exchange as plain data: the calls it supports, its endpoints by group, its error
 * codes, its default options and its words for orders. The first tables are settings. The last
 * ones are lookups for reading answers: the exchange's word for an order's type, duration or state
 * is the key, and the common word is the value. The tables are built once, when the module loads,
 * and `options` takes its chain from `chainIds`, which therefore has to stand before it.
 */
import { lacks, supports } from '../../base/capabilities.ts';
import { errorTable } from '../../base/errorTable.ts';

/**
 * A call belongs in just one of the two lists: they are spread in order, so for a name in both the
 * later one, `lacks`, would win. Near names differ in support: `fetchFundingRates` is there but
 * `fetchFundingRate` is not, and `cancelAllOrders` but not `cancelOrders`.
 */
export const has = {
  ...supports(`
    swap addMargin cancelAllOrders cancelAllOrdersAfter cancelOrder createOrder createSubAccount editOrder
    fetchAccounts fetchBalance fetchClosedOrders fetchCurrencies fetchDeposits fetchFundingRates
    fetchMarkets fetchMyTrades fetchOHLCV fetchOpenOrders fetchOrderBook fetchPosition fetchPositions
    fetchStatus fetchTicker fetchTickers fetchTime fetchTransfers fetchWithdrawals reduceMargin sandbox
    setLeverage setMargin setMarginMode transfer withdraw`),
  ...lacks(`
    spot margin future option borrowCrossMargin borrowIsolatedMargin borrowMargin cancelOrders
    cancelOrdersForSymbols closeAllPositions closePosition createMarketBuyOrderWithCost
    createMarketOrderWithCost createMarketSellOrderWithCost createOrders createPostOnlyOrder
    createReduceOnlyOrder createStopOrder createTriggerOrder fetchAllGreeks fetchBorrowInterest
    fetchBorrowRate fetchBorrowRateHistories fetchBorrowRateHistory fetchBorrowRates
    fetchBorrowRatesPerSymbol fetchCanceledAndClosedOrders fetchCanceledOrders fetchCrossBorrowRate
    fetchCrossBorrowRates fetchDepositAddress fetchDepositAddresses fetchDepositWithdrawFee
    fetchDepositWithdrawFees fetchFundingHistory fetchFundingRate fetchFundingRateHistory fetchGreeks
    fetchIndexOHLCV fetchIsolatedBorrowRate fetchIsolatedBorrowRates fetchLedger fetchLeverage
    fetchLeverageTiers fetchLiquidations fetchMarginMode fetchMarketLeverageTiers fetchMarkOHLCV
    fetchMyLiquidations fetchOpenInterest fetchOpenInterestHistory fetchOpenInterests fetchOption
    fetchOptionChain fetchOrder fetchOrders fetchOrderTrades fetchPositionMode fetchPositionsRisk
    fetchPremiumIndexOHLCV fetchTrades fetchTradingFee fetchTradingFees fetchTransfer fetchVolatilityHistory
    fetchWithdrawal repayCrossMargin repayIsolatedMargin setPositionMode`),
};

/**
 * `as const` keeps each path as a literal type instead of a plain string, so types can be derived
 * from the table. The group does not follow from the HTTP method: `sendTx` and `sendTxBatch` are
 * posts in the public group.
 */
export const api = {
  root: { get: ['', 'info'] },
  public: {
    get: [
      'account',
      'accountsByL1Address',
      'apikeys',
      'exchangeStats',
      'assetDetails',
      'orderBookDetails',
      'orderBookOrders',
      'orderBooks',
      'recentTrades',
      'blockTxs',
      'nextNonce',
      'tx',
      'txFromL1TxHash',
      'txs',
      'announcement',
      'block',
      'blocks',
      'currentHeight',
      'candles',
      'fundings',
      'fastbridge/info',
      'funding-rates',
      'withdrawalDelay',
    ],
    post: ['sendTx', 'sendTxBatch'],
  },
  private: {
    get: [
      'accountLimits',
      'accountMetadata',
      'pnl',
      'l1Metadata',
      'liquidations',
      'positionFunding',
      'publicPoolsMetadata',
      'accountActiveOrders',
      'accountInactiveOrders',
      'export',
      'trades',
      'accountTxs',
      'deposit/history',
      'transfer/history',
      'withdraw/history',
      'referral/points',
      'transferFeeInfo',
    ],
    post: ['changeAccountTier', 'notification/ack'],
  },
} as const;

/**
 * The long run under `InvalidOrder` skips 21728 and 21739 because these have a more exact class of
 * their own. Keep each code under one class when adding to the run.
 */
export const errorCodes = errorTable({
  AuthenticationError: '21109 21120',
  DuplicateOrderId: '21728',
  InsufficientFunds: '21301 21304 21305 21508 21739',
  InvalidNonce: '21104 21105',
  InvalidOrder: `
    21600 21601 21602 21603 21604 21605 21606 21607 21608 21611 21612 21613 21614 21700 21701 21702 21703
    21704 21705 21706 21707 21708 21709 21710 21711 21712 21713 21714 21715 21716 21717 21718 21719 21720
    21721 21722 21723 21724 21725 21726 21727 21729 21730 21731 21732 21733 21734 21735 21736 21737
    21738 21740 21901 21902 21903 21904 21905 21906`,
  RateLimitExceeded: '21506 23000 23001 23002 23003 23004',
});

/**
 * `options` copies the number of `main` at load time, so a later change to this object does not
 * reach it.
 */
export const chainIds = { main: 304, test: 300 };

/**
 * The two token times work together: a token made at second 0 lasts until 28800, and with 60
 * seconds to be left it is used until 28740 at the latest.
 */
export const options = {
  defaultType: 'swap',
  chainId: chainIds.main,
  // Without it, the first account of the wallet.
  accountIndex: undefined,
  // 3 to 254; without it, 254.
  apiKeyIndex: undefined,
  // The files of the exchange's signing module and of Go's runtime script.
  libraryPath: undefined,
  wasmExecPath: undefined,
  // False stops the approval and the fee of the integrator, who has no default.
  builderFee: true,
  integratorAccountIndex: undefined,
  integratorTakerFee: 1000,
  integratorMakerFee: 1000,
  // In seconds: how long a token lasts, and how much of that must be left for it to be used.
  authDeadlineExpiry: 28800,
  authDeadlineMinimumRemaining: 60,
};

/**
 * `linear` takes over the block above by its name, `default`. `GTD` is false in keeping with
 * `timesInForce`, which reads the exchange's good-till-time as `GTC`.
 */
export const features = {
  default: {
    sandbox: true,
    createOrder: {
      timeInForce: { IOC: true, FOK: false, PO: true, GTD: false },
      leverage: false,
      marketBuyRequiresPrice: false,
      marketBuyByCost: false,
      selfTradePrevention: false,
      trailing: false,
      iceberg: false,
    },
  },
  swap: { linear: { extends: 'default' }, inverse: undefined },
};

/** In the order of their codes. */
export const orderTypeNames = [
  'limit',
  'market',
  'stop-loss',
  'stop-loss-limit',
  'take-profit',
  'take-profit-limit',
  'twap',
  'twap-sub',
  'liquidation',
];
/**
 * Each of these names is a key of `timesInForce`, so a new name here needs an entry there too.
 */
export const timeInForceNames = ['immediate-or-cancel', 'good-till-time', 'post-only'];

/**
 * Has no keys for `limit`, `market` and `twap`, which are common words already; a lookup of those
 * finds nothing here. A `stop-loss` thus counts as a market order, and a `stop-loss-limit` as a
 * limit order.
 */
export const orderTypes = {
  'stop-loss': 'market',
  'stop-loss-limit': 'limit',
  'take-profit': 'market',
  'take-profit-limit': 'limit',
  'twap-sub': 'twap',
  liquidation: 'market',
};

/**
 * The end time of a good-till-time order is lost in this step, since `GTC` says nothing of an
 * expiry.
 */
export const timesInForce = { 'immediate-or-cancel': 'IOC', 'good-till-time': 'GTC', 'post-only': 'PO' };

/**
 * The whole word decides, not its beginning: of the states that start with `canceled`, two mean
 * `rejected` and one means `expired`. A new reason for canceling needs its own row.
 */
export const orderStatuses = {
  'in-progress': 'open',
  pending: 'open',
  open: 'open',
  filled: 'closed',
  canceled: 'canceled',
  'canceled-post-only': 'canceled',
  'canceled-reduce-only': 'canceled',
  'canceled-too-much-slippage': 'canceled',
  'canceled-not-enough-liquidity': 'canceled',
  'canceled-self-trade': 'canceled',
  'canceled-oco': 'canceled',
  'canceled-child': 'canceled',
  'canceled-liquidation': 'canceled',
  'canceled-invalid-balance': 'canceled',
  'canceled-position-not-allowed': 'rejected',
  'canceled-margin-not-allowed': 'rejected',
  'canceled-expired': 'expired',
};
