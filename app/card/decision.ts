import { floor4, formatCardAmount, round6, settingText } from './amounts.ts';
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
  /** Coins for one euro. */
  kurs: number;
}

/** In units of the source's coin. */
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

/** Whether the card holds the least amount, in euros. Coins on it that wait for conversion count. */
export function isEnough(euros: number, unconverted: number, mindest: number, kurs: number): boolean {
  const [balance, least] = [round6(euros * kurs), round6(mindest * kurs)];
  return balance >= least || (unconverted > leastUnconverted && round6(balance + unconverted) >= least);
}

/**
 * Whether a top-up is due now, and for how much. The balance and the settings are euros; what waits for conversion is
 * in the source's coin, in which the rule reckons.
 * No more than `most` is to reach the card.
 * The limits are asked whether they hold, never whether they are broken: a setting that is no number must block.
 */
export function decideTopUp(
  euros: number,
  config: TopUpConfig,
  source: TopUpSource,
  history: TopUpHistory,
  now: number,
  today: string,
  unconverted = 0,
  most = Infinity,
): TopUpDecision {
  const { asset, fee, min, frei, gebuehrObenDrauf, kurs } = source;
  const inCoin = (amount: number) => round6(amount * kurs);
  const coins = (amount: number) => `${formatCardAmount(amount)} ${asset}`;
  const inEuros = (amount: number) => `${formatCardAmount(amount / kurs)} €`;
  /** The smallest whole setting that allows the amount. */
  const enoughFor = (amount: number) => euroSetting(Math.ceil(round6(amount / kurs)));

  const [balance, soll, mindest] = [inCoin(euros), inCoin(config.soll), inCoin(config.mindest)];
  if (!(soll > 0 && mindest >= 0 && mindest <= soll)) {
    return no('Einstellung ungültig: Mindeststand muss zwischen 0 und Sollstand liegen.');
  }
  if (!(balance < mindest)) {
    return no(
      `Stand ${formatCardAmount(euros)} € liegt über dem Mindeststand ${euroSetting(config.mindest)} — nichts zu tun.`,
    );
  }

  const { sperrfristMin } = config;
  const minutes = (now - history.letzteAuszahlungTs) / minuteMs;
  if (history.letzteAuszahlungTs > 0 && !(minutes >= sperrfristMin)) {
    const wait = Math.ceil(sperrfristMin - minutes);
    return no(
      `Die letzte Aufbuchung oder Probe ist keine ${settingText(sperrfristMin)} Min. her — die nächste ist in ${wait} Min. möglich.`,
    );
  }

  const missing = round6(soll - balance);
  if (isEnough(euros, unconverted, config.mindest, kurs)) {
    const covers = unconverted >= missing - leastUnconverted;
    return no(
      `Bei Bleap liegen schon ${coins(unconverted)} unumgewandelt${covers ? ` — das deckt die fehlenden ${inEuros(missing)}` : ''}. Wandle sie in der Bleap-App in Euro um; nachgefüllt wird erst danach wieder.`,
    );
  }

  const gap = Math.min(most, Math.max(0, round6(missing - unconverted)));
  const senden = floor4(gebuehrObenDrauf ? gap : round6(gap + fee));
  const belastung = gebuehrObenDrauf ? round6(senden + fee) : senden;
  if (!(senden >= min)) {
    return no(
      `Es fehlen nur ${inEuros(gap)} — die Börse zahlt erst ab ${coins(min)} aus. Warten ist billiger als die Gebühr.`,
    );
  }

  const cost = `Diese Aufbuchung kostet ${coins(belastung)} (${coins(gap)} für die Karte plus ${coins(fee)} Gebühr)`;
  if (!(belastung <= inCoin(config.maxJeAuszahlung))) {
    return no(
      `${cost} — dein Limit je Aufbuchung liegt bei ${euroSetting(config.maxJeAuszahlung)}. Erhöhe es auf mindestens ${enoughFor(belastung)}.`,
    );
  }
  const spentToday = history.tag === today ? history.summeHeute : 0;
  const sum = round6(spentToday + belastung);
  if (!(sum <= inCoin(config.maxProTag))) {
    // The limit may have been lowered since.
    const rest = Math.max(0, inCoin(config.maxProTag) - spentToday);
    return no(
      `${cost}, heute sind aber nur noch ${inEuros(rest)} von ${euroSetting(config.maxProTag)} übrig (Proben zählen mit). Erhöhe „Max. pro Tag“ auf mindestens ${enoughFor(sum)}.`,
    );
  }
  if (!(belastung <= frei)) {
    return no(`Auf der Börse sind nur ${coins(frei)} frei, gebraucht werden ${coins(belastung)}.`);
  }
  return { handeln: true, senden, ankommend: gap, fee, belastung };
}

const euroSetting = (amount: number): string => `${settingText(amount)} €`;

const no = (grund: string): TopUpDecision => ({ handeln: false, grund });
