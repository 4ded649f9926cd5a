/*
 * Probe data for one exchange adapter: enableUnifiedAccount is true in the base settings and false
 * in the classic variant.
 */
import type { ProbeFixture } from '../../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  settings: { options: { enableUnifiedMargin: false, enableUnifiedAccount: true, unifiedMarginStatus: 6 } },
  params: { fetchOrder: { acknowledged: true } },
  variants: { classic: { settings: { options: { enableUnifiedAccount: false } } } },
  ownNames: ['reduceOnly', 'timeInForce'],
};
