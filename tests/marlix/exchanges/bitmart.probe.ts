/*
 * Lists two swap order terms as implied, as data alone.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  impliedTerms: ['swap: reduceOnly beside stopLossPrice', 'swap: reduceOnly beside takeProfitPrice'],
};
