/*
 * Holds the fixed data that the exchange's classes work from: endpoints, error mappings, supported
 * features and candle intervals. Nothing here runs beyond building the tables when the module
 * loads.
 */
import { errorTable } from '../../base/errorTable.ts';
import { spotOnlyFeatures } from '../../base/features.ts';

/**
 * Operation names follow from these keys: "margin/pair/list" under private and post is called as
 * privatePostMarginPairList, so changing a path also changes the method that callers use. The
 * constant assertion keeps the paths as literal types. excode_create is written as an object
 * because it carries a movesMoney mark besides its cost.
 */
export const api = {
  web: { get: ['ctrl/feesAndLimits', 'en/docs/fees'] },
  public: {
    get: [
      'currency',
      'currency/list/extended',
      'order_book',
      'pair_settings',
      'ticker',
      'trades',
      'candles_history',
      'required_amount',
      'payments/providers/crypto/list',
    ],
  },
  private: {
    post: {
      user_info: 1,
      order_create: 1,
      order_cancel: 1,
      stop_market_order_create: 1,
      stop_market_order_cancel: 1,
      user_open_orders: 1,
      user_trades: 1,
      user_cancelled_orders: 1,
      order_trades: 1,
      deposit_address: 1,
      withdraw_crypt: 1,
      withdraw_get_txid: 1,
      excode_create: { cost: 1, movesMoney: true },
      excode_load: 1,
      code_check: 1,
      wallet_history: 1,
      wallet_operations: 1,
      'margin/user/order/create': 1,
      'margin/user/order/update': 1,
      'margin/user/order/cancel': 1,
      'margin/user/position/close': 1,
      'margin/user/position/margin_add': 1,
      'margin/user/position/margin_remove': 1,
      'margin/currency/list': 1,
      'margin/pair/list': 1,
      'margin/settings': 1,
      'margin/funding/list': 1,
      'margin/user/info': 1,
      'margin/user/order/list': 1,
      'margin/user/order/history': 1,
      'margin/user/order/trades': 1,
      'margin/user/order/max_quantity': 1,
      'margin/user/position/list': 1,
      'margin/user/position/margin_remove_info': 1,
      'margin/user/position/margin_add_info': 1,
      'margin/user/wallet/list': 1,
      'margin/user/wallet/history': 1,
      'margin/user/trade/list': 1,
      'margin/trades': 1,
      'margin/liquidation/feed': 1,
    },
  },
} as const;

/**
 * Several codes for one error class share a string, separated by spaces.
 */
export const errorCodes = errorTable({
  InvalidOrder: '140333 50277 50319 50321 50381',
  BadRequest: '140434',
  AuthenticationError: '40005 40017',
  InvalidNonce: '40009',
  OnMaintenance: '40016',
  PermissionDenied: '40032 40033',
  RateLimitExceeded: '40034',
  InsufficientFunds: '50052 50054',
  OrderNotFound: '50304 50173',
});

/**
 * Message texts contain spaces themselves, so they are given as arrays and not as one string.
 */
export const errorTexts = errorTable({
  BadRequest: ['range period is too long', 'invalid syntax'],
  RateLimitExceeded: ['API rate limit exceeded'],
});

/**
 * symbolRequired matches fetchMyTrades, which refuses a call without a symbol.
 */
export const features = spotOnlyFeatures({
  createOrder: {
    marginMode: true,
    triggerPrice: true,
    timeInForce: { IOC: true, FOK: true, PO: true, GTD: true },
    leverage: true,
    marketBuyByCost: true,
  },
  fetchMyTrades: { marginMode: true, limit: 100, symbolRequired: true },
  fetchOrder: {},
  fetchOpenOrders: {},
  fetchOHLCV: { limit: 1000 },
});

/**
 * Intervals below a day are counted in minutes, so "4h" becomes "240"; from a day on they are
 * letters. Case matters in the keys: "1m" is a minute and "1M" a month.
 */
export const timeframes = {
  '1m': '1',
  '5m': '5',
  '15m': '15',
  '30m': '30',
  '45m': '45',
  '1h': '60',
  '2h': '120',
  '3h': '180',
  '4h': '240',
  '1d': 'D',
  '1w': 'W',
  '1M': 'M',
};
