/*
 * Compares the encoders with exact texts and bytes, since a signed request fails on a single
 * differing character. It covers query strings, base64 and base58, integers of fixed width, path
 * templates and identifiers, with refusals where a conversion would lose digits.
 */
import { expect, test } from 'vitest';
import { BadRequest } from '../../../../marlix/base/errors.ts';
import {
  base58ToBinary,
  base64ToString,
  binaryToBase16,
  binaryToBase58,
  convertToBigInt,
  encode,
  extractParams,
  implodeParams,
  intToBase16,
  numberToBE,
  numberToLE,
  packb,
  randNumber,
  rawencode,
  stringToBase64,
  unCamelCase,
  urlencode,
  urlencodeBase64,
  urlencodeNested,
  urlencodeWithArrayRepeat,
  uuid,
  uuid22,
} from '../../../../marlix/base/support/index.ts';

test('queries escape all but the unreserved characters and leave absent values out', () => {
  // `encodeURIComponent` leaves !'()* as they are and `String` writes 1e-7 with an exponent, so
  // both need extra work. An empty text is kept, unlike null and undefined.
  const query = { 'a b': "x y&!'()*ü-_.~", no: undefined, none: null, tiny: 1e-7, yes: true, empty: '' };
  expect(urlencode(query)).toBe('a%20b=x%20y%26%21%27%28%29%2A%C3%BC-_.~&tiny=0.0000001&yes=true&empty=');
  expect(rawencode({ b: 'x y&', a: 1 })).toBe('b=x y&&a=1');
  expect(rawencode({ ids: ['1', 2], orders: [{ a: 1 }, { b: '2' }] })).toBe(
    'ids=1,2&orders=[{"a":1},{"b":"2"}]',
  );
  expect(urlencodeWithArrayRepeat({ id: ['1', '2'], a: 1 })).toBe('id=1&id=2&a=1');
  expect(urlencodeNested({ a: { b: [1, { c: 2 }] } })).toBe('a%5Bb%5D%5B0%5D=1&a%5Bb%5D%5B1%5D%5Bc%5D=2');
});

test('bytes as text and back', () => {
  expect(stringToBase64('ü?>')).toBe('w7w/Pg==');
  expect(urlencodeBase64('ü?>')).toBe('w7w_Pg');
  // Decoding takes either alphabet, with or without padding, and ignores a line break at the end.
  expect(['w7w/Pg==', 'w7w_Pg', 'w7w/Pg==\n'].map(base64ToString)).toEqual(['ü?>', 'ü?>', 'ü?>']);
  expect(binaryToBase58(encode('Hello World!'))).toBe('2NEpo7TZRRrLZSi2U');
  // Each leading '1' in base58 stands for one zero byte, hence the four zeros in front.
  expect(binaryToBase16(base58ToBinary('11233QC4'))).toBe('0000287fb4cd');
  // 258 is 1 * 256 + 2, so the low byte 02 comes first and zeros fill the width.
  expect(binaryToBase16(numberToLE(258, 4))).toBe('02010000');
  // {"b": 1, "a": [1.5, "x"]}
  expect(binaryToBase16(packb({ b: 1, no: undefined, a: [1.5, 'x'] }))).toBe(
    '82a16201a16192cb3ff8000000000000a178',
  );
});

test('integers of any size come from decimal and hexadecimal text only', () => {
  expect(convertToBigInt('123456789012345678901234567890')).toBe(123456789012345678901234567890n);
  expect(convertToBigInt('0xff')).toBe(255n);
  expect(intToBase16('4096')).toBe('1000');
  // `BigInt('')` would give 0n, so an empty text needs its own refusal.
  for (const text of ['1.5', '', 'abc']) expect(() => convertToBigInt(text)).toThrow(BadRequest);
});

test('an integer never outgrows its width', () => {
  expect(binaryToBase16(numberToBE('18446744073709551615', 8))).toBe('ffffffffffffffff');
  // 2n ** 64n is one more than eight bytes hold. 2 ** 60 would fit, but a number above 2 ** 53 - 1
  // may already have lost digits.
  for (const value of [2n ** 64n, -1, 1.5, 2 ** 60]) expect(() => numberToBE(value, 8)).toThrow(BadRequest);
});

test('paths take the first placeholder of a name, literally', () => {
  const path = '{id}/{id}/{symbols}/{no}';
  // `$&` has a special meaning in a replacement text and must arrive unchanged, and the inserted
  // '{symbols}' must not be filled in turn. Lists and undefined leave their placeholder standing.
  const params = { id: '$&/{symbols}', symbols: ['a'], no: undefined, limit: 5 };
  expect(extractParams(path)).toEqual(['id', 'id', 'symbols', 'no']);
  expect(implodeParams(path, params)).toBe('$&/{symbols}/{id}/{symbols}/{no}');
});

test('identifiers have their form and names their snake case', () => {
  // The fixed 4 is the version of a random UUID, and 8, 9, a or b mark its variant.
  expect(uuid()).toMatch(/^[\da-f]{8}-[\da-f]{4}-4[\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/);
  expect(uuid22()).toMatch(/^[\da-f]{22}$/);
  expect(Array.from({ length: 200 }, () => randNumber(3)).every((n) => n >= 0 && n < 1000)).toBe(true);
  expect(['fetchL2OrderBook', 'fetchOHLCVWs', 'fetchOpenOrdersV1', 'rateLimit'].map(unCamelCase)).toEqual([
    'fetch_l2_order_book',
    'fetch_ohlcv_ws',
    'fetch_open_orders_v1',
    'rate_limit',
  ]);
});
