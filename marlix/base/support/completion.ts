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

/** Exchanges write an empty text for what they do not know; a record has no value there. In place. */
export function withoutEmptyTexts<Entry extends object>(record: Entry): Entry {
  for (const key in record) if (record[key] === '' && key !== 'info') (record as Dict)[key] = undefined;
  return record;
}

/** Finishes a record in place: adds the readable form of every time, and takes out empty texts. */
export function withDatetimes(record: Dict): Dict {
  withoutEmptyTexts(record);
  for (const [time, readable] of readableForms) {
    if (time in record) record[readable] ??= iso8601(record[time]);
  }
  return record;
}
