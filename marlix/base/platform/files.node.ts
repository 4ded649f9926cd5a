import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { resolve, sep } from 'node:path';
import { pathToFileURL } from 'node:url';

const facilities = { existsSync, readFileSync, writeFileSync, tmpdir, resolve, sep, pathToFileURL };

export type FileSystem = typeof facilities;
export const fileSystem: FileSystem | undefined = facilities;
export const isNode: boolean = true;
