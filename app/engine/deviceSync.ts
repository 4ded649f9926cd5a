import { readAddressFields, storeCardAddresses } from './cardAddresses.ts';
import { connectionsKey, readConnections } from './connectionStore.ts';
import { reasonOf } from './failures.ts';
import { syncConfigured } from './settings.ts';
import { createStateSharing, type SharedState, type SyncSurroundings } from './stateSharing.ts';
import { secureStorage } from './storage.ts';
import { checkSyncPassword } from './syncPassword.ts';
import { pullSyncState, pushSyncState } from './syncProtocol.ts';
import { createSyncSettings, emptyMemory } from './syncSettings.ts';

/** `idle`: sync is not set up on this device. */
export type SyncResult = { status: 'idle' } | { status: 'error'; message: string } | SharedState;

/** For whoever has switched sync on with the result `pushed`: a mistyped password opens a state of its own. */
export const nothingFound =
  'Unter diesem Passwort lag noch nichts. Hast du schon einen Stand, dann deaktiviere den Sync unter „Verbindungen“ und nimm dessen Passwort.';

export function createDeviceSync(surroundings: SyncSurroundings, isConfigured = true) {
  const { storage, pull } = surroundings;
  const syncSettings = createSyncSettings(storage);
  const share = createStateSharing(surroundings);
  const listeners = new Set<() => void>();
  let hasFailed = false;

  function note(result: SyncResult): SyncResult {
    hasFailed = result.status === 'error';
    for (const listener of listeners) listener();
    return result;
  }

  /** Syncs run one at a time; whatever fails becomes the result. */
  const run = (task: () => Promise<SyncResult>) =>
    storage.inOrder('tallora_sync', task).catch((error: unknown) => failure(reasonOf(error)));

  const shareIfOn = (keepsLaterRevision: boolean) =>
    run(async () => {
      const password = isConfigured && (await syncSettings.getPassphrase());
      return password ? share(password, { keepsLaterRevision }) : { status: 'idle' };
    }).then(note);

  async function signIn(password: string): Promise<SyncResult> {
    const firstState = await pull(password);
    if (!firstState.found) {
      const objection = await objectToNewState(password);
      if (objection) return failure(objection);
    }
    // What was known belongs to another password's state, or to the time before sync was switched off.
    await storage.inOrder(connectionsKey, () => syncSettings.setMemory(emptyMemory));
    const shared = await share(
      password,
      firstState.found ? { firstState, isSignIn: true } : { keepsLaterRevision: true },
    );
    // Only now does the server hold the state.
    await syncSettings.setPassphrase(password);
    return note(firstState.found ? { ...shared, status: 'adopted' } : shared);
  }

  async function objectToNewState(password: string): Promise<string | undefined> {
    const connections = await readConnections(storage);
    if (!connections.length) {
      return 'Unter diesem Passwort liegt keine Sicherung — und lokal ist nichts vorhanden. Prüfe das Passwort. Es wurde nichts hochgeladen und nichts überschrieben.';
    }
    const { ok, hinweis } = checkSyncPassword(password);
    return ok ? undefined : hinweis;
  }

  return {
    isEnabled: async () => isConfigured && Boolean(await syncSettings.getPassphrase()),
    /** Switches sync on: joins the state under this password, or makes one of the local connections. */
    async enable(input: string): Promise<SyncResult> {
      if (!isConfigured) return failure('Sync ist nicht konfiguriert.');
      const password = input.trim();
      if (password.length < 6) return failure('Sync-Passwort muss mindestens 6 Zeichen haben.');
      return run(() => signIn(password));
    },
    /** Forgets the password here; the server's state and the local list stay. */
    disable: () => syncSettings.clearPassphrase(),
    syncNow: () => shareIfOn(true),
    /** For after a local change. */
    pushLocal: () => shareIfOn(false),
    /** Whether the last sync of this page has failed. */
    hasFailed: () => hasFailed,
    subscribe: (listener: () => void) => {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
  };
}

export const deviceSync = createDeviceSync(
  {
    storage: secureStorage,
    cardAddresses: { read: readAddressFields, store: storeCardAddresses },
    now: () => Date.now(),
    pull: pullSyncState,
    push: pushSyncState,
  },
  syncConfigured,
);

/** Whether sync is on in this browser or phone. */
export const isSyncEnabled = (): Promise<boolean> => deviceSync.isEnabled();

function failure(message: string): SyncResult {
  return { status: 'error', message };
}
