/*
 * Holds the constant data of one exchange: its endpoints with their costs, the error class for
 * each known message, and the translations between its words and the unified ones. Apart from the
 * call that builds the features, nothing here runs, and the tables share no state. Mind the
 * direction before adding a row: the status and ledger tables lead from the exchange's word to the
 * unified one, while the networks and the waiting types lead the other way.
 */
import {
  AuthenticationError,
  BadRequest,
  InsufficientFunds,
  PermissionDenied,
  RateLimitExceeded,
} from '../../base/errors.ts';
import { spotOnlyFeatures } from '../../base/features.ts';

/** Every endpoint with its cost in units of the rate limit. */
export const api = {
  public: {
    post: {
      get_server_time: 1,
      get_pairs_info: 1,
      get_currencies_info: 1,
      get_processing_info: 10,
      get_ticker: 1,
      get_trade_history: 1,
      get_order_book: 1,
      get_candles: 1,
    },
  },
  private: {
    post: {
      get_my_current_fee: 5,
      get_fee_strategy: 1,
      get_my_volume: 5,
      do_create_account: 1,
      get_my_account_status_v3: 5,
      get_my_wallet_balance: 5,
      get_my_orders: 5,
      do_my_new_order: 1,
      do_cancel_my_order: 1,
      do_cancel_all_orders: 5,
      get_order_book: 1,
      get_candles: 1,
      get_trade_history: 1,
      get_my_transaction_history: 1,
      get_my_funding_history: 5,
      do_my_internal_transfer: 1,
      get_processing_info: 10,
      get_deposit_address: 5,
      do_deposit_funds_from_wallet: { cost: 1, movesMoney: true },
      do_withdrawal_funds_to_wallet: 1,
    },
  },
} as const;

/** The first text that an error contains counts. */
export const errorTexts = {
  'You have negative balance on following accounts': InsufficientFunds,
  'Mandatory parameter side should be one of BUY,SELL': BadRequest,
  'API orders from Main account are not allowed': BadRequest,
  'check failed': BadRequest,
  'Insufficient funds': InsufficientFunds,
  'Get deposit address for main account is not allowed': PermissionDenied,
  'Market Trigger orders are not allowed': BadRequest,
  'key not passed or incorrect': AuthenticationError,
  'API rate limit reached': RateLimitExceeded,
};

/**
 * A daysBack of 100000 is about 273 years, in effect no bound on the age of a closed order,
 * whereas canceled ones are limited to a single day.
 */
export const features = spotOnlyFeatures({
  createOrder: {
    triggerPrice: true,
    timeInForce: { IOC: true, FOK: true, GTD: true },
    marketBuyByCost: true,
  },
  fetchOpenOrders: { limit: 1000 },
  fetchClosedOrders: { limit: 1000, daysBack: 100000, daysBackCanceled: 1, untilDays: 100000 },
  fetchOHLCV: { limit: 1000 },
});

/**
 * No value occurs twice, so the table can be turned round without losing a row; keep that so when
 * adding a network.
 */
export const networks = {
  BTC: 'bitcoin',
  ERC20: 'ethereum',
  BSC20: 'binancesmartchain',
  DOGE: 'dogecoin',
  ALGO: 'algorand',
  XLM: 'stellar',
  ATOM: 'cosmos',
  LTC: 'litecoin',
  XRP: 'ripple',
  FTM: 'fantom',
  MINA: 'mina',
  THETA: 'theta',
  XTZ: 'tezos',
  TIA: 'celestia',
  CRONOS: 'cronos',
  MATIC: 'polygon',
  TON: 'ton',
  TRC20: 'tron',
  SOLANA: 'solana',
  SGB: 'songbird',
  DYDX: 'dydx',
  DASH: 'dash',
  ZIL: 'zilliqa',
  EOS: 'eos',
  AVALANCHEC: 'avalanche',
  ETHPOW: 'ethereumpow',
  NEAR: 'near',
  ARB: 'arbitrum',
  DOT: 'polkadot',
  OPT: 'optimism',
  INJ: 'injective',
  ADA: 'cardano',
  ONT: 'ontology',
  ICP: 'icp',
  KAVA: 'kava',
  KSM: 'kusama',
  SEI: 'sei',
  NEO: 'neo',
  NEO3: 'neo3',
  XDC: 'xdc',
};

/** The types of orders that wait for a trigger. */
export const waitingTypes = { limit: 'StopLimit', market: 'Stop' };

/**
 * Drops the trigger and keeps what the order becomes afterwards. The keys are in lower case, so
 * 'StopLimit' must be lowered before the lookup, or it finds nothing.
 */
export const orderTypes = { stoplimit: 'limit', stop: 'market' };

/**
 * An order filled in part still counts as open. PENDING_CANCEL stays apart from both open and
 * canceled, and both spellings of the canceled state lead to the same word.
 */
export const orderStatuses = {
  PENDING_NEW: 'open',
  NEW: 'open',
  PARTIALLY_FILLED: 'open',
  FILLED: 'closed',
  EXPIRED: 'expired',
  REJECTED: 'rejected',
  PENDING_CANCEL: 'canceling',
  CANCELLED: 'canceled',
  CANCELED: 'canceled',
};

/**
 * The keys are in lower case, and the lookup is exact.
 */
export const transactionStatuses = { rejected: 'failed', pending: 'pending', approved: 'ok' };

/**
 * Here a withdrawal is called 'withdraw', so the word can't be passed on unchanged.
 */
export const ledgerTypes = { deposit: 'deposit', withdraw: 'withdrawal', commission: 'fee' };
