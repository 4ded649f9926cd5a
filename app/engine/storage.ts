import { Capacitor } from '@capacitor/core';

/** Texts under keys: the phone's secure store, or the page's local store. */
export interface SecureStorage {
  /** A missing key gives nothing; on the phone, so does a failing store. */
  get(key: string): Promise<string | undefined>;
  /** Like `get`, but raises when the store fails: for everything that is written back or leaves the device. */
  read(key: string): Promise<string | undefined>;
  set(key: string, text: string): Promise<void>;
  remove(key: string): Promise<void>;
  /** Runs the tasks of one name one after another, in all windows that share the store. */
  inOrder<T>(name: string, task: () => Promise<T>): Promise<T>;
}

/** Another window sees a write to the local store a little late. */
const writeVisibleAfterMs = 50;

// The plugin stays inside its module: a promise that resolved to it would call its method `then`.
const loadPlugin = () => import('capacitor-secure-storage-plugin');

export async function secureGet(key: string): Promise<string | undefined> {
  if (!Capacitor.isNativePlatform()) return localStorage.getItem(key) ?? undefined;
  const { SecureStoragePlugin } = await loadPlugin();
  return SecureStoragePlugin.get({ key }).then(
    ({ value }) => value,
    () => undefined,
  );
}

export async function secureRead(key: string): Promise<string | undefined> {
  const text = await secureGet(key);
  if (text || !Capacitor.isNativePlatform()) return text;
  // The phone reports an unreadable entry as missing or as empty text. Only its list of keys tells the truth.
  const { SecureStoragePlugin } = await loadPlugin();
  const { value: keys } = await SecureStoragePlugin.keys();
  if (!keys.includes(key)) return undefined;
  throw new Error('Der sichere Speicher des Telefons ist gerade nicht lesbar. Es wurde nichts geändert.');
}

export async function secureSet(key: string, text: string): Promise<void> {
  if (!Capacitor.isNativePlatform()) return localStorage.setItem(key, text);
  const { SecureStoragePlugin } = await loadPlugin();
  await SecureStoragePlugin.set({ key, value: text });
  // Android reports success even when its key store refused to encrypt.
  if ((await secureGet(key)) !== text) {
    throw new Error('Der sichere Speicher des Telefons hat die Daten nicht angenommen.');
  }
}

export async function secureRemove(key: string): Promise<void> {
  if (!Capacitor.isNativePlatform()) return localStorage.removeItem(key);
  const { SecureStoragePlugin } = await loadPlugin();
  await SecureStoragePlugin.remove({ key }).catch(() => {});
}

const lastTasks = new Map<string, Promise<unknown>>();

function inOrder<T>(name: string, task: () => Promise<T>): Promise<T> {
  const locks = globalThis.navigator?.locks;
  if (locks) {
    return new Promise((resolve, reject) => {
      const holdLock = async () => {
        await task().then(resolve, reject);
        await new Promise((release) => setTimeout(release, writeVisibleAfterMs));
      };
      locks.request(name, holdLock).catch(reject);
    });
  }
  const result = (lastTasks.get(name) ?? Promise.resolve()).then(task);
  lastTasks.set(
    name,
    result.catch(() => {}),
  );
  return result;
}

export const secureStorage: SecureStorage = {
  get: secureGet,
  read: secureRead,
  set: secureSet,
  remove: secureRemove,
  inOrder,
};
