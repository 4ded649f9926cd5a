/*
 * Pins down how `candleWindow` turns since, until and limit into a start and an end under the
 * terms it is given. The clock stands still at minute 1000, so each expected number can be worked
 * out by hand. Later tests cover parameters that went through `asListCall` and windows in whole
 * seconds.
 */
import { expect, test } from 'vitest';
import { Exchange } from '../../../marlix/base/exchange.ts';
import { asListCall } from '../../../marlix/base/exchange/transport/listCalls.ts';
import type { Dict } from '../../../marlix/base/records.ts';

const minute = 60_000;
const exchange = new Exchange({ milliseconds: () => 1000 * minute });

// The pairs are in minutes. A limit of 500 capped at 200 starts at 1000 - 200 = 800. Where the end
// is the last opening, 10 candles up to 500 start at 491. `1 / minute` is one millisecond.
test.each<[asked: Dict, terms: Dict, startAndEnd: number[]]>([
  [{}, {}, [900, 1000]],
  [{ limit: 500 }, { maxLimit: 200 }, [800, 1000]],
  [{ until: 500, limit: 10 }, { endsAtLastOpen: true }, [491, 500]],
  [{ until: 500.5, limit: 10 }, { endsAtLastOpen: true, startsAtOpening: true }, [491, 500.5]],
  [{ until: 1500, limit: 10 }, {}, [990, 1000]],
  [{ since: 0 }, {}, [0, 100]],
  [{ since: 950 }, {}, [950, 1050]],
  [{ since: 950 }, { stopsAtNow: true }, [950, 1000]],
  [{ since: 0 }, { endsInLastCandle: true }, [0, 100 - 1 / minute]],
  [{ since: 100, until: 700 }, {}, [100, 700]],
  [{ since: 100, until: 700 }, { cutsLongRange: true }, [100, 200]],
  [{ since: 100, until: 150 }, { cutsLongRange: true }, [100, 150]],
])('the minutes asked for with %j and %j', ({ since, until, limit }, terms, startAndEnd) => {
  const params = { until: until * minute };
  const window = exchange.candleWindow('1m', since && since * minute, limit, until ? params : {}, {
    defaultLimit: 100,
    ...terms,
  });
  expect([window.start / minute, window.end / minute]).toEqual(startAndEnd);
});

test('a range of a history stays whole, or what lies behind the cut would pass for none', () => {
  const params = asListCall({ until: 700 * minute }, { hasUnreadEnd: false, since: 0 });
  const terms = { defaultLimit: 100, cutsLongRange: true };
  // Without `asListCall` the same range ends at minute 200, as in the table above.
  expect(exchange.candleWindow('1m', 100 * minute, undefined, params, terms).end).toBe(700 * minute);
});

test.each([
  [{}, {}, 10],
  [{ roundsStartUp: true }, {}, 11],
  [{ roundsStartUp: true }, { until: 10_999 }, 10],
])('a start between two seconds becomes a whole one with %j and %j', (terms, params, start) => {
  const window = exchange.candleWindow('1m', 10_001, 1, params, {
    defaultLimit: 1,
    inSeconds: true,
    ...terms,
  });
  // 10,001 ms rounds up to 11 s, but not when the end, 10,999 ms, lies in second 10.
  expect(window.start).toBe(start);
});

test('a window in seconds has whole ones, and its end leaves the parameters', () => {
  const terms = { defaultLimit: 2, inSeconds: true };
  const window = exchange.candleWindow('1h', undefined, undefined, { till: 10_000_999, a: 1 }, terms);
  // 10,000,999 ms become 10,000 s, and two candles of 3600 s before that start at 2800.
  expect(window).toEqual({ start: 2800, end: 10_000, until: 10_000, count: 2, query: { a: 1 } });
});
