import { errorTable } from '../../base/errorTable.ts';
import { spotOnlyFeatures } from '../../base/features.ts';

export const api = {
  public: {
    get: [
      'book/{currency}/{quote}',
      'chart/week',
      'chart/week/{currency}/{quote}',
      'currency',
      'currency/available',
      'currency/quotes',
      'currency/{currency}',
      'pair',
      'pair/available',
      'ticker',
      'ticker/{base}/{quote}',
      'time',
      'trade/history/{currency}/{quote}',
      'trade/fee/{currency}/{quote}',
      'trade/feeLevels',
      'transaction/bindings',
    ],
  },
  private: {
    get: [
      'auth/account',
      'auth/account/currency/{currency}/{type}',
      'auth/order',
      'auth/order/getOrder/{id}',
      'auth/order/pair/{currency}/{quote}',
      'auth/order/pair/{currency}/{quote}/active',
      'auth/stopOrder',
      'auth/stopOrder/getOrder/{id}',
      'auth/stopOrder/pair/{currency}/{quote}',
      'auth/stopOrder/pair/{currency}/{quote}/active',
      'auth/trade',
      'auth/trade/pair/{currency}/{quote}',
      'auth/trade/fee/{currency}/{quote}',
      'auth/transaction',
      'auth/transaction/bindings',
      'auth/transaction/bindings/{currency}',
      'auth/transaction/{id}',
      'auth/transfer',
    ],
    post: [
      'auth/order/cancel',
      'auth/order/cancelAll',
      'auth/order/cancelAll/{currency}/{quote}',
      'auth/order/place',
      'auth/spot/deposit',
      'auth/spot/withdraw',
      'auth/stopOrder/cancel',
      'auth/stopOrder/cancelAll',
      'auth/stopOrder/cancelAll/{currency}/{quote}',
      'auth/stopOrder/place',
      'auth/transaction/depositAddress',
      'auth/transaction/withdraw',
      'auth/transaction/withdraw/cancel',
      'auth/transaction/withdraw/confirm',
      'auth/transaction/withdraw/resendCode',
      'auth/transfer/email',
      'auth/transfer/id',
      'auth/transfer/phone',
    ],
  },
} as const;

export const exceptions = {
  exact: errorTable({
    ExchangeError: 'NOT_FOUND REQUEST_REJECTED',
    ExchangeNotAvailable: 'SERVICE_UNAVAILABLE',
    AuthenticationError:
      'NOT_AUTHORIZED BAD_CREDENTIALS COOKIE_THEFT INSUFFICIENT_AUTHENTICATION UNKNOWN_LOCATION',
    PermissionDenied: 'FORBIDDEN ACCESS_DENIED',
    BadRequest: `
      BAD_REQUEST HTTP_MEDIA_TYPE_NOT_SUPPORTED MEDIA_TYPE_NOT_ACCEPTABLE METHOD_ARGUMENT_NOT_VALID
      VALIDATION_ERROR`,
    AccountSuspended: 'ACCOUNT_EXPIRED CREDENTIALS_EXPIRED',
    RateLimitExceeded: 'TOO_MANY_REQUESTS',
    InsufficientFunds: 'INSUFFICIENT_FUNDS',
    InvalidOrder: 'ORDER_VALIDATION BAD_TICKS',
  }),
  broad: errorTable({
    AuthenticationError: ['invalid API key, signature or digest', 'The API key was revoked'],
    InvalidNonce: ['request expired or bad'],
    BadRequest: ['For input string'],
    BadSymbol: [
      'Unable to resolve currency by tag',
      "Can't find currency with tag",
      'Unable to place order because pair is in inactive state',
    ],
    AccountSuspended: ['API keys are not available for'],
  }),
};

export const commonCurrencies = {
  BUX: 'Buxcoin',
  CBT: 'Community Business Token',
  CTC: 'CyberTronchain',
  DMD: 'Diamond Coin',
  FREN: 'Frenchie',
  GDX: 'GoldenX',
  GEC: 'Geco One',
  GEM: 'NFTmall',
  GMT: 'GMT Token',
  IMC: 'IMCoin',
  MT: 'Monarch',
  TPAY: 'Tetra Pay',
  TRADE: 'Smart Trade Coin',
  TSL: 'Treasure SL',
  UNO: 'Unobtanium',
  WAR: 'Warrior Token',
};

export const options = {
  defaultType: 'spot',
  types: { wallet: 'ACCOUNT_TYPE_WALLET', funding: 'ACCOUNT_TYPE_WALLET', spot: 'ACCOUNT_TYPE_SPOT' },
  accounts: { ACCOUNT_TYPE_WALLET: 'wallet', ACCOUNT_TYPE_SPOT: 'spot' },
  fetchTradingFee: { method: 'fetchPrivateTradingFee' },
  timeDifference: 0,
  adjustForTimeDifference: true,
};

export const features = spotOnlyFeatures({
  createOrder: { triggerPrice: true },
  fetchMyTrades: { limit: 1000, daysBack: 100000 },
  fetchOrder: { trigger: true },
  fetchOpenOrders: { symbolRequired: true },
  fetchClosedOrders: { limit: 1000, daysBack: 100000, daysBackCanceled: 1, trigger: true },
});

export const cryptoTypes = ['CURRENCY_TYPE_CRYPTO', 'CURRENCY_TYPE_IEO'];

export const tradeSides = { TRADE_DIRECTION_BUY: 'buy', TRADE_DIRECTION_SELL: 'sell' };

export const orderStatuses = {
  ORDER_STATUS_PLACED: 'open',
  ORDER_STATUS_CLOSED: 'closed',
  ORDER_STATUS_CANCELLED: 'canceled',
};

/** The answers to placing and cancelling tell the status in a sentence; the first word found counts. */
export const statusWords = { cancel: 'canceled', accept: 'open' };

export const orderTypes = { ORDER_TYPE_MARKET: 'market', ORDER_TYPE_LIMIT: 'limit' };

export const timesInForce = {
  ORDER_CONDITION_GOOD_TILL_CANCELLED: 'GTC',
  ORDER_CONDITION_IMMEDIATE_OR_CANCEL: 'IOC',
  ORDER_CONDITION_FILL_OR_KILL: 'FOK',
};

export const transactionStatuses = {
  TRANSACTION_STATUS_CONFIRMED: 'ok',
  TRANSACTION_STATUS_EXECUTED: 'ok',
  TRANSACTION_STATUS_CHECKING: 'pending',
  TRANSACTION_STATUS_CANCELLED: 'canceled',
  TRANSACTION_STATUS_FAILED: 'failed',
  TRANSACTION_STATUS_REJECTED: 'failed',
};

export const transactionTypes = {
  TRANSACTION_TYPE_DEPOSIT: 'deposit',
  TRANSACTION_TYPE_WITHDRAWAL: 'withdrawal',
};

export const transferStatuses = {
  TRANSFER_STATUS_COMPLETED: 'ok',
  TRANSFER_STATUS_PENDING: 'pending',
  TRANSFER_STATUS_UNVERIFIED: 'pending',
  TRANSFER_STATUS_REJECTED: 'failed',
  TRANSFER_STATUS_CANCELLED: 'canceled',
};
