import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  marketBuySpendsAmount: true,
  withdrawal: { code: 'BTC' },
};
