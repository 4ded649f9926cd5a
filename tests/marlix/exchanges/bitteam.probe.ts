/*
 * Gives the probe one market with a number of its own.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = { markets: [{ symbol: 'BTC/USDT', numericId: 24 }] };
