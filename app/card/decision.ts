import { floor4, round6 } from './amounts.ts';
import type { TopUpHistory } from './history.ts';

/** The user's settings, in euros. */
export interface TopUpConfig {
  /** A top-up fills the card up to this. */
  soll: number;
  /** There is none until the balance falls below this. */
  mindest: number;
  /** Largest debit of one top-up. */
  maxJeAuszahlung: number;
  /** Largest sum of debits in one UTC day. */
  maxProTag: number;
  /** Minutes after a top-up without another one. */
  sperrfristMin: number;
}

/** The chosen route as the rule sees it, in units of its coin. */
export interface TopUpSource {
  asset: string;
  network: string;
  fee: number;
  min: number;
  frei: number;
  gebuehrObenDrauf: boolean;
}

export interface DueTopUp {
  handeln: true;
  /** What the exchange is asked to send. */
  senden: number;
  /** What reaches the card. */
  ankommend: number;
  fee: number;
  /** What leaves the exchange account. */
  belastung: number;
}

export type TopUpDecision = { handeln: false; grund: string } | DueTopUp;

const minuteMs = 60_000;
/** Less is a rounding remainder. */
const leastUnconverted = 0.005;

/**
 * Whether a top-up is due now, and for how much. All amounts are in one unit, that of the route's coin.
 * The limits are asked whether they hold, never whether they are broken: a setting that is no number must block.
 */
export function decideTopUp(
  balance: number,
  config: TopUpConfig,
  source: TopUpSource,
  history: TopUpHistory,
  now: number,
  today: string,
  unconverted = 0,
): TopUpDecision {
  const { soll, mindest, maxJeAuszahlung, maxProTag, sperrfristMin } = config;
  if (!(soll > 0 && mindest >= 0 && mindest <= soll)) {
    return no('Einstellung ungültig: Mindeststand muss zwischen 0 und Sollstand liegen.');
  }
  if (!(balance < mindest)) {
    return no(`Stand ${two(balance)} liegt über dem Mindeststand ${two(mindest)} — nichts zu tun.`);
  }

  const minutes = (now - history.letzteAuszahlungTs) / minuteMs;
  if (history.letzteAuszahlungTs > 0 && !(minutes >= sperrfristMin)) {
    const wait = Math.ceil(sperrfristMin - minutes);
    return no(`Letzte Aufbuchung ist noch unterwegs — nächste Prüfung in ${wait} Min.`);
  }

  const missing = round6(soll - balance);
  if (unconverted > leastUnconverted && round6(balance + unconverted) >= mindest) {
    const covers = unconverted >= missing - leastUnconverted;
    return no(
      `Bei Bleap liegen schon ${two(unconverted)} unumgewandelt${covers ? ` — das deckt die fehlenden ${two(missing)}` : ''}. Wandle sie in der Bleap-App in Euro um; nachgefüllt wird erst danach wieder.`,
    );
  }

  const { asset, fee, min, frei, gebuehrObenDrauf } = source;
  const gap = Math.max(0, round6(missing - unconverted));
  const senden = floor4(gebuehrObenDrauf ? gap : round6(gap + fee));
  const belastung = gebuehrObenDrauf ? round6(senden + fee) : senden;
  if (!(senden >= min)) {
    return no(
      `Es fehlen nur ${two(gap)} — die Börse zahlt erst ab ${min} aus. Warten ist billiger als die Gebühr.`,
    );
  }

  const cost = `Diese Aufbuchung kostet ${two(belastung)} (${two(gap)} für die Karte plus ${fee} Gebühr)`;
  if (!(belastung <= maxJeAuszahlung)) {
    return no(
      `${cost} — dein Limit je Aufbuchung liegt bei ${maxJeAuszahlung}. Erhöhe es auf mindestens ${Math.ceil(belastung)}.`,
    );
  }
  const spentToday = history.tag === today ? history.summeHeute : 0;
  const sum = round6(spentToday + belastung);
  if (!(sum <= maxProTag)) {
    const rest = round6(maxProTag - spentToday);
    return no(
      `${cost}, heute sind aber nur noch ${two(rest)} von ${maxProTag} übrig. Erhöhe „Max. pro Tag“ auf mindestens ${Math.ceil(sum)}.`,
    );
  }
  if (!(belastung <= frei)) {
    return no(`Auf der Börse sind nur ${two(frei)} ${asset} frei, gebraucht werden ${two(belastung)}.`);
  }
  return { handeln: true, senden, ankommend: gap, fee, belastung };
}

const no = (grund: string): TopUpDecision => ({ handeln: false, grund });

const two = (amount: number): string => amount.toFixed(2);
