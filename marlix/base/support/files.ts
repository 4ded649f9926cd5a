import { fileSystem, type FileEncoding } from '#platform';
import { isWindows } from './runtime.ts';

/** Whether the runtime has files; its facilities are loaded with the library. */
export const initFileSystem = (): boolean => fileSystem !== undefined;

function checkPath(path: string) {
  const resolved = fileSystem!.resolve(path);
  if (path.endsWith('.wasm') || (resolved.startsWith(path) && resolved.endsWith('.marlixfile'))) return;
  throw new Error(`invalid file path: ${path}`);
}

/** The system's directory for temporary files, with a separator at its end. */
export const getTempDir = (): string | undefined =>
  fileSystem && fileSystem.resolve(fileSystem.tmpdir()) + fileSystem.sep;

/** The contents as text, or as bytes when the encoding is null; nothing on failure. */
export function readFile(path: string, encoding?: FileEncoding): string | undefined;
export function readFile(path: string, encoding: null): Uint8Array | undefined;
export function readFile(path: string, encoding: FileEncoding | null = 'utf8'): any {
  if (!fileSystem) return undefined;
  checkPath(path);
  try {
    return fileSystem.readFileSync(path, encoding);
  } catch {
    return undefined;
  }
}

export function writeFile(path: string, data: string | Uint8Array, encoding: FileEncoding = 'utf8'): boolean {
  if (!fileSystem) return false;
  checkPath(path);
  try {
    fileSystem.writeFileSync(path, data, encoding);
    return true;
  } catch {
    return false;
  }
}

export function existsFile(path: string): boolean {
  if (!fileSystem) return false;
  checkPath(path);
  return fileSystem.existsSync(path);
}

/** Windows imports a module by its URL only. */
export function filePathToFileUrlForWindows(path: string): string {
  const isWindowsPath = /^([a-zA-Z]:[\\/]|\\\\)/.test(path);
  return isWindows && isWindowsPath && fileSystem ? fileSystem.pathToFileURL(path).href : path;
}
