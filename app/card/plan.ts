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
  // An earlier balance may have been spent since.
  const readBalances = withoutKept(balances);
  const chooseFrom = (payers: ConnectionRecord[]) =>
    chooseTopUpSource(readBalances, payers, card?.eure, config.soll);
  // Real money leaves only exchanges with an adapter. A dry run makes do with others where those hold nothing to send.
  const source =
    chooseFrom(connections.filter(({ exchange }) => hasAdapter(exchange))) ??
    (isDryRun ? chooseFrom(connections) : undefined);
  if (!source || !card) return { source };
  return { source, decision: decideFromEuros(card, config, source, rate, history, now) };
}
