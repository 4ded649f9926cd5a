import type { Dict } from '../records.ts';
import type { Key } from './readers.ts';
import { isDictionary } from './types.ts';

/** A dictionary that is not the instance of a class. */
export function isPlain(value: any): value is Dict {
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return false;
  const prototype = Object.getPrototypeOf(value);
  return prototype === null || Object.getPrototypeOf(prototype) === null;
}

/** A deep copy of plain dictionaries and lists; classes, bytes and other objects stay the same. */
export function clone<Value>(value: Value): Value;
export function clone(value: any): any {
  if (Array.isArray(value)) return Array.from(value, clone);
  if (!isPlain(value)) return value;
  const copy: Dict = {};
  for (const key of Object.keys(value)) if (key !== '__proto__') copy[key] = clone(value[key]);
  return copy;
}

/** A new dictionary with the entries of all, later ones winning, one level deep. */
export function extend<First extends object>(first: First | undefined, ...others: any[]): First & Dict;
export function extend(first: any, ...others: any[]): Dict {
  const result: Dict = Object.assign({}, first, ...others);
  // a payload's own "__proto__" has become the prototype
  if (Object.getPrototypeOf(result) !== Object.prototype) Object.setPrototypeOf(result, Object.prototype);
  return result;
}

function mergeInto(target: Dict, source: Dict) {
  for (const key of Object.keys(source)) {
    if (key === '__proto__') continue;
    const value = source[key];
    const present = Object.hasOwn(target, key) ? target[key] : undefined;
    // what the target holds is already a copy of its own
    if (isPlain(value) && isPlain(present)) mergeInto(present, value);
    else target[key] = clone(value);
  }
}

/** Params stay marked with the call that they belong to. */
function copyMarks(source: any, target: any) {
  for (const mark of Object.getOwnPropertySymbols(source ?? {})) target[mark] = source[mark];
}

/** A copy for a record, which shows none of the marks that travel with params. */
export const withoutMarks = (dict: Dict): Dict => Object.fromEntries(Object.entries(dict));

/** A new dictionary merged key by key at every depth; lists and other values are replaced. */
export function deepExtend(...dicts: any[]): Dict {
  const result: Dict = {};
  for (const dict of dicts) {
    if (!isDictionary(dict)) continue;
    mergeInto(result, dict);
    copyMarks(dict, result);
  }
  return result;
}

export const merge = deepExtend;
export const deepExtendSafe = deepExtend;

/** A copy without the given keys; a list comes back as it is. */
export function omit<Value>(dict: Value, ...keys: (Key | readonly Key[])[]): Value;
export function omit(dict: any, ...keys: (Key | readonly Key[])[]): any {
  if (Array.isArray(dict)) return dict;
  const dropped = new Set(keys.flat().map(String)).add('__proto__');
  const result: Dict = {};
  for (const key of Object.keys(dict ?? {})) if (!dropped.has(key)) result[key] = dict[key];
  copyMarks(dict, result);
  return result;
}

export const removeKeysFromDict = (dict: Dict, keys: readonly Key[]): Dict => omit(dict, keys);

export const keysort = (dict: Dict): Dict =>
  Object.fromEntries(
    Object.keys(dict)
      .toSorted()
      .map((key) => [key, dict[key]]),
  );

export const keys = (dict: object | undefined): string[] => Object.keys(dict ?? {});

/** From each text value to its key; on equal values the later key stays. */
export function invertFlatStringDictionary(dict: Dict): { [value: string]: string } {
  const result: { [value: string]: string } = {};
  for (const [key, value] of Object.entries(dict)) if (typeof value === 'string') result[value] = key;
  return result;
}

/** Whether there is nothing in it: no value, an empty list or a dictionary without keys. */
export const isEmpty = (value: any): boolean =>
  value === undefined || value === null || (typeof value === 'object' && Object.keys(value).length === 0);

// Dictionaries keep their order and are safe to share on a single thread, so these give the value itself.
export const ordered = <Value>(dict: Value): Value => dict;
export const mapToSafeMap = ordered;
export const safeMapToMap = ordered;
