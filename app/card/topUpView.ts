import type { CardRecords } from './cardStore.ts';
import type { CardTab, CardTabState } from './cardTab.ts';
import type { TopUpPlan } from './plan.ts';

/** What the top-up card and its parts show and act on. */
export interface TopUpView {
  tab: CardTab;
  state: CardTabState;
  records: CardRecords & { isBusy: boolean };
  plan: TopUpPlan;
  hasConnections: boolean;
}
