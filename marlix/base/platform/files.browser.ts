/*
 * Stands for a platform without files: the type makes callers check for undefined.
 */
import type { FileSystem } from './files.node.ts';

export type { FileEncoding } from './files.node.ts';

export const fileSystem: FileSystem | undefined = undefined;
export const isNode: boolean = false;
