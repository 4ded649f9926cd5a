import type { Dict } from '../records.ts';
import { isPlain } from './dictionaries.ts';
import { numberToString } from './numbers.ts';

/** Escapes everything but letters, digits and - _ . ~ */
export const percentEncode = (text: string): string =>
  encodeURIComponent(text).replace(
    /[!'()*]/g,
    (character) => `%${character.charCodeAt(0).toString(16).toUpperCase()}`,
  );

const isAbsent = (value: unknown) => value === undefined || value === null;

function valueText(value: any): string {
  if (typeof value === 'string') return value;
  if (typeof value === 'number') return numberToString(value);
  if (Array.isArray(value) && !value.some(isPlain)) return value.map(valueText).join(',');
  return typeof value === 'object' ? JSON.stringify(value) : String(value);
}

function joinPairs(entries: [string, unknown][], escape: (text: string) => string): string {
  return entries
    .filter(([, value]) => !isAbsent(value))
    .map(([key, value]) => `${escape(key)}=${escape(valueText(value))}`)
    .join('&');
}

/** The entries as a query string in their order, absent values left out; the flag has no effect. */
export const urlencode = (dict: Dict, _sorted?: boolean): string =>
  joinPairs(Object.entries(dict), percentEncode);

/** The same without any escaping, as some exchanges check signatures. */
export const rawencode = (dict: Dict, _sorted?: boolean): string =>
  joinPairs(Object.entries(dict), (text) => text);

/** Writes a list as one pair per item under the same key. */
export const urlencodeWithArrayRepeat = (dict: Dict): string =>
  joinPairs(
    Object.entries(dict).flatMap(([key, value]) =>
      Array.isArray(value) ? value.map((item): [string, unknown] => [key, item]) : [[key, value]],
    ),
    percentEncode,
  );

function nestedEntries(value: Dict, prefix?: string): [string, unknown][] {
  return Object.entries(value).flatMap(([key, item]) => {
    const name = prefix === undefined ? key : `${prefix}[${key}]`;
    return typeof item === 'object' && item !== null ? nestedEntries(item, name) : [[name, item]];
  });
}

/** Writes nested dictionaries and lists with sub-keys in brackets. */
export const urlencodeNested = (dict: Dict): string => joinPairs(nestedEntries(dict), percentEncode);
