import {
  AuthenticationError,
  BadRequest,
  BadResponse,
  DDoSProtection,
  ExchangeError,
  ExchangeNotAvailable,
  NotSupported,
  OperationFailed,
  PermissionDenied,
  RateLimitExceeded,
  RequestTimeout,
  type BaseError,
  type ErrorClass,
} from './errors.ts';
import type { Dict } from './records.ts';
import { isDictionary, parseJson } from './support/index.ts';

/** By these words an exchange says that it failed itself: the order may have been placed all the same. */
const failureWords =
  /\btimed?[ -]?out\b|request_timeout|deadline|(unknown|internal)[ _]?((server|system|service)[ _])?error|(system|server|service|network)([ _]is)?([ _]too)?[ _](busy|error|exception|abnormal)|status (is )?unknown/i;

const classesByStatus: { [status: number]: ErrorClass } = {
  401: AuthenticationError,
  403: PermissionDenied,
  408: RequestTimeout,
  429: RateLimitExceeded,
  504: RequestTimeout,
};

/** The fields of a refused entry that tell why. */
const reasonKey = /(code|label|error|msg|message|reason)$/i;

/** All texts in an answer or a request, without the names of its fields. */
export const textsIn = (value: unknown): string[] => {
  if (typeof value === 'string') return [value];
  return typeof value === 'object' && value !== null ? Object.values(value).flatMap(textsIn) : [];
};

/** The values in a sent address and body. */
export function textsOfRequest(url: string, body: unknown): string[] {
  const [path = '', query] = url.split('?', 2);
  const fields =
    typeof body === 'string' ? (parseJson(body) ?? [...new URLSearchParams(body).values()]) : body;
  return [...path.split('/'), ...new URLSearchParams(query).values(), ...textsIn(fields)];
}

/** What an error's message quotes of the exchange's answer. */
function answerIn(message: string): unknown {
  const start = message.search(/[[{]/);
  return (start < 0 ? undefined : parseJson(message.slice(start))) ?? message;
}

/** Whether the exchange speaks of its own failure, and not of something that the caller called so. */
function speaksOfFailure(answer: unknown, sent: () => string[]): boolean {
  const texts = textsIn(answer).filter(
    (text) => failureWords.test(text) && !text.trimStart().startsWith('<'),
  );
  if (texts.length === 0) return false;
  const echoes = sent().filter((text) => failureWords.test(text));
  return texts.some((text) =>
    failureWords.test(echoes.reduce((rest, echo) => rest.replaceAll(echo, ''), text)),
  );
}

/** By these an exchange says that too much was asked of it for now. */
const limitWords =
  /too[ ._-]?many[ ._-](\w+[ ._-])?(request|message|connection)|rate[ ._-]?limit|(request|message|connection)s? limit (exceeded|reached)|exceeds (request|message|connection) limit|too frequent/i;

/** By these, too, that its streams do not run for now. An order that is refused with them was not placed. */
const outageWords = /service (temporarily )?unavailable|overloaded|try again later/i;

interface Circumstances {
  /** The exchange's answer; else the error's message quotes it. */
  answer?: unknown;
  /** The HTTP status, where it tells something. */
  status?: number;
  /** The texts that the caller sent. */
  sent?: () => string[];
}

const classOfStatus = (status = 0): ErrorClass | undefined =>
  classesByStatus[status] ?? (status >= 500 ? ExchangeNotAvailable : undefined);

/** Looks once more at a refusal that no table reads more exactly: it may be a failure that passes. */
export function rereadRefusal(
  error: BaseError,
  { answer, status, sent = () => [] }: Circumstances,
): BaseError {
  if (Object.getPrototypeOf(error) !== ExchangeError.prototype) return error;
  const isFailure = speaksOfFailure(answer ?? answerIn(error.message), sent);
  const MoreExact = isFailure ? ExchangeNotAvailable : classOfStatus(status);
  return MoreExact === undefined ? error : new MoreExact(error.message);
}

/** What refusals are read as that no table names more exactly. */
const plainRefusals: unknown[] = [ExchangeError, AuthenticationError, BadRequest, NotSupported];

/** The refusal of a subscription or a login: where the exchange says that it passes, a loop is to go on after it. */
export function asPassing(error: BaseError): BaseError {
  if (!plainRefusals.includes(error.constructor)) return error;
  const answer = answerIn(error.message);
  const speaksOf = (words: RegExp) => textsIn(answer).some((text) => words.test(text));
  const isOutage = speaksOf(outageWords) || speaksOfFailure(answer, () => []);
  const Passing = speaksOf(limitWords) ? RateLimitExceeded : isOutage && ExchangeNotAvailable;
  return Passing ? new Passing(error.message, { cause: error }) : error;
}

const pages = new WeakSet<object>();

/** The exchange, or a proxy, has given a page or another text in place of an answer: often a notice of maintenance. */
export function pageError(message: string): BaseError {
  const error = new BadResponse(message);
  pages.add(error);
  return error;
}

const cutAnswers = new WeakSet<object>();

/** Remembers that an answer has come, of which something is missing: the request has arrived. */
export function noteCutAnswer<Failure extends object>(failure: Failure): Failure {
  cutAnswers.add(failure);
  return failure;
}

export const isCutAnswer = (error: unknown): boolean => cutAnswers.has(error as object);

const openOutcomes = new WeakSet<object>();

/** Remembers that an order or a payment may have been carried out, though its answer does not say so. */
export function noteOpenOutcome<Failure extends object>(failure: Failure): Failure {
  openOutcomes.add(failure);
  return failure;
}

export const hasOpenOutcome = (error: unknown): boolean => openOutcomes.has(error as object);

/** A page is an outage to a stream: its loop goes on when that is over, as after a lost connection. */
export const asOutage = <Failure>(error: Failure): Failure | BaseError =>
  pages.has(error as object) ? new ExchangeNotAvailable((error as Error).message, { cause: error }) : error;

/** Turned away before anything was done. */
export const wasTurnedAway = (error: unknown): boolean =>
  error instanceof RateLimitExceeded || error instanceof DDoSProtection;

/** By refusal, the seconds that the exchange asks to stay away. */
const askedPauses = new WeakMap<object, number>();

/** Remembers what the answer's header `Retry-After` says. */
export function notePause<Refusal extends object>(refusal: Refusal, headers: Dict): Refusal {
  const seconds = Number(headers['Retry-After']);
  if (seconds > 0) askedPauses.set(refusal, seconds);
  return refusal;
}

/** Where the exchange does not say how long its limit lasts: after the first, second and each further refusal in a row. */
const PAUSES = [2, 10, 50];

/** The seconds after which the same request may succeed. */
export function secondsToWaitAfter(error: unknown, failures: number): number {
  if (wasTurnedAway(error)) {
    return askedPauses.get(error as object) ?? PAUSES[Math.min(failures, PAUSES.length) - 1]!;
  }
  return error instanceof OperationFailed ? 1 : 0;
}

/** Whether an order whose refusal holds these reasons may have been placed all the same. */
export function leavesOutcomeOpen(refusal: unknown, { exact = {}, broad = {} }: Dict): boolean {
  const reasons = reasonsIn(refusal);
  const classes = reasons.flatMap((text) => [
    Object.hasOwn(exact, text) ? exact[text] : [],
    ...Object.keys(broad).flatMap((words) => (text.includes(words) ? broad[words] : [])),
  ]);
  const named = classes.flat().filter((errorClass) => errorClass !== ExchangeError);
  if (named.length === 0) return speaksOfFailure(reasons, () => []);
  return named.some((Named) => {
    const error = new Named();
    return error instanceof OperationFailed && !wasTurnedAway(error);
  });
}

const reasonsIn = (refusal: unknown): string[] => {
  if (typeof refusal === 'string') return [refusal];
  if (!isDictionary(refusal)) return [];
  return Object.entries(refusal).flatMap(([key, value]) => {
    if (isDictionary(value)) return reasonsIn(value);
    return reasonKey.test(key) && ['string', 'number'].includes(typeof value) ? String(value) : [];
  });
};
