/*
 * Supplies fixed settings: default option values, two tables that translate network names, and the
 * fee schedules of spot and swap markets. Nothing here sends a request; the fee rows pass through
 * `feeTiers` once, when the module loads.
 */
import { feeTiers } from '../../base/feeTiers.ts';

export const defaultBroker = '10000700011';

/**
 * `networks` leads from a unified network code to the exchange's name, and `networksById` leads
 * back. The second table accepts several spellings, so `Bitcoin` and `BTC` both give `BTC`. A
 * network used in both directions needs an entry in each.
 */
export const options = {
  broker: defaultBroker,
  recvWindow: undefined,
  sandboxMode: false,
  defaultNetwork: 'ERC20',
  networks: {
    BTC: 'BTC',
    ERC20: 'ETH',
    AVAX: 'AvalancheC',
    SOL: 'Solana',
    MATIC: 'Polygon',
    ATOM: 'Cosmos',
    DOT: 'Polkadot',
    LTC: 'LTC',
    OPTIMISM: 'Optimism',
    ARB: 'Arbitrum',
    DOGE: 'Dogecoin',
    TRC20: 'Tron',
    ZKSYNC: 'zkSync',
    TON: 'TON',
    KLAYTN: 'Klaytn',
    MERLINCHAIN: 'Merlin Chain',
  },
  networksById: {
    BTC: 'BTC',
    Bitcoin: 'BTC',
    ETH: 'ERC20',
    ERC20: 'ERC20',
    AvalancheC: 'AVAX',
    'AVAX C-Chain': 'AVAX',
    Solana: 'SOL',
    Cosmos: 'ATOM',
    Arbitrum: 'ARB',
    Polygon: 'MATIC',
    Optimism: 'OPTIMISM',
    Polkadot: 'DOT',
    LTC: 'LTC',
    Litecoin: 'LTC',
    Dogecoin: 'DOGE',
    'Merlin Chain': 'MERLINCHAIN',
    zkSync: 'ZKSYNC',
    TRC20: 'TRC20',
    Tron: 'TRC20',
    TON: 'TON',
    'BSC(BEP20)': 'BSC',
    Klaytn: 'KLAYTN',
  },
};

const ofAllMarkets = { tierBased: true, percentage: true, feeSide: 'get' };

/**
 * Rates are fractions, so 0.0012 means 0.12 percent. The first row of each table repeats the flat
 * taker and maker rates, so change them together.
 */
export const tradingFees = {
  spot: {
    ...ofAllMarkets,
    taker: 0.0012,
    maker: 0.0012,
    tiers: feeTiers([
      [0, 0.0012, 0.0012],
      [1000000, 0.0009, 0.0008],
      [5000000, 0.00085, 0.0007],
      [10000000, 0.00075, 0.0006],
      [50000000, 0.00065, 0.0004],
      [200000000, 0.00045, 0.0003],
      [400000000, 0.0004, 0.0001],
      [800000000, 0.00035, 0],
    ]),
  },
  swap: {
    ...ofAllMarkets,
    taker: 0.0006,
    maker: 0.00025,
    tiers: feeTiers([
      [0, 0.0006, 0.00025],
      [1000000, 0.0005, 0.00016],
      [5000000, 0.00045, 0.00014],
      [10000000, 0.0004, 0.00012],
      [50000000, 0.00035, 0.00008],
      [200000000, 0.0003, 0.00006],
      [400000000, 0.00025, 0.00002],
      [800000000, 0.0002, 0],
    ]),
  },
};
