/*
 * Runs each benchmark beside it in order of name, prints a line for every measurement and fails
 * the process if any limit is missed. A new file here needs only to export run.
 */
import { readdirSync } from 'node:fs';

type Measurement = { name: string; ratio: number; limit: number; atMost: boolean };

const files = readdirSync(import.meta.dirname).filter((file) => file.endsWith('.ts') && file !== 'index.ts');
let failed = 0;
for (const file of files.toSorted()) {
  const { run } = (await import(`./${file}`)) as { run: () => Promise<Measurement[]> };
  for (const { name, ratio, limit, atMost } of await run()) {
    const holds = atMost ? ratio <= limit : ratio >= limit;
    if (!holds) failed++;
    console.log(
      `${holds ? 'ok  ' : 'FAIL'} ${name}: ${ratio.toFixed(2)} (${atMost ? 'at most' : 'at least'} ${limit})`,
    );
  }
}
// Set only now, so one failure does not keep the remaining benchmarks from running.
process.exitCode = failed ? 1 : 0;
