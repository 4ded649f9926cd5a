/*
 * Gives closePosition an order id when coinmetro is probed.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  params: { closePosition: { orderId: '1' } },
};
