/*
 * Checks the sorted sides of an order book, the books built on them and the conversion of level
 * texts to numbers. Sides are filled through their constructor, storeArray, store or storeLevels
 * and then compared as plain arrays of levels. The random test keeps a Map beside the side, as a
 * second and simpler account of what the side should hold.
 */
import { describe, expect, test } from 'vitest';
import { numberOf, storeLevels } from '../../../../marlix/base/ws/bookUpdates.ts';
import { CountedOrderBook, IndexedOrderBook, OrderBook } from '../../../../marlix/base/ws/orderBook.ts';
import {
  AskSide,
  BidSide,
  CountedAskSide,
  IndexedBidSide,
  type Level,
} from '../../../../marlix/base/ws/orderBookSide.ts';

const levels: Level[] = [
  [100, 1],
  [99, 2],
  [101, 3],
];

describe('a side', () => {
  test('keeps the best level first, one a price, and none without a size or price', () => {
    const asks = new AskSide(levels);
    const bids = new BidSide(levels);
    expect([asks.map(([price]) => price), bids.map(([price]) => price)]).toEqual([
      [99, 100, 101],
      [101, 100, 99],
    ]);
    // In turn: 100 gets the size 5, 99 goes because of its size 0, 98 was not there, undefined is
    // no price, and 101 goes because it comes without a size. The input must still hold [100, 1]
    // afterwards, so a side may not write into the levels it was given.
    for (const level of [[100, 5], [99, 0], [98, 0], [undefined, 4], [101]]) bids.storeArray(level);
    expect([...bids]).toEqual([[100, 5]]);
    expect(levels[0]).toEqual([100, 1]);
  });

  test.each([undefined, null, '', ' ', 'x', true, NaN, Infinity])(
    'takes no level at the price %j',
    (price) => {
      const sides = [new AskSide(), new BidSide(), new CountedAskSide(), new IndexedBidSide()];
      for (const side of sides) side.storeArray([price, 1, 1]);
      for (const side of sides.slice(0, 3)) {
        expect(() => storeLevels(side, [[price, '1', '1']], {})).toThrow('has no price');
      }
      storeLevels(sides[3]!, [[price, '1', '1']], {});
      expect(sides.map(({ length }) => length)).toEqual([0, 0, 0, 0]);
    },
  );

  test('stays sorted and findable through a thousand random updates and its own growth', () => {
    const asks = new AskSide();
    const expected = new Map<number, number>();
    let seed = 3;
    // The seed keeps the whole remainder, and just the returned number is cut down to the range.
    // The products stay below about 1.04e14, so a double holds them exactly and each run draws the
    // same numbers.
    const random = (below: number) => (seed = (seed * 48271) % 2147483647) % below;
    for (let i = 0; i < 12000; i++) {
      const [price, size] = [random(3000) / 10, random(4)];
      asks.store(price, size);
      if (size) expected.set(price, size);
      else expected.delete(price);
    }
    // Three of four sizes are not 0, so about 2200 of the 3000 possible prices are alive at the
    // end.
    expect(asks.length).toBeGreaterThan(1024);
    expect([...asks]).toEqual([...expected].toSorted(([a], [b]) => a - b));
  });

  test('with a third element lives as long as it has one, whatever it is', () => {
    const asks = new CountedAskSide([
      [100, 1, 2],
      [101, 1, ['101.0', '1.0']],
      [102, 1, 0],
      [103, 1],
    ]);
    expect([...asks]).toEqual([
      [100, 1, 2],
      [101, 1, ['101.0', '1.0']],
    ]);
    asks.storeArray([100, 4, 0]);
    expect(asks).toHaveLength(1);
    expect(() => asks.store(100, 1)).toThrow('use storeArray([price, size, count])');
  });
});

test('an order-by-order book moves, keeps and forgets single orders', () => {
  const { bids } = new IndexedOrderBook(
    {
      bids: [
        [100, 1, 'b'],
        [100, 2, 'a'],
        [99, 3, 'c'],
      ],
    },
    3,
  );
  expect([...bids]).toEqual([
    [100, 2, 'a'],
    [100, 1, 'b'],
    [99, 3, 'c'],
  ]);
  const side = new IndexedBidSide([...bids]);
  expect([side.levelOf('b'), side.levelOf('x')]).toEqual([[100, 1, 'b'], undefined]);
  // Without a price "b" stays at 100 and takes the size 5, while "a" moves from 100 to 98. With
  // "d" there are four orders, and the limit of 3 cuts off the last one, "a".
  bids.storeArray([undefined, 5, 'b']);
  bids.storeArray([98, 2, 'a']);
  bids.storeArray([101, 1, 'd']);
  bids.limit();
  // "a" was cut off: without a price it is nobody, with one it is new.
  bids.storeArray([undefined, 9, 'a']);
  bids.storeArray([0, 0, 'a']);
  // The id alone finds the order: "c" goes although it stands at 99 and not at 0.
  bids.storeArray([0, 0, 'c']);
  expect([...bids]).toEqual([
    [101, 1, 'd'],
    [100, 5, 'b'],
  ]);
});

test('a book takes over newer snapshots only, and shows nothing but the book', () => {
  const book = new OrderBook({ symbol: 'A/B', nonce: 5, timestamp: 0, bids: [[1, 1]] });
  book.update({ nonce: 5, bids: [[2, 2]] });
  expect(book).toMatchObject({ nonce: 5, bids: [[1, 1]] });
  book.update({ symbol: 'A/B', nonce: 6, timestamp: 1000, bids: [[2, 2]] });
  expect(JSON.parse(JSON.stringify(book))).toEqual({
    symbol: 'A/B',
    nonce: 6,
    timestamp: 1000,
    datetime: '1970-01-01T00:00:01.000Z',
    bids: [[2, 2]],
    asks: [],
  });
  expect(Object.keys(book.bids)).toEqual(['0']);
  expect(book.bids.slice(0, 1).constructor).toBe(Array);
  expect(new CountedOrderBook({ asks: [[1, 1]] }).asks).toHaveLength(0);
});

test('the texts of levels become the very numbers that the platform makes of them', () => {
  const odd = [
    '',
    '.',
    '.5',
    '5.',
    '1.2.3',
    '-1.5',
    '1e-8',
    ' 1',
    'x',
    '999999999999999',
    '0.1234567890123456789',
    null,
  ];
  // These have up to ten digits before the point and up to 12 after it, so some exceed what a
  // double can hold. The comparison uses Object.is because NaN, the right answer for "x", does not
  // equal itself.
  const usual = Array.from({ length: 20_000 }, (_, i) => (i ** 3 / 7919).toFixed(i % 13));
  expect([...odd, ...usual].filter((text) => !Object.is(numberOf(text), Number(text)))).toEqual([]);
});
