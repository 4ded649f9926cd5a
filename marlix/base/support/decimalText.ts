/**
 * Handles decimal numbers as text, so that digits a double cannot hold survive until the last
 * step. One pattern splits a text into sign, whole part, fraction and exponent; from these pieces
 * a number is written out in full or cut to an integer, with BigInt or by slicing the text.
 */
const decimal = /^\s*([+-]?)(\d*)\.?(\d*)(?:[eE]([+-]?\d+))?\s*$/;
const plainDigits = /^\d+(?:\.\d*)?$/;

/** 1.5e-7 as "0.00000015". */
export function withoutExponent(text: string): string {
  const match = decimal.exec(text);
  if (!match?.[4]) return text;
  const [, sign = '', whole = '', fraction = '', exponent] = match;
  const digits = whole + fraction;
  // Where the point falls within `digits`: "1.5e-7" gives 1 - 7 = -6, hence six zeros before "15".
  const point = whole.length + Number(exponent);
  const unsigned =
    point <= 0
      ? `0.${'0'.repeat(-point)}${digits}`
      : digits.length <= point
        ? digits.padEnd(point, '0')
        : `${digits.slice(0, point)}.${digits.slice(point)}`;
  return (sign === '-' ? '-' : '') + unsigned;
}

function digitsAndPlaces(text: string): [digits: bigint, places: number] {
  const [, sign = '', whole = '', fraction = '', exponent = '0'] = decimal.exec(text) ?? [];
  const digits = BigInt(whole + fraction);
  // The value is digits / 10^places: "2e3" gives 2n and -3.
  return [sign === '-' ? -digits : digits, fraction.length - Number(exponent)];
}

/** The whole part of a product, exact where doubles would round up to the next integer. */
export function wholeProduct(text: string, factor: number): number | undefined {
  const size = Number(text);
  // The pattern also matches blank text, which `Number` reads as 0.
  if (!Number.isFinite(size) || !decimal.test(text) || !text.trim()) return undefined;
  if (size === 0) return 0;
  const [digits, places] = digitsAndPlaces(text);
  const [factorDigits, factorPlaces] = digitsAndPlaces(String(factor));
  const product = digits * factorDigits;
  const scale = places + factorPlaces;
  // BigInt division drops the remainder: "0.29" by 100 is 2900n / 100n = 29, where doubles give
  // 28.999999999999996.
  return Number(scale > 0 ? product / 10n ** BigInt(scale) : product * 10n ** BigInt(-scale));
}

/** The same for a power of ten, which only moves the point. */
export function wholeShifted(text: string, shift: number): number | undefined {
  if (!plainDigits.test(text)) return wholeProduct(text, 10 ** shift);
  const point = text.indexOf('.');
  const whole = point < 0 ? text : text.slice(0, point);
  // "12345" shifted by -2 keeps "123"; with too few digits the empty slice becomes 0.
  if (shift < 0) return Number(whole.slice(0, shift));
  const fraction = point < 0 ? '' : text.slice(point + 1, point + 1 + shift);
  return Number(whole + fraction.padEnd(shift, '0'));
}
