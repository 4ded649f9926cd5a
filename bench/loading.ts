import { execFileSync } from 'node:child_process';
import { buildLibrary } from '../scripts/library.mjs';

const ROUNDS = 21;

/** Whole processes that load the built library, against one that loads nothing. */
export async function run(): Promise<{ name: string; ratio: number; limit: number; atMost: boolean }[]> {
  await buildLibrary();
  // Each round has its own yardstick, so that a busy moment of the machine weighs on both sides.
  const rounds = Array.from({ length: ROUNDS }, () => {
    const empty = timeNode('--eval', '');
    return {
      one: timeNode('dist/marlix/exchanges/okx.js') / empty,
      all: timeNode('dist/marlix/index.js') / empty,
    };
  });
  const median = (key: 'one' | 'all') =>
    rounds.map((round) => round[key]).toSorted((a, b) => a - b)[(ROUNDS - 1) / 2]!;
  return [
    { name: 'Loading one exchange, against an empty node', ratio: median('one'), limit: 2.5, atMost: true },
    { name: 'Loading everything, against an empty node', ratio: median('all'), limit: 6, atMost: true },
  ];
}

function timeNode(...nodeArguments: string[]): number {
  const start = performance.now();
  execFileSync(process.execPath, nodeArguments);
  return performance.now() - start;
}
