/*
 * Holds the helpers for records and lists to their edge cases: what a merge replaces, which items
 * an index skips, how ties and missing keys sort, and where a dictionary may take the place of a
 * list. Several tests look at the input again afterwards, because callers keep using it.
 */
import { expect, test } from 'vitest';
import {
  addKeyInArrayItems,
  arrayConcat,
  clone,
  deepExtend,
  extend,
  filterBy,
  groupBy,
  indexBy,
  omit,
  sort,
  sortBy,
  sortBy2,
} from '../../../../marlix/base/support/index.ts';

test('merging goes key by key, replaces lists, and leaves its arguments and their contents alone', () => {
  class Failure extends Error {}
  const first = { a: { b: 1, list: [{ x: 1 }] }, error: Failure };
  // An undefined argument is skipped, but an undefined value inside one overwrites `b`; the strict
  // comparison tells that from a missing key.
  const merged = deepExtend(first, { a: { c: 2 } }, undefined, { a: { b: undefined } });
  expect(merged).toStrictEqual({ a: { b: undefined, list: [{ x: 1 }], c: 2 }, error: Failure });
  merged.a.list[0].x = 9;
  clone(first).a.list[0]!.x = 9;
  expect(first).toEqual({ a: { b: 1, list: [{ x: 1 }] }, error: Failure });
});

test('a "__proto__" in a payload never becomes anything', () => {
  // `JSON.parse` makes "__proto__" an own key, where an object literal would set the prototype.
  // Copying it by plain assignment would change the prototype of the copy.
  const hostile = JSON.parse('{"__proto__":{"isAdmin":true},"id":"__proto__","a":1}');
  for (const copy of [extend({}, hostile), deepExtend({}, hostile), omit(hostile, 'b'), clone(hostile)]) {
    expect(Object.getPrototypeOf(copy)).toBe(Object.prototype);
    expect(Object.keys(copy)).toEqual(['id', 'a']);
  }
  for (const record of [indexBy([hostile], 'id'), groupBy([hostile], 'id')])
    expect(record.isAdmin).toBeUndefined();
  // Following the inherited `constructor` of the target would end at `Object.prototype` and give
  // the field to every object.
  deepExtend({}, JSON.parse('{"constructor":{"prototype":{"isAdmin":true}}}'));
  expect('isAdmin' in {}).toBe(false);
});

test('indexes and groups skip what is no record or lacks the key', () => {
  const items = [
    { id: 1, n: 'a' },
    null,
    'text',
    { n: 'b' },
    { id: 1, n: 'c' },
    { id: 'constructor', n: 'd' },
  ];
  // Of two items with the id 1 the index keeps the later, the group both in order.
  expect(indexBy(items, 'id')).toEqual({ 1: items[4], constructor: items[5] });
  expect(groupBy(items, 'id')).toEqual({ 1: [items[0], items[4]], constructor: [items[5]] });
  expect(indexBy({ x: ['BTC', 5] }, 0)).toEqual({ BTC: ['BTC', 5] });
  expect(filterBy(items, 'n', 'c')).toEqual([items[4]]);
});

const keysOf = (list: any[]) => list.map(({ k }) => k).join('');

test('sorting compares numbers as numbers and keeps the input', () => {
  const items = [{ t: 10, k: 'b' }, { t: 9, k: 'c' }, { k: 'a' }, { t: 10, k: 'a' }];
  // The item without `t` comes first, then 9, then the two tens in their old order; as text, '10'
  // would precede '9'.
  expect(keysOf(sortBy(items, 't'))).toBe('acba');
  // With 9.5 for the missing `t`, descending order is 10, 10, 9.5, 9.
  expect(keysOf(sortBy(items, 't', true, 9.5))).toBe('baac');
  expect(keysOf(sortBy2(items, 't', 'k'))).toBe('acab');
  expect(sort([10, 9, 1])).toEqual([1, 9, 10]);
  expect(keysOf(items)).toBe('bcaa');
});

test('lists as params stay lists, dictionaries stand in for lists', () => {
  const list = [{ id: 1 }];
  expect(omit(list, 'id')).toBe(list);
  expect(omit({ a: 1, b: 2, c: 3, 5: 4 }, ['a', 5], 'b')).toEqual({ c: 3 });
  expect(arrayConcat({ x: 1 }, [2])).toEqual([1, 2]);
  expect(addKeyInArrayItems({ BTC: { free: 1 }, ETH: undefined }, 'code')).toEqual([
    { free: 1, code: 'BTC' },
  ]);
});
