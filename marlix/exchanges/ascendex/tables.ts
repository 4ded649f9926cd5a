/*
 * Holds the fixed data that steers the exchange's classes: endpoint paths, error codes, list
 * rules, time frames, default options and features. The keys and paths of the endpoint tree
 * correspond to the method names called elsewhere: v2, private, accountGroup, post and
 * "futures/leverage" together answer to v2PrivateAccountGroupPostFuturesLeverage. A path renamed
 * here therefore has to be renamed at its callers too. Only the error table and the features are
 * passed through a helper, once, when the module loads.
 */
import { errorTable } from '../../base/errorTable.ts';
import { marketFeatures } from '../../base/features.ts';

/** The level below "private" tells what precedes a path: the account's group, or its group and category. */
export const api = {
  v1: {
    public: {
      get: [
        'assets',
        'products',
        'ticker',
        'barhist/info',
        'barhist',
        'depth',
        'trades',
        'cash/assets',
        'cash/products',
        'margin/assets',
        'margin/products',
        'futures/collateral',
        'futures/contracts',
        'futures/ref-px',
        'futures/market-data',
        'futures/funding-rates',
        'risk-limit-info',
        'exchange-info',
      ],
    },
    private: {
      get: [
        'info',
        'wallet/transactions',
        'wallet/deposit/address',
        'data/balance/snapshot',
        'data/balance/history',
      ],
      accountCategory: {
        get: ['balance', 'order/open', 'order/status', 'order/hist/current', 'risk'],
        post: ['order', 'order/batch'],
        delete: ['order', 'order/all', 'order/batch'],
      },
      accountGroup: {
        get: [
          'cash/balance',
          'margin/balance',
          'margin/risk',
          'futures/collateral-balance',
          'futures/position',
          'futures/risk',
          'futures/funding-payments',
          'order/hist',
          'spot/fee',
        ],
        post: ['transfer', 'futures/transfer/deposit', 'futures/transfer/withdraw'],
      },
    },
  },
  v2: {
    public: {
      get: [
        'assets',
        'futures/contract',
        'futures/collateral',
        'futures/pricing-data',
        'futures/ticker',
        'risk-limit-info',
      ],
    },
    private: {
      data: { get: ['order/hist'] },
      get: ['account/info'],
      accountGroup: {
        get: [
          'order/hist',
          'futures/position',
          'futures/free-margin',
          'futures/order/hist/current',
          'futures/funding-payments',
          'futures/order/open',
          'futures/order/status',
        ],
        post: [
          'futures/isolated-position-margin',
          'futures/margin-type',
          'futures/leverage',
          'futures/transfer/deposit',
          'futures/transfer/withdraw',
          'futures/order',
          'futures/order/batch',
          'futures/order/open',
          'subuser/subuser-transfer',
          'subuser/subuser-transfer-hist',
        ],
        delete: ['futures/order', 'futures/order/batch', 'futures/order/all'],
      },
    },
  },
} as const;

/** By code, or by the message where that tells more. */
export const errorCodes = errorTable({
  BadRequest: `
    1900 100001 100002 100003 100004 100005 100006 100007 100010 100011 100012 100013 150001`,
  AuthenticationError: '2100 100009 200001 200010',
  BadSymbol: '5002 6001 100008 300012 310004',
  InsufficientFunds: '6010 300011 310001',
  InvalidOrder: `
    60060 600503 300001 300002 300003 300004 300005 300006 300007 300008 300009 300013 300014 300020 300031
    310002 310003 310005`,
  PermissionDenied: '200014 200015',
  AccountSuspended: '300021',
  OrderNotFound: ['Trying to cancel non-open order', 'The order is already filled or canceled.'],
  CancelPending: ['Duplicated order cancel request.'],
});

/**
 * Deposits, withdrawals and the combined list all refer to this one object, so a change here
 * reaches all three. Funding history has its own rule because its page size differs.
 */
const ofPayments = { most: 50, picks: 'since until', turns: { page: 'page' } };

/** Orders from a time on begin with the oldest. Of everything else, the newest records come. */
export const listRules = {
  // No document tells whether orders are chosen by their start or by their end.
  fetchClosedOrders: { most: 1000, days: Infinity, ofChanges: true },
  fetchOpenOrders: { most: Infinity, picks: 'until' },
  fetchTrades: { most: 100, picks: 'since until' },
  fetchDeposits: ofPayments,
  fetchWithdrawals: ofPayments,
  fetchDepositsWithdrawals: ofPayments,
  fetchFundingHistory: { usual: 100, picks: 'since until', page: 25, turns: { page: 'page' } },
};

/**
 * Up to twelve hours the value is the number of minutes as a string: "12h" is 12 × 60 = "720".
 * From a day on it is a count with a letter. Mind the case: the key "1m" is one minute and is sent
 * as "1", while the value "1m" belongs to the key "1M", one month.
 */
export const timeframes = {
  '1m': '1',
  '5m': '5',
  '15m': '15',
  '30m': '30',
  '1h': '60',
  '2h': '120',
  '4h': '240',
  '6h': '360',
  '12h': '720',
  '1d': '1d',
  '1w': '1w',
  '1M': '1m',
};

/**
 * Defaults that the classes fall back on. accountsByType translates a market type into the
 * exchange's name for the account, so "swap" becomes "futures" and "spot" becomes "cash". The
 * method under fetchClosedOrders has to be one of the two spot histories that the order queries
 * know. In networks the key is the unified code and the value the exchange's own chain name, so
 * BSC stands for "BEP20 (BSC)"; the spelling and case of the values matter.
 */
export const options = {
  'account-category': 'cash',
  /** What the paths of this user begin with; it is asked for unless given. */
  'account-group': undefined,
  fetchClosedOrders: { method: 'v2PrivateDataGetOrderHist' },
  defaultType: 'spot',
  accountsByType: { spot: 'cash', swap: 'futures', margin: 'margin' },
  transfer: { fillResponseFromRequest: true },
  networks: {
    BSC: 'BEP20 (BSC)',
    ARB: 'arbitrum',
    SOL: 'Solana',
    AVAX: 'avalanche C chain',
    OMNI: 'Omni',
    TRC20: 'TRC20',
    ERC20: 'ERC20',
    GO20: 'GO20',
    BEP2: 'BEP2',
    BTC: 'Bitcoin',
    BCH: 'Bitcoin ABC',
    LTC: 'Litecoin',
    MATIC: 'Matic Network',
    AKT: 'Akash',
  },
};

/**
 * Spread into both the spot and the derivative features, so an edit here changes both. Whatever
 * holds for one kind only belongs in its own entry below.
 */
const ofAllMarkets = {
  sandbox: true,
  createOrder: { marginMode: true, triggerPrice: true, timeInForce: { IOC: true, FOK: true, PO: true } },
  fetchOrder: { marketType: true },
  fetchOpenOrders: { marketType: true },
  fetchOHLCV: { limit: 500 },
};

/**
 * Batches of up to 10 orders are listed for spot alone, in keeping with createOrders, which
 * refuses swaps. Linear swaps take their features from forDerivatives by name. Inverse swaps and
 * dated futures are undefined, which marks them as not offered. The limit of 1000 closed orders
 * agrees with the one in listRules, and the two should change together.
 */
export const features = {
  spot: marketFeatures({
    ...ofAllMarkets,
    createOrders: { max: 10 },
    fetchClosedOrders: { limit: 1000, daysBack: 100000, daysBackCanceled: 1, untilDays: 100000 },
  }),
  forDerivatives: marketFeatures({ ...ofAllMarkets, fetchClosedOrders: { limit: 1000 } }),
  swap: { linear: { extends: 'forDerivatives' }, inverse: undefined },
  future: { linear: undefined, inverse: undefined },
};
