/*
 * Holds the constant data that the exchange's classes look up: the endpoints, the error texts, the
 * rules for lists, the features, the candle lengths and the order type numbers. The request code
 * in `NdaxMarketData` and `NdaxOrders` depends on these values, so some of them have to change in
 * step with constants there.
 */
import { errorTable } from '../../base/errorTable.ts';
import { spotOnlyFeatures } from '../../base/features.ts';

/**
 * Endpoint functions are named by group, HTTP method and entry: 'GetProducts' under public get is
 * called as `publicGetGetProducts`, and 'SendOrder' under private post as `privatePostSendOrder`.
 * Renaming or moving an entry therefore breaks its callers. The group decides the method, not the
 * name: 'GetOrderHistoryByOrderId' is a POST. `as const` keeps the names as literal types.
 */
export const api = {
  public: {
    get: [
      'Activate2FA',
      'Authenticate2FA',
      'AuthenticateUser',
      'GetL2Snapshot',
      'GetLevel1',
      'GetValidate2FARequiredEndpoints',
      'LogOut',
      'GetTickerHistory',
      'GetProduct',
      'GetProducts',
      'GetInstrument',
      'GetInstruments',
      'Ping',
      'trades',
      'GetLastTrades',
      'SubscribeLevel1',
      'SubscribeLevel2',
      'SubscribeTicker',
      'SubscribeTrades',
      'SubscribeBlockTrades',
      'UnsubscribeBlockTrades',
      'UnsubscribeLevel1',
      'UnsubscribeLevel2',
      'UnsubscribeTicker',
      'UnsubscribeTrades',
      'Authenticate',
    ],
  },
  private: {
    get: [
      'GetUserAccountInfos',
      'GetUserAccounts',
      'GetUserAffiliateCount',
      'GetUserAffiliateTag',
      'GetUserConfig',
      'GetAllUnredactedUserConfigsForUser',
      'GetUnredactedUserConfigByKey',
      'GetUserDevices',
      'GetUserReportTickets',
      'GetUserReportWriterResultRecords',
      'GetAccountInfo',
      'GetAccountPositions',
      'GetAllAccountConfigs',
      'GetTreasuryProductsForAccount',
      'GetAccountTrades',
      'GetAccountTransactions',
      'GetOpenTradeReports',
      'GetAllOpenTradeReports',
      'GetTradesHistory',
      'GetOpenOrders',
      'GetOpenQuotes',
      'GetOrderFee',
      'GetOrderHistory',
      'GetOrdersHistory',
      'GetOrderStatus',
      'GetOmsFeeTiers',
      'GetAccountDepositTransactions',
      'GetAccountWithdrawTransactions',
      'GetAllDepositRequestInfoTemplates',
      'GetDepositInfo',
      'GetDepositRequestInfoTemplate',
      'GetDeposits',
      'GetDepositTicket',
      'GetDepositTickets',
      'GetOMSWithdrawFees',
      'GetWithdrawFee',
      'GetWithdraws',
      'GetWithdrawTemplate',
      'GetWithdrawTemplateTypes',
      'GetWithdrawTicket',
      'GetWithdrawTickets',
    ],
    post: [
      'AddUserAffiliateTag',
      'CancelUserReport',
      'RegisterNewDevice',
      'SubscribeAccountEvents',
      'UpdateUserAffiliateTag',
      'GenerateTradeActivityReport',
      'GenerateTransactionActivityReport',
      'GenerateTreasuryActivityReport',
      'ScheduleTradeActivityReport',
      'ScheduleTransactionActivityReport',
      'ScheduleTreasuryActivityReport',
      'CancelAllOrders',
      'CancelOrder',
      'CancelQuote',
      'CancelReplaceOrder',
      'CreateQuote',
      'ModifyOrder',
      'SendOrder',
      'SubmitBlockTrade',
      'UpdateQuote',
      'CancelWithdraw',
      'CreateDepositTicket',
      'CreateWithdrawTicket',
      'SubmitDepositTicketComment',
      'SubmitWithdrawTicketComment',
      'GetOrderHistoryByOrderId',
    ],
  },
} as const;

/**
 * AuthenticationError stands in both halves: under exact for a short fixed text, under broad for
 * the sentence that asks for a 2FA code.
 */
export const errorTexts = {
  exact: errorTable({
    AuthenticationError: ['Not Authorized'],
    InsufficientFunds: ['Not_Enough_Funds'],
    OrderNotFound: ['Resource Not Found'],
  }),
  broad: errorTable({
    BadSymbol: ['Invalid InstrumentId'],
    AuthenticationError: ['This endpoint requires 2FACode along with the payload'],
  }),
};

/**
 * Shared by open orders and, through `payments`, by deposits and withdrawals, so a change here
 * reaches all three.
 */
const ofAnyLength = { most: Infinity, picks: 'until' };
/** They come all at once. */
const payments = { ...ofAnyLength, page: Infinity };
/** Since a time, all come at once. */
const wholeSince = { usual: 1000, picks: 'until', page: Infinity };
/**
 * Orders and own trades share one rule because `historyRequest` builds both requests: a depth
 * without a start, or a start without a depth.
 */
export const listRules = {
  fetchOrders: wholeSince,
  fetchOpenOrders: ofAnyLength,
  fetchMyTrades: wholeSince,
  fetchOHLCV: { days: Infinity, unit: 1000 },
  fetchTrades: { usual: 200, picks: 'since until' },
  fetchLedger: { usual: 1000, picks: 'code since until' },
  fetchDeposits: payments,
  fetchWithdrawals: payments,
};

/**
 * These entries mirror the order code. The trigger follows the last price because `orderTerms`
 * sends no other `PegPriceType`, and IOC and FOK are the two keys of `immediateTimes`. A new time
 * in force needs both places.
 */
export const features = spotOnlyFeatures({
  sandbox: true,
  createOrder: {
    triggerPrice: true,
    triggerPriceType: { last: true, mark: false, index: false },
    timeInForce: { IOC: true, FOK: true },
    iceberg: true,
  },
  fetchMyTrades: { limit: 100, daysBack: 100000, untilDays: 100000 },
  fetchOrder: {},
  fetchOpenOrders: {},
  fetchOrders: {},
  fetchOHLCV: {},
});

/** In seconds; a month has 28 days here. */
export const timeframes = {
  '1m': '60',
  '5m': '300',
  '15m': '900',
  '30m': '1800',
  '1h': '3600',
  '2h': '7200',
  '4h': '14400',
  '6h': '21600',
  '12h': '43200',
  '1d': '86400',
  '1w': '604800',
  '1M': '2419200',
  '4M': '9676800',
};

/**
 * The order code tests these numbers directly: 2 allows IOC and FOK, 3 and 4 need a stop price,
 * and 3 to 6 follow the last price. They cannot be renumbered here alone. `orderTypes` below adds
 * each number as a key to itself, so 'StopLimit' and '4' both lead to 4.
 */
const namedTypes = {
  Market: 1,
  Limit: 2,
  StopMarket: 3,
  StopLimit: 4,
  TrailingStopMarket: 5,
  TrailingStopLimit: 6,
  BlockTrade: 7,
};

/** A type is known by its name and by its number. */
export const orderTypes = {
  ...namedTypes,
  ...Object.fromEntries(Object.values(namedTypes).map((number) => [number, number])),
};
