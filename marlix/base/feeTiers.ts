/** The `tiers` of an exchange's trading fees: for takers and for makers, the rate from each volume on. */
export const feeTiers = (rows: [volume: number, taker: number, maker: number][]) => ({
  taker: rows.map(([volume, taker]) => [volume, taker]),
  maker: rows.map(([volume, , maker]) => [volume, maker]),
});
