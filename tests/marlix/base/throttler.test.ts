/*
 * Queues calls on a throttler under fake timers and checks the millisecond at which they are
 * released. The table covers the leaky algorithm, which runs where the config names none, and the
 * rolling window. The two tests after it cover a rest that a request asks for and a debt that
 * outlasts a pause.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Throttler, type ThrottlerConfig } from '../../../marlix/base/throttler.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** The milliseconds after which each of the costs, queued at once, is released. */
async function releaseTimes(throttler: Throttler, costs: (number | undefined)[]): Promise<number[]> {
  const start = Date.now();
  const times: number[] = [];
  const all = Promise.all(
    costs.map((cost) => throttler.throttle(cost).then(() => times.push(Date.now() - start))),
  );
  // The timers run before `all` is awaited: nothing else moves the faked clock, so the other order
  // would wait forever.
  await vi.runAllTimersAsync();
  await all;
  return times;
}

/**
 * One unit refills in rateLimit milliseconds, so at 100 a cost of 5 holds the next request back
 * for 500. A limit of 0 would give an infinite rate, hence the largest finite number.
 */
const leaky = (rateLimit: number): Partial<ThrottlerConfig> => ({
  refillRate: rateLimit ? 1 / rateLimit : Number.MAX_VALUE,
});
/**
 * A window of 1000 ms at 250 ms a unit has room for 4 units: costs 1, 2 and 1 go at once, and the
 * next waits until 1000.
 */
const rolling = { algorithm: 'rollingWindow', windowSize: 1000, rateLimit: 250 };

test.each<[string, Partial<ThrottlerConfig>, (number | undefined)[], number[]]>([
  ['one unit of cost per rate limit', leaky(2000), [undefined, 1, 1], [0, 2000, 4000]],
  ['a costly request delays the next one', leaky(100), [5, 1, 1], [0, 500, 600]],
  ['without a rate limit one step fills the balance', leaky(0), [1, 1, 1], [0, 1, 1]],
  ['a coarse delay rounds the wait up', { ...leaky(100), delay: 0.03 }, [1, 1], [0, 120]],
  ['a window takes its whole weight at once', rolling, [1, 2, 1, 1, 2], [0, 0, 0, 1000, 1000]],
  ['a window may tell its weight', { ...rolling, maxWeight: 2 }, [1, 1, 1, 1], [0, 0, 1000, 1000]],
  ['a costly head keeps cheaper requests behind it', rolling, [2, 3, 1], [0, 1000, 1000]],
  ['a request above the whole weight goes alone', rolling, [1, 9, 1], [0, 1000, 2000]],
])('%s', async (_, config, costs, expected) => {
  const times = await releaseTimes(new Throttler(config), costs);
  expect(times).toHaveLength(expected.length);
  // yielding between two releases may take a millisecond each
  times.forEach((time, index) => {
    expect(time).toBeGreaterThanOrEqual(expected[index]!);
    expect(time).toBeLessThanOrEqual(expected[index]! + costs.length);
  });
});

test('a request may ask for a rest after it, beside the window', async () => {
  const throttler = new Throttler(rolling);
  const start = Date.now();
  const times: number[] = [];
  for (let call = 0; call < 3; call++)
    void throttler.throttle(1, 200).then(() => times.push(Date.now() - start));
  await vi.runAllTimersAsync();
  expect(times).toEqual([0, 200, 400]);
});

test('idle time earns nothing: the debt of a burst is still paid after a pause', async () => {
  const throttler = new Throttler(leaky(2000));
  await releaseTimes(throttler, [1, 1]);
  await vi.advanceTimersByTimeAsync(10_000);
  const [time] = await releaseTimes(throttler, [1]);
  expect(time).toBeGreaterThanOrEqual(1998);
  expect(time).toBeLessThanOrEqual(2001);
});
