/*
 * Tells coinone's probe to expect no market orders and how to cancel.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  hasNoMarketOrders: true,
  params: { cancelOrder: { price: 100, qty: 2, is_ask: 0 } },
};
