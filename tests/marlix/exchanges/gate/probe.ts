/*
 * Keeps the unified account off by default and adds a variant with it on.
 */
import type { ProbeFixture } from '../../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  settings: { options: { unifiedAccount: false } },
  variants: { unified: { settings: { options: { unifiedAccount: true } } } },
};
