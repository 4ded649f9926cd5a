import { readCardAddresses, storeCardAddresses } from './cardAddresses.ts';
import { connectionsKey, readConnections, writeConnections } from './connectionStore.ts';
import { type Envelope, seal, unseal } from './envelope.ts';
import type { SyncPayload } from './records.ts';
import { type SecureStorage, secureStorage } from './storage.ts';
import { createSyncSettings, emptyMemory } from './syncSettings.ts';

export const backupMagic = 'tallora-backup-v1';

export interface BackupFile extends Envelope {
  magic: typeof backupMagic;
  created: string;
  /** For the reader's information; not checked. */
  count: number;
}

const noBackup = 'Das ist keine Tallora-Sicherung.';

/** The text of a backup file, encrypted with the password. */
export async function exportBackup(input: string): Promise<string> {
  const password = input.trim();
  if (password.length < 6) throw new Error('Passwort muss mindestens 6 Zeichen haben.');
  const connections = await readConnections(secureStorage);
  const created = new Date().toISOString();
  const payload: SyncPayload = { bleap: readCardAddresses(), connections, revision: created };
  const envelope = await seal(password, payload);
  const file: BackupFile = { magic: backupMagic, created, count: connections.length, ...envelope };
  return JSON.stringify(file, null, 2);
}

/** Replaces the local state by the file's; uploads nothing. */
export async function importBackup(text: string, password: string): Promise<{ count: number }> {
  const file = parseFile(text);
  if (file?.magic !== backupMagic || !file.salt || !file.iv || !file.ciphertext) throw new Error(noBackup);
  const wrongPassword = 'Falsches Passwort — die Datei ließ sich nicht entschlüsseln.';
  const payload = (await unseal(password.trim(), file, wrongPassword)) as SyncPayload | null;
  if (!Array.isArray(payload?.connections)) throw new Error(noBackup);

  const { connections, revision, bleap } = payload;
  await restoreState(secureStorage, { connections, revision: revision || new Date().toISOString() });
  storeCardAddresses(bleap);
  return { count: connections.length };
}

/** Nothing of the restored list counts as known to the server, so the next sync keeps all of it. */
export function restoreState(storage: SecureStorage, { connections, revision }: SyncPayload): Promise<void> {
  const syncSettings = createSyncSettings(storage);
  return storage.inOrder(connectionsKey, async () => {
    await syncSettings.setRevision(revision);
    await syncSettings.setMemory(emptyMemory);
    await writeConnections(storage, connections);
  });
}

function parseFile(text: string): BackupFile | null {
  try {
    return JSON.parse(text);
  } catch {
    throw new Error('Das ist keine gültige Sicherungsdatei.');
  }
}
