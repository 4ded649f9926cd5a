/*
 * Runs the readers over one payload of awkward values, to show when a value counts and when the
 * fallback takes over. The table names each reader by its text, and the later tests cover
 * containers that are lists or missing and the conversion between numbers and text.
 */
import { expect, test } from 'vitest';
import type { Dict } from '../../../../marlix/base/records.ts';
import * as support from '../../../../marlix/base/support/index.ts';

/**
 * A plain copy of the module lets the table pick a function by its name.
 */
const functions: Dict = { ...support };

const payload = {
  ...JSON.parse('{"null":null,"__proto__":{"inherited":"1"}}'),
  text: 'Buy',
  empty: '',
  price: '1.50',
  tiny: 1e-8,
  zero: '0.000',
  word: 'abc',
  yes: true,
  yesText: 'true',
  list: [1, 2, 3],
  dict: { a: 1 },
  date: '2024-01-02',
  fraction: '-1.9',
  almostOne: '0.99999999999999999999',
  seconds: '1700000000.123999',
  secondsNumber: 1700000000.123,
  nanoseconds: '1700000000999999999',
  microseconds: 1700000000999999,
  exponent: '1.7e9',
};

// Each row holds the reader, its arguments after the payload, and the result; an argument beyond
// the keys and the factor is the fallback. '0.99999999999999999999' would become 1 as a double,
// yet must be cut to 0. '1700000000.123999' times 1000 is 1700000000123.999 and is cut to
// 1700000000123. A date is no integer, although `parseInt` would read 2024 from it.
test.each([
  // a value counts when it is there, is the payload's own and can be converted
  ['safeString', ['null', 'x'], 'x'],
  ['safeString', ['constructor', 'x'], 'x'],
  ['safeValue', ['inherited', 'x'], 'x'],
  ['safeString', ['empty', 'x'], ''],
  ['safeString', ['dict', 'x'], 'x'],
  ['safeString', ['tiny'], '0.00000001'],
  ['safeString', ['yes'], 'true'],
  ['safeStringLower', ['text'], 'buy'],
  ['safeStringUpper2', ['none', 'text'], 'BUY'],
  ['safeBool', ['yesText', false], false],
  ['safeDict', ['list', {}], {}],
  ['safeList', ['dict', []], []],
  // typed readers of two keys go on after a wrong type, those of many keys do not
  ['safeDict2', ['list', 'dict'], { a: 1 }],
  ['safeDictN', [['list', 'dict']], undefined],
  // an empty text is no value where there are other keys, nor for numbers
  ['safeString2', ['empty', 'price'], '1.50'],
  ['safeValueN', [['null', 'empty'], 'x'], 'x'],
  ['safeNumber', ['empty', 5], 5],
  ['safeInteger', ['empty'], undefined],
  ['safeNumber', ['word', 5], 5],
  ['safeNumberOmitZero', ['zero', 5], 5],
  ['safeIntegerOmitZero', ['zero', 5], undefined],
  // integers are cut, and never rounded up by the doubles in between
  ['safeInteger', ['date', 5], 5],
  ['safeInteger', ['fraction'], -1],
  ['safeInteger', ['almostOne'], 0],
  ['safeTimestamp', ['seconds'], 1700000000123],
  ['safeTimestamp', ['secondsNumber'], 1700000000123],
  ['safeTimestamp2', ['empty', 'exponent'], 1700000000000],
  ['safeIntegerProduct', ['nanoseconds', 0.000001], 1700000000999],
  ['safeIntegerProduct2', ['none', 'microseconds', 0.001], 1700000000999],
  ['safeIntegerProductN', [['none', 'price'], 60000], 90000],
  ['safeIntegerProduct', ['word', 1000, 5], 5],
] as [string, unknown[], unknown][])('%s of %j gives %j', (reader, keys, expected) => {
  expect(functions[reader](payload, ...keys)).toEqual(expected);
});

test('a list is read by index, and no container at all gives the fallback', () => {
  expect(support.safeInteger(['7', '8'], 1)).toBe(8);
  expect(support.safeString([1, 2, 3], 5, 'x')).toBe('x');
  expect(support.safeString(undefined, 'a', 'x')).toBe('x');
  // A text has a `length`, but it is no container, so the fallback is used.
  expect(support.safeString('text', 'length', 'x')).toBe('x');
});

test('numbers: decimal text without exponent and back, blanks and zeros as missing', () => {
  const texts = [1e21, -1.234e-9, 0.1, 5e-324].map((value) => support.numberToString(value));
  expect(texts.slice(0, 3)).toEqual(['1000000000000000000000', '-0.000000001234', '0.1']);
  // The decimal text of the smallest double is very long, so it is checked by converting it back.
  expect(Number(texts[3])).toBe(5e-324);
  expect(support.parseNumber('1e-7')).toBe(support.parseNumber('0.0000001'));
  // `Number` turns a blank text and null into 0, which must not pass for a real value here.
  expect([' ', 'NaN', '1.2.3', undefined, null].map((value) => support.parseNumber(value, 9))).toEqual(
    Array(5).fill(9),
  );
  // Zero is left out as a number and as text with any of these decimals, while '0.01' comes back
  // as the text it was.
  expect(['0', '0.00', 0, '', '0.01'].map(support.omitZero)).toEqual([...Array(4).fill(undefined), '0.01']);
  // Rounding would give 1.24.
  expect(support.truncate_to_string('1.2399', 2)).toBe('1.23');
});
