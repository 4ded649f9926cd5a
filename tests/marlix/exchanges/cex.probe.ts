import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  settings: { options: { createOrder: { accountId: 'sub1' }, fetchOHLCV: { dataType: 'bestBid' } } },
  arguments: { cancelAllOrders: { symbol: undefined } },
};
