import { wholeProduct, wholeShifted } from './decimalText.ts';
import { asInteger, numberToString, omitZero, parseNumber } from './numbers.ts';
import type { Dict } from '../records.ts';
import { isArray, isDictionary } from './types.ts';

export type Key = string | number;

/** Reads one value of a payload; without a usable value it gives the fallback. */
export interface Reader<Value> {
  (container: any, key: Key, fallback: Value): Value;
  (container: any, key: Key, fallback?: Value): Value | undefined;
}

/** Reads the first key that has a value. */
export interface Reader2<Value> {
  (container: any, key1: Key, key2: Key, fallback: Value): Value;
  (container: any, key1: Key, key2: Key, fallback?: Value): Value | undefined;
}

/** Reads the first key of a list that has a value. */
export interface ReaderN<Value> {
  (container: any, keys: readonly Key[], fallback: Value): Value;
  (container: any, keys: readonly Key[], fallback?: Value): Value | undefined;
}

/** The value that a dictionary or list itself holds under the key; null counts as none. */
export function prop(container: any, key: Key): any {
  if (typeof container !== 'object' || container === null) return undefined;
  const value = container[key];
  // what plain containers inherit is never text, number or boolean
  const mayBeInherited = typeof value === 'object' || typeof value === 'function';
  return mayBeInherited && (value === null || !Object.hasOwn(container, key)) ? undefined : value;
}

function hasValue(container: any, key: Key): boolean {
  const value = prop(container, key);
  return value !== undefined && value !== '';
}

const twoKeys =
  <Value>(read: Reader<Value>): Reader2<Value> =>
  (container: any, key1: Key, key2: Key, fallback?: any): any => {
    if (hasValue(container, key1)) return read(container, key1, fallback);
    return hasValue(container, key2) ? read(container, key2, fallback) : fallback;
  };

const manyKeys =
  <Value>(read: Reader<Value>): ReaderN<Value> =>
  (container: any, keys: readonly Key[], fallback?: any): any => {
    for (const key of keys) if (hasValue(container, key)) return read(container, key, fallback);
    return fallback;
  };

export const safeValue = (container: any, key: Key, fallback?: any): any => prop(container, key) ?? fallback;
export const safeValue2 = twoKeys<any>(safeValue);
export const safeValueN = manyKeys<any>(safeValue);

function asText(value: unknown): string | undefined {
  if (typeof value === 'number') return Number.isFinite(value) ? numberToString(value) : undefined;
  return typeof value === 'boolean' || typeof value === 'bigint' ? String(value) : undefined;
}

export const safeString: Reader<string> = (container: any, key: Key, fallback?: any): any => {
  const value = prop(container, key);
  return typeof value === 'string' ? value : (asText(value) ?? fallback);
};
export const safeString2 = twoKeys(safeString);
export const safeStringN = manyKeys(safeString);

export const safeStringLower: Reader<string> = (container: any, key: Key, fallback?: any): any =>
  safeString(container, key)?.toLowerCase() ?? fallback;
export const safeStringLower2 = twoKeys(safeStringLower);
export const safeStringLowerN = manyKeys(safeStringLower);

export const safeStringUpper: Reader<string> = (container: any, key: Key, fallback?: any): any =>
  safeString(container, key)?.toUpperCase() ?? fallback;
export const safeStringUpper2 = twoKeys(safeStringUpper);
export const safeStringUpperN = manyKeys(safeStringUpper);

export const safeNumber: Reader<number> = (container: any, key: Key, fallback?: any): any =>
  parseNumber(prop(container, key), fallback);
export const safeNumber2 = twoKeys(safeNumber);
export const safeNumberN = manyKeys(safeNumber);

export const safeFloat: Reader<number> = safeNumber;
export const safeFloat2 = safeNumber2;
export const safeFloatN = safeNumberN;

/** A zero in any spelling counts as missing. */
export const safeNumberOmitZero: Reader<number> = (container: any, key: Key, fallback?: any): any =>
  parseNumber(omitZero(prop(container, key)), fallback);

export const safeInteger: Reader<number> = (container: any, key: Key, fallback?: any): any => {
  const integer = asInteger(prop(container, key));
  return Number.isFinite(integer) ? integer : fallback;
};
export const safeInteger2 = twoKeys(safeInteger);
export const safeIntegerN = manyKeys(safeInteger);

/** Gives no value for 0, not even the fallback. */
export const safeIntegerOmitZero = (container: any, key: Key, fallback?: number): number | undefined =>
  safeInteger(container, key, fallback) || undefined;

function integerProduct(value: unknown, factor: number): number | undefined {
  const text = asText(value) ?? value;
  if (typeof text !== 'string') return undefined;
  if (factor === 1000) return wholeShifted(text, 3);
  if (factor === 0.001) return wholeShifted(text, -3);
  if (factor === 0.000001) return wholeShifted(text, -6);
  return wholeProduct(text, factor);
}

/** Reads a value times the factor, cut toward zero: factor 1000 turns seconds into milliseconds. */
export interface ProductReader<Keys extends unknown[]> {
  (container: any, ...keysAndFactor: [...Keys, factor: number, fallback: number]): number;
  (container: any, ...keysAndFactor: [...Keys, factor: number, fallback?: number]): number | undefined;
}

export const safeIntegerProduct: ProductReader<[key: Key]> = (
  container: any,
  key: Key,
  factor: number,
  fallback?: any,
): any => integerProduct(prop(container, key), factor) ?? fallback;

export const safeIntegerProduct2: ProductReader<[key1: Key, key2: Key]> = (
  container: any,
  key1: Key,
  key2: Key,
  factor: number,
  fallback?: any,
): any => integerProduct(safeValue2(container, key1, key2), factor) ?? fallback;

export const safeIntegerProductN: ProductReader<[keys: readonly Key[]]> = (
  container: any,
  keys: readonly Key[],
  factor: number,
  fallback?: any,
): any => integerProduct(safeValueN(container, keys), factor) ?? fallback;

/** Seconds, with or without a fraction, as milliseconds. */
export const safeTimestamp: Reader<number> = (container: any, key: Key, fallback?: any): any =>
  integerProduct(prop(container, key), 1000) ?? fallback;
export const safeTimestamp2 = twoKeys(safeTimestamp);
export const safeTimestampN = manyKeys(safeTimestamp);

/** Values that must already have their type: "true" is no boolean. */
const typed =
  <Value>(isType: (value: any) => boolean): Reader<Value> =>
  (container: any, key: Key, fallback?: any): any => {
    const value = prop(container, key);
    return isType(value) ? value : fallback;
  };

/** Goes on to the second key also when the first holds another type. */
const typed2 =
  <Value>(read: Reader<Value>): Reader2<Value> =>
  (container: any, key1: Key, key2: Key, fallback?: any): any =>
    read(container, key1) ?? read(container, key2, fallback);

export const safeBool = typed<boolean>((value) => typeof value === 'boolean');
export const safeBool2 = typed2(safeBool);
export const safeBoolN = manyKeys(safeBool);

export const safeDict = typed<Dict>(isDictionary);
export const safeDict2 = typed2(safeDict);
export const safeDictN = manyKeys(safeDict);

export const safeList = typed<any[]>(isArray);
export const safeList2 = typed2(safeList);
export const safeListN = manyKeys(safeList);

/** The dictionaries in the list under the key; none without a list. */
export const safeRecords = (container: any, key: Key): Dict[] =>
  safeList(container, key, []).filter(isDictionary);

/** The text under the key; an empty one counts as missing. */
export const safeText = (container: any, key: Key): string | undefined =>
  safeString(container, key) || undefined;
