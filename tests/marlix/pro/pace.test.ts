/*
 * Checks the throttlers of seven adapters against a table: how many messages may leave at once,
 * and how many within given spans of time. A simulated clock runs 250 waiting messages through
 * each throttler and notes when each was let go, and the limits are then checked on those times.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Exchange } from '../../../marlix/base/exchange.ts';
import { bitget } from '../../../marlix/pro/bitget/index.ts';
import { coinbase } from '../../../marlix/pro/coinbase.ts';
import { deribit } from '../../../marlix/pro/deribit.ts';
import { kucoin } from '../../../marlix/pro/kucoin/index.ts';
import { toobit } from '../../../marlix/pro/toobit.ts';
import { upbit } from '../../../marlix/pro/upbit.ts';
import { whitebit } from '../../../marlix/pro/whitebit.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const [second, minute] = [1000, 60_000];

/** What exchanges take before they cut a connection off: so many messages within so many milliseconds. */
test.each<[AdapterClass: new () => Exchange, atOnce: number, limits: [most: number, ms: number][]]>([
  [bitget, 9, [[10, second]]],
  [coinbase, 8, [[8, second]]],
  // A subscription costs 3,000 of 30,000 credits, and 10 come back in a millisecond.
  [deribit, 10, [3, 30, 60].map((seconds) => [10 + (seconds * 10) / 3, seconds * second])],
  [kucoin, 90, [[100, 10 * second]]],
  [toobit, 4, [[5, second]]],
  [
    upbit,
    5,
    [
      [5, second],
      [100, minute],
    ],
  ],
  [whitebit, 250, [[12_000, 10 * second]]],
])(
  '%o sends its first messages at once, and never more than the exchange takes',
  async (AdapterClass, atOnce, limits) => {
    const { throttler } = new AdapterClass().client('wss://venue.test');
    const times: number[] = [];
    // Whitebit's 250 at once needs this many messages: with fewer, `times[atOnce - 1]` would be
    // undefined.
    const messages = Array.from({ length: 250 }, () =>
      throttler!.throttle().then(() => times.push(performance.now())),
    );
    // Has to come before the wait below, since the simulated clock does not move by itself.
    await vi.runAllTimersAsync();
    await Promise.all(messages);

    // Yielding between two messages may take a millisecond.
    expect(times[atOnce - 1]! - times[0]!).toBeLessThanOrEqual(atOnce);
    // Counts from each message on; one exactly `ms` later falls outside.
    const mostWithin = (ms: number) =>
      Math.max(...times.map((start) => times.filter((time) => time >= start && time < start + ms).length));
    // For deribit: 20 within 3 seconds, 110 within 30, 210 within 60.
    for (const [most, ms] of limits) expect(mostWithin(ms)).toBeLessThanOrEqual(most);
  },
);
