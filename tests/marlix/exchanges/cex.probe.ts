/*
 * Supplies the sub-account, candle data type, market order flag and undefined symbol used to probe
 * cex.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  settings: { options: { createOrder: { accountId: 'sub1' }, fetchOHLCV: { dataType: 'bestBid' } } },
  streaming: { hasNoMarketOrders: true },
  arguments: { cancelAllOrders: { symbol: undefined } },
};
