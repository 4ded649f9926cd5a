/*
 * Holds the fixed settings that the classes of this exchange read: row limits of list methods,
 * default options, currency renames and trading fees. Much of it is lookup tables whose keys are
 * either the exchange's names or the unified ones, so the direction of each table matters when an
 * entry is added.
 */
import { feeTiers } from '../../base/feeTiers.ts';

/**
 * It is also the page size that fetchTrades and fetchOHLCV pass on when they fetch in pages.
 */
export const MOST_ROWS = 10000;
const MOST_OWN_ROWS = 2500;
const MOST_STATUSES = 5000;

/**
 * A page is as large as the largest request: ofRange(500) gives 500 for both `most` and `page`.
 */
const ofRange = (most: number) => ({ most, page: most, days: Infinity });
const ownRows = { ...ofRange(MOST_OWN_ROWS), picks: 'since' };

/**
 * The keys are names of methods. Fields after a spread add to the shared limits. Open orders have
 * no upper bound here, and their request sends no limit: the list is cut after it arrives.
 */
export const listRules = {
  fetchClosedOrders: ownRows,
  // Chosen by their last change.
  fetchDepositsWithdrawals: { ...ofRange(1000), asksMost: true, picks: 'since', ofChanges: true },
  fetchFundingRateHistory: ofRange(MOST_STATUSES),
  fetchLedger: ownRows,
  fetchLiquidations: { ...ofRange(500), picks: 'symbol' },
  fetchMyTrades: { ...ofRange(MOST_OWN_ROWS), asksMost: true },
  fetchOHLCV: { most: MOST_ROWS },
  fetchOpenInterestHistory: ofRange(MOST_STATUSES),
  fetchOpenOrders: { most: Infinity, picks: 'until' },
  fetchTrades: ofRange(MOST_ROWS),
};

export const options = {
  /** Of order books: "R0" lists single orders, "P0" to "P3" ever coarser levels. */
  precision: 'R0',
  defaultCurrencyPrecision: 8,
  exchangeTypes: {
    MARKET: 'market',
    'EXCHANGE MARKET': 'market',
    LIMIT: 'limit',
    'EXCHANGE LIMIT': 'limit',
    'EXCHANGE STOP': 'market',
    'EXCHANGE FOK': 'limit',
    'EXCHANGE STOP LIMIT': 'limit',
    'EXCHANGE IOC': 'limit',
  },
  orderTypes: { market: 'EXCHANGE MARKET', limit: 'EXCHANGE LIMIT' },
  fiat: { USD: 'USD', EUR: 'EUR', JPY: 'JPY', GBP: 'GBP', CHN: 'CHN' },
  v2AccountsByType: {
    spot: 'exchange',
    exchange: 'exchange',
    funding: 'funding',
    margin: 'margin',
    derivatives: 'margin',
    future: 'margin',
    swap: 'margin',
  },
  withdraw: { includeFee: false },
  networks: {
    BTC: 'BITCOIN',
    LTC: 'LITECOIN',
    ERC20: 'ETHEREUM',
    OMNI: 'TETHERUSO',
    LIQUID: 'TETHERUSL',
    TRC20: 'TETHERUSX',
    EOS: 'TETHERUSS',
    AVAX: 'TETHERUSDTAVAX',
    SOL: 'TETHERUSDTSOL',
    ALGO: 'TETHERUSDTALG',
    BCH: 'TETHERUSDTBCH',
    KSM: 'TETHERUSDTKSM',
    DVF: 'TETHERUSDTDVF',
    OMG: 'TETHERUSDTOMG',
  },
  networksById: { TETHERUSE: 'ERC20' },
};

/** All of them are the one wallet that swaps use. */
export const derivativesAccounts = new Set(['derivatives', 'future', 'swap']);

/**
 * Exchange ids stand on the left, unified codes on the right. An id must be translated only once:
 * LUNA2 becomes LUNA, and a second pass would turn that into LUNC.
 */
export const commonCurrencies = {
  UST: 'USDT',
  EUTF0: 'EURT',
  USTF0: 'USDT',
  ALG: 'ALGO',
  AMP: 'AMPL',
  ATO: 'ATOM',
  BCHABC: 'XEC',
  BCHN: 'BCH',
  DAT: 'DATA',
  DOG: 'MDOGE',
  DSH: 'DASH',
  EDO: 'PNT',
  EUS: 'EURS',
  EUT: 'EURT',
  HTX: 'HT',
  IDX: 'ID',
  IOT: 'IOTA',
  IQX: 'IQ',
  LUNA: 'LUNC',
  LUNA2: 'LUNA',
  MNA: 'MANA',
  ORS: 'ORS Group',
  PAS: 'PASS',
  QSH: 'QASH',
  QTM: 'QTUM',
  RBT: 'RBTC',
  SNG: 'SNGLS',
  STJ: 'STORJ',
  TERRAUST: 'USTC',
  TSD: 'TUSD',
  YGG: 'YEED',
  YYW: 'YOYOW',
  UDC: 'USDC',
  VSY: 'VSYS',
  WAX: 'WAXP',
  XCH: 'XCHF',
  ZBT: 'ZB',
};

/**
 * In each tier the taker fee comes before the maker fee, the reverse of the two fields above. A
 * volume of 1,200,000 falls into the tier of 1,000,000, with 0.002 for takers and 0.0006 for
 * makers.
 */
export const tradingFees = {
  feeSide: 'get',
  percentage: true,
  tierBased: true,
  maker: 0.001,
  taker: 0.002,
  tiers: feeTiers([
    [0, 0.002, 0.001],
    [500_000, 0.002, 0.0008],
    [1_000_000, 0.002, 0.0006],
    [2_500_000, 0.002, 0.0004],
    [5_000_000, 0.002, 0.0002],
    [7_500_000, 0.002, 0],
    [10_000_000, 0.0018, 0],
    [15_000_000, 0.0016, 0],
    [20_000_000, 0.0014, 0],
    [25_000_000, 0.0012, 0],
    [30_000_000, 0.001, 0],
  ]),
};
