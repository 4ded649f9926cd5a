import { round6 } from './amounts.ts';

/** What the daily cap and the cool-down need to know about past top-ups, dry runs included. */
export interface TopUpHistory {
  /** 0 means none yet. */
  letzteAuszahlungTs: number;
  /** The UTC day of the sum: "2026-01-31". */
  tag: string;
  /** All that was debited on that day, in the coin that was sent. */
  summeHeute: number;
}

export const emptyHistory: TopUpHistory = { letzteAuszahlungTs: 0, tag: '', summeHeute: 0 };

export const todayUtc = (now = Date.now()): string => new Date(now).toISOString().slice(0, 10);

/** The day's last millisecond. */
export const endOfDay = (day: string): number => Date.parse(day) + 86_400_000 - 1;

export function updateTopUpHistory(
  { tag, summeHeute }: TopUpHistory,
  debit: number,
  now: number,
  today: string,
): TopUpHistory {
  return {
    letzteAuszahlungTs: now,
    tag: today,
    summeHeute: round6(debit + (tag === today ? summeHeute : 0)),
  };
}
