import type { CardStore } from './cardStore.ts';
import type { TopUpHistory } from './history.ts';
import { noAnswer } from './topUpTexts.ts';

/** Keeps one history, and has it on the disk when a write has ended. */
export interface Disk {
  read(): Promise<TopUpHistory | undefined>;
  write(history: TopUpHistory): Promise<void>;
}

/**
 * The history of top-ups as sending relies on it. Browsers bring the local store to the disk only after a while: one
 * that is killed would forget a payment and make it again. So the history is kept twice, and the later copy counts.
 */
export function createBookings(store: CardStore, disk: Disk) {
  return {
    async read(): Promise<TopUpHistory> {
      const onDisk = await disk.read();
      const { history } = store.read();
      return onDisk && onDisk.letzteAuszahlungTs > history.letzteAuszahlungTs ? onDisk : history;
    },
    /** Raises unless both copies are stored. */
    async write(history: TopUpHistory): Promise<void> {
      await disk.write(history);
      if (!store.write('history', history)) throw new Error('Der Speicher des Browsers ist voll.');
      store.show({ history });
    },
    /** Brings back a booking that only the disk has kept, with a line for the one that the log has lost. */
    async recover(): Promise<void> {
      const onDisk = await disk.read();
      const { history, log } = store.read();
      if (!onDisk || onDisk.letzteAuszahlungTs <= history.letzteAuszahlungTs) return;
      const { letzteAuszahlungTs, tag, summeHeute } = onDisk;
      // The answer changes only the time of a booking.
      const isKnown = tag === history.tag && summeHeute === history.summeHeute;
      const isLogged = isKnown || log.some(({ ts }) => ts >= letzteAuszahlungTs);
      if (!isLogged) store.appendLogEntry(noAnswer, false, letzteAuszahlungTs);
      store.save({ history: onDisk });
    },
  };
}

export type Bookings = ReturnType<typeof createBookings>;

const [databaseName, table, entry] = ['tallora_karte', 'verlauf', 'letzte Aufbuchung'];

export const browserDisk: Disk = {
  read: () => withTable('readonly', (records) => records.get(entry)),
  write: (history) => withTable('readwrite', (records) => records.put(history, entry)).then(() => {}),
};

function withTable<Result>(
  mode: IDBTransactionMode,
  access: (records: IDBObjectStore) => IDBRequest<Result>,
): Promise<Result> {
  return new Promise((resolve, reject) => {
    const opening = indexedDB.open(databaseName);
    opening.addEventListener('upgradeneeded', () => opening.result.createObjectStore(table));
    opening.addEventListener('error', () => reject(opening.error!));
    opening.addEventListener('success', () => {
      const database = opening.result;
      const transaction = database.transaction(table, mode, { durability: 'strict' });
      const request = access(transaction.objectStore(table));
      transaction.addEventListener('complete', () => resolve(request.result));
      transaction.addEventListener('abort', () => reject(transaction.error!));
      database.close(); // Waits for the transaction.
    });
  });
}
