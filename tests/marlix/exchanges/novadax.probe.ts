import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  arguments: { transfer: { fromAccount: 'main', toAccount: 'CA1' } },
};
