/*
 * Gathers Node's functions for files, paths and addresses in one object, beside a flag that is
 * true here and false in the browser's counterpart.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { resolve, sep } from 'node:path';
import { pathToFileURL } from 'node:url';

export type FileEncoding = 'ascii' | 'base64' | 'hex' | 'latin1' | 'utf8';

/** What the library uses of Node, without its types: programs for browsers lack them. */
export interface FileSystem {
  existsSync(path: string): boolean;
  /**
   * With null as the encoding Node gives the bytes themselves, with a name it gives text.
   */
  readFileSync(path: string, encoding: FileEncoding | null): string | Uint8Array;
  writeFileSync(path: string, data: string | Uint8Array, encoding: FileEncoding): void;
  tmpdir(): string;
  resolve(path: string): string;
  sep: string;
  pathToFileURL(path: string): URL;
}

export const fileSystem: FileSystem | undefined = {
  existsSync,
  readFileSync,
  writeFileSync,
  tmpdir,
  resolve,
  sep,
  pathToFileURL,
};
export const isNode: boolean = true;
