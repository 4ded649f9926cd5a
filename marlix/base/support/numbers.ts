import { wholeProduct, withoutExponent } from './decimalText.ts';

/** The decimal text of a number, never with an exponent; a text comes back as given. */
export function numberToString(value: string | number): string;
export function numberToString(value: string | number | undefined): string | undefined;
export function numberToString(value: string | number | undefined): string | undefined {
  if (typeof value !== 'number') return value ?? undefined;
  const size = Math.abs(value);
  return size < 1e-6 || size >= 1e21 ? withoutExponent(String(value)) : String(value);
}

export function parseNumber(value: unknown, fallback: number): number;
export function parseNumber(value: unknown, fallback?: number): number | undefined;
export function parseNumber(value: unknown, fallback?: number): number | undefined {
  if (typeof value === 'string') {
    const number = Number(value);
    // Number() reads blanks as zero
    if (number !== 0) return Number.isFinite(number) ? number : fallback;
    return value.trim() ? number : fallback;
  }
  return typeof value === 'number' && Number.isFinite(value) ? value : fallback;
}

export const asFloat = (value: unknown): number => parseNumber(value, NaN);

/** Cut toward zero; not a number when the value is none. */
export function asInteger(value: unknown): number {
  const number = parseNumber(value, NaN);
  // a long fraction may have been rounded up to the next integer
  if (typeof value === 'string' && value.length > 15 && Number.isInteger(number) && value.includes('.')) {
    return wholeProduct(value, 1) ?? NaN;
  }
  return Math.trunc(number) + 0;
}

/** The value, unless it is zero in any spelling. */
export function omitZero<Value>(value: Value): Value | undefined {
  if (value === null) return undefined;
  // most amounts tell by their first digit, without being read
  if (typeof value === 'string' && value[0]! >= '1' && value[0]! <= '9') return value;
  const isZero = (typeof value === 'string' || typeof value === 'number') && Number(value) === 0;
  return isZero ? undefined : value;
}

export const parseToInt = (value: string | number): number =>
  Math.trunc(Number.parseFloat(String(value))) + 0;

export const parseToNumeric = (value: string | number): number => Number.parseFloat(String(value));

export const isRoundNumber = (value: number): boolean => value % 1 === 0;

/** Adds the numbers among the arguments. */
export function sum(...values: unknown[]): number {
  let total = 0;
  for (const value of values) if (typeof value === 'number') total += value;
  return total;
}

/** Cuts toward zero after so many decimal places. */
export function truncate_to_string(value: string | number, places = 0): string {
  const text = withoutExponent(numberToString(value));
  const point = text.indexOf('.');
  if (point < 0) return text;
  return text.slice(0, places > 0 ? point + 1 + places : point);
}

export const truncate = (value: string | number, places = 0): number =>
  Number(truncate_to_string(value, places));
