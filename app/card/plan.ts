import { hasAdapter } from '../engine/adapters.ts';
import type { CardBalance } from '../engine/cardBalance.ts';
import { withoutKept } from '../engine/keptBalances.ts';
import type { BalanceSnapshot, ConnectionRecord } from '../engine/records.ts';
import type { CardRecords } from './cardStore.ts';
import { type CardRate, decideFromEuros } from './conversion.ts';
import type { TopUpDecision } from './decision.ts';
import { chooseTopUpSource, type TopUpCandidate } from './source.ts';

/** What pays the next top-up, and whether one is due. */
export interface TopUpPlan {
  source?: TopUpCandidate;
  /** Absent without a source or a card balance. */
  decision?: TopUpDecision;
}

export interface Portfolio {
  balances: BalanceSnapshot[];
  connections: ConnectionRecord[];
  /** New balances are under way. */
  isRefreshing?: boolean;
}

export function planTopUp(
  { balances, connections }: Portfolio,
  { config, history, isDryRun }: Pick<CardRecords, 'config' | 'history' | 'isDryRun'>,
  card: CardBalance | undefined,
  rate: CardRate,
  now: number,
): TopUpPlan {
  // A dry run compares all exchanges. Real money leaves only those with an adapter.
  const payers = isDryRun ? connections : connections.filter(({ exchange }) => hasAdapter(exchange));
  const source = chooseTopUpSource(withoutKept(balances), payers, card?.eure, config.soll);
  if (!source || !card) return { source };
  return { source, decision: decideFromEuros(card, config, source, rate, history, now) };
}
