import { isNode } from '#platform';

const runtime: any = globalThis;

/** A server runtime, where files, agents and proxies work. */
export { isNode };
export const isBrowser = typeof runtime.window === 'object' && typeof runtime.document === 'object';
export const isWebWorker =
  typeof runtime.WorkerGlobalScope === 'function' && typeof runtime.self === 'object';
export const isDeno = runtime.Deno !== undefined;
export const isBun = runtime.Bun !== undefined;
export const isElectron = runtime.process?.versions?.electron !== undefined;
export const isWindows = runtime.process?.platform === 'win32';

/** Whether this is a browser's page or worker. */
export const selfIsDefined = (): boolean => typeof self === 'object';
