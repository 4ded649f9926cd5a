/*
 * Measures how long it takes to build an instance of an adapter with 400 endpoints, relative to
 * cloning its description.
 */
import { Exchange } from '../marlix/base/exchange.ts';
import type { Dict } from '../marlix/base/records.ts';

/**
 * Index 45 becomes the path v5/topic5/action-45 with the value 1.
 */
const paths = Array.from({ length: 400 }, (_, index) => [`v5/topic${index % 20}/action-${index}`, 1]);
const api = { private: { get: Object.fromEntries(paths) } };

class Venue extends Exchange {
  override describe(): Dict {
    return this.deepExtend(super.describe(), { id: 'venue', api });
  }
}

function microseconds(work: () => unknown): number {
  const started = performance.now();
  for (let i = 0; i < 200; i++) work();
  // Milliseconds for 200 calls, times 1000 and divided by 200, is a factor of 5: 3 ms in all are
  // 15 microseconds each.
  return (performance.now() - started) * 5;
}

/** An app builds an instance for every call: copying the plain description is the yardstick. */
export async function run() {
  const { exceptions, httpExceptions, ...description } = new Venue().describe();
  const ratios = Array.from({ length: 21 }, () => {
    const clone = microseconds(() => structuredClone(description));
    return microseconds(() => new Venue({ apiKey: 'key', timeout: 45000 })) / clone;
  });
  // The middle of the 21 sorted ratios.
  const ratio = ratios.toSorted((a, b) => a - b)[10]!;
  return [{ name: 'second instance of an adapter with 400 endpoints', ratio, limit: 1, atMost: true }];
}
