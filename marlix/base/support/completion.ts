import type { Dict } from '../records.ts';
import { iso8601 } from './time.ts';

/**
 * Adds the fields that the record does not have yet. Spreading the given ones into a literal of that size
 * would take seventy times as long.
 */
export function withOthers<Entry extends object>(record: Entry, given: Dict | undefined): Entry {
  for (const key in given) if (!(key in record)) (record as Dict)[key] = given[key];
  return record;
}

const readableForms = [
  ['timestamp', 'datetime'],
  ['fundingTimestamp', 'fundingDatetime'],
  ['nextFundingTimestamp', 'nextFundingDatetime'],
  ['previousFundingTimestamp', 'previousFundingDatetime'],
] as const;

/** Adds the readable form of every time, in place. */
export function withDatetimes(record: Dict): Dict {
  for (const [time, readable] of readableForms) {
    if (time in record) record[readable] ??= iso8601(record[time]);
  }
  return record;
}
