/*
 * Holds the endpoint paths, error codes, limits and word lists that the exchange class in index.ts
 * works from. The endpoint groups also steer signing there, and the side and status lists are used
 * when trades and orders are parsed.
 */
import { errorTable } from '../../base/errorTable.ts';
import { spotOnlyFeatures } from '../../base/features.ts';

/**
 * The same path may stand in several groups: 'order/cancel' is in three. The group decides both
 * the address and the way of signing, so moving a path to another group changes more than its
 * name. Braces mark parts that are filled from the parameters.
 */
export const api = {
  public: { get: ['orderbook', 'ticker', 'ticker_utc', 'trades'] },
  v2Public: {
    get: [
      'range_units',
      'markets/{quote_currency}',
      'markets/{quote_currency}/{target_currency}',
      'orderbook/{quote_currency}/{target_currency}',
      'trades/{quote_currency}/{target_currency}',
      'ticker_new/{quote_currency}',
      'ticker_new/{quote_currency}/{target_currency}',
      'ticker_utc_new/{quote_currency}',
      'ticker_utc_new/{quote_currency}/{target_currency}',
      'currencies',
      'currencies/{currency}',
      'chart/{quote_currency}/{target_currency}',
    ],
  },
  private: {
    post: [
      'account/deposit_address',
      'account/btc_deposit_address',
      'account/balance',
      'account/daily_balance',
      'account/user_info',
      'account/virtual_account',
      'order/cancel_all',
      'order/cancel',
      'order/limit_buy',
      'order/limit_sell',
      'order/complete_orders',
      'order/limit_orders',
      'order/order_info',
      'transaction/auth_number',
      'transaction/history',
      'transaction/krw/history',
      'transaction/btc',
      'transaction/coin',
    ],
  },
  v2Private: {
    post: [
      'account/balance',
      'account/deposit_address',
      'account/user_info',
      'account/virtual_account',
      'order/cancel',
      'order/limit_buy',
      'order/limit_sell',
      'order/limit_orders',
      'order/complete_orders',
      'order/query_order',
      'transaction/auth_number',
      'transaction/btc',
      'transaction/history',
      'transaction/krw/history',
    ],
  },
  v2_1Private: {
    post: [
      'account/balance/all',
      'account/balance',
      'account/trade_fee',
      'account/trade_fee/{quote_currency}/{target_currency}',
      'order/limit',
      'order/cancel',
      'order/cancel/all',
      'order/open_orders',
      'order/open_orders/all',
      'order/complete_orders',
      'order/complete_orders/all',
      'order/info',
      'transaction/krw/history',
      'transaction/coin/history',
      'transaction/coin/withdrawal/limit',
    ],
  },
} as const;

/**
 * The codes are text because the class reads them as text before matching. One that is missing
 * here still raises an error, but only the general ExchangeError.
 */
export const errorCodes = errorTable({
  // For a minute, after too many requests.
  RateLimitExceeded: '4',
  OrderNotFound: '104',
  BadRequest: '107',
  BadSymbol: '108',
  OnMaintenance: '405',
});

/**
 * The three entries with `symbolRequired` match the methods that refuse a call without a symbol.
 */
export const features = spotOnlyFeatures({
  createOrder: {},
  fetchMyTrades: { limit: 100, daysBack: 100000, untilDays: 100000, symbolRequired: true },
  fetchOrder: { symbolRequired: true },
  fetchOpenOrders: { symbolRequired: true },
});

/**
 * Used for trades and orders alike: an 'ask' is a sale.
 */
export const orderSides = { ask: 'sell', bid: 'buy' };

/**
 * For 'partially_canceled' this is only the default. The order parser reports 'canceled' instead
 * once nothing remains.
 */
export const orderStatuses = {
  live: 'open',
  partially_filled: 'open',
  partially_canceled: 'open',
  filled: 'closed',
  canceled: 'canceled',
};
