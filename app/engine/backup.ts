import { readAddressFields, readCardAddresses, storeCardAddresses } from './cardAddresses.ts';
import { connectionsKey, readConnections, writeConnections } from './connectionStore.ts';
import { type Envelope, seal, unseal } from './envelope.ts';
import type { SyncPayload } from './records.ts';
import { type SecureStorage, secureStorage } from './storage.ts';
import { createSyncSettings } from './syncSettings.ts';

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

/**
 * Adds what the file has and this device lacks; uploads nothing. Also gives whether the address of another card has taken
 * the place of the one stored here.
 */
export async function importBackup(
  text: string,
  password: string,
): Promise<{ count: number; isOtherCard: boolean }> {
  const file = parseFile(text);
  if (file?.magic !== backupMagic || !file.salt || !file.iv || !file.ciphertext) throw new Error(noBackup);
  const wrongPassword = 'Falsches Passwort — die Datei ließ sich nicht entschlüsseln.';
  const payload = (await unseal(password.trim(), file, wrongPassword)) as SyncPayload | null;
  if (!Array.isArray(payload?.connections)) throw new Error(noBackup);

  const { connections, revision, bleap } = payload;
  const restored = { connections, revision: revision || new Date().toISOString(), bleap };
  await restoreState(secureStorage, restored);
  const before = storedCard();
  storeCardAddresses(bleap);
  return { count: connections.length, isOtherCard: before !== '' && storedCard() !== before };
}

const storedCard = () => (readAddressFields().evm ?? '').trim().toLowerCase();

/**
 * None of the file's connections counts as known to the server, so the next sync keeps all of them. What else was
 * removed stays removed.
 */
export function restoreState(
  storage: SecureStorage,
  { connections, revision, bleap }: SyncPayload,
): Promise<void> {
  const syncSettings = createSyncSettings(storage);
  return storage.inOrder(connectionsKey, async () => {
    const list = await readConnections(storage);
    const memory = await syncSettings.getMemory();
    const storedRevision = await syncSettings.getRevision();
    const fileIds = connections.map(({ id }) => id);
    const isOther = (id: string) => !fileIds.includes(id);
    // The later state decides about the card addresses: an older file's count as no change made here.
    const isOlder = storedRevision !== undefined && revision < storedRevision;

    if (storedRevision === undefined) await syncSettings.setRevision(revision);
    await syncSettings.setMemory({
      anfang: memory.anfang,
      ids: memory.ids.filter(isOther),
      weg: memory.weg.filter(isOther),
      ...(isOlder && { bleap: { ...memory.bleap, ...bleap } }),
    });
    const missing = connections.filter(({ id }) => list.every((record) => record.id !== id));
    await writeConnections(storage, [...list, ...missing]);
  });
}

function parseFile(text: string): BackupFile | null {
  try {
    return JSON.parse(text);
  } catch {
    throw new Error('Das ist keine gültige Sicherungsdatei.');
  }
}
