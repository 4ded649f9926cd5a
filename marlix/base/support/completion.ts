import type { Dict } from '../records.ts';

/**
 * Adds the fields that the record does not have yet. Spreading the given ones into a literal of that size
 * would take seventy times as long.
 */
export function withOthers<Entry extends object>(record: Entry, given: Dict | undefined): Entry {
  for (const key in given) if (!(key in record)) (record as Dict)[key] = given[key];
  return record;
}
