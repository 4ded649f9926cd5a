/*
 * Holds the constants that describe and drive the One Trading adapter. Paths, error codes, list
 * rules, fees and features go into its description, while the smaller tables translate between the
 * exchange's words and the unified ones. Some of them depend on each other, so a changed spelling
 * in one may need the same change in another.
 */
import { errorTable } from '../../base/errorTable.ts';
import { invertFlatStringDictionary } from '../../base/support/index.ts';

/**
 * `as const` keeps the paths as literal types, from which the endpoint operations are typed. The
 * path market-ticker/{instrument_code} is called as publicGetMarketTickerInstrumentCode, so
 * editing a path renames its operation.
 */
export const api = {
  public: {
    get: [
      'currencies',
      'candlesticks/{instrument_code}',
      'fees',
      'instruments',
      'order-book/{instrument_code}',
      'market-ticker',
      'market-ticker/{instrument_code}',
      'time',
    ],
  },
  private: {
    get: [
      'account/balances',
      'account/fees',
      'account/orders',
      'account/orders/{order_id}',
      'account/orders/{order_id}/trades',
      'account/trades',
      'account/trades/{trade_id}',
    ],
    post: ['account/orders'],
    delete: ['account/orders', 'account/orders/{order_id}', 'account/orders/client/{client_id}'],
  },
} as const;

/**
 * Each key is an error class and each value the codes that lead to it, parted by white space, so
 * the line breaks within the longer lists do no harm.
 */
export const errorCodes = errorTable({
  InvalidOrder: `
    INVALID_CLIENT_UUID INVALID_SIDE NEGATIVE_AMOUNT NEGATIVE_PRICE MIN_SIZE_NOT_SATISFIED BAD_AMOUNT_PRECISION
    BAD_PRICE_PRECISION BAD_TRIGGER_PRICE_PRECISION MISSING_PRICE MISSING_ORDER_TYPE MISSING_SIDE MISSING_ORDER_ID`,
  OrderNotFound: 'ORDER_NOT_FOUND INVALID_ORDER_ID NOT_FOUND',
  InvalidAddress: 'ONLY_ONE_ERC20_ADDRESS_ALLOWED DEPOSIT_ADDRESS_NOT_USED',
  AuthenticationError: `
    INVALID_CREDENTIALS MISSING_CREDENTIALS INVALID_APIKEY INVALID_SCOPES INVALID_SUBJECT INVALID_ISSUER
    INVALID_AUDIENCE INVALID_DEVICE_ID INVALID_IP_RESTRICTION APIKEY_REVOKED APIKEY_EXPIRED
    SYNCHRONIZER_TOKEN_MISMATCH SESSION_EXPIRED INTERNAL_ERROR`,
  PermissionDenied: 'CLIENT_IP_BLOCKED MISSING_PERMISSION',
  BadRequest: `
    ILLEGAL_CHARS UNSUPPORTED_MEDIA_TYPE ACCOUNT_HISTORY_TIME_RANGE_TOO_BIG CANDLESTICKS_TIME_RANGE_TOO_BIG
    INVALID_INSTRUMENT_CODE INVALID_ORDER_TYPE INVALID_UNIT INVALID_PERIOD INVALID_TIME INVALID_DATE
    INVALID_CURRENCY INVALID_AMOUNT INVALID_PRICE INVALID_LIMIT INVALID_QUERY INVALID_CURSOR INVALID_ACCOUNT_ID
    INVALID_ACCOUNT_HISTORY_FROM_TIME INVALID_ACCOUNT_HISTORY_MAX_PAGE_SIZE
    INVALID_ACCOUNT_HISTORY_TIME_PERIOD INVALID_ACCOUNT_HISTORY_TO_TIME INVALID_CANDLESTICKS_GRANULARITY
    INVALID_CANDLESTICKS_UNIT INVALID_ORDER_BOOK_DEPTH INVALID_ORDER_BOOK_LEVEL INVALID_PAGE_CURSOR
    INVALID_TIME_RANGE INVALID_TRADE_ID INVALID_UI_ACCOUNT_SETTINGS MAX_OPEN_ORDERS_EXCEEDED`,
  ArgumentsRequired: `
    MISSING_CANDLESTICKS_PERIOD_PARAM MISSING_CANDLESTICKS_UNIT_PARAM MISSING_FROM_PARAM MISSING_INSTRUMENT_CODE
    MISSING_TO_PARAM MISSING_TRADE_ID`,
  InsufficientFunds: 'INSUFFICIENT_LIQUIDITY INSUFFICIENT_FUNDS',
  ExchangeNotAvailable: 'NO_TRADING SERVICE_UNAVAILABLE GATEWAY_TIMEOUT',
  DDoSProtection: 'RATELIMIT CF_RATELIMIT',
});

/**
 * Rates are fractions, so 0.0015 is 0.15 percent. Each pair holds the volume from which a rate
 * applies and the rate itself: a volume of 300 lies between 250 and 1000 and so has a taker rate
 * of 0.0013 and a maker rate of 0.0009. The rates outside the tiers equal those of the first one.
 */
export const tradingFees = {
  tierBased: true,
  percentage: true,
  taker: 0.0015,
  maker: 0.001,
  tiers: [
    {
      taker: [
        [0, 0.0015],
        [100, 0.0013],
        [250, 0.0013],
        [1000, 0.001],
        [5000, 0.0009],
        [10000, 0.00075],
        [20000, 0.00065],
      ],
      maker: [
        [0, 0.001],
        [100, 0.001],
        [250, 0.0009],
        [1000, 0.00075],
        [5000, 0.0006],
        [10000, 0.0005],
        [20000, 0.0005],
      ],
    },
  ],
};

/** The numbers of price levels in which books can be had. */
export const bookDepths = [1, 2, 4, 8, 16];

/**
 * Used by the list rules and the features alike, so that both name the same limit.
 */
const MOST_RECORDS = 100;

/**
 * The 100 days agree with the longest range named in the error of historyRequest.
 */
const timed = {
  most: MOST_RECORDS,
  picks: 'since',
  days: 100,
  turns: { cursor: 'cursor', from: 'cursor' },
};
export const listRules = {
  // It is not told by which of their times orders are chosen.
  fetchClosedOrders: { ...timed, ofChanges: true },
  fetchMyTrades: timed,
  fetchOpenOrders: { most: MOST_RECORDS, picks: 'since' },
  fetchOrderTrades: { most: MOST_RECORDS, picks: 'since until' },
};

const history = { marginMode: false, limit: MOST_RECORDS, symbolRequired: false };
const noTriggers = { trigger: false, trailing: false };
/**
 * The value of daysBackCanceled is a fraction of a day: 1 / 12 comes to two hours.
 */
export const spotFeatures = {
  sandbox: false,
  createOrder: {
    marginMode: false,
    triggerPrice: false,
    triggerPriceType: undefined,
    triggerDirection: false,
    stopLossPrice: false,
    takeProfitPrice: false,
    attachedStopLossTakeProfit: undefined,
    timeInForce: { IOC: true, FOK: true, PO: true, GTD: false },
    hedged: false,
    trailing: false,
    leverage: false,
    marketBuyByCost: false,
    marketBuyRequiresPrice: false,
    selfTradePrevention: false,
    iceberg: false,
  },
  createOrders: undefined,
  fetchMyTrades: { ...history, daysBack: 100000, untilDays: 100000 },
  fetchOrder: { marginMode: false, ...noTriggers, symbolRequired: false },
  fetchOpenOrders: { ...history, ...noTriggers },
  fetchOrders: undefined,
  fetchClosedOrders: {
    ...history,
    ...noTriggers,
    daysBack: 100000,
    daysBackCanceled: 1 / 12,
    untilDays: 100000,
  },
  fetchOHLCV: { limit: 5000 },
};

/**
 * Some words mislead: FILLED still counts as open, and only FILLED_FULLY and DONE become closed. A
 * plain CLOSED becomes canceled.
 */
export const orderStatuses = {
  FILLED: 'open',
  FILLED_FULLY: 'closed',
  FILLED_CLOSED: 'canceled',
  FILLED_REJECTED: 'rejected',
  OPEN: 'open',
  CANCELLED: 'canceled',
  REJECTED: 'rejected',
  CLOSED: 'canceled',
  FAILED: 'failed',
  STOP_TRIGGERED: 'triggered',
  DONE: 'closed',
};

export const timesInForce = {
  GOOD_TILL_CANCELLED: 'GTC',
  GOOD_TILL_TIME: 'GTT',
  IMMEDIATE_OR_CANCELLED: 'IOC',
  FILL_OR_KILL: 'FOK',
  POST_ONLY: 'PO',
};
/**
 * For the way back, from GTC to GOOD_TILL_CANCELLED. This works because no two unified values
 * above are equal; a duplicate would lose one of its words.
 */
export const ownTimesInForce = invertFlatStringDictionary(timesInForce);

/**
 * Case matters, as m is minutes and M is months. parseOHLCV joins a period and a letter, 15 and m,
 * to '15m'.
 */
export const timeframeLetters = { MINUTES: 'm', HOURS: 'h', DAYS: 'd', WEEKS: 'w', MONTHS: 'M' };

/**
 * The period and the unit, split at the slash by fetchOHLCV. The units are spelled like the keys
 * of timeframeLetters.
 */
export const timeframes = {
  '1m': '1/MINUTES',
  '5m': '5/MINUTES',
  '15m': '15/MINUTES',
  '30m': '30/MINUTES',
  '1h': '1/HOURS',
  '4h': '4/HOURS',
  '1d': '1/DAYS',
  '1w': '1/WEEKS',
  '1M': '1/MONTHS',
};
