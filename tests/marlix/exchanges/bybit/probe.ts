import type { ProbeFixture } from '../../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  settings: { options: { enableUnifiedMargin: false, enableUnifiedAccount: true, unifiedMarginStatus: 6 } },
  variants: { classic: { settings: { options: { enableUnifiedAccount: false } } } },
};
