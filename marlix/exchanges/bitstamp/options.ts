/*
 * Holds fixed tables of settings: candle lengths, fees and network names.
 */
import { feeTiers } from '../../base/feeTiers.ts';

/**
 * Lengths in seconds, as text, which fetchOHLCV sends as the step: "5m" becomes "300".
 */
export const timeframes = {
  '1m': '60',
  '3m': '180',
  '5m': '300',
  '15m': '900',
  '30m': '1800',
  '1h': '3600',
  '2h': '7200',
  '4h': '14400',
  '6h': '21600',
  '12h': '43200',
  '1d': '86400',
  '3d': '259200',
};

/**
 * Trading fees are fractions, 0.004 being 0.4 percent, while funding fees are fixed sums. The
 * tiers rise by their first number, and their rates never rise from one row to the next.
 */
export const fees = {
  trading: {
    tierBased: true,
    percentage: true,
    taker: 0.004,
    maker: 0.004,
    tiers: feeTiers([
      [0, 0.004, 0.003],
      [10_000, 0.003, 0.002],
      [100_000, 0.002, 0.001],
      [500_000, 0.0018, 0.0008],
      [1_500_000, 0.0016, 0.0006],
      [5_000_000, 0.0012, 0.0003],
      [20_000_000, 0.001, 0.0002],
      [50_000_000, 0.0008, 0.0001],
      [100_000_000, 0.0006, 0],
      [250_000_000, 0.0005, 0],
      [1_000_000_000, 0.0003, 0],
    ]),
  },
  funding: {
    tierBased: false,
    percentage: false,
    withdraw: {},
    deposit: { BTC: 0, BCH: 0, LTC: 0, ETH: 0, XRP: 0, XLM: 0, PAX: 0, USD: 7.5, EUR: 0 },
  },
};

/**
 * From the exchange's word for a network to the common code, so "ethereum" reads as "ERC20" and
 * "tron" as "TRC20".
 */
export const networksById = {
  'bitcoin-cash': 'BCH',
  bitcoin: 'BTC',
  ethereum: 'ERC20',
  litecoin: 'LTC',
  stellar: 'XLM',
  xrpl: 'XRP',
  tron: 'TRC20',
  algorand: 'ALGO',
  flare: 'FLR',
  hedera: 'HBAR',
  cardana: 'ADA',
  songbird: 'FLR',
  'avalanche-c-chain': 'AVAX',
  solana: 'SOL',
  polkadot: 'DOT',
  near: 'NEAR',
  doge: 'DOGE',
  sui: 'SUI',
  casper: 'CSRP',
};
