/*
 * Supplies parameters for three probed methods and lists two terms about `reduceOnly` on swaps as
 * implied.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  params: {
    fetchLeverage: { code: 'BTC' },
    fetchIsolatedBorrowRate: { code: 'BTC' },
    fetchMarginAdjustmentHistory: { positionId: 1 },
  },
  impliedTerms: ['swap: reduceOnly beside stopLossPrice', 'swap: reduceOnly beside takeProfitPrice'],
};
