/*
 * Holds the fixed data that the exchange class works from: endpoint costs, error tables, default
 * options, feature limits, and the codes used for orders and transactions. Some tables serve
 * requests and others serve answers, so a code that travels both ways appears twice and both
 * places must agree. Keys of the answer tables are strings because the parsers read codes as text
 * before looking them up.
 */
import { errorTable } from '../../base/errorTable.ts';
import { InvalidOrder, PermissionDenied } from '../../base/errors.ts';
import { spotOnlyFeatures } from '../../base/features.ts';

/** Milliseconds per cost. */
export const rateLimit = 2000;

/** Binance takes 6,000 weights a minute. */
const costOf = (weight: number) => (weight * 12) / rateLimit;

/**
 * Each path becomes a typed operation: `open/v1/common/time` under `public` and `get` is called as
 * `publicGetOpenV1CommonTime`, so renaming a path breaks its callers. A Binance weight of 25 costs
 * 25 × 12 / 2000 = 0.15, or 300 milliseconds, while the exchange's own calls cost 1, or 2000
 * milliseconds. The rows of `byLimit` are upper bounds in ascending order: a depth of 300 falls
 * under 500 and weighs 25.
 */
export const api = {
  binance: {
    get: {
      ping: costOf(1),
      time: costOf(1),
      depth: {
        cost: costOf(5),
        byLimit: [
          [100, costOf(5)],
          [500, costOf(25)],
          [1000, costOf(50)],
          // Who asks for more gets 5000 levels.
          [Number.MAX_VALUE, costOf(250)],
        ],
      },
      trades: costOf(25),
      aggTrades: costOf(4),
      historicalTrades: costOf(25),
      klines: costOf(2),
      'ticker/24hr': { cost: costOf(2), noSymbol: costOf(80) },
      'ticker/price': { cost: costOf(2), noSymbol: costOf(4) },
      'ticker/bookTicker': { cost: costOf(2), noSymbol: costOf(4) },
      exchangeInfo: costOf(20),
    },
    put: { userDataStream: costOf(1) },
    post: { userDataStream: costOf(1) },
    delete: { userDataStream: costOf(1) },
  },
  /** Books and candles of the exchange's own markets. */
  own: { get: { depth: 1, klines: 1 } },
  public: {
    get: {
      'open/v1/common/time': 1,
      'open/v1/common/symbols': 1,
      'open/v1/market/depth': 1,
      'open/v1/market/trades': 1,
      'open/v1/market/agg-trades': 1,
      'open/v1/market/klines': 1,
    },
  },
  private: {
    get: {
      'open/v1/orders/detail': 1,
      'open/v1/orders': 1,
      'open/v1/account/spot': 1,
      'open/v1/account/spot/asset': 1,
      'open/v1/orders/trades': 1,
      'open/v1/withdraws': 1,
      'open/v1/deposits': 1,
      'open/v1/deposits/address': 1,
    },
    post: {
      'open/v1/orders': 1,
      'open/v1/orders/cancel': 1,
      'open/v1/orders/oco': 1,
      'open/v1/withdraws': 1,
      'open/v1/user-data-stream': 1,
    },
  },
} as const;

/**
 * Messages are listed under the name of the error they lead to. They go into the `exact` table, so
 * punctuation and final full stops are part of the key.
 */
const byMessage = errorTable({
  OnMaintenance: ['System is under maintenance.'],
  PermissionDenied: ['You are not authorized to execute this request.', "You don't have permission."],
  AuthenticationError: ['API key does not exist'],
  OrderImmediatelyFillable: [
    'Order would trigger immediately.',
    'Stop price would trigger immediately.',
    'Order would immediately match and take.',
  ],
  InsufficientFunds: ['Account has insufficient balance for requested action.'],
  ExchangeNotAvailable: ['System abnormality', 'Rest API trading is not enabled.', 'Market is closed.'],
  DDoSProtection: ['Too many requests. Please try again later.'],
  AccountSuspended: ['This action disabled is on this account.'],
});

/**
 * Codes are separated by white space, which lets long lists run over several lines. The minus sign
 * belongs to the code: 2202 and 3203 are listed without one.
 */
const byCode = errorTable({
  PermissionDenied: '-1005 -1011 -4014 -4016 -4017 -4035',
  AuthenticationError: `
    -1002 -1022 -1099 -1109 -1125 -2008 -2014 -2015 -3001 -4004 -4013 -4046 -6019 -13007`,
  OrderImmediatelyFillable: '-2021',
  InsufficientFunds: `
    -2018 -2019 -2023 -2024 -2028 -3005 -3006 -3008 -3020 -3041 -4024 -4025 -4026 -5002 -5003 -5005 -5008
    -5013 -6012 -9000 -11008 2202`,
  ExchangeNotAvailable: '-1000 -1001 -1004 -1016 -3044',
  AccountSuspended: '-3014 -3018 -3019 -3022 -3036',
  RateLimitExceeded: '-1003 -1015 -4005 -6009 -12014',
  BadResponse: '-1006 -1010',
  RequestTimeout: '-1007',
  InvalidNonce: '-1021',
  InvalidOrder: '-1013 -1014 -1112 -2022 -2025 -2026 -2027 -6005 -13006 3203 3207 3210 3211',
  OrderNotFound: '-2011 -2013 3218',
  OrderNotFillable: '-2020',
  BadSymbol: '-1121 -3002 -3027 -3028 -4018 -4019',
  BadRequest: `
    -1020 -1023 -1100 -1101 -1102 -1103 -1104 -1105 -1106 -1108 -1110 -1111 -1113 -1114 -1115 -1116 -1117
    -1118 -1119 -1120 -1127 -1128 -1130 -1131 -1136 -2016 -3003 -3009 -3011 -3013 -3016 -3021 -3023 -3025
    -3026 -3038 -3042 -3043 -4001 -4002 -4003 -4006 -4007 -4008 -4010 -4011 -4012 -4021 -4022 -4028 -4029
    -4033 -4036 -4039 -4040 -4043 -4044 -4047 -5001 -5004 -5006 -5007 -5009 -5011 -5021 -6001 -6003 -6006
    -6007 -6008 -6011 -6014 -6015 -6016 -6017 -6018 -6020 -7001 -7002 -10017 -13000 -13001 -13002 -13003
    -13004 -13005 -21001 -21002 -21003 100001003`,
});

/**
 * Messages and codes share one exact table, which works because their keys cannot coincide. The
 * `broad` keys are fragments of longer messages.
 */
export const exceptions = {
  exact: { ...byMessage, ...byCode },
  broad: { 'has no operation privilege': PermissionDenied, MAX_POSITION: InvalidOrder },
};

/**
 * The trim matters for lists written in backticks: they begin with a line break, and splitting
 * that would give an empty first word.
 */
const words = (text: string): string[] => text.trim().split(/\s+/);

/**
 * Each name maps to itself because it is also what the request sends as `interval`. Case matters:
 * `1m` is a minute and `1M` a month.
 */
export const timeframes = Object.fromEntries(
  words('1m 3m 5m 15m 30m 1h 2h 4h 6h 8h 12h 1d 3d 1w 1M').map((timeframe) => [timeframe, timeframe]),
);

const fiatCodes = words(`
  MXN UGX SEK CHF VND AED DKK KZT HUF PEN PHP USD TRY EUR NGN PLN BRL ZAR KES ARS RUB AUD NOK CZK GBP UAH GHS
  HKD CAD INR JPY NZD`);

/**
 * `fetchDepositAddress` translates through `networks`, where `ERC20` gives `ETH`.
 * `createMarketBuyOrderRequiresPrice` is also accepted as a parameter of a single order.
 * `fetchTradesMethod` is not among these defaults, so the hourly window in `fetchTrades` has to be
 * switched on by setting it.
 */
export const options = {
  createMarketBuyOrderRequiresPrice: true,
  defaultTimeInForce: 'GTC',
  hasAlreadyAuthenticatedSuccessfully: false,
  warnOnFetchOpenOrdersWithoutSymbol: true,
  recvWindow: 5000,
  timeDifference: 0,
  adjustForTimeDifference: false,
  newOrderRespType: { market: 'FULL', limit: 'FULL' },
  quoteOrderQty: false,
  networks: { ERC20: 'ETH', TRC20: 'TRX', BEP2: 'BNB', BEP20: 'BSC', OMNI: 'OMNI', EOS: 'EOS', SPL: 'SOL' },
  /** Those networks by the hosts of their block explorers. */
  reverseNetworks: {
    'etherscan.io': 'ERC20',
    'tronscan.org': 'TRC20',
    'explorer.binance.org': 'BEP2',
    'bscscan.com': 'BEP20',
    'omniexplorer.info': 'OMNI',
    'bloks.io': 'EOS',
    'explorer.solana.com': 'SPL',
  },
  impliedNetworks: { ETH: { ERC20: 'ETH' }, TRX: { TRC20: 'TRX' } },
  legalMoney: Object.fromEntries(fiatCodes.map((code) => [code, true])),
};

/**
 * Shared by several entries below. The one for closed orders spreads it into a new object, so its
 * extra field does not show up in the others.
 */
const history = { limit: 1000, daysBack: 100000, untilDays: 100000, symbolRequired: true };

export const features = spotOnlyFeatures({
  createOrder: {
    triggerPrice: true,
    timeInForce: { IOC: true, FOK: true, PO: true },
    marketBuyByCost: true,
    marketBuyRequiresPrice: true,
    selfTradePrevention: true,
    iceberg: true,
  },
  fetchMyTrades: history,
  fetchOrder: {},
  fetchOpenOrders: { limit: 1000, symbolRequired: true },
  fetchOrders: history,
  fetchClosedOrders: { ...history, daysBackCanceled: 1 },
  fetchOHLCV: { limit: 1000 },
});

/** The code under which each order type travels, and what it needs beside its size. */
export const orderTypes = new Map([
  ['LIMIT', { code: '1', hasPrice: true, hasTrigger: false }],
  ['MARKET', { code: '2', hasPrice: false, hasTrigger: false }],
  ['STOP_LOSS', { code: '3', hasPrice: false, hasTrigger: true }],
  ['STOP_LOSS_LIMIT', { code: '4', hasPrice: true, hasTrigger: true }],
  ['TAKE_PROFIT', { code: '5', hasPrice: false, hasTrigger: true }],
  ['TAKE_PROFIT_LIMIT', { code: '6', hasPrice: true, hasTrigger: true }],
  ['LIMIT_MAKER', { code: '7', hasPrice: true, hasTrigger: false }],
]);

/**
 * A bare trigger price leads to a stop loss. The take-profit types are not reachable this way and
 * have to be named as the order type.
 */
export const triggeredTypes = { MARKET: 'STOP_LOSS', LIMIT: 'STOP_LOSS_LIMIT' };

/**
 * Reads answers, where a stop-loss limit order (4) and a post-only order (7) both count as
 * `limit`. `parseOrder` tells the latter apart by the raw code.
 */
export const typesByCode = { '1': 'limit', '2': 'market', '4': 'limit', '7': 'limit' };

/**
 * The reverse of the 0 and 1 that `createOrderRequest` writes for a side; own trades are read
 * through it too.
 */
export const sidesByCode = { '0': 'buy', '1': 'sell' };

/** Under which code each time in force travels. */
export const codesOfTimesInForce = { GTC: 1, IOC: 2, FOK: 3, GTX: 4 };

/**
 * The way back is not a plain reversal: code 4 is sent for `GTX` but read as `PO`, the value
 * `parseOrder` compares with to set `postOnly`.
 */
export const timesInForce = { '1': 'GTC', '2': 'IOC', '3': 'FOK', '4': 'PO', GTX: 'PO' };

/**
 * Takes numeric codes as well as words, so both spellings lead to the same status: 2 and `FILLED`
 * are each `closed`.
 */
export const orderStatuses = {
  '-2': 'open',
  '0': 'open',
  '1': 'open',
  '2': 'closed',
  '3': 'canceled',
  '4': 'canceling',
  '5': 'rejected',
  '6': 'expired',
  NEW: 'open',
  PARTIALLY_FILLED: 'open',
  FILLED: 'closed',
  CANCELED: 'canceled',
  PENDING_CANCEL: 'canceling',
  REJECTED: 'rejected',
  EXPIRED: 'expired',
};

/**
 * Split by direction because the same code differs in meaning: 1 is `ok` for a deposit and
 * `canceled` for a withdrawal, whose success is 10.
 */
export const transactionStatuses = {
  deposit: { '0': 'pending', '1': 'ok' },
  withdrawal: {
    '0': 'pending',
    '1': 'canceled',
    '2': 'pending',
    '3': 'failed',
    '4': 'pending',
    '5': 'failed',
    '10': 'ok',
  },
};
