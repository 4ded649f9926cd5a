/*
 * Gives the withdrawal network and the candle timeframe for upbit's probe.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  params: { withdraw: { network: 'ETH' } },
  streaming: { arguments: { watchOHLCV: { timeframe: '1s' } } },
};
