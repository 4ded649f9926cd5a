/*
 * Holds one market with its precision, and the `side` for cancelOrder.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  markets: [{ symbol: 'BTC/KRW', id: 'BTC', precision: { amount: 4, price: 4 } }],
  params: { cancelOrder: { side: 'buy' } },
};
