/*
 * Narrows lists of exchange records by field value, by time and by count. The since-and-limit
 * methods turn their input into an array, drop records by value and then by time, and cut to the
 * limit last, so the limit counts only records that passed. The by-array methods match one field
 * against a set and return either a plain list or an object keyed by that field. No state is kept
 * here, and filtering builds new arrays instead of changing the caller's.
 */
import type { Int, Str } from '../../records.ts';
import { prop, type Key } from '../../support/readers.ts';
import { PayloadsLink } from './payloads.ts';

type Records<Item> = readonly Item[] | { [key: string]: Item } | undefined;
/**
 * Leaving `indexed` out selects the object shape, since the methods default `IsIndexed` to true; a
 * plain `boolean` gives the union of both shapes.
 */
type Chosen<Item, IsIndexed> = IsIndexed extends false ? Item[] : { [value: string]: Item };
type Values = readonly unknown[] | undefined;

/**
 * Zero counts as given: a `since` of 0 still drops records without a time, and a `limit` of 0
 * gives an empty list.
 */
const isGiven = <Value>(value: Value): value is NonNullable<Value> => value !== undefined && value !== null;

/** A record without a time, or with the time 0, is never recent enough. */
const isSince = (record: unknown, since: number, key: Key): boolean => {
  const time = prop(record, key);
  return Boolean(time) && time >= since;
};

/**
 * Without the clamp, three records and a limit of 5 would give `slice(-2)` and lose the first one.
 */
const lastOf = <Item>(list: Item[], limit: number): Item[] => list.slice(Math.max(0, list.length - limit));

/** Cuts lists of records down to what the caller asked for. */
export class FiltersLink extends PayloadsLink {
  /** At most so many records: the newest, or the oldest with `fromStart`. */
  filterByLimit<Item = any>(list: Item[], limit?: Int, key: Key = 'timestamp', fromStart = false): Item[] {
    if (!isGiven(limit) || list.length === 0) return list;
    const first = prop(list[0], key);
    const last = prop(list.at(-1), key);
    // Only the two ends are compared, so the list must already be in order; equal or missing times
    // count as ascending.
    const isDescending = isGiven(first) && isGiven(last) && first > last;
    // For times 1, 2, 3 and limit 2 the result is 2, 3, or 1, 2 with `fromStart`; for 3, 2, 1 it
    // is 3, 2, or 2, 1 with `fromStart`.
    return fromStart === isDescending ? lastOf(list, limit) : list.slice(0, limit);
  }

  /** With `since` the oldest records from then on, without it the newest; with `tail` always the last. */
  filterBySinceLimit<Item = any>(
    records: Records<Item>,
    since?: Int,
    limit?: Int,
    key: Key = 'timestamp',
    tail = false,
  ): Item[] {
    let list = this.toArray(records);
    if (isGiven(since)) list = list.filter((record) => isSince(record, since, key));
    // Takes the end of the list as it stands, whichever way the times run.
    if (tail && isGiven(limit)) return lastOf(list, limit);
    return this.filterByLimit(list, limit, key, isGiven(since) && !tail);
  }

  filterByValueSinceLimit<Item = any>(
    records: Records<Item>,
    field: Key,
    value?: unknown,
    since?: Int,
    limit?: Int,
    key: Key = 'timestamp',
    tail = false,
  ): Item[] {
    let list = this.toArray(records);
    // The comparison is strict, so the number 1 does not match the text "1".
    if (isGiven(value)) list = list.filter((record) => prop(record, field) === value);
    if (isGiven(since)) list = list.filter((record) => isSince(record, since, key));
    if (tail && isGiven(limit)) return lastOf(list, limit);
    return this.filterByLimit(list, limit, key, isGiven(since));
  }

  filterBySymbolSinceLimit<Item = any>(
    records: Records<Item>,
    symbol?: Str,
    since?: Int,
    limit?: Int,
    tail = false,
  ): Item[] {
    return this.filterByValueSinceLimit(records, 'symbol', symbol, since, limit, 'timestamp', tail);
  }

  filterByCurrencySinceLimit<Item = any>(
    records: Records<Item>,
    code?: Str,
    since?: Int,
    limit?: Int,
    tail = false,
  ): Item[] {
    return this.filterByValueSinceLimit(records, 'currency', code, since, limit, 'timestamp', tail);
  }

  filterBySymbolsSinceLimit<Item = any>(
    records: Records<Item>,
    symbols?: readonly string[],
    since?: Int,
    limit?: Int,
    tail = false,
  ): Item[] {
    // The `false` keeps a plain list, which the time and limit steps need to work on records in
    // their order.
    const chosen = this.filterByArray(records, 'symbol', symbols, false);
    return this.filterBySinceLimit(chosen, since, limit, 'timestamp', tail);
  }

  filterBySymbol<Item = any>(list: Item[], symbol?: Str): Item[] {
    return isGiven(symbol) ? list.filter((record) => this.safeString(record, 'symbol') === symbol) : list;
  }

  /** The records whose value under the key is among the values, by that value unless `indexed` is false. */
  filterByArray<Item = any, IsIndexed extends boolean = true>(
    records: Records<Item>,
    key: Key,
    values?: Values,
    indexed?: IsIndexed,
  ): Chosen<Item, IsIndexed> {
    const list = this.toArray(records);
    const wanted = new Set(values || []);
    // Missing values keep every record, but an empty array keeps none.
    const chosen = values ? list.filter((record) => wanted.has(prop(record, key))) : list;
    return (indexed === false ? chosen : this.indexBy(chosen, key)) as Chosen<Item, IsIndexed>;
  }

  filterOutByArray<Item = any, IsIndexed extends boolean = true>(
    records: Records<Item>,
    key: Key,
    values?: Values,
    indexed?: IsIndexed,
  ): Chosen<Item, IsIndexed> {
    const unwanted = new Set(values || []);
    // Here missing and empty values act alike: nothing is dropped.
    const chosen = this.toArray(records).filter((record) => !unwanted.has(prop(record, key)));
    return (indexed === false ? chosen : this.indexBy(chosen, key)) as Chosen<Item, IsIndexed>;
  }

  // Names of their own, so that an adapter can replace one kind.

  filterByArrayPositions<Item = any, IsIndexed extends boolean = true>(
    records: Records<Item>,
    key: Key,
    values?: Values,
    indexed?: IsIndexed,
  ): Chosen<Item, IsIndexed> {
    // Overriding `filterByArray` therefore changes this method and its ticker and ADL rank
    // counterparts too.
    return this.filterByArray(records, key, values, indexed);
  }

  filterByArrayTickers<Item = any, IsIndexed extends boolean = true>(
    records: Records<Item>,
    key: Key,
    values?: Values,
    indexed?: IsIndexed,
  ): Chosen<Item, IsIndexed> {
    return this.filterByArray(records, key, values, indexed);
  }

  filterByArrayADLRanks<Item = any, IsIndexed extends boolean = true>(
    records: Records<Item>,
    key: Key,
    values?: Values,
    indexed?: IsIndexed,
  ): Chosen<Item, IsIndexed> {
    return this.filterByArray(records, key, values, indexed);
  }
}
