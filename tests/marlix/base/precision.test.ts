/*
 * Checks how numbers are cut, rounded and padded to a precision given as decimal places,
 * significant digits or a tick size, and how places and step sizes convert into each other. A
 * table runs each value through all three treatments.
 */
import { expect, test } from 'vitest';
import { ExchangeError } from '../../../marlix/base/errors.ts';
import {
  DECIMAL_PLACES,
  PAD_WITH_ZERO,
  ROUND,
  SIGNIFICANT_DIGITS,
  TICK_SIZE,
  TRUNCATE,
  decimalToPrecision,
  integerPrecisionToAmount,
  parsePrecision,
  precisionFromString,
} from '../../../marlix/base/precision.ts';

test.each([
  // value, precision, counting, cut, rounded, rounded and padded
  ['1.2345', 2, DECIMAL_PLACES, '1.23', '1.23', '1.23'],
  ['-0.005', 2, DECIMAL_PLACES, '0', '-0.01', '-0.01'],
  ['-0.004', 2, DECIMAL_PLACES, '0', '0', '0.00'],
  [1.005, 2, DECIMAL_PLACES, '1', '1.01', '1.01'],
  ['12.5', 0, DECIMAL_PLACES, '12', '13', '13'],
  ['1250', -2, DECIMAL_PLACES, '1200', '1300', '1300'],
  [
    '123456789012345678.95',
    '1',
    DECIMAL_PLACES,
    '123456789012345678.9',
    '123456789012345679',
    '123456789012345679.0',
  ],
  [0.0000012345, 3, SIGNIFICANT_DIGITS, '0.00000123', '0.00000123', '0.00000123'],
  ['9.99', 2, SIGNIFICANT_DIGITS, '9.9', '10', '10'],
  ['1.5', 3, SIGNIFICANT_DIGITS, '1.5', '1.5', '1.50'],
  ['64251', 2, SIGNIFICANT_DIGITS, '64000', '64000', '64000'],
  ['1.239', 0.01, TICK_SIZE, '1.23', '1.24', '1.24'],
  [0.3, '0.1', TICK_SIZE, '0.3', '0.3', '0.3'],
  ['0.0000015', 1e-7, TICK_SIZE, '0.0000015', '0.0000015', '0.0000015'],
  ['1.875', '0.250', TICK_SIZE, '1.75', '2', '2.00'],
  ['-37.5', 25, TICK_SIZE, '-25', '-50', '-50'],
])('%s at precision %s (mode %s) gives %s, %s, %s', (value, precision, counting, cut, rounded, padded) => {
  expect(decimalToPrecision(value, TRUNCATE, precision, counting)).toBe(cut);
  expect(decimalToPrecision(value, ROUND, precision, counting)).toBe(rounded);
  expect(decimalToPrecision(value, ROUND, precision, counting, PAD_WITH_ZERO)).toBe(padded);
});

test('an unreadable value or precision is refused with an error of the library', () => {
  expect(() => decimalToPrecision('abc', ROUND, 2, DECIMAL_PLACES)).toThrow(ExchangeError);
  // An empty precision is refused and not read as 0 places; a tick of 0 has no multiples to round
  // to.
  expect(() => decimalToPrecision('1', ROUND, '', DECIMAL_PLACES)).toThrow(ExchangeError);
  expect(() => decimalToPrecision('1', ROUND, 0, TICK_SIZE)).toThrow(ExchangeError);
});

test('step sizes and places convert into each other', () => {
  for (const [places, step] of [
    [0, '1'],
    [1, '0.1'],
    [8, '0.00000001'],
    [-3, '1000'],
  ] as const) {
    expect(parsePrecision(places)).toBe(step);
    expect(integerPrecisionToAmount(String(places))).toBe(step);
    // The way back is not complete: a step of 1000 has no decimal places and gives 0, not -3.
    expect(precisionFromString(step)).toBe(Math.max(places, 0));
  }
  // 2.5e-7 is 0.00000025, hence 8 places; the last zero of 0.010 does not count.
  expect([precisionFromString('2.5e-7'), precisionFromString('0.010')]).toEqual([8, 2]);
  expect([parsePrecision(undefined), parsePrecision(''), precisionFromString('')]).toEqual([
    undefined,
    undefined,
    undefined,
  ]);
});
