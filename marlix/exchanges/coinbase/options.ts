const MOST_ORDERS = 1000;
const MOST_TRANSACTIONS = 100;

/** These choose by times, and a cursor leads on. */
const ofTimes = { picks: 'since', days: Infinity, turns: { cursor: 'cursor', from: 'cursor' } };

/** These know no times: each page begins after the last record of the one before. */
const ofAccount = {
  most: MOST_TRANSACTIONS,
  turns: { cursor: 'starting_after', from: 'id', time: 'created_at' },
};

/** Lists begin with the latest record. Coins that were paid in or out stand among all transactions. */
export const listRules = {
  fetchCanceledOrders: { most: MOST_ORDERS, ...ofTimes },
  fetchClosedOrders: { most: MOST_ORDERS, ...ofTimes },
  fetchDeposits: { picks: 'kind since until', ...ofAccount },
  fetchDepositsWithdrawals: { picks: 'kind since until', ...ofAccount },
  fetchLedger: { picks: 'since until', ...ofAccount },
  fetchMyTrades: { most: 3000, ...ofTimes },
  fetchOHLCV: { most: 300 },
  fetchOpenOrders: { most: MOST_ORDERS, picks: 'since' },
  fetchOrders: { most: MOST_ORDERS, ...ofTimes },
  fetchOrdersByStatus: { most: MOST_ORDERS, ...ofTimes },
  fetchTrades: { most: 1000, picks: 'since', days: Infinity, unit: 1000 },
  fetchWithdrawals: { picks: 'kind since until', ...ofAccount },
};

export const options = {
  /** Whether market data come from the endpoints for members too. */
  usePrivate: false,
  brokerId: 'marlix',
  /** Pairs that are traded almost without a fee. */
  stablePairs: [
    'BUSD-USD',
    'CBETH-ETH',
    'DAI-USD',
    'GUSD-USD',
    'GYEN-USD',
    'PAX-USD',
    'PAX-USDT',
    'USDC-EUR',
    'USDC-GBP',
    'USDT-EUR',
    'USDT-GBP',
    'USDT-USD',
    'USDT-USDC',
    'WBTC-BTC',
  ],
  fetchCurrencies: { expires: 5000 },
  /** The types of accounts that the balance counts, by interface. */
  accounts: ['wallet', 'fiat'],
  v3Accounts: ['ACCOUNT_TYPE_CRYPTO', 'ACCOUNT_TYPE_FIAT'],
  networks: {
    ERC20: 'ethereum',
    XLM: 'stellar',
    BASE: 'base',
    MATIC: 'polygon',
    ARBONE: 'arbitrum',
    OP: 'optimism',
  },
  createMarketBuyOrderRequiresPrice: true,
  advanced: true,
  fetchMarkets: 'fetchMarketsV3',
  timeDifference: 0,
  adjustForTimeDifference: false,
  fetchTicker: 'fetchTickerV3',
  fetchTickers: 'fetchTickersV3',
  fetchAccounts: 'fetchAccountsV3',
  fetchBalance: 'v2PrivateGetAccounts',
  fetchTime: 'v2PublicGetTime',
  user_native_currency: 'USD',
};

export const tradingFees = {
  taker: 0.012,
  maker: 0.006,
  tierBased: true,
  percentage: true,
  tiers: {
    taker: [
      [0, 0.006],
      [10000, 0.004],
      [50000, 0.0025],
      [100000, 0.002],
      [1000000, 0.0018],
      [15000000, 0.0016],
      [75000000, 0.0012],
      [250000000, 0.0008],
      [400000000, 0.0005],
    ],
    maker: [
      [0, 0.004],
      [10000, 0.0025],
      [50000, 0.0015],
      [100000, 0.001],
      [1000000, 0.0008],
      [15000000, 0.0006],
      [75000000, 0.0003],
      [250000000, 0],
      [400000000, 0],
    ],
  },
};

export const timeframes = {
  '1m': 'ONE_MINUTE',
  '5m': 'FIVE_MINUTE',
  '15m': 'FIFTEEN_MINUTE',
  '30m': 'THIRTY_MINUTE',
  '1h': 'ONE_HOUR',
  '2h': 'TWO_HOUR',
  '6h': 'SIX_HOUR',
  '1d': 'ONE_DAY',
};
