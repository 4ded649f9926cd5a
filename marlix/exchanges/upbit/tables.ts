/*
 * Holds the constant tables that describe this exchange: its endpoints, the errors its messages
 * stand for, the bounds of its lists, its features and its names for timeframes and sides. The
 * code that sends requests and parses answers looks things up here. Several facts stand in two
 * tables, so a change to one often needs the same change in another.
 */
import { errorTable } from '../../base/errorTable.ts';
import { spotOnlyFeatures } from '../../base/features.ts';

/**
 * The nesting of access, method and path matches the names of the calls: private, post and
 * 'orders/cancel_and_new' is privatePostOrdersCancelAndNew. One path may stand under two methods
 * at different costs, as 'orders/open' does with 0.67 for get and 40 for delete. `as const` keeps
 * the paths as literal types, so that types can be derived from them.
 */
export const api = {
  public: {
    get: {
      'market/all': 2,
      'candles/{timeframe}': 2,
      'candles/{timeframe}/{unit}': 2,
      'candles/seconds': 2,
      'candles/minutes/{unit}': 2,
      'candles/minutes/1': 2,
      'candles/minutes/3': 2,
      'candles/minutes/5': 2,
      'candles/minutes/10': 2,
      'candles/minutes/15': 2,
      'candles/minutes/30': 2,
      'candles/minutes/60': 2,
      'candles/minutes/240': 2,
      'candles/days': 2,
      'candles/weeks': 2,
      'candles/months': 2,
      'candles/years': 2,
      'trades/ticks': 2,
      ticker: 2,
      'ticker/all': 2,
      orderbook: 2,
      'orderbook/instruments': 2,
    },
  },
  private: {
    get: {
      accounts: 0.67,
      'orders/chance': 0.67,
      order: 0.67,
      'orders/closed': 0.67,
      'orders/open': 0.67,
      'orders/uuids': 0.67,
      withdraws: 0.67,
      withdraw: 0.67,
      'withdraws/chance': 0.67,
      'withdraws/coin_addresses': 0.67,
      deposits: 0.67,
      'deposits/chance/coin': 0.67,
      deposit: 0.67,
      'deposits/coin_addresses': 0.67,
      'deposits/coin_address': 0.67,
      'travel_rule/vasps': 0.67,
      'status/wallet': 0.67,
      api_keys: 0.67,
    },
    post: {
      orders: 2.5,
      'orders/test': 2.5,
      'orders/cancel_and_new': 2.5,
      'withdraws/coin': 0.67,
      'withdraws/krw': 0.67,
      'deposits/krw': { cost: 0.67, movesMoney: true },
      'deposits/generate_coin_address': 0.67,
      'travel_rule/deposit/uuid': 0.67,
      'travel_rule/deposit/txid': 0.67,
    },
    delete: { order: 0.67, 'orders/uuids': 0.67, 'withdraws/coin': 0.67, 'orders/open': 40 },
  },
} as const;

/**
 * The exact messages contain spaces and stand in arrays, one message to an element. The broad
 * entries pack several codes into one string, parted by spaces, so a text that has spaces of its
 * own does not belong there.
 */
export const errorTexts = {
  exact: errorTable({
    AuthenticationError: ['This key has expired.'],
    BadRequest: ['Missing request parameter error. Check the required parameters!'],
    InvalidOrder: ['side is missing, side does not have a valid value'],
  }),
  broad: errorTable({
    PermissionDenied: 'thirdparty_agreement_required out_of_scope no_authorization_i_p',
    InvalidNonce: 'nonce_used',
    OrderNotFound: 'order_not_found',
    InsufficientFunds: 'insufficient_funds',
    AuthenticationError: 'invalid_access_key jwt_verification',
    InvalidOrder: 'volume_too_large invalid_funds',
  }),
};

const transfers = { most: 100, picks: 'since until', turns: { page: 'page' } };
/**
 * Shared by closed and cancelled orders, which are read from the same endpoint with a different
 * `state`; a change here affects both.
 */
const endedOrders = { most: 1000, picks: 'kind', days: 7 };
/**
 * The keys are the names of the methods that the rules apply to. The `most` of candles, open
 * orders and closed orders equals the `limit` in `features` below, 200, 100 and 1000, and the two
 * should change together.
 */
export const listRules = {
  fetchCanceledOrders: endedOrders,
  // Some of them stand among the cancelled ones.
  fetchClosedOrders: endedOrders,
  fetchDeposits: transfers,
  fetchOHLCV: { most: 200 },
  fetchOpenOrders: { most: 100, picks: 'since until' },
  fetchTrades: {
    most: 500,
    picks: 'since until',
    days: 7,
    kept: 8,
    endsOnly: true,
    unit: 1000,
    using: { isByDay: true },
    turns: { cursor: 'cursor', from: 'sequential_id' },
  },
  fetchWithdrawals: transfers,
};

/**
 * `marketBuyRequiresPrice` fits calcOrderPrice, which refuses a market buy without a price unless
 * the option is switched off or a cost is given. The `untilDays` of 7 matches the `days` of the
 * ended orders above.
 */
export const features = spotOnlyFeatures({
  createOrder: {
    timeInForce: { IOC: true, FOK: true, PO: true },
    marketBuyByCost: true,
    marketBuyRequiresPrice: true,
    selfTradePrevention: true,
  },
  fetchOrder: {},
  fetchOpenOrders: { marginMode: true, limit: 100 },
  fetchClosedOrders: { limit: 1000, daysBack: 100000, daysBackCanceled: 1, untilDays: 7 },
  fetchOHLCV: { limit: 200 },
});

/**
 * The values are path segments of the candle endpoints. Those in minutes share one segment and
 * need the unit besides: '4h' is 'candles/minutes/240'. Case matters, since '1m' is a minute and
 * '1M' a month.
 */
export const timeframes = {
  '1s': 'seconds',
  '1m': 'minutes',
  '3m': 'minutes',
  '5m': 'minutes',
  '10m': 'minutes',
  '15m': 'minutes',
  '30m': 'minutes',
  '1h': 'minutes',
  '4h': 'minutes',
  '1d': 'days',
  '1w': 'weeks',
  '1M': 'months',
  '1y': 'years',
};

/**
 * Used when an order is read. Placing an order does the reverse by itself in createOrderRequest,
 * so the two must agree.
 */
export const sides = { bid: 'buy', ask: 'sell' };
