/** From a volume of 30 days on: spot taker and maker, contract taker, and contract maker in percent. */
const tiers = [
  [0, 0.001, 0.001, 0.0006, 0.02],
  [50, 0.001, 0.0009, 0.0006, 0.015],
  [200, 0.0009, 0.0007, 0.0006, 0.01],
  [500, 0.0008, 0.0005, 0.0005, 0.01],
  [1000, 0.0007, 0.0003, 0.0004, 0.01],
  [2000, 0.0007, 0, 0.0004, 0],
  [4000, 0.0006, 0, 0.00038, 0],
  [8000, 0.0005, 0, 0.00035, 0],
  [15000, 0.00045, -0.00005, 0.00032, -0.003],
  [25000, 0.0004, -0.00005, 0.0003, -0.006],
  [40000, 0.00035, -0.00005, 0.0003, -0.009],
  [60000, 0.0003, -0.00005, 0.0003, -0.012],
  [80000, 0.00025, -0.00005, 0.0003, -0.015],
] as const;

/**
 * Pairs the volume at which each tier begins with one of its rates: `column(2)` starts with [0,
 * 0.001], [50, 0.0009], [200, 0.0007]. The rows keep the rising order of the table.
 */
const column = (index: 1 | 2 | 3 | 4) => tiers.map((tier) => [tier[0], tier[index]]);

/**
 * One object serves as both `trading` and `spot` below, so a change to either shows in both. The
 * flat rates repeat those of the first tier.
 */
const spot = {
  tierBased: true,
  percentage: true,
  taker: 0.001,
  maker: 0.001,
  tiers: { taker: column(1), maker: column(2) },
};

export const fees = {
  trading: spot,
  spot,
  contract: {
    tierBased: true,
    percentage: true,
    taker: 0.0006,
    maker: 0.0002,
    tiers: { taker: column(3), maker: column(4) },
  },
  funding: { tierBased: false, percentage: false, withdraw: {}, deposit: {} },
};
