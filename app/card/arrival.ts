import type { CardBalance } from '../engine/cardBalance.ts';
import type { CardAddresses } from '../engine/records.ts';
import type { CardRecords } from './cardStore.ts';
import { isEnough } from './decision.ts';
import { isRecent, longestWaitMs, type Payment } from './history.ts';

/** The payments that the automation waits for: the card has not been filled since. */
export function awaitedPayments(
  { history, arrived }: Pick<CardRecords, 'history' | 'arrived'>,
  now: number,
): Payment[] {
  return history.unterwegs.filter(({ ts }) => isRecent(ts, now) && !arrived.includes(ts));
}

/** When the automation stops waiting at the latest; nothing when it does not wait. */
export function waitsUntil(records: Pick<CardRecords, 'history' | 'arrived'>, now: number) {
  const awaited = awaitedPayments(records, now).map(({ ts }) => ts + longestWaitMs);
  return awaited.length > 0 ? Math.max(...awaited) : undefined;
}

/** Whether a reading that began after the payment ends the wait for it. */
export function endsWait(
  { eure, usdc }: CardBalance,
  { evm = '', solana = '' }: CardAddresses,
  { an, mindest, kurs }: Payment,
): boolean {
  const isSameCard =
    !an || [evm, solana].some((address) => address.trim().toLowerCase() === an.toLowerCase());
  return isSameCard && isEnough(eure, usdc, mindest, kurs);
}
