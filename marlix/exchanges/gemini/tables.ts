/*
 * Holds the constant data behind the classes: endpoints, error names, rules for lists, options and
 * the words that differ between the exchange and the unified interface. core.ts puts the larger
 * tables into the exchange's description, while index.ts and markets.ts import the small word
 * tables directly. Those for orders, times in force and transactions lead from the exchange's word
 * to the unified one; `timeframes` leads the other way.
 */
import { errorTable } from '../../base/errorTable.ts';
import { marketFeatures } from '../../base/features.ts';

/**
 * Group, verb and path make up the name of the method to call: public, get and
 * 'v1/symbols/details/{symbol}' become `publicGetV1SymbolsDetailsSymbol`, so changing a path
 * renames its method. Each group needs a base address of the same name in `urls`, and `sign` signs
 * the group "private" alone. `as const` keeps the literal texts from which the method types are
 * derived.
 */
export const api = {
  webExchange: { get: [''] },
  web: { get: ['rest-api'] },
  public: {
    get: {
      'v1/symbols': 5,
      'v1/symbols/details/{symbol}': 5,
      'v1/network/{token}': 5,
      'v1/staking/rates': 5,
      'v1/pubticker/{symbol}': 5,
      'v1/feepromos': 5,
      'v2/ticker/{symbol}': 5,
      'v2/candles/{symbol}/{timeframe}': 5,
      'v1/trades/{symbol}': 5,
      'v1/auction/{symbol}': 5,
      'v1/auction/{symbol}/history': 5,
      'v1/pricefeed': 5,
      'v1/fundingamount/{symbol}': 5,
      'v1/fundingamountreport/records.xlsx': 5,
      'v1/book/{symbol}': 5,
      'v1/earn/rates': 5,
      'v2/derivatives/candles/{symbol}/{time_frame}': 5,
      'v2/fxrate/{symbol}/{timestamp}': 5,
      'v1/riskstats/{symbol}': 5,
    },
  },
  private: {
    get: ['v1/perpetuals/fundingpaymentreport/records.xlsx'],
    post: [
      'v1/staking/unstake',
      'v1/staking/stake',
      'v1/staking/rewards',
      'v1/staking/history',
      'v1/order/new',
      'v1/order/cancel',
      'v1/wrap/{symbol}',
      'v1/order/cancel/session',
      'v1/order/cancel/all',
      'v1/order/status',
      'v1/orders',
      'v1/mytrades',
      'v1/notionalvolume',
      'v1/tradevolume',
      'v1/clearing/new',
      'v1/clearing/status',
      'v1/clearing/cancel',
      'v1/clearing/confirm',
      'v1/balances',
      'v1/balances/staking',
      'v1/notionalbalances/{currency}',
      'v1/transfers',
      'v2/transfers',
      'v1/addresses/{network}',
      'v1/deposit/{network}/newAddress',
      'v1/deposit/{currency}/newAddress',
      'v1/withdraw/{currency}',
      'v1/account/transfer/{currency}',
      'v1/payments/addbank',
      'v1/payments/methods',
      'v1/payments/sen/withdraw',
      'v1/balances/earn',
      'v1/earn/interest',
      'v1/earn/history',
      'v1/approvedAddresses/{network}/request',
      'v1/approvedAddresses/account/{network}',
      'v1/approvedAddresses/{network}/remove',
      'v1/account',
      'v1/account/create',
      'v1/account/list',
      'v1/heartbeat',
      'v1/roles',
      'v1/custodyaccountfees',
      'v1/withdraw/{currencyCodeLowerCase}/feeEstimate',
      'v1/payments/addbank/cad',
      'v1/transactions',
      'v1/margin/account',
      'v1/margin/rates',
      'v1/margin/order/preview',
      'v1/clearing/list',
      'v1/clearing/broker/list',
      'v1/clearing/broker/new',
      'v1/clearing/trades',
      'v1/instant/quote',
      'v1/instant/execute',
      'v1/account/rename',
      'v1/oauth/revokeByToken',
      'v1/margin',
      'v1/perpetuals/fundingPayment',
      'v1/perpetuals/fundingpaymentreport/records.json',
      'v1/positions',
    ],
  },
} as const;

/**
 * Written from error class to HTTP status, for answers judged by their status.
 */
export const httpExceptions = errorTable({
  BadRequest: '400',
  PermissionDenied: '403',
  OrderNotFound: '404',
  InsufficientFunds: '406',
  RateLimitExceeded: '429',
  ExchangeNotAvailable: '502',
  OnMaintenance: '503',
});

/**
 * `handleErrors` compares the exact names with the answer's `reason` and message, and seeks the
 * broad ones inside the message or the raw body. Code words share one string, parted by white
 * space; whole sentences contain spaces themselves and so stand in arrays.
 */
export const exceptions = {
  exact: errorTable({
    BadRequest: `
      AuctionNotOpen ClientOrderIdTooLong ClientOrderIdMustBeString ConflictingOptions EndpointMismatch
      EndpointNotFound IneligibleTiming InvalidJson InvalidSymbol InvalidTimestampInPayload OptionsMustBeArray
      UnsupportedOption`,
    AuthenticationError: `
      InvalidApiKey InvalidSignature MissingApikeyHeader MissingRole MissingPayloadHeader MissingSignatureHeader
      NoSSL`,
    InvalidOrder: `
      InvalidOrderType InvalidPrice InvalidQuantity InvalidSide InvalidStopPrice InvalidStopPriceBuy
      InvalidStopPriceRatio InvalidStopPriceSell MarketNotOpen MissingOrderField`,
    InsufficientFunds: 'InsufficientFunds',
    InvalidNonce: 'InvalidNonce',
    OnMaintenance: 'Maintenance',
    OrderNotFound: 'OrderNotFound',
    RateLimitExceeded: 'RateLimit',
  }),
  broad: errorTable({
    OnMaintenance: ['The Gemini Exchange is currently undergoing maintenance.'],
    ExchangeNotAvailable: [
      'We are investigating technical issues with the Gemini Exchange.',
      'Internal Server Error',
    ],
  }),
};

/**
 * Shared by the list rules and the features, so that the limit applied and the limit announced
 * stay equal.
 */
const MOST_TRADES = 500;

/** From a time on the oldest come. Whole seconds lead on, so that nothing of the last moment is left out. */
const turns = { cursor: 'timestamp', from: 'timestamp', isOnward: true };

/** Without a time, lists hold the latest records. */
export const listRules = {
  fetchDepositsWithdrawals: { most: 50, picks: 'since until', turns: { ...turns, from: 'timestampms' } },
  fetchMyTrades: { most: MOST_TRADES, picks: 'since until', turns },
  // All candles that there are come at once.
  fetchOHLCV: { most: 10000, picks: 'since until' },
  fetchOpenOrders: { most: Infinity, picks: 'until' },
  fetchTrades: {
    most: MOST_TRADES,
    picks: 'since until',
    // A time would give the newest after it. This begins with the earliest that there are.
    using: { since_tid: 0 },
    turns: { cursor: 'since_tid', from: 'tid', isOnward: true },
  },
};

/**
 * Defaults that the classes read while running; `tradingPairs` joins them once the currencies have
 * been fetched. The order of `quoteCurrencies` matters: GUSD and RLUSD must precede USD, or
 * "BTCRLUSD" would split into BTCRL and USD. An id that goes wrong even so belongs in
 * `conflictingMarkets`, whose keys are in lower case because `splitPair` looks them up that way.
 */
export const options = {
  /** Or "fetch_markets_from_web": the table in the API documentation. */
  fetchMarketsMethod: 'fetch_markets_from_api',
  fetchMarketsFromAPI: {
    fetchDetailsForAllSymbols: false,
    /** The first that an id ends with is its quote. */
    quoteCurrencies: 'USDT GUSD RLUSD USD DAI EUR GBP SGD BTC ETH LTC BCH SOL USDC'.split(' '),
  },
  fetchMarkets: { webApiEnable: true, webApiRetries: 10 },
  fetchUsdtMarkets: ['btcusdt', 'ethusdt'],
  fetchCurrencies: { webApiEnable: true, webApiRetries: 5, webApiMuteFailure: true },
  /** Or "fetchTickerV2"; any other name joins the two. */
  fetchTickerMethod: 'fetchTickerV1',
  networks: {
    BTC: 'bitcoin',
    ERC20: 'ethereum',
    BCH: 'bitcoincash',
    LTC: 'litecoin',
    ZEC: 'zcash',
    FIL: 'filecoin',
    DOGE: 'dogecoin',
    XTZ: 'tezos',
    AVAXX: 'avalanche',
    SOL: 'solana',
    ATOM: 'cosmos',
    DOT: 'polkadot',
    XRP: 'xrpl',
  },
  /** Any other word stands for seconds. */
  nonce: 'milliseconds',
  /** Ids that their ending would split at the wrong place. */
  conflictingMarkets: {
    paxgusd: { base: 'PAXG', quote: 'USD' },
    usdgusd: { base: 'USDG', quote: 'USD' },
    moodengusd: { base: 'MOODENG', quote: 'USD' },
  },
  brokenPairs: 'efilusd maticrlusd maticusdc eurusdc maticgusd maticusd efilfil eurusd'.split(' '),
};

/**
 * Spot markets and linear swaps share one set. A trigger price and a time in force are both
 * offered for orders, though not together in one order.
 */
export const features = {
  default: marketFeatures({
    sandbox: true,
    createOrder: { triggerPrice: true, timeInForce: { IOC: true, FOK: true, PO: true } },
    fetchMyTrades: { limit: MOST_TRADES, symbolRequired: true },
    fetchOrder: {},
    fetchOpenOrders: {},
    fetchOHLCV: {},
  }),
  spot: { extends: 'default' },
  swap: { linear: { extends: 'default' }, inverse: undefined },
  future: { linear: undefined, inverse: undefined },
};

/**
 * The values fill the `{timeframe}` of the candle path, so they must be the exchange's spelling.
 * Hours and days differ from the unified names, minutes do not.
 */
export const timeframes = {
  '1m': '1m',
  '5m': '5m',
  '15m': '15m',
  '30m': '30m',
  '1h': '1hr',
  '6h': '6hr',
  '1d': '1day',
};

/**
 * Tells whether a market counts as active. Restricted states still do, even "cancel_only"; just
 * "closed" does not.
 */
export const marketStatuses = {
  open: true,
  closed: false,
  cancel_only: true,
  post_only: true,
  limit_only: true,
};

/**
 * Stop orders are read as "limit", too, and are told apart by their `triggerPrice`. Market types
 * occur here for reading orders, though `createOrder` refuses to place them.
 */
export const orderTypes = {
  'exchange limit': 'limit',
  'exchange stop limit': 'limit',
  'stop-limit': 'limit',
  'market buy': 'market',
  'market sell': 'market',
};

/** What the parameter `type` of an order may say. */
export const limitTypes = ['limit', 'exchange limit'];
/**
 * With these a trigger price is required, while the kinds above merely allow one.
 */
export const stopLimitTypes = ['stopLimit', 'exchange stop limit'];

/** An order's time in force is the first of its `options`. */
export const timesInForce = { 'immediate-or-cancel': 'IOC', 'fill-or-kill': 'FOK', 'maker-or-cancel': 'PO' };

/**
 * "Advanced" counts as done, just like "Complete".
 */
export const transactionStatuses = { Advanced: 'ok', Complete: 'ok', Pending: 'pending' };
