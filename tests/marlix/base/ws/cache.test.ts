/*
 * Appends records to the bounded caches behind the streams and checks what they keep and what they
 * report as new. getLimit tells a reader how much has come since its last reading, for one symbol
 * or overall. Such a reading resets the count only at the next append, so the order of the two
 * matters in these tests.
 */
import { describe, expect, test } from 'vitest';
import {
  CandleCache,
  RecordCache,
  SymbolIdCache,
  SymbolSideCache,
  TradeCache,
} from '../../../../marlix/base/ws/cache.ts';
import type { Trade } from '../../../../marlix/base/records.ts';

const record = (symbol: string, id: string, more: object = {}) => ({ symbol, id, ...more });
const ids = (cache: { id?: string }[]) => cache.map(({ id }) => id).join('');

test('a bounded cache keeps the newest and counts what is new to each reader', () => {
  const cache = new RecordCache(3);
  for (const id of 'abcde') cache.append(record('X', id));
  // All five count as new although only three are still held; for a symbol without news the
  // caller's own limit comes back.
  expect([ids(cache), cache.getLimit('X'), cache.getLimit('Y', 7)]).toEqual(['cde', 5, 7]);
  cache.append(record('X', 'f'));
  cache.append(record('Y', 'g'));
  cache.append(record('X', 'h'));
  expect([cache.getLimit('X'), cache.getLimit('X', 1), cache.getLimit()]).toEqual([2, 1, 8]);
  cache.append(record('X', 'i'));
  // The overall reading above also ended the counts by symbol: g was never read for Y, yet after
  // the next append Y has nothing new.
  expect([cache.getLimit(), cache.getLimit('X'), cache.getLimit('Y')]).toEqual([1, 1, undefined]);
  // An Array subclass would by default build the result with its own constructor, passing it 0 as
  // an argument.
  expect(cache.filter(({ symbol }) => symbol === 'X').constructor).toBe(Array);
});

test('a full list drops one record for each new one; public trades go in groups, and never too many', () => {
  const [candles, orders, trades] = [new CandleCache(128), new SymbolIdCache(128), new TradeCache(128)];
  const lengths = new Set<number>();
  for (let i = 1; i <= 200; i++) {
    candles.append([i, 1, 1, 1, 1, 1]);
    orders.append(record('X', String(i)));
    trades.append(record('X', String(i)) as Trade);
    if (i >= 128) for (const list of [candles, orders]) lengths.add(list.length);
    expect(trades.length).toBeLessThanOrEqual(130);
    expect(trades.length).toBeGreaterThanOrEqual(Math.min(i, 128));
  }
  // Of 200 candles the last 128 remain, so the first is number 73.
  expect([[...lengths], candles[0]![0], trades.at(-1)!.id]).toEqual([[128], 73, '200']);
});

describe('a cache by symbol and id', () => {
  test('changes a held record in place, makes it the newest and counts it once', () => {
    const cache = new SymbolIdCache(3);
    const first = record('X', 'a', { price: 1, filled: 0 });
    for (const entry of [first, record('X', 'b'), record('Y', 'a')]) cache.append(entry);
    cache.getLimit('X');
    cache.append(record('X', 'a', { filled: 1 }));
    cache.append(record('X', 'a', { filled: 2 }));
    expect([...cache].at(-1)).toBe(first);
    expect(first).toEqual({ symbol: 'X', id: 'a', price: 1, filled: 2 });
    // The held records are b, the a of Y and the a of X: the same id under two symbols stays two
    // records.
    expect([ids(cache), cache.getLimit('X'), cache.getLimit('Y')]).toEqual(['baa', 1, 1]);
  });

  test('forgets a dropped record altogether', () => {
    const cache = new SymbolIdCache(2);
    for (const id of 'abc') cache.append(record('X', id));
    // The dropped a is no longer counted here, and it has left the map, so its return below is a
    // new record.
    expect([cache.getLimit('X'), cache.getLimit(), cache.hashmap.X!.a]).toEqual([2, 2, undefined]);
    cache.append(record('X', 'a'));
    expect(ids(cache)).toBe('ca');
  });
});

test('positions are kept by symbol and side, however many there are', () => {
  const cache = new SymbolSideCache();
  for (let i = 0; i < 2000; i++) cache.append({ symbol: `S${i % 1500}`, side: 'long', i });
  // The last 500 appends, from 1500 on, meet S0 to S499 again and replace them.
  expect([cache.length, cache.hashmap.S0!.long!.i]).toEqual([1500, 1500]);
});

test('an update of a candle replaces its values where it stands', () => {
  const cache = new CandleCache(2);
  for (const [time, close] of [
    [1, 1],
    [2, 1],
    [3, 1],
    [2, 5],
  ])
    cache.append([time, 1, 1, 1, close, 1]);
  expect(cache.map(([time, , , , close]) => [time, close])).toEqual([
    [2, 5],
    [3, 1],
  ]);
  // Three different times have come, though one candle was dropped and another came twice.
  expect([cache.getLimit(), cache.getLimit('X', 1)]).toEqual([3, 1]);
  cache.append([3, 1, 1, 1, 2, 1]);
  expect(cache.getLimit()).toBe(1);
});

test('records without an id stay apart, and an absent member overwrites nothing', () => {
  const cache = new SymbolIdCache();
  const known = { price: 1, trades: [1], fee: { cost: 1 } };
  // Undefined, an empty list and an object with nothing but undefined in it all count as absent.
  const absent = { price: undefined, trades: [], fee: { cost: undefined } };
  for (const entry of [{ symbol: 'X' }, { symbol: 'X' }, record('X', 'a', known), record('X', 'a', absent)]) {
    cache.append(entry);
  }
  expect([...cache]).toEqual([{ symbol: 'X' }, { symbol: 'X' }, record('X', 'a', known)]);
});
