import { gzipSync } from 'node:zlib';
import { build, type Rolldown } from 'vite';

/** What a browser loads before it can show anything: the entry and all that it imports. The rest comes on demand. */
export async function run(): Promise<{ name: string; ratio: number; limit: number; atMost: boolean }[]> {
  const { output } = (await build({
    logLevel: 'error',
    build: { write: false },
  })) as Rolldown.RolldownOutput;
  const chunks = output.filter((file) => file.type === 'chunk');
  const needed = new Set(chunks.filter(({ isEntry }) => isEntry).map(({ fileName }) => fileName));
  let bytes = 0;
  // The set grows while it is walked.
  for (const fileName of needed) {
    const { code, imports } = chunks.find((chunk) => chunk.fileName === fileName)!;
    for (const imported of imports) needed.add(imported);
    bytes += gzipSync(code).length;
  }
  return [
    {
      name: 'JavaScript of the first page view, in compressed KB',
      ratio: bytes / 1000,
      limit: 120,
      atMost: true,
    },
  ];
}
