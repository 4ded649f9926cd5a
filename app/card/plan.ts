import type { CardBalance } from '../engine/cardBalance.ts';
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
}

export function planTopUp(
  { balances, connections }: Portfolio,
  { config, history }: Pick<CardRecords, 'config' | 'history'>,
  card: CardBalance | undefined,
  rate: CardRate,
  now: number,
): TopUpPlan {
  const source = chooseTopUpSource(balances, connections, card?.euros, config.soll);
  if (!source || !card) return { source };
  return { source, decision: decideFromEuros(card, config, source, rate, history, now) };
}
