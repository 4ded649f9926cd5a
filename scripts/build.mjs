import { rmSync, writeFileSync } from 'node:fs';
import { build as bundle } from 'rolldown';
import { build as buildPage } from 'vite';
import { buildLibrary } from './library.mjs';

await buildLibrary();
await buildServer();
await buildPage({ logLevel: 'warn' });

/**
 * The server carries the adapters that it uses, all in one file: a build must take nothing away from one that still runs.
 * Packages stay where they are installed.
 */
async function buildServer() {
  rmSync('dist/server', { recursive: true, force: true });
  await bundle({
    input: './server/index.ts',
    external: (specifier, _importer, isResolved) => !isResolved && !/^[.#]/.test(specifier),
    platform: 'node',
    output: { dir: 'dist/server', codeSplitting: false, keepNames: true },
  });
  writeFileSync('dist/server/package.json', JSON.stringify({ private: true, type: 'module' }, null, 2));
}
