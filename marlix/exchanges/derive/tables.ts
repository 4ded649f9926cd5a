/*
 * Holds the fixed data of this exchange: the settlement coin, the page size, the rules for reading
 * lists, the endpoint paths and the error codes. Nothing here sends a request. The list rules are
 * keyed by method name, the paths by access and HTTP verb, and the error codes by the name of an
 * error class, so a changed key matters as much as a changed value.
 */
import { errorTable } from '../../base/errorTable.ts';

/** It settles every contract and pays every fee. */
export const COIN = 'USDC';

/** Of lists that are read page by page. */
export const PAGE_SIZE = 500;

/** With a start, too, the exchange begins with the newest records. */
const turns = { page: 'page' };
/**
 * `most` is the cap on the records of one answer. `picks` names `since` alone, where `orders`
 * below names `until` as well, and `days` is set only here.
 */
const trades = { most: 1000, picks: 'since', days: Infinity, turns };
const orders = { most: 1000, picks: 'since until', turns };
/** These answers hold all since the start. */
const whole = { most: Infinity, picks: 'until', page: Infinity };
/**
 * Several methods point to the same rule object, so an edit to `trades` reaches three of them and
 * an edit to `orders` five, among them `fetchFundingHistory`. A method that needs a limit of its
 * own needs an object of its own.
 */
export const listRules = {
  fetchTrades: trades,
  fetchMyTrades: trades,
  fetchOrderTrades: trades,
  fetchFundingHistory: orders,
  fetchOrders: orders,
  fetchOpenOrders: orders,
  fetchClosedOrders: orders,
  fetchCanceledOrders: orders,
  fetchDeposits: whole,
  fetchWithdrawals: whole,
};

/**
 * Access, verb and path together make the name of the method that sends the request: `private`,
 * `post` and `get_positions` give `privatePostGetPositions`, and `replace` gives the
 * `privatePostReplace` that `editOrder` calls. Renaming or removing a path therefore takes away a
 * method. The same path may stand in more than one list, as `get_all_currencies` does under both
 * public verbs, and each place has its own method. `as const` keeps the paths as literal types,
 * from which typed method names can be derived.
 */
export const api = {
  public: {
    get: ['get_all_currencies'],
    post: [
      'build_register_session_key_tx',
      'register_session_key',
      'deregister_session_key',
      'login',
      'statistics',
      'get_all_currencies',
      'get_currency',
      'get_instrument',
      'get_all_instruments',
      'get_instruments',
      'get_ticker',
      'get_latest_signed_feeds',
      'get_option_settlement_prices',
      'get_spot_feed_history',
      'get_spot_feed_history_candles',
      'get_funding_rate_history',
      'get_trade_history',
      'get_option_settlement_history',
      'get_liquidation_history',
      'get_interest_rate_history',
      'get_transaction',
      'get_margin',
      'margin_watch',
      'validate_invite_code',
      'get_points',
      'get_all_points',
      'get_points_leaderboard',
      'get_descendant_tree',
      'get_tree_roots',
      'get_swell_percent_points',
      'get_vault_assets',
      'get_etherfi_effective_balances',
      'get_kelp_effective_balances',
      'get_bridge_balances',
      'get_ethena_participants',
      'get_vault_share',
      'get_vault_statistics',
      'get_vault_balances',
      'estimate_integrator_points',
      'create_subaccount_debug',
      'deposit_debug',
      'withdraw_debug',
      'send_quote_debug',
      'execute_quote_debug',
      'get_invite_code',
      'register_invite',
      'get_time',
      'get_live_incidents',
      'get_maker_programs',
      'get_maker_program_scores',
    ],
  },
  private: {
    post: [
      'get_account',
      'create_subaccount',
      'get_subaccount',
      'get_subaccounts',
      'get_all_portfolios',
      'change_subaccount_label',
      'get_notificationsv',
      'update_notifications',
      'deposit',
      'withdraw',
      'transfer_erc20',
      'transfer_position',
      'transfer_positions',
      'order',
      'replace',
      'order_debug',
      'get_order',
      'get_orders',
      'get_open_orders',
      'cancel',
      'cancel_by_label',
      'cancel_by_nonce',
      'cancel_by_instrument',
      'cancel_all',
      'cancel_trigger_order',
      'get_order_history',
      'get_trade_history',
      'get_deposit_history',
      'get_withdrawal_history',
      'send_rfq',
      'cancel_rfq',
      'cancel_batch_rfqs',
      'get_rfqs',
      'poll_rfqs',
      'send_quote',
      'cancel_quote',
      'cancel_batch_quotes',
      'get_quotes',
      'poll_quotes',
      'execute_quote',
      'rfq_get_best_quote',
      'get_margin',
      'get_collaterals',
      'get_positions',
      'get_option_settlement_history',
      'get_subaccount_value_history',
      'expired_and_cancelled_history',
      'get_funding_history',
      'get_interest_history',
      'get_erc20_transfer_history',
      'get_liquidation_history',
      'liquidate',
      'get_liquidator_history',
      'session_keys',
      'edit_session_key',
      'register_scoped_session_key',
      'get_mmp_config',
      'set_mmp_config',
      'reset_mmp',
      'set_cancel_on_disconnect',
      'get_invite_code',
      'register_invite',
    ],
  },
} as const;

/**
 * Codes are separated by spaces or line breaks, and a minus sign belongs to its code. Neighbouring
 * numbers do not share a class: 11019 and 11021 are `InvalidOrder`, but 11020 between them is
 * `InsufficientFunds`, and 11006 is `OrderNotFound`. List a code under one class only, or its
 * meaning is no longer clear.
 */
export const errorCodes = errorTable({
  RateLimitExceeded: '-32000 -32100',
  RequestTimeout: '9000',
  ExchangeNotAvailable: '-32603',
  BadRequest: `
    -32700 -32600 -32601 10000 10001 10002 10003 10005 10006 10007 10008 10009 11026 12002 12003 13000 14000
    14002 14008 14009 14010 14011 14012 14013 14015 14016 14017 14018 14019 14020 14021 14024 14025 14026 14028
    14030 14032 17000 17001 17002 17003 17004 17005 17006 17007 18000 18001 18002 18003 18004 18005 18006 18007
    19000`,
  InvalidOrder: `
    -32602 10004 10010 11002 11003 11004 11005 11007 11008 11009 11010 11011 11012 11013 11014 11015
    11016 11017 11018 11019 11021 11022 11023 11024 11025 11027 11028 11050 11051 11052 11053 11054 11055 11100
    11101 11102 11103 11104 11105 11106 11107 11200 11201 11202 11203 12000 12001 14001 14014 14023`,
  InsufficientFunds: '10011 10012 11000 11020',
  OrderNotFound: '11006',
  AuthenticationError: '14022 14027 14029 14031 16000 16001 16100',
});
