import type { CardAddresses } from './records.ts';
import type { SecureStorage } from './storage.ts';

/** What this device remembers of the state on the server, to tell a removed connection from a new one. */
export interface SyncMemory {
  /** The `anfang` of the state in which `ids` stood. They say nothing about another one. */
  anfang?: string;
  /** Ids in the server's list as last pulled or uploaded. */
  ids: string[];
  /** Ids removed here that the server may still hold. */
  weg: string[];
  /** The card addresses last taken or uploaded. */
  bleap?: CardAddresses;
}

/** Nothing counts as known, so nothing can count as removed elsewhere. */
export const emptyMemory: SyncMemory = { ids: [], weg: [] };

export const passphraseKey = 'tallora_sync_pass';
const revisionKey = 'tallora_sync_rev';
const memoryKey = 'tallora_sync_ids';

export function createSyncSettings(storage: SecureStorage) {
  return {
    getPassphrase: () => storage.get(passphraseKey),
    setPassphrase: (password: string) => storage.set(passphraseKey, password),
    clearPassphrase: () => storage.remove(passphraseKey),
    /** The revision of the state that this device last adopted or uploaded. */
    getRevision: () => storage.read(revisionKey),
    setRevision: (revision: string) => storage.set(revisionKey, revision),
    getMemory: async () => parseMemory(await storage.read(memoryKey)),
    setMemory: (memory: SyncMemory) => storage.set(memoryKey, JSON.stringify(memory)),
  };
}

function parseMemory(text: string | undefined): SyncMemory {
  try {
    const memory = JSON.parse(text ?? '');
    return Array.isArray(memory.ids) && Array.isArray(memory.weg) ? memory : emptyMemory;
  } catch {
    return emptyMemory;
  }
}
