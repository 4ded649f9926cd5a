// @ts-expect-error big.js brings no types
import { Big } from 'big.js';
import { BigNumber } from 'bignumber.js';
import { Decimal } from 'decimal.js';
import { Precise } from '../marlix/base/precise.ts';

type Operation = (a: string, b: string) => unknown;

// Each library gives quotients as ours does: 18 decimals or more, cut toward zero, plain text.
Big.DP = 18;
Big.RM = 0;
BigNumber.config({ DECIMAL_PLACES: 18, ROUNDING_MODE: 1, EXPONENTIAL_AT: 1e9 });
Decimal.set({ precision: 30, rounding: 1, toExpNeg: -1e9, toExpPos: 1e9 });

const operations: { [name: string]: { ours: Operation; others: Operation[] } } = {
  add: {
    ours: (a, b) => Precise.stringAdd(a, b),
    others: [
      (a, b) => new Big(a).plus(b).toFixed(),
      (a, b) => new BigNumber(a).plus(b).toString(),
      (a, b) => new Decimal(a).plus(b).toString(),
    ],
  },
  mul: {
    ours: (a, b) => Precise.stringMul(a, b),
    others: [
      (a, b) => new Big(a).times(b).toFixed(),
      (a, b) => new BigNumber(a).times(b).toString(),
      (a, b) => new Decimal(a).times(b).toString(),
    ],
  },
  div: {
    ours: (a, b) => Precise.stringDiv(a, b),
    others: [
      (a, b) => new Big(a).div(b).toFixed(),
      (a, b) => new BigNumber(a).div(b).toString(),
      (a, b) => new Decimal(a).div(b).toString(),
    ],
  },
  compare: {
    ours: (a, b) => Precise.stringGt(a, b),
    others: [(a, b) => new Big(a).gt(b), (a, b) => new BigNumber(a).gt(b), (a, b) => new Decimal(a).gt(b)],
  },
};

/** Prices from fractions of a cent to a bitcoin, amounts of up to 8 decimals: 2,000 pairs, the same in every run. */
function pricesAndAmounts(): [string, string][] {
  let seed = 7;
  const random = () => (seed = (seed * 48271) % 2147483647) / 2147483647;
  return Array.from({ length: 2000 }, () => {
    const magnitude = Math.floor(random() * 9) - 3;
    const price = ((1 + random() * 9) * 10 ** magnitude).toFixed(Math.max(2, 4 - magnitude));
    const amount = (random() * 10 ** Math.floor(random() * 5)).toFixed(Math.floor(random() * 9));
    return [price, Number(amount) === 0 ? '1' : amount];
  });
}

function median(values: number[]): number {
  return values.toSorted((a, b) => a - b)[values.length >> 1]!;
}

/** Kept, so that no run can be optimised away. */
export let lastResult: unknown;

/** How many times faster than the fastest of the three best-known libraries. */
export async function run(): Promise<{ name: string; ratio: number; limit: number; atMost: boolean }[]> {
  const pairs = pricesAndAmounts();
  const time = (operation: Operation) => {
    const start = performance.now();
    for (let round = 0; round < 10; round++) {
      for (const [a, b] of pairs) lastResult = operation(a, b);
    }
    return performance.now() - start;
  };
  return Object.entries(operations).map(([name, { ours, others }]) => {
    const contestants = [ours, ...others];
    const times = contestants.map((): number[] => []);
    for (let turn = 0; turn < 15; turn++) {
      contestants.forEach((operation, index) => times[index]!.push(time(operation)));
    }
    const [own, ...rest] = times.map(median);
    return {
      name: `Precise ${name}, times the speed of the best library`,
      ratio: Math.min(...rest) / own!,
      limit: 2,
      atMost: false,
    };
  });
}
