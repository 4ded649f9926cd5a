import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  params: { editOrder: { marginMode: 'isolated' } },
  variants: {
    margin: { settings: { options: { marginMode: 'isolated' } }, params: { createOrder: { leverage: 2 } } },
  },
};
