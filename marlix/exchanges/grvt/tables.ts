/*
 * Holds the exchange's fixed data: endpoints, error codes, paging rules, timeframes, default
 * options and supported features. There is no logic here beyond building two of the tables with
 * helpers. Much of it is tied to other code by name alone, so a renamed key breaks its users
 * without any change to them. The options are also working state, since the session code writes to
 * them at run time.
 */
import { errorTable } from '../../base/errorTable.ts';
import { marketFeatures } from '../../base/features.ts';

/**
 * Group, verb and path together form the name of the method to call: `privateTrading`, `post` and
 * `full/v1/positions` give `privateTradingPostFullV1Positions`. A path that is changed or dropped
 * here takes its method with it.
 */
export const api = {
  privateEdge: { post: { 'auth/api_key/login': 100, 'auth/wallet/login': 100 } },
  publicMarket: {
    post: {
      'full/v1/instrument': 4,
      'full/v1/all_instruments': 4,
      'full/v1/instruments': 4,
      'full/v1/mini': 4,
      'full/v1/ticker': 4,
      'full/v1/currency': 12,
      'full/v1/margin_rules': 12,
      'full/v1/book': 12,
      'full/v1/trade': 12,
      'full/v1/trade_history': 12,
      'full/v1/kline': 12,
      'full/v1/funding': 12,
    },
  },
  privateTrading: {
    post: {
      'full/v1/create_order': 5,
      'full/v1/cancel_order': 5,
      'full/v1/order': 20,
      'full/v1/order_history': 20,
      'full/v1/open_orders': 20,
      'full/v1/fill_history': 20,
      'full/v1/positions': 20,
      'full/v1/cancel_all_orders': 50,
      'full/v1/cancel_on_disconnect': 100,
      'full/v1/transfer': 100,
      'full/v1/deposit_history': 100,
      'full/v1/transfer_history': 100,
      'full/v1/withdrawal': 100,
      'full/v1/withdrawal_history': 100,
      'full/v1/funding_payment_history': 40,
      'full/v1/get_sub_accounts': 40,
      'full/v1/account_summary': 40,
      'full/v1/account_history': 40,
      'full/v1/aggregated_account_summary': 40,
      'full/v1/funding_account_summary': 40,
      'full/v1/add_position_margin': 40,
      'full/v1/get_position_margin_limits': 40,
      'full/v1/set_position_config': 40,
      'full/v1/set_initial_leverage': 40,
      'full/v1/get_all_initial_leverage': 40,
      'full/v1/set_derisk_mm_ratio': 40,
      'full/v1/vault_burn_tokens': 40,
      'full/v1/vault_invest': 40,
      'full/v1/vault_investor_summary': 40,
      'full/v1/vault_redeem': 40,
      'full/v1/vault_redeem_cancel': 40,
      'full/v1/vault_view_redemption_queue': 40,
      'full/v1/vault_manager_investor_history': 40,
      'full/v1/authorize_builder': 40,
      'full/v1/get_authorized_builders': 40,
      'full/v1/builder_fill_history': 40,
    },
  },
} as const;

/**
 * Codes are grouped under the name of the error they raise, so 2080 ends as `InsufficientFunds`.
 * They are plain text parted by blanks, and the longer lists run over several lines, so line
 * breaks and indentation count as separators too.
 */
export const errorCodes = errorTable({
  AuthenticationError: '1000 2002',
  PermissionDenied: '1001 1008 1400 2000 2003 7007',
  OperationFailed: '4002 7002 7006 7100',
  BadRequest: '1003 1012 2005 2006 2007 2008 2100 2101 2104 2105 2107 2108 3021 3031 7501',
  OperationRejected: `
    1004 1009 2081 2083 2102 2103 2300 2301 2400 2401 2402 3004 3005 3006 4010 5000 5001 5002 5003 5004 5005
    6000 6100 7000 7003 7004 7101 7102 7103 7201 7450 7451 7452 7453 7454 7455 7500 7502 7503 7504`,
  RateLimitExceeded: '1006 2090',
  InvalidNonce: '2001 2004',
  InvalidOrder: `
    2010 2011 2020 2021 2030 2031 2032 2040 2041 2042 2050 2051 2062 2063 2064 2065 2070 2082 2110 2111
    2112 2113 2114 2115 2116 2117`,
  DuplicateOrderId: '2012',
  BadSymbol: '2060 2061 3000',
  InsufficientFunds: '2080 4000 7001 7005',
});

/**
 * The most records asked for in one request, used by each rule below that has a finite `most`.
 */
const PAGE_SIZE = 1000;

/** With a start, too, the exchange begins with the newest records. */
const anyRange = { most: PAGE_SIZE, days: Infinity, turns: { cursor: 'cursor', from: 'next' } };
/**
 * The variants copy `anyRange`, so a change there reaches all of them. The copy is shallow: they
 * share one `turns` object, which must not be modified through any of them.
 */
const newestFirst = { ...anyRange, picks: 'since' };
/**
 * Used for deposits, withdrawals and transfers.
 */
const ofAllKinds = { ...anyRange, picks: 'kind' };
/** Nobody tells whether they are chosen by their creation. */
const orders = { ...newestFirst, ofChanges: true };
/**
 * Keyed by method name; `fetchFundingHistory`, for example, passes its own name when it asks about
 * paging. Open orders have no upper bound and hence no cursor, and candles have a page size but no
 * cursor either.
 */
export const listRules = {
  fetchTrades: newestFirst,
  fetchOHLCV: { most: PAGE_SIZE },
  fetchFundingRateHistory: anyRange,
  fetchOpenOrders: { most: Infinity, picks: 'until' },
  fetchOrders: orders,
  fetchClosedOrders: orders,
  fetchMyTrades: newestFirst,
  fetchFundingHistory: newestFirst,
  fetchDeposits: ofAllKinds,
  fetchWithdrawals: ofAllKinds,
  fetchTransfers: ofAllKinds,
};

/**
 * Maps the unified names to the exchange's, '1h' to 'CI_1_H' for instance. Weeks go up to four,
 * and there is no entry for a month.
 */
export const timeframes = {
  '1m': 'CI_1_M',
  '3m': 'CI_3_M',
  '5m': 'CI_5_M',
  '15m': 'CI_15_M',
  '30m': 'CI_30_M',
  '1h': 'CI_1_H',
  '2h': 'CI_2_H',
  '4h': 'CI_4_H',
  '6h': 'CI_6_H',
  '8h': 'CI_8_H',
  '12h': 'CI_12_H',
  '1d': 'CI_1_D',
  '3d': 'CI_3_D',
  '5d': 'CI_5_D',
  '1w': 'CI_1_W',
  '2w': 'CI_2_W',
  '3w': 'CI_3_W',
  '4w': 'CI_4_W',
};

/**
 * Starting values; sign-in later adds `signInExpiration` and `userMainAccountId`. While
 * `accountId` is undefined, sign-in asks for the wallet's sub-accounts. ETH and ERC20 share the id
 * '1', so the reverse lookup would be ambiguous, and `networksById` settles it as ERC20. The
 * `builderRate` of 0.01 is signed as 100, after multiplication by 10000.
 */
export const options = {
  // The trading sub-account; filled at sign-in where the wallet has only one.
  accountId: undefined,
  networks: {
    ARBONE: '42161',
    AVAXC: '43114',
    BASE: '8453',
    BSC: '56',
    ETH: '1',
    ERC20: '1',
    OP: '10',
    SOL: '900',
    TRX: '728126428',
    ZKSYNCERA: '324',
    KAIA: '8217',
  },
  networksById: { '1': 'ERC20' },
  // False stops the authorisation and the fee of the `builder`, who has no default.
  builderFee: true,
  builderRate: 0.01,
};

/**
 * Linear swaps take over the default set by its name, and inverse ones are explicitly undefined.
 * The limits of 1000 are written out here and do not follow `PAGE_SIZE`, so a new page size has to
 * be entered in both places.
 */
export const features = {
  default: marketFeatures({
    sandbox: true,
    createOrder: {
      triggerPrice: true,
      triggerPriceType: { last: true, mark: true, index: true, median: true },
      triggerDirection: true,
      stopLossPrice: true,
      takeProfitPrice: true,
      timeInForce: { IOC: true, FOK: true, PO: true },
    },
    fetchMyTrades: { limit: 1000, daysBack: 1000, untilDays: 1000 },
    fetchOrder: {},
    fetchOpenOrders: {},
    fetchOrders: { limit: 1000 },
    fetchOHLCV: { limit: 1000 },
  }),
  swap: { linear: { extends: 'default' }, inverse: undefined },
};
