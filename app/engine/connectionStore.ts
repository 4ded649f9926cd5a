import type { ConnectionRecord } from './records.ts';
import { type SecureStorage, secureStorage } from './storage.ts';
import { createSyncSettings } from './syncSettings.ts';

/** Names both the stored list and the queue in which everything that changes it waits. */
export const connectionsKey = 'tallora_connections';

/** The connection list, kept whole as one JSON text; nothing is cached in memory. */
export function createConnectionStore(storage: SecureStorage) {
  const syncSettings = createSyncSettings(storage);

  function change(edit: (list: ConnectionRecord[]) => ConnectionRecord[] | Promise<ConnectionRecord[]>) {
    return storage.inOrder(connectionsKey, async () => {
      const list = await edit(await readConnections(storage));
      await writeConnections(storage, list);
      return list;
    });
  }

  return {
    /** For showing: a list that cannot be read is empty. */
    load: async () => parseList(await storage.get(connectionsKey)).connections,
    save: (list: ConnectionRecord[]) =>
      storage.inOrder(connectionsKey, () => writeConnections(storage, list)),
    add: (record: ConnectionRecord) => change((list) => [...list, record]),
    remove: (id: string) =>
      change(async (list) => {
        const memory = await syncSettings.getMemory();
        await syncSettings.setMemory({ ...memory, weg: [...new Set([...memory.weg, id])] });
        return list.filter((record) => record.id !== id);
      }),
    /** A field given as undefined disappears from the stored record. */
    update: (id: string, changes: Partial<ConnectionRecord>) =>
      change((list) => list.map((record) => (record.id === id ? { ...record, ...changes } : record))),
  };
}

export const connectionStore = createConnectionStore(secureStorage);

/** Raises when the store fails. Whoever writes the list back calls this and `writeConnections` in the queue. */
export async function readConnections(storage: SecureStorage): Promise<ConnectionRecord[]> {
  return parseList(await storage.read(connectionsKey)).connections;
}

/** Replaces the stored list; a damaged one is kept under a side key. */
export async function writeConnections(storage: SecureStorage, list: ConnectionRecord[]): Promise<void> {
  const stored = await storage.read(connectionsKey);
  if (stored && parseList(stored).isDamaged) await keepDamagedText(storage, stored);
  await storage.set(connectionsKey, JSON.stringify(list));
}

export function newConnectionId(): string {
  const random = Array.from({ length: 5 }, () => Math.floor(Math.random() * 36).toString(36));
  return `c-${Date.now().toString(36)}-${random.join('')}`;
}

/** Without entries that have no id: no screen could show them, nor let the user remove them. */
function parseList(text: string | undefined): { connections: ConnectionRecord[]; isDamaged: boolean } {
  try {
    const list: unknown[] = JSON.parse(text || '[]');
    const connections = list.filter(hasId);
    return { connections, isDamaged: connections.length < list.length };
  } catch {
    return { connections: [], isDamaged: true };
  }
}

const hasId = (entry: any): entry is ConnectionRecord => typeof entry?.id === 'string';

async function keepDamagedText(storage: SecureStorage, text: string): Promise<void> {
  for (let copy = 1; ; copy += 1) {
    const key = `${connectionsKey}_damaged_${copy}`;
    const kept = await storage.read(key);
    if (kept === text) return;
    if (kept === undefined) return storage.set(key, text);
  }
}
