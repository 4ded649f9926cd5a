/*
 * Holds the exchange's settings as plain data: names of networks, accounts and candle periods,
 * rules for reading lists and histories page by page, and the default options. Small shared pieces
 * are spread into the larger tables, and a key written after a spread replaces the one from the
 * spread; fetchTrades thus turns the 89 days of byId into 7. The rules are keyed by operation, and
 * the history rules once more by the account or market they hold for. The options are read by name
 * elsewhere, for instance by the loading of markets, so renaming a key here breaks its readers
 * without a type error.
 */
import type { ListRule } from '../../base/exchange/calls/pages.ts';
import { invertFlatStringDictionary } from '../../base/support/index.ts';

/**
 * From the common network code to the exchange's own chain id. Many pairs are alike, but others
 * differ entirely, such as BEP20 and BSC or OASIS and ROSE, so neither side can stand in for the
 * other.
 */
const networks = {
  TRC20: 'TRC20',
  ERC20: 'ERC20',
  BEP20: 'BSC',
  ATOM: 'ATOM',
  ACA: 'AcalaToken',
  APT: 'Aptos',
  ARBONE: 'ArbitrumOne',
  ARBNOVA: 'ArbitrumNova',
  AVAXC: 'C-Chain',
  AVAXX: 'X-Chain',
  AR: 'Arweave',
  BCH: 'BCH',
  BCHA: 'BCHA',
  BITCI: 'BITCI',
  BTC: 'BTC',
  CELO: 'CELO',
  CSPR: 'CSPR',
  ADA: 'Cardano',
  CHZ: 'ChilizChain',
  CRC20: 'CronosChain',
  DOGE: 'DOGE',
  DOT: 'DOT',
  EOS: 'EOS',
  ETHF: 'ETHFAIR',
  ETHW: 'ETHW',
  ETC: 'ETC',
  EGLD: 'Elrond',
  FIL: 'FIL',
  FIO: 'FIO',
  FTM: 'Fantom',
  HRC20: 'HECO',
  ONE: 'Harmony',
  HNT: 'Helium',
  ICP: 'ICP',
  IOTX: 'IoTeX',
  KARDIA: 'KAI',
  KAVA: 'KAVA',
  KDA: 'KDA',
  KLAY: 'Klaytn',
  KSM: 'Kusama',
  LAT: 'LAT',
  LTC: 'LTC',
  MINA: 'MINA',
  MOVR: 'MOVR',
  METIS: 'MetisToken',
  GLMR: 'Moonbeam',
  NEAR: 'NEARProtocol',
  NULS: 'NULS',
  OASYS: 'OASYS',
  OASIS: 'ROSE',
  OMNI: 'OMNI',
  ONT: 'Ontology',
  OPTIMISM: 'Optimism',
  OSMO: 'Osmosis',
  POKT: 'PocketNetwork',
  MATIC: 'Polygon',
  QTUM: 'QTUM',
  REEF: 'REEF',
  SOL: 'SOL',
  SYS: 'SYS',
  SXP: 'Solar',
  XYM: 'Symbol',
  TON: 'TON',
  TT: 'TT',
  TLOS: 'Telos',
  THETA: 'ThetaToken',
  VITE: 'VITE',
  WAVES: 'WAVES',
  WAX: 'WAXP',
  WEMIX: 'WEMIXMainnet',
  XDC: 'XDCNetworkXDC',
  XRP: 'XRP',
  FET: 'FETCH',
  NEM: 'NEM',
  REI: 'REINetwork',
  ZIL: 'ZIL',
  ABBC: 'ABBCCoin',
  RSK: 'RSK',
  AZERO: 'AZERO',
  TRC10: 'TRC10',
  JUNO: 'JUNO',
  ZKSYNC: 'zkSyncEra',
  STARKNET: 'Starknet',
  VIC: 'VICTION',
};

/**
 * Inverted below into accountsById. The values must therefore stay unique, or one of the types
 * that share an account id would be lost on the way back.
 */
const accountsByType = {
  spot: 'spot',
  cross: 'crossed_margin',
  isolated: 'isolated_margin',
  swap: 'usdt_futures',
  usdc_swap: 'usdc_futures',
  future: 'coin_futures',
  p2p: 'p2p',
};

/**
 * Shared by the offered timeframes and by the names for swaps and the unified account. Spot
 * requests spell minutes differently, "1min" for "1m", and have entries of their own.
 */
const minutes = { '1m': '1m', '3m': '3m', '5m': '5m', '15m': '15m', '30m': '30m' };
/**
 * Names for the periods from six hours up, used for spot and swap alike. The unified account does
 * not take them: its table has plain names, such as "6H", and ends at one day.
 */
const utcPeriods = {
  '6h': '6Hutc',
  '12h': '12Hutc',
  '1d': '1Dutc',
  '3d': '3Dutc',
  '1w': '1Wutc',
  '1M': '1Mutc',
};

/** The longest range is one of 90 days, or of three months, which may be shorter. Pages go on behind a record. */
const byId = (from: string) => ({ days: 89, turns: { cursor: 'idLessThan', from } });

/** Every list gives the newest records of its range. Those of margin trading have the longest pages. */
export const listRules = {
  fetchBorrowInterest: { most: 500, picks: 'since', ...byId('minId') },
  fetchCanceledAndClosedOrders: { most: 500, picks: 'since' },
  fetchCanceledOrders: { most: 500, picks: 'kind' },
  fetchClosedOrders: { most: 500, picks: 'kind' },
  fetchConvertTradeHistory: { most: 100, picks: 'code since', ...byId('endId') },
  fetchDeposits: { most: 100, picks: 'since', ...byId('oldestId') },
  fetchFundingHistory: { most: 100, picks: 'kind' },
  fetchFundingRateHistory: { most: 100, picks: 'since until' },
  fetchLedger: { most: 500, picks: 'code since' },
  fetchLongShortRatioHistory: { picks: 'since until' },
  fetchMyLiquidations: { most: 500, picks: 'symbol since', ...byId('minId'), ofChanges: true },
  fetchMyTrades: { most: 500, picks: 'since' },
  fetchOpenOrders: { most: 100, picks: 'since' },
  fetchPositionsHistory: { most: 100, picks: 'symbols since' },
  fetchTrades: { most: 1000, picks: 'since until', ...byId('tradeId'), days: 7, kept: 90 },
  fetchTransfers: { most: 500, picks: 'since', days: 89, turns: { page: 'pageNum' } },
  fetchWithdrawals: { most: 100, picks: 'since', ...byId('oldestId') },
};

/**
 * The field read from an answer and the parameter sent with the next request have the same name
 * here, whereas byId sends the id it read under another name, idLessThan.
 */
const byCursor = { days: 30, kept: 90, page: 100, turns: { cursor: 'cursor', from: 'cursor' } };
/**
 * The order counts: days must follow the spread, or the 89 of byId would hold instead of 30. The
 * cursor settings of byId stay in force.
 */
const ofContractBills = { ...byId('endId'), days: 30, kept: 90, page: 100 };
/** Nobody tells by which of an order's times it is chosen. */
const ofOrders = { ofChanges: true, kept: 90, page: 100 };

/** How whole histories are read where that depends on the account or the market. */
export const historyRules: {
  /**
   * Each of the four is optional. Funding history, for example, has no entries for spot and
   * margin, and the ledger has none for the unified account.
   */
  [operation: string]: { uta?: ListRule; contract?: ListRule; spot?: ListRule; margin?: ListRule };
} = {
  fetchCanceledAndClosedOrders: {
    uta: { ...byCursor, ofChanges: true },
    contract: { ...byId('endId'), ...ofOrders },
    spot: { ...byId('oldestId'), ...ofOrders },
    margin: { ...byId('minId'), ofChanges: true },
  },
  fetchFundingHistory: { uta: byCursor, contract: ofContractBills },
  fetchFundingRateHistory: {
    uta: { turns: { page: 'cursor' } },
    contract: { page: 100, turns: { page: 'pageNo' } },
  },
  fetchLedger: { contract: ofContractBills, spot: byId('oldestId') },
  fetchMyTrades: {
    uta: byCursor,
    contract: { ...byId('endId'), page: 100 },
    spot: { ...byId('oldestId'), kept: 90, page: 100 },
    margin: byId('minId'),
  },
  fetchPositionsHistory: {
    uta: { ...byCursor, ofChanges: true },
    contract: { ...byId('endId'), ofChanges: true },
  },
};

/** What is offered. Requests take their names from the option `timeframes`. */
export const timeframes = {
  ...minutes,
  '1h': '1h',
  '2h': '2h',
  '4h': '4h',
  '6h': '6h',
  '12h': '12h',
  '1d': '1d',
  '3d': '3d',
  '1w': '1w',
  '1M': '1m',
};

/**
 * Defaults that a user may override. fetchMarkets.types decides which lists the classic market
 * load asks for, and fiatCurrencies which coins are marked as fiat. The swap candle limits from 4h
 * to 3d each span 90 days: 540 candles of 4h, 180 of 12h or 30 of 3d. Each group under timeframes
 * has gaps of its own; spot has no name for 2h.
 */
export const options = {
  uta: false,
  sandboxMode: false,
  timeDifference: 0,
  adjustForTimeDifference: false,
  defaultType: 'spot',
  defaultSubType: 'linear',
  defaultTimeInForce: 'GTC',
  createMarketBuyOrderRequiresPrice: true,
  broker: 'g6qmr',
  timeframes: {
    spot: {
      '1m': '1min',
      '3m': '3min',
      '5m': '5min',
      '15m': '15min',
      '30m': '30min',
      '1h': '1h',
      '4h': '4h',
      ...utcPeriods,
    },
    swap: { ...minutes, '1h': '1H', '2h': '2H', '4h': '4H', ...utcPeriods },
    uta: { ...minutes, '1h': '1H', '2h': '2H', '4h': '4H', '6h': '6H', '12h': '12H', '1d': '1D' },
  },
  fetchMarkets: { types: ['spot', 'swap'] },
  fetchOHLCV: {
    // Older candles come from the history endpoints.
    maxRecentDaysPerTimeframe: {
      '1m': 30,
      '3m': 30,
      '5m': 30,
      '15m': 30,
      '30m': 30,
      '1h': 60,
      '2h': 120,
      '4h': 240,
      '6h': 360,
      '12h': 720,
      '1d': 1440,
      '3d': 4320,
      '1w': 10080,
      '1M': 43200,
    },
    spot: {
      maxLimitPerTimeframe: { '1d': 300, '3d': 100, '1w': 100, '1M': 100 },
      method: 'publicSpotGetV2SpotMarketCandles',
    },
    swap: {
      maxLimitPerTimeframe: { '4h': 540, '6h': 360, '12h': 180, '1d': 90, '3d': 30, '1w': 13, '1M': 4 },
      method: 'publicMixGetV2MixMarketCandles',
    },
  },
  fetchTrades: {
    spot: { method: 'publicSpotGetV2SpotMarketFillsHistory' },
    swap: { method: 'publicMixGetV2MixMarketFillsHistory' },
  },
  fetchFundingRate: { method: 'publicMixGetV2MixMarketCurrentFundRate' },
  fetchPositions: { method: 'privateMixGetV2MixPositionAllPosition' },
  withdraw: { fillResponseFromRequest: true },
  accountsByType,
  accountsById: invertFlatStringDictionary(accountsByType),
  networks,
  networksById: {},
  fiatCurrencies: 'EUR VND PLN CZK HUF DKK AUD CAD NOK SEK CHF MXN COP ARS GBP BRL UAH ZAR'.split(' '),
};
