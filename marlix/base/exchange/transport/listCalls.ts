import type { Dict, Int } from '../../records.ts';
import { isDictionary } from '../../support/index.ts';
import { prop, safeInteger2 } from '../../support/readers.ts';
import { parse8601 } from '../../support/time.ts';

/** The entry of `params` that names their call of a list operation. Being a symbol, it is copied with them and never sent. */
const callMark = Symbol('list call');

/** The entry of a request whose `until` or `till` is the exchange's own field. */
const ownEndMark = Symbol('own end');

/** A call of a list operation. */
export interface ListCall {
  /** The end of the wanted range has reached a request that no adapter had read it for. */
  hasUnreadEnd: boolean;
  /** How many records the caller wants, where he turns no pages himself; the operation may get the length of a page. */
  limit?: Int;
  /** How the list is read if the exchange turns out to ignore which part of a history it is asked for. */
  otherwise?: () => Promise<any[]>;
  /** The exchange does ignore that, or the list is no history at all. */
  hasNoHistory?: boolean;
  /** Where the call is for one range of a longer one, the start of that. */
  since?: Int;
  /** What the exchange has answered, where whoever called has to know how full the page was. */
  answers?: any[];
  /** If pages were turned for it: how many were allowed, and whether they have come to the end of what was wanted. */
  turning?: { calls: number; hasEnded: boolean } | undefined;
  /** The parameters that choose one page of a longer list. */
  place?: Dict;
}

/** The call that one of these arguments belongs to. */
export const listCallOf = (values: readonly any[]): ListCall | undefined =>
  values.find((value) => value?.[callMark])?.[callMark];

/** The params with the mark of their call, or of a new one. */
export const asListCall = (params: Dict, call = listCallOf([params]) ?? { hasUnreadEnd: false }): Dict => ({
  ...params,
  [callMark]: call,
});

/** Has the request belong to the call of these params, also where the rest of them is not sent. */
export function keepCall(request: Dict, params: Dict): void {
  const call = listCallOf([params]);
  if (call) (request as any)[callMark] = call;
}

/** What the caller has asked for, without marks and without what chooses one page of a longer list. */
export function termsOfCaller(params: Dict): Dict {
  const { place = {} } = listCallOf([params]) ?? {};
  const terms = Object.entries(params).filter(([name, value]) => !(name in place && place[name] === value));
  return Object.fromEntries(terms);
}

/** Hands the answer to whoever reads a history page by page. */
export function noteAnswer(request: Dict, answer: unknown): void {
  listCallOf([request])?.answers?.push(answer);
}

/** Has the request keep the field, which is also one of our own names for the end of the wanted range. */
export function keepOwnEnd(request: Dict, field: string): void {
  if (field === 'until' || field === 'till') (request as any)[ownEndMark] = true;
}

/** The request without an end that is not the exchange's own field. Endpoints that are called by themselves keep it. */
export function withoutUnreadEnd(request: Dict): Dict {
  const call = listCallOf([request]);
  if (call === undefined || (request as any)[ownEndMark]) return request;
  // Ours is a number; a date is the exchange's.
  if (endOf(request) === undefined) return request;
  const { until, till, ...others } = request;
  call.hasUnreadEnd = true;
  return others;
}

/** The end of the wanted range, in epoch milliseconds. */
export const endOf = (params: Dict): Int => safeInteger2(params, 'until', 'till');

/**
 * The longest list of an answer. A dictionary of nothing but records, keyed by their ids, is one, too, and so is one of
 * nothing but lists, as those of several markets. A single entry with a `total` may hold the page.
 */
export function listIn(answer: unknown, depth = 0): unknown[] {
  if (Array.isArray(answer)) {
    const inner =
      answer.length === 1 && prop(answer[0], 'total') !== undefined ? listIn(answer[0], depth) : [];
    return inner.length > 0 ? inner : answer;
  }
  if (!isDictionary(answer) || depth > 3) return [];
  const values = Object.values(answer);
  const lists = values.map((value) => listIn(value, depth + 1));
  if (values.length > 1 && values.every(isDictionary)) lists.push(values);
  if (values.length > 1 && values.every(Array.isArray)) lists.push(values.flat());
  return lists.reduce((longest, list) => (list.length > longest.length ? list : longest), []);
}

/** The time that a record of an exchange tells, in epoch milliseconds, whatever its form and unit. */
export function timeIn(value: unknown): number {
  const written = parse8601(value);
  if (written !== undefined) return written;
  const time = Number(value);
  if (time > 1e17) return time / 1e6;
  if (time > 1e14) return time / 1e3;
  return time < 1e11 ? time * 1e3 : time;
}
