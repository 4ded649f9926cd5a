import type { Dict } from '../records.ts';
import { omit } from './dictionaries.ts';
import { numberToString } from './numbers.ts';
import { percentEncode } from './query.ts';

/** The names in the placeholders of a path: "orders/{id}" has "id". */
export const extractParams = (path: string): string[] =>
  Array.from(path.matchAll(/\{([\w-]+)\}/g), ([, name]) => name!);

function fill(path: string, params: Dict | readonly unknown[], escape: (text: string) => string): string {
  if (Array.isArray(params)) return path;
  const filled = new Set<string>();
  return path.replace(/\{([^{}]+)\}/g, (placeholder, name: string) => {
    const value = Object.hasOwn(params, name) ? (params as Dict)[name] : undefined;
    // "orders/" without an id would mean all orders
    const isMissing = value === undefined || value === null || value === '';
    if (isMissing || Array.isArray(value) || filled.has(name)) return placeholder;
    filled.add(name);
    return escape(typeof value === 'number' ? numberToString(value) : String(value));
  });
}

/** Fills the first placeholder of each name with its value as it stands. */
export const implodeParams = (path: string, params: Dict | readonly unknown[]): string =>
  fill(path, params, (text) => text);

/** The filled path and the params that it did not use; with `escape` the values are percent-encoded. */
export const resolvePath = <Params extends Dict | readonly unknown[]>(
  path: string,
  params: Params,
  escape = false,
): [string, Params] => [
  fill(path, params, escape ? percentEncode : (text) => text),
  omit(params, extractParams(path)),
];
