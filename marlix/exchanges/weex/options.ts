/*
 * Holds the fixed settings of the exchange: candle names, rules for long lists, name translations
 * and fee tables. The market parser takes its default fees from here, and the ledger and candle
 * calls translate types and timeframes through `options`.
 */
import { feeTiers } from '../../base/feeTiers.ts';

export const defaultPartner = 's-JDHK660282';

/**
 * Builds a table in which a name stands for itself: "1m 5m" gives { "1m": "1m", "5m": "5m" }.
 */
const namedAlike = (names: string) => Object.fromEntries(names.split(' ').map((name) => [name, name]));

export const timeframes = namedAlike('1m 5m 15m 30m 1h 2h 4h 6h 8h 12h 1d 1w 1M');

/**
 * The `most` values agree with the page sizes used by the paging calls, such as 1000 for past
 * orders and 100 for own trades. A change to one side needs the same change on the other.
 */
export const listRules = {
  fetchCanceledAndClosedOrders: { most: 1000, picks: 'since' },
  fetchCanceledOrders: { most: 1000, picks: 'kind' },
  fetchClosedOrders: { most: 1000, picks: 'kind' },
  fetchLedger: { most: 100, picks: 'since' },
  fetchMyTrades: { most: 100, picks: 'since', days: Infinity },
  fetchOpenOrders: { most: 100, picks: 'since until' },
  fetchOrders: { most: 1000, picks: 'since' },
  fetchOrderTrades: { most: 100, picks: 'since' },
  fetchTrades: { most: 1000, picks: 'since until' },
  fetchTransfers: { most: 100, picks: 'code since' },
};

/**
 * Several codes may share one network id, but the way back yields a single code: "BSC" goes out as
 * "BEP20(BSC)" and returns as "BEP20". Contracts have fewer timeframes than spot: 2h, 6h, 8h and
 * 1M are missing.
 */
export const options = {
  partner: defaultPartner,
  timeDifference: 0,
  adjustForTimeDifference: false,
  accountsByType: {
    spot: 'spot',
    trading: 'spot',
    fund: 'funding',
    funding: 'funding',
    swap: 'contract',
    contract: 'contract',
    futures: 'contract',
  },
  networks: {
    BEP20: 'BEP20(BSC)',
    BSC: 'BEP20(BSC)',
    ERC20: 'ERC20',
    ETH: 'ERC20',
    POLYGON: 'POLYGON(MATIC)',
    MATIC: 'POLYGON(MATIC)',
    ARBONE: 'ARBITRUM(ARB)',
    SOL: 'SOLANA(SOL)',
    OP: 'OPTIMISM(OP)',
    OPTIMISM: 'OPTIMISM(OP)',
    AVAXC: 'AVALANCHE_C(AVAX_C)',
  },
  networksById: {
    'BEP20(BSC)': 'BEP20',
    ERC20: 'ERC20',
    'POLYGON(MATIC)': 'MATIC',
    'ARBITRUM(ARB)': 'ARBONE',
    'SOLANA(SOL)': 'SOL',
    'OPTIMISM(OP)': 'OP',
    'AVALANCHE_C(AVAX_C)': 'AVAXC',
  },
  timeframes: { spot: timeframes, contract: namedAlike('1m 5m 15m 30m 1h 4h 12h 1d 1w') },
};

/**
 * A tier holds the volume from which it applies, then the taker and the maker rate. A volume of
 * 3000000 falls into the tier of 2000000, with 0.0006 and 0.0005. The first tier repeats the base
 * rates, so the two should change together.
 */
const spot = {
  feeSide: 'get',
  tierBased: true,
  percentage: true,
  taker: 0.001,
  maker: 0.001,
  tiers: feeTiers([
    [0, 0.001, 0.001],
    [500000, 0.0009, 0.0008],
    [1000000, 0.0008, 0.0007],
    [2000000, 0.0006, 0.0005],
    [5000000, 0.0005, 0.0004],
    [10000000, 0.0004, 0.0003],
    [25000000, 0.0003, 0.0002],
    [50000000, 0.0002, 0.0001],
    [100000000, 0, 0],
  ]),
};

const contract = {
  feeSide: 'quote',
  tierBased: true,
  percentage: true,
  taker: 0.0008,
  maker: 0.0002,
  tiers: feeTiers([
    [0, 0.0008, 0.0002],
    [1000000, 0.00075, 0.0002],
    [5000000, 0.0006, 0.00018],
    [10000000, 0.00055, 0.00018],
    [30000000, 0.0005, 0.00016],
    [50000000, 0.00048, 0.00016],
    [100000000, 0.00045, 0.00014],
    [300000000, 0.00042, 0.00012],
    [500000000, 0.0004, 0.0001],
  ]),
};

/**
 * `trading` and `spot` are the same object, so a change made through one shows in the other.
 */
export const fees = { trading: spot, spot, contract };
