import type { Dict, Int } from '../../records.ts';
import { listIn } from '../transport/listCalls.ts';
import type { ListRule } from './pages.ts';

/** What a request for a page has given. */
export interface Page {
  records: any[];
  /** What they were read from. */
  answers: unknown[];
  ignoresEnd: boolean;
}

export interface HistoryTerms {
  since: number;
  until: number;
  now: number;
  limit: Int;
  /** How many pages with records may be read. */
  calls: number;
  pageSize: number;
  rule: ListRule;
  timeOf: (record: any) => number;
  /** When it has last changed, if that is told: a list may begin with what has changed last. */
  changeOf: (record: any) => number;
  /** What tells a record from all others. */
  keyOf: (record: any) => string;
  ask: (since: Int, until: number, place: Dict) => Promise<Page>;
  /** The error that ends the reading. */
  fail: (reason: string) => Error;
}

/** What a record tells, whatever stands beside it in the exchange's answer. */
export const textOf = (record: any): string =>
  JSON.stringify(Array.isArray(record) ? record : { ...record, info: undefined });

/** The oldest and the newest. A list that comes all at once may be too long for `Math.min`. */
export const endsOf = (times: number[]) =>
  times.reduce<[number, number]>(
    ([oldest, newest], time) => [Math.min(oldest, time), Math.max(newest, time)],
    [Infinity, -Infinity],
  );

/** How many records the exchange has given, before others were left out. */
export const lengthOf = ({ answers, records }: Page) =>
  Math.max(0, ...answers.map((answer) => listIn(answer).length)) || records.length;
