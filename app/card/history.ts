import { round6 } from './amounts.ts';

/** Real money that was sent to the card, or may have been. */
export interface Payment {
  /** When the exchange answered; until then, when it was booked. Names the payment, too. */
  ts: number;
  /** The address of the card. Earlier versions did not note it. */
  an?: string;
  /** „Nachfüllen ab“ as it stood then, in euros. */
  mindest: number;
  /** Coins for one euro, then. */
  kurs: number;
}

/** What the daily cap and the cool-down need to know about past top-ups, dry runs included. */
export interface TopUpHistory {
  /** 0 means none yet. */
  letzteAuszahlungTs: number;
  /** The UTC day of the sum: "2026-01-31". */
  tag: string;
  /** All that was debited on that day, in the coin that was sent. */
  summeHeute: number;
  /** The payments of the last 24 hours, arrived or not; no dry runs. */
  unterwegs: Payment[];
}

export const emptyHistory: TopUpHistory = { letzteAuszahlungTs: 0, tag: '', summeHeute: 0, unterwegs: [] };

export const todayUtc = (now = Date.now()): string => new Date(now).toISOString().slice(0, 10);

/** The day's last millisecond. */
export const endOfDay = (day: string): number => Date.parse(day) + 86_400_000 - 1;

export function updateTopUpHistory(
  { tag, summeHeute, unterwegs }: TopUpHistory,
  debit: number,
  now: number,
  today: string,
): TopUpHistory {
  return {
    letzteAuszahlungTs: now,
    tag: today,
    summeHeute: round6(debit + (tag === today ? summeHeute : 0)),
    unterwegs,
  };
}

/** The automation waits no longer for a payment to arrive. */
export const longestWaitMs = 24 * 3_600_000;

export const isRecent = (ts: number, now: number): boolean => !(now - ts >= longestWaitMs);

export const withPayment = (history: TopUpHistory, payment: Payment): TopUpHistory => ({
  ...history,
  letzteAuszahlungTs: payment.ts,
  unterwegs: [...history.unterwegs.filter(({ ts }) => isRecent(ts, payment.ts)), payment],
});
