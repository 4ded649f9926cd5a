/*
 * Supplies an account API key and states that market orders are missing.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  settings: { apiKey: 'account-probe-key' },
  hasNoMarketOrders: true,
};
