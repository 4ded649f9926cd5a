/*
 * Translates Bybit's answer to a failed withdrawal into advice for the user. The lowercased
 * message runs through an ordered list of tests with their texts, and the first match wins. Tests
 * are built from two helpers: names fits when one of its texts occurs, both when two tests fit.
 * Specific wordings therefore have to stand before the bare codes and the broad words.
 */
import { blamesClock, wrongClock } from '../engine/failures.ts';
import { relayAddressText } from '../engine/settings.ts';

/**
 * A test receives the message in lower case, so the texts it looks for must be in lower case too;
 * one with a capital letter would not match.
 */
type Test = (message: string) => boolean;

/** Any of the texts. */
const names =
  (...texts: string[]): Test =>
  (message) =>
    texts.some((text) => message.includes(text));
/**
 * With this, code 131002 together with "address" gets the text about the address book, while
 * 131002 without that word goes on to later entries, such as the general one for the code.
 */
const both =
  (one: Test, other: Test): Test =>
  (message) =>
    one(message) && other(message);

/** The first that fits explains the message, which holds the exchange's whole answer. */
const explanations: [Test, string][] = [
  [blamesClock, wrongClock],
  [
    names('travel rule', 'beneficiary', 'questionnaire'),
    'Bybit verlangt Angaben zum Empfänger, die diese App nicht machen kann. Zahle bei Bybit selbst aus.',
  ],
  [
    names('greater than your avail'),
    'Zu wenig auszahlbares Guthaben. Bybit hält den Gegenwert frischer Einzahlungen noch zurück, auch wenn sie schon getauscht sind. Warte etwas und versuche es erneut.',
  ],
  [
    names('amount scale', 'scale more than'),
    'Der Betrag hatte zu viele Nachkommastellen — Bybit nimmt höchstens vier. Die App rundet inzwischen ab; der nächste Versuch sollte durchgehen.',
  ],
  [
    (message) =>
      names(
        'chain or destination tag',
        'only allowed from address book',
        'withdrawal address is not in the whitelist',
        'from new address',
      )(message) || both(names('131002'), names('address'))(message),
    'Bybit kennt diese Auszahlungsadresse nicht. Trag sie im Bybit-Adressbuch ein (Konto → Auszahlungsadressen), und wähle dort als Netzwerk Base. Nach dem Eintragen verlangt Bybit meist 24 Stunden Wartezeit.',
  ],
  [
    names('amount must larger', 'must be larger', 'minimum', 'less than'),
    'Der Betrag liegt unter dem Mindestbetrag der Börse. Erhöhe den Sollstand — bei Bybit sind es 0,5 USDC über Base.',
  ],
  [
    names('at least 10 seconds', 'between withdrawals'),
    'Zu schnell hintereinander — Bybit erlaubt nur eine Auszahlung je 10 Sekunden. Einen Moment warten und erneut versuchen.',
  ],
  [
    names('131002'),
    'Bybit lehnt mit Code 131002 ab. Diesen Code verwendet Bybit für mehrere Fälle — der genaue Grund steht in der Originalmeldung darunter.',
  ],
  [
    names('131001'),
    'Bybit lehnt die Anfrage ab. Der genaue Grund steht in der Originalmeldung — meist Betrag zu klein oder zu schnell hintereinander.',
  ],
  [
    names('insufficient', 'balance', 'not enough'),
    'Zu wenig auszahlbares Guthaben auf Bybit. Was als Sicherheit dient oder gerade erst eingegangen ist, zahlt Bybit noch nicht aus.',
  ],
  [
    both(names('withdraw'), names('permission')),
    `Der API-Schlüssel darf nicht auszahlen. Aktiviere in Bybit die Berechtigung „Withdraw“ und trag als feste IP ${relayAddressText} ein.`,
  ],
  [
    both(names('ip'), names('not allow', 'whitelist', 'unmatched')),
    `Die anfragende IP ist bei Bybit nicht freigegeben. Es muss ${relayAddressText} eingetragen sein — darüber laufen alle Aufrufe der App.`,
  ],
];

/** What the user can do about a failed withdrawal; an unknown message comes back unchanged. */
export function explainBybitWithdrawError(message: string): string {
  // Only this copy for matching is lowercased; the fallback returns the message with its own
  // capitals.
  const lowered = message.toLowerCase();
  // The order settles overlaps: a message with 131001 and "balance" gets the text for 131001,
  // whose entry stands before the one for "balance". Texts match inside words as well, so "ip"
  // also fits "recipient", which is why that entry demands a second text and stands last. Put a
  // new entry before every broader one that would also fit its message.
  return explanations.find(([fits]) => fits(lowered))?.[1] ?? message;
}
