/*
 * Exports the probe settings for btcbox: one market and no market orders.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = { markets: [{ symbol: 'BTC/JPY' }], hasNoMarketOrders: true };
