/*
 * Checks the conversion of times and timeframes against one fixed moment, then the timers.
 * Conversions give undefined for what is no valid time, whereas an unknown timeframe unit throws.
 * The timer tests switch to a fake clock and must restore the real one, as the last tests wait in
 * real time.
 */
import { expect, test, vi } from 'vitest';
import { NotSupported } from '../../../../marlix/base/errors.ts';
import { ROUND_UP } from '../../../../marlix/base/precision.ts';
import type { Dict } from '../../../../marlix/base/records.ts';
import * as support from '../../../../marlix/base/support/index.ts';

const functions: Dict = { ...support };
/**
 * Months count from 0 here, so this is 2 January 2024, 03:04:05 UTC, or 1704164645000.
 */
const time = Date.UTC(2024, 0, 2, 3, 4, 5);

// Fractions of a millisecond are cut: 6.9 gives .006. 1e16 lies beyond the range of `Date`. The
// moment is 4 minutes and 5 seconds, or 245000 ms, past the hour; rounding up from the full hour
// itself goes on to the next one, 3600000 - 245000 = 3355000 ms after the moment. '1M' counts as
// 30 days, and 90 minutes stay '90m' because they are no whole hours.
test.each([
  ['iso8601', [0], '1970-01-01T00:00:00.000Z'],
  ['iso8601', [time + 6.9], '2024-01-02T03:04:05.006Z'],
  ['iso8601', ['1704164645000.9'], '2024-01-02T03:04:05.000Z'],
  ['iso8601', [-1], undefined],
  ['iso8601', ['abc'], undefined],
  ['iso8601', [1e16], undefined],
  ['parse8601', ['2024-01-02T03:04:05Z'], time],
  ['parse8601', ['2024-01-02 03:04:05'], time],
  ['parse8601', ['2024-01-02T05:04:05+02:00'], time],
  ['parse8601', ['2024-01-01T22:04:05.000-05:00'], time],
  ['parse8601', ['1704164645000'], undefined],
  ['parse8601', ['2024-01-02'], undefined],
  ['parse8601', ['2024-13-02T03:04:05'], undefined],
  ['parseDate', ['Tue, 02 Jan 2024 03:04:05 GMT'], time],
  ['yyyymmdd', [time], '2024-01-02'],
  ['yymmdd', [time], '240102'],
  ['mdy', [time], '01-02-2024'],
  ['ymdhms', [time, 'T'], '2024-01-02T03:04:05'],
  ['parseTimeframe', ['1M'], 2592000],
  ['parseTimeframe', ['1.5h'], 5400],
  ['roundTimeframe', ['1h', time], time - 245000],
  ['roundTimeframe', ['1h', time - 245000, ROUND_UP], time + 3355000],
  ['timeframeFromMilliseconds', [604800000], '1w'],
  ['timeframeFromMilliseconds', [5400000], '90m'],
  ['timeframeFromMilliseconds', [1500], ''],
] as [string, unknown[], unknown][])('%s of %j gives %j', (name, values, expected) => {
  expect(functions[name](...values)).toBe(expected);
});

test('an unknown timeframe unit is refused', () => {
  expect(() => support.parseTimeframe('1x')).toThrow(new NotSupported('timeframe unit x is not supported'));
});

test('the time-based identifier holds its time in the order of version 1', () => {
  // Only `Date` is faked, which fixes the digits of the time; its low part comes first and its
  // high part last, behind the version digit 1.
  vi.useFakeTimers({ now: time, toFake: ['Date'] });
  expect(support.uuidv1()).toBe('968b8080a91b11ee9696ffffffffffff');
  vi.useRealTimers();
});

/**
 * Fires after half the time asked for. Rounding up keeps the wait at 1 ms or more, so 40 ms passes
 * in steps of 20, 10, 5, 3, 1 and 1.
 */
const early = (callback: () => void, ms: number) => setTimeout(callback, Math.ceil(ms / 2));

test('a timer that fires early goes on until its time is over, and can be cancelled', async () => {
  vi.useFakeTimers();
  const callback = vi.fn<() => void>();
  support.setTimeout_safe(callback, 40, early);
  const cancel = support.setTimeout_safe(callback, 60, early);
  vi.advanceTimersByTime(39);
  expect(callback).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  expect(callback).toHaveBeenCalledTimes(1);
  // The second timer has fired once by now, at 30 ms, and was set again, so cancelling must reach
  // the timer now pending and not just the first.
  cancel();
  vi.advanceTimersByTime(100);
  expect(callback).toHaveBeenCalledTimes(1);
  vi.useRealTimers();
  // This is the longest delay that `setTimeout` takes, and it is refused at once instead of being
  // waited for.
  await expect(support.sleep(2147483647)).rejects.toThrow('unrealistic value of 2147483647');
});

test('waiting ends with the outcome or with the time', async () => {
  await expect(support.timeout(1000, Promise.resolve(5))).resolves.toBe(5);
  await expect(support.timeout(1000, Promise.reject(new Error('no')))).rejects.toThrow('no');
  // The promise never settles, so only the limit of 5 ms can end the wait.
  await expect(support.timeout(5, new Promise(() => {}))).rejects.toThrow(support.TimedOut);
});
