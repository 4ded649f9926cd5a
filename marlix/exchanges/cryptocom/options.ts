/** The exchange's names of the candles that it keeps. */
export const timeframes = {
  '1m': '1m',
  '5m': '5m',
  '15m': '15m',
  '30m': '30m',
  '1h': '1h',
  '4h': '4h',
  '6h': '6h',
  '12h': '12h',
  '1d': '1D',
  '1w': '7D',
  '2w': '14D',
  '1M': '1M',
};

/** The rates, and how they fall with the volume traded. */
export const tradingFees = {
  maker: 0.0025,
  taker: 0.005,
  tiers: {
    maker: [
      [0, 0.0025],
      [10000, 0.002],
      [50000, 0.0015],
      [250000, 0.001],
      [500000, 0.0008],
      [2500000, 0.00065],
      [10000000, 0],
      [25000000, 0],
      [100000000, 0],
      [250000000, 0],
      [500000000, 0],
    ],
    taker: [
      [0, 0.005],
      [10000, 0.004],
      [50000, 0.0025],
      [250000, 0.002],
      [500000, 0.0018],
      [2500000, 0.001],
      [10000000, 0.0005],
      [25000000, 0.0004],
      [100000000, 0.00035],
      [250000000, 0.00031],
      [500000000, 0.00025],
    ],
  },
};

export const options = {
  defaultType: 'spot',
  accountsById: {
    funding: 'SPOT',
    spot: 'SPOT',
    margin: 'MARGIN',
    derivatives: 'DERIVATIVES',
    swap: 'DERIVATIVES',
    future: 'DERIVATIVES',
  },
  networks: { BEP20: 'BSC', ERC20: 'ETH', TRC20: 'TRON' },
  /** Sent with every new order. */
  broker: 'MARLIX',
};
