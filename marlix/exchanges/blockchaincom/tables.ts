/*
 * Holds the constant tables that describe Blockchain.com's endpoints, networks, fees, features and
 * states. `describe` in index.ts takes up most of them, while the stop types and the two state
 * tables serve its order and transaction methods.
 */
import { spotOnlyFeatures } from '../../base/features.ts';
import { feeTiers } from '../../base/feeTiers.ts';

/**
 * An operation's name is made of group, method and path: `orders/{orderId}` under private get is
 * called as `privateGetOrdersOrderId`. `as const` keeps the paths as literal types, which the
 * typing of those names needs.
 */
export const api = {
  public: {
    get: ['tickers', 'tickers/{symbol}', 'symbols', 'symbols/{symbol}', 'l2/{symbol}', 'l3/{symbol}'],
  },
  private: {
    get: [
      'fees',
      'orders',
      'orders/{orderId}',
      'trades',
      'fills',
      'deposits',
      'deposits/{depositId}',
      'accounts',
      'accounts/{account}/{currency}',
      'whitelist',
      'whitelist/{currency}',
      'withdrawals',
      'withdrawals/{withdrawalId}',
    ],
    post: ['orders', 'deposits/{currency}', 'withdrawals'],
    delete: ['orders', 'orders/{orderId}'],
  },
} as const;

/** Networks that the exchange calls by their code. */
const sameNames = `
  ALGO ADA AR ATOM BCH BSV BTC DCR DESO DASH CELO CHZ MATIC SOL DOGE DOT EOS ETC FIL KAVA LTC NEAR STX XLM XMR
  XRP XTZ ZEC ZIL`;

/**
 * Maps a unified network code to the exchange's own. The last line turns each word of `sameNames`
 * into an entry to itself, such as BTC to BTC.
 */
export const networks = {
  ERC20: 'ETH',
  TRC20: 'TRX',
  AVAXC: 'AVAX',
  IOTA: 'MIOTA',
  ...Object.fromEntries(Array.from(sameNames.matchAll(/\S+/g), ([code]) => [code, code])),
};

/**
 * Rates are fractions: 0.0045 means 0.45 percent. Rows must stay in rising order of their first
 * number.
 */
export const tradingFees = {
  feeSide: 'get',
  tierBased: true,
  percentage: true,
  tiers: feeTiers([
    [0, 0.0045, 0.004],
    [10_000, 0.0035, 0.0017],
    [50_000, 0.0018, 0.0015],
    [100_000, 0.0018, 0.0008],
    [500_000, 0.0018, 0.0007],
    [1_000_000, 0.0018, 0.0006],
    [2_500_000, 0.0018, 0.0005],
    [5_000_000, 0.0016, 0.0004],
    [25_000_000, 0.0014, 0.0003],
    [100_000_000, 0.0011, 0.0002],
    [500_000_000, 0.0008, 0.0001],
    [1_000_000_000, 0.0006, 0],
  ]),
};

const history = { limit: 1000, daysBack: 100000, untilDays: 100000 };

export const features = spotOnlyFeatures({
  createOrder: { triggerPrice: true, timeInForce: { IOC: true, FOK: true, GTD: true } },
  fetchMyTrades: history,
  fetchOrder: {},
  fetchOpenOrders: { limit: 1000 },
  fetchClosedOrders: { ...history, daysBackCanceled: 1 },
});

/** What a trigger makes of an order type. */
export const stopTypes = { MARKET: 'STOP', LIMIT: 'STOPLIMIT' };

/**
 * A partly filled order is still open, since the rest of it can trade.
 */
export const orderStates = {
  OPEN: 'open',
  PENDING: 'open',
  PART_FILLED: 'open',
  FILLED: 'closed',
  CANCELED: 'canceled',
  REJECTED: 'rejected',
  EXPIRED: 'expired',
};

export const transactionStates = {
  COMPLETED: 'ok',
  UNCONFIRMED: 'pending',
  PENDING: 'pending',
  REJECTED: 'failed',
  FAILED: 'failed',
  REFUNDED: 'failed',
};
