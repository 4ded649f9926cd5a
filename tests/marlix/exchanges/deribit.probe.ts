/*
 * Gives the probe two different accounts for a transfer, as strings.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  arguments: { transfer: { fromAccount: '20', toAccount: '30' } },
};
