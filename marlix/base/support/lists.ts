/*
 * Selects, orders and regroups items that come as a list or as a dictionary. Most functions pass
 * their input through `toArray` first, so a dictionary counts as its values and undefined as no
 * items, and they read the field in question with `prop`. The items are handed on uncopied, except
 * where a key is added to them.
 */
import type { Dict } from '../records.ts';
import { prop, type Key } from './readers.ts';

type ListOrDict<Item> = readonly Item[] | { [key: string]: Item } | undefined;
type Sortable = string | number | undefined;

/** A list as it stands, a dictionary as the list of its values. */
export function toArray<Item = any>(value: ListOrDict<Item>): Item[];
export function toArray(value: any): any[] {
  // `Object.values` would split a string into its characters, so it counts as empty. A list is
  // returned itself, not copied: changing the result changes the argument.
  return Array.isArray(value) ? value : typeof value === 'string' ? [] : Object.values(value ?? {});
}

export const values = toArray;

const indexKey = (item: any, key: Key): string | undefined => {
  const value = prop(item, key);
  // Assigning to "__proto__" would replace the result's prototype instead of adding an entry.
  // Since keys become text, 1 and "1" share one.
  return value === undefined || value === '__proto__' ? undefined : String(value);
};

/** The items by their value under the key; of two with the same value the later stays. */
export function indexBy<Item = any>(items: ListOrDict<Item>, key: Key): { [value: string]: Item } {
  const result: { [value: string]: Item } = {};
  for (const item of toArray(items)) {
    const index = indexKey(item, key);
    if (index !== undefined) result[index] = item;
  }
  // Keys such as "10" and "2" are enumerated first and in rising order, so the order of the items
  // may be lost here.
  return result;
}

export const indexBySafe = indexBy;

export function groupBy<Item = any>(items: ListOrDict<Item>, key: Key): { [value: string]: Item[] } {
  const result: { [value: string]: Item[] } = {};
  for (const item of toArray(items)) {
    const index = indexKey(item, key);
    if (index === undefined) continue;
    // A plain lookup would find inherited members for a key such as "constructor" and fail on
    // `push`.
    if (Object.hasOwn(result, index)) result[index]!.push(item);
    else result[index] = [item];
  }
  return result;
}

export const filterBy = <Item = any>(items: ListOrDict<Item>, key: Key, value: unknown): Item[] =>
  toArray(items).filter((item) => prop(item, key) === value);

/**
 * Undefined comes before everything else. Two texts compare by character, so "10" precedes "2",
 * while a number against a numeric text compares by value. Values that cannot be ordered, such as
 * NaN, count as equal.
 */
function compare(a: any, b: any): number {
  if (a === b) return 0;
  if (a === undefined) return -1;
  if (b === undefined) return 1;
  return a < b ? -1 : Number(a > b);
}

/** A new list in order of the values under the key; items without the key sort as the fallback. */
export function sortBy<Item = any>(
  items: ListOrDict<Item>,
  key: Key,
  descending = false,
  fallback?: Sortable,
): Item[] {
  const direction = descending ? -1 : 1;
  const valueOf = (item: Item) => prop(item, key) ?? fallback;
  // Turning the sign rather than reversing the list keeps items with equal values in their given
  // order, descending too.
  return toArray(items).toSorted((a, b) => direction * compare(valueOf(a), valueOf(b)));
}

export function sortBy2<Item = any>(
  items: ListOrDict<Item>,
  key1: Key,
  key2: Key,
  descending = false,
): Item[] {
  const direction = descending ? -1 : 1;
  // The second key decides only where the first compares as 0; the direction holds for both, and
  // there is no fallback.
  return toArray(items).toSorted(
    (a, b) => direction * (compare(prop(a, key1), prop(b, key1)) || compare(prop(a, key2), prop(b, key2))),
  );
}

/**
 * Without `compare`, numbers would be sorted as text, 10 before 2. Undefined items end up last, as
 * `toSorted` never passes them to the comparator.
 */
export const sort = <Item = any>(items: ListOrDict<Item>): Item[] => toArray(items).toSorted(compare);

export const arrayConcat = <Item = any>(first: ListOrDict<Item>, second: ListOrDict<Item>): Item[] => [
  ...toArray(first),
  ...toArray(second),
];

/**
 * Only one level is opened: items that are lists themselves stay whole, unlike in `flatten`.
 */
export const arraysConcat = <Item = any>(lists: readonly Item[][]): Item[] => lists.flat(1);

export const arraySlice = <Item = any>(list: readonly Item[], start: number, end?: number): Item[] =>
  list.slice(start, end);

export const inArray = (value: unknown, list: ListOrDict<any>): boolean => toArray(list).includes(value);

/**
 * Objects are equal only by identity; of equal values the first keeps its place.
 */
export const unique = <Item = any>(list: ListOrDict<Item>): Item[] => [...new Set(toArray(list))];

/** The value of each item under the key. */
export const pluck = (items: ListOrDict<any>, key: Key): any[] =>
  toArray(items).map((item) => prop(item, key));
export const getListFromObjectValues = pluck;

/** A copy of each present value that also carries its own key. */
export const addKeyInArrayItems = (dict: Dict, keyName: string): Dict[] =>
  Object.entries(dict)
    .filter(([, value]) => value !== undefined && value !== null)
    .map(([key, value]) => ({ ...value, [keyName]: key }));

export const flatten = (list: readonly any[]): any[] => list.flat(Infinity);

export const index = <Item = any>(items: ListOrDict<Item>): Set<Item> => new Set(toArray(items));
