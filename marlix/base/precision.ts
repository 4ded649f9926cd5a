import { ExchangeError } from './errors.ts';
import { Precise } from './precise.ts';
import { numberToString } from './support/numbers.ts';

export const TRUNCATE = 0;
export const ROUND = 1;
export const ROUND_UP = 2;
export const ROUND_DOWN = 3;

export const DECIMAL_PLACES = 4;
export const SIGNIFICANT_DIGITS = 5;
export const TICK_SIZE = 6;

export const NO_PADDING = 7;
export const PAD_WITH_ZERO = 8;

export const precisionConstants = {
  TRUNCATE,
  ROUND,
  ROUND_UP,
  ROUND_DOWN,
  DECIMAL_PLACES,
  SIGNIFICANT_DIGITS,
  TICK_SIZE,
  NO_PADDING,
  PAD_WITH_ZERO,
};

/** The value cut (`TRUNCATE`) or rounded (`ROUND`, halves away from zero) to the precision, as decimal text. */
export function decimalToPrecision(
  value: string | number,
  roundingMode: number,
  precision: string | number,
  countingMode: number,
  paddingMode: number = NO_PADDING,
): string {
  const exact = new Precise(numberToString(value));
  const step = stepAt(exact, precision, countingMode);
  const rest = exact.mod(step);
  let result = exact.sub(rest);
  if (roundingMode === ROUND && rest.add(rest).abs().ge(step)) {
    result = rest.integer < 0n ? result.sub(step) : result.add(step);
  }
  const text = result.toString();
  if (paddingMode !== PAD_WITH_ZERO) return text;
  // Rounding 9.99 up to 10.0 leaves one place less for the same significant digits.
  const places = stepAt(result, precision, countingMode).decimals;
  const [whole, fraction = ''] = text.split('.');
  return places > 0 ? `${whole}.${fraction.padEnd(places, '0')}` : text;
}

/** The distance between the results that the precision allows around a value. */
function stepAt(value: Precise, precision: string | number, countingMode: number): Precise {
  if (countingMode === TICK_SIZE) {
    const step = new Precise(numberToString(precision));
    if (step.integer <= 0n) throw new ExchangeError(`"${precision}" is no step size`);
    step.reduce();
    return step;
  }
  const digits = Number.parseInt(String(precision), 10);
  if (Number.isNaN(digits)) throw new ExchangeError(`"${precision}" is no number of digits`);
  if (countingMode !== SIGNIFICANT_DIGITS) return new Precise(1n, digits);
  const wholeDigits = String(value.abs().integer).length - value.decimals;
  return new Precise(1n, digits - wholeDigits);
}

/** The decimal places of a step size: 3 for "0.001" and "1e-3". */
export function precisionFromString(step: string | undefined): number | undefined {
  const plain = Precise.stringAbs(step);
  if (plain === undefined) return undefined;
  const point = plain.indexOf('.');
  return point < 0 ? 0 : plain.length - point - 1;
}

/** The step size of a number of decimal places: "0.001" for 3, "100" for -2. */
export function parsePrecision(places: string | number): string;
export function parsePrecision(places: string | number | undefined): string | undefined;
export function parsePrecision(places: string | number | undefined): string | undefined {
  const count = Number.parseInt(String(places), 10);
  if (Number.isNaN(count)) return undefined;
  return count > 0 ? `0.${'0'.repeat(count - 1)}1` : `1${'0'.repeat(-count)}`;
}

export { parsePrecision as integerPrecisionToAmount };
