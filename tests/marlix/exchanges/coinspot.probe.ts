/*
 * Supplies a coinspot market, an order answer and the side cancelling needs.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  markets: [{ symbol: 'BTC/AUD', id: 'btc' }],
  hasNoMarketOrders: true,
  orderPlacedAnswer: { status: 'ok' },
  params: { cancelOrder: { side: 'buy' } },
};
