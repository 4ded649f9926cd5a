import { Capacitor } from '@capacitor/core';
import { AuthenticationError, BaseError, InvalidNonce, NetworkError } from '../../marlix/base/errors.ts';
import { redact } from '../../marlix/base/redact.ts';
import type { ConnectionRecord } from './records.ts';

export const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error));

/** Nobody answers at the address, as the browser reports it. */
export class NoConnection extends Error {}

/** Browsers say this where a part of the page that is loaded on demand does not come. */
const missingModule = /dynamically imported module|Importing a module script failed/;

export const noServer = 'Keine Verbindung zum Server der App. Läuft sie noch?';

/** The error's message. The page asks only the app's own server: where nobody answers, that one is gone. */
export function reasonOf(error: unknown): string {
  const transportFailure = error instanceof NetworkError ? (error.cause as Error | undefined) : undefined;
  const isUnanswered =
    error instanceof NoConnection ||
    transportFailure?.cause instanceof TypeError ||
    missingModule.test(messageOf(error));
  return isUnanswered && !Capacitor.isNativePlatform() ? noServer : messageOf(error);
}

/** Networks in between answer with whole web pages. */
const webPage = /:?\s*<(!doctype|html)\b.*/is;
/** The library quotes it after the address and the status. */
const cutAnswer = /( got an answer that breaks off.*? \d{3}) .*/s;
const unreadable = ': keine lesbare Antwort der Börse';

/** The message without such an answer, which may be long and says nothing. */
export const withoutUnreadable = (text: string): string =>
  text.replace(webPage, unreadable).replace(cutAnswer, `$1${unreadable}`);

/** Fields, parameters and paths have such names, too. Kraken's "Invalid nonce" often has another reason. */
const wordsOnTime = /(?<!\/)timestamp(?!\w*(\\?["']\s*:|\s*[=>]))|invalid_nonce|request_expired/i;

/** Whether an exchange refuses a request for its time. */
export const blamesClock = (text: string): boolean => wordsOnTime.test(withoutUnreadable(text));

export const wrongClock =
  'Die Uhr dieses Geräts geht wohl falsch. Synchronisiere sie in den Einstellungen für Datum und Uhrzeit.';

/** The exchange's words, behind what helps if they blame the clock. */
export const withClockAdvice = (text: string): string => (blamesClock(text) ? `${wrongClock} ${text}` : text);

/** Whether the exchange itself turned the key away. */
export const isKeyRefused = (error: unknown): boolean =>
  error instanceof AuthenticationError && !webPage.test(error.message) && !blamesClock(error.message);

/** An answer that is no success, to a request of the app's own clients. */
export class FailedAnswer extends Error {
  constructor(
    message: string,
    readonly status: number,
  ) {
    super(message);
  }
}

/** With these, a service says that it cannot answer now. */
export const isStatusOfSilence = (status: number): boolean =>
  status >= 500 || [408, 418, 429].includes(status);

/** The status by which to judge a failed answer. With 400, a code may tell that the exchange cannot answer now. */
export const judgedStatus = (status: number, body: string, codesOfSilence: RegExp): number =>
  status === 400 && codesOfSilence.test(body) ? 503 : status;

/** The library names the status after the address: "kraken GET /proxy/kraken/0 403 Forbidden". */
const libraryStatus = /^\w+ [A-Z]+ \S+ (\d{3}) /;

/** Whether nothing was answered, or only that this is not the moment: the same request may work soon. */
export function isSilence(error: unknown): boolean {
  const status = error instanceof FailedAnswer ? error.status : libraryStatus.exec(messageOf(error))?.[1];
  // The library calls a network's block page a broken connection, too.
  if (status) return isStatusOfSilence(Number(status));
  // A wrong clock is an answer, and the user can mend it.
  return !(error instanceof BaseError) || (error instanceof NetworkError && !(error instanceof InvalidNonce));
}

/** The same for one request among several: on a slow network, it may come too late by itself. */
export const isSilenceOrDelay = (error: unknown): boolean =>
  isSilence(error) || blamesClock(messageOf(error));

/** The text as it may be shown and kept: without the connection's credentials and the request's signature. */
export function withoutSecrets(text: string, connection: ConnectionRecord, signature?: string): string {
  const { apiKey, apiSecret, passphrase } = connection;
  return redact(text, [apiKey, apiSecret, passphrase, signature]);
}
