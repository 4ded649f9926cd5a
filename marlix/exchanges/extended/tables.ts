/*
 * Holds the constant data that describes the exchange: endpoint paths, error codes, rules for list
 * methods, timeframes and default options. There is no logic here beyond building the error table
 * and deriving some list rules from others by spreading. Several rules are shared objects, so a
 * change to one reaches each method that uses it.
 */
import { errorTable } from '../../base/errorTable.ts';

/**
 * The nesting gives an operation its name: `v1`, `private`, `get` and `user/orders/{id}` make
 * `v1PrivateGetUserOrdersId`. Changing a path therefore changes the method that callers must use.
 * `as const` keeps the paths as literal types instead of plain strings.
 */
export const api = {
  v1: {
    public: {
      get: [
        'info/markets',
        'info/assets',
        'info/assets/{asset}/price',
        'info/markets/{market}/stats',
        'info/markets/{market}/orderbook',
        'info/markets/{market}/trades',
        'info/candles/{market}/{candleType}',
        'info/{market}/funding',
        'info/{market}/open-interests',
        'info/builder/dashboard',
      ],
    },
    private: {
      get: [
        'user/accounts',
        'user/account/info',
        'user/balance',
        'user/spot/balances',
        'user/assetOperations',
        'user/positions',
        'user/positions/history',
        'user/orders',
        'user/orders/history',
        'user/orders/{id}',
        'user/orders/external/{externalId}',
        'user/trades',
        'user/funding/history',
        'user/rebates/stats',
        'user/leverage',
        'user/fees',
        'user/bridge/config',
        'user/bridge/quote',
        'user/affiliate',
        'user/referrals/status',
        'user/referrals/links',
        'user/referrals/dashboard',
        'user/rewards/earned',
        'user/rewards/leaderboard/stats',
        'portfolio/charts/equities',
        'portfolio/charts/pnl',
        'vault/public/performance',
        'vault/public/summary',
        'builder/trades',
      ],
      post: [
        'user/order',
        'user/order/massCancel',
        'user/deadmanswitch',
        'user/bridge/quote',
        'user/withdrawal',
        'user/transfer',
        'user/referrals/use',
        'user/referrals',
      ],
      put: ['user/referrals'],
      patch: ['user/leverage'],
      delete: ['user/order/{id}', 'user/order'],
    },
  },
} as const;

/**
 * Codes stand under the exception they lead to, parted by white space: both 404 and 1142 belong to
 * `OrderNotFound`.
 */
export const errorCodes = errorTable({
  InvalidOrder: `
    1000 1001 1002 1003 1004 1005 1008 1009 1011 1012 1013 1014 1049 1050 10501 1052 1053 1100 1101 1102
    1120 1121 1122 1123 1124 1125 1126 1127 1128 1129 1130 1131 1132 1133 1135 1136 1137 1138 1139 1141
    1143 1144 1145 1146 1147 1148 1500`,
  DuplicateOrderId: '1134',
  InsufficientFunds: '1140',
  OrderNotFound: '404 1142',
  ExchangeNotAvailable: '1006',
  OnMaintenance: '1010',
  BadRequest: '1600 1601 1602 1604 1605 1607 1608 1650 1700 1701 1703 1704',
});

export const MOST_RECORDS = 10000;

const turns = { cursor: 'cursor', from: 'cursor' };
/** All movements of money are one list, in pages of 50. */
const movements = { most: 50, picks: 'code since until', turns };
/**
 * Here a page is as large as the largest limit.
 */
const ofAccount = { most: MOST_RECORDS, page: MOST_RECORDS, picks: 'since until', turns };
/**
 * Differs from `ofAccount` only in `picks`: the spread comes first, so "kind" replaces "since
 * until" and does not join it.
 */
const ofOneState = { ...ofAccount, picks: 'kind' };
/** They take no limit. */
const ofAnyLength = { least: Infinity, most: Infinity, picks: 'until' };

/**
 * Keyed by method name. Five methods share `movements`, and `fetchPositionsHistory` is the one
 * that adds `turns` to the rule without a limit.
 */
export const listRules = {
  fetchCanceledOrders: ofOneState,
  fetchClosedOrders: ofOneState,
  fetchDeposits: movements,
  fetchFundingHistory: ofAccount,
  fetchFundingRateHistory: { most: MOST_RECORDS, page: MOST_RECORDS, days: Infinity },
  fetchLedger: movements,
  fetchMyTrades: ofAccount,
  fetchOHLCV: { most: MOST_RECORDS },
  fetchOpenInterestHistory: { most: 300, days: Infinity },
  fetchOpenOrders: ofAnyLength,
  fetchOrders: ofAccount,
  fetchPositionsHistory: { ...ofAnyLength, turns },
  fetchTrades: ofAnyLength,
  fetchTransactions: movements,
  fetchTransfers: movements,
  fetchWithdrawals: movements,
};

/**
 * The values are ISO 8601 durations. A day is written as 24 hours and a month as 30 days, so `1M`
 * does not follow the calendar.
 */
export const timeframes = {
  '1m': 'PT1M',
  '5m': 'PT5M',
  '15m': 'PT15M',
  '30m': 'PT30M',
  '1h': 'PT1H',
  '2h': 'PT2H',
  '4h': 'PT4H',
  '8h': 'PT8H',
  '12h': 'PT12H',
  '1d': 'PT24H',
  '1w': 'P7D',
  '1M': 'P30D',
};

/**
 * Defaults; the rate is kept as text, the form that exact decimal arithmetic on strings takes.
 */
export const options = {
  // Every live order pays this rate to the builder, unless `builderFee` is false.
  builderFee: true,
  builderFeeRate: '0.0001',
  builderId: '257624',
};

/** The parameters in which `cancelOrders` takes a list of client ids. */
export const clientIdListNames = [
  'clientOrderIds',
  'client_order_ids',
  'externalOrderIds',
  'external_order_ids',
];
