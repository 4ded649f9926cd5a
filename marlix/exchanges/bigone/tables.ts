/*
 * Holds the fixed data that the bigone class works from: its endpoints, error codes, options, list
 * limits and features, and the tables that translate timeframes, types and states. Nothing here
 * sends a request; the class merges some tables into its description and reads others directly
 * while building requests and parsing answers. Several entries have to agree with each other and
 * with constants in the class, above all the limits.
 */
import { errorTable } from '../../base/errorTable.ts';
import { spotOnlyFeatures } from '../../base/features.ts';

/**
 * The names of the operations follow from group, verb and path: public, get and
 * asset_pairs/{asset_pair_name}/ticker make publicGetAssetPairsAssetPairNameTicker. Changing a
 * path therefore renames the method that the class calls. The const assertion keeps the literal
 * texts in the type, from which the operations get their types.
 */
export const api = {
  public: {
    get: [
      'ping',
      'asset_pairs',
      'asset_pairs/{asset_pair_name}/depth',
      'asset_pairs/{asset_pair_name}/trades',
      'asset_pairs/{asset_pair_name}/ticker',
      'asset_pairs/{asset_pair_name}/candles',
      'asset_pairs/tickers',
    ],
  },
  private: {
    get: [
      'accounts',
      'fund/accounts',
      'assets/{asset_symbol}/address',
      'orders',
      'orders/{id}',
      'orders/multi',
      'trades',
      'withdrawals',
      'deposits',
    ],
    post: ['orders', 'orders/{id}/cancel', 'orders/cancel', 'withdrawals', 'transfer'],
  },
  contractPublic: {
    get: [
      'symbols',
      'instruments',
      'depth@{symbol}/snapshot',
      'instruments/difference',
      'instruments/prices',
    ],
  },
  contractPrivate: {
    get: [
      'accounts',
      'orders/{id}',
      'orders',
      'orders/opening',
      'orders/count',
      'orders/opening/count',
      'trades',
      'trades/count',
    ],
    post: ['orders', 'orders/batch'],
    put: ['positions/{symbol}/margin', 'positions/{symbol}/risk-limit'],
    delete: ['orders/{id}', 'orders/batch'],
  },
  webExchange: {
    get: ['v3/assets'],
  },
} as const;

/** By code, or by the message where that tells more. */
export const errorCodes = errorTable({
  BadRequest: '10001 10007',
  BadSymbol: '10013 60100',
  InsufficientFunds: '10014 40603',
  PermissionDenied: '10403 40301',
  RateLimitExceeded: '10429',
  AuthenticationError: '40004 40103 40104',
  DuplicateOrderId: '54041',
  InvalidOrder: [
    '40604',
    '40605',
    '40120',
    '40121',
    "Amount's scale must greater than AssetPair's base scale",
    "Price mulit with amount should larger than AssetPair's min_quote_value",
  ],
});

/**
 * The accounts serve transfer, where fund and funding lead to the same account, as do future and
 * swap. The correction is in milliseconds and is added in nonce, so a negative value sets the
 * clock back. In networks the key is the unified code and the value the exchange's name for the
 * chain; USDT has a default network of its own.
 */
export const options = {
  accountsByType: { spot: 'SPOT', fund: 'FUND', funding: 'FUND', future: 'CONTRACT', swap: 'CONTRACT' },
  transfer: { fillResponseFromRequest: true },
  exchangeMillisecondsCorrection: -100,
  fetchCurrencies: { webApiEnable: true, webApiRetries: 5, webApiMuteFailure: true },
  defaultNetwork: 'ERC20',
  defaultNetworks: { USDT: 'TRC20' },
  networks: {
    ABBC: 'ABBC',
    ACA: 'Acala',
    AE: 'Aeternity',
    ALGO: 'Algorand',
    APT: 'Aptos',
    AR: 'Arweave',
    ASTR: 'Astar',
    AVAXC: 'Avax',
    AVAXX: 'AvaxChain',
    BEAM: 'Beam',
    BEP20: 'BinanceSmartChain',
    BITCI: 'BitciChain',
    BTC: 'Bitcoin',
    BCH: 'BitcoinCash',
    BSV: 'BitcoinSV',
    CELO: 'Celo',
    CKKB: 'CKB',
    ATOM: 'Cosmos',
    CRC20: 'CRO',
    DASH: 'Dash',
    DOGE: 'Dogecoin',
    XEC: 'ECash',
    EOS: 'EOS',
    ETH: 'Ethereum',
    ETC: 'EthereumClassic',
    ETHW: 'EthereumPow',
    FTM: 'Fantom',
    FIL: 'Filecoin',
    FSN: 'Fusion',
    GRIN: 'Grin',
    ONE: 'Harmony',
    HRC20: 'Hecochain',
    HBAR: 'Hedera',
    HNT: 'Helium',
    ZEN: 'Horizen',
    IOST: 'IOST',
    IRIS: 'IRIS',
    KLAY: 'Klaytn',
    KSM: 'Kusama',
    LTC: 'Litecoin',
    XMR: 'Monero',
    GLMR: 'Moonbeam',
    NEAR: 'Near',
    NEO: 'Neo',
    NEON3: 'NeoN3',
    OASIS: 'Oasis',
    OKC: 'Okexchain',
    ONT: 'Ontology',
    OPTIMISM: 'Optimism',
    DOT: 'Polkadot',
    MATIC: 'Polygon',
    QTUM: 'Qtum',
    REI: 'REI',
    XRP: 'Ripple',
    SGB: 'SGB',
    SDN: 'Shiden',
    SOL: 'Solana',
    XLM: 'Stellar',
    TERA: 'Tera',
    XTZ: 'Tezos',
    TRC20: 'Tron',
    VET: 'Vechain',
    VSYS: 'VSystems',
    WAX: 'WAX',
    ZEC: 'Zcash',
  },
};

/** The exchange chooses by no time. */
const untimed = { most: 200, picks: 'since until' };
/**
 * Both ways of continuing a list use the same field of the exchange, page_token.
 */
const turns = { cursor: 'page_token', from: 'page_token' };
const transfers = { usual: 200, picks: 'since until', turns };
/**
 * Keyed by the unified method's name. Open orders have no entry for turning pages, unlike the
 * other lists of orders. The 500 for candles must stay equal to MOST_CANDLES in the class, which
 * sizes its requests by it.
 */
export const listRules = {
  fetchOrders: { ...untimed, turns },
  fetchOpenOrders: untimed,
  fetchClosedOrders: { ...untimed, turns },
  fetchMyTrades: { ...untimed, turns },
  fetchTrades: untimed,
  fetchDeposits: transfers,
  fetchWithdrawals: transfers,
  fetchOHLCV: { most: 500 },
};

/**
 * The symbol is required because the methods described by this refuse a call without one, through
 * spotMarket. The limit repeats the 200 of listRules.
 */
const ofOneMarket = { limit: 200, symbolRequired: true };

/** Of contracts there are only markets, tickers and order books. */
export const features = spotOnlyFeatures({
  createOrder: {
    triggerPrice: true,
    triggerDirection: true,
    timeInForce: { IOC: true, PO: true },
  },
  fetchMyTrades: ofOneMarket,
  fetchOrder: {},
  fetchOpenOrders: ofOneMarket,
  fetchOrders: ofOneMarket,
  fetchClosedOrders: ofOneMarket,
  fetchOHLCV: { limit: 500 },
});

/**
 * The keys differ by case: 1m is a minute and 1M a month, so they must not be lowercased before
 * the lookup.
 */
export const timeframes = {
  '1m': 'min1',
  '5m': 'min5',
  '15m': 'min15',
  '30m': 'min30',
  '1h': 'hour1',
  '3h': 'hour3',
  '4h': 'hour4',
  '6h': 'hour6',
  '12h': 'hour12',
  '1d': 'day1',
  '1w': 'week1',
  '1M': 'month1',
};

/**
 * Read in two ways: the values translate the types in answers, and the keys are the list of types
 * declared for new orders.
 */
export const orderTypes = { STOP_LIMIT: 'limit', STOP_MARKET: 'market', LIMIT: 'limit', MARKET: 'market' };
/**
 * FIRED, like PENDING, is still open. The words ALL and CLOSED, which the class sends as a state,
 * are filters for requests and have no place here.
 */
export const orderStatuses = {
  PENDING: 'open',
  FIRED: 'open',
  FILLED: 'closed',
  CANCELLED: 'canceled',
  REJECTED: 'rejected',
};
/**
 * Several states fall together: WITHHOLD, CONFIRMED and COMPLETED all read as ok, so the raw
 * record in info is needed to tell them apart.
 */
export const transactionStatuses = {
  WITHHOLD: 'ok',
  UNCONFIRMED: 'pending',
  CONFIRMED: 'ok',
  COMPLETED: 'ok',
  PENDING: 'pending',
  FAILED: 'failed',
  CANCELLED: 'canceled',
};
