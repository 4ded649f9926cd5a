import { errorTable } from '../../base/errorTable.ts';

export const api = {
  public: {
    get: [
      'health',
      'constants',
      'kit',
      'tiers',
      'ticker',
      'tickers',
      'orderbook',
      'orderbooks',
      'trades',
      'chart',
      'charts',
      'minicharts',
      'oracle/prices',
      'quick-trade',
      'udf/config',
      'udf/history',
      'udf/symbols',
    ],
  },
  private: {
    get: [
      'user',
      'user/balance',
      'user/deposits',
      'user/withdrawals',
      'user/withdrawal/fee',
      'user/trades',
      'orders',
      'order',
    ],
    post: ['user/withdrawal', 'order'],
    delete: ['order/all', 'order'],
  },
} as const;

export const errorStatuses = errorTable({
  BadRequest: '400 404 405 410 429',
  AuthenticationError: '403',
  NetworkError: '500 503',
});

export const errorTexts = errorTable({
  InvalidNonce: ['API request is expired'],
  AuthenticationError: ['Invalid token'],
  OrderNotFound: ['Order not found'],
  InsufficientFunds: ['Insufficient balance'],
  OrderImmediatelyFillable: [
    'Error 1001 - Order rejected. Order could not be submitted as this order was set to a post only order.',
  ],
});

export const networks = {
  BTC: 'btc',
  ETH: 'eth',
  ERC20: 'eth',
  TRX: 'trx',
  TRC20: 'trx',
  XRP: 'xrp',
  XLM: 'xlm',
  BNB: 'bnb',
  MATIC: 'matic',
};

export const networksById = {
  eth: 'ERC20',
  ETH: 'ERC20',
  ERC20: 'ERC20',
  trx: 'TRC20',
  TRX: 'TRC20',
  TRC20: 'TRC20',
};

export const orderStatuses = { new: 'open', pfilled: 'open', filled: 'closed', canceled: 'canceled' };

/** The flags of a deposit or withdrawal; the first that is set tells its status. */
export const transactionFlags = [
  ['status', 'ok'],
  ['dismissed', 'canceled'],
  ['rejected', 'failed'],
] as const;

const plain = { marginMode: false, trigger: false, trailing: false, symbolRequired: false };
const history = { limit: 100, daysBack: 100000, untilDays: 100000 };
export const spotFeatures = {
  sandbox: true,
  createOrder: {
    marginMode: false,
    triggerPrice: true,
    triggerPriceType: undefined,
    triggerDirection: false,
    stopLossPrice: false,
    takeProfitPrice: false,
    attachedStopLossTakeProfit: undefined,
    timeInForce: { IOC: false, FOK: false, PO: true, GTD: false },
    hedged: false,
    selfTradePrevention: false,
    trailing: false,
    leverage: false,
    marketBuyByCost: false,
    marketBuyRequiresPrice: false,
    iceberg: false,
  },
  createOrders: undefined,
  fetchMyTrades: { ...history, marginMode: false, symbolRequired: false },
  fetchOrder: plain,
  fetchOpenOrders: { ...plain, limit: 100 },
  fetchOrders: { ...plain, ...history },
  fetchClosedOrders: { ...plain, ...history, daysBackCanceled: 1 },
  fetchOHLCV: { limit: 1000 },
};
