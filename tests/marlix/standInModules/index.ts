import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';

const pathOf = (file: string) => join(import.meta.dirname, file);

/** The value of the option `zkLinkModule` for a file. */
export const zkLinkModuleAt = (location: string) => ({
  location,
  digest: createHash('sha256').update(readFileSync(location)).digest('hex'),
});

/** Options with which the real loaders run the stand-in modules of this folder. */
export const zkLinkOptions = { zkLinkModule: zkLinkModuleAt(pathOf('zkLink.mjs')) };
export const lighterOptions = { libraryPath: pathOf('lighter.wasm'), wasmExecPath: pathOf('wasm_exec.js') };

/** The arguments of every `CreateClient` that lighter's stand-in has accepted. */
export const lighterClients = (): unknown[][] => Reflect.get(globalThis, 'lighterClients');
