/*
 * Supplies the margin settings and position ids without which margin calls of the exmo adapter
 * would be refused.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  params: {
    editOrder: { marginMode: 'isolated' },
    addMargin: { position_id: 7 },
    reduceMargin: { position_id: 7 },
  },
  variants: {
    margin: { settings: { options: { marginMode: 'isolated' } }, params: { createOrder: { leverage: 2 } } },
  },
};
