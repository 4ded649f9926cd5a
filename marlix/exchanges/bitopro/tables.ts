/*
 * Plain constants, built once when the module loads, that describe one exchange: its endpoints,
 * error texts, fees, list rules, features, candle periods and status names. Nothing here sends a
 * request or computes an answer. Several entries share one object, such as the rules for orders
 * and for transfers, so a change made in place to one of them reaches the others.
 */
import { errorTable } from '../../base/errorTable.ts';
import { BadRequest, InsufficientFunds, InvalidOrder } from '../../base/errors.ts';
import { spotOnlyFeatures } from '../../base/features.ts';

/**
 * The GET paths stand in bare lists, while the other methods map each path to a number, written as
 * a fraction where it isn't whole: `20 / 3` is about 6.67. One path can carry different numbers by
 * method: `orders/{pair}` has 0.5 for POST and 5 for DELETE.
 */
export const api = {
  public: {
    get: [
      'order-book/{pair}',
      'tickers',
      'tickers/{pair}',
      'trades/{pair}',
      'provisioning/currencies',
      'provisioning/trading-pairs',
      'provisioning/limitations-and-fees',
      'trading-history/{pair}',
      'price/otc/{currency}',
    ],
  },
  private: {
    get: [
      'accounts/balance',
      'orders/history',
      'orders/all/{pair}',
      'orders/trades/{pair}',
      'orders/{pair}/{orderId}',
      'wallet/withdraw/{currency}/{serial}',
      'wallet/withdraw/{currency}/id/{id}',
      'wallet/depositHistory/{currency}',
      'wallet/withdrawHistory/{currency}',
      'orders/open',
    ],
    post: { 'orders/{pair}': 1 / 2, 'orders/batch': 20 / 3, 'wallet/withdraw/{currency}': 10 },
    put: { orders: 5 },
    delete: { 'orders/{pair}/{id}': 2 / 3, 'orders/all': 5, 'orders/{pair}': 5 },
  },
} as const;

/**
 * The order in `broad` matters: "Invalid amount" also contains "Invalid ", so the narrower text
 * must stay above it, or such an error would become a BadRequest.
 */
export const exceptions = {
  exact: errorTable({
    BadRequest: [
      'Unsupported currency.',
      'Unsupported order type',
      'Invalid body',
      'Address not in whitelist.',
    ],
    AuthenticationError: ['Invalid Signature'],
  }),
  // The first that an error contains counts.
  broad: {
    'Invalid amount': InvalidOrder,
    'Balance for ': InsufficientFunds,
    'Invalid ': BadRequest,
    'Wrong parameter': BadRequest,
  },
};

/**
 * Each tier pairs the volume from which it holds with its rate, a fraction: 0.00194 is 0.194%. The
 * tier from 0 repeats the base rate, so both must change together.
 */
export const tradingFees = {
  tierBased: true,
  percentage: true,
  maker: 0.001,
  taker: 0.002,
  tiers: {
    taker: [
      [0, 0.002],
      [3000000, 0.00194],
      [5000000, 0.0015],
      [30000000, 0.0014],
      [300000000, 0.0013],
      [550000000, 0.0012],
      [1300000000, 0.0011],
    ],
    maker: [
      [0, 0.001],
      [3000000, 0.00097],
      [5000000, 0.0007],
      [30000000, 0.0006],
      [300000000, 0.0005],
      [550000000, 0.0004],
      [1300000000, 0.0003],
    ],
  },
};

/**
 * Two names can lead to one network id, as ETH and ERC20 do, so an id alone doesn't tell which
 * name was used.
 */
export const options = {
  networks: { ERC20: 'ERC20', ETH: 'ERC20', TRX: 'TRX', TRC20: 'TRX', BEP20: 'BSC', BSC: 'BSC' },
  fiatCurrencies: ['TWD'],
};

/** A range is no longer than 90 days. Lists begin with the latest record, or with the one that is named. */
const orders = { most: 1000, picks: 'since', days: 90, turns: { cursor: 'orderId', from: 'id' } };
const transfers = { most: 100, picks: 'since', days: 90, turns: { cursor: 'id', from: 'id' } };
/**
 * The spread for own trades replaces `turns` as a whole, so none of the order fields remain in it.
 */
export const listRules = {
  fetchClosedOrders: orders,
  fetchDeposits: transfers,
  fetchMyTrades: { ...orders, turns: { cursor: 'tradeId', from: 'tradeId' } },
  fetchOpenOrders: { most: Infinity, picks: 'until' },
  fetchOrders: orders,
  fetchTrades: { most: 1000, picks: 'since until' },
  fetchWithdrawals: transfers,
};

export const bookDepths = [1, 5, 10, 20, 30, 50];

/**
 * Spread into the closed orders as well, where the later `untilDays` of 10000 replaces the 100000
 * from here.
 */
const history = { limit: 1000, daysBack: 100000, untilDays: 100000, symbolRequired: true };
export const features = spotOnlyFeatures({
  createOrder: {
    triggerPrice: true,
    timeInForce: { PO: true },
    marketBuyByCost: true,
    marketBuyRequiresPrice: true,
  },
  fetchMyTrades: history,
  fetchOrder: { symbolRequired: true },
  fetchOpenOrders: {},
  fetchOrders: history,
  fetchClosedOrders: { ...history, daysBackCanceled: 1, untilDays: 10000 },
  fetchOHLCV: { limit: 1000 },
});

export const timeframes = Object.fromEntries(
  ['1m', '5m', '15m', '30m', '1h', '3h', '6h', '12h', '1d', '1w', '1M'].map((timeframe) => [
    timeframe,
    timeframe,
  ]),
);

/**
 * Property keys are strings, so 2 and '2' find the same entry. Status 5 has no entry.
 */
export const orderStatuses = {
  '-1': 'open',
  0: 'open',
  1: 'open',
  2: 'closed',
  3: 'closed',
  4: 'canceled',
  6: 'canceled',
};

/**
 * Four waiting states become `pending`. A cancelled transaction counts as `failed`, unlike a
 * cancelled order above.
 */
export const transactionStatuses = {
  COMPLETE: 'ok',
  PROCESSING: 'pending',
  WAIT_PROCESS: 'pending',
  EMAIL_VERIFICATION: 'pending',
  WAIT_CONFIRMATION: 'pending',
  INVALID: 'failed',
  FAILED: 'failed',
  EXPIRED: 'failed',
  CANCELLED: 'failed',
};
