/*
 * Static tables for one exchange, with no requests made here. They list the endpoints by access,
 * market kind and HTTP verb, sort the exchange's error codes and messages under error classes, and
 * translate its words for order status, order type and side into the unified ones. The last two
 * tables give limits for list calls and the length of each timeframe. All are built once, when the
 * module loads.
 */
import { errorTable } from '../../base/errorTable.ts';

/**
 * Gives each path the same cost of 10, so 'v1/trade/order' alone becomes { 'v1/trade/order': 10 }.
 * The const type parameter keeps the paths as literal types, and the cast is needed because
 * Object.fromEntries only knows string keys.
 */
const atUsualCost = <const Path extends string>(...paths: Path[]) =>
  Object.fromEntries(paths.map((path) => [path, 10])) as { [Name in Path]: number };

/**
 * A path belongs to its verb: private spot 'v2/ex/orders' stands under get, post and delete.
 * Klines are a get for spot but a post for swap.
 */
export const api = {
  public: {
    spot: {
      get: atUsualCost(
        'v2/system/time',
        'v2/system/status',
        'v2/market/orderbook',
        'v2/market/trades',
        'v2/market/ticker',
        'v2/market/allTickers',
        'v2/ex/exchangeInfo',
        'v2/ex/currencies',
        'v2/market/klines',
        'v2/ex/tradefees',
      ),
    },
    swap: {
      get: atUsualCost(
        'v1/system/time',
        'v1/system/status',
        'v1/exchange/tradefee',
        'v1/exchange/tradefees',
        'v1/market/orderBook',
        'v1/market/ticker24Hr',
        'v1/market/markets',
        'v1/market/aggTrade',
      ),
      post: atUsualCost('v1/market/klines'),
    },
  },
  private: {
    spot: {
      get: atUsualCost(
        'v2/ex/orders',
        'v2/account/balance',
        'v2/ex/tradefee',
        'v2/ex/order',
        'v2/ex/order/fills',
      ),
      post: atUsualCost('v2/ex/orders'),
      delete: atUsualCost('v2/ex/order', 'v2/ex/orders', 'v2/ex/orders/cancelAll'),
    },
    swap: {
      get: atUsualCost(
        'v1/wallet/balance',
        'v1/trade/order',
        'v1/trade/order/open-orders',
        'v1/trade/userLeverages',
        'v1/trade/userLeverage',
        'v1/trade/positions',
        'v1/trade/history',
      ),
      post: atUsualCost(
        'v1/trade/order',
        'v1/trade/order/addTPSL',
        'v1/trade/addMargin',
        'v1/trade/reduceMargin',
        'v1/trade/position/close',
        'v1/trade/update/userLeverage',
      ),
      delete: atUsualCost('v1/trade/order'),
    },
  },
} as const;

/**
 * The first digit does not settle the class: 3000 is InsufficientFunds, 3001 to 3004 are
 * InvalidOrder and 3013 is OrderNotFound.
 */
export const errorCodes = errorTable({
  InvalidOrder: '77 3001 3002 3003 3004',
  BadRequest: '400 1000 1001 1002',
  AuthenticationError: '401 2000 2001 2002 2003',
  NotSupported: '403 404',
  RateLimitExceeded: '429 4000',
  ExchangeNotAvailable: '500 503 5000 5001',
  OrderNotFound: '3013',
  InsufficientFunds: '3000',
});

/**
 * Messages contain spaces themselves, so they stand in lists instead of one spaced string.
 */
export const errorMessages = errorTable({
  InvalidOrder: ['Order quantity is out of range', 'Invalid trade order type'],
  BadRequest: ['leverage must be in [1,8]', 'the request you sent is invalid'],
  InsufficientFunds: ['Insufficient margin', 'insufficient balance'],
});

/**
 * A partly filled order still counts as open.
 */
export const orderStatuses = {
  new: 'open',
  pending: 'open',
  partially_filled: 'open',
  filled: 'closed',
  completed: 'closed',
  cancelled: 'canceled',
};

export const orderTypes = { stop_limit: 'limit' };

/**
 * Keyed by order side: a buy maps to a long position, a sell to a short one.
 */
export const positionSides = { buy: 'long', sell: 'short' };

/** The exchange chooses by no time, and of swaps not by market either. */
export const listRules = {
  fetchOpenOrders: { usual: 100, picks: 'since until' },
  fetchMyTrades: { usual: 100, picks: 'symbol since until', total: 'totalCount' },
  fetchOHLCV: { days: Infinity, page: 100 },
  fetchTrades: { usual: 200, picks: 'since until' },
};

/** In minutes, as spot wants them. */
export const timeframes = {
  '1m': 1,
  '5m': 5,
  '15m': 15,
  '30m': 30,
  '1h': 60,
  '2h': 120,
  '4h': 240,
  '12h': 720,
  '1d': 1440,
  '1w': 10080,
};
