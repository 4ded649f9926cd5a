import type { Dict } from '../records.ts';
import { numberToString } from './numbers.ts';

/** The names in the placeholders of a path: "orders/{id}" has "id". */
export const extractParams = (path: string): string[] =>
  Array.from(path.matchAll(/\{([\w-]+)\}/g), ([, name]) => name!);

/** Fills the first placeholder of each name with its value as it stands. Requests use `resolvePath`, which encodes. */
export function implodeParams(
  path: string,
  params: Dict | readonly unknown[],
  escape = (text: string) => text,
): string {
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
