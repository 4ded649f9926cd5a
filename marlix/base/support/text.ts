/**
 * Changes the case of text, trims, splits and tests it, in independent functions without shared
 * state.
 */
export const capitalize = (text: string): string => text.charAt(0).toUpperCase() + text.slice(1);

/** fetchL2OrderBook as fetch_l2_order_book. */
export const unCamelCase = (text: string): string =>
  text
    .replace(/([a-z0-9])([A-Z])/g, '$1_$2')
    .replace(/([A-Z])([A-Z][a-z])/g, '$1_$2')
    .toLowerCase();

export const strip = (text: string): string => text.trim();
/**
 * Splits by code point, so a surrogate pair stays one item.
 */
export const stringToCharsArray = (text: string): string[] => Array.from(text);
/**
 * Blanks, 0 and false do not count as empty.
 */
export const isEmptyString = (value: unknown): boolean =>
  value === undefined || value === null || value === '';
