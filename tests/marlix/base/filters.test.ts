/*
 * Checks how lists and dictionaries of records are narrowed by time, number and the value of a
 * field. One Exchange serves the tests, and its filters are called directly on small inputs,
 * without a request. Results are reduced to times or ids, so a comparison shows both which records
 * were kept and in what order.
 */
import { expect, test } from 'vitest';
import { Exchange } from '../../../marlix/base/exchange.ts';

const exchange = new Exchange();
const ascending = [1, 2, 3, 4].map((timestamp) => ({ timestamp }));
const descending = ascending.toReversed();
/**
 * A candle is an array whose time stands at index 0, which is why its row below passes 0 as the
 * key.
 */
const candles = [10, 20, 30].map((time) => [time, 1, 1, 1, 1, 1]);
const times = (list: any[]) => list.map((record) => record.timestamp ?? record[0]);

// The list in each row holds since, limit, key and tail. With since 1, limit 2 and the tail
// wanted, all four records qualify and the last two, 3 and 4, are kept.
test.each<[string, any, any[], number[]]>([
  ['without since the newest', ascending, [undefined, 2], [3, 4]],
  ['without since the newest, in falling order', descending, [undefined, 2], [4, 3]],
  ['from since the oldest', ascending, [2, 2], [2, 3]],
  ['from since the oldest, in falling order', descending, [2, 2], [3, 2]],
  ['from since the last when the tail is wanted', ascending, [1, 2, 'timestamp', true], [3, 4]],
  ['a limit above the length', ascending, [undefined, 9], [1, 2, 3, 4]],
  ['no record at all', ascending, [undefined, 0], []],
  ['candles by their open time', candles, [15, 1, 0], [20]],
  ['a dictionary by its values', { a: { timestamp: 7 }, b: { timestamp: 5 } }, [6], [7]],
  ['no record without a time, even since 0', [{ timestamp: 0 }, {}, { timestamp: 1 }], [0], [1]],
])('filterBySinceLimit gives %s', (_, records, [since, limit, key, tail], expected) => {
  expect(times(exchange.filterBySinceLimit(records, since, limit, key, tail))).toEqual(expected);
});

test('records are chosen by the value of a field', () => {
  const trades = [
    { id: 1, symbol: 'BTC/EUR', currency: 'BTC', timestamp: 1 },
    { id: 2, symbol: 'ETH/EUR', currency: 'ETH', timestamp: 2 },
    { id: 3, symbol: 'BTC/EUR', currency: 'BTC', timestamp: 3 },
    { id: 4, symbol: 'BTC/EUR', currency: 'BTC', timestamp: 4 },
  ];
  const ids = (list: typeof trades) => list.map(({ id }) => id);
  expect(ids(exchange.filterBySymbolSinceLimit(trades, 'BTC/EUR', 2, 1))).toEqual([3]);
  expect(ids(exchange.filterByCurrencySinceLimit(trades, 'BTC', undefined, 2))).toEqual([3, 4]);
  expect(ids(exchange.filterBySymbolsSinceLimit(trades, ['ETH/EUR'], 1))).toEqual([2]);
  // Values are compared with their type, so the text '3' does not match the number 3.
  expect(ids(exchange.filterByValueSinceLimit(trades, 'id', '3'))).toEqual([]);
  // With no symbol the very same array comes back, not a copy.
  expect(exchange.filterBySymbol(trades)).toBe(trades);
  // The false asks for a plain list, which ids needs for its map.
  expect(ids(exchange.filterOutByArray(trades, 'id', [1, 2], false))).toEqual([3, 4]);
});

test('an empty list of wanted values keeps nothing, a missing one everything', () => {
  const tickers = { 'BTC/EUR': { symbol: 'BTC/EUR' }, 'ETH/EUR': { symbol: 'ETH/EUR' } };
  expect(exchange.filterByArrayTickers(tickers, 'symbol', ['ETH/EUR'])).toEqual({
    'ETH/EUR': { symbol: 'ETH/EUR' },
  });
  expect(exchange.filterByArray(tickers, 'symbol', [])).toEqual({});
  expect(exchange.filterByArray(tickers, 'symbol')).toEqual(tickers);
  expect(exchange.filterOutByArray(tickers, 'symbol', [])).toEqual(tickers);
});
