/*
 * Gives the constants for Indodax, a spot market: endpoint paths by group and method, error texts
 * by error class, defaults, limits for the calls, and the exchange's words for candles, networks
 * and states. It keeps no state and makes no request.
 */
import { errorTable } from '../../base/errorTable.ts';
import { spotOnlyFeatures } from '../../base/features.ts';

export const api = {
  public: {
    get: {
      'api/server_time': 7,
      'api/pairs': 7,
      'api/price_increments': 7,
      'api/summaries': 7,
      'api/ticker/{pair}': 7,
      'api/ticker_all': 7,
      'api/trades/{pair}': 7,
      'api/depth/{pair}': 7,
      'tradingview/history_v2': 7,
    },
  },
  private: {
    post: {
      getInfo: 4,
      transHistory: 4,
      trade: 1,
      tradeHistory: 4,
      openOrders: 4,
      orderHistory: 4,
      getOrder: 4,
      getOrderByClientOrderId: 4,
      cancelOrder: 4,
      withdrawFee: 4,
      withdrawCoin: 4,
      listDownline: 4,
      checkDownline: 4,
      createVoucher: 4,
    },
  },
  v2Private: { get: { 'order/histories': 4 } },
} as const;

/**
 * `exact` holds whole messages, down to the full stop, while `broad` holds fragments of messages
 * whose rest varies. A fragment moved to `exact` would stop matching.
 */
export const exceptions = {
  exact: errorTable({
    BadSymbol: 'invalid_pair',
    InsufficientFunds: ['Insufficient balance.'],
    OrderNotFound: ['invalid order.'],
    AuthenticationError: [
      'Invalid credentials. API not found or session has expired.',
      'Invalid credentials. Bad sign.',
    ],
  }),
  broad: errorTable({
    InvalidOrder: ['Minimum price', 'Minimum order'],
    // "client order id 7 already exists"
    DuplicateOrderId: ['already exists'],
  }),
};

export const options = {
  recvWindow: 5000,
  timeDifference: 0,
  adjustForTimeDifference: false,
  networks: { XLM: 'Stellar Token', BSC: 'bep20', TRC20: 'trc20', MATIC: 'polygon' },
};

export const features = spotOnlyFeatures({
  createOrder: { marketBuyRequiresPrice: true },
  fetchOrder: { symbolRequired: true },
  fetchOpenOrders: {},
  fetchClosedOrders: { limit: 1000, daysBack: 100000, daysBackCanceled: 1, symbolRequired: true },
  fetchOHLCV: { limit: 2000 },
});

/**
 * Below a day the exchange counts in minutes, so four hours become 4 × 60 = 240; from a day on it
 * wants a number with a capital letter.
 */
export const timeframes = {
  '1m': '1',
  '15m': '15',
  '30m': '30',
  '1h': '60',
  '4h': '240',
  '1d': '1D',
  '3d': '3D',
  '1w': '1W',
};

export const orderStatuses = { open: 'open', filled: 'closed', cancelled: 'canceled', rejected: 'rejected' };

/**
 * An approved transaction is still on its way here; only `success` counts as done.
 */
export const transactionStatuses = { success: 'ok', approved: 'pending', wait: 'pending' };
