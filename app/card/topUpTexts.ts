/*
 * Puts into German what became of a top-up and why one is held back. The fixed sentences serve
 * where the procedure stops early; the functions need a decision, a rate or the exchange's answer.
 * A missing answer and an ambiguous one share one wording, which tells the user to look at the
 * exchange before paying again.
 */
import { chainLabels } from '../engine/chainBalances.ts';
import { exchangeDisplayNames } from '../engine/labels.ts';
import { formatCardAmount } from './amounts.ts';
import { waitsUntil } from './arrival.ts';
import type { CardRecords } from './cardStore.ts';
import type { CardRate } from './conversion.ts';
import type { DueTopUp } from './decision.ts';
import type { TopUpCandidate } from './source.ts';
import type { WithdrawResult } from './withdrawal.ts';

export const nameOf = (exchange: string): string => exchangeDisplayNames[exchange] ?? exchange;

export const noAddress = 'Trag zuerst eine Empfangsadresse ein.';

export const unreadableCard = (errors: string[]): string =>
  `Kartenstand konnte nicht gelesen werden: ${errors.join(' · ')}`;

export const noDestination = 'Keine Zieladresse für diese Kette hinterlegt — nichts gesendet.';

export const untakenAddress = 'Die Adresse im Feld gilt noch nicht. Drücke erst „Adressen übernehmen“.';

export const noLongerWanted =
  'Trockenlauf, Automatik oder Adresse sind umgestellt, deshalb wurde nichts gesendet.';

export const noRate =
  'Nicht aufgebucht: der Wechselkurs EUR/USDT war nicht abrufbar. Mit geschätztem Kurs würde der Betrag danebenliegen.';

export const otherWindow = 'In einem anderen Fenster läuft gerade eine Aufbuchung.';

const unclearText = (reason: string): string =>
  `Aufbuchen unklar — ${reason}. Sieh im Auszahlungsverlauf der Börse nach; bis dahin zählt der Betrag als gesendet, höchstens einen Tag lang.`;

const timeOfDay = new Intl.DateTimeFormat('de-DE', { timeStyle: 'short' });

/** Says that a payment is still on its way, and what the automation makes of it; nothing when there is none. */
export function waitText(records: CardRecords, now = Date.now()): string | undefined {
  // The same function holds back the automatic top-up in topUp.ts, so text and behaviour agree on
  // the end of the wait.
  const until = waitsUntil(records, now);
  if (!until) return undefined;
  const unseen = 'Die App hat die letzte Aufbuchung noch nicht auf der Karte gesehen.';
  if (!records.isAutomatic) return unseen;
  // Compares calendar days in the device's time zone, the one timeOfDay prints in. Every other day
  // reads as "morgen", so the wait must end by the next local day.
  const isToday = new Date(until).toDateString() === new Date(now).toDateString();
  return `${unseen} Die Automatik wartet darauf, höchstens bis ${isToday ? 'heute' : 'morgen'} um ${timeOfDay.format(until)} Uhr. Ist das Geld schon ausgegeben, buche von Hand auf.`;
}

/**
 * Logged before the withdrawal is sent and replaced once an answer comes, so it is what remains if
 * the page closes in between.
 */
export const noAnswer = unclearText('von der Börse liegt keine Antwort vor');

const shownMessageLength = 220;

export function dryRunText(
  { senden, fee, belastung }: DueTopUp,
  { conn, route }: TopUpCandidate,
  { rate, source }: CardRate,
  destination: string,
): string {
  // An empty source marks an estimated rate. Only a dry run gets this far with one; real orders
  // end with noRate.
  return `TROCKENLAUF — hätte ${formatCardAmount(senden)} ${route.asset} von ${nameOf(conn.exchange)} über ${chainLabels[route.chain]} an ${destination.slice(0, 10)}… gesendet (Gebühr ${formatCardAmount(fee)}, Konto −${formatCardAmount(belastung)}). Kurs ${formatCardAmount(rate)} ${route.asset}/€ (${source || 'GESCHÄTZT'}). Nichts bewegt.`;
}

export function outcomeText(
  result: WithdrawResult,
  { senden, ankommend, fee }: DueTopUp,
  { conn, route }: TopUpCandidate,
  { rate, source }: CardRate,
): string {
  if (result.ok) {
    // The rate counts coins per euro, hence the division: 54 sent at 1.08 gives 50 €.
    return `${formatCardAmount(ankommend)} ${route.asset} unterwegs von ${nameOf(conn.exchange)} über ${chainLabels[route.chain]} (gesendet ${formatCardAmount(senden)}, Gebühr ${formatCardAmount(fee)}). Gerechnet mit Kurs ${formatCardAmount(rate)} ${route.asset}/€ (${source}) — entspricht ${formatCardAmount(senden / rate)} €.`;
  }
  // Results without roh, such as a missing address, fall back to fehler; the two are then equal
  // and no original is appended.
  const { fehler, roh = fehler, isUnclear } = result;
  const original = roh.slice(0, shownMessageLength);
  // Must come before the failure text, which would suggest that no money has left.
  if (isUnclear) return unclearText(original);
  return `Aufbuchen fehlgeschlagen — ${fehler}${roh === fehler ? '' : `  ⟨Original: ${original}⟩`}`;
}
