/*
 * Holds the fixed data of the exchange: what it can do, its endpoints, its error codes, the rules
 * for reading lists, the declared features and the names for client order ids. There is no control
 * flow here beyond the helpers that expand the compact texts when the module loads. Other classes
 * depend on these entries by name, so a changed path or key shows its effect far from here.
 * Several rules are built from one another by spreading, where the later entry wins.
 */
import { lacks, supports } from '../../base/capabilities.ts';
import { errorTable } from '../../base/errorTable.ts';
import { marketFeatures } from '../../base/features.ts';

/**
 * Each helper takes one text of names parted by white space, so a line break inside it means
 * nothing. The names in lacks are spread last: one that stood in both texts would end up as
 * lacking. Keep this in step with the methods of the classes when one is added or removed.
 */
export const has = {
  ...supports(`
    swap cancelAllOrders cancelOrder cancelOrders createOrder createOrders createStopOrder
    createTriggerOrder editOrder fetchAllGreeks fetchBalance fetchDeposits fetchFundingHistory
    fetchFundingRateHistory fetchGreeks fetchIndexOHLCV fetchLeverage fetchMarginMode fetchMarkets
    fetchMarkOHLCV fetchMyLiquidations fetchMyTrades fetchOHLCV fetchOpenInterest fetchOpenOrders fetchOrder
    fetchOrderBook fetchOrders fetchPosition fetchPositions fetchStatus fetchTicker fetchTickers fetchTime
    fetchTrades fetchTradingFee fetchTradingFees fetchTransfers fetchWithdrawals sandbox setLeverage
    setMarginMode`),
  ...lacks(`
    spot margin future option addMargin borrowCrossMargin borrowIsolatedMargin cancelAllOrdersAfter
    cancelOrdersForSymbols closeAllPositions closePosition createMarketBuyOrderWithCost
    createMarketOrderWithCost createMarketSellOrderWithCost createReduceOnlyOrder fetchAccounts
    fetchBorrowInterest fetchBorrowRateHistories fetchBorrowRateHistory fetchCanceledOrders
    fetchClosedOrders fetchCrossBorrowRate fetchCrossBorrowRates fetchCurrencies fetchDepositAddress
    fetchDepositAddresses fetchDepositWithdrawFee fetchDepositWithdrawFees fetchFundingRate
    fetchFundingRates fetchIsolatedBorrowRate fetchIsolatedBorrowRates fetchLedger fetchLeverageTiers
    fetchLiquidations fetchMarketLeverageTiers fetchOpenInterestHistory fetchOrderTrades fetchPositionMode
    fetchPositionsRisk fetchPremiumIndexOHLCV fetchTransfer fetchWithdrawal reduceMargin repayCrossMargin
    repayIsolatedMargin setPositionMode transfer withdraw`),
};

/**
 * The request methods take their names from these paths: delete with
 * "orders/by_client_id/{client_id}" under private is called as
 * privateDeleteOrdersByClientIdClientId, and post with "account/margin/{market}" as
 * privatePostAccountMarginMarket. Renaming a path or moving it to another group therefore breaks
 * its callers. A name in braces is filled from the request member of that name, so the callers
 * must pass client_id or market just as spelled here. The same path may stand under several verbs,
 * as "orders" does under get, post and delete.
 */
export const api = {
  public: {
    get: [
      'bbo/{market}',
      'bbo/{market}/interactive',
      'funding/data',
      'markets',
      'markets/klines',
      'markets/summary',
      'orderbook/{market}',
      'orderbook/{market}/impact-price',
      'orderbook/{market}/interactive',
      'insurance',
      'jwks.json',
      'onboarding',
      'referrals/config',
      'staking/config',
      'system/announcements',
      'system/config',
      'system/portfolio-margin-config',
      'system/state',
      'system/time',
      'system/volume-tiers',
      'trades',
      'vaults',
      'vaults/balance',
      'vaults/config',
      'vaults/history',
      'vaults/positions',
      'vaults/summary',
      'vaults/transfers',
      'xp/fee-config',
      'xp/public-transfers',
      'xp/transfer/{transfer_id}',
    ],
  },
  private: {
    get: [
      'account',
      'account/compliance',
      'account/history',
      'account/info',
      'account/margin',
      'account/profile',
      'account/settings',
      'account/subaccounts',
      'account/summary',
      'balance',
      'fills',
      'funding/payments',
      'positions',
      'tradebusts',
      'transactions',
      'account/keys/subkeys',
      'account/keys/subkeys/{public_key}',
      'account/tokens',
      'algo/orders',
      'algo/orders-history',
      'algo/orders/{algo_id}',
      'block-trades',
      'block-trades/{block_trade_id}',
      'block-trades/{block_trade_id}/offers',
      'block-trades/{block_trade_id}/offers/{offer_id}',
      'liquidations',
      'orders',
      'orders-history',
      'orders/by_client_id/{client_id}',
      'orders/{order_id}',
      'referrals/qr-code',
      'referrals/summary',
      'staking/history',
      'staking/summary',
      'transfers',
      'vaults/account-summary',
      'vaults/mine',
      'xp/account-balance',
      'xp/transfers',
    ],
    post: [
      'account/compliance',
      'account/margin/{market}',
      'account/profile/market_max_slippage/{market}',
      'account/profile/notifications',
      'account/profile/notifications/last_seen',
      'account/profile/referral_code',
      'account/profile/refresh_inventory',
      'account/profile/size_currency_display',
      'account/profile/username',
      'account/referrer',
      'account/settings/trading_value_display',
      'account/keys/subkeys/activate',
      'account/keys/subkeys',
      'account/tokens',
      'algo/orders',
      'auth',
      'block-trades',
      'block-trades/{block_trade_id}/execute',
      'block-trades/{block_trade_id}/offers',
      'block-trades/{block_trade_id}/offers/{offer_id}/execute',
      'onboarding',
      'orders',
      'orders/batch',
      'v2/auth',
      'v2/onboarding',
      'vaults',
      'xp/transfer',
    ],
    put: ['account/profile', 'account/keys/subkeys/{public_key}', 'orders/{order_id}'],
    delete: [
      'account/keys/subkeys/{public_key}',
      'account/tokens/{lookup_id}',
      'algo/orders/{algo_id}',
      'block-trades/{block_trade_id}',
      'block-trades/{block_trade_id}/offers/{offer_id}',
      'orders',
      'orders/batch',
      'orders/by_client_id/{client_id}',
      'orders/{order_id}',
    ],
  },
} as const;

/**
 * Each key names an error class, and its text lists the codes that lead to it, words and numbers
 * alike. DUPLICATED_CLIENT_ID, for example, belongs to DuplicateOrderId. Callers catch by class,
 * so moving a code changes which handler sees it. ORDER_IS_CLOSED stands with the unknown ids:
 * code that catches OrderNotFound must expect an order that did exist.
 */
export const errorCodes = errorTable({
  AuthenticationError: `
    VALIDATION_ERROR STARKNET_SIGNATURE_VERIFICATION_FAILED INVALID_SIGNATURE_EXPIRATION ACCOUNT_NOT_FOUND
    INVALID_ORDER_SIGNATURE UNAUTHORIZED_ERROR USERNAME_IN_USE 40110 40111`,
  PermissionDenied: 'GEO_IP_BLOCK ETHEREUM_ADDRESS_BLOCKED 40112',
  BadRequest: `
    NOT_FOUND INVALID_REQUEST_PARAMETER BAD_STARKNET_REQUEST ETHEREUM_SIGNER_MISMATCH ETHEREUM_HASH_MISMATCH
    NOT_ONBOARDED INVALID_TIMESTAMP PUBLIC_KEY_INVALID UNAUTHORIZED_ETHEREUM_ADDRESS
    ETHEREUM_ADDRESS_ALREADY_ONBOARDED MARKET_NOT_FOUND ALLOWLIST_ENTRY_NOT_FOUND PROGRAM_NOT_FOUND
    MARKET_NOT_OPEN PARENT_ADDRESS_ALREADY_ONBOARDED -32700 -32600 -32601 -32602 100`,
  InvalidOrder: 'ORDER_IS_NOT_OPEN_YET',
  OrderNotFound: 'ORDER_ID_NOT_FOUND CLIENT_ORDER_ID_NOT_FOUND ORDER_IS_CLOSED',
  DuplicateOrderId: 'DUPLICATED_CLIENT_ID',
  OperationRejected: `
    BINDING_ERROR INVALID_PRICE_PRECISION INVALID_SYMBOL INVALID_TOKEN INVALID_ETHEREUM_ADDRESS
    INVALID_ETHEREUM_SIGNATURE INVALID_STARKNET_ADDRESS INVALID_STARKNET_SIGNATURE INVALID_DASHBOARD
    INVALID_REFERRAL_CODE INVALID_PARENT_ACCOUNT INVALID_VAULT_OPERATOR_CHAIN
    VAULT_OPERATOR_ALREADY_ONBOARDED VAULT_NAME_IN_USE BATCH_SIZE_OUT_OF_RANGE
    ISOLATED_MARKET_ACCOUNT_MISMATCH POINTS_SUMMARY_NOT_FOUND`,
  ExchangeNotAvailable: 'SERVICE_UNAVAILABLE',
});

/** They begin with the newest records, and know neither kind nor coin of a transfer. */
const anyRange = { days: Infinity, turns: { cursor: 'cursor', from: 'next' } };
/**
 * The base for the lists that are read by cursor. A rule that differs spreads this first and then
 * puts its own value after it, since the reverse order would bring the old value back.
 */
const history = { most: 5000, picks: 'since', ...anyRange };
/**
 * The endpoints above have one path for transfers and none for deposits or withdrawals alone, so
 * these two lists replace picks "since" with "kind".
 */
const ofAllKinds = { ...history, picks: 'kind' };
/** Nobody tells whether they are chosen by their creation. */
const orders = { ...history, ofChanges: true };
/**
 * Each key is the name of a list method. fetchTrades lowers most from 5000 to 1000 and keeps the
 * rest of history. The rules for candles, liquidations and open orders are not built on history
 * and so carry no cursor. fetchOrders and fetchClosedOrders share one object, as do fetchDeposits
 * and fetchWithdrawals: changing it in place for one would change it for both.
 */
export const listRules = {
  fetchOHLCV: { days: Infinity },
  fetchTrades: { ...history, most: 1000 },
  fetchFundingRateHistory: history,
  fetchOpenOrders: { most: Infinity, picks: 'until' },
  fetchOrders: orders,
  fetchClosedOrders: orders,
  fetchMyTrades: history,
  fetchMyLiquidations: { days: Infinity },
  fetchFundingHistory: history,
  fetchDeposits: ofAllKinds,
  fetchWithdrawals: ofAllKinds,
  fetchTransfers: { ...history, picks: 'code since' },
};

/**
 * Shared by own trades and orders. 100000 days are more than 270 years, so the two day values set
 * no practical bound, and the limit of 100 is the one that counts.
 */
const ownHistory = { limit: 100, daysBack: 100000, untilDays: 100000 };

/**
 * The linear swaps take their entry from forSwap by its name as a text, so renaming that key means
 * changing the text too. Inverse swaps stay undefined, in line with parseMarket, which marks every
 * market as linear.
 */
export const features = {
  forSwap: marketFeatures({
    sandbox: true,
    createOrder: { triggerPrice: true, selfTradePrevention: true, timeInForce: { IOC: true, PO: true } },
    createOrders: { max: 10 },
    fetchMyTrades: ownHistory,
    fetchOrder: {},
    fetchOpenOrders: { limit: 100 },
    fetchOrders: ownHistory,
    fetchOHLCV: {},
  }),
  swap: { linear: { extends: 'forSwap' }, inverse: undefined },
  future: { linear: undefined, inverse: undefined },
};

/** The parameters that name the caller's own ids of orders. */
export const clientIdNames = ['clOrdID', 'clientOrderId', 'client_order_id'];
/**
 * The plural forms of the names above, in the same order, for cancelOrders. The order decides
 * which list is used when a caller passes several: clOrdIDs goes before clientOrderIds. Both
 * tables also serve to strip these names from a request, so a new spelling added here is both read
 * and removed.
 */
export const clientIdListNames = ['clOrdIDs', 'clientOrderIds', 'client_order_ids'];
