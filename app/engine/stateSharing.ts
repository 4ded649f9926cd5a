/*
 * Brings the stored connections and card addresses level with the server's state, starting over
 * when another device uploads in between. `share` pulls, lets `merge` combine and save under the
 * storage lock, and stops there if the server already holds the result; otherwise it pushes, and
 * `noteUpload` records what went up. The lock is free during network calls, so both locked steps
 * read the sync memory afresh. That memory tells a removal elsewhere from an addition here.
 */
import { connectionsKey, readConnections, writeConnections } from './connectionStore.ts';
import type { CardAddresses, ConnectionRecord, SyncPayload } from './records.ts';
import type { SecureStorage } from './storage.ts';
import { mergeAddresses, mergeConnections } from './syncMerge.ts';
import {
  type PulledState,
  type pullSyncState,
  type pushSyncState,
  SyncConflict,
  type SyncState,
} from './syncProtocol.ts';
import { createSyncSettings } from './syncSettings.ts';

/** Everything around the sync procedure, so that a test can play many devices. */
export interface SyncSurroundings {
  storage: SecureStorage;
  cardAddresses: { read: () => CardAddresses; store: (addresses: CardAddresses) => void };
  now: () => number;
  pull: typeof pullSyncState;
  push: typeof pushSyncState;
}

export interface SharedState {
  /** `adopted`: another device had changed the state. */
  status: 'adopted' | 'pushed';
  connections: ConnectionRecord[];
  /** The revision. */
  at: string;
}

interface Sharing {
  /** Already pulled. */
  firstState?: PulledState;
  isSignIn?: boolean;
  /** Uploads under the stored revision when that is later than the server's, as after restoring a backup. */
  keepsLaterRevision?: boolean;
}

/**
 * Compared by identity in `merge`: with no state on the server nothing counts as known, even when
 * `memory.anfang` is undefined as well.
 */
const noState: SyncState = { connections: [], revision: '', iv: '' };
const maximumRepeats = 5;

/** The one road of every sync: pull, merge, save, upload. No connection is lost on it. */
export function createStateSharing({ storage, cardAddresses, now, pull, push }: SyncSurroundings) {
  const syncSettings = createSyncSettings(storage);

  /** Merges the server's state into the stored one. */
  async function merge(remote: SyncState, isSignIn: boolean) {
    const local = await readConnections(storage);
    const storedRevision = (await syncSettings.getRevision()) ?? '';
    const memory = await syncSettings.getMemory();
    // Revisions made by `laterRevision` are ISO texts in UTC, so their alphabetical order is their
    // order in time.
    const isRemoteLater = remote.revision > storedRevision;
    const isKnownLine = remote !== noState && remote.anfang === memory.anfang;

    // With a and b in `memory.ids` and a later server list of only a, a local b was removed
    // elsewhere and goes. If the server's state is not later, the missing id proves nothing and b
    // stays.
    const connections = mergeConnections({
      local,
      remote: remote.connections,
      removedHere: memory.weg,
      heldBefore: isKnownLine && isRemoteLater ? memory.ids : [],
      isSignIn,
    });
    const addresses = mergeAddresses({
      local: cardAddresses.read(),
      remote: remote.bleap,
      known: isKnownLine ? memory.bleap : undefined,
      isRemoteLater: isRemoteLater || isSignIn,
    });

    cardAddresses.store(addresses.shared);
    // The revision is written last: should a write before it fail, the next merge still sees the
    // server's state as later and repeats the work.
    await writeConnections(storage, connections);
    const ids = idsOf(remote.connections);
    const weg = memory.weg.filter((id) => ids.includes(id));
    // `taken` rather than `shared`: an address changed here must still count as changed if the
    // upload fails.
    await syncSettings.setMemory({ anfang: remote.anfang, ids, weg, bleap: addresses.taken });
    if (isRemoteLater) await syncSettings.setRevision(remote.revision);
    return {
      connections,
      addresses,
      isRemoteLater,
      revision: isRemoteLater ? remote.revision : storedRevision,
    };
  }

  async function noteUpload({ connections, revision, bleap, anfang }: SyncPayload): Promise<void> {
    const memory = await syncSettings.getMemory();
    const ids = idsOf(connections);
    // An id that joined `weg` while the upload ran is still in the uploaded list, so it is kept
    // for the next merge to leave out.
    const weg = memory.weg.filter((id) => ids.includes(id));
    await syncSettings.setMemory({ anfang, ids, weg, bleap });
    await syncSettings.setRevision(revision);
  }

  return async function share(password: string, sharing: Sharing = {}): Promise<SharedState> {
    const { firstState, isSignIn = false, keepsLaterRevision = false } = sharing;
    let status: SharedState['status'] = 'pushed';
    for (let repeats = 0; ; repeats += 1) {
      const pulled = (repeats === 0 && firstState) || (await pull(password));
      const remote = pulled.found ? pulled : noState;
      const merged = await storage.inOrder(connectionsKey, () => merge(remote, isSignIn));
      const { connections, addresses } = merged;
      // Survives a repeat, in which the revision saved by the first round may no longer look
      // later.
      if (merged.isRemoteLater) status = 'adopted';

      const isStoredLater = merged.revision > remote.revision;
      const isShared =
        pulled.found &&
        !isStoredLater &&
        JSON.stringify(connections) === JSON.stringify(remote.connections) &&
        areSame(addresses.shared, remote.bleap);
      if (isShared) return { status, connections, at: remote.revision };

      // Stored 12:00 against the server's 11:00 uploads as 12:00 with `keepsLaterRevision`;
      // otherwise the new revision lies after both.
      const revision =
        isStoredLater && keepsLaterRevision
          ? merged.revision
          : laterRevision(now(), merged.revision, remote.revision);
      const anfang = pulled.found ? remote.anfang : crypto.randomUUID();
      const state = { connections, revision, bleap: addresses.shared, anfang };
      try {
        await push(password, state, remote.iv);
      } catch (error) {
        // Another device uploaded in between.
        if (error instanceof SyncConflict && repeats < maximumRepeats) continue;
        throw error;
      }
      await storage.inOrder(connectionsKey, () => noteUpload({ ...state, bleap: addresses.uploaded }));
      return { status, connections, at: revision };
    }
  };
}

function idsOf(connections: ConnectionRecord[]): string[] {
  return connections.map(({ id }) => id);
}

function areSame(one: CardAddresses, other: CardAddresses = {}): boolean {
  return (one.evm || '') === (other.evm || '') && (one.solana || '') === (other.solana || '');
}

/** Now, or just after the given revisions when a clock is behind. */
function laterRevision(now: number, ...revisions: string[]): string {
  // With the clock at 10:00 and a revision of 10:05:00.000 the result is 10:05:00.001. Unreadable
  // revisions drop out, as a single NaN would make `toISOString` throw.
  const times = revisions.map((revision) => Date.parse(revision) + 1).filter((time) => !Number.isNaN(time));
  return new Date(Math.max(now, ...times)).toISOString();
}
