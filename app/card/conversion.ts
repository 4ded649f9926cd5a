import type { CardBalance } from '../engine/cardBalance.ts';
import type { EurUsdtRate } from '../engine/exchangeRates.ts';
import { decideTopUp, type TopUpConfig, type TopUpDecision } from './decision.ts';
import { todayUtc, type TopUpHistory } from './history.ts';
import type { TopUpCandidate } from './source.ts';

/** Serves for USDC as well. Without a source it is only an estimate. */
export type CardRate = EurUsdtRate;

export const estimatedRate: CardRate = { rate: 1.16, source: '' };

/** The decision about a card and settings in euros, made and given in the source's coin. */
export function decideFromEuros(
  { eure, usdc }: Pick<CardBalance, 'eure' | 'usdc'>,
  config: TopUpConfig,
  { route, frei }: TopUpCandidate,
  { rate }: CardRate,
  history: TopUpHistory,
  now: number,
  most?: number,
): TopUpDecision {
  const { asset, network, fee, min, obenDrauf } = route;
  const source = { asset, network, fee, min, frei, gebuehrObenDrauf: Boolean(obenDrauf), kurs: rate };
  return decideTopUp(eure, config, source, history, now, todayUtc(now), usdc, most);
}
